// The driver of the model TK-86.
#include "drivers/ruvudaz/harrier/driver.h"

#include "drivers/ruvudaz/settings.h"
#include "kit/entry.h"

// Harrier also runs on the plain RuvudazDriverC, so all that sets it apart is in these tables.
std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    // The rollers are counted in "TKN36 Counters", the section that gannet names too, with the
    // same limits. The image-processing library gets request kind 5 in place of the usual 3, and
    // the dropout method has its own name.
    static const FamilyTables harrier{
        .settings = OneToneSettings(),
        .device = {.models = HarrierModels(),
                   .guidanceWindow = "HnErrorGuidance",
                   .sense = FamilySense(),
                   .imprinterFaults = AllImprinterFaults()},
        .otherClaims = oldestClaims,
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
