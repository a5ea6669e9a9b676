// Preferences under names, the scan panel, the scanner's counters.
#include "drivers/brisca/plover/settings.h"
#include "drivers/brisca/preferences.h"
#include "platform/drawing/gdi.h"
#include "platform/window/input.h"
#include "platform/window/window.h"

using namespace brisca;
using namespace choice;
using namespace rules;

// While the panel waits for the operator, these can still be changed.
constexpr std::string_view changedWhileWaiting[] = {
    "BrightnessAuto",
    "BrightnessManual",
    "Brightness",
    "BrightnessEx",
    "ContrastAuto",
    "ContrastManual",
    "Contrast",
    "BrightnessManualFront",
    "BrightnessAutoFront",
    "BrightnessFront",
    "BrightnessBackEnabled",
    "BrightnessManualBack",
    "BrightnessAutoBack",
    "BrightnessBack",
    "ContrastAutoUser",
    "ContrastManualUser",
    "ContrastUser",
    "TagBlankSkip",
    "ReverseScanType",
    "TagPreScan",
};

const brisca::PanelKind ploverPanel{.library = "quorlpanel.dll",
                                    .settings = "~quorlpanel.ini",
                                    .changedWhileWaiting = changedWhileWaiting,
                                    .brightness = "BrightnessEx"};

namespace {

// What the panel shows that follows from a setting. Of others it hears their own number.
constexpr struct {
    std::string_view setting;
    // The lists own no numbers, they point to ones that live as long as the table. So the table
    // has to stay static.
    std::initializer_list<int> shown;
} shownAtPanel[] = {
    {"SamplesPerPixel", {tag::Brightness, tag::Contrast}},
    {"BitsPerSample", {tag::Brightness, tag::Contrast}},
    {"BrightnessAuto", {tag::Brightness}},
    {"BrightnessManual", {tag::Brightness}},
    {"ContrastAuto", {tag::Contrast}},
    {"ContrastManual", {tag::Contrast}},
    {"ReverseScanType", {tag::ScanSide}},
    {"ScanningSide", {tag::ScanSide}},
    {"TwainScanMode", {tag::ScanSide}},
};

// Worked out from the name at each read, not kept: 1 while UserPreference holds a name, 0 again
// once ForgetPreference() has emptied it.
TagLong FetchPreferenceChosen(SDKTagBaseC& tag, int) {
    return brisca::HasPreference(tag);
}

// ---- Panel

SDKChoiceBaseC PanelModes(SDKTagBaseC&) {
    // Looked for once in the life of the module, so a panel installed later isn't offered before
    // the module is loaded again. Without a panel, 0 is the only choice.
    static const bool isInstalled = ploverPanel.IsInstalled();
    return isInstalled ? List({0, 1}) : One(0);
}
bool HasPanel(SDKTagBaseC& tag) {
    return IsOn<"PanelMode">(tag);
}

bool IsOperatorAwaited(SDKTagBaseC& tag) {
    return Driver(tag).Panel().GetState() == PanelWaiting;
}
bool CanChoosePrescan(SDKTagBaseC& tag) {
    return HasPanel(tag) && !IsOperatorAwaited(tag);
}
bool CanSkipPrescan(SDKTagBaseC& tag) {
    constexpr TagLong always = 3;
    // Just the wait in mode 3 locks it. With PrescanMode 2 it can be changed while the operator is
    // awaited, with 3 it can't, and with 3 before the wait it can. Without the panel it rests in
    // any mode.
    return HasPanel(tag) && !(Is<"PrescanMode", always>(tag) && IsOperatorAwaited(tag));
}

// A button that is 1 green, 2 red while the operator is awaited; 0: there is none.
SDKChoiceBaseC StartButtons(SDKTagBaseC& tag) {
    return Driver(tag).Panel().IsOpen() ? List({1, 2}) : One(0);
}
TagLong FetchStartButton(SDKTagBaseC& tag, int) {
    // Taken once, so that both tests below look at the same state even if a scan on its own thread
    // changes it meanwhile.
    const int state = Driver(tag).Panel().GetState();
    return state == 0 ? 0 : state == PanelWaiting ? 2 : 1;
}
void StoreStartButton(SDKTagBaseC& tag, int, TagLong value) {
    using State = brisca::ScanPanel::State;
    // The number isn't kept here: it becomes a state of the panel, from which FetchStartButton()
    // reads it back. 1 tells Ready and 2 tells Waiting; 0 and other numbers are dropped without an
    // error.
    if (value == 1 || value == 2) Driver(tag).Panel().Tell(value == 1 ? State::Ready : State::Waiting);
}

void StoreNothing(SDKTagBaseC&, const std::string&) {}

// Setting TwainBatchsepDlg is a command, so there is no value to give back: it reads as 0,
// whichever window was passed last.
TagLong FetchNothing(SDKTagBaseC&, int) {
    return 0;
}

void OpenBatchDialog(SDKTagBaseC& tag, int, TagLong parent) {
    // The number set is the handle of the window that the dialog shall belong to; 0 opens none.
    if (parent == 0) return;
    const HWND window = static_cast<HWND>(parent);
    // The handle may be of a window that is gone by now; then the active window of this thread
    // takes its place.
    Driver(tag).RunDialog(IsWindow(window) ? window : GetActiveWindow(), "EXTENDEDBATCHSEPDIALOG", 0);
}

// ---- Counters

// What is typed in a dialog counts when that ends with OK.
void StorePanelCounter(SDKTagBaseC& tag, int, TagLong value) {
    if (!Driver(tag).dialogWindow) Driver(tag).SetPanelCount(static_cast<int>(value));
    // Written in both cases, so a dialog can show what was typed while the driver's own count
    // waits.
    tag.SetCellLong(0, value);
}
// Read from the driver each time, and StoreTotalCounter() writes there too. Neither uses the cell,
// so there is just one count to keep right.
TagLong FetchTotalCounter(SDKTagBaseC& tag, int) {
    return Driver(tag).GetTotalCount();
}
void StoreTotalCounter(SDKTagBaseC& tag, int, TagLong value) {
    Driver(tag).SetTotalCount(static_cast<int>(value));
}

// ---- The driver itself

std::string FetchProductInfo(SDKTagBaseC& tag) {
    const ScannerFeatures& scanner = Driver(tag).Features();
    return scanner.product + " " + scanner.version;
}

template <int size>
SDKChoiceBaseC DriverIcon(SDKTagBaseC&) {
    // Each size is an instance of its own and so has its own static handle, loaded at first use.
    // With LR_SHARED the system owns the icon, so whoever gets the number must not destroy it.
    static const HANDLE icon = LoadImage(ThisModule(), "MAINICON", IMAGE_ICON, size, size, LR_SHARED);
    return One(static_cast<std::int64_t>(icon));
}

}  // namespace

