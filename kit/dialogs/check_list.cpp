// A list of settings that can each be switched on and off; one of them is the current one.
//
// The control's own setting is a text whose choices name the others:
//
//     {.text = "Staples", .setting = "WarnStaple"}
#include <algorithm>

#include "kit/dialogs/control_classes.h"
#include "platform/controls/common_controls.h"
#include "platform/drawing/gdi.h"
#include "platform/system/meanwhile.h"
#include "platform/system/module.h"
#include "platform/window/input.h"

namespace {

// Lists settings in an owner-drawn list view with one column, a mark and a text to each row.
// ShowValue fills `items_` from the choices of the control's own setting and selects the row whose
// text is its value. Keys and clicks end in Choose, which changes that value, or in Switch, which
// turns the row's setting on or off. Rows of the list view and entries of `items_` share their
// index, so both must change together. `isBusy_` keeps selections made by the code from being
// taken for the user's.
constexpr int imageWidth = 16;

// Off and on, then both disabled, then both fixed.
HIMAGELIST LoadMarks() {
    const HMODULE runtime = LoadLibrary("lw1.dll");
    // The image list copies the pixels, so the library can go right after. The colour given here
    // becomes transparent.
    const HIMAGELIST marks =
        ImageList_LoadImage(runtime, "IDC_IMG_CHECKLIST", imageWidth, 4, RGB(0, 128, 128), IMAGE_BITMAP, 0);
    FreeLibrary(runtime);
    return marks;
}

class SDKCheckListC final : public SDKCustCtrlC {
  public:
    explicit SDKCheckListC(const ControlOrigin& origin) : SDKCustCtrlC(origin), marks_(LoadMarks()) {}
    ~SDKCheckListC() override { ImageList_Destroy(marks_); }

  private:
    struct Item {
        std::string text;
        SDKTagBaseC* setting;
        // Lets ShowValue compare whole lists: the same texts for the same settings in the same
        // order are equal.
        bool operator==(const Item&) const = default;
    };

    HWND CreateInner() override {
        constexpr DWORD style = LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS | LVS_OWNERDRAWFIXED |
                                LVS_NOCOLUMNHEADER | LVS_NOSORTHEADER | WS_VSCROLL;
        return MakeInner("SysListView32", style, WS_EX_CLIENTEDGE);
    }

    void OnCreated() override {
        SendMessage(inner_, LVM_SETEXTENDEDLISTVIEWSTYLE, LVS_EX_FULLROWSELECT, LVS_EX_FULLROWSELECT);
        // A report view shows no rows without a column. This one has neither text nor width;
        // FitColumn sets the width.
        const LVCOLUMN column{};
        SendMessage(inner_, LVM_INSERTCOLUMN, 0, reinterpret_cast<LPARAM>(&column));
        WatchInner();
        FitColumn();
    }

    void FitColumn() const {
        RECT area;
        GetClientRect(inner_, &area);
        SendMessage(inner_, LVM_SETCOLUMNWIDTH, 0, area.right);
    }

    // ---- What it lists

    std::vector<Item> FindItems() const {
        std::vector<Item> items;
        const TextItems choices = tag_->GetChoice().GetTextItems();
        if (!choices) return items;
        for (const SDKAsciiChoiceItemC& choice : *choices) {
            SDKTagBaseC* setting = choice.setting ? driver_.FindTagByName(choice.setting) : nullptr;
            // Choices that name no setting, or one that the driver lacks or hides, get no row. So
            // a row isn't the number of a choice: with the second of three hidden, the third is
            // row 1.
            if (setting && setting->IsVisible()) items.push_back({choice.text, setting});
        }
        return items;
    }

    void ShowValue() override {
        const std::vector<Item> items = FindItems();
        // Inserting and selecting rows sends LVN_ITEMCHANGED, which Hear must ignore here.
        const Meanwhile busy(isBusy_, true);
        // The rows are rebuilt only if the list differs, so a mere change of value doesn't make it
        // lose its scroll position.
        if (items != items_) {
            items_ = items;
            SendMessage(inner_, LVM_DELETEALLITEMS, 0, 0);
            for (int row = 0; row < GetCount(); ++row) {
                std::string text = Localised(items_[row].text);
                LVITEM item{.mask = LVIF_TEXT, .iItem = row, .pszText = text.data()};
                SendMessage(inner_, LVM_INSERTITEM, 0, reinterpret_cast<LPARAM>(&item));
            }
        }
        const auto current = std::ranges::find(items_, tag_->GetAscii(), &Item::text);
        // The value may belong to a choice that has no row; then none is current.
        current_ = current == items_.end() ? -1 : static_cast<int>(current - items_.begin());
        Mark(current_);
        InvalidateRect(inner_, nullptr, FALSE);
    }

    int GetCount() const { return static_cast<int>(items_.size()); }
    bool IsEnabled(int row) const { return row >= 0 && row < GetCount() && items_[row].setting->IsEnabled(); }

    void Mark(int row) const {
        constexpr UINT chosen = LVIS_SELECTED | LVIS_FOCUSED;
        // Row -1 addresses all rows in LVM_SETITEMSTATE, so with a state of 0 it clears the
        // selection.
        LVITEM item{.state = row >= 0 ? chosen : 0, .stateMask = chosen};
        SendMessage(inner_, LVM_SETITEMSTATE, static_cast<WPARAM>(row), reinterpret_cast<LPARAM>(&item));
        if (row >= 0) SendMessage(inner_, LVM_ENSUREVISIBLE, static_cast<WPARAM>(row), FALSE);
    }

    // ---- What the user does

