// Pages from a driver through the converters into files, seen with libtiff as a viewer sees them.
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

#include "platform/drawing/gdi.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "runtime/testing/scan_host.h"
#include "runtime/testing/tiny_driver.h"

namespace {

namespace fs = std::filesystem;

constexpr std::uint32_t black = 0, white = 0xFFFFFF;

const std::string folder = "C:\\Pages";
const std::string pageFile = folder + "\\page.tif";

std::string Viewed(const std::string& path) {
    return LinuxPath(path);
}

class Pipe : public testing::Test {
  protected:
    Pipe() {
        CreateDirectory(folder.c_str(), nullptr);
        DeleteFile(pageFile.c_str());
    }

    void SetFormat(LONG width, LONG length, LONG bits, LONG samples, LONG photometric) {
        host.Set(tag::ImageWidth, width);
        host.Set(tag::ImageLength, length);
        host.Set(tag::BitsPerSample, bits);
        host.Set(tag::SamplesPerPixel, samples);
        host.Set(tag::PhotometricInterpretation, photometric);
    }
    // Counts a part file left behind as well, so 1 means that only the page is there.
    static std::size_t FilesInFolder() {
        return static_cast<std::size_t>(std::distance(fs::directory_iterator(LinuxPath(folder)), {}));
    }

