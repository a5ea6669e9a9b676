// How the maker's library is to make black and white, as the driver's settings say.
#pragma once

#include <array>

#include "kit/scan/page_image.h"
#include "makers/marlpit/marlpit.h"
#include "platform/system/optional_library.h"

struct BinarizationParams {
    MarlpitBinarization::Method method = MarlpitBinarization::FixedThreshold;
    DWORD threshold = 0;
    MarlpitDynamic dynamic{};
    std::array<BYTE, 2 + 256> pattern{};

    // For the library. Points to these parameters.
    MarlpitBinarization Record() const { return {method, threshold, pattern.data(), &dynamic}; }
};

// A page as the library knows it.
MarlpitImage Describe(const PageImage& page, MarlpitImage::Kind kind);

// Throws error::General when the library fails.
PageImage Binarise(const OptionalLibrary& marlpit, const PageImage& grey, const BinarizationParams& how);
