// The test driver's dialogs, used as a person would: by mouse and keys, and judged by what the controls show.
#include "kit/driver/testing/dialog_user.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/property_sheet.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "platform/system/time.h"
#include "runtime/lw1.h"

namespace {

using testing::HasSubstr;
using testing::IsEmpty;

// Numbers of controls in testdriver.rc
enum Setup {
    Mode = 1011,
    Resolution = 1013,
    PageSize = 1015,
    Automatic = 1020,
    Front = 1021,
    BothSides = 1022,
    ThresholdLabel = 1030,
    ThresholdSlider = 1031,
    Threshold = 1032,
    ThresholdFrame = 1034,
    Details = 1040,
    Properties = 1041,
    Area = 1042,
    Preview = 1043,
    Defaults = 1044,
    About = 1045,
};
// These are looked up in the dialog that Details opens. Tests for it go through the setup dialog
// first, so a failure to open that one shows up here too.
enum Detail {
    FeedIcon = 1100,
    FeedText = 1102,
    SheetDelay = 1104,
    Warnings = 1110,
    VolumeBar = 1121,
    VolumeText = 1122,
    NormalVolume = 1123,
    Status = 1131,
};
// Units and Width belong to the area dialog. ScanAhead and the two for the delay are on the first
// page of the properties, Operator is on the second, and Link is in the about dialog.
enum AreaOrSheet {
    Units = 1201,
    Width = 1203,
    ScanAhead = 1300,
    DelayText = 1302,
    DelayBar = 1303,
    Operator = 1311,
    Link = 1400
};

// A handler given to `user.onDialog` has to be there before the dialog opens, because the call
// that opens a modal dialog comes back after it has closed. The test's steps therefore run inside
// that call, as nested lambdas, one level for each dialog that is open.
class Dialogs : public testing::Test, protected DialogUser {
  protected:
    void SetUp() override {
        // A null key deletes the whole section, so that nothing stored by an earlier test is left.
        // This and the two entries after it come before the module is opened, to be in place
        // whenever it reads them.
        WritePrivateProfileString("testdriver", nullptr, nullptr, "setscan.ini");
        WritePrivateProfileString("testdriver", "Model", "ts-20", "setscan.ini");
        WritePrivateProfileString("testdriver", "Connection", "None", "setscan.ini");
        // If one of these fails, googletest skips the test's body but still runs TearDown, which
        // then closes a record that may not have been opened.
        ASSERT_GE(LW1_OpenModule(0, "testdriver", &driver), 0);
        ASSERT_EQ(LW1_LinkModule(&driver, 0, LPARAM{0}), 0);
    }
    void TearDown() override { LW1_CloseModule(&driver); }

    // Opens the settings and leaves them with OK, unless `use` has closed them already.
    ResultWord Open(std::function<void(HWND)> use, LPARAM flags = 0) {
        // The handler keeps its own copy of `use`. An ASSERT that fails in there leaves just
        // `use`, so the dialog is still closed here and the test doesn't hang. A dialog that has
        // been ended is hidden or gone, and IsWindowVisible is false for both, which prevents a
        // second OK.
        user.onDialog([=](HWND dialog) {
            use(dialog);
            if (IsWindowVisible(dialog)) Click(dialog, IDOK);
        });
        return driver.Send(message::ShowSetupDialog, 0, flags);
    }

    // Presses a button and uses the dialog that it opens; Cancel closes that one.
    void OpenInner(HWND dialog, int button, std::function<void(HWND)> use) {
        // As the way out is Cancel, changes made in `use` are undone unless it clicks OK itself.
        // Tests that want to keep something must do so.
        user.onDialog([=](HWND inner) {
            use(inner);
            if (IsWindowVisible(inner)) Click(inner, IDCANCEL);
        });
        Click(dialog, button);
    }

