/*
 * Lets the user pick one value in a small window: a line of a list, a number, a slider position, a
 * colour, a grey level or a pair of side ratios. The Choose functions at the end build a dialog on
 * the stack, run it until it closes and read the result from its public field; an empty optional
 * means that it was cancelled. The popups share a base that places them at the edited line and
 * takes a click elsewhere as OK. The grey and ratio dialogs are ordinary ones that also draw a
 * sample of the current value.
 */
#include "options/otter/popups.h"

#include <algorithm>

#include "options/otter/resource.h"
#include "options/shared/dialog.h"
#include "options/shared/languages.h"
#include "options/shared/number_box.h"
#include "platform/controls/common_controls.h"
#include "platform/dialogs/common_dialogs.h"
#include "platform/drawing/gdi_object.h"
#include "platform/drawing/rectangles.h"
#include "platform/window/input.h"

namespace {

// A small window over the edited line, with isOver_ as its one-way flag. The flag goes up on
// whichever path ends the popup first: End, or the OnApply and OnCancel handlers. An override of
// OnApply has to finish with Popup::OnApply, or the flag stays down on that path.
class Popup : public OptionDialog {
  public:
    Popup(UINT number, const PopupPlace& place) : OptionDialog(number), place_(place) {}
    bool RunOver() { return Run(place_.owner) == IDOK; }

  protected:
    void OnOpen() override {
        SetWindowPos(Window(), 0, place_.line.left, place_.line.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
        EnableWindow(GetAncestor(place_.owner, GA_ROOT), TRUE);  // a click there ends this
    }
    bool OnMessage(UINT message, WPARAM wParam, LPARAM, LRESULT&) override {
        // Losing the activation counts as OK, so what was entered is kept. Closing the window
        // takes the activation away too, and isOver_ keeps that from ending it a second time.
        if (message != WM_ACTIVATE || LOWORD(wParam) != WA_INACTIVE || isOver_) return false;
        End(IDOK);
        return true;
    }
    bool OnApply() override { return isOver_ = true; }
    bool OnCancel() override { return isOver_ = true; }
    void End(INT_PTR result) {
        // The flag is raised before anything else because Close, or a later notification, can lead
        // back here; the second call then returns without touching the result.
        if (std::exchange(isOver_, true)) return;
        Take();
        if (result == IDOK) OnApply();
        Close(result);
    }

    const PopupPlace place_;

  private:
    bool isOver_ = false;
};

class ChoicePopup final : public Popup {
  public:
    ChoicePopup(const PopupPlace& place, const std::vector<std::string>& lines, LONG line)
        : Popup(POPUP_CHOICE, place), line(line), lines_(lines) {
        // The parameter hides the field of the same name, so this-> is needed: the binding must
        // point at the field, which outlives the constructor.
        Bind({{POPUP_LIST, &this->line}});
    }
    LONG line;

  private:
    void OnOpen() override {
        Popup::OnOpen();
        Widen();
        SetChoices(POPUP_LIST, lines_);
        PostMessage(Item(POPUP_LIST), CB_SHOWDROPDOWN, TRUE, 0);  // once it can be seen
    }
    // Popup::OnMessage isn't called here, so a change of activation doesn't end this popup; the
    // list's own notifications do. After a choice, End(IDOK) has already raised isOver_, and the
    // cancel that follows has no effect.
    bool OnMessage(UINT message, WPARAM wParam, LPARAM, LRESULT&) override {
        const int event = message == WM_COMMAND && LOWORD(wParam) == POPUP_LIST ? HIWORD(wParam) : 0;
        if (event == CBN_SELENDOK) End(IDOK);
        if (event == CBN_SELENDCANCEL) End(IDCANCEL);  // also comes after a choice
        return event == CBN_SELENDOK || event == CBN_SELENDCANCEL;
    }

    // Over the whole line.
    void Widen() const {
        RECT area;
        GetWindowRect(Window(), &area);
        // Room for the line and two scroll bar widths. With a line of 200, scroll bars of 17 and a
        // window of 150, 200 + 34 - 150 = 84 is missing, and both the window and the list grow by
        // 84. A window that is wide enough is left as it is.
        const LONG missing = Width(place_.line) + 2 * GetSystemMetrics(SM_CXVSCROLL) - Width(area);
        if (missing <= 0) return;
        const RECT list = PlaceOf(POPUP_LIST);
        for (const auto& [window, before] : {std::pair(Window(), area), std::pair(Item(POPUP_LIST), list)})
            SetWindowPos(window, 0, 0, 0, Width(before) + missing, Height(before), SWP_NOMOVE | SWP_NOZORDER);
    }

