// One picture of each sheet, as the settings want it. The scanner measures in 1/1200 inch.
#include <algorithm>
#include <numeric>
#include <string_view>

#include "drivers/wendrel/driver.h"
#include "kit/settings/standard_settings.h"

using namespace wendrel;

namespace {

constexpr int unitsPerInch = 1200;
enum Composition { Lineart = 0, Halftone = 1, Grey = 2, Colour = 5 };
constexpr std::uint32_t ownTable = 0x80;  // a pattern or a curve that was sent before

// The codes that the scanner has for the sizes of documents.
constexpr std::pair<std::string_view, int> documentCodes[] = {
    {"Business Card", 1}, {"A3", 3},  {"A4", 4},  {"A5", 5},  {"A6", 6},
    {"Letter", 7},        {"B4", 12}, {"B5", 13}, {"B6", 14}, {"Legal", 15},
};

// Letter paper, 8.5 inches wide, has 10200 units.
std::uint32_t ToUnits(SDKRatC inches) {
    return static_cast<std::uint32_t>((inches * unitsPerInch).Whole());
}

std::uint32_t DotsToUnits(TagLong dots, SDKRatC resolution) {
    // Rounds up, so that converting back doesn't lose a dot. 100 dots at 350 dpi are 342.86 units:
    // 343 gives 100 whole dots again, but 342 only 99. The resolution must not be 0.
    const SDKRatC units = SDKRatC(dots) * unitsPerInch / resolution;
    return static_cast<std::uint32_t>((units.numerator + units.denominator - 1) / units.denominator);
}

// An area without any width is as good as none: it becomes a narrow one that is there.
void Widen(TagLong& position, TagLong& extent) {
    constexpr TagLong narrow = 32;
    if (extent != 0) return;
    extent = narrow;
    // A position above 0 moves back and 0 moves forward: 100 becomes 68, and 0 becomes 32.
    position += position > 0 ? -narrow : narrow;
}

std::uint32_t Rest(std::uint32_t whole, std::uint32_t left, std::uint32_t extent) {
    // The numbers are unsigned, so an area that reaches beyond the whole has to be caught before
    // the subtraction, which would wrap around to a huge value.
    return whole > left + extent ? whole - left - extent : 0;
}

}  // namespace

// Lines have a whole number of 16-bit words in each kind of image.
std::uint32_t WholeWords(std::uint32_t units, SDKRatC resolution) {
    constexpr int step = 16;
    // To dots, down to a multiple of 16, and back to units: 10200 units at 200 dpi are 1700 dots,
    // cut to 1696, which makes 10176 units.
    return DotsToUnits((SDKRatC(units) * resolution / unitsPerInch).Whole() / step * step, resolution);
}

// A crooked sheet needs a wider window than a straight one.
int SkewedWidth(int width, int length, int widest) {
    constexpr double cosine = 0.990268, sine = 0.139173;  // of 8 degrees
    // The width of the box around the turned sheet. Letter, 10200 by 13200, needs 10100.7 +
    // 1837.1, so 11937. For a very short sheet this falls below the width itself, which is why the
    // larger of both counts before the limit of the scanner.
    const int needed = static_cast<int>(width * cosine + length * sine);
    return std::min(std::max(needed, width), widest);
}

// What darker values than this become black: 256 is the lightest page. 0 leaves it to the scanner.
int BrightnessCode(TagLong brightness) {
    // These settings are names and not amounts: 0 means dark and gets code 51.
    enum { Dark = 0, Normal = -1, Light = -2 };
    // 256 - 256 would be 0, which leaves the choice to the scanner, so 1 is the lowest code sent
    // for a light page. Below that the scale is turned round: a setting of 1 gives 255, and 255
    // gives 1.
    if (brightness >= 256) return 1;
    if (brightness > 0) return static_cast<int>(256 - brightness);
    return brightness == Dark ? 51 : brightness == Normal ? 128 : brightness == Light ? 205 : 0;
}

