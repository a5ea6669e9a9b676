#include "kit/device/sti_transport.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "kit/module/catch_error.h"
#include "kit/module/module.h"
#include "platform/scsi/closed_files.h"
#include "platform/scsi/lasting_numbers.h"
#include "platform/system/sync.h"
#include "platform/system/text.h"
#include "platform/system/time.h"
#include "runtime/link_errors.h"

namespace {

struct Prefix {
    std::string_view text;
    bool local;
};
constexpr int askedInquiry = 36;  // bytes, of scanners that are being listed
constexpr int wholeInquiry = 111;

constexpr Prefix prefixes[] = {{"STI - ", true}, {"NET - ", false}, {"Network - ", false}};

const Prefix* PrefixOf(std::string_view text) {
    const auto found = std::ranges::find_if(prefixes, [&](const Prefix& prefix) {
        return EqualNoCase(text.substr(0, prefix.text.size()), prefix.text);
    });
    return found == std::end(prefixes) ? nullptr : found;
}

}  // namespace

ScsiIoTypeSTI& SDKSTIPassthroughC::Io() {
    if (!io_) io_ = std::make_unique<ScsiIoTypeSTI>();
    return *io_;
}

void SDKSTIPassthroughC::Close() {
    candidates_.clear();
    io_.reset();
    SDKScsiC::Close();
}

void SDKSTIPassthroughC::Rescan() {
    SDKScsiC::Rescan();
    const std::lock_guard lock(CommandLock());
    candidates_.clear();
    if (io_) io_->Rescan();
}

// ---- Choosing

std::string SDKSTIPassthroughC::NameOf(const StiScanner& scanner) {
    if (habits_.name == StiName::Model || !scanner.driver.empty()) return scanner.name;
    const std::string internal = Narrow(scanner.internalName);
    const std::string number = internal.size() < 4 ? "" : internal.substr(internal.size() - 4);
    return habits_.name == StiName::Place && number.starts_with("00") ? number.substr(2) : number;
}

bool SDKSTIPassthroughC::Offers(const StiScanner& scanner) {
    const StiScanner* launching = habits_.launchingOnly ? Io().Launching() : nullptr;
    if ((launching && launching != &scanner) || (habits_.localOnly && !scanner.local)) return false;
    if (!scanner.driver.empty()) return EqualNoCase(scanner.driver, SDKGetModuleBaseName());
    return habits_.name == StiName::Place || (NameOf(scanner).size() > 3 && AcceptsDevice(scanner.name));
}

void SDKSTIPassthroughC::SetConnection(const std::string& text) {
    if (io_) io_->Close();
    const Prefix* prefix = PrefixOf(text);
    stillImage_ = prefix != nullptr;
    hasAnswered_ = false;
    connection_.clear();
    if (prefix)
        OpenStillImage(text.substr(prefix->text.size()), prefix->local);
    else
        SDKScsiC::SetConnection(text);
    connection_ = text;
}

void SDKSTIPassthroughC::OpenStillImage(const std::string& name, bool local) {
    noDevice_ = isPlace_ = false;
    const bool isOneDigit = habits_.name == StiName::Place && name.size() == 1;
    const std::string wanted = isOneDigit ? "0" + name : name;
    bool isOthers = false;
    for (const StiScanner& scanner : Io().Scanners()) {
        if (scanner.local != local || !EqualNoCase(NameOf(scanner), wanted)) continue;
        isOthers = !Offers(scanner);
        if (isOthers) continue;
        isPlace_ = true;
        isShared_ = !scanner.driver.empty();
        if (Io().Open(scanner, timeout_)) return isShared_ ? NeedLink() : void();
        if (!CommandThatOpensScanner().empty()) throw error::ScannerClosed;
        throw Io().IsTaken() ? error::DriverBusy : error::NoDevice;
    }
    const int numbers = CountLastingNumbers(local ? stillImageNumbers : networkNumbers);
    isPlace_ = !isOthers && (habits_.name == StiName::Model || std::atoi(name.c_str()) < numbers);
    throw error::NothingThere;
}

// Until now nobody has asked the other computer.
void SDKSTIPassthroughC::NeedLink() {
    const bool isOnline = Io().IsOnline();
    if (const int code = LinkError(LastLinkFailure())) throw code;
    if (!isOnline) throw error::NoDevice;
}

void SDKSTIPassthroughC::ReleaseConnection() {
    connection_.clear();
    if (io_) io_->Close();
}

bool SDKSTIPassthroughC::MayBeSwitchedOff() const {
    return stillImage_ ? isPlace_ && !hasAnswered_ : SDKScsiC::MayBeSwitchedOff();
}

// A scanner that was chosen by its name is the right one. While the user hasn't chosen yet, it is what it says it is. Where
// the name doesn't tell, only one of the driver's own ends the search.
bool SDKSTIPassthroughC::MatchInquiry(const std::string& pattern, const std::string& mask, int length) {
    if (!stillImage_ || noDevice_) return SDKScsiC::MatchInquiry(pattern, mask, length);
    if (AsksAlways()) {
        hasAnswered_ = hasAnswered_ || Probe(wholeInquiry);
        const bool isOwn = hasAnswered_ && SDKScsiC::MatchInquiry(pattern, mask, length);
        foundStillImage_ = foundStillImage_ || (isOwn && !isShared_);  // others may be here
        return isOwn;
    }
    return !hasAnswered_ || SDKScsiC::MatchInquiry(pattern, mask, std::min(length, askedInquiry));
}

