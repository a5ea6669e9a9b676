// The pictures of a sheet. With two of each side, the first is grey or in colour and may be coarser; the second is in
// black and white and has the resolution of the settings.
#include <algorithm>
#include <cstdlib>

#include "drivers/wendrel/osprey/driver.h"
#include "kit/settings/standard_settings.h"
#include "platform/drawing/rectangles.h"

using namespace wendrel;

namespace {

constexpr int unitsPerInch = 1200;
constexpr std::uint32_t neutral = 128;
enum { LeftEdge = 2, BottomEdge = 3 };  // that goes first
constexpr int widest = 3020 * unitsPerInch / 254, longest = 100 * unitsPerInch;

}  // namespace

int WindowNumberOf(int window) {
    return (window < 0 ? BackWindow : FrontWindow) |
           (std::abs(window) == 2 ? SecondFrontWindow : FrontWindow);
}

int OspreyDriverC::GetWindowNumber() {
    return WindowNumberOf(static_cast<int>(GetTagLong(tag::Window)));
}

std::vector<int> OspreyDriverC::GetScannedWindows() {
    std::vector<int> windows;
    for (const int window : {1, 2, -1, -2}) {
        const bool isScanned = window > 0 || Scan().IsDuplex();
        if (isScanned && (std::abs(window) == 1 || plan_.hasTwoPictures)) windows.push_back(window);
    }
    return windows;
}

void OspreyDriverC::SendWindows() {
    for (const int window : GetScannedWindows()) SendWindow(window);
    SendParts();
    if (plan_.NeedsWholePages()) ReadBackLevels();
}

SDKRatC OspreyDriverC::GetScannedResolution() {
    const bool isCoarse = plan_.hasTwoPictures && std::abs(GetTagLong(tag::Window)) != 2;
    return isCoarse ? GetTagByName("SubResolution").GetRat() : GetTag(tag::XResolution).GetRat();
}

bool OspreyDriverC::DeliversWholePage() {
    for (const char* name : {"Crop2", "DeskewCheckbox", "Margin", "LengthControl", "LongPaper",
                             "DetectPageSize", "DetectControlSheet"})
        if (IsOn(name)) return true;
    return false;
}

// Where the paper has to be found, the scanner sees more than the page.
ScannedArea OspreyDriverC::GetScannedArea() {
    ScannedArea area = WendrelDriverC::GetScannedArea();
    if (plan_.SeesWholeSheet()) {
        constexpr int margin = 18 * 10 * unitsPerInch / 254;
        const auto width = static_cast<int>(area.documentWidth),
                   length = static_cast<int>(area.documentLength);
        int seenWidth = plan_.crops ? widest : SkewedWidth(width, length, widest);
        int seenLength = plan_.EndsWithPaper() ? longest : SkewedWidth(length, width, longest);
        if (plan_.hasMargin)
            seenWidth = std::min(width + margin, widest), seenLength = std::min(length + margin, longest);
        area = {0,
                0,
                static_cast<std::uint32_t>(seenWidth),
                static_cast<std::uint32_t>(seenLength),
                static_cast<std::uint32_t>(seenWidth),
                0};
    }
    const std::uint32_t width = WholeWords(area.width, GetScannedResolution());
    const int firstEdge = GetSideOrientation(*this);
    const bool beginsAtEnd = firstEdge == LeftEdge || firstEdge == BottomEdge;
    if (plan_.SeesWholeSheet())
        area.documentWidth = width;  // so that front and back mirror each other
    else if (beginsAtEnd)
        area.left += area.width - width;  // what is lost is at the end of the delivered page
    area.width = width;
    return area;
}

int OspreyDriverC::GetScannedBits() {
    if (plan_.isAutoColour) return 24;
    const auto filter = filters_.find(WindowNumberOf(static_cast<int>(GetTagLong(tag::Window))));
    return plan_.HasFilters() && filter != filters_.end() ? filter->second.filter.scannedBits
                                                          : WendrelDriverC::GetScannedBits();
}

void OspreyDriverC::FillWindow(SetWindowData& window, int side) {
    WendrelDriverC::FillWindow(window, side);
    window.WindowIdentifier = static_cast<std::uint32_t>(WindowNumberOf(side));
    FillPlace(window);
    FillPicture(window);
    FillSheets(window);
}

void OspreyDriverC::FillPlace(SetWindowData& window) {
    window.XAxisResolution = window.YAxisResolution =
        static_cast<std::uint32_t>(GetScannedResolution().Whole());
    if (plan_.EndsWithPaper()) window.ScanMode = 1;
    window.StandardDocumentSize = static_cast<std::uint32_t>(DocumentCode(GetTag(tag::PageSize).GetAscii()));
}

