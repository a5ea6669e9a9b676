/*
 * Drives the fulmar driver through its host interface against simulated scanners, and compares the
 * pages with pictures worked out from the same paper. The suite registers the scanners once, all
 * unplugged; Start plugs one in and loads a new driver for it. A test then sets tags, puts paper
 * in and scans, often several times with the same driver. The scanner objects outlive the single
 * test, so what a test makes them do is mostly taken back before it ends. Stop closes the driver
 * and fails the test if the simulator has complained about what it was sent.
 */
#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/file.h>

#include <filesystem>
#include <thread>

#include "drivers/ostrel/testing/scans.h"
#include "platform/system/descriptor.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/sync.h"
#include "sim/profiles/fulmar.h"
#include "sim/simulator.h"

namespace {

using sim::FulmarScanner;
using sim::ImageKind;
using sim::SheetSide;
using sim::unitsPerInch;
using testing::IsEmpty;
using namespace setting;

// Choose sets this and Photograph computes with it. Pages are compared byte for byte, so the two
// have to agree.
constexpr int resolution = 150;

// The last two fields decide which sources are tried and whether the model is also run in turn.
struct Model {
    const char* name;
    int number;
    bool hasBack, hasGlass;
};
// The numbers are the driver's own model numbers. Less 150 they also give the SCSI address in
// SetUpTestSuite, so s95 gets 1.
constexpr Model models[] = {{"s85", 150, false, false},
                            {"s95", 151, true, false},
                            {"s00", 152, false, true},
                            {"s10", 153, true, true}};

// A user's own go before those beside the driver.
void InstallColourTables() {
    const std::filesystem::path folder = LinuxPath(WindowsFolder() + "\\orrinlt\\colortbl\\s85s95");
    std::filesystem::create_directories(folder);
    for (const char* table : {"text", "photo"}) {
        const std::string name = std::string("s85s95-") + table + ".TVRLUT";
        // Where two module folders have the same table, the first one counts. A table left by an
        // earlier run stays too; without skip_existing, copy_file would throw on it.
        for (const std::filesystem::path modules : ModuleFolders())
            if (exists(modules / name))
                copy_file(modules / name, folder / name, std::filesystem::copy_options::skip_existing);
    }
}

// Holds the running scanner and host for a test. Start may be called again at any point, since it
// stops what runs before.
class Fulmar : public OstrelScans<FulmarScanner> {
  protected:
    // Each model is registered twice, as "Ostrel Scanner s95" and as "Ostrel Scanner s95 in turn",
    // the second interlaced and on SCSI. They are unplugged at once, so that a driver finds just
    // the one that Start plugs in.
    static void SetUpTestSuite() {
        InstallColourTables();
        for (const Model& model : models) {
            for (const bool inTurn : {false, true}) {
                const std::string name = std::string("Ostrel Scanner ") + model.name;
                sim::AddScanner(
                    inTurn ? name + " in turn" : name,
                    {{"Profile", "fulmar"},
                     {"Connection", inTurn ? "SCSI 1-" + std::to_string(model.number - 150) : "Still Image"},
                     {"Product", std::string(model.name) + " Scanner"},
                     {"Interlaced", inTurn ? "1" : "0"},
                     {"Glass", "form"}})
                    ->Unplug();
            }
        }
    }
    // The clock runs twenty times as fast, so 100 ms of real time count as 2 seconds. A null key
    // deletes the whole section, and with it what an earlier test has saved.
    void SetUp() override {
        testclock::SetSpeed(20);
        WritePrivateProfileString("fulmar", nullptr, nullptr, "setscan.ini");
    }
    // The driver is closed while the clock is still fast; the other way round, any wait in closing
    // would take its full time.
    void TearDown() override {
        Stop();
        testclock::Restore();
    }

    // The scanner has to be on and plugged in before the host is made, because the driver asks it
    // what it is while loading. The name without "Ostrel Scanner " is enough, as in "s95 in turn".
    void Start(const std::string& model = "s95") {
        Stop();
        scanner = std::static_pointer_cast<FulmarScanner>(sim::FindScanner("Ostrel Scanner " + model));
        scanner->PowerCycle();
        scanner->PlugIn();
        for (const char* choice : {"Model", "Connection"})
            WritePrivateProfileString("fulmar", choice, nullptr, "setscan.ini");
        // Model and Connection were deleted just before, so the driver can't go back to the
        // scanner of an earlier Start. The other saved settings stay within a test.
        host.emplace("fulmar");
        ASSERT_EQ(host->result, 0) << host->ErrorText(host->result);
    }
    // The host goes first, so that what the driver sends while closing is judged as well. With no
    // scanner there is nothing to look over, which makes a second call harmless.
    void Stop() {
        host.reset();
        if (!scanner) return;
        EXPECT_THAT(scanner->Complaints(), IsEmpty());
        scanner->Unplug();
        scanner = nullptr;
    }

