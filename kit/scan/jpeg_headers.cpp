#include <algorithm>
#include <cstring>

#include "kit/scan/jpeg_headers.h"
#include "kit/scan/page_repair.h"

namespace {

constexpr std::size_t largestPart = 65550;

void PutWord(std::uint8_t* place, LONG value) {
    place[0] = static_cast<std::uint8_t>(value >> 8);
    place[1] = static_cast<std::uint8_t>(value);
}

constexpr std::uint8_t startOfImage = 0xD8;
constexpr std::uint8_t startOfFrame = 0xC0;
constexpr std::uint8_t jfif = 0xE0;

}  // namespace

std::vector<JpegSegment> FindJpegHeaders(std::span<const std::uint8_t> jpeg) {
    std::vector<JpegSegment> segments;
    std::size_t place = 0;
    while (place + 1 < jpeg.size() && jpeg[place] == 0xFF) {
        const std::size_t begin = place++;
        while (place < jpeg.size() && jpeg[place] == 0xFF) ++place;  // fill bytes
        if (place >= jpeg.size()) break;
        const std::uint8_t marker = jpeg[place++];
        constexpr std::uint8_t startOfScan = 0xDA;
        if (marker == startOfScan) break;
        const bool isBare = marker == 0x01 || (marker >= 0xD0 && marker <= 0xD8);
        if (!isBare) {
            if (place + 2 > jpeg.size()) break;
            place += static_cast<std::size_t>(jpeg[place] << 8 | jpeg[place + 1]);
            if (place > jpeg.size()) break;
        }
        segments.push_back({marker, begin, place - begin});
    }
    return segments;
}

std::array<std::uint8_t, 18> JfifSegment(int xResolution, int yResolution) {
    std::array<std::uint8_t, 18> segment{0xFF, 0xE0, 0, 16, 'J', 'F', 'I', 'F', 0, 1, 2, 1};
    PutWord(&segment[12], xResolution);
    PutWord(&segment[14], yResolution);
    return segment;
}

void FixJpegHeaders::Take(SDKMsgPtr message) {
    page_.Note(*message);
    const SDKMsgTypeE type = message->GetType();
    if (type == SDK_MSG_TAG_RAT && static_cast<SDKMsgTagRatC&>(*message).tag == tag::XResolution) {
        resolution_ = static_cast<SDKMsgTagRatC&>(*message).value;
    }
    if (type == SDK_MSG_WINDOW_START) {
        isFirst_ = true;
        rewrites_ = false;
        data_.clear();
    }
    if (type == SDK_MSG_DATA) {
        constexpr LONG jpeg = 6;
        if (std::exchange(isFirst_, false)) rewrites_ = page_[tag::Compression] == jpeg && page_[tag::JpegHeaders] != 0;
        if (rewrites_) {
            data_.push_back(std::move(message));
            return;
        }
    }
    if (EndsScan(*message)) data_.clear();
    if (type == SDK_MSG_WINDOW_DONE || type == SDK_MSG_ERROR) PassPage();
    Pass(std::move(message));
}

void FixJpegHeaders::PassPage() {
    if (data_.empty()) return;
    std::size_t size = 0;
    for (const SDKMsgPtr& part : data_) size += static_cast<SDKMsgDataC&>(*part).Count();
    const SDKMsgDataC::Buffer buffer = SDKMsgDataC::NewBuffer(size);
    std::size_t used = 0;
    for (const SDKMsgPtr& part : std::exchange(data_, {})) {
        const auto bytes = static_cast<SDKMsgDataC&>(*part).Data();
        std::memcpy(buffer.get() + used, bytes.data(), bytes.size());
        used += bytes.size();
    }
    const std::span<std::uint8_t> jpeg(buffer.get(), size);

    const LONG density = resolution_.denominator == 0 ? 0 : resolution_.numerator / resolution_.denominator;
    std::size_t rest = 0;
    bool mayNeedJfif = false;
    for (const JpegSegment& segment : FindJpegHeaders(jpeg)) {
        std::uint8_t* bytes = jpeg.data() + segment.begin;
        if (std::exchange(mayNeedJfif, false) && segment.marker != jfif) {
            const auto header = JfifSegment(density, density);
            auto inserted = std::make_unique<SDKMsgDataC>(header.size());
            std::ranges::copy(header, inserted->Data().begin());
            Pass(std::move(inserted));
        }
        mayNeedJfif = segment.marker == startOfImage;
        if (segment.marker == startOfFrame && segment.size >= 9) {
            if (const LONG length = page_[tag::ImageLength]) PutWord(bytes + 5, length);
            if (page_.Width() != 0) PutWord(bytes + 7, page_.Width());
        }
        if (segment.marker == jfif && segment.size > 17) {
            bytes[11] = 1;  // dots per inch
            PutWord(bytes + 12, density);
            PutWord(bytes + 14, density);
        }
        Pass(std::make_unique<SDKMsgDataC>(buffer, jpeg.subspan(segment.begin, segment.size)));
        rest = segment.begin + segment.size;
    }
    for (; rest < size; rest += largestPart) {
        Pass(std::make_unique<SDKMsgDataC>(buffer, jpeg.subspan(rest, std::min(largestPart, size - rest))));
    }
}
