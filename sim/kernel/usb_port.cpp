// Transfers are submitted to the device file and fetched from there when they have ended, as the kernel's USB core has it.
#include <linux/usbdevice_fs.h>
#include <sys/ioctl.h>

#include <cerrno>
#include <thread>

#include "sim/kernel/ports.h"

namespace sim {

namespace {

// What both sides have to say to each other, some of it after the program is gone.
struct Transfer {
    // Kept beyond the call that submitted it, since Reap writes the outcome there and Discard
    // looks for its address.
    CallerMemory request;  // a usbdevfs_urb
    bool isIn = false, isEvent = false;
    // A copy of what is sent, or room for what arrives.
    std::vector<std::uint8_t> data{};
    // Requested by Discard or by closing the file; Run looks at it between two tries.
    std::stop_source stop{};
    int status = 0;
    std::size_t moved = 0;
};
using TransferPointer = std::shared_ptr<Transfer>;

// The state of one open file, shared with the threads of its transfers, which may outlive it. The
// lock guards the rest. A transfer is in running until its thread moves it to ended, where Reap
// takes it out.
struct Pipes {
    std::mutex lock;
    std::condition_variable changed;
    std::vector<TransferPointer> running;
    std::deque<TransferPointer> ended;
    bool isHalted = false;

    // Takes the lock itself, so it mustn't be called by someone who holds it.
    bool IsHalted() {
        const std::lock_guard guard(lock);
        return isHalted;
    }
};

// Submit starts a thread for a transfer, Run tries until something moves or it is stopped, and
// Reap hands the outcome to the program. Submitting needs the interface, which one open file at a
// time can claim.
class UsbFile final : public OpenFile {
  public:
    using Owner = const UsbFile*;
    UsbFile(std::shared_ptr<Scanner> scanner, std::shared_ptr<Owner> owner)
        : scanner_(std::move(scanner)), owner_(std::move(owner)) {}
    ~UsbFile() override {
        // Otherwise the interface would stay claimed by a file that no longer exists, and nobody
        // else could have it.
        Release();
        const std::lock_guard lock(pipes_->lock);
        for (const TransferPointer& transfer : pipes_->running) transfer->stop.request_stop();
    }

    CallEnd Control(unsigned long code, const CallerMemory& argument) override {
        // Reaping goes on after unplugging, so that the program can collect the transfers that
        // this has ended.
        const bool isReap = code == USBDEVFS_REAPURB || code == USBDEVFS_REAPURBNDELAY;
        if (!*isThere && !isReap) return {.error = ENODEV};
        switch (code) {
            case USBDEVFS_CONNECTINFO: return {};
            case USBDEVFS_GET_CAPABILITIES: {
                // Tells libraries such as libusb that one request may carry a long transfer, so
                // they needn't cut it into small pieces.
                constexpr std::uint32_t capabilities =
                    USBDEVFS_CAP_ZERO_PACKET | USBDEVFS_CAP_NO_PACKET_SIZE_LIM;
                argument.Pointed(0, sizeof capabilities).Put(0, capabilities);
                return {};
            }
            case USBDEVFS_CONTROL:
                return GetConfiguration(argument.Pointed(0, sizeof(usbdevfs_ctrltransfer)));
            case USBDEVFS_CLAIMINTERFACE: return Claim();
            case USBDEVFS_RELEASEINTERFACE: return Release();
            case USBDEVFS_CLEAR_HALT: return Unhalt();
            case USBDEVFS_SUBMITURB: return Submit(argument.Pointed(0, sizeof(usbdevfs_urb)));
            // The argument is itself the address of the request in the program, so it is compared
            // and not followed.
            case USBDEVFS_DISCARDURB: return Discard(argument.Get<std::uintptr_t>());
            case USBDEVFS_REAPURB:
            case USBDEVFS_REAPURBNDELAY: return Reap(argument.Pointed(0, sizeof(void*)));
            default: return {.error = ENOTTY};
        }
    }

  private:
    // The only one that a device is asked for here.
    static CallEnd GetConfiguration(const CallerMemory& request) {
        constexpr std::uint8_t getConfiguration = 8, configuration = 1;
        // EPIPE is how a device's refusal of a control request looks. The result of 1 below is the
        // number of bytes returned.
        if (request.Get<usbdevfs_ctrltransfer>().bRequest != getConfiguration) return {.error = EPIPE};
        request.Pointed(offsetof(usbdevfs_ctrltransfer, data), 1).Put(0, configuration);
        return {.result = 1};
    }