    void Choose(int scanType, ImageKind kind, int dotsPerInch = resolution) {
        host->Set(tag::ScanType, scanType);
        SetKind(kind, dotsPerInch);
    }
    // Photometric 2 is RGB and 0 means that white is zero. So white paper is 255 in colour pages
    // but 0 in grey and black-and-white ones, which tests that look at bytes have to allow for.
    void SetKind(ImageKind kind, int dotsPerInch) {
        SetMode(kind);
        host->Set(tag::PhotometricInterpretation, kind == ImageKind::Colour ? 2 : 0);
        host->Set(tag::XResolution, dotsPerInch);
        host->Set(tag::YResolution, dotsPerInch);
    }
};

// What the driver should deliver for a letter page, at the suite's resolution. From the feeder the
// picture also depends on the width of the path and the backing behind the paper; on the glass the
// width is given as 0.
Bytes Photograph(const std::string& paper, SheetSide side, ImageKind kind, bool isOnGlass) {
    return PhotographLetter(paper, side, kind, resolution, isOnGlass ? 0 : FulmarScanner::pathWidth,
                            FulmarScanner::backing);
}

TEST_F(Fulmar, EachModelDeliversEachSideInEachKindOfImage) {
    for (const Model& model : models) {
        for (const char* way : {"", " in turn"}) {
            // The interlaced connection is about two sides arriving mixed, so models without a
            // back are run once. That leaves six runs: s85 and s00 once, s95 and s10 twice.
            if (*way && !model.hasBack) continue;
            Start(model.name + std::string(way));
            for (const auto& [scanType, sides] : SourcesOf(model.hasBack, model.hasGlass)) {
                for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
                    SCOPED_TRACE(model.name + std::string(way) + ", scan type " + std::to_string(scanType) +
                                 ", image type " + std::to_string(static_cast<int>(kind)));
                    PutPaper("form*2");
                    Choose(scanType, kind);
                    const auto pages = ScanFrom(scanType);
                    ASSERT_EQ(pages.size(), sides.size()) << host->ErrorText(host->end);
                    // The comparison stands inside EXPECT_TRUE, so a failure prints the page's
                    // number and not megabytes of picture.
                    for (std::size_t i = 0; i < pages.size(); ++i)
                        EXPECT_TRUE(pages[i].data ==
                                    Photograph("form", sides[i], kind, scanType == scan_type::Flatbed))
                            << i;
                }
            }
        }
    }
}

