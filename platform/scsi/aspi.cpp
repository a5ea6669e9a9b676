/*
 * Sorts request records by their first byte and answers them at once, except SCSI commands, which
 * wait in a queue for the thread of the scanner they address. A command goes from
 * SendASPI32Command through Answer and Execute to a Channel that the one Bus finds; the channel's
 * Run loop executes it and writes the result into the sender's own record. The bus has a lock for
 * its map and each channel one for its queue and device; where both are held, the bus's is taken
 * first. The status is the last thing written to a record, since its sender may free it from then
 * on.
 */
#include "platform/scsi/aspi.h"

#include <pthread.h>

#include <algorithm>
#include <condition_variable>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>

#include "platform/scsi/scanners.h"
#include "platform/scsi/sg_unit.h"
#include "platform/system/lasting.h"
#include "platform/system/sync.h"

namespace {

constexpr DWORD pageSize = 4096, maxPages = largestTransfer / pageSize;

// Scanners take their data from the host with these; some callers leave the direction to the adapter.
bool SendsData(BYTE operationCode) {
    constexpr BYTE sending[] = {0x0A, 0x15, 0x1B, 0x1D, 0x24, 0x2A};
    return std::ranges::find(sending, operationCode) != std::end(sending);
}

// The first rule that applies wins: no data, then the sender's flags, then the operation code.
// With both flags set DataIn decides; with neither, 0x2A sends and 0x28, which isn't in the list,
// receives.
ScsiTransfer TransferOf(const AspiCommand& command) {
    if (command.dataLength == 0) return ScsiTransfer::None;
    if (command.flags & aspi::DataIn) return ScsiTransfer::FromScanner;
    if (command.flags & aspi::DataOut) return ScsiTransfer::ToScanner;
    return SendsData(command.command[0]) ? ScsiTransfer::ToScanner : ScsiTransfer::FromScanner;
}

// From here on the request is its sender's again. The event's handle is taken out before.
void Finish(AspiCommand& command, aspi::Status status) {
    const HANDLE event = command.flags & aspi::Notify ? command.event : 0;
    // Sense bytes, adapter status and residue must be in the record before this store, because a
    // sender that polls reads them as soon as it sees the new status.
    command.status = status;
    if (event) SetEvent(event);
}

// One scanner with the commands that wait for it. Its thread is never waited for, since a command may hang for good.
class Channel {
  public:
    // The thread holds a shared_ptr of its own, so a channel that the bus has dropped lives on
    // until Run returns.
    static std::shared_ptr<Channel> Open(const AttachedScanner& scanner) {
        const auto channel = std::make_shared<Channel>(scanner);
        std::thread([channel] { channel->Run(); }).detach();
        return channel;
    }

    explicit Channel(const AttachedScanner& scanner) : address_(scanner.address), device_(scanner.device) {}

    // The scanner is gone. What still waits for it ends.
    void Close() {
        const std::lock_guard lock(lock_);
        isClosed_ = true;
        // A running command is only asked to stop; Run reports its end and then sees isClosed_.
        // Run tests that flag before it renews the stop source, so this request can't get lost.
        runningStop_.request_stop();
        for (AspiCommand* command : std::exchange(waiting_, {})) Finish(*command, aspi::Aborted);
        changed_.notify_one();
    }

    // Returns a copy, which keeps the unit alive for the caller even if Execute puts a replacement
    // in its place meanwhile.
    std::shared_ptr<ScsiUnit> Device() const {
        const std::lock_guard lock(lock_);
        return device_;
    }
    bool HasLostIt() const { return hasLostIt_; }

    void Add(AspiCommand& command) {
        {
            const std::lock_guard lock(lock_);
            // A sender may have found the channel just before it was closed. Nobody would run the
            // command any more, so it ends here; the call still returns Pending and the record
            // says Aborted.
            if (isClosed_) return Finish(command, aspi::Aborted);
            waiting_.push_back(&command);
        }
        changed_.notify_one();  // who wakes up finds the lock free
    }

    // The pointer is only compared until it's found here, so every channel can be asked about a
    // command that belongs to another one, or to none.
    void Abort(AspiCommand* command) {
        const std::lock_guard lock(lock_);
        // While End writes a result, running_ is null already, and an abort that comes then
        // changes nothing.
        if (command == running_) {
            runningStop_.request_stop();
        } else if (std::erase(waiting_, command) > 0) {
            Finish(*command, aspi::Aborted);
        }
    }

