#include "engines/shrew/models.h"

#include <algorithm>
#include <string>

#include "platform/system/ini.h"

namespace {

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
    {9, "NIN8Cyhf"},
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

// Of those that say too much; 0: as they say.
struct Limits {
    WORD optical, x, y;
};
Limits LimitsOf(int model, int revision) {
    constexpr int mended = 160;
    if (model == 10 && revision <= mended) return {300, 300, 600};
    if (model == 11 || model == 12) return {300, 300, 300};
    if (model == 19) return {240, 240, 240};
    return {};
}

}  // namespace

int ModelOf(const engine::InquiryData& scanner) {
    constexpr std::size_t longest = 31;
    std::string product(scanner.Product.Text());
    product.erase(product.find_last_not_of(std::string_view(" \0", 2)) + 1);
    product = ReadIniText("SCSI", product.c_str(), product, "cvdrv.ini").substr(0, longest);
    const auto* found = std::ranges::find_if(modelNames, [&](const ModelName& row) {
        return row.isBeginning ? product.starts_with(row.name) : product == row.name;
    });
    return found == std::end(modelNames) ? 0 : found->model;
}

int RevisionOf(const engine::InquiryData& scanner) {
    const std::string_view text = scanner.Revision.Text();
    const auto digit = [&](std::size_t place) {
        return text[place] >= '0' && text[place] <= '9' ? text[place] - '0' : 0;
    };
    return text[1] == '.' ? digit(0) * 100 + digit(2) * 10 + digit(3) : 0;
}

void Correct(EngineAbility& ability, int model, int revision) {
    ability.modes |= static_cast<BYTE>(MoreModes(model));
    const Limits limits = LimitsOf(model, revision);
    if (!limits.optical) return;
    ability.opticalResolution = limits.optical;
    ability.xResolution = limits.x;
    ability.yResolution = limits.y;
}

void Correct(EngineAbilityEx& ability, int model, int revision) {
    ability.modes |= static_cast<WORD>(MoreModes(model));
    const Limits limits = LimitsOf(model, revision);
    if (!limits.optical) return;
    ability.opticalResolution = limits.optical;
    ability.lowestX = ability.highestX = limits.x;
    ability.lowestY = ability.highestY = limits.y;
}
