// Whole setup runs: a program with its script behind it and its data beside it.
#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>

#include "installer/builder/archive_writer.h"
#include "installer/run/testing.h"
#include "installer/script/files.h"
#include "installer/setup/payload/payload.h"
#include "installer/setup/program/command_line.h"
#include "installer/setup/program/start_forms.h"
#include "installer/setup/program/start_up.h"
#include "platform/dialogs/dialog_faults.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"
#include "platform/system/wait.h"
#include "platform/window/testing.h"

namespace installer {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using ::testing::Pair;

const std::string media = "C:\\media\\";
const std::string program = media + "setup.exe";

// Which parts of a setup are written. A test turns one off to reach the fault that belongs to it.
struct Parts {
    bool payload = true, resource = true, package = true;
};

// For a run in this process, any program will do in front of the script.
void WriteSetup(const std::vector<installer::testing::Line>& lines, const Parts& parts = {},
                const std::string& stub = "/bin/true") {
    // Starts from an empty folder, so that a part left out this time isn't found from the call
    // before.
    RemoveFolderTree("C:\\media");
    Payload payload{.lists = installer::testing::MakeScriptLists(lines), .product = {}};
    payload.product.code = "{0F6A2C51-7B1D-4D53-9E63-5C1B0A7D1E11}";
    payload.product.revision = "{6E0F7A55-1111-4D53-9E63-5C1B0A7D1E22}";
    payload.product.title = "Example";
    payload.product.version = "2.1";
    // The payload follows the stub's last byte, which is where ReadScript looks for it. Without a
    // payload the file ends with the image, and the text behind it is empty.
    WriteWholeFile(program, ReadWholeFile(stub).value() + (parts.payload ? WritePayload(payload) : ""));
    if (parts.resource) {
        ArchiveWriter archive(media + "setup.res");
        // The smallest page that can be answered: a form with one button. Its name in the archive
        // is the script's dialog name with ".dfm" behind it.
        archive.Add("hello.dfm", "object Page: TForm\n object Next: TButton\n Tag = 1\n end\nend");
        archive.Close();
    }
    if (parts.package) WriteWholeFile(media + "setup.msi", "package");
}

TEST(Setup, EndsWithItsOwnExitCodeForEachFault) {
    struct Case {
        Parts parts;
        std::vector<installer::testing::Line> lines;
        int exitCode;
        const char* message;
    };
    // The first three rows get through the script without a message, so theirs is null. The fourth
    // fails while the pages are loaded, the last three before that, each for the part that is left
    // out.
    const Case cases[] = {
        {{}, {{"Terminate with Exit Code", {"42"}}}, 42, nullptr},
        {{}, {{"Comment", {"nothing"}}}, 0, nullptr},
        {{}, {{"If", {"NOTHING", "=", "1"}}, {"End"}}, 314, nullptr},
        {{}, {{"Display Dialog", {"missing"}}}, RuntimeErrorExit, "Runtime error in install: "},
        {{.payload = false}, {}, NoPayloadExit, "For internal use only"},
        {{.resource = false}, {}, NoResourceExit, "Setup resource not found"},
        {{.package = false}, {}, NoPackageExit, "Setup database not found"},
    };
    for (const auto& [parts, lines, exitCode, message] : cases) {
        WriteSetup(lines, parts);
        // New for each case, so that the messages counted below belong to this case alone.
        ModalScript user;
        // The same setup runs twice, first silently and then with windows. Both must end with the
        // same code, but the message box may come up only in the second run, which is why exactly
        // one message is expected afterwards.
        EXPECT_EQ(RunSetup(program, {"/s"}), exitCode);
        EXPECT_THAT(user.messages(), IsEmpty()) << "nobody is asked in a silent run";
        EXPECT_EQ(RunSetup(program, {}), exitCode);
        if (message) {
            ASSERT_EQ(user.messages().size(), 1U);
            EXPECT_THAT(user.messages()[0].text, HasSubstr(message));
        }
    }
    WriteSetup({});
    // The archive is there but can't be read, which has a code of its own, apart from that of a
    // missing one. "-QN" also shows that a dash and capitals do for "/qn".
    WriteWholeFile(media + "setup.res", "no archive");
    EXPECT_EQ(RunSetup(program, {"-QN"}), DamagedResourceExit);
    // Runs that ended with a fault have to remove their folders as well.
    EXPECT_THAT(FindAllFiles(TempFolder() + "\\kze*", false, true), IsEmpty());
}

TEST(Setup, ShowsItsPagesAndTellsInTheLogWhatHappened) {
    WriteSetup({{"Display Dialog", {"hello", "ANSWER", "TRUE"}},
                {"If", {"ANSWER", "=", "NEXT"}},
                {"Terminate with Exit Code", {"$CODE$"}},
                {"End"}});
    // Stands for what a killed run left behind. Nobody holds its lock, but the name is in use, so
    // this run gets "kze2" and clears "kze1" away at its end.
    ForceFolder(TempFolder() + "\\kze1\\of a killed run");
    ModalScript user;
    // Clicks the page's first child, the button. That makes ANSWER equal to NEXT and leads the
    // script into the branch with the exit code.
    user.onDialog([](HWND page) { ClickControl(GetWindow(page, GW_CHILD)); });
    // The name is turned into capitals on the way in, so "code=7" is what the script reads as
    // $CODE$.
    EXPECT_EQ(RunSetup(program, {"/L=C:\\Logs\\Setup.txt", "code=7"}), 7);
    const std::string log = installer::testing::ReadTraceLog("C:\\Logs\\Setup.txt");
    // Sections inside others are indented by two more spaces, and a section's end is written
    // before the next one begins.
    EXPECT_THAT(log, HasSubstr("  <SetupSplash>\r\n    <StubSize>\r\n    </StubSize>\r\n    <StubData>"));
    EXPECT_THAT(log, HasSubstr("The script of \"Example\" 2.1 has 4 statements."));
    EXPECT_THAT(log, HasSubstr("The setup's data go to \"C:\\Temp\\kze2\\\"."));
    EXPECT_THAT(log, HasSubstr("  The setup ends with exit code 7.\r\n"));
    EXPECT_FALSE(FolderExists(TempFolder() + "\\kze1"));
}

TEST(Setup, EndsAsAProcessWithTheWholeExitCode) {
    // SCANNING_MODULES has to be set to the folder with the built "setup" program. The libraries
    // are looked for in the same folder, through LD_LIBRARY_PATH.
    const std::string modules = std::getenv("SCANNING_MODULES");
    WriteSetup({{"Terminate with Exit Code", {"1603"}}}, {}, modules + "/setup");
    setenv("LD_LIBRARY_PATH", modules.c_str(), 1);
    using std::filesystem::perms;
    // The copy was written as plain data, so it needs the right to be executed before it can be
    // started.
    std::filesystem::permissions(LinuxPath(program), perms::owner_all);
    PROCESS_INFORMATION process;
    ASSERT_TRUE(CreateProcess(program.c_str(), "setup /s", nullptr, nullptr, FALSE, 0, nullptr, nullptr,
                              nullptr, &process));
    WaitForSingleObject(process.hProcess, 20'000);
    DWORD exitCode = 0;
    GetExitCodeProcess(process.hProcess, &exitCode);
    // 1603 is 6 * 256 + 67, so an exit status cut to eight bits would give 67 here.
    EXPECT_EQ(exitCode, 1603U);
}

TEST(StartForms, ShowThePictureWithTheProgressBelow) {
    std::string picture("BM\0\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\x90\1\0\0\x96\0\0\0\1\0\x18\0", 30);
    // 400 pixels of 3 bytes make rows of 1200 bytes. That is a multiple of four, so the rows need
    // no padding, and 150 of them take 180000 bytes.
    picture.resize(54 + 400 * 150 * 3, '\0');
    WriteWholeFile("C:\\setup.bmp", picture);
    StartForms forms(Messages(), "C:\\setup.bmp");
    forms.SetSteps(4);
    forms.Advance();
    RECT splash, preparing;
    GetWindowRect(FindWindow("STATIC", nullptr), &splash);
    GetWindowRect(forms.Window(), &preparing);
    EXPECT_EQ(splash.right - splash.left, 400);
    EXPECT_EQ(preparing.top, splash.bottom + 25);
    // Half of the picture's 400 pixels and 50 more. This and the 25 below hold as long as the
    // screen has room for the dialog there.
    EXPECT_EQ(preparing.left, splash.left + 250);
    EXPECT_THAT(FindDialogFaults(forms.Window()), IsEmpty());
    int looks = 0;
    forms.KeepPicture([&] { ++looks; });
    // 1500 ms with pauses of 10 ms allow about 150 rounds. Asking for more than 10 leaves room for
    // a slow computer.
    EXPECT_GT(looks, 10) << "nobody sees the picture";
    if (const char* folder = std::getenv("WIZARD_PICTURES"))
        SaveWindowPicture(forms.Window(), std::string(folder) + "/preparing.png");
}

TEST(CommandLine, TakesOptionsAndVariables) {
    // Mixes both option signs, capitals, an empty argument, a repeated option and values that
    // contain "=" or look like an option.
    const CommandLine line =
        ParseCommandLine({"/QN", "", "/L=C:\\Logs\\Setup.txt", "/l=second", "-P=D:\\Media",
                          "/m=/home/Anna/Setup", "MyVar=Some=Value", "-x=1", "URL=http://h/g=3"});
    EXPECT_TRUE(line.silent);
    EXPECT_FALSE(line.updates);
    // The first "/l=" wins over the second. A path with a drive becomes lower case, while the
    // Linux paths here keep their capitals.
    EXPECT_EQ(line.logFile, "c:\\logs\\setup.txt");
    EXPECT_EQ(line.mediaFolder, "d:\\media");
    EXPECT_EQ(line.selfExtractor, "/home/Anna/Setup");
    EXPECT_EQ(line.groupPolicyPath, "");
    // Names end at the first "=", and the rest belongs to the value. The "/g=" inside the URL is
    // therefore no option, and the group policy path stays empty.
    EXPECT_THAT(line.variables, ElementsAre(Pair("MYVAR", "Some=Value"), Pair("URL", "http://h/g=3")));
    // An argument that begins with a dash doesn't become a variable, even with a "=" in it. The
    // empty argument isn't reported.
    EXPECT_THAT(line.unknown, ElementsAre("-x=1"));
    EXPECT_TRUE(ParseCommandLine({"-UpdateSetup"}).updates);
    EXPECT_EQ(ParseCommandLine({"/l=Logs/Install.LOG"}).logFile, "Logs/Install.LOG");
}

}  // namespace
}  // namespace installer
