// The scanner in trouble, and what the driver does with it beside scanning.
#include <future>
#include <thread>

#include "drivers/ruvudaz/testing/fixture.h"
#include "platform/system/files.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/threads.h"

namespace {

// ---- Troubles

TEST_F(Kestrel, EveryReportEndsInItsErrorAndText) {
    // Key, code and qualifier of a report, and the error that the application gets for it.
    // Different reports may share an error: 4/44/00 and 4/80/77 both end in -4719, and -4523 comes
    // up under the keys 3, 4, 5, 7 and B.
    struct {
        int key, code, qualifier, error;
    } constexpr reports[] = {
        {2, 0x80, 0x01, -4429}, {2, 0x80, 0xFF, -4735}, {2, 0x80, 0x05, -4400}, {3, 0x80, 0x01, -4426},
        {3, 0x11, 0x02, -4429}, {3, 0x80, 0x03, -4401}, {3, 0x80, 0x07, -4902}, {3, 0x80, 0x10, -4923},
        {3, 0x80, 0x13, -4906}, {3, 0x80, 0x80, -4948}, {3, 0x80, 0x44, -4523}, {4, 0x04, 0x00, -4405},
        {4, 0x04, 0x02, -4400}, {4, 0x04, 0x03, -4431}, {4, 0x04, 0x09, -4523}, {4, 0x44, 0x00, -4719},
        {4, 0x47, 0x00, -4720}, {4, 0x80, 0x01, -4715}, {4, 0x80, 0x02, -4716}, {4, 0x80, 0x03, -4430},
        {4, 0x80, 0x04, -4717}, {4, 0x80, 0x05, -4435}, {4, 0x80, 0x06, -4718}, {4, 0x80, 0x08, -4903},
        {4, 0x80, 0x10, -4911}, {4, 0x80, 0x11, -4912}, {4, 0x80, 0x51, -4891}, {4, 0x80, 0x77, -4719},
        {5, 0x00, 0x00, -4851}, {5, 0x20, 0x00, -4721}, {5, 0x24, 0x00, -4722}, {5, 0x25, 0x00, -4723},
        {5, 0x26, 0x00, -4501}, {5, 0x2C, 0x00, -4738}, {5, 0x2C, 0x02, -4724}, {5, 0x2C, 0x01, -4725},
        {5, 0x43, 0x00, -4725}, {5, 0x80, 0x00, -4736}, {5, 0x99, 0x00, -4523}, {6, 0x29, 0x00, -4438},
        {7, 0x00, 0x00, -4523}, {0xB, 0x43, 0, -4725},  {0xB, 0x45, 0, -4892},  {0xB, 0x47, 0, -4893},
        {0xB, 0x48, 0, -4894},  {0xB, 0x4E, 0, -4895},  {0xB, 0x80, 1, -4726},  {0xB, 0x80, 3, -4918},
        {0xB, 0x80, 9, -4523},
    };
    // Forty-nine reports and the scan after them: a hundred sheets are enough even if a round
    // takes two.
    Start("TK-37", "letter*100");
    constexpr int objectPosition = 0x31;
    for (const auto& report : reports) {
        scanner->AnswerWith(objectPosition, {report.key, report.code, report.qualifier}, 2);
        DeliveredPage page;
        EXPECT_FALSE(host->Scan(page));
        SCOPED_TRACE(testing::Message() << report.key << ' ' << report.code << ' ' << report.qualifier);
        EXPECT_EQ(host->end, report.error);
        EXPECT_THAT(host->ErrorText(host->end), testing::Not(IsEmpty()));
        // Takes back what this round has left over, so that neither the next report nor the last
        // scan meets it.
        scanner->AnswerWith(objectPosition, {}, 0);
    }
    DeliveredPage page;
    EXPECT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
}

// Now and then a scanner fails without telling why.
TEST_F(Kestrel, AsksAgainWhenNoReasonIsGiven) {
    Start("TK-37", "letter*9");
    constexpr int modeSelect = 0x15, read = 0x28;
    DeliveredPage whole, page;
    ASSERT_TRUE(host->Scan(whole));
    // Three bare failures of a read are overcome, and the page has neither a gap nor a piece
    // twice.
    scanner->AnswerWith(read, {}, 3);
    EXPECT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
    EXPECT_TRUE(page.data == whole.data);
    // Five in a row are too many for a read, and a single one is for MODE SELECT. The scan after
    // each shows that nothing of the failure stays behind.
    for (const auto& [command, times] : {std::pair(read, 5), {modeSelect, 1}}) {
        scanner->AnswerWith(command, {}, times);
        EXPECT_FALSE(host->Scan(page));
        EXPECT_EQ(host->end, error::NoConfiguration);
        EXPECT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
    }
    SetMode(ImageKind::Grey);
    host->Set(tag::Compression, 6);
    // In compressed data a lost or repeated piece would spoil the picture, so it is decoded: 11
    // inches at 100 to the inch make 1100 lines.
    scanner->AnswerWith(read, {}, 1);
    EXPECT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
    EXPECT_EQ(DecodeJpeg(page.data).lines, 1100);
}

// The sheet with the trouble is the second, so its page is number 1 here. It is still delivered,
// and only it has the status set.
TEST_F(Kestrel, ReportsADoubleFeedWithItsPageWhenItMayGoOn) {
    Start("TK-37", "letter*3");
    host->Set(tag::ScanType, Front);
    host->Set(setting::DoubleFeedEnable, 1);
    scanner->FailPage(2, sim::Trouble::DoubleFeed);
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(3)) << host->ErrorText(host->end);
    for (const int page : {0, 1, 2})
        EXPECT_EQ(pages[page].tags.at(setting::DoubleFeedStatus) != 0, page == 1) << page;
}

