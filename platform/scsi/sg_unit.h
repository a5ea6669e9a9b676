// Scanners that the kernel knows as generic SCSI devices.
#pragma once

#include <vector>

#include "platform/scsi/scanners.h"

// Named after their device files; adapters are counted from 0 in the order of the kernel's hosts. Only
// scanners and processor devices (as some scanners call themselves) are listed: drivers send commands of
// their own to what they find.
std::vector<AttachedScanner> FindScsiScanners();

// While one user's programs use a device, those of others are kept out. False when somebody else has it; the claim goes
// with the file.
bool ClaimForUser(int deviceFile, unsigned user);
