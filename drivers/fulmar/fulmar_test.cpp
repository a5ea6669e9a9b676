/*
 * Scans a simulated form with each model, over both connections, from each source that the model
 * has and in each kind of image, and compares the pages byte for byte with a computed photograph
 * of the same paper. The suite adds all scanners unplugged; Start plugs one in and opens the
 * driver on it. Load and Choose need that scanner and that driver, so Start comes first. Stop
 * closes the driver, fails the test if the scanner has complained, and unplugs it.
 */
#include <gmock/gmock.h>

#include <functional>

#include "kit/driver/testing/driver_host.h"
#include "kit/settings/capabilities.h"
#include "platform/system/ini.h"
#include "platform/system/time.h"
#include "sim/profiles/fulmar.h"
#include "sim/simulator.h"
#include "sim/testing/decode_jpeg.h"
#include "sim/testing/photograph.h"

namespace {

using sim::FulmarScanner;
using sim::ImageKind;
using sim::SheetSide;
using sim::unitsPerInch;
using testing::IsEmpty;
using Bytes = std::vector<std::uint8_t>;

constexpr int resolution = 200;
// 8.5 x 11 inches, which is 1700 x 2200 dots at the resolution above.
constexpr int letterWidth = 10200, letterLength = 13200;  // 1/1200 inch

// The number less 150 becomes the last part of the SCSI address, 0 to 3, so no two models share
// one.
struct Model {
    const char* name;
    int number;
    bool hasBack, hasGlass;
};
// The four combinations of back and glass, one model for each.
constexpr Model models[] = {{"s85", 150, false, false},
                            {"s95", 151, true, false},
                            {"s00", 152, false, true},
                            {"s10", 153, true, true}};

class Fulmar : public testing::Test {
  protected:
    // Each model is added twice: as a Still Image device that isn't interlaced, and on SCSI as an
    // interlaced one with " in turn" behind its name. They are unplugged at once, so that a test
    // meets only the scanner that it starts. They outlive the single test, which is why Start
    // switches the power off and on.
    static void SetUpTestSuite() {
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
    void SetUp() override {
        testclock::SetSpeed(20);
        // Without a key the whole section is deleted, so settings from an earlier test can't reach
        // this one.
        WritePrivateProfileString("fulmar", nullptr, nullptr, "setscan.ini");
    }
    void TearDown() override {
        // The driver closes before the clock goes back to normal.
        Stop();
        testclock::Restore();
    }

    // Takes the name without "Ostrel Scanner ", such as "s95 in turn". It stops the scanner
    // before, so a test can call it again and again.
    void Start(const std::string& model = "s95") {
        Stop();
        scanner = std::static_pointer_cast<FulmarScanner>(sim::FindScanner("Ostrel Scanner " + model));
        scanner->PowerCycle();
        scanner->PlugIn();
        host.emplace("fulmar");
        ASSERT_EQ(host->result, 0) << host->ErrorText(host->result);
    }
    // The driver goes first, while its scanner is still plugged in, so that complaints about its
    // closing count too. Without a scanner nothing more is done, so a second call does no harm.
    void Stop() {
        host.reset();
        if (!scanner) return;
        EXPECT_THAT(scanner->Complaints(), IsEmpty());
        scanner->Unplug();
        scanner = nullptr;
    }

    void Load(const std::string& paper) {
        // Sheets left over from the scan before would come out as extra pages.
        scanner->TakePaperOut();
        scanner->PutPaper(paper);
        testclock::Advance(1000);  // the driver believes in an empty feeder for a moment
    }
    // Bits are counted for each sample: colour is 3 samples of 8 bits, grey 1 of 8, line art 1 of
    // 1.
    void Choose(int scanType, ImageKind kind, int dotsPerInch = resolution) {
        host->Set(tag::ScanType, scanType);
        host->Set(tag::SamplesPerPixel, kind == ImageKind::Colour ? 3 : 1);
        host->Set(tag::BitsPerSample, kind == ImageKind::Lineart ? 1 : 8);
        host->Set(tag::XResolution, dotsPerInch);
        host->Set(tag::YResolution, dotsPerInch);
        if (kind == ImageKind::Lineart) host->Set(tag::Brightness, 128);  // a plain threshold
    }

    std::shared_ptr<FulmarScanner> scanner;
    std::optional<DriverHost> host;
};

// What a camera over the paper would see. It stands over the middle of the way, on whole dots.
Bytes Photograph(const std::string& paper, SheetSide side, ImageKind kind, bool isOnGlass) {
    constexpr int dot = unitsPerInch / resolution;
    // Both are in dots, and the margin is halved in dots before it is turned into units. A
    // difference of 301 dots gives 150 dots, or 900 units; halving the units instead would give
    // 903, between two dots.
    const int way = FulmarScanner::pathWidth / dot, page = letterWidth / dot;
    Bytes data = sim::Photograph(paper, side,
                                 {.xResolution = resolution,
                                  .yResolution = resolution,
                                  .left = isOnGlass ? 0 : (way - page) / 2 * dot,
                                  .width = letterWidth,
                                  .length = letterLength,
                                  .kind = kind,
                                  .backing = FulmarScanner::backing},
                                 isOnGlass ? 0 : FulmarScanner::pathWidth)
                     .data;
    // Only grey is turned round, 255 becoming 0. Line art and colour are compared as the camera
    // sees them.
    if (kind == ImageKind::Grey) {  // applications get ink, not light
        for (std::uint8_t& dot : data) dot = ~dot;
    }
    return data;
}

TEST_F(Fulmar, EachModelDeliversEachSideInEachKindOfImage) {
    using enum SheetSide;
    for (const Model& model : models) {
        for (const char* way : {"", " in turn"}) {
            Start(model.name + std::string(way));
            // The sides that must arrive, in order, from two sheets: the feeder gives two fronts,
            // duplex front and back of each sheet, the glass a single page.
            std::vector<std::pair<int, std::vector<SheetSide>>> sources{{scan_type::Feeder, {Front, Front}}};
            if (model.hasBack) sources.push_back({scan_type::Duplex, {Front, Back, Front, Back}});
            if (model.hasBack) sources.push_back({scan_type::BackOnly, {Back, Back}});
            if (model.hasGlass) sources.push_back({scan_type::Flatbed, {Front}});
            for (const auto& [scanType, sides] : sources) {
                for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
                    SCOPED_TRACE(model.name + std::string(way) + ", scan type " + std::to_string(scanType) +
                                 ", image type " + std::to_string(static_cast<int>(kind)));
                    Load("form*2");
                    Choose(scanType, kind);
                    std::vector<DeliveredPage> pages;
                    if (scanType == scan_type::Flatbed) {
                        // Scan fills the new last page, and its result becomes the number of
                        // pages: 1 keeps the page, 0 takes it away again.
                        pages.resize(host->Scan(pages.emplace_back()));
                        host->driver.Send(message::Flush);
                    } else {
                        pages = host->ScanAll();
                    }
                    // This ends the test on a wrong count, since the loop below uses the index of
                    // a page for sides as well.
                    ASSERT_EQ(pages.size(), sides.size()) << host->ErrorText(host->end);
                    // A colour page has 1700 x 2200 x 3 = 11,220,000 bytes. Comparing inside
                    // EXPECT_TRUE makes a failure name the page and leave the bytes out.
                    for (std::size_t i = 0; i < pages.size(); ++i)
                        EXPECT_TRUE(pages[i].data ==
                                    Photograph("form", sides[i], kind, scanType == scan_type::Flatbed))
                            << i;
                }
            }
        }
    }
}

}  // namespace
