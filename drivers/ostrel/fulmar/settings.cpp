// What the scanners can be set to, in the order in which applications see it. What a row leaves out is as in the family
// (drivers/ostrel/settings*.cpp) or in the kit.
#include "drivers/ostrel/fulmar/settings.h"

#include <algorithm>

using namespace choice;
using namespace ostrel::rules;

namespace {

// ---- Sources and pages

SDKChoiceBaseC ScansAhead(SDKTagBaseC& tag) {
    return ScansFromFeeder(tag) ? List({0, 1}) : One(0);
}

// Both sides have one resolution and one area only if their pictures are alike.
template <SettingName name>
bool IsSameOnBack(SDKTagBaseC& tag) {
    return GetOfWindow(tag.GetDriver(), 1, name) == GetOfWindow(tag.GetDriver(), -1, name);
}
constexpr Condition areSidesAlike = All<IsSameOnBack<"BitsPerSample">, IsSameOnBack<"SamplesPerPixel">>;

SDKRatC ResolutionOf(SDKTagBaseC& tag, int window) {
    const KeyValue selected(tag.Other("Window"), window);
    return tag.Other("XResolution").GetRat();
}
bool HasSameDots(SDKTagBaseC& tag) {
    return ResolutionOf(tag, 1) == ResolutionOf(tag, -1);
}

// The scanner takes one picture of each side, as fine as the finest that is made of it.
TagLong FetchScanResolution(SDKTagBaseC& tag, int) {
    TagLong finest = 150;
    for (const int window : GetScannedWindows(tag.GetDriver()))
        finest = std::max<TagLong>(finest, ResolutionOf(tag, window).Whole());
    return finest;
}

// ---- Double feeds: when every page is cut out along its edges, only the scanner's own limit is left

bool AreAllCropped(SDKTagBaseC& tag) {
    return std::ranges::all_of(GetScannedWindows(tag.GetDriver()), [&](int window) {
        const KeyValue selected(tag.Other("Window"), window);
        return FindsEdges(tag);
    });
}
bool HasLongestSheet(SDKTagBaseC& tag) {
    return IsOn<"DFLength">(tag) && !AreAllCropped(tag);
}
SDKRatC LongestWhenCropped(SDKTagBaseC& tag) {
    return HasLongestSheet(tag) || !IsOn<"DFLength">(tag) ? 0 : LongestPage(tag) * millimetresPerInch;
}
SDKChoiceBaseC LongestSheets(SDKTagBaseC& tag) {
    const SDKRatC page = std::min(PageLength(tag), LongestPage(tag)) * millimetresPerInch;
    const SDKRatC longest = LongestPage(tag) * millimetresPerInch, usual(2974, 10);
    if (AreAllCropped(tag)) return One(longest);
    if (Is<"DFLength", 2>(tag)) return One(page);
    return SheetLengths(page, longest, usual);
}

// ---- Overscan is the same on all sides, and in no dialog

SDKRatC FetchOverscan(SDKTagBaseC& tag, int) {
    return tag.Other("YOverScanPixel").GetRat();
}
void StoreOverscan(SDKTagBaseC& tag, int element, TagLong value) {
    tag.Other("YOverScanPixel").SetRat(0, value ? 450 : 0);
    tag.SetCellLong(element, value);
}

// ---- Edges that are filled with a colour: dots for applications, lengths for users

SDKRatC SideResolution(SDKTagBaseC& tag) {
    return ResolutionOf(tag, IsOn<"SideIndex">(tag) ? -1 : 1);
}
SDKRatC EdgeResolution(SDKTagBaseC& tag) {
    const SDKRatC kept = Driver(tag).edgeResolutions[IsOn<"SideIndex">(tag)];
    return kept == 0 ? SideResolution(tag) : kept;
}

SDKRatC PageWidth(SDKTagBaseC& tag) {
    return GetPageDimensions(tag.GetDriver(), false).width;
}
SDKRatC WidestPage(SDKTagBaseC& tag) {
    return Driver(tag).GetLargestPage().width;
}
SDKRatC LongestOfSource(SDKTagBaseC& tag) {
    return Driver(tag).GetLargestPage().length;
}

template <SDKRatC most(SDKTagBaseC&)>
SDKChoiceBaseC EdgeDots(SDKTagBaseC& tag) {
    return Range(0, (most(tag) * EdgeResolution(tag)).Whole());
}

// What was typed stays, as long as it means these dots.
template <SettingName dots, SDKRatC most(SDKTagBaseC&)>
SDKRatC FetchEdge(SDKTagBaseC& tag, int element) {
    const SDKRatC typed = tag.GetCellRat(element), resolution = EdgeResolution(tag);
    const TagLong width = tag.Other(dots).GetLong(element);
    return std::min((typed * resolution).Whole() == width ? typed : SDKRatC(width) / resolution, most(tag));
}
template <SettingName dots>
void StoreEdge(SDKTagBaseC& tag, int element, SDKRatC inches) {
    tag.SetCellRat(element, inches);
    tag.Other(dots).SetLong(element, (inches * EdgeResolution(tag)).Whole());
}

std::string EdgeText(SDKTagBaseC& tag, SDKRatC inches) {
    return FormatLength(tag.GetDriver(), inches, SideResolution(tag));
}
void SetEdgeText(SDKTagBaseC& tag, const std::string& text) {
    tag.SetRat(0, ParseLength(tag.GetDriver(), text, SideResolution(tag)));
}

// ---- What the scanner has to deliver, so that all pictures can be made of it

int BitsFor(SDKTagBaseC& tag, int window) {
    constexpr int finestWithoutGrey = 150;
    const KeyValue selected(tag.Other("Window"), window);
    if (IsOn<"ColorDropout">(tag)) return 24;
    const TagLong bits = tag.Other("SamplesPerPixel").GetLong() * tag.Other("BitsPerSample").GetLong();
    if (bits != 1) return static_cast<int>(bits);
    const bool isWorkedOn = IsOn<"Binarization">(tag) || IsOn<"Cropping">(tag) ||
                            IsOn<"HalftoneRemoval">(tag) || IsOn<"NoiseFilterType">(tag);
    const bool isCoarse = ResolutionOf(tag, window < 0 ? -1 : 1) < SDKRatC(finestWithoutGrey);
    return isWorkedOn || isCoarse || Driver(tag).Device().IsHighSpeed() ? 8 : 1;
}

TagLong FetchScannerBits(SDKTagBaseC& tag, int) {
    int bits = 1;
    for (const int window : GetScannedWindows(tag.GetDriver())) bits = std::max(bits, BitsFor(tag, window));
    return bits;
}

}  // namespace

