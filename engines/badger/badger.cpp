// The exports. What they do stands in badger.h, how in korvel.h.
#include <algorithm>
#include <cstdio>
#include <cstring>

#include "engines/badger/korvel.h"
#include "platform/system/machine.h"
#include "platform/system/module.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"

using korvel::CalledWrongly;

// Connecting goes first, through Look, and a problem there is answered at once. Identify and
// TakeOverSetup thus run only against a scanner that has been reached.
int DvqInit(const char* profile, const char* calibrationFile, WORD target, WORD adapter) {
    if (const int problem = scanner.Look([&] { scanner.Connect(profile, calibrationFile, target, adapter); }))
        return problem;
    return scanner.Call([] {
        scanner.Identify();
        scanner.TakeOverSetup();
    });
}

// ---- Scanning

namespace {

// A std::string can't be made from a null pointer, so a name that isn't given becomes an empty
// one.
std::string NameOf(const char* file) {
    return file ? file : "";
}

// A length of -1 cast straight to a DWORD would be 4294967295. It becomes 0 here, which means no
// room for a result.
DWORD LengthOf(int length) {
    return static_cast<DWORD>(std::max(length, 0));
}

// The front has to stand first and the back second. The memory half of both targets stays empty,
// since names are given.
Targets Files(const char* front, const char* back) {
    return {{{NameOf(front), {}}, {NameOf(back), {}}}};
}

// The order matters. What was known of the last document goes first, so that a failure further on
// can't hand it over as this one's. Targets are checked before the feeder moves: after a refusal
// the cheque still lies in the feeder and can be fed again.
void ScanDocument(const Targets& targets) {
    scanner.ForgetDocument();
    scanner.CheckTargets(targets);
    scanner.Feed();
    scanner.TakePage(targets);
}

// What is known of the document is handed over also when something went wrong.
template <typename Work>
int WithResult(void* result, std::size_t length, Work work) {
    // The destructor hands over on every way out of the work, also when it is left by an
    // exception, and still inside scanner.Call.
    struct Handover {
        const std::span<std::uint8_t> room;
        ~Handover() { scanner.HandOver(room); }
    };
    // Without a buffer the span is empty whatever length came with it, so neither the zeros below
    // nor the handover gets room to write to.
    const std::span room(static_cast<std::uint8_t*>(result), result ? length : 0);
    // This is done outside scanner.Call, so that the caller finds zeros, and an empty code line,
    // even when the call is refused before the work starts.
    std::ranges::fill(room, std::uint8_t{0});
    return scanner.Call([&] {
        const Handover handover{room};
        work();
    });
}

}  // namespace

int DvqOpenScan() {
    return scanner.Call([] { scanner.Open(); });
}
int DvqCloseScan() {
    return scanner.Call([] { scanner.Close(); });
}
int DvqScanDoc(const char* front, const char* back, void* result, DWORD length) {
    return WithResult(result, length, [&] { ScanDocument(Files(front, back)); });
}
int DvqScanDocToMem(const DvqImage* front, const DvqImage* back, int, void* result, int length) {
    return WithResult(result, LengthOf(length), [&] {
        // It stands in for a side without an image: no data and size 0. The names are empty, which
        // leaves memory as the only target.
        const DvqImage none;
        ScanDocument({{{"", front ? *front : none}, {"", back ? *back : none}}});
    });
}
int DvqScanOne(const char* front, const char* back, void* result, int length) {
    // When opening fails nothing is closed. A session that was open already, answered with
    // AlreadyOpen, therefore stays open.
    if (const int problem = DvqOpenScan()) return problem;
    const int problem = DvqScanDoc(front, back, result, LengthOf(length));
    // The session ends also after a failed scan. The answer is the scan's problem, and that of
    // closing is dropped.
    DvqCloseScan();
    return problem;
}
// Success is 1 here where the other calls answer 0, so the 0 of Look is turned into 1 and problems
// such as FileProblem pass unchanged.
int DvqRedDropOut(int, BYTE threshold, const char* file) {
    const int problem = scanner.Look([&] { scanner.SetSecondFile(file, threshold); });
    return problem ? problem : 1;
}
int DvqEject(int, int) {
    return 0;
}

int BVn_OpenScan() {
    return DvqOpenScan();
}
int BVn_CloseScan() {
    return DvqCloseScan();
}
int BVn_FeedDoc() {
    return scanner.Call([] { scanner.Feed(); });
}
// Feeds nothing itself: the document must have come in through BVn_FeedDoc, which knows no
// targets. That's why they are checked only here.
int BVn_ScannerGetImage(const char* front, const char* back, void* result, int length) {
    return WithResult(result, LengthOf(length), [&] {
        const Targets targets = Files(front, back);
        scanner.CheckTargets(targets);
        scanner.TakePage(targets);
    });
}

// ---- The scanner

