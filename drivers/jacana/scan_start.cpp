// A batch begins: the scanner hears how to feed, what the tables are and what is scanned.
#include <algorithm>

#include "drivers/jacana/driver.h"
#include "platform/window/window.h"

using namespace jacana;

void JacanaDriverC::PrepareScan() {
    constexpr int inkLasts = 5'000'000;  // characters
    const bool isOld = !device_.IsNoDevice() && hasEndorser_ && printedCharacters_ > inkLasts;
    if (isOld && !std::exchange(hasWarnedOfInk_, true)) RunDialog(GetDesktopWindow(), "ENDORSERINKDIALOG", 0);
}

void JacanaDriverC::DevStartBatch() {
    batch_ = {};
    WakeUp();
    isReserved_ = false;  // whatever became of the last batch
    Reserve();
    if (GetEndorserMode() != EndorserMode::Off) GetEndorserText();  // a fault is told before paper moves
    SendModes();
    if (hasEndorser_) SendEndorserSetup();
    SendDithers();
    SendTones();
}

// The scanner draws in the first sheet, which is read whatever happens meanwhile.
void JacanaDriverC::StartFeeding() {
    const TagLong begin = GetTagLong("UseStartButton");
    const bool waits =
        begin == start_mode::StartKey || (begin == start_mode::Automatic && !Scan().IsFlatbed());
    if (MeasuresSheets()) {
        if (waits) WaitForStartKey(NobodyStarts());  // there is nothing to measure yet
        DetectWidth();
    }
    SendImageModes();
    SendWindow();
    if (waits) WaitForStartKey(NobodyStarts());
    if (begin != start_mode::StartKey && !Scan().IsFlatbed())
        device_.SendCmd(ObjectPositionCDB(Position::Load));
    batch_.hasStarted = true;
}

// It may have been switched off since the last batch, and says so first.
void JacanaDriverC::WakeUp() {
    try {
        device_.AwaitReady();
    } catch (int code) {
        if (code != error::PoweredOn) throw;
        isReserved_ = false;
    }
}

void JacanaDriverC::Reserve() {
    if (!std::exchange(isReserved_, true)) device_.SendCmd(ReserveUnitCDB());
}

void JacanaDriverC::Release() {
    if (std::exchange(isReserved_, false)) device_.SendCmd(ReleaseUnitCDB());
}

// Asked by applications, too, while no scan runs: before a batch, and before each sheet of one that isn't scanned ahead; as often
// as they like. Only the sensor is asked again: a press starts all that lies there.
bool JacanaDriverC::DevPaperReady() {
    const bool goesOn = goesOn_;
    const auto seesPaper = [&] { return SeesPaper(); };
    WakeUp();
    Reserve();
    bool isReady = WaitsForKey() ? LookForPaper(seesPaper) : SeesPaper();
    // Paper is enough for the next sheet of a stack. A scan that looks where to take its sheet from has its key already.
    const bool needsKey = !goesOn && GetTagLong("UseStartButton") == start_mode::StartKey;
    startKeySeen_ = (isReady && !needsKey) || (startKeySeen_ && (isReady || IsScanning()));
    if (WaitsForKey() && !startKeySeen_) {
        SendMode(ModeSelectScanWaitMode(true, true));
        const auto wait = [&] {
            startKeySeen_ = HasStartKey(goesOn ? error::NoPage : NobodyStarts());
            isReady = startKeySeen_ && LookForPaper(seesPaper);
        };
        wait();
        // Without paper it may be for a sheet on the glass. Or it was pressed twice for the stack that has ended.
        const bool isForGlass = !goesOn || GetTagLong(tag::ScanType) == scan_type::Automatic;
        if (startKeySeen_ && !isReady && !isForGlass) {
            startKeySeen_ = false;
            wait();
        }
    }
    goesOn_ = goesOn && isReady;
    if (!isReady && !IsScanning()) Release();
    return isReady;
}

// ---- Modes

void JacanaDriverC::SendMode(const ModePage& page) {
    device_.SendCmdWriteBlock(ModeSelectCDB(page.GetLength()), page);
}

