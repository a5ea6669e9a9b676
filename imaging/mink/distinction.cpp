// Is a page in colour, and is there anything on it?
#include <algorithm>
#include <array>

#include "imaging/bits.h"
#include "imaging/mink/edges.h"
#include "imaging/mink/filters.h"
#include "imaging/mink/pipeline.h"
#include "imaging/print_level.h"
#include "imaging/print_on_page.h"
#include "imaging/row_bands.h"
#include "platform/drawing/light.h"

namespace {

constexpr int colorful = 48;  // how far a pixel's components lie apart that isn't grey any more

// Where there is paper, without `margin` pixels along its edges.
class Inside {
  public:
    // Without a paper the whole page counts.
    Inside(const Page& page, const std::optional<PaperPlace>& paper, int margin)
        : page_(page.AsRows()), paper_(paper.value_or(PaperPlace{AllOf(page_, 0)})) {
        // The middle stays, so the margin goes off at both ends: 1000 with a margin of 20 leaves
        // 960. Nothing may be left; then Bounds is empty and ForEachRow makes no call.
        paper_.width -= 2 * margin;
        paper_.lines -= 2 * margin;
    }

    RECT Bounds() const { return paper_.width > 0 && paper_.lines > 0 ? BoundsOf(paper_, page_) : RECT{}; }
    // Calls use(y, from, end) for its part of each row.
    template <typename Use>
    void ForEachRow(Use use) const {
        const RECT bounds = Bounds();
        for (int y = bounds.top; y < bounds.bottom; y++) {
            const auto [from, end] = PartOfRow(paper_, page_.width, y);
            if (from < end) use(y, from, end);
        }
    }

  private:
    // Has to stand before paper_, whose initialiser already reads it: members are initialised in
    // the order of their declaration.
    const PixelRows page_;
    PaperPlace paper_;
};

// Only the differences between the components matter, so they may be negative when the light comes
// first.
struct Color {
    int red, green, blue;
    int light;