    // Holds for commands that are taken from the queue later; the running one keeps the timeout it
    // started with.
    void SetTimeout(std::chrono::seconds timeout) {
        const std::lock_guard lock(lock_);
        timeout_ = timeout;
    }

  private:
    // Holds the lock except while the device works or a command is being ended, so that Add, Abort
    // and Close never wait for a scanner.
    void Run() {
        constexpr std::chrono::minutes idle(1);  // longer than somebody takes to feed the next sheet
        const auto isWanted = [this] { return isClosed_ || !waiting_.empty(); };
        std::unique_lock lock(lock_);
        for (;;) {
            if (!changed_.wait_for(lock, idle, isWanted)) {
                const auto device = device_;
                lock.unlock();
                device->Rest();
                lock.lock();
                // Waits without a limit, so the device is sent to rest once per idle spell and not
                // every minute. A command that came during Rest is noticed at once, as the
                // condition is tested before sleeping.
                changed_.wait(lock, isWanted);
            }
            // Nothing is left behind: Close has ended what was waiting, and Add refuses the rest.
            if (isClosed_) return;
            // Moves from the queue to running_ under one lock, so Abort finds the command in one
            // place or the other.
            running_ = waiting_.front();
            waiting_.pop_front();
            // A stop request can't be taken back; with the old source, the command after an
            // aborted one would be stopped at once.
            runningStop_ = std::stop_source();
            // The spans point into the sender's record and buffer, without a copy. That is why
            // both must stay until the status changes.
            const ScsiCommand command{
                .bytes = {running_->command, running_->commandLength},
                .transfer = TransferOf(*running_),
                .data = {static_cast<std::uint8_t*>(running_->data), running_->dataLength},
                .timeout = timeout_,
                .stop = runningStop_.get_token()};
            lock.unlock();
            const ScsiResult result = Execute(command);
            lock.lock();
            // Cleared before the command ends: its sender may send the same record again right
            // away, and Abort must then look for it in the queue.
            AspiCommand& ended = *std::exchange(running_, nullptr);
            lock.unlock();
            End(ended, result);  // its sender goes on at once, and the next command needs the lock
            lock.lock();
        }
    }

    // Runs on the channel's thread without the lock, which is taken just for reading and replacing
    // device_.
    ScsiResult Execute(const ScsiCommand& command) {
        const auto device = Device();
        ScsiResult result = device->Execute(command);
        const bool isLost = result.adapterStatus == aspi::SelectionTimeout;
        // Only a selection timeout, where no unit answered, leads to a second try on another unit,
        // and not when the sender has aborted the command.
        if (auto replacement = isLost && !result.aborted ? FindReplacement(address_, device) : nullptr) {
            result = replacement->Execute(command);
            const std::lock_guard lock(lock_);
            // The replacement stays even if its own try failed; later commands start with it.
            device_ = std::move(replacement);
        }
        // Judged by the last try, so a replacement that answered clears it. If it's set, the bus
        // looks for scanners anew at the next Find.
        hasLostIt_ = result.adapterStatus == aspi::SelectionTimeout;
        return result;
    }

    static void End(AspiCommand& command, const ScsiResult& result) {
        command.adapterStatus = result.adapterStatus;
        command.targetStatus = result.targetStatus;
        // Limited by what the sender made room for and by the 64 bytes of the record: a
        // senseLength of 14 gets at most 14 bytes, one of 255 at most 64. Bytes beyond the copied
        // ones keep their old content.
        const std::size_t room = std::min<std::size_t>(command.senseLength, std::size(command.sense));
        std::copy_n(result.sense.begin(), std::min(room, result.senseLength), command.sense);
        // Of 4096 bytes asked for and 1000 transferred, 3096 remain. The minimum keeps the
        // unsigned difference from wrapping when more is reported than was asked for.
        if (command.flags & aspi::Residue)
            command.dataLength -=
                static_cast<DWORD>(std::min<std::size_t>(result.transferred, command.dataLength));
        const bool good = result.adapterStatus == 0 && result.targetStatus == 0;
        // An abort outweighs both statuses, even when they say good.
        Finish(command, result.aborted ? aspi::Aborted : good ? aspi::Done : aspi::Failed);
    }

