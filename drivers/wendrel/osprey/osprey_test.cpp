// What the user gets of a stack of paper: colour pages in colour, the others in black and white, nothing of blank ones.
#include "drivers/wendrel/testing/fixture.h"
#include "platform/system/files.h"
#include "platform/system/module.h"
#include "sim/testing/drawn_sheet.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;

namespace setting {
constexpr int AutoColour = 5792, RemoveBlankPages = 5440, Crop = 5718, Deskew = 1110, JoinSides = 1811,
              Pictures = 1708, PicturesOfBack = 1707, ColourRatio = 5793, ControlSheets = 4192,
              Separators = 1447, ImprintText = 1411, CounterReset = 1816, Binding = 1806,
              ColourResolutionRate = 1805, ImprinterEnabled = 4197, DocumentStart = 1815, JobBegins = 1448,
              LengthControl = 5084, CropOption = 1812, BorderRemoval = 1796, JpegTransfer = 1813,
              Margin = 5316, Reverse = 1405, NextNumber = 1412, NumbersBeginAnew = 5370;
}

class Osprey : public Wendrel {
  protected:
    void SetUp() override {
        Wendrel::SetUp();
        Start("DT-R4826");
    }

    // "b" black and white, "g" grey, "c" colour
    static std::string Kinds(const std::vector<DeliveredPage>& pages) {
        std::string kinds;
        for (const DeliveredPage& page : pages)
            kinds += page.tags.at(tag::SamplesPerPixel) == 3 ? 'c'
                     : page.tags.at(tag::BitsPerSample) == 1 ? 'b'
                                                             : 'g';
        return kinds;
    }

    // Goes on behind sheets that were left out.
    int CountPages(const char* paper) {
        PutPaper(paper);
        int pages = 0;
        DeliveredPage page;
        for (bool isThere = host->Scan(page); isThere || host->end == error::ScanStopped;
             isThere = host->ScanNext(page))
            pages += isThere;
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
        return pages;
    }

    void ChooseAutoColour() {
        host->Set(setting::Pictures, 2);
        host->Set(setting::PicturesOfBack, 2);
        for (const int window : {1, -1}) {
            host->Set(tag::Window, window);
            host->Set(tag::SamplesPerPixel, 3);
            host->Set(tag::BitsPerSample, 8);
        }
        host->Set(tag::Window, 0);
        host->Set(setting::AutoColour, 1);
        const Rational aTwentieth{1, 20};  // a letter's coloured head doesn't count
        host->driver.Send(message::SetRational, setting::ColourRatio, &aTwentieth);
    }
};

TEST_F(Osprey, KeepsColourPagesAndLeavesBlankOnesOut) {
    ChooseAutoColour();
    host->Set(tag::ScanType, 4);
    host->Set(setting::RemoveBlankPages, 1);
    host->Set(tag::ScanAhead, 1);
    PutPaper("letter, blank, photo, barcode:4711");
    const auto pages = host->ScanAll();
    EXPECT_EQ(Kinds(pages), "bbcb");
    std::vector<LONG> windows;  // as with two pictures of each side
    for (const DeliveredPage& page : pages) windows.push_back(page.tags.at(tag::Window));
    EXPECT_THAT(windows, testing::ElementsAre(2, -2, 0, 2));
    EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
    EXPECT_THAT(ReadWholeFile("C:\\Windows\\orrinlt\\Wendrel DT-R4826\\-R4826_OSKA_SkipLog.txt").value_or(""),
                testing::HasSubstr("  2 Page - Front\n  2 Page - Back\n  3 Page - Back\n  4 Page - Back\n"));

    PutPaper("blank*3");
    EXPECT_EQ(Kinds(host->ScanAll()), "");
    EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
}

TEST_F(Osprey, WhatIsWrittenInPencilOrColouredInkIsntBlank) {
    for (const ImageKind kind : {ImageKind::Grey, ImageKind::Colour}) {
        Choose(kind, true);
        host->Set(tag::ScanAhead, 1);
        host->Set(setting::RemoveBlankPages, 1);
        PutPaper("blank, written");
        EXPECT_EQ(host->ScanAll().size(), 2u) << host->ErrorText(host->end);
    }
}

