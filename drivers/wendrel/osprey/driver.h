// The scanners DT-R4826 and DT-R4627. They take two pictures of each side at once: one in colour or grey, one in black
// and white. The rest is done with the pages behind the scan: colour pages stay in colour and the others become black
// and white, blank sheets are left out, both sides become one page.
//
//     device_open.cpp       folder, libraries, what the scanner can do
//     scan_start.cpp        once a batch: do the settings fit together, and what is to become of the pages?
//     window.cpp, tone.cpp  the pictures of a sheet, and parts with a brightness of their own
//     read_image.cpp        their data, one after the other
//     control_sheets.cpp    sheets that change what the next ones are scanned as, or separate jobs
//     counter_reset.cpp     ... or let the imprinter begin anew
//     warnings.cpp          rollers, lamps, dirty glass
//     imaging/              what becomes of the pages
//     presets.*, dialogs*   for the user
#pragma once

#include <atomic>
#include <map>

#include "drivers/wendrel/driver.h"
#include "drivers/wendrel/imaging/filter_pages.h"
#include "drivers/wendrel/imaging/filter_parameters.h"
#include "drivers/wendrel/imaging/mink_library.h"
#include "drivers/wendrel/osprey/message_window.h"
#include "drivers/wendrel/osprey/presets.h"
#include "drivers/wendrel/osprey/skip_log.h"
#include "makers/comm_ui/drop_outs.h"
#include "platform/system/optional_library.h"

namespace error {
inline constexpr int BadResolution = -4752;
inline constexpr int DropOutMissing = -4753;
inline constexpr int ScannerInUse = -4759;
inline constexpr int UserInterfaceMissing = -4772;
inline constexpr int LibraryTooOld = -4775;
inline constexpr int CurveFailed = -4777;
inline constexpr int CommonFunctionFailed = -4778;
inline constexpr int LogFailed = -4779;
inline constexpr int WrongColourSettings = -4782;
inline constexpr int InvalidImageData = -4785;
}  // namespace error

// Choices of "Gamma" beside those of the family: a straight line, and the curves that the user has drawn.
inline constexpr TagLong linearCurve = 16, firstOwnCurve = 17;

// What a scan does, whatever becomes of the settings meanwhile.
struct ScanPlan {
    bool hasTwoPictures = false;  // of each side
    bool isAutoColour = false;    // colour pages stay in colour, the others become black and white
    bool joinsSides = false;      // front and back are one page
    bool removesBlankPages = false;
    bool looksForPencil = false;  // on pages in black and white, which come in grey for it
    bool dropsColours = false;    // of pages in black and white or grey, which come in colour for it
    bool crops = false, straightens = false, removesBorder = false;
    bool asksPrint = false;  // how pages lie, before white rollers
    bool isOfUnknownSize = false;
    bool keepsSize = false;  // of the page, while it is cropped
    bool hasMargin = false;
    bool comesAsJpeg = false;  // pages that are to be raw
    bool turnsBacks = false;   // which come upside down
    bool obeysControlSheets = false, leavesControlSheetsOut = false;
    int separators = 0;     // "DetectJobSep"; 0: they are sheets like all others
    int resetsCounter = 0;  // behind which sheets (CounterReset)
    // Which sheets the computer has to find; the others the scanner does.
    bool findsControlSheets = false, findsSeparators = false;

    bool EndsJobs() const { return separators >= 3; }
    bool LeavesSeparatorsOut() const { return separators == 2 || separators == 4; }
    bool LeavesPagesOut() const {
        return removesBlankPages || leavesControlSheetsOut || LeavesSeparatorsOut();
    }
    bool SeesWholeSheet() const { return crops || (straightens && !asksPrint) || hasMargin; }
    bool EndsWithPaper() const { return crops && !keepsSize; }  // however long that is
    // The computer makes the picture of what the scanner has seen.
    bool HasFilters() const {
        return crops || straightens || removesBorder || looksForPencil || dropsColours || isAutoColour;
    }
    bool NeedsWholePages() const {
        return HasFilters() || joinsSides || removesBlankPages || comesAsJpeg || turnsBacks;
    }
};

