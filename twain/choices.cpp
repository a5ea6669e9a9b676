/*
 * Keeps the scan settings consistent when one of them is chosen. A source the scanner lacks is
 * replaced by the nearest it has, and the area is then carried over, cut or moved to fit there.
 * Paths that change the area end by counting its pixels and lines anew, so these always follow
 * from size, resolution and scale. Settings are changed in place; the scanner's abilities are only
 * read.
 */
#include "twain/choices.h"

#include <algorithm>
#include <cmath>

namespace twain {

// ---- Where paper lies

bool HasGlass(const EngineAbilityEx& scanner) {
    return scanner.paths & 0x80;
}
bool HasFeeder(const EngineAbilityEx& scanner) {
    // The mask includes the duplex bit 0x04, so a scanner with duplex always counts as having a
    // feeder.
    return scanner.paths & 0x74;
}
bool HasDuplex(const EngineAbilityEx& scanner) {
    return scanner.paths & 0x04;
}
bool HasFilm(const EngineAbilityEx& scanner) {
    return scanner.abilities[0] & 0x01;
}

SIZE LargestPage(const EngineAbilityEx& scanner, int paperSource) {
    switch (paperSource) {
        case Glass: return {scanner.glassWidth, scanner.glassLength};
        case Film:
        case Negative: return {scanner.filmWidth, scanner.filmLength};
        default: return {scanner.feederWidth, scanner.feederLength};
    }
}

// A sheet 2480 wide in a feeder of 2550 starts at 35.
int LeftOfSheet(const EngineAbilityEx& scanner, int paperSource, int width) {
    return IsOfFeeder(paperSource) ? (static_cast<int>(LargestPage(scanner, paperSource).cx) - width) / 2 : 0;
}

namespace {

// The wanted one, or what is most like it.
int PossibleSource(const EngineAbilityEx& scanner, int wanted) {
    const bool isFilm = wanted == Film || wanted == Negative;
    if (isFilm && HasFilm(scanner)) return wanted;
    // Film falls back to the glass, and so does a scanner that reports neither glass nor feeder.
    if (isFilm || wanted == Glass) return HasGlass(scanner) || !HasFeeder(scanner) ? Glass : Feeder;
    if (!HasFeeder(scanner)) return Glass;
    const bool isDuplex = wanted == FeederBothSides || wanted == BothSides;
    return isDuplex && !HasDuplex(scanner) ? int{Feeder} : wanted;
}

void FitArea(ScanSettings& settings, const SIZE& largest) {
    // A size of zero or less means all there is. The size is settled first, as the start depends
    // on it: start 2000 and size 1000 within 2550 move the start to 1550.
    const auto fit = [](int& start, int& size, int most) {
        size = size > 0 ? std::min(size, most) : most;
        start = std::min(start, most - size);
    };
    fit(settings.x, settings.width, static_cast<int>(largest.cx));
    fit(settings.y, settings.length, static_cast<int>(largest.cy));
}

const PaperSize* SizeOf(const ScanSettings& settings) {
    const auto size = std::ranges::find(PaperSizes(), settings.paperSize, &PaperSize::code);
    return size == PaperSizes().end() ? nullptr : &*size;
}

}  // namespace

// Compares the position only, then looks up the size by its code; an unknown code gives null as
// well.
const PaperSize* SheetOf(const ScanSettings& settings, const EngineAbilityEx& scanner) {
    const bool isSheet =
        settings.x == LeftOfSheet(scanner, settings.source, settings.width) && settings.y == 0;
    return isSheet ? SizeOf(settings) : nullptr;
}

// ---- Choices

void ChooseImageType(ScanSettings& settings, int type) {
    settings.type = type;
    settings.halftone = std::max(1, settings.halftone);
    settings.tones[0].gamma = UsualGammaOf(type);
    // Colour has no filter, and the tones after the first go back to a neutral gamma.
    if (IsColourImage(type)) {
        settings.filter = 0;
        for (std::size_t colour = 1; colour < settings.tones.size(); ++colour)
            settings.tones[colour].gamma = 100;
    }
    if (type != LineArt && type != Halftone) return;
    for (Tones& tones : settings.tones) {
        tones.highlight = 255;
        tones.shadow = 0;
    }
}

void ChooseSource(ScanSettings& settings, const EngineAbilityEx& scanner, int paperSource) {
    paperSource = PossibleSource(scanner, paperSource);
    if (paperSource == settings.source) return;
    // All of this is measured against the old source and must come before settings.source changes.
    const SIZE before = LargestPage(scanner, settings.source);
    const PaperSize* const size = SizeOf(settings);
    const bool isWhole = settings.width >= before.cx && settings.length >= before.cy;
    const bool isSheet = SheetOf(settings, scanner);
    // Less than the sheet's full size, perhaps because the old source was too small for it.
    const bool isCut = size && (settings.width < size->width || settings.length < size->length);
    settings.source = paperSource;
    // A cut sheet is chosen afresh, to regain what the new source has room for. Without a paper
    // size, an area that filled the old source fills the new one, even if that is larger.
    // ChoosePaper counts the dots itself.
    if (size ? isSheet && isCut : isWhole) return ChoosePaper(settings, scanner, size);
    FitArea(settings, LargestPage(scanner, paperSource));
    // The sheet may have been centred for another width, so its left edge is worked out again.
    if (isSheet) settings.x = LeftOfSheet(scanner, paperSource, settings.width);
    CountDots(settings);
}

void ChoosePaper(ScanSettings& settings, const EngineAbilityEx& scanner, const PaperSize* size) {
    const SIZE largest = LargestPage(scanner, settings.source);
    settings.paperSize = size ? size->code : 0;
    settings.width = static_cast<int>(size ? std::min<LONG>(size->chosenWidth, largest.cx) : largest.cx);
    settings.length = static_cast<int>(size ? std::min<LONG>(size->chosenLength, largest.cy) : largest.cy);
    settings.x = LeftOfSheet(scanner, settings.source, settings.width);
    settings.y = 0;
    CountDots(settings);
}

void FitToScanner(ScanSettings& settings, const EngineAbilityEx& scanner) {
    ChooseSource(settings, scanner, settings.source);
    // Needed even so, since ChooseSource returns early when the source stays the same, and this
    // scanner's page may be smaller.
    FitArea(settings, LargestPage(scanner, settings.source));
    constexpr int coarsest = 50;  // dots per inch
    settings.xResolution = std::max(settings.xResolution, coarsest);
    settings.yResolution = std::max(settings.yResolution, coarsest);
    if (settings.type == Grey16) settings.type = Grey;  // which another scanner has had
    if (settings.type == Colour48) settings.type = Colour;
    // At least 1 even if the scanner reports no patterns, which also keeps the upper limit from
    // falling below the lower.
    settings.halftone = std::clamp(settings.halftone, 1, std::max(1, scanner.halftones + scanner.diffusions));
    CountDots(settings);
}

void CountDots(ScanSettings& settings) {
    const auto dots = [](int length, int resolution, int percent) {
        // Lengths are in 1/300 inch and scales in percent, hence 300 * 100: 2550 at 300 dpi and
        // 100 % gives 2550 dots. It is worked out in double because 5100 * 1200 * 400 would
        // overflow an int.
        return static_cast<int>(std::lround(static_cast<double>(length) * resolution * percent / 30000));
    };
    settings.pixels = dots(settings.width, settings.xResolution, settings.xScale);
    settings.lines = dots(settings.length, settings.yResolution, settings.yScale);
}

}  // namespace twain
