// The filters, in the order in which a page meets them. Each changes the page or puts a new one in its place,
// and throws an ImageFilterError when it can't.
#pragma once

#include "imaging/mink/paper.h"
#include "imaging/tones.h"

void Deskew(Page& page, ZELK_IMG_PRM& parameters, PaperSearch& search);  // leaves it for cropping
void Crop(Page& page, ZELK_IMG_PRM& parameters, PaperSearch& search);
void RemoveBorder(Page& page, const ZELK_IMG_PRM& parameters);
void WhitenPaper(Page& page);
void AdjustTones(Page& page, const ZELK_IMG_PRM& parameters);
void Binarise(Page& page, const ZELK_IMG_PRM& parameters);
void BinariseWithSubAreas(Page& page, const ZELK_IMG_PRM& parameters);
void PaintFrame(Page& page, int width);
void Invert(Page& page);
void Mirror(Page& page);

// --- Steps that several filters share ---

struct Pivot {
    double x, y;  // whole or half pixels
};
// The page turned in the same size. `outside` is what comes in there.
Page Rotate(const Page& page, double angle, Pivot pivot, bool smooth, Shade outside = Shade::Black);

// The rectangle as a page of its own, black where it lies outside.
Page Cut(const Page& page, std::int64_t left, std::int64_t top, int width, int height);

// Each byte of the rows (each nibble of 4-bit rows) through its table.
void ApplyTable(Page& page, const ToneTable& table);

Page MakeGrey(const Page& page);  // of a page in colour
Page ApplyHalftone(const Page& page, int kind);
Page ApplyDynamicThreshold(const Page& page, int level);