// What the computer makes of one of up to four pictures of a sheet.
struct PictureFilter {
    SideFilter filter{};
    int dotsPerInch = 200;
    int width = 0, lines = 0;  // of a page that is straightened but not cropped
    bool isNegative = false;   // which happens last, so that blank pages are known before
    int dropOut = -1;          // the place of the condition whose colours go
};

using PictureFilters = std::map<int, PictureFilter>;  // by wendrel::WindowNumber

// What has come through all stages.
struct FoundCodes {
    std::atomic<int> patch = 0;  // CounterReset
    std::atomic<int> sheet = 0;
};

class OspreyDriverC final : public WendrelDriverC {
  public:
    OspreyDriverC();

    // ---- What rules and dialogs ask

    bool hasAutoColour = false;
    bool isMonochrome = false;
    bool hasDetectionLevel = false;
    bool straightensOnWhite = false;         // where rollers aren't black
    bool tellsImprint = false;               // with each page
    bool prohibitsCompression = false;       // by the scanner
    int modeBeforeAutoColour = 0;            // of "MyMode"
    bool joinsFromDuplex = false;            // before both sides became one page, each had its own
    std::atomic<bool> wantsOneSide = false;  // somebody has said so since then

    static constexpr int mostOwnCurves = 50;
    const CommUICurves& GetOwnCurves(bool isColour) const { return ownCurves_[isColour]; }
    std::string GetOwnCurveName(bool isColour, TagLong curve) const;

    void FindOwnCurves();            // by their names, after the list or the settings have changed
    void EditOwnCurves(HWND owner);  // of the kind of image that "Window" selects
    void EditOwnSizes(HWND owner);
    const MCDConditions& GetDropOuts() const { return dropOuts_; }
    void EditDropOuts(HWND owner);
    bool HasUsersPattern();
    bool HasItsPattern();      // no picture wants a halftone that isn't there
    TagLong outerSide = 1;     // "MySide2" while an inner dialog looks at another side
    bool isConfirmed = false;  // by the last question

    PresetList presets;
    bool isUsingPreset = false;   // changes of settings are the preset's own
    void UsePreset(int number);   // 0: none
    void ShowPreset(int number);  // whose settings these are

    // ---- Life (device_open.cpp)

    void OnStart() override;
    void OnClose() override;
    void ReloadPageSizes() override;
    std::vector<std::string> GetStoredConnections() const override;
    GeometryFilters GetGeometryFilters() const override { return GeometryFilters::OfDriver; }
    std::vector<int> GetParts() override;
    bool DeliversWholePage() override;  // window.cpp
    Extent<SDKRatC> GetAreaMaximum(Axis axis) override;
    Extent<int> GetAxisLimits(Axis axis) override;

    // ---- A scan

    void OnStackStart() override;  // scan_start.cpp
    void OnStackEnd() override;    // warnings.cpp: tells which pages were left out, if the user wants to know
    void PrepareScan() override;
    void AddStages(PageStages& stages) override;  // imaging/stages.cpp
    void DevStartBatch() override;
    void DevStartWindow() override;  // control_sheets.cpp
    void SendWindowTags() override;  // read_image.cpp
    void DevReadFirst(SDKMsgPtr& data) override;
    void DevReadNext(SDKMsgPtr& data) override;
    void DevEndWindow() override;

    bool HasItsCurves() override;  // tone.cpp

  private:
    // device_open.cpp
    void OnScannerFound() override;
    void TellWarnings() override {}  // each batch does
    void ReadScannerVersions();
    void BindLibraries();
    void ReadOwnCurves();
    void EditDropOuts(HWND owner, LONG* chosen);
    CommUISizeLimits GetSizeLimits() const;
    void AddOwnSizes();

    // scan_start.cpp
    void CheckSettings();
    void CheckSides();
    ScanPlan MakePlan();
    bool WantsJpeg();     // of the picture that "Window" selects
    bool IsCompressed();  // what the scanner sends of the picture that "Window" selects
    int GetFeedTimeout() override;
    void ReadBackLevels();

    // warnings.cpp
    void TellWear();
    bool IsFirstToday(const char* warning) const;
    void Warn(const std::string& text);

