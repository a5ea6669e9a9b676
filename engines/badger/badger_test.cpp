#include "engines/badger/badger.h"

#include <gmock/gmock.h>

#include "engines/badger/image_files.h"
#include "imaging/dib.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"
#include "sim/profiles/korvel.h"
#include "sim/simulator.h"
#include "sim/testing/photograph.h"

namespace {

using sim::SheetSide;
using testing::IsEmpty;

#define CALL(function) (*FindExport<decltype(function)>(library, #function))

class Badger : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        scanner = std::dynamic_pointer_cast<sim::KorvelScanner>(
            sim::AddScanner("Cheques", {{"Profile", "korvel"}, {"Connection", "SCSI 1-4"}}));
        library = LoadLibrary("badger.dll");
    }
    void SetUp() override {
        ASSERT_TRUE(library && scanner);
        scanner->PowerCycle();
        scanner->TakePaperOut();
        Init();
    }
    void TearDown() override {
        CALL(DvqCloseScan)();
        EXPECT_THAT(scanner->Complaints(), IsEmpty());
        testclock::Restore();
    }
    static void Init() { ASSERT_EQ(CALL(DvqInit)("cheques.ini", "cheques.cal", 4, 1), 0); }
    static void Set(const IniValues& values) { WriteIniValues("ACQ. SETUP", values, "cheques.ini"); }

    static inline HMODULE library = 0;
    static inline std::shared_ptr<sim::KorvelScanner> scanner;
};

TEST_F(Badger, ScansACheque) {
    scanner->PutPaper("cheque");
    DvqResult result;
    EXPECT_EQ(CALL(DvqScanOne)("C:\\front.bmp", "C:\\back.bmp", &result, sizeof result), 0);
    EXPECT_STREQ(result.codeLine, "<004711< :12345678: 0815997<");
}

}  // namespace
