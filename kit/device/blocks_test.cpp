/*
 * Checks that fields declared one after another in a block become its bytes in that order, high
 * byte first, and that a list of sense rows turns a scanner's complaint into a driver's error.
 * SampleData brings several kinds of fields together; the standard and the engine's blocks are
 * checked by their bytes and lengths.
 */
#include "platform/scsi/blocks.h"

#include <gmock/gmock.h>

#include "kit/device/engine_blocks.h"
#include "kit/device/sense.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct SampleData : SDKCmdC {
    SampleData() : SDKCmdC("SampleData") {}
    // Both sides add their fields to the one block they are given. The pointer must be declared
    // first, because the fields below it use it when they are made.
    struct Side {
        SDKCmdC* block;
        SDKCmdC::Word Width{block, "Width", 300};
        SDKCmdC::Dword Length{block, "Length"};
    };
    BitField bits0{this};
    Bits Function{this, "Function", 0x07, 1};
    Bits LUN{this, "LUN", 0xE0};
    Bits Torn{this, "Torn", 0x05, 5};  // not one run of bits
    ThreeBytes Count{this, "Count"};
    // Six letters for four bytes: the rest is cut off, with no closing zero.
    Bytes Name{this, "Name", 4, "ABCDEF"};
    Side front{this}, back{this};
};

struct ScannerStub {
    int attentions = 0;
};

}  // namespace

TEST(Blocks, LayFieldsOutAsTheyAreDeclared) {
    SampleData data;
    EXPECT_THAT(data.Span(),
                ElementsAre(0x01, 0, 0, 0, 'A', 'B', 'C', 'D', 1, 0x2C, 0, 0, 0, 0, 1, 0x2C, 0, 0, 0, 0));
    EXPECT_EQ(data.GetLayoutResult(), 99);
}

TEST(Blocks, FieldsReadAndWriteWithinTheirWidth) {
    SampleData data;
    // 5 in the upper three bits is 0xA0 and 0x1A cut to three bits is 2, which makes 0xA2. Torn
    // adds nothing, and Width keeps 0x2345 of 0x12345.
    data.LUN = 5;
    data.Function = 0x1A;
    data.Torn = 5;
    data.Count = 136;
    data.Name = "X";
    data.front.Length = 0x89ABCDEF;
    data.back.Length = data.front.Length;
    data.back.Width = 0x12345;

    EXPECT_THAT(data.Span(),
                ElementsAre(0xA2, 0, 0, 0x88, 'X', 0, 0, 0,  //
                            1, 0x2C, 0x89, 0xAB, 0xCD, 0xEF, 0x23, 0x45, 0x89, 0xAB, 0xCD, 0xEF));
    EXPECT_EQ(data.LUN, 5);
    EXPECT_EQ(data.Torn, 0);
    EXPECT_EQ(data.back.Length, 0x89ABCDEF);
}

TEST(Blocks, StandardCommands) {
    EXPECT_THAT(scsi::ReadCDB(0x81, 8).Span(), ElementsAre(0x28, 0, 0x81, 0, 0, 0, 0, 0, 8, 0));
    EXPECT_THAT(scsi::ObjectPositionCDB(scsi::Position::Load).Span(),
                ElementsAre(0x31, 1, 0, 0, 0, 0, 0, 0, 0, 0));
    EXPECT_THAT(scsi::InquiryCDB(104, 0xF0).Span(), ElementsAre(0x12, 1, 0xF0, 0, 104, 0));
    EXPECT_THAT(scsi::ReleaseUnitCDB().Span(), ElementsAre(0x17, 0, 0, 0, 0, 0));
}

TEST(Blocks, OfTheEngineHaveTheirLengths) {
    engine::InquiryData inquiry;
    EXPECT_EQ(inquiry.GetLength(), 96u);
    // It is 1 by default and would add 0x20 to the byte.
    inquiry.Ex5_DuplexScan = 0;
    inquiry.Ex5_InterlacedDuplex = 1;
    EXPECT_EQ(inquiry.Span()[94], 0x10);
    EXPECT_EQ(engine::WindowData().GetLength(), 70u);
    EXPECT_EQ(engine::MemoryData().GetLength(), 128u);
}

TEST(Blocks, DescribeThemselves) {
    const std::string text = SampleData().Describe();
    EXPECT_THAT(text, HasSubstr("0   btfld                                      01          .\n"
                                "0   bit   Function                  1          \n"));
    EXPECT_THAT(text, HasSubstr("\n1   3     Count                     0          00 00 00    ...\n"
                                "4   4     Name                                 41 42 43 44 ABCD\n"));
}

TEST(Sense, FirstRowThatFitsCounts) {
    using sense::any;
    // The exact row has to stand before the one with any, which would take its code too.
    constexpr SenseRow<ScannerStub> rows[] = {
        {2, 0x80, 0x01, -4429},
        {2, any, any, -4400},
        {3, any, {0x06, 0x09}, -4708},
        {6, any, any, -4438, [](ScannerStub& scanner, int error) { return ++scanner.attentions, error; }},
    };
    ScannerStub scanner;
    const auto error = [&](int key, int code, int qualifier) {
        scsi::SenseData sense;
        sense.SenseKey = key;
        sense.ExtendedKey = code;
        sense.ExtendedQualifier = qualifier;
        return FindSenseError<ScannerStub>(rows, sense, scanner);
    };
    EXPECT_EQ(error(2, 0x80, 0x01), -4429);
    EXPECT_EQ(error(2, 0x80, 0x02), -4400);
    EXPECT_EQ(error(3, 0x11, 0x09), -4708);
    EXPECT_EQ(error(3, 0x11, 0x0A), sense::unknownError);
    EXPECT_EQ(error(6, 0x29, 0x00), -4438);
    // Only the last question reached the row with an action, which counts once and hands its error
    // on unchanged.
    EXPECT_EQ(scanner.attentions, 1);
}
