// Who the scanner is, what belongs to it, and the program that it runs.
#include <numeric>

#include "engines/dormouse/dormouse.h"
#include "engines/dormouse/notes.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace {

constexpr int firmware = 0x90;

int ErrorOf(const SenseReport& report) {
    constexpr int medium = 3, hardware = 4, ownCode = 0x80, endOfPage = 183, other = 123, broken = 2008;
    if (report.key == hardware) return broken;
    if (report.key != medium) return 0;
    if (report.code != ownCode || report.qualifier < 1 || report.qualifier > 4) return other;
    return report.qualifier == 4 ? endOfPage : 102 + report.qualifier;
}

}  // namespace

Dormouse dormouse;

// The engine maker's number, and those of the four models.
Dormouse::Dormouse()
    : UsbEngine({.lock = "Quillon9744ME",
                 .patience = 6000,
                 .isBusy = 150,
                 .noMemory = 127,
                 .tell = notes::AddError},
                "Quillon9744ME scan",
                {{0xF000, 0x0655}, {0xF002, 0x0655}, {0xF002, 0x0656}, {0xF002, 0x0657}, {0xF002, 0x0658}},
                {.hasLongCommands = true, .hasStatusByte = true, .formatBytes = 32, .errorOf = ErrorOf}) {}

void Dormouse::InitializeScanner() {
    link.Find();
    plan_ = {};
    if (!LoadFirmware()) throw EngineError{calls.lastError};
}

// Most scanners have theirs. One without gets the file that bears its name, followed by the sum of all bytes.
bool Dormouse::LoadFirmware() {
    constexpr int isThere = 167, noFile = 166;
    constexpr std::size_t longest = 0x80000;
    const auto isWanted = [&] {
        const CommandLink::Brief brief;
        return link.Read(firmware, 8).front() != 0;
    };
    if (!isWanted()) {
        calls.lastError = isThere;
        return true;
    }
    Inquire();
    std::string product(scanner_.Product.Text());
    product.erase(product.find_last_not_of(std::string_view(" \0", 2)) + 1);
    if (product.find_first_of("\\/:") != std::string::npos) {  // it would lead elsewhere
        calls.lastError = noFile;
        return false;
    }
    const auto file = ReadWholeFile(SystemFolder() + "\\" + product + ".bin");
    std::vector<std::uint8_t> program;
    if (file) program.assign(file->begin(), file->end());
    if (program.size() > longest) {
        calls.lastError = noFile;
        return false;
    }
    if (file) {
        const std::uint32_t sum = std::accumulate(program.begin(), program.end(), 0u);
        for (int shift = 0; shift < 32; shift += 8)
            program.push_back(static_cast<std::uint8_t>(sum >> shift));
        link.Send(firmware, program);
    }
    link.Run(scsi::TestUnitReadyCDB());
    Sleep(3000);
    if (!file) calls.lastError = noFile;
    return true;
}

void Dormouse::Inquire() {
    constexpr int usualGlass = 2552;
    ::Inquire(link, scanner_);
    if (!scanner_.NewP) scanner_.FlatbedMaxWidth = usualGlass;
}

void Dormouse::ReadAbility(EngineAbility& ability) {
    constexpr int kind = 137, tooSmall = 154;
    Inquire();
    FillAbility(scanner_, ability);
    std::ranges::fill(ability.vendor, '\0');
    SetText(ability.vendor, scanner_.Vendor.Text(), sizeof(ability.vendor));
    ability.kind = kind;
    ability.modes = modesOverUsb;
    if (ability.glassWidth < 1901 || ability.glassLength < 2551) throw EngineError{tooSmall};
}

void Dormouse::ReadAbility(EngineAbilityEx& ability) {
    constexpr int tooSmall = 154;
    Inquire();
    FillAbilityEx(scanner_, "USB", ability);
    std::iota(ability.halftoneNumbers, ability.halftoneNumbers + 5, BYTE{1});
    ability.abilities[0] |= savesPower;
    ability.abilities[1] |= 0xFA716BFF;
    ability.modes = modesOverUsb;
    ability.reserved128[0] = static_cast<BYTE>(scanner_.ButtonNumbers);
    if (ability.glassWidth <= 1900 || ability.glassLength <= 2550) throw EngineError{tooSmall};
}

void Dormouse::SwitchLamp(int state) {
    link.Send(static_cast<int>(engine::Send::Lamp), {static_cast<std::uint8_t>(state)});
}
