// Whole batches as an application scans them, from every kind of scanner, and what it may do in the middle of them.
#include <gtest/gtest.h>

#include <filesystem>
#include <iostream>
#include <random>
#include <thread>

#include "kit/driver/testing/driver_host.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"
#include "sim/simulator.h"
#include "sim/testing/drawn_sheet.h"

namespace {

constexpr int side = 50;  // of a page, in pixels of 100 to the inch
constexpr int step = 5;   // between the shades of two sheets
// White paper arrives as byte 0, which NumberOf turns into 255 / 5 = 51, so the numbers of sheets
// have to stay below 51.
constexpr int blank = 255 / step;

// Sheets that tell their number by their shade. Their backs are blank.
std::string NumberedSheet(int number) {
    const std::string path = TempFolder() + "\\" + std::to_string(number) + ".png";
    // A file that is already there is used as it is, so after a change to the drawing or to `step`
    // the old ones must go first.
    if (!std::filesystem::exists(LinuxPath(path))) {
        sim::DrawSheet(path, 4 * side, 4 * side, [shade = number * step / 255.0](cairo_t* paper) {
            cairo_set_source_rgb(paper, shade, shade, shade);
            cairo_paint(paper);
        });
    }
    return path;
}

// Pages count ink while the drawing counts light: sheet 3 is painted with 15 parts of 255, arrives
// as 240 and gives (255 - 240) / 5 = 3. Just the first pixel is looked at, so the page mustn't be
// empty.
int NumberOf(std::span<const BYTE> page) {
    return (255 - page.front()) / step;
}

// The scanner behind a connection; null for "None".
std::shared_ptr<sim::Scanner> ScannerAt(std::string connection) {
    // A static local is set up once, even when several threads come here together, so the scanners
    // are added a single time and then shared by name across all tests. What one test changes on
    // them, the next one finds.
    static const bool added = [] {
        constexpr struct {
            const char *name, *connection, *model;
        } scanners[] = {{"SCSI 2", "SCSI 2", "TS-20"},
                        {"SCSI 3", "SCSI 3", "TS-30"},
                        {"TS-20 USB", "Still Image", "TS-20"},
                        {"TS-30 USB", "Still Image", "TS-30"}};
        for (const auto& [name, connection, model] : scanners) {
            sim::AddScanner(name, {{"Connection", connection}, {"Product", model}, {"Flatbed", "1"}})
                ->TakePaperOut();
        }
        return true;
    }();
    // The driver's name for such a connection has a prefix of six characters that the simulator
    // doesn't know: "STI - TS-20 USB" is looked up as "TS-20 USB".
    if (connection.starts_with("STI - ")) connection.erase(0, 6);
    return added ? sim::FindScanner(connection) : nullptr;
}

// Scans small grey pages with the test driver.
class Application : public DriverHost {
  public:
    static std::unique_ptr<Application> On(const char* connection) {
        // The lock covers both the writing of the settings file and the start of the driver. If it
        // were released in between, another thread could write its own connection and this driver
        // would open the wrong scanner.
        const std::lock_guard lock(choosing);
        Choose(connection);
        // std::make_unique can't reach the private constructor.
        return std::unique_ptr<Application>(new Application);
    }

    void StartAgain(const char* connection) {
        {
            // As in On, choosing and starting belong under one lock. SetUp follows outside it,
            // since it sends settings to this driver and doesn't touch the shared file.
            const std::lock_guard lock(choosing);
            Choose(connection);
            result = driver.Send(message::Start);
        }
        SetUp();
    }

    // "1 2| -4401": the sheets, a mark behind those with which a job ends, and what ended the batch. "-" is blank.
    std::string ScanBatch() {
        testclock::Advance(300);  // the driver remembers for a moment that there was no paper
        std::string seen;
        for (;;) {
            DeliveredPage page;
            if (ScanNext(page)) {
                // 50 rows of 50 bytes without padding, 2500 in all; rows filled up to a multiple
                // of four would make 2600.
                EXPECT_EQ(page.data.size(), side * side);
                const int number = NumberOf(page.data);
                seen += number == blank ? "-" : std::to_string(number);
                seen += page.tags[tag::JobSeparatorDetected] ? "| " : " ";
            } else {
                seen += std::to_string(end);
                // ScanStopped, the -4464 in the expected texts, is noted and the scan goes on
                // behind it. Whatever else ends a page ends the batch, so "1P2" can give "1 -
                // -4464 2 - -4401".
                if (end != error::ScanStopped) return seen;
                seen += ' ';
            }
        }
    }

