/*
 * Sends SCSI commands to a scanner through an ASPI library loaded at run time, and turns what went
 * wrong into thrown error codes. Open loads the library and lists the adapters; SetConnection, or
 * the pair BeginConnections and NextConnection, then chooses the address. Reads, writes and plain
 * commands meet in Execute, which fills the one request_, waits for it in Run, copies data and
 * sense back and hands the status to Judge. commandLock_ lets one command run at a time, and
 * sense_ and missing_ describe the last one, so they must be asked before the next is sent.
 */
#include "kit/device/scsi_transport.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "kit/device/sense.h"
#include "kit/module/catch_error.h"
#include "kit/module/text.h"
#include "platform/system/debug.h"
#include "platform/system/meanwhile.h"
#include "platform/system/optional_library.h"
#include "platform/system/sync.h"
#include "platform/system/text.h"
#include "platform/system/time.h"
#include "platform/system/version.h"
#include "platform/window/dialog.h"
#include "platform/window/wait_cursor.h"
#include "runtime/protocol.h"

namespace {

constexpr char aspiLibrary[] = "wnaspi32.dll";
// Packed like version_, with the major number in the high word: 0x00040005, so that comparing the
// numbers compares the versions.
constexpr DWORD newAspi = 4 << 16 | 5;  // the first version that tells its largest transfer
constexpr std::size_t longestInquiry = 111;
// FillRequest and ClearUnread share this limit: a read up to this size starts from the caller's
// bytes, a larger one has its missing end cleared.
constexpr std::size_t largestBlock = 1088;  // what the scanner leaves unwritten of a block stays as it was

// READ(6) and SEND(6), for scanners that speak in plain bytes.
struct PlainTransferCDB : SDKCmdC {
    PlainTransferCDB(const char* name, int operationCode, std::size_t length) : SDKCmdC(name) {
        OperationCode = operationCode;
        TransferLength = static_cast<std::uint32_t>(length);
    }
    Byte OperationCode{this, "OperationCode"};
    BitField bits1{this};
    Bits LUN{this, "LUN", 0xE0};
    ThreeBytes TransferLength{this, "TransferLength"};
    Reserved reserved5{this, 1};
};

}  // namespace

struct SDKScsiC::Library {
    const OptionalLibrary module{aspiLibrary, {"SendASPI32Command", "GetASPI32SupportInfo"}};
    decltype(&SendASPI32Command) send = module.Find<decltype(SendASPI32Command)>("SendASPI32Command");
    decltype(&GetASPI32SupportInfo) supportInfo =
        module.Find<decltype(GetASPI32SupportInfo)>("GetASPI32SupportInfo");
};

SDKScsiC::SDKScsiC() = default;

SDKScsiC::~SDKScsiC() {
    SDKScsiC::Close();
}

// ---- Opening and choosing

void SDKScsiC::Open(int options) {
    Close();
    listsUnits_ = options & EnumerateUnits;
    SetTimeout(5000);
    // Just enough to reach bytes 12 and 13, which AwaitReady needs.
    senseLength_ = 14;
    FindAdapters();
}

// An early return leaves library_ and adapters_ as they were. It takes no lock of its own, as
// Rescan calls it with commandLock_ held.
void SDKScsiC::FindAdapters() {
    auto library = std::make_unique<Library>();
    if (!library->module) return;
    // The low byte is the number of adapters, the next one the status: 0x0102 means status 1 and
    // two adapters.
    const DWORD support = library->supportInfo();
    const bool hasAdapters = (support >> 8 & 0xFF) == aspi::Done;
    if (!hasAdapters && !WantsSimulatedConnection()) return;
    library_ = std::move(library);

    const FileVersion version = FindFileVersion(aspiLibrary).value_or(FileVersion{});
    version_ = static_cast<DWORD>(version[0]) << 16 | version[1];

    adapters_.clear();
    const int count = hasAdapters ? std::min<int>(support & 0xFF, 8) : 0;
    for (int adapter = 0; adapter < count; ++adapter) {
        AspiAdapterInquiry inquiry;
        inquiry.adapter = static_cast<BYTE>(adapter);
        if (library_->send(&inquiry) != aspi::Done) break;
        if (inquiry.scsiId != 0xFF) adapters_.push_back(adapter);
    }
    request_ = std::make_unique<AspiRequest>();
}

void SDKScsiC::Close() {
    // Waits for a command in Execute, which uses the request and the library under the same lock.
    const std::lock_guard lock(commandLock_);
    request_.reset();
    adapters_.clear();
    library_.reset();
}

