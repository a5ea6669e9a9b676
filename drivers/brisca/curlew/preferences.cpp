// What is kept when a user saves his settings under a name.
#include <algorithm>

#include "drivers/brisca/curlew/settings.h"
#include "drivers/brisca/preferences.h"
#include "platform/system/errors.h"

using namespace brisca;
using namespace choice;

namespace {

// In this order, since some settings change others. Values have the type of their setting.
constexpr std::string_view kept[] = {
    "TwainScanMode",
    "ScanType",
    "ManualFeed",
    "ManualTimeout",
    "PageSize",
    "XResolution",
    "Units",
    "XPosition",
    "YPosition",
    "ImageWidth",
    "ImageLength",
    "SamplesPerPixel",
    "BitsPerSample",
    "Dither",
    "Gamma",
    "BrightnessAuto",
    "BrightnessManual",
    "ContrastAuto",
    "ContrastManual",
    "ModeEx",
    "TransparencyType",
    "BlankSkip",
    "BlankSkipSlice",
    "AutoNewFile",
    "AutoStartDelay",
    "ScanningSpeed",
    "Deskew",
    "Margin",
    "MarginLength",
    "DropOut",
    "EdgeEmphasisIntensity",
    "TwainScanModeEx",
    "DetectPageSizeEx",
    "PatchcodeEnable",
    "DetectJobSep",
    "PatchOrientation",
    "DetectPatchType",
    "CropDetect",
    "CropMethod",
    "ColorEmphasis",
    "ColorSmoothing",
};

bool IsToneTable(std::string_view setting) {
    return setting.starts_with("GammaTable");
}

// What is off keeps a value for later, too.
std::unique_ptr<UnrestrictedSettings> AlsoWhileOff(SDKTagBaseC& setting) {
    return setting.IsEnabled() ? nullptr : std::make_unique<UnrestrictedSettings>(setting.GetDriver());
}

void ReadValue(SDKTagBaseC& setting, const std::string& key) {
    const auto all = AlsoWhileOff(setting);
    const char* name = setting.GetName();
    if (setting.GetType() == TypeAscii) {
        if (const auto text = ReadRegistryText(HKEY_CURRENT_USER, key.c_str(), name)) setting.SetAscii(*text);
        return;
    }
    const auto number = ReadRegistryNumber(HKEY_CURRENT_USER, key.c_str(), name);
    if (!number) return;
    const auto value = static_cast<LONG>(*number);
    setting.GetType() == TypeRational ? setting.SetRat(0, value) : setting.SetLong(0, value);
}

// Who looks after the computer can keep its users from it: SaveUserPreference=0 in the driver's section of setscan.ini.
bool CanSavePreference(SDKTagBaseC&) {
    return ReadDriverSetting("SaveUserPreference", "1") != "0";
}

}  // namespace

std::span<const Setting> PreferenceSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "AddUserPreferenceEnabled", .choice = List({0, 1}), .enabled = CanSavePreference},
        {.name = "UserPreferenceEnabled", .choice = List({0, 1}), .enabled = HasPreference},
        {.name = "UserPreference", .type = TypeAscii, .choice = Preferences, .store = ApplyPreference},
    };
    // clang-format on
    return settings;
}

bool IsKeptInPreferences(std::string_view setting) {
    return std::ranges::find(kept, setting) != std::end(kept) || IsToneTable(setting);
}

brisca::PreferenceStore CurlewDriverC::PreferencesOfUser() {
    constexpr std::size_t most = 20, longestName = 32;
    return {"Software\\Brisca Electronics Inc.\\KT57\\Preference", most, longestName};
}

LONG CurlewDriverC::WritePreference(const std::string& key) {
    bool isWritten = true;
    for (const std::string_view name : kept) {
        SDKTagBaseC& setting = GetTagByName(name);
        const auto all = AlsoWhileOff(setting);
        const auto number = setting.GetType() == TypeRational ? setting.GetRat().Whole() : setting.GetLong();
        const std::string value(name);
        isWritten &=
            setting.GetType() == TypeAscii
                ? WriteRegistryText(HKEY_CURRENT_USER, key.c_str(), value.c_str(), setting.GetAscii())
                : WriteRegistryNumber(HKEY_CURRENT_USER, key.c_str(), value.c_str(),
                                      static_cast<DWORD>(number));
    }
    WriteTags([&](const std::string& name, const std::string& value) {
        if (IsToneTable(name))
            isWritten &= WriteRegistryText(HKEY_CURRENT_USER, key.c_str(), name.c_str(), value);
    });
    return isWritten ? 0 : ERROR_ACCESS_DENIED;
}

// What is missing there, or has another type, stays as it is. Sizes count with the margin, and tones can't be set beside a
// tone curve, so they come last.
void CurlewDriverC::ReadPreference(const std::string& key) {
    const auto comesLast = [](std::string_view name) {
        return name.ends_with("Position") || name.starts_with("Image") || name.ends_with("Manual");
    };
    for (const bool isLast : {false, true}) {
        for (const std::string_view name : kept)
            if (comesLast(name) == isLast) ReadValue(GetTagByName(name), key);
    }
    ReadTags([&](const std::string& name) {
        return IsToneTable(name) ? ReadRegistryText(HKEY_CURRENT_USER, key.c_str(), name.c_str())
                                 : std::nullopt;
    });
}