  private:
    Application() : DriverHost("testdriver") { SetUp(); }

    // One byte a pixel and 50 by 50 pixels are what NumberOf and the size checks count on.
    void SetUp() {
        Set(tag::SamplesPerPixel, 1);
        Set(tag::BitsPerSample, 8);
        Set(tag::XResolution, "100");
        Set(tag::ImageWidth, side);
        Set(tag::ImageLength, side);
    }

    static void Choose(const std::string& connection) {
        // Called for its side effect: the simulated scanners have to exist before a driver looks
        // for one. The answer, null for "None", doesn't matter here.
        ScannerAt(connection);
        const bool hasFlatbed = connection == "SCSI 3" || connection == "STI - TS-30 USB";
        WritePrivateProfileString("testdriver", "Model", hasFlatbed ? "TS-30" : "TS-20", "setscan.ini");
        WritePrivateProfileString("testdriver", "Connection", connection.c_str(), "setscan.ini");
    }
    static inline std::mutex choosing;  // one settings file tells all drivers where their scanner is
};

// A digit is a numbered sheet, "P" one that separates jobs.
void PutPaper(const char* connection, std::string_view sheets) {
    const auto scanner = ScannerAt(connection);
    if (!scanner) return;
    // Sheets left over from an earlier batch would otherwise come before the new ones.
    scanner->TakePaperOut();
    for (const char sheet : sheets) scanner->PutPaper(sheet == 'P' ? "patch:2" : NumberedSheet(sheet - '0'));
}

TEST(Batches, ComeToOneApplicationAtATime) {
    for (const char* connection : {"SCSI 2", "STI - TS-20 USB"}) {
        PutPaper(connection, "123456789");
        const auto first = Application::On(connection), second = Application::On(connection);
        // Reading ahead keeps the first application's batch going after StartScan has returned, so
        // the second one meets a scanner in use.
        first->Set(tag::ScanAhead, 1);
        EXPECT_EQ(first->driver.Send(message::StartScan), 0);
        EXPECT_EQ(second->ScanBatch(), std::to_string(error::DriverBusy)) << connection;
        EXPECT_EQ(ErrorNumber(second->driver.Send(message::Start)), error::DriverBusy) << connection;
        first->driver.Send(message::Flush);
        // The flush has ended the first batch, yet the second application stays refused until it
        // starts again. The refused batch takes no paper, so both sheets are still there for the
        // last one.
        PutPaper(connection, "12");
        EXPECT_EQ(second->ScanBatch(), std::to_string(error::DriverBusy)) << connection;
        second->StartAgain(connection);  // who was refused the scanner asks for it once more
        EXPECT_EQ(second->ScanBatch(), "1 2 -4401") << connection;
    }
}

TEST(Batches, ArriveWholeFromEveryScanner) {
    constexpr LONG front = 3, bothSides = 4;
    constexpr struct {
        const char* connection;
        // As the rows for "1P2" show, 0 delivers the separator's pages like others, 1 also marks
        // the page behind them, 2 and 5 put a stop in their place and go on, 3 delivers them with
        // a mark and ends, 4 and 6 stop and end. From 5 on, ReportSeparator speaks up at the first
        // read, below that already with the tags, which the text doesn't tell apart.
        LONG type, separators;
        const char* paper;
        // "None" has no feeder to fill, so its blank pages come without paper: three fronts, or
        // six pages with the backs.
        const char* seen;
    } cases[] = {
        {"SCSI 2", front, 0, "", "-4401"},
        {"SCSI 2", front, 0, "123456789", "1 2 3 4 5 6 7 8 9 -4401"},
        {"SCSI 2", bothSides, 0, "123", "1 - 2 - 3 - -4401"},
        {"STI - TS-20 USB", front, 0, "123", "1 2 3 -4401"},
        {"STI - TS-20 USB", bothSides, 0, "12", "1 - 2 - -4401"},
        {"None", front, 0, "", "- - - -4401"},
        {"None", bothSides, 0, "", "- - - - - - -4401"},

        {"SCSI 2", bothSides, 0, "1P2", "1 - - - 2 - -4401"},
        {"SCSI 2", bothSides, 1, "1P2", "1 - - - 2| - -4401"},
        {"SCSI 2", bothSides, 2, "1P2", "1 - -4464 2 - -4401"},
        {"SCSI 2", bothSides, 3, "1P2", "1 - - -| -4401"},
        {"SCSI 2", bothSides, 4, "1P2", "1 - -4464 -4401"},
        {"SCSI 2", bothSides, 5, "1P2", "1 - -4464 2 - -4401"},
        {"SCSI 2", bothSides, 6, "1P2", "1 - -4464 -4401"},
        {"STI - TS-20 USB", front, 5, "PPP1", "-4464 -4464 -4464 1 -4401"},
    };
    for (const auto& [connection, type, separators, paper, seen] : cases) {
        const auto application = Application::On(connection);
        ASSERT_EQ(application->result, 0) << connection;
        application->Set(tag::ScanType, type);
        application->Set(tag::DetectJobSeparator, separators);
        // Reading ahead must not change what the application sees, so both passes expect the same
        // text. The first pass uses up the paper, hence the new stack for each.
        for (const int ahead : {0, 1}) {
            PutPaper(connection, paper);
            application->Set(tag::ScanAhead, ahead);
            EXPECT_EQ(application->ScanBatch(), seen) << connection << ", type " << type << ", separators "
                                                      << separators << (ahead ? ", read ahead" : "");
        }
    }
}

TEST(Batches, EndWithTheirJobHoweverSlowlyTheyAreRead) {
    constexpr char connection[] = "SCSI 2";
    constexpr int markAndEnd = 3;
    const auto application = Application::On(connection);
    application->Set(tag::ScanAhead, 1);
    application->Set(tag::DetectJobSeparator, markAndEnd);
    PutPaper(connection, "1P2");
    // ScanBatch does this for the other tests; here the pages are fetched one by one.
    testclock::Advance(300);
    DeliveredPage page;
    // Two pages come: sheet 1 and the separator, which setting 3 delivers with its mark. Sheet 2
    // still lies in the feeder, and the pauses, in real time and on the test clock, give a driver
    // that reads ahead every chance to fetch it wrongly.
    for (int sheet = 0; sheet < 2; ++sheet) {
        EXPECT_TRUE(application->ScanNext(page));
        Sleep(100);
        testclock::Advance(1000);
    }
    EXPECT_FALSE(application->ScanNext(page));
}

// Some connections bring less than was asked for and call it good.
TEST(Batches, ArriveWholeInWhateverPiecesTheyCome) {
    for (const char* connection : {"SCSI 2", "STI - TS-20 USB"}) {
        const auto application = Application::On(connection);
        ASSERT_EQ(application->result, 0) << connection;
        PutPaper(connection, "12");
        // 777 doesn't divide a page: three full pieces make 2331 of its 2500 bytes and leave 169,
        // so pieces also end in the middle of a row.
        ScannerAt(connection)->GiveAtMost(777);
        EXPECT_EQ(application->ScanBatch(), "1 2 -4401") << connection;
        // The scanner outlives this test, and so would the limit.
        ScannerAt(connection)->GiveAtMost(SIZE_MAX);
    }
}

// Who lists all settings has the scanners looked for, the one in use among them.
TEST(Batches, ComeAlsoAfterTheSettingsWereListed) {
    for (const char* connection : {"SCSI 2", "STI - TS-20 USB"}) {
        const auto application = Application::On(connection);
        ASSERT_EQ(application->result, 0) << connection;
        char text[200];
        // No new Start comes between these questions and the batch, so the search has to leave the
        // open connection usable.
        for (const int tag : {tag::Configurations, tag::Configuration, tag::ScannerId})
            EXPECT_EQ(application->driver.Send(message::GetText, TagParameter(tag, sizeof text), text), 0);
        PutPaper(connection, "1");
        EXPECT_EQ(application->ScanBatch(), "1 -4401") << connection;
    }
}

TEST(Batches, HaveAPageForEveryWindow) {
    for (const char* connection : {"SCSI 3", "STI - TS-30 USB"}) {
        const auto application = Application::On(connection);
        application->Set(tag::ScanType, 4);
        application->Set(tag::WindowCountFront, 2);
        application->Set(tag::ScanAhead, 1);
        PutPaper(connection, "12");
        // Two windows in front and one behind make three pages a sheet, in the order of
        // WindowsOfSheet: 1, 2, -1. IdOf turns these into 0, 1 and 80h, and one scan command names
        // them all.
        EXPECT_EQ(application->ScanBatch(), "1 1 - 2 2 - -4401") << connection;
        application->Set(tag::WindowCountBack, 2);
        application->Set(tag::DetectJobSeparator, 2);
        PutPaper(connection, "1P2");
        // The separator has four windows too but causes one stop, because SendWindowTags looks for
        // it just at the start of a sheet.
        EXPECT_EQ(application->ScanBatch(), "1 1 - - -4464 2 2 - - -4401") << connection;
    }
}

TEST(Batches, TakeTheFlatbedWhenTheFeederIsEmpty) {
    for (const char* connection : {"SCSI 3", "STI - TS-30 USB"}) {
        const auto application = Application::On(connection);
        ScannerAt(connection)->LayOnGlass(NumberedSheet(7));
        // Sheet 7 stays on the glass throughout. The third round shows that a scan from the feeder
        // doesn't keep the driver from going back to the flatbed.
        for (const auto& [paper, number] : {std::pair("", 7), {"1", 1}, {"", 7}}) {
            PutPaper(connection, paper);
            application->Set(tag::ScanType, LONG{0});
            DeliveredPage page;
            ASSERT_TRUE(application->Scan(page)) << connection << ": " << application->end;
            EXPECT_EQ(NumberOf(page.data), number) << connection;
        }
    }
}

TEST(Batches, GoOnBehindAnError) {
    for (const char* connection : {"SCSI 2", "STI - TS-20 USB"}) {
        PutPaper(connection, "12345");
        const auto scanner = ScannerAt(connection);
        const auto application = Application::On(connection);
        application->Set(tag::ScanAhead, 1);

        constexpr int page = side * side;
        // One and a half pages: sheet 1 gets through whole and sheet 2 breaks in the middle. Which
        // of the two errors is reported may vary, so both are accepted.
        scanner->UnplugAfter(page + page / 2);
        const std::string broken = application->ScanBatch();
        EXPECT_TRUE(broken == "1 -4561" || broken == "1 -4560") << broken;
        scanner->PlugIn();
        // Counted from here: sheet 2 is lost already, sheet 3 is the first page and sheet 4 jams.
        // That leaves sheet 5 for the next batch.
        scanner->FailPage(2, sim::Trouble::Jam);
        EXPECT_EQ(application->ScanBatch(), "3 " + std::to_string(error::PaperJam)) << connection;
        EXPECT_EQ(application->ScanBatch(), "5 -4401") << connection;

        PutPaper(connection, "67");
        scanner->NeverEnd();
        EXPECT_EQ(application->ScanBatch(), std::to_string(error::ScannerFault)) << connection;
        // Plugging in also ends the endless page. Sheet 6 went with it, so sheet 7 is next.
        scanner->PlugIn();
        EXPECT_EQ(application->ScanBatch(), "7 -4401") << connection;
    }
}

// ---- Whatever an application does in the middle of a scan

thread_local int yieldsLeft = 0;  // then the application breaks off whatever it waits for; 0: never
// With 3 left, two calls answer 0 and the third cancels; the count then rests at 0 and nothing
// more is broken off. The driver gets a plain function that can't tell users apart, so the count
// is kept per thread.
int Yield() {
    return yieldsLeft > 0 && --yieldsLeft == 0 ? error::Cancelled : 0;
}

// Scans and changes its mind at random. Every sheet must arrive once, whole and in turn, unless an answer told of an
// error or the application itself has thrown pages away.
class RestlessUser {
  public:
    RestlessUser(const char* connection, unsigned seed)
        : connection_(connection), scanner_(ScannerAt(connection)), random_(seed) {}

