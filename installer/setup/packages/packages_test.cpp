// Products installed by their scripts and packages, on a machine that is looked at as a whole before and
// after.
#include "installer/setup/packages/packages.h"

#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include <chrono>
#include <csignal>
#include <filesystem>
#include <thread>

#include "installer/builder/description.h"
#include "installer/run/testing.h"
#include "installer/script/texts.h"
#include "installer/setup/media/archive.h"
#include "installer/setup/media/media.h"
#include "installer/setup/packages/testing/machine.h"
#include "installer/setup/packages/transaction.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/registry_store.h"
#include "platform/system/testing/web_server.h"
#include "platform/window/dialog.h"

namespace fs = std::filesystem;

namespace installer::testing {

using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;

namespace {

// The script that most tests install. Many put rows of their own in front of "Create Folder",
// which occurs once and lies on the way of an installation. The statements above the last "Apply
// Changes" only choose what is to be there, and that line carries it out in one go; a run with
// REMOVE set takes the upper branch and chooses nothing.
constexpr const char* description = R"(
Title        | Probe
Product Code | {0F6A2C51-7B1D-4D53-9E63-5C1B0A7D1E11}
Version      | 1.0
Company      | Beispiel

Define Component | Engine | TRUE |
Define Component | Extras | TRUE |
Set Variable | EXTRAS | TRUE
Set Variable | RESULT |
If | REMOVE | = | TRUE
Apply Changes | progress | RESULT | TRUE | FALSE
Else
Install Files | engine.dll settings.ini | Engine | $TARGETDIR$\bin
Write Registry | HKMU | text | SOFTWARE\Beispiel\Probe | Folder | $TARGETDIR$
Create Folder | $TARGETDIR$\pages
Create File Type | Probe.Page | pag | Probe page | open | $TARGETDIR$\bin\engine.dll
Set Environment | PROBE | one "two"
Control Service | Spooler | stop
Edit INI File | C:\Apps\shared.ini | | | Probe | Folder | $TARGETDIR$
Copy/Move Local Files | C:\Apps\other.txt | copy | $TARGETDIR$\own
Delete Files | $TARGETDIR$\own\*.* | | FALSE | TRUE
If | EXTRAS | = | TRUE
Install Files | extra.txt | Extras | $TARGETDIR$\extras
Create Shortcut | $TARGETDIR$\menu | Probe | $TARGETDIR$\bin\engine.dll | Tries things | -all |
End
Apply Changes | progress | RESULT | FALSE | $ADVERTISE$
End
)";

const std::string folder =
    "C:\\Apps\\Probe\\";  // as scripts find it, though the command line names it without the end

// A missing file gives a text that no test writes, so a comparison with it fails readably, and
// tests can also expect it.
std::string Content(const std::string& file) {
    return ReadWholeFile(file).value_or("(none)");
}

void RegisterOtherForAllUsers() {
    // Lasts to the end of the function, so this one value goes to the registry of all users and
    // later writes go where they went before.
    const ForAllUsers all(true);
    WriteRegistryText(HKEY_LOCAL_MACHINE, "SOFTWARE\\Other", "Name", "of another program");
}

// Stands in for the machine's own: a file for each service that there is says whether it runs.
constexpr const char* systemctl = R"(#!/bin/sh
cd "${0%/*}"
for service; do :; done
unit="../.config/systemd/user/$service.service"
[ -f log ] && [ "$2" != show ] && echo "$2 $service" >> log
case "$2" in
show) [ $1 = --user ] && [ -f $service ] && echo LoadState=loaded ActiveState=$(cat $service) ;;
start) [ -f $service -o -f "$unit" ] && echo active > $service ;;
stop) [ -f $service ] && echo inactive > $service ;;
enable) touch $service ;;
disable) rm $service ;;
esac
)";

struct PackageTest : ::testing::Test {
    PackageTest() {
        fs::remove_all(RootFolder());
        setenv("HOME", RootFolder().c_str(), 1);
        // Static, so that it keeps the PATH from before the first test; otherwise each test would
        // put one more folder in front.
        static const std::string path = getenv("PATH");
        setenv("PATH", (tools + ":" + path).c_str(), 1);
        WriteWholeFile(tools + "/systemctl", systemctl);
        fs::permissions(tools + "/systemctl", fs::perms::owner_all);
        WriteWholeFile(tools + "/Spooler", "active\n");
        WriteSource("engine.dll", "\177ELF engine one");
        WriteSource("settings.ini", "[a]\nb=1\n");
        // Larger than the 100'000 bytes that the test of a full disk allows for one file.
        WriteSource("extra.txt", std::string(300'000, 'x'));
        Build();
        WriteWholeFile("C:\\Apps\\other.txt", "somebody's own");
        WriteWholeFile("C:\\Apps\\shared.ini", "; of all\n[Other]\nkey=1\n");
        WriteRegistryText(HKEY_CURRENT_USER, "SOFTWARE\\Other", "", "own");
        // Folders that come into being with these calls have to be there before the snapshot, or
        // they would count as traces of the product.
        for (const bool allUsers : {false, true}) GetAppDataFolder(allUsers);  // the system's own folders
        GetDefaultInstallRoot();
        ForceFolder(SystemFolder());
        WriteRegistryText(HKEY_CURRENT_USER, (uninstallKey + "Other").c_str(), "DisplayName", "Other");
        before = Snapshot();
    }

    static void WriteSource(const std::string& name, const std::string& content) {
        WriteWholeFile("C:\\source\\" + name, content);
    }

    // Writes the script and builds a whole package with its web media, or, when `patched` names a
    // package, a patch for that one. `payload` changes with it, so the next Run executes the
    // script that was built last.
    void Build(const std::string& patched = "", const std::string& text = description) {
        WriteWholeFile("C:\\source\\probe.txt", text);
        SetupDescription built = ReadDescription("C:\\source\\probe.txt", {"C:\\source"});
        ForceFolder("C:\\media");
        if (patched.empty()) {
            WritePackage("C:\\media\\setup.msi", built);
            WriteWebMedia("C:\\media", built);
        } else {
            WritePatch("C:\\media\\setup.msp", built, patched);
        }
        for (const auto& [name, content] : built.supportFiles) WriteWholeFile("C:\\media\\" + name, content);
        payload = built.payload;
    }

    // Runs the script as the setup program does.
    std::string Run(const Pairs& variables = {}, std::stop_source user = {}) {
        installer::Setup setup;
        setup.program = "C:\\media\\setup";
        setup.package = "C:\\media\\setup.msi";
        setup.supportFolder = "C:\\media\\";
        setup.sourcesFolder = "C:\\media\\data\\";
        setup.silent = true;
        setup.variables = {{"ALLUSERS", "FALSE"}};
        // ProductState is below 0 only when the list has no such product or can't be read. Later
        // runs have to find the folder by themselves, which is part of what the tests check.
        if (ProductState() < 0) setup.variables.emplace_back("TARGETDIR", "C:\\Apps\\Probe");  // else kept
        // A test's own pairs come behind the defaults, so that ALLUSERS or TARGETDIR can be given
        // anew.
        setup.variables.insert(setup.variables.end(), variables.begin(), variables.end());
        const Script script(payload.lists);
        // Also clears what an earlier run in the same test has left, for the progress is shared by
        // all of them.
        progress.SetCancelFlag(user.stop_requested());
        Engine engine(script, payload.product, setup, messages, {wizard, media, packages, progress, log});
        RunSetupScript(engine);
        lastError = engine.variables.GetVariable("LASTERROR");
        return engine.variables.GetVariable("RESULT");
    }
    // Contains the revision of the last build. A test that builds again and needs the earlier
    // place has to ask before.
    std::string KeptSetup() const { return GetAppDataFolder(false) + payload.product.revision + "\\setup"; }
    std::string Remove() { return Run({{"REMOVE", "TRUE"}}); }

    int ProductState() { return packages.ProductState("{0F6A2C51-7B1D-4D53-9E63-5C1B0A7D1E11}"); }

    const std::string tools = RootFolder() + "/tools";
    Payload payload;
    Messages messages;
    FakeWizard wizard;
    Progress progress;
    SetupMedia media{messages, payload.product, progress};
    TraceLog log;
    Texts boxes;
    // The answer to every box unless a test sets another. With this one a full disk isn't tried
    // again.
    int button = IDCANCEL;
    // Runs while a box is open, as if something happened on the machine before the user answers.
    std::function<void()> whenAsked;
    SetupPackages packages{messages, progress, log, [this](const std::string& text, UINT) {
                               boxes.push_back(text);
                               if (whenAsked) whenAsked();
                               return button;
                           }};
    std::string lastError;
    Machine before;
};

TEST_F(PackageTest, InstallsAndRemovesWithoutATrace) {
    EXPECT_EQ(ProductState(), -1);
    EXPECT_EQ(Run(), "COMPLETE") << lastError;
    EXPECT_EQ(ProductState(), productInstalled);
    EXPECT_EQ(Content("C:\\Apps\\Probe\\bin\\engine.dll"), "\177ELF engine one");
    // The content starts with the mark of ELF files, and such a file has to be startable once it
    // is installed.
    EXPECT_EQ(access(LinuxPath("C:\\Apps\\Probe\\bin\\engine.dll").c_str(), X_OK), 0);
    EXPECT_TRUE(FolderExists("C:\\Apps\\Probe\\pages"));
    // "HKMU" is the user's own branch in a run that isn't for all users. The folder has its
    // closing backslash, though TARGETDIR was given without one.
    EXPECT_EQ(ReadRegistryText(HKEY_CURRENT_USER, "SOFTWARE\\Beispiel\\Probe", "Folder"), folder);
    EXPECT_EQ(ReadRegistryText(HKEY_CLASSES_ROOT, ".pag", ""), "Probe.Page");
    EXPECT_EQ(ReadRegistryText(HKEY_CLASSES_ROOT, "Probe.Page\\shell\\open\\command", ""),
              "C:\\Apps\\Probe\\bin\\engine.dll");
    EXPECT_EQ(
        Content(RootFolder() + "/.config/environment.d/PROBE.0f6a2c51-7b1d-4d53-9e63-5c1b0a7d1e11.conf"),
        "PROBE=\"one \\\"two\\\"\"\n");
    EXPECT_THAT(Content("C:\\Apps\\Probe\\menu\\Probe.desktop"),
                HasSubstr("\"" + LinuxPath("C:\\Apps\\Probe\\bin\\engine.dll") + "\" -all\n"));

    // Section and key are asked for in small letters and were written as "Probe" and "Folder", for
    // names in such files don't depend on case.
    EXPECT_EQ(ReadIniText("probe", "folder", "", "C:\\Apps\\shared.ini"), folder);
    // The copy matches the pattern of "Delete Files", whose last column keeps it for the removal.
    // The original has to stay.
    EXPECT_EQ(Content("C:\\Apps\\Probe\\own\\other.txt"), "somebody's own");
    const std::string share = RootFolder() + "/.local/share/";
    EXPECT_THAT(Content(share + "applications/Probe.Page.desktop"),
                HasSubstr("engine.dll\" %f\nNoDisplay=true\nMimeType=application/x-probe.page;\n"));
    EXPECT_THAT(Content(share + "mime/packages/Probe.Page.xml"), HasSubstr("<glob pattern=\"*.pag\"/>"));

    // Somebody has killed the setup of another version before it installed anything.
    const std::string killed = GetAppDataFolder(true) + "{killed}\\";
    // Has the same data as the kept setup, but lies under another name. The removal below has to
    // clear away this folder, too, or the comparison finds it.
    WriteWholeFile(killed + "instance.dat", Content(FolderOf(KeptSetup()) + "instance.dat"));
    WriteWholeFile(killed + "setup", "half a program");

    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    EXPECT_EQ(ProductState(), -1);
    // Compares everything below the root folder, so it covers the other program's values, the
    // shared settings file and the state of the service as well.
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());
    EXPECT_THAT(boxes, IsEmpty());
}

TEST_F(PackageTest, ServicesStopComeAndGoWithTheProduct) {
    // Puts the rows in front of "Create Folder", so that they belong to the branch that installs.
    const auto build = [&](const std::string& rows) {
        Build("", ReplaceText(description, "Create Folder", rows + "\nCreate Folder"));
    };
    const std::string own = tools + "/probe";
    // Comes as a plain file, not by "Install Service". Nothing in this first script asks to start
    // it.
    WriteSource("backup.service", "[Service]\n");  // for a timer
    build(
        "Install Service | | probe | | Counts 100 % | $TARGETDIR$\\bin\\engine.dll | --in=$TARGETDIR$ \"a "
        "b\"\n"
        "Install Service | | shell | | | sh |\n"
        "Install Files | backup.service | Extras | " +
        SystemPath(RootFolder() + "/.config/systemd/user"));
    before = Snapshot();
    RefuseRegistryWrites(true);
    EXPECT_EQ(Run(), "ERROR");
    RefuseRegistryWrites(false);
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());
    // The second round is a repair. It meets a service that the product has stopped and others
    // that it has started, and must end with the same states.
    for (const char* run : {"new", "repaired"}) {
        EXPECT_EQ(Run(), "COMPLETE") << run;
        EXPECT_EQ(lastError, "");
        EXPECT_EQ(Content(tools + "/Spooler") + Content(own) + Content(tools + "/shell"),
                  "inactive\nactive\nactive\n")
            << run;
        EXPECT_FALSE(FileExists(tools + "/backup")) << run;
    }
    // The ":" keeps systemd from replacing variables in the line. Each argument has its own
    // quotes, and the folder inside "--in=" is written as Linux has it.
    EXPECT_THAT(Content(RootFolder() + "/.config/systemd/user/probe.service"),
                HasSubstr("ExecStart=:\"" + LinuxPath(folder) +
                          "/bin/engine.dll\" \"--in=" + LinuxPath(folder) + "/\" \"a b\"\n"));
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());

    // One that comes as a file and that the script starts.
    build("Install Files | backup.service | Extras | " + SystemPath(RootFolder() + "/.config/systemd/user") +
          "\nControl Service | backup | start");
    before = Snapshot();
    EXPECT_EQ(Run(), "COMPLETE") << lastError;
    WriteWholeFile(tools + "/log", "");
    EXPECT_EQ(Run(), "COMPLETE") << lastError;
    EXPECT_THAT(Content(tools + "/log"),
                HasSubstr("stop backup\ndaemon-reload daemon-reload\nstart backup\n"));
    fs::remove(tools + "/log");
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());

    // A service whose program can't be found makes the whole run fail.
    build("Install Service | | probe | | | nosuchprogram |");
    EXPECT_EQ(Run(), "ERROR");
    EXPECT_EQ(lastError, "There is no program \"nosuchprogram\"");
    // A service that can't be started doesn't: the run is complete, and the text comes from the
    // problem that Run has kept.
    build("Control Service | nowhere | start");
    EXPECT_EQ(Run(), "COMPLETE");
    EXPECT_EQ(lastError, "The service \"nowhere\" can't be started.");
}

