#include "platform/scsi/sg_unit.h"

#include <fcntl.h>
#include <linux/fs.h>
#include <poll.h>
#include <scsi/sg.h>
#include <sys/eventfd.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <set>
#include <utility>

#include "platform/scsi/aspi.h"
#include "platform/scsi/closed_files.h"
#include "platform/system/descriptor.h"
#include "platform/system/lasting.h"
#include "platform/system/paths.h"

namespace {

// Commands go through the driver's asynchronous door: written, waited for and read. The kernel copies a
// command's data into the caller's buffer at the read, so a command that is given up never touches that
// buffer again.
class SgUnit final : public ScsiUnit {
  public:
    explicit SgUnit(std::string path) : path_(std::move(path)) {}

    std::size_t MostAtOnce() override {
        int bytes = 0;
        const Descriptor device = OpenDevice();
        const bool isTold = device >= 0 && ioctl(device, BLKSECTGET, &bytes) == 0 && bytes > 0;
        return isTold ? static_cast<std::size_t>(bytes) : SIZE_MAX;
    }

  protected:
    ScsiResult Run(const ScsiCommand& command) override {
        ScsiResult result;
        sg_io_hdr request{};
        request.interface_id = 'S';
        request.dxfer_direction = Direction(command);
        request.cmdp = const_cast<unsigned char*>(command.bytes.data());
        request.cmd_len = static_cast<unsigned char>(command.bytes.size());
        request.dxferp = command.data.data();
        request.dxfer_len = static_cast<unsigned>(command.data.size());
        request.sbp = result.sense.data();
        request.mx_sb_len = static_cast<unsigned char>(result.sense.size());
        request.timeout =
            command.timeout.count() > 0 ? static_cast<unsigned>(command.timeout.count()) : ~0u >> 1;

        const bool wasOpen = device_ >= 0;
        bool isSent = Send(request, IsInquiry(command), result);
        // One that was unplugged and is back has a new device behind the old name.
        if (wasOpen && device_ < 0) isSent = Send(request, IsInquiry(command), result = {});
        if (!isSent) return result;
        while (read(device_, &request, sizeof request) < 0) {
            if (errno != EAGAIN) return Lost(result);
            result.aborted = !WaitForEnd(command.stop);
            if (result.aborted) return Lost(result);
        }

        result.targetStatus = request.status;
        result.adapterStatus = AdapterStatus(request);
        result.senseLength = request.sb_len_wr;
        result.transferred = request.dxfer_len - static_cast<unsigned>(std::max(request.resid, 0));
        return result;
    }

    void LetGo() override { device_ = Descriptor(); }

  private:
    Descriptor OpenDevice() const { return Descriptor(open(path_.c_str(), O_RDWR | O_NONBLOCK | O_CLOEXEC)); }

    // False: nobody has taken the command, and `result` says why.
    bool Send(const sg_io_hdr& request, bool isInquiry, ScsiResult& result) {
        if (device_ < 0) {
            device_ = OpenDevice();
            isClaimed_ = false;
        }
        if (device_ < 0) {
            if (errno == EACCES) NoteClosedFile(path_);
            return Lost(result), false;
        }
        // Who is there may be asked by all, as on a bus where somebody has reserved the scanner.
        if (!isClaimed_ && !isInquiry) isClaimed_ = ClaimForUser(device_, getuid(), RootFolder());
        if (!isClaimed_ && !isInquiry) {
            result.targetStatus = aspi::ReservationConflict;
        } else if (write(device_, &request, sizeof request) >= 0) {
            return true;
        } else if (errno == EINVAL || errno == ENOMEM) {
            result.adapterStatus = aspi::BusFailure;  // it can't move as much
        } else {
            Lost(result);
        }
        return false;
    }

    static bool IsInquiry(const ScsiCommand& command) {
        return !command.bytes.empty() && command.bytes[0] == 0x12;
    }

    static int Direction(const ScsiCommand& command) {
        switch (command.transfer) {
            case ScsiTransfer::FromScanner: return SG_DXFER_FROM_DEV;
            case ScsiTransfer::ToScanner: return SG_DXFER_TO_DEV;
            case ScsiTransfer::None: break;
        }
        return SG_DXFER_NONE;
    }

