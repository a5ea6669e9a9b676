/*
 * Gives the driver the usual settings, from a list built once that outlives the returned span.
 */
#include "drivers/plover/driver.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"
#include "kit/settings/variant.h"

std::span<const Setting> PloverSettings() {
    static const std::vector<Setting> settings = Vary(UsualSettings(), {});
    return settings;
}
