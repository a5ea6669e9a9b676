// Controls whose template or setting has a fault.
#include "kit/dialogs/control.h"

#include <gmock/gmock.h>

#include "kit/dialogs/dialog_engine.h"
#include "kit/module/module.h"
#include "platform/system/module.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"

namespace {

// The dialog that Show made last. It stands outside the tests because the setting "Closing"
// destroys it from within a store.
HWND dialog = 0;

// A driver with one setting for each kind of trouble: "Closing" destroys the dialog while a
// control is still handling the click, "Refused" throws after the store, "Side" is plain, and
// "Endless" has far too many choices to list.
class SmallDriver final : public SDKDriverBaseC {
  public:
    SmallDriver() {
        static const Setting settings[] = {
            {.name = "Closing",
             .choice = choice::List({0, 1}),
             .afterStore = [](SDKTagBaseC&) { DestroyWindow(dialog); }},
            {.name = "Refused",
             .choice = choice::List({0, 1}),
             .afterStore = [](SDKTagBaseC&) { throw error::TimedOut; }},
            {.name = "Side", .choice = choice::List({0, 1, 2})},
            {.name = "Endless", .choice = choice::Range(0, 2000000000), .texts = {{-1, "None"}}},
        };
        AddTags(settings);
        for (SDKTagBaseC& tag : Tags()) tag.Init();
        // Controls belong to currentDriver from their creation on, so each test makes its driver
        // before it calls Show.
        currentDriver = this;
    }
    CapabilityTable GetCapabilityTable() const override { return {}; }
};

// Controls have the numbers 1, 2 ...
HWND Show(const char* className, std::initializer_list<const char*> texts) {
    // Makes a modeless dialog with one control of the class for each text.
    // CreateDialogIndirectParam returns at once, so the test itself can click, type and destroy
    // the window; the result is 0 when a control can't be created.
    DialogTemplate description;
    description.style = WS_POPUP | WS_VISIBLE;
    description.width = description.height = 50;
    for (int id = 0; const char* text : texts)
        AddControl(description, className, text, 0, ++id, 0, 0, 50, 14);
    // The plus turns the lambda into a function pointer. FALSE leaves each message to the default
    // handling, so none of SDKDialogFunc's work takes part here.
    const auto answer = +[](HWND, UINT, WPARAM, LPARAM) -> INT_PTR { return FALSE; };
    return dialog = CreateDialogIndirectParam(ThisModule(), description, 0, answer, 0);
}

// A setting that doesn't exist makes the creation of the whole dialog fail, with one message to
// the user and no control left in the driver's list.
TEST(Control, TellsWhichSettingIsMissing) {
    const ControlClasses classes;
    SmallDriver driver;
    ModalScript user;
    EXPECT_EQ(Show("SDKEdit", {"Nowhere,1"}), 0u);
    ASSERT_EQ(user.messages().size(), 1u);
    EXPECT_EQ(user.messages()[0].text, "Can't find tag (Nowhere)");
    EXPECT_TRUE(driver.GetControls().empty());
}

TEST(Control, SurvivesTheEndOfItsDialogAndErrors) {
    const ControlClasses classes;
    SmallDriver driver;
    ModalScript user;
    for (const char* className : {"SDKCheckBox", "SDKPushButton", "SDKRadio"}) {
        SCOPED_TRACE(className);
        // The click goes to the inner window, the first child of the control. By the time it
        // returns, the store has destroyed both, and the control must have left the driver's list.
        ClickControl(GetWindow(GetDlgItem(Show(className, {"Closing,1"}), 1), GW_CHILD));
        EXPECT_FALSE(IsWindow(dialog));
        EXPECT_TRUE(driver.GetControls().empty());

        ClickControl(GetWindow(GetDlgItem(Show(className, {"Refused,1"}), 1), GW_CHILD));
        EXPECT_EQ(driver.GetTagLong("Refused"), 0);
        // The error came after the store had begun, so both sides are checked: the setting is back
        // at 0 and the button doesn't look pressed.
        EXPECT_EQ(SendMessage(GetDlgItem(dialog, 1), BM_GETCHECK, 0, 0), 0);
        DestroyWindow(dialog);
    }
    // One message for each of the three classes, all from "Refused"; closing the dialog tells
    // nothing.
    EXPECT_EQ(user.messages().size(), 3u);
}

TEST(Control, TellsOnceThatItCantBeDrawn) {
    const ControlClasses classes;
    SmallDriver driver;
    ModalScript user;
    int told = 0;
    user.onMessage([&](const ShownMessage&) {  // windows behind the box go on working
        // Running messages inside the handler lets a further paint request arrive while the first
        // error is still on show. The bound of 3 ends the recursion if each paint should tell its
        // error again, so the test fails by its count instead of hanging.
        if (++told < 3) RunWaitingMessages();
        return IDOK;
    });
    Show("SDKOwnerDraw", {"0,FailToDraw"});
    RunWaitingMessages();
    EXPECT_EQ(told, 1);
    DestroyWindow(dialog);
}

// The Tab key must find a way into the group even when no button in it is on.
TEST(Control, LetsTabIntoAGroupWithoutAChosenButton) {
    const ControlClasses classes;
    SmallDriver driver;
    Show("SDKRadio", {"Side,1", "Side,2"});
    const auto entrance = [] { return GetDlgCtrlID(GetNextDlgTabItem(dialog, 0, FALSE)); };
    EXPECT_EQ(entrance(), 1);
    for (const int side : {2, 1, 0}) {
        driver.GetTagByName("Side").SetLong(0, side);
        driver.UpdateControls(false);
        // Values 2 and 1 lead to the button with that number. Value 0 belongs to neither button,
        // so the first one takes the Tab key: max(0, 1) is 1.
        EXPECT_EQ(entrance(), std::max(side, 1));
    }
    DestroyWindow(dialog);
}

TEST(Control, KeepsNoTypedTextThatIsntAValue) {
    const ControlClasses classes;
    SmallDriver driver;
    const HWND combo = GetWindow(GetDlgItem(Show("SDKComboBox", {"%2%Side"}), 1), GW_CHILD);
    // The order matters: the first case stores 2, and the second expects the nonsense to give way
    // to that 2.
    const std::pair<const char*, const char*> cases[] = {{"2", "2"}, {"nonsense", "2"}};
    for (const auto& [typed, kept] : cases) {
        SetFocus(combo);
        TypeText(GetWindow(combo, GW_CHILD), typed);
        // Taking the focus away ends the typing; only then is the text compared.
        SetFocus(0);
        EXPECT_EQ(WindowText(combo), kept) << typed;
    }
    DestroyWindow(dialog);
}

TEST(PropertySheet, TellsWhenAPageIsMissing) {
    SmallDriver driver;
    ModalScript user;
    EXPECT_EQ(driver.RunDialog(0, "PPG_NOWHERE", DialogIsSheet | DialogReportsCancel), error::Cancelled);
    ASSERT_EQ(user.messages().size(), 1u);
    EXPECT_EQ(user.messages()[0].caption, "Dialog Error");
    // DropSavedValues throws when no saved values are there, which shows that the failed sheet has
    // cleaned up what it saved.
    EXPECT_THROW(driver.GetTagByName("Side").DropSavedValues(), int) << "nothing is left to undo";
}

TEST(Control, DoesntWaitForEndlessChoices) {
    const ControlClasses classes;
    SmallDriver driver;
    for (const char* className : {"SDKComboBox", "SDKListBox", "SDKHSlider", "SDKHScroll", "SDKEdit"}) {
        const DWORD start = GetTickCount();
        // The same driver serves all classes, so the value goes on from where the last class left
        // it and only the difference counts.
        const TagLong before = driver.GetTagLong("Endless");
        const HWND control = GetDlgItem(Show(className, {"Endless,0,<spin>"}), 1);
        for (int i = 0; i < 10; ++i) PressKey(GetWindow(control, GW_CHILD), VK_DOWN);
        driver.UpdateControls(true);
        EXPECT_LT(GetTickCount() - start, 2000u) << className;
        // Ten key presses are ten steps of 1. The sign is dropped because the down key may raise
        // the value in one class and lower it in another.
        EXPECT_EQ(std::abs(driver.GetTagLong("Endless") - before), 10) << className;
        DestroyWindow(dialog);
    }
}

// Throws for WM_PAINT alone, so the control can be created and destroyed normally.
LRESULT FailToDraw(SDKDriverBaseC*, int, HWND, UINT message, WPARAM, LPARAM) {
    return message == WM_PAINT ? throw error::TimedOut : 0;
}

}  // namespace

// Makes the function known by the name that the control text "0,FailToDraw" asks for.
ExportTable ModuleExports() {
    return {{"FailToDraw", FailToDraw}};
}
