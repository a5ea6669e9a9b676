/*
 * Answers a driver's questions about a simulated scanner: what it is, whether it is ready, what
 * its sensors and counters say. The constructor reads the settings and ties command codes to
 * handlers, which give a reply, change the state or end the command by throwing a sense.
 * Diagnostics take two commands: SendDiagnostic leaves an answer in diagnosis_, and
 * ReceiveDiagnostic hands it out once and empties it. Control picks feeder or flatbed through
 * onGlass_, which the limits on window size depend on as well. Start clears what the driver has
 * set, while ink, lamp and page counts outlast it.
 */
#include "sim/profiles/kestrel.h"

#include <cstdio>

#include "sim/profiles.h"

namespace sim {

namespace {

using namespace std::chrono;

// Sense key 2 is SCSI's "not ready": the command itself was in order and may succeed later.
constexpr Sense warmingUp{2, 0x04, 0x01}, coverOpen{2, 0x80, 0x01};

}  // namespace

// Members are initialised in the order the class declares them, not the order of this list. model_
// has to stay declared before is_, and is_ before hasImprinter_, because each is computed from the
// one before. The setting can take an imprinter away but can't give one to a model without it.
// Numbers go through atoi, so a text that isn't a number counts as 0.
KestrelScanner::KestrelScanner(const std::string& name)
    : Scanner(name),
      model_(Setting("Product", "TK-37")),
      is_(FindKestrelModel(model_)),
      hasImprinter_(is_.hasImprinter && Setting("Imprinter", "1") != "0"),
      ink_(std::atoi(Setting("Ink", "80").c_str())),
      lampReady_(steady_clock::now() + milliseconds(std::atoi(Setting("WarmUp", "0").c_str()))),
      pagesFed_(std::atoi(Setting("PagesFed", "0").c_str())),
      pagesOnGlass_(std::atoi(Setting("PagesOnGlass", "0").c_str())) {
    constexpr std::uint8_t all = 0xFF;
    // One mask for each byte of a command, six bytes up to 0x1D and ten from 0x24 on. They fit
    // what the handlers read: ReceiveDiagnostic takes its length from bytes 3 and 4, so those are
    // open. A handler that reads a further field needs its bits here too.
    On(0x00, &KestrelScanner::TestUnitReady, {all, 0, 0, 0, 0, 0});
    On(0x12, &KestrelScanner::Inquiry, {all, 0x01, all, 0, all, 0});
    On(0x15, &KestrelScanner::ModeSelect, {all, 0x11, 0, 0, all, 0});
    On(0x16, &KestrelScanner::Reserve, {all, 0, 0, 0, 0, 0});
    On(0x17, &KestrelScanner::Release, {all, 0, 0, 0, 0, 0});
    On(0x1B, &KestrelScanner::Scan, {all, 0, 0, 0, all, 0});
    On(0x1C, &KestrelScanner::ReceiveDiagnostic, {all, 0, 0, all, all, 0});
    On(0x1D, &KestrelScanner::SendDiagnostic, {all, 0, all, all, all, 0});
    On(0x24, &KestrelScanner::SetWindow, {all, 0, 0, 0, 0, 0, all, all, all, 0});
    On(0x28, &KestrelScanner::Read, {all, 0, all, 0, all, all, all, all, all, 0});
    On(0x2A, &KestrelScanner::Send, {all, 0, all, 0, all, all, all, all, all, 0});
    On(0x31, &KestrelScanner::Position, {all, 0x07, 0, 0, 0, 0, 0, 0, 0, 0});
    On(0xC1, &KestrelScanner::SetImprintCounter, {all, 0, 0, 0, 0, 0, 0, 0, all, 0});
    On(0xC2, &KestrelScanner::HardwareStatus, {all, 0, 0, 0, 0, 0, 0, all, all, 0});
    On(0xF1, &KestrelScanner::Control, {all, 0x07, 0, 0, 0, 0, 0, 0, 0, 0});
}

void KestrelScanner::WarmUp(milliseconds duration) {
    const auto lock = Lock();
    // Counted from now, whatever was left of an earlier warm-up; a duration of 0 makes the lamp
    // ready at once.
    lampReady_ = steady_clock::now() + duration;
}

void KestrelScanner::SetInk(int percent) {
    const auto lock = Lock();
    ink_ = percent;
}

void KestrelScanner::Hesitate(int times) {
    const auto lock = Lock();
    hesitation_ = times;
}

std::vector<std::string> KestrelScanner::Printed() const {
    const auto lock = Lock();
    // The copy is made under the lock, so the caller can go through it while further sheets are
    // printed.
    return printed_;
}

void KestrelScanner::Start() {
    // Back to the feeder, with no sheet known as double fed.
    onGlass_ = behindSeparator_ = doubleFed_ = false;
    modes_.clear();
    areas_ = {};
    tones_ = {};
    quantisers_.clear();
    dither_ = {};
    imprint_ = {};
    imprintCount_ = 0;
    diagnosis_.clear();
    sides_ = {};
}

Sense KestrelScanner::SenseOf(Trouble trouble) const {
    switch (trouble) {
        case Trouble::Jam: return {3, 0x80, 0x01};
        case Trouble::NoPaper: return {3, 0x80, 0x03};
        case Trouble::DoubleFeed: return {3, 0x80, 0x07};
        // The same sense that TestUnitReady throws, so an open cover looks alike whether it is met
        // there or while a sheet moves.
        case Trouble::CoverOpen: return coverOpen;
    }
    return {};
}

void KestrelScanner::Inquiry(Command& command) {
    if (command.Byte(1) & 1) return GiveCapabilities(command);
    if (command.Byte(2) != 0) Refuse(sense::InvalidCommandField, "a page code without the EVPD bit");
    // Byte 4 counts only the bytes behind it, hence 96 - 5 = 91.
    command.Give(
        Reply(96)
            .Byte(0, 6)  // a scanner
            .Byte(2, 2)
            .Byte(3, 2)
            .Byte(4, 96 - 5)
            .Byte(7, 0x10)
            .Text(8, 8, "RUVUDAZ")
            .Text(16, 16, model_ + "dj")
            .Text(32, 4, Setting("Firmware", is_.flatbedWidth ? "0101" : "0310"))
            .Byte(44, 0x03)                             // long pages in colour and grey
            .Byte(45, is_.flatbedWidth ? 0x0F : 0x0D),  // can scan backs alone, and switch these backings
        command.Byte(4));
}

void KestrelScanner::GiveCapabilities(Command& command) {
    constexpr int page = 0xF0, resolution = 600;
    constexpr std::size_t withMargins = 104;
    if (command.Byte(2) != page) Refuse(sense::InvalidCommandField, "there is only the page F0");
    // The reply below is always built with 104 bytes, margins included. This limit keeps a model
    // with a shorter page from giving more than it announces in byte 4.
    if (static_cast<std::size_t>(command.Byte(4)) > is_.capabilityLength)
        Refuse(sense::InvalidCommandField,
               "the page F0 has " + std::to_string(is_.capabilityLength) + " bytes");
    // The fixed bits make 0x92; a flatbed and an imprinter together raise that to 0xDA.
    const int parts = 0x80 | 0x10 | 0x02 | (is_.flatbedWidth ? 0x40 : 0) | (hasImprinter_ ? 0x08 : 0);
    // Lengths are kept in 1/1200 inch but told in dots at 600 dpi: a width of 10624 goes out as
    // 5312, the length of 40800 as 20400 and a margin of 752 as 376.
    command.Give(Reply(withMargins)
                     .Byte(0, 6)
                     .Byte(1, page)
                     .Byte(2, 2)
                     .Byte(4, static_cast<int>(is_.capabilityLength) - 5)
                     .Word(5, resolution)
                     .Word(7, resolution)
                     .Byte(9, 1)
                     .Word(10, resolution)
                     .Word(12, resolution)
                     .Word(14, 50)
                     .Word(16, 50)
                     .Dword(20, is_.width * resolution / unitsPerInch)
                     .Dword(24, 40800 * resolution / unitsPerInch)
                     .Byte(28, 0x8F)
                     .Byte(32, parts)
                     .Dword(34, 64 << 20)  // buffer
                     .Byte(83, 255)        // thresholds; brightness and contrast come by the tone table
                     .Byte(86, 0x41)       // four dither patterns and one to be sent
                     .Byte(87, 1)
                     .Byte(90, 0x06)  // JPEG, grey and colour
                     .Byte(92, hasImprinter_ ? 0x20 : 0)
                     .Byte(93, hasImprinter_ && is_.printsInFront ? 0x04 : 0)
                     .Byte(98, 1)  // a connection that takes long reads
                     .Word(100, is_.sideMargin * resolution / unitsPerInch)  // overscan
                     .Word(102, is_.topMargin * resolution / unitsPerInch),
                 command.Byte(4));
}

void KestrelScanner::TestUnitReady(Command&) {
    // The lamp plays no part here; a driver asks for it with function 5 of Control.
    if (CoverIsOpen()) throw coverOpen;
}

// There is one host only, so nobody else can have reserved it.
void KestrelScanner::Reserve(Command&) {}
void KestrelScanner::Release(Command&) {}

// --- Diagnostics: a text of 16 characters asks, and the answer waits to be fetched ---

void KestrelScanner::SendDiagnostic(Command& command) {
    constexpr std::size_t textLength = 16, withDate = 20;
    const std::span<const std::uint8_t> sent = command.sent.Bytes();
    // Cut to what was sent, so that a short text is refused for its length below and not read
    // beyond its end.
    const std::string text(sent.begin(),
                           sent.begin() + static_cast<std::ptrdiff_t>(std::min(sent.size(), textLength)));
    // The blanks belong to the text: each question is filled up to 16 characters and compared
    // whole.
    const bool setsDate = text == "FIRST READ DATE ";
    // With a date 20 bytes are sent, and either 16 or 20 may be announced; any other text has to
    // be 16 in both.
    const std::size_t announced = command.ThreeBytes(2);
    // The length may leave out the date.
    if (sent.size() != (setsDate ? withDate : textLength) ||
        (announced != textLength && announced != sent.size()))
        Refuse(sense::ParameterListLength, "a diagnostic text of " + std::to_string(sent.size()) + " bytes");

    Reply answer(0);
    if (setsDate) {
        SetFirstDate(sent.subspan(textLength));
        // SetFirstDate has already stored its own answer, which the assignment at the end would
        // replace with an empty one.
        return;
    } else if (text == "GET FIRST DATE  ") {
        // The zeros are the answer while no date is kept, since sscanf then leaves them alone.
        int year = 0, month = 0, day = 0;
        std::sscanf(Setting("FirstDate", "").c_str(), "%d-%d-%d", &year, &month, &day);
        answer = Reply(4).Byte(1, year % 100).Byte(2, month).Byte(3, day);
    } else if (text == "GET DEVICE ID   ") {
        answer = Reply(12).Dword(
            0, static_cast<std::uint32_t>(std::atoi(Setting("SerialNumber", "370815").c_str())));
    } else if (text == "READ COUNT      ") {
        answer = Counters();
    } else {
        Refuse(sense::InvalidParameter, "there is no diagnostic \"" + text + "\"");
    }
    diagnosis_.assign(answer.Bytes().begin(), answer.Bytes().end());
}

// The first date stays for ever; a later one is answered with 1.
void KestrelScanner::SetFirstDate(const Fields& date) {
    const int year = date.Byte(1), month = date.Byte(2), day = date.Byte(3);
    Require(date.Byte(0) == 0, "the reserved byte before the date is set");
    InRange("the year", year, 0, 99);
    InRange("the month", month, 1, 12);
    InRange("the day", day, 1, 31);
    // Looked up after the checks, so an impossible date is refused even when one is already kept.
    const bool isFirst = Setting("FirstDate", "").empty();
    if (isFirst) {
        char text[16];
        // The format has to match the one that "GET FIRST DATE" parses: year 7, month 3 and day 5
        // become 2007-03-05.
        std::snprintf(text, sizeof text, "20%02d-%02d-%02d", year, month, day);
        Keep("FirstDate", text);
    }
    diagnosis_.assign(1, isFirst ? 0 : 1);
}

// Sheets in tens and in five hundreds, which start anew with each roller.
Reply KestrelScanner::Counters() const {
    const auto since = [&](const char* key) {
        // With 12340 pages fed and a roller new at 10000, 2340 / 500 gives 4.
        return (pagesFed_ - std::atoi(Setting(key, "0").c_str())) / 500;
    };
    const auto put = [](Reply& reply, std::size_t at, int count) {
        // Low byte first: 1300 is put as 0x14, 0x05.
        reply.Byte(at, count & 0xFF).Byte(at + 1, count >> 8);
    };
    Reply reply(12);
    // The tens are only what the five hundreds leave over, so they stay below 50: 12340 pages are
    // 24 five hundreds and 34 tens.
    reply.Byte(0, pagesFed_ % 500 / 10).Byte(5, pagesOnGlass_ % 500 / 10);
    put(reply, 1, since("PickRollerSince"));
    put(reply, 3, pagesFed_ / 500);
    put(reply, 6, pagesOnGlass_ / 500);
    put(reply, 8, since("BrakeRollerSince"));
    put(reply, 10, pagesFed_ / 500);
    return reply;
}

void KestrelScanner::ReceiveDiagnostic(Command& command) {
    if (diagnosis_.empty()) Refuse(sense::WrongOrder, "no diagnostic was asked for");
    const std::size_t asked = command.Word(3);
    // The length must fit exactly: 1 after a date was set, 4 for the first date, 12 for the device
    // ID or the counters. A wrong one leaves the answer in place for another try.
    if (asked != diagnosis_.size())
        Refuse(sense::InvalidCommandField, "the answer has " + std::to_string(diagnosis_.size()) +
                                               " bytes, not " + std::to_string(asked));
    command.Give(diagnosis_, asked);
    diagnosis_.clear();
}

// --- Sensors ---

void KestrelScanner::HardwareStatus(Command& command) {
    constexpr int length = 12, nearlyEmpty = 20;
    if (command.Word(7) != length) Refuse(sense::InvalidCommandField, "the hardware status has 12 bytes");
    const bool sheetInside = Loaded() != nullptr;
    // An open cover and a sheet inside share the bit in byte 2; byte 3 tells the cover apart. Ink
    // at 19 percent sets the warning, at 20 it doesn't, and without an imprinter it is reported as
    // 0.
    command.Give(Reply(length)
                     .Byte(2, CoverIsOpen() || sheetInside ? 0x80 : 0)
                     .Byte(3, (CoverIsOpen() ? 0x20 : 0) | (doubleFed_ ? 0x40 : 0) | (HasPaper() ? 0 : 0x80))
                     .Byte(6, (doubleFed_ ? 0x01 : 0) | (hasImprinter_ && ink_ < nearlyEmpty ? 0x80 : 0))
                     .Byte(7, ErrorCode())
                     .Byte(10, hasImprinter_ ? ink_ : 0),
                 length);
}

int KestrelScanner::ErrorCode() const {
    constexpr int cover = 0x01, doubleFeed = 0x07, cartridge = 0xB4;
    // There is room for one code, so the order ranks them: cover, double feed, then ink. Empty ink
    // is an error only while imprinting is on; otherwise just the warning bit of HardwareStatus
    // shows it.
    if (CoverIsOpen()) return cover;
    if (doubleFed_) return doubleFeed;
    return imprint_.on && ink_ <= 0 ? cartridge : 0;
}

// Chooses feeder or flatbed, and tells whether the lamp is ready.
void KestrelScanner::Control(Command& command) {
    constexpr int feeder = 0, flatbed = 1, flatbedOtherSpeed = 2, lamp = 5;
    switch (command.Byte(1) & 7) {
        case feeder: onGlass_ = false; return;
        case flatbed:
        case flatbedOtherSpeed:
            // Refused before onGlass_ changes, so the former choice stays.
            if (!is_.flatbedWidth) Refuse(sense::InvalidCommandField, "a " + model_ + " has no flatbed");
            onGlass_ = true;
            return;
        case lamp: return CheckLamp();
        // The mask for this command lets through all three bits, so 3, 4, 6 and 7 are turned away
        // here.
        default: Refuse(sense::InvalidCommandField, "there are the functions 0, 1, 2 and 5");
    }
}

void KestrelScanner::CheckLamp() const {
    // Throws instead of waiting, so the driver has to ask again until the moment has passed.
    if (steady_clock::now() < lampReady_) throw warmingUp;
}

// Built before main starts, it joins the name that a configuration gives as Profile=kestrel to the
// function that makes the scanner.
static const Profile kestrel("kestrel", Profile::Make<KestrelScanner>);

}  // namespace sim
