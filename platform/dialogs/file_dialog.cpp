/*
 * Asks the user for files to open, for a name to save under, or for a folder. Tables of controls
 * are laid out into a template, and an object on the caller's stack holds the state while the
 * modal dialog runs. The dialog's messages are handed on to that object. Whatever changes the
 * folder goes through one path: the folder is checked, its entries are read, then sorted and
 * shown. The answer is checked name by name before the dialog ends, and it stays empty if the user
 * cancels.
 */
#include "platform/dialogs/file_dialog.h"

#include <algorithm>
#include <filesystem>
#include <mutex>
#include <span>

#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/ask_for_name.h"
#include "platform/dialogs/folder_contents.h"
#include "platform/drawing/gdi.h"
#include "platform/system/paths.h"
#include "platform/window/control_hooks.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"

namespace fs = std::filesystem;

namespace {

// Begins at 100, clear of IDOK and IDCANCEL, which the tables use beside these numbers.
enum Item {
    Prompt = 100,
    FolderLabel,
    FolderField,
    Up,
    Places,
    List,
    NameLabel,
    NameField,
    TypeLabel,
    TypeBox,
    NewFolder
};

// What a control does when the window grows.
enum Growth : unsigned { Stays = 0, MovesRight = 1, MovesDown = 2, Widens = 4, Heightens = 8 };

struct Control {
    int id;
    const char* className;
    const char* text;
    const char* german;
    DWORD style;
    // Holds the edges, not the size: {86, 7, 334, 20} is 248 wide and 13 high.
    RECT place;  // dialog units
    unsigned growth;
};

constexpr DWORD field = WS_BORDER | WS_TABSTOP | ES_AUTOHSCROLL;
constexpr DWORD placeList = WS_BORDER | WS_TABSTOP | WS_VSCROLL | LBS_NOTIFY | LBS_NOINTEGRALHEIGHT;
constexpr DWORD fileList = WS_BORDER | WS_TABSTOP | LVS_REPORT | LVS_SHOWSELALWAYS;
// The order is that of Tab, and a label must stand right before its field for the access key to
// lead there. List has to stay last, because Layout adds a style to the item added last.
constexpr Control commonControls[] = {
    {FolderLabel, "STATIC", "&Folder:", "&Ordner:", 0, {7, 9, 50, 17}, Stays},
    {FolderField, "EDIT", "", "", field, {86, 7, 334, 20}, Widens},
    {Up, "BUTTON", "&Up", "&Höher", WS_TABSTOP, {338, 7, 373, 20}, MovesRight},
    {Places, "LISTBOX", "", "", placeList, {7, 26, 80, 166}, Heightens},
    {List, "SysListView32", "", "", fileList, {86, 26, 373, 166}, Widens | Heightens},
};
// The height of TypeBox includes its dropped list, so it reaches far below the other controls.
constexpr Control fileControls[] = {
    {NameLabel, "STATIC", "File &name:", "Datei&name:", 0, {7, 174, 80, 182}, MovesDown},
    {NameField, "EDIT", "", "", field, {86, 172, 373, 185}, MovesDown | Widens},
    {TypeLabel, "STATIC", "Files of &type:", "Datei&typ:", 0, {7, 192, 80, 200}, MovesDown},
    {TypeBox, "COMBOBOX", "", "", WS_TABSTOP | WS_VSCROLL | CBS_DROPDOWNLIST, {86, 190, 226, 290}, MovesDown},
};
constexpr Control folderControls[] = {
    {NewFolder, "BUTTON", "&New folder...", "&Neuer Ordner...", WS_TABSTOP, {7, 190, 87, 204}, MovesDown},
};
// Layout fills in the first button's text by its place, second from the end, so these two must
// stay in this order and be added last.
constexpr Control endings[] = {
    {IDOK, "BUTTON", "", "", WS_TABSTOP | BS_DEFPUSHBUTTON, {269, 190, 319, 204}, MovesRight | MovesDown},
    {IDCANCEL, "BUTTON", "Cancel", "Abbrechen", WS_TABSTOP, {323, 190, 373, 204}, MovesRight | MovesDown},
};

DialogTemplate Layout(const FileQuestion& question) {
    const bool folders = question.kind == FileQuestion::Folder;
    const int top = question.prompt.empty() ? 0 : 14;
    // A prompt moves everything below it down by 14 units, and a folder question saves the 18
    // units of the name's row. For a folder with a prompt, end is 14 - 18 = -4, so the dialog is
    // 207 high and OK lies at 186.
    const int end = folders ? top - 18 : top;  // there is no name to ask for
    DialogTemplate box;
    box.caption = question.title;
    box.style = WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | DS_CENTER | WS_VISIBLE;
    box.width = 380;
    box.height = 211 + end;
    box.fontName = "MS Shell Dlg";
    box.fontSize = 8;
    const auto add = [&](std::span<const Control> controls, int down) {
        for (const Control& control : controls) {
            const auto& [left, upper, right, lower] = control.place;
            AddControl(box, control.className, InUsersLanguage(control.text, control.german), control.style,
                       control.id, left, upper + down, right - left, lower - upper);
        }
    };
    // SS_NOPREFIX shows an & in the caller's text as it is and keeps it from becoming an access
    // key.
    const Control prompt{
        Prompt,          "STATIC", question.prompt.c_str(), question.prompt.c_str(), SS_NOPREFIX,
        {7, 7, 373, 16}, Stays};
    if (top) add({&prompt, 1}, 0);
    add(commonControls, top);
    // Reaches List, so it must come right after commonControls were added and before anything else
    // is.
    if (!question.several) box.items.back().style |= LVS_SINGLESEL;
    if (folders)
        add(folderControls, end);
    else
        add(fileControls, top);
    add(endings, end);
    // The text depends on the question, so the table leaves it empty.
    box.items[box.items.size() - 2].text = question.kind == FileQuestion::Save
                                               ? InUsersLanguage("&Save", "&Speichern")
                                           : folders ? "OK"
                                                     : InUsersLanguage("&Open", "Ö&ffnen");
    return box;
}

// Small pictures of a folder and of a file.
class FileIcons {
  public:
    // The values are places in the image list, so the constructor has to draw the pictures in this
    // order.
    enum Icon { Folder, File };

