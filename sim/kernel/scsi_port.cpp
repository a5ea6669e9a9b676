// A command is written to the device file, as the kernel's SCSI driver has it; how it ended is read from there.
#include <scsi/sg.h>

#include <cerrno>
#include <thread>
#include <utility>

#include "platform/scsi/aspi.h"
#include "sim/kernel/ports.h"

namespace sim {

namespace {

// A command on its way: Write fills in the record and the data, Run adds the result, and Read
// takes it apart again.
struct Ended {
    sg_io_hdr record{};
    ScsiResult result{};
    std::vector<std::uint8_t> data{};
};

// Commands run in threads of their own, since some never end. They outlive the file.
struct Commands {
    // Guards the queue, which threads fill and Read empties.
    std::mutex lock;
    std::condition_variable changed;
    std::deque<Ended> ended;
};

// From the adapter's codes to those that Linux reports in host_status: DID_NO_CONNECT,
// DID_TIME_OUT and, for whatever has no match here, DID_ERROR.
int HostStatus(int adapterStatus) {
    constexpr int noConnection = 1, timedOut = 3, error = 7;
    switch (adapterStatus) {
        case aspi::AdapterGood: return 0;
        case aspi::SelectionTimeout: return noConnection;
        case aspi::CommandTimeout: return timedOut;
        default: return error;
    }
}

// Write starts a thread for a command and returns at once; the thread queues the outcome, and Read
// fetches it. Answers come in the order in which commands end, which needn't be that of writing.
// Each open file has a queue and a reserve of its own.
class ScsiFile final : public OpenFile {
  public:
    ScsiFile(std::shared_ptr<Scanner> scanner, std::size_t mostAtOnce)
        : scanner_(std::move(scanner)), mostAtOnce_(mostAtOnce) {}

    CallEnd Control(unsigned long code, const CallerMemory& argument) override {
        const CallerMemory bytes = argument.Pointed(0, sizeof(int));
        // A wish above the adapter's limit is cut to it, and asking afterwards tells the cut size:
        // 1048576 with a limit of 524288 gives 524288.
        if (code == SG_SET_RESERVED_SIZE)
            putAside_ = std::min(static_cast<std::size_t>(bytes.Get<int>()), mostAtOnce_);
        else if (code == SG_GET_RESERVED_SIZE)
            bytes.Put(0, static_cast<int>(putAside_));
        else
            return {.error = ENOTTY};
        return {};
    }

    std::optional<CallEnd> Write(const CallerMemory& memory) override {
        if (!*isThere) return CallEnd{.error = ENODEV};
        Ended end{.record = memory.Get<sg_io_hdr>()};
        const sg_io_hdr& record = end.record;
        if (record.dxfer_len > mostAtOnce_) return CallEnd{.error = EINVAL};
        // Fails once for each open file: with 32768 put aside, the first command for 65536 bytes
        // gets ENOMEM, and the same one passes when it is tried again. Smaller commands don't use
        // up this failure, since the exchange isn't reached. A program that has reserved enough
        // before doesn't meet it.
        if (record.dxfer_len > putAside_ && !std::exchange(wasShortOfMemory_, true))
            return CallEnd{.error = ENOMEM};
        const auto command = memory.Pointed(offsetof(sg_io_hdr, cmdp), record.cmd_len).Bytes();
        if (record.dxfer_direction == SG_DXFER_TO_DEV) {
            const auto data = memory.Pointed(offsetof(sg_io_hdr, dxferp), record.dxfer_len);
            end.data.assign(data.Bytes().begin(), data.Bytes().end());
        }
        // For a command that reads, this is the room for the answer; data to the scanner has this
        // length already.
        end.data.resize(record.dxfer_len);
        // The thread gets copies and shared pointers, nothing of this object, because the file may
        // be closed while the scanner is still busy.
        std::thread(Run, scanner_, commands_, std::vector(command.begin(), command.end()), std::move(end))
            .detach();
        return CallEnd{.result = sizeof record};
    }