// A few millimetres below the edge.
TEST_F(Osprey, AnEndorsedChequeIsntBlank) {
    constexpr const char* path = "C:\\endorsed.png";
    constexpr int width = 1800, lines = 825;  // 300 dpi
    sim::DrawSheet(path, width, lines, [](cairo_t* cheque) {
        cairo_set_font_size(cheque, 45);
        cairo_move_to(cheque, 60, 60);
        cairo_show_text(cheque, "For deposit only to the account of the payee");
    });

    Choose(ImageKind::Grey, false);
    host->Set(setting::RemoveBlankPages, 1);
    EXPECT_EQ(CountPages(path), 1);
}

TEST_F(Osprey, AutoColourKeepsWhatBlackAndWhiteWouldLose) {
    ChooseAutoColour();
    PutPaper("letter, written");  // in pencil
    EXPECT_EQ(Kinds(host->ScanAll()), "bc") << host->ErrorText(host->end);
}

TEST_F(Osprey, PagesThatMayBecomeBlackAndWhiteComeAsTheyAre) {
    std::vector<std::vector<std::uint8_t>> pages;
    for (const int jpeg : {0, 1}) {
        host->driver.Send(message::ResetTags);
        Choose(ImageKind::Colour, false);
        host->Set(setting::JpegTransfer, jpeg);
        ChooseAutoColour();
        PutPaper("letter");
        for (DeliveredPage& page : host->ScanAll()) pages.push_back(page.data);
    }
    ASSERT_EQ(pages.size(), 2u) << host->ErrorText(host->end);
    EXPECT_TRUE(pages[0] == pages[1]);
}

TEST_F(Osprey, PagesTellHowTheyAreCoded) {
    Choose(ImageKind::Lineart, false);
    host->Set(tag::Compression, compression::Group3);
    host->Set(tag::Group3Options, 1);
    for (const int linesInTwoDimensions : {0, 4}) {
        host->Set(tag::KFactor, linesInTwoDimensions);
        PutPaper("letter");
        const auto pages = host->ScanAll();
        ASSERT_EQ(pages.size(), 1u) << host->ErrorText(host->end);
        EXPECT_EQ(pages[0].tags.at(tag::Group3Options), linesInTwoDimensions > 0);
    }
}

TEST_F(Osprey, ColourPagesMayBeCoarser) {
    ChooseAutoColour();
    for (const int times : {2, 4}) {  // 100 dpi, and that is the coarsest
        SCOPED_TRACE(times);
        host->Set(setting::ColourResolutionRate, times);
        PutPaper("photo, letter");
        const auto pages = host->ScanAll();
        ASSERT_EQ(Kinds(pages), "cb") << host->ErrorText(host->end);
        EXPECT_EQ(pages[0].tags.at(tag::ImageLength) * 2, pages[1].tags.at(tag::ImageLength));
        EXPECT_EQ(pages[0].data.size(), static_cast<std::size_t>(pages[0].tags.at(tag::ImageLength) *
                                                                 pages[0].tags.at(tag::ImageWidth) * 3));
    }
}

TEST_F(Osprey, TurnsTheBacksOfCalendars) {
    constexpr int calendar = 1;
    Choose(ImageKind::Grey, true);
    host->Set(setting::Binding, calendar);
    PutPaper("letter");
    const auto pages = host->ScanAll();
    ASSERT_EQ(pages.size(), 2u) << host->ErrorText(host->end);
    auto back = Photograph("letter", SheetSide::Back, {.kind = ImageKind::Grey});
    std::ranges::reverse(back);
    EXPECT_TRUE(pages[1].data == back);
}

TEST_F(Osprey, MakesCrookedSheetsUpright) {
    Choose(ImageKind::Grey, true);
    host->Set(setting::Deskew, 1);
    enum { No, ToThePaper, AtThePageSize };
    for (const int crops : {No, ToThePaper, AtThePageSize}) {
        SCOPED_TRACE(crops);
        host->Set(setting::Crop, crops != No);
        host->Set(setting::CropOption, crops == AtThePageSize);
        PutPaper("skewed, cheque");
        const auto pages = host->ScanAll();
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
        ASSERT_EQ(pages.size(), 4u);
        for (int i = 0; i < 2; ++i) {
            const int width = pages[i].tags.at(tag::ImageWidth);
            const SheetSide side = i ? SheetSide::Back : SheetSide::Front;
            const auto upright = Photograph("letter", side, {.width = width * 6, .kind = ImageKind::Grey});
            const auto crooked = Photograph("skewed", side, {.width = width * 6, .kind = ImageKind::Grey});
            EXPECT_NEAR(width, 1700, 8);
            EXPECT_NEAR(pages[i].tags.at(tag::ImageLength), 2200, 8);
            EXPECT_LT(Difference(pages[i].data, upright, width), Difference(crooked, upright, width) / 2);
        }
        const sim::Sheet cheque = sim::ReadStack("cheque").front();
        EXPECT_NEAR(pages[2].tags.at(tag::ImageWidth), crops == ToThePaper ? cheque.width / 6 : 1700, 8);
        EXPECT_NEAR(pages[2].tags.at(tag::ImageLength), crops == ToThePaper ? cheque.length / 6 : 2200, 8);
    }
}

