#include "imaging/print_on_page.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>
#include <utility>

#include "imaging/bits.h"

namespace {

// Lengths are in parts.
constexpr int partsPerInch = 48;
constexpr int square = 8;  // as high as a line of text
constexpr int shortestLine = 5 * square;

// Parts with print that lie close together.
struct Piece {
    int left, top, right, bottom;
    int columns = 0, rows = 0;  // that have print
    int parts = 0;
    double ink = 0;                               // as many parts would be all black
    double x = 0, y = 0, xx = 0, yy = 0, xy = 0;  // sums over all parts

    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
    int Length() const { return std::max(Width(), Height()); }
    double Covered() const { return Width() < Height() ? rows : columns; }  // of its length
    double Thickness() const { return parts / Covered(); }
    double Blackness() const { return ink / parts; }
    // How far its parts lie off the straight line through it, on average: strokes of a pen bend.
    double Bend() const {
        const double middleX = x / parts, middleY = y / parts;
        const double wide = xx / parts - middleX * middleX, high = yy / parts - middleY * middleY,
                     both = xy / parts - middleX * middleY;
        const double across = (wide + high - std::hypot(wide - high, 2 * both)) / 2;
        return std::sqrt(std::max(across, 0.0));
    }
};

constexpr double straight = 2;       // parts; more is no crease
constexpr double thinnestPen = 0.3;  // of a part is black; hairs are thinner

enum class Kind { Speck, Damage, Writing, Picture };

// `isAtEdge`: of what is looked at.
Kind KindOf(const Piece& piece, bool isCoarse, bool isAtEdge) {
    constexpr int largestSpot = 2 * square, longestWord = 3 * square;
    constexpr double thickestHair = 2.4, highestHole = 4.5;
    const int length = piece.Length(), height = std::min(piece.Width(), piece.Height());
    const double black = piece.Blackness(), filled = piece.ink / (piece.Width() * piece.Height()),
                 thickness = piece.Thickness(), gaps = 1 - piece.Covered() / length;
    // Punched holes and blots: letters have more white in them and around, but coarse ones less.
    if (length <= largestSpot && black + filled > (isCoarse ? 1.25 : 1.1)) return Kind::Damage;
    // Letters stand close together and have outlines everywhere, which are parts that aren't all black; perforations and broken
    // lines have gaps and few outlines.
    const double outline = piece.parts * (1 - black) / length;
    // Solid things are pictures, bars and the headings of tables, or creases and what lies behind a sheet that isn't straight.
    if (length > largestSpot && black > 0.8 && gaps < 0.1) {
        constexpr double bothSides = 1.4, alongTwoEdges = 3;
        // A bold word is as solid as a crease, but fills its room or bends more for its length.
        const bool isBent =
            !isAtEdge && piece.Bend() > straight && (filled > 0.35 || piece.Bend() > length / 40.0);
        const bool isDamage = length >= shortestLine && filled <= 0.6 && !isBent &&
                              outline < (isAtEdge ? alongTwoEdges : bothSides);
        return isDamage ? Kind::Damage : Kind::Picture;
    }
    if (length <= longestWord)
        return height >= 5 && thickness > thickestHair && filled > 0.12 ? Kind::Writing : Kind::Speck;
    const bool hasLetters = height >= 4 && thickness > thickestHair && outline > 0.3 + 4 * gaps;
    const bool isSignature = black > thinnestPen && piece.Bend() > straight && gaps < 0.1;
    if (hasLetters || isSignature || thickness > highestHole) return Kind::Writing;
    return length >= shortestLine ? Kind::Damage : Kind::Speck;
}

class PageInParts {
  public:
    // `left`, `top`, `width`, `length`: of what is looked at.
    PageInParts(const std::vector<std::uint16_t>& dots, int columns, int side, int left, int top, int width,
                int length)
        : columns_(columns),
          rows_(static_cast<int>(dots.size()) / columns),
          side_(side),
          left_(left),
          top_(top),
          width_(width),
          length_(length),
          dots_(dots),
          isPrint_(dots.size()),
          squareColumns_((columns_ + square - 1) / square),
          squares_(static_cast<std::size_t>(squareColumns_ * ((rows_ + square - 1) / square))) {
        const int least = (side * side + 11) / 12;  // dots, else it is a speck
        for (std::size_t i = 0; i < dots.size(); ++i) isPrint_[i] = dots[i] >= least;
    }

    // `looked`: dots.
    double Share(std::int64_t looked) {
        const auto parts = std::ranges::count(isPrint_, 1);
        if (parts * 8 * side_ * side_ > looked) {  // an eighth: nothing but text and pictures has so much
            for (int y = 0; y < rows_; ++y)
                for (int x = 0; x < columns_; x += square)
                    if (std::memchr(&isPrint_[At(y * columns_ + x)], 1, At(std::min(square, columns_ - x))))
                        Weigh(x, y, lineWeight);
        } else if (parts > 0) {
            RemoveLines();
            WeighPieces();
        }
        const auto ink = std::accumulate(dots_.begin(), dots_.end(), std::int64_t{0});
        return std::max(static_cast<double>(ink) / static_cast<double>(looked), Written());
    }

