/*
 * Runs the dialog in which a user picks a scanner and a folder and scans stack after stack.
 * Commands go from Procedure to OnCommand. What comes of a scan arrives as events in Hear, which
 * passes pages to OnPage and the end to OnEnd; failure_, isStopped_ and isClosing_ carry what
 * happened in between to that end. The engine is connected when it is first needed and let go
 * after a rest. Line n of the list box stands for pages_[n], so the two have to change together.
 */
#include "tools/capture/scan_window.h"

#include <utility>

#include "platform/com/error_info.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/common_dialogs.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/shell.h"
#include "platform/window/dialog.h"
#include "platform/window/wait_cursor.h"
#include "platform/window/window_messages.h"
#include "tools/capture/texts.h"

namespace fs = std::filesystem;

constexpr UINT_PTR restTimer = 1;

// What users have chosen in place of the usual folder.
constexpr char chosenFolders[] = "Software\\Scan documents\\Folders";

static bool IsFolder(const fs::path& path) {
    std::error_code unreachable;
    return fs::is_directory(path, unreachable);
}

static std::string UsualFolder() {
    return TypedPath("~/Scans");
}

ScanWindow::ScanWindow(Connect connect, const std::string& folder)
    : connect_(std::move(connect)), remembersFolder_(folder.empty()) {
    // A folder given by the caller wins and is never written to the registry. Otherwise the user's
    // choice counts, stored under the name of the usual folder. If that choice isn't there now, it
    // waits in missing_ and the usual folder serves until Scan finds it again.
    const auto chosen = ReadRegistryText(HKEY_CURRENT_USER, chosenFolders, UsualFolder().c_str());
    if (remembersFolder_ && chosen && !IsFolder(*chosen)) missing_ = *chosen;
    UseFolder(!remembersFolder_ ? folder : chosen && missing_.empty() ? *chosen : UsualFolder());
}

// Tells whether the folder is another one, in which case the list of pages starts empty. The disk
// is looked up even for the same folder, as it may have been mounted since.
bool ScanWindow::UseFolder(const fs::path& folder) {
    const fs::path before = std::exchange(folder_, fs::absolute(folder).lexically_normal());
    disk_ = HoldingDisk(folder_);
    if (folder_ == before) return false;
    pages_.clear();
    SendDlgItemMessage(dialog_, PAGE_LIST, LB_RESETCONTENT, 0, 0);
    return true;
}

// Connects on first use and again after Rest. If connect_ throws, engine_ stays empty and the next
// call tries once more.
IWkEngine& ScanWindow::Engine() {
    if (engine_) return *engine_;
    engine_ = connect_();
    events_ = EventConnection(
        engine_.Get(), engineEvents,
        MakeListener(engineEvents, [this](DISPID event, auto arguments) { Hear(event, arguments); }));
    return *engine_;
}

void ScanWindow::RestSoon() {
    constexpr UINT patience = 10'000;  // milliseconds; the next stack may follow at once
    // Setting a timer that is already running starts its wait anew.
    if (engine_ && !isScanning_) SetTimer(dialog_, restTimer, patience, nullptr);
}

void ScanWindow::Rest() {
    // A window timer repeats until it is killed.
    KillTimer(dialog_, restTimer);
    events_ = {};
    engine_.Reset();
}

void ScanWindow::Show() {
    // Returns when EndDialog is called, so this object outlives the dialog that points to it.
    DialogBoxParam(0, MAKEINTRESOURCE(SCAN_WINDOW), 0, Procedure, reinterpret_cast<LPARAM>(this));
}

INT_PTR ScanWindow::Procedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLongPtr(dialog, DWLP_USER, lParam);
        auto& window = *reinterpret_cast<ScanWindow*>(lParam);
        window.dialog_ = dialog;
        window.ShowFolder();
        window.EnableControls();
        PostMessage(dialog, WM_COMMAND, FIRST_LOOK, 0);  // the window is there by then
        SetFocus(GetDlgItem(dialog, SCAN));              // the list of pages is empty
        // FALSE keeps the focus set above; TRUE would let the dialog choose a control itself.
        return FALSE;
    }
    // Null for messages that come before WM_INITDIALOG.
    auto* window = reinterpret_cast<ScanWindow*>(GetWindowLongPtr(dialog, DWLP_USER));
    if (window && message == WM_TIMER) return window->Rest(), TRUE;
    if (!window || message != WM_COMMAND) return FALSE;
    // A command may open a dialog whose message loop would deliver the timer, and Rest would then
    // release the engine in the middle of its call.
    KillTimer(dialog, restTimer);
    // No exception may pass through the system's dialog code. A filesystem_error is a
    // std::exception too, so it has to be caught first.
    try {
        window->OnCommand(LOWORD(wParam), HIWORD(wParam));
    } catch (const fs::filesystem_error& error) {
        window->Say(Text(TEXT_NO_FOLDER, {error.path1().string(), error.code().message()}));
    } catch (const ComError& error) {
        window->SayFailure(error.Message(), error.Code());
    } catch (const std::exception& error) {
        window->Say(error.what());
    }
    window->RestSoon();
    return TRUE;
}

