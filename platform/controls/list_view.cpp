// SysListView32: rows with columns, pictures and check marks.
#include <algorithm>
#include <vector>

#include "platform/controls/classes.h"
#include "platform/controls/list_columns.h"
#include "platform/controls/row_view.h"

namespace {

// Room on the left and right of each text, in the header as well as in the rows.
constexpr int textGap = 6;
constexpr int pictureGap = 4;
// Limits dragging only; a program may still set a narrower column, down to 0.
constexpr int narrowestColumn = 8;
// The state image number sits in the bits of LVIS_STATEIMAGEMASK, counted from 1, so 0 there means
// that a row has no check state yet.
constexpr UINT checkedState = 2 << 12, uncheckedState = 1 << 12;

// Programs reach the rows and columns through answer, people through pressed, keyPressed and
// typed. Both ways meet in applyState and setState, which keep the selection, focus and check bits
// in Row::state and report changes to the parent. Painting reads the same bits, so no second
// record of the selection has to be kept in step.
class ListView : public RowView {
  public:
    using RowView::RowView;

  private:
    // texts reaches only as far as the last column that was given a text, so it can be shorter
    // than the list of columns. Read it through textAt.
    struct Row {
        std::vector<std::string> texts;
        int image = -1;
        LPARAM data = 0;
        UINT state = 0;
    };

    int count() const { return static_cast<int>(rows_.size()); }
    bool knows(int row) const { return row >= 0 && row < count(); }
    bool hasChecks() const { return extended_ & LVS_EX_CHECKBOXES; }
    // Gives an empty text for a column that the row has no text for. The row itself isn't checked,
    // so callers must pass a valid one. The static string lets the function return a reference in
    // both cases.
    const std::string& textAt(int row, int column) const {
        static const std::string none;
        const auto& texts = rows_[row].texts;
        return column >= 0 && column < static_cast<int>(texts.size()) ? texts[column] : none;
    }

    // --- View ---

    int rowCount() const override { return count(); }
    std::string rowText(int row) const override { return textAt(row, 0); }
    int headerHeight() const override { return has(LVS_NOCOLUMNHEADER) ? 0 : lineHeight() + 8; }
    int contentWidth() const override { return columns_.leftOf(columns_.count()); }

    bool created(const CREATESTRUCT&) override {
        bars_ = WS_VSCROLL | WS_HSCROLL;
        ShowScrollBar(window(), SB_BOTH, FALSE);
        fontChanged();
        return true;
    }
    void resized() override { setTop(top_); }
    // The higher of text and picture decides: a line of 13 with pictures of 16 gives max(18, 17) =
    // 18, with pictures of 32 it gives 33.
    void fontChanged() override { rowHeight_ = std::max(lineHeight() + 5, PictureHeight(images_) + 1); }

    // Is 0 without check marks, so the sums for places and widths can add it unconditionally.
    int markWidth() const { return hasChecks() ? MarkSize + pictureGap : 0; }

    // Moves the left edge first, because the right edge is counted from it. For an unknown column
    // the right edge stays that of the row.
    RECT cellOf(int row, int column) const {
        RECT place = placeOf(row);
        place.left += columns_.leftOf(column);
        if (columns_.knows(column)) place.right = place.left + columns_[column].width;
        return place;
    }

    // --- State ---

    // All changes of an item's state go through here: the parent is told.
    void setState(int index, UINT state, UINT mask) {
        // Only the bits in mask change: a row that is selected and focused (3), called with state
        // 0 and mask LVIS_SELECTED (2), becomes 1. The index must be valid. If nothing changes,
        // the parent hears nothing.
        UINT before = rows_[index].state;
        UINT after = (before & ~mask) | (state & mask);
        if (after == before) return;
        NMLISTVIEW change{.hdr = {}, .iItem = index, .uNewState = after, .uOldState = before};
        // Stored before the parent is told, so that a parent which asks for the state while
        // handling the notification gets the new one.
        rows_[index].state = after;
        redraw();
        notify(LVN_ITEMCHANGED, change);
    }

