// Black and white pages as leptonica's pictures, in which 1 is black.
#pragma once

#include <algorithm>
#include <memory>
#include <new>

#include "imaging/turn_upright.h"

#include <leptonica/allheaders.h>  // last: it defines TRUE and FALSE

struct DestroyPicture {
    // pixDestroy also sets the pointer it is given to null; here that is only the parameter.
    void operator()(PIX* picture) const { pixDestroy(&picture); }
};
using Picture = std::unique_ptr<PIX, DestroyPicture>;

inline Picture ToPicture(const PixelRows& page, int dotsPerInch) {
    Picture picture(pixCreate(page.width, page.lines, 1));
    if (!picture) throw std::bad_alloc();
    pixSetResolution(picture.get(), dotsPerInch, dotsPerInch);
    // Leptonica's rows are whole 32-bit words, so they can be longer than the bytes that hold
    // pixels.
    const std::size_t rowBytes = static_cast<std::size_t>(pixGetWpl(picture.get())) * sizeof(l_uint32);
    auto* row = reinterpret_cast<std::uint8_t*>(pixGetData(picture.get()));
    for (int y = 0; y < page.lines; ++y, row += rowBytes)
        std::copy_n(page.Row(y), (static_cast<std::size_t>(page.width) + 7) / 8, row);
    // Leptonica has the leftmost pixel as the highest bit of a 32-bit word, so little-endian
    // machines must turn the bytes of each word round. Pad bits are found by words too and so are
    // cleared after this.
    pixEndianByteSwap(picture.get());
    pixSetPadBits(picture.get(), 0);
    return picture;
}
