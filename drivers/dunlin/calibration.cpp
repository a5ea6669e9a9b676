// The scanner adjusts itself: its cameras to a white sheet, its double-feed sensors to a usual one.
#include "drivers/dunlin/callbacks.h"
#include "drivers/ostrel/waiting.h"
#include "drivers/ostrel/warm_up.h"
#include "platform/controls/common_controls.h"
#include "platform/system/sound.h"
#include "platform/window/dialog.h"
#include "platform/window/wait_cursor.h"
#include "platform/window/window.h"

using namespace dunlin;

namespace {

// Numbers for LocalisedText. Three of them share their names with codes in error::, which
// WarmUpText translates into these.
enum Text {
    Question = 510,
    Failed = 511,
    Complete = 512,
    SensorQuestion = 513,
    WarmsForCalibration = 514,
    LampsAreCold = 507,
    SavesEnergy = 508
};

constexpr int longestWarmUp = 180'000;  // milliseconds

// 0: the error means something else.
int WarmUpText(int code) {
    switch (code) {
        case error::WarmsForCalibration: return WarmsForCalibration;
        case error::LampsAreCold: return LampsAreCold;
        case error::SavesEnergy: return SavesEnergy;
        default: return 0;
    }
}

}  // namespace

// Repeats the order while the scanner warms up, then waits for the calibration itself. `tell` gets
// the number of a text and the seconds to expect; text 0 means that the warm-up is over and the
// calibration runs.
void DunlinDriverC::Calibrate(std::string_view order, const std::function<void(int, int)>& tell) {
    constexpr int longest = 60;  // seconds
    // A cancellation left over from an earlier run would otherwise end this one at once.
    isCalibrationCancelled = false;
    WaitUntilReady();
    items_.Order("CB");
    KeepTryingAtRest(longestWarmUp, {error::WarmsForCalibration, error::LampsAreCold, error::SavesEnergy},
                     [&] {
                         // Asked before each attempt, so that the user can also leave during the
                         // warm-up; Cancelled is not among the errors that are waited for.
                         if (isCalibrationCancelled) throw error::Cancelled;
                         try {
                             items_.Order(order);
                         } catch (int code) {
                             if (const int text = WarmUpText(code))
                                 tell(text, static_cast<int>(device_.attention));
                             // The error goes on after it was told, since KeepTryingAtRest needs
                             // it to decide whether to try again.
                             throw;
                         }
                     });
    tell(0, longest);
    if (!AwaitCompletion(longest)) throw error::CalibrationCancelled;
}

// Images may come meanwhile; nobody wants them. False: it takes longer than that, and was ended.
bool DunlinDriverC::AwaitCompletion(int seconds) {
    constexpr int pause = 100;
    // For 60 seconds the deadline is 60,000 ms. ServeWindows between two questions lets the dialog
    // work, and with it the handler that sets isCalibrationCancelled.
    for (const Deadline deadline(static_cast<DWORD>(seconds) * 1000); !deadline.Passed();
         ServeWindows(pause)) {
        if (isCalibrationCancelled) {
            items_.Order("GX");
            throw error::Cancelled;
        }
        ImageHeader header;
        try {
            device_.SendCmdReadBlock(ReadCDB(imageHeaders, static_cast<int>(header.GetLength())), header);
        } catch (int code) {
            // NoMoreImages is the sign that the calibration is complete. NoPage only means not
            // yet, and a header that does arrive is dropped; both lead to another round.
            if (code == error::NoMoreImages) return true;
            if (code != error::NoPage) throw;
        }
    }
    items_.Order("GX");
    return false;
}

// ---- The dialog "Calibrate Scanner"

static constexpr int bar = 1167;

LRESULT CalibrationStart(SDKDriverBaseC* driver, LPARAM dialog) {
    ShowWindow(GetDlgItem(static_cast<HWND>(dialog), bar), SW_HIDE);
    // Mode 0 has no order in CalibrateDevice, so nothing can start until a kind has been chosen.
    driver->GetTagByName("CalMode").SetLong(0, 0);
    driver->UpdateControls(true);
    return 0;
}

