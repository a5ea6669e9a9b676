// How a connection begins and ends. The source is open for one application, which enables it to scan, with the source's own
// window or without.
#include <algorithm>
#include <cstdio>
#include <cstring>

#include "platform/drawing/gdi.h"
#include "platform/system/files.h"
#include "platform/system/fill_in.h"
#include "platform/system/ini.h"
#include "platform/system/numbers.h"
#include "platform/system/paths.h"
#include "platform/system/time.h"
#include "platform/window/window.h"
#include "twain/vole/capability_rules.h"
#include "twain/vole/source.h"

namespace twain {

namespace {

// This section of the settings file holds the name of the application that has the file now, and
// flags that ask for something when the source is enabled.
constexpr char commonSection[] = "Corvane Scanner";

// ---- Opening

SYSTEMTIME Today() {
    SYSTEMTIME now;
    GetLocalTime(&now);
    return now;
}

// A new day has a new log.
void TurnLogOver() {
    // It runs before FindFiles, so it asks the registry for the folder: source.userFolder may
    // still be that of the last connection.
    const SYSTEMTIME now = Today();
    const std::string today =
        std::to_string(now.wMonth) + std::to_string(now.wDay) + std::to_string(now.wYear);
    if (ReadSetting("LOGTIME") == today) return;
    DeleteFile((ReadSetting("SAVEPATH") + "tamseltwn.txt").c_str());
    WriteSetting("LOGTIME", today);
}

// The source's own, unless it is there for all users.
std::string UsualUserFolder() {
    const bool isOwn = IsBelowRoot(LinuxPath(source.ownFolder));
    return isOwn ? source.ownFolder : WindowsFolder() + "\\twain_32\\ostrel\\";
}

// The source's own folder comes first, because UsualUserFolder derives the user's from it. A
// folder found that way is written back, so the next start reads it instead of working it out
// again.
void FindFiles() {
    source.ownFolder = ReadSetting("TWAINPATH");
    source.userFolder = ReadSetting("SAVEPATH");
    if (source.userFolder.empty()) {
        source.userFolder = UsualUserFolder();
        WriteSetting("SAVEPATH", source.userFolder);
    }
    // The function creates each folder up to the last backslash, so a path without one at its end
    // would lack its innermost folder.
    MakeSureDirectoryPathExists(source.userFolder.c_str());
    const struct {
        const char *setting, *traced;
        std::string file;
    } files[] = {
        {"DSLOC", "CurScan.DSIni", PrivateFile()},
        {"UILOC", "CurScan.UIIni", WindowFile()},
        {"CMATCHINI", "ColorMatch Ini", source.ownFolder + "cmatch.ini"},
        {"GUISETTING", "cvscan32.Ini", SettingsFile()},
        {"CURVEINI", "cvcurve.Ini", source.userFolder + "cvcurve.ini"},
    };
    const SYSTEMTIME now = Today();
    Trace(1, TraceAt::Between,
          FillIn("=================%s   %d/%d/%d   %d:%d:%d",
                 {source.identity.Version.Info, now.wMonth, now.wDay, now.wYear, now.wHour, now.wMinute,
                  now.wSecond}));
    // The paths go to the registry as well as to the log. CloseDS empties GUISETTING again, and
    // the next opening fills it in here.
    for (const auto& [setting, traced, file] : files) {
        WriteSetting(setting, file);
        Trace(1, TraceAt::Between, traced, file);
    }
}

// Nothing is bound and the state is still Loaded when this throws, so there is nothing to undo and
// the application may open the source again.
void ExpectPrivateFile() {
    const std::string file = PrivateFile();
    if (GetFileAttributes(file.c_str()) != INVALID_FILE_ATTRIBUTES) return;
    Warn("Can't not find the '" + file + "' file.", "Error");
    throw Refused{TWCC_FILENOTFOUND};
}

// The size comes from the array itself; longer text is cut to size - 1 letters and always ended.
// Passing it through "%s" keeps a percent sign in a name from being taken for a format.
template <std::size_t size>
void SetText(char (&field)[size], const std::string& text) {
    std::snprintf(field, size, "%s", text.c_str());
}

// The name settled here decides about the special cases for applications later, so this must come
// before anything that asks ApplicationName. Only the copies in `source` change, not what the
// application handed over.
void TakeIdentities(const TW_IDENTITY& application, const TW_IDENTITY& own) {
    source.application = application;
    source.identity = own;
    for (TW_IDENTITY* identity : {&source.application, &source.identity}) {  // texts end in any case
        for (char* text : {identity->Manufacturer, identity->ProductFamily, identity->ProductName})
            text[sizeof(TW_STR32) - 1] = '\0';
    }
    TW_IDENTITY& known = source.application;
    const std::string name = known.ProductName;
    // A product name that is empty or a single blank gives way to the family name. The
    // manufacturer is looked at last and overrules both.
    if (name.empty() || name == " ") SetText(known.ProductName, std::string(known.ProductFamily));
    if (std::string(known.Manufacturer).starts_with(reversedApplication))
        SetText(known.ProductName, reversedApplication);
}

// Who has ever used the source, with what is special about him.
void RegisterApplication(std::string name) {
    constexpr int most = 32766;
    const std::string file = ApplicationsFile();
    // An entry under LineArt means that all was written on an earlier occasion, as this section
    // comes after the mappings below.
    if (!ReadIniText("LineArt", name.c_str(), "", file.c_str()).empty()) return;
    // A line break within a name would split its entry in the file. Where char is signed, letters
    // above 127 are negative, and the first comparison keeps them as they are.
    std::ranges::replace_if(
        name, [](char letter) { return letter >= 0 && letter < ' '; }, ' ');
    // Numbers are the keys here and names the values. The search ends at the first free number, so
    // the numbers must follow each other without gaps: with 0 to 2 taken, a new name gets 3.
    int index = 0;
    for (; index < most; ++index) {
        const std::string known =
            ReadIniText("Index Mapping ApName", std::to_string(index).c_str(), "", file.c_str());
        if (known == name) return;  // some names can't be keys
        if (known.empty()) break;
    }
    // All numbers from 0 to 32765 are taken: the application is turned away before any module is
    // bound.
    if (index == most) {
        source.application.Id = 0;
        throw Refused{TWCC_CUSTOMBASE};
    }
    WritePrivateProfileString("Index Mapping ApName", std::to_string(index).c_str(), name.c_str(),
                              file.c_str());
    for (const char* section : {"ApName Mapping", "Alias Mapping"})
        WritePrivateProfileString(section, name.c_str(), name.c_str(), file.c_str());
    for (const char* section : {"LineArt", "Gray"})
        WritePrivateProfileString(section, name.c_str(), "0", file.c_str());
}

// The scanner remembers its number, the day on which it was made and the one on which it was used first. Some engines hand
// its numbers over as they are, with the high byte first: the month in which it was made tells.
void ReadMemory() {
    constexpr std::size_t madeAt = 28, dateAt = 34, numberAt = 46, longestNumber = 24;
    BYTE memory[128] = {};
    source.serialNumber.clear();
    // An engine without this export answers 1, not 0. Then the buffer is still all zeros, and the
    // serial number comes out empty.
    if (!CallModule("ReadNVMData", static_cast<void*>(memory))) return;
    const auto isBlank = [&](std::size_t at) { return memory[numberAt + at] == 0xFF; };
    // Only if these four bytes are all 0xFF does the number count as missing. Otherwise it ends at
    // the first zero byte or after 24 bytes, whichever comes first.
    if (!(isBlank(0) && isBlank(1) && isBlank(3) && isBlank(4))) {
        const char* const number = reinterpret_cast<const char*>(memory + numberAt);
        source.serialNumber.assign(number, strnlen(number, longestNumber));
    }
    // A month fits into one byte, so the other one is zero and shows the order. Bytes 00 05 mean
    // that the high byte comes first, and low becomes 1; with 05 00 it stays 0.
    const std::size_t low = memory[madeAt] == 0 && memory[madeAt + 1] != 0 ? 1 : 0, high = 1 - low;
    const int month = memory[dateAt + low] | memory[dateAt + high] << 8;
    // A valid month says that the first use is on record already, so the memory is written only as
    // long as that date is missing.
    if (month >= 1 && month <= 12) return;
    const SYSTEMTIME now = Today();
    std::size_t at = dateAt;
    // Month, day and year go to offsets 34, 36 and 38 in the order of bytes found above: with the
    // high byte first, 2024 becomes 07 E8. The serial number at 46 stays untouched.
    for (const WORD number : {now.wMonth, now.wDay, now.wYear}) {
        memory[at + low] = static_cast<BYTE>(number);
        memory[at + high] = static_cast<BYTE>(number >> 8);
        at += sizeof(number);
    }
    CallModule("WriteNVMData", static_cast<void*>(memory));
}

// Modules that don't tell how wide the steps of lines are count on it that their models are known.
void KnowSteps(EngineAbilityEx& ability) {
    constexpr struct {
        const char* model;
        BYTE lineArt, grey, colour, halftone;
    } models[] = {{"KF1795", 32, 4, 4, 32}, {"KFK8", 32, 4, 4, 32}, {"KF375M", 32, 4, 4, 32},
                  {"KF315M", 32, 4, 4, 32}, {"RQ600C", 8, 2, 4, 8}, {"7555", 8, 2, 4, 8},
                  {"", 8, 2, 2, 8}};
    constexpr double firstWithSmallSteps = 1.02;  // revision of the 7555: older ones are like the KF1795
    // A single byte other than zero shows that the module has filled in something itself, and then
    // its answer stands.
    if (std::ranges::any_of(ability.reserved76, [](BYTE byte) { return byte != 0; })) return;
    const std::string name = ability.product;
    // The empty model in the last row fits each name, so the search always finds a row; that row
    // must stay last. The KF1795 must stay first, because `models` alone stands for its row below.
    const auto* model =
        std::ranges::find_if(models, [&](const auto& row) { return name.starts_with(row.model); });
    if (name.starts_with("7555") && ReadNumber(ability.revision) <= firstWithSmallSteps) model = models;
    ability.lineArtStep = model->lineArt;
    ability.greyStep = model->grey;
    ability.colourStep = model->colour;
    ability.halftoneStep = model->halftone;
}

// The application may try again once the scanner is there.
[[noreturn]] void GiveUp(int error) {
    // OpenDS sets the state to Open only at its end, so it is still Loaded here and a new attempt
    // is accepted. The -2 stays in PaperCom's file until EnableDS writes 0 there.
    const TW_UINT16 code = ReportError(error);
    if (ApplicationName() == "PaperCom")
        WritePrivateProfileString("Twain", "Error Code", "-2", "cvintray.ini");
    ReleaseModules();
    source.application.Id = 0;
    throw Refused{code};
}

// The order matters: files before names, names before the settings are claimed, modules before the
// scanner is asked, and its abilities before settings are fitted to them. Whatever throws on the
// way leaves the state at Loaded.
TW_UINT16 OpenDS(const TW_IDENTITY& application, const TW_IDENTITY& own) {
    if (source.state != State::Loaded) {
        ReportError(TWCC_SEQERROR);
        throw Refused{TWCC_SEQERROR};
    }
    TurnLogOver();
    FindFiles();
    ExpectPrivateFile();
    TakeIdentities(application, own);
    source.settings = {};
    source.choices.clear();
    source.hasOwnTones = false;
    RegisterApplication(ApplicationName());
    // A null value deletes the key from the file.
    if (ApplicationName().starts_with("MDCTwainScan"))
        WritePrivateProfileString("1", "Image Type", nullptr, SettingsFile().c_str());
    ClaimSettings();
    WritePrivateProfileString("1", "Invert Image", nullptr, SettingsFile().c_str());  // is said each time
    if (!BindModules()) GiveUp(ModulesMissing);
    // These exports answer 0 when they fail. One that is missing counts as 1 and so passes, unlike
    // those in transfers.cpp that are compared with Done.
    if (!CallModule("TestScanner", source.parent, &source.settings)) GiveUp(ScannerMissing);
    ReadMemory();
    if (!CallModule("GetScannerAbilityEx", &source.ability)) GiveUp(ScannerMissing);
    KnowSteps(source.ability);
    LoadSettings();
    source.state = State::Open;
    return TWRC_SUCCESS;
}

// ---- Enabling

int FromSettingsFile(const char* key) {
    return static_cast<int>(GetPrivateProfileInt(commonSection, key, 0, SettingsFile().c_str()));
}

// With the source's own window a scanner that doesn't answer is no reason to stop. Without it,
// enabling is refused only if another program has the scanner.
void PrepareScanner() {
    const bool isThere = CallModule("TestScanner", source.parent, &source.settings);  // it may have been away
    if (!isThere && !source.showsWindow && IsScannerTaken()) throw Refused{ReportError(EngineFault)};
    if (FromSettingsFile("DoCalibration")) {
        // CallModule makes the function's type out of these arguments, so BYTE must be written
        // out: a plain 0 would call the export as if it took an int.
        CallModule("DoCalibration", BYTE{0}, BYTE{1}, BYTE{8});
        // The wish is taken back once it's carried out, or each enabling would calibrate again.
        WritePrivateProfileString(commonSection, "DoCalibration", "0", SettingsFile().c_str());
    }
    if (GetPrivateProfileInt("DS", "LAMPON", 0, PrivateFile().c_str())) CallModule("TrunOn");
    CallModule("OpenCMatch", source.parent, static_cast<void*>(&source.settings));
}

void ShowWindowOfSource() {
    constexpr int fewColours = 8;  // bits
    const HDC screen = GetDC(source.parent);
    const int bits = GetDeviceCaps(screen, BITSPIXEL);
    ReleaseDC(source.parent, screen);
    // 8 bits are 256 colours and still bring the warning, 16 don't. It is only a warning: the
    // window opens all the same.
    if (bits <= fewColours)
        Warn(SourceText("SYSTEMCOLOR", "Please change your monitor display is more than 256 color."),
             SourceText("IDS_WARING", "Warning"));
    // The application's window is locked only after this one is there. Were it the other way
    // round, a failure would leave the user with no window that answers.
    if (!OpenSettingsWindow(0)) throw Refused{TWCC_NODS};
    if (source.parent) EnableWindow(source.parent, FALSE);
    source.state = State::Enabled;
}

// Users may like it that paper is taken from where it is.
void GoWherePaperIs() {
    // This concerns only scanners that have a glass and report this bit, and never film, which the
    // feeder can't take. The feeder is asked even if AUTOSWITCH is off, so a fault shows before
    // the source counts as enabled.
    constexpr int feederBesideGlass = 0x20;
    const int now = source.settings.source;
    if (!HasGlass(source.ability) || !(source.ability.paths & feederBesideGlass) || now == Film ||
        now == Negative)
        return;
    BYTE hasPaper = 0;
    if (!CallModule("GetADFStatus", &hasPaper)) throw Refused{ReportError(EngineFault)};
    if (FromSettingsFile("AUTOSWITCH")) ChooseFeeder(double(hasPaper != 0));
}

// With a window the state stops at Enabled, and scanning begins when NotifyXferReady is called
// later. Without one this calls it itself, which takes the state on to Ready. WordScan never gets
// the window, even if it asks for it.
TW_UINT16 EnableDS(const TW_USERINTERFACE& userInterface) {
    if (source.state != State::Open) {
        ReportError(TWCC_SEQERROR);
        throw Refused{TWCC_SEQERROR};
    }
    if (!SpoolIsIdle()) throw Refused{ReportError(Printing)};
    source.parent = userInterface.hParent;
    source.hasOwnTones = false;
    source.showsWindow = userInterface.ShowUI && ApplicationName() != "WordScan";
    if (ApplicationName() == "PaperCom")
        WritePrivateProfileString("Twain", "Error Code", "0", "cvintray.ini");
    PrepareScanner();
    if (source.showsWindow) {
        ShowWindowOfSource();
    } else {
        if (source.ability.product == std::string("Test Sample")) throw Refused{ReportError(EngineFault)};
        GoWherePaperIs();
        // NotifyXferReady does nothing in any state but Enabled, so this has to come first.
        source.state = State::Enabled;
        NotifyXferReady();
        source.condition = TWCC_SUCCESS;
    }
    return TWRC_SUCCESS;
}

// Only settings are made here: the scanner isn't tested, no page is announced, and the
// application's window isn't locked. Mode 1 tells the window module so.
TW_UINT16 EnableUIOnly(const TW_USERINTERFACE& userInterface) {
    ExpectState({State::Open});
    source.parent = userInterface.hParent;
    source.showsWindow = userInterface.ShowUI;
    CallModule("OpenCMatch", source.parent, static_cast<void*>(&source.settings));
    if (source.showsWindow && !OpenSettingsWindow(1)) throw Refused{TWCC_NODS};
    source.state = State::Enabled;
    return TWRC_SUCCESS;
}

TW_UINT16 DisableDS() {
    ExpectState({State::Enabled, State::Ready, State::Delivered});
    // For this one the list is shorter: in Ready or Delivered it gets TWCC_SEQERROR.
    if (ApplicationName() == "TWAIN DS Test System") ExpectState({State::Enabled});
    LeaveSheet();
    // The application's window is released before the other one goes. Windows can't activate a
    // locked window and would bring another program to the front.
    if (source.showsWindow && source.parent) EnableWindow(source.parent, TRUE);
    CloseSettingsWindow();
    source.state = State::Open;
    return TWRC_SUCCESS;
}

// An application may close without disabling first, so all that DisableDS does is done here, too.
// After DisableDS source.window is 0, and the parent is left alone.
TW_UINT16 CloseDS() {
    ExpectState({State::Open, State::Enabled, State::Ready, State::Delivered});
    LeaveSheet();
    if (source.showsWindow && source.window && source.parent) EnableWindow(source.parent, TRUE);
    CloseSettingsWindow();
    source.application.Id = 0;
    WriteSetting("GUISETTING", "");
    source.state = State::Loaded;
    source.choices.clear();
    // LeaveSheet above still calls the modules, so they go last.
    ReleaseModules();
    return TWRC_SUCCESS;
}

// Without a name the settings would be everybody's.
std::string NameInSettings() {
    const std::string name = ApplicationName();
    return name.empty() ? "?" : name;
}

}  // namespace

void LoadSettings() {
    ScanSettings& settings = source.settings;
    source.ownBrightness = {};           // the user may have chosen another one
    // The settings are emptied before they are read, so this one has to be carried across.
    const int planar = settings.planar;  // that's for the application
    settings = {};
    settings.planar = planar;
    SetText(settings.model, source.ability.product);
    // The file must hold this application's choices before it is read; until now it may hold those
    // of another one.
    ClaimSettings();
    ReadSettings(SettingsFile(), settings);
    FitToScanner(settings, source.ability);
    constexpr DWORD inOnePass = 0x20;
    settings.onePass = (source.ability.modes & inOnePass) != 0;
    BuildCapabilities();
    // The capability has its value only after BuildCapabilities, so this can't move up.
    settings.indicator = WholeOf(CAP_INDICATORS);
}

// Claiming comes first here, too: otherwise the choices of another application would be
// overwritten before they are laid aside.
bool KeepSettings() {
    ClaimSettings();
    return SaveSettings(SettingsFile(), source.settings);
}

// If the file names "A" and "B" comes, the hidden settings are changed over from A to B, and then
// B is entered. A file that names nobody is just taken, and one that has the right name isn't
// written at all.
void ClaimSettings() {
    const std::string file = SettingsFile(), now = NameInSettings();
    const std::string before = ReadIniText(commonSection, "Application", "", file.c_str());
    if (before == now) return;
    if (!before.empty()) ChangeHiddenSettings(file, before, now);
    KeepForApplication();
}

void KeepForApplication() {
    WriteIniValues(commonSection, {{"Application", NameInSettings()}}, SettingsFile().c_str());
}

TW_UINT16 IdentityMsg(TW_IDENTITY* origin, TW_UINT16 message, TW_IDENTITY& identity) {
    switch (message) {
        case MSG_GET: identity = source.identity; return TWRC_SUCCESS;
        case MSG_OPENDS:
            // Only opening needs to know who asks; the other messages work without an origin.
            if (!origin) throw Refused{TWCC_BADVALUE};
            return OpenDS(*origin, identity);
        case MSG_CLOSEDS: return CloseDS();
        default: throw Refused{TWCC_BADPROTOCOL};
    }
}

TW_UINT16 UserInterfaceMsg(TW_UINT16 message, const TW_USERINTERFACE& userInterface) {
    switch (message) {
        case MSG_ENABLEDS: return EnableDS(userInterface);
        case MSG_ENABLEDSUIONLY: return EnableUIOnly(userInterface);
        case MSG_DISABLEDS: return DisableDS();
        default: throw Refused{TWCC_BADPROTOCOL};
    }
}

}  // namespace twain
