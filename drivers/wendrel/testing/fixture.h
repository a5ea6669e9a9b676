// Simulated scanners of the family and their drivers, for tests.
#pragma once

#include <gmock/gmock.h>

#include <algorithm>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "kit/driver/testing/dialog_user.h"
#include "kit/driver/testing/driver_host.h"
#include "kit/driver/testing/sheets.h"
#include "platform/system/ini.h"
#include "platform/system/time.h"
#include "sim/profiles/wendrel.h"
#include "sim/simulator.h"
#include "sim/testing/photograph.h"

// One simulated scanner and the driver that is to run it.
struct SimulatedDevice {
    // What tests pass to Start. It must be unique, since several entries share a product and a
    // driver.
    std::string name;
    const char* product;
    // Also the section of setscan.ini that Start clears.
    const char* driver;
    std::map<std::string, std::string> settings{};  // sim/profiles/wendrel.h
};

// An entry with a Connection of its own is left out by SetUpTestSuite and added by Start, so that
// key decides when a scanner becomes known.
inline const std::vector<SimulatedDevice>& Devices() {
    static const std::vector<SimulatedDevice> devices = {
        {"MWF 3577", "MWF 3577", "lapwing"},
        {"MWF 3599", "MWF 3599", "kittiwake"},
        {"DT-L3146", "DT-L3146", "bittern"},
        {"DT-L3147", "DT-L3147M", "bittern"},
        {"DT-L3171", "DT-L3171", "bittern"},
        {"DT-L3178", "DT-L3178", "bittern"},
        {"DT-R4826", "DT-R4826", "osprey"},
        {"DT-R4627", "DT-R4627M", "osprey"},
        {"two imprinters", "MWF 3577", "lapwing", {{"Imprinter", "pre,post"}}},
        {"watched by the driver", "MWF 3577", "lapwing", {{"WaitsForPaper", "0"}}},
        {"for short pages", "MWF 3577", "lapwing", {{"LongPaper", "0"}}},
        {"white rollers", "DT-R4826", "osprey", {{"Without", "FBlkRll,BBlkRll"}}},
        {"MWF 3577 USB", "MWF 3577", "lapwing", {{"Connection", "Still Image"}}},
        {"DT-L3178M USB", "DT-L3178M", "bittern", {{"Connection", "Still Image"}, {"HighSpeed", "0"}}},
        {"DT-R4627M USB", "DT-R4627M", "osprey", {{"Connection", "Still Image"}}},
    };
    return devices;
}

// How much two grey pages differ in the middle, 0 to 255, when one is moved by a few dots to where they fit best.
inline double Difference(const std::vector<std::uint8_t>& page, const std::vector<std::uint8_t>& other,
                         int width) {
    // Compares 500 by 500 dots and tries 11 by 11 shifts. Both pages must have the same width, at
    // least 805 dots, and at least 1205 lines, as the shifted square reaches that far.
    constexpr int left = 300, top = 700, size = 500, most = 5;
    int best = INT_MAX;
    for (int dy = -most; dy <= most; ++dy)
        for (int dx = -most; dx <= most; ++dx) {
            // An int is enough: 500 * 500 * 255 is 63,750,000.
            int sum = 0;
            for (int y = top; y < top + size; ++y)
                for (int x = left; x < left + size; ++x)
                    sum += std::abs(page[y * width + x] - other[(y + dy) * width + x + dx]);
            best = std::min(best, sum);
        }
    // The mean for each dot: a sum of 500,000 gives 2.0.
    return static_cast<double>(best) / (size * size);
}

// A test calls Start first, as the other helpers need the scanner or the host that it sets. Then
// come Choose and PutPaper, and the scan itself goes through the host.
class Wendrel : public testing::Test, protected DialogUser {
  protected:
    static constexpr int resolution = 200;

