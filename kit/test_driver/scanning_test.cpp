// Whole batches as an application scans them, from every kind of scanner, and what it may do in the middle of them.
#include <gtest/gtest.h>

#include <filesystem>
#include <iostream>
#include <random>

#include "kit/driver/testing/driver_host.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "platform/system/time.h"
#include "sim/simulator.h"

namespace {

constexpr int side = 50, level = 5;

// Sheets that tell their number by their shade.
std::string NumberedSheet(int number) {
    const std::string path = LinuxPath(TempFolder()) + "/" + std::to_string(number) + ".png";
    if (!std::filesystem::exists(path)) {
        cairo_surface_t* paper = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 300, 300);
        cairo_t* pen = cairo_create(paper);
        const double shade = number * level / 255.0;
        cairo_set_source_rgb(pen, shade, shade, shade);
        cairo_paint(pen);
        cairo_surface_write_to_png(paper, path.c_str());
        cairo_destroy(pen);
        cairo_surface_destroy(paper);
    }
    return SystemPath(path);
}

constexpr int white = 255 / level;

struct Scanners {
    Scanners() {
        for (const auto& [name, connection] : {std::pair("TS-20", "SCSI 2"), {"TS-20 USB", "Still Image"}}) {
            sim::AddScanner(name, {{"Connection", connection}, {"Product", "TS-20"}})->TakePaperOut();
        }
    }
};

// A driver that scans small grey pages.
struct Application : DriverHost {
    explicit Application(const std::string& connection) : DriverHost((Choose(connection), "testdriver")) {
        testclock::Advance(300);  // drivers remember for a moment that there was no paper
        Set(tag::SamplesPerPixel, 1);
        Set(tag::BitsPerSample, 8);
        Set(tag::XResolution, "100");
        Set(tag::ImageWidth, side);
        Set(tag::ImageLength, side);
    }

    static void Choose(const std::string& connection) {
        static const Scanners scanners;
        WritePrivateProfileString("testdriver", "Model", "TS-20", "setscan.ini");
        WritePrivateProfileString("testdriver", "Connection", connection.c_str(), "setscan.ini");
    }

    // "1 2_ -4401": the shades of the pages, a mark behind those that begin a job, and what ended the batch.
    std::string ScanBatch() {
        std::string seen;
        for (;;) {
            DeliveredPage page;
            if (ScanNext(page)) {
                EXPECT_EQ(page.data.size(), side * side);
                seen += std::to_string((255 - page.data.at(0)) / level) + (page.tags[tag::JobSeparatorDetected] ? "_ " : " ");
            } else {
                seen += std::to_string(end) + " ";
                if (end != error::ScanStopped) return seen;
            }
        }
    }
};

TEST(Batches, ArriveWholeFromEveryScanner) {
    enum { Front = 3, BothSides = 4 };
    constexpr struct {
        const char* connection;
        LONG type, separators;
        const char* paper;
        const char* seen;
    } cases[] = {
        {"SCSI 2", Front, 0, "123", "1 2 3 -4401 "},
        {"SCSI 2", Front, 0, "", "-4401 "},
        {"SCSI 2", BothSides, 0, "12", "1 51 2 51 -4401 "},
        {"STI - TS-20 USB", Front, 0, "123", "1 2 3 -4401 "},
        {"STI - TS-20 USB", BothSides, 0, "12", "1 51 2 51 -4401 "},
        {"None", Front, 0, "", "0 0 0 -4401 "},
        {"None", BothSides, 0, "", "0 0 0 0 0 0 -4401 "},
        {"SCSI 2", Front, 0, "1p2", "1 2 3 -4401 "},
        {"SCSI 2", Front, 1, "1p2", "1 2 3 -4401 "},
        {"SCSI 2", Front, 2, "1p2", "1 2 3 -4401 "},
        {"SCSI 2", Front, 3, "1p2", "1 2 3 -4401 "},
        {"SCSI 2", Front, 4, "1p2", "1 2 3 -4401 "},
        {"SCSI 2", Front, 5, "1p2", "1 2 3 -4401 "},
        {"SCSI 2", Front, 6, "1p2", "1 2 3 -4401 "},
        {"SCSI 2", BothSides, 0, "1p2", "1 2 3 -4401 "},
        {"SCSI 2", BothSides, 1, "1p2", "1 2 3 -4401 "},
        {"SCSI 2", BothSides, 2, "1p2", "1 2 3 -4401 "},
        {"SCSI 2", BothSides, 3, "1p2", "1 2 3 -4401 "},
        {"SCSI 2", BothSides, 4, "1p2", "1 2 3 -4401 "},
        {"SCSI 2", BothSides, 5, "1p2", "1 2 3 -4401 "},
        {"SCSI 2", BothSides, 6, "1p2", "1 2 3 -4401 "},
    };
    for (const auto& [connection, type, separators, paper, seen] : cases) {
        for (const int ahead : {0, 1}) {
            Application application(connection);
            ASSERT_EQ(application.result, 0);
            const auto scanner = sim::FindScanner(std::string(connection).starts_with("STI") ? "TS-20 USB" : "TS-20");
            for (const char* sheet = paper; *sheet; ++sheet) scanner->PutPaper(*sheet == 'p' ? "patch:2" : NumberedSheet(*sheet - '0'));
            application.Set(tag::ScanType, type);
            application.Set(tag::DetectJobSeparator, separators);
            application.Set(tag::ScanAhead, ahead);
            EXPECT_EQ(application.ScanBatch(), seen) << connection << ", " << paper << ", type " << type << ", separators " << separators << ", ahead " << ahead;
            scanner->TakePaperOut();
        }
    }
}

}  // namespace
