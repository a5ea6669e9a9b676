// The driver's settings and dialogs, without a scanner: this program is the driver.
#include <gmock/gmock.h>

#include "drivers/ruvudaz/settings.h"
#include "kit/driver/testing/dialog_user.h"
#include "kit/settings/table_faults.h"
#include "platform/dialogs/dialog_faults.h"
#include "platform/window/testing.h"
#include "platform/window/window.h"
#include "sim/simulator.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Used both to register the simulated scanner and as the driver's Connection setting. The two must
// be the same for the driver to reach it.
constexpr char plainScanner[] = "SCSI 3";

// Plays the application for one driver at a time. Start builds a driver for a model and a
// connection, the small helpers read and write its tags by name, and Open works its setup dialog.
// Tests may call Start again at any point to change the model or to see what outlives a driver.
class Settings : public testing::Test, public DialogUser {
  protected:
    // Runs once, before the first test. The scanner has no imprinter, and tests that connect to it
    // count on that and on its serial number.
    static void SetUpTestSuite() {
        sim::AddScanner("Plain", {{"Connection", plainScanner},
                                  {"Profile", "kestrel"},
                                  {"Product", "TK-37"},
                                  {"Imprinter", "0"},
                                  {"SerialNumber", "370815"}});
    }
    void SetUp() override { Start("TK-37"); }
    void TearDown() override { Stop(); }

    // Without a connection the driver acts as if everything were there.
    void Start(const char* model, const char* connection = "None") {
        // The old driver is closed and destroyed first, because it still points to the block that
        // is cleared below.
        Stop();
        // Written before CreateDriver, so that the new driver finds its model and connection when
        // it opens.
        WriteDriverSetting("Model", std::string("Ruvudaz ") + model);
        WriteDriverSetting("Connection", connection);
        WriteDriverSetting("DefaultPageSize", "");
        block = {};
        driver = CreateDriver();
        // Driver and block point to each other, and both links are made before OnOpen, the first
        // call into the driver.
        driver->block = &block;
        block.driver = driver.get();
        driver->OnOpen();
        driver->OnStart();
    }
    void Stop() {
        // There is no driver yet when SetUp calls Start for the first time. Otherwise OnClose has
        // to come before the object is destroyed.
        if (driver) driver->OnClose();
        driver.reset();
    }

    SDKTagBaseC& Tag(std::string_view name) { return driver->GetTagByName(name); }
    TagLong Get(std::string_view name) { return Tag(name).GetLong(); }
    // Writes the first cell; tags with more cells, such as GammaData, are written through Tag
    // directly.
    void Set(std::string_view name, TagLong value) { Tag(name).SetLong(0, value); }
    void SetText(std::string_view name, const char* text) { Tag(name).SetValueText(text); }
    // For tags that offer a list. A tag that offers a range is read with Limits instead.
    std::vector<TagLong> Choices(std::string_view name) {
        const SDKChoiceBaseC choice = Tag(name).GetChoice();
        std::vector<TagLong> items;
        for (int item = 0; item < choice.GetCount(); ++item) items.push_back(choice.GetLongItem(item));
        return items;
    }
    // For tags whose choice is a range: its ends stand at the fixed places RangeMinimum and
    // RangeMaximum.
    std::pair<TagLong, TagLong> Limits(std::string_view name) {
        const SDKChoiceBaseC choice = Tag(name).GetChoice();
        return {choice.GetLongItem(RangeMinimum), choice.GetLongItem(RangeMaximum)};
    }

    // ---- Dialogs

    // Opens the scanner's settings and leaves them with OK, unless `use` has closed them.
    int Open(std::function<void(HWND)> use) {
        // Set up before ShowSetupDialog, which comes back only when the dialog is closed. After a
        // click on Cancel within `use` the dialog is no longer visible, and OK is not clicked.
        user.onDialog([=](HWND dialog) {
            use(dialog);
            if (IsWindowVisible(dialog)) Click(dialog, IDOK);
        });
        return driver->ShowSetupDialog(0, 0);
    }
    // Declared before the driver and so destroyed after it, as the driver holds a pointer to it.
    SDKHandleBlock block;
    std::unique_ptr<SDKDriverBaseC> driver;
};

// Numbers of controls
enum Setup {
    ScanFrom = 1300,
    PageSize = 1301,
    ImageType = 1303,
    SetUpProcessing = 1304,
    Resolution = 1305,
    Imprinter = 1321,
    Profiles = 1324,
    AdvancedThreshold = 1317,
    Defaults = 1325
};
enum Processing { QuickSet = 1470, Method = 1471 };

// ---- What depends on what

