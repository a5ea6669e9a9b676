// The dialog of what is seldom changed, and those behind its buttons.
#include "drivers/wendrel/osprey/dialogs.h"

namespace {

// One step in a sequence, not an entry in a map: the same setting may occur several times in a
// table, and its last value is the one that remains.
struct Value {
    const char* setting;
    TagLong value;
};

// What one depends on comes before it, and goes back behind it.
constexpr Value ofEachPicture[] = {
    {"ImgEmphasis", 2},
    {"MCDCheckBox", 0},
    {"LightSource", 0},
    {"WhiteLevel", 0},
    {"ReverseImage", 0},
    {"AutomaticSeparation", 0},
    {"NoiseReduction", 4},
    {"NoiseKind", 1},
    {"NoiseReduction", 0},
    {"AnyFilterEnabled", 0},
    {"ColorMatching", 0},
    {"Hue", 128},
    {"Gamma", 0},
    {"WhichThreshold", 0},
    {"AutomaticThreshold", 1},
    {"WhichThreshold", 1},
    {"DynamicThreshold", 3},
};
// Crop2 shows the pattern: it goes to 1 so that CropOption and DetectionLevel can be written, and
// then back to 0. DetectDoubleFeed, RemoveBlankPage and ManualFeed enclose their dependants
// likewise, so these lines can't be sorted or merged.
constexpr Value ofTheScan[] = {
    {"SmoothBackground", 0},
    {"RemoveShadow", 0},
    {"FitToPage", 0},
    {"Crop2", 1},
    {"CropOption", 0},
    {"DetectionLevel", 0},
    {"Crop2", 0},
    {"JpegTransfer", 1},
    {"BorderRemoval", 0},
    {"Deskew2", 0},
    {"MirrorImage", 0},
    {"LengthControl", 0},
    {"LongPaper", 0},
    {"DetectPageSize", 0},
    {"DetectDoubleFeed", 1},
    {"Sensitivity", 1},
    {"DoubleFeedAction", 0},
    {"DetectDoubleFeed", 0},
    {"RemoveBlankPage", 1},
    {"RemoveBlankPageRatioHScroll", 20},
    {"ShowResult", 1},
    {"RemoveBlankPage", 0},
    {"SkewStop", 0},
    {"ManualFeed", 2},
    {"ManualTimeoutMax", 0},
    {"ManualTimeout", 30},
    {"ManualFeed", 0},
    {"JpegQuality", 75},
    {"SkipControlSheet", 0},
    {"DetectControlSheetCheckbox", 0},
    {"FeedingSpeed", 1},
    {"GammaDownloadedM", 0},
    {"GammaDownloadedR", 0},
    {"GammaDownloadedG", 0},
    {"GammaDownloadedB", 0},
    {"MoireRemoval", 0},
    {"Margin", 0},
    {"DetectJobSep", 0},
};

void SetAll(SDKDriverBaseC* driver, std::span<const Value> values) {
    // Written strictly in the order of the table, each value into the setting's first cell.
    for (const auto& [setting, value] : values) driver->GetTagByName(setting).SetLong(0, value);
}

}  // namespace

static LRESULT AdvancedStart(SDKDriverBaseC* driver, LPARAM) {
    // The side must be saved before the next line sets it to 1. Both ways out of the dialog bring
    // it back through AdvancedCancel.
    Osprey(driver).outerSide = driver->GetTagLong("MySide2");
    driver->GetTagByName("MySide2").SetLong(0, 1);
    driver->UpdateControls(true);
    return 0;
}

static LRESULT AdvancedCancel(SDKDriverBaseC* driver, LPARAM) {
    driver->GetTagByName("MySide2").SetLong(0, Osprey(driver).outerSide);
    return 0;
}

static LRESULT AdvancedExit(SDKDriverBaseC* driver, LPARAM dialog) {
    // On refusal the side is left alone, because the dialog stays open and still shows it. Only a
    // successful exit goes on to restore it.
    if (!Osprey(driver).HasItsCurves()) return KeepOpen(driver, dialog, "Gamma file is not downloaded.");
    return AdvancedCancel(driver, dialog);
}

static LRESULT DefaultAdvancedOnce(SDKDriverBaseC* driver, LPARAM window) {
    const bool hasTwoPictures = driver->GetTagLong("WindowCountFront") == 2;
    // The number is the picture and the sign tells the sides apart. With one picture only 1 and -1
    // are visited; with two, all four.
    for (const int selected : {1, -1, 2, -2}) {  // what one side can't have now, the other may
        if (std::abs(selected) == 2 && !hasTwoPictures) continue;
        // Has to be a named object that lives to the end of the turn, since the settings below are
        // meant for the picture it selects.
        const KeyValue picture(driver->GetTag(tag::Window), selected);
        SetAll(driver, ofEachPicture);
        driver->GetTag(tag::Dither).SetAscii("None");
    }
    // Outside the loop, as these belong to the whole scan and need no picture selected.
    SetAll(driver, ofTheScan);
    return DefaultOspreyImprinter(driver, window);
}

// Some settings can only be put back when others have been.
static LRESULT DefaultAdvanced(SDKDriverBaseC* driver, LPARAM window) {
    DefaultAdvancedOnce(driver, window);
    DefaultAdvancedOnce(driver, window);
    // Waits for the second pass, so the controls are renewed once and with the final values.
    // DefaultAdvancedOnce, which is exported too, doesn't renew them.
    driver->UpdateControls(true);
    return 0;
}

// ---- Curves and colours

static LRESULT ShowGammaFiles(SDKDriverBaseC* driver, LPARAM window) {
    // A monochrome scanner gets a dialog of its own; isMonochrome was settled when the scanner was
    // found.
    driver->RunInnerDialog(static_cast<HWND>(window),
                           Osprey(driver).isMonochrome ? "GAMMA_MONO_DIALOG" : "GAMMADIALOG");
    return 0;
}

static LRESULT EditCurves(SDKDriverBaseC* driver, LPARAM window) {
    Osprey(driver).EditOwnCurves(static_cast<HWND>(window));
    driver->UpdateControls(true);
    return 0;
}

static LRESULT ChooseDropOuts(SDKDriverBaseC* driver, LPARAM window) {
    // This overload also switches the drop-out on when a condition is chosen, and it throws if the
    // optional library is absent.
    Osprey(driver).EditDropOuts(static_cast<HWND>(window));
    driver->UpdateControls(true);
    return 0;
}

// Cancelling skips the check for missing gamma files that AdvancedExit makes, so a user without
// them can still leave the dialog.
ExportTable AdvancedDialogs() {
    return {
        {"MOREDIALOGEX_start", AdvancedStart},
        {"MOREDIALOGEX_exit", AdvancedExit},
        {"MOREDIALOGEX_exitcancel", AdvancedCancel},
        {"Default_MoreDialogExFunc", DefaultAdvanced},
        {"Default_MoreDialogExFuncProcess", DefaultAdvancedOnce},
        {"GammaDialogFunc", ShowGammaFiles},
        {"CustomGammaFunc", EditCurves},
        {"MultiColorFunc", ChooseDropOuts},
    };
}
