/*
 * Finds the USB devices that have a scanner's pipes and answers questions from their descriptors.
 * ListUsbDevices fills a UsbDevice from sysfs; for a simulated one Describe writes the same kind
 * of bytes, once its numbers are set and before its pipes or descriptors are asked for. FindPipes
 * and Descriptor read that one array, so both kinds are treated alike: 18 bytes for the device,
 * then the configuration with its interfaces and pipes. Texts are built from the string fields
 * instead.
 */
#include "platform/scsi/usb_device.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <span>

#include "platform/system/text.h"

namespace {

enum DescriptorType : std::uint8_t {
    DeviceType = 1,
    ConfigurationType = 2,
    TextType = 3,
    InterfaceType = 4,
    PipeType = 5
};
constexpr std::size_t deviceLength = 18, textIndexes = 14;  // of maker, product and serial number
enum InterfaceClass : std::uint8_t { StillImage = 6, Own = 0xFF };

constexpr std::uint8_t Low(int word) {
    return static_cast<std::uint8_t>(word);
}
constexpr std::uint8_t High(int word) {
    return static_cast<std::uint8_t>(word >> 8);
}

// "PV" becomes 6, 3, 0x50, 0, 0x56, 0: a header of two bytes, then the units, low byte first. The
// length is a single byte, which limits a text to 126 units.
std::vector<std::uint8_t> TextDescriptor(std::u16string_view text) {
    std::vector<std::uint8_t> found{Low(static_cast<int>(2 + 2 * text.size())), TextType};
    for (const char16_t unit : text) found.insert(found.end(), {Low(unit), High(unit)});
    return found;
}

}  // namespace

void UsbDevice::Describe() {
    // The 39 is the sum of the records from the configuration on: 9 + 9 + 3 * 7. Another pipe
    // makes it 46, and the 3 in the interface's record 4.
    constexpr std::uint8_t configurationLength = 39, ownPower = 0xC0, eventInterval = 16;
    const int packet = isFast ? 512 : 64;
    descriptors.clear();
    const auto add = [&](DescriptorType type, std::initializer_list<std::uint8_t> rest) {
        descriptors.insert(descriptors.end(), {static_cast<std::uint8_t>(2 + rest.size()), type});
        descriptors.insert(descriptors.end(), rest);
    };
    // The 1, 2, 3 near the end are the text numbers, which Descriptor looks up at bytes 14 to 16.
    add(DeviceType,
        {0, 2, 0, 0, 0, 64, Low(vendor), High(vendor), Low(product), High(product), 0, 1, 1, 2, 3, 1});
    add(ConfigurationType, {configurationLength, 0, 1, 1, 0, ownPower, 0});
    add(InterfaceType, {0, 0, 3, Own, 0, 0, 0});
    add(PipeType, {0x81, UsbPipe::Bulk, Low(packet), High(packet), 0});
    add(PipeType, {0x02, UsbPipe::Bulk, Low(packet), High(packet), 0});
    add(PipeType, {0x83, UsbPipe::Event, 8, 0, eventInterval});
}

std::string UsbDevice::FullName() const {
    // Maker "Valdo" and name "PV-3688" give "Valdo PV-3688", while a name "VALDO PV-3688" stays as
    // it is.
    const bool isWhole = maker.empty() || EqualNoCase(name.substr(0, maker.size()), maker);
    return isWhole ? name : maker + " " + name;
}

