#include "twain/vole/capability_rules.h"

#include <algorithm>
#include <cmath>

#include "platform/system/ini.h"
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

// A choice of pixels, depth and reduction that belongs together.
void SetImageType() {
    const int depth = WholeOf(ICAP_BITDEPTH);
    const int pixels = WholeOf(ICAP_PIXELTYPE);
    constexpr struct {
        int pixels, depth, type;
    } types[] = {
        {TWPT_BW, 1, LineArt},    {TWPT_GRAY, 4, Grey4},  {TWPT_GRAY, 8, Grey},   {TWPT_GRAY, 16, Grey16},
        {TWPT_RGB, 48, Colour48}, {TWPT_RGB, 8, Palette}, {TWPT_RGB, 24, Colour}, {TWPT_PALETTE, 8, Palette},
    };
    const auto* const found = std::ranges::find_if(
        types, [&](const auto& row) { return row.pixels == pixels && row.depth == depth; });
    if (found == std::end(types)) throw Refused{TWCC_BADVALUE};
    source.settings.type = found->type;
    if (found->type == Palette) SetCurrent(ICAP_PIXELTYPE, static_cast<double>(TWPT_PALETTE));
    if (pixels == TWPT_BW && WholeOf(ICAP_BITDEPTHREDUCTION) != TWBR_THRESHOLD)
        source.settings.type = Halftone;
}

// Patterns come first, then the diffusions.
void SetHalftone(int index) {
    source.settings.halftone = index;
    source.settings.diffusion = std::max(0, index - Halftones());
    SetCurrent(ICAP_HALFTONES, CurrentHalftone());
}

void ShowThreshold() {
    SetCurrent(ICAP_THRESHOLD, CurrentThreshold());
}

}  // namespace

bool HasFeeder() {
    return source.ability.paths & 0x74;
}
bool HasDuplex() {
    return source.ability.paths & 0x04;
}
bool HasFilm() {
    return source.ability.abilities[0] & 0x01;
}
bool NeedsFilter() {
    const std::string model = source.ability.product;
    return model.starts_with("OSTREL s15") || model.starts_with("OSTREL s83") ||
           !(source.ability.abilities[0] & 0x10);
}

// ---- What is offered

Values FeederChoices() {
    return HasFeeder() ? Values{1.0, 0.0} : Values{0.0};
}
Values DuplexChoices() {
    return HasDuplex() ? Values{0.0, 1.0} : Values{0.0};
}
Values AlignmentChoices() {
    return HasFeeder() ? Values{double{TWFA_NONE}, double{TWFA_CENTER}} : Values{double{TWFA_NONE}};
}
Values LightPathChoices() {
    return HasFilm() ? Values{double{TWLP_REFLECTIVE}, double{TWLP_TRANSMISSIVE}}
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
        if (!ReadIniText("English", "IMAGETYPE4", "", WindowFile().c_str()).empty())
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
    const bool isCentred =
        source.settings.paperSize != 0 && IsOfFeeder(source.settings.source) && HasFeeder();
    return double(isCentred ? TWFA_CENTER : TWFA_NONE);
}

Value CurrentLightPath() {
    const int now = source.settings.source;
    return double(now == Film || now == Negative ? TWLP_TRANSMISSIVE : TWLP_REFLECTIVE);
}

Value CurrentDepth() {
    constexpr int depths[] = {1, 1, 8, 24, 8, 4, 16, 48};  // by ImageType
    return double(depths[source.settings.type]);
}

Value CurrentPixelType() {
    constexpr int types[] = {TWPT_BW,      TWPT_BW,   TWPT_GRAY, TWPT_RGB,
                             TWPT_PALETTE, TWPT_GRAY, TWPT_GRAY, TWPT_RGB};
    return double(types[source.settings.type]);
}

