// What a preview works out without a window.
#include <gmock/gmock.h>

#include "kit/preview/hit.h"
#include "kit/preview/layout.h"
#include "kit/preview/ruler_scale.h"
#include "kit/preview/zoom.h"

namespace {

using testing::ElementsAre;

// The page measures 8.5 by 11 inches, since 1700 / 200 and 2200 / 200 dots give that. The expected
// numbers below rest on it.
const PageScale letter200{200, 200, {1700, 2200}};

TEST(Area, GoesBetweenInchesDotsAndPixels) {
    // Each edge is cut down to a whole dot by itself: 1/3 inch is 66.67 dots and gives 66, while
    // the right edge at 2/3 inch gives 133, not 66 + 66 = 132.
    const RECT dots = ToDots({{1, 3}, {1, 2}, {1, 3}, {5, 2}}, letter200);
    EXPECT_EQ(dots, (RECT{66, 100, 133, 600}));
    // The view shows the page at a quarter of its size, and 850 / 4 = 212.5 is rounded up to 213.
    EXPECT_EQ(ToView({850, 1100, 1700, 2200}, letter200, {425, 550}), (RECT{213, 275, 425, 550}));
    // Four dots to a pixel make 1600 to 2000 across and -40 to 360 down. The area keeps its 400
    // dots and slides back until it ends at 1700 and begins at 0.
    EXPECT_EQ(ToPage(RECT{400, -10, 500, 90}, letter200, {425, 550}), (RECT{1300, 0, 1700, 400}))
        << "moved inside";
    // What cannot fit keeps its 1900 dots and begins at 0, so the right edge may still lie past
    // the page.
    EXPECT_EQ(MovedInside({100, 0, 2000, 10}, {1700, 2200}), (RECT{0, 0, 1900, 10})) << "wider than the page";
}

TEST(Area, StaysOnTheGrid) {
    const RECT dots{101, 40, 301, 240};
    // The same square of dots in each unit: 101 / 200 stays exact in dots, 0.505 inch becomes 1/2,
    // and 36.36 points become 36. The denominator 254 stands for tenths of a centimetre, so
    // 120/254 inch is 1.2 cm.
    const struct {
        int grid;
        KeepArea keep;
        InchArea inches;
    } cases[] = {
        {UnitDots, KeepArea::Size, {{101, 200}, {1, 5}, 1, 1}},
        {UnitInches, KeepArea::Size, {{1, 2}, {1, 4}, 1, 1}},
        {UnitCentimetres, KeepArea::Size, {{120, 254}, {50, 254}, {260, 254}, {260, 254}}},
        {UnitPoints, KeepArea::Size, {{36, 72}, {14, 72}, 1, 1}},
    };
    for (const auto& row : cases)
        EXPECT_EQ(ToInches(dots, letter200, row.grid, row.keep), row.inches) << row.grid;

    // The left edge is dragged to the right: the right one must not follow it to the next eighth.
    const InchArea resized = ToInches({113, 0, 301, 100}, letter200, UnitInches, KeepArea::Edges);
    // Rounded apart, the left edge at 4.52 eighths and the width of 7.52 would give 5 + 8 = 13
    // eighths. With the edges kept, 301 dots stay at 12 eighths, which is 3/2.
    EXPECT_EQ(resized.x + resized.width, SDKRatC(3, 2));
}

TEST(Area, IsResizedByItsEdges) {
    const RECT area{100, 100, 300, 300};
    const SIZE least{20, 20}, page{1000, 1000};
    // The top edge stops at the page, and the edges that are not dragged stay where they are.
    EXPECT_EQ(Resized(area, LeftEdge | TopEdge, {30, -500}, least, page), (RECT{130, 0, 300, 300}));
    // The right edge stops 20 dots from the left one, the least width; the 50 dots downwards don't
    // count for a side edge.
    EXPECT_EQ(Resized(area, RightEdge, {-900, 50}, least, page), (RECT{100, 100, 120, 300}));
    EXPECT_EQ(Resized(area, BottomEdge, {0, 5000}, least, page), (RECT{100, 100, 300, 1000}));
    // The left side is cut off at 0, but the lower part would keep only 10 dots, so its top goes
    // back from 190 to 180.
    EXPECT_EQ(ClippedPart({-50, 190, 60, 400}, {200, 200}), (RECT{0, 180, 60, 200}));
    // Taking 20 from both sides of a width of 20 would turn the area over; a strip of 2 around its
    // middle is left instead.
    EXPECT_EQ(Shrunk({10, 10, 30, 100}, 20), (RECT{19, 30, 21, 80}));
}

TEST(Zoom, StepsAndPacksRatios) {
    const struct {
        int step, base, size;
    } steps[] = {{0, 400, 400}, {1, 400, 600}, {2, 400, 800}, {-1, 400, 200}, {-2, 400, 100}};
    // Steps upwards add half of the base each, steps downwards halve it. ZoomStep has to lead back
    // from each of these sizes to its step.
    for (const auto& row : steps) {
        EXPECT_EQ(ZoomedSize(row.step, row.base), row.size);
        EXPECT_EQ(ZoomStep(row.size, row.base), row.step);
    }
    // The ratio goes into two words, x in the low one, with at most 0x7FFF in each. 425:1700 fits
    // and is not reduced, 60000:80000 reduces to 3:4, and 100003:50001 is scaled down. An x that
    // is too small beside y ends as 0.
    const struct {
        DWORD x, y;
        LONG packed;
    } ratios[] = {
        {0, 50000, MAKELONG(0, 0x7FFF)},          {425, 1700, MAKELONG(425, 1700)},
        {60000, 80000, MAKELONG(3, 4)},           {100003, 50001, MAKELONG(0x7FFF, 16383)},
        {50001, 100003, MAKELONG(16382, 0x7FFF)}, {1, 1000003, MAKELONG(0, 0x7FFF)},
    };
    for (const auto& row : ratios) EXPECT_EQ(PackZoom(row.x, row.y), row.packed) << row.x << ":" << row.y;
}

TEST(Zoom, FindsTheVisiblePart) {
    ZoomView view{.base = 400, .zoomed = 800, .image = {1700, 2200}, .scanWidth = 1700};
    EXPECT_EQ(view.Percent(), 50);
    EXPECT_EQ(view.Origin({1, 1}), (POINT{0, 0}));
    // Positions count percents from 1: 26 means 25% of 800, which is 200, and 51 means half of the
    // height 800 * 2200 / 1700 = 1035, which is 517.
    EXPECT_EQ(view.Origin({26, 51}), (POINT{200, 517}));
    view.zoomed = 1;
    EXPECT_EQ(view.Origin({50, 50}), (POINT{0, 0})) << "all of it is visible";
    EXPECT_EQ(WidthAtScan(425, {100, 1}, {200, 1}), 850);
    // A resolution of 0 counts as 1, which avoids a division by zero: 425 * 200 / 1 = 85000.
    EXPECT_EQ(WidthAtScan(425, {0, 1}, {200, 1}), 85000) << "a callback that knows no resolution";
}

TEST(Hit, PrefersWhatIsSelected) {
    const ScanPlace front{1}, second{2}, back{-1}, part{1, 1};
    const ShownArea areas[] = {{second, {50, 50, 150, 150}},
                               {back, {0, 0, 200, 200}},
                               {front, {100, 100, 300, 300}},
                               {part, {150, 150, 250, 250}}};
    // The handles of the selected area come first, even a pixel outside it, as at (99, 99). A
    // border wins over the inside of another area, and a part of the selected window over that
    // window. Where windows overlap, the selected one is hit.
    const struct {
        ScanPlace selected;
        POINT point;
        Hit hit;
    } cases[] = {
        {front, {99, 99}, {Hit::Handle, front, LeftEdge | TopEdge}},
        {front, {298, 200}, {Hit::Handle, front, RightEdge}},
        {front, {120, 101}, {Hit::Border, front}},
        {front, {60, 51}, {Hit::Border, second}},
        {front, {120, 120}, {Hit::Inside, front}},
        {front, {200, 200}, {Hit::Inside, part}},
        {part, {152, 152}, {Hit::Handle, part, LeftEdge | TopEdge}},
        {second, {120, 120}, {Hit::Inside, second}},
        {front, {20, 20}, {Hit::Inside, back}},
        {front, {400, 20}, {}},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(FindHit(areas, row.selected, row.point), row.hit) << row.point.x << "," << row.point.y;
    }
}

TEST(Ruler, ChoosesTheFinestReadableScale) {
    // Sixteenths are 2.5 pixels apart here, thirty-seconds would be only 1.25. The line at 400 is
    // left out because the end is exclusive, hence 160 and not 161.
    const auto lines = GetRulerLines(UnitInches, 40, 0, 400);
    ASSERT_EQ(lines.size(), 160u) << "sixteenths";
    EXPECT_EQ(lines[0], (RulerLine{0, 16, 0}));
    EXPECT_EQ(lines[1], (RulerLine{3, 2}));
    EXPECT_EQ(lines[8], (RulerLine{20, 8}));
    EXPECT_EQ(lines[16], (RulerLine{40, 16, 1}));

    // The ruler reaches 60 / 0.25 = 240 dots, so three digits need 3 * 9 + 2 = 29 pixels, but a
    // hundred dots take 25. Numbers therefore come every thousand dots and the finest lines every
    // 50.
    EXPECT_THAT(GetRulerLines(UnitDots, 0.25, 0, 60),
                ElementsAre(RulerLine{0, 16, 0}, RulerLine{13, 3}, RulerLine{25, 6}, RulerLine{38, 3},
                            RulerLine{50, 6}))
        << "no room for three digits every hundred dots";
    EXPECT_THAT(GetRulerLines(UnitInches, 0, 0, 400), testing::IsEmpty());
}

TEST(Layout, GivesThePageItsShape) {
    const PreviewSpace space{.dialog = {100, 100, 500, 532},
                             .leastHeight = 432,
                             .control = {300, 120},
                             .ruler = 24,
                             .page = {1700, 2200},
                             .screen = {1600, 1000}};
    const PreviewLayout roomy = LayOutDialog(space);
    // The height left is 532 - 120 - 24 - 8 = 380, with 8 pixels of margin, and the page's shape
    // makes it 293 wide. The dialog then ends at 300 + 24 + 293 + 8 = 625.
    EXPECT_EQ(roomy.image, (SIZE{293, 380}));
    EXPECT_EQ(roomy.dialog, (RECT{100, 100, 625, 532}));

    PreviewSpace low = space;
    low.dialog.bottom = 1200;
    EXPECT_EQ(LayOutDialog(low).dialog.bottom, 1000) << "ends with the screen";

    PreviewSpace narrow = space;
    narrow.screen.cx = 500;
    // Now the width is the limit: 500 - 300 - 24 - 8 = 168, and 168 * 2200 / 1700 gives 217.
    EXPECT_EQ(LayOutDialog(narrow).image, (SIZE{168, 217}));
    EXPECT_EQ(LayOutDialog(narrow).dialog, (RECT{100, 100, 500, 532})) << "not lower than its template";

    EXPECT_EQ(FitImage({1700, 2200}, {100, 200}), (SIZE{100, 129}));
    EXPECT_TRUE(FillsRightSide({300, 120, 490, 520}, space.dialog, 20));
    // This control ends 200 pixels before the right side of the dialog, more than the 20 allowed.
    EXPECT_FALSE(FillsRightSide({110, 120, 300, 520}, space.dialog, 20));
}

}  // namespace