TEST_F(Settings, OfOneModelNeverHarmAnother) {
    for (const char* model : {"TK-37", "TK-38"}) {
        Start(model);
        for (const bool inDialog : {false, true}) {
            // The middle mode is 776 outside a dialog and 264 inside one, so that both are tried
            // without another round.
            for (const TagLong mode : {257, inDialog ? 264 : 776, 1025}) {
                driver->State().dialogRunning = inDialog;
                for (SDKTagBaseC& tag : driver->Tags()) {
                    const std::string_view name = tag.GetName();
                    if (name == "YieldProc" || name == "PreviewCallback")
                        continue;  // functions of the application
                    SCOPED_TRACE(testing::Message() << model << " " << mode << " " << name);
                    // Set anew for each tag, because the stores tried on the tag before may have
                    // changed the mode. The choice is read after it, since what a tag offers can
                    // depend on the mode.
                    Set("UIMode", mode);
                    const SDKChoiceBaseC choice = tag.GetChoice();
                    // Tries one store. Either the driver takes it, and the tag then holds a value
                    // that its choice leaves as it is, or it throws a negative int. Anything else
                    // thrown ends the test as a failure.
                    const auto check = [&](auto store) {
                        try {
                            store();
                            // Read again, as the store itself may have changed what the tag
                            // offers.
                            const SDKChoiceBaseC now = tag.GetChoice();
                            EXPECT_EQ(now.Snap(tag.GetLong()),
                                      tag.GetType() == TypeLong ? tag.GetLong() : now.Snap(TagLong{1}));
                            EXPECT_EQ(now.Snap(tag.GetRat()),
                                      tag.GetType() == TypeRational ? tag.GetRat() : now.Snap(SDKRatC(1)));
                            tag.GetValueText();
                        } catch (int code) {
                            EXPECT_LT(code, 0);
                        }
                    };
                    // Tries a sample of long lists: 40 items go in steps of 5, which makes 8
                    // stores. For fewer than 8 items count / 8 is 0, and std::max makes it 1, or
                    // the loop would never end.
                    for (int item = 0, count = choice.GetCount(); item < count;
                         item += std::max(count / 8, 1))
                        check([&] { tag.SetValueText(tag.GetChoiceText(choice, item)); });
                    for (const TagLong value :
                         {TagLong{-1}, TagLong{0}, TagLong{99999}, TagLong{INT32_MAX}, TagLong{INT32_MIN}})
                        check([&] { tag.SetLong(0, value); });
                    // A cell number far beyond the end of a tag.
                    check([&] { tag.SetLong(100000, 1); });
                    // A fraction with 0 below the line.
                    check([&] { tag.SetRat(0, {1, 0}); });
                    // The second text would read and write through missing arguments if it were
                    // ever used as a printf format; the third is 5000 characters long.
                    for (const std::string& text :
                         {std::string(), std::string("%s%n"), std::string(5000, '9')})
                        check([&] { tag.SetValueText(text); });
                    // Clears the odd values before the next tag is tried, except where the choice
                    // says that the tag keeps its value.
                    if (!choice.KeepsValue()) tag.ResetAllCells();
                }
                driver->ResetTags(0);
            }
        }
        // The last round leaves it true, and the next Start or Stop closes this driver with no
        // dialog open.
        driver->State().dialogRunning = false;
    }
}

TEST_F(Settings, AreSoundRows) {
    for (const char* model : {"TK-37", "TK-38"}) {
        Start(model);
        EXPECT_THAT(FindTableFaults(*driver), IsEmpty()) << model;
    }
}

TEST_F(Settings, FollowTheScanType) {
    EXPECT_THAT(Choices("UIScanType"), ElementsAre(0, 2, 3, 4));
    // Pairs of UIScanType and the ScanType it stands for. The numbers differ: 2 in the dialog is
    // scan type 3, and 3 is 6.
    constexpr TagLong scanTypes[][2] = {{2, 3}, {3, 6}, {4, 4}, {0, 0}};
    for (const auto& [chosen, scanType] : scanTypes) {
        Set("UIScanType", chosen);
        EXPECT_EQ(Get("ScanType"), scanType);
    }
    Start("TK-38");
    EXPECT_THAT(Choices("UIScanType"), ElementsAre(0, 1, 2, 3, 4));
    EXPECT_TRUE(Tag("OverscanEnable").IsEnabled());
    SetText("PageSize", "Legal - 8.5 x 14 in");
    Set("XResolution", 100);
    // 14 inches at 100 dots per inch.
    EXPECT_EQ(Get("ImageLength"), 1400);
    Set("UIScanType", 1);
    EXPECT_EQ(Get("ScanType"), 2);
    // In 1200ths of an inch, whatever the resolution is: 14032 * 100 / 1200 is 1169.3, which gives
    // the 1169 lines below.
    EXPECT_EQ(Get("MaxLengthDots"), 14032);
    EXPECT_EQ(Get("ImageLength"), 1169) << "as much as the glass holds";
    // These three work only with paper from the feeder.
    for (const char* name : {"Cropping", "OverscanEnable", "DetectPageLength"})
        EXPECT_FALSE(Tag(name).IsEnabled()) << name;
}

TEST_F(Settings, KeepTheWholePageWhileTheGlassShowsLess) {
    Start("TK-38");
    // Each change is made while the glass is chosen, and none is undone, so the later ones work on
    // the Legal page that the first has set.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"page size", [&] { SetText("PageSize", "Legal - 8.5 x 14 in"); }},
        {"resolution", [&] { Set("XResolution", 100); }},
        {"area, as an application has read it",
         [&] {
             // Writes back just what was read, which for Legal on the glass is 1169 lines and not
             // 1400. The driver must not take that for a wish of the user, or the page would stay
             // short in the feeder.
             Set("YPosition", Get("YPosition"));
             Set("ImageLength", Get("ImageLength"));
         }},
    };
    for (const auto& [what, change] : changes) {
        Set("ScanType", 2);
        change();
        Set("ScanType", 3);
        EXPECT_EQ(Tag("ImageLengthInch").GetRat(), SDKRatC(14)) << what;
    }
    Set("ScanType", 2);
    // 900 is not what the glass shows by itself, so it counts as chosen and stays when the feeder
    // is used again.
    Set("ImageLength", 900);
    Set("ScanType", 3);
    EXPECT_EQ(Get("ImageLength"), 900) << "the user's own";
}

