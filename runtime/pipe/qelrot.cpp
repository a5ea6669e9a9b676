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

// Any number of bits up to a byte, or whole bytes.
class Raster {
  public:
    Raster(BYTE* data, std::size_t rowBytes, int pixelBits)
        : data_(data), rowBytes_(rowBytes), bits_(pixelBits) {}

    void Copy(LONG x, LONG y, const Raster& from, LONG fromX, LONG fromY) {
        if (bits_ >= 8) {
            const int bytes = bits_ / 8;
            std::copy_n(from.Row(fromY) + static_cast<std::size_t>(fromX) * bytes, bytes,
                        Row(y) + static_cast<std::size_t>(x) * bytes);
            return;
        }
        const int mask = (1 << bits_) - 1;
        const int value = from.Row(fromY)[fromX * bits_ / 8] >> (8 - bits_ - fromX * bits_ % 8) & mask;
        Row(y)[x * bits_ / 8] |= static_cast<BYTE>(value << (8 - bits_ - x * bits_ % 8));
    }

  private:
    BYTE* Row(LONG y) const { return data_ + static_cast<std::size_t>(y) * rowBytes_; }

    BYTE* data_;
    std::size_t rowBytes_;
    int bits_;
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
        const int pixelBits = page.bits * page.samples;
        const Raster from(rows_.data(), page.RowBytes(), pixelBits);
        Raster to(turned.data(), upright.RowBytes(), pixelBits);
        for (LONG y = 0; y < length; ++y) {
            for (LONG x = 0; x < width; ++x) {
                if (turn == Half) to.Copy(width - 1 - x, length - 1 - y, from, x, y);
                if (turn == Clockwise) to.Copy(length - 1 - y, x, from, x, y);
                if (turn == Counterclockwise) to.Copy(y, width - 1 - x, from, x, y);
            }
        }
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