TEST_F(Osprey, CroppedSheetsOfAllSizesAreFedAhead) {
    constexpr int detectSize = 1403;
    for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
        SCOPED_TRACE(static_cast<int>(kind));
        Choose(kind, false);
        host->Set(tag::PageSize, "A5 - 148 x 210 mm");
        host->Set(tag::ScanAhead, 1);
        host->Set(detectSize, 1);
        host->Set(setting::Crop, 1);
        const std::string paper = "cheque, poster, letter";
        PutPaper(paper);
        scanner->SetCounter(0);
        DeliveredPage page;
        bool isThere = host->Scan(page);
        EXPECT_GT(scanner->GetCounter(), 1) << "the second sheet waited for the first page's end";
        for (const sim::Sheet& sheet : sim::ReadStack(paper)) {
            ASSERT_TRUE(isThere) << host->ErrorText(host->end);
            EXPECT_NEAR(page.tags.at(tag::ImageWidth), sheet.width / 6, 8);
            EXPECT_NEAR(page.tags.at(tag::ImageLength), sheet.length / 6, 8);
            isThere = host->ScanNext(page);
        }
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
    }
}

// In one bit nobody can tell a dark picture from what lies behind the paper.
TEST_F(Osprey, DarkPagesStayWhole) {
    constexpr int automatic = 32512, whichThreshold = 4165;
    const sim::Sheet photo = sim::ReadStack("photo").front();
    Choose(ImageKind::Lineart, false);
    host->Set(setting::Crop, 1);
    for (const int isAutomatic : {0, 1}) {
        host->Set(automatic, isAutomatic);
        host->Set(whichThreshold, 0);
        PutPaper("photo");
        const auto pages = host->ScanAll();
        ASSERT_EQ(pages.size(), 1u) << host->ErrorText(host->end);
        EXPECT_NEAR(pages[0].tags.at(tag::ImageWidth), photo.width / 6, 8);
        EXPECT_NEAR(pages[0].tags.at(tag::ImageLength), photo.length / 6, 8);
        EXPECT_GT(std::ranges::count(pages[0].data, 0xFF), std::ssize(pages[0].data) / 2) << isAutomatic;
    }
}

TEST_F(Osprey, AreasWaitWhileAllOfThePageIsScanned) {
    constexpr LONG lines = 600;
    Choose(ImageKind::Grey, false);
    const LONG whole = host->Get(tag::ImageLength);
    host->Set(tag::ImageLength, lines);
    host->Set(setting::Deskew, 1);
    EXPECT_EQ(host->Get(tag::ImageLength), whole);
    host->Set(setting::Deskew, 0);
    EXPECT_EQ(host->Get(tag::ImageLength), lines);
}