    // The kernel counts hosts' errors as adapters do, but for those that they name differently.
    static std::uint8_t AdapterStatus(const sg_io_hdr& request) {
        constexpr int noConnection = 1, timedOut = 3;
        switch (request.host_status) {
            case 0: return aspi::AdapterGood;
            case noConnection: return aspi::SelectionTimeout;
            case timedOut: return aspi::CommandTimeout;
            default: return aspi::BusFailure;
        }
    }

    bool WaitForEnd(const std::stop_token& stop) {
        const Descriptor stopped(eventfd(0, EFD_CLOEXEC));
        const std::stop_callback wake(stop, [&] { eventfd_write(stopped, 1); });
        pollfd files[] = {{device_, POLLIN, 0}, {stopped, POLLIN, 0}};
        while (poll(files, std::size(files), -1) < 0 && errno == EINTR) {
        }
        return files[1].revents == 0;
    }

    // Closing the file makes the kernel drop what is still under way.
    ScsiResult Lost(ScsiResult& result) {
        device_ = Descriptor();
        result.adapterStatus = aspi::SelectionTimeout;
        return result;
    }

    const std::string path_;
    Descriptor device_;
    bool isClaimed_ = false;
};

// No other opener has marked a byte from here on; length 0 reaches to the end.
bool IsUnmarked(int file, off_t start, off_t length) {
    struct flock lock = {};
    lock.l_type = F_WRLCK;
    lock.l_start = start;
    lock.l_len = length;
    return fcntl(file, F_OFD_GETLK, &lock) != 0 || lock.l_type == F_UNLCK;
}

}  // namespace

// Each user has a byte of the device file for a root folder, which the programs there mark together.
bool ClaimForUser(int deviceFile, unsigned user, const std::string& rootFolder) {
    constexpr int folderBits = 24;
    const std::size_t folder = std::hash<std::string>()(rootFolder) % (1 << folderBits);
    const off_t own = (off_t{user} << folderBits | static_cast<off_t>(folder)) + 1;
    if (!LockByte(deviceFile, F_RDLCK, own)) return errno == EINVAL;  // a file system without such locks
    if (IsUnmarked(deviceFile, 0, own) && IsUnmarked(deviceFile, own + 1, 0)) return true;
    LockByte(deviceFile, F_UNLCK, own);
    return false;
}

// Adapters are counted in the order of the kernel's hosts. Who stays keeps his number while others come and go.
static void NumberAdapters(std::map<std::string, AttachedScanner>& scanners) {
    static Lasting<std::map<int, int>> byHost;
    std::map<int, int>& numbers = *byHost;
    std::set<int> hosts, taken;
    for (const auto& [name, scanner] : scanners) hosts.insert(scanner.address.adapter);
    std::erase_if(numbers, [&](const auto& entry) { return !hosts.contains(entry.first); });
    for (const auto& [host, number] : numbers) taken.insert(number);
    int number = 0;
    for (const int host : hosts) {
        if (numbers.contains(host)) continue;
        while (taken.contains(number)) ++number;
        numbers[host] = number++;
    }
    for (auto& [name, scanner] : scanners) scanner.address.adapter = numbers[scanner.address.adapter];
}

std::vector<AttachedScanner> FindScsiScanners() {
    namespace fs = std::filesystem;
    constexpr int processor = 3, scanner = 6;

    std::map<std::string, AttachedScanner> byName;
    std::error_code none;
    for (const auto& entry : fs::directory_iterator("/sys/class/scsi_generic", none)) {
        int type = -1;
        std::ifstream(entry.path() / "device/type") >> type;
        if (type != processor && type != scanner) continue;

        int bus = 0;
        ScannerAddress address;  // the link ends in host:bus:target:unit
        const std::string place = fs::read_symlink(entry.path() / "device", none).filename();
        if (std::sscanf(place.c_str(), "%d:%d:%d:%d", &address.adapter, &bus, &address.target,
                        &address.unit) != 4)
            continue;
        const std::string path = "/dev/" + entry.path().filename().string();
        byName[path] = {
            .name = path, .address = address, .device = std::make_shared<SgUnit>(path), .file = path};
    }

    NumberAdapters(byName);
    std::vector<AttachedScanner> found;
    for (auto& [name, scanner] : byName) found.push_back(std::move(scanner));
    return found;
}
