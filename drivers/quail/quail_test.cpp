#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <thread>

#include "imaging/dib.h"
#include "kit/driver/testing/dialog_user.h"
#include "kit/driver/testing/sheets.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"
#include "platform/window/window.h"
#include "sim/simulator.h"
#include "sim/testing/photograph.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr int deskew = 1110, detectSize = 1403, detectLength = 5084;
constexpr int unitsPerInch = 1200;
constexpr int setWindow = 0x24;  // by this command a page begins

std::string TemporaryBitmap() {
    return TempFolder() + "\\tarvoimgdata.bmp";
}

struct Quail : testing::Test {
    static void SetUpTestSuite() {
        for (const char* module : {"lumbrisk", "processing"})
            ASSERT_EQ(FindExport<HRESULT()>(LoadLibrary(module), "DllRegisterServer")(), 0);
        scanner = sim::AddScanner("Glimmerton 755", {{"Connection", "USB 0755:0755"}});
    }
    Quail() {
        scanner->PlugIn();
        scanner->OpenCover(false);
        Refill("letter");
    }
    ~Quail() override { testclock::Restore(); }

    static void Refill(const std::string& paper) { ::Refill(*scanner, paper); }
    static inline std::shared_ptr<sim::Scanner> scanner;
};

// The scan object takes its time to end.
struct QuailHost : DriverHost {
    QuailHost() : DriverHost("quail") {}
    ~QuailHost() { testclock::SetSpeed(100); }
};

TEST_F(Quail, DeliversWhatACameraOverThePaperSees) {
    QuailHost host;
    ASSERT_EQ(host.result, 0) << host.ErrorText(host.result);
    for (const int resolution : {100, 300}) {
        for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
            SCOPED_TRACE(std::to_string(resolution) + " dpi, kind " + std::to_string(static_cast<int>(kind)));
            host.Set(tag::XResolution, resolution);
            host.SetKind(kind);
            Refill(resolution == 100 ? "letter, form, cheque" : "form");
            const auto pages = host.ScanAll();
            EXPECT_EQ(host.end, error::NoPage) << host.ErrorText(host.end);
            ASSERT_EQ(pages.size(), resolution == 100 ? 3u : 1u);
            const int width = host.Get(tag::ImageWidth);
            const sim::Picture picture =
                sim::Photograph(resolution == 100 ? "letter" : "form", SheetSide::Front,
                                {.xResolution = resolution,
                                 .yResolution = resolution,
                                 .width = width * unitsPerInch / resolution,
                                 .kind = kind});
            EXPECT_EQ(pages[0].tags.at(tag::ImageWidth), picture.width);
            EXPECT_EQ(pages[0].tags.at(tag::ImageLength), picture.rows);
            EXPECT_TRUE(pages[0].data == AsDelivered(picture));
            EXPECT_FALSE(ReadWholeFile(TemporaryBitmap()));  // no page stays behind
        }
    }
    EXPECT_THAT(scanner->Complaints(), IsEmpty());
}

TEST_F(Quail, CutsPagesToTheAreaOrToThePaper) {
    QuailHost host;
    host.Set(tag::XResolution, 100);
    host.SetKind(ImageKind::Grey);
    Refill("cheque");
    DeliveredPage page;
    host.Set(detectSize, 1);
    ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    const sim::Picture whole = sim::Photograph(
        "cheque", SheetSide::Front, {.xResolution = 100, .yResolution = 100, .kind = ImageKind::Grey});
    EXPECT_EQ(page.tags.at(tag::ImageWidth), whole.width);
    EXPECT_EQ(page.tags.at(tag::ImageLength), whole.rows);
    EXPECT_TRUE(page.data == AsDelivered(whole));

    // What the area has beyond the paper is white.
    host.Set(detectSize, 0);
    host.Set(tag::XPosition, 112);
    host.Set(tag::YPosition, 50);
    host.Set(tag::ImageWidth, 320);
    host.Set(tag::ImageLength, 500);
    Refill("cheque*2");
    ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    EXPECT_EQ(page.tags.at(tag::ImageLength), 500) << "the page's length counts for whole pages alone";
    host.Set(detectLength, 0);
    ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    const sim::Picture longer = sim::Photograph("cheque", SheetSide::Front,
                                                {.xResolution = 100,
                                                 .yResolution = 100,
                                                 .width = 850 * 12,
                                                 .length = 550 * 12,
                                                 .kind = ImageKind::Grey});
    std::vector<std::uint8_t> part;
    for (int y = 50; y < 550; ++y) part.insert(part.end(), &longer.Row(y)[112], &longer.Row(y)[112 + 320]);
    for (std::uint8_t& dot : part) dot = ~dot;
    EXPECT_TRUE(page.data == part);
}

