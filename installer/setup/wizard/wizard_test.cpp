// The wizard's pages as their user meets them: shown, filled in and answered through messages.
#include "installer/setup/wizard/wizard.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "installer/run/testing.h"
#include "installer/script/texts.h"
#include "installer/setup/wizard/component_lists.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/dialog_faults.h"
#include "platform/system/environment.h"
#include "platform/system/paths.h"
#include "platform/system/time.h"
#include "platform/window/desktop.h"
#include "platform/window/testing.h"

namespace installer {
namespace {

using ::testing::HasSubstr;
using ::testing::IsEmpty;

// Read while globals are initialised, so the variable has to be set before the test program
// starts. The picture below is built from this path and has to stay after it.
const std::string productPages = std::string(std::getenv("SCANNING_SOURCE")) + "/installer/product/pages/";

// A box with an arrow into it.
const std::string setupPicture = [] {
    std::ifstream file(productPages + "../../setup/wizard/setup.png", std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
}();
// The colour of the arrow in that picture. Tests look for it at a chosen point to tell whether the
// picture was really drawn there.
constexpr COLORREF arrow = RGB(31, 111, 181);

// Null unless the variable is set, so each use asks first. Nothing that is expected depends on it.
const char* const pictures = std::getenv("WIZARD_PICTURES");  // a folder, for who wants to look at them

// An engine with a wizard in front of it, before the first statement.
struct WizardTest : ::testing::Test {
    WizardTest() {
        basics.setup.silent = false;
        basics.product.title = "Document Scanning";
        // Loading a page dereferences the engine, so this comes before any test can call Load.
        wizard.InitDialogs(engine);
        for (const auto& [name, value] : std::initializer_list<std::pair<const char*, const char*>>{
                 {"TITLE", "Document Scanning"},
                 {"VERSION", "2.4.1"},
                 {"VEXOLOGO", "TRUE"},
                 {"LICENSE", "FALSE"},
                 {"TARGETDIR", "C:\\Program Files\\Scanning\\"},
                 {"LANGUAGE", ""},
                 {"RUNAPP", "TRUE"},
                 {"MODIFY", "TRUE"},
                 {"REPAIR", "FALSE"},
                 {"REMOVE", "FALSE"},
                 {"NEWLINE", "\r\n"},
                 {"LASTERROR", "There isn't enough space on drive C:."}})
            engine.variables.SetVariable(name, value, "Test");
        ForceFolder("C:\\Program Files");
        // Load writes its page files here, and the licence and HTML tests put their documents in
        // the same folder.
        ForceFolder(basics.setup.supportFolder);
    }

    // Writes a page file and loads it as that of statement 0.
    Page& Load(const std::string& text, const std::string& rules = "") {
        const std::string file = basics.setup.supportFolder + "page.dfm";
        WriteWholeFile(file, text);
        // The rules lie beside the page under its full name with one more ending. They are written
        // even when empty, so the rules of an earlier Load don't stay behind.
        WriteWholeFile(file + ".kzef", rules);
        wizard.LoadDialog("0", file);
        wizard.BuildDialog("0");
        // The reference holds until the next Load, which replaces the page of statement 0 and
        // destroys this one.
        return *wizard.FindDialogForm("0");
    }
    HWND Control(const char* name, const char* key = "0") {
        // Neither lookup is checked here: the page must be loaded under this key and must have a
        // control of this name.
        return wizard.FindDialogForm(key)->FindControl(name)->window;
    }
    COLORREF ColorAt(const char* name, int x, int y) {
        // Waiting paint messages have to run first, or the pixel would still show what was there
        // before. The point counts from the control's own corner.
        RunWaitingMessages();
        const HDC dc = GetDC(Control(name));
        const COLORREF color = GetPixel(dc, x, y);
        ReleaseDC(Control(name), dc);
        return color;
    }
    void Choose(const char* name, UINT message, int item, UINT event) {
        SendMessage(Control(name), message, static_cast<WPARAM>(item), 0);
        // Selecting by message doesn't notify the parent, unlike a user's click, so the
        // notification is sent by hand. The event belongs in the high word of wParam: an event of
        // 1 becomes 0x10000.
        SendMessage(wizard.Window(), WM_COMMAND, event << 16, Control(name));
    }
    std::string Value(const char* name) { return engine.variables.GetVariable(name); }

    installer::testing::TestSetup basics;
    Script script{installer::testing::MakeScript({{.name = "Display Dialog"}})};
    // Stands before the engine, whose Host is given this wizard.
    SetupWizard wizard;
    Engine engine{script, basics.product, basics.setup, basics.messages,
                  Host{wizard, basics.noMedia, basics.packages, basics.progress, basics.log}};
    ModalScript user;
};

// --- Our own pages ---

TEST_F(WizardTest, ShowsTheProductsPagesWholeInEachLanguage) {
    engine.components.DefineComponent("Drivers", "The drivers of all scanner families.", true);
    engine.components.DefineComponent("Drivers\\Kestrel", "Desktop scanners.", true);
    engine.components.DefineComponent("Capture", "The program that scans to files.", false);
    engine.components.SetComponentSize("Drivers", 48'000'000);
    basics.progress.SetProgressValues("Copying: kestrel.qxn", 40);
    Texts keys, texts;
    for (const std::string& line : ReadLines(productPages + "German.txt").value_or(Texts())) {
        keys.push_back(line.substr(0, line.find('=')));
        // A line without '=' counts as its own translation: find gives npos, so the key is the
        // whole line, and npos + 1 is 0, so the text is the whole line too.
        texts.push_back(line.substr(line.find('=') + 1));
    }
    for (const std::string language : {"English", "German"}) {
        // English passes no keys, so there is nothing for the German texts to be matched with and
        // the pages keep their own words.
        engine.translations.Set(language == "German" ? keys : Texts(), {}, texts);
        for (const std::string& file : FindAllFiles(productPages + "*.dfm", false, false)) {
            const std::string name = FileNameWithoutExt(file);
            // The file's name serves as the key. In the second language the same keys are loaded
            // again, and each new page takes the place of the English one.
            wizard.LoadDialog(name, file);
            wizard.BuildDialog(name);
            const HWND window = wizard.ShowWizardDialog(name, false).window;
            // Puts the values set above, a file name and 40, on the current page, so that the
            // check for faults sees it filled.
            wizard.ShowProgress();
            RunWaitingMessages();
            Texts faults = FindDialogFaults(window);
            // Drops just the overlap faults of controls with an empty name; an overlap of a named
            // control, or another kind of fault, still fails the test.
            std::erase_if(faults, [](const std::string& fault) {  // texts lie on panels
                return fault.find("\"\": it lies over") != fault.npos;
            });
            EXPECT_THAT(faults, IsEmpty()) << language << " " << name;
            if (pictures)
                SaveWindowPicture(window, std::string(pictures) + "/" + name + "-" + language + ".png");
        }
    }
}

// --- Answers ---

TEST_F(WizardTest, AnswersAsTheTagsOfButtonsSay) {
    // In this test a tag of 1 answers 6 and a tag of 2 answers 7. A tag of 3 answers 2 once
    // cancelling is confirmed, and a tag of 5 answers 8 together with the name of the control,
    // here a label.
    Load(R"(object Page: TForm
  Caption = '$TITLE$'
  object Forward: TButton
    Tag = 1
    Default = True
  end
  object Backward: TButton
    Left = 100
    Tag = 2
  end
  object Stop: TButton
    Left = 200
    Tag = 3
    Cancel = True
  end
  object Advanced: TLabel
    Top = 40
    Caption = 'More'
    Tag = 5
  end
end)");
    const auto answer = [&](auto act) {
        // The act is registered before the page is shown, because a modal page doesn't return
        // until it has its answer.
        user.onDialog([&](HWND) { act(); });
        const PageAnswer given = wizard.ShowWizardDialog("0", true);
        // Result and button name are joined, so one string checks both: "6" also says that no name
        // was given.
        return std::to_string(given.result) + given.button;
    };
    EXPECT_EQ(answer([&] { ClickControl(Control("Forward")); }), "6");
    EXPECT_EQ(answer([&] { ClickControl(Control("Backward")); }), "7");
    EXPECT_EQ(answer([&] { ClickControl(Control("Advanced")); }), "8Advanced");
    // Return presses the button with Default = True, even though it isn't clicked.
    EXPECT_EQ(answer([&] { PressKey(wizard.Window(), VK_RETURN); }), "6");

    // The close box never closes a page, and Cancel has to be meant.
    user.answer("sure you want to cancel", IDNO);
    // Three attempts, one answer: the close message gives none, Stop is refused with No, and
    // Forward at last gives 6. Had one of the first two closed the page, the result would differ.
    EXPECT_EQ(answer([&] {
                  SendMessage(wizard.Window(), WM_CLOSE, 0, 0);
                  ClickControl(Control("Stop"));
                  EXPECT_FALSE(basics.progress.IsCancelled());
                  ClickControl(Control("Forward"));
              }),
              "6");
    {
        // Lives in its own block, so its Yes takes the place of the No above for just this one
        // showing.
        ModalScript means;
        means.answer("sure you want to cancel", IDYES);
        // Escape stands for the button with Cancel = True.
        EXPECT_EQ(answer([&] { PressKey(wizard.Window(), VK_ESCAPE); }), "2");
        EXPECT_TRUE(basics.progress.IsCancelled());
        EXPECT_FALSE(IsWindowEnabled(Control("Stop")));
    }
    // Showing the page again clears the cancel flag, and the button that was disabled by
    // cancelling can be used once more.
    EXPECT_EQ(answer([&] {
                  EXPECT_TRUE(IsWindowEnabled(Control("Stop")));
                  ClickControl(Control("Forward"));
              }),
              "6");
}

TEST_F(WizardTest, KeepsItsPlaceFromPageToPageOfOneSize) {
    const std::string page = "object Page: TForm\n ClientWidth = 300\n ClientHeight = 200\nend";
    Load(page);
    // Both keys load the same file, so the two pages surely have the same size. That is the
    // condition for taking over the place; otherwise the second would be centred.
    wizard.LoadDialog("1", basics.setup.supportFolder + "page.dfm");
    const HWND first = wizard.ShowWizardDialog("0", false).window;
    // Moves the page as a user would. Place reads the position from the window when the next page
    // comes.
    SetWindowPos(first, 0, 33, 44, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    RECT place;
    GetWindowRect(wizard.ShowWizardDialog("1", false).window, &place);
    EXPECT_EQ(place.left, 33);
    EXPECT_EQ(place.top, 44);
    EXPECT_FALSE(IsWindowVisible(first));
}

// --- Controls and variables ---

TEST_F(WizardTest, ShowsAndWritesVariables) {
    engine.variables.SetVariable("SERIAL", "AB12", "Test");
    engine.variables.SetVariable("NOTE", "one$NEWLINE$two", "Test");
    // A list variable holds one line for each chosen item, and the last one is ended by $NEWLINE$
    // as well.
    engine.variables.SetVariable("COLOURS", "Green$NEWLINE$", "Test");
    engine.variables.SetVariable("QUALITY", "3", "Test");
    engine.variables.SetVariable("SIZE", "A4", "Test");
    engine.variables.SetVariable("PARTS", "Extras$NEWLINE$", "Test");
    // Hint names the variable that a control shows and writes, and its letters may differ in case:
    // 'Serial' goes with SERIAL. TabOrder matters below, where full fields pass the focus on.
    Page& page = Load(R"(object Page: TForm
  object Serial: TMaskEdit
    EditMask = '>AA-99;0;_'
    Hint = 'Serial'
    TabOrder = 1
  end
  object Short: TEdit
    Top = 30
    Hint = 'Short'
    MaxLength = 4
    TabOrder = 2
  end
  object Note: TMemo
    Top = 60
    Hint = 'NOTE'
    TabOrder = 3
  end
  object Colours: TListBox
    Top = 90
    Height = 80
    MultiSelect = True
    Items.Strings = (
      'Red'
      'Green'
      'Blue')
    Hint = 'Colours'
  end
  object Quality: TTrackBar
    Top = 180
    Max = 5
    Hint = 'QUALITY'
  end
  object Size: TComboBox
    Top = 210
    Items.Strings = ('A4' 'A5')
    Hint = 'SIZE'
  end
  object Parts: TCheckListBox
    Top = 270
    Items.Strings = ('Engine' 'Extras')
    Hint = 'PARTS'
  end
  object Where: TLabel
    Top = 240
    Caption = 'Into $TARGETDIR$'
  end
end)");
    engine.variables.SetVariable("SHORT", "", "Test");
    wizard.ShowWizardDialog("0", false);

    EXPECT_EQ(WindowText(Control("Note")), "one\r\ntwo");
    EXPECT_EQ(page.Property(*page.FindControl("Quality"), "Position"), "3");
    EXPECT_EQ(WindowText(Control("Size")), "A4");
    // The variable ends in a backslash, which the label leaves out.
    EXPECT_EQ(WindowText(Control("Where")), "Into " + ShownPath("C:\\Program Files\\Scanning"));

    // MaxLength counts letters and not bytes: these four are six bytes in UTF-8, and all of them
    // still fit.
    TypeText(Control("Short"), "äbcß");  // the fourth letter moves on
    EXPECT_EQ(GetFocus(), Control("Note"));
    EXPECT_EQ(Value("SHORT"), "äbcß");
    SetWindowText(Control("Serial"), "");
    // The mask takes two letters and two digits and makes the letters capitals. So '!' and 'z' are
    // refused and the hyphen is filled in. The variable gets "ÄY78", without the hyphen, because
    // the mask's second part is 0.
    TypeText(Control("Serial"), "ä!y7z8");
    EXPECT_EQ(WindowText(Control("Serial")), "ÄY-78");
    EXPECT_EQ(Value("SERIAL"), "ÄY78");
    // The mask is full after its last digit, so the focus goes on to the field with TabOrder 2.
    EXPECT_EQ(GetFocus(), Control("Short"));

    SetWindowText(Control("Note"), "three\r\nfour");
    // The raw value shows how a line break is stored: as the name of a variable, not as the two
    // characters.
    EXPECT_EQ(engine.variables.GetVariableRaw("NOTE"), "three$NEWLINE$four");
    SendMessage(Control("Colours"), LB_SETSEL, TRUE, 0);
    SendMessage(page.Window(), WM_COMMAND, LBN_SELCHANGE << 16, Control("Colours"));
    // Green was already selected through the variable. The new value follows the order of the
    // list, so Red comes first although it was chosen last.
    EXPECT_EQ(engine.variables.GetVariableRaw("COLOURS"), "Red$NEWLINE$Green$NEWLINE$");
    SendMessage(Control("Size"), CB_SETCURSEL, 1, 0);
    SendMessage(page.Window(), WM_COMMAND, CBN_SELCHANGE << 16, Control("Size"));
    EXPECT_EQ(Value("SIZE"), "A5");
    // The variable named Extras, which is item 1. Checking item 0 then adds Engine in front of it,
    // again in the order of the list.
    EXPECT_TRUE(IsItemChecked(Control("Parts"), 1));
    CheckItem(Control("Parts"), 0, true);
    EXPECT_EQ(engine.variables.GetVariableRaw("PARTS"), "Engine$NEWLINE$Extras$NEWLINE$");

    wizard.EnterProgressMode("0");  // from now on others write them
    SetWindowText(Control("Note"), "five");
    // The text in the field has changed, yet the variable keeps its last value, since the page no
    // longer writes.
    EXPECT_EQ(engine.variables.GetVariableRaw("NOTE"), "three$NEWLINE$four");
}

TEST_F(WizardTest, ShowsPicturesOnPagesAndButtons) {
    const auto hex = [](const std::string& bytes) {
        std::string digits;
        // The byte has to be unsigned, or values above 127 would give a negative index into the
        // digits.
        for (const unsigned char byte : bytes)
            (digits += "0123456789ABCDEF"[byte / 16]) += "0123456789ABCDEF"[byte % 16];
        return "{" + digits + "}";
    };
    // Two pictures of 8 x 8 for one button: red on white, and all white.
    std::string glyph("\xB6\1\0\0BM\xB6\1\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\x10\0\0\0\x08\0\0\0\1\0\x18\0", 34);
    // 4 bytes of size and 54 of bitmap header; the part not given above is zero.
    glyph.resize(4 + 54, '\0');
    // Bitmap rows run from the bottom up, so y = 0 is the lowest row. It is white throughout,
    // which makes white the ground that gets cleared. A row takes 16 * 3 = 48 bytes and needs no
    // padding, so 54 + 8 * 48 = 438 bytes follow the size.
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 16; ++x) glyph += y > 0 && x < 8 ? std::string("\0\0\xFF", 3) : "\xFF\xFF\xFF";
    // The damaged picture claims a class name of 9 letters but has 5 bytes in all. PictureOf would
    // have to skip 10, so it returns nothing, and the page must still appear. The logo has no size
    // in front of its data, unlike the button's picture.
    Load(
        "object Page: TForm\n object Logo: TImage\n Width = 64\n Height = 64\n Stretch = True\n Picture.Data "
        "= " +
        hex("\x09TPngImage" + setupPicture) +
        "\n end\n object Damaged: TImage\n Left = 70\n Picture.Data = {0954506E67}\n end\n"
        " object Go: TBitBtn\n Top = 70\n Width = 75\n Height = 25\n Caption = 'Go'\n NumGlyphs = 2\n "
        "Glyph.Data = " +
        hex(glyph) +
        "\n end\n object Note: TPanel\n Top = 100\n Width = 200\n Height = 30\n Caption = 'Note'\n end\nend");
    const HWND window = wizard.ShowWizardDialog("0", false).window;
    EXPECT_EQ(ColorAt("Logo", 32, 10), arrow);
    int red = 0;
    // Walks across the button at half its height and counts the red points. Eight is the width of
    // the first picture, drawn at its own size.
    for (int x = 0; x < 75; ++x) red += ColorAt("Go", x, 12) == RGB(255, 0, 0);
    EXPECT_EQ(red, 8);
    if (pictures) SaveWindowPicture(window, std::string(pictures) + "/pictures.png");
}

TEST_F(WizardTest, CountsInTheFieldBesideArrows) {
    // Associate names a field that comes later in the file, so the link can't depend on the order
    // of the controls.
    Load(R"(object Page: TForm
  object Arrows: TUpDown
    Left = 60
    Width = 17
    Associate = Copies
    Min = 1
    Max = 3
    Position = 2
  end
  object Copies: TEdit
    Width = 60
    Hint = 'COPIES'
  end
end)");
    wizard.ShowWizardDialog("0", false);
    EXPECT_EQ(WindowText(Control("Copies")), "2");
    // The click near the top hits the upper arrow. The first takes 2 to 3, and the second changes
    // nothing, because Max is 3.
    ClickAt(Control("Arrows"), 8, 3);
    ClickAt(Control("Arrows"), 8, 3);
    EXPECT_EQ(Value("COPIES"), "3");
}

TEST_F(WizardTest, FindsFilesByDriveFolderAndKind) {
    ForceFolder("C:\\Scans\\Old");
    for (const char* file : {"a.txt", "b.jpg", "c.png"})
        WriteWholeFile("C:\\Scans\\" + std::string(file), "");
    engine.variables.SetVariable("PLACE", "C:\\Scans", "Test");
    engine.variables.SetVariable("ITEM", "C:\\Scans", "Test");
    // The lists steer each other: the drive its folder list, the folder its file list, and the
    // filter the same file list. PLACE is shared by three of them, while ITEM belongs to the shell
    // list alone.
    Load(R"(object Page: TForm
  object Drive: TDriveComboBox
    DirList = Folder
  end
  object Folder: TDirectoryListBox
    Left = 100
    Width = 150
    Height = 100
    FileList = Files
    Hint = 'PLACE'
  end
  object Files: TFileListBox
    Left = 260
    Height = 100
    Hint = 'PLACE'
  end
  object Kinds: TFilterComboBox
    Top = 30
    FileList = Files
    Filter = 'Pictures|*.jpg;*.png|Texts|*.txt'
  end
  object Items: TPTShellList
    Left = 100
    Top = 110
    Width = 150
    Height = 70
    Hint = 'ITEM'
  end
  object Around: TPTShellCombo
    Top = 60
    Hint = 'PLACE'
  end
end)");
    const HWND window = wizard.ShowWizardDialog("0", false).window;
    const auto items = [&](const char* name) {
        std::string all;
        for (int i = 0; i < SendMessage(Control(name), LB_GETCOUNT, 0, 0); ++i) {
            // The text goes into a fixed buffer, so names in this test have to stay below 100
            // bytes. Each item is followed by a space, the last one too.
            char item[100] = {};
            SendMessage(Control(name), LB_GETTEXT, static_cast<WPARAM>(i), reinterpret_cast<LPARAM>(item));
            all += std::string(item) + " ";
        }
        return all;
    };
    if (pictures) SaveWindowPicture(window, std::string(pictures) + "/places.png");
    // The filter's first entry is in force from the start, which leaves a.txt out.
    EXPECT_EQ(items("Files"), "b.jpg c.png ");
    Choose("Kinds", CB_SETCURSEL, 1, CBN_SELCHANGE);
    EXPECT_EQ(items("Files"), "a.txt ");
    Choose("Folder", LB_SETCURSEL, 2, LBN_SELCHANGE);
    EXPECT_EQ(items("Files"), "");
    Choose("Drive", CB_SETCURSEL, 0, CBN_SELCHANGE);
    EXPECT_EQ(Value("PLACE"), "C:\\");

    // The shell list has the way up first, then folders with a backslash, then files. The filter
    // doesn't touch it, so a.txt is there.
    EXPECT_EQ(items("Items"), ".. Old\\ a.txt b.jpg c.png ");
    // One click writes the folder to the variable but leaves the list where it is. The double
    // click below goes into it, and as Old is empty, just the way up remains.
    Choose("Items", LB_SETCURSEL, 1, LBN_SELCHANGE);
    EXPECT_EQ(Value("ITEM"), "C:\\Scans\\Old");
    Choose("Items", LB_SETCURSEL, 1, LBN_DBLCLK);
    EXPECT_EQ(items("Items"), ".. ");
    Choose("Items", LB_SETCURSEL, 0, LBN_SELCHANGE);
    // The way up stands for the parent of the folder shown, and its full path is stored, not the
    // dots.
    EXPECT_EQ(Value("ITEM"), "C:\\Scans");
}

TEST_F(WizardTest, AsksOnceWhetherToUseAFolderThatOthersCanChange) {
    if (geteuid() == 0) GTEST_SKIP() << "root installs nothing there";
    Load(
        "object Page: TForm\n object Folder: TEdit\n Hint = 'TARGETDIR'\n Tag = 2\n end\n"
        " object Next: TButton\n Top = 30\n Tag = 1\n end\nend");
    const std::string open = LinuxPath("C:\\open");
    std::filesystem::create_directory(open);
    // Set in a step of its own, because the umask would take rights away from a folder while it is
    // being created.
    std::filesystem::permissions(open, std::filesystem::perms::all);
    user.answer("use this folder all the same", IDNO);
    // The first click gets No and the page stays open. The inner script then answers Yes to the
    // same question, and the page closes.
    user.onDialog([&](HWND) {
        SetWindowText(Control("Folder"), (open + "/scanning").c_str());
        ClickControl(Control("Next"));
        ModalScript agrees;
        agrees.answer("use this folder all the same", IDYES);
        ClickControl(Control("Next"));
        EXPECT_EQ(agrees.messages().size(), 1u);
    });
    EXPECT_EQ(wizard.ShowWizardDialog("0", true).result, PageNext);
    user.onDialog([&](HWND) { ClickControl(Control("Next")); });
    EXPECT_EQ(wizard.ShowWizardDialog("0", true).result, PageNext);
    // The two are the No and the Yes. Showing the page again adds none, so the Yes is remembered
    // for this folder.
    EXPECT_EQ(user.messages().size(), 2u);
}

TEST_F(WizardTest, GoesOnOnlyWithAFolderThatCanBeMade) {
    Load(
        "object Page: TForm\n object Folder: TEdit\n Hint = 'TARGETDIR'\n Tag = 2\n end\n"
        " object Next: TButton\n Top = 30\n Tag = 1\n end\nend");
    // A file stands where the first path needs a folder, so that path can never be made.
    WriteWholeFile("C:\\notes.txt", "");
    user.answer("notes.txt\" is in the way", IDOK);
    user.onDialog([&](HWND) {
        // The first folder brings the message and leaves the page open, which is why the second
        // can be tried in the same dialog.
        for (const char* folder : {"/notes.txt/scanning", "/new/scanning"}) {
            SetWindowText(Control("Folder"), (LinuxPath("C:\\") + folder).c_str());
            ClickControl(Control("Next"));
        }
    });
    EXPECT_EQ(wizard.ShowWizardDialog("0", true).result, PageNext);
    EXPECT_EQ(user.messages().size(), 1u);
    // Typed as a Linux path, stored as a Windows one.
    EXPECT_EQ(Value("TARGETDIR"), "C:\\new\\scanning");
}

TEST_F(WizardTest, AsksWhetherToGoOnWithTooLittleRoom) {
    Load(
        "object Page: TForm\n object Free: TStaticText\n Tag = 5\n end\n"
        " object Next: TButton\n Top = 30\n Tag = 1\n end\nend");
    engine.variables.SetVariable("TARGETDIR", "C:\\Probe", "Test");
    engine.components.DefineComponent("Maps", "", true);
    // 2 to the power of 60 bytes is more than a test machine's drive has free. The shift needs the
    // 64-bit type, as an int can't hold the result.
    engine.components.SetComponentSize("Maps", std::int64_t{1} << 60);
    Texts asked;
    // No to the first question and Yes to those after it, so the two clicks below need both
    // answers to close the page.
    user.onMessage([&](const ShownMessage& message) {
        asked.push_back(message.text);
        return asked.size() == 1 ? IDNO : IDYES;
    });
    user.onDialog([&](HWND) {
        for (int click = 0; click < 2; ++click) ClickControl(Control("Next"));
    });
    EXPECT_EQ(wizard.ShowWizardDialog("0", true).result, PageNext);
    EXPECT_EQ(asked.size(), 2u);
    user.onDialog([&](HWND) { ClickControl(Control("Next")); });
    EXPECT_EQ(wizard.ShowWizardDialog("0", true).result, PageNext);
    EXPECT_EQ(asked.size(), 2u) << "he has said so";
}

TEST_F(WizardTest, FollowsThePagesRules) {
    // The rules lead on to each other. A checked Accept enables Next, and that sets the text of
    // Copy. Copy can still be written to, so Next is hidden, and a hidden Next makes Copy
    // read-only. The last line isn't a rule and must not disturb the others.
    Load(R"(object Page: TForm
  object Accept: TRzCheckBox
    Hint = 'LICENSE'
  end
  object Next: TButton
    Top = 30
    Enabled = False
  end
  object Copy: TEdit
    Top = 60
  end
end)",
         "IF (Accept.Checked = True)  THEN  Next.Enabled := True;\r\n"
         "IF (Accept.Checked <> True)  THEN  Next.Enabled := False;\r\n"
         "IF (Next.Enabled = True)  THEN  Copy.Text := Accept.Name;\r\n"
         "IF (Copy.ReadOnly = False)  THEN  Next.Visible := false;\r\n"
         "IF (Next.Visible = False)  THEN  Copy.ReadOnly := TRUE;\r\n"
         "no rule\r\n");
    wizard.ShowWizardDialog("0", false);
    // LICENSE is FALSE in this fixture, so the second rule already holds when the page appears.
    EXPECT_FALSE(IsWindowEnabled(Control("Next")));
    ClickControl(Control("Accept"));
    // Another rule hides the button at the same time. Being enabled and being visible are separate
    // states, so this still holds.
    EXPECT_TRUE(IsWindowEnabled(Control("Next")));
    // The right side of a rule may name a property of another control: the text is the name of
    // Accept, not the words "Accept.Name".
    EXPECT_EQ(WindowText(Control("Copy")), "Accept");
    EXPECT_NE(GetWindowLong(Control("Copy"), GWL_STYLE) & ES_READONLY, 0);
    EXPECT_EQ(Value("LICENSE"), "TRUE");
    ClickControl(Control("Accept"));
    EXPECT_FALSE(IsWindowEnabled(Control("Next")));
}

TEST_F(WizardTest, ShowsOneSheetAtATime) {
    // ActivePage picks the second sheet, so the first has to start hidden. The string 'Sheets\A5 '
    // + 'and less' is one item in two pieces, and its backslash puts it below Sheets in the tree.
    Load(R"(object Page: TForm
  object Tabs: TPageControl
    Width = 300
    Height = 150
    ActivePage = Second
    object First: TTabSheet
      Caption = 'First'
      object One: TEdit
      end
    end
    object Second: TTabSheet
      Caption = 'Second'
      object Two: TEdit
        Text = 'on the second'
      end
      object Papers: TTreeView
        Top = 30
        Width = 130
        Height = 80
        Hint = 'PAPER'
        Items.Strings = ('Sheets\A4' 'Sheets\A5 ' + 'and less' 'Rolls')
      end
      object Round: TShape
        Left = 140
        Top = 30
        Width = 100
        Height = 40
        Shape = stEllipse
        Brush.Color = clRed
      end
      object Ring: TShape
        Left = 140
        Top = 75
        Width = 100
        Height = 40
        Shape = stCircle
        Brush.Color = clRed
      end
    end
  end
end)");
    engine.variables.SetVariable("PAPER", "A5 and less", "Test");
    // Load has built the page before PAPER had its value, so it is built again to take that up.
    wizard.BuildDialog("0");
    const HWND window = wizard.ShowWizardDialog("0", false).window;
    EXPECT_FALSE(IsWindowVisible(Control("One")));
    EXPECT_TRUE(IsWindowVisible(Control("Two")));
    // The variable holds just the item's own name, yet the item is found below its parent.
    EXPECT_EQ(TreePath(Control("Papers"), NextTreeItem(Control("Papers"), TVGN_CARET, 0)),
              "Sheets\\A5 and less");
    InvalidateRect(Control("Tabs"), nullptr, TRUE);  // paints over nothing that lies on them
    EXPECT_EQ(ColorAt("Round", 50, 20), RGB(255, 0, 0));
    // The point lies in the corner of the 100 x 40 area. Measured from the centre it gives 0.71 +
    // 0.36, more than 1, so it is outside the ellipse; a rectangle would have covered it.
    EXPECT_NE(ColorAt("Round", 8, 8), RGB(255, 0, 0));
    // A circle in this area is 40 across and reaches from x = 30 to 70, so 25 is outside. An
    // ellipse over the full width would be red here.
    EXPECT_NE(ColorAt("Ring", 25, 20), RGB(255, 0, 0));
    if (pictures) SaveWindowPicture(window, std::string(pictures) + "/tabs.png");
    // Hits the tab of the first sheet, after which the two have to change places.
    ClickAt(Control("Tabs"), 10, 10);
    EXPECT_TRUE(IsWindowVisible(Control("One")));
    EXPECT_FALSE(IsWindowVisible(Control("Two")));
}

TEST_F(WizardTest, PutsTheProductsFolderBelowTheChosenOne) {
    engine.variables.SetVariable("TARGETDIR", "C:\\Program Files\\Vendor\\App", "Test");
    Load(R"(object Page: TForm
  object Folder: TEdit
    Hint = 'TARGETDIR'
    Tag = 2
  end
  object Browse: TButton
    Top = 30
    Tag = 4
  end
  object Below: TDirectoryListBox
    Top = 60
    Height = 90
    Hint = 'TARGETDIR'
    Tag = 100
  end
end)");
    ForceFolder("C:\\Apps");
    ForceFolder("C:\\Prog");
    wizard.ShowWizardDialog("0", false);
    // The product's own part, Vendor\App, is kept below the choice. The drive alone gives back
    // Program Files, although the row before has left Apps in the variable. C:\Prog shares its
    // letters with C:\Program Files but is another folder, so names have to be compared whole.
    for (const auto& [chosen, target] : std::initializer_list<std::pair<const char*, const char*>>{
             {"C:\\Apps", "C:\\Apps\\Vendor\\App"},
             {"C:\\", "C:\\Program Files\\Vendor\\App"},
             {"C:\\Prog", "C:\\Prog\\Vendor\\App"}}) {
        user.chooseFile(chosen);
        ClickControl(Control("Browse"));
        EXPECT_EQ(Value("TARGETDIR"), target);
    }
    user.chooseFile("");  // cancelled
    ClickControl(Control("Browse"));
    EXPECT_EQ(Value("TARGETDIR"), "C:\\Prog\\Vendor\\App");
    char listed[100] = {};
    SendMessage(Control("Below"), LB_GETTEXT, 1, reinterpret_cast<LPARAM>(listed));
    // Of the target just Prog exists. It is item 1 below the drive and indented by three spaces.
    EXPECT_STREQ(listed, "   Prog");
}

// --- Components ---

TEST_F(WizardTest, ChoosesComponentsByTheirMenu) {
    Components& components = engine.components;
    // Each starts unselected. The backslashes make the tree, so Tables is inside Common, which
    // becomes fixed just below.
    for (const char* name :
         {"Drivers", "Drivers\\Kestrel", "Drivers\\Common", "Drivers\\Common\\Tables", "Drivers\\Hidden"})
        components.DefineComponent(name, std::string("About ") + name, false);
    components.SetFixed("Drivers\\Common", true);
    components.SetHidden("Drivers\\Hidden", true);
    components.SetComponentSize("Drivers\\Kestrel", 2'000'000);
    Load(R"(object Page: TForm
  object Tree: TTreeView
    Width = 200
    Height = 150
    Tag = 1
  end
  object About: TStaticText
    Top = 160
    Tag = 2
  end
  object Needed: TStaticText
    Top = 180
    Tag = 4
  end
end)");
    wizard.ShowWizardDialog("0", false);
    // The first component is selected as soon as the page appears, so its description is there
    // without a click.
    EXPECT_EQ(WindowText(Control("About")), "About Drivers");

    // The menu's entries by position, counted from 1.
    enum Choice { Alone = 1, Entire, Unavailable };
    const auto chosen = [&] {
        std::string marks;
        // One sign for each component, in the order of their definition: Drivers, Kestrel, Common,
        // Tables, Hidden.
        for (const Component& component : components.All()) marks += component.state == "TRUE" ? '+' : '-';
        return marks;
    };
    // The click has to land on the icon of the first row: 24 from the left and 17 / 2 = 8 from the
    // top.
    constexpr int icon = 24, row = 17;
    user.chooseMenuItem(Entire);
    ClickAt(Control("Tree"), icon, row / 2);
    RunWaitingMessages();
    // Drivers and Kestrel are chosen, Common and Tables stay out, and Hidden comes along although
    // the tree doesn't show it.
    EXPECT_EQ(chosen(), "++--+") << "a fixed component stays as it is, with all that is in it";
    user.chooseMenuItem(Unavailable);
    ClickAt(Control("Tree"), icon, row / 2);
    RunWaitingMessages();
    EXPECT_EQ(chosen(), "-----");

    PressKey(Control("Tree"), VK_DOWN);
    EXPECT_EQ(WindowText(Control("About")), "About Drivers\\Kestrel");
    user.chooseMenuItem(Alone);
    // The menu key opens the same menu for the selected row, without the mouse.
    PressKey(Control("Tree"), VK_APPS);
    EXPECT_EQ(chosen(), "++---") << "what is around a chosen component is chosen, too";
    // 2,000,000 / 1024 is 1953.1, shown without its fraction. The other components have no size.
    EXPECT_EQ(WindowText(Control("Needed")), "1,953 KB");

    // Space takes Kestrel away first and leaves Drivers chosen; pressed again, it brings Kestrel
    // back.
    for (const char* marks : {"+----", "++---"}) {
        PressKey(Control("Tree"), VK_SPACE);
        RunWaitingMessages();
        EXPECT_EQ(chosen(), marks);
    }
}

TEST_F(WizardTest, ChoosesComponentsInACheckList) {
    engine.components.DefineComponent("Drivers", "", true);
    engine.components.DefineComponent("Drivers\\Kestrel", "", true);
    engine.components.DefineComponent("Runtime", "", true);
    engine.components.SetFixed("Runtime", true);
    Load("object Page: TForm\n object List: TCheckListBox\n Width = 200\n Height = 150\n Tag = 1\n end\nend");
    wizard.ShowWizardDialog("0", false);
    const auto uncheck = [&](int item) {
        LVITEM change;
        // The check mark is kept in the state image, from bit 12 on: 1 there means unchecked and 2
        // checked.
        change.state = 1 << 12;
        change.stateMask = LVIS_STATEIMAGEMASK;
        SendMessage(Control("List"), LVM_SETITEMSTATE, item, reinterpret_cast<LPARAM>(&change));
    };
    // Item 0 is Drivers, and unchecking it takes Kestrel with it, which has no row of its own. So
    // item 1 is Runtime, which is fixed: its change is refused and its mark is still 2 at the end.
    uncheck(0);
    uncheck(1);
    EXPECT_FALSE(engine.components.IsComponentSelected("Drivers\\Kestrel"));
    EXPECT_TRUE(engine.components.IsComponentSelected("Runtime"));
    EXPECT_EQ(SendMessage(Control("List"), LVM_GETITEMSTATE, 1, LVIS_STATEIMAGEMASK), 2 << 12);
}

// As if its user had changed it; each once, whatever others say.
TEST_F(WizardTest, WhatARuleChangesIsChosen) {
    engine.variables.SetVariable("FULL", "TRUE", "Test");
    // One click on Small sets off three rules. The last two rules turn the text of E into each
    // other's condition and would never come to rest if they could run again and again.
    Load(
        "object Page: TForm\n"
        " object Small: TRzCheckBox\n end\n"
        " object Full: TRzCheckBox\n Top = 30\n Hint = 'FULL'\n end\n"
        " object R1: TRzRadioButton\n Top = 60\n Hint = 'R1'\n Checked = True\n end\n"
        " object R2: TRzRadioButton\n Top = 90\n Hint = 'R2'\n end\n"
        " object Track: TTrackBar\n Top = 120\n Hint = 'TRACK'\n end\n"
        " object E: TEdit\n Top = 150\n Hint = 'E'\n end\nend",
        "IF (Small.Checked = True)  THEN  Full.Checked := False;\r\n"
        "IF (Small.Checked = True)  THEN  R2.Checked := True;\r\n"
        "IF (Small.Checked = True)  THEN  Track.Position := 4;\r\n"
        "IF (E.Text = gr\xFCn)  THEN  E.Text := b;\r\n"
        "IF (E.Text = b)  THEN  E.Text := gr\xFCn;\r\n");
    wizard.ShowWizardDialog("0", false);
    ClickControl(Control("Small"));
    // FULL is FALSE, R1 is FALSE because choosing R2 releases it, R2 is TRUE and TRACK is 4. The
    // rules never name R1.
    EXPECT_EQ(Value("FULL") + Value("R1") + Value("R2") + Value("TRACK"), "FALSEFALSETRUE4");
    // The text becomes b by one rule and is turned back by the other, and there it stops. The rule
    // file has the ü as a single byte, while the field gets it in UTF-8.
    SetWindowText(Control("E"), "grün");
    EXPECT_EQ(Value("E"), "grün");
}

TEST_F(WizardTest, PlacesOfAMaskMayStayEmpty) {
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"999.999.999.999", "10.0.0.1", "10.0.0.1"},
        {"99/99/0000", "1/2/2027", "1/2/2027"},
        {"#99", "-5", "-5"},
        {"999.999;0;_", "1.2", "12"},
        {"000-00", "12-3", "123"},
    };
    for (const auto& [mask, typed, value] : cases) {
        // Emptied for each case, or the field would start with the value of the one before.
        engine.variables.SetVariable("PLACE", "", "Test");
        Load(std::string("object Page: TForm\n object Field: TMaskEdit\n Hint = 'PLACE'\n EditMask = '") +
             mask + "'\n end\nend");
        wizard.ShowWizardDialog("0", false);
        TypeText(Control("Field"), typed);
        EXPECT_EQ(Value("PLACE"), value) << mask;
    }
}

