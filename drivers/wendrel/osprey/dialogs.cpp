// The dialogs that every user meets.
#include "drivers/wendrel/osprey/dialogs.h"

#include "kit/entry.h"

namespace {

void Set(SDKDriverBaseC* driver, const char* name, TagLong value) {
    driver->GetTagByName(name).SetLong(0, value);
}

// The side that is looked at is a matter of each dialog.
void LookAtSide(SDKDriverBaseC* driver, TagLong side) {
    // Callers that want to return to the former side must save it first, because it is overwritten
    // here.
    Set(driver, "MySide2", side);
    driver->UpdateControls(true);
}

bool IsTooCoarse(SDKDriverBaseC* driver, const char* resolution) {
    constexpr int coarsest = 100;
    // Exactly 100 passes, and anything below is refused, fractions included, since the comparison
    // is between rationals.
    return driver->GetTagByName(resolution).GetRat() < SDKRatC(coarsest);
}

constexpr char badResolution[] = "Bad Resolution Value.";

}  // namespace

// The return value is what holds the dialog: exit functions hand it on as their own result, where
// 0 would let the dialog close.
LRESULT KeepOpen(SDKDriverBaseC* driver, LPARAM dialog, const char* text) {
    Osprey(driver).ShowMessage(text, "MESSAGEDIALOG", static_cast<HWND>(dialog));
    return error::Cancelled;
}

// ---- The scanner's settings

static LRESULT SetupStart(SDKDriverBaseC* driver, LPARAM) {
    LookAtSide(driver, 1);
    return 0;
}

static LRESULT SetupExit(SDKDriverBaseC* driver, LPARAM dialog) {
    const bool isAutoColour = driver->GetTagLong("AutoColor") != 0;
    // The second picture's resolution counts only if there are two pictures at the front. With
    // automatic colour another setting holds it, so that one is tested instead.
    if (driver->GetTagLong("WindowCountFront") == 2 &&
        IsTooCoarse(driver, isAutoColour ? "SubResolutionAutoColor" : "SubResolution"))
        return KeepOpen(driver, dialog, badResolution);
    if (!Osprey(driver).HasItsPattern()) return KeepOpen(driver, dialog, "Dither file is not downloaded.");
    return 0;
}

static LRESULT SecondPictureExit(SDKDriverBaseC* driver, LPARAM dialog) {
    return IsTooCoarse(driver, "SubResolution") ? KeepOpen(driver, dialog, badResolution) : 0;
}

static LRESULT AutoColourExit(SDKDriverBaseC* driver, LPARAM dialog) {
    return IsTooCoarse(driver, "SubResolutionAutoColor") ? KeepOpen(driver, dialog, badResolution) : 0;
}

static LRESULT DefaultAutoColour(SDKDriverBaseC* driver, LPARAM) {
    driver->GetTagByName("ColorPixelRatio").SetRat(0, SDKRatC(1, 1000));
    Set(driver, "IgnoreBackColor", 0);
    Set(driver, "ResolutionRateAutoColor", 1);
    return 0;
}

// ---- Areas

static LRESULT ShowArea(SDKDriverBaseC* driver, LPARAM window) {
    driver->RunInnerDialog(static_cast<HWND>(window), "AREADIALOG");
    return 0;
}

static LRESULT AreaStart(SDKDriverBaseC* driver, LPARAM) {
    // Saved before LookAtSide overwrites it; AreaEnd puts it back. PartsStart and AdvancedStart
    // keep their side in the same field, which holds one value at a time.
    Osprey(driver).outerSide = driver->GetTagLong("MySide2");
    LookAtSide(driver, 1);
    return 0;
}

static LRESULT AreaEnd(SDKDriverBaseC* driver, LPARAM) {
    LookAtSide(driver, Osprey(driver).outerSide);
    return 0;
}

static LRESULT PartsStart(SDKDriverBaseC* driver, LPARAM) {
    Osprey(driver).outerSide = driver->GetTagLong("MySide2");
    Set(driver, "Window", 1);
    // Selects the first part for as long as the dialog is open. PartsEnd sets it back to 0, and
    // then leaves the side to AreaEnd.
    Set(driver, "SubWindow", 1);
    driver->UpdateControls(true);
    return 0;
}

static LRESULT PartsEnd(SDKDriverBaseC* driver, LPARAM dialog) {
    Set(driver, "SubWindow", 0);
    return AreaEnd(driver, dialog);
}

static LRESULT EditSizes(SDKDriverBaseC* driver, LPARAM window) {
    Osprey(driver).EditOwnSizes(static_cast<HWND>(window));
    // The list of sizes may have changed even if no size was chosen, so the controls are renewed
    // in any case.
    driver->UpdateControls(true);
    return 0;
}

// ---- Imprinter. Without a scanner, its fields show what the driver may have to say

