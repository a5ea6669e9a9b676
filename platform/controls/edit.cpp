// EDIT: a line or a page of text to type in.
#include <glib.h>

#include <cstring>
#include <optional>

#include "platform/controls/classes.h"
#include "platform/controls/edit_layout.h"
#include "platform/controls/rich_text.h"
#include "platform/controls/scroll_bar.h"
#include "platform/system/memory.h"
#include "platform/system/sound.h"
#include "platform/window/clipboard.h"
#include "platform/window/menu.h"

namespace {

constexpr int margin = 4;
constexpr std::size_t usualLimit = 30000;
constexpr std::size_t noLimit = 0x7FFFFFFE;

// Ctrl with a letter arrives as a character that has the letter's place in the alphabet: Ctrl+A is
// 1, Ctrl+V is 22.
enum ControlKey : char32_t { SelectAll = 1, Copy = 3, Paste = 22, Cut = 24, Undo = 26 };

std::string ClipboardText(HWND owner) {
    std::string text;
    if (!OpenClipboard(owner)) return text;
    if (HANDLE block = GetClipboardData(CF_TEXT)) {
        if (auto bytes = static_cast<const char*>(GlobalLock(block))) {
            // The block needn't end in a 0, so the search for one stops at the block's size. The
            // text is copied here because the block still belongs to the clipboard.
            text.assign(bytes, strnlen(bytes, GlobalSize(block)));
            GlobalUnlock(block);
        }
    }
    CloseClipboard();
    return ValidText(text);
}

void SetClipboardText(HWND owner, const std::string& text) {
    if (!OpenClipboard(owner)) return;
    EmptyClipboard();
    HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, text.size() + 1);
    if (void* bytes = GlobalLock(block)) {
        std::memcpy(bytes, text.c_str(), text.size() + 1);
        GlobalUnlock(block);
        SetClipboardData(CF_TEXT, block);
    }
    CloseClipboard();
}

class Edit : public Control {
  public:
    using Control::Control;

  protected:
    // Turns a text that the program sets into the one to show. Just creation and WM_SETTEXT go
    // through it; what is typed, pasted or inserted doesn't.
    virtual std::string readable(std::string_view text) const { return ValidText(text); }

  private:
    // A state that undo can bring back whole. Both positions are byte offsets into text; the caret
    // may lie before the anchor, so take from() and to() for the selection's ends.
    struct Contents {
        std::string text;
        std::size_t anchor = 0;  // where the selection began
        std::size_t caret = 0;
    };

    bool multiLine() const { return has(ES_MULTILINE); }
    bool readOnly() const { return has(ES_READONLY); }
    bool secret() const { return has(ES_PASSWORD) && !multiLine(); }
    std::size_t from() const { return std::min(now_.anchor, now_.caret); }
    std::size_t to() const { return std::max(now_.anchor, now_.caret); }

    bool created(const CREATESTRUCT& creation) override {
        now_.text = readable(TextOf(reinterpret_cast<LPARAM>(creation.lpszName)));
        scrolls_ = style() & (WS_VSCROLL | WS_HSCROLL);
        return true;
    }

    // Measured when first asked for and kept until layout_.reset(). Whatever changes the text,
    // font, width or style has to reset it, and a reference taken earlier is no longer valid then.
    const EditLayout& layout() {
        if (layout_) return *layout_;
        EditLayout::Look look{.font = font(), .secret = secret()};
        // Lines are wrapped if there is no other way to see their ends. In a client area 100 wide
        // they get 92; in one narrower than its margins 1, so that the width stays positive.
        if (multiLine() && !has(ES_AUTOHSCROLL) && !has(WS_HSCROLL))
            look.wrapWidth = std::max<int>(Width(client()) - 2 * margin, 1);
        return layout_.emplace(now_.text, look);
    }

    void layOutAgain() {
        layout_.reset();
        showCaret();
        redraw();
    }
    void resized() override { layOutAgain(); }
    void fontChanged() override { layOutAgain(); }
    void styleChanged() override { layOutAgain(); }

