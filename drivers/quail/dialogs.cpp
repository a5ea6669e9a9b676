// The set-up dialog shows brightness and contrast in percent.
#include "kit/entry.h"

namespace {

constexpr struct {
    const char* percent;
    const char* level;
} tones[] = {{"UIBrightness", "Brightness"}, {"UIContrast", "ContrastManual"}};

TagLong ToPercent(TagLong level) {
    return level * 100 / 255;
}

}  // namespace

// Also what is switched off for now: the user may choose another kind of image.
static LRESULT SetupStart(SDKDriverBaseC* driver, LPARAM) {
    const UnrestrictedSettings all(*driver);
    for (const auto& [percent, level] : tones)
        driver->GetTagByName(percent).SetLong(0, ToPercent(driver->GetTagLong(level)));
    return 0;
}

// Levels between two percentages stay, unless the user has changed them, and so does what is switched off.
static LRESULT SetupExit(SDKDriverBaseC* driver, LPARAM) {
    for (const auto& [percent, level] : tones) {
        const TagLong chosen = driver->GetTagLong(percent);
        if (driver->GetTagByName(percent).IsEnabled() && chosen != ToPercent(driver->GetTagLong(level)))
            driver->GetTagByName(level).SetLong(0, chosen * 255 / 100 + 1);
    }
    return 0;
}

// In black and white the contrast is switched off and would keep its value.
static LRESULT SetToDefaults(SDKDriverBaseC* driver, LPARAM dialog) {
    driver->GetTagByName("UIMode").SetLong(0, 1);
    driver->GetTagByName("UIContrast").ResetAllCells();
    return SDKDefaultFunc(driver, dialog);
}

ExportTable ModuleExports() {
    return {
        KitExports(),
        {"SETDIALOG_start", SetupStart},
        {"SETDIALOG_exit", SetupExit},
        {"TarvoDefaultFunc", SetToDefaults},
    };
}
