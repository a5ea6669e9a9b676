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
#include "platform/system/time.h"
#include "sim/simulator.h"

namespace {

constexpr int side = 50;  // of a page, in pixels of 100 to the inch
constexpr int step = 5;   // between the shades of two sheets
constexpr int blank = 255 / step;

// Sheets that tell their number by their shade. Their backs are blank.
std::string NumberedSheet(int number) {
    const std::string path = LinuxPath(TempFolder()) + "/" + std::to_string(number) + ".png";
    if (!std::filesystem::exists(path)) {
        cairo_surface_t* paper = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 4 * side, 4 * side);
        cairo_t* pen = cairo_create(paper);
        const double shade = number * step / 255.0;
        cairo_set_source_rgb(pen, shade, shade, shade);
        cairo_paint(pen);
        cairo_surface_write_to_png(paper, path.c_str());
        cairo_destroy(pen);
        cairo_surface_destroy(paper);
    }
    return SystemPath(path);
}

int NumberOf(std::span<const BYTE> page) { return (255 - page.front()) / step; }

std::shared_ptr<sim::Scanner> ScannerAt(const std::string& connection) {
    static const bool added = [] {
        for (const auto& [name, road] : {std::pair("TS-20", "SCSI 2"), {"TS-20 USB", "Still Image"}}) {
            sim::AddScanner(name, {{"Connection", road}, {"Product", "TS-20"}})->TakePaperOut();
        }
        return true;
    }();
    return added ? sim::FindScanner(connection.starts_with("STI") ? "TS-20 USB" : "TS-20") : nullptr;
}

// Scans small grey pages with the test driver.
struct Application : DriverHost {
    explicit Application(const std::string& connection) : DriverHost((Choose(connection), "testdriver")) {
        Set(tag::SamplesPerPixel, 1);
        Set(tag::BitsPerSample, 8);
        Set(tag::XResolution, "100");
        Set(tag::ImageWidth, side);
        Set(tag::ImageLength, side);
    }

    static void Choose(const std::string& connection) {
        ScannerAt(connection);
        WritePrivateProfileString("testdriver", "Model", "TS-20", "setscan.ini");
        WritePrivateProfileString("testdriver", "Connection", connection.c_str(), "setscan.ini");
    }

    // "1 2| -4401": the sheets, a mark behind those with which a job ends, and what ended the batch. "-" is blank.
    std::string ScanBatch() {
        testclock::Advance(300);  // the driver remembers for a moment that there was no paper
        std::string seen;
        for (;;) {
            DeliveredPage page;
            if (ScanNext(page)) {
                EXPECT_EQ(page.data.size(), side * side);
                const int number = NumberOf(page.data);
                seen += number == blank ? "-" : std::to_string(number);
                seen += page.tags[tag::JobSeparatorDetected] ? "| " : " ";
            } else {
                seen += std::to_string(end);
                if (end != error::ScanStopped) return seen;
                seen += ' ';
            }
        }
    }
};

TEST(Batches, ArriveWholeFromEveryScanner) {
    constexpr LONG front = 3, bothSides = 4;
    constexpr struct {
        const char* connection;
        LONG type, separators;
        const char* paper;  // "P" is a separator sheet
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
        {"SCSI 2", bothSides, 1, "1P2", "1 - - -| 2 - -4401"},
        {"SCSI 2", bothSides, 2, "1P2", "1 - -4464 2 - -4401"},
        {"SCSI 2", bothSides, 3, "1P2", "1 - - -| -4401"},
        {"SCSI 2", bothSides, 4, "1P2", "1 - -4464 -4401"},
        {"SCSI 2", bothSides, 5, "1P2", "1 - -4464 2 - -4401"},
        {"SCSI 2", bothSides, 6, "1P2", "1 - -4464 -4401"},
        {"STI - TS-20 USB", front, 5, "PPP1", "-4464 -4464 -4464 1 -4401"},
    };
    for (const auto& [connection, type, separators, paper, seen] : cases) {
        Application application(connection);
        ASSERT_EQ(application.result, 0) << connection;
        application.Set(tag::ScanType, type);
        application.Set(tag::DetectJobSeparator, separators);
        for (const int ahead : {0, 1}) {
            const auto scanner = ScannerAt(connection);
            scanner->TakePaperOut();
            for (const char sheet : std::string_view(paper)) scanner->PutPaper(sheet == 'P' ? "patch:2" : NumberedSheet(sheet - '0'));
            application.Set(tag::ScanAhead, ahead);
            EXPECT_EQ(application.ScanBatch(), seen)
                << connection << ", type " << type << ", separators " << separators << (ahead ? ", read ahead" : "");
        }
    }
}

