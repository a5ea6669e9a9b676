/*
 * Makes fonts and measures and draws text on device contexts with pango. A Font turns its LOGFONT
 * into a pango description and metrics once, when it is made; LayOut then joins the description
 * with a text, and ShowText puts the result on the device in its text colour. TextOut and
 * GetTextExtentPoint32 treat the text as one line, while DrawText first rewrites line breaks and &
 * marks and then wraps, shortens and aligns as its format says.
 */
#include "platform/drawing/text.h"

#include <cstring>

#include "platform/system/text.h"

namespace {

constexpr char uiFamily[] = "DejaVu Sans";
constexpr char fixedFamily[] = "DejaVu Sans Mono";
constexpr char serifFamily[] = "DejaVu Serif";

// The faces that templates and callers name, and what stands for them here. Other names are looked up as they
// are.
constexpr struct {
    const char* face;
    const char* family;
} faces[] = {
    {"", uiFamily},
    {"MS Sans Serif", uiFamily},
    {"MS Shell Dlg", uiFamily},
    {"MS Shell Dlg 2", uiFamily},
    {"Tahoma", uiFamily},
    {"Arial", uiFamily},
    {"Helv", uiFamily},
    {"Helvetica", uiFamily},
    {"System", uiFamily},
    {"Segoe UI", uiFamily},
    {"Verdana", uiFamily},
    {"Courier", fixedFamily},
    {"Courier New", fixedFamily},
    {"Fixedsys", fixedFamily},
    {"Terminal", fixedFamily},
    {"Times New Roman", serifFamily},
};

// An unlisted name is returned as a pointer into font itself, so the result lasts only as long as
// font does. Without a name the pitch, in the lowest two bits, decides.
const char* FamilyOf(const LOGFONT& font) {
    for (const auto& row : faces) {
        if (*row.face && EqualNoCase(row.face, font.lfFaceName)) return row.family;
    }
    if (*font.lfFaceName) return font.lfFaceName;
    return (font.lfPitchAndFamily & 3) == FIXED_PITCH ? fixedFamily : uiFamily;
}

// Every thread has its own: pango's contexts aren't shared.
PangoContext* TextContext() {
    thread_local std::unique_ptr<PangoContext, decltype(&g_object_unref)> context = [] {
        PangoContext* made = pango_font_map_create_context(pango_cairo_font_map_get_default());
        cairo_font_options_t* options = cairo_font_options_create();
        cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
        cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_SLIGHT);
        cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_ON);
        pango_cairo_context_set_font_options(made, options);
        cairo_font_options_destroy(options);
        pango_context_set_round_glyph_positions(made, TRUE);
        return std::unique_ptr<PangoContext, decltype(&g_object_unref)>(made, &g_object_unref);
    }();
    return context.get();
}

TEXTMETRIC Measure(const PangoFontDescription* description, const LOGFONT& font) {
    TEXTMETRIC result;
    PangoFontMetrics* metrics = pango_context_get_metrics(TextContext(), description, nullptr);
    result.tmAscent = PANGO_PIXELS_CEIL(pango_font_metrics_get_ascent(metrics));
    result.tmDescent = PANGO_PIXELS_CEIL(pango_font_metrics_get_descent(metrics));
    result.tmAveCharWidth = PANGO_PIXELS(pango_font_metrics_get_approximate_char_width(metrics));
    pango_font_metrics_unref(metrics);
    result.tmHeight = result.tmAscent + result.tmDescent;
    // What the line has beyond the letters' size: a height of 14 at size 11 gives 3. The
    // description must have its size by now.
    result.tmInternalLeading =
        std::max(0, result.tmHeight - PANGO_PIXELS(pango_font_description_get_size(description)));
    result.tmMaxCharWidth = result.tmAveCharWidth * 2;
    result.tmWeight = font.lfWeight ? font.lfWeight : FW_NORMAL;
    result.tmItalic = font.lfItalic;
    result.tmUnderlined = font.lfUnderline;
    result.tmStruckOut = font.lfStrikeOut;
    result.tmPitchAndFamily = font.lfPitchAndFamily;
    result.tmCharSet = font.lfCharSet;
    return result;
}

