// The objects that are always there.
#include <array>

#include "platform/drawing/objects.h"

namespace {

// Marked before the handle exists, so nobody can reach the object while it still counts as
// deletable.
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
    // Negative means the size of the letters, so this is 11 pixels and not a line height.
    font.lfHeight = -11;
    font.lfWeight = FW_NORMAL;
    font.lfPitchAndFamily = pitch;
    g_strlcpy(font.lfFaceName, face, LF_FACESIZE);
    return Keep(std::make_shared<Font>(font));
}

}  // namespace

HGDIOBJ GetStockObject(int index) {
    // Filled once, on the first call, so each index keeps its handle. The place in the list is the
    // index, so the zeros must stay as gaps. Building a font in here must not lead back to this
    // function, since its static isn't ready yet.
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
        0,
        StockFont("Fixedsys", FIXED_PITCH),
        StockFont("MS Shell Dlg", VARIABLE_PITCH),
    };
    // Gaps and numbers out of range both give 0.
    return index >= 0 && index < static_cast<int>(objects.size()) ? objects[index] : 0;
}
