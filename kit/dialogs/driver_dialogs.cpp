// The driver's own dialogs. Each is one change of the settings: kept after OK, undone otherwise.
#include "kit/dialogs/button_functions.h"
#include "kit/dialogs/dialog_engine.h"
#include "kit/settings/standard_settings.h"
#include "platform/scsi/closed_files.h"
#include "platform/system/errors.h"
#include "platform/system/meanwhile.h"
#include "platform/system/module.h"
#include "platform/window/input.h"

namespace {

// GetKeyState sets the highest bit of a short for a key that is down, which makes the result
// negative.
bool IsDown(int key) {
    return GetKeyState(key) < 0;
}

// A code of 0, or one without a text, gives the general sentence instead of an empty box.
void ShowDialogError(HWND parent, DWORD code) {
    const std::string reason = code ? ErrorText(code) : "";
    const std::string text = Localised(reason.empty() ? "The dialog can't be opened." : reason);
    MessageBox(parent, text.c_str(), Localised("Dialog Error").c_str(), MB_ICONINFORMATION);
}

// While one lives, OK is off in the list of scanners when it has none.
class OkWithScanner final : public BoundControl {
  public:
    explicit OkWithScanner(SDKDriverBaseC& driver) : driver_(driver) { driver.AddControl(*this); }
    ~OkWithScanner() { driver_.RemoveControl(*this); }
    OkWithScanner(const OkWithScanner&) = delete;
    OkWithScanner& operator=(const OkWithScanner&) = delete;

    void Update() override {
        if (driver_.State().dialogFlags & DialogIsSheet) return;  // "Network..." has its own OK
        EnableWindow(GetDlgItem(driver_.dialogWindow, IDOK), HasScanners(driver_.GetTag(tag::Configuration)));
    }

  private:
    SDKDriverBaseC& driver_;
};

}  // namespace

// ---- Which dialogs there are

int SDKDriverBaseC::ShowSetupDialog(HWND parent, int flags) {
    const Meanwhile running(State().dialogRunning, true);
    return RunDialog(parent, "SETDIALOG", flags);
}

int SDKDriverBaseC::ShowMoreDialog(HWND parent, int flags) {
    const Meanwhile running(State().dialogRunning, true);
    return RunDialog(parent, "MOREDIALOG", flags);
}

int SDKDriverBaseC::ShowAboutDialog(HWND parent) {
    return RunDialog(parent, "ABOUTDIALOG", 0);
}

int SDKDriverBaseC::ShowAreaDialog(HWND parent, int flags) {
    return RunDialog(parent, "AREADIALOG", flags);
}

// The list of scanners is made anew. OK stores what is chosen there, for every program of the user.
int SDKDriverBaseC::ShowConfigureDialog(HWND parent) {
    // Remembered because this dialog runs with DialogKeepsChanges: RunAsOneChange undoes nothing
    // for it, so whatever doesn't end in OK is put back by hand below.
    const std::string pageSize = ReadDriverSetting("DefaultPageSize");
    GetScannerList().LookAnew();
    SDKTagBaseC* configuration = FindTag(tag::Configuration);
    if (configuration && !HasScanners(*configuration) && !CommandThatOpensScanner().empty())
        throw error::ScannerClosed;
    int end = 0;
    {
        const Meanwhile choosing(GetScannerList().isBeingChosen, true);
        std::optional<OkWithScanner> ok;
        // Update asks for the configuration tag, so the control exists just when there is one, and
        // no longer than the dialog.
        if (configuration) ok.emplace(*this);
        end = RunDialog(parent, "CONFIGUREDIALOG", DialogKeepsChanges | DialogReportsCancel);
    }
    if (end == 0) {
        // Setting the value to itself looks idle, but it is the step that stores the choice after
        // OK.
        if (configuration) configuration->SetAscii(configuration->GetAscii());
        return end;
    }
    if (ReadDriverSetting("DefaultPageSize") != pageSize) WriteDriverSetting("DefaultPageSize", pageSize);
    if (configuration) configuration->ResetAllCells();
    ReloadPageSizes();
    return end;
}

int SDKDriverBaseC::ShowNetworkManager(HWND parent, int flags) {
    std::string pages = GetNetworkPages();
    if (pages.empty()) throw error::General;
    GetScannerList().LookAnew();
    // The sheet keeps its changes even after Cancel, so names typed the last time would otherwise
    // still be there.
    for (const char* typed : {"NetworkAddServerName", "NetworkAddShareName"})  // and cancelled
        GetTagByName(typed).ResetAllCells();
    const bool isChosen = !GetTag(tag::ScannerId).GetAscii().empty();
    // RunDialog takes what follows the first comma as the caption. Pages that bring their own are
    // left alone. One translated text has the comma inside it, so a translation must keep it.
    if (pages.find(',') == std::string::npos)
        pages += isChosen ? Localised(",Qelnet Manager for %s") : "," + Localised("Network Scanner");
    return RunDialog(parent, pages, flags | DialogIsSheet | DialogKeepsChanges);
}

LRESULT SDKNetworkDialogFunc(SDKDriverBaseC* driver, LPARAM window) {
    const HWND button = static_cast<HWND>(window);
    const HWND parent = GetParent(button);
    driver->ShowNetworkManager(parent ? parent : button, 0);
    // First the device looks again, then the list is made anew from that, and the controls come
    // last to show the result.
    driver->Device().Rescan();  // those of other computers have come or gone
    driver->GetScannerList().LookAnew();
    driver->UpdateControls(true);
    return 0;
}

