/*
 * Checks the simulation from the inside out: first pictures of sheets, then the sensor's gains,
 * then whole scanners that are spoken to in raw bytes or SCSI commands. Expected values are worked
 * out from the window's numbers, or come from a second route to the same picture, such as a bar
 * code reader or a fax file. Scanners get their settings through AddScanner and keep their state
 * between the steps of a test, so the order of those steps matters.
 */
#include <gmock/gmock.h>
#include <tiffio.h>
#include <zbar.h>

#include "platform/scsi/aspi.h"
#include "sim/profiles.h"
#include "sim/sensor.h"
#include "sim/simulator.h"
#include "sim/testing/photograph.h"

namespace sim {

namespace {

// Both ends of a row are looked at, because the frame's inner edge runs through the window: it
// covers 300 to 900, and the frame ends at 600. Of the 50 columns the first 25 are ink, the rest
// paper.
TEST(Pictures, ShowTheWindowsPartInItsKind) {
    // The page has a dark frame of half an inch; the window lies across its left edge.
    const Window window{
        .xResolution = 100, .yResolution = 50, .left = 300, .top = 2400, .width = 600, .length = 1200};
    // The 600 units at 100 dots per inch make 50 columns. That is 7 bytes at one bit each, rounded
    // up, 25 at four bits, 50 at eight and 150 in colour. Lineart and halftone stay at one bit
    // though 8 is asked for. In these two a set bit is ink; in the others a high value is paper.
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
        const Picture picture = Photograph("border", SheetSide::Front, wanted);
        EXPECT_EQ(picture.rows, 50);
        EXPECT_EQ(picture.rowBytes, expected.rowBytes);
        // Row 25 lies half an inch below the window's top, well clear of the frame's upper edge.
        EXPECT_EQ(picture.Row(25).back(), expected.paper);
        EXPECT_EQ(picture.Row(25).front(), expected.ink);
    }
}

TEST(Pictures, HaveBarCodesThatReadersRead) {
    const Picture picture = Photograph("barcode:OAK-17 $%/+.Z", SheetSide::Front,
                                       {.xResolution = 200, .yResolution = 200, .kind = ImageKind::Grey});
    // Y800 is one grey byte per dot without padding, so the picture has to be grey. zbar reads the
    // picture's own memory, which must outlive the image.
    zbar::Image image(picture.width, picture.rows, "Y800", picture.data.data(), picture.data.size());
    zbar::ImageScanner reader;
    // The result is the number of codes found, so a stray second one fails as well.
    ASSERT_EQ(reader.scan(image), 1);
    EXPECT_EQ(image.symbol_begin()->get_data(), "OAK-17 $%/+.Z");
}

// Compressed by one side, put into a file, laid into the feeder and scanned again.
TEST(Pictures, SurviveFaxCodingAndFiles) {
    const Picture picture = Photograph("letter", SheetSide::Front, {.xResolution = 150, .yResolution = 150});
    for (const FaxCoding coding : {FaxCoding::Group3, FaxCoding::Group4}) {
        std::vector<std::uint8_t> data = EncodeFax(picture, coding);
        EXPECT_LT(data.size(), picture.data.size() / 4);
        // The coding's number keeps the two files apart. SCANNING_ROOT must be set, as a string
        // can't be made from null.
        const std::string path = std::string(std::getenv("SCANNING_ROOT")) + "/page" +
                                 std::to_string(static_cast<int>(coding)) + ".tif";
        TIFF* file = TIFFOpen(path.c_str(), "w");
        TIFFSetField(file, TIFFTAG_IMAGEWIDTH, picture.width);
        TIFFSetField(file, TIFFTAG_IMAGELENGTH, picture.rows);
        // All rows are in one strip, because EncodeFax gives one run of data for the whole page.
        TIFFSetField(file, TIFFTAG_ROWSPERSTRIP, picture.rows);
        TIFFSetField(file, TIFFTAG_XRESOLUTION, 150.0);
        TIFFSetField(file, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
        // The enum's number goes into the tag as it is, so the values of FaxCoding must be those
        // of TIFF.
        TIFFSetField(file, TIFFTAG_COMPRESSION, static_cast<int>(coding));
        // Written raw, past libtiff's own encoder: what is read back below is the work of
        // EncodeFax.
        TIFFWriteRawStrip(file, 0, data.data(), static_cast<tmsize_t>(data.size()));
        TIFFClose(file);
        EXPECT_EQ(Photograph(path, SheetSide::Front, {.xResolution = 150, .yResolution = 150}).data,
                  picture.data);
    }
}

// The first photograph is taken without gains and is the measure for the rest. The lambda holds
// the window by reference, so each change of its gains shows in the next photograph.
TEST(Sensors, AreEvenedByTheFactorsOfTheirWhiteLines) {
    Window window{
        .xResolution = 200, .yResolution = 50, .left = 600, .width = 9000, .kind = ImageKind::Colour};
    const auto photograph = [&] { return Photograph("photo", SheetSide::Front, window).data; };
    const std::vector<std::uint8_t> even = photograph();
    const Sensor sensor(10200);
    ColumnGains factors;
    // 9000 units at 200 dots per inch are 1500 columns, 6 units apart. These are the same places
    // that GainsFor computes; a shift by one column would pair factors with a neighbour's scatter.
    for (int colour = 0; colour < 3; ++colour)
        for (int x = 0; x < 1500; ++x)
            factors[colour].push_back(static_cast<float>(1 / sensor.Gain(window.left + x * 6, colour)));
    window.gains = sensor.GainsFor(window, factors);
    EXPECT_TRUE(photograph() == even);
    // Red and blue differ by a tenth in gain, so exchanged factors must leave a cast.
    std::swap(factors[0], factors[2]);
    window.gains = sensor.GainsFor(window, factors);
    EXPECT_FALSE(photograph() == even);
    window.gains = sensor.GainsFor(window);
    EXPECT_FALSE(photograph() == even);
}

// Answers "e" and a byte with that byte, if it is a digit.
class Echo final : public Scanner {
  public:
    using Scanner::Scanner;

  private:
    // Returns how many bytes are used up. 0 leaves a lone "e" waiting until its digit comes,
    // perhaps with a later write.
    std::size_t Hear(std::span<const std::uint8_t> bytes) override {
        OneOf("the command", bytes[0], {'e'});
        if (bytes.size() < 2) return 0;
        InRange("the digit", bytes[1], '0', '9');
        Say(bytes.subspan(1, 1));
        return 2;
    }
    void SayNo(const Sense&) override { Say(std::array<std::uint8_t, 1>{'!'}); }
};
// Stands outside the tests so that the name is known before AddScanner looks for it.
const Profile echo("echo", Profile::Make<Echo>);

TEST(Scanner, SpeaksBytes) {
    const auto scanner = AddScanner("Echo", {{"Profile", "echo"}});
    const auto ask = [&](const std::string& text) {
        scanner->WriteRaw({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()}, {});
        std::string answer(10, '\0');
        const std::span room(reinterpret_cast<std::uint8_t*>(answer.data()), answer.size());
        // No answer counts as an empty one.
        answer.resize(scanner->ReadRaw(room, {}).value_or(0));
        return answer;
    };
    EXPECT_EQ(ask("e"), "");
    // The "e" from the line above is still waiting and takes the 1. The last "e" here waits in
    // turn and meets the "x" below, which is why the complaint shows 65 78.
    EXPECT_EQ(ask("1e2e"), "12");
    EXPECT_EQ(ask("x"), "!");
    EXPECT_THAT(scanner->Complaints(), testing::ElementsAre("65 78: the digit is 120, not 48 to 57"));
    scanner->Unplug();
    EXPECT_EQ(ask("e3"), "");
    scanner->PlugIn();
    // Just "4": neither the refused bytes nor the "e3" sent while unplugged have left anything
    // behind.
    EXPECT_EQ(ask("e4"), "4");
}

TEST(Scanner, RefusesWhatADeviceWouldRefuse) {
    const auto scanner = AddScanner("Strict", {{"Paper", "letter"}});
    // A header of 8 bytes and one window of 40; byte 7 announces the 40. The zeros include the
    // resolution.
    std::vector<std::uint8_t> window(48);
    window[7] = 40;
    // Key and code are those of the SCSI sense data; a key of 0 means that the command succeeds.
    // The rows share one scanner and run in order: the next to last takes the sheet, so that the
    // same command then finds the feeder empty.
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
        // The whole byte is compared, so the flags above the key must be 0 too.
        EXPECT_EQ(result.sense[2], key);
        EXPECT_EQ(result.sense[12], code);
    }
}

}  // namespace

}  // namespace sim
