/*
 * Lists the two models of egret in a static array, so the span stays valid after the call.
 */
#include "drivers/ruvudaz/egret/driver.h"

std::span<const ScannerModel> EgretModels() {
    // EgretDriverC tests for number 150, so it must stay with the RM-93k.
    static constexpr ScannerModel models[] = {
        {.number = 150,
         .name = "RM-93k",
         .product = "RM-93*",
         .claim = 35,
         .inquiryLength = 100,
         .overscan = {1056, 1056},
         .hasPrePick = true},
        {.number = 151,
         .name = "RM-84k",
         .product = "RM-84*",
         .claim = 30,
         .inquiryLength = 100,
         .overscan = {1056, 1056},
         .hasPrePick = true},
    };
    return models;
}
