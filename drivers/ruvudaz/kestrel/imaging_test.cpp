// What the host does with pages: through the driver, from a simulated scanner, with the makers' libraries
// installed.
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <set>

#include "drivers/ruvudaz/imaging/rurezev.h"
#include "kit/driver/testing/driver_host.h"
#include "kit/driver/testing/sheets.h"
#include "platform/controls/controls.h"
#include "platform/drawing/gdi.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"
#include "platform/window/window.h"
#include "sim/profiles/kestrel.h"
#include "sim/simulator.h"

namespace {

using testing::SizeIs;

namespace setting {
constexpr int Dropout = 1410, Cropping = 1110, Accuracy = 5783, DtcMode = 1440, DtcBrightness = 5719,
              Reversed = 1405, ToneCurve = 1295, Shadow = 5055;
}
constexpr int customTone = 3;
constexpr int noDropout = 2;  // by the host: the scanner itself drops green
constexpr int resolution = 100;

// A page's ink, whatever it is made of: 0 white to 255 black.
struct Ink {
    // at() throws when a page lacks one of these tags, so a test with such a page fails at once.
    explicit Ink(const DeliveredPage& page)
        : width(page.tags.at(tag::ImageWidth)),
          lines(page.tags.at(tag::ImageLength)),
          bits(page.tags.at(tag::BitsPerSample)),
          samples(page.tags.at(tag::SamplesPerPixel)),
          size(page.tags.at(tag::LastPageSize)),
          data(page.data) {}

    double At(int x, int y) const {
        // Rows begin at whole bytes: 850 dots of one bit take (850 + 7) / 8 = 107.
        const std::size_t row =
            static_cast<std::size_t>((width * bits * samples + 7) / 8) * static_cast<std::size_t>(y);
        // Colours are stored as light, so they are turned round; green stands for all three.
        if (samples == 3) return 255 - data.at(row + static_cast<std::size_t>(3 * x + 1));
        // The first dot is in the high bits. With 4 bits, dot 3 is in byte 12 / 8 = 1, shifted by
        // 8 - 4 - 4 = 0; a value of 15 becomes 255 below.
        const int value = data.at(row + static_cast<std::size_t>(x * bits / 8)) >> (8 - bits - x * bits % 8) &
                          ((1 << bits) - 1);
        return value * 255.0 / ((1 << bits) - 1);
    }
    // The mean of a square, in hundredths of an inch.
    double Around(int x, int y, int size) const {
        // Where the square reaches past the right or lower edge, the last dots are counted again,
        // so two pages that differ by a few dots can still be compared.
        double sum = 0;
        for (int dy = 0; dy < size; ++dy) {
            for (int dx = 0; dx < size; ++dx)
                sum += At(std::min(x + dx, width - 1), std::min(y + dy, lines - 1));
        }
        return sum / (size * size);
    }
    // How much two pages differ, looked at from so far that halftones are grey.
    double DifferenceTo(const Ink& other, int size = 10) const {
        double sum = 0;
        int count = 0;
        // Only squares that fit whole into this page count, so it must hold at least one; the
        // other page may be a little smaller.
        for (int y = 0; y + size <= lines; y += size) {
            for (int x = 0; x + size <= width; x += size, ++count)
                sum += std::abs(Around(x, y, size) - other.Around(x, y, size));
        }
        return sum / count;
    }

