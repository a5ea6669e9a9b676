/*
 * Drives the file, folder and colour dialogs as a user would and checks what they return. Each
 * test gives a ModalScript its steps first and then calls the dialog, which runs them while it is
 * open, so a step registered after the call would come too late. The file tests share a small
 * folder tree that the fixture builds before each of them and removes afterwards. Some steps also
 * save a picture of the dialog in the temporary folder.
 */
#include "platform/dialogs/common_dialogs.h"

#include <gmock/gmock.h>
#include <sys/fsuid.h>

#include <filesystem>
#include <fstream>

#include "platform/dialogs/file_dialog.h"
#include "platform/dialogs/shown_dialogs.h"
#include "platform/drawing/gdi.h"
#include "platform/system/paths.h"

namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

class FileDialogTest : public testing::Test {
  protected:
    // `folder` is initialised before this body runs. Creating "batches" makes the folders above it
    // too, so the files can be written straight away.
    FileDialogTest() {
        fs::create_directories(folder / "batches");
        for (const char* name : {"scan.log", "Notes.TXT", "page.tif", "batches/1.txt"})
            std::ofstream(folder / name) << "x";
    }
    ~FileDialogTest() override { fs::remove_all(folder); }

    const fs::path folder = fs::canonical(RootFolder()) / "c" / "files";
};

TEST_F(FileDialogTest, FindsFilesByHand) {
    FileQuestion question;
    question.kind = FileQuestion::Save;
    question.title = "Save the log";
    question.folder = folder;
    question.name = "scan.log";
    question.filters = {{"Text files", "*.txt;*.log"}, {"All files", "*.*"}};
    question.extension = "txt";
    question.askBeforeReplacing = true;
    ModalScript script;
    script.onDialog([&](HWND dialog) {
        SaveWindowPicture(dialog, testing::TempDir() + "save.png");
        // The answer has to be known before Return is pressed, because the question comes up
        // inside that key press.
        script.answer("already exists", IDNO);
        PressKey(GetFocus(), VK_RETURN);  // scan.log is there, and shall stay
        TypeText(GetFocus(), "batches");
        PressKey(GetFocus(), VK_RETURN);
        // An empty field shows that Return went into "batches" instead of taking it as the file's
        // name.
        EXPECT_EQ(WindowText(GetFocus()), "");
        TypeText(GetFocus(), "new");
        PressKey(GetFocus(), VK_RETURN);
    });
    // "new" has no extension, so it gets "txt", and it lands in the folder that was entered on the
    // way.
    EXPECT_THAT(AskForFiles(0, question), ElementsAre(folder / "batches" / "new.txt"));
    EXPECT_EQ(script.messages().size(), 1u);
}

TEST_F(FileDialogTest, TellsWhoMayNotEnterAFolder) {
    FileQuestion question;
    question.kind = FileQuestion::Save;
    question.folder = folder;
    question.extension = "txt";
    fs::permissions(folder / "batches", fs::perms::none);
    ModalScript script;
    script.onDialog([&](HWND dialog) {
        TypeText(GetFocus(), "batches/May/new");
        // setfsuid returns the previous id, which is put back right after the key press so that
        // later file work runs as before.
        const auto user = static_cast<uid_t>(setfsuid(65534));  // root may enter it
        PressKey(GetFocus(), VK_RETURN);
        setfsuid(user);
        ClickControl(GetDlgItem(dialog, IDCANCEL));
    });
    EXPECT_THAT(AskForFiles(0, question), ElementsAre());
    EXPECT_EQ(script.messages().size(), 1u);
    // Has to come before the destructor, which must be able to list "batches" to remove what is in
    // it.
    fs::permissions(folder / "batches", fs::perms::owner_all);
}

