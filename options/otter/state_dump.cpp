// How things stand, as an outline of lines for the host.
#include "options/otter/provider.h"
#include "options/shared/library_files.h"
#include "platform/system/files.h"
#include "platform/system/locale.h"
#include "platform/system/version.h"

namespace {

// As C programs tell the time of their build.
std::string BuildTime(const std::string& library) {
    // The time is that of the last change of the library's file, and the text is empty when the
    // file can't be found.
    WIN32_FIND_DATA found;
    const HANDLE search = FindFirstFile(library.c_str(), &found);
    if (search == INVALID_HANDLE_VALUE) return "";
    // `found` is already filled, so the search can end before it's used.
    FindClose(search);
    FILETIME local;
    SYSTEMTIME time;
    // File times are kept in UTC; without this step the hour would be off by the time zone.
    FileTimeToLocalFileTime(&found.ftLastWriteTime, &local);
    FileTimeToSystemTime(&local, &time);
    // Fixed, so that names of days and months don't change with the user's settings.
    constexpr LCID english = 0x409;
    // The day is padded with a blank, not a zero: the fourth of March 2024 at five past nine gives
    // "Mon Mar  4 09:05:00 2024".
    return FormatTime(english, "%a %b ", time) + FillIn("%2d", {time.wDay}) +
           FormatTime(english, " %H:%M:%S %Y", time);
}

// With the width of the longest in its part.
constexpr struct {
    // Padded to 29 letters in DiagStat, as long as SD_IGNORE_PAPERSTATUS_TIMEOUT. A longer name
    // wouldn't be cut but would push its value out of the column.
    const char* name;
    DeviceOption option;
    // Picks the option's entry in panelModes in place of its value. InputMode, DoubleFeed and
    // Thickness therefore have two lines each.
    bool isPanelMode = false;
} deviceLines[] = {{"SD_INPUTMODE (PanelMode)", InputMode, true},
                   {"SD_INPUTMODE (Value)", InputMode},
                   {"SD_ULTRASONIC (PanelMode)", DoubleFeed, true},
                   {"SD_ULTRASONIC (Value)", DoubleFeed},
                   {"SD_FEEDERADJUST (PanelMode)", Thickness, true},
                   {"SD_FEEDERADJUST (Value)", Thickness},
                   {"SD_LENGTHCONTROL", LengthControl},
                   {"SD_INTERLEAVED_SCAN_COMMANDS", InterleavedCommands},
                   {"SD_ERROR_HANDLING", ErrorHandling},
                   {"SD_IGNORE_PAPERSTATUS_TIMEOUT", PaperTimeout},
                   {"SD_IA_ON_OFF", ImageHeader},
                   {"SD_IA_RECALL_MODE", IndexMode},
                   {"SD_TESTMODE", TestMode}};

struct SideLine {
    // `able` labels the value from largest_, `current` the one from images_. Both lines read the
    // same member, so a row added here shows up in both parts of the report.
    const char *able, *current;
    LONG SideOptions::*value;
};
constexpr SideLine sideLines[] = {{"Max UseKFactor", "UseKFactor", &SideOptions::usesKFactors},
                                  {"Max UseGammaColor", "UseGammaColor", &SideOptions::usesColourGamma},
                                  {"Max UseFilterColor", "UseFilterColor", &SideOptions::usesColourFilter},
                                  {"Max UseGammaGray", "UseGammaGray", &SideOptions::usesGreyGamma},
                                  {"Max UseFilterGray", "UseFilterGray", &SideOptions::usesGreyFilter}};

}  // namespace

