// Paints white what the scanner saw beside the paper.
#include <algorithm>
#include <climits>
#include <tuple>
#include <vector>

#include "imaging/bits.h"
#include "imaging/mink/edges.h"
#include "imaging/mink/filters.h"
#include "imaging/row_bands.h"
#include "imaging/sheet/light_writing.h"
#include "imaging/specks.h"

namespace {

// Of places; both ends belong to it, and there may be none.
struct Range {
    int first = INT_MAX, last = INT_MIN;

    bool IsEmpty() const { return first > last; }
    bool Has(int at) const { return first <= at && at <= last; }
    void Add(const std::vector<int>& profile) {
        for (const int entry : profile) {
            if (entry < 0) continue;
            first = std::min(first, entry);
            last = std::max(last, entry);
        }
    }
    void Shrink(int by, bool toMiddle) {
        if (toMiddle)
            first = last = (first + last) / 2;
        else
            std::tie(first, last) = std::minmax({first + by, last - by});
    }
};

// Nothing in here is painted.
struct Protected {
    Range columns, rows;

    bool Has(int x, int y) const { return rows.Has(y) && columns.Has(x); }
};

Protected Protect(const EdgeProfiles& edges, int depth) {
    if (depth == -1) return {};
    Range columns, rows;
    for (const auto* profile : {&edges.left, &edges.right}) columns.Add(*profile);
    for (const auto* profile : {&edges.top, &edges.bottom}) rows.Add(*profile);
    if (columns.IsEmpty()) return {};
    if (depth > 0) {
        const bool tooSmall = columns.last - columns.first < depth || rows.last - rows.first < depth;
        columns.Shrink(depth, tooSmall);
        rows.Shrink(depth, tooSmall);
    }
    return {columns, rows};
}

void Fill(const Page& dark, const RECT& part, bool isDark) {
    for (LONG y = part.top; y < part.bottom; y++) FillPixels(dark.Row(y), part.left, part.right, isDark);
}

class BorderPainter {
  public:
    BorderPainter(Page& page, Page& dark, const EdgeProfiles& edges, const Protected& safe)
        : page_(page), dark_(dark), edges_(edges), safe_(safe) {}

    void PaintOutside() {
        // How far each column is painted from above and from below.
        const auto columns = static_cast<std::size_t>(page_.width);
        std::vector<int> above(columns), below(columns);
        for (int x = 0; x < page_.width; x++) {
            const Ends ends =
                FindEnds({edges_.top[x], edges_.bottom[x]}, page_.height, safe_.columns.Has(x), safe_.rows);
            above[x] = ends.before;
            below[x] = ends.behind;
        }
        ForRowBands(page_.height, page_.rowBytes * 8, [&](int first, int end) {
            std::vector<BYTE> outside(columns);
            std::vector<BYTE> packed(dark_.rowBytes);
            for (int y = first; y < end; y++) {
                const Ends ends = FindEnds({edges_.left[y], edges_.right[y]}, page_.width, safe_.rows.Has(y),
                                           safe_.columns);
                Paint(y, 0, ends.before);
                Paint(y, ends.behind, page_.width);
                for (std::size_t x = 0; x < columns; x++) outside[x] = (y < above[x]) | (y >= below[x]);
                PackPixels(outside.data(), page_.width, packed.data());
                ForEachRun(packed.data(), page_.width, true, [&](int from, int to) { Paint(y, from, to); });
            }
        });
    }

    // Dark remnants (a shadow, a fold) that touch the paper's edge.
    void PaintRemnants() {
        for (const auto* profile : {&edges_.left, &edges_.right}) {
            AlongEdge(*profile, [&](int x, int y) { PaintNeighbours(x, y); });
        }
        for (const auto* profile : {&edges_.top, &edges_.bottom}) {
            AlongEdge(*profile, [&](int y, int x) { PaintNeighbours(x, y); });
        }
    }

  private:
    struct Ends {
        int before, behind;  // painted is [0, before) and [behind, length)
    };

    // For one row (or column) with its paper, and what is protected in the middle ones.
    static Ends FindEnds(Range paper, int length, bool isMiddle, Range safe) {
        if (paper.first < 0) return isMiddle ? Ends{safe.first, safe.last} : Ends{length, length};
        return {std::min(paper.first, safe.first), std::max(paper.last + 1, safe.last)};
    }

    void Paint(int y, int from, int end) {
        page_.Paint(y, from, end, Shade::White);
        dark_.Paint(y, from, end, Shade::White);
    }

    // Each place between the edge's pixels in three rows (or columns) next to each other.
    template <typename Visit>
    static void AlongEdge(const std::vector<int>& profile, Visit visit) {
        for (std::size_t i = 0; i < profile.size(); i++) {
            if (profile[i] < 0) continue;
            int first = profile[i], last = first;
            for (const std::size_t next : {i - 1, i + 1}) {
                if (next >= profile.size() || profile[next] < 0) continue;
                first = std::min(first, profile[next]);
                last = std::max(last, profile[next]);
            }
            for (int at = first; at <= last; at++) visit(at, static_cast<int>(i));
        }
    }

    bool IsRemnant(int x, int y) const {
        return x >= 0 && y >= 0 && x < page_.width && y < page_.height && IsBlack(dark_.Row(y), x) &&
               !safe_.Has(x, y);
    }

    void PaintNeighbours(int x, int y) {
        if (safe_.Has(x, y)) return;
        for (int row = y - 1; row <= y + 1; row++) {
            for (int column = x - 1; column <= x + 1; column++) {
                if (IsRemnant(column, row)) PaintRegion(column, row);
            }
        }
    }

