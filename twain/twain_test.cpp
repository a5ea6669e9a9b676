// The data source as applications use it: through the source manager, from a simulated scanner.
#include <cairo.h>
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <map>
#include <numeric>
#include <random>
#include <set>
#include <thread>

#include "imaging/dib.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/dialog_faults.h"
#include "platform/system/ini.h"
#include "platform/system/registry.h"
#include "platform/system/sync.h"
#include "platform/system/threads.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"
#include "sim/simulator.h"
#include "sim/testing/photograph.h"
#include "tools/acquire/twain_application.h"
#include "tools/capture/install.h"

namespace {

using testing::HasSubstr;
using testing::IsEmpty;
using Bytes = std::vector<std::uint8_t>;

// The source lies in a folder of its own below twain_32. Tests that need a second source copy this
// folder to a sibling named other, and have to remove it again.
constexpr char folder[] = "C:\\Windows\\twain_32\\ostrel";
constexpr char userFolder[] =
    "C:\\Scans\\";  // programs and what is the user's lie apart after a setup for all
// Lies in userFolder, which the registry names as SAVEPATH. SetUp deletes it, so whatever a test
// finds in it was written during that test.
constexpr char settingsFile[] = "C:\\Scans\\cvscan32.ini";
constexpr char registryKey[] = "Software\\TamselData\\TWAIN";

// The common form of a page, whether it came as a bitmap, a file or strips, so that pages from
// different ways can be compared with ==. The rows in pixels follow each other as Read or
// TakeStrips put them there.
struct Page {
    int width, lines, bits;
    Bytes pixels;
    // The green part of the first palette entry, which tells whether a 0 means black or white. It
    // stays 0 for pages without a palette and for strips, so a strip page equals a bitmap only
    // where the palette begins with black.
    int levelOfZero = 0;
    bool operator==(const Page&) const = default;
};

// A copy of a capability's container that outlives the global memory. Behind the type at 0, the
// value of a TWON_ONEVALUE lies at 2; arrays have their count at 2 and items from 6; enumerations
// have the count at 2, the two indexes at 6 and 10, and items from 14; ranges begin with the least
// value at 2 and the greatest at 6.
struct Container {
    TW_UINT16 kind = 0, type = 0;
    Bytes bytes;

    template <typename Item>
    Item At(std::size_t offset) const {
        // An item that doesn't fit into the bytes comes back as zeros instead of reading past the
        // end; where 0 is a possible answer, a test has to look at kind as well. The copy also
        // avoids pointers to items at odd multiples of 2.
        Item item{};
        if (offset + sizeof(item) <= bytes.size()) std::memcpy(&item, bytes.data() + offset, sizeof(item));
        return item;
    }
};

// Asks with an empty capability, lets the source make the container and copies it. When the source
// refuses, kind is 0, and Condition of the application still has the reason.
Container Get(TwainApplication& application, TW_UINT16 id, TW_UINT16 message) {
    TW_CAPABILITY capability{id, 0, 0};
    if (application.Call(DG_CONTROL, DAT_CAPABILITY, message, &capability) != TWRC_SUCCESS) return {};
    const auto* const memory = static_cast<const std::uint8_t*>(GlobalLock(capability.hContainer));
    // The copy has to be complete before the memory is unlocked and freed below, which is the
    // application's duty.
    Container container{capability.ConType, 0, Bytes(memory, memory + GlobalSize(capability.hContainer))};
    GlobalUnlock(capability.hContainer);
    GlobalFree(capability.hContainer);
    container.type = container.At<TW_UINT16>(0);
    return container;
}

// Each test gets a new application that has the source open, one simulated scanner shared by the
// suite, and no settings from before. A test chooses settings, then lets ScanBatch run a whole
// batch with one of the Take functions, or makes the single calls itself when it wants to stop in
// between.
class TwainSource : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        // Done once for the suite. A test that changes ostrel32.ini, the registry or the folders
        // has to put them back, or the tests behind it run with its changes.
        InstallFiles({"ostrel.ds", "ostrel32.ini", "advui.ini", "cmatch.ini", "twdsm_n.dll", "scan_n.dll",
                      "advui.dll"},
                     folder);
        WriteRegistryText(HKEY_LOCAL_MACHINE, registryKey, "SAVEPATH", userFolder);
        sim::AddScanner("s15", {{"Profile", "shrew"}, {"Connection", "SCSI 2"}});
        sim::AddScanner("film", {{"Profile", "tenrec"}, {"Connection", "USB F001:0843"}});
        // This scanner is there but unplugged, so that it doesn't get in the way of the others;
        // the one test that needs it plugs it in and out again.
        sim::AddScanner(
            "feeder",
            {{"Profile", "shrew"}, {"Product", "OSTREL s83"}, {"Flatbed", "0"}, {"Connection", "SCSI 3"}})
            ->Unplug();
    }
    // Undoes what an earlier test may have left: an unplugged scanner, sheets in the feeder, a
    // settings file. All this comes before Open, so that the source starts from its defaults with
    // the scanner in reach.
    void SetUp() override {
        scanner->PowerCycle();
        scanner->PlugIn();
        scanner->TakePaperOut();
        std::filesystem::remove(LinuxPath(settingsFile));
        ASSERT_TRUE(application.Open()) << application.Condition();
    }
    // Closing comes first, so that complaints about the last commands are found too. Only this one
    // scanner is looked at; tests that use another one check its complaints themselves.
    void TearDown() override {
        application.Close();
        EXPECT_THAT(scanner->Complaints(), IsEmpty());
    }

    // An area of 8 x 5 inches at 100 dots each: 800 dots are whole words in every depth.
    void ChooseSmallPage(int pixelType) {
        // Sets only the horizontal resolution. The pages of DeliversTheSamePagesInEveryWay are
        // compared with 100 lines an inch as well, so the other direction has to follow.
        ASSERT_TRUE(application.SetNumber(ICAP_PIXELTYPE, pixelType));
        ASSERT_TRUE(application.SetMeasure(ICAP_XRESOLUTION, 100));
        const auto fix = TwainApplication::ToFix;
        // From 1 to 6 inches downwards, so 500 lines of 800 dots: 2400 bytes a row in colour, 800
        // in grey and 100 in black and white, all multiples of 4 without padding.
        ASSERT_TRUE(application.Set(ICAP_FRAMES, TWTY_FRAME, TW_FRAME{fix(0), fix(1), fix(8), fix(6)}));
    }

    TW_IMAGEINFO AskForInfo() {
        TW_IMAGEINFO info{};
        EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGEINFO, MSG_GET, &info), TWRC_SUCCESS);
        return info;
    }

    // Takes the page as a DIB in global memory, which belongs to the application afterwards and is
    // freed here. TWRC_XFERDONE is the good answer, not TWRC_SUCCESS; the page then stays current
    // until EndTransfer or Disable.
    Page TakeBitmap() {
        TW_UINT32 handle = 0;
        EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGENATIVEXFER, MSG_GET, &handle), TWRC_XFERDONE);
        const auto* const memory = static_cast<const std::uint8_t*>(GlobalLock(handle));
        // Without memory, as after a refused transfer, the page is empty, and the test goes on to
        // report the difference.
        const Page page = memory ? Read({memory, GlobalSize(handle)}) : Page{};
        GlobalUnlock(handle);
        GlobalFree(handle);
        return page;
    }
    // Names the file before the transfer, since MSG_GET of DAT_IMAGEFILEXFER has no place for a
    // name. Every page goes to the same file, so it must be read before the next one is taken.
    Page TakeFile() {
        TW_SETUPFILEXFER setup{"C:\\Temp\\page.bmp", TWFF_BMP, 0};
        EXPECT_EQ(application.Call(DG_CONTROL, DAT_SETUPFILEXFER, MSG_SET, &setup), TWRC_SUCCESS);
        EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGEFILEXFER, MSG_GET, nullptr), TWRC_XFERDONE);
        return ReadFile();
    }
    static Page ReadFile(const std::string& name = "C:\\Temp\\page.bmp") {
        std::ifstream file(LinuxPath(name), std::ios::binary);
        return Read(Bytes(std::istreambuf_iterator(file), {}));
    }
    Page TakeStrips() {
        Page page{};
        // In the colours of ChooseSmallPage a row has 2400 bytes, so a strip holds at most 29 rows
        // and a page of 500 lines comes in 18 strips or more.
        Bytes buffer(70000);
        // TWRC_SUCCESS means that more strips follow and TWRC_XFERDONE that this was the last one.
        // A refusal ends the loop as well, after the expectation below has reported it.
        for (TW_UINT16 answer = TWRC_SUCCESS; answer == TWRC_SUCCESS;) {
            const TW_IMAGEINFO info = AskForInfo();  // which may be asked at any time
            TW_IMAGEMEMXFER strip{};
            strip.Memory = {0, static_cast<TW_UINT32>(buffer.size()), buffer.data()};
            answer = application.Call(DG_IMAGE, DAT_IMAGEMEMXFER, MSG_GET, &strip);
            EXPECT_THAT(answer, testing::AnyOf(TWRC_SUCCESS, TWRC_XFERDONE));
            EXPECT_EQ(+strip.YOffset, static_cast<TW_UINT32>(page.lines % info.ImageLength));
            page.width = static_cast<int>(strip.Columns);
            page.lines += static_cast<int>(strip.Rows);
            // Found from the strip itself and not from the info: 2400 * 8 / 800 is 24, and 100 * 8
            // / 800 is 1.
            page.bits = static_cast<int>(strip.BytesPerRow * 8 / strip.Columns);
            // Only what the source says it wrote is kept; the rest of the buffer still holds older
            // strips.
            page.pixels.insert(page.pixels.end(), buffer.begin(), buffer.begin() + strip.BytesWritten);
        }
        return page;
    }

    // Turns a DIB into a Page, or into an empty one when ReadDib can't read it. A missing file
    // takes the same path, as its stream yields no bytes.
    static Page Read(std::span<const std::uint8_t> bytes) {
        const auto dib = ReadDib(bytes);
        if (!dib) return {};
        Page page{dib->width, dib->lines, dib->bits, {}};
        if (!dib->colours.empty()) page.levelOfZero = dib->colours[0].rgbGreen;
        const PixelRows rows = dib->Rows();
        // Takes the bytes that hold dots and leaves the padding out: 600 dots of 1 bit are 75
        // bytes, though a DIB row of them has 76. Otherwise bitmaps couldn't equal strips or the
        // simulator's pictures.
        for (int y = 0; y < rows.lines; ++y)
            page.pixels.insert(page.pixels.end(), rows.Row(y),
                               rows.Row(y) + (rows.width * rows.bits + 7) / 8);
        return page;
    }

    // One whole batch: enable, wait for the announcement, take pages until none is pending,
    // disable. The paper has to be there before, and afterwards settings can be made again. The
    // callback takes exactly one page, which must match the info asked for just before it.
    std::vector<Page> ScanBatch(const std::function<Page()>& take, bool showsWindow = false) {
        std::vector<Page> pages;
        EXPECT_TRUE(application.Enable(showsWindow)) << application.Condition();
        // With its window the source waits for the user, so nothing would be announced without
        // this click.
        if (showsWindow) ClickControl(GetDlgItem(OwnWindow(), IDOK));
        EXPECT_EQ(application.WaitForSource(), MSG_XFERREADY);
        // The announcement promises at least one page, so the question whether another follows
        // comes at the end. EndTransfer gives -1 when the number is unknown, which also means to
        // go on. A failed expectation ends the loop, as a source that announces pages without end
        // would otherwise hang the test.
        do {
            const TW_IMAGEINFO info = AskForInfo();
            pages.push_back(take());
            EXPECT_EQ(pages.back().width, +info.ImageWidth);
            EXPECT_EQ(pages.back().lines, +info.ImageLength);
            EXPECT_EQ(pages.back().bits, info.BitsPerPixel);
        } while (application.EndTransfer() != 0 && !HasFailure());
        application.Disable();
        return pages;
    }

    // ---- The source's own window
    enum Boxes { SourceBox = 1101, ImageBox, ResolutionBox, PaperBox };
    static HWND OwnWindow() { return FindWindow(nullptr, "Scan with OSTREL"); }
    // CB_SELECTSTRING takes the first entry that begins with the text, in any case of letters, so
    // "B5" or "Black and white, ph" is enough. Where two entries begin alike, the text must be
    // long enough to tell them apart.
    static void ChooseInWindow(int box, const char* text) {
        const HWND control = GetDlgItem(OwnWindow(), box);
        EXPECT_NE(
            SendMessage(control, CB_SELECTSTRING, static_cast<WPARAM>(-1), reinterpret_cast<LPARAM>(text)),
            CB_ERR)
            << text;
        // Selecting by message doesn't notify the window the way a user's choice does, so the
        // notification is sent by hand; without it the source wouldn't learn of the choice.
        SendMessage(OwnWindow(), WM_COMMAND,
                    static_cast<WPARAM>(MAKELONG(static_cast<DWORD>(box), CBN_SELCHANGE)),
                    static_cast<LPARAM>(control));
    }

    // The scanner is the one made for the suite and keeps its state from test to test; the
    // application is made anew for each test. Its name matters, as some settings are kept for one
    // application.
    const std::shared_ptr<sim::Scanner> scanner = sim::FindScanner("s15");
    TwainApplication application{"Test"};
};

// In 1/1200 inch, like the measures of the simulator's windows. The feeder is 2630 dots of 1/300
// inch wide, which is about 8.77 inches.
constexpr int feederWidth = 2630 * 4;  // sheets go through its middle

// What the simulator's sheet shows in the area of ChooseSmallPage: 9600 / 1200 = 8 inches wide,
// and 6000 / 1200 = 5 inches long from 1 inch down. Both descriptions must change together.
Bytes Photograph(sim::SheetSide side, sim::ImageKind kind) {
    return sim::Photograph("form", side,
                           {.xResolution = 100,
                            .yResolution = 100,
                            .left = 0,
                            .top = 1200,
                            .width = 9600,
                            .length = 6000,
                            .kind = kind},
                           feederWidth)
        .data;
}