TEST(Batches, GoOnBehindAnError) {
    for (const char* connection : {"SCSI 2", "STI - TS-20 USB"}) {
        const auto scanner = ScannerAt(connection);
        scanner->TakePaperOut();
        for (int sheet = 1; sheet <= 5; ++sheet) scanner->PutPaper(NumberedSheet(sheet));
        Application application(connection);
        application.Set(tag::ScanAhead, 1);

        constexpr int page = side * side;
        scanner->UnplugAfter(page + page / 2);
        const std::string broken = application.ScanBatch();
        EXPECT_TRUE(broken == "1 -4561" || broken == "1 -4560") << broken;
        scanner->PlugIn();
        scanner->FailPage(2, sim::Trouble::Jam);
        EXPECT_EQ(application.ScanBatch(), "3 " + std::to_string(error::PaperJam)) << connection;
        EXPECT_EQ(application.ScanBatch(), "5 -4401") << connection;
    }
}

// ---- Whatever an application does in the middle of a scan

int yieldsLeft = 0;  // then the application breaks off whatever it waits for; 0: never
int Yield() {
    return yieldsLeft > 0 && --yieldsLeft == 0 ? error::Cancelled : 0;
}

// Scans and changes its mind at random. Every sheet must arrive once, whole and in turn, unless an answer told of an
// error or the application itself has thrown pages away.
class RestlessUser {
  public:
    explicit RestlessUser(unsigned seed) : random_(seed) {}

    // Answers how often the user has changed their mind.
    int Run() {
        const std::string connection = Roll(2) ? "SCSI 2" : "STI - TS-20 USB";
        scanner_ = ScannerAt(connection);
        scanner_->TakePaperOut();
        sheets_ = Roll(12);
        for (int sheet = 1; sheet <= sheets_; ++sheet) scanner_->PutPaper(NumberedSheet(sheet));
        lastSheet_ = 0;
        while (Roll(3)) {  // the paper stays for the next application
            scanner_->PlugIn();
            Application application(connection);
            EXPECT_EQ(application.result, 0) << connection;
            driver_ = &application.driver;
            mayMissPages_ = true;
            scansBacks_ = Roll(2);
            application.Set(tag::ScanType, scansBacks_ ? 4 : 3);
            application.Set(tag::ScanAhead, Roll(4) != 0);
            driver_->Send(message::SetLong, tag::YieldProcedure, reinterpret_cast<LPARAM>(&Yield));
            for (int steps = Roll(20); steps > 0; --steps) Act();
            ++changes_;
        }
        return changes_;
    }

  private:
    int Roll(int sides) { return static_cast<int>(random_() % sides); }

    void Act() {
        if (Roll(3) == 0) std::this_thread::sleep_for(std::chrono::microseconds(Roll(300)));
        yieldsLeft = Roll(4) ? 0 : 1 + Roll(20);
        const int action = Roll(12);
        changes_ += action < 4;
        switch (action) {
            case 0: return Flush();
            case 1: driver_->Send(message::SetLong, tag::ScanAhead, LPARAM{Roll(2)}); return;
            case 2: return scanner_->FailPage(1 + Roll(3), sim::Trouble::Jam);
            case 3: return Roll(2) ? scanner_->Unplug() : scanner_->UnplugAfter(Roll(10 * side * side));
            default: scanner_->PlugIn(); return ScanPage();
        }
    }

