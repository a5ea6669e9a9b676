#include "imaging/print_on_page.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>

#include "imaging/bits.h"

namespace {

constexpr int partsPerInch = 48;
constexpr double partLength = 25.4 / partsPerInch;  // millimetres
constexpr int square = 8;                           // parts, as high as a line of text

// Print that lies close together, in parts.
struct Piece {
    int left, top, right, bottom;
    double ink = 0;                               // as many parts would be all black
    double x = 0, y = 0, xx = 0, yy = 0, xy = 0;  // sums over its ink

    void Add(int column, int row, double black) {
        left = std::min(left, column), right = std::max(right, column + 1);
        top = std::min(top, row), bottom = std::max(bottom, row + 1);
        const double inkX = black * column, inkY = black * row;
        ink += black, x += inkX, y += inkY;
        xx += inkX * column, yy += inkY * row, xy += inkX * row;
    }
};

// Whose ink is spread as widely as that of a piece, which says how long and broad that is whichever way it lies; millimetres.
struct Bar {
    explicit Bar(const Piece& piece) {
        constexpr double grid = 1 / 12.0;  // what parts add to the spread
        const double middleX = piece.x / piece.ink, middleY = piece.y / piece.ink;
        const double wide = std::max(piece.xx / piece.ink - middleX * middleX - grid, 0.0),
                     high = std::max(piece.yy / piece.ink - middleY * middleY - grid, 0.0),
                     both = piece.xy / piece.ink - middleX * middleY;
        const double sum = wide + high, difference = std::hypot(wide - high, 2 * both);
        length = partLength * std::sqrt(6 * (sum + difference));
        breadth = partLength * std::sqrt(6 * std::max(sum - difference, 0.0));
        ink = partLength * partLength * piece.ink;
        slope = std::abs(both) / std::max({wide, high, grid});
    }

    // The breadth that ink doesn't fill: none in spots and creases, 0.7 in a letter, 1 to 2 in a line of text.
    double White() const { return breadth - ink / std::max(length, partLength); }

    double length, breadth, ink, slope;
};

constexpr double leastWhite = 0.65;  // of what is written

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
          isWritten_(static_cast<std::size_t>(squareColumns_ * ((rows_ + square - 1) / square))) {
        const int least = (side * side + 11) / 12;  // dots, else it is a speck
        for (std::size_t i = 0; i < dots.size(); ++i) isPrint_[i] = dots[i] >= least;
    }

    // `looked`: dots.
    double Share(std::int64_t looked) {
        const auto parts = std::ranges::count(isPrint_, 1);
        if (parts * 10 * side_ * side_ > looked) {  // a tenth: nothing but text and pictures has so much
            for (int y = 0; y < rows_; ++y)
                for (int x = 0; x < columns_; x += square)
                    if (std::memchr(&isPrint_[At(y * columns_ + x)], 1, At(std::min(square, columns_ - x))))
                        isWritten_[At(y / square * squareColumns_ + x / square)] = 1;
        } else if (parts > 0) {
            RemoveLines();
            FindWriting();
        }
        const auto ink = std::accumulate(dots_.begin(), dots_.end(), std::int64_t{0});
        return std::max(static_cast<double>(ink) / static_cast<double>(looked), Written());
    }

  private:
    using Places = std::vector<int>;

    static std::size_t At(int place) { return static_cast<std::size_t>(place); }
    // The first place from there on with print, or else the end.
    static int FindNext(const std::vector<char>& isPrint, int from) {
        const void* const found = std::memchr(isPrint.data() + from, 1, isPrint.size() - At(from));
        return static_cast<int>(found ? static_cast<const char*>(found) - isPrint.data()
                                      : std::ssize(isPrint));
    }

    // Calls use(piece, places) for each; two parts of one lie at most so many columns and rows apart.
    template <typename Use>
    void ForEachPiece(std::vector<char> left, int columns, int rows, Use use) const {
        Places places;
        for (int first = FindNext(left, 0); first < std::ssize(left); first = FindNext(left, first)) {
            left[At(first)] = 0;
            places.assign(1, first);
            Piece piece{columns_, rows_, 0, 0};
            for (std::size_t next = 0; next < places.size(); ++next) {
                const int x = places[next] % columns_, y = places[next] / columns_;
                piece.Add(x, y, static_cast<double>(dots_[At(places[next])]) / (side_ * side_));
                const int from = std::max(x - columns, 0), end = std::min(x + columns + 1, columns_),
                          last = std::min(y + rows, rows_ - 1);
                for (int row = std::max(y - rows, 0); row <= last; ++row) {
                    for (int place = row * columns_ + from; place < row * columns_ + end; ++place) {
                        if (!left[At(place)]) continue;
                        left[At(place)] = 0;
                        places.push_back(place);
                    }
                }
            }
            use(piece, places);
        }
    }

    void Remove(const Places& places) {
        for (const int place : places) isPrint_[At(place)] = 0, dots_[At(place)] = 0;
    }

