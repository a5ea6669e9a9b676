// The driver of the model TK-86.
#include "drivers/ruvudaz/harrier/driver.h"

#include "drivers/ruvudaz/settings.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    static constexpr std::string_view products[] = {"TK-86"};
    static constexpr ConnectedModel scanners[] = {
        {"RM-93", 35}, {"RM-84", 30}, {"TK-36", 0}, {"TK-39", 1}, {"TK-86", 63},
    };
    static constexpr ScannerModel models[] = {
        {.number = 150, .product = "TK-86", .paperWidth = 14592, .overscan = {756, 472}},
    };
    static const FamilyTables harrier{
        .capabilities = HarrierCapabilities,
        .settings = OneToneSettings(),
        .device = {.products = products,
                   .guidanceWindow = "HnErrorGuidance",
                   .sense = FamilySense(),
                   .imprinterFaults = AllImprinterFaults()},
        .scanners = scanners,
        .models = models,
        .simulatedProduct = "TK-86",
        .rollers = {.section = "TKN36 Counters", .pick = 95000, .brake = 45000},
        .imaging = {.requestKind = 5, .dropoutMethod = "Brannock Dropout Method"},
        .libraries = Processing | Skew | Dropout,
        .hostModes = 0x3F0,
        .largeRead = 0x80000,
        .toneThreshold = 128,
        .movesColourEmphasis = true,
    };
    return std::make_unique<RuvudazDriverC>(harrier);
}

ExportTable ModuleExports() {
    return {
        {"PreviewReset", ProcessingReset},  // in place of the family's
        KitExports(),
        RuvudazDialogs(),
    };
}
