// What happens on events: the handlers that page files name. Afterwards the page's rules run.
#include <algorithm>

#include "installer/script/files.h"
#include "installer/script/texts.h"
#include "installer/setup/wizard/component_lists.h"
#include "installer/setup/wizard/edit_mask.h"
#include "installer/setup/wizard/folder_choice.h"
#include "installer/setup/wizard/html_text.h"
#include "installer/setup/wizard/html_view.h"
#include "installer/setup/wizard/page.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/common_dialogs.h"
#include "platform/system/shell.h"
#include "platform/system/sound.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"

namespace installer {

namespace {

constexpr std::string_view newline = "$NEWLINE$";

std::string TextOf(const PageControl& control) {
    return WindowText(control.window);
}

// --- Buttons: their tag says what a click means ---

enum Meaning { Next = 1, Back, Cancel, Browse, Custom, BrowseVariable };

void Click(Page& page, PageControl& control) {
    const std::string& name = control.object.name;
    switch (control.Tag()) {
        case Next:
            if (page.AcceptsFolders() && page.AcceptsSpace()) page.Answer(PageNext);
            return;
        case Back: return page.Answer(PageBack);
        case Cancel: return page.Cancel(control);
        case Custom: return page.Answer(PageButton, name);
        case Browse: {
            const std::string target = page.engine.variables.GetVariable("TARGETDIR");
            if (const auto folder = AskForFolder(page.Window(), "", target)) page.SetBrowsedFolder(*folder);
            break;
        }
        case BrowseVariable:
            if (const auto folder = AskForFolder(page.Window(), "")) page.SetCustomDirectory(*folder, name);
            break;
        default: break;
    }
}

// --- Fields and choices: they write their variables ---

void ChangeEdit(Page& page, PageControl& edit) {
    const std::string text = TextOf(edit);
    const std::u16string characters = Widen(text);
    const auto most = static_cast<std::size_t>(edit.object.Number("MaxLength"));
    if (most > 0 && characters.size() > most) {  // pasted; comes back here with the text that fits
        SetWindowText(edit.window, Narrow(characters.substr(0, most)).c_str());
        return;
    }
    page.IsFolderField(edit) ? page.WriteFolder(edit, text) : page.Write(edit, text);
    page.ShowStaticTexts();
    page.RefreshBoundControls();
    if (most > 0 && characters.size() == most && GetFocus() == edit.window) page.FocusNext(edit);
}

void ChangeMaskEdit(Page& page, PageControl& edit) {
    const EditMask mask(edit.object.Text("EditMask"));
    const std::string text = TextOf(edit);
    const std::string fitting = mask.Fit(text);
    if (fitting != text) {  // comes back here with the text that fits
        SetWindowText(edit.window, fitting.c_str());
        SendMessage(edit.window, EM_SETSEL, fitting.size(), static_cast<LPARAM>(fitting.size()));
        return;
    }
    page.Write(edit, mask.Value(text));
    page.ShowStaticTexts();
    page.RefreshBoundControls();
}

void LeaveFullMask(Page& page, PageControl& edit) {
    const EditMask mask(edit.object.Text("EditMask"));
    if (mask.IsFull(TextOf(edit)) && GetFocus() == edit.window) page.FocusNext(edit);
}

void ChangeMemo(Page& page, PageControl& memo) {
    page.Write(memo, EncodeNewlines(TextOf(memo)));
    page.ShowStaticTexts();
}

void WriteCheck(Page& page, PageControl& box) {
    page.Write(box, BoolToText(page.Property(box, "Checked") == "True"));
}

void WriteRadios(Page& page, PageControl&) {
    for (PageControl& control : page.Controls())
        if (control.type.kind == Kind::Radio) WriteCheck(page, control);
}

void WriteCombo(Page& page, PageControl& combo) {
    page.Write(combo, TextOf(combo));
    ShowFilteredFiles(page, combo);
}

void WriteSelection(Page& page, PageControl& list) {
    std::string chosen;
    const LRESULT count = SendMessage(list.window, LB_GETCOUNT, 0, 0);
    for (LRESULT i = 0; i < count; ++i) {
        if (SendMessage(list.window, LB_GETSEL, static_cast<WPARAM>(i), 0) <= 0) continue;
        const LRESULT length = SendMessage(list.window, LB_GETTEXTLEN, static_cast<WPARAM>(i), 0);
        std::string item(static_cast<std::size_t>(length) + 1, '\0');
        SendMessage(list.window, LB_GETTEXT, static_cast<WPARAM>(i), reinterpret_cast<LPARAM>(item.data()));
        chosen.append(item.c_str()).append(newline);
    }
    page.Write(list, chosen);
}

void WritePosition(Page& page, PageControl& track) {
    page.Write(track, page.Property(track, "Position").value_or("0"));
}

void WritePlace(Page& page, PageControl& control) {
    const std::string place = ChosenPlace(control);
    if (place.empty()) return;
    page.Write(control, place);
    if (PageControl* list = LinkedList(page, control)) {
        ShowPlace(*list, place);
        WritePlace(page, *list);
    }
    page.RefreshBoundControls();
    if (control.Tag() == 1) page.SetBrowsedFolder(FolderExists(place) ? place : FolderOf(place));
}

// --- Components ---

void SelectCheckItem(Page& page, PageControl& list) {
    const LRESULT item = SendMessage(list.window, LVM_GETNEXTITEM, static_cast<WPARAM>(-1), LVNI_SELECTED);
    if (list.Tag() == 1 && item >= 0)
        page.selectedComponent = ComponentOfItem(page.engine.components, static_cast<int>(item));
    page.ShowStaticTexts();
}

void ChangeChecks(Page& page, PageControl& list) {
    if (list.Tag() == 1) {
        ApplyCheckListToComponents(list.window, page.engine.components);
        page.ShowStaticTexts();
    }
    page.Write(list, CheckedItems(list.window));
}

HTREEITEM SelectedNode(const PageControl& tree) {
    return NextTreeItem(tree.window, TVGN_CARET, 0);
}

void SelectNode(Page& page, PageControl& tree) {
    const HTREEITEM node = SelectedNode(tree);
    if (!node) return;
    page.Write(tree, TreeText(tree.window, node));
    if (tree.Tag() == 1) page.selectedComponent = SelectedComponent(tree.window, page.engine.components);
    page.ShowStaticTexts();
}

bool MayChoose(const Page& page, const PageControl& tree, HTREEITEM node) {
    const Components& components = page.engine.components;
    return tree.Tag() == 1 && node &&
           !components.IsComponentOrParentFixed(ComponentOfNode(tree.window, node, components));
}

void AskForComponent(Page& page, PageControl& tree, HTREEITEM node, POINT at) {
    if (!MayChoose(page, tree, node)) return;
    ClientToScreen(tree.window, &at);
    if (ShowComponentMenu(tree.window, node, at, page.engine.components, page.engine.messages))
        page.ShowStaticTexts();
}

void ClickTree(Page& page, PageControl& tree) {
    TVHITTESTINFO hit;
    hit.pt = page.clickedAt;
    SendMessage(tree.window, TVM_HITTEST, 0, reinterpret_cast<LPARAM>(&hit));
    if (hit.flags & TVHT_ONITEMICON) AskForComponent(page, tree, hit.hItem, hit.pt);
}

void PressTreeKey(Page& page, PageControl& tree) {
    const HTREEITEM node = SelectedNode(tree);
    if (page.pressedKey == VK_SPACE && MayChoose(page, tree, node)) {
        ToggleComponent(tree.window, node, page.engine.components);
        page.ShowStaticTexts();
    }
    if (page.pressedKey != VK_APPS || !node) return;
    RECT place;
    std::copy_n(reinterpret_cast<const char*>(&node), sizeof node, reinterpret_cast<char*>(&place));
    SendMessage(tree.window, TVM_GETITEMRECT, TRUE, reinterpret_cast<LPARAM>(&place));
    AskForComponent(page, tree, node, {place.right, place.bottom});
}

constexpr PageHandler handlers[] = {
    {"Edit1Change", ChangeEdit},
    {"MaskEdit1Change", ChangeMaskEdit},
    {"MaskEdit1KeyUp", LeaveFullMask},
    {"Memo1Change", ChangeMemo},
    {"RichEdit1Change", ChangeMemo},
    {"CheckBox1Click", WriteCheck},
    {"RadioButton1Click", WriteRadios},
    {"ComboBox1Click", WriteCombo},
    {"ComboBox1Change", WriteCombo},
    {"ListBox1Click", WriteSelection},
    {"CheckListBox1Click", SelectCheckItem},
    {"CheckListBox1ClickCheck", ChangeChecks},
    {"TreeView1Change", SelectNode},
    {"TreeView1MouseUp", ClickTree},
    {"TreeView1KeyUp", PressTreeKey},
    {"TrackBar1Change", WritePosition},
    {"FileListBox1Change", WritePlace},
    {"DirectoryListBox1Change", WritePlace},
    {"DriveComboBox1Change", WritePlace},
    {"PTShellTree1Change", WritePlace},
    {"PTShellCombo1Change", WritePlace},
    {"PTShellList1Change", WritePlace},
    {"Button1Click", Click},
    {"BitBtn1Click", Click},
    {"SpeedButton1Click", Click},
    {"RzBmpButton1Click", Click},
    {"Label1Click", Click},
    {"Image1Click", Click},
    {"Shape1MouseUp", Click},
};

}  // namespace

const PageHandler* FindPageHandler(std::string_view name) {
    const auto found =
        std::ranges::find_if(handlers, [&](const auto& each) { return EqualNoCase(each.name, name); });
    return found == std::end(handlers) ? nullptr : found;
}

// --- Links and refreshes of HTML views ---

void Page::FollowLink(PageControl& view) {
    const std::string link = ClickedLink(view.window);
    const std::size_t mark = std::min(link.find('#'), link.size());
    const std::string part = link.substr(std::min(mark + 1, link.size()));
    if (mark == 0) return ShowHtmlPart(view.window, part);
    const std::size_t scheme = link.find(':');
    const bool isLocal = scheme == link.npos || scheme < 2 || FindText(link, "FILE:", true) != link.npos;
    if (!isLocal) {
        const bool isOpened = EqualNoCase(link.substr(0, scheme), "http") ||
                              EqualNoCase(link.substr(0, scheme), "https") ||
                              EqualNoCase(link.substr(0, scheme), "mailto");
        if (isOpened) ShellExecute(form_.window, "open", link.c_str(), nullptr, nullptr, SW_SHOWNORMAL);
        return;
    }
    const std::size_t end = std::min({link.find(' '), link.find('?'), mark});
    std::string file = FileOfAddress(link.substr(0, end));
    if (file.find(':') == file.npos) file = FolderOf(HtmlFile(view.window)) + file;
    const std::string extension = ToUpper(FileExtNoDot(file));
    if (!FileExists(file)) return;
    if (extension == "WAV") {
        PlaySound(file.c_str(), 0, SND_ASYNC | SND_FILENAME);
    } else if (extension == "EXE") {
        const std::string parameters = link.substr(std::min(end + 1, link.size()));
        ShellExecute(form_.window, "open", file.c_str(), parameters.c_str(), nullptr, SW_SHOWNORMAL);
    } else if (extension != "HTM" && extension != "HTML") {  // a manual or a picture
        ShellExecute(form_.window, "open", file.c_str(), nullptr, nullptr, SW_SHOWNORMAL);
    } else {
        LoadHtml(view.window, file);
        ShowHtmlPart(view.window, part);
        FollowRefresh(view);
    }
}

// To another page that came with the product.
void Page::FollowRefresh(PageControl& view) {
    const auto [seconds, address] = RefreshOfHtml(view.window);
    const std::string file = engine.setup.supportFolder + FileOfAddress(address);
    if (!address.empty() && FileExists(file)) ScheduleRefresh(view, seconds, file);
}

}  // namespace installer