int HalftoneCode(std::string_view dither) {
    constexpr std::pair<std::string_view, int> codes[] = {
        {"Error Diffusion", 0},  {"Bayer Dither 64", 1}, {"Bayer Dither 16", 2},
        {"45 deg. Halftone", 3}, {"0 deg. Halftone", 4}, {"User Downloaded", ownTable}};
    for (const auto& [name, code] : codes)
        if (name == dither) return code;
    // A name that isn't in the list means no pattern, and FillImageKind then keeps plain lineart.
    return noHalftone;
}

int DocumentCode(std::string_view pageSize) {
    // Only the beginning has to match, so a name with more text after "A4" still gives 4. No name
    // in the list begins with another, so their order doesn't matter. Unlisted sizes give 0.
    for (const auto& [name, code] : documentCodes)
        if (pageSize.starts_with(name)) return code;
    return 0;
}

void WendrelDriverC::SendWindows() {
    // 1 is the front and -1 the back. The front must come first, as SendTables sends the curve
    // with it.
    for (const int side : {1, -1})
        if (side > 0 || Scan().IsDuplex()) SendWindow(side);
}

void WendrelDriverC::SendWindow(int side) {
    // Makes this side the current one for the settings that are read while the window is filled,
    // so it has to come before the calls below.
    const KeyValue current(GetTag(tag::Window), side);
    SendTables(side);
    SetWindowData window;
    FillWindow(window, side);
    // The window's length depends on the tables in use. Command and data must agree on it.
    const std::size_t length = tables_.windowLength;
    device_.SendCmdWriteBlock(SetWindowCDB(length), window, length);
}

void WendrelDriverC::FillWindow(SetWindowData& window, int side) {
    window.WindowIdentifier = side > 0 ? FrontWindow : BackWindow;
    window.ContinuousScanningPage = GetSheetsAhead();
    FillArea(window);
    FillImageKind(window);
    FillTone(window);
    FillFeeding(window);
}

// How many sheets the scanner feeds by itself: 0 one, 255 all.
int WendrelDriverC::GetSheetsAhead() {
    // The scanner may go ahead only if the next sheet needs no decision first. Measuring each
    // sheet or looking for control sheets rules that out.
    if (!ScansAhead() || MeasuresEachSheet() || FindsControlSheets()) return 0;
    const auto pages = static_cast<int>(GetTagLong(tag::ScanAheadMaxPages));
    if (pages != 0 && DetectsControlSheets()) return 0;  // they change how many sheets make so many pages
    // Sheets still owed go before the number that the settings ask for.
    if (run_.sheetsOwed > 0) return run_.sheetsOwed;
    // A maximum of 0 pages means no limit.
    if (pages == 0) return allSheets;
    // Pages become sheets, rounded up: five pages on both sides need three sheets. The field holds
    // no more than 255.
    return std::min(Scan().IsDuplex() ? (pages + 1) / 2 : pages, allSheets);
}

// ---- Where

void WendrelDriverC::FillArea(SetWindowData& window) {
    // When the page goes through a quarter turned, the application's X runs along the feeding
    // direction, so the two resolutions change places.
    const bool isTurned = IsQuarterTurned(*this);
    const auto resolution = [&](int tag) { return static_cast<std::uint32_t>(GetTag(tag).GetRat().Whole()); };
    window.XAxisResolution = resolution(isTurned ? tag::YResolution : tag::XResolution);
    window.YAxisResolution = resolution(isTurned ? tag::XResolution : tag::YResolution);
    window.LongPaperMode = IsOn("LongPaper");
    window.ScanMode = IsOn("LengthControl");

    const ScannedArea area = GetScannedArea();
    // No code for the document: its size is given in the two fields below.
    window.StandardDocument = 0;
    window.DocumentWidth = area.documentWidth;
    window.DocumentLength = area.documentLength;
    window.XAxisUpperLeft = area.left;
    window.YAxisUpperLeft = area.top;
    window.WindowWidth = area.width;
    window.WindowLength = area.length;
}