// The rows that stand for the package's statements in the script with all of them.
TEST_F(PackageTest, EachStatementLeavesWhatItSays) {
    const std::string file = Content(std::string(std::getenv("SCANNING_SOURCE")) +
                                     "/installer/statements/testing/every_statement.txt");
    // Cuts the rows from the first statement of packages up to the first one that isn't wanted
    // here. If the first name is no longer in the file, `begin` is npos and the test stops below.
    const std::size_t begin = file.find("Write Registry"), end = file.find("Apply Patch");
    ASSERT_LT(begin, end);
    WriteSource("data", "content");
    WriteWholeFile("C:\\made\\a.txt", "a copy");
    // The rows use $GREETING$, $TARGETDIR$ and the like, so the variable has to be set in front of
    // them, and all of them have to come before "Apply Changes".
    Build("", ReplaceText(
                  description, "Create Folder",
                  "Set Variable | GREETING | Hallo\n" + file.substr(begin, end - begin) + "Create Folder"));
    before = Snapshot();
    EXPECT_EQ(Run(), "COMPLETE") << lastError;
    const std::string home = RootFolder(), target = LinuxPath(folder),
                      menu = home + "/.local/share/applications/";
    const std::pair<std::string, std::string> cases[] = {
        {menu + "Beispiel.Datei.desktop", "Exec=env "},
        {menu + "Probe/Beispiel.desktop", "/beispiel.exe\" /wait\n"},
        {menu + "Probe/Hilfe.desktop", "/hilfe.exe\"\n"},
        {menu + "Remove Probe.desktop", "/setup\" REMOVE=TRUE MODIFY=FALSE\n"},
        {target + "/a.txt", "a copy"},
        {target + "/beispiel.ini", "[Größe]\nHöhe=7\n"},
        {home + "/.config/environment.d/BEISPIEL.0f6a2c51-7b1d-4d53-9e63-5c1b0a7d1e11.conf", target},
        {target + "/data", "content"},
        {home + "/.odbc.ini",
         "[Beispiel]\nDatabase=" + target + "/daten\nDriver=" + target + "/libbeispiel.so\nTimeout=9\n"},
        {home + "/.config/systemd/user/Beispiel.service",
         "\nWants=cups.service\nAfter=cups.service\n[Service]\n"},
    };
    // The "\r" is taken out of what was read, so one expected text does for files with either line
    // end.
    for (const auto& [path, text] : cases)
        EXPECT_THAT(ReplaceText(Content(path), "\r", "", false), HasSubstr(text)) << path;
    EXPECT_TRUE(FolderExists(folder + "daten"));
    EXPECT_EQ(ReadRegistryText(HKEY_CURRENT_USER, "Software\\Beispiel", "Name"), "Hallo");
    EXPECT_EQ(ReadRegistryText(HKEY_CLASSES_ROOT, "Beispiel.Datei\\shell\\open\\command", ""),
              "\"" + folder + "beispiel.exe\" \"%1\"");
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    fs::remove_all(target);  // "a.txt" is the user's from then on
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());
}

TEST_F(PackageTest, SettingsOfAllUsersAreFoundByEach) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can write them";
    // Lies outside the root folder, where the snapshot doesn't look. The process number keeps test
    // runs at the same time apart, and the "=" has to survive wherever the file's name is stored.
    const fs::path outside = fs::temp_directory_path() / ("probe=" + std::to_string(getpid()) + ".ini");
    // The first edit now has a bare file name, which leads to the Windows folder; the second one
    // has a whole Linux path.
    Build("", ReplaceText(ReplaceText(description, "C:\\Apps\\shared.ini", "Scan.ini"), "Create Folder",
                          "Edit INI File | " + outside.string() + " | | | Probe | Size | A4\nCreate Folder"));
    before = Snapshot();
    EXPECT_EQ(Run({{"ALLUSERS", "TRUE"}}), "COMPLETE") << lastError;
    const std::string own = LinuxPath(WindowsFolder() + "\\Scan.ini");
    EXPECT_THAT(Content(own), HasSubstr("Folder="));
    EXPECT_THAT(Content(outside), HasSubstr("Size=A4")) << "the same for everybody";
    // Without root's own copy, this process is in the position of another user, who has no such
    // file and has to get the settings from the shared place.
    fs::rename(own, own + ".root");
    EXPECT_EQ(ReadIniText("probe", "folder", "", "SCAN.INI"), folder);
    EXPECT_THAT(ReadIniKeys("Probe", "scan.ini"), ElementsAre("Folder"));
    // A file of the user's own comes first, key by key, and the section that both have is listed
    // once.
    WriteWholeFile(own, "[Probe]\nFolder=his own\n");
    EXPECT_EQ(ReadIniText("probe", "folder", "", "scan.ini"), "his own");
    EXPECT_THAT(ReadIniSections("scan.ini"), ElementsAre("Probe"));
    // The removal changes root's copy, so it has to be in its place again.
    fs::rename(own + ".root", own);
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());
}

