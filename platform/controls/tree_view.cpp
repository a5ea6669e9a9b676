// SysTreeView32: rows inside rows.
#include <algorithm>
#include <map>
#include <vector>

#include "platform/controls/classes.h"
#include "platform/controls/row_view.h"

namespace {

constexpr int indent = 18;
constexpr int gap = 4;
constexpr UINT checkedState = 2 << 12, uncheckedState = 1 << 12;

class TreeView : public RowView {
  public:
    using RowView::RowView;

  private:
    struct Node {
        HTREEITEM parent = 0;  // 0: the invisible root
        std::vector<HTREEITEM> children;
        std::string text;
        int textWidth = 0;
        int image = 0, selectedImage = 0;
        LPARAM data = 0;
        UINT state = 0;
        bool mayHaveChildren = false;  // said by the program; the real ones may come when it is opened
        int depth = -1;
    };

    Node* find(HTREEITEM item) {
        auto found = nodes_.find(item == TVI_ROOT ? 0 : item);
        return found == nodes_.end() ? nullptr : &found->second;
    }
    const Node& node(HTREEITEM item) const { return nodes_.at(item); }
    static bool HasChildren(const Node& node) { return !node.children.empty() || node.mayHaveChildren; }
    bool hasChecks() const { return has(TVS_CHECKBOXES); }

    bool created(const CREATESTRUCT&) override {
        bars_ = WS_VSCROLL | WS_HSCROLL;
        ShowScrollBar(window(), SB_BOTH, FALSE);
        fontChanged();
        return true;
    }
    void destroyed() override { remove(0); }
    void resized() override { setTop(top_); }
    void fontChanged() override {
        rowHeight_ = std::max(lineHeight() + 5, PictureHeight({images_, stateImages_}) + 1);
        Measure measure(font());
        for (auto& [item, node] : nodes_) node.textWidth = measure.size(node.text).cx;
        arrange();
    }

    // --- Rows: the items whose parents are all open ---

    int rowCount() const override { return static_cast<int>(visible_.size()); }
    std::string rowText(int row) const override { return node(visible_[row]).text; }
    int contentWidth() const override { return width_; }

    void listRows(const Node& from) {
        for (HTREEITEM item : from.children) {
            const Node& child = node(item);
            visible_.push_back(item);
            width_ = std::max<int>(width_, textLeft(child) + child.textWidth + 2 * gap);
            if (child.state & TVIS_EXPANDED) listRows(child);
        }
    }

    void arrange() {
        visible_.clear();
        width_ = 0;
        listRows(node(0));
        setTop(top_);
    }

    int rowOf(HTREEITEM item) const {
        auto found = std::find(visible_.begin(), visible_.end(), item);
        return found == visible_.end() ? -1 : static_cast<int>(found - visible_.begin());
    }

    // --- Places in a row, from the left: button, mark, picture, text ---

    int buttonLeft(const Node& item) const {
        return (item.depth - (has(TVS_LINESATROOT) || has(TVS_HASBUTTONS) ? 0 : 1)) * indent;
    }
    int markLeft(const Node& item) const { return buttonLeft(item) + indent; }
    int pictureLeft(const Node& item) const {
        return markLeft(item) + (hasChecks()                        ? MarkSize + gap
                                 : item.state & TVIS_STATEIMAGEMASK ? PictureWidth(stateImages_)
                                                                    : 0);
    }
    int textLeft(const Node& item) const { return pictureLeft(item) + PictureWidth(images_); }

    HTREEITEM hitTest(POINT at, UINT* flags) {
        int row = rowAt(at);
        *flags = TVHT_NOWHERE;
        if (row < 0) return 0;
        const Node& item = node(visible_[row]);
        int x = at.x + left_;
        int textEnd = textLeft(item) + item.textWidth + gap;
        if (x < buttonLeft(item)) return 0;
        *flags = x < markLeft(item)      ? TVHT_ONITEMBUTTON
                 : x < pictureLeft(item) ? TVHT_ONITEMSTATEICON
                 : x < textLeft(item)    ? TVHT_ONITEMICON
                 : x < textEnd           ? TVHT_ONITEMLABEL
                                         : TVHT_ONITEMRIGHT;
        return visible_[row];
    }

    // --- Items ---

