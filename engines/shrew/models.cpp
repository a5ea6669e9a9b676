/*
 * Works out which model a scanner is and mends the abilities that its INQUIRY data leads to.
 * ModelOf looks the product name up in modelNames, and RevisionOf makes a number of the revision;
 * the tables below are keyed by these two. Both forms of Correct expect an ability that has
 * already been filled. They add modes and paths by OR, so nothing that was reported gets lost, and
 * overwrite the resolutions only where LimitsOf has an entry.
 */
#include "engines/shrew/models.h"

#include <algorithm>
#include <array>
#include <string>

#include "platform/system/ini.h"

namespace {

// Names are compared whole unless isBeginning is set. They have to be, as KF375 is model 6 and
// KF375M is model 11.
struct ModelName {
    int model;
    std::string_view name;
    bool isBeginning = false;
};
constexpr ModelName modelNames[] = {
    {1, "KF115C"},
    {2, "KF135C"},
    {3, "KF355C"},
    {3, "Sheetcourt 65M"},
    {3, "Sheetcourt 65"},
    {4, "KF655C"},
    {4, "Sheetcourt Tb"},
    {5, "KF9453"},
    {6, "KF375"},
    {7, "KF1795"},
    {7, "TJH-Z6755J"},
    {8, "KFK8"},
    {8, "Plateway ZbyK8"},
    {8, "PL3487"},
    {FineColoursOnly, "NIN8Cyhf"},
    {10, "NI655PF"},
    {10, "WZKJ SCSI"},
    {10, "TJH-Z155J"},
    {11, "KF375M"},
    {11, "CC155"},
    {11, "KF365M"},
    {11, "7555P"},
    {11, "ZPN-NQSP"},
    {12, "Feedhall"},
    {13, "KF335"},
    {13, "KF335M"},
    {14, "Sheetcourt 155M"},
    {14, "Sheetcourt 60M"},
    {15, "NI815PF"},
    {16, "EZ655MMMGW"},
    {17, "NI185PF"},
    {17, "NI175PF"},
    {17, "CUV315F"},
    {17, "SCSI Scan 53877"},
    {18, "Sheetcourt 855M"},
    {19, "NI795FP"},
    {20, "NI715PF"},
    {20, "NI818PF"},
    {22, "NI185PFY"},
    {22, "PL4398"},
    {23, "NI975PF"},
    {OstrelS83, "OSTREL s83", true},
    {OstrelS15, "OSTREL s15", true},
    {26, "KF8755M", true},
    {28, "KF3555", true},
    {29, "KF7244", true},
    {OstrelS35, "OSTREL s35", true},
};

// Beyond what their colour modes say.
int MoreModes(int model) {
    // Bits to be added to the modes. A model that isn't listed gets 0 and keeps what it reports.
    constexpr int grey = 0x40, colour = 0x20;
    switch (model) {
        case 1:
        case 2:
        case 3:
        case 5:
        case 6: return grey;
        case 7:
        case 8:
        case 11:
        case 12:
        case 13:
        case 14:
        case 18: return grey | colour;
        case 10:
        case 16: return colour;
        default: return 0;
    }
}

// The same for the ways that paper can take.
int MorePaths(int model) {
    constexpr int glass = 0x80, sheets = 0x40, feeder = 0x20, own = 0x10;
    switch (model) {
        case 1:
        case 2:
        case 5:
        case 7:
        case 8: return glass;
        case 3:
        case 6:
        case 11:
        case 12:
        case 13:
        case 14:
        case 18: return glass | feeder;
        case 4:
        case 10:
        case 16: return sheets;
        case 19: return own;
        default: return 0;
    }
}

// Older scanners don't tell their halftone patterns, nor of which number of pixels their lines are multiples.
void AddWhatOldOnesHide(int model, int revision, EngineAbilityEx& ability) {
    using Patterns = std::array<BYTE, 8>;
    const auto isOneOf = [&](std::initializer_list<int> models) {
        return std::ranges::find(models, model) != models.end();
    };
    // The array has eight places and those not given are 0, so the third kind ends in one 0 and
    // the second in four. All eight are copied.
    const Patterns patterns = isOneOf({3, 4, 19}) ? Patterns{1, 0, 3, 4, 1, 0, 3, 0}
                              : isOneOf({7, 8, 10, 11, 12, 13, 14, 15, 16, 17, 18, 20, 21, 22, 23})
                                  ? Patterns{3, 4, 5, 6}
                                  : Patterns{0, 1, 2, 3, 4, 5, 6};
    std::ranges::copy(patterns, ability.halftoneNumbers);

    // The revision counts hundredths, so model 10 needs more than 1.70 here.
    const bool isFine = isOneOf({15, 17, 20, 21, 22, 23}) || (model == 10 && revision > 170);
    const bool isFinest = (isOneOf({11, 12}) && revision > 102) || (isOneOf({13, 14, 18}) && revision >= 100);
    // Model 11 at revision 1.05 gets steps of 8 pixels for line art, 1 for grey and 8 for
    // halftones; at 1.02 it gets 32, 4 and 32.
    ability.lineArtStep = isFine || isFinest ? 8 : 32;
    ability.greyStep = isFine || isFinest ? 1 : 4;
    ability.colourStep = 4;
    ability.halftoneStep = isFinest ? 8 : 32;
    ability.diffusionStep = isFine || isFinest ? 8 : 32;
}

// Of those that say too much; 0: as they say.
struct Limits {
    WORD optical, x, y;
};
Limits LimitsOf(int model, int revision) {
    constexpr int mended = 160;
    // A revision that can't be read is 0 and so falls under this limit too.
    if (model == 10 && revision <= mended) return {300, 300, 600};
    if (model == 11 || model == 12) return {300, 300, 300};
    if (model == 19) return {240, 240, 240};
    return {};
}

}  // namespace

