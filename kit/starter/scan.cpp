// The windows are set once a batch; then each sheet is fed, photographed and read side by side.
#include "kit/scan/read_piece.h"
#include "kit/starter/driver.h"
#include "platform/scsi/scsi_blocks.h"

// The order matters: WindowsOfSheet takes one or two from the front of this array, and DevReadNext
// uses the side as its index.
constexpr std::uint8_t windows[] = {0x00, 0x80};  // front, back

void StarterDriverC::DevStartBatch() {
    constexpr int longestWarmUp = 120'000;  // milliseconds
    // A scanner that has just been switched on or is still warming up may refuse commands, so this
    // comes before the windows are set.
    KeepTrying(longestWarmUp, {error::UnitAttention, error::NotReady},
               [&] { device_.SendCmd(scsi::TestUnitReadyCDB()); });
    for (const int window : WindowsOfSheet()) SetWindow(window);
}

// The span points into the constant array above and so stays valid after the return.
std::span<const std::uint8_t> StarterDriverC::WindowsOfSheet() {
    return std::span(windows).first(Scan().IsDuplex() ? 2 : 1);
}

void StarterDriverC::SetWindow(int number) {
    // Positions and sizes go out in 1/1200 inch, with the fraction cut off: 8 1/2 inches are
    // 10200, and 21 cm, which is 1050/127 inch, are 9921.
    const auto units = [&](const char* name) { return (GetTagByName(name).GetRat() * 1200).Whole(); };
    scsi::WindowData window;
    window.Identifier = number;
    window.XResolution = GetTag(tag::XResolution).GetRat().Whole();
    window.YResolution = GetTag(tag::YResolution).GetRat().Whole();
    window.UpperLeftX = units("XPositionInch");
    window.UpperLeftY = units("YPositionInch");
    window.Width = units("ImageWidthInch");
    window.Length = units("ImageLengthInch");
    window.Threshold = GetTagLong("Threshold");
    window.ImageComposition = scsi::compositions[GetImageType()];
    window.BitsPerPixel = GetTagLong(tag::BitsPerSample);
    device_.SetWindow(window);
}

// One SCAN names all windows of the sheet, so both sides come from a single pass. The sheet has to
// be loaded first.
void StarterDriverC::DevStartWindow() {
    if (!Scan().IsSheetStart()) return;  // the back was photographed together with the front
    device_.SendCmd(scsi::ObjectPositionCDB(scsi::Position::Load));
    device_.SendCmdWrite(scsi::ScanCDB(WindowsOfSheet().size()), WindowsOfSheet());
}

void StarterDriverC::DevReadNext(SDKMsgPtr& data) {
    constexpr int length = 0x80000;
    // The negated flag picks the window: 0 for the front gives 0x00, 1 for the back gives 0x80.
    ReadPiece(device_, scsi::ReadCDB(0x00, length, windows[!Scan().IsFrontSide()]), length, data);
}

void StarterDriverC::DevEndBatch() {
    device_.SendCmd(scsi::ObjectPositionCDB(scsi::Position::Unload));
}
