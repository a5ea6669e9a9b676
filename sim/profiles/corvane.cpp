/*
 * Joins what a model has with what the scanner's section says, and answers the commands that deal
 * with state rather than pictures. The constructor settles the features once and ties each command
 * to its handler; a section's setting wins over the model's default. Start forgets what is lost
 * without power. SenseOf turns troubles into sense data, which TEST UNIT READY throws when the
 * cover is open. INQUIRY reports the settled features and lets a derived model add its own.
 */
#include "sim/profiles/corvane.h"

namespace sim {

using namespace std::chrono;

CorvaneScanner::CorvaneScanner(const std::string& name, const CorvaneModel& model)
    : Scanner(name),
      model_(model),
      sensor_(std::max(model.glassWidth, model.feederWidth) * 4),
      hasDuplex_(Setting("Duplex", model.hasDuplex ? "1" : "0") == "1"),
      hasGlass_(Setting("Flatbed", "1") == "1"),
      isInterlaced_(Setting("Interlaced", model.comesInTurn ? "1" : "0") == "1"),
      pixelBoundary_(
          std::max(1, std::atoi(Setting("PixelBoundary", std::to_string(model.pixelBoundary)).c_str()))),
      sampleBytes_(Setting("SampleBytes", "2") == "1" ? 1 : 2),
      warmUp_(std::atoi(Setting("WarmUp", "0").c_str())) {
    constexpr std::uint8_t all = 0xFF;
    On(0x00, &CorvaneScanner::TestUnitReady, {all, 0, 0, 0, 0, 0});
    On(0x08, &CorvaneScanner::MediaCheck, {all, 0, 0, 0, 1, 0});
    On(0x12, &CorvaneScanner::Inquiry, {all, 0, 0, 0, all, 0});
    On(0x16, &CorvaneScanner::Reserve, {all, 0, 0, 0, 0, 0});
    On(0x17, &CorvaneScanner::Release, {all, 0, 0, 0, 0, 1});
    On(0x1B, &CorvaneScanner::Scan, {all, 0, 0, 0, 1, 0xC0});
    On(0x24, &CorvaneScanner::SetWindow, {all, 0, 0, 0, 0, 0, all, all, all, 0});
    On(0x28, &CorvaneScanner::Read, {all, 0, all, 2, all, all, all, all, all, 0});
    On(0x2A, &CorvaneScanner::Send, {all, 0, all, 0, all, all, all, all, all, 0});
    On(0x31, &CorvaneScanner::Position, {all, 0x0F, 0, 0, 0, 0, 0, 0, 0, 0});
}

void CorvaneScanner::Start() {
    SwitchLamp(false);
    area_.reset();
    tones_ = {};
    shading_ = {};
    matrix_.clear();
    gainSteps_ = {};
    white_.clear();
    // A view into white_, so it must not outlive those bytes.
    whiteLeft_ = {};
    knowsDark_ = false;
    scanned_.clear();
    turn_ = 0;
}

Sense CorvaneScanner::SenseOf(Trouble trouble) const {
    switch (trouble) {
        case Trouble::Jam: return {3, 0x80, 0x01};
        case Trouble::CoverOpen: return {3, 0x80, 0x02};
        case Trouble::NoPaper: return {3, 0x80, 0x03};
        case Trouble::DoubleFeed: return {3, 0x80, 0x05};
    }
    return {};
}

void CorvaneScanner::TestUnitReady(Command&) {
    // Missing paper is no error here; MEDIA CHECK tells of it.
    if (CoverIsOpen()) throw SenseOf(Trouble::CoverOpen);
}

// There is one host only, so nobody else can have reserved it.
void CorvaneScanner::Reserve(Command&) {}
void CorvaneScanner::Release(Command& command) {
    if (command.Byte(5) != 1) return;
    // Only the views are emptied: the sides and their data stay, but nothing of them is left to
    // read.
    for (Side& side : scanned_) side.left = {};  // cancelled
}

// Sheets come in when they are scanned, so there is nothing to move.
void CorvaneScanner::Position(Command& command) {
    // The place is checked and then ignored, so hosts that send this command still get on.
    OneOf("where the paper goes", command.Byte(1), {0, 1, 2, 4, 5, 8});
}

void CorvaneScanner::MediaCheck(Command& command) {
    command.Give(Reply(1).Byte(0, HasPaper()), command.Byte(4));
}

void CorvaneScanner::Inquiry(Command& command) {
    constexpr int greyAndColour = 0x20, feeder = 0x80, mirrors = 0x01, interlaced = 0x10, duplex = 0x20;
    // Black and white has a boundary of 8 dots whatever the section says, so that its lines end
    // with a whole byte.
    const int boundary = pixelBoundary_, resolution = model_.opticalResolution;
    Reply reply(96);
    reply
        .Byte(0, 6)  // a scanner
        .Byte(1, 2)
        .Byte(2, 2)
        .Byte(3, 2)
        .Byte(4, 96 - 5)
        .Text(8, 8, model_.vendor)
        .Text(16, 16, Setting("Product", std::string(model_.product)))
        .Text(32, 4, model_.revision)
        .Byte(36, greyAndColour | feeder)
        .Word(40, resolution)
        .Word(42, resolution)
        .Word(44, resolution)
        .Word(46, resolution)
        .Byte(51, model_.mirrorsFeeder ? mirrors : 0)
        .Byte(53, model_.linesApart)
        .Byte(54, boundary)
        .Byte(55, boundary)
        .Byte(56, boundary)
        .Byte(57, PixelBoundary(ImageKind::Lineart))
        .Byte(58, 8)
        .Byte(59, 8)
        .Word(81, model_.glassWidth)
        .Word(83, model_.glassLength)
        .Word(85, model_.feederWidth)
        .Word(87, model_.feederLength)
        .Word(89, resolution)
        .Byte(94, (hasDuplex_ ? duplex : 0) | (isInterlaced_ ? interlaced : 0));
    // Comes after the usual fields, so a model can replace them as well as add to them, and before
    // the answer goes out.
    Describe(reply);
    command.Give(reply, command.Byte(4));
}

}  // namespace sim
