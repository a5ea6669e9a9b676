// SysTabControl32: tabs above the place for a page.
#include <vector>

#include "platform/controls/classes.h"
#include "platform/controls/control.h"

namespace {

constexpr int textRoom = 12;   // on both sides of a tab's text
constexpr int pageBorder = 4;  // between the frame and the page
constexpr int neighbour = 30;  // what is seen of the next tab, to be clicked, when there is no room for all

class Tab : public Control {
  public:
    using Control::Control;

  private:
    int count() const { return static_cast<int>(texts_.size()); }
    bool knows(int index) const { return index >= 0 && index < count(); }
    int tabHeight() const { return lineHeight() + 10; }

    RECT placeOf(int wanted) const {
        Measure measure(font());
        LONG left = -scroll_;
        for (int i = 0; i < wanted; i++) left += measure.size(texts_[i], DT_SINGLELINE).cx + 2 * textRoom;
        return {left, 0, left + measure.size(texts_[wanted], DT_SINGLELINE).cx + 2 * textRoom, tabHeight()};
    }

    int tabAt(POINT at) const {
        for (int i = 0; i < count(); i++) {
            if (Contains(placeOf(i), at)) return i;
        }
        return -1;
    }

    void setCurrent(int index) {
        current_ = index;
        redraw();
        if (!knows(index)) return;
        RECT tab = placeOf(index);
        int width = Width(client());
        int right = tab.right + (index + 1 < count() ? neighbour : 0),
            left = tab.left - (index > 0 ? neighbour : 0);
        if (right > width)
            scroll_ += right - width;
        else if (left < 0)
            scroll_ += left;
        scroll_ = std::max(scroll_, 0);
    }

    void resized() override { setCurrent(current_); }

    // By a person: the parent may refuse.
    void choose(int index) {
        if (!knows(index) || index == current_ || notify(TCN_SELCHANGING)) return;
        setCurrent(index);
        notify(TCN_SELCHANGE);
    }

    void pressed(const MouseEvent& event) override {
        int index = tabAt(event.at);
        if (index == current_) takeFocus();
        choose(index);
    }

    bool keyPressed(int key) override {
        if (key == VK_LEFT) choose(current_ - 1);
        if (key == VK_RIGHT) choose(current_ + 1);
        if (key == VK_HOME) choose(0);
        if (key == VK_END) choose(count() - 1);
        return key == VK_LEFT || key == VK_RIGHT || key == VK_HOME || key == VK_END;
    }
    UINT keysWanted(const MSG*) override { return DLGC_WANTARROWS; }

    // --- Messages ---

    int insert(int index, const TCITEM& from) {
        index = std::clamp(index, 0, count());
        texts_.emplace(texts_.begin() + index, TextOf(reinterpret_cast<LPARAM>(from.pszText)));
        if (current_ < 0 || index <= current_) current_++;
        return index;
    }

    void adjust(RECT& rect, bool toWindow) const {
        int sign = toWindow ? -1 : 1;
        rect.left += sign * pageBorder;
        rect.top += sign * (tabHeight() + pageBorder);
        rect.right -= sign * pageBorder;
        rect.bottom -= sign * pageBorder;
    }

    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override {
        int index = static_cast<int>(wParam);
        const auto tab = reinterpret_cast<TCITEM*>(lParam);
        switch (message) {
            case TCM_GETITEMCOUNT: return count();
            case TCM_GETITEM:
                if (knows(index)) CopyText(texts_[index], tab->pszText, tab->cchTextMax);
                return knows(index);
            case TCM_SETITEM:
                if (knows(index)) texts_[index] = TextOf(reinterpret_cast<LPARAM>(tab->pszText));
                redraw();
                return knows(index);
            case TCM_INSERTITEM: redraw(); return insert(index, *tab);
            case TCM_GETITEMRECT:
                if (knows(index)) *reinterpret_cast<RECT*>(lParam) = placeOf(index);
                return knows(index);
            case TCM_GETCURSEL: return current_;
            case TCM_SETCURSEL: {
                int before = current_;
                setCurrent(knows(index) ? index : -1);
                return before;
            }
            case TCM_SETCURFOCUS: choose(index); return 0;
            case TCM_ADJUSTRECT: adjust(*reinterpret_cast<RECT*>(lParam), wParam != 0); return 0;
            default: return Control::answer(message, wParam, lParam);
        }
    }

    // --- Painting ---

    void paint(HDC dc) override {
        paintGround(dc, WM_CTLCOLORSTATIC);
        RECT page = client();
        page.top += tabHeight() - 1;
        FillRect(dc, &page, GetSysColorBrush(COLOR_BTNFACE));
        FrameRect(dc, &page, GetSysColorBrush(COLOR_3DLIGHT));
        for (int i = 0; i < count(); i++) {
            RECT tab = placeOf(i);
            bool chosen = i == current_;
            SetTextColor(dc, chosen ? theme::AccentDark : GetSysColor(COLOR_BTNTEXT));
            drawLabel(dc, texts_[i], tab, DT_SINGLELINE | DT_CENTER | DT_VCENTER);
            if (!chosen) continue;
            RECT line{tab.left + 4, tab.bottom - 3, tab.right - 4, tab.bottom};
            FillRect(dc, &line, GetSysColorBrush(COLOR_HIGHLIGHT));
            RECT label = Shrunk(tab, 5, 4);
            if (focused()) DrawFocus(dc, label);
        }
    }

    std::vector<std::string> texts_;
    int current_ = -1;
    int scroll_ = 0;  // pixels of the tabs that are out of sight at the left
};

}  // namespace

const ControlClass tabClass = DescribeControl<Tab>("SysTabControl32");
