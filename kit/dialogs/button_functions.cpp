/*
 * Functions that buttons and dialogs of a driver call, all with the driver and one LPARAM. They
 * work on the driver's settings, found by number or name, and those for shared scanners also use
 * the emptiness of a name field as their answer: a name that has been dealt with is reset, one
 * that failed stays. The exits of the two network pages build on that to decide whether the window
 * may close.
 */
#include "kit/dialogs/button_functions.h"

#include <algorithm>

#include "kit/dialogs/control.h"
#include "platform/system/text.h"
#include "platform/window/input.h"
#include "platform/window/wait_cursor.h"
#include "platform/window/window.h"
#include "runtime/link_errors.h"
#include "runtime/scanner_choice.h"

LRESULT SDKDefaultFunc(SDKDriverBaseC* driver, LPARAM) {
    // ResetTags covers this setting too, so its values are put aside before and brought back
    // after. A driver without it skips both steps.
    SDKTagBaseC* kept = driver->FindTag(tag::UseOldAffects);
    if (kept) kept->SaveValues();
    driver->ResetTags(0);
    if (kept) kept->RestoreValues();
    driver->UpdateControls(true);
    return 0;
}

// The window is the dialog, or the button on it.
LRESULT SDKDefaultChildrenFunc(SDKDriverBaseC* driver, LPARAM window) {
    std::vector<SDKTagBaseC*> shown;
    // Climbs from the given window until some parent has controls with settings. From a button the
    // first round finds nothing, as no control lies on it, and the second takes its dialog.
    for (HWND dialog = static_cast<HWND>(window); dialog && shown.empty(); dialog = GetParent(dialog)) {
        for (BoundControl* bound : driver->GetControls()) {
            auto* control = dynamic_cast<SDKCustCtrlC*>(bound);
            // Buttons are left out, or a setting that belongs to one would be reset as well.
            if (!control || GetParent(control->Window()) != dialog || control->IsPushButton()) continue;
            if (SDKTagBaseC* tag = control->GetHelpTag(control->Window())) shown.push_back(tag);
        }
    }
    for (int round = 0; round < 2; ++round)  // a default may follow another setting
        for (SDKTagBaseC* tag : shown) tag->ResetAllCells();
    driver->UpdateControls(true);
    return 0;
}

LRESULT InnerExit(SDKDriverBaseC*, LPARAM dialog) {
    // Posted, not sent, so the outer dialog handles it only after this function has returned.
    if (GetKeyState(VK_SHIFT) < 0) PostMessage(GetParent(static_cast<HWND>(dialog)), WM_COMMAND, IDOK, 0);
    return 0;
}

// The inner dialog has gone already.
LRESULT InnerCancel(SDKDriverBaseC* driver, LPARAM) {
    const HWND outer = driver->dialogWindow;
    if (outer && GetKeyState(VK_SHIFT) < 0) PostMessage(outer, WM_COMMAND, IDCANCEL, 0);
    return 0;
}

LRESULT NothingToDo(SDKDriverBaseC*, LPARAM) {
    return 0;
}

LRESULT SDKShareScannerFunc(SDKDriverBaseC* driver, LPARAM) {
    // Without a scanner chosen on this computer there is nothing to share.
    if (!ScannerChoice::Parse(driver->GetTagByName("NetworkLocalConfig").GetAscii()))
        return error::NothingThere;
    try {
        driver->OnConnectionSettings();
    } catch (int code) {
        // Only this code counts as settled with the user; others go on to the caller.
        if (code != error::NothingThere) throw;
        return 0;  // the user knows that the name is taken
    }
    SDKTagBaseC& name = driver->GetTagByName("NetworkAddShareName");
    const auto isIt = [&](const SharedScanner& shared) { return EqualNoCase(shared.name, name.GetAscii()); };
    // The name is cleared only if the shared folder now lists it, in whatever case. Otherwise it
    // stays, which ThisComputerExit takes as not done.
    if (std::ranges::any_of(SharedScannersIn(SharedFolder()), isIt)) name.ResetAllCells();
    return 0;
}

LRESULT SDKStopSharingFunc(SDKDriverBaseC* driver, LPARAM) {
    SDKTagBaseC& shared = driver->GetTagByName("NetworkSharedConfig");
    // The name is handed over before the reset clears it. If the call throws, the setting keeps
    // it.
    driver->OnNetworkShare(shared.GetAscii());
    shared.ResetAllCells();
    return 0;
}

LRESULT SDKAddComputerFunc(SDKDriverBaseC* driver, LPARAM) {
    SDKTagBaseC& name = driver->GetTagByName("NetworkAddServerName");
    if (name.GetAscii().empty()) return 0;
    int failure = 0;
    {
        // The block ends the wait cursor before a message box can come up.
        const WaitCursor wait;
        failure = LinkError(AddComputer(name.GetAscii()));
    }
    if (failure) {  // its second line may be a command
        char text[128] = "";
        driver->GetErrorText(failure, text);
        MessageBox(driver->dialogWindow, text, Localised("Network Scanner").c_str(), MB_ICONINFORMATION);
        // The failure has been shown, so the result is 0 all the same. The name that stays in its
        // field is what tells OtherComputersExit.
        return 0;
    }
    name.ResetAllCells();
    // The choice in the list is reset too, before the controls show the new state.
    driver->GetTagByName("NetworkNetworkConfig").ResetAllCells();
    driver->UpdateControls(true);
    return 0;
}

LRESULT SDKForgetComputerFunc(SDKDriverBaseC* driver, LPARAM) {
    SDKTagBaseC& computer = driver->GetTagByName("NetworkNetworkConfig");
    ForgetComputer(computer.GetAscii());
    computer.ResetAllCells();
    return 0;
}

// OK does what a name has been typed for, which has left its field then. Else the user has heard why not, and the window
// stays.
static bool IsLeft(SDKDriverBaseC& driver, const char* name, DialogCallback& button) {
    const auto isTyped = [&] { return !driver.GetTagByName(name).GetAscii().empty(); };
    if (isTyped()) button(&driver, 0);
    // Asked again, because the button empties the name when it succeeds. True therefore keeps the
    // window open; with no name typed the button isn't called and the result is false.
    return isTyped();
}

LRESULT OtherComputersExit(SDKDriverBaseC* driver, LPARAM) {
    return IsLeft(*driver, "NetworkAddServerName", SDKAddComputerFunc);
}

LRESULT ThisComputerExit(SDKDriverBaseC* driver, LPARAM) {
    const bool hasScanner =
        ScannerChoice::Parse(driver->GetTagByName("NetworkLocalConfig").GetAscii()).has_value();
    // Without a scanner to share, a typed name doesn't keep the window open.
    return hasScanner && IsLeft(*driver, "NetworkAddShareName", SDKShareScannerFunc);
}
