// The data of a sheet: one picture after the other, each to its end.
#include <cstdlib>

#include "drivers/wendrel/osprey/imaging/filter_sheets.h"
#include "drivers/wendrel/osprey/imaging/jpeg_page.h"
#include "kit/scan/page_repair.h"

using namespace wendrel;

// Settles how much each ReadPiece asks for. Compressed data has no fixed line length, so lineBytes
// keeps its initial value there, and CountLinesRead goes by its being 0.
void OspreyDriverC::BeginPicture() {
    picture_ = {};
    picture_.number = GetWindowNumber();
    const std::size_t most = Device().GetReadLength();
    if (IsCompressed()) {
        picture_.readLength = most;
        return;
    }
    const PictureSize size = GetPictureSize();
    const std::size_t line =
        (static_cast<std::size_t>(size.width) * static_cast<std::size_t>(GetScannedBits()) + 7) / 8;
    picture_.lineBytes = line;
    // Whole lines only, and at least one even if a line is longer than the device's read length.
    // 2550 dots of 1 bit make 319 bytes a line; of 65536 bytes, 205 lines or 65395 bytes are used.
    picture_.readLength = std::max(most / line, std::size_t{1}) * line;
}

std::unique_ptr<SDKMsgDataC> OspreyDriverC::ReadPiece() {
    auto piece = std::make_unique<SDKMsgDataC>(picture_.readLength);
    const auto read = Device().ReadImage(run_.page, picture_.number, piece->Data(), piece->Owner());
    // The buffer was made for a full read; from here on Count tells what really came, which
    // CountLinesRead and the limit in ReadWholePicture rely on.
    piece->Shorten(read.size);
    picture_.hasEnded = read.isLast;
    return piece;
}

// Before its page begins: to know how long it is, or what is on it. A scanner that never comes to an end must not fill the
// computer's memory.
void OspreyDriverC::ReadWholePicture() {
    BeginPicture();
    const PictureSize size = GetPictureSize();
    const int atWorst = IsCompressed() ? 8 : 2;  // times what was asked for: compressed halftones grow
    // 64 bits from the first factor on, so that large colour pages don't overflow. 2550 by 3300
    // dots of 1 bit are 1051875 bytes, so uncompressed 2103750 are let through, plus one read.
    const std::int64_t most = std::int64_t{size.width} * size.lines * GetScannedBits() / 8 * atWorst +
                              static_cast<std::int64_t>(picture_.readLength);
    for (std::int64_t received = 0; !picture_.hasEnded;) {
        if (Scan().IsCancelled()) throw error::Cancelled;
        picture_.pieces.push_back(ReadPiece());
        received += static_cast<std::int64_t>(picture_.pieces.back()->Count());
        if (received > most) throw error::ScannerFault;
    }
    // Tells DevReadFirst to hand out these pieces; beginning the picture anew would throw them
    // away.
    picture_.isAhead = true;
}

// Works only while the pieces are still queued, before DevReadNext hands them out. Of a JPEG only
// the first piece is looked at; otherwise an incomplete last line isn't counted.
int OspreyDriverC::CountLinesRead() const {
    if (picture_.lineBytes == 0) return CountJpegLines(*picture_.pieces.front());
    std::size_t bytes = 0;
    for (const auto& piece : picture_.pieces) bytes += piece->Count();
    return static_cast<int>(bytes / picture_.lineBytes);
}

void OspreyDriverC::DevReadFirst(SDKMsgPtr& data) {
    if (!std::exchange(picture_.isAhead, false)) BeginPicture();
    DevReadNext(data);
}

// Takes queued pieces first and asks the scanner only when there are none. The last piece is
// handed over in the same call that throws EndOfData, so data may be filled when the exception
// comes. An empty piece leaves data as it was.
void OspreyDriverC::DevReadNext(SDKMsgPtr& data) {
    if (picture_.pieces.empty()) picture_.pieces.push_back(ReadPiece());
    if (picture_.pieces.front()->Count() > 0) data = std::move(picture_.pieces.front());
    picture_.pieces.pop_front();
    // After reading ahead, hasEnded is true from the start, so the queue must be empty as well.
    if (picture_.hasEnded && picture_.pieces.empty()) throw error::EndOfData;
}

