/*
 * Runs the oriole driver against simulated scanners and compares the pages with pictures that the
 * simulator takes of the same paper. The fixture puts the shared scanner into a known state before
 * each test; a test then sets tags on a DriverHost, loads paper, scans, and looks at the pages and
 * at host.end. Settings that go through setscan.ini and changes to the test clock outlive a host,
 * so they have to be undone or overwritten. Other tests drive the dialogs, lose answers or cause
 * trouble in the middle of a scan.
 */
#include <gmock/gmock.h>

#include "kit/driver/testing/dialog_user.h"
#include "kit/driver/testing/sheets.h"
#include "kit/settings/capabilities.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/time.h"
#include "sim/simulator.h"
#include "sim/testing/photograph.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;
using testing::IsEmpty;
using testing::StartsWith;

// The unit of sim::Window. At 100 dpi a dot is 1200 / 100 = 12 units, which is where the factor 12
// in the tests below comes from.
constexpr int unitsPerInch = 1200;
constexpr int detectSize = 1403;

// The scanners are static and shared by the tests of a suite, so what one test does to them would
// reach the next if the constructor didn't reset it.
struct Oriole : testing::Test {
    static void SetUpTestSuite() {
        scanner = sim::AddScanner("VALDO PV-3688", {{"Connection", "Still Image"}, {"Profile", "oriole"}});
        onScsi = sim::AddScanner("Old one",
                                 {{"Connection", "SCSI 2"}, {"Profile", "oriole"}, {"Paper", "letter"}});
    }
    // The starting point the tests count on: plugged in, cover closed, a letter sheet in the
    // feeder and a form on the glass. The two papers differ so that a page shows which source it
    // came from.
    Oriole() {
        scanner->PlugIn();
        scanner->OpenCover(false);
        Refill("letter");
        scanner->LayOnGlass("form");
    }
    // Runs after each test, also a failed one. The clock goes back to normal for tests that sped
    // it up, and whatever the scanner found wrong with the commands it got fails the test.
    ~Oriole() override {
        testclock::Restore();
        EXPECT_THAT(scanner->Complaints(), IsEmpty());
    }
    static void Refill(const std::string& paper) { ::Refill(*scanner, paper); }
    static inline std::shared_ptr<sim::Scanner> scanner, onScsi;
};

struct OrioleDialogs : Oriole, DialogUser {};

// Tries 2 resolutions, 3 kinds and 3 sources, 18 scans in all, with one host, so settings left
// from one scan must not spoil the next.
TEST_F(Oriole, DeliversWhatACameraOverThePaperSees) {
    DriverHost host("oriole");
    ASSERT_EQ(host.result, 0) << host.ErrorText(host.result);
    host.Set(tag::PageSize, "Letter - 8.5 x 11 in");
    const struct {
        int scanType;
        std::size_t pages;
        const char* paper;
    } sources[] = {
        {scan_type::Flatbed, 1, "form"}, {scan_type::Feeder, 2, "letter"}, {scan_type::Duplex, 4, "letter"}};
    for (const int resolution : {100, 300}) {
        for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
            for (const auto& [scanType, count, paper] : sources) {
                SCOPED_TRACE(std::to_string(resolution) + " dpi, kind " +
                             std::to_string(static_cast<int>(kind)) + ", source " + std::to_string(scanType));
                host.Set(tag::ScanType, scanType);
                host.Set(tag::XResolution, resolution);
                host.SetKind(kind);
                // Two sheets each time: the feeder makes 2 pages of them and duplex 4, while a
                // flatbed scan takes the form from the glass and makes 1.
                Refill("letter*2");
                const auto pages = host.ScanAll();
                EXPECT_EQ(host.end, error::NoPage) << host.ErrorText(host.end);
                // Stops the test here because the loop below indexes pages up to count.
                ASSERT_EQ(pages.size(), count);
                for (std::size_t i = 0; i < count; ++i) {
                    // Sides arrive as front, back, front, back, so in duplex the odd places are
                    // backs.
                    const bool isBack = scanType == scan_type::Duplex && i % 2 == 1;
                    // The width is taken from the host because the driver may have rounded it: 848
                    // dots at 100 dpi are 848 * 1200 / 100 = 10176 units.
                    const sim::Picture picture =
                        sim::Photograph(paper, isBack ? SheetSide::Back : SheetSide::Front,
                                        {.xResolution = resolution,
                                         .yResolution = resolution,
                                         .width = host.Get(tag::ImageWidth) * unitsPerInch / resolution,
                                         .kind = kind});
                    EXPECT_TRUE(pages[i].data == AsDelivered(picture)) << i;
                }
            }
        }
    }
}