TEST_F(TwainSource, DeliversTheSamePagesInEveryWay) {
    constexpr std::size_t sheets = 10;
    ChooseSmallPage(TWPT_RGB);
    ASSERT_TRUE(application.SetSwitch(CAP_DUPLEXENABLED, true));
    const std::function<Page()> ways[] = {[&] { return TakeBitmap(); }, [&] { return TakeFile(); },
                                          [&] { return TakeStrips(); }};
    const Bytes front = Photograph(sim::SheetSide::Front, sim::ImageKind::Colour);
    const Bytes back = Photograph(sim::SheetSide::Back, sim::ImageKind::Colour);
    // The settings are made once and hold for all three batches; only the paper is used up and put
    // in again.
    for (const auto& way : ways) {
        scanner->PutPaper("form*10");
        const std::vector<Page> pages = ScanBatch(way);
        // Sheets come with the front first, so pages with even numbers are fronts and those with
        // odd numbers backs: page 5 is the back of the third sheet.
        ASSERT_EQ(pages.size(), sheets * 2);
        for (std::size_t i = 0; i < pages.size(); ++i)
            EXPECT_TRUE(pages[i].pixels == (i % 2 ? back : front)) << i;
    }
}

// Whoever makes a setting, in whatever order, and whichever way pages go then.
TEST_F(TwainSource, GivesOnePageForOneSetting) {
    // Numbers from 0x8000 on are left to the makers of sources. This one turns the matching of
    // colours on and off.
    constexpr TW_UINT16 colourMatching = 0x9197;
    // Makes a step that is run later, so id and value are captured by copy. The step first asks
    // the source for the type of the capability and sends the value in that type, so that one
    // function serves switches, numbers and measures.
    const auto choose = [&](TW_UINT16 id, double value) {
        return [=, this] {
            const TW_UINT16 type = Get(application, id, MSG_GETCURRENT).type;
            EXPECT_TRUE(type == TWTY_FIX32 ? application.SetMeasure(id, value)
                                           : application.Set(id, type, static_cast<TW_UINT16>(value)))
                << id << " " << value;
        };
    };
    // Makes the same kind of step with the source's window. MSG_ENABLEDSUIONLY opens it without a
    // scan, and OK answers with MSG_CLOSEDSOK instead of announcing a page. Disable has to follow
    // before anything else can be set.
    const auto press = [&](int box, const char* text) {
        return [=, this] {
            TW_USERINTERFACE userInterface{TRUE, FALSE, 0};
            EXPECT_EQ(application.Call(DG_CONTROL, DAT_USERINTERFACE, MSG_ENABLEDSUIONLY, &userInterface),
                      TWRC_SUCCESS);
            ChooseInWindow(box, text);
            ClickControl(GetDlgItem(OwnWindow(), IDOK));
            EXPECT_EQ(application.WaitForSource(), MSG_CLOSEDSOK);
            application.Disable();
        };
    };
    // Asks for the layout and tells the source just that. It must not be taken for an area of its
    // own that differs from the page before.
    const auto giveLayoutBack = [&] {
        TW_IMAGELAYOUT layout{};
        EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGELAYOUT, MSG_GET, &layout), TWRC_SUCCESS);
        EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGELAYOUT, MSG_SET, &layout), TWRC_SUCCESS);
    };
    // The file is deleted while the source is closed, so that Open finds none and begins with the
    // defaults. 75 dots an inch keep the many pages of this test small. ASSERT_TRUE leaves only
    // the lambda, so callers go on after a failure.
    const auto startAnew = [&] {
        application.Close();
        std::filesystem::remove(LinuxPath(settingsFile));
        ASSERT_TRUE(application.Open());
        choose(ICAP_XRESOLUTION, 75)();
    };
    const auto reopen = [&] {
        application.Close();
        ASSERT_TRUE(application.Open());
    };
    // The data is fetched before startAnew throws the settings away, and what is set afterwards
    // must bring them all back. The handle belongs to the application, which frees it after the
    // source has read it.
    const auto bringBack = [&] {  // what the application has kept
        TW_CUSTOMDSDATA data{};
        EXPECT_EQ(application.Call(DG_CONTROL, DAT_CUSTOMDSDATA, MSG_GET, &data), TWRC_SUCCESS);
        startAnew();
        EXPECT_EQ(application.Call(DG_CONTROL, DAT_CUSTOMDSDATA, MSG_SET, &data), TWRC_SUCCESS);
        GlobalFree(data.hData);
    };

    const auto grey = choose(ICAP_PIXELTYPE, TWPT_GRAY), colour = choose(ICAP_PIXELTYPE, TWPT_RGB);
    const auto bits = choose(ICAP_PIXELTYPE, TWPT_BW), legal = choose(ICAP_SUPPORTEDSIZES, TWSS_USLEGAL);
    const auto pattern = choose(ICAP_BITDEPTHREDUCTION, TWBR_HALFTONE);
    const auto feeder = choose(CAP_FEEDERENABLED, 1), glass = choose(CAP_FEEDERENABLED, 0);
    const auto greenLight = choose(ICAP_FILTER, TWFT_GREEN), darker = choose(ICAP_SHADOW, 40);
    using Way = std::vector<std::function<void()>>;
    // The ways of a row have to give the same page. An empty way stands for the defaults; others
    // choose something first and take it back, or swap the order, to show that no trace of a
    // detour stays.
    const struct {
        const char* name;
        std::vector<Way> ways;
    } settings[] = {
        {"as it is", {{}, {colour}, {press(ImageBox, "Color")}, {grey, press(ImageBox, "Color")}}},
        {"grey", {{grey}, {press(ImageBox, "Gray")}, {press(ImageBox, "Gray"), colour, grey}}},
        {"the tones of one light", {{grey, greenLight, darker}, {greenLight, grey, darker}}},
        {"a photograph", {{bits, pattern}, {pattern, bits}, {press(ImageBox, "Black and white, ph")}}},
        {"a long sheet",
         {{feeder, legal},
          {glass, legal, feeder},
          {press(PaperBox, "Legal"), press(SourceBox, "Flatbed"), press(SourceBox, "Feeder")}}},
        {"B5",
         {{glass, choose(ICAP_SUPPORTEDSIZES, TWSS_B5LETTER)},
          {press(SourceBox, "Flatbed"), press(PaperBox, "B5")}}},
        {"fronts only", {{feeder}, {feeder, choose(CAP_DUPLEXENABLED, 1), glass, feeder}}},
        {"colours as they are seen",
         {{colour}, {colour, choose(colourMatching, 1), grey, choose(colourMatching, 0), colour}}},
        {"cut to the paper", {{choose(0x1200, 1)}}},
        {"a layout that was told", {{feeder}, {choose(ICAP_UNITS, TWUN_PIXELS), giveLayoutBack}}},
    };
    for (const auto& [name, ways] : settings) {
        const auto scan = [&](const std::function<Page()>& take, bool showsWindow = false) {
            // The photograph lies in both places, as the setting decides whether it is scanned
            // from the feeder or the glass. The sheet is taken out afterwards because a scan from
            // the glass leaves it in the feeder, and the next scan should find one sheet only.
            scanner->PutPaper("photo");
            scanner->LayOnGlass("photo");
            const std::vector<Page> pages = ScanBatch(take, showsWindow);
            scanner->TakePaperOut();
            return pages;
        };
        const auto bitmap = [&] { return TakeBitmap(); };
        std::vector<Page> expected;
        for (const Way& way : ways) {
            SCOPED_TRACE(std::string(name) + ", way " + std::to_string(&way - ways.data()));
            startAnew();
            for (const auto& step : way) step();
            // The first way of a row sets the measure for the others. It is scanned a second time
            // right away, so a scan that changes its own settings is found too.
            if (expected.empty()) expected = scan(bitmap);
            EXPECT_TRUE(scan(bitmap) == expected);
            EXPECT_TRUE(scan(bitmap, true) == expected) << "with its window";
            // Closing and opening again shows that the settings have been saved and not just held
            // in memory.
            reopen();
            EXPECT_TRUE(scan([&] { return TakeStrips(); }) == expected) << "opened again, in strips";
        }
        // The settings of the last way are still in force here, so file and custom data are tried
        // once for each row.
        EXPECT_TRUE(scan([&] { return TakeFile(); }) == expected) << name << ", as a file";
        bringBack();
        EXPECT_TRUE(scan(bitmap) == expected) << name << ", brought back";
    }
}

// Feeder and lid are as white as paper: what is printed doesn't tell where a sheet ends.
TEST_F(TwainSource, CutsNothingOffThatIsPrinted) {
    // The first pair is spelled out to give the list its type; the others are built from it.
    for (const auto& [sheet, resolution] :
         {std::pair("letter", 75), {"cheque", 75}, {"cheque", 50}, {"barcode:4711", 75}}) {
        ASSERT_TRUE(application.SetMeasure(ICAP_XRESOLUTION, resolution));
        const auto scan = [&, sheet = sheet](bool crops) {
            // 0x1200 switches the cropping to the paper.
            EXPECT_TRUE(application.SetSwitch(0x1200, crops));
            scanner->PutPaper(sheet);
            std::vector<Page> pages = ScanBatch([&] { return TakeBitmap(); });
            EXPECT_EQ(pages.size(), 1U) << sheet;
            // Counts bytes darker than half. In colour, which is the default, a dot has three of
            // them, which doesn't matter as both scans are counted alike.
            const auto ink = std::ranges::count_if(pages.at(0).pixels, [](int level) { return level < 128; });
            return std::pair(ink, pages.at(0).width);
        };
        const auto [ink, width] = scan(false);
        const auto [inkLeft, widthLeft] = scan(true);
        // The counts may differ by 2 percent, so 10000 dark bytes may become 9800 or 10200. A
        // strip of print cut off would cost more than that.
        EXPECT_NEAR(static_cast<double>(inkLeft), static_cast<double>(ink), 0.02 * static_cast<double>(ink))
            << sheet << ", " << widthLeft << " of " << width << " dots wide";
    }
}

// Sheets that nobody wants any more leave no back behind: the next batch begins with a front.
TEST_F(TwainSource, ScansAsManySheetsAsWanted) {
    ChooseSmallPage(TWPT_GRAY);
    ASSERT_TRUE(application.SetSwitch(CAP_DUPLEXENABLED, true));
    // The count is of sheets and not of pages: with both sides, 2 gives four pages and leaves
    // three of the five sheets.
    ASSERT_TRUE(application.Set(CAP_XFERCOUNT, TWTY_INT16, TW_INT16{2}));
    scanner->PutPaper("form*5");
    const auto take = [&] { return TakeBitmap(); };
    const std::vector<Page> pages = ScanBatch(take);
    ASSERT_EQ(pages.size(), 4U);
    EXPECT_EQ(scanner->SheetsLeft(), 3U);

    // Two batches stop after the front, each leaving its back unfetched. If a back were kept, the
    // second round would get it instead of a front. Three sheets were left, so one remains for the
    // batch below.
    for (int sheet = 0; sheet < 2; ++sheet) {
        ASSERT_TRUE(application.Enable(false));
        EXPECT_TRUE(TakeBitmap() == pages[0]);
        application.Disable();
    }
    EXPECT_TRUE(ScanBatch(take) == std::vector<Page>(pages.begin(), pages.begin() + 2));

    scanner->PutPaper("form*3");
    ASSERT_TRUE(application.Enable(false));
    TakeBitmap();
    // Two sheets of two sides are four pages, and one is taken. The number is known here because
    // CAP_XFERCOUNT still limits the batch.
    EXPECT_EQ(application.EndTransfer(), 3);
    TW_PENDINGXFERS pending{};
    // Stops the feeder with the sheet that has already gone through: nothing is pending any more,
    // and two of the three sheets still lie in the feeder.
    EXPECT_EQ(application.Call(DG_CONTROL, DAT_PENDINGXFERS, MSG_STOPFEEDER, &pending), TWRC_SUCCESS);
    EXPECT_EQ(application.Call(DG_CONTROL, DAT_PENDINGXFERS, MSG_GET, &pending), TWRC_SUCCESS);
    EXPECT_EQ(+pending.Count, 0);
    application.Disable();
    EXPECT_EQ(scanner->SheetsLeft(), 2U);
}

// What the user does in the source's own window.
TEST_F(TwainSource, ScansWhatItsWindowSays) {
    scanner->PutPaper("form*2");
    ASSERT_TRUE(application.Enable(true)) << application.Condition();
    const HWND window = OwnWindow();
    ASSERT_NE(window, 0U);
    EXPECT_THAT(CheckPages(window, testing::TempDir() + "settings"), IsEmpty());
    constexpr int preview = 1302;
    // The paper size and the preview are tried with the flatbed first. The size then has to stay
    // when the source changes to the feeder, as the pages below have the width of an A5 sheet.
    ChooseInWindow(SourceBox, "Flatbed");
    ChooseInWindow(PaperBox, "A5");
    scanner->LayOnGlass("letter");
    ClickControl(GetDlgItem(window, preview));
    EXPECT_THAT(CheckPages(window, testing::TempDir() + "preview"), IsEmpty());
    ChooseInWindow(SourceBox, "Feeder, both sides");
    ChooseInWindow(ImageBox, "Gray");
    ChooseInWindow(ResolutionBox, "100");
    ClickControl(GetDlgItem(window, IDOK));

    ASSERT_EQ(application.WaitForSource(), MSG_XFERREADY);
    int pages = 0;
    // Two sheets with both sides make four pages; the limit of 10 only ends a loop that would go
    // on for ever.
    do {
        const Page page = TakeBitmap();
        // 5.83 * 100 is 583 dots. At 8 bits a dot is a byte, and rows are cut to a multiple of 4,
        // which gives 580.
        EXPECT_EQ(page.width, 580);  // 5.83 inches, in whole words
        EXPECT_EQ(page.lines, 827);
        EXPECT_EQ(page.bits, 8);
        ++pages;
    } while (application.EndTransfer() != 0 && pages < 10);
    EXPECT_EQ(pages, 4);
    // A change followed by Cancel must not be saved: the file still has to say 100 below, the
    // value that OK confirmed.
    ChooseInWindow(ResolutionBox, "300");  // and thinks better of it
    ClickControl(GetDlgItem(window, IDCANCEL));
    EXPECT_EQ(application.WaitForSource(), MSG_CLOSEDSREQ);
    application.Disable();
    EXPECT_EQ(OwnWindow(), 0U);
    EXPECT_EQ(GetPrivateProfileInt("1", "XRes", 0, settingsFile), 100U);
    EXPECT_EQ(GetPrivateProfileInt("1", "Master Gamma Value", 0, settingsFile), 140U);
}

