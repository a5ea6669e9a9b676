// Capability tables of scanner models, and what the kit makes of them.
#include <gmock/gmock.h>

#include "kit/settings/capability_reader.h"

namespace {

using namespace Capability;
using testing::ElementsAre;
using testing::IsEmpty;

// A row belongs to the nearest ModelSection above it, and a model may have several sections, as
// 150 does. Rows ahead of the first section are read with model -1 and not with 150. Model 152 has
// no section, so the tests use it for what comes out without a single row.
constexpr CapabilityRow table[] = {
    {DeviceTimeout, 7},  // ahead of all models
    {ModelSection, 150},
    {FeederWord, 0x6B4},
    {InquiryPattern, "0600"},
    {InquiryPattern, 17},  // a number and a text may share an entry
    {BufferKilobytes, 0},
    {Colour, 1},
    {ColourDepths, 0x8A},
    {ColourReduction, 3},
    {DefaultPageSizeText, "A6,10.5cm,14.8cm"},
    {MaximumWidth, "8.85"},
    {MaximumLength, "34"},
    {ModelSection, 151},
    {FeederWord, 0x6BD},
    {Grey, 1},
    {GreyDepths, 1 << 7},
    {Of(GreyImage, Compressions), 65},
    {XResolutions, Resolutions::List},
    {XResolutions + Preferred, 300},
    {XResolutions + Items, 200},
    {XResolutions + Items + 1, 300},
    {PageSizeTexts, "Letter,8.5in, 11in"},
    {PageSizeTexts + 1, "Legal,8.5in,14in"},
    {PageSizeTexts + 3, "behind a gap,1in,1in"},
    {ModelSection, 150},  // goes on
    {MaximumPages, 20},
};

// The second argument answers whether a feeder is attached. Here it repeats the Feeder bit of the
// word it is given, so the scanner has what its table claims.
Capabilities Read(int model) {
    return ReadCapabilities(SDKKeyTableC(table, model), [](unsigned word) { return word & feeder::Feeder; });
}

// Each fallback differs from the value in the table, so a wrong section or a missed row shows.
// MaximumPages stands in the second section of 150, behind that of 151: reading has to go on past
// the section of another model.
TEST(CapabilityTable, KeepsModelsApart) {
    const SDKKeyTableC first(table, 150), second(table, 151), none(table, 152), common(table, -1);
    EXPECT_EQ(first.GetLong(InquiryPattern, 0), 17);
    EXPECT_STREQ(first.GetString(InquiryPattern, ""), "0600");
    EXPECT_EQ(first.GetLong(MaximumPages, 500), 20);
    EXPECT_EQ(first.GetLong(Grey, -2), -2);
    EXPECT_EQ(second.GetLong(MaximumPages, 500), 500);
    EXPECT_EQ(none.GetLong(FeederWord, 37), 37);
    EXPECT_EQ(common.GetLong(DeviceTimeout, 0), 7);
    EXPECT_EQ(first.GetLong(DeviceTimeout, 0), 0);
}

TEST(Capabilities, DeriveFeederAndScanTypes) {
    const Capabilities feeder = Read(150), both = Read(151);
    EXPECT_EQ(feeder.feederCode, 134807553);
    EXPECT_THAT(feeder.scanTypes, ElementsAre(0, 3, 4, 6));
    EXPECT_FALSE(feeder.flatbedWithFeeder);
    EXPECT_EQ(both.feederCode, 134807555);
    EXPECT_THAT(both.scanTypes, ElementsAre(0, 2, 3, 4, 6));
    EXPECT_TRUE(both.flatbedWithFeeder);

    // With the feeder denied, 0x6BD shrinks to 1 and the scan types 3, 4 and 6 go with it; 0 and 2
    // stay.
    const auto takenOff = ReadCapabilities(SDKKeyTableC(table, 151), [](unsigned) { return false; });
    EXPECT_EQ(takenOff.feederWord, 1u);
    EXPECT_THAT(takenOff.scanTypes, ElementsAre(0, 2));
}

TEST(Capabilities, DeriveImageTypesAndPalettes) {
    const Capabilities colour = Read(150), grey = Read(151);
    // 0x8A has bits 1, 3 and 7 set, for the depths 2, 4 and 8. The depth of 2 shows up as
    // colour2Bits and not in this list.
    EXPECT_THAT(colour.colourDepths, ElementsAre(4, 8));
    EXPECT_TRUE(colour.palette256 && colour.colour2Bits && !colour.palette16);
    // The three palette modes stand last. Modes relies on that when it cuts paletteModes entries
    // off the end.
    EXPECT_THAT(colour.modes, ElementsAre(772, 776, 0x6030108, 0xC030108, 0x20108));
    EXPECT_EQ(colour.paletteModes, 3u);
    EXPECT_EQ(colour.bufferLimit, 0x7FFFFFFFu);

    EXPECT_THAT(grey.modes, ElementsAre(257, 264));
    EXPECT_THAT(grey.compressions[GreyImage], ElementsAre(1, 6));
    EXPECT_TRUE(grey.greyJpeg);
    EXPECT_THAT(grey.xResolutions[BitonalImage].items, ElementsAre(200, 300));
    EXPECT_THAT(grey.dithers, ElementsAre("None"));
    EXPECT_THAT(Read(152).modes, IsEmpty());
}

TEST(Capabilities, TakeResolutionsFromOneRow) {
    constexpr CapabilityRow rows[] = {{ModelSection, 150},
                                      {XResolutions, "100 200 300"},
                                      {Of(ColourImage, XResolutions), "150 300"},
                                      {Of(GreyImage, XResolutions) + Highest, 600}};
    const Capabilities can = ReadCapabilities(SDKKeyTableC(rows, 150), [](unsigned) { return true; });
    EXPECT_THAT(can.xResolutions[BitonalImage].items, ElementsAre(100, 200, 300));
    // No row names a preferred resolution. The list that has 200 prefers it; the one without takes
    // its first, 150.
    EXPECT_EQ(can.xResolutions[BitonalImage].preferred, 200);
    EXPECT_EQ(can.yResolutions[ColourImage].kind, Resolutions::SameAsX);
    EXPECT_EQ(can.xResolutions[ColourImage].preferred, 150);
    EXPECT_EQ(can.xResolutions[GreyImage].kind, Resolutions::Range);
    EXPECT_EQ(can.xResolutions[GreyImage].maximum, 600);
}

TEST(Capabilities, EndPageSizesWithTheScannersOwn) {
    const auto names = [](const Capabilities& can) {
        std::vector<std::string> names;
        for (const PageSizeItem& size : can.pageSizes) names.push_back(size.name);
        return names;
    };
    EXPECT_THAT(names(Read(150)), ElementsAre("A6", "Scanner's Maximum"));
    // Page size texts count up from PageSizeTexts to the first number that is missing: +2 isn't
    // there, so the row at +3 is left out.
    EXPECT_THAT(names(Read(151)), ElementsAre("Letter", "Legal", "Scanner's Maximum"));
    EXPECT_THAT(names(Read(152)), ElementsAre("Letter - 8.5 x 11 in", "Scanner's Maximum"));
    // The text "8.85" is kept as an exact fraction: 885/100 reduces to 177/20.
    EXPECT_EQ(Read(150).pageSizes.back().width, (Rational{177, 20}));
}

}  // namespace