    // Answers how often the user has changed their mind.
    int Run() {
        scanner_->TakePaperOut();
        // Between no sheet and eleven.
        for (int sheet = 1, last = Roll(12); sheet <= last; ++sheet) scanner_->PutPaper(NumberedSheet(sheet));
        // Two times out of three another application follows, and it goes on with the sheets the
        // last one left.
        while (Roll(3)) {  // the paper stays for the next application
            scanner_->PlugIn();
            application_ = Application::On(connection_);
            EXPECT_EQ(application_->result, 0) << connection_;
            SetUp();
            for (int steps = Roll(20); steps > 0; --steps) Act();
            // The application may go in the middle of a page or while sheets are being read ahead;
            // the next one must still get the scanner.
            application_.reset();
            ++changes_;
        }
        return changes_;
    }

  private:
    // From 0 to sides - 1. The choices depend on the seed alone, though the timing of the threads
    // differs from run to run.
    int Roll(int sides) { return static_cast<int>(random_() % sides); }
    ResultWord Send(UINT message, WPARAM param1 = 0, LPARAM param2 = 0) {
        return application_->driver.Send(message, param1, param2);
    }

    void SetUp() {
        // Whatever the previous application or start had read ahead is gone, so the next page may
        // skip sheets.
        mayMissPages_ = true;
        scansBacks_ = Roll(2);
        application_->Set(tag::ScanType, scansBacks_ ? 4 : 3);
        application_->Set(tag::ScanAhead, Roll(4) != 0);
        Send(message::SetLong, tag::YieldProcedure, reinterpret_cast<LPARAM>(&Yield));
    }

