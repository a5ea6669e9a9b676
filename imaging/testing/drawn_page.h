// Sheets of paper on a scanner's dark backing, drawn for tests and benchmarks.
#pragma once

#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <numbers>
#include <vector>

#include "platform/types.h"

// Draws a sheet of paper with cairo, measured in inches, and reads it back as one grey byte a
// pixel. DrawSheet makes the picture large enough for the turned sheet, sets up the
// transformation, notes where the corners land and then paints paper and print through that same
// transformation. PackPage afterwards brings the grey levels to the depth that is wanted. The
// noise starts from a fixed number, so equal sheets get equal noise.
struct DrawnPage {
    int width = 0, height = 0;
    std::vector<BYTE> grey;  // a byte a pixel
    POINT corners[4];        // top left, top right, bottom left, bottom right
};

enum class Print { None, Text, Form, Photo };

struct Sheet {
    double width = 8.27, height = 11.69;  // inches
    double skew = 0;                      // degrees, clockwise
    Print print = Print::Text;
    bool tornCorner = false;
    double margin = 0.5;  // backing around the sheet's bounding box, in inches
    int noise = 0;        // how far pixels are off
    double paper = 0.95;
    double backing = 0.05;
};

// Expects a context whose unit is an inch and whose origin is the sheet's top left corner, as
// DrawSheet leaves it.
inline void DrawPrint(cairo_t* page, const Sheet& sheet) {
    cairo_set_source_rgb(page, 0.1, 0.1, 0.1);
    if (sheet.print == Print::Text) {
        for (double y = 0.8; y < sheet.height - 0.6; y += 0.2) {
            for (double x = 0.7; x < sheet.width - 0.7; x += 0.12) {
                // Leaves out about a fifth of the marks as gaps between words. At x = 0.7, y = 0.8
                // the sum is 7.3, whose rest 0.3 is above 0.2, so a mark is drawn.
                if (std::fmod(x * 7 + y * 3, 1.0) > 0.2)
                    cairo_rectangle(page, x, y, 0.08, 0.02 + std::fmod(x + y, 0.08));
            }
        }
        // The rectangles have gathered in one path, which is filled at once.
        cairo_fill(page);
    } else if (sheet.print == Print::Form) {
        cairo_set_line_width(page, 0.02);
        for (double y = 0.3; y < sheet.height - 0.2; y += 0.4) {
            cairo_rectangle(page, 0.3, y, sheet.width - 0.6, 0.3);
        }
        cairo_stroke(page);
    } else if (sheet.print == Print::Photo) {
        cairo_pattern_t* shades = cairo_pattern_create_linear(0, 0, sheet.width, sheet.height);
        cairo_pattern_add_color_stop_rgb(shades, 0, 0.8, 0.8, 0.8);
        cairo_pattern_add_color_stop_rgb(shades, 1, 0, 0, 0);
        cairo_set_source(page, shades);
        cairo_rectangle(page, 0.25, 0.25, sheet.width - 0.5, sheet.height - 0.5);
        cairo_fill(page);
        cairo_pattern_destroy(shades);
    }
}

