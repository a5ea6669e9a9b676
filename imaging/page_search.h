// Where a page lies on its backing, for who cuts it out.
//
//     if (const auto found = FindPage(detect, image, isDark)) TurnUpright(image, found->Area(), ...);
#pragma once

#include <optional>

#include "imaging/leveret.h"
#include "imaging/turn_upright.h"

struct FoundPage {
    double angle;         // degrees, clockwise
    PageCorners corners;  // pixels of the page

    TurnedArea Area() const;
    // The upright rectangle that holds it, as far as the image goes.
    RECT Bounds(const PixelRows& image) const;
};

// Grey and colour images. `isDark`: the page's bytes are the lower ones. `detect` comes from "leveret.dll"; 0 takes the
// accuracy of its settings.
std::optional<FoundPage> FindPage(decltype(CalcDetectSkew)* detect, const PixelRows& image, bool isDark,
                                  DWORD accuracy = 0);

// Paper seldom ends between two dots: those that are half backing would frame the page with a thin line. For grey and
// colour images.
TurnedArea WithoutHalfDots(TurnedArea area, const PixelRows& image);