TEST_F(Kestrel, WaitsForTheLampButNotForEver) {
    Start("TK-37");
    DeliveredPage page;
    scanner->WarmUp(std::chrono::milliseconds(100));
    EXPECT_TRUE(host->Scan(page));

    // A thousand times as fast, an hour would take 3.6 seconds. The driver doesn't wait it out but
    // gives up with -4919.
    testclock::SetSpeed(1000);
    scanner->WarmUp(std::chrono::hours(1));
    EXPECT_FALSE(host->Scan(page));
    EXPECT_EQ(host->end, -4919);
    scanner->WarmUp({});
    EXPECT_TRUE(host->Scan(page));
}

TEST_F(Kestrel, WorksTheSameThroughStillImage) {
    Start("TK-37 at the window", "letter*2");  // the only scanner: nobody is asked which one
    host->Set(tag::ScanType, Duplex);
    SetMode(ImageKind::Colour);
    EXPECT_THAT(host->ScanAll(), SizeIs(4));
    EXPECT_EQ(host->end, error::NoPage);

    PutPaper("letter*2");
    // The connection goes while the batch runs. Which error that gives is left open; it only has
    // to have a text.
    scanner->UnplugAfter(3'000'000);
    host->ScanAll();
    EXPECT_THAT(host->ErrorText(host->end), testing::Not(IsEmpty())) << host->end;
    scanner->PlugIn();
    PutPaper("letter*2");
    EXPECT_THAT(host->ScanAll(), SizeIs(4)) << host->ErrorText(host->end);
}

// What the start empties is what a scan reads.
TEST_F(Kestrel, MayBeStartedAnewInTheMiddleOfAScan) {
    Start("TK-37", "letter*99");
    // Each round breaks off a scan that is reading ahead. If pages of it were left in a queue, the
    // two sheets below would give more than two pages.
    for (int round = 0; round < 5; ++round) {
        host->Set(tag::ScanAhead, 1);
        ASSERT_GE(host->driver.Send(message::StartScan), 0);
        ASSERT_GE(host->driver.Send(message::Start), 0);
    }
    PutPaper("letter*2");
    EXPECT_THAT(host->ScanAll(), SizeIs(2));
}

