/*
 * Sends raw SCSI command blocks to a simulated scanner and checks the sense, the complaints and
 * the picture bytes that come back. Run wraps the call to Execute, and the short helpers build
 * their blocks on it. The usual path is SetWindows, Load, ScanSides and then ReadSide, where each
 * step relies on what the scanner kept from the steps before. Expected makes the reference picture
 * straight from TakePicture, without a command. Each test starts with a new scanner on twenty
 * letter sheets, and Connect replaces it where other paper or settings are needed.
 */
#include "sim/profiles/kestrel.h"

#include <gmock/gmock.h>

#include <fstream>

#include "platform/scsi/aspi.h"
#include "sim/image_file.h"
#include "sim/simulator.h"

namespace sim {

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

using Bytes = std::vector<std::uint8_t>;

// Key, code and qualifier are all zero after success. The data stays empty unless the command
// reads from the scanner.
struct Answer {
    int key = 0, code = 0, qualifier = 0;
    bool isShort = false;
    Bytes data;
};

class Kestrel : public testing::Test {
  protected:
    void SetUp() override { Connect({{"Paper", "letter*20"}}); }

    // The counter gives each scanner a name of its own, even within one test. As insert leaves
    // existing keys alone, a setting from the caller wins over the two added below.
    void Connect(std::map<std::string, std::string> settings) {
        static int number = 0;
        settings.insert({{"Profile", "kestrel"}, {"Product", "TK-38"}});
        scanner = std::dynamic_pointer_cast<KestrelScanner>(
            AddScanner("Kestrel " + std::to_string(++number), settings));
    }

    // The buffer is a copy that serves both directions: it carries bytes out, or receives them and
    // is then cut to the number really transferred.
    Answer Run(const Bytes& command, ScsiTransfer transfer, Bytes data) {
        const ScsiResult result = scanner->Execute({.bytes = command, .transfer = transfer, .data = data});
        data.resize(transfer == ScsiTransfer::FromScanner ? result.transferred : 0);
        // In byte 2 the low four bits are the sense key, and 0x20 is the flag for an answer of
        // another length than was asked for.
        return {result.sense[2] & 15, result.sense[12], result.sense[13], (result.sense[2] & 0x20) != 0,
                std::move(data)};
    }
    Answer Run(const Bytes& command) { return Run(command, ScsiTransfer::None, {}); }
    Answer Give(const Bytes& command, const Bytes& data) {
        return Run(command, ScsiTransfer::ToScanner, data);
    }
    Answer Get(const Bytes& command, std::size_t length) {
        return Run(command, ScsiTransfer::FromScanner, Bytes(length));
    }

    // Four zero bytes go in front as the header of a mode parameter list, and the length in the
    // command counts them too: a page of 8 bytes is announced as 12.
    Answer ModePage(Bytes page) {
        page.insert(page.begin(), 4, 0);
        return Give({0x15, 0x10, 0, 0, static_cast<std::uint8_t>(page.size()), 0}, page);
    }
    // The length has to fit into byte 8 alone, which is enough for two windows with their 136
    // bytes.
    Answer SetWindows(const Bytes& windows) {
        return Give({0x24, 0, 0, 0, 0, 0, 0, 0, static_cast<std::uint8_t>(windows.size()), 0}, windows);
    }
    Answer Load() { return Run({0x31, 1, 0, 0, 0, 0, 0, 0, 0, 0}); }
    // The data is a list of window identifiers, one byte each: 0 is the front and 0x80 the back.
    Answer ScanSides(const Bytes& windows) {
        return Give({0x1B, 0, 0, 0, static_cast<std::uint8_t>(windows.size()), 0}, windows);
    }
    // In pieces, as a driver reads.
    Bytes ReadSide(std::uint8_t side) {
        Bytes image;
        // The answer flagged as short ends the loop. A grey letter page has 850 * 1100 = 935000
        // bytes, so 14 pieces of 65280 come full and the last one brings 21080.
        for (Answer piece; !piece.isShort;) {
            piece = Get({0x28, 0, 0, 0, 0, side, 0, 0xFF, 0, 0}, 0xFF00);
            if (piece.key != 0) ADD_FAILURE() << piece.key << ' ' << piece.code;
            // ADD_FAILURE doesn't stop the loop, so an error without the short flag would be asked
            // for again and again.
            if (piece.key != 0) return image;
            image.insert(image.end(), piece.data.begin(), piece.data.end());
        }
        return image;
    }
    Bytes Status() { return Get({0xC2, 0, 0, 0, 0, 0, 0, 0, 12, 0}, 12).data; }

