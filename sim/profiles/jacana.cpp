#include "sim/profiles/jacana.h"

#include "sim/profiles.h"

namespace sim {

namespace {

constexpr std::uint8_t all = 0xFF;

// The scanner's own reports have the last two digits of their number as the qualifier.
constexpr Sense Report(int number) {
    return {4, 0x80, number};
}

}  // namespace

JacanaScanner::JacanaScanner(const std::string& name)
    : Scanner(name),
      hasEndorser_(Setting("Endorser", "1") != "0"),
      hasProcessor_(Setting("Processor", "1") != "0") {
    On(0x00, &JacanaScanner::TestUnitReady, {all, 0, 0, 0, 0, 0});
    On(0x12, &JacanaScanner::Inquiry, {all, 0x01, all, 0, all, 0});
    On(0x15, &JacanaScanner::ModeSelect, {all, 0x10, 0, 0, all, 0});
    On(0x16, &JacanaScanner::Reserve, {all, 0, 0, 0, 0, 0});
    On(0x17, &JacanaScanner::Release, {all, 0, 0, 0, 0, 0});
    On(0x1D, &JacanaScanner::Diagnose, {all, 0x04, 0, all, all, 0});
    On(0x24, &JacanaScanner::SetWindow, {all, 0, 0, 0, 0, 0, all, all, all, 0});
    On(0x28, &JacanaScanner::Read, {all, 0, all, 0, all, all, all, all, all, 0});
    On(0x2A, &JacanaScanner::Send, {all, 0, all, 0, all, all, all, all, all, 0});
    On(0x31, &JacanaScanner::Position, {all, 0x07, 0, 0, 0, 0, 0, 0, 0, 0});
}

void JacanaScanner::PressStart() {
    const auto lock = Lock();
    startKey_ = true;
}

void JacanaScanner::PressCancel() {
    const auto lock = Lock();
    cancelKey_ = true;
}

std::vector<std::string> JacanaScanner::Printed() const {
    const auto lock = Lock();
    return printed_;
}

std::string JacanaScanner::InkReplaced() const {
    const auto lock = Lock();
    return inkReplaced_;
}

int JacanaScanner::Diagnoses() const {
    const auto lock = Lock();
    return diagnoses_;
}

void JacanaScanner::Start() {
    modes_.clear();
    areas_.reset();
    dithers_.clear();
    tones_.clear();
    isReserved_ = startKey_ = cancelKey_ = isSideOpen_ = false;
    sidesLeft_.clear();
    toPrint_.reset();
}

Sense JacanaScanner::SenseOf(Trouble trouble) const {
    switch (trouble) {
        case Trouble::Jam: return Report(60);
        case Trouble::NoPaper: return {3, 0x3A, 0};
        case Trouble::DoubleFeed: return Report(68);
        case Trouble::CoverOpen: return Report(32);
    }
    return {};
}

// Double feeds are only noticed by who looks for them.
bool JacanaScanner::StopsFor(Trouble trouble) {
    const auto feeding = modes_.find(0x26);
    return trouble != Trouble::DoubleFeed || (feeding != modes_.end() && feeding->second.at(3) & 1);
}

void JacanaScanner::RequireReserved() {
    if (!isReserved_) Refuse(sense::WrongOrder, "the scanner wasn't reserved");
}

void JacanaScanner::TestUnitReady(Command&) {}

void JacanaScanner::Inquiry(Command& command) {
    if (!command.Byte(1)) {
        Require(command.Byte(2) == 0, "the standard data have no page");
        return command.Give(Reply(36)
                                .Byte(0, 6)  // a scanner
                                .Byte(2, 2)
                                .Byte(3, 2)
                                .Byte(4, 36 - 5)
                                .Text(8, 8, "TESSIN")
                                .Text(16, 16, "VK-38")
                                .Text(32, 4, "1.04"),
                            command.Byte(4));
    }
    const std::string feeder = Setting("Feeder", "duplex");
    if (command.Byte(2) != 0xC0) Refuse(sense::InvalidCommandField, "there is no such page");
    command.Give(Reply(16)
                     .Byte(0, 6)
                     .Byte(1, 0xC0)
                     .Byte(3, 12)
                     .Byte(4, 0x80 | (feeder == "duplex"   ? 3
                                      : feeder == "simple" ? 1
                                                           : 0))
                     .Byte(5, hasEndorser_)
                     .Byte(6, hasProcessor_)
                     .Word(14, 7200),
                 command.Byte(4));
}

void JacanaScanner::Reserve(Command&) {
    isReserved_ = true;
}

void JacanaScanner::Release(Command&) {
    if (!isReserved_) Refuse(sense::WrongOrder, "the scanner wasn't reserved");
    isReserved_ = false;
}

void JacanaScanner::Diagnose(Command& command) {
    if (command.Byte(1) != 4 || command.Word(3) != 0)
        Refuse(sense::InvalidCommandField, "it only tests itself");
    if (CoverIsOpen()) throw SenseOf(Trouble::CoverOpen);
    ++diagnoses_;
}

static const Profile jacana("jacana", Profile::Make<JacanaScanner>);

}  // namespace sim