    // Where print is thin enough for a line, across its direction.
    std::vector<char> FindThin(bool isLevel) const {
        constexpr int thickest = 5;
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

    // Strokes by pen slant, bend or are shorter; the smallest text has more white.
    bool IsLine(const Piece& piece, bool isLevel) const {
        constexpr double broadest = 2.5, steepest = 1 / 6.0;
        const int extent = isLevel ? piece.right - piece.left : piece.bottom - piece.top;
        if (4 * extent < 3 * (isLevel ? width_ : length_)) return false;
        const Bar bar(piece);
        return bar.breadth < broadest && bar.White() < leastWhite && bar.slope < steepest;
    }

    // Creases, dust on the glass, perforations and ruled lines, level or upright. A few aren't content, but a form is.
    void RemoveLines() {
        constexpr int most = 6, gap = 8;
        Places lines;
        for (const bool isLevel : {true, false}) {
            Places found;
            int count = 0;
            const auto take = [&](const Piece& piece, const Places& places) {
                if (!IsLine(piece, isLevel)) return;
                ++count;
                found.insert(found.end(), places.begin(), places.end());
            };
            ForEachPiece(FindThin(isLevel), isLevel ? gap : 1, isLevel ? 1 : gap, take);
            if (count > most) Write(found);
            lines.insert(lines.end(), found.begin(), found.end());
        }
        Remove(lines);
    }

    // How far it reaches into the page from the edge that it lies along.
    double DepthFromEdge(const Piece& piece) const {
        const int right = left_ + width_, bottom = top_ + length_;
        int depth = columns_ + rows_;
        if (piece.left <= left_) depth = std::min(depth, piece.right - left_);
        if (piece.top <= top_) depth = std::min(depth, piece.bottom - top_);
        if (piece.right >= right) depth = std::min(depth, right - piece.left);
        if (piece.bottom >= bottom) depth = std::min(depth, bottom - piece.top);
        return partLength * depth;
    }

    // Light letters on dark ground: between dark parts, along the piece.
    bool HasLightWriting(const Piece& piece) const {
        constexpr int broadestStroke = 4, least = 10;
        const int width = piece.right - piece.left, height = piece.bottom - piece.top,
                  first = piece.top * columns_ + piece.left, step = width > height ? 1 : columns_,
                  nextLine = width > height ? columns_ : 1;
        int sum = 0;
        for (int line = 0; line < std::min(width, height); ++line) {
            int light = broadestStroke + 1;
            for (int i = 0; i < std::max(width, height); ++i) {
                const bool isDark = 4 * dots_[At(first + line * nextLine + i * step)] >= 3 * side_ * side_;
                if (isDark && light <= broadestStroke) sum += light;
                light = isDark ? 0 : light + 1;
            }
        }
        return sum >= least;
    }

    // Broader bars at the edge may have white letters.
    bool LiesBehindSheet(const Piece& piece, const Bar& bar) const {
        constexpr double deepest = 25, broadest = 5, broadestWedge = 15;
        const double filled = bar.ink / (bar.length * bar.breadth),
                     boxFilled = piece.ink / ((piece.right - piece.left) * (piece.bottom - piece.top));
        return filled > 0.75 && bar.breadth < (boxFilled < 0.6 ? broadestWedge : broadest) &&
               DepthFromEdge(piece) < deepest && !HasLightWriting(piece);
    }

    void FindWriting() {
        constexpr double largestSpot = 16;  // punched holes and staples: length and breadth
        constexpr double thickestHair = 0.22, mostOfHair = 12;
        constexpr double thinnestHole = 1;  // specks and hairs count by their ink
        ForEachPiece(isPrint_, 3, 3, [&](const Piece& piece, const Places& places) {
            const Bar bar(piece);
            const double size = bar.length + bar.breadth;
            const bool isSpot = size < largestSpot && bar.White() < leastWhite,
                       isHair = bar.ink < std::min(thickestHair * size, mostOfHair);
            if (!isSpot && !isHair && !LiesBehindSheet(piece, bar))
                Write(places);
            else if (bar.breadth >= thinnestHole)
                Remove(places);
        });
    }

    void Write(const Places& places) {
        for (const int place : places)
            isWritten_[At(place / columns_ / square * squareColumns_ + place % columns_ / square)] = 1;
    }

    // A sheet may be smaller than the page, and what lies beside it as white as it is: so what is written counts against the
    // part of the page that it takes up, as large as a cheque at least.
    double Written() const {
        constexpr int squaresPerInch = partsPerInch / square, chequeWidth = 6 * squaresPerInch,
                      chequeLength = 11 * squaresPerInch / 4, weight = 4,
                      shortestLine = 5;  // be it a page's number
        const int rows = static_cast<int>(isWritten_.size()) / squareColumns_;
        int sum = 0, left = squareColumns_, right = 0, top = rows, bottom = 0;
        for (int row = 0; row < rows; ++row) {
            for (int column = 0; column < squareColumns_; ++column) {
                if (!isWritten_[At(row * squareColumns_ + column)]) continue;
                ++sum;
                left = std::min(left, column), right = std::max(right, column + 1);
                top = std::min(top, row), bottom = std::max(bottom, row + 1);
            }
        }
        if (!sum) return 0;
        const auto inSquares = [](int parts) { return (parts + square - 1) / square; };
        const int width = std::min(std::max(right - left, chequeWidth), inSquares(width_)),
                  length = std::min(std::max(bottom - top, chequeLength), inSquares(length_));
        return static_cast<double>(weight * std::max(sum, shortestLine)) / (width * length);
    }

    const int columns_, rows_, side_, left_, top_, width_, length_;
    std::vector<std::uint16_t> dots_;
    std::vector<char> isPrint_;
    const int squareColumns_;
    std::vector<char> isWritten_;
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