    FileIcons() : list_(ImageList_Create(size, size, ILC_MASK, 2, 0)) {
        // Later parts cover earlier ones: the tab, the folder in the color of its edge, and then a
        // lighter area one pixel smaller on each side.
        draw(
            {{{1, 3, 7, 5}, folderEdge}, {{1, 4, 15, 14}, folderEdge}, {{2, 6, 14, 13}, RGB(250, 214, 122)}});
        draw({{{3, 1, 13, 15}, fileEdge},
              {{4, 2, 12, 14}, RGB(255, 255, 255)},
              {{6, 5, 10, 6}, fileEdge},
              {{6, 8, 10, 9}, fileEdge},
              {{6, 11, 9, 12}, fileEdge}});
    }
    ~FileIcons() { ImageList_Destroy(list_); }
    // A copy would destroy the same image list a second time.
    FileIcons(const FileIcons&) = delete;
    FileIcons& operator=(const FileIcons&) = delete;

    HIMAGELIST list() const { return list_; }

  private:
    static constexpr int size = 16;
    // Pixels in the color clear become transparent, so no part of a picture may use it.
    static constexpr COLORREF clear = RGB(255, 0, 255), folderEdge = RGB(214, 164, 58),
                              fileEdge = RGB(130, 142, 156);

    void draw(std::initializer_list<std::pair<RECT, COLORREF>> parts) const {
        const HDC dc = CreateCompatibleDC(0);
        const HBITMAP bitmap = CreateCompatibleBitmap(0, size, size);
        SelectObject(dc, bitmap);
        const auto fill = [dc](const RECT& area, COLORREF color) {
            const HBRUSH brush = CreateSolidBrush(color);
            FillRect(dc, &area, brush);
            DeleteObject(brush);
        };
        fill({0, 0, size, size}, clear);
        for (const auto& [area, color] : parts) fill(area, color);
        // A bitmap can't be used elsewhere while it is selected into a DC, so the DC has to go
        // before the image list reads the bitmap. The list keeps its own copy, and the bitmap can
        // be deleted afterwards.
        DeleteDC(dc);
        ImageList_AddMasked(list_, bitmap, clear);
        DeleteObject(bitmap);
    }