    int width, lines, bits, samples, size;
    std::vector<std::uint8_t> data;
};

class HostPages : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        // Added once for the suite: the tests share this scanner, and SetUp() and TearDown() bring
        // it back to a known state.
        sim::AddScanner("TK-37", {{"Connection", "SCSI 3"}, {"Profile", "kestrel"}, {"Product", "TK-37"}});
        InstallLibraries();
    }
    // Where the makers' own installers put them.
    static void InstallLibraries() {
        namespace fs = std::filesystem;
        // SCANNING_MODULES must name the folder with the two libraries, or no test of the suite
        // can run.
        const fs::path modules = std::getenv("SCANNING_MODULES"),
                       folder = LinuxPath(WindowsFolder() + "\\ORRINLT");
        fs::create_directories(folder);
        fs::copy_file(modules / "TARVKS.dll", folder / "TARVKS.dll", fs::copy_options::overwrite_existing);
        fs::copy_file(modules / "TARVK.DLL", folder / "TARVK.DLL", fs::copy_options::overwrite_existing);
        WriteRegistryText(HKEY_LOCAL_MACHINE,
                          "SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\App Paths\\RUREZEV", "Path",
                          WindowsFolder() + "\\ORRINLT");
    }

    void SetUp() override {
        // The clock runs faster so that waits are short; TearDown() sets it right again.
        testclock::SetSpeed(20);
        scanner = std::static_pointer_cast<sim::KestrelScanner>(sim::FindScanner("TK-37"));
        scanner->PowerCycle();
        scanner->TakePaperOut();
        host.emplace("kestrel");
        ASSERT_EQ(ErrorNumber(host->result), 0) << host->ErrorText(host->result);
        // At 100 to the inch a dot is a hundredth of an inch, the unit of the places and sizes in
        // the tests: a letter is 850 by 1100.
        host->Set(tag::XResolution, resolution);
        // 3 gives one page for a sheet; with 4 a test below gets two.
        host->Set(tag::ScanType, 3);
        host->Set(setting::Dropout, noDropout);
    }
    void TearDown() override {
        // The driver goes first, so that complaints about its last commands are caught too.
        host.reset();
        EXPECT_THAT(scanner->Complaints(), testing::IsEmpty());
        scanner->TakePaperOut();
        testclock::Restore();
    }

    void SetBits(int samples, int bits) {
        host->Set(tag::SamplesPerPixel, samples);
        host->Set(tag::BitsPerSample, bits);
    }
    Ink ScanOne(const std::string& paper) {
        const auto pages = Scan(paper);
        if (pages.size() != 1) throw std::runtime_error(std::to_string(pages.size()) + " pages");
        return Ink(pages[0]);
    }
    std::vector<DeliveredPage> Scan(const std::string& paper) {
        Refill(*scanner, paper);
        auto pages = host->ScanAll();

        // An empty feeder is the only good end: any other means that the batch broke off.
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
        return pages;
    }

    std::shared_ptr<sim::KestrelScanner> scanner;
    std::optional<DriverHost> host;
    ModalScript user;
};

struct ImageKind {
    int samples, bits;
    bool reversed = false;
};

TEST_F(HostPages, CrookedPagesComeOutStraightWithoutTheirBorder) {
    for (const auto& [samples, bits, reversed] :
         {ImageKind{1, 1}, {1, 4}, {1, 8}, {3, 8}, {1, 8, true}, {3, 8, true}}) {
        SCOPED_TRACE(testing::Message() << samples << " samples, " << bits << " bits, reversed " << reversed);
        SetBits(samples, bits);
        host->Set(setting::Reversed, reversed);
        host->Set(setting::Cropping, 0);
        // Both without cropping: how the page should look, and how far off it is when nothing is
        // done. The cropped page must be off by less than half of that.
        const Ink straight = ScanOne("letter"), crooked = ScanOne("skewed");
        host->Set(setting::Cropping, 1);
        for (const int accuracy : {0, 3}) {
            host->Set(setting::Accuracy, accuracy);
            const Ink page = ScanOne("skewed");
            EXPECT_NEAR(page.width, 850, 4);
            EXPECT_NEAR(page.lines, 1100, 4);
            EXPECT_EQ(page.bits, bits);
            EXPECT_EQ(page.samples, samples);
            // The size that the application is told must be the bytes it gets, though the page has
            // become smaller on the way.
            EXPECT_EQ(page.size, static_cast<int>(page.data.size()));
            EXPECT_LT(page.DifferenceTo(straight), crooked.DifferenceTo(straight) / 2);
            // In a negative the white paper is dark, so the search for backing would find it
            // everywhere.
            if (reversed) continue;
            // A strip of the dark backing would show in the first or last line.
            for (const int y : {0, page.lines - 1}) {  // no line of the backing stays
                int dark = 0;
                for (int x = 0; x < page.width; ++x) dark += page.At(x, y) > 100;
                EXPECT_EQ(dark, 0) << y;
            }
        }
    }
}

