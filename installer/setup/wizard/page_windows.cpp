// A page's controls as windows: where they stand, how they look.
#include <algorithm>

#include "installer/setup/wizard/control_kinds.h"
#include "installer/setup/wizard/page_colors.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/drawing/gdi.h"
#include "platform/drawing/rectangles.h"
#include "platform/drawing/theme.h"
#include "platform/window/dialog.h"

namespace installer {

// --- Making them ---

void Page::CreateForm() {
    const PageObject& object = form_.object;
    DialogTemplate form;
    form.caption = object.Text("Caption");
    form.style = WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_MINIMIZEBOX | DS_CENTER;
    if (object.Text("BorderStyle") == "bsNone") form.style = WS_POPUP | DS_CENTER;
    form.exStyle = WS_EX_APPWINDOW;
    form.fontName = object.Text("Font.Name", "MS Shell Dlg");
    form.fontSize = 8;
    // Procedure gets this page with WM_INITDIALOG. The handle isn't taken from the call, so
    // form_.window has to be set by the time it returns: the lines below use it.
    CreateDialogIndirectParam(0, form, 0, Procedure, reinterpret_cast<LPARAM>(this));

    // These are sizes of the client area, even where Width and Height stand in. AdjustWindowRectEx
    // adds caption and borders around it, which puts left and top below 0, so only the differences
    // are used.
    RECT place{0, 0, object.Number("ClientWidth", object.Number("Width", 462)),
               object.Number("ClientHeight", object.Number("Height", 181))};
    AdjustWindowRectEx(&place, form.style, FALSE, form.exStyle);
    SetWindowPos(form_.window, 0, 0, 0, Width(place), Height(place), SWP_NOMOVE | SWP_NOZORDER);

    const PageControl* before = nullptr;
    for (PageControl* control : InCreationOrder(&form_)) {
        CreateControl(*control);
        // A radio button right after another with the same parent stays in its group, and other
        // windows begin a new one: of radio, radio, check box the first and third get WS_GROUP.
        // Otherwise the arrow keys would run from one set of buttons into the next.
        const bool continuesGroup = before && before->type.kind == Kind::Radio &&
                                    control->type.kind == Kind::Radio && before->parent == control->parent;
        if (control->window && !continuesGroup)
            SetWindowLong(control->window, GWL_STYLE,
                          GetWindowLong(control->window, GWL_STYLE) | static_cast<LONG>(WS_GROUP));
        before = control;
    }
    if (GetDlgItem(form_.window, IDOK)) SendMessage(form_.window, DM_SETDEFID, IDOK, 0);
    for (PageControl& control : controls_) {
        if (control.type.kind == Kind::Arrows) ConnectArrows(control);
        ShowControl(control);
    }
}

// What is made first lies above what comes later, and Tab goes the same way: what is inside a panel has to
// come before the panel.
std::vector<PageControl*> Page::InCreationOrder(PageControl* parent) {
    std::vector<PageControl*> inside;
    for (PageControl& control : controls_)
        if (control.parent == parent) inside.push_back(&control);
    // Controls without a TabOrder go behind the numbered ones, and the stable sort keeps them in
    // the order of controls_.
    constexpr int last = 1000;
    std::ranges::stable_sort(
        inside, {}, [](const PageControl* control) { return control->object.Number("TabOrder", last); });

    std::vector<PageControl*> order;
    for (PageControl* control : inside) {
        // A panel with TabOrder 0 that holds an edit field, and a button with 1, give edit field,
        // panel, button.
        std::ranges::copy(InCreationOrder(control), std::back_inserter(order));
        order.push_back(control);
    }
    return order;
}

void Page::CreateControl(PageControl& control) {
    if (!control.type.windowClass) return;
    const PageObject& object = control.object;
    const POINT at = PlaceOf(control);
    constexpr int droppedList = 160;
    const bool drops = std::string_view(control.type.windowClass) == "COMBOBOX";
    // The height of a combo box includes its opened list: 25 becomes 185.
    const int height = object.Number("Height", 25) + (drops ? droppedList : 0);
    const ControlKind& kind = KindOf(control);
    const DWORD style = control.type.style | WS_CHILD | (kind.style ? kind.style(control) : 0);
    // The form is the parent even of what lies in a panel, so the place counts from the form's
    // corner, and ShowControl has to pass on the panel's state.
    control.window = CreateWindowEx(0, control.type.windowClass, control.designText.c_str(), style, at.x,
                                    at.y, object.Number("Width", 75), height, form_.window,
                                    static_cast<HMENU>(control.id), 0, nullptr);
    SendMessage(control.window, WM_SETFONT, FontOf(control), FALSE);
    if (kind.fill) kind.fill(*this, control);
}

// The field that they count in may have been made after them.
void Page::ConnectArrows(PageControl& arrows) {
    const PageObject& object = arrows.object;
    const PageControl* field = FindControl(object.Text("Associate"));
    const UDACCEL step{0, static_cast<UINT>(object.Number("Increment", 1))};
    SendMessage(arrows.window, UDM_SETRANGE32, static_cast<WPARAM>(object.Number("Min")),
                object.Number("Max", 100));
    SendMessage(arrows.window, UDM_SETACCEL, 1, reinterpret_cast<LPARAM>(&step));
    if (field && field != &form_) SendMessage(arrows.window, UDM_SETBUDDY, field->window, 0);
    // Comes last: a position outside the range would be moved to its nearest end, and arrows that
    // write into their field need to have it by then.
    SendMessage(arrows.window, UDM_SETPOS32, 0, object.Number("Position"));
}

POINT Page::PlaceOf(const PageControl& control) const {
    constexpr POINT sheet{4, 24};  // inside its tabs
    POINT at;
    for (const PageControl* each = &control; each != &form_; each = each->parent) {
        const bool isSheet = each->type.kind == Kind::Sheet;
        at.x += isSheet ? sheet.x : each->object.Number("Left");
        at.y += isSheet ? sheet.y : each->object.Number("Top");
    }
    return at;
}

// A control shows only if it and all around it are visible and any sheet on the way is the open
// one; enabling works alike. The properties stay untouched, so showing a panel again brings back
// what each control in it had.
void Page::ShowControl(PageControl& control) {
    bool isShown = true, isEnabled = true;
    for (const PageControl* each = &control; each != &form_; each = each->parent) {
        isShown = isShown && each->object.IsTrue("Visible", true);
        isEnabled = isEnabled && each->object.IsTrue("Enabled", true);
        if (each->type.kind == Kind::Sheet) isShown = isShown && IsOpen(*each);
    }
    ShowWindow(control.window, isShown ? SW_SHOWNA : SW_HIDE);
    EnableWindow(control.window, isEnabled);
}

// The sheet that the tabs show, the first one unless the page file names another.
bool Page::IsOpen(const PageControl& sheet) const {
    std::string open = sheet.parent->object.Text("ActivePage");
    // The first sheet is the first in controls_, whatever its TabOrder.
    for (const PageControl& each : controls_)
        if (open.empty() && each.parent == sheet.parent) open = each.object.name;
    return EqualNoCase(open, sheet.object.name);
}

// A label is as wide as its text, in any language.
void Page::FitLabel(PageControl& control) const {
    const PageObject& object = control.object;
    const bool fits = control.type.kind == Kind::Label || control.type.kind == Kind::StaticText;
    // Text aligned otherwise needs the width that the page gives, or it would have no room to be
    // aligned in.
    if (!fits || !object.IsTrue("AutoSize", true) ||
        object.Text("Alignment", "taLeftJustify") != "taLeftJustify")
        return;
    const HDC dc = GetDC(control.window);
    SelectObject(dc, static_cast<HGDIOBJ>(SendMessage(control.window, WM_GETFONT, 0, 0)));
    // DT_CALCRECT draws nothing and changes place instead: with DT_WORDBREAK the width stays and
    // the bottom moves, without it the right side moves to the end of the text. The prefix flag
    // has to match the window's style, or the & in "&Next" would be measured but not drawn.
    RECT place{0, 0, object.Number("Width", 75), 0};
    const bool wraps = object.IsTrue("WordWrap");
    const bool isPlain = GetWindowLong(control.window, GWL_STYLE) & SS_NOPREFIX;
    DrawText(dc, WindowText(control.window).c_str(), -1, &place,
             DT_CALCRECT | (wraps ? DT_WORDBREAK : 0) | (isPlain ? DT_NOPREFIX : 0));
    ReleaseDC(control.window, dc);
    SetWindowPos(control.window, 0, 0, 0, wraps ? object.Number("Width", 75) : Width(place) + 1,
                 Height(place), SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

// --- Fonts and colours ---

// What a control doesn't say about its font is as around it.
HFONT Page::FontOf(const PageControl& control) {
    // Gives the nearest object, from the control outwards, that has the property. The form ends
    // the search even without it, and the defaults below then apply.
    const auto ownerOf = [&](std::string_view property) -> const PageObject& {
        const PageControl* owner = &control;
        while (owner != &form_ && !owner->object.properties.contains(property)) owner = owner->parent;
        return owner->object;
    };
    const std::string style = ownerOf("Font.Style").Text("Font.Style");
    LOGFONT font;
    constexpr int pixelsPerInch = 96, pointsPerInch = 72;
    // A size in points counts only on the control itself and goes before any height. Negative
    // heights measure the characters in pixels: 9 points give -9 * 96 / 72 = -12. Zero stands for
    // no size.
    const int points = control.object.Number("Font.Size");
    font.lfHeight =
        points ? -points * pixelsPerInch / pointsPerInch : ownerOf("Font.Height").Number("Font.Height", -11);
    font.lfWeight = style.find("fsBold") == style.npos ? FW_NORMAL : FW_BOLD;
    font.lfItalic = style.find("fsItalic") != style.npos;
    font.lfUnderline = style.find("fsUnderline") != style.npos;
    font.lfCharSet = DEFAULT_CHARSET;
    CopyText(ownerOf("Font.Name").Text("Font.Name", "MS Shell Dlg"), font.lfFaceName, LF_FACESIZE);
    // Controls with equal height, face and style share one font. The page keeps it, because a
    // window goes on using the font that it was sent without owning it.
    GdiObject& made = fonts_[std::to_string(font.lfHeight) + font.lfFaceName + style];
    if (!made) made = GdiObject(CreateFontIndirect(&font));
    return made;
}

// The ground that the control lies on: its own, or that of what is around it.
COLORREF Page::ColorOf(const PageControl& control) const {
    for (const PageControl* each = &control; each; each = each->parent) {
        const COLORREF color = ParseColor(each->object, "Color", CLR_INVALID);
        if (color != CLR_INVALID) return color;
    }
    return GetSysColor(COLOR_BTNFACE);
}

// Kept for each colour, as ColorControl hands the brush to the system, which uses it after the
// return and doesn't delete it.
HBRUSH Page::BrushOf(COLORREF color) {
    GdiObject& brush = brushes_[color];
    if (!brush) brush = GdiObject(CreateSolidBrush(color));
    return brush;
}

// Fields keep the system's colours unless they have their own.
INT_PTR Page::ColorControl(HDC dc, HWND window) {
    const PageControl* control = window == form_.window ? &form_ : ControlOf(window);
    if (!control) return 0;
    const bool isField = GetWindowLong(window, GWL_STYLE) & static_cast<LONG>(WS_BORDER);
    if (isField && !control->object.properties.contains("Color")) return 0;
    const COLORREF ground = ColorOf(*control);
    // The ground behind the letters and the brush for the rest need the same colour, or the text
    // would stand in a box of its own.
    SetBkColor(dc, ground);
    SetTextColor(dc, ParseColor(control->object, "Font.Color", GetSysColor(COLOR_WINDOWTEXT)));
    return BrushOf(ground);
}

void Page::Draw(const DRAWITEMSTRUCT& item) {
    const PageControl* const control = ControlOf(item.hwndItem);
    if (!control) return;
    // Fills the whole item first, so that a kind without a draw function still shows its ground.
    FillRect(item.hDC, &item.rcItem, BrushOf(ColorOf(*control)));
    if (const auto draw = KindOf(*control).draw) draw(*this, *control, item.hDC, item.rcItem);
}

}  // namespace installer