    TVITEM described(HTREEITEM item) {
        const Node* found = find(item);
        TVITEM record;
        record.mask = TVIF_HANDLE | TVIF_STATE | TVIF_PARAM;
        record.hItem = item;
        if (found && item) record.state = found->state, record.lParam = found->data;
        return record;
    }

    LRESULT tell(UINT code, HTREEITEM before, HTREEITEM now, UINT action = TVC_UNKNOWN) {
        NMTREEVIEW change{.hdr = {},
                          .action = action,
                          .itemOld = described(before),
                          .itemNew = described(now),
                          .ptDrag = {}};
        return notify(code, change);
    }

    void take(Node& node, const TVITEM& from) const {
        if (from.mask & TVIF_TEXT) {
            node.text = from.pszText ? from.pszText : "";
            node.textWidth = Measure(font()).size(node.text).cx;
        }
        if (from.mask & TVIF_IMAGE) node.image = from.iImage;
        if (from.mask & TVIF_SELECTEDIMAGE) node.selectedImage = from.iSelectedImage;
        if (from.mask & TVIF_PARAM) node.data = from.lParam;
        if (from.mask & TVIF_CHILDREN) node.mayHaveChildren = from.cChildren != 0;
        if (from.mask & TVIF_STATE)
            node.state = (node.state & ~from.stateMask) | (from.state & from.stateMask);
    }

    HTREEITEM insert(const TVINSERTSTRUCT& wanted) {
        HTREEITEM parentItem = wanted.hParent == TVI_ROOT ? 0 : wanted.hParent;
        Node* parent = find(parentItem);
        if (!parent) return 0;
        Node made{.parent = parentItem, .children = {}, .text = {}};
        made.depth = parent->depth + 1;
        if (hasChecks()) made.state = uncheckedState;
        take(made, wanted.item);

        auto& siblings = parent->children;
        auto place = siblings.end();
        if (wanted.hInsertAfter == TVI_FIRST) {
            place = siblings.begin();
        } else if (wanted.hInsertAfter == TVI_SORT) {
            place = std::find_if(siblings.begin(), siblings.end(), [&](HTREEITEM each) {
                return lstrcmpi(made.text.c_str(), node(each).text.c_str()) < 0;
            });
        } else if (auto before = std::find(siblings.begin(), siblings.end(), wanted.hInsertAfter);
                   before != siblings.end()) {
            place = before + 1;
        }
        HTREEITEM item = ++lastItem_;
        siblings.insert(place, item);
        nodes_.emplace(item, std::move(made));
        arrange();
        return item;
    }

    void erase(HTREEITEM item) {
        for (HTREEITEM child : std::vector(node(item).children)) erase(child);
        if (!item) return;
        tell(TVN_DELETEITEM, item, 0);
        if (selected_ == item) selected_ = 0;
        if (Node* parent = find(node(item).parent)) std::erase(parent->children, item);
        nodes_.erase(item);
    }

    bool remove(HTREEITEM item) {
        if (!find(item)) return false;
        erase(item == TVI_ROOT ? 0 : item);
        arrange();
        return true;
    }

    bool get(TVITEM& to) {
        const Node* found = to.hItem ? find(to.hItem) : nullptr;
        if (!found) return false;
        if (to.mask & TVIF_TEXT) CopyText(found->text, to.pszText, to.cchTextMax);
        to.iImage = found->image;
        to.iSelectedImage = found->selectedImage;
        to.lParam = found->data;
        to.cChildren = HasChildren(*found);
        to.state = found->state;
        return true;
    }

    HTREEITEM relative(WPARAM which, HTREEITEM item) {
        if (which == TVGN_CARET) return selected_;
        if (which == TVGN_ROOT) return node(0).children.empty() ? 0 : node(0).children.front();
        const Node* from = find(item);
        if (!from) return 0;
        if (which == TVGN_PARENT) return from->parent;
        if (which == TVGN_CHILD) return from->children.empty() ? 0 : from->children.front();
        const auto& siblings = node(from->parent).children;
        auto place = std::find(siblings.begin(), siblings.end(), item);
        if (which == TVGN_NEXT)
            return place == siblings.end() || place + 1 == siblings.end() ? 0 : *(place + 1);
        return which == TVGN_PREVIOUS && place != siblings.begin() ? *(place - 1) : 0;
    }

    // --- Opening and choosing ---

