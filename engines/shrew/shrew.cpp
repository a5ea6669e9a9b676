// What callers find by name (engine_api.h). Most of it is a command or two.
#include "engines/shrew/shrew.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include "engines/common/memory_test.h"
#include "engines/shrew/memory.h"
#include "platform/system/module.h"
#include "platform/system/time.h"
#include "platform/window/dialog.h"

namespace {

// These go to device.Read as the kind of data wanted. The codes of Sends go first in device.Send,
// and the two sets use different numbers for the same thing: memory is read with 0x69 and written
// with 0x85.
enum Reads { EndOfPage = 0x40, Memory = 0x69, FlashInfo = 0x6A, Flash = 0x6B, Buttons = 0xA1 };
enum Sends {
    SendMemory = 0x85,
    SendFlash = 0x86,
    Housekeeping = 0x8A,
    LengthByCode = 0x95,  // and the one behind it
    Edges = 0x94,
    Strip = 0x97,
    ButtonReset = 0xA1,
    PowerSaver = 0xA2,
};

// High byte first, as the scanner's commands here take their numbers: 300 is 0x012C and becomes 01
// 2C. Bits above the lower sixteen are dropped, so the caller has to limit the value.
std::array<BYTE, 2> BigEndian(int value) {
    return {static_cast<BYTE>(value >> 8), static_cast<BYTE>(value)};
}

// While the back of a sheet waits, the scanner isn't asked.
template <typename Work>
BOOL UnlessBackWaits(Work work) {
    // With a back waiting, the work is skipped and the caller still hears TRUE. A function that
    // hands something out must therefore fill it before it comes here, as GetADFStatus does.
    return shrew.HasBackWaiting() ? TRUE : shrew.calls.Locked(work);
}

// ---- Coming and going

// Who begins anew, or ends, has given up the page that he was at. One whose thread has ended is nobody's any more, nor is a
// back that nobody has begun to read.
template <typename Work>
BOOL WithoutPage(Work work) {
    return shrew.calls.Unlocked([&] {
        if (shrew.calls.IsOnPage() || shrew.calls.IsPageForgotten() || shrew.HasUntouchedBack()) {
            // EndSheet has an Unlocked of its own, whose result is dropped: a sheet that can't be
            // ended properly shall not keep EndPage and the new work from happening.
            shrew.calls.Unlocked([] { shrew.EndSheet(); });
            shrew.calls.EndPage();
        }
        return shrew.calls.Locked(work);
    });
}

BOOL InitializeDriver() {
    return WithoutPage([] { shrew.InitializeDriver(); });
}
BOOL TerminateDriver() {
    return WithoutPage([] { shrew.TerminateDriver(); });
}
BOOL InitializeScanner() {
    return WithoutPage([] { shrew.InitializeScanner(); });
}
BOOL ChooseSCSIScannerByID(int adapter, int target) {
    // Only the low byte of each number counts, and that of the target keeps its sign: 0xFF arrives
    // as -1, 5 as 5.
    return shrew.calls.Unlocked(
        [&] { shrew.device.Choose(adapter & 0xFF, static_cast<signed char>(target)); });
}
BOOL ChooseScanner(HWND) {
    // There is no choice to offer here, so the caller's window goes unused and the answer is
    // FALSE. A program picks its scanner through ChooseSCSIScannerByID.
    MessageBox(0, "Unable to display dialog", "System Error", MB_OK | MB_ICONERROR | MB_SYSTEMMODAL);
    return FALSE;
}
BOOL GetScannerAbility(EngineAbility* ability) {
    return ability && shrew.calls.Locked([&] {
        constexpr std::size_t filled = 34;  // bytes: older callers have no more
        // ReadAbility fills a whole EngineAbility, which may be longer than the caller's. It
        // therefore writes to this local one, and the first 34 bytes are handed on.
        EngineAbility all{};
        shrew.ReadAbility(all);
        std::memcpy(ability, &all, filled);
    });
}
BOOL GetScannerAbilityEx(EngineAbilityEx* ability) {
    // Unlike GetScannerAbility, this writes straight into the caller's record, which must have the
    // full size of EngineAbilityEx.
    return ability && shrew.calls.Locked([&] { shrew.ReadAbility(*ability); });
}
BOOL GetScannerStatusEx(BYTE*, BYTE*, BYTE*, LONG* status) {
    if (!status) return FALSE;
    *status = shrew.calls.TakeBusy();
    // A busy code that TakeBusy left is the answer by itself, and the scanner isn't asked. With
    // zero, TakeStatus is called under the lock; if that fails, the status stays zero and the
    // result is FALSE.
    return *status || shrew.calls.Locked([&] { *status = shrew.TakeStatus(); });
}
BOOL GetScannerStatus(BYTE*, BYTE*, BYTE*, BYTE* status) {
    // The status is cut to its low byte: 162 comes through whole, 300 would arrive as 44.
    // GetScannerStatusEx hands out the full number.
    return status && shrew.calls.Locked([&] { *status = static_cast<BYTE>(shrew.TakeStatus()); });
}

// ---- Pages

BOOL ResetScanner(EngineScanParam* page) {
    constexpr std::size_t filled = 26;  // bytes
    // The temporary is bound to a reference so that its address can be taken; it lives until the
    // end of the statement, which is long enough for the copy. Fields behind the first 26 bytes
    // keep what the caller had in them.
    if (page)
        std::memcpy(static_cast<void*>(page), &static_cast<const EngineScanParam&>(EngineScanParam()),
                    filled);
    return TRUE;
}
BOOL LeaveStack() {
    shrew.calls.LeaveStack();
    return TRUE;
}
BOOL SetGammaTable(const BYTE* levels, int channel, int) {
    // The caller must supply 256 levels, as no count is passed. A negative channel counts as 0.
    // While a back waits the table is ignored, yet the result is TRUE.
    if (!shrew.HasBackWaiting() && levels) shrew.SetTones(std::span(levels, 256), std::max(channel, 0));
    return TRUE;
}
BOOL SetGamma16BitTable(const WORD* levels, int channel, int count) {
    constexpr int most = 2048;
    return shrew.calls.Locked([&] {
        // A missing or empty table changes nothing and raises no error. Longer ones are cut to
        // their first 2048 levels below.
        if (!levels || count <= 0) return;
        const std::span table(levels, static_cast<std::size_t>(std::min(count, most)));
        shrew.SetTones(table, std::max(channel, 0));
        constexpr int green = 2;  // whose light scanners take for grey
        // Channel 0 is stored a second time as green. A caller with a green table of its own must
        // send that after channel 0, or this line replaces it.
        if (channel == 0) shrew.SetTones(table, green);
    });
}
BOOL SetScanParameter(const EngineScanParam* page) {
    return page && UnlessBackWaits([&] {
               constexpr std::size_t plain = 34, extended = 69;  // bytes: callers have no more
               EngineScanParam copy;
               // This flag is read in the caller's record first, because it decides how much of
               // that record may be touched: 69 bytes with it, 34 without. What lies beyond stays
               // as the declaration of copy left it.
               const bool isExtended = page->ExtScanParam & engine::ext::IsExtended;
               std::memcpy(static_cast<void*>(&copy), page, isExtended ? extended : plain);
               shrew.SetScanParameter(copy);
           });
}
// A command that takes long asks now and then, with the milliseconds that it has waited, whether it's to go on.
BOOL AskWhileWaiting(BOOL (*goesOn)(DWORD waited)) {
    // The pointer is kept after this call returns, so the function has to stay valid until another
    // one is set.
    shrew.device.goesOn = goesOn;
    return TRUE;
}
// The page lasts until StopScan, also when the scan doesn't begin.
BOOL StartScan() {
    // The back belongs to the page that its front began, and StopScan has kept that page open.
    // Beginning another here would start a new scan instead of going on to the back.
    if (shrew.HasBackWaiting()) return TRUE;
    return shrew.calls.Unlocked([] {
        shrew.calls.BeginPage();
        shrew.StartScan();
    });
}
BOOL ReadScan(BYTE* status, BYTE* buffer, DWORD size) {
    // Asking for nothing succeeds before the buffer or the page is looked at, so even a null
    // buffer is accepted with size 0.
    if (size == 0) return TRUE;
    return buffer && shrew.calls.Unlocked([&] {
        constexpr int noScan = 159;
        if (!shrew.calls.HasPage()) throw EngineError{noScan};  // it may be another program's
        shrew.calls.GoOnWithPage();
        shrew.ReadScan(std::span(buffer, size));
        // Written after the read has succeeded; if ReadScan throws, the caller's status byte keeps
        // its old value.
        if (status) *status = 0;
    });
}
BOOL StopScan() {
    if (!shrew.calls.HasPage()) return FALSE;  // another program may be scanning
    return shrew.calls.Unlocked([] {
        shrew.calls.GoOnWithPage();
        // The inner Unlocked turns the outcome into a BOOL, so the page can still be ended below
        // when stopping fails, and the caller hears of the failure afterwards.
        const BOOL isStopped = shrew.calls.Unlocked([] { shrew.StopScan(); });
        // Asked after StopScan, which may change the answer. When the front of a sheet is done and
        // its back waits, the page stays open for the next StartScan and ReadScan.
        if (!shrew.HasBackWaiting()) shrew.calls.EndPage();
        return isStopped;
    });
}

// ---- Paper, lamp, lengths

BOOL GetADFStatus(BYTE* hasPaper) {
    if (!hasPaper) return FALSE;
    *hasPaper = shrew.HasBackWaiting();
    // The byte was set just before: to 1 when a back waits, and then this leaves it alone;
    // otherwise to 0, which stands if the scanner can't be asked.
    return UnlessBackWaits([&] { *hasPaper = shrew.HasPaper(); });
}
BOOL GetEOPStatusEx(BYTE* end) {
    return end && shrew.calls.Locked([&] { *end = shrew.device.Read(EndOfPage, 1).front(); });
}
BOOL GetEOPStatus() {
    BYTE end = 0;
    // A failed call and a scanner that answers 0 look the same here. Whoever must tell them apart
    // uses GetEOPStatusEx.
    return GetEOPStatusEx(&end) ? end : 0;
}
// Some scanners look after their lamp themselves.
BOOL SwitchLamp(bool on) {
    return shrew.calls.Locked([&]() -> BOOL {
        // This work returns a BOOL of its own, so it can refuse without throwing an error.
        // SetPowerSaveTime differs: it skips a scanner that lacks the ability without refusing.
        if (!shrew.Scanner().Ex1_LightControl) return FALSE;
        shrew.SwitchLamp(on);
        return TRUE;
    });
}
BOOL LampOn() {
    return SwitchLamp(true);
}
BOOL LampOff() {
    return SwitchLamp(false);
}
BOOL GetLightStatus(BYTE* state) {
    return state && shrew.calls.Locked([&] {
        *state = static_cast<BYTE>(shrew.ReadLamp());
        // Warming up is noted as the last error although the lamp's state is delivered as usual; a
        // program may look at either.
        if (*state == 2 || *state == 3) shrew.calls.lastError = engine::ScannerIsWarmingUp;
    });
}
BOOL SetPowerSaveTime(int minutes) {
    return shrew.calls.Locked([&] {
        if (shrew.Scanner().Ex3_PowerSaver) shrew.device.Send(PowerSaver, BigEndian(minutes));
    });
}
BOOL SetSpeedMode(int mode) {
    // The low byte alone counts, and anything in it but 0 becomes 1: 0 stays 0, 2 becomes 1, and
    // 0x100 becomes 0.
    shrew.speedMode = std::min(mode & 0xFF, 1);
    return TRUE;
}
BOOL SwitchStrip(int strip) {
    return UnlessBackWaits([&] { shrew.device.Send(Strip, {0}, strip); });
}
BOOL TuneScanLength(int kind, int value, int code) {
    constexpr int longest = 120;
    // Any bit but the lowest in either number refuses the call, so both must be 0 or 1; 2 and
    // negative numbers fail. With a back waiting the check is skipped, since nothing will be sent.
    if (!shrew.HasBackWaiting() && ((kind | code) & ~1)) return FALSE;
    return UnlessBackWaits([&] {
        // Code 0 sends 0x95, code 1 sends 0x96. The upper limit holds for kind 1 alone: a value of
        // 200 goes out as 120 there, and as 200 for kind 0.
        shrew.device.Send(LengthByCode + code, BigEndian(kind == 1 ? std::min(value, longest) : value), kind);
    });
}
BOOL TruncateScanLength(int value) {
    constexpr int longest = 600;
    // Clamping comes before multiplying, so a huge value can't overflow. The limit is 150 in the
    // caller's units: 10 is sent as 40, 150 and 151 both as 600.
    return shrew.calls.Locked(
        [&] { shrew.device.Send(LengthByCode, BigEndian(std::clamp(value, 0, longest / 4) * 4)); });
}
BOOL DoCalibration(int mode, int, int) {
    constexpr int one = 4, other = 8;
    return shrew.calls.Unlocked([&] {
        scsi::ObjectPositionCDB command(scsi::Position::Unload);
        // Byte 1 of the finished command is replaced as a whole: 4 when the low byte of mode isn't
        // zero, else 8. A mode of 0x100 therefore counts as zero.
        command.GetBuffer()[1] = mode & 0xFF ? one : other;
        shrew.device.Run(command);
    });
}
BOOL DoHousekeeping(DWORD value) {
    return shrew.calls.Unlocked([&] {
        std::array<BYTE, 128> block{};
        // The value keeps the machine's own byte order, unlike the numbers that pass through
        // BigEndian. The other 124 bytes are sent as zeros.
        std::memcpy(block.data(), &value, sizeof(value));
        shrew.device.Send(Housekeeping, block);
    });
}
BOOL PassThroughCmd(const EngineCommand* command) {
    constexpr int isBusy = 162;
    return command && shrew.calls.Locked([&] {
        // UnlessBackWaits would answer TRUE and let the caller believe that its command had run.
        // Here it must hear that the scanner is busy.
        if (shrew.HasBackWaiting()) throw EngineError{isBusy};
        shrew.device.Run(*command);
    });
}
BOOL DoNothing() {  // what this scanner has no command for
    return TRUE;
}
BOOL DoNothingWith(int) {
    return TRUE;
}

// ---- Buttons

BOOL InitialButton(DWORD* record) {
    constexpr BYTE count = 4;
    // Scanner() tells of the buttons once both of these have run. They also give up a page that is
    // still open, so this isn't a call to make during a scan.
    if (!record || !InitializeDriver() || !InitializeScanner()) return FALSE;
    record[0] = shrew.Scanner().Ex1_ButtonControl ? 3 : 1;
    // The number of buttons is a WORD at bytes 6 and 7, the second half of record[1], so the
    // caller needs eight bytes. Bytes 4 and 5 aren't touched, and without buttons neither are
    // these.
    if (record[0] == 3)
        std::memcpy(reinterpret_cast<BYTE*>(record) + 6, &static_cast<const WORD&>(WORD{count}), 2);
    return TRUE;
}
BOOL CheckPushButton(WORD* state) {
    return state && shrew.calls.Locked([&] { *state = 2; });
}
BOOL ReadPushButton(BYTE* state) {
    return state && shrew.calls.Locked([&]() -> BOOL {
        *state = 0;
        if (!shrew.Scanner().Ex1_ButtonControl) return shrew.device.IsOverAspi();  // there that's no failure
        // Sixteen bytes are asked for and copied, so the caller's buffer must hold as many, though
        // the parameter looks like one byte. Without buttons just the first byte is set.
        std::ranges::copy(shrew.device.Read(Buttons, 16), state);
        return TRUE;
    });
}
BOOL ResetPushButton() {
    return shrew.calls.Locked([] {
        if (shrew.Scanner().Ex1_ButtonControl) shrew.device.Send(ButtonReset, {1});
    });
}

// ---- For makers: raw data, and where the paper begins

std::array<BYTE, 33> rawControl{};
// ShadingCalibration is given a position but must send a distance, which it counts from here.
int lastStep = 0;  // of the carriage

BOOL GetRawDataInfo(RawDataRecord* record) {
    return record && shrew.calls.Locked([&] { *record = shrew.LookAtSensor(); });
}
BOOL SendRawDataControl(const BYTE* record) {
    // Nothing is sent yet: the 33 bytes wait here for ShadingCalibration. If that is called first,
    // it works with zeros.
    if (record) std::copy_n(record, rawControl.size(), rawControl.begin());
    return record != nullptr;
}
BOOL ShadingCalibration(int code) {
    constexpr int control = 0x93, moveOptics = 0x88, stepsAt = 8, controlByte = 16;
    return shrew.calls.Unlocked([&] {
        std::array<BYTE, 16> block{};
        std::copy_n(rawControl.begin(), 8, block.begin());
        // The caller's first number has its low byte in front, and the scanner gets the high byte
        // first. The six bytes behind it go as they came.
        std::swap(block[0], block[1]);
        block[8] = rawControl[controlByte];
        block[9] = static_cast<BYTE>(code);
        shrew.device.Send(control, block);

        int step = 0;
        std::memcpy(&step, rawControl.data() + stepsAt, sizeof(step));
        // In 64 bits neither the difference of two ints nor its absolute value can overflow.
        const std::int64_t way = std::int64_t{step} - lastStep, size = std::abs(way);
        std::array<BYTE, 8> move{};
        // The distance goes as 23 bits with the direction in the top bit, not as two's complement.
        // From step 1000 to 700 the way is -300, size 0x12C, and the bytes are 80 01 2C.
        move[2] = static_cast<BYTE>((size >> 16 & 0x7F) | (way < 0 ? 0x80 : 0));
        move[3] = static_cast<BYTE>(size >> 8);
        move[4] = static_cast<BYTE>(size);
        shrew.device.Send(moveOptics, move);
        // Remembered after the move was sent. If an error is thrown before, the next distance is
        // still counted from the old position.
        lastStep = step;
    });
}

// Where they stand in the scanner's memory, by the paper's way; and in the caller's record: the upper edge, the side.
struct EdgePair {
    int path;
    std::size_t memory, upper, side;
};
// Each pair takes four bytes of memory, upper edge first. Together they fill bytes 16 to 27, the
// same twelve that InitializeNVM carries over, so a new pair has to be added there too.
constexpr EdgePair edgePairs[] = {{0, 16, 0, 1}, {1, 20, 2, 4}, {5, 24, 3, 5}};

BOOL SendEdgeData(const WORD* edges, int path) {
    const auto* pair = std::ranges::find(edgePairs, path, &EdgePair::path);
    if (!edges || pair == std::end(edgePairs)) return FALSE;
    return shrew.calls.Locked([&]() -> BOOL {
        if (!shrew.Scanner().Ex3_NVMRecord) return FALSE;
        // Memory is sent back as a whole block, so it is read first and four bytes are changed in
        // it. For path 1, edges[2] goes to bytes 20 and 21, edges[4] to 22 and 23.
        std::vector<BYTE> block = shrew.device.Read(Memory, memoryBlock);
        std::ranges::copy(BigEndian(edges[pair->upper]),
                          block.begin() + static_cast<std::ptrdiff_t>(pair->memory));
        std::ranges::copy(BigEndian(edges[pair->side]),
                          block.begin() + static_cast<std::ptrdiff_t>(pair->memory + 2));
        shrew.device.Send(SendMemory, block);
        return TRUE;
    });
}
// They come in 1/2540 inch and go in dots. Looking for the edges takes minutes.
BOOL LeadingSideEdge(BYTE* record, int) {
    constexpr std::size_t recordBytes = 32, edges = 6;
    constexpr int unitsPerInch = 2540;
    constexpr DWORD patient = 240, usual = 60;  // seconds
    return record && shrew.calls.Locked([&] {
        for (std::size_t i = 0; i < edges; ++i) {
            const int units = record[2 * i] | record[2 * i + 1] << 8;
            // The result replaces the number in the caller's record, so the record must be filled
            // afresh before another call. At 600 dots per inch, F6 04 is 1270 units, becomes 300
            // dots and is stored as 01 2C. Fractions are cut off.
            std::ranges::copy(BigEndian(units * shrew.Scanner().MaxXResColor / unitsPerInch), record + 2 * i);
        }
        shrew.device.SetTimeout(patient);
        // The inner Unlocked gives back a failure as a BOOL, so the usual timeout is restored
        // below in either case. Otherwise later commands would also wait up to four minutes.
        const BOOL isSent =
            shrew.calls.Unlocked([&] { shrew.device.Send(Edges, std::span(record, recordBytes)); });
        shrew.device.SetTimeout(usual);
        return isSent;
    });
}

// ---- What it keeps without power

BOOL ReadNVMData(MemoryRecord* record) {
    return record && shrew.calls.Locked([&] {
        const MemoryRecord read = ReadMemory(shrew.device.Read(Memory, memoryBlock));
        // Assigning the whole record would overwrite the caller's bytes, so they are set aside
        // here and put back afterwards.
        const auto bytes = std::to_array(record->bytes);  // which are only written
        *record = read;
        std::ranges::copy(bytes, record->bytes);
    });
}
BOOL WriteNVMData(const MemoryRecord* record) {
    return record && shrew.calls.Locked([&] {
        // The block replaces the scanner's memory as a whole; places that WriteMemory doesn't fill
        // are sent as zeros.
        std::array<BYTE, memoryBlock> block{};
        WriteMemory(*record, block);
        shrew.device.Send(SendMemory, block);
    });
}
// The edges that were measured stay.
BOOL InitializeNVM(const BYTE* record) {
    return record && shrew.calls.Locked([&] {
        const std::vector<BYTE> before = shrew.device.Read(Memory, memoryBlock);
        SYSTEMTIME today;
        GetLocalTime(&today);
        MemoryRecord fresh{};
        fresh.words[6] = today.wMonth;
        fresh.words[7] = today.wDay;
        fresh.words[8] = today.wYear;
        fresh.version = 15;
        std::copy_n(record + 4, sizeof(fresh.serial), fresh.serial);
        std::array<BYTE, memoryBlock> block{};
        WriteMemory(fresh, block);
        constexpr int edges = 16, edgeBytes = 12;
        // Copied after WriteMemory, which could otherwise write over them. Apart from these twelve
        // bytes, the date, the version and the serial number, the fresh record holds zeros, so the
        // counters start again.
        std::copy_n(before.begin() + edges, edgeBytes, block.begin() + edges);
        shrew.device.Send(SendMemory, block);
    });
}
BOOL TestNVM() {
    return shrew.calls.Locked([]() -> BOOL {
        std::array<BYTE, memoryBlock> test{};
        MemoryRecord numbers{};
        // The test block holds small known numbers: the counters rise from 0, words 0 to 2 hold 4,
        // 5 and 6, and word 6 holds 7. KeepsMemory gets it together with the means to read and to
        // send.
        std::iota(numbers.counters, std::end(numbers.counters), 0);
        std::iota(numbers.words, numbers.words + 3, WORD{4});
        numbers.words[6] = 7;
        WriteMemory(numbers, test);
        return KeepsMemory([] { return shrew.device.Read(Memory, memoryBlock); },
                           [](std::span<const BYTE> block) { shrew.device.Send(SendMemory, block); }, {test});
    });
}
// The second byte of what the scanner says of its flash memory tells how pictures lie there.
enum FlashFormat { GreyForColour = 2, ColourPlanes = 4 };
// ReadFlashRAMInfo sets this and ReadFlashRAMData relies on it, so the info has to be read first.
// Until then it is 0, and pictures are passed on just as they lie.
int flashFormat = 0;

BOOL ReadFlashRAMInfo(BYTE* info) {
    constexpr std::size_t infoBytes = 40, numbers = 8;
    return info && shrew.calls.Locked([&] {
        shrew.GetToKnow();
        std::vector<BYTE> read = shrew.device.Read(FlashInfo, infoBytes);
        flashFormat = read[1];
        for (std::size_t i = 0; i < numbers; ++i) {
            const auto at = read.begin() + static_cast<std::ptrdiff_t>(2 + 4 * i);
            // The eight numbers stand at bytes 2 to 33, high byte first, and are turned round
            // where they are for the caller. Bytes 34 to 39 pass through unchanged.
            std::reverse(at, at + 4);
            DWORD number = 0;
            std::memcpy(&number, &*at, sizeof(number));
            // ReadFlashRAMData makes three bytes of each grey one, so the numbers are told for the
            // enlarged picture: 100 becomes 300.
            if (flashFormat == GreyForColour) number *= 3;
            std::memcpy(&*at, &number, sizeof(number));
        }
        std::ranges::copy(read, info);
    });
}
BOOL WriteFlashRAMData(const BYTE* data, int type, DWORD size) {
    // The low 16 bits of size count, so one call carries at most 65535 bytes; a caller with more
    // has to split it.
    return data && shrew.calls.Locked(
                       [&] { shrew.device.Send(SendFlash, std::span(data, size & 0xFFFF), type & 0xFF); });
}
BOOL ReadFlashRAMData(BYTE* data, DWORD size, int type) {
    constexpr DWORD atOnce = 32767;
    return data && shrew.calls.Locked([&] {
        // Bytes that no whole pixel fills stay zero: with a size of 100 and grey or planes, 99 are
        // written below and the last remains 0.
        std::fill_n(data, size, BYTE{0});
        const DWORD stored = flashFormat == GreyForColour ? size / 3 : size;
        std::vector<BYTE> read;
        while (read.size() < stored) {
            // Each read asks for what is still lacking, up to the limit: 100000 bytes take three
            // full pieces of 32767 and one of 1699, if the scanner delivers what was asked.
            const auto piece =
                shrew.device.Read(Flash, std::min<std::size_t>(atOnce, stored - read.size()), type);
            read.insert(read.end(), piece.begin(), piece.end());
        }
        const std::size_t pixels = size / 3;
        if (flashFormat == GreyForColour) {
            for (std::size_t i = 0; i < 3 * pixels; ++i) data[i] = read[i / 3];
        } else if (flashFormat == ColourPlanes) {
            // The three planes lie one behind the other, each as long as there are pixels. With
            // 100 pixels, data[4] is the second colour of the second pixel and comes from read[100
            // + 1].
            for (std::size_t i = 0; i < 3 * pixels; ++i) data[i] = read[i % 3 * pixels + i / 3];
        } else {
            std::ranges::copy(read, data);
        }
    });
}

}  // namespace

