// What the scanner is told before it scans.
#include "drivers/brisca/curlew/driver.h"
#include "drivers/brisca/trace.h"
#include "kit/module/catch_error.h"

using namespace brisca;

namespace {

constexpr int fastResolution = 300, coarseResolution = 100;
// Fine scans read 300 dots per inch across for a picture of 100, so three dots become one.
constexpr int dotsToOne = fastResolution / coarseResolution;

// Two sheets at once would lose a page without a word. Who scans folded or glued sheets in stacks switches it off in the
// driver's section of setscan.ini.
bool FindsDoubleFeeds() {
    return ReadDriverSetting("DoubleFeedDetection", "1") != "0";
}

// Where printed colours get fringes, the user can switch it off: ColorEdgeEmphasis=0.
bool SharpensColours(const ScannerFeatures& scanner) {
    // The model's own ability is the default, and a number in the driver's settings goes before
    // it.
    return ReadDriverNumber("ColorEdgeEmphasis", scanner.sharpensColours) != 0;
}

void LogFeeding(const DocumentScanModeData& page) {
    Log("DefineScanMode; PageCode = 0x32, ScanSide = %d, MF = %d, BATCH = %d, "
        "MaximumNumberOfDocumentsInBatchMode = %d, AUTO_SIZE = %d",
        {int{page.ScanSide}, int{page.MF}, int{page.BATCH}, int{page.MaximumNumberOfDocumentsInBatchMode},
         int{page.AUTO_SIZE}});
}

}  // namespace

// The host makes black and white of pages that it works on.
CurlewDriverC::Composition CurlewDriverC::GetComposition() {
    if (IsImageType(ColourImage)) return Composition::Colour;
    const std::string dither = GetTag(tag::Dither).GetAscii();
    // Grey is also the answer for black and white pictures when the host has to find the page or
    // enhance text, as both need the levels between.
    if (!IsImageType(BitonalImage) || FindsPage() || dither == "Text Enhanced") return Composition::Grey;
    if (LeavesOutBlanks()) return Composition::Grey;  // black and white has lost what is written in pencil
    if (dither != "Error Diffusion") return Composition::Lineart;
    return PartsByPatchCodes() ? Composition::Grey : Composition::Diffusion;  // which hides them
}

// True where the application gets black and white but the scanner sends grey.
bool CurlewDriverC::MakesBlackAndWhite() {
    return IsImageType(BitonalImage) && GetComposition() == Composition::Grey;
}

// Without dithering a single level decides between black and white, and the host applies it, since
// the scanner sent grey.
bool CurlewDriverC::PartsByLevel() {
    return MakesBlackAndWhite() && GetTag(tag::Dither).GetAscii() == "None";
}

// Of pages that aren't parted by a level.
PageTones CurlewDriverC::GetTones() {
    const auto tone = [&](const char* automatic, const char* manual) {
        return GetTagLong(automatic) ? PageTones::normal : static_cast<int>(GetTagLong(manual));
    };
    // When parting by level, BrightnessManual already chooses the slice level in GetSliceLevel.
    // Passing it on as a tone too would count it twice.
    return {.brightness = PartsByLevel() ? PageTones::normal : tone("BrightnessAuto", "BrightnessManual"),
            .contrast = tone("ContrastAuto", "ContrastManual")};
}

// While a page is looked for, the scanner leaves its tones alone.
SideNote CurlewDriverC::DescribeSide(bool isFront) {
    SideNote side{.isFront = isFront, .surplusLines = GetSurplusLines(isFront)};
    // The flag turns round here: this function asks for the front, GetSliceLevel for the back.
    if (PartsByLevel()) side.sliceLevel = GetSliceLevel(!isFront);
    if (FindsPage()) side.tones = GetTones();
    return side;
}

// The brightness is an index into the table of that side, and at() throws if it lies outside. The
// level is at least 1.
int CurlewDriverC::GetSliceLevel(bool isBack) {
    const auto brightness = static_cast<std::size_t>(GetTagLong("BrightnessManual"));
    return std::max<int>(features_.slices[isBack ? 1 : 0].at(brightness), 1);
}

// The back begins backOffset lines later, so the front has that many too many. In fast scans each
// line is used twice, so an offset of 3 makes 6. When no page is looked for, GetSheetLayout limits
// the front's lines instead.
int CurlewDriverC::GetSurplusLines(bool isFront) {
    return FindsPage() && Scan().IsDuplex() && isFront ? features_.backOffset * (ScansFast() ? 2 : 1) : 0;
}

bool CurlewDriverC::ScansFast() {
    return GetResolution() == fastResolution && GetTagLong("ScanningSpeed") && !IsImageType(ColourImage);
}

