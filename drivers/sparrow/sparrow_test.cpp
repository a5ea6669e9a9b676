// Image files that come out as scanned pages, and the dialog that picks them.
#include <gmock/gmock.h>

#include <filesystem>

#include "drivers/sparrow/resource.h"
#include "drivers/sparrow/tags.h"
#include "platform/controls/controls.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/sync.h"
#include "platform/window/testing.h"
#include "runtime/testing/scan_host.h"

#include <jpeglib.h>
#include <sys/stat.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The fixture's constructor deletes this folder, so each test starts without it and WriteImages
// makes it again. The other folders that tests write to, such as C:\Others, aren't deleted there.
const std::string folder = "C:\\Images";
// ScanAll writes each page here over the one before. After it returns, the file holds the last
// page that was delivered, and several tests look at that page.
const std::string scanned = "C:\\scanned.tif";

// Each page is told by its width.
struct Image {
    int width;
    // The three values have to suit each other, as TIFF demands: {64, 3, 8, PHOTOMETRIC_RGB} is
    // three samples of eight bits. With only a width given, a page has one bit per dot, where 0 is
    // white.
    int samples = 1;
    int bits = 1;
    int photometric = PHOTOMETRIC_MINISWHITE;
};

// Writes one TIFF file with a directory per page, each 200 rows high, in strips of 50 rows at 240
// dpi. The dots are random, so LZW can't shrink them and a page takes about as many bytes as its
// raw dots. The tests that spoil or cut files at certain places count on that size.
void WriteImages(const std::string& path, std::initializer_list<Image> pages) {
    MakeSureDirectoryPathExists(path.c_str());
    TIFF* file = TIFFOpen(LinuxPath(path).c_str(), "w");
    for (const Image& page : pages) {
        TIFFSetField(file, TIFFTAG_IMAGEWIDTH, page.width);
        TIFFSetField(file, TIFFTAG_IMAGELENGTH, 200);
        TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, page.samples);
        TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, page.bits);
        TIFFSetField(file, TIFFTAG_PHOTOMETRIC, page.photometric);
        TIFFSetField(file, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        TIFFSetField(file, TIFFTAG_COMPRESSION, COMPRESSION_LZW);
        TIFFSetField(file, TIFFTAG_ROWSPERSTRIP, 50);
        TIFFSetField(file, TIFFTAG_XRESOLUTION, 240.0);
        TIFFSetField(file, TIFFTAG_YRESOLUTION, 240.0);
        // libtiff reads 1 << bits entries from each of the three arrays, so 256 are enough for
        // palettes of up to eight bits. All entries are equal, which makes a palette page one even
        // grey whatever its random indexes are.
        std::vector<WORD> colors(256, 0x8000);
        if (page.photometric == PHOTOMETRIC_PALETTE) {
            TIFFSetField(file, TIFFTAG_COLORMAP, colors.data(), colors.data(), colors.data());
        }
        // The size follows from the tags set above, so it can't be asked for earlier: a width of
        // 100 at one bit gives 13 bytes, a width of 64 in RGB gives 192.
        std::vector<BYTE> row(static_cast<std::size_t>(TIFFScanlineSize(file)));
        for (int y = 0; y < 200; ++y) {
            for (BYTE& value : row) value = static_cast<BYTE>(std::rand());
            TIFFWriteScanline(file, row.data(), y, 0);
        }
        // Ends this page and begins an empty directory. No tag carries over to the next page,
        // which is why the loop sets all of them each time.
        TIFFWriteDirectory(file);
    }
    TIFFClose(file);
}

// An Exif block as cameras write it: the orientation, and a resolution that stands behind the directory.
std::string ExifWith(char orientation, char dotsPerInch) {
    using namespace std::string_literals;
    // The strings are full of zero bytes. Without the suffix s they would be taken as C strings
    // and end at their first zero. Both resolution entries use this same place, so one value
    // serves across and down.
    const auto place = "\0\x05\0\0\0\x01\0\0\0\x32"s;
    return "Exif\0\0MM\0*\0\0\0\x08\0\x03\x01\x12\0\x03\0\0\0\x01\0"s + orientation + "\0\0\x01\x1A"s +
           place + "\x01\x1B"s + place + "\0\0\0\0\0\0\0"s + dotsPerInch + "\0\0\0\x01"s;
}

