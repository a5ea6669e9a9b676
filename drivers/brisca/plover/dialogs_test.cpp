// The dialogs as their user works with them.
#include <future>
#include <numeric>

#include "drivers/brisca/plover/testing/fixture.h"
#include "drivers/brisca/testing/panel.h"
#include "kit/driver/testing/dialog_user.h"
#include "makers/brisca/quorldlg_items.h"
#include "platform/controls/common_controls.h"
#include "platform/system/ini.h"
#include "platform/system/registry.h"
#include "platform/system/sync.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Field;
using testing::HasSubstr;
using testing::IsEmpty;

// A tag number, not a control's. The test of saved settings changes it after saving and expects
// the saved value back.
constexpr int noticesDoubleFeeds = 5318;

// Open returns when its dialogs are closed, so a test can look at the results straight after it,
// and handlers may capture the test's locals by reference. A dialog that opens another needs a
// further handler, set inside its own.
struct PloverDialogs : Plover, DialogUser {
    // Opens the scanner's settings; `act` works in them before OK.
    void Open(std::function<void(HWND)> act) {
        // Set before the message goes out, for the dialog is worked in while Send is still under
        // way.
        user.onDialog(std::move(act));
        host.driver.Send(message::ShowSetupDialog, 0, LPARAM{2});
    }
    // A dialog that accepts OK is hidden or gone afterwards, so one that is still visible has
    // refused. Cancel then closes it; otherwise the dialogs beneath would go on waiting for it.
    static void End(HWND dialog) {  // also when it refuses to
        Click(dialog, IDOK);
        if (IsWindowVisible(dialog)) Click(dialog, IDCANCEL);
    }
    // TagParameter tells how much room there is, 256 characters with the ending zero. The buffer
    // starts out empty, so a tag for which nothing is written reads as an empty string.
    std::string Text(int tag) {
        char text[256] = "";
        host.driver.Send(message::GetText, TagParameter(tag, sizeof(text)), text);
        return text;
    }
};

TEST_F(PloverDialogs, PageSizesOfTheUsersOwnAreKeptAndDeleted) {
    // Control numbers of three dialogs: areaButton is in the settings, custom and remove are in
    // the dialog it opens, and the last three in the one that custom opens.
    constexpr int areaButton = 1030, custom = 1206, remove = 1211, name = 1230, width = 1231, length = 1232;
    // Works three dialogs deep. Each handler is set before the click that opens its dialog, and
    // they close from the inside out. When a size is refused, End cancels just the innermost
    // dialog, and the two around it still end with OK.
    const auto add = [&](const char* typedName) {
        Open([&](HWND settings) {
            user.onDialog([&](HWND area) {
                user.onDialog([&](HWND size) {
                    Type(size, name, typedName);
                    Type(size, width, "8.26772");
                    Type(size, length, "3");
                    End(size);
                });
                Click(area, custom);
                Click(area, IDOK);
            });
            Click(settings, areaButton);
            Click(settings, IDOK);
        });
    };
    // Blanks around the name are dropped, and the new size is the chosen one once the settings
    // have closed.
    add("  Long bill ");
    EXPECT_EQ(Text(tag::PageSize), "Long bill");
    EXPECT_THAT(user.messages(), IsEmpty());
    const std::string longest = "Überweisungsträger für Großkunden";  // 33 letters
    // Each of these names brings up one message, hence four in the end. The last is one letter too
    // long: further down, the same name with 32 letters is taken.
    for (const char* wrong : {"", "a\\b", "check1 - 16.9 X 8.4 cm", longest.c_str()}) add(wrong);
    EXPECT_EQ(user.messages().size(), 4u);

    LONG dots = 0;
    DriverHost other("plover");  // knows it, too
    other.Set(tag::XResolution, 200);
    other.driver.Send(message::SetText, tag::PageSize, "Long bill");
    other.driver.Send(message::GetLong, tag::ImageWidth, &dots);
    // 8.26772 inches at 200 dots per inch are 1653.544 dots. The fraction is cut off; rounding
    // would give 1654.
    EXPECT_EQ(dots, 1653);  // 8.26772 inches
    Open([&](HWND settings) {
        user.onDialog([&](HWND area) {
            // The reply has to be ready before the click, because the question comes up during it.
            user.answer("delete 'Long bill'", IDYES);
            Click(area, remove);
            Click(area, IDOK);
        });
        Click(settings, areaButton);
        Click(settings, IDOK);
    });
    EXPECT_EQ(Text(tag::PageSize), "Scanner's Maximum");  // that in its place now, or the last one

    add(longest.substr(0, longest.size() - 1).c_str());
    EXPECT_EQ(Text(tag::PageSize), "Überweisungsträger für Großkunde");
    Open([&](HWND settings) {
        user.onDialog([&](HWND area) {
            user.answer("reset all page sizes", IDYES);
            // With Shift down, the same button offers to reset the whole list instead of deleting
            // one size. The key is held until this handler returns, so for both clicks.
            const HoldKey shift(VK_SHIFT);
            Click(area, remove);
            Click(area, IDOK);
        });
        Click(settings, areaButton);
        Click(settings, IDOK);
    });
    add("Note");
    LONG sizes = 0;
    // Had the reset left the name with 32 letters in the list, there would be seven.
    host.driver.Send(message::GetChoiceCount, tag::PageSize, &sizes);
    EXPECT_EQ(sizes, 6);  // the scanner's five, and this one
}

