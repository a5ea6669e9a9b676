// What the scanner is told before it scans.
#include "drivers/plover/driver.h"

using namespace brisca;

void PloverDriverC::DefineScanMode() {
    enum ScanSide { Front = 0, Both = 2 };
    DefineScanModeData batch;
    batch.ScanSide = Scan().IsDuplex() ? Both : Front;
    device_.DefineScanMode(batch);

    device_.SelectUnits();
    SetWindow(FrontWindow);
    if (Scan().IsDuplex()) SetWindow(BackWindow);
}

// Both sides have the front's area, since they come line by line.
void PloverDriverC::SetWindow(WindowNumber number) {
    const KeyValue front(GetTag(tag::Window), 1);
    const auto units = [&](const char* name) { return (GetTagByName(name).GetRat() * unitsPerInch).Whole(); };
    SetWindowData window;
    window.WindowIdentifier = number;
    window.XAxisResolution = GetTag(tag::XResolution).GetRat().Whole();
    window.YAxisResolution = GetTag(tag::YResolution).GetRat().Whole();
    window.XAxisUpperLeft = units("XPositionInch");
    window.YAxisUpperLeft = units("YPositionInch");
    window.WindowWidth = units("ImageWidthInch");
    window.WindowLength = units("ImageLengthInch");
    window.ImageComposition = scsi::compositions[IsImageType(ColourImage) ? ColourImage : GreyImage];
    device_.SendCmdWriteBlock(scsi::SetWindowCDB(static_cast<int>(window.GetLength())), window);
}

LineLayout PloverDriverC::GetLineLayout() {
    const int width = static_cast<int>(GetTagLong(tag::ImageWidth));
    const int colours = IsImageType(ColourImage) ? 3 : 1, sides = Scan().IsDuplex() ? 2 : 1;
    LineLayout layout{.partBytes = PartBytes(width, 8), .parts = colours * sides, .sides = {}};
    for (int part = 0; part < layout.parts; ++part)
        layout.sides[static_cast<std::size_t>(part % sides)].push_back(part);
    return layout;
}
