#include "twain/vole/capability_rules.h"

#include <algorithm>
#include <cmath>

#include "platform/system/ini.h"
#include "twain/texts.h"
#include "twain/vole/source.h"

namespace twain {

namespace {

double NumberIn(const Value& value) {
    return std::get<double>(value);
}
int WholeIn(const Value& value) {
    return static_cast<int>(std::lround(NumberIn(value)));
}

int Depths() {
    return source.ability.depths[1];
}
int Halftones() {
    return source.ability.halftones;
}

int FromWindowFile(const char* key, int fallback) {
    return static_cast<int>(GetPrivateProfileInt("Options", key, fallback, WindowFile().c_str()));
}

bool IsBits() {
    return source.settings.type == LineArt || source.settings.type == Halftone;
}

// Pixels, depth and reduction that belong together.
int TypeOf(int pixels, int depth) {
    constexpr struct {
        int pixels, depth, type;
    } types[] = {
        {TWPT_BW, 1, LineArt},    {TWPT_GRAY, 4, Grey4},  {TWPT_GRAY, 8, Grey},   {TWPT_GRAY, 16, Grey16},
        {TWPT_RGB, 48, Colour48}, {TWPT_RGB, 8, Palette}, {TWPT_RGB, 24, Colour}, {TWPT_PALETTE, 8, Palette},
    };
    const auto* const found = std::ranges::find_if(
        types, [&](const auto& row) { return row.pixels == pixels && row.depth == depth; });
    if (found == std::end(types)) throw Refused{TWCC_BADVALUE};
    const bool hasPattern = pixels == TWPT_BW && WholeOf(ICAP_BITDEPTHREDUCTION) != TWBR_THRESHOLD;
    return hasPattern ? int{Halftone} : found->type;
}

// Patterns come first, then the diffusions.
void SetHalftone(int index) {
    source.settings.halftone = index;
    source.settings.diffusion = std::clamp<int>(index - Halftones(), 0, source.ability.diffusions);
}

}  // namespace

bool NeedsFilter() {
    const std::string model = source.ability.product;
    return model.starts_with("OSTREL s15") || model.starts_with("OSTREL s83") ||
           !(source.ability.abilities[0] & 0x10);
}

// ---- What is offered

Values FeederUses() {
    return HasGlass(source.ability) ? FeederChoices() : Values{1.0};
}
Values FeederChoices() {
    return HasFeeder(source.ability) ? Values{1.0, 0.0} : Values{0.0};
}
Values DuplexChoices() {
    return HasDuplex(source.ability) ? Values{0.0, 1.0} : Values{0.0};
}
Values AlignmentChoices() {
    return HasFeeder(source.ability) ? Values{double{TWFA_NONE}, double{TWFA_CENTER}}
                                     : Values{double{TWFA_NONE}};
}
Values LightPathChoices() {
    return HasFilm(source.ability) ? Values{double{TWLP_REFLECTIVE}, double{TWLP_TRANSMISSIVE}}
                                   : Values{double{TWLP_REFLECTIVE}};
}

Values DepthChoices() {
    constexpr std::pair<int, int> depths[] = {{0x80, 1},  {0x40, 4},  {0x10, 8},
                                              {0x02, 16}, {0x10, 24}, {0x02, 48}};
    Values items;
    for (const auto& [bit, depth] : depths)
        if (Depths() & bit) items.emplace_back(double(depth));
    return items;
}

Values FilterChoices() {
    Values items{double{TWFT_RED}, double{TWFT_GREEN}, double{TWFT_BLUE}};
    if (source.ability.abilities[0] & 0x10) items.emplace_back(double{TWFT_NONE});
    return items;
}

Values GammaChoices() {
    return {1.0, 9.9, 0.1};
}

Values HalftoneChoices() {
    constexpr std::size_t most = 7;
    Values items;
    for (int i = 1; i <= Halftones() && items.size() < most; ++i)
        items.emplace_back("Halftone " + std::to_string(i));
    for (int i = 1; i <= source.ability.diffusions && items.size() < most; ++i)
        items.emplace_back("Diffusion " + std::to_string(i));
    return items;
}

Values PixelTypeChoices() {
    constexpr int grey = 0x80, colour = 0x60, lineArt = 0x80;
    Values items;
    if (source.ability.modes & grey) {
        if (Depths() & lineArt) items.emplace_back(double{TWPT_BW});
        if (Depths()) items.emplace_back(double{TWPT_GRAY});
    }
    if (source.ability.modes & colour) {
        items.emplace_back(double{TWPT_RGB});
        if (!ReadText(WindowFile(), LanguageOf(PrivateFile()), "IMAGETYPE4", "").empty())
            items.emplace_back(double{TWPT_PALETTE});
    }
    return items;
}

Values ReductionChoices() {
    Values items{double{TWBR_THRESHOLD}};
    if (Halftones()) items.emplace_back(double{TWBR_HALFTONE});
    if (source.ability.diffusions) items.emplace_back(double{TWBR_DIFFUSION});
    return items;
}

Values PaperSizeChoices() {
    const int width = std::max(source.ability.feederWidth, source.ability.glassWidth);
    const int length = std::max(source.ability.feederLength, source.ability.glassLength);
    Values items{double{TWSS_NONE}};
    for (const PaperSize& size : PaperSizes())
        if (size.width <= width && size.length <= length) items.emplace_back(double(size.twain));
    return items;
}

Values ResolutionChoices() {
    return {50.0, double(FromWindowFile("MAXRESBASE", 16) * source.ability.opticalResolution), 1.0};
}
Values SavingTimeChoices() {
    return {double(FromWindowFile("MINENERGY", 1)), double(FromWindowFile("MAXENERGY", 150)), 1.0};
}

// ---- What the settings say

Value CurrentAlignment() {
    const bool isCentred = source.settings.paperSize != 0 && IsOfFeeder(source.settings.source);
    return double(isCentred ? TWFA_CENTER : TWFA_NONE);
}

Value CurrentLightPath() {
    const int now = source.settings.source;
    return double(now == Film || now == Negative ? TWLP_TRANSMISSIVE : TWLP_REFLECTIVE);
}

int DepthOf(int imageType) {
    constexpr int depths[] = {1, 1, 8, 24, 8, 4, 16, 48};
    return depths[imageType];
}
int PixelTypeOf(int imageType) {
    constexpr int types[] = {TWPT_BW,      TWPT_BW,   TWPT_GRAY, TWPT_RGB,
                             TWPT_PALETTE, TWPT_GRAY, TWPT_GRAY, TWPT_RGB};
    return types[imageType];
}

Value CurrentDepth() {
    return double(DepthOf(source.settings.type));
}
Value CurrentPixelType() {
    return double(PixelTypeOf(source.settings.type));
}

// Other pages keep in mind what black and white had last.
Value CurrentReduction() {
    if (!IsBits()) return ChosenLast(ICAP_BITDEPTHREDUCTION);
    if (source.settings.type == LineArt) return double{TWBR_THRESHOLD};
    return double(source.settings.halftone > Halftones() ? TWBR_DIFFUSION : TWBR_HALFTONE);
}

Value CurrentFilter() {
    const int filter = source.settings.filter;
    return double(filter != 0 ? filter - 1 : NeedsFilter() ? TWFT_GREEN : TWFT_NONE);
}

Value CurrentHalftone() {
    const Values items = HalftoneChoices();
    const auto index = static_cast<std::size_t>(std::max(1, source.settings.halftone)) - 1;
    return index < items.size() ? items[index] : Value("Halftone 1");
}

Value CurrentPaperSize() {
    const PaperSize* const sheet = SheetOf(source.settings, source.ability);
    return double(sheet ? sheet->twain : TWSS_NONE);
}

Value CurrentThreshold() {
    constexpr double usual = 128;
    return source.settings.type == LineArt ? double(ThresholdOf(BrightnessOf(source.settings))) : usual;
}

Value CurrentUnit() {
    constexpr int units[] = {TWUN_INCHES, TWUN_CENTIMETERS, TWUN_PIXELS};
    return double(units[source.settings.unit]);
}

Value SmallestPage() {
    constexpr double inches = 0.22, centimetres = 0.55, dots = 64;
    const int unit = WholeOf(ICAP_UNITS);
    return unit == TWUN_CENTIMETERS ? centimetres : unit == TWUN_PIXELS ? dots : inches;
}

namespace {

double InUnits(int length, int resolution) {
    const int unit = WholeOf(ICAP_UNITS);
    if (unit == TWUN_PIXELS) return std::floor(length * resolution / 300.0 + 0.5);
    const int hundredths = length / 3;
    return hundredths * (unit == TWUN_CENTIMETERS ? 0.0254 : 0.01);
}

}  // namespace

Value PhysicalWidth() {
    const SIZE largest = LargestPage(source.ability, source.settings.source);
    return InUnits(static_cast<int>(largest.cx), source.settings.xResolution);
}
Value PhysicalHeight() {
    const SIZE largest = LargestPage(source.ability, source.settings.source);
    return InUnits(static_cast<int>(largest.cy), source.settings.yResolution);
}

int ToneChannel() {
    return source.settings.filter;
}
Value UsualGamma() {
    return ToneChannel() == 0 ? UsualGammaOf(source.settings.type) / 100.0 : 1.0;
}

// ---- What a choice changes

namespace {

// What black and white has is no brightness of other pages, unless the application has chosen it as such.
void BrightenOtherPages() {
    if (source.settings.type != LineArt && source.ownBrightness)
        source.settings.ownBrightness = *source.ownBrightness;
}

}  // namespace

// With plain tones, except where somebody gives back what he was told, his own tones before the kind.
void ChoosePixelType(const Value& value) {
    if (source.hasOwnTones && value == CurrentPixelType()) return;
    const int pixels = WholeIn(value), before = WholeOf(ICAP_BITDEPTH);
    SetChosen(ICAP_BITDEPTHREDUCTION, CurrentReduction());
    const bool isFineOrCoarse = before == 4 || before == 16;
    const int depth = pixels == TWPT_BW                       ? 1
                      : pixels == TWPT_RGB                    ? 24
                      : pixels == TWPT_GRAY && isFineOrCoarse ? before
                                                              : 8;
    ChooseImageType(source.settings, TypeOf(pixels, depth));
    BrightenOtherPages();
}

void ChooseDepth(const Value& value) {
    source.settings.type = TypeOf(WholeOf(ICAP_PIXELTYPE), WholeIn(value));
}

void ChooseReduction(const Value& value) {
    const int reduction = WholeIn(value);
    if (reduction == TWBR_DIFFUSION) SetHalftone(Halftones() + 1);
    if (reduction == TWBR_HALFTONE && source.settings.halftone > Halftones()) SetHalftone(1);
    if (IsBits()) source.settings.type = reduction == TWBR_THRESHOLD ? LineArt : Halftone;
    BrightenOtherPages();
}

void ChooseHalftone(const Value& value) {
    if (source.settings.type != Halftone) throw Refused{TWCC_CAPSEQERROR};
    const Values items = HalftoneChoices();
    SetHalftone(static_cast<int>(std::ranges::find(items, value) - items.begin()) + 1);
}

void ChooseUnit(const Value& value) {
    const int unit = WholeIn(value);
    source.settings.unit = unit == TWUN_PIXELS ? 2 : unit;
}

namespace {

void SetSource(int paperSource) {
    ChooseSource(source.settings, source.ability, paperSource);
}

bool UsesFeeder() {
    return IsOfFeeder(source.settings.source);
}

}  // namespace

// Without the feeder it's the glass. Film is scanned for who has chosen that himself, not for those behind him.
void ChooseFeeder(const Value& value) {
    const Value film = double{TWLP_TRANSMISSIVE};
    const bool isFilm = CurrentLightPath() == film && ChosenLast(ICAP_LIGHTPATH) == film;
    if (NumberIn(value) == 0) return isFilm ? void() : SetSource(Glass);
    if (!HasFeeder(source.ability)) throw Refused{TWCC_BADVALUE};
    if (!UsesFeeder()) SetSource(Feeder);  // else it may scan both sides
}

void ChooseDuplex(const Value& value) {
    const bool isWanted = NumberIn(value) != 0;
    if (UsesFeeder()) return SetSource(isWanted ? BothSides : Feeder);
    if (isWanted) throw Refused{TWCC_CAPSEQERROR};
}

// Scanners that take a sheet in only to scan it have nothing to move.
void MoveSheet(const Value& value) {
    if (NumberIn(value) == 0) return;
    if (!UsesFeeder()) throw Refused{TWCC_CAPSEQERROR};
    if (!CallModule("DoPaperFeed")) throw Refused{ReportError(EngineFault)};
}

void ChooseLightPath(const Value& value) {
    const int now = source.settings.source;
    if (WholeIn(value) == TWLP_TRANSMISSIVE)
        SetSource(now == Negative ? Negative : Film);
    else if (now == Film || now == Negative)
        SetSource(Glass);
}

void ChooseBrightness(const Value& value) {
    ScanSettings& settings = source.settings;
    source.ownBrightness = settings.lineArtForNow = WholeIn(NumberIn(value) * 0.1 + 100);
    if (settings.type == LineArt) settings.ownLineArtBrightness = settings.lineArtForNow;
    BrightenOtherPages();
}

void ChooseThreshold(const Value& value) {
    constexpr double step = 10, furthest = 1000;
    const double brightness = (255 - NumberIn(value)) / 255 * 2000 - 1000;
    const double snapped = std::clamp(std::round(brightness / step) * step, -furthest, furthest);
    source.settings.ownLineArtBrightness = WholeIn(snapped * 0.1 + 100);
    source.settings.lineArtForNow = -1;
}

// Where grey is seen in one colour that colour is told without a filter, too. Who gives it back still means all tones.
void ChooseFilter(const Value& value) {
    source.hasOwnTones = true;
    if (value == CurrentFilter()) return;
    const int filter = WholeIn(value);
    source.settings.filter = filter == TWFT_NONE ? 0 : filter + 1;
}

void ChooseFrame(const Value& value) {
    if (!SetFrame(std::get<Frame>(value))) throw Refused{TWCC_BADVALUE};
}

namespace {

// Not all scanners can have two.
void ChooseResolution(int ScanSettings::*chosen, int ScanSettings::*other, const Value& value) {
    ScanSettings& settings = source.settings;
    constexpr DWORD resolutionsApart = 0x04000000;
    settings.*chosen = WholeIn(value);
    if (!(source.ability.abilities[0] & resolutionsApart)) settings.*other = settings.*chosen;
    settings.resolutionsDiffer = settings.xResolution != settings.yResolution;
    CountDots(settings);
}

}  // namespace

void ChooseXResolution(const Value& value) {
    ChooseResolution(&ScanSettings::xResolution, &ScanSettings::yResolution, value);
}
void ChooseYResolution(const Value& value) {
    ChooseResolution(&ScanSettings::yResolution, &ScanSettings::xResolution, value);
}

void ChoosePaperSize(const Value& value) {
    const auto size = std::ranges::find(PaperSizes(), WholeIn(value), &PaperSize::twain);
    if (size == PaperSizes().end())
        source.settings.paperSize = 0;  // the area stays
    else
        ChoosePaper(source.settings, source.ability, &*size);
}

void ChooseColorMatch(const Value& value) {
    source.settings.colorMatch = WholeIn(value);
    if (source.settings.colorMatch && !IsColourImage(source.settings.type)) throw Refused{TWCC_CAPSEQERROR};
}

int SetPowerSaveTime(int minutes) {
    if (!(source.ability.abilities[0] & savesPower)) return 1;
    return CallModule("SetPowerSaveTime", static_cast<WORD>(minutes));
}

namespace {

void SendSavingTime() {
    SetPowerSaveTime(source.settings.enabledSaving ? source.settings.savingTime : 0);
}

}  // namespace

void ChooseSaving(const Value& value) {
    source.settings.enabledSaving = WholeIn(value);
    SendSavingTime();
}
void ChooseSavingTime(const Value& value) {
    source.settings.savingTime = WholeIn(value);
    SendSavingTime();
}

}  // namespace twain
