// The scanner adjusts itself, or prints a test page, because somebody wants that in a dialog.
#include "drivers/ostrel/calibration.h"

#include "drivers/ostrel/waiting.h"
#include "kit/device/device_claim.h"
#include "platform/controls/common_controls.h"
#include "platform/system/meanwhile.h"
#include "platform/system/sound.h"
#include "platform/window/dialog.h"
#include "platform/window/wait_cursor.h"
#include "platform/window/window.h"

static constexpr int longestWarmUp = 180'000;  // milliseconds

// The scanner answers at once and asks for nothing, but takes its time after it has been switched on. What it reports without
// a meaning of its own is that it isn't ready.
void OstrelFeederC::WaitUntilReady() {
    constexpr int patience = 30'000, longestAnswer = 5000;  // milliseconds
    // One answer may take five seconds out of the thirty for the whole wait, so a silent scanner
    // can be asked again.
    const TimeoutScope brief(device_, longestAnswer);
    const auto ask = [&] {
        const int report = CatchError([&] { device_.AwaitReady(); });
        if (report) throw report == error::Unknown ? error::NotReady : report;
        ostrel::ItemLength number;
        items_.Read("SN", number);
    };
    std::vector<ColdLamp> reasons = habits_.warmUps;
    // Added to a copy, so a failed command is a reason to wait only here; Calibrate's own wait
    // uses the plain list of habits.
    reasons.push_back({error::CommandFailed, 0});
    AwaitLamps(patience, reasons, ask, silently);
}

// Marks the calibration as running, claims the device and waits until it answers before the first
// order is sent. Cancelling and failure come as exceptions; a plain return means that the scanner
// has finished.
void OstrelFeederC::Calibrate(std::string_view order, const Progress& goesOn) {
    constexpr int longest = 60;  // seconds
    const Meanwhile running(isCalibrating, true);
    const DeviceClaim claim = ClaimPlace(device_);
    WaitUntilReady();
    items_.Order("CB");
    const auto tell = [&](int text) {
        if (!goesOn(text, static_cast<int>(device_.attention))) throw error::Cancelled;
    };
    AwaitLamps(
        longestWarmUp, habits_.warmUps, [&] { items_.Order(order); }, tell);
    if (!AwaitCompletion(longest, goesOn)) throw error::CalibrationCancelled;
}

// Images may come meanwhile; nobody wants them.
bool OstrelFeederC::AwaitCompletion(int seconds, const Progress& goesOn) {
    constexpr int pause = 100;
    // Without a device there's nothing to wait for, and that counts as complete.
    if (device_.IsNoDevice()) return true;
    std::vector<std::uint8_t> header(habits_.headerLength);
    const ostrel::ReadCDB next(ostrel::imageHeaders, header.size());
    // Asks for an image header about every 100 ms until the time is up. ServeWindows lets the
    // dialog handle its messages between two questions; without it a click on Cancel would have no
    // effect on goesOn.
    for (const Deadline deadline(static_cast<DWORD>(seconds) * 1000); !deadline.Passed();
         ServeWindows(pause)) {
        // goesOn may be empty. A refusal and the end of the time both send GX before leaving; a
        // finished calibration doesn't.
        if (goesOn && !goesOn(0, seconds)) {
            items_.Order("GX");
            throw error::Cancelled;
        }
        try {
            // NoMoreImages is the sign of completion. After a header that arrives, or NoPage, the
            // loop asks again; any other code goes to the caller.
            device_.SendCmdRead(next, header);
        } catch (int code) {
            if (code == error::NoMoreImages) return true;
            if (code != error::NoPage) throw;
        }
    }
    items_.Order("GX");
    return false;
}

// ---- The dialog "Calibrate Scanner"

static constexpr int bar = 1167;

static LRESULT CalibrationStart(SDKDriverBaseC* driver, LPARAM dialog) {
    ShowWindow(GetDlgItem(static_cast<HWND>(dialog), bar), SW_HIDE);
    driver->GetTagByName("CalMode").SetLong(0, 0);
    driver->UpdateControls(true);
    return 0;
}

// While it runs only Cancel closes the dialog.
static LRESULT CalibrationExit(SDKDriverBaseC* driver, LPARAM) {
    return Feeder(driver).isCalibrating ? error::Cancelled : 0;
}

