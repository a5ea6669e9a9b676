// RAS2RUN: black-and-white rows as the fax coder reads them: white is 0, the leftmost pixel is the highest
// bit.
#include <array>

#include "runtime/pipe/converter.h"
#include "runtime/pipe/modules.h"

namespace {

// Each byte with its bits in reverse order, worked out at compile time: 0x01 becomes 0x80, 0x0D
// becomes 0xB0.
constexpr std::array<BYTE, 256> mirrored = [] {
    std::array<BYTE, 256> table{};
    for (int value = 0; value < 256; ++value) {
        for (int bit = 0; bit < 8; ++bit) table[value] |= static_cast<BYTE>((value >> bit & 1) << (7 - bit));
    }
    return table;
}();

class RasterToRuns : public Converter {
    // Only next gets the new values. Convert still has to find the old ones in page to know what
    // to change.
    void Begin(PageFormat& next) override {
        if (!page.IsRaw() || !page.IsBitonal()) return;
        next.photometric = WhiteIsZero;
        next.fillOrder = 1;
    }

    void Convert(Block data) override {
        if (page.IsRaw() && page.IsBitonal()) {
            // Both changes work on the caller's bytes in place and can be done in either order.
            // The spare bits at a row's end are changed too.
            if (page.photometric == BlackIsZero) {
                for (BYTE& pixels : data) pixels = static_cast<BYTE>(~pixels);
            }
            if (page.fillOrder == 2) {
                for (BYTE& pixels : data) pixels = mirrored[pixels];
            }
        }
        Output(data);
    }
};

}  // namespace

std::unique_ptr<BuiltInModule> MakeRas2Run(std::string_view) {
    return std::make_unique<RasterToRuns>();
}
