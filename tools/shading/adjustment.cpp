/*
 * Photographs white and darkness at seven resolutions, reduces each picture to lines with one
 * level for each column, stores these in the scanner and reads them back to compare. Both public
 * runs go through the private Run and differ only in the pictures that their Pass names. For each
 * resolution Run has Measure take the pictures; Measure gets its lines from FindReference and
 * gives nothing if the paper won't do. The lines of all resolutions are gathered in one list, in
 * order, and the storing and comparing rely on that order. The scanner reports errors by throwing
 * an int, which Run turns into a message and Failed.
 */
#include "tools/shading/adjustment.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <vector>

#include "imaging/quarter_turns.h"
#include "platform/system/errors.h"
#include "platform/system/module.h"
#include "platform/window/dialog.h"
#include "tools/shading/scanner.h"
#include "tools/shading/texts.h"

namespace {

constexpr Columns resolutions[] = {{600}, {400}, {300}, {240}, {200}, {150}, {100}};
// Each resolution counts twice, once when measured and once when read back: 2 * 7 = 14. Whoever
// adds a resolution must change `steps` too, or the progress bar won't fit.
static_assert(2 * std::size(resolutions) == Adjustment::steps);

using Line = std::vector<std::uint8_t>;

struct KeptLine {
    ShadingMemory memory;
    Columns columns;
    Line line;
    const char* different;  // what to say when the scanner gives back another one
};

constexpr int sides = 2;

constexpr int SamplesOf(Columns columns) {  // lines
    // Rounded down to an even number: 15 reference lines give 14 samples.
    return columns.ReferenceLines() / 2 * 2;
}

// The upper quartile of what each column saw, which dust and noise don't touch.
Line FindReference(const std::vector<std::uint8_t>& image, std::size_t plane, std::size_t stride,
                   Columns columns) {
    // Of 16 samples this is index 12: twelve are no lighter and three no darker, so a few specks
    // or bright outliers don't move it.
    const int samples = SamplesOf(columns), quartile = samples * 3 / 4;
    const int width = static_cast<int>(columns.LineBytes());
    std::vector<std::uint8_t> turned(columns.LineBytes() * static_cast<std::size_t>(samples));
    // nth_element needs a column's samples side by side, so the picture is turned: its left column
    // becomes the first row. The planes of a colour picture alternate line by line, so plane 2
    // begins two lines in, and `stride` leads to its next line.
    TurnByQuarters({image.data() + plane * columns.LineBytes(), stride, width, samples, 8},
                   QuarterTurn::Right, turned.data(), static_cast<std::size_t>(samples));
    Line reference(columns.LineBytes());
    for (auto column = turned.begin(); std::uint8_t & level : reference) {
        std::nth_element(column, column + quartile, column + samples);
        level = column[quartile];
        column += samples;
    }
    return reference;
}

// Of one side, more than a tenth is dark.
bool IsDirty(const Line& white, int side, Columns columns) {
    constexpr int darkest = 64;
    int dark = 0;
    // The two sides alternate byte by byte: side 0 has bytes 0, 2, 4 and side 1 has 1, 3, 5.
    for (int x = 0; x < columns.OfSide(); ++x)
        dark += white[static_cast<std::size_t>(x * sides + side)] < darkest;
    // Of 1000 columns, 100 dark ones still pass and 101 don't.
    return dark > columns.OfSide() / 10;
}

int MeanOf(const Line& line, int side, Columns columns) {
    int sum = 0;
    for (int x = 0; x < columns.OfSide(); ++x) sum += line[static_cast<std::size_t>(x * sides + side)];
    return sum / columns.OfSide();
}

// Where one plane of a picture goes in the shading memory. The planes listed together come from a
// single photograph, whose kind is taken from the first, so all must have the same kind.
struct Plane {
    ShadingMemory memory;
    const char* different;
};
constexpr char colourIsDifferent[] = "WHITE COLOR RED %d dpi different!";
constexpr Plane greyPlane[] = {{{ShadingMemory::White, 7}, "WHITE GRAY %d dpi different!"}};
// The order matters: the first plane of the colour picture goes to the first entry, and so on.
constexpr Plane colourPlanes[] = {{{ShadingMemory::White, 12}, colourIsDifferent},
                                  {{ShadingMemory::White, 10}, colourIsDifferent},
                                  {{ShadingMemory::White, 9}, colourIsDifferent}};
constexpr Plane blackPlane[] = {{{ShadingMemory::Black, 0}, "BLACK %d dpi different!"}};
constexpr Plane emphasisPlane[] = {{{ShadingMemory::White, 20}, "WHITE GRAY REDEMPHASIS %d dpi different!"}};

constexpr std::span<const Plane> allPictures[] = {greyPlane, colourPlanes, blackPlane};
constexpr std::span<const Plane> emphasisPictures[] = {emphasisPlane};

}  // namespace

