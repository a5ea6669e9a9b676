#include "platform/controls/control.h"

#include "platform/drawing/text.h"
#include "platform/window/keyboard.h"

namespace {

constexpr int wheelNotch = 120;
constexpr int linesPerNotch = 3;

MouseEvent EventOf(WPARAM keys, LPARAM at, bool twice = false) {
    return {Unpacked(at), twice, (keys & MK_SHIFT) != 0, (keys & MK_CONTROL) != 0};
}

}  // namespace

LRESULT SendToControl(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    // Held on to: the message may end in the window's destruction.
    auto control = std::static_pointer_cast<Control>(ControlState(window));
    return control ? control->receive(message, wParam, lParam)
                   : DefWindowProc(window, message, wParam, lParam);
}

LRESULT Control::receive(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_CREATE: return created(*reinterpret_cast<const CREATESTRUCT*>(lParam)) ? 0 : -1;
        case WM_DESTROY: destroyed(); return 0;
        case WM_SIZE: resized(), redraw(); return 0;
        case WM_SETFONT:
            font_ = static_cast<HFONT>(wParam);
            fontChanged();
            redraw();
            return 0;
        case WM_GETFONT: return font_;
        case WM_SETTEXT: {
            LRESULT result = answer(message, wParam, lParam);
            textChanged();
            return result;
        }
        case WM_STYLECHANGED: styleChanged(), redraw(); return 0;
        case WM_ENABLE:
            if (!wParam) release();
            enabledChanged();
            redraw();
            return 0;
        case WM_SETFOCUS:
        case WM_KILLFOCUS: focusChanged(message == WM_SETFOCUS), redraw(); return 0;

        case WM_ERASEBKGND: return TRUE;
        case WM_PAINT: return paintNow(static_cast<HDC>(wParam));
        case WM_PRINTCLIENT: return paintNow(static_cast<HDC>(wParam));

        case WM_LBUTTONDOWN: pressed(EventOf(wParam, lParam)); return 0;
        case WM_LBUTTONDBLCLK: pressed(EventOf(wParam, lParam, true)); return 0;
        case WM_LBUTTONUP: released(EventOf(wParam, lParam)); return 0;
        case WM_MOUSEMOVE: {
            if (!hot_) hot_ = true, redraw();
            MouseEvent event = EventOf(wParam, lParam);
            captured() ? dragged(event) : hovered(event);
            return 0;
        }
        case WM_MOUSELEAVE: hot_ = false, redraw(); return 0;
        case WM_CAPTURECHANGED: captureLost(), redraw(); return 0;
        case WM_MOUSEWHEEL: {
            int lines = -static_cast<std::int16_t>(HIWORD(wParam)) * linesPerNotch / wheelNotch;
            return wheelTurned(lines) ? 0 : answer(message, wParam, lParam);
        }

        case WM_KEYDOWN:
            if (wParam == VK_RETURN && lParam & keyRepeats) return 0;  // it has closed what was open before
            return keyPressed(static_cast<int>(wParam)) ? 0 : answer(message, wParam, lParam);
        case WM_KEYUP: keyReleased(static_cast<int>(wParam)); return answer(message, wParam, lParam);
        case WM_CHAR: typed(static_cast<char32_t>(wParam)); return 0;
        case WM_GETDLGCODE: return keysWanted(reinterpret_cast<const MSG*>(lParam));

        case WM_HSCROLL:
        case WM_VSCROLL:
            if (lParam) return answer(message, wParam, lParam);  // from a control inside
            scrolled(message == WM_VSCROLL ? SB_VERT : SB_HORZ, LOWORD(wParam), HIWORD(wParam));
            return 0;
        case WM_TIMER: ticked(wParam); return 0;
        default: return answer(message, wParam, lParam);
    }
}

LRESULT Control::answer(UINT message, WPARAM wParam, LPARAM lParam) {
    return passOn(message, wParam, lParam);
}

