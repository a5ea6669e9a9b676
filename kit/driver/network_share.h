// What the settings of the network manager (kit/dialogs/network.rc) offer. A driver whose scanner can be shared has
// "NetworkAddShareName" and "NetworkAddTimeout", too.
#pragma once

#include "kit/settings/setting.h"

SDKChoiceBaseC LocalScanners(SDKTagBaseC& tag);  // "NetworkLocalConfig": "TS-20 on SCSI 2"
SDKChoiceBaseC SharedScanners(
    SDKTagBaseC& tag);  // "NetworkSharedConfig": the names that this driver has shared
