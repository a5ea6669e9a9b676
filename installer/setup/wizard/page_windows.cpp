// A page's controls as windows: where they stand, how they look.
#include <algorithm>

#include "installer/script/texts.h"
#include "installer/setup/wizard/component_lists.h"
#include "installer/setup/wizard/folder_choice.h"
#include "installer/setup/wizard/page.h"
#include "installer/setup/wizard/pictures.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/drawing/gdi.h"
#include "platform/drawing/rectangles.h"
#include "platform/drawing/theme.h"
#include "platform/window/dialog.h"

namespace installer {

namespace {

struct NamedColor {
    const char* name;
    COLORREF color;
};
constexpr NamedColor colors[] = {
    {"clBlack", RGB(0, 0, 0)},        {"clWhite", RGB(255, 255, 255)}, {"clGray", RGB(128, 128, 128)},
    {"clSilver", RGB(192, 192, 192)}, {"clRed", RGB(255, 0, 0)},       {"clMaroon", RGB(128, 0, 0)},
    {"clGreen", RGB(0, 128, 0)},      {"clLime", RGB(0, 255, 0)},      {"clBlue", RGB(0, 0, 255)},
    {"clNavy", RGB(0, 0, 128)},       {"clYellow", RGB(255, 255, 0)},  {"clOlive", RGB(128, 128, 0)},
    {"clAqua", RGB(0, 255, 255)},     {"clTeal", RGB(0, 128, 128)},    {"clFuchsia", RGB(255, 0, 255)},
    {"clPurple", RGB(128, 0, 128)},
};
struct SystemColor {
    const char* name;
    int index;
};
constexpr SystemColor systemColors[] = {
    {"clBtnFace", COLOR_BTNFACE},
    {"clWindow", COLOR_WINDOW},
    {"clWindowText", COLOR_WINDOWTEXT},
    {"clBtnText", COLOR_BTNTEXT},
    {"clBtnShadow", COLOR_BTNSHADOW},
    {"clGrayText", COLOR_GRAYTEXT},
    {"clHighlight", COLOR_HIGHLIGHT},
    {"clHighlightText", COLOR_HIGHLIGHTTEXT},
    {"clInfoBk", COLOR_INFOBK},
    {"clBtnHighlight", COLOR_BTNHIGHLIGHT},
    {"clActiveCaption", COLOR_ACTIVECAPTION},
};

// "clWhite", "$00BBGGRR" or a number.
COLORREF ParseColor(const PageObject& object, std::string_view property, COLORREF otherwise) {
    const std::string text = object.Text(property);
    for (const auto& [name, color] : colors)
        if (EqualNoCase(name, text)) return color;
    for (const auto& [name, index] : systemColors)
        if (EqualNoCase(name, text)) return GetSysColor(index);
    const int number = object.Number(property, -1);
    return number < 0 ? otherwise : static_cast<COLORREF>(number) & 0xFFFFFF;
}

UINT AlignmentOf(const PageObject& panel) {
    const std::string alignment = panel.Text("Alignment", "taCenter");
    return alignment == "taCenter" ? DT_CENTER : alignment == "taRightJustify" ? DT_RIGHT : DT_LEFT;
}

DWORD StyleOf(const PageControl& control) {
    const PageObject& object = control.object;
    DWORD style = control.type.style | WS_CHILD;
    const std::string alignment = object.Text("Alignment");
    switch (control.type.kind) {
        case Kind::Label:
        case Kind::StaticText:
            // What a static text tells by its tag is no caption: "&" stands for itself.
            if (control.Tag()) style |= control.type.kind == Kind::Label ? SS_NOTIFY : SS_NOPREFIX;
            if (alignment == "taCenter") return style | SS_CENTER;
            if (alignment == "taRightJustify") return style | SS_RIGHT;
            return style | (object.IsTrue("WordWrap") ? SS_LEFT : SS_LEFTNOWORDWRAP);
        case Kind::Edit:
            if (object.properties.contains("PasswordChar")) style |= ES_PASSWORD;
            [[fallthrough]];
        case Kind::MaskEdit:
            if (object.Text("CharCase") == "ecUpperCase") style |= ES_UPPERCASE;
            if (object.Text("CharCase") == "ecLowerCase") style |= ES_LOWERCASE;
            [[fallthrough]];
        case Kind::Memo:
        case Kind::RichText: return object.IsTrue("ReadOnly") ? style | ES_READONLY : style;
        case Kind::Button: return object.IsTrue("Default") ? style | BS_DEFPUSHBUTTON : style;
        case Kind::List:
            if (object.IsTrue("Sorted")) style |= LBS_SORT;
            return object.IsTrue("MultiSelect") ? style | LBS_EXTENDEDSEL : style;
        case Kind::Combo:
            if (object.IsTrue("Sorted")) style |= CBS_SORT;
            return style | (object.Text("Style") == "csDropDownList" ? CBS_DROPDOWNLIST : CBS_DROPDOWN);
        case Kind::Track: return object.Text("Orientation") == "trVertical" ? style | TBS_VERT : style;
        case Kind::Arrows:
            if (object.Text("Orientation") == "udHorizontal") style |= UDS_HORZ;
            if (!object.IsTrue("Thousands", true)) style |= UDS_NOTHOUSANDS;
            return object.IsTrue("Wrap") ? style | UDS_WRAP : style;
        default: return style;
    }
}

}  // namespace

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
    CreateDialogIndirectParam(0, form, 0, Procedure, reinterpret_cast<LPARAM>(this));

