/*
 * Shows one side of a scanned sheet before and after an image function, by having the host work on
 * its stored sheets with options that are set just for the trial. OnOpen learns which sheets there
 * are, sets the scanner's rotation to zero and makes the window with the function's parameters.
 * Process then opens a sheet, sends the trial options, has the images made, puts the scanner's
 * options back and hands the host's images to the two views. A new choice of image, applied
 * parameters and the page's call of Follow lead back to Process. End runs on WM_DESTROY and gives
 * the scanner its rotations back, so the window has to be closed before the object goes.
 */
#include "options/otter/preview.h"

#include <algorithm>

#include "options/otter/image_view.h"
#include "options/otter/resource.h"
#include "options/shared/languages.h"
#include "platform/drawing/rectangles.h"
#include "platform/system/time.h"
#include "platform/window/input.h"

namespace {

// What each function works on.
struct Work {
    LONG SideOptions::*use;  // null: it's always there
    // Which kind of image the left and the right view show. Process also adds imagesAfter to the
    // images asked for, as the page may not have chosen that kind.
    DWORD imagesBefore, imagesAfter;
};
// Process takes the row by the number of the PreviewFunction, so the rows must keep the order of
// that enumeration. Index 5, for example, shows grey before and black and white after, and has no
// switch of its own.
constexpr Work works[] = {{&SideOptions::usesColourFilter, FrontColour, FrontColour},
                          {&SideOptions::usesColourGamma, FrontColour, FrontColour},
                          {&SideOptions::usesKFactors, FrontGrey, FrontGrey},
                          {&SideOptions::usesGreyFilter, FrontGrey, FrontGrey},
                          {&SideOptions::usesGreyGamma, FrontGrey, FrontGrey},
                          {nullptr, FrontGrey, FrontBlackAndWhite},
                          {nullptr, FrontBlackAndWhite, FrontBlackAndWhite}};

// The Front kinds serve for the back too, because the caller has already picked the side's images.
const void* ImageOf(const ParvexPreview::Images& images, DWORD kind) {
    return kind == FrontColour ? images.colour : kind == FrontGrey ? images.grey : images.blackAndWhite;
}

// What the host has answered: without it nobody sees why a preview stays empty.
constexpr char exchangeLine[] = "%-36s   %8d <%ld>";
void Tell(const char* format, std::initializer_list<TextValue> values) {
    constexpr DWORD valueLines = 4;
    LibraryLog().Write(valueLines, format, values);
}

// Any answer but zero is a failure. What the host may have written by then is dropped for a fresh
// record.
ParvexPreviewInfo FindSheets(const Driver& driver) {
    ParvexPreviewInfo info;
    const LONG result = driver.Exchange(SD_RSOD_INFO, 0, GET_VAL, &info);
    Tell(exchangeLine, {"SD_RSOD_INFO (GET)", info.last, result});
    return result ? ParvexPreviewInfo{} : info;
}

void TellColourMode(const Driver& driver) {
    DWORD images = 0;
    const LONG result = driver.Exchange(SD_COLORMODE, 0, GET_VAL, &images);
    Tell("%-36s 0x%08x <%ld>", {"SD_COLORMODE (GET)", images, result});
}

// The host gets the variable's address for SET_VAL too, which is why OnOpen passes a zero made
// anew for each side.
void ExchangeRotation(const Driver& driver, LONG side, ParvexOperation operation, LONG& rotation) {
    const LONG result = driver.Exchange(SD_ROTATION, side, operation, &rotation);
    Tell(exchangeLine, {operation == GET_VAL ? "SD_ROTATION (GET)" : "SD_ROTATION (SET)", rotation, result});
}

}  // namespace

PreviewWindow::PreviewWindow(const ImageScanner& scanner, ImageOptions& options,
                             std::function<void()> changed)
    : OptionDialog(DIALOG_PREVIEW), scanner_(scanner), options_(options), changed_(std::move(changed)) {
    Bind({{PREVIEW_IMAGE, &image_}});
}

PreviewWindow::~PreviewWindow() {
    // Closed here, WM_DESTROY still reaches this class's OnMessage and so End. In the base's
    // destructor the virtual call would no longer come here, and the rotations would stay at zero.
    if (Window()) Close(IDCANCEL);
}

bool PreviewWindow::IsOffered(const Driver& driver) {
    return FindSheets(driver).last > 0;
}

