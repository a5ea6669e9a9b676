/*
 * Corrects size and resolution in the headers of JPEG pages. Take holds back the data of such a
 * page until it ends, and PassPage then joins the pieces that contain headers through TakeHead,
 * changes them in place and sends everything on. Other pages pass straight through.
 */
#include <algorithm>

#include "imaging/jpeg_headers.h"
#include "kit/scan/page_repair.h"

namespace {

constexpr std::size_t largestPart = 65550;

void PutWord(std::uint8_t* place, LONG value) {
    // High byte first, as JPEG has it: 2550 becomes 0x09 0xF6.
    place[0] = static_cast<std::uint8_t>(value >> 8);
    place[1] = static_cast<std::uint8_t>(value);
}

constexpr std::uint8_t startOfImage = 0xD8;
constexpr std::uint8_t startOfFrame = 0xC0;
constexpr std::uint8_t jfif = 0xE0;

}  // namespace

void FixJpegHeaders::Take(SDKMsgPtr message) {
    page_.Note(*message);
    const SDKMsgTypeE type = message->GetType();
    if (const auto* ratio = As<SDKMsgTagRatC>(*message); ratio && ratio->tag == tag::XResolution)
        resolution_ = ratio->value;
    if (type == SDK_MSG_WINDOW_START) {
        isFirst_ = true;
        rewrites_ = false;
        data_.clear();
    }
    if (type == SDK_MSG_DATA) {
        if (std::exchange(isFirst_, false))
            rewrites_ = page_[tag::Compression] == compression::Jpeg && page_[tag::JpegHeaders] != 0;
        if (rewrites_) {
            // Other messages go on at once while the data wait, so tags that come after the data
            // still count in PassPage.
            data_.push_back(::Take<SDKMsgDataC>(message));
            return;
        }
    }
    // When the scan ends, data still held are dropped, not sent.
    if (EndsScan(*message)) data_.clear();
    if (type == SDK_MSG_WINDOW_DONE || type == SDK_MSG_ERROR) PassPage();
    Pass(std::move(message));
}

// The beginning of the page with all its headers, which may come in several pieces.
std::unique_ptr<SDKMsgDataC> FixJpegHeaders::TakeHead() {
    const auto takePiece = [this] {
        auto piece = std::move(data_.front());
        data_.pop_front();
        return piece;
    };
    auto head = takePiece();
    // Adds piece after piece until the headers are complete. If the pieces run out first, the head
    // is the whole page.
    for (bool isCut = true; !data_.empty();) {
        FindJpegHeaders(head->Data(), &isCut);
        if (!isCut) break;
        const auto next = takePiece();
        auto joined = std::make_unique<SDKMsgDataC>(head->Count() + next->Count());
        std::ranges::copy(next->Data(), std::ranges::copy(head->Data(), joined->Data().begin()).out);
        head = std::move(joined);
    }
    return head;
}

void FixJpegHeaders::PassParts(SDKMsgDataC& data, std::size_t begin) {
    const std::span<std::uint8_t> bytes = data.Data();
    // 150000 bytes go out as 65550, 65550 and 18900, all from the same buffer without copying.
    for (; begin < bytes.size(); begin += largestPart) {
        const std::size_t size = std::min(largestPart, bytes.size() - begin);
        Pass(std::make_unique<SDKMsgDataC>(data.Owner(), bytes.subspan(begin, size)));
    }
}

void FixJpegHeaders::PassPage() {
    if (data_.empty()) return;
    const auto head = TakeHead();
    const std::span<std::uint8_t> jpeg = head->Data();

    const LONG density = resolution_.denominator == 0 ? 0 : resolution_.numerator / resolution_.denominator;
    std::size_t rest = 0;
    bool mayNeedJfif = false;
    for (const JpegSegment& segment : FindJpegHeaders(jpeg)) {
        std::uint8_t* bytes = jpeg.data() + segment.begin;
        // JFIF belongs right behind the start of the image, which has been passed on by now. If
        // another segment follows, a new header goes in between.
        if (std::exchange(mayNeedJfif, false) && segment.marker != jfif) {
            const auto header = JfifSegment(density, density);
            auto inserted = std::make_unique<SDKMsgDataC>(header.size());
            std::ranges::copy(header, inserted->Data().begin());
            Pass(std::move(inserted));
        }
        mayNeedJfif = segment.marker == startOfImage;
        // Counted from the marker's 0xFF, the height is in bytes 5 and 6 and the width in 7 and 8,
        // hence at least 9 bytes. A value of 0 leaves what the header says.
        if (segment.marker == startOfFrame && segment.size >= 9) {
            if (const LONG length = page_[tag::ImageLength]) PutWord(bytes + 5, length);
            if (page_.Width() != 0) PutWord(bytes + 7, page_.Width());
        }
        if (segment.marker == jfif && segment.size > 17) {
            bytes[11] = 1;  // dots per inch
            PutWord(bytes + 12, density);
            PutWord(bytes + 14, density);
        }
        const std::size_t end = segment.begin + segment.size;
        // Begins at rest and not at the segment, so that bytes between two segments aren't lost.
        Pass(std::make_unique<SDKMsgDataC>(head->Owner(), jpeg.subspan(rest, end - rest)));
        rest = end;
    }
    PassParts(*head, rest);
    // The exchange leaves data_ empty for the next page.
    for (const auto& piece : std::exchange(data_, {})) PassParts(*piece, 0);
}
