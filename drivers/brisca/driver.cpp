#include "drivers/brisca/driver.h"

#include <span>
#include <utility>

#include "drivers/brisca/trace.h"
#include "kit/module/catch_error.h"

using namespace brisca;

ResultWord BriscaDriverC::MessageProc(UINT message, WPARAM param1, LPARAM param2) {
    if (IsLogging()) LogMessage(message, param1, param2, {});
    ResultWord answer = 0;
    const int failure = CatchError([&] { answer = Answer(message, param1, param2); });
    if (IsLogging()) LogMessage(message, param1, param2, failure ? ToResult(failure) : answer);
    if (failure) throw failure;
    return answer;
}

// Who changes settings or flushes pages begins anew. What the panel's operator has started meanwhile is for that scan, however
// often it is flushed before.
ResultWord BriscaDriverC::Answer(UINT message, WPARAM param1, LPARAM param2) {
    const auto ask = [&] { return SDKDriverBaseC::MessageProc(message, param1, param2); };
    switch (message) {
        case message::SetLong: singlePage_.Forget(); return ask();
        case message::Flush: singlePage_.Forget(); return panel_.HasStarted() ? 0 : ask();
        case message::StartScan: panel_.ForgetStart(); return singlePage_.Start(ask);
        case message::NextPage:
            panel_.ForgetStart();
            return singlePage_.AskForNext(GetTagLong("TwainScanMode"), reinterpret_cast<const LONG*>(param2),
                                          ask);
        default: return ask();
    }
}

LRESULT BriscaDriverC::CallDialogCallback(const std::string& dialog, const char* event, LPARAM data) {
    if (!dialog.empty()) Log("%s_%s", {dialog, event});
    return SDKDriverBaseC::CallDialogCallback(dialog, event, data);
}

int BriscaDriverC::ReadToneFile(SDKTagBaseC* table, HWND owner) {
    constexpr int wrongFile = -4770;
    int result = 0;
    const int failure = CatchError([&] { result = LoadGammaFile(table, nullptr, owner); });
    if (failure) throw failure == error::NothingThere ? wrongFile : failure;
    return result;
}

DevHooks& BriscaDriverC::Hooks() {
    if (!IsLogging() || Device().IsNoDevice()) return SDKDriverBaseC::Hooks();
    if (!loggedHooks_) loggedHooks_ = MakeLoggedHooks();
    return *loggedHooks_;
}

void BriscaDriverC::PrepareScan() {
    if (singlePage_.HasEnough()) throw error::NoPage;
    scannedPages_ = static_cast<int>(GetTagLong(tag::ScannedPages));  // applications may count anew
    fedSheets_ = static_cast<int>(GetTagLong(tag::FedSheets));
}

void BriscaDriverC::DevStartBatch() {
    constexpr int patience = 60'000;  // milliseconds
    stopsFeeding_ = false;
    panel_.Tell(ScanPanel::State::Scanning);
    WakeUp(patience);
    Device().SendCmd(scsi::ObjectPositionCDB(scsi::Position::Unload));
    ReadButtons();
    if (std::exchange(beginsStack_, false)) pressed_ = {};  // when nothing ran, or for the stack before
    DefineScanMode();
}

void BriscaDriverC::WakeUp(int milliseconds) {
    KeepTrying(milliseconds, {error::NotReady}, [&] { Device().SendCmd(scsi::TestUnitReadyCDB()); });
}

// Each press is told once.
void BriscaDriverC::ReadButtons() {
    const ScanPanel::Buttons now = TakeButtons();
    pressed_.start |= now.start;
    pressed_.stop |= now.stop;
    if (now.newBatch) OnNewBatch();
}

void BriscaDriverC::FeedSheet(bool bothSides) {
    constexpr std::uint8_t windows[] = {FrontWindow, BackWindow};
    const auto wanted = std::span(windows).first(bothSides ? 2 : 1);
    Device().SendCmd(scsi::ObjectPositionCDB(scsi::Position::Load));
    NoteFedSheet();
    OnSheetFed();
    Device().SendCmdWrite(scsi::ScanCDB(wanted.size()), wanted);
}

void BriscaDriverC::TellCounts() {
    PutTag(tag::ScannedPages, ++scannedPages_);
    PutTag(tag::FedSheets, fedSheets_);
    panel_.TellPages(scannedPages_);
    Log("ScanPageFinish; pages = %d, sheets = %d", {scannedPages_, fedSheets_});
}

void BriscaDriverC::DevEndBatch() {
    panel_.Tell(ScanPanel::State::Ready);
    Device().SendCmd(scsi::ObjectPositionCDB(scsi::Position::Unload));
}

void BriscaDriverC::DevStopFeeding() {
    stopsFeeding_ = true;
    Log("ExecStopBatchCommand");
    Device().SendCmd(StopBatchCDB());
}

void BriscaDriverC::AddStages(PageStages& stages) {
    stages.insert(stages.begin(), MakeOwnStage());
}
