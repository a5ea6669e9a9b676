/*
 * Offers the USB scanners as files named Usbscan0 to Usbscan50. The names are registered when the
 * program starts, but OpenUsbFile looks for the scanner when one is opened. Read, Write and
 * ReadEvent of a UsbFile go through NewPatience, which takes hold of the scanner and gives the
 * call its own stop token, and Moved turns a count or its absence into a Windows error. Questions
 * about version, pipes and descriptors are answered without taking hold of the scanner.
 */
#include "platform/scsi/usb_files.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "platform/scsi/scanners.h"
#include "platform/scsi/stoppable_device.h"
#include "platform/system/errors.h"

namespace {

constexpr int fileCount = 51;

class UsbFile final : public StoppableDevice {
  public:
    explicit UsbFile(AttachedScanner scanner) : scanner_(std::move(scanner)) {}

    Result Read(std::span<std::byte> buffer) override {
        const Patience patience = NewPatience();
        const auto bytes = std::span(reinterpret_cast<std::uint8_t*>(buffer.data()), buffer.size());
        return Moved(scanner_.device->ReadRaw(bytes, patience), patience);
    }
    Result Write(std::span<const std::byte> data) override {
        const Patience patience = NewPatience();
        const auto bytes = std::span(reinterpret_cast<const std::uint8_t*>(data.data()), data.size());
        const std::size_t count = scanner_.device->WriteRaw(bytes, patience);
        // No byte taken counts as a failure: without a count, Moved tells a stop from a scanner
        // that isn't ready.
        return Moved(count > 0 ? std::optional(count) : std::nullopt, patience);
    }

    // This code has no case in Control, which would answer it with ERROR_INVALID_FUNCTION.
    bool IsCancel(DWORD code) const override { return code == usbfile::CancelTransfers; }
    Result Control(DWORD code, std::span<const std::byte> input, std::span<std::byte> output) override {
        switch (code) {
            case usbfile::GetVersion: return Answer(std::array<DWORD, 3>{1, 0, 0}, output);
            case usbfile::ReadEvent: return ReadEvent(output);
            case usbfile::GetChannel: return GetChannel(output);
            case usbfile::GetDescriptor:
                return Answer(UsbFileDescriptor{.vendor = usb_.vendor, .product = usb_.product}, output);
            case usbfile::GetUsbDescriptor: return GetUsbDescriptor(input, output);
            case usbfile::GetPipes: return GetPipes(output);
            default: return {ERROR_INVALID_FUNCTION, 0};
        }
    }

  private:
    // From here on other programs are kept away.
    Patience NewPatience() {
        constexpr std::chrono::minutes longest(2);
        // Taken by the first call that needs the scanner and kept until the file object is gone.
        if (!hold_) hold_ = scanner_.device->Hold();
        // NewStop replaces the source, so a Cancel that ended an earlier call doesn't end this
        // one.
        return {.timeout = longest, .stop = NewStop()};
    }

    // A scanner that gives or takes nothing isn't there or isn't asked to.
    static Result Moved(std::optional<std::size_t> count, const Patience& patience) {
        // Looked at first: bytes that went over are reported even if a stop came meanwhile.
        if (count) return {ERROR_SUCCESS, static_cast<DWORD>(*count)};
        return {patience.stop.stop_requested() ? ERROR_OPERATION_ABORTED : ERROR_NOT_READY, 0};
    }

    Result ReadEvent(std::span<std::byte> output) {
        const Patience patience = NewPatience();
        std::array<std::uint8_t, 8> event{};
        const bool hasCome = scanner_.device->ReadEvent(event, patience);
        return hasCome ? Answer(event, output) : Moved({}, patience);
    }

    Result GetChannel(std::span<std::byte> output) const {
        const UsbPipes pipes = usb_.FindPipes().value_or(UsbPipes{});
        return Answer(UsbFileChannel{.event = pipes.event ? pipes.event->packet : DWORD{0},
                                     .read = pipes.in.packet,
                                     .write = pipes.out.packet},
                      output);
    }

    Result GetPipes(std::span<std::byte> output) const {
        UsbFilePipes answer;
        const auto add = [&](const UsbPipe& pipe) {
            answer.pipes[answer.count++] = {pipe.packet, pipe.address, pipe.interval, pipe.kind};
        };
        if (const auto pipes = usb_.FindPipes()) {
            // The order is fixed: in, out, event. Without an event pipe the count is 2.
            add(pipes->in);
            add(pipes->out);
            if (pipes->event) add(*pipes->event);
        }
        return Answer(answer, output);
    }

    Result GetUsbDescriptor(std::span<const std::byte> input, std::span<std::byte> output) const {
        UsbFileRequest request;
        if (input.size() < sizeof request) return {ERROR_INVALID_PARAMETER, 0};
        std::memcpy(&request, input.data(), sizeof request);
        const std::vector<std::uint8_t> found = usb_.Descriptor(request.type, request.index);
        if (found.empty()) return {ERROR_NOT_READY, 0};
        // A short output is good here, unlike in Answer: a program can ask for the first 9 bytes
        // of a configuration, learn the whole length from them and ask again.
        const std::size_t size = std::min(found.size(), output.size());
        std::memcpy(output.data(), found.data(), size);
        return {ERROR_SUCCESS, static_cast<DWORD>(size)};
    }

    // Gives the whole record or nothing. It is copied as raw bytes, so it must be a plain one.
    template <typename Record>
    static Result Answer(const Record& record, std::span<std::byte> output) {
        if (output.size() < sizeof record) return {ERROR_INSUFFICIENT_BUFFER, 0};
        std::memcpy(output.data(), &record, sizeof record);
        return {ERROR_SUCCESS, sizeof record};
    }

    const AttachedScanner scanner_;
    // Needs scanner_ declared before it and `usb` set, which OpenUsbFile checks.
    const UsbDevice& usb_ = *scanner_.usb;
    std::shared_ptr<const void> hold_;
};

std::shared_ptr<Device> OpenUsbFile(int number) {
    for (AttachedScanner& scanner : ListScanners())
        if (scanner.usb && number-- == 0) return std::make_shared<UsbFile>(std::move(scanner));
    SetLastError(ERROR_FILE_NOT_FOUND);
    return nullptr;
}

// Known before anybody asks for a scanner, so that programs find them with CreateFile alone.
const bool registered = [] {
    for (int number = 0; number < fileCount; ++number)
        RegisterDevice("Usbscan" + std::to_string(number), [number] { return OpenUsbFile(number); });
    return true;
}();

}  // namespace
