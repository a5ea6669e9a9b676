// The usual settings, and what is special about this scanner.
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"
#include "kit/settings/variant.h"
#include "kit/starter/driver.h"

std::span<const Setting> StarterSettings() {
    static const Setting own[] = {
        {.name = "Threshold", .choice = choice::Range(1, 255, 1, 128), .enabled = IsBitonal, .saved = true},
    };
    static const std::vector<Setting> settings = Vary(UsualSettings(), own);
    return settings;
}