    const HIMAGELIST list_;
};

// The state of one dialog while it is open. It refers to the caller's question and writes the
// chosen filter back into it, so the question must outlive it. Work on the list goes from open
// through read to fill, and the later steps can be started alone: another filter only reads again,
// another order only fills again.
class FileDialog {
  public:
    explicit FileDialog(FileQuestion& question) : question_(question) {}
    // Filled by accept alone, right before the dialog ends. If it is empty, nothing was chosen.
    std::vector<std::string> chosen;

    // The sizes are taken first, as the measure for all later growth and as the smallest size
    // allowed. The columns must exist before open fills the list. A folder question has no name or
    // type controls, and what is sent to those goes nowhere.
    void start(HWND dialog) {
        dialog_ = dialog;
        GetClientRect(dialog, &client_);
        GetWindowRect(dialog, &smallest_);
        for (const Place& place : places_) addText(Places, LB_ADDSTRING, place.name);
        for (const auto& [name, patterns] : question_.filters) addText(TypeBox, CB_ADDSTRING, name);
        SendDlgItemMessage(dialog, TypeBox, CB_SETCURSEL, question_.filter, 0);
        SetDlgItemText(dialog, NameField, question_.name.c_str());
        makeColumns();
        open(question_.folder);
        // Typing a name comes first when asking for files. For a folder the list gets the focus,
        // or the folder field if the list has nothing to choose.
        const int first = question_.kind != FileQuestion::Folder ? NameField
                          : entries_.empty()                     ? FolderField
                                                                 : List;
        SendMessage(dialog, WM_NEXTDLGCTL, GetDlgItem(dialog, first), TRUE);
    }

    void command(int item, int notification) {
        if (item == Up && notification == BN_CLICKED) return goUp();
        if (item == Places && notification == LBN_SELCHANGE) {
            const LRESULT place = SendDlgItemMessage(dialog_, Places, LB_GETCURSEL, 0, 0);
            if (place >= 0) open(places_[static_cast<std::size_t>(place)].folder);
            return;
        }
        if (item == TypeBox && notification == CBN_SELCHANGE) {
            // Without a selection the answer is -1, which would become a huge index. It counts as
            // the first filter.
            question_.filter = static_cast<std::size_t>(
                std::max<LRESULT>(SendDlgItemMessage(dialog_, TypeBox, CB_GETCURSEL, 0, 0), 0));
            return read();
        }
        if (notification != BN_CLICKED) return;
        if (item == IDCANCEL) EndDialog(dialog_, IDCANCEL);
        if (item == NewFolder) makeFolder();
        if (item != IDOK) return;
        // OK also stands for Enter, so what it does depends on the focus. A folder that was typed
        // but not yet opened is dealt with before anything is accepted.
        const HWND focus = GetFocus(), field = GetDlgItem(dialog_, FolderField);
        const std::string typed = WindowText(field);
        // The second test catches another spelling of the folder that is already open, which needs
        // no opening.
        if (typed != folder_.string() && typedPath(typed) != folder_) {
            if (!open(typedPath(typed))) {
                // open has put the current folder back into the field, so what the user typed has
                // to be restored.
                SetWindowText(field, typed.c_str());  // to be corrected
                return;
            }
            // Enter in the folder field only goes to that folder. From elsewhere, OK goes on and
            // accepts in the new folder.
            if (focus == field) return;
        }
        if (focus == GetDlgItem(dialog_, List))
            enterOrAccept();
        else
            accept();
    }

    // Filling the list changes its items, too, and those notifications must not touch the fields.
    void selectionChanged() {
        if (!filling_) takeSelection();
    }

    // Opens a single selected folder, even when a folder is asked for. That is how the user gets
    // further down, while the OK button with the focus on it takes the selected folder as the
    // answer.
    void enterOrAccept() {
        if (const std::string folder = selectedFolder(); !folder.empty())
            open(folder_ / folder);
        else
            accept();
    }

    void sortBy(int column) {
        const auto order = static_cast<FolderOrder>(column);
        // Compares with the old order, so it must come before order_ changes. A second click on a
        // column turns the order round, and another column begins ascending. The list starts out
        // by name, so the first click on that column already gives descending.
        descending_ = order == order_ && !descending_;
        order_ = order;
        fill();
    }

