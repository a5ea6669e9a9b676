// A sheet of paper as a scan shows it: where it lies, edge by edge.
//
//     ScannedSheet sheet(image, dotsPerInch, {.countsInk = true});
//     if (const auto& paper = sheet.Paper()) TurnUpright(image, *paper, ...);
//
// Whoever cuts or straightens a page, or looks at its paper alone, asks one; it looks once. Dust, light beside the paper and the
// sensor's noise are no paper, and a dark heading with light writing is some, be it as dark as what lies behind the sheet.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "imaging/print_angle.h"
#include "imaging/turn_upright.h"
#include "platform/types.h"

// How much is torn off or folded, in dots along both edges.
struct TornCorner {
    int across = 0, down = 0;
};

struct PaperPlace : TurnedArea {
    std::array<TornCorner, 4> corners{};  // upper left, upper right, lower left, lower right

    // The same paper on a piece of the image that was cut out and made upright, and then smaller or larger.
    PaperPlace On(const TurnedArea& piece, double scale = 1) const;
};

// In millimetres; 0: nobody knows.
struct PaperSize {
    double width = 0, lines = 0;
};

// What is known of the scan.
struct SheetView {
    bool countsInk = false;  // 0 is white
    PaperSize chosen{};      // for edges that nobody can see
    int accuracy = 50;       // places an inch that are looked at
    // A dark sheet whose edges nobody sees is the whole image then, as crooked as its light writing.
    bool takesDarkImages = false;

    // What lies behind the paper shows along the image's border, and it is dark: as light as this at most.
    int lightestBacking = 255;
    // Or it is known, by its level in each column. What is darker counts as much as what is lighter.
    std::span<const std::uint8_t> backing{};
    // Known, and white as paper, which shows there only by its tint and by what is printed on it. All of that belongs to the
    // page, but print alone doesn't tell where it ends. By so much it may look otherwise; 0: it isn't white.
    int whiteNoise = 0;
};

class ScannedSheet {
  public:
    ScannedSheet(const PixelRows& image, int dotsPerInch, const SheetView& view = {})
        : image_(image), dotsPerInch_(dotsPerInch), view_(view) {}

    // Nothing when no paper stands out, or when it fills the image.
    const std::optional<PaperPlace>& Paper();
    // How crooked it lies, in degrees: by its edges, or where none is seen by its print.
    double Angle(PrintEdges print = PrintEdges::Lines);

  private:
    const PixelRows image_;
    const int dotsPerInch_;
    const SheetView view_;
    std::optional<PaperPlace> paper_;
    bool isSought_ = false;
};

// Paper seldom ends between two dots: those that are half backing would frame the page with a thin line.
TurnedArea WithoutHalfDots(TurnedArea area, const PixelRows& image);

// The upright rectangle that holds an area, as far as the image goes.
RECT BoundsOf(const TurnedArea& area, const PixelRows& image);

// What a row of an image shows of the paper; nothing is an empty part at its end.
struct RowPart {
    int from, end;
};
RowPart PartOfRow(const PaperPlace& paper, int width, int y);