TEST_F(HostPages, PassTheFiltersThatTheUserHasChosen) {
    enum FilterDialog { Available = 204, Add = 208 };
    FindExport<HRESULT()>(LoadLibrary("processing"), "DllRegisterServer")();
    SetBits(1, 1);
    for (const int cropping : {0, 1}) {
        host->Set(setting::Cropping, cropping);
        EXPECT_EQ(ScanOne("letter").At(10, 10), 0);
        // Set up before FilterConfigure, which opens the dialog and returns only when it is
        // closed.
        user.onDialog([](HWND filters) {
            const HWND list = GetDlgItem(filters, Available);
            const LRESULT item = SendMessage(list, LB_FINDSTRINGEXACT, static_cast<WPARAM>(-1),
                                             reinterpret_cast<LPARAM>("Invert Image"));
            SendMessage(list, LB_SETSEL, TRUE, item);
            // A selection made by a message brings no notification, so the dialog is told here as
            // if the user had clicked.
            SendMessage(filters, WM_COMMAND, MAKELONG(Available, LBN_SELCHANGE), static_cast<LPARAM>(list));
            ClickControl(GetDlgItem(filters, Add));
            ClickControl(GetDlgItem(filters, IDOK));
        });
        host->Set(tag::FilterConfigure, 1);
        EXPECT_EQ(ScanOne("letter").At(10, 10), 255);
        // Otherwise the next round would begin with inverted pages.
        host->Set(tag::FilterEnabled, 0);
    }
}

TEST_F(HostPages, WithNoColourToIgnoreEverythingStays) {
    constexpr int logoX = 105, logoY = 80, textX = 100, textY = 370, size = 20;  // on the letter
    for (const int bits : {1, 8}) {
        for (const bool crops : {false, true}) {
            SCOPED_TRACE(testing::Message() << bits << " bits, crops " << crops);
            SetBits(1, bits);
            host->Set(setting::Cropping, crops);
            // 0 replaces what SetUp() chose. Neither the logo nor the text may then vanish,
            // whatever the depth and with or without cropping.
            host->Set(setting::Dropout, 0);
            const Ink letter = ScanOne("letter");
            EXPECT_GT(letter.Around(logoX, logoY, size), 100);
            EXPECT_GT(letter.Around(textX, textY, size), 15);
        }
    }
}

TEST_F(HostPages, DarkPhotosAreCroppedAtTheirEdges) {
    host->Set(setting::Cropping, 1);
    for (const auto& [samples, bits, reversed] : {ImageKind{1, 1}, {1, 8}, {3, 8}, {3, 8, true}}) {
        SetBits(samples, bits);
        host->Set(setting::Reversed, reversed);
        for (const int accuracy : {1, 4}) {
            host->Set(setting::Accuracy, accuracy);
            // With 200 the darker parts all turn black, which must not hide the edges: the photo
            // stays 6 by 4 inches.
            for (const int shadow : {0, 200}) {  // what is darker becomes black
                SCOPED_TRACE(testing::Message() << samples << " samples, " << bits << " bits, " << shadow);
                host->Set(setting::ToneCurve, customTone);
                host->Set(setting::Shadow, shadow);
                const Ink photo = ScanOne("photo");
                EXPECT_NEAR(photo.width, 600, 4);
                EXPECT_NEAR(photo.lines, 400, 4);
            }
        }
    }
}

TEST_F(HostPages, CroppingLeavesTheBrightnessAsItIs) {
    // The square from 1 to 7 inches lies on the same part of the letter in both scans, as the
    // sheet is put in straight. If cropping applied the brightness twice or not at all, the means
    // would differ by more than 0.5.
    constexpr int middle = 100, size = 600;
    for (const auto& [samples, bits, reversed] :
         {ImageKind{1, 1}, {1, 8}, {1, 8, true}, {3, 8}, {3, 8, true}}) {
        SCOPED_TRACE(testing::Message() << samples << " samples, " << bits << " bits, reversed " << reversed);
        SetBits(samples, bits);
        host->Set(setting::Reversed, reversed);
        host->Set(setting::ToneCurve, customTone);
        host->Set(tag::Brightness, 200);
        host->Set(setting::Cropping, 0);
        const Ink whole = ScanOne("letter");
        host->Set(setting::Cropping, 1);
        EXPECT_NEAR(ScanOne("letter").Around(middle, middle, size), whole.Around(middle, middle, size), 0.5);
    }
}

