// The driver of the Brisca VM-46, a scanner for cheques and cards: both sides, the line of magnetic ink as text, sorting
// by it into two pockets, print on the sheet.
//
//     device_open.cpp  finding out who the scanner is, and keeping others away from it
//     scan.cpp         sheet by sheet; scan_log.cpp and queue_log.cpp what the log tells of it
//     window.cpp       what the scanner is told before
//     cheque.cpp       its line, and the pocket for it; imprinter.cpp what is printed on it
//     imaging/         what the host does with the pages
//     settings*.cpp, dialogs*.cpp
//
// What all Brisca scanners have in common is in drivers/brisca.
#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>

#include "drivers/brisca/driver.h"
#include "drivers/brisca/logged_device.h"
#include "drivers/brisca/plover/page_sizes.h"
#include "drivers/brisca/trace.h"
#include "kit/module/language.h"

CapabilityTable PloverModels();              // models.cpp
std::span<const Setting> PloverSettings();   // settings.cpp
extern const brisca::PanelKind ploverPanel;  // settings_panel.cpp
extern const brisca::LogHabits ploverLog;    // scan_log.cpp

namespace tag {
inline constexpr int ImprintText = 1411;
inline constexpr int ManualFeedEx = 2140;
inline constexpr int ScanSide = 2122;
inline constexpr int FrontTones = 1387;
inline constexpr int BackTones = 1801;
}  // namespace tag

namespace error {
inline constexpr int NothingToSortBy = -4766;
inline constexpr int SorterTextsTooLong = -4767;
inline constexpr int WrongImprint = -4768;
inline constexpr int ImprintTooLong = -4769;
}  // namespace error

class PloverDeviceC final : public LoggedBriscaDeviceC {
  private:
    bool AcceptsDevice(const std::string& name) override;
    void LogBefore(const Sent& sent) override;
    void LogAfter(const Sent& sent) override;
};

// What the scanner says of itself when the driver starts.
struct ScannerFeatures {
    std::string product;  // "BRISCA VM-46"
    std::string version;  // "1.04"
    bool hasImprinter = false;
    SDKRatC widest{}, longest{};  // inches that its path takes; 0: as the model's
};

class PloverDriverC final : public BriscaDriverC {
  public:
    PloverDriverC();
    CapabilityTable GetCapabilityTable() const override { return PloverModels(); }
    PloverDeviceC& Device() override { return device_; }

    // ---- For the rules of settings

    const ScannerFeatures& Features() const { return features_; }
    PageSizeStore PageSizes() { return PageSizeStore(GetModuleScannerName()); }
    brisca::PreferenceStore PreferencesOfUser() override;
    LONG WritePreference(const std::string& key) override;
    void ReadPreference(const std::string& key) override;
    bool SeesPaper();  // false while a scan runs
    // From setscan.ini: of this scanner, "[plover-Brisca VM-46]", or of the driver.
    int ReadScannerNumber(const char* name, int otherwise);
    // A switch that only support knows of, in the registry.
    DWORD ReadHiddenSetting(const char* name, DWORD otherwise = 0);
    // Changes values of two windows for each other.
    void SwapWindows(int first, int second);

    // How many sheets the scanner has taken in its life, and the count on its own panel.
    int GetTotalCount();
    void SetTotalCount(int count);
    void SetPanelCount(int count);

    struct Area {  // 1/1200 inch
        int left = 0, top = 0, width = 0, length = 0;
    };
    Area GetArea(int window);  // that is wanted of a side, as the sheet is fed
    int GetMargin();           // around it, in these units

    // ---- Imprinter (imprinter.cpp)

    struct Imprint {
        std::string text{};        // as the scanner wants it
        int fault = 0;             // the error that keeps it from being printed
        bool losesDigits = false;  // the counter has more than the text has room for
    };
    Imprint MakeImprint(const std::string& text, TagLong counter);
    bool CheckImprint(const std::string& text, HWND owner);  // tells the user what is wrong with it