TEST_F(TwainSource, ShowsThePageBefore) {
    scanner->LayOnGlass("photo");
    // The page can only equal the preview when both have the same resolution, as they are compared
    // byte by byte.
    ASSERT_TRUE(application.SetMeasure(ICAP_XRESOLUTION, 50));  // as previews have
    ASSERT_TRUE(application.SetSwitch(CAP_FEEDERENABLED, false));
    ASSERT_TRUE(application.Enable(true));
    constexpr int preview = 1302;
    ClickControl(GetDlgItem(OwnWindow(), preview));
    ClickControl(GetDlgItem(OwnWindow(), IDOK));
    ASSERT_EQ(application.WaitForSource(), MSG_XFERREADY);
    // The preview is also left as a file beside the settings, and the real scan has to show the
    // same picture.
    EXPECT_TRUE(TakeBitmap() == ReadFile(std::string(userFolder) + "cvpre.bmp"));
    application.Disable();
    // Written while the source is open but disabled; the next window has to take it over. The
    // measures count 300 to an inch, so 960 are 3.2 inches, or 160 dots at the preview's 50.
    for (const char* key : {"Prescan X", "Prescan Width"})
        WritePrivateProfileString("1", key, "960", settingsFile);
    ASSERT_TRUE(application.Enable(true));
    ClickControl(GetDlgItem(OwnWindow(), preview));
    EXPECT_THAT(CheckPages(OwnWindow(), testing::TempDir() + "part"), IsEmpty());
    EXPECT_EQ(ReadFile(std::string(userFolder) + "cvpre.bmp").width, 160);
    application.Disable();
}

TEST_F(TwainSource, IsSetUpWithoutAScan) {
    ASSERT_TRUE(application.Set(CAP_XFERCOUNT, TWTY_INT16, TW_INT16{2}));
    TW_USERINTERFACE userInterface{TRUE, FALSE, 0};
    ASSERT_EQ(application.Call(DG_CONTROL, DAT_USERINTERFACE, MSG_ENABLEDSUIONLY, &userInterface),
              TWRC_SUCCESS);
    const HWND window = FindWindow(nullptr, "Scan with OSTREL");
    constexpr int brightness = 1105;
    // Moving a slider by message sends no notification, so the WM_HSCROLL below tells the window
    // that it has moved.
    SendDlgItemMessage(window, brightness, TBM_SETPOS, TRUE, 130);
    SendMessage(window, WM_HSCROLL, 0, static_cast<LPARAM>(GetDlgItem(window, brightness)));
    constexpr std::pair<int, const char*> boxes[] = {
        {1107, "AutoCrop"}, {1108, "Descreen Mode"}, {1109, "Sharpen Mode"}};
    // The boxes start unchecked here, so one click switches each of them on, and the file has to
    // hold more than 0 for it afterwards.
    for (const auto& [box, setting] : boxes) ClickControl(GetDlgItem(window, box));
    ClickControl(GetDlgItem(window, IDOK));
    EXPECT_EQ(application.WaitForSource(), MSG_CLOSEDSOK);
    application.Disable();
    EXPECT_EQ(GetPrivateProfileInt("1", "Master Brightness", 0, settingsFile), 130U);
    for (const auto& [box, setting] : boxes)
        EXPECT_GT(GetPrivateProfileInt("1", setting, 0, settingsFile), 0U) << setting;
    // The count isn't shown in the window and must come through its OK unchanged.
    EXPECT_EQ(Get(application, CAP_XFERCOUNT, MSG_GETCURRENT).At<TW_INT16>(2), 2);

    ASSERT_EQ(application.Call(DG_CONTROL, DAT_USERINTERFACE, MSG_ENABLEDSUIONLY, &userInterface),
              TWRC_SUCCESS);
    constexpr int defaults = 1303;
    const HWND again = FindWindow(nullptr, "Scan with OSTREL");
    // Defaults fills the window only. As Cancel follows, the 130 saved before has to stay in the
    // file.
    ClickControl(GetDlgItem(again, defaults));
    ClickControl(GetDlgItem(again, IDCANCEL));
    EXPECT_EQ(application.WaitForSource(), MSG_CLOSEDSREQ);
    application.Disable();
    EXPECT_EQ(GetPrivateProfileInt("1", "Master Brightness", 0, settingsFile), 130U);
}

// A letter goes through the middle of a feeder. This scanner has nothing else.
TEST_F(TwainSource, HasDefaultsForAScannerWithoutAGlass) {
    // The source is closed before its scanner goes away and opened after the other one is there,
    // so that it looks for its scanner anew.
    application.Close();
    scanner->Unplug();
    const auto feeder = sim::FindScanner("feeder");
    feeder->PlugIn();
    ASSERT_TRUE(application.Open()) << application.Condition();
    ASSERT_TRUE(application.Enable(true));
    const HWND window = FindWindow(nullptr, "Scan with OSTREL");
    constexpr int defaults = 1303;
    ClickControl(GetDlgItem(window, defaults));
    EXPECT_THAT(CheckPages(window, testing::TempDir() + "feeder"), IsEmpty());
    ClickControl(GetDlgItem(window, IDOK));
    EXPECT_EQ(application.WaitForSource(), MSG_XFERREADY);
    // A letter has 8.5 * 300 = 2550 dots; 2544 is the next multiple of 16 below that.
    EXPECT_EQ(TakeBitmap().width, 2544);
    application.Disable();
    application.Close();
    // Checked here because TearDown looks only at the flatbed's complaints. The scanner is
    // unplugged again so that later tests don't find it.
    EXPECT_THAT(feeder->Complaints(), IsEmpty());
    feeder->Unplug();
    EXPECT_EQ(GetPrivateProfileInt("1", "Scan Method", 0, settingsFile), 1U);
    // The feeder has 2630 dots and the letter 2550, so (2630 - 2550) / 2 = 40 are left on either
    // side.
    EXPECT_EQ(GetPrivateProfileInt("1", "x", 0, settingsFile), (2630U - 2550) / 2);
    EXPECT_EQ(GetPrivateProfileInt("1", "Cx", 0, settingsFile), 2550U);
}

// A page that nobody has fetched isn't announced again in the next batch, whose user hasn't decided yet.
TEST_F(TwainSource, AnnouncesEachPageInItsBatch) {
    // This batch announces a page, but is ended before anybody has heard of it.
    ASSERT_TRUE(application.Enable(false));
    application.Disable();
    ASSERT_TRUE(application.Enable(true));
    MSG message{};
    // The window is open and no button has been clicked. An announcement here could only come from
    // the batch before.
    EXPECT_EQ(application.Hear(message), MSG_NULL);
    application.Disable();
    while (PeekMessage(&message, 0, 0, 0, PM_REMOVE)) DispatchMessage(&message);

    ASSERT_TRUE(application.Enable(false));
    // Takes the waking message out of the queue without showing it to the source. The announcement
    // must not depend on it, so it is still there to be heard below.
    EXPECT_TRUE(PeekMessage(&message, 0, 0, 0, PM_REMOVE));  // wakes who has no window, too
    // A second Enable is refused, as the source is already enabled, and the waiting announcement
    // has to survive the refusal.
    EXPECT_FALSE(application.Enable(false));                 // and takes nothing away
    EXPECT_EQ(application.Hear(message), MSG_XFERREADY);
    application.Disable();
}

// Asking for another way between two strips doesn't give the sheet up.
TEST_F(TwainSource, ChangesItsWayBetweenPagesOnly) {
    ChooseSmallPage(TWPT_RGB);
    scanner->PutPaper("form*2");
    ASSERT_TRUE(application.Enable(false));
    Bytes buffer(70000);
    TW_IMAGEMEMXFER strip{};
    strip.Memory = {0, static_cast<TW_UINT32>(buffer.size()), buffer.data()};
    // TWRC_SUCCESS and not TWRC_XFERDONE: a colour page at 100 dots has 1200000 bytes and the
    // buffer takes 70000, so the page is now half way.
    EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGEMEMXFER, MSG_GET, &strip), TWRC_SUCCESS);
    TW_SETUPFILEXFER setup{};
    EXPECT_EQ(application.Call(DG_CONTROL, DAT_SETUPFILEXFER, MSG_GET, &setup), TWRC_FAILURE);
    EXPECT_EQ(application.Condition(), TWCC_SEQERROR);
    EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGEMEMXFER, MSG_GET, &strip), TWRC_SUCCESS);
    EXPECT_GT(+strip.YOffset, 0U);
    application.Disable();
    // The same question is allowed once the batch is over, so it was the time and not the question
    // that was wrong.
    EXPECT_EQ(application.Call(DG_CONTROL, DAT_SETUPFILEXFER, MSG_GET, &setup), TWRC_SUCCESS);
}

TEST_F(TwainSource, StopsAfterASheetWhenItMayNotFeedOn) {
    ChooseSmallPage(TWPT_GRAY);
    ASSERT_TRUE(application.SetSwitch(CAP_DUPLEXENABLED, true));
    // Without automatic feeding a batch ends after one sheet with its two sides, so every new
    // batch leaves one sheet less.
    ASSERT_TRUE(application.SetSwitch(CAP_AUTOFEED, false));
    scanner->PutPaper("form*3");
    for (const std::size_t left : {2U, 1U}) {
        EXPECT_EQ(ScanBatch([&] { return TakeBitmap(); }).size(), 2U);
        EXPECT_EQ(scanner->SheetsLeft(), left);
    }
}

TEST_F(TwainSource, PassesCommandsThrough) {
    // A SCSI INQUIRY: 0x12 is the command, and its fifth byte the length of the answer that is
    // wanted.
    std::uint8_t inquiry[] = {0x12, 0, 0, 0, 36, 0};
    // One byte more than is asked for, so that the answer stays terminated and can be read as
    // text.
    char answer[37] = "";
    TW_PASSTHRU request{inquiry, sizeof(inquiry), TWDR_GET, answer, 36, 0};
    ASSERT_EQ(application.Call(DG_CONTROL, DAT_PASSTHRU, MSG_PASSTHRU, &request), TWRC_SUCCESS);
    // In the answer to an INQUIRY the names of maker and product begin at byte 8.
    EXPECT_THAT(answer + 8, HasSubstr("OSTREL s15"));
    Bytes room(255);
    // Command and request must name the same length. The scanner has less to say than 255 bytes,
    // and DataBytesXfered has to tell the 96 that came.
    inquiry[4] = 255;
    TW_PASSTHRU longer{inquiry, sizeof(inquiry), TWDR_GET, room.data(), 255, 0};
    ASSERT_EQ(application.Call(DG_CONTROL, DAT_PASSTHRU, MSG_PASSTHRU, &longer), TWRC_SUCCESS);
    EXPECT_EQ(+longer.DataBytesXfered, 96U);
    // No SCSI command is as short as 3 bytes, so the source refuses it before the scanner gets to
    // see it.
    request.CommandBytes = 3;
    EXPECT_EQ(application.Call(DG_CONTROL, DAT_PASSTHRU, MSG_PASSTHRU, &request), TWRC_FAILURE);
    EXPECT_EQ(application.Condition(), TWCC_BADVALUE);
}

// The next application's user couldn't see in the window why his pages look so.
TEST_F(TwainSource, KeepsWhatItsWindowDoesntShowForOneApplication) {
    const auto isMirrored = [](TwainApplication& of) {
        return Get(of, ICAP_FLIPROTATION, MSG_GETCURRENT).At<TW_UINT16>(2) == 37399 &&
               Get(of, ICAP_FILTER, MSG_GETCURRENT).At<TW_UINT16>(2) == TWFT_BLUE;
    };
    // Two settings that the window doesn't show, and a resolution that it does. The first two have
    // to stay with this application, while the resolution goes over to the next one.
    ASSERT_TRUE(application.SetNumber(ICAP_FLIPROTATION, 37399));
    ASSERT_TRUE(application.SetNumber(ICAP_FILTER, TWFT_BLUE));
    ASSERT_TRUE(application.SetMeasure(ICAP_XRESOLUTION, 150));
    application.Close();
    ASSERT_TRUE(application.Open());
    EXPECT_TRUE(isMirrored(application));
    TW_CUSTOMDSDATA kept{};
    // Fetched while the first application has its own settings, to be given to the other one at
    // the end.
    EXPECT_EQ(application.Call(DG_CONTROL, DAT_CUSTOMDSDATA, MSG_GET, &kept), TWRC_SUCCESS);
    application.Close();
    TwainApplication another("Another");
    ASSERT_TRUE(another.Open());
    EXPECT_FALSE(isMirrored(another));
    EXPECT_EQ(Get(another, ICAP_XRESOLUTION, MSG_GETCURRENT).At<TW_INT16>(2), 150);
    another.Close();
    ASSERT_TRUE(application.Open());
    EXPECT_TRUE(isMirrored(application));
    application.Close();
    ASSERT_TRUE(another.Open());
    EXPECT_FALSE(isMirrored(another));
    // Data that an application hands over itself counts as its own choice, so it has to be there
    // again after closing and opening.
    EXPECT_EQ(another.Call(DG_CONTROL, DAT_CUSTOMDSDATA, MSG_SET, &kept),
              TWRC_SUCCESS);  // what it's given stays
    GlobalFree(kept.hData);
    another.Close();
    ASSERT_TRUE(another.Open());
    EXPECT_TRUE(isMirrored(another));
}

// Who writes into the settings file finds it on his pages.
TEST_F(TwainSource, TakesWhatOnlyItsFileCanSay) {
    // The value is written while the source is closed, as it reads the file when it opens. Writing
    // nullptr deletes the key, so that the next call tries its own key alone.
    const auto scan = [&](const char* section, const char* key, const char* value) {
        application.Close();
        WritePrivateProfileString(section, key, value, settingsFile);
        EXPECT_TRUE(application.Open());
        scanner->PutPaper("photo");
        const std::vector<Page> pages = ScanBatch([&] { return TakeBitmap(); });
        WritePrivateProfileString(section, key, nullptr, settingsFile);
        return pages;
    };
    ASSERT_TRUE(application.SetMeasure(ICAP_XRESOLUTION, 75));
    // The measure for the others takes the same way through closing, writing and opening, so a
    // difference below comes from the key and not from the way.
    const std::vector<Page> usual = scan("1", "Scan Speed", "0");
    for (const char* key : {"Red Hue", "Red Saturation", "Green Saturation", "Blue Lightness"})
        EXPECT_FALSE(scan("1", key, "50") == usual) << key;
    EXPECT_FALSE(scan("Corvane Scanner", "AutoLevel", "1") == usual);
}

