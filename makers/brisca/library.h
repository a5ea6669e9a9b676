// What the libraries' own files share.
#pragma once

#include <algorithm>
#include <cstring>
#include <new>

#include "makers/bitonal/bitonal.h"
#include "makers/brisca/brisca_image.h"

// Runs `work` and answers what went wrong.
template <typename Work>
BriscaError Tried(Work work) {
    try {
        return work() ? BriscaFine : BriscaWrongParameter;
    } catch (const std::bad_alloc&) {
        return BriscaNoMemory;
    }
}

inline bool IsGrey(const BriscaImage* image) {
    return image && image->IsSound() && image->bitsPerSample == 8 && image->samplesPerPixel == 1;
}
inline bitonal::GreyPage GreyRows(const BriscaImage& image) {
    return {image.bits, static_cast<int>(image.width), static_cast<int>(image.lines), image.rowBytes};
}

// Fine patterns, as cheques have them for a ground, become an even tone. Print is wide enough to stand out as before.
inline bitonal::FilteredPage Blurred(const bitonal::GreyPage& page) {
    bitonal::FilteredPage blurred = Apply(bitonal::Filter::Average3x3, page);
    if (page.lines < 3 || page.width < 3) return blurred;
    const auto width = static_cast<std::size_t>(page.width);  // the rim has stayed as it was
    for (int y = 0; y < page.lines; ++y) {
        std::uint8_t* row = blurred.Row(y);
        if (y == 0 || y == page.lines - 1) std::copy_n(blurred.Row(y == 0 ? 1 : y - 1), width, row);
        row[0] = row[1];
        row[width - 1] = row[width - 2];
    }
    return blurred;
}

// Black is what has more ink than the dots around it.
inline void BinariseText(const BriscaImage& image, BYTE* output, int reach, int brightness) {
    ByNeighbourhood(Blurred(GreyRows(image)), {output, BriscaBitRowBytes(image.width)},
                    bitonal::AroundText(reach, std::clamp(brightness, 1, 255) - 128));
}
