// A driver with a simulated KT-57.
#pragma once

#include <gmock/gmock.h>

#include <map>

#include "kit/driver/testing/driver_host.h"
#include "kit/driver/testing/sheets.h"
#include "platform/system/ini.h"
#include "platform/system/time.h"
#include "sim/profiles/kt57.h"
#include "sim/simulator.h"

using ScannerValues = std::map<std::string, std::string>;

// insert doesn't replace a Profile that the caller gave. The cast isn't checked, so such a profile
// still has to make a Kt57.
inline std::shared_ptr<sim::Kt57> AddScanner(ScannerValues own, const std::string& name) {
    own.insert({"Profile", "kt57"});
    return std::static_pointer_cast<sim::Kt57>(sim::AddScanner(name, own));
}

// Scanners last as long as the program, so each of another kind is one of its own. All are known from the start, and only
// that of the test is plugged in.
inline std::shared_ptr<sim::Kt57> PlugInScanner(const std::string& wanted) {
    // Each kind has a connection of its own, so they can all be known side by side.
    static const std::map<std::string, ScannerValues> kinds = {
        {"KT-57", {{"Connection", "SCSI 2"}}},
        {"Late back", {{"Connection", "SCSI 3"}, {"BackOffset", "3"}}},
        {"Measures width", {{"Connection", "SCSI 6"}, {"MeasuresWidth", "1"}}},
        {"Own curves", {{"Connection", "SCSI 4"}, {"Lighter", "40"}}},
        {"Wide steps", {{"Connection", "SCSI 5"}, {"Revision", "DE10"}, {"Product", "KT-52"}}},
    };
    // The name has to be one of those above. For another one everything is unplugged and the
    // result is null.
    std::shared_ptr<sim::Kt57> plugged;
    for (const auto& [name, values] : kinds) {
        const auto scanner = AddScanner(values, name);
        name == wanted ? scanner->PlugIn() : scanner->Unplug();
        if (name == wanted) plugged = scanner;
    }
    // A null value removes the key, so the driver doesn't look for the scanner of an earlier test.
    for (const char* choice : {"Model", "Connection"})
        WritePrivateProfileString("curlew", choice, nullptr, "setscan.ini");
    return plugged;
}

struct Curlew : testing::Test {
    explicit Curlew(const char* kind = "KT-57") : scanner(PlugInScanner(kind)) {}

    // The host is opened while the fixture is constructed, but ASSERT needs a function that
    // returns void, so the result is checked here.
    void SetUp() override { ASSERT_EQ(host.result, 0) << host.ErrorText(host.result); }
    void PutPaper(const std::string& paper) { Refill(*scanner, paper); }
    LONG Get(int tag) {
        LONG value = 0;
        host.driver.Send(message::GetLong, tag, &value);
        return value;
    }
    void SetKind(sim::ImageKind kind) { host.SetKind(kind); }
    ~Curlew() override { EXPECT_THAT(scanner->Complaints(), testing::IsEmpty()); }

    // The order counts: the scanner is plugged in before the host opens the driver, and the host
    // goes before the scanner does.
    std::shared_ptr<sim::Kt57> scanner;
    DriverHost host{"curlew"};
};