    // window.cpp
    struct PictureSize {
        int width, lines;  // dots
    };
    void SendWindows() override;
    bool DetectsPageSize() override;
    int GetSheetsAhead() override;
    void FillWindow(wendrel::SetWindowData& window, int side) override;
    void FillPlace(wendrel::SetWindowData& window);
    void FillPicture(wendrel::SetWindowData& window);
    // What the computer does with the picture, the scanner leaves alone.
    bool IsMirroredByScanner() override { return IsOn("MirrorImage") && !plan_.HasFilters(); }
    bool IsReversedByScanner() { return IsOn("ReverseImage") && !plan_.NeedsWholePages(); }
    void FillCompression(wendrel::SetWindowData& window);
    void FillLevels(wendrel::SetWindowData& window);
    void FillColour(wendrel::SetWindowData& window);
    bool IsSmooth();
    bool MakesTone();  // of the picture that "Window" selects; else the scanner does
    std::uint32_t GetEmphasisCode(int sharpness);
    void FillSheets(wendrel::SetWindowData& window);
    int GetScannedBits() override;
    std::vector<int> GetScannedWindows();
    int GetWindowNumber();  // that "Window" selects
    SDKRatC GetScannedResolution();
    ScannedArea GetScannedArea() override;
    PictureSize GetPictureSize();
    void SendParts();
    void SendPart(int side, int number);

    // tone.cpp
    std::vector<int> GetWantedPictures();
    void SendTables(int side) override;
    void SendCurveOf(int side, const Levels& levels, int channel);
    // One, or one for each colour; none: the scanner has its own.
    std::vector<Levels> GetUsersCurves(bool isColour);
    void ChooseCurves(bool isColour, ZELK_IMG_PRM& how);

    // read_image.cpp
    void BeginPicture();
    std::unique_ptr<SDKMsgDataC> ReadPiece();
    void ReadWholePicture();
    int CountLinesRead() const;
    void ReadSheetAway();

    // control_sheets.cpp
    void LookAtSheet() override;
    int GetSheetCode();
    int RecognisePicture();
    PageImage LookAtPicture();
    void OnSeparator();
    void ObeyLatestSheet() override;
    void Obey(int code) override;

    // counter_reset.cpp
    void ResetCounterIfDue();
    int AwaitPatchCode();
    void LeaveSheetOut(int code);
    std::unique_ptr<PageStage> MakeCodeWatch();

    // imaging/stages.cpp
    PictureFilters MakePictureFilters();
    PictureFilter MakePictureFilter(int window);

    std::string folder_;  // of the scanner, with a backslash at its end
    std::string settings_;
    OptionalLibrary commUI_;
    std::array<CommUICurves, 2> ownCurves_;  // for grey, for colour
    OptionalLibrary dropOutLibrary_;
    MCDConditions dropOuts_;  // colours that vanish from forms, by the user's names

    ScanPlan plan_;
    PictureFilters filters_;                // of the sheet at hand
    ChosenFilters<PictureFilters> chosen_;  // ... and those of the sheets before
    int filterNumber_ = 0;
    int frontLevel_ = 0, backLevel_ = 0;  // of what shows behind the paper
    int sheet_ = 0;                       // of the stack, from 1 on
    SkipLog log_;
    std::optional<MessageWindow> result_;  // of the last stack
    bool hasToldWear_ = false;             // in this one
    // The picture that the application waits for.
    struct {
        int number = 0;  // wendrel::WindowNumber
        std::size_t readLength = 0;
        std::size_t lineBytes = 0;  // 0: compressed
        bool hasEnded = false;
        bool isAhead = false;  // all of it has been read before its turn
        PagePieces pieces;
    } picture_;
    std::vector<int> orders_;   // of control sheets, for the next sheet on
    bool isSheetGone_ = false;  // nobody else reads it
    int separator_ = 0;         // the last sheet was one (CounterReset)
    FoundCodes found_;
};

// The imprinter begins anew behind sheets with a patch code, which the computer finds, or behind separators.
enum CounterReset : int { AnyPatch = 8, Patch2, Patch3, PatchT, Separator, DroppedSeparator };

int WindowNumberOf(int window);  // of a value of "Window"

std::span<const ScannerModel> OspreyModels();  // models.cpp
CapabilityTable OspreyCapabilities();