// An area is for both sides, until one of them gets its own.
TEST_F(Osprey, SidesHaveTheAreasThatTheirSettingsSay) {
    constexpr int dot = 6;
    struct Area {
        LONG left, top, width, lines;
    };
    const auto choose = [&](LONG window, const Area& area) {
        host->Set(tag::Window, window);
        host->Set(tag::XPosition, area.left);
        host->Set(tag::YPosition, area.top);
        host->Set(tag::ImageWidth, area.width);
        host->Set(tag::ImageLength, area.lines);
        host->Set(tag::Window, 0);
    };
    const auto expect = [&](const Area& front, const Area& back) {
        PutPaper("letter");
        const auto pages = host->ScanAll();
        ASSERT_EQ(pages.size(), 2u) << host->ErrorText(host->end);
        for (const auto& [page, area, side] :
             {std::tuple(&pages[0], front, SheetSide::Front), {&pages[1], back, SheetSide::Back}}) {
            EXPECT_TRUE(page->data == Photograph("letter", side,
                                                 {.left = static_cast<int>(area.left) * dot,
                                                  .top = static_cast<int>(area.top) * dot,
                                                  .width = static_cast<int>(area.width) * dot,
                                                  .length = static_cast<int>(area.lines) * dot,
                                                  .kind = ImageKind::Grey}))
                << area.width;
        }
    };
    constexpr Area all{160, 100, 800, 600}, ofBack{320, 200, 400, 560};
    Choose(ImageKind::Grey, true);
    choose(0, all);
    expect(all, all);
    choose(-1, ofBack);
    expect(all, ofBack);
    choose(0, all);
    expect(all, all);
}

// Beside or above each other, and the back is the second page or the first.
TEST_F(Osprey, JoinsBothSides) {
    constexpr std::size_t width = 1696;
    enum { FrontBesideBack, BackBesideFront, FrontAboveBack, BackAboveFront };
    const auto front = Photograph("letter", SheetSide::Front, {.kind = ImageKind::Grey});
    const auto back = Photograph("letter", SheetSide::Back, {.kind = ImageKind::Grey});
    const auto placed = [&](int kind) {
        const bool isBackFirst = kind == BackBesideFront || kind == BackAboveFront;
        const auto &first = isBackFirst ? back : front, &second = isBackFirst ? front : back;
        std::vector<std::uint8_t> both;
        const std::size_t step = kind >= FrontAboveBack ? first.size() : width;
        for (std::size_t at = 0; at < first.size(); at += step)
            for (const auto* side : {&first, &second})
                both.insert(both.end(), side->begin() + at, side->begin() + at + step);
        return both;
    };
    for (int kind = FrontBesideBack; kind <= BackAboveFront; ++kind) {
        SCOPED_TRACE(kind);
        Choose(ImageKind::Grey, false);
        host->Set(setting::JoinSides, 1);
        Open([&](HWND dialog) {
            constexpr int pictures[] = {1115, 1116, 1117, 1118};
            Click(dialog, pictures[kind]);
            Click(dialog, IDOK);
        });
        PutPaper("letter, form");
        const auto pages = host->ScanAll();
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
        ASSERT_EQ(pages.size(), 2u);
        EXPECT_TRUE(pages[0].data == placed(kind));
    }
    Choose(ImageKind::Grey, true);
    for (const int joins : {1, 0}) host->Set(setting::JoinSides, joins);
    EXPECT_EQ(host->Get(tag::ScanType), 4) << "as before";
    host->Set(setting::JoinSides, 1);
    PutPaper("letter");
    scanner->UnplugAfter(front.size() * 3 / 2);
    EXPECT_THAT(host->ScanAll(), testing::IsEmpty()) << "a front without its back";
    scanner->PlugIn();
}

// A sheet that goes through sideways has its back the other way up; both are delivered upright.
TEST_F(Osprey, JoinsSidesThatLieSideways) {
    const auto scan = [&] {
        PutPaper("form");
        const auto pages = host->ScanAll();
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
        return pages;
    };
    for (const int orientation : {2, 3, 4}) {
        SCOPED_TRACE(orientation);
        host->driver.Send(message::ResetTags);
        Choose(ImageKind::Grey, true);
        host->Set(tag::PageSize, "A6 - 105 x 148 mm");
        host->Set(tag::ScanOrientation, orientation);
        const auto sides = scan();
        ASSERT_EQ(sides.size(), 2u);
        host->Set(tag::ScanType, 3);
        host->Set(setting::JoinSides, 1);
        const auto joined = scan();
        ASSERT_EQ(joined.size(), 1u);
        const auto width = static_cast<std::size_t>(sides[0].tags.at(tag::ImageWidth));
        std::vector<std::uint8_t> expected;
        for (std::size_t at = 0; at < sides[0].data.size(); at += width)
            for (const DeliveredPage& side : sides)
                expected.insert(expected.end(), side.data.begin() + at, side.data.begin() + at + width);
        EXPECT_EQ(joined[0].data.size(), expected.size());
        EXPECT_TRUE(joined[0].data == expected);
    }
}