    static Color Of(const BYTE* pixel, BYTE order) {
        if (order != 2) return {pixel[0], pixel[1], pixel[2], std::max({pixel[0], pixel[1], pixel[2]})};
        // Light first, then two colour differences around 128: (200, 128, 138) becomes 0, 0, 20
        // with a light of 200.
        return {0, 2 * (pixel[1] - 128), 2 * (pixel[2] - 128), pixel[0]};  // grey has no differences
    }
    // The same hue with less light: (240, 200, 160) at level 120 is (120, 100, 80). The early
    // return also keeps a light of 0 from being divided by, as levels aren't negative.
    Color DarkenedTo(int level) const {
        if (level >= light) return *this;
        return {red * level / light, green * level / light, blue * level / light, level};
    }
    int Strength() const { return std::max({red, green, blue}) - std::min({red, green, blue}); }
    // The difference has no light of its own; Strength doesn't need one.
    Color operator-(const Color& other) const {
        return {red - other.red, green - other.green, blue - other.blue, 0};
    }
};

// The commonest colour of the page.
Color FindPaperColor(const Page& page, const Inside& paper) {
    struct Sum {
        std::int64_t count = 0, red = 0, green = 0, blue = 0;
    };
    // One sum for each cube of 16 x 16 x 16 values: (200, 130, 40) falls into 12 * 256 + 8 * 16 +
    // 2 = 3202. The mean of the fullest cube is finer than the cube itself.
    std::vector<Sum> sums(16 * 16 * 16);
    paper.ForEachRow([&](int y, int from, int end) {
        // Every eighth pixel of a row is enough to find the commonest colour.
        for (int x = from; x < end; x += 8) {
            const BYTE* pixel = page.Row(y) + 3 * x;
            Sum& sum =
                sums[static_cast<std::size_t>(pixel[0] / 16 * 256 + pixel[1] / 16 * 16 + pixel[2] / 16)];
            sum.count++;
            sum.red += pixel[0];
            sum.green += pixel[1];
            sum.blue += pixel[2];
        }
    });
    const Sum& most = *std::ranges::max_element(sums, {}, &Sum::count);
    // If no pixel was counted, this avoids a division by 0.
    const std::int64_t count = std::max<std::int64_t>(most.count, 1);
    const BYTE pixel[] = {static_cast<BYTE>(most.red / count), static_cast<BYTE>(most.green / count),
                          static_cast<BYTE>(most.blue / count)};
    return Color::Of(pixel, page.order);
}

ColorVerdict TellColor(const Page& page, const std::optional<PaperPlace>& found,
                       const ColorDistinctionParams& distinction) {
    const Inside sheet(page, found, distinction.margin);
    // With a paper of zeros the subtraction changes nothing, and the second test in the loop
    // repeats the first.
    const Color paper = distinction.ignoreBackColor ? FindPaperColor(page, sheet) : Color{0, 0, 0, 0};
    std::int64_t all = 0, colored = 0;
    sheet.ForEachRow([&](int y, int from, int end) {
        for (int x = from; x < end; x++) {
            const Color color = Color::Of(page.Row(y) + 3 * x, page.order);
            // Ink on coloured paper takes the paper's colour away: both that and the pixel itself must be
            // colourful. At the edges of black letters the paper is only darker.
            colored +=
                color.Strength() > colorful && (color - paper.DarkenedTo(color.light)).Strength() > colorful;
        }
        all += end - from;
    });
    // colorRatio counts ten-thousandths: at 10, a sheet of 8,000,000 pixels needs 8,000 coloured
    // ones. Without the first test an empty sheet would be a colour page, since 0 >= 0.
    return colored > 0 && colored * 10000 >= all * distinction.colorRatio ? ColorPage : BlackAndWhitePage;
}

// Pencil and coloured ink are print, too.
Page FindInk(const Page& page, BYTE level) {
    if (page.bits == 24) return FindInk(MakeGrey(page), level);
    // print is the first value that isn't dark, but FindDark includes its level, hence + 1 here
    // and - 1 below. For 1 and 4 bits the level comes out unchanged.
    const int print = page.bits == 8 ? FindPrintLevel(page.AsRows(), page.dpiX, false, level + 1) : level + 1;
    return FindDark(page, static_cast<BYTE>(print - 1));
}

constexpr int squaresPerInch = 6;  // as high as a line of text

// 300 dpi gives 50 pixels. The upper limit matters to HasHalftone: 250 * 250 = 62500 still fits
// its 16-bit counts.
int SideOfSquare(const Page& page) {
    constexpr int least = 8, most = 250;
    return std::clamp(page.DotsPerInch() / squaresPerInch, least, most);
}

// In black and white a photograph may have no paper, only dots that lie as close as dust on the backing.
bool HasHalftone(const Page& page) {
    if (page.bits != 1) return false;
    // As many squares as make up one square inch.
    constexpr int least = squaresPerInch * squaresPerInch;
    const int side = SideOfSquare(page), area = side * side, columns = page.width / side,
              rows = page.height / side;
    // Counts the black pixels of each square. What is left over at the right and at the bottom,
    // less than a square, isn't looked at.
    const auto count = [&](const Page& dots) {
        std::vector<std::uint16_t> black(static_cast<std::size_t>(columns * rows));
        for (int y = 0; y < rows * side; y++)
            CountBlack(dots.Row(y), 0, columns * side, side, black.data() + y / side * columns);
        return black;
    };
    // At one bit FindDark only copies, so the filling leaves the page alone.
    Page filled = FindDark(page, 0);
    BlackenShortRuns(filled);
    const std::vector<std::uint16_t> black = count(page), backing = count(filled);
    int squares = 0;
    // A halftone is dark already and its gaps are short, so filling them adds much. With squares
    // of 50, more than 625 of 2500 pixels must be black and at least 834 must be added. Solid
    // black gains nothing, and thin writing has too little black.
    for (std::size_t i = 0; i < black.size(); i++)
        squares += 3 * (backing[i] - black[i]) > area && 4 * black[i] > area;
    return squares >= least;
}

// Any doubt counts as content: when the test is switched off, or when no row of paper is left
// inside the rim. HasHalftone comes last because it goes over the page again, which is needed only
// if there is little print.
BlankVerdict TellBlank(const Page& page, const ZELK_IMG_PRM& parameters,
                       const BlankDistinctionParams& distinction) {
    if (!distinction.enable) return PageWithContent;
    // A margin of 20 leaves a rim of 12.
    const int rim = distinction.margin * 3 / 5;  // cheques are endorsed close to their edges
    const Inside paper(page, FindPaper(page, parameters), rim);
    const Page ink = FindInk(page, distinction.level);
    PrintOnPage print(page.width, page.height, page.dpiX);
    bool hasPaper = false;
    paper.ForEachRow([&](int y, int from, int end) {
        hasPaper = true;
        print.AddRow(y, from, end, ink.Row(y));
    });
    if (!hasPaper || print.Share() * 10000 > distinction.inkRatio || HasHalftone(page))
        return PageWithContent;
    return BlankPage;
}

// Pencil and carbon copies may be too faint for black and white: a quarter of what is written, or more, would be gone.
bool LosesWriting(const Page& page, const std::optional<PaperPlace>& paper, const ZELK_IMG_PRM& binary,
                  int margin) {
    constexpr BYTE middle = 127;
    // A trial on a copy: the page is made black and white with the caller's settings, and then
    // compared square by square with the ink that FindInk sees. The page must have 24 bits, as
    // MakeGrey reads three bytes per pixel.
    Page grey = MakeGrey(page);
    const auto [left, top, right, bottom] = Inside(page, paper, margin).Bounds();
    // Must come before AdjustTones, which changes grey.
    const Page ink = FindInk(grey, middle);
    AdjustTones(grey, binary);
    Binarise(grey, binary);
    const int side = SideOfSquare(page), columns = (right - left) / side, rows = (bottom - top) / side;
    // CountBlack needs one bit per pixel, and there must be at least one whole square.
    if (grey.bits != 1 || columns <= 0 || rows <= 0) return false;
    constexpr int shortestLine = 5;
    int written = 0, gone = 0, longest = 0;  // so many in a row are gone
    // For each column, how many squares straight above are gone without a break; `before` is the
    // same along the row.
    std::vector<int> above(static_cast<std::size_t>(columns));
    for (int row = 0; row < rows; row++) {
        for (int column = 0, before = 0; column < columns; column++) {
            const int from = left + column * side;
            int print = 0, black = 0;
            for (int y = top + row * side, end = y + side; y < end; y++) {
                print += CountBlack(ink.Row(y), from, from + side);
                black += CountBlack(grey.Row(y), from, from + side);
            }
            // With squares of 50, more than 1250 ink pixels are a shaded area and not writing, and
            // 40 to 1250 are writing. It is gone if less than an eighth is still black: of 40
            // pixels, 4 or fewer.
            const bool isShaded = 2 * print > side * side, isWritten = !isShaded && 64 * print > side * side,
                       isGone = isWritten && 8 * black < print;
            written += isWritten;
            gone += isGone;
            int& upright = above[static_cast<std::size_t>(column)];
            before = isGone ? before + 1 : 0;
            upright = isGone ? upright + 1 : 0;
            longest = std::max({longest, before, upright});
        }
    }
    // Both are needed: more than a quarter gone overall, and five neighbouring squares in a row or
    // column, so that scattered specks don't decide.
    return 4 * gone > written && longest >= shortestLine;
}

// Each pixel is the mean of `factor` x `factor`.
Page Reduce(const Page& page, int factor) {
    Page reduced(page, std::max(1, page.width / factor), std::max(1, page.height / factor), page.bits);
    reduced.dpiX /= factor;
    reduced.dpiY /= factor;
    ForRowBands(reduced.height, page.rowBytes * static_cast<std::size_t>(factor), [&](int first, int end) {
        const auto rowBytes = static_cast<std::size_t>(3 * reduced.width);
        std::vector<int> sums(rowBytes);
        for (int y = first; y < end; y++) {
            std::ranges::fill(sums, 0);
            // Columns that don't fill a last pixel are dropped: 1003 at a factor of 2 gives 501
            // pixels from 1002 columns.
            const int bottom = std::min(page.height, (y + 1) * factor),
                      right = std::min(page.width, factor * reduced.width);
            for (int row = y * factor; row < bottom; row++) {
                const BYTE* source = page.Row(row);
                for (int x = 0; x < right; x++) {
                    for (int c = 0; c < 3; c++)
                        sums[static_cast<std::size_t>(x / factor * 3 + c)] += *source++;
                }
            }
            // A page smaller than the factor still gives one pixel, so the area counts only the
            // columns and rows that exist.
            const int area = std::min(factor, page.width) * (bottom - y * factor);
            for (std::size_t i = 0; i < rowBytes; i++) reduced.Row(y)[i] = static_cast<BYTE>(sums[i] / area);
        }
    });
    return reduced;
}

void FilterColorPage(Page& page, ZELK_IMG_PRM& parameters, const PaperSearch& paper) {
    // Whole steps only: 600 dpi to 200 is 3, but 300 to 200 is 1 and leaves the page as large as
    // it is.
    const int factor = parameters.chgResolution ? std::max(1, page.dpiX / parameters.chgResolution) : 1;
    // The fixed size is meant for the reduced page, but AlignPage works on the full one.
    // Afterwards it is divided, not restored, so a change AlignPage makes to it is kept.
    parameters.fixSizeX *= static_cast<DWORD>(factor);
    parameters.fixSizeY *= static_cast<DWORD>(factor);
    AlignPage(page, parameters, paper);
    parameters.fixSizeX /= static_cast<DWORD>(factor);
    parameters.fixSizeY /= static_cast<DWORD>(factor);
    // Before FilterPage, which so works on the smaller page.
    if (factor > 1) page = Reduce(page, factor);
    FilterPage(page, parameters);
}

}  // namespace

