// What only the production scanners report.
#include "drivers/ostrel/dunlin/driver.h"

std::span<const SenseRow<OstrelDeviceC>> DunlinSense() {
    // The table is static because the caller gets a span, which only points at the rows and
    // doesn't keep them alive.
    static const auto rows = OwnRowsFirst<OstrelDeviceC>(
        {
            {6, 0x80, 0x00, error::SavesEnergy},
            {6, 0x80, 0x01, error::LampsAreCold},
            {6, 0x80, 0x02, error::WarmsForCalibration},
            {6, 0x80, 0x04, error::WasReset},
        },
        FeederSense());
    return rows;
}
