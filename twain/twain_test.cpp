// The data source as applications use it: through the source manager, from a simulated scanner.
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "imaging/dib.h"
#include "platform/system/ini.h"
#include "platform/window/testing.h"
#include "sim/simulator.h"
#include "sim/testing/photograph.h"
#include "tools/acquire/twain_application.h"
#include "tools/capture/install.h"

namespace {

using testing::HasSubstr;
using testing::IsEmpty;
using Bytes = std::vector<std::uint8_t>;

constexpr char folder[] = "C:\\Windows\\twain_32\\ostrel";
constexpr char settingsFile[] = "C:\\Windows\\twain_32\\ostrel\\cvscan32.ini";

struct Page {
    int width, lines, bits;
    Bytes pixels;
    bool operator==(const Page&) const = default;
};

class TwainSource : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        InstallFiles({"ostrel.ds", "ostrel32.ini", "advui.ini", "cmatch.ini", "twdsm_n.dll", "scan_n.dll"},
                     folder);
        sim::AddScanner("s15", {{"Profile", "shrew"}, {"Connection", "SCSI 2"}});
    }
    void SetUp() override {
        scanner->PowerCycle();
        scanner->PlugIn();
        scanner->TakePaperOut();
        std::filesystem::remove(LinuxPath(settingsFile));
        ASSERT_TRUE(application.Open()) << application.Condition();
    }
    void TearDown() override {
        application.Close();
        EXPECT_THAT(scanner->Complaints(), IsEmpty());
    }

    // An area of 8 x 5 inches at 100 dots each: 800 dots are whole words in every depth.
    void ChooseSmallPage(int pixelType) {
        ASSERT_TRUE(application.SetNumber(ICAP_PIXELTYPE, pixelType));
        ASSERT_TRUE(application.SetMeasure(ICAP_GAMMA, 1));
        ASSERT_TRUE(application.SetMeasure(ICAP_XRESOLUTION, 100));
        const auto fix = TwainApplication::ToFix;
        ASSERT_TRUE(application.Set(ICAP_FRAMES, TWTY_FRAME, TW_FRAME{fix(0), fix(1), fix(8), fix(6)}));
    }

    TW_IMAGEINFO AskForInfo() {
        TW_IMAGEINFO info{};
        EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGEINFO, MSG_GET, &info), TWRC_SUCCESS);
        return info;
    }

    Page TakeBitmap() {
        TW_UINT32 handle = 0;
        EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGENATIVEXFER, MSG_GET, &handle), TWRC_XFERDONE);
        const auto* const memory = static_cast<const std::uint8_t*>(GlobalLock(handle));
        const Page page = memory ? Read({memory, GlobalSize(handle)}) : Page{};
        GlobalUnlock(handle);
        GlobalFree(handle);
        return page;
    }
    Page TakeFile() {
        TW_SETUPFILEXFER setup{"C:\\Temp\\page.bmp", TWFF_BMP, 0};
        EXPECT_EQ(application.Call(DG_CONTROL, DAT_SETUPFILEXFER, MSG_SET, &setup), TWRC_SUCCESS);
        EXPECT_EQ(application.Call(DG_IMAGE, DAT_IMAGEFILEXFER, MSG_GET, nullptr), TWRC_XFERDONE);
        std::ifstream file(LinuxPath(setup.FileName), std::ios::binary);
        return Read(Bytes(std::istreambuf_iterator(file), {}));
    }
    Page TakeStrips() {
        Page page{};
        Bytes buffer(70000);
        for (TW_UINT16 answer = TWRC_SUCCESS; answer == TWRC_SUCCESS;) {
            AskForInfo();  // which may be asked at any time
            TW_IMAGEMEMXFER strip{};
            strip.Memory = {0, static_cast<TW_UINT32>(buffer.size()), buffer.data()};
            answer = application.Call(DG_IMAGE, DAT_IMAGEMEMXFER, MSG_GET, &strip);
            EXPECT_THAT(answer, testing::AnyOf(TWRC_SUCCESS, TWRC_XFERDONE));
            EXPECT_EQ(strip.YOffset, static_cast<TW_UINT32>(page.lines));
            page.width = static_cast<int>(strip.Columns);
            page.lines += static_cast<int>(strip.Rows);
            page.bits = static_cast<int>(strip.BytesPerRow * 8 / strip.Columns);
            page.pixels.insert(page.pixels.end(), buffer.begin(), buffer.begin() + strip.BytesWritten);
        }
        return page;
    }

    static Page Read(std::span<const std::uint8_t> bytes) {
        const auto dib = ReadDib(bytes);
        if (!dib) return {};
        Page page{dib->width, dib->lines, dib->bits, {}};
        const PixelRows rows = dib->Rows();
        for (int y = 0; y < rows.lines; ++y)
            page.pixels.insert(page.pixels.end(), rows.Row(y),
                               rows.Row(y) + (rows.width * rows.bits + 7) / 8);
        return page;
    }

    std::vector<Page> ScanBatch(const std::function<Page()>& take) {
        std::vector<Page> pages;
        EXPECT_TRUE(application.Enable(false)) << application.Condition();
        EXPECT_EQ(application.WaitForSource(), MSG_XFERREADY);
        do {
            const TW_IMAGEINFO info = AskForInfo();
            pages.push_back(take());
            EXPECT_EQ(pages.back().width, info.ImageWidth);
            EXPECT_EQ(pages.back().lines, info.ImageLength);
            EXPECT_EQ(pages.back().bits, info.BitsPerPixel);
        } while (application.EndTransfer() != 0 && !HasFailure());
        application.Disable();
        return pages;
    }

    const std::shared_ptr<sim::Scanner> scanner = sim::FindScanner("s15");
    TwainApplication application{"Test"};
};

Bytes Photograph(sim::SheetSide side, sim::ImageKind kind) {
    return sim::Photograph("form", side,
                           {.xResolution = 100,
                            .yResolution = 100,
                            .left = 0,
                            .top = 1200,
                            .width = 9600,
                            .length = 6000,
                            .kind = kind})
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
    for (const auto& way : ways) {
        scanner->PutPaper("form*10");
        const std::vector<Page> pages = ScanBatch(way);
        ASSERT_EQ(pages.size(), sheets * 2);
        for (std::size_t i = 0; i < pages.size(); ++i)
            EXPECT_TRUE(pages[i].pixels == (i % 2 ? back : front)) << i;
    }
}

}  // namespace
