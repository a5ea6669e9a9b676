// Uncompressed pages, and those with a stream for each side.
//
// Of a sheet that is scanned on both sides, the scanner wants both streams read in turn. What comes for the
// back waits until the front has been delivered.
#include <algorithm>

#include "drivers/ruvudaz/driver.h"

using namespace ruvudaz;

namespace {

enum Sides { Front, Back };

int WindowOf(int side) {
    return side == Front ? FrontWindow : BackWindow;
}

void SwapRedBlue(std::span<std::uint8_t> pixels) {
    for (std::size_t i = 0; i + 2 < pixels.size(); i += 3) std::swap(pixels[i], pixels[i + 2]);
}

}  // namespace

void RuvudazDriverC::DevReadFirst(SDKMsgPtr& data) {
    if (sheet_.breaksOff) Scan().OnJobSeparator();
    DevReadNext(data);
}

void RuvudazDriverC::DevReadNext(SDKMsgPtr& data) {
    if (IsJpeg())
        ReadJpeg(data);
    else
        ReadRaw(data);
}

void RuvudazDriverC::Deliver(SDKMsgPtr chunk, SDKMsgPtr& data) {
    if (chunk) pageBytes_ += To<SDKMsgDataC>(*chunk).Count();
    data = std::move(chunk);
}

// The scanner may need some time for the other side first.
std::optional<RuvudazDeviceC::Piece> RuvudazDriverC::ReadPiece(int side, std::span<std::uint8_t> buffer,
                                                               std::shared_ptr<void> owner) {
    constexpr int mostRetries = 500, mostFailures = 3;
    if (device_.CountOfSilentFailures() > mostFailures) throw error::NoConfiguration;
    try {
        auto piece = device_.ReadImage(side, buffer, std::move(owner));
        sheet_.retries = 0;
        return piece;
    } catch (int code) {
        if (code != error::DuplexNotReady || ++sheet_.retries == mostRetries) throw;
    }
    Scan().Pause(100);
    return {};
}

std::size_t RuvudazDriverC::RawSize(PageDots page) {
    const bool isColour = IsImageType(ColourImage) || host_.dropout;
    const bool isGrey = host_.processes || host_.binarisation;
    const TagLong bits = isColour ? 24 : isGrey ? 8 : GetTagLong(tag::BitsPerSample);
    return static_cast<std::size_t>((page.width * bits + 7) / 8 * page.length);
}

// Data may have to wait here for the page's size, so that nobody else sees when it never comes to an end.
void RuvudazDriverC::CountData(Side& side, std::size_t size) {
    constexpr int overscan = 2;  // inches, at most
    const auto dots = [&](const char* longest, int resolution) {
        return static_cast<int>(
            ((SDKRatC(GetTagLong(longest), 1200) + overscan) * GetTag(resolution).GetRat()).Whole());
    };
    side.size += size;
    const PageDots largest{dots("MaxWidthDots", tag::XResolution), dots("MaxLengthDots", tag::YResolution)};
    if (side.size > RawSize(largest)) throw error::ScannerFault;
}

void RuvudazDriverC::ReadRaw(SDKMsgPtr& data) {
    const int asked = Scan().IsFrontSide() ? Front : Back;
    if (sheet_.sides[asked].hasEnded) EndRawSide(asked);

    const int number = NextSide(asked);
    Side& side = sheet_.sides[number];
    const bool isColour = IsImageType(ColourImage) || host_.dropout;
    auto chunk = std::make_unique<SDKMsgDataC>(isColour ? readLength_ / 3 * 3 : readLength_);
    const auto read = ReadPiece(WindowOf(number), chunk->Data(), chunk->Owner());
    if (!read) {
        if (tables_.staysWithSide) sheet_.readsBackNext = number == Back;
        return;
    }
    chunk->Shorten(read->size);
    CountData(side, read->size);
    if (isColour) SwapRedBlue(chunk->Data());
    // The scanner sends a negative. Thresholds and halftones are meant for the page as it is.
    if (host_.negates)
        std::ranges::transform(chunk->Data(), chunk->Data().begin(), std::bit_not<std::uint8_t>());
    side.hasEnded = read->isLast;
    if (number != asked || host_.collects || !side.held.empty())
        side.held.push_back(std::move(chunk));
    else
        Deliver(std::move(chunk), data);
    if (number == asked && side.hasEnded) EndRawSide(asked);
}

int RuvudazDriverC::NextSide(int asked) {
    if (!Scan().IsDuplex() || !IsRaw() || sheet_.sides[1 - asked].hasEnded) return asked;
    return std::exchange(sheet_.readsBackNext, !sheet_.readsBackNext) ? Back : Front;
}

// The page is what came until the scanner said that it is all. Some announce lines that lie beyond the paper.
void RuvudazDriverC::EndRawSide(int side) {
    PageDots size = ReadPageLength(WindowOf(side));
    if (const std::size_t received = sheet_.sides[side].size; IsRaw() && received < RawSize(size)) {
        size.length = static_cast<int>(received / RawSize({size.width, 1}));
        if (size.length == 0) throw error::ScannerFault;
        PutTag(tag::ImageLength, size.length);
    }
    auto held = std::exchange(sheet_.sides[side].held, {});
    if (host_.dropout) {
        pageBytes_ = DropoutColorPass(size.width, size.length, std::move(held));
    } else {
        for (SDKMsgPtr& chunk : held) {
            SDKMsgPtr data;
            Deliver(std::move(chunk), data);
            Scan().Put(std::move(data));
        }
    }
    CountFourBitGrey(size.width);
    throw error::EndOfData;
}

// The scanner sends 8 bits. Where the kit halves them on the way, the page has half the size.
void RuvudazDriverC::CountFourBitGrey(int width) {
    constexpr TagLong fourBitGrey = 1 << 8 | 4;
    if (width <= 0 || GetTagByName("Mode").GetLong() != fourBitGrey) return;
    const auto row = static_cast<std::size_t>(width);
    pageBytes_ = pageBytes_ / row * ((row + 1) / 2);
}

// The size that the page has in the end. The application hears of it.
RuvudazDriverC::PageDots RuvudazDriverC::ReadPageLength(int side) {
    PageLengthData data;
    device_.ReadData(PageSizeData, data, side);
    PageDots size{static_cast<int>(data.PageWidth ? data.PageWidth : data.XPixelCount),
                  static_cast<int>(data.PageLength ? data.PageLength : data.YPixelCount)};
    if (size.width != 0) PutTag(tag::ImageWidth, size.width);
    if (size.length != 0) PutTag(tag::ImageLength, size.length);
    if (host_.binarisation || (host_.processes && (IsOn("FilterDeskew") || IsOn("Cropping")))) {
        PutTag(tag::SamplesPerPixel, 1);
        PutTag(tag::BitsPerSample, 8);
    }
    return size;
}