    const ScannerAddress address_;
    // Guards the fields below, except for the atomic one, which the bus reads without it.
    mutable std::mutex lock_;
    std::shared_ptr<ScsiUnit> device_;
    std::condition_variable changed_;
    bool isClosed_ = false;
    std::atomic<bool> hasLostIt_ = false;
    std::deque<AspiCommand*> waiting_;
    AspiCommand* running_ = nullptr;
    std::stop_source runningStop_;
    std::chrono::seconds timeout_{0};
};

// The channels by address. Each public method takes the lock itself and hands out shared pointers,
// so callers work with a channel after the lock is free.
class Bus {
  public:
    // Looks for scanners only when the address is unknown or its channel has lost its unit; other
    // commands are spared the listing. A lost channel whose unit is still listed is returned as it
    // is.
    std::shared_ptr<Channel> Find(const ScannerAddress& address) {
        const std::lock_guard lock(lock_);
        auto found = channels_.find(address);
        if (found == channels_.end() || found->second->HasLostIt()) {
            Look();
            found = channels_.find(address);
        }
        return found == channels_.end() ? nullptr : found->second;
    }

    std::vector<std::shared_ptr<Channel>> All() {
        const std::lock_guard lock(lock_);
        std::vector<std::shared_ptr<Channel>> all;
        for (const auto& [address, channel] : channels_) all.push_back(channel);
        return all;
    }

    int AdapterCount() {
        const std::lock_guard lock(lock_);
        Look();
        // Numbers without a scanner count too: one scanner at adapter 2 makes at least 3. Without
        // any scanner the result is 0, whatever adapters the machine has.
        return channels_.empty() ? 0 : std::max(CountAdapters(), channels_.rbegin()->first.adapter + 1);
    }

    // Shows the state of the last Look; Inquire has just caused one by asking for the count.
    std::vector<std::shared_ptr<Channel>> AtAdapter(int adapter) {
        const std::lock_guard lock(lock_);
        std::vector<std::shared_ptr<Channel>> found;
        for (const auto& [address, channel] : channels_)
            if (address.adapter == adapter) found.push_back(channel);
        return found;
    }

    void Rescan() {
        const std::lock_guard lock(lock_);
        Look();
    }

  private:
    // Needs the lock held. Channels that are still valid move to the new map with their queues and
    // running commands; what remains in the old map is closed.
    void Look() {
        std::map<ScannerAddress, std::shared_ptr<Channel>> found;
        const std::vector<AttachedScanner> scanners = ListScanners();
        for (auto place = scanners.rbegin(); place != scanners.rend(); ++place) {
            const AttachedScanner& scanner = *place;  // of simulated ones with the same address, the last
            if (scanner.bus != ScannerBus::Scsi || found.contains(scanner.address)) continue;
            const auto known = channels_.find(scanner.address);
            // Another unit at a known address gets a new channel, and the commands for the old one
            // end as aborted.
            const bool isKnown = known != channels_.end() && known->second->Device() == scanner.device;
            found[scanner.address] = isKnown ? channels_.extract(known).mapped() : Channel::Open(scanner);
        }
        for (const auto& [address, channel] : channels_) channel->Close();
        channels_ = std::move(found);
    }