// All pictures of a sheet that nobody wants; in a limited run another one comes for it.
void OspreyDriverC::ReadSheetAway() {
    for (const int window : GetScannedWindows()) {
        const KeyValue selected(GetTag(tag::Window), window);
        if (std::abs(window) == 1) log_.Add(sheet_, window > 0);
        // SendWindowTags may have fetched the front's first picture already to learn its length;
        // it must not be asked for twice.
        const bool isRead = window == 1 && picture_.isAhead;
        if (!isRead) ReadWholePicture();
    }
    picture_ = {};
    // The page number is one byte's worth: 255 is followed by 0.
    run_.page = (run_.page + 1) % 256;
    if (run_.sheetsLeft != allSheets) ++run_.sheetsOwed;
}

// The page moves on only after a sheet's last picture. In duplex with two pictures a side, windows
// 1, 2 and -1 leave it alone and -2 advances it.
void OspreyDriverC::DevEndWindow() {
    const bool isFirstOfTwo = plan_.hasTwoPictures && std::abs(Scan().CurrentWindow()) == 1;
    const bool isBackLeft = Scan().IsDuplex() && Scan().IsFrontSide();
    if (!isFirstOfTwo && !isBackLeft && !isSheetGone_) run_.page = (run_.page + 1) % 256;
}

OspreyDriverC::PictureSize OspreyDriverC::GetPictureSize() {
    const ScannedArea area = GetScannedArea();
    const SDKRatC resolution = GetScannedResolution();
    const auto dots = [&](std::uint32_t units) {
        // Multiplied as a ratio and made whole only at the end: 10200 units at a resolution of 300
        // give 2550 dots. BeginPicture and the tags both use this size, so line length and width
        // agree.
        return static_cast<int>((SDKRatC(units) * resolution / 1200).Whole());
    };
    return {dots(area.width), dots(area.length)};
}

// Pages tell how they were scanned, which needn't be what the settings say.
void OspreyDriverC::SendWindowTags() {
    WendrelDriverC::SendWindowTags();
    TellNextImprint();
    if (tellsImprint && IsOn("ImprinterEnabled")) {
        SYSTEMTIME now;
        GetLocalTime(&now);
        // The number of the imprint before the next one: with next at 12 and a step of 1, it is
        // 11.
        const int number = imprint_.next - static_cast<int>(GetTagLong("ImprinterStep"));
        PutTag(GetTagByName("LastPageEndorser").GetId(), ReadImprint(GetImprint(number), now));
    }
    PictureSize size = GetPictureSize();
    if ((IsOn("LengthControl") || plan_.EndsWithPaper()) && !isSheetGone_) {
        // Tags go out before the data, but the true length is known only at the picture's end, so
        // all of it is read here and kept for DevReadFirst. A count of 0 leaves the calculated
        // length.
        if (!picture_.isAhead) ReadWholePicture();
        if (const int lines = CountLinesRead()) size.lines = lines;
    }
    const SDKRatC resolution = GetScannedResolution();
    PutTag(tag::ImageWidth, size.width);
    PutTag(tag::ImageLength, size.lines);
    PutTag(tag::XResolution, resolution);
    PutTag(tag::YResolution, resolution);
    const int bits = GetScannedBits();
    const TagLong compressed = bits == 1 ? GetTagLong(tag::Compression) : compression::Jpeg;
    PutTag(tag::Compression, IsCompressed() ? compressed : compression::None);
    // 0 stands for one-dimensional coding in TIFF.
    if (compressed == compression::Group3 && GetTagLong("KFactor") == 0) PutTag(tag::Group3Options, 0);
    if (bits == 24) PutTag(tag::PlanarConfiguration, IsCompressed() ? 1 : repair::linesOfColours);
    if (!plan_.NeedsWholePages()) return;

    PutTag(tag::SamplesPerPixel, bits == 24 ? 3 : 1);
    PutTag(tag::BitsPerSample, bits == 1 ? 1 : 8);
    // In TIFF terms 2 is RGB, and 0 is grey with white as zero.
    if (bits > 1) PutTag(tag::PhotometricInterpretation, bits == 24 ? 2 : 0);  // filters want it as it comes
    PutNote(PictureNote{.number = GetWindowNumber(),
                        .sheet = sheet_,
                        .filters = filterNumber_,
                        .backLevel = Scan().IsFrontSide() ? frontLevel_ : backLevel_,
                        .isOneSided = !Scan().IsDuplex()});
}
