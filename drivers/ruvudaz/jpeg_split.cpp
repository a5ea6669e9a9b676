/*
 * Cuts a JPEG stream in which front and back of a sheet take turns into a stream for each side,
 * and writes line counts into headers. Split() copies the headers of a new picture to both sides,
 * then searches for FF bytes and hands each stretch of data to the side that side_ names;
 * TakeMarker() renumbers the marker and changes the side. The side, the count and a marker cut in
 * two by the end of a chunk are kept from call to call, so the chunks must come in order, the one
 * with the headers first.
 */
#include "drivers/ruvudaz/jpeg_split.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "imaging/jpeg_headers.h"

namespace {

constexpr std::uint8_t startOfFrame = 0xC0, firstRestart = 0xD0, lastRestart = 0xD7, startOfImage = 0xD8,
                       endOfImage = 0xD9;

// High byte first, as JPEG has it: 06 A4 is 1700. The caller sees to it that place + 1 is still
// inside.
int GetWord(std::span<const std::uint8_t> bytes, std::size_t place) {
    return bytes[place] << 8 | bytes[place + 1];
}

void SetWord(std::span<std::uint8_t> bytes, std::size_t place, int value) {
    bytes[place] = static_cast<std::uint8_t>(value >> 8);
    bytes[place + 1] = static_cast<std::uint8_t>(value);
}

// The pointer goes into headers and lasts only as long as that vector. A segment too short to hold
// a width counts as no frame, so the offsets 5 and 7 below stay within it.
const JpegSegment* FindFrame(const std::vector<JpegSegment>& headers) {
    constexpr std::size_t shortest = 9;  // marker, length, precision, lines, width
    const auto frame = std::ranges::find(headers, startOfFrame, &JpegSegment::marker);
    return frame == headers.end() || frame->size < shortest ? nullptr : &*frame;
}

}  // namespace

// A side gets at most the chunk and an end marker.
struct DuplexJpegSplitter::Output {
    explicit Output(std::size_t chunk)
        : messages{std::make_unique<SDKMsgDataC>(chunk + 2), std::make_unique<SDKMsgDataC>(chunk + 2)} {}

    void Add(int side, std::span<const std::uint8_t> bytes) {
        std::ranges::copy(bytes, messages[side]->Data().begin() + static_cast<std::ptrdiff_t>(used[side]));
        used[side] += bytes.size();
    }
    std::unique_ptr<SDKMsgDataC> Take(int side) {
        if (used[side] == 0) return nullptr;
        messages[side]->Shorten(used[side]);
        return std::move(messages[side]);
    }

    std::array<std::unique_ptr<SDKMsgDataC>, 2> messages;
    std::array<std::size_t, 2> used{};
};

DuplexJpegSplitter::Sides DuplexJpegSplitter::Split(std::span<std::uint8_t> chunk) {
    if (chunk.empty()) return {};
    Output output(chunk.size());
    std::size_t begin = 0;  // of what belongs to one side
    if (chunk.size() >= 2 && chunk[0] == 0xFF && chunk[1] == startOfImage) begin = TakeHeaders(chunk, output);

    std::size_t place = begin;
    // Read after TakeHeaders(), which clears it for a new picture. If it is set, the FF went out
    // with the last chunk and chunk[0] is the code.
    bool isMarker = std::exchange(endsInMarker_, false);
    while (place < chunk.size()) {
        if (!std::exchange(isMarker, false)) {
            const void* next = std::memchr(&chunk[place], 0xFF, chunk.size() - place);
            if (!next) break;
            place = static_cast<std::size_t>(static_cast<const std::uint8_t*>(next) - chunk.data()) + 1;
            if (place == chunk.size()) {
                endsInMarker_ = true;
                break;
            }
        }
        // TakeMarker() changes side_, but the marker still belongs to the side whose data it ends.
        const int side = side_;
        const bool isEnd = chunk[place] == endOfImage;
        if (isEnd || TakeMarker(chunk[place])) {
            output.Add(side, chunk.subspan(begin, place + 1 - begin));
            begin = place + 1;
        }
        if (isEnd) {
            constexpr std::uint8_t end[] = {0xFF, endOfImage};
            output.Add(1 - side, end);
        }
        // A second FF may begin a marker itself.
        if (chunk[place] != 0xFF) ++place;
    }
    output.Add(side_, chunk.subspan(begin));
    return {output.Take(0), output.Take(1)};
}

// For both sides, with half the width each. Answers where the data begins.
std::size_t DuplexJpegSplitter::TakeHeaders(std::span<std::uint8_t> chunk, Output& output) {
    side_ = restarts_ = 0;
    endsInMarker_ = false;
    const std::vector<JpegSegment> headers = FindJpegHeaders(chunk);
    if (const JpegSegment* frame = FindFrame(headers)) {
        SetWord(chunk, frame->begin + 7, GetWord(chunk, frame->begin + 7) / 2);
    }
    std::size_t end = headers.back().begin + headers.back().size;
    while (end + 1 < chunk.size() && chunk[end + 1] == 0xFF) ++end;  // fill bytes
    if (end + 4 <= chunk.size())
        end += 2 + static_cast<std::size_t>(GetWord(chunk, end + 2));  // the start of the scan
    end = std::min(end, chunk.size());
    output.Add(0, chunk.first(end));
    output.Add(1, chunk.first(end));
    return end;
}

// A restart marker ends one side's data and gets its number there.
bool DuplexJpegSplitter::TakeMarker(std::uint8_t& marker) {
    if (marker < firstRestart || marker > lastRestart) return false;
    const bool endsBack = marker % 2 == 1;
    // D0 and D1 both become D0, D2 and D3 become D1; after D7 the next D0 becomes D4. The count
    // goes up only after the back, when both sides have had the marker.
    marker = static_cast<std::uint8_t>(firstRestart + restarts_);
    if (endsBack) restarts_ = (restarts_ + 1) % 8;
    side_ = endsBack ? 0 : 1;
    return true;
}

void SetJpegLength(std::span<std::uint8_t> jpeg, int lines) {
    const std::vector<JpegSegment> headers = FindJpegHeaders(jpeg);
    if (const JpegSegment* frame = FindFrame(headers)) SetWord(jpeg, frame->begin + 5, lines);
}
