// Scanners on USB.
#pragma once

#include <vector>

#include "platform/scsi/scanners.h"

// All that have the pipes of one. Those whose way of speaking is known stand there as drivers know them, on Still Image.
std::vector<AttachedScanner> FindUsbScanners();
