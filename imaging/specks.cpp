// Rows are read from top to bottom; what stands open is the pieces that reach the current row.
#include "imaging/specks.h"

#include <algorithm>
#include <deque>
#include <numeric>
#include <vector>

#include "imaging/bits.h"

namespace {

// The bottom isn't kept: a piece ends at the first row that doesn't continue it, and that row is
// its bottom.
struct Piece {
    int left, right, top;  // both columns belong to it
};

struct Run {
    int from, end;
    std::size_t piece;
};

// Pieces that turn out to be one are linked through `parents_`. Only the root's box is valid after
// a Join, so a number kept from earlier must go through Find first.
class OpenPieces {
  public:
    std::size_t Add(Piece piece) {
        pieces_.push_back(piece);
        parents_.push_back(pieces_.size() - 1);
        return pieces_.size() - 1;
    }

    std::size_t Find(std::size_t piece) {
        while (parents_[piece] != piece) piece = parents_[piece] = parents_[parents_[piece]];
        return piece;
    }

    std::size_t Join(std::size_t a, std::size_t b) {
        a = Find(a);
        b = Find(b);
        if (a == b) return a;
        Piece& whole = pieces_[a];
        const Piece& part = pieces_[b];
        whole = {std::min(whole.left, part.left), std::max(whole.right, part.right),
                 std::min(whole.top, part.top)};
        return parents_[b] = a;
    }

    Piece& operator[](std::size_t piece) { return pieces_[piece]; }
    std::size_t Count() const { return pieces_.size(); }
    void Clear() {
        pieces_.clear();
        parents_.clear();
    }

  private:
    std::vector<Piece> pieces_;
    std::vector<std::size_t> parents_;
};

}  // namespace

void FindPieces(const PixelRows& page, int largest, bool black, const std::function<void(const RECT&)>& use) {
    std::vector<Run> runs, above;
    OpenPieces open, next;
    std::vector<std::size_t> moved;  // where an open piece is in `next`
    constexpr std::size_t ended = ~std::size_t{0};

    // The extra row past the page has no runs, so pieces that touch the last row end and are
    // reported too.
    for (int y = 0; y <= page.lines; y++) {
        runs.clear();
        const std::size_t olderPieces = open.Count();
        if (y < page.lines) {
            // `first` never goes back, so runs must come from left to right. A run above with
            // `end` 8 touches one from 8 on by a corner, but not one from 9 on.
            std::size_t first = 0;
            ForEachRun(page.Row(y), page.width, black, [&](int from, int end) {
                // Corners touch too.
                while (first < above.size() && above[first].end < from) first++;
                std::size_t piece = ended;
                for (std::size_t i = first; i < above.size() && above[i].from <= end; i++) {
                    piece = piece == ended ? open.Find(above[i].piece) : open.Join(piece, above[i].piece);
                }
                if (piece == ended) piece = open.Add({from, end - 1, y});
                open[piece].left = std::min(open[piece].left, from);
                open[piece].right = std::max(open[piece].right, end - 1);
                runs.push_back({from, end, piece});
            });
        }

        next.Clear();
        moved.assign(open.Count(), ended);
        for (Run& run : runs) {
            // A later run of this row may have joined the piece of an earlier one.
            const std::size_t piece = open.Find(run.piece);
            if (moved[piece] == ended) moved[piece] = next.Add(open[piece]);
            run.piece = moved[piece];
        }
        // Pieces begun in this row can't have ended, and joined ones are reported through their
        // root.
        for (std::size_t i = 0; i < olderPieces; i++) {
            if (open.Find(i) != i || moved[i] != ended) continue;
            const Piece& piece = open[i];
            // `right` is inclusive, `y` isn't: with `largest` 3, columns 4 to 6 pass by 2 < 3 and
            // rows 4 to 6 by 7 - 4 = 3.
            if (piece.right - piece.left >= largest || y - piece.top > largest) continue;
            // These rows aren't read again, as only the runs of row `y` go on, so `use` may paint
            // over the box.
            use({piece.left, piece.top, piece.right + 1, y});
        }
        std::swap(open, next);
        std::swap(runs, above);
    }
}

void RemoveSpecks(const WritableRows& page, int largest, bool black) {
    FindPieces({page.pixels, page.rowBytes, page.width, page.lines, 1}, largest, black,
               [&](const RECT& speck) {
                   for (LONG y = speck.top; y < speck.bottom; y++)
                       FillPixels(page.Row(y), speck.left, speck.right, !black);
               });
}

