/*
 * Lets the user set the options of the whole scanner and hides those it doesn't have. OnOpen fills
 * the lists and closes the gaps, OnShown puts the numbers and panel modes into their controls, and
 * clicks and messages bring them back into options. Nothing goes to the scanner from here except
 * when one of the three send buttons is clicked. Whenever the choices are enabled anew, the host's
 * endorser page is told whether the index mode takes its place.
 */
#include <algorithm>
#include <utility>
#include <vector>

#include "options/otter/pages.h"
#include "options/otter/resource.h"
#include "options/shared/host_controls.h"
#include "options/shared/languages.h"
#include "platform/drawing/gdi.h"
#include "platform/drawing/rectangles.h"

namespace {

struct Line {
    DeviceOption option;
    std::vector<int> controls;
};
// The lines of a group must stand here in their order on the dialog from top to bottom, and so
// must the groups: CloseGaps adds up the missing room as it goes and moves up what follows. A
// control that is left out here is neither hidden nor moved.
const struct {
    int frame;
    std::vector<Line> lines;
} groups[] = {{GROUP_FEEDER,
               {{InputMode, {INPUT_PANEL, INPUT_MODE, INPUT_SET}},
                {DoubleFeed, {DOUBLE_FEED_PANEL, DOUBLE_FEED, DOUBLE_FEED_SET}},
                {Thickness, {THICKNESS_PANEL, THICKNESS_BAR, THICKNESS, THICKNESS_SET}},
                {PaperTimeout, {LABEL_TIMEOUT, TIMEOUT_BAR, TIMEOUT}}}},
              {GROUP_CONTROL,
               {{LengthControl, {WARN_LONG}},
                {CropOnUnderlength, {CROP_SHORT}},
                {ErrorHandling, {HANDLE_ERRORS}},
                {IndexMode, {SET_INDEX_MODE, INDEX_MODE}},
                {ScannerBuffer, {LABEL_BUFFER, BUFFER_BAR, BUFFER}},
                {ImageHeader, {IMAGE_HEADER}},
                {InterleavedCommands, {INTERLEAVED}},
                {TestMode, {LABEL_TEST, TEST}}}}};

// The box of an option that the scanner's panel has, too: clear leaves it to the panel, a grey mark lets the panel show it.
struct PanelBox {
    DeviceOption option;
    int box, send;
};
constexpr PanelBox panelBoxes[] = {{InputMode, INPUT_PANEL, INPUT_SET},
                                   {DoubleFeed, DOUBLE_FEED_PANEL, DOUBLE_FEED_SET},
                                   {Thickness, THICKNESS_PANEL, THICKNESS_SET}};

// The numbers of the two sides differ, so a cast won't do: PanelSets is 0 but a checked box is 1.
// An unknown mode gives a clear box and PanelModeOf turns an unknown state into PanelDecides.
LONG StateOf(LONG panelMode) {
    return panelMode == PanelSets ? BST_CHECKED : panelMode == PanelShows ? BST_INDETERMINATE : BST_UNCHECKED;
}
LONG PanelModeOf(LONG state) {
    return state == BST_CHECKED ? PanelSets : state == BST_INDETERMINATE ? PanelShows : PanelDecides;
}

}  // namespace

DevicePage::DevicePage(const Driver& driver, const DeviceAbilities& abilities, ebvLog& log)
    : ParvexPage(PAGE_DEVICE),
      driver_(driver),
      abilities_(abilities),
      log_(log),
      numbers_{{{Thickness, THICKNESS_BAR, THICKNESS},
                {PaperTimeout, TIMEOUT_BAR, TIMEOUT},
                {ScannerBuffer, BUFFER_BAR, BUFFER}}} {
    // Thickness, PaperTimeout and ScannerBuffer aren't bound here. A bar and a field share each of
    // them, so OnShown and OnMessage carry them through numbers_.
    Bind({{INPUT_MODE, &options[InputMode]},
          {DOUBLE_FEED, &options[DoubleFeed]},
          {WARN_LONG, &options[LengthControl]},
          {CROP_SHORT, &options[CropOnUnderlength]},
          {HANDLE_ERRORS, &options[ErrorHandling]},
          {SET_INDEX_MODE, &options.setsIndexMode},
          {INDEX_MODE, &options[IndexMode]},
          {IMAGE_HEADER, &options[ImageHeader]},
          {INTERLEAVED, &options[InterleavedCommands]},
          {TEST, &options[TestMode]}});
}

