// msctls_progress32: how far something has come.
#include "platform/controls/classes.h"
#include "platform/controls/control.h"

namespace {

class Progress : public Control {
  public:
    using Control::Control;

  private:
    // The old limits come back packed as two 16-bit halves, so 0 to 100 is returned as 100 * 65536
    // = 6553600. Limits given in the wrong order are swapped, which keeps low_ <= high_, as
    // std::clamp in setPosition() requires.
    LRESULT setRange(int low, int high) {
        LRESULT before = MAKELONG(static_cast<DWORD>(low_), static_cast<DWORD>(high_));
        low_ = std::min(low, high);
        high_ = std::max(low, high);
        // The old position may lie outside the new limits, so it is clamped again; this also
        // redraws the bar.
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
        // With 0 to 100, position 95 and step 10, wanted is 105 and the bar goes on at 5. Exactly
        // 100 still counts as full. The divisor is at least 1, so an empty range doesn't divide by
        // zero.
        return setPosition(wanted > high_ ? low_ + (wanted - high_) % std::max(high_ - low_, 1) : wanted);
    }

    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override {
        switch (message) {
            case PBM_SETRANGE32: return setRange(static_cast<int>(wParam), static_cast<int>(lParam));
            case PBM_SETPOS: return setPosition(static_cast<int>(wParam));
            case PBM_GETPOS: return position_;
            case PBM_SETSTEP: return std::exchange(step_, static_cast<int>(wParam));
            case PBM_STEPIT: return step();
            default: return Control::answer(message, wParam, lParam);
        }
    }

    void paint(HDC dc) override {
        RECT area = client();
        paintGround(dc, WM_CTLCOLORSTATIC);
        DrawRounded(dc, area, 3, GetSysColor(COLOR_3DLIGHT), theme::BorderPale);
        const std::int64_t range = std::int64_t{high_} - low_;
        const int done =
            range > 0 ? static_cast<int>(Width(area) * (std::int64_t{position_} - low_) / range) : 0;
        area.right = area.left + done;
        if (done >= 4) DrawRounded(dc, area, 3, theme::Accent, theme::Accent);
    }

    int low_ = 0, high_ = 100, position_ = 0, step_ = 10;
};

}  // namespace

const ControlClass progressClass = DescribeControl<Progress>("msctls_progress32");
