// msctls_trackbar32: a thumb on a scale. Tells its parent with WM_HSCROLL or WM_VSCROLL.
#include <algorithm>
#include <cmath>

#include "platform/controls/classes.h"
#include "platform/controls/control.h"

namespace {

constexpr int usualThumb = 20;  // its length; it is half as wide
constexpr int trackWidth = 4;
constexpr int tickLength = 4;

class Trackbar : public Control {
  public:
    using Control::Control;

  private:
    bool vertical() const { return has(TBS_VERT); }
    int page() const { return page_ > 0 ? page_ : std::max((high_ - low_) / 5, 1); }

    void setRange(int low, int high) {
        low_ = low;
        high_ = std::max(low, high);
        position_ = std::clamp(position_, low_, high_);
        redraw();
    }

    void moveTo(int position, WORD request) {
        position = std::clamp(position, low_, high_);
        if (position == position_) return;
        position_ = position;
        redraw();
        tell(request);
    }

    void tell(WORD request) const {
        bool thumb = request == TB_THUMBPOSITION || request == TB_THUMBTRACK;
        SendMessage(parent(), vertical() ? WM_VSCROLL : WM_HSCROLL,
                    static_cast<WPARAM>(MAKELPARAM(request, thumb ? static_cast<DWORD>(position_) : 0)),
                    window());
    }

    // --- Places, measured along the scale ---

    int thumbLength() const { return std::min(thumb_, std::max(across(client()) - 2, 8)); }
    int thumbWidth() const { return std::max(thumbLength() / 2, 8) | 1; }
    int along(const RECT& area) const { return vertical() ? Height(area) : Width(area); }
    int across(const RECT& area) const { return vertical() ? Width(area) : Height(area); }
    int way() const { return std::max(along(client()) - thumbWidth(), 1); }
    int middleOf(int position) const {
        double share =
            high_ > low_ ? (static_cast<double>(position) - low_) / (static_cast<double>(high_) - low_) : 0;
        return thumbWidth() / 2 + static_cast<int>(std::lround(share * way()));
    }
    RECT across(int from, int to, int top, int bottom) const {
        return vertical() ? RECT{top, from, bottom, to} : RECT{from, top, to, bottom};
    }
    // Where the thumb's middle line is: ticks need room beside it.
    int axis() const {
        int room = across(client());
        if (has(TBS_BOTH) || has(TBS_NOTICKS)) return room / 2;
        return thumbLength() / 2 + 1;
    }
    RECT thumbPlace() const {
        int middle = middleOf(position_), top = axis() - thumbLength() / 2;
        return across(middle - thumbWidth() / 2, middle + thumbWidth() / 2 + 1, top, top + thumbLength());
    }
    RECT channelPlace() const {
        return across(thumbWidth() / 2, along(client()) - thumbWidth() / 2, axis() - trackWidth / 2,
                      axis() + trackWidth / 2);
    }

    // --- Mouse and keys ---

    void pressed(const MouseEvent& event) override {
        takeFocus();
        RECT thumb = thumbPlace();
        int at = vertical() ? event.at.y : event.at.x;
        if (Contains(thumb, event.at)) {
            grip_ = at - middleOf(position_);
            capture();
            redraw();
        } else {
            bool back = at < middleOf(position_);
            moveTo(position_ + (back ? -page() : page()), back ? TB_PAGEUP : TB_PAGEDOWN);
            tell(TB_ENDTRACK);
        }
    }

    void dragged(const MouseEvent& event) override {
        int at = (vertical() ? event.at.y : event.at.x) - grip_ - thumbWidth() / 2;
        moveTo(low_ + static_cast<int>(std::lround((static_cast<double>(high_) - low_) * at / way())),
               TB_THUMBTRACK);
    }

    void released(const MouseEvent&) override {
        if (!captured()) return;
        release();
        tell(TB_THUMBPOSITION);
        tell(TB_ENDTRACK);
    }

