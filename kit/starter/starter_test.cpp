/*
 * Runs the starter driver against a simulated TS-20 and compares the delivered pages, byte by
 * byte, with pictures that the simulator makes of the same paper. Line art, grey and colour go
 * through the same host one after another, so settings and driver state carry over from round to
 * round.
 */
#include <gmock/gmock.h>

#include "kit/driver/testing/driver_host.h"
#include "platform/system/time.h"
#include "sim/simulator.h"
#include "sim/testing/photograph.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;

TEST(Starter, DeliversWhatACameraOverThePaperSees) {
    constexpr int bothSides = 4, resolution = 200;
    const auto scanner = sim::AddScanner("TS-20", {{"Connection", "SCSI 2"}, {"Product", "TS-20"}});
    DriverHost host("starter");
    ASSERT_EQ(host.result, 0) << host.ErrorText(host.result);
    host.Set(tag::ScanType, bothSides);
    host.Set(tag::XResolution, resolution);
    for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
        host.Set(tag::SamplesPerPixel, kind == ImageKind::Colour ? 3 : 1);
        host.Set(tag::BitsPerSample, kind == ImageKind::Lineart ? 1 : 8);
        // Clears what an earlier round may have left, so that the count below is exact: two sheets
        // with two sides are four pages.
        scanner->TakePaperOut();
        scanner->PutPaper("letter*2");
        testclock::Advance(1000);  // the driver believes in an empty feeder for a moment
        const auto pages = host.ScanAll();
        EXPECT_EQ(host.end, error::NoPage) << host.ErrorText(host.end);
        ASSERT_EQ(pages.size(), 4u);
        // Counted from 0, these are the front and the back of the second sheet.
        for (const int page : {2, 3}) {
            const auto side = page % 2 ? SheetSide::Back : SheetSide::Front;
            sim::Picture picture = sim::Photograph(
                "letter", side, {.xResolution = resolution, .yResolution = resolution, .kind = kind});
            if (kind == ImageKind::Grey) {  // applications get ink, not light
                for (std::uint8_t& dot : picture.data) dot = ~dot;
            }
            EXPECT_TRUE(pages[page].data == picture.data) << page;
        }
    }
}

}  // namespace
