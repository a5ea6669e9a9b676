// Paper, its area, and how it is fed.
#include <cstdlib>

#include "drivers/ruvudaz/settings.h"
#include "kit/driver/glass.h"
#include "kit/module/text.h"

using namespace choice;
using namespace rules;

namespace {

// ---- Scan type: the interface numbers them without gaps

SDKChoiceBaseC InterfaceScanTypes(SDKTagBaseC& tag) {
    // Here 1 is the flatbed, while ScanType uses 2 for it, so the two numberings must not be
    // mixed. Without a flatbed only 1 drops out, and the feeder entries keep their numbers.
    return Model<&ScannerModel::hasFlatbed>(tag) ? List({0, 1, 2, 3, 4}) : List({0, 2, 3, 4});
}

// ---- Windows

// Users set both sides together where the scanner wants it so; settings files and scans have a place for each.
SDKChoiceBaseC Windows(SDKTagBaseC& tag) {
    const bool isOffered = !IsUnrestricted(tag) && !tag.GetDriver().IsScanThread();
    // One-window models offer just 0, both sides together. The scan thread and unrestricted
    // callers get the standard choice even there, so a single side can still be addressed.
    return isOffered && Model<&ScannerModel::hasOneWindow>(tag) ? One(0) : StandardChoice(tag);
}

std::string InterfaceWindowText(SDKTagBaseC&, TagLong window) {
    switch (window) {
        case -1: return Localised("Back");
        case 0: return Localised("Both");
        case 1: return Localised("Front");
        // The sign has already picked the side, so the number is shown without it: 3 gives "Front
        // Window 3" and -2 gives "Back Window 2".
        default: return Localised(window > 0 ? "Front Window %d" : "Back Window %d", {std::abs(window)});
    }
}

// On one-window models Window reads the same as UIWindow; on the others the standard wording
// stays.
std::string WindowText(SDKTagBaseC& tag, TagLong window) {
    return Model<&ScannerModel::hasOneWindow>(tag) ? InterfaceWindowText(tag, window)
                                                   : StandardText(tag, window);
}

// ---- Page size and area

// A cropped page is found on the largest that the scanner takes.
SDKChoiceBaseC PageSizes(SDKTagBaseC& tag) {
    const TextItems sizes = GetPageSizes(tag.GetDriver());
    // The test for an empty list must come before back(), which needs at least one entry.
    if (!IsOn<"Cropping">(tag) || sizes->empty()) return StandardChoice(tag);
    // Taking the last entry as the largest relies on GetPageSizes listing the sizes in rising
    // order.
    return TextList({sizes->back()});
}

SDKChoiceBaseC LongestArea(SDKTagBaseC& tag) {  // 1/1200 inch
    // 14032 is about 11.7 inches and 40800 is 34 inches. Any scan type but Flatbed gets the longer
    // limit, Automatic included.
    return One(Is<"ScanType", scan_type::Flatbed>(tag) ? 14032 : 40800);
}

// Drop-out on the host works on whole bytes of a line.
SDKChoiceBaseC WidestArea(SDKTagBaseC& tag) {
    if (Is<"ScanType", scan_type::Flatbed>(tag)) return One(Driver(tag).Model().flatbedWidth);
    // Held in 64 bits, as is the resolution, so that their product and the later multiplication by
    // 1200 have room.
    const std::int64_t feederWidth = Driver(tag).Model().windowWidth;
    const std::int64_t resolution = tag.Other("XResolution").GetRat().Whole();
    // All four conditions must hold before the width is trimmed; otherwise the feeder's full width
    // is offered.
    const bool isAligned =
        IsBitonal(tag) && IsHostIdle(tag) && IsOn<"ColorDropout">(tag) && !Is<"CroppingArgument", 4>(tag);
    // A resolution of zero would divide by zero below, so it also falls back to the full width.
    if (!isAligned || resolution <= 0) return One(feederWidth);
    // Rounds up to whole bytes of 8 dots, then steps back until the line fits. With 300 dpi and a
    // width of 10200, 2550 dots become 2552, which would need 10208, so 2544 remain.
    std::int64_t dots = (resolution * feederWidth / 1200 + 7) / 8 * 8;
    while (dots * 1200 / resolution > feederWidth) dots -= 8;
    // Back to 1/1200 inch: 2544 dots at 300 dpi give 10176, slightly less than the feeder's 10200.
    return One(dots * 1200 / resolution);
}

bool KnowsOrientation(SDKTagBaseC& tag) {
    return tag.GetDriver().GetCapabilities().orientation;
}

// ---- Feeding and preview

SDKChoiceBaseC PagesToScanAhead(SDKTagBaseC& tag) {
    // A nonzero table entry decides for everybody, unrestricted callers included. With 0 in the
    // table, ordinary callers can choose only 0.
    if (const int most = Driver(tag).Tables().pagesAhead) return Range(0, most);
    return IsUnrestricted(tag) ? StandardChoice(tag) : One(0);
}

void MarkPreviewOld(SDKTagBaseC& tag) {
    // A count rather than a flag, so whoever remembers an earlier number can tell that the zoom
    // has been stored since.
    ++Driver(tag).previewChange;
}

}  // namespace

