/*
 * Turns inches into text and text into inches, with the "Units" setting between the two.
 * FormatLength reads that setting, and ParseLength changes it when the text names a unit, so one
 * typed length changes how later ones are written.
 */
#include "drivers/ostrel/lengths.h"

#include <cmath>

#include "kit/module/text.h"

std::string FormatLength(SettingOwner& driver, SDKRatC inches, SDKRatC dotsPerInch,
                         const LengthFormat& format) {
    const double length = inches.ToDouble();
    switch (driver.GetTagLong(tag::Units)) {
        case UnitDots: {
            const double dots = length * dotsPerInch.ToDouble();
            // 1.5 inches at 301 dpi are 451.5 dots: 451 when cut off, 452 when rounded.
            return Localised(format.dots,
                             {static_cast<std::int64_t>(format.roundsDots ? std::round(dots) : dots)});
        }
        case UnitInches: return Localised(format.inches, {length});
        case UnitCentimetres: return Localised(format.centimetres, {length * 2.54});
        default: throw error::NothingThere;
    }
}

SDKRatC ParseLength(SettingOwner& driver, std::string_view text, SDKRatC dotsPerInch) {
    // This looks at the start alone, and Parse still gets the whole text. ".5" passes, "-1" and
    // "in 4" don't.
    const std::size_t begin = text.find_first_not_of(" \t.,");
    if (begin == text.npos || text[begin] < '0' || text[begin] > '9') throw error::NothingThere;
    SDKTagBaseC& units = driver.GetTag(tag::Units);
    int named = UnitPoints;  // which the setting doesn't have
    const SDKRatC inches = SDKRatC::Parse(text, static_cast<int>(units.GetLong()), dotsPerInch, &named);
    if (named != UnitPoints) units.SetLong(0, named);
    return inches;
}
