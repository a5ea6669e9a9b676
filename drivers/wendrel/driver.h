// The driver of a family of sheet-fed scanners that speak one set of commands (commands.h). Each driver of the family
// hands in its tables (FamilyTables; drivers/lapwing shows how) and overrides the few steps that it does differently.
//
//     device_open.cpp   finding out who the scanner is and what it can do
//     scan_start.cpp    once a batch: is there paper, what is to be scanned
//     window.cpp        one picture of each sheet, from the settings
//     tone.cpp          tables that the user has made
//     scan.cpp          sheet by sheet, also those that are fed by hand
//     read_image.cpp    the data of both sides
//     control_sheets.cpp  ... and sheets that change what the next ones are scanned as
//     imprinter.cpp, warnings.cpp
//     settings*.cpp     the settings that drivers of the family share, with their rules
//     dialogs.cpp       what dialogs call
//
// Rules of settings reach it with DriverOf<WendrelDriverC>(tag).
#pragma once

#include <array>
#include <deque>
#include <string>

#include "drivers/wendrel/device.h"
#include "drivers/wendrel/imaging/control_sheets.h"
#include "drivers/wendrel/imprint_code.h"
#include "kit/driver/driver.h"
#include "kit/settings/values.h"

// What the models of a driver can do: its own rows, and then those of the family (models.cpp).
std::vector<CapabilityRow> CapabilitiesOf(std::span<const ScannerModel> models, CapabilityTable own);

// What a driver of the family hands in.
struct FamilyTables {
    CapabilityTable (*capabilities)();
    std::span<const Setting> settings;
    DeviceHabits device;
    std::size_t windowLength = wendrel::SetWindowData::withoutChroma;
    bool obeysControlSheets = false;  // by itself; else the host looks for them
    // Inches: longer pages are offered only when the scanner takes a window of this length; else the other is the longest.
    int probedLength = 0, lengthWithout = 14;
    // With the connection "None" each batch fails: as its settings say, else with this. 0: there are drawn pages.
    int errorWithoutScanner = error::NoSense;
};

// What the scanner says of itself when the driver starts.
struct Features {
    bool hasImprinterBehind = false;  // behind the scan; "post"
    bool hasImprinterBefore = false;
    bool hasFontChoice = false;    // of the imprinter
    bool countsDigits = false;     // ... which prints counters with fewer than seven
    bool hasBlackRollers = false;  // behind both sides, so that the paper's edge can be found
    bool readsControlSheets = false;
    bool stopsAtSkew = false;
    bool stopsAtDoubleFeed = false;  // or goes on and beeps
    bool waitsForPaper = false;      // by itself, while sheets are fed by hand
    bool feedsFast = false;
    bool hasBackLamp = false;
    bool hasSerialNumber = false;
    bool lacksGreyThreshold = false;
    bool takesLongPaper = false;
};

// What a scanner sees of a sheet as it goes through, in 1/1200 inch.
struct ScannedArea {
    std::uint32_t left, top, width, length;
    std::uint32_t documentWidth, documentLength;  // where it lies
};

struct PageDots {
    int width = 0, lines = 0;
};

// A crooked sheet needs a wider window than a straight one; all in 1/1200 inch.
int SkewedWidth(int width, int length, int widest);

std::uint32_t WholeWords(std::uint32_t units, SDKRatC resolution);  // not more than these

int BrightnessCode(TagLong brightness);       // as SET WINDOW wants it
int DocumentCode(std::string_view pageSize);  // 0: none that the scanner knows
inline constexpr int noHalftone = -1;
int HalftoneCode(std::string_view dither);  // the pattern of a choice of "Dither"

inline constexpr TagLong ownCurve = 1;         // a choice of "Gamma": the tables that the user has made
using Levels = std::array<std::uint8_t, 256>;  // of light, for each that comes in

class WendrelDriverC : public SDKDriverBaseC {
  public:
    explicit WendrelDriverC(const FamilyTables& tables);

    CapabilityTable GetCapabilityTable() const override { return tables_.capabilities(); }
    WendrelDeviceC& Device() override { return device_; }

    const Features& GetFeatures() const { return features_; }  // for the rules of settings

    // ---- Life