TEST_F(FileDialogTest, FindsSeveralInTheList) {
    std::ofstream(folder / "long.log") << std::string(5000, 'x');
    FileQuestion question;
    question.title = "Open";
    question.folder = folder / "batches";
    question.filters = {{"Logs", "*.log"}};
    question.several = true;
    ModalScript script;
    script.onDialog([&](HWND dialog) {
        const HWND list = FindWindowEx(dialog, 0, "SysListView32", nullptr);
        SetFocus(list);
        PressKey(list, VK_BACK);  // up to the folder, where "batches" stands before the logs
        // The filter leaves "batches", long.log and scan.log. Home goes to the folder, Down to
        // long.log, and Down with Shift adds scan.log.
        PressKey(list, VK_HOME);
        PressKey(list, VK_DOWN);
        {
            const HoldKey shift(VK_SHIFT);
            PressKey(list, VK_DOWN);
        }
        SetWindowPos(dialog, 0, 0, 0, 900, 500, SWP_NOMOVE | SWP_NOZORDER);
        RunWaitingMessages();
        SaveWindowPicture(dialog, testing::TempDir() + "open.png");
        PressKey(list, VK_RETURN);
    });
    EXPECT_THAT(AskForFiles(0, question), ElementsAre(folder / "long.log", folder / "scan.log"));
}

TEST_F(FileDialogTest, FindsAFolder) {
    FileQuestion question;
    question.kind = FileQuestion::Folder;
    question.title = "Browse for Folder";
    question.prompt = "Choose the folder with the pages that you want to read.";
    question.folder = folder;
    ModalScript script;
    script.onDialog([&](HWND dialog) {
        const HWND list = FindWindowEx(dialog, 0, "SysListView32", nullptr);
        PressKey(list, VK_HOME);
        PressKey(list, VK_RETURN);  // into it
        // Registered before the click on "New folder", since that click opens the second dialog,
        // which takes these steps.
        script.onDialog([](HWND name) {
            TypeText(GetFocus(), "May");  // in place of the proposed name
            SaveWindowPicture(name, testing::TempDir() + "folder_name.png");
            PressKey(GetFocus(), VK_RETURN);
        });
        ClickControl(FindWindowEx(dialog, 0, "BUTTON", "&New folder..."));
        SaveWindowPicture(dialog, testing::TempDir() + "folder.png");
        PressKey(GetFocus(), VK_RETURN);
    });
    EXPECT_THAT(AskForFiles(0, question), ElementsAre(folder / "batches" / "May"));
}

TEST_F(FileDialogTest, TakesATypedFolderWithAClickOnOk) {
    FileQuestion question;
    question.kind = FileQuestion::Folder;
    question.folder = folder;
    ModalScript script;
    script.onDialog([&](HWND dialog) {
        const HWND field = FindWindowEx(dialog, 0, "EDIT", nullptr), ok = GetDlgItem(dialog, IDOK);
        const auto typeAndClick = [&](const fs::path& text) {
            SetWindowText(field, text.c_str());
            // The focus leaves the field before the click, as it does with a real mouse.
            SetFocus(ok);
            ClickControl(ok);
        };
        script.answer("not found", IDOK);
        typeAndClick(folder / "batch");
        // After the message the dialog stays open and keeps the wrong text, so the second call can
        // replace it.
        EXPECT_EQ(WindowText(field), folder / "batch") << "to be corrected";
        typeAndClick(folder / "batches");
    });
    EXPECT_THAT(AskForFiles(0, question), ElementsAre(folder / "batches"));
}

TEST(ColorDialog, TakesSwatchesAndNumbers) {
    ModalScript script;
    script.onDialog([&](HWND dialog) {
        ClickControl(GetDlgItem(dialog, 1000 + 16));
        EXPECT_EQ(GetDlgItemInt(dialog, 1101, nullptr, FALSE), 255u);
        SetDlgItemText(dialog, 1103, "77");
        SaveWindowPicture(dialog, testing::TempDir() + "color.png");
        PressKey(dialog, VK_RETURN);
    });
    CHOOSECOLOR request;
    EXPECT_TRUE(ShowColorDialog(&request));
    // Red 255 comes from the swatch, blue 77 from the typed number, and green stays 0.
    EXPECT_EQ(request.rgbResult, RGB(255, 0, 77));
}

}  // namespace
