// What the dialogs do beside showing settings.
#include "drivers/jacana/callbacks.h"
#include "platform/drawing/gdi.h"
#include "platform/window/painting.h"
#include "platform/window/wait_cursor.h"

namespace {

JacanaDriverC& Jacana(SDKDriverBaseC* driver) {
    return static_cast<JacanaDriverC&>(*driver);
}

// Files of another kind, or for another scanner.
template <typename Work>
int ReadTable(Work work) {
    constexpr int wrongFormat = -4701;
    try {
        return work();
    } catch (int code) {
        throw code == error::NothingThere ? wrongFormat : code;
    }
}

}  // namespace

int JacanaDriverC::LoadGammaFile(SDKTagBaseC* data, SDKTagBaseC* length, HWND owner) {
    return ReadTable([&] { return SDKDriverBaseC::LoadGammaFile(data, length, owner); });
}

int JacanaDriverC::LoadDitherFile(SDKTagBaseC* data, SDKTagBaseC* length, SDKTagBaseC* width, HWND owner) {
    return ReadTable([&] { return SDKDriverBaseC::LoadDitherFile(data, length, width, owner); });
}

LRESULT MoreStart(SDKDriverBaseC* driver, LPARAM) {
    driver->State().dialogFlags |= DialogShowsPreview;
    return 0;
}

// ---- Dialogs about a part of a side. The one behind them goes on with its own

namespace {

constexpr const char* place[] = {"Window", "SubWindow"};

LRESULT BeginWith(SDKDriverBaseC* driver, int part) {
    for (const char* name : place) driver->GetTagByName(name).SaveValues();
    driver->GetTagByName("SubWindow").SetLong(0, part);
    return 0;
}

}  // namespace

LRESULT AreaStart(SDKDriverBaseC* driver, LPARAM) {
    return BeginWith(driver, 0);
}

LRESULT SectionStart(SDKDriverBaseC* driver, LPARAM) {
    return BeginWith(driver, 1);
}

LRESULT PlaceExit(SDKDriverBaseC* driver, LPARAM) {
    for (const char* name : place) driver->GetTagByName(name).RestoreValues();
    return 0;
}

// ---- The scanner tests itself. The dialog stays to tell that all is well

LRESULT DiagnoseFunc(SDKDriverBaseC* driver, LPARAM window) {
    driver->RunInnerDialog(GetParent(static_cast<HWND>(window)), "DIAGWAITDIALOG");
    return 0;
}

LRESULT DiagnoseStart(SDKDriverBaseC* driver, LPARAM) {
    driver->GetTagByName("ShowDiagDone").SetLong(0, 0);
    driver->UpdateControls(true);
    return 0;
}

LRESULT DiagnoseExit(SDKDriverBaseC* driver, LPARAM) {
    SDKTagBaseC& isDone = driver->GetTagByName("ShowDiagDone");
    if (isDone.GetLong()) return 0;
    {
        const WaitCursor wait;
        Jacana(driver).Diagnose();
    }
    isDone.SetLong(0, 1);
    driver->UpdateControls(true);
    return error::Cancelled;
}

// ---- Endorser

// What can't be printed keeps the dialog open.
LRESULT EndorserExit(SDKDriverBaseC* driver, LPARAM) {
    if (!driver->GetTagLong("EndorserStringEnable")) return 0;
    const auto check = [&] {
        if (Jacana(driver).GetEndorserText().empty()) throw error::InvalidEndorserText;
    };
    return Attempt(*driver, check) ? 0 : error::Cancelled;
}

LRESULT TestEndorser(SDKDriverBaseC* driver, LPARAM) {
    const WaitCursor wait;
    Jacana(driver).TestEndorser();
    return 0;
}

LRESULT ReplaceInk(SDKDriverBaseC* driver, LPARAM) {
    Jacana(driver).ResetInkCounter();
    return 0;
}

// ---- About

LRESULT ShowLogo(SDKDriverBaseC*, int, HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_PAINT) return DefWindowProc(window, message, wParam, lParam);
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(window, &paint), picture = CreateCompatibleDC(dc);
    const HBITMAP logo = LoadBitmap(ThisModule(), "LOGO");
    const HGDIOBJ before = SelectObject(picture, logo);
    BITMAP size{};
    GetObject(logo, sizeof(size), &size);
    RECT area;
    GetClientRect(window, &area);
    StretchBlt(dc, 0, 0, area.right, area.bottom, picture, 0, 0, size.bmWidth, size.bmHeight, SRCCOPY);
    SelectObject(picture, before);
    DeleteObject(logo);
    DeleteDC(picture);
    EndPaint(window, &paint);
    return 0;
}
