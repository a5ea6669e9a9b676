// Indexing as an option library sets it up, and as its user does.
#include "options/marten.h"

#include <gmock/gmock.h>

#include "options/marten/resource.h"
#include "options/shared/index_blocks.h"
#include "options/shared/testing/dialog_hands.h"
#include "platform/controls/common_controls.h"
#include "platform/system/files.h"
#include "platform/system/module.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

constexpr char modeFile[] = "C:\\Kvt\\IAD\\NDXModes.INI";

class Marten : public testing::Test {
  protected:
    Marten() {
        // The folder and the WIN.INI entry must be in place before Initmarten, which looks for the
        // host's folder and falls back on the current directory if there is none.
        MakeSureDirectoryPathExists("C:\\Kvt\\");
        DeleteFile(modeFile);
        WritePrivateProfileString("ebv-kvt", "KvtDrvs", "C:\\Kvt", "WIN.INI");
        const MartenStart start{.language = 9};
        EXPECT_EQ(Find<InitmartenFunction>("Initmarten")(&start), 1);
        Find<SetDataPointersFunction>("SetDataPointers")(control_.data(), parameters_.data(), nullptr);
        // The library is one static object that may still be in the mode a former test chose.
        // SelectMode sets it back without touching the blocks.
        Find<ModeFunction>(selectMode)(0);
    }
    template <typename Function>
    Function* Find(const char* name) const {
        return FindExport<Function>(module_, name);
    }
    // The dialog is modal, so act has to be handed over beforehand; it runs while DlgIndexControl
    // waits and must close the dialog, whose answer comes back.
    LONG RunDialog(const std::function<void(HWND)>& act) {
        user_.onDialog(act);
        return Find<DlgIndexControlFunction>("DlgIndexControl")();
    }
    // Initialised before the constructor's body, which already looks up exports in it.
    const HMODULE module_ = LoadLibrary("marten");
    IndexControlBlock control_{};
    IndexParameterBlock parameters_{};
    ModalScript user_;
};

TEST_F(Marten, KeepsASetUpForEachMode) {
    IndexActions actions;
    actions[HasActions] = actions[IncrementCounter] = actions[SetMode] = 1;
    actions[NextMode] = 5;
    WriteActions(control_, PatchII, actions);
    IndexParameters parameters;
    parameters.patchLeft = 291;
    parameters.fixedText = "Größe 7";
    parameters.counters[0].delimiter = " ";
    parameters.flagDelimiter = "§";
    WriteParameters(parameters_, parameters);
    // 291 is 0x0123, stored with the high byte first: 0, 0, 1, 0x23.
    EXPECT_THAT(std::vector(parameters_.begin(), parameters_.begin() + 4), ElementsAre(0, 0, 1, 0x23));
    // The text starts at 66, so the third letter of Größe, 0xF6 in the Windows code page, is at
    // 68; in UTF-8 it would take two bytes.
    EXPECT_EQ(parameters_[68], 0xF6) << "a byte a letter";
    const IndexControlBlock control = control_;
    const IndexParameterBlock block = parameters_;

    const auto switchTo = Find<ModeFunction>(switchMode);
    EXPECT_EQ(switchTo(3), 3);
    EXPECT_EQ(control_, IndexControlBlock{});
    EXPECT_EQ(switchTo(16), 3);
    EXPECT_EQ(switchTo(0), 0);
    EXPECT_EQ(control_, control);
    EXPECT_EQ(parameters_, block);

    const std::string kept = ReadWholeFile(modeFile).value_or("");
    DeleteFile(modeFile);
    // A directory of that name keeps the file from being written. The blocks aren't empty, so
    // SwitchMode must stay in mode 0 and leave them as they are.
    ASSERT_TRUE(CreateDirectory(modeFile, nullptr));  // in its place
    EXPECT_EQ(switchTo(3), 0);
    EXPECT_EQ(control_, control);
    EXPECT_TRUE(RemoveDirectory(modeFile));
    WriteWholeFile(modeFile, kept);

    const std::string file = ReadWholeFile(modeFile).value_or("");
    EXPECT_THAT(file, HasSubstr("[INDEX_MODE_0]"));
    EXPECT_THAT(file, HasSubstr("ndx_C_PatchLeftX=291"));
    EXPECT_THAT(file, HasSubstr("ndx_P_Fix=Gr\xF6\xDF"
                                "e 7\r\n"))
        << "as in the block";
    // The name is filled up with the byte 0xB7 and each action takes three digits. The three 001
    // are the actions set to 1 above, and 005 is NextMode.
    EXPECT_THAT(
        file,
        HasSubstr("ndx_C_IA_PatchII\xB7\xB7\xB7\xB7\xB7\xB7\xB7=001,001,000,000,000,000,000,000,000,000,005,"
                  "000,001,000,000,000,000,000,000,000,000"));
}

