/*
 * Runs whole scans against a simulated feeder and compares what a reader gets, written out as one
 * string, with what is expected. Each driver counts its sheets and pages, and the pages carry
 * their number as data, so the string shows which ones were read, left out or lost. Fields of the
 * driver provoke trouble at a chosen sheet or page and have to be set before the scan starts. The
 * later tests put stages behind the scanner or read through a PageReader. Where threads race, only
 * the end of the string is compared, or just that the scan ends.
 */
#include "kit/scan/scan_thread.h"

#include <gmock/gmock.h>

#include <random>
#include <thread>

#include "kit/driver/driver.h"
#include "kit/driver/page_reader.h"
#include "kit/scan/whole_page_stage.h"
#include "platform/system/time.h"

namespace {

const Setting settings[] = {
    {.id = tag::ScanType, .name = "TestScanType"},
    {.id = tag::Feeder, .name = "TestFeeder"},
    {.id = tag::DetectJobSeparator, .name = "TestSeparators"},
    {.id = tag::Window, .name = "TestWindow", .choice = choice::List({0, 1, 2, -1, -2})},
    {.id = tag::WindowCountFront, .name = "TestFrontWindows", .choice = choice::Any(1)},
    {.id = tag::WindowCountBack, .name = "TestBackWindows", .choice = choice::Any(1)},
    {.id = tag::FeedMode, .name = "TestFeedMode", .choice = choice::Any(1)},
};

// A feeder full of pages of one byte each: the number of the page.
class FeederC : public SDKDriverBaseC {
  public:
    // The window counts and the feed mode start at 1; tests that need others set them afterwards.
    // The small read-ahead keeps a feeder of 1000 sheets from running far ahead of its reader.
    explicit FeederC(int sheets, LONG scanType, LONG feeder = 1) : sheets_(sheets) {
        AddTags(settings);
        for (SDKTagBaseC& tag : Tags()) tag.Init();
        RefreshTagIds();
        for (const int id : {tag::WindowCountFront, tag::WindowCountBack, tag::FeedMode})
            GetTag(id).SetLong(0, 1);
        GetTag(tag::ScanType).SetLong(0, scanType);
        GetTag(tag::Feeder).SetLong(0, feeder);
        State().capabilities.bufferLimit = 1000;
        State().capabilities.readAheadWindows = 2;
    }

    // The scan thread calls this class's hooks, so it has to end while `sheets_` and the other
    // members are still there.
    ~FeederC() override { Scan().Abandon(); }  // as the entry does

    CapabilityTable GetCapabilityTable() const override { return {}; }
    void SendWindowTags() override {}
    bool DevPaperReady() override { return sheets_ > 0; }
    // Draws in a sheet at its first window, which is -1 for types above 4 and 1 for the others;
    // further windows of the sheet find it there. Type 2 needs no sheets in the feeder.
    void DevStartWindow() override {
        const bool backFirst = GetTagLong(tag::ScanType) > 4;
        if (Scan().CurrentWindow() != (backFirst ? -1 : 1)) return;  // the sheet is there already
        if (sheets_ == 0 && GetTagLong(tag::ScanType) != 2) throw error::NoPage;
        --sheets_;
        if (++sheet_ == separator) Scan().OnJobSeparator();
        if (sheet_ != troubled) return;
        // Reset before the feed action, so the sheet makes trouble once. `sheet_` isn't taken
        // back: the same sheet counts again when it is fed again.
        troubled = -1;
        ++sheets_;  // it lies in the feeder again
        Scan().OnFeedAction();
    }
    // Delivers a page as one piece and sets `data` before it throws EndOfData, so the last piece
    // comes along with the end. An endless page never throws and leaves `page_` as it is, so each
    // further call brings another piece of it. Numbers go on from scan to scan and, being bytes,
    // begin again at 0 after 255.
    void DevReadNext(SDKMsgPtr& data) override {
        if (page_ == jam) throw error::General;
        if (page_ == endless) {
            data = std::make_unique<SDKMsgDataC>(1);
            return;
        }
        auto piece = std::make_unique<SDKMsgDataC>(1);
        piece->Data()[0] = static_cast<std::uint8_t>(page_++);
        data = std::move(piece);
        throw error::EndOfData;
    }
    void DevEndWindow() override {
        if (countsSheets) PutTag(tag::FedSheets, sheet_);
    }
    void DevEndBatch() override { ++batches; }
    void AddStages(PageStages& stages) override {
        if (makeStage) stages.push_back(makeStage());
    }

