/*
 * Ties the command codes to their handlers, answers who the scanner is, and looks after the panel
 * and the service data. The constructor reads the settings and picks a model, from which Inquiry
 * and GiveVendorPage then answer. Start wipes what a switched-off scanner forgets, while the
 * service bytes and the panel counter stay and go back to the settings when they change. The
 * methods for the keys and for looking inside take the lock first.
 */
#include "sim/profiles/brisca.h"

#include <algorithm>

#include "sim/profiles.h"

namespace sim {

namespace {

constexpr std::size_t serviceLength = 128;

// The result has 128 bytes whatever the text's length: missing digits leave zeros, digits beyond
// that are ignored, and so is an odd last one. "0A1" gives 0A and then zeros. A pair such as "zz"
// makes std::stoi throw.
std::vector<std::uint8_t> FromHex(const std::string& text) {
    std::vector<std::uint8_t> bytes(serviceLength);
    for (std::size_t i = 0; i < bytes.size() && 2 * i + 1 < text.size(); ++i)
        bytes[i] = static_cast<std::uint8_t>(std::stoi(text.substr(2 * i, 2), nullptr, 16));
    return bytes;
}

// The high half of a byte comes first, as FromHex expects it: 3Fh becomes "3F".
std::string ToHex(std::span<const std::uint8_t> bytes) {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string text;
    for (const std::uint8_t byte : bytes) text += {digits[byte >> 4], digits[byte & 15]};
    return text;
}

}  // namespace

const BriscaScanner::Model BriscaScanner::models[] = {
    {"VM-46", 10866, 5575},
};

BriscaScanner::BriscaScanner(const std::string& name)
    : BriscaFamily(name),
      model_([&]() -> const Model& {
          // An unknown product name falls back to the first row, so the table must not be empty.
          const auto model = std::ranges::find(models, Setting("Product", "VM-46"), &Model::product);
          return model == std::end(models) ? models[0] : *model;
      }()),
      hasImprinter_(Setting("Imprinter", "1") != "0"),
      service_(FromHex(Setting("Service", ""))),
      panelCounter_(static_cast<std::uint32_t>(std::atoi(Setting("PanelCounter", "0").c_str()))) {
    // The lists have a byte for each byte of the command, six or ten, and must fit what the
    // handler reads: SetWindow takes its length from bytes 6 to 8, Position its action from the
    // low three bits of byte 1.
    constexpr std::uint8_t all = 0xFF;
    On(0x00, &BriscaScanner::TestUnitReady, {all, 0, 0, 0, 0, 0});
    On(0x12, &BriscaScanner::Inquiry, {all, 0x01, all, 0, all, 0});
    On(0x15, &BriscaScanner::ModeSelect, {all, 0x10, 0, 0, all, 0});
    On(0x16, &BriscaScanner::Reserve, {all, 0, 0, 0, 0, 0});
    On(0x17, &BriscaScanner::Release, {all, 0, 0, 0, 0, 0});
    On(0x1B, &BriscaScanner::Scan, {all, 0, 0, 0, all, 0});
    On(0x24, &BriscaScanner::SetWindow, {all, 0, 0, 0, 0, 0, all, all, all, 0});
    On(0x28, &BriscaScanner::Read, {all, 0, all, 0, all, all, all, all, all, 0});
    On(0x2A, &BriscaScanner::Send, {all, 0, all, 0, all, all, all, all, all, 0});
    On(0x31, &BriscaScanner::Position, {all, 0x07, 0, 0, 0, 0, 0, 0, 0, 0});
    On(0xD5, &BriscaScanner::GetScanMode, {all, 0x10, 0x3F, 0, all, 0});
    On(0xD6, &BriscaScanner::DefineScanMode, {all, 0x10, 0, 0, all, 0});
    On(0xD8, &BriscaScanner::StopBatch, {all, 0, 0, 0, 0, 0});
}

// The family's part clears the mode pages. left_ looks into stream_, so the two are emptied
// together. Service data, panel counter and the lists of printed lines and pockets are left alone.
void BriscaScanner::Start() {
    BriscaFamily::Start();
    isScanning_ = false;
    windows_ = {};
    tones_ = {};
    stream_.clear();
    left_ = {};
    chequeLine_.reset();
    imprint_.clear();
    panel_ = {};
}

void BriscaScanner::Inquiry(Command& command) {
    if (command.Byte(1) & 1) return GiveVendorPage(command);
    if (command.Byte(2) != 0) Refuse(sense::InvalidCommandField, "a page code without the EVPD bit");
    command.Give(Reply(36)
                     .Byte(0, 6)  // a scanner
                     .Byte(2, 2)
                     .Byte(3, 2)
                     .Byte(4, 31)
                     .Text(8, 8, "BRISCA")
                     .Text(16, 16, model_.product)
                     .Text(32, 4, "1.04"),
                 command.Byte(4));
}

void BriscaScanner::GiveVendorPage(Command& command) {
    constexpr int page = 0xF0, resolution = 600;
    if (command.Byte(2) != page) Refuse(sense::InvalidCommandField, "there is only the page F0");
    // Sizes are told in dots at 600 to the inch: 10866 units of 1/1200 inch are 5433 dots. Byte 4
    // counts the bytes behind itself, hence 40 - 5.
    command.Give(Reply(40)
                     .Byte(0, 6)
                     .Byte(1, page)
                     .Byte(2, 2)
                     .Byte(4, 40 - 5)
                     .Word(5, resolution)
                     .Word(7, resolution)
                     .Word(10, resolution)
                     .Word(12, resolution)
                     .Word(14, 100)
                     .Word(16, 100)
                     .Word(18, 200)
                     .Dword(20, model_.widest * resolution / unitsPerInch)
                     .Dword(24, model_.longest * resolution / unitsPerInch)
                     .Byte(29, hasImprinter_ ? 0x40 : 0),
                 command.Byte(4));
}

// There is one host only, so nobody else can have reserved it.
void BriscaScanner::Reserve(Command&) {}
void BriscaScanner::Release(Command&) {}

// --- Service data and panel ---

std::vector<std::uint8_t> BriscaScanner::ServiceData() const {
    const auto lock = Lock();
    return service_;
}

void BriscaScanner::KeepService() {
    Keep("Service", ToHex(service_));
}

// Send has asked for as many bytes as service_ has, so the copy fits. Bytes 0 to 3 keep their old
// value; the sheet counter in bytes 4 to 7 is overwritten, so a host can set it.
void BriscaScanner::TakeService(const Fields& data) {
    constexpr std::size_t offset = 4, reserved = 16, maker = 64;
    Require(data.Dword(0) == 0, "the offset of the back can't be set");
    const auto bytes = data.Bytes();
    Require(
        std::ranges::all_of(bytes.subspan(reserved, maker - reserved), [](int byte) { return byte == 0; }),
        "reserved service data is set");
    std::ranges::copy(bytes.subspan(offset), service_.begin() + offset);
    KeepService();
}

// The bit stays until GivePanel has told it, so two presses before that are told as one.
void BriscaScanner::PressStart() {
    const auto lock = Lock();
    panel_[0] |= 0x80;
}

void BriscaScanner::PressStop() {
    const auto lock = Lock();
    panel_[0] |= 0x40;
}

std::uint32_t BriscaScanner::PanelCounter() const {
    const auto lock = Lock();
    return panelCounter_;
}

// Keys are told once.
void BriscaScanner::GivePanel(Command& command) {
    command.Give(panel_, command.ThreeBytes(6));
    // Cleared after the reply was given, or the keys would be lost. What TakePanel put into bytes
    // 1 to 3 stays.
    panel_[0] = 0;
}

// Bytes 1 to 3 last until Start; the counter behind them is kept in the settings.
void BriscaScanner::TakePanel(const Fields& data) {
    Require(data.Byte(0) == 0, "keys are pressed by hand");
    std::copy_n(data.Bytes().begin() + 1, 3, panel_.begin() + 1);
    panelCounter_ = data.Dword(4);
    Keep("PanelCounter", std::to_string(panelCounter_));
}

static const Profile brisca("brisca", Profile::Make<BriscaScanner>);

}  // namespace sim
