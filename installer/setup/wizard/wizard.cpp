/*
 * Runs the wizard's pages and the questions asked around them. Pages are loaded under a key,
 * built, and then shown one at a time; the map owns them, and a plain pointer marks the current
 * one. That page's window is the parent of message boxes and most questions. A flag for the tray
 * decides whether a newly shown page becomes visible at once or waits for the restore. InitDialogs
 * has to come before pages are loaded or questions asked that use the engine.
 */
#include "installer/setup/wizard/wizard.h"

#include "installer/setup/media/retry_forms.h"
#include "installer/setup/wizard/html_view.h"
#include "installer/setup/wizard/language_form.h"
#include "platform/dialogs/common_dialogs.h"
#include "platform/drawing/rectangles.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"

namespace installer {

static constexpr UINT interruptTime = 300;  // ms

// Whoever ends the process ends each question that is open, too.
static void EndQuestions(HWND, UINT, UINT_PTR, DWORD) {
    if (Progress::isInterrupted) PostQuitMessage(0);
}

SetupWizard::SetupWizard()
    : tray_([this] { RestoreFromTray(); }), interruptTimer_(SetTimer(0, 0, interruptTime, EndQuestions)) {
    RegisterHtmlView();
}
SetupWizard::~SetupWizard() {
    KillTimer(0, interruptTimer_);
}

// --- Pages ---

HWND SetupWizard::LoadDialog(const std::string& key, const std::string& file) {
    auto page = std::make_unique<Page>(file, *engine_);
    page->onMinimize = [this] {
        if (tray_.IsVisible()) HideInTray();
        return inTray_;
    };
    page->onClose = [this] { RestoreFromTray(); };
    // The assignment below destroys the old page of this key, so the pointer to it has to go
    // first.
    if (current_ && current_ == FindDialogForm(key)) current_ = nullptr;
    return (pages_[key] = std::move(page))->Window();
}

HWND SetupWizard::Window() const {
    return current_ ? current_->Window() : 0;
}

Page* SetupWizard::FindDialogForm(const std::string& key) {
    const auto found = pages_.find(key);
    return found == pages_.end() ? nullptr : found->second.get();
}

void SetupWizard::BuildDialog(const std::string& key) {
    if (Page* page = FindDialogForm(key)) page->Build();
}

// Where the user has left the last page, unless this one has another size.
void SetupWizard::Place(Page& page) {
    // Read afresh, as the user may have moved the page since it was shown. A page 300 wide that
    // doesn't match goes to x = 362 on a work area from 0 to 1024.
    if (current_) GetWindowRect(current_->Window(), &lastPlace_);
    RECT own, screen;
    GetWindowRect(page.Window(), &own);
    SystemParametersInfo(SPI_GETWORKAREA, 0, &screen, 0);
    const bool isSameSize = Width(own) == Width(lastPlace_) && Height(own) == Height(lastPlace_);
    const POINT at = isSameSize ? POINT{lastPlace_.left, lastPlace_.top}
                                : POINT{(screen.left + screen.right - Width(own)) / 2,
                                        (screen.top + screen.bottom - Height(own)) / 2};
    SetWindowPos(page.Window(), HWND_TOP, at.x, at.y, 0, 0, SWP_NOSIZE | SWP_NOACTIVATE);
}

PageAnswer SetupWizard::ShowWizardDialog(const std::string& key, bool modal) {
    Page* page = FindDialogForm(key);
    if (!page) throw ScriptError("There is no wizard page for statement " + key + ".");
    engine_->host.progress.SetCancelFlag(false);
    Place(*page);
    page->Prepare();
    // Place still needs the old page as the current one, so the exchange comes after it.
    Page* before = std::exchange(current_, page);
    // In the tray the page just becomes current; RestoreFromTray shows it later.
    if (!inTray_) {
        ShowWindow(page->Window(), SW_SHOW);
        SetForegroundWindow(page->Window());
        page->FocusFirst();
    }
    // The old page goes after the new one has appeared, which leaves no gap on the screen. Showing
    // the same page twice must not hide it.
    if (before && before != page) ShowWindow(before->Window(), SW_HIDE);
    UpdateWindow(page->Window());
    if (modal) return page->WaitForAnswer();
    return {.result = 0, .button = "", .window = page->Window()};
}

void SetupWizard::HideWizardDialog() {
    if (!current_) return;
    GetWindowRect(current_->Window(), &lastPlace_);
    ShowWindow(current_->Window(), SW_HIDE);
    current_ = nullptr;
}

void SetupWizard::EnterProgressMode(const std::string& key) {
    if (Page* page = FindDialogForm(key)) page->MakeInert();
}

void SetupWizard::FreeDialogs() {
    current_ = nullptr;
    pages_.clear();
}

void SetupWizard::ShowProgress() {
    if (current_ && !IsIconic(current_->Window())) current_->ShowProgress();
}

void SetupWizard::ShowTitle() {
    if (current_) current_->ShowTitle();
}

void SetupWizard::HandleMessages() {
    MSG message;
    while (PeekMessage(&message, 0, 0, 0, PM_REMOVE)) {
        // Lets Tab, Return and Escape work in the page. The current page is looked up for each
        // message, since handling one can change it.
        if (current_ && IsDialogMessage(current_->Window(), &message)) continue;
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
}

// --- Messages and the tray ---

int SetupWizard::ShowMessage(const std::string& caption, const std::string& text, UINT style) {
    // Messages can come before InitDialogs; an empty language leaves the buttons to the system.
    const std::string language = engine_ ? engine_->translations.Language() : "";
    const WORD buttons = language.empty() ? 0 : static_cast<WORD>(std::stoul(LanguageNameToLCID(language)));
    const int answer = MessageBoxEx(Window(), text.c_str(), caption.c_str(), style, buttons);
    if (!Progress::isInterrupted) return answer;
    constexpr UINT kinds = 0xF;
    // The low four bits of the style tell the buttons. A yes-no box has no Cancel, so its refusal
    // is No.
    return (style & kinds) == MB_YESNO ? IDNO : IDCANCEL;  // nobody has said yes
}

void SetupWizard::ShowBalloon(const std::string& title, const std::string& text, BalloonIcon icon,
                              int seconds) {
    tray_.ShowBalloon(title, text, icon, seconds);
}

void SetupWizard::HideInTray() {
    inTray_ = true;
    ShowWindow(Window(), SW_HIDE);
}

void SetupWizard::RestoreFromTray() {
    inTray_ = false;
    const HWND window = Window();
    if (!window) return;
    ShowWindow(window, SW_RESTORE);
    BringWindowToTop(window);
    SetForegroundWindow(window);
}

// --- Questions ---

std::optional<std::string> SetupWizard::AskFolder(const std::string& title) {
    return AskForFolder(Window(), title);
}

std::optional<std::string> SetupWizard::AskLanguage(const Texts& languages, const std::string& preselected) {
    return AskForLanguage(engine_->messages, languages, preselected);
}

Wizard::Retry SetupWizard::AskDownloadAgain(ProxySettings& proxy, const std::string& reason) {
    // Without the namespace this would name the member itself.
    return installer::AskDownloadAgain(Window(), engine_->messages, proxy, reason);
}
Wizard::Retry SetupWizard::AskExtractAgain(const std::string& reason) {
    return installer::AskExtractAgain(Window(), engine_->messages, reason);
}

}  // namespace installer