namespace {

constexpr int pixelsInWord = wordPixels - 7;  // wherever they begin

bool HasBlack(const WritableRows& page, const RECT& part) {
    // Callers pass boxes that reach beyond the page; one wholly outside has no black.
    const int from = std::max(part.left, 0), end = std::min(part.right, page.width),
              top = std::max(part.top, 0), bottom = std::min(part.bottom, page.lines);
    if (from >= end) return false;
    if (end - from <= pixelsInWord) {
        std::uint64_t black = 0;
        for (int y = top; y < bottom; y++) black |= LoadPixels(page.Row(y), from, end);
        return black != 0;
    }
    for (int y = top; y < bottom; y++)
        if (FindPixel(page.Row(y), from, end, true) < end) return true;
    return false;
}

// On how many sides of a speck something black is as close as that.
int CountSides(const WritableRows& page, const RECT& speck, int reach) {
    const auto [left, top, right, bottom] = speck;
    const int from = left - reach, end = right + reach;
    // Near an edge or too wide for one word, each side is looked up alone. The masks below must
    // cover the same strips.
    if (from < 0 || end > page.width || top < reach || bottom + reach > page.lines ||
        end - from > pixelsInWord) {
        return HasBlack(page, {from, top - 1, left, bottom + 1}) +
               HasBlack(page, {right, top - 1, end, bottom + 1}) +
               HasBlack(page, {left - 1, top - reach, right + 1, top}) +
               HasBlack(page, {left - 1, bottom, right + 1, bottom + reach});
    }
    const auto load = [&](int first, int last) {
        std::uint64_t black = 0;
        for (int y = first; y < last; y++) black |= LoadPixels(page.Row(y), from, end);
        return black;
    };
    // The first pixel is the highest bit.
    const std::uint64_t before = ~(~std::uint64_t{0} >> reach), behind = ~std::uint64_t{0} >> (right - from),
                        beside = ~std::uint64_t{0} >> (reach - 1) & ~(behind >> 1),
                        rows = load(top - 1, bottom + 1);
    // With `left` 20, `right` 23 and `reach` 4 the first bit is column 16, `before` is 16 to 19,
    // `behind` 23 onwards and `beside` 19 to 23. A `reach` of 0 would break the shift for
    // `beside`.
    return ((rows & before) != 0) + ((rows & behind) != 0) + ((load(top - reach, top) & beside) != 0) +
           ((load(bottom, bottom + reach) & beside) != 0);
}

RECT Around(const RECT& part, int reach) {
    return {part.left - reach, part.top - reach, part.right + reach, part.bottom + reach};
}

// Many specks together that don't draw lines are a printed screen or a dirty ground, whatever is written on it.
class SpeckFields {
  public:
    SpeckFields(const WritableRows& page, int dotsPerInch)
        : square_(std::max(dotsPerInch / 10, 1)),
          columns_(page.width / square_ + 3),
          squares_(static_cast<std::size_t>(columns_ * (page.lines / square_ + 3))) {}

    void Add(const RECT& speck) { ++At(speck).loose; }
    // Needs an Add before, and only once for a speck. The sum stays the same, so IsDense doesn't
    // depend on how far the marking has come.
    void AddToLine(const RECT& speck) { --At(speck).loose, ++At(speck).drawing; }
    bool Has(const RECT& speck) const {
        constexpr int many = 14;
        const Count around = CountAround(speck);
        // With 10 drawing specks around, 15 loose ones are enough; with 40 it takes 21.
        return around.loose > std::max(many, around.drawing / 2);
    }
    // More than letters that are made of dots would have.
    bool IsDense(const RECT& speck) const {
        constexpr int most = 600;
        const Count around = CountAround(speck);
        return around.loose + around.drawing > most;
    }

  private:
    struct Count {
        int loose = 0, drawing = 0;
    };
    Count CountAround(const RECT& speck) const {
        Count around;
        for (const int row : {0, 1, 2})
            for (const int column : {0, 1, 2}) {
                const Count& square = squares_[Place(speck, column, row)];
                around.loose += square.loose;
                around.drawing += square.drawing;
            }
        return around;
    }
    // Column and row 1 are the speck's own square, by its top left corner. With squares of 30,
    // `left` 95 gives 3 + 1 = 4, and its neighbours are 3 and 5.
    std::size_t Place(const RECT& speck, int column, int row) const {
        return static_cast<std::size_t>((speck.top / square_ + row) * columns_ + speck.left / square_ +
                                        column);
    }
    Count& At(const RECT& speck) { return squares_[Place(speck, 1, 1)]; }

    // `squares_` is sized from `columns_`, and that from `square_`, so their order must stay.
    const int square_, columns_;
    std::vector<Count> squares_;  // with an empty one on all sides
};

}  // namespace

void RemoveDust(const WritableRows& page, int largest, int dotsPerInch) {
    // At 300 dots per inch these are 12, 3 and 7; at the least 4, 1 and 3, so CountSides gets no
    // reach of 0.
    const int millimetre = std::max(dotsPerInch / 25, 4), gap = (millimetre + 2) / 4,
              near = millimetre / 2 + 1;
    struct Speck {
        RECT box;
        bool drawsLine;
    };
    std::deque<Speck> specks;
    SpeckFields fields(page, dotsPerInch);
    FindPieces({page.pixels, page.rowBytes, page.width, page.lines, 1}, largest, true, [&](const RECT& box) {
        specks.push_back({box, false});
        fields.Add(box);
    });
    for (auto& [box, drawsLine] : specks) {
        if (fields.IsDense(box)) continue;
        const int size = std::max(box.right - box.left, box.bottom - box.top);
        // Something close on one side may continue a line, but black on all four sides doesn't
        // count as one. A speck of 10 pixels may be 5 away from its neighbour.
        drawsLine = CountSides(page, box, std::max(gap, size / 2)) > 0 && CountSides(page, box, near) < 4;
        if (drawsLine) fields.AddToLine(box);
    }
    // The copy loses the specks that draw no line, so that these can't keep themselves or each
    // other, and clearing the page doesn't change what later ones find.
    std::vector<BYTE> print(page.pixels, page.pixels + page.rowBytes * static_cast<std::size_t>(page.lines));
    const WritableRows printed{print.data(), page.rowBytes, page.width, page.lines};
    const auto clear = [](const WritableRows& rows, const RECT& box) {
        for (LONG y = box.top; y < box.bottom; y++) FillPixels(rows.Row(y), box.left, box.right, false);
    };
    for (const auto& [box, drawsLine] : specks)
        if (!drawsLine) clear(printed, box);
    // Has needs the final counts, so this waits for the marking of all specks. In a field even
    // those that draw a line go.
    for (const auto& [box, drawsLine] : specks)
        if (fields.Has(box) || !(drawsLine || HasBlack(printed, Around(box, millimetre)))) clear(page, box);
}
