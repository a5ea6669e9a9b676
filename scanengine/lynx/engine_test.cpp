// The scan engine as capture applications meet it: created by name, spoken to through its interface.
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <tiffio.h>
#include <unistd.h>
#include <zbar.h>

#include <csignal>
#include <filesystem>
#include <set>
#include <thread>

#include "drivers/sparrow/resource.h"
#include "platform/com/error_info.h"
#include "platform/com/events.h"
#include "platform/com/objects.h"
#include "platform/controls/controls.h"
#include "platform/system/debug.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/sync.h"
#include "platform/system/text.h"
#include "platform/system/threads.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"
#include "runtime/resource.h"
#include "scanengine/interfaces.h"
#include "sim/simulator.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// A directory is listed in no fixed order, so the names are sorted here. Whatever lies in the
// folder counts, also a half-written file, so comparing this number with that of the pages finds
// leftovers.
std::vector<std::string> FilesIn(const std::string& folder) {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(LinuxPath(folder)))
        names.push_back(entry.path());
    std::ranges::sort(names);
    return names;
}

// Black and white rows as grey pixels; empty for a file that isn't a whole page.
struct Picture {
    explicit Picture(const std::string& fileName) {
        // If the file can't be opened, width and height stay 0. If its image can't be read, the
        // size is known but pixels stays empty, and that is what the tests look at.
        const std::unique_ptr<TIFF, decltype(&TIFFClose)> file(TIFFOpen(LinuxPath(fileName).c_str(), "r"),
                                                               TIFFClose);
        if (!file) return;
        TIFFGetField(file.get(), TIFFTAG_IMAGEWIDTH, &width);
        TIFFGetField(file.get(), TIFFTAG_IMAGELENGTH, &height);
        std::vector<std::uint32_t> colors(std::size_t{width} * height);
        // The last argument makes libtiff stop at the first error, so a page that was cut short
        // counts as unreadable.
        if (!TIFFReadRGBAImageOriented(file.get(), width, height, colors.data(), ORIENTATION_TOPLEFT, 1))
            return;
        for (const std::uint32_t color : colors) pixels.push_back(static_cast<std::uint8_t>(TIFFGetG(color)));
    }
    // Looks at the first 600 rows only and takes them as 8-bit grey, so the picture must have at
    // least that many. The first symbol found is the answer; a side without one, such as a blank
    // back, gives an empty text.
    std::string Barcode() const {
        constexpr std::uint32_t top = 600;  // where the sample pages have it
        zbar::ImageScanner scanner;
        zbar::Image image(width, top, "Y800", pixels.data(), std::size_t{width} * top);
        scanner.scan(image);
        return image.symbol_begin() == image.symbol_end() ? "" : image.symbol_begin()->get_data();
    }
    std::uint32_t width = 0, height = 0;
    std::vector<std::uint8_t> pixels;
};

// Runs the result through Check to get the words that belong to it. Success gives an empty text,
// so a comparison with that shows the words of the fault when it fails.
std::string FailureOf(HRESULT result) {
    try {
        Check(result);
    } catch (const ComError& error) {
        return error.Message();
    }
    return "";
}

// An application with one control and one folder for its pages.
struct Application {
    // The count goes on through the whole run, so two applications of one name get folders of
    // their own, as C:\fault7 and C:\fault8.
    explicit Application(const std::string& name) : folder("C:\\" + name + std::to_string(++count)) {
        CreateDirectory(folder.c_str(), nullptr);
        EXPECT_EQ(CreateObject("lynx.WkEngine", engine), S_OK);
        engine->put_OutputDirectory(BStr(folder));
        // The listener keeps a pointer to this object, so an Application must stay where it was
        // built for as long as it is connected.
        events = EventConnection(engine.Get(), engineEvents,
                                 MakeListener(engineEvents, [this](DISPID event, auto given) {
                                     Hear(static_cast<EngineEvent>(event), given);
                                 }));
    }
    // ScanError brings its words and its code, PageReady the page object. onPage is called last,
    // when the page is already in pages, because the tests stop, change or release the control
    // from it.
    void Hear(EngineEvent event, std::span<const Variant> arguments) {
        heard.push_back(event);
        if (event == ScanError) {
            error = arguments[0].Text();
            errorCode = arguments[1].Number();
        }
        if (event == ScanEnds) ++ends;
        if (event != PageReady) return;
        BStr name;
        arguments[0].Object<IWkPage>()->get_FileName(name.Out());
        pages.push_back(name.Text());
        if (onPage) onPage();
    }

    void Scan() {
        // What the last scan left would otherwise count for this one: with ends still at 1,
        // WaitForEnd would return at once.
        ends = 0;
        pages.clear();
        heard.clear();
        error.clear();
        ASSERT_EQ(engine->Scan(nullptr, nullptr), S_OK);
    }
    void ScanToTheEnd() {
        Scan();
        WaitForEnd();
    }
    // However busy the computer is, there is always a next event.
    void WaitForEnd() {
        while (ends == 0) {
            // The minute is counted anew from each event, so a long stack may take its time as
            // long as something arrives. The wait below ends after 20 milliseconds even without a
            // message, so that the deadline is looked at.
            const Deadline deadline(60'000);
            for (const std::size_t before = heard.size(); heard.size() == before; RunWaitingMessages()) {
                ASSERT_FALSE(deadline.Passed()) << "the scan hangs";
                MsgWaitForMultipleObjects(0, nullptr, FALSE, 20, QS_ALLINPUT);
            }
        }
    }

    Variant Get(const char* name) {
        Variant value;
        EXPECT_EQ(engine->GetProperty(BStr(name), value.Out()), S_OK) << name;
        return value;
    }
    void Set(const char* name, const Variant& value) {
        EXPECT_EQ(FailureOf(engine->SetProperty(BStr(name), value)), "") << name;
    }

    inline static int count = 0;
    const std::string folder;
    std::vector<EngineEvent> heard;
    std::vector<std::string> pages;
    std::string error;
    HRESULT errorCode = 0;
    int ends = 0;
    std::function<void()> onPage;
    ComPtr<IWkEngine> engine;  // goes first, behind its events: a last one may be on its way
    EventConnection events;
};

class Engine : public testing::Test {
  protected:
    // Registers the engine and the page objects, then adds two scanners that the tests share. The
    // second stays unplugged until a test asks for it.
    static void SetUpTestSuite() {
        for (const char* module : {"lynx", "wkfiles"}) {
            ASSERT_EQ(FindExport<HRESULT()>(LoadLibrary(module), "DllRegisterServer")(), S_OK);
        }
        scanner = sim::AddScanner("TS-20", {{"Connection", "SCSI 2"}, {"Product", "TS-20"}});
        other = sim::AddScanner("TS-30", {{"Connection", "SCSI 3"}, {"Product", "TS-30"}, {"Flatbed", "1"}});
        other->Unplug();
    }
    // A test may leave its scanner unplugged, with paper in it, or another driver chosen. What it
    // writes into setscan.ini isn't undone here.
    void SetUp() override {
        UseDriver("TESTDRIVER");
        scanner->TakePaperOut();
        scanner->PlugIn();
    }
    // By hand, so it takes a moment in which the driver forgets that there was none.
    static void PutPaper(const std::string& stack) {
        testclock::Advance(300);
        scanner->TakePaperOut();
        scanner->PutPaper(stack);
    }
    static void UseDriver(const char* name) {
        WriteRegistryText(HKEY_CURRENT_USER, "Software\\Orrinlatt\\OSKA", "Scanner", name);
    }
    // A fault is behind it: the same control scans on.
    static void ExpectTheNextScanToWork(Application& application) {
        scanner->PlugIn();
        PutPaper("letter*2");
        application.ScanToTheEnd();
        EXPECT_EQ(application.error, "");
        EXPECT_GE(application.pages.size(), 2u);
        for (const std::string& file : FilesIn(application.folder))
            EXPECT_FALSE(Picture(file).pixels.empty()) << file;
    }