TEST_F(PloverDialogs, SettingsAreSavedUnderAName) {
    constexpr int preference = 1320, save = 1321, remove = 1322, name = 1700;
    constexpr int prints = 4204, nextNumber = 1412;
    host.Set(noticesDoubleFeeds, 1);
    host.Set(prints, 1);
    Open([&](HWND settings) {
        user.onDialog([&](HWND dialog) {
            Type(dialog, name, "Bills");
            End(dialog);
        });
        Click(settings, save);
        Click(settings, IDOK);
    });
    // Both values now differ from those at the time of saving. Choosing "Bills" has to bring back
    // the first and leave the second alone.
    host.Set(noticesDoubleFeeds, 0);
    host.Set(nextNumber, 80);
    // The keys go to whichever window has the focus, so the list must get it first. One step down
    // reaches the empty entry, the second reaches "Bills".
    const auto choose = [&](HWND settings) {
        SetFocus(Inner(settings, preference));
        for (int step = 0; step < 2; ++step) PressKey(GetFocus(), VK_DOWN);  // the first one is empty
    };
    Open([&](HWND settings) {
        choose(settings);
        Click(settings, IDOK);
    });
    EXPECT_EQ(host.Get(noticesDoubleFeeds), 1);
    EXPECT_EQ(host.Get(nextNumber), 80);  // it counts on
    Open([&](HWND settings) {
        choose(settings);
        user.answer("delete 'Bills'", IDYES);
        Click(settings, remove);
        Click(settings, IDOK);
    });
    EXPECT_THAT(user.messages(), Contains(Field(&ShownMessage::text, HasSubstr("delete 'Bills'"))));

    // Another program deletes them while they are offered.
    constexpr char key[] = "Software\\Brisca Electronics Inc.\\plover-Brisca VM-46\\Preference\\Checks";
    // Written straight to the place where the driver keeps a user's preferences: the key is put
    // together from the same parts as in PreferencesOfUser, with the preference's name at the end.
    WriteRegistryText(HKEY_CURRENT_USER, key, "DetectDoubleFeed", "1");
    Open([&](HWND settings) {
        SetFocus(Inner(settings, preference));
        PressKey(GetFocus(), VK_DOWN);
        // The list was filled when the dialog opened, so it still offers "Checks" after the key is
        // gone. The next step down chooses it, and loading fails with Windows' code 2, file not
        // found.
        RegDeleteTree(HKEY_CURRENT_USER, key);
        PressKey(GetFocus(), VK_DOWN);
        Click(settings, IDOK);
    });
    EXPECT_EQ(user.messages().back().text, "Could not load the specified setting. (Code 2)");
}