TEST_F(Settings, KeepAnAreaThatWasChosenOnTheGlassAsLongAsItIs) {
    // Tried with a page longer than the glass and with the last entry of the page size list, since
    // the length must not spring back to either.
    Start("TK-38");
    for (const std::string& size :
         {std::string("Legal - 8.5 x 14 in"), Tag("PageSize").GetChoice().GetTextItems()->back().text}) {
        Set("ScanType", 2);
        SetText("PageSize", size.c_str());
        Set("XResolution", 100);
        // 969 + 200 is 1169, so the area ends exactly where the glass does. Moving it up to 0
        // makes room below, and the length must not grow into it.
        Set("YPosition", 969);
        Set("ImageLength", 200);  // to the end of the glass
        Set("YPosition", 0);
        EXPECT_EQ(Get("ImageLength"), 200) << size << ", moved";
        // 8.27 by 11.69 inches at 100 dots per inch. The length equals what the glass leaves of a
        // Legal page, but here it replaces 200 and so is a choice, which the feeder must keep at
        // 1169.
        Set("ImageWidth", 827);
        Set("ImageLength", 1169);
        Set("ScanType", 3);
        EXPECT_EQ(Get("ImageLength"), 1169) << size << ", A4 in numbers";
    }
}

// Also those whose default follows a setting that is reset behind them.
TEST_F(Settings, GoBackToTheirDefaultsAtOnce) {
    const TagLong backing = Get("Backing");
    Set("OverscanEnable", 1);
    // Without a change here the last check would prove nothing.
    ASSERT_NE(Get("Backing"), backing);
    driver->ResetTags(0);
    EXPECT_EQ(Get("Backing"), backing);
}

TEST_F(Settings, MakeTheWidestAreaWholeBytes) {
    Set("ColorDropout", 1);
    Set("CroppingArgument", 0);
    // The width is in 1200ths of an inch. At 300 dots per inch 10624 is 2656 pixels, exactly 332
    // bytes of one-bit pixels. At 200 it would be 1770.7 pixels, which is cut to 1768, or 221
    // bytes, and that is 10608.
    for (const auto& [resolution, width] : {std::pair(300, 10624), {200, 10608}}) {
        Set("XResolution", resolution);
        EXPECT_EQ(Get("MaxWidthDots"), width) << resolution;
    }
    // In color each pixel takes whole bytes, so nothing has to be cut off at 200 dots per inch
    // either.
    Set("Mode", 776);
    EXPECT_EQ(Get("MaxWidthDots"), 10624);
}

TEST_F(Settings, CropOnTheLargestPage) {
    ASSERT_TRUE(Tag("Cropping").IsEnabled());  // leveret.dll is there
    SetText("PageSize", "A4 - 210 x 297 mm");
    Set("Cropping", 1);
    // Cropping takes over the page size and locks it, and it switches on the settings checked
    // below. The chosen A4 is not lost, only hidden.
    EXPECT_EQ(Tag("PageSize").GetAscii(), "Scanner's Maximum");
    EXPECT_TRUE(Tag("PageSize").IsReadOnly());
    EXPECT_EQ(Get("FilterDeskew"), 1);
    EXPECT_EQ(Get("BlackBorderRemoval"), 1);
    EXPECT_EQ(Get("DetectPageLength"), 1);
    EXPECT_THAT(Choices("Backing"), ElementsAre(3));
    Set("Backing", 3);  // by a click on what can't be changed now
    EXPECT_FALSE(Tag("OverscanEnable").IsEnabled());
    // Everything that cropping has forced goes back: the page size to the user's own, the others
    // to what they were before.
    Set("Cropping", 0);
    EXPECT_EQ(Tag("PageSize").GetAscii(), "A4 - 210 x 297 mm");
    EXPECT_EQ(Get("FilterDeskew"), 0);
    EXPECT_EQ(Get("Backing"), 0);
}

TEST_F(Settings, CompressWithJpegWhatTheScannerCan) {
    EXPECT_FALSE(Tag("Compression").GetChoice().Offers(6)) << "not without a scanner";
    Start("TK-37", plainScanner);
    enum { ScanArea = 1320, JpegQuality = 1322 };
    // Sets a mode and cropping, then compares the tag with the dialog: the quality control is
    // enabled just when JPEG is offered, and the scan area just when nothing is cropped. Open
    // leaves with OK, which stores the dialog's values, so both settings are set again in each
    // call.
    const auto check = [&](TagLong mode, bool crops, bool offersJpeg) {
        Set("Mode", mode);
        Set("Cropping", crops);
        EXPECT_EQ(Tag("Compression").GetChoice().Offers(6), offersJpeg);
        Open([&](HWND dialog) {
            EXPECT_EQ(IsWindowEnabled(Inner(dialog, JpegQuality)), offersJpeg);
            EXPECT_EQ(IsWindowEnabled(Inner(dialog, ScanArea)), !crops);
        });
    };
    // JPEG needs both: a mode other than 257, and no cropping.
    check(257, false, false);
    check(776, false, true);
    check(776, true, false);
}