void SDKScsiC::Rescan() {
    const std::lock_guard lock(commandLock_);
    const WaitCursor wait;
    // A library of its own, so this works even when Open kept none. Without known adapters number
    // 0 is tried. The answers are ignored, as FindAdapters asks anew.
    const Library library;
    if (!library.module) return;
    for (const int adapter : adapters_.empty() ? std::vector{0} : adapters_) {
        AspiRescan rescan;
        rescan.adapter = static_cast<BYTE>(adapter);
        library.send(&rescan);
    }
    FindAdapters();
}

// A text that can't be read throws and leaves the default address; an adapter that isn't there
// only leaves isPlace_ false. "None" changes nothing but noDevice_, with which Execute gives zeros
// and reports no error.
void SDKScsiC::SetConnection(const std::string& text) {
    noDevice_ = EqualNoCase(text, "None");
    if (noDevice_) return;
    const auto address = ParseScannerAddress(text);
    address_ = address.value_or(ScannerAddress{});
    isPlace_ = false;
    if (!address) throw error::NothingThere;
    // This and the limit belong to the device before: MatchInquiry would compare the old answer,
    // and InquireAdapter can only lower the limit.
    inquiry_.clear();
    maxTransfer_ = 0xFFFFFFFF;
    isPlace_ = library_ && InquireAdapter();
}

// False: there is none with this number.
bool SDKScsiC::InquireAdapter() {
    AspiAdapterInquiry inquiry;
    inquiry.adapter = static_cast<BYTE>(address_.adapter);
    if (library_->send(&inquiry) != aspi::Done) return false;
    if (version_ < newAspi) return true;

    // These name a limit that isn't theirs.
    const std::string identifier = ToLower({inquiry.identifier, sizeof inquiry.identifier});
    if (identifier.starts_with("adpu160m") || identifier.starts_with("kf650")) return true;

    DWORD pages = 0;
    for (int i = 3; i >= 0; --i) pages = pages << 8 | inquiry.maxPages[i];
    // A buffer that begins inside a page touches one page more than its length needs, so 17 pages
    // allow 65536 bytes. One page gives 0, which sets no limit; 0 pages wrap round to 0xFFFFF000,
    // nearly none.
    const DWORD limit = (pages - 1) * 4096;
    if (limit != 0) maxTransfer_ = std::min<std::size_t>(maxTransfer_, limit);
    return true;
}

int SDKScsiC::SetTimeout(int milliseconds) {
    return std::exchange(timeout_, milliseconds);
}

void SDKScsiC::SetSenseLength(int bytes) {
    senseLength_ = std::clamp(bytes, 0, static_cast<int>(sense_.size()));
}

// ---- Who is there

void SDKScsiC::BeginConnections() {
    // NextConnection restores the address only when no candidate is left, so a search broken off
    // keeps the last one tried.
    SaveAddress();
    inquiry_.clear();
    offersSimulation_ = true;
    noDevice_ = true;
    candidates_.clear();
    for (const int adapter : adapters_)
        for (int target = 0; target < 16; ++target)
            for (int unit = 0; unit < (listsUnits_ ? 8 : 1); ++unit)
                candidates_.push_back({adapter, target, unit});
    // NextConnection takes from the end, so this makes the lowest adapter, target and unit come
    // first.
    std::ranges::reverse(candidates_);
}

bool SDKScsiC::NextConnection(std::string& text, std::string& description) {
    // Offered once at most. noDevice_ is still true when this returns, so the commands that follow
    // are simulated.
    if (std::exchange(offersSimulation_, false) && WantsSimulatedConnection()) {
        text = "None";
        description = "Simulated Connection";
        return true;
    }
    noDevice_ = false;
    while (!candidates_.empty()) {
        address_ = candidates_.back();
        candidates_.pop_back();
        // Skips an empty address without an inquiry. After a failed inquiry, an address is
        // skipped, too, if all 36 bytes still hold the 0xFF that Inquiry put there.
        if (!TellTimeout()) continue;
        // An answer that comes with an error is one too.
        if (!Probe(36) && std::ranges::count(inquiry_, 0xFF) == 36) continue;

        text = ScannerAddressText(address_, listsUnits_);
        char type[8];
        // Byte 0 as three digits, then bytes 8 to 35, which in an inquiry are vendor, product and
        // revision: type 6 gives "006" and 28 characters.
        std::snprintf(type, sizeof type, "%03d", inquiry_[0]);
        description = type + std::string(inquiry_.begin() + 8, inquiry_.begin() + 36);
        return true;
    }
    RestoreAddress();
    inquiry_.clear();
    return false;
}