void ScanWindow::OnCommand(int control, int notice) {
    switch (control) {
        case FIRST_LOOK: return FindScanner();
        case SCAN:  // a double-click doesn't stop at once what it has begun
            if (notice != BN_CLICKED) return;
            // A mouse click moves the focus to the button, so a click that comes with the focus in
            // the list was made by the keyboard.
            if (IsAmongPages()) return OpenPage();  // it was Enter
            return isScanning_ ? Stop() : Scan();
        case CHOOSE_SCANNER: return SetUp(ChooseScanner);
        case SCANNER_SETTINGS: return SetUp(ScannerSettings);
        case OTHER_FOLDER: return ChooseFolder();
        case OPEN_FOLDER: return Open(folder_);
        case SHOW_PAGE: return OpenPage();
        case PAGE_LIST:
            if (notice == LBN_DBLCLK) OpenPage();
            return EnableControls();
        case IDCANCEL: return Close();
    }
}

// ---- The scanner

// Says why, if it can't be used yet.
void ScanWindow::FindScanner() {
    const WaitCursor wait;
    SetDlgItemText(dialog_, SCANNER, "");
    std::string scanner;
    for (const char* const property : {"SCANNER", "PAPERSOURCE", "PAPERSIZE"}) {
        Variant value;
        Check(Engine().GetProperty(BStr(property), value.Out()));
        if (value.Text().empty()) break;  // a folder of images has neither name nor paper
        scanner += (scanner.empty() ? "" : ", ") + value.Text();
    }
    if (!scanner.empty()) SetDlgItemText(dialog_, SCANNER, Text(TEXT_SCANNER, {scanner}).c_str());
    SayReady();
}

void ScanWindow::SetUp(SetupKind dialog) {
    const HRESULT end = Engine().ShowSetup(dialog);
    Check(end);
    // Other codes that Check lets through leave the scanner's line as it is.
    if (end == S_OK) FindScanner();
}

// ---- Scanning

void ScanWindow::Scan() {
    // The chosen folder is back. It has to be taken up before files_ is made, which keeps its own
    // copy of folder and disk.
    if (!missing_.empty() && IsFolder(missing_)) {
        UseFolder(std::exchange(missing_, {}));
        ShowFolder();
    }
    files_.emplace(folder_, disk_);
    files_->Open(Engine());
    pagesOfStack_ = 0;
    failure_ = S_OK;
    isStopped_ = false;
    // The results of the last stack are cleared before this call, so that events find them fresh.
    // If the start is refused, Check throws before isScanning_ is set and the window stays idle.
    Check(Engine().Scan(nullptr, nullptr));
    isScanning_ = true;
    Say(Text(TEXT_SCANNING));
    EnableControls();
}

void ScanWindow::Stop() {
    // Set first, so that pages still arriving don't write over the message and an empty stack
    // isn't reported as missing paper. The scan counts as running until ScanEnds.
    isStopped_ = true;
    Say(Text(TEXT_STOPPING_WINDOW));
    Engine().Stop();
}

void ScanWindow::Hear(DISPID event, std::span<const Variant> arguments) {
    switch (event) {
        case PageReady: return OnPage(*arguments[0].Object<IWkPage>());
        case ScanError: failure_ = arguments[1].Number(); return SayFailure(arguments[0].Text(), failure_);
        case ScanEnds: return OnEnd();
    }
}

void ScanWindow::OnPage(IWkPage& page) {
    const auto kept = files_->Keep(page);
    if (!kept) {
        // Makes OnEnd leave the message standing and the window open.
        failure_ = E_FAIL;
        Say(files_->DiskHasGone());
        Engine().Stop();
        return;
    }
    const std::string line =
        Text(TEXT_PAGE_LINE, {kept->file.filename().string(), kept->width, kept->height, kept->kind});
    const HWND list = GetDlgItem(dialog_, PAGE_LIST);
    const bool followsPages =
        SendMessage(list, LB_GETCURSEL, 0, 0) == static_cast<LRESULT>(pages_.size()) - 1;
    const LRESULT at = SendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(line.c_str()));
    if (followsPages)
        SendMessage(list, LB_SETCURSEL, static_cast<WPARAM>(at), 0);  // not when the user looks at another
    EnableWindow(GetDlgItem(dialog_, SHOW_PAGE), TRUE);
    pages_.push_back(kept->file);
    ++pagesOfStack_;
    if (failure_ == S_OK && !isStopped_) Say(Text(TEXT_PAGES_SO_FAR, {pagesOfStack_}));
}

