// How the standard settings depend on each other.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kit/settings/processing.h"
#include "kit/settings/rules.h"
#include "kit/settings/table_faults.h"
#include "kit/settings/test_owner.h"
#include "kit/settings/variant.h"

namespace {

// clang-format off
const Setting settings[] = {
    {.name = "Config_1"}, {.name = "ScannerID"}, {.name = "ScanType"}, {.name = "ManualFeed"}, {.name = "Window"},
    {.name = "SubWindow"}, {.name = "PageSize"}, {.name = "XResolution"}, {.name = "YResolution"},
    {.name = "ScanOrientation"}, {.name = "DataOrientation"}, {.name = "PageOrientation"},
    {.name = "FeedOrientation"}, {.name = "TotalOrientation"}, {.name = "Units"}, {.name = "SnapCoords"},
    {.name = "XPositionInch", .keys = {"Window"}}, {.name = "YPositionInch", .keys = {"Window"}},
    {.name = "ImageWidthInch", .keys = {"Window"}}, {.name = "ImageLengthInch", .keys = {"Window"}},
    {.name = "XPosition", .keys = {"Window"}}, {.name = "YPosition", .keys = {"Window"}},
    {.name = "ImageWidth", .keys = {"Window"}}, {.name = "ImageLength", .keys = {"Window"}},
    {.name = "Mode"}, {.name = "SamplesPerPixel"}, {.name = "BitsPerSample"}, {.name = "PhotoMetric"},
    {.name = "ScanBitsPerPixel"}, {.name = "ModeLimit"}, {.name = "ColorReductMethod"}, {.name = "ColorMap"},
    {.name = "Compression"}, {.name = "Dither"}, {.name = "UseOldAffects"},
    {.name = "BrightnessAuto", .keys = {"Window"}}, {.name = "BrightnessManual", .keys = {"Window"}},
    {.name = "Brightness", .keys = {"Window"}},
    {.name = "FilterEnabled"}, {.name = "FilterParameters"}, {.name = "FilterConfigureDlg"},
    {.name = "AnyFilterEnabled"}, {.name = "AnyFilterConfigureDlg"},
    {.name = "BarType"}, {.name = "Barcode39"}, {.name = "BarcodeEnabled"}, {.name = "BarcodeParameters"},
    {.name = "PatchcodeEnabled"},
};
// clang-format on

class Driver : public TestOwner {
  public:
    Driver() : TestOwner(settings) {}
    // Takes the place of the dialog: counts how often it is asked for and answers with what the
    // test has put into chosen. Left empty, that is a user who picks nothing.
    void ConfigureProcessing(ProcessingDialog, ProcessingSetup& setup) override {
        ++dialogs;
        setup = chosen;
    }
    bool CanRotate() override { return rotates; }
    // Switched off by a test to see what becomes of a page orientation that can't be delivered.
    bool rotates = true;
    int dialogs = 0;
    ProcessingSetup chosen;
};

// Each test gets a new Driver, so nothing that one of them sets reaches the next.
struct StandardSettingsTest : testing::Test {
    Driver driver;