    // Visibility takes the windows around the control into account, while being enabled is asked
    // of the control alone. False can thus mean hidden, disabled or both.
    static bool IsUsable(HWND dialog, int id) {
        return IsWindowVisible(Inner(dialog, id)) && IsWindowEnabled(Inner(dialog, id));
    }
    // A box in its third, undetermined state counts as checked too, since BM_GETCHECK gives 2 for
    // it.
    static bool IsChecked(HWND dialog, int id) {
        return SendMessage(Inner(dialog, id), BM_GETCHECK, 0, 0) != 0;
    }
    // The key goes to whatever has the focus at that moment, so a Type, Click or SetFocus has to
    // come first.
    static void Press(int key) { PressKey(GetFocus(), key); }
    // The text goes to GetFocus() and not to the control itself, since a control may pass the
    // focus on to a window inside it. What is typed replaces the old text: "9999" typed over "128"
    // shows as "999", cut to three digits.
    static void Type(HWND dialog, int id, const char* text) {
        SetFocus(GetDlgItem(dialog, id));
        TypeText(GetFocus(), text);
    }
    // Ask again after PSM_SETCURSEL: the window of the page before is no longer the current one,
    // and its controls aren't those of the new page.
    static HWND Page(HWND sheet) {
        return static_cast<HWND>(SendMessage(sheet, PSM_GETCURRENTPAGEHWND, 0, 0));
    }

