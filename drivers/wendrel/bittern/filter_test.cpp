// What the host makes of the pages of bittern's scanners.
#include <bit>
#include <fstream>
#include <utility>

#include "drivers/wendrel/testing/fixture.h"
#include "sim/testing/drawn_sheet.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;

namespace setting {
constexpr int Crop = 5718, Deskew = 1110, BorderRemoval = 1796, Mirror = 1401, Reverse = 1405;
}

class BitternFilter : public Wendrel {
  protected:
    // Scans until the feeder is empty, so NoPage is the proper end here. Only the first page is
    // kept. Without a page the result is an empty one, as front() of an empty vector would be
    // undefined.
    DeliveredPage ScanOne(const char* paper) {
        PutPaper(paper);
        auto pages = host->ScanAll();
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
        EXPECT_FALSE(pages.empty());
        return pages.empty() ? DeliveredPage{} : std::move(pages.front());
    }
};

TEST_F(BitternFilter, TurnsCrookedSheetsUpright) {
    // Letter at 200 dots an inch: 1696 dots are 8.48 inches, and the 2200 lines below are 11.
    constexpr int width = 1696;
    for (const char* name : {"DT-L3146", "DT-L3171"}) {
        Start(name);
        Choose(ImageKind::Grey, true);
        for (const int crops : {0, 1}) {
            SCOPED_TRACE(testing::Message() << name << crops);
            host->Set(setting::Deskew, 1);
            host->Set(setting::Crop, crops);
            PutPaper("skewed*2");
            const auto pages = host->ScanAll();
            // Two sheets with two sides each. Fronts and backs come in turn, so odd numbers are
            // backs.
            ASSERT_EQ(pages.size(), 4u) << host->ErrorText(host->end);
            for (std::size_t i = 0; i < pages.size(); ++i) {
                const SheetSide side = i % 2 ? SheetSide::Back : SheetSide::Front;
                const auto upright = Photograph("letter", side, {.kind = ImageKind::Grey});
                const auto crooked = Photograph("skewed", side, {.kind = ImageKind::Grey});
                EXPECT_EQ(pages[i].tags.at(tag::ImageWidth), width);
                EXPECT_NEAR(pages[i].tags.at(tag::ImageLength), 2200, 3);
                // The crooked picture sets the scale: if it differs from the upright one by 40,
                // the straightened page has to stay below 20.
                EXPECT_LT(Difference(pages[i].data, upright, width), Difference(crooked, upright, width) / 2)
                    << i;
            }
        }
        // The next scanner needs a fresh start within the same test. GoogleTest calls TearDown
        // once more at the end, so it has to bear a second call.
        TearDown();
    }
}

// A5 with a few words in its corners, as it goes through.
std::string WritePaper(bool isSideways) {
    const char* path = isSideways ? "C:\\sideways.png" : "C:\\upright.png";
    // 148 x 210 mm at 300 dots an inch.
    int width = 1748, lines = 2480;
    if (isSideways) std::swap(width, lines);
    sim::DrawSheet(path, width, lines, [&](cairo_t* page) {
        // Ten marks down the diagonal, at 100, 250 and so on to 1450. The shorter side sets the
        // limit, so both papers get the same ones.
        for (int at = 100; at < std::min(width, lines) - 200; at += 150)
            cairo_rectangle(page, at, at, 90, 50);
        cairo_fill(page);
    });
    return path;
}

// The first dot that isn't white. The paper may end within the outermost dots.
std::pair<int, int> FindInk(const DeliveredPage& page) {
    const int lines = page.tags.at(tag::ImageLength), bits = page.tags.at(tag::BitsPerSample);
    // Bytes in a row, with whatever fills it up, taken from the data and not from the width.
    const int row = static_cast<int>(page.data.size()) / lines;
    // Starts at the second row, since the first may show the paper's edge. White is 0 in grey
    // pages as well, so ink is what lies above 128.
    const auto at = std::find_if(page.data.begin() + row, page.data.end(),
                                 [&](int ink) { return bits == 1 ? ink != 0 : ink > 128; });
    const int bytes = static_cast<int>(at - page.data.begin());
    // The leftmost dot is the highest bit of its byte: 0x10 has three white dots before the ink.
    const int dots = bits == 1 && at != page.data.end() ? std::countl_zero(*at) : 0;
    // With rows of 100 bytes and one bit a dot, byte 730 holding 0x10 gives x = 30 * 8 + 3 = 243
    // and y = 7. In grey, x is simply 30. A page without ink gives x = 0 and y = the number of
    // lines.
    return {bytes % row * 8 / bits + dots, bytes / row};
}

