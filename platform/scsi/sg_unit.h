// Scanners that the kernel knows as generic SCSI devices.
#pragma once

#include <string>
#include <vector>

#include "platform/scsi/scanners.h"

// Named after their device files; adapters have numbers that last (lasting_numbers.h). Only
// scanners and processor devices (as some scanners call themselves) are listed: drivers send commands of
// their own to what they find.
std::vector<AttachedScanner> FindScsiScanners();

// The kernel looks at a parallel bus when its adapter starts, and then only when root tells it to.
void LookForScsiScannersAnew();
// ... which is this. Empty: there is no such bus, or this user may do it.
std::string CommandThatSearchesBus();

// While programs use a device, those are kept out that don't hear of their scans: of other users, or with another root
// folder. False when such a one has it; the claim goes with the file.
bool ClaimForUser(int deviceFile, unsigned user, const std::string& rootFolder);
// Keeps out this user's other programs, too: this one works for somebody else.
void ClaimScannersAlone();
