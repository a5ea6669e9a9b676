// msctls_progress32: how far something has come.
#include "platform/controls/classes.h"
#include "platform/controls/control.h"

namespace {

constexpr int marqueeSteps = 40;

class Progress : public Control {
  public:
    using Control::Control;

  private:
    LRESULT setRange(int low, int high) {
        LRESULT before = MAKELONG(static_cast<DWORD>(low_), static_cast<DWORD>(high_));
        low_ = std::min(low, high);
        high_ = std::max(low, high);
        setPosition(position_);
        return before;
    }

    int setPosition(int position) {
        int before = std::exchange(position_, std::clamp(position, low_, high_));
        redraw();
        return before;
    }

    // One step past the end begins again.
    int step() {
        int wanted = position_ + step_;
        return setPosition(wanted > high_ ? low_ + (wanted - high_) % std::max(high_ - low_, 1) : wanted);
    }

    void ticked(UINT_PTR) override {
        marquee_ = (marquee_ + 1) % marqueeSteps;
        redraw();
    }

    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override {
        switch (message) {
            case PBM_SETRANGE: return setRange(LOWORD(lParam), HIWORD(lParam));
            case PBM_SETRANGE32: return setRange(static_cast<int>(wParam), static_cast<int>(lParam));
            case PBM_GETRANGE: return wParam ? low_ : high_;
            case PBM_SETPOS: return setPosition(static_cast<int>(wParam));
            case PBM_DELTAPOS: return setPosition(position_ + static_cast<int>(wParam));
            case PBM_GETPOS: return position_;
            case PBM_SETSTEP: return std::exchange(step_, static_cast<int>(wParam));
            case PBM_STEPIT: return step();
            case PBM_SETMARQUEE:
                wParam ? SetTimer(window(), 1, lParam ? static_cast<UINT>(lParam) : 30, nullptr)
                       : KillTimer(window(), 1);
                return TRUE;
            default: return Control::answer(message, wParam, lParam);
        }
    }

    void paint(HDC dc) override {
        RECT area = client();
        paintGround(dc, WM_CTLCOLORSTATIC);
        DrawRounded(dc, area, 3, GetSysColor(COLOR_3DLIGHT), theme::BorderPale);
        bool vertical = has(PBS_VERTICAL);
        int length = vertical ? Height(area) : Width(area);
        int from = 0;
        std::int64_t range = std::int64_t{high_} - low_;
        int to = range > 0 ? static_cast<int>(length * (std::int64_t{position_} - low_) / range) : 0;
        if (has(PBS_MARQUEE)) {
            from = length * marquee_ / marqueeSteps;
            to = std::min(from + length / 4, length);
        }
        if (to - from < 4) return;
        RECT done = vertical ? RECT{area.left, area.bottom - to, area.right, area.bottom - from}
                             : RECT{area.left + from, area.top, area.left + to, area.bottom};
        DrawRounded(dc, done, 3, theme::Accent, theme::Accent);
    }

    int low_ = 0, high_ = 100, position_ = 0, step_ = 10;
    int marquee_ = 0;
};

}  // namespace

const ControlClass progressClass = DescribeControl<Progress>("msctls_progress32");