    void Flush() {
        driver_->Send(message::Flush);
        mayMissPages_ = true;
    }

    // Whether the answer is one; an error may have cost pages, but not if only the wait was broken off.
    bool IsGood(ResultWord answer) {
        mayMissPages_ |= answer < 0 && ErrorNumber(answer) != error::Cancelled;
        return answer >= 0;
    }

    void ScanPage() {
        testclock::Advance(300);
        LONG answer = 0;
        if (!IsGood(driver_->Send(message::NextPage, 1, &answer)) || answer == NoPageNow) return;
        const ResultWord started = driver_->Send(message::StartScan);
        if (ErrorNumber(started) == error::NoPage || !IsGood(started)) return;

        std::vector<BYTE> page, buffer(1 + Roll(2 * side * side));
        ResultWord read = 0;
        while ((read = driver_->Send(message::ReadData, buffer.size(), buffer.data())) > 0) {
            page.insert(page.end(), buffer.begin(), buffer.begin() + read);
            if (Roll(10) == 0) break;
        }
        if (ErrorNumber(read) == error::EndOfData) Check(page);
        else Flush();
        changes_ += read >= 0;
        IsGood(driver_->Send(message::EndDocument));
    }

    void Check(const std::vector<BYTE>& page) {
        ASSERT_EQ(page.size(), side * side);
        EXPECT_EQ(std::ranges::count(page, page.front()), std::ssize(page)) << "parts of several sheets";
        const int number = NumberOf(page);
        if (number == blank) {
            EXPECT_TRUE(backIsNext_) << "behind sheet " << lastSheet_;
        } else {
            EXPECT_GT(number, lastSheet_);
            EXPECT_TRUE(mayMissPages_ || number == lastSheet_ + 1) << number << " behind " << lastSheet_;
            EXPECT_TRUE(mayMissPages_ || !backIsNext_) << "behind sheet " << lastSheet_;
            lastSheet_ = number;
        }
        backIsNext_ = scansBacks_ && number != blank;
        mayMissPages_ = false;
    }

    std::mt19937 random_;
    std::shared_ptr<sim::Scanner> scanner_;
    ModuleRecord* driver_ = nullptr;
    int sheets_ = 0;
    int lastSheet_ = 0;
    int changes_ = 0;
    bool scansBacks_ = false;
    bool backIsNext_ = false;
    bool mayMissPages_ = false;
};

// Threads and open files of this process.
std::size_t CountIn(const char* folder) {
    return static_cast<std::size_t>(std::distance(std::filesystem::directory_iterator(folder), {}));
}

TEST(RestlessUsers, LoseNothingAndLeaveNothingBehind) {
    const unsigned given = GTEST_FLAG_GET(random_seed);
    const unsigned first = given ? given : std::random_device()() % 100'000'000;
    std::cout << "Once more: --gtest_random_seed=" << first << std::endl;
    const HMODULE driver = LoadLibrary("testdriver.qxn");  // stays loaded between the users
    std::size_t threads = 0, files = 0;
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(4);
    int changes = 0;
    for (unsigned seed = first; changes < 1000 && std::chrono::steady_clock::now() < end && !HasFailure(); ++seed) {
        SCOPED_TRACE("--gtest_random_seed=" + std::to_string(seed));
        changes += RestlessUser(seed).Run();
        if (seed != first + 10) continue;
        threads = CountIn("/proc/self/task");
        files = CountIn("/proc/self/fd");
    }
    RecordProperty("changes", changes);
    EXPECT_LE(CountIn("/proc/self/task"), threads);
    EXPECT_LE(CountIn("/proc/self/fd"), files);
    FreeLibrary(driver);
}

}  // namespace
