// Tone curves: which output level each input level gets.
#pragma once

#include <array>
#include <cstdint>

using ToneTable = std::array<std::uint8_t, 256>;

// Percents of 50, the whole range of levels and a gamma of 10 (tenths) leave everything as it is.
struct ToneSettings {
    int brightness = 50;  // percent
    int contrast = 50;    // percent
    int shadow = 0;       // what is darker becomes black
    int highlight = 255;  // what is lighter becomes white
    int gamma = 10;       // tenths, up to 99

    // As the settings hold them: -3 is automatic brightness, contrast runs from 1 to 100.
    static int BrightnessPercent(int setting);
    static int ContrastPercent(int setting);
};

std::uint8_t ToneCurveValue(int level, const ToneSettings& settings);
ToneTable MakeToneTable(const ToneSettings& settings);
ToneTable ForInk(const ToneTable& light);  // the same tone where levels tell darkness

extern const ToneTable softTone;
extern const ToneTable sharpTone;
