// The driver of the models TK-36 and TK-39.
#include "drivers/ruvudaz/gannet/driver.h"

#include "drivers/ruvudaz/settings.h"
#include "kit/entry.h"

// Gannet has no class of its own: RuvudazDriverC does the work, led by these tables. What isn't
// named keeps the default of FamilyTables.
std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    // AdvancedThreshold is left out of the libraries, and 0x3F0 leaves value 10 of DTCSelection
    // out of those that the host handles.
    static const FamilyTables gannet{
        .settings = OneToneSettings(),
        .device = {.models = GannetModels(),
                   .guidanceWindow = "HnErrorGuidance",
                   .sense = FamilySense(),
                   .imprinterFaults = AllImprinterFaults()},
        .otherClaims = oldestClaims,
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
