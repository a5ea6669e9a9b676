// What the dialogs do beside showing settings: functions named after the dialog and the event, and those that
// their controls name.

#include "kit/entry.h"
#include "kit/test_driver/driver.h"
#include "platform/drawing/gdi.h"
#include "platform/scsi/scsi_blocks.h"
#include "platform/window/dialog.h"
#include "platform/window/painting.h"

void TestDriverC::OnHelpReady() {
    Help().AddEntry(IDOK, GetTagByName("PagesScanned"));
}

// Asks the scanner whether it is ready and shows the answer. Any error but UnitAttention leaves
// the function before the status is set, so the old text stays.
void TestDriverC::OnDialogTimer() {
    try {
        device_.SendCmd(scsi::TestUnitReadyCDB());
    } catch (int code) {
        if (code != error::UnitAttention) throw;  // it has been switched on meanwhile
    }
    GetTagByName("ScannerStatus").SetAscii(device_.IsNoDevice() ? "No scanner, for trying out" : "Ready");
}

// `dialog` carries the window handle of the dialog, whose control 1001 receives the text.
static LRESULT SetupStart(SDKDriverBaseC* driver, LPARAM dialog) {
    const std::string pages = Localised("%d pages scanned", {driver->GetTagLong("PagesScanned")});
    SetDlgItemText(static_cast<HWND>(dialog), 1001, pages.c_str());
    return 0;
}

// One warning that is switched on is enough to return 0 without a question. With all three off the
// user has to confirm, and any answer but Yes gives error::Cancelled.
static LRESULT DetailsExit(SDKDriverBaseC* driver, LPARAM dialog) {
    for (const char* warning : {"WarnDoubleFeed", "WarnCorner", "WarnStaple"}) {
        if (driver->GetTagLong(warning) != 0) return 0;
    }
    const std::string question = Localised("The scanner will only warn about paper jams. Is that right?");
    const int answer = MessageBox(static_cast<HWND>(dialog), question.c_str(),
                                  Localised("Scanner Details").c_str(), MB_YESNO | MB_ICONQUESTION);
    return answer == IDYES ? 0 : error::Cancelled;
}

// Sheets without a name can't be told apart.
static LRESULT OperatorExit(SDKDriverBaseC* driver, LPARAM) {
    if (driver->GetTagByName("Operator").GetAscii() != "?") return 0;
    MessageBox(driver->dialogWindow, Localised("Please type your name.").c_str(),
               Localised("Operator").c_str(), MB_OK);
    return 1;
}

// Which greys become black and which white.
static LRESULT ShowThreshold(SDKDriverBaseC* driver, int, HWND window, UINT message, WPARAM wParam,
                             LPARAM lParam) {
    // Other messages get the usual handling. WM_PAINT needs BeginPaint and EndPaint as a pair:
    // without them the area stays invalid and Windows keeps sending the message.
    if (message != WM_PAINT) return DefWindowProc(window, message, wParam, lParam);
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(window, &paint);
    RECT area;
    GetClientRect(window, &area);
    const int threshold = static_cast<int>(driver->GetTagLong("Threshold"));
    // The upper half shows a ramp from black towards white, the lower half what each grey of it
    // becomes. With a width of 0 the loop doesn't run, so nothing is divided by 0.
    for (int x = 0; x < area.right; ++x) {
        const auto grey = static_cast<unsigned>(x * 255 / area.right);
        // A grey equal to the threshold is white. With a width of 256 and a threshold of 128,
        // column 128 has grey 127 and is black; column 129 has grey 128 and is white.
        const bool isWhite = static_cast<int>(grey) >= threshold;
        for (int y = 0; y < area.bottom; ++y) {
            SetPixel(dc, x, y,
                     y < area.bottom / 2 ? RGB(grey, grey, grey)
                     : isWhite           ? RGB(255, 255, 255)
                                         : RGB(0, 0, 0));
        }
    }
    // Drawn last, or the pixels would cover the frame. The brush belongs to the system and isn't
    // deleted.
    FrameRect(dc, &area, GetSysColorBrush(COLOR_BTNSHADOW));
    EndPaint(window, &paint);
    return 0;
}

// The kit's functions, followed by those of this driver. The texts are what a function is found
// by, so they must change together with the dialogs.
ExportTable ModuleExports() {
    return {
        KitExports(),
        {"SETDIALOG_start", SetupStart},
        {"DETAILSDIALOG_exit", DetailsExit},
        {"PPG_OPERATOR_exit", OperatorExit},
        {"ShowThreshold", ShowThreshold},
    };
}
