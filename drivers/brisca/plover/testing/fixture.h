// A driver with a simulated VM-46 that has two cheques in it.
#pragma once

#include "kit/driver/testing/sheets.h"
#include "sim/profiles/brisca.h"
#include "sim/simulator.h"

inline std::shared_ptr<sim::BriscaScanner> AddScanner() {
    return std::static_pointer_cast<sim::BriscaScanner>(
        sim::AddScanner("VM-46", {{"Profile", "brisca"}, {"Connection", "SCSI 2"}, {"Paper", "cheque*2"}}));
}

// The order of the members counts: the simulated scanner has to be there before the host starts on
// the driver, and sheetsBefore is read from it.
struct Plover : testing::Test {
    std::shared_ptr<sim::BriscaScanner> scanner = AddScanner();
    DriverHost host{"plover"};

    void SetUp() override { ASSERT_EQ(host.result, 0) << host.ErrorText(host.result); }
    void PutPaper(const std::string& paper) { Refill(*scanner, paper); }
    // Since the test began.
    std::vector<int> Pockets() const { return Later(scanner->Pockets(), sheetsBefore); }
    std::vector<std::string> Printed() const { return Later(scanner->Printed(), sheetsBefore); }
    template <typename T>
    static std::vector<T> Later(const std::vector<T>& all, std::size_t before) {
        return {all.begin() + static_cast<std::ptrdiff_t>(before), all.end()};
    }
    // One count serves Pockets() and Printed(), so both lists must hold one entry for each sheet.
    const std::size_t sheetsBefore = scanner->Pockets().size();

    // Runs while the members still exist, so a complaint of the scanner fails the test, whatever
    // the test checked itself.
    ~Plover() override { EXPECT_THAT(scanner->Complaints(), testing::IsEmpty()); }
};