    CallEnd Claim() {
        // Claiming again what one has already succeeds.
        if (*owner_ && *owner_ != this) return {.error = EBUSY};
        *owner_ = this;
        return {};
    }
    CallEnd Release() {
        // Someone else's claim stays untouched, which matters because the destructor calls this
        // whether or not the file had claimed anything.
        if (*owner_ == this) *owner_ = nullptr;
        return {};
    }
    CallEnd Unhalt() {
        // Reset comes first: as long as the flag stands, incoming transfers don't ask the scanner,
        // so none reads from it before it is reset. The lock is taken after that, so threads can
        // finish meanwhile.
        scanner_->Reset();
        const std::lock_guard lock(pipes_->lock);
        pipes_->isHalted = false;
        return {};
    }

    CallEnd Submit(const CallerMemory& request) {
        if (*owner_ != this) return {.error = EINVAL};
        // The top bit of the endpoint is its direction: 0x81 brings data in, 0x02 sends it out.
        const auto urb = request.Get<usbdevfs_urb>();
        const auto transfer =
            std::make_shared<Transfer>(Transfer{.request = request,
                                                .isIn = (urb.endpoint & 0x80) != 0,
                                                .isEvent = urb.type == USBDEVFS_URB_TYPE_INTERRUPT});
        const auto length = static_cast<std::size_t>(urb.buffer_length);
        if (transfer->isIn) {
            transfer->data.resize(length);
        } else {
            // Copied now, so the thread needn't reach into the program's memory.
            const CallerMemory sent = request.Pointed(offsetof(usbdevfs_urb, buffer), length);
            transfer->data.assign(sent.Bytes().begin(), sent.Bytes().end());
        }
        {
            // Listed before its thread starts. The other way round, a quick thread could take it
            // off the list before it is on it, and it would stay there for good.
            const std::lock_guard lock(pipes_->lock);
            pipes_->running.push_back(transfer);
        }
        std::thread(Run, scanner_, isThere, pipes_, transfer).detach();
        return {};
    }

    // Repeats Move while that has nothing to report, until the transfer is stopped or the device
    // unplugged. It is static and holds shared pointers, since the file may be closed before it
    // ends.
    static void Run(const std::shared_ptr<Scanner>& scanner,
                    const std::shared_ptr<const std::atomic<bool>>& isThere,
                    const std::shared_ptr<Pipes>& pipes, const TransferPointer& transfer) {
        const std::stop_token stop = transfer->stop.get_token();
        std::optional<std::size_t> moved;
        while (!moved && !stop.stop_requested() && *isThere) {
            moved = Move(*scanner, *pipes, *transfer);
            // Move may return at once, and the loop would then keep a processor busy.
            if (!moved) std::this_thread::sleep_for(std::chrono::microseconds(100));
        }
        const std::lock_guard lock(pipes->lock);
        // True just for a result that holds 0; an empty one, after a stop, compares unequal.
        const bool isEmpty = transfer->isIn && moved == 0;  // the scanner wanted to give something, and can't
        transfer->moved = moved.value_or(0);
        // The first that fits counts. Unplugging outranks even bytes that have just moved; -ENOENT
        // is for a stopped transfer, -EPIPE for a stall, which also halts incoming transfers until
        // USBDEVFS_CLEAR_HALT.
        transfer->status = !*isThere ? -ESHUTDOWN : !moved ? -ENOENT : isEmpty ? -EPIPE : 0;
        pipes->isHalted = pipes->isHalted || isEmpty;
        // Both lists change under one lock, so Reap doesn't see a moment in which the transfer is
        // in neither.
        std::erase(pipes->running, transfer);
        pipes->ended.push_back(transfer);
        pipes->changed.notify_all();
    }

    // Nothing means try again, and a number ends the transfer. One try waits about a glance, so
    // that Run notices a stop soon.
    static std::optional<std::size_t> Move(Scanner& scanner, Pipes& pipes, Transfer& transfer) {
        const Patience patience{.timeout = glance, .stop = transfer.stop.get_token()};
        if (transfer.isEvent) {
            std::array<std::uint8_t, 8> event{};
            if (!scanner.ReadEvent(event, patience)) return {};
            // At most as much as the program has room for: of the 8 bytes of an event, a buffer of
            // 4 gets 4, and that is the count returned.
            return std::copy_n(event.begin(), std::min(event.size(), transfer.data.size()),
                               transfer.data.begin()) -
                   transfer.data.begin();
        }
        // While halted the answer is 0 without asking the scanner, which Run turns into another
        // -EPIPE.
        if (transfer.isIn) return pipes.IsHalted() ? 0 : scanner.ReadRaw(transfer.data, patience);
        // 0 means that the scanner can't take anything yet. If it takes a part, the transfer ends
        // with that, and actual_length tells the program how much.
        const std::size_t taken = scanner.WriteRaw(transfer.data, patience);
        return taken > 0 ? std::optional(taken) : std::nullopt;
    }