// Beside the sharpness stands what the computer makes of the picture, so that the scanner prepares it for that.
std::uint32_t OspreyDriverC::GetEmphasisCode(int sharpness) {
    enum Purpose : std::uint32_t { AsItIs, Threshold, Pattern, Diffusion, Everything = 15 };
    const auto code = [&](Purpose purpose) {
        return purpose << 4 | static_cast<std::uint32_t>(purpose == Everything ? 0 : sharpness);
    };
    const bool isFirst = std::abs(GetTagLong(tag::Window)) == 1;
    if (plan_.isAutoColour || (isFirst && (IsOn("DetectionLevel") || IsSmooth()))) return code(Everything);
    const bool isPlain = GetScannedBits() == WendrelDriverC::GetScannedBits() || IsOn("MCDCheckBox");
    if (isPlain) return code(AsItIs);
    const int halftone = HalftoneCode(GetTag(tag::Dither).GetAscii());
    if (halftone == noHalftone || IsOn("AutomaticSeparation") || IsOn("DynamicThreshold"))
        return code(Threshold);
    return code(halftone == 0 ? Diffusion : Pattern);
}

// A background that is to be smooth comes as it is.
bool OspreyDriverC::IsSmooth() {
    return GetScannedBits() == 24 && IsOn("SmoothBackground");
}

// The paper's edges are found in levels as they are, and colour pages are told from others.
bool OspreyDriverC::MakesTone() {
    return plan_.HasFilters() && GetScannedBits() > 1;
}

void OspreyDriverC::FillPicture(SetWindowData& window) {
    window.RIF = IsReversedByScanner();
    window.MirrorImage = IsMirroredByScanner() ? 0x80 : 0;
    window.ImageEmphasis = GetEmphasisCode(static_cast<int>(window.ImageEmphasis));
    window.RemoveShadow = IsOn("RemoveShadow") && !plan_.hasTwoPictures && !plan_.isAutoColour;
    if (IsCompressed()) FillCompression(window);
    FillLevels(window);
    FillColour(window);
}

void OspreyDriverC::FillCompression(SetWindowData& window) {
    constexpr std::uint32_t group3 = 1, group4 = 3, jpeg = 0x81;
    const bool isBitonal = GetScannedBits() == 1,
               isGroup3 = isBitonal && GetTagLong(tag::Compression) == compression::Group3;
    window.BitOrdering = 0;
    window.CompressionType = isGroup3 ? group3 : isBitonal ? group4 : jpeg;
    if (!isBitonal) window.CompressionArgument = static_cast<std::uint32_t>(GetTagLong("JpegQuality"));
    if (isGroup3 && IsOn("Group3Options"))
        window.CompressionArgument = static_cast<std::uint32_t>(GetTagLong("KFactor"));
}

void OspreyDriverC::FillLevels(SetWindowData& window) {
    const TagLong curve = GetTagLong("Gamma"), whiteLevel = GetTagLong("WhiteLevel"),
                  noise = GetTagLong("NoiseReduction");
    const bool isUsersCurve = curve == ownCurve || curve >= linearCurve;
    if (isUsersCurve) window.GammaCorrection = MakesTone() ? 0 : 0x80;
    if (MakesTone() || IsSmooth()) window.Brightness = window.Threshold = window.Contrast = neutral;
    if (GetScannedBits() == 1 && IsOn("BrightnessAuto") && IsOn("WhichThreshold")) {
        constexpr std::uint32_t dynamic[] = {0x1F, 0x11, 0x15, 0x18, 0x1B, 0x1F};
        window.AutomaticThresholdMode = dynamic[std::clamp<TagLong>(GetTagLong("DynamicThreshold"), 0, 5)];
    }
    const bool isRaw = plan_.isAutoColour || GetScannedBits() != WendrelDriverC::GetScannedBits();
    if (isRaw) return;
    window.AutomaticSeparationMode = IsOn("AutomaticSeparation") && !plan_.hasTwoPictures ? 0x80 : 0;
    const bool isWhitened = MakesTone() && filters_.at(GetWindowNumber()).filter.parameters.whiteLevel;
    if (whiteLevel != 0 && !isWhitened) window.StandardWhiteLevelMode = whiteLevel == 0x80 ? 0x80 : 0x81;
    if (4 <= noise && noise <= 9) window.NoiseReduction = static_cast<std::uint32_t>(noise);
    window.BWnr = noise != 0 && GetTagLong("NoiseKind") == 2;
}

void OspreyDriverC::FillColour(SetWindowData& window) {
    const bool isColour = GetScannedBits() == 24;
    const bool isPlain = isColour && (IsOn("MoireRemoval") || IsSmooth());
    const auto hue = [&](const char* name) {
        return isPlain ? neutral : static_cast<std::uint32_t>(GetTagLong(name));
    };
    window.RedChroma = hue("RedHue");
    window.BlueChroma = hue("BlueHue");
    window.Rmoire = IsOn("MoireRemoval");
    window.ColorMatch = isColour && IsOn("ColorMatching");
    const TagLong sampling = GetTagLong("JPEGSampling");
    window.SubSample = sampling == 2 ? 1 : sampling == 4 ? 3 : 0;
}

