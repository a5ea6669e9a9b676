// What the scanner can't do: its lines become the page that was asked for.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "twain/scan_settings.h"

namespace twain {

// As the engine delivers it (engine_api.h), `scanLine` lines of `scanByte` bytes.
using Pixels = std::vector<std::uint8_t>;

// `realLine` lines of `realByte` bytes, from the top: 0 is black, red comes first, colours of a palette by their number.
// With `autoCrop` what lies on the glass is cut out, and these fields tell its size.
Pixels FinishPage(ScanSettings& page, Pixels scanned);

// The 256 colours of pages with a palette: red, green and blue.
std::array<std::uint8_t, 3> PaletteColour(int number);

}  // namespace twain
