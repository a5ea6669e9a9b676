// What the user is told, and what keeps a dialog open.
#include "drivers/wendrel/testing/fixture.h"
#include "platform/controls/controls.h"
#include "platform/system/module.h"
#include "platform/window/window.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The first is a control in the message box, the other two are settings of the driver.
constexpr int messageText = 1600, imprintText = 1411, gammaCurve = 1295;

using WendrelDialogs = Wendrel;

// With both counts at 100 only the replacing is told, as it matters more than the cleaning; with
// 99 for the replacing, the cleaning is told.
TEST_F(WendrelDialogs, WornRollersAreToldAtTheStart) {
    for (const auto& [clean, replace, text] :
         {std::tuple{100, 100, "Please replace the rollers."}, {100, 99, "Please clean the rollers."}}) {
        // Wear and the answer to the dialog must be in place before Start, because the driver
        // tells its warnings while it opens.
        std::static_pointer_cast<sim::WendrelScanner>(sim::FindScanner("MWF 3577"))
            ->Wear({.cleanRollers = clean, .replaceRollers = replace});
        std::string told;
        user.onDialog([&](HWND dialog) {
            told = Text(dialog, messageText);
            Click(dialog, IDOK);
        });
        Start("MWF 3577");
        EXPECT_EQ(told, text);
        // Closes the driver, so that the next round opens it afresh and is told again.
        TearDown();
    }
    Start("MWF 3577");
    constexpr int status = 1033, areNew = 1613;
    Open([&](HWND dialog) {
        // One click has to bring both counts back to 0, not only the one that was told last.
        OpenInner(dialog, status, [&](HWND rollers) { Click(rollers, areNew); });
        Click(dialog, IDOK);
    });
    EXPECT_EQ(scanner->GetWarnings().cleanRollers, 0);
    EXPECT_EQ(scanner->GetWarnings().replaceRollers, 0);
}

TEST_F(WendrelDialogs, OnlyATextThatCanBePrintedClosesTheImprintersDialog) {
    constexpr int imprinter = 1031, text = 1441;
    Start("MWF 3577");
    // A valid text to begin with, different from the one typed last, so that the end shows which
    // of them was kept.
    host->Set(imprintText, "No. #");
    std::vector<std::string> told;
    Open([&](HWND dialog) {
        OpenInner(dialog, imprinter, [&](HWND inner) {
            for (const char* invalid : {"%9D", "a`b"}) {
                Type(inner, text, invalid);
                // OK opens the message box here instead of closing the dialog, so the box is
                // handled as an inner dialog of its own. The dialog must still be there afterwards
                // for the next text.
                OpenInner(inner, IDOK, [&](HWND box) { told.push_back(Text(box, messageText)); });
                EXPECT_TRUE(IsWindow(inner));
            }
            Type(inner, text, "Paid %1D");
        });
        Click(dialog, IDOK);
    });
    EXPECT_THAT(told, ElementsAre("Imprinter string is invalid.", "Imprinter string is invalid."));
    char kept[100] = "";
    host->driver.Send(message::GetText, TagParameter(imprintText, sizeof kept), kept);
    EXPECT_STREQ(kept, "Paid %1D");
}

TEST_F(WendrelDialogs, WhatStraightensGreyPagesIsSeenAmongTheirFilters) {
    constexpr int more = 1032, filters = 1055, chosen = 207, deskew = 4176;
    // The filters come from this library and have to be registered first; without them the list
    // would prove nothing, so the test stops here.
    ASSERT_EQ(FindExport<HRESULT()>(LoadLibrary("processing.dll"), "DllRegisterServer")(), 0);
    Start("MWF 3577");
    host->SetKind(sim::ImageKind::Grey);
    host->Set(deskew, 1);
    LRESULT count = 0;
    Open([&](HWND dialog) {
        OpenInner(dialog, more, [&](HWND inner) {
            OpenInner(inner, filters,
                      [&](HWND own) { count = SendDlgItemMessage(own, chosen, LB_GETCOUNT, 0, 0); });
        });
        Click(dialog, IDOK);
    });
    // The one filter in the list stands for the deskew setting, and passing through the dialogs
    // with OK must not switch that off.
    EXPECT_EQ(count, 1);
    EXPECT_EQ(host->Get(deskew), 1);
}