// Blue, of three lights or of four inks.
void WriteJpeg(const std::string& path, int width, bool isInk, char orientation, char dotsPerInch) {
    jpeg_compress_struct codec;
    jpeg_error_mgr errors;
    // The error handler must be in place before jpeg_create_compress, which may already report
    // through it. The standard handler ends the process on an error, so no call below returns a
    // failure to check.
    codec.err = jpeg_std_error(&errors);
    jpeg_create_compress(&codec);
    MakeSureDirectoryPathExists(path.c_str());
    const Stream file = OpenStream(path, "wb");
    jpeg_stdio_dest(&codec, file.get());
    codec.image_width = codec.image_height = static_cast<JDIMENSION>(width);
    codec.input_components = isInk ? 4 : 3;
    codec.in_color_space = isInk ? JCS_CMYK : JCS_RGB;
    // Picks the colour space of the file from in_color_space, so that has to be set before. It
    // also sets a default quality, so jpeg_set_quality has to come after.
    jpeg_set_defaults(&codec);
    jpeg_set_quality(&codec, 100, TRUE);
    jpeg_start_compress(&codec, TRUE);
    const std::string exif = ExifWith(orientation, dotsPerInch);
    // libjpeg takes markers only between jpeg_start_compress and the first row.
    jpeg_write_marker(&codec, JPEG_APP0 + 1, reinterpret_cast<const JOCTET*>(exif.data()),
                      static_cast<unsigned>(exif.size()));
    // Both give the same colour. The inks are stored inverted, 0xFF being no ink, so each light is
    // ink * black / 255: 0x40 * 0x80 / 255 = 0x20, 0x80 * 0x80 / 255 = 0x40 and 0xFF * 0x80 / 255
    // = 0x80.
    const std::vector<BYTE> pixel =
        isInk ? std::vector<BYTE>{0x40, 0x80, 0xFF, 0x80} : std::vector<BYTE>{0x20, 0x40, 0x80};
    std::vector<BYTE> row;
    for (int x = 0; x < width; ++x) row.insert(row.end(), pixel.begin(), pixel.end());
    // The same row is written again and again. The library advances next_scanline with each call,
    // and that ends the loop.
    for (JSAMPROW start = row.data(); codec.next_scanline < codec.image_height;)
        jpeg_write_scanlines(&codec, &start, 1);
    jpeg_finish_compress(&codec);
    jpeg_destroy_compress(&codec);
}

// Gives each test a driver of its own and an empty place for images. A test writes files, chooses
// them with UseFolder or UseList, and then scans with ScanAll, or with host.ScanTo for a single
// page without asking first. Widths and error numbers share one list in the results: widths are
// positive, errors negative.
class Sparrow : public testing::Test {
  protected:
    Sparrow() { system(("rm -rf " + LinuxPath(folder)).c_str()); }

    void UseFolder() {
        host.Set(sparrow::ImageSource, sparrow::FromFolder);
        host.Set(sparrow::ImageFolder, folder.c_str());
    }
    // Puts the files into consecutive private tags. Unlike UseFolder it leaves ImageSource alone,
    // so a test that has used a folder must also set FromList. Without any source set, the list is
    // what counts.
    void UseList(std::initializer_list<std::string> files) {
        int entry = firstPrivateTag;
        for (const std::string& file : files) host.Set(entry++, file.c_str());
        host.Set(entry, "");
    }

    // As applications scan: ask for a page, scan it, until there is none. The widths of the pages, or an
    // error.
    std::vector<int> ScanAll(int most = 20) {
        std::vector<int> found;
        // The limit ends runs that would loop for ever. Reaching it stops in the midst of a run
        // without asking again, so the next call goes on with the following page: after ScanAll(1)
        // gave 100, ScanAll() can give 200.
        while (static_cast<int>(found.size()) < most) {
            LONG answer = 0;
            const ResultWord asked = host.driver.Send(message::NextPage, 1, &answer);
            // An error on asking ends the list, while an error of the scan itself is noted below
            // and the loop asks for the next page.
            if (asked < 0) found.push_back(ErrorOf(asked));
            if (asked < 0 || answer != PageWaiting) return found;
            const int result = host.ScanTo(scanned);
            found.push_back(result < 0 ? result : static_cast<int>(ViewTiff(LinuxPath(scanned)).at(0).width));
        }
        return found;
    }

    std::string ErrorTextOf(int error) const {
        char text[128];
        LW1_GetErrorText(0, &host.driver, MakeResult(error, 1), text, sizeof(text));
        return text;
    }

    ScanHost host{"sparrow"};
};

TEST_F(Sparrow, DeliversAFolderInOrder) {
    WriteImages(folder + "\\b.tif", {{120}, {130}});
    WriteImages(folder + "\\a.tif", {{110}});
    WriteImages(folder + "\\sub\\c.tif", {{140}});
    WriteWholeFile(folder + "\\notes.txt", "Nobody misses them among the pages.");
    UseFolder();
    EXPECT_THAT(ScanAll(), ElementsAre(110, 120, 130));
    EXPECT_THAT(ScanAll(), ElementsAre(110, 120, 130));  // the next batch begins anew

    // Numbers in names count as numbers: a2, a9, a10 give 112, 119, 120. Compared letter by
    // letter, a10 would come first. The second 120 is the first page of b.tif.
    for (const int number : {10, 9, 2})
        WriteImages(folder + "\\a" + std::to_string(number) + ".tif", {{110 + number}});
    EXPECT_THAT(ScanAll(), ElementsAre(110, 112, 119, 120, 120, 130));
    for (const char* name : {"a10", "a9", "a2"})
        std::filesystem::remove(LinuxPath(folder + "\\" + name + ".tif"));

    host.Set(sparrow::IncludeSubfolders, 1);
    host.Set(sparrow::Restart, 1);
    EXPECT_THAT(ScanAll(), ElementsAre(110, 120, 130, 140));
    // The round has four pages, so nine pages take two whole rounds and the first page of a third.
    // Only the limit of ScanAll ends this.
    host.Set(sparrow::Loop, 1);
    EXPECT_EQ(ScanAll(9).size(), 9u);
}

