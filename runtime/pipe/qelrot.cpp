// QELROT: turns pages upright, and mirrored ones back, as their Orientation asks. Group 4 stays what it is, unless the option
// 1 asks for plain rows. What is compressed otherwise keeps the tag, which viewers follow.
#include <utility>

#include "imaging/bits.h"
#include "imaging/fax_coder.h"
#include "imaging/quarter_turns.h"
#include "runtime/pipe/converter.h"
#include "runtime/pipe/modules.h"

namespace {

// A page tagged as Group 4 that has more than one bit a pixel doesn't count as coded, so it passes
// untouched.
bool IsCoded(const PageFormat& page) {
    return page.compression == Group4 && page.IsBitonal();
}

struct Way {
    bool isMirrored = false;
    QuarterTurn turn = QuarterTurn::None;  // of the page that has been mirrored back
    bool IsUpright() const { return !isMirrored && turn == QuarterTurn::None; }
};

// Splits an orientation into mirroring and a turn, to be done in that order. Orientation 4, for
// example, is upside down with its sides kept: mirroring and then half a turn put it right. Pages
// in other codings count as upright, which is what lets them pass.
Way WayOf(const PageFormat& page) {
    if (!page.IsRaw() && !IsCoded(page)) return {};
    switch (page.orientation) {
        case 2: return {.isMirrored = true};
        case 4: return {true, QuarterTurn::Half};
        case 5: return {true, QuarterTurn::Left};
        case 7: return {true, QuarterTurn::Right};
        default: return {false, TurnOfOrientation(page.orientation)};
    }
}

class Rotator : public Converter {
  public:
    explicit Rotator(bool decodes) : decodes_(decodes) {}

  private:
    void Begin(PageFormat&) override { data_.clear(); }

    void Convert(Block data) override {
        // Upright pages stream through. Others are collected whole, since the first row that goes
        // out may need the last one that comes in.
        if (WayOf(page).IsUpright()) return Output(data);
        data_.insert(data_.end(), data.begin(), data.end());
    }

    void Finish() override {
        const auto [isMirrored, turn] = WayOf(page);
        if (WayOf(page).IsUpright() || page.RowBytes() == 0) return;
        const int bits = page.bits * page.samples;
        if (!CanTurn(bits)) throw error::NotSupported;
        PageFormat upright = page;
        upright.orientation = 1;
        if (IsCoded(page)) {
            std::vector<BYTE> rows = DecodeGroup4(data_, page.width, page.length, page.fillOrder);
            // Only the copy in upright has changed so far and it hasn't been sent, so the data go
            // on under their own tags.
            if (rows.empty()) return Output(data_);  // whoever reads it may know better
            data_ = std::move(rows);
            upright.compression = Uncompressed;
            upright.fillOrder = 1;
        }
        // Counts the rows that have really come and not those the tags promised. With 1000 pixels
        // of 1 bit a row has 125 bytes, so 1300 bytes make 10 rows and the rest is left out.
        upright.length = static_cast<LONG>(data_.size() / page.RowBytes());
        for (std::size_t row = 0; isMirrored && row + page.RowBytes() <= data_.size(); row += page.RowBytes())
            MirrorPixels(&data_[row], page.width, bits);
        const PixelRows rows{data_.data(), page.RowBytes(), page.width, upright.length, bits};
        // A page of 1728 by 2200 becomes 2200 by 1728, and the resolutions change places with the
        // sides to keep its proportions. This has to stay below the line that makes rows, which
        // needs the old length.
        if (SwapsSides(turn)) {
            std::swap(upright.width, upright.length);
            std::swap(upright.xResolution, upright.yResolution);
        }
        std::vector<BYTE> turned(upright.RowBytes() * upright.length);
        TurnByQuarters(rows, turn, turned.data(), upright.RowBytes());
        if (IsCoded(page) && !decodes_) {
            FaxCoder coder(upright.width);
            coder.Add(turned);
            coder.Finish();
            turned = std::move(coder.Coded());
            upright.compression = Group4;
        }
        // The new tags go ahead of the data, since whoever reads the rows needs the new width and
        // coding first.
        upright.SendTo(block->output);
        Output(turned);
        data_.clear();
    }

    void Discard() override { data_.clear(); }

    const bool decodes_;
    std::vector<BYTE> data_;
};

}  // namespace

std::unique_ptr<BuiltInModule> MakeQelRot(std::string_view options) {
    return std::make_unique<Rotator>(options == "1");
}
