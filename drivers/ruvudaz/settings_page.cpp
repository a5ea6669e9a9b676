// Filters, barcodes, cropping, and what is found around a page.
#include "drivers/ruvudaz/settings.h"

using namespace choice;
using namespace rules;

namespace {

constexpr int everyImageType = 2;  // a bit of Capabilities::filters

// With the bit set, the image type doesn't matter; without it, only black and white qualifies. The
// & binds before the ||.
bool IsFilterable(SDKTagBaseC& tag) {
    return Can(tag).filters & everyImageType || IsBitonal(tag);
}

// Bit 1 stands for barcodes as such. They are read under the same condition on the image type as
// the filters, so both change together with it.
bool HasBarcodes(SDKTagBaseC& tag) {
    return Can(tag).barcodes & 1 && IsFilterable(tag);
}
bool HasMoreBarcodes(SDKTagBaseC& tag) {  // those of the second engine
    return HasBarcodes(tag) && Can(tag).barcodeEngine == 2;
}
// Narrows HasMoreBarcodes by one more bit: with barcodes at 1 the second engine reads its other
// codes but not this one; with 3 it reads this one too.
bool HasPdf417(SDKTagBaseC& tag) {
    return HasMoreBarcodes(tag) && Can(tag).barcodes & 2;
}

// ---- Cropping straightens the page and removes its black border

bool CanCrop(SDKTagBaseC& tag) {
    // All three are needed: no flatbed, a free page, and the library that straightens.
    return !Is<"ScanType", scan_type::Flatbed>(tag) && IsPageFree(tag) && Driver(tag).Libraries().skew;
}

// Runs after each store of "Cropping". The value 1 turns "FilterDeskew" on and 0 turns it off
// again; with unrestricted use it is off in both cases.
void DeskewCropped(SDKTagBaseC& tag) {
    tag.Other("FilterDeskew").ForEachElementSetLong(tag.GetCellLong() == 1 && !IsUnrestricted(tag));
}

// A single value, so it can't be chosen: 1 as soon as the page is cropped or deskewed, else 0.
SDKChoiceBaseC BorderRemovals(SDKTagBaseC& tag) {
    return One(Is<"Cropping", 1>(tag) || Is<"FilterDeskew", 1>(tag));
}
bool Deskews(SDKTagBaseC& tag) {
    return HasFilters(tag) && tag.GetDriver().FindTagLong("Deskew") != 0;
}
// The fallback of "DetectPageLength": 1 while cropping is on and the page is free, else 0.
SDKRatC FollowCropping(SDKTagBaseC& tag) {
    return Is<"Cropping", 1>(tag) && IsPageFree(tag);
}

// ---- Behind and around the page

// Against black.
bool FindsEdges(SDKTagBaseC& tag) {
    // Either setting closes "Backing".
    return IsOn<"Cropping">(tag) || IsOn<"OverscanEnable">(tag);
}

// Here 0 means "not fixed". That is so when the features give the overscan, and also when the
// model has a width of 0; Overscans and FetchOverscan both rely on it.
int FixedOverscan(SDKTagBaseC& tag) {
    return Driver(tag).Features().isOverscanGiven ? 0 : Driver(tag).Model().overscan.width;
}
SDKChoiceBaseC Overscans(SDKTagBaseC& tag) {
    const int fixed = FixedOverscan(tag);
    // A fixed width is the only entry, for instance just 1200 for a model with 1200. Otherwise 0
    // to 5000 is open, with 1504 as default.
    return fixed ? One(fixed) : Range(0, 5000, 1, 1504);
}
TagLong FetchOverscan(SDKTagBaseC& tag, int element) {
    // The test has to be the same as in Overscans: a fixed width is read from the cell, and
    // otherwise the value comes from the features.
    return FixedOverscan(tag) ? tag.GetCellLong(element) : Driver(tag).Features().overscan;
}

}  // namespace

namespace rules {

// Bit 1 says that there are filters, and bit 2 that they work on every image type. Filters at 3
// always pass, at 1 only for black and white, and at 2 never, as the first bit is missing.
bool HasFilters(SDKTagBaseC& tag) {
    return Can(tag).filters & 1 && IsFilterable(tag);
}

// The same rule that DeskewCropped stores by: 1 with "Cropping" at 1, else 0. If one changes, the
// other has to follow, or a value would be stored that isn't on offer.
SDKChoiceBaseC FilterDeskews(SDKTagBaseC& tag) {
    return One(Is<"Cropping", 1>(tag));
}

}  // namespace rules

