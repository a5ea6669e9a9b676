#include "drivers/sparrow/setup_dialog.h"

#include <algorithm>

#include "drivers/sparrow/configuration.h"
#include "drivers/sparrow/resource.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/common_dialogs.h"
#include "platform/drawing/gdi.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"
#include "platform/window/window_messages.h"

namespace {

class SetupDialog {
  public:
    SetupDialog(PageSequence& pages, const SDKHandleBlock& pipe, bool keeps)
        : pages_(pages), pipe_(pipe), keeps_(keeps) {}

    static INT_PTR Procedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

  private:
    void Initialise();
    void Command(int control);
    void Accept();

    Configuration Shown() const;
    void Show(const Configuration& configuration);
    bool ApplyDialogSettings(const Configuration& configuration);
    bool Refuse(const char* text, int focus) const;
    int ShowText(std::string text) const;

    void AddFiles();
    void AddListFile();
    void BrowseFolder();
    void Append(const std::string& name);
    void RemoveSelected();
    void MoveSelectedFile(int steps);

    void EnableControls();
    void UpdateExtent();
    HWND Control(int id) const { return GetDlgItem(dialog_, id); }
    int Selected() const { return static_cast<int>(SendMessage(Control(FILE_LIST), LB_GETCURSEL, 0, 0)); }
    int Entries() const { return static_cast<int>(SendMessage(Control(FILE_LIST), LB_GETCOUNT, 0, 0)); }
    void Select(int index) { SendMessage(Control(FILE_LIST), LB_SETCURSEL, static_cast<WPARAM>(index), 0); }
    std::string Entry(int index) const;
    bool IsChecked(int id) const { return IsDlgButtonChecked(dialog_, id) == BST_CHECKED; }

    PageSequence& pages_;
    const SDKHandleBlock& pipe_;
    const bool keeps_;
    HWND dialog_ = 0;
};

INT_PTR SetupDialog::Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLongPtr(window, DWLP_USER, lParam);
        reinterpret_cast<SetupDialog*>(lParam)->dialog_ = window;
        reinterpret_cast<SetupDialog*>(lParam)->Initialise();
        return TRUE;
    }
    auto* dialog = reinterpret_cast<SetupDialog*>(GetWindowLongPtr(window, DWLP_USER));
    if (!dialog) return FALSE;
    if (message == WM_COMMAND && HIWORD(wParam) == BN_CLICKED) {
        dialog->Command(LOWORD(wParam));
        return TRUE;
    }
    if (message == WM_NOTIFY) {
        const auto& notice = *reinterpret_cast<const NMHDR*>(lParam);
        if (notice.idFrom != MOVE_FILE || notice.code != UDN_DELTAPOS) return FALSE;
        dialog->MoveSelectedFile(reinterpret_cast<const NMUPDOWN&>(notice).iDelta);
        return TRUE;
    }
    return FALSE;
}

void SetupDialog::Initialise() {
    LW1_LocalizeWindow(dialog_);
    SendMessage(Control(MOVE_FILE), UDM_SETRANGE, 0, MAKELPARAM(0xFFFF, 1));
    Show(keeps_ ? LoadConfiguration().value_or(Configuration{}) : ReadConfiguration(pages_.images, pipe_));
}

void SetupDialog::Command(int control) {
    switch (control) {
        case USE_LIST:
        case USE_FOLDER: return EnableControls();
        case ADD_FILES: return AddFiles();
        case ADD_LIST_FILE: return AddListFile();
        case REMOVE_FILE: return RemoveSelected();
        case REMOVE_ALL:
            SendMessage(Control(FILE_LIST), LB_RESETCONTENT, 0, 0);
            UpdateExtent();
            return EnableControls();
        case BROWSE_FOLDER: return BrowseFolder();
        case LOAD_DEFAULTS: return Show(LoadConfiguration().value_or(Configuration{}));
        case IDOK: return Accept();
        case IDCANCEL: EndDialog(dialog_, error::Cancelled); return;
    }
}

void SetupDialog::Accept() {
    const Configuration configuration = Shown();
    if (!ApplyDialogSettings(configuration)) return;
    if (keeps_ && !SaveConfiguration(configuration)) {
        ShowText(Translated(
            "Your choice holds for now, but it can't be kept for the next time. Check that there is "
            "room and that you may write your settings."));
    }
    EndDialog(dialog_, 0);
    pipe_.Send(message::SetLong, sparrow::Restart, 1);
}

