/*
 * Translates the scan type between a dialog and the driver through one table, read by index in
 * SelectScanType and searched by value in ShowScanType, so the table's order is the dialog's
 * numbering.
 */
#include "drivers/ruvudaz/scan_type.h"

#include <algorithm>

constexpr int scanTypes[] = {scan_type::Automatic, scan_type::Flatbed, scan_type::Feeder, scan_type::BackOnly,
                             scan_type::Duplex};

void rules::SelectScanType(SDKTagBaseC& tag) {
    const TagLong chosen = tag.GetCellLong();
    const bool isKnown = chosen >= 0 && chosen < static_cast<int>(std::size(scanTypes));
    // A number outside the table goes through unchanged.
    tag.Other("ScanType").ForEachElementSetLong(isKnown ? scanTypes[chosen] : chosen);
}

void ShowScanType(SettingOwner& driver) {
    const auto* shown = std::ranges::find(scanTypes, driver.GetTagLong(tag::ScanType));
    if (shown != std::end(scanTypes)) driver.GetTagByName("UIScanType").SetLong(0, shown - scanTypes);
}
