/*
 * Lists the two models of gannet in a static array, so the span outlives the call.
 */
#include "drivers/ruvudaz/gannet/driver.h"

std::span<const ScannerModel> GannetModels() {
    // They differ in the flatbed, which only the TK-39 has.
    static constexpr ScannerModel models[] = {
        {.number = 150,
         .name = "TK-36",
         .product = "TK-36*",
         .claim = 0,
         .paperWidth = 14592,
         .overscan = {756, 472}},
        {.number = 151,
         .name = "TK-39",
         .product = "TK-39*",
         .claim = 1,
         .paperWidth = 14592,
         .flatbedWidth = 10412,
         .overscan = {756, 472},
         .hasFlatbed = true},
    };
    return models;
}
