// The quantisers that stand for each quality of JPEG pages ("JpegQuantization"): the larger, the smaller and the coarser a page.
#pragma once

#include <array>
#include <cstdint>

class SettingOwner;

using JpegQuantisers = std::array<std::uint8_t, 64>;  // row after row

struct JpegTables {
    JpegQuantisers light{}, colour{};
};

// Values of "JpegQuantization".
enum JpegQuality { DraftJpeg = -2, GoodJpeg, BetterJpeg, BestJpeg, CustomJpeg, SuperiorJpeg };

// For a custom one, and for what isn't a quality, those of "Superior": nothing is lost.
const JpegTables& TablesOfQuality(int quality);
JpegTables ReadCustomTables(SettingOwner& driver);  // "JpegCustom"
