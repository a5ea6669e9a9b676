// QELROT: turns pages upright by a half or quarter turn, as their Orientation asks. What is compressed keeps
// the tag, which viewers follow.
#include <algorithm>
#include <utility>

#include "runtime/pipe/converter.h"
#include "runtime/pipe/modules.h"

namespace {

enum Turn { None, Half = 3, Clockwise = 6, Counterclockwise = 8 };

Turn TurnOf(const PageFormat& page) {
    if (!page.IsRaw() ||
        (page.orientation != Half && page.orientation != Clockwise && page.orientation != Counterclockwise)) {
        return None;
    }
    return static_cast<Turn>(page.orientation);
}

struct Raster {
    BYTE* data;
    std::size_t rowBytes;
    BYTE* Row(LONG y) const { return data + static_cast<std::size_t>(y) * rowBytes; }
};

template <std::size_t bytes>
void CopyBytes(const Raster& to, LONG x, LONG y, const Raster& from, LONG fromX, LONG fromY) {
    std::copy_n(from.Row(fromY) + fromX * bytes, bytes, to.Row(y) + x * bytes);
}

template <int bits>
void CopyBits(const Raster& to, LONG x, LONG y, const Raster& from, LONG fromX, LONG fromY) {
    constexpr int mask = (1 << bits) - 1;
    const int value = from.Row(fromY)[fromX * bits / 8] >> (8 - bits - fromX * bits % 8) & mask;
    to.Row(y)[x * bits / 8] |= static_cast<BYTE>(value << (8 - bits - x * bits % 8));
}

// Tile by tile: rows become columns, whose places in memory lie far apart.
template <auto copy>
void TurnPixels(Turn turn, const Raster& to, const Raster& from, LONG width, LONG length) {
    constexpr LONG tile = 32;
    for (LONG top = 0; top < length; top += tile) {
        for (LONG left = 0; left < width; left += tile) {
            for (LONG y = top; y < std::min(top + tile, length); ++y) {
                for (LONG x = left; x < std::min(left + tile, width); ++x) {
                    if (turn == Half) copy(to, width - 1 - x, length - 1 - y, from, x, y);
                    if (turn == Clockwise) copy(to, length - 1 - y, x, from, x, y);
                    if (turn == Counterclockwise) copy(to, y, width - 1 - x, from, x, y);
                }
            }
        }
    }
}

constexpr struct {
    int pixelBits;
    decltype(&TurnPixels<CopyBytes<1>>) turn;
} rasters[] = {
    {1, TurnPixels<CopyBits<1>>},   {2, TurnPixels<CopyBits<2>>},   {4, TurnPixels<CopyBits<4>>},
    {8, TurnPixels<CopyBytes<1>>},  {16, TurnPixels<CopyBytes<2>>}, {24, TurnPixels<CopyBytes<3>>},
    {32, TurnPixels<CopyBytes<4>>}, {48, TurnPixels<CopyBytes<6>>},
};

class Rotator : public Converter {
    void Begin(PageFormat&) override { rows_.clear(); }

    void Convert(Block data) override {
        if (TurnOf(page) == None) return Output(data);
        rows_.insert(rows_.end(), data.begin(), data.end());
    }

    void Finish() override {
        const Turn turn = TurnOf(page);
        if (turn == None || page.RowBytes() == 0) return;
        const LONG width = page.width, length = static_cast<LONG>(rows_.size() / page.RowBytes());
        PageFormat upright = page;
        upright.orientation = 1;
        upright.length = length;
        if (turn != Half) {
            std::swap(upright.width, upright.length);
            std::swap(upright.xResolution, upright.yResolution);
        }
        std::vector<BYTE> turned(upright.RowBytes() * upright.length);
        const auto* raster = std::ranges::find(rasters, page.bits * page.samples,
                                               [](const auto& row) { return row.pixelBits; });
        if (raster == std::end(rasters)) throw error::NotSupported;
        raster->turn(turn, {turned.data(), upright.RowBytes()}, {rows_.data(), page.RowBytes()}, width,
                     length);
        upright.SendTo(block->output);
        Output(turned);
        rows_.clear();
    }

    void Discard() override { rows_.clear(); }

    std::vector<BYTE> rows_;
};

}  // namespace

std::unique_ptr<BuiltInModule> MakeQelRot(std::string_view) {
    return std::make_unique<Rotator>();
}