// What went wrong stays to be read, also when the window was to close.
void ScanWindow::OnEnd() {
    isScanning_ = false;
    // The exchange forgets the wish to close even when a failure keeps the window open, or the
    // next stack would close it.
    if (std::exchange(isClosing_, false) && failure_ == S_OK) {
        EndDialog(dialog_, IDCANCEL);
        return;
    }
    if (failure_ == S_OK)
        Say(pagesOfStack_ == 0   ? Text(isStopped_ ? TEXT_READY : TEXT_NO_PAPER)
            : pagesOfStack_ == 1 ? Text(TEXT_ONE_PAGE) + " " + Text(TEXT_NEXT_STACK)
                                 : Text(TEXT_PAGES, {pagesOfStack_}) + " " + Text(TEXT_NEXT_STACK));
    EnableControls();
    if (!IsAmongPages()) SetFocus(GetDlgItem(dialog_, SCAN));
    // Posted and not called, so that the setup opens after this event has returned to the engine.
    if (failure_ == NoScannerChosen) PostMessage(dialog_, WM_COMMAND, CHOOSE_SCANNER, 0);
    // Events don't come through Procedure, which starts the rest after commands.
    RestSoon();
}

// Sheets that are on their way still arrive.
void ScanWindow::Close() {
    if (!isScanning_) {
        EndDialog(dialog_, IDCANCEL);
        return;
    }
    // OnEnd closes the window once the engine has finished.
    isClosing_ = true;
    Stop();
}

// ---- Pages and their folder

void ScanWindow::ChooseFolder() {
    const auto chosen = AskForFolder(dialog_, Text(TEXT_WHERE_TO), folder_);
    if (!chosen) return;
    const bool isOther = UseFolder(LinuxPath(*chosen));
    // A new choice ends the wait for the missing folder, even if it is the folder already in use.
    missing_.clear();
    if (remembersFolder_)
        WriteRegistryText(HKEY_CURRENT_USER, chosenFolders, UsualFolder().c_str(), folder_.string());
    ShowFolder();
    if (isOther) SayReady();
    EnableControls();
}

bool ScanWindow::IsAmongPages() const {
    return !pages_.empty() && GetFocus() == GetDlgItem(dialog_, PAGE_LIST);
}

void ScanWindow::OpenPage() {
    const LRESULT line = SendMessage(GetDlgItem(dialog_, PAGE_LIST), LB_GETCURSEL, 0, 0);
    // Without a selection the line is LB_ERR, which is negative.
    if (line < 0 || line >= static_cast<LRESULT>(pages_.size())) return;
    Open(pages_[static_cast<std::size_t>(line)]);
}

void ScanWindow::Open(const fs::path& target) {
    // ShellExecute reports success by a value above 32.
    constexpr INT_PTR lastError = 32;
    if (ShellExecute(dialog_, "open", target.c_str(), nullptr, nullptr, 0) <= lastError)
        Say(Text(TEXT_NOT_OPENED, {target.string()}));
}

void ScanWindow::ShowFolder() {
    SetDlgItemText(dialog_, FOLDER, Text(TEXT_INTO, {folder_.string()}).c_str());
}

void ScanWindow::SayReady() {
    Say((missing_.empty() ? "" : Text(TEXT_NOT_THERE, {missing_.string()}) + " ") + Text(TEXT_READY));
}

void ScanWindow::Say(const std::string& text) {
    SetDlgItemText(dialog_, STATUS, text.c_str());
}

// The first thing that a new user does here.
void ScanWindow::SayFailure(const std::string& text, HRESULT code) {
    Say(code == NoScannerChosen ? Text(TEXT_CHOOSE_FIRST) : PlainWords(text));
}

void ScanWindow::EnableControls() {
    SetDlgItemText(dialog_, SCAN, Text(isScanning_ ? TEXT_STOP : TEXT_SCAN).c_str());
    for (const int control : {CHOOSE_SCANNER, SCANNER_SETTINGS, OTHER_FOLDER})
        EnableWindow(GetDlgItem(dialog_, control), !isScanning_);
    // The folder may not exist until the first scan makes it.
    EnableWindow(GetDlgItem(dialog_, OPEN_FOLDER), IsFolder(folder_));
    EnableWindow(GetDlgItem(dialog_, SHOW_PAGE),
                 SendMessage(GetDlgItem(dialog_, PAGE_LIST), LB_GETCURSEL, 0, 0) >= 0);
}