    ModuleRecord driver;
};

TEST_F(Dialogs, ShowWhatDependsOnAChoiceAtOnce) {
    Open([&](HWND dialog) {
        EXPECT_EQ(Text(dialog, Mode), "Black and White");
        EXPECT_TRUE(IsUsable(dialog, Threshold));
        SetFocus(GetDlgItem(dialog, Mode));
        // End goes to the last choice of the list and Home, further down, back to the first. No
        // Tab or Enter follows, because the other controls must react to the choice itself.
        Press(VK_END);
        EXPECT_NE(Text(dialog, Mode), "Black and White");
        for (const int control : {Threshold, ThresholdSlider, ThresholdLabel, ThresholdFrame})
            EXPECT_FALSE(IsUsable(dialog, control));
        EXPECT_EQ(Text(dialog, Threshold), "128");  // what it will be
        // The slider counts from 0 and the threshold from 1, so its position is one less: 127 for
        // 128, and 254 for the largest value, 255.
        EXPECT_EQ(SendMessage(Inner(dialog, ThresholdSlider), TBM_GETPOS, 0, 0), 127);
        Press(VK_HOME);
        EXPECT_TRUE(IsUsable(dialog, Threshold));

        Click(dialog, BothSides);
        EXPECT_TRUE(IsChecked(dialog, BothSides));
        EXPECT_FALSE(IsChecked(dialog, Automatic));
        // The click has left the focus on BothSides, and in a group of radio buttons an arrow key
        // moves the mark along with the focus, here to the one before it.
        Press(VK_UP);
        EXPECT_TRUE(IsChecked(dialog, Front));
    });
    // Opened a second time on the same driver, the dialog shows what the OK of the first one has
    // kept.
    Open([&](HWND dialog) { EXPECT_TRUE(IsChecked(dialog, Front)); });
}

TEST_F(Dialogs, StayOpenWithWhatTheyTakeInstead) {
    Open([&](HWND dialog) {
        const std::string resolution = Text(dialog, Resolution);
        Type(dialog, Resolution, "abc");
        // Enter stands for OK, but a value that can't be taken as typed holds the dialog open. The
        // field then shows what is valid: the resolution from before for "abc", and 255 for "999".
        // A further Enter would be needed to accept it.
        Press(VK_RETURN);
        ASSERT_TRUE(IsWindowVisible(dialog));
        EXPECT_EQ(Text(dialog, Resolution), resolution);
        Type(dialog, Threshold, "999");
        Press(VK_RETURN);
        ASSERT_TRUE(IsWindowVisible(dialog));
        EXPECT_EQ(Text(dialog, Threshold), "255");
        // The focus is still in the field after the refused Enter, so the arrow counts down from
        // the corrected value, 255 to 254.
        Press(VK_DOWN);
        EXPECT_EQ(Text(dialog, Threshold), "254");
        TypeText(GetFocus(), "30");  // in its place
        EXPECT_EQ(Text(dialog, Threshold), "30");
        OpenInner(dialog, Area, [&](HWND area) {
            const std::string width = Text(area, Width);
            for (const char* typed : {"40 ft", "8 1"}) {
                Type(area, Width, typed);
                Press(VK_RETURN);
                ASSERT_TRUE(IsWindowVisible(area));
                EXPECT_EQ(Text(area, Width), width);
            }
        });
    });
}

TEST_F(Dialogs, TakeWhatIsTyped) {
    Open([&](HWND dialog) {
        Type(dialog, Threshold, "9999");
        EXPECT_EQ(Text(dialog, Threshold), "999");  // as many digits as the largest value has
        // Leaving the field is what corrects it. While typing, 999 may stand there although it is
        // above the largest value; Tab brings it down to 255 and the slider to 254.
        Press(VK_TAB);
        EXPECT_EQ(Text(dialog, Threshold), "255");
        EXPECT_EQ(SendMessage(Inner(dialog, ThresholdSlider), TBM_GETPOS, 0, 0), 254);

        Type(dialog, Threshold, "x");
        Press(VK_TAB);
        EXPECT_EQ(Text(dialog, Threshold), "255");  // no number: it stays

        Type(dialog, Threshold, "40");
        Press(VK_UP);
        EXPECT_EQ(Text(dialog, Threshold), "41");
        SetFocus(GetDlgItem(dialog, ThresholdSlider));
        // Page Down moves the slider by 16: a threshold of 41 is position 40, which becomes 56,
        // and that is shown as 57.
        Press(VK_NEXT);
        EXPECT_EQ(Text(dialog, Threshold), "57");

        Type(dialog, Resolution, "350");
        Press(VK_TAB);
        EXPECT_EQ(Text(dialog, Resolution), "400");  // the nearest that the scanner has
        Type(dialog, Threshold, "77");
        // 77 is within the range, so this Enter does close the dialog. Open sees that and leaves
        // out its own OK, and the next dialog shows that the value was kept.
        Press(VK_RETURN);
        EXPECT_FALSE(IsWindowVisible(dialog));
    });
    Open([&](HWND dialog) { EXPECT_EQ(Text(dialog, Threshold), "77"); });
}

TEST_F(Dialogs, UndoWhatWasDoneBeforeCancel) {
    // Makes one change in the setup dialog and two in the dialog inside it, the first cancelled
    // and the second kept. It leaves a threshold of 10 and the left edge behind, both of which
    // still hang on how the outer dialog ends.
    const auto change = [&](HWND dialog) {
        Type(dialog, Threshold, "10");
        OpenInner(dialog, Details, [&](HWND details) {
            Click(details, FeedIcon);
            EXPECT_EQ(Text(details, FeedText), "Left edge");
            Press(VK_ESCAPE);
        });
        // Escape has undone the change of the inner dialog alone: the feed is at the top edge
        // again, while the 10 typed outside has to survive both visits.
        OpenInner(dialog, Details, [&](HWND details) {
            EXPECT_EQ(Text(details, FeedText), "Top edge");
            Click(details, FeedIcon);
            Click(details, IDOK);
        });
        EXPECT_EQ(Text(dialog, Threshold), "10");
    };
    Open([&](HWND dialog) {
        change(dialog);
        // Cancel must also take back what the inner dialog had confirmed with its OK, as that was
        // kept merely within the outer change. Hence the top edge in the dialog opened next.
        Click(dialog, IDCANCEL);
    });
    Open([&](HWND dialog) {
        EXPECT_EQ(Text(dialog, Threshold), "128");
        OpenInner(dialog, Details, [&](HWND details) { EXPECT_EQ(Text(details, FeedText), "Top edge"); });
    });
}

TEST_F(Dialogs, PressTheFocusedButtonAtEnter) {
    Open([&](HWND dialog) {
        bool isOpened = false;
        // The handler is set directly, since OpenInner would click the button and here Enter has
        // to press it.
        user.onDialog([&](HWND details) {
            isOpened = true;
            Click(details, IDCANCEL);
        });
        SetFocus(GetDlgItem(dialog, Details));
        Press(VK_RETURN);
        EXPECT_TRUE(isOpened);
        // Had Enter gone to the default button instead, OK would have closed the dialog. It must
        // also be enabled again, because a modal dialog disables its owner while it runs.
        EXPECT_TRUE(IsWindowVisible(dialog));
        EXPECT_TRUE(IsWindowEnabled(dialog));
    });
}

TEST_F(Dialogs, ShowRestrictedButtonsOnRequest) {
    Open([&](HWND dialog) { EXPECT_FALSE(IsUsable(dialog, Area)); });
    constexpr LPARAM showRestricted = 2;
    Open(
        [&](HWND dialog) {
            OpenInner(dialog, Area, [&](HWND area) {
                EXPECT_EQ(Text(area, Width), "8 1/2\"");
                // A comma is taken as the decimal sign, and the result is written as a fraction of
                // an inch: 2,5 becomes 2 1/2".
                Type(area, Width, "2,5");
                Press(VK_TAB);
                EXPECT_EQ(Text(area, Width), "2 1/2\"");
                SetFocus(GetDlgItem(area, Units));
                // Choosing another unit rewrites the width at once. Going down the list leads from
                // inches to centimetres and on to points.
                Press(VK_DOWN);
                EXPECT_THAT(Text(area, Width), HasSubstr("cm"));
                Press(VK_DOWN);
                EXPECT_THAT(Text(area, Width), HasSubstr("pt"));
            });
        },
        showRestricted);
}

TEST_F(Dialogs, SwitchSettingsOfAList) {
    Open([&](HWND dialog) {
        OpenInner(dialog, Details, [&](HWND details) {
            const HWND list = Inner(details, Warnings);
            // Searching from -1 starts before the first row, so this gives the first selected row,
            // or -1 if there is none.
            const auto current = [&] {
                return SendMessage(list, LVM_GETNEXTITEM, static_cast<WPARAM>(-1), LVNI_SELECTED);
            };
            const auto click = [&](int row, int x) {
                RECT place;
                SendMessage(list, LVM_GETITEMRECT, static_cast<WPARAM>(row),
                            reinterpret_cast<LPARAM>(&place));
                ClickAt(list, x, (place.top + place.bottom) / 2);
            };
            // Distances from the left edge of the list: 5 hits the mark, which switches a row
            // without selecting it, and 40 hits the words, which selects it.
            constexpr int mark = 5, text = 40;
            EXPECT_EQ(current(), 0);
            Click(details, FeedIcon);  // folded corners aren't seen from the left
            // Row 1 is off for this feed, so clicking it leaves the selection at row 0, and the
            // arrow key steps over it to row 2.
            click(1, text);
            EXPECT_EQ(current(), 0);
            Press(VK_DOWN);
            EXPECT_EQ(current(), 2);

            // The answer has to be known before the question appears. No leaves the dialog open
            // after the first OK; Space then switches row 2, the selected one, and the second OK
            // goes through without another question.
            user.answer("only warn about paper jams", IDNO);
            click(0, mark);
            EXPECT_EQ(current(), 2);
            Click(details, IDOK);
            EXPECT_TRUE(IsWindowVisible(details));
            PressKey(list, VK_SPACE);
            Click(details, IDOK);
            EXPECT_FALSE(IsWindowVisible(details));
        });
    });
    // One message for the whole test, which shows that the second OK didn't ask again.
    EXPECT_EQ(user.messages().size(), 1u);
}

TEST_F(Dialogs, StepThroughChoicesByBarsAndSliders) {
    Open([&](HWND dialog) {
        OpenInner(dialog, Details, [&](HWND details) {
            SetFocus(GetDlgItem(details, VolumeBar));
            Press(VK_DOWN);
            EXPECT_EQ(Text(details, VolumeText), "6");
            Press(VK_END);
            EXPECT_EQ(Text(details, VolumeText), "10");
            Click(details, NormalVolume);
            // The button moves the text and the bar together. The bar's position is the same
            // number as the text, unlike the threshold's slider, which is one lower.
            EXPECT_EQ(Text(details, VolumeText), "5");
            EXPECT_EQ(GetScrollPos(Inner(details, VolumeBar), SB_CTL), 5);

            const HWND edit = GetDlgItem(details, SheetDelay),
                       button = GetWindow(Inner(details, SheetDelay), GW_HWNDLAST);
            // The button is found as the last of the windows beside the edit's inner one. Clicking
            // what is inside it opens a slider that takes the focus and isn't a child of the edit,
            // yet the edit follows its steps.
            ClickControl(GetWindow(button, GW_CHILD));
            const HWND slider = GetFocus();
            EXPECT_FALSE(IsChild(edit, slider));
            Press(VK_RIGHT);
            Press(VK_RIGHT);
            EXPECT_EQ(Text(details, SheetDelay), "200");
            // The point lies far below the slider. A click outside destroys the slider and must
            // leave the dialog open.
            ClickAt(slider, 0, 500);
            EXPECT_FALSE(IsWindow(slider));
            EXPECT_TRUE(IsWindowVisible(details));
        });
    });
}

TEST_F(Dialogs, ExplainErrorsAndLeaveTheSettingsAsTheyWere) {
    Open([&](HWND dialog) {
        OpenInner(dialog, Properties, [&](HWND sheet) {
            EXPECT_EQ(WindowText(sheet), "Properties for ts-20");
            // Pages count from 0, so this turns to the second one.
            SendMessage(sheet, PSM_SETCURSEL, 1, 0);
            Type(Page(sheet), Operator, "Ann");
            EXPECT_THAT(user.messages(), IsEmpty());
            // These are 16 letters where 12 are allowed. The message comes while typing, and once
            // the focus has left, the first 12 remain: "Ann the Oper".
            Type(Page(sheet), Operator, "Ann the Operator");
            ASSERT_FALSE(user.messages().empty());
            EXPECT_THAT(user.messages().front().text, HasSubstr("names of up to 12 letters"));
            SetFocus(GetDlgItem(sheet, IDOK));
            EXPECT_EQ(Text(Page(sheet), Operator), "Ann the Oper");
        });
    });
}

TEST_F(Dialogs, SpreadSettingsOverPagesThatMayRefuseToGo) {
    Open([&](HWND dialog) {
        OpenInner(dialog, Properties, [&](HWND sheet) {
            Click(Page(sheet), ScanAhead);
            EXPECT_TRUE(IsChecked(Page(sheet), ScanAhead));
            SetFocus(GetDlgItem(Page(sheet), DelayBar));
            Press(VK_NEXT);
            EXPECT_EQ(Text(Page(sheet), DelayText), "500");
            SendMessage(sheet, PSM_SETCURSEL, 1, 0);
            Type(Page(sheet), Operator, "?");
            // The second page refuses "?", and that holds back the OK of the whole sheet,
            // including the changes on the first page. With a valid name the same OK closes it.
            Click(sheet, IDOK);
            EXPECT_TRUE(IsWindowVisible(sheet));
            Type(Page(sheet), Operator, "Ann");
            Click(sheet, IDOK);
            EXPECT_FALSE(IsWindowVisible(sheet));
        });
        OpenInner(dialog, Properties, [&](HWND sheet) {
            EXPECT_TRUE(IsChecked(Page(sheet), ScanAhead));
            // This takes the mark away, but OpenInner ends with Cancel, so the sheet opened after
            // it must show the mark again.
            Click(Page(sheet), ScanAhead);
        });
        OpenInner(dialog, Properties, [&](HWND sheet) { EXPECT_TRUE(IsChecked(Page(sheet), ScanAhead)); });
    });
}

TEST_F(Dialogs, ManageScannersThatAreShared) {
    constexpr int network = 1133, shared = 1520, stop = 1521, name = 1531, share = 1533;
    constexpr int localScanner = 1740, shareName = 1741;
    // Reads the first row of the list. The text stays empty if there is no such row.
    const auto listed = [&](HWND sheet) {
        char text[100] = "";
        SendMessage(Inner(Page(sheet), shared), LB_GETTEXT, 0, reinterpret_cast<LPARAM>(text));
        return std::string(text);
    };
    // Both texts are set before ConnectionSettings is sent, and the list is expected to show the
    // name "Desk" without anything typed in the dialogs.
    driver.Send(message::SetText, localScanner, "TS-20 on SCSI 2");
    driver.Send(message::SetText, shareName, "Desk");
    ASSERT_EQ(driver.Send(message::ConnectionSettings), 0);
    Open([&](HWND dialog) {
        OpenInner(dialog, Details, [&](HWND details) {
            OpenInner(details, network, [&](HWND sheet) {
                SendMessage(sheet, PSM_SETCURSEL, 1, 0);
                EXPECT_EQ(listed(sheet), "Desk");
                Click(Page(sheet), stop);
                EXPECT_EQ(listed(sheet), "None");
                Type(Page(sheet), name, "Hall");
                Click(Page(sheet), share);  // there is no scanner
                // Exactly one message also means that stopping to share, above, went without any.
                EXPECT_EQ(user.messages().size(), 1u);
            });
        });
    });
}

TEST_F(Dialogs, PutEverythingBackToDefaults) {
    Open([&](HWND dialog) {
        Type(dialog, Threshold, "3");
        Click(dialog, BothSides);
        // Neither change has been confirmed by OK, and the dialog stays open: the controls
        // themselves must go back, the typed 3 to 128 and the choice of sides as well.
        Click(dialog, Defaults);
        EXPECT_EQ(Text(dialog, Threshold), "128");
        EXPECT_FALSE(IsChecked(dialog, BothSides));
    });
}

TEST_F(Dialogs, LetTheApplicationScanAPreview) {
    // Static, because the lambda below becomes a plain function pointer and so can't capture
    // anything. The -1 tells "not called" from a call with number 0.
    static int scanned = -1;
    const auto scan =
        +[](SDKHandleBlock*, HWND, int number) -> ResultWord { return scanned = number, error::NoPage; };
    Open([&](HWND dialog) { EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, Preview))); });
    // Without a callback the button is disabled, as the dialog before this shows. The callback
    // notes its number and then returns NoPage, which the user must see as a message.
    driver.Send(message::SetLong, tag::PreviewCallback, reinterpret_cast<LPARAM>(scan));
    Open([&](HWND dialog) { Click(dialog, Preview); });
    EXPECT_EQ(scanned, 0);
    ASSERT_EQ(user.messages().size(), 1u);
    EXPECT_THAT(user.messages()[0].text, HasSubstr("No page was found"));
}

