// The driver of the models TK-37 and TK-38.
#include "drivers/ruvudaz/kestrel/driver.h"

#include "drivers/ruvudaz/settings.h"
#include "kit/entry.h"

// Both tables are static and outlast each driver made here, so a driver may go on reading them.
std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    // What the imprinter reports, paired with the error for it: an empty cartridge ends in -4923
    // in the device test.
    static constexpr ImprinterFault imprinterFaults[] = {{0xB4, -4923}, {0xB5, -4924}};
    static const FamilyTables kestrel{
        .settings = FamilySettings(),
        .device = {.models = KestrelModels(),
                   .guidanceWindow = "QmErrorGuidance",
                   .sense = FamilySense(),
                   .imprinterFaults = imprinterFaults},
        .otherClaims = oldestClaims,
        .simulatedProduct = "TK-36",
        .rollers = {.section = "TKN36 Counters", .pick = 95000, .brake = 45000},
    };
    return std::make_unique<RuvudazDriverC>(kestrel);
}

ExportTable ModuleExports() {
    return {KitExports(), RuvudazDialogs()};
}