// Some computers' USB gives what it has at the moment and calls it good.
TEST_F(Fulmar, PagesAreWholeWhateverComesAtOnce) {
    for (const char* model : {"s95", "s95 in turn"}) {
        Start(model);
        Choose(scan_type::Duplex, ImageKind::Colour);
        PutPaper("form");
        scanner->GiveAtMost(10'000);
        const auto pages = host->ScanAll();
        // Taken back before the assertion, which leaves the test at once when it fails. The
        // scanner is shared with later tests and would go on giving small pieces.
        scanner->GiveAtMost(SIZE_MAX);
        ASSERT_EQ(pages.size(), 2u) << host->ErrorText(host->end);
        for (std::size_t i = 0; i < pages.size(); ++i) {
            const SheetSide side = i ? SheetSide::Back : SheetSide::Front;
            EXPECT_TRUE(pages[i].data == Photograph("form", side, ImageKind::Colour, false)) << model << i;
        }
    }
}

TEST_F(Fulmar, LinesThatDoNotComeArePaper) {
    Start();
    // Colour lacks three times as much as grey, 3 x 710,000 = 2,130,000, because it has three
    // bytes for each pixel. So both lose the same number of lines.
    for (const auto& [kind, missing] : {std::pair{ImageKind::Lineart, 50'000},
                                        {ImageKind::Grey, 710'000},  // from the signature on
                                        {ImageKind::Colour, 2'130'000}}) {
        Choose(scan_type::Feeder, kind);
        PutPaper("letter");
        scanner->Behave({.missing = static_cast<std::size_t>(missing)});
        const auto pages = host->ScanAll();
        ASSERT_EQ(pages.size(), 1u) << host->ErrorText(host->end);
        // Looks at the last tenth alone, which lies within what was held back: of a letter page's
        // 1650 lines at 150 dpi, the last 165.
        const std::span<const std::uint8_t> data = pages[0].data, end = data.last(data.size() / 10);
        // Every byte has to be paper: 255 in colour, 0 in the other two, where white is zero.
        EXPECT_EQ(std::ranges::count(end, kind == ImageKind::Colour ? 255 : 0), std::ssize(end))
            << static_cast<int>(kind);
    }
    scanner->Behave({});
}

// Both sides of a sheet carry the same number, and the count begins at 1 again with the next
// stack. OnStackStart sets it back, so the second round may not go on with 3. Scanning ahead must
// not change the numbers, although sheets are then fed before their pages are asked for.
TEST_F(Fulmar, SheetsAreCountedThroughABatch) {
    constexpr int number = 1763;
    Start();
    host->Set(tag::ScanType, scan_type::Duplex);
    SetMode(ImageKind::Lineart);
    for (const bool scansAhead : {false, true}) {
        host->Set(tag::ScanAhead, scansAhead);
        PutPaper("letter*2");
        std::vector<LONG> numbers;
        for (const DeliveredPage& page : host->ScanAll()) numbers.push_back(page.tags.at(number));
        EXPECT_THAT(numbers, testing::ElementsAre(1, 1, 2, 2));
        host->driver.Send(message::Flush);
    }
}

// ---- Two images of a side

TEST_F(Fulmar, BothImagesOfEachSideComeFromOnePass) {
    Start();
    host->Set(tag::ScanType, scan_type::Duplex);
    host->Set(tag::WindowCountFront, 2);
    host->Set(tag::WindowCountBack, 2);
    // Positive windows are images of the front, negative ones of the back. The pages are expected
    // in just this order, so the list serves both for setting up and for checking.
    const struct {
        int window;
        ImageKind kind;
    } images[] = {
        {1, ImageKind::Colour}, {2, ImageKind::Lineart}, {-1, ImageKind::Lineart}, {-2, ImageKind::Grey}};
    for (const auto& [window, kind] : images) {
        host->Set(tag::Window, window);
        SetKind(kind, resolution);
    }
    host->Set(tag::Window, 0);
    PutPaper("form");
    constexpr int scan = 0x1B;
    // The count goes on from earlier commands, so only the difference says anything. One scan
    // command for four pages shows that the sheet wasn't fed again for the second images.
    const int before = scanner->CountOf(scan);
    const auto pages = host->ScanAll();
    ASSERT_EQ(pages.size(), std::size(images)) << host->ErrorText(host->end);
    for (std::size_t i = 0; i < pages.size(); ++i) {
        const SheetSide side = images[i].window > 0 ? SheetSide::Front : SheetSide::Back;
        EXPECT_TRUE(pages[i].data == Photograph("form", side, images[i].kind, false))
            << i << ": " << pages[i].tags.at(tag::ImageWidth) << " x " << pages[i].tags.at(tag::ImageLength)
            << " x " << pages[i].tags.at(tag::SamplesPerPixel) << " x "
            << pages[i].tags.at(tag::BitsPerSample) << " " << pages[i].data.size() << " c"
            << pages[i].tags.at(tag::Compression);
    }
    EXPECT_EQ(scanner->CountOf(scan) - before, 1);
}

TEST_F(Fulmar, EachImageHasItsOwnResolutionAndCropping) {
    Start();
    host->Set(tag::ScanType, scan_type::Feeder);
    host->Set(tag::WindowCountFront, 2);
    host->Set(tag::Window, 1);
    SetKind(ImageKind::Colour, 75);
    host->Set(tag::Window, 2);
    SetKind(ImageKind::Lineart, 300);
    // Set while window 2 is chosen, so only the second image is cut to the document. The first
    // stays a full letter page.
    host->Set(DetectPageSize, 1);
    host->Set(tag::Window, 0);
    PutPaper("askew");
    const auto pages = host->ScanAll();
    ASSERT_EQ(pages.size(), 2u) << host->ErrorText(host->end);
    const sim::Sheet cheque = sim::ReadStack("askew").front();
    EXPECT_EQ(pages[0].tags.at(tag::ImageWidth), letterWidth * 75 / unitsPerInch);
    // A letter page of 11 inches at 75 dpi has 825 lines, whatever the paper's own size.
    EXPECT_EQ(pages[0].tags.at(tag::ImageLength), letterLength * 75 / unitsPerInch);
    // Edges are found in the picture, so the size may be off by 4 pixels, at 300 dpi about a third
    // of a millimetre.
    EXPECT_NEAR(pages[1].tags.at(tag::ImageWidth), cheque.width * 300 / unitsPerInch, 4);
    EXPECT_NEAR(pages[1].tags.at(tag::ImageLength), cheque.length * 300 / unitsPerInch, 4);
}

// The scanners with a glass begin with black and white, and their second camera sees colour.
TEST_F(Fulmar, ASecondPictureIsOfTheOtherKindFromTheStart) {
    // No kind is set here, so the driver's own defaults are tested. Identify lets models from 152
    // on begin bitonal: the s10 starts with 1 sample, the s95 with 3.
    for (const auto& [model, firstSamples] : {std::pair("s95", 3), {"s10", 1}}) {
        SCOPED_TRACE(model);
        Start(model);
        host->Set(tag::ScanType, scan_type::Feeder);
        host->Set(tag::WindowCountFront, 2);
        PutPaper("cheque");
        const auto pages = host->ScanAll();
        ASSERT_EQ(pages.size(), 2u) << host->ErrorText(host->end);
        EXPECT_EQ(pages[0].tags.at(tag::SamplesPerPixel), firstSamples);
        // The other kind of the two: 4 - 3 = 1 and 4 - 1 = 3.
        EXPECT_EQ(pages[1].tags.at(tag::SamplesPerPixel), 4 - firstSamples);
        EXPECT_NE(pages[0].tags.at(tag::BitsPerSample), pages[1].tags.at(tag::BitsPerSample));
    }
}

TEST_F(Fulmar, CutsDocumentsOutAndLeavesBlankOnesOut) {
    Start();
    Choose(scan_type::Feeder, ImageKind::Colour);
    host->Set(DetectPageSize, 1);
    host->Set(BlankColor, 2);
    PutPaper("letter, askew, blank, skewed");
    const auto pages = host->ScanAll();
    ASSERT_EQ(pages.size(), 3u) << host->ErrorText(host->end);
    // Four sheets went in, and the blank third one is missing here. The pages after it have to
    // move up, so the third page is compared with "skewed".
    const char* papers[] = {"letter", "askew", "skewed"};
    for (std::size_t i = 0; i < pages.size(); ++i) {
        const sim::Sheet sheet = sim::ReadStack(papers[i]).front();
        EXPECT_NEAR(pages[i].tags.at(tag::ImageWidth), sheet.width * resolution / unitsPerInch, 3);
        EXPECT_NEAR(pages[i].tags.at(tag::ImageLength), sheet.length * resolution / unitsPerInch, 3);
        // The tag holds ten times the sheet's skew, so the tolerance of 2 is 0.2 of the sheet's
        // own unit.
        EXPECT_NEAR(pages[i].tags.at(DetectedSkewAngle), sheet.skew * 10, 2);
    }
}

TEST_F(Fulmar, BlankSidesOfSmallSheetsAreLeftOutOfLetterPages) {
    Start();
    // Each kind of image has a blank limit of its own, so each round sets the one that belongs to
    // its kind.
    for (const auto& [kind, limit] : {std::pair{ImageKind::Lineart, BlankBitonal},
                                      {ImageKind::Grey, BlankGrayscale},
                                      {ImageKind::Colour, BlankColor}}) {
        Choose(scan_type::Duplex, kind);
        host->Set(limit, 1);
        for (const std::size_t missing : {0, 100'000}) {  // a side may end early
            SCOPED_TRACE(missing);
            scanner->Behave({.missing = missing});
            PutPaper("photo, cheque");  // nothing is on the photo's back
            // Two sheets have four sides and one of them is blank, which leaves three. A side that
            // ends early is filled with paper, and that filling may neither save the blank side
            // nor cost a printed one.
            EXPECT_THAT(host->ScanAll(), testing::SizeIs(3)) << host->ErrorText(host->end);
        }
    }
    scanner->Behave({});
}

TEST_F(Fulmar, TurnsWhatItCutsOut) {
    Start();
    Choose(scan_type::Feeder, ImageKind::Colour);
    host->Set(DetectPageSize, 1);
    host->Set(tag::ScanOrientation, 2);
    PutPaper("cheque");
    DeliveredPage page;
    ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
    const sim::Sheet sheet = sim::ReadStack("cheque").front();
    // Turned by a quarter, the page is as wide as the sheet is long, and the other way round.
    EXPECT_NEAR(page.tags.at(tag::ImageWidth), sheet.length * resolution / unitsPerInch, 3);
    EXPECT_NEAR(page.tags.at(tag::ImageLength), sheet.width * resolution / unitsPerInch, 3);
    // The byte count has to be that of the turned page. Lines are padded differently once width
    // and length are exchanged, so the count from before turning need not fit.
    EXPECT_EQ(page.tags.at(PageBytes), page.data.size());
    EXPECT_EQ(page.tags.at(DetectPageSize), 1);  // what it was made with
    host->driver.Send(message::Flush);
}

TEST_F(Fulmar, TakesTheGlassWhenTheFeederIsEmpty) {
    Start("s10");
    Choose(scan_type::Automatic, ImageKind::Colour);
    PutPaper("letter*2");
    // The batch ends with the feeder's two sheets and doesn't go on to the glass by itself.
    EXPECT_EQ(host->ScanAll().size(), 2u) << host->ErrorText(host->end);
    scanner->TakePaperOut();
    testclock::Advance(1000);
    DeliveredPage page;
    ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
    // "form" was laid on the glass when the scanner was registered. The feeder held letters, so
    // this picture can only come from the glass.
    EXPECT_TRUE(page.data == Photograph("form", SheetSide::Front, ImageKind::Colour, true));
    host->driver.Send(message::Flush);
}

// ---- Settings

TEST_F(Fulmar, EachSettingChangesThePage) {
    // Each row has the kind of image, the paper, what is set for both scans, and the one setting
    // that is changed for the second. EdgeFill 2 stands among the common settings of the four
    // margins because a margin shows only while filling is on. In the blank rows the change is
    // that the page is left out.
    const std::vector<ChangingSetting> settings = WithHostSettings({
        {ImageKind::Lineart, "photo", {{tag::Brightness, -3}}, {tag::Contrast, 90}},
        {ImageKind::Lineart, "swatches", {}, {Dropout, 3}},
        {ImageKind::Colour, "letter", {{EdgeFill, 1}, {EdgeFillLeft, 100}}, {EdgeFill, 2}},
        {ImageKind::Colour, "letter", {{EdgeFill, 2}}, {EdgeFillLeft, 100}},
        {ImageKind::Colour, "letter", {{EdgeFill, 2}}, {EdgeFillRight, 100}},
        {ImageKind::Colour, "letter", {{EdgeFill, 2}}, {EdgeFillTop, 100}},
        {ImageKind::Colour, "letter", {{EdgeFill, 2}}, {EdgeFillBottom, 100}},
        {ImageKind::Grey, "letter", {}, {ColourTable, "Photo"}},
        {ImageKind::Lineart, "blank", {}, {BlankBitonal, 1}},
        {ImageKind::Grey, "blank", {}, {BlankGrayscale, 1}},
    });
    // A new driver for every scan, so that a setting of one row can't colour the next.
    ExpectEachChangesThePage(settings, [&](const char* paper, ImageKind kind) {
        Start();
        Choose(scan_type::Feeder, kind);
        PutPaper(paper);
    });
}

// What the glass shows less of is whole again in the feeder: a long page, and the largest that is looked for.
TEST_F(Fulmar, PagesChosenOnTheGlassAreWholeInTheFeeder) {
    Start("s10");
    host->Set(tag::XResolution, resolution);
    // Chooses the source and gives the length it then offers, in whole inches: 1650 lines / 150 =
    // 11.
    const auto inches = [&](LONG scanType) {
        host->Set(tag::ScanType, scanType);
        return host->Get(tag::ImageLength) / resolution;
    };
    EXPECT_EQ(inches(scan_type::Flatbed), 11);
    // Chosen while the glass is the source, which can't show 14 inches. The driver has to remember
    // the wish and not just the shortened length, or the feeder would get 11 below.
    host->Set(tag::PageSize, "Legal - 8.5 x 14 in");
    EXPECT_EQ(inches(scan_type::Feeder), 14);
    EXPECT_EQ(inches(scan_type::Flatbed), 11);
    host->Set(DetectPageSize, 1);
    EXPECT_EQ(inches(scan_type::Feeder), 14);
}

TEST_F(Fulmar, SettingsForBothSidesReachTheBack) {
    Start();
    Choose(scan_type::Duplex, ImageKind::Grey);
    const std::pair<int, LONG> settings[] = {
        {Dropout, 1}, {DropoutThreshold, 20}, {DropoutBackground, 200}, {EdgeFill, 2}, {EdgeFillLeft, 50}};
    // No window has been chosen yet, and in this state a setting goes to both sides. Choosing the
    // back afterwards only reads it there.
    for (const auto& [tag, value] : settings) host->Set(tag, value);
    host->Set(tag::Window, -1);
    for (const auto& [tag, value] : settings) EXPECT_EQ(host->Get(tag), value) << tag;
    host->Set(EdgeFillLeft, 70);
    host->Set(tag::Window, 1);
    // With a window chosen, a setting stays on its side: the back has 70 now, the front keeps 50.
    EXPECT_EQ(host->Get(EdgeFillLeft), 50);
}

TEST_F(Fulmar, AColourTableCountsForASecondPicture) {
    const auto scan = [&](const char* table) {
        Start();
        host->Set(tag::ScanType, scan_type::Feeder);
        host->Set(tag::WindowCountFront, 2);
        // The loop ends with window 2 chosen, so the table set after it belongs to the colour
        // image. The first image is black and white and is not looked at.
        for (const auto& [window, kind] : {std::pair(1, ImageKind::Lineart), {2, ImageKind::Colour}}) {
            host->Set(tag::Window, window);
            SetKind(kind, resolution);
        }
        host->Set(ColourTable, table);
        host->Set(tag::Window, 0);
        PutPaper("letter");
        const auto pages = host->ScanAll();
        return pages.size() == 2 ? pages[1].data : Bytes();
    };
    EXPECT_TRUE(scan("Photo") != scan("Text with Pictures"));
}

TEST_F(Fulmar, EachSideHasAColourTableOfItsOwn) {
    const auto scan = [&](const char* ofBack) {
        Start();
        Choose(scan_type::Duplex, ImageKind::Colour);
        // The front has "Photo" in both scans and the back alone changes. So the fronts have to be
        // equal and the backs different; a table that reached both sides would fail the first of
        // these.
        for (const auto& [window, table] : {std::pair(1, "Photo"), {-1, ofBack}}) {
            host->Set(tag::Window, window);
            host->Set(ColourTable, table);
        }
        host->Set(tag::Window, 0);
        PutPaper("letter");
        return host->ScanAll();
    };
    const auto alike = scan("Photo"), different = scan("Text with Pictures");
    ASSERT_THAT(alike, testing::SizeIs(2));
    ASSERT_THAT(different, testing::SizeIs(2));
    EXPECT_TRUE(alike[0].data == different[0].data);
    EXPECT_TRUE(alike[1].data != different[1].data);
}

TEST_F(Fulmar, TheScannerUnderstandsAnyMixtureOfSettings) {
    // The values needn't fit together or fit the paper: a width of 5000 at 75 dpi is over 66
    // inches. The driver has to make something acceptable of them, and the simulator's complaints,
    // checked in Stop, tell whether it did.
    const std::vector<std::pair<int, std::vector<LONG>>> choices = {
        {tag::ScanType, {scan_type::Automatic, scan_type::Feeder, scan_type::Duplex, scan_type::BackOnly}},
        {tag::WindowCountFront, {1, 2}},
        {tag::WindowCountBack, {1, 2}},
        {tag::SamplesPerPixel, {1, 3}},
        {tag::BitsPerSample, {1, 8}},
        {tag::XResolution, {75, 100, 150, 200, 240, 300}},
        {tag::YResolution, {75, 100, 150, 200, 240, 300}},
        {tag::Compression, {1, 4, 6}},
        {tag::Brightness, {-3, 1, 128, 255}},
        {tag::Contrast, {0, 1, 100}},
        {tag::XPosition, {0, 17, 300}},
        {tag::YPosition, {0, 17, 300}},
        {tag::ImageWidth, {100, 333, 5000}},
        {tag::ImageLength, {100, 333, 5000}},
        {tag::ScanOrientation, {1, 2}},
        {tag::DataOrientation, {1, 2}},
        {Deskew, {0, 1}},
        {DetectPageSize, {0, 1}},
        {Aggressive, {0, 1}},
        {CroppingType, {0, 1}},
        {Dropout, {0, 1, 2, 3}},
        {Adaptive, {0, 1}},
        {Noise, {0, 1, 2}},
        {LengthCheck, {0, 1, 2}},
        {EdgeFill, {0, 1, 2}},
        {EdgeFillLeft, {0, 90}},
    };
    // The lambda starts the model anew and puts in small sheets, so a mixture doesn't inherit from
    // the one before.
    ExpectAnyMixtureWorks(4711, {"s85", "s95", "s95 in turn", "s00", "s10"}, choices, [&](const char* model) {
        Start(model);
        PutPaper("cheque*2");
    });
}

// ---- Troubles

TEST_F(Fulmar, TroublesEndWithTheirTextAndTheNextBatchWorks) {
    constexpr int anyError = 0;  // each connection notices it in its own way
    // What is left out of a case means no pages and nothing to mend. NoPage is the ordinary end of
    // a batch, so "lamp that warms up" with NoPage and 3 pages is a success, while "cold lamp"
    // waits an hour in vain and fails.
    const struct {
        const char* name;
        std::function<void(FulmarScanner&)> cause;
        int end;
        std::size_t pages = 0;
        std::function<void(FulmarScanner&)> mend = [](FulmarScanner&) {};
    } cases[] = {
        {"jam", [](auto& scanner) { scanner.FailPage(2, sim::Trouble::Jam); }, error::PaperJam, 1},
        {"jam in a page",
         [](auto& scanner) {
             // The report comes while the picture is being read, so the first page is never
             // completed and none is delivered. A jam at sheet 2 still leaves the page before it.
             constexpr int read = 0x28;
             scanner.AnswerWith(read, {.key = 3, .code = 0x80, .qualifier = 1, .incorrectLength = true});
         },
         error::PaperJam},
        {"cover", [](auto& scanner) { scanner.OpenCover(true); }, error::CoverOpen, 0,
         [](auto& scanner) { scanner.OpenCover(false); }},
        {"unplugged", [](auto& scanner) { scanner.UnplugAfter(1'000'000); }, anyError, 0,
         [](auto& scanner) { scanner.PlugIn(); }},
        {"switched off and on", [](auto& scanner) { scanner.PowerCycle(); }, error::NoPage, 3},
        {"silent", [](auto& scanner) { scanner.StopAnswering(); }, anyError, 0,
         [](auto& scanner) { scanner.PlugIn(); }},
        {"cold lamp", [](auto& scanner) { scanner.WarmUp(std::chrono::hours(1)); }, error::CheckCondition, 0,
         [](auto& scanner) { scanner.WarmUp({}); }},
        {"lamp that warms up", [](auto& scanner) { scanner.WarmUp(std::chrono::milliseconds(500)); },
         error::NoPage, 3},
        {"no paper", [](auto& scanner) { scanner.TakePaperOut(); }, error::NoPage},
    };
    for (const char* model : {"s95", "s95 in turn"}) {
        for (const auto& c : cases) {
            SCOPED_TRACE(std::string(model) + ", " + c.name);
            Start(model);
            Choose(scan_type::Feeder, ImageKind::Grey);
            PutPaper("cheque*3");
            // The trouble begins after the driver has started and the settings are made, so it
            // strikes the scan and not the identification.
            c.cause(*scanner);
            EXPECT_EQ(host->ScanAll().size(), c.pages);
            // Where the number differs by connection, it's enough that the batch doesn't end as if
            // the paper had simply run out.
            EXPECT_TRUE(c.end == anyError ? host->end != error::NoPage : host->end == c.end)
                << host->end << ": " << host->ErrorText(host->end);
            EXPECT_NE(host->ErrorText(host->end), "");
            // The same driver goes on without a new Start, so it has to recover by itself once the
            // cause is gone.
            c.mend(*scanner);
            PutPaper("cheque");
            EXPECT_EQ(host->ScanAll().size(), 1u) << host->ErrorText(host->end);
        }
    }
}

TEST_F(Fulmar, AScannerThatWasSwitchedOffAndOnTellsOfItsPaper) {
    Start();
    // The driver is already running when the power goes. SCSI devices answer with a unit attention
    // after switching on, and that may not be taken for an empty feeder.
    scanner->PowerCycle();
    PutPaper("cheque");
    DeliveredPage page;
    EXPECT_TRUE(host->ScanNext(page)) << host->ErrorText(host->end);
    host->driver.Send(message::Flush);
}

TEST_F(Fulmar, TellsWhyACommandTakesItsTime) {
    using namespace std::chrono_literals;
    constexpr int text = 1120;
    Start();
    Choose(scan_type::Feeder, ImageKind::Lineart);
    PutPaper("cheque");
    std::string told;
    // ScanAll keeps this thread busy until the page is there, so a second one has to look for the
    // window and read its text. Both loops have a limit; without it, join would hang if the notice
    // never came.
    std::thread somebody([&] {
        HWND notice = 0;
        for (const Deadline limit(200'000); !notice && !limit.Passed(); Sleep(100))
            notice = FindWindow(nullptr, "Scanner");
        for (const Deadline limit(20'000); told.empty() && !limit.Passed(); Sleep(100))
            told = WindowText(GetDlgItem(notice, text));
    });
    constexpr int scan = 0x1B;
    // The delay is real time and the clock runs twenty times as fast: 1300 ms x 20 = 26,000 ms.
    scanner->AnswerLate(1300ms, scan);  // 26 seconds here
    // This has to be an EXPECT: an ASSERT would leave the test with the thread still running, and
    // destroying a joinable std::thread ends the program.
    EXPECT_EQ(host->ScanAll().size(), 1u) << host->ErrorText(host->end);
    // The other thread writes told, so it may be read only after the join.
    somebody.join();
    EXPECT_THAT(told, testing::HasSubstr("Please wait"));
}

TEST_F(Fulmar, WaitsAreBrokenOffAtOnce) {
    // The driver calls this while it waits, and an error as the answer breaks the wait off.
    const auto hadEnough = [](LPARAM) -> LRESULT { return error::Cancelled; };
    // The causes are only stored here and run after Start, because Start makes the host that the
    // second one uses.
    const std::pair<const char*, std::function<void()>> waits[] = {
        {"lamp", [&] { scanner->WarmUp(std::chrono::hours(1)); }},
        {"paper", [&] { host->Set(Timeout, 30), scanner->TakePaperOut(); }}};
    for (const auto& [name, begin] : waits) {
        SCOPED_TRACE(name);
        Start();
        Choose(scan_type::Feeder, ImageKind::Grey);
        PutPaper("cheque");
        begin();
        // The plus turns the lambda into a plain function pointer, which can then be passed as a
        // number. It works only as long as nothing is captured.
        host->driver.Send(message::SetLong, tag::YieldProcedure, reinterpret_cast<LPARAM>(+hadEnough));
        testclock::SetSpeed(2);  // else a busy computer has no time at all
        const DWORD start = GetTickCount();
        DeliveredPage page;
        EXPECT_FALSE(host->Scan(page));
        EXPECT_EQ(host->end, error::Cancelled) << host->ErrorText(host->end);
        host->driver.Send(message::Flush);
        // The lamp would need an hour and the paper has a timeout of 30, so ending within 5000
        // ticks shows that the wait was broken off and didn't run out.
        EXPECT_LT(GetTickCount() - start, 5000u);
        testclock::SetSpeed(20);
        host->driver.Send(message::SetLong, tag::YieldProcedure, LPARAM{0});

        // A lambda without captures can't reach the test's host, so the pointer is static. It is
        // set again in each round, since Start has made a new host by then.
        static DriverHost* stopped = nullptr;
        stopped = &*host;
        // Answers 0, which lets the wait go on, but switches scanning ahead off from within it.
        // That alone has to end the question below.
        const auto stop = [](LPARAM) -> LRESULT { return stopped->Set(tag::ScanAhead, LONG{0}), 0; };
        host->driver.Send(message::SetLong, tag::YieldProcedure, reinterpret_cast<LPARAM>(+stop));
        const DWORD question = GetTickCount();
        EXPECT_FALSE(host->ScanNext(page));
        EXPECT_LT(GetTickCount() - question, 10'000u) << "stopped";
        host->driver.Send(message::SetLong, tag::YieldProcedure, LPARAM{0});

        // Both causes are mended whichever was used, and the same driver then has to scan as
        // usual.
        scanner->WarmUp({});
        PutPaper("cheque");
        EXPECT_EQ(host->ScanAll().size(), 1u) << host->ErrorText(host->end);
    }
}

TEST_F(Fulmar, FindsDoubleFeedsByTheirLength) {
    // The values go to DoubleFeedAction as they are: 0 goes on, 1 stops.
    enum Actions { GoesOn, Stops };
    for (const char* model : {"s95", "s95 in turn"}) {
        // The last number is how many of the three sheets are delivered. Stopping at the second
        // leaves one, as the double sheet itself is held back.
        for (const auto& [action, type, sheets] : {std::tuple(GoesOn, scan_type::Feeder, 3u),
                                                   {GoesOn, scan_type::Duplex, 3u},
                                                   {Stops, scan_type::Feeder, 1u},
                                                   {Stops, scan_type::Duplex, 1u}}) {
            SCOPED_TRACE(std::string(model) + ", action " + std::to_string(action));
            Start(model);
            Choose(type, ImageKind::Grey);
            host->Set(LengthCheck, 1);
            host->Set(DoubleFeedAction, action);
            PutPaper("letter*3");
            scanner->FailPage(2, sim::Trouble::DoubleFeed);
            const auto delivered = host->ScanAll();
            const std::size_t sides = type == scan_type::Duplex ? 2 : 1;
            EXPECT_EQ(delivered.size(), sheets * sides);
            EXPECT_EQ(host->end, action == Stops ? -4765 : error::NoPage) << host->ErrorText(host->end);
            // Dividing by the sides gives the sheet: in duplex, pages 2 and 3 give 1, the doubled
            // second sheet. After a stop no delivered page is marked.
            for (std::size_t i = 0; i < delivered.size(); ++i)
                EXPECT_EQ(delivered[i].tags.at(DoubleFeed), i / sides == 1) << i;
            // Once stopped, the driver still tells of the double feed although its page never
            // came. After going on, the last sheet was a single one and the answer is 0.
            EXPECT_EQ(host->Get(DoubleFeed), action == Stops);
        }
    }
    constexpr int longestSheet = 5045;
    Rational millimetres;
    host->Load({{"DFLength", "1"}, {"DFMaxLenMM", "0"}});  // as older versions have saved it
    host->driver.Send(message::GetRational, longestSheet, &millimetres);
    // Multiplied crosswise, so that any fraction equal to 297.4 mm passes. A4 is 297 mm long and
    // has to stay below the limit.
    EXPECT_EQ(10 * millimetres.numerator, 2974 * millimetres.denominator)
        << "A4 between letters isn't two sheets.";
}

// Reports without a sense key mean nothing, unless there are many of them.
TEST_F(Fulmar, LooksOverEmptyReports) {
    constexpr int mediaCheck = 0x08, release = 0x17;
    // The first report has nothing set at all, the second just the end-of-medium flag. Neither has
    // a sense key.
    constexpr sim::Sense nothing{}, endOfMedium{.endOfMedium = true};
    Start();
    Choose(scan_type::Feeder, ImageKind::Grey);
    host->Set(DoubleFeedAction, 0);
    PutPaper("cheque*2");
    // Three empty reports in a row are passed over, and both sheets still come.
    scanner->AnswerWith(release, nothing, 3);
    EXPECT_EQ(host->ScanAll().size(), 2u) << host->ErrorText(host->end);
    PutPaper("cheque");
    // The flag alone means a double feed here. The action was set to 0 above, so the page is
    // delivered and marked instead of ending the batch.
    scanner->AnswerWith(release, endOfMedium);
    const auto pages = host->ScanAll();
    ASSERT_EQ(pages.size(), 1u) << host->ErrorText(host->end);
    EXPECT_EQ(pages[0].tags.at(DoubleFeed), 1);

    host->Set(Timeout, 30);
    // Twenty are too many: the driver gives up with an error of its own and doesn't wait for paper
    // as if the feeder were empty.
    scanner->AnswerWith(mediaCheck, nothing, 20);
    PutPaper("cheque");
    EXPECT_EQ(host->ScanAll().size(), 0u);
    EXPECT_EQ(host->end, error::NoConfiguration);
    // Takes away the reports that weren't used up, so that closing the driver doesn't meet them.
    scanner->AnswerWith(mediaCheck, nothing, 0);
}

// ---- What the scanner keeps

// Who says OK to the list has the same scanner afterwards.
TEST_F(Fulmar, StaysTheChosenScannerWhileAnotherProgramHasIt) {
    // The text by which the driver names its chosen scanner. It is asked before and after, so the
    // two can be compared.
    const auto listed = [&] {
        char text[256] = "";
        host->driver.Send(message::GetChoiceText, tag::Configuration, text);
        return std::string(text);
    };
    Start();
    const std::string own = listed();
    host.reset();
    // Opened without O_CREAT, so the file has to be there already from the driver's first run. A
    // flock belongs to the opened file and not to the process, so it keeps the driver out although
    // both run in the same program.
    const Descriptor other(
        open((LinuxPath(TempFolder()) + "/scanner-Ostrel Scanner s95.lock").c_str(), O_RDWR));
    ASSERT_EQ(flock(other, LOCK_EX), 0);
    // Not through Start, which would insist that the driver opens without an error.
    host.emplace("fulmar");
    EXPECT_EQ(ErrorNumber(host->result), error::DriverBusy);
    EXPECT_EQ(listed(), own);
}

TEST_F(Fulmar, TellsTheScannerWhenToSleepAndWhenItBeganToWork) {
    Start();
    host->Set(EnergySaver, 30);
    // Asked before any scan: the setting has to reach the scanner as soon as it is made.
    EXPECT_EQ(scanner->EnergySaver(), 30);
    PutPaper("cheque");
    EXPECT_EQ(host->ScanAll().size(), 1u) << host->ErrorText(host->end);
    SYSTEMTIME now;
    GetLocalTime(&now);
    constexpr std::size_t yearOfFirstScan = 38;
    // The stamp is set during the first scan, so the memory is read after ScanAll.
    const Bytes memory = scanner->Memory();
    EXPECT_EQ(sim::Fields(memory).Word(yearOfFirstScan), now.wYear);
}

// ---- Commands of applications

TEST_F(Fulmar, PassesOnCommandsOfApplicationsWhateverTheirRecordSays) {
    Start();
    using Record = std::array<std::uint8_t, 54 + 96>;
    // Builds the application's record: command length at 0, the command from 2, direction at 12,
    // sense length at 14 with the low byte first, sense data from 16, data length at 52, data from
    // 54. The whole record comes back with the error, so the tests can see what was written where.
    const auto send = [&](std::initializer_list<std::uint8_t> command, int direction, int dataLength,
                          int senseLength) {
        Record record{};
        record[0] = static_cast<std::uint8_t>(command.size());
        std::ranges::copy(command, record.begin() + 2);
        record[12] = static_cast<std::uint8_t>(direction);
        record[14] = static_cast<std::uint8_t>(senseLength);
        record[15] = static_cast<std::uint8_t>(senseLength >> 8);
        record[52] = static_cast<std::uint8_t>(dataLength);
        const ResultWord result = host->driver.Send(message::RawCommand, 0, record.data());
        return std::pair(ErrorNumber(result), record);
    };
    constexpr int none = 0, fromScanner = 2;
    // 0x12 is INQUIRY, here for 96 bytes, which is just the room the record has after its head.
    const auto [answer, inquiry] = send({0x12, 0, 0, 0, 96, 0}, fromScanner, 96, 18);
    EXPECT_EQ(answer, 0);
    // The product name begins at byte 16 of an inquiry answer. "s95 Scanner" has 11 letters, hence
    // 16 to 27.
    EXPECT_EQ(std::string(inquiry.begin() + 54 + 16, inquiry.begin() + 54 + 27), "s95 Scanner");

    scanner->AnswerWith(0x00, {.key = 3, .code = 0x80, .qualifier = 1});
    // Claims 65,535 bytes for the sense data, though the record has room for 36 between 16 and 52.
    // A driver that believed it would write over the data length and beyond the record.
    const auto [error, report] = send({0, 0, 0, 0, 0, 0}, none, 0, 0xFFFF);
    EXPECT_EQ(error, error::PaperJam);
    // The sense key is the lower half of byte 2 of the report; the upper half holds flags and is
    // masked off.
    EXPECT_EQ(report[16 + 2] & 0x0F, 3);
    EXPECT_TRUE(
        std::all_of(report.begin() + 16 + 18, report.begin() + 52, [](int byte) { return byte == 0; }));
}

}  // namespace