    void PaintRegion(int x, int y) {
        seeds_.push_back({x, y});
        while (!seeds_.empty()) {
            const POINT seed = seeds_.back();
            seeds_.pop_back();
            if (!IsRemnant(seed.x, seed.y)) continue;
            const BYTE* row = dark_.Row(seed.y);
            int from = FindLastPixel(row, seed.x, false) + 1,
                end = FindPixel(row, seed.x, page_.width, false);
            if (safe_.rows.Has(seed.y)) {
                if (seed.x > safe_.columns.last)
                    from = std::max(from, safe_.columns.last + 1);
                else
                    end = std::min(end, safe_.columns.first);
            }
            Paint(seed.y, from, end);
            for (const int next : {seed.y - 1, seed.y + 1}) {
                if (next < 0 || next >= page_.height) continue;
                const int last = std::min(end + 1, page_.width);
                for (int at = FindPixel(dark_.Row(next), std::max(from - 1, 0), last, true); at < last;) {
                    // Inside the protected part the run goes on where that ends.
                    if (safe_.Has(at, next)) {
                        at = FindPixel(dark_.Row(next), std::min(safe_.columns.last + 1, last), last, true);
                        continue;
                    }
                    seeds_.push_back({at, next});
                    int runEnd = FindPixel(dark_.Row(next), at, last, false);
                    if (safe_.rows.Has(next) && at < safe_.columns.first)
                        runEnd = std::min(runEnd, safe_.columns.first);
                    at = FindPixel(dark_.Row(next), runEnd, last, true);
                }
            }
        }
    }

    Page& page_;
    Page& dark_;
    const EdgeProfiles& edges_;
    const Protected& safe_;
    std::vector<POINT> seeds_;
};

RECT BoundsOfLight(const Page& dark) {
    const auto [columns, rows] = Protect(FindEdges(dark), 0);
    return columns.IsEmpty() ? RECT{} : RECT{columns.first, rows.first, columns.last + 1, rows.last + 1};
}

// Where a heading or a bar ends with the sheet, only its tone tells it from what lies behind. A paper that
// leaves out light parts of the sheet isn't trusted.
void EndWithPaper(std::vector<RECT>& grounds, const RECT& sheet, const Page& page,
                  const ZELK_IMG_PRM& parameters) {
    if (page.bits == 1) return;
    ZELK_IMG_PRM anew = parameters;  // the caller may know the page as it was before it was cropped
    anew.knowsSize = 0;
    const RECT paper = BoundsOf(FindPaper(page, anew), page);
    const int blur = page.dpiX / 50;
    if (paper.left > sheet.left + blur || paper.right < sheet.right - blur || paper.top > sheet.top + blur ||
        paper.bottom < sheet.bottom - blur)
        return;
    for (auto& [left, top, right, bottom] : grounds) {
        left = std::max(left, std::min(paper.left, sheet.left));
        top = std::max(top, std::min(paper.top, sheet.top));
        right = std::min(right, std::max(paper.right, sheet.right));
        bottom = std::min(bottom, std::max(paper.bottom, sheet.bottom));
    }
}

// Dark grounds with light writing, as far as the sheet goes: what lies beside it is as dark, but a heading is no wider than the
// rest of the sheet, and a bar along its side no higher.
std::vector<RECT> FindGroundsOfSheet(const Page& page, const ZELK_IMG_PRM& parameters) {
    constexpr int noise = 8;  // of what lies beside the sheet
    Page dark = FindDark(page, static_cast<BYTE>(std::min(parameters.blackLevel + noise, 255)));
    std::vector<RECT> grounds = FindWrittenGrounds(dark.AsRows(), page.dpiX);
    if (grounds.empty()) return grounds;
    RemoveSpecks(dark.AsWritable(), std::max(page.dpiX / 50, 1), false);
    const RECT sheet = BoundsOfLight(dark);
    for (const RECT& ground : grounds) Fill(dark, ground, true);
    const RECT rest = BoundsOfLight(dark);
    const bool isAsWide = rest.left == sheet.left && rest.right == sheet.right,
               isAsHigh = rest.top == sheet.top && rest.bottom == sheet.bottom;
    const int gap = page.dpiX / 12;                     // there may be one between two lines of a ground
    for (auto& [left, top, right, bottom] : grounds) {  // of a dark sheet nobody knows where it ends
        top = std::max(top - gap, 0), bottom = std::min(bottom + gap, page.height);
        if (isAsWide) left = std::max(left, sheet.left), right = std::min(right, sheet.right);
        if (isAsHigh) top = std::max(top, sheet.top), bottom = std::min(bottom, sheet.bottom);
    }
    if (isAsWide != isAsHigh) EndWithPaper(grounds, sheet, page, parameters);
    return grounds;
}

}  // namespace

void RemoveBorder(Page& page, const ZELK_IMG_PRM& parameters) {
    Page dark = FindDark(page, parameters.blackLevel);
    BlackenShortRuns(dark);
    EdgeProfiles edges = FindEdges(dark);
    if (std::ranges::max(edges.right) < 0) return;  // a page as dark as what lies beside it
    if (const auto grounds = FindGroundsOfSheet(page, parameters); !grounds.empty()) {
        for (const RECT& ground : grounds) Fill(dark, ground, false);
        edges = FindEdges(dark);
    }
    const Protected safe = Protect(edges, parameters.lmtABR);
    BorderPainter painter(page, dark, edges, safe);
    painter.PaintOutside();
    painter.PaintRemnants();
}