// Sheets that are cropped to the paper are seen whole, however large they are: none has to wait until it is measured.
bool OspreyDriverC::DetectsPageSize() {
    const bool isFoundInPicture = IsOn("Crop2") && !IsOn("CropOption") && !IsHandFed();
    return !isFoundInPicture && WendrelDriverC::DetectsPageSize();
}

// None goes before it is known how it is to be scanned.
int OspreyDriverC::GetSheetsAhead() {
    return plan_.findsControlSheets ? 0 : WendrelDriverC::GetSheetsAhead();
}

void OspreyDriverC::FillSheets(SetWindowData& window) {
    // What the computer finds on a sheet comes too late for the next one, unless that waits in the feeder.
    window.NoBuf = plan_.resetsCounter != 0 || (plan_.EndsJobs() && plan_.findsSeparators);
    window.FeedSpeed = !IsOn("FeedingSpeed");
    window.Deskew = GetTagLong("Deskew2") == 1124;
    window.Toppos = window.Btmpos = plan_.SeesWholeSheet();
    window.DetectControlSheet = plan_.obeysControlSheets && !plan_.findsControlSheets;
    window.DetectSeparationSheet = plan_.separators != 0 && !plan_.findsSeparators;
    window.HaltAtSeparationSheet = plan_.EndsJobs() && !plan_.findsSeparators;

    constexpr struct { std::uint32_t mode, stop; } byHand[] = {{0, 0}, {1, 2}, {2, 1}, {3, 0}};
    const auto& manual = byHand[std::clamp<TagLong>(GetTagLong("ManualFeed"), 0, 3)];
    window.Manualfeedmode = manual.mode;
    window.StopMode = manual.stop;
}

// ---- Parts of the page with a brightness and a halftone of their own

// They may be smaller than pages.
Extent<SDKRatC> OspreyDriverC::GetAreaMaximum(Axis axis) {
    constexpr SDKRatC smallest(1, 4);  // inches
    Extent<SDKRatC> area = WendrelDriverC::GetAreaMaximum(axis);
    if (IsOn("SubWindow")) area.minimum = std::min(area.minimum, smallest);
    return area;
}

Extent<int> OspreyDriverC::GetAxisLimits(Axis axis) {
    constexpr int smallest = 32;  // dots
    Extent<int> limits = WendrelDriverC::GetAxisLimits(axis);
    if (IsOn("SubWindow")) limits.minimum = std::min(limits.minimum, smallest);
    return limits;
}

// As many as "SubWindowCount" says; first of all those that the user has chosen.
std::vector<int> OspreyDriverC::GetParts() {
    if (!GetTagByName("SubWindowEnabled").IsEnabled()) return {};
    std::vector<int> parts{1, 2, 3};
    std::ranges::stable_partition(parts, [&](int part) {
        const KeyValue selected(GetTag(tag::SubWindow), part);
        return IsOn("SubWindowEnabled2");
    });
    parts.resize(static_cast<std::size_t>(std::clamp<TagLong>(GetTagLong("SubWindowCount"), 0, 3)));
    return parts;
}

// Where the computer makes black and white of a page, or finds it first, it sees to its parts as well.
void OspreyDriverC::SendParts() {
    if (plan_.hasTwoPictures || plan_.isAutoColour || plan_.crops || plan_.straightens) return;
    for (const int side : {1, -1}) {
        if (side < 0 && !Scan().IsDuplex()) continue;
        const KeyValue current(GetTag(tag::Window), side);
        if (GetScannedBits() != 1) continue;
        const auto place = [&](int part) {
            const KeyValue selected(GetTag(tag::SubWindow), part);
            return GetPlaceOnSheet();
        };
        int number = 0;
        for (const int part : GetParts()) {
            if (IsEmpty(Intersection(place(part), place(0)))) continue;  // beside the page
            const KeyValue selected(GetTag(tag::SubWindow), part);
            SendPart(side, ++number);
        }
    }
}

void OspreyDriverC::SendPart(int side, int number) {
    const ScannedArea area = WendrelDriverC::GetScannedArea(), seen = GetScannedArea();
    const std::uint32_t margin = plan_.hasMargin ? seen.length - area.documentLength : 0;
    const int halftone = HalftoneCode(GetTag(tag::Dither).GetAscii());
    SubWindowData part;
    part.SubwindowIdentifire = static_cast<std::uint32_t>(WindowNumberOf(side));
    part.SubWindowIdentifire2 = static_cast<std::uint32_t>(number);
    part.UpperLeftX = area.left + (seen.documentWidth - area.documentWidth) / 2;
    part.UpperLeftY = area.top + margin / 2;
    part.Width = WholeWords(area.width, GetScannedResolution());
    part.Length = area.length;
    part.Brightness = static_cast<std::uint32_t>(BrightnessCode(GetTagLong(tag::Brightness)));
    part.ImageComposition = halftone != noHalftone;
    part.Halftone = halftone != noHalftone ? static_cast<std::uint32_t>(halftone) : 0;
    Device().SendCmdWriteBlock(SubWindowCDB(), part);
}
