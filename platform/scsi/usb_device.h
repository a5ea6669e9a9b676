// What a USB device tells everybody of itself.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct UsbPipe {
    enum Kind : std::uint8_t { Bulk = 2, Event = 3 };

    std::uint8_t address = 0;
    Kind kind = Bulk;
    std::uint16_t packet = 0;  // bytes at once
    std::uint8_t interval = 0;

    bool IsFromDevice() const { return (address & 0x80) != 0; }
};

// The pipes through which a scanner is spoken to.
struct UsbPipes {
    int interface = 0;
    UsbPipe in{}, out{};
    std::optional<UsbPipe> event{};
};

struct UsbDevice {
    std::string port{}, file{};  // "1-2", "/dev/bus/usb/001/004"; empty when it is simulated
    std::uint16_t vendor = 0, product = 0;
    bool isFast = true;
    std::string maker{}, name{}, serialNumber{};
    std::vector<std::uint8_t> descriptors{};  // its own and that of its configuration

    void Describe();  // a simulated one, by its numbers

    std::string FullName() const;               // as drivers know it: "Valdo PV-3688"
    std::optional<UsbPipes> FindPipes() const;  // nothing: it is no scanner
    // As the device gives it: 1 its own, 2 that of its configuration, 3 a text. Empty when there is none.
    std::vector<std::uint8_t> Descriptor(std::uint8_t type, std::uint8_t index) const;
};

// Those that are plugged in and have the pipes of a scanner.
std::vector<UsbDevice> ListUsbDevices();
