// The driver of DT-L3146, 3147, 3171 and 3178. What their settings ask for beyond the scanner's own means the host does
// with the pages while the scanner goes on (drivers/wendrel/imaging).
#pragma once

#include <optional>

#include "drivers/wendrel/driver.h"
#include "drivers/wendrel/imaging/filter_pages.h"

std::span<const ScannerModel> BitternModels();  // models.cpp
CapabilityTable BitternCapabilities();
std::span<const Setting> BitternSettings();  // settings.cpp

class BitternDriverC final : public WendrelDriverC {
  public:
    explicit BitternDriverC(const FamilyTables& tables) : WendrelDriverC(tables) {}

    // "Deskew" and the settings around it are for the filter, not for the kit.
    GeometryFilters GetGeometryFilters() const override { return GeometryFilters::OfDriver; }
    bool HasItsCurves() override;
    bool ScansWholePage() override;

    // The counter that the scanner keeps for its user (counters.cpp), as "CounterStart" and the settings beside it.
    void ReadCounter();
    void WriteCounter();

    void PrepareScan() override;  // scan.cpp
    void AddStages(PageStages& stages) override;
    void SendWindowTags() override;

  private:
    int GetScannedBits() override;
    ScannedArea GetScannedArea() override;
    void CheckScan() override;
    void FillWindow(wendrel::SetWindowData& window, int side) override;
    void SendTables(int side) override;

    void Obey(int code) override;
    bool IsMirroredByScanner() override { return !filters_ && IsOn("MirrorImage"); }

    std::optional<PageFilters> ChooseFilters();
    void CutOutAreas(PageFilters& filters);
    bool SendsPattern();      // a halftone of the user's own
    bool FindsPaper() const;  // by its edges, so more than the paper has to be seen
    const SideFilter* FilterOf(int side) const;

    std::optional<PageFilters> filters_;  // of the next sheet; none: pages pass as they are
    ChosenPageFilters chosen_;            // ... and those of the sheets before
    int filterNumber_ = 0;
};