    bool expand(HTREEITEM item, WPARAM how) {
        Node* found = item ? find(item) : nullptr;
        if (!found || !HasChildren(*found)) return false;
        bool open = how == TVE_TOGGLE ? !(found->state & TVIS_EXPANDED) : how == TVE_EXPAND;
        if (open == ((found->state & TVIS_EXPANDED) != 0)) return false;
        if (tell(TVN_ITEMEXPANDING, 0, item, open ? TVE_EXPAND : TVE_COLLAPSE)) return false;
        found = find(item);
        if (!found) return false;
        found->state = open ? found->state | TVIS_EXPANDED : found->state & ~TVIS_EXPANDED;
        arrange();
        // What was chosen inside can't be seen any more.
        for (HTREEITEM each = selected_; !open && each; each = node(each).parent) {
            if (each != item || selected_ == item) continue;
            select(item, TVC_UNKNOWN);
            break;
        }
        tell(TVN_ITEMEXPANDED, 0, item, open ? TVE_EXPAND : TVE_COLLAPSE);
        return true;
    }

    bool select(HTREEITEM item, UINT action) {
        if (item == selected_) return true;
        HTREEITEM before = selected_;
        if (tell(TVN_SELCHANGING, before, item, action)) return false;
        if (Node* old = find(before); old && before) old->state &= ~TVIS_SELECTED;
        Node* now = item ? find(item) : nullptr;
        selected_ = now ? item : 0;
        if (now) now->state |= TVIS_SELECTED, reveal(item);
        redraw();
        tell(TVN_SELCHANGED, before, selected_, action);
        return true;
    }

    void reveal(HTREEITEM item) {
        for (HTREEITEM outer = node(item).parent; outer; outer = node(outer).parent)
            expand(outer, TVE_EXPAND);
        show(rowOf(item));
    }

    void switchCheck(HTREEITEM item) {
        Node* found = find(item);
        if (!found) return;
        found->state = (found->state & ~TVIS_STATEIMAGEMASK) |
                       (found->state & checkedState ? uncheckedState : checkedState);
        redraw();
    }

    // --- Mouse and keys ---

    void pressed(const MouseEvent& event) override {
        if (!focused()) takeFocus();
        UINT part;
        HTREEITEM item = hitTest(event.at, &part);
        if (item && part == TVHT_ONITEMBUTTON) return static_cast<void>(expand(item, TVE_TOGGLE));
        if (notify(event.twice ? NM_DBLCLK : NM_CLICK) || !find(item) || !item) return;
        if (hasChecks() && part == TVHT_ONITEMSTATEICON) return switchCheck(item);
        select(item, TVC_BYMOUSE);
        if (event.twice) expand(item, TVE_TOGGLE);
    }

    void focusChanged(bool gained) override { notify(gained ? NM_SETFOCUS : NM_KILLFOCUS); }

    bool keyPressed(int key) override {
        if (visible_.empty()) return false;
        const Node* now = selected_ ? find(selected_) : nullptr;
        bool open = now && now->state & TVIS_EXPANDED && HasChildren(*now);
        if (auto row = rowAfter(open && key == VK_RIGHT ? VK_DOWN : key, rowOf(selected_))) {
            select(visible_[*row], TVC_BYKEYBOARD);
            return true;
        }
        switch (key) {
            case VK_LEFT:
                if (open)
                    expand(selected_, TVE_COLLAPSE);
                else if (now && now->parent)
                    select(now->parent, TVC_BYKEYBOARD);
                return true;
            case VK_RIGHT: expand(selected_, TVE_EXPAND); return true;
            case VK_ADD: expand(selected_, TVE_EXPAND); return true;
            case VK_SUBTRACT: expand(selected_, TVE_COLLAPSE); return true;
            case VK_SPACE:
                if (hasChecks()) switchCheck(selected_);
                return hasChecks();
            case VK_RETURN: notify(NM_RETURN); return true;
            default: return false;
        }
    }
    void typed(char32_t letter) override {
        if (letter <= ' ') return;
        if (auto row = rowTyped(letter, rowOf(selected_))) select(visible_[*row], TVC_BYKEYBOARD);
    }
    UINT keysWanted(const MSG*) override { return DLGC_WANTARROWS | DLGC_WANTCHARS; }

    // --- Messages ---