    // Everything up to the scan's end: "0 1 w-1 2 | end"
    std::string ReadAll() {
        // Gives back a window for every page that ends, or the scanner would stop at its
        // read-ahead limit. The scan is joined before the string is returned, so tests may then
        // look at the driver's counters without a race.
        std::string seen;
        for (;;) {
            const SDKMsgPtr message = Scan().Get();
            switch (message->GetType()) {
                case SDK_MSG_DATA: seen += std::to_string(To<SDKMsgDataC>(*message).Data()[0]) + " "; break;
                case SDK_MSG_TAG_LONG: {
                    const auto& tag = To<SDKMsgTagLongC>(*message);
                    // Kept apart, so that the expected strings of the other tests needn't name
                    // sheets.
                    if (tag.tag == tag::Sheet) {
                        sheetsOfPages += std::to_string(tag.value) + " ";
                        break;
                    }
                    const char* const name = tag.tag == tag::Window      ? "w"
                                             : tag.tag == tag::FedSheets ? "fed"
                                                                         : "separator";
                    seen += name + std::to_string(tag.value) + " ";
                    break;
                }
                case SDK_MSG_WINDOW_DONE: Scan().ReleaseWindow(); break;
                case SDK_MSG_PAGELEFTOUT:
                    seen += "left out ";
                    Scan().ReleaseWindow();
                    break;
                case SDK_MSG_ERROR: {
                    const int code = To<SDKMsgErrorC>(*message).code;
                    seen += std::to_string(code) + " ";
                    // Ends a page, not the scan: reading goes on behind it. Any other error is the
                    // last message.
                    if (code == error::ScanStopped) {
                        Scan().ReleaseWindow();
                        break;
                    }
                    Scan().Join();
                    return seen;
                }
                case SDK_MSG_SCAN_DONE: Scan().Join(); return seen + "end";
                default: break;
            }
        }
    }

    std::string ScanAll(int sides = -1, ScanMode mode = ScanBatch) {
        Scan().Start(sides, mode);
        return ReadAll();
    }

    int separator = -1;  // sheets are counted from 1
    int troubled = -1;
    int jam = -1;
    int endless = -1;
    int batches = 0;
    bool countsSheets = false;
    std::string sheetsOfPages;  // that have been read
    std::unique_ptr<PageStage> (*makeStage)() = nullptr;
    int FedSheets() const { return sheet_; }