    void OnStart() override;  // device_open.cpp
    ResultWord MessageProc(UINT message, WPARAM param1, LPARAM param2) override;
    void SaveSettings(const SDKTagBaseC::Writer& write) override;

    // ---- Dialogs (warnings.cpp, imprinter.cpp, dialogs.cpp)

    enum class Roller { Clean, Replace };
    void ReadRollerLevels();               // into "CleanRoller" and "ReplaceRoller"
    void ClearRollerWarning(Roller what);  // replaced rollers are clean, too
    void ShowMessage(const char* text, const char* dialog,
                     HWND owner);  // as the driver's own dialogs show it

    ImprintCode GetImprint(int start);  // throws error::ImprintInvalid when nobody can print it
    bool CanPrintImprint();             // or it is off
    virtual bool HasItsCurves();        // "Gamma" wants none of the user's, or they are there

    // Whatever area was chosen. It may still be cut out of a page that is scanned whole.
    virtual bool DeliversWholePage();
    virtual bool ScansWholePage() { return DeliversWholePage(); }
    // Of the side and the part of its page that "Window" and "SubWindow" select, in dots, as the sheet goes through.
    RECT GetPlaceOnSheet();
    virtual std::vector<int> GetParts();  // values of "SubWindow" with a tone of their own
    bool CountsPartsFromPage() const override { return true; }

    // ---- A scan

    void OnStackStart() override;  // scan_start.cpp
    void PrepareScan() override;
    void AddStages(PageStages& stages) override;              // control_sheets.cpp
    std::unique_ptr<DevHooks> MakeSimulatedPages() override;  // scan_start.cpp
    bool IsMirrored() override { return FindTagLong("MirrorImage") != 0; }
    // The sheet that waits in the feeder is measured before its scan; none may go before it is.
    bool ScansAhead() override { return (IsHandFed() || !DetectsPageSize()) && SDKDriverBaseC::ScansAhead(); }
    void DevStartBatch() override;
    bool DevPaperReady() override;
    void DevStartWindow() override;  // scan.cpp
    void SendWindowTags() override;
    void DevReadNext(SDKMsgPtr& data) override;  // read_image.cpp
    void DevEndWindow() override;
    void DevEndBatch() override;
    void DevCancel() override;
    void DevStopFeeding() override;

  protected:
    // ---- Steps that drivers of the family may do differently. `side` is a value of "Window": 1 the front, -1 the back,
    // 2 and -2 second pictures of the same sheet

    virtual void OnScannerFound() {}  // at the start of the driver, before it is asked anything
    virtual void TellWarnings();
    virtual void CheckScan();    // before the first sheet moves: what can't be scanned is thrown
    virtual void SendWindows();  // all of a sheet
    virtual void FillWindow(wendrel::SetWindowData& window, int side);
    virtual void SendTables(int side);  // that the window refers to
    virtual void SendImprint();
    virtual void LookAtSheet() {}    // it is inside, and its data can be read
    virtual void ObeyLatestSheet();  // control_sheets.cpp
    virtual void Obey(int code);     // a control sheet, before the next sheet is scanned
    virtual bool IsMirroredByScanner() { return false; }

    int GetRehearsedError();       // without a scanner, what the settings want to go wrong; 0: nothing
    void ChooseDetectedSize();     // before a scan that wants the size of the paper
    virtual int GetFeedTimeout();  // seconds that a sheet may take to be fed by hand

    // Of the side that "Window" selects.
    virtual int GetScannedBits();  // a pixel
    virtual ScannedArea GetScannedArea();
    ScannedArea GetChosenArea();  // by the user, whatever more of the page is scanned
    RECT ToDots(const ScannedArea& area);
    PageDots GetScannedDots();

    void SendWindow(int side);
    void FillArea(wendrel::SetWindowData& window);
    void FillImageKind(wendrel::SetWindowData& window);
    void FillTone(wendrel::SetWindowData& window);
    void FillFeeding(wendrel::SetWindowData& window);
    virtual int GetSheetsAhead();
    void TellNextImprint();          // where the next batch goes on, unless each begins anew
    void ExpectSheet(bool mayCome);  // the next one, which takes a number with it
    void SendCurve(const Levels& levels, int channel, int dataType = wendrel::GammaTable);
    void SendDither(const char* setting);
    void FillTable(std::span<std::uint8_t> table, const char* setting);
    Levels GetCurve(const char* setting);