// All of the sheet is scanned for them, and neither side shows what lies behind the paper.
TEST_F(BitternFilter, AreasAndEdgesLieAsOnPagesThatNobodyStraightens) {
    constexpr int left = 211, top = 304, width = 400, lines = 600;
    Start("DT-L3171");
    for (const int orientation : {1, 2, 3, 4}) {
        const auto scan = [&](int deskew, int crop, bool hasArea) {
            // Clears the area and the filters of the scan before, which would otherwise stay set.
            host->driver.Send(message::ResetTags);
            Choose(orientation <= 2 ? ImageKind::Grey : ImageKind::Lineart, true);
            host->Set(tag::PageSize, "A5 - 148 x 210 mm");
            host->Set(tag::ScanOrientation, orientation);
            // Window 1 is the front and -1 the back; each gets the same area. Window 0 afterwards
            // makes the filter settings count for both.
            for (const int side : {1, -1}) {
                if (!hasArea) continue;
                host->Set(tag::Window, side);
                host->Set(tag::XPosition, left);
                host->Set(tag::YPosition, top);
                host->Set(tag::ImageWidth, width);
                host->Set(tag::ImageLength, lines);
            }
            host->Set(tag::Window, 0);
            host->Set(setting::Deskew, deskew);
            host->Set(setting::Crop, crop);
            PutPaper(WritePaper(orientation % 2 == 0));
            auto pages = host->ScanAll();
            EXPECT_EQ(pages.size(), 2u) << host->ErrorText(host->end);
            // The comparison below takes two pages by index, even after a scan that failed.
            pages.resize(2);
            return pages;
        };
        for (const bool hasArea : {true, false}) {
            // The yardstick: the same paper and area with neither filter on.
            const auto plain = scan(0, 0, hasArea);
            for (const auto& [deskew, crop] : {std::pair(1, 0), {0, 1}, {1, 1}}) {
                const auto pages = scan(deskew, crop, hasArea);
                for (int side = 0; side < 2; ++side) {
                    SCOPED_TRACE(testing::Message() << orientation << hasArea << deskew << crop << side);
                    const DeliveredPage &page = pages[side], &expected = plain[side];
                    EXPECT_NEAR(page.tags.at(tag::ImageWidth), expected.tags.at(tag::ImageWidth), 16);
                    EXPECT_NEAR(page.tags.at(tag::ImageLength), expected.tags.at(tag::ImageLength), 16);
                    if (crop && !hasArea) {
                        // 148 mm at 200 dots an inch are 1165 dots.
                        EXPECT_NEAR(page.tags.at(tag::ImageWidth), 1165, 2) << "all of the paper";
                    }
                    const auto [x, y] = FindInk(page);
                    const auto [expectedX, expectedY] = FindInk(expected);
                    // An area begins at given numbers, so its ink may move by one dot at most.
                    // Without an area the page's own edge may lie a little differently, hence 8.
                    EXPECT_NEAR(x, expectedX, hasArea ? 1 : 8);
                    EXPECT_NEAR(y, expectedY, hasArea ? 1 : 8);
                }
            }
        }
    }
}

TEST_F(BitternFilter, StraightenedPagesEndWithTheirPaper) {
    constexpr int lengthControl = 5084;
    Start("DT-L3171");
    Choose(ImageKind::Grey, false);
    host->Set(setting::Deskew, 1);
    host->Set(lengthControl, 1);
    // The sheet's length counts 1200 to the inch, so a sixth of it is the number of lines at 200
    // dots an inch.
    EXPECT_NEAR(ScanOne("cheque").tags.at(tag::ImageLength), sim::ReadStack("cheque").front().length / 6, 3);
}

// ---- Who does what must not show: the scanner in plain scans, the host in filtered ones

TEST_F(BitternFilter, PagesAreTheSameWhoeverMakesThem) {
    Start("DT-L3171");
    const struct {
        const char* name;
        ImageKind kind;
        std::vector<std::pair<int, int>> settings;
    } cases[] = {
        {"threshold", ImageKind::Lineart, {{tag::Brightness, 100}}},
        {"mirrored", ImageKind::Grey, {{setting::Mirror, 1}}},
        {"reversed", ImageKind::Lineart, {{setting::Reverse, 1}}},
        {"reversed colour", ImageKind::Colour, {{setting::Reverse, 1}}},
    };
    for (const auto& [name, kind, settings] : cases) {
        SCOPED_TRACE(name);
        Choose(kind, false);
        // These stay set for both scans; the reset at the end of the round clears them for the
        // next case.
        for (const auto& [tag, value] : settings) host->Set(tag, value);
        const DeliveredPage byScanner = ScanOne("letter");
        // Any filter moves the work to the host: IsMirroredByScanner, for one, is false as soon as
        // there are filters.
        host->Set(setting::BorderRemoval, 1);  // a filter that changes nothing here
        const DeliveredPage byHost = ScanOne("letter");
        EXPECT_EQ(byHost.tags.at(tag::BitsPerSample), byScanner.tags.at(tag::BitsPerSample));
        ASSERT_EQ(byHost.data.size(), byScanner.data.size());
        std::size_t different = 0;  // where a dot is exactly as light as the threshold
        for (std::size_t i = 0; i < byHost.data.size(); ++i) different += byHost.data[i] != byScanner.data[i];
        // Counts bytes, not dots. Only black and white pages may differ at all; grey and colour
        // have to match exactly.
        EXPECT_LE(different, kind == ImageKind::Lineart ? 200u : 0u);
        host->driver.Send(message::ResetTags);
    }
}

