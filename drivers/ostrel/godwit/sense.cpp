// What only the s755 reports.
#include "drivers/ostrel/godwit/driver.h"

std::span<const SenseRow<OstrelDeviceC>> GodwitSense() {
    // The rows are static, so that the span handed out outlives the call; the first call builds
    // them.
    static const auto rows = OwnRowsFirst<OstrelDeviceC>(
        {
            {6, 0x80, 0x00, error::SavesEnergy},
            {6, 0x80, {0x01, 0x02}, error::LampsAreCold},
            {9, 0x81, 0x01, error::LampsUnsteady},
        },
        FeederSense());
    return rows;
}
