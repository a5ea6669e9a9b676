// The data of a sheet: one picture after the other, each to its end.
#include "drivers/osprey/imaging/filter_sheets.h"
#include "kit/scan/page_repair.h"
#include "kit/settings/standard_settings.h"

using namespace wendrel;

void OspreyDriverC::BeginPicture() {
    picture_ = {.number = GetWindowNumber()};
    const std::size_t most = Device().GetReadLength();
    if (IsCompressed()) {
        picture_.readLength = most;
        return;
    }
    const PictureSize size = GetPictureSize();
    // Bits are rounded up to whole bytes: 1700 dots of one bit take 213, of 24 bits 5100.
    const std::size_t line =
        (static_cast<std::size_t>(size.width) * static_cast<std::size_t>(GetScannedBits()) + 7) / 8;
    // Pieces of raw data end with a line. With a limit of 65536 bytes and lines of 5100, twelve
    // lines or 61200 bytes are asked for; a line longer than the limit is still asked for whole.
    picture_.readLength = std::max(most / line, std::size_t{1}) * line;
}

void OspreyDriverC::DevReadFirst(SDKMsgPtr& data) {
    BeginPicture();
    DevReadNext(data);
}

void OspreyDriverC::DevReadNext(SDKMsgPtr& data) {
    auto piece = std::make_unique<SDKMsgDataC>(picture_.readLength);
    const auto read = Device().ReadImage(run_.page, picture_.number, piece->Data(), piece->Owner());
    piece->Shorten(read.size);
    // The last piece is handed over before EndOfData is thrown, so the caller has to look at data
    // even then. An empty piece leaves data as it was.
    if (read.size > 0) data = std::move(piece);
    if (read.isLast) throw error::EndOfData;
}

void OspreyDriverC::DevEndWindow() {
    // After the first of two pictures the base class isn't told of an end yet; it hears of it with
    // the second, window 2 or -2.
    const bool isFirstOfTwo = plan_.hasTwoPictures && std::abs(Scan().CurrentWindow()) == 1;
    if (!isFirstOfTwo) WendrelDriverC::DevEndWindow();
}

OspreyDriverC::PictureSize OspreyDriverC::GetPictureSize() {
    const ScannedArea area = GetScannedArea();
    const SDKRatC resolution = GetScannedResolution();
    // Areas are in 1200ths of an inch: 10200 units at 200 dots an inch make 1700 dots.
    const auto dots = [&](std::uint32_t units) {
        return static_cast<int>((SDKRatC(units) * resolution / 1200).Whole());
    };
    return {dots(area.width), dots(area.length)};
}

// Pages tell how they were scanned, which needn't be what the settings say.
void OspreyDriverC::SendWindowTags() {
    WendrelDriverC::SendWindowTags();
    // Counted before the early return below, so the number keeps step with the paper, and the
    // pictures of one sheet share it.
    if (Scan().IsSheetStart()) ++sheet_;
    const PictureSize size = GetPictureSize();
    const SDKRatC resolution = GetScannedResolution();
    PutTag(tag::ImageWidth, size.width);
    PutTag(tag::ImageLength, size.lines);
    PutTag(tag::XResolution, resolution);
    PutTag(tag::YResolution, resolution);
    const int bits = GetScannedBits();
    if (IsCompressed()) PutTag(tag::Compression, bits == 1 ? 4 : 6);
    if (!plan_.NeedsWholePages()) return;

    if (!IsCompressed()) PutTag(tag::Compression, 1);
    PutTag(tag::SamplesPerPixel, bits == 24 ? 3 : 1);
    PutTag(tag::BitsPerSample, bits == 1 ? 1 : 8);
    PutTag(tag::PlanarConfiguration, repair::linesOfColours);
    if (bits == 8) PutTag(tag::PhotometricInterpretation, 0);  // filters want it as it comes
    PutTag(tag::PictureNumber, GetWindowNumber());
    PutTag(tag::SheetNumber, sheet_);
    // In spite of its name the tag carries the front's level on front pages.
    PutTag(tag::BackLevel, Scan().IsFrontSide() ? frontLevel_ : backLevel_);
}