// Sets both resolutions to 100 whatever the caller gave, so callers fill in just the area and the
// kind, in units of 1/1200 inch.
sim::Picture Camera(const char* paper, sim::Window window) {
    window.xResolution = window.yResolution = 100;
    return sim::Photograph(paper, SheetSide::Front, window);
}

TEST_F(Oriole, TakesTheGlassWhenTheFeederIsEmptyAndFindsOutTheSize) {
    DriverHost host("oriole");
    // Deliberately not the size of the paper: the 848 by 1100 expected below can then come only
    // from detection.
    host.Set(tag::PageSize, "A3 - 297 x 420 mm");
    host.Set(tag::XResolution, 100);
    host.SetKind(ImageKind::Grey);
    host.Set(detectSize, 1);
    const sim::Picture letter = Camera("letter", {.width = 848 * 12, .kind = ImageKind::Grey});
    const sim::Picture form = Camera("form", {.width = 848 * 12, .kind = ImageKind::Grey});
    DeliveredPage page;
    ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    // Letter is 850 dots wide at 100 dpi; the width goes down to a multiple of 16, the length
    // stays 11 * 100.
    EXPECT_EQ(page.tags[tag::ImageWidth], 848);
    EXPECT_EQ(page.tags[tag::ImageLength], 1100);
    EXPECT_TRUE(page.data == AsDelivered(letter));
    // With the feeder empty the same settings must now give the form on the glass.
    Refill("");
    ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    EXPECT_TRUE(page.data == AsDelivered(form));

    // A paper whose size can't be made out must end the scan with an error and its text, not with
    // a page of the A3 size set above.
    scanner->LayOnGlass("cheque");
    EXPECT_FALSE(host.Scan(page));
    EXPECT_EQ(host.end, -4706);
    EXPECT_THAT(host.ErrorText(MakeResult(host.end, 1)), StartsWith("Could not detect page size."));
}

// The area is given as it lies on the upright page, but the sheet goes through turned by a
// quarter. The test works out where the area lies on the turned sheet, photographs that and turns
// the result back dot by dot.
TEST_F(Oriole, AreasLieWhereThePageHasThemThoughItIsFedSideways) {
    // Dots at 100 dpi, so the paper's 8.5 inches are 850. Left and width are multiples of 16,
    // which keeps them free of rounding.
    constexpr int left = 96, top = 480, width = 320, length = 160, dot = 12, paperWidth = 850;
    DriverHost host("oriole");
    host.Set(tag::PageSize, "Letter - 8.5 x 11 in");
    host.Set(tag::XResolution, 100);
    host.SetKind(ImageKind::Grey);
    host.Set(tag::ScanOrientation, 2);
    Refill("form");
    host.Set(tag::ScanType, scan_type::Feeder);
    host.Set(tag::XPosition, left);
    host.Set(tag::YPosition, top);
    host.Set(tag::ImageWidth, width);
    host.Set(tag::ImageLength, length);
    DeliveredPage page;
    ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    ASSERT_EQ(page.data.size(), std::size_t{width} * length);
    // Width and length change places. The page's top becomes the left edge, 480 dots, and the
    // distance to the page's right edge becomes the top: 850 - 96 - 320 = 434 dots.
    const sim::Picture seen = Camera("form", {.left = top * dot,
                                              .top = (paperWidth - left - width) * dot,
                                              .width = length * dot,
                                              .length = width * dot,
                                              .kind = ImageKind::Grey});
    // Counts the wrong dots instead of expecting each one, so a failure gives one message and not
    // up to 320 * 160 = 51200.
    int wrong = 0;
    // Dot (x, y) of the page is column y in row 319 - x of the photograph: (0, 0) lies at the
    // start of the last row. Delivered grey is the inverse of the photographed value, hence the
    // 255 minus.
    for (int y = 0; y < length; ++y)
        for (int x = 0; x < width; ++x)
            wrong += page.data[static_cast<std::size_t>(y * width + x)] != 255 - seen.Row(width - 1 - x)[y];
    EXPECT_EQ(wrong, 0);
}

