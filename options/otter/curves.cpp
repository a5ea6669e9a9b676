/*
 * Paints gamma tables into owner-drawn controls: as curves, as an axis of grey levels and as
 * strips of shades. The exported functions take the LPARAM of the dialog's draw message, which
 * ItemOf turns into the DRAWITEMSTRUCT with the device context and the area. Nothing is kept
 * between calls, so a control can be repainted at any time from the tables it is given.
 */
#include "options/otter/curves.h"

#include <vector>

#include "platform/drawing/gdi_object.h"
#include "platform/drawing/rectangles.h"
#include "platform/window/window_messages.h"

namespace {

constexpr int levels = 256;

const DRAWITEMSTRUCT& ItemOf(LPARAM drawItem) {
    return *reinterpret_cast<const DRAWITEMSTRUCT*>(drawItem);
}

void Fill(HDC dc, const RECT& area, COLORREF colour) {
    const GdiObject brush(CreateSolidBrush(colour));
    FillRect(dc, &area, brush);
}

void DrawFrame(const DRAWITEMSTRUCT& item, COLORREF colour) {
    Fill(item.hDC, item.rcItem, colour);
    RECT edge = item.rcItem;
    DrawEdge(item.hDC, &edge, EDGE_SUNKEN, BF_RECT);
}

// Plots entry i of the table as one point: i runs from left to right, the entry's value from
// bottom to top. With an inner area 510 wide and 255 high, entry 128 with value 64 lies 256 to the
// right of the left edge and 64 above the bottom. Multiplying before dividing keeps the steps from
// being rounded away.
void DrawCurve(const DRAWITEMSTRUCT& item, const GammaTable& table, COLORREF colour) {
    constexpr int border = 3, largest = levels - 1;
    const RECT area = Shrunk(item.rcItem, border, border);
    std::vector<POINT> points;
    for (std::size_t i = 0; i < table.entries.size(); ++i)
        points.push_back({area.left + static_cast<int>(i) * Width(area) / largest,
                          area.bottom - table.entries[i] * Height(area) / largest});
    const GdiObject pen(CreatePen(PS_SOLID, 1, colour));
    // The old pen has to go back before the function ends: GdiObject then deletes the new one, and
    // a pen mustn't be deleted while a device context still has it selected.
    const HGDIOBJ before = SelectObject(item.hDC, pen);
    Polyline(item.hDC, points.data(), static_cast<int>(points.size()));
    SelectObject(item.hDC, before);
}

}  // namespace

// One curve is enough for colours that are treated alike.
void DrawCurves(LPARAM drawItem, const GammaConfiguration::Side& side, GammaImages images) {
    constexpr COLORREF black = 0, white = 0xFFFFFF, red = 0x0000FF, green = 0x00C000, blue = 0xFF0000;
    const DRAWITEMSTRUCT& item = ItemOf(drawItem);
    const auto& tables = side.tables;
    const GammaTable &reds = tables[GammaConfiguration::Red], &greens = tables[GammaConfiguration::Green],
                     &blues = tables[GammaConfiguration::Blue];
    DrawFrame(item, white);
    if (images == GammaImages::Grey) return DrawCurve(item, tables[GammaConfiguration::All], black);
    if (reds.entries == greens.entries && reds.entries == blues.entries) return DrawCurve(item, reds, black);
    DrawCurve(item, reds, red);
    DrawCurve(item, greens, green);
    DrawCurve(item, blues, blue);
}

void DrawNoCurves(LPARAM drawItem) {
    DrawFrame(ItemOf(drawItem), GetSysColor(COLOR_BTNFACE));
}

void DrawLevels(LPARAM drawItem, bool isUpright) {
    const auto& [hDC, area] = std::pair(ItemOf(drawItem).hDC, ItemOf(drawItem).rcItem);
    const int length = isUpright ? Height(area) : Width(area);
    for (int i = 0; i < length; ++i) {
        const auto level = static_cast<unsigned>(i * (levels - 1) / std::max(length - 1, 1));
        const RECT line = isUpright ? RECT{area.left, area.bottom - i - 1, area.right, area.bottom - i}
                                    : RECT{area.left + i, area.top, area.left + i + 1, area.bottom};
        Fill(hDC, line, RGB(level, level, level));
    }
}

void DrawShades(LPARAM drawItem, const GammaConfiguration::Side* side, GammaImages images) {
    constexpr int cells = 32;
    constexpr bool rows[][3] = {
        {true, true, true}, {true, false, false}, {false, true, false}, {false, false, true}};
    const DRAWITEMSTRUCT& item = ItemOf(drawItem);
    const RECT& area = item.rcItem;
    const bool isGrey = images == GammaImages::Grey;
    const int count = isGrey ? 1 : static_cast<int>(std::size(rows));
    for (int row = 0; row < count; ++row) {
        for (int cell = 0; cell < cells; ++cell) {
            const auto level = static_cast<std::size_t>(cell * (levels - 1) / (cells - 1));
            const auto shadeOf = [&](std::size_t colour) -> unsigned {
                // A colour that the row leaves out still goes through its table as level 0, so a
                // table that lifts black tints the pure rows, too. colour + 1 relies on the tables
                // for red, green and blue standing at 1, 2 and 3.
                const std::size_t scanned = rows[row][colour] ? level : 0;
                const std::size_t table = isGrey ? std::size_t{GammaConfiguration::All} : colour + 1;
                return side ? side->tables[table].entries[scanned] : static_cast<unsigned>(scanned);
            };
            // Both edges come from the whole width, so neighbours share an edge and no gap is
            // left: with a width of 100 the first cell is 0 to 3 and the last 96 to 100.
            Fill(item.hDC,
                 {area.left + cell * Width(area) / cells, area.top + row * Height(area) / count,
                  area.left + (cell + 1) * Width(area) / cells, area.top + (row + 1) * Height(area) / count},
                 RGB(shadeOf(0), shadeOf(1), shadeOf(2)));
        }
    }
}