    inline static std::shared_ptr<sim::Scanner> scanner, other;
    // Built before the test's body begins and gone after it has ended, so COM is there for as long
    // as the controls that the test makes.
    const ApartmentScope apartment;
    ModalScript user;
};

// --- Batches ---

// Whoever registers type libraries by their files writes what the control does.
TEST_F(Engine, HoldsItsTypeLibrary) {
    ComPtr<ITypeLib> library;
    const std::string module = ModulePath(GetModuleHandle("lynx.dll"));
    ASSERT_EQ(LoadTypeLib(Widen(module).c_str(), library.Out()), S_OK);
    TLIBATTR* attributes = nullptr;
    ASSERT_EQ(library->GetLibAttr(&attributes), S_OK);
    // The guid has to be read before ReleaseTLibAttr frees the attributes. The help text in the
    // library must be the one registered under this key.
    const std::string key = "TypeLib\\" + GuidText(attributes->guid) + "\\1.0";
    library->ReleaseTLibAttr(attributes);
    BStr name, help;
    library->GetDocumentation(-1, name.Out(), help.Out(), nullptr, nullptr);
    EXPECT_EQ(name.Text(), "LYNXLib");
    EXPECT_EQ(ReadRegistryText(HKEY_CLASSES_ROOT, key.c_str(), ""), help.Text());
}

// Fifty sheets numbered 100 to 149 give a hundred sides, fronts and backs in turn. Page 6 has to
// show 100 + 6 / 2 = 103, and page 7, its back, no code at all. A hundred files in the folder show
// that nothing was left beside the pages.
TEST_F(Engine, DeliversAHundredSidesInOrder) {
    Application application("batch");
    std::string stack;
    for (int sheet = 100; sheet < 150; ++sheet)
        stack += (stack.empty() ? "barcode:" : ", barcode:") + std::to_string(sheet);
    PutPaper(stack);
    application.Set("PAPERSOURCE", "Feeder(Duplex)");
    application.ScanToTheEnd();
    EXPECT_EQ(application.error, "");
    ASSERT_EQ(application.pages.size(), 100u);
    EXPECT_EQ(application.heard.front(), ScanBegins);
    EXPECT_EQ(application.heard.back(), ScanEnds);
    for (int page = 0; page < 100; ++page) {
        const std::string code = Picture(application.pages[page]).Barcode();
        EXPECT_EQ(code, page % 2 ? "" : std::to_string(100 + page / 2)) << page;
    }
    EXPECT_EQ(FilesIn(application.folder).size(), 100u);
    // The scanner keeps the paper that was chosen, so the next tests would scan both sides.
    application.Set("PAPERSOURCE", "Feeder");
}

TEST_F(Engine, TwoControlsWorkSideBySide) {
    Application scans("scans"), images("images");
    PutPaper("letter*5");
    scans.ScanToTheEnd();  // keeps its scanner from here on
    // The control in images hasn't used a scanner yet and finds this driver in ShowSetup below,
    // while scans keeps the one it has.
    UseDriver("SPARROW");  // delivers files, here those pages
    user.onDialog([&](HWND dialog) {
        std::string files;
        for (const std::string& page : scans.pages) files += (files.empty() ? "" : ";") + page;
        user.chooseFile(files);
        ClickControl(GetDlgItem(dialog, ADD_FILES));
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    ASSERT_EQ(images.engine->ShowSetup(ScannerSettings), S_OK);
    PutPaper("letter*5");
    // Both scans run at once. While the wait is for images, the same message loop also brings the
    // events of scans, whose end may be past by the time it is waited for; WaitForEnd then returns
    // at once.
    scans.Scan();
    images.ScanToTheEnd();
    scans.WaitForEnd();
    EXPECT_EQ(scans.error, "");
    EXPECT_EQ(scans.pages.size(), 5u);
    EXPECT_EQ(images.error, "");
    EXPECT_EQ(images.pages.size(), 5u);
}

// A drawing with few colours that lies on its side.
TEST_F(Engine, StoresImagesUprightAndInTheirColours) {
    constexpr std::uint32_t width = 300, height = 200;
    CreateDirectory("C:\\Drawings", nullptr);
    TIFF* drawing = TIFFOpen(LinuxPath("C:\\Drawings\\1.tif").c_str(), "w");
    TIFFSetField(drawing, TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(drawing, TIFFTAG_IMAGELENGTH, height);
    TIFFSetField(drawing, TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(drawing, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_PALETTE);
    TIFFSetField(drawing, TIFFTAG_ORIENTATION, ORIENTATION_RIGHTTOP);
    std::vector<std::uint16_t> greens(256);
    // A colour table holds 16-bit values, so a grey stands in the upper byte: entry 199 becomes
    // 0xC700 and is read back as 199. The same table serves red, green and blue.
    for (std::size_t color = 0; color < greens.size(); ++color)
        greens[color] = static_cast<std::uint16_t>(color << 8);
    TIFFSetField(drawing, TIFFTAG_COLORMAP, greens.data(), greens.data(), greens.data());
    std::vector<std::uint8_t> row(width);
    for (std::uint32_t y = 0; y < height; ++y) {
        std::ranges::fill(row, static_cast<std::uint8_t>(y));
        TIFFWriteScanline(drawing, row.data(), y, 0);
    }
    TIFFClose(drawing);
    UseDriver("SPARROW");
    WritePrivateProfileString("SPARROW", "Tag 1813", "0", "setscan.ini");
    WritePrivateProfileString("SPARROW", "Tag 1814", "C:\\Drawings", "setscan.ini");

    Application application("drawings");
    application.ScanToTheEnd();
    EXPECT_EQ(application.error, "");
    ASSERT_EQ(application.pages.size(), 1u);
    const Picture page(application.pages[0]);
    // The rows are numbered by their greys, so a pixel tells where it came from. Turned upright
    // the page is 200 wide and 300 high, with row 199 at the top left and row 0 at the top right.
    ASSERT_EQ(std::pair(page.width, page.height), std::pair(height, width));
    EXPECT_EQ(page.pixels[0], height - 1);  // its first row is the right edge now
    EXPECT_EQ(page.pixels[height - 1], 0);
    ComPtr<IWkPage> object;
    ASSERT_EQ(CreateObject("WkFiles.WkPage", object), S_OK);
    ASSERT_EQ(object->Load(BStr(application.pages[0])), S_OK);
    LONG bits = 0;
    object->get_BitsPerPixel(&bits);
    EXPECT_EQ(bits, 24);
    // libtiff writes its complaints to stderr unless it is told otherwise, so the attempt to load
    // a missing file is watched for output.
    testing::internal::CaptureStderr();
    EXPECT_EQ(object->Load(BStr("C:\\none.tif")), E_FAIL);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "") << "which is the application's";
}

TEST_F(Engine, ScansOnBehindSeparatorsThatAreLeftOut) {
    constexpr char settings[] = "setscan.ini", section[] = "testdriver-TS-20";
    for (const char* way : {"2", "5"}) {  // known before the page, or broken off in it
        WritePrivateProfileString(section, "DetectJobSep", way, settings);
        Application application("separators");
        // Four sheets go in and three pages must come: the separator gives none, and the two
        // letters behind it are still scanned.
        PutPaper("letter, patch:T, letter*2");
        application.ScanToTheEnd();
        EXPECT_EQ(application.error, "") << way;
        EXPECT_EQ(application.pages.size(), 3u) << way;
    }
    WritePrivateProfileString(section, "DetectJobSep", nullptr, settings);
}

TEST_F(Engine, StopLetsThePagesOnTheirWayArrive) {
    Application application("stop");
    PutPaper("letter*500");
    // Stop comes from inside the event of a page, when more sheets may already be under way. Each
    // sheet that has left the feeder must still arrive: with 493 left, 7 pages.
    application.onPage = [&] { application.engine->Stop(); };
    application.ScanToTheEnd();
    EXPECT_EQ(application.error, "");
    const std::size_t scanned = 500 - scanner->SheetsLeft();
    EXPECT_LT(scanned, 500u);
    EXPECT_EQ(application.pages.size(), scanned);
    application.ScanToTheEnd();  // who stops a scan may want the next one at once
    EXPECT_THAT(application.pages, testing::Not(IsEmpty()));
    application.onPage = nullptr;

    PutPaper("letter*5");
    // With an answer half a second late, the Stop after 100 milliseconds comes before the first
    // sheet is drawn. Such a scan must end without an error and with all five sheets in place.
    scanner->AnswerLate(std::chrono::milliseconds(500));  // as while its lamp gets warm
    application.Scan();
    Sleep(100);
    application.engine->Stop();
    application.WaitForEnd();
    EXPECT_EQ(application.error, "");
    EXPECT_EQ(scanner->SheetsLeft(), 5u);
    ExpectTheNextScanToWork(application);
}

TEST_F(Engine, DoesWithoutAnApplicationThatListens) {
    Application application("deaf");
    PutPaper("letter*5");
    application.Scan();
    // The events need this thread's message loop, which stands still here, so the pages can only
    // be seen as files. They are announced once WaitForEnd fetches messages.
    const Deadline deadline(30'000);  // no messages are fetched meanwhile
    while (FilesIn(application.folder).size() < 5 && !deadline.Passed()) Sleep(10);
    EXPECT_EQ(FilesIn(application.folder).size(), 5u);
    EXPECT_THAT(application.pages, IsEmpty());
    application.WaitForEnd();
    EXPECT_EQ(application.pages.size(), 5u);
}

// Lets go of the control between two messages and also from inside its own PageReady event, where
// it has to live until its method returns. Sheets left in the feeder show that the release broke
// the scan off, and what it has written must be whole pages.
TEST_F(Engine, LeavesWholePagesWhenItIsReleasedDuringAScan) {
    for (const bool whileItCalls : {false, true}) {
        Application left("left");
        const auto release = [&] {
            left.events = {};
            left.engine.Reset();
        };
        PutPaper("letter*500");
        if (whileItCalls) left.onPage = release;
        left.Scan();
        while (left.pages.size() < 1) RunWaitingMessages();
        if (!whileItCalls) release();
        EXPECT_GT(scanner->SheetsLeft(), 0u);
        EXPECT_GE(FilesIn(left.folder).size(), 1u);
        for (const std::string& file : FilesIn(left.folder))
            EXPECT_FALSE(Picture(file).pixels.empty()) << file;
        Application next("next");
        ExpectTheNextScanToWork(next);
    }
}

// --- What can go wrong. Each ends the scan with words, leaves no half page, and the next scan works ---

struct Fault {
    const char* name;
    std::function<void(Application&, sim::Scanner&)> happen;
    // Undoes what would last beyond the scan. It is empty where ExpectTheNextScanToWork is enough,
    // which plugs the scanner in and gives it new paper.
    std::function<void(Application&)> mend;
    // A part of the message, or empty where the scan has to end without an error.
    const char* words;
    std::size_t pages;  // that arrive all the same
    HRESULT code = 0;   // for programs; 0: whichever
};

// Stands in for a full disk: a write beyond the limit fails, but only if SIGXFSZ is ignored, as it
// would end the process otherwise. The limit holds for all files of this process until it is
// lifted, and the hard limit stays open so that it can be.
void LimitFiles(rlim_t bytes) {
    std::signal(SIGXFSZ, SIG_IGN);
    const rlimit limit{bytes, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &limit);
}

const Fault faults[] = {
    {"no paper", [](Application&, sim::Scanner& scanner) { scanner.TakePaperOut(); }, {}, "", 0},
    {"jam",
     [](Application&, sim::Scanner& scanner) { scanner.FailPage(3, sim::Trouble::Jam); },
     {},
     "jam",
     2,
     PaperJammed},
    {"scanner unplugged",
     [](Application&, sim::Scanner& scanner) { scanner.UnplugAfter(1'000'000); },
     {},
     "scanner",
     2},
    {"a fault that the driver alone knows",
     [](Application&, sim::Scanner& scanner) {
         scanner.AnswerWith(0x28, {4, 0x44, 0});
     },
     {},
     "\nTESTDRIVER [",
     0},
    {"full disk", [](Application&, sim::Scanner&) { LimitFiles(10'000); },
     [](Application&) { LimitFiles(RLIM_INFINITY); }, "disk is not full", 0, ScannerFailed},
};

TEST_F(Engine, TellsWhatWentWrongAndScansOn) {
    for (const Fault& fault : faults) {
        SCOPED_TRACE(fault.name);
        Application application("fault");
        PutPaper("letter*10");
        fault.happen(application, *scanner);
        application.ScanToTheEnd();
        if (fault.mend) fault.mend(application);
        EXPECT_THAT(application.error, HasSubstr(fault.words));
        // An empty text is part of each message, so the check above says nothing for a fault
        // without words; this one demands that there is no message then.
        EXPECT_EQ(application.error.empty(), fault.words[0] == 0);
        EXPECT_TRUE(fault.code == 0 || fault.code == application.errorCode) << application.errorCode;
        EXPECT_EQ(application.pages.size(), fault.pages);
        // As many files as pages: a half page must be gone, and none that was announced may be
        // missing.
        EXPECT_EQ(FilesIn(application.folder).size(), fault.pages);
        EXPECT_EQ(application.heard.back(), ScanEnds);
        EXPECT_EQ(application.ends, 1);
        ExpectTheNextScanToWork(application);
    }
}

// Whatever ends a stack: it is put in again as the message says.
TEST_F(Engine, SaysWhichSheetsAreMissing) {
    // Plays a user who follows the message: after a break the sheets behind the last page kept are
    // put in again, until all five are there. In the end the sides must be complete, in order, and
    // none twice.
    constexpr int sheets = 5;
    const auto registry = [](const char* from, const char* to) {
        const std::string file = std::getenv("SCANNING_ROOT") + std::string("/registry.txt");
        std::filesystem::rename(file + from, file + to);
    };
    const struct {
        const char* name;
        std::function<void()> happen;  // behind the third page
        std::function<void()> mend;
    } rows[] = {
        {"cable", [] { scanner->UnplugAfter(0); }, [] { scanner->PlugIn(); }},
        {"full disk", [] { LimitFiles(2'000); }, [] { LimitFiles(RLIM_INFINITY); }},
        {"no page objects", [&] { registry("", ".away"); }, [&] { registry(".away", ""); }},
    };
    for (const auto& [name, happen, mend] : rows) {
        SCOPED_TRACE(name);
        Application application("missing");
        application.Set("PAPERSOURCE", "Feeder(Duplex)");
        std::vector<std::string> codes, expected;
        for (int first = 1, attempts = 0; first <= sheets && attempts < 5; ++attempts) {
            std::string stack;
            for (int sheet = first; sheet <= sheets; ++sheet)
                stack += (stack.empty() ? "numbered:" : ", numbered:") + std::to_string(sheet);
            PutPaper(stack);
            // Strikes once, at the third page of the first attempt. Later attempts start from 0,
            // so the count goes to -1 and on and doesn't meet 0 again.
            application.onPage = [&, left = attempts ? 0 : 3]() mutable {
                if (--left == 0) happen();
            };
            application.ScanToTheEnd();
            mend();
            for (const std::string& page : application.pages) codes.push_back(Picture(page).Barcode());
            const std::string last = application.pages.empty() ? "" : FileNameOf(application.pages.back());
            const std::string advice =
                last.empty() ? "Scan the whole stack again." : "The last page kept is " + last;
            if (!application.error.empty()) {
                EXPECT_THAT(application.error, HasSubstr(advice));
            }
            // A code is a side and a number, as B2, so its last digit tells the sheet: after B2
            // the next stack begins with sheet 3. This works up to nine sheets.
            first = codes.empty() ? 1 : codes.back().back() - '0' + 1;
        }
        for (int sheet = 1; sheet <= sheets; ++sheet)
            for (const char* side : {"F", "B"}) expected.push_back(side + std::to_string(sheet));
        EXPECT_EQ(codes, expected);
        EXPECT_EQ(FilesIn(application.folder).size(), codes.size());
        application.Set("PAPERSOURCE", "Feeder");
    }
}

// Where blank sides are left out, backs come though only fronts are asked for.
TEST_F(Engine, KeepsWholeSheetsAlsoWithoutBlankSides) {
    constexpr char settings[] = "setscan.ini";
    const auto brisca = sim::AddScanner("VM-46", {{"Profile", "brisca"}, {"Connection", "SCSI 4"}});
    WritePrivateProfileString("plover", "Model", "Brisca VM-46", settings);
    WritePrivateProfileString("plover", "Connection", "SCSI 4", settings);
    WritePrivateProfileString("plover-Brisca VM-46", "ScanningSide", "2", settings);
    UseDriver("PLOVER");
    Application application("written");
    brisca->PutPaper("letter*2");
    brisca->UnplugAfter(2'000'000);  // in the second sheet
    application.ScanToTheEnd();
    // Front and back of the first sheet. The second was interrupted, and no side of it may stay.
    EXPECT_EQ(application.pages.size(), 2u);
    EXPECT_THAT(application.error, HasSubstr("Scan the sheets after it again."));

    // Both sides in one picture are a whole sheet.
    brisca->PlugIn();
    brisca->TakePaperOut();
    WritePrivateProfileString("plover-Brisca VM-46", "TagSpreadSize", "1", settings);
    {
        Application joined("joined");
        joined.Set("PAPERSOURCE", "Feeder(Duplex)");
        brisca->PutPaper("cheque*4");
        // Three cheques are through before the jam. With both sides in one picture each page is a
        // sheet of its own, so none is held to lack its back and all three stay.
        brisca->FailPage(4, sim::Trouble::Jam);
        joined.ScanToTheEnd();
        EXPECT_EQ(joined.pages.size(), 3u) << joined.error;
        joined.Set("PAPERSOURCE", "Feeder");
    }
    WritePrivateProfileString("plover-Brisca VM-46", "TagSpreadSize", "0", settings);

    // Page by page, the next stack's trouble is no reason to delete a page of this one.
    brisca->TakePaperOut();
    brisca->PutPaper("barcode:1");
    application.engine->put_SinglePage(VARIANT_TRUE);
    application.Set("MULTITHREADED", false);
    const auto scan = [&] { return FailureOf(application.engine->Scan(nullptr, nullptr)); };
    // The first scan takes the one sheet. The next finds nothing and the third jams, and each
    // speaks only of itself.
    EXPECT_EQ(scan(), "");
    EXPECT_THAT(scan(), HasSubstr("No page was found"));
    testclock::Advance(300);
    brisca->PutPaper("letter");
    brisca->FailPage(1, sim::Trouble::Jam);
    EXPECT_THAT(scan(), HasSubstr("Scan the whole stack again."));
}

TEST_F(Engine, StopsAtDoubleFeedsUnlessItsUserHasChosenOtherwise) {
    constexpr char settings[] = "setscan.ini", own[] = "plover-Brisca VM-46",
                   key[] = "DetectDoubleFeedThickness";
    const auto brisca = sim::AddScanner("VM-46", {{"Profile", "brisca"}, {"Connection", "SCSI 4"}});
    WriteIniValues("plover", {{"Model", "Brisca VM-46"}, {"Connection", "SCSI 4"}}, settings);
    UseDriver("PLOVER");
    const struct {
        // Null leaves the setting out; "0" is the user's own decision, which the property must not
        // override.
        const char* chosen;
        bool isLate;
    } cases[] = {{nullptr, false}, {nullptr, true}, {"0", false}};
    for (const auto& [chosen, isLate] : cases) {
        WritePrivateProfileString(own, key, chosen, settings);
        Application application("double");
        // This question has the worker made before the property is set, so the choice reaches it
        // by StopAtDoubleFeeds and not at its making.
        if (isLate) application.Get("PAPERSIZES");
        application.Set("STOPATDOUBLEFEEDS", true);
        application.Set("PAPERSOURCE", "Feeder");
        EXPECT_EQ(ReadIniText(own, key, "", settings), chosen ? chosen : "") << "it isn't the user's choice";
        testclock::Advance(300);
        brisca->TakePaperOut();
        brisca->PutPaper("letter*3");
        brisca->FailPage(2, sim::Trouble::DoubleFeed);
        application.ScanToTheEnd();
        EXPECT_EQ(application.error.starts_with("Two sheets were fed at once."), !chosen)
            << application.error;
    }
    WritePrivateProfileString(own, key, nullptr, settings);
}

TEST_F(Engine, LooksAtTheFolderBeforeItTakesPaper) {
    Application application("folder");
    for (const auto& [folder, words] :
         {std::pair{"C:\\nowhere", "There is no folder \"" + ShownPath("C:\\nowhere")},
          std::pair{"/proc", std::string("you may write there")}}) {
        // The folder /proc exists but takes no new files, so it stands for one without the right
        // to write. In both cases the ten sheets have to stay in the feeder.
        PutPaper("letter*10");
        application.engine->put_OutputDirectory(BStr(folder));
        application.ScanToTheEnd();
        EXPECT_THAT(application.error, HasSubstr(words));
        EXPECT_EQ(scanner->SheetsLeft(), 10u);
    }
    // Of a program that was killed in mid-page. In a container it had this one's number.
    const std::string leftover =
        application.folder + "\\qpg0a1b2c3d00000007.tif." + std::to_string(getpid()) + "-7.part";
    // The name carries the number of this very process, so it seems to belong to a living program,
    // and only its age of an hour tells otherwise. Two files must remain after the next scan, and
    // those are its pages.
    WriteWholeFile(leftover, "II*");
    std::filesystem::last_write_time(LinuxPath(leftover),
                                     std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
    std::filesystem::current_path(LinuxPath("C:\\"));
    // Without its first three characters the folder is a name relative to C:\, the current one
    // since the line above. The blanks around it must not count either.
    application.engine->put_OutputDirectory(BStr("  " + application.folder.substr(3) + " "));
    ExpectTheNextScanToWork(application);
    EXPECT_EQ(FilesIn(application.folder).size(), 2u);
}

TEST_F(Engine, SaysThatThereIsNoScanner) {
    Application application("none");
    scanner->Unplug();
    user.onDialog([](HWND) { FAIL() << "Nobody has asked for a dialog"; });
    Variant sizes;
    const HRESULT result = application.engine->GetProperty(BStr("PAPERSIZES"), sizes.Out());
    EXPECT_EQ(static_cast<DWORD>(result), 0x80040070);
    EXPECT_THAT(FailureOf(result), HasSubstr("No scanner"));
    ExpectTheNextScanToWork(application);
}

// --- One page for a caller that waits ---

TEST_F(Engine, GivesASinglePageToItsCaller) {
    Application application("single");
    application.engine->put_SinglePage(VARIANT_TRUE);
    // Without MULTITHREADED the scan runs inside the call: the page comes back through its
    // argument, and a failure as its result code.
    application.Set("MULTITHREADED", false);
    PutPaper("letter*3");
    const std::string name = application.folder + "\\invoice.tif";
    ComPtr<IDispatch> page;
    ASSERT_EQ(application.engine->Scan(BStr(name), page.Out()), S_OK);
    LONG width = 0, bits = 0;
    page.As<IWkPage>()->get_Width(&width);
    page.As<IWkPage>()->get_BitsPerPixel(&bits);
    // A Letter page is 8.5 inches wide, so 1700 pixels are 200 to the inch.
    EXPECT_EQ(width, 1700);
    EXPECT_EQ(bits, 1);
    EXPECT_THAT(application.pages, ElementsAre(name));
    EXPECT_THAT(application.heard, ElementsAre(ScanBegins, PageReady, ScanEnds));
    EXPECT_EQ(scanner->SheetsLeft(), 2u);

    scanner->AnswerLate(std::chrono::milliseconds(500));
    std::atomic<bool> isOver = false;
    // A single Stop could come before the scan has begun and have no effect, so the thread repeats
    // it until the call is over.
    std::thread impatient([&] {
        while (!isOver) application.engine->Stop();
    });
    EXPECT_EQ(FailureOf(application.engine->Scan(BStr(name), page.Out())).substr(0, 28),
              "The operation was cancelled.");
    isOver = true;
    impatient.join();
    // None of the many stops may reach over into the next scan.
    EXPECT_EQ(application.engine->Scan(BStr(name), page.Out()), S_OK);
    EXPECT_FALSE(Picture(name).pixels.empty());

    scanner->TakePaperOut();
    const HRESULT result = application.engine->Scan(BStr(name), page.Out());
    EXPECT_EQ(static_cast<DWORD>(result), 0x80041A31);
    EXPECT_EQ(FailureOf(result), "No page was found in the feeder.");
    EXPECT_FALSE(page);
    EXPECT_EQ(application.heard.back(), ScanEnds);
}

TEST_F(Engine, EndsASinglePageThatCannotBeHandedOver) {
    const HMODULE pages = LoadLibrary("wkfiles");
    Application application("homeless");
    // MULTITHREADED is still on, so the scan is posted and its failure comes as a ScanError event.
    // The cause is that the class of the page objects isn't registered while it runs.
    application.engine->put_SinglePage(VARIANT_TRUE);
    PutPaper("letter");
    ASSERT_EQ(FindExport<HRESULT()>(pages, "DllUnregisterServer")(), S_OK);
    application.ScanToTheEnd();
    ASSERT_EQ(FindExport<HRESULT()>(pages, "DllRegisterServer")(), S_OK);
    EXPECT_THAT(application.error, HasSubstr("occurred while trying to create a page"));
    EXPECT_THAT(application.heard, ElementsAre(ScanError, ScanEnds));
}

// --- Settings ---

TEST_F(Engine, LeavesCompressionToTheUserWhoWantsIt) {
    for (const bool byHand : {false, true}) {
        WritePrivateProfileString("Leafcourier", "ManualCompression", byHand ? "1" : nullptr,
                                  "Leafcourier.ini");
        // Made before the scan, as the engine reports its listener at the moment it makes its
        // worker.
        const DebugCapture trace;
        Application application("raw");
        PutPaper("letter");
        application.ScanToTheEnd();
        EXPECT_THAT(trace.Text(), HasSubstr("Successfully connected connection points"));
        EXPECT_THAT(trace.Text(), HasSubstr(byHand ? "Using raw compression" : "using TIFF-G4 compression"));
        const auto size = std::filesystem::file_size(FilesIn(application.folder).at(0));
        // An uncompressed page has 2200 rows of 1700 bits, that is 213 bytes each and 468,600 in
        // all, so the limit lies between it and a compressed one.
        EXPECT_EQ(size > 400'000, byHand) << size;
        EXPECT_EQ(ReadIniText("Page", "File", "", "imaging.ini"), byHand ? application.pages.at(0) : "");
    }
    EXPECT_EQ(ReadIniText("Page", "Order", "", "imaging.ini"), "7, 40");
    EXPECT_FALSE(std::filesystem::exists(LinuxPath("C:\\made.tif")));
    WritePrivateProfileString("Leafcourier", "ManualCompression", nullptr, "Leafcourier.ini");
}

TEST_F(Engine, OffersWhatTheScannerHas) {
    Application application("offers");
    const auto names = [&](const char* property) {
        std::vector<std::string> names;
        for (const Variant& name : application.Get(property).Items()) names.push_back(name.Text());
        return names;
    };
    EXPECT_THAT(names("PAPERSOURCES"), ElementsAre("Feeder", "Feeder(Duplex)", "Automatic"));
    EXPECT_THAT(names("PAPERSIZES"), Contains("Letter - 8.5 x 11 in"));
    EXPECT_FALSE(application.Get("NEEDSDOUBLESIDED").Truth());
    application.Set("PAPERSIZE", names("PAPERSIZES").back());
    for (const auto& [property, unknown] : {std::pair{"PAPERSIZE", "Poster"},
                                            {"PAPERSIZE", "A0 - 841 x 1189 mm"},
                                            {"PAPERSOURCE", "Flatbed"}}) {
        // All three values are refused, and the property must then still have its old one, as it
        // is stored only after the scanner has agreed.
        const std::string before = application.Get(property).Text();
        EXPECT_THAT(FailureOf(application.engine->SetProperty(BStr(property), Variant(unknown))),
                    HasSubstr("The scanner has no paper"))
            << property;
        EXPECT_EQ(application.Get(property).Text(), before);
    }
    EXPECT_EQ(application.Get("PAPERSIZE").Text(), names("PAPERSIZES").back());
    application.Set("PAPERSOURCE", LONG{0});  // whatever the scanner is set to

    user.onDialog([](HWND dialog) {  // sorted: Automatic, Feeder, Feeder(Duplex)
        SendMessage(GetDlgItem(dialog, 201), CB_SETCURSEL, 2, 0);
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    EXPECT_EQ(application.engine->ShowSetup(ChoosePaperSource), S_OK);
    EXPECT_EQ(application.Get("PAPERSOURCE").Text(), "Feeder(Duplex)");
    application.Set("PAPERSOURCE", "Feeder");
    for (const SetupKind kind :
         {ChooseScanner, ScannerSettings, ChoosePaperSource})  // nobody answers: cancelled
        EXPECT_EQ(application.engine->ShowSetup(kind), S_FALSE) << kind;
}

TEST_F(Engine, ChangesToAnotherModelOfTheSameDriver) {
    Application application("models");
    PutPaper("letter");
    application.ScanToTheEnd();
    EXPECT_EQ(application.pages.size(), 1u);
    scanner->Unplug();
    other->PlugIn();
    other->TakePaperOut();
    other->PutPaper("letter*2");
    user.onDialog([](HWND dialog) {
        const HWND list = GetDlgItem(dialog, SCANNER_LIST);
        // The list opens on the scanner used so far, which is unplugged and so has no
        // "(connected)" behind its name. The search from -1 goes through the list from its top.
        EXPECT_EQ(SendMessage(list, LB_GETCURSEL, 0, 0),
                  SendMessage(list, LB_FINDSTRINGEXACT, static_cast<WPARAM>(-1),
                              reinterpret_cast<LPARAM>("TS-20")));
        const LRESULT line = SendMessage(list, LB_FINDSTRINGEXACT, static_cast<WPARAM>(-1),
                                         reinterpret_cast<LPARAM>("TS-30 (connected)"));
        SendMessage(list, LB_SETCURSEL, static_cast<WPARAM>(line), 0);
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    EXPECT_EQ(application.engine->ShowSetup(ChooseScanner), S_OK);
    application.ScanToTheEnd();
    EXPECT_EQ(application.error, "");
    EXPECT_EQ(application.pages.size(), 2u);
    testclock::Advance(300);
    // The feeder is empty now, but this model has a flatbed, so a page still comes from the glass.
    // There must be one, not an endless row of the same.
    application.ScanToTheEnd();
    EXPECT_EQ(application.pages.size(), 1u) << "the one on the glass, once";
    other->Unplug();
    // The choice in the dialog was written down for the driver, so the first scanner is entered
    // again for the tests that follow.
    WriteIniValues("testdriver", {{"Model", "TS-20"}, {"Connection", "SCSI 2"}}, "setscan.ini");
}

TEST_F(Engine, ChangesToAnotherScannerOfTheSameModel) {
    const auto twin = sim::AddScanner("Twin", {{"Connection", "SCSI 5"}, {"Product", "TS-20"}});
    twin->TakePaperOut();
    twin->PutPaper("letter*2");
    Application application("twins");
    PutPaper("letter");
    application.ScanToTheEnd();
    EXPECT_EQ(application.pages.size(), 1u);
    user.onDialog([](HWND dialog) {
        const HWND list = GetDlgItem(dialog, SCANNER_LIST);
        const auto lineOf = [&](const char* text) {
            return SendMessage(list, LB_FINDSTRINGEXACT, static_cast<WPARAM>(-1),
                               reinterpret_cast<LPARAM>(text));
        };
        EXPECT_EQ(SendMessage(list, LB_GETCURSEL, 0, 0), lineOf("TS-20, SCSI 2 (connected)"));
        SendMessage(list, LB_SETCURSEL, static_cast<WPARAM>(lineOf("TS-20, SCSI 5 (connected)")), 0);
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    EXPECT_EQ(application.engine->ShowSetup(ChooseScanner), S_OK);
    application.ScanToTheEnd();
    EXPECT_EQ(application.error, "");
    EXPECT_EQ(application.pages.size(), 2u);
    twin->Unplug();
    PutPaper("letter");
    // The same change without a dialog: the property takes the name as the list shows it, without
    // the note that it is connected.
    application.Set("SCANNER", "TS-20, SCSI 2");  // as it is called beside the other one
    application.ScanToTheEnd();
    EXPECT_EQ(application.pages.size(), 1u) << application.error;
    WriteIniValues("testdriver", {{"Model", "TS-20"}, {"Connection", "SCSI 2"}}, "setscan.ini");
}

TEST_F(Engine, KeepsItsScannerWhenAnotherOneIsChosenThatIsNotThere) {
    Application application("not there");
    PutPaper("letter");
    application.ScanToTheEnd();
    EXPECT_EQ(application.pages.size(), 1u);
    const HWND window =
        CreateWindow("STATIC", "Application", WS_POPUP | WS_VISIBLE, 0, 0, 9, 9, 0, 0, 0, nullptr);
    // ShowSetup takes the foreground window as the owner of its dialogs, so the application needs
    // an active one here.
    SetActiveWindow(window);
    user.onDialog([](HWND dialog) {
        const HWND list = GetDlgItem(dialog, SCANNER_LIST);
        const LRESULT line =
            SendMessage(list, LB_FINDSTRINGEXACT, static_cast<WPARAM>(-1), reinterpret_cast<LPARAM>("TS-30"));
        SendMessage(list, LB_SETCURSEL, static_cast<WPARAM>(line), 0);
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    user.onDialog([window](HWND question) {
        EXPECT_EQ(GetWindow(question, GW_OWNER), window) << "it may hide behind the application";
        ClickControl(GetDlgItem(question, IDCANCEL));
    });
    scanner->Unplug();
    EXPECT_EQ(application.engine->ShowSetup(ChooseScanner), S_FALSE);
    EXPECT_EQ(ReadIniText("testdriver", "Model", "", "setscan.ini"), "TS-20")
        << "other programs scan from it";
    DestroyWindow(window);
    ExpectTheNextScanToWork(application);
}

TEST_F(Engine, ClosesItsDialogsWhenTheProgramIsToEnd) {
    Application application("quit");
    // The message to quit arrives while the dialog is open and carries 7. The dialog closes as
    // cancelled, but the message has to be there again with its number afterwards, since the
    // application's own loop must see it too.
    user.onDialog([thread = GetCurrentThreadId()](HWND) { PostThreadMessage(thread, WM_QUIT, 7, 0); });
    EXPECT_EQ(application.engine->ShowSetup(ScannerSettings), S_FALSE);
    MSG message;
    ASSERT_TRUE(PeekMessage(&message, 0, 0, 0, PM_REMOVE));
    EXPECT_EQ(message.message, WM_QUIT);
    EXPECT_EQ(message.wParam, 7u);
    EXPECT_THAT(user.messages(), testing::IsEmpty());
    ExpectTheNextScanToWork(application);
}

TEST_F(Engine, OpensNoDialogOnceTheProgramIsToEnd) {
    Application application("leaving");
    PutPaper("letter*30");
    application.Scan();
    user.onEveryDialog([](HWND) { ADD_FAILURE() << "the user has to close it first"; });
    // Here the message waits before a dialog opens, with a scan still running. ShowSetup has to
    // give up at once and leave the message for the application's loop.
    PostThreadMessage(GetCurrentThreadId(), WM_QUIT, 0, 0);
    EXPECT_EQ(application.engine->ShowSetup(ScannerSettings), S_FALSE);
    EXPECT_EQ(application.ends, 0) << "it doesn't wait for the scan either";
    MSG message;
    while (PeekMessage(&message, 0, 0, 0, PM_REMOVE) && message.message != WM_QUIT) DispatchMessage(&message);
    EXPECT_EQ(message.message, WM_QUIT);
}

TEST_F(Engine, KeepsItsSettingsInNamedFiles) {
    Application application("settings");
    IWkEngine& engine = *application.engine;
    Variant names;
    // No test before this one may save settings, or the list would already exist.
    EXPECT_EQ(FailureOf(engine.GetConfigurations(names.Out())), "No configurations.");
    WritePrivateProfileString("Options", "DebugMode", "1", "DebugOutput.ini");
    PutPaper("letter");
    application.ScanToTheEnd();
    WritePrivateProfileString("Options", "DebugMode", nullptr, "DebugOutput.ini");
    EXPECT_THAT(ReadWholeFile(TempFolder() + "\\DebugOutput.log").value_or(""),
                HasSubstr("Unique file name:"));

    // A table of 0 by 200 has two dimensions but no elements; it has to survive the file inside
    // two other arrays.
    const SAFEARRAYBOUND noRows[] = {{0, 0}, {200, 0}};
    VARIANT table;
    table.vt = VT_ARRAY | VT_VARIANT;
    table.parray = SafeArrayCreate(VT_VARIANT, 2, noRows);
    // The bag takes an array under this name too, so SINGLEPAGE serves to carry nested values
    // through the file.
    application.Set("SINGLEPAGE", std::vector<Variant>{
                                      "a", LONG{7}, Variant(std::vector<Variant>{2.5, Variant::Own(table)})});
    VARIANT nothing;
    nothing.vt = VT_ARRAY | VT_VARIANT;
    application.Set("MULTITHREADED", Variant::Own(nothing));
    application.Set("SILENT", true);
    application.Set("PAPERSOURCE", "Feeder");
    application.Set("PAPERSIZE", "Scanner's Maximum");
    ASSERT_EQ(engine.SaveSettings(BStr("C:\\invoices.set")), S_OK);
    application.Set("PAPERSIZE", "Letter - 8.5 x 11 in");
    application.Set("PAPERSOURCE", "Automatic");
    ASSERT_EQ(engine.GetConfigurations(names.Out()), S_OK);
    EXPECT_EQ(names.Items().front().Text(), "C:\\invoices.set");
    // A file that can't be written must not enter the list, so one name remains.
    EXPECT_TRUE(FAILED(engine.SaveSettings(BStr("/proc/invoices.set"))));
    ASSERT_EQ(engine.GetConfigurations(names.Out()), S_OK);
    EXPECT_EQ(names.Items().size(), 1u);

    Application other("other");
    ASSERT_EQ(other.engine->LoadSettings(BStr("C:\\invoices.set")), S_OK);
    EXPECT_EQ(other.Get("OUTPUTDIRECTORY").Text(), application.folder);
    EXPECT_TRUE(other.Get("SILENT").Truth());
    EXPECT_EQ(other.Get("PAPERSIZE").Text(), "Scanner's Maximum");
    EXPECT_EQ(other.Get("PAPERSOURCE").Text(), "Feeder");
    const std::vector<Variant> items = other.Get("SINGLEPAGE").Items();
    ASSERT_EQ(items.size(), 3u);
    EXPECT_EQ(items[1].Number(), 7);
    EXPECT_EQ(items[2].Items()[0].Real(), 2.5);

    // Cut short anywhere, a file is refused and changes nothing.
    const std::string content = *ReadWholeFile("C:\\invoices.set");
    // Cuts the file to 0, 7, 14 bytes and so on. Each piece must be refused, and SINGLEPAGE still
    // has its three items afterwards, so nothing of a piece was taken over.
    for (std::size_t length = 0; length < content.size(); length += 7) {
        WriteWholeFile("C:\\cut.set", content.substr(0, length));
        EXPECT_THAT(FailureOf(other.engine->LoadSettings(BStr("C:\\cut.set"))), HasSubstr("cut.set"))
            << length;
    }
    EXPECT_EQ(other.Get("SINGLEPAGE").Items().size(), 3u);

    // The oldest files have nothing but texts, one for each of the first settings.
    const auto text = [](const std::u16string& value) {
        // A text is stored as its size in bytes, end mark included, in four bytes with the lowest
        // first, and then as UTF-16. The text "-1" has the size 2 * 2 + 2 = 6. One char holds the
        // size here, so a text may have 62 characters at most.
        const auto size = static_cast<char>(2 * value.size() + 2);
        return std::string{size, 0, 0, 0} + std::string(reinterpret_cast<const char*>(value.c_str()), size);
    };
    // The texts follow in the order SINGLEPAGE, MULTITHREADED, OUTPUTDIRECTORY and, further down,
    // PAPERSOURCE; -1 means true and 0 false. The first 16 bytes are taken from a new file, as
    // both begin alike.
    WriteWholeFile("C:\\old.set", content.substr(0, 16) + std::string("\0\3\0\0", 4) + text(u"-1") +
                                      text(u"0") + text(u"C:\\Old"));
    Application old("old");
    ASSERT_EQ(old.engine->LoadSettings(BStr("C:\\old.set")), S_OK);
    EXPECT_TRUE(old.Get("SINGLEPAGE").Truth());
    EXPECT_FALSE(old.Get("MULTITHREADED").Truth());
    EXPECT_EQ(old.Get("OUTPUTDIRECTORY").Text(), "C:\\Old");
    for (const char16_t* source : {u"Feeder", u"4"}) {  // by its name or the engine's number
        WriteWholeFile("C:\\old.set", content.substr(0, 16) + std::string("\0\3\0\0", 4) + text(u"0") +
                                          text(u"-1") + text(u"C:\\") + text(source));
        Application oldest("old");
        ASSERT_EQ(FailureOf(oldest.engine->LoadSettings(BStr("C:\\old.set"))), "");
        oldest.engine->put_OutputDirectory(BStr(oldest.folder));
        PutPaper("letter");
        oldest.ScanToTheEnd();
        EXPECT_EQ(oldest.error, "");
    }

    // What was chosen for another scanner isn't replaced in silence.
    std::string foreign = content;
    // Replaces the word together with its size, so the file stays whole also where the new word is
    // shorter, as "Poster" is further down with 14 bytes for 36.
    foreign.replace(foreign.find(text(u"Feeder")), text(u"Feeder").size(), text(u"Tray 9"));
    WriteWholeFile("C:\\foreign.set", foreign);
    ASSERT_EQ(old.engine->LoadSettings(BStr("C:\\foreign.set")), S_OK);
    // The file has other kinds of values under these two names, so both are set anew. The scan
    // then runs inside the call, and FailureOf gets the engine's words.
    old.Set("SINGLEPAGE", true);
    old.Set("MULTITHREADED", false);
    EXPECT_THAT(FailureOf(old.engine->Scan(nullptr, nullptr)), HasSubstr("no paper source \"Tray 9\""));

    std::string poster = content;
    poster.replace(poster.find(text(u"Scanner's Maximum")), text(u"Scanner's Maximum").size(),
                   text(u"Poster"));
    WriteWholeFile("C:\\poster.set", poster);
    ASSERT_EQ(old.engine->LoadSettings(BStr("C:\\poster.set")), S_OK);
    user.onDialog([](HWND dialog) { ClickControl(GetDlgItem(dialog, IDOK)); });
    EXPECT_EQ(old.engine->ShowSetup(ScannerSettings), S_OK);  // the size goes, and takes nothing with it
    EXPECT_EQ(old.Get("PAPERSOURCE").Text(), "Feeder");

    // Another user's words are understood, and so are scripts. A scanner that can't find the size gives all that it sees.
    std::string french = content;
    french.replace(french.find(text(u"Scanner's Maximum")), text(u"Scanner's Maximum").size(),
                   text(u"Auto-detection"));
    french.replace(french.find(text(u"Feeder")), text(u"Feeder").size(), text(u"Chargeur"));
    WriteWholeFile("C:\\french.set", french);
    ASSERT_EQ(old.engine->LoadSettings(BStr("C:\\french.set")), S_OK);
    old.Set("SINGLEPAGE", "True");
    old.Set("MULTITHREADED", "False");
    VARIANT_BOOL isSingle = VARIANT_FALSE;
    EXPECT_EQ(old.engine->get_SinglePage(&isSingle), S_OK);
    EXPECT_EQ(isSingle, VARIANT_TRUE);
    PutPaper("letter");
    EXPECT_EQ(FailureOf(old.engine->Scan(nullptr, nullptr)), "");

    EXPECT_EQ(engine.GetProperty(BStr("SILENT"), nullptr), E_POINTER);
    EXPECT_EQ(FailureOf(engine.SetProperty(BStr("PAPERSOURCE"), Variant(std::vector<Variant>{}))),
              "The value is of another type.");
    EXPECT_EQ(FailureOf(engine.GetProperty(BStr("ABC"), names.Out())),
              "There is no property with the name \"ABC\".");
    EXPECT_EQ(FailureOf(engine.SetProperty(BStr("ABC"), Variant(true))), "Cannot insert \"ABC\" property.");
}

// Whatever is looked at meanwhile, and only for the control that has it.
TEST_F(Engine, ScansFromTheChosenPaperUntilAnotherIsChosen) {
    const auto scan = [](Application& application) {
        PutPaper("letter*2");
        application.ScanToTheEnd();
        EXPECT_EQ(application.error, "");
        return std::pair(application.pages.size(), Picture(application.pages.at(0)).height);
    };
    using Pages = std::pair<std::size_t, std::uint32_t>;
    // Two sheets give four pages with both sides and two with fronts only. Letter is 11 inches
    // long, so 2200 rows are 200 to the inch.
    const Pages bothSidesOfPhotos(4, 1196), lettersFronts(2, 2200);
    Application chosen("chosen");
    chosen.Set("PAPERSOURCE", "Feeder(Duplex)");
    chosen.Set("PAPERSIZE", "Photo - 4 x 6 in");  // unknown to the driver
    ASSERT_EQ(chosen.engine->SaveSettings(BStr("C:\\photos.set")), S_OK);
    // Sets the scanner itself to other paper than the file asks for, so that the loaded controls
    // can't get the right pages by chance.
    chosen.Set("PAPERSOURCE", "Feeder");
    chosen.Set("PAPERSIZE", "Letter - 8.5 x 11 in");
    for (const SetupKind kind : {ChooseScanner, ScannerSettings, ChoosePaperSource}) {
        Application loaded("loaded");
        ASSERT_EQ(loaded.engine->LoadSettings(BStr("C:\\photos.set")), S_OK);
        loaded.engine->put_OutputDirectory(BStr(loaded.folder));
        // Each of the three dialogs is opened and cancelled, and the paper from the file has to
        // hold all the same.
        EXPECT_EQ(loaded.engine->ShowSetup(kind), S_FALSE);
        EXPECT_EQ(scan(loaded), bothSidesOfPhotos) << kind;
        // Chosen while a page is announced, when the order for this scan is already made: it still
        // gives four pages, and the next one two. There only the number is compared, as the photo
        // size stays.
        loaded.onPage = [&] { loaded.Set("PAPERSOURCE", "Feeder"); };
        EXPECT_EQ(scan(loaded), bothSidesOfPhotos) << kind;
        loaded.onPage = nullptr;
        EXPECT_EQ(scan(loaded).first, lettersFronts.first) << kind;
    }
    Application next("next");
    EXPECT_EQ(scan(next), lettersFronts);
}

TEST_F(Engine, LeavesThePaperAloneOfAScannerThatNobodyHasSetUp) {
    const auto forget = [] {
        // With null for the key too, the whole section goes, and with it what was kept there for
        // this scanner.
        WritePrivateProfileString("testdriver-TS-20", nullptr, nullptr, "setscan.ini");
    };
    {
        Application photos("photos");
        photos.Set("PAPERSIZE", "Photo - 4 x 6 in");
        ASSERT_EQ(photos.engine->SaveSettings(BStr("C:\\photos.set")), S_OK);
    }
    forget();
    const std::string usual = Application("usual").Get("PAPERSIZE").Text();
    Application refused("refused"), loaded("loaded");
    EXPECT_TRUE(FAILED(refused.engine->SetProperty(BStr("PAPERSIZE"), Variant("A0 - 841 x 1189 mm"))));
    EXPECT_EQ(refused.Get("PAPERSIZE").Text(), usual);
    ASSERT_EQ(loaded.engine->LoadSettings(BStr("C:\\photos.set")), S_OK);
    loaded.engine->put_OutputDirectory(BStr(loaded.folder));
    PutPaper("letter");
    loaded.ScanToTheEnd();
    EXPECT_EQ(Picture(loaded.pages.at(0)).height, 1196u);
    // The choice of a source stores the driver's settings. A new control then shows whether the
    // refused size or the photo size got in among them.
    for (Application* const application : {&refused, &loaded}) {
        application->Set("PAPERSOURCE", "Feeder");  // keeps all settings
        EXPECT_EQ(Application("next").Get("PAPERSIZE").Text(), usual);
        forget();
    }
}

// What one settings file wants ends with the next one, also where that leaves it to the scanner's own setting.
TEST_F(Engine, PaperOfOneFileIsNotTheNextOnes) {
    Application application("jobs");
    ASSERT_EQ(application.engine->SaveSettings(BStr("C:\\plain.set")), S_OK);
    application.Set("PAPERSOURCE", "Feeder");
    {
        Application duplex("duplex");
        duplex.Set("PAPERSOURCE", "Feeder(Duplex)");
        ASSERT_EQ(duplex.engine->SaveSettings(BStr("C:\\duplex.set")), S_OK);
        duplex.Set("PAPERSOURCE", "Feeder");
    }
    // One sheet gives two pages under the first file and one under the second. The file plain.set
    // was saved before a source was chosen, yet it must end the duplex of the file before; the
    // source read back is then the scanner's own, Feeder.
    for (const auto& [file, pages] : {std::pair("C:\\duplex.set", 2u), {"C:\\plain.set", 1u}}) {
        ASSERT_EQ(application.engine->LoadSettings(BStr(file)), S_OK);
        EXPECT_EQ(application.Get("PAPERSOURCE").Text(), pages == 2 ? "Feeder(Duplex)" : "Feeder");
        PutPaper("letter");
        application.pages.clear();
        application.ScanToTheEnd();
        EXPECT_EQ(application.pages.size(), pages) << file << application.error;
    }
}

}  // namespace
