// Dialogs: made from templates, run, ended.
#include "platform/window/dialog.h"

#include <algorithm>

#include "platform/dialogs/dialog_state.h"
#include "platform/drawing/rectangles.h"
#include "platform/system/errors.h"
#include "platform/system/machine.h"
#include "platform/system/sound.h"
#include "platform/window/control_hooks.h"
#include "platform/window/display.h"
#include "platform/window/input.h"
#include "platform/window/message_queue.h"
#include "platform/window/script.h"

// Null for a window that isn't a dialog, and also for a dialog whose queue isn't the current one.
// The functions here that start with this lookup therefore refuse dialogs of other queues.
std::shared_ptr<DialogState> FindDialogState(HWND dialog) {
    const auto window = FindHandle<Window>(dialog);
    return window && window->queue.get() == &MessageQueue::Current() ? window->dialog : nullptr;
}

// --- Fonts and dialog units ---

namespace {

constexpr int pixelsPerInch = 96;
constexpr int pointsPerInch = 72;

// Has to run before MeasureUnits, as the size of the whole dialog follows from its font. A
// template without a font name gets the stock font, which the dialog doesn't own.
void ChooseFont(DialogState& state, const DialogTemplate& description) {
    if (description.fontName.empty()) {
        state.font = static_cast<HFONT>(GetStockObject(SYSTEM_FONT));
        return;
    }
    LOGFONT font;
    // Negative, so that it means the height of the characters without the leading above them. 8
    // points give 8 * 96 / 72 = 10.67, rounded to -11.
    font.lfHeight = -MulDiv(description.fontSize, pixelsPerInch, pointsPerInch);
    font.lfWeight = description.fontWeight;
    font.lfItalic = description.fontItalic;
    font.lfCharSet = DEFAULT_CHARSET;
    CopyText(description.fontName, font.lfFaceName, LF_FACESIZE);
    state.font = CreateFontIndirect(&font);
    state.ownsFont = true;
}

// The average width of the letters and the height of a line.
SIZE MeasureUnits(HFONT font) {
    static constexpr char letters[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    constexpr int count = sizeof letters - 1;
    const HDC dc = GetDC(0);
    SelectObject(dc, font);
    SIZE size;
    TEXTMETRIC metrics;
    GetTextExtentPoint32(dc, letters, count, &size);
    GetTextMetrics(dc, &metrics);
    ReleaseDC(0, dc);
    // Rounded to the nearest pixel: 338 pixels for the 52 letters are 6.5 each and give 7. At
    // least 1, so that a font without a size doesn't shrink every control to nothing.
    return {std::max((size.cx + count / 2) / count, 1), std::max(metrics.tmHeight, 1)};
}

// A horizontal unit is a quarter of the average letter width, a vertical one an eighth of the line
// height. With units of 6 x 13, x = 7 gives 11 and width 50 gives 75. Width and height are rounded
// apart from the position, so equal controls stay equally large wherever they stand.
RECT InPixels(const DialogState& state, int x, int y, int width, int height) {
    const int left = MulDiv(x, state.units.cx, 4);
    const int top = MulDiv(y, state.units.cy, 8);
    return {left, top, left + MulDiv(width, state.units.cx, 4), top + MulDiv(height, state.units.cy, 8)};
}

// --- Creation ---

RECT CenterOf(const RECT& area, const RECT& rect) {
    // Keeps only the size of `rect`. The area may be a single point, as PlaceDialog uses it for
    // the mouse: a width of 300 around x = 500 then begins at 350.
    return Moved({0, 0, Width(rect), Height(rect)}, (area.left + area.right - Width(rect)) / 2,
                 (area.top + area.bottom - Height(rect)) / 2);
}

// The template gives the size of the client area, but the position of the outer corner. So the
// frame is added first, which pushes the corner up and to the left, and the whole is then moved
// back to where the corner was. A child is finished there, since its position counts from its
// parent.
RECT PlaceDialog(const DialogState& state, const DialogTemplate& description, DWORD style,
                 DWORD extendedStyle, HWND owner) {
    RECT place = InPixels(state, description.x, description.y, description.width, description.height);
    const POINT corner{place.left, place.top};
    AdjustWindowRectEx(&place, style, FALSE, extendedStyle);
    place = Moved(place, corner.x - place.left, corner.y - place.top);
    if (style & WS_CHILD) return place;

    RECT around{};
    if (owner) GetWindowRect(owner, &around);
    // Without an owner `around` is empty and the monitor at 0, 0 is taken. With one, it is the
    // monitor under the owner's middle.
    const RECT screen = MonitorAt({(around.left + around.right) / 2, (around.top + around.bottom) / 2}).work;
    // An ownerless dialog at 0, 0 is taken as one without a wanted position. Centred means on the
    // monitor's work area, not on the owner.
    if (style & DS_CENTER || (!owner && !corner.x && !corner.y)) {
        place = CenterOf(screen, place);
    } else if (style & DS_CENTERMOUSE) {
        POINT mouse;
        GetCursorPos(&mouse);
        place = CenterOf({mouse.x, mouse.y, mouse.x, mouse.y}, place);
    } else if (owner && !(style & DS_ABSALIGN)) {
        // The template's position counts from the owner's client area, unless DS_ABSALIGN makes it
        // a screen position. The rectangle is converted as its two corner points.
        MapWindowPoints(owner, 0, reinterpret_cast<POINT*>(&place), 2);
    }
    // Always with its caption on the screen.
    return KeptInside(MonitorAt({(place.left + place.right) / 2, place.top}).work, place);
}

// On failure the controls made so far remain, and the caller destroys them with the dialog. Needs
// the font and units in `state`.
bool CreateItems(HWND dialog, DialogState& state, const DialogTemplate& description, HINSTANCE module) {
    for (const DialogItem& item : description.items) {
        const RECT place = InPixels(state, item.x, item.y, item.width, item.height);
        // A picture is named by its number in the text: 12 becomes "#12".
        const std::string text = item.picture ? "#" + std::to_string(item.picture) : item.text;
        const HWND control =
            CreateWindowEx(item.exStyle | WS_EX_NOPARENTNOTIFY, item.className.c_str(), text.c_str(),
                           item.style | WS_CHILD, place.left, place.top, Width(place), Height(place), dialog,
                           static_cast<HMENU>(item.id), module, nullptr);
        if (!control) {
            if (description.style & DS_NOFAILCREATE) continue;
            return false;
        }
        SetWindowContextHelpId(control, item.helpId);
        SendMessage(control, WM_SETFONT, state.font, FALSE);
        // The first control that calls itself the default button wins; later ones don't replace
        // it. The id is what DM_GETDEFID reports, the window is the one that is drawn as the
        // default now.
        if (!state.defaultButton && SendMessage(control, WM_GETDLGCODE, 0, 0) & DLGC_DEFPUSHBUTTON) {
            state.defaultButton = item.id;
            state.shownDefault = control;
        }
    }
    return true;
}

// The order matters: font, units, place, window, state, controls, WM_INITDIALOG, focus, and
// showing last. Returns 0 if the window or a control can't be made, or if the dialog is destroyed
// while it handles WM_INITDIALOG.
HWND Create(HINSTANCE module, const DialogTemplate& description, HWND owner, DLGPROC procedure,
            LPARAM parameter, bool modal) {
    const auto state = std::make_shared<DialogState>();
    ChooseFont(*state, description);
    state->units = MeasureUnits(state->font);

    DWORD extendedStyle = description.exStyle;
    if (description.style & DS_MODALFRAME) extendedStyle |= WS_EX_DLGMODALFRAME;
    if (description.style & DS_CONTROL) extendedStyle |= WS_EX_CONTROLPARENT;
    if (description.style & DS_CONTEXTHELP) extendedStyle |= WS_EX_CONTEXTHELP;
    const DWORD style = description.style;
    const RECT place = PlaceDialog(*state, description, style, extendedStyle, owner);
    const char* className = description.className.empty() ? DIALOG_CLASS : description.className.c_str();
    // Made without WS_VISIBLE, even if the template asks for it, so that nobody sees it before its
    // controls are there and WM_INITDIALOG has filled them.
    const HWND dialog =
        CreateWindowEx(extendedStyle, className, description.caption.c_str(), style & ~WS_VISIBLE, place.left,
                       place.top, Width(place), Height(place), owner, 0, module, nullptr);
    const auto window = FindHandle<Window>(dialog);
    if (!window) return 0;
    // Until here FindDialogState finds nothing for this window, so messages that come during its
    // creation take the short way through HandleRest.
    window->dialog = state;
    SetWindowContextHelpId(dialog, description.helpId);
    SetWindowLongPtr(dialog, DWLP_DLGPROC, reinterpret_cast<LPARAM>(procedure));
    SendMessage(dialog, WM_SETFONT, state->font, FALSE);
    if (!CreateItems(dialog, *state, description, module)) {
        // Destroying the window may change the last error, and the caller shall see why the
        // control failed.
        const DWORD reason = GetLastError();
        DestroyWindow(dialog);
        SetLastError(reason);
        return 0;
    }

    const HWND first = GetNextDlgTabItem(dialog, 0, FALSE);
    const bool wantsFocus = SendMessage(dialog, WM_INITDIALOG, first, parameter);
    if (!IsWindow(dialog)) return 0;
    // A hidden dialog takes the focus when it is shown.
    if (wantsFocus && !(style & DS_CONTROL)) {
        // Searched again, because WM_INITDIALOG may have disabled or hidden the first control.
        // RestoreFocus uses the saved one when a hidden modeless dialog is activated later.
        state->savedFocus = GetNextDlgTabItem(dialog, 0, FALSE);
        if (modal || style & WS_VISIBLE) MoveFocus(dialog, state->savedFocus);
    }
    // A dialog that called EndDialog in WM_INITDIALOG doesn't flash up.
    if (style & WS_VISIBLE && !state->ended) {
        ShowWindow(dialog, SW_SHOWNORMAL);
        UpdateWindow(dialog);
    }
    return dialog;
}

}  // namespace

HWND CreateDialogIndirectParam(HINSTANCE module, const DialogTemplate& dialogTemplate, HWND owner,
                               DLGPROC procedure, LPARAM parameter) {
    return Create(module, dialogTemplate, owner, procedure, parameter, false);
}

HWND CreateDialogParam(HINSTANCE module, const char* name, HWND owner, DLGPROC procedure, LPARAM parameter) {
    const auto description = FindDialog(module, name);
    return description ? CreateDialogIndirectParam(module, *description, owner, procedure, parameter) : 0;
}

HWND CreateDialog(HINSTANCE module, const char* name, HWND owner, DLGPROC procedure) {
    return CreateDialogParam(module, name, owner, procedure, 0);
}

// Position and size are in dialog units, since CreateItems converts them. WS_VISIBLE is added here
// and WS_CHILD on creation, so `style` needs neither.
void AddControl(DialogTemplate& dialogTemplate, const char* className, const std::string& text, DWORD style,
                int id, int x, int y, int width, int height) {
    dialogTemplate.items.push_back({.className = className,
                                    .text = text,
                                    .style = style | WS_VISIBLE,
                                    .id = id,
                                    .x = x,
                                    .y = y,
                                    .width = width,
                                    .height = height});
}

// --- Modal dialogs ---

namespace {

// Disabled while a dialog is up; the dialog's end enables it first, so that it gets the focus back.
HWND DisableOwner(HWND owner) {
    // `owner` may be a control, so the window around it is disabled. The result is 0 if that
    // window was disabled already: a dialog over another dialog must not enable what the outer one
    // has locked.
    const HWND top = owner ? GetAncestor(owner, GA_ROOT) : 0;
    if (!top || top == GetDesktopWindow() || !IsWindowEnabled(top)) return 0;
    EnableWindow(top, FALSE);
    return top;
}

// Whose keys a message brings: those of a modeless window beside the dialog belong to that window.
HWND DialogOf(const MSG& message, HWND dialog) {
    if (message.hwnd == dialog || IsChild(dialog, message.hwnd)) return dialog;
    // A modeless dialog gets its own Tab and Return handling; for windows that aren't dialogs, the
    // modal one is asked.
    const HWND top = GetAncestor(message.hwnd, GA_ROOT);
    return FindDialogState(top) ? top : dialog;
}

// A dialog that has nothing left to do appears, unless it stays as it is until `isOver`.
void TurnMessages(HWND dialog, const std::shared_ptr<DialogState>& state,
                  const std::function<bool()>& isOver = {}) {
    MessageQueue& queue = MessageQueue::Current();
    ScriptedTurn script(dialog);
    // Leaves when the dialog has ended, when `isOver` says so, when the window is gone, or on
    // WM_QUIT. In the last three cases `ended` may still be false, which RunToEnd takes care of.
    while (!state->ended && !(isOver && isOver()) && IsWindow(dialog)) {
        MSG message;
        if (PeekMessage(&message, 0, 0, 0, PM_REMOVE)) {
            if (message.message == WM_QUIT) {  // for the loop around this one
                // Taken from the queue already, so it is posted again; otherwise the outer loop
                // would go on running.
                PostQuitMessage(static_cast<int>(message.wParam));
                return;
            }
            if (IsDialogMessage(DialogOf(message, dialog), &message)) continue;
            TranslateMessage(&message);
            DispatchMessage(&message);
        } else if (!isOver && !IsWindowVisible(dialog)) {
            ShowWindow(dialog, SW_SHOWNORMAL);
        } else if (!script.act()) {
            if (const HWND owner = GetWindow(dialog, GW_OWNER);
                owner && !(GetWindowLong(dialog, GWL_STYLE) & DS_NOIDLEMSG))
                SendNotifyMessage(owner, WM_ENTERIDLE, MSGF_DIALOGBOX, dialog);
            queue.wait(script.patience());
        }
    }
}

INT_PTR RunToEnd(HWND dialog, HWND disabledOwner) {
    const auto state = FindDialogState(dialog);
    if (!state) return -1;
    // EndDialog takes the owner from here. If it was called during WM_INITDIALOG, it found none
    // yet; then the loop doesn't run and the exchange below enables the owner.
    state->disabledOwner = disabledOwner;
    TurnMessages(dialog, state);
    // After WM_QUIT this hides the dialog. If the window is destroyed, EndDialog finds no state
    // and does nothing, but the shared state held here still has the result and the owner.
    if (!state->ended) EndDialog(dialog, state->result);
    if (const HWND owner = std::exchange(state->disabledOwner, 0)) EnableWindow(owner, TRUE);
    return state->result;
}

}  // namespace

// For a dialog that exists already. It is hidden at the end but not destroyed, which is left to
// the caller.
INT_PTR RunModalDialog(HWND dialog) {
    return RunToEnd(dialog, DisableOwner(GetWindow(dialog, GW_OWNER)));
}

// Neither disables the owner nor ends the dialog. False means that no message was handled: it is
// no dialog of this queue, or there is neither a display nor a script to answer it. True doesn't
// tell why the turning stopped.
bool TurnDialogMessages(HWND dialog, const std::function<bool()>& isOver) {
    const auto state = FindDialogState(dialog);
    if (!state || !(Display::Get() || IsScripted())) return false;
    TurnMessages(dialog, state, isOver);
    return true;
}

INT_PTR DialogBoxIndirectParam(HINSTANCE module, const DialogTemplate& dialogTemplate, HWND owner,
                               DLGPROC procedure, LPARAM parameter) {
    if (owner && !IsWindow(owner)) {
        SetLastError(ERROR_INVALID_WINDOW_HANDLE);
        return -1;
    }
    // A window that holds the mouse would otherwise keep getting the mouse messages meant for the
    // dialog.
    ReleaseCapture();
    // Before the creation, so that the owner is locked while WM_INITDIALOG runs. If the creation
    // fails, it is enabled here, as no RunToEnd follows.
    const HWND disabled = DisableOwner(owner);
    const HWND dialog = Create(module, dialogTemplate, owner, procedure, parameter, true);
    if (!dialog) {
        const DWORD reason = GetLastError();
        if (disabled) EnableWindow(disabled, TRUE);
        SetLastError(reason);
        return -1;
    }
    const INT_PTR result = RunToEnd(dialog, disabled);
    DestroyWindow(dialog);
    return result;
}

INT_PTR DialogBoxParam(HINSTANCE module, const char* name, HWND owner, DLGPROC procedure, LPARAM parameter) {
    const auto description = FindDialog(module, name);
    return description ? DialogBoxIndirectParam(module, *description, owner, procedure, parameter) : -1;
}

INT_PTR DialogBox(HINSTANCE module, const char* name, HWND owner, DLGPROC procedure) {
    return DialogBoxParam(module, name, owner, procedure, 0);
}

// Ends the loop but leaves the window to whoever runs it. A second call replaces the result; the
// owner is enabled just once, because the exchange clears it.
BOOL EndDialog(HWND dialog, INT_PTR result) {
    const auto state = FindDialogState(dialog);
    if (!state) return FALSE;
    state->ended = true;
    state->result = result;
    if (const HWND owner = std::exchange(state->disabledOwner, 0)) EnableWindow(owner, TRUE);
    ShowWindow(dialog, SW_HIDE);
    // The loop may be asleep in the queue. This empty message wakes it, so that it looks at
    // `ended` again.
    PostMessage(dialog, WM_NULL, 0, 0);
    return TRUE;
}

// --- The dialog's own procedure ---

namespace {

// For these messages the dialog procedure's return value is itself the answer, such as a brush or
// an item's index. For others it just means "handled", and the answer is in DWLP_MSGRESULT.
bool AnswersDirectly(UINT message) {
    return (message >= WM_CTLCOLORMSGBOX && message <= WM_CTLCOLORSTATIC) || message == WM_VKEYTOITEM ||
           message == WM_CHARTOITEM || message == WM_QUERYDRAGICON || message == WM_INITDIALOG;
}

// Whether the dialog itself is shown doesn't matter, but a page in it may be hidden.
bool IsOpen(HWND dialog, HWND control) {
    if (!IsChild(dialog, control)) return false;
    // Every window from the control up to the dialog must be visible and enabled. IsChild has made
    // sure that this way leads to the dialog.
    for (HWND part = control; part != dialog; part = GetAncestor(part, GA_PARENT))
        if ((static_cast<DWORD>(GetWindowLong(part, GWL_STYLE)) & (WS_VISIBLE | WS_DISABLED)) != WS_VISIBLE)
            return false;
    return true;
}

void RestoreFocus(HWND dialog, const DialogState& state) {
    const bool there = IsOpen(dialog, state.savedFocus);
    if (const HWND control = there ? state.savedFocus : GetNextDlgTabItem(dialog, 0, FALSE))
        SetFocus(control);
}

void SaveFocus(HWND dialog, DialogState& state) {
    // Focus outside the dialog leaves the earlier control remembered.
    if (const HWND focus = GetFocus(); IsChild(dialog, focus)) state.savedFocus = focus;
}

LRESULT EraseDialog(HWND dialog, HDC dc) {
    RECT client;
    GetClientRect(dialog, &client);
    // The dialog asks itself, so its procedure can choose the background by returning a brush for
    // WM_CTLCOLORDLG.
    const auto brush = static_cast<HBRUSH>(SendMessage(dialog, WM_CTLCOLORDLG, dc, dialog));
    FillRect(dc, &client, brush ? brush : GetSysColorBrush(COLOR_BTNFACE));
    return TRUE;
}

// Closing counts as pressing Cancel, even if there is no such button. While Cancel is disabled,
// the dialog just beeps and stays.
LRESULT CloseDialog(HWND dialog) {
    const HWND cancel = GetDlgItem(dialog, IDCANCEL);
    if (cancel && !IsWindowEnabled(cancel))
        MessageBeep(0);
    else
        PostMessage(dialog, WM_COMMAND, IDCANCEL, cancel);
    return 0;
}

LRESULT SetDefaultButton(HWND dialog, DialogState& state, int id) {
    state.defaultButton = id;
    UpdateDefaultButton(dialog);
    return TRUE;
}

LRESULT HandleRest(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto state = FindDialogState(dialog);
    // So it is while the window is being created, before Create has attached the state.
    if (!state)
        return message == WM_ERASEBKGND ? EraseDialog(dialog, static_cast<HDC>(wParam))
                                        : DefWindowProc(dialog, message, wParam, lParam);
    switch (message) {
        case WM_INITDIALOG: return FALSE;
        case WM_ERASEBKGND: return EraseDialog(dialog, static_cast<HDC>(wParam));
        case WM_GETFONT: return state->font;
        case WM_CLOSE: return CloseDialog(dialog);
        case WM_ACTIVATE:
            if (LOWORD(wParam) == WA_INACTIVE)
                SaveFocus(dialog, *state);
            else
                RestoreFocus(dialog, *state);
            return 0;
        case WM_SETFOCUS: RestoreFocus(dialog, *state); return 0;
        case WM_SHOWWINDOW:
            if (!wParam) SaveFocus(dialog, *state);
            return 0;
        case WM_NEXTDLGCTL:
            // With a nonzero low word in lParam, wParam is the control itself. Otherwise it is a
            // direction: 0 for the next control, anything else for the previous one.
            MoveFocus(dialog, LOWORD(static_cast<DWORD>(lParam))
                                  ? static_cast<HWND>(wParam)
                                  : GetNextDlgTabItem(dialog, GetFocus(), wParam != 0));
            return 0;
        case DM_GETDEFID:
            return state->defaultButton ? MAKELPARAM(static_cast<DWORD>(state->defaultButton), DC_HASDEFID)
                                        : 0;
        case DM_SETDEFID: return SetDefaultButton(dialog, *state, static_cast<int>(wParam));
    }
    return DefWindowProc(dialog, message, wParam, lParam);
}

}  // namespace

LRESULT DefDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto procedure = reinterpret_cast<DLGPROC>(GetWindowLongPtr(dialog, DWLP_DLGPROC));
    if (procedure) {
        // Cleared so that an answer to an earlier message isn't given again. Messages sent from
        // within the procedure clear it too, so a procedure must set its result last, just before
        // it returns TRUE.
        SetWindowLongPtr(dialog, DWLP_MSGRESULT, 0);
        const INT_PTR handled = procedure(dialog, message, wParam, lParam);
        // A dialog destroyed by its own procedure must not reach the default handling, which would
        // work on a dead window.
        if (handled || !IsWindow(dialog))
            return AnswersDirectly(message) ? handled : GetWindowLongPtr(dialog, DWLP_MSGRESULT);
    }
    return HandleRest(dialog, message, wParam, lParam);
}

BOOL MapDialogRect(HWND dialog, RECT* rect) {
    const auto state = FindDialogState(dialog);
    if (!state) return FALSE;
    *rect = InPixels(*state, rect->left, rect->top, rect->right - rect->left, rect->bottom - rect->top);
    return TRUE;
}

// Holds for the system font. In a dialog with a font of its own, MapDialogRect gives the right
// pixels.
LONG GetDialogBaseUnits() {
    const SIZE units = MeasureUnits(static_cast<HFONT>(GetStockObject(SYSTEM_FONT)));
    return MAKELONG(static_cast<DWORD>(units.cx), static_cast<DWORD>(units.cy));
}