// The older file of that name stays when the new one can't be written.
TEST_F(TwainSource, LosesNoFile) {
    ModalScript user;
    ChooseSmallPage(TWPT_RGB);
    scanner->PutPaper("form*2");
    ASSERT_TRUE(application.Enable(false));
    const Page before = TakeFile();
    application.EndTransfer();
    // A write beyond the limit raises SIGXFSZ, which would end the whole test program. When it is
    // ignored, the write just fails.
    const auto usual = std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // The page has 1200000 bytes, so the file can't be finished. Only the soft limit is lowered;
    // the hard one stays, so that the old limit can be set again.
    const rlimit small{100'000, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGEFILEXFER, MSG_GET, nullptr), TWRC_FAILURE);
    // The limit holds for the whole process, test reports and settings included, so it is lifted
    // before anything else is written.
    setrlimit(RLIMIT_FSIZE, &limit);
    std::signal(SIGXFSZ, usual);
    EXPECT_EQ(application.Condition(), TWCC_FILEWRITEERROR);
    application.Disable();
    // The second page went to the same name and failed half way. The file must still hold the
    // first one, so it can't have been overwritten in place.
    EXPECT_TRUE(ReadFile() == before);

    scanner->PutPaper("form");
    const std::size_t sheets = scanner->SheetsLeft();
    ASSERT_TRUE(application.Enable(false));
    // The folder doesn't exist. Setting the name is accepted, the transfer fails, and no sheet may
    // have been fed for it.
    TW_SETUPFILEXFER setup{"C:\\Missing\\page.bmp", TWFF_BMP, 0};
    EXPECT_EQ(application.Call(DG_CONTROL, DAT_SETUPFILEXFER, MSG_SET, &setup), TWRC_SUCCESS);
    EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGEFILEXFER, MSG_GET, nullptr), TWRC_FAILURE);
    application.Disable();
    EXPECT_EQ(scanner->SheetsLeft(), sheets);
}

TEST_F(TwainSource, TellsAnotherApplicationThatItIsTaken) {
    // The fixture's application already has the source open, so the second one must be refused
    // with a reason that it can show its user.
    TwainApplication another("Another");
    EXPECT_FALSE(another.Open());
    EXPECT_EQ(another.Condition(), TWCC_MAXCONNECTIONS);
}

// One application's way to count black turns no page into a negative, neither its own nor the next one's.
TEST_F(TwainSource, CountsBlackAsItsApplicationDoes) {
    const std::function<Page()> bitmap = [&] { return TakeBitmap(); }, strips = [&] { return TakeStrips(); };
    const auto scan = [&](const auto& take) {
        scanner->PutPaper("photo");
        return ScanBatch(take, true).front();
    };
    // Turns bits as well as levels. That is right for black and white only because 800 dots fill
    // their 100 bytes, with no padding bits that would turn too.
    const auto turned = [](Bytes levels) {
        for (std::uint8_t& level : levels) level = ~level;
        return levels;
    };
    for (const int pixels : {TWPT_BW, TWPT_GRAY, TWPT_RGB, TWPT_PALETTE}) {
        SCOPED_TRACE(pixels);
        ChooseSmallPage(pixels);
        const Page usual = scan(bitmap), usualStrips = scan(strips);
        ASSERT_TRUE(application.SetNumber(ICAP_PIXELFLAVOR, TWPF_VANILLA));
        const Page vanilla = scan(bitmap);
        // True for black and white and for grey, where the flavour also changes the palette of a
        // bitmap. Colours have no palette, and in TWPT_PALETTE the bytes are indexes.
        const bool hasLevels = pixels != TWPT_PALETTE, isGrey = hasLevels && pixels != TWPT_RGB;
        // In a bitmap bytes and palette turn together, so it looks the same: 0 becomes 255, and
        // entry 0 is now white. Colour bitmaps stay as they are, since a DIB has a fixed meaning
        // for them.
        EXPECT_TRUE(vanilla.pixels == (isGrey ? turned(usual.pixels) : usual.pixels));
        EXPECT_EQ(vanilla.levelOfZero, isGrey ? 255 : usual.levelOfZero);
        // Strips carry no palette that could make up for it, so here the levels of colours turn as
        // well. Indexes stay.
        EXPECT_TRUE(scan(strips).pixels == (hasLevels ? turned(usualStrips.pixels) : usualStrips.pixels));
        // The flavour lasts for one session only, so after opening again the usual page has to
        // come back without a word from the application.
        application.Close();
        ASSERT_TRUE(application.Open());
        EXPECT_TRUE(scan(bitmap) == usual);
    }
}

// The feeder takes sheets in its middle, the glass in its corner, whatever is chosen first.
TEST_F(TwainSource, ShowsTheSheetWhereItLies) {
    const auto left = [&] {
        TW_IMAGELAYOUT layout{};
        EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGELAYOUT, MSG_GET, &layout), TWRC_SUCCESS);
        return layout.Frame.Left.Whole + layout.Frame.Left.Frac / 65536.0;
    };
    ASSERT_TRUE(application.SetSwitch(CAP_FEEDERENABLED, true));
    ASSERT_TRUE(application.SetNumber(ICAP_SUPPORTEDSIZES, TWSS_A5));
    const double inFeeder = left();
    // A5 is about 5.83 inches wide and the feeder 8.77, so the sheet begins (8.77 - 5.83) / 2 =
    // 1.47 inches from the edge.
    EXPECT_GT(inFeeder, 1);
    ASSERT_TRUE(application.SetSwitch(CAP_FEEDERENABLED, false));
    EXPECT_EQ(left(), 0);
    ASSERT_TRUE(application.SetSwitch(CAP_FEEDERENABLED, true));
    EXPECT_EQ(left(), inFeeder);
    TW_IMAGELAYOUT usual{};
    EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGELAYOUT, MSG_RESET, &usual), TWRC_SUCCESS);
    EXPECT_GT(left(), 0);  // the feeder is wider than a letter
    const auto fix = TwainApplication::ToFix;
    // A frame that begins at 0 and has the size of a known paper is taken for a sheet of it and
    // moved to where the feeder takes it. For A4 that gives (8.77 - 8.3) / 2 = 0.23 inches.
    for (const auto& [width, length, size] : {std::tuple{8.3, 11.7, TWSS_A4LETTER}, {5.8, 8.3, TWSS_A5}}) {
        ASSERT_TRUE(
            application.Set(ICAP_FRAMES, TWTY_FRAME, TW_FRAME{fix(0), fix(0), fix(width), fix(length)}));
        EXPECT_NEAR(left(), (2630 / 300.0 - width) / 2, 0.01);
        EXPECT_EQ(Get(application, ICAP_SUPPORTEDSIZES, MSG_GETCURRENT).At<TW_UINT16>(2), size);
    }
}

// It's no brightness of other pages, and waits until there are such.
TEST_F(TwainSource, HasALimitForBlackAndWhiteOnly) {
    const auto now = [&](TW_UINT16 id) { return Get(application, id, MSG_GETCURRENT).At<TW_FIX32>(2).Whole; };
    ASSERT_TRUE(application.SetNumber(ICAP_PIXELTYPE, TWPT_BW));
    ASSERT_TRUE(application.SetMeasure(ICAP_THRESHOLD, 60));
    // The limit is set and has to be there after closing; only then is it tried whether it leaks
    // into the brightness of grey pages.
    application.Close();
    ASSERT_TRUE(application.Open());
    EXPECT_EQ(now(ICAP_THRESHOLD), 60);
    ASSERT_TRUE(application.SetNumber(ICAP_PIXELTYPE, TWPT_GRAY));
    EXPECT_EQ(now(ICAP_BRIGHTNESS), 0);
    ASSERT_TRUE(application.SetMeasure(ICAP_BRIGHTNESS, 200));
    // Set while pages are grey, where it has no effect yet. It has to show as soon as pages are
    // black and white, and must leave the brightness at 200 meanwhile.
    ASSERT_TRUE(application.SetMeasure(ICAP_THRESHOLD, 200));
    ASSERT_TRUE(application.SetNumber(ICAP_PIXELTYPE, TWPT_BW));
    EXPECT_EQ(now(ICAP_THRESHOLD), 200);
    ASSERT_TRUE(application.SetNumber(ICAP_PIXELTYPE, TWPT_RGB));
    EXPECT_EQ(now(ICAP_BRIGHTNESS), 200);
    application.Close();
    ASSERT_TRUE(application.Open());
    for (const int type : {TWPT_BW, TWPT_RGB}) ASSERT_TRUE(application.SetNumber(ICAP_PIXELTYPE, type));
    EXPECT_EQ(now(ICAP_BRIGHTNESS), 200) << "the user's, who was asked for black and white in between";
}

// Whichever program scans in between, with a limit of its own or without.
TEST_F(TwainSource, KeepsHowLightItsUserWantsHisPages) {
    constexpr int brightness = 1105;
    TwainApplication another("Another");
    // What is chosen in the window, the same as a pixel type, the type that the other program uses
    // in between, the capability that shows the result and the value it should have. The slider at
    // 130 appears as a brightness of 300 or, for black and white, as a limit of 89.
    const std::tuple<const char*, int, int, TW_UINT16, int> cases[] = {
        {"Black and white", TWPT_BW, TWPT_RGB, ICAP_THRESHOLD, 89},
        {"Gray", TWPT_GRAY, TWPT_BW, ICAP_BRIGHTNESS, 300},
        {"Gray", TWPT_GRAY, TWPT_RGB, ICAP_BRIGHTNESS, 300},
    };
    for (const auto& [image, type, othersType, told, value] : cases) {
        ASSERT_TRUE(application.Enable(true));
        ChooseInWindow(ImageBox, image);
        SendDlgItemMessage(OwnWindow(), brightness, TBM_SETPOS, TRUE, 130);
        SendMessage(OwnWindow(), WM_HSCROLL, 0, static_cast<LPARAM>(GetDlgItem(OwnWindow(), brightness)));
        ClickControl(GetDlgItem(OwnWindow(), IDOK));
        EXPECT_EQ(application.WaitForSource(), MSG_XFERREADY);
        application.Disable();
        application.Close();
        // The other program sets both limit and brightness, whatever its pixel type, so both ways
        // to spoil the user's choice are tried.
        ASSERT_TRUE(another.Open());
        ASSERT_TRUE(another.SetNumber(ICAP_PIXELTYPE, othersType));
        ASSERT_TRUE(another.SetMeasure(ICAP_THRESHOLD, 60));
        ASSERT_TRUE(another.SetMeasure(ICAP_BRIGHTNESS, 500));
        another.Close();
        ASSERT_TRUE(application.Open());
        ASSERT_TRUE(application.SetNumber(ICAP_PIXELTYPE, type));
        EXPECT_EQ(Get(application, told, MSG_GETCURRENT).At<TW_FIX32>(2).Whole, value) << image;
    }
}

TEST_F(TwainSource, KeepsABrightnessForTheKindOfPagesThatItWasSaidFor) {
    const auto limit = [&] {
        EXPECT_TRUE(application.SetNumber(ICAP_PIXELTYPE, TWPT_BW));
        return Get(application, ICAP_THRESHOLD, MSG_GETCURRENT).At<TW_FIX32>(2).Whole;
    };
    ASSERT_TRUE(application.SetNumber(ICAP_PIXELTYPE, TWPT_GRAY));
    ASSERT_TRUE(application.SetMeasure(ICAP_BRIGHTNESS, 300));
    // Within the session the brightness of 300 carries over and appears as a limit of 89. After
    // opening again the limit is back at its default of 128, while grey pages still have their
    // 300.
    EXPECT_EQ(limit(), 89) << "what comes next may be meant";
    application.Close();
    ASSERT_TRUE(application.Open());
    EXPECT_EQ(limit(), 128);
    ASSERT_TRUE(application.SetNumber(ICAP_PIXELTYPE, TWPT_GRAY));
    EXPECT_EQ(Get(application, ICAP_BRIGHTNESS, MSG_GETCURRENT).At<TW_FIX32>(2).Whole, 300);
}

// Who reads texts has no use for photographs, until he says so.
TEST_F(TwainSource, OffersInItsWindowWhatItsApplicationTakes) {
#pragma pack(push, 2)
    // An enumeration with a single item, built by hand: type at 0, count at 2, the two indexes at
    // 6 and 10, the item at 14. The packing matters, as count would otherwise move to 4.
    struct {
        TW_UINT16 type = TWTY_UINT16;
        TW_UINT32 count = 1, current = 0, usual = 0;
        TW_UINT16 items[1] = {TWPT_BW};
    } list;
#pragma pack(pop)
    // Tells the source which pixel type the application can take. The container belongs to the
    // application before and after the call, so it is freed here.
    const auto takeOnly = [&](TW_UINT16 type) {
        list.items[0] = type;
        TW_CAPABILITY capability{ICAP_PIXELTYPE, TWON_ENUMERATION, GlobalAlloc(GHND, sizeof(list))};
        std::memcpy(GlobalLock(capability.hContainer), &list, sizeof(list));
        GlobalUnlock(capability.hContainer);
        EXPECT_EQ(application.Call(DG_CONTROL, DAT_CAPABILITY, MSG_SET, &capability), TWRC_SUCCESS);
        GlobalFree(capability.hContainer);
    };
    takeOnly(TWPT_BW);
    // Twice, as the restriction has to hold for the second batch too and not just until the window
    // closes.
    for (int stack = 0; stack < 2; ++stack) {
        ASSERT_TRUE(application.Enable(true));
        EXPECT_EQ(SendDlgItemMessage(OwnWindow(), ImageBox, CB_GETCOUNT, 0, 0),
                  2);  // with and without a pattern
        ClickControl(GetDlgItem(OwnWindow(), IDOK));
        EXPECT_EQ(application.WaitForSource(), MSG_XFERREADY);
        application.Disable();
    }
    // The restriction binds the user's choice in the window, not the application: it can name
    // another type at any time.
    takeOnly(TWPT_RGB);
}

