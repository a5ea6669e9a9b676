#include "options/otter/popups.h"

#include <algorithm>

#include "options/otter/resource.h"
#include "options/shared/dialog.h"
#include "options/shared/number_box.h"

namespace {

class Popup : public OptionDialog {
  public:
    Popup(UINT number, const PopupPlace& place) : OptionDialog(number), place_(place) {}
    bool RunOver() { return Run(place_.owner) == IDOK; }

  protected:
    void OnOpen() override {
        SetWindowPos(Window(), 0, place_.corner.x, place_.corner.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    }

  private:
    const PopupPlace place_;
};

class ChoicePopup final : public Popup {
  public:
    ChoicePopup(const PopupPlace& place, const std::vector<std::string>& lines, LONG line)
        : Popup(POPUP_CHOICE, place), line(line), lines_(lines) {
        Bind({{POPUP_LIST, &this->line}});
    }
    LONG line;

  private:
    void OnOpen() override {
        Popup::OnOpen();
        SetChoices(POPUP_LIST, lines_);
        PostMessage(Item(POPUP_LIST), CB_SHOWDROPDOWN, TRUE, 0);  // once it can be seen
    }
    bool OnMessage(UINT message, WPARAM wParam, LPARAM, LRESULT&) override {
        const auto is = [&](int event) {
            return message == WM_COMMAND && LOWORD(wParam) == POPUP_LIST && HIWORD(wParam) == event;
        };
        if (is(CBN_SELENDCANCEL) && !isChosen_) Close(IDCANCEL);
        if (!is(CBN_SELENDOK)) return false;
        isChosen_ = true;
        Take();
        Close(IDOK);
        return true;
    }

    bool isChosen_ = false;
    const std::vector<std::string>& lines_;
};

class NumberPopup final : public Popup {
  public:
    NumberPopup(const PopupPlace& place, const NumberBox::Range& range, LONG number)
        : Popup(POPUP_NUMBER, place), number(number), range_(range) {}
    LONG number;

  private:
    void OnOpen() override {
        Popup::OnOpen();
        box_.Attach(Window(), POPUP_BAR, POPUP_FIELD, range_);
    }
    void OnShown() override { box_.Set(number); }
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT&) override {
        if (!box_.Receive(message, wParam, lParam)) return false;
        number = box_.Get();
        return true;
    }

    const NumberBox::Range range_;
    NumberBox box_;
};

class RatioDialog final : public OptionDialog {
  public:
    explicit RatioDialog(const SideRatios& ratios)
        : OptionDialog(DIALOG_RATIO), ratios(ratios), isChecked_(ratios.largest != 0) {
        Bind({{RATIO_CHECK, &isChecked_}});
        if (!isChecked_) this->ratios = papers[0].ratios;
    }
    SideRatios ratios;

  private:
    struct Paper {
        int button;
        SideRatios ratios;
    };
    static constexpr Paper papers[] = {
        {RATIO_DIN, {155, 127}}, {RATIO_LETTER, {142, 116}}, {RATIO_LEGAL, {181, 148}}};

    void OnOpen() override {
        const NumberBox::Range range{.smallest = 100, .largest = 999, .isHundredths = true};
        largest_.Attach(Window(), RATIO_LARGEST_BAR, RATIO_LARGEST, range);
        smallest_.Attach(Window(), RATIO_SMALLEST_BAR, RATIO_SMALLEST, range);
    }
    void OnShown() override {
        largest_.Set(ratios.largest);
        smallest_.Set(ratios.smallest);
        OnChange(RATIO_CHECK);
    }
    void OnChange(int) override {
        for (const int control : {RATIO_LARGEST_BAR, RATIO_LARGEST, RATIO_SMALLEST_BAR, RATIO_SMALLEST,
                                  RATIO_DIN, RATIO_LETTER, RATIO_LEGAL})
            Enable(control, isChecked_);
    }
    void OnClick(int control) override {
        for (const Paper& paper : papers) {
            if (paper.button != control) continue;
            ratios = paper.ratios;
            OnShown();
        }
    }
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT&) override {
        const bool isLargest = largest_.Receive(message, wParam, lParam);
        if (!isLargest && !smallest_.Receive(message, wParam, lParam)) return false;
        (isLargest ? ratios.largest : ratios.smallest) = (isLargest ? largest_ : smallest_).Get();
        return true;
    }
    bool OnApply() override {
        if (ratios.largest < ratios.smallest) std::swap(ratios.largest, ratios.smallest);
        if (!isChecked_) ratios = {};
        return true;
    }

    bool isChecked_;
    NumberBox largest_, smallest_;
};

}  // namespace

std::optional<LONG> ChooseLine(const PopupPlace& place, const std::vector<std::string>& lines, LONG line) {
    ChoicePopup popup(place, lines, line);
    if (!popup.RunOver()) return {};
    return popup.line;
}

std::optional<LONG> ChooseNumber(const PopupPlace& place, LONG smallest, LONG largest, LONG number) {
    NumberPopup popup(place, {.smallest = smallest, .largest = largest}, number);
    if (!popup.RunOver()) return {};
    return popup.number;
}

std::optional<SideRatios> ChooseRatios(HWND owner, SideRatios ratios) {
    RatioDialog dialog(ratios);
    if (dialog.Run(owner) != IDOK) return {};
    return dialog.ratios;
}