TEST_F(HostPages, TheScannersHalftonesLookLikeThePhoto) {
    SetBits(1, 8);
    const Ink photo = ScanOne("photo");
    SetBits(1, 1);
    for (const char* dither : {"Dither Pattern 0", "Dither Pattern 1", "Dither Pattern 2", "Dither Pattern 3",
                               "Error Diffusion"}) {
        host->Set(tag::Dither, dither);
        // Out of 255, on means of 10 by 10 dots, over which a halftone becomes a grey again.
        EXPECT_LT(ScanOne("photo").DifferenceTo(photo), 20) << dither;
    }
}

TEST_F(HostPages, CroppedPhotosStayAsDarkAsTheyWere) {
    // After cropping the photo begins at 0, 0 and is about 400 lines high, so the square is filled
    // by it alone.
    constexpr int background = 1441, size = 400;
    host->Set(setting::Cropping, 1);
    SetBits(1, 8);
    const double ink = ScanOne("photo").Around(0, 0, size);
    SetBits(1, 1);
    // insert() refuses a page that is there already, so each pattern must give dots of its own.
    std::set<std::vector<std::uint8_t>> rasters;
    for (const char* dither :
         {"Dither Pattern 0", "Dither Pattern 1", "Dither Pattern 2", "Dither Pattern 3"}) {
        host->Set(tag::Dither, dither);
        const Ink photo = ScanOne("photo");
        EXPECT_NEAR(photo.Around(0, 0, size), ink, 10) << dither;
        EXPECT_TRUE(rasters.insert(photo.data).second) << dither;
    }
    host->Set(tag::Dither, "None");
    // Whatever the strength, the photo must not be cleared away as background.
    for (const int strength : {1, 2, 3}) {
        host->Set(background, strength);
        EXPECT_GT(ScanOne("photo").Around(0, 0, size), 50) << strength;
    }
}

TEST_F(HostPages, GreyPagesBecomeBlackAndWhiteInEveryMode) {
    SetBits(1, 8);
    const Ink letter = ScanOne("letter"), photo = ScanOne("photo");
    SetBits(1, 1);
    for (const int mode : {4, 5, 6, 7, 8, 9, 10}) {
        SCOPED_TRACE(mode);
        host->Set(setting::DtcMode, mode);
        ASSERT_EQ(host->Get(setting::DtcMode), mode);
        const Ink text = ScanOne("letter");
        EXPECT_EQ(text.bits, 1);
        // The stage cuts the width down to a multiple of 8 (1001 becomes 1000 in a test below), so
        // a row has no spare bits.
        EXPECT_EQ(text.data.size(), static_cast<std::size_t>(text.width / 8 * text.lines));
        EXPECT_LT(text.DifferenceTo(letter), 10);
        EXPECT_LT(text.Around(10, 10, 50), 1);
        // Only these three are asked to keep a photo's greys; the others are judged by text alone.
        if (mode >= 7 && mode <= 9) {
            EXPECT_LT(ScanOne("photo").DifferenceTo(photo), 12);
        }
    }
    host->Set(setting::DtcMode, 4);
    // More than any mean of ink can be, so the first brightness passes; each further one must
    // leave less ink than the one before.
    double before = 256;
    for (const int brightness : {60, 128, 220}) {
        host->Set(setting::DtcBrightness, brightness);
        const double ink = ScanOne("photo").Around(100, 100, 600);
        EXPECT_LT(ink, before) << brightness;
        before = ink;
    }
}

