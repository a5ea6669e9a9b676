/*
 * Turns brightness, contrast, shadow, highlight and gamma into a table with one output level for
 * each of the 256 input levels. ToneCurveValue does the work for a single level: it carries a tone
 * between 0 and 1 through the steps in a fixed order and skips a step whose setting is neutral.
 * MakeToneTable runs it over the whole range, ForInk mirrors a finished table, and two ready-made
 * tables stand beside the computed ones. The percent functions bring raw settings to the scale
 * that the curve expects.
 */
#include "drivers/ruvudaz/tone_curve.h"

#include <algorithm>
#include <cmath>

// The cast keeps the low eight bits of the negated setting, so -128 and 128 mean the same.
// Automatic counts as 128: 12800 / 255 is 50, which leaves the neutral 50 percent. A setting of -1
// gives 100 percent, -255 gives 0.
int ToneSettings::BrightnessPercent(int setting) {
    constexpr int automatic = -3;
    return 100 - (setting == automatic ? 128 : static_cast<std::uint8_t>(-setting)) * 100 / 255;
}

int ToneSettings::ContrastPercent(int setting) {
    // Stretches 1 to 100 over 1 to 255, then the cast of the negative takes that from 256. Setting
    // 1 becomes 255 and so 0 percent, 50 becomes 130 and so 50, 100 becomes 1 and so 100.
    return 100 - static_cast<std::uint8_t>(-((setting * 254 - 254) / 99 + 1)) * 100 / 255;
}

std::uint8_t ToneCurveValue(int level, const ToneSettings& settings) {
    // Both ends are fixed before any step, so black and white stay what they are even when
    // brightness shifts all between them.
    if (level <= 0) return 0;
    if (level >= 255) return 255;
    double tone = level / 255.0;

    // With braces minmax returns copies, which may be changed below, and limits given the wrong
    // way round are put in order.
    auto [shadow, highlight] = std::minmax({settings.shadow, settings.highlight});
    if (shadow != 0 || highlight != 255) {
        // Equal limits would divide by zero. They are moved one level apart: 100 and 100 become
        // 100 and 101, 255 and 255 become 254 and 255.
        if (shadow == highlight) shadow == 255 ? --shadow : ++highlight;
        // With limits of 55 and 205, level 130 becomes (130 - 55) / 150 = 0.5.
        tone = std::clamp((tone * 255 - shadow) / (highlight - shadow), 0.0, 1.0);
    }

    if (settings.contrast != 50) {  // the slope of the middle; the ends still reach black and white
        // Contrast 50 gives a slope of 1, 100 about 1.73 and 0 about 0.58. The outer quarters get
        // 2 - slope, so that the three pieces meet at 0.25 and 0.75 without a jump.
        const double slope = std::tan((1 - (100 - settings.contrast) * 0.005) * 1.0471975513333334);
        if (tone < 0.25)
            tone *= 2 - slope;
        else if (tone > 0.75)
            tone = (2 - slope) * tone + slope - 1;
        else
            tone = (1 - slope) * 0.5 + slope * tone;
        tone = std::clamp(tone, 0.0, 1.0);
    }

    // The range that is left after the shift. Brightness 100 shifts by 0.375, so tones run from
    // 0.375 to 1, and gamma has to bend them inside that range to leave its ends in place.
    double darkest = 0, lightest = 1;
    if (settings.brightness != 50) {
        const double shift = 0.375 * (settings.brightness - 50) * 0.02;
        tone = std::clamp(tone + shift, 0.0, 1.0);
        (shift > 0 ? darkest : lightest) += shift;
    }

    if (settings.gamma != 10) {
        // A gamma of 20 gives the power 0.5 and lifts 0.25 to 0.5 when the range is whole. Zero
        // and negative values count as no gamma, which also avoids the division by zero.
        const double power = settings.gamma > 0 ? 10.0 / std::min(settings.gamma, 99) : 1;
        const double range = lightest - darkest;
        // The inner max keeps rounding from handing pow a negative base, which has no result for a
        // fractional power.
        tone =
            std::clamp(std::pow(std::max((tone - darkest) / range, 0.0), power) * range + darkest, 0.0, 1.0);
    }
    return static_cast<std::uint8_t>(std::min(tone * 255 + 0.5, 255.0));
}

ToneTable MakeToneTable(const ToneSettings& settings) {
    ToneTable table;
    for (int level = 0; level < 256; ++level) table[level] = ToneCurveValue(level, settings);
    return table;
}

