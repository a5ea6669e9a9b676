// The scan panel of a driver, in one of the maker's libraries (makers/brisca/quorlpanel.h). It lives on the application's
// thread, and what the operator sets there is set in the driver at once.
//
//     constexpr brisca::PanelKind ploverPanel{"quorlpanel.dll", "~quorlpanel.ini", changedWhileWaiting};
//     brisca::MakerPanel panel_{*this, ploverPanel};
#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <span>

#include "drivers/brisca/maker_files.h"
#include "drivers/brisca/scan_panel.h"
#include "kit/driver/driver.h"
#include "makers/brisca/quorlpanel.h"

namespace brisca {

struct PanelKind {
    const char* library;
    const char* settings;                                   // the file in which it keeps its place
    std::span<const std::string_view> changedWhileWaiting;  // for the operator; all others rest meanwhile

    bool IsInstalled() const;  // looks for it anew
};

class MakerPanel final : public ScanPanel {
  public:
    MakerPanel(SDKDriverBaseC& driver, const PanelKind& kind) : driver_(driver), kind_(kind) {}
    ~MakerPanel() override { Close(); }

    void Open();
    void Close();
    void TellSetting(int tag);  // that it has changed
    void TellPages(int count);

    bool IsOpen() const override { return panel_ != 0; }
    void Tell(State state) override;
    Buttons TakeButtons() override;
    // What the operator has set while the scan waited for him, by its number. A scan works on a copy of all settings, which
    // doesn't have it yet.
    std::map<int, LONG> TakeChanges();
    bool Offers(SDKTagBaseC& setting) const;  // for changes, in this state
    int GetState() const;                     // PanelState; 0: there is none

  private:
    void Show();
    void Write(int setting, LONG value);
    static LONG Answer(void* panel, LPARAM argument, int request, LPARAM value, char* text);
    void KeepAwayFromPointer();

    SDKDriverBaseC& driver_;
    const PanelKind& kind_;
    OptionalLibrary library_;
    std::atomic<HANDLE> panel_ = 0;
    std::mutex lock_;
    std::map<int, LONG> changes_;
};

}  // namespace brisca