  private:
    static constexpr char lineWeight = 4;
    using Places = std::vector<int>;

    static std::size_t At(int place) { return static_cast<std::size_t>(place); }
    // The first place from there on with print, or else the end.
    static int FindNext(const std::vector<char>& isPrint, int from) {
        const void* const found = std::memchr(isPrint.data() + from, 1, isPrint.size() - At(from));
        return static_cast<int>(found ? static_cast<const char*>(found) - isPrint.data()
                                      : std::ssize(isPrint));
    }

    // Calls use(piece, places) for each; two parts of one may have `reach` - 1 white ones between them.
    template <typename Use>
    void ForEachPiece(std::vector<char> left, int reach, Use use) const {
        Places places, columns(At(columns_), -1), rows(At(rows_), -1);  // the last piece that has print there
        for (int first = FindNext(left, 0); first < std::ssize(left); first = FindNext(left, first)) {
            left[At(first)] = 0;
            places.assign(1, first);
            Piece piece{columns_, rows_, 0, 0};
            int dots = 0;
            for (std::size_t next = 0; next < places.size(); ++next) {
                const int x = places[next] % columns_, y = places[next] / columns_;
                piece.left = std::min(piece.left, x), piece.right = std::max(piece.right, x + 1);
                piece.top = std::min(piece.top, y), piece.bottom = std::max(piece.bottom, y + 1);
                piece.columns += std::exchange(columns[At(x)], first) != first;
                piece.rows += std::exchange(rows[At(y)], first) != first;
                dots += dots_[At(places[next])];
                piece.x += x, piece.y += y, piece.xx += x * x, piece.yy += y * y, piece.xy += x * y;
                const int from = std::max(x - reach, 0), end = std::min(x + reach + 1, columns_),
                          last = std::min(y + reach, rows_ - 1);
                for (int row = std::max(y - reach, 0); row <= last; ++row) {
                    for (int place = row * columns_ + from; place < row * columns_ + end; ++place) {
                        if (!left[At(place)]) continue;
                        left[At(place)] = 0;
                        places.push_back(place);
                    }
                }
            }
            piece.parts = static_cast<int>(places.size());
            piece.ink = static_cast<double>(dots) / (side_ * side_);
            use(piece, places);
        }
    }

    void Remove(const Places& places) {
        for (const int place : places) isPrint_[At(place)] = 0, dots_[At(place)] = 0;
    }

    // Where print is thin enough for a line, across its direction.
    std::vector<char> FindThin(bool isLevel) const {
        constexpr int thickest = 4;
        const int across = isLevel ? columns_ : 1;
        const auto count = [&](int place, int step, int room) {
            int parts = 0;
            while (parts < std::min(room, thickest) && isPrint_[At(place + (parts + 1) * step)]) ++parts;
            return parts;
        };
        std::vector<char> thin(isPrint_.size());
        for (int place = FindNext(isPrint_, 0); place < std::ssize(thin);
             place = FindNext(isPrint_, place + 1)) {
            const int before = isLevel ? place / columns_ : place % columns_,
                      behind = (isLevel ? rows_ : columns_) - 1 - before;
            thin[At(place)] = count(place, -across, before) + count(place, across, behind) < thickest;
        }
        return thin;
    }

    // Creases, dust on the glass and ruled lines, level or upright. A few aren't content, but a form is.
    void RemoveLines() {
        constexpr int shortest = 3 * square / 2, most = 6, mostOfBoth = 8;  // from edge to edge
        Places lines;
        double both = 0;
        for (const bool isLevel : {true, false}) {
            Places found;
            int sum = 0, ends = 0;  // of lines, at the edges
            ForEachPiece(FindThin(isLevel), 1, [&](const Piece& piece, const Places& places) {
                const int length = isLevel ? piece.Width() : piece.Height();
                const bool isThin = piece.parts <= 2.3 * length,
                           isSolid = length >= shortestLine && piece.Blackness() > 0.55;
                if (length < shortest || (!isThin && !isSolid) || piece.Bend() > straight) return;
                sum += length;
                ends += isLevel ? (piece.left <= left_) + (piece.right >= left_ + width_ - 1)
                                : (piece.top <= top_) + (piece.bottom >= top_ + length_ - 1);
                found.insert(found.end(), places.begin(), places.end());
            });
            const double count = static_cast<double>(sum) / (isLevel ? width_ : length_);
            if (count > most) Weigh(found, lineWeight);
            both += std::max(count - ends / 2.0, 0.0);  // creases go from edge to edge
            lines.insert(lines.end(), found.begin(), found.end());
        }
        if (both > mostOfBoth) Weigh(lines, lineWeight);
        Remove(lines);
    }