// The last rows exclude each other. "OverscanEnable" needs "Cropping" and "FilterDeskew" off,
// "DetectPageLength" needs "Cropping" off, and "Backing" needs both "Cropping" and
// "OverscanEnable" off. "CroppingArgument" is the reverse and needs "Cropping" at 1. A new setting
// that works on the border of the page has to be fitted into these conditions.
std::span<const Setting> PageSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "FilterEnabled", .enabled = HasFilters},
        {.name = "FilterConfigureDlg", .enabled = All<HasFilters, StandardEnabled>},
        {.name = "AnyFilterEnabled", .enabled = HasFilters},
        {.name = "AnyFilterConfigureDlg", .enabled = All<HasFilters, StandardEnabled>},
        {.name = "BlackBorderRemoval", .choice = BorderRemovals, .enabled = HasFilters, .saved = true},
        {.id = 4176, .name = "FilterDeskew", .choice = FilterDeskews, .enabled = All<HasFilters, IsPageFree>},
        {.name = "DeskewFillColor", .choice = List({0, 1}), .enabled = Deskews, .saved = true},
        {.name = "DeskewDirection", .choice = List({0, 1, 2}, 1), .enabled = Deskews, .saved = true},
        {.name = "BarcodeOSKA", .enabled = HasBarcodes},
        {.name = "BarType", .enabled = HasBarcodes},
        {.name = "Barcode25", .enabled = HasBarcodes},
        {.name = "Barcode39", .enabled = HasBarcodes},
        {.name = "Barcode128", .enabled = HasBarcodes},
        {.name = "BarcodeCodabar", .enabled = HasBarcodes},
        {.name = "BarcodeUpcA", .enabled = HasBarcodes},
        {.name = "BarcodeEan8", .enabled = HasBarcodes},
        {.name = "Barcode93", .enabled = HasBarcodes},
        {.name = "BarcodeUpcE", .enabled = HasBarcodes},
        {.name = "BarcodeEan13", .enabled = HasBarcodes},
        {.name = "BarcodeAddon2", .enabled = HasBarcodes},
        {.name = "BarcodeAddon5", .enabled = HasBarcodes},
        {.name = "BarcodeCode25Normal", .enabled = HasMoreBarcodes},
        {.name = "BarcodeCode25Airline", .enabled = HasMoreBarcodes},
        {.name = "BarcodeCode25Datalogic", .enabled = HasMoreBarcodes},
        {.name = "BarcodeCode25Invert", .enabled = HasMoreBarcodes},
        {.name = "BarcodeBCDMatrix", .enabled = HasMoreBarcodes},
        {.name = "BarcodeCode25Matrix", .enabled = HasMoreBarcodes},
        {.name = "BarcodeCode32", .enabled = HasMoreBarcodes},
        {.name = "BarcodeUCC128", .enabled = HasMoreBarcodes},
        {.name = "BarcodePDF417", .enabled = HasPdf417},
        {.name = "BarAutoReadFront", .enabled = HasBarcodes},
        {.name = "BarAutoReadBack", .enabled = HasBarcodes},
        {.name = "BarcodeEnabled", .enabled = HasBarcodes},
        {.name = "BarcodeParameters", .enabled = HasBarcodes},
        {.name = "BarcodeConfigureDlg", .enabled = HasBarcodes},
        {.name = "PatchcodeEnabled", .enabled = HasBarcodes},
        {.name = "PatchcodeParameters", .enabled = HasBarcodes},

        {.id = 1110, .name = "Cropping", .choice = List({0, 1}), .enabled = CanCrop, .afterStore = DeskewCropped},
        {.id = 5783, .name = "CroppingArgument", .choice = List({0, 1, 2, 3, 4}, 4), .enabled = Is<"Cropping", 1>, .help = -64365,
         .companions = {1162, 1161, 1160}},

        {.id = 4194, .name = "Backing", .choice = List({0, 3}), .fallback = 3, .enabled = Not<FindsEdges>, .companions = {1136}},
        {.id = 5134, .name = "OverscanEnable", .choice = List({0, 1}),
         .enabled = All<Not<IsOn<"Cropping">>, Not<IsOn<"FilterDeskew">>, IsPageFree, Not<Is<"ScanType", scan_type::Flatbed>>>},
        {.name = "Overscan", .choice = Overscans, .enabled = IsOn<"OverscanEnable">, .fetch = FetchOverscan},
        {.id = 5084, .name = "DetectPageLength", .choice = List({0, 1}), .fallback = FollowCropping,
         .enabled = All<Not<Is<"ScanType", scan_type::Flatbed>>, Not<IsOn<"Cropping">>, IsPageFree>},
        {.name = "DetectPageSize", .choice = List({0, 1})},
    };
    // clang-format on
    return settings;
}