    const std::vector<std::string>& lines_;
};

// A field alone: what is typed is put right when the user pauses or leaves.
class NumberPopup final : public Popup {
  public:
    NumberPopup(const PopupPlace& place, LONG smallest, LONG largest, LONG number)
        : Popup(POPUP_NUMBER, place), number(number), smallest_(smallest), largest_(largest) {}
    LONG number;

  private:
    static constexpr UINT_PTR pause = 1;

    void OnShown() override {
        SetText(POPUP_FIELD, std::to_string(number));
        SendMessage(Item(POPUP_FIELD), EM_SETSEL, 0, -1);
    }
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& answer) override {
        constexpr UINT pauseTime = 2000;
        // Setting a timer that is already running starts it afresh, so it fires 2000 ms after the
        // last change and not in the middle of typing.
        if (message == WM_COMMAND && LOWORD(wParam) == POPUP_FIELD && HIWORD(wParam) == EN_CHANGE)
            return SetTimer(Window(), pause, pauseTime, nullptr), true;
        if (message != WM_TIMER) return Popup::OnMessage(message, wParam, lParam, answer);
        // Windows timers repeat until they are killed, and one check per pause is enough. An empty
        // field reads as 0 here: with a range of 1 to 99 it is filled with 1, while with 0 to 99
        // it stays empty.
        KillTimer(Window(), pause);
        const LONG typed = TypedNumber(), inside = Limit(typed);
        if (inside != typed) SetText(POPUP_FIELD, std::to_string(inside));
        return true;
    }
    bool OnApply() override {
        // An empty field gives the smallest number if there is a range; without one, the number
        // the popup was opened with stays.
        const LONG none = smallest_ < largest_ ? smallest_ : number;
        number = GetText(POPUP_FIELD).empty() ? none : Limit(TypedNumber());
        return Popup::OnApply();
    }
    LONG TypedNumber() const { return static_cast<LONG>(std::atoll(GetText(POPUP_FIELD).c_str())); }
    // A range counts only if smallest_ is below largest_. Equal limits, such as 0 and 0, mean that
    // any number is accepted.
    LONG Limit(LONG typed) const {
        return smallest_ < largest_ ? std::clamp(typed, smallest_, largest_) : typed;
    }

    const LONG smallest_, largest_;
};

// Ends by itself when the user lets go of the slider after dragging it. Moves by key or by a click
// on the bar leave it open, so that they can be repeated.
class SliderPopup final : public Popup {
  public:
    SliderPopup(const PopupPlace& place, const NumberBox::Range& range, LONG number)
        : Popup(POPUP_SLIDER, place), number(number), range_(range) {}
    LONG number;

  private:
    void OnOpen() override {
        Popup::OnOpen();
        box_.Attach(Window(), POPUP_BAR, POPUP_SLIDER_FIELD, range_);
    }
    void OnShown() override { box_.Set(number); }
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& answer) override {
        // The box sees the message before the scroll handling below, so number is up to date when
        // End closes the popup.
        if (box_.Receive(message, wParam, lParam)) number = box_.Get();
        if (message != WM_HSCROLL) return Popup::OnMessage(message, wParam, lParam, answer);
        const WORD request = LOWORD(wParam);
        if (request == SB_ENDSCROLL && isDragged_) End(IDOK);
        // Remembers the kind of the last move, because SB_ENDSCROLL doesn't tell. SB_THUMBTRACK
        // followed by SB_ENDSCROLL closes the popup; SB_LINERIGHT followed by SB_ENDSCROLL
        // doesn't.
        if (request != SB_ENDSCROLL) isDragged_ = request == SB_THUMBTRACK || request == SB_THUMBPOSITION;
        return true;
    }

    const NumberBox::Range range_;
    NumberBox box_;
    bool isDragged_ = false;
};

// --- Dialogs ---

class GreyDialog final : public OptionDialog {
  public:
    explicit GreyDialog(LONG level) : OptionDialog(DIALOG_GREY), level(level) {}
    LONG level;

  private:
    void OnOpen() override { box_.Attach(Window(), GREY_BAR, GREY_LEVEL, {.smallest = 0, .largest = 255}); }
    void OnShown() override { box_.Set(level); }
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT&) override {
        // Multiplying repeats the level in the red, green and blue bytes: 128 is 0x80 and gives
        // 0x808080. This holds because the level stays within 0 to 255.
        if (message == WM_DRAWITEM) return DrawColour(lParam, level * 0x010101), true;
        if (!box_.Receive(message, wParam, lParam)) return false;
        level = box_.Get();
        InvalidateRect(Item(GREY_FIELD), nullptr, FALSE);
        return true;
    }

    NumberBox box_;
};