    // The values on offer at this moment, in their order; they change with the other settings and
    // the scanner's capabilities.
    std::vector<TagLong> Offered(const char* name) {
        const SDKChoiceBaseC choice = driver[name].GetChoice();
        std::vector<TagLong> items;
        for (int i = 0; i < choice.GetCount(); ++i) items.push_back(choice.GetLongItem(i));
        return items;
    }
};

using testing::ElementsAre;

// Checks the tables and the checker: all standard rows together must be free of faults, and rows
// with planted faults must be reported.
TEST(StandardSettings, HaveSoundRows) {
    std::vector<Setting> all;
    for (const auto table : {standard::DeviceSettings(), standard::AreaSettings(), standard::ImageSettings(),
                             standard::ProcessingSettings()})
        all.insert(all.end(), table.begin(), table.end());
    TestOwner driver(all);
    EXPECT_THAT(FindTableFaults(driver), testing::IsEmpty());

    // Three faults: the default 3 isn't among 1 and 2, both rows have the number 2001, and "Sound"
    // depends on a "Volume" that no row defines.
    static const Setting faulty[] = {
        {.id = 2001, .name = "Speed", .choice = choice::List({1, 2}, 3)},
        {.id = 2001, .name = "Sound", .choice = choice::List({0, 1}), .visible = IsOn<"Volume">},
    };
    // The usual rows are added here, so that the planted faults are the only ones and the list can
    // be compared as a whole, order included.
    TestOwner other(Vary(UsualSettings(), faulty));
    EXPECT_THAT(
        FindTableFaults(other),
        testing::ElementsAre("Speed: its default isn't offered", "Sound: has the number of another one",
                             "Sound: one of its rules fails with -4502. Sound: "
                             "The driver has no setting \"Volume\""));
    // Without the usual rows much more is missing, so only the two messages of interest are asked
    // for.
    TestOwner bare(faulty);
    bare.State().model = 150;  // of none
    EXPECT_THAT(FindTableFaults(bare),
                testing::IsSupersetOf({"no row of the driver's models has this number",
                                       "FillOrder: isn't there, but every page needs it"}));
}

TEST_F(StandardSettingsTest, TheAreaFollowsPageSizeResolutionAndOrientation) {
    // 8 1/2 by 11 inches at 200 dots per inch: 8.5 * 200 = 1700 and 11 * 200 = 2200.
    EXPECT_EQ(driver["ImageWidth"].GetLong(), 1700);
    EXPECT_EQ(driver["ImageLength"].GetLong(), 2200);

    // YResolution follows without being set, and the width is counted anew: 8.5 * 300 = 2550 dots.
    driver["XResolution"].SetLong(0, 300);
    EXPECT_EQ(driver["YResolution"].GetRat(), SDKRatC(300));
    EXPECT_EQ(driver["ImageWidth"].GetLong(), 2550);

    // 450 dots at 300 per inch are 1 1/2 inches, and 2550 - 450 = 2100 dots remain for the width.
    driver["XPosition"].SetLong(0, 450);
    EXPECT_EQ(driver["XPositionInch"].GetRat(), SDKRatC(3, 2));
    EXPECT_EQ(driver["ImageWidth"].GetLong(), 2100) << "what is left beside the margin";

    // A new page size starts from the whole page: the margin is gone, and 14 inches at 300 give
    // 4200 dots.
    driver["PageSize"].SetAscii("Legal");
    EXPECT_EQ(driver["XPosition"].GetLong(), 0);
    EXPECT_EQ(driver["ImageLength"].GetLong(), 4200);

    // 6 lies a quarter turn from upright, so width and length change places: 2550 by 4200 becomes
    // 4200 by 2550.
    driver["TotalOrientation"].SetLong(0, 6);
    EXPECT_EQ(driver["PageOrientation"].GetValueText(), "Landscape");
    EXPECT_EQ(driver["ImageWidth"].GetLong(), 4200);
    EXPECT_EQ(driver["ImageLength"].GetLong(), 2550);
}

TEST_F(StandardSettingsTest, WhatHangsOnASettingComesBackWithIt) {
    const SDKRatC resolution = driver["YResolution"].GetRat();
    // Either resolution moves YResolution, as setting XResolution carries it along. Saving one tag
    // must therefore save what hangs on it too, or the 300 would stay behind.
    for (const int id : {tag::XResolution, tag::YResolution}) {
        driver.SaveTagValues(id);
        driver.GetTag(id).SetRat(0, 300);
        driver.RestoreTagValues(id);
        EXPECT_EQ(driver["YResolution"].GetRat(), resolution) << id;
    }
    // Only the page size is saved by name, yet the length has to return from the 14 inches of
    // Legal to 11.
    driver.SaveTagValues(tag::PageSize);
    driver["PageSize"].SetAscii("Legal");
    driver.RestoreTagValues(tag::PageSize);
    EXPECT_EQ(driver["ImageLengthInch"].GetRat(), SDKRatC(11));
}

TEST_F(StandardSettingsTest, OneSideHasItsOwnArea) {
    // "Window" is the key of the area settings: the 5 inches go into the cell for -1, and the cell
    // for 1 must still have the full 11.
    driver["Window"].SetLong(0, -1);
    driver["ImageLengthInch"].SetLong(0, 5);
    driver["Window"].SetLong(0, 1);
    EXPECT_EQ(driver["ImageLengthInch"].GetRat(), SDKRatC(11));
    EXPECT_EQ(driver["Window"].GetValueText(), "Front");
}

TEST_F(StandardSettingsTest, AnAreaThatIsTypedCanBeSeen) {
    SDKTagBaseC& top = driver["YPositionInch"];
    const SDKRatC end = driver.GetAreaMaximum(Vertical).maximum;
    top.SetValueText("2");
    EXPECT_EQ(top.GetRat(), SDKRatC(2));
    // Far beyond the end, the position is limited instead of refused, and stops one inch before
    // the end so that some area is left to see.
    top.SetValueText("2000");
    EXPECT_EQ(top.GetRat(), end - 1);
}

TEST_F(StandardSettingsTest, MeasuresAreShownInTheChosenUnit) {
    SDKTagBaseC& width = driver["ImageWidthInch"];
    EXPECT_EQ(width.GetValueText(), "8 1/2\"");
    driver["Units"].SetLong(0, UnitCentimetres);
    // The value stays in inches and only its text follows the unit: 12.7 / 2.54 = 5.
    width.SetValueText("12.7");
    EXPECT_EQ(width.GetRat(), SDKRatC(5));
    EXPECT_EQ(width.GetValueText(), "12.7cm");
    // In dots the setting in inches shows the same text as its counterpart in dots.
    driver["Units"].SetLong(0, UnitDots);
    EXPECT_EQ(width.GetValueText(), driver["ImageWidth"].GetValueText());
    EXPECT_FALSE(driver["SnapCoords"].IsEnabled());
}

TEST_F(StandardSettingsTest, OrientationsAreOneSettingSeenFromManySides) {
    // Eight total orientations share four feed orientations: 6 gives (6 - 1) % 4 + 1 = 2, the same
    // as 2 itself. Each total must also read back unchanged, though it is put together from
    // several settings.
    for (TagLong total = 1; total <= 8; ++total) {
        driver["TotalOrientation"].SetLong(0, total);
        EXPECT_EQ(driver["TotalOrientation"].GetLong(), total);
        EXPECT_EQ(driver["FeedOrientation"].GetLong(), (total - 1) % 4 + 1);
    }
}

TEST_F(StandardSettingsTest, ModeIsMadeOfItsParts) {
    // A mode is samples * 256 + bits: 257 is 1 and 1, 260 is 1 and 4, 264 is 1 and 8, and 776 is 3
    // * 256 + 8, as the parts below confirm.
    EXPECT_THAT(Offered("Mode"), ElementsAre(257, 260, 264, 776));
    driver["Mode"].SetLong(0, 776);
    EXPECT_EQ(driver["SamplesPerPixel"].GetLong(), 3);
    EXPECT_EQ(driver["BitsPerSample"].GetLong(), 8);
    EXPECT_EQ(driver["PhotoMetric"].GetLong(), 2);
    EXPECT_EQ(driver["Mode"].GetValueText(), "24-bit Color");
    EXPECT_THAT(Offered("Compression"), ElementsAre(1, 6));

    // The text of an offered item selects it, just as its number does.
    driver["Mode"].SetValueText("256-level Gray");
    EXPECT_EQ(driver["Mode"].GetLong(), 264);
    driver["ModeLimit"].SetLong(0, 0x00FF00FE);  // neither grey nor colour
    EXPECT_THAT(Offered("Mode"), ElementsAre(257));
    // Nobody has set 257: the 264 chosen above is no longer offered, so the mode reads as the one
    // that is left.
    EXPECT_EQ(driver["Mode"].GetValueText(), "Black and White");

    // The limit is lifted first, so that the dialog's flag alone must now bring the mode down to
    // 257.
    driver["ModeLimit"].SetLong(0, 0);
    driver.State().dialogRunning = true;
    driver.State().dialogFlags = DialogBitonalOnly;
    EXPECT_EQ(driver["Mode"].GetLong(), 257);
}

TEST_F(StandardSettingsTest, PalettesAreScannedInColour) {
    Capabilities& can = driver.State().capabilities;
    // The mode has to be in the list and the palette capabilities have to be there as well before
    // it can be chosen.
    can.modes.push_back(fixedPalette256From6);
    can.paletteModes = 1;
    can.paletteOutput = can.palette256 = can.colour2Bits = true;
    driver["Mode"].SetLong(0, fixedPalette256From6);
    EXPECT_EQ(driver["Mode"].GetLong(), fixedPalette256From6);
    EXPECT_EQ(driver["Mode"].GetValueText(), "6-Bit Color -> 8-Bit Palette");
    // The raw values tell how the page is scanned: 3 samples of 2 bits, 6 bits in all.
    EXPECT_EQ(driver["SamplesPerPixel"].GetLongRaw(), 3);
    EXPECT_EQ(driver["BitsPerSample"].GetLongRaw(), 2);
    // 6 bits make 64 colours, numbered 0 to 63. The last one is at full strength, and the entries
    // behind it are unused and 0.
    EXPECT_EQ(driver["ColorMap"].GetLong(63), 65535);
    EXPECT_EQ(driver["ColorMap"].GetLong(64), 0);

    // While the mark lives, the ordinary GetLong has to give the 3 scanned samples too, not just
    // GetLongRaw.
    ScanThreadMark scan(driver);
    EXPECT_EQ(driver["SamplesPerPixel"].GetLong(), 3);
}

TEST_F(StandardSettingsTest, AutomaticBrightnessIsOneOfItsValues) {
    SDKTagBaseC& brightness = driver["Brightness"];
    // Choosing "Auto" by its text turns on the separate switch, and Brightness itself then reads
    // -3.
    brightness.SetValueText("Auto");
    EXPECT_EQ(driver["BrightnessAuto"].GetLong(), 1);
    EXPECT_EQ(brightness.GetLong(), -3);
    // 0 ends the automatic and stands for the usual brightness, which is why 115 is read
    // afterwards and not 0.
    brightness.SetLong(0, 0);
    EXPECT_EQ(driver["BrightnessManual"].GetLong(), 115);
    EXPECT_EQ(brightness.GetValueText(), "115");

    driver.State().capabilities.brightnessAutoLimit = 0;  // the scanner can't choose it now
    brightness.SetLong(0, 200);
    // The word must still be understood without an exception, but has no effect: the 200 stays.
    brightness.SetValueText("Auto");
    EXPECT_EQ(brightness.GetLong(), 200);
}

TEST_F(StandardSettingsTest, BarcodeTypesAreKeptInOneSetting) {
    SDKTagBaseC& types = driver["BarType"];
    const int all = static_cast<int>(GetBarcodeTypes(driver.GetCapabilities()).size());
    // The list has room for one element more than there are barcode types.
    EXPECT_EQ(types.GetCount(), all + 1);

    driver["PatchcodeEnabled"].SetLong(0, 1);
    // Turning barcodes on is enough to have Barcode39 read 1; it isn't set itself.
    driver["BarcodeEnabled"].SetLong(0, 1);
    EXPECT_EQ(driver["Barcode39"].GetLong(), 1);
    // A type's own switch works on the shared list: 3, which belongs to Barcode39, must be gone
    // from BarType.
    driver["Barcode39"].SetLong(0, 0);
    EXPECT_FALSE(types.HasLongValue(3));
    // Takes the barcode types out of the list but must spare the patch code, which has a switch of
    // its own.
    driver["BarcodeEnabled"].SetLong(0, 0);
    EXPECT_TRUE(types.HasLongValue(patchcodeType));
    EXPECT_FALSE(types.HasLongValue(4));

    // The last kind is taken away, or stands twice in the list: the switch follows what it shows.
    driver["BarcodeEnabled"].SetLong(0, 1);
    // With every element at 0 no type is left to go by, and turning barcodes on must still bring
    // some back.
    types.ForEachElementSetLong(0);
    driver["BarcodeEnabled"].SetLong(0, 1);
    EXPECT_EQ(driver["BarcodeEnabled"].GetLong(), 1);
    types.SetLong(0, 3);
    // Every copy of a type has to go; if just the first were taken out, the switch would still
    // read 1.
    driver["BarcodeEnabled"].SetLong(0, 0);
    EXPECT_EQ(driver["BarcodeEnabled"].GetLong(), 0);
}

TEST_F(StandardSettingsTest, FiltersAreChosenInTheirDialog) {
    // No parameters are known yet, so turning filters on asks the dialog. It returns none, and the
    // switch falls back to 0.
    driver["FilterEnabled"].SetLong(0, 1);
    EXPECT_EQ(driver.dialogs, 1);
    EXPECT_EQ(driver["FilterEnabled"].GetLong(), 0) << "none chosen";

    driver.chosen.filters = std::string(60, 'f');
    driver["FilterEnabled"].SetLong(0, 1);
    EXPECT_EQ(driver["FilterEnabled"].GetLong(), 1);
    EXPECT_EQ(driver["FilterParameters"].GetAscii(), *driver.chosen.filters);
    // An active filter narrows another setting: 1 is the only compression still offered.
    EXPECT_THAT(Offered("Compression"), ElementsAre(1));

    driver["FilterEnabled"].SetLong(0, 0);
    // The parameters outlast switching off, so the count stays at 2 and no third dialog appears.
    driver["FilterEnabled"].SetLong(0, 1);
    EXPECT_EQ(driver.dialogs, 2) << "its parameters are known";
}

// A driver may mean something else by "Deskew".
TEST_F(StandardSettingsTest, OnlyTheKitsOwnFiltersChangePages) {
    // Lets the test change who the geometry filters belong to while the driver's setting stays at
    // 1.
    struct Other : TestOwner {
        using TestOwner::TestOwner;
        GeometryFilters GetGeometryFilters() const override { return filters; }
        GeometryFilters filters = GeometryFilters::InOwnDialogs;
    };
    static const Setting deskew[] = {{.name = "Deskew", .choice = choice::List({0, 1})}};
    Other other(deskew);
    other["Deskew"].SetLong(0, 1);
    // As long as the filters are the kit's, "Deskew" at 1 counts as an active filter that changes
    // the page's shape.
    EXPECT_TRUE(other.IsAnyFilterActive() && GetProcessing(other).ChangesShape());
    other.filters = GeometryFilters::OfDriver;
    EXPECT_FALSE(other.IsAnyFilterActive() || GetProcessing(other).ChangesShape());
    // An empty setup for the geometry part would turn off the kit's own filters; a setting that
    // belongs to the driver must not be touched.
    SetProcessing(other, {}, GeometryPart, 0);
    EXPECT_EQ(other["Deskew"].GetLong(), 1);
}

TEST_F(StandardSettingsTest, SettingsFilesKeepCompressionAndFilters) {
    // ResetTags comes between writing and reading, so what is found afterwards can only have come
    // from the file. file[key] gives an empty text for names that weren't written, which must not
    // count as a value.
    const auto saveAndLoad = [&] {
        std::map<std::string, std::string> file;
        driver.WriteTags([&](const std::string& key, const std::string& value) { file[key] = value; });
        driver.ResetTags(0);
        driver.ReadTags([&](const std::string& key) { return file[key]; });
    };
    driver["Compression"].SetLong(0, 4);
    saveAndLoad();
    EXPECT_EQ(driver["Compression"].GetLong(), 4);

    driver.chosen.filters = std::string(60, 'f');
    driver["FilterEnabled"].SetLong(0, 1);
    saveAndLoad();
    EXPECT_EQ(driver["FilterEnabled"].GetLong(), 1);
}

// What isn't offered at the moment is the user's choice all the same.
TEST_F(StandardSettingsTest, SettingsFilesKeepWhatHasToWait) {
    std::map<std::string, std::string> file;
    driver.State().capabilities.orientation = false;  // pages lie as they are scanned
    driver["PageOrientation"].SetLong(0, 2);
    // The chosen 2 is kept and only reads as 1 while the page can't be turned.
    driver.rotates = false;
    EXPECT_EQ(driver["PageOrientation"].GetLong(), 1);
    // Only colour is limited to 200. The 300 is set while the page isn't in colour, and shows as
    // 200 once there are 3 samples.
    driver.State().capabilities.xResolutions[ColourImage].maximum = 200;
    driver["XResolution"].SetLong(0, 300);
    driver["SamplesPerPixel"].SetLong(0, 3);
    EXPECT_EQ(driver["XResolution"].GetRat(), SDKRatC(200));
    // Written while both values are held back: the file has to get the 2 and the 300, not the 1
    // and the 200 that the settings show.
    driver.WriteTags([&](const std::string& key, const std::string& value) { file[key] = value; });
    driver.ResetTags(0);
    driver.ReadTags([&](const std::string& key) { return file[key]; });
    // With the obstacles gone, the loaded choices appear without being set again.
    driver.rotates = true;
    EXPECT_EQ(driver["PageOrientation"].GetLong(), 2);
    driver["SamplesPerPixel"].SetLong(0, 1);
    EXPECT_EQ(driver["XResolution"].GetRat(), SDKRatC(300));
}

TEST(SettingsChange, TakesBackWhatFollowedTheChange) {
    // Changing "Cropping" clears "Area" through afterChange, so there is a second change that
    // nobody asked for directly.
    static const Setting rows[] = {
        {.name = "Area", .choice = choice::Range(0, 100)},
        {.name = "Cropping", .choice = choice::List({0, 1}), .afterChange = [](SDKTagBaseC& tag) {
             tag.Other("Area").SetLong(0, 0);
         }}};
    TestOwner driver(rows);
    driver["Area"].SetLong(0, 70);
    {
        // Lives to the end of the block and then takes back all that was set meanwhile, including
        // the 0 in "Area" that came from the rule.
        const SettingsChange undone(driver);
        driver["Cropping"].SetLong(0, 1);
        EXPECT_EQ(driver["Area"].GetLong(), 0);
    }
    EXPECT_EQ(driver["Area"].GetLong(), 70);
}

TEST_F(StandardSettingsTest, NumbersOfMissingFeaturesAreNotGiven) {
    // 0 stands for a setting that the scanner has no use for, though its row is in the table and
    // can still be reached by name.
    EXPECT_EQ(driver["ManualFeed"].GetId(), 0);
    EXPECT_EQ(driver["Window"].GetId(), tag::Window);
    // The word is replaced as a whole, so the feeder gains manual feeding and loses what it could
    // do before; that is why "Window" has no number at the end.
    driver.State().capabilities.feederWord = feeder::ManualFeed | feeder::ManualAuto;
    EXPECT_EQ(driver["ManualFeed"].GetId(), tag::ManualFeed);
    EXPECT_THAT(Offered("ManualFeed"), ElementsAre(0, 3));
    // The argument is the place in the list and not the value: item 1 of 0 and 3 is the 3, shown
    // as "Auto".
    EXPECT_EQ(driver["ManualFeed"].GetChoiceText(1), "Auto");
    EXPECT_EQ(driver["Window"].GetId(), 0);
}

}  // namespace
