/*
 * Keeps the scan settings in an ini file and works out from them the tables and limits for
 * brightness, contrast and gamma. Tables of names and member pointers drive both reading and
 * saving, so a setting has the same name both ways. Settings for all pages share one section, and
 * each page has another named by its number. After reading, values out of range are put back to
 * their defaults, and the tone functions at the end count on such ranges.
 */
#include "twain/scan_settings.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/system/ini.h"
#include "twain/twain.h"

namespace twain {

namespace {

constexpr char allPages[] = "Corvane Scanner", lineArtBrightness[] = "LineArt Brightness";

// The name in the file and the member that holds it. Members must be int to fit.
struct Key {
    const char* name;
    int ScanSettings::*field;
};
// These names stand in the files of users: under a changed one, the stored value is no longer
// found.
const Key commonKeys[] = {
    {"Scan Page", &ScanSettings::totalPages}, {"Unit", &ScanSettings::unit},
    {"AutoSize", &ScanSettings::autoSize},    {"Detail", &ScanSettings::detail},
    {"ShowHint", &ScanSettings::showHint},    {"AutoLevel", &ScanSettings::autoLevel},
    {"Lock Scale", &ScanSettings::lockScale}, {"SavingTime", &ScanSettings::savingTime},
    {"Huewright", &ScanSettings::colorMatch}, {"EnabledSaving", &ScanSettings::enabledSaving},
};
// A row here is enough for a setting to be read, saved and exchanged between applications, because
// all three go through ForEachOfPage.
const Key pageKeys[] = {
    {"Scan Method", &ScanSettings::source},
    {"Scan Speed", &ScanSettings::speed},
    {"Image Type", &ScanSettings::type},
    {"Halftone", &ScanSettings::halftone},
    {"Diffusion", &ScanSettings::diffusion},
    {"Color filter", &ScanSettings::filter},
    {"Sharpen Mode", &ScanSettings::sharpen},
    {"Descreen Mode", &ScanSettings::descreen},
    {"AutoCrop", &ScanSettings::autoCrop},
    {"Mirror", &ScanSettings::mirror},
    {"Invert Image", &ScanSettings::invert},
    {"XRes", &ScanSettings::xResolution},
    {"YRes", &ScanSettings::yResolution},
    {"XYResDiff", &ScanSettings::resolutionsDiffer},
    {"X ScaleFactor", &ScanSettings::xScale},
    {"Y ScaleFactor", &ScanSettings::yScale},
    {"Use Transparence", &ScanSettings::useFilm},
    {"Functions", &ScanSettings::functions},
    {lineArtBrightness, &ScanSettings::lineArtBrightness},
    {"Own LineArt Brightness", &ScanSettings::ownLineArtBrightness},
    {"Own Brightness", &ScanSettings::ownBrightness},
    {"ZoomPreview", &ScanSettings::zoomPreview},
    {"Prescan X", &ScanSettings::previewX},
    {"Prescan Y", &ScanSettings::previewY},
    {"Prescan Width", &ScanSettings::previewWidth},
    {"Prescan Length", &ScanSettings::previewLength},
    {"PaperSize", &ScanSettings::paperSize},
    {"Background", &ScanSettings::background},
    {"LeadingEdge", &ScanSettings::leadingEdge},
    {"TrailEdge", &ScanSettings::trailEdge},
    {"BOverScan", &ScanSettings::overScan},
    {"x", &ScanSettings::x},
    {"y", &ScanSettings::y},
    {"Cx", &ScanSettings::width},
    {"Cy", &ScanSettings::length},
    {"PixelPerLine", &ScanSettings::pixels},
    {"ScanLine", &ScanSettings::lines},
};

// The names begin with a space, since they are joined to that of the channel: "Red" and " Hue"
// make "Red Hue".
struct ToneKey {
    const char* name;  // behind that of the channel
    int Tones::*field;
};
const ToneKey toneKeys[] = {
    {" Brightness", &Tones::brightness}, {" Contrast", &Tones::contrast}, {" Highlight", &Tones::highlight},
    {" Shadow", &Tones::shadow},         {" Hue", &Tones::hue},           {" Saturation", &Tones::saturation},
    {" Lightness", &Tones::lightness},
};
// In the order of ScanSettings::tones and of `gammaKeys`: one index serves all three.
constexpr const char* channels[] = {"Master", "Red", "Green", "Blue"};
constexpr const char* gammaKeys[] = {"Master Gamma Value", "Red Gamma Value", "Green Gamma Value",
                                     "Bule Gamma Value"};  // spelled so since the first version

// Calls `use` with the name and the number of each setting of a page.
template <typename Settings, typename Use>
void ForEachOfPage(Settings& settings, Use use) {
    // `Settings` may be const or not: reading gets references to write to, saving gets the values.
    for (const Key& key : pageKeys) use(key.name, settings.*key.field);
    for (std::size_t i = 0; i < std::size(channels); ++i) {
        for (const ToneKey& key : toneKeys)
            use(channels[i] + std::string(key.name), settings.tones[i].*key.field);
        use(gammaKeys[i], settings.tones[i].gamma);
    }
}

// Both ends are allowed.
template <typename Record>
struct Limits {
    int Record::*field;
    int least, most;
};
// The brightnesses may be -1, which BrightnessOf takes as not set. A field without a row here
// isn't checked by Mend.
const Limits<ScanSettings> limits[] = {
    {&ScanSettings::source, 0, BothSides},
    {&ScanSettings::type, 0, Colour48},
    {&ScanSettings::filter, 0, 3},
    {&ScanSettings::halftone, 1, 0xFF},
    {&ScanSettings::lineArtBrightness, -1, 200},
    {&ScanSettings::ownLineArtBrightness, -1, 200},
    {&ScanSettings::ownBrightness, -1, 200},
    {&ScanSettings::sharpen, 0, 4},
    {&ScanSettings::descreen, 0, 3},
    {&ScanSettings::xResolution, 1, 0x7FFF},
    {&ScanSettings::yResolution, 1, 0x7FFF},
    {&ScanSettings::xScale, 1, 1000},
    {&ScanSettings::yScale, 1, 1000},
    {&ScanSettings::x, 0, 0xFFFF},
    {&ScanSettings::y, 0, 0xFFFF},
    {&ScanSettings::width, 0, 0xFFFF},
    {&ScanSettings::length, 0, 0xFFFF},
    {&ScanSettings::previewX, 0, 0xFFFF},
    {&ScanSettings::previewY, 0, 0xFFFF},
    {&ScanSettings::previewWidth, 0, 0xFFFF},
    {&ScanSettings::previewLength, 0, 0xFFFF},
};
// Gamma starts at 1, because BuildGammaTable makes the whole table 0 for anything lower.
const Limits<Tones> toneLimits[] = {
    {&Tones::brightness, 0, 200}, {&Tones::contrast, 0, 200},  {&Tones::saturation, 0, 200},
    {&Tones::lightness, 0, 200},  {&Tones::highlight, 0, 255}, {&Tones::shadow, 0, 255},
    {&Tones::gamma, 1, 990},      {&Tones::hue, 0, 360},
};

// People may write into the file, too: what makes no sense is as usual.
template <typename Record>
void Mend(Record& record, std::span<const Limits<Record>> rows) {
    // A bad value goes back to the default, not to the nearest limit: a sharpness of 9 doesn't
    // become 4.
    static const Record usual;
    for (const auto& [field, least, most] : rows) {
        if (record.*field < least || record.*field > most) record.*field = usual.*field;
    }
}

}  // namespace

// In hundredths, as the exponent in BuildGammaTable is 100 / gamma.
int UsualGammaOf(int imageType) {
    return IsColourImage(imageType) ? 220 : 140;
}

void ReadSettings(const std::string& file, ScanSettings& settings, int page) {
    // What `value` holds already is the fallback, so a missing key leaves it as it was. The cast
    // brings a -1 back out of the unsigned result.
    const auto read = [&](const char* section, const std::string& key, int& value) {
        value = static_cast<int>(GetPrivateProfileInt(section, key.c_str(), value, file.c_str()));
    };
    for (const Key& key : commonKeys) read(allPages, key.name, settings.*key.field);
    // Only the low byte counts: 271 becomes 15.
    settings.savingTime &= 0xFF;
    settings.unit = std::clamp(settings.unit, 0, 2);
    const std::string section = std::to_string(page);
    // Read ahead of the others, because the fallback for gamma depends on it and must be in place
    // before ForEachOfPage reads that key.
    read(section.c_str(), "Image Type", settings.type);
    settings.tones[0].gamma = UsualGammaOf(settings.type);
    ForEachOfPage(settings, [&](const std::string& key, int& value) { read(section.c_str(), key, value); });
    // Older files have one brightness, that of the kind which was scanned last.
    if (settings.type == LineArt && ReadIniText(section.c_str(), lineArtBrightness, "", file.c_str()).empty())
        settings.lineArtBrightness = std::exchange(settings.tones[0].brightness, Tones().brightness);
    // After the brightness has moved to its new field, so that it is checked there as well.
    Mend<ScanSettings>(settings, limits);
    for (Tones& tones : settings.tones) Mend<Tones>(tones, toneLimits);
}

// True only if both sections were written. When the common one fails, that of the page isn't
// tried.
bool SaveSettings(const std::string& file, const ScanSettings& settings, int page) {
    IniValues common, ofPage;
    for (const Key& key : commonKeys) {
        // The one common setting that is read but not saved.
        if (key.field != &ScanSettings::lockScale)
            common.emplace_back(key.name, std::to_string(settings.*key.field));
    }
    ForEachOfPage(settings, [&](const std::string& key, int value) {
        ofPage.emplace_back(key, std::to_string(value));
    });
    return WriteIniValues(allPages, common, file.c_str()) &&
           WriteIniValues(std::to_string(page).c_str(), ofPage, file.c_str());
}

// Lets each application have its own values for settings outside of `shown`. Those of page 1 are
// put aside in a section named after the application before, and those put aside for the present
// one take their place. The shown settings stay as they are for both.
void ChangeHiddenSettings(const std::string& file, const std::string& before, const std::string& now) {
    constexpr const char* shown[] = {
        "Scan Method",       "Image Type",     "Halftone", "XRes", "YRes", "PaperSize", "AutoCrop",
        "Descreen Mode",     "Sharpen Mode",   "x",        "y",    "Cx",   "Cy",        "Master Contrast",
        "Master Brightness", lineArtBrightness};
    constexpr char page[] = "1", type[] = "Image Type";
    // Brackets mark the sections of an ini file, so a name mustn't contain them: "Scan[2]" becomes
    // "1 of Scan 2 ".
    const auto asideOf = [](std::string application) {
        std::ranges::replace_if(
            application, [](char letter) { return letter == '[' || letter == ']'; }, ' ');
        return "1 of " + application;
    };
    const std::string old = asideOf(before), own = asideOf(now);
    const auto read = [&](const std::string& section, const std::string& key, int fallback) {
        return static_cast<int>(GetPrivateProfileInt(section.c_str(), key.c_str(), fallback, file.c_str()));
    };
    // Collected first and written at the end, so no reading meets a value that has just been
    // replaced.
    IniValues left, ofPage, ofAll;
    // Notes the present value for the old application and fetches that of the new one. An
    // application without values of its own gets `usual`.
    const auto change = [&](const char* section, IniValues& taken, const std::string& key, int usual) {
        left.emplace_back(key, std::to_string(read(section, key, usual)));
        taken.emplace_back(key, std::to_string(read(own, key, usual)));
    };
    // The kind of image that is set now, and the one for which the new application's values were
    // put aside. With none noted, they count as the same.
    const int typeNow = read(page, type, Colour), typeThen = read(own, type, typeNow);
    ScanSettings usual;
    usual.tones[0].gamma = UsualGammaOf(typeNow);
    ForEachOfPage(usual, [&](const std::string& key, int value) {
        // Compares the text, not the pointers, as `key` is a std::string.
        if (std::ranges::find(shown, key) == std::end(shown)) change(page, ofPage, key, value);
    });
    // These two lie in the common section but go aside with the rest.
    for (const char* key : {"Unit", "Huewright"}) change(allPages, ofAll, key, 0);
    // A gamma of 140 kept from a grey page would be wrong for a colour page, which gets 220
    // instead. The search relies on the master gamma being in `ofPage`: its key mustn't be added
    // to `shown`.
    if (UsualGammaOf(typeNow) != UsualGammaOf(typeThen))  // which is another kind's
        std::ranges::find(ofPage, gammaKeys[0], &IniValues::value_type::first)->second =
            std::to_string(usual.tones[0].gamma);
    // The type itself isn't exchanged. It is noted so that the next change back can compare the
    // kinds.
    left.emplace_back(type, std::to_string(typeNow));
    WriteIniValues(old.c_str(), left, file.c_str());
    WriteIniValues(page, ofPage, file.c_str());
    WriteIniValues(allPages, ofAll, file.c_str());
}

// Starts from the defaults and keeps from `present` what describes the user's display and preview
// rather than the scan.
ScanSettings FactorySettings(const ScanSettings& present) {
    ScanSettings settings;
    for (int ScanSettings::*const kept :
         {&ScanSettings::unit, &ScanSettings::totalPages, &ScanSettings::detail, &ScanSettings::showHint,
          &ScanSettings::overScan, &ScanSettings::background, &ScanSettings::previewX,
          &ScanSettings::previewY, &ScanSettings::previewWidth, &ScanSettings::previewLength})
        settings.*kept = present.*kept;
    settings.source = Glass;
    settings.halftone = 1;
    settings.type = Halftone;
    settings.filter = 2;
    settings.autoSize = 0;
    settings.savingTime = 15;
    // Letter paper, 8.5 by 11 inches in 300ths of an inch, as in PaperSizes.
    settings.width = 2550;
    settings.length = 3300;
    return settings;
}

std::span<const PaperSize> PaperSizes() {
    // Static, because the span returned points into it after the call. The sizes are in 300ths of
    // an inch: the 210 mm of A4 are 2480.
    static constexpr PaperSize sizes[] = {
        {TWSS_A4LETTER, 8, "A4", 2480, 3508, 2480, 3508},
        {TWSS_B5LETTER, 6, "B5", 2079, 2953, 2150, 3035},
        {TWSS_USLETTER, 10, "Letter", 2550, 3300, 2550, 3300},
        {TWSS_A5, 7, "A5", 1748, 2480, 1748, 2480},
        {TWSS_A3, 9, "A3", 3508, 4960, 3508, 4960},
        {TWSS_USLEGAL, 11, "Legal", 2550, 4200, 2550, 4200},
    };
    return sizes;
}

// Fills 256 entries. Each level is first stretched between shadow and highlight, then flattened if
// the contrast is low, shifted by the brightness and bent by gamma. The order matters, since each
// step clamps or bends what the one before has left.
void BuildGammaTable(BYTE* table, int brightness, int contrast, int highlight, int shadow, int gamma,
                     int invert) {
    // 100 is neutral in both: 150 gives 50 * 127 / 100 = 63, and 0 gives -127.
    const int lighter = (brightness - 100) * 127 / 100, steeper = (contrast - 100) * 127 / 100;
    // More contrast cuts the same piece off both ends. With highlight 255, shadow 0 and contrast
    // 150 it is 63: levels up to 63 become black, those from 192 white, and 128 stays 128.
    const int cut = steeper < 0 ? 0 : (highlight - shadow) * steeper / 255;
    const int low = shadow + cut, high = 255 - highlight + cut;
    // At least 1, as shadow and highlight may meet or cross and this divides.
    const int length = std::max(1, 255 - low - high);
    for (int i = 0; i < 256; ++i) {
        int level = low >= 0 ? (i - low) * 255 / length : i * 255 / length - low;
        if (i < low) level = 0;
        if (high >= 0 && i >= 255 - high) level = 255;
        level = std::clamp(level, 0, 255);
        // Less contrast draws the levels towards the middle: with 50, `steeper` is -63, black
        // becomes 63 and white 129 + 63 = 192.
        if (steeper < 0) level = (2 * steeper + 255) * level / 255 - steeper;
        level = std::clamp(level + lighter, 0, 255);
        if (gamma > 0) {
            // Above 100 the middle gets lighter: with 200, level 64 becomes 128, while 0 and 255
            // stay.
            const float exponent = 100.0F / static_cast<float>(gamma);
            level = static_cast<int>(std::pow(static_cast<float>(level) / 255, exponent) * 255 + 0.5F);
            if (invert) level = 255 - level;
        } else {
            level = 0;
        }
        table[i] = static_cast<BYTE>(level);
    }
}

// The table for one channel, or for channel 0 that of the master alone. `usualGamma` divides and
// mustn't be 0.
ToneTable ToneTableOf(const std::array<Tones, 4>& tones, std::size_t channel, int usualGamma) {
    constexpr int asItIs = 100;
    const auto build = [](const Tones& of, int gamma) {
        ToneTable table;
        BuildGammaTable(table.data(), of.brightness, of.contrast, of.highlight, of.shadow, gamma, 0);
        return table;
    };
    // The master's gamma counts relative to the usual one: 220 of 220 is 100 and bends nothing,
    // 110 is 50 and darkens.
    ToneTable table = build(tones[0], tones[0].gamma * asItIs / usualGamma);
    if (channel == 0) return table;
    const ToneTable own = build(tones[channel], tones[channel].gamma);
    // The master's curve comes first and its result is looked up in the channel's own. The other
    // way round would give other levels.
    for (BYTE& level : table) level = own[level];
    return table;
}

// For line art the first brightness that isn't negative wins: with -1, 120 and 90 it is 120. 0 is
// a real value, the darkest, and doesn't fall through. If none is set, the master's counts.
int BrightnessOf(const ScanSettings& settings) {
    const int users = settings.tones[0].brightness;
    if (settings.type != LineArt) return settings.ownBrightness >= 0 ? settings.ownBrightness : users;
    for (const int brightness :
         {settings.lineArtForNow, settings.ownLineArtBrightness, settings.lineArtBrightness})
        if (brightness >= 0) return brightness;
    return users;
}

std::array<Tones, 4> TonesOf(const ScanSettings& settings) {
    std::array<Tones, 4> tones = settings.tones;
    // Line art keeps the master's brightness here, so the values meant for it alone don't get into
    // its tones.
    if (settings.type != LineArt) tones[0].brightness = BrightnessOf(settings);
    return tones;
}

// Brightness 0 gives 255, 100 gives 128 and 200 gives 0. A brighter page has a lower limit, so
// fewer dots are darker than it and turn black.
int ThresholdOf(int brightness) {
    return std::clamp(static_cast<int>(std::lround(255 - brightness * 0.005 * 255)), 0, 255);
}

}  // namespace twain
