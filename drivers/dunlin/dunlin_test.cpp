// Scans from simulated production scanners, as applications do.
#include <gmock/gmock.h>

#include <algorithm>

#include "kit/driver/testing/driver_host.h"
#include "platform/system/ini.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"
#include "sim/profiles/ostrel.h"
#include "sim/simulator.h"
#include "sim/testing/photograph.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;
using testing::IsEmpty;
using testing::SizeIs;
using Bytes = std::vector<std::uint8_t>;

constexpr int resolution = 200;
constexpr const char* models[] = {"s195", "s175", "s115", "s943"};

class Dunlin : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        int target = 0;
        // All four scanners are added once for the whole suite, at "SCSI 0-0" to "SCSI 0-3"; Start
        // picks one by its model.
        for (const char* model : models)
            sim::AddScanner(model, {{"Profile", "ostrel"},
                                    {"Product", model},
                                    {"Connection", "SCSI 0-" + std::to_string(target++)}});
    }
    void SetUp() override { testclock::SetSpeed(20); }
    void TearDown() override {
        // The driver is closed first, so that complaints about its closing count too. The clock is
        // restored last, for the tests that follow.
        host.reset();
        EXPECT_THAT(scanner->Complaints(), IsEmpty());
        testclock::Restore();
    }

    void Start(const char* model, const std::string& paper = "letter") {
        // A test may call Start several times; the driver of the model before has to be closed
        // before the settings and the scanner change.
        host.reset();
        scanner = std::static_pointer_cast<sim::OstrelScanner>(sim::FindScanner(model));
        const std::string connection = ReadIniText(model, "Connection", "", "scanners.ini");
        // Model and connection must be in setscan.ini before the host is made, because it opens
        // the driver at once.
        WritePrivateProfileString("dunlin", "Model", (std::string("Ostrel ") + model).c_str(), "setscan.ini");
        WritePrivateProfileString("dunlin", "Connection", connection.c_str(), "setscan.ini");
        // Each model begins from a fresh start, whatever an earlier test left in the simulated
        // scanner.
        scanner->PowerCycle();
        PutPaper(paper);
        host.emplace("dunlin");
        ASSERT_EQ(ErrorNumber(host->result), 0) << host->ErrorText(host->result);
        host->Set(tag::XResolution, resolution);
    }
    void PutPaper(const std::string& paper) {
        scanner->TakePaperOut();
        scanner->PutPaper(paper);
    }
    void SetMode(ImageKind kind) {
        // Colour is three samples of 8 bits, grey one of 8 bits, and line art one of a single bit.
        host->Set(tag::SamplesPerPixel, kind == ImageKind::Colour ? 3 : 1);
        host->Set(tag::BitsPerSample, kind == ImageKind::Lineart ? 1 : 8);
    }

    std::shared_ptr<sim::OstrelScanner> scanner;
    // Optional, so that Start and TearDown decide when the driver opens and closes.
    std::optional<DriverHost> host;
};

TEST_F(Dunlin, DeliversWhatACameraSees) {
    for (const char* model : models) {
        SCOPED_TRACE(model);
        Start(model);
        SetMode(ImageKind::Grey);
        const auto pages = host->ScanAll();
        // Has to hold before pages[0] is touched: one sheet in the feeder gives exactly one page.
        ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
        // The expected picture is made as wide as the delivered one. 1700 pixels at 200 dpi, for
        // example, are 8.5 inches; multiplying before dividing keeps the half inch, which whole
        // numbers would lose.
        const int width = pages[0].tags.at(tag::ImageWidth);
        Bytes expected = sim::Photograph("letter", SheetSide::Front,
                                         {.xResolution = resolution,
                                          .yResolution = resolution,
                                          .width = width * sim::unitsPerInch / resolution,
                                          .kind = ImageKind::Grey,
                                          .backing = 0})
                             .data;
        // White, 255, becomes 0: the complement is worked out as an int, and storing it keeps only
        // the low byte.
        std::ranges::transform(expected, expected.begin(), std::bit_not<>());  // applications get ink
        // A failure reports only that the pages differ, since EXPECT_TRUE sees a bool and not the
        // bytes.
        EXPECT_TRUE(pages[0].data == expected);
    }
}

}  // namespace
