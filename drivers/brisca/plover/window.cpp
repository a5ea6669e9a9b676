// What the scanner is told before it scans: a page for each subject, the window, the tones.
#include <algorithm>
#include <cmath>

#include "drivers/brisca/plover/driver.h"
#include "drivers/brisca/plover/imaging/page_work.h"
#include "drivers/brisca/plover/settings.h"

using namespace brisca;

namespace {

int ToDots(int units, int resolution) {
    return units * resolution / unitsPerInch;
}

}  // namespace

// ---- Which part of the paper's path

PloverDriverC::Area PloverDriverC::GetArea(int window) {
    // Window says which side's settings are read: 1 is the front, -1 the back. The lines below
    // have to run while it is set.
    const KeyValue side(GetTag(tag::Window), window);
    const auto [left, top, width, length] = GetScannedPlace(*this);
    const auto units = [&](TagLong dots) { return static_cast<int>(dots) * unitsPerInch / GetResolution(); };
    return {units(left), units(top), units(width), units(length)};
}

int PloverDriverC::GetResolution() {
    return static_cast<int>(GetTag(tag::XResolution).GetRat().Whole());
}

// Both sides come line by line, so one area holds what is wanted of either.
PloverDriverC::Area PloverDriverC::GetScannedArea() {
    // Where the page has yet to be found, the whole path is scanned and no margin is added, since
    // the path has no room beyond it.
    if (FindsPage(*this)) return GetPath();
    Area area = Scan().IsDuplex() ? GetBothAreas() : GetArea(1);
    area.width += 2 * GetMargin();
    area.length += 2 * GetMargin();
    return area;
}

PloverDriverC::Area PloverDriverC::GetBothAreas() {
    // The smallest area around both: a front from 0 to 100 and a back from 20 to 120 give left 0
    // and width 120.
    const Area front = GetArea(1), back = GetArea(-1);
    const int left = std::min(front.left, back.left), top = std::min(front.top, back.top);
    return {left, top, std::max(front.left + front.width, back.left + back.width) - left,
            std::max(front.top + front.length, back.top + back.length) - top};
}

PloverDriverC::Area PloverDriverC::GetPath() {
    const Capabilities& can = GetCapabilities();
    const auto units = [](SDKRatC inches) { return static_cast<int>((inches * unitsPerInch).Whole()); };
    return {0, 0, units(can.width.maximum), units(can.length.maximum)};
}

// Whole dots around the page, as far as the path has room for them.
int PloverDriverC::GetMargin() {
    if (!GetTagLong("Margin")) return 0;
    const int resolution = GetResolution();
    const Area pages = GetBothAreas(), path = GetPath();
    // What the path has left to the right of the pages or below them, whichever is less. It is
    // halved in the next step because the margin is needed at both edges.
    const int room = std::min(path.width - pages.left - pages.width, path.length - pages.top - pages.length);
    // With room for 60 dots and a Marginmm of 20 dots, 30 would fit and 20 are used; with room for
    // 20 it is 10. Pages that reach beyond the path make the room negative and give 0.
    const int dots = std::clamp(ToDots(room / 2, resolution), 0, Dots(GetTagLong("Marginmm"), resolution));
    return dots * unitsPerInch / resolution;
}

SheetLayout PloverDriverC::GetSheetLayout() {
    const int resolution = GetResolution();
    const int colours = IsImageType(ColourImage) ? 3 : 1, cameras = Scan().IsDuplex() ? 2 : 1;
    const Area scanned = GetScannedArea();
    SheetLayout layout{.partBytes = PartBytes(ToDots(scanned.width, resolution), 8),
                       .parts = colours * cameras,
                       .sides = {}};
    for (int side = 0; side < cameras; ++side) {
        const bool isFront = (side == 0) != BacksComeFirst();
        SheetLayout::Side& wanted = layout.sides[static_cast<std::size_t>(side)];
        // In a scanned line the cameras take turns within each colour. For a colour scan of both
        // sides the front gets parts 0, 2, 4 and the back 1, 3, 5; in a grey one they get 0 and 1.
        for (int colour = 0; colour < colours; ++colour)
            wanted.parts.push_back(colour * cameras + (isFront ? 0 : 1));
        const Area page = FindsPage(*this) ? scanned : GetArea(isFront ? 1 : -1);
        const int margin = FindsPage(*this) ? 0 : 2 * GetMargin();
        wanted.left = static_cast<std::size_t>(ToDots(page.left - scanned.left, resolution));
        wanted.width = static_cast<std::size_t>(ToDots(page.width + margin, resolution));
        // A side as high as the scan keeps the top and lines that the layout was made with.
        // IsPassedOn() compares them with 0 and INT_MAX, so setting them here would have the lines
        // copied instead of passed on.
        if (page.top == scanned.top && page.length + margin >= scanned.length) continue;
        wanted.top = ToDots(page.top - scanned.top, resolution);
        wanted.lines = ToDots(page.length + margin, resolution);
    }
    return layout;
}

// ---- Pages of DEFINE SCAN MODE

