// From settings to work.
#include "drivers/brisca/plover/imaging/page_work.h"

#include "drivers/brisca/plover/driver.h"
#include "kit/settings/standard_settings.h"

namespace {

bool IsCutOut(PloverDriverC& driver) {
    return driver.GetTagLong("TagAutoSize") || driver.GetTagLong("CropDetect");
}

// Enhanced text goes before FilterAsc if both are on. The window plays no part, so both sides get
// the same answer, on which MakerLibraries relies.
PageWork::BlackAndWhite HowToBinarise(PloverDriverC& driver) {
    if (!driver.IsImageType(BitonalImage)) return PageWork::No;
    if (driver.GetTagLong("FilterTextEnhanced"))
        return HasTextBrightness(driver) ? PageWork::Text : PageWork::TextOnPattern;
    return driver.GetTagLong("FilterAsc") ? PageWork::BySurroundings : PageWork::ByBrightness;
}

}  // namespace

// Chooses between the two kinds of enhanced text. Without an entry in setscan.ini it is 1, which
// means the one with a brightness.
bool HasTextBrightness(PloverDriverC& driver) {
    return driver.ReadScannerNumber("TextEnhancedMode", 1) != 0;
}

// True as soon as the page's edges have to be found, be it for cutting or only for straightening.
bool FindsPage(PloverDriverC& driver) {
    return IsCutOut(driver) || driver.GetTagLong("Deskew");
}

PageWork::PageWork(PloverDriverC& driver, int window) : isFront(window > 0) {
    const KeyValue side(driver.GetTag(tag::Window), window);
    constexpr int normal = 128, normalContrast = 4;
    const auto get = [&](const char* name) { return static_cast<int>(driver.GetTagLong(name)); };
    // Zero and negative values count as not set.
    const auto orNormal = [](int value, int normal) { return value > 0 ? value : normal; };

    dotsPerInch = static_cast<int>(driver.GetTag(tag::XResolution).GetRat().Whole());
    // The back has a brightness of its own only if that is enabled; otherwise the front's holds
    // for both.
    const int level = get(!isFront && get("BrightnessBackEnabled") ? "BrightnessBack" : "Brightness");
    brightness = level == automatic ? automatic : orNormal(level, normal);
    contrast = orNormal(get("Contrast"), normalContrast);
    exposure = orNormal(get("AEAdjustment"), normal);
    // Kept within 1 to 100, so that CountInk never starts outside the page.
    exposedPercent = static_cast<int>(std::clamp<DWORD>(driver.ReadHiddenSetting("AE Area [%]", 60), 1, 100));
    keepsTones = driver.ReadHiddenSetting("Gamma Cancel") != 0;
    writesTones = driver.ReadHiddenSetting("GammaDebug") != 0;
    removesDust = get("MedianFilter") || driver.ReadHiddenSetting("Median");

    cuts = IsCutOut(driver);
    straightens = get("Deskew") != 0;
    margin = cuts && get("Margin") ? Dots(get("Marginmm"), dotsPerInch) : 0;
    const PloverDriverC::Area area = driver.GetArea(window);
    // From 1/1200 inch to dots, cut off towards zero: 2400 units at 300 dpi are 600 dots.
    const auto toDots = [&](int units) { return units * dotsPerInch / brisca::unitsPerInch; };
    left = toDots(area.left);
    top = toDots(area.top);
    width = toDots(area.width);
    lines = toDots(area.length);
    // The sheet's corner within the scanned area. It is negative if the area begins further in
    // than the margin, so that the corner lies outside.
    cornerLeft = toDots(driver.GetMargin() - area.left);
    cornerTop = toDots(driver.GetMargin() - area.top);
    const PageDimensions sheet = GetPageDimensions(driver, false);
    sheetWidth = static_cast<int>((sheet.width * dotsPerInch).Whole());
    sheetLines = static_cast<int>((sheet.length * dotsPerInch).Whole());

    // Has to be known before the brightness below, which has a different setting for each kind.
    blackAndWhite = HowToBinarise(driver);
    textBrightness = orNormal(
        get(blackAndWhite == BySurroundings ? "FilterAscBrightness" : "TextEnhanceBrightness"), normal);
    if (blackAndWhite == Text || blackAndWhite == TextOnPattern) {
        // It may be fixed for all users.
        textBrightness = driver.ReadScannerNumber("TextEnhancedBrightness", textBrightness);
        // As with the brightness, setscan.ini wins and the user's value is what remains without an
        // entry.
        contrast = driver.ReadScannerNumber("TextEnhancedContrast", contrast);
    }
    dropOut = get(isFront ? "DropOutFront" : "DropOutBack");
    colourEmphasis = get(isFront ? "ColorEmphasisFront" : "ColorEmphasisBack");
    // Bits for a single call of BinFilter; 0 lets CleanPage skip it.
    cleaning = 0;
    if (get("TagGomiErase")) cleaning |= BinFilterBlock::Specks;
    if (get("TagNotchErase")) cleaning |= BinFilterBlock::Holes;
    if (get("FilterIncreaseThinLine")) cleaning |= BinFilterBlock::ThinLines;

    blankBorder =
        static_cast<int>(std::min<DWORD>(driver.ReadHiddenSetting("IsBlankPage inner value", 10), 49));
    // -1 switches the search off, since 0 is a limit that a user can set.
    mostPrint = get("TagBlankSkip") ? get("BlankSkipSliceEx") : -1;
    recognisesDirection = get("RecognizeDirection") != 0;
    // Leaves text empty, by which ReadText knows that there is nothing to read. Settings added
    // below this line would be missed on sides without text.
    if (!get(isFront ? "OCREnabledFront" : "OCREnabledBack")) return;
    const bool isPlace = get("OcrSearchArea") != 0;
    const auto dots = [&](const char* name) { return Dots(get(name), dotsPerInch); };
    // Stands for the whole page; ReadText cuts it to the image's real size.
    constexpr int all = 0xFFFF;
    text = {.left = isPlace ? dots("OCRStartOffsetX") : 0,
            .top = isPlace ? dots("OCRStartOffsetY") : 0,
            .width = isPlace ? dots("OCRWidth") : all,
            .lines = isPlace ? dots("OCRLength") : all,
            .font = get("OCRType"),
            .keepsBlanks = get("OCRSpaceEnable") != 0};
}
