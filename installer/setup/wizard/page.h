// One page of the wizard: a form file's controls as windows, their texts and events, and the user's answer.
//
// Controls are bound to the script's variables by their Hint. What a click on a control does, and what a
// static text tells, stands in its Tag (page_handlers.cpp, page_build.cpp).
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "installer/script/engine.h"
#include "installer/setup/wizard/control_classes.h"
#include "installer/setup/wizard/page_file.h"
#include "installer/setup/wizard/page_rules.h"
#include "platform/drawing/gdi_object.h"
#include "platform/window/window_messages.h"

namespace installer {

class Page;
struct PageControl;

struct PageHandler {
    const char* name;  // as page files say it
    void (*run)(Page& page, PageControl& control);
};
const PageHandler* FindPageHandler(std::string_view name);

struct PageControl {
    const PageControlClass& type;
    PageObject object;  // without its children
    PageControl* parent = nullptr;
    int id = 0;  // IDOK: Enter presses it; IDCANCEL: Escape does
    HWND window = 0;
    std::string designText{};
    GdiObject picture{};  // an icon
    const PageHandler* onChange = nullptr;
    const PageHandler* onClick = nullptr;
    const PageHandler* onKeyUp = nullptr;

    int Tag() const { return object.Number("Tag"); }
    std::string Variable() const { return ToUpper(object.Text("Hint")); }  // empty: not bound
};

class Page {
  public:
    // Throws std::runtime_error for a file that can't be read, or names controls or handlers that aren't
    // there.
    Page(const std::string& file, Engine& engine);
    ~Page();
    Page(const Page&) = delete;
    Page& operator=(const Page&) = delete;

    HWND Window() const { return form_.window; }

    // --- What the wizard does with it ---

    void Build();         // refreshes all controls from the variables
    void ShowProgress();  // what the engine's progress says now
    void ShowTitle();
    void MakeInert();            // it no longer writes variables
    PageAnswer WaitForAnswer();  // handles messages until the user has chosen
    void Prepare();              // before each display: it waits for an answer again
    void FocusFirst();
    std::function<bool()> onMinimize{};  // true: hidden in another way
    std::function<void()> onClose{};     // the user would like it to close

    // --- For its handlers ---

    Engine& engine;
    std::string selectedComponent;
    POINT clickedAt;     // in the control that the event comes from
    int pressedKey = 0;  // VK_...

    std::deque<PageControl>& Controls() { return controls_; }
    PageControl* FindControl(std::string_view name);  // the form itself by its own name
    std::optional<std::string> Property(const PageControl& control, std::string_view name) const;
    void SetProperty(PageControl& control, const std::string& name, const std::string& value);

    void Write(const PageControl& control, const std::string& value);  // into its variable
    void Answer(int result, const std::string& button = "");
    void Cancel(PageControl& control);  // when the user means it
    // Fields for folders show paths as this machine writes them; their variables have the system's form.
    bool IsFolderField(const PageControl& control) const;
    void WriteFolder(const PageControl& field, const std::string& typed);
    bool AcceptsSharing(const std::string& folder);
    bool AcceptsFolders();  // else the user has been told why not
    bool AcceptsSpace();    // or the user has said so
    std::int64_t SpaceNeeded() const;
    void SetBrowsedFolder(const std::string& folder);
    void SetCustomDirectory(const std::string& folder, const std::string& variable);
    void ShowStaticTexts();
    void RefreshBoundControls();
    void FocusNext(const PageControl& control);  // the one whose tab order is one more

    // --- For the kinds of controls (control_kinds.h) ---

    void Raise(const PageHandler* handler, PageControl& control);
    void FollowLink(PageControl& view);
    bool IsOpen(const PageControl& sheet) const;
    void FitLabel(PageControl& control) const;
    COLORREF ColorOf(const PageControl& control) const;
    HBRUSH BrushOf(COLORREF color);
    void ShowDocument(PageControl& control, const std::string& name);  // "readme" or "license"
    void ShowChosenComponents(PageControl& control);
    void ShowHtml(PageControl& control);

  private:
    static INT_PTR Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    INT_PTR Receive(UINT message, WPARAM wParam, LPARAM lParam);

    // page.cpp
    void AddControl(PageObject object, PageControl* parent);
    void BindHandlers(PageControl& control);
    void TakeCommand(int id, UINT code, HWND window);
    void TakeNotification(const NMHDR& header);
    PageControl* ControlOf(HWND window);
    void OpenSheet(PageControl& tabs);
    void RunRules();
    void ScheduleRefresh(PageControl& view, int seconds, const std::string& file);
    void Refresh();

    // page_properties.cpp
    void FollowChange(PageControl& control);

    // page_handlers.cpp
    void FollowRefresh(PageControl& view);

    // page_windows.cpp
    void CreateForm();
    std::vector<PageControl*> InCreationOrder(PageControl* parent);
    void CreateControl(PageControl& control);
    void ConnectArrows(PageControl& arrows);
    POINT PlaceOf(const PageControl& control) const;
    void ShowControl(PageControl& control);  // or hides it, as its own and its parents' properties say
    HFONT FontOf(const PageControl& control);
    INT_PTR ColorControl(HDC dc, HWND window);
    void Draw(const DRAWITEMSTRUCT& item);

    // page_build.cpp
    void BuildControl(PageControl& control);
    void ShowCaption(PageControl& control);
    std::string SupportFile(const std::string& name, const std::string& extension) const;
    void RememberDefaultFolder();
    std::string WhyNotThere(const std::string& folder) const;

    const std::string name_;  // of the file, without folder and extension
    const std::vector<PageRule> rules_;
    PageControl form_;
    std::deque<PageControl> controls_;
    std::map<std::string, GdiObject> fonts_;
    std::map<COLORREF, GdiObject> brushes_;

    bool building_ = true;  // no handler runs
    bool inert_ = false;
    bool rulesRun_ = false;
    const PageControl* active_ = nullptr;  // whose event is being handled
    int result_ = 0;                       // 0: none yet
    std::string button_;
    PageControl* cancelled_ = nullptr;  // disabled since the user cancelled
    std::string defaultFolder_;         // TARGETDIR when the page appeared ...
    std::string defaultSubfolder_;      // ... and what of it didn't exist

    // A page of the HTML view that will give way to another.
    struct PendingRefresh {
        PageControl* view = nullptr;
        std::string shown, next;
    } refresh_;
};

}  // namespace installer
