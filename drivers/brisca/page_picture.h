// Pages as pictures that any viewer opens, for whoever wants to see what a driver made of them.
#pragma once

#include <string>
#include <vector>

#include "kit/scan/page_image.h"

namespace brisca {

std::vector<std::uint8_t> MakeBitmap(const PageImage& page, int dotsPerInch, bool withFileHeader);
bool SaveBitmap(const std::string& path, const PageImage& page, int dotsPerInch);

}  // namespace brisca