TEST_F(Oriole, ScansOverScsi) {
    // Written before the host is made, so that the driver finds the other scanner's model and
    // connection when it starts.
    WritePrivateProfileString("oriole", "Model", "VALDO PV-3688", "setscan.ini");
    WritePrivateProfileString("oriole", "Connection", "SCSI 2", "setscan.ini");
    {
        DriverHost host("oriole");
        ASSERT_EQ(host.result, 0) << host.ErrorText(host.result);
        host.Set(tag::XResolution, 100);
        host.SetKind(ImageKind::Grey);
        DeliveredPage page;
        ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
        // The scanner on SCSI began with one letter sheet; that it is gone shows the page came
        // from there and not from the other scanner.
        EXPECT_EQ(onScsi->SheetsLeft(), 0u);
    }
    // A null key removes the whole section, so that later hosts go back to the scanner the other
    // tests use. The block above has ended its host by then.
    WritePrivateProfileString("oriole", nullptr, nullptr, "setscan.ini");
}

// Scans the same photo with and without the settings of each case and asks that the data differ
// while the size stays the same. It doesn't check what the change looks like; the curve at the end
// is compared exactly.
TEST_F(Oriole, ChangesThePageAsTheSettingsSay) {
    constexpr int greyTones = 1387;
    constexpr char section[] = "oriole-VALDO PV-3688";
    const struct {
        ImageKind kind;
        std::vector<std::pair<const char*, const char*>> settings;
    } cases[] = {
        {ImageKind::Grey, {{"BrightnessManual", "6"}}},
        {ImageKind::Grey, {{"Sharpness", "2"}}},
        {ImageKind::Grey, {{"Gamma", "16"}}},
        {ImageKind::Grey, {{"DropoutColor", "2"}}},
        {ImageKind::Lineart, {{"Threshold", "200"}}},
        {ImageKind::Lineart, {{"Dither", "Error diffusion"}}},
        {ImageKind::Lineart,
         {{"Dither", "Own pattern B"},
          {"DitherPatternB.Length", "16"},
          {"DitherPatternB", "8 136 40 168 200 72 232 104 56 184 24 152 248 120 216 88"}}},
        {ImageKind::Colour, {{"ColorCorrection", "64"}}},
        {ImageKind::Colour, {{"ColorCorrection", "1"}, {"ColorTransform", "0 32 0 32 0 0 0 -4 36"}}},
    };
    const auto scan = [&](ImageKind kind, const auto& settings) {
        // Clears what the case before has written, so that a difference comes from this case's
        // settings alone.
        WritePrivateProfileString(section, nullptr, nullptr, "setscan.ini");
        for (const auto& [name, value] : settings)
            WritePrivateProfileString(section, name, value, "setscan.ini");
        DriverHost host("oriole");
        host.Set(tag::XResolution, 100);
        host.SetKind(kind);
        EXPECT_EQ(host.driver.Send(message::ReadSettings), 0);
        Refill("photo");
        DeliveredPage page;
        EXPECT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
        return page.data;
    };
    for (const auto& [kind, settings] : cases) {
        // Made anew for each case because the kind, and with it the size of the data, differs
        // between cases.
        const auto plain = scan(kind, std::vector<std::pair<const char*, const char*>>{});
        const auto changed = scan(kind, settings);
        // The messages use settings.back(), so a case needs at least one setting.
        EXPECT_EQ(changed.size(), plain.size()) << settings.back().first;
        EXPECT_TRUE(changed != plain) << settings.back().first << " " << settings.back().second;
    }

    DriverHost host("oriole");
    host.Set(tag::PageSize, "Letter - 8.5 x 11 in");
    host.Set(tag::XResolution, 100);
    host.SetKind(ImageKind::Grey);
    host.Set(1295, 4);  // a tone curve of the user's own
    // The low word names the tag, the high word the level, and the last argument is the value:
    // level 0 becomes 255, level 255 becomes 0.
    for (int level = 0; level < 256; ++level)
        host.driver.Send(message::SetLong, MAKELONG(greyTones, level), LPARAM{255 - level});
    Refill("letter");
    DeliveredPage page;
    ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    // Compared with the raw photograph, without AsDelivered: the falling curve undoes the
    // inversion of delivered grey, as 255 - (255 - v) is v.
    EXPECT_TRUE(page.data == Camera("letter", {.width = 848 * 12, .kind = ImageKind::Grey}).data);
}