static LRESULT OspreyImprinterExit(SDKDriverBaseC* driver, LPARAM dialog) {
    static constexpr char invalid[] = "Check Imprinter string input, Imprinter string input is invalid.";
    constexpr TagLong rehearses = 99999, firstText = 11;
    // The position is the number: an offset of 11 shows the first text, 21 the one about the
    // imprinter string and 25 the last. A text put in between would shift all that follow.
    static constexpr const char* texts[] = {
        "Rollers (consumables) almost reach their life expectancy.",
        "Please clean the rollers. After cleaning the rollers, please execute Clear Counter in User Utility.",
        "Rollers (consumables) almost reach their life expectancy.",
        "Please clean the rollers.",
        "Reference Plate(Front) is dirty. Please clean the plate.",
        "Reference Plate(Back) is dirty. Please clean the plate.",
        "Reference Plate(Front) is dirty. Please clean the plate.",
        "Reference Plate(Back) is dirty. Please clean the plate.",
        "Image sensor cover is dirty. Please clean the image sensor cover.",
        "Image sensor cover is dirty. Please clean the image sensor cover. ",
        invalid,
        "Current scan setting includes invalid setting for current scanner. Replace these settings to the "
        "default. Save these settings?",
        "Scanning section is dirty. Please clean the section.",
        badResolution,
        "The below scan settings will be ignored.\nAutomatic Crop / Deskew / Border Removal",
    };
    if (driver->Device().IsNoDevice() && driver->GetTagLong("ImprinterStart") == rehearses) {
        // An offset below 11 turns into a huge unsigned number, so the single comparison below
        // rejects both ends: 5 gives -6, which is far beyond the size of the list.
        const auto number = static_cast<std::size_t>(driver->GetTagLong("ImprinterOffset") - firstText);
        if (number < std::size(texts))
            Osprey(driver).ShowMessage(texts[number], "WARNINGDIALOG", static_cast<HWND>(dialog));
        // Also returned when no text belongs to the number, so the dialog stays open and the next
        // number can be tried.
        return error::Cancelled;
    }
    // Reached with a real scanner, and without one whenever the start number isn't 99999.
    return Osprey(driver).CanPrintImprint() ? 0 : KeepOpen(driver, dialog, invalid);
}

LRESULT DefaultOspreyImprinter(SDKDriverBaseC* driver, LPARAM dialog) {
    Set(driver, "ImprinterEnabled", 1);  // or these take no values
    Set(driver, "CounterReset", 0);
    Set(driver, "ImprinterDocStart", 1);
    // The family's function resets the rest and gives the result, so it must come after the
    // imprinter has been enabled.
    return DefaultImprinter(driver, dialog);
}

// For the maker's own tests.
static LRESULT SaveTagTest(SDKDriverBaseC* driver, LPARAM) {
    driver->Answer(message::WriteSettings, 0, reinterpret_cast<LPARAM>("C:\\TagSaveTest.txt"));
    return 0;
}

// Ties the names that dialogs use to functions. A dialog's name with _start, _exit or _exitcancel
// stands for its opening, its acceptance and its cancelling. Where a start function changes the
// side, as for AREADIALOG and SUBWINDOWDIALOG, both ways out lead to the same function, so that
// cancelling restores the side too. MOREDIALOG opens like SETDIALOG but checks nothing when it
// closes.
ExportTable ModuleExports() {
    return {
        KitExports(),
        AdvancedDialogs(),
        PresetDialogs(),
        {"SETDIALOG_start", SetupStart},
        {"SETDIALOG_exit", SetupExit},
        {"MOREDIALOG_start", SetupStart},
        {"MOREDIALOG_exit", NothingToDo},
        {"MOREDIALOG_exitcancel", NothingToDo},
        {"AREADIALOG_start", AreaStart},
        {"AREADIALOG_exit", AreaEnd},
        {"AREADIALOG_exitcancel", AreaEnd},
        {"AreaDialogFunc", ShowArea},
        {"SUBWINDOWDIALOG_start", PartsStart},
        {"SUBWINDOWDIALOG_exit", PartsEnd},
        {"SUBWINDOWDIALOG_exitcancel", PartsEnd},
        {"SUBWINDOWAREA_start", NothingToDo},
        {"SUBWINDOWAREA_exit", NothingToDo},
        {"SUBWINDOWAREA_exitcancel", NothingToDo},
        {"MULTISTREAMDLG_exit", SecondPictureExit},
        {"AUTOCOLORDIALOG_exit", AutoColourExit},
        {"Default_AutoColorFunc", DefaultAutoColour},
        {"IMPRINTERDIALOG_start", NothingToDo},
        {"IMPRINTERDIALOG_exit", OspreyImprinterExit},
        {"Default_ImprinterFunc", DefaultOspreyImprinter},
        {"CustomSizeFunc", EditSizes},
        {"GammaReadFunc", ReadCurve<'M'>},
        {"GammaReadFuncR", ReadCurve<'R'>},
        {"GammaReadFuncG", ReadCurve<'G'>},
        {"GammaReadFuncB", ReadCurve<'B'>},
        {"MyDitherAReadFunc", ReadHalftone},
        {"UiSetFunc", SaveTagTest},
        {"TestFunc", NothingToDo},
        {"TestFunc2", NothingToDo},
        {"SelectFileFolder", NothingToDo},
        WendrelDialogs(),  // what isn't said otherwise above
    };
}
