// What the filters do to a picture is leptonica's work.
#include "makers/processing/bitonal_filters.h"

#include <array>
#include <utility>

#include "imaging/bits.h"
#include "imaging/holes.h"
#include "imaging/sheet/light_writing.h"
#include "makers/processing/geometry_filters.h"

#include "imaging/bitonal/picture.h"  // last: it defines TRUE and FALSE

namespace {

// ---- Pictures, in which 1 is black

Picture MakePicture(const Pixels& pixels) {
    Picture picture = ToPicture(pixels.AsRows(), pixels.DotsPerInch());
    if (pixels.White()) pixInvert(picture.get(), picture.get());
    pixSetPadBits(picture.get(), 0);
    return picture;
}

void TakePicture(const Picture& picture, Pixels& pixels) {
    pixEndianByteSwap(picture.get());
    const std::size_t rowBytes = static_cast<std::size_t>(pixGetWpl(picture.get())) * sizeof(l_uint32);
    const auto* row = reinterpret_cast<const BYTE*>(pixGetData(picture.get()));
    for (int y = 0; y < pixels.Rows(); ++y, row += rowBytes) {
        BYTE* target = pixels.EditRow(y);
        for (std::size_t i = 0; i < pixels.RowBytes(); ++i) target[i] = row[i] ^ pixels.White();
    }
}

constexpr int diagonalsToo = 8;  // spots are connected by their corners, too

// Spots of black that fit into a square.
PIX* SmallSpots(PIX* page, int size) {
    return pixSelectBySize(page, size, size, diagonalsToo, L_SELECT_IF_BOTH, L_SELECT_IF_LTE, nullptr);
}

// What `change` does to its rows.
template <typename Change>
PIX* WithRows(PIX* page, Change change) {
    PIX* result = pixCopy(nullptr, page);
    if (!result) return nullptr;
    pixEndianByteSwap(result);
    change(WritableRows{reinterpret_cast<BYTE*>(pixGetData(result)),
                        static_cast<std::size_t>(pixGetWpl(result)) * sizeof(l_uint32), pixGetWidth(result),
                        pixGetHeight(result)},
           pixGetXRes(result));
    pixEndianByteSwap(result);
    return result;
}

// Black where there are dark grounds with light writing.
Picture WrittenGrounds(PIX* page) {
    return Picture(WithRows(page, [](const WritableRows& rows, int dotsPerInch) {
        const std::vector<RECT> grounds =
            FindWrittenGrounds({rows.pixels, rows.rowBytes, rows.width, rows.lines, 1}, dotsPerInch);
        std::fill_n(rows.pixels, rows.rowBytes * static_cast<std::size_t>(rows.lines), BYTE{0});
        for (const auto& [left, top, right, bottom] : grounds)
            for (LONG y = top; y < bottom; ++y) FillPixels(rows.Row(y), left, right, true);
    }));
}

// ---- Filters that take more than one step

// Black that lies along the page's edge or reaches it in some thickness, with what is ragged on it. Lines and letters that
// touch the edge are print.
Picture FindBorder(PIX* page) {
    const int thick = std::max(pixGetXRes(page) / 10, 4), ragged = thick / 2;
    const Picture framed(pixAddBorder(page, thick, 1));
    const Picture opened(pixOpenBrick(nullptr, framed.get(), thick + 1, thick + 1));
    const Picture areas(pixRemoveBorder(opened.get(), thick)),
        inside(pixRemoveBorderConnComps(areas.get(), diagonalsToo));
    pixSubtract(areas.get(), areas.get(), inside.get());
    const Picture around(pixDilateBrick(nullptr, areas.get(), 2 * ragged + 1, 2 * ragged + 1));
    pixAnd(around.get(), around.get(), page);
    return Picture(pixSeedfillBinary(nullptr, areas.get(), around.get(), diagonalsToo));
}

// Small dots that fill an area together. Dots of letters stand too far apart for that.
PIX* RemoveHalftone(PIX* page, int) {
    constexpr int largestDot = 5, gap = 9, leastArea = 40;
    const Picture dots(SmallSpots(page, largestDot));
    const Picture filled(pixCloseSafeBrick(nullptr, dots.get(), gap, gap));
    const Picture areas(pixOpenBrick(nullptr, filled.get(), leastArea, leastArea));
    const Picture around(pixDilateBrick(nullptr, areas.get(), 2 * gap, 2 * gap));
    pixAnd(dots.get(), dots.get(), around.get());
    return pixSubtract(nullptr, page, dots.get());
}

// Letters that a line has crossed grow together again. Between light letters there are no lines.
PIX* RemoveLines(PIX* page, int length) {
    constexpr int thickest = 8, roughness = 3;
    const auto along = [](auto change, PIX* picture, bool across, int x, int y) {
        return Picture(change(nullptr, picture, across ? x : y, across ? y : x));
    };
    Picture cleaned(pixCopy(nullptr, page));
    for (const bool across : {true, false}) {
        Picture lines = along(pixOpenBrick, page, across, length, 1);
        const Picture areas = along(pixOpenBrick, lines.get(), across, 1, thickest + 1);
        pixSubtract(lines.get(), lines.get(), areas.get());
        lines = along(pixDilateBrick, lines.get(), across, 1, roughness);
        pixSubtract(cleaned.get(), cleaned.get(), lines.get());
        const Picture joined = along(pixCloseSafeBrick, cleaned.get(), across, 1, thickest + roughness);
        pixAnd(joined.get(), joined.get(), lines.get());
        pixOr(cleaned.get(), cleaned.get(), joined.get());
    }
    const Picture grounds = WrittenGrounds(page);
    pixAnd(grounds.get(), grounds.get(), page);
    return pixOr(nullptr, cleaned.get(), grounds.get());
}

// Each pixel becomes what most around it are, but no stroke may break.
PIX* Smooth(PIX* page, int reach) {
    const Picture smooth(pixBlockrank(page, nullptr, reach, reach, 0.5f));
    const Picture strokes(pixThinConnected(page, L_THIN_FG, diagonalsToo, reach));
    return pixOr(nullptr, smooth.get(), strokes.get());
}

// ---- All of them

struct BitonalFilter {
    CLSID id;
    const char* name;
    PIX* (*change)(PIX* page, int strength);
    const char* label = nullptr;  // of the strength; none: there is nothing to choose
    std::array<Choice, 4> strengths = {};
};

constexpr BitonalFilter filters[] = {
    {filter::Dilation,
     "Dilation",
     [](PIX* page, int dots) { return pixDilateBrick(nullptr, page, dots + 1, dots + 1); },
     "Thicken lines by",
     {{{"1 dot", 1}, {"2 dots", 2}, {"3 dots", 3}}}},
    {filter::Erosion,
     "Erosion",
     [](PIX* page, int dots) { return pixErodeBrick(nullptr, page, dots + 1, dots + 1); },
     "Thin lines by",
     {{{"1 dot", 1}, {"2 dots", 2}, {"3 dots", 3}}}},
    {filter::HalftoneRemoval, "HalftoneRemoval", RemoveHalftone},
    {filter::HoleRemoval, "HoleRemoval", [](PIX* page, int) { return WithRows(page, RemoveHoles); }},
    {filter::InvertImage, "InvertImage", [](PIX* page, int) { return pixInvert(nullptr, page); }},
    {filter::LineRemoval,
     "LineRemoval",
     RemoveLines,
     "Lines longer than",
     {{{"100 dots", 100}, {"200 dots", 200}, {"400 dots", 400}}}},
    {filter::NoiseRemoval,
     "NoiseRemoval",
     [](PIX* page, int largest) {
         return WithRows(page, [=](const WritableRows& rows, int dotsPerInch) {
             RemoveDust(rows, largest, dotsPerInch);
         });
     },
     "Remove specks up to",
     {{{"2 dots", 2}, {"3 dots", 3}, {"5 dots", 5}, {"8 dots", 8}}}},
    {filter::Skeleton, "Skeleton",
     [](PIX* page, int) {  // of strokes up to 2.5 mm: black areas would take seconds
         return pixThinConnected(page, L_THIN_FG, diagonalsToo, std::max(pixGetXRes(page) / 20, 5));
     }},
    {filter::Smoothing, "Smoothing", Smooth, "Smooth edges", {{{"A little", 1}, {"More", 2}}}},
};

Parameter StrengthOf(const BitonalFilter& filter) {
    Parameter strength{.name = "strength", .value = filter.strengths[0].value, .label = filter.label};
    for (const Choice& choice : filter.strengths)
        if (choice.text) strength.choices.push_back(choice);
    return strength;
}

template <std::size_t row>
class BitonalEngine final : public Engine<BitonalEngine<row>> {
  public:
    static constexpr CLSID id = filters[row].id;
    static constexpr const char* name = filters[row].name;

