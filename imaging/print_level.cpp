/*
 * Decides below which light a dot is print, and makes rows of black dots by that level. The level
 * comes from counting shades over the whole page and stepping down from white to the paper. Where
 * too many dots are neither clearly paper nor clearly print, the sheet is searched for and its own
 * shades are counted instead. `PrintRows` then applies the level row by row.
 */
#include "imaging/print_level.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <vector>

#include "imaging/bits.h"
#include "imaging/row_loop.h"
#include "imaging/sheet/sheet.h"
#include "platform/drawing/light.h"

namespace {

constexpr int fairPart = 20;  // a twentieth

using Shades = std::array<int, 256>;  // how many dots have each

// On the sheet, or on the whole page.
Shades CountShades(const PixelRows& page, bool countsInk, const std::optional<PaperPlace>& sheet) {
    constexpr int step = 4;  // dots, both ways: enough to know the paper
    Shades dots{};
    for (int y = 0; y < page.lines; y += step) {
        const std::uint8_t* row = page.Row(y);
        const RowPart part = sheet ? PartOfRow(*sheet, page.width, y) : RowPart{0, page.width};
        for (int x = part.from; x < part.end; x += step) {
            const std::uint8_t* dot = row + 3 * x;
            // Everything is turned into light here, 255 being white, and `FindPrint` must do it
            // the same way for the level to fit. A byte is one dot at least, so pages with 1 bit a
            // pixel can't be counted.
            ++dots[page.bits == 24 ? LightOf(dot[0], dot[1], dot[2]) : countsInk ? 255 - row[x] : row[x]];
        }
    }
    constexpr int backing = 64;  // may be as light beside a small sheet
    // These dots drop out of the totals too, so a large black backing doesn't raise the twentieth
    // that paper has to reach.
    std::fill_n(dots.begin(), backing, 0);
    return dots;
}

// Goes darker from white until a twentieth of the counted dots is passed. Of 1000 dots with 10 at
// 255, 30 at 250 and 100 at 240, it stops at 240, where 140 reach the 50 needed. With nothing
// counted it gives 255.
int FindPaper(const Shades& dots) {
    const int count = std::accumulate(dots.begin(), dots.end(), 0);
    int paper = 255;
    for (int lighter = dots[255]; paper > 0 && lighter * fairPart < count; lighter += dots[--paper]) {
    }
    return paper;
}

ROW_LOOP void FindPrint(const std::uint8_t* row, int width, int bits, int level, bool countsInk,
                        std::uint8_t* isPrint) {
    if (bits == 24) {
        for (int x = 0; x < width; ++x, row += 3) isPrint[x] = LightOf(row[0], row[1], row[2]) < level;
    } else if (countsInk) {
        for (int x = 0; x < width; ++x) isPrint[x] = 255 - row[x] < level;
    } else {
        for (int x = 0; x < width; ++x) isPrint[x] = row[x] < level;
    }
}

}  // namespace

int FindPrintLevel(const PixelRows& page, int dotsPerInch, bool countsInk, int least) {
    constexpr int fainterPrint = 64;  // what shows through from the other side is lighter
    constexpr int noise = 16;
    const Shades dots = CountShades(page, countsInk, {});
    const int paper = FindPaper(dots), level = std::max(least, paper - fainterPrint);
    // Only shades between `least` and `level` are in doubt, as darker ones are print anyway. With
    // paper at 240 these are 128 to 175.
    const int shaded = std::accumulate(dots.begin() + least, dots.begin() + level, 0),
              all = std::accumulate(dots.begin(), dots.end(), 0);
    if (shaded * fairPart < all) return level;
    // So much is a coloured sheet on a white backing, or a picture.
    const std::vector backing(static_cast<std::size_t>(page.width),
                              static_cast<std::uint8_t>(countsInk && page.bits == 8 ? 255 - paper : paper));
    constexpr int usual = 200;  // where nobody knows
    const auto sheet =
        ScannedSheet(page, dotsPerInch > 0 ? dotsPerInch : usual, {.backing = backing, .whiteNoise = noise})
            .Paper();
    if (!sheet) return level;
    constexpr int uneven = 24;  // paper is even, a photograph isn't
    const Shades onSheet = CountShades(page, countsInk, sheet);
    // On a white backing of 250 the page's level is 186, and a coloured sheet of 180 would be
    // print all over. Its own paper gives 116, which `least` raises to 128. This counts only if
    // more than half of the sheet's dots are no darker than 156; otherwise, or with none counted,
    // the page's level stays.
    const int own = FindPaper(onSheet),
              plain = std::accumulate(onSheet.begin() + std::max(own - uneven, 0), onSheet.end(), 0);
    const bool isPaper = 2 * plain > std::accumulate(onSheet.begin(), onSheet.end(), 0);
    return isPaper ? std::max(least, own - fainterPrint) : level;
}

const std::uint8_t* PrintRows::Row(int y) {
    const std::uint8_t* row = page_.Row(y);
    if (page_.bits == 1 && countsInk_) return row;
    row_.resize((static_cast<std::size_t>(page_.width) + 7) / 8);
    if (page_.bits == 1) {
        // Whole bytes are inverted, the spare bits behind the last dot as well, so readers must
        // stop at the page's width.
        std::transform(row, row + row_.size(), row_.begin(),
                       [](std::uint8_t dots) { return static_cast<std::uint8_t>(~dots); });
    } else {
        isPrint_.resize(static_cast<std::size_t>(page_.width));
        FindPrint(row, page_.width, page_.bits, level_, countsInk_, isPrint_.data());
        PackPixels(isPrint_.data(), page_.width, row_.data());
    }
    return row_.data();
}