TEST_F(PloverDialogs, TheImprintHasSpecialCharactersAndIsChecked) {
    constexpr int imprinter = 1032, prints = 1120, text = 1121, special = 1122, digits = 1140;
    constexpr int counterWithDigits = 101, month = 103;
    bool wasOpen = false;
    // The order counts: the number is set while 4204 is 1, and 4204 ends as 0, so the dialog opens
    // with printing off. 123 has three digits, which decides below that <C2> is too short and <C3>
    // fits.
    for (const auto& [setting, value] : {std::pair(4204, 1), {1412, 123}, {4204, 0}})
        host.Set(setting, value);
    Open([&](HWND settings) {
        user.onDialog([&](HWND dialog) {
            wasOpen = true;
            EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, text)));
            Click(dialog, prints);
            Type(dialog, text, "Paid ");
            // Menu choice and handler are both prepared before the click on the button, since that
            // one click opens the menu and then the dialog for the digits.
            user.chooseMenuItem(counterWithDigits);
            user.onDialog([&](HWND counter) {
                Type(counter, digits, "4");
                Click(counter, IDOK);
            });
            Click(dialog, special);
            user.chooseMenuItem(month);
            Click(dialog, special);
            // A refused text leaves the dialog open, so all three are tried in the same one. Each
            // must bring its own message, which is why the latest is compared each time.
            for (const auto& [typed, fault] :
                 {std::pair("<C><C>", "Wrong Format"),
                  {"", "There is nothing to print. Type a text."},
                  {"No. <C2>", "The next number has more digits than are printed."}}) {
                Type(dialog, text, typed);
                Click(dialog, IDOK);
                EXPECT_EQ(user.messages().back().text, fault);
            }
            // The text is valid now, and printing is switched off again before OK. The text must
            // be kept all the same, as the last check shows.
            Type(dialog, text, "Paid <C3>");
            Click(dialog, prints);  // for now
            Click(dialog, IDOK);
        });
        Click(settings, imprinter);
        Click(settings, IDOK);
    });
    // If the dialog never came up, the checks inside its handler wouldn't run, and the test would
    // seem to pass without this one.
    EXPECT_TRUE(wasOpen);
    EXPECT_EQ(Text(1411), "Paid <C3>");
}

TEST_F(PloverDialogs, CancelTakesBackWhatTheScannerCounts) {
    constexpr int paper = 1033, typedCount = 1410, panelCount = 1846, nextNumber = 1412, defaults = 1037;
    // The inner dialog ends with OK each time; `end` decides about the settings around it. So a
    // count that was accepted inside can still be cancelled outside.
    const auto type = [&](const char* count, int end) {
        Open([&](HWND settings) {
            user.onDialog([&](HWND dialog) {
                Type(dialog, typedCount, count);
                Click(dialog, IDOK);
            });
            Click(settings, paper);
            Click(settings, end);
        });
    };
    host.Set(panelCount, 5);
    type("77", IDCANCEL);
    // 77 was accepted in the inner dialog, but Cancel in the settings leaves the scanner at 5.
    // With OK, the scanner itself counts from 78, not just the tag.
    EXPECT_EQ(scanner->PanelCounter(), 5u);
    type("78", IDOK);
    EXPECT_EQ(scanner->PanelCounter(), 78u);

    host.Set(1411, "No. <C>");
    host.Set(nextNumber, 777);
    Open([&](HWND settings) {
        Click(settings, defaults);
        Click(settings, IDOK);
    });
    host.Set(1411, "No. <C>");
    EXPECT_EQ(host.Get(nextNumber), 777);  // other sheets have those before
}

