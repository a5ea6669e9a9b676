// A driver with a simulated KT-57.
#pragma once

#include <gmock/gmock.h>

#include "kit/driver/testing/driver_host.h"
#include "platform/system/time.h"
#include "sim/profiles/kt57.h"
#include "sim/simulator.h"

using ScannerValues = std::map<std::string, std::string>;

inline std::shared_ptr<sim::Kt57> AddScanner(ScannerValues own, const char* name = "KT-57") {
    // insert leaves keys alone that are there already, so a test's own "Profile" or "Connection"
    // wins over these.
    own.insert({{"Profile", "kt57"}, {"Connection", "SCSI 2"}});
    return std::static_pointer_cast<sim::Kt57>(sim::AddScanner(name, own));
}

struct Curlew : testing::Test {
    explicit Curlew(const ScannerValues& own = {}) : scanner(AddScanner(own)) {}

    void SetUp() override { ASSERT_EQ(host.result, 0) << host.ErrorText(host.result); }
    void PutPaper(const std::string& paper) {
        scanner->TakePaperOut();
        scanner->PutPaper(paper);
        testclock::Advance(1000);  // the driver believes in an empty feeder for a moment
    }
    LONG Get(int tag) {
        // Stays 0 if the driver writes no value.
        LONG value = 0;
        host.driver.Send(message::GetLong, tag, &value);
        return value;
    }
    void SetKind(sim::ImageKind kind) {
        host.Set(tag::SamplesPerPixel, kind == sim::ImageKind::Colour ? 3 : 1);
        host.Set(tag::BitsPerSample, kind == sim::ImageKind::Lineart ? 1 : 8);
    }
    // Runs before the members are destroyed, so the driver is still open when the complaints are
    // read.
    ~Curlew() override { EXPECT_THAT(scanner->Complaints(), testing::IsEmpty()); }

    // Has to stand before `host`: members are made in this order, and the driver must find its
    // scanner when it opens. At the end the host goes first.
    std::shared_ptr<sim::Kt57> scanner;
    DriverHost host{"curlew"};
};
