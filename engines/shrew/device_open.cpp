// From the first call to a scanner that is ready.
#include <algorithm>
#include <string>

#include "engines/shrew/models.h"
#include "engines/shrew/shrew.h"
#include "platform/system/registry.h"

// The engine's state lives in this one object: the device, the page and the scanner's INQUIRY data
// are shared by all its methods.
Shrew shrew;

namespace {
constexpr int accessories = 0x64;
constexpr int feederPaths = 0x20 | 0x04;  // and that both sides are scanned
}  // namespace

// Without a device file the scanner may still be found over ASPI.
void Shrew::InitializeDriver() {
    constexpr int noScanner = 129;
    // Comes first, as it may still send a command to the scanner. Clearing report and lastError
    // afterwards drops whatever that left behind.
    TerminateDriver();
    device.report = {};
    calls.lastError = 0;
    if (device.OpenFile()) return;
    // With ASPI already loaded, LoadAspi returns at once, so the missing device file is noted here
    // instead of thrown. The search for a target is left to InitializeScanner.
    if (device.HasAspi()) calls.lastError = noScanner;
    device.LoadAspi();
}

void Shrew::TerminateDriver() {
    calls.LeaveStack();
    // Has to happen before Forget: over ASPI the plain matrix can't be sent without the scanner's
    // address.
    calls.Unlocked([&] { StopMixing(); });
    device.Forget();
}

void Shrew::InitializeScanner() {
    constexpr int noScanner = 129;
    const ShrewDevice::Brief brief;
    plan_ = {};
    // Only ASPI needs a search. With a device file the address is merely read afterwards, once
    // INQUIRY has shown that a scanner of ours answers.
    if (!device.IsChosen() && device.IsOverAspi()) {
        if (!device.FindTarget()) throw EngineError{noScanner};
    }
    try {
        device.Inquire(scanner_);
    } catch (const EngineError&) {
        // Without this IsChosen would stay true, and the next call would ask at the old address
        // instead of searching.
        device.Forget();
        throw EngineError{noScanner};
    }
    if (!device.IsChosen()) device.ReadAddress();
    device.Run(scsi::TestUnitReadyCDB());
}

void Shrew::GetToKnow() {
    // A flatbed width other than 0 shows that INQUIRY has been answered before. Otherwise the
    // whole way is gone through, and ReadAbility also finds out about the feeder.
    if (scanner_.FlatbedMaxWidth != 0) return;
    if (!device.IsChosen()) InitializeDriver();
    InitializeScanner();
    EngineAbilityEx ability;
    ReadAbility(ability);
}

// ---- What it can do

void Shrew::Inquire() {
    device.Inquire(scanner_);
    hasFeeder_ = device.Read(accessories, 8).front() & 1;

    HKEY key = 0;
    // If the key doesn't exist or can't be written, the value is left out without an error.
    if (RegOpenKeyEx(HKEY_LOCAL_MACHINE, "Software\\TamselData\\TWAIN", 0, KEY_WRITE, &key) != 0) return;
    const DWORD tellsNeed = 1;  // of a calibration
    RegSetValueEx(key, "SUPPORTSWCALI", 0, REG_DWORD, reinterpret_cast<const BYTE*>(&tellsNeed),
                  sizeof(tellsNeed));
    RegCloseKey(key);
}

void Shrew::ReadAbility(EngineAbility& ability) {
    constexpr int kind = 173;
    Inquire();
    FillAbility(scanner_, ability);
    ability.kind = kind;
    Correct(scanner_, ability);
    // Has to follow Correct, which can add the feeder's bit 0x20 for a model whether or not a
    // feeder is attached.
    if (!hasFeeder_) ability.paths &= static_cast<BYTE>(~feederPaths);
}

void Shrew::ReadAbility(EngineAbilityEx& ability) {
    Inquire();
    FillAbilityEx(scanner_, "SCSI", ability);
    // Cut one short of the field, to leave room for a final zero.
    const std::string target = std::to_string(device.Target()).substr(0, sizeof(ability.target) - 1);
    std::ranges::copy(target, ability.target);
    Correct(scanner_, ability);
    if (!hasFeeder_) ability.paths &= static_cast<WORD>(~feederPaths);
}

// ---- What went wrong

namespace {

struct StatusRow {
    int key;  // any: -1
    int code, qualifier;
    int status;
};
// Can't be mistaken for a value from the scanner, as those come from single bytes and are never
// negative.
constexpr int any = -1;
// A code of the scanner says more than its key, but for two keys.
constexpr StatusRow statusRows[] = {
    {2, any, any, 101},     {11, any, any, 159},    {any, 0x00, 0x00, 123}, {any, 0x00, 0x06, 163},
    {any, 0x15, 0x01, 114}, {any, 0x1A, 0x00, 151}, {any, 0x20, 0x00, 116}, {any, 0x24, 0x00, 117},
    {any, 0x25, 0x00, 118}, {any, 0x26, 0x00, 119}, {any, 0x26, 0x01, 118}, {any, 0x26, 0x02, 119},
    {any, 0x29, 0x00, 0},   {any, 0x2C, 0x00, 120}, {any, 0x2F, 0x00, 130}, {any, 0x3D, 0x00, 121},
    {any, 0x43, 0x00, 121}, {any, 0x44, 0x00, 109}, {any, 0x47, 0x00, 174}, {any, 0x49, 0x00, 121},
    {any, 0x60, 0x00, 177}, {any, 0x62, 0x00, 115}, {any, 0x80, 0x01, 103}, {any, 0x80, 0x02, 104},
    {any, 0x80, 0x03, 105}, {any, 0x80, 0x04, 106}, {any, 0x80, 0x05, 107}, {any, 0x80, 0x06, 108},
    {any, 0xA0, 0x01, 115}, {0, any, any, 0},       {6, any, any, 0},       {3, any, any, 103},
    {4, any, any, 251},     {5, any, any, 116},     {any, any, any, 123},
};

// The first row that fits wins, so their order matters. Key 3 with code 0x80 and qualifier 2 gives
// 104, while key 3 with code 0x11 falls through to its own row and gives 103. Key 2 gives 101
// whatever the code. The last row fits everything.
int StatusOf(const SenseReport& report) {
    const auto fits = [](int wanted, int value) { return wanted == any || wanted == value; };
    for (const StatusRow& row : statusRows)
        if (fits(row.key, report.key) && fits(row.code, report.code) && fits(row.qualifier, report.qualifier))
            return row.status;
    return 0;
}

}  // namespace

int Shrew::TakeStatus() {
    constexpr int nothingToReport = 129;
    // Both the report and the error are taken out, even though the error goes first when there are
    // both. A second call in a row therefore gives 129.
    const SenseReport report = std::exchange(device.report, {});
    if (const int error = calls.lastError.exchange(0)) return error;
    return report == SenseReport{} ? nothingToReport : StatusOf(report);
}

// ---- Lamp and paper

void Shrew::SwitchLamp(bool on) {
    device.Send(static_cast<int>(engine::Send::Lamp), {static_cast<std::uint8_t>(on)});
}

int Shrew::ReadLamp() {
    return device.Read(static_cast<int>(engine::Read::Lamp), 1).front();
}

bool Shrew::HasPaper() {
    const bool hasPaper = hasFeeder_ && device.HasPaper();
    // EndSheet comes here after a sheet from the feeder, so the stack that SendWindow holds is let
    // go once no paper is left.
    if (!hasPaper) calls.LeaveStack();
    return hasPaper;
}