// There must be a scanner that the program can adjust. It finds nobody in front of a screen here, and ends.
TEST_F(PloverDialogs, AdjustingHasTheScannerForItself) {
    constexpr int more = 1036, adjust = 1042;
    Open([&](HWND settings) {
        user.onDialog([&](HWND dialog) {
            Click(dialog, adjust);
            Click(dialog, IDOK);
        });
        Click(settings, more);
        Click(settings, IDOK);
    });
    EXPECT_THAT(user.messages(), ElementsAre(Field(&ShownMessage::text, "No scanner adjustment available.")));
    // From here on the same button finds a scanner to adjust. The count of messages at the end
    // shows that the refusal didn't come a second time.
    sim::AddScanner("KT-41", {{"Profile", "kt41"}, {"Connection", "SCSI 4"}});
    bool rested = false, isBack = false;
    Open([&](HWND settings) {
        user.onDialog([&](HWND dialog) {
            const auto canEnd = [&] { return IsWindowEnabled(GetDlgItem(dialog, IDOK)) != FALSE; };
            Click(dialog, adjust);
            // Looked at right after the click, before the loop below handles messages through
            // which the dialog can learn that the program has ended.
            rested = !canEnd() && host.Get(5632) == 1;
            // Another program chooses another scanner: not for this one.
            WritePrivateProfileString("plover", "Connection", "SCSI 5", "setscan.ini");
            // Waits for 300 times 20 milliseconds, about six seconds, at most. The waiting
            // messages have to be handled here, or the dialog on this thread couldn't enable its
            // OK button again.
            for (int i = 0; i < 300 && !canEnd(); ++i) {
                RunWaitingMessages();
                Sleep(20);
            }
            isBack = canEnd();
            Click(dialog, IDOK);
        });
        Click(settings, more);
        Click(settings, IDOK);
    });
    EXPECT_TRUE(rested);
    EXPECT_TRUE(isBack);
    EXPECT_EQ(user.messages().size(), 1u);
    PutPaper("cheque");
    EXPECT_EQ(host.ScanAll().size(), 1u) << host.ErrorText(host.end);
    WritePrivateProfileString("plover", "Connection", "SCSI 2", "setscan.ini");
}

// The operator works at the panel while the application waits for its page.
TEST_F(PloverDialogs, ThePanelStartsStopsAndBeginsBatches) {
    constexpr int panelMode = 1805, manualFeed = 2140, byKey = 2, blankSkip = 5440;
    DeliveredPage page;
    DriverHost other("plover");  // its panel opens later, and doesn't get in the way
    PutPaper("");
    HWND panel = 0;
    // Without paper both scans fail, but starting one opens the panel before the kit answers. As
    // `host` goes first, the window found by the scanner's name is its panel and not the other's.
    for (DriverHost* program : {&host, &other}) {
        program->Set(panelMode, 1);
        EXPECT_FALSE(program->Scan(page));
        if (!panel) panel = FindWindow(nullptr, Text(tag::ScannerId).c_str());
    }
    ASSERT_NE(panel, HWND{0});
    PutPaper("cheque");
    // The sheet is drawn in although nobody has asked for a page, so the feeder is empty
    // afterwards. The driver has to keep it through both flushes and deliver it to the first scan.
    SendMessage(panel, WM_COMMAND, PANEL_START, 0);  // before the application asks
    EXPECT_EQ(scanner->SheetsLeft(), 0u);
    for (int i = 0; i < 2; ++i) host.driver.Send(message::Flush);  // and begins, after a jam
    EXPECT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    // Tried with and without scanning ahead. Start is pressed after each page that arrives, and
    // the count must still be four: no sheet lost, none twice.
    for (const LONG ahead : {0, 1}) {
        PutPaper("cheque*4");
        host.Set(tag::ScanAhead, ahead);
        int pages = 0;
        for (bool isThere = host.Scan(page); isThere; isThere = host.ScanNext(page), ++pages)
            PressButtons(panel, {PANEL_START});  // changes nothing: the scan goes on
        EXPECT_EQ(pages, 4) << ahead << host.ErrorText(host.end);
    }
    host.Set(tag::ScanAhead, 0);
    PutPaper("");
    EXPECT_FALSE(host.Scan(page));
    host.Set(manualFeed, byKey);
    host.Set(tag::DetectJobSeparator, 2);
    host.Set(blankSkip, 1);
    // Scan blocks this thread until the panel is used, so the buttons are pressed on another. That
    // thread copies `buttons`, which is gone once `operate` has returned.
    const auto operate = [&](std::vector<int> buttons) {
        return std::async(std::launch::async, [=, this] {
            AwaitPanel([=] { return panel; }, forSheets);
            scanner->PutPaper("blank, cheque");  // the batch begins with what is left out
            PressButtons(panel, buttons);
        });
    };
    {
        // The future has to be kept: a discarded one would wait for its thread at once, before
        // Scan could start. At the end of this block it waits until the buttons have been pressed.
        const auto hand = operate({PANEL_NEW_BATCH, PANEL_START});
        ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    }
    // The blank sheet came first and was left out, so the mark of the new batch has to pass to the
    // cheque behind it.
    EXPECT_EQ(host.Get(tag::JobSeparatorDetected), 1);
    host.driver.Send(message::Flush);  // the back isn't wanted
    PutPaper("");
    const auto hand = operate({PANEL_STOP});
    EXPECT_FALSE(host.Scan(page));
    EXPECT_EQ(host.end, error::NoPage);
}