LRESULT Control::paintNow(HDC lent) {
    PAINTSTRUCT paintRecord;
    HDC dc = lent ? lent : BeginPaint(window_, &paintRecord);
    if (!dc) return 0;
    int saved = SaveDC(dc);
    SelectObject(dc, font());
    SetBkMode(dc, TRANSPARENT);
    paint(dc);
    RestoreDC(dc, saved);
    if (!lent) EndPaint(window_, &paintRecord);
    return 0;
}

// --- What it is ---

HWND Control::parent() const {
    return GetParent(window_);
}

DWORD Control::style() const {
    return static_cast<DWORD>(GetWindowLong(window_, GWL_STYLE));
}

DWORD Control::exStyle() const {
    return static_cast<DWORD>(GetWindowLong(window_, GWL_EXSTYLE));
}

RECT Control::client() const {
    RECT area;
    GetClientRect(window_, &area);
    return area;
}

bool Control::enabled() const {
    return IsWindowEnabled(window_);
}

bool Control::focused() const {
    return GetFocus() == window_;
}

bool Control::captured() const {
    return GetCapture() == window_;
}

Look Control::look() const {
    return {.disabled = !enabled(), .hot = hot_, .focused = focused()};
}

int Control::lineHeight() const {
    return FontOf(font())->metrics.tmHeight;
}

std::string Control::text() const {
    return WindowText(window_);
}

// --- What it does ---

void Control::redraw() const {
    InvalidateRect(window_, nullptr, FALSE);
}

void Control::redraw(const RECT& part) const {
    InvalidateRect(window_, &part, FALSE);
}

void Control::release() const {
    if (captured()) ReleaseCapture();
}

void Control::command(UINT notification) const {
    DWORD id = static_cast<DWORD>(GetDlgCtrlID(window_));
    SendMessage(parent(), WM_COMMAND, static_cast<WPARAM>(MAKELPARAM(id, notification)), window_);
}

LRESULT Control::notify(UINT code) const {
    struct {
        NMHDR hdr;
    } record;
    return notify(code, record);
}

void Control::paintGround(HDC dc, UINT colorMessage) const {
    auto brush = static_cast<HBRUSH>(SendMessage(parent(), colorMessage, dc, window_));
    RECT area = client();
    if (brush) FillRect(dc, &area, brush);
    SetBkMode(dc, TRANSPARENT);
}

void Control::drawLabel(HDC dc, std::string_view text, RECT place, UINT format) const {
    COLORREF before = GetTextColor(dc);
    if (!enabled()) SetTextColor(dc, GetSysColor(COLOR_GRAYTEXT));
    DrawText(dc, text.data(), static_cast<int>(text.size()), &place, format);
    SetTextColor(dc, before);
}

void DrawByParent(HDC dc, const RECT& place, const OwnerDrawn& what) {
    DRAWITEMSTRUCT record{.CtlType = what.type,
                          .CtlID = static_cast<UINT>(GetDlgCtrlID(what.control)),
                          .itemID = static_cast<UINT>(what.item),
                          .itemAction = ODA_DRAWENTIRE,
                          .itemState = what.state | (IsWindowEnabled(what.control) ? 0 : ODS_DISABLED),
                          .hwndItem = what.control,
                          .hDC = dc,
                          .rcItem = place,
                          .itemData = what.data};
    int saved = SaveDC(dc);
    SendMessage(GetParent(what.control), WM_DRAWITEM, record.CtlID, reinterpret_cast<LPARAM>(&record));
    RestoreDC(dc, saved);
}

// --- Text ---

SIZE Measure::size(std::string_view text) const {
    SIZE size;
    GetTextExtentPoint32(dc_, text.data(), static_cast<int>(text.size()), &size);
    return size;
}

SIZE Measure::size(std::string_view text, UINT format) const {
    RECT place{0, 0, 0, 0};
    DrawText(dc_, text.data(), static_cast<int>(text.size()), &place, format | DT_CALCRECT);
    return {place.right, place.bottom};
}

std::string Utf8(char32_t letter) {
    char bytes[6];
    return std::string(bytes, static_cast<std::size_t>(g_unichar_to_utf8(letter, bytes)));
}

std::string_view TextOf(LPARAM pointer) {
    const char* text = reinterpret_cast<const char*>(pointer);
    return text ? std::string_view(text) : std::string_view();
}
