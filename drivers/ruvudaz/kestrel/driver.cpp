// The driver of the models TK-37 and TK-38.
#include "drivers/ruvudaz/kestrel/driver.h"

#include "drivers/ruvudaz/settings.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    static constexpr std::string_view products[] = {"TK-36", "TK-39", "TK-37", "TK-38"};
    static constexpr ConnectedModel scanners[] = {
        {"RM-93", 35}, {"RM-84", 30}, {"TK-36", 0}, {"TK-39", 1}, {"TK-37", 25}, {"TK-38", 26},
    };
    static constexpr ScannerModel models[] = {
        {.number = 150, .product = "TK-37", .hasBackTone = true, .hasPrePick = true, .hasNarrowFont = true},
        {.number = 151,
         .product = "TK-38",
         .hasFlatbed = true,
         .hasBackTone = true,
         .hasPrePick = true,
         .hasNarrowFont = true},
    };
    static constexpr ImprinterFault imprinterFaults[] = {{0xB4, -4923}, {0xB5, -4924}};
    static const FamilyTables kestrel{
        .capabilities = KestrelCapabilities,
        .settings = FamilySettings(),
        .device = {.products = products,
                   .guidanceWindow = "QmErrorGuidance",
                   .sense = FamilySense(),
                   .imprinterFaults = imprinterFaults},
        .scanners = scanners,
        .models = models,
        .simulatedProduct = "TK-36",
        .rollers = {.section = "TKN36 Counters", .pick = 95000, .brake = 45000},
    };
    return std::make_unique<RuvudazDriverC>(kestrel);
}

ExportTable ModuleExports() {
    return {KitExports(), RuvudazDialogs()};
}
