/*
 * Finds out which way text runs on a page by trying to read it. OcrRecognizeDirection takes the
 * middle of the page as a smaller picture and turns it by quarters until IsLegible is content with
 * the words that Tesseract finds. The first turn that passes decides; when none does, or the image
 * is refused, the direction stays unknown.
 */
#include "makers/brisca/rdd20.h"

#include <tesseract/baseapi.h>
#include <tesseract/ocrclass.h>
#include <tesseract/resultiterator.h>

#include <algorithm>
#include <iterator>
#include <memory>
#include <string_view>

#include "imaging/quarter_turns.h"
#include "makers/brisca/library.h"
#include "makers/brisca/text_reader.h"
#include "platform/system/module.h"

namespace {

// Whether most words make sense to a reader. Those that stand on their head hardly do. No page has so many lines; specks do, and
// to read them all would take seconds.
bool IsLegible(const PixelRows& picture, int dotsPerInch) {
    // Without letters ReadPrint doesn't call the function, so both counts stay 0 and the page
    // passes for illegible.
    constexpr int fewest = 2, sure = 80;  // percent
    int words = 0, legible = 0, linesLeft = 100;
    ReadPrint(picture, dotsPerInch, [&](tesseract::TessBaseAPI& reader) {
        // All callers share one engine, which keeps its variables, so what matters here is set
        // anew each time.
        reader.SetVariable("tessedit_char_whitelist", "");
        reader.SetPageSegMode(tesseract::PSM_SPARSE_TEXT);
        tesseract::ETEXT_DESC watch;
        watch.cancel_this = &linesLeft;
        watch.cancel = [](void* left, int) { return --*static_cast<int*>(left) < 0; };
        reader.Recognize(&watch);
        const std::unique_ptr<tesseract::ResultIterator> word(reader.GetIterator());
        if (!word || word->Empty(tesseract::RIL_WORD)) return;
        do {
            const std::unique_ptr<char[]> text(word->GetUTF8Text(tesseract::RIL_WORD));
            if (!text || std::string_view(text.get()) == " ") break;  // here it stopped
            ++words;
            legible += word->Confidence(tesseract::RIL_WORD) >= sure;
        } while (word->Next(tesseract::RIL_WORD));
    });
    // Of 10 words 7 must be legible, as 21 > 20, while 6 are too few; a single word is never
    // enough.
    return legible >= fewest && 3 * legible > 2 * words;
}

}  // namespace

int OcrRecognizeDirection(const BriscaImage* image) {
    int direction = UnknownDirection;
    Tried([&] {
        if (!image || !image->IsSound()) return false;
        constexpr int enough = 150, mostInches = 6;  // of a large page its middle tells enough
        constexpr DWORD finest = 0xFFFF;
        const int resolution = image->xResolution ? std::min(image->xResolution, finest) : enough;
        const auto width = static_cast<LONG>(image->width), lines = static_cast<LONG>(image->lines);
        constexpr LONG lineOfText = 64;
        if (std::min(width, lines) < lineOfText) return true;
        // A page of 300 dots per inch is halved to 150. As no side is below 64 dots, even the
        // largest reduction leaves one dot.
        const int reduced = std::clamp(resolution / enough, 1, static_cast<int>(lineOfText));
        const LONG most = mostInches * resolution;
        // 2550 dots at 300 per inch exceed 1800 by 750, so 375 are left out at either side.
        const LONG left = std::max<LONG>(width - most, 0) / 2, top = std::max<LONG>(lines - most, 0) / 2;
        const LightPicture page(*image, {left, top, width - left, lines - top}, reduced);
        // Each turn undoes the way the text lies, so right goes with left. Upright comes first,
        // and pages that are upright are read only once.
        constexpr std::pair<QuarterTurn, TextDirection> ways[] = {{QuarterTurn::None, UprightText},
                                                                  {QuarterTurn::Half, TextUpsideDown},
                                                                  {QuarterTurn::Right, TextTurnedLeft},
                                                                  {QuarterTurn::Left, TextTurnedRight}};
        std::vector<BYTE> turned(page.levels.size());
        for (const auto& [turn, found] : ways) {
            const bool lies = SwapsSides(turn);
            const int columns = lies ? page.lines : page.width, rows = lies ? page.width : page.lines;
            const auto rowBytes = static_cast<std::size_t>(columns);
            TurnByQuarters(page.Rows(), turn, turned.data(), rowBytes);
            if (!IsLegible({turned.data(), rowBytes, columns, rows, 8}, resolution / reduced)) continue;
            direction = found;
            break;
        }
        return true;
    });
    return direction;
}

ExportTable ModuleExports() {
    return {{"OcrRecognizeDirection", OcrRecognizeDirection}};
}
