/*
 * Builds egret's table of settings from the family's and a list of changes that go by name. The
 * settings lean on each other: HasChannels decides whether ChannelEnable can be used, and
 * ChannelEnable whether Channel can. Gamma, shadow and highlight are kept by Channel, which lets
 * ChannelTones read three curves by selecting one channel after the other.
 */
#include "drivers/ruvudaz/settings.h"
#include "drivers/ruvudaz/egret/driver.h"
#include "kit/settings/variant.h"

using namespace choice;
using namespace rules;

namespace {

// No tone curve of the computer reaches the data of a JPEG.
bool HasChannels(SDKTagBaseC& tag) {
    // All three must hold: a colour page, tone curve 3, which is "Custom" in the table below, and
    // a compression other than JPEG.
    return IsColour(tag) && Is<"Gamma", 3>(tag) && !Is<"Compression", compression::Jpeg>(tag);
}

}  // namespace

std::span<const Setting> EgretSettings() {
    // clang-format off
    static const Setting changes[] = {
        {.name = "DetectJobSep", .choice = List({0, 1, 3, 5, 6})},
        {.name = "OrderedColorDropout", .choice = List({0, 1, 2, 3, 4}, 2),
         .texts = {{0, "None~DropoutColor"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}, {4, "Mixture"}, {anyOther, "Invalid Value"}}},
        {.name = "ColorDropout", .choice = List({0, 1, 2, 3, 4}, 2),
         .texts = {{0, "None~DropoutColor"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}, {4, "Mixture"}, {anyOther, "Invalid Value"}}},
        {.name = "GammaData", .saved = true, .fetch = FetchOwnGammaData, .store = StoreOwnGammaData, .viewOf = {""}},
        {.name = "Gamma", .choice = List({-1, 0, 1, 2, 3, 4}, -1),
         .texts = {{-1, "Default"}, {0, "Normal"}, {1, "Soft"}, {2, "Sharp"}, {3, "Custom"}, {4, "Download"},
                   {anyOther, "Invalid choice"}}},
        {.name = "Backing", .choice = One(0), .enabled = Always},
        {.name = "EnableCustomColor"},
        {.name = "ChannelEnable", .choice = List({0, 1}), .enabled = HasChannels, .saved = true},
        {.name = "Channel", .choice = List({0, 1, 2}), .enabled = IsOn<"ChannelEnable">, .saved = false,
         .texts = {{0, "Red"}, {1, "Green"}, {2, "Blue"}}},
        {.name = "CustomGamma", .keys = {"Channel"}},
        {.name = "CustomGammaUI", .keys = {"Channel"}},
        {.name = "Shadow", .keys = {"Channel"}},
        {.name = "Highlight", .keys = {"Channel"}},
    };
    // clang-format on
    static const std::vector<Setting> settings =
        Vary(FamilySettings(), changes,
             {"CroppingArgument", "UseAdvancedDTC", "UsePrePick", "GammaDataFront", "GammaDataBack",
              "EndorserLastPage"});
    // Both lists are built at the first call only. The span points into the static vector, so it
    // mustn't be changed later.
    return settings;
}
