/*
 * Moves bytes between buffers and a USB device, in single libusb transfers that a stop token can
 * end early. The constructor opens the device file, wraps it for libusb and claims the interface;
 * Write, Read, ReadEvent and Reset then go through Move, which waits for the end and reports
 * failures as a UsbEnd. Read asks for whole packets and keeps the surplus in packets_, with left_
 * as a view of what is still to be handed out. No lock guards these two, so calls of Read and
 * Reset mustn't overlap.
 */
#include "platform/scsi/usb_connection.h"

#include <libusb.h>
#include <linux/usbdevice_fs.h>
#include <sys/ioctl.h>

#include <algorithm>
#include <cerrno>
#include <stdexcept>
#include <utility>

#include "platform/scsi/closed_files.h"
#include "platform/system/time.h"

namespace {

UsbEnd EndOf(int status) {
    switch (status) {
        case LIBUSB_TRANSFER_TIMED_OUT: return UsbEnd::TimedOut;
        case LIBUSB_TRANSFER_CANCELLED: return UsbEnd::Stopped;
        case LIBUSB_TRANSFER_STALL: return UsbEnd::Halted;
        case LIBUSB_TRANSFER_NO_DEVICE: return UsbEnd::Gone;
        default: return UsbEnd::Failed;
    }
}

void Check(int result) {
    if (result == LIBUSB_ERROR_BUSY) throw UsbEnd::Taken;
    if (result != 0) throw UsbEnd::Gone;
}

Descriptor Open(const std::string& deviceFile) {
    Descriptor file(open(deviceFile.c_str(), O_RDWR | O_CLOEXEC));
    if (file >= 0) return file;
    if (errno != EACCES) throw UsbEnd::Gone;
    NoteClosedFile(deviceFile);
    throw UsbEnd::Closed;
}

}  // namespace

// Members go in reverse order: device_ is closed before its context ends, and file_, which
// libusb_close leaves open, comes last.
void UsbConnection::Free::operator()(libusb_context* context) const {
    libusb_exit(context);
}
void UsbConnection::Free::operator()(libusb_device_handle* device) const {
    libusb_close(device);
}

// The device is known: libusb needn't look for any.
UsbConnection::UsbConnection(const std::string& deviceFile, const UsbPipes& pipes)
    : file_(Open(deviceFile)), pipes_(pipes) {
    // Holds for contexts made later, so it must precede libusb_init.
    libusb_set_option(nullptr, LIBUSB_OPTION_NO_DEVICE_DISCOVERY);
    libusb_context* context = nullptr;
    Check(libusb_init(&context));
    // Owned at once: when a later step throws, the members clean up, while the destructor doesn't
    // run and so releases no interface that wasn't claimed.
    context_.reset(context);
    libusb_device_handle* device = nullptr;
    Check(libusb_wrap_sys_device(context, file_, &device));
    device_.reset(device);
    Check(libusb_claim_interface(device, pipes.interface));
}

UsbConnection::~UsbConnection() {
    libusb_release_interface(device_.get(), pipes_.interface);
}

bool UsbConnection::IsThere() const {
    usbdevfs_connectinfo place;
    return ioctl(file_, USBDEVFS_CONNECTINFO, &place) == 0 || errno != ENODEV;
}

// Whoever gives up waits until the kernel has let go of the buffer.
UsbConnection::Moved UsbConnection::Move(const UsbPipe& pipe, std::span<std::uint8_t> data,
                                         const Patience& patience) {
    const std::unique_ptr<libusb_transfer, void (*)(libusb_transfer*)> transfer(libusb_alloc_transfer(0),
                                                                                libusb_free_transfer);
    if (!transfer) throw std::bad_alloc();
    int hasEnded = 0;
    const auto fill =
        pipe.kind == UsbPipe::Event ? libusb_fill_interrupt_transfer : libusb_fill_bulk_transfer;
    fill(
        transfer.get(), device_.get(), pipe.address, data.data(), static_cast<int>(data.size()),
        [](libusb_transfer* ended) { *static_cast<int*>(ended->user_data) = 1; }, &hasEnded,
        static_cast<unsigned>(patience.timeout.count()));
    if (libusb_submit_transfer(transfer.get()) != 0) throw UsbEnd::Gone;
    {
        // Set up after the submit: if a stop was already requested it cancels at once, and that
        // needs a submitted transfer. Its destructor waits for a callback still running in another
        // thread, so the transfer isn't freed under it.
        const std::stop_callback cancel(patience.stop, [&] { libusb_cancel_transfer(transfer.get()); });
        while (!hasEnded) libusb_handle_events_completed(context_.get(), &hasEnded);
    }
    Moved moved{.bytes = static_cast<std::size_t>(transfer->actual_length)};
    if (transfer->status != LIBUSB_TRANSFER_COMPLETED) moved.failure = EndOf(transfer->status);
    // The halt is lifted but still reported, so Write can send a command again right away.
    if (moved.failure == UsbEnd::Halted) libusb_clear_halt(device_.get(), pipe.address);
    return moved;
}

