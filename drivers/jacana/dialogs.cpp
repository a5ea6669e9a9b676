// What the dialogs do beside showing settings.
#include "drivers/jacana/driver.h"
#include "kit/entry.h"
#include "kit/settings/standard_settings.h"
#include "platform/drawing/gdi.h"
#include "platform/window/painting.h"
#include "platform/window/wait_cursor.h"

namespace {

// The cast is unchecked. It relies on the driver being the JacanaDriverC that CreateDriver makes.
JacanaDriverC& Jacana(SDKDriverBaseC* driver) {
    return static_cast<JacanaDriverC&>(*driver);
}

// Files of another kind, or for another scanner.
template <typename Work>
int ReadTable(Work work) {
    constexpr int wrongFormat = -4701;
    // A loader that throws NothingThere has found no table in the file, so the user is told of a
    // wrong format instead. Other codes pass unchanged.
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

static LRESULT MoreStart(SDKDriverBaseC* driver, LPARAM) {
    // The flag is added with OR so that the other dialog flags stay as they were.
    driver->State().dialogFlags |= DialogShowsPreview;
    return 0;
}

// ---- Dialogs about a part of a side. The one behind them goes on with its own

namespace {

// BeginWith saves these tags and PlaceExit restores them. Both walk the same list, so a tag added
// here is handled on both ways.
constexpr const char* place[] = {"Window", "SubWindow"};

// Saving has to come before SubWindow is set, or the restore would bring back `part` instead of
// the choice of the dialog behind. Part 0 is the whole area, 1 the first section.
LRESULT BeginWith(SDKDriverBaseC* driver, int part) {
    for (const char* name : place) driver->GetTagByName(name).SaveValues();
    driver->GetTagByName("SubWindow").SetLong(0, part);
    return 0;
}

}  // namespace

static LRESULT AreaStart(SDKDriverBaseC* driver, LPARAM) {
    return BeginWith(driver, 0);
}

static LRESULT SectionStart(SDKDriverBaseC* driver, LPARAM) {
    return BeginWith(driver, 1);
}

static LRESULT PlaceExit(SDKDriverBaseC* driver, LPARAM) {
    for (const char* name : place) driver->GetTagByName(name).RestoreValues();
    return 0;
}

// Both sides of a sheet are scanned as wide.
static LRESULT AreaExit(SDKDriverBaseC* driver, LPARAM dialog) {
    // The side is selected through `selected`, which lives until the width has been read. 1 is the
    // front, -1 the back.
    const auto widthOf = [&](int side) {
        const KeyValue selected(driver->GetTag(tag::Window), side);
        return GetScannedPlace(*driver).width;
    };
    const auto check = [&] {
        const TagLong type = driver->GetTagLong(tag::ScanType);
        const bool isDuplex = type == scan_type::Duplex || type == scan_type::BackFirst;
        if (isDuplex && widthOf(1) != widthOf(-1)) throw error::WidthsDiffer;
    };
    // When the widths differ, PlaceExit isn't called: the dialog stays open and still needs its
    // own selection. The saved one comes back with the next exit that succeeds, or with Cancel.
    return Attempt(*driver, check) ? PlaceExit(driver, dialog) : error::Cancelled;
}

// ---- The scanner tests itself. The dialog stays to tell that all is well

static LRESULT DiagnoseFunc(SDKDriverBaseC* driver, LPARAM window) {
    driver->RunInnerDialog(GetParent(static_cast<HWND>(window)), "DIAGWAITDIALOG");
    return 0;
}

static LRESULT DiagnoseStart(SDKDriverBaseC* driver, LPARAM) {
    // Back to 0, so that the first OK of a newly opened dialog runs the test.
    driver->GetTagByName("ShowDiagDone").SetLong(0, 0);
    driver->UpdateControls(true);
    return 0;
}

// The first OK finds the flag at 0, runs the test, sets it to 1 and answers Cancelled, which keeps
// the dialog open. The second finds 1 and lets it close. If Diagnose throws, the flag stays 0.
static LRESULT DiagnoseExit(SDKDriverBaseC* driver, LPARAM) {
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
static LRESULT EndorserExit(SDKDriverBaseC* driver, LPARAM) {
    if (!driver->GetTagLong("EndorserStringEnable")) return 0;
    const auto check = [&] {
        // GetEndorserText throws for a malformed or overlong text, but returns an empty one for an
        // empty format. With printing switched on that is refused too.
        if (Jacana(driver).GetEndorserText().empty()) throw error::InvalidEndorserText;
    };
    return Attempt(*driver, check) ? 0 : error::Cancelled;
}

static LRESULT TestEndorser(SDKDriverBaseC* driver, LPARAM) {
    const WaitCursor wait;
    Jacana(driver).TestEndorser();
    return 0;
}

static LRESULT ReplaceInk(SDKDriverBaseC* driver, LPARAM) {
    Jacana(driver).ResetInkCounter();
    return 0;
}

// ---- About

static LRESULT ShowLogo(SDKDriverBaseC*, int, HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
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
    // GDI doesn't delete a bitmap that is still selected into a device context, so the former one
    // is put back first.
    SelectObject(picture, before);
    DeleteObject(logo);
    DeleteDC(picture);
    // BeginPaint and EndPaint are needed even for a plain copy: without them the window stays
    // invalid and WM_PAINT keeps coming.
    EndPaint(window, &paint);
    return 0;
}

ExportTable ModuleExports() {
    return {
        KitExports(),
        {"MOREDIALOG_start", MoreStart},
        {"MOREDIALOG_exit", NothingToDo},
        {"MOREDIALOG_exitcancel", NothingToDo},
        {"AREADIALOG_start", AreaStart},
        {"AREADIALOG_exit", AreaExit},
        {"AREADIALOG_exitcancel", PlaceExit},
        {"SECTIONDIALOG_start", SectionStart},
        {"SECTIONDIALOG_exit", PlaceExit},
        {"SECTIONDIALOG_exitcancel", PlaceExit},
        {"DiagnoseFunc", DiagnoseFunc},
        {"DIAGWAITDIALOG_start", DiagnoseStart},
        {"DIAGWAITDIALOG_exit", DiagnoseExit},
        {"IMPRINTERDIALOG_exit", EndorserExit},
        {"StaticTestEndorserFunc", TestEndorser},
        {"StaticEndorserInkFunc", ReplaceInk},
        {"LogoFunc", ShowLogo},
        {"GammaRedFunc", SDKGammaReadFunc<1384, 1368>},
        {"GammaGreenFunc", SDKGammaReadFunc<1385, 1369>},
        {"GammaBlueFunc", SDKGammaReadFunc<1386, 1370>},
        {"DitherAFunc", SDKDitherReadFunc<1352, 1304, 1336>},
        {"DitherBFunc", SDKDitherReadFunc<1353, 1305, 1337>},
    };
}