    BitonalEngine() : Engine<BitonalEngine>({StrengthOf(filters[row])}) {}

    void Process(Page& page) override {
        if (!page.pixels.IsBitonal()) return;
        const Picture before = MakePicture(page.pixels);
        const Picture after(filters[row].change(before.get(), this->Get(0)));
        if (after) TakePicture(after, page.pixels);
    }
};

// What lies beside the paper, and a narrow rim that may be a shadow.
Picture Outside(const PaperPlace& paper, PIX* page) {
    const int rim = pixGetXRes(page) / 50;
    Picture outside(pixCreateTemplate(page));
    pixSetAll(outside.get());
    for (int y = 0; y < pixGetHeight(page); ++y) {
        const auto [from, end] = PartOfRow(paper, pixGetWidth(page), y);
        if (end - from > 2 * rim)
            pixRasterop(outside.get(), from + rim, y, end - from - 2 * rim, 1, PIX_CLR, nullptr, 0, 0);
    }
    return outside;
}

bool IsEmpty(const Picture& picture) {
    l_int32 isEmpty = 0;
    pixZero(picture.get(), &isEmpty);
    return isEmpty != 0;
}

// Black that goes on from the border into the paper: a photograph, a band or an index tab, rather than holes and torn corners.
bool IsDarkPrint(PIX* border, PIX* outside, const PaperPlace& paper) {
    const Picture inside(pixSubtract(nullptr, border, outside));
    const auto select = [](PIX* areas, int width, int height, int which) {
        return Picture(pixSelectBySize(areas, width, height, diagonalsToo, which, L_SELECT_IF_GTE, nullptr));
    };
    if (!IsEmpty(select(inside.get(), paper.width / 4, paper.lines / 4, L_SELECT_IF_EITHER))) return true;
    // Holes are smaller than a tab; corners and thumbs fill less of their box.
    const int millimetre = pixGetXRes(border) / 25;
    const Picture broad = select(inside.get(), 8 * millimetre, 8 * millimetre, L_SELECT_IF_BOTH),
                  tabs = select(broad.get(), 20 * millimetre, 20 * millimetre, L_SELECT_IF_EITHER);
    return !IsEmpty(
        Picture(pixSelectByAreaFraction(tabs.get(), 0.82F, diagonalsToo, L_SELECT_IF_GTE, nullptr)));
}

// The only one that has to know where the paper lies: a photograph is as black as the backing around it.
class BorderRemoval final : public Engine<BorderRemoval> {
  public:
    static constexpr CLSID id = filter::BorderRemoval;
    static constexpr char name[] = "BorderRemoval";

    void Process(Page& page) override {
        if (!page.pixels.IsBitonal()) return;
        const Picture picture = MakePicture(page.pixels), border = FindBorder(picture.get()),
                      grounds = WrittenGrounds(picture.get());
        pixSubtract(border.get(), border.get(), grounds.get());
        if (const auto& paper = FindPaper(page)) {
            const Picture outside = Outside(*paper, picture.get());
            if (IsDarkPrint(border.get(), outside.get(), *paper))
                pixAnd(border.get(), border.get(), outside.get());
        }
        pixSubtract(picture.get(), picture.get(), border.get());
        TakePicture(picture, page.pixels);
    }
};

template <std::size_t... rows>
std::vector<ServerClass> ClassesOf(std::index_sequence<rows...>) {
    return {EngineClass<BorderRemoval>(), EngineClass<BitonalEngine<rows>>()...};
}

}  // namespace

std::vector<ServerClass> BitonalFilters() {
    return ClassesOf(std::make_index_sequence<std::size(filters)>());
}