TEST_F(Marten, ReadsItsMemoryBack) {
    parameters_[3] = 7;
    control_[0] = 1;
    std::string memory(2560, '\0');
    const auto save = Find<IndexMemoryFunction>("SaveMemory"), load = Find<IndexMemoryFunction>("LoadMemory");
    save(memory.data());
    // A second save must replace the first section; were it appended, find and rfind would meet
    // different places.
    save(memory.data());
    EXPECT_EQ(memory.find("marten Begin {"), memory.rfind("marten Begin {"));
    parameters_[3] = control_[0] = 0;
    load(memory.data());
    EXPECT_EQ(parameters_[3], 7);
    EXPECT_EQ(control_[0], 1);

    // The text looked for has 12 characters, so this changes the first one of the version. The
    // load must then leave the 8 alone.
    memory[memory.find("marten Vers=") + 12] = '9';
    parameters_[3] = 8;
    load(memory.data());
    EXPECT_EQ(parameters_[3], 8) << "another version's";
    load(nullptr);
    save(nullptr);
}

TEST_F(Marten, SharesABlockWithItsCaller) {
    // Another library's section in the same memory, each piece ended by a zero byte. The zeros are
    // added separately, since a literal would be cut off at the first.
    std::string memory = "ferret Begin {" + std::string(1, '\0') + "F_Threshold=" + std::string(300, '1') +
                         '\0' + "} End ferret" + '\0';
    memory.resize(2560);
    control_.fill(0x12);
    for (std::size_t event = 2; event < indexEvents; ++event) control_[4 * event + 3] = 0;
    for (std::size_t i = 0; i < parameters_.size(); ++i) parameters_[i] = i % 4 == 2 || i > 81;
    const IndexControlBlock control = control_;
    const IndexParameterBlock parameters = parameters_;
    Find<IndexSectionFunction>("SaveMemorySection")(memory.data(), "ferret Begin {", "} End ferret");
    control_.fill(0);
    parameters_.fill(1);
    Find<IndexSectionFunction>("LoadMemorySection")(memory.data(), "ferret Begin {", "} End ferret");
    for (int event = 0; event < indexEvents; ++event)
        EXPECT_EQ(ReadActions(control_, event), ReadActions(control, event)) << event;
    EXPECT_EQ(ReadParameters(parameters_).counters[1].trigger,
              ReadParameters(parameters).counters[1].trigger);
    EXPECT_THAT(memory, HasSubstr("F_Threshold=11111"));
}