    bool itemPlace(RECT& place, bool textOnly) {
        HTREEITEM item;
        std::copy_n(reinterpret_cast<const char*>(&place), sizeof(item), reinterpret_cast<char*>(&item));
        int row = item ? rowOf(item) : -1;
        if (row < 0) return false;
        place = placeOf(row);
        if (!textOnly) return true;
        place.left += textLeft(node(item)) - gap / 2;
        place.right = place.left + node(item).textWidth + gap;
        return true;
    }

    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override {
        auto item = static_cast<HTREEITEM>(lParam);
        switch (message) {
            case TVM_INSERTITEM: return insert(*reinterpret_cast<const TVINSERTSTRUCT*>(lParam));
            case TVM_DELETEITEM: return remove(item);
            case TVM_GETITEM: return get(*reinterpret_cast<TVITEM*>(lParam));
            case TVM_SETITEM: {
                const auto& change = *reinterpret_cast<const TVITEM*>(lParam);
                Node* found = change.hItem ? find(change.hItem) : nullptr;
                if (!found) return FALSE;
                take(*found, change);
                arrange();
                return TRUE;
            }
            case TVM_EXPAND: return expand(item, wParam & 3);
            case TVM_SELECTITEM: return wParam == TVGN_CARET && select(item, TVC_UNKNOWN);
            case TVM_GETNEXTITEM: return relative(wParam, item);
            case TVM_GETCOUNT: return static_cast<LRESULT>(nodes_.size()) - 1;
            case TVM_GETITEMRECT: return itemPlace(*reinterpret_cast<RECT*>(lParam), wParam != 0);
            case TVM_HITTEST: {
                auto& hit = *reinterpret_cast<TVHITTESTINFO*>(lParam);
                return hit.hItem = hitTest(hit.pt, &hit.flags);
            }
            case TVM_ENSUREVISIBLE:
                if (!item || !find(item)) return FALSE;
                reveal(item);
                return TRUE;
            case TVM_SETIMAGELIST: {
                HIMAGELIST before = std::exchange(wParam == TVSIL_STATE ? stateImages_ : images_,
                                                  static_cast<HIMAGELIST>(lParam));
                fontChanged();
                return before;
            }
            default: return Control::answer(message, wParam, lParam);
        }
    }

    // --- Painting ---

    void paint(HDC dc) override {
        RECT area = client();
        FillRect(dc, &area, GetSysColorBrush(enabled() ? COLOR_WINDOW : COLOR_BTNFACE));
        for (int row = top_; row < std::min(top_ + rows() + 1, rowCount()); row++) paintRow(dc, row);
        if (focused() && !selected_) DrawFocus(dc, area);
    }

    void paintRow(HDC dc, int row) const {
        const Node& item = node(visible_[row]);
        RECT place = placeOf(row);
        auto part = [&](int from, int width) {
            return RECT{place.left + from, place.top, place.left + from + width, place.bottom};
        };
        if (HasChildren(item) && has(TVS_HASBUTTONS)) {
            DrawArrow(dc, part(buttonLeft(item), indent),
                      item.state & TVIS_EXPANDED ? Arrow::Down : Arrow::Right, {});
        }
        int state = static_cast<int>((item.state & TVIS_STATEIMAGEMASK) >> 12);
        if (hasChecks())
            DrawCheck(dc, part(markLeft(item), MarkSize), state == 2 ? Mark::Checked : Mark::Empty,
                      {.disabled = !enabled()});
        else if (state)
            DrawPicture(dc, stateImages_, state, place, place.left + markLeft(item));
        bool chosen = visible_[row] == selected_;
        DrawPicture(dc, images_, chosen ? item.selectedImage : item.image, place,
                    place.left + pictureLeft(item));

        RECT label = part(textLeft(item) - gap / 2, 0);
        label.right = label.left + item.textWidth + 2 * gap;
        bool marked = chosen && (focused() || has(TVS_SHOWSELALWAYS));
        if (marked) DrawSelection(dc, label, focused());
        SetTextColor(dc, GetSysColor(marked && focused() ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
        drawLabel(dc, item.text, {label.left + gap, label.top, label.right, label.bottom},
                  DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
    }

    std::map<HTREEITEM, Node> nodes_ = {{0, Node{}}};
    HTREEITEM lastItem_ = 0;
    HTREEITEM selected_ = 0;
    std::vector<HTREEITEM> visible_;
    int width_ = 0;
    HIMAGELIST images_ = 0, stateImages_ = 0;  // belong to the caller
};

}  // namespace

const ControlClass treeViewClass = DescribeControl<TreeView>("SysTreeView32");
