// Brisca's scanners. The VM-46 is for cheques and cards: it photographs both sides in one pass, reads the line of
// magnetic ink, prints on the sheet and sorts it into one of two pockets.
//
//     [BRISCA VM-46 USB]        over Still Image, a scanner's name is its section
//     Profile=brisca
//     Connection=Still Image
//     Product=VM-46
//     Imprinter=1               0: none is fitted
//     Service=00000000...       its service data, kept up to date, as is PanelCounter
#pragma once

#include <array>

#include "sim/profiles/brisca_family.h"

namespace sim {

class BriscaScanner final : public BriscaFamily {
  public:
    explicit BriscaScanner(const std::string& name);

    void PressStart();
    void PressStop();
    std::vector<std::string> Printed() const override;  // by the imprinter, a line for each sheet
    std::vector<int> Pockets() const;                   // 1 or 2, for each sheet
    std::uint32_t PanelCounter() const;
    std::vector<std::uint8_t> ServiceData() const;

  private:
    struct Model;
    static const Model models[];

    // Who it is and how it is (brisca.cpp)
    void Inquiry(Command& command);
    void GiveVendorPage(Command& command);
    void Reserve(Command& command);
    void Release(Command& command);
    void Start() override;
    void TakeService(const Fields& data);
    void TakePanel(const Fields& data);
    void GivePanel(Command& command);
    void KeepService();

    // What the driver sets (brisca_settings.cpp)
    void SetWindow(Command& command);
    void DefineScanMode(Command& command);
    void CheckScanMode(int page, const Fields& data);
    void CheckImprint(const Fields& data);
    void CheckChequeLine(const Fields& data);
    void CheckSorter(const Fields& data);
    void GetScanMode(Command& command);
    void Send(Command& command);

    // Sheets and pictures (brisca_pages.cpp)
    void Position(Command& command);
    bool StopsFor(Trouble trouble) override;
    void Scan(Command& command);
    Window Photograph(const Sheet& sheet, SheetSide side) const;
    void Deliver(const std::vector<SheetSide>& sides);
    void Read(Command& command);
    void SheetLeaves();
    std::string ReadChequeLine(const Sheet& sheet) const;  // empty: it can't
    int ChoosePocket(const std::string& line) const;
    bool FollowsRule(const std::string& line) const;
    std::string Print();
    void GiveChequeLine(Command& command);

    const Model& model_;
    const bool hasImprinter_;

    // Lost when it is switched off
    std::array<std::optional<Window>, 2> windows_;  // front, back
    std::array<std::vector<std::uint8_t>, 2> tones_;
    bool isScanning_ = false;  // the sheet is on its way past the cameras
    std::vector<std::uint8_t> stream_;
    std::span<const std::uint8_t> left_;     // of it
    std::optional<std::string> chequeLine_;  // of the sheet that has just passed
    std::string imprint_;                    // the same
    std::array<std::uint8_t, 8> panel_{};

    std::vector<std::uint8_t> service_;
    std::uint32_t panelCounter_;
    std::vector<std::string> printed_;
    std::vector<int> pockets_;
};

struct BriscaScanner::Model {
    std::string_view product;
    int widest, longest;  // 1/1200 inch
};

}  // namespace sim
