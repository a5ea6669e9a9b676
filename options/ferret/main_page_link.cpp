#include "options/ferret/main_page_link.h"

#include "options/shared/host_controls.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/window/message.h"
#include "platform/window/window.h"

namespace {

constexpr DWORD controlLines = 2, valueLines = 1024;

constexpr HostControl controls[] = {{"BRIGHT_NUM_PANEL", "BRIGHT_NUM_PANEL"},
                                    {"BRIGHT_NUM_FRAME", "BRIGHT_NUM_FRAME"},
                                    {"BRIGHT_NUM_F_TITLE", "BRIGHT_NUM_F_TITLE"},
                                    {"BRIGHT_NUM_F_SLID", "BRIGHT_NUM_F_SLID"},
                                    {"BRIGHT_NUM_F", "BRIGHT_NUM_F"},
                                    {"BRIGHT_NUM_B_TITLE", "BRIGHT_NUM_B_TITLE"},
                                    {"BRIGHT_NUM_B_SLID", "BRIGHT_NUM_B_SLID"},
                                    {"BRIGHT_NUM_B", "BRIGHT_NUM_B"},
                                    {"CONTRA_NUM_PANEL", "CONTRA_NUM_PANEL"},
                                    {"CONTRA_NUM_FRAME", "CONTRA_NUM_FRAME"},
                                    {"CONTRA_NUM_F_TITLE", "CONTRA_NUM_F_TITLE"},
                                    {"CONTRA_NUM_F_SLID", "CONTRA_NUM_F_SLID"},
                                    {"CONTRA_NUM_F", "CONTRA_NUM_F"},
                                    {"CONTRA_NUM_B_TITLE", "CONTRA_NUM_B_TITLE"},
                                    {"CONTRA_NUM_B_SLID", "CONTRA_NUM_B_SLID"},
                                    {"CONTRA_NUM_B", "CONTRA_NUM_B"},
                                    {"BRIGHT_NUM_REVERSE", "BRIGHT_NUM_REVERSE", false},
                                    {"CONTRA_NUM_REVERSE", "CONTRA_NUM_REVERSE", false}};

LONG Ask(HWND slider, UINT message) {
    return static_cast<LONG>(SendMessage(slider, message, 0, 0));
}

}  // namespace

const MainPageLink::Place MainPageLink::brightness = {"Brightness [%ld,%ld] = %ld", 3, 6, 16};
const MainPageLink::Place MainPageLink::contrast = {"Contrast   [%ld,%ld] = %ld", 11, 14, 17};

void MainPageLink::Connect(HWND sheet) {
    controls_ = FindHostControls(sheet, controls, log_, controlLines);
    if (controls_.empty()) return;
    log_.Write(valueLines, "Connect MainPage   Side  %s", {side_ ? "Back" : "Front"});
    const std::pair<const char*, LONG> lines[] = {
        {"m_bMainInit              %ld", 1},
        {"m_bMainContrastEnabled   %ld", IsWindowEnabled(SliderOf(contrast))},
        {"m_bMainBrightnessEnabled %ld", IsWindowEnabled(SliderOf(brightness))},
        {"m_bBrightnessInvers      %ld", IsReversed(brightness)},
        {"m_bContrastInvers        %ld", IsReversed(contrast)},
        {"m_iMainOffT              %ld", Ask(SliderOf(brightness), TBM_GETRANGEMIN)},
        {"m_iMainOffC              %ld", Ask(SliderOf(contrast), TBM_GETRANGEMIN)},
        {"m_iInitContrast          %ld", Ask(SliderOf(contrast), TBM_GETPOS)},
        {"m_iInitThreshold         %ld", Ask(SliderOf(brightness), TBM_GETPOS)}};
    for (const auto& [line, value] : lines) log_.Write(valueLines, line, {value});
    constexpr std::size_t frontContrast = 12, backContrast = 15;
    log_.Write(valueLines, "EditField Contrastr      %s ",
               {WindowText(controls_[side_ ? backContrast : frontContrast])});
}

HWND MainPageLink::SliderOf(const Place& place) const {
    return controls_[side_ ? place.back : place.front];
}

bool MainPageLink::IsReversed(const Place& place) const {
    return controls_[place.reverse] &&
           SendMessage(controls_[place.reverse], BM_GETCHECK, 0, 0) == BST_CHECKED;
}

std::optional<MainPageLink::Slider> MainPageLink::Read(const Place& place) const {
    if (controls_.empty() || !IsWindowEnabled(SliderOf(place))) return {};
    const HWND slider = SliderOf(place);
    const LONG first = Ask(slider, TBM_GETRANGEMIN), largest = Ask(slider, TBM_GETRANGEMAX) - first;
    const LONG position = Ask(slider, TBM_GETPOS) - first;
    const Slider result = {0, largest, IsReversed(place) ? largest - position : position};
    log_.Write(valueLines, "Get MainPage %s", {side_ ? "Back" : "Front"});
    Tell(place, result);
    return result;
}

void MainPageLink::Write(const Place& place, LONG value) {
    if (controls_.empty() || !IsWindowEnabled(SliderOf(place))) return;
    const HWND slider = SliderOf(place);
    const LONG first = Ask(slider, TBM_GETRANGEMIN), last = Ask(slider, TBM_GETRANGEMAX);
    const LONG position = IsReversed(place) ? last - value : first + value;
    if (position == Ask(slider, TBM_GETPOS)) return;
    log_.Write(valueLines, "Set MainPage %s", {side_ ? "Back" : "Front"});
    Tell(place, {0, last - first, value});
    SendMessage(slider, TBM_SETPOS, TRUE, position);
    // As if the user had moved it, so that the host hears of it.
    SendMessage(GetParent(slider), WM_HSCROLL, static_cast<WPARAM>(SB_THUMBPOSITION | position << 16),
                slider);
}

void MainPageLink::Tell(const Place& place, const Slider& slider) const {
    log_.Write(valueLines, place.line, {slider.smallest, slider.largest, slider.value});
}
