#include "makers/ostrel/black_white.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <numbers>

#include "imaging/bits.h"
#include "imaging/row_bands.h"
#include "imaging/row_loop.h"

using namespace bitonal;

namespace {

// ---- Screens of 64 levels, for 8 x 8 dots

using Screen = std::array<std::uint8_t, 64>;

// `orderOf` tells which dots become black sooner.
template <typename Order>
Screen MakeScreen(Order orderOf) {
    std::array<std::pair<double, std::size_t>, 64> dots;
    for (std::size_t i = 0; i < dots.size(); ++i)
        dots[i] = {orderOf(static_cast<int>(i % 8), static_cast<int>(i / 8)), i};
    std::ranges::sort(dots);
    Screen screen;
    for (std::size_t rank = 0; rank < dots.size(); ++rank)
        screen[dots[rank].second] = static_cast<std::uint8_t>(4 * rank + 2);
    return screen;
}

// Dots that grow, in rows that go up by 45 degrees.
double ClusteredOrder(int x, int y) {
    const auto wave = [](int at) { return std::cos((at + 0.5) * std::numbers::pi / 4); };
    return -wave(x) * wave(y);
}

// The next black dot is as far as can be from those before it.
int BayerOrder(int x, int y) {
    int order = 0;
    for (int bit = 0; bit < 3; ++bit) {
        const int weight = 2 * (2 - bit);
        order |= ((x ^ y) >> bit & 1) << (weight + 1) | (y >> bit & 1) << weight;
    }
    return order;
}

const Screen& ScreenOf(HipMethod method) {
    static const Screen clustered = MakeScreen(ClusteredOrder), bayer = MakeScreen(BayerOrder),
                        dispersed =
                            MakeScreen([](int x, int y) { return BayerOrder((x + y) % 8, (y - x + 8) % 8); });
    return method == HipClusteredScreen ? clustered : method == HipBayerScreen ? bayer : dispersed;
}

// ---- Text

// The darker the threshold and the higher the contrast, the fainter is what becomes black.
Neighbourhood Surroundings(const HipBlackAndWhite& wanted) {
    constexpr int normal = 128;
    const int darker = wanted.method == HipIntelligent ? 0 : wanted.threshold - normal;
    const int contrast = wanted.contrast - normal;
    const int reach = wanted.method == HipNearby ? 12 : 32;  // far enough to fill large letters
    Neighbourhood around = AroundText(reach, -darker);
    around.margin = std::max(around.margin - contrast / 6, 4);
    return around;
}

// Only where tones are as far apart as print and its ground: those of patterns aren't.
ROW_LOOP void MixInPrint(const std::uint8_t* above, const std::uint8_t* row, const std::uint8_t* below,
                         int share, int width, std::uint8_t* target) {
    constexpr int contrast = 168;
    for (int x = 1; x < width - 1; ++x) {
        const auto darkest = [x](const std::uint8_t* ink) {
            return std::max({ink[x - 1], ink[x], ink[x + 1]});
        };
        const auto lightest = [x](const std::uint8_t* ink) {
            return std::min({ink[x - 1], ink[x], ink[x + 1]});
        };
        const int range = std::max({darkest(above), darkest(row), darkest(below)}) -
                          std::min({lightest(above), lightest(row), lightest(below)});
        const int mixed = (row[x] * share + target[x] * (256 - share)) >> 8;
        target[x] = static_cast<std::uint8_t>(range >= contrast ? mixed : target[x]);
    }
}

// A blur evens out the fine patterns of cheques. On coarse pages strokes of small print are as fine: blurred, they go under on
// black and beside it.
FilteredPage Evened(const GreyPage& ink, int dotsPerInch) {
    constexpr int coarse = 100, fine = 200;  // from none of the blur to all of it
    const int sharp = 256 * (fine - std::clamp(dotsPerInch, coarse, fine)) / (fine - coarse);
    FilteredPage evened = Blurred(ink);
    if (sharp == 0) return evened;
    ForRowBands(ink.lines, ink.rowBytes, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            MixInPrint(ink.Row(std::max(y - 1, 0)), ink.Row(y), ink.Row(std::min(y + 1, ink.lines - 1)),
                       sharp, ink.width, evened.Row(y));
    });
    return evened;
}

// ---- Printed screens

// Squares in which there are so many small dots, black or white, as only a screen has.
std::vector<RECT> FindScreens(const PixelRows& page, int dotsPerInch) {
    constexpr int fewest = 30;  // in three by three squares
    const int largestDot = dotsPerInch / 40, side = std::max(dotsPerInch / 10, 1);
    const int columns = page.width / side + 1, rows = page.lines / side + 1;
    // With an empty square on all sides.
    std::vector<int> dots(static_cast<std::size_t>((columns + 2) * (rows + 2)));
    const auto at = [&](int column, int row) -> int& {
        return dots[static_cast<std::size_t>((row + 1) * (columns + 2) + column + 1)];
    };
    for (const bool black : {false, true})
        FindPieces(page, largestDot, black, [&](const RECT& dot) { ++at(dot.left / side, dot.top / side); });
    std::vector<RECT> screens;
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            int around = 0;
            for (const int y : {row - 1, row, row + 1})
                for (const int x : {column - 1, column, column + 1}) around += at(x, y);
            if (around < fewest) continue;
            const int left = column * side, top = row * side;
            screens.push_back(
                {left, top, std::min(left + side, page.width), std::min(top + side, page.lines)});
        }
    }
    return screens;
}