void SetPixelSize(PangoFontDescription* description, double pixels) {
    // Pango counts 1024 parts to a pixel, so 11 becomes 11264.
    pango_font_description_set_absolute_size(description, pixels * PANGO_SCALE);
}

void SetDecoration(PangoLayout* layout, const LOGFONT& font, std::span<const int> underlined) {
    if (!font.lfUnderline && !font.lfStrikeOut && underlined.empty()) return;
    PangoAttrList* attributes = pango_attr_list_new();
    if (font.lfUnderline)
        pango_attr_list_insert(attributes, pango_attr_underline_new(PANGO_UNDERLINE_SINGLE));
    if (font.lfStrikeOut) pango_attr_list_insert(attributes, pango_attr_strikethrough_new(TRUE));
    const char* text = pango_layout_get_text(layout);
    // Positions are bytes in UTF-8 text, and the end is where the next character starts, so a
    // letter of two bytes is underlined whole.
    for (int at : underlined) {
        PangoAttribute* line = pango_attr_underline_new(PANGO_UNDERLINE_SINGLE);
        line->start_index = at;
        line->end_index = static_cast<guint>(g_utf8_next_char(text + at) - text);
        pango_attr_list_insert(attributes, line);
    }
    pango_layout_set_attributes(layout, attributes);
    pango_attr_list_unref(attributes);
}

SIZE Extent(PangoLayout* layout) {
    SIZE size;
    pango_layout_get_pixel_size(layout, &size.cx, &size.cy);
    return size;
}

std::string_view View(const char* text, int length) {
    if (!text) return {};
    // A length is a limit: the text still ends at a zero byte before it. Negative means up to the
    // zero byte.
    return length < 0 ? std::string_view(text) : std::string_view(text, strnlen(text, length));
}

// "&File" -> "File" with its F underlined; "&&" is one "&".
std::string WithoutPrefixes(std::string_view text, std::vector<int>* underlined) {
    std::string result;
    for (std::size_t i = 0; i < text.size(); i++) {
        if (text[i] == '&' && i + 1 < text.size()) {
            i++;
            // Replaces an earlier mark, so the last one wins: "&A&B" gives "AB" with position 1.
            // The position counts bytes of the result, not of the input.
            if (text[i] != '&') underlined->assign(1, static_cast<int>(result.size()));
        } else if (text[i] == '&') {
            // A lone & at the end is dropped.
            break;
        }
        result += text[i];
    }
    return result;
}

std::string WithLines(std::string_view text, bool singleLine) {
    std::string result;
    for (std::size_t i = 0; i < text.size(); i++) {
        if (text[i] == '\r') {
            // Of a pair only '\n' is kept, so "a\r\nb" has one break, or one space in a single
            // line; a lone '\r' counts as a break too.
            if (i + 1 < text.size() && text[i + 1] == '\n') continue;
            result += singleLine ? ' ' : '\n';
        } else {
            result += singleLine && text[i] == '\n' ? ' ' : text[i];
        }
    }
    return result;
}

}  // namespace

Font::Font(const LOGFONT& font)
    : look(font), description(pango_font_description_new(), &pango_font_description_free) {
    // A name that fills the array has no end of its own, and FamilyOf reads it as a string.
    look.lfFaceName[LF_FACESIZE - 1] = 0;
    pango_font_description_set_family(description.get(), FamilyOf(look));
    pango_font_description_set_weight(
        description.get(),
        static_cast<PangoWeight>(std::clamp<int>(look.lfWeight ? look.lfWeight : 400, 100, 1000)));
    pango_font_description_set_style(description.get(),
                                     look.lfItalic ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL);
    constexpr int usual = 11;
    // A negative height is the letters' size, and zero takes 11. A positive one is a line height,
    // for which 11 is only a trial: if its line is 14 high, 28 asks for 11 * 28 / 14 = 22.
    SetPixelSize(description.get(), look.lfHeight < 0 ? -look.lfHeight : usual);
    metrics = Measure(description.get(), look);
    if (look.lfHeight > 0) {
        // The letters' size that fills a line of the wanted height.
        SetPixelSize(description.get(),
                     std::max(1.0, static_cast<double>(usual) * look.lfHeight / metrics.tmHeight));
        metrics = Measure(description.get(), look);
    }
}