void DevicePage::VisitValues(const KeepValue& visit) {
    // Panel modes are visited as the state of their box, not as the mode: PanelSets goes out as 1,
    // PanelShows as 2 and PanelDecides as 0. The visitor may change the number, so it is turned
    // back into a mode afterwards.
    const auto visitPanel = [&](const char* key, DeviceOption option) {
        LONG state = StateOf(options.panelModes[option]);
        visit(key, state);
        options.panelModes[option] = PanelModeOf(state);
    };
    visit("dlg_D_m_iFeederAdjustment", options[Thickness]);
    visit("dlg_D_m_bGetImageHeader", options[ImageHeader]);
    visit("dlg_D_m_iIAMode", options[IndexMode]);
    visit("dlg_D_m_iInputMode", options[InputMode]);
    visit("dlg_D_m_bInterleavedCMD", options[InterleavedCommands]);
    visit("dlg_D_m_bLengthControl", options[LengthControl]);
    visit("dlg_D_m_iPSTimeout", options[PaperTimeout]);
    visitPanel("dlg_P_m_iPanelFeederAdj", Thickness);
    visitPanel("dlg_P_m_iPanelInputMode", InputMode);
    visitPanel("dlg_P_m_iPanelUltrasonic", DoubleFeed);
    visit("dlg_D_m_bSetIAMode", options.setsIndexMode);
    visit("dlg_D_m_iTestFlags", options[TestMode]);
    visit("dlg_D_m_iUltrasonicSensor", options[DoubleFeed]);
}

void DevicePage::OnOpen() {
    const auto choose = [&](int list, UINT first, LONG count) {
        std::vector<std::string> choices;
        // The texts must have consecutive numbers in the order of the enum, because a row's
        // position in the list is the option's value.
        for (LONG i = 0; i < count; ++i) choices.push_back(Text(first + static_cast<UINT>(i)));
        SetChoices(list, choices);
    };
    choose(INPUT_MODE, TEXT_INPUTS, InputManual + 1);
    choose(DOUBLE_FEED, TEXT_DOUBLE_FEEDS, DoubleFeedOnBottom + 1);
    std::vector<std::string> modes;
    // Mode 0 is a choice as well, so a largest mode of 3 gives four rows and the row is again the
    // value.
    for (LONG mode = 0; mode <= abilities_.ranges[IndexMode].largest; ++mode)
        modes.push_back(Text(TEXT_INDEX_MODE, {mode}));
    SetChoices(INDEX_MODE, modes);
    for (Number& number : numbers_) {
        const auto& range = abilities_.ranges[number.option];
        number.box.Attach(Window(), number.bar, number.field,
                          {.smallest = range.smallest, .largest = range.largest});
    }
    CloseGaps();
}

// Lines that the scanner doesn't have leave no room, and neither do frames without lines.
void DevicePage::CloseGaps() {
    RECT size = {0, 2, 0, 16};  // between frames; of a line
    MapDialogRect(Window(), &size);
    // gap is how far the whole group moves up, missing what its own absent lines add. Say a line
    // is 26 pixels and only DoubleFeed is missing: Thickness and PaperTimeout move up by 26, the
    // feeder's frame becomes 26 shorter, and the whole next group moves up by 26.
    int gap = 0;
    for (const auto& [frame, lines] : groups) {
        int missing = 0;
        for (const Line& line : lines) {
            const bool isThere = abilities_.Has(line.option);
            for (const int control : line.controls) {
                Reveal(control, isThere);
                MoveUp(control, gap + missing);
            }
            // Added after the line's own controls have moved, so that it counts for the lines
            // below.
            if (!isThere) missing += size.bottom;
        }
        const bool isEmpty = missing == static_cast<int>(lines.size()) * size.bottom;
        const RECT place = PlaceOf(frame);
        Reveal(frame, !isEmpty);
        SetWindowPos(Item(frame), 0, place.left, place.top - gap, Width(place), Height(place) - missing,
                     SWP_NOZORDER | SWP_NOACTIVATE);
        // An empty frame gives up its full height and the space to the next one; any other gives
        // up just its missing lines.
        gap += isEmpty ? Height(place) + size.top : missing;
    }
}

