// Rules of the settings for filters, barcodes, cropping and what is found around a page.
#include "drivers/ruvudaz/settings.h"

using namespace choice;

namespace {

constexpr int everyImageType = 2;  // a bit of Capabilities::filters

bool IsFilterable(SDKTagBaseC& tag) {
    return Can(tag).filters & everyImageType || IsBitonal(tag);
}

}  // namespace

namespace rules {

bool HasFilters(SDKTagBaseC& tag) {
    return Can(tag).filters & 1 && IsFilterable(tag);
}
bool HasBarcodes(SDKTagBaseC& tag) {
    return Can(tag).barcodes & 1 && IsFilterable(tag);
}
bool HasMoreBarcodes(SDKTagBaseC& tag) {
    return HasBarcodes(tag) && Can(tag).barcodeEngine == 2;
}
bool HasPdf417(SDKTagBaseC& tag) {
    return HasMoreBarcodes(tag) && Can(tag).barcodes & 2;
}

// ---- Cropping straightens the page and removes its black border

bool CanCrop(SDKTagBaseC& tag) {
    return !Is<"ScanType", 2>(tag) && IsPageFree(tag) && Driver(tag).Libraries().skew;
}

void DeskewCropped(SDKTagBaseC& tag) {
    tag.Other("FilterDeskew").ForEachElementSetLong(tag.GetCellLong() == 1 && !IsUnrestricted(tag));
}

SDKChoiceBaseC FilterDeskews(SDKTagBaseC& tag) {
    return One(Is<"Cropping", 1>(tag));
}
SDKChoiceBaseC BorderRemovals(SDKTagBaseC& tag) {
    return One(Is<"Cropping", 1>(tag) || Is<"FilterDeskew", 1>(tag));
}
bool Deskews(SDKTagBaseC& tag) {
    return HasFilters(tag) && tag.GetDriver().GetTagLong("Deskew") != 0;  // which only some drivers have
}
SDKRatC FollowCropping(SDKTagBaseC& tag) {
    return Is<"Cropping", 1>(tag) && IsPageFree(tag);
}

// ---- Behind and around the page

// Against black.
bool FindsEdges(SDKTagBaseC& tag) {
    return IsOn<"Cropping">(tag) || IsOn<"OverscanEnable">(tag);
}

static int FixedOverscan(SDKTagBaseC& tag) {
    return Driver(tag).Features().isOverscanGiven ? 0 : Driver(tag).Model().overscan.width;
}
SDKChoiceBaseC Overscans(SDKTagBaseC& tag) {
    const int fixed = FixedOverscan(tag);
    return fixed ? One(fixed) : Range(0, 5000, 1, 1504);
}
TagLong FetchOverscan(SDKTagBaseC& tag, int element) {
    return FixedOverscan(tag) ? tag.GetCellLong(element) : Driver(tag).Features().overscan;
}

}  // namespace rules