TEST_F(TwainSource, KeepsItsUnitsWhenALayoutIsImpossible) {
    const auto fix = TwainApplication::ToFix;
    ASSERT_TRUE(application.SetNumber(ICAP_UNITS, TWUN_CENTIMETERS));
    const auto set = [&](double width, double length) {
        TW_IMAGELAYOUT layout{{fix(0), fix(0), fix(width), fix(length)}, 1, 1, 1};
        return application.Call(DG_IMAGE, DAT_IMAGELAYOUT, MSG_SET, &layout);
    };
    // 100 cm are more than any sheet here, and 0.4 cm are too little to scan. Both must be refused
    // with the units left alone.
    for (const double size : {100.0, 0.4}) {
        EXPECT_EQ(set(size, size), TWRC_FAILURE);
        EXPECT_EQ(application.Condition(), TWCC_BADVALUE);
    }
    // Possible in centimetres only: 20 inches would be wider than the feeder. Success therefore
    // shows that the units have survived the two refusals, and the answer has to be in them too.
    EXPECT_EQ(set(20, 25), TWRC_SUCCESS);
    TW_IMAGELAYOUT layout{};
    EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGELAYOUT, MSG_GET, &layout), TWRC_SUCCESS);
    EXPECT_NEAR(layout.Frame.Right.Whole + layout.Frame.Right.Frac / 65536.0, 20, 0.01);
}

TEST_F(TwainSource, KnowsPaperSizesInTheirOwnUnits) {
    const auto fix = TwainApplication::ToFix;
    ASSERT_TRUE(application.SetNumber(ICAP_UNITS, TWUN_CENTIMETERS));
    // Measures in centimetres are no round numbers in inches: 21.0 cm are 8.268 inches. The sizes
    // must be known in spite of that rounding.
    for (const auto& [width, length, size] :
         {std::tuple{21.0, 29.7, TWSS_A4LETTER}, {14.8, 21.0, TWSS_A5}, {17.6, 25.0, TWSS_B5LETTER}}) {
        ASSERT_TRUE(
            application.Set(ICAP_FRAMES, TWTY_FRAME, TW_FRAME{fix(0), fix(0), fix(width), fix(length)}));
        EXPECT_EQ(Get(application, ICAP_SUPPORTEDSIZES, MSG_GETCURRENT).At<TW_UINT16>(2), size) << width;
    }
}

// A user who clicks twice leaves the application with the source that it has.
TEST_F(TwainSource, StaysOpenWhenItIsOpenedAgain) {
    const auto before = Get(application, ICAP_PIXELTYPE, MSG_GETCURRENT);
    // The second attempt fails, and the source must still answer as before. A single Close has to
    // be enough then, which the last Open shows.
    EXPECT_FALSE(application.OpenAgain());
    EXPECT_EQ(Get(application, ICAP_PIXELTYPE, MSG_GETCURRENT).bytes, before.bytes);
    application.Close();
    EXPECT_TRUE(application.Open());
}

// Message boxes turn all messages, and with them the application may come back in the middle of a call.
TEST_F(TwainSource, EndsNoCallThatIsUnderWay) {
    ModalScript user;
    // Runs while a message box of the source is open, so in the middle of a transfer or of
    // opening. Disabling, closing the source and closing the manager must each be refused, since
    // the call under way still needs what they would take down.
    user.onMessage([&](const ShownMessage&) {
        TW_USERINTERFACE userInterface{};
        TW_IDENTITY record{};
        HWND window = 0;
        EXPECT_EQ(application.Call(DG_CONTROL, DAT_USERINTERFACE, MSG_DISABLEDS, &userInterface),
                  TWRC_FAILURE);
        EXPECT_NE(application.Condition(), TWCC_SUCCESS);
        EXPECT_EQ(application.Ask(DG_CONTROL, DAT_IDENTITY, MSG_CLOSEDS, &record), TWRC_FAILURE);
        EXPECT_EQ(application.Ask(DG_CONTROL, DAT_PARENT, MSG_CLOSEDSM, &window), TWRC_FAILURE);
        return 0;
    });
    ASSERT_TRUE(application.Enable(false));
    TW_UINT32 handle = 0;
    // There is no paper, so the source shows a box here and the callback gets its turn.
    EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGENATIVEXFER, MSG_GET, &handle), TWRC_CANCEL);
    application.Disable();
    application.Close();
    // Without a scanner Open shows the second box; there the same three refusals are expected.
    scanner->Unplug();
    EXPECT_FALSE(application.Open());
    EXPECT_EQ(user.messages().size(), 2U);
    scanner->PlugIn();
    EXPECT_TRUE(application.Open());
}

// Some show its size beside their progress bar.
TEST_F(TwainSource, LeavesAPageAloneThatAnotherThreadAsksFor) {
    // The page taken alone is the measure for the one taken while another thread interferes; both
    // sheets show the same form.
    ChooseSmallPage(TWPT_GRAY);
    scanner->PutPaper("form*2");
    ASSERT_TRUE(application.Enable(false));
    const Page alone = TakeBitmap();
    EXPECT_EQ(application.EndTransfer(), -1);
    constexpr int read = 0x28;
    // Answers to this command, which reads the picture, take 200 ms. The other thread asks every 5
    // ms or so, and thus surely meets the transfer.
    scanner->AnswerLate(std::chrono::milliseconds(200), read);
    std::atomic<bool> isOver = false;
    int refused = 0, isDark = 0;
    auto* const switchOff = FindExport<int()>(GetModuleHandle("ostrel.ds"), "LampOff");
    std::thread window([&] {
        TW_IMAGEINFO info{};
        for (; !isOver; Sleep(5)) {
            const bool isRefused = application.Call(DG_IMAGE, DAT_IMAGEINFO, MSG_GET, &info) == TWRC_FAILURE;
            refused += isRefused;
            // The lamp must not go off while a page is being scanned. After the transfer it may,
            // so isOver is read again and such calls are left out.
            if (isRefused && !isOver) isDark += switchOff();
        }
    });
    const Page page = TakeBitmap();
    isOver = true;
    // The counters are plain integers that the thread writes, so they may be read only after it
    // has ended.
    window.join();
    EXPECT_GT(refused, 0);
    EXPECT_EQ(isDark, 0);
    EXPECT_TRUE(page == alone);
    application.Disable();
    // Shows that the function does work when nothing is going on, so the zero above means a
    // refusal and not a broken export.
    EXPECT_TRUE(switchOff());
}

// By their numbers, or in their order for who names none.
TEST_F(TwainSource, TellsWhatItIsAskedOfAPage) {
    scanner->PutPaper("form*1");
    ASSERT_TRUE(application.Enable(false));
    // The questions come after the page has been taken and before the batch ends, as they are
    // about the current page.
    TakeBitmap();
    constexpr TW_UINT16 pageNumber = TWEI_DOCUMENTNUMBER + 1, barCodes = 0x1206;
    // Room for two records: the second lies directly behind the one inside TW_EXTIMAGEINFO, where
    // NumInfos = 2 tells the source to look for it.
    struct {
        TW_EXTIMAGEINFO first;
        TW_INFO second;
    } asked{{2, {{barCodes, 0, 0, 0, 0}}}, {pageNumber, 0, 0, 0, 0}}, unnamed{{2, {}}, {}};
    ASSERT_EQ(application.Call(DG_IMAGE, DAT_EXTIMAGEINFO, MSG_GET, &asked), TWRC_SUCCESS);
    // With InfoID 0 the source fills in the numbers itself, beginning with TWEI_DOCUMENTNUMBER for
    // the first record and going on from there.
    ASSERT_EQ(application.Call(DG_IMAGE, DAT_EXTIMAGEINFO, MSG_GET, &unnamed), TWRC_SUCCESS);
    application.Disable();
    const auto tell = [](const TW_INFO& info) {
        return std::tuple(+info.InfoID, +info.CondCode, +info.NumItems);
    };
    EXPECT_EQ(tell(asked.first.Info[0]), std::tuple(barCodes, TWRC_INFONOTSUPPORTED, 0));
    EXPECT_EQ(tell(asked.second), std::tuple(pageNumber, TWCC_SUCCESS, 1));
    EXPECT_EQ(tell(unnamed.first.Info[0]), std::tuple(TWEI_DOCUMENTNUMBER, TWCC_SUCCESS, 1));
    EXPECT_EQ(tell(unnamed.second), std::tuple(pageNumber, TWCC_SUCCESS, 1));
}

// Programs open the manager before each scan, lose the record of their source, and scan on a thread that hasn't opened it.
// They keep all messages that are their own.
TEST_F(TwainSource, KnowsItsApplicationAgain) {
    const HWND own = CreateWindow("Static", "", 0, 0, 0, 1, 1, 0, 0, 0, nullptr);
    TW_IDENTITY lost{};
    const auto scan = [&] {
        constexpr UINT ours = WM_USER + 1;
        // Posted before Enable, so they stand in the queue before the source's own message. The
        // loop stops at the announcement, and by then all three must have been counted.
        for (int i = 0; i < 3; ++i) PostThreadMessage(GetCurrentThreadId(), ours, 0, 0);
        ASSERT_TRUE(application.Enable(false)) << application.Condition();
        int kept = 0;
        TW_UINT16 heard = MSG_NULL;
        // The inner loop empties the queue, the outer one waits for more. After 5 seconds it gives
        // up, so that a missing announcement fails the test instead of hanging it.
        for (const Deadline limit(5000); heard == MSG_NULL && !limit.Passed(); Sleep(1)) {
            for (MSG message{}; heard == MSG_NULL && PeekMessage(&message, 0, 0, 0, PM_REMOVE);) {
                // The message is offered to the source before it is used. TWRC_NOTDSEVENT says
                // that it belongs to the application, and TWMessage is where an announcement
                // arrives.
                TW_EVENT event{&message, MSG_NULL};
                const TW_UINT16 answer = application.Call(DG_CONTROL, DAT_EVENT, MSG_PROCESSEVENT, &event);
                kept += message.message == ours && answer == TWRC_NOTDSEVENT;
                heard = event.TWMessage;
            }
        }
        EXPECT_EQ(heard, MSG_XFERREADY);
        EXPECT_EQ(kept, 3);
        application.Disable();
    };
    // Once without a window and once with one. Opening the manager again succeeds, opening the
    // source again fails, as it is still open; the scan on a new thread has to work all the same.
    for (HWND window : {HWND(0), own}) {
        EXPECT_EQ(application.Ask(DG_CONTROL, DAT_PARENT, MSG_OPENDSM, &window), TWRC_SUCCESS);
        EXPECT_EQ(application.Ask(DG_CONTROL, DAT_IDENTITY, MSG_OPENDS, &lost), TWRC_FAILURE);
        std::thread(scan).join();
    }
    DestroyWindow(own);
    // The record is empty, and yet the source is found by the application that asks. Only then can
    // it be opened again.
    EXPECT_EQ(application.Ask(DG_CONTROL, DAT_IDENTITY, MSG_CLOSEDS, &lost), TWRC_SUCCESS);
    EXPECT_TRUE(application.Open());
}

TEST_F(TwainSource, KeepsItsApplicationInTheManager) {
    TwainApplication another("Another");
    HWND window = 0;
    // An application that still has a source open may not leave the manager; one that has none
    // may.
    EXPECT_EQ(application.Ask(DG_CONTROL, DAT_PARENT, MSG_CLOSEDSM, &window), TWRC_FAILURE);
    EXPECT_EQ(another.Ask(DG_CONTROL, DAT_PARENT, MSG_CLOSEDSM, &window), TWRC_SUCCESS);
}

// Each of them sees the source as if it were alone, though both keep their settings in one file.
TEST_F(TwainSource, KeepsApartWhoHasItOpenAtOnce) {
    const std::filesystem::path other = LinuxPath("C:\\Windows\\twain_32\\other");
    // A copy of the folder appears as a second source, with its own modules but the same settings
    // file.
    std::filesystem::copy(LinuxPath(folder), other);
    ModalScript user;
    // Chooses the second entry of the list, as the first is selected when the dialog opens, and
    // confirms it.
    user.onDialog([](HWND dialog) {
        SendDlgItemMessage(dialog, 1001, LB_SETCURSEL, 1, 0);
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    // The blanks around the name are meant: its settings must be found again under that name too.
    TwainApplication another(" Another ");
    TW_IDENTITY chosen{};
    ASSERT_EQ(another.Ask(DG_CONTROL, DAT_IDENTITY, MSG_USERSELECT, &chosen), TWRC_SUCCESS);
    const auto seesBlue = [](TwainApplication& of) {
        return Get(of, ICAP_FILTER, MSG_GETCURRENT).At<TW_UINT16>(2) == TWFT_BLUE;
    };
    const auto isMirrored = [](TwainApplication& of) {
        return Get(of, ICAP_FLIPROTATION, MSG_GETCURRENT).At<TW_UINT16>(2) == 37399;
    };

    ChooseSmallPage(TWPT_RGB);
    ASSERT_TRUE(application.SetNumber(ICAP_FLIPROTATION, 37399));
    // Fetched with the mirroring on and given back later, while the other application has already
    // saved settings of its own.
    TW_CUSTOMDSDATA kept{};
    EXPECT_EQ(application.Call(DG_CONTROL, DAT_CUSTOMDSDATA, MSG_GET, &kept), TWRC_SUCCESS);
    scanner->PutPaper("form*2");
    ASSERT_TRUE(application.Enable(true));
    ClickControl(GetDlgItem(OwnWindow(), IDOK));
    ASSERT_EQ(application.WaitForSource(), MSG_XFERREADY);
    // Taken before the other application comes in. The next page of the batch has to equal it,
    // although black and white and a blue filter were chosen meanwhile in the other copy.
    const Page first = TakeBitmap();
    EXPECT_EQ(application.EndTransfer(), -1);
    ASSERT_TRUE(another.Open()) << another.Condition();
    EXPECT_TRUE(another.SetNumber(ICAP_PIXELTYPE, TWPT_BW));
    EXPECT_TRUE(another.SetNumber(ICAP_FILTER, TWFT_BLUE));
    another.Close();
    EXPECT_TRUE(TakeBitmap() == first);
    application.Disable();

    EXPECT_EQ(application.Call(DG_CONTROL, DAT_CUSTOMDSDATA, MSG_SET, &kept), TWRC_SUCCESS);
    GlobalFree(kept.hData);
    EXPECT_TRUE(isMirrored(application));
    ASSERT_TRUE(another.Open());
    EXPECT_TRUE(seesBlue(another));
    EXPECT_FALSE(isMirrored(another));
    // Now this application closes last, with a change to save. What it writes must leave the
    // filter of the other one in the file and not add its own mirroring there.
    EXPECT_TRUE(application.SetMeasure(ICAP_XRESOLUTION, 75));
    another.Close();
    application.Close();
    ASSERT_TRUE(another.Open());
    EXPECT_TRUE(seesBlue(another));
    EXPECT_FALSE(isMirrored(another));
    another.Close();
    // Settings of an application without a name must not become those of everybody else.
    TwainApplication unnamed("");
    ASSERT_TRUE(unnamed.Open());
    EXPECT_TRUE(unnamed.SetNumber(ICAP_FLIPROTATION, 37399));
    unnamed.Close();
    ASSERT_TRUE(another.Open());
    EXPECT_FALSE(isMirrored(another));
    another.Close();
    // With the copy left behind, later tests would find two sources.
    std::filesystem::remove_all(other);
}

// An application that waits for a window which isn't there would wait for ever.
TEST_F(TwainSource, SaysThatItsWindowIsMissing) {
    const std::string privateFile = std::string(folder) + "\\ostrel32.ini";
    WritePrivateProfileString("English", "Standard", "missing.dll", privateFile.c_str());
    // Both messages need the window. The refusal must come at once, with a reason, instead of a
    // success after which no event would ever follow.
    for (const TW_UINT16 message : {MSG_ENABLEDS, MSG_ENABLEDSUIONLY}) {
        TW_USERINTERFACE userInterface{TRUE, FALSE, 0};
        EXPECT_EQ(application.Call(DG_CONTROL, DAT_USERINTERFACE, message, &userInterface), TWRC_FAILURE);
        EXPECT_EQ(application.Condition(), TWCC_NODS);
    }
    // The file was installed once for the suite, so the right module is entered again.
    WritePrivateProfileString("English", "Standard", "advui.dll", privateFile.c_str());
}

TEST_F(TwainSource, HasAWindowInGerman) {
    const std::string privateFile = std::string(folder) + "\\ostrel32.ini";
    // Written while the source is already open, so the language has to be looked up when the
    // window is shown. Deleting the key at the end gives the choice back to the language of the
    // user.
    WritePrivateProfileString("LANGUAGE", "LANGUAGE", "German", privateFile.c_str());
    ASSERT_TRUE(application.Enable(true));
    const HWND window = FindWindow(nullptr, "Mit OSTREL scannen");
    EXPECT_THAT(CheckPages(window, testing::TempDir() + "german"), IsEmpty());
    application.Disable();
    WritePrivateProfileString("LANGUAGE", "LANGUAGE", nullptr, privateFile.c_str());
}

TEST_F(TwainSource, StopsWhenItsUserHasEnough) {
    // At 300 dots the scan takes long enough for the progress window to be found.
    ASSERT_TRUE(application.SetMeasure(ICAP_XRESOLUTION, 300));
    scanner->PutPaper("form*2");
    std::thread user([&] {
        HWND window = 0;
        while (!(window = FindWindow(nullptr, "Scanning"))) Sleep(1);
        // The late answers keep the scan going until the cancel message has arrived. It is posted
        // and not sent, so this thread doesn't wait for the scanning one.
        scanner->AnswerLate(std::chrono::milliseconds(500));
        PostMessage(window, WM_COMMAND, IDCANCEL, 0);
    });
    ASSERT_TRUE(application.Enable(false));
    TW_UINT32 handle = 0;
    EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGENATIVEXFER, MSG_GET, &handle), TWRC_CANCEL);
    user.join();
    application.Disable();
    // The cancelled sheet is gone, and the other one has to come through as a batch of its own.
    EXPECT_EQ(ScanBatch([&] { return TakeBitmap(); }).size(), 1U);
}