int DvqGetStatus(short* states, short* errors) {
    if (!states || !errors) return CalledWrongly;
    *states = *errors = 0;
    // Look instead of Call lets this answer while another program has the scanner. DvqClearErrors
    // goes through Call and gets NotReady then.
    return scanner.Look([&] {
        const korvel::Status status = scanner.device.ReadStatus();
        *states = static_cast<short>(status.states);
        *errors = static_cast<short>(status.errors);
    });
}
int DvqClearErrors() {
    return scanner.Call([] { scanner.device.ReadErrors(); });
}
int DvqReadCounters(int* minutes, int* documents) {
    if (!minutes || !documents) return CalledWrongly;
    *minutes = *documents = 0;
    return scanner.Call([&] {
        const auto counters = scanner.ReadCounters();
        *minutes = counters.minutes;
        *documents = counters.documents;
    });
}
int DvqSetCounters(int minutes, int documents) {
    return scanner.Call([&] { scanner.SetCounters({minutes, documents}); });
}
int DvqReadSN(char* text) {
    if (!text) return CalledWrongly;
    *text = 0;
    return scanner.Call([&] { std::strcpy(text, scanner.ReadSerialNumber().c_str()); });
}
int DvqSetSN(const char* text) {
    if (!text) return CalledWrongly;
    return scanner.Call([&] { scanner.SetSerialNumber(text); });
}
int DvqUpdPrtString(int isText, const char* text) {
    // Only the lower 16 bits of isText count, so 0x10000 is the same as 0 and chooses the bitmap.
    // With text chosen, a null pointer means an empty text.
    constexpr int flag = 0xFFFF;
    return scanner.Look(
        [&] { scanner.SetImprint(isText & flag ? std::optional(NameOf(text)) : std::nullopt); });
}
int DvqCalib(int speed, int flags) {
    return scanner.Call([&] { scanner.Calibrate(speed, flags); });
}
int DvqUpdateFirmw(const char* file) {
    return scanner.Call([&] { scanner.UpdateFirmware(file); });
}

// ---- For technicians

int scsi_tx_cmd(DWORD word, int length, const void* data) {
    if (length < 0 || (length > 0 && !data)) return -1;
    const Bytes bytes(static_cast<const std::uint8_t*>(data), static_cast<std::size_t>(length));
    // Stays false when Call fails before or during the transfer. The problem's number is dropped,
    // as callers get just 0 or -1.
    bool isDone = false;
    scanner.Call([&] { isDone = scanner.device.Send(word, bytes); });
    return isDone ? 0 : -1;
}
int scsi_rx_cmd(DWORD word, int length, void* data) {
    if (length < 0 || (length > 0 && !data)) return -1;
    const std::span bytes(static_cast<std::uint8_t*>(data), static_cast<std::size_t>(length));
    bool isDone = false;
    scanner.Call([&] { isDone = scanner.device.Receive(word, bytes); });
    return isDone ? 0 : -1;
}
int DvqMessage(int, int) {
    MEMORYSTATUS before, after;
    GlobalMemoryStatus(&before);
    GlobalMemoryStatus(&after);
    char text[200];
    std::snprintf(text, sizeof text,
                  "Memory available before allocation: %zu\nMemory available after allocation: %zu",
                  before.dwAvailPhys, after.dwAvailPhys);
    MessageBox(GetFocus(), text, "Messaggio", MB_OK);
    return 0;
}
int DvqVn() {
    constexpr char greeting[] = "The library asks for a word.  ";
    // The array has 30 letters and its closing zero. The zero isn't sent, hence the 1 taken off
    // below.
    static_assert(sizeof greeting == 31);
    return scanner.Call([&] {
        const Bytes text(reinterpret_cast<const std::uint8_t*>(greeting), sizeof greeting - 1);
        scanner.device.Send(korvel::Greet, text, korvel::FeedFailed);
    });
}
int DvrVn() {
    constexpr int adapter = 2, target = 6, units = 8;
    MessageBox(0, "I'm in DvrVn ", "Message", MB_OK);
    // Asks units 0 to 7 in turn. Each answer overwrites the one before and none is looked at, and
    // the function answers 0 whatever happens.
    scanner.Look([&] {
        std::array<std::uint8_t, 36> answer;
        for (int unit = 0; unit < units; ++unit) scanner.device.Inquire(adapter, target, unit, answer);
    });
    return 0;
}
double Vn_get_clock() {
    return GetTickCount();
}

// Programs look functions up by these strings at run time, so a new export needs its row here
// besides its declaration in badger.h.
ExportTable ModuleExports() {
    return {
        {"DvqInit", DvqInit},
        {"DvqOpenScan", DvqOpenScan},
        {"DvqScanDoc", DvqScanDoc},
        {"DvqScanDocToMem", DvqScanDocToMem},
        {"DvqCloseScan", DvqCloseScan},
        {"DvqScanOne", DvqScanOne},
        {"DvqRedDropOut", DvqRedDropOut},
        {"DvqEject", DvqEject},
        {"BVn_OpenScan", BVn_OpenScan},
        {"BVn_FeedDoc", BVn_FeedDoc},
        {"BVn_ScannerGetImage", BVn_ScannerGetImage},
        {"BVn_CloseScan", BVn_CloseScan},
        {"DvqGetStatus", DvqGetStatus},
        {"DvqClearErrors", DvqClearErrors},
        {"DvqReadCounters", DvqReadCounters},
        {"DvqSetCounters", DvqSetCounters},
        {"DvqReadSN", DvqReadSN},
        {"DvqSetSN", DvqSetSN},
        {"DvqUpdPrtString", DvqUpdPrtString},
        {"DvqCalib", DvqCalib},
        {"DvqUpdateFirmw", DvqUpdateFirmw},
        {"DvqInfo", DvqInfo},
        {"scsi_tx_cmd", scsi_tx_cmd},
        {"scsi_rx_cmd", scsi_rx_cmd},
        {"DvqMessage", DvqMessage},
        {"DvqVn", DvqVn},
        {"DvrVn", DvrVn},
        {"Vn_get_clock", Vn_get_clock},
    };
}