TEST_F(HostPages, ANegativeIsTheExactOppositeOfThePage) {
    constexpr int background = 1441;
    const struct {
        int cropping, dropout, mode, brightness;
        const char* dither = "None";
        int background = 0;
    } cases[] = {
        {1, noDropout, 0, 40},  {1, noDropout, 0, 220}, {0, 0, 0, 40},  {1, 0, 0, 128, "Dither Pattern 1"},
        {0, noDropout, 5, 128}, {1, noDropout, 8, 128}, {0, 0, 7, 128}, {1, noDropout, 0, 128, "None", 2},
    };
    SetBits(1, 1);
    for (const auto& how : cases) {
        SCOPED_TRACE(testing::Message() << "cropping " << how.cropping << ", dropout " << how.dropout
                                        << ", mode " << how.mode << ", brightness " << how.brightness);
        host->Set(setting::Cropping, how.cropping);
        host->Set(setting::Dropout, how.dropout);
        host->Set(setting::DtcMode, how.mode);
        host->Set(tag::Brightness, how.brightness);
        host->Set(tag::Dither, how.dither);
        // The constant 1441 is the setting's number; the member of the same name holds the value.
        host->Set(background, how.background);
        host->Set(setting::Reversed, 0);
        Ink page = ScanOne("photo");
        host->Set(setting::Reversed, 1);
        // All bits are turned, also the spare ones at the end of a row, as whole bytes are
        // compared: 850 dots leave 6 spare bits in the last of 107 bytes.
        std::ranges::transform(page.data, page.data.begin(), std::bit_not<std::uint8_t>());
        EXPECT_TRUE(ScanOne("photo").data == page.data);
    }
}

TEST_F(HostPages, BothSidesAreMadeBlackAndWhiteInTheirOwnWay) {
    constexpr int outlines = 1446;
    host->Set(tag::ScanType, 4);
    SetBits(1, 8);
    const auto grey = Scan("letter");
    SetBits(1, 1);
    // Window chooses the side for the settings that follow: 1 the front, -1 the back. The back
    // stays chosen afterwards.
    const auto set = [&](int setting, LONG front, LONG back) {
        for (const auto& [side, value] : {std::pair(1, front), {-1, back}}) {
            host->Set(tag::Window, side);
            host->Set(setting, value);
        }
    };
    for (const auto& [front, back] : {std::pair(0, 5), {5, 0}, {7, 7}}) {
        SCOPED_TRACE(testing::Message() << front << ' ' << back);
        set(setting::DtcMode, front, back);
        const auto pages = Scan("letter");
        ASSERT_THAT(pages, SizeIs(2)) << host->ErrorText(host->end);
        for (const int page : {0, 1}) {
            const Ink ink(pages[page]);
            EXPECT_EQ(ink.bits, 1);
            ASSERT_EQ(ink.data.size(), static_cast<std::size_t>((ink.width + 7) / 8 * ink.lines));
            EXPECT_LT(ink.DifferenceTo(Ink(grey[page])), 12);
        }
    }
    set(setting::DtcMode, 4, 4);
    const auto plainText = Scan("letter");
    set(setting::DtcMode, 8, 8);
    const auto halftones = Scan("letter");
    set(setting::DtcMode, 4, 8);
    const auto mixed = Scan("letter");
    ASSERT_THAT(mixed, SizeIs(2));
    // Each side of the mixed sheet must be, byte for byte, what it is when both sides have its
    // mode.
    EXPECT_TRUE(mixed[0].data == plainText[0].data);
    EXPECT_TRUE(mixed[1].data == halftones[1].data);
    // Without this, equal results of both modes would let the two checks above pass for nothing.
    EXPECT_TRUE(mixed[1].data != plainText[1].data);

    set(setting::DtcMode, 7, 7);
    set(outlines, 0, 0);
    // Reading ahead over two sheets, settings could reach the wrong side or sheet: outlines for
    // the back alone must change pages 1 and 3 and leave 0 and 2.
    host->Set(tag::ScanAhead, 1);
    const auto plain = Scan("letter*2");
    set(outlines, 0, 127);
    const auto outlined = Scan("letter*2");
    ASSERT_THAT(outlined, SizeIs(4));
    for (const int page : {0, 1, 2, 3})
        EXPECT_EQ(outlined[page].data != plain[page].data, page % 2 == 1) << page;
}

TEST_F(HostPages, CroppedPagesAreMadeBlackAndWhiteByTheMakersLibrary) {
    SetBits(1, 8);
    host->Set(setting::Cropping, 1);
    const Ink photo = ScanOne("photo");
    SetBits(1, 1);
    host->Set(setting::Accuracy, 4);
    for (const char* dither : {"Error Diffusion", "Dither Pattern 0", "Dither Pattern 3"}) {
        SCOPED_TRACE(dither);
        host->Set(tag::Dither, dither);
        const Ink page = ScanOne("photo");
        EXPECT_EQ(page.bits, 1);
        EXPECT_LT(page.DifferenceTo(photo, 16), dither[0] == 'E' ? 8 : 55);  // the patterns lighten
        // The wide limit alone would let an even grey through, so the dark part below must also
        // stay darker than the one above.
        EXPECT_GT(page.Around(100, photo.lines - 60, 50), page.Around(300, 150, 50) + 20);  // hills and sky
    }
}

