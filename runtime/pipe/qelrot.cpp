// QELROT: turns pages upright by a half or quarter turn, as their Orientation asks. What is compressed keeps
// the tag, which viewers follow.
#include <utility>

#include "imaging/quarter_turns.h"
#include "runtime/pipe/converter.h"
#include "runtime/pipe/modules.h"

namespace {

QuarterTurn TurnOf(const PageFormat& page) {
    if (!page.IsRaw()) return QuarterTurn::None;
    switch (page.orientation) {
        case 3: return QuarterTurn::Half;
        case 6: return QuarterTurn::Right;
        case 8: return QuarterTurn::Left;
        default: return QuarterTurn::None;
    }
}

class Rotator : public Converter {
    void Begin(PageFormat&) override { rows_.clear(); }

    void Convert(Block data) override {
        if (TurnOf(page) == QuarterTurn::None) return Output(data);
        rows_.insert(rows_.end(), data.begin(), data.end());
    }

    void Finish() override {
        const QuarterTurn turn = TurnOf(page);
        if (turn == QuarterTurn::None || page.RowBytes() == 0) return;
        const int bits = page.bits * page.samples;
        if (!CanTurn(bits)) throw error::NotSupported;
        PageFormat upright = page;
        upright.orientation = 1;
        upright.length = static_cast<LONG>(rows_.size() / page.RowBytes());
        const PixelRows rows{rows_.data(), page.RowBytes(), page.width, upright.length, bits};
        if (SwapsSides(turn)) {
            std::swap(upright.width, upright.length);
            std::swap(upright.xResolution, upright.yResolution);
        }
        std::vector<BYTE> turned(upright.RowBytes() * upright.length);
        TurnByQuarters(rows, turn, turned.data(), upright.RowBytes());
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