TEST_F(PackageTest, AdvertisedProductsAreInstalledByTheirShortcuts) {
    const std::string shortcut = "C:\\Apps\\Probe\\menu\\Probe.desktop";
    const std::string setup = KeptSetup();
    // An advertised product has its shortcuts and kinds of files, but no programs. Both lead to
    // the kept setup, which installs the rest when somebody uses them.
    ASSERT_EQ(Run({{"ADVERTISE", "TRUE"}}), "COMPLETE") << lastError;
    EXPECT_FALSE(FolderExists("C:\\Apps\\Probe\\bin"));
    EXPECT_THAT(Content(shortcut), HasSubstr("\"" + LinuxPath(setup) + "\"\n"));
    EXPECT_EQ(ReadRegistryText(HKEY_CLASSES_ROOT, "Probe.Page\\shell\\open\\command", ""),
              "\"" + setup + "\"");

    // The same entries have to lead to the program now, with the arguments that the advertised
    // ones left out.
    ASSERT_EQ(Run(), "COMPLETE") << lastError;
    EXPECT_THAT(Content(shortcut), HasSubstr("engine.dll\" -all\n"));
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());
}

TEST_F(PackageTest, ChangesTheUsersFilesAsAWholeAndKeepsWhatTheyWrite) {
    const auto build = [&](const std::string& rows) {
        Build("", ReplaceText(description, "Create Folder", rows + "\nCreate Folder"));
    };
    WriteWholeFile("C:\\Apps\\old\\page.dat", "page");
    WriteWholeFile("C:\\Apps\\old\\page.tmp", "waste");
    // RESULT is empty at this point, so the patterns become "\*.*" and "C:\Apps\\*.*". The third
    // row climbs out of the target folder by "..". None of them may do anything.
    for (const char* row :
         {"Delete Files | $RESULT$\\*.* | | TRUE | FALSE",            // the whole drive
          "Delete Files | C:\\Apps\\$RESULT$\\*.* | | TRUE | FALSE",  // all around it
          "Set Variable | UP | ..\nInstall Files | extra.txt | Extras | $TARGETDIR$\\$UP$"}) {
        build(row);
        // Taken after the build, which writes the description and the package below the same root
        // folder.
        before = Snapshot();
        EXPECT_EQ(Run(), "ERROR") << row;
        EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());
    }

    build(R"(Edit INI File | $TARGETDIR$\bin\settings.ini | | | a | b | 2
Copy/Move Local Files | C:\Apps\old\*.dat | move | $TARGETDIR$\data
Delete Files | C:\Apps\old\*.tmp | | TRUE | FALSE)");
    before = Snapshot();
    // The failed run must bring back the page that moves away and the waste that is deleted, not
    // just take back its own files.
    RefuseRegistryWrites(true);
    EXPECT_EQ(Run(), "ERROR");
    RefuseRegistryWrites(false);
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());

    const std::string page = "C:\\Apps\\Probe\\data\\page.dat",
                      settings = "C:\\Apps\\Probe\\bin\\settings.ini";
    ASSERT_EQ(Run(), "COMPLETE") << lastError;
    EXPECT_THAT(FindAllFiles("C:\\Apps\\old\\*.*", false, false), IsEmpty());
    EXPECT_EQ(Content(page), "page");
    // Only the line that was edited has the new line end; the one above it keeps its own.
    EXPECT_EQ(Content(settings), "[a]\nb=2\r\n");

    // The user has gone on writing in the moved file, and a file of the old name has turned up
    // again. A repair that moved it once more would destroy his work.
    WriteWholeFile(page, "page, rotated");
    WriteWholeFile("C:\\Apps\\old\\page.dat", "page");
    // An hour older, so that there is no doubt that the file in the product's folder is the newer
    // one.
    fs::last_write_time(LinuxPath("C:\\Apps\\old\\page.dat"),
                        fs::file_time_type::clock::now() - std::chrono::hours(1));
    WriteWholeFile(settings, "[a]\nb=3\nc=4\n");
    ASSERT_EQ(Run(), "COMPLETE") << "a repair: " << lastError;
    EXPECT_EQ(Content(page), "page, rotated");
    // The product's key gets its value back, while the line that the user has added stays.
    EXPECT_EQ(Content(settings), "[a]\nb=2\r\nc=4\n");
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    // What the user has changed among the moved files outlives the product; the settings file is
    // the product's own and goes, even with his lines in it.
    EXPECT_EQ(Content(page), "page, rotated");
    EXPECT_FALSE(FileExists(settings));
}

TEST_F(PackageTest, AFileOfTheUserIsReplacedOnlyWhenHeSaysSo) {
    const std::string own = "C:\\Apps\\Probe\\bin\\engine.dll";
    WriteWholeFile(own, "a program of his own");
    before = Snapshot();
    // Without an answer the run fails, and a "No" cancels it. Both leave his file as it is.
    for (const auto& [answer, outcome] : {std::pair{0, "ERROR"}, {IDNO, "CANCEL"}}) {  // 0: a silent run
        button = answer;
        EXPECT_EQ(Run(), outcome);
        EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());
    }
    // The box has to name the file as other programs on this machine name it, or the user can't
    // find it.
    EXPECT_THAT(boxes.back(), HasSubstr(LinuxPath(own)));
    button = IDYES;
    EXPECT_EQ(Run(), "COMPLETE") << lastError;
    EXPECT_EQ(Content(own), "\177ELF engine one");
}

TEST_F(PackageTest, WhatIsInTheWayStays) {
    // The first is a file where the product needs a folder, the second has the name under which
    // new content is written before it takes its place. The message has to name what is in the
    // way.
    for (const char* own : {"C:\\Apps\\Probe", "C:\\Apps\\Probe\\bin\\engine.dll.~new"}) {
        WriteWholeFile(own, "notes");
        before = Snapshot();
        EXPECT_EQ(Run(), "ERROR") << own;
        EXPECT_THAT(lastError, HasSubstr(LinuxPath(own)));
        EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());
        DeleteFile(own);
    }
    const std::string menu = "C:\\Apps\\Probe\\menu\\Probe";
    // The entry's own name is taken, so the product's gets a "2". The second run has to find that
    // one again, or there would be three files.
    const Texts names{menu + ".desktop", menu + " 2.desktop"};
    WriteWholeFile(names[0], "a launcher of the same name");
    before = Snapshot();
    for (int run = 0; run < 2; ++run) {
        EXPECT_EQ(Run(), "COMPLETE") << lastError;
        EXPECT_EQ(Content(names[0]), "a launcher of the same name");
        EXPECT_EQ(FindAllFiles("C:\\Apps\\Probe\\menu\\*.*", false, false).size(), names.size());
    }
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());

    RegisterOtherForAllUsers();
    ASSERT_EQ(Run({{"ALLUSERS", "TRUE"}}), "COMPLETE") << lastError;
    const std::string registered = Content(SharedRegistryFile());
    // Another version and a strange file under the name for new content: this run has to fail
    // before other users see any of its values.
    WriteSource("engine.dll", "\177ELF engine two");
    Build();
    WriteWholeFile("C:\\Apps\\Probe\\bin\\engine.dll.~new", "notes");
    EXPECT_EQ(Run({{"ALLUSERS", "TRUE"}}), "ERROR");
    EXPECT_EQ(Content(SharedRegistryFile()), registered) << "other users still have the old version";
}

// The desktop's own rules: quotes for a word, and the file's escapes for all.
TEST_F(PackageTest, MenuEntriesStartProgramsAndOpenDocuments) {
    const std::string target = LinuxPath(folder);
    // In an Exec line "%" starts a code, so "5%" is written "5%%". In a comment "\n" would be a
    // line break, so the backslash of "a\new" is doubled. What isn't a program, such as settings,
    // folders, texts and addresses, is opened by xdg-open.
    const std::pair<std::string, std::string> cases[] = {
        {"$TARGETDIR$\\bin\\engine.dll | a\\new | \"$TARGETDIR$a b\" 5% $TARGETDIR$bin",
         "\"" + target + "/bin/engine.dll\" \"" + target + "/a b\" 5%% " + target +
             "/bin\nComment=a\\\\new\n"},
        {"$TARGETDIR$\\bin\\settings.ini | | ", "Exec=xdg-open \"" + target + "/bin/settings.ini\"\n"},
        {"$TARGETDIR$pages | | ", "Exec=xdg-open \"" + target + "/pages\"\n"},
        {"$TARGETDIR$own\\other.txt | | ", "Exec=xdg-open \"" + target + "/own/other.txt\"\n"},
        {"https://localhost/help | | ", "Exec=xdg-open \"https://localhost/help\"\n"},
    };
    for (const auto& [row, entry] : cases) {
        // Each round installs over the one before, so the entry has to be rewritten under the same
        // name.
        Build("", ReplaceText(description, "Create Folder",
                              "Create Shortcut | $TARGETDIR$\\menu | Entry | " + row + " |\nCreate Folder"));
        EXPECT_EQ(Run(), "COMPLETE") << lastError;
        EXPECT_THAT(Content("C:\\Apps\\Probe\\menu\\Entry.desktop"), HasSubstr(entry));
    }
    // Both statements have to give the same command. The "%1" for the document becomes "%f",
    // without the quotes that the script has around it.
    for (const char* row : {"Create File Type | Probe.Two | two | Second | open",
                            "Advertised File Type | Probe.Two | Second | two"}) {
        Build("", ReplaceText(description, "Create Folder",
                              std::string(row) +
                                  " | \"$TARGETDIR$engine\" --in=$TARGETDIR$a.ini \"%1\"\nCreate Folder"));
        EXPECT_EQ(Run(), "COMPLETE") << lastError;
        EXPECT_THAT(Content(RootFolder() + "/.local/share/applications/Probe.Two.desktop"),
                    HasSubstr("\"" + target + "/engine\" --in=" + target + "/a.ini %f\n"))
            << row;
    }
}

