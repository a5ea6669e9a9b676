// The objects that are always there.
#include <array>

#include "platform/drawing/objects.h"

namespace {

HGDIOBJ Keep(const std::shared_ptr<DrawingObject>& object) {
    object->permanent = true;
    return AddHandle(object);
}

HGDIOBJ StockBrush(UINT style, COLORREF color) {
    return Keep(std::make_shared<Brush>(LOGBRUSH{style, color, 0}));
}

HGDIOBJ StockPen(UINT style, COLORREF color) {
    return Keep(std::make_shared<Pen>(LOGPEN{style, {1, 0}, color}));
}

HGDIOBJ StockFont(const char* face, BYTE pitch) {
    LOGFONT font;
    font.lfHeight = -11;
    font.lfWeight = FW_NORMAL;
    font.lfPitchAndFamily = pitch;
    g_strlcpy(font.lfFaceName, face, LF_FACESIZE);
    return Keep(std::make_shared<Font>(font));
}

}  // namespace

HGDIOBJ GetStockObject(int index) {
    static const std::array<HGDIOBJ, DEFAULT_GUI_FONT + 1> objects = {
        StockBrush(BS_SOLID, RGB(0xFF, 0xFF, 0xFF)),
        StockBrush(BS_SOLID, RGB(0xC0, 0xC0, 0xC0)),
        StockBrush(BS_SOLID, RGB(0x80, 0x80, 0x80)),
        StockBrush(BS_SOLID, RGB(0x40, 0x40, 0x40)),
        StockBrush(BS_SOLID, RGB(0, 0, 0)),
        StockBrush(BS_NULL, 0),
        StockPen(PS_SOLID, RGB(0xFF, 0xFF, 0xFF)),
        StockPen(PS_SOLID, RGB(0, 0, 0)),
        StockPen(PS_NULL, 0),
        0,
        StockFont("Terminal", FIXED_PITCH),
        StockFont("Courier", FIXED_PITCH),
        StockFont("MS Sans Serif", VARIABLE_PITCH),
        StockFont("System", VARIABLE_PITCH),
        0,
        Keep(std::make_shared<Palette>(std::vector<PALETTEENTRY>(20))),
        StockFont("Fixedsys", FIXED_PITCH),
        StockFont("MS Shell Dlg", VARIABLE_PITCH),
    };
    return index >= 0 && index < static_cast<int>(objects.size()) ? objects[index] : 0;
}

// --- Palettes ---

HPALETTE CreatePalette(const LOGPALETTE* palette) {
    if (!palette || palette->palNumEntries == 0) return Fail(ERROR_INVALID_PARAMETER);
    const PALETTEENTRY* first = palette->palPalEntry;
    return AddHandle(
        std::make_shared<Palette>(std::vector<PALETTEENTRY>(first, first + palette->palNumEntries)));
}

HPALETTE SelectPalette(HDC dc, HPALETTE palette, BOOL) {
    if (!FindDevice(dc) || !FindHandle<Palette>(palette)) return Fail(ERROR_INVALID_HANDLE);
    return GetStockObject(DEFAULT_PALETTE);
}

UINT RealizePalette(HDC) {
    return 0;
}

UINT GetSystemPaletteEntries(HDC, UINT first, UINT count, PALETTEENTRY* entries) {
    static constexpr COLORREF colors[] = {
        RGB(0, 0, 0),          RGB(0x80, 0, 0),       RGB(0, 0x80, 0),       RGB(0x80, 0x80, 0),
        RGB(0, 0, 0x80),       RGB(0x80, 0, 0x80),    RGB(0, 0x80, 0x80),    RGB(0xC0, 0xC0, 0xC0),
        RGB(0xC0, 0xDC, 0xC0), RGB(0xA6, 0xCA, 0xF0), RGB(0xFF, 0xFB, 0xF0), RGB(0xA0, 0xA0, 0xA4),
        RGB(0x80, 0x80, 0x80), RGB(0xFF, 0, 0),       RGB(0, 0xFF, 0),       RGB(0xFF, 0xFF, 0),
        RGB(0, 0, 0xFF),       RGB(0xFF, 0, 0xFF),    RGB(0, 0xFF, 0xFF),    RGB(0xFF, 0xFF, 0xFF),
    };
    if (!entries) return std::size(colors);
    UINT filled = 0;
    for (UINT i = first; i < std::size(colors) && filled < count; i++) {
        entries[filled++] = {GetRValue(colors[i]), GetGValue(colors[i]), GetBValue(colors[i]), 0};
    }
    return filled;
}