    void goUp() { open(ParentFolder(folder_)); }

    void resize() {
        RECT client;
        GetClientRect(dialog_, &client);
        // Measured from the last size, not the first, so client_ has to be renewed each time. From
        // 600 to 640 the controls grow by 40, and then from 640 to 630 by -10.
        const LONG wider = client.right - client_.right, higher = client.bottom - client_.bottom;
        client_ = client;
        const std::span<const Control> all[] = {commonControls, fileControls, folderControls, endings};
        // Goes through all tables, whatever was asked. grow passes over the controls that this
        // dialog lacks.
        for (const auto controls : all)
            for (const Control& control : controls) grow(control, wider, higher);
        const HWND list = GetDlgItem(dialog_, List);  // its names get the room
        const LRESULT nameWidth = SendMessage(list, LVM_GETCOLUMNWIDTH, 0, 0) + wider;
        SendMessage(list, LVM_SETCOLUMNWIDTH, 0, nameWidth);
        InvalidateRect(dialog_, nullptr, TRUE);
    }

    // smallest_ holds the whole window with its frame, which is what ptMinTrackSize means, too.
    void limitSize(MINMAXINFO& limits) const {
        limits.ptMinTrackSize = {smallest_.right - smallest_.left, smallest_.bottom - smallest_.top};
    }

  private:
    void addText(int item, UINT message, const std::string& text) const {
        SendDlgItemMessage(dialog_, item, message, 0, reinterpret_cast<LPARAM>(text.c_str()));
    }

    void grow(const Control& control, LONG wider, LONG higher) const {
        const HWND window = GetDlgItem(dialog_, control.id);
        if (!window) return;
        RECT place;
        GetWindowRect(window, &place);
        // GetWindowRect gives screen coordinates, but MoveWindow wants those of the dialog. The
        // rectangle is converted as two points.
        MapWindowPoints(0, dialog_, reinterpret_cast<POINT*>(&place), 2);
        const auto by = [&](Growth growth, LONG distance) { return control.growth & growth ? distance : 0; };
        // If the dialog gets 40 wider, Up moves 40 to the right, FolderField keeps its left edge
        // and gets 40 wider, and Places stays as wide as it was.
        MoveWindow(window, place.left + by(MovesRight, wider), place.top + by(MovesDown, higher),
                   place.right - place.left + by(Widens, wider),
                   place.bottom - place.top + by(Heightens, higher), TRUE);
    }

    // ---- The list

    void makeColumns() const {
        const HWND list = GetDlgItem(dialog_, List);
        SendMessage(list, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, LVS_EX_FULLROWSELECT);
        SendMessage(list, LVM_SETIMAGELIST, LVSIL_SMALL, icons_.list());
        RECT client;
        GetClientRect(list, &client);
        constexpr int sizeWidth = 80, timeWidth = 130;
        // The names get what the other columns leave, less the room for a vertical scroll bar, so
        // that its appearance doesn't call for a horizontal one. Of 400 pixels with a bar of 17,
        // 173 remain.
        const int nameWidth = client.right - sizeWidth - timeWidth - GetSystemMetrics(SM_CXVSCROLL);
        const std::tuple<const char*, int, int> columns[] = {
            {"Name", nameWidth, LVCFMT_LEFT},
            {InUsersLanguage("Size", "Größe"), sizeWidth, LVCFMT_RIGHT},
            {InUsersLanguage("Changed", "Geändert"), timeWidth, LVCFMT_LEFT}};
        for (WPARAM i = 0; i < std::size(columns); ++i) {
            // pszText needs text that can be written to, so the title is copied.
            std::string title = std::get<0>(columns[i]);
            LVCOLUMN column{.mask = LVCF_TEXT | LVCF_WIDTH | LVCF_FMT,
                            .fmt = std::get<2>(columns[i]),
                            .cx = std::get<1>(columns[i]),
                            .pszText = title.data()};
            SendMessage(list, LVM_INSERTCOLUMN, i, reinterpret_cast<LPARAM>(&column));
        }
    }

    fs::path typedPath(const std::string& text) const { return TypedPath(text, folder_.string()); }