TEST_F(Settings, OfferToneCurvesByImageType) {
    EXPECT_THAT(Choices("Gamma"), ElementsAre(0, 1, 2, 3, 4));
    Set("Mode", 776);
    // The default mode offers all five curves and color only the last two, so the value has to
    // move to one that is still offered, here Custom.
    EXPECT_THAT(Choices("Gamma"), ElementsAre(3, 4));
    EXPECT_EQ(Tag("Gamma").GetValueText(), "Custom");
    // The value is in tenths and is cut, not rounded: 1.65 gives 16. A comma works as a point, and
    // 12 is held to the upper limit of 100, which is 10.0. Text that is no number, or far too
    // large, leaves the value before it, so the last two rows depend on "3." having set 30.
    const struct {
        const char* text;
        TagLong gamma;
    } cases[] = {{"1.65", 16}, {"2", 20},  {".5", 5},    {"12", 100},
                 {"1,8", 18},  {"3.", 30}, {"much", 30}, {"99999999999999999999999999999999999999999", 30}};
    for (const auto& [text, gamma] : cases) {
        SetText("CustomGammaUI", text);
        EXPECT_EQ(Get("CustomGamma"), gamma) << text;
    }
    EXPECT_EQ(Tag("CustomGammaUI").GetValueText(), "3.0");

    // Window -1 turns to the back, which has its own curve: 80 written there must leave the 70 of
    // the front alone.
    Tag("GammaData").SetLong(7, 70);
    Set("Window", -1);
    Tag("GammaData").SetLong(7, 80);
    EXPECT_EQ(Tag("GammaDataFront").GetLong(7), 70);
    EXPECT_EQ(Tag("GammaData").GetLong(7), 80);
}

TEST_F(Settings, GiveDoubleFeedDetectionItsDefaults) {
    // A sum checks two tags at once: 2 says that both are on, and the 0 below that both are at 0.
    EXPECT_EQ(Get("DFDetectThicknessEnable") + Get("DFDetectLengthEnable"), 2);
    EXPECT_EQ(Get("DFDetectAction") + Get("DFDetectPaperLength"), 0);
    Set("DFDetectEnable", 1);
    Set("DFDetectLengthEnable", 0);
    EXPECT_FALSE(Tag("DFDetectPaperLength").IsEnabled());
}

TEST_F(Settings, ComeAndGoWithWhatTheScannerHas) {
    constexpr int dtcSelection = 1440, imprint = 1411;
    // There is no scanner here, so the driver shows the tags of every part. The same two numbers
    // are looked up again below.
    EXPECT_TRUE(driver->FindTag(dtcSelection));
    EXPECT_TRUE(driver->FindTag(imprint));

    constexpr int sendDiagnostic = 0x1D;
    // Given before Start, so that the answer is in place when the driver opens the scanner.
    sim::FindScanner("Plain")->AnswerWith(sendDiagnostic, {5, 0x24, 0});  // it knows no date of first use
    Start("TK-37", plainScanner);
    EXPECT_EQ(Tag("FirstReadDate").GetValueText(), "<Not Available>");
    // A tag that the scanner has no use for can't be found by its number, and FindTag gives null.
    // By name the tests still reach it, and it then offers only 0.
    EXPECT_EQ(driver->FindTag(dtcSelection), nullptr);
    EXPECT_EQ(driver->FindTag(imprint), nullptr);
    EXPECT_THAT(Choices("DTCSelection"), ElementsAre(0));
    EXPECT_THAT(Choices("UIMode"), testing::Not(testing::Contains(1025)));
    EXPECT_FALSE(Tag("EndorserStringEnable").IsEnabled());
    EXPECT_EQ(Tag("SerialNumber").GetValueText(), "370815");
    // The store changes nothing: the number remains what the scanner has told.
    Set("SerialNumber", -1);
    EXPECT_EQ(Get("SerialNumber"), 370815);
}

// ---- Image processing

TEST_F(Settings, ShowAModesOwnParametersOnTheCommonSliders) {
    EXPECT_THAT(Choices("DTCSelection"), ElementsAre(0, 4, 5, 6, 7, 8, 9, 10));
    Set("DTCSelection", 6);
    // The common sliders only pass values on. In mode 6 brightness is kept as DTCThreshold and
    // contrast as Sensitivity.
    Set("DTCBrightness", 90);
    Set("DTCContrast", 33);
    EXPECT_EQ(Get("DTCThreshold"), 90);
    EXPECT_EQ(Get("Sensitivity"), 33);
    Set("DTCSelection", 8);
    // Mode 8 has a brightness of its own, so the 90 given to mode 6 must not show up here.
    EXPECT_EQ(Get("DTCBrightness"), 128);

    Set("DTCSelection", 5);
    Set("OrrinPatch", 0x25);
    // The list changes just two bits of OrrinPatch and leaves the others: 0x25 is 10 01 01 in
    // binary and 0x29 is 10 10 01.
    Set("PixelPatchList", 3);
    EXPECT_EQ(Get("OrrinPatch"), 0x29);
    EXPECT_EQ(Tag("PixelPatchList").GetValueText(), "4x4");

    // Moves to mode 10, which has its own sensitivity of 26 in place of the 33 set for mode 6.
    Set("UseAdvancedDTC", 1);
    EXPECT_EQ(Get("DTCSelection"), 10);
    EXPECT_EQ(Get("Sensitivity"), 26);
    EXPECT_THAT(Choices("DTCEmphasis"), ElementsAre(1));
}

