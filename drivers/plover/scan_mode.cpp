// What the scanner is told before it scans.
#include "drivers/plover/driver.h"
#include "drivers/plover/imaging/page_work.h"

using namespace brisca;

// Mode first, then the units, then the windows, whose measures are in those units.
void PloverDriverC::DefineScanMode() {
    enum ScanSide { Front = 0, Both = 2 };
    DefineScanModeData batch;
    batch.ScanSide = Scan().IsDuplex() ? Both : Front;
    batch.AUTO_SIZE = FindsPage(*this);
    // Millimetres to scanner units, multiplied before dividing so that the fraction isn't lost
    // early.
    if (FindsPage(*this)) batch.AmountOfMargin = rollerMillimetres * unitsPerInch * 10 / 254;
    device_.DefineScanMode(batch);

    device_.SelectUnits();
    SetWindow(FrontWindow);
    if (Scan().IsDuplex()) SetWindow(BackWindow);
}

// The chosen area, or all that there is when the page has yet to be found.
SIZE PloverDriverC::GetScannedDots() {
    // DefineScanMode, SetWindow, the tags and the line layout must agree on whether the page is to
    // be found, or lines would be split at the wrong width.
    if (!FindsPage(*this))
        return {static_cast<LONG>(GetTagLong(tag::ImageWidth)),
                static_cast<LONG>(GetTagLong(tag::ImageLength))};
    const SDKRatC resolution = GetTag(tag::XResolution).GetRat();
    const Capabilities& can = GetCapabilities();
    // The largest size times the resolution: 8.5 inches at 200 dots per inch are 1700 dots.
    return {static_cast<LONG>((can.width.maximum * resolution).Whole()),
            static_cast<LONG>((can.length.maximum * resolution).Whole())};
}

// Both sides have the front's area, since they come line by line.
void PloverDriverC::SetWindow(WindowNumber number) {
    const KeyValue front(GetTag(tag::Window), 1);
    const auto units = [&](const char* name) { return (GetTagByName(name).GetRat() * unitsPerInch).Whole(); };
    SetWindowData window;
    window.WindowIdentifier = number;
    window.XAxisResolution = GetTag(tag::XResolution).GetRat().Whole();
    window.YAxisResolution = GetTag(tag::YResolution).GetRat().Whole();
    if (FindsPage(*this)) {
        const SIZE all = GetScannedDots();
        // Goes back from whole dots to units, so that the scanner's width matches the one the host
        // reckons with. The corner isn't set in this case.
        window.WindowWidth = all.cx * unitsPerInch / window.XAxisResolution;
        window.WindowLength = all.cy * unitsPerInch / window.YAxisResolution;
    } else {
        window.XAxisUpperLeft = units("XPositionInch");
        window.YAxisUpperLeft = units("YPositionInch");
        window.WindowWidth = units("ImageWidthInch");
        window.WindowLength = units("ImageLengthInch");
    }
    // Bitonal is asked for as grey too; PloverPageStage makes it black and white.
    window.ImageComposition = scsi::compositions[IsImageType(ColourImage) ? ColourImage : GreyImage];
    device_.SendCmdWriteBlock(scsi::SetWindowCDB(static_cast<int>(window.GetLength())), window);
}

LineLayout PloverDriverC::GetLineLayout() {
    const int width = GetScannedDots().cx;
    const int colours = IsImageType(ColourImage) ? 3 : 1, sides = Scan().IsDuplex() ? 2 : 1;
    LineLayout layout{.partBytes = PartBytes(width, 8), .parts = colours * sides, .sides = {}};
    // Deals the parts of a line out in turn. In colour with both sides there are six: 0, 2 and 4
    // go to the front, 1, 3 and 5 to the back. With one side all go to the front.
    for (int part = 0; part < layout.parts; ++part)
        layout.sides[static_cast<std::size_t>(part % sides)].push_back(part);
    return layout;
}
