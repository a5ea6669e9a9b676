#include "platform/scsi/sg_unit.h"

#include <fcntl.h>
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
#include <utility>

#include "platform/scsi/aspi.h"
#include "platform/scsi/closed_files.h"
#include "platform/scsi/lasting_numbers.h"
#include "platform/system/descriptor.h"
#include "platform/system/paths.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"

namespace {

using namespace std::chrono_literals;

std::string claimant;  // empty: all programs of this user with this root folder

// Commands go through the driver's asynchronous door: written, waited for and read. The kernel copies a
// command's data into the caller's buffer at the read, so a command that is given up never touches that
// buffer again.
class SgUnit final : public ScsiUnit {
  public:
    explicit SgUnit(std::string path) : path_(std::move(path)) {}

    std::size_t MostAtOnce() override {
        int bytes = 0;
        const Descriptor device = OpenDevice();
        const bool isTold = device >= 0 && ioctl(device, SG_GET_RESERVED_SIZE, &bytes) == 0 && bytes > 0;
        return isTold ? static_cast<std::size_t>(bytes) : largestTransfer;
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
        request.timeout = KernelTimeout(command);

        const bool wasOpen = device_ >= 0;
        bool isSent = Send(request, IsInquiry(command), result);
        // One that was unplugged and is back has a new device behind the old name.
        if (wasOpen && device_ < 0) isSent = Send(request, IsInquiry(command), result = {});
        if (!isSent) return result;
        const bool hasLimit = IsInquiry(command) && command.timeout.count() > 0;
        const Deadline limit(hasLimit ? static_cast<DWORD>(command.timeout.count()) : INFINITE);
        while (read(device_, &request, sizeof request) < 0) {
            if (errno != EAGAIN) return Lost(result);
            if (WaitForEnd(command.stop, limit)) continue;
            Lost(result);
            result.aborted = command.stop.stop_requested();
            if (!result.aborted) result.adapterStatus = aspi::CommandTimeout;
            return result;
        }

        result.targetStatus = request.status;
        result.adapterStatus = AdapterStatus(request);
        result.senseLength = request.sb_len_wr;
        result.transferred = request.dxfer_len - static_cast<unsigned>(std::max(request.resid, 0));
        return result;
    }

    void LetGo() override { device_ = Descriptor(); }

  private:
    // The kernel puts memory aside for as much as it can move at once. For more it looks with each command, and may find none.
    Descriptor OpenDevice() const {
        Descriptor device(open(path_.c_str(), O_RDWR | O_NONBLOCK | O_CLOEXEC));
        int wanted = largestTransfer;
        if (device >= 0) ioctl(device, SG_SET_RESERVED_SIZE, &wanted);
        return device;
    }

    // False: nobody has taken the command, and `result` says why.
    bool Send(const sg_io_hdr& request, bool isInquiry, ScsiResult& result) {
        if (device_ < 0) {
            device_ = OpenDevice();
            isClaimed_ = false;
        }
        if (device_ < 0) {
            if (errno == EBUSY) {  // somebody has it for himself
                result.targetStatus = aspi::ReservationConflict;
                return false;
            }
            if (errno == EACCES) NoteClosedFile(path_);
            return Lost(result), false;
        }
        // Who is there may be asked by all, as on a bus where somebody has reserved the scanner.
        if (!isClaimed_ && !isInquiry) isClaimed_ = ClaimForUser(device_, getuid(), RootFolder() + claimant);
        if (!isClaimed_ && !isInquiry) {
            result.targetStatus = aspi::ReservationConflict;
        } else if (Write(request)) {
            return true;
        } else if (errno == EINVAL || errno == ENOMEM) {
            result.adapterStatus = aspi::BusFailure;  // it can't move as much
        } else {
            Lost(result);
        }
        return false;
    }

