// How sheets come, what happens when they don't, and what is printed on them.
#include <thread>

#include "drivers/wendrel/testing/fixture.h"
#include "platform/system/files.h"
#include "platform/system/module.h"
#include "platform/system/sync.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;
using sim::Trouble;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace setting {
constexpr int ImprintText = 1411, ImprintStart = 1412, ImprintStep = 4198, ImprinterType = 1142, Speed = 1408,
              LengthControl = 5084, ControlSheets = 4192, DoubleFeed = 5048;
}

// Begin has to come before CountPages, which needs the host that is started there.
class WendrelScan : public Wendrel {
  protected:
    // Without further arguments a sheet makes one page, so that tests can count sheets by their
    // pages.
    void Begin(const std::string& name, ImageKind kind = ImageKind::Lineart, bool bothSides = false) {
        Start(name);
        Choose(kind, bothSides);
    }
    // A fault gives a smaller number, often 0, and no exception; why the scan ended is then still
    // in host->end.
    std::size_t CountPages(const std::string& paper) {
        PutPaper(paper);
        return host->ScanAll().size();
    }
};

TEST_F(WendrelScan, FaultsAreToldAndTheNextBatchWorks) {
    Begin("MWF 3577", ImageKind::Grey, true);
    host->Set(tag::ScanAhead, 1);
    // A double feed can be told as a fault only while the scanner is asked to look for it.
    host->Set(setting::DoubleFeed, 1);
    // Each entry pairs words of the message with the trouble that calls it up. Building the list
    // does nothing to the scanner yet, as the lambdas run only when they are called.
    const std::vector<Fault> faults = {
        {"jam", [&] { scanner->FailPage(2, Trouble::Jam); }},
        {"Double Feed occurred.", [&] { scanner->FailPage(2, Trouble::DoubleFeed); }},
        {"cover", [&] { scanner->FailPage(1, Trouble::CoverOpen); }},
        {"Check cable and power.", [&] { scanner->UnplugAfter(100'000); }},
        {"Lamp may be broken",
         [&] {
             scanner->AnswerWith(0x28, {4, 0x80, 0x01});
         }},
    };
    ExpectTellsFaults(*host, *scanner, faults, 2);
}

// Deliver counts what comes after a side is full, and throws ScannerFault once that is more than
// the dummy lines and two blocks. Without this limit the driver would go on reading for ever.
TEST_F(WendrelScan, EndsThoughASideNeverDoes) {
    for (const char* name : {"MWF 3577", "DT-L3171"}) {
        SCOPED_TRACE(name);
        Begin(name, ImageKind::Grey, true);
        PutPaper("letter");
        scanner->NeverEnd();
        DeliveredPage page;
        EXPECT_FALSE(host->Scan(page));
        EXPECT_EQ(host->end, error::ScannerFault) << host->ErrorText(host->end);
        scanner->PlugIn();
        // Both pages of a new sheet come only if nothing of the broken scan is left in the driver
        // or in the scanner.
        EXPECT_EQ(CountPages("letter"), 2u) << host->ErrorText(host->end);
        TearDown();
    }
}

TEST_F(WendrelScan, TakesNoMoreSheetsThanAreWanted) {
    Begin("MWF 3599", ImageKind::Lineart, true);
    host->Set(tag::ScanAhead, 1);
    // The limit counts pages while the scanner counts sheets: five pages of two-sided paper take
    // three sheets.
    host->Set(tag::ScanAheadMaxPages, 5);
    PutPaper("letter*9");
    DeliveredPage page;
    ASSERT_TRUE(host->Scan(page));
    for (int i = 1; i < 6; ++i) EXPECT_TRUE(host->ScanNext(page)) << i;
    // Six pages are read, which is three of nine sheets, and no fourth one has been drawn in.
    EXPECT_EQ(scanner->SheetsLeft(), 6u);
    // The seventh page needs a new run: sheetsLeft is 0 by then, so DevStartWindow sets the
    // scanner up again.
    EXPECT_TRUE(host->ScanNext(page));
}

class HandFed : public WendrelScan, public testing::WithParamInterface<const char*> {};

// The first sheet comes late but in time, the second never. The driver has to wait for the one and
// give up on the other.
TEST_P(HandFed, SheetsAreAwaited) {
    constexpr int on = 1, patience = 5;
    Begin(GetParam());
    host->Set(tag::ManualFeed, on);
    // In seconds; AwaitSheet turns it into milliseconds for its deadline.
    host->Set(tag::ManualTimeout, patience);
    scanner->TakePaperOut();
    testclock::Advance(1000);
    // Scan blocks this thread until there is paper, so the sheet has to come from another one. Two
    // seconds are well within the five that are allowed.
    std::thread hand([&] {
        Sleep(2000);
        scanner->PutPaper("letter");
    });
    DeliveredPage page;
    // This must not become an ASSERT: leaving the test before join would destroy a running thread,
    // and that ends the whole program.
    EXPECT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
    hand.join();
    EXPECT_TRUE(page.data == Photograph("letter", SheetSide::Front, {}));

    const DWORD start = GetTickCount();
    EXPECT_FALSE(host->ScanNext(page));
    EXPECT_EQ(host->end, error::NoPage);
    // The wait has to last about five seconds, neither ending at once nor going on. The difference
    // is taken in DWORD, so it is right even when the tick count wraps.
    EXPECT_NEAR(GetTickCount() - start, patience * 1000, 1500);
}

// The yield procedure says Cancelled whenever it is asked, while no paper is there.
// EndWaitIfUnwanted then has to end the wait and take back the number that the sheet would have
// had.
TEST_P(HandFed, NobodyWaitsAnyLongerOnceTheScanIsCancelled) {
    constexpr int on = 1, patience = 60;
    Begin(GetParam());
    host->Set(tag::ManualFeed, on);
    host->Set(tag::ManualTimeout, patience);
    scanner->TakePaperOut();
    testclock::Advance(1000);
    host->Set(setting::ImprintText, "#");
    host->Load({{"ImprinterAutoIncrement", "0"}});
    const LONG nextNumber = host->Get(setting::ImprintStart);
    // The plus sign makes a plain function pointer of the lambda, which alone can be cast to
    // LPARAM. This works only as it captures nothing.
    const auto breakOff = +[] { return error::Cancelled; };
    host->driver.Send(message::SetLong, tag::YieldProcedure, reinterpret_cast<LPARAM>(breakOff));
    const DWORD start = GetTickCount();
    DeliveredPage page;
    EXPECT_FALSE(host->Scan(page));
    EXPECT_EQ(host->end, error::Cancelled);
    host->driver.Send(message::Flush);
    // The time is taken after the flush, so that a wait hidden in there counts as well. Half of
    // the patience is 30 seconds.
    EXPECT_LT(GetTickCount() - start, patience * 1000 / 2u);
    EXPECT_EQ(host->Get(setting::ImprintStart), nextNumber) << "No sheet has had it.";
    // Left in place, it would cancel the next scan too.
    host->driver.Send(message::SetLong, tag::YieldProcedure, LPARAM{0});
    EXPECT_EQ(CountPages("letter"), 1u) << host->ErrorText(host->end);
}
INSTANTIATE_TEST_SUITE_P(Scanners, HandFed, testing::Values("MWF 3577", "watched by the driver", "DT-L3171"));

// ---- Imprinter

TEST_F(WendrelScan, SheetsCarryTheImprint) {
    Begin("MWF 3577");
    // The date is printed on the sheets, so the clock has to stand still at a known day for the
    // text to be compared.
    testclock::SetLocalTime({.wYear = 2004, .wMonth = 5, .wDay = 7, .wHour = 9, .wMinute = 30});
    host->Set(tag::ScanAhead, 1);
    // The number gets five digits with leading zeros, the date follows, and the doubled percent
    // sign prints as one. From 41 in steps of 3 the sheets get 00041, 00044 and 00047.
    host->Set(setting::ImprintText, "No. %05# %1D 100%%");
    host->Set(setting::ImprintStart, 41);
    host->Set(setting::ImprintStep, 3);
    EXPECT_EQ(CountPages("letter*3"), 3u) << host->ErrorText(host->end);
    host->Set(setting::ImprintText, "#");
    EXPECT_EQ(CountPages("letter"), 1u);
    host->Set(setting::ImprintText, "");
    EXPECT_EQ(CountPages("letter"), 1u);
    // Five sheets went through but four were printed on, as an empty text prints nothing. The
    // fourth has 41 again, since a new batch goes back to the start number, and a bare # pads with
    // blanks instead of zeros.
    EXPECT_THAT(scanner->Printed(),
                ElementsAre("behind: No. 00041 05/07/04 100%", "behind: No. 00044 05/07/04 100%",
                            "behind: No. 00047 05/07/04 100%", "behind:      41"));
    // An unknown date format has to be refused before any page is delivered.
    host->Set(setting::ImprintText, "%9D");
    EXPECT_EQ(CountPages("letter"), 0u);
    EXPECT_THAT(host->ErrorText(host->end), testing::HasSubstr("Imprinter string is invalid."));
}

// Seven digits are full at 9999999, so the second sheet gets 0000000. The second batch goes on
// with 1 and 2 and doesn't return to the start number, as beginning anew is switched off.
TEST_F(WendrelScan, TheImprintBeginsAnewBehindItsLastNumber) {
    constexpr int beginsAnewInEachBatch = 5370;
    Begin("DT-L3171");
    host->Set(tag::ScanAhead, 1);
    host->Set(setting::ImprintText, "%07#");
    host->Set(beginsAnewInEachBatch, 0);
    host->Set(setting::ImprintStart, 9'999'999);
    EXPECT_EQ(CountPages("letter*2"), 2u) << host->ErrorText(host->end);
    EXPECT_EQ(CountPages("letter*2"), 2u) << host->ErrorText(host->end);
    EXPECT_THAT(scanner->Printed(),
                ElementsAre("behind: 9999999", "behind: 0000000", "behind: 0000001", "behind: 0000002"));
}

// The next one may have been printed on before anybody hears of a fault.
TEST_F(WendrelScan, NoSheetFedByHandHasAnothersNumber) {
    Begin("DT-L3171");
    host->Set(tag::ManualFeed, 1);
    host->Set(tag::ManualTimeout, 1);
    host->Set(tag::ScanAhead, 1);
    host->Set(setting::ImprintText, "#");
    host->Load({{"ImprinterAutoIncrement", "0"}});
    scanner->AnswerWith(0x28, {4, 0x80, 0x01}, 1, 1);
    EXPECT_EQ(CountPages("letter*2"), 0u);
    EXPECT_EQ(CountPages("letter"), 1u) << host->ErrorText(host->end);
    // The first batch delivers no page, yet its two sheets carry 1 and 2. The sheet after the
    // fault therefore has to get 3, or two pieces of paper would have the same number.
    EXPECT_THAT(scanner->Printed(), ElementsAre(HasSubstr(" 1"), HasSubstr(" 2"), HasSubstr(" 3")));
}

TEST_F(WendrelScan, OneOfTwoImprintersPrints) {
    Begin("two imprinters");
    host->Set(setting::ImprintText, "in");
    for (const int type : {0, 1}) {
        host->Set(setting::ImprinterType, type);
        EXPECT_EQ(CountPages("letter"), 1u) << host->ErrorText(host->end);
    }
    // Printed keeps the lines of both batches in order: type 0 prints before the scan, type 1
    // behind it.
    EXPECT_THAT(scanner->Printed(), ElementsAre("before: in", "behind: in"));
}

// ---- Parts of pages, and pages that are turned

TEST_F(WendrelScan, AreasAreWhatTheSettingsSay) {
    // Settings are in dots of 1/200 inch, windows of the simulated paper in 1/1200 inch: left 160
    // becomes 960.
    constexpr int left = 160, top = 100, width = 800, lines = 600, dot = 6;
    const sim::Window area{.left = left * dot,
                           .top = top * dot,
                           .width = width * dot,
                           .length = lines * dot,
                           .kind = ImageKind::Grey};
    for (const char* name : {"MWF 3577", "MWF 3599"}) {
        Begin(name, ImageKind::Grey, true);
        host->Set(tag::XPosition, left);
        host->Set(tag::YPosition, top);
        host->Set(tag::ImageWidth, width);
        host->Set(tag::ImageLength, lines);
        PutPaper("letter");
        const auto pages = host->ScanAll();
        ASSERT_EQ(pages.size(), 2u);
        EXPECT_TRUE(pages[0].data == Photograph("letter", SheetSide::Front, area));
        // The same area as on the front: both sides are counted from the left and the top as one
        // looks at them.
        EXPECT_TRUE(pages[1].data == Photograph("letter", SheetSide::Back, area));
        TearDown();
    }
}

// Areas are those of the upright page, and that is how both sides come, whichever edge of the sheet goes first. Sideways,
// the back lies the other way up.
TEST_F(WendrelScan, AreasOfTurnedPagesAreTurned) {
    // In 1/1200 inch: x = 1344, y = 2400, width = 1920 and length = 1440. Each is a multiple of
    // dot, so nothing is lost when they are divided for the settings.
    constexpr int dot = 6, x = 224 * dot, y = 400 * dot, width = 320 * dot, length = 240 * dot;
    constexpr int pageWidth = 4960, pageLength = 6992, sheetWidth = 10200;  // A6 on Letter, in its middle
    // What is left of the page beyond the area: right is 4960 - 1344 - 1920 = 1696, bottom is 6992
    // - 2400 - 1440 = 3152.
    constexpr int right = pageWidth - x - width, bottom = pageLength - y - length;
    // The paper goes through in the middle, so its edge lies (10200 - 4960) / 2 = 2620 from the
    // scanner's when it stands, and 1604 when it lies sideways.
    constexpr int beside = (sheetWidth - pageWidth) / 2, besideLying = (sheetWidth - pageLength) / 2;
    // At 4 the area begins 1604 + 3152 = 4756 from the left and 1344 from the top, with width and
    // length exchanged. At 3 it begins at 2620 + 1696 = 4316 and 3152, and at 2 at 1604 + 2400 =
    // 4004 and 1696.
    const std::map<int, sim::Window> places = {
        // by "ScanOrientation", as the area lies in the scanner
        {4, {.left = besideLying + bottom, .top = x, .width = length, .length = width}},
        {3, {.left = beside + right, .top = bottom, .width = width, .length = length}},
        {2, {.left = besideLying + y, .top = right, .width = length, .length = width}},
    };
    // Photographs the area as it lies in the scanner and then turns it upright dot by dot, which
    // gives the page that the driver should deliver.
    const auto upright = [&](SheetSide side, int orientation) {
        sim::Window seen = places.at(orientation);
        seen.kind = ImageKind::Grey;
        const auto scanned = Photograph("form", side, seen);
        constexpr int columns = width / dot, rows = length / dot;
        std::vector<std::uint8_t> page;
        // The page has 240 rows of 320 dots; sideways, a scanned line has 240. The first dot of
        // the page is the last of the first scanned line at 4 (index 239), the very last one at 3
        // (76799), and the first of the last line at 2 (76560).
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column)
                page.push_back(scanned.at(orientation == 4 ? column * rows + rows - 1 - row
                                          : orientation == 3
                                              ? (rows - 1 - row) * columns + columns - 1 - column
                                              : (columns - 1 - column) * rows + row));
        return page;
    };
    for (const char* name : {"MWF 3577", "DT-L3171"}) {
        Begin(name, ImageKind::Grey, true);
        host->Set(tag::PageSize, "A6 - 105 x 148 mm");
        for (const int orientation : {4, 3, 2}) {
            SCOPED_TRACE(std::string(name) + ", " + std::to_string(orientation));
            host->Set(tag::ScanOrientation, orientation);
            host->Set(tag::XPosition, x / dot);
            host->Set(tag::YPosition, y / dot);
            host->Set(tag::ImageWidth, width / dot);
            host->Set(tag::ImageLength, length / dot);
            PutPaper("form");
            const auto pages = host->ScanAll();
            ASSERT_EQ(pages.size(), 2u) << host->ErrorText(host->end);
            EXPECT_TRUE(pages[0].data == upright(SheetSide::Front, orientation));
            // Seen from behind, 4 and 2 change places, as 6 - 4 = 2 and 6 - 2 = 4, while 3 stays
            // as it is.
            EXPECT_TRUE(pages[1].data == upright(SheetSide::Back, orientation == 3 ? 3 : 6 - orientation));
            // Counts the bytes that aren't zero. Two empty areas would be equal as well, so there
            // has to be something to see in this one.
            EXPECT_GT(std::ranges::count_if(pages[0].data, std::identity()), 500);
        }
        TearDown();
    }
}

TEST_F(WendrelScan, BarCodesLieWhereTheDeliveredPageHasThem) {
    constexpr int code39 = 3;
    // Registers the library's COM classes; a failure is a negative HRESULT, and then going on
    // would prove nothing.
    ASSERT_GE(FindExport<HRESULT()>(LoadLibrary("processing.dll"), "DllRegisterServer")(), 0);
    Begin("DT-R4826");
    host->driver.Send(message::SetLong, TagParameter(tag::BarType, 0), code39);
    std::map<int, DeliveredPage> pages;  // by the edge that goes first; the paper is the same way up
    for (const int edge : {1, 3}) {
        host->Set(tag::ScanOrientation, edge);
        PutPaper("barcode:4711");
        ASSERT_TRUE(host->Scan(pages[edge])) << host->ErrorText(host->end);
    }
    const auto &upright = pages[1].tags, &turned = pages[3].tags;
    // Turned by half a circle, the far end of the code lies where its near end was, counted from
    // the other edge. On a page of 1700 dots, a code of 287 at 300 moves to 1113, and 1113 + 287 =
    // 1700 - 300.
    const auto expectOpposite = [&](int place, int extent, int whole) {
        // Inside a lambda this leaves only the lambda, so the second direction is still checked.
        ASSERT_TRUE(upright.contains(place) && turned.contains(place));
        EXPECT_NEAR(turned.at(place) + turned.at(extent), upright.at(whole) - upright.at(place), 16);
    };
    expectOpposite(tag::BarcodeLeft, tag::BarcodeWidth, tag::ImageWidth);
    expectOpposite(tag::BarcodeTop, tag::BarcodeLength, tag::ImageLength);
}

TEST_F(WendrelScan, CodesAreReadOnAnyKindOfPage) {
    constexpr int code39 = 3, patchcodes = 8, negative = 1405;
    ASSERT_GE(FindExport<HRESULT()>(LoadLibrary("processing.dll"), "DllRegisterServer")(), 0);
    Begin("DT-L3171");
    const std::pair<const char*, std::function<void()>> kinds[] = {
        {"black and white", [] {}},
        {"a negative", [&] { host->Set(negative, 1); }},
        {"dithered", [&] { host->Set(tag::Dither, "Bayer Dither 64"); }},
        {"16 greys", [&] { Choose(ImageKind::Grey, false), host->Set(tag::BitsPerSample, 4); }},
    };
    for (const auto& [name, choose] : kinds) {
        SCOPED_TRACE(name);
        // Each kind starts afresh; otherwise the pages after the negative would be negatives too.
        host->driver.Send(message::ResetTags);
        Choose(ImageKind::Lineart, false);
        // Comes after the plain lineart chosen above, so that a kind can replace it, as the one
        // with 16 greys does.
        choose();
        host->driver.Send(message::SetLong, TagParameter(tag::BarType, 0), code39);
        // The last argument of TagParameter is the place in the list of code types, so both types
        // are looked for on every page.
        host->driver.Send(message::SetLong, TagParameter(tag::BarType, 1), patchcodes);
        PutPaper("barcode:4711, patch:T");
        const auto pages = host->ScanAll();
        ASSERT_THAT(pages, SizeIs(2)) << host->ErrorText(host->end);
        ASSERT_TRUE(pages[0].texts.contains(tag::BarcodeText));
        EXPECT_EQ(pages[0].texts.at(tag::BarcodeText), "4711");
        EXPECT_NEAR(pages[0].tags.at(tag::BarcodeWidth), 287, 3);
        EXPECT_NEAR(pages[0].tags.at(tag::BarcodeLength), 166, 3);
        // Shows that the patch code was found on the second sheet, not which one it was taken for.
        EXPECT_TRUE(pages[1].tags.contains(tag::BarcodeType)) << "T";
    }
}

TEST_F(WendrelScan, TheScannerMeasuresThePaper) {
    constexpr int detectSize = 1403;
    for (const auto& [name, paper] : {std::pair("DT-L3171", "letter"), std::pair("DT-R4826", "poster")}) {
        SCOPED_TRACE(name);
        Begin(name, ImageKind::Grey);
        // A wrong size on purpose: only by measuring can the pages get the size of the paper.
        host->Set(tag::PageSize, "A5 - 148 x 210 mm");
        host->Set(detectSize, 1);
        const LONG width = host->Get(tag::ImageWidth);
        PutPaper(paper);
        const auto pages = host->ScanAll();
        ASSERT_EQ(pages.size(), 1u) << host->ErrorText(host->end);
        const sim::Sheet sheet = sim::ReadStack(paper).front();
        EXPECT_NEAR(pages[0].tags.at(tag::ImageWidth), sheet.width / 6, 16);
        EXPECT_NEAR(pages[0].tags.at(tag::ImageLength), sheet.length / 6, 2);
        // The detected size is for the scan alone, and afterwards the setting has to be what it
        // was before.
        EXPECT_EQ(host->Get(tag::ImageWidth), width) << "the user's own size";

        host->Set(tag::ScanAhead, 1);
        // The long sheet goes between two short ones. If the size of the first held for the whole
        // run, the second page would be cut off at the length of a cheque.
        PutPaper("cheque, " + std::string(paper) + ", cheque");
        std::vector<LONG> lengths;
        for (const DeliveredPage& page : host->ScanAll()) lengths.push_back(page.tags.at(tag::ImageLength));
        ASSERT_THAT(lengths, SizeIs(3)) << host->ErrorText(host->end);
        EXPECT_NEAR(lengths[1], sheet.length / 6, 2) << "longer than the sheet before";
        TearDown();
    }
}

// AwaitSheet puts the user's page size back and measures anew before each sheet, so a short sheet
// after a long one gets its own length.
TEST_F(WendrelScan, EachSheetThatIsFedByHandIsMeasured) {
    constexpr int detectSize = 1403, on = 1;
    Begin("DT-R4826", ImageKind::Grey);
    host->Set(tag::PageSize, "A5 - 148 x 210 mm");
    host->Set(detectSize, 1);
    host->Set(tag::ManualFeed, on);
    host->Set(tag::ManualTimeout, 5);
    host->Set(tag::ScanAhead, 1);
    PutPaper("");
    // Each sheet comes two seconds after the one before, within the limit of five. After the
    // cheque nobody feeds any more, and the limit ends the scan.
    std::thread hand([&] {
        for (const char* sheet : {"letter", "cheque"}) {
            Sleep(2000);
            scanner->PutPaper(sheet);
        }
    });
    std::vector<LONG> lengths;
    for (const DeliveredPage& page : host->ScanAll()) lengths.push_back(page.tags.at(tag::ImageLength));
    // Has to be reached on every way out, so no ASSERT may stand between the start of the thread
    // and here.
    hand.join();
    // A letter of 13200 units gives 13200 / 6 = 2200 lines.
    EXPECT_THAT(lengths, ElementsAre(2200, 1653)) << host->ErrorText(host->end);
}

TEST_F(WendrelScan, TheScannerFindsThePagesLength) {
    for (const char* name : {"MWF 3577", "MWF 3599"}) {
        for (const bool both : {false, true}) {
            Begin(name, ImageKind::Colour, both);
            // The driver now holds the front's data back until EndSide, because the length is
            // known only when all of it has come.
            host->Set(setting::LengthControl, 1);
            for (const char* paper : {"cheque", "letter"}) {
                SCOPED_TRACE(testing::Message() << name << both << paper);
                PutPaper(paper);
                const auto pages = host->ScanAll();
                ASSERT_EQ(pages.size(), both ? 2u : 1u);
                // For the letter 13200 * 200 / 1200 = 2200 lines, on the front as on the back,
                // though the back begins later in the scanner.
                const LONG lines = sim::ReadStack(paper).front().length * resolution / 1200;
                for (const DeliveredPage& page : pages) {
                    EXPECT_EQ(page.tags.at(tag::ImageLength), lines);
                    // Tag and data have to agree: 2200 lines of 1696 dots with three bytes each
                    // are 11193600 bytes.
                    EXPECT_EQ(page.data.size(), static_cast<std::size_t>(lines) * 1696 * 3);
                }
            }
            TearDown();
        }
    }
}

// Two lines share red and blue, so only green is as it should be in each. Those of the back are counted from 17 lines
// before it, as it begins later.
TEST_F(WendrelScan, ColourComesFaster) {
    constexpr int width = 1696, backBegins = 17;
    // Odd numbers of lines leave the last line of the front without a partner.
    const std::pair<const char*, int> cases[] = {{"MWF 3577", 1001}, {"MWF 3599", 1001}, {"MWF 3577", 101}};
    for (const auto& [name, lines] : cases) {
        for (const bool both : {false, true}) {
            SCOPED_TRACE(testing::Message() << name << lines << both);
            Begin(name, ImageKind::Colour, both);
            host->Set(setting::Speed, 2);
            host->Set(tag::ImageLength, lines);
            PutPaper("photo");
            const auto pages = host->ScanAll();
            ASSERT_EQ(pages.size(), both ? 2u : 1u);
            // How much of the photo lies outside the scanner's view on each side, as it's wider
            // than the scanner.
            const int beside =
                (sim::ReadStack("photo").front().width - 10200) / 2;  // sheets go through in the middle
            for (std::size_t i = 0; i < pages.size(); ++i) {
                const auto exact = Photograph("photo", i ? SheetSide::Back : SheetSide::Front,
                                              {.left = beside,
                                               .width = width * 6,
                                               .length = lines * 6,
                                               .kind = ImageKind::Colour,
                                               .backing = 40});
                ASSERT_EQ(pages[i].data.size(), exact.size());
                const auto dot = [&](const std::vector<std::uint8_t>& page, int line, int x, int colour) {
                    return page[static_cast<std::size_t>((line * width + x) * 3 + colour)];
                };
                const int before = i ? backBegins : 0;
                int wrong = 0;
                for (int line = 0; line < lines; ++line) {
                    const int first = (line + before) / 2 * 2 - before;
                    const bool isAlone = first < 0, lacksRed = isAlone || (line == lines - 1 && !both);
                    for (int x = 0; x < width; ++x) {
                        const int green = dot(exact, line, x, 1);
                        wrong +=
                            dot(pages[i].data, line, x, 0) != (lacksRed ? green : dot(exact, first, x, 0));
                        wrong += dot(pages[i].data, line, x, 1) != green;
                        wrong +=
                            dot(pages[i].data, line, x, 2) != (isAlone ? green : dot(exact, first, x, 2));
                    }
                }
                // One check for the whole page: 1001 lines make over five million comparisons, and
                // each failing by itself would flood the log.
                EXPECT_EQ(wrong, 0) << i;
            }
            TearDown();
        }
    }
}

TEST_F(WendrelScan, EachDriverFindsItsOwnScanner) {
    const auto first = sim::FindScanner("MWF 3577"), second = sim::FindScanner("MWF 3599");
    // Both are connected at the same time, so a driver that takes the first scanner it meets would
    // fail for one of the names.
    first->PlugIn();
    second->PlugIn();
    for (const char* name : {"MWF 3577", "MWF 3599"}) {
        Begin(name);
        EXPECT_EQ(CountPages("letter"), 1u) << host->ErrorText(host->end);
        // The paper has gone from the scanner that it was put in, so the page didn't come from the
        // other one.
        EXPECT_EQ(scanner->SheetsLeft(), 0u);
        host.reset();
    }
    first->Unplug();
    second->Unplug();
}

TEST_F(WendrelScan, ControlSheetsChangeWhatTheNextOnesAreScannedAs) {
    constexpr int obey = 1, obeyAndLeaveOut = 2;
    for (const char* name : {"MWF 3577", "DT-L3171"}) {
        SCOPED_TRACE(name);
        Begin(name);
        host->Set(tag::ScanAhead, 1);
        // Patch 2 makes the following sheets two-sided and patch 1 one-sided again. Obeyed and
        // delivered, the five sheets give 1 + 1 + 2 + 2 + 1 = 7 pages; with the control sheets
        // left out, 1 + 2 + 1 = 4.
        for (const auto& [how, pages] : {std::pair(obey, 7u), {obeyAndLeaveOut, 4u}}) {
            host->Set(setting::ControlSheets, how);
            PutPaper("letter, patch:2, letter, patch:1, letter");
            const auto scanned = host->ScanAll();
            ASSERT_EQ(scanned.size(), pages) << host->ErrorText(host->end);
            // A last page that is a front shows that patch 1 was obeyed as well.
            EXPECT_TRUE(scanned.back().data == Photograph("letter", SheetSide::Front, {}));
            host->Set(tag::ScanAheadMaxPages, 2);
            PutPaper("letter, patch:2, letter*2");
            // With short runs the change also has to reach sheets of a later run: 1 + 1 + 2 + 2 =
            // 6 pages, or 5 without the control sheet.
            EXPECT_EQ(host->ScanAll().size(), how == obey ? 6u : 5u) << "by twos";
            host->Set(tag::ScanAheadMaxPages, 0);
        }
        host->Set(tag::ScanOrientation, 3);
        Choose(ImageKind::Lineart, true);
        PutPaper("letter, patch:6, letter");
        // Control sheets are still left out here, so the pages are two of the first letter and one
        // of the second: the patch has switched to one side.
        EXPECT_EQ(host->ScanAll().size(), 3u) << "upside down it is a 1";
        host->Set(tag::ScanOrientation, 1);
        Choose(ImageKind::Lineart, false);
        if (std::string_view(name) == "DT-L3171") {
            PutPaper("photo, patch:4, photo");
            const auto pages = host->ScanAll();
            ASSERT_EQ(pages.size(), 2u);
            // The same photo goes through twice, so only the control sheet between can have made
            // the difference.
            EXPECT_FALSE(pages[0].data == pages[1].data) << "one with halftone";
        }
        TearDown();
    }
}

TEST_F(WendrelScan, AStopEndsAScanThatLooksForControlSheets) {
    Begin("MWF 3577");
    host->Set(tag::ScanAhead, 1);
    host->Set(setting::ControlSheets, 1);
    PutPaper("letter*5");
    DeliveredPage page;
    ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
    // Asks for a stop in the middle of the stack; the sheets already on their way are still
    // delivered.
    host->Set(tag::ScanAhead, 0);
    while (host->ScanNext(page)) {
    }
    EXPECT_EQ(host->end, error::NoPage);
    // At most three of five sheets may have been drawn in. A driver that ignored the stop would
    // leave none.
    EXPECT_GE(scanner->SheetsLeft(), 2u);
}

TEST_F(WendrelScan, PagesAreCodedAsWellAsTheUserWants) {
    constexpr int quality = 5002;
    Begin("MWF 3577", ImageKind::Colour);
    std::vector<std::size_t> sizes;
    for (const int percent : {20, 90}) {
        host->Set(quality, percent);
        PutPaper("photo");
        EXPECT_EQ(host->ScanTo("C:\\page.jpg", "BGR2RGB|RAS2JPG"), 0);
        // Read at once, as the next round writes to the same file.
        sizes.push_back(ReadWholeFile("C:\\page.jpg").value_or("").size());
    }
    // Only the order of the sizes is checked, since the sizes themselves depend on the coder.
    EXPECT_LT(sizes[0], sizes[1]);
}

// The scanner draws the last sheet in while the one before it is read. A new job begins behind it.
TEST_F(WendrelScan, AJobEndsBehindItsLastSheet) {
    constexpr int separators = 1447, separatorDetected = 1448;
    Begin("MWF 3599");
    host->Set(tag::ScanAhead, 1);
    host->Set(separators, 1);
    PutPaper("letter*3");
    for (const DeliveredPage& page : host->ScanAll())
        EXPECT_FALSE(page.tags.contains(separatorDetected)) << "it would begin a job";
    // It is told behind the last page, so it's found at the host and not among the tags of a page.
    EXPECT_EQ(host->Get(separatorDetected), 1);
}

}  // namespace
