/*
 * Fills lists, boxes and trees with drives, folders and files, and turns the user's choice back
 * into a path. ShowPlace notes the shown folder in the control's properties and fills the control;
 * ChosenPlace starts from that note. For folder lists and boxes it builds the rows again and picks
 * one by its index, so both have to use the same helpers in the same order. OpenListedFolder and
 * ShowFilteredFiles join the two: they ask for the choice, then show it.
 */
#include "installer/setup/wizard/folder_choice.h"

#include <algorithm>
#include <set>

#include "installer/script/files.h"
#include "installer/script/texts.h"
#include "installer/setup/wizard/component_lists.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/system/files.h"
#include "platform/window/message.h"
#include "platform/window/window.h"

namespace installer {

namespace {

constexpr const char* folderProperty = "Directory";  // in the control: what it shows

LRESULT Send(HWND window, UINT message, WPARAM wParam, const std::string& text) {
    return SendMessage(window, message, wParam, reinterpret_cast<LPARAM>(text.c_str()));
}

Texts Drives() {
    Texts drives;
    for (char letter = 'A'; letter <= 'Z'; ++letter) {
        const std::string root = std::string(1, letter) + ":\\";
        if (GetDriveType(root.c_str()) != DRIVE_NO_ROOT_DIR) drives.push_back(root);
    }
    return drives;
}

// "C:\", "C:\Program Files", "C:\Program Files\Vendor"
Texts Ancestors(const std::string& folder) {
    Texts all;
    // The first backslash is at 2, and a length of at least 3 keeps it, so the drive stays "C:\"
    // while deeper folders lose theirs. The result is never empty and ends in the folder itself;
    // callers rely on both.
    for (std::size_t end = folder.find('\\'); end != folder.npos; end = folder.find('\\', end + 1))
        all.push_back(folder.substr(0, std::max<std::size_t>(end, 3)));
    if (all.empty() || all.back().size() < folder.size()) all.push_back(folder);
    return all;
}

Texts Subfolders(const std::string& folder) {
    Texts folders = ListSubfolders(folder, false);
    for (std::string& each : folders) each = RemoveBackslash(each);
    return folders;
}

// Three spaces for each level. A drive has no file name and shows as its path.
std::string Indented(std::size_t level, const std::string& path) {
    const std::string name = FileNameOf(path);
    return std::string(level * 3, ' ') + (name.empty() ? path : name);
}

// The folders around the shown one, itself, and those in it.
Texts ListedFolders(const std::string& folder) {
    Texts all = Ancestors(folder);
    const Texts inside = Subfolders(folder);
    all.insert(all.end(), inside.begin(), inside.end());
    return all;
}

std::string Selected(const Texts& paths, LRESULT index) {
    // Without a selection the controls answer -1, which gives an empty path.
    return index >= 0 && index < static_cast<LRESULT>(paths.size()) ? paths[index] : "";
}

// With all drives, not only its own.
Texts FoldersAround(const std::string& folder) {
    Texts all;
    const Texts around = Ancestors(folder);
    // For "C:\Guides" with drives C and D the rows are "C:\", "C:\Guides", "D:\".
    for (const std::string& drive : Drives()) {
        if (EqualNoCase(drive, around.front()))
            all.insert(all.end(), around.begin(), around.end());
        else
            all.push_back(drive);
    }
    return all;
}

constexpr const char* parentFolder = "..";

// Folders end in a backslash.
void ListItems(const PageControl& control, const std::string& folder) {
    const auto add = [&](const std::string& name) { Send(control.window, LB_ADDSTRING, 0, name); };
    SendMessage(control.window, LB_RESETCONTENT, 0, 0);
    if (control.type.kind == Kind::FolderItems) {
        // A drive has itself as its only ancestor, so it gets no way up. ChosenItem relies on that
        // when it takes the last ancestor but one.
        if (Ancestors(folder).size() > 1) add(parentFolder);
        for (const std::string& each : Subfolders(folder)) add(AddBackslash(FileNameOf(each)));
    }
    // A set, as a file may fit several masks: with "*.jpg;*.*" a picture is found twice but listed
    // once. It also sorts the names without regard to case.
    std::set<std::string, LessNoCase> files;
    for (const std::string& mask : SplitDelimitedText(control.object.Text("Mask", "*.*"), ';'))
        for (const std::string& file : FindAllFiles(AddBackslash(folder) + mask, false, false))
            files.insert(FileNameOf(file));
    std::ranges::for_each(files, add);
}

std::string ChosenItem(HWND list, const std::string& folder) {
    const LRESULT index = SendMessage(list, LB_GETCURSEL, 0, 0);
    if (index < 0) return "";
    // The length doesn't count the closing zero. LB_GETTEXT writes it where the string keeps its
    // own.
    std::string name(static_cast<std::size_t>(SendMessage(list, LB_GETTEXTLEN, index, 0)), '\0');
    SendMessage(list, LB_GETTEXT, index, reinterpret_cast<LPARAM>(name.data()));
    if (name == parentFolder) return Ancestors(folder).rbegin()[1];
    // "C:\Guides" and the row "Maps\" give "C:\Guides\Maps".
    return AddBackslash(folder) + RemoveBackslash(name);
}

// --- Tree ---

HTREEITEM AddFolder(HWND tree, HTREEITEM parent, const std::string& path) {
    std::string name = FileNameOf(path).empty() ? path : FileNameOf(path);
    TVINSERTSTRUCT insert;
    insert.hParent = parent;
    insert.item.mask = TVIF_TEXT | TVIF_CHILDREN;
    insert.item.pszText = name.data();
    // Gives the item its button for opening although nothing is below it yet. OpenTreeFolder adds
    // the folders later, so a drive isn't read down to its last level.
    insert.item.cChildren = !Subfolders(path).empty();
    return static_cast<HTREEITEM>(SendMessage(tree, TVM_INSERTITEM, 0, reinterpret_cast<LPARAM>(&insert)));
}

std::string FolderOfItem(HWND tree, HTREEITEM item) {
    const std::string path = TreePath(tree, item);  // the drive brings its own backslash
    return ReplaceText(path, ":\\\\", ":\\");
}

// Builds the tree anew from the drives and goes down one level at a time. OpenTreeFolder has to
// fill a level before its first child can be asked for. The shown folder is selected but not
// expanded, as the loop ends before that.
void ShowInTree(HWND tree, const std::string& folder) {
    SendMessage(tree, TVM_DELETEITEM, 0, TVI_ROOT);
    for (const std::string& drive : Drives()) AddFolder(tree, TVI_ROOT, drive);
    HTREEITEM item = NextTreeItem(tree, TVGN_ROOT, 0);
    for (const std::string& level : Ancestors(folder)) {
        // Compared without the last backslash, because a drive has one and other folders don't.
        while (item && !EqualNoCase(RemoveBackslash(FolderOfItem(tree, item)), RemoveBackslash(level)))
            item = NextTreeItem(tree, TVGN_NEXT, item);
        // A level that isn't found leaves the one above it selected.
        if (!item) return;
        OpenTreeFolder(tree, item);
        SendMessage(tree, TVM_SELECTITEM, TVGN_CARET, item);
        if (EqualNoCase(level, folder)) break;
        SendMessage(tree, TVM_EXPAND, TVE_EXPAND, item);
        item = NextTreeItem(tree, TVGN_CHILD, item);
    }
    SendMessage(tree, TVM_ENSUREVISIBLE, 0, NextTreeItem(tree, TVGN_CARET, 0));
}

}  // namespace

void OpenTreeFolder(HWND tree, HANDLE item) {
    // What has been filled stays as it is, so opening an item again adds nothing twice.
    if (NextTreeItem(tree, TVGN_CHILD, item)) return;
    for (const std::string& folder : Subfolders(FolderOfItem(tree, item))) AddFolder(tree, item, folder);
}

void ShowPlace(PageControl& control, const std::string& path) {
    const std::string folder = NearestFolder(path);
    // If no part of the path is found, the control keeps what it shows.
    if (folder.empty()) return;
    control.object.properties[folderProperty] = folder;
    const HWND window = control.window;
    switch (control.type.kind) {
        case Kind::Files:
        case Kind::FolderItems:
            ListItems(control, folder);
            // The path may name a file: its folder is listed and the file selected. If the mask
            // hides it, the search answers -1, and setting that clears the selection.
            if (FileExists(path)) {
                const LRESULT item =
                    Send(window, LB_FINDSTRINGEXACT, static_cast<WPARAM>(-1), FileNameOf(path));
                SendMessage(window, LB_SETCURSEL, static_cast<WPARAM>(item), 0);
            }
            break;
        case Kind::Folders: {
            SendMessage(window, LB_RESETCONTENT, 0, 0);
            // For "C:\Guides" own is 2: the drive is indented by 0, the folder by 1, and all that
            // is in it by 2. The folder's own row is therefore own - 1.
            const std::size_t own = Ancestors(folder).size();
            const Texts listed = ListedFolders(folder);
            for (std::size_t i = 0; i < listed.size(); ++i)
                Send(window, LB_ADDSTRING, 0, Indented(std::min(i, own), listed[i]));
            SendMessage(window, LB_SETCURSEL, own - 1, 0);
            break;
        }
        case Kind::FolderCombo: {
            SendMessage(window, CB_RESETCONTENT, 0, 0);
            for (const std::string& each : FoldersAround(folder)) {
                const LRESULT item =
                    Send(window, CB_ADDSTRING, 0, Indented(Ancestors(each).size() - 1, each));
                if (EqualNoCase(each, folder))
                    SendMessage(window, CB_SETCURSEL, static_cast<WPARAM>(item), 0);
            }
            break;
        }
        case Kind::Drives:
            SendMessage(window, CB_RESETCONTENT, 0, 0);
            for (const std::string& drive : Drives()) Send(window, CB_ADDSTRING, 0, drive);
            // Finds the row that begins with the drive's letter: "C" selects "C:\".
            Send(window, CB_SELECTSTRING, static_cast<WPARAM>(-1), folder.substr(0, 1));
            break;
        case Kind::FolderTree: ShowInTree(window, folder); break;
        default: break;
    }
}

// The rows of folder lists and boxes show indented names, not paths. So the paths are built again
// from the noted folder and the index chooses among them.
std::string ChosenPlace(const PageControl& control) {
    const std::string folder = control.object.Text(folderProperty);
    const HWND window = control.window;
    switch (control.type.kind) {
        case Kind::Files:
        case Kind::FolderItems: return ChosenItem(window, folder);
        case Kind::Folders: return Selected(ListedFolders(folder), SendMessage(window, LB_GETCURSEL, 0, 0));
        case Kind::FolderCombo:
            return Selected(FoldersAround(folder), SendMessage(window, CB_GETCURSEL, 0, 0));
        case Kind::Drives: return Selected(Drives(), SendMessage(window, CB_GETCURSEL, 0, 0));
        case Kind::FolderTree: {
            const HTREEITEM item = NextTreeItem(window, TVGN_CARET, 0);
            return item ? FolderOfItem(window, item) : "";
        }
        default: return "";
    }
}

void OpenListedFolder(PageControl& control) {
    const std::string place = ChosenPlace(control);
    if (FolderExists(place)) ShowPlace(control, place);
}

// "Pictures|*.jpg;*.png|All files|*.*"
std::vector<FileFilter> FileFilters(const PageObject& box) {
    const Texts parts = SplitDelimitedText(box.Text("Filter"), '|');
    std::vector<FileFilter> filters;
    // Names and masks come in pairs; a last name without masks is left out.
    for (std::size_t i = 0; i + 1 < parts.size(); i += 2) filters.push_back({parts[i], parts[i + 1]});
    return filters;
}

void ShowFilteredFiles(Page& page, const PageControl& box) {
    const std::vector<FileFilter> filters = FileFilters(box.object);
    const auto chosen = static_cast<std::size_t>(SendMessage(box.window, CB_GETCURSEL, 0, 0));
    PageControl* list = LinkedList(page, box);
    // Without a selection the index is -1, which becomes the largest size_t, so the one test
    // covers that too.
    if (!list || chosen >= filters.size()) return;
    // Asked before ShowPlace empties the list. A chosen file is selected again if the new masks
    // still show it; with none chosen the folder stays.
    const std::string place = ChosenPlace(*list);
    list->object.properties["Mask"] = filters[chosen].masks;
    ShowPlace(*list, place.empty() ? list->object.Text(folderProperty) : place);
}

PageControl* LinkedList(Page& page, const PageControl& control) {
    struct Link {
        Kind from;
        const char* property;
        Kind to;
    };
    constexpr Link links[] = {{Kind::Drives, "DirList", Kind::Folders},
                              {Kind::Folders, "FileList", Kind::Files},
                              {Kind::Combo, "FileList", Kind::Files}};
    // Each kind has one row, so the first that fits decides. A control of that name but of another
    // kind counts as none: "DirList" has to name a list of folders.
    for (const auto& [from, property, to] : links) {
        if (control.type.kind != from) continue;
        PageControl* list = page.FindControl(control.object.Text(property));
        return list && list->type.kind == to ? list : nullptr;
    }
    return nullptr;
}

}  // namespace installer