TEST_F(PloverDialogs, BrightnessThatIsSetWhileTheScanWaitsIsThatOfTheNextSheet) {
    constexpr int panelMode = 1805, manualFeed = 2140, byKey = 2;
    host.SetKind(sim::ImageKind::Grey);
    host.Set(panelMode, 1);
    host.Set(manualFeed, byKey);
    // The steps are in the shared helper. It gets the scanner's name because that is the title by
    // which the panel's window is found.
    SetBrightnessWhileTheScanWaits(host, *scanner, Text(tag::ScannerId), "cheque");
}

// The first sheet of a batch is shown; what the operator changes then is how it arrives, and the others, too.
TEST_F(PloverDialogs, TheOperatorSeesTheFirstSheetAndChangesIt) {
    constexpr int panelMode = 1805, showsFirst = 1807, bothSides = 4;
    const std::string name = Text(tag::ScannerId);
    host.Set(tag::ScanType, bothSides);
    host.SetKind(sim::ImageKind::Grey);
    PutPaper("cheque*2");
    // Scanned without the panel, as the measure for the others: two sheets with two sides each
    // give four pages.
    const auto usual = host.ScanAll();
    host.Set(panelMode, 1);
    host.Set(showsFirst, 1);
    const auto scan = [&](std::vector<int> buttons, bool isLighter) {
        // Copies what it needs, since it runs on another thread while this one is busy scanning.
        // The name was read beforehand for the same reason.
        const auto operate = [=] {
            const HWND panel = AwaitPanel(name, whileItShowsOne);
            const HWND slider = GetDlgItem(panel, PANEL_BRIGHTNESS);
            if (isLighter) PostMessage(slider, WM_KEYDOWN, VK_END, 0);
            PressButtons(panel, buttons);
        };
        PutPaper("cheque*2");
        RunWaitingMessages();
        const auto hand = std::async(std::launch::async, operate);
        return host.ScanAll();
    };
    // Lighter pages have a smaller sum. It starts from 0LL so that it is added up in 64 bits; a
    // plain 0 would make it an int, too small for large pages.
    const auto ink = [](const DeliveredPage& page) {
        return std::accumulate(page.data.begin(), page.data.end(), 0LL);
    };
    const auto lighter = scan({PANEL_START}, true);
    ASSERT_EQ(lighter.size(), 4u) << host.ErrorText(host.end);
    for (std::size_t i = 0; i < 4; ++i) EXPECT_LT(ink(lighter[i]), ink(usual[i])) << i;

    host.Set(tag::Brightness, 128);
    // The slider is moved here too, and Undo is the one button pressed. It must take the change
    // back and let the scan go on, for four unchanged pages are expected.
    const auto asBefore = scan({PANEL_UNDO}, true);
    ASSERT_EQ(asBefore.size(), 4u) << host.ErrorText(host.end);
    for (std::size_t i = 0; i < 4; ++i) EXPECT_EQ(asBefore[i].data, usual[i].data) << i;
    EXPECT_EQ(host.Get(tag::Brightness), 128);

    // Stop at the first sheet discards that one as well: no page arrives, and the application
    // hears the same error as for an empty feeder.
    EXPECT_TRUE(scan({PANEL_STOP}, false).empty());
    EXPECT_EQ(host.end, error::NoPage);
}

// The second sheet is at the panel while the application, which has the first one, wants no more.
TEST_F(PloverDialogs, TheDriverCanBeClosedWhileThePanelShowsASheet) {
    constexpr int panelMode = 1805, showsFirst = 1807, when = 1806, all = 3;
    PutPaper("cheque*2");
    // Declared before `hand`, so it is destroyed after it: first the thread is waited for, then
    // the driver closes. By then one page has been taken and the second sheet has not been asked
    // for.
    DriverHost closing("plover");
    for (const auto& [id, value] :
         {std::pair(panelMode, 1), {showsFirst, 1}, {when, all}, {tag::ScanAhead, 1}})
        closing.Set(id, value);
    const auto hand = std::async(std::launch::async, [name = Text(tag::ScannerId)] {
        PressButtons(AwaitPanel(name, whileItShowsOne), {PANEL_START});
    });
    DeliveredPage page;
    EXPECT_TRUE(closing.Scan(page)) << closing.ErrorText(closing.end);
}

