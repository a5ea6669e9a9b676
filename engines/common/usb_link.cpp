/*
 * Sends commands to a scanner through the files of the Windows USB scanner driver. Run takes the
 * lock and calls Exchange, which opens the device, writes the command, moves the data, reads the
 * status and, if that asks for it, fetches the sense data with a nested Exchange. The outcome is
 * left in `report` and missing_, which Run then judges. The path that was found last is kept in
 * path_, so a search is needed only when that fails.
 */
#include "engines/common/usb_link.h"

#include <algorithm>
#include <utility>

#include "platform/scsi/usb_files.h"
#include "platform/system/files.h"

namespace {

enum Errors {
    NoDevice = 129,
    NoReport = 123,
    BadStatus = 154,
    ShortRead = 157,
    ShortWrite = 163,
    Failed = 250
};
enum Status { Good = 0, CheckCondition = 2 };
constexpr int requestSense = 0x03;

}  // namespace

// An open device that closes itself. Its handle is overlapped, so reads, writes and controls go
// through the link's Transfer, which gets an OVERLAPPED for them and tells how many bytes were
// done.
class UsbLink::File {
  public:
    // Shared, because Exchange opens the device a second time for sense data while its first
    // handle is still open.
    File(const UsbLink& link, const std::string& path)
        : link_(link),
          handle_(CreateFile(path.c_str(), GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE,
                             nullptr, OPEN_EXISTING, FILE_FLAG_OVERLAPPED, 0)) {}
    ~File() {
        if (*this) CloseHandle(handle_);
    }
    File(const File&) = delete;
    File& operator=(const File&) = delete;
    // CreateFile reports failure with INVALID_HANDLE_VALUE, not with null.
    explicit operator bool() const { return handle_ != INVALID_HANDLE_VALUE; }

    void Write(std::span<const std::uint8_t> data) {
        DWORD done = 0;
        const BOOL isDone = link_.Transfer(handle_, done, [&](OVERLAPPED* transfer) {
            return WriteFile(handle_, data.data(), static_cast<DWORD>(data.size()), nullptr, transfer);
        });
        if (!isDone) throw EngineError{Failed};
        if (done != data.size()) throw EngineError{ShortWrite};
    }
    std::size_t Read(std::span<std::uint8_t> data) {  // may bring less
        DWORD done = 0;
        const BOOL isDone = link_.Transfer(handle_, done, [&](OVERLAPPED* transfer) {
            return ReadFile(handle_, data.data(), static_cast<DWORD>(data.size()), nullptr, transfer);
        });
        // A failed read counts as 0 bytes instead of throwing: the loop in Exchange then ends, and
        // the status is still read.
        return isDone ? done : 0;
    }
    template <typename Answer>
    bool Control(DWORD code, Answer& answer, DWORD longest = INFINITE) {
        DWORD done = 0;
        const auto begin = [&](OVERLAPPED* transfer) {
            return DeviceIoControl(handle_, code, nullptr, 0, &answer, sizeof(answer), nullptr, transfer);
        };
        return link_.Transfer(handle_, done, begin, longest);
    }

  private:
    const UsbLink& link_;
    const HANDLE handle_;
};

UsbLink::UsbLink(std::vector<UsbProduct> products, const Habits& habits, std::atomic<int>& lastError)
    : CommandLink(engine::usualQualifier, habits.formatBytes),
      products_(std::move(products)),
      habits_(habits),
      lastError_(lastError) {}

void UsbLink::Find() {
    const std::lock_guard lock(exchange_);
    // The file closes again at once; what remains is path_, or NoDevice is thrown.
    Open();
}

void UsbLink::Replace(std::size_t index, UsbProduct product) {
    products_.at(index) = product;
    // The old path may belong to a product that is no longer wanted, so the next Open searches
    // again.
    path_.clear();
}

// The scanner that was found, or the first one when that has gone.
UsbLink::File UsbLink::Open() {
    constexpr int mostFiles = 50;
    // -1 stands for the remembered path, which is skipped while empty; then come the numbers 0 to
    // 50.
    for (int number = -1; number <= mostFiles; ++number) {
        const std::string path = number < 0 ? path_ : "\\\\.\\USBSCAN" + std::to_string(number);
        if (path.empty()) continue;
        UsbFileDescriptor descriptor;
        {
            // Its block closes this handle before the path is opened anew for the caller.
            File file(*this, path);
            if (!file || !file.Control(usbfile::GetDescriptor, descriptor)) continue;
        }
        if (std::ranges::find(products_, UsbProduct{descriptor.vendor, descriptor.product}) ==
            products_.end())
            continue;
        path_ = path;
        return {*this, path};
    }
    path_.clear();
    throw EngineError{NoDevice};
}