// ---- The stage alone

TEST(RureZev, WordsSayWhatTheSettingsWant) {
    using P = RureZevParameters;
    // Settings and the three words made of them. In the modes 4, 6, 7 and 9 the lowest byte of the
    // mode word is 256 less the brightness: 100 gives 156, 144 gives 0x70. In 6, 7 and 9 the
    // contrast stands in the byte above it: 24 is 0x18, 128 is 0x80.
    const struct {
        std::vector<std::pair<P::Parameter, LONG>> settings;
        DWORD filter, mode, options;
    } cases[] = {
        {{{P::Mode, 4}, {P::Brightness, 100}, {P::Emphasis, 2}}, 0x02350000, 156, 0},
        {{{P::Mode, 5}, {P::Gradation, 1}, {P::Smoothing, 2}, {P::Patch, 30}, {P::Emphasis, 1}},
         0,
         0x10001100,
         0x1E},
        {{{P::Mode, 5}, {P::Filter, 1}, {P::Tracking, 7}, {P::Patch, 8}}, 0, 0x10000007, 0x1000E},
        {{{P::Mode, 6}, {P::Contrast, 24}, {P::Brightness, 128}, {P::Emphasis, 3}},
         0x01330000,
         0x20001880,
         0},
        {{{P::Mode, 7}, {P::Outline, 64}, {P::Contrast, 128}, {P::Brightness, 144}}, 0, 0x80408070, 0},
        {{{P::Mode, 9}, {P::ImageType, 1}, {P::Outline, 63}, {P::Contrast, 128}, {P::Brightness, 128}},
         0,
         0xA0BF8080,
         0},
        {{{P::Mode, 10}, {P::Brightness, 128}}, 0x02330000, 0x20001AAD, 0},
    };
    for (const auto& [settings, filter, mode, options] : cases) {
        P parameters;
        for (const auto& [parameter, value] : settings) parameters.Set(parameter, value);
        SCOPED_TRACE(settings[0].second);
        EXPECT_EQ(parameters.FilterWord(), filter);
        EXPECT_EQ(parameters.ModeWord(), mode);
        EXPECT_EQ(parameters.OptionsWord(), options);
    }
}

// One page of even grey, in pieces.
std::vector<SDKMsgPtr> Process(const ImageLibraries& libraries, int width, int lines, int announced) {
    RureZevParameters parameters;
    parameters.Set(RureZevParameters::Mode, 4);
    parameters.Set(RureZevParameters::Brightness, 100);
    SDKQueueC input, output;
    // Parameters and size go ahead of the first data, and the two Done messages close the page and
    // then the run.
    input.Put(std::make_unique<SDKMsgWindowStartC>(1));
    input.Put(std::make_unique<SDKMsgNoteC>(parameters));
    input.Put(std::make_unique<SDKMsgTagLongC>(tag::ImageWidth, width));
    input.Put(std::make_unique<SDKMsgTagLongC>(tag::ImageLength, announced));
    // Pieces don't end with rows: 65280 bytes at a width of 1000 are 65 rows and 280 bytes of the
    // next.
    for (std::size_t left = static_cast<std::size_t>(width) * static_cast<std::size_t>(lines); left > 0;) {
        auto piece = std::make_unique<SDKMsgDataC>(std::min<std::size_t>(left, 65280));
        std::ranges::fill(piece->Data(), 200);
        left -= piece->Count();
        input.Put(std::move(piece));
    }
    input.Put(std::make_unique<SDKMsgWindowDoneC>());
    input.Put(std::make_unique<SDKMsgScanDoneC>());
    RureZevStage(libraries, 3, {}).Run(input, output);
    // Run() is over by now, so an empty queue means that nothing more comes.
    std::vector<SDKMsgPtr> messages;
    while (SDKMsgPtr message = output.Get(0)) messages.push_back(std::move(message));
    return messages;
}

