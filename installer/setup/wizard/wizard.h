// The wizard in front of the user: its pages, questions and the tray icon.
#pragma once

#include <map>
#include <memory>
#include <string>

#include "installer/script/engine.h"
#include "installer/setup/wizard/page.h"
#include "installer/setup/wizard/tray_icon.h"

namespace installer {

class SetupWizard : public Wizard {
  public:
    SetupWizard();
    ~SetupWizard() override;

    void InitDialogs(Engine& engine) { engine_ = &engine; }  // whose variables the pages show
    // `key` is the number of the statement that shows the page. Throws std::runtime_error.
    HWND LoadDialog(const std::string& key, const std::string& file);
    HWND Window() const;  // of the page shown last; 0: none
    Page* FindDialogForm(const std::string& key);

    void BuildDialog(const std::string& key) override;
    PageAnswer ShowWizardDialog(const std::string& key, bool modal) override;
    void HideWizardDialog() override;
    void EnterProgressMode(const std::string& key) override;
    void FreeDialogs() override;

    void ShowProgress() override;
    void ShowTitle() override;
    void HandleMessages() override;

    int ShowMessage(const std::string& caption, const std::string& text, UINT style) override;
    void ShowBalloon(const std::string& title, const std::string& text, BalloonIcon icon,
                     int seconds) override;
    void ShowTrayIcon(const std::string& hint) override { tray_.Show(hint); }
    void HideTrayIcon() override { tray_.Hide(); }
    void HideInTray() override;
    void RestoreFromTray() override;

    std::optional<std::string> AskFolder(const std::string& title) override;
    std::optional<std::string> AskLanguage(const Texts& languages, const std::string& preselected) override;
    Retry AskDownloadAgain(ProxySettings& proxy, const std::string& reason) override;
    Retry AskExtractAgain(const std::string& reason) override;

  private:
    void Place(Page& page);

    Engine* engine_ = nullptr;
    std::map<std::string, std::unique_ptr<Page>> pages_;
    Page* current_ = nullptr;
    RECT lastPlace_;  // of the page shown last; empty: none yet
    bool inTray_ = false;
    TrayIcon tray_;
    const UINT_PTR interruptTimer_;
};

}  // namespace installer
