/*
 * Holds a scanned page in memory and answers previews that ask for its size, resolution or
 * picture. ScanPreview fills the page, and InstallPreviewCallback registers Answer with the
 * address of `preview_`, which comes back with each request. OpenView must succeed before values
 * reach the view's tag set; zoom and origin are kept here as well, because Paint calculates with
 * them. Sizes and painting refer to the processed page if there is one, else to the scanned one.
 */
#include "drivers/ruvudaz/imaging/preview_page.h"

#include <algorithm>
#include <atomic>
#include <string>

#include "drivers/ruvudaz/driver.h"
#include "kit/driver/own_scan.h"
#include "kit/module/text.h"
#include "kit/preview/page_source.h"
#include "kit/preview/preview_update.h"
#include "platform/drawing/gdi.h"
#include "platform/system/machine.h"
#include "platform/window/dialog.h"
#include "platform/window/wait_cursor.h"
#include "runtime/errors.h"

// ---- What previews ask

void PreviewPage::OpenView() {
    // A second Open would otherwise overwrite the handle of the first tag set and leak it.
    CloseView();
    if (LW1_OpenTagSet(&view_) < 0) return;
    // A zoom of 0 has a low word of 0, for which Paint's scaling answers 0, until the preview sets
    // a real one.
    SetValue(PageZoom, 0);
    SetValue(view::Quality, 4);
    SetValue(view::Fit, 1);
}

void PreviewPage::CloseView() {
    // The handle is cleared as it is handed over, so closing again, as the destructor may, does
    // nothing.
    if (view_) LW1_ReleaseTagSet(std::exchange(view_, 0));
}

LRESULT PreviewPage::Answer(WPARAM request, LPARAM parameter, LPARAM user) {
    // The low word of `request` selects the operation; the high word is the tag that GetValue and
    // SetValue work on.
    auto& page = *reinterpret_cast<PreviewPage*>(user);
    const int value = HIWORD(request);
    switch (static_cast<PageRequest>(LOWORD(request))) {
        case PageRequest::Open: page.OpenView(); return 0;
        case PageRequest::Close: page.CloseView(); return 0;
        case PageRequest::GetValue: return page.GetValue(value, *reinterpret_cast<Rational*>(parameter));
        case PageRequest::SetValue: return page.SetValue(value, static_cast<LONG>(parameter));
        case PageRequest::Paint: return page.Paint(*reinterpret_cast<PagePaint*>(parameter));
        default: return error::UnknownRequest;
    }
}

LRESULT PreviewPage::GetValue(int tag, Rational& value) const {
    LONG word = 0;
    switch (tag) {
        case tag::ImageWidth:
        case tag::ImageLength:
            if (const ResultWord result = LW1_GetPageTag(Shown(), tag, &word); result < 0) return result;
            value = {word, 1};
            return 0;
        case tag::XResolution:
        case tag::YResolution:
            if (const ResultWord result = LW1_GetPageTag(Shown(), tag, &word); result < 0) return result;
            // Both parts come packed in one word, the numerator in the low half: 0x000100C8 is
            // 200/1.
            value = {LOWORD(word), HIWORD(word)};
            return 0;
        default: return error::NoTag;
    }
}

LRESULT PreviewPage::SetValue(int tag, LONG value) {
    switch (tag) {
        case PageZoom: zoom_ = static_cast<DWORD>(value); break;
        case tag::XPosition: origin_.x = value; break;
        case tag::YPosition: origin_.y = value; break;
        default: break;
    }
    // Every tag goes on to the view, also those that were copied above, so that Paint and the view
    // agree.
    return LW1_SetTagSetValue(view_, tag, 0, 1, value);
}

// A page may be smaller than the paper that is chosen: the glass is, for one. It begins where the paper does all the same.
LRESULT PreviewPage::Paint(const PagePaint& request) const {
    const RECT& area = request.area;
    // Turns preview dots into page dots. With 100 in the zoom's low word and 400 in its high word,
    // 50 dots show 200 of the page. A length other than 0 stays at least 1, and a low word of 0
    // never gets to the division.
    const auto inPage = [&](LONG shown) {
        return LOWORD(zoom_) && shown ? std::max<LONG>(MulDiv(shown, HIWORD(zoom_), LOWORD(zoom_)), 1) : 0;
    };
    // Shortens the drawn length where the page ends before the area does. If 300 dots want 600 of
    // the page, but only 400 are left after `begin`, 200 dots are drawn.
    const auto filled = [&](LONG room, LONG begin, int sizeTag) {
        Rational size;
        GetValue(sizeTag, size);
        const LONG wanted = inPage(room), left = size.numerator - begin;
        return left < wanted ? MulDiv(room, left, wanted) : room;
    };
    const POINT begin{inPage(origin_.x), inPage(origin_.y)};
    const LONG width = filled(area.right - area.left, begin.x, tag::ImageWidth),
               height = filled(area.bottom - area.top, begin.y, tag::ImageLength);
    // The whole area is painted first, since the page may cover only part of it.
    FillRect(request.dc, &area, GetSysColorBrush(COLOR_APPWORKSPACE));
    // The page's extent is calculated from the shortened width and height, so that both sides of
    // the copy keep one scale.
    return LW1_PaintPage(Shown(), view_, request.dc, area.left, area.top, width, height, begin.x, begin.y,
                         inPage(width), inPage(height), GetSysColor(COLOR_APPWORKSPACE));
}