TEST_F(PackageTest, ACommandForTerminalsTakesNobodysPlace) {
    const std::string commands = RootFolder() + "/.local/bin", probe = LinuxPath(folder + "bin\\engine.dll");
    // A command without arguments becomes a link to the program, one with arguments a script that
    // calls it.
    const auto build = [&](const std::string& name, const std::string& arguments = "") {
        Build("", ReplaceText(description, "Create Folder",
                              "Create Shortcut | " + commands + " | " + name +
                                  " | $TARGETDIR$\\bin\\engine.dll | | " + arguments + " |\nCreate Folder"));
    };
    build("probe");
    before = Snapshot();
    EXPECT_EQ(Run(), "COMPLETE") << lastError;
    EXPECT_EQ(fs::read_symlink(commands + "/probe"), probe);
    // The command has another name now: the old link has to go, and the new script has to pass on,
    // by "$@", what is typed behind it.
    build("tries", "-all \"a b\"");
    EXPECT_EQ(Run(), "COMPLETE") << lastError;
    EXPECT_FALSE(fs::is_symlink(commands + "/probe"));
    EXPECT_THAT(Content(commands + "/tries"), HasSubstr("\"" + probe + "\" -all \"a b\" \"$@\"\n"));
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    // The second build has changed these two files since the snapshot. They are the test's own
    // doing and mustn't count as traces.
    before["c/media/setup.msi"] = Content("C:\\media\\setup.msi");
    before["c/source/probe.txt"] = Content("C:\\source\\probe.txt");
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());

    // A file of the user has the command's name. The installation goes on without the command, and
    // the removal must not take the file for the product's.
    WriteWholeFile(commands + "/tries", "the user's own");
    EXPECT_EQ(Run(), "COMPLETE") << lastError;
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    EXPECT_EQ(Content(commands + "/tries"), "the user's own");
    fs::remove_all(commands);
    // Not even the folder for commands can be made now, which still doesn't make the run fail.
    WriteWholeFile(commands, "in the way of the folder");
    EXPECT_EQ(Run(), "COMPLETE") << lastError;

    // The product's folder and that of the commands are one.
    fs::remove(commands);
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    build("engine.dll");
    // "$TARGETDIR$\bin" is now the folder of the commands, and the command has the name of the
    // program. A link there would lead to itself, so the program has to stay what it is.
    EXPECT_EQ(Run({{"TARGETDIR", FolderOf(RemoveBackslash(SystemPath(commands)))}}), "COMPLETE") << lastError;
    EXPECT_EQ(Content(commands + "/engine.dll"), "\177ELF engine one");
}

TEST_F(PackageTest, MenuEntriesStayHoweverTheHomeIsSpelled) {
    Build("", ReplaceText(description, "$TARGETDIR$\\menu", "menu"));
    const std::string entry = GetMenuFolder(false) + "menu\\Probe.desktop";
    EXPECT_EQ(Run(), "COMPLETE") << lastError;
    ASSERT_TRUE(FileExists(entry));
    // A link to its own folder: "moved/.local" and ".local" are the same place with two names.
    fs::create_directory_symlink(".", RootFolder() + "/moved");
    setenv("HOME", (RootFolder() + "/moved").c_str(), 1);
    // The list names the entry by the old spelling and the new plan by the other one. Taken for
    // two files, the old one would be deleted, and with it the entry that has just been written.
    EXPECT_EQ(Run(), "COMPLETE") << lastError;
    EXPECT_TRUE(FileExists(entry));
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    EXPECT_FALSE(FileExists(entry));
}

// The session takes them as systemd reads them.
TEST_F(PackageTest, ProgramsOfTheSessionCanUseItsVariables) {
    // A variable in a list brings its own colon, so that none is left over when it is unset. Empty
    // parts, as in ";;", vanish, and "Path" becomes PATH. Text that is no list keeps its
    // semicolon, but folders in it are still renamed.
    const std::pair<std::string, std::string> cases[] = {
        {"%PATH%;$TARGETDIR$", "${PATH:+${PATH}:}" + LinuxPath("C:\\Apps\\Probe")},
        {"$TARGETDIR$;;%Path%;", LinuxPath("C:\\Apps\\Probe") + "${PATH:+:${PATH}}"},
        {"%XDG_DATA_DIRS%;C:\\Apps",
         "${XDG_DATA_DIRS:-/usr/local/share:/usr/share}:" + LinuxPath("C:\\Apps")},
        {"$TARGETDIR$bin", LinuxPath("C:\\Apps\\Probe\\bin")},
        {"100 % of %HOME%; $5", "100 % of ${HOME}; $$5"},
        {"in %path%", "in ${PATH}"},
        {"-c \"$TARGETDIR$x.ini\"", "-c \\\"" + LinuxPath("C:\\Apps\\Probe") + "/x.ini\\\""},
        {"--config=$TARGETDIR$x.ini", "--config=" + LinuxPath("C:\\Apps\\Probe") + "/x.ini"},
    };
    const std::string own =
        RootFolder() + "/.config/environment.d/PROBE.0f6a2c51-7b1d-4d53-9e63-5c1b0a7d1e11.conf";
    // The file name that the product would choose is taken by the user, so the product's gets a
    // "2".
    WriteWholeFile(own, "EDITOR=vi\n");
    // All rounds have to keep to that same second name, and the user's file has to come through
    // them untouched.
    for (const auto& [value, content] : cases) {
        Build("", ReplaceText(description, "one \"two\"", value));
        EXPECT_EQ(Run(), "COMPLETE") << lastError;
        EXPECT_EQ(Content(RootFolder() +
                          "/.config/environment.d/PROBE.0f6a2c51-7b1d-4d53-9e63-5c1b0a7d1e11 2.conf"),
                  "PROBE=\"" + content + "\"\n");
    }
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    EXPECT_EQ(Content(own), "EDITOR=vi\n");
}

TEST_F(PackageTest, ASettingsFileWithTwoNamesIsOne) {
    // The script edits one file by two names. Were they taken for two files, the second edit would
    // be made from the old content and lose the first.
    fs::create_symlink("shared.ini", LinuxPath("C:\\Apps") + "/linked.ini");
    before = Snapshot();
    Build("", ReplaceText(description, "Create Folder",
                          "Edit INI File | C:\\Apps\\linked.ini | | | Probe | Other | 2\nCreate Folder"));
    EXPECT_EQ(Run(), "COMPLETE") << lastError;
    EXPECT_EQ(ReadIniText("Probe", "Folder", "", "C:\\Apps\\linked.ini"), folder);
    // Read by the name that the script didn't use for this key, to show that both edits are in the
    // same file.
    EXPECT_EQ(ReadIniText("Probe", "Other", "", "C:\\Apps\\shared.ini"), "2");
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    EXPECT_EQ(Differences(before, Snapshot()).size(), 2u) << "the description and its package";
}

TEST_F(PackageTest, SettingsThatTheUserKeepsElsewhereStayThere) {
    const Texts files{"C:\\Apps\\shared.ini", "C:\\Apps\\Probe\\bin\\settings.ini"};
    Build("", ReplaceText(
                  description, "Create Folder",
                  "Edit INI File | $TARGETDIR$\\bin\\settings.ini | | | Probe | Size | A4\nCreate Folder"));
    ASSERT_EQ(Run(), "COMPLETE") << lastError;
    Texts contents;
    // Puts each settings file elsewhere, with lines of the user's own, and a link in its place, as
    // people do who keep their settings in one folder.
    for (const std::string& file : files) {
        contents.push_back(Content(file) + "[Own]\r\nValue=kept\r\n");
        const std::string place = LinuxPath(file), kept = place + ".kept";
        WriteWholeFile(kept, contents.back());
        fs::remove(place);
        fs::create_symlink(kept, place);
    }
    ASSERT_EQ(Run(), "COMPLETE") << "a repair: " << lastError;
    for (std::size_t i = 0; i < files.size(); ++i) {
        // A repair has to write through the link. A new file put in its place would cut the user's
        // copy off.
        EXPECT_EQ(Content(files[i]), contents[i]);
        EXPECT_TRUE(fs::is_symlink(LinuxPath(files[i])));
    }
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    // The shared file has lost the product's section and nothing else.
    EXPECT_EQ(Content(files[0]), "; of all\n[Other]\nkey=1\n[Own]\r\nValue=kept\r\n");
    const std::string own = ReadWholeFile(LinuxPath(files[1]) + ".kept").value_or("");
    EXPECT_THAT(own, ::testing::HasSubstr("Value=kept"));
    EXPECT_THAT(own, ::testing::Not(::testing::HasSubstr("Size=A4")))
        << "the product's own setting goes with it";
}

