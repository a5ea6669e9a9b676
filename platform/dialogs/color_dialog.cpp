// Choosing a colour: a field of ready ones, and one's own by red, green and blue.
#include <algorithm>
#include <array>

#include "platform/controls/controls.h"
#include "platform/dialogs/common_dialogs.h"
#include "platform/dialogs/shown_dialogs.h"
#include "platform/drawing/gdi.h"
#include "platform/window/control_hooks.h"
#include "platform/window/dialog.h"
#include "platform/window/display.h"
#include "platform/window/script.h"

namespace {

// Swatches count up from FirstSwatch and have to stay below Preview, which ends their range in
// Command; 48 of them reach 1047. Red, Green and Blue must follow each other, since Layout adds 0
// to 2 to Red.
enum Item { FirstSwatch = 1000, Preview = 1100, Red, Green, Blue };

constexpr int columns = 8;
constexpr int ownRows = 2;
constexpr int cell = 17;

// Greys, then each hue from dark to light.
constexpr std::array<COLORREF, 32> readyColors = {
    RGB(0, 0, 0),       RGB(64, 64, 64),    RGB(96, 96, 96),    RGB(128, 128, 128), RGB(160, 160, 160),
    RGB(192, 192, 192), RGB(224, 224, 224), RGB(255, 255, 255), RGB(128, 0, 0),     RGB(128, 64, 0),
    RGB(128, 128, 0),   RGB(0, 128, 0),     RGB(0, 128, 128),   RGB(0, 0, 128),     RGB(64, 0, 128),
    RGB(128, 0, 128),   RGB(255, 0, 0),     RGB(255, 128, 0),   RGB(255, 255, 0),   RGB(0, 255, 0),
    RGB(0, 255, 255),   RGB(0, 0, 255),     RGB(128, 0, 255),   RGB(255, 0, 255),   RGB(255, 160, 160),
    RGB(255, 208, 160), RGB(255, 255, 160), RGB(160, 255, 160), RGB(160, 255, 255), RGB(160, 160, 255),
    RGB(208, 160, 255), RGB(255, 160, 255)};

// Lives on ShowColorDialog's stack for as long as the dialog runs; the dialog keeps its address in
// DWLP_USER. The choice is gathered in color, and the request gets it only on OK.
struct ColorChoice {
    CHOOSECOLOR& request;
    COLORREF color;
    bool writing = false;  // the fields are being filled, not typed in

