/*
 * Drives the exports of badger.dll against simulated scanners and compares what comes out with
 * what the simulator knows of the paper. The fixture loads the library and adds two scanners once
 * for all tests, then puts the first one into a known state and runs DvqInit before each. A test
 * writes the profile, puts paper in, calls exports by name and reads the files back as one byte a
 * dot; Photograph computes the same picture from the sheet itself. After each test neither scanner
 * may have complained about what it was sent.
 */
#include "engines/badger/badger.h"

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <tiffio.h>
#include <unistd.h>

#include <filesystem>

#include "engines/badger/image_files.h"
#include "engines/badger/status.h"
#include "imaging/dib.h"
#include "imaging/quarter_turns.h"
#include "platform/dialogs/dialog_faults.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"
#include "sim/profiles/korvel.h"
#include "sim/simulator.h"
#include "sim/testing/decode_jpeg.h"
#include "sim/testing/photograph.h"

namespace {

using sim::SheetSide;
using testing::IsEmpty;
using testing::StartsWith;
using Bytes = std::vector<std::uint8_t>;
using namespace korvel;

// The leading :: picks the global function for the type even where namespace korvel, which is
// opened above, or a test has the same name.
#define CALL(function) (*FindExport<decltype(::function)>(library, #function))

// Without .jpg at the end these stay bitmaps or TIFF files, whatever the profile says of JPEG.
const char front[] = "C:\\front", back[] = "C:\\back";

// The library and both scanners outlive the single test, and with them whatever state the library
// keeps. So SetUp and TearDown have to undo what a test changed.
class Badger : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        const auto add = [](const char* name, const char* connection, const char* aged) {
            // The cast gives null when no Korvel came of it; SetUp checks that of the first
            // scanner.
            return std::dynamic_pointer_cast<sim::KorvelScanner>(
                sim::AddScanner(name, {{"Profile", "korvel"}, {"Connection", connection}, {"Aged", aged}}));
        };
        // The connection is adapter and target: "SCSI 1-4" is what Init reaches with target 4 on
        // adapter 1. The old one differs in its target and in "Aged".
        scanner = add("Cheques", "SCSI 1-4", "0");
        aged = add("Old one", "SCSI 1-5", "1");
        library = LoadLibrary("badger.dll");
    }
    void SetUp() override {
        ASSERT_TRUE(library && scanner);
        // A test may have ended unplugged, in trouble or with paper left. Power comes first, then
        // a fresh start, then an empty feeder.
        scanner->PlugIn();
        scanner->PowerCycle();
        scanner->TakePaperOut();
        Set({{"IMG_Format", "2"}});  // the rest is as usual
        Init();
    }
    void TearDown() override {
        // Ends a session that a failed assertion left open; otherwise the DvqInit of the next test
        // would get AlreadyOpen.
        CALL(DvqCloseScan)();
        EXPECT_THAT(scanner->Complaints(), IsEmpty());
        EXPECT_THAT(aged->Complaints(), IsEmpty());
        // A null key deletes the whole section, so no setting reaches the next test.
        WritePrivateProfileString("ACQ. SETUP", nullptr, nullptr, "cheques.ini");
        testclock::Restore();
    }
    static void Init(WORD target = 4) {
        ASSERT_EQ(CALL(DvqInit)("cheques.ini", "C:\\cheques.cal", target, 1), 0);
    }
    // Changes just the keys given. The values count from the next DvqOpenScan on, so tests call
    // this between sessions without another Init.
    static void Set(const IniValues& values) { WriteIniValues("ACQ. SETUP", values, "cheques.ini"); }
    // Four bits are neither black and white nor 256 levels, so both keys become "0" for them.
    static void SetImage(int format, int bits, int resolution) {
        Set({{"IMG_Format", std::to_string(format)},
             {"Acq: B/W", bits == 1 ? "1" : "0"},
             {"Acq: Gray 256 lev.", bits == 8 ? "1" : "0"},
             {"Acq: Resolution", std::to_string(resolution)}});
    }
    // Opens, scans and closes in one call, so it must not be used while a session is open.
    static int Scan(DvqResult& result) { return CALL(DvqScanOne)(front, back, &result, sizeof result); }
    static int Scan() {
        DvqResult result;
        return Scan(result);
    }

    static inline HMODULE library = 0;
    static inline std::shared_ptr<sim::KorvelScanner> scanner, aged;
};

// Grey, a byte a dot, from the top.
struct Grey {
    // Levels stay as the file has them: 0 to 1, 0 to 15 or 0 to 255 depending on the bits.
    int width = 0, lines = 0;
    Bytes dots{};

    bool operator==(const Grey&) const = default;
    PixelRows Rows() const { return {dots.data(), static_cast<std::size_t>(width), width, lines, 8}; }
};