void PloverDriverC::DefineScanMode() {
    enum ScanSide { Front = 0, Both = 2 };
    constexpr TagLong byHand = 1;
    const LogStep step("ScanConditionSetup");
    LogHeaviestImage();
    DefineScanModeData batch;
    batch.ScanSide = Scan().IsDuplex() ? Both : Front;
    batch.AUTO_SIZE = FindsPage(*this);
    batch.MF = GetTagLong("ManualFeedEx") == byHand;
    batch.AmountOfMargin = FindsPage(*this) ? Dots(rollerMillimetres, unitsPerInch) : GetMargin();
    // Chosen before the page and the windows are sent, because the margin and the areas are
    // numbers in these units.
    device_.SelectUnits();
    device_.DefineScanMode(batch);
    DefineColours();
    DefineAddOns();

    const Area area = GetScannedArea();
    SetWindow(FrontWindow, area);
    if (Scan().IsDuplex()) SetWindow(BackWindow, area);
    SendTones();
}

void PloverDriverC::DefineColours() {
    // True when the picture is not in colour. Only then do the dropout and emphasis colours go
    // out; a colour scan sends 0 for the four of them.
    const bool hasColours = !IsImageType(ColourImage);
    const auto colour = [&](const char* name) { return hasColours ? static_cast<int>(GetTagLong(name)) : 0; };
    const auto smooths = [&](int window) {
        const KeyValue side(GetTag(tag::Window), window);
        return GetTagLong("FilterEnhancedColor") != 0;
    };
    DefineScanModeDataDropOut page;
    page.EdgeEmphasisIntensity =
        ReadHiddenSetting("Edge Cancel") ? 0 : static_cast<int>(GetTagLong("EdgeEmphasisEx"));
    page.FrontDropOutColor = colour("DropOutFront");
    page.BackDropOutColor = colour("DropOutBack");
    // A dropout colour displaces the emphasis on the same side: a DropOutFront of 2 sends 0 as
    // emphasis, whatever ColorEmphasisFront says.
    page.FrontColorEmphasis = page.FrontDropOutColor ? 0 : colour("ColorEmphasisFront");
    page.BackColorEmphasis = page.BackDropOutColor ? 0 : colour("ColorEmphasisBack");
    page.FrontFilterMode = smooths(1);
    page.BackFilterMode = smooths(-1);
    device_.DefineScanMode(page);
}

void PloverDriverC::DefineAddOns() {
    DefineScanModeDataAddon page;
    page.Imprinter = Prints();
    page.DFDthickness = GetTagLong("DetectDoubleFeedThickness") != 0;
    page.DFDlength = GetTagLong("DetectDoubleFeedLength") != 0;
    page.MICREnable = ReadsChequeLine();
    page.FlapperEnable = ReadsChequeLine() && Sorts();
    // What the add-ons need is sent before the page that switches them on.
    if (Prints()) DefineImprint(GetTagLong(tag::NextNumber));
    if (ReadsChequeLine()) DefineChequeReader();
    if (page.FlapperEnable) DefineSorter();
    device_.DefineScanMode(page);
}

// ---- Window and tones

void PloverDriverC::SetWindow(WindowNumber number, const Area& area) {
    const int resolution = GetResolution();
    SetWindowData window;
    window.WindowIdentifier = number;
    window.XAxisResolution = resolution;
    window.YAxisResolution = resolution;
    window.XAxisUpperLeft = area.left;
    window.YAxisUpperLeft = area.top;
    window.WindowWidth = area.width;
    window.WindowLength = area.length;
    // Whatever isn't colour is scanned in grey, which fits the 8 bits a dot that GetSheetLayout()
    // counts with.
    window.ImageComposition = scsi::compositions[IsImageType(ColourImage) ? ColourImage : GreyImage];
    device_.SetWindow(window);
}

// A curve for each side. The scanner keeps what it got until it is switched off, and others may have sent theirs since the
// last scan.
void PloverDriverC::SendTones() {
    constexpr struct {
        int table, whose;
        const char *mode, *factor;
    } sides[] = {{tag::FrontTones, 0x8200, "GammaModeGrayFront", "GammaFactorGrayFront"},
                 {tag::BackTones, 0xC200, "GammaModeGrayBack", "GammaFactorGrayBack"}};
    const bool isCustom = GetTagLong("Gamma") != 0;
    for (const auto& side : sides) {
        ToneTable tones;
        // A factor of 1 leaves each level as it is, and so does a scan without custom tones. A
        // factor of 2 lifts the middle: level 64 becomes 255 * (64 / 255)^0.5, about 127.7,
        // rounded to 128.
        const double exponent = 1 / (isCustom ? GetTagByName(side.factor).GetRat().ToDouble() : 1);
        for (std::size_t level = 0; level < tones.size(); ++level) {
            // Mode 0 takes the levels from the side's table, any other mode from the curve of the
            // factor.
            const bool byTable = isCustom && !GetTagLong(side.mode);
            tones[level] =
                byTable ? static_cast<std::uint8_t>(GetTagLong(side.table, static_cast<int>(level)))
                        : static_cast<std::uint8_t>(std::lround(255 * std::pow(level / 255.0, exponent)));
        }
        device_.SendTones(side.whose, tones);
    }
}