ScannedArea WendrelDriverC::GetScannedArea() {
    if (!ScansWholePage() || IsOn("SubWindow")) return GetChosenArea();
    const PageDimensions page = GetPageDimensions(*this, false);
    const std::uint32_t width = ToUnits(page.width), length = ToUnits(page.length);
    // The resolution across the paper path, the one that decides how long a line is.
    const SDKRatC resolution = GetTag(IsQuarterTurned(*this) ? tag::YResolution : tag::XResolution).GetRat();
    // Only the window is cut to whole words. The document keeps its full width: letter at 200 dpi
    // has a window of 10176 in a document of 10200.
    return {0, 0, WholeWords(width, resolution), length, width, length};
}

// The settings tell the area of the delivered page, which may go through the scanner turned. Sides that come together have one
// size, but parts of them don't.
ScannedArea WendrelDriverC::GetChosenArea() {
    const PageDimensions delivered = GetPageDimensions(*this, true),
                         scanned = GetPageDimensions(*this, false);
    const std::uint32_t documentWidth = ToUnits(scanned.width), documentLength = ToUnits(scanned.length);
    const SDKRatC xResolution = GetTag(tag::XResolution).GetRat(),
                  yResolution = GetTag(tag::YResolution).GetRat();
    const int firstEdge = GetSideOrientation(*this);
    // Read before the size is looked up under another side, so x stays this side's own.
    TagLong x = GetTagLong(tag::XPosition);
    const bool hasOwnSize = IsOn("SubWindow") || model_.sides == SideOrder::OneAfterTheOther;
    // From here on the settings are those of side 1, unless the sides or parts may have sizes of
    // their own. The extents and y are read after this for that reason.
    const KeyValue sized(GetTag(tag::Window), hasOwnSize ? GetTagLong(tag::Window) : 1);
    TagLong xExtent = GetTagLong(tag::ImageWidth), y = GetTagLong(tag::YPosition),
            yExtent = GetTagLong(tag::ImageLength);
    Widen(x, xExtent);
    Widen(y, yExtent);
    const std::uint32_t width = DotsToUnits(xExtent, xResolution), length = DotsToUnits(yExtent, yResolution);
    // The furthest left edge at which the area still fits on the page. With 7200 of 10200 units
    // that is 3000, so a left edge of 3600 is drawn back to 3000.
    const std::uint32_t most = Rest(ToUnits(delivered.width), 0, width);
    const std::uint32_t left = std::min(DotsToUnits(x, xResolution), most), top = DotsToUnits(y, yResolution);
    const std::uint32_t right = Rest(ToUnits(delivered.width), left, width);
    const std::uint32_t bottom = Rest(ToUnits(delivered.length), top, length);

    enum FirstEdge { Top = 1, Left, Bottom, Right };
    // The edge of the delivered page that enters first becomes the top of the scan. Take an area
    // at 1200, 600 of 6000 by 3000 on letter, which leaves 3000 to the right and 9600 below. With
    // the left edge first it lies at 9600, 1200 and measures 3000 by 6000; with the bottom first
    // it lies at 3000, 9600 and keeps its size. The document's size was already taken as scanned
    // and isn't swapped.
    switch (firstEdge) {
        case Left: return {bottom, left, length, width, documentWidth, documentLength};
        case Bottom: return {right, bottom, width, length, documentWidth, documentLength};
        case Right: return {top, right, length, width, documentWidth, documentLength};
        default: return {left, top, width, length, documentWidth, documentLength};
    }
}

bool WendrelDriverC::DeliversWholePage() {
    return IsOn("LengthControl");
}

PageDots WendrelDriverC::GetScannedDots() {
    const RECT place = ToDots(GetScannedArea());
    return {place.right - place.left, place.bottom - place.top};
}

std::vector<int> WendrelDriverC::GetParts() {
    // Parts count from 1: three give 1, 2, 3, and none gives an empty list.
    std::vector<int> parts(static_cast<std::size_t>(GetTagLong("SubWindowCount")));
    std::iota(parts.begin(), parts.end(), 1);
    return parts;
}

RECT WendrelDriverC::GetPlaceOnSheet() {
    // The qualified name calls this class's version even where a derived class has its own.
    return ToDots(WendrelDriverC::GetScannedArea());
}

