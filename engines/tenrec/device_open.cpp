// Who the scanner is, and what belongs to it.
#include "engines/tenrec/tenrec.h"
#include "platform/system/ini.h"
#include "platform/system/numbers.h"

namespace {

// Sense key 3 becomes an error of this engine, the other keys give 0. With code 0x80, qualifiers 1
// to 3 become 103 to 105 (102 + 2 = 104); whatever else comes under key 3 is 123.
int ErrorOf(const SenseReport& report) {
    constexpr int medium = 3, ownCode = 0x80, other = 123;
    if (report.key != medium) return 0;
    const bool isKnown = report.code == ownCode && report.qualifier >= 1 && report.qualifier <= 3;
    return isKnown ? 102 + report.qualifier : other;
}

// A section that the file names for this product and its revision.
std::optional<std::array<int, 9>> ReadMatrix(const engine::InquiryData& scanner) {
    constexpr char file[] = "cm3.ini";
    std::string product(scanner.Product.Text());
    // The key in the file has no blanks at its end. If the name is all blanks, npos + 1 is 0 and
    // the whole text goes.
    product.erase(product.find_last_not_of(' ') + 1);
    constexpr double newer = 1.2;
    // Revision 1.15 still reads "1.00"; 1.20 and above read "1.20".
    const char* key = ReadNumber(std::string(scanner.Revision.Text())) >= newer ? "1.20" : "1.00";
    const std::string section = ReadIniText(product.c_str(), key, "", file);
    // Without a section name, or with a Flag that is 0 or missing, there is no matrix and pages go
    // without one.
    if (section.size() < 2 || !GetPrivateProfileInt(section.c_str(), "Flag", 0, file)) return {};
    std::array<int, 9> matrix{};
    for (int i = 0; i < 9; ++i) {
        // Row and column, both from 1: i = 5 gives m23.
        const std::string name = {'m', static_cast<char>('1' + i / 3), static_cast<char>('1' + i % 3)};
        matrix[i] = static_cast<int>(GetPrivateProfileInt(section.c_str(), name.c_str(), 0, file));
    }
    return matrix;
}

}  // namespace

Tenrec tenrec;

// The scanner maker's number, and the engine maker's for the same device.
Tenrec::Tenrec()
    : UsbEngine({.lock = "H843", .patience = 6000, .isBusy = 150, .noMemory = 127}, "H843 scan",
                {{0xF001, 0x0843}, {0xF000, 0x0843}},
                {.hasLongCommands = false, .hasStatusByte = false, .formatBytes = 22, .errorOf = ErrorOf}) {}

void Tenrec::InitializeScanner() {
    link.Find();
    // Makes the next page read the ability and the matrix again.
    isKnown_ = false;
    plan_ = {};
    const CommandLink::Brief brief;
    ExpectReady();
    GiveGainsBack();
}

void Tenrec::ReadAbility(EngineAbility& ability) {
    constexpr int kind = 0x89, tooSmall = 154;
    Inquire(link, scanner_);
    FillAbility(scanner_, ability);
    ability.kind = kind;
    ability.modes = modesOverUsb;
    ability.filmWidth = scanner_.TransparencyMaxWidth;
    ability.filmLength = scanner_.TransparancyMaxLength;
    // All three must be above their bounds: exactly 300 is refused. The caller's record is already
    // filled when this throws.
    if (ability.glassWidth <= 1900 || ability.glassLength <= 2550 || ability.opticalResolution <= 300)
        throw EngineError{tooSmall};
}

void Tenrec::ReadAbility(EngineAbilityEx& ability) {
    if (!isTesting) ExpectReady();
    Inquire(link, scanner_);
    FillAbilityEx(scanner_, "USB", ability);
    std::copy_n("NONE", 4, ability.target);
    ability.modes = modesOverUsb;
    matrix_ = ReadMatrix(scanner_);
    if (matrix_) ability.features |= 1;
    // Set last, so that a failure above leaves it false and the next page asks again.
    isKnown_ = true;
}

void Tenrec::SwitchLamp(bool on) {
    link.Send(static_cast<int>(engine::Send::Lamp), {static_cast<std::uint8_t>(on)});
}