Page MakeGrey(const Page& page) {
    Page grey(page, page.width, page.height, 8);
    // In order 1 blue comes first. 2 - red is then the place of blue, and 0 and 2 change places
    // for the other order.
    const int red = page.order == 1 ? 2 : 0;
    ForRowBands(page.height, page.rowBytes, [&](int first, int end) {
        for (int y = first; y < end; y++) {
            const BYTE* pixel = page.Row(y);
            BYTE* target = grey.Row(y);
            for (int x = 0; x < page.width; x++, pixel += 3) {
                target[x] = page.order == 2 ? pixel[0] : LightOf(pixel[red], pixel[1], pixel[2 - red]);
            }
        }
    });
    return grey;
}

int ImgFlt_Distin_CLBW(const ZELK_IMG_INF* image, const ZELK_IMG_PRM* parameters,
                       const ColorDistinctionParams* distinction, int* verdict) {
    return CatchError([&] {
        if (!image || !parameters || !distinction || !verdict) throw IMG_FLT_ERR_OTHERS;
        const Page page(*image);
        *verdict =
            page.bits == 24 ? TellColor(page, FindPaper(page, *parameters), *distinction) : BlackAndWhitePage;
    });
}

int ImgFlt_Distin_Blank(const ZELK_IMG_INF* image, const ZELK_IMG_PRM* parameters,
                        const BlankDistinctionParams* distinction, int* verdict) {
    return CatchError([&] {
        if (!image || !parameters || !distinction || !verdict) throw IMG_FLT_ERR_OTHERS;
        *verdict = TellBlank(Page(*image), *parameters, *distinction);
    });
}

