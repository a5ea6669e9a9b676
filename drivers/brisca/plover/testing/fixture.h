// A driver with a simulated VM-46 that has two cheques in it.
#pragma once

#include <gmock/gmock.h>

#include "kit/driver/testing/driver_host.h"
#include "platform/system/time.h"
#include "sim/profiles/brisca.h"
#include "sim/simulator.h"

inline std::shared_ptr<sim::BriscaScanner> AddScanner() {
    return std::static_pointer_cast<sim::BriscaScanner>(
        sim::AddScanner("VM-46", {{"Profile", "brisca"}, {"Connection", "SCSI 2"}, {"Paper", "cheque*2"}}));
}

struct Plover : testing::Test {
    std::shared_ptr<sim::BriscaScanner> scanner = AddScanner();
    DriverHost host{"plover"};

    void SetUp() override { ASSERT_EQ(host.result, 0) << host.ErrorText(host.result); }
    void PutPaper(const std::string& paper) {
        scanner->TakePaperOut();
        scanner->PutPaper(paper);
        testclock::Advance(1000);  // the driver believes in an empty feeder for a moment
    }
    void SetText(int tag, const char* text) { host.driver.Send(message::SetText, tag, text); }
    LONG Get(int tag) {
        LONG value = 0;
        host.driver.Send(message::GetLong, tag, &value);
        return value;
    }
    void SetGrey() {
        host.Set(tag::SamplesPerPixel, 1);
        host.Set(tag::BitsPerSample, 8);
    }
    // Since the test began.
    std::vector<int> Pockets() const { return Later(scanner->Pockets(), sheetsBefore); }
    std::vector<std::string> Printed() const { return Later(scanner->Printed(), sheetsBefore); }
    template <typename T>
    static std::vector<T> Later(const std::vector<T>& all, std::size_t before) {
        return {all.begin() + static_cast<std::ptrdiff_t>(before), all.end()};
    }
    const std::size_t sheetsBefore = scanner->Pockets().size();

    ~Plover() override { EXPECT_THAT(scanner->Complaints(), testing::IsEmpty()); }
};
