/*
 * Draws the frames of the shown areas, with handles on the selected ones, and then the labels over
 * them. UseFont has to run before Draw, which selects that font and measures with it; the font
 * stays until the dialog's font handle changes. Face and size travel as one text, so that a
 * translation can replace both. The areas come in pixels, and the settings supply only the
 * selection and the labels.
 */
#include "kit/preview/area_painter.h"

#include <algorithm>
#include <charconv>
#include <cstring>

#include "kit/module/text.h"
#include "platform/system/machine.h"
#include "platform/system/text.h"

namespace {

int ScreenDotsPerInch() {
    return GetDeviceCaps(0, LOGPIXELSY);
}

// "MS Sans Serif/8": translators may give labels another face or size.
std::string FontText(HFONT font) {
    LOGFONT description;
    if (!font || !GetObject(font, sizeof(description), &description)) return "MS Sans Serif/8";
    const LONG height = description.lfHeight;
    // A negative height is that of the characters in pixels: -11 at 96 dots per inch is 11 * 72 /
    // 96, rounded to 8 points. MakeFont turns 8 back into -11.
    const int size = height < 0 ? MulDiv(-height, 72, ScreenDotsPerInch()) : height;
    return description.lfFaceName + ("/" + std::to_string(size));
}

GdiObject MakeFont(const std::string& text) {
    const std::size_t slash = text.find('/');
    if (slash == std::string::npos) return {};
    int size = 0;
    std::from_chars(text.data() + slash + 1, text.data() + text.size(), size);
    LOGFONT description;
    description.lfHeight = size > 0 ? -MulDiv(size, ScreenDotsPerInch(), 72) : size;
    description.lfCharSet = DEFAULT_CHARSET;
    CopyText(text.substr(0, slash), description.lfFaceName, LF_FACESIZE);
    return GdiObject(CreateFontIndirect(&description));
}

bool IsSameSide(int a, int b) {
    return (a < 0) == (b < 0);
}

// Labels of windows that lie on each other stand side by side; those of the back and of parts a line lower.
POINT LabelPlace(std::span<const ShownArea> areas, const ShownArea& shown, const TEXTMETRIC& font) {
    const int window = shown.place.window;
    POINT place{shown.area.left + font.tmAveCharWidth / 2, shown.area.top + 2};
    if (shown.place.part) return {place.x, place.y + font.tmHeight};
    for (const ShownArea& other : areas) {
        if (other.place.part || other.area != shown.area) continue;
        const bool isEarlier = std::abs(other.place.window) < std::abs(window);
        // An earlier window of the same side with the very same rectangle moves the label by four
        // characters: front 3 over 1 and 2, at 6 pixels a character, starts 48 pixels further
        // right.
        if (isEarlier && IsSameSide(other.place.window, window)) place.x += 4 * font.tmAveCharWidth;
        if (window == -1 && other.place.window == 1) place.y += font.tmHeight;
    }
    if (window < -1) place.y += font.tmHeight;
    return place;
}

}  // namespace

void AreaPainter::UseFont(HFONT dialogFont) {
    if (font_ && dialogFont == dialogFont_) return;
    dialogFont_ = dialogFont;
    const std::string text = FontText(dialogFont), localised = Localised(text);
    // If the translated text has no slash, MakeFont gives nothing, and the dialog's font or the
    // stock one steps in below.
    ownFont_ = localised != text || !dialogFont ? MakeFont(localised) : GdiObject();
    font_ = ownFont_ ? ownFont_ : dialogFont ? dialogFont : GetStockObject(DEFAULT_GUI_FONT);
}

void AreaPainter::DrawFrame(HDC dc, const ShownArea& shown, bool hasHandles) const {
    const SelectedObject pen(dc, shown.place.part ? partPen_ : windowPen_);
    const SelectedObject brush(dc, GetStockObject(NULL_BRUSH));
    Rectangle(dc, shown.area.left, shown.area.top, shown.area.right, shown.area.bottom);
    if (!hasHandles) return;
    for (const AreaHandle& handle : HandlesOf(shown.area)) FillRect(dc, &handle.area, handleBrush_);
}

void AreaPainter::Draw(HDC dc, std::span<const ShownArea> areas, ScanAreas& settings, LONG width) const {
    const ScanPlace selected = settings.GetSelected();
    const SelectedObject font(dc, font_);
    TEXTMETRIC metrics;
    GetTextMetrics(dc, &metrics);
    SetBkMode(dc, TRANSPARENT);
    for (const ShownArea& shown : areas)
        DrawFrame(dc, shown, shown.place == selected || shown.place == ScanPlace{selected.window});
    for (const ShownArea& shown : areas) {  // no frame covers a label
        const std::string label = settings.GetLabel(shown.place);
        const POINT place = LabelPlace(areas, shown, metrics);
        SIZE extent;
        GetTextExtentPoint32(dc, label.c_str(), static_cast<int>(label.size()), &extent);
        // Pulls a label back from the right edge: at a width of 200, a text of 40 pixels meant for
        // 190 starts at 158. One wider than the image starts at 0.
        const LONG left = std::clamp<LONG>(width - extent.cx - 2, 0, std::max<LONG>(place.x, 0));
        SetTextColor(dc, shown.place.part ? RGB(0, 0, 255) : RGB(0, 0, 0));
        TextOut(dc, left, place.y, label.c_str(), static_cast<int>(label.size()));
    }
}
