// Lengths as users type and read them, in the unit that "Units" says: dots, inches or centimetres.
#pragma once

#include "kit/settings/setting_owner.h"

// How a length is written in each unit: "%.2f in". Dots are whole numbers, cut off or rounded.
struct LengthFormat {
    const char* dots;
    const char* inches;
    const char* centimetres;
    bool roundsDots = false;
};
inline constexpr LengthFormat usualLength{"%ld pix", "%.2f in", "%g cm"};

// Throws -4501 for other units.
std::string FormatLength(SettingOwner& driver, SDKRatC inches, SDKRatC dotsPerInch,
                         const LengthFormat& format = usualLength);

// Inches from a text that SDKRatC::Parse reads. The unit that it names counts from now on: "21 cm". Throws -4501 for a
// text without a number.
SDKRatC ParseLength(SettingOwner& driver, std::string_view text, SDKRatC dotsPerInch);
