// Sheet by sheet: fed, photographed on both sides at once, read.
#include "drivers/brisca/plover/driver.h"
#include "drivers/brisca/plover/imaging/page_work.h"
#include "kit/scan/page_repair.h"
#include "platform/window/input.h"

using namespace brisca;

void PloverDriverC::PrepareScan() {
    BriscaDriverC::PrepareScan();
    hasNewTones_ = false;
    constexpr int usual = 64;  // megabytes
    const int most = ReadDriverNumber("BufferSize", usual);
    sheet_.mostHeld = static_cast<std::size_t>(most < 0 ? usual : most) << 20;
}

std::unique_ptr<PageStage> PloverDriverC::MakeOwnStage() {
    auto stage = MakePageStage(*this);
    return IsLogging() ? WithLoggedQueues(std::move(stage)) : std::move(stage);
}

void PloverDriverC::DevStartWindow() {
    if (!Scan().IsSheetStart()) return;  // the back was photographed together with the front
    sheet_.Begin(GetSheetLayout());
    ReadButtons();
    if (stopsFeeding_ || pressed_.stop) throw error::NoPage;
    WaitForSheet();
    FeedSheet(Scan().IsDuplex());
    dump_.Begin();
    if (!IsShownFirst(singlePage_.NoteSheet())) return;
    const LogStep look("PreScanFunction");
    sheet_.ReadAhead(device_);
    hasNewTones_ = true;
    const auto draw = [&](int side) {
        return Preview(*this, (side == 0) != BacksComeFirst(), sheet_.MakePicture(side));
    };
    // A new batch begins with the sheet that the operator sees.
    if (panel_.ShowSheet({sheet_.CountSides(), draw, [&] { return TakeScannerKeys(); }}))
        return ReadButtons();
    sheet_.Begin({});  // nobody gets it
    throw error::NoPage;
}

// ---- Paper that somebody puts in by hand

void PloverDriverC::WaitForSheet() {
    enum Feed { Standard, Manual, ByKey, Automatic };
    constexpr int breath = 100, second = 1000;  // milliseconds
    const TagLong feed = GetTagLong("ManualFeedEx");
    if (feed == Standard || device_.HasPaper()) return;

    panel_.TakeChanges();
    panel_.Tell(ScanPanel::State::Waiting);
    const Deadline patience(static_cast<DWORD>(GetTagLong(tag::ManualTimeout)) * second);
    for (pressed_ = {}; feed == ByKey ? !pressed_.start : !device_.HasPaper(); Scan().Pause(breath)) {
        ReadButtons();
        if (pressed_.stop || Scan().IsStopRequested() || patience.Passed()) throw error::NoPage;
    }
    if (feed == Automatic) Scan().Pause(static_cast<int>(GetTagLong("TagScanWait")) * second);
    panel_.Tell(ScanPanel::State::Scanning);
    if (panel_.ApplyChanges()) hasNewTones_ = true;
}

// ---- A look at sheets before they go on

bool PloverDriverC::IsShownFirst(bool isFirstOfBatch) {
    enum When { Never, FirstOfBatch, WhileWanted, Always };
    if (!panel_.IsOpen() || !GetTagLong("TagPreScan")) return false;
    const TagLong when = GetTagLong("PrescanMode");
    return when == FirstOfBatch ? isFirstOfBatch : when != Never;
}

ScanPanel::Buttons PloverDriverC::TakeScannerKeys() {
    const LogStep step("GetReadPanel");
    PanelReadData keys;
    device_.ReadData(PanelKeys, keys);
    if (keys.StartKey) Log("GetReadPanel StartKey Check  StartKey ON");
    if (keys.StopKey) Log("GetReadPanel StopKey Check  StopKey ON");
    return {.start = keys.StartKey != 0, .stop = keys.StopKey != 0};
}

// Of the scanner and of the panel on the screen.
ScanPanel::Buttons PloverDriverC::TakeButtons() {
    const ScanPanel::Buttons scanner = TakeScannerKeys(), panel = panel_.TakeButtons();
    return {scanner.start || panel.start, scanner.stop || panel.stop, panel.newBatch};
}

void PloverDriverC::OnNewBatch() {
    constexpr TagLong atBatch = 6;
    beginsJob_ = GetTagLong(tag::DetectJobSeparator) != 0;
    if (Prints() && GetTagLong("EndorserResetReason") == atBatch) {
        Numbers().Use(GetTagLong("EndorserIncRestart"));
        DefineImprint(GetTagLong(tag::NextNumber));
    }
}

// ---- Pages

bool PloverDriverC::BacksComeFirst() {
    return GetTagLong(tag::ScanType) == scan_type::BackFirst;
}

void PloverDriverC::SendWindowTags() {
    const KeyValue side(GetTag(tag::Window), Scan().IsFrontSide() ? 1 : -1);
    BriscaDriverC::SendWindowTags();
    const Area area = GetScannedArea();
    const SheetLayout::Side& wanted = sheet_.Layout().sides[!Scan().IsSheetStart()];
    const int resolution = GetResolution();
    PutTag(tag::ImageWidth, static_cast<LONG>(wanted.width));
    PutTag(tag::ImageLength, std::min(wanted.lines, area.length * resolution / unitsPerInch));
    PutTag(tag::BitsPerSample, 8);
    PutTag(tag::LineAlignment, sheet_.Layout().IsPassedOn() ? 4 : 1);
    if (IsImageType(ColourImage)) PutTag(tag::PlanarConfiguration, repair::linesOfColours);
    PageNote page{.isFront = Scan().IsFrontSide(), .sheet = FedSheets()};
    if (hasNewTones_) page.tones = PageWork(*this, page.isFront ? 1 : -1);
    PutNote(page);
    if (std::exchange(beginsJob_, false)) PutTag(tag::JobSeparatorDetected, 1);
}

void PloverDriverC::DevReadNext(SDKMsgPtr& data) {
    const auto dump = [&] {
        if (data) dump_.Write(To<SDKMsgDataC>(*data).Data());
    };
    try {
        sheet_.Read(device_, !Scan().IsSheetStart(), data);
    } catch (int) {
        dump();
        throw;
    }
    dump();
}

// For trying things out without a scanner. Who holds Shift has an empty feeder, who holds Alt a jam.
void PloverDriverC::OnDemoPage(int& width, int& lines) {
    const auto isHeld = [](int key) { return GetAsyncKeyState(key) < 0; };
    if (isHeld(VK_SHIFT)) throw error::NoPage;
    if (isHeld(VK_MENU)) throw error::PaperJam;
    const int around = 2 * GetMargin() * GetResolution() / unitsPerInch;
    width += around;
    lines += around;
    PutTag(tag::ImageWidth, width);
    PutTag(tag::ImageLength, lines);
    if (Prints()) PutTag(tag::ImprintedText, "Endorser string");
    if (Scan().IsSheetStart()) NoteFedSheet();
    PutNote(PageNote{.isFront = Scan().IsFrontSide(), .sheet = FedSheets()});
    TellCounts();
}

// What is known once the sheet has passed goes with its pages, behind their data.
void PloverDriverC::DevEndWindow() {
    if (!sheet_.HasPassed()) return;
    SendChequeLine(Scan().IsFrontSide());
    if (Scan().IsSheetStart()) ReadImprint();
    if (features_.hasImprinter)
        PutTag(tag::ImprintedText, printed_);  // nothing: not that of the sheet before
    TellCounts();
}