// A scan may put its own pages there.
TEST_F(Sparrow, LeavesWhatComesIntoItsFolderToTheNextScan) {
    for (int width : {100, 200}) WriteImages(folder + "\\" + std::to_string(width) + ".tif", {{width}});
    UseFolder();
    host.Set(sparrow::ImageFolder, (folder + "\\100.tif").c_str());  // names its folder
    ModalScript user;
    user.onDialog([](HWND dialog) { ClickControl(GetDlgItem(dialog, IDOK)); });
    EXPECT_EQ(host.driver.Send(message::ShowSetupDialog), 0);
    // Stops within the run, so 300.tif arrives while 200 is still to come. This run has to end
    // with 200, and only the next one may find all three.
    EXPECT_THAT(ScanAll(1), ElementsAre(100));
    WriteImages(folder + "\\300.tif", {{300}});
    EXPECT_THAT(ScanAll(), ElementsAre(200));
    EXPECT_THAT(ScanAll(), ElementsAre(100, 200, 300));
}

TEST_F(Sparrow, ScansWhatIsInItsFolderWhenTheScanBegins) {
    const auto file = [](int width) { return folder + "\\" + std::to_string(width) + ".tif"; };
    for (const int width : {100, 200}) WriteImages(file(width), {{width}});
    UseFolder();
    // Asking for the widest image makes the driver open a file before any scan has begun. What it
    // found then mustn't settle what the scan delivers: 300.tif comes later and 200.tif is gone
    // again.
    const auto look = [&] {
        LONG widest = 0;  // asked for before the scan, which opens the first image
        host.driver.Send(message::GetChoiceLong, TagParameter(tag::ImageWidth, RangeMaximum), &widest);
    };
    look();
    WriteImages(file(300), {{300}});
    std::filesystem::remove(LinuxPath(file(200)));
    EXPECT_THAT(ScanAll(), ElementsAre(100, 300));
    look();
    std::filesystem::remove(LinuxPath(file(100)));
    // The image that was just looked at has been removed, and no page is asked for first. The scan
    // has to pass on to 300 by itself instead of failing.
    EXPECT_EQ(host.ScanTo(scanned), 0);
    EXPECT_THAT(ViewTiff(LinuxPath(scanned)).at(0).width, 300);
}

// One image at a time lies in the folder, and each is deleted before the next is written. All four
// combinations run: with one name or a new name each time, and with or without asking for the page
// before scanning it.
TEST_F(Sparrow, GivesEachImageThatIsPutInForTheLast) {
    constexpr int clockTick = 20;  // milliseconds, in which files may be born at the same time
    UseFolder();
    for (const bool hasOneName : {true, false}) {
        for (const bool asksFirst : {true, false}) {
            for (int width = 200; width < 204; ++width) {
                const std::string file =
                    folder + "\\scan" + (hasOneName ? "" : std::to_string(width)) + ".tif";
                WriteImages(file, {{width}});
                if (asksFirst) {
                    EXPECT_THAT(ScanAll(1), ElementsAre(width));
                } else {
                    ASSERT_GE(host.ScanTo(scanned), 0);
                    EXPECT_EQ(ViewTiff(LinuxPath(scanned)).at(0).width, width);
                }
                DeleteFile(file.c_str());
                // With one name, only time and content tell the new file from the old. The pause
                // keeps the two from being born in the same tick.
                Sleep(clockTick);
            }
            host.Set(sparrow::Restart, 1);
        }
    }
}

// The scanned pages go into the very folder they come from, as page2.tif and page3.tif. They are
// readable images, yet this run mustn't deliver them. It ends with the error that names 1.tif,
// which was passed over at the start.
TEST_F(Sparrow, EndsWithItsLastImageThoughEachIsTakenAwayAndPagesComeIntoItsFolder) {
    const auto file = [](int number) { return folder + "\\" + std::to_string(number) + ".tif"; };
    WriteWholeFile(file(1), "Not an image");
    for (const int number : {2, 3}) WriteImages(file(number), {{100 * number}});
    UseFolder();
    for (const int number : {2, 3}) {
        EXPECT_THAT(host.ScanTo(folder + "\\page" + std::to_string(number) + ".tif"), 0);
        DeleteFile(file(number).c_str());
    }
    EXPECT_THAT(ScanAll(), ElementsAre(-4727));
    EXPECT_THAT(ErrorTextOf(-4727), HasSubstr("1.tif"));
}

