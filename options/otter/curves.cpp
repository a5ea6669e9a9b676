#include "options/otter/curves.h"

#include <vector>

#include "platform/drawing/gdi_object.h"
#include "platform/window/window_messages.h"

namespace {

void DrawFrame(const DRAWITEMSTRUCT& item, COLORREF colour) {
    const GdiObject brush(CreateSolidBrush(colour));
    FillRect(item.hDC, &item.rcItem, brush);
    RECT edge = item.rcItem;
    DrawEdge(item.hDC, &edge, EDGE_SUNKEN, BF_RECT);
}

void DrawCurve(const DRAWITEMSTRUCT& item, const GammaTable& table, COLORREF colour) {
    constexpr int border = 3, largest = 255;
    const int width = item.rcItem.right - item.rcItem.left - 2 * border,
              height = item.rcItem.bottom - item.rcItem.top - 2 * border;
    std::vector<POINT> points;
    for (std::size_t i = 0; i < table.entries.size(); ++i)
        points.push_back({item.rcItem.left + border + static_cast<int>(i) * width / largest,
                          item.rcItem.bottom - border - table.entries[i] * height / largest});
    const GdiObject pen(CreatePen(PS_SOLID, 1, colour));
    const HGDIOBJ before = SelectObject(item.hDC, pen);
    Polyline(item.hDC, points.data(), static_cast<int>(points.size()));
    SelectObject(item.hDC, before);
}

}  // namespace

void DrawCurves(LPARAM drawItem, const GammaConfiguration::Side& side) {
    constexpr COLORREF white = 0xFFFFFF, colours[] = {0, 0x0000FF, 0x00C000, 0xFF0000};
    const auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(drawItem);
    DrawFrame(item, white);
    if (!side.splitColours) return DrawCurve(item, side.tables[GammaConfiguration::All], colours[0]);
    for (const int colour : {GammaConfiguration::Red, GammaConfiguration::Green, GammaConfiguration::Blue})
        DrawCurve(item, side.tables[static_cast<std::size_t>(colour)], colours[colour]);
}

void DrawNoCurves(LPARAM drawItem) {
    DrawFrame(*reinterpret_cast<const DRAWITEMSTRUCT*>(drawItem), GetSysColor(COLOR_BTNFACE));
}
