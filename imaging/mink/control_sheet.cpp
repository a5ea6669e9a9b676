// Patch codes: four black bars, two of them wide, with narrow gaps.
#include <algorithm>
#include <array>
#include <vector>

#include "imaging/bits.h"
#include "imaging/mink/filters.h"
#include "imaging/mink/pipeline.h"

namespace {

struct Patch {
    int bars;  // first to last, 1 is wide
    ControlSheet sheet;
};
constexpr Patch patches[] = {
    {0b1100, ScanOneSide},     {0b1001, ScanBothSides},          {0b1010, ScanWithoutHalftone},
    {0b0110, ScanWithPattern}, {0b0011, ScanWithErrorDiffusion}, {0b0101, SeparateJobs}};

constexpr int linesThatAgree = 8;  // one line could be anything
constexpr int linesPerInch = 20;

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

// Seven runs from a bar to a bar, with white around them.
ControlSheet ReadPatch(const int* runs) {
    const int gap = (runs[1] + runs[3] + runs[5]) / 3;
    const auto isAbout = [&](int run, double from, double to) {
        return run >= gap * from && run <= gap * to;
    };
    if (runs[-1] < gap || runs[7] < gap) return NoControlSheet;
    int bars = 0;
    for (int i = 0; i < 7; i++) {
        const bool narrow = isAbout(runs[i], 0.6, 1.6);
        if (i % 2 && !narrow) return NoControlSheet;
        if (i % 2) continue;
        if (!narrow && !isAbout(runs[i], 1.7, 3.5)) return NoControlSheet;
        bars = bars << 1 | !narrow;
    }
    const auto* patch = std::ranges::find(patches, bars, &Patch::bars);
    return patch == std::end(patches) ? NoControlSheet : patch->sheet;
}

class Votes {
  public:
    void Count(const std::vector<BYTE>& line, int dpi) {
        const std::vector<int> runs = MeasureRuns(line, std::max(1, dpi / 50));
        const int thinnest = std::max(2, dpi / 25);
        for (std::size_t bar = 1; bar + 7 < runs.size(); bar += 2) {
            if (runs[bar] < thinnest) continue;
            const ControlSheet sheet = ReadPatch(&runs[bar]);
            if (sheet && ++votes_[IndexOf(sheet)] >= linesThatAgree) winner_ = sheet;
        }
    }
    ControlSheet Winner() const { return winner_; }

  private:
    static std::size_t IndexOf(ControlSheet sheet) {
        return static_cast<std::size_t>(std::ranges::find(patches, sheet, &Patch::sheet) -
                                        std::begin(patches));
    }
    std::array<int, std::size(patches)> votes_{};
    ControlSheet winner_ = NoControlSheet;
};

ControlSheet FindPatch(const Page& dark, bool bottomFirst, bool mirrored, bool inverted) {
    Votes down, across;
    std::vector<BYTE> line(static_cast<std::size_t>(dark.height));
    for (int x = 0; x < dark.width; x += std::max(1, dark.dpiX / linesPerInch)) {
        for (int y = 0; y < dark.height; y++)
            line[static_cast<std::size_t>(y)] = IsBlack(dark.Row(y), x) != inverted;
        if (bottomFirst) std::ranges::reverse(line);
        down.Count(line, dark.dpiY);
    }
    if (down.Winner()) return down.Winner();

    line.resize(static_cast<std::size_t>(dark.width));
    for (int y = 0; y < dark.height; y += std::max(1, dark.dpiY / linesPerInch)) {
        for (int x = 0; x < dark.width; x++)
            line[static_cast<std::size_t>(x)] = IsBlack(dark.Row(y), x) != inverted;
        if (mirrored) std::ranges::reverse(line);
        across.Count(line, dark.dpiX);
    }
    return across.Winner();
}

}  // namespace

int ImgFltRecognizeControlSheet(const ZELK_IMG_INF* image, int mirrored, int, int inverted) {
    ControlSheet sheet = NoControlSheet;
    CatchError([&] {
        if (image) sheet = FindPatch(FindDark(Page(*image), 128, 1), image->dataUpDown, mirrored, inverted);
    });
    return sheet;
}