TEST_F(Dialogs, AskTheScannerNowAndThen) {
    Open([&](HWND dialog) {
        OpenInner(dialog, Details, [&](HWND details) {
            EXPECT_EQ(Text(details, Status), "Unknown");
            // The clock has to move first; the waiting messages are run after it, so that what has
            // become due is handled while the dialog is open.
            testclock::Advance(600);
            RunWaitingMessages();
            EXPECT_EQ(Text(details, Status), "No scanner, for trying out");
        });
    });
}

TEST_F(Dialogs, TellAboutTheScannerAndTheirOwnSettings) {
    const std::string opened = LinuxPath(WindowsFolder() + "\\opened.txt");
    // Set before the link is clicked, so that the address ends up in a file that the test can
    // read. The 1 replaces a value that is already there.
    setenv("SCANNING_OPENED", opened.c_str(), 1);
    Open([&](HWND dialog) {
        // Both keys must be down when the about dialog opens, as RunInnerDialog looks at them
        // then. The names switched on there are still shown in the dialog opened next.
        const HoldKey shift(VK_SHIFT), control(VK_CONTROL);
        OpenInner(dialog, About, [&](HWND about) {
            EXPECT_EQ(WindowText(about), "About the Duplex Scanner");
            ClickControl(GetDlgItem(about, Link));
            Click(about, IDOK);
        });
        OpenInner(dialog, Details,
                  [&](HWND details) { EXPECT_EQ(Text(details, VolumeText), "Tag[BeepVolume]"); });
    });
    // If the file is missing, this stays empty and the comparison at the end fails. fgets keeps
    // the line's end, which is why the expected text has one.
    char link[100] = "";
    if (FILE* file = fopen(opened.c_str(), "r")) {
        EXPECT_TRUE(fgets(link, sizeof(link), file));
        fclose(file);
    }
    EXPECT_STREQ(link, "https://support.example/ts\n");
}

}  // namespace