LONG ParvexProvider::DiagStat(const OptionReport& report) {
    // Checked first, because without the host's function there is nowhere to send a line.
    if (!report.line) return NoReport;
    if (!driver_) return NoDriver;
    // Depths count from the host's own level, so the outline fits under whatever it has already
    // written: at level 2, a depth of 3 becomes 5. The text is gone once the call returns, so the
    // host's function has to copy what it wants to keep.
    const auto tell = [&](LONG depth, std::string_view text, std::initializer_list<TextValue> values = {}) {
        report.line(report.context, report.level + depth, FillIn(text, values).c_str());
    };
    const auto address = [](const auto* place) { return reinterpret_cast<INT_PTR>(place); };
    // The format comes from the caller, as names are 21 wide among the capabilities and 29 among
    // the settings. The two numbers are front and back.
    const auto tellImages = [&](const char* format, const ImageOptions& images) {
        constexpr std::pair<const char*, ParvexImages> kinds[] = {{"Can Color Images", FrontColour},
                                                                  {"Can Gray Images", FrontGrey},
                                                                  {"Can B/W Images", FrontBlackAndWhite}};
        for (const auto& [name, kind] : kinds)
            tell(4, format, {name, images.Has(kind, 0), images.Has(kind, 1)});
    };

    tell(0, "%s %i", {LibraryName(), 0});
    tell(1, "Internal Data");
    tell(2, "Revision(Opt) %ld", {3});
    tell(2, "Revision(Spc) %ld", {optionsRevision});
    // Without a readable version the number comes from an empty FileVersion, and the report goes
    // on.
    tell(2, "Ressources    %ld", {FindProductVersion(LibraryPath()).value_or(FileVersion{})[3]});
    tell(2, "LanguageID    %d", {language_});
    tell(2, "Created       %s", {BuildTime(LibraryPath())});
    tell(2, "Location      %s", {LibraryPath()});

    // The host's addresses are printed but not followed. The values below come from the copies
    // made in Begin, so they can be told even if the host's records have gone.
    tell(1, "Driver Info 0x%p", {address(infoAddress_)});
    tell(2, "Capabilities");
    tell(3, "Name                  %s", {ScannerName()});
    tell(3, "DriverInfo (%p)", {address(info_.driver)});
    tell(4, "Revision              %d", {driverInfo_.revision});
    tell(3, "BoardInfo (%p)", {address(info_.board)});
    // Such a field may fill its array to the last letter, so it's made a string before it meets
    // %s.
    tell(4, "FirmwareVersion       %s", {ReadLetters(board_.firmware)});
    tell(4, "BootloaderVersion     %s", {ReadLetters(board_.bootloader)});
    tell(4, "BoardVersion          %ld", {board_.version});
    tell(4, "DilSwitch             0x%02X", {board_.switches});
    tell(4, "SerialNumber          0x%08X (%ld)", {board_.serialNumber, board_.serialNumber});
    tell(4, "InstalledACDPBoards   0x%02X", {board_.installedBoards});
    tell(4, "Level                 '%c'", {board_.level});
    tell(3, "Scanner Info (%p)", {address(info_.scanner)});
    tell(4, "FirmwareVersion       %s", {ReadLetters(scanner_.firmware)});
    tell(4, "FirmwareDate          %s", {ReadLetters(scanner_.firmwareDate)});
    tell(4, "Sides                 %d", {Sides()});
    tell(4, "DuplexAvailable       %d", {scanner_.hasBack});
    tell(4, "ColorAvailable        %d", {scanner_.hasColour});
    tell(4, "GrayAvailable         %d", {scanner_.hasGrey});
    tell(4, "BitonalAvailable      %d", {scanner_.hasBlackAndWhite});
    tell(4, "EndorserAvailable     %d", {scanner_.hasEndorser});
    tell(3, "Scanner Capabilities (found per Min/Max)");
    // ErrorHandling is left out here, but its value is told among the device settings further
    // down.
    for (const auto& [name, option] : abilityNames)
        if (option != ErrorHandling) tell(4, "%-21s %d", {name, abilities_.Has(option)});
    // The blanks are counted by hand to meet the column of %-21s, and in the later line of the
    // same name that of %-29s. A change of width has to be made in both places.
    tell(4, "ColorMode             0x%08X", {largest_.images});
    tellImages("%-21s %ld %ld", largest_);
    // The label for the current value goes unused here, as the one for the largest does in the
    // loop for the settings.
    for (const auto& [name, unused, value] : sideLines)
        tell(4, "%-21s %ld %ld", {name, largest_.sides[0].*value, largest_.sides[1].*value});

    // The settings are read from the scanner at this moment, which also renews the provider's own
    // copies. Open pages keep what they show, and the limits above are still those found by Begin.
    ReadDevice(driver_, abilities_, GET_VAL, device_);
    images_.Update(driver_, log_);
    tell(2, "Current Settings");
    tell(3, "Device Settings");
    // "SD_INPUTMODE (PanelMode)" thus tells panelModes[InputMode], and "SD_INPUTMODE (Value)" the
    // option itself.
    for (const auto& [name, option, isPanelMode] : deviceLines)
        tell(4, "%-29s %ld", {name, isPanelMode ? device_.panelModes[option] : device_[option]});
    tell(3, "Image Settings");
    tell(4, "ColorMode                     0x%08X", {images_.images});
    tellImages("%-29s %ld %ld", images_);
    for (const auto& [unused, name, value] : sideLines)
        tell(4, "%-29s %ld %ld", {name, images_.sides[0].*value, images_.sides[1].*value});

    tell(1, "Driver Params %p", {0});
    tell(2, "No direct access, new interface");
    // Printed only as an address: Begin has already handed the record's exchange function to
    // driver_, and calls go through that.
    tell(1, "Driver Functions 0x%p", {address(functionsAddress_)});
    tell(2, "Driver Functions");
    tell(3, "m_pFctGetSet     0x%p", {address(driver_.Address())});
    tell(2, "Direct Device Functions");
    tell(3, "none");
    return Done;
}