// Two products of one maker, with one menu entry, value and setting.
TEST_F(PackageTest, WhatAnotherProductHasInTheSamePlaceComesBack) {
    const std::string entry = "C:\\Apps\\menu\\Manual.desktop",
                      second = "{0F6A2C51-2222-4D53-9E63-5C1B0A7D1E11}";
    // The title gets digits from the code: "Probe 0F6A2C517B1D" and "Probe 0F6A2C512222". So the
    // products differ in title and code, but write the same entry, value and setting.
    const auto build = [&](const std::string& code, const std::string& extras) {
        std::string text = ReplaceText(description, "$TARGETDIR$\\menu | Probe", "C:\\Apps\\menu | Manual");
        text = ReplaceText(text, "$TARGETDIR$\\extras", extras);
        text = ReplaceText(text, "{0F6A2C51-7B1D-4D53-9E63-5C1B0A7D1E11}", code);
        Build("", ReplaceText(text, "Title        | Probe",
                              "Title        | Probe " + code.substr(1, 8) + code.substr(10, 4)));
    };
    const auto seen = [&] {
        return Texts{Content(entry), ReadIniText("Probe", "Folder", "", "C:\\Apps\\shared.ini"),
                     ReadRegistryText(HKEY_CURRENT_USER, "SOFTWARE\\Beispiel\\Probe", "Folder").value_or("")};
    };
    build("{0F6A2C51-7B1D-4D53-9E63-5C1B0A7D1E11}", "$TARGETDIR$\\extras");
    // Each build replaces `payload`, and the first product's is needed at the end for its removal.
    const Payload first = payload;
    ASSERT_EQ(Run(), "COMPLETE") << lastError;
    const Texts own = seen();
    // The second product puts a file into a folder that belongs to the first.
    build(second, folder + "pages");
    // ProductState asks for the first product, which is installed, so Run wouldn't name a folder
    // by itself.
    ASSERT_EQ(Run({{"TARGETDIR", "C:\\Apps\\Second"}}), "COMPLETE") << lastError;
    EXPECT_NE(seen()[0], own[0]);
    EXPECT_EQ(seen()[1], "C:\\Apps\\Second\\");
    ASSERT_EQ(Run({{"TARGETDIR", "C:\\Apps\\Second"}, {"REMOVE", "TRUE"}}), "COMPLETE") << lastError;
    // With the second product gone, entry, setting and value have to be the first one's again, not
    // just deleted.
    EXPECT_EQ(seen(), own);
    // Empty again after the second product's file has gone, but the first one has made it and
    // still needs it.
    EXPECT_TRUE(FolderExists(folder + "pages"));
    payload = first;
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    EXPECT_EQ(seen(), (Texts{"(none)", "", ""}));
}

TEST_F(PackageTest, SettingsFilesKeepTheirLetters) {
    // The bytes as they lie in memory, behind the mark FF FE for the lower byte first.
    const auto utf16 = [](std::u16string_view text) {
        return "\xFF\xFE" + std::string(reinterpret_cast<const char*>(text.data()), text.size() * 2);
    };
    // Exchanges the bytes of each pair, the mark included, which gives the other byte order, with
    // FE FF in front.
    const auto swapped = [&](std::u16string_view text) {
        std::string bytes = utf16(text);
        for (std::size_t i = 0; i + 1 < bytes.size(); i += 2) std::swap(bytes[i], bytes[i + 1]);
        return bytes;
    };
    // The new line has to come in the encoding of the file: UTF-8 with its mark, one byte for each
    // letter as in Latin-1, and UTF-16 in both orders. The literal is split behind "\xDF" because
    // the "e" would count as one more hexadecimal digit.
    const std::pair<std::string, std::string> cases[] = {
        {"\xEF\xBB\xBF[A]\r\nGröße=1\r\n", "\xEF\xBB\xBF[A]\r\nGröße=1\r\n[Scan]\r\nPlatz=Öl\r\n"},
        {"[A]\r\nGr\xF6\xDF"
         "e=1\r\n",
         "[A]\r\nGr\xF6\xDF"
         "e=1\r\n[Scan]\r\nPlatz=\xD6l\r\n"},
        {utf16(u"[A]\r\nGröße=1\r\n"), utf16(u"[A]\r\nGröße=1\r\n[Scan]\r\nPlatz=Öl\r\n")},
        {swapped(u"[A]\r\n"), swapped(u"[A]\r\n[Scan]\r\nPlatz=Öl\r\n")},
    };
    Build("", ReplaceText(description, "| Probe | Folder | $TARGETDIR$", "| Scan | Platz | Öl"));
    const std::string settings = LinuxPath("C:\\Apps\\shared.ini");  // kept elsewhere by the user
    fs::rename(settings, settings + ".kept");
    fs::create_symlink(settings + ".kept", settings);
    for (const auto& [earlier, changed] : cases) {
        WriteWholeFile("C:\\Apps\\shared.ini", earlier);
        EXPECT_EQ(Run(), "COMPLETE") << lastError;
        EXPECT_EQ(Content("C:\\Apps\\shared.ini"), changed);
        EXPECT_EQ(Remove(), "COMPLETE") << lastError;
        // The removal has to give back the same bytes, mark and line ends included.
        EXPECT_EQ(Content("C:\\Apps\\shared.ini"), earlier);
    }
    EXPECT_TRUE(fs::is_symlink(settings));
}

TEST_F(PackageTest, ADamagedListIsWrittenAnewByTheNextInstallation) {
    ASSERT_EQ(Run(), "COMPLETE") << lastError;
    const std::string list = "C:\\Windows\\Installer\\{0F6A2C51-7B1D-4D53-9E63-5C1B0A7D1E11}.txt";
    WriteWholeFile("C:\\Windows\\Installer\\notes.txt", "somebody's own");
    // An empty list and an unreadable one are both damaged. A removal can't know what to remove
    // and fails, but an installation sets the list aside and writes a new one.
    for (const char* content : {"", "garbled"}) {
        WriteWholeFile(list, content);
        EXPECT_EQ(Remove(), "ERROR");
        EXPECT_THAT(lastError, HasSubstr("install the product again"));
        EXPECT_EQ(Run({{"TARGETDIR", folder}}), "COMPLETE") << lastError;
    }
    // The list that was written anew has to know the files again, though they were there before
    // it.
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    EXPECT_FALSE(FileExists(folder + "bin\\engine.dll"));
}

TEST_F(PackageTest, RootInstallsNothingWhereOthersCanWrite) {
    if (geteuid() != 0) GTEST_SKIP() << "only root";
    ForceFolder("C:\\Apps\\open");
    // The first is a folder like /tmp, where everybody can write but not delete what others have.
    // The message proposes other rights only for the second.
    for (const mode_t rights : {01777, 0777}) {
        chmod(LinuxPath("C:\\Apps\\open").c_str(), rights);
        before = Snapshot();
        // Neither "deep" nor "Probe" exists, so the folder above them that does exist has to
        // decide.
        EXPECT_EQ(Run({{"TARGETDIR", "C:\\Apps\\open\\deep\\Probe"}}), "ERROR");
        EXPECT_THAT(lastError, HasSubstr(rights == 0777 ? "chmod go-w" : "only root can write"));
        EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());
    }

    ASSERT_EQ(Run(), "COMPLETE") << lastError;
    const std::string program = LinuxPath(folder + "bin\\engine.dll");
    // Here it is the program that others could change. The folder is all right, so a repair goes
    // through and sets the rights again.
    chmod(program.c_str(), 0777);
    EXPECT_EQ(Run(), "COMPLETE") << "repairs: " << lastError;
    EXPECT_EQ(fs::status(program).permissions(), fs::perms{0755});

    const std::string bin = LinuxPath(folder + "bin"), elsewhere = RootFolder() + "/elsewhere";
    WriteWholeFile(elsewhere + "/engine.dll", "another one");
    // Others can write in the product's folder now, and its "bin" has become a link to a folder
    // with a file of the same name. The removal must not follow it.
    chmod(LinuxPath(RemoveBackslash(folder)).c_str(), 0777);
    fs::rename(bin, bin + ".moved");
    fs::create_symlink(elsewhere, bin);
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    EXPECT_TRUE(fs::exists(elsewhere + "/engine.dll")) << "isn't the product's";
}

// They may have been given a folder with data.
TEST_F(PackageTest, NoLinkOfOthersLeadsRootElsewhere) {
    if (geteuid() != 0) GTEST_SKIP() << "only root";
    // Has no branch for the removal: REMOVE itself is the argument that tells "Apply Changes" what
    // to do.
    Build("", R"(Title | Probe
Product Code | {0F6A2C51-7B1D-4D53-9E63-5C1B0A7D1E11}
Set Variable | RESULT |
Install Files | extra.txt | Extras | $TARGETDIR$\open\data
Apply Changes | | RESULT | $REMOVE$ | FALSE)");
    ASSERT_EQ(Run(), "COMPLETE") << lastError;
    const std::string data = LinuxPath(folder + "open\\data"), elsewhere = RootFolder() + "/elsewhere";
    WriteWholeFile(elsewhere + "/extra.txt", "another one");
    fs::rename(data, data + ".moved");
    fs::create_symlink(elsewhere, data);
    // Gives the link itself, not what it leads to, to a user without rights. Such a link has to
    // stop root's run.
    ASSERT_EQ(lchown(data.c_str(), 65534, 65534), 0);
    EXPECT_EQ(Run(), "ERROR");
    EXPECT_THAT(lastError, HasSubstr("in the way"));
    // The removal ends well all the same, without touching the file behind the link.
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    EXPECT_EQ(Content(elsewhere + "/extra.txt"), "another one");
}

