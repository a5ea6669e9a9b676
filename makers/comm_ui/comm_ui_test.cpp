/*
 * Drives the dialogs of both libraries as a user would and checks what reaches the caller's
 * structs and the settings file. Tests of lists first queue the user's actions with onDialog, then
 * call the exported function that opens the dialog; a call with a null `chosen` reads the file
 * without one. They share one settings file but use different sections of it. The last test checks
 * computed tables and needs no dialog.
 */
#include "makers/comm_ui/drop_outs.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>

#include "platform/controls/controls.h"
#include "platform/dialogs/dialog_faults.h"
#include "platform/system/locale.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/window/testing.h"

using testing::IsEmpty;

constexpr char file[] = "scanner.ini";
// Control numbers of the dialog; the fields for values follow each other from firstNumber on.
constexpr int name = 101, save = 102, firstNumber = 110;

struct CommUI : testing::Test {
    // Users have the texts where setup puts them.
    static void SetUpTestSuite() {
        // SCANNING_MODULES must be set to the folder that holds the texts.
        const std::string folder = LinuxPath(WindowsFolder() + "\\ORRINLT");
        std::filesystem::create_directories(folder);
        std::filesystem::copy(std::string(std::getenv("SCANNING_MODULES")) + "/TarqScnCommUI.loc", folder);
    }
    template <typename Function>
    Function* Find(const char* function) {
        return FindExport<Function>(LoadLibrary("TarqScnCommUI.dll"), function);
    }
    decltype(CommUICustomGamma)* gamma = Find<decltype(CommUICustomGamma)>("CommUICustomGamma");
    decltype(CommUICustomSize)* size = Find<decltype(CommUICustomSize)>("CommUICustomSize");
    ModalScript user;
};

static void Type(HWND dialog, int control, const char* text) {
    // Empties the field first, so that the typed text replaces what was there.
    SetDlgItemText(dialog, control, "");
    TypeText(GetDlgItem(dialog, control), text);
}
static void Press(HWND dialog, int button) {
    ClickControl(GetDlgItem(dialog, button));
}

TEST_F(CommUI, KeepsSizesThatTheScannerTakes) {
    constexpr CommUISizeLimits limits{480, 3020, 700, 25400};
    CommUISizes sizes;
    LONG chosen = -1;
    user.onDialog([](HWND dialog) {
        EXPECT_EQ(GetFocus(), GetDlgItem(dialog, name)) << "the list is empty";
        EXPECT_EQ(WindowText(GetDlgItem(dialog, firstNumber)),
                  GetUserDefaultLangID() == 0x0407 ? "210,0" : "210.0");
        EXPECT_THAT(CheckPages(dialog, ""), IsEmpty());
        Type(dialog, name, "Размер для квитанций");
        Type(dialog, firstNumber, "80,5");
        // 9999 mm are 99990 tenths, above the limit of 25400, so Save and OK each bring a message
        // and the dialog stays open.
        Type(dialog, firstNumber + 1, "9999");
        Press(dialog, save);  // too long
        Press(dialog, IDOK);  // still
        Type(dialog, firstNumber + 1, "300");
        Press(dialog, IDOK);  // what was typed counts
    });
    ASSERT_EQ(size(0, file, &limits, &sizes, &chosen), 0);
    EXPECT_EQ(chosen, 0);
    EXPECT_EQ(user.messages().size(), 2u);

    CommUISizes read;
    ASSERT_EQ(size(0, file, &limits, &read, nullptr), 0);
    ASSERT_EQ(read.count, 1);
    // The name has 20 characters but takes 38 bytes in UTF-8, and must come back from the file
    // whole.
    EXPECT_STREQ(read.items[0].name, "Размер для квитанций");
    // The comma counted as a decimal sign: 80,5 mm are 805 tenths.
    EXPECT_EQ(read.items[0].width, 805);
    EXPECT_EQ(read.items[0].length, 3000);
}

