// The scan panel of plover, quorlpanel.dll. It opens with the first scan for which "PanelMode" is on and lives on the
// application's thread.
#pragma once

#include <atomic>

#include "drivers/brisca/maker_files.h"
#include "drivers/brisca/scan_panel.h"
#include "makers/brisca/quorlpanel.h"

class PloverDriverC;
class SDKTagBaseC;

class PloverPanel final : public brisca::ScanPanel {
  public:
    explicit PloverPanel(PloverDriverC& driver) : driver_(driver) {}
    ~PloverPanel() override { Close(); }

    static bool IsInstalled();

    void Open();
    void Close();
    void TellSetting(int tag);  // that it has changed
    void TellPages(int count);

    bool IsOpen() const override { return panel_ != 0; }
    void Tell(State state) override;
    Buttons TakeButtons() override;
    bool Offers(SDKTagBaseC& setting) const;  // for changes, in this state
    int GetState() const;                     // PanelState; 0: there is none

  private:
    static LONG Answer(void* driver, LPARAM argument, int request, LPARAM value, char* text);
    void KeepAwayFromPointer();

    PloverDriverC& driver_;
    OptionalLibrary library_;
    std::atomic<HANDLE> panel_ = 0;
};