TEST_F(WendrelDialogs, DefaultsAreThoseOfTheirDialog) {
    constexpr int defaults = 1056, longPaper = 5418, noiseReduction = 1417, reverseImage = 1405,
                  detectPageSize = 1403;
    // The chosen value has to differ from the default, or the click on the button would prove
    // nothing: emphasis goes from 0 back to 2, noise reduction from 9 to 0.
    struct Change {
        int setting;
        LONG chosen, byDefault;
    };
    const std::tuple<const char*, int, std::vector<Change>> dialogs[] = {
        {"MWF 3577", 1032, {{tag::Emphasis, 0, 2}, {longPaper, 1, 0}}},
        {"DT-L3146", 1037, {{noiseReduction, 9, 0}, {reverseImage, 1, 0}}},
        {"DT-L3146", 1032, {{detectPageSize, 1, 0}, {tag::ManualFeed, 1, 0}}}};
    for (const auto& [name, button, changes] : dialogs) {
        SCOPED_TRACE(name);
        Start(name);
        // Belongs to none of these dialogs, so it must still be 4 after their defaults are set.
        host->Set(tag::ScanType, 4);
        for (const Change& change : changes) host->Set(change.setting, change.chosen);
        Open([&](HWND dialog) {
            OpenInner(dialog, button, [&](HWND inner) { Click(inner, defaults); });
            Click(dialog, IDOK);
        });
        for (const Change& change : changes) EXPECT_EQ(host->Get(change.setting), change.byDefault);
        EXPECT_EQ(host->Get(tag::ScanType), 4);
        TearDown();
    }
}

// Curve 1 is chosen but no file was loaded for it. The scan then ends without a page, and the
// dialog refuses OK with the same words.
TEST_F(WendrelDialogs, ACurveOfTheUsersOwnHasToBeThere) {
    Start("DT-L3171");
    Choose(sim::ImageKind::Grey, false);
    host->Set(gammaCurve, 1);
    PutPaper("letter");
    EXPECT_EQ(host->ScanAll().size(), 0u);
    EXPECT_THAT(host->ErrorText(host->end), HasSubstr("Gamma file is not downloaded."));

    // The dialog with the curve says so, and no other.
    constexpr int image = 1037, paper = 1032;
    std::string told;
    Open([&](HWND dialog) {
        OpenInner(dialog, paper, [&](HWND inner) { Click(inner, IDOK); });
        EXPECT_EQ(told, "");
        OpenInner(dialog, image, [&](HWND inner) {
            OpenInner(inner, IDOK, [&](HWND box) { told = Text(box, messageText); });
            // OK has just been refused, so only Cancel gets out of this dialog.
            Click(inner, IDCANCEL);
        });
        Click(dialog, IDOK);
    });
    EXPECT_EQ(told, "Gamma file is not downloaded.");
}

// The three numbers differ, so that a mix-up shows: 47 is the scanner's counter before, 100 after,
// and 1000 is where the imprinter starts.
TEST_F(WendrelDialogs, TheScannersCounterCanBeSet) {
    constexpr int counter = 1038, start = 1090, display = 1092, imprint = 1411, imprintStart = 1412;
    Start("DT-L3171");
    scanner->SetCounter(47);
    host->Set(imprint, "#");
    host->Set(imprintStart, 1000);
    std::string before;
    Open([&](HWND dialog) {
        OpenInner(dialog, counter, [&](HWND inner) {
            before = Text(inner, start);
            Type(inner, start, "100");
            Click(inner, display);
        });
        Click(dialog, IDOK);
    });
    EXPECT_EQ(before, "47");
    EXPECT_EQ(scanner->GetCounter(), 100);
    EXPECT_EQ(host->Get(imprintStart), 1000) << "the imprinter has its own";
}

