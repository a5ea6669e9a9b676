// The engine behind all settings, shown on a small table.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <thread>

#include "kit/module/text.h"
#include "kit/settings/rules.h"
#include "kit/settings/test_owner.h"
#include "kit/settings/variant.h"
#include "runtime/lw1.h"

using namespace choice;

namespace {

// "Twice" is a view of "Level" through this pair: storing 96 puts 48 into "Level", and reading
// gives 96 again.
TagLong FetchTwice(SDKTagBaseC& tag, int) {
    return 2 * tag.Other("Level").GetLong();
}
void StoreHalf(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("Level").SetLong(0, value / 2);
}
// Scan threads get this value instead of the plain one, 1100 for 100, which lets the scan test
// tell whose view it reads.
TagLong ForScanner(SDKTagBaseC& tag, int element) {
    return 1000 + tag.GetLong(element);
}

// Values count tenths of a percent: 35 is shown as " 3.5 %", with a comma where the language has
// one.
std::string Tenths(SDKTagBaseC&, TagLong value) {
    return Localised("%4.1f %%", {static_cast<double>(value) / 10});
}

// The count is global and outlives a single test, so whoever checks it sets it to 0 first.
int changes = 0;
void CountChange(SDKTagBaseC&) {
    ++changes;
}

// Ping and Pong follow each other.
template <SettingName other>
void Follow(SDKTagBaseC& tag) {
    // Storing 7 in "Ping" stores 7 in "Pong", whose own rule stores in "Ping" again. The engine
    // has to break this circle.
    tag.Other(other).SetLong(0, tag.GetCellLong());
}

// clang-format off
const Setting settings[] = {
    {.name = "Window"},
    {.name = "Paper", .choice = List({1, 2, 5}), .saved = true},
    {.id = 2001, .name = "Level", .keys = {"Window", "Paper"}, .choice = Range(0, 240, 16, 96)},
    {.name = "Twice", .choice = Range(0, 480), .fetch = FetchTwice, .store = StoreHalf, .viewOf = {"Level"}},
    {.id = 2002, .name = "Colour", .choice = List({100, 200, 300}, 200), .device = ForScanner,
     .texts = {{100, "Red"}, {200, "Green"}, {anyOther, "Blue"}}},
    {.name = "Switch", .choice = List({0, 1}, 1), .afterChange = CountChange},
    {.id = 2003, .name = "Option", .choice = Range(0, 9, 1, 5), .fallback = 3, .enabled = IsOn<"Switch">,
     .texts = {{8, "Most"}}},
    {.id = 2004, .name = "Step", .type = TypeRational, .choice = Range({1, 2}, 3, {1, 2}, 1)},
    {.id = 2005, .name = "Uneven", .choice = Range(0, 255, 16, 0)},
    {.id = 2006, .name = "Smooth", .choice = Range(0, 100, 0, 0)},
    {.id = 2007, .name = "Title", .type = TypeAscii, .choice = AnyText("Untitled")},
    {.id = 2008, .name = "Font", .type = TypeAscii, .choice = TextList({{"Normal"}, {"Bold", 1}})},
    {.id = 2009, .name = "Curve", .choice = Range(0, 255).Elements(3)},
    {.id = 2011, .name = "CurveOfOld", .choice = Range(0, 255), .fetch = FetchOther<"Curve">, .store = StoreOther<"Curve">},
    {.id = 2012, .name = "CurveInTable", .choice = Range(0, 255).Elements(3), .saved = false,
     .fetch = FetchOther<"Curve">, .store = StoreOther<"Curve">, .viewOf = {"Curve"}},
    {.id = 2010, .name = "Callback", .choice = Any(), .saved = false},
    {.name = "Last", .choice = Range(0, 9, 1, 5), .saved = true},
    {.name = "Share", .choice = Range(0, 200), .text = Tenths},
    {.name = "Ping", .choice = Any(0), .afterStore = Follow<"Pong">},
    {.name = "Pong", .choice = Any(0), .afterStore = Follow<"Ping">},
};
// clang-format on

struct SettingTest : testing::Test {
    // GoogleTest makes a new fixture for each test, so all of them start with the defaults of the
    // table.
    TestOwner driver{settings};
};

TEST_F(SettingTest, ValuesAreBroughtIntoTheChoiceWhenTheyAreRead) {
    // "Level" goes in steps of 16: 231 is nearer to 224, while 232 lies halfway to 240 and goes
    // up. "Colour" is a list, where 150 isn't rounded but gives way to the default 200. In
    // "Uneven" the maximum 255 counts although no step reaches it: 250 is 5 away from it and 10
    // from 240. "Smooth" has no steps, and "Callback" must hold more than 32 bits.
    const struct {
        const char* name;
        TagLong stored, read;
    } cases[] = {
        {"Level", 247, 240},  {"Level", 231, 224},  {"Level", 232, 240},
        {"Level", -5, 0},     {"Colour", 300, 300}, {"Colour", 150, 200},
        {"Uneven", 250, 255}, {"Smooth", 33, 33},   {"Callback", 0x7FFF12345678, 0x7FFF12345678},
    };
    for (const auto& [name, stored, read] : cases) {
        driver[name].SetLong(0, stored);
        EXPECT_EQ(driver[name].GetLong(), read) << name << ' ' << stored;
    }
    // 7/4 lies halfway between 3/2 and 2 and goes up. 9 is beyond the end and becomes 3.
    driver["Step"].SetRat(0, {7, 4});
    EXPECT_EQ(driver["Step"].GetRat(), SDKRatC(2));
    driver["Step"].SetLong(0, 9);
    EXPECT_EQ(driver["Step"].GetRat(), SDKRatC(3));
    // A text that isn't in the list reads as the default, too.
    driver["Font"].SetAscii("Italic");
    EXPECT_EQ(driver["Font"].GetAscii(), "Normal");
}

TEST_F(SettingTest, DisabledSettingsKeepTheirValueAndReadAsTheirFallback) {
    SDKTagBaseC& option = driver["Option"];
    option.SetLong(0, 8);
    driver["Switch"].SetLong(0, 0);
    // Both stores are ignored while "Switch" is off. "Least" isn't even among the texts, yet it
    // doesn't throw as it would for an enabled setting.
    option.SetLong(0, 1);
    option.SetValueText("Least");
    EXPECT_EQ(option.GetLong(), 3);
    // The choice shrinks to the fallback alone.
    EXPECT_EQ(option.GetChoice().GetCount(), 1);
    {
        // The stored 8 was there all the time. The mark shows it to this thread only, so the other
        // one still reads 3.
        const UnrestrictedSettings all(driver);
        EXPECT_EQ(option.GetLong(), 8);
        std::thread([&] { EXPECT_EQ(option.GetLong(), 3) << "in another thread"; }).join();
    }
    driver["Switch"].SetLong(0, 1);
    EXPECT_EQ(option.GetLong(), 8);
}

TEST_F(SettingTest, EachValueOfTheKeysHasItsOwnCell) {
    SDKTagBaseC& level = driver["Level"];
    for (TagLong paper : {1, 2, 5}) {
        driver["Paper"].SetLong(0, paper);
        for (TagLong side : {1, -1}) {
            driver["Window"].SetLong(0, side);
            // All six pairs of paper and side get a value: paper 5 has 96 in front and 80 on the
            // back, paper 1 has 32 and 16. A shared cell would show the value stored last.
            level.SetLong(0, 16 * (paper + (side > 0)));
        }
    }
    // "Paper" is still at 5 from the loop.
    driver["Window"].SetLong(0, -1);
    EXPECT_EQ(level.GetLong(), 80);
    driver["Paper"].SetLong(0, 1);
    EXPECT_EQ(level.GetLong(), 16);

    // The list of "Paper" has no 4, so there is no cell to read. It throws rather than showing
    // another paper's value.
    KeyValue unknown(driver["Paper"], 4);
    EXPECT_THROW(level.GetLong(), int);
}

TEST_F(SettingTest, BothSidesAreWrittenTogetherAndReadFromTheFront) {
    SDKTagBaseC& window = driver["Window"];
    SDKTagBaseC& level = driver["Level"];
    // "Window" starts at 0, which stands for both sides, so the 32 reaches the back as well.
    level.SetLong(0, 32);
    window.SetLong(0, -1);
    EXPECT_EQ(level.GetLong(), 32);
    level.SetLong(0, 48);
    // "Colour" has no cell for each side and can't be changed while the back alone is selected.
    // "Level" has "Window" among its keys and can.
    EXPECT_TRUE(driver["Colour"].IsReadOnly());
    EXPECT_FALSE(level.IsReadOnly());

    // The sides now differ, 32 in front and 48 on the back, and with 0 the front is what shows.
    window.SetLong(0, 0);
    EXPECT_EQ(level.GetLong(), 32);
    EXPECT_FALSE(driver["Colour"].IsReadOnly());
}

TEST_F(SettingTest, AViewOfATableIsAsLong) {
    // The elements are those of "Curve", so both counts have to agree.
    EXPECT_EQ(driver["CurveInTable"].GetCount(), 3);
}

TEST_F(SettingTest, SavedValuesComeBackInTurn) {
    SDKTagBaseC& level = driver["Level"];
    // Saved values pile up, here 16 and then 32 on top. Saving through "Twice" saves "Level", the
    // setting behind it.
    for (TagLong value : {16, 32}) {
        level.SetLong(0, value);
        driver["Twice"].SaveValues();  // a view saves what it shows
    }
    level.SetLong(0, 64);
    level.RestoreValues();
    EXPECT_EQ(level.GetLong(), 32);
    // The second restoring brings back 16, which "Twice" shows as 32. After that the pile is
    // empty, and both restoring and dropping throw.
    level.RestoreValues();
    EXPECT_EQ(driver["Twice"].GetLong(), 32);
    EXPECT_THROW(level.RestoreValues(), int);
    EXPECT_THROW(level.DropSavedValues(), int);
}

TEST_F(SettingTest, RulesThatSetEachOtherComeToAnEnd) {
    // Each direction is tried, since either setting may be the one that starts the circle.
    driver["Ping"].SetLong(0, 7);
    EXPECT_EQ(driver["Pong"].GetLong(), 7);
    driver["Pong"].SetLong(0, 8);
    EXPECT_EQ(driver["Ping"].GetLong(), 8);
}

TEST_F(SettingTest, ElementsOutsideTheValueAreRefused) {
    SDKTagBaseC& curve = driver["Curve"];
    // Elements are counted from 0, so 2 is the last. Unlike values, wrong elements and counts
    // aren't brought into range but throw.
    EXPECT_EQ(curve.GetCount(), 3);
    EXPECT_THROW(curve.GetLong(3), int);
    EXPECT_THROW(curve.SetLong(-1, 0), int);
    EXPECT_THROW(curve.SetCount(0), int);
    EXPECT_THROW(curve.SetCount(70000), int);
}

TEST_F(SettingTest, TextsOfValues) {
    // Letter case doesn't matter when a text is looked up.
    driver["Colour"].SetValueText("red");
    EXPECT_EQ(driver["Colour"].GetLong(), 100);
    EXPECT_EQ(driver["Colour"].GetValueText(), "Red");
    // The largest value is 300, which has no text of its own and takes the one for all others.
    EXPECT_EQ(driver["Colour"].GetChoiceText(RangeMaximum), "Blue");
    // An unknown text throws and leaves the stored value as it was.
    EXPECT_THROW(driver["Colour"].SetValueText("Pink"), int);
    EXPECT_EQ(driver["Colour"].GetLong(), 100);

    // The mask 0x0C picks bits 2 and 3. In 0x2D both are set, which reads as 3.
    driver["Callback"].SetLong(0, 0x2D);
    EXPECT_EQ(driver["Callback"].GetValueText(0, 0x0C), "3");
    // Of 5, binary 101, the two lower bits fit and give 0x04. The bits outside the mask, 0x21,
    // stay, which makes 0x25.
    driver["Callback"].SetValueText("5", 0x0C);  // only what fits the field
    EXPECT_EQ(driver["Callback"].GetLong(), 0x25);

    driver["Step"].SetValueText("5/2");
    EXPECT_EQ(driver["Step"].GetValueText(), "5/2");
    for (const char* text : {" 3.5 %", " 3,5 %", "3,5%"}) {  // as other languages write it
        // Going back to 0 makes sure that each text stores the 35 itself.
        driver["Share"].SetLong(0, 0);
        driver["Share"].SetValueText(text);
        EXPECT_EQ(driver["Share"].GetLong(), 35) << text;
    }
    driver["Title"].SetValueText("Annual report");
    EXPECT_EQ(driver["Title"].GetValueText(), "Annual report");
    // The count takes in the closing zero: 13 letters and 1.
    EXPECT_EQ(driver["Title"].GetCount(), 14);
    driver["Level"].SetValueText("48");
    EXPECT_EQ(driver["Level"].GetValueText(), "48");
}

TEST_F(SettingTest, SettingsFilesBringEverythingBack) {
    // A map plays the settings file. The reader answers nothing for a missing key, so that this
    // differs from an empty value.
    std::map<std::string, std::string> file;
    const auto write = [&](const std::string& key, const std::string& value) { file[key] = value; };
    const auto read = [&](const std::string& key) {
        return file.contains(key) ? std::optional(file[key]) : std::nullopt;
    };

    // The sides get different values, so that the file must keep a cell for each. "Window" goes
    // back to 0 before settings without sides are changed, since these are read-only for the back.
    driver["Window"].SetLong(0, 1);
    driver["Level"].SetLong(0, 16);
    driver["Window"].SetLong(0, -1);
    driver["Level"].SetLong(0, 32);
    driver["Window"].SetLong(0, 0);
    for (int i = 0; i < 3; ++i) driver["Curve"].SetLong(i, i + 1);
    driver["Step"].SetRat(0, {5, 2});
    driver["Title"].SetAscii("Annual report");
    driver.WriteTags(write);
    EXPECT_EQ(file["Curve.Length"], "3");
    EXPECT_EQ(file["Curve"], "1 2 3");
    // The values of the keys follow the name in the order of the row's keys: "Window" -1, then
    // "Paper" 1.
    EXPECT_EQ(file["Level(-1)(1)"], "32");
    EXPECT_EQ(file["Step"], "5/2");
    // Its row says that it isn't saved.
    EXPECT_FALSE(file.contains("Callback"));

    // Four kinds of damage: no number at all, a number too large for its type, a bad element among
    // good ones with too many behind them, and a negative length.
    file["Colour"] = "what?";
    file["Uneven"] = "99999999999999999999999";
    file["Curve"] = "1 x 9 8 7";
    file["Curve.Length"] = "-3";
    TestOwner other(settings);
    // The names come in the order of the rows. "Uneven" isn't among them: a number that is too
    // large counts as readable and ends at the maximum.
    EXPECT_THAT(other.ReadTags(read), testing::ElementsAre("Colour", "Curve"));
    EXPECT_EQ(other["Level"].GetLong(), 16);
    other["Window"].SetLong(0, -1);
    EXPECT_EQ(other["Level"].GetLong(), 32);
    EXPECT_EQ(other["Step"].GetRat(), SDKRatC(5, 2));
    EXPECT_EQ(other["Title"].GetAscii(), "Annual report");
    // What couldn't be read keeps its default. In "Curve" this holds for the single element: the x
    // leaves 0, and the 9 behind it still arrives.
    EXPECT_EQ(other["Colour"].GetLong(), 200);
    EXPECT_EQ(other["Uneven"].GetLong(), 255) << "the most that there is";
    EXPECT_EQ(other["Curve"].GetLong(1), 0);
    EXPECT_EQ(other["Curve"].GetLong(2), 9);
}

TEST_F(SettingTest, OneThatFailsDoesntKeepOthersOutOfSettingsFiles) {
    std::map<std::string, std::string> file;
    // This row isn't declared a view, so it takes a count of its own. Fetching its fourth element
    // from "Curve" then fails.
    driver["CurveOfOld"].SetCount(9);  // the curve has three
    driver.WriteTags([&](const std::string& key, const std::string& value) { file[key] = value; });
    // The failing setting leaves no entry behind, while "Last", further down the table, is written
    // with its default.
    EXPECT_FALSE(file.contains("CurveOfOld"));
    EXPECT_EQ(file["Last"], "5");

    file = {{"CurveOfOld.Length", "9"}, {"CurveOfOld", "1 2 3 4 5 6 7 8 9"}, {"Last", "6"}};
    const auto read = [&](const std::string& key) {
        return file.contains(key) ? std::optional(file[key]) : std::nullopt;
    };
    // Reading fails in the same way at the fourth element. The setting is reported, and the loop
    // goes on to "Last".
    EXPECT_THAT(driver.ReadTags(read), testing::ElementsAre("CurveOfOld"));
    EXPECT_EQ(driver["Last"].GetLong(), 6);
}

TEST_F(SettingTest, AScanKeepsTheSettingsThatItStartedWith) {
    driver["Colour"].SetLong(0, 100);
    driver["Title"].SetAscii("Before");
    // This leaves one saved set with the dialog's thread, for the check below that the scan can't
    // take it.
    driver["Title"].SaveValues();
    // The copy has to be complete before the threads start.
    driver.BeginScanCopy();
    const auto read = [&] {
        // Without the mark, the thread would read the values that the loop below keeps changing.
        ScanThreadMark mark(driver);
        for (int i = 0; i < 2000; ++i) {
            EXPECT_EQ(driver["Colour"].GetLong(), 1100);  // what the scanner is told
            EXPECT_EQ(driver["Title"].GetAscii(), "Before");
            EXPECT_EQ(driver["Level"].GetLong(), 96);
        }
    };
    std::thread stage(read);
    std::thread scan([&] {
        read();
        // The mark inside read() has ended with it, so the thread needs another.
        ScanThreadMark mark(driver);
        // This goes into the scan's copy: after the scan, "Option" still has its 5.
        driver["Option"].SetLong(0, 1);
        EXPECT_THROW(driver["Title"].RestoreValues(), int);  // saved by the dialog
    });
    // Many rounds make it likely that stores and reads overlap in time.
    for (int i = 0; i < 2000; ++i) {
        driver["Colour"].SetLong(0, 300);
        driver["Title"].SetAscii("After");
        driver["Level"].SetLong(0, 16);
    }
    // The copies may only be given up when no scan thread can read them any more.
    stage.join();
    scan.join();
    driver.EndScanCopy();
    // This thread has no mark and gets the plain 300, not 1300.
    EXPECT_EQ(driver["Colour"].GetLong(), 300);
    EXPECT_EQ(driver["Option"].GetLong(), 5);
}

TEST_F(SettingTest, ChangesAreToldOnce) {
    changes = 0;
    SDKTagBaseC& tag = driver["Switch"];
    // The default is 1 already, and storing the same value is no change.
    tag.SetLong(0, 1);
    EXPECT_EQ(changes, 0);
    driver.SaveTagValues(0);
    tag.SetLong(0, 0);
    EXPECT_EQ(changes, 1);
    // Restoring sets the values twice, around the rules that follow a change, but the change may
    // be told only once.
    driver.RestoreTagValues(0);
    EXPECT_EQ(changes, 2);
    // The restored value is the default, so resetting changes nothing.
    driver.ResetTags(0);
    EXPECT_EQ(changes, 2);
}

// A dialog that was open while the scanner was started anew can still be cancelled.
TEST_F(SettingTest, SavedValuesOutliveANewStart) {
    driver["Colour"].SetLong(0, 300);
    driver.SaveTagValues(0);
    // Init sets the settings up anew, as a new start does, and must leave the saved values alone.
    for (SDKTagBaseC& tag : driver.Tags()) tag.Init();
    driver.ResetTags(0);
    driver.State().capabilities.feederWord = feeder::Feeder;  // the next scanner has one side only
    // With another number of sides "Level" gets other cells than those that were saved.
    driver["Level"].Init();
    driver["Level"].SetLong(0, 32);
    driver.RestoreTagValues(0);
    EXPECT_EQ(driver["Colour"].GetLong(), 300);
    // The saved 96 no longer fits these cells, so the 32 stays. The other settings come back as
    // usual.
    EXPECT_EQ(driver["Level"].GetLong(), 32);
    // The saved set is used up, although not all of it could be put back.
    EXPECT_THROW(driver.RestoreTagValues(0), int);
}

TEST(Measure, TravelsAsTheNearestFraction) {
    // Neither part of the fraction may exceed 0xFFFF. 1/100000 is too small and becomes the
    // smallest fraction there is, 100000 is too large and becomes the largest. The sign stays with
    // the numerator.
    const struct {
        SDKRatC value, nearest;
    } cases[] = {
        {{17, 2}, {17, 2}},         {{826772, 100000}, {37676, 4557}},  // 21 cm
        {{1, 100000}, {1, 0xFFFF}}, {{100000, 1}, {0xFFFF, 1}},        {{-100001, 100000}, {-0xFFFF, 0xFFFE}},
    };
    for (const auto& [value, nearest] : cases) EXPECT_EQ(value.Within(0xFFFF), nearest) << ToText(value);
    // Packing loses so little that the text still has all five decimals.
    EXPECT_EQ(SDKFormatMeasure(UnpackRatio(PackRatio({826772, 100000})), UnitInches), "8.26772\"");
}

TEST(Choice, Items) {
    const SDKChoiceBaseC steps = Range(0, 100, 5, 0);
    // Both ends count: 100 / 5 + 1 = 21.
    EXPECT_EQ(steps.GetCount(), 21);
    EXPECT_EQ(steps.GetLongItem(RangeMaximum), 100);
    EXPECT_EQ(steps.GetLongItem(RangeStep), 5);
    // A range without steps still has numbered items, and 600 lies halfway.
    EXPECT_EQ(Range(0, 1, 0, 0).GetRatItem(600), SDKRatC(1, 2));
    // The items are 1/2, 1 and 3/2. As a whole number, 3/2 loses its fraction and gives 1.
    EXPECT_EQ(Range({1, 2}, 3, {1, 2}, 1).GetLongItem(2), 1);
    // A list has no step, and its last item here is 1.
    EXPECT_THROW(List({1, 2}).GetLongItem(RangeStep), int);
    EXPECT_THROW(List({1, 2}).GetLongItem(2), int);
}

TEST(Measure, TextsOfInches) {
    // Numbers without a unit are inches here, and "pi" counts dots at the 300 per inch given
    // below: 600 / 300 = 2. An unknown unit as in "8 x" is passed over, a number that is too long
    // ends at 200000000, and a zero below the line is ignored. Decimals after the sixth are cut
    // off, not rounded.
    const struct {
        const char* text;
        SDKRatC inches;
    } cases[] = {
        {"8 1/2\"", {17, 2}}, {"8.5in", {17, 2}},
        {"2.54cm", 1},        {"25,4 mm", 1},
        {" 72 pt", 1},        {"600pi", 2},
        {"8 x", 8},           {"999999999999999999999", 200000000},
        {"1/0", 1},           {"0.1234567899in", {123456, 1000000}},
    };
    for (const auto& [text, inches] : cases) EXPECT_EQ(SDKRatC::Parse(text, UnitInches, 300), inches) << text;
    // After a whole number and a blank, a second number must be part of a fraction.
    EXPECT_THROW(SDKRatC::Parse("8 1", UnitInches, 300), int);

    // Halves and thirds below one are written as fractions, while 4/3 turns into decimals.
    EXPECT_EQ(SDKFormatMeasure({17, 2}, UnitInches), "8 1/2\"");
    EXPECT_EQ(SDKFormatMeasure({1, 3}, UnitInches), "1/3\"");
    EXPECT_EQ(SDKFormatMeasure({4, 3}, UnitInches), "1.33333\"");
    EXPECT_EQ(SDKFormatMeasure(1, UnitCentimetres), "2.54cm");
    EXPECT_THROW(SDKFormatMeasure(1, UnitDots), int);
    // The language holds beyond this test, so it is put back at the end.
    const LANGID before = LW1_GetLanguageId(), german = 0x0407;
    LW1_SetLanguageId(german);
    EXPECT_EQ(SDKFormatMeasure(1, UnitCentimetres), "2,54cm");
    LW1_SetLanguageId(before);
}

// ---- Tables of other drivers

TEST(Vary, TakesWhatIsntNamedFromTheOtherTable) {
    // clang-format off
    static const Setting changes[] = {
        {.name = "Colour", .choice = List({100, 200})},
        {.name = "Shade", .choice = List({7, 8})},
        {.name = "Level", .keys = {""}},
    };
    // clang-format on
    static const std::vector<Setting> rows = Vary(settings, changes, {"Title", "Ping", "Pong"});
    TestOwner driver(rows);
    // The changed row names only its choice, so number and texts come from the other table. The
    // new list names no default and starts with 100, "Red".
    EXPECT_EQ(driver["Colour"].GetId(), 2002);
    EXPECT_EQ(driver["Colour"].GetValueText(), "Red");
    EXPECT_EQ(driver["Colour"].GetChoice().GetCount(), 2);
    // A name that the other table lacks is added at the end.
    EXPECT_EQ(std::string(rows.back().name), "Shade");
    driver["Level"].SetLong(0, 48);
    driver["Paper"].SetLong(0, 2);
    EXPECT_EQ(driver["Level"].GetLong(), 48);  // no longer one for each paper

    // Dropped settings can still be found by name, so that rules which use them don't fail. They
    // take what is stored without keeping it: "Title" adds no text here, and the other two add up
    // to 0.
    SDKTagBaseC& title = driver["Title"];  // silent
    title.SetAscii("Annual report");
    driver["Ping"].SetLong(0, 7);
    EXPECT_EQ(title.GetAscii() + std::to_string(driver["Ping"].GetLong() + driver["Pong"].GetLong()), "0");
    EXPECT_EQ(driver.FindTag(2007), nullptr);
    EXPECT_FALSE(title.IsVisible() || title.IsSaved());

    static const Setting next[] = {{.name = "Volume", .choice = Any(1)}, {.name = "Title"}};
    static const std::vector<Setting> nextRows = Vary(rows, next);
    // "Title" goes back to its old place, and only "Volume" is new at the end.
    EXPECT_EQ(std::string(nextRows.back().name), "Volume");
    TestOwner another(nextRows);
    EXPECT_EQ(another["Title"].GetAscii(), "Untitled") << "whoever names a silent setting has it again";
}

TEST(InOrder, CompletesTheDriversRowsFromThePool) {
    constexpr const char* order[] = {"Paper", "Title", "Colour"};
    static const Setting own[] = {{.name = "Shade", .choice = List({7, 8})},
                                  {.name = "Colour", .choice = List({300})},
                                  {.name = "Title", .isSilent = true}};
    // Names in the order come first, each from the driver's own row, completed by the pool.
    // "Shade" isn't in the order and follows behind.
    const std::vector<Setting> rows = InOrder(order, {own}, settings);
    const auto nameOf = [](const Setting& row) { return std::string(row.name); };
    std::vector<std::string> names;
    std::ranges::transform(rows, std::back_inserter(names), nameOf);
    ASSERT_THAT(names, testing::ElementsAre("Paper", "Title", "Colour", "Shade"));
    EXPECT_TRUE(rows[0].choice);
    // The driver's row silences "Title", and the pool's row doesn't bring it back.
    EXPECT_TRUE(rows[1].isSilent);
    // The number comes from the pool, the choice with its single 300 from the driver.
    EXPECT_EQ(rows[2].id, 2002);
    TestOwner driver(rows);
    EXPECT_EQ(driver["Colour"].GetLong(), 300);
    // The text ends with the file that holds the order, which is this one.
    EXPECT_THAT(driver.DescribeMissing("Level"), testing::EndsWith("setting_test.cpp"));
}

}  // namespace