    bool keyPressed(int key) override {
        switch (key) {
            case VK_LEFT:
            case VK_UP: moveTo(position_ - 1, TB_LINEUP); break;
            case VK_RIGHT:
            case VK_DOWN: moveTo(position_ + 1, TB_LINEDOWN); break;
            case VK_PRIOR: moveTo(position_ - page(), TB_PAGEUP); break;
            case VK_NEXT: moveTo(position_ + page(), TB_PAGEDOWN); break;
            case VK_HOME: moveTo(low_, TB_TOP); break;
            case VK_END: moveTo(high_, TB_BOTTOM); break;
            default: return false;
        }
        tell(TB_ENDTRACK);
        return true;
    }
    UINT keysWanted(const MSG*) override { return DLGC_WANTARROWS; }

    // --- Messages ---

    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override {
        int value = static_cast<int>(lParam);
        switch (message) {
            case TBM_GETPOS: return position_;
            case TBM_GETRANGEMIN: return low_;
            case TBM_GETRANGEMAX: return high_;
            case TBM_SETPOS:
                position_ = std::clamp(value, low_, high_);
                redraw();
                return 0;
            case TBM_SETRANGE:
                setRange(static_cast<std::int16_t>(LOWORD(lParam)),
                         static_cast<std::int16_t>(HIWORD(lParam)));
                return 0;
            case TBM_SETRANGEMIN: setRange(value, high_); return 0;
            case TBM_SETRANGEMAX: setRange(low_, value); return 0;
            case TBM_SETTICFREQ:
                tickStep_ = std::max(static_cast<int>(wParam), 1);
                redraw();
                return 0;
            case TBM_SETPAGESIZE: return std::exchange(page_, value);
            case TBM_SETTHUMBLENGTH:
                thumb_ = std::max(static_cast<int>(wParam), 8);
                redraw();
                return 0;
            default: return Control::answer(message, wParam, lParam);
        }
    }

    // --- Painting ---

    void paintTick(HDC dc, int position) const {
        int at = middleOf(position), side = thumbLength() / 2 + 2;
        auto line = [&](int top) {
            RECT tick = across(at, at + 1, top, top + tickLength);
            FillRect(dc, &tick, GetSysColorBrush(enabled() ? COLOR_3DDKSHADOW : COLOR_BTNSHADOW));
        };
        line(axis() + side);
        if (has(TBS_BOTH)) line(axis() - side - tickLength + 1);
    }

    void paintTicks(HDC dc) const {
        if (has(TBS_NOTICKS)) return;
        paintTick(dc, low_);
        paintTick(dc, high_);
        // A scale that would be one solid line is left out.
        if (!has(TBS_AUTOTICKS) || (std::int64_t{high_} - low_) / tickStep_ > way() / 3) return;
        for (std::int64_t tick = low_; tick < high_; tick += tickStep_) paintTick(dc, static_cast<int>(tick));
    }

    void paint(HDC dc) override {
        paintGround(dc, WM_CTLCOLORSTATIC);
        RECT channel = channelPlace(), done = channel;
        DrawRounded(dc, channel, 2, GetSysColor(COLOR_3DLIGHT), theme::BorderPale);
        if (enabled() && !vertical()) {
            done.right = std::max<LONG>(middleOf(position_), done.left + trackWidth);
            DrawRounded(dc, done, 2, theme::Accent, theme::Accent);
        }
        paintTicks(dc);
        Look now = look();
        now.pressed = captured();
        DrawButtonFace(dc, thumbPlace(), now);
        RECT area = client();
        if (focused()) DrawFocus(dc, area);
    }

    int low_ = 0, high_ = 100, position_ = 0;
    int page_ = 0, tickStep_ = 1;
    int thumb_ = usualThumb;
    int grip_ = 0;
};

}  // namespace

const ControlClass trackbarClass = DescribeControl<Trackbar>("msctls_trackbar32");
