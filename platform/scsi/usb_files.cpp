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
        return Moved(scanner_.device->ReadRaw({reinterpret_cast<std::uint8_t*>(buffer.data()), buffer.size()},
                                              NewStop()));
    }
    Result Write(std::span<const std::byte> data) override {
        return Moved(scanner_.device->WriteRaw(
            {reinterpret_cast<const std::uint8_t*>(data.data()), data.size()}, NewStop()));
    }

    Result Control(DWORD code, std::span<const std::byte>, std::span<std::byte> output) override {
        if (code == usbfile::GetDescriptor)
            return Answer(UsbFileDescriptor{.vendor = scanner_.usb.vendor, .product = scanner_.usb.product},
                          output);
        if (code != usbfile::ReadEvent) return {ERROR_INVALID_FUNCTION, 0};
        std::array<std::uint8_t, 8> event{};
        scanner_.device->ReadEvent(event);
        return Answer(event, output);
    }

  private:
    // A scanner that gives or takes nothing isn't there or isn't asked to.
    static Result Moved(std::size_t count) {
        return {count > 0 ? DWORD{ERROR_SUCCESS} : DWORD{ERROR_NOT_READY}, static_cast<DWORD>(count)};
    }

    template <typename Record>
    static Result Answer(const Record& record, std::span<std::byte> output) {
        if (output.size() < sizeof record) return {ERROR_INSUFFICIENT_BUFFER, 0};
        std::memcpy(output.data(), &record, sizeof record);
        return {ERROR_SUCCESS, sizeof record};
    }

    const AttachedScanner scanner_;
};

std::shared_ptr<Device> OpenUsbFile(int number) {
    for (AttachedScanner& scanner : ListScanners())
        if (scanner.bus == ScannerBus::Usb && number-- == 0)
            return std::make_shared<UsbFile>(std::move(scanner));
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
