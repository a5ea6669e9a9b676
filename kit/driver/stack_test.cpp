// A stack of sheets is the same pages, whichever way an application fetches them, and nothing is left of it when the
// application has had enough. Tried with each driver: stack_test NAME scans from the scanner that the driver's string 127
// names.
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <cstdio>
#include <sstream>
#include <thread>

#include "kit/driver/testing/sheets.h"
#include "kit/settings/setting_owner.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/resources.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"
#include "sim/simulator.h"

namespace {

// Set by main before any test runs. It is the name of the driver's file without ".qxn", and also
// that of its section in setscan.ini.
std::string driverName;

// Three different sheets, so that a page which is lost, doubled or out of order changes the list
// that Fetch gives.
constexpr char sheets[] = "cheque, letter, photo";
enum ScanTypes { Flatbed = 2, Front = 3, Duplex = 4 };

// What string 127 says of the scanner. ReadSample takes out the parts that only the test needs;
// what stays in `scanner` describes the simulated one to sim::AddScanner.
struct Sample {
    std::map<std::string, std::string> scanner;
    std::string model;
    std::optional<std::string> imprint;  // a text that counts the sheets
    std::string imprinter, imprinted;    // the settings that switch it on, and that have the text
    bool countsAnew = false;             // in each stack
    std::string mirror;                  // the setting that mirrors pages
    bool scansCheques = false;
    bool hasMakersLibrary = false;  // which speaks to the scanner: in its own time, and telling little
};

// "Profile=heron|Product=HN-30|Model=151|Imprint=No #|Mirror=MirrorImage", as tools/capture/sample_scanner.cpp reads it.
Sample ReadSample() {
    const HMODULE module = LoadLibrary((driverName + ".qxn").c_str());
    Sample sample;
    // Stays unless the string names another connection, which then replaces it in the loop.
    sample.scanner["Connection"] = "SCSI 2";
    std::istringstream parts(FindString(module, 127).value_or(""));
    // "Model=151" becomes the key "Model" with the value "151". A part without "=" becomes key and
    // value at once, because npos + 1 is 0; that is enough for a mere switch such as CountsAnew.
    for (std::string part; std::getline(parts, part, '|');)
        sample.scanner[part.substr(0, part.find('='))] = part.substr(part.find('=') + 1);
    // extract also removes the entry, so the simulator doesn't get it. The number is that of
    // another string of the driver, which has the model's name.
    if (const auto number = sample.scanner.extract("Model"))
        sample.model = FindString(module, static_cast<UINT>(std::stoi(number.mapped()))).value_or("");
    if (const auto text = sample.scanner.extract("Imprint")) sample.imprint = text.mapped();
    if (const auto setting = sample.scanner.extract("Mirror")) sample.mirror = setting.mapped();
    // Two names with a blank between them: "ImprinterEnabled ImprinterString" gives `imprinter`
    // and then `imprinted`.
    if (const auto names = sample.scanner.extract("ImprintSettings"))
        std::istringstream(names.mapped()) >> sample.imprinter >> sample.imprinted;
    sample.countsAnew = !sample.scanner.extract("CountsAnew").empty();
    const auto library = sample.scanner.extract("Library");
    sample.hasMakersLibrary = !library.empty();
    // The library registers itself here, before the first test opens the driver.
    if (library) FindExport<HRESULT()>(LoadLibrary(library.mapped().c_str()), "DllRegisterServer")();
    sample.scanner.erase("Program");
    // Has to be read before the next line puts letter paper in its place for all the tests.
    sample.scansCheques = sample.scanner["Paper"].starts_with("cheque");
    sample.scanner["Paper"] = "letter";
    return sample;
}

// A program that has the driver open, and scans both sides in grey unless a test sets something
// else. The driver calls Yield while it waits. That is a plain function which isn't told whose
// wait it is, so `current` has the application that was built last, and the destructor puts back
// the one before it.
class Application : public DriverHost {
  public:
    Application() : DriverHost(driverName.c_str()) {
        driver.Send(message::SetLong, tag::YieldProcedure, reinterpret_cast<LPARAM>(&Yield));
        SetKind(sim::ImageKind::Grey);
        Set(tag::XResolution, 100);
        Set(tag::ScanType, Front);
        Set(tag::ScanType, Duplex);
    }
    // -1 switches scanning ahead off, 0 switches it on without a limit, and 3 switches it on for
    // at most three pages. The limit is set in each case, so that none stays from an earlier call.
    void ScanAhead(LONG most) {
        Set(tag::ScanAhead, most >= 0);
        Set(tag::ScanAheadMaxPages, std::max<LONG>(most, 0));
    }

    ~Application() { current = before_; }

    std::function<int(Application&)> whileWaiting;  // once

  private:
    static inline Application* current = nullptr;
    Application* const before_ = std::exchange(current, this);
    static int Yield() {
        // Taken out before it is called: so it runs once, and may still put itself back for the
        // next wait. What it returns goes to the driver: 0 lets the wait go on, and
        // error::Cancelled breaks it off.
        const auto act = current ? std::exchange(current->whileWaiting, nullptr) : nullptr;
        return act ? act(*current) : 0;
    }
};

// While it lives, nothing can be written, as on a full disk.
class FullDisk {
  public:
    // With a limit of 0 bytes, writing to a file fails. The signal has to be ignored, as SIGXFSZ
    // would otherwise end the whole test program instead of letting the write return an error.
    FullDisk() {
        getrlimit(RLIMIT_FSIZE, &before_);
        signal(SIGXFSZ, SIG_IGN);
        // Only the soft limit goes down. Had the hard one gone down too, an ordinary user's
        // process couldn't raise it again in the destructor.
        const rlimit none{0, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &none);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before_); }
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

  private:
    rlimit before_{};
};

// One manner of fetching a stack, which Fetch follows. The first in the list below, page by page,
// gives the pages that the others are compared with.
struct Way {
    const char* name;
    LONG ahead = -1;  // so many sides; 0: all, -1: none
    std::size_t atOnce = 32768;
    bool leavesTheEnd = false;  // reads the bytes of the page, and doesn't ask for its end
    bool asksBetween = true;    // whether there is another page
};
constexpr Way ways[] = {
    {.name = "page by page"},
    {.name = "page by page, without a question", .asksBetween = false},
    {.name = "ahead", .ahead = 0},
    {.name = "ahead, without a question", .ahead = 0, .asksBetween = false},
    {.name = "ahead by threes", .ahead = 3},
    {.name = "a megabyte at once", .atOnce = 1 << 20},
    {.name = "just its bytes", .leavesTheEnd = true},
    {.name = "just its bytes, ahead", .ahead = 0, .leavesTheEnd = true},
};

// Side and size, and a sum of what is on it: "front 850 x 1100 #4711".
std::string Describe(const DeliveredPage& page) {
    // -999 stands for something that the page hasn't been told, so that it shows in the text, and
    // the comparison fails instead of the program.
    const auto attribute = [&](int tag) {
        const auto found = page.tags.find(tag);
        return found == page.tags.end() ? -999 : found->second;
    };
    // std::hash need only agree with itself within one run, so these sums are compared with each
    // other and not with kept ones. Of the sum only the last four digits are shown: two different
    // pages of one size look alike about once in 10000 times.
    const auto content =
        std::hash<std::string_view>()({reinterpret_cast<const char*>(page.data.data()), page.data.size()});
    return (attribute(tag::Window) < 0 ? "back " : "front ") + std::to_string(attribute(tag::ImageWidth)) +
           " x " + std::to_string(attribute(tag::ImageLength)) + " #" + std::to_string(content % 10000);
}