// What came before a failure stays.
bool SDKScsiC::Probe(int length) {
    const Meanwhile probing(probing_, true);
    return CatchError([&] { Inquiry(length); }) == 0;
}

std::span<const std::uint8_t> SDKScsiC::Inquiry(int length) {
    // A read this short starts from the caller's bytes, so 0xFF still marks what the scanner
    // didn't write.
    inquiry_.assign(std::clamp<std::size_t>(length, 0, longestInquiry), 0xFF);
    SendCmdRead(scsi::InquiryCDB(length), inquiry_);
    return inquiry_;
}

static void TellOtherModel(std::span<const std::uint8_t> answer, const std::string& expected,
                           std::size_t different) {
    std::string bytes, names;
    for (const std::uint8_t byte : answer) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02X", byte);
        bytes += digits;
        names += byte >= 0x20 && byte < 0x7F ? static_cast<char>(byte) : '.';
    }
    OutputDebugString(("Another model, by byte " + std::to_string(different) + ": " + names +
                       "\n  answer   " + bytes + "\n  expected " + expected + "\n")
                          .c_str());
}

// Compares the answer with a pattern of two capital hex digits a byte, wherever the mask has '1'.
// An answer already long enough is used again. Once there is an answer but nothing to compare, as
// for an empty pattern, it is a match.
bool SDKScsiC::MatchInquiry(const std::string& pattern, const std::string& mask, int length) {
    if (noDevice_) return true;
    if (static_cast<int>(inquiry_.size()) < length) {
        const Meanwhile probing(probing_, true);
        const int end = CatchError([&] { Inquiry(length); });
        // Half an answer kept here could be taken for a whole one at the next call.
        if (end != 0) inquiry_.clear();
        // Everybody may ask who it is, unless another program has opened it for itself alone.
        if (end == error::ReservedByOther) throw error::DriverBusy;
        if (end != 0) return false;
    }
    // Ends where the shortest ends: a mask of 5 characters and the pattern "0600" compare 2 bytes
    // at most.
    const std::size_t count = std::min(
        {static_cast<std::size_t>(std::max(length, 0)), inquiry_.size(), mask.size(), pattern.size() / 2});
    for (std::size_t i = 0; i < count; ++i) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02X", inquiry_[i]);
        if (mask[i] != '1' || pattern.compare(2 * i, 2, digits) == 0) continue;
        TellOtherModel(inquiry_, pattern, i);
        return false;
    }
    return true;
}

// ---- Commands

void SDKScsiC::ReadData(int type, SDKCmdC& data, int qualifier) {
    SendCmdReadBlock(scsi::ReadCDB(type, data.GetLength(), qualifier), data);
}

void SDKScsiC::SendData(int type, const SDKCmdC& data, int qualifier) {
    SendCmdWriteBlock(scsi::SendCDB(type, data.GetLength(), qualifier), data);
}

void SDKScsiC::SendData(int type, std::span<const std::uint8_t> data, int qualifier) {
    SendCmdWrite(scsi::SendCDB(type, data.size(), qualifier), data);
}

void SDKScsiC::Inquire(SDKCmdC& data, int vendorPage) {
    SendCmdReadBlock(scsi::InquiryCDB(data.GetLength(), vendorPage), data);
}

void SDKScsiC::SetWindow(const SDKCmdC& data) {
    SendCmdWriteBlock(scsi::SetWindowCDB(data.GetLength()), data);
}

// The rest of a large buffer may hold what was read of another document.
void SDKScsiC::ClearUnread(std::span<std::uint8_t> data, std::size_t missing) {
    if (data.size() > largestBlock) std::ranges::fill(data.last(missing), 0);
}

// Who has waited in vain hears the next time at once what is the matter.
void SDKScsiC::AwaitReady() {
    constexpr int longest = 60'000, soon = 10'000;  // milliseconds
    constexpr int notReady = 2, becomesReady = 0x0401;
    // Unsigned, so the difference holds when the tick count wraps. Within 10 seconds of giving up
    // the deadline is 0: one try, then the error.
    const bool isGivenUp = givenUp_ != 0 && GetTickCount() - givenUp_ < soon;
    for (const Deadline deadline(isGivenUp ? 0 : longest);; pause()) {
        try {
            return SendCmd(scsi::TestUnitReadyCDB());
        } catch (int) {
            // Sense key 2 with 04 01 in bytes 12 and 13 says that the unit is becoming ready. With
            // a sense length below 14 this isn't seen, and the first failure is thrown.
            const bool warmsUp =
                (sense_[2] & 0x0F) == notReady && (sense_[12] << 8 | sense_[13]) == becomesReady;
            if (warmsUp && deadline.Passed()) givenUp_ = GetTickCount();
            if (!warmsUp || deadline.Passed()) throw;
        }
    }
}