// ---- The driver's part

namespace {

// A preview wants the whole sheet, quickly, and leaves it as it is. It comes from where the next scan takes it, or an area
// would be drawn over something else; of both sides, the front is shown.
void SelectWholeSheet(RuvudazDriverC& driver) {
    constexpr int mostDotsPerInch = 200;
    if (SDKTagBaseC& type = driver.GetTag(tag::ScanType); type.GetLong() == scan_type::Duplex)
        type.SetLong(0, scan_type::Feeder);
    for (const char* name : {"Window", "XPosition", "YPosition", "ManualFeed", "ScanAhead",
                             "EndorserStringEnable", "OverscanEnable", "DetectPageLength"})
        driver.GetTagByName(name).SetLong(0, 0);
    driver.GetTag(tag::Compression).SetLong(0, compression::None);  // previews show dots
    SDKTagBaseC& resolution = driver.GetTag(tag::XResolution);
    // Only ever lowers the resolution: 300 becomes 200, while 150 stays.
    if (SDKRatC(mostDotsPerInch) < resolution.GetRat()) resolution.SetRat(0, mostDotsPerInch);
    driver.GetTag(tag::ImageWidth).SetLong(0, driver.GetAxisLimits(Horizontal).maximum);
    driver.GetTag(tag::ImageLength).SetLong(0, driver.GetAxisLimits(Vertical).maximum);
}

// A failure in opening or linking the collector skips the scan and is the answer. The collector
// has to live until ScanInto returns, which works with its record.
ResultWord ScanIntoMemory(SDKDriverBaseC& driver, HANDLE page) {
    OpenModule collector;
    ResultWord result = collector.Open("QELMOSKA");
    if (result >= 0) result = LW1_LinkModule(&collector.record, 0, static_cast<LPARAM>(page));
    return result < 0 ? result : ScanInto(driver, collector.record);
}

}  // namespace

bool RuvudazDriverC::InstallPreviewCallback() {
    // Without a scanned page there would be nothing to answer with, so no callback is set.
    return preview_.scanned && Answer(message::SetCallback, reinterpret_cast<WPARAM>(&PreviewPage::Answer),
                                      reinterpret_cast<LPARAM>(&preview_)) >= 0;
}

void RuvudazDriverC::RemovePreviewCallback() {
    // The callback may be an application's own; only one that carries this preview's address is
    // forgotten.
    if (GetCallbackUser() == reinterpret_cast<LPARAM>(&preview_)) ForgetCallback();
    preview_.Drop();
}

int RuvudazDriverC::ScanPreview() {
    const WaitCursor wait;
    // The old page goes first, so a scan that fails leaves no page rather than an outdated one.
    preview_.Drop();
    HANDLE page = 0;
    ResultWord result = LW1_OpenPage(&page);
    RuntimePage scanned(page);
    if (result >= 0) {
        const SettingsChange undone(*this);
        SelectWholeSheet(*this);
        // While this is set, AddStages removes all stages and PostRureZevParameters sends no note,
        // so the page arrives as it was scanned.
        preview_.isScanning = true;
        result = ScanIntoMemory(*this, page);
        preview_.isScanning = false;
    }
    if (ShowRuntimeError(block, result) < 0) return 0;
    preview_.scanned = std::move(scanned);
    // A callback that is set already keeps its place.
    if (!HasCallback()) InstallPreviewCallback();
    const auto shown = static_cast<int>(SDKUpdatePreviewFunc(this, 0));
    if (!Scan().IsFlatbed())
        MessageBox(dialogWindow,
                   Localised("Put the sheet back into the feeder, or it will be missing later.").c_str(),
                   WindowText(dialogWindow).c_str(), MB_ICONINFORMATION);
    return shown;
}

void RuvudazDriverC::OnDialogTimer() {
    // Pending changes stay noted while there is no page or a scan is running; a later tick takes
    // care of them.
    if (!preview_.scanned || !dialogs.pendingChanges || IsScanning()) return;
    const WaitCursor wait;
    // Cleared before the update, so that a change noted during it isn't lost.
    dialogs.pendingChanges = 0;
    SDKUpdatePreviewFunc(this, 0);
}

int ShowRuntimeError(const ModuleRecord* module, ResultWord result) {
    static std::atomic<bool> isShown = false;
    if (result >= 0) return 0;
    const int number = ErrorNumber(result);
    // Testing and setting are one step, so of two threads only one shows a box. The box also runs
    // a message loop, from which this function can be entered again; that call gets just the
    // number.
    if (isShown.exchange(true)) return number;
    char text[maximumErrorText] = "";
    LW1_GetErrorText(0, module, result, text, sizeof(text));
    MessageBox(0, (std::string(text) + " (" + std::to_string(number) + ")").c_str(),
               Localised("OSKA Error").c_str(), MB_OK);
    isShown = false;
    return number;
}
