#include "drivers/ostrel/lengths.h"

#include <cmath>

#include "kit/module/text.h"

namespace {

constexpr struct {
    std::string_view text;
    MeasureUnit unit;
} suffixes[] = {{"\"", UnitInches}, {"in", UnitInches}, {"cm", UnitCentimetres}, {"pi", UnitDots}};

constexpr SDKRatC centimetresPerInch{254, 100};

void SkipBlanks(std::string_view& text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
}

bool TakeMark(std::string_view& text, char mark) {
    const bool isThere = text.starts_with(mark);
    if (isThere) text.remove_prefix(1);
    return isThere;
}

// At most as many digits as a whole number can hold; the others are skipped.
struct Digits {
    std::int64_t value = 0;
    std::int64_t scale = 1;
    bool areThere = false;
};
Digits TakeDigits(std::string_view& text) {
    constexpr std::int64_t mostScale = 1'000'000;
    Digits digits;
    for (; !text.empty() && text[0] >= '0' && text[0] <= '9'; text.remove_prefix(1)) {
        digits.areThere = true;
        if (digits.scale == mostScale) continue;
        digits.value = digits.value * 10 + (text[0] - '0');
        digits.scale *= 10;
    }
    return digits;
}

SDKRatC TakeFraction(std::int64_t top, std::string_view& text) {
    const Digits bottom = TakeDigits(text);
    if (!bottom.areThere || bottom.value == 0) throw error::NothingThere;
    return {top, bottom.value};
}

SDKRatC TakeLength(std::string_view& text) {
    SkipBlanks(text);
    const Digits whole = TakeDigits(text);
    if (TakeMark(text, '.')) {
        const Digits fraction = TakeDigits(text);
        if (!whole.areThere && !fraction.areThere) throw error::NothingThere;
        return SDKRatC(whole.value) + SDKRatC(fraction.value, fraction.scale);
    }
    if (!whole.areThere) throw error::NothingThere;
    if (TakeMark(text, '/')) return TakeFraction(whole.value, text);
    SkipBlanks(text);
    const Digits top = TakeDigits(text);
    if (!top.areThere) return whole.value;
    if (!TakeMark(text, '/')) throw error::NothingThere;
    return SDKRatC(whole.value) + TakeFraction(top.value, text);
}

}  // namespace

std::string FormatLength(SettingOwner& driver, SDKRatC inches, SDKRatC dotsPerInch,
                         const LengthFormat& format) {
    const double length = inches.ToDouble();
    switch (driver.GetTagLong(tag::Units)) {
        case UnitDots: {
            const double dots = length * dotsPerInch.ToDouble();
            return Localised(format.dots,
                             {static_cast<std::int64_t>(format.roundsDots ? std::round(dots) : dots)});
        }
        case UnitInches: return Localised(format.inches, {length});
        case UnitCentimetres: return Localised(format.centimetres, {length * 2.54});
        default: throw error::NothingThere;
    }
}

SDKRatC ParseLength(SettingOwner& driver, std::string_view text, SDKRatC dotsPerInch) {
    const SDKRatC length = TakeLength(text);
    SkipBlanks(text);
    SDKTagBaseC& units = driver.GetTag(tag::Units);
    for (const auto& [suffix, unit] : suffixes)
        if (text.starts_with(suffix)) units.SetLong(0, unit);
    switch (units.GetLong()) {
        case UnitDots: return length / dotsPerInch;
        case UnitCentimetres: return length / centimetresPerInch;
        default: return length;
    }
}