Grey Spread(const PixelRows& rows) {
    Grey grey{rows.width, rows.lines};
    // The mask for one dot: 1, 15 or 255 for 1, 4 or 8 bits.
    const int largest = (1 << rows.bits) - 1;
    // The leftmost dot sits in the highest bits. With 4 bits, dot 1 starts at bit 4 of byte 0 and
    // is shifted by 8 - 4 - 4 = 0. With 1 bit, dot 10 is bit 2 of byte 1 and is shifted by 8 - 1 -
    // 2 = 5.
    for (int y = 0; y < rows.lines; ++y)
        for (int at = 0; at < rows.width * rows.bits; at += rows.bits)
            grey.dots.push_back(
                static_cast<std::uint8_t>(rows.Row(y)[at / 8] >> (8 - rows.bits - at % 8) & largest));
    return grey;
}

// As other programs read it.
Grey ReadTiff(const char* file) {
    Grey grey;
    TIFF* tiff = TIFFOpen(LinuxPath(file).c_str(), "r");
    if (!tiff) return grey;
    std::uint16_t bits = 0, photometric = 0;
    TIFFGetField(tiff, TIFFTAG_IMAGEWIDTH, &grey.width);
    TIFFGetField(tiff, TIFFTAG_IMAGELENGTH, &grey.lines);
    TIFFGetField(tiff, TIFFTAG_BITSPERSAMPLE, &bits);
    TIFFGetField(tiff, TIFFTAG_PHOTOMETRIC, &photometric);
    // 0 has to mean black, or the levels couldn't be compared with those of bitmaps and
    // photographs.
    EXPECT_EQ(photometric, PHOTOMETRIC_MINISBLACK);
    // Rows are filled up to whole bytes, so this can be more than width * bits / 8.
    const auto rowBytes = static_cast<std::size_t>(TIFFScanlineSize(tiff));
    Bytes pixels(rowBytes * static_cast<std::size_t>(grey.lines));
    for (int y = 0; y < grey.lines; ++y)
        EXPECT_EQ(TIFFReadScanline(tiff, pixels.data() + rowBytes * static_cast<std::size_t>(y),
                                   static_cast<std::uint32_t>(y)),
                  1);
    TIFFClose(tiff);
    return Spread({pixels.data(), rowBytes, grey.width, grey.lines, bits});
}

// Formats 1 and 2 are bitmaps, 3 and 4 TIFF files. A file that is missing or can't be read gives
// an empty picture.
Grey ReadImage(const char* file, int format) {
    if (format > 2) return ReadTiff(file);
    const std::string content = ReadWholeFile(file).value_or("");
    const auto dib = ReadDib({reinterpret_cast<const std::uint8_t*>(content.data()), content.size()});
    return dib ? Spread(dib->Rows()) : Grey();
}

// What a camera over the cheque would see, with the scanner's margins. `from` and `to` are dots of the sensor, at 200 an
// inch.
Grey Photograph(const char* sheet, SheetSide side, int format, int bits, int resolution, int from, int to) {
    constexpr int margin = 12, unitsPerDot = sim::unitsPerInch / 200;
    // Resolution 0 halves both directions to 100 an inch, 1 halves only the lines, and 2 keeps 200
    // for both. Dots lie along the sensor, and lines follow each other as the cheque passes it.
    const int scale = resolution == 0 ? 2 : 1, lineResolution = resolution == 2 ? 200 : 100;
    // The scanner begins 1/25 inch before the cheque: 8 lines at 200 an inch, 4 at 100.
    const int dotsInByte = 8 / bits, lead = lineResolution / 25;
    // In upright images a scanned line is a column, so the lead can be cut off only in whole
    // bytes. In black and white at 100 an inch 4 % 8 = 4 columns remain; with 4 or 8 bits, or at
    // 200 an inch, none do. Turned images have lines as rows and lose them all.
    const int kept = format % 2 ? 0 : lead % dotsInByte;  // of the lines before the cheque
    // The window grows to whole bytes: rounded down here, up below. In black and white at 200 an
    // inch, 113 to 422 becomes 112 to 424.
    const int first = from / scale / dotsInByte * dotsInByte;
    const int end = (to / scale + dotsInByte - 1) / dotsInByte * dotsInByte;
    const int length = sim::ReadStack(sheet).front().length, width = sim::ReadStack(sheet).front().width;
    // The kept lines as a distance on paper. The picture starts that far left of the cheque and is
    // that much wider.
    const int before = kept * sim::unitsPerInch / lineResolution;
    // The sensor counts its dots from the lower edge of the sheet, where dot 12 lies, while
    // pictures count from the top. Hence `top` is measured back from the sheet's length, and the
    // lines' resolution is the horizontal one.
    const sim::Picture picture = sim::Photograph(sheet, side,
                                                 {.xResolution = lineResolution,
                                                  .yResolution = 200 / scale,
                                                  .left = -before,
                                                  .top = length - (end * scale - margin) * unitsPerDot,
                                                  .width = width + before,
                                                  .length = (end - first) * scale * unitsPerDot,
                                                  .kind = sim::ImageKind::Grey});
    // Resolution 1 has half as many lines as dots, so each line stands twice to keep the
    // proportions. The loop reads column x / 2 for that.
    Grey upright{resolution == 1 ? 2 * picture.width : picture.width, picture.rows};
    for (int y = 0; y < picture.rows; ++y) {
        const int dot = end - 1 - y;
        // The dots that only fill up a byte are white in black and white: for a window of 113 to
        // 422 these are 112, 422 and 423. In grey they show what the sensor saw.
        const bool isOutside = bits == 1 && (dot < from / scale || dot >= to / scale);
        for (int x = 0; x < upright.width; ++x) {
            const int level = picture.Row(y)[static_cast<std::size_t>(resolution == 1 ? x / 2 : x)];
            // From level 128 on a dot is white. Grey keeps the highest bits, so 0xAB becomes 0xA
            // with 4 bits.
            upright.dots.push_back(
                static_cast<std::uint8_t>(bits == 1 ? isOutside || level >= 128 : level >> (8 - bits)));
        }
    }
    // Even formats are upright; odd ones are turned a quarter to the right, which swaps width and
    // lines.
    if (format % 2 == 0) return upright;
    Grey turned{upright.lines, upright.width, Bytes(upright.dots.size())};
    TurnByQuarters(upright.Rows(), QuarterTurn::Right, turned.dots.data(),
                   static_cast<std::size_t>(turned.width));
    return turned;
}