// The simulated scanners are shared by all tests of a suite, so whatever a test does to them it
// has to undo; `host`, `bytes` and `user` are new for each test. A typical test calls Start,
// Refill and Fetch, takes the result as its measure, disturbs something, and expects the same
// pages from another Refill and Fetch.
class Stack : public testing::Test {
  protected:
    // Runs for Stack and once more for Numbers, which inherits it.
    static void SetUpTestSuite() {
        sample = ReadSample();
        const std::string &name = sample.scanner.at("Product"), &connection = sample.scanner.at("Connection");
        scanner = sim::AddScanner(name, sample.scanner);
        WritePrivateProfileString(driverName.c_str(), "Model", sample.model.c_str(), "setscan.ini");
        // For "Still Image" no connection is written, so the driver has to find its scanner by
        // itself.
        Choose(connection == "Still Image" ? "" : connection);
        // One of each product but the one under test. They are unplugged at once, so that only the
        // test which plugs them in has to do with them.
        for (const auto& [product, profile] :
             std::map<std::string, std::string>{{"MWF 3577", "wendrel"},
                                                {"MWF 3599", "wendrel"},
                                                {"Ostrel Scanner s95", "fulmar"},
                                                {"VALDO PV-3688", "oriole"}}) {
            if (product == name) continue;
            others.push_back(
                sim::AddScanner(product + " USB",
                                {{"Product", product}, {"Profile", profile}, {"Connection", "Still Image"}}));
            others.back()->Unplug();
        }
        if (!connection.starts_with("SCSI")) return;
        // `connection` refers to this very entry, so it must not be read as the first scanner's
        // place from here on.
        sample.scanner["Connection"] = twinsPlace;
        twin = sim::AddScanner("Twin", sample.scanner);
        twin->Unplug();
    }
    static void Choose(const std::string& connection) {  // as another program does
        WritePrivateProfileString(driverName.c_str(), "Connection", connection.c_str(), "setscan.ini");
    }
    static std::string Chosen() { return ReadIniText(driverName.c_str(), "Connection", "", "setscan.ini"); }
    // The application is closed while the test clock still runs fast, and only then does the clock
    // go back to normal.
    void TearDown() override {
        Close();
        testclock::Restore();
    }
    // Speed 50 comes first, so that whatever the driver waits for at its end is soon over. It also
    // stays for what follows: a test that needs another speed sets it after Start.
    void Close() {
        testclock::SetSpeed(50);
        host.reset();
    }
    // Closes the application that is open, if any, and opens a new one. A failed ASSERT leaves
    // only this function, not the test that has called it.
    void Start() {
        Close();
        if (sample.hasMakersLibrary)
            testclock::SetSpeed(1);  // its scanner's own software keeps to the real time
        host.emplace();
        ASSERT_EQ(host->result, 0) << host->ErrorText(host->result);
    }
    // Comes back when the other thread's Send has returned, so the stop lies wholly before
    // whatever the test does next.
    void StopOnAnotherThread() {
        std::thread([&] { host->driver.Send(message::Flush); }).join();
    }
    // Hides the function of the same name that it calls. Tests write ::Refill for the twin, or
    // where the wait isn't needed.
    static void Refill(const std::string& paper) {
        ::Refill(*scanner, paper);
        if (sample.hasMakersLibrary) Sleep(400);  // what its scanner's software sees is a moment old
    }

    // Fetches until no page comes, and leaves the reason in host->end. Scan begins the stack and
    // ScanNext asks for another page first; a way that doesn't ask calls Scan each time. `sizes`
    // has the bytes of each page from an earlier run, for a way that stops reading just there.
    std::vector<std::string> Fetch(const Way& way, const std::vector<std::size_t>& sizes = {}) {
        host->ScanAhead(way.ahead);
        host->atOnce = way.atOnce;
        std::vector<std::string> pages;
        DeliveredPage page;
        for (;;) {
            // Beyond the known sizes there is no limit, so a page too many is read to its end and
            // shows up in the comparison.
            host->most = way.leavesTheEnd && pages.size() < sizes.size() ? sizes[pages.size()] : SIZE_MAX;
            const bool isThere = pages.empty() || !way.asksBetween ? host->Scan(page) : host->ScanNext(page);
            if (!isThere) return pages;
            pages.push_back(Describe(page));
            // Grows with each call, so it fits the pages of the first Fetch only until the second
            // one.
            bytes.push_back(page.data.size());
        }
    }

    static inline std::shared_ptr<sim::Scanner> scanner;
    static inline Sample sample;
    static constexpr char twinsPlace[] = "SCSI 4";
    static inline std::shared_ptr<sim::Scanner> twin;                 // of the same kind, and switched off
    static inline std::vector<std::shared_ptr<sim::Scanner>> others;  // of other makers, switched off as well
    std::optional<Application> host;
    std::vector<std::size_t> bytes;
    ModalScript user;
};

