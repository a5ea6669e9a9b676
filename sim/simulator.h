// The simulated scanners of this process, and how a test makes one:
//
//     auto scanner = sim::AddScanner("Front desk", {{"Profile", "basic"},
//                                                   {"Connection", "SCSI 3"},
//                                                   {"Paper", "letter*3, cheque"}});
//     scanner->FailPage(2, sim::Trouble::Jam);
//
// Drivers find it like any other at its connection.
#pragma once

#include <map>

#include "platform/scsi/scanners.h"
#include "sim/scanner.h"

namespace sim {

// Writes the scanner's section into scanners.ini. Call it before the first driver looks for scanners.
std::shared_ptr<Scanner> AddScanner(const std::string& name,
                                    const std::map<std::string, std::string>& settings);

// The one scanner of a section; null when its profile doesn't exist.
std::shared_ptr<Scanner> FindScanner(const std::string& name);

// What simkernel.dll exports under this name: plugs a scanner into the kernel that umockdev plays, or out. False: the kernel
// has no place for it.
inline constexpr char kernelModule[] = "simkernel.dll";
inline constexpr char kernelExport[] = "ConnectToKernel";
using ConnectToKernelFunction = bool(const AttachedScanner& scanner, const std::shared_ptr<Scanner>& device);

}  // namespace sim