// Areas are those of the upright page, however its sheet goes through.
TEST_F(BitternFilter, AreasHaveTheirOwnTone) {
    constexpr int area = 1709, areas = 1711, left = 320, top = 300, width = 800, lines = 500;
    Start("DT-L3171");
    for (const int orientation : {1, 3, 4}) {
        SCOPED_TRACE(orientation);
        host->driver.Send(message::ResetTags);
        Choose(ImageKind::Lineart, true);
        host->Set(tag::PageSize, "A5 - 148 x 210 mm");
        host->Set(tag::ScanOrientation, orientation);
        // On for both scans, so the host makes both and only the area's brightness can tell them
        // apart.
        host->Set(setting::BorderRemoval, 1);
        const auto scan = [&] {
            PutPaper("letter");
            auto pages = host->ScanAll();
            EXPECT_EQ(pages.size(), 2u) << host->ErrorText(host->end);
            pages.resize(2);
            return pages;
        };
        const auto plain = scan();
        for (const int side : {1, -1}) {
            // The order matters: first the side, then how many areas it has, then which of them
            // the next settings are for. Setting the area back to 0 returns to the page.
            host->Set(tag::Window, side);
            host->Set(areas, 1);
            host->Set(area, 1);
            host->Set(tag::XPosition, left);
            host->Set(tag::YPosition, top);
            host->Set(tag::ImageWidth, width);
            host->Set(tag::ImageLength, lines);
            host->Set(tag::Brightness, 250);
            host->Set(area, 0);
        }
        host->Set(tag::Window, 0);
        host->Set(tag::PageSize, "A5 - 148 x 210 mm");  // whatever page is chosen behind them
        host->Set(area, 1);                             // looked at last; the page is scanned all the same
        const auto toned = scan();
        for (int i = 0; i < 2; ++i) {
            // Eight dots a byte, rounded up to whole bytes.
            const int row = (plain[i].tags.at(tag::ImageWidth) + 7) / 8;
            ASSERT_EQ(toned[i].data.size(), plain[i].data.size());
            int inside = 0, outside = 0;
            for (int at = 0; at < std::ssize(plain[i].data); ++at) {
                const int x = at % row, y = at / row;
                // x counts bytes here. The area covers bytes 40 to 139; byte 140 is let in too,
                // for a dot that falls just over the edge.
                const bool isInside = top <= y && y < top + lines && left / 8 <= x && x <= (left + width) / 8;
                (isInside ? inside : outside) += toned[i].data[at] != plain[i].data[at];
            }
            EXPECT_GT(inside, 50) << i;
            EXPECT_EQ(outside, 0) << i;
        }
    }
}

// The scanner has one depth for both sides, and only one of them could have the user's halftone.
TEST_F(BitternFilter, SidesMayNotDifferTooMuch) {
    constexpr int pattern = 1352;
    Start("DT-L3171");
    Choose(ImageKind::Lineart, true);
    host->Set(pattern, 100);
    host->Set(tag::Dither, "Error Diffusion");
    // Both sides have Error Diffusion by now; this changes the back alone.
    host->Set(tag::Window, -1);
    host->Set(tag::Dither, "User Downloaded");
    host->Set(tag::Window, 0);
    PutPaper("letter");
    EXPECT_EQ(host->ScanAll().size(), 0u);
    EXPECT_EQ(host->ErrorText(host->end), "The front side mode and back side mode is different.");
}

// ---- Curves and halftones of the user's own

std::string WriteTable(const char* name, const std::string& size, int values, int perLine,
                       int (*value)(int)) {
    std::string text = "Table\n" + size;
    // Each value brings the separator before it: a new line where a row begins, otherwise a space.
    // With 8 to a line, values 0 and 8 start lines; with 1 to a line, all do.
    for (int i = 0; i < values; ++i) text += (i % perLine ? " " : "\n") + std::to_string(value(i));
    const std::string path = std::string("C:\\") + name;
    // The driver gets the Windows path, the stream the Linux one. The stream is a temporary and
    // closes with this statement, so the file is complete before anyone loads it.
    std::ofstream(LinuxPath(path)) << text << '\n';
    return path;
}

