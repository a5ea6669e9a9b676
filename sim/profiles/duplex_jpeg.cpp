#include "sim/profiles/duplex_jpeg.h"

#include <stdexcept>

namespace sim {

namespace {

using Bytes = std::span<const std::uint8_t>;

enum Marker : int {
    StartOfFrame = 0xC0,
    FirstRestart = 0xD0,
    LastRestart = 0xD7,
    EndOfImage = 0xD9,
    StartOfScan = 0xDA
};

// Where the segment begins, with its marker.
std::size_t FindSegment(Bytes jpeg, int marker) {
    for (std::size_t at = 2; at + 4 <= jpeg.size(); at += 2 + (jpeg[at + 2] << 8 | jpeg[at + 3]))
        if (jpeg[at + 1] == marker) return at;
    throw std::invalid_argument("a JPEG stream without the segment");
}

std::size_t HeaderLength(Bytes jpeg) {
    const std::size_t scan = FindSegment(jpeg, StartOfScan);
    return scan + 2 + (jpeg[scan + 2] << 8 | jpeg[scan + 3]);
}

void SetWord(std::span<std::uint8_t> bytes, std::size_t at, int value) {
    bytes[at] = static_cast<std::uint8_t>(value >> 8);
    bytes[at + 1] = static_cast<std::uint8_t>(value);
}

// The compressed data between the header and the end, a piece for each restart interval.
std::vector<Bytes> Intervals(Bytes jpeg) {
    std::vector<Bytes> intervals;
    std::size_t start = HeaderLength(jpeg);
    for (std::size_t at = start; at + 1 < jpeg.size(); ++at) {
        const int marker = jpeg[at] == 0xFF ? jpeg[at + 1] : 0;
        if (marker != EndOfImage && (marker < FirstRestart || marker > LastRestart)) continue;
        intervals.push_back(jpeg.subspan(start, at - start));
        start = at + 2;
    }
    return intervals;
}

}  // namespace

std::vector<std::uint8_t> JoinSides(Bytes front, Bytes back) {
    std::vector<std::uint8_t> joined(front.begin(),
                                     front.begin() + static_cast<std::ptrdiff_t>(HeaderLength(front)));
    joined.reserve(front.size() + back.size());
    const std::size_t width = FindSegment(joined, StartOfFrame) + 7;
    SetWord(joined, width, 2 * (joined[width] << 8 | joined[width + 1]));

    int marker = 0;
    const auto append = [&](Bytes interval) {
        joined.insert(joined.end(), interval.begin(), interval.end());
        joined.insert(joined.end(), {0xFF, static_cast<std::uint8_t>(FirstRestart + marker++ % 8)});
    };
    const std::vector<Bytes> fronts = Intervals(front), backs = Intervals(back);
    for (std::size_t row = 0; row < fronts.size() && row < backs.size(); ++row) {
        append(fronts[row]);
        append(backs[row]);
    }
    joined.back() = EndOfImage;
    return joined;
}

void SetFrameLines(std::span<std::uint8_t> jpeg, int lines) {
    SetWord(jpeg, FindSegment(jpeg, StartOfFrame) + 5, lines);
}

void AddFillBytes(std::vector<std::uint8_t>& jpeg) {
    for (std::size_t at = 2; at + 4 <= jpeg.size(); at += 2 + (jpeg[at + 2] << 8 | jpeg[at + 3])) {
        jpeg.insert(jpeg.begin() + static_cast<std::ptrdiff_t>(at++), 0xFF);
        if (jpeg[at + 1] == StartOfScan) return;
    }
}

}  // namespace sim
