/*
 * Finds faults in the layout of a finished dialog: controls that reach outside, lie over each
 * other, cut off their text or share an access key. The child windows are first turned into Part
 * records in the dialog's coordinates, and the checks then work on those records and measure texts
 * with each control's own font. CheckPages applies a check to every page of a property sheet, or
 * once to a plain dialog, and can save pictures. TextsOf gathers the texts of the same kinds of
 * control, hidden ones included.
 */
#include "platform/dialogs/dialog_faults.h"

#include <algorithm>
#include <map>

#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/property_sheet.h"
#include "platform/drawing/gdi.h"
#include "platform/system/characters.h"
#include "platform/system/text.h"
#include "platform/window/control_hooks.h"
#include "platform/window/dialog.h"
#include "platform/window/message.h"
#include "platform/window/painting.h"
#include "platform/window/testing.h"
#include "platform/window/window.h"

namespace {

constexpr int frame = 6;       // around texts in buttons and boxes
constexpr int checkMark = 18;  // with the room before the text

// `window` gives the place and the id; `inner` gives the text, style and font. `area` is in client
// coordinates of the dialog.
struct Part {
    HWND window;
    HWND inner;  // the standard control that fills it, or itself
    std::string kind;
    RECT area;

    // Things that may lie over others, provided that they hold them completely.
    bool IsGroup() const { return kind == "systabcontrol32" || (kind == "button" && Type() == BS_GROUPBOX); }
    // The low four bits of the style tell the kinds of button or static control apart, so the
    // value has a meaning just for these two.
    LONG Type() const { return GetWindowLong(inner, GWL_STYLE) & 0xF; }
    std::string Name() const {
        return std::to_string(GetDlgCtrlID(window)) + " \"" + WindowText(inner) + '"';
    }
};

std::vector<Part> AllParts(HWND dialog) {
    std::vector<Part> parts;
    for (HWND window = GetWindow(dialog, GW_CHILD); window; window = GetWindow(window, GW_HWNDNEXT)) {
        // A child that has a child of its own counts as a wrapper around it; one without is its
        // own `inner`.
        Part part{.window = window, .inner = GetWindow(window, GW_CHILD), .kind = {}, .area = {}};
        if (!part.inner) part.inner = window;
        char name[64] = "";
        GetClassName(part.inner, name, sizeof(name));
        // Class names don't depend on case, but the comparisons with `kind` do, so they all use
        // small letters.
        part.kind = ToLower(name);
        GetWindowRect(window, &part.area);
        MapWindowPoints(0, dialog, reinterpret_cast<POINT*>(&part.area), 2);
        parts.push_back(std::move(part));
    }
    return parts;
}

std::vector<Part> VisibleParts(HWND dialog) {
    std::vector<Part> parts = AllParts(dialog);
    std::erase_if(parts, [](const Part& part) { return !IsWindowVisible(part.window); });
    return parts;
}

// Measures in the font that the control really uses. It holds the device context until it is
// destroyed; a copy would release it a second time, hence no copying.
class Ruler {
  public:
    explicit Ruler(HWND window) : window_(window), dc_(GetDC(window)) {
        SelectObject(dc_, static_cast<HGDIOBJ>(SendMessage(window, WM_GETFONT, 0, 0)));
    }
    ~Ruler() { ReleaseDC(window_, dc_); }
    Ruler(const Ruler&) = delete;
    Ruler& operator=(const Ruler&) = delete;

    // With a height the text may wrap, and both directions count. With height 0 it must fit on one
    // line, and just the width counts. A single word that is too long widens `needed`, so it is
    // noticed when wrapping too.
    bool Fits(const std::string& text, int width, int height) const {
        RECT needed{0, 0, width, 0};
        const UINT lines = height > 0 ? DT_WORDBREAK : DT_SINGLELINE;
        DrawText(dc_, text.c_str(), -1, &needed, DT_CALCRECT | lines);
        return needed.right <= width && (height <= 0 || needed.bottom <= height);
    }

