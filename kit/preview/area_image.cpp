// The page with the scan windows on it, which the user selects, draws, moves and resizes.
#include <algorithm>

#include "kit/preview/area_painter.h"
#include "kit/preview/image.h"
#include "kit/preview/preview.h"
#include "kit/preview/zoom.h"
#include "platform/system/sound.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"

namespace {

// Counts pixels, not dots, so the least size on the page depends on how large the page is shown. A
// drawn area of 8 by 8 becomes a window; one of 7 by 20 is dropped.
constexpr LONG leastSize = 8;  // pixels between opposite edges

bool IsShiftDown() {
    return GetKeyState(VK_SHIFT) < 0;
}

int TabStep() {
    return IsShiftDown() ? -1 : 1;
}

// Edges come first, since only a handle has them. With part 2 of window 1 selected, the pointer
// gets the moving shape inside that part and inside window 1 itself. Inside window 2 it stays an
// arrow, though a press there selects that window.
const char* CursorOf(const Hit& hit, ScanPlace selected) {
    switch (hit.edges) {
        case LeftEdge | TopEdge:
        case RightEdge | BottomEdge: return IDC_SIZENWSE;
        case RightEdge | TopEdge:
        case LeftEdge | BottomEdge: return IDC_SIZENESW;
        case LeftEdge:
        case RightEdge: return IDC_SIZEWE;
        case TopEdge:
        case BottomEdge: return IDC_SIZENS;
    }
    if (hit.kind == Hit::Border) return IDC_UPARROW;
    const bool moves =
        hit.kind == Hit::Inside && (hit.place == selected || hit.place == ScanPlace{selected.window});
    return moves ? IDC_SIZEALL : IDC_ARROW;
}

class SDKPrevImgC final : public PreviewImage {
  public:
    using PreviewImage::PreviewImage;

    void Refresh() override;
    void PressKey(int key) override;
    bool NeedsKey(int key) const override;

  private:
    // A change with the mouse, from the press of the button to its release.
    struct Drag {
        enum Kind { Move, Resize, Draw } kind;
        ScanPlace place;
        unsigned edges;
        POINT from;
        RECT area;  // dots, as it was
        // Begin sets it to the place of the press, so a click without movement leaves `change`
        // empty and the settings untouched.
        POINT to{};
        std::optional<SettingsChange> change{};  // once something has moved
    };

    const char* ClassName() const override { return "SDKPrevImg"; }
    bool IsDragging() const override { return drag_.has_value(); }
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    void Paint();
    void PressButton(POINT point, WPARAM keys);
    void MovePointer(POINT point);
    void ReleaseButton();
    void UndoDrag();

    bool SelectBothSides(const Hit& hit, POINT point);
    void Begin(Drag::Kind kind, const Hit& hit, POINT point);
    void ContinueDrag(POINT point);
    void EndDrag();
    RECT DrawnArea() const { return Between(drag_->from, drag_->to, GetSize()); }
    void NewWindow();
    void NewPart();
    void ShowChange();

    ScanAreas& Areas() const { return preview_.Areas(); }
    RECT ViewOf(ScanPlace place) const {
        return ToView(Areas().GetDots(place, preview_.Scale()), preview_.Scale(), GetSize());
    }
    std::vector<ShownArea> GetShown();
    void TellOnce(int code, const char* ofWindow, const char* ofPart);

