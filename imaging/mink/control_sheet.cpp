// Sheets that tell the scanner what to do, by a patch code.
#include <algorithm>
#include <cstdlib>
#include <map>
#include <vector>

#include "imaging/bits.h"
#include "imaging/mink/filters.h"
#include "imaging/mink/pipeline.h"
#include "imaging/patch_codes.h"

namespace {

const std::map<char, ControlSheet> sheets = {
    {'1', ScanOneSide},     {'2', ScanBothSides},          {'3', ScanWithoutHalftone},
    {'4', ScanWithPattern}, {'6', ScanWithErrorDiffusion}, {'T', SeparateJobs}};

constexpr int linesPerInch = 20;

// Lines that find the same code at the same place, one beside the other, for the length of its bars.
class Votes {
  public:
    void Count(const std::vector<BYTE>& line, int dpi) {
        ++line_;
        std::erase_if(traces_, [&](const Trace& trace) { return trace.last < line_ - mostMissing; });
        for (const PatchCode& code : FindPatchCodes(line, dpi))
            Note({code.letter, code.place, line_}, dpi / 10);
    }
    ControlSheet Winner() const { return winner_; }

  private:
    static constexpr int mostMissing = linesPerInch / 4,
                         enough = static_cast<int>(linesPerInch * shortestPatchBar);
    struct Trace {
        char letter;
        int place, last;  // it moves on crooked sheets
        int lines = 1;
    };

    void Note(const Trace& found, int near) {
        const auto trace = std::ranges::find_if(traces_, [&](const Trace& known) {
            return known.letter == found.letter && std::abs(known.place - found.place) <= near;
        });
        if (trace == traces_.end()) return traces_.push_back(found);
        trace->place = found.place;
        trace->last = found.last;
        if (++trace->lines >= enough) winner_ = sheets.at(found.letter);
    }

    int line_ = 0;
    std::vector<Trace> traces_;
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