void JacanaDriverC::SendModes() {
    constexpr int sources[] = {0, 0, 0, 1, 2, 8, 32};  // by "ScanType"
    constexpr int tolerances[] = {3, 2, 1};            // by "DFDetectPaperLength"
    ModeSelectADFControl feeding;
    feeding.ADFControl = sources[std::clamp<TagLong>(GetTagLong(tag::ScanType), 0, std::size(sources) - 1)];
    feeding.Prefeed = FeedsAhead();
    feeding.Prescan = FeedsAhead() && !IsOn("EndorserStringEnable");
    feeding.BackgroundColor = IsOn("Backing");
    feeding.DoubleDetectLength = IsOn("DFDetectLengthEnable");
    feeding.DoubleDetectThickness = IsOn("DFDetectThicknessEnable");
    feeding.EnableDoubleDetect = feeding.DoubleDetectLength || feeding.DoubleDetectThickness;
    if (feeding.DoubleDetectLength)
        feeding.DoubleDetectArg = tolerances[std::clamp<TagLong>(GetTagLong("DFDetectPaperLength"), 0, 2)];
    SendMode(feeding);

    SendMode(ModeSelectScanWaitMode(GetTagLong("UseStartButton") == start_mode::StartKey, WaitsForKey()));
    SendMode(ModeSelectUnitsPage());
}

void JacanaDriverC::SendImageModes() {
    enum { Automatic, Photo, Line };  // "WhiteBalance"
    const TagLong balance = GetTagLong("WhiteBalance");
    const bool isDrawing = IsImageType(BitonalImage) && GetDither() == 1;
    ModeSelectWhiteBalance white;
    white.WhiteBalance = balance == Photo || (balance == Automatic && !isDrawing);
    SendMode(white);
    ModeSelectDropoutColor dropout;
    dropout.DropoutColor = static_cast<std::uint32_t>(GetTagLong("DropoutColor"));
    SendMode(dropout);
}

// Each sheet has a width of its own, so the scanner must not take the next one before it has been measured.
bool JacanaDriverC::MeasuresSheets() {
    return IsOn("DetectPageSize") && !Scan().IsFlatbed() && !IsOn("Backing");
}

bool JacanaDriverC::FeedsAhead() {
    return IsOn("ScanAhead") && !MeasuresSheets();
}

// The scanner feeds the sheet for it.
void JacanaDriverC::DetectWidth() {
    constexpr LONG widest = 4848, step = 8;  // dots
    ReadMaintenanceInfo maintenance;         // comes first; the trace shows it
    device_.ReadData(MaintenanceData, maintenance);
    batch_.detectedWidth = 0;
    SendWindow();
    ReadSize size;
    device_.ReadData(SheetSize, size);
    const LONG width = static_cast<LONG>(std::min<std::uint32_t>(size.MW, widest));
    batch_.detectedWidth = (width + step - 1) / step * step;
}

// ---- Tables that the user has loaded

void JacanaDriverC::SendDithers() {
    struct Pattern {
        int number;
        const char *rows, *columns, *limits;
    };
    constexpr Pattern patterns[] = {{0x80, "DitherRows1", "DitherColumns1", "DitherPattern1"},
                                    {0x81, "DitherRows2", "DitherColumns2", "DitherPattern2"}};
    for (const Pattern& pattern : patterns) {
        const TagLong rows = GetTagLong(pattern.rows), columns = GetTagLong(pattern.columns);
        std::vector<std::uint8_t> data{static_cast<std::uint8_t>(rows), static_cast<std::uint8_t>(columns)};
        const std::vector<TagLong> limits = GetTagByName(pattern.limits).GetLongs();
        if (limits.size() < static_cast<std::size_t>(rows * columns)) continue;  // a damaged one is left out
        for (int i = 0; i < rows * columns; ++i)
            data.push_back(static_cast<std::uint8_t>(limits[static_cast<std::size_t>(i)]));
        device_.SendData(DitherTable, data, pattern.number);
    }
}

void JacanaDriverC::SendTones() {
    constexpr std::size_t entries = 1024;
    constexpr std::uint8_t bits = 10;
    constexpr std::pair<int, const char*> tables[] = {
        {8, "GammaTableRed"}, {9, "GammaTableGreen"}, {10, "GammaTableBlue"}};
    for (const auto& [number, setting] : tables) {
        const std::vector<TagLong> loaded = GetTagByName(setting).GetLongs();
        const bool isEmpty = std::ranges::all_of(loaded, [](TagLong level) { return level == 0; });
        std::vector<std::uint8_t> data{static_cast<std::uint8_t>(number), bits};
        for (std::size_t i = 0; i < entries; ++i) {  // nobody has loaded one: tones stay as they are
            const TagLong level = isEmpty ? static_cast<TagLong>(i) : i < loaded.size() ? loaded[i] : 0;
            data.push_back(static_cast<std::uint8_t>(level >> 8));
            data.push_back(static_cast<std::uint8_t>(level));
        }
        device_.SendData(ToneTable, data, number);
    }
}
