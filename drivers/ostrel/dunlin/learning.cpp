// How much colour must a sheet have to count as coloured? Sample documents tell.
#include <algorithm>

#include "drivers/ostrel/dunlin/dialogs.h"
#include "drivers/ostrel/waiting.h"
#include "kit/driver/own_scan.h"
#include "platform/window/dialog.h"
#include "platform/window/wait_cursor.h"
#include "platform/window/window.h"

namespace {

constexpr int statusItem = 1118, pagesItem = 1186, amountItem = 1187, thresholdItem = 1188;

// Takes pages, and of each only how much colour it has.
class Pupil {
  public:
    explicit Pupil(HWND dialog) : dialog_(dialog) {}

    // The record holds this object's address, which Hear casts back, so the pupil must stay alive
    // and in place while a scan uses it.
    ModuleRecord Record() { return {.procedure = Hear, .context = this}; }
    void TakePage();

    int pages = 0;
    // These starting values are also ceilings, since TakePage only lowers them: amounts of 230 and
    // 260 leave 200, while a later 140 brings it down to 140.
    int leastAmount = 200, leastThreshold = 100;

  private:
    static ResultWord Hear(void* context, UINT message, WPARAM param1, LPARAM param2);

    const HWND dialog_;
    int amount_ = 0, threshold_ = 0;
};

ResultWord Pupil::Hear(void* context, UINT message, WPARAM param1, LPARAM param2) {
    constexpr int colourAmount = 5796, colourThreshold = 5797;
    Pupil& pupil = *static_cast<Pupil*>(context);
    // For this range of messages param2 points to a record to fill in. Answering with the pupil's
    // own record brings later messages back to the same object. The test relies on the numeric
    // order of the message constants.
    if (message >= message::BeginDocument && message <= message::BeginWindow)
        *reinterpret_cast<ModuleRecord*>(param2) = pupil.Record();
    if (message == message::SetLong && LOWORD(param1) == colourAmount)
        pupil.amount_ = static_cast<int>(param2);
    if (message == message::SetLong && LOWORD(param1) == colourThreshold)
        pupil.threshold_ = static_cast<int>(param2);
    return 0;
}

// Call it after a successful scan, when Hear has stored the sheet's values. Counting and display
// come before the check, so a rejected sheet still shows in the dialog.
void Pupil::TakePage() {
    ++pages;
    SetDlgItemInt(dialog_, pagesItem, static_cast<UINT>(pages), FALSE);
    SetDlgItemInt(dialog_, amountItem, static_cast<UINT>(amount_), FALSE);
    SetDlgItemInt(dialog_, thresholdItem, static_cast<UINT>(threshold_), FALSE);
    ServeWindows(0);
    // One sheet without colour ends the whole run: the throw leaves ScanSamples too, and the
    // minimums stay as they were.
    if (amount_ == 0) throw error::NoColourFound;
    leastAmount = std::min(leastAmount, amount_);
    leastThreshold = std::min(leastThreshold, threshold_);
}

// Sheet after sheet in colour, as quickly as it goes.
void ScanSamples(DunlinDriverC& driver, Pupil& pupil) {
    const SettingsChange undone(driver);
    const auto set = [&](const char* name, TagLong value) { driver.GetTagByName(name).SetLong(0, value); };
    set("Window", 0);
    for (const int side : {0, 1}) {
        // Lives for one pass of the loop, so DetectPageType is set once with side 0 chosen and
        // once with side 1.
        const KeyValue chosen(driver.GetTagByName("SideIndex"), side);
        set("DetectPageType", 0);
    }
    for (const char* name : {"ScanAhead", "ImprinterEnable", "ControlSheet"}) set(name, 0);
    set("ScanType", scan_type::Feeder);
    set("WindowCountFront", 1);
    set("SamplesPerPixel", 3);
    set("BitsPerSample", 8);
    set("Compression", compression::None);
    driver.GetTag(tag::XResolution).SetRat(0, 100);
    for (;;) {
        const int failure = ErrorNumber(ScanInto(driver, pupil.Record()));
        // Running out of paper is the normal end once a page has been taken: after seven sheets
        // the eighth scan gives NoPage and the function returns. With no page taken, the same
        // number is thrown as a failure.
        if (failure == error::NoPage && pupil.pages) return;
        if (failure) throw failure;
        pupil.TakePage();
    }
}

}  // namespace

static LRESULT LearnColours(SDKDriverBaseC* driver, LPARAM window) {
    constexpr int question = 522, advice = 523, enough = 5;
    const HWND dialog = GetParent(static_cast<HWND>(window));
    const int answer = MessageBox(dialog, LocalisedText(question).c_str(),
                                  Localised("Auto Color Detect").c_str(), MB_OKCANCEL | MB_ICONINFORMATION);
    // Cancelling leaves before any tag or dialog item has been changed.
    if (answer != IDOK) return 0;
    const WaitCursor patience;
    SDKTagBaseC& mayLearn = driver->GetTagByName("ACDLearnModeEnabled");
    mayLearn.SetLong(0, 0);
    driver->UpdateControls(false);
    SetDlgItemText(dialog, statusItem, Localised("Scanning...").c_str());
    for (const int item : {pagesItem, amountItem, thresholdItem}) SetDlgItemInt(dialog, item, 0, FALSE);

    Pupil pupil(dialog);
    // Both tags are written only after the full run succeeds. Four good sheets still throw
    // TooFewPages and leave ACDAmount and ACDThreshold unwritten; five with amounts 90, 40, 120,
    // 75 and 60 store 40.
    const int failure = CatchError([&] {
        ScanSamples(Dunlin(driver), pupil);
        if (pupil.pages < enough) throw error::TooFewPages;
        driver->GetTagByName("ACDAmount").SetLong(0, pupil.leastAmount);
        driver->GetTagByName("ACDThreshold").SetLong(0, pupil.leastThreshold);
    });
    char text[256] = "";
    if (failure) driver->GetErrorText(driver->ToResult(failure), text);
    const std::string outcome =
        failure ? text : LocalisedText(advice, {pupil.leastAmount, pupil.leastThreshold});
    SetDlgItemText(dialog, statusItem, outcome.c_str());
    // Reached after success and after a caught failure alike, so learning can be started again.
    mayLearn.SetLong(0, 1);
    driver->UpdateControls(false);
    return 0;
}

ExportTable LearningDialog() {
    return {{"DLG_ACD_start", NothingToDo},
            {"DLG_ACD_exit", InnerExit},
            {"DLG_ACD_exitcancel", InnerCancel},
            {"ACDLearnFunc", LearnColours}};
}
