// One batch: the windows are set once, then each sheet is fed, scanned and read window by window. Without a scanner
// (the connection "None") three sheets are drawn.
#include <algorithm>

#include "kit/test_driver/commands.h"
#include "kit/test_driver/driver.h"

using namespace test_driver;

constexpr std::size_t readLength = 0x80000;

// The scanner numbers its windows from 0 on the front and from 80h on the back.
static int IdOf(int window) {
    return window < 0 ? 0x7F - window : std::max(window - 1, 0);
}

void TestDriverC::CheckReady() {
    try {
        device_.SendCmd(scsi::TestUnitReadyCDB());
    } catch (int code) {  // it tells once that it has been switched on
        if (code != error::UnitAttention) throw;
        device_.SendCmd(scsi::TestUnitReadyCDB());
    }
}

void TestDriverC::DevStartBatch(int) {
    if (device_.IsNoDevice()) return;
    CheckReady();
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
    SetWindowData window;
    window.WindowIdentifier = IdOf(number);
    window.XResolution = GetTag(tag::XResolution).GetRat().Whole();
    window.YResolution = GetTag(tag::YResolution).GetRat().Whole();
    window.UpperLeftX = units("XPositionInch");
    window.UpperLeftY = units("YPositionInch");
    window.Width = units("ImageWidthInch");
    window.Length = units("ImageLengthInch");
    window.Threshold = GetTagLong("Threshold");
    window.ImageComposition = IsImageType(BitonalImage) ? Lineart : IsImageType(GreyImage) ? Grey : Colour;
    window.BitsPerPixel = GetTagLong(tag::BitsPerSample);
    device_.SendCmdWriteBlock(scsi::SetWindowCDB(window.GetLength()), window);
}

void TestDriverC::DevStartWindow(int) {
    if (device_.IsNoDevice()) {
        if (Scan().IsSheetStart() && !Scan().IsFlatbed() && demoSheets_-- == 0) {
            demoSheets_ = fullFeeder;
            throw error::NoPage;
        }
        demoRows_ = static_cast<int>(GetTagLong(tag::ImageLength));
        return;
    }
    if (!Scan().IsSheetStart()) return;  // scanned together with the first
    if (!Scan().IsFlatbed()) device_.SendCmd(scsi::ObjectPositionCDB(scsi::Position::Load));
    std::vector<std::uint8_t> ids;
    for (const int window : WindowsOfSheet()) ids.push_back(static_cast<std::uint8_t>(IdOf(window)));
    device_.SendCmdWrite(scsi::ScanCDB(static_cast<int>(ids.size())), ids);
}

void TestDriverC::SendWindowTags() {
    SDKDriverBaseC::SendWindowTags();
    if (device_.IsNoDevice()) return;
    PictureSizeData size;
    scsi::ReadCDB read(0x80, size.GetLength());
    read.DataTypeQualifier = IdOf(Scan().CurrentWindow());
    device_.SendCmdReadBlock(read, size);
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

void TestDriverC::DevReadFirst(int mode, SDKMsgPtr& data) {
    ReportSeparator(true);
    DevReadNext(mode, data);
}

void TestDriverC::DevReadNext(int, SDKMsgPtr& data) {
    if (device_.IsNoDevice()) return DrawNext(data);
    auto piece = std::make_unique<SDKMsgDataC>(readLength);
    scsi::ReadCDB read(0x00, readLength);
    read.DataTypeQualifier = IdOf(Scan().CurrentWindow());
    try {
        device_.SendCmdRead(read, piece->Data(), piece->Owner());
        data = std::move(piece);
    } catch (int code) {
        if (code != error::EndOfData) throw;
        piece->Shorten(readLength - std::min(device_.MissingBytes(), readLength));
        data = std::move(piece);
        throw;
    }
}

// A page with a line every 16 rows.
void TestDriverC::DrawNext(SDKMsgPtr& data) {
    const TagLong bits =
        GetTagLong(tag::ImageWidth) * GetTagLong(tag::SamplesPerPixel) * GetTagLong(tag::BitsPerSample);
    auto row = std::make_unique<SDKMsgDataC>((bits + 7) / 8);
    const bool isBlack = --demoRows_ % 16 == 0;
    const bool blackIsOne = IsImageType(BitonalImage);
    std::ranges::fill(row->Data(), isBlack == blackIsOne ? 0xFF : 0x00);
    data = std::move(row);
    if (demoRows_ == 0) throw error::EndOfData;
}

void TestDriverC::DevEndBatch(int) {
    if (device_.IsNoDevice()) return;
    device_.SendCmd(scsi::ObjectPositionCDB(scsi::Position::Unload));
    device_.SendCmd(scsi::ReleaseUnitCDB());
}
