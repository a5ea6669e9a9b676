// Where the document lies on a raw picture.
#pragma once

#include <optional>

#include "imaging/sheet/sheet.h"
#include "makers/ostrel/drumlin.h"

constexpr int BitsOf(HipFormat format) {  // of a dot
    switch (format) {
        case HipColour: return 24;
        case HipColour48: return 48;
        case HipColour56: return 56;
        case HipGrey: return 8;
        default: return 1;
    }
}

inline PixelRows RowsOf(const HipPicture& picture) {
    return {picture.data, picture.rowBytes, picture.width, picture.lines, BitsOf(picture.format)};
}
// Of grey or colour: 0 is white, 255 black.
void RowToInk(const PixelRows& rows, int y, std::uint8_t* ink);

// How light the backing is, on average; without data it is white.
std::uint8_t LightOf(const HipPicture& backing);

// `backing` may have no data: then the picture's border shows it.
std::optional<PaperPlace> FindDocument(const PixelRows& ink, int dotsPerInch, const HipPicture& backing);
