#include "sim/profiles/fulmar.h"

#include <algorithm>
#include <utility>

#include "platform/scsi/scanners.h"
#include "platform/system/ini.h"
#include "sim/profiles.h"

namespace sim {

namespace {

// By the name that it has for drivers, or for itself.
std::string ModelOf(const std::string& product) {
    constexpr std::string_view forDrivers = "Ostrel Scanner ";
    return product.substr(product.starts_with(forDrivers) ? forDrivers.size() : 0, 3);
}

}  // namespace

FulmarScanner::FulmarScanner(const std::string& name)
    : FulmarScanner(name, ModelOf(ReadIniText(name.c_str(), "Product", "s85", scannersFile))) {}

FulmarScanner::FulmarScanner(const std::string& name, const std::string& model)
    : CorvaneScanner(name, {.vendor = "OSTREL",
                            .product = "s85 Scanner",
                            .revision = "1.07",
                            .hasDuplex = model == "s95" || model == "s10",
                            .mirrorsFeeder = false,
                            .centresSheets = true,
                            .hasStatusByte = true,
                            .evensItself = true,
                            .lightsItself = true,
                            .feedsOn = true,
                            .pixelBoundary = 1}),
      model_(model),
      hasGlass_(model == "s00" || model == "s10"),
      isUsb_(!Setting("Connection", "Still Image").starts_with("SCSI")) {
    constexpr std::string_view serialNumber = "OS-40217733";
    constexpr std::ptrdiff_t place = 46;
    std::ranges::copy(serialNumber, KeptBytes().begin() + place);
    FulmarScanner::Start();
}

void FulmarScanner::Start() {
    CorvaneScanner::Start();
    overscan_ = 0;
    isDouble_ = wasDouble_ = false;
}

void FulmarScanner::Describe(Reply& inquiry) const {
    constexpr int glass = 0x08, colour = 0x20, feeder = 0x80;
    inquiry.Text(16, 16, model_ + " Scanner");
    inquiry.Byte(36, colour | feeder | (hasGlass_ ? glass : 0));
    if (!hasGlass_) inquiry.Word(81, 0).Word(83, 0);
}

// ---- Troubles

Sense FulmarScanner::SenseOf(Trouble trouble) const {
    constexpr Sense feederEmpty{5, 0x8F, 0};
    return trouble == Trouble::NoPaper ? feederEmpty : CorvaneScanner::SenseOf(trouble);
}

// Two sheets at once pass all the same. Only their length gives them away.
bool FulmarScanner::StopsFor(Trouble trouble) {
    if (trouble != Trouble::DoubleFeed) return true;
    isDouble_ = true;
    return false;
}

void FulmarScanner::OnReadOut() {
    enum Place { Simplex = 4, Duplex = 8, Flatbed = 12 };
    const Area& area = *Set();
    Count(!area.fromFeeder ? Flatbed : area.sides.size() == 1 ? Simplex : Duplex);
    const bool isLong = Loaded() && Loaded()->length > area.longestSheet;
    wasDouble_ = area.fromFeeder && area.longestSheet > 0 && (std::exchange(isDouble_, false) || isLong);
    if (wasDouble_ && isUsb_) throw SenseOf(Trouble::DoubleFeed);
}

void FulmarScanner::Count(std::size_t offset) {
    std::vector<std::uint8_t>& memory = KeptBytes();
    for (std::size_t at = offset + 4; at-- > offset;)
        if (++memory[at] != 0) break;
}

// ---- What it tells and is told

bool FulmarScanner::GiveOwn(Command& command, int type) {
    enum { DoubleFeed = 0x41, ControlLines = 0x9B };
    if (type == ControlLines) return GiveControlLines(command), true;
    if (type != DoubleFeed) return false;
    command.Give(Reply(1).Byte(0, wasDouble_), command.ThreeBytes(6));
    return true;
}

// Lines of the way without paper, as the window has set them.
void FulmarScanner::GiveControlLines(Command& command) {
    constexpr std::size_t most = 20;
    if (!Set()) Refuse(sense::WrongOrder, "there is no window yet");
    const std::size_t asked = static_cast<std::size_t>(command.ThreeBytes(6)), line = Set()->lineBytes;
    if (asked == 0 || asked % line != 0 || asked > most * line)
        Refuse(sense::InvalidCommandField, "control lines have " + std::to_string(line) + " bytes each");
    command.Give(std::vector<std::uint8_t>(asked, backing), asked);
}

bool FulmarScanner::TakeOwn(Command& command, int type) {
    enum { OverscanAgain = 0x95, Overscan = 0x96, PowerSaver = 0xA2 };
    if (type != OverscanAgain && type != Overscan && type != PowerSaver) return false;
    command.ExpectData(command.sent.size(), 2);
    const int value = command.sent.Word(0);
    if (type == PowerSaver) {
        InRange("the energy saver's delay", value, 0, 240);
        energySaver_ = value;
        return true;
    }
    InRange("the overscan", value, 0, 150);
    Require(type == Overscan || value == overscan_, "the overscan is another one the second time");
    overscan_ = value;
    return true;
}

int FulmarScanner::EnergySaver() const {
    const auto lock = Lock();
    return energySaver_;
}

std::vector<std::uint8_t> FulmarScanner::Memory() {
    const auto lock = Lock();
    return KeptBytes();
}

// ---- Pictures

Window FulmarScanner::Frame(const Sheet& sheet, const Window& window) const {
    Window frame = CorvaneScanner::Frame(sheet, window);
    frame.backing = backing;
    if (Set()->fromFeeder) frame.top -= overscan_ * unitsPerInch / 300;
    return frame;
}

static const Profile fulmar("fulmar", Profile::Make<FulmarScanner>);

}  // namespace sim