void SDKScsiC::SendCmd(const SDKCmdC& command) {
    // Ends a spell of silence, which CheckSilence measures from one empty picture read to the
    // next.
    silentSince_ = 0;
    OnCommand(command);
    Execute(command.Span(), {}, Direction::None);
}

void SDKScsiC::SendCmdReadBlock(const SDKCmdC& command, SDKCmdC& data, std::size_t length) {
    OnBlock(data);
    SendCmdRead(command, data.Span().first(length ? std::min(length, data.GetLength()) : data.GetLength()));
    data.Dump(4);
}

void SDKScsiC::SendCmdRead(const SDKCmdC& command, std::span<std::uint8_t> buffer,
                           std::shared_ptr<void> owner) {
    OnCommand(command);
    Execute(command.Span(), buffer, Direction::In, owner);
    for (int again = 0; again < 2 && IsHalfInquiry(command, buffer); ++again)
        Execute(command.Span(), buffer, Direction::In, owner);
    constexpr int read = 0x28, picture = 0;
    if (command.Span()[0] == read && command.Span()[2] == picture)
        CheckSilence(!buffer.empty() && ReceivedOf(buffer.size()) == 0);
}

// It may have nothing more for a moment, and calls that good. What nobody wants any more isn't waited for as long.
void SDKScsiC::CheckSilence(bool isSilent) {
    constexpr DWORD moment = 10, longestUnwanted = 1000;
    // Taken out first, so that data or a timeout leaves no spell behind. The first empty read
    // gives a silence of 0 and sets the start; later ones put the same start back.
    const DWORD since = std::exchange(silentSince_, 0);
    if (!isSilent) return;
    const DWORD silence = since != 0 ? GetTickCount() - since : 0;
    if (silence > longestUnwanted && isCancelled()) throw error::Cancelled;
    if (silence > static_cast<DWORD>(timeout_)) {
        Judge(error::TimedOut, nullptr);
        return;
    }
    silentSince_ = since != 0 ? since : GetTickCount();
    Sleep(moment);
}

// The scanner's description of itself says how long it is. Who took half of one would miss abilities.
bool SDKScsiC::IsHalfInquiry(const SDKCmdC& command, std::span<const std::uint8_t> answer) const {
    // Byte 4 counts what follows the first five: with 31 there, the answer has 36 bytes, so 20
    // received are half of one. It is read only when it has come, and a full buffer is never half.
    constexpr std::size_t head = 5;
    const std::size_t come = ReceivedOf(answer.size());
    return command.Span().front() == scsi::InquiryCDB().Span().front() && come < answer.size() &&
           (come < head || come < head + answer[head - 1]);
}

void SDKScsiC::SendCmdWriteBlock(const SDKCmdC& command, const SDKCmdC& data, std::size_t length) {
    data.Dump(4);
    OnBlock(data);
    SendCmdWrite(command, data.Span().first(length ? std::min(length, data.GetLength()) : data.GetLength()));
}

void SDKScsiC::SendCmdWrite(const SDKCmdC& command, std::span<const std::uint8_t> data) {
    silentSince_ = 0;
    OnCommand(command);
    Execute(command.Span(), {const_cast<std::uint8_t*>(data.data()), data.size()},
            Direction::Out);  // only read
}

void SDKScsiC::SendRaw(std::span<const std::uint8_t> command, std::span<std::uint8_t> data,
                       Direction direction) {
    // The operation code sets the length, and what follows it in the command is dropped. OnCommand
    // isn't called for these.
    const std::size_t length = command.empty() ? 0 : scsi::CommandLength(command[0]);
    if (length == 0 || length > command.size()) {
        Judge(error::NothingThere, nullptr);
        return;
    }
    Execute(command.first(length), data, direction);
}

int SDKScsiC::Read(std::span<std::uint8_t> buffer) {
    const auto wanted = buffer.first(std::min(buffer.size(), maxTransfer_));
    SendCmdRead(PlainTransferCDB("ReadCDB", 0x08, wanted.size()), wanted);
    return static_cast<int>(ReceivedOf(wanted.size()));
}