    // All are known from the start and switched off, but those of Still Image: drivers would prefer them.
    static void SetUpTestSuite() {
        int place = 0;
        for (const SimulatedDevice& device : Devices()) {
            if (device.settings.contains("Connection")) continue;
            // Seven places for each first number: the eighth scanner, place 7, gets "SCSI 1-0".
            Add(device, "SCSI " + std::to_string(place / 7) + "-" + std::to_string(place % 7));
            ++place;
        }
    }
    static void Add(const SimulatedDevice& device, const std::string& connection) {
        // A copy, because the list is shared by all tests. The three keys below replace what the
        // entry may say.
        auto settings = device.settings;
        settings["Profile"] = "wendrel";
        settings["Product"] = device.product;
        settings["Connection"] = connection;
        sim::AddScanner(device.name, settings)->Unplug();
    }
    void SetUp() override { testclock::SetSpeed(20); }
    void TearDown() override {
        // The driver goes first, while its scanner is still plugged in.
        host.reset();
        // There is no scanner if the test never got through Start.
        if (scanner) {
            // Complaints are accepted only if a test provoked them. An empty list passes too.
            EXPECT_THAT(scanner->Complaints(), testing::Each(testing::HasSubstr("as a test wanted")));
            scanner->Unplug();
        }
        testclock::Restore();
    }

    // The name has to be in Devices(). The scanner is plugged in before the driver is loaded, so
    // that the driver can find it.
    void Start(const std::string& name) {
        const auto device = std::ranges::find(Devices(), name, &SimulatedDevice::name);
        // Without a key the whole section is deleted, so settings from an earlier test don't carry
        // over.
        WritePrivateProfileString(device->driver, nullptr, nullptr, "setscan.ini");
        if (device->settings.contains("Connection")) Add(*device, device->settings.at("Connection"));
        // The cast relies on Add, which gives each scanner the wendrel profile.
        scanner = std::static_pointer_cast<sim::WendrelScanner>(sim::FindScanner(name));
        scanner->PowerCycle();
        scanner->PlugIn();
        host.emplace(device->driver);
        ASSERT_EQ(ErrorNumber(host->result), 0) << host->ErrorText(host->result);
    }

    // As sharp and as light as it comes.
    void Choose(sim::ImageKind kind, bool bothSides) {
        // 4 is both sides and 3 is one.
        host->Set(tag::ScanType, bothSides ? 4 : 3);
        host->SetKind(kind);
        host->Set(tag::XResolution, resolution);
        // BrightnessCode makes 256 - 128 = 128 of it, the same as for normal brightness.
        host->Set(tag::Brightness, 128);
        host->Set(tag::Emphasis, 0);
    }

    void Open(std::function<void(HWND dialog)> act) {
        // The action has to be in place before the message that brings up the dialog.
        user.onDialog(std::move(act));
        host->driver.Send(message::ShowSetupDialog);
    }

    void PutPaper(const std::string& paper) { Refill(*scanner, paper); }

    // What a camera over the paper would see, as applications get it: 0 is white but in colour.
    static std::vector<std::uint8_t> Photograph(const std::string& paper, sim::SheetSide side,
                                                sim::Window window, int dotsPerInch = resolution) {
        // Sixteen dots in the simulator's units, to match the rounding that WholeWords does in the
        // driver.
        const int widthStep = 16 * sim::unitsPerInch / dotsPerInch;  // lines are whole words
        window.xResolution = window.yResolution = dotsPerInch;
        // A width of 0 asks for the whole sheet, rounded down to whole words. The first sheet of
        // the stack decides.
        if (window.width == 0) window.width = sim::ReadStack(paper).front().width / widthStep * widthStep;
        std::vector<std::uint8_t> dots = sim::Photograph(paper, side, window).data;
        // Inverting a byte gives 255 minus its value, so white turns from 255 to 0.
        if (window.kind == sim::ImageKind::Grey) std::ranges::transform(dots, dots.begin(), std::bit_not<>());
        return dots;
    }

    std::shared_ptr<sim::WendrelScanner> scanner;
    // Optional, so that Start can load the driver after the scanner is there and TearDown can end
    // it before the scanner goes.
    std::optional<DriverHost> host;
};