std::shared_ptr<Font> FontOf(HFONT handle) {
    auto font = FindHandle<Font>(handle);
    // Falls back to the stock font when no font is found under the handle.
    return font ? font : FindHandle<Font>(GetStockObject(DEFAULT_GUI_FONT));
}

std::string ValidText(std::string_view text) {
    if (g_utf8_validate(text.data(), static_cast<gssize>(text.size()), nullptr)) return std::string(text);
    std::unique_ptr<char, decltype(&g_free)> valid(
        g_utf8_make_valid(text.data(), static_cast<gssize>(text.size())), &g_free);
    return valid.get();
}

TextLayout LayOut(const Font& font, std::string_view text, std::span<const int> underlined) {
    TextLayout layout(pango_layout_new(TextContext()), &g_object_unref);
    pango_layout_set_font_description(layout.get(), font.description.get());
    // Pango wants valid UTF-8, so broken bytes are replaced first. Callers set width, wrapping and
    // alignment on the layout before they measure it.
    std::string valid = ValidText(text);
    pango_layout_set_text(layout.get(), valid.c_str(), static_cast<int>(valid.size()));
    SetDecoration(layout.get(), font.look, underlined);
    return layout;
}

void ShowText(DeviceContext& device, PangoLayout* layout, POINT at) {
    cairo_t* cairo = device.cairo();
    cairo_save(cairo);
    device.setColor(device.state.textColor);
    // Letters of another script may be taller: the base line stays where the font has it.
    int lift = device.state.font.object->metrics.tmAscent - PANGO_PIXELS(pango_layout_get_baseline(layout));
    // The point is the upper left corner of the line. With an ascent of 11 and a base line at 13
    // the lift is -2, so the layout moves up by 2.
    cairo_move_to(cairo, at.x, at.y + lift);
    pango_cairo_show_layout(cairo, layout);
    cairo_restore(cairo);
}

// --- Fonts ---

HFONT CreateFontIndirect(const LOGFONT* font) {
    return font ? AddHandle(std::make_shared<Font>(*font)) : 0;
}

BOOL GetTextMetrics(HDC dc, TEXTMETRIC* metrics) {
    auto device = FindDevice(dc);
    if (!device || !metrics) return FALSE;
    *metrics = device->state.font.object->metrics;
    return TRUE;
}

BOOL GetTextExtentPoint32(HDC dc, const char* text, int length, SIZE* size) {
    auto device = FindDevice(dc);
    if (!device || !size) return FALSE;
    const Font& font = *device->state.font.object;
    TextLayout layout = LayOut(font, View(text, length));
    // Line breaks are shown as characters instead of starting a new line. The height is the
    // font's, even for empty text.
    pango_layout_set_single_paragraph_mode(layout.get(), TRUE);
    *size = {Extent(layout.get()).cx, font.metrics.tmHeight};
    return TRUE;
}

// --- Text ---

BOOL TextOut(HDC dc, int x, int y, const char* text, int length) {
    auto device = FindDevice(dc);
    if (!device) return FALSE;
    const Font& font = *device->state.font.object;
    TextLayout layout = LayOut(font, View(text, length));
    pango_layout_set_single_paragraph_mode(layout.get(), TRUE);
    // The box goes first, or it would cover the letters.
    if (device->state.backMode == OPAQUE) {
        device->setColor(device->state.backColor);
        cairo_rectangle(device->cairo(), x, y, Extent(layout.get()).cx, font.metrics.tmHeight);
        cairo_fill(device->cairo());
    }
    ShowText(*device, layout.get(), {x, y});
    return TRUE;
}