    std::string NameInLog(int tag);  // by which the maker's support knows it (message_log.cpp)

    // ---- Life

    void OnOpen() override;
    void OnStart() override;  // device_open.cpp
    void OnClose() override;
    void ReloadPageSizes() override;
    bool FitsPageSize() override { return false; }  // sheets are put in one way; their pages can be turned
    ResultWord MessageProc(UINT message, WPARAM param1, LPARAM param2) override;
    int ShowSetupDialog(HWND parent, int flags) override;
    int ShowMoreDialog(HWND parent, int flags) override;
    int LoadGammaFile(SDKTagBaseC* data, SDKTagBaseC* length, HWND owner) override;

    // The scanner is another program's for a while: its adjustment (maintenance.cpp).
    void LendScanner();
    void TakeScannerBack();
    bool IsScannerLent() const { return isLent_; }
    void ForgetAdjustment();
    void OnKeepAwake();

    // ---- A scan (scan.cpp)

    void PrepareScan() override;
    void DevStartWindow() override;
    void SendWindowTags() override;
    void DevReadNext(SDKMsgPtr& data) override;
    void DevEndWindow() override;
    void OnDemoPage(int& width, int& lines) override;

  private:
    friend struct PloverMessages;  // driver.cpp

    // device_open.cpp
    void ClaimScanner();
    void Identify();
    void KeepAwake(bool on = true);

    // driver.cpp
    ResultWord Answer(UINT message, WPARAM param1, LPARAM param2) override;
    void OpenPanel();
    void SendPanelCount();  // that was typed in a dialog
    LONG GetPageDots(int tag);

    // scan.cpp
    std::unique_ptr<DevHooks> MakeLoggedHooks() override;  // scan_log.cpp
    void LogMessage(UINT message, WPARAM param1, LPARAM param2, std::optional<ResultWord> result) override;
    std::unique_ptr<PageStage> MakeOwnStage() override;
    std::unique_ptr<PageStage> WithLoggedQueues(std::unique_ptr<PageStage> stage);  // queue_log.cpp
    void LogHeaviestImage();
    void WaitForSheet();
    bool IsShownFirst(bool isFirstOfBatch);
    brisca::ScanPanel::Buttons TakeScannerKeys();  // that were pressed since
    brisca::ScanPanel::Buttons TakeButtons() override;
    void OnNewBatch() override;
    void OnSheetFed() override;
    bool BacksComeFirst();

    // window.cpp
    int GetResolution();
    Area GetScannedArea();
    Area GetBothAreas();
    Area GetPath();  // all that the scanner sees
    void DefineScanMode() override;
    void DefineColours();
    void DefineAddOns();
    void SetWindow(brisca::WindowNumber number, const Area& area);
    void SendTones();
    brisca::SheetLayout GetSheetLayout();

    // service.cpp
    void ReadService(brisca::ServiceRecord& service);

    // cheque.cpp
    bool ReadsChequeLine();
    bool Sorts();
    void DefineChequeReader();
    void DefineSorter();
    std::uint32_t GetComparedLength();
    std::string GetSorterTexts(std::size_t longest);
    void SendChequeLine(bool isFront);

    // imprinter.cpp
    bool Prints();
    void DefineImprint(TagLong counter);
    void ReadImprint();

    PloverDeviceC device_;
    ScannerFeatures features_;
    struct {
        bool setsAllAnew = false;       // before each stack
        bool hasEndedDocument = false;  // so a stack has been scanned
        bool hasChosenSize = false;     // just now
    } host_;
    UINT_PTR keepAwakeTimer_ = 0;
    bool isLent_ = false;
    std::atomic<int> totalCount_ = 0;  // as last known
    int panelCount_ = 0;               // that the scanner has
    std::optional<DriverLanguage> language_;

    // ---- The scan thread's own

    brisca::ImageDump dump_;
    std::string printed_;       // on this sheet
    bool hasNewTones_ = false;  // set at the panel while this scan waited for its operator
};
