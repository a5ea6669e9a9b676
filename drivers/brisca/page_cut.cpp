/*
 * Finds the page on a scan with DetectWidth, then straightens it with rm_slant or cuts out its
 * bounds, and returns it with the place of the sheet's corner. If nothing is found, the usual
 * place from PageCut serves instead. Describe only points at the page's own dots, so the page must
 * outlive the description.
 */
#include "drivers/brisca/page_cut.h"

#include <algorithm>

#include "imaging/tones.h"
#include "makers/brisca/quorlip.h"
#include "makers/brisca/rmslant.h"
#include "runtime/protocol.h"

namespace brisca {

BriscaImage Describe(const PageImage& page, int dotsPerInch) {
    BriscaImage image;
    image.bits = page.Row(0);
    image.width = static_cast<DWORD>(page.width);
    image.lines = static_cast<DWORD>(page.lines);
    image.rowBytes = static_cast<DWORD>(page.rowBytes);
    image.byteCount = image.rowBytes * image.lines;
    image.bitsPerSample = static_cast<DWORD>(std::min(page.bits, 8));
    image.samplesPerPixel = page.bits == 24 ? 3 : 1;
    image.xResolution = image.yResolution = static_cast<DWORD>(dotsPerInch);
    return image;
}

void CheckResult(DWORD result) {
    if (result != BriscaFine) throw result == BriscaNoMemory ? error::OutOfMemory : error::General;
}

PageImage TakePart(const PageImage& page, int left, int top, int width, int lines) {
    PageImage part(width, lines, page.bits);
    // With 24 bits white is 255; with fewer, 0 is white.
    const std::uint8_t white = page.bits == 24 ? 255 : 0;
    const auto bytes = [&](int dots) {
        return static_cast<std::size_t>(dots) * static_cast<std::size_t>(page.bits) / 8;
    };
    // The columns of the part that the page covers. For a page 100 wide, left -10 and width 50
    // give 10 to 50, with 10 white dots before them; left 80 gives 0 to 20, with 30 white after.
    const int from = std::clamp(-left, 0, width), end = std::clamp(page.width - left, from, width);
    for (int y = 0; y < lines; ++y) {
        std::uint8_t* row = part.Row(y);
        const bool isInside = top + y >= 0 && top + y < page.lines;
        const int first = isInside ? from : width, last = isInside ? end : width;
        std::fill_n(row, bytes(first), white);
        if (last > first)
            std::copy_n(page.Row(top + y) + bytes(left + first), bytes(last - first), row + bytes(first));
        std::fill_n(row + bytes(last), bytes(width - last), white);
    }
    return part;
}

static PageImage Darkened(const PageImage& scan, int most) {  // what has no more light than that
    PageImage page = TakePart(scan, 0, 0, scan.width, scan.lines);
    // The exclusive or turns a level into its light. With 8 bits and a limit of 40, level 230 has
    // light 25 and becomes 255, while level 200 has 55 and stays.
    const int black = scan.bits == 8 ? 255 : 0;
    ToneTable tones;
    for (int level = 0; level < 256; ++level)
        tones[static_cast<std::size_t>(level)] =
            static_cast<std::uint8_t>((level ^ black) <= most ? black : level);
    MapTones(page.AsWritable(), tones);
    return page;
}

CutPage CutOut(PageImage scan, const PageCut& cut, const OptionalLibrary& search,
               const OptionalLibrary& slant) {
    const BriscaImage image = Describe(scan, cut.dotsPerInch);
    const auto& [left, top, width, lines] = cut.part;
    PageBlock found;
    const auto isFound = [&, detect = search.Find<decltype(DetectWidth)>("DetectWidth")] {
        if (!detect || cut.wornLight == 0) return detect && detect(&image, &found);
        // Only the search sees the darkened copy; the page is cut from the scan itself.
        const PageImage darker = Darkened(scan, cut.wornLight);
        const BriscaImage searched = Describe(darker, cut.dotsPerInch);
        return detect(&searched, &found) != 0;
    };
    if (!isFound()) {
        if (cut.toItsSize) return {std::move(scan), cut.usualLeft, cut.usualTop};
        return {TakePart(scan, cut.usualLeft + left, cut.usualTop + top, width, lines), -left, -top};
    }

    // How far a narrower sheet lies inside the chosen page. middleX 2000 and width 800 put its
    // edge at 600; with usualLeft 500 that is 100, within the 400 that a page of 1200 leaves. It
    // must come before pageWidth gets its margins.
    const int besideIt = std::clamp((found.middleX - found.pageWidth) / 2 - cut.usualLeft, 0,
                                    std::max(cut.pageWidth - found.pageWidth, 0));
    const int margin = cut.margin ? cut.margin : -1;  // the page's outermost dots are half roller
    if (auto* straighten = slant.Find<decltype(rm_slant)>("rm_slant"); cut.straightens && straighten) {
        found.pageWidth += 2 * margin;
        found.pageLines += 2 * margin;
        PageImage upright(found.pageWidth, found.pageLines, scan.bits);
        CheckResult(straighten(&image, &found, upright.Row(0)));
        scan = std::move(upright);
    } else {
        if (cut.sheetWidth > 0) found.left = cut.sheetLeft, found.width = cut.sheetWidth;
        // The limits keep the cut on the scan and at least one dot wide.
        const int first = std::clamp(found.left - margin, 0, scan.width - 1),
                  highest = std::max(found.top - margin, 0);
        const int last = std::clamp(found.left + found.width + margin, first + 1, scan.width);
        const int lowest = std::min(found.top + found.lines + margin, scan.lines);
        scan = Cut(std::move(scan), first, highest, last - first, lowest - highest);
    }
    if (cut.toItsSize) return {std::move(scan), cut.margin, cut.margin};
    return {TakePart(scan, left - besideIt, top, width, lines), besideIt - left, -top};
}

}  // namespace brisca