TEST_F(Sparrow, FillsBuffersOfAnySize) {
    WriteImages(folder + "\\page.tif", {{64}});
    UseFolder();
    // Far more than the page needs: 64 dots at one bit are 8 bytes a row, so 200 rows are 1600
    // bytes.
    std::vector<BYTE> buffer(0x10000);
    ASSERT_EQ(host.driver.Send(message::StartScan), 0);
    EXPECT_GT(host.driver.Send(message::ReadData, buffer.size(), buffer.data()), 0);
    // This test drives the scan by hand instead of through ScanTo, so it has to end the document
    // itself.
    host.driver.Send(message::EndDocument);
}

TEST_F(Sparrow, PagesLookAsInTheirFiles) {
    UseFolder();
    // The widths also try rows that don't fill their last byte: 61 dots of four bits are 30.5
    // bytes, stored as 31.
    for (const Image& image :
         {Image{64, 3, 8, PHOTOMETRIC_RGB}, Image{61, 1, 4, PHOTOMETRIC_PALETTE},
          Image{62, 1, 16, PHOTOMETRIC_MINISBLACK}, Image{63, 4, 8, PHOTOMETRIC_SEPARATED}}) {
        SCOPED_TRACE(image.photometric);
        WriteImages(folder + "\\page.tif", {image});
        host.Set(sparrow::Restart, 1);
        ASSERT_THAT(ScanAll(), ElementsAre(image.width));
        const auto original = ViewTiff(LinuxPath(folder + "\\page.tif")), copy = ViewTiff(LinuxPath(scanned));
        EXPECT_EQ(copy[0].pixels, original[0].pixels);
        EXPECT_EQ(copy[0].xResolution, 240);
    }
}

TEST_F(Sparrow, ReadsJpegFiles) {
    UseFolder();
    constexpr char unknown = 72, known = 100;  // dots per inch
    for (const bool isInk : {true, false}) {
        // The orientation must arrive as the tag 6, with the dots left unturned. A resolution of
        // 72 counts as not known and comes out as 200, while 100 is kept.
        WriteJpeg(folder + "\\photo.jpg", 320, isInk, 6, isInk ? known : unknown);
        EXPECT_THAT(ScanAll(), ElementsAre(320));
        const ViewedPage photo = ViewTiff(LinuxPath(scanned)).at(0);
        // At() has red in the lowest byte. Dropping the low four bits of each colour allows for
        // small deviations upward, so 0x21 still passes for 0x20.
        EXPECT_EQ(photo.At(10, 10) & 0xF0F0F0, 0x804020u) << isInk;
        EXPECT_EQ(photo.orientation, 6);
        EXPECT_EQ(photo.xResolution, isInk ? known : 200);
    }
    const std::string whole = ReadWholeFile(folder + "\\photo.jpg").value();
    WriteWholeFile(folder + "\\photo.jpg", whole.substr(0, whole.size() / 2));
    EXPECT_THAT(ScanAll(1), ElementsAre(-4727));
}

// A row of dots whose last sample isn't a colour.
void WriteSamples(const std::string& path, int photometric, WORD extra, std::size_t bits, std::size_t width,
                  std::vector<BYTE> dots, bool isTiled = false) {
    MakeSureDirectoryPathExists(path.c_str());
    TIFF* file = TIFFOpen(LinuxPath(path).c_str(), "w");
    TIFFSetField(file, TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(file, TIFFTAG_IMAGELENGTH, 1);
    // Bytes per dot, in samples: 6 bytes for 3 dots of 8 bits make 2 samples, and 12 bytes for 3
    // dots of 16 bits make 2 as well.
    TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, dots.size() / width * 8 / bits);
    TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, bits);
    TIFFSetField(file, TIFFTAG_PHOTOMETRIC, photometric);
    TIFFSetField(file, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(file, TIFFTAG_EXTRASAMPLES, 1, &extra);
    std::vector<WORD> greys;
    // Spreads 8 bits over the 16 of a colour map, as 255 * 257 = 65535. Index 20 thus means the
    // same grey as the sample 20.
    for (int grey = 0; grey < 256; ++grey) greys.push_back(static_cast<WORD>(grey * 257));
    if (photometric == PHOTOMETRIC_PALETTE)
        TIFFSetField(file, TIFFTAG_COLORMAP, greys.data(), greys.data(), greys.data());
    if (isTiled) {
        TIFFSetField(file, TIFFTAG_TILEWIDTH, 16);
        TIFFSetField(file, TIFFTAG_TILELENGTH, 16);
        // A tile is written whole. With two samples of eight bits it takes 16 * 16 * 2 = 512
        // bytes, of which the dots fill the start of the first row, and the zeros behind them lie
        // outside the image.
        dots.resize(static_cast<std::size_t>(TIFFTileSize(file)));
        TIFFWriteTile(file, dots.data(), 0, 0, 0, 0);
    } else {
        TIFFWriteScanline(file, dots.data(), 0, 0);
    }
    TIFFClose(file);
}