    RECT place{0, 0, object.Number("ClientWidth", object.Number("Width", 462)),
               object.Number("ClientHeight", object.Number("Height", 181))};
    AdjustWindowRectEx(&place, form.style, FALSE, form.exStyle);
    SetWindowPos(form_.window, 0, 0, 0, Width(place), Height(place), SWP_NOMOVE | SWP_NOZORDER);

    const PageControl* before = nullptr;
    for (PageControl* control : InCreationOrder(&form_)) {
        CreateControl(*control);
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
    constexpr int last = 1000;
    std::ranges::stable_sort(
        inside, {}, [](const PageControl* control) { return control->object.Number("TabOrder", last); });

    std::vector<PageControl*> order;
    for (PageControl* control : inside) {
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
    const int height = object.Number("Height", 25) + (drops ? droppedList : 0);
    control.window = CreateWindowEx(0, control.type.windowClass, control.designText.c_str(), StyleOf(control),
                                    at.x, at.y, object.Number("Width", 75), height, form_.window,
                                    static_cast<HMENU>(control.id), 0, nullptr);
    SendMessage(control.window, WM_SETFONT, FontOf(control), FALSE);
    Fill(control);
}

// What the page file says about the control's contents.
void Page::Fill(PageControl& control) {
    const PageObject& object = control.object;
    const auto send = [&](UINT message, WPARAM wParam, LPARAM lParam) {
        return SendMessage(control.window, message, wParam, lParam);
    };
    const auto add = [&](UINT message) {
        for (const std::string& line : SplitLines(object.Text("Items.Strings")))
            send(message, 0, reinterpret_cast<LPARAM>(line.c_str()));
    };
    switch (control.type.kind) {
        case Kind::Edit:
        case Kind::MaskEdit: {  // the field counts bytes
            constexpr int longestCharacter = 4;
            const int most = object.Number("MaxLength") * longestCharacter;
            send(EM_SETLIMITTEXT, static_cast<WPARAM>(most), 0);
            break;
        }
        case Kind::List:
            add(LB_ADDSTRING);
            SetProperty(control, "ItemIndex", object.Text("ItemIndex", "-1"));
            break;
        case Kind::Combo:
            add(CB_ADDSTRING);
            for (const FileFilter& filter : FileFilters(object))
                send(CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(filter.name.c_str()));
            SetWindowText(control.window, control.designText.c_str());
            if (const int index = object.Number("ItemIndex", FileFilters(object).empty() ? -1 : 0);
                index >= 0)
                send(CB_SETCURSEL, static_cast<WPARAM>(index), 0);
            break;
        case Kind::Check:
        case Kind::Radio: send(BM_SETCHECK, object.IsTrue("Checked") ? BST_CHECKED : BST_UNCHECKED, 0); break;
        case Kind::Progress:
        case Kind::Track: {
            const int low = object.Number("Min", object.Number("MinValue"));
            const int high = object.Number("Max", object.Number("MaxValue", 100));
            const bool isTrack = control.type.kind == Kind::Track;
            if (isTrack) {
                send(TBM_SETRANGEMIN, FALSE, low);
                send(TBM_SETRANGEMAX, TRUE, high);
            } else {
                send(PBM_SETRANGE32, static_cast<WPARAM>(low), high);
            }
            SetProperty(control, "Position", object.Text("Position", object.Text("Progress", "0")));
            break;
        }
        case Kind::Picture: control.picture = PictureOf(object); break;
        case Kind::Button:
            control.picture = PictureOf(object);
            if (control.picture) send(BM_SETIMAGE, IMAGE_ICON, control.picture);
            break;
        case Kind::Tabs:
            for (const PageControl& sheet : controls_) {
                if (sheet.parent != &control) continue;
                std::string title = sheet.object.Text("Caption");
                TCITEM tab;
                tab.mask = TCIF_TEXT;
                tab.pszText = title.data();
                const LRESULT index = send(TCM_GETITEMCOUNT, 0, 0);
                send(TCM_INSERTITEM, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(&tab));
                if (IsOpen(sheet)) send(TCM_SETCURSEL, static_cast<WPARAM>(index), 0);
            }
            break;
        case Kind::CheckList:
            PrepareCheckList(control.window);
            for (const std::string& line : SplitLines(object.Text("Items.Strings")))
                AddCheckItem(control.window, line, false);
            break;
        case Kind::Tree: PrepareComponentTree(control.window); break;
        default: break;
    }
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
    for (const PageControl& each : controls_)
        if (open.empty() && each.parent == sheet.parent) open = each.object.name;
    return EqualNoCase(open, sheet.object.name);
}

// A label is as wide as its text, in any language.
void Page::FitLabel(PageControl& control) const {
    const PageObject& object = control.object;
    const bool fits = control.type.kind == Kind::Label || control.type.kind == Kind::StaticText;
    if (!fits || !object.IsTrue("AutoSize", true) ||
        object.Text("Alignment", "taLeftJustify") != "taLeftJustify")
        return;
    const HDC dc = GetDC(control.window);
    SelectObject(dc, static_cast<HGDIOBJ>(SendMessage(control.window, WM_GETFONT, 0, 0)));
    RECT place{0, 0, object.Number("Width", 75), 0};
    const bool wraps = object.IsTrue("WordWrap");
    DrawText(dc, WindowText(control.window).c_str(), -1, &place, DT_CALCRECT | (wraps ? DT_WORDBREAK : 0));
    ReleaseDC(control.window, dc);
    SetWindowPos(control.window, 0, 0, 0, wraps ? object.Number("Width", 75) : Width(place) + 1,
                 Height(place), SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

// --- Fonts and colours ---

// What a control doesn't say about its font is as around it.
HFONT Page::FontOf(const PageControl& control) {
    const auto ownerOf = [&](std::string_view property) -> const PageObject& {
        const PageControl* owner = &control;
        while (owner != &form_ && !owner->object.properties.contains(property)) owner = owner->parent;
        return owner->object;
    };
    const std::string style = ownerOf("Font.Style").Text("Font.Style");
    LOGFONT font;
    constexpr int pixelsPerInch = 96, pointsPerInch = 72;
    const int points = control.object.Number("Font.Size");
    font.lfHeight =
        points ? -points * pixelsPerInch / pointsPerInch : ownerOf("Font.Height").Number("Font.Height", -11);
    font.lfWeight = style.find("fsBold") == style.npos ? FW_NORMAL : FW_BOLD;
    font.lfItalic = style.find("fsItalic") != style.npos;
    font.lfUnderline = style.find("fsUnderline") != style.npos;
    font.lfCharSet = DEFAULT_CHARSET;
    CopyText(ownerOf("Font.Name").Text("Font.Name", "MS Shell Dlg"), font.lfFaceName, LF_FACESIZE);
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
    SetBkColor(dc, ground);
    SetTextColor(dc, ParseColor(control->object, "Font.Color", GetSysColor(COLOR_WINDOWTEXT)));
    return BrushOf(ground);
}

// --- Panels, shapes, lines and pictures ---

void Page::Draw(const DRAWITEMSTRUCT& item) {
    PageControl* control = ControlOf(item.hwndItem);
    if (!control) return;
    const PageObject& object = control->object;
    const HDC dc = item.hDC;
    RECT area = item.rcItem;
    FillRect(dc, &area, BrushOf(ColorOf(*control)));
    switch (control->type.kind) {
        case Kind::Panel:
            if (object.Text("BevelOuter", "bvRaised") != "bvNone")
                FrameRect(dc, &area, BrushOf(theme::BorderPale));
            SetBkMode(dc, TRANSPARENT);
            SetTextColor(dc, ParseColor(object, "Font.Color", GetSysColor(COLOR_WINDOWTEXT)));
            DrawText(dc, control->designText.c_str(), -1, &area,
                     DT_SINGLELINE | DT_VCENTER | AlignmentOf(object));
            break;
        case Kind::Bevel: {  // a box, unless it says that it is a line
            const std::string shape = object.Text("Shape", "bsBox");
            if (shape == "bsTopLine") area.bottom = area.top + 1;
            if (shape == "bsBottomLine") area.top = area.bottom - 1;
            if (shape == "bsLeftLine") area.right = area.left + 1;
            if (shape == "bsRightLine") area.left = area.right - 1;
            if (shape != "bsSpacer") FrameRect(dc, &area, BrushOf(theme::BorderPale));
            break;
        }
        case Kind::Shape: {
            const COLORREF fill = ParseColor(object, "Brush.Color", GetSysColor(COLOR_WINDOW));
            const bool isClear = object.Text("Pen.Style") == "psClear";
            const std::string shape = object.Text("Shape", "stRectangle");
            const int half = std::min(Width(area), Height(area)) / 2;
            const int radius = shape == "stCircle" || shape == "stEllipse" ? half
                               : shape.starts_with("stRound")              ? std::min(half, 6)
                                                                           : 0;
            DrawRounded(dc, area, radius, fill,
                        isClear ? fill : ParseColor(object, "Pen.Color", RGB(0, 0, 0)));
            break;
        }
        case Kind::Picture: DrawPagePicture(dc, area, object, control->picture); break;
        default: break;
    }
}

}  // namespace installer
