/*
 * Runs the scan panel, a window from a library that may be absent. Open loads the library,
 * registers the driver with Answer as its callback, shows the window and sets ServePanel as
 * "YieldProc", so that the panel gets its messages while the application waits; Close undoes this.
 * The panel reads and writes settings through Answer, while Tell, TellSetting and TellPages keep
 * it informed. Without an open panel these three do nothing, and TakeButtons reports no button.
 */
#include "drivers/plover/panel.h"

#include <algorithm>

#include "drivers/plover/driver.h"
#include "kit/module/catch_error.h"
#include "kit/module/text.h"
#include "platform/system/ini.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"
#include "platform/window/message.h"
#include "platform/window/window.h"

namespace {

constexpr char libraryName[] = "quorlpanel.dll";

// While the panel waits for the operator, these can still be changed.
constexpr std::string_view changedWhileWaiting[] = {
    "BrightnessAuto",
    "BrightnessManual",
    "Brightness",
    "ContrastAuto",
    "ContrastManual",
    "Contrast",
    "BrightnessManualFront",
    "BrightnessAutoFront",
    "BrightnessFront",
    "BrightnessBackEnabled",
    "BrightnessManualBack",
    "BrightnessAutoBack",
    "BrightnessBack",
    "ContrastAutoUser",
    "ContrastManualUser",
    "ContrastUser",
    "TagBlankSkip",
    "ReverseScanType",
    "TagPreScan",
};

OptionalLibrary Load() {
    return brisca::FindMakerLibrary(
        libraryName, {"SetScannerInfoW", "DeleteScannerInfo", "CreatePanelExA", "DestroyPanel", "ShowPanel",
                      "GetWindowHandle", "SetPanelState", "GetPanelState", "NotifyPanel"});
}

// While the application waits for a page, its thread looks at the panel only.
thread_local HWND waitingPanel = 0;

int ServePanel() {
    MSG message;
    // Asks for this window's messages only, so the application's own stay in its queue. The handle
    // is looked at again each time, because a message may close the panel, and with 0 PeekMessage
    // would take the messages of all windows of the thread.
    while (waitingPanel && PeekMessage(&message, waitingPanel, 0, 0, PM_REMOVE)) {
        // What the dialog has handled is already dispatched and mustn't be dispatched twice.
        if (IsDialogMessage(waitingPanel, &message)) continue;
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
    return 0;
}
// The setting holds a number, so the function's address goes in as one; Close recognises it by
// that.
const auto servePanel = static_cast<TagLong>(reinterpret_cast<std::intptr_t>(&ServePanel));

}  // namespace

bool PloverPanel::IsInstalled() {
    // Tried once and remembered: a library installed later isn't noticed until the process starts
    // again.
    static const bool isInstalled{Load()};
    return isInstalled;
}

void PloverPanel::Open() {
    if (IsOpen()) return;
    if (!library_) library_ = Load();
    if (!library_) return;
    const std::string name = driver_.GetTag(tag::ScannerId).GetAscii();
    // The driver's address is the key: creating the panel and deleting this information use the
    // same one.
    const PanelScannerInfo info{.driver = &driver_, .callback = Answer, .name = name.c_str()};
    library_.Find<decltype(SetScannerInfoW)>("SetScannerInfoW")(&info);
    panel_ = library_.Find<decltype(CreatePanelExA)>("CreatePanelExA")("~quorlpanel.ini", &driver_);
    if (!IsOpen()) return;
    // Before ShowPanel, so that the window doesn't jump while visible.
    KeepAwayFromPointer();
    library_.Find<decltype(ShowPanel)>("ShowPanel")(panel_, PanelReady);
    waitingPanel = library_.Find<decltype(GetWindowHandle)>("GetWindowHandle")(panel_);
    SDKTagBaseC& whileWaiting = driver_.GetTagByName("YieldProc");
    // A function that the application has set itself stays.
    if (!whileWaiting.GetLong()) whileWaiting.SetLong(0, servePanel);
}

void PloverPanel::Close() {
    // The exchange lets only one call take the handle, so closing twice does no harm, and IsOpen
    // is already false while the window goes.
    if (const HANDLE panel = panel_.exchange(0)) {
        waitingPanel = 0;
        SDKTagBaseC& whileWaiting = driver_.GetTagByName("YieldProc");
        if (whileWaiting.GetLong() == servePanel) whileWaiting.SetLong(0, 0);
        library_.Find<decltype(DestroyPanel)>("DestroyPanel")(panel);
        library_.Find<decltype(DeleteScannerInfo)>("DeleteScannerInfo")(&driver_);
    }
    // Last, since the calls above still need the library.
    library_ = {};
}

// It opens where nobody is about to click.
void PloverPanel::KeepAwayFromPointer() {
    constexpr int distance = 64;
    const HWND window = library_.Find<decltype(GetWindowHandle)>("GetWindowHandle")(panel_);
    RECT place;
    POINT pointer;
    if (!GetWindowRect(window, &place) || !GetCursorPos(&pointer)) return;
    // Near includes a band of 64 dots: a window from 100 to 500 counts from 36 to 563.
    const bool isNear = pointer.x >= place.left - distance && pointer.x < place.right + distance &&
                        pointer.y >= place.top - distance && pointer.y < place.bottom + distance;
    if (!isNear) return;
    const bool isInUpperHalf = pointer.y < GetSystemMetrics(SM_CYSCREEN) / 2;
    const int height = place.bottom - place.top;
    // Below a pointer in the upper half, above one in the lower. A pointer at 300 puts the top at
    // 364; one at 800 and a height of 200 put it at 536, so the window ends 64 above the pointer.
    const int top = isInUpperHalf ? pointer.y + distance : pointer.y - distance - height;
    SetWindowPos(window, 0, place.left, top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void PloverPanel::Tell(State state) {
    // Indexed by State, so the order must be the same as there.
    constexpr int codes[] = {PanelReady, PanelScanning, PanelWaiting};
    if (IsOpen())
        library_.Find<decltype(SetPanelState)>("SetPanelState")(panel_, codes[static_cast<int>(state)]);
}

brisca::ScanPanel::Buttons PloverPanel::TakeButtons() {
    if (!IsOpen()) return {};
    // The last argument chooses the answer: 1 the buttons, 0, as in GetState, the state.
    const int pressed = library_.Find<decltype(GetPanelState)>("GetPanelState")(panel_, 1);
    return {(pressed & PanelStart) != 0, (pressed & PanelStop) != 0, (pressed & PanelNewBatch) != 0};
}

int PloverPanel::GetState() const {
    return IsOpen() ? library_.Find<decltype(GetPanelState)>("GetPanelState")(panel_, 0) : 0;
}

void PloverPanel::TellSetting(int tag) {
    if (IsOpen()) library_.Find<decltype(NotifyPanel)>("NotifyPanel")(panel_, PanelSettingChanged, tag, 0);
}

void PloverPanel::TellPages(int count) {
    if (IsOpen()) library_.Find<decltype(NotifyPanel)>("NotifyPanel")(panel_, PanelPagesScanned, count, 0);
}

bool PloverPanel::Offers(SDKTagBaseC& setting) const {
    if (!setting.IsEnabled()) return false;
    switch (GetState()) {
        case PanelScanning:
        case PanelClosed: return false;
        case PanelWaiting:
            return std::ranges::find(changedWhileWaiting, std::string_view(setting.GetName())) !=
                   std::end(changedWhileWaiting);
        default: return true;
    }
}

LONG PloverPanel::Answer(void* context, LPARAM argument, int request, LPARAM value, char* text) {
    auto& driver = *static_cast<PloverDriverC*>(context);
    const int id = static_cast<int>(value);
    LONG answer = 0;
    // The caller is the library, which exceptions must not reach; they become an error number that
    // replaces the answer.
    const int failure = CatchError([&] {
        switch (request) {
            // The text is both question and answer, in the panel's own buffer.
            case PanelTranslate: SDKSafeStrCopy(text, Localised(text).c_str(), 256); return;
            case PanelReadSetting: answer = static_cast<LONG>(driver.GetTag(id).GetLong()); return;
            case PanelWriteSetting: return driver.GetTag(id).SetLong(0, argument);
            case PanelOffersSetting: answer = driver.Panel().Offers(driver.GetTag(id)); return;
            case PanelCancel: driver.Scan().Cancel(); return;
            case PanelScan: return;  // whoever waits for the button asks for it
            default: throw error::UnknownSense;
        }
    });
    return failure ? failure : answer;
}
