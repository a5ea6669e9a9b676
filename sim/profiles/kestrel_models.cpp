/*
 * Describes the scanner models by their sizes, margins, mode pages and fittings, and picks one by
 * its product name. The table is constant, so the reference handed out stays valid for the whole
 * program.
 */
#include <algorithm>

#include "sim/profiles/kestrel.h"

namespace sim {

namespace {

// What an entry leaves out keeps the default from KestrelModel. The first entry is also the
// fallback for unknown products, so its place matters.
constexpr KestrelModel models[] = {
    {.product = "TK-37"},
    {.product = "TK-38", .flatbedWidth = 10200},
    {.product = "TK-36",
     .paperWidth = 14592,
     .sideMargin = 378,
     .topMargin = 236,
     .modePages = "789AC",
     .hasColourEmphasisApart = true},
    {.product = "TK-39",
     .paperWidth = 14592,
     .flatbedWidth = 10412,
     .sideMargin = 378,
     .topMargin = 236,
     .modePages = "789AC",
     .hasColourEmphasisApart = true},
    {.product = "TK-86",
     .paperWidth = 14592,
     .sideMargin = 378,
     .topMargin = 236,
     .modePages = "789AC",
     .hasColourEmphasisApart = true},
    {.product = "TK-27",
     .paperWidth = 14592,
     .sideMargin = 0,
     .topMargin = 0,
     .dropOutColours = "GR-B",
     .modePages = "9C",
     .isBackedBlack = true,
     .hasColourEmphasisApart = true,
     .hasImprinter = false},
    {.product = "TK-72",
     .width = 14592,
     .paperWidth = 14592,
     .sideMargin = 528,
     .topMargin = 528,
     .capabilityLength = 100,
     .modePages = "789AC"},
    {.product = "TK-74", .width = 14784, .paperWidth = 14984, .modePages = "789AC", .printsInFront = true},
    {.product = "RM-",
     .sideMargin = 528,
     .topMargin = 528,
     .capabilityLength = 100,
     .dropOutColours = "-RGBM"},
};

}  // namespace

const KestrelModel& FindKestrelModel(std::string_view product) {
    // The table's text is matched as a prefix and the first match wins: "RM-" takes every product
    // beginning so, and "TK-37X" gets TK-37.
    const auto model = std::ranges::find_if(
        models, [&](const KestrelModel& one) { return product.starts_with(one.product); });
    return model == std::end(models) ? models[0] : *model;
}

}  // namespace sim
