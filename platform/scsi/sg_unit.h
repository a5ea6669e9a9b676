// Scanners that the kernel knows as generic SCSI devices.
#pragma once

#include <string>
#include <vector>

#include "platform/scsi/scanners.h"

// Named after their device files; adapters are counted from 0 in the order of the kernel's hosts. Only
// scanners and processor devices (as some scanners call themselves) are listed: drivers send commands of
// their own to what they find.
std::vector<AttachedScanner> FindScsiScanners();

// While programs use a device, those are kept out that don't hear of their scans: of other users, or with another root
// folder. False when such a one has it; the claim goes with the file.
bool ClaimForUser(int deviceFile, unsigned user, const std::string& rootFolder);
