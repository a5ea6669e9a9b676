// Sheets that tell the scanner what to do, by a patch code.
#include <map>

#include "imaging/bits.h"
#include "imaging/mink/edges.h"
#include "imaging/mink/filters.h"
#include "imaging/mink/pipeline.h"
#include "imaging/patch_codes.h"

namespace {

// FindPatch looks letters up with at(), which throws std::out_of_range for one that has no entry
// here.
const std::map<char, ControlSheet> sheets = {
    {'1', ScanOneSide},     {'2', ScanBothSides},          {'3', ScanWithoutHalftone},
    {'4', ScanWithPattern}, {'6', ScanWithErrorDiffusion}, {'T', SeparateJobs}};

ControlSheet FindPatch(const Page& dark, bool bottomFirst, bool mirrored, bool inverted) {
    // What is black is 1: as in a negative.
    const PatchPage page{.width = dark.width,
                         .lines = dark.height,
                         .dpiX = dark.dpiX,
                         .dpiY = dark.dpiY,
                         .getLevels = [&](int y, BYTE* ink) { UnpackPixels(dark.Row(y), dark.width, ink); }};
    // One try along the rows' own direction and one across it; rows stored from the bottom need
    // the half turn.
    const QuarterTurn turns[] = {bottomFirst ? QuarterTurn::Half : QuarterTurn::None,
                                 mirrored ? QuarterTurn::Left : QuarterTurn::Right};
    // The first turn that shows a patch wins, and a letter of 0 means there is none.
    for (const QuarterTurn turn : turns)
        if (const char letter = FindPatchCode(page, turn, !inverted).letter) return sheets.at(letter);
    return NoControlSheet;
}

}  // namespace

// Returns the kind of sheet, not an error code: what CatchError returns is dropped, and without an
// image it stays NoControlSheet.
int ImgFltRecognizeControlSheet(const ZELK_IMG_INF* image, int mirrored, int, int inverted) {
    ControlSheet sheet = NoControlSheet;
    CatchError([&] {
        // In 8 bits, values up to 128 count as black; a page of one bit is taken as it is.
        if (image) sheet = FindPatch(FindDark(Page(*image), 128), image->dataUpDown, mirrored, inverted);
    });
    return sheet;
}
