// The driver of Brisca's scanners for documents, KT-57 and KT-52: both sides in one stream, blank sides and patch sheets
// found, pages measured, straightened and cut.
//
//     device_open.cpp  finding out who the scanner is, and keeping it
//     scan.cpp         sheet by sheet; scan_log.cpp what the log tells of it
//     geometry.cpp     which part of the paper's path is scanned
//     window.cpp       what the scanner is told before
//     imaging/         what the host does with the pages
//     wyvern.cpp       the panel that the maker has as a program of its own
//     settings*.cpp, dialogs*.cpp
//
// What all Brisca scanners have in common is in drivers/brisca.
#pragma once

#include <array>
#include <atomic>
#include <bitset>
#include <optional>
#include <string>

#include "drivers/brisca/curlew/hosts.h"
#include "drivers/brisca/curlew/imaging/page_work.h"
#include "drivers/brisca/curlew/wyvern.h"
#include "drivers/brisca/driver.h"
#include "drivers/brisca/logged_device.h"
#include "drivers/brisca/trace.h"

inline constexpr int modelWithColours = 150;
inline constexpr int feedByPanel = 2;  // of "ManualFeed"

CapabilityTable CurlewModels();              // models.cpp
std::span<const Setting> CurlewSettings();   // settings.cpp
extern const brisca::PanelKind curlewPanel;  // settings_scan.cpp
extern const brisca::LogHabits curlewLog;    // scan_log.cpp

namespace error {
inline constexpr int OnlyCounts = -4760;
}  // namespace error

namespace tag {
inline constexpr int GreyTones = 1387;
inline constexpr int FindsSize = 1403;
}  // namespace tag

// Both models have one name, so only what they answer to INQUIRY tells which it is.
class CurlewDeviceC final : public LoggedBriscaDeviceC {
  public:
    CurlewDeviceC() : LoggedBriscaDeviceC({.name = StiName::Place}) {
        constexpr std::size_t most = 65503;  // that one command of a KT-57 brings
        mostBytes = most;
    }

  private:
    bool AcceptsDevice(const std::string& name) override;
    void Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Direction direction,
                 std::shared_ptr<void> owner) override;
    void LogBefore(const Sent& sent) override {
        if (sent.direction != Direction::In) LogInColumns(sent);
    }
    void LogAfter(const Sent& sent) override {
        if (sent.direction == Direction::In) LogInColumns(sent);
    }
    void LogInColumns(const Sent& sent);
    void LogSense(std::span<const std::uint8_t> sense) override;
};

// What the scanner says of itself when the driver starts.
struct ScannerFeatures {
    brisca::ScannerName name{"Brisca KT-52/57", ""};  // until it has told
    int backOffset = 0;                               // lines by which the back comes late
    int widthStep = 1;                                // pictures are whole multiples of so many dots wide
    bool dropsColours = false;
    bool sharpensColours = true;  // without fringes
    bool measuresWidth = false;   // of each sheet
    // Its own tone curves: of the front in grey, its three colours, the back. Those that it lacks change nothing.
    std::array<brisca::ToneTable, 5> tones = StandardTones();
    // Light below which a dot is black, for each brightness: front, back.
    std::array<brisca::ToneTable, 2> slices = StandardSlices();

    static std::array<brisca::ToneTable, 5> StandardTones();
    static std::array<brisca::ToneTable, 2> StandardSlices();
};

class CurlewDriverC final : public BriscaDriverC {
  public:
    CurlewDriverC() : BriscaDriverC(curlewPanel) { AddTags(CurlewSettings()); }
    CapabilityTable GetCapabilityTable() const override { return CurlewModels(); }
    CurlewDeviceC& Device() override { return device_; }

    // ---- Life (device_open.cpp)

    void OnOpen() override;
    void OnStart() override;
    void OnClose() override;
    const ScannerFeatures& Features() const { return features_; }
    const HostHabits& Habits() const { return habits_; }
    const Wyvern& OtherPanel() const { return wyvern_; }
    void NoteSides(TagLong scanType);  // that the application has set meanwhile
    void NoteHalftone(const std::string& halftone) { halftone_ = halftone; }
    const std::string& Halftone() const { return halftone_; }  // the last one beside "Text Enhanced"
    DWORD GetEmptyTime();  // milliseconds for which an empty feeder isn't looked at again
    bool IsInPage() const { return isInPage_; }  // the application reads one
    bool LeavesOutBlanks() { return !keepsBlanks_ && !habits_.getsBlankSides && GetTagLong("BlankSkip"); }
    bool PartsByPatchCodes() { return GetTagLong("PatchcodeEnable") && GetTagLong(tag::DetectJobSeparator); }
    void PrepareFeeder();                // for paper that is put in by hand, or no longer (window.cpp)
    bool CountSheet();                   // feeds it without a picture; false: there is none (scan.cpp)
    std::optional<int> GetTotalCount();  // of sheets in the scanner's life, if it can be asked

    // ---- Settings under names (preferences.cpp)

