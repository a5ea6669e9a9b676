/*
 * Makes the list of scanners anew each time it is asked for, under one lock: first the simulated
 * ones of scanners.ini, then those on SCSI, on USB and of other computers. A found scanner that
 * was in the previous list is recognised by its file and keeps its device object, so users of that
 * device go on sharing it. Simulated scanners take the lowest adapter numbers and the kernel's
 * move up behind them. FindReplacement relies on this list to tell a new device from the lost one
 * at the same address.
 */
#include "platform/scsi/scanners.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <mutex>
#include <utility>

#include "platform/scsi/lasting_numbers.h"
#include "platform/scsi/sg_unit.h"
#include "platform/scsi/shared_scanners.h"
#include "platform/scsi/usb_unit.h"
#include "platform/system/ini.h"
#include "platform/system/lasting.h"
#include "platform/system/module.h"
#include "platform/system/text.h"

namespace {

// The lock guards both other fields; Look expects its caller to hold it.
struct Scanners {
    std::mutex lock;
    std::vector<AttachedScanner> attached;
    int simulatedAdapters = 0;  // before those of the kernel
};

Scanners& State() {
    static Lasting<Scanners> state;
    return *state;
}

std::shared_ptr<ScsiUnit> OpenSimulatedScanner(const AttachedScanner& scanner) {
    // Loaded when the first simulated scanner is asked for, and only once: a failure is remembered
    // too, and simulated scanners then have no device.
    static const HMODULE simulator = LoadLibrary(simulatorModule);
    static const auto open =
        simulator ? FindExport<OpenSimulatedScannerFunction>(simulator, simulatorExport) : nullptr;
    return open ? open(scanner) : nullptr;
}

std::optional<UsbDevice> ParseUsbDevice(const std::string& text) {
    UsbDevice device;
    int end = 0;
    // %n stores how many characters were read and doesn't count in the result. "USB F001:0843"
    // gives 2 and 13, its full length; with one more digit the end stays 13 but the size is 14, so
    // the text is refused.
    const int found = std::sscanf(text.c_str(), "USB %4hx:%4hx%n", &device.vendor, &device.product, &end);
    if (found != 2 || end != static_cast<int>(text.size())) return {};
    device.Describe();
    return device;
}

// The section's scanner, without a device when the connection makes no sense.
AttachedScanner ReadSection(const std::string& name) {
    // StillImage is the starting value, so that connection needs no branch of its own below.
    AttachedScanner scanner{.name = name, .bus = ScannerBus::StillImage};
    scanner.highSpeed = GetPrivateProfileInt(name.c_str(), "HighSpeed", 1, scannersFile) != 0;
    const std::string connection = ReadIniText(name.c_str(), "Connection", "", scannersFile);
    if (EqualNoCase(connection, "Network")) {
        scanner.bus = ScannerBus::Network;
    } else if (auto usb = ParseUsbDevice(connection)) {
        scanner.bus = ScannerBus::Usb;
        scanner.usb = std::move(usb);
    } else if (!EqualNoCase(connection, "Still Image")) {
        const auto address = ParseScannerAddress(connection);
        if (!address) return scanner;
        scanner.bus = ScannerBus::Scsi;
        scanner.address = *address;
    }
    // Comes last because the simulator is handed the whole record, with bus, address and USB
    // numbers filled in.
    scanner.device = OpenSimulatedScanner(scanner);
    return scanner;
}

void Look(Scanners& state) {
    // The old list lives until the end of this function, and with it the devices that may be taken
    // over.
    const std::vector<AttachedScanner> known = std::exchange(state.attached, {});
    std::vector<AttachedScanner>& found = state.attached;
    // A reference: what is counted here stays in the state for CountAdapters.
    int& freeAdapter = state.simulatedAdapters = 0;
    for (const std::string& name : ReadIniSections(scannersFile)) {
        AttachedScanner scanner = ReadSection(name);
        if (!scanner.device) continue;
        // One above the highest adapter in use: "SCSI 0-3" and "SCSI 2-5" leave 3 as the first
        // free one.
        if (scanner.bus == ScannerBus::Scsi) freeAdapter = std::max(freeAdapter, scanner.address.adapter + 1);
        found.push_back(std::move(scanner));
    }
    // Puts the known device in place of the one just made for the same file.
    const auto add = [&](AttachedScanner& scanner) {
        const auto same = std::ranges::find(known, scanner.file, &AttachedScanner::file);
        if (same != known.end()) scanner.device = same->device;
        found.push_back(std::move(scanner));
    };
    for (AttachedScanner& scanner : FindScsiScanners()) {
        // Possible only after all sections were read: with 3 as the first free adapter, the
        // kernel's 0 becomes 3.
        scanner.address.adapter += freeAdapter;
        add(scanner);
    }
    std::ranges::for_each(FindUsbScanners(), add);
    std::ranges::for_each(FindNetworkScanners(), add);
}

bool Take(std::string_view& text, char character) {
    const bool there = text.starts_with(character);
    if (there) text.remove_prefix(1);
    return there;
}

// Takes digits only, no sign or space before them, and fails when there are none. The low eight
// bits are kept, so 259 gives 3.
bool TakeNumber(std::string_view& text, int& number) {
    unsigned value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    text.remove_prefix(static_cast<std::size_t>(end - text.data()));
    number = static_cast<std::uint8_t>(value);
    return error == std::errc();
}

}  // namespace

std::optional<ScannerAddress> ParseScannerAddress(std::string_view text) {
    constexpr std::string_view prefix = "SCSI ";
    if (!text.starts_with(prefix)) return {};
    text.remove_prefix(prefix.size());

    ScannerAddress address;
    // The first number counts as the target until a '-' shows that it was the adapter. "SCSI
    // 1-3:2" sets target 1, moves it to adapter, then reads target 3 and unit 2.
    if (!TakeNumber(text, address.target)) return {};
    if (Take(text, '-')) {
        address.adapter = address.target;
        if (!TakeNumber(text, address.target)) return {};
    }
    // Without a colon the unit stays 0; a colon without a number is refused.
    if (Take(text, ':') && !TakeNumber(text, address.unit)) return {};
    if (!text.empty()) return {};
    return address;
}

// Leaves out adapter 0, which ParseScannerAddress assumes when none is given: adapter 0, target 3
// is "SCSI 3".
std::string ScannerAddressText(const ScannerAddress& address, bool withUnit) {
    std::string text = "SCSI ";
    if (address.adapter != 0) text += std::to_string(address.adapter) + '-';
    text += std::to_string(address.target);
    if (withUnit) text += ':' + std::to_string(address.unit);
    return text;
}

// Returns a copy, which can be used without the lock but shares the devices.
std::vector<AttachedScanner> ListScanners() {
    Scanners& state = State();
    const std::lock_guard lock(state.lock);
    Look(state);
    return state.attached;
}

// Doesn't look again: the simulated part is that of the last ListScanners, 0 before the first.
int CountAdapters() {
    Scanners& state = State();
    const std::lock_guard lock(state.lock);
    return state.simulatedAdapters + CountLastingNumbers(adapterNumbers);
}

// Takes the lock through ListScanners, so it mustn't be called with the lock held. A scanner that
// never went away still has the lost device and doesn't count.
std::shared_ptr<ScsiUnit> FindReplacement(const ScannerAddress& address,
                                          const std::shared_ptr<ScsiUnit>& lost) {
    for (const AttachedScanner& scanner : ListScanners())
        if (scanner.bus == ScannerBus::Scsi && scanner.address == address && scanner.device != lost)
            return scanner.device;
    return nullptr;
}
