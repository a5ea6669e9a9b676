// The image-processing dialogs: each mode shows the groups of controls that it knows, one below the other.
#include <atomic>
#include <span>

#include "drivers/ruvudaz/driver.h"
#include "kit/dialogs/button_functions.h"
#include "kit/preview/preview_update.h"
#include "platform/window/dialog.h"
#include "platform/window/window.h"
#include "runtime/lw1.h"

namespace {

// ---- Layout. Numbers of controls in the template, and of texts in the string table

constexpr int firstAnchor = 1078;  // a hidden line under the mode

// A control number of 0 means that there is none: PlaceGroup stops at the first such part.
struct Part {
    int control = 0;
    int label = 0;  // 0: as it is
};
struct Group {
    Part box{};
    std::array<Part, 4> parts{};  // beside each other
};
// A right group whose box is 0 is left out, and the left one then has the row to itself.
struct GroupRow {
    Group left{};
    Group right{};
};

constexpr Group penFilter{{1079}, {{{1080}}}};
constexpr Group filter{{1081}, {{{1082}}}};
constexpr Group gradation{{1083}, {{{1084}}}};
constexpr Group noise{{1085}, {{{1152}}}};
constexpr Group table{{1120}, {{{1121}}}};
constexpr Group smoothing{{1122}, {{{1123}}}};
constexpr Group dither{{1124}, {{{1125}}}};
constexpr Group baseDither{{1126}, {{{1127}}}};
constexpr Group outline{{1106}, {{{1110, 1015}, {1112}, {1111, 1014}, {1113}}}};
// Contrast and sensitivity are the same controls under different labels, and so are brightness and
// threshold. A layout may hold only one of each pair, or the second would move and rename the
// first.
constexpr Group contrast{{1094, 1002}, {{{1098, 1004}, {1114}, {1099, 1005}, {1115}}}};
constexpr Group sensitivity{{1094, 1001}, {{{1098, 1008}, {1114}, {1099, 1009}, {1115}}}};
constexpr Group brightness{{1088, 1003}, {{{1092, 1006}, {1116}, {1093, 1007}, {1117}}}};
constexpr Group threshold{{1088, 1000}, {{{1092, 1006}, {1116}, {1093, 1007}, {1117}}}};

// Rows go from top to bottom. Two groups in one pair of braces stand side by side.
constexpr GroupRow fixedThreshold[] = {{filter}, {threshold}};
constexpr GroupRow thresholdForText[] = {{penFilter, gradation}, {table, smoothing}, {noise}};
constexpr GroupRow thresholdForForms[] = {{filter}, {sensitivity}, {threshold}};
constexpr GroupRow halftoneByDither[] = {{filter, dither}, {outline}, {contrast}, {brightness}};
constexpr GroupRow halftoneByError[] = {{filter}, {outline}, {contrast}, {brightness}};
constexpr GroupRow halftoneAtRandom[] = {{filter, baseDither}, {outline}, {contrast}, {brightness}};

// Modes other than 4 to 9 get an empty layout, with which Place() moves nothing.
std::span<const GroupRow> LayoutOf(TagLong mode) {
    switch (mode) {
        case 4: return fixedThreshold;
        case 5: return thresholdForText;
        case 6: return thresholdForForms;
        case 7: return halftoneByDither;
        case 8: return halftoneByError;
        case 9: return halftoneAtRandom;
        default: return {};
    }
}

// One pass over the dialog. Positions are read back from controls that have already been moved,
// and last_ is the control placed most recently, so the order of the calls decides both the place
// and the Tab order.
class Arrangement {
  public:
    explicit Arrangement(HWND dialog) : dialog_(dialog), last_(GetDlgItem(dialog, firstAnchor)) {}

    // Each row hangs 4 below the left box of the row before, whatever the height of the right one.
    // If the anchor ends at 50 and the first left box is 40 high, that box covers 54 to 94 and the
    // next row starts at 98.
    void Place(std::span<const GroupRow> rows) {
        constexpr int gap = 4, betweenGroups = 6;
        int anchor = firstAnchor;
        for (const GroupRow& row : rows) {
            const RECT above = AreaOf(anchor);
            PlaceGroup(row.left, {above.left, above.bottom + gap});
            anchor = row.left.box.control;
            // Read only after the left group has been placed, since the right box takes its top
            // and its distance from there.
            const RECT beside = AreaOf(anchor);
            if (row.right.box.control) PlaceGroup(row.right, {beside.right + betweenGroups, beside.top});
        }
    }