void SDKScsiC::Send(std::span<const std::uint8_t> data) {
    SendCmdWrite(PlainTransferCDB("SendCDB", 0x0A, data.size()), data);
}

void SDKScsiC::Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data,
                       Direction direction, std::shared_ptr<void> owner) {
    const std::lock_guard lock(commandLock_);
    // Cleared before any early return, so that HasRefused and MissingBytes don't speak of the
    // command before.
    missing_ = 0;
    sense_.fill(0);
    if (noDevice_) {
        if (direction == Direction::In) std::ranges::fill(data, 0);
        return;
    }
    if (!library_) {
        Judge(error::NoAspi, nullptr);
        return;
    }
    TellTimeout();
    const auto passing = data.first(std::min(data.size(), maxTransfer_));
    bool hasEnded = false;
    // The request is filled inside, so each run of the callback starts with a fresh one. It hands
    // back the sense bytes, or nothing after a hang.
    BehindNews([&]() -> std::span<const std::uint8_t> {
        FillRequest(command, passing, direction, owner);
        hasEnded = Run();
        request_->owner.reset();
        if (!hasEnded) return {};
        return request_->command.sense;
    });
    if (!hasEnded) {
        Judge(error::TimedOut, nullptr);
        return;
    }
    // What was cut off counts as missing: of 100000 bytes with a limit of 65536 and a residue of
    // 536, 35000 are. Data and sense are stored before Judge, so they are there even when it
    // throws.
    if (direction == Direction::In) missing_ = TakeData(passing) + data.size() - passing.size();
    const AspiCommand& done = request_->command;
    std::ranges::copy(done.sense, sense_.begin());
    const CommandStatus status{done.status, done.adapterStatus, done.targetStatus};
    Judge(0, &status);
}

void SDKScsiC::FillRequest(std::span<const std::uint8_t> command, std::span<std::uint8_t> data,
                           Direction direction, std::shared_ptr<void> owner) {
    std::vector<std::uint8_t>& copy = request_->copy;
    // An owner keeps the caller's buffer alive, so it is used directly. Otherwise the data goes
    // through a copy in the request, and a command that hangs doesn't touch the caller's memory. A
    // large read needs only the room, not the old bytes.
    if (owner)
        copy.clear();
    else if (direction == Direction::In && data.size() > largestBlock)
        copy.resize(data.size());
    else
        copy.assign(data.begin(), data.end());

    AspiCommand& request = request_->command;
    request.adapter = static_cast<BYTE>(address_.adapter);
    request.target = static_cast<BYTE>(address_.target);
    request.unit = static_cast<BYTE>(address_.unit);
    // Notify sets the event that Run waits for; Residue makes the library put the missing count
    // into dataLength, where TakeData reads it.
    request.flags = static_cast<BYTE>(static_cast<int>(direction) | aspi::Notify | aspi::Residue);
    request.data = owner ? data.data() : copy.data();
    request.dataLength = static_cast<DWORD>(data.size());
    request.senseLength = static_cast<BYTE>(senseLength_);
    request.commandLength = static_cast<BYTE>(std::min(command.size(), sizeof request.command));
    request.adapterStatus = request.targetStatus = 0;
    std::ranges::copy(command.first(request.commandLength), request.command);
    // Else the sense of an earlier command could be taken for this one's.
    std::ranges::fill(request.sense, 0);
    // Last, as owner is still tested above.
    request_->owner = std::move(owner);
}

// What has come of the data, to where the caller wants it. Answers how much hasn't.
std::size_t SDKScsiC::TakeData(std::span<std::uint8_t> data) {
    // dataLength holds the residue now: 4096 wanted and 1000 left means that 3096 have come. The
    // minimum keeps a larger residue from wrapping the subtraction below.
    const std::size_t missing = std::min<std::size_t>(request_->command.dataLength, data.size());
    const std::size_t come = data.size() - missing;
    if (request_->command.data != data.data())
        std::ranges::copy(std::span(request_->copy).first(come), data.begin());
    ClearUnread(data, missing);
    return missing;
}

// Each time: the scanner's other drivers tell theirs. False: nobody is there.
bool SDKScsiC::TellTimeout() {
    AspiTimeouts timeouts;
    timeouts.adapter = static_cast<BYTE>(address_.adapter);
    timeouts.target = static_cast<BYTE>(address_.target);
    timeouts.unit = static_cast<BYTE>(address_.unit);
    // Rounded up to whole seconds, so 1 to 1000 ms give 1 and 5001 give 6.
    timeouts.seconds = static_cast<DWORD>((timeout_ + 999) / 1000);
    return library_->send(&timeouts) != aspi::NoDevice;
}

