/*
 * Runs a wizard page as a dialog made from a page file. The constructor turns the file's objects
 * into controls, binds their handlers and then creates the windows. Receive finds the control a
 * message is about and passes its event to Raise, which runs the handler and then the page's
 * rules. A handler ends the wait in WaitForAnswer by calling Answer, and Prepare must clear that
 * answer before the page is shown again. While building_ or inert_ is set, Raise drops events.
 */
#include "installer/setup/wizard/page.h"

#include <cstdio>
#include <stdexcept>
#include <utility>

#include "installer/script/files.h"
#include "installer/script/texts.h"
#include "installer/setup/wizard/component_lists.h"
#include "installer/setup/wizard/control_kinds.h"
#include "installer/setup/wizard/folder_choice.h"
#include "installer/setup/wizard/html_view.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/drawing/gdi.h"
#include "platform/system/files.h"
#include "platform/window/control_hooks.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"
#include "platform/window/menu.h"

namespace installer {

namespace {

// PageControl keeps a reference to its class, so the form's has to outlive every page.
constexpr PageControlClass formClass{"", Kind::Passive, nullptr, 0};
constexpr UINT_PTR refreshTimer = 1;

// A page can't do without this file, so a failure throws, while a missing file of rules is read as
// empty text.
std::string ReadPageFile(const std::string& file) {
    if (auto text = ReadWholeFile(file)) return *text;
    throw std::runtime_error("The page file \"" + file + "\" can't be read.");
}

}  // namespace

// --- Life ---

Page::Page(const std::string& file, Engine& engine)
    : engine(engine),
      name_(FileNameWithoutExt(file)),
      rules_(ParsePageRules(FileText(ReadWholeFile(file + ".kzef").value_or("")).text)),
      form_{.type = formClass, .object = ParsePage(ReadPageFile(file))} {
    form_.designText = form_.object.Text("Caption");
    // An unknown class or handler throws here, before there are windows. That matters because the
    // destructor doesn't run for a page whose constructor has thrown.
    for (PageObject& child : std::exchange(form_.object.children, {})) AddControl(std::move(child), &form_);
    CreateForm();
    // Set from the start until now, so that events from windows being created run no handler.
    building_ = false;
}

Page::~Page() {
    building_ = true;  // what it showed may be gone already
    // Done here because the members, which the windows' last messages may still need, are
    // destroyed after this body.
    DestroyWindow(form_.window);
}

void Page::AddControl(PageObject object, PageControl* parent) {
    const PageControlClass* type = FindControlClass(object.className);
    if (!type)
        throw std::runtime_error("The page \"" + name_ + "\" has a control of the unknown class \"" +
                                 object.className + "\".");
    constexpr int firstId = 1000;
    std::vector<PageObject> children = std::exchange(object.children, {});
    // A deque doesn't move its elements when it grows at the end, so this reference and the
    // children's parent pointers stay good during the recursion.
    PageControl& control =
        controls_.emplace_back(PageControl{.type = *type, .object = std::move(object), .parent = parent});
    // The control is already counted, so the first one gets 1001. Default goes before Cancel when
    // both are set.
    control.id = control.object.IsTrue("Default")  ? IDOK
                 : control.object.IsTrue("Cancel") ? IDCANCEL
                                                   : firstId + static_cast<int>(controls_.size());
    // The first of the three properties that the object has is taken: Caption, then Text, then
    // Lines.Strings.
    control.designText =
        control.object.Text("Caption", control.object.Text("Text", control.object.Text("Lines.Strings")));
    BindHandlers(control);
    for (PageObject& child : children) AddControl(std::move(child), &control);
}

// Those of the class, unless the page file names others.
void Page::BindHandlers(PageControl& control) {
    const auto choose = [&](const char* usual, std::initializer_list<const char*> events) {
        std::string name = usual ? usual : "";
        // Each event falls back on the name found so far, so the last one in the list wins:
        // OnClickCheck goes before OnChange, and both before the class's own.
        for (const char* event : events) name = control.object.Text(event, name);
        const PageHandler* handler = FindPageHandler(name);
        if (!name.empty() && !handler)
            throw std::runtime_error("The page \"" + name_ + "\" names the unknown handler \"" + name +
                                     "\".");
        return handler;
    };
    control.onChange = choose(control.type.onChange, {"OnChange", "OnClickCheck"});
    control.onClick = choose(control.type.onClick, {"OnClick", "OnMouseUp"});
    control.onKeyUp = choose(control.type.onKeyUp, {"OnKeyUp"});
}

PageControl* Page::FindControl(std::string_view name) {
    if (EqualNoCase(form_.object.name, name)) return &form_;
    for (PageControl& control : controls_)
        if (EqualNoCase(control.object.name, name)) return &control;
    return nullptr;
}

PageControl* Page::ControlOf(HWND window) {
    // Controls without a window hold 0, so a null handle would match the first of them if it
    // weren't ruled out.
    for (PageControl& control : controls_)
        if (window && control.window == window) return &control;
    return nullptr;
}

// --- Messages ---

INT_PTR Page::Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLongPtr(window, DWLP_USER, lParam);
        // The function that creates the dialog hasn't returned yet, but messages handled until
        // then already need the window.
        reinterpret_cast<Page*>(lParam)->form_.window = window;
        return TRUE;
    }
    // Still null for messages that come before WM_INITDIALOG, such as WM_SETFONT.
    auto* page = reinterpret_cast<Page*>(GetWindowLongPtr(window, DWLP_USER));
    return page ? page->Receive(message, wParam, lParam) : FALSE;
}