static LRESULT CalibrateDevice(SDKDriverBaseC* driver, LPARAM window) {
    constexpr int status = 1168, start = 1178;
    const char* order = Feeder(driver).GetCalibration();
    if (!order) return error::General;
    const FeederHabits& habits = Feeder(driver).GetHabits();
    const HWND dialog = GetParent(static_cast<HWND>(window));
    // Differs from 0 too, so the first call sets up the dialog even when it comes without a text.
    int told = -1;
    DWORD since = 0;
    const auto goesOn = [&](int text, int seconds) {
        if (std::exchange(told, text) != text) {
            const std::string words = text ? LocalisedText(text) : Localised(habits.calibrating);
            SetDlgItemText(dialog, status, words.c_str());
            // The bar runs in milliseconds: for 60 seconds its range is 61000, so it isn't full
            // before the time is over. It's shown only with a text; the wait for completion passes
            // 0 and hides it.
            SendDlgItemMessage(dialog, bar, PBM_SETRANGE32, 0, (seconds + 1) * 1000);
            ShowWindow(GetDlgItem(dialog, bar), text ? SW_SHOW : SW_HIDE);
            since = GetTickCount();
        }
        // Unsigned, so the difference stays right when the tick count wraps round to 0.
        SendDlgItemMessage(dialog, bar, PBM_SETPOS, GetTickCount() - since, 0);
        // A hidden dialog is taken as the user's wish to cancel.
        return IsWindowVisible(dialog) != FALSE;
    };
    // Messages are served while the calibration runs, so a second click could otherwise start
    // another one inside it.
    EnableWindow(GetDlgItem(dialog, start), FALSE);
    const int failure = CatchError([&] { Feeder(driver).Calibrate(order, goesOn); });
    if (failure == error::Cancelled) return failure;
    MessageBeep(failure ? MB_ICONEXCLAMATION : MB_OK);
    driver->GetTagByName("CalMode").SetLong(0, 0);
    driver->UpdateControls(true);
    ShowWindow(GetDlgItem(dialog, bar), SW_HIDE);
    SetDlgItemText(dialog, status,
                   LocalisedText(failure ? habits.calibrationFailed : habits.calibrationComplete).c_str());
    if (!failure) {
        SetDlgItemText(dialog, IDOK, Localised("&Done").c_str());
        SetFocus(GetDlgItem(dialog, IDOK));
    }
    // A failure has been shown in the dialog, so it isn't reported again.
    return 0;
}

// ---- Buttons of their own

int Ask(SDKDriverBaseC& driver, int text, UINT buttons) {
    const std::string caption = driver.GetTag(tag::ScannerId).GetValueText();
    return MessageBox(driver.dialogWindow, LocalisedText(text).c_str(), caption.c_str(), buttons);
}

int CalibrateAfter(SDKDriverBaseC& driver, int question, std::string_view order) {
    if (Ask(driver, question, MB_OKCANCEL | MB_ICONINFORMATION) != IDOK) return error::Cancelled;
    const WaitCursor patience;
    WarmUpNotice notice(0, longestWarmUp);
    return CatchError([&] {
        // Answers true each time: once the user has agreed, this callback doesn't cancel the
        // calibration any more.
        Feeder(&driver).Calibrate(order, [&](int text, int) {
            if (text) notice.Show(text);
            return true;
        });
    });
}

static LRESULT TestPrinter(SDKDriverBaseC* driver, LPARAM) {
    constexpr int name = 128;
    OstrelFeederC& feeder = Feeder(driver);
    const int answer =
        MessageBox(driver->dialogWindow, LocalisedText(feeder.GetHabits().printQuestion).c_str(),
                   LocalisedText(name).c_str(), MB_OKCANCEL | MB_ICONINFORMATION);
    if (answer != IDOK) return 0;
    const WaitCursor patience;
    // Claimed only after the user has agreed, so the open question doesn't keep the device from
    // others.
    const DeviceClaim claim = ClaimPlace(feeder.Device());
    feeder.PrintTestPage();
    return 0;
}

ExportTable CalibrationDialogs() {
    return {
        {"DLG_CALIBRATE_start", CalibrationStart},
        {"DLG_CALIBRATE_exit", CalibrationExit},
        {"DLG_CALIBRATE_exitcancel", NothingToDo},
        {"CalibrateDevice", CalibrateDevice},
        {"PrinterTest", TestPrinter},
    };
}