  private:
    int sheets_;
    int sheet_ = 0;
    int page_ = 0;
};

// A scan until the feeder is empty ends with -4401, one that got all the sides it asked for with a
// scan done. With both sides, 3 pages are rounded up to 2 whole sheets, so pages 0 to 3 come.
TEST(ScanThread, TakesThePaperFromWhereItLies) {
    EXPECT_EQ(FeederC(2, 3).ScanAll(), "w0 0 w0 1 -4401 ") << "front sides until the feeder is empty";
    EXPECT_EQ(FeederC(2, 4).ScanAll(3), "w0 0 w-1 1 w0 2 w-1 3 end") << "both sides; 3 pages mean 2 sheets";
    constexpr LONG feederFlatbedAndSensor = 1 | 2 | 1 << 16;
    EXPECT_EQ(FeederC(0, 0, feederFlatbedAndSensor).ScanAll(), "w0 0 end")
        << "empty feeder: one page of the flatbed";
    EXPECT_EQ(FeederC(0, 0, feederFlatbedAndSensor).ScanAll(-1, ScanPageWise), "-4401 ");
    EXPECT_EQ(FeederC(0, 0, feederFlatbedAndSensor | 1 << 18).ScanAll(), "w0 0 end") << "found out by trying";
}

// The first front window shows up as w0, the next as w2, and those of the back as w-1 and w-2.
// Type 4 with 2 and 1 windows gives pages 0 and 1 from the front and 2 from the back, then 3 to 5
// from the second sheet. Type 5 begins with the back, and type 6 leaves the front out although it
// has a window.
TEST(ScanThread, ScansEveryWindowOfASheet) {
    constexpr struct {
        LONG type, front, back;
        const char* seen;
    } cases[] = {
        {3, 2, 2, "w0 0 w2 1 w0 2 w2 3 -4401 "},
        {4, 2, 1, "w0 0 w2 1 w-1 2 w0 3 w2 4 w-1 5 -4401 "},
        {5, 1, 2, "w-1 0 w-2 1 w0 2 w-1 3 w-2 4 w0 5 -4401 "},
        {6, 1, 1, "w-1 0 w-1 1 -4401 "},
    };
    for (const auto& [type, front, back, seen] : cases) {
        FeederC driver(2, type);
        driver.GetTag(tag::WindowCountFront).SetLong(0, front);
        driver.GetTag(tag::WindowCountBack).SetLong(0, back);
        EXPECT_EQ(driver.ScanAll(), seen) << "type " << type;
    }
}

// The first try at a troubled sheet delivers no page, so the numbers have no gap: three sheets
// give 0, 1 and 2 although one was fed twice. With `endBatch` the scan ends behind page 1 with
// -4401, while the feeder still holds paper.
TEST(ScanThread, FeedsATroubledSheetAgain) {
    constexpr LONG beginAgain = 2, endBatch = 3;
    for (const int sides : {-1, 1}) {
        FeederC driver(3, 3);
        driver.GetTag(tag::FeedMode).SetLong(0, beginAgain);
        driver.troubled = 1;
        EXPECT_EQ(driver.ScanAll(sides), sides == 1 ? "w0 0 end" : "w0 0 w0 1 w0 2 -4401 ");
        EXPECT_EQ(driver.batches, sides == 1 ? 2 : 1) << "a single sheet has a batch of its own";
    }
    FeederC driver(3, 3);
    driver.GetTag(tag::FeedMode).SetLong(0, endBatch);
    driver.troubled = 2;
    EXPECT_EQ(driver.ScanAll(), "w0 0 w0 1 -4401 ");
}

// Every sheet tells its number twice, first as a negative one. Scans of 2, 2 and 6 sides use up
// sheets 1 to 5; the third keeps its number although it is fed twice. Pages 10 and 11 belong to
// sheet 6, so the jam hits its second side, and the next scan goes on with 7 instead of using 6
// again.
TEST(ScanThread, PagesTellWhichSheetTheyAreOf) {
    constexpr LONG beginAgain = 2;
    FeederC driver(9, 4);
    driver.GetTag(tag::FeedMode).SetLong(0, beginAgain);
    driver.troubled = 3;  // is fed again
    for (const int sides : {2, 2, 6}) driver.ScanAll(sides);
    driver.jam = 11;
    driver.ScanAll();
    driver.jam = -1;
    driver.ScanAll(2);
    EXPECT_EQ(driver.sheetsOfPages, "-1 1 -2 2 -3 3 -4 4 -5 5 -6 6 6 -7 7 ")
        << "the page that was lost is of the sixth";
}

// The second of three sheets is the separator. Modes 1 and 3 read it as page 1; 1 marks the sheet
// behind it, 3 ends the scan. In modes 2 and 4 a page without data, ended by -4464, takes its
// place, so page 1 in mode 2 is already the third sheet.
TEST(ScanThread, SeparatorSheetsDoWhatTheSettingSays) {
    constexpr struct {
        LONG mode;
        const char* seen;
    } cases[] = {
        {0, "w0 0 w0 1 w0 2 -4401 "},
        {1, "w0 0 w0 1 w0 separator1 2 -4401 "},
        {2, "w0 0 separator1 w0 -4464 w0 1 -4401 "},
        {3, "w0 0 w0 1 separator1 -4401 "},
        {4, "w0 0 separator1 w0 -4464 -4401 "},
    };
    for (const auto& [mode, seen] : cases) {
        FeederC driver(3, 3);
        driver.separator = 2;
        driver.GetTag(tag::DetectJobSeparator).SetLong(0, mode);
        EXPECT_EQ(driver.ScanAll(), seen) << "mode " << mode;
        EXPECT_EQ(driver.batches, 1);
    }
}

// How many pages get through before a Cancel or Stop depends on the threads, so only the ends are
// compared. A stop ends like an empty feeder. The jam at page 2 still lets pages 0 and 1 out
// first.
TEST(ScanThread, EndsCleanlyWheneverItIsToldTo) {
    FeederC cancelled(1000, 3);
    cancelled.Scan().Start(-1, ScanBatch);
    cancelled.Scan().Cancel();
    EXPECT_TRUE(cancelled.ReadAll().ends_with("-4526 "));
    EXPECT_EQ(cancelled.batches, 1);

    FeederC stopped(1000, 3);
    stopped.Scan().Start(-1, ScanBatch);
    stopped.Scan().Stop();
    EXPECT_TRUE(stopped.ReadAll().ends_with("-4401 "));

    FeederC jammed(5, 3);
    jammed.jam = 2;
    EXPECT_EQ(jammed.ScanAll(), "w0 0 w0 1 -4433 ");

    // The destructor has to get the scan thread out of its wait for a reader; the test would hang
    // otherwise.
    FeederC forgotten(1000, 3);
    forgotten.Scan().Start(-1, ScanBatch);  // nobody reads it
}

// At any moment, also while pages wait between two stages.
TEST(ScanThread, EndsCleanlyWithStagesToo) {
    struct Brittle : PageFilter {
        void OnScanEnd() override { throw error::FilterFailed; }
    };
    const unsigned seed = std::random_device()();
    // The seed is random, so a failure has to print it to be repeated.
    SCOPED_TRACE("seed " + std::to_string(seed));
    std::mt19937 random(seed);
    for (int round = 0; round < 200; ++round) {
        FeederC driver(static_cast<int>(random() % 50), 3 + static_cast<int>(random() % 2));
        driver.State().capabilities.bufferLimit = random() % 5;
        driver.makeStage = [] { return std::unique_ptr<PageStage>(std::make_unique<PageFilter>()); };
        if (random() % 2)
            driver.makeStage = [] { return std::unique_ptr<PageStage>(std::make_unique<Brittle>()); };
        driver.Scan().Start(-1, ScanBatch);
        for (auto messages = random() % 100; messages > 0; --messages) {
            const SDKMsgPtr message = driver.Scan().Get();
            if (EndsPage(*message)) driver.Scan().ReleaseWindow();
            // Nothing comes behind the end, and Get without a time would wait for it forever.
            if (EndsScan(*message)) break;
        }
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 200));
    }
}

