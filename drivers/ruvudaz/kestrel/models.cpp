/*
 * Hands out a fixed table of the two scanner models with their product names and the parts each
 * has; only the TK-38 sets hasFlatbed.
 */
#include "drivers/ruvudaz/kestrel/driver.h"

std::span<const ScannerModel> KestrelModels() {
    // Static, because the returned span points into the array and would dangle if the array ended
    // with the call.
    static constexpr ScannerModel models[] = {
        {.number = 150,
         .name = "TK-37",
         .product = "TK-37dj",
         .claim = 25,
         .hasBackTone = true,
         .hasPrePick = true,
         .hasNarrowFont = true},
        {.number = 151,
         .name = "TK-38",
         .product = "TK-38dj",
         .claim = 26,
         .hasFlatbed = true,
         .hasBackTone = true,
         .hasPrePick = true,
         .hasNarrowFont = true},
    };
    return models;
}
