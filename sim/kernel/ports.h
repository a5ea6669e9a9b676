// The kernel's own interface to scanners, /dev/sg* and /dev/bus/usb, with simulated scanners behind it.
#pragma once

#include "platform/scsi/scanners.h"
#include "sim/kernel/device_file.h"
#include "sim/scanner.h"

namespace sim {

// `mostAtOnce` are the bytes that the adapter moves with one command.
std::unique_ptr<DeviceFile> PlugIntoScsi(UMockdevTestbed* kernel, const std::shared_ptr<Scanner>& scanner,
                                         const AttachedScanner& attached, std::size_t mostAtOnce);

std::unique_ptr<DeviceFile> PlugIntoUsb(UMockdevTestbed* kernel, const std::shared_ptr<Scanner>& scanner,
                                        const UsbDevice& device);

}  // namespace sim
