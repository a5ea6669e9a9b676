/*
 * Runs the whole driver against simulated scanners and compares the pages it delivers with what a
 * camera over the same paper would see. Start connects one of the scanners and loads the driver,
 * Choose lays in paper and sets scan type, image type and neutral tones, and then a test scans.
 * Start has to come before Choose, which needs both the scanner and the host. After a test the
 * simulator is asked whether the driver did anything that it complains about. One test works
 * without a scanner, on the kit's drawn sheets.
 */
#include <gmock/gmock.h>

#include <bit>

#include "kit/driver/testing/driver_host.h"
#include "kit/driver/testing/sheets.h"
#include "platform/system/ini.h"
#include "platform/system/time.h"
#include "sim/simulator.h"
#include "sim/testing/photograph.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;
using testing::IsEmpty;
using Bytes = std::vector<std::uint8_t>;

// Values of tag::ScanType. UIScanType counts differently: there the flatbed is 1.
enum ScanTypes { Flatbed = 2, Front = 3, Duplex = 4, Back = 6 };
// The ids of CustomGamma, Shadow and Highlight in settings.cpp, and they have to stay equal to
// those.
constexpr int customGamma = 5506, shadow = 5055, highlight = 5053;  // of the tone curve
constexpr int resolution = 200;
// A copy of the constant in driver.h, to be changed together with it.
constexpr int usualGamma = 16;  // tenths

// They are known from the start, and switched off.
const std::map<std::string, std::map<std::string, std::string>> scanners = {
    {"TK-28n", {}},
    {"TK-28n in turn", {{"Interlaced", "1"}, {"PixelBoundary", "8"}, {"WarmUp", "1000"}}},
    {"TK-28n simple", {{"Duplex", "0"}}},
    {"TK-28n coarse", {{"SampleBytes", "1"}}},
    {"TK-28n cold", {{"WarmUp", "100000000"}}},
};

class Nightjar : public testing::Test {
  protected:
    // The loop copies each entry, so the shared map stays as it is. Insert leaves keys alone that
    // a scanner has already, and the counter gives each its own SCSI address.
    static void SetUpTestSuite() {
        int target = 0;
        for (auto [name, settings] : scanners) {
            const std::string address = "SCSI 1-" + std::to_string(target++);
            settings.insert({{"Profile", "nightjar"}, {"Connection", address}, {"Glass", "form"}});
            sim::AddScanner(name, settings)->Unplug();
        }
    }
    // The clock runs faster, so that warming up doesn't hold up the tests. Without a key and a
    // value, the call deletes the whole section, and no test inherits settings from the one
    // before.
    void SetUp() override {
        testclock::SetSpeed(20);
        WritePrivateProfileString("nightjar", nullptr, nullptr, "setscan.ini");
    }
    // The driver goes first, so that what it sends while closing is still among the complaints.
    // The test without a scanner leaves the pointer empty.
    void TearDown() override {
        host.reset();
        if (scanner) {
            EXPECT_THAT(scanner->Complaints(), IsEmpty());
            scanner->Unplug();
        }
        testclock::Restore();
    }

    // The scanner is switched off and on before it is plugged in, so it remembers nothing of
    // earlier tests. A failed ASSERT leaves only this function, and the test itself goes on.
    void Start(const char* name) {
        scanner = sim::FindScanner(name);
        scanner->PowerCycle();
        scanner->PlugIn();
        // A null value deletes the key: a test that starts two scanners in turn mustn't have the
        // first one's choice left over.
        for (const char* choice : {"Model", "Connection"})
            WritePrivateProfileString("nightjar", choice, nullptr, "setscan.ini");
        host.emplace("nightjar");
        ASSERT_EQ(host->result, 0) << host->ErrorText(host->result);
        host->Set(tag::XResolution, resolution);
    }
    void Choose(int scanType, ImageKind kind, const std::string& paper = "form*2") {
        Refill(*scanner, paper);
        host->Set(tag::ScanType, scanType);
        host->SetKind(kind);
        // Tenths: 10 is a straight line. Black and white takes 16, because GetThreshold puts
        // middle grey through that same curve.
        host->Set(customGamma, kind == ImageKind::Lineart ? usualGamma : 10);  // tones as they are
        // The defaults of 10 and 230 would change the tones at both ends.
        host->Set(shadow, 0);
        host->Set(highlight, 255);
    }

    // Glass doesn't run empty as a feeder does, so there is no end to scan up to: it asks for one
    // page. If that fails the result is empty, and the caller's check of the count reports it.
    std::vector<DeliveredPage> ScanGlass() {
        std::vector<DeliveredPage> pages(1);
        if (!host->Scan(pages[0])) pages.clear();
        host->driver.Send(message::Flush);
        return pages;
    }

    // What a camera over the paper would see.
    static Bytes Photograph(SheetSide side, ImageKind kind) {
        // Width and length are in 1/1200 inch: 10200 by 13200 is 8.5 by 11 inches, or 1700 by 2200
        // dots at this resolution.
        const sim::Window letter{.xResolution = resolution,
                                 .yResolution = resolution,
                                 .width = 10200,
                                 .length = 13200,
                                 .kind = kind};
        Bytes data = sim::Photograph("form", side, letter).data;
        if (kind == ImageKind::Grey) {  // applications get ink, not light
            for (std::uint8_t& dot : data) dot = ~dot;
        }
        return data;
    }