RECT WendrelDriverC::ToDots(const ScannedArea& area) {
    const bool isTurned = IsQuarterTurned(*this);
    const auto dots = [&](std::uint32_t units, int resolution) {
        return static_cast<LONG>((SDKRatC(units) * GetTag(resolution).GetRat() / unitsPerInch).Whole());
    };
    const int across = isTurned ? tag::YResolution : tag::XResolution,
              along = isTurned ? tag::XResolution : tag::YResolution;
    const LONG left = dots(area.left, across), top = dots(area.top, along);
    // Position and size are converted apart and then added, so the same size gives the same number
    // of dots wherever the area lies.
    return {left, top, left + dots(area.width, across), top + dots(area.length, along)};
}

// ---- What kind of image

int WendrelDriverC::GetScannedBits() {
    // One for black and white, 8 for grey, 24 for three samples of 8.
    return static_cast<int>(GetTagLong(tag::BitsPerSample) * GetTagLong(tag::SamplesPerPixel));
}

void WendrelDriverC::FillImageKind(SetWindowData& window) {
    const int bits = GetScannedBits();
    window.BitsPerPixel = static_cast<std::uint32_t>(bits);
    window.ImageComposition = bits == 1 ? Lineart : bits == 24 ? Colour : Grey;
    window.BitOrdering = 1;
    // Only images of one bit can have a pattern; for others the dither setting is ignored.
    const int halftone = bits == 1 ? HalftoneCode(GetTag(tag::Dither).GetAscii()) : noHalftone;
    if (halftone == noHalftone) return;
    window.ImageComposition = Composition::Halftone;
    window.HalftonePattern = static_cast<std::uint32_t>(halftone);
}

void WendrelDriverC::FillTone(SetWindowData& window) {
    const int brightness = BrightnessCode(GetTagLong(tag::Brightness));
    // Both fields get the same code, whichever of them the scanner goes by.
    window.Brightness = window.Threshold = static_cast<std::uint32_t>(brightness);
    window.Contrast = static_cast<std::uint32_t>(GetTagLong(tag::Contrast));
    const TagLong emphasis = GetTagLong("ImgEmphasis"), curve = GetTagLong("Gamma");
    // Values outside 1 to 4 mean no emphasis.
    window.ImageEmphasis = 1 <= emphasis && emphasis <= 4 ? static_cast<std::uint32_t>(emphasis) : 0;
    // An own curve is referred to as a table, which SendTables has sent by now.
    window.GammaCorrection = curve == ownCurve ? ownTable : static_cast<std::uint32_t>(curve);
    window.Lamp = static_cast<std::uint32_t>(GetTagLong("LightSource"));
    window.RemoveShadow = IsOn("RemoveShadow");
    window.ScanArea = static_cast<std::uint32_t>(GetTagLong("FitToPage"));
}

// ---- How the paper comes

void WendrelDriverC::FillFeeding(SetWindowData& window) {
    window.FstSpeed = IsFastColour();
    window.DoubleFeed = IsOn("DetectDoubleFeed");
    // The scanner counts differently from the setting, with 0 for normal. The clamp keeps a stray
    // value inside the table.
    constexpr std::uint32_t sensitivities[] = {2, 0, 1};  // low, normal, high
    if (FindTagByName("Sensitivity"))
        window.DfeedSens = sensitivities[std::clamp<TagLong>(GetTagLong("Sensitivity"), 0, 2)];
    // The setting may be on although this model can't do it, so the feature is asked as well. The
    // same goes for skew.
    window.DFeedAction = features_.stopsAtDoubleFeed && IsOn("DoubleFeedAction");
    window.StopSkew = features_.stopsAtSkew && IsOn("SkewStop");

    enum { On = 1, StartButton = 2 };
    // Other values, such as 3 for the automatic start, leave both fields as they are.
    const TagLong manual = GetTagLong("ManualFeed");
    if (manual == On) window.Manualfeedmode = 3;
    if (manual == StartButton) {
        window.Manualfeedmode = 2;
        window.StopMode = 1;
    }
}
