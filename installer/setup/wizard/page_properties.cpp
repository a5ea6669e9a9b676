// Properties of controls by their names: those that change while a page is shown live in the windows, the
// others in what the page file says.
#include <algorithm>

#include "installer/script/texts.h"
#include "installer/setup/wizard/control_kinds.h"
#include "installer/setup/wizard/folder_choice.h"
#include "installer/setup/wizard/page.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/window/dialog.h"

namespace installer {

namespace {

LRESULT Send(const PageControl& control, UINT message, WPARAM wParam = 0, LPARAM lParam = 0) {
    return SendMessage(control.window, message, wParam, lParam);
}

// --- One control's own properties. Reading gives nothing where the control has no such property ---

std::optional<std::string> ReadText(const PageControl& control) {
    return WindowText(control.window);
}
// A combo box takes the value as a choice from its list where it can. The search from -1 covers
// the whole list and ignores case. Without a match it gives -1, which clears the choice, and the
// value then goes on as plain text.
void WriteText(PageControl& control, const std::string& value) {
    if (control.type.kind == Kind::Combo) {
        const LRESULT item = Send(control, CB_FINDSTRINGEXACT, static_cast<WPARAM>(-1),
                                  reinterpret_cast<LPARAM>(value.c_str()));
        Send(control, CB_SETCURSEL, static_cast<WPARAM>(item));
        if (item >= 0) return;
    }
    SetWindowText(control.window, value.c_str());
}

std::optional<std::string> ReadChecked(const PageControl& control) {
    if (control.type.kind != Kind::Check && control.type.kind != Kind::Radio) return std::nullopt;
    return Send(control, BM_GETCHECK) == BST_CHECKED ? "True" : "False";
}
void WriteChecked(PageControl& control, const std::string& value) {
    Send(control, BM_SETCHECK, IsTrueText(value) ? BST_CHECKED : BST_UNCHECKED);
}

std::optional<std::string> ReadPosition(const PageControl& control) {
    if (control.type.kind == Kind::Track) return std::to_string(Send(control, TBM_GETPOS));
    if (control.type.kind == Kind::Progress) return std::to_string(Send(control, PBM_GETPOS));
    return std::nullopt;
}
// Text that is no number puts a progress bar at 100 and a track bar at 0. A negative number
// becomes 0 for a progress bar, since the unsigned WPARAM would turn -5 into a huge one.
void WritePosition(PageControl& control, const std::string& value) {
    const std::int64_t position = ParseNumber(value).value_or(control.type.kind == Kind::Progress ? 100 : 0);
    if (control.type.kind == Kind::Track) Send(control, TBM_SETPOS, TRUE, position);
    if (control.type.kind == Kind::Progress)
        Send(control, PBM_SETPOS, static_cast<WPARAM>(std::max<std::int64_t>(position, 0)));
}

// With nothing chosen the answer is "-1", which still counts as having the property.
std::optional<std::string> ReadIndex(const PageControl& control) {
    if (control.type.kind == Kind::List) return std::to_string(Send(control, LB_GETCURSEL));
    if (control.type.kind == Kind::Combo) return std::to_string(Send(control, CB_GETCURSEL));
    return std::nullopt;
}
// -1, whether given or put in for text that is no number, takes the choice away.
void WriteIndex(PageControl& control, const std::string& value) {
    const auto index = static_cast<WPARAM>(ParseNumber(value).value_or(-1));
    Send(control, control.type.kind == Kind::List ? LB_SETCURSEL : CB_SETCURSEL, index);
}

std::optional<std::string> ReadPlace(const PageControl& control) {
    const Kind kind = control.type.kind;
    // Counts on the order of Kind: those from Files to Drives have to stay together.
    if (kind < Kind::Files || kind > Kind::Drives) return std::nullopt;
    return ChosenPlace(control);
}

// A name with its reader and writer. When read gives nothing, FindLive hides the row, so write may
// count on a fitting kind: WriteChecked tests none, and WriteIndex takes whatever isn't a list for
// a combo box.
struct LiveProperty {
    const char* name;
    std::optional<std::string> (*read)(const PageControl&);
    void (*write)(PageControl&, const std::string&);
};
constexpr LiveProperty liveProperties[] = {
    {"Caption", ReadText, WriteText},          {"Text", ReadText, WriteText},
    {"Checked", ReadChecked, WriteChecked},    {"Position", ReadPosition, WritePosition},
    {"Progress", ReadPosition, WritePosition}, {"ItemIndex", ReadIndex, WriteIndex},
    {"Directory", ReadPlace, ShowPlace},       {"FileName", ReadPlace, ShowPlace},
    {"Folder", ReadPlace, ShowPlace},
};

// What rules may ask and answer with "True" and "False", and what holds when the page file doesn't say.
constexpr struct {
    std::string_view name;
    bool usual;
} questions[] = {{"Visible", true}, {"Enabled", true},   {"Default", false},
                 {"Cancel", false}, {"ReadOnly", false}, {"WordWrap", false}};

const auto* FindQuestion(std::string_view name) {
    const auto* const found =
        std::ranges::find_if(questions, [&](const auto& each) { return EqualNoCase(each.name, name); });
    return found == std::end(questions) ? nullptr : found;
}

// A control without a window has no live properties, so Property and SetProperty turn to its page
// object. The read only tests whether there is an answer: "False" and "-1" are answers too.
const LiveProperty* FindLive(const PageControl& control, std::string_view name) {
    const auto found =
        std::ranges::find_if(liveProperties, [&](const auto& each) { return EqualNoCase(each.name, name); });
    const bool isThere = found != std::end(liveProperties) && control.window && found->read(control);
    return isThere ? found : nullptr;
}

}  // namespace

// The window goes first, because a live change isn't written back to the page object. A question
// gets its usual answer when the object is silent, so Visible gives "True" there. The object's own
// name serves only when no Name property is stored.
std::optional<std::string> Page::Property(const PageControl& control, std::string_view name) const {
    if (const LiveProperty* live = FindLive(control, name)) return live->read(control);
    if (const auto* question = FindQuestion(name))
        return control.object.IsTrue(name, question->usual) ? "True" : "False";
    const auto found = control.object.properties.find(name);
    if (found != control.object.properties.end()) return found->second;
    if (EqualNoCase(name, "Name")) return control.object.name;
    return std::nullopt;
}

// The system tells of what its user changes, and of edits: here the variables follow all the same.
void Page::FollowChange(PageControl& control) {
    const Kind kind = control.type.kind;
    // BM_SETCHECK leaves the other radio buttons as they are, so those with the same parent are
    // cleared here, by a plain message that raises nothing for them.
    if (kind == Kind::Radio && Send(control, BM_GETCHECK) == BST_CHECKED)
        for (PageControl& other : controls_)
            if (&other != &control && other.type.kind == Kind::Radio && other.parent == control.parent)
                Send(other, BM_SETCHECK, BST_UNCHECKED);
    constexpr Kind silent[] = {Kind::Check, Kind::Radio, Kind::Combo, Kind::List, Kind::Track};
    if (std::ranges::find(silent, kind) != std::end(silent))
        Raise(control.onChange ? control.onChange : control.onClick, control);
}

void Page::SetProperty(PageControl& control, const std::string& name, const std::string& value) {
    if (const LiveProperty* live = FindLive(control, name)) {
        // Setting what is already there raises nothing, so handlers that set each other's controls
        // come to rest once the values agree.
        if (live->read(control) == value) return;
        live->write(control, value);
        FitLabel(control);
        return FollowChange(control);
    }
    std::string& property = control.object.properties[name];
    if (property == value) return;
    property = value;
    if (EqualNoCase(name, "Visible") || EqualNoCase(name, "Enabled")) {
        // Every control's window is a child of the form, so hiding a panel's window wouldn't hide
        // what lies in it. Each control has to look at its parents again.
        for (PageControl& each : controls_) ShowControl(each);  // with those inside it
    } else if (control.window && &control != &form_) {
        // Place, size and font are worked out again whichever property changed. Without a stored
        // Width or Height the window keeps its present one.
        const POINT at = PlaceOf(control);
        RECT now;
        GetWindowRect(control.window, &now);
        SetWindowPos(control.window, 0, at.x, at.y, control.object.Number("Width", now.right - now.left),
                     control.object.Number("Height", now.bottom - now.top), SWP_NOZORDER | SWP_NOACTIVATE);
        SendMessage(control.window, WM_SETFONT, FontOf(control), TRUE);
        // Counts on the order of Kind as well: those from Edit to RichText run their fill again.
        if (control.type.kind >= Kind::Edit && control.type.kind <= Kind::RichText)
            KindOf(control).fill(*this, control);
        InvalidateRect(control.window, nullptr, TRUE);
    }
}

}  // namespace installer