int DrawText(HDC dc, const char* text, int length, RECT* rect, UINT format) {
    auto device = FindDevice(dc);
    if (!device || !rect) return 0;
    bool singleLine = format & DT_SINGLELINE;
    std::vector<int> underlined;
    // Breaks are settled before the prefixes, so that the underline's position fits the text that
    // is laid out.
    std::string shown = WithLines(View(text, length), singleLine);
    if (!(format & DT_NOPREFIX)) shown = WithoutPrefixes(shown, &underlined);
    // Only the underline goes; an & taken out above stays out.
    if (format & DT_HIDEPREFIX) underlined.clear();

    const Font& font = *device->state.font.object;
    RECT place = Ordered(*rect);
    TextLayout layout = LayOut(font, shown, underlined);
    // When only measuring, nothing is shortened, so the caller learns the room the full text
    // needs.
    bool shortened = !(format & DT_CALCRECT) && (format & (DT_END_ELLIPSIS | DT_PATH_ELLIPSIS));
    if (shortened || (format & DT_WORDBREAK && !singleLine)) {
        // At least 1, as pango takes a negative width for none at all.
        pango_layout_set_width(layout.get(), std::max<LONG>(Width(place), 1) * PANGO_SCALE);
        pango_layout_set_wrap(layout.get(), PANGO_WRAP_WORD_CHAR);
    }
    if (shortened) {
        pango_layout_set_ellipsize(layout.get(),
                                   format & DT_END_ELLIPSIS ? PANGO_ELLIPSIZE_END : PANGO_ELLIPSIZE_MIDDLE);
        // With a height pango drops the lines that don't fit; a single line needs only the width.
        if (!singleLine)
            pango_layout_set_height(layout.get(), std::max<LONG>(Height(place), 1) * PANGO_SCALE);
    }
    if (format & DT_CENTER) pango_layout_set_alignment(layout.get(), PANGO_ALIGN_CENTER);
    if (format & DT_RIGHT) pango_layout_set_alignment(layout.get(), PANGO_ALIGN_RIGHT);

    PangoRectangle ink;
    // In spite of its name, ink receives the logical box, the third argument: advance widths and
    // full line heights, not just the blackened pixels.
    pango_layout_get_pixel_extents(layout.get(), nullptr, &ink);
    int lines = pango_layout_get_line_count(layout.get());
    // One line has the font's height whatever script it shows; several take what pango measured.
    LONG height = lines == 1 ? font.metrics.tmHeight : ink.height;
    if (format & DT_CALCRECT) {
        // Only right and bottom change, counted from the caller's left and top, and nothing is
        // drawn.
        rect->right = rect->left + ink.width;
        rect->bottom = rect->top + height;
        return height;
    }

    // With a width set, pango has already moved aligned text by ink.x. Taking that off first keeps
    // it from counting twice: a text of 40 centred in 100 has ink.x 30, so at.x is left - 30 + 30.
    POINT at{place.left - ink.x, place.top};
    if (format & DT_CENTER) at.x += (Width(place) - ink.width) / 2;
    if (format & DT_RIGHT) at.x += Width(place) - ink.width;
    if (singleLine && format & DT_VCENTER) at.y += (Height(place) - height) / 2;
    if (singleLine && format & DT_BOTTOM) at.y += Height(place) - height;

    cairo_t* cairo = device->cairo();
    // Ends the clip below, which would otherwise stay for later drawing.
    cairo_save(cairo);
    if (!(format & DT_NOCLIP)) {
        cairo_rectangle(cairo, place.left, place.top, Width(place), Height(place));
        cairo_clip(cairo);
    }
    if (device->state.backMode == OPAQUE) {
        device->setColor(device->state.backColor);
        cairo_rectangle(cairo, at.x + ink.x, at.y, ink.width, height);
        cairo_fill(cairo);
    }
    ShowText(*device, layout.get(), at);
    cairo_restore(cairo);
    return height;
}