bool CurlewDriverC::ScansFinely() {
    return GetResolution() == coarseResolution && GetTagLong("ColorSmoothing") && IsImageType(ColourImage);
}

// The units are selected before anything that contains measures, and the mode and colours are sent
// before the windows. The back's window is sent only for both sides.
void CurlewDriverC::DefineScanMode() {
    constexpr int front = 0, both = 2, byHand = 1;
    const Area area = GetScannedArea();
    DocumentScanModeData batch;
    batch.ScanSide = Scan().IsDuplex() ? both : front;
    batch.BothScanMode = Scan().IsDuplex();
    batch.AUTO_SIZE = FindsPage();
    batch.MF = GetTagLong(tag::ManualFeed) == byHand;
    // By hand, the operator feeds each sheet himself, and detection stays off whatever the setting
    // says.
    batch.DoubleFeedDetection = !batch.MF && FindsDoubleFeeds();
    batch.Margin = area.margin != 0;
    batch.AmountOfMargin = area.margin;
    LogFeeding(batch);
    device_.SelectUnits();
    device_.DefineScanMode(batch);
    DefineColours();
    SetWindow(FrontWindow);
    if (Scan().IsDuplex()) SetWindow(BackWindow);
    SendTones();
}

// Between scans, so that it draws in what is put there, or no longer does. Otherwise it hears so with the next scan.
void CurlewDriverC::PrepareFeeder() {
    constexpr int byHand = 1;
    // Before the driver has started, or without a device, there is nobody to tell, and in a scan
    // the command would come in between.
    if (!State().started || IsScanning() || device_.IsNoDevice()) return;
    DocumentScanModeData feeder;
    feeder.BATCH = 0;
    feeder.MF = GetTagLong(tag::ManualFeed) == byHand;
    feeder.DoubleFeedDetection = !feeder.MF && FindsDoubleFeeds();
    const LogStep step("SetScannerStage");
    LogFeeding(feeder);
    // An error here must not make the change of a setting fail, so it is logged and dropped. The
    // claim lives inside the function, so the device is released on errors too.
    const int code = CatchError([&] {
        const DeviceClaim claim = ClaimPlace(device_);
        device_.DefineScanMode(feeder);
    });
    if (code) Log("SetScannerStage --> Error %d raised and ignored", {code});
}

void CurlewDriverC::DefineColours() {
    const bool hasLamps = !IsImageType(ColourImage) && features_.dropsColours;
    const int dropped = hasLamps ? static_cast<int>(GetTagLong("DropOut")) : 0;
    // Dropping a colour and strengthening one exclude each other, and dropping wins. Both are 0 in
    // colour, and for scanners without this feature.
    const int stronger = hasLamps && !dropped ? static_cast<int>(GetTagLong("ColorEmphasis")) : 0;
    DefineScanModeDataDropOut page;
    constexpr int standardEdges = 3;
    // The user's edge setting counts in each case but one: colour pictures whose sharpening is
    // switched off get the standard value.
    page.EdgeEmphasisIntensity = IsImageType(ColourImage) && !SharpensColours(features_)
                                     ? standardEdges
                                     : static_cast<int>(GetTagLong("EdgeEmphasisIntensity"));
    page.FrontDropOutColor = page.BackDropOutColor = dropped;
    page.FrontColorEmphasis = page.BackColorEmphasis = stronger;
    Log("DefineScanMode; PageCode = 0x36, EdgeEmphasis = %d, DropOutColor = %d, EmphasisColor = %d",
        {int{page.EdgeEmphasisIntensity}, dropped, stronger});
    device_.DefineScanMode(page);
}