    void Act() {
        if (Roll(3) == 0) std::this_thread::sleep_for(std::chrono::microseconds(Roll(300)));
        // Three times out of four nothing is broken off; otherwise one of the next 1 to 20 calls
        // of Yield does it.
        yieldsLeft = Roll(4) ? 0 : 1 + Roll(20);
        const int action = Roll(16);
        // Actions 0 to 5 are changes of mind, the other ten scan a page.
        changes_ += action < 6;
        switch (action) {
            case 0: return Flush();
            case 1: return application_->Set(tag::ScanAhead, Roll(2));
            case 2: return scanner_->FailPage(1 + Roll(3), sim::Trouble::Jam);
            // Anywhere within the next ten pages' worth of bytes, so mostly in the middle of one.
            case 3: return Roll(2) ? scanner_->Unplug() : scanner_->UnplugAfter(Roll(10 * side * side));
            case 4: return StartAgain();
            case 5: return LookForScanners();
            default: scanner_->PlugIn(); return ScanPage();
        }
    }

    void StartAgain() {
        scanner_->UnplugAfter(SIZE_MAX);  // the scan that still runs can't take it away
        scanner_->PlugIn();
        application_->StartAgain(connection_);
        EXPECT_EQ(application_->result, 0) << connection_;
        SetUp();
    }