class RatioDialog final : public OptionDialog {
  public:
    explicit RatioDialog(const SideRatios& ratios)
        : OptionDialog(DIALOG_RATIO), ratios(ratios), isChecked_(ratios.largest != 0) {
        Bind({{RATIO_CHECK, &isChecked_}});
        // Without limits there is nothing to show, so the boxes start from the first paper and
        // hold usable numbers once the check box is ticked.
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
        const NumberBox::Range range{.smallest = 100,
                                     .largest = 9999,
                                     .isHundredths = true,
                                     .decimalSign = Text(TEXT_DECIMAL_SIGN)[0],
                                     .keepsLast = true};
        largest_.Attach(Window(), 0, RATIO_LARGEST, range);
        smallest_.Attach(Window(), 0, RATIO_SMALLEST, range);
        Reveal(RATIO_HELP, HasHelp());
    }
    void OnShown() override {
        largest_.Set(ratios.largest);
        smallest_.Set(ratios.smallest);
        OnChange(RATIO_CHECK);
    }
    // The control doesn't matter: everything is set again from isChecked_. That is why OnShown can
    // call this to bring a fresh dialog up to date.
    void OnChange(int) override {
        for (const int control : {RATIO_LARGEST_ARROWS, RATIO_LARGEST, RATIO_SMALLEST_ARROWS, RATIO_SMALLEST,
                                  RATIO_DIN, RATIO_LETTER, RATIO_LEGAL})
            Enable(control, isChecked_);
        Redraw();
    }
    void OnClick(int control) override {
        if (control == RATIO_HELP) ShowHelp();
        for (const Paper& paper : papers) {
            if (paper.button != control) continue;
            ratios = paper.ratios;
            OnShown();
        }
    }
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& answer) override {
        if (message == WM_DRAWITEM) return Draw(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)), true;
        if (message == WM_NOTIFY && reinterpret_cast<const NMHDR*>(lParam)->code == UDN_DELTAPOS) {
            Step(*reinterpret_cast<const NMUPDOWN*>(lParam));
            answer = TRUE;  // the arrows have no numbers of their own
            return true;
        }
        // The second box is offered the message only if the first one didn't take it.
        const bool isLargest = largest_.Receive(message, wParam, lParam),
                   isSmallest = !isLargest && smallest_.Receive(message, wParam, lParam);
        if (isLargest || isSmallest) TakeRatios();
        if (message == WM_COMMAND && HIWORD(wParam) == EN_KILLFOCUS) {
            const int left = LOWORD(wParam), other = left == RATIO_LARGEST ? RATIO_SMALLEST : RATIO_LARGEST;
            KeepOrder(GetFocus() == Item(other) ? left : other);
        }
        return isLargest || isSmallest;
    }

    void TakeRatios() {
        ratios = {largest_.Get(), smallest_.Get()};
        Redraw();
    }
    void Step(const NMUPDOWN& arrows) {
        constexpr LONG step = 10, highest = 1000;
        const bool isLargest = arrows.hdr.idFrom == RATIO_LARGEST_ARROWS;
        NumberBox& box = isLargest ? largest_ : smallest_;
        // The arrows stop at 1000, but a larger number that was typed isn't pulled down to it: 995
        // goes up to 1000, while 1500 stays on the way up and can still go down to 1490.
        box.Set(std::min(box.Get() + arrows.iDelta * step, std::max(box.Get(), highest)));
        KeepOrder(isLargest ? RATIO_LARGEST : RATIO_SMALLEST);
        TakeRatios();
    }
    // The one that counts stays; the other one follows.
    void KeepOrder(int counts) {
        // With 120 as largest and 150 as smallest, both become 120 if the largest counts,
        // otherwise both become 150. Equal numbers are in order.
        if (largest_.Get() >= smallest_.Get()) return;
        counts == RATIO_LARGEST ? smallest_.Set(largest_.Get()) : largest_.Set(smallest_.Get());
        TakeRatios();
    }
    bool OnApply() override {
        if (!isChecked_) {
            ratios = {};
        } else if (ratios.largest < ratios.smallest) {
            // Numbers can still be the wrong way round here if OK comes before KeepOrder has run,
            // so they are exchanged and the caller gets the larger one first.
            std::swap(ratios.largest, ratios.smallest);
        }
        return true;
    }

    // Two sheets of the same width: as long as they may be, and as short.
    void Redraw() const { InvalidateRect(Item(RATIO_SHEETS), nullptr, FALSE); }
    void Draw(const DRAWITEMSTRUCT& item) const {
        constexpr int space = 4;
        FillRect(item.hDC, &item.rcItem, static_cast<HBRUSH>(COLOR_BTNFACE + 1));
        const RECT area = Shrunk(item.rcItem, space, space);
        const SideRatios shown = isChecked_ ? ratios : SideRatios{100, 100};
        const LONG longest = std::max({shown.largest, shown.smallest, LONG{200}});
        // The width is chosen so that the longest sheet fits the height. In an area 120 high and
        // 100 wide, ratios of 155 and 127 count as 200 at the longest: the width is 120 * 100 /
        // 200 = 60, and the sheets are 93 and 76 high. Up to 200 the width therefore stays the
        // same and just the lengths change.
        const LONG width = std::min(Height(area) * 100 / longest, Width(area));
        const LONG left = area.left + (Width(area) - width) / 2;
        const auto drawSheet = [&](LONG ratio, int fill) {
            const RECT sheet = {left, area.top, left + width, area.top + width * ratio / 100};
            FillRect(item.hDC, &sheet, static_cast<HBRUSH>(fill + 1));
            FrameRect(item.hDC, &sheet, GetStockObject(isChecked_ ? BLACK_BRUSH : GRAY_BRUSH));
        };
        drawSheet(shown.largest, COLOR_WINDOW);
        // Drawn last, since both sheets start at the same corner and the longer one would cover
        // it.
        drawSheet(shown.smallest, isChecked_ ? COLOR_INFOBK : COLOR_WINDOW);
    }

    bool isChecked_;
    NumberBox largest_, smallest_;
};