void rules::Changed(SDKTagBaseC& tag) {
    // A saved name stands for the settings as they were saved, so a change reported here takes it
    // away.
    brisca::ForgetPreference(tag);
    const auto* row = std::ranges::find(shownAtPanel, std::string_view(tag.GetName()),
                                        [](auto& row) { return row.setting; });
    if (row == std::end(shownAtPanel)) return Driver(tag).Panel().TellSetting(tag.GetId());
    // The row replaces the setting's own number: a new BitsPerSample tells the panel Brightness
    // and Contrast, a new ContrastManual tells it Contrast.
    for (const int id : row->shown) Driver(tag).Panel().TellSetting(id);
}

// The table is built at the first call and stays, so the span remains valid. TagBatchPartition has
// no value of its own: it reads and writes DetectJobSep, which holds the value, and is left out of
// what is saved.
std::span<const Setting> PanelSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "DetectJobSep", .choice = List({0, 2}), .enabled = HasPanel, .texts = {{0, "Off"}, {2, "On"}}},

        {.id = 1803, .name = "TagBatchPartition", .choice = List({0, 2}), .enabled = HasPanel, .saved = false,
         .fetch = FetchOther<"DetectJobSep">, .store = StoreOther<"DetectJobSep">, .viewOf = {"DetectJobSep"},
         .texts = {{0, "None"}, {1, "Auto"}, {2, "Panel"}}},
        SameAs<"TagBatchPartition">({.name = "TagBatchPartitionEx", .enabled = HasPanel}),

        {.name = "UserPreferenceSelected", .choice = List({0, 1}), .fetch = FetchPreferenceChosen, .reset = KeepValue},
        {.name = "AddUserPreferenceEnabled", .choice = List({0, 1}), .enabled = CanAddPreference},
        {.name = "UserPreferenceEnabled", .choice = List({0, 1}), .enabled = HasPreference},
        {.id = 2120, .name = "LastError", .choice = Any(0), .saved = false},
        {.id = 1804, .name = "PanelType", .choice = One(0)},
        {.id = 1805, .name = "PanelMode", .choice = PanelModes, .texts = {{0, "Off"}, {1, "On"}}},
        {.id = 1806, .name = "PrescanMode", .choice = List({0, 1, 2, 3}, 1), .fallback = 1, .enabled = CanChoosePrescan,
         .texts = {{0, "Off"}, {1, "Auto"}, {2, "Manual"}, {3, "All"}, {anyOther, "unknown"}}},
        {.id = 1807, .name = "TagPreScan", .choice = List({0, 1}), .enabled = CanSkipPrescan},

        {.id = 1817, .name = "ScannerProductInfo", .type = TypeAscii, .choice = AnyText(""), .saved = false,
         .fetch = FetchProductInfo, .reset = KeepValue},
        {.id = 1818, .name = "ScannerButton", .choice = List({0, 1, 2, 3}), .enabled = Never},
        {.id = 2141, .name = "DriverIcon16", .choice = DriverIcon<16>, .saved = false},
        {.id = 2142, .name = "DriverIcon32", .choice = DriverIcon<32>, .saved = false},

        {.id = 2152, .name = "StartButtonColor", .choice = StartButtons, .saved = false, .fetch = FetchStartButton,
         .store = StoreStartButton, .reset = KeepValue},
        {.id = 2153, .name = "PanelStatusText", .type = TypeAscii, .choice = AnyText(""), .saved = false,
         .store = StoreNothing, .reset = KeepValue},
        {.id = 1846, .name = "ScannerPanelCounter", .choice = Range(0, 99999), .saved = false, .store = StorePanelCounter,
         .reset = KeepValue},
        {.id = 1847, .name = "ScannerTotalCounter", .choice = Range(0, mostPages), .saved = false,
         .fetch = FetchTotalCounter, .store = StoreTotalCounter, .reset = KeepValue},
        {.id = 2171, .name = "TwainBatchsepDlg", .choice = Any(0), .enabled = HasPanel, .saved = false,
         .fetch = FetchNothing, .store = OpenBatchDialog, .reset = KeepValue},
        {.id = 5782, .name = "TwainMultistream", .choice = One(0), .saved = false},

        // Behind all others: what they restore takes the chosen name away, and this brings it back.
        {.name = "UserPreference", .type = TypeAscii, .choice = Preferences, .store = ApplyPreference},
    };
    // clang-format on
    return settings;
}
