#pragma once

#include <string_view>

#include "installer/setup/wizard/page_file.h"
#include "platform/drawing/gdi.h"

namespace installer {

// "clWhite", "$00BBGGRR" or a number.
COLORREF ParseColor(const PageObject& object, std::string_view property, COLORREF otherwise);

}  // namespace installer