struct Adjustment::Pass {
    std::span<const std::span<const Plane>> pictures;  // for each resolution
    bool emphasisesRed;
};

AdjustmentResult Adjustment::Run() {
    return Run({allPictures, false});
}

AdjustmentResult Adjustment::RunForRedEmphasis() {
    return Run({emphasisPictures, true});
}

namespace {

// Nothing when the paper isn't white all over, too short, or hardly lighter than darkness.
std::optional<std::vector<KeptLine>> Measure(AdjustedScanner& scanner, Columns columns,
                                             std::span<const std::span<const Plane>> pictures,
                                             bool emphasisesRed) {
    std::vector<KeptLine> lines;
    // Both start at the harmless end. A pass without a dark picture, such as the one for red
    // emphasis, keeps black at 0 and passes the comparison below.
    int white = 255, black = 0;
    for (const std::span<const Plane> planes : pictures) {
        const ShadingMemory::Kind kind = planes[0].memory.kind;
        const auto image = scanner.Photograph(kind, columns, planes.size() > 1, emphasisesRed);
        const std::size_t stride = columns.LineBytes() * planes.size();
        // FindReference reads this many lines without asking, so a shorter picture has to be
        // turned away first.
        if (image.size() < stride * static_cast<std::size_t>(SamplesOf(columns))) return std::nullopt;
        for (std::size_t i = 0; i < planes.size(); ++i) {
            Line line = FindReference(image, i, stride, columns);
            for (int side = 0; side < sides; ++side) {
                // Only white is checked for dirt, since a picture of darkness ought to be dark.
                if (kind == ShadingMemory::White && IsDirty(line, side, columns)) return std::nullopt;
                const int mean = MeanOf(line, side, columns);
                if (kind == ShadingMemory::White)
                    white = std::min(white, mean);
                else
                    black = std::max(black, mean);
            }
            lines.push_back({planes[i].memory, columns, std::move(line), planes[i].different});
        }
    }
    // The darkest white mean against the lightest black one, over both sides and all planes. With
    // white at 200, black may be 100 but not 101.
    if (2 * black > white) return std::nullopt;
    return lines;
}

}  // namespace

AdjustmentResult Adjustment::Run(const Pass& pass) {
    AdjustedScanner scanner;
    if (!scanner.Find()) {
        constexpr char scsi[] = "WNASPI32";
        // If the library can't be loaded, that is said first, as the likely reason why no scanner
        // was found.
        if (!LoadLibrary(scsi))
            MessageBox(owner_, Translated("Can not Load %s.(%d)", {scsi, GetLastError()}).c_str(), "", MB_OK);
        MessageBox(owner_, Translated("No Devices Found.").c_str(), "", MB_OK);
        return AdjustmentResult::Failed;
    }
    try {
        scanner.Prepare();
        hasRedEmphasis_ = scanner.HasRedEmphasis();
        scanner.FeedPaper();
        scanner.CheckTime();
        std::vector<KeptLine> lines;
        for (const Columns columns : resolutions) {
            auto measured = Measure(scanner, columns, pass.pictures, pass.emphasisesRed);
            if (!measured) return AdjustmentResult::NotWhite;
            std::ranges::move(*measured, std::back_inserter(lines));
            advance_();
        }

        for (const KeptLine& kept : lines) scanner.Keep(kept.memory, kept.columns, kept.line);
        for (const KeptLine& kept : lines) {
            // A line that comes back different is only reported. The others are still compared,
            // and the result remains Done.
            if (scanner.Recall(kept.memory, kept.columns) != kept.line)
                MessageBox(owner_, Translated(kept.different, {kept.columns.resolution}).c_str(), "", MB_OK);
            // True at the last line of each resolution: a full pass has five lines for each, one
            // grey, three of colour and one black. The end of the list is asked about first, so
            // the line after it is never looked at.
            if (&kept == &lines.back() || (&kept + 1)->columns.resolution != kept.columns.resolution)
                advance_();
        }
        scanner.KeepTime();
        return AdjustmentResult::Done;
    } catch (int error) {
        MessageBox(owner_, scanner.DescribeError(error).c_str(), "", MB_OK | MB_ICONSTOP);
        return AdjustmentResult::Failed;
    }
}
