/*
 * Derives the settings of this driver from the family's one-tone table instead of writing them
 * anew. Overscan and double feed settings are overridden so that they are never enabled, while the
 * imprinter's are handed over by name only.
 */
#include "drivers/ruvudaz/settings.h"
#include "drivers/ruvudaz/bunting/driver.h"
#include "kit/settings/variant.h"

std::span<const Setting> BuntingSettings() {
    // Applications know them from the maker's other scanners: they are there, and switched off.
    static const Setting changes[] = {
        {.name = "OverscanEnable", .enabled = Never},
        {.name = "Overscan", .enabled = Never},
        {.name = "DFDetectEnable", .enabled = Never},
        {.name = "DFDetectThicknessEnable", .enabled = Never},
        {.name = "DFDetectLengthEnable", .enabled = Never},
        {.name = "DFDetectPaperLength", .enabled = Never},
        {.name = "DFDetectAction", .enabled = Never},
    };
    // Static, because the returned span only refers to the rows. Vary runs at the first call, and
    // later calls get the same storage.
    static const std::vector<Setting> settings =
        Vary(OneToneSettings(), changes,
             {"Backing", "SCSIOutline", "MixedScan", "MixedScanType", "DFDetectStatus",
              // Imprinter
              "Endorser", "EndorserStringTag", "EndorserStringEnable", "EndorserString", "EndorserYOffset",
              "EndorserMaxValue", "EndorserType", "EndorserIncStart", "EndorserIncStep",
              "EndorserOrientation", "EndorserSelection", "UIEndorserDirection", "UIEndorserOrientation",
              "EndorserFont", "EndorserFontNarrowVisible"});
    return settings;
}