// Hook of the colour dialog: moves it to the right of the edited line as it opens. The line's
// rectangle comes by address through lCustData, and returning 0 leaves the messages to the dialog
// itself.
UINT_PTR StandBeside(HWND dialog, UINT message, WPARAM, LPARAM lParam) {
    if (message != WM_INITDIALOG) return 0;
    const auto& line =
        *reinterpret_cast<const RECT*>(reinterpret_cast<const CHOOSECOLOR*>(lParam)->lCustData);
    SetWindowPos(dialog, 0, line.right, line.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    return 0;
}

}  // namespace

std::optional<LONG> ChooseLine(const PopupPlace& place, const std::vector<std::string>& lines, LONG line) {
    ChoicePopup popup(place, lines, line);
    if (!popup.RunOver()) return {};
    return popup.line;
}

std::optional<LONG> ChooseNumber(const PopupPlace& place, LONG smallest, LONG largest, LONG number) {
    NumberPopup popup(place, smallest, largest, number);
    if (!popup.RunOver()) return {};
    return popup.number;
}

std::optional<LONG> ChooseBySlider(const PopupPlace& place, LONG smallest, LONG largest, LONG number) {
    SliderPopup popup(place, {.smallest = smallest, .largest = largest}, number);
    if (!popup.RunOver()) return {};
    return popup.number;
}

std::optional<LONG> ChooseColourBeside(const PopupPlace& place, LONG colour) {
    // Static, so the colours the user mixes are still there the next time the dialog opens while
    // the program runs.
    static COLORREF mixed[16] = {};
    CHOOSECOLOR choice;
    choice.hwndOwner = place.owner;
    choice.rgbResult = static_cast<COLORREF>(colour) & 0xFFFFFF;
    choice.lpCustColors = mixed;
    choice.Flags = CC_RGBINIT | CC_FULLOPEN | CC_ENABLEHOOK;
    // A pointer to the caller's rectangle is enough, as ChooseColor doesn't return until the
    // dialog is closed.
    choice.lCustData = reinterpret_cast<LPARAM>(&place.line);
    choice.lpfnHook = &StandBeside;
    if (!ChooseColor(&choice)) return {};
    return static_cast<LONG>(choice.rgbResult);
}

std::optional<LONG> ChooseGrey(HWND owner, LONG level) {
    GreyDialog dialog(level);
    if (dialog.Run(owner) != IDOK) return {};
    return dialog.level;
}

void DrawColour(LPARAM drawItem, LONG colour) {
    const auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(drawItem);
    const GdiObject brush(CreateSolidBrush(static_cast<COLORREF>(colour) & 0xFFFFFF));
    FillRect(item.hDC, &item.rcItem, brush);
    // DrawEdge wants a rectangle it may change, and the one in the item is const here, hence the
    // copy.
    RECT edge = item.rcItem;
    DrawEdge(item.hDC, &edge, EDGE_SUNKEN, BF_RECT);
}

std::optional<SideRatios> ChooseRatios(HWND owner, SideRatios ratios) {
    RatioDialog dialog(ratios);
    if (dialog.Run(owner) != IDOK) return {};
    return dialog.ratios;
}
