// Rows are read from top to bottom; what stands open is the pieces that reach the current row.
#include "imaging/specks.h"

#include <algorithm>
#include <numeric>
#include <vector>

#include "imaging/bits.h"

namespace {

struct Piece {
    int left, right, top;  // both columns belong to it
};

struct Run {
    int from, end;
    std::size_t piece;
};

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

    for (int y = 0; y <= page.lines; y++) {
        runs.clear();
        const std::size_t olderPieces = open.Count();
        if (y < page.lines) {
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
            const std::size_t piece = open.Find(run.piece);
            if (moved[piece] == ended) moved[piece] = next.Add(open[piece]);
            run.piece = moved[piece];
        }
        for (std::size_t i = 0; i < olderPieces; i++) {
            if (open.Find(i) != i || moved[i] != ended) continue;
            const Piece& piece = open[i];
            if (piece.right - piece.left >= largest || y - piece.top > largest) continue;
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

// Where so many specks lie together that they fill an area, in squares of a millimetre: a printed screen or a dirty ground.
class SpeckField {
  public:
    SpeckField(const WritableRows& page, int millimetre)
        : millimetre_(millimetre),
          columns_(page.width / millimetre + 1),
          rows_(page.lines / millimetre + 1),
          hasSpeck_(static_cast<std::size_t>(columns_ * rows_)),
          isFilled_(hasSpeck_.size()) {}

    void Add(const RECT& speck) { hasSpeck_[SquareOf(speck)] = 1; }
    void Fill() {
        constexpr int least = 5;  // squares both ways: lines of letters are less high
        const auto forSquares = [&](int column, int row, auto use) {
            for (int y = row; y < row + least; y++)
                for (int x = column; x < column + least; x++)
                    if (!use(static_cast<std::size_t>(y * columns_ + x))) return false;
            return true;
        };
        for (int row = 0; row + least <= rows_; row++)
            for (int column = 0; column + least <= columns_; column++)
                if (forSquares(column, row, [&](std::size_t at) { return hasSpeck_[at] != 0; }))
                    forSquares(column, row, [&](std::size_t at) { return isFilled_[at] = 1; });
    }
    bool Has(const RECT& speck) const { return isFilled_[SquareOf(speck)]; }

  private:
    std::size_t SquareOf(const RECT& speck) const {
        return static_cast<std::size_t>(speck.top / millimetre_ * columns_ + speck.left / millimetre_);
    }

    const int millimetre_, columns_, rows_;
    std::vector<char> hasSpeck_, isFilled_;
};

int CountIn(const WritableRows& page, const RECT& part) {
    int count = 0;
    for (LONG y = std::max(part.top, 0); y < std::min(part.bottom, page.lines); y++)
        count += CountBlack(page.Row(y), std::max(part.left, 0), std::min(part.right, page.width));
    return count;
}

}  // namespace

void RemoveDust(const WritableRows& page, int largest, int dotsPerInch) {
    const int millimetre = std::max(dotsPerInch / 25, 1);
    std::vector<RECT> specks;
    SpeckField field(page, millimetre);
    FindPieces({page.pixels, page.rowBytes, page.width, page.lines, 1}, largest, true,
               [&](const RECT& speck) {
                   specks.push_back(speck);
                   field.Add(speck);
               });
    field.Fill();
    const auto removeIf = [&](auto isDust) {
        std::erase_if(specks, [&](const RECT& speck) {
            if (!isDust(speck)) return false;
            for (LONG y = speck.top; y < speck.bottom; y++)
                FillPixels(page.Row(y), speck.left, speck.right, false);
            return true;
        });
    };
    removeIf([&](const RECT& speck) { return field.Has(speck); });
    removeIf([&](const RECT& speck) {
        const RECT around{speck.left - millimetre, speck.top - millimetre, speck.right + millimetre,
                          speck.bottom + millimetre};
        return CountIn(page, around) == CountIn(page, speck);
    });
}
