// A scan in plain bytes, as the scanner's description has them, and what it refuses.
#include "sim/profiles/ostrel.h"

#include <gmock/gmock.h>

#include "sim/simulator.h"
#include "sim/testing/photograph.h"

namespace sim {

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

using Bytes = std::vector<std::uint8_t>;

// Drives the simulated scanner with raw command bytes and compares sense, headers, image and
// complaints with what is expected. The fixture connects a scanner and wraps each command in a
// small method, all of which go through Run and answer the sense as one number, 0 for success. One
// test follows a whole job from windows and configuration to the end of the feed; the other
// changes single bytes of valid blocks and looks for the matching complaint. Numbers are written
// with the highest byte first.
void PutNumber(Bytes& bytes, std::size_t at, std::size_t size, unsigned value) {
    for (std::size_t i = size; i-- > 0; value >>= 8) bytes.at(at + i) = static_cast<std::uint8_t>(value);
}

// The values are the window numbers that go into byte 8. Both bitonal cameras come first, which
// Letter relies on when it compares with BackBitonal.
enum Camera : std::uint8_t { FrontBitonal = 1, BackBitonal, FrontColour, BackColour };

// A letter page in the middle of the paper's path.
Bytes Letter(Camera camera) {
    const bool isBitonal = camera <= BackBitonal;
    Bytes window(72);
    window[7] = 64;
    window[8] = camera;
    for (const std::size_t at : {10, 12}) PutNumber(window, at, 2, 200);
    PutNumber(window, 14, 4, 2100);
    PutNumber(window, 22, 4, 10368);  // 54 groups of 32 pixels
    PutNumber(window, 26, 4, 13200);
    window[31] = 128;
    window[34] = isBitonal ? 1 : 24;
    window[39] = 1;
    window[51] = 1;  // a fixed area
    return window;
}

class Ostrel : public testing::Test {
  protected:
    // The running number gives each scanner a name of its own within the process. A profile
    // already in the settings would win, as insert doesn't overwrite.
    void Connect(std::map<std::string, std::string> settings) {
        static int number = 0;
        settings.insert({{"Profile", "ostrel"}});
        scanner = std::dynamic_pointer_cast<OstrelScanner>(
            AddScanner("Ostrel " + std::to_string(++number), settings));
    }

    // Answers the sense as one number: 0x5'8F'00.
    int Run(const Bytes& command, ScsiTransfer transfer, Bytes& data) {
        const ScsiResult result = scanner->Execute({.bytes = command, .transfer = transfer, .data = data});
        // Cut to what really came, so a short answer shows up in the size.
        if (transfer == ScsiTransfer::FromScanner) data.resize(result.transferred);
        // Fixed-format sense: the key is in the low half of byte 2, the additional code and its
        // qualifier in bytes 12 and 13.
        return (result.sense[2] & 15) << 16 | result.sense[12] << 8 | result.sense[13];
    }
    int Run(const Bytes& command) {
        Bytes none;
        return Run(command, ScsiTransfer::None, none);
    }
    // Takes the data by value because Run wants a reference that it may change, and callers pass
    // constants and lists.
    int Send(const Bytes& command, Bytes data) { return Run(command, ScsiTransfer::ToScanner, data); }
    // Announces ten bytes but sends none. With 0 in that place the scanner complains, as the last
    // case of SaysWhatIsWrong shows.
    int Order(const char* name) {
        return Run({0x2A, 0, 0x80, 0, static_cast<std::uint8_t>(name[0]), static_cast<std::uint8_t>(name[1]),
                    0, 0, 10, 0});
    }
    int SetWindow(const Bytes& window) { return Send({0x24, 0, 0, 0, 0, 0, 0, 0, 72, 0}, window); }
    // The length is 0, 2, 0 in bytes 6 to 8, that is 512.
    int Configure(const Bytes& page) { return Send({0x2A, 0, 0x80, 0, 'S', 'C', 0, 2, 0, 0}, page); }
    int StartTransport() { return Send({0x2A, 0, 0x80, 0, 'S', 'S', 0, 0, 5, 0}, {0, 0, 0, 5, 1}); }
    int ReadHeader(Bytes& header) {
        // Filled anew each time, since Run may have shrunk it. The length in the command, 0x440,
        // is the same 1088 and must change with it.
        header.assign(1088, 0);
        return Run({0x28, 0, 0x81, 0, 0, 0, 0, 4, 0x40, 0}, ScsiTransfer::FromScanner, header);
    }

    // A failed ASSERT leaves only this helper, not the test that called it, and needs it to return
    // void.
    void SetAllWindows() {
        for (const Camera camera : {FrontBitonal, BackBitonal, FrontColour, BackColour})
            ASSERT_EQ(SetWindow(Letter(camera)), 0);
    }