    std::shared_ptr<sim::Scanner> scanner;
    std::optional<DriverHost> host;
};

// Every source is tried with every image type. A duplex sheet has to give its front before its
// back, even when the scanner sends blocks of both sides in turn.
TEST_F(Nightjar, DeliversEvenPagesTheRightWayRoundFromGlassAndFeeder) {
    const std::pair<int, std::vector<SheetSide>> sources[] = {
        {Flatbed, {SheetSide::Front}},
        {Front, {SheetSide::Front, SheetSide::Front}},
        {Back, {SheetSide::Back, SheetSide::Back}},
        {Duplex, {SheetSide::Front, SheetSide::Back, SheetSide::Front, SheetSide::Back}}};
    // The second one sends both sides in turn, wants widths in steps of 8 dots and has a lamp that
    // starts cold.
    for (const char* name : {"TK-28n", "TK-28n in turn"}) {
        Start(name);
        for (const auto& [scanType, sides] : sources) {
            for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
                SCOPED_TRACE(std::string(name) + ", scan type " + std::to_string(scanType) + ", image type " +
                             std::to_string(static_cast<int>(kind)));
                Choose(scanType, kind);
                const auto pages = scanType == Flatbed ? ScanGlass() : host->ScanAll();
                ASSERT_EQ(pages.size(), sides.size()) << host->ErrorText(host->end);
                // EXPECT_TRUE instead of EXPECT_EQ, or a failure would print the bytes: a colour
                // page has 1700 * 2200 * 3, over 11 million.
                for (std::size_t page = 0; page < pages.size(); ++page)
                    EXPECT_TRUE(pages[page].data == Photograph(sides[page], kind)) << page;
            }
        }
        // TearDown looks only at the scanner that was started last, so each is asked here.
        EXPECT_THAT(scanner->Complaints(), IsEmpty());
        host.reset();
        scanner->Unplug();
    }
}

TEST_F(Nightjar, ScansAllOfAPageFromTheFeederThoughTheGlassShowsLess) {
    Start("TK-28n");
    Choose(Flatbed, ImageKind::Lineart);
    host->Set(tag::PageSize, "Legal - 8.5 x 14 in");
    // Writes back what was read, as an application may do. The shortened length mustn't stick:
    // 11.69 inches are 2338 lines on the glass, but the feeder has to get back to 14 inches, 2800
    // lines.
    host->Set(tag::ImageLength, host->Get(tag::ImageLength));
    EXPECT_EQ(host->Get(tag::ImageLength), 2338);
    host->Set(tag::ScanType, Front);
    EXPECT_EQ(host->Get(tag::ImageLength), 2800);
}

// Two sheets lie in the feeder. Where duplex is missing from the scan types, the driver stays with
// the front that was chosen before and delivers 2 pages instead of 4.
TEST_F(Nightjar, OffersBothSidesWhereTheScannerSeesThem) {
    for (const auto& [name, pages] : {std::pair("TK-28n", 4u), {"TK-28n simple", 2u}}) {
        Start(name);
        Choose(Front, ImageKind::Lineart);
        host->Set(tag::ScanType, Duplex);
        EXPECT_EQ(host->ScanAll().size(), pages) << host->ErrorText(host->end);
        host.reset();
        scanner->Unplug();
    }
}

// White in 8 bits makes for coarser factors, so a byte may be off by up to 2 here, where other
// tests want equal pages.
TEST_F(Nightjar, EvensOutASensorThatTellsItsWhiteInEightBits) {
    Start("TK-28n coarse");
    Choose(Flatbed, ImageKind::Colour);
    const auto pages = ScanGlass();
    ASSERT_EQ(pages.size(), 1u) << host->ErrorText(host->end);
    const Bytes seen = Photograph(SheetSide::Front, ImageKind::Colour);
    ASSERT_EQ(pages[0].data.size(), seen.size());
    int furthest = 0;
    for (std::size_t i = 0; i < seen.size(); ++i)
        furthest = std::max(furthest, std::abs(pages[0].data[i] - seen[i]));
    EXPECT_LE(furthest, 2);
}

// The restart between two sheets reaches the driver as UnitAttention in WakeUp, which has the lamp
// switched on and the calibration done again. Without that, the later sheets would differ from the
// photograph.
TEST_F(Nightjar, GoesOnAfterTheScannerWasSwitchedOffAndOn) {
    Start("TK-28n");
    Choose(Front, ImageKind::Grey, "form*3");
    DeliveredPage page;
    ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
    scanner->PowerCycle();
    for (int sheet = 2; sheet <= 3; ++sheet) {
        ASSERT_TRUE(host->ScanNext(page)) << host->ErrorText(host->end);
        EXPECT_TRUE(page.data == Photograph(SheetSide::Front, ImageKind::Grey)) << sheet;
    }
}

