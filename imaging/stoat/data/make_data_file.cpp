// Makes the data file while the project is built: make_data_file idtonra.bin
#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <tuple>

#include "imaging/stoat/data/printed_paper.h"
#include "imaging/stoat/data/writer.h"
#include "imaging/stoat/gamma.h"
#include "platform/system/files.h"

namespace {

constexpr LONG revision = 1;
constexpr LONG depths[] = {1, 2, 4};
constexpr tag_IQMode modes[] = {IQ_MODE_NORMAL, IQ_MODE_TEXT, IQ_MODE_HALFTONE, IQ_MODE_PHOTO};
constexpr tag_IQAdjustment adjustments[] = {IQ_ADJUST_SOFTEN, IQ_ADJUST_NORMAL, IQ_ADJUST_SHARPEN};
constexpr tag_IQScreen screens[] = {IQ_SCREEN_LOW, IQ_SCREEN_MEDIUM, IQ_SCREEN_HIGH};
constexpr LONG neutralLevel = 3;

// --- Filters ---

struct Kernel {
    int dimension;
    std::vector<double> weights;
};

// A bell: the wider, the softer. Its weights add up to 1.
Kernel MakeBell(double width, int dimension) {
    // The dimension has to be odd: 3 gives offsets from -1 to 1. Width 0 would divide by zero, so
    // that bell is a single 1 in the middle.
    Kernel bell{dimension, {}};
    const int middle = dimension / 2;
    for (int y = -middle; y <= middle; ++y)
        for (int x = -middle; x <= middle; ++x)
            bell.weights.push_back(width > 0 ? std::exp(-(x * x + y * y) / (2 * width * width)) : !x && !y);
    const double sum = std::reduce(bell.weights.begin(), bell.weights.end());
    for (double& weight : bell.weights) weight /= sum;
    return bell;
}

// Takes out what a smaller page can't show, and the dots of printed originals.
Kernel MakeKernel(tag_IQMode mode, tag_IQAdjustment adjustment, LONG scale) {
    // Widths add up by their squares, as when one bell follows another. At 50 percent shrinking is
    // 2 and gives (4 - 1) / 4 = 0.75, a width of 0.87; at 100 percent it gives 0.
    const double shrinking = 100.0 / scale;
    const double width = std::sqrt((shrinking * shrinking - 1) / 4 + (mode == IQ_MODE_HALFTONE ? 1.5 : 0) +
                                   (adjustment == IQ_ADJUST_SOFTEN ? 0.6 : 0));
    const double sharpness = adjustment == IQ_ADJUST_SHARPEN ? 1 : 0;
    // Two widths to each side, and one place more for sharpening. Width 0.87 gives 5; a halftone
    // page sharpened at 25 percent would get 13 and is cut to 11.
    const int dimension = std::min(2 * static_cast<int>(std::ceil(2 * width + sharpness)) + 1, 11);
    Kernel kernel = MakeBell(width, dimension);
    const Kernel wider = MakeBell(width + 0.8, dimension);
    // Both bells add up to 1, so their difference adds up to 0 and the sharpened sum stays 1.
    // Outer weights may become negative.
    for (std::size_t i = 0; i < kernel.weights.size(); ++i)
        kernel.weights[i] += sharpness * (kernel.weights[i] - wider.weights[i]);
    return kernel;
}

Record PackFilter(const Kernel& kernel) {
    constexpr double one = 1024;
    std::vector<std::int16_t> entries;
    for (const double weight : kernel.weights)
        entries.push_back(static_cast<std::int16_t>(std::lround(weight * one)));
    // Rounding can make the sum miss 1024, so the real sum becomes the divisor.
    const int sum = std::reduce(entries.begin(), entries.end(), 0);  // so flat parts stay as they are
    return Record()
        .Add(static_cast<std::int16_t>(kernel.dimension))
        .Add(static_cast<std::int16_t>(sum))
        .AddAll(entries);
}

void PutFilters(DataFileWriter& file) {
    for (const tag_IQAdjustment adjustment : adjustments) {
        file.Put(layout::filters, layout::FilterSlot(8, IQ_MODE_NORMAL, adjustment, 100),
                 PackFilter(MakeKernel(IQ_MODE_NORMAL, adjustment, 100)));
        for (const tag_IQMode mode : modes)
            for (LONG scale = layout::smallestScale; scale <= layout::largestScale; ++scale) {
                // The filter doesn't depend on the depth, so it is made once for three slots, and
                // the writer keeps its bytes once.
                const Record filter = PackFilter(MakeKernel(mode, adjustment, scale));
                for (const LONG bits : depths)
                    file.Put(layout::filters,
                             layout::FilterSlot(bits, mode, adjustment, static_cast<float>(scale)), filter);
            }
    }
}

// --- Masks ---

constexpr int maskSide = 24;

struct Mask {
    LONG bits;
    std::vector<BYTE> thresholds;  // a table for each step of a dot

