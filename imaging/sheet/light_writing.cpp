/*
 * Finds light letters on dark ground and joins them to lines, from which come either the lines
 * alone or the dark areas around them. Both entry points start with FindLightLetters and pass the
 * boxes to JoinLines, once as they are and once with the axes swapped for upright writing.
 * FindWrittenGrounds also grows the lines over the dark, and takes level lines first, as letters
 * on their grounds are left out of the upright search.
 */
#include "imaging/sheet/light_writing.h"

#include <algorithm>

#include "imaging/bits.h"
#include "imaging/specks.h"

namespace {

int CountIn(const PixelRows& page, const RECT& part) {
    int count = 0;
    for (LONG y = part.top; y < part.bottom; ++y) count += CountBlack(page.Row(y), part.left, part.right);
    return count;
}

RECT Within(const PixelRows& page, const RECT& part) {
    return {std::max(part.left, 0), std::max(part.top, 0), std::min(part.right, page.width),
            std::min(part.bottom, page.lines)};
}

int Area(const RECT& part) {
    return (part.right - part.left) * (part.bottom - part.top);
}

// Light pieces with dark all around, as large as letters are.
std::vector<RECT> FindLightLetters(const PixelRows& page, int millimetre) {
    constexpr int largest = 40;  // millimetres
    std::vector<RECT> letters;
    FindPieces(page, largest * millimetre, false, [&](const RECT& piece) {
        const int size = std::max(piece.right - piece.left, piece.bottom - piece.top);
        if (size < millimetre) return;
        // At 12 dots per millimetre a letter of 80 dots gets a margin of 12, as an eighth of it
        // would be just 10.
        const int margin = std::max(size / 8, millimetre);
        const RECT around = Within(
            page, {piece.left - margin, piece.top - margin, piece.right + margin, piece.bottom + margin});
        // The letter's own light dots are in the box as well, so black has to outweigh them and
        // the light in the margin together.
        if (2 * CountIn(page, around) > Area(around)) letters.push_back(piece);
    });
    return letters;
}

// What stands beside each other at the same height, from left to right. What is lower than a millimetre is no letter: a streak
// of dust may consist of dashes.
std::vector<RECT> JoinLines(std::vector<RECT> letters, int millimetre) {
    struct Line {
        RECT box;
        int letters;
        LONG gap = 0;  // the widest
        LONG lowestHead = box.top, highestFoot = box.bottom;
        bool hasStroke = IsStroke(box);

        // Dust and scratches don't lie as close as the letters of a short word, nor on one line.
        bool IsWriting() const {
            constexpr int fewest = 4, inWord = 3;
            const LONG height = box.bottom - box.top;
            const bool isLevel = 8 * std::min(lowestHead - box.top, box.bottom - highestFoot) <= height;
            return letters >= fewest || (letters == inWord && !hasStroke && isLevel && 4 * gap < height);
        }
        void Add(const RECT& letter) {
            gap = std::max(gap, letter.left - box.right);
            lowestHead = std::max(lowestHead, letter.top);
            highestFoot = std::min(highestFoot, letter.bottom);
            hasStroke |= IsStroke(letter);
            box = {box.left, std::min(box.top, letter.top), std::max(box.right, letter.right),
                   std::max(box.bottom, letter.bottom)};
            ++letters;
        }
        // A box 9 wide and 40 high is a stroke, one 10 wide is not.
        static bool IsStroke(const RECT& letter) {
            return 4 * (letter.right - letter.left) < letter.bottom - letter.top;
        }
    };
    std::vector<Line> open;
    std::vector<RECT> lines;
    // The predicate does the collecting, too: a line that is behind leaves `open`, and its box is
    // kept if it is writing.
    const auto close = [&](auto isBehind) {
        std::erase_if(open, [&](const Line& line) {
            if (!isBehind(line)) return false;
            if (line.IsWriting()) lines.push_back(line.box);
            return true;
        });
    };
    std::erase_if(letters, [&](const RECT& letter) { return letter.bottom - letter.top < millimetre; });
    // With the left sides in rising order, a line too far behind one letter is so for the later
    // ones, and can be closed for good.
    std::ranges::sort(letters, {}, &RECT::left);
    for (const RECT& letter : letters) {
        close([&](const Line& line) {
            return letter.left > line.box.right + 3 * (line.box.bottom - line.box.top);
        });
        const auto line = std::ranges::find_if(open, [&](const Line& line) {
            const int both = std::min(letter.bottom, line.box.bottom) - std::max(letter.top, line.box.top),
                      height = line.box.bottom - line.box.top, own = letter.bottom - letter.top;
            return 2 * both > std::min(height, own) && own < 3 * height && height < 3 * own;
        });
        if (line == open.end()) {
            // The other members take their defaults from this first box, so heads and feet start
            // at its top and bottom.
            open.push_back({letter, 1});
            continue;
        }
        line->Add(letter);
    }
    close([](const Line&) { return true; });
    return lines;
}

// Mirrors a box at the diagonal, so that upright lines can be joined as level ones; a second call
// restores it.
void SwapSides(RECT& box) {
    std::swap(box.left, box.top);
    std::swap(box.right, box.bottom);
}

// As far as nearly all is black, on each side.
RECT GrowOnGround(const PixelRows& page, RECT ground) {
    const auto isDark = [&](const RECT& next) {
        // Of a strip of 80 dots, 71 must be black; 70 are not enough.
        return Area(next) > 0 && 8 * CountIn(page, next) > 7 * Area(next);
    };
    // A side that moves lengthens the strips of its neighbours, so the four are tried again until
    // a round moves none.
    for (RECT before{}; before != ground;) {
        before = ground;
        auto& [left, top, right, bottom] = ground;
        while (left > 0 && isDark({left - 1, top, left, bottom})) --left;
        while (right < page.width && isDark({right, top, right + 1, bottom})) ++right;
        while (top > 0 && isDark({left, top - 1, right, top})) --top;
        while (bottom < page.lines && isDark({left, bottom, right, bottom + 1})) ++bottom;
    }
    return ground;
}

// The same for letters that run up or down.
std::vector<RECT> JoinUprightLines(std::vector<RECT> letters, int millimetre) {
    std::ranges::for_each(letters, SwapSides);
    std::vector<RECT> lines = JoinLines(std::move(letters), millimetre);
    std::ranges::for_each(lines, SwapSides);
    return lines;
}

}  // namespace

