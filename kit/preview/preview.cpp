/*
 * Builds the image and the rulers of a preview control, lays them out and keeps them in step with
 * the settings. OnCreated measures the control and the dialog before anything is resized, and
 * later layouts go by those measures. Update then lays out, takes a snapshot of what the parts
 * show, and refreshes them only if it differs from the last one. Without an image, as in a dialog
 * that shows no preview, Update does nothing and no keys are asked for.
 */
#include "kit/preview/preview.h"

#include "kit/dialogs/control_classes.h"
#include "kit/dialogs/dialog_engine.h"
#include "kit/preview/image.h"
#include "kit/preview/layout.h"
#include "kit/preview/ruler.h"
#include "platform/window/painting.h"

namespace {

constexpr LONG rulerSize = 24;
enum Ruler { Beside, Above };

RECT PlaceOf(HWND window) {
    RECT place;
    GetWindowRect(window, &place);
    return place;
}

SIZE GetWorkArea() {
    RECT area;
    // Right and bottom, not width and height, because the layout compares positions on the screen.
    // With a bar of 60 pixels at the left of a screen 1920 wide, the answer is still 1920.
    if (SystemParametersInfo(SPI_GETWORKAREA, 0, &area, 0)) return {area.right, area.bottom};
    return {GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
}

}  // namespace

SDKPreviewC::SDKPreviewC(const ControlOrigin& origin) : SDKCustCtrlC(origin), areas_(driver_) {}

SDKPreviewC::~SDKPreviewC() = default;

// "0" has no rulers, "1,1" is only for looking at.
void SDKPreviewC::ParseText(const std::string& text) {
    // "1" gives rulers and allows changes, "0,1" gives neither. An empty text has no rulers but
    // allows changes.
    hasRulers_ = !text.empty() && text != "0" && !text.starts_with("0,");
    isViewOnly_ = text.starts_with("0,1") || text.starts_with("1,1");
}

void SDKPreviewC::OnCreated() {
    const HWND dialog = GetParent(window_);
    const RECT control = PlaceOf(window_), around = PlaceOf(dialog);
    room_ = SizeOf(control);
    leastDialogHeight_ = Height(around);
    fillsRightSide_ = FillsRightSide(control, around, GetSystemMetrics(SM_CYCAPTION));

    if (!(driver_.State().dialogFlags & DialogShowsPreview)) {
        ShowWindow(window_, SW_HIDE);
        // The dialog is cut off where the hidden control begins, or its right side would stay
        // empty.
        if (fillsRightSide_)
            SetWindowPos(dialog, 0, 0, 0, control.left - around.left, Height(around),
                         SWP_NOMOVE | SWP_NOZORDER);
        return;
    }
    const std::shared_ptr<PreviewImage> image = MakeImage();
    image->Open({0, 0, 1, 1});
    if (hasRulers_) {
        for (auto& ruler : rulers_) {
            ruler = std::make_shared<SDKRulerC>(*this);
            ruler->Create("SDKRuler", WS_BORDER, {0, 0, 1, 1});
        }
    }
    // Set last: opening the image can fail or send messages, and Update and OnMessage take image_
    // as the sign that the parts are there.
    image_ = image;
}

std::shared_ptr<PreviewImage> SDKPreviewC::MakeImage() {
    return MakeAreaImage(*this);
}

std::shared_ptr<PreviewImage> SDKUpdateC::MakeImage() {
    return MakeUpdateImage(*this);
}

void SDKPreviewC::OnDestroy() {
    image_.reset();
    rulers_ = {};
}

// ---- Size

void SDKPreviewC::LayOut() {
    // Comes before all else, since the page's size decides the layout and TakeSnapshot measures
    // the areas with this scale.
    scale_ = areas_.GetScale();
    const LONG ruler = hasRulers_ ? rulerSize : 0;
    if (!fillsRightSide_) return PlaceParts(FitImage(scale_.page, {room_.cx - ruler, room_.cy - ruler}));

    const HWND dialog = GetParent(window_);
    const RECT control = PlaceOf(window_), before = PlaceOf(dialog);
    const auto [image, after] = LayOutDialog({.dialog = before,
                                              .leastHeight = leastDialogHeight_,
                                              .control = {control.left, control.top},
                                              .ruler = ruler,
                                              .page = scale_.page,
                                              .screen = GetWorkArea()});
    PlaceParts(image);
    if (after != before)
        SetWindowPos(dialog, 0, 0, 0, Width(after), Height(after),
                     SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void SDKPreviewC::PlaceParts(SIZE image) {
    const LONG ruler = hasRulers_ ? rulerSize : 0;
    // With rulers, an image of 400 by 600 makes the control 424 by 624, and the image begins at
    // 24, 24.
    const RECT all{0, 0, ruler + image.cx, ruler + image.cy};
    if (SizeOf(PlaceOf(window_)) != SizeOf(all))
        SetWindowPos(window_, 0, 0, 0, all.right, all.bottom, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    image_->Place({ruler, ruler, all.right, all.bottom});
    if (!hasRulers_) return;
    rulers_[Beside]->Place({0, ruler, ruler, all.bottom});
    rulers_[Above]->Place({ruler, 0, all.right, ruler});
}

SIZE SDKPreviewC::ImageSize() const {
    return SizeOf(PlaceOf(image_->Window()));
}

// ---- Keeping up with the settings

void SDKPreviewC::Update() {
    if (!image_) return;
    Attempt(driver_, [this] {
        LayOut();
        Snapshot now = TakeSnapshot();
        // A refresh makes the callback draw the whole page again, so a call that finds nothing new
        // ends here.
        if (now == shown_) return;
        shown_ = std::move(now);
        for (const auto& ruler : rulers_)
            if (ruler) ruler->Refresh();
        image_->Refresh();
    });
}

// Whatever the image or the rulers come to depend on has to be in here, or Update would not notice
// when it changes.
SDKPreviewC::Snapshot SDKPreviewC::TakeSnapshot() {
    Snapshot now{.selected = areas_.GetSelected()};
    for (const ScanPlace& place : areas_.GetShown())
        now.areas.push_back({place, areas_.GetDots(place, scale_)});
    now.scale = scale_;
    now.mostWidth = driver_.GetTagByName("ImageWidthInch").GetChoice().GetRatItem(RangeMaximum);
    now.mostLength = driver_.GetTagByName("ImageLengthInch").GetChoice().GetRatItem(RangeMaximum);
    now.dialog = PlaceOf(GetParent(window_));
    now.change = driver_.previewChange;
    now.callbackUser = driver_.GetCallbackUser();
    now.unit = driver_.GetTagLong("Units");
    now.snaps = driver_.GetTagLong("SnapCoords");
    return now;
}

void SDKPreviewC::ShowPointer(std::optional<POINT> point) const {
    for (const auto& ruler : rulers_)
        if (ruler) ruler->SetCrosshair(point);
}

void SDKPreviewC::MarkArea(const RECT& area) const {
    for (const auto& ruler : rulers_)
        if (ruler) ruler->SetMarks(area);
}

// ---- The keyboard

// Keys that the image has no use for now are the dialog's, or nobody would get out of here without a mouse.
UINT SDKPreviewC::WantedKeys(const MSG* key) const {
    // Without a message the question is a general one, and all keys are claimed. With one, Tab is
    // claimed only while there is a window to go to: on the last window it moves on to the
    // dialog's next control.
    if (!key) return DLGC_WANTARROWS | DLGC_WANTTAB | DLGC_WANTALLKEYS | DLGC_WANTCHARS;
    const bool isWanted = key->message == WM_KEYDOWN && image_->NeedsKey(static_cast<int>(key->wParam));
    return DLGC_WANTARROWS | DLGC_WANTCHARS | (isWanted ? DLGC_WANTMESSAGE : 0);
}

LRESULT SDKPreviewC::OnMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    // A preview that is only for looking at claims no keys, so the dialog treats it like a control
    // without a keyboard.
    const bool listens = image_ && !isViewOnly_;
    switch (message) {
        case WM_GETDLGCODE: return listens ? WantedKeys(reinterpret_cast<const MSG*>(lParam)) : 0;
        case WM_KEYDOWN:
        case WM_SYSKEYDOWN:
            if (listens) image_->PressKey(static_cast<int>(wParam));
            break;
        // Both focus messages repaint the image, since DrawFocus draws its frame only while the
        // control has the focus. Losing it also takes the crosshair off the rulers.
        case WM_KILLFOCUS: ShowPointer(std::nullopt); [[fallthrough]];
        case WM_SETFOCUS:
            if (image_) image_->Repaint();
            break;
    }
    return SDKCustCtrlC::OnMessage(message, wParam, lParam);
}

const ControlFactory MakePreview = MakeControl<SDKPreviewC>;
const ControlFactory MakeUpdate = MakeControl<SDKUpdateC>;