TEST_F(WizardTest, NamesFoldersAsTheUserDoes) {
    // Drive Z: is the root of the Linux file system here, so the folder is shown as /home/ann/R&D.
    // Its & shows how a sign that labels treat specially gets through.
    engine.variables.SetVariable("TARGETDIR", "Z:\\home\\ann\\R&D\\", "Test");
    engine.variables.SetVariable("SCANS", "Z:\\home\\ann\\Scans\\", "Test");
    engine.variables.SetVariable("PROGRESSTEXT", "R&D", "Test");
    Load(
        "object Page: TForm\n"
        " object Where: TLabel\n Caption = '&Open $TARGETDIR$manual.pdf, in $TARGETDIR$.'\n end\n"
        " object Scans: TButton\n Top = 30\n Tag = 6\n end\n"
        " object Field: TEdit\n Top = 60\n Tag = 100\n Hint = 'SCANS'\n end\n"
        " object Text: TStaticText\n Top = 90\n Tag = 1\n Caption = 'x'\n end\n"
        " object Same: TLabel\n Top = 105\n Caption = '$PROGRESSTEXT$'\n end\n"
        " object Sign: TLabel\n Top = 120\n Caption = 'Scan'#153\n end\nend");
    wizard.ShowWizardDialog("0", false);
    // The & of the caption still marks a key, while the one from the variable is doubled so that
    // it is seen as a letter. The folder's last backslash becomes a slash before manual.pdf and is
    // dropped before the full stop.
    EXPECT_EQ(WindowText(Control("Where")), "&Open /home/ann/R&&D/manual.pdf, in /home/ann/R&&D.");
    EXPECT_EQ(WindowText(Control("Field")), "/home/ann/Scans");
    // This control's tag makes it show the progress text in place of its caption. The & stays
    // single here, unlike in a label's caption.
    EXPECT_EQ(WindowText(Control("Text")), "R&D");
    RECT text, same;
    GetClientRect(Control("Text"), &text);
    GetClientRect(Control("Same"), &same);
    // The label beside it shows the same three letters, so equal widths mean that the text has
    // been given the room it needs.
    EXPECT_EQ(text.right, same.right) << "nothing is cut";
    EXPECT_EQ(WindowText(Control("Sign")), "Scan™");
    SetWindowText(Control("Field"), "~/Pages");
    // ~ becomes the home folder, and the stored path ends in a backslash as it did before.
    EXPECT_EQ(Value("SCANS"), SystemPath(HomeFolder() + "/Pages") + "\\");
}