void PreviewWindow::Open(HWND owner, PreviewFunction function) {
    // An open preview must end before OnOpen reads the rotations. Otherwise it would keep the
    // zeros set for the first preview as the scanner's own values.
    if (Window()) Close(IDCANCEL);
    owner_ = owner;
    function_ = function;
    image_ = 0;
    // The dialog's template can only create the views once their window class is known.
    ImageView::Register();
    if (!OptionDialog::Open(owner)) return;
    ShowWindow(Window(), SW_SHOW);
    Process(true);
    OpenParameters();
}

void PreviewWindow::Follow() {
    if (!Window()) return;
    // The pointer needs no check: OnOpen makes the object and End drops it along with the
    // preview's window. Its window may be closed on its own, though.
    if (parameters_->Window()) parameters_->ShowSide(Side());
    Process(false);
}

void PreviewWindow::OnOpen() {
    TellColourMode(scanner_.driver);
    for (const LONG side : {1, 2}) {  // images are shown as they are scanned
        LONG& rotation = rotations_[static_cast<std::size_t>(side) - 1];
        LONG none = 0;
        ExchangeRotation(scanner_.driver, side, GET_VAL, rotation);
        ExchangeRotation(scanner_.driver, side, SET_VAL, none);
    }
    const ParvexPreviewInfo info = FindSheets(scanner_.driver);
    first_ = info.first;
    last_ = info.last;
    std::vector<std::string> images;
    // Front and back alternate, as Side() and Process work out sheet and side from the entry's
    // number alone.
    for (LONG sheet = first_; last_ > 0 && sheet <= last_; ++sheet)
        for (const UINT side : {TEXT_PREVIEW_FRONT, TEXT_PREVIEW_BACK}) images.push_back(Text(side, {sheet}));
    SetChoices(PREVIEW_IMAGE, images);
    ImageView &before = ImageView::In(Window(), PREVIEW_BEFORE),
              &after = ImageView::In(Window(), PREVIEW_AFTER);
    before.SetTwin(&after);
    after.SetTwin(&before);
    // The page is told first, then the preview is made anew from options_, which is the page's own
    // record.
    parameters_ = MakeFunctionWindow(function_, scanner_, options_, [this] {
        changed_();
        Process(false);
    });
    Arrange();
}

