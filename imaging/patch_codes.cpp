#include "imaging/patch_codes.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <numeric>
#include <string>
#include <vector>

namespace {

constexpr int linesPerInch = 10;       // that are read
constexpr int runsOfCode = 7;          // from the first bar to the last one
constexpr double narrowestCode = 0.6;  // inches; usual are 0.8, and up to 0.5 those of bar codes
constexpr double shortestBar = 1.5;    // inches; usual are 2 and more

// The lengths of white and black in turn, beginning with white. What is shorter than `dust` is none.
std::vector<int> MeasureRuns(const std::vector<BYTE>& line, int dust) {
    std::vector<int> runs{0};
    bool black = false;
    for (std::size_t at = 0; at < line.size();) {
        const auto end = static_cast<std::size_t>(
            std::find(line.begin() + static_cast<std::ptrdiff_t>(at), line.end(), !line[at]) - line.begin());
        const int length = static_cast<int>(end - at);
        if (line[at] != black && length >= dust) {
            runs.push_back(0);
            black = !black;
        }
        runs.back() += length;
        at = end;
    }
    return runs;
}

// The letter of the code that the runs make; 0 when they make none.
char ReadLetter(const int* runs, int dotsPerInch) {
    if (std::accumulate(runs, runs + runsOfCode, 0) < narrowestCode * dotsPerInch) return 0;
    const int gaps = runs[1] + runs[3] + runs[5];
    std::string wideBars;
    for (int i = 0; i < runsOfCode; ++i) {
        const double width = 3.0 * runs[i] / gaps;  // in narrow ones
        const bool isBar = i % 2 == 0, isWide = width > 1.75;
        if (width < 0.5 || width > 4 || (isWide && !isBar)) return 0;
        if (isBar) wideBars += isWide ? '1' : '0';
    }
    const auto pattern = std::ranges::find(patchPatterns, wideBars, &PatchPattern::wideBars);
    return pattern == std::end(patchPatterns) ? '\0' : pattern->letter;
}

// Reads lines across the bars, one beside the other, and finds the code that they show at the same place. Bar codes on
// cartons have four such bars among theirs, but half as wide.
class PatchCodeSearch {
  public:
    explicit PatchCodeSearch(int dotsPerInch) : dotsPerInch_(dotsPerInch) {}  // along the lines
    void Read(const std::vector<BYTE>& line);                                 // 0 where it is light
    PatchCode Found() const;

  private:
    struct Trace {
        char letter;
        int place, last;  // it moves on crooked sheets
        int lines = 1;
    };
    void Note(char letter, int place);

    const int dotsPerInch_;
    int line_ = 0;
    std::vector<Trace> traces_;
    Trace longest_{.letter = 0, .place = 0, .last = 0, .lines = 0};
};

void PatchCodeSearch::Read(const std::vector<BYTE>& line) {
    constexpr int mostMissing = linesPerInch / 4;
    ++line_;
    std::erase_if(traces_, [&](const Trace& trace) { return trace.last < line_ - mostMissing; });
    const std::vector<int> runs = MeasureRuns(line, std::max(2, dotsPerInch_ / 50));
    const auto isFree = [&](std::size_t run, int width) {
        const bool isMargin =
            run == 0 || run + 1 == runs.size();  // crooked and trimmed sheets have little of it
        return runs[run] >= width || isMargin;
    };
    int place = runs[0];
    for (std::size_t bar = 1; bar + runsOfCode < runs.size(); bar += 2) {
        const int width = 2 * runs[bar + 1];
        const bool standsAlone = isFree(bar - 1, width) && isFree(bar + runsOfCode, width);
        if (const char letter = standsAlone ? ReadLetter(&runs[bar], dotsPerInch_) : '\0')
            Note(letter, place);
        place += runs[bar] + runs[bar + 1];
    }
}

void PatchCodeSearch::Note(char letter, int place) {
    const int near = dotsPerInch_ / 10;
    auto trace = std::ranges::find_if(traces_, [&](const Trace& known) {
        return known.letter == letter && std::abs(known.place - place) <= near;
    });
    if (trace == traces_.end()) {
        traces_.push_back({letter, place, line_});
        return;
    }
    *trace = {letter, place, line_, trace->lines + 1};
    if (trace->lines > longest_.lines) longest_ = *trace;
}

PatchCode PatchCodeSearch::Found() const {
    const double inches = static_cast<double>(longest_.lines) / linesPerInch;
    return inches < shortestBar ? PatchCode{} : PatchCode{longest_.letter, inches};
}

// ---- The lines of a page

constexpr int lineWidth = 8;  // as a halftone's pattern
constexpr int dark = 128;

using Lines = std::vector<std::vector<BYTE>>;

Lines ReadColumns(const PatchPage& page, int step) {
    std::vector<BYTE> levels(static_cast<std::size_t>(page.width));
    Lines columns((levels.size() + static_cast<std::size_t>(step) - 1) / static_cast<std::size_t>(step),
                  std::vector<BYTE>(static_cast<std::size_t>(page.lines)));
    for (int y = 0; y < page.lines; ++y) {
        page.getLevels(y, levels.data());
        auto first = levels.cbegin();
        for (std::vector<BYTE>& column : columns) {
            const auto count = std::min<std::ptrdiff_t>(lineWidth, levels.cend() - first);
            column[static_cast<std::size_t>(y)] = std::accumulate(first, first + count, 0) < dark * count;
            first += std::min<std::ptrdiff_t>(step, levels.cend() - first);
        }
    }
    return columns;
}

Lines ReadRows(const PatchPage& page, int step) {
    const auto width = static_cast<std::size_t>(page.width);
    std::vector<BYTE> levels(width);
    Lines rows;
    for (int first = 0; first < page.lines; first += step) {
        const int count = std::min(lineWidth, page.lines - first);
        std::vector<int> sums(width);
        for (int y = first; y < first + count; ++y) {
            page.getLevels(y, levels.data());
            std::ranges::transform(sums, levels, sums.begin(), std::plus());
        }
        std::vector<BYTE>& row = rows.emplace_back(width);
        std::ranges::transform(sums, row.begin(), [&](int sum) { return sum < dark * count; });
    }
    return rows;
}

}  // namespace

PatchCode FindPatchCode(const PatchPage& page, QuarterTurn turn, bool isNegative) {
    constexpr int usual = 200;
    const int dpiX = page.dpiX > 0 ? page.dpiX : usual, dpiY = page.dpiY > 0 ? page.dpiY : usual;
    const bool lies = SwapsSides(turn), isReversed = turn == QuarterTurn::Half || turn == QuarterTurn::Left;
    const int step = std::max((lies ? dpiY : dpiX) / linesPerInch, 1);
    PatchCodeSearch search(lies ? dpiX : dpiY);
    for (std::vector<BYTE>& line : lies ? ReadRows(page, step) : ReadColumns(page, step)) {
        if (isNegative) std::ranges::transform(line, line.begin(), std::logical_not());
        if (isReversed) std::ranges::reverse(line);
        search.Read(line);
    }
    return search.Found();
}
