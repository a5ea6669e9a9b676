/*
 * Supplies the single model row, number 150, that this driver claims.
 */
#include "drivers/ruvudaz/bunting/driver.h"

std::span<const ScannerModel> BuntingModels() {
    static constexpr ScannerModel models[] = {
        {.number = 150, .name = "TK-27", .product = "TK-27*", .claim = 1, .paperWidth = 14592},
    };
    return models;
}
