/*
 * Plays a family of scanners whose habits follow from the product's name: the order in which the
 * two sides arrive, whether lamps and plates give warnings, and which maker it names. The
 * constructor ties each command code to a method. Ask reports state that Order, SetTime and the
 * methods for tests change, such as the counter and the warnings. Those methods for tests take the
 * lock, while the command methods here take none themselves.
 */
#include "sim/profiles/wendrel.h"

#include <algorithm>
#include <cstdlib>

#include "sim/profiles.h"

namespace sim {

namespace {

constexpr std::uint8_t all = 0xFF;

// Bits of SupportData by their names.
constexpr struct {
    // The setting Without takes a feature away by this name, which has to match letter for letter.
    const char* name;
    int byte;
    int mask;
} features[] = {{"BBlkRll", 0, 0x40},   {"FBlkRll", 0, 0x80},      {"PCode", 21, 0x01},
                {"PPCode", 21, 0x80},   {"DfeedS", 23, 0x08},      {"LampBack", 23, 0x40},
                {"Lamp", 23, 0x80},     {"Counter", 24, 0x08},     {"FstSpeed", 24, 0x40},
                {"FSpeed", 24, 0x80},   {"SerialNo", 25, 0x08},    {"Warning", 25, 0x80},
                {"StopSkew", 26, 0x08}, {"DfeedAction", 26, 0x80}, {"PDigit", 27, 0x08},
                {"POrient", 27, 0x80},  {"PFont", 28, 0x80}};

// The commas around both make whole words match only: "Lamp" is not found in "LampBack". Blanks
// count, so "post, pre" doesn't list "pre".
bool Lists(const std::string& list, const std::string& word) {
    return ("," + list + ",").find("," + word + ",") != std::string::npos;
}

}  // namespace

// Members are initialised in the order of their declaration, so product_ has to be declared before
// sides_ and isLarge_, which read it.
WendrelScanner::WendrelScanner(const std::string& name)
    : Scanner(name),
      product_(Setting("Product", "MWF 3577")),
      sides_(product_.starts_with("DT-R")                                          ? Sides::OneAfterTheOther
             : product_.starts_with("MWF 3577") || product_.starts_with("DT-L314") ? Sides::LinesInTurn
                                                                                   : Sides::BlocksInTurn),
      sheetTime_(static_cast<DWORD>(std::atoi(Setting("SheetTime", "0").c_str()))),
      isLarge_(product_.starts_with("DT-R")) {
    // Each list has one entry for each byte of the command, six or ten of them, beginning with the
    // code itself.
    On(0x00, &WendrelScanner::TestUnitReady, {all, 0, 0, 0, 0, 0});
    On(0x12, &WendrelScanner::Inquiry, {all, 0, 0, 0, all, 0});
    On(0x1B, &WendrelScanner::Scan, {all, 0, 0, 0, 0, 0});
    On(0x24, &WendrelScanner::SetWindow, {all, 0, 0, 0, 0, 0, all, all, all, 0});
    On(0x28, &WendrelScanner::Read, {all, 0, all, 0, all, all, all, all, all, 0});
    On(0x2A, &WendrelScanner::Send, {all, 0, all, 0, all, all, all, all, all, 0});
    On(0x34, &WendrelScanner::BufferStatus, {all, 0, 0, 0, 0, 0, 0, all, all, 0});
    On(0xE0, &WendrelScanner::Ask, {all, 0, all, 0, 0, 0, all, all, all, 0});
    On(0xE1, &WendrelScanner::Order, {all, 0, all, 0, 0, 0, all, all, all, 0});
    On(0xE4, &WendrelScanner::SetImprinter, {all, 0x03, 0, 0, 0, 0, all, all, all, 0});
    if (isLarge_) On(0xC0, &WendrelScanner::SetSubWindow, {all, 0, 0, 0, 0, 0, all, all, all, 0});
}

void WendrelScanner::Wear(const Warnings& warnings) {
    const auto lock = Lock();
    warnings_ = warnings;
}

WendrelScanner::Warnings WendrelScanner::GetWarnings() const {
    const auto lock = Lock();
    return warnings_;
}

void WendrelScanner::SetCounter(int sheets) {
    const auto lock = Lock();
    counter_ = sheets;
}

int WendrelScanner::GetCounter() const {
    const auto lock = Lock();
    return counter_;
}

// Gives a copy, so the caller can go through it after the lock is gone.
std::vector<std::string> WendrelScanner::Printed() const {
    const auto lock = Lock();
    return printed_;
}

// Forgets the windows, tones, imprints and the clock's setting along with the run. The counter and
// the warnings aren't touched here.
void WendrelScanner::Start() {
    areas_.clear();
    tones_.clear();
    dither_ = {};
    imprints_ = {};
    printed_.clear();
    knowsTime_ = runs_ = false;
    timeOut_ = 0;
    scanned_.clear();
    trouble_.reset();
}

// A feature is there unless Without lists it. Products whose name begins with MWF lack DfeedAction
// in any case.
bool WendrelScanner::Has(const char* feature) const {
    const bool canBeep = !product_.starts_with("MWF");
    return (canBeep || std::string_view(feature) != "DfeedAction") && !Lists(Setting("Without", ""), feature);
}

// The first number is the SCSI sense key: 2, not ready, for missing paper and an open cover, and
// 3, a medium error, for jams and double feeds.
Sense WendrelScanner::SenseOf(Trouble trouble) const {
    switch (trouble) {
        case Trouble::Jam: return {3, 0x80, 0x01};
        case Trouble::NoPaper: return {2, 0x80, 0x02};
        case Trouble::DoubleFeed: return {3, 0x80, 0x0D};
        case Trouble::CoverOpen: return {2, 0x04, 0x80};
    }
    return {};
}

void WendrelScanner::Inquiry(Command& command) {
    command.Give(Reply(96)
                     .Byte(0, 6)  // a scanner
                     .Byte(2, 2)
                     .Byte(3, 2)
                     .Byte(4, 96 - 5)
                     .Text(8, 8, product_.starts_with("MWF") ? "MARROWFN" : "WENDREL")
                     .Text(16, 16, product_)
                     .Text(32, 4, "1.20"),
                 command.Byte(4));
}

void WendrelScanner::TestUnitReady(Command&) {
    // Only the cover counts. An empty hopper doesn't make the unit unready.
    if (CoverIsOpen()) throw SenseOf(Trouble::CoverOpen);
}

// ---- The maker's own commands

Reply WendrelScanner::Support() const {
    const std::string imprinters = Setting("Imprinter", "post");
    std::array<int, 32> bytes{};
    // Several features share a byte, so their masks are joined: both features of byte 0 together
    // with the default imprinter "post" give 0xC1.
    for (const auto& [name, byte, mask] : features)
        if (Has(name)) bytes[byte] |= mask;
    if (Lists(imprinters, "post")) bytes[0] |= 0x01;
    if (Lists(imprinters, "pre")) bytes[0] |= 0x02;
    if (Setting("WaitsForPaper", "1") != "0") bytes[29] |= 0x80;
    Reply reply(32);
    for (std::size_t i = 0; i < bytes.size(); ++i) reply.Byte(i, bytes[i]);
    // These words are written last and cover bytes 2 to 15. The features use byte 0 and bytes from
    // 21 on; one placed between 2 and 15 would be overwritten here.
    return reply.Word(2, 64).Word(4, 100).Word(6, 100).Word(8, 600).Word(10, 600).Word(12, 1).Word(14, 1);
}

int WendrelScanner::DummyUnits() const {
    return sides_ == Sides::OneAfterTheOther ? 0 : 100;
}

void WendrelScanner::Ask(Command& command) {
    const int code = command.Byte(2);
    const auto give = [&](const Reply& reply) {
        // The host has to ask for exactly the answer's length. Code 0xA0 has four bytes, and
        // asking for five is refused.
        if (command.ThreeBytes(6) != static_cast<int>(reply.Bytes().size()))
            Refuse(sense::InvalidCommandField,
                   "the answer has " + std::to_string(reply.Bytes().size()) + " bytes");
        command.Give(reply, reply.Bytes().size());
    };
    switch (code) {
        case 0x01: return give(Reply(12).Byte(0, runs_ && !scanned_.empty()));
        case 0x83:
            return give(
                Reply(24).Text(4, 4, "1.07").Text(8, 4, "2.03").Text(12, 4, "1.00").Text(16, 4, "1.01"));
        case 0x86:
            // Counter, step and display lie at 8, 12 and 13, just where order 0x87 takes them
            // from.
            return give(Reply(14)
                            .Dword(0, 120'000)
                            .Dword(8, static_cast<std::uint32_t>(counter_))
                            .Byte(12, counterStep_)
                            .Byte(13, counterShown_));
        case 0x90:
            // Wear accepts lamp and plate warnings for every product, but they are told only where
            // isLarge_ is set.
            return give(Reply(12)
                            .Byte(0, warnings_.cleanRollers)
                            .Byte(1, warnings_.replaceRollers)
                            .Byte(2, isLarge_ && warnings_.frontLamp)
                            .Byte(3, isLarge_ && warnings_.backLamp)
                            .Byte(4, isLarge_ && warnings_.frontPlate)
                            .Byte(5, isLarge_ && warnings_.backPlate));
        case 0x92: return give(Reply(16).Text(0, 16, Setting("SerialNumber", "0004711")));
        case 0x9B: return give(Reply(40).Word(0, DummyUnits()).Byte(38, 1).Byte(39, 40));
        case 0xA0: return give(Reply(4).Byte(0, 40).Byte(1, 44));
        default:
            Refuse(sense::InvalidCommandField,
                   "there is nothing to ask with the code " + std::to_string(code));
    }
}

void WendrelScanner::Order(Command& command) {
    struct Known {
        int code;
        std::size_t length;
    };
    // Each order with the exact number of bytes sent with it. The code is looked up first, since
    // the length to expect depends on it.
    constexpr Known known[] = {{0x07, 0}, {0x85, 12}, {0x87, 14}, {0x8B, 0}, {0x8D, 2}, {0x91, 4}};
    const int code = command.Byte(2);
    const auto order = std::ranges::find(known, code, &Known::code);
    if (order == std::end(known))
        Refuse(sense::InvalidCommandField, "there is no order " + std::to_string(code));
    command.ExpectData(command.ThreeBytes(6), order->length);
    const Fields& data = command.sent;
    switch (code) {
        case 0x85: return SetTime(data);
        case 0x87:
            OneOf("the counter on the display", data.Byte(13), {0, 1, 2});
            counter_ = static_cast<int>(data.Dword(8));
            counterStep_ = data.Byte(12);
            counterShown_ = data.Byte(13);
            return;
        case 0x8B: sheetsLeft_ = 0; return;
        case 0x8D: timeOut_ = data.Word(0); return;
        case 0x91:
            // Only 0x80 and 0xC0 pass; 0x40 alone would mean a replaced roller that isn't clean.
            // 0x80 ends the first warning, 0xC0 both.
            Require(!(data.Byte(0) & ~0xC0) && data.Byte(0) & 0x80, "a replaced roller is a clean one, too");
            warnings_.cleanRollers = 0;
            if (data.Byte(0) & 0x40) warnings_.replaceRollers = 0;
            return;
        // Reached by 0x07 alone, as unknown codes are refused above. A code added to the table
        // needs its own case, or it would lower the hopper.
        default: isHopperDown_ = true;
    }
}

void WendrelScanner::SetTime(const Fields& time) {
    InRange("the year", time.Byte(0), 100, 199);
    InRange("the month", time.Byte(1), 1, 12);
    InRange("the day", time.Byte(2), 1, 31);
    InRange("the hour", time.Byte(3), 0, 23);
    InRange("the minute", time.Byte(4), 0, 59);
    InRange("the second", time.Byte(5), 0, 59);
    // Copied only after the six checks, so a refused time leaves the earlier one, and knowsTime_
    // is set when the clock is complete.
    for (std::size_t i = 0; i < clock_.size(); ++i) clock_[i] = time.Byte(i);
    knowsTime_ = true;
}

static const Profile wendrel("wendrel", Profile::Make<WendrelScanner>);

}  // namespace sim