// In the middle of root's run, or when it has been killed, somebody puts a link in the place of one of its folders.
TEST_F(PackageTest, RootWorksInTheFoldersThatHeHasLookedAt) {
    if (geteuid() != 0) GTEST_SKIP() << "only root";
    const std::string open = LinuxPath("C:\\Apps") + "/open", data = open + "/data",
                      elsewhere = RootFolder() + "/elsewhere";
    WriteWholeFile(elsewhere + "/a.txt", "root's own");
    const std::string text = "new", digest = DigestOf(text);
    // The content is found by its digest among the texts, so no package is needed.
    ContentSources sources;
    sources.texts[digest] = text;
    Changes changes;
    changes.files[SystemPath(data + "/a.txt")] = {digest};
    const auto none = [](const std::string&) {};
    // Moves the real folder aside and puts a link to root's other folder in its place.
    const auto swap = [&] {
        fs::rename(data, data + ".moved");
        fs::create_directory_symlink(elsewhere, data);
    };
    // Without a kill, the exchange happens between the first look at the folders and the writing.
    // With it, the next process finds the exchange when it finishes the work.
    for (const bool isKilled : {false, true}) {
        fs::remove_all(open);
        WriteWholeFile(data + "/b.txt", "");
        chmod(open.c_str(), 0777);
        if (isKilled) {
            const pid_t child = fork();
            if (child == 0) {
                Transaction run(changes);
                run.WriteNewFiles(sources, none);
                run.Apply(none);
                // Leaves without destructors, so the transaction is neither finished nor undone,
                // as after a kill.
                _exit(0);
            }
            waitpid(child, nullptr, 0);
            swap();
            MendBrokenRun();
        } else {
            Transaction run(changes);
            swap();
            run.WriteNewFiles(sources, none);
            run.Apply(none);
            run.Finish();
        }
        // The file has to be in the folder that was looked at, wherever it is now, and not behind
        // the link.
        EXPECT_EQ(Content(data + ".moved/a.txt"), text);
        EXPECT_EQ(Content(elsewhere + "/a.txt"), "root's own");
    }
    changes.files.clear();
    changes.folders = {SystemPath(data + "/new")};
    // From the last round the link is still there. A new folder behind it has to be refused at the
    // start.
    EXPECT_THROW(Transaction{changes}, Failure);
    EXPECT_FALSE(fs::exists(elsewhere + "/new"));
}

// It may have been put there to get the content.
TEST_F(PackageTest, ACopyOfAPrivateFileGoesToNobodyWhoHasAFileOfThatName) {
    if (geteuid() != 0) GTEST_SKIP() << "only root";
    const std::string source = LinuxPath("C:\\Apps\\other.txt"), copy = LinuxPath(folder) + "/own/other.txt";
    // The private file belongs once to root and once to another user. Either way the copy must end
    // up with the owner and the rights of the original, not with those of the file that was
    // waiting there.
    for (const uid_t owner : {0, 65534}) {
        WriteWholeFile(copy, "theirs");
        // Older than the original, for a newer file in that place could be kept as the user's own
        // work.
        fs::last_write_time(copy, fs::last_write_time(source) - std::chrono::hours(1));
        // Each call gives 0 or -1, so the sum is 0 only when both have worked.
        ASSERT_EQ(chown(copy.c_str(), 65534, 65534) + chmod(copy.c_str(), 0644), 0);
        ASSERT_EQ(chown(source.c_str(), owner, owner) + chmod(source.c_str(), 0600), 0);
        ASSERT_EQ(Run(), "COMPLETE") << lastError;
        struct stat file;
        ASSERT_EQ(stat(copy.c_str(), &file), 0);
        EXPECT_EQ(file.st_uid, owner);
        EXPECT_EQ(file.st_mode & 0777, 0600u);
        EXPECT_EQ(Content(copy), "somebody's own");
    }
}

TEST_F(PackageTest, WhatRootTakesBackNobodyKeeps) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can install for all";
    const std::string registry = RootFolder() + "/scanning";
    // "HKLM" in a run for all users goes to the shared registry, whose folder is checked below.
    Build("", ReplaceText(description, "HKMU", "HKLM"));
    EXPECT_EQ(Run({{"ALLUSERS", "TRUE"}}), "COMPLETE") << lastError;
    EXPECT_TRUE(fs::exists(registry));
    // Has the name under which an earlier file is put aside during a run. The run has to fail and
    // take back the change from all users to one.
    WriteWholeFile("C:\\Apps\\Probe\\bin\\engine.dll.~old", "in the way");
    fs::remove(LinuxPath("C:\\Apps\\Probe\\bin\\engine.dll"));
    before = Snapshot();
    EXPECT_EQ(Run(), "ERROR");
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());
    DeleteFile("C:\\Apps\\Probe\\bin\\engine.dll.~old");
    // Run names no other users by default, so the product becomes root's alone: the shared
    // registry goes, and the value is found in root's own.
    EXPECT_EQ(Run(), "COMPLETE") << "for root alone: " << lastError;
    EXPECT_FALSE(fs::exists(registry));
    EXPECT_EQ(ReadRegistryText(HKEY_LOCAL_MACHINE, "SOFTWARE\\Beispiel\\Probe", "Folder"), folder);
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
}

TEST_F(PackageTest, AllUsersCanUseWhatIsInstalledForThem) {
    const std::string row = "Create Shortcut | $STARTMENU$ | Menu | $TARGETDIR$\\bin\\engine.dll | | |\n";
    Build("", ReplaceText(description, "Create Folder", row + "Create Folder"));
    const mode_t mask = umask(077);  // of a careful administrator
    EXPECT_EQ(Run({{"ALLUSERS", "TRUE"}}), "COMPLETE") << lastError;
    umask(mask);
    const auto rights = [](const std::string& path) { return fs::status(LinuxPath(path)).permissions(); };
    // Under that mask, folders and files would get no rights for others, so these must have been
    // set on purpose.
    for (const char* path : {"", "\\bin", "\\pages", "\\bin\\engine.dll"})
        EXPECT_EQ(rights(std::string("C:\\Apps\\Probe") + path), fs::perms{0755}) << path;
    EXPECT_EQ(rights("C:\\Apps\\Probe\\bin\\settings.ini"), fs::perms{0644});
    EXPECT_EQ(rights(RootFolder() + "/.config/environment.d/PROBE.0f6a2c51-7b1d-4d53-9e63-5c1b0a7d1e11.conf"),
              fs::perms{0600})
        << "can be a secret";
    EXPECT_TRUE(FileExists(RootFolder() + "/.local/share/applications/Probe/Menu.desktop"));
    const std::string kinds = RootFolder() + "/.local/share/mime/types";  // of a tool that may be missing
    // Without the tool there is no such file, and both sides are perms::unknown.
    EXPECT_EQ(rights(kinds), FileExists(kinds) ? fs::perms{0644} : fs::perms::unknown);
}

TEST_F(PackageTest, OnlyWhoInstallsMayChangeThePrograms) {
    // With no mask at all, whatever is created with its default rights can be written by
    // everybody.
    const mode_t mask = umask(0);
    EXPECT_EQ(Run(), "COMPLETE") << lastError;
    umask(mask);
    for (const char* path : {"", "bin", "bin\\engine.dll", "menu", "menu\\Probe.desktop"})
        EXPECT_EQ(fs::status(LinuxPath(folder + path)).permissions() & fs::perms{0022}, fs::perms::none)
            << path;
}

TEST_F(PackageTest, RepairsChangesAndUpgrades) {
    ASSERT_EQ(Run(), "COMPLETE");
    // Takes away the right to start the program but leaves its content, so a repair that compared
    // only contents would miss it.
    fs::permissions(LinuxPath("C:\\Apps\\Probe\\bin\\engine.dll"), fs::perms{0600});
    ASSERT_EQ(Run(), "COMPLETE");
    EXPECT_EQ(access(LinuxPath("C:\\Apps\\Probe\\bin\\engine.dll").c_str(), X_OK), 0);
    DeleteFile("C:\\Apps\\Probe\\bin\\engine.dll");
    // A settings file that the script doesn't edit is restored as a whole.
    WriteWholeFile("C:\\Apps\\Probe\\bin\\settings.ini", "broken");
    ASSERT_EQ(Run(), "COMPLETE");
    EXPECT_EQ(Content("C:\\Apps\\Probe\\bin\\engine.dll"), "\177ELF engine one");
    EXPECT_EQ(Content("C:\\Apps\\Probe\\bin\\settings.ini"), "[a]\nb=1\n");

    {  // Root has the same product for all users.
        // Values of the same product in the branch for all users, with other folders. The user's
        // own repair has to go by his values and not by these.
        const ForAllUsers all(true);
        WriteRegistryText(HKEY_LOCAL_MACHINE, (uninstallKey + "Probe").c_str(), "InstallLocation",
                          "C:\\Others\\");
        WriteRegistryText(HKEY_LOCAL_MACHINE, (instancesKey + payload.product.code).c_str(), "",
                          GetAppDataFolder(true) + payload.product.revision + "\\");
    }
    DeleteFile("C:\\Apps\\Probe\\bin\\engine.dll");
    // The script switches on no rows at all, so the choice of the earlier runs holds, extras
    // included.
    payload.lists = MakeScriptLists({{"Apply Changes", {"progress", "RESULT"}}});
    ASSERT_EQ(Run(), "COMPLETE") << "a repair that chooses nothing anew";
    EXPECT_EQ(Content("C:\\Apps\\Probe\\bin\\engine.dll"), "\177ELF engine one");
    EXPECT_TRUE(FileExists("C:\\Apps\\Probe\\extras\\extra.txt"));

    const std::string code = payload.product.revision;
    WriteSource("engine.dll", "\177ELF engine two");
    Build();
    EXPECT_NE(payload.product.revision, code);
    // The new package is built but not installed yet, so the list still has the earlier code.
    EXPECT_FALSE(packages.ProductHasPackageCode(payload.product.code, payload.product.revision));
    ASSERT_EQ(Run(), "COMPLETE");
    EXPECT_TRUE(packages.ProductHasPackageCode(payload.product.code, payload.product.revision));
    EXPECT_EQ(Content("C:\\Apps\\Probe\\bin\\engine.dll"), "\177ELF engine two");

    // The rows behind "If | EXTRAS" aren't switched on now, and what they brought has to go, with
    // its empty folder.
    ASSERT_EQ(Run({{"EXTRAS", "FALSE"}}), "COMPLETE") << "the user takes a component away";
    EXPECT_FALSE(FolderExists("C:\\Apps\\Probe\\extras"));
    EXPECT_TRUE(FileExists("C:\\Apps\\Probe\\bin\\engine.dll"));
    const std::string kept = FolderOf(KeptSetup());
    EXPECT_TRUE(FolderExists(kept));
    // Stands for the older setup, which somebody has kept. Its removal also has to delete the
    // setup that the newer version has left under its own revision.
    payload.product.revision = code;
    EXPECT_EQ(Remove(), "COMPLETE") << "by the setup of the older version";
    EXPECT_FALSE(FolderExists("C:\\Apps\\Probe"));
    EXPECT_FALSE(FolderExists(kept));
}

