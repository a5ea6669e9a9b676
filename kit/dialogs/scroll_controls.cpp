// Scroll bars and sliders: they show where a value stands among its choices.
#include <algorithm>
#include <cstdlib>

#include "kit/dialogs/choice_items.h"
#include "kit/dialogs/control_classes.h"
#include "platform/controls/common_controls.h"
#include "platform/window/input.h"

namespace {

// Scroll bars and sliders let the user move through the choices of a setting by index. ShowValue
// looks up the current value's index and hands it with the count to ShowItem, which sets range and
// thumb of the inner window. The way back starts with WM_HSCROLL or WM_VSCROLL: StepOf describes
// the request, StepThrough turns it into a new index, and that choice's text is stored inside
// Change. The setting holds the value, and the thumb merely follows it. Both ways ask CanChange
// first, because more than one choice implies that tag_ is set.
class ScrollControl : public SDKCustCtrlC {
  protected:
    using SDKCustCtrlC::SDKCustCtrlC;

    virtual void ShowItem(int item, int count) = 0;
    virtual ScrollStep StepOf(int request, int count) const = 0;

    int GetCount() const { return tag_ ? tag_->GetChoice().GetCount() : 0; }
    bool CanChange() override { return IsUsable() && GetCount() > 1; }

    void ShowValue() override {
        if (CanChange())
            ShowItem(FindValue(*tag_, text_.mask).value_or(0), GetCount());
        else
            ShowWhileOff();
    }
    virtual void ShowWhileOff() { ShowItem(0, 1); }  // it has nowhere to go

    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message != WM_HSCROLL && message != WM_VSCROLL)
            return SDKCustCtrlC::OnMessage(message, wParam, lParam);
        if (CanChange()) Scroll(LOWORD(wParam));
        return 0;
    }

    void Scroll(int request) {
        const auto item = FindValue(*tag_, text_.mask);
        // A value that is none of the choices has no place to step from, so scrolling leaves it
        // alone, although ShowValue puts the thumb at 0 for it.
        if (!item) return;
        const int count = GetCount(), next = StepThrough(*item, count, StepOf(request, count));
        // At either end the step may lead back to the same index; then nothing is written and no
        // change begins.
        if (next != *item) Change([&] { SetValueText(tag_->GetChoiceText(next, text_.mask)); });
    }
};

// The direction is just a style bit for CreateInner; SB_CTL addresses the inner window itself,
// whichever way it lies.
template <DWORD direction>
class ScrollBarControl final : public ScrollControl {
  public:
    using ScrollControl::ScrollControl;

  private:
    HWND CreateInner() override { return MakeInner("SCROLLBAR", direction, 0, 0); }

    void ShowItem(int item, int count) override {
        const SCROLLINFO info{.fMask = SIF_RANGE | SIF_POS, .nMax = count - 1, .nPos = item};
        SetScrollInfo(inner_, SB_CTL, &info, TRUE);
        EnableScrollBar(inner_, SB_CTL, count > 1 ? ESB_ENABLE_BOTH : ESB_DISABLE_BOTH);
    }

    ScrollStep StepOf(int request, int count) const override {
        SCROLLINFO info{.fMask = SIF_TRACKPOS};
        GetScrollInfo(inner_, SB_CTL, &info);
        // A page is a tenth of the choices, but at least one: 45 choices give 4, and 7 give 1,
        // since a page of 0 would not move.
        return {.request = request, .thumb = info.nTrackPos, .page = std::max(count / 10, 1), .first = 1};
    }
};

// "CustomGamma,10,10": page and tick distance in choices, then the length of the thumb in pixels.
class SDKHSliderC final : public ScrollControl {
  public:
    using ScrollControl::ScrollControl;

  private:
    void ParseText(const std::string& text) override {
        const std::vector<std::string> items = SplitControlText(text, 4);
        const auto number = [&](std::size_t item) {
            // Missing parts count as 0, which leaves the decision to OnCreated:
            // "CustomGamma,10,10" sets page and ticks to 10 and keeps the trackbar's own thumb
            // length.
            return item < items.size() ? std::atoi(items[item].c_str()) : 0;  // blanks may come first
        };
        text_ = ParseControlText(items[0]);
        page_ = number(1);
        ticks_ = number(2);
        thumb_ = number(3);
    }

    HWND CreateInner() override {
        // The low word holds the styles that belong to the control class, so the dialog template
        // can choose them. TBS_FIXEDLENGTH is needed for TBM_SETTHUMBLENGTH to work.
        const DWORD style = static_cast<DWORD>(GetWindowLong(window_, GWL_STYLE)) & 0xFFFF & ~TBS_VERT;
        return MakeInner("msctls_trackbar32", style | TBS_FIXEDLENGTH, 0, 0);
    }