    // --- Changes ---

    // Everything that changes the text ends here: EN_UPDATE, then the new text is seen, then EN_CHANGE.
    void change(Contents next) {
        // The order matters. The old layout has to go before showCaret() measures with it, and
        // EN_UPDATE has to be sent before anything is painted.
        now_ = std::move(next);
        layout_.reset();
        showCaret();
        command(EN_UPDATE);
        redraw();
        // Paints at once instead of when the queue is empty; otherwise EN_CHANGE would come before
        // the new text is on screen.
        UpdateWindow(window());
        command(EN_CHANGE);
    }

    void remember(bool typing) {
        // The state before is saved unless this letter continues a run. For "xyz" it's saved at
        // the x, so one undo takes back all three. A selection begins a new run, and so does
        // moving the caret, as select() clears typing_.
        bool goesOn = typing && typing_ && now_.anchor == now_.caret;
        if (!goesOn) before_ = now_;
        typing_ = typing;
    }

    void replace(std::string_view text, bool typing = false) {
        remember(typing);
        // Worked out on a copy, since from() and to() go on reading now_. With 0 to 4 of "one two"
        // replaced by nothing, that gives "two" and the caret at 0.
        Contents next = now_;
        next.text.replace(from(), to() - from(), text);
        next.anchor = next.caret = from() + text.size();
        change(std::move(next));
    }

    // As much of a new text as the limit leaves room for.
    std::string fitting(std::string text) const {
        std::size_t kept = now_.text.size() - (to() - from());
        // A text set by the program may be past the limit already; the sizes are unsigned, and the
        // difference would wrap to a huge room.
        std::size_t room = limit_ > kept ? limit_ - kept : 0;
        // Past this line text[room] exists. It's the first byte to go, and while it continues a
        // letter the cut moves back to that letter's start.
        if (text.size() <= room) return text;
        while (room > 0 && (text[room] & 0xC0) == 0x80) room--;
        text.resize(room);
        command(EN_MAXTEXT);
        return text;
    }

    // What a person puts in: as much of it as may be.
    void enter(std::string text, bool typing) {
        if (readOnly()) return;
        // Case is changed before the limit is applied, since capitals may take another number of
        // bytes.
        if (has(ES_UPPERCASE)) text = ToUpper(text);
        if (has(ES_LOWERCASE)) text = ToLower(text);
        if (!multiLine()) text = text.substr(0, text.find_first_of("\r\n"));
        if (has(ES_NUMBER) && text.find_first_not_of("0123456789") != std::string::npos)
            return static_cast<void>(MessageBeep(MB_OK));
        text = fitting(std::move(text));
        // If nothing fits, the selected text stays instead of being replaced by nothing.
        if (!text.empty()) replace(text, typing);
    }

    void erase(std::size_t edge) {
        if (readOnly()) return;
        // With nothing selected, the piece up to edge is selected and then removed like any other;
        // undo therefore brings it back selected. If edge is the caret, as for cut() and WM_CLEAR,
        // nothing happens.
        if (now_.anchor == now_.caret) now_.anchor = edge;
        if (now_.anchor != now_.caret) replace("");
    }

    bool undo() {
        if (!before_) return false;
        Contents last = now_;
        Contents next = *before_;
        before_ = last;  // undone once more it comes back
        typing_ = false;
        change(next);
        return true;
    }

    void copy() {
        if (from() != to() && !secret()) SetClipboardText(window(), now_.text.substr(from(), to() - from()));
    }
    void cut() {
        copy();
        if (!secret()) erase(now_.caret);
    }

    // --- Caret and selection ---

    void select(std::size_t anchor, std::size_t caret, bool show = true) {
        now_.anchor = std::min(anchor, now_.text.size());
        now_.caret = std::min(caret, now_.text.size());
        typing_ = false;
        if (show) showCaret();
        redraw();
    }

