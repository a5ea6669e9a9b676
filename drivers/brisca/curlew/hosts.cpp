/*
 * Finds out which habits the application has, so that the driver can suit its answers to it. The
 * settings file gives the program a number and may name a TWAIN data source, whose version is
 * looked up if it is loaded. FindHostHabits goes through the table with both, works out for each
 * row whether the habit is usual, and lets the program's own section of the settings file overrule
 * that. The result depends on speaksTwain and on the modules loaded at that moment, so a later
 * call can find other habits.
 */
#include "drivers/brisca/curlew/hosts.h"

#include <algorithm>
#include <array>
#include <initializer_list>

#include "drivers/brisca/trace.h"
#include "kit/module/module.h"
#include "platform/system/errors.h"
#include "platform/system/fill_in.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/version.h"

namespace {

// In the table this number counts only together with speaksTwain; other numbers count either way.
constexpr int twainHost = 16;  // has its habits only where it speaks TWAIN

// The order matters, as versions are compared with >=: what is usual from Old on is usual for New,
// too.
enum class DataSource { None, Old, New };  // New: from version 4 on
using enum DataSource;

// Who has the habit unless the user says otherwise. Keys without one asked older drivers for another way to the same pages;
// the log names them, too.
constexpr struct {
    const char* key;
    const char* inLog;
    // Null where the key is still read and logged but changes nothing in the driver.
    bool HostHabits::*habit;
    DataSource least = None;  // None: not by this
    // Unused places are 0, which is also the number of an unknown program.
    std::array<int, 3> hosts{};
    // Usual whatever the program and data source are; a 0 in the program's section still turns it
    // off.
    bool isEverybodys = false;
} habits[] = {
    // clang-format off
    {"TrickBitsPerSample", "m_bTrickBitsPerSample", &HostHabits::asksDepthsAhead, Old},
    {"UseNoPageTimer", "m_bUseNoPageTime", &HostHabits::asksAgainAtOnce, New},
    {"TrickResolution", "m_bTrickResolution", nullptr, None, {13, 14}},
    {"TrickDither", "m_bTrickDither", &HostHabits::hasTwoHalftones, Old},
    {"TrickScanAheadPages", "m_bTrickScanAheadPages", &HostHabits::countsNoPagesAhead, None, {14}},
    {"GetImageSize", "m_bTrickGetImageSize", &HostHabits::seesWholePage, Old},
    {"GetXYPosition", "m_bTrickGetXYPosition", &HostHabits::seesPositionWithoutMargin, None, {twainHost}},
    {"SetImageSize", "m_bTrickSetImageSize", &HostHabits::setsSizeWithoutMargin},
    {"SetImageSizePlusMargin", "m_bTrickSetImageSizePlusMargin", &HostHabits::setsSizeWithinMargin, Old, {14}},
    {"ScanTypeAutoIsScanPage", "m_bTrickScanTypeAutoIsScanPage", &HostHabits::getsBlankSides, None, {1, 3, 4}},
    {"DeskewNoMargin", "m_bTrickDeskewNoMargin", &HostHabits::scansPageAlone},
    {"SkipScanBatchFunc", "m_bSkipScanBatchFunc", &HostHabits::scansNothing},
    {"ScanAheadOffAfterScanning", "m_bScanAheadOffAfterScanning", &HostHabits::scansAheadOnce, New},
    {"BatchStartIsPageLoaded", "m_bTrickBatchStartIsPageLoaded", nullptr, Old},
    {"SetScanTypeEnabled", "m_bSetScanTypeEnabled", &HostHabits::changesSidesInScan, New},
    {"OldDetectPageSize", "m_bUseOldDetectPageSize", nullptr},
    {"BlankSkipInPageLoaded", "m_bBlankSkipInPageLoaded", &HostHabits::asksForPages, None, {}, true},
    {"TrickBrightness", "m_bTrickBrightness", &HostHabits::hasNoAutomaticBrightness},
    {"ExtendedDialogDisabled", "m_bExtendedDialogDisabled", &HostHabits::hasNoDialog},
    {"ScanAheadDisabled", "m_bScanAheadDisabled", &HostHabits::scansNothingAhead},
    {"TwainScanModeDisabled", "m_bTwainScanModeDisabled", &HostHabits::hasNoSinglePages, None, {twainHost}},
    {"LargeImageSizeEnabled", "m_bLargeImageSizeEnabled", &HostHabits::setsLargerSizes},
    {"ReleaseUnitDisabled", "m_bReleaseUnitDisabled", &HostHabits::keepsScanner},
    {"CatchBatchStartError", "m_CatchBatchStartError", &HostHabits::hearsErrorsLate, None, {twainHost}},
    {"ScanTypeDisabledInBlankSkip", "m_bScanTypeDisabledInBlankSkip", &HostHabits::keepsSides, New},
    {"BlankSkipDontSetScan", "m_bBlankSkipDontSetScan", nullptr, New},
    {"SetDetectPageTag", "m_bSetDetectPageTag", &HostHabits::findsSizeAsChosen},
    {"RestoreImageSize", "m_bRestoreImageSize", nullptr, Old},
    {"IgnoreScanAhead", "m_bIgnoreScanAheadWhetherBlankSkip", nullptr, None, {14}},
    {"IgnoreMargin", "m_bTrickIgnoreMargin", &HostHabits::hasNoMargin},
    // clang-format on
};

// Holds the name of the data source under "DataSource", and a number under the file name of each
// program that is known.
constexpr char hostsSection[] = "curlew-Hosts";

std::string LogVersion(const std::string& file, const std::string& kind) {
    const std::string version = FindVersionText(file, kind);
    if (version.empty())
        brisca::Log("%s = unknown, Error %d", {kind, GetLastError()});
    else
        brisca::Log("%s = \"%s\"", {kind, version});
    // Empty if there is none, by which callers choose another way.
    return version;
}

DataSource FindDataSource() {
    char name[MAX_PATH] = "";
    GetPrivateProfileString(hostsSection, "DataSource", "", name, sizeof(name), settingsFile);
    // GetModuleHandle finds only what is already loaded in this process and loads nothing. An
    // empty name isn't passed on, and counts as no data source.
    const HMODULE module = *name ? GetModuleHandle(name) : 0;
    if (!module) return None;
    const std::string version = LogVersion(ModulePath(module), "ProductVersion");
    // A module that doesn't tell its version counts as none, so no habit comes from it.
    if (version.empty()) return None;
    // Compares the first character: "3.2" gives Old, "4.1" gives New.
    return version.front() > '3' ? New : Old;
}

}  // namespace