inline DrawnPage DrawSheet(const Sheet& sheet, int dpi) {
    const double angle = sheet.skew * std::numbers::pi / 180, cosine = std::cos(angle),
                 sine = std::sin(angle);
    // The bounding box of the turned sheet and the backing around it. The sine counts without its
    // sign, as a skew either way needs the same room. A Letter sheet without skew is 8.27 + 2 *
    // 0.5 = 9.27 inches wide.
    const double wide = sheet.width * cosine + sheet.height * std::abs(sine) + 2 * sheet.margin;
    const double high = sheet.height * cosine + sheet.width * std::abs(sine) + 2 * sheet.margin;
    DrawnPage result{static_cast<int>(wide * dpi), static_cast<int>(high * dpi), {}, {}};

    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, result.width, result.height);
    cairo_t* page = cairo_create(surface);
    cairo_set_source_rgb(page, sheet.backing, sheet.backing, sheet.backing);
    cairo_paint(page);
    // Cairo applies the last of these to a point first: the sheet's middle goes to the origin, is
    // turned there, moves to the picture's middle and only then becomes pixels. In another order
    // the sheet would turn about a corner or move by pixels instead of inches.
    cairo_scale(page, dpi, dpi);
    cairo_translate(page, wide / 2, high / 2);
    cairo_rotate(page, angle);
    cairo_translate(page, -sheet.width / 2, -sheet.height / 2);
    for (int i = 0; i < 4; i++) {
        // i % 2 picks the right side and i / 2 the bottom, which gives the order that `corners`
        // promises.
        double x = i % 2 ? sheet.width : 0, y = i / 2 ? sheet.height : 0;
        cairo_user_to_device(page, &x, &y);
        result.corners[i] = {static_cast<LONG>(std::lround(x)), static_cast<LONG>(std::lround(y))};
    }
    // Cuts a triangle off the top left, 1.3 times as high as it is wide. Without a tear both its
    // points fall on the corner. corners[0] stays where the whole sheet would have it.
    const double torn = sheet.tornCorner ? sheet.width / 6 : 0;
    cairo_move_to(page, torn, 0);
    cairo_line_to(page, sheet.width, 0);
    cairo_line_to(page, sheet.width, sheet.height);
    cairo_line_to(page, 0, sheet.height);
    cairo_line_to(page, 0, torn * 1.3);
    cairo_set_source_rgb(page, sheet.paper, sheet.paper, sheet.paper);
    cairo_fill(page);
    DrawPrint(page, sheet);
    // Cairo may hold back drawing, so it has to be flushed before the pixels are read directly.
    cairo_surface_flush(surface);

    const BYTE* pixels = cairo_image_surface_get_data(surface);
    const int stride = cairo_image_surface_get_stride(surface);
    unsigned random = 1;
    for (int y = 0; y < result.height; y++) {
        for (int x = 0; x < result.width; x++) {
            // Everything is drawn in greys, so the first of a pixel's four bytes stands for its
            // colour.
            int value = pixels[y * stride + 4 * x];
            if (sheet.noise) {
                random = random * 1664525 + 1013904223;
                // With noise 5 the rest is 0 to 10, which makes -5 to 5. The upper half of the
                // number is used, as the low bits of such a generator repeat soon.
                value += static_cast<int>(random >> 16) % (2 * sheet.noise + 1) - sheet.noise;
            }
            result.grey.push_back(static_cast<BYTE>(std::min(255, std::max(0, value))));
        }
    }
    cairo_destroy(page);
    cairo_surface_destroy(surface);
    return result;
}

// The rows of a page at another depth, padded to 32 bits; 1 bit: 1 is dark.
inline std::vector<BYTE> PackPage(const DrawnPage& page, int bits) {
    const std::size_t rowBytes =
        (static_cast<std::size_t>(page.width) * static_cast<std::size_t>(bits) + 31) / 32 * 4;
    // Starts as zeros, which the depths of 1 and 4 bits rely on, since they only add bits.
    std::vector<BYTE> rows(rowBytes * static_cast<std::size_t>(page.height));
    for (int y = 0; y < page.height; y++) {
        BYTE* row = &rows[rowBytes * static_cast<std::size_t>(y)];
        for (int x = 0; x < page.width; x++) {
            const BYTE value = page.grey[static_cast<std::size_t>(y) * static_cast<std::size_t>(page.width) +
                                         static_cast<std::size_t>(x)];
            // The leftmost pixel goes into the highest bits. At 4 bits, level 200 becomes 12,
            // stored as 192 for an even x and as 12 for an odd one.
            if (bits == 1)
                row[x / 8] |= static_cast<BYTE>((value < 128) << (7 - x % 8));
            else if (bits == 4)
                row[x / 2] |= static_cast<BYTE>(x % 2 ? value / 16 : value / 16 * 16);
            else if (bits == 8)
                row[x] = value;
            else
                row[3 * x] = row[3 * x + 1] = row[3 * x + 2] = value;
        }
    }
    return rows;
}