// The kernel asks a device for its events four times a second or more often.
std::array<std::uint8_t, 8> UsbLink::ReadEvent() {
    constexpr DWORD longest = 300;  // milliseconds
    const std::lock_guard lock(exchange_);
    std::array<std::uint8_t, 8> event{};
    // The result isn't looked at: if no event comes in time, the zeros from above are returned.
    Open().Control(usbfile::ReadEvent, event, longest);
    return event;
}

// The first command after a scanner was switched on only hears of that.
void UsbLink::Run(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Way way) {
    constexpr int unitAttention = 6;
    const std::lock_guard lock(exchange_);
    Exchange(command, data, way);
    // Repeated once at most. A second attention stays in `report` for the caller to judge.
    if (report.key == unitAttention) Exchange(command, data, way);
    // Reached when Exchange hasn't thrown, so less data than asked for came without a reason
    // given.
    if (missing_ != 0) throw EngineError{ShortRead};
    // Cleared after success alone; a command that throws leaves the earlier error in place.
    lastError_ = 0;
}

// A transfer of whole packets waits for one more, so the last byte comes with the next piece.
std::size_t UsbLink::PieceOf(std::size_t size) const {
    constexpr std::size_t longest = 65536, packet = 64;
    if (!habits_.hasStatusByte) return size;
    size = std::min(size, longest);
    // 128 bytes are asked for as 127 and then 1, while 100 stay 100. The limit of 65536 is itself
    // whole packets, so long reads go in pieces of 65535.
    return size % packet == 0 ? size - 1 : size;
}

void UsbLink::Exchange(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Way way) {
    constexpr std::size_t longCommand = 10;
    std::vector<std::uint8_t> bytes(command.begin(), command.end());
    // Commands of 6 bytes are filled up with zeros to 10.
    if (habits_.hasLongCommands) bytes.resize(longCommand);
    File file = Open();
    file.Write(bytes);
    if (way == Way::Out && !data.empty()) file.Write(data);
    missing_ = way == Way::In ? data.size() : 0;
    while (missing_ != 0) {
        const std::size_t piece = PieceOf(missing_);
        // What is missing also tells where to go on: with 1000 bytes wanted and 300 missing, the
        // next piece goes to offset 700.
        const std::size_t read = file.Read(data.subspan(data.size() - missing_, piece));
        missing_ -= read;
        // Less than asked for means that the scanner has no more to send now; missing_ keeps the
        // rest.
        if (read < piece) break;
    }

    const int status = ReadStatus(file);
    // Ends the nested call before it touches `report` or asks for sense data about itself, which
    // could go on without end.
    if (command[0] == requestSense) return;
    report = {};
    if (status == CheckCondition) {
        // The nested Exchange counts in missing_ too, so the outer count is put back afterwards.
        const std::size_t missing = missing_;
        std::array<std::uint8_t, 22> sense{};
        Exchange(scsi::RequestSenseCDB(sense.size()).Span(), sense, Way::In);
        missing_ = missing;
        constexpr int current = 0x70, own = 0x7F;
        // The top bit is a flag of its own: 0xF0 counts as 0x70.
        const int kind = sense[0] & 0x7F;
        if (kind != current && kind != own) throw EngineError{NoReport};
        report = {sense[2] & 0x0F, sense[12], sense[13]};
        // A report for which errorOf gives 0 doesn't throw; it stays in `report`, where Run looks
        // for unit attention.
        if (const int error = habits_.errorOf(report)) throw EngineError{error};
        constexpr int isShort = 0x20;
        // With sense[2] = 0x20 the key is 0. If both codes are 0 too and data is missing, nothing
        // went wrong: the page is over.
        if (missing_ != 0 && sense[2] & isShort && report == SenseReport{})
            throw EngineError{engine::PageHasEnded};
    } else if (status != Good) {
        throw EngineError{BadStatus};
    }
}

int UsbLink::ReadStatus(File& file) {
    std::uint8_t status[1] = {};
    if (habits_.hasStatusByte) {
        // This byte follows the data in the same stream, so it has to be read even after commands
        // without data, or the next read would get it.
        if (file.Read(status) != 1) throw EngineError{Failed};
        return status[0];
    }
    std::array<std::uint8_t, 8> event{};
    // Here the status is the first byte of an event; when none can be read, the command counts as
    // good.
    return file.Control(usbfile::ReadEvent, event) ? event[0] : 0;
}
