/*
 * Derives the table of settings for one driver from OneToneSettings, by a list of names that it
 * hands to Vary.
 */
#include "drivers/ruvudaz/settings.h"
#include "drivers/bunting/bunting.h"
#include "kit/settings/variant.h"

std::span<const Setting> BuntingSettings() {
    // Built at the first call and kept until the program ends, because the span that is returned
    // only points into it; callers may hold on to it, but own nothing.
    static const std::vector<Setting> settings =
        Vary(OneToneSettings(), {},
             {"Backing", "SCSIOutline", "MixedScan", "MixedScanType", "OverscanEnable", "Overscan",
              // Two sheets at once
              "DFDetectEnable", "DFDetectThicknessEnable", "DFDetectLengthEnable", "DFDetectPaperLength",
              "DFDetectAction", "DFDetectStatus",
              // Imprinter
              "Endorser", "EndorserStringTag", "EndorserStringEnable", "EndorserString", "EndorserYOffset",
              "EndorserMaxValue", "EndorserType", "EndorserIncStart", "EndorserIncStep",
              "EndorserOrientation", "EndorserSelection", "UIEndorserDirection", "UIEndorserOrientation",
              "EndorserFont", "EndorserFontNarrowVisible"});
    return settings;
}