    brisca::PreferenceStore PreferencesOfUser() override;
    LONG WritePreference(const std::string& key) override;
    void ReadPreference(const std::string& key) override;

    // ---- Tone curves (gamma.cpp)

    ResultWord QueryGamma(SDKTagBaseC& data) override;
    int LoadGammaFile(SDKTagBaseC* data, SDKTagBaseC* length, HWND owner) override;

    // ---- The page on the paper's path (geometry.cpp)

    struct Area {  // 1/1200 inch
        int left = 0, top = 0, width = 0, length = 0;
        int margin = 0;  // millimetres above and below the sheet that are scanned, too
    };
    bool FindsPage();  // more than the page is scanned, and the host looks for it there
    Area GetScannedArea();
    int GetDeliveredDots(Axis axis);                 // of a page, as the application gets it
    TagLong GetMostDots(Axis axis, TagLong wanted);  // of these that any can have
    int GetResolution();
    bool MakesBlackAndWhite();  // the host, of the scanner's grey
    bool PartsByLevel();        // ... by one level
    int GetSliceLevel(bool isBack);
    SideNote DescribeSide(bool isFront);
    int GetSurplusLines(bool isFront);       // at the end of a side, where the other one's camera sees more
    brisca::PageCut GetPageCut(int window);  // 1 front, -1 back

    // ---- A scan (scan.cpp)

    void OnStackStart() override;
    void PrepareScan() override;
    void DevStartBatch() override;
    bool DevPaperReady() override {
        return !singlePage_.HasEnough() && (lateError_ || device_.IsPaperReady());
    }
    void DevStartWindow() override;
    void SendWindowTags() override;
    void DevReadNext(SDKMsgPtr& data) override;
    void DevEndWindow() override;
    void DevEndBatch() override;
    void ResetWindow() override;

  private:
    friend struct CurlewMessages;  // driver.cpp
    ResultWord Answer(UINT message, WPARAM param1, LPARAM param2) override;
    LONG GetToldBrightness();

    // geometry.cpp
    Area GetPageArea();
    Area GetSearchedArea(int step);
    void ReadLargestPage();
    void ReadRoomAround();

    void SendTones();  // gamma.cpp

    // scan.cpp
    std::unique_ptr<DevHooks> MakeLoggedHooks() override;  // scan_log.cpp
    void LogMessage(UINT message, WPARAM param1, LPARAM param2, std::optional<ResultWord> result) override;
    std::unique_ptr<PageStage> MakeOwnStage() override { return MakePageStage(*this, patchSheets_); }
    void OnNewBatch() override;
    brisca::ScanPanel::Buttons TakeButtons() override;
    void LogSize(const std::string& before);
    void ThrowLateError();
    template <typename Work>
    void KeepingErrors(const char* step, Work work);
    SDKMsgPtr MakeRest();
    void ReadSheetPlace();
    void TakeNewSides();
    bool CountsOnly() const;  // the operator wants no scans
    void WaitForSheet();
    void ShowSheet();

    // device_open.cpp
    void LearnFeatures();
    void ReadTables();
    void ReleaseUnit();

    // window.cpp
    PageTones GetTones();
    enum class Composition { Lineart = 0, Diffusion = 1, Grey = 2, Colour = 5 };
    Composition GetComposition();
    bool ScansFast();    // every other line
    bool ScansFinely();  // three dots for one
    void DefineScanMode() override;
    void DefineColours();
    std::vector<std::uint8_t> DescribeWindow(brisca::WindowNumber number);
    void SetWindow(brisca::WindowNumber number);
    void FetchSheetAgain();  // as the settings want it by now
    brisca::SheetLayout GetSheetLayout();

    CurlewDeviceC device_;
    ScannerFeatures features_;
    HostHabits habits_;
    Wyvern wyvern_;
    bool isReserved_ = false, isClosing_ = false;
    bool isInPage_ = false;
    bool keepsBlanks_ = false;                  // whatever is set: for whoever looks for lost pages
    std::pair<int, int> largestPage_ = {0, 0};  // that is looked for, width and length in 1/1200 inch
    int roomBeside_ = 0, roomAbove_ = 0;        // a page that is straightened, in millimetres; and below
    std::atomic<TagLong> newSides_ = 0;         // of "ScanType", for the next sheet of this scan; 0: the same
    std::string halftone_ = "None";
    std::optional<Deadline> emptyFeeder_;  // until then it is believed to be empty
    LONG toldSamples_ = 1;                 // of a pixel, in the last answer
    PatchSheets patchSheets_;              // the page stage's

    // ---- The scan thread's own

    std::array<std::vector<std::uint8_t>, 2> windows_;  // as the scanner has them
    bool isPageOpen_ = false;
    std::size_t sideBytes_ = 0, missingBytes_ = 0;  // of this side
    int lateError_ = 0;                             // for the next page
    bool hasNoSheet_ = false;                       // this one, because of that
    std::bitset<9> mayHaveTones_;                   // the scanner's curves, of this program or of another one
};