// Its user cancels. Where the application shows no window, the source gives up by itself.
TEST_F(TwainSource, StopsWhenItsScannerHangs) {
    for (const bool showsProgress : {true, false}) {
        SCOPED_TRACE(showsProgress);
        // The round before has left the scanner silent, so it is plugged in and restarted first.
        scanner->PlugIn();
        scanner->PowerCycle();
        scanner->PutPaper("form");
        ASSERT_TRUE(application.SetSwitch(CAP_INDICATORS, showsProgress));
        ASSERT_TRUE(application.Enable(false));
        // Speeds the clock up tenfold, as waiting for a silent scanner to be given up takes long.
        // It must be restored before the next round.
        testclock::SetSpeed(10);
        DWORD silence = 0;
        std::thread user([&] {
            HWND window = 0;
            while (showsProgress && !(window = FindWindow(nullptr, "Scanning"))) Sleep(1);
            // Without a progress window the SCSI command that starts the scan, 0x1B, tells that
            // the transfer is under way. Silence before that would try another case.
            constexpr int scan = 0x1B;
            while (!showsProgress && scanner->CountOf(scan) == 0) Sleep(1);
            scanner->StopAnswering();
            silence = GetTickCount();
            if (showsProgress) PostMessage(window, WM_COMMAND, IDCANCEL, 0);
        });
        TW_UINT32 handle = 0;
        // With the window the user's cancel ends the call, without it the source's own patience
        // does; the first isn't a failure. Both have to come within 45 seconds of the silence.
        EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGENATIVEXFER, MSG_GET, &handle),
                  showsProgress ? TWRC_CANCEL : TWRC_FAILURE);
        user.join();
        EXPECT_LT(GetTickCount() - silence, 45'000U);
        testclock::Restore();
        application.Disable();
    }
}

// Troubles are told once, in words, and the next scan works. One that nobody has asked about isn't told later.
TEST_F(TwainSource, TellsWhatWentWrong) {
    ModalScript user;
    scanner->Unplug();
    EXPECT_EQ(Get(application, CAP_DEVICEONLINE, MSG_GET).At<TW_BOOL>(2), FALSE);
    // A question that can't be answered is refused, so Get returns an empty container. No box may
    // appear for it, which the count of two below confirms.
    EXPECT_EQ(Get(application, CAP_FEEDERLOADED, MSG_GET).kind, 0) << "nobody can know";
    scanner->PlugIn();
    ChooseSmallPage(TWPT_GRAY);
    // Leaves the source enabled, so that the caller can still ask for the condition before
    // Disable.
    const auto scan = [&](TW_UINT16 expected) {
        ASSERT_TRUE(application.Enable(false));
        TW_UINT32 handle = 0;
        EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGENATIVEXFER, MSG_GET, &handle), expected);
    };
    scanner->PutPaper("form*2");
    scanner->FailPage(1, sim::Trouble::Jam);
    scan(TWRC_FAILURE);
    EXPECT_EQ(application.Condition(), TWCC_PAPERJAM);
    application.Disable();
    scanner->TakePaperOut();
    // An empty feeder counts as cancelled, while the jam before was a failure. In both cases the
    // user is told by exactly one box.
    scan(TWRC_CANCEL);
    application.Disable();
    ASSERT_EQ(user.messages().size(), 2U);
    EXPECT_THAT(user.messages()[0].text, HasSubstr("103"));
    EXPECT_THAT(user.messages()[0].text, HasSubstr("jammed"));
    EXPECT_THAT(user.messages()[1].text, HasSubstr("no paper"));
    scanner->PutPaper("form");
    EXPECT_EQ(ScanBatch([&] { return TakeBitmap(); }).size(), 1U);
}

TEST_F(TwainSource, SaysThatItsModuleIsMissing) {
    const std::string privateFile = std::string(folder) + "\\ostrel32.ini";
    ModalScript user;
    // The module is loaded when the source opens, so it has to be closed before the file names
    // another one.
    application.Close();
    WritePrivateProfileString("DS", "TWDSM", "missing.dll", privateFile.c_str());
    EXPECT_FALSE(application.Open());
    // Deletes the key again, so that later tests find the module by its default name.
    WritePrivateProfileString("DS", "TWDSM", nullptr, privateFile.c_str());
    ASSERT_EQ(user.messages().size(), 1U);
    EXPECT_THAT(user.messages()[0].text, HasSubstr("Install the scanner software again"));
}

// Many applications fetch each page on a thread of its own.
TEST_F(TwainSource, GivesTheWholeStackToAnyThread) {
    ModalScript user;
    ChooseSmallPage(TWPT_GRAY);
    ASSERT_TRUE(application.SetSwitch(CAP_DUPLEXENABLED, true));
    scanner->PutPaper("form*3");
    ASSERT_TRUE(application.Enable(false));
    int pages = 0;
    TW_PENDINGXFERS pending{};
    TW_UINT16 answer = TWRC_SUCCESS;
    do {
        // Each page has a thread that ends before the next one starts, so the source can't rely on
        // the thread that enabled it. The count is safe to read after join.
        std::thread([&] { pages += TakeBitmap().width != 0; }).join();
        // Called directly, to see the answer itself: three sheets of two sides are six pages, and
        // the end must be a success with nothing pending.
        answer = application.Call(DG_CONTROL, DAT_PENDINGXFERS, MSG_ENDXFER, &pending);
    } while (answer == TWRC_SUCCESS && pending.Count != 0);
    application.Disable();
    EXPECT_EQ(pages, 6);
    EXPECT_EQ(answer, TWRC_SUCCESS);
    EXPECT_THAT(user.messages(), IsEmpty());
}

TEST_F(TwainSource, IsChosenFromAListWhenThereAreOthers) {
    application.Close();
    const std::filesystem::path other = LinuxPath("C:\\Windows\\twain_32\\other");
    std::filesystem::copy(LinuxPath(folder), other);
    ModalScript user;
    user.onDialog([](HWND dialog) {
        EXPECT_THAT(CheckPages(dialog, testing::TempDir() + "select"), IsEmpty());
        // Confirms what the dialog has selected at first. Both copies have the same product name,
        // so the expectation below holds for either.
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    TW_IDENTITY chosen{};
    EXPECT_EQ(application.Ask(DG_CONTROL, DAT_IDENTITY, MSG_USERSELECT, &chosen), TWRC_SUCCESS);
    EXPECT_STREQ(chosen.ProductName, "OSTREL Scanner s83/s15");
    std::filesystem::remove_all(other);
}

TEST_F(TwainSource, WakesWhoForgetsHisNumber) {
    application.Close();
    // Goes to the manager without TwainApplication, which would open the manager and get a number
    // first.
    const OptionalLibrary manager("TWAIN_32.DLL", {"DSM_Entry"});
    auto* const ask = manager.Find<DSMENTRYPROC>("DSM_Entry");
    // Id stays 0, as this application has never opened the manager with MSG_OPENDSM.
    TW_IDENTITY unnumbered{}, source{};
    ASSERT_EQ(ask(&unnumbered, nullptr, DG_CONTROL, DAT_IDENTITY, MSG_OPENDS, &source), TWRC_SUCCESS);
    MSG message{};
    while (PeekMessage(&message, 0, 0, 0, PM_REMOVE)) DispatchMessage(&message);
    // The way back from source to application: the source is the origin now and the application
    // the destination. A message must arrive in the thread's queue, which was emptied before so
    // that no other can be mistaken for it.
    ask(&source, &unnumbered, DG_CONTROL, DAT_NULL, MSG_CLOSEDSREQ, nullptr);
    EXPECT_TRUE(PeekMessage(&message, 0, 0, 0, PM_REMOVE));
    EXPECT_EQ(ask(&unnumbered, nullptr, DG_CONTROL, DAT_IDENTITY, MSG_CLOSEDS, &source), TWRC_SUCCESS);
}

TEST_F(TwainSource, WritesALogAndNeedsNoRegistry) {
    // The level is written before the registry starts to refuse, and the source is opened again so
    // that it takes notice of it.
    WriteRegistryNumber(HKEY_LOCAL_MACHINE, registryKey, "DEBUGLEVEL", 2);
    RefuseRegistryWrites(true);
    application.Close();
    ASSERT_TRUE(application.Open()) << application.Condition();
    ASSERT_TRUE(application.SetMeasure(ICAP_XRESOLUTION, 100));
    scanner->PutPaper("form");
    EXPECT_EQ(ScanBatch([&] { return TakeBitmap(); }).size(), 1U);
    RefuseRegistryWrites(false);
    const std::string own = userFolder;
    // What couldn't go into the registry has to be found in an ini file beside the user's
    // settings.
    EXPECT_NE(ReadIniText("TWAIN", "GUISETTING", "", (own + "twain32.ini").c_str()), "");

    application.Close();
    ASSERT_TRUE(application.Open());
    ASSERT_TRUE(application.SetMeasure(ICAP_XRESOLUTION, 100));
    Get(application, ICAP_XRESOLUTION, MSG_GETCURRENT);
    TW_UINT32 handle = 0;
    // Nothing is enabled, so this call fails on purpose: the log must also show a call that ends
    // with 1, which is TWRC_FAILURE.
    EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGENATIVEXFER, MSG_GET, &handle), TWRC_FAILURE);
    scanner->PutPaper("form");
    ScanBatch([&] { return TakeBitmap(); });
    // Switched off before the file is read, so that the tests behind this one write no log.
    WriteRegistryNumber(HKEY_LOCAL_MACHINE, registryKey, "DEBUGLEVEL", 0);
    std::ifstream file(LinuxPath(own + "tamseltwn.txt"));
    const std::string log(std::istreambuf_iterator<char>(file), {});
    for (const char* line : {"In   1: ImageNativeXferMsg", "pSA->RealPixel", "FIX32->Item : 100",
                             "Out  0: ImageNativeXferMsg : 1 "})
        EXPECT_THAT(log, HasSubstr(line));
}

// ---- Capabilities

// Sets the value that a container of the capability has at this place.
bool SetItem(TwainApplication& application, TW_UINT16 id, const Container& from, std::size_t offset) {
    // 34 bytes are enough for the largest item that SizeOf knows. Near the end of the container
    // only the rest is copied and the remainder stays 0. The offset must not lie beyond the end,
    // as the subtraction has no sign.
    TW_STR32 item{};
    std::memcpy(item, from.bytes.data() + offset, std::min(sizeof(item), from.bytes.size() - offset));
    return application.Set(id, from.type, item);
}

// The place in the table is the TWTY number: TWTY_FRAME is 8 and has four TW_FIX32, so 16 bytes.
// It ends at TWTY_STR32, and longer texts must not be asked for.
std::size_t SizeOf(TW_UINT16 type) {
    constexpr std::size_t sizes[] = {1, 2, 4, 1, 2, 4, 2, 4, 16, 34};
    return sizes[type];
}