TEST_F(OrioleDialogs, WhoLoadsACurveOrAPatternGetsIt) {
    constexpr int more = 1021, loadGrey = 1104, curve = 1103, loadB = 1112, halftones = 1110;
    std::string negative = "Negative\n256\n";
    // Falls from 255 to 0, 256 lines as the header says.
    for (int level = 255; level >= 0; --level) negative += std::to_string(level) + '\n';
    WriteWholeFile("C:\\negative.qxg", negative);
    WriteWholeFile("C:\\dots.qxh",
                   "Checks\n4 4\n64 192 64 192\n192 64 192 64\n64 192 64 192\n192 64 192 64\n");
    DriverHost host("oriole");
    host.SetKind(ImageKind::Lineart);
    // Registered before the dialog is asked for, since the clicks have to happen while the Send
    // below is still running.
    user.onDialog([&](HWND settings) {
        OpenInner(settings, more, [&](HWND tones) {
            // The file must be chosen before the click, because the click is what asks for it.
            user.chooseFile("C:\\negative.qxg");
            Click(tones, loadGrey);
            // LoadTable has set Gamma to 4, and the dialog must show that at once, without being
            // opened again.
            EXPECT_EQ(Text(tones, curve), "User defined");
            user.chooseFile("C:\\dots.qxh");
            Click(tones, loadB);
            EXPECT_EQ(Text(tones, halftones), "Own pattern B");
        });
        Click(settings, IDOK);
    });
    host.driver.Send(message::ShowSetupDialog, 0, LPARAM{2});
    // A file that was refused would have shown up as a message.
    EXPECT_THAT(user.messages(), IsEmpty());
}

// An open cover ends a feeder scan with CoverOpen, as a test below shows; from the glass it must
// not matter.
TEST_F(Oriole, ScansABookThatKeepsTheCoverOpen) {
    DriverHost host("oriole");
    Refill("");
    scanner->OpenCover(true);
    EXPECT_EQ(host.ScanAll().size(), 1u) << host.ErrorText(host.end);
}

// Also of its feeder and the unit that turns sheets.
TEST_F(Oriole, MakesBothSidesThoughAnAnswerIsLost) {
    // Lost answers make the driver wait, as with the 500 ms between attempts in Has, so the clock
    // runs faster.
    testclock::SetSpeed(100);
    constexpr int untilThePageBegins = 14;
    for (int behind = 0; behind < untilThePageBegins; ++behind) {
        Refill("letter");
        // Set before the host is made, because the first answers that can get lost belong to the
        // driver's start, when it asks which units there are.
        scanner->LoseAnswer(behind);
        DriverHost host("oriole");
        host.Set(tag::ScanType, scan_type::Duplex);
        const std::size_t sides = host.ScanAll().size();
        // Fewer sides are allowed only with an error. One side and then NoPage would mean that the
        // driver took the scanner for one without duplex and said nothing.
        EXPECT_TRUE(sides == 2 || host.end != error::NoPage) << "behind " << behind << ": " << sides;
    }
}

// Each round scans a good page, causes one trouble, checks the code and puts things right again.
// The good page at the start of a round thus also proves that the host recovered from the round
// before.
TEST_F(Oriole, EndsTroubleWithAWordAndGoesOn) {
    DriverHost host("oriole");
    host.Set(tag::ScanType, scan_type::Feeder);
    DeliveredPage page;
    const struct {
        const char* trouble;
        std::function<void()> make;
        int error;
    } troubles[] = {
        {"empty", [] { Refill(""); }, error::NoPage},
        {"jam", [] { scanner->FailPage(1, sim::Trouble::Jam); }, error::PaperJam},
        {"cover", [] { scanner->OpenCover(true); }, error::CoverOpen},
        {"unplugged in mid-page", [] { scanner->UnplugAfter(30000); }, error::NoDevice},
        {"cancelled",
         [&] {
             // Without captures, so it converts to the plain function pointer that the tag takes
             // as a number.
             static constexpr int (*cancel)() = [] { return error::Cancelled; };
             host.driver.Send(message::SetLong, tag::YieldProcedure, reinterpret_cast<LPARAM>(cancel));
         },
         error::Cancelled},
        {"hangs",
         [] {
             // The driver has to wait in vain before it gives up, and the faster clock shortens
             // that.
             testclock::SetSpeed(100);
             scanner->StopAnswering();
         },
         error::NoDevice},
    };
    for (const auto& [trouble, make, code] : troubles) {
        SCOPED_TRACE(trouble);
        ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
        // Comes before make(), which may take the sheet away again or spoil the next page.
        Refill("letter");
        make();
        EXPECT_FALSE(host.Scan(page));
        EXPECT_EQ(host.end, code) << host.ErrorText(MakeResult(host.end, 1));
        // Undone for all cases alike, whichever trouble it was; a yield procedure left in place
        // would cancel the next scan too.
        host.driver.Send(message::SetLong, tag::YieldProcedure, LPARAM{0});
        testclock::Restore();
        scanner->OpenCover(false);
        scanner->PlugIn();
        Refill("letter");
    }
    // The loop proves recovery at the start of the next round, so the last trouble needs this scan
    // of its own.
    EXPECT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
}

}  // namespace