namespace rules {

// Looks up the current page size by its text and unpacks the ratio packed into that item's flag.
// The result is 0 when the text is not in the list, so callers must be ready for a length of zero.
SDKRatC PageLength(SettingOwner& driver) {
    SDKTagBaseC& pageSize = driver.GetTag(tag::PageSize);
    const SDKChoiceBaseC sizes = pageSize.GetChoice();
    const SDKAsciiChoiceItemC* size = sizes.FindAsciiItem(pageSize.GetAscii());
    return size ? UnpackRatio(size->flag) : 0;
}

bool IsMoreDialogOpen(SDKTagBaseC& tag) {
    // openDialogs holds one bit for each kind of dialog, so this stays true whatever else is open
    // beside it.
    return tag.GetDriver().State().openDialogs & MoreDialog;
}
bool IsPageFree(SDKTagBaseC& tag) {
    return !(tag.GetDriver().State().openDialogs & PreviewDialog);
}

}  // namespace rules

// The table is built on the first call and lives until the program ends, so the span stays valid
// after the return. Functions such as PageSizes are stored in the rows, not called here, which
// lets their answers follow the model and the other settings. DFDetectPaperLength needs both
// DFDetectEnable and DFDetectLengthEnable to be on.
std::span<const Setting> ScanSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "ScanType", .texts = {{0, "Automatic"}, {2, "Flatbed"}, {3, "ADF (Front Side)"}, {4, "ADF (Duplex)"}},
         .companions = {1138}},
        {.name = "UIScanType", .choice = InterfaceScanTypes, .afterStore = SelectScanType,
         .texts = {{0, "Automatic"}, {1, "Flatbed"}, {2, "ADF (Front Side)"}, {3, "ADF (Back Side)"}, {4, "ADF (Duplex)"}}},
        {.name = "ScanAheadMaxPages", .choice = PagesToScanAhead},

        {.name = "UIWindow", .choice = One(0), .text = InterfaceWindowText, .companions = {1146}},
        {.name = "Window", .choice = Windows, .text = WindowText},
        {.name = "SubWindowCount", .keys = {"Window"}},
        {.name = "PageSize", .keys = {"Cropping"}, .choice = PageSizes, .readOnly = IsOn<"Cropping">, .companions = {1140}},
        {.name = "EnableArea", .choice = One(1), .enabled = Not<IsOn<"Cropping">>},  // cropped pages are looked for everywhere
        {.name = "XResolution", .companions = {1139}},
        {.name = "PageOrientation", .help = 274, .companions = {1144}},
        {.name = "FeedOrientation", .enabled = KnowsOrientation, .help = 275, .companions = {1145}},
        {.name = "ImageWidthInch", .store = StoreExtent<Horizontal>},
        {.name = "ImageLengthInch", .store = StoreExtent<Vertical>},
        {.name = "MaxLengthDots", .choice = LongestArea},
        {.name = "MaxWidthDots", .choice = WidestArea},

        {.id = 5780, .name = "PreviewZoom", .choice = Range(-32, 32, 1, 0), .afterStore = MarkPreviewOld},

        {.name = "EnableSleepTimer", .choice = List({0, 1}, 1), .fallback = 1, .enabled = Never},
        {.name = "UISleepTimer", .choice = Range(1, 60, 1, 14), .enabled = IsOn<"EnableSleepTimer">, .saved = true,
         .companions = {1129, 1130, 1131, 1154, 1133}},
        {.name = "SleepTimer", .choice = Range(1, 60, 1, 14), .saved = true},
        {.id = 5368, .name = "DFDetectPaperLength", .choice = Range(0, 2),
         .enabled = All<IsOn<"DFDetectEnable">, IsOn<"DFDetectLengthEnable">>,
         .texts = {{0, "+/- 20mm"}, {1, "+/- 15mm"}, {2, "+/- 10mm"}, {anyOther, ""}}},
        {.id = 5318, .name = "DFDetectThicknessEnable", .choice = List({0, 1}, 1), .fallback = 1, .enabled = IsOn<"DFDetectEnable">},
        {.id = 5319, .name = "DFDetectLengthEnable", .choice = List({0, 1}, 1), .fallback = 1, .enabled = IsOn<"DFDetectEnable">},
        {.id = 5422, .name = "DFDetectAction", .choice = List({0, 1}), .enabled = IsOn<"DFDetectEnable">},
        {.id = 5048, .name = "DFDetectEnable", .choice = List({0, 1}), .companions = {1134, 1135}},
        {.id = 5490, .name = "DFDetectStatus", .choice = Any(0)},

        {.id = 1408, .name = "ScanningSpeed", .choice = List({0, 1}), .enabled = Is<"ScanType", scan_type::Flatbed>,
         .visible = Model<&ScannerModel::hasFlatbed>},

        {.name = "EnableDefault", .choice = List({0, 1}, 1), .enabled = IsPageFree, .readOnly = Never},
        {.name = "UsePrePick", .choice = List({0, 1}, 1), .enabled = Model<&ScannerModel::hasPrePick>, .saved = true},
    };
    // clang-format on
    return settings;
}