// Many keep all answers, and give them back before they scan.
TEST_F(TwainSource, ChangesNothingWhenItGetsItsOwnAnswers) {
    const auto scan = [&] {
        scanner->PutPaper("photo");
        return ScanBatch([&] { return TakeBitmap(); }).front().pixels;
    };
    const auto fix = TwainApplication::ToFix;
    // As large as A5 but an inch lower: 9.267 - 1 = 8.267. When the paper size is given back, the
    // source mustn't take it for a new choice and move the area to where a sheet would lie.
    const TW_FRAME partAsLargeAsA5{fix(0), fix(1), fix(5.827), fix(9.267)};
    const Container ids = Get(application, CAP_SUPPORTEDCAPS, MSG_GET);
    for (const int pixels : {TWPT_RGB, TWPT_GRAY}) {
        ChooseSmallPage(pixels);
        ASSERT_TRUE(application.Set(ICAP_FRAMES, TWTY_FRAME, partAsLargeAsA5));
        ASSERT_TRUE(application.SetMeasure(ICAP_GAMMA, 3));
        const Bytes before = scan();
        std::vector<std::pair<TW_UINT16, Container>> answers;
        // In an array the items begin at 6, behind type and count, with 2 bytes for each number.
        for (std::size_t at = 6; at + 2 <= ids.bytes.size(); at += 2)
            answers.emplace_back(ids.At<TW_UINT16>(at),
                                 Get(application, ids.At<TW_UINT16>(at), MSG_GETCURRENT));
        application.Close();
        ASSERT_TRUE(application.Open());
        // Given back in the order of the list, with no regard to which depends on which. Refusals
        // don't count here; what counts is that the page is the same afterwards.
        for (const auto& [id, answer] : answers)
            if (answer.kind == TWON_ONEVALUE) SetItem(application, id, answer, 2);  // not all can be set
        EXPECT_TRUE(scan() == before) << pixels;
    }
}

// Also when it's just what the source tells.
TEST_F(TwainSource, DoesWhatItIsTold) {
    const auto fix = TwainApplication::ToFix;
    const auto left = [&] { return Get(application, ICAP_FRAMES, MSG_GETCURRENT).At<TW_FIX32>(2).Whole; };
    const auto gamma = [&] { return Get(application, ICAP_GAMMA, MSG_GETCURRENT).At<TW_FIX32>(2).Whole; };
    ASSERT_TRUE(application.Set(ICAP_FRAMES, TWTY_FRAME, TW_FRAME{fix(2), fix(1), fix(7.827), fix(9.267)}));
    EXPECT_EQ(left(), 2);
    // The area has the size of A5 already, but lies elsewhere. Choosing the paper by name is an
    // order of its own and moves it to 1.47 inches.
    ASSERT_TRUE(application.SetNumber(ICAP_SUPPORTEDSIZES, TWSS_A5));
    EXPECT_EQ(left(), 1);  // the sheet lies in the feeder's middle
    // Told as an area in the corner, the same size again means the sheet, so it stays in the
    // middle.
    ASSERT_TRUE(application.Set(ICAP_FRAMES, TWTY_FRAME, TW_FRAME{fix(0), fix(0), fix(5.827), fix(8.267)}));
    EXPECT_EQ(left(), 1);

    for (const bool isClosed : {false, true}) {
        // Choosing colour puts gamma back, even in the second round, where pages were in colour
        // already and gamma was 5. The default is 2.2, of which only the whole part is compared.
        ASSERT_TRUE(application.SetNumber(ICAP_PIXELTYPE, TWPT_RGB));
        EXPECT_EQ(gamma(), 2);  // each job begins with plain tones
        ASSERT_TRUE(application.SetMeasure(ICAP_GAMMA, 5));
        // A batch without a page must not bring the default back, nor may closing.
        ASSERT_TRUE(application.Enable(false));
        application.Disable();
        if (isClosed) {
            application.Close();
            ASSERT_TRUE(application.Open());
        }
        EXPECT_EQ(gamma(), 5);
    }
    ASSERT_TRUE(application.SetNumber(ICAP_PIXELTYPE, TWPT_RGB));
    // MSG_RESET answers with the value that holds from then on, so no second question is needed.
    const Container reset = Get(application, ICAP_FILTER, MSG_RESET);
    EXPECT_EQ(reset.At<TW_UINT16>(2), TWFT_GREEN);
    EXPECT_EQ(gamma(), 2);  // still of all colours
}

// Scanners don't take less than 64 dots.
TEST_F(TwainSource, ScansAnAreaThatItAccepts) {
    const auto fix = TwainApplication::ToFix;
    for (const int pixels : {TWPT_BW, TWPT_GRAY, TWPT_RGB}) {
        ASSERT_TRUE(application.SetNumber(ICAP_PIXELTYPE, pixels));
        ASSERT_TRUE(application.SetMeasure(ICAP_XRESOLUTION, 50));
        // One inch at 50 dots is 50 dots, less than the scanner takes. The source has to scan more
        // and cut it down, as the page must still have 50 lines.
        ASSERT_TRUE(application.Set(ICAP_FRAMES, TWTY_FRAME, TW_FRAME{fix(2), fix(2), fix(3), fix(3)}));
        scanner->PutPaper("photo");
        const std::vector<Page> pages = ScanBatch([&] { return TakeBitmap(); });
        ASSERT_EQ(pages.size(), 1U);
        EXPECT_EQ(pages[0].lines, 50);
        // Rows are cut to multiples of 4 bytes: in black and white that is 32 dots, so 50 become
        // 32.
        EXPECT_GE(pages[0].width, 32);
    }
}

// All that is offered can be chosen, is there again when it's asked for, and after the source was closed.
TEST_F(TwainSource, KeepsWhatIsChosen) {
    const Container ids = Get(application, CAP_SUPPORTEDCAPS, MSG_GET);
    const auto count = ids.At<TW_UINT32>(2);
    // SurvivesWhateverIsAskedInAnyState draws from the same list and has this number written out,
    // so both change together.
    ASSERT_EQ(count, 71U);
    constexpr TW_UINT16 halftones = ICAP_HALFTONES, colourMatching = 0x9197;
    // These fall back to their defaults when the source is closed, so for them the check ends with
    // the session.
    constexpr TW_UINT16 ofOneSession[] = {
        ICAP_PIXELFLAVOR,  CAP_INDICATORS,          CAP_AUTOFEED,  CAP_CLEARPAGE,
        CAP_FEEDPAGE,      CAP_XFERCOUNT,           ICAP_XFERMECH, ICAP_PLANARCHUNKY,
        ICAP_EXTIMAGEINFO, ICAP_UNDEFINEDIMAGESIZE, 0x9206};
    for (TW_UINT32 i = 0; i < count; ++i) {
        const auto id = ids.At<TW_UINT16>(6 + 2 * i);
        SCOPED_TRACE(testing::Message() << std::hex << id);
        // An answer of one value that holds the TWQC bits. Capabilities that can't be set are only
        // asked for.
        const auto operations = Get(application, id, MSG_QUERYSUPPORT).At<TW_UINT32>(2);
        const Container offered = Get(application, id, MSG_GET);
        ASSERT_NE(offered.kind, 0);
        if (!(operations & TWQC_SET)) continue;
        // Brings the source into a state in which the capability applies: patterns need a
        // reduction by halftone, and matching needs colours. Refusals are ignored, as they show in
        // the steps below.
        application.SetNumber(ICAP_PIXELTYPE, id == colourMatching ? TWPT_RGB : TWPT_BW);
        application.SetNumber(ICAP_BITDEPTHREDUCTION, id == halftones ? TWBR_HALFTONE : TWBR_THRESHOLD);
        // Of a range the least value at 2 and the greatest at 6 are tried; of a list all items
        // from 14 on, as many as the count at 2 says; otherwise the single value at 2.
        const bool isRange = offered.kind == TWON_RANGE, isList = offered.kind == TWON_ENUMERATION;
        const std::size_t first = isRange ? 2 : isList ? 14 : 2;
        const std::size_t step = isRange ? 4 : SizeOf(offered.type);
        const std::size_t items = isRange ? 2 : isList ? offered.At<TW_UINT32>(2) : 1;
        for (std::size_t item = 0; item < items; ++item) {
            if (id == ICAP_BITDEPTH || id == ICAP_PIXELTYPE) break;  // they depend on each other: below
            const std::size_t place = first + item * step;
            ASSERT_TRUE(SetItem(application, id, offered, place)) << application.Condition();
            const auto isThere = [&] {
                const Container now = Get(application, id, MSG_GETCURRENT);
                constexpr int rounding = 1;  // of 65536 parts
                return offered.type == TWTY_FIX32
                           ? std::abs(now.At<TW_INT32>(2) - offered.At<TW_INT32>(place)) <= rounding
                           : std::memcmp(now.bytes.data() + 2, offered.bytes.data() + place,
                                         SizeOf(offered.type)) == 0;
            };
            EXPECT_TRUE(isThere()) << item;
            if (std::ranges::find(ofOneSession, id) != std::end(ofOneSession)) continue;
            application.Close();
            ASSERT_TRUE(application.Open());
            EXPECT_TRUE(isThere()) << item << ", after it was closed";
        }
    }
    // Setting the pixel type alone has to bring the fitting depth along, and both must be there
    // after closing.
    for (const auto& [pixels, depth] :
         {std::pair{TWPT_BW, 1}, {TWPT_GRAY, 8}, {TWPT_RGB, 24}, {TWPT_PALETTE, 8}}) {
        ASSERT_TRUE(application.SetNumber(ICAP_PIXELTYPE, pixels));
        application.Close();
        ASSERT_TRUE(application.Open());
        EXPECT_EQ(Get(application, ICAP_PIXELTYPE, MSG_GETCURRENT).At<TW_UINT16>(2), pixels);
        EXPECT_EQ(Get(application, ICAP_BITDEPTH, MSG_GETCURRENT).At<TW_UINT16>(2), depth);
    }
    EXPECT_FALSE(application.SetNumber(ICAP_BITDEPTH, 3));
    EXPECT_EQ(application.Condition(), TWCC_BADVALUE);
}

// The settings that concern the picture show in it.
TEST_F(TwainSource, ShowsSettingsInThePicture) {
    const auto fix = TwainApplication::ToFix;
    const auto scan = [&] {
        scanner->PutPaper("photo");
        return ScanBatch([&] { return TakeBitmap(); }).at(0);
    };
    const auto meanOf = [](const Page& page) {
        return std::accumulate(page.pixels.begin(), page.pixels.end(), 0.0) / double(page.pixels.size());
    };
    ChooseSmallPage(TWPT_RGB);
    const Page usual = scan();
    // Each row names a value that must change the page and the usual one that takes it back. The
    // last number is the direction of the mean: 1 for lighter, -1 for darker, 0 when another
    // picture is enough.
    const struct {
        const char* name;
        TW_UINT16 id, type;
        double value, usual;
        int change;  // of the mean: lighter, darker or only another one
    } settings[] = {
        {"brightness", ICAP_BRIGHTNESS, TWTY_FIX32, 300, 0, 1},
        {"contrast", ICAP_CONTRAST, TWTY_FIX32, -500, 0, 0},
        {"gamma", ICAP_GAMMA, TWTY_FIX32, 3, 2.2, 1},
        {"highlight", ICAP_HIGHLIGHT, TWTY_FIX32, 180, 255, 1},
        {"shadow", ICAP_SHADOW, TWTY_FIX32, 60, 0, -1},
        {"hue", 0x9207, TWTY_FIX32, 90, 0, 0},
        {"saturation", 0x9208, TWTY_FIX32, -100, 0, 0},
        {"lightness", 0x9209, TWTY_FIX32, 20, 0, 1},
        {"sharpen", 0x9198, TWTY_UINT16, 3, 0, 0},
        {"descreen", 0x9199, TWTY_UINT16, 2, 0, 0},
        {"mirror", ICAP_FLIPROTATION, TWTY_UINT16, 37399, 37400, 0},
    };
    for (const auto& setting : settings) {
        SCOPED_TRACE(setting.name);
        const auto set = [&](double value) {
            return setting.type == TWTY_FIX32 ? application.Set(setting.id, TWTY_FIX32, fix(value))
                                              : application.SetNumber(setting.id, static_cast<int>(value));
        };
        ASSERT_TRUE(set(setting.value)) << application.Condition();
        const Page changed = scan();
        ASSERT_EQ(changed.pixels.size(), usual.pixels.size());
        EXPECT_FALSE(changed == usual);
        constexpr int clearly = 5;
        // The direction turns the sign, so one comparison does for both: for shadow the mean has
        // to fall by more than 5, and -6 * -1 = 6 passes.
        if (setting.change) {
            EXPECT_GT((meanOf(changed) - meanOf(usual)) * setting.change, clearly);
        }
        // Taken back before the next row, so that each setting is seen alone. The scan after the
        // loop shows that nothing of them is left.
        ASSERT_TRUE(set(setting.usual));
    }
    EXPECT_TRUE(scan() == usual);
    ASSERT_TRUE(application.SetSwitch(0x9197, true));  // colours are matched
    EXPECT_FALSE(scan() == usual);
    ASSERT_TRUE(application.SetSwitch(0x9197, false));
    ASSERT_TRUE(application.SetNumber(ICAP_PLANARCHUNKY, TWPC_PLANAR));
    scanner->PutPaper("photo");
    // Not by ScanBatch: TakeStrips counts the lines of all three planes, 1500 here, and that
    // wouldn't match the length of 500 in the info.
    ASSERT_TRUE(application.Enable(false));
    const Bytes planes = TakeStrips().pixels;
    application.Disable();
    ASSERT_EQ(planes.size(), usual.pixels.size());
    bool isTheSame = true;
    // Byte i of the usual page is colour i % 3 of dot i / 3, and each plane is a third of the
    // bytes. Byte 4, the green of dot 1, lies at 1 * 1200000 / 3 + 1 = 400001 in the planes.
    for (std::size_t i = 0; i < planes.size(); ++i)
        isTheSame = isTheSame && usual.pixels[i] == planes[i % 3 * planes.size() / 3 + i / 3];
    EXPECT_TRUE(isTheSame);
    ASSERT_TRUE(application.SetNumber(ICAP_PLANARCHUNKY, TWPC_CHUNKY));
    ASSERT_TRUE(application.SetSwitch(0x1200, true));  // cropped to the photograph, 6 inches wide
    scanner->PutPaper("photo");
    ASSERT_TRUE(application.Enable(false));
    EXPECT_NEAR(TakeBitmap().width, 600, 8);
    application.Disable();
    ASSERT_TRUE(application.SetSwitch(0x1200, false));
    ChooseSmallPage(TWPT_BW);
    ASSERT_TRUE(application.SetNumber(ICAP_BITDEPTHREDUCTION, TWBR_HALFTONE));
    for (const int resolution : {100, 600}) {  // the scanner makes the patterns, then the source does
        ASSERT_TRUE(application.SetMeasure(ICAP_XRESOLUTION, resolution));
        // One square inch keeps the pages small even at 600 dots.
        ASSERT_TRUE(application.Set(ICAP_FRAMES, TWTY_FRAME, TW_FRAME{fix(1), fix(1), fix(2), fix(2)}));
        // A set keeps equal pictures once, so four entries mean that each pattern gives a picture
        // of its own.
        std::set<Bytes> pictures;
        for (int pattern = 1; pattern <= 4; ++pattern) {
            TW_STR32 name{};
            std::snprintf(name, sizeof(name), "Halftone %d", pattern);
            ASSERT_TRUE(application.Set(ICAP_HALFTONES, TWTY_STR32, name));
            pictures.insert(scan().pixels);
        }
        EXPECT_EQ(pictures.size(), 4U) << resolution;
    }
    ASSERT_TRUE(application.SetNumber(ICAP_BITDEPTHREDUCTION, TWBR_THRESHOLD));
    // The loop has left another resolution and area, so the page is set up again before the two
    // limits are compared.
    ChooseSmallPage(TWPT_BW);
    const Page bits = scan();
    ASSERT_TRUE(application.SetMeasure(ICAP_THRESHOLD, 60));
    EXPECT_GT(meanOf(scan()), meanOf(bits) + 5);  // less is black
}

