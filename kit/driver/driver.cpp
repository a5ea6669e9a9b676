#include "kit/driver/driver.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "kit/driver/page_reader.h"
#include "kit/module/catch_error.h"
#include "platform/system/meanwhile.h"
#include "platform/system/time.h"
#include "platform/window/input.h"
#include "platform/window/message.h"
#include "runtime/lw1.h"

SDKDriverBaseC::SDKDriverBaseC() : pages_(std::make_unique<PageReader>(*this)) {}

SDKDriverBaseC::~SDKDriverBaseC() = default;

// ---- Messages

namespace {

// What passes while the runtime takes the module down.
bool PassesWhenClosing(UINT message) {
    switch (message) {
        case message::GetErrorText:
        case message::GetInstance:
        case message::Query1177:
        case message::Query1280:
        case message::Query1281:
        case message::Query1282:
        case message::Close: return true;
        default: return false;
    }
}

// Texts are asked for by the scan's threads, too, and need nobody's turn.
bool NeedsNoTurn(UINT message) {
    return message != message::Close && PassesWhenClosing(message);
}

bool IsAboutPages(UINT message) {
    switch (message) {
        case message::Start:
        case message::StartScan:
        case message::NextPage:
        case message::WaitPageData:
        case message::ReadData:
        case message::EndWindow:
        case message::EndPage:
        case message::EndDocument:
        case message::Flush: return true;
        default: return false;
    }
}

// About the page at hand, if there is one.
bool IsQuestion(UINT message) {
    return (message >= message::GetLong && message <= message::GetAttributes) ||
           (message >= message::GetDefaultLong && message <= message::GetDisplayCount) ||
           (message >= message::GetChoiceCount && message <= message::GetChoiceKind);
}

Fetcher::Heard WhatIsHeard(UINT message, LPARAM param2, ResultWord result) {
    using enum Fetcher::Heard;
    const int code = ErrorNumber(result);
    if (result < 0) return code == error::EndOfData || code == error::ScanStopped ? More : End;
    switch (message) {
        case message::Start: return End;
        case message::StartScan: return Page;
        case message::NextPage:
            return param2 && *reinterpret_cast<const LONG*>(param2) == NoPageNow ? NoPage : Page;
        default: return More;
    }
}

}  // namespace

ResultWord SDKDriverBaseC::Answer(UINT message, WPARAM param1, LPARAM param2) {
    const UINT number = LOWORD(message);
    const Use use(*this);
    return IsAboutPages(number) ? AnswerAboutPages(number, param1, param2)
                                : AnswerInTurn(number, param1, param2);
}

ResultWord SDKDriverBaseC::AnswerInTurn(UINT message, WPARAM param1, LPARAM param2) {
    std::optional<Turn::Hold> alone;
    if (!NeedsNoTurn(message)) {
        alone.emplace(turn_);
        pages_->NoteMessage(GetTickCount());
    }
    ResultWord result = 0;
    const int failure = CatchError([&] {
        if (message == message::Start && block->state == RuntimeState::Idle) {
            LW1_SendMessage(block, message::Flush, 0, 0);
        }
        if (block->state == RuntimeState::Closing && !PassesWhenClosing(message)) throw error::WrongState;
        std::optional<PageReader::Side> side;
        if (IsQuestion(message)) side.emplace(*pages_);
        result = MessageProc(message, param1, param2);
    });
    return failure ? ToResult(failure) : result;
}

// Who has had enough of pages that another thread fetches leaves the rest to that one.
ResultWord SDKDriverBaseC::AnswerAboutPages(UINT message, WPARAM param1, LPARAM param2) {
    if (!pagesTurn_.TryTake()) {
        if (message == message::Flush || message == message::Start) flushWantedBy_ = GetCurrentThreadId();
        if (message == message::Flush) return FlushIfWanted(), 0;
        const Turn::Pause others(turn_);
        pagesTurn_.Take();
    }
    if (message == message::Flush) fetcher_.Stop(GetCurrentThreadId(), HasPages());
    const ResultWord result = AnswerInTurn(message, param1, param2);
    const bool isGlassDone = message == message::EndDocument && Scan().IsFlatbed();  // one page is all
    if (message != message::Flush)
        fetcher_.Hear(isGlassDone ? Fetcher::Heard::End : WhatIsHeard(message, param2, result));
    pagesTurn_.Give();
    const bool isFlushed = FlushIfWanted();
    if (!isFlushed || message != message::NextPage || result < 0) return result;
    fetcher_.Hear(Fetcher::Heard::End);
    return ToResult(error::Cancelled);  // who hears of paper would have it scanned
}

// Who fetches the pages hears of it now, or when he asks for the next one.
bool SDKDriverBaseC::TakeWishToFlush() {
    const DWORD thread = flushWantedBy_.exchange(0);
    if (thread) fetcher_.Stop(thread, HasPages());
    return thread != 0;
}