// Both the input and the output are turned round: if light[200] is 220, ink[55] is 35.
ToneTable ForInk(const ToneTable& light) {
    ToneTable ink;
    for (std::size_t level = 0; level < ink.size(); ++level)
        ink[level] = static_cast<std::uint8_t>(255 - light[255 - level]);
    return ink;
}

// The header's extern declaration has to be seen first. Without it constexpr would keep the table
// private to this source, and other users would not link.
constexpr ToneTable softTone{
    0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   8,   14,  22,  26,  29,  34,  37,  41,  45,  48,
    50,  52,  53,  56,  58,  60,  62,  63,  65,  67,  69,  71,  72,  74,  75,  77,  78,  79,  81,  82,
    83,  84,  85,  86,  87,  88,  89,  90,  91,  92,  93,  94,  95,  95,  96,  97,  98,  99,  99,  100,
    101, 102, 103, 103, 104, 105, 106, 106, 107, 108, 108, 109, 109, 110, 110, 111, 112, 112, 113, 113,
    114, 115, 115, 116, 117, 117, 118, 119, 119, 120, 121, 122, 122, 123, 123, 124, 124, 125, 125, 126,
    126, 127, 127, 127, 128, 128, 129, 129, 130, 130, 131, 131, 132, 132, 133, 133, 134, 134, 135, 136,
    136, 137, 137, 138, 138, 139, 139, 139, 140, 140, 141, 141, 142, 142, 143, 143, 144, 144, 144, 145,
    145, 146, 146, 147, 147, 148, 148, 149, 149, 150, 151, 151, 152, 152, 153, 153, 154, 154, 155, 155,
    156, 157, 157, 158, 158, 159, 159, 160, 160, 161, 161, 162, 163, 163, 164, 165, 165, 166, 166, 167,
    167, 168, 169, 169, 170, 171, 171, 172, 173, 173, 174, 175, 176, 176, 177, 178, 179, 180, 181, 182,
    183, 184, 185, 186, 187, 188, 189, 190, 191, 192, 193, 194, 195, 197, 198, 199, 200, 201, 202, 203,
    205, 206, 207, 208, 209, 210, 211, 212, 213, 215, 216, 217, 218, 219, 220, 222, 223, 224, 226, 227,
    228, 230, 231, 233, 235, 236, 238, 240, 242, 243, 244, 246, 247, 248, 250, 253};

constexpr ToneTable sharpTone{
    0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   1,   1,   3,   3,   5,   6,   8,   10,  12,  14,
    15,  16,  17,  19,  21,  23,  25,  26,  27,  29,  31,  32,  34,  36,  37,  39,  40,  42,  44,  45,
    47,  48,  49,  50,  51,  53,  54,  55,  57,  58,  59,  61,  62,  64,  66,  67,  69,  70,  72,  73,
    74,  75,  76,  78,  79,  80,  81,  83,  84,  86,  87,  88,  89,  90,  91,  92,  93,  94,  95,  96,
    97,  98,  99,  100, 101, 102, 104, 105, 106, 107, 108, 109, 110, 111, 112, 113, 114, 115, 116, 117,
    118, 119, 120, 121, 122, 123, 124, 124, 125, 126, 127, 128, 129, 130, 130, 131, 132, 133, 134, 135,
    136, 137, 138, 139, 140, 141, 142, 143, 144, 145, 146, 147, 148, 149, 150, 151, 152, 153, 155, 156,
    157, 158, 159, 161, 162, 163, 164, 166, 167, 168, 169, 170, 171, 173, 174, 175, 176, 177, 178, 180,
    181, 182, 183, 184, 186, 187, 188, 189, 190, 191, 193, 195, 196, 198, 199, 200, 201, 202, 203, 205,
    206, 207, 208, 209, 210, 211, 212, 213, 214, 215, 216, 217, 218, 218, 219, 220, 221, 221, 222, 223,
    223, 224, 225, 225, 226, 226, 227, 227, 228, 228, 229, 229, 230, 230, 230, 231, 231, 232, 232, 232,
    233, 233, 233, 234, 234, 235, 235, 235, 236, 236, 236, 237, 237, 237, 238, 238, 238, 239, 240, 240,
    241, 241, 242, 242, 242, 243, 244, 244, 245, 246, 246, 247, 247, 248, 249, 250};