// Some connections bring less than was asked for and call it good.
TEST_F(Kestrel, PagesAreTheSameInWhateverPiecesTheyCome) {
    Start("TK-37", "form");
    SetMode(ImageKind::Grey);
    const auto whole = host->ScanAll();
    PutPaper("form");
    // An odd number, so that a piece doesn't end with a row of even width.
    scanner->GiveAtMost(10'001);
    const auto pieces = host->ScanAll();
    scanner->GiveAtMost(SIZE_MAX);
    ASSERT_EQ(whole.size(), 1u);
    ASSERT_EQ(pieces.size(), 1u);
    EXPECT_TRUE(pieces[0].data == whole[0].data);
}

// The maker's program beside the driver, which shows users what to do.
class ErrorGuidance {
  public:
    ErrorGuidance() {
        // The window must be there before the driver looks for it, so the constructor waits until
        // the thread has made it.
        std::promise<void> isThere;
        thread_ = std::thread([&] {
            WNDCLASS windowClass;
            windowClass.lpszClassName = "QmErrorGuidance";
            // Without captures, as a window procedure must be a plain function; that is why
            // records is static.
            windowClass.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
                if (message != WM_COPYDATA) return DefWindowProc(window, message, wParam, lParam);
                const auto& data = *reinterpret_cast<COPYDATASTRUCT*>(lParam);
                const auto* bytes = static_cast<const std::uint8_t*>(data.lpData);
                // The sender's memory may be read only while the message is handled, so the bytes
                // are copied.
                records.emplace_back(bytes, bytes + data.cbData);
                return 1;
            };
            RegisterClass(&windowClass);
            const HWND window = CreateWindow("QmErrorGuidance", "", 0, 0, 0, 10, 10, 0, 0, 0, nullptr);
            // Written before set_value(), so Close() in the other thread can read it without a
            // lock.
            id_ = GetCurrentThreadId();
            isThere.set_value();
            for (MSG message; GetMessage(&message, 0, 0, 0) > 0;) DispatchMessage(&message);
            DestroyWindow(window);
        });
        isThere.get_future().wait();
    }
    ~ErrorGuidance() { Close(); }
    void Close() {
        // A test may call Close() early; the destructor then finds nothing left to join.
        if (!thread_.joinable()) return;
        PostThreadMessage(id_, WM_QUIT, 0, 0);
        thread_.join();
    }
    // Filled by the window's thread: read it only after Close(), whose join() makes the records
    // visible. It is never emptied, so a second test with this class would begin with the records
    // of the first.
    static inline std::vector<std::vector<std::uint8_t>> records;

  private:
    std::thread thread_;
    DWORD id_ = 0;
};

TEST_F(Kestrel, TellsTheErrorGuidanceWhatHappened) {
    Start("TK-37", "letter*2");
    ErrorGuidance guidance;
    constexpr int objectPosition = 0x31;
    scanner->AnswerWith(objectPosition, {.key = 3, .code = 0x80, .qualifier = 1, .information = 1});
    DeliveredPage page;
    EXPECT_FALSE(host->Scan(page));
    EXPECT_EQ(host->end, error::PaperJam);
    guidance.Close();
    ASSERT_THAT(guidance.records, SizeIs(2));  // the batch begins, the paper jams
    for (const auto& record : guidance.records) ASSERT_THAT(record, SizeIs(288));
    EXPECT_EQ(std::string(guidance.records[1].begin(), guidance.records[1].begin() + 7), "TK-37dj");
    // The report stands at byte 20: zeros while nothing has happened, then key, code and qualifier
    // of the jam.
    EXPECT_THAT(std::vector(guidance.records[0].begin() + 20, guidance.records[0].begin() + 24),
                testing::Each(0));
    EXPECT_THAT(std::vector(guidance.records[1].begin() + 20, guidance.records[1].begin() + 23),
                testing::ElementsAre(3, 0x80, 1));
}

// ---- Imprinter

TEST_F(Kestrel, PrintsAndCountsOnFromBatchToBatch) {
    Start("TK-38", "letter*2");
    host->Set(tag::ScanType, Duplex);
    host->Set(setting::ImprintText, "Job % of May");
    host->Set(setting::ImprintStart, 41);
    auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(4)) << host->ErrorText(host->end);
    for (const int page : {0, 1, 2, 3}) {
        // Both sides of a sheet carry its number: pages 0 and 1 have 41, pages 2 and 3 have 42.
        EXPECT_EQ(pages[page].tags.at(setting::ImprintStart), 41 + page / 2);
        EXPECT_EQ(pages[page].texts.at(setting::ImprintedText),
                  "Job " + std::to_string(41 + page / 2) + " of May");
    }
    PutPaper("letter");
    // One text is too long, the other has a letter that the imprinter lacks. Both are refused
    // before a sheet is drawn in, so a single sheet serves for both.
    for (const char* text : {"A text that is longer than the imprinter can print on a sheet", "Prüfung %"}) {
        constexpr int imprintImpossible = -4916;
        host->Set(setting::ImprintText, text);
        EXPECT_THAT(host->ScanAll(), IsEmpty()) << text;
        EXPECT_EQ(host->end, imprintImpossible);
        EXPECT_EQ(scanner->SheetsLeft(), 1u);
    }
    for (const char* text : {"", "Job % of May"}) {  // who prints nothing doesn't count either
        host->Set(setting::ImprintText, text);
        PutPaper("letter");
        pages = host->ScanAll();
        ASSERT_THAT(pages, SizeIs(2)) << host->ErrorText(host->end);
        EXPECT_EQ(pages[0].texts.contains(setting::ImprintedText), *text == 'J') << text;
    }
    // The pages tell the number as it is, the paper has it with eight digits. Sheets without print
    // are empty entries. The last number is 43 and not 44 because the sheet with the empty text
    // wasn't counted.
    auto printed = scanner->Printed();
    std::erase(printed, "");
    EXPECT_THAT(std::vector(printed.end() - 3, printed.end()),
                testing::ElementsAre("Job 00000041 of May", "Job 00000042 of May", "Job 00000043 of May"));

    host.reset();  // another program goes on, even if it reads no saved settings
    Start("TK-38");
    host->Set(setting::ImprintText, "Job % of May");
    EXPECT_EQ(host->Get(setting::ImprintStart), 44);
}

