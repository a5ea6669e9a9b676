// A bank's evening: cheques go through the scan engine, which knows nothing of the scanner.
#include <gmock/gmock.h>

#include "platform/com/error_info.h"
#include "platform/com/events.h"
#include "platform/com/objects.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/registry.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"
#include "scanengine/interfaces.h"
#include "sim/profiles/brisca.h"
#include "sim/simulator.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct ScannedPage {
    std::string file, line, check;
};

// Runs one scan to its end and returns its pages in the order in which they were reported. An
// error event, or no end within a minute, fails the test, but the pages that came are returned all
// the same.
std::vector<ScannedPage> ScanAll(IWkEngine& engine) {
    std::vector<ScannedPage> pages;
    std::string error;
    bool hasEnded = false;
    // The listener writes to the three variables above. The connection is declared after them, so
    // it is gone before they are.
    const EventConnection events(&engine, engineEvents,
                                 MakeListener(engineEvents, [&](DISPID event, auto given) {
                                     if (event == ScanError) error = given[0].Text();
                                     if (event == ScanEnds) hasEnded = true;
                                     // What comes with an event depends on the event, so given[0]
                                     // may be taken for a page only after this check.
                                     if (event != PageReady) return;
                                     const ComPtr<IWkPage> page = given[0].template Object<IWkPage>();
                                     BStr file, line, check;
                                     page->get_FileName(file.Out());
                                     page->get_Token(BStr("MICR"), line.Out());
                                     page->get_Token(BStr("Check Number"), check.Out());
                                     pages.push_back({file.Text(), line.Text(), check.Text()});
                                 }));
    // A refused start is caught here. What goes wrong later comes as a ScanError event, which is
    // why the loop below has to run messages until ScanEnds.
    Check(engine.Scan(nullptr, nullptr));
    const Deadline patience(60'000);
    while (!hasEnded && !patience.Passed()) {
        RunWaitingMessages();
        // Sleeps until a message arrives or 20 milliseconds have passed, so the loop neither spins
        // nor misses the deadline by much.
        MsgWaitForMultipleObjects(0, nullptr, FALSE, 20, QS_ALLINPUT);
    }
    EXPECT_TRUE(hasEnded);
    EXPECT_EQ(error, "");
    return pages;
}

// Two stacks with one engine show that the pocket rule and the printed counter carry on from one
// scan to the next. A second engine then shows one sheet for each start and the recognition of any
// font.
TEST(Cheques, BecomePageFilesWithTheirLinesAndAreSorted) {
    // Both modules register their classes first, or CreateObject wouldn't find the engine.
    for (const char* module : {"lynx", "wkfiles"})
        ASSERT_EQ(FindExport<HRESULT()>(LoadLibrary(module), "DllRegisterServer")(), S_OK);
    const auto scanner = std::static_pointer_cast<sim::BriscaScanner>(
        sim::AddScanner("VM-46", {{"Profile", "brisca"}, {"Connection", "SCSI 2"}}));
    // The pockets and printed texts are compared as whole lists below, so no paper but the test's
    // own may go through.
    scanner->TakePaperOut();
    WriteRegistryText(HKEY_CURRENT_USER, "Software\\Orrinlatt\\OSKA", "Scanner", "PLOVER");
    const auto set = [](const char* section, const char* name, const char* value) {
        WritePrivateProfileString(section, name, value, "setscan.ini");
    };
    set("plover", "Model", "Brisca VM-46");
    set("plover", "Connection", "SCSI 2");
    // 60 is the ASCII code of '<', the mark on both sides of the cheque's number. The rule
    // therefore compares that number with 103 and 106 and sends what lies between them to pocket
    // 2.
    constexpr const char* settings[][2] = {{"ScanningSide", "1"},
                                           {"SamplesPerPixel", "1"},
                                           {"BitsPerSample", "8"},
                                           {"BarcodeEnable", "1"},
                                           {"FlapperControlEnable", "1"},
                                           {"FlapperControl", "4"},  // between two values
                                           {"FlapperControlStartSel", "1"},
                                           {"FlapperControlStartPosChar", "60"},
                                           {"FlapperControlEndSel", "1"},
                                           {"FlapperControlEndPosChar", "60"},
                                           {"FlapperControlString1", "103"},
                                           {"FlapperControlString2", "106"},
                                           {"FlapperOutputPocket", "2"},
                                           {"EndorserString", "No. <C4>"},
                                           {"EndorserPrintType", "1"},
                                           {"EndorserIncStart", "7"}};
    for (const auto& [name, value] : settings) set("plover-Brisca VM-46", name, value);

    const ApartmentScope apartment;
    ComPtr<IWkEngine> engine;
    ASSERT_EQ(CreateObject("lynx.WkEngine", engine), S_OK);
    CreateDirectory("C:\\Cheques", nullptr);
    engine->put_OutputDirectory(BStr("C:\\Cheques"));
    // The stacks are 100 to 104 and 105 to 109, so the range from 103 to 106 reaches across both.
    for (int first = 100; first < 110; first += 5) {  // the second stack goes on where the first one ended
        for (int number = first; number < first + 5; ++number)
            scanner->PutPaper("cheque:<" + std::to_string(number) + "< :12345678: 0815997<");
        const auto pages = ScanAll(*engine.Get());
        // Each of the five cheques gives a front and then a back.
        ASSERT_EQ(pages.size(), 10u);
        for (std::size_t i = 0; i < pages.size(); ++i) {
            // Page 7 of the first stack is the back of cheque 100 + 7 / 2 = 103. Backs have an odd
            // index and must come with an empty line, not with the one of their front.
            const std::string number = std::to_string(first + static_cast<int>(i / 2));
            // The blanks of the line on paper are missing from the token.
            EXPECT_EQ(pages[i].line, i % 2 ? "" : "<" + number + "<:12345678:0815997<");
            EXPECT_EQ(pages[i].check, i % 2 ? "" : number);
        }
        testclock::Advance(1000);
    }
    // 100 to 102 go to pocket 1, 103 to 106 to pocket 2 and 107 to 109 to pocket 1 again, so both
    // bounds belong to the range.
    EXPECT_THAT(scanner->Pockets(), ElementsAre(1, 1, 1, 2, 2, 2, 2, 1, 1, 1));
    EXPECT_THAT(scanner->Printed(), ElementsAre("No. 0007", "No. 0008", "No. 0009", "No. 0010", "No. 0011",
                                                "No. 0012", "No. 0013", "No. 0014", "No. 0015", "No. 0016"));
    // The counter began at 7 and ten sheets were printed, so 17 is stored as the next number. It
    // goes up by sheets, not by the twenty pages.
    EXPECT_EQ(GetPrivateProfileInt("plover-Brisca VM-46", "EndorserIncStart", 0, "setscan.ini"), 17u);

    // The first engine is let go before the settings change, and the second is made after that, so
    // it works by the new ones.
    engine = {};
    set("plover-Brisca VM-46", "TwainScanMode", "1");  // a single page for each start
    set("plover-Brisca VM-46", "BarType", "0");        // of any font
    ASSERT_EQ(CreateObject("lynx.WkEngine", engine), S_OK);
    engine->put_OutputDirectory(BStr("C:\\Cheques"));
    scanner->PutPaper("cheque*2");
    // The two cheques lie in one stack, yet each start must bring just the two sides of one of
    // them.
    for (int start = 0; start < 2; ++start) {
        const auto pages = ScanAll(*engine.Get());
        ASSERT_EQ(pages.size(), 2u);
        // Compared as text, since the leading zeros belong to the number.
        EXPECT_EQ(pages[0].check, "004711");
        testclock::Advance(1000);
    }
    EXPECT_EQ(engine->SetProperty(BStr("PAPERSIZE"), Variant("US-Scheck - 15.7 x 7.0 cm")), S_OK)
        << "as it was once called in German";
    // Checked last, so that it covers the commands of both engines.
    EXPECT_THAT(scanner->Complaints(), IsEmpty());
}

}  // namespace