    // Returns whether the folder exists. If it doesn't, the user is told and the dialog stays with
    // the folder it had. The field, the places and the list are brought up to date either way, so
    // they agree with folder_ afterwards.
    bool open(const fs::path& wanted) {
        std::error_code failed;
        const fs::path folder = ShownPath(wanted.string());
        const bool exists = fs::is_directory(folder, failed);
        if (exists) {
            folder_ = folder;
        } else {
            sayWhy(folder, folderMissing);
            // There is no earlier folder only when the very first one is missing. The first place
            // then steps in, so there must be at least one.
            if (folder_.empty()) folder_ = places_.front().folder;
        }
        SetDlgItemText(dialog_, FolderField, folder_.c_str());
        const auto place = std::ranges::find(places_, folder_, &Place::folder) - places_.begin();
        const bool isPlace = place < static_cast<std::ptrdiff_t>(places_.size());
        // -1 takes the selection away when the folder is none of the places.
        SendDlgItemMessage(dialog_, Places, LB_SETCURSEL, static_cast<WPARAM>(isPlace ? place : -1), 0);
        // At the top the parent is the folder itself, and there is nowhere to go.
        EnableWindow(GetDlgItem(dialog_, Up), ParentFolder(folder_) != folder_);
        read();
        return exists;
    }

    void read() {
        // A question may have no filters, and then the pattern is empty.
        const bool hasFilter = question_.filter < question_.filters.size();
        entries_ = ReadFolder(folder_, hasFilter ? question_.filters[question_.filter].second : "",
                              question_.kind == FileQuestion::Folder);
        fill();
    }

    void fill() {
        // Sorting comes before the rows are made, because row i must show entries_[i]. The
        // selection is read back by that number.
        Sort(entries_, order_, descending_);
        filling_ = true;
        const HWND list = GetDlgItem(dialog_, List);
        SendMessage(list, LVM_DELETEALLITEMS, 0, 0);
        for (int i = 0; i < static_cast<int>(entries_.size()); ++i) {
            const FolderEntry& entry = entries_[static_cast<std::size_t>(i)];
            std::string texts[] = {entry.name, entry.sizeText(), entry.timeText()};
            LVITEM item{.mask = LVIF_TEXT | LVIF_IMAGE,
                        .iItem = i,
                        .pszText = texts[0].data(),
                        .iImage = entry.isFolder ? FileIcons::Folder : FileIcons::File};
            SendMessage(list, LVM_INSERTITEM, 0, reinterpret_cast<LPARAM>(&item));
            // The row exists now, and the same item is used again for its other two columns, size
            // and time.
            for (item.iSubItem = 1; item.iSubItem < 3; ++item.iSubItem) {
                item.pszText = texts[item.iSubItem].data();
                SendMessage(list, LVM_SETITEMTEXT, static_cast<WPARAM>(i), reinterpret_cast<LPARAM>(&item));
            }
        }
        filling_ = false;
    }

    // Points into entries_, so the result must not be kept past the next read or fill.
    std::vector<const FolderEntry*> selection() const {
        std::vector<const FolderEntry*> selected;
        const HWND list = GetDlgItem(dialog_, List);
        // -1 starts before the first row, and each answer is where the next search begins. A
        // negative one ends it.
        for (LRESULT i = -1;
             (i = SendMessage(list, LVM_GETNEXTITEM, static_cast<WPARAM>(i), LVNI_SELECTED)) >= 0;)
            selected.push_back(&entries_[static_cast<std::size_t>(i)]);
        return selected;
    }

    std::string selectedFolder() const {
        const auto selected = selection();
        // Empty also when several entries are selected, or a file.
        return selected.size() == 1 && selected.front()->isFolder ? selected.front()->name : "";
    }

    void takeSelection() {
        SetDlgItemText(dialog_, FolderField, folder_.c_str());  // it lies there, whatever has been typed
        std::string text;
        const auto selected = selection();
        for (const FolderEntry* entry : selected) {
            if (entry->isFolder) continue;
            // A single file is written as it is, several as "a.pdf" "b.pdf", the form that
            // typedNames takes apart again. Folders among them are left out.
            text += selected.size() == 1 ? entry->name : "\"" + entry->name + "\" ";
        }
        // Selecting only folders keeps the name that was typed, so it can be saved in one of them.
        if (!text.empty()) SetDlgItemText(dialog_, NameField, text.c_str());
    }