TEST_F(Settings, KeepAllImageProcessingInFiles) {
    // Gives two modes different values and leaves mode 6 in force, so the file has to carry the
    // parameters of mode 8 as well, though it isn't selected.
    Set("DTCSelection", 8);
    Set("DTCBrightness", 100);
    Set("DTCSelection", 6);
    Set("DTCBrightness", 50);
    std::map<std::string, std::string> file;
    driver->SaveSettings([&](const std::string& name, const std::string& value) { file[name] = value; });
    // Clears all values first, so that what is read below can come only from the file.
    driver->ResetTags(0);
    // A name that was never saved gives an empty text, because the map makes the entry on the way.
    EXPECT_THAT(driver->LoadSettings([&](const std::string& name) { return file[name]; }), IsEmpty());
    EXPECT_EQ(Get("DTCSelection"), 6);
    EXPECT_EQ(Get("DTCBrightness"), 50);
    Set("DTCSelection", 8);
    EXPECT_EQ(Get("DTCBrightness"), 100);
}

// ---- Imprinter

TEST_F(Settings, PrintOnSheets) {
    const SDKTagBaseC* text = driver->FindTag(1411);
    ASSERT_TRUE(text);
    // The text works as a switch too: storing one turns printing on, and emptying it further down
    // turns printing off again.
    SetText("EndorserStringTag", "Page %");
    EXPECT_EQ(Get("EndorserStringEnable"), 1);
    // The largest number that fits in 24 bits.
    EXPECT_EQ(Get("EndorserMaxValue"), 16777215);
    EXPECT_EQ(Limits("EndorserYOffset"), std::pair(TagLong{5}, TagLong{209}));
    // One selection stands for a pair of orientation and direction, which the dialog's two tags
    // show separately.
    Set("EndorserSelection", 3);
    EXPECT_EQ(Tag("UIEndorserOrientation").GetValueText() + Tag("UIEndorserDirection").GetValueText(),
              "VerticalDown");
    EXPECT_EQ(Get("EndorserSelection"), 3);
    EXPECT_EQ(Tag("EndorserFont").GetChoice().GetCount(), 3);
    Set("EndorserOrientation", 2);
    EXPECT_EQ(Tag("EndorserFont").GetChoice().GetCount(), 2);  // no narrow letters from top to bottom
    SetText("EndorserStringTag", "");
    EXPECT_EQ(Get("EndorserStringEnable"), 0);
    EXPECT_EQ(Tag("EndorserStringTag").GetAscii(), "");
}

// ---- Dialogs

TEST_F(Settings, ChangeInTheirDialogUnlessItIsCancelled) {
    // ScanType 4 has to appear as its name in the dialog, and the name chosen there has to come
    // back as the number 6.
    Set("ScanType", 4);
    Open([&](HWND dialog) {
        EXPECT_EQ(Text(dialog, ScanFrom), "ADF (Duplex)");
        Choose(dialog, ScanFrom, "ADF (Back Side)");
        Choose(dialog, ImageType, "24-bit Color");
        Type(dialog, Resolution, "250");
    });
    EXPECT_EQ(Get("ScanType"), 6);
    EXPECT_EQ(Get("Mode"), 776);
    EXPECT_EQ(Tag("XResolution").GetRat(), SDKRatC(250));
    Open([&](HWND dialog) {
        EXPECT_EQ(Text(dialog, ImageType), "24-bit Color");
        Choose(dialog, ImageType, "Black & White");
        Choose(dialog, ScanFrom, "Automatic");
        // The dialog is no longer visible after this, so Open doesn't click OK, and both choices
        // made before it must be forgotten.
        Click(dialog, IDCANCEL);
    });
    EXPECT_EQ(Get("ScanType"), 6);
    EXPECT_EQ(Get("Mode"), 776);
    // Open then leaves with OK, which makes the defaults count.
    Open([&](HWND dialog) { Click(dialog, Defaults); });
    EXPECT_EQ(Get("Mode"), 257);
    EXPECT_EQ(Get("DTCSelection"), 0);
    EXPECT_EQ(Get("DTCEmphasis"), 0);  // no ready-made set is in force
}