    // The program's own colours follow the ready ones: index 33 is its second. The mask drops the
    // top byte, which is no part of an RGB value.
    COLORREF swatch(std::size_t index) const {
        if (index < readyColors.size()) return readyColors[index];
        return request.lpCustColors ? request.lpCustColors[index - readyColors.size()] & 0xFFFFFF
                                    : RGB(255, 255, 255);
    }
    std::size_t swatches() const {
        return readyColors.size() + (request.lpCustColors ? ownRows * columns : 0);
    }
};

DialogTemplate Layout(const ColorChoice& choice) {
    // Divides without remainder, as both fields fill whole rows: 48 swatches give 6, 32 give 4.
    // Below 6 rows the buttons start at 7 + 102 + 4 = 113.
    const int rows = static_cast<int>(choice.swatches()) / columns;
    const int bottom = 7 + rows * cell + 4;
    DialogTemplate box;
    box.caption = InUsersLanguage("Color", "Farbe");
    box.style = WS_POPUP | WS_CAPTION | WS_SYSMENU | DS_MODALFRAME | WS_VISIBLE;
    box.width = 14 + columns * cell + 86;
    box.height = bottom + 21;
    box.fontName = "MS Shell Dlg";
    box.fontSize = 8;
    // Only the first swatch is a tab stop and opens a group, so Tab visits the field once and the
    // arrow keys move inside it, up to the next WS_GROUP at the red label. Swatch 10 stands in
    // column 2 of row 1, at 41, 24.
    for (int i = 0; i < static_cast<int>(choice.swatches()); ++i)
        AddControl(box, "BUTTON", "", BS_OWNERDRAW | (i ? 0 : WS_GROUP | WS_TABSTOP), FirstSwatch + i,
                   7 + i % columns * cell, 7 + i / columns * cell, cell - 3, cell - 3);
    const int right = 14 + columns * cell;
    const char* const labels[] = {InUsersLanguage("&Red:", "&Rot:"), InUsersLanguage("&Green:", "&Grün:"),
                                  InUsersLanguage("&Blue:", "&Blau:")};
    for (int i = 0; i < 3; ++i) {
        AddControl(box, "STATIC", labels[i], i ? 0 : WS_GROUP, -1, right, 9 + i * 17, 30, 8);
        AddControl(box, "EDIT", "", WS_BORDER | WS_TABSTOP | ES_NUMBER, Red + i, right + 32, 7 + i * 17, 30,
                   13);
    }
    // Disabled, so it is drawn like a swatch but can't be clicked.
    AddControl(box, "BUTTON", "", BS_OWNERDRAW | WS_DISABLED, Preview, right, 60, 62, 14);
    AddControl(box, "BUTTON", "OK", BS_DEFPUSHBUTTON | WS_TABSTOP, IDOK, box.width - 111, bottom, 50, 14);
    AddControl(box, "BUTTON", InUsersLanguage("Cancel", "Abbrechen"), WS_TABSTOP, IDCANCEL, box.width - 57,
               bottom, 50, 14);
    return box;
}

void Take(HWND dialog, ColorChoice& choice, COLORREF color) {
    choice.color = color;
    // Each SetDlgItemInt makes its field report EN_CHANGE at once. Unless held off, the first
    // would have ReadFields mix the new red with the old green and blue.
    choice.writing = true;
    SetDlgItemInt(dialog, Red, GetRValue(color), FALSE);
    SetDlgItemInt(dialog, Green, GetGValue(color), FALSE);
    SetDlgItemInt(dialog, Blue, GetBValue(color), FALSE);
    choice.writing = false;
    InvalidateRect(GetDlgItem(dialog, Preview), nullptr, FALSE);
}

void ReadFields(HWND dialog, ColorChoice& choice) {
    // An empty field reads as 0, and 300 as 255; the text in the field stays as typed.
    const auto part = [&](int item) { return std::min(GetDlgItemInt(dialog, item, nullptr, FALSE), 255U); };
    choice.color = RGB(part(Red), part(Green), part(Blue));
    InvalidateRect(GetDlgItem(dialog, Preview), nullptr, FALSE);
}

void DrawSwatch(const DRAWITEMSTRUCT& item, const ColorChoice& choice) {
    const HBRUSH brush =
        CreateSolidBrush(item.CtlID == Preview ? choice.color : choice.swatch(item.CtlID - FirstSwatch));
    FillRect(item.hDC, &item.rcItem, brush);
    DeleteObject(brush);
    FrameRect(item.hDC, &item.rcItem,
              GetSysColorBrush(item.itemState & ODS_FOCUS ? COLOR_HIGHLIGHT : COLOR_BTNSHADOW));
}

void Command(HWND dialog, ColorChoice& choice, int item, int notification) {
    if (notification == EN_CHANGE && !choice.writing) ReadFields(dialog, choice);
    if (notification != BN_CLICKED) return;
    if (item >= FirstSwatch && item < Preview)
        Take(dialog, choice, choice.swatch(static_cast<std::size_t>(item - FirstSwatch)));
    if (item == IDOK || item == IDCANCEL) EndDialog(dialog, item);
}

INT_PTR HandleColorDialog(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetWindowLongPtr(dialog, DWLP_USER, lParam);
    // Messages that come before WM_INITDIALOG, such as WM_SETFONT, find no address yet and are
    // left to the default handling.
    auto* choice = reinterpret_cast<ColorChoice*>(GetWindowLongPtr(dialog, DWLP_USER));
    if (!choice) return FALSE;
    // Before the hook, so that it finds the fields filled and can change them.
    if (message == WM_INITDIALOG) Take(dialog, *choice, choice->color);
    const CHOOSECOLOR& request = choice->request;
    if (request.Flags & CC_ENABLEHOOK && request.lpfnHook) {
        const LPARAM parameter = message == WM_INITDIALOG ? reinterpret_cast<LPARAM>(&request) : lParam;
        if (request.lpfnHook(dialog, message, wParam, parameter)) return TRUE;
    }
    switch (message) {
        case WM_INITDIALOG: return TRUE;
        case WM_DRAWITEM: DrawSwatch(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam), *choice); return TRUE;
        case WM_COMMAND: Command(dialog, *choice, LOWORD(wParam), HIWORD(wParam)); return TRUE;
    }
    return FALSE;
}

}  // namespace

BOOL ChooseColor(CHOOSECOLOR* request) {
    // A scripted answer goes before any window; CLR_INVALID stands for cancelling. With neither
    // script nor display, the answer is FALSE.
    if (const auto scripted = ScriptedColor()) {
        if (*scripted == CLR_INVALID) return FALSE;
        request->rgbResult = *scripted;
        return TRUE;
    }
    return Display::Get() && ShowColorDialog(request);
}

BOOL ShowColorDialog(CHOOSECOLOR* request) {
    // Without CC_RGBINIT the choice starts at black.
    ColorChoice choice{*request, request->Flags & CC_RGBINIT ? request->rgbResult & 0xFFFFFF : 0};
    const INT_PTR ended = DialogBoxIndirectParam(0, Layout(choice), request->hwndOwner, HandleColorDialog,
                                                 reinterpret_cast<LPARAM>(&choice));
    // Also covers a dialog that couldn't be made, which ends with -1.
    if (ended != IDOK) return FALSE;
    request->rgbResult = choice.color;
    return TRUE;
}