    // It may be short of memory for a moment.
    bool Write(const sg_io_hdr& request) const {
        constexpr int patience = 1000, pause = 20;  // milliseconds
        for (const Deadline limit(patience);; Sleep(pause)) {
            if (write(device_, &request, sizeof request) >= 0) return true;
            if (errno != ENOMEM || limit.Passed()) return false;
        }
    }

    // At its end the kernel resets the scanner, if need be with all others on the bus. Who only asks who is there gives up
    // before, and disturbs nobody's scan. A command that got lost keeps the scanner no longer than this.
    static unsigned KernelTimeout(const ScsiCommand& command) {
        constexpr std::chrono::milliseconds least = 60s, most = 10min;
        const auto wanted = command.timeout.count() > 0 ? command.timeout : most;
        return static_cast<unsigned>((IsInquiry(command) ? std::max(wanted, least) : wanted).count());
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

    // False: the caller has had enough.
    bool WaitForEnd(const std::stop_token& stop, const Deadline& limit) {
        const Descriptor stopped(eventfd(0, EFD_CLOEXEC));
        const std::stop_callback wake(stop, [&] { eventfd_write(stopped, 1); });
        pollfd files[] = {{device_, POLLIN, 0}, {stopped, POLLIN, 0}};
        while (poll(files, std::size(files), static_cast<int>(limit.Left())) < 0 && errno == EINTR) {
        }
        return files[1].revents == 0 && !limit.Passed();
    }

    // What is still under way ends without us, and touches none of our data.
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

void ClaimScannersAlone() {
    claimant = " " + std::to_string(getpid());
}

// The kernel counts its hosts anew with each start, and each time that one is plugged in. They are known by the slot that
// they are in, where there may be several, and in another slot by their scanner.
static void NumberAdapters(std::map<std::string, AttachedScanner>& scanners,
                           const std::map<int, NumberedDevice>& hosts) {
    std::map<std::string, int> hostsOfSlot;
    std::vector<NumberedDevice> adapters;
    for (const auto& [host, adapter] : hosts)
        adapters.push_back(
            {adapter.kind, adapter.place + "#" + std::to_string(hostsOfSlot[adapter.place]++)});
    std::map<int, int> numbers;  // by host
    auto host = hosts.begin();
    for (const int number : LastingNumbers(adapterNumbers, adapters)) numbers[host++->first] = number;
    for (auto& [name, scanner] : scanners) scanner.address.adapter = numbers[scanner.address.adapter];
}

void LookForScsiScannersAnew() {
    std::error_code none;
    for (const auto& adapter : std::filesystem::directory_iterator("/sys/class/scsi_host", none))
        std::ofstream(adapter.path() / "scan") << "- - -";
}

std::string CommandThatSearchesBus() {
    std::error_code none;
    for (const auto& adapter : std::filesystem::directory_iterator("/sys/class/spi_host", none)) {
        const auto search = "/sys/class/scsi_host" / adapter.path().filename() / "scan";
        if (Descriptor(open(search.c_str(), O_WRONLY | O_CLOEXEC)) < 0 && errno == EACCES)
            return "echo \"- - -\" | sudo tee /sys/class/scsi_host/host*/scan";
    }
    return "";
}

std::vector<AttachedScanner> FindScsiScanners() {
    namespace fs = std::filesystem;
    constexpr int processor = 3, scanner = 6;

    std::map<std::string, AttachedScanner> byName;
    std::map<int, NumberedDevice> hosts;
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
        const std::string system = fs::read_symlink(entry.path(), none);
        std::string model;
        std::getline(std::ifstream(entry.path() / "device/model"), model);
        NumberedDevice& host = hosts[address.adapter];
        host = {std::max(host.kind, model), system.substr(0, system.find("/host"))};
        const std::string path = "/dev/" + entry.path().filename().string();
        byName[path] = {
            .name = path, .address = address, .device = std::make_shared<SgUnit>(path), .file = path};
    }

    NumberAdapters(byName, hosts);
    std::vector<AttachedScanner> found;
    for (auto& [name, scanner] : byName) found.push_back(std::move(scanner));
    return found;
}
