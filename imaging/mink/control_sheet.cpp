// Sheets that tell the scanner what to do, by a patch code.
#include <algorithm>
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

ControlSheet FindPatch(const Page& dark, bool bottomFirst, bool mirrored, bool inverted) {
    PatchCodeSearch down(dark.dpiY), across(dark.dpiX);
    std::vector<BYTE> line(static_cast<std::size_t>(dark.height));
    for (int x = 0; x < dark.width; x += PatchCodeSearch::Step(dark.dpiX)) {
        for (int y = 0; y < dark.height; y++)
            line[static_cast<std::size_t>(y)] = IsBlack(dark.Row(y), x) != inverted;
        if (bottomFirst) std::ranges::reverse(line);
        down.Read(line);
    }
    if (const char letter = down.Found().letter) return sheets.at(letter);

    line.resize(static_cast<std::size_t>(dark.width));
    for (int y = 0; y < dark.height; y += PatchCodeSearch::Step(dark.dpiY)) {
        for (int x = 0; x < dark.width; x++)
            line[static_cast<std::size_t>(x)] = IsBlack(dark.Row(y), x) != inverted;
        if (mirrored) std::ranges::reverse(line);
        across.Read(line);
    }
    const char letter = across.Found().letter;
    return letter ? sheets.at(letter) : NoControlSheet;
}

}  // namespace

int ImgFltRecognizeControlSheet(const ZELK_IMG_INF* image, int mirrored, int, int inverted) {
    ControlSheet sheet = NoControlSheet;
    CatchError([&] {
        if (image) sheet = FindPatch(FindDark(Page(*image), 128, 1), image->dataUpDown, mirrored, inverted);
    });
    return sheet;
}
