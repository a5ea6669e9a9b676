/*
 * Answers the buttons, starts and exits of the settings dialogs, which reach these functions by
 * the names in the table at the end. They get the driver and a window as a plain number, and
 * return 0 when all is well. An exit that finds something wrong shows a message through KeepOpen,
 * whose result leaves the dialog open. Loading a file goes through LoadTable, which turns a file
 * without a table into such a message and throws other errors on.
 */
#include "drivers/wendrel/dialogs.h"
#include "kit/module/catch_error.h"

static LRESULT StatusStart(SDKDriverBaseC* driver, LPARAM) {
    Wendrel(driver).ReadRollerLevels();
    return 0;
}

static LRESULT ClearCleanRollerWarning(SDKDriverBaseC* driver, LPARAM) {
    Wendrel(driver).ClearRollerWarning(WendrelDriverC::Roller::Clean);
    return 0;
}

static LRESULT ClearReplaceRollerWarning(SDKDriverBaseC* driver, LPARAM) {
    Wendrel(driver).ClearRollerWarning(WendrelDriverC::Roller::Replace);
    return 0;
}

// The dialog is the owner of the message. Cancelled is returned rather than thrown, as the user
// has been told already.
static LRESULT KeepOpen(SDKDriverBaseC* driver, LPARAM dialog, const char* text) {
    Wendrel(driver).ShowMessage(text, "MESSAGEDIALOG", static_cast<HWND>(dialog));
    return error::Cancelled;
}

LRESULT LoadTable(SDKDriverBaseC* driver, LPARAM window, const std::function<void()>& load) {
    const int code = CatchError(load);
    if (code == error::NothingThere)
        return KeepOpen(driver, window, "This file is damaged, or it holds no table of this kind.");
    if (code) throw code;
    return 0;
}

// Into the tables that the chosen curve numbers, if there are any.
static LRESULT ReadChosenCurve(SDKDriverBaseC* driver, LPARAM window) {
    constexpr int tables = 1383, lengths = 1367;
    const auto curve = static_cast<int>(driver->GetTagLong("Gamma"));
    return LoadTable(driver, window, [&] {
        // The curve's number is added to both bases: curve 2 goes into setting 1385 and its length
        // into 1369. Where there is no such setting, nothing is loaded and the result is still 0.
        if (SDKTagBaseC* table = driver->FindTag(tables + curve))
            driver->LoadGammaFile(table, driver->FindTag(lengths + curve), static_cast<HWND>(window));
    });
}

LRESULT ReadHalftone(SDKDriverBaseC* driver, LPARAM window) {
    return LoadTable(driver, window, [&] {
        driver->LoadDitherFile(driver->FindTagByName("DitherPattern"), driver->FindTagByName("DitherLength"),
                               nullptr, static_cast<HWND>(window));
    });
}

// A curve of the user's own must be there.
LRESULT CurvesExit(SDKDriverBaseC* driver, LPARAM dialog) {
    if (Wendrel(driver).HasItsCurves()) return 0;
    return KeepOpen(driver, dialog, "Gamma file is not downloaded.");
}

static LRESULT ImprinterExit(SDKDriverBaseC* driver, LPARAM dialog) {
    return Wendrel(driver).CanPrintImprint() ? 0 : KeepOpen(driver, dialog, "Imprinter string is invalid.");
}

// While the imprinter is off, its settings take no values.
LRESULT DefaultImprinter(SDKDriverBaseC* driver, LPARAM) {
    // ImprinterEnabled is set to 1 before the others and to 0 after them, so the imprinter ends up
    // off, whatever it was before. A new setting belongs between the two.
    const auto set = [&](const char* name, TagLong value) { driver->GetTagByName(name).SetLong(0, value); };
    set("ImprinterEnabled", 1);
    set("ImprinterAutoIncrement", 1);
    set("ImprinterBoldFontCheckbox", 0);
    set("ImprinterOffset", 0);
    set("ImprinterOrient", 2);
    set("ImprinterStep", 1);
    driver->GetTagByName("ImprinterString").SetAscii("");
    set("ImprinterEnabled", 0);
    return 0;
}

// ReadHalftone is not among them; a driver that wants it names it in a table of its own.
ExportTable WendrelDialogs() {
    return {
        {"STATUSDIALOG_start", StatusStart},
        {"ClearCleanRollerWarning", ClearCleanRollerWarning},
        {"ClearReplaceRollerWarning", ClearReplaceRollerWarning},
        {"MOREDIALOGEX_exit", CurvesExit},
        {"IMPRINTERDIALOG_start", NothingToDo},
        {"IMPRINTERDIALOG_exit", ImprinterExit},
        {"Default_ImprinterFunc", DefaultImprinter},
        {"GammaReadFunc", ReadChosenCurve},
        {"GammaReadFuncMono", ReadCurve<'M'>},
    };
}
