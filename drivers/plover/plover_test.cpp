/*
 * Scans with the plover driver from a simulated scanner and compares the pages with pictures that
 * the simulator takes of the same paper. The fixture sets up the scanner and a host for the
 * driver, and when a test ends it expects that the scanner had nothing to complain about.
 */
#include <gmock/gmock.h>

#include "kit/driver/testing/driver_host.h"
#include "platform/system/time.h"
#include "sim/profiles/brisca.h"
#include "sim/simulator.h"
#include "sim/testing/photograph.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;
using testing::IsEmpty;

std::shared_ptr<sim::BriscaScanner> AddScanner() {
    return std::static_pointer_cast<sim::BriscaScanner>(
        sim::AddScanner("VM-46", {{"Profile", "brisca"}, {"Connection", "SCSI 2"}, {"Paper", "cheque*2"}}));
}

struct Plover : testing::Test {
    // Declared before the host and so made first: the scanner is there when the driver starts.
    std::shared_ptr<sim::BriscaScanner> scanner = AddScanner();
    DriverHost host{"plover"};

    void PutPaper(const std::string& paper) {
        scanner->TakePaperOut();
        scanner->PutPaper(paper);
        // Moves the test clock only; nobody really waits.
        testclock::Advance(1000);  // the driver believes in an empty feeder for a moment
    }
    ~Plover() override { EXPECT_THAT(scanner->Complaints(), IsEmpty()); }
};

TEST_F(Plover, DeliversWhatACameraOverThePaperSees) {
    constexpr int frontOnly = 3, bothSides = 4, resolution = 200;
    ASSERT_EQ(host.result, 0) << host.ErrorText(host.result);
    host.Set(tag::XResolution, resolution);
    for (const int sides : {frontOnly, bothSides}) {
        for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
            host.Set(tag::ScanType, sides);
            host.Set(tag::SamplesPerPixel, kind == ImageKind::Colour ? 3 : 1);
            host.Set(tag::BitsPerSample, kind == ImageKind::Lineart ? 1 : 8);
            PutPaper("cheque*2");
            const auto pages = host.ScanAll();
            EXPECT_EQ(host.end, error::NoPage) << host.ErrorText(host.end);
            // Two sheets: four pages with both sides, two with the front alone.
            ASSERT_EQ(pages.size(), sides == bothSides ? 4u : 2u);
            for (std::size_t i = 0; i < pages.size(); ++i) {
                // Sides alternate, so of four pages 1 and 3 are backs.
                const bool isBack = sides == bothSides && i % 2;
                sim::Picture picture = sim::Photograph("cheque", isBack ? SheetSide::Back : SheetSide::Front,
                                                       {.xResolution = resolution,
                                                        .yResolution = resolution,
                                                        .width = 7417,
                                                        .length = 3307,
                                                        .kind = kind});
                if (kind == ImageKind::Grey) {  // applications get ink, not light
                    // Inverts each sample: 255, white as light, becomes 0, no ink.
                    for (std::uint8_t& dot : picture.data) dot = ~dot;
                }
                // A mismatch is reported with sides, kind and page index, not with the bytes of
                // both images.
                EXPECT_TRUE(pages[i].data == picture.data)
                    << sides << ' ' << static_cast<int>(kind) << ' ' << i;
            }
        }
    }
}

}  // namespace
