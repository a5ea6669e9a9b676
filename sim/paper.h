// What lies in a simulated feeder: drawn test pages and image files.
//
//     letter*3, cheque, barcode:4711, C:\Images\invoice.png
//
// A drawn page has the right size at every resolution. Designs: letter, form, cheque, photo, skewed, askew (a cheque), border,
// blank, written (by hand: in pencil, and in red and blue ink on the back), poster (A3), newsprint, swatches, barcode:TEXT
// (Code 39), numbered:TEXT (barcodes on both sides, F and B before the text) and patch:KIND (1, 2, 3, 4, 6 or T). A cheque may
// have a magnetic line of its own: cheque:<004712< :12345678: 0815997<
#pragma once

#include <cairo.h>

#include <functional>
#include <string>
#include <vector>

namespace sim {

inline constexpr int unitsPerInch = 1200;  // in which scanners measure paper

// Paints a side with its upper left corner at 0, in points (1/72 inch). Paper is white already.
using Painter = std::function<void(cairo_t*)>;

struct Sheet {
    std::string name;  // as the stack names it
    int width = 0;     // 1/1200 inch
    int length = 0;
    double skew = 0;  // degrees by which it goes through askew, to the right as seen from the front
    Painter front;
    Painter back;
    std::string chequeLine;  // what a magnetic reader finds
};

// Throws std::invalid_argument with the name of a sheet that doesn't exist.
std::vector<Sheet> ReadStack(const std::string& text);

}  // namespace sim
