// What all controls have in common: their window, font, focus, mouse and painting, and how they talk to the
// parent.
//
// A control is a class with its state, the events that it answers, and paint() at the end:
//
//     class Lamp : public Control {
//         using Control::Control;
//         void pressed(const MouseEvent&) override { lit_ = !lit_, redraw(), command(LN_SWITCHED); }
//         void paint(HDC dc) override { DrawRounded(dc, client(), 8, lit_ ? Yellow : Grey, Border); }
//         bool lit_ = false;
//     };
//     const ControlClass lampClass = DescribeControl<Lamp>("LAMP");
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/drawing/gdi.h"
#include "platform/drawing/rectangles.h"
#include "platform/drawing/theme.h"
#include "platform/system/text.h"
#include "platform/window/control_hooks.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"

struct MouseEvent {
    POINT at;    // in the client area
    bool twice;  // a double click
    bool shift;
    bool control;
};

class Control {
  public:
    explicit Control(HWND window) : window_(window) {}
    virtual ~Control() = default;
    Control(const Control&) = delete;
    Control& operator=(const Control&) = delete;

    LRESULT receive(UINT message, WPARAM wParam, LPARAM lParam);

  protected:
    // --- Events ---
    virtual bool created(const CREATESTRUCT&) { return true; }  // false: no window
    virtual void destroyed() {}
    virtual void resized() {}
    virtual void fontChanged() {}
    virtual void textChanged() {}
    virtual void styleChanged() {}
    virtual void focusChanged(bool /*gained*/) {}  // programs send WM_KILLFOCUS by hand too
    virtual void enabledChanged() {}
    virtual void pressed(const MouseEvent&) {}  // the left button
    virtual void dragged(const MouseEvent&) {}  // while the control has the mouse captured
    virtual void hovered(const MouseEvent&) {}
    virtual void released(const MouseEvent&) {}
    virtual void captureLost() {}
    virtual bool keyPressed(int) { return false; }  // true: dealt with
    virtual void keyReleased(int) {}
    virtual void typed(char32_t) {}
    virtual bool wheelTurned(int) { return false; }  // lines, above 0 towards the end; true: dealt with
    virtual void scrolled(int /*bar*/, WORD /*request*/, int /*position*/) {}
    virtual void ticked(UINT_PTR /*timer*/) {}
    virtual UINT keysWanted(const MSG* /*key, may be null*/) { return 0; }  // DLGC_...
    // Messages of the control's own; what it doesn't know goes to Control::answer.
    virtual LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam);
    // With the control's font selected and a transparent ground.
    virtual void paint(HDC dc) = 0;

    // --- What it is ---
    HWND window() const { return window_; }
    HWND parent() const;
    DWORD style() const;
    DWORD exStyle() const;
    bool has(DWORD styleBits) const { return (style() & styleBits) == styleBits; }
    RECT client() const;
    bool enabled() const;
    bool focused() const;
    bool hot() const { return hot_; }
    bool captured() const;
    Look look() const;
    std::string text() const;
    int lineHeight() const;
    HFONT font() const { return font_ ? font_ : GetStockObject(DEFAULT_GUI_FONT); }

    // --- What it does ---
    void redraw() const;
    void redraw(const RECT& part) const;
    void capture() const { SetCapture(window_); }
    void release() const;
    void takeFocus() const { SetFocus(window_); }
    void command(UINT notification) const;  // WM_COMMAND
    LRESULT notify(UINT code) const;        // WM_NOTIFY
    template <typename Record>
    LRESULT notify(UINT code, Record& record) const {
        record.hdr = {window_, static_cast<UINT_PTR>(GetDlgCtrlID(window_)), code};
        return SendMessage(parent(), WM_NOTIFY, record.hdr.idFrom, reinterpret_cast<LPARAM>(&record));
    }
    // The parent's colours for text and ground (WM_CTLCOLOR...); the ground is filled.
    void paintGround(HDC dc, UINT colorMessage) const;
    void drawLabel(HDC dc, std::string_view text, RECT place, UINT format) const;  // grey when disabled
    LRESULT passOn(UINT message, WPARAM wParam, LPARAM lParam) const {
        return DefWindowProc(window_, message, wParam, lParam);
    }

  private:
    LRESULT paintNow(HDC lent);

    HWND window_;
    HFONT font_ = 0;
    bool hot_ = false;
};

struct ControlClass {
    const char* name;
    WNDPROC procedure;
    UINT style;
    HBRUSH background = 0;
};

// Controls that a module brings along, for its own dialogs. They go with it: keep this as long as their
// windows.
//
//     const ControlClass controls[] = {DescribeControl<Lamp>("LAMP")};
//     const ModuleControls lamps(ThisModule(), controls);
class ModuleControls {
  public:
    ModuleControls(HINSTANCE module, std::span<const ControlClass> classes);
    ~ModuleControls();
    ModuleControls(const ModuleControls&) = delete;
    ModuleControls& operator=(const ModuleControls&) = delete;

  private:
    const HINSTANCE module_;
    std::vector<std::string> names_;
};

// Hands the message to the control behind the window.
LRESULT SendToControl(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

template <typename Kind>
LRESULT ControlProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_NCCREATE)
        ControlState(window) = std::shared_ptr<Control>(std::make_shared<Kind>(window));
    return SendToControl(window, message, wParam, lParam);
}

template <typename Kind>
constexpr ControlClass DescribeControl(const char* name, UINT style = 0) {
    return {name, &ControlProcedure<Kind>, CS_GLOBALCLASS | CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW | style};
}

// What a control lets its parent draw (WM_DRAWITEM). Whether it's disabled is added.
struct OwnerDrawn {
    HWND control;
    UINT type;  // ODT_...
    int item = 0;
    UINT state = 0;  // ODS_...
    UINT_PTR data = 0;
};
void DrawByParent(HDC dc, const RECT& place, const OwnerDrawn& what);

// A device context to measure text with.
class Measure {
  public:
    explicit Measure(HFONT font) : dc_(CreateCompatibleDC(0)) { SelectObject(dc_, font); }
    ~Measure() { DeleteDC(dc_); }
    Measure(const Measure&) = delete;
    Measure& operator=(const Measure&) = delete;

    operator HDC() const { return dc_; }
    SIZE size(std::string_view text) const;               // of one line
    SIZE size(std::string_view text, UINT format) const;  // as DrawText would need it

  private:
    HDC dc_;
};

std::string Utf8(char32_t letter);
// The text behind a message's pointer; null counts as empty.
std::string_view TextOf(LPARAM pointer);
// For messages that fill a caller's buffer whose size they don't know.
inline LRESULT CopyAll(const std::string& text, LPARAM buffer) {
    return CopyText(text, reinterpret_cast<char*>(buffer), static_cast<int>(text.size()) + 1);
}
