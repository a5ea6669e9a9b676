// Paper in a simulated scanner, and what an application gets of it, for the drivers' tests:
//
//     Refill(*scanner, "letter, cheque*2");
//     host.SetKind(ImageKind::Grey);
//     const auto pages = host.ScanAll();
//     EXPECT_TRUE(pages[0].data == AsDelivered(sim::Photograph("letter", SheetSide::Front, window)));
#pragma once

#include <gmock/gmock.h>

#include <functional>

#include "kit/driver/testing/driver_host.h"
#include "platform/system/time.h"
#include "sim/scanner.h"

inline void Refill(sim::Scanner& scanner, const std::string& paper) {
    scanner.TakePaperOut();
    if (!paper.empty()) scanner.PutPaper(paper);
    testclock::Advance(1000);  // the driver believes in an empty feeder for a moment
}

// Applications get ink in grey pages, not light.
inline std::vector<std::uint8_t> AsDelivered(const sim::Picture& picture) {
    std::vector<std::uint8_t> data = picture.data;
    if (picture.bitsPerPixel == 8)
        for (std::uint8_t& dot : data) dot = static_cast<std::uint8_t>(~dot);
    return data;
}

struct Fault {
    const char* text;  // a part of what the user reads
    std::function<void()> happens;
};

// Each is told, and the next batch comes whole: `sides` of one letter.
inline void ExpectTellsFaults(DriverHost& host, sim::Scanner& scanner, const std::vector<Fault>& faults,
                              std::size_t sides) {
    constexpr std::size_t sheets = 4;
    for (const auto& [text, happens] : faults) {
        SCOPED_TRACE(text);
        Refill(scanner, "letter*" + std::to_string(sheets));
        happens();
        EXPECT_LT(host.ScanAll().size(), sheets * sides);
        EXPECT_THAT(host.ErrorText(host.end), testing::HasSubstr(text));
        scanner.PlugIn();
        scanner.OpenCover(false);
        Refill(scanner, "letter");
        EXPECT_EQ(host.ScanAll().size(), sides) << host.ErrorText(host.end);
        EXPECT_EQ(host.end, error::NoPage);
    }
}
