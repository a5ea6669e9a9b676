/*
 * Runs a panel window from a library found at run time and carries settings between it and the
 * driver. Calls to the panel go through Ask, which gives 0 where a function is missing; the
 * panel's requests come back through Answer, which passes them on to methods such as Read, Write
 * and StartScan. What is set while the panel's state is PanelWaiting also gathers in changes_,
 * under lock_, until ApplyChanges stores it. Open hands over the callback before it creates the
 * panel, and Close takes both back.
 */
#include "drivers/brisca/maker_panel.h"

#include <algorithm>
#include <vector>

#include "drivers/brisca/page_picture.h"
#include "drivers/brisca/trace.h"
#include "kit/dialogs/choice_items.h"
#include "kit/driver/errors.h"
#include "kit/module/catch_error.h"
#include "kit/module/text.h"
#include "platform/system/fill_in.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"
#include "platform/window/message.h"
#include "platform/window/window.h"

namespace brisca {

namespace {

// While the application waits for a page, its thread looks at its panels only.
class OpenPanels {
  public:
    void Add(HWND window) {
        const std::lock_guard alone(lock_);
        windows_.push_back(window);
    }
    void Remove(HWND window) {
        const std::lock_guard alone(lock_);
        std::erase(windows_, window);
    }
    // Those of other threads have no messages here.
    void Serve() {
        // Handling a message may close a panel and so call Remove. The window is therefore fetched
        // anew by its place each time, and the lock isn't held meanwhile: std::mutex can't be
        // locked twice by one thread.
        for (std::size_t i = 0; const HWND window = At(i); ++i) {
            MSG message;
            while (At(i) == window && PeekMessage(&message, window, 0, 0, PM_REMOVE)) {
                // IsDialogMessage has already dispatched what it accepts, such as the Tab key, so
                // that mustn't be dispatched again.
                if (IsDialogMessage(window, &message)) continue;
                TranslateMessage(&message);
                DispatchMessage(&message);
            }
        }
    }

  private:
    HWND At(std::size_t place) {
        const std::lock_guard alone(lock_);
        // The 0 past the end is what stops the loop in Serve.
        return place < windows_.size() ? windows_[place] : 0;
    }