void UsbConnection::Write(std::span<const std::uint8_t> data, const Patience& patience, bool isCommand) {
    const std::span bytes(const_cast<std::uint8_t*>(data.data()), data.size());  // only read
    Moved moved = Move(pipes_.out, bytes, patience);
    if (isCommand && moved.failure == UsbEnd::Halted && moved.bytes == 0)
        moved = Move(pipes_.out, bytes, patience);
    if (moved.failure) throw *moved.failure;
    if (moved.bytes != data.size()) throw UsbEnd::Failed;
}

std::size_t UsbConnection::TakeLeft(std::span<std::uint8_t> data) {
    const std::size_t size = std::min(data.size(), left_.size());
    std::copy_n(left_.begin(), size, data.begin());
    left_ = left_.subspan(size);
    return size;
}

std::size_t UsbConnection::Read(std::span<std::uint8_t> data, const Patience& patience) {
    // Asked before TakeLeft, which may empty left_. Say 100 bytes are wanted, a packet is 512 and
    // 300 come: 100 are returned and 200 left. A read of 500 then gets those 200 without waiting,
    // since the short packet ended the answer.
    const bool isLast = !left_.empty() && endsThere_;
    const std::size_t before = TakeLeft(data);
    data = data.subspan(before);
    if (data.empty() || isLast) return before;

    const std::size_t packet = pipes_.in.packet;
    // Rounds up to whole packets, 513 to 1024 at 512 each, because a device that sends more than
    // the buffer holds makes the transfer fail. As `data` still has room, left_ is empty by now
    // and the resize breaks no view.
    packets_.resize((data.size() + packet - 1) / packet * packet);
    const Moved moved = Move(pipes_.in, packets_, patience);
    // Some halt the pipe behind the last of their data.
    const bool isGood = !moved.failure || (moved.failure == UsbEnd::Halted && moved.bytes > 0);
    left_ = std::span(packets_).first(moved.bytes);
    endsThere_ = isGood && moved.bytes < packets_.size();
    if (isGood) return before + TakeLeft(data);
    // With bytes from an earlier transfer in hand the failure isn't thrown, or the caller would
    // lose them.
    if (before == 0) throw *moved.failure;
    return before;
}

std::size_t UsbConnection::ReadEvent(std::span<std::uint8_t> data, const Patience& patience) {
    if (!pipes_.event) throw UsbEnd::Failed;
    std::vector<std::uint8_t> packet(pipes_.event->packet);
    const Moved moved = Move(*pipes_.event, packet, patience);
    if (moved.failure) throw *moved.failure;
    // Unlike in Read, what doesn't fit is dropped.
    const std::size_t size = std::min(moved.bytes, data.size());
    std::copy_n(packet.begin(), size, data.begin());
    return size;
}

void UsbConnection::Reset() {
    constexpr std::chrono::milliseconds silence(100);
    constexpr DWORD longest = 5000;  // milliseconds
    for (const UsbPipe& pipe : {pipes_.in, pipes_.out}) libusb_clear_halt(device_.get(), pipe.address);
    // Must come before the resize, which may move the bytes under the view.
    left_ = {};
    packets_.resize(0x10000);
    // Reads old data away until 100 ms pass without a byte, or for about 5 seconds if the device
    // keeps sending.
    for (const Deadline end(longest); !end.Passed();)
        if (Move(pipes_.in, packets_, {.timeout = silence}).bytes == 0) break;
}