TEST_F(CommUI, KeepsTheColoursOfEachForm) {
    auto* edit = FindExport<decltype(MCDEditConditions)>(LoadLibrary("MCDControl.dll"), "MCDEditConditions");
    constexpr int remove = 103, second = firstNumber + 1, tolerance = firstNumber + 3;
    MCDConditions conditions;
    LONG chosen = -1;
    user.onDialog([](HWND dialog) {
        EXPECT_THAT(CheckPages(dialog, ""), IsEmpty());
        Type(dialog, name, "Tax forms");  // red and blue
        Press(dialog, save);
        Type(dialog, name, "Orders");
        // One step up from blue, the preferred second colour, is turquoise, with a hue of 180.
        PressKey(GetDlgItem(dialog, second), VK_UP);
        Type(dialog, tolerance, "40");
        Press(dialog, IDOK);
    });
    ASSERT_EQ(edit(0, file, &conditions, &chosen), 0);
    ASSERT_EQ(conditions.count, 2);
    // OK added the orders behind the tax forms, so the item chosen is the one at 1.
    EXPECT_EQ(chosen, 1);
    EXPECT_THAT(conditions.items[0].hues, testing::ElementsAre(0, 220, -1));

    user.onDialog([](HWND dialog) {  // the second one is marked
        EXPECT_EQ(WindowText(GetDlgItem(dialog, tolerance)), "40");
        // LB_SETCURSEL sends no notification, so the dialog is told by hand that the first item is
        // now marked.
        SendMessage(GetDlgItem(dialog, 100), LB_SETCURSEL, 0, 0);
        SendMessage(dialog, WM_COMMAND, MAKELONG(100, LBN_SELCHANGE), 0);
        Press(dialog, remove);
        Press(dialog, IDOK);
    });
    ASSERT_EQ(edit(0, file, &conditions, &chosen), 0);
    // The marked item was removed, so nothing is chosen.
    EXPECT_EQ(chosen, -1);
    ASSERT_EQ(edit(0, file, &conditions, nullptr), 0);
    ASSERT_EQ(conditions.count, 1);
    EXPECT_STREQ(conditions.items[0].name, "Orders");
    EXPECT_THAT(conditions.items[0].hues, testing::ElementsAre(0, 180, -1));
    EXPECT_EQ(conditions.items[0].tolerance, 40);
}

TEST_F(CommUI, ForgetsCurvesOfADialogThatIsCancelled) {
    CommUICurves curves;
    LONG chosen = -1;
    user.onDialog([](HWND dialog) {
        EXPECT_THAT(CheckPages(dialog, ""), IsEmpty());
        Type(dialog, name, "Light");
        Press(dialog, save);
        Press(dialog, IDCANCEL);
    });
    // Cancelling is no failure. The curve was saved within the dialog, yet neither it nor a choice
    // comes back.
    ASSERT_EQ(gamma(0, file, CommUIColour, &curves, &chosen), 0);
    EXPECT_EQ(curves.count, 0);
    EXPECT_EQ(chosen, -1);
}

TEST_F(CommUI, MakesCurvesThatGoFromBlackToWhite) {
    auto* table = Find<decltype(CommUIGetGammaTable)>("CommUIGetGammaTable");
    CommUITables straight, light;
    ASSERT_EQ(table({}, CommUIColour, &straight), 0);
    ASSERT_EQ(table({.gamma = 22}, CommUIGrey, &light), 0);
    // Ink of the default curve equals its index. Looking at the third table shows that colour
    // fills more than the first.
    for (int i = 0; i < 256; ++i) EXPECT_EQ(straight.ink[2][i], i);
    EXPECT_EQ(light.ink[0][0], 0);
    // A straight curve would have 155 here; a gamma of 22 gives 88.
    EXPECT_LT(light.ink[0][155], 105);
    EXPECT_EQ(light.ink[0][255], 255);
}