Value CurrentReduction() {
    if (source.settings.type != Halftone) return double{TWBR_THRESHOLD};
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
    const auto size = std::ranges::find(PaperSizes(), source.settings.paperSize, &PaperSize::code);
    return double(size == PaperSizes().end() ? TWSS_NONE : size->twain);
}

Value CurrentThreshold() {
    constexpr double usual = 128;
    return source.settings.type == LineArt ? double(ThresholdOf(source.settings.tones[0].brightness)) : usual;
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
    return InUnits(static_cast<int>(LargestPage().cx), source.settings.xResolution);
}
Value PhysicalHeight() {
    return InUnits(static_cast<int>(LargestPage().cy), source.settings.yResolution);
}

int ToneChannel() {
    return source.settings.filter;
}

// ---- What a choice changes

void ChoosePixelType(const Value& value) {
    ScanSettings& settings = source.settings;
    const int depth = WholeOf(ICAP_BITDEPTH);
    switch (WholeIn(value)) {
        case TWPT_BW:
            for (Tones& tones : settings.tones) {
                tones.highlight = 255;
                tones.shadow = 0;
            }
            SetCurrent(ICAP_HIGHLIGHT, 255.0);
            SetCurrent(ICAP_SHADOW, 0.0);
            SetCurrent(ICAP_BITDEPTH, 1.0);
            break;
        case TWPT_GRAY:
            if (depth != 4 && depth != 16) SetCurrent(ICAP_BITDEPTH, 8.0);
            break;
        default:
            for (Tones& tones : settings.tones) tones.gamma = 100;
            settings.tones[0].gamma = 220;
            settings.filter = 0;
            SetCurrent(ICAP_FILTER, CurrentFilter());
            SetCurrent(ICAP_GAMMA, 2.2);
            SetCurrent(ICAP_BITDEPTH, WholeIn(value) == TWPT_RGB ? 24.0 : 8.0);
    }
    SetImageType();
    if (settings.type == LineArt) ShowThreshold();
}

void ChooseDepth(const Value&) {
    SetImageType();
}

void ChooseReduction(const Value& value) {
    const int reduction = WholeIn(value);
    if (reduction == TWBR_DIFFUSION) SetHalftone(Halftones() + 1);
    if (reduction == TWBR_HALFTONE && source.settings.halftone > Halftones()) SetHalftone(1);
    SetImageType();
}

void ChooseHalftone(const Value& value) {
    if (source.settings.type != Halftone) throw Refused{TWCC_CAPSEQERROR};
    const Values items = HalftoneChoices();
    SetHalftone(static_cast<int>(std::ranges::find(items, value) - items.begin()) + 1);
    SetCurrent(ICAP_BITDEPTHREDUCTION, CurrentReduction());
}

void ChooseUnit(const Value& value) {
    const int unit = WholeIn(value);
    source.settings.unit = unit == TWUN_PIXELS ? 2 : unit;
}

// What is scanned stays the same: all there is room for, a sheet where it lies, or else a place.
void SetSource(int paperSource) {
    ScanSettings& settings = source.settings;
    const SIZE before = LargestPage();
    const bool showsAll = settings.width >= before.cx && settings.length >= before.cy;
    const bool showsSheet =
        settings.paperSize != 0 && settings.x == LeftOfSheet(settings.width) && settings.y == 0;
    settings.source = paperSource;
    const int width = static_cast<int>(LargestPage().cx), length = static_cast<int>(LargestPage().cy);
    settings.width = showsAll ? width : std::min(settings.width, width);
    settings.length = showsAll ? length : std::min(settings.length, length);
    settings.x = showsSheet ? LeftOfSheet(settings.width) : std::min(settings.x, width - settings.width);
    settings.y = std::min(settings.y, length - settings.length);
    SetCurrent(CAP_FEEDERALIGNMENT, CurrentAlignment());
    SetCurrent(ICAP_LIGHTPATH, CurrentLightPath());
    CountDots();
}