    void setStateOfAll(UINT state, UINT mask) {
        // count() is read anew on each pass, because the parent is told in between and may empty
        // the list meanwhile.
        for (int i = 0; i < count(); i++) setState(i, state, mask);
    }

    // Sets the state of one row and first takes away from the others what only one row may have.
    // Only bits that are being switched on count for this: with state 0, single is 0 and the loop
    // doesn't run.
    void applyState(int index, UINT state, UINT mask) {
        // One item alone has the focus, and the selection where only one may be chosen.
        UINT single = (state & mask & LVIS_FOCUSED) | (has(LVS_SINGLESEL) ? state & mask & LVIS_SELECTED : 0);
        for (int i = 0; i < count() && single; i++) {
            if (i != index) setState(i, 0, single);
        }
        // Tested after the loop, since its notifications let the parent change the rows.
        if (knows(index)) setState(index, state, mask);
    }

    // Finds the first row behind `after` that has all the bits of `state`; -1 as `after` starts at
    // the top. With state 0 the very next row fits.
    int next(int after, UINT state) const {
        for (int i = after + 1; i < count(); i++) {
            if ((rows_[i].state & state) == state) return i;
        }
        return -1;
    }
    int focusedRow() const { return next(-1, LVIS_FOCUSED); }

    // A person's choice, by mouse or key. With extend, exactly the rows between the anchor and
    // index become selected and the anchor stays, so the next extension starts from the same row:
    // anchor 1 and index 3 select 1 to 3, then index 0 selects 0 and 1. Otherwise index becomes
    // the new anchor.
    void choose(int index, bool extend, bool toggle) {
        if (!knows(index)) return;
        if (extend && !has(LVS_SINGLESEL)) {
            int from = knows(anchor_) ? anchor_ : index;
            for (int i = 0; i < count(); i++) {
                bool inside = i >= std::min(from, index) && i <= std::max(from, index);
                setState(i, inside ? LVIS_SELECTED : 0, LVIS_SELECTED);
            }
            applyState(index, LVIS_FOCUSED, LVIS_FOCUSED);
        } else {
            anchor_ = index;
            // Toggling flips this row's own bit: state 3 gives ~3 & 2 = 0, state 1 gives 2. The
            // other rows then keep their selection, unless LVS_SINGLESEL makes applyState clear
            // it.
            UINT selected = toggle ? ~rows_[index].state & LVIS_SELECTED : LVIS_SELECTED;
            for (int i = 0; i < count() && !toggle; i++) {
                if (i != index) setState(i, 0, LVIS_SELECTED);
            }
            // The others have lost their selection by now but not the focus, which applyState
            // takes away. A row that had both therefore sends two notifications.
            applyState(index, selected | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
        }
        show(index);
    }

    // Accepts -1, which focusedRow gives when no row has the focus. The mask leaves selection and
    // focus alone: 0x2003 becomes 0x1003. A row without a check state becomes checked.
    void switchCheck(int index) {
        if (knows(index))
            setState(index, rows_[index].state & checkedState ? uncheckedState : checkedState,
                     LVIS_STATEIMAGEMASK);
    }

    // --- Mouse and keys ---

    void pressHeader(const MouseEvent& event) {
        // Columns are measured from the start of the content, so the scrolled distance is added to
        // the mouse position. An edge is looked for before a column, or gripping it would also
        // count as a click on the header.
        sizedColumn_ = columns_.edgeAt(event.at.x + left_);
        if (sizedColumn_ >= 0) {
            // A double click fits the width at once. The exchange leaves no sized column behind,
            // so moving the mouse afterwards changes nothing.
            if (event.twice) return setColumnWidth(std::exchange(sizedColumn_, -1), LVSCW_AUTOSIZE_USEHEADER);
            return capture();
        }
        int column = columns_.columnAt(event.at.x + left_);
        // Behind the last column columnAt gives count(), which knows refuses.
        if (has(LVS_NOSORTHEADER) || !columns_.knows(column)) return;
        NMLISTVIEW click{.hdr = {}, .iItem = -1, .iSubItem = column};
        notify(LVN_COLUMNCLICK, click);
    }

    void pressed(const MouseEvent& event) override {
        if (!focused()) takeFocus();
        if (event.at.y < headerHeight()) return pressHeader(event);
        const int row = rowAt(event.at);
        // A press on the check mark switches it and leaves selection and focus as they are.
        if (row >= 0 && event.at.x - placeOf(row).left < markWidth()) {
            switchCheck(row);
        } else if (row >= 0) {
            choose(row, event.shift, event.control);
        } else if (!event.shift && !event.control) {
            // A plain press below the rows clears the selection but not the focus. With Shift or
            // Control held, it is kept.
            setStateOfAll(0, LVIS_SELECTED);
        }
        NMLISTVIEW click{.hdr = {}, .iItem = row};
        // The second press of a double click has also gone through the branches above, so the row
        // is chosen before the parent hears of its activation.
        if (event.twice && row >= 0) notify(LVN_ITEMACTIVATE, click);
    }

    void dragged(const MouseEvent& event) override {
        if (sizedColumn_ < 0) return;
        int width = event.at.x + left_ - columns_.leftOf(sizedColumn_);
        // The lower limit also keeps negative widths away from setColumnWidth, which would take
        // them as a request to fit the text: for a column that begins at 50, x = 47 gives -3 and
        // so 8.
        setColumnWidth(sizedColumn_, std::max(width, narrowestColumn));
    }
    void released(const MouseEvent&) override { release(); }
    // Ends the sizing of a column, since dragged ignores the mouse while this is -1.
    void captureLost() override { sizedColumn_ = -1; }

    bool keyPressed(int key) override {
        NMLVKEYDOWN pressedKey{.hdr = {}, .wVKey = static_cast<WORD>(key)};
        // The parent hears of the key before the list acts on it, and its answer isn't used. The
        // focused row is looked up afterwards, so changes that the parent makes are respected.
        notify(LVN_KEYDOWN, pressedKey);
        if (auto row = rowAfter(key, focusedRow()))
            return choose(*row, GetKeyState(VK_SHIFT) < 0, false), true;
        switch (key) {
            case VK_LEFT: scrolled(SB_HORZ, SB_LINELEFT, 0); return true;
            case VK_RIGHT: scrolled(SB_HORZ, SB_LINERIGHT, 0); return true;
            case VK_SPACE:
                if (hasChecks()) switchCheck(focusedRow());
                // Without check marks the space bar counts as not handled.
                return hasChecks();
            default: return false;
        }
    }

    void typed(char32_t letter) override {
        // Control characters and the space don't search; the space bar switches check marks in
        // keyPressed.
        if (letter <= ' ') return;
        if (auto row = rowTyped(letter, focusedRow())) choose(*row, false, false);
    }
    UINT keysWanted(const MSG*) override { return DLGC_WANTARROWS | DLGC_WANTCHARS; }

    // --- Rows and columns ---

    static void SetText(Row& row, int column, const char* text) {
        // Fills the gap with empty texts: setting column 3 of a row with one text makes four, of
        // which 1 and 2 are empty. The column must not be negative. A null text is stored as an
        // empty one.
        if (static_cast<int>(row.texts.size()) <= column)
            row.texts.resize(static_cast<std::size_t>(column) + 1);
        row.texts[column] = text ? text : "";
    }

    int insert(const LVITEM& item) {
        Row row;
        SetText(row, 0, item.mask & LVIF_TEXT ? item.pszText : "");
        if (item.mask & LVIF_IMAGE) row.image = item.iImage;
        if (item.mask & LVIF_PARAM) row.data = item.lParam;
        // The row isn't in the list yet, so its first check state is set without a notification.
        if (hasChecks()) row.state = uncheckedState;
        // An index out of range is moved to the nearest end: with two rows, 99 becomes 2 and
        // appends. The caller gets the index that was really used.
        int index = std::clamp(item.iItem, 0, count());
        rows_.insert(rows_.begin() + index, std::move(row));
        updateScrollBars();
        redraw();
        return index;
    }

    bool set(const LVITEM& item) {
        if (!knows(item.iItem) || item.iSubItem < 0) return false;
        Row& row = rows_[item.iItem];
        // Only the text belongs to a column; image and data are those of the whole row, whatever
        // iSubItem says.
        if (item.mask & LVIF_TEXT) SetText(row, item.iSubItem, item.pszText);
        if (item.mask & LVIF_IMAGE) row.image = item.iImage;
        if (item.mask & LVIF_PARAM) row.data = item.lParam;
        redraw();
        return true;
    }

    bool get(LVITEM& item) const {
        if (!knows(item.iItem)) return false;
        const Row& row = rows_[item.iItem];
        if (item.mask & LVIF_TEXT) CopyText(textAt(item.iItem, item.iSubItem), item.pszText, item.cchTextMax);
        if (item.mask & LVIF_IMAGE) item.iImage = row.image;
        if (item.mask & LVIF_PARAM) item.lParam = row.data;
        return true;
    }

    int insertColumn(int index, const LVCOLUMN& column) {
        ListColumn made;
        if (column.mask & LVCF_TEXT && column.pszText) made.title = column.pszText;
        if (column.mask & LVCF_WIDTH) made.width = column.cx;
        if (column.mask & LVCF_FMT) made.format = column.fmt;
        // As with rows, an index beyond the end appends. Fields that the mask doesn't name keep
        // the defaults of ListColumn, so the width is then 0.
        index = std::clamp(index, 0, columns_.count());
        columns_.insert(columns_.begin() + index, made);
        updateScrollBars();
        redraw();
        return index;
    }

    void setColumnWidth(int column, int width) {
        if (!columns_.knows(column)) return;
        // Negative widths are requests to fit: LVSCW_AUTOSIZE_USEHEADER includes the title, other
        // negative values look at the rows alone.
        columns_[column].width = width >= 0 ? width : fittingWidth(column, width == LVSCW_AUTOSIZE_USEHEADER);
        updateScrollBars();
        redraw();
    }

    int fittingWidth(int column, bool withHeader) const {
        Measure measure(font());
        int width = withHeader ? measure.size(columns_[column].title).cx : 0;
        for (int i = 0; i < count(); i++) width = std::max<int>(width, measure.size(textAt(i, column)).cx);
        width += 2 * textGap + (column == 0 ? markWidth() + PictureWidth(images_) : 0);
        // The last column takes what room is left.
        bool last = column + 1 == columns_.count();
        // contentWidth() still includes the column's old width, which is taken out to get the
        // width of the others. With a client width of 300 and two columns of 50, the last one gets
        // 300 - (100 - 50) = 250.
        int rest = Width(client()) - (contentWidth() - columns_[column].width);
        return withHeader && last ? std::max(width, rest) : width;
    }

    HIMAGELIST setImages(HIMAGELIST list) {
        HIMAGELIST before = std::exchange(images_, list);
        // The height of the pictures is part of the row height, which must be worked out again.
        // The old list goes back to the caller and isn't destroyed here.
        fontChanged();
        setTop(top_);
        return before;
    }

    DWORD setExtended(DWORD mask, DWORD wanted) {
        DWORD before = extended_;
        // A mask of 0 replaces all styles. From 0x20, mask 4 and wanted 4 give 0x24, while mask 0
        // and wanted 4 give 4.
        extended_ = mask ? (extended_ & ~mask) | (wanted & mask) : wanted;
        for (Row& row : rows_) {
            // Rows from before the check marks were switched on get an empty one, without a
            // notification. Existing marks stay, so they survive switching the style off and on
            // again.
            if (hasChecks() && !(row.state & LVIS_STATEIMAGEMASK)) row.state |= uncheckedState;
        }
        redraw();
        return before;
    }

    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override {
        int index = static_cast<int>(wParam);
        // Holds a real item for some of the messages only, so it may be used just in their cases.
        auto item = reinterpret_cast<LVITEM*>(lParam);
        switch (message) {
            case LVM_GETITEMCOUNT: return count();
            case LVM_INSERTITEM: return item ? insert(*item) : -1;
            case LVM_SETITEM: return set(*item);
            case LVM_GETITEM: return get(*item);
            case LVM_DELETEALLITEMS:
                rows_.clear();
                setTop(0);
                return TRUE;
            case LVM_SETITEMTEXT:
                if (!knows(index)) return FALSE;
                SetText(rows_[index], item->iSubItem, item->pszText);
                redraw();
                return TRUE;
            case LVM_GETITEMTEXT:
                return knows(index) ? CopyText(textAt(index, item->iSubItem), item->pszText, item->cchTextMax)
                                    : 0;
            case LVM_SETITEMSTATE:
                // An index of -1 means all rows.
                if (index != -1)
                    return knows(index) && (applyState(index, item->state, item->stateMask), true);
                setStateOfAll(item->state, item->stateMask);
                return TRUE;
            case LVM_GETITEMSTATE: return knows(index) ? rows_[index].state & static_cast<UINT>(lParam) : 0;
            // LVNI_SELECTED has the same value as LVIS_SELECTED, so the flag can be compared with
            // row states directly. Without it the next row is returned, selected or not.
            case LVM_GETNEXTITEM: return next(index, static_cast<UINT>(lParam) & LVNI_SELECTED);

            case LVM_INSERTCOLUMN: return insertColumn(index, *reinterpret_cast<const LVCOLUMN*>(lParam));
            case LVM_GETCOLUMNWIDTH: return columns_.knows(index) ? columns_[index].width : 0;
            case LVM_SETCOLUMNWIDTH:
                // The width comes as a signed 16 bit number: 0xFFFE has to become -2,
                // LVSCW_AUTOSIZE_USEHEADER, and not 65534.
                setColumnWidth(index, static_cast<std::int16_t>(LOWORD(lParam)));
                return TRUE;

            case LVM_SETIMAGELIST: return setImages(static_cast<HIMAGELIST>(lParam));
            case LVM_SETEXTENDEDLISTVIEWSTYLE:
                return setExtended(static_cast<DWORD>(wParam), static_cast<DWORD>(lParam));
            case LVM_HITTEST: {
                auto& hit = *reinterpret_cast<LVHITTESTINFO*>(lParam);
                return hit.iItem = rowAt(hit.pt);
            }
            case LVM_GETITEMRECT:
                if (knows(index)) *reinterpret_cast<RECT*>(lParam) = placeOf(index);
                return knows(index);
            case LVM_ENSUREVISIBLE: show(index); return knows(index);
            default: return Control::answer(message, wParam, lParam);
        }
    }

    // --- Painting ---

    void paint(HDC dc) override {
        RECT area = client();
        FillRect(dc, &area, GetSysColorBrush(enabled() ? COLOR_WINDOW : COLOR_BTNFACE));
        int saved = SaveDC(dc);
        // Keeps the rows off the header. The clipping must be undone before the header is painted,
        // as it lies outside this area.
        IntersectClipRect(dc, area.left, headerHeight(), area.right, area.bottom);
        for (int i = top_; i < std::min(top_ + rows() + 1, count()); i++)
            has(LVS_OWNERDRAWFIXED) ? paintByOwner(dc, i) : paintRow(dc, i);
        RestoreDC(dc, saved);
        if (headerHeight()) paintHeader(dc);
        // With neither a focused nor a selected row, the frame around the whole list is what shows
        // that it has the keyboard.
        if (focused() && focusedRow() < 0 && next(-1, LVIS_SELECTED) < 0) DrawFocus(dc, area);
    }

    void paintHeader(HDC dc) const {
        RECT area = client(), bar{area.left, area.top, area.right, headerHeight()};
        FillRect(dc, &bar, GetSysColorBrush(COLOR_BTNFACE));
        RECT line{bar.left, bar.bottom - 1, bar.right, bar.bottom};
        FillRect(dc, &line, GetSysColorBrush(COLOR_3DLIGHT));
        // The header scrolls sideways with the rows. Unscrolled, a column 50 wide has its label
        // from 6 to 44 and its dividing line from 49 to 50.
        LONG left = -left_;
        for (const ListColumn& column : columns_) {
            RECT cell{left + textGap, bar.top, left + column.width - textGap, bar.bottom - 1};
            drawLabel(dc, column.title, cell, format(column));
            left += column.width;
            RECT edge{left - 1, bar.top + 4, left, bar.bottom - 5};
            FillRect(dc, &edge, GetSysColorBrush(COLOR_3DLIGHT));
        }
    }

    static UINT format(const ListColumn& column) {
        // Everything but LVCFMT_RIGHT is aligned left, centred columns included.
        const UINT side = column.format == LVCFMT_RIGHT ? DT_RIGHT : DT_LEFT;
        return side | DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS;
    }

    void paintRow(HDC dc, int index) const {
        const Row& row = rows_[index];
        RECT place = placeOf(index), first = cellOf(index, 0);
        bool active = focused();
        // Without the focus a selection is shown only if LVS_SHOWSELALWAYS asks for it.
        bool marked = row.state & LVIS_SELECTED && (active || has(LVS_SHOWSELALWAYS));
        LONG markEdge = first.left + markWidth();
        if (marked) {
            // The ground is painted first, or it would cover pictures and texts. Unless full rows
            // are selected, it spans the first column without its check mark.
            RECT ground = extended_ & LVS_EX_FULLROWSELECT ? place : first;
            ground.left = extended_ & LVS_EX_FULLROWSELECT ? place.left : markEdge;
            DrawSelection(dc, ground, active);
        }
        paintPictures(dc, row, first);
        for (int i = 0; i < columns_.count(); i++) {
            bool light = marked && active && (i == 0 || extended_ & LVS_EX_FULLROWSELECT);
            SetTextColor(dc, GetSysColor(light ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
            RECT cell = Shrunk(cellOf(index, i), textGap, 0);
            // Swaps the text gap for the smaller picture gap behind mark and picture: with a
            // picture 16 wide and no marks, the text begins at 6 + 16 - 6 + 4 = 20.
            if (i == 0 && (markWidth() || images_))
                cell.left += markWidth() + PictureWidth(images_) - textGap + pictureGap;
            drawLabel(dc, textAt(index, i), cell, format(columns_[i]));
        }
        if (active && row.state & LVIS_FOCUSED && !marked) DrawFocus(dc, place);
    }

    void paintPictures(HDC dc, const Row& row, const RECT& cell) const {
        if (hasChecks()) {
            // The mark ends at cell.left + markWidth(), the same limit up to which pressed takes a
            // click as one on the mark.
            RECT mark{cell.left + pictureGap, cell.top, cell.left + pictureGap + MarkSize, cell.bottom};
            DrawCheck(dc, mark, row.state & checkedState ? Mark::Checked : Mark::Empty,
                      {.disabled = !enabled()});
        }
        DrawPicture(dc, images_, row.image, cell, cell.left + markWidth() + 2);
    }

    void paintByOwner(HDC dc, int index) const {
        const Row& row = rows_[index];
        UINT state = (row.state & LVIS_SELECTED ? ODS_SELECTED : 0) |
                     (row.state & LVIS_FOCUSED && focused() ? ODS_FOCUS : 0);
        DrawByParent(dc, placeOf(index),
                     {window(), ODT_LISTVIEW, index, state, static_cast<UINT_PTR>(row.data)});
    }

    std::vector<Row> rows_;
    ListColumns columns_;
    DWORD extended_ = 0;
    HIMAGELIST images_ = 0;  // belongs to the caller
    // Where a range chosen with Shift begins. It isn't reset when the rows are deleted, so choose
    // tests it with knows.
    int anchor_ = -1;
    // The column whose right edge is being dragged, -1 for none.
    int sizedColumn_ = -1;
};

}  // namespace

const ControlClass listViewClass = DescribeControl<ListView>("SysListView32");
