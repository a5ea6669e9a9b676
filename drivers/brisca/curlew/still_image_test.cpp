// Both models have one name over Still Image. In a program of its own: no other scanner may be there.
#include "drivers/brisca/curlew/testing/fixture.h"

TEST(CurlewOnStillImage, ItsScannerHasItsName) {
    for (const char* product : {"KT-57", "KT-52"}) {
        const auto scanner =
            AddScanner({{"Connection", "Still Image"}, {"Product", product}}, "Brisca KT-52/57");
        for (const char* choice : {"Model", "Connection"})
            WritePrivateProfileString("curlew", choice, nullptr, "setscan.ini");
        {
            DriverHost host("curlew");
            ASSERT_EQ(host.result, 0) << host.ErrorText(host.result);
            DriverHost("curlew");  // another one comes and goes
            EXPECT_TRUE(scanner->IsReserved());
            scanner->TakePaperOut();
            scanner->PutPaper("letter");
            EXPECT_EQ(host.ScanAll().size(), 1u) << host.ErrorText(host.end);
        }
        EXPECT_FALSE(scanner->IsReserved());
        EXPECT_THAT(scanner->Complaints(), testing::IsEmpty());
    }
}
