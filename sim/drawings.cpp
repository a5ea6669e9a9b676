/*
 * Paints made-up letters, forms, cheques, a photo and code pages with cairo, and sets their text
 * with Pango. The painters share no data of their own; what carries over from step to step is the
 * state of the cairo context. Colour and line width stay as they were last set, and the helpers
 * for text, boxes, fills and bars use whatever is current, so a painter has to choose them first.
 * Later shapes cover earlier ones, which makes the order of calls part of the picture. Positions
 * are in points from the top left, so the caller must have scaled the context to its dots.
 */
#include "sim/drawings.h"

#include <pango/pangocairo.h>

#include <cmath>
#include <memory>

#include "sim/codes.h"

namespace sim {

namespace {

constexpr double inch = 72;

// Channels run from 0 to 1, as cairo takes them.
struct Colour {
    double red, green, blue;
};
constexpr Colour ink{0.10, 0.10, 0.14}, grey{0.55, 0.55, 0.58}, blue{0.12, 0.30, 0.62}, red{0.75, 0.12, 0.12};

void Use(cairo_t* page, Colour colour) {
    cairo_set_source_rgb(page, colour.red, colour.green, colour.blue);
}

// Where dots are wider than high, Pango would crowd the letters: then text is laid out as for paper.
PangoLayout* NewLayout(cairo_t* page) {
    cairo_matrix_t matrix;
    cairo_get_matrix(page, &matrix);
    // The lengths of one point across and one point down, in dots. Taken from both parts of each
    // column, they hold for a rotated page too. At 300 by 200 dots per inch they are about 4.17
    // and 2.78.
    const double across = std::hypot(matrix.xx, matrix.yx), down = std::hypot(matrix.xy, matrix.yy);
    if (std::abs(across - down) < 0.001) return pango_cairo_create_layout(page);
    // A context made from the font map knows nothing of the page's scaling, so letters are
    // measured undistorted and stretched when drawn. The layout keeps its own reference to the
    // context, which may therefore be released here; the default font map belongs to Pango.
    const std::unique_ptr<PangoContext, void (*)(void*)> context(
        pango_font_map_create_context(pango_cairo_font_map_get_default()), g_object_unref);
    return pango_layout_new(context.get());
}

// `width` wraps the text; 0 doesn't.
void Write(cairo_t* page, double x, double y, const char* font, const std::string& text, double width = 0) {
    const std::unique_ptr<PangoLayout, void (*)(void*)> layout(NewLayout(page), g_object_unref);
    // At 72 dots per inch a font size in points equals the units of the page. Pango's usual 96
    // would make the text a third larger.
    pango_cairo_context_set_resolution(pango_layout_get_context(layout.get()), 72);
    const std::unique_ptr<PangoFontDescription, void (*)(PangoFontDescription*)> description(
        pango_font_description_from_string(font), pango_font_description_free);
    pango_layout_set_font_description(layout.get(), description.get());
    pango_layout_set_text(layout.get(), text.c_str(), -1);
    // Pango counts in 1024ths: a width of 468 points becomes 479232.
    if (width > 0) pango_layout_set_width(layout.get(), static_cast<int>(width * PANGO_SCALE));
    pango_layout_set_justify(layout.get(), width > 0);
    // The point is the top left corner of the text, not its baseline.
    cairo_move_to(page, x, y);
    pango_cairo_show_layout(page, layout.get());
}

// The line runs along the middle of the outline, so half its width falls outside the rectangle.
void Box(cairo_t* page, double x, double y, double width, double height) {
    cairo_rectangle(page, x, y, width, height);
    cairo_stroke(page);
}

void Fill(cairo_t* page, double x, double y, double width, double height) {
    cairo_rectangle(page, x, y, width, height);
    cairo_fill(page);
}

void Bars(cairo_t* page, double x, double y, double height, const std::vector<Bar>& bars, double narrow,
          double wide) {
    // Gaps paint nothing but move x on, so the background has to be light already.
    for (const Bar& bar : bars) {
        const double width = bar.wide ? wide : narrow;
        if (bar.black) Fill(page, x, y, width, height);
        x += width;
    }
}

}  // namespace

void DrawNothing(cairo_t*, const std::string&) {}

void DrawLetter(cairo_t* page, const std::string&) {
    Use(page, blue);
    Fill(page, inch, 50, 30, 30);
    Write(page, inch + 40, 52, "DejaVu Serif Bold 18", "Northgate Paper Mill");
    Use(page, grey);
    Write(page, inch, 96, "DejaVu Sans 7", "12 Harbour Lane  ·  Northgate  ·  Telephone 0555 0123");
    Use(page, ink);
    Write(page, inch, 140, "DejaVu Serif 11", "Mrs A. Lindqvist\n4 Orchard Street\nWestbridge");
    Write(page, 400, 210, "DejaVu Serif 11", "14 March");
    Write(page, inch, 240, "DejaVu Serif Bold 11", "Your order 2207");
    const std::string paragraph =
        "Thank you for your order of forty reams. They left our mill this morning and will reach you within "
        "the week. Please look through the delivery when it arrives, and tell us at once if a ream is damp "
        "or torn.";
    // The same paragraph at 270, 345, 420 and 495, which ends above the closing at 600. The width
    // of 6.5 inches leaves an inch on either side of a sheet 8.5 inches wide.
    for (int i = 0; i < 4; ++i) Write(page, inch, 270 + 75 * i, "DejaVu Serif 11", paragraph, 6.5 * inch);
    Write(page, inch, 600, "DejaVu Serif 11", "Yours sincerely,");
    Use(page, blue);
    cairo_set_line_width(page, 1.5);
    cairo_move_to(page, inch, 650);
    // A scrawl for a signature: a sine whose height swells and shrinks with a slower cosine. It
    // stays within 12 points of 645 and ends at x = 196.6. As one path it is stroked once, without
    // breaks.
    for (int i = 1; i < 90; ++i)
        cairo_line_to(page, inch + i * 1.4, 645 + 12 * std::sin(i * 0.45) * std::cos(i * 0.08));
    cairo_stroke(page);
    Use(page, ink);
    Write(page, inch, 668, "DejaVu Serif 11", "T. Marchetti");
}

static void WriteByHand(cairo_t* page, double top, Colour colour) {
    Use(page, colour);
    Write(page, inch, top, "DejaVu Serif Italic 13",
          "Mrs Lindqvist has called: the parcel\nis at the gate. Please fetch it today.");
}

void DrawPencil(cairo_t* page, const std::string&) {
    WriteByHand(page, 300, {0.62, 0.62, 0.62});
}

void DrawPens(cairo_t* page, const std::string&) {
    WriteByHand(page, 300, {0.86, 0.12, 0.16});
    WriteByHand(page, 400, {0.14, 0.22, 0.67});
}

void DrawNotes(cairo_t* page, const std::string&) {
    Use(page, ink);
    Write(page, inch, inch, "DejaVu Sans Bold 14", "Terms of delivery");
    // The paragraphs start at 150 and follow every 60 points down to 450.
    for (int i = 1; i <= 6; ++i)
        Write(page, inch, 90 + 60 * i, "DejaVu Sans 9",
              std::to_string(i) +
                  ". Paper stays the property of the mill until it has been paid for in full. It is to be "
                  "kept dry, flat and away from the light.",
              6.5 * inch);
}

void DrawForm(cairo_t* page, const std::string&) {
    static constexpr const char* labels[] = {"Name",          "First name", "Street",    "Town",
                                             "Date of birth", "Account",    "Telephone", "Signature"};
    // Matched with the labels by index; the loop counts the labels, so there must be at least as
    // many answers.
    static constexpr const char* answers[] = {"Lindqvist",  "Astrid",  "4 Orchard Street", "Westbridge",
                                              "02.05.1961", "0815997", "0555 0188",        "A. Lindqvist"};
    Use(page, ink);
    Write(page, inch, 50, "DejaVu Sans Bold 18", "Application for a library card");
    cairo_set_line_width(page, 0.8);
    // Outlives the loop because the choices hang below the last field: eight steps of 48 take it
    // from 110 to 494.
    double y = 110;
    for (std::size_t i = 0; i < std::size(labels); ++i, y += 48) {
        Use(page, red);
        Write(page, inch, y, "DejaVu Sans 8", labels[i]);
        Box(page, inch, y + 12, 6.5 * inch, 24);
        Use(page, blue);
        Write(page, inch + 8, y + 15, "DejaVu Sans Oblique 13", answers[i]);
    }
    Use(page, ink);
    for (int i = 0; i < 4; ++i) {
        Box(page, inch + i * 110, y + 20, 12, 12);
        Write(page, inch + 18 + i * 110, y + 19, "DejaVu Sans 9", "Choice " + std::to_string(i + 1));
    }
    // A tick in the second box, which spans x from 182 to 194.
    cairo_move_to(page, inch + 112, y + 26);
    cairo_line_to(page, inch + 115, y + 30);
    cairo_line_to(page, inch + 122, y + 18);
    cairo_stroke(page);
}

void DrawCheque(cairo_t* page, const std::string& line) {
    cairo_set_source_rgb(page, 0.88, 0.94, 0.90);
    cairo_paint(page);
    Use(page, {0.70, 0.82, 0.75});
    cairo_set_line_width(page, 0.4);
    // Each line leans 160 points to the right on its way down. Starting at -180 fills the lower
    // left corner too, and the last start, 531, lies beyond the right edge at 432.
    for (int i = -20; i < 60; ++i) {
        cairo_move_to(page, i * 9, 0);
        cairo_line_to(page, i * 9 + 160, 198);
    }
    cairo_stroke(page);
    Use(page, ink);
    Write(page, 18, 12, "DejaVu Serif Bold 12", "Westbridge Savings Bank");
    Write(page, 340, 14, "DejaVu Sans 9", "No. 004711");
    Write(page, 18, 56, "DejaVu Sans 8", "Pay to");
    Write(page, 60, 50, "DejaVu Serif Italic 13", "Northgate Paper Mill");
    Write(page, 18, 84, "DejaVu Sans 8", "the sum of");
    Write(page, 75, 78, "DejaVu Serif Italic 13", "three hundred and twelve");
    cairo_set_line_width(page, 0.8);
    Box(page, 330, 76, 84, 22);
    Write(page, 340, 79, "DejaVu Sans Bold 12", "312.00");
    Write(page, 280, 128, "DejaVu Serif Italic 12", "A. Lindqvist");
    Use(page, {1, 1, 1});
    // Covers the tint and the slanted lines from 153 down, so that the code line stands on plain
    // white. It has to come after them and before the text.
    Fill(page, 0, 198 - 45, 432, 45);
    Use(page, ink);
    Write(page, 40, 198 - 32, "DejaVu Sans Mono Bold 12", line.empty() ? chequeLine : line);
}

void DrawEndorsement(cairo_t* page, const std::string&) {
    Use(page, blue);
    Write(page, 250, 30, "DejaVu Sans Bold 10", "FOR DEPOSIT ONLY\nNorthgate Paper Mill");
}

void DrawPhoto(cairo_t* page, const std::string&) {
    const std::unique_ptr<cairo_pattern_t, void (*)(cairo_pattern_t*)> sky(
        cairo_pattern_create_linear(0, 0, 0, 4 * inch), cairo_pattern_destroy);
    cairo_pattern_add_color_stop_rgb(sky.get(), 0, 0.20, 0.42, 0.75);
    cairo_pattern_add_color_stop_rgb(sky.get(), 0.6, 0.95, 0.78, 0.60);
    cairo_pattern_add_color_stop_rgb(sky.get(), 1, 0.95, 0.90, 0.80);
    cairo_set_source(page, sky.get());
    cairo_paint(page);
    // The sun comes before the ridges, so that a crest reaching up to it hides part of it.
    Use(page, {1.0, 0.93, 0.70});
    cairo_arc(page, 310, 120, 22, 0, 2 * M_PI);
    cairo_fill(page);
    // From the farthest to the nearest: each ridge starts 32 points lower, is darker and covers
    // the one behind it.
    for (int ridge = 0; ridge < 4; ++ridge) {
        const double depth = ridge / 4.0;
        Use(page, {0.42 - 0.32 * depth, 0.48 - 0.28 * depth, 0.52 - 0.40 * depth});
        cairo_move_to(page, 0, 4 * inch);
        for (int x = 0; x <= 6 * inch; x += 4)
            cairo_line_to(
                page, x,
                150 + 32 * ridge + 22 * std::sin(x * 0.018 * (ridge + 1) + ridge) + 6 * std::sin(x * 0.11));
        // Down to the lower right corner; the fill closes the shape along the bottom edge by
        // itself.
        cairo_line_to(page, 6 * inch, 4 * inch);
        cairo_fill(page);
    }
}

void DrawBorderedLetter(cairo_t* page, const std::string& text) {
    DrawLetter(page, text);
    Use(page, ink);
    cairo_set_line_width(page, inch);
    Box(page, 0, 0, 8.5 * inch, 11 * inch);
}

void DrawBarcodePage(cairo_t* page, const std::string& text) {
    const std::string content = text.empty() ? "BATCH-0001" : text;
    Use(page, ink);
    // A character has three wide and seven narrow parts: 3 * 3 + 7 * 1.2 = 17.4 points. With the
    // two stars, "BATCH-0001" takes 12 * 17.4 = 208.8. Characters that the code lacks are missing
    // from the bars but still show in the line below.
    Bars(page, inch, inch, 60, Code39(content), 1.2, 3);
    Write(page, inch, inch + 64, "DejaVu Sans Mono 11", content);
    Write(page, inch, 240, "DejaVu Serif 11", "The pages behind this one belong to the number above.");
}

void DrawNumberedFront(cairo_t* page, const std::string& text) {
    // The letter tells the sides apart: "0007" becomes "F0007" here and "B0007" on the back. It
    // also keeps the text from being empty, so the default number isn't used.
    DrawBarcodePage(page, "F" + text);
}

void DrawNumberedBack(cairo_t* page, const std::string& text) {
    DrawBarcodePage(page, "B" + text);
}

// Across the top, as the sheet enters the scanner.
void DrawPatchPage(cairo_t* page, const std::string& text) {
    const std::string kind = text.empty() ? "2" : text;
    Use(page, ink);
    cairo_save(page);
    // Shifts just the bars; the caption is placed after the restore, from the true top of the
    // sheet.
    cairo_translate(page, 0, 0.25 * inch);
    double y = 0;
    // The bars lie across the sheet and are stacked downwards. Two wide and two narrow ones with
    // three gaps between them take 0.80 inch, so the last ends 1.05 inches below the edge. An
    // unknown kind gives no bars, just the caption.
    for (const Bar& bar : PatchCode(kind)) {
        const double height = (bar.wide ? 0.20 : 0.08) * inch;
        if (bar.black) Fill(page, 0.75 * inch, y, 7 * inch, height);
        y += height;
    }
    cairo_restore(page);
    Write(page, inch, 4 * inch, "DejaVu Sans Bold 40", "Patch " + kind);
}

void DrawNewsprint(cairo_t* page, const std::string&) {
    constexpr int dots = 100;
    Use(page, ink);
    // Counts through a square of 100 by 100: dot 205 is column 5 of row 2. A dot of 0.8 in a cell
    // of 2 by 2 points inks 16 percent of the area.
    for (int i = 0; i < dots * dots; ++i) Fill(page, inch + 2 * (i % dots), inch + 2 * (i / dots), 0.8, 0.8);
}

void DrawSwatches(cairo_t* page, const std::string&) {
    double y = inch;
    for (const Colour& colour : {Colour{1, 0.1, 0.1}, {0.1, 1, 0.1}, {0.1, 0.1, 1}, {0, 0, 0}}) {
        Use(page, colour);
        Fill(page, inch, y, 6.5 * inch, inch);
        // Twice the height of a band, which leaves an inch of white paper between two colours.
        y += 2 * inch;
    }
}

}  // namespace sim