  private:
    const HWND window_;
    const HDC dc_;
};

// What a combo box offers.
std::vector<std::string> TextsOfItems(HWND list) {
    std::vector<std::string> texts;
    for (int item = 0, count = static_cast<int>(SendMessage(list, CB_GETCOUNT, 0, 0)); item < count; ++item) {
        // One character more than the length, for the closing zero that CB_GETLBTEXT writes; it is
        // dropped again afterwards.
        std::string text(static_cast<std::size_t>(SendMessage(list, CB_GETLBTEXTLEN, item, 0)) + 1, '\0');
        SendMessage(list, CB_GETLBTEXT, item, reinterpret_cast<LPARAM>(text.data()));
        text.pop_back();
        texts.push_back(std::move(text));
    }
    return texts;
}

// The text that doesn't fit, or "".
std::string CutText(const Part& part) {
    const Ruler ruler(part.inner);
    const int width = part.area.right - part.area.left, height = part.area.bottom - part.area.top;
    const std::string text = WindowText(part.inner);
    if (part.kind == "static" && (part.Type() == SS_ICON || ruler.Fits(text, width, height))) return {};
    if (part.kind == "static") return text;
    if (part.kind == "button") {
        const bool isPushed = part.Type() == BS_PUSHBUTTON || part.Type() == BS_DEFPUSHBUTTON;
        const bool hasLines = GetWindowLong(part.inner, GWL_STYLE) & BS_MULTILINE;
        // A push button 75 wide leaves 69 for its text, a check box 57. Without BS_MULTILINE the
        // text must fit on one line.
        return ruler.Fits(text, width - (isPushed ? frame : checkMark), hasLines ? height : 0) ? "" : text;
    }
    if (part.kind != "combobox") return {};
    // Every choice must fit beside the arrow, not just the selected one. The first that doesn't is
    // reported.
    const int room = width - frame - GetSystemMetrics(SM_CXVSCROLL);
    for (const std::string& choice : TextsOfItems(part.inner))
        if (!ruler.Fits(choice, room, 0)) return choice;
    return {};
}

// The letters of a label that could be its access key.
std::string FreeLetters(const std::string& label, const std::map<char32_t, std::string>& keys) {
    std::string letters;
    for (const char letter : label) {
        const bool isLetter = 'A' <= PlainUpper(letter) && PlainUpper(letter) <= 'Z';
        // Each letter is tried as a marked label of its own, so that AccessKey turns it into the
        // same key as in `keys`. For "Save" with the keys of S and a taken, "ve" remains.
        const char marked[] = {'&', letter};
        if (isLetter && !keys.contains(AccessKey({marked, 2})) && letters.find(letter) == letters.npos) letters += letter;
    }
    return letters.empty() ? "no letter" : letters;
}

bool Overlap(const RECT& a, const RECT& b) {
    // Edges that just touch don't overlap: 0 to 10 and 10 to 20 are apart.
    return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}
bool Holds(const RECT& outer, const RECT& inner) {
    return inner.left >= outer.left && inner.top >= outer.top && inner.right <= outer.right &&
           inner.bottom <= outer.bottom;
}

}  // namespace

std::vector<std::string> FindDialogFaults(HWND dialog) {
    std::vector<std::string> faults;
    const std::vector<Part> parts = VisibleParts(dialog);
    RECT client;
    GetClientRect(dialog, &client);
    std::map<char32_t, std::string> keys;
    // Reported after the loop, when `keys` is complete; otherwise a letter used by a later control
    // would be offered as free. The pointers stay valid because `parts` doesn't change.
    std::vector<std::pair<const Part*, std::string>> clashes;
    for (const Part& part : parts) {
        if (!Holds(client, part.area)) faults.push_back(part.Name() + ": it reaches out of the dialog");
        if (const std::string text = CutText(part); !text.empty())
            faults.push_back(part.Name() + ": \"" + text + "\" is cut off");
        const bool hasKey = part.kind == "static" || part.kind == "button";
        if (const char32_t key = hasKey ? AccessKey(WindowText(part.inner)) : 0) {
            // The first control keeps the key, and each later one with the same key is the clash.
            const auto [other, isNew] = keys.emplace(key, part.Name());
            if (!isNew) clashes.emplace_back(&part, other->second);
        }
        for (const Part& other : parts) {
            // Stopping at the part itself compares each pair once, and the later control is the
            // one reported.
            if (&other == &part) break;
            // Checked both ways, as the group may come before or after what it holds. A control
            // that sticks out of its group is still reported.
            const bool isInGroup = (part.IsGroup() && Holds(part.area, other.area)) ||
                                   (other.IsGroup() && Holds(other.area, part.area));
            if (!isInGroup && Overlap(part.area, other.area))
                faults.push_back(part.Name() + ": it lies over " + other.Name());
        }
    }
    for (const auto& [part, other] : clashes)
        faults.push_back(part->Name() + ": its access key is that of " + other + "; free letters: " +
                         FreeLetters(WindowText(part->inner), keys));
    return faults;
}

std::vector<std::string> TextsOf(HWND dialog) {
    std::vector<std::string> texts{WindowText(dialog)};
    for (const Part& part : AllParts(dialog)) {
        if (part.kind == "static" || part.kind == "button") texts.push_back(WindowText(part.inner));
        if (part.kind == "combobox") std::ranges::move(TextsOfItems(part.inner), std::back_inserter(texts));
    }
    return texts;
}

std::vector<std::string> CheckPages(HWND dialog, const std::string& path, const PageCheck& check) {
    const HWND tabs = GetDlgItem(dialog, IDC_SHEET_TABS);
    // A dialog without tabs counts as a single page, which is the dialog itself.
    const LRESULT count = tabs ? SendMessage(tabs, TCM_GETITEMCOUNT, 0, 0) : 1;
    std::vector<std::string> faults;
    for (LRESULT i = 0; i < count; ++i) {
        if (tabs) SendMessage(dialog, PSM_SETCURSEL, static_cast<WPARAM>(i), 0);
        // Lets the new page settle before it is checked and pictured.
        RunWaitingMessages();
        const auto page =
            tabs ? static_cast<HWND>(SendMessage(dialog, PSM_GETCURRENTPAGEHWND, 0, 0)) : dialog;
        std::ranges::move(check(page), std::back_inserter(faults));
        // With the path "sheet" the pictures are sheet.png, sheet-2.png, sheet-3.png.
        if (!path.empty()) SaveWindowPicture(dialog, path + (i ? "-" + std::to_string(i + 1) : "") + ".png");
    }
    // The frame around the pages is checked once, with the last page showing. Without tabs the
    // loop has already done it.
    if (tabs) std::ranges::move(check(dialog), std::back_inserter(faults));
    return faults;
}
