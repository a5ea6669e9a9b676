#include "engines/common/usb_engine.h"

#include "kit/device/engine_blocks.h"

int UsbEngine::TakeStatus() {
    constexpr int nothingToReport = 123;
    const int error = calls.lastError.exchange(0);
    return error ? error : nothingToReport;
}

void UsbEngine::GetToKnow() {
    if (scanner_.FlatbedMaxWidth == 0) Inquire(link, scanner_);
}

// Some scanners only say what they were made with.
UsbEngine::Accessories UsbEngine::FindAccessories() {
    constexpr int accessories = 0x64;
    GetToKnow();
    if (!scanner_.Ex4_DetectAccessories) return {scanner_.ADF && !scanner_.FB, false};
    const auto found = link.Read(accessories, 8);
    return {(found[0] & 1) != 0, (found[1] & 1) != 0};
}

bool UsbEngine::HasPaper() {
    const CommandLink::Brief brief;
    std::uint8_t paper[1] = {};
    if (FindAccessories().hasFeeder) link.Read(engine::MediaCheckCDB(), paper);
    return paper[0];
}

DeviceClaim UsbEngine::BeginScan(bool isOnePass, bool isFast) {
    constexpr int noPage = 151, onePass = 0x40, fast = 0x80;
    if (plan_.lines == 0) throw EngineError{noPage};
    DeviceClaim claim(scanClaim);
    if (!claim.IsFirst()) throw EngineError{busy};
    side_.Begin(plan_);
    scsi::ScanCDB scan(1);
    scan.Control = (isOnePass ? onePass : 0) | (isFast ? fast : 0);
    link.Run(scsi::ReserveUnitCDB());
    link.Run(scan);
    return claim;
}

void UsbEngine::StopScan() {
    if (!claim_ && IsScanning()) throw EngineError{busy};  // another program is
    claim_ = {};
    const CommandLink::Brief brief;
    link.Run(scsi::ReleaseUnitCDB());
}