INT_PTR Page::Receive(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_COMMAND: TakeCommand(LOWORD(wParam), HIWORD(wParam), static_cast<HWND>(lParam)); return TRUE;
        case WM_NOTIFY: TakeNotification(*reinterpret_cast<const NMHDR*>(lParam)); return TRUE;
        case WM_HSCROLL:
        case WM_VSCROLL:
            if (PageControl* control = ControlOf(static_cast<HWND>(lParam)))
                Raise(control->onChange, *control);
            return TRUE;
        case WM_CONTEXTMENU:
            // Windows sends -1 for the place when the menu was asked for by key; a right click
            // with the mouse does nothing here.
            if (PageControl* control = ControlOf(static_cast<HWND>(wParam));
                control && static_cast<int>(lParam) == -1) {
                pressedKey = VK_APPS;
                Raise(control->onKeyUp, *control);
            }
            return TRUE;
        case componentClicked:
            if (PageControl* control = ControlOf(static_cast<HWND>(wParam))) {
                // The casts to short keep the sign of a place left of or above the control: 0xFFFF
                // is -1, not 65535.
                clickedAt = {static_cast<short>(LOWORD(lParam)), static_cast<short>(HIWORD(lParam))};
                Raise(control->onClick, *control);
            }
            return TRUE;
        case componentToggled:
            if (PageControl* control = ControlOf(static_cast<HWND>(wParam))) {
                // A toggled box reaches the handler as if the space bar had been pressed.
                pressedKey = VK_SPACE;
                Raise(control->onKeyUp, *control);
            }
            return TRUE;
        case WM_DRAWITEM: Draw(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case WM_CTLCOLORDLG:
        case WM_CTLCOLORSTATIC:
        case WM_CTLCOLORBTN:
        case WM_CTLCOLOREDIT:
        // For these messages the dialog procedure returns the brush itself, not TRUE.
        case WM_CTLCOLORLISTBOX: return ColorControl(static_cast<HDC>(wParam), static_cast<HWND>(lParam));
        case WM_TIMER:
            if (wParam == refreshTimer) Refresh();
            return TRUE;
        // Windows uses the low four bits of the command itself, so they are masked out. FALSE
        // leaves the minimizing to Windows.
        case WM_SYSCOMMAND: return (wParam & 0xFFF0) == SC_MINIMIZE && onMinimize && onMinimize();
        case WM_CLOSE:  // only an answer closes a page
            if (onClose) onClose();
            return TRUE;
        default: return FALSE;
    }
}

// A control's window is 0 when a key stands for a click on it.
void Page::TakeCommand(int id, UINT code, HWND window) {
    PageControl* control = ControlOf(window ? window : GetDlgItem(form_.window, id));
    if (!control) return;
    KindOf(*control).command(*this, *control, code);
}

