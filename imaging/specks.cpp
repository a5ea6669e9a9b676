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

void RemoveSpecks(const WritableRows& page, int largest, bool black) {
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
            for (int row = piece.top; row < y; row++)
                FillPixels(page.Row(row), piece.left, piece.right + 1, !black);
        }
        std::swap(open, next);
        std::swap(runs, above);
    }
}