Configuration SetupDialog::Shown() const {
    Configuration shown;
    shown.source = IsChecked(USE_LIST) ? sparrow::FromList : sparrow::FromFolder;
    shown.folder.resize(static_cast<std::size_t>(GetWindowTextLength(Control(FOLDER_NAME))) + 1);
    shown.folder.resize(
        GetDlgItemText(dialog_, FOLDER_NAME, shown.folder.data(), static_cast<int>(shown.folder.size())));
    shown.folder = TypedPath(shown.folder);
    shown.withSubfolders = IsChecked(WITH_SUBFOLDERS);
    shown.loops = IsChecked(LOOP_FILES);
    for (int i = 0; i < Entries(); ++i) shown.files.push_back(Entry(i));
    return shown;
}

// An image, or "@" and a text file with a list of them.
static int AddEntry(HWND list, const std::string& entry) {
    const std::string shown = entry.starts_with('@') ? "@" + ShownPath(entry.substr(1)) : ShownPath(entry);
    return static_cast<int>(SendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(shown.c_str())));
}

void SetupDialog::Show(const Configuration& configuration) {
    SendMessage(Control(FILE_LIST), LB_RESETCONTENT, 0, 0);
    for (const std::string& file : configuration.files) AddEntry(Control(FILE_LIST), file);
    UpdateExtent();
    Select(0);
    const bool fromList = configuration.source == sparrow::FromList;
    CheckRadioButton(dialog_, USE_LIST, USE_FOLDER, fromList ? USE_LIST : USE_FOLDER);
    CheckDlgButton(dialog_, LOOP_FILES, configuration.loops);
    CheckDlgButton(dialog_, WITH_SUBFOLDERS, configuration.withSubfolders);
    SetDlgItemText(dialog_, FOLDER_NAME, ShownPath(configuration.folder).c_str());
    EnableControls();
}

int SetupDialog::ShowText(std::string text) const {
    return MessageBox(dialog_, text.c_str(), Translated("Sparrow").c_str(), MB_OK);
}

bool SetupDialog::Refuse(const char* text, int focus) const {
    ShowText(Translated(text));
    SetFocus(Control(focus));
    return false;
}

bool SetupDialog::ApplyDialogSettings(const Configuration& chosen) {
    const bool fromFolder = chosen.source == sparrow::FromFolder;
    if (!fromFolder && chosen.files.empty())
        return Refuse("You must add file(s) to the Image List.", ADD_FILES);
    if (chosen.files.size() > mostFiles) {
        return Refuse("The Image List holds up to 1000 files. Use a directory for more.", FILE_LIST);
    }
    if (fromFolder && chosen.folder.empty()) return Refuse("You must select an Image Directory.", FOLDER_NAME);
    if (fromFolder && !CanBeListed(chosen.folder)) {
        return Refuse(
            "The Image Directory you have selected doesn't exist. You must select a valid directory.",
            FOLDER_NAME);
    }
    ApplyConfiguration(chosen, pipe_);
    return true;
}

// ---- Files and folders

std::vector<std::string> ChooseFiles(HWND owner, const std::string& filter, DWORD filterIndex, DWORD flags) {
    OPENFILENAME choice{
        .hwndOwner = owner,
        .lpstrFilter = filter.c_str(),
        .nFilterIndex = filterIndex,
        .Flags = flags | OFN_EXPLORER | OFN_PATHMUSTEXIST | OFN_FILEMUSTEXIST | OFN_HIDEREADONLY};
    return AskForFilesToOpen(choice);
}

// "Name\0*.pattern\0..." as the reader gives it.
std::string ReaderFilter(const ModuleRecord& reader) {
    LONG length = 0;
    if (reader.Send(message::GetCount, tag::ReaderFilter, &length) < 0 || length <= 0) return {};
    std::string filter(static_cast<std::size_t>(length), '\0');
    reader.Send(message::GetText, TagParameter(tag::ReaderFilter, length), filter.data());
    return filter;
}

// The first filter for TIFF files, counted from 1; else the first one.
DWORD TiffFilter(const std::string& filter) {
    const std::size_t pattern = ToLower(filter).find("*.tif");
    if (pattern == filter.npos) return 1;
    return static_cast<DWORD>(
               std::count(filter.begin(), filter.begin() + static_cast<std::ptrdiff_t>(pattern), '\0') + 1) /
           2;
}

bool IsAsciiFile(const std::string& path) {
    const LONG file = LW1_OpenFile(path.c_str());
    if (file < 0) return false;
    BYTE start[128];
    const LONG size = LW1_ReadFile(file, start, sizeof(start));
    LW1_CloseFile(file);
    return std::all_of(start, start + std::max(size, 0), [](BYTE letter) {
        return letter == '\t' || letter == '\n' || letter == '\r' || (letter >= 26 && letter < 128);
    });
}

void SetupDialog::AddFiles() {
    if (pages_.OpenReader() < 0) return;
    const std::string filter = ReaderFilter(pages_.Reader());
    for (const std::string& file : ChooseFiles(dialog_, filter, TiffFilter(filter), OFN_ALLOWMULTISELECT))
        Append(file);
}