TEST_F(Badger, SavesWhatACameraOverTheChequeSees) {
    for (const int format : {1, 2, 3, 4}) {
        for (const int bits : {1, 4, 8}) {
            for (const int resolution : {0, 1, 2}) {
                if (format != 2 && resolution != 0) continue;  // small images show the same
                SCOPED_TRACE("format " + std::to_string(format) + ", bits " + std::to_string(bits) +
                             ", resolution " + std::to_string(resolution));
                SetImage(format, bits, resolution);
                // One cheque goes into files and its twin into memory, so both must give the same
                // bytes.
                scanner->PutPaper("cheque*2");
                DvqResult result;
                ASSERT_EQ(Scan(result), 0);
                EXPECT_STREQ(result.codeLine, "<004711< :12345678: 0815997<");
                const auto seen = [&](SheetSide side) {
                    return Photograph("cheque", side, format, bits, resolution, 12, 864);
                };
                EXPECT_TRUE(ReadImage(front, format) == seen(SheetSide::Front));
                EXPECT_TRUE(ReadImage(back, format) == seen(SheetSide::Back));

                Bytes images[2] = {Bytes(0x200000), Bytes(1000)};  // the other is cut off
                // The front has plenty of room, the back just 1000 bytes, to see that an image is
                // cut off and not refused.
                const DvqImage toFront{images[0].data(), 0x200000}, toBack{images[1].data(), 1000};
                ASSERT_EQ(CALL(DvqOpenScan)(), 0);
                ASSERT_EQ(CALL(DvqScanDocToMem)(&toFront, &toBack, 0, nullptr, 0), 0);
                ASSERT_EQ(CALL(DvqCloseScan)(), 0);
                const std::string files[] = {*ReadWholeFile(front), *ReadWholeFile(back)};
                EXPECT_TRUE(
                    std::equal(files[0].begin(), files[0].end(), images[0].begin(),
                               [](char one, std::uint8_t other) { return std::uint8_t(one) == other; }));
                // The palette of a bitmap with 256 greys takes 256 * 4 = 1024 bytes, more than the
                // 1000 there are. Nothing is written then, and the first byte stays 0.
                const bool hasRoom = format > 2 || bits < 8;  // for more than the header
                EXPECT_EQ(images[1][0], hasRoom ? static_cast<std::uint8_t>(files[1][0]) : 0);
            }
        }
    }
}

TEST_F(Badger, KeepsOnlyTheWindow) {
    for (const int bits : {1, 8}) {
        SetImage(2, bits, 2);
        // The profile counts without the margin of 12 dots and includes both ends: 101 + 12 = 113
        // is the first dot, and 409 + 12 = 421 the last, so the window ends before 422.
        Set({{"Acq: Img Left", "409"}, {"Acq: Img Right", "101"}, {"Acq: Front + Rear", "0"}});
        scanner->PutPaper("cheque");
        ASSERT_EQ(Scan(), 0);
        EXPECT_TRUE(ReadImage(front, 2) == Photograph("cheque", SheetSide::Front, 2, bits, 2, 113, 422))
            << bits;
        // The next scan replaces the front, and the whole one is still needed for the comparison.
        CopyFile(front, "C:\\whole", FALSE);

        Set({{"Acq: Img Top", "789"}, {"Acq: Img Bottom", "689"}});  // from an inch to three inches
        scanner->PutPaper("cheque");
        ASSERT_EQ(Scan(), 0);
        const Grey part = ReadImage(front, 2), all = ReadImage("C:\\whole", 2);
        // At 200 an inch (839 - 789) * 4 = 200 columns are left off and (789 - 689) * 4 = 400 are
        // kept. So each row must equal the whole one from column 200 on.
        ASSERT_EQ(part.width, 400);
        for (int y = 0; y < part.lines; ++y)
            ASSERT_TRUE(std::equal(part.dots.begin() + 400 * y, part.dots.begin() + 400 * (y + 1),
                                   all.dots.begin() + all.width * y + 200));
        // The section lives on into the next round, whose first scan needs the whole length again.
        Set({{"Acq: Img Top", "839"}, {"Acq: Img Bottom", "0"}});
    }
}