// False when the command hung and was given up; the request is gone then.
bool SDKScsiC::Run() {
    // Before sending, or the signal of the last command would end the wait at once.
    ResetEvent(request_->command.event);
    if (library_->send(&request_->command) != aspi::Pending) return true;
    if (request_->EndsWithin(timeout_ + patience_.overdue)) return true;

    // Each Retry waits for patience_.retry more; Cancel leads to the abort. Execute holds
    // commandLock_ meanwhile, so other commands wait, too.
    while (AsksForPatience())
        if (request_->EndsWithin(patience_.retry)) return true;

    AspiRequest::Abort(request_, library_->send, patience_.abort);
    return false;
}

bool SDKScsiC::AsksForPatience() {
    const SDKContextGuardC context;
    const std::string text = Localised(
        "Retry means wait for command to abort, Cancel means exit loop.  Note that cancelling may cause "
        "unexpected results including crashing your computer");
    const std::string caption = Localised("SCSI Command Hung");
    return MessageBox(0, text.c_str(), caption.c_str(), MB_RETRYCANCEL | MB_ICONEXCLAMATION) == IDRETRY;
}

// ---- How it went

int SDKScsiC::MapStatus(int code, const CommandStatus* status) {
    // A code is thrown as it is; without code and status all is well. Failed goes on to the
    // adapter and target status, and even a Good target can't make it a success.
    if (code != 0) throw code;
    if (!status) return 0;
    switch (status->request) {
        case aspi::Done:
        case aspi::Failed: break;
        case aspi::Pending: throw error::CommandPending;
        case aspi::Aborted: throw error::CommandAborted;
        case aspi::InvalidRequest: throw error::InvalidCommand;
        case aspi::InvalidAdapter: throw error::InvalidAdapter;
        case aspi::NoDevice: throw error::InvalidTarget;
        default: throw error::CheckCondition;
    }
    if (status->adapter != 0) throw error::CheckCondition;
    switch (status->target) {
        case aspi::Busy: throw error::NoDevice;
        case aspi::ReservationConflict: throw error::ReservedByOther;
        case aspi::Good:
            if (status->request == aspi::Done) return 0;
            [[fallthrough]];
        default: throw error::CheckCondition;
    }
}

int SDKScsiC::CheckStatus(int code, const CommandStatus* status) {
    try {
        return MapStatus(code, status);
    } catch (int failure) {
        if (failure != error::CheckCondition || !status) throw;
    }
    scsi::SenseData sense;
    GetSense(sense);
    const bool hasReported = sense.ErrorCode != 0;  // else it has gone
    // OnSense decides what a report means: 0 lets the command pass as good. Without a report the
    // check condition stands.
    if (const int error = hasReported ? OnSense(sense) : error::CheckCondition) throw error;
    return 0;
}

void sense::TellUnknown(const scsi::SenseData& sense) {
    char line[100];
    std::snprintf(line, sizeof line, "The driver has no row for the report {%d, 0x%02X, 0x%02X}.\n",
                  int{sense.SenseKey}, int{sense.ExtendedKey}, int{sense.ExtendedQualifier});
    OutputDebugString(line);
}

int SDKScsiC::OnSense(const scsi::SenseData&) {
    return error::CheckCondition;
}

bool SDKScsiC::HasRefused() const {
    constexpr int senseKey = 2, illegalRequest = 5;
    // The key is the low half of the byte: 0x25 has a flag above it and is still key 5.
    return (sense_[senseKey] & 0x0F) == illegalRequest;
}

void SDKScsiC::GetSense(SDKCmdC& block) const {
    std::copy_n(sense_.begin(), std::min(block.GetLength(), sense_.size()), block.GetBuffer());
    block.Dump(4);
}

bool SDKScsiC::HasDoneNothing() const {
    constexpr int senseKey = 2, notReady = 2, unitAttention = 6;
    // Zeros, as Execute leaves them without a device, give false.
    const int key = sense_[senseKey] & 0x0F;
    return key == notReady || key == unitAttention || HasRefused();
}

std::size_t SDKScsiC::MissingBytes() const {
    scsi::SenseData sense;
    std::copy_n(sense_.begin(), sense.GetLength(), sense.GetBuffer());
    // With ILI set the scanner's own count goes before the library's residue.
    return sense.ILI ? sense.InformationBytes : missing_;
}