int ModelOf(const engine::InquiryData& scanner) {
    constexpr std::size_t longest = 31;
    std::string product(scanner.Product.Text());
    // The view is given its length because it contains a zero byte, which would otherwise end it.
    // For a name of nothing but blanks the search finds npos, and adding 1 makes that 0, so
    // everything is erased.
    product.erase(product.find_last_not_of(std::string_view(" \0", 2)) + 1);
    // The product's own name is also the default, so a name without an entry stays as it is.
    product = ReadIniText("SCSI", product.c_str(), product, "cvdrv.ini").substr(0, longest);
    const auto* found = std::ranges::find_if(modelNames, [&](const ModelName& row) {
        return row.isBeginning ? product.starts_with(row.name) : product == row.name;
    });
    return found == std::end(modelNames) ? 0 : found->model;
}

// Expects a digit, a point and two more digits. A character that isn't a digit counts as 0, so
// "2.1A" gives 210, and without the point the whole is 0.
int RevisionOf(const engine::InquiryData& scanner) {
    const std::string_view text = scanner.Revision.Text();
    const auto digit = [&](std::size_t place) {
        return text[place] >= '0' && text[place] <= '9' ? text[place] - '0' : 0;
    };
    return text[1] == '.' ? digit(0) * 100 + digit(2) * 10 + digit(3) : 0;
}

void Correct(const engine::InquiryData& scanner, EngineAbility& ability) {
    const int model = ModelOf(scanner);
    ability.modes |= static_cast<BYTE>(MoreModes(model));
    ability.paths |= static_cast<BYTE>(MorePaths(model));
    const Limits limits = LimitsOf(model, RevisionOf(scanner));
    // An optical limit of 0 means that the model has none, and the reported resolutions stay.
    if (!limits.optical) return;
    ability.opticalResolution = limits.optical;
    ability.xResolution = limits.x;
    ability.yResolution = limits.y;
}

void Correct(const engine::InquiryData& scanner, EngineAbilityEx& ability) {
    const int model = ModelOf(scanner), revision = RevisionOf(scanner);
    ability.modes |= static_cast<WORD>(MoreModes(model));
    ability.paths |= static_cast<WORD>(MorePaths(model));
    // Only for scanners without NewP. The others keep the patterns and steps that are already in
    // the ability.
    if (!scanner.NewP) AddWhatOldOnesHide(model, revision, ability);
    const Limits limits = LimitsOf(model, revision);
    if (!limits.optical) return;
    ability.opticalResolution = limits.optical;
    // Lowest and highest become the same, which leaves callers a single resolution in each
    // direction.
    ability.lowestX = ability.highestX = limits.x;
    ability.lowestY = ability.highestY = limits.y;
}
