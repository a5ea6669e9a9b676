// Pages as pictures that any viewer opens, for whoever wants to see what a driver made of them.
#pragma once

#include <string>

#include "kit/scan/page_image.h"

namespace brisca {

bool SaveBitmap(const std::string& path, const PageImage& page, int dotsPerInch);

}  // namespace brisca