// In each mode the groups lie below each other, with all that is in them.
TEST_F(Settings, LayTheImageProcessingOutForItsMode) {
    Open([&](HWND dialog) {
        Choose(dialog, ImageType, "Image Processing");
        OpenInner(dialog, SetUpProcessing, [&](HWND processing) {
            const struct {
                const char* method;
                std::vector<int> groups;
                std::vector<const char*> labels;  // of the last two sliders and their ends
            } cases[] = {
                {"[Text] Fixed Threshold", {1081, 1088}, {"", "", "", "&Threshold"}},
                {"[Text] Dynamic Threshold for OCR", {1079, 1083, 1120, 1122, 1085}, {}},
                {"[Text] Dynamic Threshold for FORM",
                 {1081, 1094, 1088},
                 {"&Sensitivity", "Fast", "Slow", "&Threshold"}},
                {"[Photo] Halftone by DITHER",
                 {1081, 1124, 1106, 1094, 1088},
                 {"&Contrast", "Lower", "Higher", "&Brightness"}},
                {"[Photo] Halftone by MINIMIZE AVERAGE ERROR",
                 {1081, 1106, 1094, 1088},
                 {"&Contrast", "Lower", "Higher", "&Brightness"}},
                {"[Photo] Halftone by RANDOM DITHER",
                 {1081, 1126, 1106, 1094, 1088},
                 {"&Contrast", "Lower", "Higher", "&Brightness"}},
            };
            for (const auto& [method, groups, labels] : cases) {
                SCOPED_TRACE(method);
                Choose(processing, Method, method);
                // Lets the dialog finish its layout before the controls are measured.
                RunWaitingMessages();
                SaveWindowPicture(processing, testing::TempDir() + "processing-" +
                                                  std::to_string(driver->GetTagLong("DTCSelection")) +
                                                  ".png");
                EXPECT_THAT(FindDialogFaults(processing), IsEmpty());
                std::vector<int> shown;
                POINT last{-1, -1};
                // Walks the controls in the order in which they were made or moved, starting after
                // 1078. The check below thus compares that order with the places on the screen.
                for (HWND control = GetWindow(GetDlgItem(processing, 1078), GW_HWNDNEXT); control;
                     control = GetWindow(control, GW_HWNDNEXT)) {
                    const int id = GetDlgCtrlID(control);
                    // A style of 7 in the low four bits is the Windows group box.
                    const bool isGroup =
                        (id >= 1079 && id <= 1126) && (GetWindowLong(control, GWL_STYLE) & 0xF) == 7;
                    if (!isGroup || !IsWindowVisible(control)) continue;
                    shown.push_back(id);
                    RECT area;
                    GetWindowRect(control, &area);
                    // Each frame has to start lower than the one before it, or at the same height
                    // and further right. The start of -1, -1 lets the first one pass.
                    EXPECT_TRUE(area.top > last.y || (area.top == last.y && area.left > last.x)) << id;
                    last = {area.left, area.top};
                }
                EXPECT_EQ(shown, groups);
                // The title of the upper slider, the labels of its two ends and the title of the
                // lower slider, in the order of `labels`.
                constexpr int labelled[] = {1094, 1098, 1099, 1088};
                for (std::size_t i = 0; i < labels.size(); ++i)
                    EXPECT_EQ(*labels[i] ? WindowText(GetDlgItem(processing, labelled[i])) : "", labels[i]);
            }
            Choose(processing, QuickSet, "OCR (Text to Bold)");
            EXPECT_EQ(driver->GetTagLong("OrrinPatch"), 30);
            // The tag is changed past the dialog, so the controls are updated by hand. With 2 in
            // place of the set's 30 the values no longer match the ready-made set, and the list
            // must say so.
            driver->GetTagByName("OrrinPatch").SetLong(0, 2);
            driver->UpdateControls(true);
            EXPECT_EQ(Text(processing, QuickSet), "Current Setting");
        });
    });
    // The ready-made set has selected mode 5. Opening the dialog again and leaving with OK must
    // not change it, while choosing plain black and white sets it to 0.
    EXPECT_EQ(Get("DTCSelection"), 5);
    Open([&](HWND dialog) { EXPECT_EQ(Text(dialog, ImageType), "Image Processing"); });
    EXPECT_EQ(Get("DTCSelection"), 5);
    Open([&](HWND dialog) { Choose(dialog, ImageType, "Black & White"); });
    EXPECT_EQ(Get("DTCSelection"), 0);
}