// clang-format off
static constexpr const char* order[] = {
    "Configurations...ScanType", "UIScanMode", "UIPaperSource", "PlatenLength", "TwainScanMode...Window",
    "WindowCountFront", "WindowCountBack", "SubWindow", "SubWindowCount", "PageSize", "EnableArea", "FrontColorRes",
    "FrontBinaryRes", "ScanResolution", "XResolution...ImageLength", "PageOnDemand", "Mode...ScanBitsPerPixel",
    "Compression...FillOrder", "UIDither", "Dither", "ErrorDiffusion", "ColorReductMethod", "ColorMap",
    "CameraSelect", "CameraEnableFC", "CameraEnableFB", "CameraEnableBC", "CameraEnableBB", "Binarization",
    "BrightnessAuto...FilterConfigureDlg",

    "SoftwareFeatures", "ATP", "Threshold", "iThresholding", "CopyButtonEnabled", "SideIndex", "DetectPageSize",
    "AggressiveCropping", "CroppingType", "Cropping", "DFActionLabel", "DFThicknessEnable", "UltrasonicSensitivity",
    "OSKADFThickness", "UIDFLength", "UIDFLengthAutoSet", "DFLength", "DFMinLength", "DFMaxLenMM", "DFMaxLenInch",
    "DFAlarm", "DFAction", "DFDetectStatus", "ShowCustomJpeg", "JpegQuantization", "JpegCustom", "JpegCustomLength",
    "HalftoneRemoval", "UIOverscan", "OVSEnableXY", "OVSEnableY", "OVSEnableX", "YOverScanPixel", "YOverscanInch",
    "XOverScanPixel", "XOverscanInch", "Polarity", "NoiseFilterType", "TransportTimeout", "EnergySaverEnable",
    "EnergySaver", "AutoDeskew", "ColorDropoutEnable", "ColorDropout", "ColorDropoutBackground",
    "ColorDropoutThreshold", "ColorTable", "ColorToGray", "ImageOrderFront", "ImageOrderBack", "SkewDetected",
    "DetectedSkewAngle", "ImageEdgeFill", "ImageEdgeFillLeft", "UIImageEdgeFillLeft", "ImageEdgeFillRight",
    "UIImageEdgeFillRight", "ImageEdgeFillTop", "UIImageEdgeFillTop", "ImageEdgeFillBottom",
    "UIImageEdgeFillBottom", "BlankBitonal", "BlankGrayscale", "BlankColor", "LastPageSide", "LastPageSize",
    "LastPageID", "SoundFile", "ScannerBitsPerPixel",
};
// clang-format on