TEST_F(Badger, SavesTheFrontOnceMoreInBlackAndWhite) {
    SetImage(4, 8, 2);
    scanner->PutPaper("cheque");
    // This has to come before the scan that fills the file. The 1 means that it went well.
    ASSERT_EQ(CALL(DvqRedDropOut)(0, 128, "C:\\second.tif"), 1);
    EXPECT_EQ(Scan(), 0);
    const Grey grey = ReadTiff(front), second = ReadTiff("C:\\second.tif");
    ASSERT_EQ(grey.dots.size(), second.dots.size());
    // The threshold itself counts as white: 128 gives 1, 127 gives 0.
    EXPECT_TRUE(std::ranges::equal(grey.dots, second.dots,
                                   [](int level, int bit) { return bit == (level >= 128 ? 1 : 0); }));
    EXPECT_EQ(CALL(DvqRedDropOut)(0, 128, std::string(300, 'x').c_str()), FileProblem);
}

TEST_F(Badger, LosesNoFile) {
    scanner->PutPaper("cheque");
    ASSERT_EQ(Scan(), 0);
    const auto before = ReadWholeFile(front);
    // The feeder is empty now. The files of the first cheque must survive that, and the jam below
    // as well.
    EXPECT_EQ(Scan(), NoDocument);
    scanner->PutPaper("cheque*2");
    scanner->FailPage(1, sim::Trouble::Jam);
    EXPECT_EQ(Scan(), PaperIsJammed);
    EXPECT_TRUE(ReadWholeFile(front) == before && ReadWholeFile(back));
    Set({{"Acq: Front + Rear", "0"}});
    scanner->PutPaper("cheque");
    EXPECT_EQ(Scan(), 0);
    // With only the front scanned, a back left lying there would look as if it belonged to this
    // cheque.
    EXPECT_FALSE(ReadWholeFile(back));  // it was another cheque's
    Set({{"Acq: Front + Rear", "1"}});
    scanner->PutPaper("cheque");
    // A device can be named to get rid of a side. It must be written to, not deleted or replaced
    // by a file.
    EXPECT_EQ(CALL(DvqScanOne)(front, "/dev/null", nullptr, 0), 0);
    EXPECT_TRUE(std::filesystem::is_character_file("/dev/null"));
}

TEST_F(Badger, SavesGreyBitmapsAsJpeg) {
    for (const int bits : {4, 8}) {
        SetImage(2, bits, 2);
        Bytes files[2];
        for (int i = 0; i < 2; ++i) {
            Set({{"JPeg_Quality", i == 0 ? "20" : "95"}});
            scanner->PutPaper("cheque");
            ASSERT_EQ(CALL(DvqScanOne)("C:\\front.jpg", back, nullptr, 0), 0);
            const std::string content = ReadWholeFile("C:\\front.jpg").value_or("");
            files[i].assign(content.begin(), content.end());
        }
        // The better quality must take more than one and a half times the bytes, which shows that
        // the profile's value reaches the encoder.
        EXPECT_LT(files[0].size() * 3 / 2, files[1].size());
        const DecodedJpeg jpeg = DecodeJpeg(files[1]);
        // The same cheque again as a bitmap, to compare the better JPEG file with.
        scanner->PutPaper("cheque");
        ASSERT_EQ(Scan(), 0);
        const Grey grey = ReadImage(front, 2);
        ASSERT_EQ(jpeg.pixels.size(), grey.dots.size());
        // Levels of 4 bits are spread over the whole range by 0x11, as 15 * 17 = 255. The average
        // difference is a whole number, so at most 2 passes.
        int difference = 0;
        for (std::size_t i = 0; i < grey.dots.size(); ++i)
            difference += std::abs(jpeg.pixels[i] - grey.dots[i] * (bits == 4 ? 0x11 : 1));
        EXPECT_LT(difference / static_cast<int>(grey.dots.size()), 3);
    }
}