    std::shared_ptr<OstrelScanner> scanner;
};

TEST_F(Ostrel, HandsOutEachCamerasPictureBehindAHeader) {
    Connect({{"Paper", "letter"}});
    SetAllWindows();
    Bytes page = scanner->Configuration();
    // The order matters: the back's picture is expected first, then the front's in colour.
    page[4] = BackBitonal;
    page[5] = FrontColour;
    const std::string places = "CSF";
    std::copy(places.begin(), places.end(), page.begin() + 365);
    // Messages have two bytes per character, highest first. The first message begins at 125, so
    // the letters go to 126, 128 and so on.
    for (std::size_t i = 0; i < 7; ++i) page[126 + 2 * i] = static_cast<std::uint8_t>(" batch "[i]);
    // 600 is the smallest start that CheckImprint takes; the default isn't relied on once there is
    // a template.
    PutNumber(page, 110, 4, 600);
    PutNumber(page, 119, 4, 41);
    page[118] = 2;
    page[123] = 1;
    // Five digits turn the counter's 41 into the 00041 that is looked for in the print.
    page[124] = 5;
    ASSERT_EQ(Configure(page), 0);
    ASSERT_EQ(Run({0x1B, 0, 0, 0, 0, 0}), 0);
    ASSERT_EQ(StartTransport(), 0);

    Bytes header;
    ASSERT_EQ(ReadHeader(header), 0);
    EXPECT_EQ(header[8], BackBitonal);
    EXPECT_EQ(header[176], 41);
    const Picture expected = Photograph(
        "letter", SheetSide::Back, {.xResolution = 200, .yResolution = 200, .width = 10368, .backing = 0});
    Bytes image(expected.data.size());
    EXPECT_EQ(Run({0x28, 0, 0, 0, 0, 0, static_cast<std::uint8_t>(image.size() >> 16),
                   static_cast<std::uint8_t>(image.size() >> 8), static_cast<std::uint8_t>(image.size()), 0},
                  ScsiTransfer::FromScanner, image),
              0);
    // Compared as a plain truth value, so that a difference doesn't print both pictures byte by
    // byte.
    EXPECT_TRUE(image == expected.data);
    ASSERT_EQ(ReadHeader(header), 0);
    EXPECT_EQ(header[8], FrontColour);
    // Both pictures of the sheet have been handed out, yet the job stays open until the order GX;
    // after that the same request answers 0x2'80'00.
    EXPECT_EQ(ReadHeader(header), 0x5'8F'00) << "paper may still come";
    EXPECT_THAT(scanner->Printed(), ElementsAre(testing::StartsWith("00041 batch 20")));
    EXPECT_EQ(Order("GX"), 0);
    EXPECT_EQ(ReadHeader(header), 0x2'80'00) << "the job is over";
    EXPECT_THAT(scanner->Complaints(), IsEmpty());
}

TEST_F(Ostrel, SaysWhatIsWrong) {
    Connect({{"Product", "s943"}, {"Imprinter", "0"}});
    // Works on its own copy, so each case differs from a valid block in just the bytes it names.
    const auto changed = [](Bytes block, std::size_t at, int value) {
        block.at(at) = static_cast<std::uint8_t>(value);
        return block;
    };
    // Camera 1 is already in byte 4, so the case that puts a 1 into byte 5 names it twice.
    const Bytes page = changed(scanner->Configuration(), 4, 1);
    const struct {
        std::function<int()> work;
        const char* complaint;
    } cases[] = {
        {[&] { return SetWindow(changed(Letter(FrontBitonal), 8, 5)); }, "the window's number is 5"},
        {[&] { return SetWindow(changed(Letter(FrontBitonal), 25, 0x60)); }, "isn't a whole group"},
        {[&] { return SetWindow(changed(Letter(FrontBitonal), 28, 0xFF)); }, "the window's length"},
        {[&] { return SetWindow(Letter(FrontColour)); }, "the bits per pixel is 24"},
        {[&] { return Configure(changed(page, 5, 1)); }, "a camera gives one picture"},
        {[&] { return Configure(changed(page, 365, 'C')); }, "there is no imprinter"},
        {[&] { return StartTransport(); }, "for a scan only"},
        {[&] {
             return Run({0x2A, 0, 0x80, 0, 'G', 'X', 0, 0, 0, 0});
         },
         "an order announces"},
    };
    for (const auto& [work, complaint] : cases) {
        // Shifting leaves the sense key alone; 5 is an illegal request.
        EXPECT_EQ(work() >> 16, 5) << complaint;
        const std::vector<std::string> complaints = scanner->Complaints();
        ASSERT_FALSE(complaints.empty()) << complaint;
        // All cases share one scanner and its complaints add up, so only the latest is compared.
        EXPECT_THAT(complaints.back(), HasSubstr(complaint));
    }
}

}  // namespace

}  // namespace sim
