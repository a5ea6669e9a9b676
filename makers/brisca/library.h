// What the libraries' own files share.
#pragma once

#include <algorithm>
#include <cstring>
#include <new>

#include "imaging/bitonal/bitonal.h"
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

// Black is what has more ink than the dots around it.
inline void BinariseText(const BriscaImage& image, BYTE* output, int reach, int brightness) {
    ByNeighbourhood(Blurred(GreyRows(image)), {output, BriscaBitRowBytes(image.width)},
                    bitonal::AroundText(reach, std::clamp(brightness, 1, 255) - 128));
}
