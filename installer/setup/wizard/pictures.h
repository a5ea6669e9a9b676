// Pictures that come with a product, as icons: on pages, on buttons and in HTML.
#pragma once

#include <string_view>

#include "installer/setup/wizard/page_file.h"
#include "platform/drawing/gdi_object.h"

namespace installer {

GdiObject ReadPicture(std::string_view file);    // any usual format; nothing for damaged ones
GdiObject PictureOf(const PageObject& control);  // that of an image or a button
void DrawPagePicture(HDC dc, const RECT& area, const PageObject& image, HICON picture);

}  // namespace installer