class OwnTables : public BitternFilter {
  protected:
    static constexpr int image = 1037, ownCurve = 1;

    void Load(int button, const std::string& path) {
        // The answer has to be ready before the click, which asks for the file.
        user.chooseFile(path);
        Click(dialog_, button);
    }
    // Runs act while the inner dialog is open and dialog_ is its window, then confirms the outer
    // one. Load works only within act, because it clicks in dialog_.
    void InImageDialog(const std::function<void()>& act) {
        Open([&](HWND outer) {
            OpenInner(outer, image, [&](HWND dialog) {
                dialog_ = dialog;
                act();
            });
            Click(outer, IDOK);
        });
    }
    HWND dialog_ = 0;
};

// The scanner applies the one of grey pages, the host those of colour.
TEST_F(OwnTables, CurvesChangeLevels) {
    constexpr int gamma = 1295, curves = 1051, grey = 1070, colours[] = {1072, 1074, 1076};
    // Keeps both ends and darkens what lies between: 0 stays 0, 255 stays 255, and 128 becomes 64.
    // The plus makes it the plain function pointer that WriteTable takes.
    constexpr auto darker = +[](int light) { return light * light / 255; };
    const std::string file = WriteTable("darker.qxg", "256", 256, 1, darker);
    Start("DT-L3171");
    for (const ImageKind kind : {ImageKind::Grey, ImageKind::Colour}) {
        SCOPED_TRACE(static_cast<int>(kind));
        Choose(kind, false);
        host->Set(gamma, ownCurve);
        InImageDialog([&] {
            // Set before the click on the curves button, since that click opens the dialog this
            // answers.
            user.onDialog([&](HWND dialog) {
                // Load clicks in dialog_, so the curve dialog takes its place until the files are
                // loaded.
                const HWND outer = std::exchange(dialog_, dialog);
                Load(grey, file);
                for (const int colour : colours) Load(colour, file);
                Click(dialog, IDOK);
                dialog_ = outer;
            });
            Click(dialog_, curves);
        });
        std::vector<std::uint8_t> expected = Photograph("letter", SheetSide::Front, {.kind = kind});
        // Grey pages are stored with white as 0, so the curve works on the inverse: level 155 is
        // light 100, which becomes 39 and is stored as 216. Colour levels are light already: 100
        // becomes 39.
        for (std::uint8_t& level : expected)
            level = static_cast<std::uint8_t>(kind == ImageKind::Grey ? 255 - darker(255 - level)
                                                                      : darker(level));
        EXPECT_TRUE(ScanOne("letter").data == expected);
    }
}

TEST_F(OwnTables, DamagedOnesDontMatterUntilTheyAreUsed) {
    Start("DT-L3171");
    // A length of 3, where a whole curve in these tests has 256 values. No curve of the user's is
    // chosen below, so both kinds of page must still come out.
    for (const char* length : {"GammaDataM.Length", "GammaDataR.Length"})
        WritePrivateProfileString("bittern-Wendrel DT-L3171", length, "3", "damaged.ini");
    host->driver.Send(message::ReadSettings, 0, "damaged.ini");
    // Brings in the host's filter, so that its way of making pages is tried with the damaged
    // curves too.
    host->Set(setting::BorderRemoval, 1);
    for (const ImageKind kind : {ImageKind::Grey, ImageKind::Colour}) {
        Choose(kind, false);
        EXPECT_FALSE(ScanOne("letter").data.empty());
    }
}

TEST_F(OwnTables, HalftonesHaveToBeThere) {
    constexpr int load = 1069;
    Start("DT-L3171");
    Choose(ImageKind::Lineart, false);
    host->Set(tag::Dither, "User Downloaded");
    PutPaper("photo");
    EXPECT_EQ(host->ScanAll().size(), 0u);
    EXPECT_EQ(host->ErrorText(host->end), "Dither file is not downloaded.");
    // 64 different thresholds from 2 to 254 in even steps, so each level of grey gets its own
    // share of black dots.
    const std::string file = WriteTable("even.qxh", "8 8", 64, 8, [](int i) { return i * 4 + 2; });
    InImageDialog([&] { Load(load, file); });
    const auto page = ScanOne("photo").data;
    // Counts bytes that mix black and white dots, the mark of a halftone; a plain threshold would
    // leave most bytes all one or all the other.
    const auto dark = std::ranges::count_if(page, [](std::uint8_t dots) { return dots != 0 && dots != 255; });
    EXPECT_GT(dark, static_cast<long>(page.size() / 10));
}

}  // namespace