// Each case describes the same three dots in another format, so one set of expected values serves
// them all. The clear dot has black as its colour, and would come out black if its alpha were
// ignored.
TEST_F(Sparrow, TransparentPlacesShowThePaper) {
    const struct {
        const char* name;
        int photometric;
        WORD alpha;
        std::size_t bits;
        std::vector<BYTE> dots;  // clear, then ink that covers half, then ink that covers all
        bool isTiled = false;
    } cases[] = {
        {"grey", PHOTOMETRIC_MINISBLACK, EXTRASAMPLE_UNASSALPHA, 8, {0, 0, 20, 128, 20, 255}},
        {"deep grey",
         PHOTOMETRIC_MINISBLACK,
         EXTRASAMPLE_UNASSALPHA,
         16,
         {0, 0, 0, 0, 0, 20, 0, 128, 0, 20, 0, 255}},
        {"grey in tiles", PHOTOMETRIC_MINISBLACK, EXTRASAMPLE_UNASSALPHA, 8, {0, 0, 20, 128, 20, 255}, true},
        {"palette", PHOTOMETRIC_PALETTE, EXTRASAMPLE_UNASSALPHA, 8, {0, 0, 20, 128, 20, 255}},
        {"colour",
         PHOTOMETRIC_RGB,
         EXTRASAMPLE_UNASSALPHA,
         8,
         {0, 0, 0, 0, 20, 20, 20, 128, 20, 20, 20, 255}},
        {"colour on black",
         PHOTOMETRIC_RGB,
         EXTRASAMPLE_ASSOCALPHA,
         8,
         {0, 0, 0, 0, 10, 10, 10, 128, 20, 20, 20, 255}},
        {"colour of older programs",
         PHOTOMETRIC_RGB,
         EXTRASAMPLE_UNSPECIFIED,
         8,
         {0, 0, 0, 0, 10, 10, 10, 128, 20, 20, 20, 255}},
    };
    UseFolder();
    for (const auto& [name, photometric, alpha, bits, dots, isTiled] : cases) {
        WriteSamples(folder + "\\signature.tif", photometric, alpha, bits, 3, dots, isTiled);
        host.Set(sparrow::Restart, 1);
        ASSERT_EQ(host.ScanTo(scanned), 0) << name;
        const ViewedPage page = ViewTiff(LinuxPath(scanned)).at(0);
        EXPECT_EQ(page.At(0, 0), 0xFFFFFFU) << name;
        // Ink 20 at alpha 128 over white paper: 20 * 128 / 255 + 255 * 127 / 255 = 10 + 127 = 137,
        // or 0x89. Where the colour is already multiplied by its alpha, the file holds 10 and only
        // the 127 of the paper is added. The 2 allows for rounding.
        EXPECT_NEAR(page.At(1, 0) & 0xFF, 0x89, 2) << name;
        EXPECT_EQ(page.At(2, 0), 0x141414U) << name;
    }
}

// Padding, or the dust that a film scanner has seen.
TEST_F(Sparrow, ColoursCountWhateverIsBesideThem) {
    UseFolder();
    // The extra sample has the same tag as in "colour of older programs", but here it mustn't be
    // taken for alpha. In the first set, colours stand beside 0, which multiplied colours never
    // exceed. Blending the second set would raise the red 200 by 55 to 255.
    for (const std::vector<BYTE>& dots :
         {std::vector<BYTE>{200, 100, 50, 0, 0, 0, 0, 0}, {200, 100, 50, 200, 20, 20, 20, 200}}) {
        WriteSamples(folder + "\\film.tif", PHOTOMETRIC_RGB, EXTRASAMPLE_UNSPECIFIED, 8, 2, dots);
        host.Set(sparrow::Restart, 1);
        ASSERT_EQ(host.ScanTo(scanned), 0);
        EXPECT_EQ(ViewTiff(LinuxPath(scanned)).at(0).At(0, 0), 0x3264C8U) << int{dots[3]};
    }
}

TEST_F(Sparrow, ServesSeveralApplicationsAtOnce) {
    WriteImages(folder + "\\1.tif", {{100}, {101}});
    WriteImages("C:\\Others\\1.tif", {{200}});
    UseFolder();
    LONG answer = 0;
    // The first page is already waiting here when the second application opens, scans and closes.
    // Neither its folder nor its end may disturb this one, which goes on with page 101.
    host.driver.Send(message::NextPage, 1, &answer);
    {
        ScanHost other("sparrow");
        other.Set(sparrow::ImageSource, sparrow::FromFolder);
        other.Set(sparrow::ImageFolder, "C:\\Others");
        EXPECT_EQ(host.ScanTo(scanned), 0);
        EXPECT_EQ(other.ScanTo("C:\\other.tif"), 0);
        EXPECT_EQ(ViewTiff(LinuxPath("C:\\other.tif")).at(0).width, 200u);
    }
    EXPECT_THAT(ScanAll(), ElementsAre(101));
}

