/*
 * Loads the built library as another program would and checks the angle, corners and size that it
 * reports for drawn pages. Detect packs a page into rows and starts the angle at -1, so that a
 * call which leaves the results alone shows. Settings are read when a library is loaded, so the
 * test for them loads renamed copies.
 */
#include "imaging/leveret.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "imaging/testing/drawn_page.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"

namespace {

const auto detect = FindExport<decltype(CalcDetectSkew)>(LoadLibrary("leveret.dll"), "CalcDetectSkew");

struct Found {
    int result = 0;
    double angle = -1;
    PageCorners corners{};
    SIZE size{};
};

Found Detect(const DrawnPage& page, int bits, DWORD accuracy, decltype(CalcDetectSkew)* detect = ::detect) {
    const std::vector<BYTE> rows = PackPage(page, bits);
    Found found;
    // In 1-bit rows 0 is the paper, which counts as "dark".
    found.result = detect(page.width, page.height, static_cast<int>(rows.size()) / page.height, rows.data(),
                          &found.angle, &found.corners, &found.size, bits == 1, accuracy);
    return found;
}

// The larger of the two differences, so a tolerance of 2 is a square around the expected corner.
int Distance(POINT a, POINT b) {
    return std::max(std::abs(a.x - b.x), std::abs(a.y - b.y));
}

struct Case {
    const char* name;
    Sheet sheet;
    int dpi;
    int bits;
};

TEST(Leveret, FindsAngleAndCorners) {
    const Case cases[] = {
        {"letter", {.skew = 2}, 200, 8},
        {"upright", {.skew = 0}, 200, 8},
        {"hardly crooked", {.skew = 0.2}, 300, 24},
        {"other way", {.skew = -7.3}, 150, 1},
        {"form", {.skew = 12.6, .print = Print::Form}, 100, 8},
        {"photo", {.skew = -20, .print = Print::Photo}, 200, 24},
        {"torn", {.skew = 3.3, .tornCorner = true}, 300, 8},
        {"cheque", {.width = 7, .height = 3, .skew = -4.1}, 200, 8},
        {"card", {.width = 3.37, .height = 2.13, .skew = 9.4, .print = Print::Form}, 600, 8},
        {"noise", {.skew = 1.7, .noise = 40}, 200, 8},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const DrawnPage page = DrawSheet(c.sheet, c.dpi);
        // 0 takes the library's default level. Accuracy 1 isn't among these: it doesn't refine
        // edges, so its points can lie up to step - 1 pixels inside the page.
        for (const DWORD accuracy : {0, 2, 3, 4}) {
            const Found found = Detect(page, c.bits, accuracy);
            ASSERT_EQ(found.result, 1);
            EXPECT_NEAR(found.angle, c.sheet.skew, 0.1) << accuracy;
            EXPECT_LE(Distance(found.corners.topLeft, page.corners[0]), 2) << accuracy;
            EXPECT_LE(Distance(found.corners.topRight, page.corners[1]), 2) << accuracy;
            EXPECT_LE(Distance(found.corners.bottomLeft, page.corners[2]), 2) << accuracy;
            EXPECT_LE(Distance(found.corners.bottomRight, page.corners[3]), 2) << accuracy;
            EXPECT_NEAR(found.size.cx, c.sheet.width * c.dpi, 3);
            EXPECT_NEAR(found.size.cy, c.sheet.height * c.dpi, 3);
        }
    }
}

TEST(Leveret, LeavesTheResultsWhenThereIsNoPage) {
    // 44.6 degrees is over the limit of 44, so Settle gives nothing and the values that Detect
    // began with must still be there.
    const DrawnPage steep = DrawSheet({.width = 5, .height = 5, .skew = 44.6}, 100);
    const Found found = Detect(steep, 8, 0);
    EXPECT_EQ(found.result, 0);
    EXPECT_EQ(found.angle, -1);
    EXPECT_EQ(found.size, SIZE{});
}

TEST(Leveret, TakesTheWholeImageWithoutEdges) {
    // At 0 nothing is lighter than the threshold; at 255 the page already shows at the border.
    // Either way no side has points, so all four lines are laid on the image's borders.
    for (const BYTE value : {0, 255}) {
        const DrawnPage page{300, 200, std::vector<BYTE>(300 * 200, value), {}};
        const Found found = Detect(page, 8, 0);
        EXPECT_EQ(found.result, 1);
        EXPECT_EQ(found.angle, 0);
        EXPECT_EQ(found.corners.bottomRight, (POINT{300, 200}));
        EXPECT_EQ(found.size, (SIZE{300, 200}));
    }
}

TEST(Leveret, SeesTheEdgesOfAPageThatIsWiderThanTheImage) {
    DrawnPage page = DrawSheet({.skew = 1.5, .margin = 0.3}, 100);
    // Cutting 100 columns from both sides takes the left and right edges away; the angle has to
    // come from the top and bottom ones.
    const int left = 100, width = page.width - 2 * left;
    DrawnPage middle{width, page.height, {}, {}};
    for (int y = 0; y < page.height; y++) {
        const auto row = page.grey.begin() + y * page.width + left;
        middle.grey.insert(middle.grey.end(), row, row + width);
    }
    const Found found = Detect(middle, 8, 0);
    EXPECT_EQ(found.result, 1);
    EXPECT_NEAR(found.angle, 1.5, 0.1);
}

TEST(Leveret, TakesTheCallersThreshold) {
    const DrawnPage page = DrawSheet({.skew = 5, .print = Print::None, .paper = 0.4}, 100);  // grey 102
    // 80 goes into the high word and leaves the low one 0, the default accuracy. Grey 102 is
    // lighter than 80 but not than 127.
    EXPECT_NEAR(Detect(page, 8, 80 << 16).angle, 5, 0.1);
    EXPECT_EQ(Detect(page, 8, 0).angle, 0) << "nothing is lighter than 127";
}

TEST(Leveret, ReadsTheSettingsBesideIt) {
    const DrawnPage page = DrawSheet({.skew = 5, .print = Print::None, .paper = 0.4}, 100);  // grey 102
    const std::string folder = RootFolder() + "/c/";
    // Each name gives a fresh copy with its own INI. That has to be written before LoadLibrary,
    // which is when it is read, and FreeLibrary has to wait until the function has been called.
    const auto angleWith = [&](const std::string& name, const std::string& settings) {
        std::filesystem::create_directories(folder);
        std::filesystem::copy_file(std::getenv("SCANNING_MODULES") + std::string("/leveret.dll"),
                                   folder + name + ".dll");
        std::ofstream(folder + name + ".INI") << "[Common]\nBlackBkThreshold=80\n" << settings;
        const HMODULE library = LoadLibrary(("C:\\" + name + ".dll").c_str());
        const double angle =
            Detect(page, 8, 0, FindExport<decltype(CalcDetectSkew)>(library, "CalcDetectSkew")).angle;
        FreeLibrary(library);
        return angle;
    };
    EXPECT_NEAR(angleWith("threshold", ""), 5, 0.1);
    // Looks one percent deep and sees nothing.
    EXPECT_EQ(angleWith("shallow", "BorderDetectionAcc=2\nCropAccParams2=25,1,1,1,10,100,10\n"), 0);
    // Run mode 3 is out of range, so the entire line is dropped, and with it the search depth of 1
    // percent; the built-in 80 percent reaches the page.
    EXPECT_NEAR(angleWith("invalid", "BorderDetectionAcc=2\nCropAccParams2=25,3,1,1,10,100,10\n"), 5, 0.1);
    // Level 3 is the default, so this line would apply if it had all seven numbers.
    EXPECT_NEAR(angleWith("short", "CropAccParams3=25,1,1,1,10,100\n"), 5, 0.1);
}

}  // namespace