TEST_F(Quail, EndsTroubleWithAWordAndGoesOn) {
    rlimit room;
    getrlimit(RLIMIT_FSIZE, &room);
    const rlimit none{0, room.rlim_max};
    signal(SIGXFSZ, SIG_IGN);
    QuailHost host;
    host.SetKind(ImageKind::Colour);
    std::jthread other;
    DeliveredPage page;
    const struct {
        const char* trouble;
        std::function<void()> make;
        int error;
        const char* text;
    } troubles[] = {
        {"empty", [] { Refill(""); }, error::NoPage, "feeder"},
        {"jam", [] { scanner->FailPage(1, sim::Trouble::Jam); }, error::Cancelled, "stuck paper"},
        {"unplugged", [] { scanner->Unplug(); }, error::Cancelled, "cable"},
        {"disk full", [&] { setrlimit(RLIMIT_FSIZE, &none); }, error::WriteFailed, "disk"},
        {"unplugged in mid-page", [] { scanner->UnplugAfter(10000); }, error::Cancelled, "stuck paper"},
        {"hangs",
         [&] {
             scanner->GiveAtMost(1);  // the page takes long enough
             other = std::jthread([before = scanner->CountOf(setWindow)] {
                 while (scanner->CountOf(setWindow) == before) std::this_thread::yield();
                 scanner->StopAnswering();
                 testclock::SetSpeed(100);
             });
         },
         -4701, "properly connected"},
        {"cancelled",
         [&] {
             scanner->GiveAtMost(1);
             static int pagesBefore;
             pagesBefore = scanner->CountOf(setWindow);
             const auto cancelInMidPage = [] {
                 return scanner->CountOf(setWindow) == pagesBefore ? 0 : error::Cancelled;
             };
             host.driver.Send(message::SetLong, tag::YieldProcedure,
                              reinterpret_cast<LPARAM>(+cancelInMidPage));
         },
         error::Cancelled, "cancelled"},
    };
    for (const auto& [trouble, make, code, text] : troubles) {
        SCOPED_TRACE(trouble);
        ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
        Refill("letter");
        make();
        EXPECT_FALSE(host.Scan(page));
        setrlimit(RLIMIT_FSIZE, &room);
        EXPECT_EQ(host.end, code);
        EXPECT_THAT(host.ErrorText(MakeResult(host.end, 1)), HasSubstr(text));
        if (other.joinable()) other.join();
        host.driver.Send(message::SetLong, tag::YieldProcedure, LPARAM{0});
        testclock::Restore();
        scanner->PlugIn();
        scanner->GiveAtMost(SIZE_MAX);
        Refill("letter");
    }
    EXPECT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
}

TEST_F(Quail, WaitsForAScannerThatWarmsUp) {
    constexpr sim::Sense becomingReady{2, 4, 1};
    constexpr int scan = 0x1B;
    QuailHost host;
    DeliveredPage page;
    for (const int command : {setWindow, scan}) {
        Refill("letter");
        scanner->AnswerWith(command, becomingReady, 2);
        EXPECT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    }
}

TEST_F(Quail, ReadsTheChosenKindsOfBarcodes) {
    QuailHost host;
    constexpr int code39 = 3, code128 = 15, text = 1735;
    for (const int kind : {code39, code128}) {
        Refill("barcode:4711");
        host.Set(tag::BarType, kind);
        DeliveredPage page;
        ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
        EXPECT_EQ(page.texts[text], kind == code39 ? "4711" : "");
    }
}