    int Tables() const { return (1 << bits) - 1; }
};

// The places of a mask in the order in which they get dark: round dots that grow, at the corners and in the middle of
// each cell.
std::vector<std::size_t> OrderPlaces(int cell) {
    // The product of the waves is largest at a cell's corners, where both are near 1, and in its
    // middle, where both are near -1; the minus sorts these first. Rounding lets places that match
    // by symmetry compare equal, so that the turn decides. The place comes last, so no two ranks
    // are equal.
    const auto rank = [cell](std::size_t place) {
        const int x = static_cast<int>(place) % maskSide, y = static_cast<int>(place) / maskSide;
        const auto wave = [cell](int at) {
            return std::cos(2 * std::numbers::pi * (at % cell + 0.5) / cell);
        };
        // With cells of 12 the turns are 0 and 5 above, 3 and 1 below: top left grows first, then
        // bottom right, bottom left and top right.
        const int turn = (x / cell * 5 + y / cell * 3) % 7;  // neighbours don't grow at the same time
        return std::tuple(-std::lround(1e6 * wave(x) * wave(y)), turn, place);
    };
    std::vector<std::size_t> places(maskSide * maskSide);
    std::iota(places.begin(), places.end(), 0U);
    std::ranges::sort(places, {}, rank);
    return places;
}

Mask MakeMask(LONG bits, tag_IQScreen screen) {
    // By screen, from low to high. Each divides 24, so no cell is cut where the mask repeats.
    constexpr int cells[] = {12, 8, 4};
    const std::vector<std::size_t> places = OrderPlaces(cells[screen]);
    Mask mask{bits, {}};
    mask.thresholds.resize(places.size() * static_cast<std::size_t>(mask.Tables()));
    // One table is filled before the next, so all dots reach a size before any grows further.
    // Thresholds go from 0 to 254: darkness 0 is above none, 255 above all. With 2 bits there are
    // 1728, and the second table begins at 255 * 576 / 1728 = 85.
    for (std::size_t i = 0; i < mask.thresholds.size(); ++i)
        mask.thresholds[i / places.size() * places.size() + places[i % places.size()]] =
            static_cast<BYTE>(255 * i / mask.thresholds.size());
    return mask;
}

Record PackMask(const Mask& mask) {
    return Record()
        .AddAll<BYTE>({maskSide, maskSide, static_cast<BYTE>(mask.bits), static_cast<BYTE>(mask.Tables())})
        .AddAll(mask.thresholds);
}

void PutMasks(DataFileWriter& file) {
    for (const LONG bits : depths)
        for (const tag_IQScreen screen : screens) {
            file.Put(layout::masks, layout::MaskSlot(bits, IQ_MODE_PHOTO, screen),
                     PackMask(MakeMask(bits, screen)));
            // Text gets the medium mask whatever the screen; PutEngine measures text with the same
            // one.
            file.Put(layout::masks, layout::MaskSlot(bits, IQ_MODE_TEXT, screen),
                     PackMask(MakeMask(bits, IQ_SCREEN_MEDIUM)));
        }
}

// --- Tones ---

using Values = std::vector<double>;

template <typename Function>
Values Tabulate(const Function& function) {
    Values values;
    for (int i = 0; i < layout::responseSize; ++i) values.push_back(function(i));
    return values;
}

Record PackValues(const Values& values) {
    return Record().Add(static_cast<LONG>(values.size())).AddAll(values);
}

Values MeasureDithered(const Engine& engine, const Mask& mask) {
    return Tabulate([&](int darkness) {
        Dots dots{maskSide, std::vector<int>(maskSide * maskSide), mask.Tables()};
        // Each threshold that is passed makes the dot at its place one step larger. With 2 bits,
        // darkness 85 passes all of the first table and none of the others: each dot is 1 of 3.
        for (std::size_t i = 0; i < mask.thresholds.size(); ++i)
            dots.sizes[i % dots.sizes.size()] += darkness > mask.thresholds[i];
        return MeasureLight(engine, dots);
    });
}

// Without a mask all dots are of the nearest size.
Values MeasurePlain(const Engine& engine, LONG bits) {
    const int largest = (1 << bits) - 1;
    return Tabulate([&](int darkness) {
        // Adding 127 rounds to the nearest size: with 1 bit, 127 gives 254 / 255 = 0 and 128 gives
        // 1. The single dot is its own neighbour in MeasureLight.
        return MeasureLight(engine, {1, {(darkness * largest + 127) / 255}, largest});
    });
}

// How light a step of grey should look, as the eye sees it: both from 0 to 1.
double ChangeContrast(tag_IQMode mode, LONG level, double seen) {
    constexpr double lightestInk = 0.7, darkestPaper = 0.92;
    if (mode == IQ_MODE_TEXT) {  // whatever its level: ink becomes darker, paper white, also at the darkest
        // Both branches give 0.7 at 0.7, so there is no jump. 0.81 is halfway and becomes 0.85;
        // 0.6 becomes 0.5, and 0.35 or less becomes 0.
        const double part = (seen - lightestInk) / (darkestPaper - lightestInk);
        return seen > lightestInk ? std::min(lightestInk + part * (1 - lightestInk), 1.0)
                                  : std::max(lightestInk - 2 * (lightestInk - seen), 0.0);
    }
    // Middle grey stays and the rest moves away from it or towards it: at level 6 the factor is
    // 1.728, and 0.7 becomes 0.85.
    return std::clamp(0.5 + (seen - 0.5) * std::pow(1.2, level - neutralLevel), 0.0, 1.0);
}

// The index is a step of light, 0 for the darkest, not a darkness as in the other tables. At level
// 3, except for text, the two powers cancel out and leave a straight line from 0.06 to 0.86.
Values MakeContrast(tag_IQMode mode, LONG level) {
    constexpr double gamma = 2.2;
    const double darkest =
        mode == IQ_MODE_TEXT ? 0 : ReferenceLight(255);  // no engine can: letters have no holes
    return Tabulate([&](int step) {
        const double seen = ChangeContrast(mode, level, std::pow(step / 255.0, 1 / gamma));
        return darkest + (ReferenceLight(0) - darkest) * std::pow(seen, gamma);
    });
}

double MakeDarkness(LONG level) {
    return 0.04 * (neutralLevel - level);
}

// --- Exposure: the engine's curve for pages whose paper is darker than white ---

constexpr int exposureLevels = 12;
constexpr int usualLevel = 9;  // most paper isn't quite white

// From 88 at level 0 down to 0 at level 11.
int PaperDarkness(int level) {
    return 8 * (exposureLevels - 1 - level);
}

// Takes off the paper's darkness and stretches the rest over the whole range before it looks up
// the gamma. With paper 16, darkness 16 becomes 0 and 136 becomes 120 * 255 / 239 = 128. Paper is
// at most 88 here, so the divisor can't be 0.
std::vector<BYTE> MakeExposure(const std::array<BYTE, 256>& gamma, int paper) {
    std::vector<BYTE> table;
    for (int darkness = 0; darkness < 256; ++darkness)
        table.push_back(gamma[static_cast<std::size_t>(std::max(darkness - paper, 0) * 255 / (255 - paper))]);
    return table;
}

std::vector<BYTE> ChooseLevels() {
    std::vector<BYTE> levels;
    for (int darkness = 0; darkness < 256; ++darkness) {
        // Goes from the lightest paper to the first that is at least as dark, so the page's paper
        // becomes white: 10 gives level 9 (16), 17 gives level 8 (24). Beyond 88 it stays at level
        // 0.
        int level = exposureLevels - 1;
        while (level && PaperDarkness(level) < darkness) --level;
        levels.push_back(static_cast<BYTE>(level));
    }
    return levels;
}

void PutExposures(DataFileWriter& file, DWORD engine, LONG bits, tag_IQMode mode,
                  const std::array<BYTE, 256>& gamma) {
    std::vector<std::vector<BYTE>> tables;
    for (int level = 0; level < exposureLevels; ++level)
        tables.push_back(MakeExposure(gamma, PaperDarkness(level)));
    // The order makes the slot numbers: 0 to 11 for the levels, 12 for pages whose lightest level
    // isn't known, 13 for the choice among the levels.
    tables.push_back(tables[usualLevel]);
    tables.push_back(ChooseLevels());
    for (std::size_t i = 0; i < tables.size(); ++i)
        file.Put(layout::exposures, layout::ExposureSlot(engine, bits, mode, static_cast<LONG>(i)),
                 Record().Add(static_cast<LONG>(tables[i].size())).AddAll(tables[i]));
}

// --- Engines ---

void PutLevels(DataFileWriter& file, DWORD engine, LONG bits, tag_IQMode mode) {
    for (LONG level = 0; level < layout::levels; ++level) {
        const DWORD slot = layout::LevelSlot(engine, bits, mode, level);
        file.Put(layout::contrasts, slot, PackValues(MakeContrast(mode, level)));
        file.Put(layout::darknesses, slot, Record().Add(MakeDarkness(level)));
    }
}

void PutEngine(DataFileWriter& file, DWORD number, const Engine& engine) {
    file.PutEngineName(number, engine.name);
    const Values reference = Tabulate(ReferenceLight);
    for (const LONG bits : depths) {
        const Values plain = MeasurePlain(engine, bits);
        file.Put(layout::responses, layout::ResponseSlot(number, bits, IQ_MODE_NORMAL, IQ_SCREEN_MEDIUM),
                 PackValues(plain));
        for (const tag_IQScreen screen : screens)
            file.Put(layout::responses, layout::ResponseSlot(number, bits, IQ_MODE_PHOTO, screen),
                     PackValues(MeasureDithered(engine, MakeMask(bits, screen))));
        const Values dithered = MeasureDithered(engine, MakeMask(bits, IQ_SCREEN_MEDIUM));
        for (const tag_IQMode mode : modes) {
            PutLevels(file, number, bits, mode);
            // Text pages go through a mask, so their exposure curves have to start from the
            // dithered response.
            const Values& response = mode == IQ_MODE_TEXT ? dithered : plain;
            if (mode == IQ_MODE_NORMAL || mode == IQ_MODE_TEXT)
                PutExposures(file, number, bits, mode,
                             CalculateGamma({reference, response, MakeContrast(mode, neutralLevel), 0}));
        }
    }
}

void PutExposureParameters(DataFileWriter& file) {
    tag_IQAutoExParams parameters;
    parameters.leadEdgeMargin = parameters.trailEdgeMargin = 16;  // dots
    parameters.startLine = 16;
    parameters.endLine = 1016;
    parameters.maskDimensions = 3;
    parameters.maskRegister = 0x1FF;
    parameters.peakThreshold = 64;
    parameters.adjThreshold = 8;
    parameters.defaultGammaSelect = usualLevel;
    // The type is named because AddAll can't deduce it from a list in braces. The two BYTE members
    // take 16 bits like the rest, and GetAutoExposureParams reads all nine in this order.
    file.Put(layout::exposureParameters, 0,
             Record().AddAll<std::int16_t>(
                 {parameters.leadEdgeMargin, parameters.trailEdgeMargin, parameters.startLine,
                  parameters.endLine, parameters.maskDimensions, parameters.maskRegister,
                  parameters.peakThreshold, parameters.adjThreshold, parameters.defaultGammaSelect}));
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 2) return 2;
    DataFileWriter file(revision);
    PutFilters(file);
    PutMasks(file);
    file.Put(layout::reference, 0, PackValues(Tabulate(ReferenceLight)));
    PutExposureParameters(file);
    DWORD number = 0;
    // Names have to fill the slots from 0 without a gap: CountMarkingEngines stops at the first
    // empty one.
    for (const Engine& engine : Engines()) PutEngine(file, number++, engine);
    const auto& content = file.Content();
    return WriteWholeFile(arguments[1], {reinterpret_cast<const char*>(content.data()), content.size()}) ? 0
                                                                                                         : 1;
}
