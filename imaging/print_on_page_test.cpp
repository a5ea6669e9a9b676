/*
 * Draws pages with cairo in millimetres, makes them black and white and gives them to PrintOnPage
 * row by row, to see that its share tells written pages from ones that merely show wear. Each
 * entry of the table pairs the expected answer with a function that draws. The test goes through
 * them at four resolutions, with a new surface each time, so no case leaves a font, a line width
 * or a transformation to the next. Writing must come out above 0.02 and blank pages at 0.002 or
 * less, so a change to the measure has to keep a tenfold gap.
 */
#include "imaging/print_on_page.h"

#include <cairo.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>

#include "imaging/bits.h"

namespace {

constexpr double a4Width = 210, a4Length = 297;  // millimetres, as all that is drawn

void Write(cairo_t* page, double x, double y, const char* text, double points) {
    cairo_select_font_face(page, "DejaVu Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(page, points * 25.4 / 72);
    cairo_move_to(page, x, y);
    cairo_show_text(page, text);
}

void DrawLine(cairo_t* page, double x, double y, double toX, double toY, double width) {
    cairo_set_line_width(page, width);
    cairo_move_to(page, x, y);
    cairo_line_to(page, toX, toY);
    // Stroking also clears the path, so the next figure doesn't join on to this line.
    cairo_stroke(page);
}

void DrawDisc(cairo_t* page, double x, double y, double radius) {
    cairo_arc(page, x, y, radius, 0, 2 * std::numbers::pi);
    cairo_fill(page);
}

void FillWithProse(cairo_t* page, double length) {
    // Whole sentences are added until there is a character for each 1.6 mm: 210 mm ask for 131.25,
    // so three sentences of 46 make 138. What runs past the edge is cut off by the surface.
    std::string line;
    while (line.size() < length / 1.6) line += "For deposit only to the account of the payee. ";
    Write(page, 5, 100, line.c_str(), 9);
}

// The size comes last and is A4 unless a case says otherwise. A plain function pointer takes only
// lambdas without captures, so they know the page's size from constants alone.
struct PageCase {
    const char* name;
    bool isBlank;
    void (*draw)(cairo_t* page);
    double width = a4Width, length = a4Length;
};

const PageCase cases[] = {
    {"a line from edge to edge", false, [](cairo_t* page) { FillWithProse(page, a4Width); }},
    {"one that lies across", false,
     [](cairo_t* page) {
         // Takes (x, y) to (210 - y, x): the text runs down the page, with its baseline 110 mm
         // from the left edge.
         cairo_translate(page, a4Width, 0);
         cairo_rotate(page, std::numbers::pi / 2);
         FillWithProse(page, a4Length);
     }},
    {"a cheque's endorsement", false,
     [](cairo_t* page) {
         // FillWithProse writes at 100 mm, below the end of this page of 70; moved up by 60, the
         // baseline lies at 40.
         cairo_translate(page, 0, -60);
         FillWithProse(page, 152);
     },
     152, 70},
    {"a column of answers", false,
     [](cairo_t* page) {
         constexpr const char* answers[] = {"Yes", "No", "n/a"};
         // The index goes 0, 2, 0, 1, 0, 1, 2 and repeats after seven lines, so words of different
         // widths alternate without a random generator.
         for (int line = 0; line < 64; ++line)
             Write(page, 120, 6 + 4.6 * line, answers[line * 5 % 7 % 3], 10);
     }},
    {"a signature", false,
     [](cairo_t* page) {
         cairo_set_line_width(page, 0.4);
         // The path is empty at first, and then cairo_line_to only sets the starting point; no
         // cairo_move_to is needed.
         for (double x = 0; x < 40; x += 0.2)
             cairo_line_to(page, 100 + x, 150 + 2.5 * std::sin(x * 0.9) + 1.5 * std::sin(x * 0.5));
         cairo_stroke(page);
     }},
    {"small letters that came out heavy", false,
     [](cairo_t* page) {
         // The stroke lies half outside the outline, so each edge of a letter grows by 0.125 mm.
         // The path has to be preserved for the fill that follows.
         cairo_set_line_width(page, 0.25);
         cairo_move_to(page, 30, 100);
         cairo_set_font_size(page, 2.3);
         cairo_text_path(page, "For deposit only to the account of the payee");
         cairo_stroke_preserve(page);
         cairo_fill(page);
     }},
    {"two words", false, [](cairo_t* page) { Write(page, 95, 270, "See over", 11); }},
    {"a page number", false, [](cairo_t* page) { Write(page, 102, 280, "27", 10); }},
    {"a page that was struck out", false,
     [](cairo_t* page) { DrawLine(page, 0, a4Length, a4Width, 0, 0.6); }},
    {"a line that the edge of what is looked at cuts", false,
     [](cairo_t* page) { Write(page, 12, 5.8, "For deposit only to the account of the payee", 10); }, 152,
     70},
    {"a form", false,
     [](cairo_t* page) {
         for (int line = 0; line < 25; ++line) DrawLine(page, 15, 30 + 9 * line, 195, 30 + 9 * line, 0.2);
     }},
    {"the end of one", false,
     [](cairo_t* page) {
         cairo_set_line_width(page, 0.3);
         for (int row = 0; row < 3; ++row)
             for (int column = 0; column < 4; ++column)
                 cairo_rectangle(page, 10 + 50 * column, 8 + 13 * row, 48, 10);
         cairo_stroke(page);
     },
     215, 51},
    {"a bold word", false,
     [](cairo_t* page) {
         cairo_select_font_face(page, "DejaVu Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_BOLD);
         cairo_set_font_size(page, 9);
         cairo_set_line_width(page, 0.4);
         cairo_move_to(page, 15, 23);
         cairo_text_path(page, "paper");
         cairo_stroke_preserve(page);
         cairo_fill(page);
     },
     152, 70},
    {"light letters in a dark band at the edge", false,
     [](cairo_t* page) {
         DrawLine(page, 0, 4.5, a4Width, 4.5, 9);
         cairo_set_operator(page, CAIRO_OPERATOR_CLEAR);
         Write(page, 30, 8, "Annual Report", 12);
     }},
    {"a table below its dark heading", false,
     [](cairo_t* page) {
         // The heading reaches from 17 to 23 mm, and the first baseline is at 26.5, so little
         // white is left between the two.
         DrawLine(page, 20, 20, 190, 20, 6);
         for (int row = 0; row < 3; ++row)
             for (int column = 0; column < 5; ++column)
                 Write(page, 21 + 34 * column, 26.5 + 3.6 * row, "4390", 9);
     }},
    {"creases and dust on the glass", true,
     [](cairo_t* page) {
         // Slanted by 2 mm over the width, so that the crease passes through many rows of dots
         // instead of filling the same few.
         DrawLine(page, 0, 99, a4Width, 101, 0.9);
         DrawLine(page, 0, 198, a4Width, 197, 0.4);
         DrawLine(page, 70, 0, 70, a4Length, 0.2);
     }},
    {"many of them", true,
     [](cairo_t* page) {
         for (int crease = 0; crease < 4; ++crease)
             DrawLine(page, 0, 50 + 55 * crease, a4Width, 51 + 55 * crease, 0.6);
         for (int streak = 0; streak < 5; ++streak)
             DrawLine(page, 25 + 38 * streak, 0, 25 + 38 * streak, a4Length, 0.3);
     }},
    {"a perforation", true,
     [](cairo_t* page) {
         // Dashes of 1.6 mm with gaps of 1.4, all in one column: a broken line that could be taken
         // for a column of short words.
         for (double y = 0; y < a4Length; y += 3) DrawLine(page, 12, y, 12, y + 1.6, 1.2);
     }},
    {"punched holes", true,
     [](cairo_t* page) {
         for (const double y : {40.5, 148.5, 256.5}) DrawDisc(page, 12, y, 3.5);
     }},
    {"what lies behind a sheet that isn't straight", true,
     [](cairo_t* page) {
         // A wedge, 20 mm wide at the top and running out at the bottom left corner. cairo_fill
         // closes the path by itself.
         cairo_line_to(page, 0, 0);
         cairo_line_to(page, 20, 0);
         cairo_line_to(page, 0, a4Length);
         cairo_fill(page);
     }},
    {"a staple, a hair and blots", true,
     [](cairo_t* page) {
         DrawLine(page, 14, 14, 21, 20, 0.6);
         cairo_set_line_width(page, 0.15);
         cairo_move_to(page, 60, 200);
         cairo_curve_to(page, 80, 190, 70, 215, 64, 206);
         cairo_stroke(page);
         // The radius also sets the place: discs 1, 2 and 4 mm across at x = 110, 120 and 140,
         // well apart.
         for (const double radius : {0.5, 1.0, 2.0}) DrawDisc(page, 100 + 20 * radius, 150, radius);
     }},
};

// Users choose from 2 to 200 thousandths: what is blank is so at the least of them, and writing isn't at the usual ones.
TEST(PrintOnPage, TellsWritingFromWhatHappensToPaper) {
    for (const PageCase& c : cases) {
        for (const int dotsPerInch : {100, 150, 200, 300}) {
            SCOPED_TRACE(testing::Message() << c.name << ", " << dotsPerInch << " dots");
            const double dots = dotsPerInch / 25.4;
            const int width = static_cast<int>(c.width * dots), lines = static_cast<int>(c.length * dots);
            const std::unique_ptr<cairo_surface_t, void (*)(cairo_surface_t*)> picture(
                cairo_image_surface_create(CAIRO_FORMAT_A8, width, lines), cairo_surface_destroy);
            const std::unique_ptr<cairo_t, void (*)(cairo_t*)> page(cairo_create(picture.get()),
                                                                    cairo_destroy);
            cairo_scale(page.get(), dots, dots);
            c.draw(page.get());
            // Cairo may still hold drawing back; its memory may be read directly only after a
            // flush.
            cairo_surface_flush(picture.get());

            PrintOnPage print(width, lines, dotsPerInch);
            // About 5 mm at each edge are never given to AddRow. Of the line with its baseline at
            // 5.8 mm, only the feet of the letters and what hangs below remain.
            const int margin = static_cast<int>(5 * dots),
                      stride = cairo_image_surface_get_stride(picture.get());
            std::vector<BYTE> black(static_cast<std::size_t>(width)), row((black.size() + 7) / 8);
            for (int y = margin; y < lines - margin; ++y) {
                const BYTE* ink = cairo_image_surface_get_data(picture.get()) + std::ptrdiff_t{y} * stride;
                // A surface of this format begins empty and holds coverage from 0 to 255, so dots
                // at least half covered become black. A thin line that falls evenly on two dots,
                // 0.39 of each, gives them about 100 and vanishes.
                std::transform(ink, ink + width, black.begin(), [](BYTE dot) { return BYTE{dot >= 128}; });
                PackPixels(black.data(), width, row.data());
                print.AddRow(y, margin, width - margin, row.data());
            }
            if (c.isBlank)
                EXPECT_LE(print.Share(), 0.002);
            else
                EXPECT_GT(print.Share(), 0.02);
        }
    }
}

}  // namespace