// Beside the preview, which moves when there isn't enough room.
void PreviewWindow::OpenParameters() {
    if (!parameters_->Window()) {
        if (!parameters_->Open(owner_)) return;
        const auto move = [](HWND window, LONG x, LONG y) {
            SetWindowPos(window, 0, x, y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
        };
        RECT own, other;
        GetWindowRect(Window(), &own);
        GetWindowRect(parameters_->Window(), &other);
        // With a screen of 1920, parameters 400 wide and a preview of 900 at 800, room is 1520:
        // the preview moves to 620 and the parameters stand at 1520. The inner max keeps clamp's
        // upper bound from falling below 0 when the preview is wider than room; the parameters
        // then overlap it.
        const LONG room = GetSystemMetrics(SM_CXSCREEN) - Width(other);
        move(Window(), std::clamp<LONG>(own.left, 0, std::max<LONG>(room - Width(own), 0)), own.top);
        // Asked again because the preview may just have moved, and its right edge places the other
        // window.
        GetWindowRect(Window(), &own);
        move(parameters_->Window(), std::min(own.right, room), own.top);
        ShowWindow(parameters_->Window(), SW_SHOW);
    }
    parameters_->ShowSide(Side());
    SetForegroundWindow(parameters_->Window());
}

void PreviewWindow::End() {
    // Goes first, so that its callback can't start Process once the rotations are back.
    parameters_.reset();
    TellColourMode(scanner_.driver);
    for (const LONG side : {1, 2})
        ExchangeRotation(scanner_.driver, side, SET_VAL, rotations_[static_cast<std::size_t>(side) - 1]);
}

// The host has the options only as long as it works on the images.
void PreviewWindow::Process(bool fits) {
    // `fits` is true when another image comes up and false when only the options have changed.
    if (last_ <= 0) return;
    const Driver& driver = scanner_.driver;
    const Work& work = works[function_];
    ImageView &viewBefore = ImageView::In(Window(), PREVIEW_BEFORE),
              &viewAfter = ImageView::In(Window(), PREVIEW_AFTER);
    for (ImageView* view : {&viewBefore, &viewAfter})
        view->Show(nullptr, false);  // the host throws them away
    images_ = {};
    // With first_ 3, entry 5 is the back of sheet 5: 3 + 5 / 2 is 5, and 5 % 2 is 1.
    const LONG sheet = first_ + image_ / 2;
    driver.TellingAs(Told::OfPreview).Set(SD_RSOD_IMG_NO, sheet);
    const DWORD start = GetTickCount();
    const LONG opened = driver.Exchange(SD_RSOD_PROCESS, 0, PREVIEW_OPEN, &images_);
    Tell("%-36s   %8ld <%ld> [%ld]", {"SD_RSOD_PROCESS (OPEN)", sheet, opened, GetTickCount() - start});

    // `before` is what the scanner has now and is put back below. `wanted` is a copy, so the
    // switches changed for the trial don't get into the page's options.
    const auto before = std::make_unique<ImageOptions>(), wanted = std::make_unique<ImageOptions>(options_);
    before->Exchange(driver, GET_VAL, scanner_.log);
    SideOptions& side = wanted->sides[Side()];
    // Leaves on just the function being shown, so that the right view has its effect alone. For a
    // row without a switch the five others go off.
    for (const Work& each : works)
        if (each.use) side.*each.use = each.use == work.use;
    if (function_ == Deskew) side.deskew.doDeskew = 1;
    wanted->images |= OfSide(work.imagesAfter, Side());
    wanted->Exchange(driver, SET_VAL, scanner_.log);
    // A sheet that couldn't be opened isn't processed, but the code goes on, as the options sent
    // above still have to be put back.
    const LONG processed = opened ? opened : driver.Exchange(SD_RSOD_PROCESS, 0, PREVIEW_PROCESS, &images_);
    if (!opened) Tell(exchangeLine, {"SD_RSOD_PROCESS (SD_PROCESS)", sheet, processed});

    // Tables can be set only while they are in use.
    const auto tables = std::make_unique<ImageOptions>(*before);
    // `tables` has the old values with the trial's switches. The first exchange puts back a table
    // while its function is still on, the second one the old switches; the other way round, a
    // table that was off before would keep the trial's values.
    for (std::size_t i = 0; i < tables->sides.size(); ++i)
        for (const Work& each : works)
            if (each.use) tables->sides[i].*each.use = wanted->sides[i].*each.use;
    tables->Exchange(driver, SET_VAL, scanner_.log);
    before->Exchange(driver, SET_VAL, scanner_.log);

    // After a failure both views stay empty.
    if (processed) images_ = {};
    const ParvexPreview::Side& images = images_.sides[Side()];
    viewBefore.Show(ImageOf(images.scanned, work.imagesBefore), fits);
    viewAfter.Show(ImageOf(images.processed, work.imagesAfter), fits);
}

void PreviewWindow::OnChange(int) {
    if (parameters_->Window()) parameters_->ShowSide(Side());
    Process(true);
}

void PreviewWindow::OnClick(int control) {
    if (control == PREVIEW_PARAMETERS) OpenParameters();
}

bool PreviewWindow::OnMessage(UINT message, WPARAM, LPARAM lParam, LRESULT&) {
    constexpr POINT smallest = {450, 350};
    switch (message) {
        case WM_SIZE: Arrange(); return true;
        case WM_GETMINMAXINFO: reinterpret_cast<MINMAXINFO*>(lParam)->ptMinTrackSize = smallest; return true;
        // The answer false leaves the message to the base class as well.
        case WM_DESTROY: End(); return false;
        default: return false;
    }
}

void PreviewWindow::Arrange() {
    constexpr int bar = 35, gap = 5, lineHeight = 25, buttonWidth = 80;
    RECT area;
    GetClientRect(Window(), &area);
    // A client area of 600 by 400 gives two views of 300 by 365, with the list and the button at
    // 370. The right view takes what is left of the width, so 601 is split into 300 and 301.
    const int half = area.right / 2, top = area.bottom - bar + gap;
    const auto place = [&](int control, int x, int y, int width, int height) {
        SetWindowPos(Item(control), 0, x, y, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
    };
    place(PREVIEW_BEFORE, 0, 0, half, area.bottom - bar);
    place(PREVIEW_AFTER, half, 0, area.right - half, area.bottom - bar);
    place(PREVIEW_IMAGE, gap, top, half - 2 * gap, lineHeight);
    place(PREVIEW_PARAMETERS, half + gap, top, buttonWidth, lineHeight);
}
