#include "imaging/patch_codes.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <numeric>
#include <string>

namespace {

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

}  // namespace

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

PatchCodeSearch::Code PatchCodeSearch::Found() const {
    const double inches = static_cast<double>(longest_.lines) / linesPerInch;
    return inches < shortestBar ? Code{} : Code{longest_.letter, inches};
}