void Page::TakeNotification(const NMHDR& header) {
    PageControl* control = ControlOf(header.hwndFrom);
    if (!control) return;
    switch (header.code) {
        case TVN_SELCHANGED: Raise(control->onChange, *control); break;
        case TVN_ITEMEXPANDING:
            if (control->type.kind == Kind::FolderTree)
                OpenTreeFolder(control->window, reinterpret_cast<const NMTREEVIEW&>(header).itemNew.hItem);
            break;
        case LVN_ITEMCHANGED: {
            const auto& change = reinterpret_cast<const NMLISTVIEW&>(header);
            // The bits that differ between the old and the new state.
            const UINT changed = change.uNewState ^ change.uOldState;
            if (changed & LVIS_STATEIMAGEMASK && !building_) {  // its box was clicked, and so is the item
                LVITEM item;
                item.state = item.stateMask = LVIS_SELECTED | LVIS_FOCUSED;
                SendMessage(control->window, LVM_SETITEMSTATE, static_cast<WPARAM>(change.iItem),
                            reinterpret_cast<LPARAM>(&item));
            }
            if (changed & LVIS_STATEIMAGEMASK) Raise(control->onChange, *control);
            // Just for an item that becomes selected. Going from one item to another also reports
            // the one that loses the selection, and that isn't a click.
            if (changed & change.uNewState & LVIS_SELECTED) Raise(control->onClick, *control);
            break;
        }
        case TCN_SELCHANGE: OpenSheet(*control); break;
        default: break;
    }
}

void Page::OpenSheet(PageControl& tabs) {
    LRESULT left = SendMessage(tabs.window, TCM_GETCURSEL, 0, 0);
    for (const PageControl& sheet : controls_)
        if (sheet.parent == &tabs && left-- == 0) tabs.object.properties["ActivePage"] = sheet.object.name;
    // All controls, since those on a sheet appear and vanish with it.
    for (PageControl& control : controls_) ShowControl(control);
}

void Page::Raise(const PageHandler* handler, PageControl& control) {
    if (building_ || inert_ || !handler) return;
    // A handler may change another control and so raise a second event inside this one; the outer
    // control is put back afterwards.
    const PageControl* before = std::exchange(active_, &control);
    handler->run(*this, control);
    active_ = before;
    RunRules();
}

// --- Answers ---

void Page::Prepare() {
    result_ = 0;
    button_.clear();
    // The button that Cancel disabled works again when the page comes back.
    if (PageControl* control = std::exchange(cancelled_, nullptr)) SetProperty(*control, "Enabled", "True");
    EnableMenuItem(GetSystemMenu(form_.window, FALSE), SC_CLOSE, MF_GRAYED);
    RememberDefaultFolder();
}

void Page::FocusFirst() {
    const PageControl* const wanted = FindControl(form_.object.Text("ActiveControl"));
    // IsWindowVisible also looks at the parents, so in a form that is still hidden this falls back
    // on the first tab stop.
    const bool canHave =
        wanted && wanted->window && IsWindowEnabled(wanted->window) && IsWindowVisible(wanted->window);
    const HWND first = canHave ? wanted->window : GetNextDlgTabItem(form_.window, 0, FALSE);
    SendMessage(form_.window, WM_NEXTDLGCTL, first, TRUE);
    const PageControl* control = ControlOf(first);
    const bool isDocument =
        control && (control->type.kind == Kind::Memo || control->type.kind == Kind::RichText);
    // WM_NEXTDLGCTL selects all the text of an edit control, so this has to come after it.
    if (isDocument) SendMessage(first, EM_SETSEL, 0, 0);  // to be read, not replaced
}

// Only notes the answer; the loop in WaitForAnswer sees it at its next check. The result must not
// be 0, which stands for none yet.
void Page::Answer(int result, const std::string& button) {
    result_ = result;
    button_ = button;
}