// The first of each side in colour and coarser than the second, which is black and white.
TEST_F(Osprey, TakesTwoPictures) {
    host->Set(setting::Pictures, 2);
    host->Set(setting::PicturesOfBack, 2);
    Choose(ImageKind::Colour, true);
    for (const int window : {2, -2}) {
        host->Set(tag::Window, window);
        host->Set(tag::Emphasis, 0);
    }
    PutPaper("letter");
    const auto pages = host->ScanAll();
    EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
    EXPECT_EQ(Kinds(pages), "cbcb");
    EXPECT_TRUE(pages[1].data == Photograph("letter", SheetSide::Front, {}));
    EXPECT_TRUE(pages[3].data == Photograph("letter", SheetSide::Back, {}));
}

// An application counts them, a user ticks them.
TEST_F(Osprey, PartsHaveTheirOwnTone) {
    constexpr int part = 1709, parts = 1711, left = 320, top = 300, width = 800, lines = 500;
    const auto plain = Photograph("letter", SheetSide::Front, {});
    for (const bool byNumber : {true, false}) {
        SCOPED_TRACE(byNumber);
        host->driver.Send(message::ResetTags);
        Choose(ImageKind::Lineart, false);
        host->Set(tag::Window, 1);
        host->Set(parts, byNumber);
        host->Set(part, 1);
        host->Set(tag::XPosition, left);
        host->Set(tag::YPosition, top);
        host->Set(tag::ImageWidth, width);
        host->Set(tag::ImageLength, lines);
        host->Set(tag::Dither, "Bayer Dither 64");
        host->Set(part, 0);
        host->Set(tag::Window, 0);
        if (!byNumber)
            Open([&](HWND dialog) {
                constexpr int editParts = 1141, usePart = 1404;
                OpenInner(dialog, editParts, [&](HWND inner) { Click(inner, usePart); });
                Click(dialog, IDOK);
            });
        PutPaper("letter");
        const auto pages = host->ScanAll();
        ASSERT_EQ(pages.size(), 1u) << host->ErrorText(host->end);
        const auto& page = pages.front().data;
        ASSERT_EQ(page.size(), plain.size());
        constexpr int row = 1696 / 8;
        int inside = 0, outside = 0;
        for (int y = 0; y < 2200; ++y)
            for (int x = 0; x < row; ++x) {
                const bool isInside = top <= y && y < top + lines && left / 8 <= x && x < (left + width) / 8;
                (isInside ? inside : outside) += page[y * row + x] != plain[y * row + x];
            }
        EXPECT_GT(inside, 100);
        EXPECT_EQ(outside, 0);
    }
    host->Set(tag::YPosition, top + lines);  // the part lies above the page
    host->Set(tag::ImageLength, 2 * lines);
    std::array<std::vector<DeliveredPage>, 2> scans;
    for (const int count : {0, 1}) {
        host->Set(parts, count);
        PutPaper("letter");
        scans[count] = host->ScanAll();
        ASSERT_EQ(scans[count].size(), 1u) << host->ErrorText(host->end);
    }
    EXPECT_TRUE(scans[0][0].data == scans[1][0].data);
}

// What pages tell of themselves is no order for the next ones.
TEST_F(Osprey, ScanningLeavesTheSettingsAlone) {
    constexpr int jpegTransfer = 1813, lengthControl = 5084;
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"plain", [] {}},
        {"compressed", [&] { host->Set(tag::Compression, compression::Group4); }},
        {"as for a fax",
         [&] { host->Set(tag::Compression, compression::Group3), host->Set(tag::Group3Options, 1); }},
        {"filtered",
         [&] { host->Set(tag::Compression, compression::Group4), host->Set(setting::Deskew, 1); }},
        {"grey", [&] { Choose(ImageKind::Grey, true), host->Set(setting::Crop, 1); }},
        {"JPEG", [&] { Choose(ImageKind::Colour, true), host->Set(tag::Compression, compression::Jpeg); }},
        {"JPEG that ends", [&] { Choose(ImageKind::Colour, true), host->Set(jpegTransfer, 1); }},
        {"JPEG that is cropped",
         [&] { Choose(ImageKind::Colour, true), host->Set(jpegTransfer, 1), host->Set(setting::Crop, 1); }},
        {"as long as the paper", [&] { host->Set(lengthControl, 1); }},
        {"joined", [&] { Choose(ImageKind::Grey, false), host->Set(setting::JoinSides, 1); }},
        {"found out", [&] { ChooseAutoColour(), host->Set(tag::ScanType, 4); }},
    };
    const auto settings = [&] {
        constexpr char file[] = "C:\\settings.ini";
        DeleteFile(file);
        host->driver.Send(message::WriteSettings, 0, file);
        return ReadWholeFile(file).value_or("");
    };
    for (const auto& [name, choose] : cases) {
        SCOPED_TRACE(name);
        host->driver.Send(message::ResetTags);
        choose();
        const std::string before = settings();
        PutPaper("letter, photo");
        host->ScanAll();
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
        EXPECT_EQ(settings(), before);
    }
}