TEST_F(Nightjar, TellsWhatKeepsItFromScanningAndScansTheNextTime) {
    Start("TK-28n");
    Choose(Duplex, ImageKind::Lineart, "form*3");
    scanner->FailPage(1, sim::Trouble::Jam);
    EXPECT_THAT(host->ScanAll(), IsEmpty());
    EXPECT_EQ(host->end, error::PaperJam);
    // The jam cost one of three sheets. The other two give 4 pages, and running out of paper is
    // the ordinary end.
    EXPECT_EQ(host->ScanAll().size(), 4u);
    EXPECT_EQ(host->end, error::NoPage);

    constexpr int mediaCheck = 0x08;
    Choose(Front, ImageKind::Lineart);
    // Key 4 has to win over the rest: with key 3 the same two codes would mean an open cover.
    scanner->AnswerWith(mediaCheck, {4, 0x80, 0x02});  // a fuse, and the feeder isn't empty
    EXPECT_THAT(host->ScanAll(), IsEmpty());
    EXPECT_EQ(host->end, error::ScannerHardware);
    host.reset();
    scanner->Unplug();

    Start("TK-28n cold");
    // The driver gives the lamp 60,000 ms, which pass in about 60 ms at this speed.
    testclock::SetSpeed(1000);
    EXPECT_THAT(host->ScanAll(), IsEmpty());
    EXPECT_EQ(host->ErrorText(host->end), "Could not warm up lamp for scanning.");
}

TEST_F(Nightjar, WarmsUpAndFeedsDrawnSheetsWithoutAScanner) {
    WritePrivateProfileString("nightjar", "Model", "Ruvudaz TK-28", "setscan.ini");
    WritePrivateProfileString("nightjar", "Connection", "None", "setscan.ini");
    WritePrivateProfileString("Simulate", "nightjar.LampWarmup", "1200", "setscan.ini");
    host.emplace("nightjar");
    const DWORD start = GetTickCount();
    EXPECT_EQ(host->ScanAll().size(), 3u) << host->ErrorText(host->end);
    // The lamp accounts for 1200 ms, so the rest has to come from feeding the sheets.
    EXPECT_GE(GetTickCount() - start, 1500u);
}

// Gammas of 1.0, 1.6 and 2.5 on the same sheet. Set bits are counted as black: 1.0 has to give
// over a tenth more than the usual one, 2.5 clearly fewer.
TEST_F(Nightjar, MakesBlackAndWhitePagesLighterOrDarkerByTheGamma) {
    Start("TK-28n");
    std::vector<int> black;
    for (const int gamma : {10, usualGamma, 25}) {
        Choose(Front, ImageKind::Lineart, "letter");
        host->Set(customGamma, gamma);
        const auto pages = host->ScanAll();
        ASSERT_EQ(pages.size(), 1u) << host->ErrorText(host->end);
        black.push_back(0);
        for (const std::uint8_t dots : pages[0].data) black.back() += std::popcount(dots);
    }
    EXPECT_GT(black[0], black[1] * 1.1);
    EXPECT_LT(black[2], black[1] / 1.1);
}

TEST_F(Nightjar, SwapsBlackAndWhite) {
    constexpr int reversed = 1405;
    Start("TK-28n");
    for (const int source : {Flatbed, Front}) {
        Choose(source, ImageKind::Lineart, "form");
        host->Set(reversed, 1);
        const auto pages = source == Flatbed ? ScanGlass() : host->ScanAll();
        ASSERT_EQ(pages.size(), 1u) << host->ErrorText(host->end);
        Bytes seen = Photograph(SheetSide::Front, ImageKind::Lineart);
        // The expected page is the plain photograph with every bit flipped.
        std::ranges::transform(seen, seen.begin(), std::bit_not<std::uint8_t>());
        EXPECT_TRUE(pages[0].data == seen);
    }
}

TEST_F(Nightjar, HasAToneCurveForEachColour) {
    Start("TK-28n");
    Choose(Flatbed, ImageKind::Colour);
    // The number in brackets is the channel. Only red gets a curve, of 3.0; green and blue are
    // made straight, since Choose has set just the current channel.
    host->Load({{"ChannelEnable", "1"},
                {"CustomGamma(0)", "30"},
                {"CustomGamma(1)", "10"},
                {"CustomGamma(2)", "10"},
                {"Shadow(1)", "0"},
                {"Shadow(2)", "0"},
                {"Highlight(1)", "255"},
                {"Highlight(2)", "255"}});
    DeliveredPage page;
    ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
    const Bytes plain = Photograph(SheetSide::Front, ImageKind::Colour);
    ASSERT_EQ(plain.size(), page.data.size());
    std::array<int, 3> changed{};
    // Dots are stored as red, green, blue, so bytes 0, 3, 6 and so on are red.
    for (std::size_t i = 0; i < plain.size(); ++i) changed[i % 3] += plain[i] != page.data[i];
    EXPECT_GT(changed[0], 1000);
    EXPECT_EQ(changed[1] + changed[2], 0);
}

}  // namespace
