// Who does what: whatever the host filters, the scanner leaves alone.
#include <algorithm>

#include "drivers/wendrel/bittern/driver.h"
#include "kit/settings/standard_settings.h"

using namespace wendrel;

namespace {

// Splits the image work of a scan between the host and the scanner. PrepareScan, and later Obey
// when a code arrives, let ChooseFilters work out the host's share and keep it in filters_. The
// methods that fill windows, send tables and measure the page look there and leave that work out
// of what they tell the scanner, so the choice has to come before them. chosen_ numbers the
// choices, and SendWindowTags notes the number with the page. The limits here are 8.5 and 17
// inches.
constexpr int widest = 10200, longest = 17 * 1200;  // 1/1200 inch

}  // namespace

void BitternDriverC::PrepareScan() {
    WendrelDriverC::PrepareScan();
    filters_ = ChooseFilters();
    filterNumber_ = 0;
    chosen_.Reset(filters_);
}

// The family acts on the code before the filters are chosen anew. The new number goes to pages
// that SendWindowTags notes from then on.
void BitternDriverC::Obey(int code) {
    WendrelDriverC::Obey(code);
    filters_ = ChooseFilters();
    filterNumber_ = chosen_.Add(filters_);
}

// Works with filters_ empty, because GetScannedArea and GetScannedBits answer from the old choice
// as long as there is one. The callers store the result; if this throws, filters_ stays empty.
std::optional<PageFilters> BitternDriverC::ChooseFilters() {
    filters_.reset();  // the size of the page depends on them
    const bool bothSides = GetTagLong(tag::ScanType) == scan_type::Duplex;
    if (!NeedsFilter(*this, bothSides)) return {};
    mink_.Load();
    const KeyValue front(GetTag(tag::Window), 1);
    const PageDots page = GetScannedDots();
    const bool findsEdges = IsOn("Deskew") || IsOn("Crop") || IsOn("BorderRemoval");
    // A one-sided scan gives the back the front's settings, so the comparison of depths below
    // can't fail on a side that isn't scanned.
    PageFilters filters{.front = MakeSideFilter(*this, 1, findsEdges),
                        .back = MakeSideFilter(*this, bothSides ? -1 : 1, findsEdges),
                        .dotsPerInch = static_cast<int>(GetTag(tag::XResolution).GetRat().Whole()),
                        .width = page.width,
                        .lines = page.lines};
    // The scanner has one depth for both sides, and the user's own halftone is its work.
    const int bits = std::max(filters.front.scannedBits, filters.back.scannedBits);
    // Depths of 4 and 8 both become 8 below, but 1 and 8 are refused.
    if (bits > 1 && std::min(filters.front.scannedBits, filters.back.scannedBits) == 1)
        throw error::SidesDiffer;
    filters.front.scannedBits = filters.back.scannedBits = bits;
    const bool isSizeKnown = !DeliversWholePage() && !MeasuresEachSheet();
    if (ScansWholePage() && isSizeKnown) CutOutAreas(filters);
    return filters;
}

void BitternDriverC::CutOutAreas(PageFilters& filters) {
    constexpr BYTE asItLies = 2;  // found, but not turned
    for (const int side : {1, -1}) {
        const KeyValue selected(GetTag(tag::Window), side);
        const RECT area = ToDots(GetChosenArea());
        // On a page of 2550 by 3300 dots, an area of 2550 by 3299 still counts as the whole: one
        // line may be missing, but no column.
        const bool isWholePage =
            area.right - area.left >= filters.width && area.bottom - area.top >= filters.lines - 1;
        if (isWholePage) continue;
        SideFilter& filter = side > 0 ? filters.front : filters.back;
        filter.area = area;
        // The chosen area replaces cropping. Where deskewing is off it becomes 2, so the sheet is
        // still looked for.
        filter.parameters.crop = 0;
        if (!filter.parameters.deskew) filter.parameters.deskew = asItLies;
    }
    if (!filters.front.area && !filters.back.area) return;
    ScannedArea page = WendrelDriverC::GetScannedArea();
    page.width = page.documentWidth;
    const RECT sheet = ToDots(page);
    filters.width = sheet.right;
    filters.lines = sheet.bottom;
}

// The flag is added to the iterator: the filter goes to index 1 behind the control sheet stage, or
// to 0 without one. The family's stages must be in the list before that.
void BitternDriverC::AddStages(PageStages& stages) {
    WendrelDriverC::AddStages(stages);
    const bool findsControlSheets = FindsControlSheets();  // by the first stage, and they may want filters
    if (filters_ || findsControlSheets)
        stages.insert(stages.begin() + findsControlSheets, std::make_unique<FilterPages>(mink_, chosen_));
}

