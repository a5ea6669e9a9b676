// A USB device that this program has for itself, reached through libusb.
//
//     UsbConnection scanner("/dev/bus/usb/001/004", pipes);
//     scanner.Write(command, {.timeout = 5s});
//     scanner.Read(answer, {.timeout = 5s});
//
// What goes wrong is thrown as a UsbEnd.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/scsi/scsi_unit.h"
#include "platform/scsi/usb_device.h"
#include "platform/system/descriptor.h"

struct libusb_context;
struct libusb_device_handle;

enum class UsbEnd {
    Closed,  // to this user
    Taken,   // by another program
    Gone,
    TimedOut,
    Stopped,
    Halted,  // the device wants no more of this; what comes next may go over
    Failed
};

class UsbConnection {
  public:
    UsbConnection(const std::string& deviceFile, const UsbPipes& pipes);
    ~UsbConnection();
    UsbConnection(const UsbConnection&) = delete;
    UsbConnection& operator=(const UsbConnection&) = delete;

    bool IsThere() const;  // false once the device was unplugged, also when it is back

    // Somebody may have left the pipe halted: a command is sent again then. With the data behind it that is the scanner's
    // answer, who would take them for commands the next time.
    void Write(std::span<const std::uint8_t> data, const Patience& patience, bool isCommand = true);
    // As many bytes as come in one go: a short packet ends it.
    std::size_t Read(std::span<std::uint8_t> data, const Patience& patience);
    std::size_t ReadEvent(std::span<std::uint8_t> data, const Patience& patience);

    // Both sides begin anew: what was on its way is forgotten.
    void Reset();

  private:
    struct Free {
        void operator()(libusb_context* context) const;
        void operator()(libusb_device_handle* device) const;
    };
    struct Moved {
        std::size_t bytes = 0;
        std::optional<UsbEnd> failure{};
    };
    Moved Move(const UsbPipe& pipe, std::span<std::uint8_t> data, const Patience& patience);
    std::size_t TakeLeft(std::span<std::uint8_t> data);

    const Descriptor file_;
    const UsbPipes pipes_;
    std::unique_ptr<libusb_context, Free> context_;
    std::unique_ptr<libusb_device_handle, Free> device_;
    // Devices send whole packets. What a read hasn't asked for is for the next one, as is what came before it gave up.
    std::vector<std::uint8_t> packets_;
    std::span<const std::uint8_t> left_;
    bool endsThere_ = false;  // a short packet came last
};
