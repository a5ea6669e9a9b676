/*
 * Runs the whole driver against a simulated scanner, from the settings of an application to the
 * pages that it gets. A test sets tags through host, lays named sheets into the feeder with
 * PutPaper, scans, and compares pages, imprints, pockets or errors with what the simulated paper
 * should give. Settings stay for the rest of a test, and the lists from Pockets and Printed grow
 * with each scan, so later steps build on earlier ones. What is written to setscan.ini is taken
 * back with a null value where it would disturb what follows.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <future>
#include <set>

#include "drivers/brisca/plover/testing/fixture.h"
#include "kit/device/device_claim.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "sim/testing/photograph.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Values of tag::ScanType. With both sides a sheet gives two pages, the front first unless the
// order is reversed.
constexpr int frontOnly = 3, bothSides = 4;

std::string Cheque(int number) {
    // The two zeros are fixed, so a number of four digits stands as six in the line: 4711 gives
    // "<004711<". The spaces are on the paper only; the driver delivers the line without them.
    return "cheque:<00" + std::to_string(number) + "< :12345678: 0815997<";
}

std::vector<std::uint8_t> Seen(const std::string& sheet, SheetSide side, const sim::Window& window) {
    // The expected picture is taken from the same simulated paper and brought into the form in
    // which a driver delivers it, so that whole pages can be compared byte by byte.
    return AsDelivered(sim::Photograph(sheet, side, window));
}

TEST_F(Plover, DeliversWhatACameraOverThePaperSees) {
    constexpr int resolution = 200;
    host.Set(tag::XResolution, resolution);
    for (const int sides : {frontOnly, bothSides}) {
        for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
            host.Set(tag::ScanType, sides);
            host.SetKind(kind);
            // Megabytes that wait in memory; what is beyond waits in a file.
            WritePrivateProfileString("plover", "BufferSize", kind == ImageKind::Colour ? "0" : nullptr,
                                      "setscan.ini");
            PutPaper("cheque*2");
            const auto pages = host.ScanAll();
            EXPECT_EQ(host.end, error::NoPage) << host.ErrorText(host.end);
            // Two cheques, so four pages with backs and two without. The assertion stops the test
            // here, since the loop below would compare the wrong pages.
            ASSERT_EQ(pages.size(), sides == bothSides ? 4u : 2u);
            for (std::size_t i = 0; i < pages.size(); ++i) {
                // With both sides the pages alternate, so the odd ones are backs.
                const bool isBack = sides == bothSides && i % 2;
                EXPECT_TRUE(pages[i].data == Seen("cheque", isBack ? SheetSide::Back : SheetSide::Front,
                                                  {.xResolution = resolution,
                                                   .yResolution = resolution,
                                                   .width = 7417,
                                                   .length = 3307,
                                                   .kind = kind}))
                    << sides << ' ' << static_cast<int>(kind) << ' ' << i;
            }
        }
    }
}

TEST_F(Plover, SidesHaveAreasOfTheirOwn) {
    // At 100 dots per inch a dot is 12 units of 1/1200 inch.
    constexpr int backsComeFirst = 1797, hasMargin = 5316, margin = 5317, unitsPerDot = 12;
    host.Set(tag::ScanType, bothSides);
    host.SetKind(ImageKind::Grey);
    host.Set(tag::XResolution, 100);
    // From here to the next change of tag::Window the settings are those of the back alone. The
    // front keeps the full page.
    host.Set(tag::Window, -1);
    for (const auto& [id, value] : {std::pair(tag::XPosition, 20),
                                    {tag::YPosition, 30},
                                    {tag::ImageWidth, 300},
                                    {tag::ImageLength, 200}})
        host.Set(id, value);
    host.Set(tag::Window, 0);
    // The margin is set as 3 mm, which at 100 dots per inch is 11.8 dots and is cut to 11.
    for (const int around : {0, 11}) {  // dots
        host.Set(hasMargin, around != 0);
        host.Set(margin, 3);
        const auto seen = [&](SheetSide side, int left, int top, int width, int lines) {
            return Seen("cheque", side,
                        {.xResolution = 100,
                         .yResolution = 100,
                         .left = (left - around) * unitsPerDot,
                         .top = (top - around) * unitsPerDot,
                         .width = (width + 2 * around) * unitsPerDot,
                         .length = (lines + 2 * around) * unitsPerDot,
                         .kind = ImageKind::Grey});
        };
        // The front is the whole default page: 15.7 by 7.0 cm at 100 dots per inch make 618 by 275
        // dots.
        const auto front = seen(SheetSide::Front, 0, 0, 618, 275),
                   back = seen(SheetSide::Back, 20, 30, 300, 200);
        for (const bool isReversed : {false, true}) {
            host.Set(backsComeFirst, isReversed);
            PutPaper("cheque");
            const auto pages = host.ScanAll();
            ASSERT_EQ(pages.size(), 2u) << host.ErrorText(host.end);
            // The flag serves as an index: false finds the front at 0, true finds it at 1, behind
            // the back.
            EXPECT_TRUE(pages[isReversed].data == front) << around;
            EXPECT_TRUE(pages[!isReversed].data == back) << around;
            EXPECT_EQ(pages[!isReversed].tags.at(tag::Window), -1);
        }
    }
}

// The paper has one way through the scanner, whatever becomes of its pages.
// Older versions had one value for both.
TEST_F(Plover, WhatWasKeptBeforeSidesHadTheirOwnHoldsForEach) {
    constexpr int smooths = 1828;
    // The stored name says nothing of a side. The one value has to be found with the front, the
    // back and neither of them chosen.
    host.Load({{"FilterEnhancedColor", "1"}});
    for (const int side : {1, -1, 0}) {
        host.Set(tag::Window, side);
        EXPECT_EQ(host.Get(smooths), 1) << side;
    }
}

TEST_F(Plover, TurnedAndJoinedPagesAreWholeAndAsLargeAsAnnounced) {
    constexpr int joinsSides = 1831, lying = 2, upright = 1, upsideDown = 3, seesPaper = 1837;
    constexpr int hasMargin = 5316, margin = 5317;
    host.SetKind(ImageKind::Grey);
    const auto scan = [&] {
        PutPaper("cheque");
        while (!host.Get(seesPaper)) std::this_thread::yield();  // the scan before is ending
        // Asked before the scan, because an application reserves its memory by these answers. The
        // page that comes must have just this size.
        const LONG width = host.Get(tag::ImageWidth), lines = host.Get(tag::ImageLength);
        DeliveredPage page;
        EXPECT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
        EXPECT_EQ(page.tags[tag::ImageWidth], width);
        EXPECT_EQ(page.tags[tag::ImageLength], lines);
        // A grey dot is one byte, and the lines follow each other without filling.
        EXPECT_EQ(page.data.size(), static_cast<std::size_t>(width * lines));
        return page.data;
    };
    host.Set(hasMargin, 1);
    // Different sizes, resolutions and margins, so that rounding in one place and not in another
    // would show as a difference between announced and delivered size.
    for (const auto& [size, dotsPerInch, millimetres] : {std::tuple("Check1 - 16.9 x 8.4 cm", 240, 3),
                                                         {"Scanner's Maximum", 200, 10},
                                                         {"American Check - 15.7 x 7.0 cm", 100, 10}}) {
        host.Set(tag::PageSize, size);
        host.Set(tag::XResolution, dotsPerInch);
        host.Set(margin, millimetres);
        scan();
    }
    host.Set(hasMargin, 0);
    // The size without a margin, on which the turning below is reckoned. It has to be read before
    // the orientation changes, as width and length then change places.
    const int width = host.Get(tag::ImageWidth), lines = host.Get(tag::ImageLength);
    const auto sheet = scan();
    // Only the announced size is compared for joined sides; the picture itself isn't looked at.
    host.Set(joinsSides, 1);
    scan();
    host.Set(joinsSides, 0);
    host.Set(tag::DataOrientation, lying);
    for (const int orientation : {upright, upsideDown}) {
        host.Set(tag::ScanOrientation, orientation);
        std::vector<std::uint8_t> turned;
        // The turned page is as wide as the sheet is long, so the outer loop goes over the columns
        // of the sheet and the inner one along its lines.
        for (int x = 0; x < width; ++x) {
            for (int y = 0; y < lines; ++y) {
                const bool isToLeft = orientation == upright;
                // To the left, the first new line is the sheet's last column read from the top: x
                // = 0 gives column width - 1. To the right, it is the first column read from the
                // bottom.
                const int row = isToLeft ? y : lines - 1 - y, column = isToLeft ? width - 1 - x : x;
                turned.push_back(sheet[static_cast<std::size_t>(row * width + column)]);
            }
        }
        EXPECT_TRUE(scan() == turned) << orientation;
    }
}

TEST_F(Plover, ChequesHaveTheirLineAndGoToThePocketForIt) {
    constexpr int e13b = 19, cmc7 = 20, chequeLine = 2170;
    constexpr int sorter = 1866, rule = 1867, startsAtMark = 1870, endsAtMark = 1873, startMark = 1869,
                  endMark = 1872, pocket = 1884;
    constexpr int between = 4;
    host.Set(tag::ScanType, bothSides);
    host.Set(tag::Barcode, 1);
    // The two bounds of the range, which belongs to it at both ends. They are typed without the
    // leading zeros that the cheques have.
    host.Set(1874, "4712");
    host.Set(1875, "4713");
    host.Set(sorter, 1);
    host.Set(rule, between);
    // What is compared is found by its marks: the digits between the first "<" and the next.
    host.Set(startsAtMark, 1);
    host.Set(startMark, '<');
    host.Set(endsAtMark, 1);
    host.Set(endMark, '<');
    host.Set(pocket, 2);
    PutPaper(Cheque(4711) + ", " + Cheque(4712) + ", " + Cheque(4713) + ", " + Cheque(4714));
    const auto pages = host.ScanAll();
    ASSERT_EQ(pages.size(), 8u) << host.ErrorText(host.end);
    for (std::size_t i = 0; i < pages.size(); ++i) {
        // Page i belongs to sheet i / 2, so pages 2 and 3 are cheque 4712. A back has no line of
        // its own and gives an empty text.
        const std::string line = i % 2 ? "" : "<00" + std::to_string(4711 + i / 2) + "<:12345678:0815997<";
        EXPECT_EQ(pages[i].texts.at(chequeLine), line);
        EXPECT_EQ(pages[i].texts.at(tag::BarcodeText), line);
    }
    // 4712 and 4713 lie in the range and go to the second pocket, their neighbours on either side
    // to the first.
    EXPECT_THAT(Pockets(), ElementsAre(1, 2, 2, 1));

    // The first pair loses its lower bound and a second pair from 4711 to 4712 is given instead.
    for (const auto& [value, typed] : {std::pair(1874, ""), {1876, "4711"}, {1877, "4712"}})
        host.Set(value, typed);
    PutPaper(Cheque(4711) + ", " + Cheque(4713));  // the second pair will do, too
    host.ScanAll();
    // The first four are those of the scan before. Of the new ones 4711 fits the second pair, and
    // 4713 fits neither.
    EXPECT_THAT(Pockets(), ElementsAre(1, 2, 2, 1, 2, 1));
    for (const int value : {1876, 1877}) host.Set(value, "");

    constexpr int equal = 1, startsAt = 1868;
    // The number is now compared for equality and found by its place in the line instead of by
    // marks. Of the values typed above only 4713 is left, so that cheque alone goes to the second
    // pocket.
    host.Set(rule, equal);
    host.Set(startsAtMark, 0);
    host.Set(startsAt, 3);
    host.Set(endsAtMark, 0);
    PutPaper(Cheque(4711) + ", " + Cheque(4713));
    host.ScanAll();
    EXPECT_THAT(Pockets(), ElementsAre(1, 2, 2, 1, 2, 1, 1, 2));

    // The sorter is switched off, so that the pockets below depend only on whether the line could
    // be read.
    host.Set(sorter, 0);
    host.Set(1859, 1);  // cheques that can't be read go to the second pocket
    host.Set(tag::BarType, cmc7);
    PutPaper("cheque");
    // The line on the paper is in the other type, so nothing is read and the cheque goes to the
    // second pocket. With e13b it is read and goes to the first.
    EXPECT_EQ(host.ScanAll().at(0).texts.at(chequeLine), "");
    host.Set(tag::BarType, e13b);
    PutPaper("cheque");
    EXPECT_NE(host.ScanAll().at(0).texts.at(chequeLine), "");
    EXPECT_THAT(Pockets(), ElementsAre(1, 2, 2, 1, 2, 1, 1, 2, 2, 1));
}

TEST_F(Plover, TheImprintCountsOn) {
    constexpr int imprint = 1411, start = 1412, step = 4198, printed = 5086;
    // A fixed clock, since the date in the imprint is compared letter by letter.
    testclock::SetLocalTime({.wYear = 2026, .wMonth = 12, .wDay = 31, .wHour = 8});
    // The brackets around the date are typed ones. They must come out on paper as they are, and
    // the scanner mustn't take them for its counter.
    host.Set(imprint, "Paid [<MDY>] No. <C5>");
    host.Set(start, 100);
    host.Set(step, 5);
    // Ahead or not, the numbers run on from stack to stack: four cheques with a step of 5 take 100
    // to 115, and 120 is the next.
    for (const int ahead : {0, 1}) {
        host.Set(tag::ScanAhead, ahead);
        PutPaper("cheque*2");
        EXPECT_EQ(host.ScanAll().size(), 2u) << host.ErrorText(host.end);
    }
    EXPECT_THAT(Printed(), ElementsAre("Paid [12/31/2026] No. 00100", "Paid [12/31/2026] No. 00105",
                                       "Paid [12/31/2026] No. 00110", "Paid [12/31/2026] No. 00115"));
    EXPECT_EQ(host.Get(start), 120);

    // Between two pages of a stack the application may choose another number.
    host.Set(tag::ScanAhead, 0);
    PutPaper("cheque*2");
    DeliveredPage page;
    EXPECT_TRUE(host.Scan(page));
    // The first sheet has used 120. The stored number has moved on although the second sheet still
    // lies in the feeder.
    EXPECT_EQ(host.Get(start), 125);
    host.Set(start, 5000);
    EXPECT_TRUE(host.ScanNext(page));
    // The number chosen between the sheets is on the second one, so the imprint has to be sent
    // anew before that sheet is fed.
    EXPECT_EQ(page.texts.at(printed), "Paid [12/31/2026] No. 05000");
    host.Set(start, 120);

    testclock::Restore();

    constexpr int backslashes = 1838, asYen = 2;
    host.Set(backslashes, asYen);
    // What is read back must be what was typed: a backslash that the scanner prints as yen, and
    // beginnings of tokens that aren't tokens.
    for (const char* plain : {"A\\B", "Paid <X", "Paid <C"}) {
        host.Set(imprint, plain);
        PutPaper("cheque");
        EXPECT_EQ(host.ScanAll().at(0).texts.at(printed), plain);
    }
}

// Data sources ask for attributes, and tell everything anew before each stack.
TEST_F(Plover, WhoSetsAllAnewPrintsNoNumberTwiceAndHearsItsPageSize) {
    constexpr int imprint = 1411, start = 1412, findsSize = 1403;
    LONG attributes = 0;
    host.driver.Send(message::GetAttributes, tag::Window, &attributes);
    for (int stack = 0; stack < 2; ++stack) {
        host.Set(findsSize, 1);
        // An application may have kept the name that it once had in German.
        host.Set(tag::PageSize, stack ? "Bill - 21.6 x 9.3 cm" : "Wechsel - 21.6 x 9.3 cm");
        // 21.6 by 9.3 cm at 200 dots per inch, with fractions cut: 1700.8 becomes 1700 and 732.3
        // becomes 732.
        EXPECT_EQ(host.Get(tag::ImageWidth), 1700);
        EXPECT_EQ(host.Get(tag::ImageLength), 732);
        host.Set(imprint, "<C4>");
        // In the second round the application sets the 5 that it set before. That isn't a new
        // choice, so the numbers go on with 0007 instead of starting again.
        host.Set(start, 5);
        PutPaper("cheque*2");
        EXPECT_EQ(host.ScanAll().size(), 2u) << host.ErrorText(host.end);
    }
    EXPECT_THAT(Printed(), ElementsAre("0005", "0006", "0007", "0008"));
}

TEST_F(Plover, NoTwoChequesHaveOneNumberWhateverEndsAPage) {
    host.Set(1411, "<C3>");
    host.Set(tag::ScanAhead, 1);
    for (int round = 0; round < 3; ++round) {
        PutPaper("cheque*3");
        // The cable comes out after 200'000, 300'000 and 400'000 bytes, so that the scans break
        // off at different points of a page.
        scanner->UnplugAfter(100'000 * (round + 2));  // bytes
        host.ScanAll();
        scanner->PlugIn();  // the sheet inside comes out when it is asked for the next one
    }
    PutPaper("cheque*2");
    DeliveredPage page;
    EXPECT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    const auto printed = Printed();
    // Makes sure that enough sheets were printed for the next line to mean something.
    EXPECT_GE(printed.size(), 4u);
    // A set drops what occurs twice, so equal sizes mean that no number was printed two times.
    EXPECT_EQ(std::set(printed.begin(), printed.end()).size(), printed.size());
    const auto stored = GetPrivateProfileInt("plover-Brisca VM-46", "EndorserIncStart", 0, "setscan.ini");
    // The stored number is beyond the last printed one even though the batch hasn't been read to
    // its end.
    EXPECT_GT(static_cast<int>(stored),
              std::stoi(printed.back()));  // for the next program, while this one runs
}

// Settings change after the text was typed, and applications and files bring any text.
TEST_F(Plover, WhatCantBePrintedIsSaidBeforePaperMoves) {
    constexpr int imprint = 1411, font = 4200, prints = 4204, tooLong = -4769, wrong = -4768;
    PutPaper("cheque*2");
    host.Set(prints, 1);
    host.Set(font, "Small");
    host.Set(imprint, std::string(48, 'x').c_str());
    // 48 letters fit the small font but not the standard one with its 32. The text was good when
    // it was set, so only a check at the scan can find this.
    host.Set(font, "Standard");
    EXPECT_TRUE(host.ScanAll().empty());
    EXPECT_EQ(host.end, tooLong);
    // 60 letters and nine digits are wider than either font allows. The euro sign can't be
    // printed, and a second counter isn't allowed.
    for (const auto& [text, fault] :
         {std::pair(std::string(60, 'x') + "<C9>", tooLong), {"5 €", wrong}, {"<C5> and <C>", wrong}}) {
        for (const bool isFile : {false, true}) {
            // A good text first, so that the error can't come from the case before.
            host.Set(imprint, "Invoice 2027");
            // A file brings its text by another way than a setting does, and both have to end in
            // the same error.
            isFile ? host.Load({{"EndorserString", text}}) : host.Set(imprint, text.c_str());
            EXPECT_TRUE(host.ScanAll().empty());
            EXPECT_EQ(host.end, fault) << text << isFile;
        }
    }
    // Both sheets still lie there after all these scans, so no error came after a sheet was drawn
    // in.
    EXPECT_EQ(scanner->SheetsLeft(), 2u);
}

TEST_F(Plover, EachSideHasItsOwnTones) {
    constexpr int gamma = 1295, backTable = 1801;
    // A second driver on the same scanner. Tones that one of them sends mustn't show in the pages
    // of the other.
    DriverHost other{"plover"};  // with standard tones
    const auto scan = [&](DriverHost& by) {
        by.SetKind(ImageKind::Grey);
        by.Set(tag::ScanType, bothSides);
        PutPaper("cheque");
        return by.ScanAll();
    };
    const auto usual = scan(other);
    for (int level = 0; level < 256; ++level)
        host.driver.Send(message::SetLong, TagParameter(backTable, level), 255 - level);
    host.Set(gamma, 1);
    const auto inverted = scan(host);
    // Scanned after the inverted page, to see that the other driver has its standard tones again.
    const auto again = scan(other);
    ASSERT_EQ(usual.size(), 2u);
    ASSERT_EQ(inverted.size(), 2u);
    std::vector<std::uint8_t> back = usual[1].data;
    // Inverting the bits of a byte is the same as 255 minus its value: 200 becomes 55.
    for (std::uint8_t& dot : back) dot = static_cast<std::uint8_t>(~dot);
    EXPECT_TRUE(inverted[0].data == usual[0].data);
    EXPECT_TRUE(inverted[1].data == back);
    EXPECT_TRUE(again.at(1).data == usual[1].data);
    // LoadGamma takes a gamma table and refuses another tag with an error.
    EXPECT_EQ(host.driver.Send(message::LoadGamma, tag::Brightness),
              MakeResult(error::BadParameter, message::LoadGamma));
}

TEST_F(Plover, BlankSidesAreLeftOut) {
    constexpr int blankSkip = 5440;
    host.SetKind(ImageKind::Grey);
    host.Set(blankSkip, 1);
    int sheets = 0;
    for (const int ahead : {0, 1}) {
        host.Set(tag::ScanAhead, ahead);
        PutPaper("photo, blank, cheque, photo, blank*2");
        // Of six sheets three are blank. Four pages remain, which fits one side of each photo and
        // both sides of the cheque.
        EXPECT_EQ(host.ScanAll().size(), 4u) << ahead;
        EXPECT_EQ(host.end, error::NoPage) << host.ErrorText(host.end);
        // Blank sheets were fed, too, and are counted although they give no page. The count goes
        // on over both rounds: 6, then 12.
        EXPECT_EQ(host.Get(tag::FedSheets), sheets += 6);
    }
    PutPaper("photo*9");
    DeliveredPage page;
    EXPECT_TRUE(host.Scan(page));
    host.driver.Send(message::Flush);
    // After one page the batch is given up. The scanner may have drawn in more sheets than were
    // read, so the count is checked against what is left in the feeder.
    EXPECT_EQ(host.Get(tag::FedSheets), sheets + 9 - static_cast<int>(scanner->SheetsLeft()))
        << "read or not";
}

TEST_F(Plover, BacksHaveTheLineOfAFrontThatIsLeftOut) {
    constexpr int blankSkip = 5440, chequeLine = 2170;
    host.SetKind(ImageKind::Grey);
    host.Set(tag::XResolution, 100);
    host.Set(blankSkip, 1);
    host.Set(tag::Barcode, 1);
    constexpr struct {
        int side, left, top;
    } areas[] = {{1, 440, 217}, {-1, 370, 35}};  // beside the line; what is written on the back
    // The front's area is chosen where the cheque is empty, so that the front is left out as
    // blank, and the back's where something is written.
    for (const auto& [side, left, top] : areas) {
        host.Set(tag::Window, side);
        host.Set(tag::XPosition, left);
        host.Set(tag::YPosition, top);
        host.Set(tag::ImageWidth, 120);
        host.Set(tag::ImageLength, 54);
    }
    host.Set(tag::Window, 0);
    PutPaper(Cheque(4711) + ", " + Cheque(4712));
    const auto pages = host.ScanAll();
    // One page for each of the two cheques, and both are backs.
    ASSERT_EQ(pages.size(), 2u) << host.ErrorText(host.end);
    for (const int text : {chequeLine, tag::BarcodeText}) {
        // The line was read from a front that is never delivered, and must come with the back of
        // the same sheet and not of its neighbour.
        EXPECT_THAT(pages[0].texts.at(text), HasSubstr("4711"));
        EXPECT_THAT(pages[1].texts.at(text), HasSubstr("4712"));
    }
}

TEST_F(Plover, TextIsReadFromItsPlace) {
    constexpr int readsFront = 5066, left = 5068, top = 5069, width = 5070, length = 5071, font = 5087,
                  text = 5072;
    constexpr int anyLetters = 11;
    host.Set(tag::ScanType, bothSides);
    host.Set(tag::XResolution, 300);
    host.Set(readsFront, 1);
    host.Set(tag::PageSize, "Scanner's Maximum");
    EXPECT_EQ(host.Get(width), 229);  // as long as no place is chosen
    host.Set(tag::PageSize, "American Check - 15.7 x 7.0 cm");
    host.Set(font, anyLetters);
    // The place of the printed number, in millimetres on the sheet. It stays the same in all the
    // scans below, while the scanned area changes.
    for (const auto& [setting, millimetres] : {std::pair(left, 118), {top, 3}, {width, 32}, {length, 9}})
        host.Set(setting, millimetres);
    const auto expectToRead = [&](const char* what) {
        PutPaper("cheque");
        const auto pages = host.ScanAll();
        ASSERT_EQ(pages.size(), 2u) << what << host.ErrorText(host.end);
        EXPECT_EQ(pages[0].texts.at(text), "No.004711") << what;
        // Only reading on the front is switched on, so the back's text is empty.
        EXPECT_EQ(pages[1].texts.at(text), "") << what;
    };
    // In black and white as well as in grey.
    for (const int bits : {1, 8}) {
        host.Set(tag::BitsPerSample, bits);
        expectToRead("all of the sheet");
    }
    constexpr int hasMargin = 5316, margin = 5317, cuts = 1403;
    host.Set(hasMargin, 1);
    host.Set(margin, 10);
    expectToRead("with a margin");
    host.Set(cuts, 1);
    expectToRead("cut out, with a margin");
    host.Set(cuts, 0);
    host.Set(hasMargin, 0);
    // 30 mm at 300 dots per inch are 354 dots. The area now begins there, yet the text is still
    // found at 118 mm, so the place counts from the edge of the sheet and not of the picture.
    host.Set(tag::XPosition, 30 * 300 * 10 / 254);
    expectToRead("a part of the sheet");
}

TEST_F(Plover, TroubleEndsTheScanWithItsErrorAndTheNextOneWorks) {
    host.Set(5318, 1);  // looks for double feeds
    struct {
        sim::Trouble trouble;
        int error;
    } const cases[] = {{sim::Trouble::Jam, error::PaperJam},
                       {sim::Trouble::CoverOpen, error::CoverOpen},
                       {sim::Trouble::DoubleFeed, -4765}};
    for (const int sides : {frontOnly, bothSides}) {
        host.Set(tag::ScanType, sides);
        const std::size_t pages = sides == bothSides ? 2 : 1;
        for (const auto& [trouble, error] : cases) {
            PutPaper("cheque*2");
            // The second sheet fails. The first has to arrive whole, with one page or two, before
            // the error ends the scan.
            scanner->FailPage(2, trouble);
            EXPECT_EQ(host.ScanAll().size(), pages);
            EXPECT_EQ(host.end, error);
            PutPaper("cheque");
            // The trouble mustn't cling to the driver: the next scan delivers its sheet and ends
            // because the feeder is empty.
            EXPECT_EQ(host.ScanAll().size(), pages);
            EXPECT_EQ(host.end, error::NoPage);
        }
        PutPaper("cheque*2");
        scanner->UnplugAfter(100'000);
        // Whether the first page was through before the cable came out depends on its size, so one
        // page or none will do.
        EXPECT_LE(host.ScanAll().size(), 1u);
        EXPECT_EQ(host.end, error::CheckCondition);
        scanner->PlugIn();
        // After the break the scanner is also switched off and on, so the driver has to find it
        // with none of its settings.
        scanner->PowerCycle();
        PutPaper("cheque");
        EXPECT_EQ(host.ScanAll().size(), pages) << host.ErrorText(host.end);
    }
}

TEST_F(Plover, AScannerMayPutThingsRightButNotSleepForEver) {
    constexpr int testUnitReady = 0x00, modeSelect = 0x15;
    PutPaper("cheque");
    // Sense key 1 means that the command was carried out after all, so the scan must go on.
    scanner->AnswerWith(modeSelect, {1, 0x37, 0x00});  // a rounded parameter
    EXPECT_EQ(host.ScanAll().size(), 1u) << host.ErrorText(host.end);
    // The clock runs faster, so that the driver's patience ends within a short test.
    testclock::SetSpeed(200);
    PutPaper("cheque");
    // Not ready, and so often that it never ends by itself. Only the driver's own time limit can
    // stop the waiting.
    scanner->AnswerWith(testUnitReady, {2, 0x04, 0x00}, 1'000'000);
    EXPECT_TRUE(host.ScanAll().empty());
    EXPECT_EQ(host.end, error::NotReady);
    // Takes the remaining answers back before the clock runs normally again.
    scanner->AnswerWith(testUnitReady, {}, 0);
    testclock::Restore();
}

TEST_F(Plover, PaperIsFoundInAScannerThatWasSwitchedOffAndOn) {
    PutPaper("cheque");
    scanner->PowerCycle();
    DeliveredPage page;
    // ScanNext comes here without a Scan before it, and has to begin a batch by itself.
    EXPECT_TRUE(host.ScanNext(page)) << host.ErrorText(host.end);
}

TEST_F(Plover, TheStopKeyEndsTheBatchThatRuns) {
    PutPaper("cheque*5");
    DeliveredPage page;
    EXPECT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    scanner->PressStop();
    EXPECT_FALSE(host.ScanNext(page));
    EXPECT_EQ(host.end, error::NoPage);
    // One of five sheets was fed, so none followed after the key.
    EXPECT_EQ(scanner->SheetsLeft(), 4u);
    for (const int ahead : {0, 1}) {
        host.Set(tag::ScanAhead, ahead);
        // A key pressed while no batch runs mustn't be remembered and end the next one before its
        // two sheets are through.
        scanner->PressStop();  // nothing runs
        PutPaper("cheque*2");
        EXPECT_EQ(host.ScanAll().size(), 2u) << ahead;
    }
}

TEST_F(Plover, ABlankSheetIsNoSinglePage) {
    constexpr int blankSkip = 5440;
    host.Set(blankSkip, 1);
    host.Set(tag::TwainScanMode, 1);
    for (const int ahead : {0, 1}) {
        host.Set(tag::ScanAhead, ahead);
        PutPaper("blank*2, photo*2");
        // The blank sheets are passed over without counting as the one page that is wanted. The
        // first photo is that page, and the second isn't delivered.
        EXPECT_EQ(host.ScanAll().size(), 1u) << ahead;
    }
}

// However many sheets lie in the feeder, and whether the application has them scanned ahead or not.
TEST_F(Plover, OneSheetIsScannedWhenASinglePageIsWanted) {
    constexpr int bothSides = 4;
    host.Set(tag::ScanType, bothSides);
    host.Set(tag::TwainScanMode, 1);
    PutPaper("cheque*6");
    // Ahead twice in a row, since a sheet drawn in too early would show in the scan that follows.
    for (const int ahead : {0, 1, 1}) {
        host.Set(tag::ScanAhead, ahead);
        // Two pages are the two sides of one sheet.
        EXPECT_EQ(host.ScanAll().size(), 2u) << ahead;
        EXPECT_EQ(host.end, error::NoPage);
    }
    testclock::Advance(1000);
    DeliveredPage page;
    EXPECT_TRUE(host.ScanNext(page));  // who asks once more begins anew
    // Three scans and the one begun by ScanNext took one sheet each, so two of the six still wait.
    EXPECT_EQ(Pockets().size(), 4u);
}

TEST_F(Plover, WaitsForSheetsThatComeByHand) {
    constexpr int manualFeed = 2140, byKey = 2, automatic = 3;
    struct {
        int feed;
        std::string paper;
        std::function<void()> whileWaiting;
        bool brings;
    } const cases[] = {
        {automatic, "", [&] { scanner->PutPaper("cheque"); }, true},
        {byKey, "",
         [&] {
             scanner->PutPaper("cheque");
             scanner->PressStart();
         },
         true},
        {byKey, "", [&] { scanner->PressStop(); }, false},
        {automatic, "", [] { testclock::Advance(60'000); }, false},
    };
    for (const auto& row : cases) {
        host.Set(manualFeed, row.feed);
        PutPaper(row.paper);
        // Scan blocks this thread, so another one plays the user 300 ms later. At the end of each
        // round the future waits for that thread, so what it refers to stays alive.
        const auto hand = std::async(std::launch::async, [&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(300));
            row.whileWaiting();
        });
        DeliveredPage page;
        EXPECT_EQ(host.Scan(page), row.brings) << row.feed << host.ErrorText(host.end);
        if (!row.brings) {
            // The stop key and the end of the time both look to the application like an empty
            // feeder, not like trouble.
            EXPECT_EQ(host.end, error::NoPage);
        }
    }
}

TEST_F(Plover, LogsAreReadableByTheirUserAlone) {
    char folder[MAX_PATH];
    GetTempPath(sizeof(folder), folder);
    // Written before the second driver opens, and taken out again when it has closed.
    WritePrivateProfileString("plover", "WriteLog", "1", "setscan.ini");
    {
        DriverHost logged("plover");  // beside the other one
        logged.Set(tag::Barcode, 1);
        PutPaper(Cheque(4711));
        logged.ScanAll();
    }
    WritePrivateProfileString("plover", "WriteLog", nullptr, "setscan.ini");
    // A file and words that must stand in it, from the commands sent to the scanner up to the line
    // that was read from the cheque.
    for (const auto& [file, words] : {std::pair("plover_Driver.LOG", "SCSI: ScanCDB: 1B "),
                                      {"plover_Driver.LOG", "SCSI: DefineScanModeDataMICR: 00 "},
                                      {"plover_Driver.LOG", "ScanBatchStart END"},
                                      {"plover_Driver.LOG", "lpHeavyImage->lWidth = "},
                                      {"plover_Driver.LOG", "m_qDriver.GetBuffer(-1, "},
                                      {"plover_Driver.LOG", "m_qScan.PutBuffer(new SDKMsgDataC Size = "},
                                      {"MICR.LOG", "004711"}}) {
        const std::filesystem::path path = LinuxPath(std::string(folder) + file);
        std::ifstream stream(path);
        const std::string text(std::istreambuf_iterator<char>(stream), {});
        EXPECT_THAT(text, testing::HasSubstr(words)) << path;
        using std::filesystem::perms;
        const perms others = perms::group_all | perms::others_all;
        // It is enough if either the file or its folder is closed to the group and to others.
        const bool isPrivate = (status(path).permissions() & others) == perms::none ||
                               (status(path.parent_path()).permissions() & others) == perms::none;
        EXPECT_TRUE(isPrivate) << path;
    }
}

TEST_F(Plover, AProgramHasItsScannerUntilItsLastDriverCloses) {
    const auto isTaken = [] { return DeviceClaim::IsTaken("QUORL_MUTEX_plover-Brisca VM-46"); };
    // In an optional, so that it can be closed in the middle of the test.
    std::optional<DriverHost> second(std::in_place, "plover");
    EXPECT_EQ(second->result, 0) << second->ErrorText(second->result);
    LW1_CloseModule(&host.driver);
    // The first driver is closed, but the second still works with the scanner, so other programs
    // mustn't get it yet.
    EXPECT_TRUE(isTaken());
    second.reset();
    EXPECT_FALSE(isTaken());
}

TEST_F(Plover, TheRuntimeSpeaksTheDriversLanguageUntilTheLastOneCloses) {
    const auto opened = [](const char* language) {
        // The language is written before the driver opens, which is when it switches the runtime.
        WritePrivateProfileString("plover", "iLanguage", language, "setscan.ini");
        return std::make_unique<DriverHost>("plover");
    };
    constexpr LANGID german = 1031, english = 1033;
    ASSERT_EQ(LW1_GetLanguageId(), english);
    // The fixture's driver is closed, so that the two opened next are the only ones.
    LW1_CloseModule(&host.driver);
    auto first = opened("1031"), second = opened("1031");
    first.reset();
    // One of two has closed, and the other still needs its language. Only after the second is the
    // runtime back at English.
    EXPECT_EQ(LW1_GetLanguageId(), german);
    second.reset();
    EXPECT_EQ(LW1_GetLanguageId(), english);
    first = opened("1046");  // it has no texts in that one
    EXPECT_EQ(LW1_GetLanguageId(), english);
    WritePrivateProfileString("plover", "iLanguage", nullptr, "setscan.ini");
}

TEST_F(Plover, CountersAreTheScanners) {
    constexpr int panelCounter = 1846, totalCounter = 1847;
    const auto before = scanner->ServiceData();
    host.Set(panelCounter, 4711);
    host.Set(totalCounter, 120'000);
    // The counters have to outlast switching off, so they must be kept in the scanner and not in
    // the driver.
    scanner->PowerCycle();
    EXPECT_EQ(scanner->PanelCounter(), 4711u);
    const auto after = scanner->ServiceData();
    // From byte 64 on the service data is none of the two counters and must be the same as before
    // they were written.
    EXPECT_TRUE(std::equal(before.begin() + 64, before.end(), after.begin() + 64));
    EXPECT_EQ(host.Get(totalCounter), 120'000);
    PutPaper("cheque");
    host.ScanAll();
    // The scanner counts on from the value that was set.
    EXPECT_EQ(host.Get(totalCounter), 120'001);

    constexpr int scannedPages = 1829;
    EXPECT_EQ(host.Get(scannedPages), 1);
    // This counter is the application's to reset, so the two sheets that follow give 2 and not 3.
    host.Set(scannedPages, 0);  // the application begins anew
    PutPaper("cheque*2");
    host.ScanAll();
    EXPECT_EQ(host.Get(scannedPages), 2);

    // The rest of what it keeps is what it says at that moment. If it can't say that, nothing is sent.
    constexpr int read = 0x28;
    scanner->PowerCycle();
    // Reading fails three times, so the driver can't learn what else is stored there and has to
    // refuse the change.
    scanner->AnswerWith(read, {4, 0x44, 0}, 3);
    EXPECT_LT(host.driver.Send(message::SetLong, totalCounter, 7), 0);
    // Still the old value: 120'000 and the three cheques scanned since.
    EXPECT_EQ(host.Get(totalCounter), 120'003);
    // A scanner that is only becoming ready is asked again, and then the change goes through.
    scanner->AnswerWith(read, {2, 0x04, 0x01});
    host.Set(totalCounter, 7);
    EXPECT_EQ(host.Get(totalCounter), 7);
    const auto last = scanner->ServiceData();
    // After the refused change and the one that succeeded, the rest of the data is still as it was
    // at the start.
    EXPECT_TRUE(std::equal(before.begin() + 64, before.end(), last.begin() + 64));
}

}  // namespace