    // An item whose setting is disabled can't be the current one.
    void Choose(int row) {
        // By now the list view may have moved its selection to the clicked row, so the mark goes
        // back to the current one. IsEnabled also turns down rows outside the list.
        if (!IsEnabled(row)) {
            const Meanwhile busy(isBusy_, true);
            return Mark(current_);
        }
        if (row != current_) Change([&] { tag_->SetAscii(items_[row].text); }, true);
    }

    void Switch(int row) {
        if (!IsUsable() || !IsEnabled(row)) return;
        SDKTagBaseC& setting = *items_[row].setting;
        // Only a number with at least two choices can be switched. One with a single choice is
        // fixed, and MarkOf gives it a mark of its own.
        if (setting.GetType() != TypeLong || setting.GetChoice().GetCount() < 2) return;
        // What counts as on is any value above 0: 0 becomes 1, while 1 or 3 becomes 0.
        Change([&] { setting.SetLong(0, setting.GetLong() < 1); }, true);
    }

    // Looks for the next enabled row from a start just outside the target. With row 0 of five
    // disabled, Home starts at -1, passes over 0 and chooses 1; End starts at 5 and goes down from
    // 4. Page Up and Page Down do the same as Home and End. If no enabled row is left that way,
    // nothing changes.
    bool MoveByKey(WPARAM key) {
        int from = current_, step = 1;
        switch (key) {
            case VK_HOME:
            case VK_PRIOR: from = -1; break;
            case VK_END:
            case VK_NEXT: from = GetCount(), step = -1; break;
            case VK_UP: step = -1; break;
            case VK_DOWN: break;
            default: return false;
        }
        for (int row = from + step; row >= 0 && row < GetCount(); row += step) {
            if (!IsEnabled(row)) continue;
            Choose(row);
            break;
        }
        // The key counts as handled even if nothing moved, or the list view would move its
        // selection itself, onto disabled rows too.
        return true;
    }

    LRESULT OnInnerMessage(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message == WM_KEYDOWN && wParam == VK_SPACE) return Switch(current_), 0;
        if (message == WM_KEYDOWN && MoveByKey(wParam)) return 0;
        // A click on the mark switches the setting without making its row the current one. The
        // list view doesn't get to see the click, so the focus has to be set here.
        if (message == WM_LBUTTONDOWN && LOWORD(lParam) < imageWidth) {
            LVHITTESTINFO hit{.pt = {LOWORD(lParam), HIWORD(lParam)}};
            SetFocus(inner_);
            // Below the last row the hit test gives -1, which Switch ignores.
            return Switch(
                       static_cast<int>(SendMessage(inner_, LVM_HITTEST, 0, reinterpret_cast<LPARAM>(&hit)))),
                   0;
        }
        return SDKCustCtrlC::OnInnerMessage(message, wParam, lParam);
    }

    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override {
        // An owner-drawn list view sends this to its parent, which is why it arrives here and not
        // in OnInnerMessage.
        if (message == WM_DRAWITEM) return Draw(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)), TRUE;
        if (message == WM_NOTIFY) return Hear(*reinterpret_cast<const NMLISTVIEW*>(lParam)), 0;
        // The base class goes first, so that the column is fitted to the size it leaves the list
        // with.
        const LRESULT answer = SDKCustCtrlC::OnMessage(message, wParam, lParam);
        if (message == WM_SIZE) FitColumn();
        return answer;
    }

    void Hear(const NMLISTVIEW& event) {
        if (event.hdr.code != LVN_ITEMCHANGED || isBusy_ || !IsUsable()) return;
        // A row can report several changes. Only one that gains LVIS_SELECTED is a choice; losing
        // it or gaining just the focus is not.
        if (event.uNewState & ~event.uOldState & LVIS_SELECTED) Choose(event.iItem);
    }

    // ---- How it looks

    int MarkOf(SDKTagBaseC& setting) const {
        const int on = setting.GetType() == TypeLong && setting.GetLong() > 0;
        // Disabled comes before fixed: a disabled setting that is on gets mark 3 even if it has a
        // single choice.
        if (!setting.IsEnabled()) return 2 + on;
        return setting.GetChoice().GetCount() == 1 ? 4 + on : on;
    }

    void Draw(const DRAWITEMSTRUCT& item) const {
        const int row = static_cast<int>(item.itemID);
        if (row >= GetCount()) return;
        const bool isChosen = item.itemState & ODS_SELECTED, hasFocus = GetFocus() == inner_;
        // Without the focus the chosen row turns grey, but keeps the normal text colour.
        const int ground = !isChosen ? COLOR_WINDOW : hasFocus ? COLOR_HIGHLIGHT : COLOR_BTNFACE;
        const int colour = !IsEnabled(row)        ? COLOR_GRAYTEXT
                           : isChosen && hasFocus ? COLOR_HIGHLIGHTTEXT
                                                  : COLOR_WINDOWTEXT;
        RECT area = item.rcItem;
        FillRect(item.hDC, &area, GetSysColorBrush(ground));
        ImageList_Draw(marks_, MarkOf(*items_[row].setting), item.hDC, area.left,
                       (area.top + area.bottom - imageWidth) / 2, ILD_TRANSPARENT);
        area.left += imageWidth + 2;
        SetBkMode(item.hDC, TRANSPARENT);
        SetTextColor(item.hDC, GetSysColor(colour));
        // DT_NOPREFIX shows an ampersand as it is instead of underlining the next letter.
        DrawText(item.hDC, Localised(items_[row].text).c_str(), -1, &area,
                 DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
        // The device context belongs to the list view, so it gets the usual text colour back.
        SetTextColor(item.hDC, GetSysColor(COLOR_WINDOWTEXT));
    }

    HIMAGELIST marks_;
    std::vector<Item> items_;
    int current_ = -1;
    bool isBusy_ = false;  // while we choose an item ourselves
};

}  // namespace

const ControlFactory MakeCheckList = MakeControl<SDKCheckListC>;