    AreaPainter painter_;
    std::optional<Drag> drag_;
    ScanPlace looksAt_;  // whose settings are asked
    bool toldError_ = false;
};

// ---- Showing

void SDKPrevImgC::Refresh() {
    // While the mouse drags, ContinueDrag looks after the marks and the painting. Whoever ends a
    // drag must do so before calling ShowChange, and a press must select before it calls Begin, or
    // this return would leave the old picture standing.
    if (drag_) return;
    const int width = WidthAtScan(GetSize().cx, GetRatio(tag::XResolution), preview_.Scale().xResolution);
    if (Driver().HasCallback()) SetZoom(static_cast<DWORD>(width));
    if (!preview_.IsViewOnly()) preview_.MarkArea(ViewOf(Areas().GetSelected()));
    Repaint();
}

std::vector<ShownArea> SDKPrevImgC::GetShown() {
    std::vector<ShownArea> shown;
    if (preview_.IsViewOnly()) return shown;
    // TellOnce reads this after an exception. It starts with part 0, and a place is noted before
    // its area is asked for, so the one that failed is the one that remains.
    looksAt_ = {};
    for (const ScanPlace& place : Areas().GetShown()) {
        looksAt_ = place;
        shown.push_back({place, ViewOf(place)});
    }
    return shown;
}

// Or the box would come back with every painting that it causes.
void SDKPrevImgC::TellOnce(int code, const char* ofWindow, const char* ofPart) {
    // The flag is set before the box opens, because the box runs its own message loop, in which
    // WM_PAINT can come and fail again. Only a painting that succeeds clears it; until then
    // MovePointer leaves out the hit test too.
    if (std::exchange(toldError_, true)) return;
    char text[64];
    std::snprintf(text, sizeof(text), "QelErr: Error %x", static_cast<unsigned>(code));
    MessageBox(window_, text, looksAt_.part ? ofPart : ofWindow, MB_OK);
}

void SDKPrevImgC::Paint() {
    const WindowPaint dc(window_);
    // The page covers the whole window, so it goes first; the focus frame goes last and lies over
    // the scan windows.
    DrawPage(dc);
    painter_.UseFont(static_cast<HFONT>(SendMessage(preview_.Window(), WM_GETFONT, 0, 0)));
    painter_.Draw(dc, GetShown(), Areas(), GetSize().cx);
    if (drag_ && drag_->kind == Drag::Draw) {
        const RECT drawn = DrawnArea();
        FrameRect(dc, &drawn, GetStockObject(BLACK_BRUSH));
    }
    DrawFocus(dc);
}

// ---- The mouse

void SDKPrevImgC::PressButton(POINT point, WPARAM keys) {
    SetFocus(preview_.Window());
    if (preview_.IsViewOnly() || drag_) return;
    const Hit hit = FindHit(GetShown(), Areas().GetSelected(), point);
    if (keys & MK_CONTROL) {
        if (SelectBothSides(hit, point)) ShowChange();
        return;
    }
    if (keys & MK_SHIFT) {
        // Drawing needs a definite side: with window 0 selected, which means both, there is only a
        // beep. The second test asks about the side that ReleaseButton will add the window to.
        const bool canDraw = Areas().GetSelected().window != 0 && Areas().CanAddWindow(Areas().NextSide());
        canDraw ? Begin(Drag::Draw, {}, point) : void(MessageBeep(MB_OK));
        return;
    }
    if (hit.kind == Hit::Nothing) return;
    // The handle may belong to the window around the selected part. Begin takes the place from the
    // hit, so that window is resized while the part stays selected.
    if (hit.kind == Hit::Handle) return Begin(Drag::Resize, hit, point);
    if (hit.place != Areas().GetSelected()) {
        Areas().Select(hit.place);
        ShowChange();
    }
    Begin(Drag::Move, hit, point);
}

// With Ctrl, a click on the other side's first window selects both.
bool SDKPrevImgC::SelectBothSides(const Hit& hit, POINT point) {
    const ScanPlace selected = Areas().GetSelected();
    // Window 1 or -1 itself must be selected, not a part of it. From front 1 the other place is
    // -1, and a click within its rectangle selects place 0. The hit serves only to rule out
    // handles.
    if (std::abs(selected.window) != 1 || selected.part || hit.kind == Hit::Handle) return false;
    if (Areas().CountWindows(-selected.window) < 1) return false;
    const RECT other = ViewOf({-selected.window});
    if (!PtInRect(&other, point)) return false;
    Areas().Select({});
    return true;
}

void SDKPrevImgC::Begin(Drag::Kind kind, const Hit& hit, POINT point) {
    if (!Areas().CanChange()) return;
    const RECT area = kind == Drag::Draw ? RECT{} : Areas().GetDots(hit.place, preview_.Scale());
    drag_.emplace(kind, hit.place, hit.edges, point, area, point);
    SetCapture(window_);
}

void SDKPrevImgC::MovePointer(POINT point) {
    preview_.ShowPointer(point);
    if (drag_) return ContinueDrag(point);
    if (preview_.IsViewOnly() || toldError_) return;
    try {
        const ScanPlace selected = Areas().GetSelected();
        SetCursor(LoadCursor(0, CursorOf(FindHit(GetShown(), selected, point), selected)));
    } catch (int code) {
        TellOnce(code, "hitTest", "hitTestSubWindowBorder");
    }
}

void SDKPrevImgC::ContinueDrag(POINT point) {
    if (point == drag_->to) return;
    drag_->to = point;
    if (drag_->kind == Drag::Draw) {
        preview_.MarkArea(DrawnArea());
        return Repaint();
    }
    // emplace first destroys the change of the previous movement, on which Keep was never called,
    // and only then starts the next one.
    drag_->change.emplace(Driver());  // from the beginning: what an area has only passed stays as it was
    const PageScale& scale = preview_.Scale();
    // The distance is taken from the press and applied to the area of that moment, not to the last
    // position, so rounding between pixels and dots doesn't add up.
    const POINT distance = ToPage(POINT{point.x - drag_->from.x, point.y - drag_->from.y}, scale, GetSize());
    const RECT& area = drag_->area;
    if (drag_->kind == Drag::Move) {
        const RECT moved = Moved(area, distance.x, distance.y);
        Areas().SetDots(drag_->place, MovedInside(moved, scale.page), scale, KeepArea::Size);
    } else {
        const POINT least = ToPage(POINT{leastSize, leastSize}, scale, GetSize());
        const RECT resized = Resized(area, drag_->edges, distance, {least.x, least.y}, scale.page);
        Areas().SetDots(drag_->place, resized, scale, KeepArea::Edges);
    }
    preview_.MarkArea(ViewOf(drag_->place));
    Repaint();
}

void SDKPrevImgC::ReleaseButton() {
    if (!drag_) return;
    const bool draws = drag_->kind == Drag::Draw, changed = draws || drag_->change;
    // What is needed from the drag is read before EndDrag destroys it. For a move or resize
    // `drawn` stays empty, its width of 0 is below 8, and no window is added.
    const RECT drawn = draws ? DrawnArea() : RECT{};
    if (drag_->change) drag_->change->Keep();
    EndDrag();
    if (Width(drawn) >= leastSize && Height(drawn) >= leastSize) {
        const PageScale& scale = preview_.Scale();
        Areas().AddWindow(Areas().NextSide(), ToPage(drawn, scale, GetSize()), scale);
    }
    // A drawing counts as a change even when it was too small, because its frame and its marks on
    // the rulers still have to go.
    if (changed) ShowChange();
}

void SDKPrevImgC::UndoDrag() {
    if (!drag_) return;
    EndDrag();
    ShowChange();
}

void SDKPrevImgC::EndDrag() {
    // The order matters: ReleaseCapture sends WM_CAPTURECHANGED at once, which calls
    // ReleaseButton. With the drag already gone that returns; otherwise a drag that is being
    // undone would be kept after all.
    drag_.reset();
    if (GetCapture() == window_) ReleaseCapture();
}

// ---- The keyboard

// Tab leaves the preview behind the last window.
bool SDKPrevImgC::NeedsKey(int key) const {
    return (key == VK_TAB && Areas().HasNext(TabStep())) || (key == VK_ESCAPE && drag_);
}

void SDKPrevImgC::PressKey(int key) {
    if (IsUndo(key)) return UndoDrag();
    const auto selectBeside = [&](int step, Axis axis) {
        Areas().SelectBeside(step, axis);
        ShowChange();
    };
    switch (key) {
        case VK_LEFT: return selectBeside(-1, Horizontal);
        case VK_RIGHT: return selectBeside(1, Horizontal);
        case VK_UP: return selectBeside(-1, Vertical);
        case VK_DOWN: return selectBeside(1, Vertical);
        case VK_TAB: Areas().SelectNext(TabStep()); return ShowChange();
        case VK_INSERT: return IsShiftDown() ? NewPart() : NewWindow();
        case VK_DELETE:
            if (!Areas().CanChange() || !Areas().Delete(Areas().GetSelected())) MessageBeep(MB_OK);
            return ShowChange();
    }
}

void SDKPrevImgC::NewWindow() {
    const ScanPlace selected = Areas().GetSelected();
    constexpr LONG border = 20;  // dots inside the selected one
    const RECT area = Shrunk(Areas().GetDots({selected.window}, preview_.Scale()), border);
    // The tests run from left to right, so AddWindow isn't called when both sides are selected or
    // nothing may change. The new window joins the side of the selected one, while a drawn one
    // goes to NextSide.
    const bool isDone = selected.window != 0 && Areas().CanChange() &&
                        Areas().AddWindow(selected.window > 0 ? 1 : -1, area, preview_.Scale());
    isDone ? ShowChange() : void(MessageBeep(MB_OK));
}

void SDKPrevImgC::NewPart() {
    const bool isDone = Areas().CanChange() && Areas().AddPart(preview_.Scale());
    isDone ? ShowChange() : void(MessageBeep(MB_OK));
}

void SDKPrevImgC::ShowChange() {
    Driver().UpdateControls(false);
    Refresh();
}

// ---- Messages

LRESULT SDKPrevImgC::OnMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT point = Unpacked(lParam);
    switch (message) {
        case WM_PAINT:
            try {
                Paint();
                toldError_ = false;
            } catch (int code) {
                TellOnce(code, "paintWindows", "paintSubWindows");
            }
            return 0;
        case WM_LBUTTONDOWN: return PressButton(point, wParam), 0;
        case WM_MOUSEMOVE: return MovePointer(point), 0;
        case WM_LBUTTONUP: return ReleaseButton(), 0;
        // When another window takes the capture, the drag ends as if the button had been released,
        // and what it changed is kept. After a normal release no drag is left to end.
        case WM_CAPTURECHANGED: return ReleaseButton(), 0;
        case WM_MOUSELEAVE: return preview_.ShowPointer(std::nullopt), 0;
        case WM_SETCURSOR: return TRUE;  // the pointer's movement sets it
        default: return PreviewImage::OnMessage(message, wParam, lParam);
    }
}

}  // namespace

// The image has to live in a shared_ptr, as PreviewPartProc calls shared_from_this on it. Its
// window comes only with Open.
std::shared_ptr<PreviewImage> MakeAreaImage(SDKPreviewC& preview) {
    return std::make_shared<SDKPrevImgC>(preview);
}