    void moveTo(std::size_t position, bool extend) { select(extend ? now_.anchor : position, position); }

    // The text's upper left corner in the client area.
    POINT origin() {
        int top = multiLine() ? 2 : std::max<int>((Height(client()) - layout().lineHeight()) / 2, 0);
        return {margin - scroll_.x, top - scroll_.y};
    }

    void showCaret() {
        RECT caret = layout().caret(now_.caret);
        RECT area = client();
        int width = Width(area) - 2 * margin, height = Height(area) - 4;
        if (width <= 0 || height <= 0) return;
        SIZE size = layout().size();
        // Scrolls no further than needed. In an area 100 wide with the caret's right edge at 150,
        // a scroll of 0 becomes 50, and one between there and the caret's left edge stays.
        scroll_.x = std::clamp<LONG>(scroll_.x, caret.right - width, caret.left);
        // No gap is left behind a text that got shorter; the 1 is room for a caret after the last
        // letter.
        scroll_.x = std::min(scroll_.x, std::max<LONG>(size.cx + 1 - width, 0));
        scroll_.x = std::max<LONG>(scroll_.x, 0);
        if (multiLine()) {
            // The min() keeps the lower bound from passing the upper one when a line is taller
            // than the area, which std::clamp requires.
            scroll_.y = std::clamp<LONG>(scroll_.y, std::min(caret.bottom - height, caret.top), caret.top);
            scroll_.y = std::clamp<LONG>(scroll_.y, 0, std::max<LONG>(size.cy - height, 0));
            updateScrollBars();
        }
        placeCaret();
    }

    void placeCaret() {
        if (!focused()) return;
        RECT caret = Moved(layout().caret(now_.caret), origin().x, origin().y);
        SetCaretPos(caret.left, caret.top);
    }

    void updateScrollBars() {
        RECT area = client();
        SIZE size = layout().size();
        auto set = [&](int bar, DWORD wanted, int length, int page, int position) {
            if (!(scrolls_ & wanted)) return;
            // SIF_DISABLENOSCROLL keeps the bar in view when everything fits. If it went, the area
            // would get wider and the lines would have to be wrapped anew. A text 300 high on a
            // page of 100 gets 0 to 299, so the last position is 200, the same as in showCaret().
            SCROLLINFO info{.fMask = SIF_ALL | SIF_DISABLENOSCROLL,
                            .nMax = std::max(length - 1, 0),
                            .nPage = static_cast<UINT>(std::max(page, 1)),
                            .nPos = position};
            SetScrollInfo(window(), bar, &info, TRUE);
        };
        set(SB_VERT, WS_VSCROLL, size.cy, Height(area) - 4, scroll_.y);
        set(SB_HORZ, WS_HSCROLL, size.cx, Width(area) - 2 * margin, scroll_.x);
    }

    void scrolled(int bar, WORD request, int) override {
        SCROLLINFO info{.fMask = SIF_ALL};
        GetScrollInfo(window(), bar, &info);
        LONG& position = bar == SB_VERT ? scroll_.y : scroll_.x;
        position = PositionAfter(info, request, layout().lineHeight());
        updateScrollBars();
        // The view may leave the caret behind, so placeCaret() and not showCaret() follows: that
        // would scroll straight back.
        placeCaret();
        redraw();
        command(bar == SB_VERT ? EN_VSCROLL : EN_HSCROLL);
    }

    bool wheelTurned(int lines) override {
        if (!(scrolls_ & WS_VSCROLL)) return false;
        for (int i = 0; i < std::abs(lines); i++) scrolled(SB_VERT, lines < 0 ? SB_LINEUP : SB_LINEDOWN, 0);
        return true;
    }

    // --- Keys ---