TEST_F(Settings, ShowTheImageTypeThatIsScanned) {
    std::map<std::string, std::string> file;
    // Like Open, but for the other dialog and always left with OK.
    const auto openMore = [&](std::function<void(HWND)> use) {
        user.onDialog([=](HWND dialog) {
            use(dialog);
            Click(dialog, IDOK);
        });
        driver->ShowMoreDialog(0, 0);
    };
    openMore([&](HWND dialog) {
        // Goes back and forth, as each change switches the processing on or off and the last one
        // must win.
        for (const char* type : {"Image Processing", "Black & White", "Image Processing"})
            Choose(dialog, ImageType, type);
        PressKey(Inner(dialog, ImageType), VK_UP);
        PressKey(Inner(dialog, ImageType), VK_END);
        EXPECT_EQ(Text(dialog, ImageType), "Image Processing");  // there are just these two
    });
    EXPECT_EQ(Get("DTCSelection"), 4);
    // Grey isn't among the two types this dialog offers. It is shown all the same, and OK must not
    // replace it.
    Set("Mode", 264);
    openMore([&](HWND dialog) { EXPECT_EQ(Text(dialog, ImageType), "256-level Grayscale"); });
    EXPECT_EQ(Get("Mode"), 264);
    Set("ModeLimit", 0xFFFF);
    EXPECT_THAT(Choices("UIMode"), ElementsAre(776)) << "Only colour is left to the user.";

    driver->ResetTags(0);
    Open([&](HWND dialog) { Click(dialog, AdvancedThreshold); });
    EXPECT_EQ(Get("DTCSelection"), 10);
    // Runs `use` while Window is at -1, the back side. The result is worked out before `back` goes
    // out of scope, so a value that is read belongs to the back.
    const auto ofBack = [&](auto use) {
        const KeyValue back(Tag("Window"), -1);
        return use();
    };
    ofBack([&] { return Set("DTCSelection", 5); });  // by an application
    // Nothing is touched in the dialog, so OK must not copy the front's mode 10 over the back's 5.
    Open([](HWND) {});
    EXPECT_EQ(ofBack([&] { return Get("DTCSelection"); }), 5);
    Open([&](HWND dialog) { Choose(dialog, ImageType, "Image Processing"); });
    // Which mode the choice gives isn't fixed here; it only has to be the same after saving, a
    // reset, loading and one more pass through the dialog.
    const TagLong mode = Get("DTCSelection");
    driver->SaveSettings([&](const std::string& name, const std::string& value) { file[name] = value; });
    driver->ResetTags(0);
    driver->LoadSettings([&](const std::string& name) { return file[name]; });
    EXPECT_EQ(Get("DTCSelection"), mode);
    Open([&](HWND dialog) { EXPECT_EQ(Text(dialog, ImageType), "Image Processing"); });
    EXPECT_EQ(Get("DTCSelection"), mode);
}

TEST_F(Settings, RefuseImprintsThatDontFit) {
    // In this test Text is the number of a control and hides the function of that name that other
    // tests call.
    enum { Enable = 1440, Text = 1441, Offset = 1447 };
    const std::string tooLong = "Printed string is greater than 40 characters; please adjust.";
    // Only the last row is accepted, and it closes the dialog, so it must stay last. The third
    // text has 41 characters, one too many. The fourth has just 40 and fails by its offset: 150 is
    // refused there but passes with the short "Page %", so the upper limit depends on the text.
    const struct {
        const char* text;
        const char* offset;
        std::string complaint;
    } cases[] = {
        {"", "5", "Please enter a valid string."},
        {"Prüfung %", "5",
         "The imprinter has only the letters A to Z, digits and punctuation marks. Please change the text."},
        {"12345678901234567890123456789012345678901", "5", tooLong},
        {"1234567890123456789012345678901234567890", "150",
         "At this pagesize, the printing offset field should contain a number in the range of 5 to 119."},
        {"Page %", "150", ""},
    };
    Open([&](HWND dialog) {
        OpenInner(dialog, Imprinter, [&](HWND imprinter) {
            // Clicked once, outside the loop, as a second click would take the mark away again.
            Click(imprinter, Enable);
            for (const auto& [text, offset, complaint] : cases) {
                // An accepted imprint shows no message, and the last one in the list would then be
                // the complaint about the row before. The count tells them apart.
                const std::size_t before = user.messages().size();
                Type(imprinter, Text, text);
                Type(imprinter, Offset, offset);
                Click(imprinter, IDOK);
                EXPECT_EQ(IsWindowVisible(imprinter), !complaint.empty()) << text;
                const auto messages = user.messages();
                EXPECT_EQ(messages.size() > before ? messages.back().text : "", complaint);
            }
        });
    });
    EXPECT_EQ(Tag("EndorserString").GetAscii(), "Page %");
}

TEST_F(Settings, CloseTheOuterDialogTooWithShift) {
    // Starts as true, so that the test also fails if the dialog never appears.
    bool isOpen = true;
    user.onDialog([&](HWND dialog) {
        OpenInner(dialog, Imprinter, [&](HWND imprinter) {
            // Holds the key only until this block ends, so the click on OK has to be in it.
            const HoldKey shift(VK_SHIFT);
            Click(imprinter, IDOK);
        });
        // The outer dialog may close only when it handles its waiting messages, so these are run
        // before looking.
        RunWaitingMessages();
        isOpen = IsWindowVisible(dialog);
    });
    EXPECT_EQ(driver->ShowSetupDialog(0, DialogReportsCancel), 0);
    EXPECT_FALSE(isOpen);
}

// ---- Profiles