    // A scan that runs isn't disturbed.
    void LookForScanners() {
        // mayMissPages_ stays as it is, so a page lost through this search fails in Check.
        WORD count = 0;
        Send(message::GetChoiceCount, tag::Configuration, reinterpret_cast<LPARAM>(&count));
    }

    void Flush() {
        Send(message::Flush);
        mayMissPages_ = true;
    }

    // Whether the answer is one; an error may have cost pages, and a wait that was broken off has ended the scan.
    bool IsGood(ResultWord answer) {
        // Only adds to the excuse; Check takes it back once a whole page has come.
        mayMissPages_ |= answer < 0;
        return answer >= 0;
    }

    void ScanPage() {
        testclock::Advance(300);
        LONG answer = 0;
        if (!IsGood(Send(message::NextPage, 1, reinterpret_cast<LPARAM>(&answer))) || answer == NoPageNow)
            return;
        const ResultWord started = Send(message::StartScan);
        // An empty feeder costs no pages, so it has to be sorted out before IsGood would count it
        // as an error.
        if (ErrorNumber(started) == error::NoPage || !IsGood(started)) return;

        // From one byte to two pages, so that a page may come in one read or in thousands.
        std::vector<BYTE> page, buffer(1 + Roll(2 * side * side));
        ResultWord read = 0;
        do {
            read = Send(message::ReadData, buffer.size(), reinterpret_cast<LPARAM>(buffer.data()));
            if (read > 0) page.insert(page.end(), buffer.begin(), buffer.begin() + read);
        } while (Roll(10) &&
                 (read > 0 || ErrorNumber(read) == error::Cancelled));  // who broke off may read on
        // Only a page read to its end can be judged. One that was left halfway or broke on an
        // error is flushed, which also excuses the gap behind it.
        if (ErrorNumber(read) == error::EndOfData)
            Check(page);
        else
            Flush();
        // An answer without an error means that the roll ended the loop: the user left the page
        // halfway, which counts as a change of mind.
        changes_ += read >= 0;
        // Comes after Check, which clears mayMissPages_; an error told here has to excuse the next
        // page.
        IsGood(Send(message::EndDocument));
    }