    void makeFolder() {
        const std::string name = AskForName(dialog_, InUsersLanguage("New folder", "Neuer Ordner"));
        if (name.empty()) return;
        const fs::path folder = typedPath(name);
        std::error_code failure;
        fs::create_directory(folder, failure);
        // A folder that is there already is no failure for create_directory. It is just opened.
        if (failure) {
            sayWhy(folder, notMade);
            return;
        }
        open(folder);
        // With the focus on OK, the next Enter accepts the new folder instead of looking into the
        // list.
        SetFocus(GetDlgItem(dialog_, IDOK));
    }

    // ---- The answer

    // One name, or several in quotes.
    std::vector<std::string> typedNames() const {
        const std::string text = WindowText(GetDlgItem(dialog_, NameField));
        // Without a quote in front the whole text is one name, spaces included.
        if (!text.starts_with('"')) return text.empty() ? std::vector<std::string>() : std::vector{text};
        std::vector<std::string> names;
        // For "a" "b" the quotes lie at 0 and 2, then at 4 and 6, which gives a and b. A last name
        // without its closing quote is dropped.
        for (std::size_t open = 0; open != std::string::npos;) {
            const std::size_t close = text.find('"', open + 1);
            if (close == std::string::npos) break;
            names.push_back(text.substr(open + 1, close - open - 1));
            open = text.find('"', close + 1);
        }
        return names;
    }

    fs::path pathOf(const std::string& name) const {
        fs::path path = typedPath(name);
        std::error_code closed;
        // With the extension pdf, scan becomes scan.pdf. It stays scan if something of that name
        // exists, so a folder can still be opened by its name. A name with an extension of its own
        // is kept.
        if (!fs::exists(path, closed) && !path.has_extension() && !question_.extension.empty())
            path += "." + question_.extension;
        return path;
    }

    // Nothing is set until all names have passed. The first one that is refused, or that turns out
    // to be a folder, leaves the dialog open without an answer.
    void accept() {
        if (question_.kind == FileQuestion::Folder) {
            const std::string folder = selectedFolder();
            // A folder selected in the list goes before the one it lies in.
            chosen = {(folder.empty() ? folder_ : folder_ / folder).string()};
            EndDialog(dialog_, IDOK);
            return;
        }
        std::vector<std::string> paths;
        for (const std::string& name : typedNames()) {
            const fs::path path = pathOf(name);
            std::error_code unknown;
            if (fs::is_directory(path, unknown)) {
                // Cleared, because the text has served as a way to the folder and would be taken
                // for a file's name next time.
                SetDlgItemText(dialog_, NameField, "");  // for the file's name
                open(path);
                return;
            }
            if (!isFine(path)) return;
            paths.push_back(path);
        }
        if (paths.empty()) return;
        chosen = std::move(paths);
        EndDialog(dialog_, IDOK);
    }

    // The order matters: a missing folder is reported before the missing file in it. A file that
    // exists can only raise the question of replacing it. mustExist refuses a missing one
    // outright, so the question of creating it comes last.
    bool isFine(const fs::path& path) {
        const std::string name = path.filename();
        std::error_code unknown;
        if (!fs::is_directory(path.parent_path(), unknown)) return sayWhy(path.parent_path(), folderMissing);
        if (fs::exists(path, unknown))
            return !question_.askBeforeReplacing ||
                   ask(name + InUsersLanguage(" already exists.\nDo you want to replace it?",
                                              " gibt es schon.\nSoll die Datei ersetzt werden?"));
        if (question_.mustExist) return sayWhy(name, fileMissing);
        return !question_.askBeforeCreating ||
               ask(name + InUsersLanguage(" does not exist.\nDo you want to create it?",
                                          " gibt es nicht.\nSoll die Datei angelegt werden?"));
    }

    struct Text {
        const char *english, *german;
    };
    static constexpr Text folderMissing{"This folder was not found. Check the name and try again.",
                                        "Diesen Ordner gibt es nicht. Prüfen Sie den Namen."};
    static constexpr Text fileMissing{"This file was not found. Check the name and try again.",
                                      "Diese Datei gibt es nicht. Prüfen Sie den Namen."};