// --- Documents ---

TEST_F(WizardTest, ShowsTheLicenceInTheUsersLanguage) {
    const std::string page = "object Page: TForm\n object Text: TMemo\n Tag = 2\n end\nend";
    WriteWholeFile(basics.setup.supportFolder + "license.txt", "You may use it.");
    WriteWholeFile(basics.setup.supportFolder + "license.German.txt", "Sie dürfen es nutzen.");
    // No language is set yet, so the file without a language in its name is used.
    Load(page);
    EXPECT_EQ(WindowText(Control("Text")), "You may use it.");
    engine.variables.SetVariable("LANGUAGE", "German", "Test");
    // Loaded again, because the text is chosen while the page is being loaded and built.
    Load(page);
    EXPECT_EQ(WindowText(Control("Text")), "Sie dürfen es nutzen.");
    // The bytes aren't valid UTF-8, so they are read in the Windows code page, where 0x80 is the
    // euro sign. The literal is split because the e after \xDF would count as another hex digit.
    WriteWholeFile(basics.setup.supportFolder + "license.German.txt",
                   "Gr\xF6\xDF"
                   "e: 5 \x80");  // of older editors
    Load(page);
    EXPECT_EQ(WindowText(Control("Text")), "Größe: 5 €");
}

TEST_F(WizardTest, ShowsHtmlAndFollowsItsLinks) {
    const std::string folder = basics.setup.supportFolder;
    WriteWholeFile(
        folder + "index.htm",
        "<html><head><title>Read me</title><meta http-equiv=\"refresh\" content=\"0; url=next%20one.htm\">"
        "</head><body><h1>News &amp; tips</h1><ul><li>One<li><b>Two</b></ul>"
        "<p><a href=\"http://example.com/help\">Help</a></p></body></html>");
    // The empty lines push the last link below the 150 pixels of the view, so that it can't be
    // clicked before the view has scrolled. The title is split for the c after \xE4, which is a
    // hex digit as well.
    WriteWholeFile(folder + "next one.htm",
                   "<title>N\xE4"
                   "chste &Euml;</title><img src=box.png><a href='#end'>End</a>"
                   "<pre>\n\n\n\n\n\n\n\n\n\n\n.</pre><p id=end><a href='http://example.com/more'>More</a>");
    WriteWholeFile(folder + "box.png", setupPicture);
    // The address of an opened link is expected in this file, where the test can read it.
    SetEnvironmentVariable("SCANNING_OPENED", "C:\\opened.txt");
    Load(
        "object Page: TForm\n Caption = 'A'\n object View: THTMLViewer\n Width = 200\n Height = 150\n "
        "end\nend");
    const HWND window = wizard.ShowWizardDialog("0", false).window;
    // The first document leads on to the second by itself, but through messages, so they have to
    // be run until the title changes. After 5 seconds the test gives up and the check below fails.
    const DWORD start = GetTickCount();
    while (WindowText(window) != "Nächste Ë" && GetTickCount() - start < 5000) RunWaitingMessages();
    EXPECT_EQ(WindowText(window), "Nächste Ë");
    EXPECT_EQ(ColorAt("View", 8 + 16, 8 + 5), arrow);
    if (pictures) SaveWindowPicture(window, std::string(pictures) + "/html.png");
    // This link leads to the end of the same document. The view scrolls, and the next click finds
    // the other link at the bottom edge.
    ClickAt(Control("View"), 50, 36);
    ClickAt(Control("View"), 15, 133);  // where the link was out of sight
    EXPECT_THAT(ReadWholeFile("C:\\opened.txt").value_or(""), HasSubstr("http://example.com/more"));
}