TEST_F(Sparrow, MixedFormatsNeedPermission) {
    WriteImages(folder + "\\1.tif", {{100}});
    // Which of the two values is black doesn't make a format of its own, so this page follows
    // 1.tif without permission. The palette page of eight bits does not.
    WriteImages(folder + "\\2.tif", {{101, 1, 1, PHOTOMETRIC_MINISBLACK}});
    WriteImages(folder + "\\3.tif", {{102, 1, 8, PHOTOMETRIC_PALETTE}});
    UseFolder();
    EXPECT_THAT(ScanAll(), ElementsAre(100, 101, -4720));
    EXPECT_EQ(ErrorTextOf(-4720), "Cannot scan mixed color formats.");
    host.Set(sparrow::MixedFormats, 1);
    host.Set(sparrow::Restart, 1);
    EXPECT_THAT(ScanAll(), ElementsAre(100, 101, 102));
    EXPECT_FALSE(ViewTiff(LinuxPath(scanned))[0].pixels.empty());
}

TEST_F(Sparrow, ReadsFilesAsTheyAreWhenTheirTurnComes) {
    const auto name = [](int file) { return folder + "\\" + std::to_string(file) + ".tif"; };
    for (int file = 0; file < 4; ++file) WriteImages(name(file), {{1000 + file}});
    UseFolder();
    LONG answer = 0;
    host.driver.Send(message::NextPage, 1, &answer);
    // The page has about 125 * 200 = 25000 bytes of dots, so 500 leave it unreadable after it was
    // announced as waiting. The same scan has to move on to 1001, and the error comes only at the
    // end of the run.
    std::filesystem::resize_file(LinuxPath(name(0)), 500);  // while it is open
    EXPECT_EQ(host.ScanTo(scanned), 0);
    EXPECT_EQ(ViewTiff(LinuxPath(scanned)).at(0).width, 1001u) << "what is damaged is left out";
    WriteImages(name(2), {{1500}});
    EXPECT_THAT(ScanAll(), ElementsAre(1500, 1003, -4727));
}

// Their readable pages and all other files are delivered.
TEST_F(Sparrow, NamesFilesThatCannotBeRead) {
    const auto damage = [](const std::string& file, const std::function<void(std::string&)>& change) {
        std::string content = ReadWholeFile(file).value();
        change(content);
        WriteWholeFile(file, content);
    };
    // The first page is about 200000 bytes of dots, so bytes 60000 to 99999 lie within it. The
    // file keeps its length and the second page stays readable. A file shorter than 60000 bytes
    // would make replace() throw.
    const auto spoil = [](std::string& content) { content.replace(60000, 40000, 40000, '\xFF'); };
    const Image first{1000, 1, 8, PHOTOMETRIC_MINISBLACK}, second{1001, 1, 8, PHOTOMETRIC_MINISBLACK},
        third{1002, 1, 8, PHOTOMETRIC_MINISBLACK};
    WriteImages(folder + "\\1 spoiled.tif", {first, second});
    damage(folder + "\\1 spoiled.tif", spoil);
    WriteImages(folder + "\\2 cut.tif", {first, second, third});
    // Half of three pages is one and a half: 1000 stays whole, 1001 is cut and 1002 is lost. In
    // the expected list, 1001 comes from the first file, 1000 from this one and 1002 from 4.tif.
    damage(folder + "\\2 cut.tif", [](std::string& content) { content.resize(content.size() / 2); });
    WriteWholeFile(folder + "\\3 letter.txt", "Not an image");
    WriteImages(folder + "\\4.tif", {third});
    for (const char* name : {"\\.folder", "\\Thumbs.db", "\\desktop.ini"})  // nobody's documents
        WriteWholeFile(folder + name, "Not an image");
    const std::string pipe = LinuxPath(folder + "\\3 pipe.tif");  // who opens it waits for ever
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    UseFolder();
    EXPECT_THAT(ScanAll(), ElementsAre(1001, 1000, 1002, -4727));
    EXPECT_EQ(ErrorTextOf(-4727), "Can't be read as TIFF or JPEG: 1 spoiled.tif, 2 cut.tif, 3 letter.txt");

    WriteImages("C:\\Spoiled\\1.tif", {first});
    damage("C:\\Spoiled\\1.tif", spoil);
    host.Set(sparrow::ImageFolder, "C:\\Spoiled");
    host.Set(sparrow::Loop, 1);
    host.Set(sparrow::Restart, 1);
    EXPECT_THAT(ScanAll(1), ElementsAre(-4727));  // a whole round without a page
    host.Set(sparrow::Loop, 0);

    // The pipe is tried as an image and, behind "@", as a list file. Neither may wait for it, and
    // the error number tells which of the two was refused.
    for (const std::string& file : {pipe, "@" + pipe}) {
        UseList({file});
        host.Set(sparrow::ImageSource, sparrow::FromList);
        host.Set(sparrow::Restart, 1);
        EXPECT_THAT(ScanAll(), ElementsAre(file[0] == '@' ? -4726 : -4727));
    }
    UseList({folder + "\\missing.tif", folder + "\\4.tif"});
    host.Set(sparrow::ImageSource, sparrow::FromList);
    host.Set(sparrow::Restart, 1);
    host.Set(tag::ScanAhead, 1);  // other settings look at the file first
    // A list reports a bad entry at its place, whereas a folder run reports at its end. The next
    // call therefore goes on behind the missing file and finds 1002.
    EXPECT_THAT(ScanAll(), ElementsAre(-4727));
    EXPECT_EQ(ErrorTextOf(-4727), "Can't be read as TIFF or JPEG: missing.tif");
    EXPECT_THAT(ScanAll(), ElementsAre(1002));
    host.Set(sparrow::ImageSource, sparrow::FromFolder);
    host.Set(sparrow::ImageFolder, "");
    WriteWholeFile("C:\\Texts\\a.txt", "text");
    host.Set(sparrow::ImageFolder, "C:\\Texts");
    host.Set(sparrow::Loop, 1);
    host.Set(sparrow::Restart, 1);
    EXPECT_THAT(ScanAll(), ElementsAre(-4727));  // a whole round without an image ends
}

