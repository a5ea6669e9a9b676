// The scanners of this machine: those that the kernel knows (/dev/sg*, /dev/bus/usb), simulated ones, and those that other
// computers share (shared_scanners.h).
//
// Simulated scanners are named in scanners.ini, a section each:
//
//     [TK-36a]                    the name under which Still Image lists it
//     Connection=SCSI 0-3         adapter and target; or Still Image, Network, USB F001:0843 (maker and product)
//     HighSpeed=1                 Still Image: large transfers, no INQUIRY before use
//     Profile=kestrel             its family; this and the rest is for the simulator (sim/README.md)
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/scsi/scsi_unit.h"
#include "platform/scsi/usb_device.h"

enum class ScannerBus { Scsi, StillImage, Network, Usb };

struct ScannerAddress {
    int adapter = 0;
    int target = 0;
    int unit = 0;
    auto operator<=>(const ScannerAddress&) const = default;
};

// "SCSI 3" (target), "SCSI 1-3" (adapter, target), either with a unit behind it: "SCSI 1-3:2".
std::optional<ScannerAddress> ParseScannerAddress(std::string_view text);
std::string ScannerAddressText(const ScannerAddress& address, bool withUnit);

struct AttachedScanner {
    std::string name;
    ScannerBus bus = ScannerBus::Scsi;
    ScannerAddress address{};  // on a SCSI bus
    std::shared_ptr<ScsiUnit> device{};
    bool highSpeed = true;
    std::string file{};              // the kernel's, or that of another computer; simulated ones have none
    std::optional<UsbDevice> usb{};  // what programs find that look for its numbers
    std::string driver{};            // at another computer: who has shared it there, and alone can use it
};

// Who is there now. Those that stay keep their device and their address while others come and go.
std::vector<AttachedScanner> ListScanners();
int CountAdapters();  // also those that have gone, and may come back

// One on a SCSI bus that was unplugged and is back: another device at the same place. Null: it isn't.
std::shared_ptr<ScsiUnit> FindReplacement(const ScannerAddress& address,
                                          const std::shared_ptr<ScsiUnit>& lost);

// What the simulator's module (simscan.dll) exports under this name: the device of a section of scanners.ini, which has the
// scanner's name.
inline constexpr char simulatorModule[] = "simscan.dll";
inline constexpr char simulatorExport[] = "OpenSimulatedScanner";
using OpenSimulatedScannerFunction = std::shared_ptr<ScsiUnit>(const AttachedScanner& scanner);
inline constexpr char scannersFile[] = "scanners.ini";