// ---- Control sheets

TEST_F(Osprey, FollowsControlSheets) {
    constexpr int obey = 1, leaveOut = 2;
    Choose(ImageKind::Lineart, false);
    host->Set(tag::ScanAhead, 1);
    const auto front = Photograph("letter", SheetSide::Front, {}),
               back = Photograph("letter", SheetSide::Back, {});
    const auto sides = [&](const char* paper) {  // "c": of a control sheet
        PutPaper(paper);
        std::string sides;
        for (const DeliveredPage& page : host->ScanAll())
            sides += page.data == front ? 'f' : page.data == back ? 'b' : 'c';
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
        return sides;
    };
    host->Set(setting::ControlSheets, obey);
    EXPECT_EQ(sides("letter, patch:2, letter, patch:1, letter"), "fcfbccf");
    EXPECT_EQ(host->Get(tag::ScanType), 3) << "the user's own sides";
    host->Set(setting::ControlSheets, leaveOut);
    EXPECT_EQ(sides("letter, patch:2, letter, patch:1, letter"), "ffbf");
    EXPECT_THAT(ReadWholeFile("C:\\Windows\\orrinlt\\Wendrel DT-R4826\\-R4826_OSKA_SkipLog.txt").value_or(""),
                testing::HasSubstr("  2 Page - Front\n  4 Page - Front\n  4 Page - Back\n"));
    EXPECT_EQ(sides("letter, patch:4, letter"), "fc") << "with a halftone";
    EXPECT_EQ(host->Get(1800), 0);
    host->Set(setting::Separators, 1);  // with Deskew the computer looks for them
    for (const int filter : {setting::BorderRemoval, setting::Deskew}) {
        host->Set(filter, 1);
        EXPECT_EQ(sides("letter, patch:2, letter, patch:1, letter").size(), 4u) << filter;
        host->Set(filter, 0);
    }
    host->Set(setting::Separators, 0);

    host->Set(tag::Dither, "None");
    for (const int mostPages : {1, 4}) {
        host->Set(tag::ScanAheadMaxPages, mostPages);
        EXPECT_EQ(sides("letter, patch:2, letter*3"), "ffbfbfb") << mostPages << " pages at a time";
    }
    host->Set(setting::ControlSheets, obey);
    host->Set(tag::ScanAheadMaxPages, 2);
    EXPECT_EQ(sides("letter, patch:2, letter*2"), "fcfbfb") << "the last of a scan holds for the next one";
    host->Set(setting::ControlSheets, leaveOut);
    host->Set(tag::ScanAheadMaxPages, 0);
    host->Set(setting::JoinSides, 1);
    EXPECT_EQ(sides("letter, patch:1, letter*2"), "cff") << "one page of both sides";
}

// Where the scanner sends shades, it's for the computer to follow them.
TEST_F(Osprey, ControlSheetsChangeHalftones) {
    constexpr int leaveOut = 2;
    const auto scan = [&](const char* paper) {
        PutPaper(paper);
        const auto pages = host->ScanAll();
        EXPECT_EQ(pages.size(), 1u) << paper << ": " << host->ErrorText(host->end);
        return pages.empty() ? std::vector<std::uint8_t>() : pages.back().data;
    };
    Choose(ImageKind::Lineart, false);
    host->Set(tag::ScanAhead, 1);
    host->Set(setting::BorderRemoval, 1);
    host->Set(setting::ControlSheets, leaveOut);
    const auto plain = scan("photo");
    host->Set(tag::Dither, "Bayer Dither 64");
    const auto halftone = scan("photo");
    EXPECT_TRUE(plain != halftone);
    EXPECT_TRUE(scan("patch:3, photo") == plain);
    host->Set(tag::Dither, "None");
    EXPECT_TRUE(scan("patch:4, photo") == halftone);
}