LRESULT CalibrationEnd(SDKDriverBaseC* driver, LPARAM) {
    // Only leaves a note; Calibrate or AwaitCompletion finds it at its next look and throws
    // Cancelled.
    Dunlin(driver).isCalibrationCancelled = true;
    return 0;
}

LRESULT CalibrateDevice(SDKDriverBaseC* driver, LPARAM window) {
    constexpr int status = 1168, start = 1178;
    constexpr const char* orders[] = {nullptr, "IC", "UC"};  // by "CalMode"
    SDKTagBaseC& mode = driver->GetTagByName("CalMode");
    // "CalMode" has to be 0, 1 or 2 here, as it is used as an index unchecked.
    const char* order = orders[mode.GetLong()];
    if (!order) return error::General;
    const HWND dialog = GetParent(static_cast<HWND>(window));
    // Neither 0 nor the number of a text, so that the first call always sets up the status line
    // and the bar.
    int told = -1;
    DWORD since = 0;
    const auto tell = [&](int text, int seconds) {
        // Only a new text starts the bar again; repeated calls with the same one just move it on.
        // With 30 seconds the range is 31,000, and after 10 seconds the bar stands at about
        // 10,000.
        if (std::exchange(told, text) != text) {
            const std::string words =
                text ? LocalisedText(text) : Localised("Please wait for calibration...");
            SetDlgItemText(dialog, status, words.c_str());
            SendDlgItemMessage(dialog, bar, PBM_SETRANGE32, 0, (seconds + 1) * 1000);
            ShowWindow(GetDlgItem(dialog, bar), text ? SW_SHOW : SW_HIDE);
            since = GetTickCount();
        }
        SendDlgItemMessage(dialog, bar, PBM_SETPOS, GetTickCount() - since, 0);
    };
    EnableWindow(GetDlgItem(dialog, start), FALSE);
    const int failure = CatchError([&] { Dunlin(driver).Calibrate(order, tell); });
    // After a cancellation the dialog's controls are left as they are, and the caller gets the
    // error. Other failures are shown in the dialog and answered with 0.
    if (failure == error::Cancelled) return failure;
    MessageBeep(failure ? MB_ICONEXCLAMATION : MB_OK);
    mode.SetLong(0, 0);
    driver->UpdateControls(true);
    ShowWindow(GetDlgItem(dialog, bar), SW_HIDE);
    SetDlgItemText(dialog, status, LocalisedText(failure ? Failed : Complete).c_str());
    return 0;
}

// ---- Buttons of their own

static LRESULT CalibrateAfter(SDKDriverBaseC* driver, int question, const char* order) {
    const std::string caption = driver->GetTag(tag::ScannerId).GetValueText();
    const auto say = [&](int text, UINT buttons) {
        return MessageBox(driver->dialogWindow, LocalisedText(text).c_str(), caption.c_str(),
                          buttons | MB_ICONINFORMATION);
    };
    if (say(question, MB_OKCANCEL) != IDOK) return 0;
    int failure = 0;
    {
        // The block ends before the result is shown, so that the wait cursor and the notice are
        // gone by then.
        const WaitCursor patience;
        WarmUpNotice notice(longestWarmUp);
        failure = CatchError([&] {
            Dunlin(driver).Calibrate(order, [&](int text, int) {
                // Text 0, the calibration itself, has no notice of its own.
                if (text) notice.Show(text);
            });
        });
    }
    if (failure != error::Cancelled) say(failure ? Failed : Complete, MB_OK);
    return 0;
}

LRESULT CalibrateSensors(SDKDriverBaseC* driver, LPARAM) {
    return CalibrateAfter(driver, SensorQuestion, "UC");
}

LRESULT CalibrateImageChain(SDKDriverBaseC* driver, LPARAM) {
    return CalibrateAfter(driver, Question, "IC");
}