int ZELK_ImgFlt_Execute_With_Distin_CLBW(ZELK_IMG_INF* image, ZELK_IMG_PRM* binary, ZELK_IMG_PRM* color,
                                         const ColorDistinctionParams* distinction, int* verdict) {
    return CatchError([&] {
        if (!image || !binary || !color || !distinction || !verdict) throw IMG_FLT_ERR_OTHERS;
        // The verdict is set even though the call fails, so the caller can still read it.
        if (image->bitsPixel != 24) {
            *verdict = BlackAndWhitePage;
            throw IMG_FLT_ERR_OTHERS;
        }
        ChangePage(*image, [&](Page& page) {
            // The same search serves the verdict and the aligning, on either path.
            PaperSearch search;
            const auto& paper = search.On(page, *color);
            *verdict = TellColor(page, paper, *distinction);
            // Only a page without colour is tried out. If black and white would lose its writing,
            // it is treated as a colour page.
            if (*verdict != ColorPage && LosesWriting(page, paper, *binary, distinction->margin))
                *verdict = ColorPage;
            if (*verdict == ColorPage) {
                CheckParameters(*image, *color);
                return FilterColorPage(page, *color, search);
            }
            // The binary settings apply to a grey page, so they are checked against a record with
            // 8 bits, and before the page is changed.
            ZELK_IMG_INF grey = *image;
            grey.bitsPixel = 8;
            CheckParameters(grey, *binary);
            page = MakeGrey(page);
            AlignPage(page, *binary, search);
            FilterPage(page, *binary);
        });
    });
}