TEST_F(Stack, IsTheSameHoweverItIsFetched) {
    Start();
    Refill(sheets);
    const std::vector<std::string> pages = Fetch(ways[0]);
    // A copy, as the calls in the loop add to `bytes`.
    const std::vector<std::size_t> sizes = bytes;
    EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
    EXPECT_GE(pages.size(), 3u);
    // The plain way is in the list as well, so a second run of it has to match the first.
    for (const Way& way : ways) {
        Refill(sheets);
        EXPECT_EQ(Fetch(way, sizes), pages) << way.name;
        EXPECT_EQ(host->end, error::NoPage) << way.name << ": " << host->ErrorText(host->end);
    }
    scanner->GiveAtMost(10'001);  // some connections bring less than was asked for and call it good
    Refill(sheets);
    EXPECT_EQ(Fetch(ways[0]), pages) << host->ErrorText(host->end);
    // The scanner is shared, and would go on with short answers in the tests that follow.
    scanner->GiveAtMost(SIZE_MAX);
}

// Whatever it has waited for, no page of that scan comes later.
TEST_F(Stack, EndsWhenTheApplicationHasHadEnough) {
    // Both run inside the driver's own wait. The first ends it by what it returns; the second
    // sends Flush from within and then lets the wait go on with 0.
    constexpr struct {
        const char* name;
        int (*act)(Application&);
    } breaks[] = {
        {"breaks the wait off", [](Application&) { return error::Cancelled; }},
        {"stops the scan",
         [](Application& application) { return application.driver.Send(message::Flush), 0; }},
    };
    Start();
    Refill(sheets);
    const std::vector<std::string> pages = Fetch(ways[0]);
    // Page by page, then ahead. As -1 counts as true, the messages add ", ahead" for 0.
    for (const LONG ahead : {-1, 0}) {
        for (const auto& [name, act] : breaks) {
            SCOPED_TRACE(std::string(name) + (ahead ? "" : ", ahead"));
            DeliveredPage page;
            // Other sheets and another resolution than those of `pages`: if anything of this scan
            // came later, it would stand out in the next list.
            Refill("swatches*3");
            host->ScanAhead(ahead);
            host->Set(tag::XResolution, 200);
            host->whileWaiting = act;
            EXPECT_FALSE(host->Scan(page));
            EXPECT_EQ(host->end, error::Cancelled);
            host->Set(tag::XResolution, 100);
            Refill(sheets);
            EXPECT_EQ(Fetch({.name = "", .ahead = ahead}), pages);
        }
        // Behind a front, whose back is due, and in the middle of it.
        DeliveredPage page;
        Refill(sheets);
        EXPECT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
        host->driver.Send(message::Flush);
        Refill(sheets);
        EXPECT_EQ(Fetch({.name = "", .ahead = ahead}), pages) << "stopped behind a page";

        // 1000 bytes end within the first page, so not even that one may count as delivered. The
        // scanner is plugged in again before the good stack is put in.
        scanner->UnplugAfter(1000);
        Refill(sheets);
        EXPECT_FALSE(host->Scan(page));
        scanner->PlugIn();
        Refill(sheets);
        EXPECT_EQ(Fetch({.name = "", .ahead = ahead}), pages) << "unplugged in a page";
    }
}

// Sheets that are on their way still come, and no other is drawn in.
TEST_F(Stack, LosesNoSheetWhenItIsStopped) {
    // Hides the text of the same name: here it is a number of sheets.
    constexpr std::size_t sheets = 9;
    Start();
    // In real time, with 150 milliseconds for a sheet, the stack is still going through when the
    // stop comes. On a fast clock all nine could be through before.
    if (!sample.hasMakersLibrary) testclock::SetSpeed(1);
    host->Set(tag::ScanType, Front);
    for (const int breaths : {0, 1, 2, 4}) {
        Refill("cheque*" + std::to_string(sheets));
        scanner->Behave({.sheet = std::chrono::milliseconds(150)});
        // Counts the waits that pass before the stop. With 2, the function puts itself back at the
        // first and second wait, and switches scanning ahead off at the third.
        int left = breaths;
        const std::function<int(Application&)> stop = [&](Application& application) {
            if (left-- > 0)
                application.whileWaiting = stop;
            else
                application.Set(tag::ScanAhead, LONG{0});
            return 0;
        };
        host->ScanAhead(0);
        host->whileWaiting = stop;
        std::size_t pages = 0;
        DeliveredPage page;
        for (bool isThere = host->Scan(page); isThere;) {
            ++pages;
            // Once ScanAhead is off, ScanAheadPages tells what is still to be fetched. Another
            // ScanNext without any would begin with a sheet that was to stay in the feeder.
            isThere =
                (host->Get(tag::ScanAhead) || host->Get(tag::ScanAheadPages) > 0) && host->ScanNext(page);
        }
        scanner->Behave({});
        // Only fronts are scanned, so each sheet that has left the feeder is one page: with 4 of 9
        // left there must be 5.
        EXPECT_EQ(pages, sheets - scanner->SheetsLeft()) << breaths << host->ErrorText(host->end);
        // If the feeder were empty, the stop would have come too late, and the count above would
        // prove nothing.
        EXPECT_GT(scanner->SheetsLeft(), 0u) << breaths;
    }
}

// Who has opened it too late, or in vain, gets no sheet and disturbs nobody.
TEST_F(Stack, IsForWhoHasTheScanner) {
    Start();
    Refill(sheets);
    const std::vector<std::string> pages = Fetch(ways[0]);

    DeliveredPage page;
    for (const LONG ahead : {0, -1}) {
        Refill(sheets);
        host->ScanAhead(ahead);
        ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
        std::vector<std::string> seen{Describe(page)};
        // Opened while the first application is in the middle of the stack. It may be refused at
        // once or only when it scans; in either case it gets no page, and the first one's list
        // stays whole.
        std::optional<Application> other(std::in_place);
        EXPECT_FALSE(other->Scan(page));
        while (host->ScanNext(page)) seen.push_back(Describe(page));
        EXPECT_EQ(seen, pages) << ahead << ": " << host->ErrorText(host->end);
        if (other->result < 0) Start();  // though the other one is still there
    }
    host.reset();

    scanner->Unplug();
    // Not Start, which demands that the driver opens.
    host.emplace();
    const bool wasRefused = host->result < 0;
    EXPECT_EQ(wasRefused,
              !sample.hasMakersLibrary);  // whose maker's library looks for the scanner when it scans
    scanner->PlugIn();
    Refill(sheets);
    // An application that was refused gets nothing even after the scanner is back; one that wasn't
    // gets the front and then the back. So each of the two answers has to be the opposite of
    // wasRefused.
    EXPECT_NE(host->Scan(page), wasRefused);
    EXPECT_NE(host->ScanNext(page), wasRefused);
    Start();
    Refill(sheets);
    EXPECT_EQ(Fetch(ways[0]), pages);
}

// Also while nobody has chosen one yet.
TEST_F(Stack, ComesFromTheDriversOwnScannerWhateverElseIsThere) {
    if (sample.hasMakersLibrary) return;  // there is no other
    Start();
    const std::string own = Chosen();
    Close();
    for (const auto& other : others) other->PlugIn();
    // Without a model and a connection the driver has to look for its scanner, now with others
    // beside it. It must end up at the same place as when it was alone.
    WritePrivateProfileString(driverName.c_str(), "Model", nullptr, "setscan.ini");
    Choose("");
    Start();
    EXPECT_EQ(Chosen(), own);
    Refill("letter");
    EXPECT_EQ(host->ScanAll().size(), 2u) << host->ErrorText(host->end);
    // Its place had another number while others were there or weren't there yet.
    static const std::map<std::string, std::vector<const char*>> numbers{
        {"bunting", {"STI - 0001", "STI - 0007"}},
        {"fulmar", {"STI - 0001", "STI - 0007"}},
        {"curlew", {"STI - 01", "STI - 07"}},
        {"dunlin", {"STI - 01", "STI - 07"}},
        {"godwit", {"STI - 01", "STI - 07"}}};
    // Places that are out of date: one for all drivers, and more for those in the table. Each is
    // written as if chosen earlier, and the start has to replace it by the scanner's real place.
    std::vector<const char*> places{"SCSI 1-2"};
    if (const auto own = numbers.find(driverName); own != numbers.end())
        places.insert(places.end(), own->second.begin(), own->second.end());
    for (const char* before : places) {
        Close();
        Choose(before);
        Start();
        EXPECT_EQ(Chosen(), own) << before;
    }
    for (const auto& other : others) other->Unplug();
}

// Of two alike, too, and whatever other programs choose meanwhile.
TEST_F(Stack, ComesFromTheScannerThatTheUserHasChosen) {
    if (!twin) return;
    Start();
    const std::string own = Chosen();
    Refill(sheets);
    const std::vector<std::string> pages = Fetch(ways[0]);
    twin->PlugIn();
    ::Refill(*twin, "letter*2");

    // Now the file names the twin while the open application still works with the first scanner. A
    // dialog that is cancelled must not make it follow the file.
    Choose(twinsPlace);
    user.onDialog([](HWND dialog) { ClickControl(GetDlgItem(dialog, IDCANCEL)); });
    EXPECT_EQ(host->driver.Send(message::ShowConfigureDialog, 0, LPARAM{0}), 0);
    Refill(sheets);
    EXPECT_EQ(Fetch(ways[0]), pages) << "cancelled";
    EXPECT_EQ(twin->SheetsLeft(), 2u);

    // With OK, the other begins when all that has gone through the first one has been fetched.
    for (const LONG ahead : {-1, 0}) {
        SCOPED_TRACE(ahead);
        Choose(own);
        Start();
        host->ScanAhead(ahead);
        Refill("letter*3");
        ::Refill(*twin, "letter");
        DeliveredPage page;
        ASSERT_TRUE(host->Scan(page));
        Sleep(10'000);  // others are on their way
        user.onDialog([&](HWND dialog) {
            // The text is the model and its place, as in "... on SCSI 4". The application sets it
            // while the dialog is open, and OK makes it the choice.
            host->Set(tag::Configuration, (sample.model + " on " + twinsPlace).c_str());
            ClickControl(GetDlgItem(dialog, IDOK));
        });
        EXPECT_EQ(host->driver.Send(message::ShowConfigureDialog, 0, LPARAM{0}), 0);
        EXPECT_EQ(Chosen(), twinsPlace);
        // Begins at 1 for the front that was fetched before the dialog.
        std::size_t sides = 1;
        while (host->ScanNext(page)) ++sides;
        sides += host->ScanAll().size();
        // Each sheet has two sides. If 1 of the 3 stays in the first scanner, 2 have gone through
        // it and 1 through the twin: 2 * (3 - 1 + 1) = 6 sides.
        EXPECT_EQ(sides, 2 * (3 - scanner->SheetsLeft() + 1)) << "nothing of what went through is lost";
        EXPECT_EQ(twin->SheetsLeft(), 0u);
    }

    // One that is switched off stays the chosen one, and the user is asked.
    Close();
    Choose(own);
    scanner->Unplug();
    ::Refill(*twin, "letter");
    // Counts the dialogs. One question is right: none would mean that the driver gave up or took
    // the twin silently, and more would pester the user.
    int asked = 0;
    user.onEveryDialog([&](HWND dialog) {
        constexpr int defaultPageSize = 1502;
        if (const HWND size = GetDlgItem(dialog, defaultPageSize)) {
            EXPECT_GT(GetWindowTextLength(size), 0) << "the twin has some";
        }
        ++asked;
        ClickControl(GetDlgItem(dialog, IDCANCEL));
    });
    host.emplace();
    EXPECT_LT(host->result, 0);
    EXPECT_EQ(asked, 1);
    // Being of the same kind and ready isn't enough for the twin to take over the choice.
    EXPECT_EQ(Chosen(), own);
    scanner->PlugIn();
    Start();
    Refill(sheets);
    EXPECT_EQ(Fetch(ways[0]), pages) << "switched on again";
    // The sheet put in for the twin is still there, so no scan has gone to it.
    EXPECT_EQ(twin->SheetsLeft(), 1u);
    twin->Unplug();
}

// Applications ask for paper first.
TEST_F(Stack, ComesWhateverHasHappenedToTheScannerSinceTheLastOne) {
    // Asks with ScanNext from the first page on, without a Scan before it. With fronts only, two
    // letters are two pages.
    const auto scanFront = [&] {
        host->Set(tag::ScanType, Front);
        std::vector<std::string> pages;
        DeliveredPage page;
        while (host->ScanNext(page)) pages.push_back(Describe(page));
        return pages;
    };
    Start();
    Refill("letter*2");
    const std::vector<std::string> pages = scanFront();
    EXPECT_EQ(pages.size(), 2u);

    scanner->PowerCycle();
    Refill("letter*2");
    EXPECT_EQ(scanFront(), pages) << "switched off and on: " << host->ErrorText(host->end);

    for (const LONG ahead : {-1, 0}) {
        // With 0 the cable is out before a byte has come, and with the others in the midst of the
        // data. The name hides the member `bytes`.
        for (const std::size_t bytes : {0, 1000, 100'000}) {
            host->ScanAhead(ahead);
            host->Set(tag::ScanType, Duplex);
            Refill("letter*2");
            scanner->UnplugAfter(bytes);
            // How far this gets doesn't matter. It is there for the state in which it leaves the
            // driver and the scanner.
            host->ScanAll();
            const bool byAnotherProgram = bytes == 1000;  // whom nobody tells of the page that was broken off
            if (byAnotherProgram) Close();
            scanner->PlugIn();
            if (byAnotherProgram) Start();
            Refill("letter*2");
            if (!sample.hasMakersLibrary)
                testclock::SetSpeed(10);  // so that a busy computer is soon enough, too
            const Deadline soon(30'000);
            EXPECT_EQ(scanFront(), pages)
                << "unplugged after " << bytes << " bytes: " << host->ErrorText(host->end);
            EXPECT_FALSE(soon.Passed()) << bytes;
            if (!sample.hasMakersLibrary) testclock::SetSpeed(50);
        }
    }

    // First the cover is opened under a running application, then it is open already when one
    // starts.
    for (const bool isOpened : {false, true}) {
        Refill("letter");
        scanner->OpenCover(true);
        if (isOpened) {
            Close();
            host.emplace();  // some don't start then
        }
        // The error is in `result` where the driver refuses to start, and in `end` where it starts
        // and fails at the scan. A result that isn't an error becomes 0 here, so that the right
        // one of the two is looked up.
        const int refusal = std::min(host->result, 0);
        EXPECT_THAT(scanFront(), testing::IsEmpty());
        EXPECT_THAT(host->ErrorText(refusal ? refusal : host->end), testing::HasSubstr("cover"));
        scanner->OpenCover(false);
    }
}

TEST_F(Stack, CanBeginThoughNoSettingCanBeKept) {
    Start();
    const std::string own = Chosen();
    Close();
    // With no page size kept, and no connection either in the second round, the start has to find
    // them anew and can't write them down.
    WritePrivateProfileString(driverName.c_str(), "DefaultPageSize", nullptr, "setscan.ini");
    for (const std::string& chosen : {own, std::string()}) {
        Choose(chosen);
        const FullDisk disk;
        Start();
        // Closed while the disk is still full, so that the driver's end is tried without room as
        // well.
        Close();
    }
    // After the loop there is room again, and the tests that follow find the scanner chosen as
    // before.
    Choose(own);
}

// What the scanner can't say just now isn't what it never has.
TEST_F(Stack, LacksNothingWhenACommandHasFailedOnceAtTheStart) {
    if (sample.hasMakersLibrary) return;
    constexpr int imprint = 1411;
    // Gives the pages and the number of printed lines, so that an imprinter which the driver has
    // overlooked is noticed too, though the pages are the same.
    const auto scan = [&] {
        const auto countPrinted = [] {
            return std::ranges::count_if(scanner->Printed(), [](const std::string& line) {
                // A line of nothing but blanks doesn't count as printed.
                return line.find_first_not_of(' ') != line.npos;
            });
        };
        const auto before = countPrinted();
        host->Set(imprint, sample.imprint.value_or("").c_str());
        Refill(sheets);
        const std::vector<std::string> pages = Fetch(ways[0]);
        return std::pair(pages, countPrinted() - before);
    };
    Start();
    const auto pages = scan();
    Close();
    const int before = scanner->CommandCount();
    Start();
    // Received has the commands of all tests so far. If the count went from 40 to 52, the last 12
    // are those that this start has sent.
    const std::vector<int> all = scanner->Received(),
                           commands(all.end() - (scanner->CommandCount() - before), all.end());
    user.onEveryDialog([](HWND dialog) { ClickControl(GetDlgItem(dialog, IDCANCEL)); });
    std::map<int, int> times;
    for (const int command : commands) {
        // How many commands of this kind came before this one. At the third of its kind `behind`
        // is 2, so the scanner answers two as usual and refuses just that one.
        const int behind = times[command]++;
        Close();
        scanner->AnswerWith(command, {2, 0x04, 0x01}, 1, behind);  // it isn't ready yet
        host.emplace();
        const auto seen = scan();
        const bool isTold = host->result < 0 || host->end != error::NoPage;
        // Either the user is told of the failure, or everything is as without it. Fewer pages, or
        // sheets without print, must not pass as a good end.
        EXPECT_TRUE(isTold || seen == pages) << std::hex << command << " after " << behind << " others";
        // Zero times: takes the prepared answer back in case the command hasn't come that often.
        scanner->AnswerWith(command, {}, 0);
    }
}

// Who gets no answer hasn't heard that the feeder is empty.
TEST_F(Stack, WaitsThoughTheQuestionForPaperBringsNothing) {
    if (sample.hasMakersLibrary) return;
    Start();
    Refill(sheets);
    LONG paper = NoPageNow;
    const auto ask = [&] { return host->driver.Send(message::NextPage, 1, &paper); };
    const int before = scanner->CommandCount();
    // A question that goes well shows which commands it consists of. Each of them is then left
    // without an answer once, while the paper still lies in the feeder.
    ASSERT_EQ(ask(), 0);
    const std::vector<int> all = scanner->Received();
    for (const int command : std::vector(all.end() - (scanner->CommandCount() - before), all.end())) {
        scanner->SkipAnswer(command);
        EXPECT_TRUE(ask() < 0 || paper == PageWaiting) << std::hex << command;
    }
    scanner->PlugIn();  // the question may not have come to that command
}

// The sensor says once more that there is none while paper is put in, and behind each sheet. And the last stack has just ended.
TEST_F(Stack, ComesAsSoonAsItIsPutIn) {
    if (sample.hasMakersLibrary) return;  // which decides whether there is paper
    Start();
    Refill("");
    scanner->Behave({.bounce = std::chrono::milliseconds(100)});
    // Ahead, page by page and ahead again, so that each manner also begins right behind a stack of
    // the other.
    for (const LONG ahead : {0, -1, 0}) {
        // In real time, so that the 100 milliseconds in which the sensor wavers are long enough to
        // matter.
        testclock::SetSpeed(1);
        host->ScanAhead(ahead);
        host->driver.Send(message::Flush);
        scanner->PutPaper("cheque*2");
        std::size_t pages = 0;
        DeliveredPage page;
        // Two cheques with two sides each make four pages; had the driver believed the sensor's
        // wavering, there would be fewer.
        while (host->ScanNext(page))
            if (++pages == 4) testclock::SetSpeed(50);  // nobody waits for the end of the stack
        EXPECT_EQ(pages, 4u) << ahead << host->ErrorText(host->end);
    }
    scanner->Behave({});
}

// What another thread asks meanwhile disturbs nobody.
TEST_F(Stack, EndsWhenAnotherThreadHasHadEnough) {
    Start();
    Refill(sheets);
    const std::vector<std::string> pages = Fetch(ways[0]);
    // The stop comes 4 milliseconds later in each round, from 0 to 36, to hit the scan at
    // different points. Odd rounds scan ahead and even ones page by page; `moment % 2 - 1` below
    // gives the same 0 and -1.
    for (int moment = 0; moment < (sample.hasMakersLibrary ? 2 : 10); ++moment) {
        Refill("letter*9");
        host->ScanAhead(moment % 2 ? 0 : -1);
        std::thread worker([&] { host->ScanAll(); });
        char text[100] = "";
        for (const auto begin = std::chrono::steady_clock::now();
             std::chrono::steady_clock::now() - begin < moment * std::chrono::milliseconds(4);) {
            // Until the stop is due, this thread reads the page size and sets it to what it was,
            // while the worker scans.
            host->driver.Send(message::GetText, TagParameter(tag::PageSize, sizeof text), text);
            host->Set(tag::PageSize, text);
        }
        host->driver.Send(message::Flush);
        // Only after this is host->end the worker's last word, and may be read here.
        worker.join();
        // NoPage is right as well: the stack may have gone through before the stop.
        EXPECT_TRUE(host->end == error::Cancelled || host->end == error::NoPage)
            << moment << host->ErrorText(host->end);
        Refill(sheets);
        ASSERT_EQ(Fetch({.name = "", .ahead = moment % 2 - 1}), pages) << moment;
    }
}

// Who saves a page just then, or looks for paper now and then, hears of it when he asks for the next one. Who has ended by
// himself isn't told later.
TEST_F(Stack, EndsWhenAnotherThreadStopsItBetweenTwoPages) {
    Start();
    if (!sample.hasMakersLibrary) testclock::SetSpeed(10);
    Refill(sheets);
    const std::vector<std::string> pages = Fetch(ways[0]);
    DeliveredPage page;
    for (const LONG ahead : {-1, 0}) {
        for (const bool asksAtOnce : {true, false}) {
            SCOPED_TRACE(std::string(ahead ? "" : "ahead") + (asksAtOnce ? "" : ", later"));
            Refill(sheets);
            host->ScanAhead(ahead);
            EXPECT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
            StopOnAnotherThread();
            if (asksAtOnce) {
                EXPECT_FALSE(host->ScanNext(page));
                EXPECT_EQ(host->end, error::Cancelled) << host->ErrorText(host->end);
            } else {
                // Time goes by without a question. The stop belongs to the old stack, so the new
                // one has to begin as if nothing had been.
                testclock::Advance(10'000);
            }
            Refill(sheets);
            EXPECT_EQ(Fetch({.name = "", .ahead = ahead}), pages) << host->ErrorText(host->end);
        }
    }
    Refill("");
    testclock::SetSpeed(1);
    // With an empty feeder each question ends with NoPage. A stop between two of them must still
    // be told at the next one, though no page was under way.
    for (int question = 1; question <= 3; ++question) EXPECT_FALSE(host->ScanNext(page));
    EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
    StopOnAnotherThread();
    EXPECT_FALSE(host->ScanNext(page));
    EXPECT_EQ(host->end, error::Cancelled) << host->ErrorText(host->end);
}

// Applications' windows tidy up before each job, and users click twice.
TEST_F(Stack, BeginsAnewWhoeverHasEndedTheLastOne) {
    Start();
    if (!sample.hasMakersLibrary) testclock::SetSpeed(10);
    DeliveredPage page;
    for (const LONG ahead : {-1, 0}) {
        host->ScanAhead(ahead);
        // Each job leaves its stack after one page, and the next one sends a stop before it scans.
        // Scan begins something new, so it must not fail for a stop that was meant for what came
        // before.
        for (int job = 1; job <= 3; ++job) {
            Refill(sheets);
            StopOnAnotherThread();
            EXPECT_TRUE(host->Scan(page)) << job << host->ErrorText(host->end);
        }
        // ScanNext goes on with the stack, so it has to tell of this stop. After that the stop is
        // settled, and a second one finds nothing to end: the ScanNext behind it brings a page
        // again.
        StopOnAnotherThread();
        EXPECT_FALSE(host->ScanNext(page));
        StopOnAnotherThread();
        Refill(sheets);
        EXPECT_TRUE(host->ScanNext(page)) << host->ErrorText(host->end);
    }
}

TEST_F(Stack, HoldsNobodyUpWhileTheScannerTakesItsTime) {
    if (sample.hasMakersLibrary || driverName == "oriole") return;  // whose commands nobody counts
    // Runs `work` on another thread, waits until the scanner has got a command from it, and calls
    // `act` while the answer is still due. Where commands aren't counted the loop would not end,
    // hence the return above.
    const auto whileItAnswers = [&](auto work, auto act) {
        const int before = scanner->CommandCount();
        std::thread worker(work);
        while (scanner->CommandCount() == before) std::this_thread::yield();
        act();
        worker.join();
    };
    Start();
    testclock::SetSpeed(10);
    Refill("letter");
    scanner->AnswerLate(std::chrono::milliseconds(100));
    LONG paper = NoPageNow;
    ResultWord answer = 0;
    whileItAnswers([&] { answer = host->driver.Send(message::NextPage, 1, &paper); },
                   [&] { host->driver.Send(message::Flush); });
    EXPECT_EQ(ErrorNumber(answer), error::Cancelled);

    constexpr std::chrono::seconds warmUp(5);
    scanner->Behave({.warmUp = warmUp});
    const auto begin = std::chrono::steady_clock::now();
    // The worker has its own copy, since the other function hands the one in `host` to
    // LW1_CloseModule meanwhile.
    whileItAnswers([driver = host->driver] { driver.Send(message::Start); },
                   [&] {
                       host->Get(tag::ScanType);
                       LW1_CloseModule(&host->driver);
                   });
    // Measured with the real clock, and after the worker has ended: neither reading a setting, nor
    // closing, nor the interrupted start may sit out the five seconds.
    EXPECT_LT(std::chrono::steady_clock::now() - begin, warmUp);
    scanner->Behave({});
    EXPECT_THAT(user.messages(), testing::IsEmpty());
}

// The page at hand may be a back, and has told those that take it what it is like.
TEST_F(Stack, TakesSettingsForBothSidesOfTheNextOne) {
    Start();
    Refill("letter*2");
    host->ScanAhead(-1);
    DeliveredPage page;
    LONG paper = NoPageNow;
    ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
    // Moves on to the back of the first sheet and waits until its data is there, so the page at
    // hand is a back when the resolution changes.
    host->driver.Send(message::NextPage, 1, &paper);
    host->driver.Send(message::WaitPageData);
    int told = 0;
    ModuleRecord output, counter{.procedure = [](void*context, UINT, WPARAM, LPARAM) -> ResultWord {
                                     return ++*static_cast<int*>(context), 0;
                                 },
                                 .context = &told};
    // Puts a counter in place of the application's output. Anything the driver sent there while
    // the setting changes would be told to a page whose size is fixed already.
    host->driver.Send(message::GetOutput, 0, &output);
    host->driver.Send(message::SetOutput, reinterpret_cast<WPARAM>(&counter));
    host->Set(tag::XResolution, 200);
    EXPECT_EQ(told, 0);
    // The real output is back before anything else is sent, as `counter` only counts and passes
    // nothing on.
    host->driver.Send(message::SetOutput, reinterpret_cast<WPARAM>(&output));
    host->driver.Send(message::Flush);
    Refill("letter");
    const std::vector<DeliveredPage> pages = host->ScanAll();
    ASSERT_FALSE(pages.empty()) << host->ErrorText(host->end);
    // `page` was scanned at 100 and these at 200, so their widths must differ. Front and back
    // being equally wide shows that the setting has reached both sides.
    EXPECT_NE(pages.front().tags.at(tag::ImageWidth), page.tags.at(tag::ImageWidth));
    EXPECT_EQ(pages.front().tags.at(tag::ImageWidth), pages.back().tags.at(tag::ImageWidth));
}

// Or the user hears that one is missing.
TEST_F(Stack, HasAPageOfEachSideThatEndsEarly) {
    if (sample.hasMakersLibrary) return;
    Start();
    Refill("letter*3");
    // What the three letters give when nothing is missing, as the measure for the short ones.
    const std::size_t sides = Fetch(ways[0]).size();
    for (const std::size_t missing : {1000, 100'000}) {
        scanner->Behave({.missing = missing});
        Refill("letter*3");
        const std::size_t pages = Fetch(ways[0]).size();
        EXPECT_TRUE(pages == sides || host->end != error::NoPage) << missing;
    }
    scanner->Behave({});
}

TEST_F(Stack, EndsThoughASideNeverDoes) {
    Start();
    Refill(sheets);
    scanner->NeverEnd();
    DeliveredPage page;
    const bool endsByItself = host->Scan(page);  // it wanted so many lines, and gets no more
    const int told = sample.hasMakersLibrary ? error::Cancelled : error::ScannerFault;
    EXPECT_TRUE(endsByItself || host->end == told) << host->ErrorText(host->end);
    // Ends what NeverEnd has begun, so that the next stack is an ordinary one.
    scanner->PlugIn();
    Refill(sheets);
    EXPECT_GE(Fetch(ways[0]).size(), 3u) << host->ErrorText(host->end);
}

// However many sheets wait in the feeder meanwhile.
TEST_F(Stack, HasOnePageOfWhatLiesOnTheGlass) {
    Start();
    host->Set(tag::ScanType, Flatbed);
    // Without a glass the setting doesn't stay at Flatbed, and there is nothing to try.
    if (host->Get(tag::ScanType) != Flatbed) return;
    for (const LONG ahead : {-1, 0}) {
        Refill(sheets);
        EXPECT_EQ(Fetch({.name = "", .ahead = ahead}).size(), 1u) << host->ErrorText(host->end);
        // None of the three sheets may be drawn in while the page comes from the glass.
        EXPECT_EQ(scanner->SheetsLeft(), 3u);
    }
    for (int scan = 0; scan < 2; ++scan) {
        DeliveredPage page;
        EXPECT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
        StopOnAnotherThread();  // stops nothing: it was all
    }
}

// The next sheets may have come into the feeder meanwhile.
TEST_F(Stack, FollowsAPageThatCameFromTheGlassByItself) {
    // The second is a bit in what the setting Feeder tells, so it is tested with `&`.
    constexpr LONG automatic = 0, hasGlass = 2;
    Start();
    host->Set(tag::ScanType, automatic);
    if (host->Get(tag::ScanType) != automatic || !(host->Get(tag::Feeder) & hasGlass)) return;
    ::Refill(*scanner, "");
    DeliveredPage page;
    // The feeder is empty, so this page comes from the glass, and there is no next one. Behind the
    // second page from the glass there are sheets again, and ScanNext has to find them.
    ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
    EXPECT_FALSE(host->ScanNext(page));
    ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
    Refill(sheets);
    EXPECT_TRUE(host->ScanNext(page)) << host->ErrorText(host->end);
}

// Scanners mirror what goes by under them, and that may be the page's side.
TEST_F(Stack, IsMirroredFromLeftToRightWhicheverEdgeGoesFirst) {
    const std::string& setting = sample.mirror;
    if (setting.empty()) return;
    Start();
    host->Set(tag::ScanType, Duplex);
    for (const LONG edge : {1, 2, 3, 4}) {
        host->Set(tag::ScanOrientation, edge);
        std::array<std::vector<DeliveredPage>, 2> pages;
        for (const char* mirrors : {"0", "1"}) {
            // The setting is given once without a side and once for each side, so that both are
            // mirrored alike whichever of them the driver reads.
            host->Load({{setting, mirrors}, {setting + "(1)", mirrors}, {setting + "(-1)", mirrors}});
            Refill("letter");
            pages[*mirrors - '0'] = host->ScanAll();
        }
        ASSERT_EQ(pages[0].size(), 2u) << host->ErrorText(host->end);
        ASSERT_EQ(pages[1].size(), 2u) << host->ErrorText(host->end);
        for (const int side : {0, 1}) {
            std::vector<std::uint8_t> mirrored = pages[1][side].data;
            const auto width = pages[1][side].tags.at(tag::ImageWidth);
            // In grey a pixel is one byte, so a row has as many bytes as the page is wide. Turning
            // each row round, and leaving the rows in their order, undoes a mirroring from left to
            // right and no other.
            for (auto row = mirrored.begin(); row < mirrored.end(); row += width)
                std::reverse(row, row + width);
            EXPECT_TRUE(mirrored == pages[0][side].data) << "edge " << edge << (side ? ", back" : ", front");
        }
    }
}

// What an application sets between two pages is for both sides of the next sheets.
TEST_F(Stack, LeavesBothSidesSelectedBehindEachPage) {
    Start();
    for (const LONG ahead : {-1, 0}) {
        Refill(sheets);
        host->ScanAhead(ahead);
        DeliveredPage page;
        // 0 stands for both sides. The page just fetched has a side of its own, and if that stayed
        // selected, the next setting would reach only this side.
        for (bool isThere = host->Scan(page); isThere; isThere = host->ScanNext(page))
            EXPECT_EQ(host->Get(tag::Window), 0) << Describe(page);
    }
}

// Nobody loses the foot of a letter because the scanner's maker lives elsewhere.
TEST_F(Stack, IsOfThePaperThatTheUsersCountryHas) {
    const auto pageSize = [&] {
        char text[100] = "";
        host->driver.Send(message::GetText, TagParameter(tag::PageSize, sizeof text), text);
        return std::string(text);
    };
    Start();
    const char *const usual = "A4 - 210 x 297 mm", *const letter = "Letter - 8.5 x 11 in";
    // Tries whether the driver has A4 at all. Where it doesn't keep this text, or is made for
    // cheques, the user's country makes no difference here.
    host->Set(tag::PageSize, usual);
    if (sample.scansCheques || pageSize() != usual) return;
    for (const auto& [language, size] : std::map<const char*, const char*>{
             {"de_DE", usual}, {"en_GB", usual}, {"en_US", letter}, {"es_US", letter}, {"fr_CA", letter}}) {
        // The size that an earlier start has kept must go, so that this one chooses by the
        // language, which has to be set before Start.
        WritePrivateProfileString(driverName.c_str(), "DefaultPageSize", nullptr, "setscan.ini");
        setenv("SCANNING_LANGUAGE", language, 1);
        Start();
        EXPECT_EQ(pageSize(), size) << language;
    }
    unsetenv("SCANNING_LANGUAGE");
}

// What an application has saved of one setting comes back, also where that shows others.
TEST_F(Stack, SettingsComeBackOneByOne) {
    Start();
    LONG count = 0;
    host->driver.Send(message::GetCount, 0, &count);
    std::vector<LONG> lost;
    // Asked for with tag 0, the driver gives the number of the setting at place i in its list.
    for (LONG i = 0; i < count; ++i) {
        LONG id = 0;
        WORD type = 0, choices = 0;
        char other[256] = "";
        host->driver.Send(message::GetLong, TagParameter(0, i), &id);
        host->driver.Send(message::GetType, id, &type);
        host->driver.Send(message::GetChoiceCount, id, &choices);
        constexpr int sheetsOfScanner = 1847;
        // Left out are free texts, which have no choices to try, the address of the Yield
        // function, and a count that isn't for an application to set.
        if (type == TypeAscii || id == tag::YieldProcedure || id == sheetsOfScanner) continue;
        const auto shown = [&] {
            char text[256] = "";
            host->driver.Send(message::GetText, TagParameter(id, sizeof text), text);
            return std::string(text);
        };
        const std::string value = shown();
        // The last choice and then the first: where these differ, at least one of them isn't the
        // present value, so that there is something to bring back.
        for (const int item : {choices - 1, 0}) {
            host->driver.Send(message::SaveTagValues, id);
            host->driver.Send(message::GetChoiceText, TagParameter(id, item), other);
            host->Set(id, other);
            host->driver.Send(message::RestoreTagValues, id);
            // A setting that fails with both choices is named once.
            if (shown() != value && (lost.empty() || lost.back() != id)) lost.push_back(id);
        }
    }
    EXPECT_THAT(lost, testing::IsEmpty());
}

// Programs keep the texts of values. Whoever they run for may read another language.
TEST_F(Stack, SettingsAreKnownByTheirNamesInOtherLanguages) {
    Start();
    const LANGID before = LW1_GetLanguageId(), english = 1033, german = 1031;
    const auto textOf = [&](int id, int item) {
        char text[256] = "";
        host->driver.Send(message::GetChoiceText, TagParameter(id, item), text);
        return std::string(text);
    };
    LONG count = 0;
    host->driver.Send(message::GetCount, 0, &count);
    std::vector<std::string> lost;
    for (LONG i = 0; i < count; ++i) {
        LONG id = 0;
        WORD type = 0, choices = 0;
        host->driver.Send(message::GetLong, TagParameter(0, i), &id);
        host->driver.Send(message::GetType, id, &type);
        host->driver.Send(message::GetChoiceCount, id, &choices);
        if (type != TypeLong || choices < 2 || choices > 20) continue;
        // The text was kept in the first language and is read by a program that runs in the
        // second; then the other way round.
        for (const auto& [theirs, ours] : {std::pair(german, english), {english, german}}) {
            LW1_SetLanguageId(theirs);
            std::vector<std::string> texts;
            // All texts are fetched before the inner loop changes the language.
            for (int item = 0; item < choices; ++item) texts.push_back(textOf(id, item));
            for (int item = 0; item < choices; ++item) {
                const bool isNumber = texts[item].find_first_not_of("-.0123456789") == std::string::npos;
                // Numbers look the same in both languages, and a text that two choices share can't
                // tell which of them is meant.
                if (isNumber || std::ranges::count(texts, texts[item]) > 1) continue;
                LONG value = 0;
                LW1_SetLanguageId(ours);
                host->driver.Send(message::SaveTagValues, id);
                // The value behind the choice doesn't depend on the language, so it shows whether
                // the foreign text has led to the right one.
                host->driver.Send(message::GetChoiceLong, TagParameter(id, item), &value);
                const ResultWord result = host->driver.Send(message::SetText, id, texts[item].c_str());
                if (result < 0 || host->Get(id) != value)
                    lost.push_back(std::to_string(id) + "=" + texts[item]);
                host->driver.Send(message::RestoreTagValues, id);
            }
        }
    }
    // The language holds for the whole program, so the tests that follow need the old one back.
    LW1_SetLanguageId(before);
    EXPECT_THAT(lost, testing::IsEmpty());
}

// The glass may hold less of it.
TEST_F(Stack, HasWholePagesOfASizeThatWasChosenForTheGlass) {
    Start();
    host->SetKind(sim::ImageKind::Lineart);
    WORD sizes = 0;
    host->driver.Send(message::GetChoiceCount, tag::PageSize, &sizes);
    for (int item = 0; item < sizes; ++item) {
        char size[256] = "";
        host->driver.Send(message::GetChoiceText, TagParameter(tag::PageSize, item), size);
        host->Set(tag::ScanType, Flatbed);
        host->Set(tag::PageSize, size);
        // The size was chosen for the glass, which may have cut it short. Choosing it again for
        // the feeder gives its full length, and the two must be equal.
        host->Set(tag::ScanType, Front);
        const LONG length = host->Get(tag::ImageLength);
        host->Set(tag::PageSize, size);
        EXPECT_EQ(length, host->Get(tag::ImageLength)) << size;
    }
}

// Two sheets that went in together are taken out and scanned once more: of neither is half a sheet delivered.
TEST_F(Stack, HasBothSidesOfASheetOrNone) {
    if (sample.hasMakersLibrary) return;  // which hands over each side as soon as it has it
    Start();
    constexpr int detects = 5048, byThickness = 5318, stops = 5422;
    for (const int setting : {detects, byThickness, stops}) host->Set(setting, 1);
    host->Set(tag::ScanType, Duplex);
    for (const LONG ahead : {-1, 0}) {
        host->ScanAhead(ahead);
        Refill("letter*4");
        scanner->FailPage(2, sim::Trouble::DoubleFeed);
        const std::size_t sides = host->ScanAll().size();
        // The trouble comes with the second of four sheets. Either the scan ends with the 2 sides
        // of the first sheet, or the sheets go in again and all 8 come; 3, say, would be half a
        // sheet.
        EXPECT_TRUE(sides == 2 || sides == 8) << sides << ", " << ahead << ": " << host->ErrorText(host->end);
    }
}

// A program that takes black and white alone says so, and the user has seen nothing else.
TEST_F(Stack, IsOfTheKindThatTheDialogHasShown) {
    Start();
    for (const sim::ImageKind kind : {sim::ImageKind::Grey, sim::ImageKind::Colour}) {
        host->SetKind(kind);
        user.onDialog([](HWND dialog) { ClickControl(GetDlgItem(dialog, IDOK)); });
        EXPECT_EQ(host->driver.Send(message::ShowSetupDialog, 0, DialogBitonalOnly), 0);
        // Black and white is one sample of one bit. OK has to set this although the application
        // had chosen grey or colour before.
        EXPECT_EQ(host->Get(tag::SamplesPerPixel), 1);
        EXPECT_EQ(host->Get(tag::BitsPerSample), 1);
    }
}

// The first number in the line: "No 12" gives 12. The line must have a digit.
int NumberIn(const std::string& line) {
    return std::atoi(line.c_str() + line.find_first_of("0123456789"));
}

// The tests of what is printed on the sheets. The scanner keeps all printed lines of the suite, so
// each test notes their count first and looks only at what came after.
class Numbers : public Stack {
  protected:
    static constexpr int imprint = 1411, start = 1412, anewInEachStack = 5370;

    // False: this one has no imprinter, or doesn't say how to try it.
    bool Begin() {
        Start();
        // The driver answers a question about a setting that it doesn't have with an error.
        if (host->driver.Send(message::GetCount, imprint) < 0) return false;
        if (!sample.imprint || sample.imprinted.empty()) {
            // Fails rather than returning quietly, as an imprinter that nobody tries would look
            // like one that works.
            ADD_FAILURE()
                << "Add to string 127 a text that counts the sheets, and the settings that switch "
                   "it on and have it: \"|Imprint=No #|ImprintSettings=ImprinterEnabled ImprinterString\"";
            return false;
        }
        SetUp(*host);
        return true;
    }
    // For any application, as a test may have a second one open. It isn't the SetUp of the test
    // framework, which has no parameter.
    static void SetUp(Application& application) {
        application.Set(imprint, sample.imprint.value_or("").c_str());
        application.Set(anewInEachStack, LONG{0});
    }
    // Scans two cheques and gives the numbers of the lines that were printed meanwhile. Numbers on
    // sheets of earlier scans aren't among them.
    std::vector<int> Print(Application& application) {
        const std::size_t before = scanner->Printed().size();
        SetUp(application);
        Refill("cheque*2");
        application.ScanAll();
        std::vector<int> numbers;
        const std::vector<std::string> lines = scanner->Printed();
        for (std::size_t i = before; i < lines.size(); ++i) numbers.push_back(NumberIn(lines[i]));
        return numbers;
    }
};

// A number that has been printed never comes back: it belongs to the scanner, whoever scans, and with which settings.
TEST_F(Numbers, GoOnWhateverHappensToTheSettings) {
    constexpr char file[] = "C:\\saved.ini";
    const struct {
        const char* what;
        std::function<void()> happens;
    } cases[] = {
        {"nothing", [] {}},
        {"the defaults are wanted back", [&] { host->driver.Send(message::ResetTags); }},
        {"older settings are taken back", [&] { host->driver.Send(message::ReadSettings, 0, file); }},
        {"a scan is stopped in the middle of a page",
         [&] {
             Refill("cheque*4");
             host->ScanAhead(0);
             // Reads no more than 1000 bytes of the page, so Flush comes in the middle of it,
             // while the other sheets may be on their way already.
             host->most = 1000;
             DeliveredPage page;
             host->Scan(page);
             host->driver.Send(message::Flush);
             host->ScanAhead(-1);
             host->most = SIZE_MAX;
         }},
        {"another program scans, or finds the scanner in use, and both save their settings",
         [&] {
             Application other;
             if (other.result == 0) {
                 EXPECT_EQ(Print(other).size(), 2u);
             }
             // The other one writes first and then this one, whose settings are older. Neither may
             // put an old number back.
             other.driver.Send(message::WriteSettings);
             host->driver.Send(message::WriteSettings);
         }},
        {"another program begins", [&] { Start(); }},
    };
    if (!Begin() || sample.countsAnew) return;
    // Saved before anything is printed, so that reading it later brings back settings from before
    // these numbers.
    host->driver.Send(message::WriteSettings, 0, file);
    Print(*host);
    ASSERT_FALSE(scanner->Printed().empty()) << "The simulated scanner has printed nothing.";
    for (const auto& [what, happens] : cases) {
        happens();
        // Looked up after `happens`, as some of the cases print sheets themselves.
        const int last = NumberIn(scanner->Printed().back());
        // If the last number was 12, the two sheets need at least 13 and 14. Gaps are allowed, but
        // no number may come back.
        EXPECT_THAT(Print(*host), testing::ElementsAre(testing::Gt(last), testing::Gt(last + 1))) << what;
    }
}

// Whoever has switched it on, and uses up no number.
TEST_F(Numbers, StandOnNoSheetWithoutAText) {
    if (!Begin()) return;
    const LONG next = host->Get(start);
    const std::size_t before = scanner->Printed().size();
    // A settings file with the imprinter switched on and an empty text. Reading it replaces the
    // text that Begin has set.
    WritePrivateProfileString("blank", sample.imprinter.c_str(), "1", "C:\\blank.ini");
    WritePrivateProfileString("blank", sample.imprinted.c_str(), "", "C:\\blank.ini");
    host->driver.Send(message::ReadSettings, reinterpret_cast<WPARAM>("blank"), "C:\\blank.ini");
    Refill("cheque*2");
    EXPECT_EQ(host->ScanAll().size(), 4u) << host->ErrorText(host->end);
    const std::vector<std::string> lines = scanner->Printed();
    for (std::size_t i = before; i < lines.size(); ++i)
        EXPECT_EQ(lines[i].find_first_not_of(' '), std::string::npos) << lines[i];
    EXPECT_EQ(host->Get(start), next);
}

// Or somebody hears of it before there are more of them.
TEST_F(Numbers, ThatCantBeKeptAreTold) {
    if (!Begin() || sample.countsAnew) return;
    host->ScanAhead(-1);
    for (const bool beginsAnew : {false, true}) {
        Refill("cheque*4");
        std::optional<FullDisk> disk(std::in_place);
        // The first sheet may still come with its two sides. Its number can't be kept, so no
        // second sheet may follow.
        EXPECT_LE(host->ScanAll().size(), 2u);
        EXPECT_EQ(host->end, error::WriteFailed) << host->ErrorText(host->end);
        EXPECT_EQ(host->ScanAll().size(), 0u) << "The number of the last sheet is still not kept.";
        disk.reset();
        ASSERT_FALSE(scanner->Printed().empty()) << "The simulated scanner has printed nothing.";
        const int last = NumberIn(scanner->Printed().back());
        // In the second round the driver begins anew before the number is on disk; it must still
        // remember it.
        if (beginsAnew) host->driver.Send(message::Start);
        EXPECT_THAT(Print(*host), testing::ElementsAre(testing::Gt(last), testing::Gt(last + 1)))
            << beginsAnew << host->ErrorText(host->end);
    }
}

// The sheet at hand, and one that was fed ahead, may have their numbers already.
TEST_F(Numbers, StandOnOneSheetWhateverGoesWrong) {
    if (!Begin() || sample.countsAnew) return;
    constexpr int detects = 5048, byThickness = 5318, stops = 5422;
    for (const int setting : {detects, byThickness, stops}) host->Set(setting, 1);
    // Makes the scanner hear the commands of an ordinary scan with print, which are then refused
    // one by one, and puts two lines there to compare the first new one with.
    Print(*host);
    const std::vector<int> heard = scanner->Received();
    const std::set<int> commands(heard.begin(), heard.end());

    struct Fault {
        std::string name;
        std::function<void()> happens;
    };
    std::vector<Fault> faults = {
        {"a jam", [] { scanner->FailPage(2, sim::Trouble::Jam); }},
        {"two sheets at once", [] { scanner->FailPage(2, sim::Trouble::DoubleFeed); }},
        {"a pulled cable", [] { scanner->UnplugAfter(50'000); }},
    };
    const sim::Sense busy{2, 4, 1};
    for (const int command : commands)
        for (const int behind : {0, 2, 5})
            faults.push_back(
                {"command " + std::to_string(command) + " refused behind " + std::to_string(behind),
                 [=] { scanner->AnswerWith(command, busy, 1, behind); }});

    for (const LONG ahead : {-1, 0}) {
        host->ScanAhead(ahead);
        for (const auto& [name, happens] : faults) {
            const std::size_t before = scanner->Printed().size();
            Refill("cheque*3");
            happens();
            host->ScanAll();
            scanner->PlugIn();
            // Takes back each refusal that hasn't struck, or it would hit the scan below, which
            // has to go well.
            for (const int command : commands) scanner->AnswerWith(command, busy, 0);
            Print(*host);
            const std::vector<std::string> lines = scanner->Printed();
            EXPECT_GE(lines.size(), before + 2) << name;
            // The first new line is compared with the last one before the fault, so the numbers
            // have to rise across it, and on into the two sheets of Print.
            for (std::size_t i = before; i < lines.size(); ++i)
                EXPECT_GT(NumberIn(lines[i]), NumberIn(lines[i - 1])) << name << (ahead ? "" : ", ahead");
        }
    }
}

// No two sheets have one number, and the next program goes on where the last one ended. Some imprinters begin anew with each
// stack, but for no other reason.
TEST_F(Numbers, Count) {
    std::vector<int> numbers, expected;
    int next = -1;
    for (int program = 1; program <= 2; ++program) {
        if (!Begin()) return;
        for (const LONG ahead : {-1, 0, 3}) {
            const std::size_t before = scanner->Printed().size();
            Refill("cheque*4");
            Fetch({.name = "", .ahead = ahead});
            const std::vector<std::string> lines = scanner->Printed();
            ASSERT_EQ(lines.size(), before + 4) << ahead;
            for (std::size_t i = before; i < lines.size(); ++i) numbers.push_back(NumberIn(lines[i]));
            // The first stack tells where the count begins, and from there it has to go on without
            // a gap through all stacks of both programs. Where the imprinter begins anew, each
            // stack starts again from that first number.
            if (next < 0 || sample.countsAnew) next = numbers.front();
            for (int sheet = 0; sheet < 4; ++sheet) expected.push_back(next++);
        }
    }
    EXPECT_EQ(numbers, expected);

    // A new number while the first sheet is fed, or behind it, counts from the next one on that hasn't been scanned yet.
    for (const LONG ahead : {-1, 0}) {
        for (const bool isEarly : {true, false}) {
            const std::size_t before = scanner->Printed().size();
            // 691, 690, 701 and 700 in this order: a number left over from the round before can't
            // be taken for the one wanted.
            const LONG wanted = 700 + 10 * ahead + isEarly;
            const auto setNumber = [&](DriverHost& application) {
                application.Set(start, wanted);
                return 0;
            };
            host->ScanAhead(ahead);
            Refill("cheque*3");
            if (isEarly) host->whileWaiting = setNumber;
            DeliveredPage page;
            // The front and back of the first sheet, so that a late number is set when this sheet
            // is through.
            for (int side = 0; side < 2; ++side) ASSERT_TRUE(side ? host->ScanNext(page) : host->Scan(page));
            if (!isEarly) setNumber(*host);
            while (host->ScanNext(page)) {
            }
            // One more sheet in a stack of its own, which makes four lines in each round.
            Refill("cheque");
            Fetch({.name = ""});
            const std::vector<std::string> lines = scanner->Printed();
            ASSERT_EQ(lines.size(), before + 4) << ahead;
            // Page by page the first sheet has its number already, so the second line, at index 1,
            // has the new one. Ahead, all three may have been fed, and it is the sheet put in
            // afterwards, at index 3.
            EXPECT_EQ(NumberIn(lines[before + (ahead ? 1 : 3)]), wanted) << (isEarly ? "early" : "late");
        }
    }
}

}  // namespace

int main(int count, char** arguments) {
    // Takes the options of the test framework out of the arguments, so that only the driver's name
    // may be left.
    testing::InitGoogleMock(&count, arguments);
    if (count != 2) {
        std::fputs("stack_test DRIVER\n", stderr);
        return 2;
    }
    driverName = arguments[1];
    return RUN_ALL_TESTS();
}
