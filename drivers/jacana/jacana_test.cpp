#include <gmock/gmock.h>

#include <algorithm>

#include "kit/driver/testing/driver_host.h"
#include "platform/system/ini.h"
#include "platform/system/time.h"
#include "sim/profiles/jacana.h"
#include "sim/simulator.h"
#include "sim/testing/photograph.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;
using testing::IsEmpty;
using Bytes = std::vector<std::uint8_t>;

enum ScanTypes { Automatic = 0, Flatbed = 2, Front = 3, Duplex = 4, BackFirst = 5, BackOnly = 6 };
constexpr int resolution = 200;

class Jacana : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        sim::AddScanner("Post room", {{"Profile", "jacana"}, {"Connection", "SCSI 0-3"}, {"Glass", "form"}});
    }
    void SetUp() override {
        testclock::SetSpeed(20);
        WritePrivateProfileString("jacana", nullptr, nullptr, "setscan.ini");
        scanner = std::static_pointer_cast<sim::JacanaScanner>(sim::FindScanner("Post room"));
        scanner->PowerCycle();
        scanner->TakePaperOut();
        Open();
    }
    void TearDown() override {
        host.reset();
        EXPECT_THAT(scanner->Complaints(), IsEmpty());
        testclock::Restore();
    }

    void Open() {
        host.reset();
        host.emplace("jacana");
        ASSERT_EQ(ErrorNumber(host->result), 0) << host->ErrorText(host->result);
        host->Set(tag::XResolution, resolution);
    }
    void Choose(int scanType, ImageKind kind, const std::string& paper = "letter, form") {
        scanner->TakePaperOut();
        scanner->PutPaper(paper);
        testclock::Advance(1000);  // the driver believes in an empty feeder for a moment
        host->Set(tag::ScanType, scanType);
        host->Set(tag::SamplesPerPixel, kind == ImageKind::Colour ? 3 : 1);
        host->Set(tag::BitsPerSample, kind == ImageKind::Lineart ? 1 : 8);
    }
    std::vector<DeliveredPage> ScanGlass() {
        std::vector<DeliveredPage> pages(1);
        if (!host->Scan(pages[0])) pages.clear();
        host->driver.Send(message::Flush);
        return pages;
    }

    // What a camera over the paper would see. In grey, applications get ink, not light.
    static Bytes Photograph(const char* paper, SheetSide side, ImageKind kind) {
        Bytes dots =
            sim::Photograph(paper, side, {.xResolution = resolution, .yResolution = resolution, .kind = kind})
                .data;
        if (kind == ImageKind::Grey) std::ranges::transform(dots, dots.begin(), std::bit_not<>());
        return dots;
    }

    std::shared_ptr<sim::JacanaScanner> scanner;
    std::optional<DriverHost> host;
};

TEST_F(Jacana, DeliversWhatACameraSees) {
    struct Seen {
        const char* paper;
        SheetSide side;
    };
    const Seen front1{"letter", SheetSide::Front}, back1{"letter", SheetSide::Back};
    const Seen front2{"form", SheetSide::Front}, back2{"form", SheetSide::Back};
    const std::pair<int, std::vector<Seen>> sources[] = {{Flatbed, {front2}},
                                                         {Automatic, {front1, front2}},
                                                         {Front, {front1, front2}},
                                                         {BackOnly, {back1, back2}},
                                                         {Duplex, {front1, back1, front2, back2}},
                                                         {BackFirst, {back1, front1, back2, front2}}};
    for (const auto& [scanType, sides] : sources) {
        for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
            SCOPED_TRACE(testing::Message()
                         << "scan type " << scanType << ", image " << static_cast<int>(kind));
            Choose(scanType, kind);
            const auto pages = scanType == Flatbed ? ScanGlass() : host->ScanAll();
            ASSERT_EQ(pages.size(), sides.size()) << host->ErrorText(host->end);
            for (std::size_t i = 0; i < pages.size(); ++i)
                EXPECT_TRUE(pages[i].data == Photograph(sides[i].paper, sides[i].side, kind)) << i;
        }
    }
}

}  // namespace