TEST_F(PackageTest, APatchBringsOnlyWhatIsNewAndOutlivesRepairs) {
    ASSERT_EQ(Run(), "COMPLETE");
    // The setup that the user has. He runs it again below, after the patch.
    const Payload earlier = payload;
    WriteSource("engine.dll", "\177ELF engine, patched");
    const std::string value =
        "Write Registry | HKMU | text | SOFTWARE\\Beispiel\\Probe | Folder | $TARGETDIR$";
    const std::string rows =
        "Create Shortcut | $TARGETDIR$\\menu | New | $TARGETDIR$\\bin\\engine.dll | | |\n"
        "Install Files | extra.txt | Extras | $TARGETDIR$\\new\n" +
        value + "new\nSet Variable | RESULT |\n";
    // The changed value stands behind "Apply Patch" here, so the patch would never bring it;
    // building it has to fail.
    const std::string changed = "Apply Patch | RESULT\n" + ReplaceText(description, value, value + "new");
    EXPECT_THROW(Build("C:\\media\\setup.msi", changed), std::runtime_error)
        << "behind \"Apply Patch\" nobody would run it";
    // The patch's own rows come first, then "Apply Patch" carries them out and the script ends.
    // What follows serves the whole setup only.
    Build("C:\\media\\setup.msi",
          ReplaceText(description, "Define Component | Engine",
                      rows + "Apply Patch | RESULT\nTerminate Install\nDefine Component | Engine"));
    EXPECT_LT(GetFileSize64("C:\\media\\setup.msp"), 3'000);
    ASSERT_EQ(Run(), "COMPLETE") << lastError;

    // With the patch gone from the media and the earlier setup back, the repair can only use the
    // copy of the patch that the first run has kept.
    DeleteFile("C:\\media\\setup.msp");
    payload = earlier;
    // Each round checks, deletes the program and repairs, so the second one sees what the earlier
    // setup has restored.
    for (const char* run : {"patched", "repaired"}) {
        EXPECT_EQ(Content("C:\\Apps\\Probe\\bin\\engine.dll"), "\177ELF engine, patched") << run;
        EXPECT_EQ(ReadRegistryText(HKEY_CURRENT_USER, "SOFTWARE\\Beispiel\\Probe", "Folder"), folder + "new")
            << run;
        EXPECT_TRUE(FileExists("C:\\Apps\\Probe\\menu\\New.desktop")) << run;
        EXPECT_EQ(GetFileSize64("C:\\Apps\\Probe\\new\\extra.txt"), 300'000) << "as the earlier setup has it";
        EXPECT_TRUE(FileExists("C:\\Apps\\Probe\\menu\\Probe.desktop")) << run;
        DeleteFile("C:\\Apps\\Probe\\bin\\engine.dll");
        ASSERT_EQ(Run(), "COMPLETE") << lastError;
    }
    EXPECT_EQ(Remove(), "COMPLETE") << lastError;
    // The test has changed a source file after the snapshot; no other difference is allowed.
    EXPECT_THAT(Differences(before, Snapshot()), ::testing::Each(HasSubstr("source")));
}

TEST_F(PackageTest, FilesOfAWebMediaBlockAreFetchedFirst) {
    const std::string extra = "C:\\Apps\\Probe\\extras\\extra.txt";
    for (const bool keepsFiles : {false, true}) {
        const auto build = [&](const std::string& address) {
            const std::string files = "Install Files | extra.txt";
            const std::string block = "Web Media Block | Extras | " + address + "\n" + files;
            Build("", "Web Password | extras | secret\nWeb Setup | " + std::string(BoolToText(keepsFiles)) +
                          ReplaceText(description, files, block));
        };
        // Builds the archive with this content and gives its bytes. The address doesn't matter
        // yet, for the server starts only when the archive is known.
        const auto pack = [&](const std::string& text) {
            WriteSource("extra.txt", text);
            build("http://none");
            return Content("C:\\media\\Extras.7zip");
        };
        // The order counts: the source file has to end with the content that the last build
        // expects.
        const std::string older = pack("of the version before"), archive = pack(std::string(300'000, 'x'));
        EXPECT_TRUE(HoldsEncrypted("C:\\media\\Extras.7zip"));
        // The length fits "log in", the body that is sent with it below.
        const std::string login = "HTTP/1.1 200 OK\r\nContent-Length: 6\r\n\r\n";
        const std::string head =
            "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(archive.size()) + "\r\n\r\n";
        // A network's own page comes in place of the archive first.
        Texts answers{login, login + "log in", head, head + archive};
        // Each fetch takes two answers, one with the head alone and one with the body. A setup
        // that doesn't keep its files has to fetch them again for the repair.
        if (!keepsFiles) answers.insert(answers.end(), {head, head + archive});  // for the repair
        WebServer server(answers);
        build(server.Url() + "Extras.7zip");
        // Has the right name but the content of another version. It must be neither used nor
        // overwritten.
        WriteWholeFile("C:\\media\\Extras.7zip", older);  // kept beside the setups
        WriteWholeFile("C:\\media\\setup", "the program");
        EXPECT_EQ(Run(), "COMPLETE") << lastError;
        EXPECT_EQ(GetFileSize64(extra), 300'000);
        EXPECT_EQ(Content(KeptSetup()), "the program") << "which removes the product later";
        EXPECT_EQ(Content("C:\\media\\Extras.7zip"), older);

        // With the unpacked files and the installed one gone, the repair needs its kept files or
        // the server.
        RemoveFolderTree("C:\\media\\data");
        DeleteFile(extra.c_str());
        EXPECT_EQ(Run(), "COMPLETE") << "a repair: " << lastError;
        EXPECT_EQ(Remove(), "COMPLETE") << lastError;
        EXPECT_FALSE(FolderExists("C:\\Apps\\Probe"));
    }
}

TEST_F(PackageTest, PlugInsBringStatementsOfTheirOwn) {
    const std::string modules = std::getenv("SCANNING_MODULES");
    // The last folder in a list with colons. When there is just one, rfind gives npos, and npos +
    // 1 starts at 0.
    const std::string plugIn = modules.substr(modules.rfind(':') + 1) + "/installer_plugin.dll";
    WriteSource("greeter.dll", Content(plugIn));
    Build("", "Title | Probe\nPlug-In | Greet | greeter.dll\nGreet | Guten Tag");
    // The script has no "Apply Changes", so the text in RESULT comes from the plug-in's statement.
    EXPECT_EQ(Run(), "Guten Tag") << lastError;
}

TEST_F(PackageTest, AFullDiskChangesNothingUntilThereIsRoom) {
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // A write beyond the limit sends this signal, which ends the process by default. Ignored, it
    // lets the write fail with an error, as on a full disk.
    const auto old = std::signal(SIGXFSZ, SIG_IGN);
    const auto allow = [&](rlim_t size) {
        const rlimit now{size, limit.rlim_max};
        setrlimit(RLIMIT_FSIZE, &now);
    };
    allow(100'000);  // stands for a disk with no more room
    EXPECT_EQ(Run(), "ERROR");
    EXPECT_THAT(boxes, ElementsAre(HasSubstr("Out of Disk Space")));
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());
    // Another program registers itself while the box is open. Taking back the run must not bring
    // back the registry from before that.
    whenAsked = RegisterOtherForAllUsers;
    EXPECT_EQ(Run({{"ALLUSERS", "TRUE"}}), "ERROR");
    const std::string shared = ReadWholeFile(SharedRegistryFile()).value_or("");
    // Only root can write there, so for other users both sides are false.
    EXPECT_EQ(shared.find("of another program") != shared.npos, geteuid() == 0);

    button = IDRETRY;
    // Makes room before the button counts, so that the second try succeeds.
    whenAsked = [&] { allow(limit.rlim_cur); };
    EXPECT_EQ(Run(), "COMPLETE") << lastError;
    std::signal(SIGXFSZ, old);
}

TEST_F(PackageTest, AnUndoneRunLeavesWhatOthersHaveChangedForAllUsers) {
    if (geteuid() != 0) return;
    std::optional<ForAllUsers> all(true);
    const auto write = [](const char* key, const char* text) {
        WriteRegistryText(HKEY_LOCAL_MACHINE, key, "Name", text);
    };
    const auto shared = [] { return ParseRegistry(Content(SharedRegistryFile())); };
    // "Leaves" is written last, on which the pop_back below relies.
    for (const char* key : {"SOFTWARE\\Probe", "SOFTWARE\\Old Probe", "SOFTWARE\\Leaves"})
        write(key, "before");
    Changes changes;
    changes.isForAll = true;
    // One value that changes, one that goes, as the missing data says, and one in a key that isn't
    // there yet.
    changes.values = {{{"HKLM", "SOFTWARE\\Probe", "Name"}, RegistryText("new")},
                      {{"HKLM", "SOFTWARE\\Old Probe", "Name"}, std::nullopt},
                      {{"HKCR", "Probe.Page\\shell", ""}, RegistryText("new")}};
    RegistryKey expected = shared();
    {
        // Isn't finished, so it is undone at the end of this block, after the changes of the
        // others.
        Transaction undone(changes);
        undone.Apply([](const std::string&) {});
        EXPECT_NE(shared(), expected);
        RegDeleteTree(HKEY_LOCAL_MACHINE, "SOFTWARE\\Leaves");
        write("SOFTWARE\\Comes", "meanwhile");
        HKEY empty = 0;
        RegCreateKey(HKEY_LOCAL_MACHINE, "SOFTWARE\\Comes\\Plug-Ins", &empty);
        RegCloseKey(empty);
        // Ends before the transaction does, which therefore has to find the registry for all users
        // without this guard.
        all.reset();
    }
    RegistryKey& software = *expected.FindKey("HKEY_LOCAL_MACHINE\\SOFTWARE");
    // Builds what should be left: the state from before, without "Leaves", with the keys that came
    // meanwhile, even the empty one.
    software.keys.pop_back();
    software.MakeKey("Comes").SetValue({"Name", REG_SZ, "meanwhile"});
    software.MakeKey("Comes\\Plug-Ins");
    // Compared as text, so that a failure shows the keys and not bytes.
    EXPECT_EQ(FormatRegistry(shared()), FormatRegistry(expected));
}

TEST_F(PackageTest, DamagedPackagesAndRefusedRegistryChangeNothing) {
    RefuseRegistryWrites(true);
    EXPECT_EQ(Run(), "ERROR");
    RefuseRegistryWrites(false);
    EXPECT_THAT(lastError, HasSubstr("registry"));
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());

    const std::string registry = OwnRegistryFile();
    fs::rename(registry, registry + ".own");
    // A folder in the place of the file can't be read as one even by root, for whom missing rights
    // would be no hindrance.
    fs::create_directory(registry);  // can't be read, as one of root's
    before = Snapshot();
    EXPECT_EQ(Run(), "ERROR");
    EXPECT_THAT(lastError, HasSubstr(registry));
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());
    fs::remove(registry);
    fs::rename(registry + ".own", registry);

    std::string bytes = Content("C:\\media\\setup.msi");
    // Turns one bit in the middle, so the file keeps its length and its beginning.
    bytes[bytes.size() / 2] ^= 0x10;
    WriteWholeFile("C:\\media\\setup.msi", bytes);
    before = Snapshot();
    EXPECT_EQ(Run(), "ERROR");
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());
    WriteWholeFile("C:\\media\\setup.msi", "no package");
    EXPECT_EQ(Run(), "ERROR");
    // One box for each of the four runs that failed, and none twice.
    EXPECT_EQ(boxes.size(), 4u);
}

TEST_F(PackageTest, ACancelledRunIsUndone) {
    std::stop_source user;
    // Asked for before the start, so the run has to notice it at its first chance to stop.
    user.request_stop();
    PackageRun run;
    run.package = "C:\\media\\setup.msi";
    run.targetFolder = "C:\\Apps\\Probe";
    // No script runs here, so the properties that it would set are made by hand: each row is
    // switched on by "A" and its header, and gets three places by "P", the header and "_1" to
    // "_3".
    for (const auto& [header, line] : payload.product.commandHeaders) {
        run.properties.emplace_back("A" + header, "TRUE");
        for (const char* value : {"_1", "_2", "_3"})
            run.properties.emplace_back("P" + header + value, "C:\\Apps\\" + header + value);
    }
    PackageError error;
    EXPECT_EQ(packages.RunMsiInstall(run, error, user.get_token()), PackageOutcome::Cancelled);
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());
}

// Also when its place was named as other programs of this machine name it.
TEST_F(PackageTest, RemovalLeavesNoFolders) {
    // None of the three folders exists. The run makes "deep" and "in" on the way, and the removal
    // has to take them away as well.
    EXPECT_EQ(Run({{"TARGETDIR", LinuxPath("C:\\") + "/deep/in/here"}}), "COMPLETE");
    EXPECT_TRUE(FolderExists("C:\\deep\\in\\here\\pages"));
    // Small letters do as well for the variable that the script compares with "TRUE".
    EXPECT_EQ(Run({{"REMOVE", "true"}}), "COMPLETE");
    EXPECT_FALSE(FolderExists("C:\\deep"));
}

// Work that can still be undone doesn't end behind the question whether to cancel it.
TEST_F(PackageTest, WaitsForTheAnswerBeforeItsEnd) {
    // The question is open from the start. The run may work on meanwhile, but has to wait with its
    // last steps until the answer is there.
    progress.SetAsking(true);
    std::jthread user([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        // The flag has to be set before the question closes, or the run could go on in between.
        progress.SetCancelFlag(true);
        progress.SetAsking(false);
    });
    EXPECT_EQ(Run(), "CANCEL");
    EXPECT_EQ(ProductState(), -1);
}

TEST_F(PackageTest, NobodyIsAskedWhetherToCancelWhatStays) {
    const std::string tool = tools + "/update-desktop-database";
    // Shows by a file that the last steps have begun, and lasts long enough for the other thread
    // to try its question.
    WriteWholeFile(tool, "#!/bin/sh\ntouch '" + tools + "/runs'\nsleep 0.2\n");
    fs::permissions(tool, fs::perms::owner_all);
    // Starts with the value that fails, so the test can't pass without the thread having asked.
    bool isAsked = true;
    std::jthread user([&](const std::stop_token& end) {
        while (!fs::exists(tools + "/runs") && !end.stop_requested()) std::this_thread::yield();
        isAsked = progress.SetAsking(true);
    });
    EXPECT_EQ(Run(), "COMPLETE") << lastError;
    // Lets the thread's loop end even if the tool was never started. The join comes before
    // `isAsked` is read, since the thread writes it.
    user.request_stop();
    user.join();
    EXPECT_FALSE(isAsked);
}

TEST_F(PackageTest, ALogOutDoesntWaitForTheAnswer) {
    // Nobody closes this question, so the run would wait for ever if the interruption didn't end
    // it.
    progress.SetAsking(true);
    std::jthread machine([] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        Progress::isInterrupted = true;
    });
    EXPECT_EQ(Run(), "CANCEL");
    // Static, so it would cancel the runs of all later tests.
    Progress::isInterrupted = false;
    EXPECT_EQ(ProductState(), -1);
}

