// What another driver of the family can do with tables of its own.
#include "drivers/ruvudaz/testing/fixture.h"

namespace {

struct Sibling : Kestrel {
    void SetUp() override {
        Kestrel::SetUp();
        Start("TK-37", "letter", "sibling");
    }
};

// What the application gets, a letter each: a page, a page with the mark of a new job, or the news that a
// sheet was left out.
std::string ScanJobs(DriverHost& host) {
    constexpr int newJob = 1448;
    std::string all;
    DeliveredPage page;
    for (bool isThere = host.Scan(page); isThere || host.end == error::ScanStopped;
         isThere = host.ScanNext(page))
        all += !isThere ? '-' : page.tags.contains(newJob) ? 'P' : 'p';
    return all;
}

TEST_F(Sibling, TreatsSheetsThatSeparateJobsAsTheUserWants) {
    constexpr int separators = 1447;
    constexpr char between[] = "letter, patch:T, letter", behind[] = "letter, patch:T";
    const struct {
        int mode;
        const char* paper;
        const char* simplex;
        const char* duplex;
    } cases[] = {
        {0, between, "ppp", "pppppp"},  // it is a sheet like any other
        {1, between, "pPp", "pppPpp"},  // scanned, too
        {2, between, "p-p", "pp-pp"},   // left out
        {3, behind, "pP", "pppP"},      // scanned, and the end
        {4, behind, "p-", "pp-"},       // left out, and the end
        {5, between, "p-p", "pp-pp"},   // broken off
        {6, behind, "p-", "pp-"},       // broken off, and the end
    };
    for (const auto& [mode, paper, simplex, duplex] : cases) {
        host->Set(separators, mode);
        for (const LONG scanType : {Front, Duplex}) {
            host->Set(tag::ScanType, scanType);
            PutPaper(paper);
            EXPECT_EQ(ScanJobs(*host), scanType == Front ? simplex : duplex) << mode;
            EXPECT_EQ(host->end, error::NoPage) << mode;
            PutPaper("letter");
            EXPECT_EQ(ScanJobs(*host), scanType == Front ? "p" : "pp") << mode;
        }
    }
}

// Stands where the pages go, and counts the marks of new jobs.
struct MarkCounter {
    static ResultWord Take(void* context, UINT message, WPARAM param1, LPARAM param2) {
        auto& counter = *static_cast<MarkCounter*>(context);
        if (message == message::SetLong) counter.count += LOWORD(param1) == tag::JobSeparatorDetected;
        if (message >= message::BeginDocument && message <= message::BeginWindow)
            *reinterpret_cast<ModuleRecord*>(param2) = counter.module;
        return 0;
    }
    int count = 0;
    ModuleRecord module{.procedure = Take, .context = this};
};

TEST_F(Sibling, MarksEachNewJobOnce) {
    MarkCounter marks;
    host->driver.Send(message::SetOutput, reinterpret_cast<WPARAM>(&marks.module));
    host->Set(tag::DetectJobSeparator, 1);
    host->Set(tag::ScanType, Duplex);
    PutPaper("letter, patch:T, letter");
    EXPECT_THAT(host->ScanAll(), SizeIs(6));
    EXPECT_EQ(marks.count, 1);
}

TEST_F(Sibling, ReadsTheScannersReportsByItsOwnTable) {
    scanner->OpenCover(true);
    host->ScanAll();
    EXPECT_EQ(host->end, error::ScannerFault);
    scanner->OpenCover(false);
    scanner->FailPage(1, sim::Trouble::Jam);
    host->ScanAll();
    EXPECT_EQ(host->end, error::PaperJam);
}

}  // namespace
