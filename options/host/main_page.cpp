/*
 * Keeps the sliders and number fields of two tones in step with the values in tones, which all the
 * handlers share. The constructor binds the fields to these values, and OnOpen marks the controls
 * and sets the slider ranges. A typed number or a click moves the sliders through ShowSliders, and
 * a moved slider comes back through OnMessage. OnApply brings the values into range before the
 * callback gets the page.
 */
#include "options/host/main_page.h"

#include <algorithm>

#include "options/host/resource.h"
#include "platform/controls/common_controls.h"

namespace {

enum ToneControl {
    Frame,
    Panel,
    FrontTitle,
    FrontSlider,
    FrontField,
    BackTitle,
    BackSlider,
    BackField,
    Reverse,
    toneControls
};
// Both lists go by position, this one in the order of ToneControl: the front slider of the first
// tone gets BRIGHT_NUM_F_SLID.
constexpr const char* propertyEnds[toneControls] = {"FRAME",   "PANEL",  "F_TITLE", "F_SLID", "F",
                                                    "B_TITLE", "B_SLID", "B",       "REVERSE"};
constexpr const char* propertyStarts[] = {"BRIGHT_NUM_", "CONTRA_NUM_"};

int ControlOf(std::size_t tone, int control) {
    // The back slider of the second tone is 1100 + 20 + 6 = 1126. Twenty numbers for each tone
    // leave room for its nine controls.
    return 1100 + 20 * static_cast<int>(tone) + control;
}
int SliderOf(std::size_t tone, std::size_t side) {
    return ControlOf(tone, side ? BackSlider : FrontSlider);
}

}  // namespace

MainPage::MainPage(std::function<void(const MainPage&)> applied)
    : OptionDialog(PAGE_MAIN), applied_(std::move(applied)) {
    // The bindings point into tones, so the page must stay where it is while they are in use.
    std::vector<Binding> bindings;
    for (std::size_t tone = 0; tone < tones.size(); ++tone) {
        bindings.push_back({ControlOf(tone, FrontField), &tones[tone].sides[0]});
        bindings.push_back({ControlOf(tone, BackField), &tones[tone].sides[1]});
    }
    Bind(std::move(bindings));
}

void MainPage::OnOpen() {
    for (std::size_t tone = 0; tone < tones.size(); ++tone) {
        for (int control = 0; control < toneControls; ++control)
            SetProp(Item(ControlOf(tone, control)),
                    (std::string(propertyStarts[tone]) + propertyEnds[control]).c_str(), 1);
        for (const std::size_t side : {0U, 1U})
            SendMessage(Item(SliderOf(tone, side)), TBM_SETRANGEMAX, TRUE, tones[tone].largest);
    }
}

void MainPage::OnShown() {
    ShowSliders();
}

void MainPage::ShowSliders() {
    for (std::size_t tone = 0; tone < tones.size(); ++tone) {
        for (const std::size_t side : {0U, 1U}) {
            LONG& value = tones[tone].sides[side];
            // The value is a reference, so a number out of range is corrected in tones too, not
            // just on the slider.
            value = std::clamp<LONG>(value, 0, tones[tone].largest);
            SendMessage(Item(SliderOf(tone, side)), TBM_SETPOS, TRUE,
                        tones[tone].isReversed ? tones[tone].largest - value : value);
        }
    }
}

void MainPage::OnChange(int) {
    ShowSliders();
}

void MainPage::OnClick(int control) {
    for (std::size_t tone = 0; tone < tones.size(); ++tone)
        if (control == ControlOf(tone, Reverse)) tones[tone].isReversed = IsChecked(control);
    ShowSliders();
}

bool MainPage::OnMessage(UINT message, WPARAM, LPARAM lParam, LRESULT&) {
    if (message != WM_HSCROLL) return false;
    const HWND slider = static_cast<HWND>(lParam);
    for (std::size_t tone = 0; tone < tones.size(); ++tone) {
        for (const std::size_t side : {0U, 1U}) {
            if (slider != Item(SliderOf(tone, side))) continue;
            const LONG position = static_cast<LONG>(SendMessage(slider, TBM_GETPOS, 0, 0));
            // Reversal concerns only the slider: at position 185 of 255 the stored value is 70,
            // just as ShowSliders puts 70 at 185.
            tones[tone].sides[side] = tones[tone].isReversed ? tones[tone].largest - position : position;
        }
    }
    Show();
    MarkChanged();
    return true;
}

bool MainPage::OnApply() {
    ShowSliders();
    applied_(*this);
    return true;
}
