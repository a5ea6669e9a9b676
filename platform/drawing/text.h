// Text as pango lays it out, for painters that need to know where each letter stands.
#pragma once

#include <string_view>

#include "platform/drawing/objects.h"

using TextLayout = std::unique_ptr<PangoLayout, decltype(&g_object_unref)>;

std::shared_ptr<Font> FontOf(HFONT handle);  // the usual one when there is no such font

// With what isn't UTF-8 replaced by question marks.
std::string ValidText(std::string_view text);

// `underlined`: byte positions of the letters with a line under them.
TextLayout LayOut(const Font& font, std::string_view text, std::span<const int> underlined = {});

// In the device's font, text colour and clip; `at` is the upper left corner of the first line.
void ShowText(DeviceContext& device, PangoLayout* layout, POINT at);