    std::mutex lock_;
    std::vector<HWND> windows_;
} openPanels;

int ServePanels() {
    openPanels.Serve();
    return 0;
}
// The address also serves as a mark: Close compares the tag with it and clears only a procedure
// that was set here.
const auto servePanels = static_cast<TagLong>(reinterpret_cast<std::intptr_t>(&ServePanels));

}  // namespace

bool PanelKind::IsInstalled() const {
    const OptionalLibrary found = FindMakerLibrary(library, {});
    // Either way of creating a panel is enough; Open chooses between them.
    return found.Find<decltype(CreatePanelExA)>("CreatePanelExA") ||
           found.Find<decltype(CreatePanelA)>("CreatePanelA");
}

void MakerPanel::Open() {
    if (IsOpen()) {
        ServeWhileWaiting();
        return Show();  // its user may have closed it
    }
    // Once found, the library is kept. Until then each Open searches again, so one that is
    // installed meanwhile gets its chance.
    if (!library_ && kind_.IsInstalled()) library_ = FindMakerLibrary(kind_.library, {});
    if (!library_) return Log("CreateScanPanel skipped");
    Log("CreateScanPanel");
    const std::string name = driver_.GetTag(tag::ScannerId).GetAscii();
    // `driver` holds this MakerPanel, since Answer casts its context back to that type; Close
    // passes the same pointer to DeleteScannerInfo. The structure and the name are locals and end
    // with this call.
    const PanelScannerInfo info{.driver = this, .callback = Answer, .name = name.c_str()};
    Ask<decltype(SetScannerInfoW)>("SetScannerInfoW", &info);
    panel_ = library_.Find<decltype(CreatePanelExA)>("CreatePanelExA")
                 ? Ask<decltype(CreatePanelExA)>("CreatePanelExA", kind_.settings, this)
                 : Ask<decltype(CreatePanelA)>("CreatePanelA", kind_.settings);
    // A creation that fails gives 0, which is also what IsOpen takes for a closed panel.
    if (!IsOpen()) return;
    // Moved before it is shown, so that the operator doesn't see it jump.
    KeepAwayFromPointer();
    Show();
    // A window of 0 must stay out of the list, where it would end Serve's loop before the panels
    // behind it.
    if (const HWND window = Window()) openPanels.Add(window);
    ServeWhileWaiting();
}

HWND MakerPanel::Window() const {
    return Ask<decltype(GetWindowHandle)>("GetWindowHandle", panel_);
}

// An application may have a procedure of its own for that.
void MakerPanel::ServeWhileWaiting() {
    SDKTagBaseC& whileWaiting = driver_.GetTagByName("YieldProc");
    if (!whileWaiting.GetLong()) whileWaiting.SetLong(0, servePanels);
}

void MakerPanel::Show() {
    Log("ShowScanPanel");
    Ask<decltype(ShowPanel)>("ShowPanel", panel_, PanelReady);
}

void MakerPanel::Close() {
    // Asked before the exchange, because Window passes panel_ on and that is 0 afterwards.
    const HWND window = Window();
    // The exchange lets only one call do the work: a second Close, or the destructor after it,
    // finds 0. IsOpen is false before the panel is destroyed.
    if (const HANDLE panel = panel_.exchange(0)) {
        Log("DestroyScanPanel");
        openPanels.Remove(window);
        SDKTagBaseC& whileWaiting = driver_.GetTagByName("YieldProc");
        if (whileWaiting.GetLong() == servePanels) whileWaiting.SetLong(0, 0);
        Ask<decltype(DestroyPanel)>("DestroyPanel", panel);
        Ask<decltype(DeleteScannerInfo)>("DeleteScannerInfo", this);
    }
}

// It opens where nobody is about to click.
void MakerPanel::KeepAwayFromPointer() {
    constexpr int distance = 64;
    const HWND window = Window();
    RECT place;
    POINT pointer;
    // GetWindowRect fails for a window of 0, so a library without GetWindowHandle ends here and
    // nothing is moved.
    if (!GetWindowRect(window, &place) || !GetCursorPos(&pointer)) return;
    const bool isNear = pointer.x >= place.left - distance && pointer.x < place.right + distance &&
                        pointer.y >= place.top - distance && pointer.y < place.bottom + distance;
    if (IsLogging())
        Log(FillIn("ShowScanPanel: cursor=(%d, %d), panel=(%d, %d)-(%d, %d)",
                   {pointer.x, pointer.y, place.left, place.top, place.right, place.bottom}));
    if (!isNear) return;
    const bool isInUpperHalf = pointer.y < GetSystemMetrics(SM_CYSCREEN) / 2;
    const int height = place.bottom - place.top;
    // Only the height changes. On a screen of 1080 lines, a pointer at 300 puts the top at 364;
    // one at 800 puts a panel of 400 lines at 336, so that it ends at 736, 64 above the pointer.
    const int top = isInUpperHalf ? pointer.y + distance : pointer.y - distance - height;
    const BOOL hasMoved =
        SetWindowPos(window, 0, place.left, top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    Log("ShowScanPanel: movepanel=(%d, %d) return %d", {place.left, top, hasMoved});
}

void MakerPanel::Tell(State state) {
    // Indexed by the number of the State, so the order here must follow that enumeration.
    constexpr int codes[] = {PanelReady, PanelScanning, PanelWaiting, PanelClosed};
    if (IsOpen()) Ask<decltype(SetPanelState)>("SetPanelState", panel_, codes[static_cast<int>(state)]);
}

ScanPanel::Buttons MakerPanel::TakeButtons() {
    if (!IsOpen()) return {};
    // With 1 the answer is read as a set of button bits; GetState passes 0 and reads a state.
    const int pressed = Ask<decltype(GetPanelState)>("GetPanelState", panel_, 1);
    return {(pressed & PanelStart) != 0, (pressed & PanelStop) != 0, (pressed & PanelNewBatch) != 0};
}

std::map<int, LONG> MakerPanel::TakeChanges() {
    const std::lock_guard alone(lock_);
    // Emptied under the lock as it is read, so each change is handed out once.
    return std::exchange(changes_, {});
}

bool MakerPanel::ApplyChanges() {
    // Taken out first, so that Store runs without the lock that Write needs.
    const auto changes = TakeChanges();
    for (const auto& [setting, value] : changes) Store(setting, value);
    return !changes.empty();
}

// Translates the panel's own numbers into settings of the driver; any other number is taken as a
// tag's. The returned reference is the driver's, so writing to it changes the driver.
SDKTagBaseC& MakerPanel::Setting(int number) const {
    switch (number) {
        case tag::Brightness: return driver_.GetTagByName(kind_.brightness);
        case PanelOwnBack: return driver_.GetTagByName("BrightnessBackEnabled");
        case PanelBackBrightness: return driver_.GetTagByName("BrightnessBack");
        case PanelImageKind: return driver_.GetTagByName("ModeEx");
        case PanelPageSize: return driver_.GetTag(tag::PageSize);
        case PanelResolution: return driver_.GetTagByName("ResolutionEx");
        default: return driver_.GetTag(number);
    }
}

static bool IsList(int setting) {
    return setting >= PanelFirstList;
}

LONG MakerPanel::Read(int number) const {
    SDKTagBaseC& setting = Setting(number);
    // For lists the panel deals in positions, not values. With choices 100, 200 and 300, a setting
    // of 200 reads as 1, and Store turns position 2 into 300. A value that isn't among the choices
    // reads as -1.
    return static_cast<LONG>(IsList(number) ? FindValue(setting, 0).value_or(-1) : setting.GetLong());
}

void MakerPanel::Store(int number, LONG value) {
    const WithoutOldAffects withoutOldAffects(driver_);
    SDKTagBaseC& setting = Setting(number);
    if (!IsList(number)) return setting.SetLong(0, value);
    const SDKChoiceBaseC choice = setting.GetChoice();
    // Positions outside the list are ignored, so a -1 from Read that comes back changes nothing.
    if (value < 0 || value >= choice.GetCount()) return;
    setting.GetType() == TypeAscii ? setting.SetAscii(choice.GetAsciiItem(value))
                                   : setting.SetLong(0, choice.GetLongItem(value));
}

void MakerPanel::Write(int setting, LONG value) {
    Store(setting, value);
    if (GetState() != PanelWaiting) return;
    // Locked only now, after Store and GetState have called the driver and the library. For each
    // setting the last value counts: 10, 20 and 30 in turn leave 30. changedSince_ keeps the
    // number for Restore even after the value has been taken.
    const std::lock_guard alone(lock_);
    changes_[setting] = value;
    changedSince_.insert(setting);
}

// The application finds its first page ready when it asks for one.
LONG MakerPanel::StartScan() {
    // A refusal gives 0, as a success does, but leaves hasStarted_ as it was.
    if (driver_.State().dialogRunning || driver_.IsScanning() || driver_.HasPages()) return 0;
    const SDKContextGuardC context;
    ResultWord end = 0;
    const int failure = CatchError([&] { end = driver_.MessageProc(message::StartScan, 0, 0); });
    // A failure arrives either as a thrown number or as a negative result; both become one code. A
    // cancelled scan returns its code without a message to the user.
    const int code = failure ? failure : end < 0 ? ErrorNumber(end) : 0;
    hasStarted_ = code == 0;
    if (code && code != error::Cancelled) SDKShowError(&driver_, code);
    return code;
}

void MakerPanel::Record() {
    recorded_.clear();
    recordedPreference_ = driver_.GetTagByName("UserPreference").GetCellAscii();
    // Takes a snapshot of the settings as text, by name. UserPreference is kept apart because
    // Restore sets it last.
    driver_.WriteTags([&](const std::string& name, const std::string& value) { recorded_[name] = value; });
    const std::lock_guard alone(lock_);
    changedSince_.clear();
}

// Only what has changed: some settings end a scan when they are set.
void MakerPanel::Restore() {
    // Begins with the whole snapshot and strikes out what still has its recorded value. If
    // Brightness went from 128 to 150 and Contrast stayed at 100, only Brightness remains and
    // ReadTags gets its 128; for other names it gets nothing.
    std::map<std::string, std::string> changed = recorded_;
    driver_.WriteTags([&](const std::string& name, const std::string& value) {
        if (const auto before = changed.find(name); before != changed.end() && before->second == value)
            changed.erase(before);
    });
    driver_.ReadTags([&](const std::string& name) -> std::optional<std::string> {
        const auto before = changed.find(name);
        return before == changed.end() ? std::nullopt : std::optional(before->second);
    });
    driver_.GetTagByName("UserPreference").SetCellAscii(recordedPreference_);  // it is what is set once more
    const std::lock_guard alone(lock_);
    // The scan's copy may already have the values that were just undone, so the restored ones are
    // queued for it too. Read runs under lock_ here and must not take it itself.
    for (const int setting : changedSince_) changes_[setting] = Read(setting);
}

// ---- A sheet that the operator looks at

bool MakerPanel::IsInFront() const {
    return IsOpen() && GetForegroundWindow() == Window();
}

bool MakerPanel::CountsOnly() const {
    return IsOpen() && Ask<decltype(GetCountOnlyStatus)>("GetCountOnlyStatus", panel_);
}

bool MakerPanel::IsPrescanChecked() const {
    return IsOpen() && Ask<decltype(::IsPrescanChecked)>("IsPrescanChecked", panel_);
}

namespace {

// Carries one ShowSheet call through the library's callback. The bitmap handed out points into
// `picture`, so it holds until the next Draw replaces it or ShowSheet returns.
struct Look {
    MakerPanel& panel;
    SDKDriverBaseC& driver;
    const HeldSheet& sheet;
    std::vector<std::uint8_t> picture{};

    static LONG Answer(void* context, int request, int side, const BITMAPINFO** picture) {
        auto& look = *static_cast<Look*>(context);
        LONG answer = 0;
        // Errors go back to the library as numbers, so that no exception passes through its code.
        const int failure = CatchError(
            [&] { answer = request == PrescanPicture ? look.Draw(side, *picture) : look.GetButtons(); });
        return failure ? failure : answer;
    }
    int Draw(int side, const BITMAPINFO*& drawn) {
        // Changes are stored first, so that the page is made with the operator's latest settings.
        panel.ApplyChanges();
        // A request beyond the last side gets the last one: with one side, side 1 becomes 0.
        const PageImage page = sheet.makePicture(std::min(side, sheet.sides - 1));
        if (page.lines > 0) {
            picture = MakeBitmap(page, 0, false);
            drawn = reinterpret_cast<const BITMAPINFO*>(picture.data());
        }
        return sheet.sides;
    }
    int GetButtons() const {
        const ScanPanel::Buttons keys = sheet.takeKeys();
        // A scan that is cancelled or asked to stop looks to the panel like a pressed stop key.
        const bool isOver = driver.Scan().IsCancelled() || driver.Scan().IsStopRequested();
        return (keys.start ? PanelStart : 0) | (keys.stop || isOver ? PanelStop : 0);
    }
};

}  // namespace

bool MakerPanel::ShowSheet(const HeldSheet& sheet) {
    if (!IsOpen()) return true;
    Look look{*this, driver_, sheet};
    // Checked beforehand because Ask would also answer 0 for a missing function. Without a look,
    // the sheet passes.
    if (!library_.Find<decltype(PrescanA)>("PrescanA")) return true;
    const LONG end = [&] {
        const LogStep step("m_pQuorlPanel->Prescan");
        return Ask<decltype(PrescanA)>("PrescanA", panel_, Look::Answer, &look);
    }();
    if (end == PrescanStopped) return false;
    if (end < 0 && end != PrescanUndone && end != PrescanNoPanel) throw end;
    // Once more after the look, for what was set since the last Draw. PrescanUndone and
    // PrescanNoPanel come here too and let the sheet pass.
    ApplyChanges();
    return true;
}

int MakerPanel::GetState() const {
    return IsOpen() ? Ask<decltype(GetPanelState)>("GetPanelState", panel_, 0) : 0;
}

void MakerPanel::TellSetting(int tag) {
    if (!IsOpen()) return;
    // Tag 0 stands for all settings; an unknown number is logged in hexadecimal.
    const SDKTagBaseC* setting = tag ? driver_.FindTag(tag) : nullptr;
    Log("SendSettingsToPanel %s", {!tag ? "All Tags" : setting ? setting->GetName() : FillIn("%08x", {tag})});
    Ask<decltype(NotifyPanel)>("NotifyPanel", panel_, PanelSettingChanged, tag, 0);
}

void MakerPanel::TellPages(int count) {
    if (IsOpen()) Ask<decltype(NotifyPanel)>("NotifyPanel", panel_, PanelPagesScanned, count, 0);
}

bool MakerPanel::Offers(SDKTagBaseC& setting) const {
    if (!setting.IsEnabled() || setting.IsReadOnly()) return false;
    // While the panel waits, only the settings listed in its kind are open; during a scan or when
    // closed, none. Other states, and 0 for no panel, leave it to the two checks above.
    switch (GetState()) {
        case PanelScanning:
        case PanelClosed: return false;
        case PanelWaiting:
            return std::ranges::find(kind_.changedWhileWaiting, std::string_view(setting.GetName())) !=
                   kind_.changedWhileWaiting.end();
        default: return true;
    }
}

static LONG Highest(const SDKChoiceBaseC& choice) {
    return static_cast<LONG>(choice.GetRatItem(RangeMaximum).Whole());
}

LONG MakerPanel::Answer(void* context, LPARAM argument, int request, LPARAM value, char* text) {
    // `value` mostly carries a setting's number, `argument` a new value or a list position. `text`
    // is a buffer for 256 characters, which PanelTranslate both reads and overwrites.
    auto& panel = *static_cast<MakerPanel*>(context);
    SDKDriverBaseC& driver = panel.driver_;
    const int id = static_cast<int>(value);
    LONG answer = 0;
    const int failure = CatchError([&] {
        switch (request) {
            case PanelTranslate: SDKSafeStrCopy(text, Localised(text).c_str(), 256); return;
            case PanelReadSetting: answer = panel.Read(id); return;
            case PanelStartScan: answer = panel.StartScan(); return;
            case PanelRecordSettings: return panel.Record();
            case PanelRestoreSettings: return panel.Restore();
            case PanelWriteSetting: return panel.Write(id, static_cast<LONG>(argument));
            case PanelOffersSetting: {
                SDKTagBaseC& setting = panel.Setting(id);
                // 0 means that the setting isn't offered. Otherwise a list answers 1 and a range
                // its highest value.
                if (panel.Offers(setting)) answer = IsList(id) ? 1 : Highest(setting.GetChoice());
                return;
            }
            case PanelListItem: {
                SDKTagBaseC& setting = panel.Setting(id);
                const SDKChoiceBaseC choice = setting.GetChoice();
                const int item = static_cast<int>(argument);
                // Positions start at 0, and the answer becomes 0 once `item` reaches the count;
                // `text` is then left alone.
                answer = item < choice.GetCount();
                if (answer) SDKSafeStrCopy(text, setting.GetChoiceText(choice, item).c_str(), 256);
                return;
            }
            case PanelCancel: driver.Scan().Cancel(); return;
            case PanelCountSheet: answer = panel.kind_.countSheet && panel.kind_.countSheet(driver); return;
            default: throw error::UnknownSense;
        }
    });
    return failure ? failure : answer;
}

}  // namespace brisca