void ChooseFeeder(const Value& value) {
    if (NumberIn(value) != 0 && !HasFeeder()) throw Refused{TWCC_BADVALUE};
    SetSource(NumberIn(value) == 0 ? Glass : WholeOf(CAP_DUPLEXENABLED) != 0 ? BothSides : Feeder);
}

void ChooseDuplex(const Value& value) {
    if (WholeOf(CAP_FEEDERENABLED) == 0) throw Refused{TWCC_CAPSEQERROR};
    SetSource(NumberIn(value) == 0 ? Feeder : BothSides);
}

// Scanners that take a sheet in only to scan it have nothing to move.
void MoveSheet(const Value& value) {
    if (NumberIn(value) == 0) return;
    if (WholeOf(CAP_FEEDERENABLED) == 0) throw Refused{TWCC_CAPSEQERROR};
    if (!CallModule("DoPaperFeed")) throw Refused{ReportError(EngineFault)};
}

void ChooseLightPath(const Value& value) {
    const int now = source.settings.source;
    if (WholeIn(value) == TWLP_TRANSMISSIVE)
        SetSource(now == Negative ? Negative : Film);
    else if (now == Film || now == Negative)
        ChooseFeeder(CurrentOf(CAP_FEEDERENABLED));
}

void ChooseBrightness(const Value& value) {
    source.settings.tones[0].brightness = WholeIn(NumberIn(value) * 0.1 + 100);
    ShowThreshold();
}

void ChooseThreshold(const Value& value) {
    if (source.settings.type != LineArt) return;
    constexpr double step = 10, furthest = 1000;
    const double brightness = (255 - NumberIn(value)) / 255 * 2000 - 1000;
    const double snapped = std::clamp(std::round(brightness / step) * step, -furthest, furthest);
    SetCurrent(ICAP_BRIGHTNESS, snapped);
    source.settings.tones[0].brightness = WholeIn(snapped * 0.1 + 100);
}

void ChooseFilter(const Value& value) {
    const int filter = WholeIn(value);
    source.settings.filter = filter == TWFT_NONE ? 0 : filter + 1;
}

void ChooseFrame(const Value& value) {
    if (!SetFrame(std::get<Frame>(value))) throw Refused{TWCC_BADVALUE};
}

namespace {

bool ResolutionsDiffer() {
    return source.ability.abilities[0] >> 24 & 0x04;
}

}  // namespace

void ChooseXResolution(const Value& value) {
    source.settings.xResolution = WholeIn(value);
    if (!ResolutionsDiffer()) {
        source.settings.yResolution = source.settings.xResolution;
        SetCurrent(ICAP_YRESOLUTION, value);
    }
    CountDots();
}

void ChooseYResolution(const Value& value) {
    source.settings.yResolution = WholeIn(value);
    if (!ResolutionsDiffer()) {
        source.settings.xResolution = source.settings.yResolution;
        SetCurrent(ICAP_XRESOLUTION, value);
    }
    CountDots();
}

void ChoosePaperSize(const Value& value) {
    ScanSettings& settings = source.settings;
    const auto size = std::ranges::find(PaperSizes(), WholeIn(value), &PaperSize::twain);
    settings.paperSize = size == PaperSizes().end() ? 0 : size->code;
    if (settings.paperSize == 0) return;
    const SIZE largest = LargestPage();
    settings.width = std::min(size->chosenWidth, static_cast<int>(largest.cx));
    settings.length = std::min(size->chosenLength, static_cast<int>(largest.cy));
    SetCurrent(CAP_FEEDERALIGNMENT, CurrentAlignment());
    settings.x = LeftOfSheet(settings.width);
    settings.y = 0;
    CountDots();
}

void ChooseColorMatch(const Value& value) {
    if (!IsColourImage(source.settings.type)) throw Refused{TWCC_CAPSEQERROR};
    source.settings.colorMatch = WholeIn(value);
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
