// Dialogs number the scan types without gaps: "UIScanType" stands for "ScanType" there.
#pragma once

#include "kit/settings/setting_owner.h"

namespace rules {
void SelectScanType(SDKTagBaseC& tag);  // of the dialog
}
void ShowScanType(SettingOwner& driver);  // in the dialog; one without a number there stays as it is