    void OnCreated() override {
        // Without a page of its own the slider takes a tenth of the way from first to last: 101
        // choices give 10, 5 give 1.
        if (page_ <= 0) page_ = std::max((GetCount() - 1) / 10, 1);
        SendMessage(inner_, TBM_SETPAGESIZE, 0, page_);
        if (ticks_ > 0) SendMessage(inner_, TBM_SETTICFREQ, static_cast<WPARAM>(ticks_), 0);
        if (thumb_ > 0) SendMessage(inner_, TBM_SETTHUMBLENGTH, static_cast<WPARAM>(thumb_), 0);
        // Only a popup slider goes on from here; one that sits in a dialog takes neither focus nor
        // mouse.
        if (!(static_cast<DWORD>(GetWindowLong(window_, GWL_STYLE)) & WS_POPUP)) return;
        WatchInner();
        before_ = SetFocus(inner_);
        SetCapture(inner_);
    }

    void Close() const {
        // Copied first, so that no member is read once the window is destroyed. Callers must not
        // touch the object after Close either.
        const HWND before = before_;
        DestroyWindow(window_);
        SetFocus(before);
    }

    // One that dropped down from an edit has the mouse until Escape, Enter, Tab or a click elsewhere.
    LRESULT OnInnerMessage(UINT message, WPARAM wParam, LPARAM lParam) override {
        const bool closesByKey =
            message == WM_KEYDOWN && (wParam == VK_ESCAPE || wParam == VK_RETURN || wParam == VK_TAB);
        // Alt with an arrow key arrives as WM_SYSKEYDOWN.
        const bool closesByArrow = message == WM_SYSKEYDOWN && (wParam == VK_UP || wParam == VK_DOWN);
        if (closesByKey || closesByArrow || (message == WM_LBUTTONDOWN && !IsInside(lParam)))
            return Close(), 0;
        if (message == WM_MOUSEMOVE && !(wParam & MK_LBUTTON)) return 0;  // it would take us for dragging
        const LRESULT answer = SDKCustCtrlC::OnInnerMessage(message, wParam, lParam);
        // The trackbar gives up the mouse when the button is released, so it is captured again
        // after the base class has passed the message on. Otherwise a click elsewhere would no
        // longer arrive here.
        if (message == WM_LBUTTONUP) SetCapture(inner_);
        return answer;
    }

    bool IsInside(LPARAM place) const {
        RECT area;
        GetClientRect(inner_, &area);
        // With the mouse captured, places left of or above the slider are negative: the word
        // 0xFFFB means -5, not 65531.
        return PtInRect(&area,
                        {static_cast<std::int16_t>(LOWORD(place)), static_cast<std::int16_t>(HIWORD(place))});
    }

    // The number beside it is that of its thumb.
    void ShowWhileOff() override {
        // The range is that of the full choice here, not of GetChoice. With a mask, or when no
        // value is found, the thumb rests at 0 in a range of one.
        const auto item = tag_ && !text_.mask ? FindValueWhileOff(*tag_) : std::nullopt;
        ShowItem(item.value_or(0), item ? tag_->GetFullChoice().GetCount() : 1);
    }

    void ShowItem(int item, int count) override {
        const auto isNow = [&](UINT question, int value) {
            return SendMessage(inner_, question, 0, 0) == value;
        };
        // The range goes first because the trackbar clamps positions to it: moving from 5 choices
        // to 10, item 7 would end at 4.
        if (!isNow(TBM_GETRANGEMAX, count - 1)) SendMessage(inner_, TBM_SETRANGEMAX, FALSE, count - 1);
        if (!isNow(TBM_GETPOS, item)) SendMessage(inner_, TBM_SETPOS, TRUE, item);
    }

    ScrollStep StepOf(int request, int) const override {
        return {.request = request,
                .thumb = static_cast<int>(SendMessage(inner_, TBM_GETPOS, 0, 0)),
                .page = page_};
    }

    // In choices; fixed once OnCreated has run, even if the number of choices changes later.
    int page_ = 0;
    int ticks_ = 0;
    int thumb_ = 0;
    HWND before_ = 0;  // had the focus before we dropped down
};

}  // namespace

const ControlFactory MakeHScroll = MakeControl<ScrollBarControl<SBS_HORZ>>;
const ControlFactory MakeVScroll = MakeControl<ScrollBarControl<SBS_VERT>>;
const ControlFactory MakeHSlider = MakeControl<SDKHSliderC>;