std::vector<std::uint8_t> CurlewDriverC::DescribeWindow(WindowNumber number) {
    // Set before the settings are read, -1 for the back and 1 for the front, and held until the
    // description is complete.
    const KeyValue side(GetTag(tag::Window), number == BackWindow ? -1 : 1);
    const Area area = GetScannedArea();
    const Composition composition = GetComposition();
    const PageTones tones =
        FindsPage() ? PageTones{} : GetTones();  // dark pictures would pass for the roller

    SetWindowData window;
    window.WindowIdentifier = number;
    window.XAxisResolution = ScansFinely() ? fastResolution : GetResolution();
    // Fast scans read half the lines, 150 per inch at 300 dpi, and GetSheetLayout has each of them
    // used twice.
    window.YAxisResolution = ScansFast() ? GetResolution() / 2 : GetResolution();
    window.XAxisUpperLeft = area.left;
    window.YAxisUpperLeft = area.top;
    window.WindowWidth = area.width;
    // The length is rounded up to a multiple of 8, so 13201 becomes 13208.
    window.WindowLength = ScansFast() ? (area.length + 7) / 8 * 8 : area.length;  // whole lines
    window.Brightness = tones.brightness;
    window.Threshold = GetSliceLevel(number == BackWindow);
    window.Contrast = tones.contrast;
    window.ImageComposition = static_cast<int>(composition);
    // This relies on the order in Composition: those with one bit per dot come up to Diffusion,
    // grey and colour after it. GetSheetLayout does the same.
    window.BitsPerPixel = composition <= Composition::Diffusion ? 1 : 8;
    window.GRC = window.Fill = composition == Composition::Diffusion;
    Log("ImageComposition = %d, BitsPerPixel = %d, GRC = %d",
        {int{window.ImageComposition}, int{window.BitsPerPixel}, int{window.GRC}});
    Log("CompressionType = 0, Brightness = %d, Contrast = %d",
        {int{window.Brightness}, int{window.Contrast}});
    Log("WindowWidth = %d, WindowLength = %d, XAxisUpperLeft = %d, YAxisUpperLeft = %d",
        {area.width, area.length, area.left, area.top});
    Log("XAxisResolution = %d, YAxisResolution = %d",
        {int{window.XAxisResolution}, int{window.YAxisResolution}});
    Log("SetWindow; WindowIdentifier = %d", {static_cast<int>(number)});
    return {window.Span().begin(), window.Span().end()};
}

// What was sent is remembered, so that FetchSheetAgain can tell whether anything has changed.
void CurlewDriverC::SetWindow(WindowNumber number) {
    windows_.at(number) = DescribeWindow(number);
    device_.SendCmdWrite(scsi::SetWindowCDB(windows_.at(number).size()), windows_.at(number));
}

// Reads the same sheet again with other settings. The new windows are compared as bytes with those
// last sent, and if they are equal the sheet stays as it was read.
void CurlewDriverC::FetchSheetAgain() {
    const int sides = Scan().IsDuplex() ? 2 : 1;
    // It starts as a copy, so that for one side the unused back window compares as equal.
    auto wanted = windows_;
    for (int side = 0; side < sides; ++side)
        wanted.at(static_cast<std::size_t>(side)) = DescribeWindow(static_cast<WindowNumber>(side));
    if (wanted == windows_) return;
    windows_ = std::move(wanted);
    for (int side = 0; side < sides; ++side) {
        const auto& window = windows_.at(static_cast<std::size_t>(side));
        device_.SendCmdWrite(ClipWindowCDB(window.size()), window);
    }
    // The layout has to be renewed before reading, as the new windows may bring another width or
    // number of bits.
    sheet_.Begin(GetSheetLayout());
    sheet_.ReadAhead(device_);
}

// How what it sends then lies in the stream. The back has one lamp only, so its colours are its grey.
SheetLayout CurlewDriverC::GetSheetLayout() {
    const Area area = GetScannedArea();
    const Composition composition = GetComposition();
    const int width = area.width * GetResolution() / unitsPerInch;
    const int bits = composition <= Composition::Diffusion ? 1 : 8;
    const bool isColour = composition == Composition::Colour, isDuplex = Scan().IsDuplex();
    // The back's part follows those of the front: part 3 after three colours, part 1 after grey.
    const int colours = isColour ? 3 : 1, back = colours;

    SheetLayout layout;
    layout.dotsToOne = ScansFinely() ? dotsToOne : 1;
    layout.usesOfLine = ScansFast() ? 2 : 1;
    layout.partBytes = PartBytes(width * layout.dotsToOne, bits);
    layout.parts = colours + isDuplex;
    layout.bits = bits;
    // Lines are rounded up to whole bytes: 2550 dots of one bit take 319.
    for (SheetLayout::Side& side : layout.sides) side.width = static_cast<std::size_t>(width * bits + 7) / 8;
    for (int colour = 0; colour < colours; ++colour) {
        layout.sides[0].parts.push_back(colour);
        // The back's one part is entered once for each colour, so in colour its list is 3, 3, 3
        // and each channel gets the same grey.
        if (isDuplex) layout.sides[1].parts.push_back(back);
    }
    if (!isDuplex || features_.backOffset == 0) return layout;
    layout.sides[1].top = features_.backOffset;
    // The front ends where its area does, before the lines that are there just for the late back.
    // The division rounds up: 3301 lines used twice need 1651. While a page is looked for, no
    // limit is set here and DescribeSide passes on the surplus.
    if (!FindsPage())
        layout.sides[0].lines =
            (area.length * GetResolution() / unitsPerInch + layout.usesOfLine - 1) / layout.usesOfLine;
    return layout;
}