    std::shared_ptr<KestrelScanner> scanner;
};

// Writes the number with its highest byte first: 10200 in four bytes becomes 00 00 27 D8. Bits
// that don't fit into the size are dropped, and a place behind the end throws.
void PutNumber(Bytes& bytes, std::size_t at, std::size_t size, unsigned value) {
    for (std::size_t i = size; i-- > 0; value >>= 8) bytes.at(at + i) = static_cast<std::uint8_t>(value);
}

// The values go into the window as they are. Windows also relies on their order, since everything
// up to Halftoned has one bit per pixel.
enum Composition { Bitonal = 0, Halftoned = 1, GreyScale = 2, Coloured = 5 };

// A letter page at 100 dots per inch.
Bytes Windows(Composition composition, bool duplex = false) {
    // A header of 8 bytes is followed by 64 for each window, so the second window starts at 72.
    Bytes windows(duplex ? 136 : 72);
    windows[7] = 64;
    for (std::size_t at = 8; at < windows.size(); at += 64) {
        windows[at] = at == 8 ? 0 : 0x80;
        PutNumber(windows, at + 2, 2, 100);
        PutNumber(windows, at + 4, 2, 100);
        // Sizes count 1200 units to the inch: 10200 are 8.5 inches, or 850 dots at this
        // resolution, and 13200 are 1100 lines.
        PutNumber(windows, at + 14, 4, 10200);
        PutNumber(windows, at + 18, 4, 13200);
        windows[at + 25] = static_cast<std::uint8_t>(composition);
        windows[at + 26] = composition <= Halftoned ? 1 : 8;
        if (composition == Coloured) windows[at + 40] = 193, windows[at + 42] = 1;
        // Only the first window repeats the size in its later fields. The back leaves them at
        // zero.
        if (at != 8) continue;
        windows[at + 53] = 192;
        PutNumber(windows, at + 54, 4, 10200);
        PutNumber(windows, at + 58, 4, 13200);
    }
    return windows;
}

// The caller chooses how the picture looks, while resolution and size are overwritten to match
// what Windows asks for.
Picture Expected(const std::string& paper, SheetSide side, Window window) {
    window.xResolution = window.yResolution = 100;
    window.width = 10200;
    window.length = 13200;
    return *TakePicture(ReadStack(paper).front(), side, window);
}

TEST_F(Kestrel, SaysWhatIsWrongWithABlock) {
    const auto changed = [](Bytes block, std::size_t at, int value) {
        block.at(at) = static_cast<std::uint8_t>(value);
        return block;
    };
    // Changing one byte of a larger number gives the values in the complaints: the resolution 00
    // 64 with 4 in front is 1124, and the width 00 00 27 D8 with 80 for 27 is 32984. Complaints
    // count bytes from the start of the window, so byte 42 of the block is their byte 34.
    const Bytes window = Windows(GreyScale), setWindow = {0x24, 0, 0, 0, 0, 0, 0, 0, 72, 0};
    const Bytes mode = {0x15, 0x10, 0, 0, 12, 0}, doubleFeed = {0, 0, 0, 0, 0x38, 6, 0xDA, 0, 0, 0, 0, 0};
    // A header of 10 bytes and 256 tones. The command gives this length as 1 and 10, which is 256
    // + 10.
    Bytes tones(266);
    tones[2] = 16;
    tones[4] = tones[6] = 1;
    const Bytes sendTones = {0x2A, 0, 0x83, 0, 0, 0, 0, 1, 10, 0};
    // Rows with code 0 prove that the unchanged block is accepted, so that the changed byte
    // explains the refusal. All rows share one scanner, and order matters at the end: window 0 was
    // set by the first row, so scanning it lacks nothing but the sheet, while window 128 is still
    // unknown.
    struct {
        Bytes command, data;
        int code;
        const char* words;
    } const cases[] = {
        {setWindow, window, 0, ""},
        {changed(setWindow, 2, 1), window, 0x24, "byte 2 has the reserved bits 01"},
        {changed(setWindow, 8, 71), window, 0x1A, ""},
        {setWindow, changed(window, 10, 4), 0x26, "the horizontal resolution is 1124, not 50 to 600"},
        {setWindow, changed(window, 24, 0x80), 0x26, "the window's width is 32984, not 12 to 10624"},
        {setWindow, changed(window, 34, 1), 0x26, "the number of bits per pixel is 1, not one of 8"},
        {setWindow, changed(window, 42, 1), 0x26, "byte 34 has the reserved bits 01"},
        {setWindow, changed(window, 40, 0x81), 0x26, "the JPEG quality is 0"},
        {mode, doubleFeed, 0, ""},
        {mode, changed(doubleFeed, 5, 8), 0x1A, "the double-feed page has 6 bytes"},
        {mode, changed(doubleFeed, 6, 0x5A), 0x26, "double-feed options without detection"},
        {sendTones, tones, 0, ""},
        {changed(sendTones, 5, 2), tones, 0x24, "the data type qualifier is 2"},
        {changed(sendTones, 2, 3), tones, 0x24, "there is no data type 3"},
        {sendTones, changed(tones, 2, 8), 0x26, "the tone table's order is 8, not one of 16"},
        {{0x1B, 0, 0, 0, 1, 0}, {0}, 0x2C, "no sheet was loaded"},
        {{0x1B, 0, 0, 0, 2, 0}, {0, 0x80}, 0x2C, "window 128 was never set"},
    };
    for (const auto& wrong : cases) {
        SCOPED_TRACE(testing::PrintToString(wrong.command) + wrong.words);
        const std::size_t before = scanner->Complaints().size();
        const Answer answer = Give(wrong.command, wrong.data);
        EXPECT_EQ(answer.key, wrong.code ? 5 : 0);
        EXPECT_EQ(answer.code, wrong.code);
        // A refusal must leave exactly one complaint and a success none. ASSERT protects the call
        // of back() below from an empty list.
        ASSERT_EQ(scanner->Complaints().size(), before + (wrong.code ? 1 : 0));
        if (!wrong.code) continue;
        EXPECT_THAT(scanner->Complaints().back(), HasSubstr(wrong.words));
    }
}

// What a field says must be seen in the picture.
TEST_F(Kestrel, PhotographsWhatTheWindowSays) {
    Bytes darker(266);
    darker[2] = 16;
    darker[4] = darker[6] = 1;
    // The same curve is built twice, for the scanner behind the header of 10 bytes and for the
    // expected picture. Level 200 becomes 100.
    std::vector<std::uint8_t> half(256);
    for (int level = 0; level < 256; ++level)
        half[level] = darker[10 + level] = static_cast<std::uint8_t>(level / 2);

    // Each row changes one byte of the block, or none if the place is 0. The outline byte is a
    // sign and a size rather than two's complement: 207 is 128 + 79 and means -79.
    struct {
        const char* what;
        Composition composition;
        std::size_t at;
        int value;
        int dropOut;
        Window expected;
    } const cases[] = {
        {"white is 0", Bitonal, 0, 0, 0, {}},
        {"reversed", Bitonal, 37, 0x80, 0, {.inverted = true}},
        {"threshold", Bitonal, 31, 200, 0, {.threshold = 200}},
        {"error diffusion", Halftoned, 35, 2, 0, {.kind = ImageKind::Halftone, .diffused = true}},
        {"grey", GreyScale, 0, 0, 0, {.kind = ImageKind::Grey, .inverted = true}},
        {"tone table", GreyScale, 49, 128, 0, {.kind = ImageKind::Grey, .tones = half, .inverted = true}},
        {"outlines", GreyScale, 51, 111, 0, {.kind = ImageKind::Grey, .emphasis = 111, .inverted = true}},
        {"smoother", GreyScale, 51, 207, 0, {.kind = ImageKind::Grey, .emphasis = -79, .inverted = true}},
        {"drop-out",
         GreyScale,
         0,
         0,
         0x09,
         {.kind = ImageKind::Grey, .dropOut = DropOut::Red, .inverted = true}},
        {"colour", Coloured, 0, 0, 0, {.kind = ImageKind::Colour, .inverted = true, .blueFirst = true}},
    };
    Connect({{"Paper", "form*20"}});
    // The table is sent once and stays for all rows, so the plain grey row also shows that it has
    // no effect until a window selects it.
    ASSERT_EQ(Give({0x2A, 0, 0x83, 0, 0, 0, 0, 1, 10, 0}, darker).key, 0);
    for (const auto& page : cases) {
        SCOPED_TRACE(page.what);
        Bytes window = Windows(page.composition);
        if (page.at) window[page.at] = static_cast<std::uint8_t>(page.value);
        // Sent for every row, because the zero takes back a drop-out colour that an earlier row
        // may have set.
        ModePage({0x39, 8, static_cast<std::uint8_t>(page.dropOut), 0, 0, 0, 0, 0, 0, 0});
        EXPECT_EQ(SetWindows(window).key, 0);
        EXPECT_EQ(Load().key, 0);
        EXPECT_EQ(ScanSides({0}).key, 0);
        EXPECT_TRUE(ReadSide(0) == Expected("form", SheetSide::Front, page.expected).data);
    }
    EXPECT_THAT(scanner->Complaints(), IsEmpty());
}

// The back is fetched completely before the front, which shows that reading one side neither uses
// up nor moves the other.
TEST_F(Kestrel, GivesBothSidesInTurns) {
    SetWindows(Windows(GreyScale, true));
    Load();
    ASSERT_EQ(ScanSides({0, 0x80}).key, 0);
    const Window grey{.kind = ImageKind::Grey, .inverted = true};
    EXPECT_TRUE(ReadSide(0x80) == Expected("letter", SheetSide::Back, grey).data);
    EXPECT_TRUE(ReadSide(0) == Expected("letter", SheetSide::Front, grey).data);
}

// Whoever takes the intervals apart by their markers has two pictures.
TEST_F(Kestrel, PutsBothSidesIntoOneJpegStream) {
    Bytes windows = Windows(Coloured, true);
    for (const std::size_t at : {8, 72}) windows[at + 32] = 0x81, windows[at + 33] = 7;
    SetWindows(windows);
    Load();
    ASSERT_EQ(ScanSides({0, 0x80}).key, 0);
    const Bytes stream = ReadSide(0);
    // Both sides came with the first one's data, so nothing is left under the second identifier.
    EXPECT_THAT(ReadSide(0x80), IsEmpty());

    const Bytes startOfFrame = {0xFF, 0xC0}, startOfScan = {0xFF, 0xDA};
    const auto frame = std::ranges::search(stream, startOfFrame).begin();
    const auto scan = std::ranges::search(stream, startOfScan).begin();
    // Behind the marker come two bytes of length, one of precision, two of height and then two of
    // width. The sides lie next to each other, which doubles the 850 dots.
    EXPECT_EQ(frame[7] << 8 | frame[8], 2 * 850);
    // A scan header's length includes its own two bytes but not the marker, hence the 2. What
    // follows is compressed data.
    const auto data = scan + 2 + (scan[2] << 8 | scan[3]);
    // Each side begins with a copy of all the headers, so the frame header stays at the same
    // offset in both.
    std::array<Bytes, 2> sides{Bytes(stream.begin(), data), Bytes(stream.begin(), data)};
    int marker = 0;
    for (auto at = data; at + 1 < stream.end(); ++at) {
        Bytes& side = sides[marker % 2];
        side.push_back(*at);
        // In compressed data FF 00 stands for a plain FF and ends no interval. Any other byte
        // after FF makes a marker.
        if (at[0] != 0xFF || at[1] == 0) continue;
        EXPECT_EQ(at[1], at + 2 == stream.end() ? 0xD9 : 0xD0 + marker % 8);
        // Each side needs its own unbroken count from D0 to D7. Marker 10 of the stream is D2, but
        // it's number 5 of the front and becomes D5.
        side.push_back(static_cast<std::uint8_t>(at[1] == 0xD9 ? 0xD9 : 0xD0 + marker / 2 % 8));
        ++marker;
        ++at;
    }
    // The last interval belongs to the back, which thereby got the end marker. The front needs one
    // of its own.
    sides[0].insert(sides[0].end(), {0xFF, 0xD9});

    for (const SheetSide side : {SheetSide::Front, SheetSide::Back}) {
        Bytes& jpeg = sides[side == SheetSide::Back];
        PutNumber(jpeg, static_cast<std::size_t>(frame - stream.begin()) + 7, 2, 850);
        const std::string path = std::string(std::getenv("SCANNING_ROOT")) + "/side.jpg";
        // The temporary stream is closed at the end of this statement, so the file is complete
        // before it's read.
        std::ofstream(path, std::ios::binary).write(reinterpret_cast<char*>(jpeg.data()), std::ssize(jpeg));
        const ImageFile image = ReadImageFile(path);
        const Sheet again{.name = side == SheetSide::Front ? "front" : "back",
                          .width = 850 * 4,  // a file without a resolution has 300 dots per inch
                          .length = 1100 * 4,
                          .front = image.painter,
                          .back = {},
                          .chequeLine = {}};
        const Picture seen = *TakePicture(again, SheetSide::Front,
                                          {.width = 850 * 4, .length = 1100 * 4, .kind = ImageKind::Colour});
        const Picture expected = Expected("letter", side, {.kind = ImageKind::Colour});
        ASSERT_EQ(seen.data.size(), expected.data.size());
        double difference = 0;
        for (std::size_t i = 0; i < seen.data.size(); ++i)
            difference += std::abs(seen.data[i] - expected.data[i]);
        // JPEG loses detail, so the pictures may differ by less than 2 of 255 levels on average.
        EXPECT_LT(difference / static_cast<double>(seen.data.size()), 2);
    }
}

// The window asks for 1100 lines, but the cheque ends after 275. The length reads as 0 until the
// side has been read.
TEST_F(Kestrel, TellsTheLengthAtTheEndOfTheSheet) {
    Connect({{"Paper", "cheque*2"}});
    ModePage({0x3C, 6, 0, 0x80, 0, 0x80, 0, 0});
    Bytes window = Windows(GreyScale);
    const auto size = [&] { return Get({0x28, 0, 0x80, 0, 0, 0, 0, 0, 24, 0}, 24).data; };
    SetWindows(window);
    Load();
    ScanSides({0});
    EXPECT_EQ(size()[15], 0);
    EXPECT_EQ(ReadSide(0).size(), 850u * 275);
    EXPECT_EQ(size()[14] << 8 | size()[15], 275);

    // The frame header was written before.
    window[40] = 0x81;
    window[41] = 4;
    SetWindows(window);
    Load();
    ScanSides({0});
    const Bytes stream = ReadSide(0), startOfFrame = {0xFF, 0xC0};
    const auto frame = std::ranges::search(stream, startOfFrame).begin();
    // The header still promises the window's length, so only the size block tells how many lines
    // there really are.
    EXPECT_EQ(frame[5] << 8 | frame[6], 1100);
    EXPECT_EQ(size()[14] << 8 | size()[15], 275);
}

TEST_F(Kestrel, HasTroublesOfItsOwn) {
    const auto expect = [](const Answer& answer, int key, int code, int qualifier) {
        EXPECT_EQ(std::tuple(answer.key, answer.code, answer.qualifier), std::tuple(key, code, qualifier));
    };
    // Six loads come before the one that must find the stack empty, so another Load in between
    // needs another sheet.
    Connect({{"Paper", "letter*6"}});
    scanner->FailPage(1, Trouble::Jam);
    expect(Load(), 3, 0x80, 1);
    scanner->OpenCover(true);
    expect(Run({0, 0, 0, 0, 0, 0}), 2, 0x80, 1);
    scanner->OpenCover(false);

    // Two sheets at once: unnoticed, reported afterwards, or stopped
    const struct {
        std::uint8_t detection;
        int qualifier;
        int errorCode;
    } doubleFeeds[] = {{0, 0, 0}, {0xD0, 0, 7}, {0x90, 7, 7}};
    for (const auto& feed : doubleFeeds) {
        // 0xD0 and 0x90 differ in bit 0x40. With it Load succeeds and only the status shows error
        // 7, without it Load itself fails with qualifier 7.
        ModePage({0x38, 6, feed.detection, 0, 0, 0, 0, 0});
        scanner->FailPage(1, Trouble::DoubleFeed);
        EXPECT_EQ(Load().qualifier, feed.qualifier);
        EXPECT_EQ(Status()[7], feed.errorCode);
    }

    scanner->WarmUp(1h);
    expect(Run({0xF1, 5, 0, 0, 0, 0, 0, 0, 0, 0}), 2, 4, 1);
    scanner->WarmUp(0h);
    expect(Run({0xF1, 5, 0, 0, 0, 0, 0, 0, 0, 0}), 0, 0, 0);

    scanner->AnswerWith(0x28, {0x0B, 0x80, 0x01});
    expect(Get({0x28, 0, 0, 0, 0, 0, 0, 0, 9, 0}, 9), 0x0B, 0x80, 1);

    SetWindows(Windows(Bitonal));
    Load();
    ScanSides({0});
    // Leaves the picture partly read, so that the loss of power has something to wipe out.
    Get({0x28, 0, 0, 0, 0, 0, 0, 0, 99, 0}, 99);
    scanner->PowerCycle();
    // The first command after power returns is answered with a unit attention. Once that is told,
    // the read fails for its own reason: there's nothing left to read.
    expect(Run({0, 0, 0, 0, 0, 0}), 6, 0x29, 0);
    expect(Get({0x28, 0, 0, 0, 0, 0, 0, 0, 99, 0}, 99), 5, 0x2C, 0);

    Load();
    expect(Load(), 3, 0x80, 3);
    EXPECT_EQ(Status()[3], 0x80);
}

TEST_F(Kestrel, PrintsAndCounts) {
    Connect({{"Paper", "letter*9"}, {"PagesFed", "95008"}, {"BrakeRollerSince", "90000"}, {"Ink", "12"}});
    const std::string text = "OAK %05ud.";
    Bytes imprint(18);
    imprint[1] = 0x12;  // in steps of two
    imprint[12] = 1;
    imprint[17] = static_cast<std::uint8_t>(text.size());
    imprint.insert(imprint.end(), text.begin(), text.end());
    EXPECT_EQ(Give({0x2A, 0, 0x90, 0, 0, 0, 0, 0, 28, 0}, imprint).key, 0);
    // The last four bytes are 0x000186A7, or 100007. Five digits keep 00007, and the step of two
    // makes the next sheet 00009.
    EXPECT_EQ(Give({0xC1, 0, 0, 0, 0, 0, 0, 0, 6, 0}, {0, 0x60, 0, 0x01, 0x86, 0xA7}).key, 0);
    SetWindows(Windows(Bitonal));
    for (int sheet = 0; sheet < 2; ++sheet) {
        Load();
        ScanSides({0});
    }
    EXPECT_THAT(scanner->Printed(), ElementsAre("OAK 00007.", "OAK 00009."));
    EXPECT_EQ(Status()[6], 0x80);
    EXPECT_EQ(Status()[10], 12);
    scanner->SetInk(0);
    EXPECT_EQ(Load().qualifier, 0x10);
    EXPECT_EQ(Status()[7], 0xB4);

    const auto diagnose = [&](const std::string& question, std::uint8_t length) {
        EXPECT_EQ(Give({0x1D, 0, 0, 0, 16, 0}, Bytes(question.begin(), question.end())).key, 0);
        return Get({0x1C, 0, 0, 0, length, 0}, length).data;
    };
    EXPECT_THAT(diagnose("READ COUNT      ", 12), ElementsAre(1, 190, 0, 190, 0, 0, 0, 0, 10, 0, 190, 0));
    // The length is given because the text contains a zero byte, where a plain C string would end.
    // The first date is accepted with 0. After the power cycle a second one is answered with 1 and
    // changes nothing, as the last question shows.
    EXPECT_THAT(diagnose(std::string("FIRST READ DATE \0\x19\x02\x1C", 20), 1), ElementsAre(0));
    scanner->PowerCycle();
    // Takes the unit attention, which would otherwise be the answer to the next question.
    Run({0, 0, 0, 0, 0, 0});
    EXPECT_THAT(diagnose(std::string("FIRST READ DATE \0\x1A\x01\x01", 20), 1), ElementsAre(1));
    EXPECT_THAT(diagnose("GET FIRST DATE  ", 4), ElementsAre(0, 25, 2, 28));
}

}  // namespace

}  // namespace sim