// Its slider moves what counts for the kind of image.
TEST_F(PloverDialogs, BrightnessAtThePanelChangesEnhancedTextToo) {
    constexpr int panelMode = 1805, showsFirst = 1807, enhancesText = 4880;
    const std::string name = Text(tag::ScannerId);
    host.Set(enhancesText, 1);
    PutPaper("cheque*2");
    const auto usual = host.ScanAll();
    host.Set(panelMode, 1);
    host.Set(showsFirst, 1);
    host.Set(tag::DetectJobSeparator, 2);
    PutPaper("cheque*2");
    RunWaitingMessages();
    const auto hand = std::async(std::launch::async, [&] {
        const HWND panel = AwaitPanel(name, whileItShowsOne);
        PostMessage(GetDlgItem(panel, PANEL_BRIGHTNESS), WM_KEYDOWN, VK_END, 0);
        // The new batch has to be begun before Start, which lets the shown sheet go.
        PressButtons(panel, {PANEL_NEW_BATCH, PANEL_START});
    });
    auto lighter = host.ScanAll();
    ASSERT_EQ(lighter.size(), 2u) << host.ErrorText(host.end);
    // The slider was moved at the first sheet, so a difference in the second shows that the change
    // lasts. `at` throws if the scan for comparison brought fewer pages.
    EXPECT_NE(lighter[1].data, usual.at(1).data);
    EXPECT_EQ(lighter[0].tags[tag::JobSeparatorDetected],
              1);  // the new batch begins with the sheet that is shown
    EXPECT_EQ(lighter[1].tags[tag::JobSeparatorDetected], 0);
}

TEST_F(PloverDialogs, TonesAreDrawn) {
    constexpr int more = 1036, gamma = 1341;
    constexpr char factor[] = "GammaFactorGrayFront";
    bool wasOpen = false;
    // 2.8 as a fraction. After the dialog was used and the settings were written, the file must
    // still say 14/5, not a rounded number.
    host.Load({{factor, "14/5"}});
    Open([&](HWND settings) {
        user.onDialog([&](HWND dialog) {
            user.onDialog([&](HWND tones) {
                wasOpen = true;
                Click(tones, TONE_BY_CURVE);
                End(tones);
            });
            Click(dialog, gamma);
            End(dialog);
        });
        Click(settings, more);
        End(settings);
    });
    EXPECT_TRUE(wasOpen);
    EXPECT_EQ(host.Get(1295), 1);
    host.driver.Send(message::WriteSettings);
    EXPECT_EQ(ReadIniText("plover-Brisca VM-46", factor, "", "setscan.ini"), "14/5");
    EXPECT_THAT(user.messages(), IsEmpty());
}

TEST_F(PloverDialogs, TheBackMayHaveABrightnessOfItsOwn) {
    constexpr int bothSides = 4, more = 1036, hasOwn = 1332, brightness = 1335;
    host.Set(tag::ScanType, bothSides);
    host.SetKind(sim::ImageKind::Grey);
    const auto scan = [&] {
        PutPaper("cheque");
        return host.ScanAll();
    };
    const auto usual = scan();
    Open([&](HWND settings) {
        user.onDialog([&](HWND dialog) {
            Click(dialog, hasOwn);
            Type(dialog, brightness, "200");
            End(dialog);
        });
        Click(settings, more);
        End(settings);
    });
    const auto lighter = scan();
    ASSERT_EQ(usual.size(), 2u);
    ASSERT_EQ(lighter.size(), 2u);
    const auto ink = [](const DeliveredPage& page) {
        return std::accumulate(page.data.begin(), page.data.end(), 0LL);
    };
    // Page 0 is the front and must not change at all; page 1 is the back, the one side that gets
    // the brightness typed above.
    EXPECT_EQ(ink(lighter[0]), ink(usual[0]));
    EXPECT_LT(ink(lighter[1]), ink(usual[1]));
}

}  // namespace