LRESULT SDKShowDialogFunc(SDKDriverBaseC* driver, LPARAM name) {
    const std::string dialog = reinterpret_cast<const char*>(name);
    const auto layout = FindDialog(ThisModule(), dialog.c_str());
    // A layout with WS_CHILD can't stand alone and is shown as a page of a sheet. A name without a
    // layout goes on as an ordinary dialog.
    const bool isPage = layout && layout->style & WS_CHILD;
    const Meanwhile running(driver->State().dialogRunning, true);
    return driver->RunDialog(0, dialog,
                             DialogShowsRestricted | DialogShowsPreview | (isPage ? DialogIsSheet : 0));
}

// ---- How they run

// The application may have narrowed down which images the dialog offers: the user has said yes to the one that he saw.
static void KeepShownImage(SDKDriverBaseC& driver) {
    if (!(driver.State().dialogFlags & (DialogBitonalOnly | DialogShortLists))) return;
    for (const char* name : {"AutoColor", "SamplesPerPixel", "BitsPerSample", "PhotoMetric"}) {
        SDKTagBaseC* tag = driver.FindTagByName(name);
        if (!tag) continue;
        // Read twice: under the dialog's flags for what the user saw, then with no flags for what
        // holds without them. If the first gives 1 and the second 8, 1 is stored. This must run
        // while the dialog's flags are still set.
        const TagLong shown = tag->GetLong();
        const Meanwhile allOffered(driver.State().dialogFlags, 0);
        if (tag->GetLong() != shown) tag->SetLong(0, shown);
    }
}

int SDKDriverBaseC::RunDialog(HWND parent, const std::string& name, int flags) {
    const SDKContextGuardC context;
    const Meanwhile dialogFlags(State().dialogFlags, flags);
    const ControlClasses classes;
    if (flags & DialogIsSheet) {
        // Without a comma, find gives npos and min turns it into the length, so the whole name is
        // the pages. "A,B" gives page A and caption B.
        const std::size_t comma = std::min(name.find(','), name.size());
        const std::string caption =
            comma < name.size() ? name.substr(comma + 1) : Localised("Properties for %s");
        return RunPropertySheet(*this, parent, name.substr(0, comma), caption);
    }
    const int end = RunInnerDialog(parent, name);
    if (end == 0) KeepShownImage(*this);
    // Callers that didn't ask for DialogReportsCancel get 0 for Cancel as well as for OK. The
    // settings have been kept or undone by then.
    return end == error::Cancelled && !(flags & DialogReportsCancel) ? 0 : end;
}

int SDKDriverBaseC::RunInnerDialog(HWND parent, const std::string& name) {
    if (name == "ABOUTDIALOG" && IsDown(VK_SHIFT) && IsDown(VK_CONTROL)) debugNames = true;
    // An area is drawn on the page, whether or not the application has a picture of it.
    const int page = name == "AREADIALOG" ? DialogShowsPreview : 0;
    const Meanwhile withPage(State().dialogFlags, State().dialogFlags | page);
    SDKDialogParamC parameter{.driver = *this, .name = name};
    const std::string variant = DialogVariant(*this, name);
    const int end = RunAsOneChange(*this, parent, [&] {
        const INT_PTR end = DialogBoxParam(ThisModule(), variant.c_str(), parent, SDKDialogFunc,
                                           reinterpret_cast<LPARAM>(&parameter));
        const bool wasOpen = parameter.height > 0;
        // A negative end has two meanings: with no height noted the dialog didn't open, which is
        // an error to report; otherwise it was open and broken off, which counts as Cancel.
        return end < 0 && wasOpen ? error::Cancelled : end;  // a program that ends takes its dialogs along
    });
    // By now RunAsOneChange has undone the changes, so the callback and the controls of the dialog
    // around see the settings from before.
    if (end == error::Cancelled) CallDialogCallback(variant, "exitcancel", 0);
    UpdateControls(true);
    return end;
}

DialogAround::~DialogAround() {
    driver_.dialogWindow = window_;
    driver_.CloseDialogIfEnding();
}

int RunAsOneChange(SDKDriverBaseC& driver, HWND parent, const std::function<INT_PTR()>& show) {
    // Declared first and so destroyed last: the dialog around becomes the current one after the
    // changes are settled and an error has been shown.
    const DialogAround around(driver);
    currentDriver = &driver;
    std::optional<SettingsChange> change;
    if (!(driver.State().dialogFlags & DialogKeepsChanges)) change.emplace(driver);
    int end = 0;
    DWORD lastError = 0;
    {
        const auto others = driver.LetOthersIn();
        end = static_cast<int>(show());
        // Taken at once, before the end of `others` or the undoing can overwrite it.
        lastError = GetLastError();
    }
    // Anything but 0 undoes, failures as well as Cancel, but Cancel shows no message. Dialogs
    // inside one another each have their own change.
    if (change) end == 0 ? change->Keep() : change->Undo();
    if (end != 0 && end != error::Cancelled) ShowDialogError(parent, lastError);
    return end;
}

LRESULT SDKDriverBaseC::CallDialogCallback(const std::string& dialog, const char* event, LPARAM data) {
    if (dialog.empty()) return 0;
    // The callback is an export named after dialog and event, such as ABOUTDIALOG_exitcancel. One
    // that doesn't exist counts as having returned 0.
    auto* callback = FindExport<DialogCallback>(ThisModule(), (dialog + "_" + event).c_str());
    return callback ? callback(this, data) : 0;
}