TEST(RureZev, WorksOnPagesOfAnyLength) {
    const ImageLibraries libraries{.imageProcessing = {"TARVK.DLL", {"Tarvick"}}};
    // 40 million bytes in 613 pieces, a width with a dot too many, a page 10 lines shorter than
    // announced, and one that makes a single byte.
    for (const auto& [width, lines, announced] :
         {std::tuple{1000, 40000, 40000}, {1001, 50, 50}, {64, 20, 30}, {8, 1, 1}}) {
        SCOPED_TRACE(testing::Message() << width << " x " << lines);
        std::map<int, LONG> tags;
        std::size_t size = 0;
        bool isBlack = true;
        for (const SDKMsgPtr& message : Process(libraries, width, lines, announced)) {
            if (message->GetType() == SDK_MSG_TAG_LONG) {
                const auto& tag = To<SDKMsgTagLongC>(*message);
                // A later value replaces an earlier one, so the length counts that was told last,
                // not the one announced.
                tags[tag.tag] = tag.value;
            }
            if (message->GetType() != SDK_MSG_DATA) continue;
            const auto data = To<SDKMsgDataC>(*message).Data();
            size += data.size();
            isBlack = isBlack && std::ranges::all_of(data, [](auto byte) { return byte == 0xFF; });
        }
        // A last incomplete byte is dropped: 1001 dots give 125 bytes a row.
        EXPECT_EQ(size, static_cast<std::size_t>(width / 8 * lines));
        EXPECT_TRUE(isBlack);
        // The map is sorted by tag number, and so is this list; a tag beyond these would fail the
        // test.
        EXPECT_THAT(tags, testing::ElementsAre(testing::Pair(tag::ImageWidth, width / 8 * 8),
                                               testing::Pair(tag::ImageLength, lines),
                                               testing::Pair(tag::BitsPerSample, 1),
                                               testing::Pair(tag::SamplesPerPixel, 1),
                                               testing::Pair(tag::LastPageSize, static_cast<LONG>(size))));
    }
}

TEST(RureZev, ALibraryThatIsMissingOrFailsEndsTheScan) {
    const auto failure = [](const ImageLibraries& libraries, int width) {
        try {
            Process(libraries, width, 2, 2);
        } catch (int code) {
            return code;
        }
        return 0;
    };
    EXPECT_EQ(failure({}, 100), error::ProcessingNotStarted);
    // The library is named here and fails at the work, which has an error of its own.
    constexpr int tooWide = 70000;
    EXPECT_EQ(failure({.imageProcessing = {"TARVK.DLL", {"Tarvick"}}}, tooWide), error::ProcessingFailed);
}

// ---- The preview

