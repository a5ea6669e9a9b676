#include "drivers/wendrel/bittern/driver.h"

#include "drivers/wendrel/dialogs.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    static const auto sense = OwnRowsFirst<WendrelDeviceC>(
        {{3, 0x80, {0x01, 0x03}, error::Jam}, {3, 0x80, {0x06, 0x09}, error::Jam}}, WendrelSense());
    static const FamilyTables tables{
        .capabilities = BitternCapabilities,
        .settings = BitternSettings(),
        .device = {.models = BitternModels(), .sense = sense},
        .probedLength = 17,
        .errorWithoutScanner = 0,
    };
    return std::make_unique<BitternDriverC>(tables);
}

static BitternDriverC& Bittern(SDKDriverBaseC* driver) {
    return static_cast<BitternDriverC&>(*driver);
}

static void Set(SDKDriverBaseC* driver, std::initializer_list<std::pair<const char*, TagLong>> values) {
    for (const auto& [name, value] : values) driver->GetTagByName(name).SetLong(0, value);
}

// What the dialog shows, and what some of that depends on.
static LRESULT DefaultImage(SDKDriverBaseC* driver, LPARAM window) {
    Set(driver, {{"DynamicThreshGray4Bit", 1},
                 {"AnyFilterEnabled", 0},
                 {"GammaDownloadedM", 0},
                 {"GammaDownloadedR", 0},
                 {"GammaDownloadedG", 0},
                 {"GammaDownloadedB", 0}});
    return SDKDefaultChildrenFunc(driver, window);
}

// Some settings take their value only while another one is on.
static LRESULT DefaultPaper(SDKDriverBaseC* driver, LPARAM) {
    Set(driver, {{"FeedingSpeed", 1},
                 {"RemoveShadow", 0},
                 {"FitToPage", 0},
                 {"LengthControl", 0},
                 {"LongPaper", 0},
                 {"DetectDoubleFeed", 1},
                 {"Sensitivity", 1},
                 {"DoubleFeedAction", 0},
                 {"DetectDoubleFeed", 0},
                 {"SkewStop", 0},
                 {"ManualFeed", 1},
                 {"ManualTimeout", 300},
                 {"ManualFeed", 0},
                 {"DetectPageSize", 0},
                 {"SkipControlSheet", 0},
                 {"DetectControlSheetCheckbox", 0},
                 {"JobSepComboBox", 0}});
    return 0;
}

static LRESULT DefaultCounter(SDKDriverBaseC* driver, LPARAM) {
    Set(driver, {{"ImprinterWhichCounter", 0}});
    return 0;
}

static LRESULT CounterStart(SDKDriverBaseC* driver, LPARAM) {
    Bittern(driver).ReadCounter();
    return 0;
}

// While the imprinter is off, the dialog shows no counter.
static LRESULT CounterExit(SDKDriverBaseC* driver, LPARAM) {
    if (driver->GetTagLong("ImprinterEnabled")) Bittern(driver).WriteCounter();
    return 0;
}

// The same dialog for a side and for an area on it, with other words.
static LRESULT ShowArea(SDKDriverBaseC* driver, LPARAM window) {
    const bool isSide = driver->GetTagLong("SubWindow") == 0;
    return driver->RunInnerDialog(static_cast<HWND>(window), isSide ? "AREADIALOG" : "SUBWINDOWAREA");
}

// Settings are those of an area while its list is open, and of the whole page again behind it.
static LRESULT AreasStart(SDKDriverBaseC* driver, LPARAM) {
    Set(driver, {{"OnlySubWindow", 2}});
    return 0;
}

static LRESULT AreasEnd(SDKDriverBaseC* driver, LPARAM) {
    Set(driver, {{"ImageSubWindow", 0}});
    return 0;
}

ExportTable ModuleExports() {
    return {
        KitExports(),
        {"MOREDIALOG_exit", CurvesExit},  // which has the tone curve here
        {"MOREDIALOGEX_exit", NothingToDo},
        WendrelDialogs(),
        {"Default_MoreDialogFunc", DefaultImage},
        {"Default_MoreDialogExFunc", DefaultPaper},
        {"Default_CounterFunc", DefaultCounter},
        {"COUNTERDIALOG_start", CounterStart},
        {"COUNTERDIALOG_exit", CounterExit},
        {"AreaDialogFunc", ShowArea},
        {"SUBWINDOWDIALOG_start", AreasStart},
        {"SUBWINDOWDIALOG_exit", AreasEnd},
        {"SUBWINDOWDIALOG_exitcancel", AreasEnd},
        // The dialogs' settings follow by themselves; others may call these all the same.
        {"AREADIALOG_start", NothingToDo},
        {"AREADIALOG_exit", NothingToDo},
        {"AREADIALOG_exitcancel", NothingToDo},
        {"SETDIALOG_start", NothingToDo},
        {"SETDIALOG_exit", NothingToDo},
        {"SECTIONDIALOG_start", AreasStart},
        {"SECTIONDIALOG_exit", AreasEnd},
        {"MOREDIALOG_start", NothingToDo},
        {"MOREDIALOGEX_start", NothingToDo},
        {"SUBWINDOWAREA_start", NothingToDo},
        {"SUBWINDOWAREA_exit", NothingToDo},
        {"SUBWINDOWAREA_exitcancel", NothingToDo},
        {"TestFunc", NothingToDo},
        {"GammaReadFuncR", ReadCurve<'R'>},
        {"GammaReadFuncG", ReadCurve<'G'>},
        {"GammaReadFuncB", ReadCurve<'B'>},
        {"MyDitherAReadFunc", ReadHalftone},
    };
}