std::span<const Setting> FulmarSettings() {
    // clang-format off
    static const Setting own[] = {
        {.name = "ScanAhead", .choice = ScansAhead},
        {.name = "ScanResolution", .choice = Range(150, 600), .fetch = FetchScanResolution},
        {.name = "XResolution", .alsoBack = areSidesAlike},
        {.name = "YResolution", .alsoBack = areSidesAlike},
        {.name = "XPositionInch", .keys = {"Window", "SubWindow"}, .text = LengthText<"XResolution">,
         .setText = SetLengthText<"XResolution">},
        {.name = "YPositionInch", .keys = {"Window", "SubWindow"}, .text = LengthText<"YResolution">,
         .setText = SetLengthText<"YResolution">},
        {.name = "ImageWidthInch", .keys = {"Window", "SubWindow"}, .text = LengthText<"XResolution">,
         .setText = SetLengthText<"XResolution">},
        {.name = "ImageLengthInch", .keys = {"Window", "SubWindow"}, .text = LengthText<"YResolution">,
         .setText = SetLengthText<"YResolution">},
        {.name = "XPosition", .keys = {"Window", "SubWindow"}, .alsoBack = HasSameDots},
        {.name = "YPosition", .keys = {"Window", "SubWindow"}, .alsoBack = HasSameDots},
        {.name = "ImageWidth", .keys = {"Window", "SubWindow"}, .alsoBack = HasSameDots},
        {.name = "ImageLength", .keys = {"Window", "SubWindow"}, .alsoBack = HasSameDots},
        {.name = "Cropping",
         .texts = {{0, "Fixed To Transport"}, {1, "Automatic"}, {2, "Aggressive"}, {3, "Relative To Document"},
                   {anyOther, "Invalid Value"}}},
        {.name = "DFMaxLenMM", .choice = LongestSheets, .fallback = LongestWhenCropped, .enabled = HasLongestSheet},
        {.name = "UIOverscan", .keys = {"Window"}, .choice = List({0, 1}), .enabled = Never, .visible = Never,
         .store = StoreOverscan, .texts = {{0, "None"}, {1, "All Sides"}}},
        {.name = "OVSEnableXY", .enabled = Never, .visible = Never},
        {.name = "OVSEnableY", .enabled = Never, .visible = Never},
        {.name = "OVSEnableX", .enabled = Never, .visible = Never},
        {.id = privateId, .name = "YOverScanPixel", .keys = {"Window"}, .choice = List({0, 450}), .visible = Never},
        {.name = "YOverscanInch", .visible = Never},
        {.id = privateId, .name = "XOverScanPixel", .visible = Never, .fetch = FetchOverscan},
        {.name = "XOverscanInch", .visible = Never},
        {.name = "ColorDropoutEnable", .keys = {"SideIndex"}},
        {.id = 5808, .name = "ImageEdgeFill", .keys = {"SideIndex"}, .choice = List({0, 1, 2}),
         .texts = {{0, "None"}, {1, "White"}, {2, "Black"}, {anyOther, "Invalid value"}}},
        {.id = 5809, .name = "ImageEdgeFillLeft", .keys = {"SideIndex"}, .choice = EdgeDots<PageWidth>,
         .enabled = IsOn<"ImageEdgeFill">},
        {.name = "UIImageEdgeFillLeft", .type = TypeRational, .keys = {"SideIndex"}, .choice = Any(), .enabled = IsOn<"ImageEdgeFill">,
         .fetch = FetchEdge<"ImageEdgeFillLeft", PageWidth>, .store = StoreEdge<"ImageEdgeFillLeft">,
         .viewOf = {"ImageEdgeFillLeft"}, .text = EdgeText, .setText = SetEdgeText},
        {.id = 5810, .name = "ImageEdgeFillRight", .keys = {"SideIndex"}, .choice = EdgeDots<WidestPage>,
         .enabled = IsOn<"ImageEdgeFill">},
        {.name = "UIImageEdgeFillRight", .type = TypeRational, .keys = {"SideIndex"}, .choice = Any(), .enabled = IsOn<"ImageEdgeFill">,
         .fetch = FetchEdge<"ImageEdgeFillRight", PageWidth>, .store = StoreEdge<"ImageEdgeFillRight">,
         .viewOf = {"ImageEdgeFillRight"}, .text = EdgeText, .setText = SetEdgeText},
        {.id = 5811, .name = "ImageEdgeFillTop", .keys = {"SideIndex"}, .choice = EdgeDots<LongestOfSource>,
         .enabled = IsOn<"ImageEdgeFill">},
        {.name = "UIImageEdgeFillTop", .type = TypeRational, .keys = {"SideIndex"}, .choice = Any(), .enabled = IsOn<"ImageEdgeFill">,
         .fetch = FetchEdge<"ImageEdgeFillTop", PageLength>, .store = StoreEdge<"ImageEdgeFillTop">,
         .viewOf = {"ImageEdgeFillTop"}, .text = EdgeText, .setText = SetEdgeText},
        {.id = 5812, .name = "ImageEdgeFillBottom", .keys = {"SideIndex"}, .choice = EdgeDots<LongestOfSource>,
         .enabled = IsOn<"ImageEdgeFill">},
        {.name = "UIImageEdgeFillBottom", .type = TypeRational, .keys = {"SideIndex"}, .choice = Any(), .enabled = IsOn<"ImageEdgeFill">,
         .fetch = FetchEdge<"ImageEdgeFillBottom", PageLength>, .store = StoreEdge<"ImageEdgeFillBottom">,
         .viewOf = {"ImageEdgeFillBottom"}, .text = EdgeText, .setText = SetEdgeText},
        {.id = 4923, .name = "BlankBitonal", .choice = Range(0, 1000)},
        {.id = 4924, .name = "BlankGrayscale", .choice = Range(0, 1000)},
        {.id = 4925, .name = "BlankColor", .choice = Range(0, 1000)},
        {.name = "ScannerBitsPerPixel", .keys = {"Window"}, .choice = List({1, 8, 24}, 24), .fetch = FetchScannerBits},
    };
    // clang-format on
    static const std::vector<Setting> settings = WithOstrel(order, {own});
    return settings;
}