    bool keyPressed(int key) override {
        bool shift = GetKeyState(VK_SHIFT) < 0, control = GetKeyState(VK_CONTROL) < 0;
        // cut(), erase() and enter() may drop this layout. The cases finish with text before they
        // call them; keep it so.
        const EditLayout& text = layout();
        int line = text.lineOf(now_.caret);
        // One line less than fits, so that a line stays in view when paging: an area of 100 with
        // lines of 16 gives 6 - 1 = 5.
        int page = std::max<int>(Height(client()) / text.lineHeight() - 1, 1);
        bool selected = from() != to();
        switch (key) {
            case VK_LEFT:
                moveTo(control              ? text.wordStep(now_.caret, -1)
                       : selected && !shift ? from()
                                            : text.step(now_.caret, -1),
                       shift);
                return true;
            case VK_RIGHT:
                moveTo(control              ? text.wordStep(now_.caret, 1)
                       : selected && !shift ? to()
                                            : text.step(now_.caret, 1),
                       shift);
                return true;
            case VK_UP:
            case VK_DOWN:
                if (multiLine())
                    moveTo(text.lineStep(now_.caret, key == VK_UP ? -1 : 1), shift);
                else
                    moveTo(text.step(now_.caret, key == VK_UP ? -1 : 1), shift);
                return true;
            case VK_PRIOR:
            case VK_NEXT:
                if (multiLine()) moveTo(text.lineStep(now_.caret, key == VK_PRIOR ? -page : page), shift);
                return multiLine();
            case VK_HOME: moveTo(control ? 0 : text.lineStart(line), shift); return true;
            case VK_END: moveTo(control ? now_.text.size() : text.lineEnd(line), shift); return true;
            case VK_DELETE:
                if (shift && selected)
                    cut();
                else
                    erase(control ? text.wordStep(now_.caret, 1) : text.step(now_.caret, 1));
                return true;
            case VK_INSERT:
                if (control) copy();
                if (shift) enter(ClipboardText(window()), false);
                return control || shift;
            default: return false;
        }
    }

    void typed(char32_t letter) override {
        switch (letter) {
            case SelectAll: return select(0, now_.text.size(), false);
            case Copy: return copy();
            case Cut: return cut();
            case Paste: return enter(ClipboardText(window()), false);
            case Undo: undo(); return;
            case VK_BACK: return erase(layout().step(now_.caret, -1));
            case '\r':
            case '\n':
                if (multiLine()) enter("\r\n", true);
                return;
            case '\t':
                if (multiLine()) enter("\t", true);
                return;
            default:
                if (letter >= ' ' && letter != 127 && g_unichar_validate(letter)) enter(Utf8(letter), true);
        }
    }

    UINT keysWanted(const MSG* key) override {
        UINT wanted = DLGC_WANTCHARS | DLGC_HASSETSEL | DLGC_WANTARROWS;
        bool isReturn = key && key->message == WM_KEYDOWN && key->wParam == VK_RETURN;
        // Without DLGC_WANTMESSAGE the dialog takes Return for its default button.
        return isReturn && multiLine() && has(ES_WANTRETURN) ? wanted | DLGC_WANTMESSAGE : wanted;
    }

    // --- The menu ---

    void chooseFromMenu(POINT at) {
        const bool selected = from() != to(), writable = !readOnly();
        const struct {
            // Both the row's id in the menu and the message that's sent to the edit when it is
            // chosen. 0 makes a separator, and is also what comes back if nothing is chosen.
            UINT message;
            bool possible;
            const char *english, *german;
        } rows[] = {{WM_UNDO, writable && before_, "&Undo", "&Rückgängig"},
                    {0, false, "", ""},
                    {WM_CUT, writable && selected && !secret(), "Cu&t", "&Ausschneiden"},
                    {WM_COPY, selected && !secret(), "&Copy", "&Kopieren"},
                    {WM_PASTE, writable && IsClipboardFormatAvailable(CF_TEXT), "&Paste", "&Einfügen"},
                    {WM_CLEAR, writable && selected, "&Delete", "&Löschen"},
                    {0, false, "", ""},
                    {EM_SETSEL, !now_.text.empty(), "Select &all", "Alles &markieren"}};
        const HMENU menu = CreatePopupMenu();
        for (const auto& row : rows)
            AppendMenu(menu,
                       !row.message   ? MF_SEPARATOR
                       : row.possible ? MF_STRING
                                      : MF_STRING | MF_GRAYED,
                       row.message, InUsersLanguage(row.english, row.german));
        const BOOL chosen = TrackPopupMenu(menu, TPM_RETURNCMD, at.x, at.y, 0, window(), nullptr);
        DestroyMenu(menu);
        // wParam 0 and lParam -1 mean from start to end for EM_SETSEL; the other messages here
        // don't look at them.
        if (chosen) SendMessage(window(), static_cast<UINT>(chosen), 0, -1);
    }

