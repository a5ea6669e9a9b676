// Levels mapped to others, in place and on all cores.
#pragma once

#include <array>
#include <cstdint>

#include "imaging/pixel_rows.h"

using ToneTable = std::array<std::uint8_t, 256>;

void MapTones(const WritableRows& rows, const ToneTable& tones);  // every byte, the padding too
// Pixels of three bytes.
void MapTones(const WritableRows& rows, const ToneTable& first, const ToneTable& second,
              const ToneTable& third);
