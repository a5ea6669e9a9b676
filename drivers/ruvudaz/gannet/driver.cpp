// The driver of the models TK-36 and TK-39.
#include "drivers/ruvudaz/gannet/driver.h"

#include "drivers/ruvudaz/settings.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    static constexpr std::string_view products[] = {"TK-36", "TK-39"};
    static constexpr ConnectedModel scanners[] = {{"RM-93", 35}, {"RM-84", 30}, {"TK-36", 0}, {"TK-39", 1}};
    static constexpr ScannerModel models[] = {
        {.number = 150, .product = "TK-36", .paperWidth = 14592, .overscan = {756, 472}},
        {.number = 151,
         .product = "TK-39",
         .paperWidth = 14592,
         .flatbedWidth = 10412,
         .overscan = {756, 472},
         .hasFlatbed = true},
    };
    static const FamilyTables gannet{
        .capabilities = GannetCapabilities,
        .settings = OneToneSettings(),
        .device = {.products = products,
                   .guidanceWindow = "HnErrorGuidance",
                   .sense = FamilySense(),
                   .imprinterFaults = AllImprinterFaults()},
        .scanners = scanners,
        .models = models,
        .simulatedProduct = "TK-36",
        .rollers = {.section = "TKN36 Counters", .pick = 95000, .brake = 45000},
        .libraries = Processing | Skew | Dropout,
        .hostModes = 0x3F0,
        .largeRead = 0x80000,
        .toneThreshold = 128,
        .movesColourEmphasis = true,
    };
    return std::make_unique<RuvudazDriverC>(gannet);
}

ExportTable ModuleExports() {
    return {
        {"PreviewReset", ProcessingReset},  // in place of the family's
        KitExports(),
        RuvudazDialogs(),
    };
}
