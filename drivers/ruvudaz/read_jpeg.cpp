// JPEG pages: one stream a sheet, whichever sides it has (jpeg_split.h).
//
// When the scanner finds out the length of the page, it tells at the sheet's end. The pages then wait for it,
// because their headers need it.
#include <algorithm>

#include "drivers/ruvudaz/driver.h"
#include "imaging/jpeg_headers.h"
#include "kit/settings/standard_settings.h"

using namespace ruvudaz;

namespace {

// FF D8 starts a JPEG picture. A piece of fewer than two bytes never counts as a beginning.
bool BeginsImage(std::span<const std::uint8_t> data) {
    return data.size() >= 2 && data[0] == 0xFF && data[1] == 0xD8;
}

// Behind the first marker; `data` has room for it.
void InsertJfif(std::span<std::uint8_t> data, std::size_t size, std::span<const std::uint8_t> segment) {
    // Source and target overlap, so the bytes are moved from the end. With 1000 bytes and a
    // segment of 18, bytes 2 to 999 go to 20 to 1017.
    std::copy_backward(data.begin() + 2, data.begin() + static_cast<std::ptrdiff_t>(size),
                       data.begin() + static_cast<std::ptrdiff_t>(size + segment.size()));
    std::ranges::copy(segment, data.begin() + 2);
}

}  // namespace

// In this function the front's record stands for the whole stream, even when only the back is
// scanned. The second record just holds the back's pieces of a duplex sheet.
void RuvudazDriverC::ReadJpeg(SDKMsgPtr& data) {
    const int asked = Scan().IsDuplex() && !Scan().IsFrontSide() ? 1 : 0;
    auto& [front, back] = sheet_.sides;
    // The stream is read to its end only once; from then on each call gives out one held piece.
    if (front.hasEnded) return GiveHeldJpeg(asked, data);

    const auto resolution = [&](int id) { return static_cast<int>(GetTag(id).GetRat().Whole()); };
    const auto jfif = JfifSegment(resolution(tag::XResolution), resolution(tag::YResolution));
    const bool isFirst = !sheet_.hasBegun;
    auto chunk = std::make_unique<SDKMsgDataC>(readLength_);
    // The first read leaves room for the segment that InsertJfif may push in.
    const auto room = chunk->Data().first(readLength_ - (isFirst ? jfif.size() : 0));
    const int side = Scan().IsDuplex() || Scan().IsFrontSide() ? FrontWindow : BackWindow;
    const auto read = ReadPiece(side, room, chunk->Owner());
    // An empty piece is passed over unless it is the last, whose end mark is still needed below.
    if (!read || (read->size == 0 && !read->isLast)) return;
    sheet_.hasBegun = true;
    // Counts what the scanner sent, before the header makes it longer.
    CountData(front, read->size);
    std::size_t size = read->size;
    if (isFirst && BeginsImage(room.first(size))) {
        InsertJfif(chunk->Data(), size, jfif);
        size += jfif.size();
    }
    chunk->Shorten(size);

    if (Scan().IsDuplex()) {
        auto sides = sheet_.splitter.Split(chunk->Data());
        // May be null when the chunk holds only data of the back. Deliver accepts that.
        chunk = std::move(sides.front);
        if (sides.back) back.held.push_back(std::move(sides.back));
    }
    const bool findsLength = !IsFlatbed() && (IsOn("DetectPageLength") || IsOn("OverscanEnable"));
    if (!findsLength)
        Deliver(std::move(chunk), data);
    else if (chunk)
        front.held.push_back(std::move(chunk));

    // Must be set before the throw, or the request for the back would read from the scanner again
    // instead of taking the held pieces.
    front.hasEnded = read->isLast;
    if (read->isLast && !findsLength) throw error::EndOfData;
    if (read->isLast) FindJpegSize();
}

// From the scanner, or else from the paper.
void RuvudazDriverC::FindJpegSize() {
    // A failed request isn't passed on, since the size can be worked out: paper 8.5 inches wide at
    // 300 dots per inch gives 2550 dots.
    PageLengthData data;
    try {
        device_.ReadData(PageSizeData, data, Scan().IsFrontSide() ? FrontWindow : BackWindow);
    } catch (int) {
    }
    const auto pick = [](std::uint32_t first, std::uint32_t second, SDKRatC inches, SDKRatC dotsPerInch) {
        const std::uint32_t dots = first ? first : second;
        return static_cast<int>(dots ? dots : (inches * dotsPerInch).Whole());
    };
    const PageDimensions page = GetPageDimensions(*this, false);
    sheet_.size = {pick(data.PageWidth, data.XPixelCount, page.width, GetTag(tag::XResolution).GetRat()),
                   pick(data.PageLength, data.YPixelCount, page.length, GetTag(tag::YResolution).GetRat())};
}

void RuvudazDriverC::GiveHeldJpeg(int side, SDKMsgPtr& data) {
    auto& held = sheet_.sides[side].held;
    if (held.empty()) throw error::EndOfData;
    SDKMsgPtr chunk = std::move(held.front());
    held.pop_front();
    const auto bytes = To<SDKMsgDataC>(*chunk).Data();
    // The size belongs in the header, so only a piece that begins a picture is changed. A length
    // of 0 means that FindJpegSize hasn't run for this sheet, and the header stays as the scanner
    // sent it.
    if (BeginsImage(bytes) && sheet_.size.length != 0) {
        SetJpegLength(bytes, sheet_.size.length);
        PutTag(tag::ImageWidth, sheet_.size.width);
        PutTag(tag::ImageLength, sheet_.size.length);
    }
    Deliver(std::move(chunk), data);
}
