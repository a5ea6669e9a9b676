#pragma once

#include "installer/setup/wizard/page_file.h"
#include "platform/types.h"

namespace installer {

// The bitmap that a TImage holds in its page file.
void DrawPagePicture(HDC dc, const RECT& area, const PageObject& image);

}  // namespace installer
