#include <gmock/gmock.h>
#include <tiffio.h>
#include <zbar.h>

#include "platform/scsi/aspi.h"
#include "sim/simulator.h"

namespace sim {

namespace {

Picture Photograph(const std::string& paper, Window window) {
    const Sheet sheet = ReadStack(paper).front();
    if (window.width == 0) window.width = sheet.width;
    if (window.length == 0) window.length = sheet.length;
    return *TakePicture(sheet, SheetSide::Front, window);
}

TEST(Pictures, ShowTheWindowsPartInItsKind) {
    // The page has a dark frame of half an inch; the window lies across its left edge.
    const Window window{
        .xResolution = 100, .yResolution = 50, .left = 300, .top = 2400, .width = 600, .length = 1200};
    struct {
        ImageKind kind;
        int bits;
        std::size_t rowBytes;
        int paper, ink;  // the last and the first byte of a row
    } const cases[] = {{ImageKind::Lineart, 8, 7, 0x00, 0xFF},
                       {ImageKind::Halftone, 8, 7, 0x00, 0xFF},
                       {ImageKind::Grey, 8, 50, 0xFF, 0x1A},
                       {ImageKind::Grey, 4, 25, 0xFF, 0x11},
                       {ImageKind::Colour, 8, 150, 0xFF, 0x19}};
    for (const auto& expected : cases) {
        Window wanted = window;
        wanted.kind = expected.kind;
        wanted.bits = expected.bits;
        const Picture picture = Photograph("border", wanted);
        EXPECT_EQ(picture.rows, 50);
        EXPECT_EQ(picture.rowBytes, expected.rowBytes);
        EXPECT_EQ(picture.Row(25).back(), expected.paper);
        EXPECT_EQ(picture.Row(25).front(), expected.ink);
    }
}

TEST(Pictures, HaveBarCodesThatReadersRead) {
    const Picture picture = Photograph("barcode:OAK-17 $%/+.Z",
                                       {.xResolution = 200, .yResolution = 200, .kind = ImageKind::Grey});
    zbar::Image image(picture.width, picture.rows, "Y800", picture.data.data(), picture.data.size());
    zbar::ImageScanner reader;
    ASSERT_EQ(reader.scan(image), 1);
    EXPECT_EQ(image.symbol_begin()->get_data(), "OAK-17 $%/+.Z");
}

// Compressed by one side, put into a file, laid into the feeder and scanned again.
TEST(Pictures, SurviveFaxCodingAndFiles) {
    const Picture picture = Photograph("letter", {.xResolution = 150, .yResolution = 150});
    for (const FaxCoding coding : {FaxCoding::Group3, FaxCoding::Group4}) {
        std::vector<std::uint8_t> data = EncodeFax(picture, coding);
        EXPECT_LT(data.size(), picture.data.size() / 4);
        const std::string path = std::string(std::getenv("SCANNING_ROOT")) + "/page" +
                                 std::to_string(static_cast<int>(coding)) + ".tif";
        TIFF* file = TIFFOpen(path.c_str(), "w");
        TIFFSetField(file, TIFFTAG_IMAGEWIDTH, picture.width);
        TIFFSetField(file, TIFFTAG_IMAGELENGTH, picture.rows);
        TIFFSetField(file, TIFFTAG_ROWSPERSTRIP, picture.rows);
        TIFFSetField(file, TIFFTAG_XRESOLUTION, 150.0);
        TIFFSetField(file, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
        TIFFSetField(file, TIFFTAG_COMPRESSION, static_cast<int>(coding));
        TIFFWriteRawStrip(file, 0, data.data(), static_cast<tmsize_t>(data.size()));
        TIFFClose(file);
        EXPECT_EQ(Photograph(path, {.xResolution = 150, .yResolution = 150}).data, picture.data);
    }
}

TEST(Scanner, RefusesWhatADeviceWouldRefuse) {
    const auto scanner = AddScanner("Strict", {{"Paper", "letter"}});
    std::vector<std::uint8_t> window(48);
    window[7] = 40;
    struct {
        std::vector<std::uint8_t> command;
        std::vector<std::uint8_t> data;
        int key, code;
    } cases[] = {
        {{0xC9, 0, 0, 0, 0, 0}, {}, 5, 0x20},                   // no such operation
        {{0x00, 0, 0, 0, 0, 0, 0, 0, 0, 0}, {}, 5, 0x24},       // too long
        {{0x00, 0x20, 0, 0, 0, 0}, {}, 5, 0x25},                // another unit
        {{0x24, 0, 0, 0, 0, 0, 0, 0, 47, 0}, window, 5, 0x1A},  // another length than announced
        {{0x24, 0, 0, 0, 0, 0, 0, 0, 48, 0}, window, 5, 0x26},  // no resolution
        {{0x28, 0, 0, 0, 0, 0, 0, 0, 10, 0}, {}, 5, 0x2C},      // nothing scanned
        {{0x31, 1, 0, 0, 0, 0, 0, 0, 0, 0}, {}, 0, 0},          // takes the only sheet
        {{0x31, 1, 0, 0, 0, 0, 0, 0, 0, 0}, {}, 3, 0x3A},
    };
    for (auto& [command, data, key, code] : cases) {
        SCOPED_TRACE(testing::PrintToString(command));
        const ScsiResult result =
            scanner->Execute({.bytes = command,
                              .transfer = data.empty() ? ScsiTransfer::None : ScsiTransfer::ToScanner,
                              .data = data});
        EXPECT_EQ(result.targetStatus, key ? aspi::CheckCondition : aspi::Good);
        EXPECT_EQ(result.sense[2], key);
        EXPECT_EQ(result.sense[12], code);
    }
}

}  // namespace

}  // namespace sim