    // Just asks the thread to stop; the transfer still ends up in the queue and has to be reaped.
    // One that has ended already isn't found and gives EINVAL.
    CallEnd Discard(std::uintptr_t address) {
        const std::lock_guard lock(pipes_->lock);
        for (const TransferPointer& transfer : pipes_->running)
            if (transfer->request.Address() == address) return transfer->stop.request_stop(), CallEnd{};
        return {.error = EINVAL};
    }

    CallEnd Reap(const CallerMemory& place) {
        std::unique_lock lock(pipes_->lock);
        // With nothing running there is nothing to wait for, so the answer comes at once.
        const auto isSettled = [&] { return !pipes_->ended.empty() || pipes_->running.empty(); };
        pipes_->changed.wait_for(lock, glance, isSettled);
        if (pipes_->ended.empty()) return {.error = *isThere ? EAGAIN : ENODEV};
        const TransferPointer transfer = pipes_->ended.front();
        pipes_->ended.pop_front();
        const CallerMemory& request = transfer->request;
        request.Put(offsetof(usbdevfs_urb, status), transfer->status);
        request.Put(offsetof(usbdevfs_urb, actual_length), static_cast<int>(transfer->moved));
        // Just the bytes that arrived are put into the program's buffer; what lies behind them
        // stays as it was.
        if (transfer->isIn && transfer->moved > 0)
            request.Pointed(offsetof(usbdevfs_urb, buffer), transfer->moved)
                .PutBytes(0, std::span(transfer->data).first(transfer->moved));
        // The program gets back the address of its own request and knows by it which transfer has
        // ended.
        place.Point(0, request);
        return {};
    }

    const std::shared_ptr<Scanner> scanner_;
    const std::shared_ptr<Owner> owner_;  // of the interface; shared by all who have the device open
    const std::shared_ptr<Pipes> pipes_ = std::make_shared<Pipes>();
};

std::string Hexadecimal(std::span<const std::uint8_t> bytes) {
    std::string text;
    for (const std::uint8_t byte : bytes) {
        // Two digits and the closing zero: 10 becomes "0A".
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02X", byte);
        text += digits;
    }
    return text;
}

}  // namespace

std::unique_ptr<DeviceFile> PlugIntoUsb(UMockdevTestbed* kernel, const std::shared_ptr<Scanner>& scanner,
                                        const UsbDevice& device) {
    static int devices = 1;  // each time that one is plugged in
    // Counts up before the first use, so the first device is number 2 and its file
    // "bus/usb/001/002". The lines below use the new number as well.
    const std::string number = std::to_string(++devices), descriptors = Hexadecimal(device.descriptors);
    char file[30];
    std::snprintf(file, sizeof file, "bus/usb/001/%03d", devices);
    char numbers[60];
    std::snprintf(numbers, sizeof numbers, "A: idVendor=%04x\nA: idProduct=%04x\n", device.vendor,
                  device.product);
    // One for each plugging in, captured by the function that opens files, so that all of them see
    // the same claim and a replugged device starts unclaimed.
    const auto owner = std::make_shared<UsbFile::Owner>();
    // The descriptors appear twice, as contents of the device file and as an attribute below /sys,
    // so both ways of looking them up agree. UsbFile leaves Read as it is in OpenFile, so reading
    // the device file gives these contents.
    return std::make_unique<DeviceFile>(
        kernel, std::string("/dev/") + file,
        "P: /devices/usb1/" + device.port + "\nN: " + file + "=" + descriptors + "\nE: DEVNAME=/dev/" + file +
            "\nE: DEVTYPE=usb_device\nE: SUBSYSTEM=usb\nE: MAJOR=189\nE: MINOR=" + number +
            "\nA: busnum=1\nA: devnum=" + number + "\nA: speed=" + (device.isFast ? "480" : "12") + "\n" +
            numbers + "A: manufacturer=" + device.maker + "\nA: product=" + device.name +
            "\nH: descriptors=" + descriptors + "\n",
        [=] { return std::make_unique<UsbFile>(scanner, owner); });
}

}  // namespace sim