BOOL DllMain(HINSTANCE, DWORD reason, void*) {
    constexpr int noLock = 250;
    // Loading is refused only when a process attaches and the calls aren't ready; Windows then
    // gives up loading the library. Other reasons pass.
    if (reason != DLL_PROCESS_ATTACH || shrew.calls.IsReady()) return TRUE;
    shrew.calls.lastError = noLock;
    return FALSE;
}

// Callers look for the strings, so these must keep their spelling while the functions behind them
// may be renamed. A function's parameters must match what callers of that name pass, which is why
// there are two that do nothing.
ExportTable ModuleExports() {
    return {
        {"InitializeDriver", InitializeDriver},
        {"TerminateDriver", TerminateDriver},
        {"ChooseSCSIScannerByID", ChooseSCSIScannerByID},
        {"ChooseScanner", ChooseScanner},
        {"InitializeScanner", InitializeScanner},
        {"ResetScanner", ResetScanner},
        {"GetScannerAbility", GetScannerAbility},
        {"GetScannerAbilityEx", GetScannerAbilityEx},
        {"GetScannerStatus", GetScannerStatus},
        {"GetScannerStatusEx", GetScannerStatusEx},
        {"SetGammaTable", SetGammaTable},
        {"SetGamma16BitTable", SetGamma16BitTable},
        {"SetScanParameter", SetScanParameter},
        {"StartScan", StartScan},
        {"ReadScan", ReadScan},
        {"StopScan", StopScan},
        {"LeaveStack", LeaveStack},
        {"AskWhileWaiting", AskWhileWaiting},
        {"GetADFStatus", GetADFStatus},
        {"GetEOPStatus", GetEOPStatus},
        {"GetEOPStatusEx", GetEOPStatusEx},
        {"LampOn", LampOn},
        {"LampOff", LampOff},
        {"GetLightStatus", GetLightStatus},
        {"SetPowerSaveTime", SetPowerSaveTime},
        {"SetSpeedMode", SetSpeedMode},
        {"SwitchStrip", SwitchStrip},
        {"TuneScanLength", TuneScanLength},
        {"TruncateScanLength", TruncateScanLength},
        {"DoCalibration", DoCalibration},
        {"DoHousekeeping", DoHousekeeping},
        {"DoPaperFeed", DoNothing},
        {"PassThroughCmd", PassThroughCmd},
        {"SlowDownScanSpeed", DoNothing},
        {"SpeedUpScanSpeed", DoNothing},
        {"FlatbedTransLightSwitch", DoNothingWith},
        {"SetPrintPortMode", DoNothingWith},
        {"GetRawDataInfo", GetRawDataInfo},
        {"SendRawDataControl", SendRawDataControl},
        {"ShadingCalibration", ShadingCalibration},
        {"SendEdgeData", SendEdgeData},
        {"LeadingSideEdge", LeadingSideEdge},
        {"InitialButton", InitialButton},
        {"CheckPushButton", CheckPushButton},
        {"ReadPushButton", ReadPushButton},
        {"ResetPushButton", ResetPushButton},
        {"ReadNVMData", ReadNVMData},
        {"WriteNVMData", WriteNVMData},
        {"InitializeNVM", InitializeNVM},
        {"TestNVM", TestNVM},
        {"ReadFlashRAMInfo", ReadFlashRAMInfo},
        {"ReadFlashRAMData", ReadFlashRAMData},
        {"WriteFlashRAMData", WriteFlashRAMData},
    };
}
