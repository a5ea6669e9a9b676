// The measures of the screen and of window frames.
#include <algorithm>
#include <array>

#include "platform/drawing/rectangles.h"
#include "platform/system/errors.h"
#include "platform/window/control_hooks.h"
#include "platform/window/display.h"
#include "platform/window/window_object.h"

namespace {

// Stands in for a screen when there is no display. Both rectangles are equal, so the work area is
// then the whole screen.
constexpr Monitor inMemory{{0, 0, 1920, 1080}, {0, 0, 1920, 1080}};

struct Metric {
    int index;
    int value;
};

constexpr Metric metrics[] = {
    {SM_CXVSCROLL, 17},  {SM_CYHSCROLL, 17},   {SM_CYCAPTION, 24},   {SM_CXBORDER, 1},  {SM_CYBORDER, 1},
    {SM_CXDLGFRAME, 3},  {SM_CYDLGFRAME, 3},   {SM_CYVTHUMB, 17},    {SM_CXHTHUMB, 17}, {SM_CXICON, 32},
    {SM_CYICON, 32},     {SM_CXCURSOR, 32},    {SM_CYCURSOR, 32},    {SM_CYMENU, 22},   {SM_CYVSCROLL, 17},
    {SM_CXHSCROLL, 17},  {SM_CXMIN, 120},      {SM_CYMIN, 30},       {SM_CXFRAME, 4},   {SM_CYFRAME, 4},
    {SM_CXDOUBLECLK, 4}, {SM_CYDOUBLECLK, 4},  {SM_CXEDGE, 2},       {SM_CYEDGE, 2},    {SM_CXSMICON, 16},
    {SM_CYSMICON, 16},   {SM_CXMENUCHECK, 16}, {SM_CYMENUCHECK, 16},
};

// Callers take front() or the minimum of this list without a check, so a display has to report at
// least one monitor.
std::vector<Monitor> Monitors() {
    Display* display = Display::Get();
    return display ? display->monitors() : std::vector{inMemory};
}

LONG Distance(const RECT& area, POINT point) {
    // Right and bottom are exclusive, so the last pixel is one less. For an area from 0 to 1920, x
    // = 2000 is clamped to 1919 and lies 81 away; a point inside gives 0. The area must not be
    // empty, since std::clamp needs its lower bound not above the upper.
    const POINT nearest{std::clamp(point.x, area.left, area.right - 1),
                        std::clamp(point.y, area.top, area.bottom - 1)};
    return std::abs(nearest.x - point.x) + std::abs(nearest.y - point.y);
}

}  // namespace

Monitor MonitorAt(POINT point) {
    // A point outside all monitors gets the nearest one, and of equally near ones the first in the
    // list.
    return std::ranges::min(Monitors(), {}, [=](const Monitor& each) { return Distance(each.whole, point); });
}

RECT ScreenAt(POINT point, HWND owner) {
    const Display* const display = Display::Get();
    RECT around;
    // `around` is filled only when the whole chain succeeds, so it is read only then. Otherwise
    // the monitor at the point counts.
    const bool isInside =
        display && !display->placesWindows() && GetWindowRect(GetAncestor(owner, GA_ROOT), &around);
    return isInside ? around : MonitorAt(point).whole;
}

RECT KeptInside(const RECT& area, const RECT& place) {
    // The inner min pulls the place back from the right edge, and the outer max then has the last
    // word. In an area from 0 to 1920, a place 300 wide at 1800 moves to 1620; one 2000 wide would
    // get -80 and is set to 0, so its left part stays visible.
    const LONG left = std::max(std::min(place.left, area.right - Width(place)), area.left);
    const LONG top = std::max(std::min(place.top, area.bottom - Height(place)), area.top);
    return Moved(place, left - place.left, top - place.top);
}

int GetSystemMetrics(int index) {
    switch (index) {
        case SM_CXSCREEN:
        case SM_CXFULLSCREEN: return Monitors().front().work.right;
        case SM_CYSCREEN: return Monitors().front().work.bottom;
        // With the monitor in memory this is 1080 - 24 = 1056.
        case SM_CYFULLSCREEN: return Monitors().front().work.bottom - GetSystemMetrics(SM_CYCAPTION);
    }
    const auto found = std::ranges::find(metrics, index, &Metric::index);
    // An index that isn't in the table gives 0 and sets no error.
    return found == std::end(metrics) ? 0 : found->value;
}

BOOL SystemParametersInfo(UINT action, UINT, void* data, UINT) {
    if (action == SPI_GETWORKAREA) {
        *static_cast<RECT*>(data) = Monitors().front().work;
        return TRUE;
    }
    if (action == SPI_GETHIGHCONTRAST) {
        // Only the flags are written; the other fields stay as the caller left them.
        static_cast<HIGHCONTRAST*>(data)->dwFlags = 0;
        return TRUE;
    }
    SetLastError(ERROR_INVALID_PARAMETER);
    return FALSE;
}

FrameWidths MeasureFrame(DWORD style, DWORD extendedStyle) {
    FrameWidths widths;
    // WS_CAPTION consists of two bits, WS_BORDER and WS_DLGFRAME, so a test for any bit would take
    // a plain border for a title.
    const bool titled = (style & WS_CAPTION) == WS_CAPTION;
    if (style & WS_THICKFRAME)
        widths.border = GetSystemMetrics(SM_CXFRAME);
    else if (titled || style & WS_DLGFRAME || extendedStyle & WS_EX_DLGMODALFRAME)
        widths.border = GetSystemMetrics(SM_CXDLGFRAME);
    else if (style & WS_BORDER)
        widths.border = GetSystemMetrics(SM_CXBORDER);
    if (titled) widths.caption = GetSystemMetrics(SM_CYCAPTION);

    // Edges add to the inner widths but not to `border`. A titled window with a thick frame has 4
    // at the sides and 4 + 24 = 28 on top; WS_EX_CLIENTEDGE makes that 6 and 30.
    int inner = widths.border;
    if (extendedStyle & WS_EX_CLIENTEDGE) inner += GetSystemMetrics(SM_CXEDGE);
    if (extendedStyle & WS_EX_STATICEDGE) inner += GetSystemMetrics(SM_CXBORDER);
    widths.left = widths.right = widths.bottom = inner;
    widths.top = inner + widths.caption;
    return widths;
}

BOOL AdjustWindowRectEx(RECT* rect, DWORD style, BOOL menu, DWORD extendedStyle) {
    const FrameWidths frame = MeasureFrame(style, extendedStyle);
    *rect = {rect->left - frame.left, rect->top - frame.top, rect->right + frame.right,
             rect->bottom + frame.bottom};
    // The menu lies above the client area, so only the top moves: from -28 to -50 for the titled
    // thick frame around a client area that starts at 0.
    if (menu) rect->top -= GetSystemMetrics(SM_CYMENU);
    return TRUE;
}

BOOL AdjustWindowRect(RECT* rect, DWORD style, BOOL menu) {
    return AdjustWindowRectEx(rect, style, menu, 0);
}