TEST_F(Quail, HasAPanelThatStaysOpenBesideTheApplication) {
    constexpr int darken = 1212, area = 1240, offersArea = 2;
    QuailHost host;
    for (const int flags : {0, offersArea}) {
        ModelessDialog panel{.flags = flags};
        ASSERT_EQ(host.driver.Send(message::ShowExtendedDialog, 0, &panel), 0);
        ASSERT_NE(panel.window, 0u);
        EXPECT_EQ(IsWindowVisible(GetDlgItem(panel.window, area)) != 0, flags == offersArea);
        ClickControl(GetWindow(GetDlgItem(panel.window, darken), GW_CHILD));
        ClickControl(GetDlgItem(panel.window, IDOK));
        EXPECT_EQ(host.Get(tag::Brightness), 64);
        ClickControl(GetDlgItem(panel.window, IDCANCEL));
        EXPECT_EQ(panel.window, 0u);
    }
}

struct QuailDialogs : Quail, DialogUser {};

TEST_F(QuailDialogs, FiltersRestWhereThereAreNone) {
    constexpr int enhances = 1100;
    QuailHost host;
    for (const sim::ImageKind kind : {sim::ImageKind::Lineart, sim::ImageKind::Grey}) {
        host.SetKind(kind);
        user.onDialog([=](HWND more) {
            EXPECT_EQ(IsWindowEnabled(GetDlgItem(more, enhances)) != 0, kind == sim::ImageKind::Lineart);
            Click(more, IDCANCEL);
        });
        host.driver.Send(message::ShowMoreDialog, 0, LPARAM{0});
    }
}

TEST_F(QuailDialogs, TheContrastWaitsWhilePagesAreBlackAndWhite) {
    constexpr int blackAndWhite = 1010, colour = 1012, percent = 1052, contrast = 1281;
    const auto use = [&](QuailHost& host, std::function<void(HWND)> act) {
        user.onDialog([=](HWND settings) {
            act(settings);
            Click(settings, IDOK);
        });
        EXPECT_EQ(host.driver.Send(message::ShowSetupDialog, 0, LPARAM{2}), 0);
    };
    {
        QuailHost host;
        use(host, [&](HWND settings) {
            Click(settings, colour);
            Type(settings, percent, "100");
        });
        EXPECT_EQ(host.Get(contrast), 256);
        use(host, [&](HWND settings) { Click(settings, blackAndWhite); });
        host.driver.Send(message::WriteSettings);
    }
    QuailHost host;
    host.driver.Send(message::ReadSettings);
    use(host, [&](HWND settings) {
        Click(settings, colour);
        EXPECT_EQ(Text(settings, percent), "100");
    });
    EXPECT_EQ(host.Get(contrast), 256);
    WritePrivateProfileString("quail-Lumbrisk Glimmerton 755", nullptr, nullptr, "setscan.ini");
}

TEST_F(Quail, TakesABitmapForThePageWhenToldSo) {
    WritePrivateProfileString("Simulate", "quail.RAMScan", "1", "setscan.ini");
    const std::uint8_t dots[] = {255, 0, 0, 0, 255, 0, 0, 0, 255, 9, 9, 9};  // red, green; blue, dark
    const auto file = PackDib({dots, 6, 2, 2, 24}, 100, true);
    const std::string content(file.begin(), file.end());
    ASSERT_TRUE(WriteWholeFile(TemporaryBitmap(), content));
    QuailHost host;
    host.SetKind(ImageKind::Colour);
    host.Set(detectSize, 1);
    DeliveredPage page;
    const auto pages = host.ScanAll();  // the file is one sheet
    ASSERT_EQ(pages.size(), 1u) << host.ErrorText(host.end);
    EXPECT_THAT(pages[0].data, testing::ElementsAreArray(dots));

    for (const auto& [bytes, error] : {std::pair(content.substr(0, 60), error::PaperJam),
                                       std::pair(std::string("no picture"), error::NoPage),
                                       std::pair(std::string("BM").append(60, '\0'), error::NoPage)}) {
        ASSERT_TRUE(WriteWholeFile(TemporaryBitmap(), bytes));
        EXPECT_FALSE(host.Scan(page));
        EXPECT_EQ(host.end, error);
        EXPECT_FALSE(host.ScanNext(page));
    }
    WritePrivateProfileString("Simulate", "quail.RAMScan", nullptr, "setscan.ini");
}

}  // namespace