std::vector<RECT> FindWrittenGrounds(const PixelRows& page, int dotsPerInch) {
    const int millimetre = std::max(dotsPerInch / 25, 1);
    std::vector<RECT> letters = FindLightLetters(page, millimetre), grounds;
    const auto isFound = [&](const RECT& part) {
        return std::ranges::any_of(grounds, [&](const RECT& ground) {
            return part.left >= ground.left && part.top >= ground.top && part.right <= ground.right &&
                   part.bottom <= ground.bottom;
        });
    };
    for (const RECT& line : JoinLines(letters, millimetre))
        if (!isFound(line)) grounds.push_back(GrowOnGround(page, line));
    // Letters on a ground that is already found would else be joined again across its lines.
    std::erase_if(letters, isFound);
    // These are not checked against the grounds found so far, so two upright lines on one ground
    // may return it twice.
    for (const RECT& line : JoinUprightLines(std::move(letters), millimetre))
        grounds.push_back(GrowOnGround(page, line));
    return grounds;
}

std::vector<RECT> FindLightLines(const PixelRows& page, int dotsPerInch) {
    const int millimetre = std::max(dotsPerInch / 25, 1);
    std::vector<RECT> letters = FindLightLetters(page, millimetre), lines = JoinLines(letters, millimetre);
    const std::vector<RECT> upright = JoinUprightLines(std::move(letters), millimetre);
    lines.insert(lines.end(), upright.begin(), upright.end());
    return lines;
}