    static constexpr Text notMade{
        "This folder can't be created. Choose another name, or a place where you may write.",
        "Dieser Ordner kann nicht angelegt werden. Wählen Sie einen anderen Namen oder einen "
        "Ort, an dem Sie schreiben dürfen."};

    // Returns false in each case, so that a check can tell the user and refuse in one statement.
    bool sayWhy(const fs::path& name, const Text& reason) const {
        const std::string text = name.string() + "\n" + InUsersLanguage(reason.english, reason.german);
        MessageBox(dialog_, text.c_str(), question_.title.c_str(), MB_OK | MB_ICONEXCLAMATION);
        return false;
    }
    bool ask(const std::string& text) const {
        return MessageBox(dialog_, text.c_str(), question_.title.c_str(), MB_YESNO | MB_ICONEXCLAMATION) ==
               IDYES;
    }

    FileQuestion& question_;
    const FileIcons icons_;
    // Its order is that of the rows in Places, which lets a row's number serve as the index.
    const std::vector<Place> places_ = GetPlaces();
    HWND dialog_ = 0;
    RECT client_, smallest_;
    // Empty until the first call of open.
    fs::path folder_;
    std::vector<FolderEntry> entries_;
    FolderOrder order_ = FolderOrder::Name;
    bool descending_ = false;
    // Set while fill changes the list, see selectionChanged.
    bool filling_ = false;
};

INT_PTR HandleFileDialog(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        // Stored before start runs, because start changes controls whose notifications come back
        // here and need the object.
        SetWindowLongPtr(dialog, DWLP_USER, lParam);
        reinterpret_cast<FileDialog*>(lParam)->start(dialog);
        // FALSE leaves the focus where start has put it.
        return FALSE;
    }
    auto* state = reinterpret_cast<FileDialog*>(GetWindowLongPtr(dialog, DWLP_USER));
    // Messages may arrive before WM_INITDIALOG, when there is no object yet.
    if (!state) return FALSE;
    switch (message) {
        case WM_COMMAND: state->command(LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_SIZE: state->resize(); return TRUE;
        case WM_GETMINMAXINFO: state->limitSize(*reinterpret_cast<MINMAXINFO*>(lParam)); return TRUE;
        case WM_NOTIFY: {
            const auto& list = *reinterpret_cast<const NMHDR*>(lParam);
            if (list.idFrom != List) return FALSE;
            if (list.code == LVN_ITEMCHANGED) state->selectionChanged();
            if (list.code == LVN_ITEMACTIVATE) state->enterOrAccept();
            // The notification begins with its NMHDR, so the code tells which larger structure can
            // be read from the same address.
            if (list.code == LVN_COLUMNCLICK)
                state->sortBy(reinterpret_cast<const NMLISTVIEW&>(list).iSubItem);
            if (list.code == LVN_KEYDOWN && reinterpret_cast<const NMLVKEYDOWN&>(list).wVKey == VK_BACK)
                state->goUp();
            return TRUE;
        }
    }
    return FALSE;
}

}  // namespace

// Besides the answer, the question itself is changed: an empty folder is filled in, and the filter
// is the one chosen last.
std::vector<std::string> AskForFiles(HWND owner, FileQuestion& question) {
    // Guards lastFolder, which all threads share. It is not held while the dialog is open, so
    // other threads can ask at the same time.
    static std::mutex lock;
    static std::string lastFolder;  // where this program's user chose something last
    if (question.folder.empty()) {
        const std::lock_guard guard(lock);
        std::error_code gone;
        // Falls back to the current directory if nothing was chosen before, or if that folder is
        // gone.
        question.folder = fs::is_directory(lastFolder, gone) ? lastFolder : ShownPath(".");
    }
    FileDialog state(question);
    DialogBoxIndirectParam(0, Layout(question), owner, HandleFileDialog, reinterpret_cast<LPARAM>(&state));
    if (!state.chosen.empty()) {
        const std::lock_guard guard(lock);
        const fs::path first = state.chosen.front();
        // For files the folder of the first one is remembered. After a cancelled dialog the
        // earlier folder stays.
        lastFolder = question.kind == FileQuestion::Folder ? first : first.parent_path();
    }
    return state.chosen;
}