TEST_F(Marten, ShowsHowTheIndexWillLook) {
    RunDialog([&](HWND dialog) {
        EXPECT_EQ(WindowText(dialog), "Parameter Configuration for Mode 1");
        const HWND counters = ShowPage(dialog, 1);
        TypeOver(counters, RESET_B, "12345");
        // With three digits the counter can't hold 12345; its last three, 345, remain.
        Choose(counters, DIGITS_B, 3);
        EXPECT_EQ(TextOf(counters, RESET_B), "345");
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(counters, RESET_C)));

        Choose(ShowPage(dialog, 2), FORMAT_SEQUENCE, RightAligned);
        EXPECT_EQ(TextOf(dialog, PREVIEW), "·······0");
        EXPECT_THAT(TextOf(dialog, ROOM_FOR_NUMBERS), StartsWith("7 of 15"));

        const HWND print = ShowPage(dialog, 3);
        EXPECT_EQ(TextOf(print, SHOWN_DIGITS_A + 1), "3 digits");
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(print, FORMAT_C)));
        Choose(print, FORMAT_B, Unformatted);
        EXPECT_EQ(TextOf(dialog, PREVIEW), "·······0?");
        EXPECT_THAT(TextOf(dialog, ROOM_FOR_NUMBERS), StartsWith("? of 15"));
        // Apply writes the blocks at once, so the 345 survives the Cancel below while ABC, typed
        // afterwards, is dropped.
        Click(dialog, BUTTON_APPLY);
        TypeOver(dialog, FIXED_TEXT, "ABC");
        Click(dialog, IDCANCEL);
    });
    const IndexParameters parameters = ReadParameters(parameters_);
    EXPECT_EQ(parameters.counters[1].reset, 345);
    EXPECT_EQ(parameters.sequenceFormat, RightAligned);
    EXPECT_EQ(parameters.fixedText, "") << "typed after Apply";
}

TEST_F(Marten, HasATextForThisComputer) {
    RunDialog([](HWND dialog) {
        TypeOver(dialog, FIXED_TEXT, "Desk 3");
        Click(dialog, FIXED_TEXT_LOCAL);
        Click(dialog, IDOK);
    });
    const auto switchTo = Find<ModeFunction>(switchMode);
    // Saves mode 0 with its mark for the local text, then opens mode 5, which has no section and
    // so starts without the mark.
    switchTo(5);
    RunDialog([](HWND dialog) {
        EXPECT_FALSE(IsDlgButtonChecked(dialog, FIXED_TEXT_LOCAL));
        Click(dialog, IDOK);
    });
    const auto select = Find<ModeFunction>(selectMode);
    // SelectMode takes over only the mark of mode 0; the blocks still hold mode 5.
    select(0);
    RunDialog([](HWND dialog) {
        EXPECT_TRUE(IsDlgButtonChecked(dialog, FIXED_TEXT_LOCAL));
        Click(dialog, IDCANCEL);
    });
    // Back to 5 before switching: SwitchMode saves the blocks under the mode in use, and with 0
    // selected the values of mode 5 would replace the text expected below.
    select(5);
    switchTo(0);
    EXPECT_EQ(ReadParameters(parameters_).fixedText, "Desk 3");
}

