// tooltips_class32: a word about what the mouse rests on.
#include <map>
#include <vector>

#include "platform/controls/classes.h"
#include "platform/controls/control.h"

namespace {

constexpr UINT restTime = 500, showTime = 8000;  // ms
constexpr UINT_PTR showTimer = 1, hideTimer = 2;
constexpr int padding = 5;
constexpr int belowPointer = 20;

class ToolTip : public Control {
  public:
    using Control::Control;

  private:
    struct Tool {
        TOOLINFO info;
        std::string text;
        bool asked = false;  // the text comes with TTN_NEEDTEXT
        WNDPROC before = nullptr;

        bool isWindow() const { return info.uFlags & TTF_IDISHWND; }
        HWND window() const { return isWindow() ? static_cast<HWND>(info.uId) : info.hwnd; }
        bool covers(HWND under, POINT at) const {
            return under == window() && (isWindow() || Contains(info.rect, at));
        }
    };

    Tool* find(const TOOLINFO& wanted) {
        for (Tool& tool : tools_) {
            if (tool.info.hwnd == wanted.hwnd && tool.info.uId == wanted.uId) return &tool;
        }
        return nullptr;
    }

    static void SetText(Tool& tool, const char* text) {
        tool.asked = reinterpret_cast<std::intptr_t>(text) == LPSTR_TEXTCALLBACK;
        tool.text = tool.asked || !text ? "" : text;
    }

    bool add(const TOOLINFO& info) {
        Tool tool{.info = info, .text = {}};
        SetText(tool, info.lpszText);
        if (info.uFlags & TTF_SUBCLASS && !watchers_.contains(tool.window())) {
            watchers_[tool.window()] = SubclassWindow(tool.window(), &Watch);
            SetProp(tool.window(), tipProperty, window());
        }
        tools_.push_back(std::move(tool));
        return true;
    }

    static LRESULT Watch(HWND tool, UINT message, WPARAM wParam, LPARAM lParam) {
        auto self = std::static_pointer_cast<Control>(ControlState(GetProp(tool, tipProperty)));
        if (!self) return DefWindowProc(tool, message, wParam, lParam);
        auto& tip = static_cast<ToolTip&>(*self);
        WNDPROC before = tip.watchers_[tool];
        tip.hear(tool, message, lParam);
        if (message == WM_NCDESTROY) tip.watchers_.erase(tool);
        return CallWindowProc(before, tool, message, wParam, lParam);
    }

    bool created(const CREATESTRUCT&) override {
        constexpr DWORD aside = WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE;
        SetWindowLong(window(), GWL_EXSTYLE, static_cast<LONG>(exStyle() | aside));
        return true;
    }

    void destroyed() override {
        for (const auto& [tool, before] : watchers_) {
            if (IsWindow(tool)) SubclassWindow(tool, before);
        }
        watchers_.clear();
    }

    // --- Coming and going ---

    void hear(HWND under, UINT message, LPARAM lParam) {
        if (message == WM_MOUSELEAVE) current_ = -1;  // it comes again with the mouse
        if (message == WM_MOUSELEAVE || message == WM_KEYDOWN ||
            (message >= WM_LBUTTONDOWN && message <= WM_MBUTTONUP))
            return hide();
        if (message != WM_MOUSEMOVE) return;
        POINT at = Unpacked(lParam);
        int over = -1;
        for (std::size_t i = 0; i < tools_.size(); i++) {
            if (tools_[i].covers(under, at)) over = static_cast<int>(i);
        }
        if (over == current_) return;
        hide();
        current_ = over;
        if (over >= 0 && active_) SetTimer(window(), showTimer, restTime, nullptr);
    }

    void ticked(UINT_PTR timer) override { timer == showTimer ? show() : hide(); }

    LRESULT tell(const Tool& tool, UINT code, NMHDR& header) const {
        header = {window(), tool.info.uId, code};
        return SendMessage(tool.info.hwnd, WM_NOTIFY, tool.info.uId, reinterpret_cast<LPARAM>(&header));
    }