// The fast clock makes time limits run out at once instead of holding up the tests. It has to be
// restored, since later tests share it.
TEST(ScanThread, ASideThatNeverEndsEndsAllTheSame) {
    testclock::SetSpeed(1000);
    FeederC cancelled(5, 3);
    cancelled.endless = 1;
    cancelled.Scan().Start(-1, ScanBatch);
    cancelled.Scan().Cancel();
    EXPECT_TRUE(cancelled.ReadAll().ends_with("-4526 "));

    // Announces sides of 1000 by 1000 but sends pieces of 100,000 bytes without an end, so only
    // the scan itself can stop it, with -4435.
    struct : FeederC {
        using FeederC::FeederC;
        void SendWindowTags() override {
            for (const int id : {tag::ImageWidth, tag::ImageLength}) PutTag(id, 1000);
        }
        void DevReadNext(SDKMsgPtr& data) override { data = std::make_unique<SDKMsgDataC>(100'000); }
    } tooLong(5, 3);
    tooLong.State().capabilities.bufferLimit = 0;
    EXPECT_TRUE(tooLong.ScanAll().ends_with(" -4435 "));
    testclock::Restore();
}

// With 5 tries to go, the counter throws at 4, 3, 2, 1 and 0, and the sixth try succeeds. From
// 1000 the scanner doesn't get warm within the 30 seconds: `dead` runs into that limit and gets
// -4400, while a Cancel or Stop ends the wait earlier with a code of its own.
TEST(ScanThread, AWaitForTheScannerEndsWithTheScan) {
    struct ColdC : FeederC {
        using FeederC::FeederC;
        void DevStartBatch() override {
            KeepTrying(30'000, {error::NotReady}, [&] {
                if (--triesUntilWarm >= 0) throw error::NotReady;
            });
        }
        std::atomic<int> triesUntilWarm = 1000;
    };
    testclock::SetSpeed(100);
    ColdC patient(1, 3), cancelled(1, 3), stopped(1, 3), dead(1, 3);
    patient.triesUntilWarm = 5;
    EXPECT_EQ(patient.ScanAll(1), "w0 0 end");
    cancelled.Scan().Start(-1, ScanBatch);
    cancelled.Scan().Cancel();
    EXPECT_EQ(cancelled.ReadAll(), "-4526 ");
    stopped.Scan().Start(-1, ScanBatch);
    stopped.Scan().Stop();
    EXPECT_EQ(stopped.ReadAll(), "-4401 ");
    EXPECT_EQ(dead.ScanAll(), "-4400 ");
    testclock::Restore();
}

// Leaves out odd pages, doubles number 2 and keeps number 4 for the end.
struct Sorter : WholePageStage {
    static std::unique_ptr<PageStage> Make() { return std::make_unique<Sorter>(); }
    void Process(WholePage page) override {
        const int number = page.data.front()->Data()[0];
        if (number % 2) return;
        if (number == 4) {
            last = std::move(page);
            return;
        }
        if (number == 2) {
            // Made of data alone, so 22 appears in the string without a w0 before it.
            WholePage second;
            second.data.push_back(std::make_unique<SDKMsgDataC>(1));
            second.data.front()->Data()[0] = 22;
            Deliver(std::move(page));
            return Deliver(std::move(second));
        }
        Deliver(std::move(page));
    }
    // Runs before the end is passed on, so page 4 still arrives ahead of -4401.
    void OnScanEnd() override {
        if (last) Deliver(std::move(*last));
    }
    std::optional<WholePage> last;
};

// A page counts as left out when Process returns without having delivered one. That goes for 1, 3
// and 5, and also for 4, which is only kept: hence three in a row before 4 comes at the end.
TEST(ScanThread, StagesSayWhatBecomesOfPages) {
    FeederC driver(6, 3);
    driver.makeStage = Sorter::Make;
    EXPECT_EQ(driver.ScanAll(), "w0 0 left out w0 2 22 left out left out left out w0 4 -4401 ");
}

// The stage is always one page behind, so the first message says that page 0 was left out, and
// page 0 follows when page 1 has come. The mark belongs to the sheet behind the separator, page 2,
// and must stay with it rather than go out with the page that is delivered when it arrives.
TEST(ScanThread, PagesThatWaitForTheNextOneKeepTheirMarksOfJobs) {
    struct Late : WholePageStage {
        void Process(WholePage page) override {
            if (last) Deliver(std::move(*last));
            last = std::move(page);
        }
        void OnScanEnd() override {
            Deliver(std::move(*last));
            WholePageStage::OnScanEnd();
        }
        std::optional<WholePage> last;
    };
    constexpr int markNextSheet = 1;
    FeederC driver(4, 3);
    driver.GetTag(tag::DetectJobSeparator).SetLong(0, markNextSheet);
    driver.separator = 2;
    driver.makeStage = [] { return std::unique_ptr<PageStage>(std::make_unique<Late>()); };
    EXPECT_EQ(driver.ScanAll(), "left out w0 0 w0 1 w0 separator1 2 w0 3 -4401 ");
}

TEST(ScanThread, ReadersGoOnBehindPagesThatAreLeftOut) {
    struct Odd : WholePageStage {
        // Lets only pages 3, 7, 11 and so on through, so a reader has to pass three left-out pages
        // for each one it gets.
        void Process(WholePage page) override {
            if (page.data.front()->Data()[0] % 4 == 3) Deliver(std::move(page));
        }
    };
    const auto make = [] { return std::unique_ptr<PageStage>(std::make_unique<Odd>()); };
    // Returns the page's number or, if the scan fails, the error code; codes are negative, so the
    // two can't be confused. EndOfData is just the normal end of a page.
    const auto read = [](PageReader& reader) {
        BYTE page = 0;
        try {
            reader.StartScan(PageReader::Ask::FirstPage);
            while (reader.ReadData({&page, 1}) > 0) {
            }
        } catch (int code) {
            if (code != error::EndOfData) return code;
        }
        reader.FinishDocument();
        return int{page};
    };
    // Eight sheets have 8 sides with type 3 and 16 with type 4, which makes two or four pages that
    // pass.
    for (const LONG type : {3, 4}) {
        FeederC driver(8, type);
        driver.makeStage = make;
        PageReader reader(driver);
        EXPECT_EQ(read(reader), 3);
        EXPECT_EQ(read(reader), 7);
        if (type == 4) {
            EXPECT_EQ(read(reader), 11);
            EXPECT_EQ(read(reader), 15);
        }
        EXPECT_EQ(read(reader), error::NoPage);
    }
    // Page 0 is left out, and scanning the flatbed again would bring the same sheet without end,
    // so the reader gives up.
    FeederC flatbed(0, 2);
    flatbed.makeStage = make;
    PageReader reader(flatbed);
    EXPECT_EQ(read(reader), error::NoPage) << "the same page lies there still";
}

// PrepareScan runs inside Start on the caller's thread, so its error comes straight out of
// StartScan. Holding the device's place afterwards works only if the failed start has given it
// back.
TEST(ScanThread, AScannerIsFreeWhenItsScanDoesntBegin) {
    struct PlacedC : SDKDevC {
        std::string Place() const override { return "of the test"; }
    } device;
    struct RefusingC : FeederC {
        explicit RefusingC(SDKDevC& device) : FeederC(1, 3), device(device) {}
        SDKDevC& Device() override { return device; }
        void PrepareScan() override { throw error::BadParameter; }
        SDKDevC& device;
    } driver(device);
    PageReader reader(driver);
    EXPECT_THROW(reader.StartScan(PageReader::Ask::FirstPage), int);
    EXPECT_NO_THROW(StackClaim().Hold(device.Place()));
}

// Page 1 arrives as 2, and page 2 makes the stage throw when its w0 has already been passed on.
// The failed stage still hands on the sheet counts it finds while it empties its input, so the
// last one equals the number of sheets the feeder really drew in.
TEST(ScanThread, PagesPassStagesAndAFailingStageSaysSo) {
    struct Double : PageFilter {
        void OnData(std::unique_ptr<SDKMsgDataC> data) override {
            if (data->Data()[0] == 2) throw error::FilterFailed;
            data->Data()[0] *= 2;
            Put(std::move(data));
        }
    };
    FeederC driver(1000, 3);
    driver.makeStage = [] { return std::unique_ptr<PageStage>(std::make_unique<Double>()); };
    EXPECT_EQ(driver.ScanAll(), "w0 0 w0 2 w0 -4614 ");
    FeederC counter(1000, 3);
    counter.makeStage = driver.makeStage;
    counter.countsSheets = true;
    const std::string seen = counter.ScanAll();
    EXPECT_THAT(seen, testing::EndsWith("fed" + std::to_string(counter.FedSheets()) + " -4614 "));
    driver.makeStage = nullptr;
    // The same driver again, without a stage: nothing of the failure may be left in its queues or
    // flags.
    EXPECT_TRUE(driver.ScanAll(1).ends_with(" end")) << "the next scan works";
}

}  // namespace

// The tests build their drivers themselves, so there is none to hand out here.
std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return nullptr;
}
