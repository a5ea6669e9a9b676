// One batch: the windows are set once, then each sheet is fed, scanned and read side by side. Without a
// scanner (the connection "None") three sheets are drawn.
#include <algorithm>

#include "kit/test_driver/commands.h"
#include "kit/test_driver/driver.h"

using namespace test_driver;

constexpr std::size_t readLength = 0x40000;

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
    SetWindow(Front);
    if (!Scan().IsDuplex()) return;
    const KeyValue back(GetTagByName("Window"), -1);
    SetWindow(Back);
}

int TestDriverC::WindowId() {
    return Scan().IsFrontSide() ? Front : Back;
}

void TestDriverC::SetWindow(int id) {
    const auto units = [&](const char* name) { return (GetTagByName(name).GetRat() * 1200).Whole(); };
    SetWindowData window;
    window.WindowIdentifier = id;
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
        if (Scan().IsFrontSide() && demoSheets_-- == 0) {
            demoSheets_ = fullFeeder;
            throw error::NoPage;
        }
        demoRows_ = static_cast<int>(GetTagLong(tag::ImageLength));
        return;
    }
    if (!Scan().IsFrontSide()) return;  // scanned together with the front
    device_.SendCmd(scsi::ObjectPositionCDB(scsi::Position::Load));
    const std::uint8_t sides[] = {Front, Back};
    const std::size_t count = Scan().IsDuplex() ? 2 : 1;
    const scsi::ScanCDB scan(count);
    device_.SendCmdWrite(scan, std::span(sides).first(count));
}

void TestDriverC::SendWindowTags() {
    SDKDriverBaseC::SendWindowTags();
    if (device_.IsNoDevice()) return;
    PictureSizeData size;
    scsi::ReadCDB read(0x80, size.GetLength());
    read.DataTypeQualifier = WindowId();
    device_.SendCmdReadBlock(read, size);
    PutTag(tag::ImageWidth, size.Width);
    PutTag(tag::ImageLength, size.Rows);
    isSeparator_ = size.Separator && Scan().IsFrontSide();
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
    read.DataTypeQualifier = WindowId();
    try {
        device_.SendCmdRead(read, piece->Data());
        data = std::move(piece);
    } catch (int code) {
        if (code != error::EndOfData) throw;
        piece->Shorten(readLength - std::min(device_.GetMissing(), readLength));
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