TEST_F(Settings, AreSavedAndUsedAsProfiles) {
    enum {
        List = 1450,
        Description = 1451,
        Use = 1452,
        SaveNew = 1453,
        MoveUp = 1454,
        MoveDown = 1455,
        Delete = 1456,
        NewName = 1460,
        NewDescription = 1461
    };
    // Saves the settings in the outer dialog as a new profile. An empty name is refused and leaves
    // the dialog open, so it has to be cancelled for the test to go on.
    const auto save = [&](HWND profiles, const char* name, const char* description) {
        OpenInner(profiles, SaveNew, [&](HWND dialog) {
            Type(dialog, NewName, name);
            Type(dialog, NewDescription, description);
            Click(dialog, IDOK);
            EXPECT_EQ(IsWindowVisible(dialog), !*name);
            if (!*name) Click(dialog, IDCANCEL);
        });
    };
    // Reads the list as applications see it. When no profile is left it has one entry with an
    // empty text.
    const auto names = [&] {
        std::vector<std::string> all;
        const SDKChoiceBaseC choice = Tag("Profiles").GetChoice();
        for (int item = 0; item < choice.GetCount(); ++item) all.push_back(choice.GetAsciiItem(item));
        return all;
    };

    // The dialogs here never touch this value. It is there to show that a profile also holds
    // settings that were made elsewhere.
    Set("EndorserOrientation", 5);
    Open([&](HWND dialog) {
        Choose(dialog, ScanFrom, "ADF (Duplex)");
        Choose(dialog, ImageType, "24-bit Color");
        OpenInner(dialog, Profiles, [&](HWND profiles) {
            save(profiles, "", "without a name");
            save(profiles, "Photos", "Both sides, in color");
            EXPECT_EQ(Text(profiles, Description), "Both sides, in color");
            Click(profiles, MoveUp);  // there is no other place
        });
        // Makes the second profile differ from the first: "Letters" is saved with the default
        // settings.
        Click(dialog, Defaults);
        OpenInner(dialog, Profiles, [&](HWND profiles) {
            save(profiles, "Letters", "");
            EXPECT_THAT(names(), ElementsAre("Photos", "Letters"));
            Click(profiles, MoveUp);
            EXPECT_THAT(names(), ElementsAre("Letters", "Photos"));
        });
        // With "Letters" selected at the top, the first click and the last have nowhere to move
        // it, and only the middle one swaps the two. Cancel then has to bring back the old order,
        // which is checked after the restart.
        OpenInner(dialog, Profiles, [&](HWND profiles) {
            Click(profiles, MoveUp);
            Click(profiles, MoveDown);
            Click(profiles, MoveDown);
            EXPECT_THAT(names(), ElementsAre("Photos", "Letters"));
            Click(profiles, IDCANCEL);
        });
    });
    EXPECT_EQ(Get("Mode"), 257);

    // A new driver knows only what was stored, so this shows that the profiles outlive the old
    // one.
    Start("TK-37");
    EXPECT_THAT(names(), ElementsAre("Letters", "Photos"));
    Open([&](HWND dialog) {
        OpenInner(dialog, Profiles, [&](HWND profiles) {
            PressKey(Inner(profiles, List), VK_END);
            EXPECT_EQ(Text(profiles, Description), "Both sides, in color");
            // Loads the profile into the outer dialog; its values reach the driver's settings with
            // the OK that Open clicks.
            Click(profiles, Use);
        });
        EXPECT_EQ(Text(dialog, ScanFrom), "ADF (Duplex)");
        EXPECT_EQ(Text(dialog, ImageType), "24-bit Color");
    });
    EXPECT_EQ(Get("Mode"), 776);
    EXPECT_EQ(Get("EndorserOrientation"), 5);

    Open([&](HWND dialog) {
        OpenInner(dialog, Profiles, [&](HWND profiles) {
            Click(profiles, Delete);  // Enter alone doesn't do it
            EXPECT_THAT(names(), ElementsAre("Letters", "Photos"));
            // Answers Yes to messages with this text from now on. Before it, a click on Delete
            // must leave both profiles in place.
            user.answer("can't be brought back", IDYES);
            Click(profiles, Delete);
            Click(profiles, Delete);
            // One click more than there are profiles: deleting from an empty list must do no harm.
            Click(profiles, Delete);
            EXPECT_EQ(Text(profiles, Description), "");
        });
    });
    EXPECT_THAT(names(), ElementsAre(""));
    Start("TK-37");
    EXPECT_THAT(names(), ElementsAre(""));

    // Fills the list to its limit past the dialogs, so that the next profile saved by hand is the
    // first without room.
    for (int i = 1; i <= ProfileListC::mostOffered; ++i)
        ProfileListC().AddProfile({std::to_string(i), "", ""});
    Open([&](HWND dialog) {
        OpenInner(dialog, Profiles, [&](HWND profiles) {
            OpenInner(profiles, SaveNew, [&](HWND last) {
                Type(last, NewName, "one more");
                Click(last, IDOK);
                EXPECT_THAT(user.messages().back().text, HasSubstr("room for 16 profiles"));
                Click(last, IDCANCEL);
            });
        });
    });
    EXPECT_THAT(names(), testing::SizeIs(ProfileListC::mostOffered));
    EXPECT_EQ(ProfileListC().Find("one more"), nullptr);
}

// Both lists are made while nothing is stored. That `one` can move "Photos", which only `other`
// has added, shows that a list reads the stored profiles again before it changes them.
TEST_F(Settings, KeepProfilesThatAnotherDriverSavesMeanwhile) {
    ProfileListC one, other;
    one.AddProfile({"Letters", "", ""});
    other.AddProfile({"Photos", "", ""});
    EXPECT_EQ(one.MoveProfile("Photos", ProfileListC::Up), 0);
    EXPECT_EQ(other.DeleteProfile("Letters"), 0);
    // The other list has deleted it already, and -1 reports that there was nothing to delete.
    EXPECT_EQ(one.DeleteProfile("Letters"), -1);
    EXPECT_EQ(one.DeleteProfile("Photos"), 0);
}

}  // namespace
