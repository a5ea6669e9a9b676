/*
 * Places, scrolls and searches rows of one height for controls that supply the row count and
 * texts. The first visible row changes through setTop(), which keeps it in range, updates the bars
 * and redraws; the mouse wheel, the vertical bar and show() all go that way. Sideways scrolling is
 * counted in pixels instead of rows. rowAfter() and rowTyped() only work out a row and leave it to
 * the caller to select or show it.
 */
#include "platform/controls/row_view.h"

#include "platform/window/message.h"

namespace {

constexpr DWORD typingPause = 1500;  // ms after which typing looks for another text
constexpr int pictureGap = 4;

}  // namespace

int RowView::rows() const {
    // Counts whole rows: a height of 100 with a header of 20 and rows of 16 gives 5. It is at
    // least 1 even in a tiny window, and show() and the page size depend on that.
    return std::max<int>((Height(client()) - headerHeight()) / rowHeight_, 1);
}

RECT RowView::placeOf(int row) const {
    RECT area = client();
    LONG top = area.top + headerHeight() + (row - top_) * rowHeight_;
    return {area.left - left_, top, std::max<LONG>(area.right, contentWidth() - left_), top + rowHeight_};
}

int RowView::rowAt(POINT at) const {
    RECT area = client();
    if (at.y < area.top + headerHeight() || at.y >= area.bottom) return -1;
    int row = top_ + (at.y - area.top - headerHeight()) / rowHeight_;
    return row < rowCount() ? row : -1;
}

void RowView::setTop(int row) {
    // The last page stays full: with 50 rows and 10 visible, top_ ends at 40. When everything fits
    // it is 0.
    top_ = std::clamp(row, 0, std::max(rowCount() - rows(), 0));
    updateScrollBars();
    redraw();
}

void RowView::show(int row) {
    if (row < top_) setTop(row);
    if (row >= top_ + rows()) setTop(row - rows() + 1);
}

void RowView::updateScrollBars() {
    auto set = [&](int bar, int length, int page, int position) {
        // nMax is the last position itself, hence one less than the length.
        SCROLLINFO info{.fMask = SIF_ALL,
                        .nMax = std::max(length - 1, 0),
                        .nPage = static_cast<UINT>(std::max(page, 1)),
                        .nPos = position};
        SetScrollInfo(window(), bar, &info, TRUE);
    };
    if (bars_ & WS_VSCROLL) set(SB_VERT, rowCount(), rows(), top_);
    if (!(bars_ & WS_HSCROLL)) return;
    int room = Width(client());
    // Content or window may have changed in width since the last call, so the offset is brought
    // back into range before the bar is told.
    left_ = std::clamp(left_, 0, std::max(contentWidth() - room, 0));
    set(SB_HORZ, contentWidth(), room, left_);
}

void RowView::scrolled(int bar, WORD request, int) {
    SCROLLINFO info{.fMask = SIF_ALL};
    GetScrollInfo(window(), bar, &info);
    // The position is worked out from the bar's own numbers, as the one in the message has just 16
    // bits.
    if (bar == SB_VERT) return setTop(PositionAfter(info, request, 1));
    left_ = PositionAfter(info, request, rowHeight_);
    updateScrollBars();
    redraw();
}

std::optional<int> RowView::rowAfter(int key, int from) const {
    // A page is one row less than is visible, so that one row stays in view for orientation.
    int last = std::max(rowCount() - 1, 0), page = std::max(rows() - 1, 1);
    auto held = [&](int row) { return std::clamp(row, 0, last); };
    switch (key) {
        case VK_UP: return held(from - 1);
        case VK_DOWN: return held(from + 1);
        case VK_PRIOR: return held(from - page);
        case VK_NEXT: return held(from + page);
        case VK_HOME: return 0;
        case VK_END: return last;
        default: return std::nullopt;
    }
}

std::optional<int> RowView::rowTyped(char32_t letter, int from) {
    constexpr char32_t backspace = 8;
    const DWORD now = GetMessageTime();
    // Unsigned subtraction stays right when the message clock wraps around.
    if (now - typedTime_ > typingPause) typed_.clear();
    typedTime_ = now;
    const auto find = [&](std::u32string_view text, int first) -> std::optional<int> {
        std::string beginning;
        for (const char32_t typed : text) beginning += Utf8(typed);
        for (int i = 0; i < rowCount(); i++) {
            // Begins at first and wraps around, trying each row once. Without rows the loop
            // doesn't run, so there is no division by zero.
            const int row = (std::max(first, 0) + i) % rowCount();
            if (EqualNoCase(std::string_view(rowText(row)).substr(0, beginning.size()), beginning))
                return row;
        }
        return std::nullopt;
    };
    if (letter == backspace) {
        if (!typed_.empty()) typed_.pop_back();
        return typed_.empty() ? std::nullopt : find(typed_, 0);
    }
    typed_ += letter;
    // One letter goes on to the next row, also when it's pressed again and again; several stay where they fit.
    if (typed_.size() > 1)
        if (const auto row = find(typed_, from)) return row;
    // Typing "b" twice first looks for "bb" from the current row on. If none fits, the repeated
    // letter counts as one and the next row with "b" is found; "ba" without a match finds nothing.
    const bool isOneLetter = typed_.find_first_not_of(letter) == typed_.npos;
    return isOneLetter ? find({&letter, 1}, from + 1) : std::nullopt;
}

int RowView::PictureWidth(HIMAGELIST list) {
    int width = 0;
    return list && ImageList_GetIconSize(list, &width, nullptr) ? width + pictureGap : 0;
}

int RowView::PictureHeight(HIMAGELIST list) {
    int height = 0;
    return list && ImageList_GetIconSize(list, nullptr, &height) ? height : 0;
}

void RowView::DrawPicture(HDC dc, HIMAGELIST list, int index, const RECT& row, LONG left) {
    if (!list) return;
    ImageList_Draw(list, index, dc, left, row.top + (Height(row) - PictureHeight(list)) / 2, ILD_TRANSPARENT);
}
