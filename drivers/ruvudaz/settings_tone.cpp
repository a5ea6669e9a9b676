/*
 * Turns the tone settings into a table of 256 levels, either computed from brightness, contrast,
 * shadow, highlight and gamma or thinned out from loaded gamma data. Gamma is kept in tenths, and
 * a pair of functions translates between that number and the text a user sees. Another function
 * puts the settings back to their defaults and then refreshes the controls. All state lives in the
 * driver's settings, so a table reflects their values at the moment of the call.
 */
#include "drivers/ruvudaz/settings_tone.h"

#include <algorithm>
#include <cctype>

#include "kit/driver/driver.h"
#include "kit/settings/rules.h"

ToneTable CustomTone(SettingOwner& driver) {
    const auto number = [&](const char* setting) { return static_cast<int>(driver.GetTagLong(setting)); };
    return MakeToneTable({.brightness = ToneSettings::BrightnessPercent(number("Brightness")),
                          .contrast = ToneSettings::ContrastPercent(number("ContrastManual")),
                          .shadow = number("Shadow"),
                          .highlight = number("Highlight"),
                          .gamma = number("CustomGamma")});
}

ToneTable LoadedTone(SettingOwner& driver) {
    ToneTable table;
    SDKTagBaseC& data = driver.GetTagByName("GammaData");
    // The smaller of the stated length and the real count wins, so a stated length that is too
    // large is cut to the data at hand.
    const int length = std::min(static_cast<int>(driver.GetTagLong("GammaDataLength")), data.GetCount());
    // 1024 entries give a step of 4, so entries 0, 4, 8 and on to 1020 are taken.
    const int step = std::max(length / 256, 1);  // of finer tables
    for (int level = 0; level < 256; ++level)
        table[level] = static_cast<std::uint8_t>(data.GetLong(level * step));
    // A table of nothing but zeros counts as not loaded.
    if (table == ToneTable{}) throw error::GammaMissing;
    return table;
}

namespace rules {

bool IsToneAdjustable(SDKTagBaseC& tag) {
    return !InDialog(tag) || Is<"Gamma", 3>(tag);
}

std::string FetchGammaText(SDKTagBaseC& tag) {
    const TagLong gamma = tag.Other("CustomGamma").GetLong();
    return std::to_string(gamma / 10) + '.' + std::to_string(gamma % 10);
}

// Digits behind the first one after the point don't count. A text without a number changes nothing.
void StoreGammaText(SDKTagBaseC& tag, const std::string& text) {
    constexpr std::size_t longest = 35;
    constexpr int mostTenths = 100;
    const std::size_t begin = text.find_first_of("0123456789");
    // Texts over 35 characters are ignored whole, not cut.
    if (begin == std::string::npos || text.size() > longest) return;

    const auto isDigit = [&](std::size_t place) {
        return place < text.size() && std::isdigit(static_cast<unsigned char>(text[place]));
    };
    const auto isPoint = [&](std::size_t place) {
        return place < text.size() && (text[place] == '.' || text[place] == ',');
    };
    std::size_t place = begin;
    int tenths = 0;
    // A point right before the first digit means there is no whole part: ".5" skips this block and
    // ends as 5 tenths.
    if (begin == 0 || !isPoint(begin - 1)) {
        // Capping at every digit keeps a long row from overflowing: "999" goes 90, 100, 100.
        for (; isDigit(place); ++place) tenths = std::min(tenths * 10 + (text[place] - '0') * 10, mostTenths);
        if (isPoint(place)) ++place;
    }
    // Only one digit is read here: "2,25" makes 20, then 22. The cap holds again, so "10.5" stays
    // at 100.
    if (isDigit(place)) tenths = std::min(tenths + text[place] - '0', mostTenths);
    tag.Other("CustomGamma").ForEachElementSetLong(tenths);
}

}  // namespace rules

LRESULT CustomGammaDefault(SDKDriverBaseC* driver, LPARAM) {
    const bool isBitonal = driver->IsImageType(BitonalImage);
    for (const char* name : {isBitonal ? "BrightnessManual" : "Brightness", "Contrast", "CustomGamma"})
        driver->GetTagByName(name).ResetAllCells();
    for (const auto& [name, level] : {std::pair("Shadow", 10), {"Highlight", 230}}) {
        // Bitonal images leave shadow and highlight as they are.
        if (isBitonal) break;
        driver->GetTagByName(name).ResetAllCells();  // of other channels, too
        // Must follow the reset, which would otherwise wipe the level just set in the first cell.
        driver->GetTagByName(name).SetLong(0, level);
    }
    for (const char* name : {"ChannelEnable", "Channel"})  // which only some drivers have
        if (SDKTagBaseC* tag = driver->FindTagByName(name)) tag->ResetAllCells();
    driver->UpdateControls(true);
    return 0;
}