    void WeighPieces() {
        ForEachPiece(isPrint_, 3, [&](const Piece& piece, const Places& places) {
            const bool isAtEdge = piece.left <= left_ || piece.top <= top_ || piece.right >= left_ + width_ ||
                                  piece.bottom >= top_ + length_;
            const Kind kind = KindOf(piece, side_ < 3, isAtEdge);
            if (kind == Kind::Damage) Remove(places);
            if (kind != Kind::Writing && kind != Kind::Picture) return;
            hasWriting_ |= kind == Kind::Writing;
            const char weight = kind == Kind::Writing || piece.Length() >= shortestLine ? lineWeight : 1;
            Weigh(places, weight);
        });
    }

    void Weigh(int x, int y, char weight) {
        char& here = squares_[At(y / square * squareColumns_ + x / square)];
        here = std::max(here, weight);
    }
    void Weigh(const Places& places, char weight) {
        for (const int place : places) Weigh(place % columns_, place / columns_, weight);
    }

    // A sheet may be smaller than the page, and what lies beside it as white as it is: so what is written counts against the
    // part of the page that it takes up, as large as a cheque at least.
    double Written() const {
        constexpr int squaresPerInch = partsPerInch / square, chequeWidth = 6 * squaresPerInch,
                      chequeLength = 11 * squaresPerInch / 4;
        const int rows = static_cast<int>(squares_.size()) / squareColumns_;
        int sum = 0, left = squareColumns_, right = 0, top = rows, bottom = 0;
        for (int row = 0; row < rows; ++row) {
            for (int column = 0; column < squareColumns_; ++column) {
                const int weight = squares_[At(row * squareColumns_ + column)];
                if (!weight) continue;
                sum += weight;
                left = std::min(left, column), right = std::max(right, column + 1);
                top = std::min(top, row), bottom = std::max(bottom, row + 1);
            }
        }
        if (hasWriting_) sum = std::max(sum, lineWeight * shortestLine / square);  // be it a page's number
        const auto inSquares = [](int parts) { return (parts + square - 1) / square; };
        const int width = std::min(std::max(right - left, chequeWidth), inSquares(width_)),
                  length = std::min(std::max(bottom - top, chequeLength), inSquares(length_));
        return static_cast<double>(sum) / (width * length);
    }

    const int columns_, rows_, side_, left_, top_, width_, length_;
    std::vector<std::uint16_t> dots_;
    std::vector<char> isPrint_;
    const int squareColumns_;
    std::vector<char> squares_;  // what is written in each counts so much
    bool hasWriting_ = false;
};

int SideOfPart(int dotsPerInch) {
    constexpr int usual = 200, least = 2, most = 250;
    const int dots = dotsPerInch > 0 ? dotsPerInch : usual;
    return std::clamp(dots / partsPerInch + (dots % partsPerInch * 2 >= partsPerInch), least, most);
}

}  // namespace

PrintOnPage::PrintOnPage(int width, int lines, int dotsPerInch)
    : side_(SideOfPart(dotsPerInch)),
      columns_((width + side_ - 1) / side_),
      looked_(static_cast<std::size_t>((lines + side_ - 1) / side_)),
      print_(looked_.size() * static_cast<std::size_t>(columns_)) {}

void PrintOnPage::AddRow(int y, int from, int end, const std::uint8_t* row) {
    if (from >= end) return;
    const auto part = static_cast<std::size_t>(y / side_);
    Looked& looked = looked_[part];
    looked = {looked.dots + end - from, looked.dots ? std::min(looked.from, from) : from,
              std::max(looked.end, end)};
    CountBlack(row, from, end, side_, print_.data() + part * static_cast<std::size_t>(columns_));
}

PrintOnPage::Area PrintOnPage::LookedAt() const {
    Area area;
    int from = columns_ * side_, end = 0;
    for (const Looked& looked : looked_) {
        if (!looked.dots) continue;
        if (!area.rows) area.top = static_cast<int>(&looked - looked_.data());
        area.dots += looked.dots;
        area.rows++;
        from = std::min(from, looked.from), end = std::max(end, looked.end);
    }
    area.left = from / side_;
    area.columns = (std::max(end - from, 0) + side_ - 1) / side_;
    return area;
}

double PrintOnPage::Share() const {
    const Area looked = LookedAt();
    if (looked.dots == 0) return 0;
    return PageInParts(print_, columns_, side_, looked.left, looked.top, looked.columns, looked.rows)
        .Share(looked.dots);
}

double PrintOnPage::Ink() const {
    const std::int64_t looked = LookedAt().dots;
    const auto ink = std::accumulate(print_.begin(), print_.end(), std::int64_t{0});
    return looked == 0 ? 0 : static_cast<double>(ink) / static_cast<double>(looked);
}
