// Frames: borders, caption with its buttons, and scroll bars around the client area.
#include "platform/drawing/gdi.h"
#include "platform/drawing/rectangles.h"
#include "platform/window/control_hooks.h"
#include "platform/window/input.h"
#include "platform/window/menu.h"
#include "platform/window/message_queue.h"

namespace {

constexpr int captionButtonWidth = 30;

struct CaptionPart {
    int hit;
    RECT place;
};

RECT WholeCaption(const Window& window) {
    const FrameWidths frame = MeasureFrame(window.style, window.extendedStyle);
    return {frame.border, frame.border, Width(window.place) - frame.border, frame.border + frame.caption};
}

// Removed from the system menu or greyed there: the close button is grey too.
bool CanClose(const Window& window) {
    if (window.windowClass->style & CS_NOCLOSE) return false;
    if (!window.systemMenu) return true;
    const UINT state = GetMenuState(window.systemMenu, SC_CLOSE, MF_BYCOMMAND);
    return state != 0xFFFFFFFF && !(state & (MF_GRAYED | MF_DISABLED));
}

HICON CaptionIcon(const Window& window) {
    if (window.smallIcon) return window.smallIcon;
    return window.bigIcon ? window.bigIcon : window.windowClass->icon;
}

// The buttons from the right, then the icon.
std::vector<CaptionPart> CaptionParts(const Window& window) {
    std::vector<CaptionPart> parts;
    if (!(window.style & WS_SYSMENU)) return parts;
    RECT caption = WholeCaption(window);
    const auto add = [&](int hit) {
        parts.push_back(
            {hit, {caption.right - captionButtonWidth, caption.top, caption.right, caption.bottom}});
        caption.right -= captionButtonWidth;
    };
    add(HTCLOSE);
    if (window.style & WS_MAXIMIZEBOX) add(HTMAXBUTTON);
    if (window.style & WS_MINIMIZEBOX) add(HTMINBUTTON);
    if (window.extendedStyle & WS_EX_CONTEXTHELP && !(window.style & (WS_MAXIMIZEBOX | WS_MINIMIZEBOX)))
        add(HTHELP);
    if (CaptionIcon(window))
        parts.push_back({HTSYSMENU, {caption.left, caption.top, caption.left + 22, caption.bottom}});
    return parts;
}

void DrawSign(HDC dc, int hit, const RECT& place, COLORREF color) {
    const int x = (place.left + place.right) / 2;
    const int y = (place.top + place.bottom) / 2;
    const HPEN pen = CreatePen(PS_SOLID, 1, color);
    const HGDIOBJ before = SelectObject(dc, pen);
    if (hit == HTCLOSE) {
        const POINT down[] = {{x - 4, y - 4}, {x + 5, y + 5}};
        const POINT up[] = {{x - 4, y + 4}, {x + 5, y - 5}};
        Polyline(dc, down, 2);
        Polyline(dc, up, 2);
    } else if (hit == HTMINBUTTON) {
        const POINT line[] = {{x - 4, y + 3}, {x + 5, y + 3}};
        Polyline(dc, line, 2);
    } else if (hit == HTMAXBUTTON) {
        const POINT box[] = {{x - 4, y - 4}, {x + 4, y - 4}, {x + 4, y + 4}, {x - 4, y + 4}, {x - 4, y - 4}};
        Polyline(dc, box, 5);
    } else {
        RECT text = place;
        SetTextColor(dc, color);
        DrawText(dc, "?", 1, &text, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    }
    SelectObject(dc, before);
    DeleteObject(pen);
}

void PaintCaption(HDC dc, const Window& window) {
    RECT caption = WholeCaption(window);
    FillRect(dc, &caption, GetSysColorBrush(window.active ? COLOR_ACTIVECAPTION : COLOR_INACTIVECAPTION));
    const COLORREF color = GetSysColor(window.active ? COLOR_CAPTIONTEXT : COLOR_INACTIVECAPTIONTEXT);
    for (const auto& [hit, place] : CaptionParts(window)) {
        if (hit == HTSYSMENU) {
            const int size = GetSystemMetrics(SM_CXSMICON);
            DrawIconEx(dc, place.left + 4, place.top + (Height(place) - size) / 2, CaptionIcon(window), size,
                       size, 0, 0, DI_NORMAL);
            caption.left = place.right;
        } else {
            const bool grey = hit == HTCLOSE && !CanClose(window);
            DrawSign(dc, hit, place, grey ? GetSysColor(COLOR_GRAYTEXT) : color);
            caption.right = place.left;
        }
    }
    caption.left += 6;
    SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
    SetTextColor(dc, color);
    SetBkMode(dc, TRANSPARENT);
    DrawText(dc, window.text.c_str(), -1, &caption,
             DT_LEFT | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX | DT_END_ELLIPSIS);
}

void PaintRing(HDC dc, const RECT& outer, int width, int color) {
    const HBRUSH brush = GetSysColorBrush(color);
    for (int i = 0; i < width; ++i) {
        const RECT line = Shrunk(outer, i, i);
        FrameRect(dc, &line, brush);
    }
}

struct ScrollBars {
    RECT vertical;
    RECT horizontal;
};

ScrollBars ScrollBarPlaces(const Window& window) {
    const RECT& client = window.client;
    return {{client.right, client.top, client.right + GetSystemMetrics(SM_CXVSCROLL), client.bottom},
            {client.left, client.bottom, client.right, client.bottom + GetSystemMetrics(SM_CYHSCROLL)}};
}

void PaintFrame(const Window& window) {
    const FrameWidths frame = MeasureFrame(window.style, window.extendedStyle);
    const bool scrolls = window.style & (WS_VSCROLL | WS_HSCROLL);
    if (!frame.left && !frame.top && !scrolls) return;
    const HDC dc = GetWindowDC(window.handle);
    if (!dc) return;
    const RECT whole{0, 0, Width(window.place), Height(window.place)};
    const bool child = window.style & WS_CHILD;
    if (frame.border) {
        PaintRing(dc, whole, frame.border, COLOR_BTNFACE);
        PaintRing(dc, whole, 1, child ? COLOR_BTNSHADOW : COLOR_3DDKSHADOW);
    }
    if (frame.caption) PaintCaption(dc, window);
    if (frame.left > frame.border) {
        RECT edge = Shrunk(whole, frame.border, frame.border);
        edge.top += frame.caption;
        PaintRing(dc, edge, frame.left - frame.border, COLOR_WINDOW);
        PaintRing(dc, edge, 1, COLOR_BTNSHADOW);
    }
    const auto [vertical, horizontal] = ScrollBarPlaces(window);
    if (window.style & WS_VSCROLL) PaintFrameScrollBar(window.handle, 1, dc, vertical);
    if (window.style & WS_HSCROLL) PaintFrameScrollBar(window.handle, 0, dc, horizontal);
    if ((window.style & (WS_VSCROLL | WS_HSCROLL)) == (WS_VSCROLL | WS_HSCROLL)) {
        const RECT corner{vertical.left, horizontal.top, vertical.right, horizontal.bottom};
        FillRect(dc, &corner, GetSysColorBrush(COLOR_BTNFACE));
    }
    ReleaseDC(window.handle, dc);
}

LRESULT CutClientArea(const Window& window, RECT& rect) {
    const FrameWidths frame = MeasureFrame(window.style, window.extendedStyle);
    rect = {rect.left + frame.left, rect.top + frame.top, rect.right - frame.right,
            rect.bottom - frame.bottom};
    if (window.style & WS_VSCROLL) rect.right -= GetSystemMetrics(SM_CXVSCROLL);
    if (window.style & WS_HSCROLL) rect.bottom -= GetSystemMetrics(SM_CYHSCROLL);
    rect.right = std::max(rect.right, rect.left);
    rect.bottom = std::max(rect.bottom, rect.top);
    return 0;
}

int HitTest(const Window& window, POINT screen) {
    POINT origin;
    {
        const std::lock_guard guard(WindowLock());
        origin = ScreenOrigin(window);
    }
    const POINT point{screen.x - origin.x, screen.y - origin.y};
    if (!Contains({0, 0, Width(window.place), Height(window.place)}, point)) return HTNOWHERE;
    if (Contains(window.client, point)) return HTCLIENT;
    const auto [vertical, horizontal] = ScrollBarPlaces(window);
    if (window.style & WS_VSCROLL && Contains(vertical, point)) return HTVSCROLL;
    if (window.style & WS_HSCROLL && Contains(horizontal, point)) return HTHSCROLL;
    for (const auto& part : CaptionParts(window))
        if (Contains(part.place, point)) return part.hit;
    return Contains(WholeCaption(window), point) ? HTCAPTION : HTBORDER;
}

// Until the mouse button is let go; true when that happens over the part where it was pressed.
bool IsPressed(HWND handle, int hit) {
    SetCapture(handle);
    MSG message;
    while (GetCapture() == handle && GetInnerMessage(message)) {
        if (message.message == WM_LBUTTONUP) {
            ReleaseCapture();
            return SendMessage(handle, WM_NCHITTEST, 0, Packed(message.pt)) == hit;
        }
        DispatchMessage(&message);
    }
    return false;
}

void PressFrame(const Window& window, int hit, LPARAM lParam) {
    const HWND handle = window.handle;
    POINT origin;
    {
        const std::lock_guard guard(WindowLock());
        origin = ScreenOrigin(window);
    }
    const POINT point{Unpacked(lParam).x - origin.x, Unpacked(lParam).y - origin.y};
    const auto [vertical, horizontal] = ScrollBarPlaces(window);
    UINT command = 0;
    switch (hit) {
        case HTVSCROLL: return PressFrameScrollBar(handle, 1, vertical, point);
        case HTHSCROLL: return PressFrameScrollBar(handle, 0, horizontal, point);
        case HTSYSMENU: command = SC_KEYMENU; break;
        case HTCLOSE: command = CanClose(window) ? SC_CLOSE : 0; break;
        case HTMINBUTTON: command = SC_MINIMIZE; break;
        case HTMAXBUTTON: command = window.style & WS_MAXIMIZE ? SC_RESTORE : SC_MAXIMIZE; break;
        case HTHELP: command = SC_CONTEXTHELP; break;
    }
    if (command && IsPressed(handle, hit)) SendMessage(handle, WM_SYSCOMMAND, command, lParam);
}

}  // namespace

RECT CaptionArea(const Window& window) {
    RECT caption = WholeCaption(window);
    for (const auto& [hit, place] : CaptionParts(window))
        (hit == HTSYSMENU ? caption.left : caption.right) = hit == HTSYSMENU ? place.right : place.left;
    return caption;
}

LRESULT HandleFrameMessage(const WindowRef& window, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_NCCALCSIZE: return CutClientArea(*window, *reinterpret_cast<RECT*>(lParam));
        case WM_NCPAINT: PaintFrame(*window); return 0;
        case WM_NCHITTEST: return HitTest(*window, Unpacked(lParam));
        case WM_NCACTIVATE:
            window->active = wParam != 0;
            if (window->style & WS_VISIBLE && (window->style & WS_CAPTION) == WS_CAPTION) PaintFrame(*window);
            return TRUE;
        case WM_NCLBUTTONDOWN: PressFrame(*window, static_cast<int>(wParam), lParam); return 0;
        case WM_NCLBUTTONDBLCLK:
            if (wParam == HTCAPTION && window->style & WS_MAXIMIZEBOX)
                SendMessage(window->handle, WM_SYSCOMMAND,
                            window->style & WS_MAXIMIZE ? SC_RESTORE : SC_MAXIMIZE, lParam);
            return 0;
    }
    return 0;
}
