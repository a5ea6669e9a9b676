#include "drivers/brisca/curlew/hosts.h"

#include <algorithm>
#include <array>
#include <initializer_list>

#include "drivers/brisca/trace.h"
#include "kit/module/module.h"
#include "platform/system/fill_in.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/version.h"

namespace {

constexpr int twainHost = 16;  // has its habits only where it speaks TWAIN

enum class DataSource { None, Old, New };  // New: from version 4 on

// Who has the habit unless the user says otherwise.
constexpr struct {
    const char* key;
    bool HostHabits::*habit;
    DataSource least = DataSource::None;  // None: not by this
    std::array<int, 3> hosts{};
    bool isEverybodys = false;
} habits[] = {
    {"TrickBitsPerSample", &HostHabits::asksDepthsAhead, DataSource::Old},
    {"TrickDither", &HostHabits::hasTwoHalftones, DataSource::Old},
    {"TrickBrightness", &HostHabits::hasNoAutomaticBrightness},
    {"TrickScanAheadPages", &HostHabits::countsNoPagesAhead, DataSource::None, {14}},
    {"GetImageSize", &HostHabits::seesWholePage, DataSource::Old},
    {"SetImageSize", &HostHabits::setsSizeWithoutMargin},
    {"SetImageSizePlusMargin", &HostHabits::setsSizeWithinMargin, DataSource::Old, {14}},
    {"GetXYPosition", &HostHabits::seesPositionWithoutMargin, DataSource::None, {twainHost}},
    {"SetDetectPageTag", &HostHabits::findsSizeAsChosen},
    {"ScanTypeAutoIsScanPage", &HostHabits::getsBlankSides, DataSource::None, {1, 3, 4}},
    {"BlankSkipInPageLoaded", &HostHabits::asksForPages, DataSource::None, {}, true},
    {"UseNoPageTimer", &HostHabits::asksAgainAtOnce, DataSource::New},
    {"CatchBatchStartError", &HostHabits::hearsErrorsLate, DataSource::None, {twainHost}},
    {"ScanTypeDisabledInBlankSkip", &HostHabits::keepsSides, DataSource::New},
    {"SetScanTypeEnabled", &HostHabits::changesSidesInScan, DataSource::New},
    {"TwainScanModeDisabled", &HostHabits::hasNoSinglePages, DataSource::None, {twainHost}},
    {"LargeImageSizeEnabled", &HostHabits::setsLargerSizes},
    {"IgnoreMargin", &HostHabits::hasNoMargin},
    {"DeskewNoMargin", &HostHabits::scansPageAlone},
    {"ExtendedDialogDisabled", &HostHabits::hasNoDialog},
    {"ScanAheadDisabled", &HostHabits::scansNothingAhead},
    {"ScanAheadOffAfterScanning", &HostHabits::scansAheadOnce, DataSource::New},
    {"ReleaseUnitDisabled", &HostHabits::keepsScanner},
    {"SkipScanBatchFunc", &HostHabits::scansNothing},
};

constexpr char hostsSection[] = "curlew-Hosts";

DataSource FindDataSource() {
    char name[MAX_PATH] = "";
    GetPrivateProfileString(hostsSection, "DataSource", "", name, sizeof(name), settingsFile);
    const HMODULE module = *name ? GetModuleHandle(name) : 0;
    if (!module) return DataSource::None;
    const std::string version = FindVersionText(ModulePath(module), "ProductVersion");
    if (version.empty()) return DataSource::None;
    return version.front() > '3' ? DataSource::New : DataSource::Old;
}

}  // namespace

HostHabits FindHostHabits(const std::string& program, bool speaksTwain) {
    const std::string name = FileNameOf(program), section = "curlew-" + name;
    const auto host = static_cast<int>(GetPrivateProfileInt(hostsSection, name.c_str(), 0, settingsFile));
    const DataSource source = FindDataSource();
    brisca::Log(FillIn("GetOwnerApplicationIndex(\"%s\") = %d", {program, host}));
    HostHabits found{.speaksTwain = speaksTwain};
    for (const auto& [key, habit, least, hosts, isEverybodys] : habits) {
        const bool isUsual =
            isEverybodys || (least != DataSource::None && source >= least) ||
            (host && std::ranges::find(hosts, host) != hosts.end() && (host != twainHost || speaksTwain));
        found.*habit |= GetPrivateProfileInt(section.c_str(), key, isUsual, settingsFile) != 0;
    }
    return found;
}
