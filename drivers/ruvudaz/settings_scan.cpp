// Rules of the settings for paper and area.
#include <cstdlib>

#include "drivers/ruvudaz/settings.h"
#include "kit/module/text.h"

using namespace choice;

namespace rules {

// ---- Scan type: the interface numbers them without gaps

SDKChoiceBaseC InterfaceScanTypes(SDKTagBaseC& tag) {
    return Driver(tag).Model().hasFlatbed ? List({0, 1, 2, 3, 4}) : List({0, 2, 3, 4});
}

// ---- Windows

// Users set both sides together where the scanner wants it so; settings files and scans have a place for each.
SDKChoiceBaseC Windows(SDKTagBaseC& tag) {
    const bool isOffered = !IsUnrestricted(tag) && !tag.GetDriver().IsScanThread();
    return isOffered && Driver(tag).Model().hasOneWindow ? One(0) : StandardChoice(tag);
}

std::string InterfaceWindowText(SDKTagBaseC&, TagLong window) {
    switch (window) {
        case -1: return Localised("Back");
        case 0: return Localised("Both");
        case 1: return Localised("Front");
        default: return Localised(window > 0 ? "Front Window %d" : "Back Window %d", {std::abs(window)});
    }
}

std::string WindowText(SDKTagBaseC& tag, TagLong window) {
    return Driver(tag).Model().hasOneWindow ? InterfaceWindowText(tag, window) : StandardText(tag, window);
}

// ---- Page size and area

// A cropped page is found on the largest that the scanner takes.
SDKChoiceBaseC PageSizes(SDKTagBaseC& tag) {
    const TextItems sizes = GetPageSizes(tag.GetDriver());
    if (!IsOn<"Cropping">(tag) || sizes->empty()) return StandardChoice(tag);
    return TextList({sizes->back()});
}

SDKRatC PageLength(SettingOwner& driver) {
    SDKTagBaseC& pageSize = driver.GetTag(tag::PageSize);
    const SDKChoiceBaseC sizes = pageSize.GetChoice();
    const SDKAsciiChoiceItemC* size = sizes.FindAsciiItem(pageSize.GetAscii());
    return size ? UnpackRatio(size->flag) : 0;
}

SDKChoiceBaseC LongestArea(SDKTagBaseC& tag) {
    return One(Is<"ScanType", 2>(tag) ? 14032 : 40800);
}

// Drop-out on the host works on whole bytes of a line.
SDKChoiceBaseC WidestArea(SDKTagBaseC& tag) {
    if (Is<"ScanType", 2>(tag)) return One(Driver(tag).Model().flatbedWidth);
    const std::int64_t feederWidth = Driver(tag).Model().windowWidth;
    const std::int64_t resolution = tag.Other("XResolution").GetRat().Whole();
    const bool isAligned =
        IsBitonal(tag) && IsHostIdle(tag) && IsOn<"ColorDropout">(tag) && !Is<"CroppingArgument", 4>(tag);
    if (!isAligned || resolution <= 0) return One(feederWidth);
    std::int64_t dots = (resolution * feederWidth / 1200 + 7) / 8 * 8;
    while (dots * 1200 / resolution > feederWidth) dots -= 8;
    return One(dots * 1200 / resolution);
}

bool KnowsOrientation(SDKTagBaseC& tag) {
    return tag.GetDriver().GetCapabilities().orientation;
}

// ---- Feeding and preview

SDKChoiceBaseC PagesToScanAhead(SDKTagBaseC& tag) {
    if (const int most = Driver(tag).Tables().pagesAhead) return Range(0, most);
    return IsUnrestricted(tag) ? StandardChoice(tag) : One(0);
}

bool HasPrePick(SDKTagBaseC& tag) {
    return Driver(tag).Model().hasPrePick;
}

void MarkPreviewOld(SDKTagBaseC& tag) {
    ++Driver(tag).previewChange;
}

// ---- Open dialogs

bool IsMoreDialogOpen(SDKTagBaseC& tag) {
    return tag.GetDriver().State().openDialogs & MoreDialog;
}
bool IsPageFree(SDKTagBaseC& tag) {
    return !(tag.GetDriver().State().openDialogs & PreviewDialog);
}

}  // namespace rules
