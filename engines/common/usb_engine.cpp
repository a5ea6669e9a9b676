/*
 * Carries out what USB engines share: finding out what a scanner has, sending it settings, and
 * starting and stopping a page. Commands go through `link`, and ExpectDone then judges the report
 * that the last one left there. A page needs a plan in plan_ before BeginScan, which hands out the
 * claim that marks the scanner as taken. StopScan gives up claim_ and releases the scanner.
 */
#include "engines/common/usb_engine.h"

#include "engines/common/scan_parameters.h"
#include "kit/device/engine_blocks.h"

namespace {

constexpr int noPage = 151;

}  // namespace

int UsbEngine::TakeStatus() {
    constexpr int nothingToReport = 123;
    // Read and cleared in one step, so an error that another thread sets meanwhile isn't lost.
    const int error = calls.lastError.exchange(0);
    return error ? error : nothingToReport;
}

void UsbEngine::GetToKnow() {
    // A width of 0 means that nobody has asked yet; later calls use what is in scanner_.
    if (scanner_.FlatbedMaxWidth == 0) Inquire(link, scanner_);
}

// Some scanners only say what they were made with.
UsbEngine::Accessories UsbEngine::FindAccessories() {
    constexpr int accessories = 0x64;
    GetToKnow();
    // Such a scanner counts as having a feeder if it has no flatbed beside it, and as having no
    // film unit.
    if (!scanner_.Ex4_DetectAccessories) return {scanner_.ADF && !scanner_.FB, false};
    const auto found = link.Read(accessories, 8);
    return {(found[0] & 1) != 0, (found[1] & 1) != 0};
}

bool UsbEngine::HasPaper() {
    const CommandLink::Brief brief;
    const bool hasPaper = FindAccessories().hasFeeder && link.HasPaper();
    // Without paper, or without a feeder, there is no stack left to hold on to.
    if (!hasPaper) calls.LeaveStack();
    return hasPaper;
}

void UsbEngine::ExpectPage(const EngineScanParam& page) {
    ExpectKind(page);
    if (page.ScanMethod > engine::Film) throw EngineError{noPage};  // they see one side only
}

// These engines let most of what scanners say pass.
void UsbEngine::ExpectDone(int refused) const {
    constexpr int recovered = 1;  // it has rounded a number, perhaps, and goes on
    if (link.report.key > recovered) throw EngineError{refused};
}

void UsbEngine::FeedPaper() {
    constexpr std::uint8_t feed[] = {0x31, 2, 0, 0, 0, 0, 0, 0, 0, 0};
    link.Run(feed, {}, Way::None);
}

void UsbEngine::Store(int type, std::span<const std::uint8_t> data, int qualifier) {
    constexpr int writeFailed = 250;
    link.Send(type, data, qualifier);
    ExpectDone(writeFailed);
}

// A scanner that refuses it would scan the page before.
void UsbEngine::SendWindow(std::span<const std::uint8_t> window, int refused) {
    std::vector<std::uint8_t> data(window.begin(), window.end());
    // Whatever goes wrong here, callers get the one error that they have named. The stack is held
    // only once the window was accepted.
    try {
        link.Write(scsi::SetWindowCDB(data.size()), data);
    } catch (const EngineError&) {
        throw EngineError{refused};
    }
    ExpectDone(refused);
    calls.HoldStack();
}

// A sign and a size of 23 bits.
void UsbEngine::MoveOptics(int place, std::size_t length, std::size_t at) {
    constexpr int moveOptics = 0x88;
    // From 1000 to 700 the way is -300, sent as 0x80, 0x01, 0x2C. The subtraction has 64 bits so
    // that it can't overflow, and `length` must be at least at + 3.
    const std::int64_t way = std::int64_t{place} - opticsAt, size = std::abs(way);
    std::vector<std::uint8_t> move(length);
    move[at] = static_cast<std::uint8_t>((size >> 16 & 0x7F) | (way < 0 ? 0x80 : 0));
    move[at + 1] = static_cast<std::uint8_t>(size >> 8);
    move[at + 2] = static_cast<std::uint8_t>(size);
    link.Send(moveOptics, move);
    // Set after sending, so a command that throws leaves the old place as the start of the next
    // way.
    opticsAt = place;
}

DeviceClaim UsbEngine::BeginScan(bool isFast) {
    constexpr int onePass = 0x40, fast = 0x80, notReady = 101;
    if (plan_.lines == 0) throw EngineError{noPage};
    // Held locally until it is returned: when a command below throws, the claim ends with this
    // call instead of blocking later pages.
    DeviceClaim claim(scanClaim);
    if (!claim.IsFirst()) throw EngineError{busy};
    side_.Begin(plan_);
    // Cleared before the scan starts, or a cancelled page would stop the next one as well.
    isCancelled = false;
    scsi::ScanCDB scan(1);
    scan.Control = (IsOnePass() ? onePass : 0) | (isFast ? fast : 0);
    link.Run(scsi::ReserveUnitCDB());
    link.Run(scan);
    ExpectDone(notReady);
    return claim;
}

void UsbEngine::StopScan() {
    // Without a claim of its own this engine may stop only when nobody scans.
    if (!claim_ && IsScanning()) throw EngineError{busy};  // another program is
    claim_ = {};
    if (page_.ScanMethod != engine::Feeder) calls.LeaveStack();
    const CommandLink::Brief brief;
    try {
        link.Run(scsi::ReleaseUnitCDB());
    } catch (const EngineError&) {
        if (!link.HasTwins()) throw;  // who works on the engine itself takes scanners away in mid-page
    }
    // The feeder is asked for paper after the release; HasPaper itself leaves the stack when there
    // is none.
    if (page_.ScanMethod == engine::Feeder) calls.TryToLeaveStack([&] { HasPaper(); });
}
