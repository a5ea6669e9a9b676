// Sheet by sheet: the scanner feeds by itself, or somebody does it by hand.
#include "drivers/wendrel/driver.h"
#include "kit/module/catch_error.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"

using namespace wendrel;

void WendrelDriverC::DevStartWindow() {
    if (!Scan().IsSheetStart()) {  // it was scanned together with the front
        if (Scan().IsCancelled()) throw error::Cancelled;
        return;
    }
    ObeyLatestSheet();
    EndWaitIfUnwanted();
    if ((run_.awaitsSheet && LooksForSheets()) || MeasuresEachSheet()) AwaitSheet();
    if (run_.sheetsLeft == 0) SetUp();
    if (run_.failure != 0) throw run_.failure;
    StartScanner();
    AwaitData();
    BeginSheet();
    if (run_.sheetsLeft != allSheets) --run_.sheetsLeft;
    CountImprint();
    LookAtSheet();
}

void WendrelDriverC::SendWindowTags() {
    SDKDriverBaseC::SendWindowTags();
    PutTag(tag::ImageWidth, sheet_.page.width);  // as the sheet goes through
    PutTag(tag::ImageLength, sheet_.page.lines);
    if (!IsImageType(BitonalImage))
        PutTag(GetTagByName("JpegQuality").GetId(), static_cast<LONG>(GetTagLong("JpegQuality")));
    if (!FindsControlSheets() || !Scan().IsSheetStart()) return;
    run_.awaitedSheet = latestSheet_.number + 1;
    PutNote(SheetNote{.number = run_.awaitedSheet, .isMirrored = IsMirroredByScanner()});
}

void WendrelDriverC::StartScanner() {
    run_.awaitsSheet = false;
    ExpectSheet(true);
    if (!std::exchange(run_.isScanDue, false)) return;
    try {
        device_.SendCmd(ScanCDB());
    } catch (int) {
        if (device_.HasDoneNothing()) ExpectSheet(false);
        throw;
    }
}

// Somebody feeds a sheet by hand, and the scanner can't wait for it, or has to know its size before it draws it in.
void WendrelDriverC::AwaitSheet() {
    const Deadline deadline(static_cast<DWORD>(GetFeedTimeout()) * 1000);
    while (!device_.HasDocument()) {
        device_.SendCmd(HopperDownCDB());  // or the sheet doesn't reach the rollers
        EndWaitIfUnwanted();
        if (deadline.Passed()) {
            device_.ForgetWindows();
            throw error::NoPage;
        }
        Sleep(10);
    }
    if (MeasuresEachSheet()) {
        GetTag(tag::PageSize).SetAscii(run_.pageSize);
        ChooseDetectedSize();
    }
    SetUp();
}

void WendrelDriverC::AwaitData() {
    constexpr DWORD longest = 60'000;  // milliseconds; sheets that somebody feeds have a limit of their own
    const Deadline deadline(IsHandFed() ? INFINITE : longest);
    GetDataBufferStatusCDB command;
    DataBufferStatusData status;
    for (; !deadline.Passed(); Sleep(10)) {
        try {
            device_.SendCmdReadBlock(command, status);
            if (status.FilledDataBuffer != 0) return;
        } catch (int code) {
            if (code == error::NoPage || code == error::ScannerStopped) ExpectSheet(false);
            if (!AwaitsNextSheet(code))
                throw code == error::ScannerStopped && Scan().IsStopRequested() ? error::NoPage : code;
            if (LooksForSheets())
                AwaitSheet();
            else
                SetUp();
            StartScanner();
        }
        EndWaitIfUnwanted();
    }
    throw error::TimedOut;
}

// The scanner has run out of sheets while more are to come by hand.
bool WendrelDriverC::AwaitsNextSheet(int code) {
    constexpr TagLong startButton = 2;
    if (Scan().IsStopRequested()) return false;
    if (code == error::ScannerStopped) return GetTagLong("ManualFeed") == startButton;
    return code == error::NoPage && IsHandFed() && LooksForSheets();
}

// Once paper moves, a stop lets it come out; by hand, or before a run of its own, none moves yet.
void WendrelDriverC::EndWaitIfUnwanted() {
    const bool isCancelled = Scan().IsCancelled(), isPaperStill = IsHandFed() || run_.sheetsLeft == 0;
    if (!isCancelled && !(isPaperStill && Scan().IsStopRequested())) return;
    if (IsHandFed() && !LooksForSheets()) ExpectSheet(false);  // else it was there before the scanner began
    device_.ForgetWindows();
    throw isCancelled ? error::Cancelled : error::NoPage;
}

void WendrelDriverC::DevEndWindow() {
    if (Scan().IsDuplex() && Scan().IsFrontSide()) return;
    run_.page = (run_.page + 1) % 256;
    const bool separatesJobs = IsOn("DetectJobSep") && GetTagLong(tag::ScanAhead) == 1 && !IsHandFed();
    if (Scan().IsCancelled()) return;  // the scanner has forgotten the stack
    if (!separatesJobs || run_.isStackDone || device_.HasDocument() || IsSheetInside()) return;
    run_.isStackDone = true;
    Scan().OnJobSeparator();
}

// The feeder is empty before the last sheet has been read. What is found out here the next sheet's start would ask for.
bool WendrelDriverC::IsSheetInside() {
    if (run_.sheetsLeft == 0) return false;
    run_.failure = CatchError([&] { AwaitData(); });
    return run_.failure == 0;
}

void WendrelDriverC::DevEndBatch() {
    DropRest();
}

void WendrelDriverC::DevCancel() {
    device_.ForgetWindows();
    throw error::Cancelled;
}

void WendrelDriverC::DevStopFeeding() {
    device_.SendCmd(StopADFCDB());
}
