// Pages of grey or colour to JPEG.
#pragma once

#include <span>
#include <vector>

#include "imaging/turn_upright.h"
#include "platform/types.h"

// Of 8 or 24 bits a dot. `tables`: 64 divisors for brightness and 64 for colour, row after row; without them the usual ones
// for that quality, up to 100. Empty when the page is too large for JPEG.
std::vector<BYTE> EncodeJpeg(const PixelRows& page, int dotsPerInch, std::span<const BYTE> tables,
                             int quality = 75);

// Programs that count the blocks between restarts in 16 bits, as JPEG does, show larger pages whole only with this interval, and
// others only without restarts (0).
unsigned RestartInterval(LONG width, LONG lines, int samples);