TEST_F(Badger, TellsWhatWentWrongAndGoesOn) {
    // Each trouble strikes after DvqOpenScan with two cheques waiting, and must give its own
    // number from DvqScanDoc.
    const struct {
        int problem;
        std::function<void()> happens;
    } troubles[] = {
        {NoDocument, [] { scanner->TakePaperOut(); }},
        {PaperIsJammed, [] { scanner->FailPage(1, sim::Trouble::Jam); }},
        {TwoDocuments, [] { scanner->FailPage(1, sim::Trouble::DoubleFeed); }},
        {CoverIsOpen, [] { scanner->OpenCover(true); }},
        {EndPageFailed, [] { scanner->UnplugAfter(20'000); }},
        {ErrorsFailed,
         [] {
             // The clock runs faster so that waiting for a scanner that keeps silent doesn't hold
             // up the test. It is restored right after the call.
             testclock::SetSpeed(50);
             scanner->StopAnswering();
         }},
        {DocumentTooLong,
         [] {
             // Two white lines of 20 bytes: 160 dots at 10 an inch make 16 inches.
             const Bytes white(40, 0xFF);  // 16 inches
             const ImageFile image = PackImage({white.data(), 20, 160, 2, 1}, ImageFormat::Tiff, 10);
             WriteWholeFile("C:\\long.tif",
                            {reinterpret_cast<const char*>(image.bytes.data()), image.bytes.size()});
             // The cheques have to go first, or one of them would be fed instead of the long
             // sheet.
             scanner->TakePaperOut();
             scanner->PutPaper("C:\\long.tif");
         }},
    };
    SetImage(2, 8, 2);
    for (const auto& [problem, happens] : troubles) {
        scanner->PutPaper("cheque*2");
        ASSERT_EQ(CALL(DvqOpenScan)(), 0);
        happens();
        DvqResult result;
        EXPECT_EQ(CALL(DvqScanDoc)(front, back, &result, sizeof result), problem);
        // A failed scan leaves no code line, not even in a result that was used before.
        EXPECT_STREQ(result.codeLine, "");
        testclock::Restore();
        // The remedies for all troubles run after each one. The session isn't opened anew: the
        // next scan has to work in the same one.
        scanner->PlugIn();
        scanner->OpenCover(false);
        scanner->PutPaper("cheque");
        EXPECT_EQ(CALL(DvqScanDoc)(front, back, &result, sizeof result), 0) << "after " << problem;
        EXPECT_THAT(result.codeLine, StartsWith("<004711<"));
        CALL(DvqCloseScan)();
    }
}

TEST_F(Badger, RefusesWrongCalls) {
    // Both ways of scanning want a session first.
    EXPECT_EQ(CALL(DvqScanDoc)(front, back, nullptr, 0), NotOpen);
    EXPECT_EQ(CALL(BVn_FeedDoc)(), NotOpen);
    ASSERT_EQ(CALL(DvqOpenScan)(), 0);
    EXPECT_EQ(CALL(DvqOpenScan)(), AlreadyOpen);
    EXPECT_EQ(CALL(DvqInit)("a.ini", "a.cal", 4, 1), AlreadyOpen);
    scanner->PutPaper("cheque");
    EXPECT_EQ(CALL(DvqScanDoc)(front, nullptr, nullptr, 0), FileProblem);  // both sides are wanted
    // The refused call before has moved no paper, so the cheque is still there to be fed.
    EXPECT_EQ(CALL(BVn_FeedDoc)(), 0);
    EXPECT_EQ(CALL(BVn_ScannerGetImage)(front, back, nullptr, 0), 0);
    // With the session open, the next DvqInit would be refused for that and not for its missing
    // profile.
    ASSERT_EQ(CALL(DvqCloseScan)(), 0);
    EXPECT_EQ(CALL(DvqInit)(nullptr, "a.cal", 4, 1), CalledWrongly);
    // An x isn't a hexadecimal digit.
    EXPECT_EQ(CALL(DvqSetSN)("12x"), BadSerialNumber);
    // Counters are kept in tens. 655'350 minutes, or 65535 tens, are accepted in another test;
    // this would be 300'000 tens.
    EXPECT_EQ(CALL(DvqSetCounters)(3'000'000, 0), CalledWrongly);
    // EvenOut says what to do but not for which side.
    EXPECT_EQ(CALL(DvqCalib)(0, EvenOut), NoSuchSide);
    EXPECT_EQ(CALL(DvqUpdateFirmw)("C:\\none"), FileProblem);
    scanner->PutPaper("cheque");
    EXPECT_EQ(CALL(DvqScanOne)("C:\\no folder\\front.bmp", back, nullptr, 0), FileProblem);
    const ModalScript nobody;
    EXPECT_EQ(CALL(DvqInit)("a.ini", "a.cal", 9, 1), NoScanner);
    // A failed DvqInit doesn't fall back to the scanner used before.
    EXPECT_EQ(CALL(DvqOpenScan)(), ErrorsFailed);
}

TEST_F(Badger, ServesTechnicians) {
    std::uint8_t record[statusBytes] = {};
    EXPECT_EQ(CALL(scsi_rx_cmd)(ReadStatus, sizeof record, record), 0);
    EXPECT_TRUE(Status::Read(record).states & IsReady);
    // A command without data may come with a null pointer. With a length of 5 it may not, and a
    // negative length is refused even with a buffer.
    EXPECT_EQ(CALL(scsi_tx_cmd)(WakeImprinter, 0, nullptr), 0);
    EXPECT_EQ(CALL(scsi_tx_cmd)(WakeImprinter, 5, nullptr), -1);
    EXPECT_EQ(CALL(scsi_rx_cmd)(ReadStatus, -5, record), -1);
    const ModalScript script;
    EXPECT_EQ(CALL(DvqVn)(), 0);
    EXPECT_EQ(CALL(DvrVn)(), 0);
    EXPECT_EQ(CALL(DvqMessage)(0, 0), 0);
    // DvqVn shows nothing, the two others one message each, so DvqMessage's is at index 1.
    ASSERT_EQ(script.messages().size(), 2U);
    EXPECT_THAT(script.messages()[1].text, StartsWith("Memory available before allocation: "));
}

// ---- Two programs

// The other one: it opens a session and stays.
TEST_F(Badger, DISABLED_HoldsTheScanner) {
    ASSERT_EQ(CALL(DvqOpenScan)(), 0);
    // Tells the waiting test that the scanner is taken, so it must come after the session is open.
    ASSERT_TRUE(WriteWholeFile("C:\\held", ""));
    // Waits until the process is killed. TearDown doesn't run, so the session is not closed in an
    // orderly way.
    pause();
}

TEST_F(Badger, LeavesTheScannerToAProgramThatScans) {
    const pid_t other = fork();
    if (other == 0) {
        // Starting the test program afresh gives the other one its own library and state, not a
        // copy of this one's. The flag is needed as the test is disabled in normal runs.
        execl("/proc/self/exe", "badger_test", "--gtest_also_run_disabled_tests",
              "--gtest_filter=*DISABLED_HoldsTheScanner", nullptr);
        // Reached only when the start failed; the child must not go on with this process's tests.
        _exit(1);
    }
    // Gives the other program up to 20 seconds to open its session.
    for (const Deadline deadline(20'000); !ReadWholeFile("C:\\held") && !deadline.Passed();) Sleep(10);
    short states = 0, errors = 0;
    EXPECT_EQ(CALL(DvqOpenScan)(), NotReady);
    EXPECT_EQ(CALL(DvqClearErrors)(), NotReady);
    // Status is the one thing that may be asked for meanwhile.
    EXPECT_EQ(CALL(DvqGetStatus)(&states, &errors), 0);
    EXPECT_TRUE(states & IsReady);
    kill(other, SIGKILL);
    // The signal alone doesn't mean that the process is gone. After this it is, and the scanner
    // must be free though nobody closed the session.
    waitpid(other, nullptr, 0);
    EXPECT_EQ(CALL(DvqOpenScan)(), 0);
}

// ---- What the scanner keeps

TEST_F(Badger, KeepsCountersAndSerialNumber) {
    // Values are rounded to the nearest ten: 125 comes back as 130, 7 as 10 and 9'000'014 as
    // 9'000'010.
    for (const auto& [minutes, documents] : {std::pair{0, 0}, {125, 7}, {655'350, 9'000'014}}) {
        int counted[2] = {-1, -1};
        EXPECT_EQ(CALL(DvqSetCounters)(minutes, documents), 0);
        EXPECT_EQ(CALL(DvqReadCounters)(&counted[0], &counted[1]), 0);
        EXPECT_EQ(counted[0], (minutes + 5) / 10 * 10);
        EXPECT_EQ(counted[1], (documents + 5) / 10 * 10);
    }
    char text[17] = "";
    EXPECT_EQ(CALL(DvqSetSN)("12ab"), 0);
    EXPECT_EQ(CALL(DvqReadSN)(text), 0);
    // Letters become capitals, and zeros at the end fill the number up to 16 digits.
    EXPECT_STREQ(text, "12AB000000000000");
}

// Each value reaches the scanner, and a new profile gets it from there.
TEST_F(Badger, PassesTheProfileOnThroughTheScanner) {
    const char section[] = "ACQ. SETUP";
    // DvqInit completes a profile that lacks its keys with what the scanner is set to, so this
    // gives the list of all keys.
    ASSERT_EQ(CALL(DvqInit)("first.ini", "first.cal", 4, 1), 0);
    const std::vector<std::string> keys = ReadIniKeys(section, "first.ini");
    EXPECT_EQ(keys.size(), 57U);
    IniValues changed;
    for (const std::string& key : keys) {
        const std::string value = ReadIniText(section, key.c_str(), "", "first.ini");
        // Every value has to differ from what it was, or one that got lost on the way wouldn't
        // show: 0 and 1 change places, 5 becomes 52.
        changed.emplace_back(key, value.empty()  ? "17"
                                  : value == "0" ? "1"
                                  : value == "1" ? "0"
                                                 : value + "2");
    }
    // Some keys don't take just any value, so they get a fitting one or, for MICR, keep their own.
    for (auto& [key, value] : changed) {
        if (key.find("interval") != std::string::npos) value = "48";
        if (key == "RS232: Baud-rate" || key == "Acq: Resolution") value = "2";
        if (key.starts_with("MICR")) value = ReadIniText(section, key.c_str(), "", "first.ini");
        if (key == "Devices: Ink-Jet printer") value = "0";
    }
    WriteIniValues(section, changed, "first.ini");
    // Opening is what sends the profile to the scanner. The new profile then has no other source
    // for the changed values.
    ASSERT_EQ(CALL(DvqOpenScan)(), 0);
    ASSERT_EQ(CALL(DvqCloseScan)(), 0);
    ASSERT_EQ(CALL(DvqInit)("new.ini", "new.cal", 4, 1), 0);
    const std::string own[] = {"Image memory dimension:",
                               "Acquisition Time out",
                               "Print file:",
                               "IMG_Format",
                               "JPeg_Quality",
                               "Acq: Img Bottom",
                               "Acq: Img Top",
                               "Print string:",
                               "Print filename:"};  // the scanner doesn't know these
    // These are for the library alone, so a new profile can't have learned them from the scanner.
    std::erase_if(changed, [&](const auto& row) { return std::ranges::count(own, row.first); });
    for (const auto& [key, value] : changed)
        EXPECT_EQ(ReadIniText(section, key.c_str(), "", "new.ini"), value) << key;
}

TEST_F(Badger, PrintsOnDocuments) {
    Set({{"Devices: Ink-Jet printer", "1"}, {"Print file:", "1"}, {"Print string:", "AB 1x"}});
    ASSERT_EQ(CALL(DvqOpenScan)(), 0);
    CALL(DvqCloseScan)();
    // A column has 24 dots in 3 bytes, the lowest bit on top. An A takes 51 / 3 = 17 columns, so
    // the B starts at column 17. In all that's 84 + 168 + 4 = 256 bytes.
    constexpr std::size_t start = 84, end = 4, letters = 51 + 51 + 42 + 24;
    const Bytes print = scanner->Imprint();
    EXPECT_EQ(print.size(), start + letters + end);
    // As it comes out on the paper, from the left.
    const auto dot = [&](std::size_t x, int y) { return print[start + 3 * x + y / 8] >> y % 8 & 1; };
    EXPECT_EQ(dot(0, 23) + dot(7, 0), 2);  // an A stands on its feet
    EXPECT_EQ(dot(0, 0) + dot(7, 23), 0);
    EXPECT_EQ(dot(17, 0) + dot(17, 23), 2);  // a B begins with a line

    const Bytes rows = {0x80, 0, 1, 0xEE, 0, 0x40, 0, 0xEE};  // 24 dots and a byte that fills up
    ImageFile bitmap = PackImage({rows.data(), 4, 32, 2, 1}, ImageFormat::Bitmap, 100);
    WriteWholeFile("C:\\logo.bmp", {reinterpret_cast<const char*>(bitmap.bytes.data()), bitmap.bytes.size()});
    Set({{"Print filename:", "C:\\logo.bmp"}});
    ASSERT_EQ(CALL(DvqUpdPrtString)(0, nullptr), 0);
    ASSERT_EQ(CALL(DvqOpenScan)(), 0);
    CALL(DvqCloseScan)();
    // The last line goes first, with the bits of each byte mirrored: 0, 0x40, 0 becomes 0, 2, 0,
    // and 0x80, 0, 1 becomes 1, 0, 0x80. The fourth byte, 0xEE, is left out. These 6 bytes follow
    // four others.
    EXPECT_EQ(scanner->Imprint(), (Bytes{0, 0, 6, 0, 0, 2, 0, 1, 0, 0x80}));
    Set({{"Print filename:", "C:\\none.bmp"}});
    EXPECT_EQ(CALL(DvqOpenScan)(), FileProblem);
    // Goes back to text, so that the bitmap isn't still chosen afterwards.
    ASSERT_EQ(CALL(DvqUpdPrtString)(1, ""), 0);
}

TEST_F(Badger, LoadsFirmware) {
    testclock::SetSpeed(50);
    // One release is smaller than the full size, the other fills it exactly.
    for (const std::size_t size : {std::size_t{20'000}, firmwareBytes}) {
        std::string release(size, '\0');
        // i * 7 alone would repeat every 256 bytes. With i / 256 added, neighbouring blocks
        // differ, and swapped or doubled ones are noticed.
        for (std::size_t i = 0; i < size; ++i) release[i] = static_cast<char>(i * 7 + i / 256);
        ASSERT_TRUE(WriteWholeFile("C:\\release.bin", release));
        EXPECT_EQ(CALL(DvqUpdateFirmw)("C:\\release.bin"), 0);
        const Bytes loaded = scanner->Firmware();
        EXPECT_TRUE(std::string(loaded.begin(), loaded.end()) == release);
    }
    const Bytes before = scanner->Firmware();
    ASSERT_TRUE(
        WriteWholeFile("C:\\release.bin", ""));  // of which the scanner would forget all that it can do
    // An empty file is refused before anything is sent, and the old firmware stays.
    EXPECT_EQ(CALL(DvqUpdateFirmw)("C:\\release.bin"), FileProblem);
    EXPECT_TRUE(scanner->Firmware() == before);
}

TEST_F(Badger, ShowsWhoTheScannerIs) {
    // Filled up this is 0001230000000000; the dialog shows it without the zeros in front.
    ASSERT_EQ(CALL(DvqSetSN)("000123"), 0);
    // 60 * 1234 minutes are shown as 1234 hours. Both counters are multiples of ten, so rounding
    // changes nothing.
    ASSERT_EQ(CALL(DvqSetCounters)(60 * 1234, 8'888'880), 0);
    ModalScript script;
    std::map<int, std::string> texts;
    // The script must stand before DvqInfo is called, which returns only when the dialog is
    // closed, here by the click on OK.
    script.onDialog([&](HWND dialog) {
        const char* folder = std::getenv("PICTURES");
        EXPECT_THAT(CheckPages(dialog, folder ? std::string(folder) + "/scanner-info" : ""), IsEmpty());
        for (int control = 1150; control <= 1156; ++control) {
            char text[100] = "";
            GetDlgItemText(dialog, control, text, sizeof text);
            texts[control] = text;
        }
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    EXPECT_EQ(CALL(DvqInfo)(0), 0);
    const std::map<int, std::string> expected = {{1150, "1234"},   {1151, "1230000000000"}, {1152, "4"},
                                                 {1153, "3.10"},   {1154, "KORVEL 7"},      {1155, "NERIO"},
                                                 {1156, "8888880"}};
    EXPECT_EQ(texts, expected);
}

// ---- Light

TEST_F(Badger, EvensOutAnOldLamp) {
    // Changes over to the old scanner, whose lamp is uneven. The next SetUp returns to the first.
    Init(5);
    SetImage(2, 8, 2);
    Set({{"Acq: Img Left", "839"}});  // beyond, no sheet can be measured
    aged->TakePaperOut();
    // The sheet is blank, so its darkest dot tells how far the light falls off.
    const auto darkest = [](const char* file) { return std::ranges::min(ReadImage(file, 2).dots); };
    aged->PutPaper("blank");
    ASSERT_EQ(Scan(), 0);
    EXPECT_LT(darkest(front), 180);

    ModalScript script;
    script.onMessage([](const ShownMessage& message) {
        // Plays the user who brings a white sheet when asked; without it the calibration is
        // cancelled, as at the end.
        if (message.text == "Insert a white document") aged->PutPaper("blank");
        return 0;
    });
    constexpr double quickly = 30;
    const auto calibrate = [](int speed, int steps) {
        testclock::SetSpeed(quickly);
        const int problem = CALL(DvqCalib)(speed, steps);
        // Only the calibration runs on the fast clock, the scans after it don't.
        testclock::Restore();
        return problem;
    };
    const auto scanAt = [](const char* speed) {
        Set({{"Acq: CCD speed", speed}});
        aged->PutPaper("blank");
        ASSERT_EQ(Scan(), 0);
    };
    ASSERT_EQ(calibrate(1, CalibrateAll), 0);
    EXPECT_EQ(ReadWholeFile("C:\\cheques.cal")->size(), calibrationBytes);
    // The gains found for speed 1 also hold for speed 0, so FindGain isn't asked for again. Only
    // the front is calibrated here, so only it is checked at this speed.
    ASSERT_EQ(calibrate(0, CalibrateFront | FindExposure | korvel::EvenOut), 0);
    scanAt("0");
    EXPECT_GE(darkest(front), 238);
    scanAt("1");
    EXPECT_GE(darkest(front), 238);
    EXPECT_GE(darkest(back), 238);
    // Reaches beyond the part that a sheet can be measured on, so a little less evenness is enough
    // there.
    Set({{"Acq: Img Left", "1000"}});
    scanAt("1");
    EXPECT_GE(darkest(front), 225);
    Set({{"Acq: Img Left", "839"}});

    // Nobody brings a sheet: the scanner stays as it was.
    script.onMessage([](const ShownMessage&) { return 0; });
    EXPECT_EQ(calibrate(1, CalibrateAll), Cancelled);
    // The cancelled attempt must leave the earlier calibration in force.
    scanAt("1");
    EXPECT_GE(darkest(front), 238);
}

}  // namespace