    bool IsOn(std::string_view name) { return GetTagLong(name) != 0; }
    bool IsHandFed() { return GetTagLong("ManualFeed") != 0; }
    virtual bool DetectsPageSize() { return FindTagLong("DetectPageSize") != 0; }
    bool MeasuresEachSheet() { return IsHandFed() && DetectsPageSize(); }
    // Only in a batch are there next sheets for them.
    bool DetectsControlSheets() { return IsOn("DetectControlSheet") && GetTagLong(tag::ScanAhead) == 1; }
    bool FindsControlSheets();
    static bool IsOrder(int code);
    bool IsFastColour() { return GetTagLong("FeedingSpeed") == 2 && GetScannedBits() == 24; }
    bool IsInterleaved() { return Scan().IsDuplex() && model_.sides == SideOrder::LinesInTurn; }

    const FamilyTables& tables_;
    Features features_;
    ScannerModel model_;
    std::string firmware_;

    // ---- The scan thread's own

    // The sheets that the scanner feeds after one SCAN.
    static constexpr int allSheets = 255;
    struct Run {
        bool awaitsSheet = false;  // somebody is to feed it by hand
        bool isScanDue = false;
        int sheetsLeft = 0;        // allSheets: until the feeder is empty
        int sheetsOwed = 0;        // by a run of its own; 0: as many as the settings say
        int page = 0;              // as READ counts them
        int dummyLines = 0;        // before the back begins
        int awaitedSheet = 0;      // that may turn out to be a control sheet (LatestSheet)
        int failure = 0;           // of the next sheet, known already
        bool isStackDone = false;  // which ends a job
        std::string pageSize;      // of sheets that have none of the usual ones
    };
    Run run_;
    struct {
        int start = 0;  // as the settings had it; 0: the stack has none yet
        int next = 0;   // the number on the next sheet
    } imprint_;
    MinkLibrary mink_;

  private:
    // device_open.cpp
    void IdentifyScanner();
    void ReadFeatures();
    void ReadVersions();
    bool TakesLength(int inches);

    // imprinter.cpp
    void BeginImprint();
    void CountImprint();
    bool CountsOnBehindStack();
    void SetClock();

    // scan_start.cpp
    void SetUp();
    void ReadAdjustment();
    void WaitWhileBusy();
    void DropRest();
    bool hasRest_ = true;  // of a scan that nobody has ended, maybe another program's

    // scan.cpp
    void StartScanner();
    bool LooksForSheets() { return !features_.waitsForPaper || MeasuresEachSheet(); }
    void AwaitSheet();
    void AwaitData();
    bool AwaitsNextSheet(int code);
    void EndWaitIfUnwanted();
    bool IsSheetInside();
    LatestSheet latestSheet_;
    int orderedSides_ = 0;     // by a control sheet, for the rest of the stack
    TagLong chosenSides_ = 0;  // by the user, for the last scan

    // read_image.cpp
    struct Side {
        std::size_t toSkip = 0;  // bytes that come before the page
        std::size_t left = 0;    // ... and those of it that are still to come
        std::size_t taken = 0;
        std::size_t surplus = 0;  // that came behind the page
        bool hasEnded = false;
    };
    void BeginSheet();
    int NextSide(int asked);
    bool HasSheetEnded();
    void SplitPlanes(int side, std::span<const std::uint8_t> bytes, SDKMsgPtr& data);
    void Deliver(int side, std::unique_ptr<SDKMsgDataC> piece, SDKMsgPtr& data);
    [[noreturn]] void EndSide(int side);

    struct Sheet {
        PageDots page;
        std::array<Side, 2> sides;   // front, back
        std::size_t planeBytes = 0;  // a line of one colour
        std::size_t lineBytes = 0;
        std::size_t readLength = 0;
        std::size_t mostSurplus = 0;
        bool readsBackNext = false;
        std::array<std::vector<std::uint8_t>, 2>
            rest;  // of lines that the last block didn't bring to their end
        std::deque<std::unique_ptr<SDKMsgDataC>> held;  // until the page's length is known
    };
    Sheet sheet_;

    WendrelDeviceC device_;
};
