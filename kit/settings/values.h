// Rational numbers and the texts of measures: resolutions, positions and paper sizes are exact fractions of
// an inch.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "runtime/protocol.h"

// Reduced, with a denominator of at most a million. Finer fractions are rounded towards zero, and so is what
// doesn't fit 32 bits.
struct SDKRatC : Rational {
    constexpr SDKRatC() = default;
    constexpr SDKRatC(std::int64_t whole) { Set(whole, 1); }
    constexpr SDKRatC(std::int64_t numerator, std::int64_t denominator) { Set(numerator, denominator); }
    constexpr SDKRatC(Rational value) { Set(value.numerator, value.denominator); }

    // A denominator of 0 counts as 1. The sign stays where it is.
    constexpr void Set(std::int64_t top, std::int64_t bottom);

    constexpr std::int64_t Whole() const { return std::int64_t{numerator} / denominator; }
    // The nearest fraction whose two numbers aren't larger than that.
    constexpr SDKRatC Within(std::int64_t largest) const;
    constexpr double ToDouble() const { return double(numerator) / denominator; }

    // Inches from "8 1/2", "8.5in", "21cm", "210mm", "72pt" or "300pi" (dots). "named" becomes the unit that the text
    // names, if it does; "mm" names none. Throws -4501 for a fraction without its "/".
    static SDKRatC Parse(std::string_view text, int unit, SDKRatC dotsPerInch, int* named = nullptr);
};

// Units of a measure, the values of the setting "Units".
enum MeasureUnit : int { UnitDots, UnitInches, UnitCentimetres, UnitPoints };

bool BeginsWithUnit(std::string_view text);  // one that SDKRatC::Parse knows

// 17/2 in inches is `8 1/2"`. Dots have no text here: throws -4501.
std::string SDKFormatMeasure(SDKRatC inches, int unit);

std::string ToText(SDKRatC value);  // "3/2", "2"

// Take a number from the front of a text, behind blanks; nothing when there is none.
std::optional<std::int64_t> TakeNumber(std::string_view& text);
std::optional<SDKRatC> TakeRat(std::string_view& text);

constexpr SDKRatC operator+(SDKRatC a, SDKRatC b);
constexpr SDKRatC operator-(SDKRatC a, SDKRatC b);
constexpr SDKRatC operator*(SDKRatC a, SDKRatC b);
constexpr SDKRatC operator/(SDKRatC a, SDKRatC b);
constexpr bool operator==(SDKRatC a, SDKRatC b);
constexpr bool operator<(SDKRatC a, SDKRatC b);
constexpr bool operator<=(SDKRatC a, SDKRatC b) {
    return !(b < a);
}

// Two numbers in one word, as page sizes travel: the numerator low, the denominator high.
constexpr LONG PackRatio(SDKRatC value) {
    value = value.Within(0xFFFF);
    return MAKELONG(static_cast<DWORD>(value.numerator), static_cast<DWORD>(value.denominator));
}
constexpr SDKRatC UnpackRatio(LONG packed) {
    return {LOWORD(static_cast<DWORD>(packed)), HIWORD(static_cast<DWORD>(packed))};
}

// ---- how it works

constexpr void SDKRatC::Set(std::int64_t top, std::int64_t bottom) {
    if (bottom == 0) bottom = 1;
    std::int64_t a = top, b = bottom;
    while (b != 0) {
        const std::int64_t rest = a % b;
        a = b;
        b = rest;
    }
    top /= a < 0 ? -a : a;
    bottom /= a < 0 ? -a : a;

    while (bottom > 1000000 || bottom < -1000000 ||
           ((top > INT32_MAX || top < -INT32_MAX) && bottom / 10 != 0)) {
        top /= 10;
        bottom /= 10;
    }
    numerator = static_cast<LONG>(top > INT32_MAX ? INT32_MAX : top < INT32_MIN ? INT32_MIN : top);
    denominator = static_cast<LONG>(bottom);
}

constexpr SDKRatC SDKRatC::Within(std::int64_t largest) const {
    struct Fraction {
        std::int64_t top, bottom;
    };
    const bool isNegative = (numerator < 0) != (denominator < 0);
    const Fraction whole{numerator < 0 ? -std::int64_t{numerator} : numerator,
                         denominator < 0 ? -std::int64_t{denominator} : denominator};
    if (whole.top <= largest && whole.bottom <= largest) return *this;

    // Each step of the continued fraction comes closer. The last one is taken as far as it fits.
    Fraction rest = whole, before{0, 1}, last{1, 0};
    std::int64_t steps = 0;
    while (rest.bottom != 0) {
        steps = rest.top / rest.bottom;
        if (last.top) steps = std::min(steps, (largest - before.top) / last.top);
        if (last.bottom) steps = std::min(steps, (largest - before.bottom) / last.bottom);
        const Fraction next{before.top + steps * last.top, before.bottom + steps * last.bottom};
        if (steps < rest.top / rest.bottom) {
            const auto distance = [&](const Fraction& value) {
                const std::int64_t difference = whole.top * value.bottom - value.top * whole.bottom;
                return static_cast<double>(difference < 0 ? -difference : difference) / value.bottom;
            };
            if (next.bottom != 0 && (last.bottom == 0 || distance(next) < distance(last))) last = next;
            break;
        }
        before = std::exchange(last, next);
        rest = {rest.bottom, rest.top % rest.bottom};
    }
    return {isNegative ? -last.top : last.top, last.bottom};
}

constexpr SDKRatC operator+(SDKRatC a, SDKRatC b) {
    return {std::int64_t{a.numerator} * b.denominator + std::int64_t{b.numerator} * a.denominator,
            std::int64_t{a.denominator} * b.denominator};
}
constexpr SDKRatC operator-(SDKRatC a, SDKRatC b) {
    return {std::int64_t{a.numerator} * b.denominator - std::int64_t{b.numerator} * a.denominator,
            std::int64_t{a.denominator} * b.denominator};
}
constexpr SDKRatC operator*(SDKRatC a, SDKRatC b) {
    return {std::int64_t{a.numerator} * b.numerator, std::int64_t{a.denominator} * b.denominator};
}
constexpr SDKRatC operator/(SDKRatC a, SDKRatC b) {
    return {std::int64_t{a.numerator} * b.denominator, std::int64_t{a.denominator} * b.numerator};
}
constexpr bool operator==(SDKRatC a, SDKRatC b) {
    return std::int64_t{a.numerator} * b.denominator == std::int64_t{b.numerator} * a.denominator;
}
constexpr bool operator<(SDKRatC a, SDKRatC b) {
    const std::int64_t left = std::int64_t{a.numerator} * b.denominator;
    const std::int64_t right = std::int64_t{b.numerator} * a.denominator;
    return (a.denominator < 0) == (b.denominator < 0) ? left < right : right < left;
}

// ---- Millimetres

inline constexpr SDKRatC millimetresPerInch{254, 10};

// In whole parts of an inch: dots, or the units that a scanner measures in.
constexpr int Dots(SDKRatC millimetres, SDKRatC perInch) {
    return static_cast<int>((millimetres * perInch / millimetresPerInch).Whole());
}
