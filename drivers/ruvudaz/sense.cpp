// What the scanner reports, as errors.
#include <algorithm>

#include "drivers/ruvudaz/device.h"
#include "platform/window/message.h"
#include "platform/window/window.h"
#include "runtime/protocol.h"

using sense::any;

// What a row of the table below can do besides naming an error: an action gets the row's error and
// returns the one to report.
struct SenseActions {
    using Row = SenseRow<RuvudazDeviceC>;

    // A SCSI device reports a reset as a unit attention, and a reset ends reservations, so the
    // flag must not go on claiming one.
    static int ForgetReservation(RuvudazDeviceC& device, int error) {
        device.isReserved_ = false;
        return error;
    }
    // The question is itself a command and may fail with the same sense; isAsking_ then ends the
    // recursion with the general error. A status that the table lacks keeps that error too.
    static int AskImprinter(RuvudazDeviceC& device, int error) {
        if (device.isAsking_) return error;
        const RuvudazDeviceC::Question question(device);
        const auto faults = device.habits_.imprinterFaults;
        const auto fault = std::ranges::find(faults, device.GetImprinterStatus(), &ImprinterFault::code);
        return fault == faults.end() ? error : fault->error;
    }
};

// Sense key, code, qualifier, error and perhaps an action. Within a key the rows with "any" stand
// after the exact ones, so that a search from the top finds 0x2, 0x80, 0x01 as an open cover
// before the last row of that key makes it "not ready". Keep new rows above the wider ones.
static constexpr SenseActions::Row familySense[] = {
    {0x2, 0x80, 0x01, error::CoverOpen},
    {0x2, 0x80, 0xFF, -4735},
    {0x2, any, any, error::NotReady},

    {0x3, any, 0x01, error::PaperJam},
    {0x3, any, 0x02, error::CoverOpen},
    {0x3, any, 0x03, error::NoPage},
    {0x3, any, 0x04, error::ScanStopped},  // a sheet that separates jobs
    {0x3, any, 0x06, error::EndOfData},
    {0x3, any, 0x07, -4902},
    {0x3, any, 0x10, -4923},
    {0x3, any, 0x13, error::DuplexNotReady},
    {0x3, any, 0x80, -4948},

    {0x4, 0x04, 0x00, error::WrongScanner},
    {0x4, 0x04, {0x01, 0x02}, error::NotReady},
    {0x4, 0x04, 0x03, error::ScannerHardware},
    {0x4, 0x44, any, -4719},
    {0x4, 0x47, any, -4720},
    {0x4, 0x80, 0x01, -4715},
    {0x4, 0x80, 0x02, -4716},
    {0x4, 0x80, 0x03, error::LampFailure},
    {0x4, 0x80, 0x04, -4717},
    {0x4, 0x80, 0x05, error::ScannerFault},
    {0x4, 0x80, 0x06, -4718},
    {0x4, 0x80, 0x08, -4903},
    {0x4, 0x80, 0x10, error::ImprinterFailed, SenseActions::AskImprinter},
    {0x4, 0x80, 0x11, -4912},
    {0x4, 0x80, 0x51, -4891},
    {0x4, 0x80, any, -4719},

    {0x5, 0x00, any, error::BelowThePage},
    {0x5, 0x20, any, -4721},
    {0x5, 0x24, any, -4722},
    {0x5, 0x25, any, -4723},
    {0x5, 0x26, any, error::NothingThere},
    {0x5, 0x2C, 0x00, -4738},
    {0x5, 0x2C, 0x02, -4724},
    {0x5, 0x2C, any, -4725},
    {0x5, 0x43, any, -4725},
    {0x5, 0x80, any, -4736},

    {0x6, any, any, error::UnitAttention, SenseActions::ForgetReservation},

    {0xB, 0x43, any, -4725, SenseActions::ForgetReservation},
    {0xB, 0x45, any, -4892, SenseActions::ForgetReservation},
    {0xB, 0x47, any, -4893, SenseActions::ForgetReservation},
    {0xB, 0x48, any, -4894, SenseActions::ForgetReservation},
    {0xB, 0x4E, any, -4895, SenseActions::ForgetReservation},
    {0xB, 0x80, 0x01, -4726, SenseActions::ForgetReservation},
    {0xB, 0x80, 0x03, -4918, SenseActions::ForgetReservation},
    {0xB, any, any, sense::unknownError, SenseActions::ForgetReservation},
};

std::span<const SenseRow<RuvudazDeviceC>> FamilySense() {
    return familySense;
}