int Microseconds(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return static_cast<int>((std::chrono::steady_clock::now() - start) / std::chrono::microseconds(1));
}

void KillAfter(int microseconds, const std::function<void()>& work) {
    const pid_t child = fork();
    if (child == 0) {
        work();
        // Ends the child without the destructors of the fixture, which is a copy of the parent's.
        _exit(0);
    }
    usleep(static_cast<useconds_t>(microseconds));
    // This signal can't be caught, so nothing is cleaned up. Once waitpid is back, the child's
    // lock is free.
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
}

// Killed at many moments: afterwards the machine has the old version or the new one, and nothing else.
TEST_F(PackageTest, AKilledRunIsUndoneOrFinishedByTheNext) {
    // The time of a whole run is the measure for the moments of the kills below.
    const int duration = Microseconds([&] { ASSERT_EQ(Run(), "COMPLETE"); });
    // Looks at the product's folder and the installer's files alone, for the new build has already
    // changed sources and media.
    const auto installed = [] {
        auto files = Snapshot();
        std::erase_if(files, [](const auto& file) {
            return !file.first.starts_with("c/apps") && !file.first.starts_with("c/Apps") &&
                   file.first.find("nstaller") == std::string::npos;
        });
        return files;
    };
    const auto oldVersion = installed();
    WriteSource("engine.dll", "\177ELF engine two");
    WriteSource("extra.txt", std::string(300'000, 'y'));
    Build();
    int undone = 0, finished = 0;
    Machine newVersion;
    // Starts with a kill at once and waits a fifteenth longer each time, until three runs have got
    // far enough to be finished.
    for (int delay = 0; finished < 3; delay += duration / 15) {
        KillAfter(delay, [&] { Run(); });

        // Has to come before the snapshot: this question makes an OnlyRun, which undoes or
        // finishes the broken run.
        EXPECT_EQ(ProductState(), productInstalled);
        const auto now = installed();
        if (now == oldVersion) {
            ++undone;
            continue;
        }
        // The first finished state is the standard for the later ones, which have to match it to
        // the last file.
        if (newVersion.empty()) newVersion = now;
        ASSERT_THAT(Differences(newVersion, now), IsEmpty()) << "after " << delay << " us";
        ASSERT_EQ(Content("C:\\Apps\\Probe\\bin\\engine.dll"), "\177ELF engine two");
        ASSERT_EQ(Content("C:\\Apps\\Probe\\extras\\extra.txt")[0], 'y');
        ++finished;
    }
    // Both ends have to occur, or the kills have all fallen on one side and the test has shown
    // little.
    EXPECT_GT(undone, 0);
    EXPECT_GT(finished, 0);
}

TEST_F(PackageTest, AKilledRemovalIsFinishedByTheNext) {
    const int duration = Microseconds([&] { ASSERT_EQ(Run(), "COMPLETE"); });
    for (int delay = 0; delay < duration; delay += duration / 8) {
        // Every round needs the product again, as the one before has ended with its removal.
        ASSERT_EQ(Run(), "COMPLETE") << lastError;
        KillAfter(delay, [&] { Remove(); });
        // When the killed removal had got far enough, this one finishes it, finds no product and
        // is complete as well.
        ASSERT_EQ(Remove(), "COMPLETE") << lastError;
        ASSERT_THAT(Differences(before, Snapshot()), IsEmpty()) << "after " << delay << " us";
    }
}

}  // namespace

}  // namespace installer::testing
