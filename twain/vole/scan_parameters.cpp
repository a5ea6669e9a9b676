// From what the user wants to what the engine is told: which part of the paper, at which of the scanner's resolutions, as
// which kind of image. What the scanner can't do is left to the image module (page_steps.h).
#include <algorithm>
#include <cmath>

#include "platform/system/ini.h"
#include "twain/vole/capability_rules.h"
#include "twain/vole/source.h"

namespace twain {

namespace {

// Turns source.settings into source.page, the working copy, and source.parameters, the record for
// the engine. SetParameter runs the stages in an order that matters: choices are normalised and
// fitted to the scanner, type and processing steps are settled, single models get their treatment,
// and only then are resolutions, pixel counts and bytes worked out. Stages pass results on through
// the fields of the page. There realPixel and realLine hold the size to deliver, scanPixel and
// scanLine the size to scan; where they differ, scaling is left for afterwards.
std::string Model() {
    return source.ability.product;
}

constexpr int fewest = 64;  // dots and lines that scanners take

// A step of 0 or 1 leaves the value alone. With a step of 8, 1003 becomes 1000.
int RoundDown(int value, int step) {
    return step > 1 ? value / step * step : value;
}
// The step must not be zero. With a step of 4, 6 becomes 8, while 8 and 0 stay as they are.
int RoundUp(int value, int step) {
    return (value + step - 1) / step * step;
}

// ---- What is wanted

// Where applications count black the other way round.
bool HasOldPolarity() {
    return GetPrivateProfileInt("Options", "OldPolarity", 0, ApplicationsFile().c_str()) != 0;
}

// People tell so in the file of applications, where a section for each kind of page names them.
bool TakesBlackForWhite(int type, int mechanism) {
    const std::string application = ApplicationName();
    const bool isBits = type <= HalftonePage;
    // For this application the way of transfer decides alone; the file isn't asked.
    if (isBits && application.starts_with("iPhoto Express")) return mechanism == TWSX_MEMORY;
    if (!isBits && type != GreyPage && type != Grey4Page && type != Grey16Page) return false;
    const bool isTold = GetPrivateProfileInt(isBits ? "LineArt" : "Gray", application.c_str(), 0,
                                             ApplicationsFile().c_str()) != 0;
    // An entry other than 0 asks for the swap. For reversedApplication and pages of bits it works
    // the other way: the swap happens unless there is such an entry.
    return isTold != (isBits && application == reversedApplication);
}

// Some scanners cut the end of a sheet off unless they are told that it's longer.
void LengthenForFeeder(ScanSettings& page) {
    constexpr DWORD cutsSheets = 0x80;
    if (!(source.ability.features & cutsSheets) || !IsOfFeeder(page.source) || page.overScan <= 0) return;
    // The overscan is added for both ends: a length of 3300 with an overscan of 30 becomes 3360,
    // if the feeder's length allows it.
    page.length = std::min<int>(page.length + 2 * page.overScan, source.ability.feederLength);
}

void TakeChoices(ScanSettings& page) {
    // The scale is folded into the resolution, so 300 at 50 percent becomes 150. Both scales are
    // then set to 100 so that nothing scales a second time.
    page.xResolution = page.xResolution * page.xScale / 100;
    page.yResolution = page.resolutionsDiffer ? page.yResolution * page.yScale / 100 : page.xResolution;
    page.xScale = page.yScale = 100;
    // Two reversals cancel out: a page to be inverted for an application of the old polarity isn't
    // inverted at all.
    page.invert = (page.invert != 0) != HasOldPolarity();
    page.tones = TonesOf(page);
    LengthenForFeeder(page);
    FitToScanner(page, source.ability);
}

// "SHARPEN2=..., 3" names the strength by its last digit.
int StrengthOf(const char* kind, int choice, int usual) {
    const std::string text = SourceText(kind + std::to_string(choice), "");
    // Just the last character counts, and text that is empty or ends otherwise gives the usual
    // strength.
    return !text.empty() && text.back() >= '0' && text.back() <= '9' ? text.back() - '0' : usual;
}

void ChooseSteps(ScanSettings& page) {
    constexpr int scannedFiner = 3;
    constexpr int green = 2;
    if (page.filter == 0 && NeedsFilter()) page.filter = green;
    if (page.sharpen) page.sharpen = StrengthOf("SHARPEN", page.sharpen, page.sharpen);
    // The cap keeps a user's choice apart from the higher values 8 and 9, which later stages set
    // as marks of their own.
    page.descreen = std::min(page.descreen, scannedFiner);
    // Descreening brings its own sharpening, but a strength that the user has chosen wins.
    if (page.descreen && !page.sharpen) page.sharpen = StrengthOf("DESCREEN", page.descreen, 0);

    constexpr int types[] = {LineArtPage, HalftonePage, GreyPage,   ColourPage,
                             PalettePage, Grey4Page,    Grey16Page, Colour48Page};
    // Up to here the type is the user's choice, an index from 0 to 7 into this table. From here on
    // it's a PageType, which the comparisons below and in the later stages rely on.
    page.type = types[page.type];
    // At most one flag survives: FromColour for pages of bits, GreyFromColour for grey ones. The
    // other flags are added later, so this has to come before them.
    page.functions &= page.type <= HalftonePage ? FromColour : page.type == GreyPage ? GreyFromColour : 0;
    if (page.type == ColourPage && !page.onePass) page.type = ColourInThreePasses;
    if (page.type == GreyPage || page.type == Grey4Page) page.colorMatch = 0;
    if (page.type > HalftonePage) return;

    // The rest is for pages of bits. Their brightness acts through the threshold, so highlight,
    // shadow and gamma return to fixed values; TreatModel may still change the gamma for
    // halftones.
    page.threshold = ThresholdOf(BrightnessOf(source.settings));
    for (Tones& tones : page.tones) {
        tones.highlight = 255;
        tones.shadow = 0;
        tones.gamma = 100;
    }
    page.sharpen = page.descreen = page.colorMatch = 0;
    if (page.diffusion && source.ability.opticalResolution < page.xResolution) {
        page.diffusion = 0;
        // Above the optical resolution a pattern replaces diffusion, one number lower than chosen
        // but at least 1: 5 becomes 4, and 1 and 2 both become 1.
        page.halftone = page.halftone < 3 ? 1 : page.halftone - 1;
    }
    const bool isFiner =
        page.xResolution > source.ability.lowestX || page.yResolution > source.ability.lowestY;
    if (isFiner || page.autoCrop || page.source == Negative) page.functions |= FromGrey;
}

// Some scanners look better, or work at all, when they are treated in their own way.
void TreatModel(ScanSettings& page) {
    constexpr int fast = 1, sharpened = 2, scaledByScanner = 8;
    const int optical = source.ability.opticalResolution;
    if (Model().starts_with("KF274M") && page.lines == 2339) page.lines = 2338;
    if (page.speed != fast) return;
    // The value 8 is above the cap in ChooseSteps, so this treatment has to run after it.
    // ChooseResolution looks for the same number.
    if (Model().starts_with("NI975PF") && page.xResolution < optical) page.descreen = scaledByScanner;
    if (!Model().starts_with("KF175M")) return;
    if (page.type == HalftonePage) {
        for (Tones& tones : page.tones) tones.gamma = 160;
    }
    if (page.xResolution < optical && page.type <= HalftonePage) page.functions |= FromGrey;
    // No descreening is added where the user has chosen one, at exactly the optical resolution, or
    // for line art finer than that.
    if (page.descreen || page.xResolution == optical ||
        (page.type == LineArtPage && page.xResolution > optical))
        return;
    page.functions |= Descreens;
    page.descreen = 1;
    if (!page.sharpen) page.sharpen = sharpened;
}

// ---- What the scanner does

bool IsColour(int type) {
    return type == ColourInThreePasses || type == ColourPage || type == PalettePage || type == Colour48Page;
}

// Lines of some applications have to end at whole words. Bitmaps fill theirs up by themselves.
bool NeedsWholeWords() {
    constexpr const char* strict[] = {"Watermark", "Twain Class Library", "Fine Scan Manager", "MYAPP_NAME",
                                      "Microsoft"};
    const std::string application = ApplicationName();
    return std::ranges::any_of(strict, [&](const char* name) { return application.starts_with(name); });
}

// The step, in pixels, that suits the application as well as the scanner. For strict applications
// 32 pixels of one bit fill 4 bytes, and grey and colour steps are raised to multiples of 4
// pixels. The type is passed apart from the page because the scan may use another one.
int StepOf(int type, const ScanSettings& page) {
    const EngineAbilityEx& ability = source.ability;
    const std::string application = ApplicationName();
    const bool isStrict = NeedsWholeWords();
    switch (type) {
        case LineArtPage: return isStrict ? 32 : ability.lineArtStep;
        case HalftonePage: {
            const int step = page.diffusion ? ability.diffusionStep : ability.halftoneStep;
            // A scanner that names no halftone step gets the one for line art.
            return isStrict ? 32 : step ? step : ability.lineArtStep;
        }
        case GreyPage:
        case Grey4Page:
        case Grey16Page:
            if (application.starts_with("Fine Scan Manager")) return 32;
            return isStrict ? RoundUp(ability.greyStep, 4) : ability.greyStep;
        default:
            if (application.starts_with("Microsoft")) return RoundUp(ability.colourStep, 8);
            return isStrict ? RoundUp(ability.colourStep, 4) : ability.colourStep;
    }
}

// What the scanner needs for the type to be delivered, whatever the application is. SetParameter
// takes the larger of this and StepOf.
int OwnStepOf(const ScanSettings& page) {
    const EngineAbilityEx& ability = source.ability;
    switch (page.type) {
        case LineArtPage: return ability.lineArtStep;
        case HalftonePage: return page.diffusion ? ability.diffusionStep : ability.halftoneStep;
        case GreyPage:
        case Grey4Page:
        case Grey16Page: return ability.greyStep;
        default: return ability.colourStep;
    }
}

// Printed dots vanish when they're scanned finer than wanted and brought together.
int FinerResolution(int wanted, int optical) {
    constexpr int enough = 600, closeBy = 50;
    int divisor = 1;
    // Halves the optical resolution while that stays above the wanted one, without going below
    // 300. For 600 optical and 150 wanted the divisor becomes 2, and 300 is scanned. For 280
    // wanted, 300 is too close, so the last line goes one halving back, to 600.
    while (optical >= enough * divisor && optical % (2 * divisor) == 0 && wanted * 2 * divisor < optical)
        divisor *= 2;
    return wanted + closeBy < optical / divisor ? optical / divisor : optical / std::max(1, divisor / 2);
}

void ChooseResolution(ScanSettings& page, EngineScanParam& parameters, int step) {
    const EngineAbilityEx& ability = source.ability;
    // Width and length count 300ths of the unit that the resolution refers to: a width of 2550 at
    // 200 gives 1700 pixels, and 1696 with a step of 8. It has to run again whenever the
    // resolutions change.
    const auto measure = [&] {
        page.scanPixel =
            RoundDown(static_cast<int>(std::lround(page.width * parameters.XResolution / 300.0)), step);
        page.scanLine = static_cast<int>(std::lround(page.length * parameters.YResolution / 300.0));
    };
    if (page.descreen && page.xResolution < ability.opticalResolution) {
        constexpr int scaledByScanner = 8;
        parameters.XResolution = parameters.YResolution =
            static_cast<WORD>(FinerResolution(page.xResolution, ability.opticalResolution));
        measure();
        // Other kinds of descreening keep the finer scan both ways. With this one the scanner
        // delivers the wanted width itself, and only the lines stay finer.
        if (page.descreen != scaledByScanner) return;
        page.scanPixel = page.realPixel;
        parameters.XResolution = static_cast<WORD>(page.xResolution);
        return;
    }
    constexpr int bySoftware = 9;
    // At the optical resolution or above there is nothing finer to scan, so the page is marked
    // with 9 and goes on like any other.
    if (page.descreen) page.descreen = bySoftware;
    parameters.XResolution = IsColour(page.type) ? ability.highestX : ability.lowestX;
    parameters.YResolution = IsColour(page.type) ? ability.highestY : ability.lowestY;
    measure();
    if (std::min(page.realPixel, page.realLine) < fewest) {  // it's scanned finer
        const auto cut = [](int& scanned, int wanted) {
            scanned = std::min(scanned, std::max(fewest, wanted));
        };
        // Ten pixels wanted at 100 and scanned at 300 make 30, which is raised to 64. The count
        // measured for the area remains the upper limit, so it may still end below 64, and
        // SetParameter then answers TooSmall.
        cut(page.scanPixel, RoundDown(page.realPixel * parameters.XResolution / page.xResolution, step));
        cut(page.scanLine, page.realLine * parameters.YResolution / page.yResolution);
        return;
    }
    // The scanner reduces by itself, each direction on its own. Where more is wanted than was
    // measured, the scanned count stays smaller than the real one.
    if (page.realPixel < page.scanPixel) {
        page.scanPixel = page.realPixel;
        parameters.XResolution = std::min<WORD>(parameters.XResolution, static_cast<WORD>(page.xResolution));
    }
    if (page.realLine < page.scanLine) {
        page.scanLine = page.realLine;
        parameters.YResolution = std::min<WORD>(parameters.YResolution, static_cast<WORD>(page.yResolution));
    }
}

// What is scaled or made black and white afterwards comes as grey.
int ScannedType(const ScanSettings& page) {
    // Compares the counts that ChooseResolution has set, so it can't be called earlier.
    const bool isScaled = page.scanLine != page.realLine || page.scanPixel != page.realPixel;
    const bool isCoarse = page.type <= HalftonePage || page.type == Grey4Page;
    if (page.functions & (FromColour | GreyFromColour)) return ColourPage;
    // Pages of bits come as grey when they are scaled or marked FromGrey, and pages of 4-bit grey
    // come so in any case.
    if (isCoarse && (isScaled || page.functions & FromGrey || page.type == Grey4Page)) return GreyPage;
    return page.type;
}

void CountBytes(ScanSettings& page, EngineScanParam& parameters, int scanned, int step) {
    constexpr int delivered[] = {1, 1, 8, 24, 24, 8, 4, 16, 48};  // bits a pixel, by PageType
    page.bitsPixel = delivered[page.type];
    // Pixels of one bit have to fill whole bytes. Scanned and real widths are rounded with the
    // same step, so equal widths stay equal.
    if (scanned <= HalftonePage) page.scanPixel = RoundDown(page.scanPixel, std::max(8, step));
    if (page.bitsPixel < 8) page.realPixel = RoundDown(page.realPixel, std::max(8, step));  // whole bytes
    if (page.type == Grey4Page) page.functions |= MakesGrey4;
    // A palette page is scanned in full colour and reduced later: 1000 pixels take 3000 bytes
    // scanned and 1000 delivered.
    parameters.BitsPerPixel = static_cast<BYTE>(delivered[scanned == PalettePage ? ColourPage : scanned]);
    page.scanByte = page.scanPixel * parameters.BitsPerPixel / 8;
    page.realByte = page.realPixel * page.bitsPixel / 8;
}

void Describe(const ScanSettings& page, EngineScanParam& parameters, int scanned) {
    // Indexed by the scanned PageType, like the table of bits in CountBytes; a new type needs an
    // entry in both.
    constexpr BYTE modes[] = {engine::LineArt, engine::Halftone,     engine::Grey,
                              engine::Colour,  engine::ColourByLine, engine::ColourByLine,
                              engine::Grey,    engine::Grey,         engine::ColourByLine};
    constexpr DWORD resolutionsApart = 0x04000000;
    parameters.ScanMode = modes[scanned];
    parameters.HTPatternNo = static_cast<BYTE>(page.halftone);
    parameters.PixelNum = static_cast<WORD>(page.scanPixel);
    parameters.LineNum = static_cast<WORD>(page.scanLine);
    parameters.Left = static_cast<WORD>(page.x);
    parameters.Top = static_cast<WORD>(page.y);
    parameters.Width = static_cast<WORD>(page.width);
    parameters.Length = static_cast<WORD>(page.length);
    parameters.ColorFilter = static_cast<BYTE>(page.filter);
    parameters.ExtScanParam |= engine::ext::IsExtended | engine::ext::HasResolutions;
    // Without this ability both directions get the lower resolution: 600 by 300 becomes 300 by
    // 300.
    if (!(source.ability.abilities[0] & resolutionsApart))
        parameters.XResolution = parameters.YResolution =
            std::min(parameters.XResolution, parameters.YResolution);
}

// The scanner's number for it.
int PatternOf(int halftone) {
    // For 0 the index wraps round to a huge number, fails the test below and gives 0, like a
    // number past the table's end.
    const auto index = static_cast<std::size_t>(halftone - 1);
    return index < std::size(source.ability.halftoneNumbers) ? source.ability.halftoneNumbers[index] : 0;
}

void TracePage() {
    const EngineScanParam& told = source.parameters;
    const ScanSettings& page = source.page;
    Trace(1, "ScanParameter[*.DS]   pSP->",
          {
              {"Left", told.Left},
              {"Top", told.Top},
              {"Width", told.Width},
              {"Length", told.Length},
              {"PixelNum", told.PixelNum},
              {"LineNum", told.LineNum},
              {"ScanMode", told.ScanMode},
              {"ScanMethod", told.ScanMethod},
              {"BitsPerPixel", told.BitsPerPixel},
              {"ScanSpeed", told.ScanSpeed},
              {"Contrast", told.Contrast},
              {"Brightness", told.Brightness},
              {"HTPatternNo", told.HTPatternNo},
              {"Highlight", told.Highlight},
              {"Shadow", told.Shadow},
              {"ColorFilter", told.ColorFilter},
              {"Invert", told.Invert},
              {"ReadStatus", told.ReadStatus},
              {"ExtScanParam", told.ExtScanParam},
              {"RExposure", told.RExposure},
              {"GExposure", told.GExposure},
              {"BExposure", told.BExposure},
              {"XRes", told.XResolution},
              {"YRes", told.YResolution},
          });
    Trace(1, TraceAt::Between, "CurScan[*.DS]   pSA->Model", page.model);
    constexpr char settings[] = "CurScan[*.DS]   pSA->";
    Trace(1, settings,
          {
              {"TotalPage", page.totalPages},
              {"nScanMethod", page.source},
              {"nScanSpeed", page.speed},
              {"nType", page.type},
              {"OnePass", page.onePass},
              {"Indicator", page.indicator},
              {"XRes", page.xResolution},
              {"YRes", page.yResolution},
              {"XYResDiff", page.resolutionsDiffer},
              {"x", page.x},
              {"y", page.y},
              {"Cx", page.width},
              {"Cy", page.length},
              {"nColor", page.filter},
              {"Sharpen", page.sharpen},
              {"Descreen", page.descreen},
              {"ColorMatch", page.colorMatch},
              {"Mirror", page.mirror},
              {"nInvert", page.invert},
              {"Ui.nHalftone", page.halftone},
              {"nHTIndex", PatternOf(page.halftone)},
              {"Ui.nPixelPerLine", page.pixels},
              {"Ui.nScanLine", page.lines},
              {"BitsPixel", page.bitsPixel},
              {"ScanPixel", page.scanPixel},
              {"RealPixel", page.realPixel},
              {"ScanByte", page.scanByte},
              {"RealByte", page.realByte},
              {"ScanLine", page.scanLine},
              {"RealLine", page.realLine},
              {"CurLine", page.currentLine},
          });
    constexpr const char* channels[] = {"", "R", "G", "B"};
    // The first set of tones is traced without a letter, the next three as R, G and B.
    for (std::size_t i = 0; i < std::size(channels); ++i) {
        const Tones& tones = page.tones[i];
        for (const auto& [name, value] : {std::pair("nBrightness", tones.brightness),
                                          {"nContrast", tones.contrast},
                                          {"nHighlight", tones.highlight},
                                          {"nShadow", tones.shadow},
                                          {"nGamma", tones.gamma}})
            Trace(1, TraceAt::Between, settings + std::string(name) + channels[i], value);
    }
    Trace(1, settings, {{"nFunction", page.functions}});
}

}  // namespace

int SetParameter(int mechanism) {
    Trace(1, TraceAt::In, "SetParameter");
    // Each call starts afresh from the settings. Working on the old page would apply scales,
    // inversion and the mapping of types twice.
    source.page = source.settings;
    source.parameters = {};
    ScanSettings& page = source.page;
    TakeChoices(page);
    page.indicator = source.settings.indicator;
    // Exposures found for negative film must not reach other scans, which get the default ones.
    if (page.source != Negative) page.exposures = ScanSettings().exposures;
    ChooseSteps(page);
    TreatModel(page);
    // Waits for ChooseSteps, because it tests the mapped type.
    if (TakesBlackForWhite(page.type, mechanism)) page.invert = !page.invert;

    // ScannedType needs the pixel counts, and these need a step first, so the scanned type is
    // judged here from the flags alone.
    const int firstType = page.functions & FromGrey                        ? int{GreyPage}
                          : page.functions & (FromColour | GreyFromColour) ? int{ColourPage}
                                                                           : page.type;
    // The 1 covers a scanner that gives no steps at all.
    const int step = std::max({1, StepOf(firstType, page), OwnStepOf(page)});
    page.realPixel = RoundDown(page.pixels, step);
    page.realLine = page.lines;
    ChooseResolution(page, source.parameters, step);
    const int scanned = ScannedType(page);
    CountBytes(page, source.parameters, scanned, step);
    Trace(1, TraceAt::Out, "SetParameter");
    // A width below the step has been rounded to zero by now. The return comes before Describe, so
    // after TooSmall the parameters are incomplete and must not be sent.
    if (page.realPixel == 0 || std::min(page.scanPixel, page.scanLine) < fewest) return TooSmall;
    Describe(page, source.parameters, scanned);
    TracePage();
    return Done;
}

}  // namespace twain