    ScanHost host{"TINY"};
};

struct Case {
    const char* name;
    LONG bits, samples, photometric;
    const char* converters;
    WORD compression;
};

// The cases write over one name in turn, so the single file counted at the end also shows that
// replacing leaves no part files.
TEST_F(Pipe, WritesFilesThatViewersOpen) {
    const Case cases[] = {
        {"black and white, raw", 1, 1, 0, "QELIP", COMPRESSION_NONE},
        {"Group 4", 1, 1, 0, "RAS2RUN|RUN2G4", COMPRESSION_CCITTFAX4},
        {"Group 4 from black is zero", 1, 1, 1, "RAS2RUN|RUN2G4", COMPRESSION_CCITTFAX4},
        {"grey JPEG", 8, 1, 0, "QELINV|RAS2JPG", COMPRESSION_JPEG},
        {"4-bit grey JPEG", 4, 1, 0, "QELINV|RAS2JPG", COMPRESSION_JPEG},
        {"colour JPEG", 8, 3, 2, "BGR2RGB|RAS2JPG", COMPRESSION_JPEG},
        {"colour, raw", 8, 3, 2, "QELIP", COMPRESSION_NONE},
        {"grey without loss", 8, 1, 1, "RAS2ZIP", COMPRESSION_ADOBE_DEFLATE},
    };
    // 719.7 dots to the inch: a resolution rounded to 720 on its way would miss the tolerance of
    // 0.01.
    const Rational resolution{71970, 100};
    // Static, since the handler is a plain function pointer and its lambda can't capture. A single
    // warning from libtiff about one of the files fails the test at the end.
    static int complaints = 0;
    TIFFSetWarningHandler([](const char*, const char*, va_list) { ++complaints; });
    for (const Case& row : cases) {
        SCOPED_TRACE(row.name);
        // 803 is no multiple of 8: a row of one bit a pixel takes 100 bytes and 3 bits, so the
        // padding at the end of rows is tried as well.
        SetFormat(803, 595, row.bits, row.samples, row.photometric);
        host.driver.Send(message::SetRational, tag::XResolution, &resolution);
        ASSERT_EQ(host.ScanTo(pageFile, row.converters), 0);
        const auto pages = ViewTiff(Viewed(pageFile));
        ASSERT_EQ(pages.size(), 1u);
        const ViewedPage& page = pages[0];
        EXPECT_EQ(page.compression, row.compression);
        EXPECT_EQ(std::pair(page.width, page.length), std::pair(803u, 595u));
        EXPECT_NEAR(page.xResolution, 719.7, 0.01);
        ASSERT_FALSE(page.pixels.empty());
        // The driver's picture is black on the left and white on the right; at x = 100 the first
        // row is white and the last one black, so lost rows or a turned picture show.
        EXPECT_EQ(page.At(100, 300), black);
        EXPECT_EQ(page.At(700, 300), white);
        EXPECT_EQ(page.At(100, 594), black);
        if (row.compression != COMPRESSION_JPEG) {
            EXPECT_EQ(page.At(100, 0), white);
        }
    }
    EXPECT_EQ(complaints, 0);
    EXPECT_EQ(FilesInFolder(), 1u);
}

TEST_F(Pipe, TurnsPagesUpright) {
    // With the argument 1 the turned page comes out raw; without it Group 4 stays Group 4.
    constexpr std::pair<const char*, WORD> converters[] = {{"QELROT,1", COMPRESSION_NONE},
                                                           {"RAS2RUN|RUN2G4|QELROT", COMPRESSION_CCITTFAX4},
                                                           {"RAS2RUN|RUN2G4|QELROT,1", COMPRESSION_NONE}};
    SetFormat(80, 40, 1, 1, 0);
    // Each tuple has the orientation, a point that must be black and the width after turning. The
    // black left side goes to the top for 6 and 5, to the bottom for 8 and to the right for 3 and
    // 2. With 5, 6 and 8 the sides change places, so 80 by 40 becomes 40 by 80.
    for (const auto& [orientation, x, y, width] :
         {std::tuple{6, 20u, 10u, 40u}, {8, 20u, 70u, 40u}, {3, 70u, 20u, 80u}, {2, 70u, 20u, 80u}, {5, 20u, 10u, 40u}}) {
        for (const auto& [modules, compression] : converters) {
            SCOPED_TRACE(std::to_string(orientation) + " " + modules);
            host.Set(tag::Orientation, orientation);
            ASSERT_EQ(host.ScanTo(pageFile, modules), 0);
            const auto pages = ViewTiff(Viewed(pageFile));
            ASSERT_EQ(pages.size(), 1u);
            EXPECT_EQ(pages[0].compression, compression);
            EXPECT_EQ(pages[0].orientation, 1);
            EXPECT_EQ(pages[0].width, width);
            EXPECT_EQ(pages[0].At(x, y), black);
            EXPECT_EQ(pages[0].At(pages[0].width - 1 - x, pages[0].length - 1 - y), white);
        }
    }
}

// Scanners that measure the paper while it passes tell the length last.
TEST_F(Pipe, TakesTheLengthThatIsToldLast) {
    SetFormat(160, 400, 8, 3, 2);
    host.Set(tiny::LateLength, 250);
    for (const char* converters : {"QELIP", "RAS2JPG"}) {
        SCOPED_TRACE(converters);
        SetFormat(160, 400, 8, 3, 2);
        ASSERT_EQ(host.ScanTo(pageFile, converters), 0);
        const auto pages = ViewTiff(Viewed(pageFile));
        ASSERT_EQ(pages.size(), 1u);
        EXPECT_EQ(pages[0].length, 250u);
        // JPEG data name a number of rows themselves, so it matters that they can be decoded and
        // not only what the tag says.
        EXPECT_FALSE(pages[0].pixels.empty());
    }
}

TEST_F(Pipe, AddsPagesToAFile) {
    // Append treats an empty file like a missing one, so the first page makes it anew.
    WriteWholeFile(pageFile, "");  // somebody has kept the name free
    SetFormat(100, 50, 1, 1, 0);
    EXPECT_EQ(host.ScanTo(pageFile, "RAS2RUN|RUN2G4", 0x10000), 0);
    SetFormat(64, 30, 8, 3, 2);
    EXPECT_EQ(host.ScanTo(pageFile, "QELIP", 0x10000), 0);
    host.Set(tiny::Broken, 1);
    EXPECT_EQ(host.ScanTo(pageFile, "QELIP", 0x10000), error::PaperJam);
    host.Set(tiny::Broken, 0);
    // Editors put what they have changed behind the rest.
    TIFF* const edited = TIFFOpen(Viewed(pageFile).c_str(), "r+");
    TIFFSetField(edited, TIFFTAG_IMAGEDESCRIPTION, "Contract with Ann");
    // The first directory now lies behind that of the second page. The end of the chain can be
    // found only by following the offsets, not by looking at the end of the file.
    EXPECT_TRUE(TIFFRewriteDirectory(edited));
    TIFFClose(edited);
    EXPECT_EQ(host.ScanTo(pageFile, "RAS2JPG", 0x10000), 0);

    const auto pages = ViewTiff(Viewed(pageFile));
    ASSERT_EQ(pages.size(), 3u);
    EXPECT_EQ(pages[0].width, 100u);
    EXPECT_EQ(pages[1].At(10, 20), black);
    EXPECT_EQ(pages[2].compression, COMPRESSION_JPEG);
}

// Copiers write the high byte of a number first.
TEST_F(Pipe, AddsPagesToFilesOfOtherMachines) {
    // For libtiff the b means big-endian, not binary: the header starts with MM.
    TIFF* const copied = TIFFOpen(Viewed(pageFile).c_str(), "wb");
    TIFFSetField(copied, TIFFTAG_IMAGEWIDTH, 8);
    TIFFSetField(copied, TIFFTAG_IMAGELENGTH, 1);
    TIFFSetField(copied, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK);
    BYTE row[] = {0xFF};
    EXPECT_EQ(TIFFWriteScanline(copied, row, 0), 1);
    TIFFClose(copied);
    SetFormat(300, 50, 8, 3, 2);
    EXPECT_EQ(host.ScanTo(pageFile, "QELIP", 0x10000), 0);
    // The second addition has to read back the directory that the first one wrote with the high
    // byte first.
    EXPECT_EQ(host.ScanTo(pageFile, "RAS2JPG", 0x10000), 0);
    const auto pages = ViewTiff(Viewed(pageFile));
    ASSERT_EQ(pages.size(), 3u);
    EXPECT_EQ(pages[1].width, 300u);
    EXPECT_EQ(pages[1].At(10, 20), black);
    EXPECT_EQ(pages[2].compression, COMPRESSION_JPEG);
}

TEST_F(Pipe, AnUnfinishedPageLeavesNoTrace) {
    SetFormat(500, 500, 8, 1, 1);
    ASSERT_EQ(host.ScanTo(pageFile), 0);
    const auto before = ReadWholeFile(pageFile);

    host.Set(tiny::Broken, 1);
    EXPECT_EQ(host.ScanTo(pageFile), error::PaperJam);
    EXPECT_EQ(host.ScanTo(folder + "\\new.tif"), error::PaperJam);

    host.Set(tiny::Broken, 0);
    rlimit unlimited, full;
    getrlimit(RLIMIT_FSIZE, &unlimited);
    full = unlimited;
    // 500 * 500 grey pixels take 250000 bytes, so a new file fails in the middle of its page.
    full.rlim_cur = 100000;  // as a disk that has no room for the page
    // Going beyond the limit raises this signal, which ends the process by default. Ignored, it
    // lets the write fail with an error instead.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    const int onFullDisk = host.ScanTo(pageFile);
    const int addedOnFullDisk = host.ScanTo(pageFile, "QELIP", 0x10000);
    // Restored before the checks, since the limit holds for whatever file the process writes, a
    // log of the results too.
    setrlimit(RLIMIT_FSIZE, &unlimited);
    EXPECT_EQ(onFullDisk, error::WriteFailed);
    EXPECT_EQ(addedOnFullDisk, error::WriteFailed);
    EXPECT_EQ(host.ScanTo("C:\\Missing\\page.tif"), error::WriteFailed);

    EXPECT_EQ(ReadWholeFile(pageFile), before);
    EXPECT_EQ(FilesInFolder(), 1u);
}

// In a folder of several people somebody may know the next names, and put files or links of his own there.
TEST_F(Pipe, WritesIntoNoFileOfOthers) {
    // Begins like the names that TiffFile::Create makes up: path, process number and a counter.
    const std::string precious = "C:\\letter.txt",
                      part = LinuxPath(pageFile) + "." + std::to_string(getpid());
    WriteWholeFile(precious, "Dear Ann");
    // The counter runs on through the tests of one process, so the links cover its first hundred
    // numbers and not just 1.
    constexpr int guesses = 100;
    for (int i = 1; i <= guesses; ++i) {
        const std::string link = part + "-" + std::to_string(i) + ".part";
        fs::create_symlink(LinuxPath(precious), link);
        // lchown changes the link, not the letter. Root gives the link to another user; anybody
        // else can only keep it as his own.
        EXPECT_EQ(lchown(link.c_str(), geteuid() == 0 ? 65534 : geteuid(), getegid()), 0);
    }
    SetFormat(100, 50, 1, 1, 0);
    EXPECT_EQ(host.ScanTo(pageFile), 0);
    EXPECT_FALSE(fs::is_symlink(LinuxPath(pageFile)));
    EXPECT_EQ(ReadWholeFile(precious), "Dear Ann");
    for (int i = 1; i <= guesses; ++i) fs::remove(part + "-" + std::to_string(i) + ".part");
}

// The way of image processing: a page collected in memory comes out through FROMQELM into a procedure of the
// caller's.
TEST_F(Pipe, PagesInMemoryComeOutAsMessages) {
    SetFormat(64, 100, 8, 1, 1);
    HANDLE page = 0;
    ASSERT_EQ(LW1_OpenPage(&page), 0);
    ModuleRecord collector, source, sink;
    ASSERT_EQ(LW1_OpenModule(0, "QELMOSKA", &collector), 0);
    ASSERT_EQ(LW1_LinkModule(&collector, 0, page), 0);
    host.driver.Send(message::SetOutput, reinterpret_cast<WPARAM>(&collector));
    BYTE buffer[8192];
    ASSERT_EQ(LW1_RunModule(&host.driver, buffer, sizeof(buffer)), 0);
    LONG length = 0;
    EXPECT_EQ(LW1_GetPageTag(page, tag::ImageLength, &length), 0);
    EXPECT_EQ(length, 100);
    EXPECT_EQ(LW1_AddPageData(page, buffer, 6400), 0);
    ResultWord endless = 0;  // a scanner that never finds the end of its paper
    for (int piece = 0; piece < 1000 && endless >= 0; ++piece)
        endless = LW1_AddPageData(page, buffer, sizeof(buffer));
    EXPECT_EQ(ErrorNumber(endless), error::ScannerFault);
    // Empties the page, so that the 6400 bytes counted below come from the second scan alone.
    ASSERT_EQ(LW1_ClearPage(page), 0);
    ASSERT_EQ(LW1_RunModule(&host.driver, buffer, sizeof(buffer)), 0);

    const HDC dc = CreateCompatibleDC(0);
    const HBITMAP picture = CreateCompatibleBitmap(dc, 40, 50);
    SelectObject(dc, picture);
    // The page of 64 by 100 is drawn at half its size from x = 4. Column 10 then shows column 12
    // of the page, on its black side, and column 30 shows 52, on the white one.
    EXPECT_EQ(LW1_PaintPage(page, 0, dc, 4, 0, 32, 50, 0, 0, 0, 0, 0x0000FF), 0);
    EXPECT_EQ(GetPixel(dc, 10, 25), black);
    EXPECT_EQ(GetPixel(dc, 30, 25), white);
    // Goes first, because a bitmap can't be deleted while it is selected into a context.
    DeleteDC(dc);
    DeleteObject(picture);

    // Static, as the lambda that becomes a ModuleProcedure can't capture them; cleared because
    // they outlive a run of the test.
    static std::vector<int> messages;
    static std::size_t bytes;
    messages.clear();
    bytes = 0;
    const ModuleProcedure take = [](void* context, UINT message, WPARAM param1, LPARAM param2) -> ResultWord {
        if (message == message::ReadData) bytes += param1;
        if (message != message::SetLong && message != message::SetRational)
            messages.push_back(static_cast<int>(message));
        return LW1_SendMessage(context, message, param1, param2);
    };
    ASSERT_EQ(LW1_OpenModule(0, take, &sink), 0);
    ASSERT_EQ(LW1_OpenModule(0, "FROMQELM", &source), 0);
    ASSERT_EQ(LW1_LinkModule(&source, 0, page), 0);
    source.Send(message::SetOutput, reinterpret_cast<WPARAM>(&sink));
    EXPECT_EQ(LW1_RunModule(&source, buffer, sizeof(buffer)), 0);
    EXPECT_EQ(bytes, 6400u);
    EXPECT_THAT(messages, testing::IsSupersetOf({message::BeginWindow, message::ReadData, message::EndData}));
    for (ModuleRecord* module : {&collector, &source, &sink}) LW1_CloseModule(module);
    LW1_ReleasePage(page);
}

TEST_F(Pipe, PreviewsShowPalettesAndDeepGrey) {
    HANDLE page = 0;
    ModuleRecord collector;
    ASSERT_EQ(LW1_OpenPage(&page), 0);
    ASSERT_EQ(LW1_OpenModule(0, "QELMOSKA", &collector), 0);
    ASSERT_EQ(LW1_LinkModule(&collector, 0, page), 0);
    const HDC dc = CreateCompatibleDC(0);
    const HBITMAP picture = CreateCompatibleBitmap(dc, 2, 1);
    SelectObject(dc, picture);

    // Two reds, two greens, two blues: number 0 is black and number 1 is full red, which a
    // COLORREF keeps in its lowest byte.
    constexpr WORD blackAndRed[] = {0, 0xFFFF, 0, 0, 0, 0};
    // The 16-bit levels have their low byte first: FF 00 is 0x00FF, black by its upper byte, and
    // 00 FF is 0xFF00, white. Taking the wrong byte would swap the two pixels.
    const struct {
        LONG bits, photometric;
        std::vector<BYTE> pixels;
        COLORREF left, right;
    } cases[] = {{8, 3, {0, 1}, black, 0x0000FF}, {16, 1, {0xFF, 0, 0, 0xFF}, black, white}};
    for (const auto& [bits, photometric, pixels, left, right] : cases) {
        LW1_ClearPage(page);
        LW1_SetPageTag(page, tag::ImageWidth, 2);
        LW1_SetPageTag(page, tag::BitsPerSample, bits);
        LW1_SetPageTag(page, tag::PhotometricInterpretation, photometric);
        collector.Send(message::SetWords, TagParameter(tag::ColorMap, 6), blackAndRed);
        LW1_AddPageData(page, pixels.data(), static_cast<UINT>(pixels.size()));
        LW1_EndPage(page);
        EXPECT_EQ(LW1_PaintPage(page, 0, dc, 0, 0, 2, 1, 0, 0, 0, 0, 0), 0);
        EXPECT_EQ(GetPixel(dc, 0, 0), left) << bits;
        EXPECT_EQ(GetPixel(dc, 1, 0), right) << bits;
    }
    DeleteDC(dc);
    DeleteObject(picture);
    LW1_CloseModule(&collector);
    LW1_ReleasePage(page);
}

}  // namespace