// The errors come in the order in which the settings are filled in: no files chosen gives -4721, a
// folder as source without a name gives -4723, and a folder that doesn't exist gives -4725.
TEST_F(Sparrow, AsksForAConfiguration) {
    EXPECT_THAT(ScanAll(), ElementsAre(-4721));
    EXPECT_EQ(host.ScanTo(scanned), -4721);
    host.Set(sparrow::ImageSource, sparrow::FromFolder);
    EXPECT_EQ(host.ScanTo(scanned), -4723);
    host.Set(sparrow::ImageFolder, "C:\\Nowhere");
    EXPECT_EQ(host.ScanTo(scanned), -4725);
    const std::string english = ErrorTextOf(-4725);
    EXPECT_THAT(english, HasSubstr("does not exist"));

    // Callers have room for 128 characters, however long the translation is.
    WriteWholeFile("C:\\sparrow.loc",
                   "1031=German\n\nEnglish=" + english + "\nGerman=" + std::string(300, 'o') + "\n");
    LW1_LoadLocalization("C:\\sparrow.loc");
    LW1_SetLanguageId(1031);
    // Filled with dashes and larger than the 300 letters of the translation, so the first zero
    // shows where the driver stopped: 127 characters and the zero make 128.
    std::string room(400, '-');
    host.driver.Send(message::GetErrorText, static_cast<DWORD>(MakeResult(-4725, 0)), room.data());
    // The language is set without naming a host, so it is put back before anything can fail. Other
    // tests compare English texts.
    LW1_SetLanguageId(1033);
    EXPECT_EQ(room.find('\0'), 127u);
}

TEST_F(Sparrow, TakesListFilesAndKeepsTheListInSettings) {
    WriteImages(folder + "\\1.tif", {{100}});
    WriteImages(folder + "\\2.tif", {{200}});
    WriteWholeFile(folder + "\\list.txt", "2.tif\r\n1.tif\r\n");
    // "@" marks a list file, whose names are looked up in its own folder. The direct entry gives
    // 100, then the list file gives 200 and 100.
    UseList({folder + "\\1.tif", "@" + folder + "\\list.txt"});
    EXPECT_THAT(ScanAll(), ElementsAre(100, 200, 100));

    WriteWholeFile(folder + "\\list.txt", "missing.tif\r\n2.tif\r\n");
    EXPECT_THAT(ScanAll(2), ElementsAre(100, -4727));
    EXPECT_EQ(ErrorTextOf(-4727), "Can't be read as TIFF or JPEG: missing.tif");
    EXPECT_THAT(ScanAll(), ElementsAre(200));
    WriteWholeFile(folder + "\\list.txt", "Dear Mrs Lindqvist,\r\n");
    EXPECT_THAT(ScanAll(), ElementsAre(100, -4726));
    EXPECT_EQ(ErrorTextOf(-4726), "Not a list of images: list.txt");
    WriteWholeFile(folder + "\\list.txt", "2.tif\r\n1.tif\r\n");
    host.Set(sparrow::Restart, 1);

    // The list is saved, emptied and loaded again. The error in between shows that the pages at
    // the end come from the loaded settings.
    EXPECT_EQ(host.driver.Send(message::WriteSettings, 0, "SETSCAN.INI"), 0);
    UseList({});
    EXPECT_THAT(ScanAll(), ElementsAre(-4721));
    EXPECT_EQ(host.driver.Send(message::LoadSettings), 0);
    EXPECT_THAT(ScanAll(), ElementsAre(100, 200, 100));
}

