// Print on pages, read by Tesseract. What letters look like stands in a file beside the library.
#pragma once

#include <functional>
#include <vector>

#include "makers/brisca/brisca_image.h"

namespace tesseract {
class TessBaseAPI;
}

// A part of a page as a picture that counts light; `reduced` dots in a row and column become one.
struct LightPicture {
    LightPicture(const BriscaImage& image, const RECT& part, int reduced = 1);
    PixelRows Rows() const { return {levels.data(), static_cast<std::size_t>(width), width, lines, 8}; }

    int width, lines;
    std::vector<BYTE> levels;
};

// It takes a while to learn letters, so one reader stays and serves everybody in turn. False: it has no letters.
bool ReadPrint(const PixelRows& picture, int dotsPerInch,
               const std::function<void(tesseract::TessBaseAPI&)>& work);