    void Check(const std::vector<BYTE>& page) {
        ASSERT_EQ(page.size(), side * side);
        // A sheet has one shade all over, so a second one means that pieces of different pages
        // were joined.
        EXPECT_EQ(std::ranges::count(page, page.front()), std::ssize(page)) << "parts of several sheets";
        const int number = NumberOf(page);
        if (number == blank) {
            EXPECT_TRUE(backIsNext_) << "behind sheet " << lastSheet_;
        } else {
            // Holds even after errors: sheets may be missing, but none comes twice or too late.
            // The checks below ask for the very next page unless something excused a gap.
            EXPECT_GT(number, lastSheet_);
            EXPECT_TRUE(mayMissPages_ || number == lastSheet_ + 1) << number << " behind " << lastSheet_;
            EXPECT_TRUE(mayMissPages_ || !backIsNext_) << "behind sheet " << lastSheet_;
            lastSheet_ = number;
        }
        backIsNext_ = scansBacks_ && number != blank;
        // An excuse lasts until the next whole page. After an error sheet 5 may follow sheet 3,
        // but then sheet 7 may not follow 5.
        mayMissPages_ = false;
    }

    const char* const connection_;
    const std::shared_ptr<sim::Scanner> scanner_;
    std::mt19937 random_;
    std::unique_ptr<Application> application_;
    // Kept from one application to the next, since they share one stack of paper.
    int lastSheet_ = 0;
    int changes_ = 0;
    bool scansBacks_ = false;
    bool backIsNext_ = false;
    bool mayMissPages_ = false;
};

// Threads and open files of this process.
std::size_t CountIn(const char* folder) {
    // Listing the open files opens one itself, which is counted before and after alike and so
    // cancels out.
    return static_cast<std::size_t>(std::distance(std::filesystem::directory_iterator(folder), {}));
}

TEST(RestlessUsers, LoseNothingAndLeaveNothingBehind) {
    const unsigned given = GTEST_FLAG_GET(random_seed);
    const unsigned first = given ? given : std::random_device()() % 100'000'000;
    std::cout << "Once more: --gtest_random_seed=" << first << std::endl;
    // Drawn before the threads start: NumberedSheet looks for the file and draws it without a
    // lock, so two users could otherwise meet over one half written.
    for (int sheet = 1; sheet <= 12; ++sheet) NumberedSheet(sheet);
    const HMODULE driver = LoadLibrary("testdriver.qxn");  // stays loaded between the users

    constexpr const char* connections[] = {"SCSI 2", "SCSI 3", "STI - TS-20 USB"};
    std::atomic<int> changes = 0;
    const auto use = [&](const char* connection, unsigned seed) {
        SCOPED_TRACE(std::string(connection) + " --gtest_random_seed=" + std::to_string(seed));
        changes += RestlessUser(connection, seed).Run();
    };
    // Fifteen users one after the other. What is set up once and kept then exists before threads
    // and files are counted.
    for (const char* connection : connections)
        for (unsigned seed = first; seed < first + 5; ++seed) use(connection, seed);
    const std::size_t threads = CountIn("/proc/self/task"), files = CountIn("/proc/self/fd");

    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(4);
    std::vector<std::thread> users;
    for (const char* connection : connections) {
        // The connection is copied because the loop variable moves on; the rest may be referred
        // to, as all threads are joined before it goes out of scope. One thread for each
        // connection, since a scanner serves one application at a time.
        users.emplace_back([&, connection] {
            for (unsigned seed = first;
                 changes < 1000 && std::chrono::steady_clock::now() < end && !HasFailure(); ++seed)
                use(connection, seed);
        });
    }
    for (std::thread& user : users) user.join();
    RecordProperty("changes", changes);
    EXPECT_LE(CountIn("/proc/self/task"), threads);
    EXPECT_LE(CountIn("/proc/self/fd"), files);
    FreeLibrary(driver);
}

}  // namespace