void DevicePage::OnShown() {
    for (Number& number : numbers_) number.box.Set(options[number.option]);
    for (const PanelBox& panel : panelBoxes)
        SendMessage(Item(panel.box), BM_SETCHECK,
                    static_cast<WPARAM>(StateOf(options.panelModes[panel.option])), 0);
    EnableChoices();
}

// Also under PanelShows the value comes from here, so its controls stay enabled; only PanelDecides
// disables them.
void DevicePage::EnableChoices() {
    const auto isSet = [&](DeviceOption option) { return options.panelModes[option] != PanelDecides; };
    Enable(INPUT_MODE, isSet(InputMode));
    Enable(DOUBLE_FEED, isSet(DoubleFeed));
    Enable(THICKNESS_BAR, isSet(Thickness));
    Enable(THICKNESS, isSet(Thickness));
    Enable(INDEX_MODE, options.setsIndexMode != 0);
    TellEndorserPage();
}

// The index mode prints on the paper in place of what the host has there. Without it the user chooses on the host's page.
void DevicePage::TellEndorserPage() {
    enum Control { DisableAll, NoticeFrame, NoticeIcon, NoticeText };
    static constexpr HostControl table[] = {{"ENDORSER_DISABLE_ALL", "ENDORSER_PROP_DISABLE_ALL"},
                                            {"ENDORSER_NOTIFY_FRAME", "ENDORSER_PROP_NOTIFY_FRAME"},
                                            {"ENDORSER_NOTIFY_ICON", "ENDORSER_PROP_NOTIFY_ICON"},
                                            {"ENDORSER_NOTIFY_EDIT", "ENDORSER_PROP_NOTIFY_EDIT"}};
    constexpr DWORD searchLines = 2, stepLines = 1024;
    const std::vector<HWND> host = FindHostControls(GetParent(Window()), table, log_, searchLines);
    if (host.empty()) return;
    const bool isIndexed = options.setsIndexMode != 0;
    // The host's box is cleared only if this page had ticked it before, so a tick of the host's
    // own survives while the index mode stays off. The exchange has to stand on the left: behind a
    // true isIndexed it would be skipped, and switching off later wouldn't clear the box.
    if (std::exchange(isEndorserOff_, isIndexed) || isIndexed)
        SendMessage(host[DisableAll], BM_SETCHECK, isIndexed, 0);
    SetWindowText(host[NoticeText], Text(TEXT_NO_ENDORSER).c_str());
    SendMessage(host[NoticeIcon], STM_SETICON, static_cast<WPARAM>(LoadIcon(0, IDI_INFORMATION)), 0);
    for (const Control control : {NoticeFrame, NoticeIcon, NoticeText})
        ShowWindow(host[control], isIndexed ? SW_SHOW : SW_HIDE);
    log_.Write(stepLines, "SetEndoPage IndexMode=%ld", {isIndexed});
}

void DevicePage::OnChange(int) {
    EnableChoices();
}

void DevicePage::OnClick(int control) {
    for (const PanelBox& panel : panelBoxes) {
        // Sends this one option at once, with its panel mode, as the page has it now. The options
        // themselves don't change, so the page isn't marked.
        if (control == panel.send)
            SetWithPanelMode(driver_.TellingAs(Told::OfButtons), options, panel.option);
        if (control != panel.box) continue;
        options.panelModes[panel.option] =
            PanelModeOf(static_cast<LONG>(SendMessage(Item(panel.box), BM_GETCHECK, 0, 0)));
        EnableChoices();
        MarkChanged();
    }
}

// Offers the message to each number until one takes it; true then ends its handling. The value is
// copied into options at once, so a send button that is clicked next sends what the bar shows.
bool DevicePage::OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT&) {
    for (Number& number : numbers_) {
        if (!number.box.Receive(message, wParam, lParam)) continue;
        options[number.option] = number.box.Get();
        MarkChanged();
        return true;
    }
    return false;
}