    // Data and sense go where the reader's record points to: it is that of the command.
    std::optional<CallEnd> Read(const CallerMemory& memory) override {
        std::unique_lock lock(commands_->lock);
        // Looks at the queue first, so what has ended is still handed out after the scanner was
        // unplugged. With an empty queue EAGAIN means not yet, and ENODEV that the device is gone.
        if (!commands_->changed.wait_for(lock, glance, [&] { return !commands_->ended.empty(); }))
            return CallEnd{.error = *isThere ? EAGAIN : ENODEV};
        const auto [record, result, data] = std::move(commands_->ended.front());
        commands_->ended.pop_front();
        // Without bytes the pointer isn't followed: it may be null then, and Pointed would throw.
        const auto put = [&](std::size_t pointer, std::span<const std::uint8_t> bytes) {
            if (!bytes.empty()) memory.Pointed(pointer, bytes.size()).PutBytes(0, bytes);
        };
        // No more than the program has room for: 18 bytes of sense with room for 16 are cut to 16,
        // and sb_len_wr says 16.
        const std::size_t senseLength = std::min<std::size_t>(result.senseLength, record.mx_sb_len);
        if (record.dxfer_direction == SG_DXFER_FROM_DEV)
            put(offsetof(sg_io_hdr, dxferp), std::span(data).first(result.transferred));
        put(offsetof(sg_io_hdr, sbp), std::span(result.sense).first(senseLength));
        memory.Put(offsetof(sg_io_hdr, status), result.targetStatus);
        memory.Put(offsetof(sg_io_hdr, host_status),
                   static_cast<unsigned short>(HostStatus(result.adapterStatus)));
        memory.Put(offsetof(sg_io_hdr, sb_len_wr), static_cast<unsigned char>(senseLength));
        // What was asked for but not moved: 65536 wanted and 60000 transferred leave 5536.
        memory.Put(offsetof(sg_io_hdr, resid), static_cast<int>(record.dxfer_len - result.transferred));
        return CallEnd{.result = sizeof record};
    }

  private:
    // The scanner works without the lock, which is taken just to queue the outcome, so Read and
    // other commands aren't held up.
    static void Run(const std::shared_ptr<Scanner>& scanner, const std::shared_ptr<Commands>& commands,
                    const std::vector<std::uint8_t>& command, Ended end) {
        const int direction = end.record.dxfer_direction;
        end.result =
            scanner->Execute({.bytes = command,
                              .transfer = direction == SG_DXFER_TO_DEV     ? ScsiTransfer::ToScanner
                                          : direction == SG_DXFER_FROM_DEV ? ScsiTransfer::FromScanner
                                                                           : ScsiTransfer::None,
                              .data = end.data,
                              .timeout = std::chrono::milliseconds(end.record.timeout)});
        // Before the outcome is queued, so a program that reads of the timeout finds the scanner
        // already restarted.
        if (end.result.adapterStatus == aspi::CommandTimeout) scanner->PowerCycle();  // the kernel resets it
        const std::lock_guard lock(commands->lock);
        commands->ended.push_back(std::move(end));
        commands->changed.notify_all();
    }

    const std::shared_ptr<Scanner> scanner_;
    const std::size_t mostAtOnce_;
    std::size_t putAside_ = 32768;  // memory for commands; for larger ones it is short at first
    bool wasShortOfMemory_ = false;
    const std::shared_ptr<Commands> commands_ = std::make_shared<Commands>();
};

}  // namespace

std::unique_ptr<DeviceFile> PlugIntoScsi(UMockdevTestbed* kernel, const std::shared_ptr<Scanner>& scanner,
                                         const AttachedScanner& attached, std::size_t mostAtOnce) {
    // Counts on with each plugging in, so a scanner that returns gets a new name: sg0, then sg1.
    static int files = 0;
    const std::string number = std::to_string(files++), name = "sg" + number;
    const ScannerAddress& address = attached.address;
    const std::string adapter = std::to_string(address.adapter);
    const std::string place = adapter + ":0:" + std::to_string(address.target);
    const std::string unit = place + ":" + std::to_string(address.unit);
    // Adapter 0, target 3, unit 0 give "/devices/slot0/host0/target0:0:3/0:0:3:0". Two entries
    // follow from it, parted by an empty line: the SCSI device, whose type 6 is the standard's
    // number for scanners, and below it the sg node, which links back to it. The SCSI device has
    // to come first, as DeviceFile takes the first path for the one to remove.
    const std::string device =
        "P: /devices/slot" + adapter + "/host" + adapter + "/target" + place + "/" + unit;
    return std::make_unique<DeviceFile>(
        kernel, "/dev/" + name,
        device + "\nE: SUBSYSTEM=scsi\nA: type=6\nA: model=" + attached.name + "\n\n" + device +
            "/scsi_generic/" + name + "\nN: " + name +
            "=00\n"  // with contents it is a file, which poll() always finds ready
            "E: DEVNAME=/dev/" +
            name + "\nE: SUBSYSTEM=scsi_generic\nE: MAJOR=21\nE: MINOR=" + number + "\nL: device=../../../" +
            unit + "\n",
        [=] { return std::make_unique<ScsiFile>(scanner, mostAtOnce); });
}

}  // namespace sim
