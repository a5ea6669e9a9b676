// The scan panel of a driver, in one of the maker's libraries (makers/brisca/quorlpanel.h). It lives on the application's
// thread, and what the operator sets there is set in the driver at once.
//
//     constexpr brisca::PanelKind ploverPanel{"quorlpanel.dll", "~quorlpanel.ini", changedWhileWaiting};
//     brisca::MakerPanel panel_{*this, ploverPanel};
#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <span>
#include <string>

#include "drivers/brisca/maker_files.h"
#include "drivers/brisca/scan_panel.h"
#include "kit/driver/driver.h"
#include "kit/scan/page_image.h"
#include "makers/brisca/quorlpanel.h"

namespace brisca {

struct PanelKind {
    const char* library;
    const char* settings;                                   // the file in which it keeps its place
    std::span<const std::string_view> changedWhileWaiting;  // for the operator; all others rest meanwhile
    bool (*countSheet)(SDKDriverBaseC& driver) = nullptr;   // feeds one without a look; false: there is none
    const char* brightness = "Brightness";                  // the setting that its slider moves

    bool IsInstalled() const;  // looks for it anew
};

// A sheet in the computer's memory that isn't handed on yet.
struct HeldSheet {
    int sides;
    // As it would be handed on now: settings may have changed.
    std::function<PageImage(int side)> makePicture;
    std::function<ScanPanel::Buttons()> takeKeys = [] { return ScanPanel::Buttons(); };  // of the scanner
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
    // Whether its operator has started a scan, which waits for the application.
    bool HasStarted() const { return hasStarted_; }
    void ForgetStart() { hasStarted_ = false; }
    // What the operator has set while the scan waited for him, by its number. A scan works on a copy of all settings, which
    // doesn't have it yet.
    std::map<int, LONG> TakeChanges();
    bool ApplyChanges();  // to that copy, on the scan's thread; false: there are none

    bool IsInFront() const;   // what is typed is for it
    bool CountsOnly() const;  // sheets are counted, and nothing is scanned
    // For drivers that have no setting "TagPreScan": whether the operator wants to see sheets first.
    bool IsPrescanChecked() const;
    // Shows a sheet to the operator, who changes how it looks and lets it pass. False: he wants to stop here, or the
    // scan is stopped. On the scan's thread.
    bool ShowSheet(const HeldSheet& sheet);
    bool Offers(SDKTagBaseC& setting) const;  // for changes, in this state
    int GetState() const;                     // PanelState; 0: there is none

  private:
    template <typename Function, typename... Values>
    auto Ask(const char* name, const Values&... values) const {
        return AskLibrary<Function>(library_, name, values...);
    }
    void Show();
    HWND Window() const;
    void ServeWhileWaiting();
    SDKTagBaseC& Setting(int number) const;
    LONG Read(int setting) const;
    void Store(int setting, LONG value);
    void Write(int setting, LONG value);
    LONG StartScan();
    void Record();
    void Restore();
    static LONG Answer(void* panel, LPARAM argument, int request, LPARAM value, char* text);
    void KeepAwayFromPointer();

    SDKDriverBaseC& driver_;
    const PanelKind& kind_;
    OptionalLibrary library_;  // stays: a scan may be in it while the panel closes
    std::atomic<HANDLE> panel_ = 0;
    std::mutex lock_;
    std::map<int, LONG> changes_;
    std::map<std::string, std::string> recorded_;
    std::string recordedPreference_;
    std::set<int> changedSince_;  // that
    std::atomic<bool> hasStarted_ = false;
};

}  // namespace brisca