// With these, status 0xB3 turns the general imprinter error into -4922, while 0xB7, which has no
// row, leaves it as it is.
std::span<const ImprinterFault> AllImprinterFaults() {
    static constexpr ImprinterFault faults[] = {{0xB2, -4929}, {0xB3, -4922}, {0xB4, -4923}, {0xB5, -4924},
                                                {0xB6, -4925}, {0xB8, -4927}, {0xB9, -4928}};
    return faults;
}

// Commands that fail without a reason from the scanner. 0: the scanner has none.
static int AdapterError(int adapterStatus) {
    switch (adapterStatus) {
        case aspi::AdapterGood: return 0;
        case aspi::SelectionTimeout: return error::NotReady;
        case aspi::CommandTimeout: return error::TimedOut;
        default: return error::TransportFailed;
    }
}

// The base class throws on failure. Only a check condition that comes with its status is looked
// into further; other failures go on to the caller unchanged, but are kept in lastError_.
int RuvudazDeviceC::CheckStatus(int code, const CommandStatus* status) {
    try {
        return SDKSTIPassthroughC::CheckStatus(code, status);
    } catch (int failure) {
        lastError_ = failure;
        if (failure != error::CheckCondition || !status) throw;
    }
    scsi::SenseData sense;
    GetSense(sense);
    // The scanner delivered another length than was asked for. This is tested before the key,
    // because such sense data may have key 0 and would then count as a silent failure.
    if (sense.ILI) {
        lastError_ = error::ShortRead;
        throw error::ShortRead;
    }
    if (sense.Valid) TellGuidance(sense);

    // Without a key the adapter's status has to explain the failure. The counter holds such
    // failures in a row, as one with a key sets it back to 0.
    if (sense.SenseKey == 0) {
        ++silentFailures_;
        lastError_ = AdapterError(status->adapter);
    } else {
        silentFailures_ = 0;
        lastError_ = FindSenseError(habits_.sense, sense, *this);
    }
    // With neither a sense key nor an adapter error the value is 0, and the command counts as
    // done.
    if (lastError_ != 0) throw lastError_.load();
    return 0;
}

// ---- The maker's program that tells users what to do

namespace {

// Another program reads these bytes, so the layout is fixed: 16 + 4 + 4 + 4 + 260 = 288. Fields
// that nobody fills stay zero.
struct GuidanceRecord {
    char product[16] = {};
    DWORD reserved1 = 0;
    BYTE senseKey = 0;
    BYTE code = 0;
    BYTE qualifier = 0;
    BYTE hardwareError = 0;
    DWORD reserved2 = 0;
    BYTE reserved3[260] = {};
};
static_assert(sizeof(GuidanceRecord) == 288);

}  // namespace

// The scanner's own words about an error say more than its codes, but asking for them must not hide the
// error.
void RuvudazDeviceC::TellGuidance(const scsi::SenseData& sense) {
    // Without the window the scanner is spared the question. A failure while asking comes back
    // here through CheckStatus, and isAsking_ stops it.
    if (isAsking_ || !FindWindow(habits_.guidanceWindow, nullptr)) return;
    if (habits_.guidesBySense) return Guide(&sense);
    const Question question(*this);
    ruvudaz::HardwareStatus hardware;
    // If the question fails, the guidance goes out with what is known. CheckStatus sets lastError_
    // only afterwards, from the first sense, so the original error survives.
    try {
        ReadStatus(hardware);
    } catch (int) {
    }
    Guide(&sense, hardware.ErrorCode);
}

void RuvudazDeviceC::Guide(const scsi::SenseData* sense, int hardwareError) {
    constexpr UINT_PTR guidanceData = 0x44444444;
    // Looked up again, since the program may have closed while the scanner was answering.
    const HWND window = FindWindow(habits_.guidanceWindow, nullptr);
    if (!window) return;
    GuidanceRecord record;
    // Copies at most 16 characters and adds no zero: a shorter name is ended by the zeros already
    // there, one of 16 fills the field.
    product_.copy(record.product, sizeof(record.product));
    if (sense) {
        record.senseKey = sense->SenseKey;
        record.code = sense->ExtendedKey;
        record.qualifier = sense->ExtendedQualifier;
        record.hardwareError = static_cast<BYTE>(hardwareError);
    }
    // WM_COPYDATA lends the record only while the message is being handled, so it can live on the
    // stack, but the message must be sent and not posted.
    const COPYDATASTRUCT data{guidanceData, sizeof(record), &record};
    constexpr UINT patience = 2000;  // milliseconds
    // A program that hangs delays the scan's error by two seconds at most.
    SendMessageTimeout(window, WM_COPYDATA, 0, reinterpret_cast<LPARAM>(&data), SMTO_ABORTIFHUNG, patience,
                       nullptr);
}