TEST_F(HostPages, ThePageIsShownWhereItsAreaIsChosen) {
    scanner->PutPaper("form*2");
    constexpr int scanArea = 1320, previewScan = 1203, page = 1220, imprint = 1411;
    host->Set(imprint, "%");
    // The control itself is a child of the window with the id, and clicks and keys must go to the
    // child.
    const auto inner = [](HWND dialog, int id) { return GetWindow(GetDlgItem(dialog, id), GW_CHILD); };
    std::uintmax_t empty = 0, scanned = 0;  // sizes of the pictures
    const auto look = [&](HWND dialog) {
        RunWaitingMessages();
        const std::string path = testing::TempDir() + "area.png";
        SaveWindowPicture(GetDlgItem(dialog, page), path);
        // A picture with more in it makes a larger file, so the size tells whether a page has been
        // drawn.
        return std::filesystem::file_size(path);
    };
    // The first click opens the second dialog and returns when that is closed; meanwhile the next
    // script answers it.
    user.onDialog([&](HWND settings) {
        ClickControl(inner(settings, scanArea));
        ClickControl(GetDlgItem(settings, IDCANCEL));
    });
    user.onDialog([&](HWND dialog) {
        empty = look(dialog);
        ClickControl(inner(dialog, previewScan));
        scanned = look(dialog);
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    host->driver.Send(message::ShowSetupDialog);
    // The preview has used one sheet of the two, and without print, though a text is set; the
    // application's scan of the other one prints.
    EXPECT_EQ(scanner->SheetsLeft(), 1u);
    EXPECT_GT(scanned, empty + 1000);
    EXPECT_THAT(scanner->Printed(), testing::IsEmpty());
    host->ScanAll();
    EXPECT_THAT(scanner->Printed(), SizeIs(1));
}

TEST_F(HostPages, ThePreviewFollowsTheSettings) {
    SetBits(1, 1);
    host->Set(setting::DtcMode, 7);
    scanner->PutPaper("photo*2");
    constexpr int setUp = 1304, previewScan = 1480, update = 1481, brightness = 1116, zoom = 1483;
    const auto inner = [](HWND dialog, int id) { return GetWindow(GetDlgItem(dialog, id), GW_CHILD); };
    std::vector<std::string> pictures;
    const auto look = [&](HWND dialog) {
        // The clock moves on before the messages are handled, so that updates which wait for a
        // timer are in the picture.
        testclock::Advance(1000);
        RunWaitingMessages();
        const std::string path = testing::TempDir() + "preview" + std::to_string(pictures.size()) + ".png";
        SaveWindowPicture(GetDlgItem(dialog, 1484), path);
        std::ifstream file(path, std::ios::binary);
        pictures.emplace_back(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
    };
    user.onDialog([&](HWND settings) {
        ClickControl(inner(settings, setUp));
        ClickControl(GetDlgItem(settings, IDCANCEL));
    });
    // Takes six pictures: before the scan, after it, with the brightness at its end, zoomed, after
    // the wheel, and after dragging and the right button.
    user.onDialog([&](HWND preview) {
        look(preview);
        ClickControl(inner(preview, previewScan));
        look(preview);
        PressKey(inner(preview, brightness), VK_END);
        look(preview);
        PressKey(inner(preview, zoom), VK_RIGHT);
        look(preview);
        constexpr int notch = 120;
        // The high word is the turn in steps of 120; -600 goes through WORD as 64936 and is read
        // back with its sign.
        SendMessage(inner(preview, 1484), WM_MOUSEWHEEL, MAKELONG(0, static_cast<WORD>(-5 * notch)), 0);
        look(preview);
        const HWND image = inner(preview, 1484);
        const LPARAM from = MAKELPARAM(110, 140), to = MAKELPARAM(140, 180);
        SendMessage(image, WM_LBUTTONDOWN, MK_LBUTTON, from);
        SendMessage(image, WM_MOUSEMOVE, MK_LBUTTON, to);
        SendMessage(image, WM_LBUTTONUP, 0, to);
        SendMessage(image, WM_RBUTTONDOWN, 0, 0);
        look(preview);
        const HDC dc = GetDC(image);
        EXPECT_NE(GetPixel(dc, 100, 100), GetSysColor(COLOR_APPWORKSPACE)) << "beside the page";
        ReleaseDC(image, dc);
        ClickControl(GetDlgItem(preview, IDCANCEL));
    });
    host->driver.Send(message::ShowSetupDialog);
    ASSERT_THAT(pictures, SizeIs(6));
    for (const std::size_t change : {1, 2, 3, 4, 5})
        EXPECT_TRUE(pictures[change] != pictures[change - 1]) << change;
    // All the changes were made to the page scanned once; a new scan for one of them would have
    // taken the second sheet.
    EXPECT_EQ(scanner->SheetsLeft(), 1u);
    EXPECT_THAT(Scan("letter"), SizeIs(1));  // the application gets its pages as before

    scanner->PutPaper("photo");
    scanner->FailPage(1, sim::Trouble::Jam);
    user.onDialog([&](HWND settings) {
        ClickControl(inner(settings, setUp));
        ClickControl(GetDlgItem(settings, IDCANCEL));
    });
    user.onDialog([&](HWND preview) {
        ClickControl(inner(preview, update));  // of a page that has to be scanned first
        ClickControl(GetDlgItem(preview, IDCANCEL));
    });
    host->driver.Send(message::ShowSetupDialog);
    // Counted over the whole test: first the request for the sheet, then the jam with its number.
    ASSERT_THAT(user.messages(), SizeIs(2));
    EXPECT_THAT(user.messages()[0].text, testing::StartsWith("Put the sheet back"));
    EXPECT_EQ(user.messages()[1].caption, "OSKA Error");
    EXPECT_EQ(user.messages()[1].text, host->ErrorText(error::PaperJam) + " (-4426)");
}

}  // namespace
