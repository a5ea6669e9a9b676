#include "drivers/ruvudaz/merlin/driver.h"

using namespace Capability;

std::span<const ScannerModel> MerlinModels() {
    static constexpr CapabilityRow sizes[] = {
        {MaximumWidth, "12.16"},
        {PageSizeTexts + 10, "A3 - 297 x 420 mm,29.7cm,42.0cm"},
        {PageSizeTexts + 11, "B4 (JIS) - 257 x 364 mm,25.7cm,36.4cm"},
        {PageSizeTexts + 12, "Tabloid - 11 x 17 in,11in,17in"},
    };
    static constexpr CapabilityRow widerSizes[] = {
        {MaximumWidth, "12.32"},
        {PageSizeTexts + 10, "A3 - 297 x 420 mm,29.7cm,42.0cm"},
        {PageSizeTexts + 11, "B4 (JIS) - 257 x 364 mm,25.7cm,36.4cm"},
        {PageSizeTexts + 12, "Tabloid - 11 x 17 in,11in,17in"},
    };
    static constexpr ScannerModel models[] = {
        {.number = 151,
         .name = "TK-72",
         .product = "TK-72*",
         .claim = 34,
         .claimOfA = 35,
         .inquiryLength = 100,
         .windowWidth = 14592,
         .paperWidth = 14592,
         .overscan = {1056, 1056},
         .hasOneWindow = true,
         .hasNarrowFont = true,
         .more = sizes},
        {.number = wideModel,
         .name = "TK-74",
         .product = "TK-74*",
         .claim = 36,
         .claimOfA = 37,
         .windowWidth = 14784,
         .paperWidth = 14984,
         .hasBackTone = true,
         .hasNarrowFont = true,
         .more = widerSizes},
    };
    return models;
}