  private:
    RECT AreaOf(int control) const {
        RECT area{};
        if (const HWND window = GetDlgItem(dialog_, control)) GetWindowRect(window, &area);
        // GetWindowRect answers in screen coordinates, but SetWindowPos wants those of the
        // dialog's client area. The rectangle is converted as its two corner points.
        MapWindowPoints(0, dialog_, reinterpret_cast<POINT*>(&area), 2);
        return area;
    }

    // The parts start inside the box and run to the right, each 4 behind the edge of the one
    // before. With the box at (10, 100) the first part is at (22, 120); if it is 50 wide, the
    // second starts at 76.
    void PlaceGroup(const Group& group, POINT place) {
        constexpr POINT inside{12, 20};
        constexpr int gap = 4;
        PlacePart(group.box, place);
        place = {place.x + inside.x, place.y + inside.y};
        for (const Part& part : group.parts) {
            if (!part.control) break;
            PlacePart(part, place);
            place.x = AreaOf(part.control).right + gap;
        }
    }

    // The Tab key goes from one to the next as they are placed.
    void PlacePart(const Part& part, POINT place) {
        const HWND window = GetDlgItem(dialog_, part.control);
        // A control that the dialog lacks is passed over, and last_ stays, so the Tab order closes
        // up around it.
        if (!window) return;
        const std::string label = part.label ? LocalisedText(part.label) : "";
        // Controls shared by several modes get their label here. Text that is already right isn't
        // set again, which spares a redraw.
        if (!label.empty() && WindowText(window) != label) SetWindowText(window, label.c_str());
        // Inserting behind last_ is what sets the Tab order, so SWP_NOZORDER must not be added to
        // the flags.
        SetWindowPos(window, last_, place.x, place.y, 0, 0, SWP_NOSIZE | SWP_NOACTIVATE);
        last_ = window;
    }

    const HWND dialog_;
    HWND last_;
};

// ---- The runtime knows whether anybody processes images

std::atomic<int> noticeUsers = 0;

// Only the first user begins and only the last one ends, so overlapping users are told to the
// runtime once. Each acquire needs exactly one release.
void IpNoticeAcquire() {
    if (noticeUsers++ == 0) LW1_BeginImageProcessing();
}
void IpNoticeRelease() {
    if (--noticeUsers == 0) LW1_EndImageProcessing();
}

// ---- The preview's button

ResultWord ScanForArea(SDKHandleBlock* block, HWND, int) {
    RuvudazDriverC& driver = Ruvudaz(static_cast<SDKDriverBaseC*>(block->driver));
    driver.RemovePreviewCallback();
    return driver.ScanPreview();
}

// Once the dialog has ended, dialogs.preview is 0 and a late press of the button does nothing.
ResultWord PreviewButtonCallback(SDKHandleBlock* block, HWND window, int flags) {
    const RuvudazDriverC& driver = Ruvudaz(static_cast<SDKDriverBaseC*>(block->driver));
    return driver.dialogs.preview ? ScanForArea(block, window, flags) : 0;
}

}  // namespace

// A mode without a layout, such as 10, still answers 0, although nothing moves.
int RuvudazDriverC::ArrangeIpcControls() {
    const TagLong mode = GetTagLong("DTCSelection");
    if (mode == 0 || !dialogs.preview) return -1;
    Arrangement(dialogs.preview).Place(LayoutOf(mode));
    return 0;
}

static LRESULT ProcessingStart(SDKDriverBaseC* driver, LPARAM dialog) {
    // The window must be noted first: ArrangeIpcControls() gives up without it.
    Ruvudaz(driver).dialogs.preview = static_cast<HWND>(dialog);
    driver->State().openDialogs |= PreviewDialog;
    Ruvudaz(driver).ArrangeIpcControls();
    return 0;
}

// Forgets the window before the inner handler runs, so that nothing arranges controls of a dialog
// that is going away.
static void EndProcessing(SDKDriverBaseC* driver) {
    Ruvudaz(driver).dialogs.preview = 0;
    driver->State().openDialogs &= ~PreviewDialog;
}
static LRESULT ProcessingExit(SDKDriverBaseC* driver, LPARAM dialog) {
    EndProcessing(driver);
    return InnerExit(driver, dialog);
}
static LRESULT ProcessingCancel(SDKDriverBaseC* driver, LPARAM dialog) {
    EndProcessing(driver);
    return InnerCancel(driver, dialog);
}

// Does what the plain processing dialog does, after putting its own callback in place. The outer
// one must be read before it is overwritten, because EndPreview() puts it back.
LRESULT PreviewStart(SDKDriverBaseC* driver, LPARAM dialog) {
    IpNoticeAcquire();
    SDKTagBaseC& callback = driver->GetTagByName("PreviewCallback");
    Ruvudaz(driver).dialogs.outerPreviewCallback = callback.GetLong();
    callback.SetLong(0, reinterpret_cast<TagLong>(&PreviewButtonCallback));
    return ProcessingStart(driver, dialog);
}