// --- Page files ---

TEST_F(WizardTest, ReadsBinaryPagesToo) {
    using namespace std::string_literals;
    // The suffix on the literal keeps the zero bytes inside; a plain C string would end at the
    // first of them.
    const std::string bytes =
        "TPF0\5TForm\4Page\7Columns\16\2\1\1\5Width\2\1\0\1\0\0\7Caption\6\5Gr\374n!\0\7TButton\2Go\3Tag\2\1\4Left\3\x2C\1\12Font.Style\13\6fsBold\0\7Default\11\0\0\0"s;
    const PageObject page = ParsePage(bytes);
    EXPECT_EQ(page.Text("Caption"), "Grün!");
    ASSERT_EQ(page.children.size(), 1U);
    EXPECT_EQ(page.children[0].name, "Go");
    EXPECT_EQ(page.children[0].Number("Left"), 300);
    EXPECT_TRUE(page.children[0].IsTrue("Default"));
    EXPECT_EQ(page.children[0].Text("Font.Style"), "[fsBold]");
    // Cuts the page off at each length from 4 to two bytes short of the whole. The parser may
    // return or throw a runtime_error; a crash or another kind of exception fails the test.
    for (std::size_t size = 4; size < bytes.size() - 1; ++size) {
        try {
            ParsePage(bytes.substr(0, size));
        } catch (const std::runtime_error&) {
        }
    }
}