PageAnswer Page::WaitForAnswer() {
    const bool isShown =
        TurnDialogMessages(form_.window, [&] { return result_ != 0 || Progress::isInterrupted; });
    if (!isShown) {
        const std::string reason = "There is no screen to show the page \"" + name_ +
                                   "\" on: the setup is cancelled. \"/s\" installs without questions.";
        engine.host.log.WriteTraceLog("      " + reason);
        std::fprintf(stderr, "%s\n", reason.c_str());
    }
    // Without an answer, after an interruption or for want of a screen, the page counts as
    // cancelled.
    return {.result = result_ ? result_ : PageCancel, .button = button_};
}

void Page::Cancel(PageControl& control) {
    if (!IsWindowVisible(form_.window)) return;  // pressed while it was giving way to the next one
    Progress& progress = engine.host.progress;
    // From here on SetAsking(false) has to follow, whatever the user answers.
    if (!progress.SetAsking(true)) return;
    const int answer =
        engine.host.wizard.ShowMessage(engine.WizardCaption(), engine.messages[Message::ReallyCancel],
                                       MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2);
    // Set before the asking ends, so that the flag already stands when SetAsking(false) is called.
    if (answer == IDYES) progress.SetCancelFlag(true);
    progress.SetAsking(false);
    if (answer != IDYES) return;
    SetProperty(control, "Enabled", "False");
    // Prepare enables it again.
    cancelled_ = &control;
    Answer(PageCancel);
}

void Page::MakeInert() {
    inert_ = true;
}

void Page::Write(const PageControl& control, const std::string& value) {
    const std::string variable = control.Variable();
    // The variable is told which handler the value comes from: the one for changes, or else the
    // one for clicks.
    const PageHandler* handler = control.onChange ? control.onChange : control.onClick;
    if (!variable.empty()) engine.variables.SetVariable(variable, value, handler ? handler->name : "");
}

void Page::FocusNext(const PageControl& control) {
    const int next = control.object.Number("TabOrder") + 1;
    // Only among controls with the same parent. After 2 comes 3; when no control has 3, the focus
    // stays. The -1 keeps out controls without a tab order.
    for (const PageControl& each : controls_)
        if (each.parent == control.parent && each.object.Number("TabOrder", -1) == next)
            SetFocus(each.window);
}

// --- Rules ---

void Page::RunRules() {
    const auto valueOf = [&](const std::string& text) {  // "Edit1.Text" is what stands in the edit
        const std::size_t dot = text.find('.');
        // Text whose part before the first dot names no control is taken literally, such as "1.5".
        const PageControl* control = dot == text.npos ? nullptr : FindControl(text.substr(0, dot));
        return control ? Property(*control, text.substr(dot + 1)).value_or(text) : text;
    };
    // SetProperty below can raise events whose handlers end in this method again; the inner call
    // returns at once.
    if (std::exchange(rulesRun_, true)) return;  // once, in the file's order, whatever they change
    for (const PageRule& rule : rules_) {
        const PageControl* control = FindControl(rule.control);
        const std::string value = control ? Property(*control, rule.property).value_or("") : "";
        // A rule for equal values applies when they match, one for unequal values when they
        // differ. Each rule sees what those before it have changed.
        if ((value == valueOf(rule.value)) != rule.equals) continue;
        if (PageControl* target = FindControl(rule.target))
            SetProperty(*target, rule.targetProperty, valueOf(rule.newValue));
    }
    rulesRun_ = false;
}

// --- Links and pages that give way to others ---

void Page::ScheduleRefresh(PageControl& view, int seconds, const std::string& file) {
    // The file shown now is noted so that Refresh can tell whether the user has moved on. A timer
    // with the same id replaces the running one, so one change at most is pending.
    refresh_ = {&view, HtmlFile(view.window), file};
    SetTimer(form_.window, refreshTimer, static_cast<UINT>(seconds) * 1000, nullptr);
}

void Page::Refresh() {
    // Windows timers repeat until they are killed.
    KillTimer(form_.window, refreshTimer);
    // Emptied first, so that a refresh scheduled by FollowRefresh below isn't wiped out.
    const auto [view, shown, next] = std::exchange(refresh_, {});
    if (!view || HtmlFile(view->window) != shown) return;
    LoadHtml(view->window, next);
    SetWindowText(form_.window, HtmlTitle(view->window).c_str());
    FollowRefresh(*view);
}

}  // namespace installer
