// One batch: the windows are set once, then each sheet is fed, scanned and read window by window.
#include <algorithm>

#include "kit/scan/read_piece.h"
#include "kit/test_driver/commands.h"
#include "kit/test_driver/driver.h"

using namespace test_driver;

// The scanner numbers its windows from 0 on the front and from 80h on the back.
static int IdOf(int window) {
    return window < 0 ? 0x7F - window : std::max(window - 1, 0);
}

void TestDriverC::DevStartBatch() {
    constexpr int longestWarmUp = 120'000;  // milliseconds
    KeepTrying(longestWarmUp, {error::UnitAttention, error::NotReady},
               [&] { device_.SendCmd(scsi::TestUnitReadyCDB()); });
    device_.SendCmd(scsi::ReserveUnitCDB());
    for (const int window : WindowsOfSheet()) SetWindow(window);
}

// As the setting "Window" names them.
std::vector<int> TestDriverC::WindowsOfSheet() {
    if (Scan().CurrentWindow() == 0) return {0};  // the only one
    std::vector<int> windows;
    for (int window = 1; window <= GetTagLong(tag::WindowCountFront, 0, 1); ++window)
        windows.push_back(window);
    if (!Scan().IsDuplex()) return windows;
    for (int window = 1; window <= GetTagLong(tag::WindowCountBack, 0, 1); ++window)
        windows.push_back(-window);
    return windows;
}

void TestDriverC::SetWindow(int number) {
    const KeyValue selected(GetTagByName("Window"), number);  // its own threshold and area
    const auto units = [&](const char* name) { return (GetTagByName(name).GetRat() * 1200).Whole(); };
    scsi::WindowData window;
    window.Identifier = IdOf(number);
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

void TestDriverC::DevStartWindow() {
    if (!Scan().IsSheetStart()) return;  // scanned together with the first
    if (!Scan().IsFlatbed()) device_.SendCmd(scsi::ObjectPositionCDB(scsi::Position::Load));
    std::vector<std::uint8_t> ids;
    for (const int window : WindowsOfSheet()) ids.push_back(static_cast<std::uint8_t>(IdOf(window)));
    device_.SendCmdWrite(scsi::ScanCDB(ids.size()), ids);
}

void TestDriverC::SendWindowTags() {
    SDKDriverBaseC::SendWindowTags();
    PictureSizeData size;
    device_.ReadData(0x80, size, IdOf(Scan().CurrentWindow()));
    PutTag(tag::ImageWidth, size.Width);
    PutTag(tag::ImageLength, size.Rows);
    isSeparator_ = size.Separator && Scan().IsSheetStart();
    ReportSeparator(false);
}

// Some ways to treat a separator sheet leave its page out from the start, others break it off.
void TestDriverC::ReportSeparator(bool isRead) {
    constexpr TagLong breakOff = 5;
    if (isSeparator_ && isRead == (GetTagLong(tag::DetectJobSeparator) >= breakOff)) Scan().OnJobSeparator();
}

void TestDriverC::DevReadFirst(SDKMsgPtr& data) {
    ReportSeparator(true);
    DevReadNext(data);
}

void TestDriverC::DevReadNext(SDKMsgPtr& data) {
    constexpr int length = 0x80000;
    ReadPiece(device_, scsi::ReadCDB(0x00, length, IdOf(Scan().CurrentWindow())), length, data);
}

void TestDriverC::DevEndBatch() {
    device_.SendCmd(scsi::ObjectPositionCDB(scsi::Position::Unload));
    device_.SendCmd(scsi::ReleaseUnitCDB());
}