TEST_F(Kestrel, WarnsOfLowInkOnceAfterEachStart) {
    Start("TK-38", "letter*3");
    scanner->SetInk(7);
    host->Set(setting::ImprintText, "%");
    // Three batches with one start. The second with 7% left is silent, and the empty cartridge
    // ends the third in an error instead of another message.
    host->ScanAll();
    PutPaper("letter");
    host->ScanAll();
    scanner->SetInk(0);
    PutPaper("letter");
    host->ScanAll();
    EXPECT_EQ(host->end, -4923);  // the cartridge
    scanner->SetInk(80);
    ASSERT_THAT(user.messages(), SizeIs(1));
    EXPECT_THAT(user.messages().front().text, HasSubstr("approximately 7% remains"));
}

// ---- Starting

TEST_F(Kestrel, LeavesAScannerToTheDriverThatHasIt) {
    Start("TK-37");
    DriverHost second("kestrel");
    EXPECT_EQ(ErrorNumber(second.result), -4921);
    EXPECT_THAT(host->ScanAll(), SizeIs(3));
}

TEST_F(Kestrel, RemindsOfWornRollersOnceAThousandSheets) {
    int reminders = 0;
    user.onEveryDialog([&](HWND dialog) {
        ++reminders;
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    Start("worn");
    EXPECT_EQ(reminders, 2);  // pick roller and brake roller
    host.reset();
    Start("worn");
    // A new driver knows that the user has been told, so the note outlasts the first one.
    EXPECT_EQ(reminders, 2);
}

TEST_F(Kestrel, DrawsPagesWithoutAScanner) {
    Start("TK-37");
    host.reset();
    scanner->Unplug();
    WritePrivateProfileString("kestrel", "Connection", "None", "setscan.ini");
    DriverHost demo("kestrel");
    ASSERT_EQ(ErrorNumber(demo.result), 0) << demo.ErrorText(demo.result);
    for (const LONG samples : {1, 3}) {
        demo.Set(tag::SamplesPerPixel, samples);
        DeliveredPage page;
        ASSERT_TRUE(demo.Scan(page)) << demo.ErrorText(demo.end);
        EXPECT_GT(page.data.size(), 100'000u);
    }
    EXPECT_EQ(demo.ScanAll().size(), 1u);  // the third sheet is the last one where nobody can hold a key
    // Shift held down stands for an empty feeder. The key must stay down until the scan is over,
    // hence an object with a name.
    const HoldKey noPaper(VK_SHIFT);
    DeliveredPage page;
    EXPECT_FALSE(demo.Scan(page));
    EXPECT_EQ(demo.end, error::NoPage);
}

// ---- The user's own tables

TEST_F(Kestrel, WantsAToneTableForEachSideThatIsScanned) {
    constexpr int tone = 1295, toneTable = 1387, own = 4, missing = -4909;
    Start("TK-37");
    const auto selectOwn = [&] {
        host->Set(tag::XResolution, resolution);
        SetMode(ImageKind::Grey);
        host->Set(tone, own);
    };
    const auto load = [&](LONG side, LONG value) {
        host->Set(tag::Window, side);
        for (int level = 0; level < 256; ++level) host->Set(TagParameter(toneTable, level), value);
    };
    const auto scan = [&](LONG scanType) {
        host->Set(tag::ScanType, scanType);
        PutPaper("letter");
        std::vector<int> tones;  // of pages that have a single one; else -1
        // The bytes are ink: a tone of 50 comes as 205, and 255 - 205 is 50 again.
        for (const auto& [tags, texts, ink] : host->ScanAll())
            tones.push_back(std::ranges::count(ink, ink.at(0)) == std::ssize(ink) ? 255 - ink[0] : -1);
        return tones;
    };
    selectOwn();
    // Only the front has a table, so a scan of both sides is refused.
    load(1, 50);
    EXPECT_THAT(scan(Duplex), IsEmpty());
    EXPECT_EQ(host->end, missing);
    load(-1, 200);
    // After a power cycle the tables must still take effect, without the application setting them
    // again.
    scanner->PowerCycle();
    EXPECT_THAT(scan(Duplex), testing::ElementsAre(50, 200)) << host->ErrorText(host->end);
    EXPECT_THAT(scan(Front), testing::ElementsAre(50));
    EXPECT_THAT(scan(Back), testing::ElementsAre(200));

    // A reset drops tables and settings alike; with the own tone chosen again, even the front
    // lacks a table.
    host->driver.Send(message::ResetTags);
    selectOwn();
    EXPECT_THAT(scan(Front), IsEmpty());
    EXPECT_EQ(host->end, missing);
}

TEST_F(Kestrel, WantsAPatternForTheUsersOwnHalftones) {
    constexpr int pattern = 1352, missing = -4908;
    Start("TK-37", "letter*9");
    host->Set(tag::Dither, "Download Pattern");
    DeliveredPage page;
    // A pattern of zeros alone counts as none. The second 0 shows that the dots themselves decide,
    // not whether they were ever set.
    for (const LONG level : {0, 128, 0}) {
        for (int dot = 0; dot < 64; ++dot) host->Set(TagParameter(pattern, dot), level);
        host->Scan(page);
        EXPECT_EQ(host->end, level == 0 ? missing : error::EndOfData) << level;
    }
}

TEST_F(Kestrel, TakesJpegTablesFromAFileThatFits) {
    Start("TK-37");
    const auto download = [&](const std::string& text) {
        const std::string path = WindowsFolder() + "\\table.qtb";
        std::fputs(text.c_str(), OpenStream(path, "wb").get());
        user.chooseFile(path);
        using Callback = LRESULT(void* driver, LPARAM window);
        const auto callback = FindExport<Callback>(GetModuleHandle("kestrel.qxn"), "DownloadQTable");
        callback(static_cast<SDKHandleBlock*>(host->driver.context)->driver, 0);
    };
    host->Set(tag::SamplesPerPixel, 3);
    host->Set(tag::Compression, 6);
    host->Set(setting::JpegQuality, 0);
    const auto scan = [&] {
        DeliveredPage page;
        EXPECT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
        EXPECT_EQ(DecodeJpeg(page.data).lines, 1100);
        return page.data.size();
    };
    const std::size_t before = scan();  // there are no tables yet

    // A row has the eight values 96 to 103, with commas, a semicolon and a hexadecimal number
    // among them.
    std::string rows;
    for (int row = 0; row < 8; ++row) rows += "0x60, 97 98 99;100 101 102 103\r\n";
    // With 8 rows the 64 values are used twice, so number 127 is value 63; with 16 rows it is
    // value 127. Either way it is the last of a row, 103.
    for (const char* size : {"8 8", "8 16"}) {
        download(std::string("My table\r\nfor photos\r\n") + size + "\r\n" + rows + rows);
        EXPECT_THAT(user.messages(), IsEmpty());
        LONG value = 0;
        host->driver.Send(message::GetLong, TagParameter(setting::JpegTables, 127), &value);
        EXPECT_EQ(value, 103);
        // Large divisors leave less to store, so the page gets smaller.
        EXPECT_LT(scan(), before);
    }
    // Counts above the limit, rows that end too early, a value of 0, and no counts at all.
    for (const char* damaged : {"a\nb\n70000 70000\n1 2", "a\nb\n8 16\n1 2", "a\nb\n2 1\n0 2", "a"})
        download(damaged);
    ASSERT_THAT(user.messages(), SizeIs(4));
    EXPECT_THAT(user.messages().front().text, HasSubstr("Invalid file format"));
    constexpr int toneTable = 1387;
    // The last download left just the letter a in this file, which is no tone table either. Here
    // the error comes back as the result.
    user.chooseFile(WindowsFolder() + "\\table.qtb");
    const ResultWord refused = host->driver.Send(message::LoadGamma, toneTable);
    EXPECT_THAT(host->ErrorText(refused), HasSubstr("Invalid file format"));
}

}  // namespace
