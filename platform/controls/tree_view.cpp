// SysTreeView32: rows inside rows.
#include <algorithm>
#include <map>
#include <vector>

#include "platform/controls/classes.h"
#include "platform/controls/row_view.h"

namespace {

constexpr int indent = 18;
constexpr int gap = 4;

// Keeps the items in a map from handle to Node, linked by handles rather than pointers, and
// flattens the open part of the tree into visible_, where a row number is simply an index.
// Whatever changes the tree, a text or an open state must call arrange before rows are used again:
// drawing, hit testing and keys all read visible_.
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
        // One more than the parent's. The root keeps -1, so items at the top have 0.
        int depth = -1;
    };

    // Takes TVI_ROOT and 0 alike for the root, so a caller that wants a real item has to rule out
    // 0 itself. Null for an unknown handle.
    Node* find(HTREEITEM item) {
        auto found = nodes_.find(item == TVI_ROOT ? 0 : item);
        return found == nodes_.end() ? nullptr : &found->second;
    }
    const Node& node(HTREEITEM item) const { return nodes_.at(item); }
    static bool HasChildren(const Node& node) { return !node.children.empty() || node.mayHaveChildren; }

    bool created(const CREATESTRUCT&) override {
        bars_ = WS_VSCROLL | WS_HSCROLL;
        ShowScrollBar(window(), SB_BOTH, FALSE);
        fontChanged();
        return true;
    }
    void resized() override { setTop(top_); }
    // Text widths are stored per node, so a new font means measuring them all before arrange
    // derives the content width from them.
    void fontChanged() override {
        rowHeight_ = std::max(lineHeight() + 5, PictureHeight(images_) + 1);
        Measure measure(font());
        for (auto& [item, node] : nodes_) node.textWidth = measure.size(node.text).cx;
        arrange();
    }

    // --- Rows: the items whose parents are all open ---

    int rowCount() const override { return static_cast<int>(visible_.size()); }
    std::string rowText(int row) const override { return node(visible_[row]).text; }
    int contentWidth() const override { return width_; }

    // Walks depth first, so an item's children follow right below it. A closed child is listed
    // itself, but nothing beneath it, even if items further in are still marked open.
    void listRows(const Node& from) {
        for (HTREEITEM item : from.children) {
            const Node& child = node(item);
            visible_.push_back(item);
            width_ = std::max<int>(width_, textLeft(child) + child.textWidth + 2 * gap);
            if (child.state & TVIS_EXPANDED) listRows(child);
        }
    }

    // Rebuilds the list and the content width from nothing. The old top goes through setTop again
    // because the number of rows may have changed.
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

    // --- Places in a row, from the left: button, picture, text ---

    int buttonLeft(const Node& item) const {
        // With lines at the root or buttons, depth 2 gives 36 and the picture starts at 54.
        // Without either, everything moves one step left: an item at the top gets -18, which puts
        // its picture at 0.
        return (item.depth - (has(TVS_LINESATROOT) || has(TVS_HASBUTTONS) ? 0 : 1)) * indent;
    }
    int pictureLeft(const Node& item) const { return buttonLeft(item) + indent; }
    int textLeft(const Node& item) const { return pictureLeft(item) + PictureWidth(images_); }

    HTREEITEM hitTest(POINT at, UINT* flags) {
        int row = rowAt(at);
        *flags = 0;
        if (row < 0) return 0;
        const Node& item = node(visible_[row]);
        int x = at.x + left_;
        if (x < buttonLeft(item)) return 0;
        *flags = x < pictureLeft(item) ? TVHT_ONITEMBUTTON : x < textLeft(item) ? TVHT_ONITEMICON : 0;
        return visible_[row];
    }

    // --- Items ---

    LRESULT tell(UINT code, HTREEITEM item) {
        NMTREEVIEW change;
        change.itemNew.hItem = item;
        if (const Node* found = find(item)) change.itemNew.lParam = found->data;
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
    }

    HTREEITEM insert(const TVINSERTSTRUCT& wanted) {
        HTREEITEM parentItem = wanted.hParent == TVI_ROOT ? 0 : wanted.hParent;
        Node* parent = find(parentItem);
        if (!parent) return 0;
        Node made{.parent = parentItem, .children = {}, .text = {}};
        made.depth = parent->depth + 1;
        take(made, wanted.item);

        // Handles count up from 1 and are not used again after a deletion, so an old handle can't
        // come to mean a new item. 0 stays free for the root and for "none".
        HTREEITEM item = ++lastItem_;
        parent->children.push_back(item);
        nodes_.emplace(item, std::move(made));
        arrange();
        return item;
    }

    void erase(HTREEITEM item) {
        // Goes over a copy, because each child's own erase takes it out of this very list.
        for (HTREEITEM child : std::vector(node(item).children)) erase(child);
        // The root only loses its children; its node has to stay for find(0) and node(0).
        if (!item) return;
        if (selected_ == item) selected_ = 0;
        if (Node* parent = find(node(item).parent)) std::erase(parent->children, item);
        nodes_.erase(item);
    }

    // Both TVI_ROOT and 0 empty the whole tree. arrange runs once, after the last erase; until
    // then visible_ may still hold deleted handles.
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
        // The root has parent 0 but isn't among its own children, so the search for it ends at
        // end() and gives 0, as the last sibling does.
        const auto& siblings = node(from->parent).children;
        auto place = std::find(siblings.begin(), siblings.end(), item);
        return place == siblings.end() || place + 1 == siblings.end() ? 0 : *(place + 1);
    }

    // --- Opening and choosing ---

    bool toggle(HTREEITEM item) {
        const Node* found = find(item);
        return found && expand(item, !(found->state & TVIS_EXPANDED));
    }

    bool expand(HTREEITEM item, bool open) {
        // 0 would find the root, which can't be opened or closed.
        Node* found = item ? find(item) : nullptr;
        // An item said to have children passes even while it has none, so that the program can add
        // them when it hears TVN_ITEMEXPANDING.
        if (!found || !HasChildren(*found)) return false;
        if (open == ((found->state & TVIS_EXPANDED) != 0)) return false;
        if (tell(TVN_ITEMEXPANDING, item)) return false;
        // The program may have deleted the item while it was being told, so the pointer from
        // before can't be used. A nonzero answer has already kept things as they are.
        found = find(item);
        if (!found) return false;
        found->state = open ? found->state | TVIS_EXPANDED : found->state & ~TVIS_EXPANDED;
        arrange();
        // What was chosen inside can't be seen any more.
        for (HTREEITEM each = selected_; !open && each; each = node(each).parent) {
            // Climbs from the selection towards the root. If A holds B and B holds the selected C,
            // closing A meets C, B, then A and selects A. With the selection elsewhere, or on A
            // itself, nothing changes.
            if (each != item || selected_ == item) continue;
            select(item);
            break;
        }
        return true;
    }

    void select(HTREEITEM item) {
        if (item == selected_) return;
        selected_ = find(item) ? item : 0;
        if (selected_) reveal(selected_);
        redraw();
        // Told last, so that a program asking for TVGN_CARET meanwhile gets the new item.
        tell(TVN_SELCHANGED, selected_);
    }

    void reveal(HTREEITEM item) {
        // Opens each closed parent through expand, so the program is told about it and may refuse.
        // The row is looked up afterwards, since opening shifts the rows.
        for (HTREEITEM outer = node(item).parent; outer; outer = node(outer).parent) expand(outer, true);
        show(rowOf(item));
    }

    // --- Mouse and keys ---

    void pressed(const MouseEvent& event) override {
        if (!focused()) takeFocus();
        UINT part;
        HTREEITEM item = hitTest(event.at, &part);
        if (item && part == TVHT_ONITEMBUTTON) return static_cast<void>(toggle(item));
        // NM_DBLCLK comes first, and a nonzero answer ends the matter. The item is looked up again
        // as the program may have deleted it meanwhile; 0 is tested apart because find(0) is the
        // root.
        if ((event.twice && notify(NM_DBLCLK)) || !find(item) || !item) return;
        select(item);
        if (event.twice) toggle(item);
    }

    bool keyPressed(int key) override {
        if (visible_.empty()) return false;
        const Node* now = selected_ ? find(selected_) : nullptr;
        bool open = now && now->state & TVIS_EXPANDED && HasChildren(*now);
        // On an open item, Right means its first child, which is the row just below, so it is
        // treated as Down. With nothing selected, rowOf gives -1.
        if (auto row = rowAfter(open && key == VK_RIGHT ? VK_DOWN : key, rowOf(selected_))) {
            select(visible_[*row]);
            return true;
        }
        switch (key) {
            case VK_LEFT:
                // Left closes an open item first; pressed again, it goes to the parent. The key
                // counts as used even when neither applies.
                if (open)
                    expand(selected_, false);
                else if (now && now->parent)
                    select(now->parent);
                return true;
            case VK_RIGHT:
            case VK_ADD: expand(selected_, true); return true;
            case VK_SUBTRACT: expand(selected_, false); return true;
            case VK_RETURN: notify(NM_RETURN); return true;
            default: return false;
        }
    }
    void typed(char32_t letter) override {
        if (letter <= ' ') return;
        if (auto row = rowTyped(letter, rowOf(selected_))) select(visible_[*row]);
    }
    UINT keysWanted(const MSG*) override { return DLGC_WANTARROWS | DLGC_WANTCHARS; }

    // --- Messages ---

    bool itemPlace(RECT& place, bool textOnly) {
        HTREEITEM item;
        // The request brings the item's handle in the first bytes of the rectangle that will take
        // the answer, so it is copied out before place is overwritten.
        std::copy_n(reinterpret_cast<const char*>(&place), sizeof(item), reinterpret_cast<char*>(&item));
        int row = item ? rowOf(item) : -1;
        if (row < 0) return false;
        place = placeOf(row);
        if (!textOnly) return true;
        // For a text that starts at 54 and is 40 wide, this gives 52 to 96, counted from the row's
        // left.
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
            case TVM_EXPAND: return expand(item, wParam == TVE_EXPAND);
            case TVM_SELECTITEM: select(item); return TRUE;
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
                HIMAGELIST before = std::exchange(images_, static_cast<HIMAGELIST>(lParam));
                // Row height and text position depend on the size of the pictures.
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
        // One row more than fits whole, for the one cut off at the bottom.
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
        bool chosen = visible_[row] == selected_;
        DrawPicture(dc, images_, chosen ? item.selectedImage : item.image, place,
                    place.left + pictureLeft(item));

        RECT label = part(textLeft(item) - gap / 2, 0);
        // A text 40 wide gets a bar of 48: 4 before it and 4 after.
        label.right = label.left + item.textWidth + 2 * gap;
        // Without the focus the selection is marked only under TVS_SHOWSELALWAYS, and the text
        // then keeps its normal colour.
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
    HIMAGELIST images_ = 0;  // belongs to the caller
};

}  // namespace

const ControlClass treeViewClass = DescribeControl<TreeView>("SysTreeView32");