    std::string textOf(const Tool& tool) const {
        if (!tool.asked) return tool.text;
        NMTTDISPINFO info;
        info.lpszText = info.szText;
        info.uFlags = tool.info.uFlags;
        info.lParam = tool.info.lParam;
        tell(tool, TTN_NEEDTEXT, info.hdr);
        return info.lpszText ? info.lpszText : "";
    }

    void show() {
        KillTimer(window(), showTimer);
        if (current_ < 0 || current_ >= static_cast<int>(tools_.size())) return;
        const Tool& tool = tools_[static_cast<std::size_t>(current_)];
        shown_ = textOf(tool);
        if (shown_.empty()) return;
        RECT needed{0, 0, widest_ > 0 ? widest_ : 10000, 0};
        Measure measure(font());
        DrawText(measure, shown_.c_str(), -1, &needed, format() | DT_CALCRECT);
        POINT at;
        GetCursorPos(&at);
        int width = Width(needed) + 2 * padding, height = Height(needed) + 2 * padding;
        RECT screen = ScreenAt(at, parent());
        int top = at.y + belowPointer + height > screen.bottom ? at.y - height : at.y + belowPointer;
        RECT place = KeptInside(screen, {at.x, top, at.x + width, top + height});
        SetWindowPos(window(), HWND_TOPMOST, place.left, place.top, width, height,
                     SWP_NOACTIVATE | SWP_SHOWWINDOW);
        SetTimer(window(), hideTimer, showTime, nullptr);
        NMHDR header;
        tell(tool, TTN_SHOW, header);
    }

    void hide() {
        KillTimer(window(), showTimer);
        KillTimer(window(), hideTimer);
        if (IsWindowVisible(window())) ShowWindow(window(), SW_HIDE);
    }

    // --- Messages ---

    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override {
        auto tool = reinterpret_cast<const TOOLINFO*>(lParam);
        switch (message) {
            case TTM_ACTIVATE: active_ = wParam != 0; return 0;
            case TTM_ADDTOOL: return add(*tool);
            case TTM_DELTOOL:
                std::erase_if(tools_, [&](const Tool& each) { return &each == find(*tool); });
                current_ = -1;
                return 0;
            case TTM_UPDATETIPTEXT:
                if (Tool* found = find(*tool)) SetText(*found, tool->lpszText);
                return 0;
            case TTM_GETTOOLCOUNT: return static_cast<LRESULT>(tools_.size());
            case TTM_RELAYEVENT: {
                auto event = reinterpret_cast<const MSG*>(lParam);
                hear(event->hwnd, event->message, event->lParam);
                return 0;
            }
            case TTM_SETMAXTIPWIDTH: return std::exchange(widest_, static_cast<int>(lParam));
            case TTM_GETMAXTIPWIDTH: return widest_;
            case TTM_POP: hide(); return 0;
            case WM_NCHITTEST: return HTTRANSPARENT;
            default: return Control::answer(message, wParam, lParam);
        }
    }

    UINT format() const { return (widest_ > 0 ? DT_WORDBREAK : 0) | (has(TTS_NOPREFIX) ? DT_NOPREFIX : 0); }

    void paint(HDC dc) override {
        RECT area = client();
        FillRect(dc, &area, GetSysColorBrush(COLOR_INFOBK));
        FrameRect(dc, &area, GetSysColorBrush(COLOR_BTNSHADOW));
        SetTextColor(dc, GetSysColor(COLOR_INFOTEXT));
        drawLabel(dc, shown_, Shrunk(area, padding, padding), format());
    }

    static constexpr char tipProperty[] = "ToolTip";

    std::vector<Tool> tools_;
    std::map<HWND, WNDPROC> watchers_;  // windows that are watched, and their own procedures
    int current_ = -1;
    int widest_ = -1;
    bool active_ = true;
    std::string shown_;
};

}  // namespace

const ControlClass toolTipClass = DescribeControl<ToolTip>("tooltips_class32");