// Undoes PreviewStart(). Exit and cancel both come through here, which keeps the count of notice
// users balanced.
static void EndPreview(SDKDriverBaseC* driver) {
    driver->GetTagByName("PreviewCallback").SetLong(0, Ruvudaz(driver).dialogs.outerPreviewCallback);
    driver->RemovePreviewCallback();
    IpNoticeRelease();
}
static LRESULT PreviewExit(SDKDriverBaseC* driver, LPARAM dialog) {
    EndPreview(driver);
    return ProcessingExit(driver, dialog);
}
static LRESULT PreviewCancel(SDKDriverBaseC* driver, LPARAM dialog) {
    EndPreview(driver);
    return ProcessingCancel(driver, dialog);
}

static LRESULT UpdatePreview(SDKDriverBaseC* driver, LPARAM window) {
    if (!driver->GetTagLong("PreviewCallback")) return 0;  // there is no preview
    // The update covers whatever was waiting, so nothing is left pending.
    Ruvudaz(driver).dialogs.pendingChanges = 0;
    // A page that has been scanned is processed again; without one, a page has to be scanned
    // first.
    return driver->GetPreviewPage() ? SDKUpdatePreviewFunc(driver, window) : Ruvudaz(driver).ScanPreview();
}

static LRESULT PreviewReset(SDKDriverBaseC* driver, LPARAM) {
    // The method itself, "DTCSelection", is not among these, so this reset keeps the mode and the
    // layout. ProcessingReset() resets it as well.
    for (const char* name : {"DTCEmphasis", "Outline", "ThresholdTracking", "DTCImageType", "DTCGradation",
                             "DTCSmoothing", "DTCFilter", "DTCBrightness", "DTCThreshold", "DTCContrast",
                             "Sensitivity", "OrrinPatch", "PreviewZoom"})
        driver->GetTagByName(name).ResetAllCells();
    ++driver->previewChange;
    driver->UpdateControls(true);
    return 0;
}

// To the first method, too, whose groups the dialog then shows.
LRESULT ProcessingReset(SDKDriverBaseC* driver, LPARAM dialog) {
    for (const char* name : {"DTCHalftone", "DTCSelection"}) driver->GetTagByName(name).ResetAllCells();
    SDKTagBaseC& method = driver->GetTagByName("DTCSelection");
    // Read after the reset, so this sets the method that the reset has left, not the one the user
    // had chosen.
    method.SetLong(0, method.GetLong());
    return PreviewReset(driver, dialog);
}

// ---- The scan area. Where the application has no preview of its own, the driver scans one

static LRESULT AreaStart(SDKDriverBaseC* driver, LPARAM) {
    // Only an empty place is filled; a callback of the application's own stays and serves the
    // button.
    SDKTagBaseC& callback = driver->GetTagByName("PreviewCallback");
    if (callback.GetLong() == 0) callback.SetLong(0, reinterpret_cast<TagLong>(&ScanForArea));
    return 0;
}

static void EndArea(SDKDriverBaseC* driver) {
    SDKTagBaseC& callback = driver->GetTagByName("PreviewCallback");
    // The address tells whether AreaStart() installed the callback. Another one belongs to
    // somebody else and must outlive this dialog.
    if (callback.GetLong() != reinterpret_cast<TagLong>(&ScanForArea)) return;
    callback.SetLong(0, 0);
    driver->RemovePreviewCallback();
}
static LRESULT AreaExit(SDKDriverBaseC* driver, LPARAM dialog) {
    EndArea(driver);
    return InnerExit(driver, dialog);
}
static LRESULT AreaCancel(SDKDriverBaseC* driver, LPARAM dialog) {
    EndArea(driver);
    return InnerCancel(driver, dialog);
}

// The part after the last underscore says when a dialog's handler runs. The last two entries have
// no such ending and belong to buttons.
ExportTable ProcessingDialogs() {
    return {
        {"AREADIALOG_start", AreaStart},
        {"AREADIALOG_exit", AreaExit},
        {"AREADIALOG_exitcancel", AreaCancel},
        {"DLG_RUREZEV_start", ProcessingStart},
        {"DLG_RUREZEV_exit", ProcessingExit},
        {"DLG_RUREZEV_exitcancel", ProcessingCancel},
        {"DLG_PREVIEW_start", PreviewStart},
        {"DLG_PREVIEW_exit", PreviewExit},
        {"DLG_PREVIEW_exitcancel", PreviewCancel},
        {"SDKUpdatePreviewFuncPush", UpdatePreview},
        {"PreviewReset", PreviewReset},
    };
}