// ---- Separator sheets

TEST_F(Osprey, SeparatorsAreSeenByScannerAndComputer) {
    constexpr int mark = 1, leaveOut = 2, markAndEnd = 3;
    constexpr char paper[] = "letter, patch:T, letter*2";
    Choose(ImageKind::Colour, true);
    host->Set(tag::ScanAhead, 1);
    host->Set(setting::ImprinterEnabled, 1);
    host->Set(setting::ImprintText, "#");
    host->Set(setting::NumbersBeginAnew, LONG{0});
    for (const int deskew : {0, 1}) {
        SCOPED_TRACE(deskew);
        host->Set(setting::Deskew, deskew);
        host->Set(setting::Separators, mark);
        EXPECT_EQ(CountPages(paper), 8);
        host->Set(setting::Separators, leaveOut);
        scanner->GiveAtMost(50'001);  // which ends within a line
        EXPECT_EQ(CountPages(paper), 6);
        scanner->GiveAtMost(SIZE_MAX);

        host->Set(setting::Separators, markAndEnd);
        host->Set(setting::NextNumber, 1);
        PutPaper(paper);
        DeliveredPage page;
        ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
        for (int i = 1; i < 4; ++i) EXPECT_TRUE(host->ScanNext(page)) << i;
        host->driver.Send(message::Flush);
        EXPECT_EQ(scanner->SheetsLeft(), 2u) << "for the next job";
        EXPECT_EQ(host->Get(setting::NextNumber), 3) << "which goes on with it";
    }
}

// However the pages are made.
TEST_F(Osprey, SeparatorsBeginJobs) {
    enum { Mark = 1, LeaveOut, Stop };
    const struct {
        const char* paper;
        int separators;
        std::map<int, int> settings;
        const char* jobs;
    } cases[] = {
        {"letter, patch:T, blank, form, letter", Mark, {{setting::RemoveBlankPages, 1}}, "..|."},
        {"letter, patch:T, photo, letter", Mark, {{setting::JoinSides, 1}}, "..|."},
        {"form, patch:T*2, form, form, patch:T", LeaveOut, {{setting::LengthControl, 1}}, "..."},
        {"letter, patch:T, letter",
         LeaveOut,
         {{setting::Margin, 1}, {setting::Reverse, 1}, {tag::Compression, 4}},
         ".."},
        {"letter, patch:3, letter",
         LeaveOut,
         {{setting::Crop, 1}, {tag::ScanOrientation, 3}},
         ".."},  // T upside down
        {"letter, patch:T, letter", Stop, {{setting::Margin, 1}, {tag::ScanOrientation, 3}}, ".|"},
    };
    for (const auto& [paper, separators, settings, expected] : cases) {
        SCOPED_TRACE(paper);
        host->driver.Send(message::ResetTags);
        host->Set(tag::ScanAhead, 1);
        host->Set(setting::Separators, separators);
        for (const auto& [number, value] : settings) host->Set(number, value);
        PutPaper(paper);
        std::string jobs;
        DeliveredPage page;
        for (bool isThere = host->Scan(page); isThere || host->end == error::ScanStopped;
             isThere = host->ScanNext(page))
            if (isThere) jobs += page.tags.contains(setting::JobBegins) ? '|' : '.';
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
        EXPECT_EQ(jobs, expected);
    }
}

// ---- Counter of the imprinter

TEST_F(Osprey, CounterBeginsAnewBehindCertainSheets) {
    ASSERT_GE(FindExport<HRESULT()>(LoadLibrary("processing.dll"), "DllRegisterServer")(), 0);
    constexpr int anyPatch = 8, patchT = 11, separator = 12, droppedSeparator = 13, calendar = 1,
                  leaveOut = 2;
    Choose(ImageKind::Lineart, true);
    host->Set(setting::Binding, calendar);  // T reads as 3 on backs that lie upside down
    host->Set(tag::ScanAhead, 1);
    host->Set(setting::ImprinterEnabled, 1);
    host->Set(setting::ImprintText, "No. #");
    int document = 1;
    for (const int when : {anyPatch, patchT, separator, droppedSeparator}) {
        SCOPED_TRACE(when);
        host->Set(setting::CounterReset, when);
        host->Set(setting::ControlSheets, when == anyPatch ? leaveOut : LONG{0});
        host->Set(setting::NextNumber, 41);
        host->Set(setting::Separators, when < separator ? 0 : when - separator + 1);
        const char* paper = when == anyPatch ? "letter*2, patch:2, letter" : "letter*2, patch:T, letter";
        EXPECT_EQ(CountPages(paper), when == droppedSeparator || when == anyPatch ? 6 : 8);
        EXPECT_EQ(host->Get(setting::DocumentStart), ++document);
        EXPECT_EQ(host->Get(setting::NextNumber), 1);
    }
    std::vector<std::string> prints;
    for (int batch = 0; batch < 4; ++batch)
        for (const char* number : {"41", "42", "43", " 1"})
            prints.push_back(std::string("behind: No.      ") + number);
    EXPECT_EQ(scanner->Printed(), prints);
}

TEST_F(Osprey, LimitedBatchesAreFull) {
    Choose(ImageKind::Lineart, true);
    host->Set(tag::ScanAhead, 1);
    host->Set(tag::ScanAheadMaxPages, 5);
    host->Set(setting::ControlSheets, 2);
    PutPaper("letter, patch:4, letter*8");
    DeliveredPage page;
    ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
    for (int i = 1; i < 6; ++i) EXPECT_TRUE(host->ScanNext(page)) << i;
    EXPECT_EQ(scanner->SheetsLeft(), 6u);
    EXPECT_TRUE(host->ScanNext(page));
}

TEST_F(Osprey, PicturesThatNeverEndDontFillTheMemory) {
    Choose(ImageKind::Grey, false);
    for (const int looksAhead : {setting::LengthControl, setting::Crop, setting::Separators}) {
        SCOPED_TRACE(looksAhead);
        host->Set(looksAhead, 1);
        PutPaper("letter");
        scanner->NeverEnd();
        EXPECT_EQ(host->ScanAll().size(), 0u);
        EXPECT_EQ(host->end, error::ScannerFault) << host->ErrorText(host->end);
        scanner->PlugIn();
    }
}

// Nobody sees a page's edges there, so its print tells how it lies.
TEST_F(Osprey, MakesCrookedPrintUprightBeforeWhiteRollers) {
    TearDown();
    Start("white rollers");
    for (const int deskew : {1, 3}) {
        Choose(ImageKind::Grey, true);
        host->Set(setting::Deskew, deskew);
        host->Set(setting::RemoveBlankPages, deskew != 1);  // which looks for paper
        PutPaper("skewed");
        const auto pages = host->ScanAll();
        ASSERT_EQ(pages.size(), 2u) << host->ErrorText(host->end);
        const int width = pages[0].tags.at(tag::ImageWidth);
        const auto upright =
            Photograph("letter", SheetSide::Front, {.width = width * 6, .kind = ImageKind::Grey});
        const auto crooked =
            Photograph("skewed", SheetSide::Front, {.width = width * 6, .kind = ImageKind::Grey});
        EXPECT_LT(Difference(pages[0].data, upright, width), Difference(crooked, upright, width) / 2);
        EXPECT_EQ(pages[0].data.size(), upright.size());
        for (const DeliveredPage& page : pages)
            EXPECT_LT(std::max(page.data.front(), page.data.back()), 10) << "white corners, counted as ink";
    }
}

TEST_F(Osprey, LearnsThePagesLength) {
    Choose(ImageKind::Colour, true);
    host->Set(setting::LengthControl, 1);
    PutPaper("cheque");
    const auto pages = host->ScanAll();
    ASSERT_EQ(pages.size(), 2u) << host->ErrorText(host->end);
    const LONG lines = sim::ReadStack("cheque").front().length * resolution / 1200;
    for (const DeliveredPage& page : pages) {
        EXPECT_EQ(page.tags.at(tag::ImageLength), lines);
        EXPECT_EQ(page.data.size(), static_cast<std::size_t>(lines) * 1696 * 3);
    }
    host->Set(setting::Deskew, 1);
    PutPaper("cheque");
    for (const DeliveredPage& page : host->ScanAll()) EXPECT_NEAR(page.tags.at(tag::ImageLength), lines, 2);
}

}  // namespace
