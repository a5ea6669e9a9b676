/*
 * Keeps what batch scanning depends on between commands: whether the host has asked for readiness,
 * the unit of its sizes, the mode pages and whether the batch was stopped.
 */
#include "sim/profiles/brisca_family.h"

namespace sim {

void BriscaFamily::Start() {
    isReady_ = isStopped_ = false;
    unit_ = unitsPerInch;
    modes_.clear();
}

Sense BriscaFamily::SenseOf(Trouble trouble) const {
    switch (trouble) {
        case Trouble::Jam: return {3, 0x80, 0x00};
        case Trouble::NoPaper: return {3, 0x3A, 0x00};
        case Trouble::DoubleFeed: return {3, 0x80, 0x03};
        case Trouble::CoverOpen: return {3, 0x80, 0x01};
    }
    // Reached only with a value that the enumeration doesn't name.
    return {};
}

void BriscaFamily::TestUnitReady(Command&) {
    if (CoverIsOpen()) throw SenseOf(Trouble::CoverOpen);
    isReady_ = true;
}

void BriscaFamily::ModeSelect(Command& command) {
    // Four bytes of header and a page of eight.
    command.ExpectData(command.Byte(4), 12);
    const Fields& data = command.sent;
    Require(data.Dword(0) == 0 && data.Byte(4) == 3 && data.Byte(5) == 6, "there is the units page only");
    Require(data.Byte(6) == 0, "sizes are parts of an inch");
    InRange("the parts of an inch", data.Word(8), 1, 65535);
    // Sizes sent later are divided by this, so it has to be set before the windows.
    unit_ = data.Word(8);
}

// Position then refuses to load until the batch page is sent again.
void BriscaFamily::StopBatch(Command&) {
    isStopped_ = true;
}

Fields BriscaFamily::Mode(int page) const {
    const auto sent = modes_.find(page);
    return sent == modes_.end() ? std::span<const std::uint8_t>() : sent->second;
}

}  // namespace sim