// The largest page follows from position and resolution.
TEST_F(Sparrow, GeometryFollowsItsSettings) {
    const Rational resolution{200, 1};
    host.driver.Send(message::SetRational, tag::XResolution, &resolution);
    Rational vertical;
    host.driver.Send(message::GetRational, tag::YResolution, &vertical);
    EXPECT_EQ(vertical, resolution);
    EXPECT_EQ(host.Get(tag::ImageWidth), 32000);
    // Position and width share 32000: moving the left edge by 1000 leaves 31000, both as the
    // current width and as the largest choice.
    host.Set(tag::XPosition, 1000);
    EXPECT_EQ(host.Get(tag::ImageWidth), 31000);
    LONG widest = 0;
    host.driver.Send(message::GetChoiceLong, TagParameter(tag::ImageWidth, RangeMaximum), &widest);
    EXPECT_EQ(widest, 31000);
}

TEST_F(Sparrow, DeliversWhatWasChosenLast) {
    WriteImages(folder + "\\1.tif", {{100}});
    WriteImages("C:\\Others\\1.tif", {{200}});
    WriteImages("C:\\Listed\\1.tif", {{300}});
    UseList({"C:\\Listed\\1.tif"});
    UseFolder();
    EXPECT_THAT(ScanAll(), ElementsAre(100));
    // No Restart here or below: a new folder, source or list has to begin a new run by itself.
    // Setting the contrast first makes the driver open a file of the old choice, which it must
    // then drop.
    host.Set(sparrow::ImageFolder, "C:\\Others");
    EXPECT_THAT(ScanAll(), ElementsAre(200));
    host.Set(tag::Contrast, 0);  // looks at the file
    host.Set(sparrow::ImageFolder, folder.c_str());
    EXPECT_THAT(ScanAll(), ElementsAre(100));
    host.Set(sparrow::ImageSource, sparrow::FromList);
    EXPECT_THAT(ScanAll(), ElementsAre(300));
    host.Set(tag::Contrast, 0);
    UseList({folder + "\\1.tif"});
    EXPECT_THAT(ScanAll(), ElementsAre(100));
}

TEST_F(Sparrow, TheDialogPicksFilesOrAFolder) {
    WriteImages(folder + "\\1.tif", {{100}});
    WriteImages(folder + "\\2.tif", {{200}});
    WriteWholeFile(folder + "\\list.txt", "caf\xC3\xA9.tif");
    ModalScript user;
    user.onDialog([&](HWND dialog) {
        const auto click = [&](int control) { ClickControl(GetDlgItem(dialog, control)); };
        click(IDOK);  // refused: the list is empty
        // The answer has to be ready before the click, because the click opens the file dialog and
        // returns only when that is closed.
        user.chooseFile(folder + "\\1.tif;" + folder + "\\2.tif");
        click(ADD_FILES);
        user.chooseFile(folder + "\\list.txt");
        click(ADD_LIST_FILE);  // refused: not ASCII
        const HWND list = GetDlgItem(dialog, FILE_LIST);
        // The refused list file has added nothing. A refusal leaves the dialog open, so the script
        // can go on with it.
        EXPECT_EQ(SendMessage(list, LB_GETCOUNT, 0, 0), 2);
        click(IDOK);
    });
    EXPECT_EQ(host.driver.Send(message::ShowConfigureDialog), 0);
    EXPECT_THAT(user.messages(),
                ElementsAre(testing::Field(&ShownMessage::text, HasSubstr("must add file(s)")),
                            testing::Field(&ShownMessage::text, HasSubstr("isn't an ASCII file"))));
    EXPECT_THAT(ScanAll(), ElementsAre(100, 200));

    // When the registry refuses, the user is told, but OK still counts and the call returns 0.
    RefuseRegistryWrites(true);
    user.onDialog([](HWND dialog) { ClickControl(GetDlgItem(dialog, IDOK)); });
    EXPECT_EQ(host.driver.Send(message::ShowConfigureDialog), 0);
    RefuseRegistryWrites(false);
    ASSERT_EQ(user.messages().size(), 3u);
    EXPECT_THAT(user.messages().back().text, HasSubstr("can't be kept"));

    user.onDialog([&](HWND dialog) {
        ClickControl(GetDlgItem(dialog, USE_FOLDER));
        SetDlgItemText(dialog, FOLDER_NAME, "C:\\Nowhere");
        ClickControl(GetDlgItem(dialog, IDOK));  // refused: there is no such folder
        SetDlgItemText(dialog, FOLDER_NAME, folder.c_str());
        ClickControl(GetDlgItem(dialog, IDCANCEL));
    });
    // The folder was valid when Cancel was clicked, yet the settings keep the list as source. The
    // messages add up over all dialogs, and the fourth is the refusal of C:\Nowhere.
    EXPECT_EQ(ErrorOf(host.driver.Send(message::ShowSetupDialog)), error::Cancelled);
    EXPECT_EQ(host.Get(sparrow::ImageSource), sparrow::FromList);
    EXPECT_EQ(user.messages().size(), 4u);
}

}  // namespace