// Areas are settings of a sub-window. The dialog has to write there and leave the selected window
// and the page's own position as they were.
TEST_F(WendrelDialogs, ToneAreasAreEditedWithoutThePage) {
    constexpr int areas = 1036, countInFront = 1080, edit = 1083, left = 1207, halftone = 1084;
    Start("DT-L3171");
    Choose(sim::ImageKind::Lineart, false);
    Open([&](HWND dialog) {
        OpenInner(dialog, areas, [&](HWND list) {
            EXPECT_FALSE(IsWindowEnabled(Inner(list, edit))) << "none is used";
            // One area in front makes the edit button usable; before, there was nothing to edit.
            DialogUser::Choose(list, countInFront, "1");
            OpenInner(list, edit, [&](HWND area) {
                Type(area, left, "1");
                // End goes to the last entry of the list, so this checks where the list stops.
                PressKey(Inner(area, halftone), VK_END);
                EXPECT_EQ(Text(area, halftone), "Error Diffusion") << "the scanner's own can't be had there";
            });
        });
        Click(dialog, IDOK);
    });
    EXPECT_EQ(host->Get(tag::Window), 0);
    EXPECT_EQ(host->Get(tag::XPosition), 0) << "of the page";
    // The same setting now answers for the first area in front: the 1 typed as its left edge comes
    // back as about one times the resolution, with 16 to spare for rounding.
    host->Set(tag::Window, 1);
    host->Set(tag::SubWindow, 1);
    EXPECT_NEAR(host->Get(tag::XPosition), resolution, 16) << "of the area";
}

// ---- Without a scanner

class Rehearsal : public testing::Test {
  protected:
    void Start(const char* driver, const char* model) {
        // The driver is told by its section of the ini file to run without a scanner and which
        // model to play, so both entries must be written before the host opens it.
        WritePrivateProfileString(driver, "Connection", "None", "setscan.ini");
        WritePrivateProfileString(driver, "Model", model, "setscan.ini");
        host.emplace(driver);
        ASSERT_EQ(ErrorNumber(host->result), 0) << host->ErrorText(host->result);
    }
    void TearDown() override {
        // The driver is closed before its entries go. A null key removes the whole section; this
        // is done for both drivers, whichever the test used, as the file would outlive the test
        // and change later ones.
        host.reset();
        for (const char* driver : {"lapwing", "bittern"})
            WritePrivateProfileString(driver, nullptr, nullptr, "setscan.ini");
    }
    std::optional<DriverHost> host;
};

// Without a scanner, the number at which the imprinter starts can name an error, written without
// its minus sign: 4708 brings error::Jam, which is -4708. Before that is set, the scan ends by
// saying that no scanner has been set up.
TEST_F(Rehearsal, BringsErrorsThatAreAskedFor) {
    constexpr int imprint = 1411, imprintStart = 1412, jam = 4708;
    Start("lapwing", "Marrowfen MWF 3577");
    EXPECT_THAT(host->ScanAll(), testing::IsEmpty());
    EXPECT_THAT(host->ErrorText(host->end), HasSubstr("none has been set up"));
    host->Set(imprint, "#");
    host->Set(imprintStart, jam);
    EXPECT_THAT(host->ScanAll(), testing::IsEmpty());
    EXPECT_THAT(host->ErrorText(host->end), HasSubstr("Jam occurred."));
}

// Here the rehearsal gives three pages and then ends with NoPage, just as a feeder that has run
// empty.
TEST_F(Rehearsal, BringsDrawnPages) {
    Start("bittern", "Wendrel DT-L3171");
    EXPECT_EQ(host->ScanAll().size(), 3u) << host->ErrorText(host->end);
    EXPECT_EQ(host->end, error::NoPage);
}

}  // namespace