void BitternDriverC::CheckScan() {
    constexpr TagLong longestSide = 32768;
    WendrelDriverC::CheckScan();
    if (SendsPattern()) {
        std::array<std::uint8_t, 64> pattern;
        FillTable(pattern, "DitherPattern");
        if (std::ranges::max(pattern) == 0) throw error::DitherMissing;
    }
    if (!IsOn("FilterEnabled") && !IsOn("BarcodeEnabled")) return;
    if (std::max(GetTagLong(tag::ImageWidth), GetTagLong(tag::ImageLength)) >= longestSide)
        throw error::DocumentTooLong;
}

// Another curve than the user's own needs no download. Grey needs one table, colour all three.
bool BitternDriverC::HasItsCurves() {
    if (GetTagLong("Gamma") != ownCurve) return true;
    if (!IsImageType(ColourImage)) return IsOn("GammaDownloadedM");
    return IsOn("GammaDownloadedR") && IsOn("GammaDownloadedG") && IsOn("GammaDownloadedB");
}

// ---- What the scanner is told

bool BitternDriverC::FindsPaper() const {
    return filters_ && (filters_->front.parameters.deskew || filters_->front.parameters.crop);
}

// Gives null when the host filters nothing. The pointer leads into filters_, so it is stale once
// the filters are chosen again.
const SideFilter* BitternDriverC::FilterOf(int side) const {
    return !filters_ ? nullptr : side > 0 ? &filters_->front : &filters_->back;
}

// The front can speak for both sides because ChooseFilters gave them the same depth.
int BitternDriverC::GetScannedBits() {
    return filters_ ? filters_->front.scannedBits : WendrelDriverC::GetScannedBits();
}

// The paper's edges have to be seen. An area is cut out of the straightened page.
bool BitternDriverC::ScansWholePage() {
    return DeliversWholePage() || IsOn("Deskew") || IsOn("Crop");
}

// A crooked sheet sticks out on all sides. What is seen is as wide as the document, so that front and back mirror each other.
ScannedArea BitternDriverC::GetScannedArea() {
    const ScannedArea page = WendrelDriverC::GetScannedArea();
    if (!FindsPaper()) return page;
    const auto width = static_cast<int>(page.documentWidth), length = static_cast<int>(page.documentLength);
    const SDKRatC resolution = GetTag(IsQuarterTurned(*this) ? tag::YResolution : tag::XResolution).GetRat();
    const std::uint32_t seenWidth =
        WholeWords(static_cast<std::uint32_t>(SkewedWidth(width, length, widest)), resolution);
    // The scanner's maximum is in inches: 14 give 16800, while 20 would give 24000 and are held to
    // 20400.
    const int most = std::min(static_cast<int>((GetCapabilities().length.maximum * 1200).Whole()), longest);
    const auto seenLength = static_cast<std::uint32_t>(SkewedWidth(length, width, most));
    return {0, 0, seenWidth, seenLength, seenWidth, seenLength};
}

void BitternDriverC::FillWindow(SetWindowData& window, int side) {
    WendrelDriverC::FillWindow(window, side);
    const SideFilter* filter = FilterOf(side);
    window.Toppos = window.Btmpos = FindsPaper();
    if (!filter || !filter->parameters.whiteLevel)
        window.StandardWhiteLevelMode = static_cast<std::uint32_t>(GetTagLong("WhiteLevel"));
    if (filter) {
        constexpr int asItIs = 128;
        if (filter->SetsBrightness()) window.Brightness = window.Threshold = asItIs;
        if (filter->SetsContrast()) window.Contrast = asItIs;
        if (filter->parameters.gamma) window.GammaCorrection = 0;
        // Reversal, mirroring and noise reduction are not set here when the host filters.
        return;
    }
    window.RIF = IsOn("ReverseImage");
    window.MirrorImage = IsMirroredByScanner() ? 0x80 : 0;
    const TagLong noise = GetTagLong("NoiseReduction");
    window.NoiseReduction = static_cast<std::uint32_t>(noise);
}

bool BitternDriverC::SendsPattern() {
    return GetScannedBits() == 1 && GetTag(tag::Dither).GetAscii() == "User Downloaded";
}

void BitternDriverC::SendTables(int side) {
    const SideFilter* filter = FilterOf(side);
    if (!filter || !filter->parameters.gamma) WendrelDriverC::SendTables(side);
    // The pattern goes out once, with the front.
    if (side == 1 && SendsPattern()) SendDither("DitherPattern");
}

// ---- What the filter is told

void BitternDriverC::SendWindowTags() {
    WendrelDriverC::SendWindowTags();
    TellNextImprint();
    PutNote(PageNote{.isFront = Scan().IsFrontSide(), .filters = filterNumber_});
    if (!filters_) return;
    const int bits = GetScannedBits();
    PutTag(tag::SamplesPerPixel, bits == 24 ? 3 : 1);
    // 24 bits are told as 3 samples of 8, and 4 bits as 1 sample of 4.
    PutTag(tag::BitsPerSample, bits == 24 ? 8 : bits);
    PutTag(tag::FourBitGrey, 0);
    if (bits == 4 || bits == 8) PutTag(tag::PhotometricInterpretation, 0);  // it wants them as they come
}
