/*
 * Lists harrier's only model in a static array, so the returned span stays valid.
 */
#include "drivers/ruvudaz/harrier/driver.h"

std::span<const ScannerModel> HarrierModels() {
    static constexpr ScannerModel models[] = {
        {.number = 150,
         .name = "TK-86",
         .product = "TK-86*",
         .claim = 63,
         .paperWidth = 14592,
         .overscan = {756, 472}},
    };
    return models;
}