// Each descriptor begins with its length and its type. Pipes stand behind their interface.
std::optional<UsbPipes> UsbDevice::FindPipes() const {
    std::optional<UsbPipes> found;
    bool isWanted = false;
    // A length below 2 ends the walk, since 0 would keep it on the spot. One that runs past the
    // end is cut to what is left.
    for (std::span<const std::uint8_t> left = descriptors; left.size() >= 2 && left[0] >= 2;
         left = left.subspan(std::min<std::size_t>(left[0], left.size()))) {
        const auto is = [&](DescriptorType type, std::size_t length) {
            return left[1] == type && left[0] >= length && left.size() >= length;
        };
        if (is(InterfaceType, 9)) {
            // The interface before this one had both pipes and is taken. Otherwise `found` starts
            // anew, so that pipes of two interfaces don't mix.
            if (found && found->in.address && found->out.address) break;
            isWanted = left[3] == 0 && (left[5] == StillImage || left[5] == Own);  // of its first setting
            found = UsbPipes{.interface = left[2]};
        } else if (is(PipeType, 7) && isWanted) {
            // The packet size is in the low 11 bits: 0x1400 gives 1024.
            const UsbPipe pipe{.address = left[2],
                               .kind = static_cast<UsbPipe::Kind>(left[3] & 3),
                               .packet = static_cast<std::uint16_t>((left[4] | left[5] << 8) & 0x7FF),
                               .interval = left[6]};
            if (pipe.kind == UsbPipe::Event && pipe.IsFromDevice()) found->event = pipe;
            if (pipe.kind == UsbPipe::Bulk) (pipe.IsFromDevice() ? found->in : found->out) = pipe;
        }
    }
    // A packet size of 0 is refused, as UsbConnection::Read divides by it.
    const bool hasBoth = found && found->in.packet && found->out.packet;
    return hasBoth ? found : std::nullopt;
}

std::vector<std::uint8_t> UsbDevice::Descriptor(std::uint8_t type, std::uint8_t index) const {
    if (descriptors.size() < deviceLength) return {};
    const auto end = descriptors.begin() + deviceLength;
    if (type == DeviceType) return {descriptors.begin(), end};
    if (type == ConfigurationType) return {end, descriptors.end()};
    if (type != TextType) return {};
    if (index == 0) return TextDescriptor(u"\x0409");  // the one language that there is
    const std::string* const texts[] = {&maker, &name, &serialNumber};
    const auto indexes = std::span(descriptors).subspan(textIndexes, std::size(texts));
    // The number is sought among the device's own three: if they are 5, 0 and 7, then 7 gives
    // serialNumber. A 0 there means no text and can't match, since index 0 was answered above.
    const auto place = std::ranges::find(indexes, index) - indexes.begin();
    if (place == std::size(texts) || texts[place]->empty()) return {};
    return TextDescriptor(Widen(*texts[place]));
}

// Everybody may read this, also of devices that are closed to him.
std::vector<UsbDevice> ListUsbDevices() {
    namespace fs = std::filesystem;
    constexpr int highSpeed = 480;  // Mbit/s
    std::vector<UsbDevice> found;
    std::error_code none;
    // With the error code, a missing directory gives an empty list and no exception.
    for (const auto& entry : fs::directory_iterator("/sys/bus/usb/devices", none)) {
        const auto read = [&](const char* name) {
            std::ifstream file(entry.path() / name, std::ios::binary);
            return std::string(std::istreambuf_iterator(file), {});
        };
        const auto line = [&](const char* name) {
            const std::string text = read(name);
            return text.substr(0, text.find('\n'));
        };
        const auto number = [&](const char* name, int base) {
            return std::strtol(read(name).c_str(), nullptr, base);
        };
        const std::string descriptors = read("descriptors");
        UsbDevice device{.descriptors = {descriptors.begin(), descriptors.end()}};
        // Interfaces such as "1-2:1.0" are listed here too. They have no descriptors file, which
        // reads as empty, and so drop out.
        if (!device.FindPipes()) continue;
        char file[40];
        std::snprintf(file, sizeof file, "/dev/bus/usb/%03ld/%03ld", number("busnum", 10),
                      number("devnum", 10));
        device.port = entry.path().filename();
        device.file = file;
        device.vendor = static_cast<std::uint16_t>(number("idVendor", 16));
        device.product = static_cast<std::uint16_t>(number("idProduct", 16));
        device.isFast = number("speed", 10) >= highSpeed;
        device.maker = line("manufacturer");
        device.name = line("product");
        device.serialNumber = line("serial");
        found.push_back(std::move(device));
    }
    // The numbers are padded to three digits, so the order of the text is theirs: 001/009 comes
    // before 001/010.
    std::ranges::sort(found, {}, &UsbDevice::file);
    return found;
}
