// A driver with a simulated scanner at the other end, for the tests.
#pragma once

#include <gmock/gmock.h>

#include "kit/driver/testing/dialog_user.h"
#include "kit/driver/testing/driver_host.h"
#include "kit/driver/testing/sheets.h"
#include "platform/system/ini.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"
#include "sim/profiles/kestrel.h"
#include "sim/simulator.h"
#include "sim/testing/decode_jpeg.h"
#include "sim/testing/photograph.h"

using sim::ImageKind;
using sim::SheetSide;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace setting {
constexpr int ColourDropout = 1410, Cropping = 1110, Overscan = 5134, Emphasis = 1296, ToneCurve = 1295,
              Imprinter = 1142;
// These are setting numbers of the driver: 5048 and 5490 are DFDetectEnable and DFDetectStatus in
// ScanSettings, and must change along with them.
constexpr int JpegQuality = 5002, JpegTables = 519, DetectLength = 5084, DoubleFeedEnable = 5048,
              DoubleFeedStatus = 5490, ImprintStart = 1412, ImprintText = 1411, ImprintedText = 5086,
              Gamma = 5506, Shadow = 5055, Highlight = 5053;
}  // namespace setting
// Flatbed, Front and Duplex carry the numbers of ScanType, not those of UIScanType, where the
// flatbed is 1.
enum ScanTypes { Flatbed = 2, Front = 3, Duplex = 4, Back = 6 };
constexpr int resolution = 100;

// The driver field serves as section name in setscan.ini, and the name as both the simulated
// scanner's name and its product.
constexpr struct {
    const char* driver;
    const char* name;  // as INQUIRY tells it
    bool hasFlatbed = false;
} allModels[] = {
    {"kestrel", "TK-37"}, {"kestrel", "TK-38", true}, {"merlin", "TK-72a"}, {"merlin", "TK-74n"},
    {"gannet", "TK-36"},  {"gannet", "TK-39", true},  {"harrier", "TK-86"}, {"bunting", "TK-27"},
    {"egret", "RM-93k"},  {"egret", "RM-84k"},
};

// Scanners are registered once for the suite and shared by its tests. A test calls Start to plug
// one in and open a driver on it, and TearDown closes the driver and unplugs the scanner, so the
// next test finds none attached.
class Ruvudaz : public testing::Test, protected DialogUser {
  protected:
    // All models are known from the start and switched off.
    static void SetUpTestSuite() {
        // Counts on through both SCSI loops so that no two scanners share a connection: the ten
        // models take 0 to 9, the worn ones 10 to 12.
        int target = 0;
        for (const auto& model : allModels) {
            sim::AddScanner(model.name, {{"Connection", "SCSI 1-" + std::to_string(target++)},
                                         {"Profile", "kestrel"},
                                         {"Product", model.name}})
                ->Unplug();
        }
        // Names differ from products here, since two scanners of the same product need separate
        // names to be found by.
        for (const auto& [name, product] : {std::pair("TK-37 at the window", "TK-37"),
                                            {"TK-27 upstairs", "TK-27"},
                                            {"TK-27 downstairs", "TK-27"}}) {
            sim::AddScanner(name, {{"Connection", "Still Image"},
                                   {"HighSpeed", "0"},
                                   {"Profile", "kestrel"},
                                   {"Product", product}})
                ->Unplug();
        }
        // The page count doubles as serial number, which gives the two RM-93k different ones.
        for (const auto& [name, product, pagesFed] : {std::tuple("worn", "TK-37", "95000"),
                                                      {"239,990 sheets", "RM-93k", "239990"},
                                                      {"240,000 sheets", "RM-93k", "240000"}}) {
            sim::AddScanner(name, {{"Connection", "SCSI 1-" + std::to_string(target++)},
                                   {"Profile", "kestrel"},
                                   {"Product", product},
                                   {"SerialNumber", pagesFed},
                                   {"PagesFed", pagesFed}})
                ->Unplug();
        }
    }
    void SetUp() override {
        testclock::SetSpeed(20);
        // A null key deletes the whole section, so settings saved by an earlier test cannot leak
        // into this one.
        for (const auto& model : allModels)
            WritePrivateProfileString(model.driver, nullptr, nullptr, "setscan.ini");
    }
    void TearDown() override {
        // The driver goes first, while its scanner is still plugged in, so that complaints about
        // its closing are counted below.
        host.reset();
        // Stays null in a test that never called Start.
        if (scanner) {
            // Each accepts an empty list, so silence passes, and a complaint passes only with this
            // phrase in it. EXPECT rather than ASSERT lets the unplugging and the clock's
            // restoring go ahead after a failure.
            EXPECT_THAT(scanner->Complaints(), testing::Each(HasSubstr("as a test wanted")));
            scanner->Unplug();
        }
        testclock::Restore();
    }

    // Models of another family need their driver named as well, because the default is kestrel
    // whatever the scanner.
    void Start(const char* name, const std::string& paper = "letter*3", const char* driver = "kestrel") {
        // The cast is unchecked and relies on every scanner above being registered with the
        // kestrel profile.
        scanner = std::static_pointer_cast<sim::KestrelScanner>(sim::FindScanner(name));
        scanner->PowerCycle();
        scanner->PlugIn();
        PutPaper(paper);
        // Only these two entries are deleted, so a second Start in one test forgets the previous
        // scanner but keeps the other saved settings.
        for (const char* choice : {"Model", "Connection"})
            WritePrivateProfileString(driver, choice, nullptr, "setscan.ini");
        // A host from an earlier Start is destroyed before the new one is made.
        host.emplace(driver);
        // A failed ASSERT leaves only Start, not the test that called it.
        ASSERT_EQ(ErrorNumber(host->result), 0) << host->ErrorText(host->result);
        host->Set(tag::XResolution, resolution);
    }
    void PutPaper(const std::string& paper) { Refill(*scanner, paper); }
    void SetMode(ImageKind kind) {
        host->SetKind(kind);
        // Lineart keeps whatever gamma, shadow and highlight were set before.
        if (kind == ImageKind::Lineart) return;
        host->Set(setting::Gamma, 10);  // tones as they are
        host->Set(setting::Shadow, 0);
        host->Set(setting::Highlight, 255);
    }

    // What a camera over the paper would see.
    static std::vector<std::uint8_t> Photograph(const char* paper, SheetSide side, ImageKind kind, int width,
                                                int lines) {
        // Window sizes are in 1/1200 inch, so a dot at 100 dpi is 12 units, and 850 dots make
        // 10200.
        constexpr int dot = 1200 / resolution;
        sim::Window window;
        window.xResolution = window.yResolution = resolution;
        window.width = width * dot;
        window.length = lines * dot;
        window.kind = kind;
        window.dropOut = sim::DropOut::Green;  // unless the application wants another colour left out
        constexpr int letterWidth = 10200;     // the chosen size; paper goes through in the middle
        // A narrow window must not narrow the paper's path: 425 dots are 5100 units, yet 10200 is
        // passed. Only a window wider than letter raises it.
        return sim::Photograph(paper, side, window, std::max(window.width, letterWidth)).data;
    }

    std::shared_ptr<sim::KestrelScanner> scanner;
    std::optional<DriverHost> host;
};

// The first driver of the family stands for all where they are alike.
class Kestrel : public Ruvudaz {};