bool SDKDriverBaseC::HasPages() const {
    return pages_->HasPages();
}

// The wish may have come when nobody waited any more. False: there was none, or somebody else sees to it.
bool SDKDriverBaseC::FlushIfWanted() {
    bool isFlushed = false;
    while (flushWantedBy_ && pagesTurn_.TryTake()) {
        const Turn::Hold alone(turn_);
        if (TakeWishToFlush()) isFlushed = true, CatchError([&] { pages_->Flush(); });
        pagesTurn_.Give();
    }
    return isFlushed;
}

void SDKDriverBaseC::EndUse() {
    std::function<void()> close;
    for (;; ReleaseDevice()) {
        const std::lock_guard lock(useLock_);
        if (uses_ == 1 && holdsDevice_) continue;
        if (--uses_ != 0) return;
        close = std::exchange(closeAfterUse_, nullptr);
        break;
    }
    if (!close) return;
    outputs_ = {};
    close();  // this object is gone then
}

void SDKDriverBaseC::CloseAfterUse(std::function<void()> close) {
    const Use use(*this);  // the others may end meanwhile
    {
        const std::lock_guard lock(useLock_);
        closeAfterUse_ = std::move(close);
    }
    SetCallback(nullptr, 0);
    CloseModelessDialog();
    constexpr int (*breakOff)() = [] { return error::Cancelled; };
    yield_ = reinterpret_cast<TagLong>(breakOff);
    CloseDialogIfEnding();
}

bool SDKDriverBaseC::ClosesAfterUse() const {
    const std::lock_guard lock(useLock_);
    return bool(closeAfterUse_);
}

void SDKDriverBaseC::CloseDialogIfEnding() const {
    if (!ClosesAfterUse() || !dialogWindow) return;
    const HWND front = GetLastActivePopup(dialogWindow);  // a library's own, for one
    if (front != dialogWindow) PostMessage(front, WM_CLOSE, 0, 0);
    PostMessage(dialogWindow, WM_CLOSE, 0, 0);
}

void SDKDriverBaseC::ReleaseDevice() {
    if (!holdsDevice_.exchange(false)) return;
    try {
        Device().ReleaseUse();
    } catch (int) {  // the scanner may have gone; the message has its answer
    }
}

ResultWord SDKDriverBaseC::ToResult(int code) const {
    return IsBareError(code) ? MakeResult(code, moduleId_) : code;
}

ResultWord SDKDriverBaseC::Tell(UINT message, WPARAM param1, LPARAM param2) const {
    const ModuleRecord output = ClosesAfterUse() ? ModuleRecord() : outputs_[output_];
    const auto others = LetOthersIn();
    return output.context && output.procedure ? output.Send(message, param1, param2) : 0;
}

// The application hears when its callback comes and goes; a negative answer to the first call turns it down.
void SDKDriverBaseC::SetCallback(Callback callback, LPARAM user) {
    enum { Installed = 1, Removed = 2 };
    const auto others = LetOthersIn();
    if (callback != callback_) {
        if (callback_) callback_(Removed, 0, callbackUser_);
        if (callback && callback(Installed, 0, user) < 0) callback = nullptr;
        callback_ = callback;
    }
    callbackUser_ = callback ? user : 0;
}

void SDKDriverBaseC::ForgetCallback() {
    callback_ = nullptr;
    callbackUser_ = 0;
}

int SDKDriverBaseC::Yield() const {
    using YieldProcedure = int (*)();
    const auto yield = reinterpret_cast<YieldProcedure>(yield_.load());
    const auto others = LetOthersIn();
    return yield ? yield() : 0;
}

void SDKDriverBaseC::WaitAMoment(int milliseconds) const {
    const auto others = LetOthersIn();
    if (IsScanThread() && !IsScanning() && flushWantedBy_) throw error::Cancelled;  // somebody asks for paper
    ScanHooks::WaitAMoment(milliseconds);
}

// Who waits for the turn has let go of the scanner: whoever has it may want that.
bool SDKDriverBaseC::IsPaperReady(bool keepsAsking) {
    const auto others = LetOthersIn();
    const DeviceClaim claim = ClaimPlace(Device());  // somebody else may be speaking to it
    return ScanHooks::IsPaperReady(keepsAsking);
}

// ---- Settings

std::string SDKDriverBaseC::GetModuleScannerName() {
    return SDKGetModuleBaseName() + "-" + GetTag(tag::ScannerId).GetAscii();
}

void SDKDriverBaseC::ResetWindow() {
    if (SDKTagBaseC* window = FindTagByName("Window")) window->SetLong(0, 0);
}

void SDKDriverBaseC::UpdateControls(bool whole) {
    const Meanwhile extent(wholeUpdate_, whole);
    // A control may end others while it updates.
    for (BoundControl* control : std::vector(controls_)) {
        if (std::ranges::find(controls_, control) != controls_.end()) control->Update();
    }
}
