#include "kit/driver/driver.h"

#include <algorithm>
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

}  // namespace

ResultWord SDKDriverBaseC::Answer(UINT message, WPARAM param1, LPARAM param2) {
    const UINT number = LOWORD(message);
    const Use use(*this);
    pages_->NoteMessage(GetTickCount());
    ResultWord result = 0;
    const int failure = CatchError([&] {
        if (number == message::Start && block->state == RuntimeState::Idle) {
            LW1_SendMessage(block, message::Flush, 0, 0);
        }
        if (block->state == RuntimeState::Closing && !PassesWhenClosing(number)) throw error::WrongState;
        result = MessageProc(number, param1, param2);
    });
    return failure ? ToResult(failure) : result;
}

void SDKDriverBaseC::EndUse() {
    if (--uses_ != 0) return;
    ReleaseDevice();
    if (const auto close = std::exchange(closeAfterUse_, nullptr)) close();  // this object is gone then
}

void SDKDriverBaseC::CloseAfterUse(std::function<void()> close) {
    closeAfterUse_ = std::move(close);
    SetCallback(nullptr, 0);
    CloseModelessDialog();
    outputs_ = {};
    constexpr int (*breakOff)() = [] { return error::Cancelled; };
    yield_ = reinterpret_cast<TagLong>(breakOff);
    CloseDialogIfEnding();
}

void SDKDriverBaseC::CloseDialogIfEnding() const {
    if (!closeAfterUse_ || !dialogWindow) return;
    const HWND front = GetLastActivePopup(dialogWindow);  // a library's own, for one
    if (front != dialogWindow) PostMessage(front, WM_CLOSE, 0, 0);
    PostMessage(dialogWindow, WM_CLOSE, 0, 0);
}

void SDKDriverBaseC::ReleaseDevice() {
    if (!std::exchange(holdsDevice_, false)) return;
    try {
        Device().ReleaseUse();
    } catch (int) {  // the scanner may have gone; the message has its answer
    }
}

ResultWord SDKDriverBaseC::ToResult(int code) const {
    return IsBareError(code) ? MakeResult(code, moduleId_) : code;
}

ResultWord SDKDriverBaseC::Tell(UINT message, WPARAM param1, LPARAM param2) const {
    const ModuleRecord& output = outputs_[output_];
    return output.context && output.procedure ? output.Send(message, param1, param2) : 0;
}

// The application hears when its callback comes and goes; a negative answer to the first call turns it down.
void SDKDriverBaseC::SetCallback(Callback callback, LPARAM user) {
    enum { Installed = 1, Removed = 2 };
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
    return yield ? yield() : 0;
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
