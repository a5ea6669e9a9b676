// Dialogs that stay open beside the application: the extended one and that for image acquisition. A driver
// has one at a time.
#include <utility>

#include "kit/dialogs/dialog_engine.h"
#include "kit/driver/errors.h"
#include "kit/module/catch_error.h"
#include "platform/window/window.h"
#include "runtime/lw1.h"

class ModelessRun : public std::enable_shared_from_this<ModelessRun> {
  public:
    ModelessRun(SDKDriverBaseC& driver, const std::string& name, ModelessDialog* caller)
        : driver_(driver),
          parameter_{.driver = driver, .name = name},
          caller_(caller),
          withoutOldAffects_(driver),
          change_(driver) {
        driver_.State().dialogFlags = caller ? caller->flags : 0;
    }

    ~ModelessRun() { End(); }

    // From here on the application's record may be gone. What is on the way in here comes back to an ended dialog.
    void End() {
        if (std::exchange(hasEnded_, true)) return;
        CatchError([&] { change_->Keep(); });  // the application may have dropped what was saved
        if (caller_) caller_->window = 0;
        caller_ = nullptr;
        if (dialog_) DestroyWindow(std::exchange(dialog_, 0));
    }

    bool Open(HWND parent) {
        const SDKContextGuardC context;
        currentDriver = &driver_;
        template_ = DialogVariant(driver_, parameter_.name);
        dialog_ = CreateDialogParam(ThisModule(), template_.c_str(), parent, Procedure,
                                    reinterpret_cast<LPARAM>(this));
        if (caller_) caller_->window = dialog_;
        return dialog_ != 0;
    }

    bool Is(const std::string& name, const ModelessDialog* caller) const {
        return name == parameter_.name && caller == caller_;
    }
    void Show() { BringWindowToTop(dialog_); }

  private:
    static INT_PTR Procedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_INITDIALOG) SetWindowLongPtr(dialog, DWLP_USER, lParam);
        auto* run = reinterpret_cast<ModelessRun*>(GetWindowLongPtr(dialog, DWLP_USER));
        if (!run) return FALSE;
        const SDKDriverBaseC::Use use(run->driver_);      // the application may close the driver on the way
        const auto alive = run->weak_from_this().lock();  // ... or the dialog itself
        try {
            return run->Handle(dialog, message, wParam, lParam);
        } catch (int code) {
            SDKShowError(&run->driver_, code);
            run->Close();
            return TRUE;
        }
    }

    INT_PTR Handle(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
        const bool byEnter = std::exchange(parameter_.lastMessage, message) == DM_GETDEFID;
        switch (message) {
            case WM_INITDIALOG: return Begin(dialog), TRUE;
            case WM_SIZE: return driver_.UpdateControls(true), TRUE;
            case WM_GETMINMAXINFO:
                reinterpret_cast<MINMAXINFO*>(lParam)->ptMinTrackSize = {parameter_.width, parameter_.height};
                return TRUE;
            case WM_COMMAND:
                if (wParam == IDOK && PrepareOk(driver_, dialog, byEnter)) Accept();
                if (wParam == IDCANCEL) Cancel();
                return TRUE;
            case WM_HELP:
            case WM_CONTEXTMENU:
                return driver_.Help().OnHelpMessage(driver_, dialog, message, wParam, lParam);
            case WM_CLOSE: return Close(), TRUE;
            case WM_DESTROY:
                dialog_ = 0;
                if (driver_.dialogWindow == dialog) driver_.dialogWindow = 0;
                return Close(), TRUE;
            default: return FALSE;
        }
    }

    void Begin(HWND dialog) {
        dialog_ = dialog;
        LW1_LocalizeWindow(dialog);
        driver_.dialogWindow = dialog;
        char title[128];
        GetWindowText(dialog, title, sizeof(title));
        if (SDKTagBaseC* tag = driver_.FindTagByName(title))
            SetWindowText(dialog, tag->GetValueText().c_str());
        driver_.CallDialogCallback(parameter_.name, "start", static_cast<LPARAM>(dialog));
        parameter_.KeepSize(dialog);
        driver_.UpdateControls(true);
        ShowWindow(dialog, SW_SHOW);
        BringWindowToTop(dialog);
    }

    int Ask(int end) { return caller_ && caller_->closing ? caller_->closing(*caller_, end) : 0; }

    // The application decides what OK starts and when the dialog goes. Without one, it goes now.
    void Accept() {
        change_->Keep();
        if (Ask(0) < 0) return Cancel();
        if (hasEnded_) return;
        if (!caller_) return Close();
        change_.emplace(driver_);
        driver_.UpdateControls(true);
    }

    void Cancel() {
        const int answer = Ask(error::Cancelled);
        if (hasEnded_) return;
        change_->Undo();
        driver_.UpdateControls(true);
        driver_.CallDialogCallback(template_, "exitcancel", 0);
        if (answer != 0 && answer != error::Cancelled) SDKShowError(&driver_, answer);
        Close();
    }

    void Close() { driver_.CloseModelessDialog(); }

    const ControlClasses classes_;
    SDKDriverBaseC& driver_;
    SDKDialogParamC parameter_;
    ModelessDialog* caller_;
    std::string template_;
    HWND dialog_ = 0;
    bool hasEnded_ = false;
    const WithoutOldAffects withoutOldAffects_;
    std::optional<SettingsChange> change_;  // since OK was pressed last
};

void SDKDriverBaseC::OpenModelessDialog(HWND parent, const std::string& name, ModelessDialog* caller) {
    if (modeless_ && modeless_->Is(name, caller)) return modeless_->Show();
    if (!FindDialog(ThisModule(), DialogVariant(*this, name).c_str())) throw error::NothingThere;
    CloseModelessDialog();
    modeless_ = std::make_shared<ModelessRun>(*this, name, caller);
    if (!modeless_->Open(parent)) {
        modeless_.reset();
        throw error::NothingThere;
    }
}

void SDKDriverBaseC::CloseModelessDialog() {
    const std::shared_ptr<ModelessRun> last = std::exchange(modeless_, nullptr);
    if (last) last->End();  // its window may ask again while it goes
}