HostHabits FindHostHabits(const std::string& program, bool speaksTwain) {
    // Only the file name counts, not the folder: for a program scan.exe the section is
    // "curlew-scan.exe".
    const std::string name = FileNameOf(program), section = "curlew-" + name;
    // 0 if the program isn't listed.
    const auto host = static_cast<int>(GetPrivateProfileInt(hostsSection, name.c_str(), 0, settingsFile));
    const DataSource source = FindDataSource();
    brisca::Log("GetOwnerApplicationIndex(\"%s\") = %d", {program, host});
    // Called for its line in the log; the version of the file stands in where the product has
    // none. Neither changes the habits.
    if (brisca::IsLogging() && LogVersion(program, "ProductVersion").empty())
        LogVersion(program, "FileVersion");
    HostHabits found{.speaksTwain = speaksTwain};
    for (const auto& [key, inLog, habit, least, hosts, isEverybodys] : habits) {
        // Any of three reasons is enough. None has to be ruled out first, as every source is >=
        // None. So has host 0, which would otherwise match the unused places in "hosts". Host 3
        // has "ScanTypeAutoIsScanPage" by its number; host 16 has "GetXYPosition" only where it
        // speaks TWAIN.
        const bool isUsual =
            isEverybodys || (least != None && source >= least) ||
            (host && std::ranges::find(hosts, host) != hosts.end() && (host != twainHost || speaksTwain));
        // What is usual is only the default for a missing key, so the user can overrule it both
        // ways: 0 takes a habit away, another number gives it.
        const bool isOn = GetPrivateProfileInt(section.c_str(), key, isUsual, settingsFile) != 0;
        if (isOn) brisca::Log("%s = true", {inLog});
        // Rows without a habit end with the log.
        if (habit) found.*habit |= isOn;
    }
    return found;
}