// ---- Negatives

// As film has it: turned round, on an orange base.
void SaveNegative(const Page& picture, const std::string& path) {
    // What unexposed film lets through of red, green and blue. A black dot becomes exactly this
    // orange, a white one becomes black.
    constexpr int base[] = {230, 150, 100};
    cairo_surface_t* const surface =
        cairo_image_surface_create(CAIRO_FORMAT_RGB24, picture.width, picture.lines);
    const int rowBytes = cairo_image_surface_get_stride(surface);
    for (int y = 0; y < picture.lines; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            // Expects three bytes a dot, red first, in rows without padding.
            const std::uint8_t* const dot = picture.pixels.data() + 3 * (y * picture.width + x);
            std::uint8_t* const to = cairo_image_surface_get_data(surface) + y * rowBytes + 4 * x;
            // In this format a dot has 4 bytes, on little-endian machines blue, green, red and one
            // unused, hence the turned order.
            for (int colour = 0; colour < 3; ++colour)
                to[2 - colour] = static_cast<std::uint8_t>((255 - dot[colour]) * base[colour] / 255);
        }
    }
    // Cairo has to be told that the dots were changed behind its back before it writes them.
    cairo_surface_mark_dirty(surface);
    cairo_surface_write_to_png(surface, path.c_str());
    cairo_surface_destroy(surface);
}

TEST_F(TwainSource, MakesPicturesOfNegatives) {
    constexpr char privateFile[] = "C:\\Windows\\twain_32\\ostrel\\ostrel32.ini";
    application.Close();
    // The film scanner needs another engine. It is entered while the source is closed, and the
    // last line of the test puts the usual one back for the tests that follow.
    WritePrivateProfileString("DS", "ENGINE", "F1872.dll", privateFile);
    constexpr sim::Window window{.xResolution = 300,
                                 .yResolution = 300,
                                 .left = 1200,
                                 .top = 1200,
                                 .width = 4800,
                                 .length = 6000,
                                 .kind = sim::ImageKind::Colour};
    // The window is 4800 / 1200 * 300 = 1200 dots wide and 6000 / 1200 * 300 = 1500 long; these
    // numbers must fit the data.
    const Page picture{1200, 1500, 24, sim::Photograph("photo", sim::SheetSide::Front, window).data};
    const std::string file = LinuxPath("C:\\Temp\\negative.png");
    SaveNegative(picture, file);
    const auto film = sim::FindScanner("film");
    film->LayOnGlass(file);

    ASSERT_TRUE(application.Open());
    application.Close();
    // Written between Close and Open, since the source reads the file when it opens.
    WritePrivateProfileString("1", "Scan Method", "4", settingsFile);
    ASSERT_TRUE(application.Open());
    ASSERT_TRUE(application.SetNumber(ICAP_PIXELTYPE, TWPT_RGB));
    ASSERT_TRUE(application.SetMeasure(ICAP_XRESOLUTION, 300));
    ASSERT_TRUE(application.Enable(false)) << application.Condition();
    const Page page = TakeBitmap();
    application.Disable();
    ASSERT_EQ(page.width, picture.width);
    ASSERT_EQ(page.lines, picture.lines);
    double difference = 0;
    for (std::size_t i = 0; i < page.pixels.size(); ++i)
        difference += std::abs(page.pixels[i] - picture.pixels[i]);
    EXPECT_LT(difference / double(page.pixels.size()), 30);  // its blackest dot becomes black

    const auto scanGlass = [&] {
        EXPECT_TRUE(application.SetSwitch(CAP_FEEDERENABLED, false));
        EXPECT_TRUE(application.Enable(false));
        const Page glass = TakeBitmap();
        application.Disable();
        return glass;
    };
    // Scanned right after the film, and once more after opening again. If the exposure for film
    // stayed on, the two would differ.
    const Page afterwards = scanGlass();  // which isn't exposed like the film
    application.Close();
    ASSERT_TRUE(application.Open());
    EXPECT_TRUE(scanGlass() == afterwards);
    ASSERT_TRUE(application.SetNumber(ICAP_LIGHTPATH, TWLP_TRANSMISSIVE));
    EXPECT_FALSE(scanGlass() == afterwards) << "it wants film now, and no feeder";

    constexpr int moveSheet = 0x31;
    ASSERT_TRUE(application.SetSwitch(CAP_FEEDERENABLED, true));
    // CountOf goes on counting, so one command more after each sheet shows that feeding a page
    // moves exactly one.
    for (int sheet = 1; sheet <= 3; ++sheet) {
        film->PutPaper("form");
        EXPECT_TRUE(application.SetSwitch(CAP_FEEDPAGE, true)) << application.Condition();
        EXPECT_EQ(film->CountOf(moveSheet), sheet);
    }
    // Checked here because TearDown doesn't look at this scanner.
    EXPECT_THAT(film->Complaints(), IsEmpty());
    application.Close();
    WritePrivateProfileString("DS", "ENGINE", "shrew.dll", privateFile);
}

// ---- Whatever an application may do

// Which state the source is in, as its answers tell.
int StateOf(TwainApplication& application) {
    // Finds the state by asking what is allowed in it: 4 is open, 5 enabled, 6 has a page ready, 7
    // is in a transfer. The questions are chosen so that they don't change the state themselves.
    TW_UINT32 group = 0;
    TW_IMAGEINFO info{};
    auto palette = std::make_unique<TW_PALETTE8>();
    // A call counts as allowed when it succeeds or fails for another reason than the order of
    // calls. The condition has to be asked right after the failure.
    const auto answers = [&](TW_UINT32 of, TW_UINT16 dat, TW_UINT16 message, void* data) {
        return application.Call(of, dat, message, data) == TWRC_SUCCESS ||
               application.Condition() != TWCC_SEQERROR;
    };
    // The transfer group may be asked for in states 4 to 6, the image info in 6 and 7. Together
    // they tell 6 from 7, and setting a palette, which only state 4 allows, tells 4 from 5.
    const bool isBefore7 = answers(DG_CONTROL, DAT_XFERGROUP, MSG_GET, &group);
    const bool hasPage = answers(DG_IMAGE, DAT_IMAGEINFO, MSG_GET, &info);
    if (hasPage) return isBefore7 ? 6 : 7;
    return answers(DG_IMAGE, DAT_PALETTE8, MSG_SET, palette.get()) ? 4 : 5;
}

TEST_F(TwainSource, SurvivesWhateverIsAskedInAnyState) {
    ModalScript user;
    // A fixed seed, so a failure comes again at the same step.
    std::mt19937 random(2026);
    const auto choose = [&](auto... values) {
        const std::common_type_t<decltype(values)...> all[] = {values...};
        return all[random() % std::size(all)];
    };
    // Capabilities stand here twice to be drawn twice as often. The last number, 99, is no data
    // argument at all.
    constexpr TW_UINT16 controls[] = {DAT_CAPABILITY,    DAT_CAPABILITY, DAT_PENDINGXFERS,  DAT_SETUPMEMXFER,
                                      DAT_SETUPFILEXFER, DAT_STATUS,     DAT_USERINTERFACE, DAT_XFERGROUP,
                                      DAT_CUSTOMDSDATA,  DAT_PASSTHRU,   DAT_NULL + 99};
    constexpr TW_UINT16 images[] = {DAT_IMAGEINFO,     DAT_IMAGELAYOUT, DAT_IMAGEMEMXFER, DAT_IMAGENATIVEXFER,
                                    DAT_IMAGEFILEXFER, DAT_PALETTE8,    DAT_EXTIMAGEINFO};
    const Container ids = Get(application, CAP_SUPPORTEDCAPS, MSG_GET);
    Bytes buffer(1 << 17);
    int state = 4;
    std::map<int, int> visits;
    for (int i = 0; i < 4000 && !HasFailure(); ++i) {
        // Keeps the feeder filled, so that batches reach a page instead of ending for lack of
        // paper.
        if (scanner->SheetsLeft() == 0) scanner->PutPaper("form*3");
        // Large enough for any of the records, with room to spare. Three quarters of its bytes are
        // zero, so that some of the nonsense looks almost valid.
        alignas(8) std::uint8_t record[4096];
        for (std::uint8_t& byte : record) byte = static_cast<std::uint8_t>(random() % 4 ? 0 : random());
        const bool isImage = random() % 3 == 0;
        const TW_UINT16 dat =
            isImage ? images[random() % std::size(images)] : controls[random() % std::size(controls)];
        TW_UINT16 message = static_cast<TW_UINT16>(random() % 9);
        HGLOBAL container = 0;
        if (dat == DAT_PENDINGXFERS)
            message = choose(MSG_GET, MSG_ENDXFER, MSG_ENDXFER, MSG_RESET, MSG_STOPFEEDER);
        if (dat == DAT_USERINTERFACE) {
            // MSG_ENABLEDS is listed twice, and its window is asked for in one case of 20, as
            // nobody is there to click OK and such a batch doesn't get to a page.
            message = choose(MSG_ENABLEDS, MSG_ENABLEDS, MSG_DISABLEDS, MSG_ENABLEDSUIONLY);
            new (record)
                TW_USERINTERFACE{static_cast<TW_BOOL>(message == MSG_ENABLEDS && random() % 20 == 0), 0, 0};
        }
        // The length is random but smaller than the buffer. The source may rely on it, as it can't
        // check an address; a wild pointer would prove nothing.
        if (dat == DAT_IMAGEMEMXFER)
            (new (record) TW_IMAGEMEMXFER{})->Memory = {0, static_cast<TW_UINT32>(random() % buffer.size()),
                                                        buffer.data()};
        if (dat == DAT_SETUPFILEXFER)
            std::strcpy(reinterpret_cast<char*>(record), choose("C:\\Temp\\a.bmp", "", "Q:\\x\\y"));
        if (dat == DAT_CAPABILITY) {
            const auto id = ids.At<TW_UINT16>(6 + 2 * (random() % 71));
            const bool isLarge =
                id == ICAP_XRESOLUTION || id == ICAP_YRESOLUTION;  // pages that take their time
            // Can be 0, or less than the kind of container needs, so the source has to go by the
            // size of the memory and not by the counts inside.
            const std::size_t size = random() % 40;
            container = GlobalAlloc(GHND, size);
            if (auto* const bytes = static_cast<std::uint8_t*>(GlobalLock(container))) {
                for (std::size_t at = 0; at < size; ++at)
                    bytes[at] = static_cast<std::uint8_t>(random() % 3 ? choose(0, 1, 2) : random());
                // Half sensible on purpose: with a valid type the source reads on to the values
                // instead of stopping at the first bytes.
                if (size > 2) bytes[0] = choose(TWTY_UINT16, TWTY_BOOL, TWTY_FIX32, TWTY_FRAME, TWTY_STR32);
                if (size > 2) bytes[1] = 0;
                GlobalUnlock(container);
            }
            // MSG_SET and the two behind it become a question here, so that the resolution stays
            // as it is and the 4000 steps end in reasonable time.
            if (isLarge && message >= MSG_SET) message = MSG_GET;
            new (record)
                TW_CAPABILITY{id, choose(TWON_ONEVALUE, TWON_ENUMERATION, TWON_RANGE, TWON_ARRAY), container};
        }
        void* const data = random() % 50 ? record : nullptr;
        const TW_UINT16 answer = application.Call(isImage ? DG_IMAGE : DG_CONTROL, dat, message, data);
        // The application frees the container whether or not the source has accepted it, so the
        // source mustn't keep the handle.
        if (container) GlobalFree(container);

        const int before = state;
        // From here the test works out which state the answer implies, and compares it with what
        // StateOf finds. Calls that aren't named leave the state as it was.
        if (answer == TWRC_XFERDONE) {
            state = 7;
        } else if (answer == TWRC_SUCCESS && dat == DAT_USERINTERFACE) {
            const bool showsWindow = reinterpret_cast<const TW_USERINTERFACE*>(record)->ShowUI;
            // Disabling leads to 4. Enabling without a window has a page ready at once, so 6; with
            // a window, or for the settings only, the source waits for its user in 5.
            state = message == MSG_DISABLEDS ? 4 : message == MSG_ENABLEDS && !showsWindow ? 6 : 5;
        } else if (answer == TWRC_SUCCESS && dat == DAT_PENDINGXFERS && data) {
            // The source has written the number of pending pages into the record, so it is read
            // after the call. Pages left lead from the end of a transfer back to 6, none to 5.
            const bool goesOn = reinterpret_cast<const TW_PENDINGXFERS*>(record)->Count != 0;
            if (message == MSG_ENDXFER) state = goesOn ? 6 : 5;
            if (message == MSG_RESET) state = 5;
        }
        const int now = StateOf(application);
        const bool isSetUpAgain =
            before == 6 && now == 5 && answer == TWRC_FAILURE;  // a page that can't be scanned
        ASSERT_TRUE(now == state || isSetUpAgain) << "from " << before << " to " << now << " instead of "
                                                  << state << " after " << dat << ", " << message;
        state = now;
        ++visits[state];
    }
    // Proves that the walk has really been in every state often enough, and hasn't spent its steps
    // being refused in one of them.
    for (const int each : {4, 5, 6, 7}) EXPECT_GT(visits[each], 50) << each;
}

}  // namespace