    std::mutex lock_;
    std::map<ScannerAddress, std::shared_ptr<Channel>> channels_;
};

// The child's handler builds a new bus over the old one without destroying that, since its lock
// may have been held by a thread that the child doesn't have.
Bus& TheBus() {
    static Lasting<Bus> bus;
    // A forked child has none of the channels' threads.
    static const int renewed = pthread_atfork(nullptr, nullptr, [] { std::construct_at(&*bus); });
    static_cast<void>(renewed);
    return *bus;
}

aspi::Status Execute(AspiCommand& command) {
    const auto channel = TheBus().Find({command.adapter, command.target, command.unit});
    if (!channel) {  // an adapter whose only scanner was switched off is there all the same
        // AdapterCount gives 0 when no scanner is left, hence the second count beside it.
        const int adapters = std::max(TheBus().AdapterCount(), CountAdapters());
        return command.adapter < adapters ? aspi::NoDevice : aspi::InvalidAdapter;
    }
    // A longer command would make Run read past the record's 16 command bytes.
    if (command.commandLength == 0 || command.commandLength > std::size(command.command))
        return aspi::InvalidRequest;
    // Must come before Add: the channel's thread may end the command before Add returns, and a
    // later store would wipe out its result.
    command.status = aspi::Pending;
    channel->Add(command);
    return aspi::Pending;
}

// The lowest byte goes first, whatever the machine's order: 0x00010000 becomes 00 00 01 00.
void PutLittleEndian(BYTE (&place)[4], DWORD value) {
    for (BYTE& byte : place) {
        byte = static_cast<BYTE>(value);
        value >>= 8;
    }
}

aspi::Status Inquire(AspiAdapterInquiry& inquiry) {
    const int count = TheBus().AdapterCount();
    if (inquiry.adapter >= count) return aspi::InvalidAdapter;
    inquiry.adapterCount = static_cast<BYTE>(count);
    const auto channels = TheBus().AtAdapter(inquiry.adapter);
    // An adapter below the count may still have no scanner, as when only number 2 has one and 0 is
    // asked about.
    inquiry.scsiId = channels.empty() ? 0xFF : 7;
    // Both texts fill their 16 characters exactly; no terminating zero is stored.
    std::memcpy(inquiry.manager, "ASPI for Linux  ", sizeof inquiry.manager);
    std::memcpy(inquiry.identifier, "SCSI scanners   ", sizeof inquiry.identifier);
    std::size_t pages = maxPages;  // what all its scanners can do
    // The weakest unit decides, rounded down to whole pages: 10000 bytes give 2 pages, so 8192
    // bytes and a page count of 3. Without scanners the general limit stands.
    for (const auto& channel : channels) pages = std::min(pages, channel->Device()->MostAtOnce() / pageSize);
    PutLittleEndian(inquiry.maxTransfer, static_cast<DWORD>(pages) * pageSize);
    PutLittleEndian(inquiry.maxPages, static_cast<DWORD>(pages) + 1);
    return aspi::Done;
}

// Done means that the abort was passed on. The command itself may still run, and its sender has to
// wait for its own status.
aspi::Status Abort(const AspiAbort& abort) {
    for (const auto& channel : TheBus().All()) channel->Abort(abort.command);
    return aspi::Done;
}

aspi::Status SetTimeouts(const AspiTimeouts& timeouts) {
    const auto channel = TheBus().Find({timeouts.adapter, timeouts.target, timeouts.unit});
    if (!channel) return aspi::NoDevice;
    channel->SetTimeout(std::chrono::seconds(timeouts.seconds));
    return aspi::Done;
}

aspi::Status Rescan() {
    // Comes first, because the bus compares its channels with the list as it is after this.
    LookForScsiScannersAnew();
    TheBus().Rescan();
    return aspi::Done;
}

// Everything but a running command is done at once.
template <typename Request>
DWORD Answer(void* request, aspi::Status (*handle)(Request&)) {
    auto& record = *static_cast<Request*>(request);
    const aspi::Status status = handle(record);
    // A pending record isn't touched again: it may have ended already and be freed by its sender.
    if (status != aspi::Pending) record.status = status;
    return status;
}

}  // namespace

DWORD SendASPI32Command(void* request) {
    switch (*static_cast<BYTE*>(request)) {
        case aspi::InquireAdapter: return Answer<AspiAdapterInquiry>(request, Inquire);
        case aspi::Execute: return Answer<AspiCommand>(request, Execute);
        // The lambda adapts the signature, since Answer takes a pointer to a function with a
        // non-const reference.
        case aspi::Abort: return Answer<AspiAbort>(request, [](AspiAbort& abort) { return Abort(abort); });
        case aspi::Rescan: return Answer<AspiRescan>(request, [](AspiRescan&) { return Rescan(); });
        case aspi::SetTimeouts:
            return Answer<AspiTimeouts>(request,
                                        [](AspiTimeouts& timeouts) { return SetTimeouts(timeouts); });
        // An unknown request is treated as the shortest record, of which only the status byte is
        // written.
        default: return Answer<AspiRescan>(request, [](AspiRescan&) { return aspi::InvalidRequest; });
    }
}

DWORD GetASPI32SupportInfo() {
    const int adapters = TheBus().AdapterCount();
    // Two adapters give 0x0102, none gives 0xE800.
    return adapters == 0 ? aspi::NoAdapters << 8 : aspi::Done << 8 | static_cast<DWORD>(adapters);
}

BOOL GetASPI32Buffer(AspiBuffer* buffer) {
    if (buffer->length == 0 || buffer->length > maxPages * pageSize) return FALSE;
    // The memory is zeroed whether or not zeroFill asks for it.
    buffer->data = std::calloc(buffer->length, 1);
    return buffer->data != nullptr;
}

BOOL FreeASPI32Buffer(AspiBuffer* buffer) {
    std::free(buffer->data);
    // A second call with the same record then frees a null pointer, which does nothing.
    buffer->data = nullptr;
    return TRUE;
}

BOOL TranslateASPI32Address(DWORD*, DWORD*) {
    return FALSE;
}