// ---- Who is there

void SDKSTIPassthroughC::BeginConnections() {
    candidates_.clear();
    for (const StiScanner& scanner : Io().Scanners())
        if (Offers(scanner)) candidates_.push_back(&scanner);
    std::ranges::reverse(candidates_);
    offersSimulation_ = true;
    listsScsi_ = foundStillImage_ = false;
}

bool SDKSTIPassthroughC::NextConnection(std::string& text, std::string& description) {
    if (std::exchange(offersSimulation_, false) && WantsSimulatedConnection()) {
        text = "None";
        description = "Simulated Connection";
        return true;
    }
    while (!candidates_.empty()) {
        const StiScanner& scanner = *candidates_.back();
        candidates_.pop_back();
        if (!Answers(scanner)) continue;
        foundStillImage_ = foundStillImage_ || !(AsksAlways() || isShared_);
        text = (scanner.local ? "STI - " : "NET - ") + NameOf(scanner);
        description = scanner.name;
        return true;
    }
    if (foundStillImage_) return false;

    stillImage_ = false;
    if (!std::exchange(listsScsi_, true)) {
        SDKScsiC::BeginConnections();
        offersSimulation_ = false;
    }
    return SDKScsiC::NextConnection(text, description);
}

bool SDKSTIPassthroughC::Answers(const StiScanner& scanner) {
    stillImage_ = true;
    noDevice_ = hasAnswered_ = false;
    isShared_ = !scanner.driver.empty();
    if (!Io().Open(scanner, 0)) return habits_.listsBusyScanners;
    const bool needsNoInquiry = !AsksAlways() && (!habits_.speaksScsi || Io().IsHighSpeed());
    hasAnswered_ =
        habits_.speaksScsi && Probe(AsksAlways() ? wholeInquiry : askedInquiry);  // which model is it?
    Io().Close();
    return needsNoInquiry || hasAnswered_;
}

void SDKSTIPassthroughC::EndConnections() {
    candidates_.clear();
    stillImage_ = hasAnswered_ = false;
    const std::string before = connection_;
    if (!before.empty()) CatchError([&] { SetConnection(before); });  // it may have gone meanwhile
}

// ---- Commands

void SDKSTIPassthroughC::Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data,
                                 Direction direction, std::shared_ptr<void> owner) {
    if (!stillImage_ || noDevice_) return SDKScsiC::Execute(command, data, direction, std::move(owner));

    const std::lock_guard lock(CommandLock());
    missing_ = 0;
    sense_.fill(0);
    if (!io_ || !io_->IsOpen()) {
        Judge(error::NoDevice, nullptr);
        return;
    }
    const DWORD start = GetTickCount();
    StiStatus status;
    const auto run = [&] {
        BehindNews([&]() -> std::span<const std::uint8_t> {
            status = io_->Execute(habits_.record, command, data, direction, timeout_);
            return status.sense;
        });
    };
    run();
    while (io_->IsLocal() && status.IsBusy()) {
        if (GetTickCount() - start >= static_cast<DWORD>(timeout_)) {
            Judge(error::NoDevice, nullptr);
            return;
        }
        Sleep(100);
        run();
    }
    if (direction == Direction::In) {
        missing_ = data.size() - std::min(io_->Transferred(), data.size());
        ClearUnread(data, missing_);
    }
    isReserved_ = status.IsReserved();
    std::ranges::copy(status.sense, sense_.begin());
    if (io_->HasTimedOut()) {
        Judge(error::TimedOut, nullptr);
        return;
    }
    const CommandStatus end{.request = static_cast<int>(status.status)};
    Judge(0, &end);
}

int SDKSTIPassthroughC::MapStatus(int code, const CommandStatus* status) {
    if (!stillImage_ || code != 0 || !status) return SDKScsiC::MapStatus(code, status);
    if (isReserved_) throw error::ReservedByOther;
    switch (status->request) {
        case 0: throw error::CommandPending;
        case 1:
        case 3:
        case 224:
        case 228:
        case 230: return 0;
        case 2: throw error::CommandAborted;
        case 128: throw error::InvalidCommand;
        case 129: throw error::InvalidAdapter;
        case 130: throw error::InvalidTarget;
        default: throw error::CheckCondition;
    }
}

bool SDKSTIPassthroughC::IsHighSpeed() const {
    const std::lock_guard lock(CommandLock());
    return stillImage_ && io_ && io_->IsHighSpeed();
}

std::size_t SDKSTIPassthroughC::GetMaxTransferLength() const {
    constexpr std::size_t fast = 0x100000, slow = 0x10000;
    if (!stillImage_ || noDevice_) return SDKScsiC::GetMaxTransferLength();
    return IsHighSpeed() ? fast : slow;
}

// ---- Plain bytes

std::size_t SDKSTIPassthroughC::ReadBytes(std::span<std::uint8_t> buffer) {
    const std::lock_guard lock(CommandLock());
    if (!noDevice_ && io_) return io_->Read(buffer);
    std::ranges::fill(buffer, 0);
    return noDevice_ ? buffer.size() : 0;
}

void SDKSTIPassthroughC::WriteBytes(std::span<const std::uint8_t> data) {
    const std::lock_guard lock(CommandLock());
    if (!noDevice_ && (!io_ || !io_->Write(data))) throw error::NoDevice;
}

void SDKSTIPassthroughC::ResetConnection() {
    const std::lock_guard lock(CommandLock());
    if (stillImage_ && io_) io_->Reset();
}