void SetupDialog::AddListFile() {
    using namespace std::string_literals;
    const std::string filter =
        Translated("Text Files (*.txt)") + "\0*.txt\0"s + Translated("All Files (*.*)") + "\0*.*\0"s;
    for (const std::string& file : ChooseFiles(dialog_, filter, 1, 0)) {
        if (IsAsciiFile(file)) {
            Append("@" + file);
            continue;
        }
        std::string text = Translated(
            "The image file list must be an ASCII file. %s isn't an ASCII file. Please select another image "
            "file list.");
        if (const std::size_t place = text.find("%s"); place != text.npos)
            text.replace(place, 2, ShownPath(file));
        ShowText(text);
    }
}

void SetupDialog::BrowseFolder() {
    const std::string shown = TypedPath(WindowText(Control(FOLDER_NAME)));
    if (const auto folder = AskForFolder(dialog_, "", shown))
        SetDlgItemText(dialog_, FOLDER_NAME, ShownPath(*folder).c_str());
}

// ---- The image list

std::string SetupDialog::Entry(int index) const {
    const HWND list = Control(FILE_LIST);
    const LRESULT length = SendMessage(list, LB_GETTEXTLEN, static_cast<WPARAM>(index), 0);
    if (length <= 0) return "";
    std::string text(static_cast<std::size_t>(length) + 1, '\0');
    SendMessage(list, LB_GETTEXT, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(text.data()));
    text.resize(static_cast<std::size_t>(length));
    return text;
}

void SetupDialog::Append(const std::string& name) {
    Select(AddEntry(Control(FILE_LIST), name));
    UpdateExtent();
    EnableControls();
}

void SetupDialog::RemoveSelected() {
    const int selected = Selected();
    if (selected < 0) return;
    SendMessage(Control(FILE_LIST), LB_DELETESTRING, static_cast<WPARAM>(selected), 0);
    Select(std::min(selected, Entries() - 1));
    UpdateExtent();
    EnableControls();
}

void SetupDialog::MoveSelectedFile(int steps) {
    const int from = Selected(), to = std::clamp(from + (steps < 0 ? -1 : 1), 0, std::max(Entries() - 1, 0));
    if (from < 0 || from == to) return;
    const std::string name = Entry(from);
    SendMessage(Control(FILE_LIST), LB_DELETESTRING, static_cast<WPARAM>(from), 0);
    SendMessage(Control(FILE_LIST), LB_INSERTSTRING, static_cast<WPARAM>(to),
                reinterpret_cast<LPARAM>(name.c_str()));
    Select(to);
}

// As wide as the longest path, so that all of it can be scrolled into view.
void SetupDialog::UpdateExtent() {
    const HWND list = Control(FILE_LIST);
    const HDC dc = GetDC(list);
    const HGDIOBJ before = SelectObject(dc, static_cast<HGDIOBJ>(SendMessage(list, WM_GETFONT, 0, 0)));
    LONG widest = 0;
    for (int i = 0; i < Entries(); ++i) {
        const std::string name = Entry(i);
        SIZE size;
        GetTextExtentPoint32(dc, name.c_str(), static_cast<int>(name.size()), &size);
        widest = std::max(widest, size.cx + 4);
    }
    SelectObject(dc, before);
    ReleaseDC(list, dc);
    SendMessage(list, LB_SETHORIZONTALEXTENT, static_cast<WPARAM>(widest), 0);
}

void SetupDialog::EnableControls() {
    const bool list = IsChecked(USE_LIST), entries = list && Entries() > 0;
    const auto enable = [this](bool enabled, std::initializer_list<int> controls) {
        for (const int id : controls) EnableWindow(Control(id), enabled);
    };
    enable(list, {FILE_LIST, ADD_FILES, ADD_LIST_FILE, LIST_GROUP});
    enable(entries, {REMOVE_FILE, REMOVE_ALL, MOVE_FILE});
    enable(!list, {FOLDER_NAME, BROWSE_FOLDER, FOLDER_GROUP, WITH_SUBFOLDERS});
}

}  // namespace

int ShowSetupDialog(PageSequence& pages, const SDKHandleBlock& pipe, HWND owner, bool keeps) {
    const HINSTANCE instance = ModuleFromAddress(reinterpret_cast<const void*>(&SetupDialog::Procedure));
    SetupDialog dialog(pages, pipe, keeps);
    pages.dialogOpen = true;
    pipe.Send(message::SaveTagValues);
    const INT_PTR result = DialogBoxParam(instance, "DlgConfig", owner, SetupDialog::Procedure,
                                          reinterpret_cast<LPARAM>(&dialog));
    pipe.Send(result == 0 ? message::DropSavedTagValues : message::RestoreTagValues);
    pages.dialogOpen = false;
    return result == -1 ? error::General : static_cast<int>(result);
}