TEST_F(WizardTest, TellsWhatIsWrongWithAPageFile) {
    for (const auto& [text, fault] : std::initializer_list<std::pair<const char*, const char*>>{
             {"object A: TForm\n  Caption = 'open\nend", "an open quote in line 2"},
             {"object A: TForm", "its end in line 1"},
             {"object A: TForm\n object B: TRocket\n end\nend", "unknown class \"TRocket\""},
             {"object A: TForm\n object B: TButton\n OnClick = Launch\n end\nend",
              "unknown handler \"Launch\""}}) {
        // Load parses and builds the page, so mistakes found in either step end up in the handler
        // below.
        try {
            Load(text);
            // Reached when nothing was thrown, that is, when the wrong page was accepted.
            ADD_FAILURE() << text;
        } catch (const std::runtime_error& error) {
            EXPECT_THAT(error.what(), HasSubstr(fault));
        }
    }
}

// --- The tray ---

TEST_F(WizardTest, HidesInTheTrayWhenMinimised) {
    Load("object Page: TForm\nend");
    const HWND window = wizard.ShowWizardDialog("0", false).window;
    // Without a visible icon, minimising would not hide the page in the tray: the wizard asks for
    // one first.
    wizard.ShowTrayIcon("Scanning");
    SendMessage(window, WM_SYSCOMMAND, SC_MINIMIZE, 0);
    EXPECT_FALSE(IsWindowVisible(window));
    // The page becomes current but isn't shown, as the wizard is still in the tray.
    wizard.ShowWizardDialog("0", false);
    EXPECT_FALSE(IsWindowVisible(window)) << "a page that comes while the wizard is in the tray";

    const HWND tray = FindWindow("WizardTray", nullptr);
    const auto icon = FindNotifyIcon(tray, 1);
    ASSERT_TRUE(icon);
    EXPECT_STREQ(icon->szTip, "Scanning");
    // Sends what the shell would send for a click: the message the icon was registered with, its
    // id 1, and the mouse event in lParam. The tray window then calls the handler that restores
    // the page.
    SendMessage(tray, icon->uCallbackMessage, 1, WM_LBUTTONUP);
    EXPECT_TRUE(IsWindowVisible(window));
    wizard.HideTrayIcon();
    // The id and the window are the same as before, so finding nothing means that the icon is
    // gone.
    EXPECT_FALSE(FindNotifyIcon(tray, 1));
}

TEST_F(WizardTest, AsksForTheLanguage) {
    // Registered first, since asking doesn't return until the dialog is closed. It serves one
    // dialog.
    user.onDialog([](HWND dialog) {
        EXPECT_EQ(WindowText(dialog), "Select Setup Language");
        EXPECT_THAT(FindDialogFaults(dialog), IsEmpty());
        if (pictures) SaveWindowPicture(dialog, std::string(pictures) + "/language.png");
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    // OK is clicked without a choice being made, so the answer is the preselected language and not
    // the first in the list.
    EXPECT_EQ(wizard.AskLanguage({"English", "German"}, "German"), "German");
    EXPECT_EQ(wizard.AskLanguage({"English", "German"}, "German"),
              std::nullopt);  // the script has no more answers
}

}  // namespace
}  // namespace installer