    // At the pointer, or by a key: at the caret.
    void askForMenu(LPARAM lParam) {
        POINT at = Unpacked(lParam);
        if (at == POINT{-1, -1}) {
            const RECT caret = layout().caret(now_.caret);
            at = {origin().x + caret.left, origin().y + caret.bottom};
            ClientToScreen(window(), &at);
        }
        chooseFromMenu(at);
    }

    // --- Mouse and focus ---

    std::size_t positionAt(POINT at) {
        POINT corner = origin();
        return layout().positionAt({at.x - corner.x, at.y - corner.y});
    }

    void pressed(const MouseEvent& event) override {
        // Comes before positionAt(), because getting the focus can scroll the text, and the same
        // point would then mean another letter.
        if (!focused()) takeFocus();
        std::size_t at = positionAt(event.at);
        if (event.twice) {
            // To the next word boundary and back by one from there, which finds the start of the
            // word even if the pointer is in its middle. The mouse isn't captured, so moving it
            // leaves the word selected.
            std::size_t end = layout().wordStep(at, 1);
            return select(layout().wordStep(end, -1), end);
        }
        capture();
        moveTo(at, event.shift);
    }
    void dragged(const MouseEvent& event) override { moveTo(positionAt(event.at), true); }
    void released(const MouseEvent&) override { release(); }

    void focusChanged(bool gained) override {
        // Asks focused() and not gained: a WM_KILLFOCUS that a program sends by hand leaves the
        // focus here, and the caret has to stay. The parent is told what the message said all the
        // same.
        if (focused()) {
            CreateCaret(window(), 0, 1, layout().lineHeight());
            showCaret();
            ShowCaret(window());
        } else {
            DestroyCaret();
        }
        command(gained ? EN_SETFOCUS : EN_KILLFOCUS);
    }

    // --- Messages ---

    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override {
        switch (message) {
            case WM_SETTEXT:
                before_.reset();
                change({.text = readable(TextOf(lParam))});
                return TRUE;
            case WM_GETTEXT:
                return CopyText(now_.text, reinterpret_cast<char*>(lParam), static_cast<int>(wParam));
            case WM_GETTEXTLENGTH: return static_cast<LRESULT>(now_.text.size());
            case WM_RBUTTONDOWN:
                if (!focused()) takeFocus();
                return passOn(message, wParam, lParam);
            case WM_CONTEXTMENU: askForMenu(lParam); return 0;
            case WM_CUT: cut(); return 0;
            case WM_COPY: copy(); return 0;
            case WM_PASTE: enter(ClipboardText(window()), false); return 0;
            case WM_CLEAR: erase(now_.caret); return 0;
            case WM_UNDO:
            case EM_UNDO: return undo();

            case EM_GETSEL:
                if (wParam) *reinterpret_cast<DWORD*>(wParam) = static_cast<DWORD>(from());
                if (lParam) *reinterpret_cast<DWORD*>(lParam) = static_cast<DWORD>(to());
                // Holds 16 bits for each end; further on in a long text the pointers are needed.
                return MAKELONG(static_cast<DWORD>(from()), static_cast<DWORD>(to()));
            case EM_SETSEL: setSelection(static_cast<int>(wParam), static_cast<int>(lParam)); return 0;
            // Skips enter(), so it works on a read-only edit, and case, digits and line breaks
            // aren't looked at. The limit is.
            case EM_REPLACESEL: replace(fitting(ValidText(TextOf(lParam)))); return 0;
            case EM_LIMITTEXT: limit_ = wParam ? wParam : noLimit; return 0;
            case EM_SETREADONLY: setStyle(ES_READONLY, wParam != 0); return TRUE;
            case EM_SETPASSWORDCHAR: setStyle(ES_PASSWORD, wParam != 0); return 0;

            case EM_GETLINECOUNT: return layout().lineCount();
            case EM_LINEINDEX: return lineIndex(static_cast<int>(wParam));
            case EM_LINELENGTH:
                return lineLength(layout().lineOf(std::min<std::size_t>(wParam, now_.text.size())));
            default: return Control::answer(message, wParam, lParam);
        }
    }