// ---- Majorities. Eight dots at a time: `ones` and `twos` are the digits of sums of three

struct Sum {
    unsigned ones, twos;
};
constexpr Sum Add(unsigned a, unsigned b, unsigned c) {
    return {a ^ b ^ c, (a & b) | (c & (a | b))};
}

ROW_LOOP void TakeMajorities(const std::uint8_t* above, const std::uint8_t* row, const std::uint8_t* below,
                             std::size_t bytes, std::uint8_t* result) {
    const auto around = [](const std::uint8_t* dots) {  // in three bytes
        const unsigned here = dots[0], left = here >> 1 | (dots[-1] & 1U) << 7,
                       right = here << 1 | dots[1] >> 7;
        return Add(left, here, right);
    };
    for (std::size_t i = 0; i < bytes; ++i) {
        const Sum a = around(above + i), b = around(row + i), c = around(below + i);
        const auto [ones, more] = Add(a.ones, b.ones, c.ones);
        const unsigned two = a.twos & b.twos, either = a.twos | b.twos, both = c.twos & more,
                       any = c.twos | more;
        const unsigned sixOrMore = (two & any) | (both & either), fourOrMore = two | both | (either & any);
        result[i] = static_cast<std::uint8_t>(sixOrMore | (fourOrMore & ones));
    }
}

}  // namespace

bool MakeBlackAndWhite(const GreyPage& ink, const HipBlackAndWhite& wanted, const BlackPage& result) {
    if (wanted.removesHalftones) {
        HipBlackAndWhite rest = wanted;
        rest.removesHalftones = 0;
        if (!MakeBlackAndWhite(ink, rest, result)) return false;
        const std::vector<RECT> screens =
            FindScreens({result.pixels, result.rowBytes, ink.width, ink.lines, 1}, wanted.resolution);
        if (screens.empty()) return true;
        // Fine print beside them would lose strokes and points.
        std::vector<std::uint8_t> dots(result.rowBytes * static_cast<std::size_t>(ink.lines));
        const BlackPage even{dots.data(), result.rowBytes};
        MakeBlackAndWhite(Apply(Filter::Average3x5, ink), rest, even);
        for (const auto& [left, top, right, bottom] : screens)
            for (LONG y = top; y < bottom; ++y)
                CopyBits(even.Row(y), left, result.Row(y), left, right - left);
        return true;
    }
    switch (wanted.method) {
        case HipThreshold: ByThreshold(ink, result, std::clamp(256 - wanted.threshold, 1, 255)); return true;
        case HipIntelligent:
            ByNeighbourhood(Evened(ink, wanted.resolution), result, Surroundings(wanted));
            return true;
        case HipNearby:
        case HipAdaptive: ByNeighbourhood(ink, result, Surroundings(wanted)); return true;
        case HipClusteredScreen:
        case HipDispersedScreen:
        case HipBayerScreen: ByPattern(ink, result, {8, 8, ScreenOf(wanted.method)}); return true;
        case HipErrorDiffusion: ByErrorDiffusion(ink, result); return true;
    }
    return false;
}

void TakeMajorities(const WritableRows& page) {
    const std::vector<std::uint8_t> old(page.pixels,
                                        page.pixels + page.rowBytes * static_cast<std::size_t>(page.lines));
    ForRowBands(page.lines, 8 * page.rowBytes, [&](int first, int end) {
        const std::size_t bytes = page.rowBytes;
        std::array<std::vector<std::uint8_t>, 3> rows;  // with a white byte on both sides
        for (auto& row : rows) row.resize(bytes + 2);
        for (int y = first; y < end; ++y) {
            for (int i = 0; i < 3; ++i) {
                const int at = y + i - 1;
                std::uint8_t* row = rows[static_cast<std::size_t>(i)].data() + 1;
                if (at < 0 || at >= page.lines)
                    std::fill_n(row, bytes, std::uint8_t{0});
                else
                    std::copy_n(old.data() + static_cast<std::size_t>(at) * bytes, bytes, row);
            }
            TakeMajorities(rows[0].data() + 1, rows[1].data() + 1, rows[2].data() + 1, bytes, page.Row(y));
        }
    });
}

void Invert(const WritableRows& page) {
    const int spare = static_cast<int>(page.rowBytes) * 8 - page.width;
    for (int y = 0; y < page.lines; ++y) {
        std::uint8_t* row = page.Row(y);
        for (std::size_t i = 0; i < page.rowBytes; ++i) row[i] = static_cast<std::uint8_t>(~row[i]);
        row[page.rowBytes - 1] = static_cast<std::uint8_t>(row[page.rowBytes - 1] >> spare << spare);
    }
}