TEST_F(Marten, SetsRulesForEvents) {
    // Opens the rules from the parameter dialog. The next script has to be set before the click on
    // BUTTON_RULES, as that click returns only when the inner dialog has closed.
    const auto setRules = [&](const std::function<void(HWND)>& act) {
        const LONG result = RunDialog([&](HWND dialog) {
            Click(ShowPage(dialog, 0), SEARCH_FRONT);
            user_.onDialog(act);
            Click(dialog, BUTTON_RULES);
            Click(dialog, IDOK);
        });
        EXPECT_EQ(result, IDOK);
    };
    // Clicks at half the height of a line; x picks the part that is hit, 60 the text and 8 the
    // check mark.
    const auto clickLine = [](HWND dialog, int line, int x) {
        const HWND list = GetDlgItem(dialog, EVENTS);
        RECT place;
        SendMessage(list, LVM_GETITEMRECT, static_cast<WPARAM>(line), reinterpret_cast<LPARAM>(&place));
        ClickAt(list, x, (place.top + place.bottom) / 2);
    };
    setRules([&](HWND dialog) {
        clickLine(dialog, PatchII, 60);
        Click(ShowPage(dialog, 0), INCREMENT_COUNTER_A + 2);
        const HWND device = ShowPage(dialog, 2);
        Click(device, ENDORSER_ON);
        Click(device, ENDORSER_OFF);
        EXPECT_EQ(IsDlgButtonChecked(device, ENDORSER_ON), BST_UNCHECKED);
        clickLine(dialog, CounterTriggered, 60);
        EXPECT_EQ(TextOf(dialog, WHY_DISABLED), "The counter \"A\" is not in use!");
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(device, ENDORSER_ON)));
        // Taking the mark away shows the event without actions, and setting it again brings them
        // back, as the expected EndorserOff shows.
        clickLine(dialog, PatchII, 8);  // its mark
        EXPECT_EQ(IsDlgButtonChecked(device, ENDORSER_OFF), BST_UNCHECKED);
        clickLine(dialog, PatchII, 8);
        Click(dialog, IDOK);
    });
    IndexActions expected;
    expected[HasActions] = expected[IncrementCounter + 2] = expected[EndorserOff] = 1;
    EXPECT_EQ(ReadActions(control_, PatchII), expected);

    setRules([&](HWND dialog) {
        user_.onDialog([&](HWND reset) {
            EXPECT_EQ(TextOf(reset, RESET_EVENT), "Reset Actions for current Event \"Patchcode II\"");
            Click(reset, RESET_MODE);
            Click(reset, IDOK);
        });
        Click(dialog, BUTTON_RESET);
        Click(dialog, IDOK);
    });
    EXPECT_EQ(control_, IndexControlBlock{});
    EXPECT_EQ(parameters_, IndexParameterBlock{});
}

TEST_F(Marten, SavesAndLoadsIndexFiles) {
    WriteWholeFile("C:\\other.txt", "Dear Mrs Lindqvist");
    RunDialog([&](HWND dialog) {
        TypeOver(dialog, FIXED_TEXT, "Invoices");
        // Chosen before the click, since the file dialog is answered from inside it.
        user_.chooseFile("C:\\Kvt\\IAD\\Invoices.EMD");
        Click(dialog, BUTTON_SAVE);
        TypeOver(dialog, FIXED_TEXT, "Letters");
        // Not a set-up file: the load must give one message and leave Letters in place.
        user_.chooseFile("C:\\other.txt");
        Click(dialog, BUTTON_LOAD);
        EXPECT_EQ(TextOf(dialog, FIXED_TEXT), "Letters");
        user_.chooseFile("C:\\Kvt\\IAD\\Invoices.EMD");
        Click(dialog, BUTTON_LOAD);
        EXPECT_EQ(TextOf(dialog, FIXED_TEXT), "Invoices");
        Click(dialog, IDCANCEL);
    });
    ASSERT_EQ(user_.messages().size(), 1U);
    EXPECT_THAT(user_.messages()[0].text, HasSubstr("There is no index set-up in this file."));
}

TEST_F(Marten, LooksWellInBothLanguages) {
    const auto setLanguage = Find<LanguageFunction>("SetLang");
    for (const LONG language : {7, 9}) {
        EXPECT_EQ(setLanguage(language), language);
        const std::string name = "marten-" + std::to_string(language);
        RunDialog([&](HWND parameters) {
            EXPECT_THAT(LookAt(parameters, name + "-parameters"), IsEmpty());
            user_.onDialog([&](HWND rules) {
                EXPECT_THAT(LookAt(rules, name + "-rules"), IsEmpty());
                user_.onDialog([&](HWND reset) {
                    EXPECT_THAT(LookAt(reset, name + "-reset"), IsEmpty());
                    // Each dialog has to be closed before the click that opened it can return,
                    // hence the innermost first.
                    Click(reset, IDCANCEL);
                });
                Click(rules, BUTTON_RESET);
                Click(rules, IDCANCEL);
            });
            Click(parameters, BUTTON_RULES);
            Click(parameters, IDCANCEL);
        });
    }
    EXPECT_THAT(user_.messages(), IsEmpty());
    // Comes after the check for messages, because a language asked for by number is reported when
    // its module is missing; English remains.
    EXPECT_EQ(setLanguage(29), 9) << "there is no such module";
}

}  // namespace