    // Start -1: nothing is selected any more; end -1: up to the end.
    void setSelection(int start, int end) {
        if (start < 0) return select(now_.caret, now_.caret, false);
        // A position inside a letter moves back to its first byte: 2 in "aé" becomes 1. Cutting
        // there later would leave half a letter.
        auto whole = [&](std::size_t position) {
            position = std::min(position, now_.text.size());
            while (position > 0 && (now_.text[position] & 0xC0) == 0x80) position--;
            return position;
        };
        select(whole(static_cast<std::size_t>(start)),
               end < 0 ? now_.text.size() : whole(static_cast<std::size_t>(end)), !multiLine());
    }

    void setStyle(DWORD bit, bool on) {
        SetWindowLong(window(), GWL_STYLE, static_cast<LONG>(on ? style() | bit : style() & ~bit));
    }

    LRESULT lineIndex(int line) {
        if (line == -1) line = layout().lineOf(now_.caret);
        return line < layout().lineCount() ? static_cast<LRESULT>(layout().lineStart(line)) : -1;
    }

    LRESULT lineLength(int line) {
        return static_cast<LRESULT>(layout().lineEnd(line) - layout().lineStart(line));
    }

    // --- Painting ---

    void paint(HDC dc) override {
        paintGround(dc, readOnly() || !enabled() ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT);
        if (!enabled()) SetTextColor(dc, GetSysColor(COLOR_GRAYTEXT));
        RECT area = Shrunk(client(), margin - 1, 0);
        IntersectClipRect(dc, area.left, area.top, area.right, area.bottom);
        POINT at = origin();
        layout().show(dc, at);
        if (!focused()) return;

        SetTextColor(dc, GetSysColor(COLOR_HIGHLIGHTTEXT));
        // The text is drawn a second time over the marked ground, cut to this part, so each letter
        // keeps its exact place when the selection runs through it.
        for (const RECT& part : layout().selection(from(), to())) {
            RECT place = Moved(part, at.x, at.y);
            int saved = SaveDC(dc);
            IntersectClipRect(dc, place.left, place.top, place.right, place.bottom);
            DrawSelection(dc, place, true);
            layout().show(dc, at);
            // Takes the clipping back. The next part would otherwise be cut to this one and
            // vanish.
            RestoreDC(dc, saved);
        }
    }

    Contents now_;
    std::optional<Contents> before_;  // for undo
    bool typing_ = false;             // letters typed one after the other are undone together
    std::size_t limit_ = usualLimit;
    POINT scroll_;
    DWORD scrolls_ = 0;  // the bars that it was made with
    std::optional<EditLayout> layout_;
};

// Shows the words of formatted texts.
class RichEdit : public Edit {
  public:
    using Edit::Edit;

  private:
    // created() calls this through the base class. It works because ControlProcedure has finished
    // making the object by then.
    std::string readable(std::string_view text) const override { return ValidText(PlainText(text)); }
};

}  // namespace

const ControlClass editClass = DescribeControl<Edit>("EDIT");
const ControlClass richEditClass = DescribeControl<RichEdit>("RICHEDIT");
