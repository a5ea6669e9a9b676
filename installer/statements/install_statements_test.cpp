// Statements at work in scripts, seen by what they leave in files, registry, variables and log.
#include <fcntl.h>
#include <gmock/gmock.h>
#include <grp.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "installer/run/testing.h"
#include "installer/script/programs.h"
#include "installer/script/start.h"
#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "installer/statements/vocabulary.h"
#include "platform/system/ini.h"
#include "platform/system/machine.h"
#include "platform/system/module.h"
#include "platform/system/net.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/registry_store.h"
#include "platform/window/dialog.h"
#include "platform/window/message.h"
#include "platform/window/window.h"
#include "platform/window/window_messages.h"

namespace installer::testing {

// Stands in for tools that would change the machine: it takes everything but what is named "refused".
const bool hasTools = [] {
    // This runs before main, as the value of a constant, so every test finds these tools in front
    // of the machine's own. Each call adds its arguments as one line to "told" below the root
    // folder, where tests look up what would have been done.
    const std::string root = RootFolder(), folder = root + "/bin/";
    for (const char* name : {"systemctl", "net", "lighttpd"}) {
        // One script serves under three names. Arguments with "refused" give exit code 1; those
        // with "cups" print the two lines by which a service counts as loaded and active; any
        // others succeed without a word.
        WriteWholeFile(folder + name,
                       "#!/bin/sh\necho \"$*\" >> " + root +
                           "/told\ncase \"$*\" in *refused*) exit 1 ;; "
                           "*cups*) printf 'LoadState=loaded\\nActiveState=active\\n' ;; esac\n");
        // The files have to be executable, or the search through PATH would pass them over and
        // find the real tools.
        std::filesystem::permissions(folder + name, std::filesystem::perms::owner_all);
    }
    // The home lies in the root folder as well, so that whatever goes to the user's own folders
    // stays within the test.
    setenv("HOME", root.c_str(), 1);
    return setenv("PATH", (folder + ":" + std::getenv("PATH")).c_str(), 1) == 0;
}();

using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using ::testing::Not;

// --- One script with all statements ---

// "Name | parameter | parameter" lines; those with "#" are remarks.
static std::vector<Line> ReadScript(const std::string& name) {
    // SCANNING_SOURCE must be set to the folder of the sources; a string can't be made from a null
    // pointer.
    const std::string folder = std::string(std::getenv("SCANNING_SOURCE")) + "/installer/statements/testing/";
    std::vector<Line> script;
    for (const std::string& line : ReadLines(folder + name).value_or(Texts())) {
        if (line.empty() || line.starts_with('#')) continue;
        Texts fields;
        // The condition is <= so that an empty field behind the last "|" counts. "End |" has 5
        // characters: the first round gives "End" and sets at to 5, the second finds nothing and
        // adds an empty field, and 6 ends the loop.
        for (std::size_t at = 0; at <= line.size();) {
            const std::size_t end = std::min(line.find('|', at), line.size());
            // Limited to the end of the field, or the search for a character that is no blank
            // would run on into the next one. Where first and end are equal the field is empty,
            // and last isn't used.
            const std::size_t first = std::min(line.find_first_not_of(' ', at), end);
            const std::size_t last = line.find_last_not_of(' ', end - 1);
            fields.push_back(first == end ? "" : line.substr(first, last + 1 - first));
            at = end + 1;
        }
        // The first field is the statement's name, and the others are its parameters, numbered
        // from 1 in the statements.
        script.push_back({fields[0], {fields.begin() + 1, fields.end()}});
    }
    return script;
}

struct Installation : TestSetup {
    explicit Installation(const std::string& ending) {
        // ENDING tells the script which of its ends to take; the one script is run once for each.
        setup.variables = {{"ENDING", ending}, {"ALLUSERS", "FALSE"}};
        // The runs share one root folder, so what the run before has made must go, or its files
        // could pass for those of this one.
        RemoveFolderTree("C:\\made");
        // A real program that does nothing and ends with 0 lies where the setup's program is
        // expected, so it can be started.
        CopyFile("/bin/true", setup.program.c_str(), FALSE);
        WriteWholeFile("C:\\made\\extra.exe", "payload");
        // Letters outside of ASCII stand in the section, the key and the registry below, so that a
        // wrong encoding shows in the report.
        WriteWholeFile("C:\\made\\settings.ini", "[Größe]\r\nHöhe=7 cm\r\n");
        WriteRegistryText(HKEY_CURRENT_USER, "Software\\Beispiel", "Name", "Größe 1");
        // The key "Old" gets a key below it, so deleting it has to take a whole branch. The test
        // looks for "Old" afterwards.
        WriteRegistryText(HKEY_CURRENT_USER, "Software\\Beispiel\\Old\\Older", "", "");
    }
};

// The rows are compared with the script first, and only then does it run, once for each ending.
// What it leaves is looked for in its report, the log, the files and the registry, because a
// silent run shows nothing.
TEST(InstallStatements, EveryStatementRunsSilentlyInOneScript) {
    const std::vector<Line> script = ReadScript("every_statement.txt");
    // Begins with all names, and each line of the script takes its own away. What is left has no
    // example, so a new statement makes this test fail until the script uses it.
    std::set<std::string_view> unused = StatementNames();
    Pairs headers;
    for (const Line& line : script) {
        unused.erase(line.name);
        const Statement* const row = FindStatement(line.name);
        // Stops the test at once: without a row the checks below would read through a null
        // pointer.
        ASSERT_TRUE(row && line.parameters.size() <= row->parameters.size()) << line.name;
        EXPECT_TRUE(row->run || row->flow != Flow::None) << line.name << ": its row has no .run";
        const bool bringsFiles = line.name == "Install Files" || line.name == "Install Assembly";
        EXPECT_TRUE(row->packageValues.empty() || !row->packageRow.empty() || bringsFiles)
            << line.name << ": the package would do nothing for it";
        headers.emplace_back("HEADER" + std::to_string(headers.size()), std::to_string(headers.size()));
    }
    EXPECT_THAT(unused, IsEmpty()) << "testing/every_statement.txt, beside this test, uses none of them.";
    // The window is there before the script and belongs to no wizard. At the end of the test a
    // WM_CLOSE must be waiting for it.
    const HWND window = CreateWindowEx(0, "STATIC", "Altes Fenster", 0, 0, 0, 10, 10, 0, 0, 0, nullptr);

    // The endings and the exit codes that they must give. 3010 is the code by which Windows
    // installers say that they succeeded and a restart is needed.
    for (const auto& [ending, exitCode] :
         {std::pair("normal", 0), {"code", 7}, {"restart", 3010}, {"resume", 3010}}) {
        SCOPED_TRACE(ending);
        Installation run(ending);
        run.product.commandHeaders = headers;
        // ASSERT, because nothing below means much when the script has ended in another way.
        ASSERT_EQ(run.Execute(script), exitCode) << run.Log();
        // The script writes one line for each group of results. Number and order have to fit as
        // well, so a line too many fails, too.
        EXPECT_THAT(
            ReadLines("C:\\made\\report.txt").value_or(Texts()),
            ElementsAre("GRÜßE AUS \"KÖLN\", 日本語; 100 % Hallo bleibt a B ;c 42 TRUE", "second branch",
                        "eins FALSE", "C:\\made\\deep\\name.txt|C:\\made\\report.txt", "name", "FALSE",
                        "TRUE some 7 cm", "5.82.0.0 TRUE TRUE C:\\Windows\\",
                        "Größe 1 NO$VALUE C:\\Windows XP TRUE", "0 0 TRUE NOTINSTALLED",
                        "0 NEXT FALSE TRUE 1000", "COMPLETE CANCEL",
                        "General failure opening archive; Beispiel 1 Beispiel 2; This computer has no "
                        "\"regasm.exe\"."))
            << run.Log();
        // These changes are looked for in the log, by the sentence that each statement tells when
        // it has succeeded.
        for (const char* change :
             {"Nothing is left of \"C:\\made\\deep\\*.*\".", "\"counter_server.dll\" is registered.",
              "\"/usr/bin/test\" has ended with exit code 0.", "The task \"Once\" is deleted.",
              "The share \"Beispiel\" is deleted."}) {
            EXPECT_THAT(run.Log(), HasSubstr(change));
        }
        // No page and no message may have come up in a silent run.
        EXPECT_THAT(run.wizard.calls, IsEmpty());
        EXPECT_EQ(run.progress.Get().position, 50);
        EXPECT_EQ(run.packages.runs.size(), 1u);
        EXPECT_TRUE(FileExists("C:\\made\\Größe 1"));
        // The quotes are part of the parameters: a value with a blank in it must reach the program
        // in one piece.
        EXPECT_EQ(ReadIniText("Task", "Parameters", "", (WindowsFolder() + "\\Tasks\\Täglich.job").c_str()),
                  "\"Größe 1\"");
        EXPECT_FALSE(FileExists(WindowsFolder() + "\\Tasks\\Once.job"));
        EXPECT_EQ(std::filesystem::status(LinuxPath("C:\\made")).permissions(), std::filesystem::perms(0755));
        HKEY key = 0;
        // Anything but 0 means that the key can't be opened, so the branch that Installation made
        // is gone.
        EXPECT_NE(RegOpenKeyEx(HKEY_CURRENT_USER, "Software\\Beispiel\\Old", 0, KEY_READ, &key), 0);
        EXPECT_EQ(ReadRegistryText(HKEY_CURRENT_USER, (uninstallKey + "Beispiel").c_str(), "DisplayName"),
                  "Beispiel");
        // "restart" and "resume" end with the same code; only the value that lets the setup go on
        // after a restart tells them apart.
        EXPECT_EQ(ReadRegistryText(HKEY_CURRENT_USER, runKey, "0F6A2C51").has_value(),
                  std::string(ending) == "resume");
    }
    MSG message;
    // Takes the message out of the queue; the window itself never handles it.
    EXPECT_TRUE(PeekMessage(&message, window, WM_CLOSE, WM_CLOSE, PM_REMOVE));
    DestroyWindow(window);
}

// The reference for who writes scripts: each statement as its row and the script above have it.
TEST(InstallStatements, AreAllInTheReference) {
    // The reference is put together from the rows, the script and the list of variables, and
    // compared with the README in the sources. A changed description or example therefore fails
    // here until the README is written anew.
    const std::vector<Line> script = ReadScript("every_statement.txt");
    std::string text =
        "# The statements of installation scripts\n\n"
        "One line each, its values divided by \"|\". What else belongs to a setup stands in "
        "`installer/builder/description.h`.\n"
        "Names in capitals are variables that the statement sets; questions (\"is chosen\", \"waits\") want "
        "TRUE or FALSE.\n";
    for (const StatementGroup& group : StatementGroups()) {
        text += "\n## " + std::string(group.title) + "\n";
        for (const Statement& statement : group.rows()) {
            // FormOf begins with the statement's name, which already stands in bold, so that many
            // characters are cut off.
            text += "\n**" + std::string(statement.name) + "**" +
                    FormOf(statement).substr(statement.name.size()) + "  \n" + statement.does + "\n";
            // The first line of the script that uses a statement is its example. Statements
            // without parameters get none, as it would only repeat their name.
            const auto example = std::ranges::find(script, statement.name, &Line::name);
            if (example == script.end() || example->parameters.empty()) continue;
            text += "\n    " + std::string(statement.name);
            // An empty value leaves its "|" alone, without a blank at the end: "a", "" and "b"
            // become " | a | | b".
            for (const std::string& value : example->parameters)
                text += " |" + (value.empty() ? "" : " " + value);
            text += "\n";
        }
    }
    text += "\n## Variables that every script finds\n\n";
    // A variable without a description stays out of the reference.
    for (const PredefinedVariable& variable : PredefinedVariables())
        if (*variable.does) text += "- **" + std::string(variable.name) + "** " + variable.does + "\n";
    const std::string file = std::string(std::getenv("SCANNING_SOURCE")) + "/installer/statements/README.md";
    // Written before it is compared, so a run that writes the file passes. EXPECT_TRUE keeps both
    // long texts out of the message of a failure.
    if (std::getenv("WRITE_REFERENCE")) WriteWholeFile(file, text);
    EXPECT_TRUE(ReadWholeFile(file) == text) << "Run this test with WRITE_REFERENCE=1 to write it anew.";
}

// --- Values ---

TEST(InstallStatements, VariablesAreChanged) {
    // VALUE is set to the first field, then the one line runs, and VALUE must be what is expected.
    struct Case {
        const char* value;
        Line line;
        const char* expected;
    };
    const auto calculate = [](const char* a, const char* b, const char* operation) {
        return Line{"Mathematics", {a, b, operation, "VALUE"}};
    };
    // The numbers go to the edges of 64 bits. The smallest one divided by -1 stays as it is, since
    // its opposite doesn't fit. -1 moved right by 60 leaves four of its 64 ones, which is 15, so
    // zeros come in from the left, and 1 moved left by 64 is 0. The remainder of -7 by 3 has the
    // sign of -7. $1F and 0x10 are both hexadecimal: 31 and 16 have only the bit 16 in common. One
    // emoji is one character, 128512, though it takes several bytes.
    const Case cases[] = {
        {"C:\\a\\b.tar.gz", {"Extract Path", {"VALUE", "0"}}, "b.tar.gz"},
        {"C:\\a\\b.txt", {"Extract Path", {"VALUE", "2"}}, "txt"},
        {"C:\\a\\b.txt", {"Extract Path", {"$VALUE$", "3"}}, "C:\\a\\"},
        {"C:\\a\\b.txt", {"Extract Path", {"VALUE", "4"}}, "C:\\"},
        {"C:\\a\\b.txt", {"Extract Path", {"VALUE", "5"}}, "C:\\"},
        {"\\\\server\\share\\a\\b", {"Extract Path", {"VALUE", "5"}}, "\\\\server\\share\\"},
        {"Aa$NEWLINE$a", {"Replace String", {"VALUE", "a", "ö", "FALSE", "FALSE"}}, "Aö\r\na"},
        {"ÄäıX", {"Replace String", {"VALUE", "ä", "", "TRUE", "TRUE"}}, "ıX"},
        {"", calculate("3000000000", "-2", "0"), "2999999998"},
        {"", calculate("-7", "3", "4"), "-1"},
        {"", calculate("-9223372036854775808", "-1", "3"), "-9223372036854775808"},
        {"", calculate("-1", "60", "9"), "15"},
        {"", calculate("1", "64", "8"), "0"},
        {"", calculate("$1F", "0x10", "5"), "16"},
        {"", calculate("😀", "", "11"), "128512"},
        {"", calculate("128512", "", "12"), "😀"},
        {"", calculate("10", "", "15"), "0"},
        {"", {"Evaluate Expression", {"(\"2\" > \"10\") or (\"a\" = \"A\")", "VALUE"}}, "TRUE"},
        {"", {"Get Folder Location", {"VALUE", "20", "TRUE"}}, "C:\\Program Files\\Common Files\\"},
        {"", {"Check File Version", {"VALUE", "comctl32.dll", "FALSE", "", "5.82.0.0"}}, "FALSE"},
        {"", {"Check File Version", {"VALUE", "comctl32.dll", "FALSE", "", "5,81,9"}}, "TRUE"},
        {"", {"Get Environment", {"NO SUCH", "VALUE"}}, "%NO SUCH%"},
    };
    for (const auto& [value, line, expected] : cases) {
        // Each case gets a setup of its own, so that no variable comes from the case before.
        TestSetup run;
        run.Execute({{"Set Variable", {"VALUE", value}}, line});
        EXPECT_EQ(run.Value("VALUE"), expected) << line.name << " " << DelimitedText(line.parameters);
        EXPECT_EQ(run.Value("LASTERROR"), "");
    }
}

TEST(InstallStatements, TextsAreTakenApart) {
    struct Case {
        const char *text, *delimiter, *mode, *first, *second;
    };
    // Mode 0 divides at the first delimiter and 1 at the last; without one the whole text goes to
    // the first or to the second part. Modes 2 and 3 count characters from the left or from the
    // right, not bytes: 3 from the left of "größer" is "grö". A count that is no number takes
    // nothing, and 99 takes it all.
    const Case cases[] = {
        {"C:\\a\\b", "\\", "1", "C:\\a", "b"}, {"aXbxc", "x", "0", "a", "bxc"},
        {"plain", "|", "0", "plain", ""},      {"plain", "|", "1", "", "plain"},
        {"größer", "3", "2", "grö", "ßer"},    {"größer", "2", "3", "größ", "er"},
        {"größer", "6", "3", "", ""},          {"größer", "none", "2", "", "größer"},
        {"größer", "99", "2", "größer", ""},   {"größer", "1", "4", "", ""},
    };
    for (const auto& [text, delimiter, mode, first, second] : cases) {
        TestSetup run;
        run.Execute({{"Parse String", {text, delimiter, "FIRST", "SECOND", mode, "FALSE", "TRUE"}}});
        EXPECT_EQ(run.Value("FIRST"), first) << text << " " << mode;
        EXPECT_EQ(run.Value("SECOND"), second) << text << " " << mode;
    }
}

TEST(InstallStatements, RootFollowsNoLinkOfOthers) {
    // Giving files to another user needs root.
    if (geteuid() != 0) GTEST_SKIP() << "only root";
    WriteWholeFile("C:\\theirs\\letter.txt", "Dear Ann");
    ForceFolder("C:\\common");
    // Two links lead to the same file: one stands for its folder, the other for the file itself.
    const std::string link = LinuxPath("C:\\common\\link");
    std::filesystem::create_symlink(LinuxPath("C:\\theirs"), link);
    const std::string letter = LinuxPath("C:\\common") + "/letter";
    std::filesystem::create_symlink(LinuxPath("C:\\theirs\\letter.txt"), letter);
    // The same links belong to somebody else in the first round and to root in the second, so
    // their owner is the only difference. The order matters, as the second round really deletes
    // the file.
    for (const bool isOurs : {false, true}) {
        for (const std::string& each : {link, letter})
            ASSERT_EQ(lchown(each.c_str(), isOurs ? 0 : 65534, 0), 0);
        TestSetup run;
        for (const char* letter : {"C:\\common\\link\\letter.txt", "C:\\common\\letter"}) {
            run.Execute({{"Write to Text File", {letter, "PS", "FALSE"}}});
            // The text is unchanged exactly when the link is somebody else's. It is written anew
            // after each attempt, so that the next one starts from the same file.
            EXPECT_EQ(ReadWholeFile("C:\\theirs\\letter.txt") == "Dear Ann", !isOurs) << run.Log();
            WriteWholeFile("C:\\theirs\\letter.txt", "Dear Ann");
        }
        run.Execute({{"Set Access Control", {"C:\\common\\link", "TRUE", "TRUE"}}});
        const auto rights = std::filesystem::status(LinuxPath("C:\\theirs")).permissions();
        // status follows links, but it is asked about the target's own path here, so this is what
        // became of the folder behind the link.
        EXPECT_EQ(rights == std::filesystem::perms{0777}, isOurs) << run.Log();
        run.Execute({{"Delete Files Recursive", {"C:\\common\\link\\*.txt"}}});
        EXPECT_EQ(FileExists("C:\\theirs\\letter.txt"), !isOurs) << run.Log();
    }
}

TEST(InstallStatements, RootsLogAndCopiesGoToNobodyElsesLinks) {
    if (geteuid() != 0) GTEST_SKIP() << "only root";
    WriteWholeFile("C:\\own.txt", "own");
    WriteWholeFile("C:\\new.txt", "a copy");
    ForceFolder("C:\\hers");
    // The folder and both links in it belong to another user, and the links point to a file of
    // root.
    const std::string folder = LinuxPath("C:\\hers"), logFile = folder + "/log", copy = folder + "/copy";
    for (const std::string& link : {logFile, copy})
        std::filesystem::create_symlink(LinuxPath("C:\\own.txt"), link);
    for (const std::string& each : {folder, logFile, copy}) ASSERT_EQ(lchown(each.c_str(), 65534, 0), 0);
    // Root writes a log and a copy to the names of these links. Either would end in "own.txt" if
    // the link were followed.
    TraceLog log;
    log.SetFile(logFile);
    log.WriteTraceLog("Begins");
    EXPECT_TRUE(CopyFileIfChanged("C:\\new.txt", copy));
    // The file behind the links is as it was, while the copy has arrived under its own name. So it
    // has taken the link's place and hasn't gone through it.
    EXPECT_EQ(ReadWholeFile("C:\\own.txt"), "own");
    EXPECT_EQ(ReadWholeFile(copy), "a copy");
}

// What somebody else has put there stays his alone.
TEST(InstallStatements, RootOpensAServicesFolder) {
    if (geteuid() != 0) GTEST_SKIP() << "only root";
    const uid_t service = 1234, other = 65534;
    const std::string folder = LinuxPath("C:\\") + "/service";
    // Besides the folder there is a file of the service that owns it, one of root and one of a
    // third user. Only the last has to keep its rights.
    const std::pair<std::string, uid_t> files[] = {
        {folder, service}, {folder + "/scan", service}, {folder + "/ours", 0}, {folder + "/secret", other}};
    for (const char* name : {"/scan", "/ours", "/secret"}) WriteWholeFile(folder + name, "");
    for (const auto& [file, owner] : files) ASSERT_EQ(chown(file.c_str(), owner, owner), 0);
    TestSetup run;
    run.Execute({{"Set Access Control", {"C:\\service", "TRUE", "FALSE"}}});
    EXPECT_EQ(run.Value("LASTERROR"), "");
    for (const auto& [file, owner] : files) {
        // 0004 is the right of everybody else to read, so it shows whether a file has been opened
        // to all.
        const bool isOpen = (std::filesystem::status(file).permissions() & std::filesystem::perms{0004}) !=
                            std::filesystem::perms::none;
        EXPECT_EQ(isOpen, owner != other) << file;
    }
    EXPECT_THAT(run.Log(), HasSubstr("C:\\service\\secret\" keeps its rights"));
}

TEST(InstallStatements, FoldersGoWithTheirLastFile) {
    // Called anew before each mask, because the masks before it delete parts of the tree.
    const auto make = [] {
        for (const char* folder : {"empty", "old.tmp", "full\\deep", "mixed"})
            ForceFolder(std::string("C:\\tidied\\") + folder);
        for (const char* file : {"full\\deep\\a.tmp", "mixed\\a.tmp", "mixed\\a.txt"})
            WriteWholeFile(std::string("C:\\tidied\\") + file, "");
    };
    // "*.none" fits nothing, and even the empty folder stays. With "*.tmp" the empty folder
    // "old.tmp" goes because its own name fits, and "full" because its only file was in it.
    // "empty" doesn't fit and was empty before, and "mixed" still has its text file. "*.*" leaves
    // nothing.
    const std::pair<const char*, Texts> cases[] = {
        {"*.none", {"empty", "full", "mixed", "old.tmp"}}, {"*.tmp", {"empty", "mixed"}}, {"*.*", {}}};
    for (const auto& [mask, left] : cases) {
        make();
        TestSetup run;
        run.Execute({{"Delete Files Recursive", {std::string("C:\\tidied\\") + mask}}});
        Texts folders;
        for (const std::string& path : ListSubfolders("C:\\tidied", false))
            folders.push_back(FileNameOf(path));
        // The order counts as well: the names are expected in the order in which ListSubfolders
        // gives them.
        EXPECT_EQ(folders, left) << mask;
    }
}

TEST(InstallStatements, RootDeletesWhatIsRegisteredForAllUsers) {
    if (geteuid() != 0) GTEST_SKIP() << "only root";
    {
        // The scope ends with the braces, before the script runs. So the statements have to find
        // by themselves what was registered for all users.
        const ForAllUsers all(true);
        WriteRegistryText(HKEY_LOCAL_MACHINE, "Software\\Old\\Version", "Name", "1");
        WriteRegistryText(HKEY_LOCAL_MACHINE, "Software\\Old", "Name", "1");
        WriteRegistryText(HKEY_CLASSES_ROOT, ".old", "", "Old.File");
    }
    TestSetup run;
    // The three ways of deletion: a whole key, one value of a key, and a key among the classes.
    // The checks behind them run in the same script and so see what is left at once.
    run.Execute({{"Delete Registry", {"2", "Software\\Old\\Version", "", "TRUE"}},
                 {"Delete Registry", {"2", "Software\\Old", "Name", "FALSE"}},
                 {"Delete Registry", {"0", ".old", "", "TRUE"}},
                 {"Check Registry", {"KIND", "0", ".old", ""}},
                 {"Check Registry", {"KEY", "2", "Software\\Old\\Version", "Name"}},
                 {"Check Registry", {"VALUE", "2", "Software\\Old", "Name"}}});
    EXPECT_EQ(run.Value("KEY") + run.Value("KIND"), "NO$KEYNO$KEY");
    // Only the beginning is compared, so both NO$VALUE and NO$KEY are right: it doesn't matter
    // here whether the key stays without its last value.
    EXPECT_THAT(run.Value("VALUE"), ::testing::StartsWith("NO$")) << run.Log();
}

TEST(InstallStatements, RandomNumbersAreTheSameInEveryRun) {
    // Operation 13 adds, 14 sets the seed and gives it back, and 15 draws a number. A setup of its
    // own for each run shows that the numbers depend on the seed alone.
    const auto sequence = [] {
        TestSetup run;
        const auto calculate = [](const char* a, const char* b, const char* operation, const char* variable) {
            return Line{"Mathematics", {a, b, operation, variable}};
        };
        run.Execute({calculate("214013", "2531011", "13", "SUM"), calculate("7", "", "14", "SEED"),
                     calculate("1000", "", "15", "FIRST"), calculate("1000", "", "15", "SECOND")});
        return run.Value("SUM") + " " + run.Value("SEED") + " " + run.Value("FIRST") + " " +
               run.Value("SECOND");
    };
    // 7 * 214013 + 2531011 = 4029102, whose remainder by 32767 is the next seed: 31528
    // 31528 * 214013 + 2531011 wraps to -1840001717
    EXPECT_EQ(sequence(), "2745024 7 102 -717");
}

TEST(InstallStatements, TextFilesAreReadOverSeveralStatements) {
    const std::string file = "C:\\lines.txt";
    WriteWholeFile(file, "eins\r\nzwei\r\n");
    TestSetup run;
    const auto read = [&](const std::string& path, const char* line, const char* end) {
        return Line{"Read from Text File", {path, line, end}};
    };
    // Each read goes on where the last one stopped, and another spelling of the path is still the
    // same file. "zwei" is the last line, so ENDB is TRUE, and the third read begins again with
    // "eins". Then a line is added, the whole file is read at once, and a missing file fails.
    run.Execute({read(file, "A", "ENDA"),
                 read("c:\\LINES.txt", "B", "ENDB"),
                 read(file, "C", ""),
                 {"Write to Text File", {file, "drei", "FALSE"}},
                 read("#READALL\\" + file, "ALL", "ENDALL"),
                 read("C:\\missing", "A", "ENDMISSING")});
    // A still holds "eins", so the failed read at the end has left its variable alone.
    EXPECT_EQ(run.Value("A") + run.Value("ENDA") + run.Value("B") + run.Value("ENDB") + run.Value("C"),
              "einsFALSEzweiTRUEeins");
    // The raw value is looked at, because Value would replace $NEWLINE$ by a line break.
    EXPECT_EQ(run.engine->variables.GetVariableRaw("ALL"), "eins$NEWLINE$zwei$NEWLINE$drei");
    EXPECT_EQ(run.Value("ENDALL") + run.Value("ENDMISSING"), "TRUETRUE");
    EXPECT_EQ(run.Value("LASTERROR"), "\"C:\\missing\" can't be read.");
}

// Scripts and settings of this machine have their own line ends, readers and other names.
TEST(InstallStatements, WrittenTextFilesStayWhoAndWhatTheyWere) {
    // The hard link is a second name of the same file. The text is read through it later: had the
    // file been replaced by a new one, the link would still show the old lines.
    const std::string script = LinuxPath("C:\\start.sh"), link = LinuxPath("C:\\link.sh");
    WriteWholeFile(script, "#!/bin/sh\nexit 1\n");
    std::filesystem::permissions(script, std::filesystem::perms{0754});
    std::filesystem::create_hard_link(script, link);
    // The loop makes the text longer than longestExpansion, the limit that a value of this length
    // has to get past.
    std::string lines;
    while (lines.size() <= longestExpansion) lines += "a line of a long file\r\n";
    WriteWholeFile("C:\\long.txt", lines);

    TestSetup run;
    run.Execute({{"Write to Text File", {script, "exit 2$NEWLINE$exit 3", "FALSE"}},
                 {"Read from Text File", {"#READALL\\C:\\long.txt", "ALL", ""}},
                 {"Write to Text File", {"C:\\copy.txt", "$ALL$", "FALSE"}}});
    // The new lines end with "\n" alone, as those in the file do, although $NEWLINE$ stands for
    // "\r\n" elsewhere.
    EXPECT_EQ(ReadWholeFile(link), "#!/bin/sh\nexit 1\nexit 2\nexit 3\n");
    EXPECT_EQ(std::filesystem::status(script).permissions(), std::filesystem::perms{0754});
    EXPECT_TRUE(ReadWholeFile("C:\\copy.txt") == lines) << "a long text keeps its line breaks";

    // The rights of a new file depend on ALLUSERS: for one user nobody else may read it, 0600, and
    // for all users they may, 0644.
    for (const char* forAll : {"FALSE", "TRUE"}) {
        run.Execute({{"Set Variable", {"ALLUSERS", forAll}},
                     {"Write to Text File", {std::string("C:\\new") + forAll, "line", "FALSE"}}});
        EXPECT_EQ(std::filesystem::status(LinuxPath(std::string("C:\\new") + forAll)).permissions(),
                  std::filesystem::perms{*forAll == 'T' ? 0644u : 0600u});
    }
}

TEST(InstallStatements, RegistryTellsWhatItCantRead) {
    constexpr const char* path = "Software\\Kinds";
    HKEY key = 0;
    RegCreateKey(HKEY_CURRENT_USER, path, &key);
    // The length comes from the view and not from a closing zero, so data with zero bytes in it
    // arrives whole.
    const auto set = [&](const char* name, DWORD type, std::string_view data) {
        RegSetValueEx(key, name, 0, type, reinterpret_cast<const BYTE*>(data.data()), data.size());
    };
    set("", REG_EXPAND_SZ, std::string_view("%TEMP%", 7));
    set("number", REG_DWORD, std::string_view("\1\1\0\0", 4));
    set("bytes", REG_BINARY, "ab");
    set("list", REG_MULTI_SZ, std::string_view("a\0\0", 3));
    RegCloseKey(key);
    // The bytes 1, 1, 0, 0 are 1 + 256 = 257, the lowest byte first. "%TEMP%" comes back as it is,
    // without the folder that it stands for. Where "Check Registry" names a kind or what is
    // missing, "Read Registry" gives an empty text.
    const std::tuple<const char*, const char*, const char*, const char*> cases[] = {
        {path, "", "%TEMP%", "%TEMP%"},      {path, "number", "257", "257"},
        {path, "bytes", "BINARY$VALUE", ""}, {path, "list", "UNKNOWN$TYPE", ""},
        {path, "none", "NO$VALUE", ""},      {"Software\\None", "", "NO$KEY", ""},
    };
    for (const auto& [place, name, checked, read] : cases) {
        TestSetup run;
        run.Execute({{"Check Registry", {"CHECKED", "1", place, name}},
                     {"Read Registry", {"READ", "1", place, name}}});
        EXPECT_EQ(run.Value("CHECKED"), checked);
        EXPECT_EQ(run.Value("READ"), read);
    }
}

TEST(InstallStatements, OldSystemsAreKnown) {
    OSVERSIONINFO own;
    GetVersionEx(&own);
    // A copy of the real version in which only the fields below change, so that what isn't of
    // interest stays plausible.
    OSVERSIONINFO old = own;
    old.dwPlatformId = VER_PLATFORM_WIN32_WINDOWS;
    old.dwMajorVersion = 4;
    old.dwMinorVersion = 10;
    old.dwBuildNumber = 67766446;
    SetVersionForTests(old);
    TestSetup run;
    std::vector<Line> script{{"Get OS or SP Level", {"NAME", "TRUE"}}};
    for (const char* number : {"17", "18", "21", "22", "29", "30", "1", "37", "53", "72"}) {
        script.push_back({"Get System Settings", {std::string("S") + number, number}});
    }
    run.Execute(script);
    // The version counts for the whole process, so it is set back before anything is checked;
    // later tests need the real one.
    SetVersionForTests(own);
    EXPECT_EQ(run.Value("NAME"), "98SE");
    // The variables are named after the numbers that were asked for: S17 is the answer to setting
    // 17. The first list must be TRUE and the second FALSE.
    for (const char* so : {"S17", "S21", "S29", "S1"}) EXPECT_EQ(run.Value(so), "TRUE") << so;
    for (const char* isNot : {"S18", "S22", "S30", "S37", "S53", "S72"}) {
        EXPECT_EQ(run.Value(isNot), "FALSE") << isNot;
    }
}

// Each number has an answer.
TEST(InstallStatements, SystemSettingsAreComplete) {
    std::vector<Line> script;
    // All 76 numbers write to the same variable, so afterwards it holds the answer to 75, which is
    // "AMD64". A number without an answer would show in LASTERROR.
    for (int i = 0; i <= 75; ++i) script.push_back({"Get System Settings", {"S", std::to_string(i)}});
    TestSetup run;
    run.Execute(script);
    EXPECT_EQ(run.Value("LASTERROR"), "");
    EXPECT_EQ(run.Value("S"), "AMD64");
    // A multiset sorts its texts, so it doesn't matter which of the three is TRUE, only that
    // exactly one is.
    std::multiset<std::string> machine;  // a virtual one of either kind, or neither
    for (const char* number : {"70", "71", "74"}) {
        run.Execute({{"Get System Settings", {"S", number}}});
        machine.insert(run.Value("S"));
    }
    EXPECT_THAT(machine, ElementsAre("FALSE", "FALSE", "TRUE"));
}

TEST(InstallStatements, TasksStartWhenTheyShould) {
    struct Case {
        const char *atStart, *atLogOn, *weekly, *days, *time;
        int type, dayMask, hour, minute;
    };
    // The start of the system goes before the log-on, and the log-on before the days of a week.
    // "7:30 PM" is 19:30, "12:05:59 am" is 0:05, and the seconds are dropped. "Every Day" is a
    // daily trigger and needs no days, while Sunday is the lowest bit of the days. The types are
    // those of the Windows task scheduler: 0 once, 1 daily, 2 weekly, 6 at system start, 7 at
    // log-on.
    const Case cases[] = {
        {"FALSE", "FALSE", "FALSE", "", "", 0, 0, 0, 0},
        {"FALSE", "FALSE", "TRUE", "Friday, Monday", "7:30 PM", 2, 0x2, 19, 30},
        {"FALSE", "FALSE", "TRUE", "Every Day", "12:05:59 am", 1, 0, 0, 5},
        {"FALSE", "TRUE", "TRUE", "sunday", "23:59", 7, 0x1, 23, 59},
        {"TRUE", "TRUE", "FALSE", "", "", 6, 0, 0, 0},
    };
    for (const auto& [atStart, atLogOn, weekly, days, time, type, dayMask, hour, minute] : cases) {
        TestSetup run;
        run.Execute({{"Schedule Task",
                      {"Job", "", atStart, atLogOn, weekly, days, time, "FALSE", "FALSE", "a.exe"}}});
        const std::string job = WindowsFolder() + "\\Tasks\\Job.job";
        // The trigger is one line of 24 numbers divided by blanks. Words 8 and 9 are the hour and
        // the minute, 16 is the type, and 19 holds the days.
        std::istringstream record(ReadIniText("Task", "Trigger0", "", job.c_str()));
        const std::vector<int> words{std::istream_iterator<int>(record), {}};
        ASSERT_EQ(words.size(), 24u) << run.Log();
        EXPECT_THAT(std::vector({words[16], words[19], words[8], words[9]}),
                    ElementsAre(type, dayMask, hour, minute));
        // There is one trigger only, even where several questions were answered with TRUE.
        EXPECT_EQ(ReadIniText("Task", "Trigger1", "", job.c_str()), "");
    }
}

TEST(InstallStatements, TheMachinesToolsShareAndKnowServices) {
    TestSetup run;
    run.Execute({{"Create Share", {"Pages", "C:\\Temp", "All \"pages\""}},
                 {"Check Service", {"cups", "", "CUPS"}},
                 {"Check Service", {"none", "", "NONE"}}});
    // The tools only write down what they were told, so this is the very command for Samba. "--"
    // ends its options, so that a name can't be taken for one, and the quotes in the remark are
    // still there.
    EXPECT_THAT(ReadWholeFile(RootFolder() + "/told").value(),
                HasSubstr("usershare add -- Pages " + LinuxPath("C:\\Temp") + " All \"pages\"\n"));
    // The tool answers for "cups" with two lines and for "none" with nothing, and nothing means
    // that there is no such service.
    EXPECT_EQ(run.Value("CUPS"), "RUNNING");
    EXPECT_EQ(run.Value("NONE"), "NOTINSTALLED");
}

TEST(InstallStatements, AWebSiteShowsItsOwnFoldersAlone) {
    // A site number 1 for all users lies in a file of its own. The script then makes its own site
    // with the same number, and neither may show in the other.
    const std::string sitesOfAll = RootFolder() + "/scanning/web/";
    std::filesystem::create_directories(sitesOfAll);
    WriteWholeFile(sitesOfAll + "sites.ini", "[1]\nServerComment=All\n[1/Root/all]\nPath=/all\n");
    const auto folder = [](const char* name, const char* place) {
        return Line{"Create Virtual Folder",
                    {name, place, "FALSE", "TRUE", "FALSE", "FALSE", "FALSE", "FALSE", "0", "0", "FALSE", "",
                     "", "TRUE", "FALSE", "FALSE", "", "1"}};
    };
    TestSetup run;
    run.Execute({{"Get IIS Site List", {"SITES"}},
                 {"Create IIS Site", {"Own", "1"}},
                 folder("pages", "C:\\Pages"),
                 folder("nowhere", "")});
    // The list was asked for before the own site was made, so it is empty: the site of all users
    // isn't in it.
    EXPECT_EQ(run.Value("SITES"), "");
    std::string text;
    // The file of the site is looked for by its name, wherever it lies below the root folder.
    for (const auto& file : std::filesystem::recursive_directory_iterator(RootFolder()))
        if (file.path().filename() == "1.conf") text = ReadWholeFile(file.path().string()).value();
    text.erase(0, text.find("$HTTP"));
    // For lighttpd the list names endings of paths that it refuses. An empty list refuses nothing,
    // and an empty ending fits every path, so a folder without a place is closed altogether.
    EXPECT_THAT(text, HasSubstr("\"^/pages(/|$)\" {\n  url.access-deny = ( )\n")) << run.Log();
    EXPECT_THAT(text, HasSubstr("\"^/nowhere(/|$)\" {\n  url.access-deny = ( \"\" )\n"));
    EXPECT_THAT(text, Not(HasSubstr("^/all")));
    // Tests share the root folder, so both sites go again.
    run.Execute({{"Delete IIS Site", {"1"}}});
    std::filesystem::remove_all(sitesOfAll);
}

// Stands in for systemd: starts what a service says, and keeps the number of its process.
constexpr const char* smallSystemd = R"(#!/bin/sh
cd "${0%/*}"
for unit; do :; done
begin() {
    command=$(sed -n 's/^ExecStart=://p' "$HOME/.config/systemd/user/$unit")
    [ -f $unit ] || { eval "exec $command" </dev/null >>log 2>&1 & echo $! >$unit; }
}
end() {
    [ -f $unit ] || return 0
    kill -CONT $(cat $unit); kill $(cat $unit); rm $unit
    sleep 0.3
}
case "$2 $3" in
start*) begin ;;
stop* | "disable --now") end ;;
try-restart*) [ ! -f $unit ] || { end; begin; } ;;
kill*) kill -${3#*=} $(cat $unit) ;;
esac
)";

// Serves pages with a real lighttpd and a small systemctl. That one runs the command of a unit in
// the background and keeps its process number in a file with the unit's name. The file is there as
// long as the unit counts as started, so stopping and restarting work without systemd.
struct WebTest : ::testing::Test {
    WebTest() {
        WriteWholeFile(tools + "/systemctl", smallSystemd);
        std::filesystem::permissions(tools + "/systemctl", std::filesystem::perms::owner_all);
        // The folder comes before the one with the simpler tools from the start of the tests,
        // whose systemctl would start nothing.
        setenv("PATH", (tools + ":/usr/sbin:" + path).c_str(), 1);
        for (const auto& [file, content] : {std::pair{"first/index.html", "first"},
                                            {"first/page.asp", "secret"},
                                            {"second/index.html", "second"},
                                            {"second/list", "list"}})
            WriteWholeFile((pages / file).string(), content);
        // Lets every user read the pages. The capital X adds the right to enter to folders but
        // makes no file executable that wasn't.
        std::system(("chmod -R a+rX '" + pages.string() + "'").c_str());
    }
    ~WebTest() override {
        // Comes before PATH is set back, because deleting the site stops the server through the
        // small systemctl; otherwise lighttpd could outlive the test.
        TestSetup().Execute({{"Delete IIS Site", {"1"}}});
        std::filesystem::remove_all(pages);
        setenv("PATH", path.c_str(), 1);
    }

    // What a browser sees; the number of an error when there is no page.
    std::string Open(const std::string& place) const {
        // The page comes in pieces, and each is added to the text; true asks for the next one.
        // When nobody listens the status is 0, so "0" means here that there is no server.
        std::string text;
        const auto add = [&](int, std::span<const std::byte> data) {
            text.append(reinterpret_cast<const char*>(data.data()), data.size());
            return true;
        };
        const HttpAnswer answer = FetchHttp({.url = "http://127.0.0.1:" + port + place, .data = add});
        return answer.status == 200 ? text : std::to_string(answer.status);
    }
    std::string OpenWhenUp(const std::string& place) const {
        // Waits for as long as nobody answers, at most 200 times 20 ms, that is 4 seconds and the
        // time of the requests. Any answer ends it, an error as well, and then the page is asked
        // for once more.
        for (int i = 0; i < 200 && Open(place) == "0"; ++i) usleep(20'000);
        return Open(place);
    }

    // The port depends on the process, so that tests side by side seldom meet: process 31234 takes
    // 21234. The old PATH is read before the constructor changes it and is needed again at the
    // end.
    const std::string path = std::getenv("PATH"), tools = RootFolder() + "/systemd",
                      port = std::to_string(20000 + getpid() % 10000);
    const std::filesystem::path pages =
        std::filesystem::temp_directory_path() / ("pages=" + std::to_string(getpid()));
};

TEST_F(WebTest, SitesAreServedChangedAndRemoved) {
    if (!FileExists("/usr/sbin/lighttpd")) GTEST_SKIP() << "needs the package lighttpd";
    // A quote, a line break, a setting for the server, the sign of a remark and a backslash: put
    // into the configuration as it is, it would end its own value and add a line for another port.
    const std::string nasty = "\"\r\nserver.port = 1 #\\";
    // The text from above goes into each field that takes free text, behind a valid part where
    // there has to be one. So the site can only work if all of them are written as values.
    const auto folder = [&](const std::string& name, const char* place, const char* isOpen) {
        return Line{
            "Create Virtual Folder",
            {name, pages / place, "FALSE", isOpen, "FALSE", "FALSE", "FALSE", "FALSE", "0|" + nasty, "0",
             "TRUE", "index.html," + nasty, nasty, "TRUE", "FALSE", "FALSE", "x=text/" + nasty, "1"}};
    };
    const auto setPath = [&](const std::string& name, const char* place) {
        return Line{"Set IIS Property", {"FALSE", "", "1", name, "Path", pages / place}};
    };
    TestSetup run;
    // The site also has that text as its name, and so has one of its folders. A folder with an
    // empty name is the site's root.
    run.Execute({{"Create IIS Site", {nasty, "new", "", "", port, "", "60", "TRUE", "FALSE", "", "", "TRUE"}},
                 folder("", "first", "TRUE"),
                 folder("more of it/ü.*", "second", "TRUE"),
                 folder("closed", "second", "FALSE"),
                 folder(nasty, "second", "TRUE")});
    EXPECT_EQ(Open("/"), "0") << "isn't started yet";
    run.Execute({{"Control IIS Site", {"1", "0"}}});
    EXPECT_EQ(OpenWhenUp("/"), "first") << ReadWholeFile(tools + "/log").value_or("") << run.Log();
    // The source of a page that the server can't run must not be sent to the browser.
    EXPECT_EQ(Open("/page.asp"), "403");
    // The folder's name looks like a pattern but counts letter by letter: "ü.*" itself is found,
    // while "über", which the pattern would fit, isn't.
    EXPECT_EQ(Open("/more%20of%20it/%C3%BC.*"), "second");
    EXPECT_EQ(Open("/more%20of%20it/%C3%BCber"), "404");
    EXPECT_EQ(Open("/closed/list"), "403");

    // Changes a site that is running. The server is started anew for this, so the first request
    // may come too early and has to wait.
    run.Execute({setPath("", "second"), {"Delete Virtual Folder", {"1", "closed"}}});
    EXPECT_EQ(OpenWhenUp("/"), "second") << "goes on with the changes";
    EXPECT_EQ(Open("/closed/list"), "404");
    run.Execute({{"Control IIS Site", {"1", "1"}}});
    EXPECT_EQ(Open("/"), "0");
    run.Execute({{"Control IIS Site", {"1", "0"}}});
    EXPECT_EQ(OpenWhenUp("/"), "second");
    // Deleting stops the server and takes its unit away, too, so that it doesn't come back at the
    // next log-on.
    run.Execute({{"Delete IIS Site", {"1"}}, {"Get IIS Site List", {"SITES"}}});
    EXPECT_EQ(Open("/"), "0");
    EXPECT_EQ(run.Value("SITES"), "");
    EXPECT_FALSE(FileExists(RootFolder() + "/.config/systemd/user/scanning-web-1.service"));
}

TEST(InstallStatements, NobodyElseChangesTheProductWhateverTheUmask) {
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("product=" + std::to_string(getpid()));
    // With a mask of 0 the system takes no rights away from new files, so what they get is what
    // the installer asks for. The mask counts for the whole process and is set back before the
    // checks.
    const mode_t mask = umask(0);
    TestSetup run;
    // Below TARGETDIR nobody but the owner may write, in new folders as well as in files. A file
    // elsewhere gets what the mask allows, here 0666.
    run.Execute({{"Set Variable", {"TARGETDIR", folder / "own/"}},
                 {"Write to Text File", {"$TARGETDIR$new/a.txt", "x", "FALSE"}},
                 {"Write to Text File", {folder / "team/a.txt", "x", "FALSE"}}});
    umask(mask);
    for (const auto& [name, rights] :
         {std::pair{"own/new", 0755}, {"own/new/a.txt", 0644}, {"team/a.txt", 0666}})
        EXPECT_EQ(std::filesystem::status(folder / name).permissions(), std::filesystem::perms(rights))
            << name;
    std::filesystem::remove_all(folder);
}

TEST(InstallStatements, AFolderIsOpenedWithWhatIsInIt) {
    const std::string open = LinuxPath("C:\\open");
    for (const char* file : {"C:\\open\\deep\\list.txt", "C:\\closed.txt"}) WriteWholeFile(file, "");
    // The link lies in the folder, but its target is outside.
    std::filesystem::create_symlink(LinuxPath("C:\\closed.txt"), open + "/link");
    TestSetup run;
    run.Execute({{"Set Access Control", {"C:\\open", "TRUE", "TRUE"}}});
    const auto rights = [](const std::string& path) { return std::filesystem::status(path).permissions(); };
    using std::filesystem::perms;
    // Folders get 0777 and files 0666, without the right to be executed. The last check follows
    // the link, so it sees that the file outside still has the 0600 with which it was made.
    EXPECT_EQ(rights(open), perms{0777}) << run.Log();
    EXPECT_EQ(rights(open + "/deep"), perms{0777});
    EXPECT_EQ(rights(open + "/deep/list.txt"), perms{0666});
    EXPECT_EQ(rights(open + "/link"), perms{0600}) << "lies elsewhere";
}

TEST(InstallStatements, RootStartsProgramsForOthers) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can";
    // The shell gives 7 only if all of this is so: it runs as nobody, with that user's home,
    // without the open file 77, and without SECRET. ${SECRET-7} is 7 when the variable isn't set,
    // and would be 1 if it had been passed on.
    const char* const asks =
        "-c \"test $(id -un) = nobody -a $HOME = ~nobody -a ! -e /proc/self/fd/77 && exit ${SECRET-7}\"";
    setenv("SECRET", "1", 1);
    // A file that dup2 makes isn't closed when a program starts, so it would be passed on if
    // nobody took care of it.
    const int open = dup2(STDIN_FILENO, 77);
    namespace fs = std::filesystem;
    const fs::path folder = fs::temp_directory_path() / ("shell=" + std::to_string(getpid()));
    fs::create_directory(folder);
    fs::create_symlink("/bin/sh", folder / "sh");
    // The program is named once to be searched for and once by its full path, which is a link in a
    // folder of root.
    for (const std::string& shell : {std::string("sh"), (folder / "sh").string()}) {
        TestSetup run;
        run.Execute({{"Run Program As", {shell, "", asks, "1", "nobody", "", "", "CODE", "TRUE"}}});
        EXPECT_EQ(run.Value("CODE"), "7") << run.Log();
    }
    close(open);
    unsetenv("SECRET");
    fs::remove_all(folder);
}

// For a moment two more users have an account here, as nobody but this test's own child sees.
TEST(InstallStatements, UsersStartProgramsForOthersWithTheirPassword) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can make users";
    constexpr uid_t ann = 61234;
    const std::string password = "Grün & \"$x";
    // Lines that are added to copies of the system's lists. The first account only starts the
    // program; the second has the password from above, whose quote, dollar sign and umlaut must
    // arrive unchanged.
    const std::pair<std::string, std::string> lists[] = {
        {"/etc/passwd", "ann:x:61234:61234::/:/bin/sh\nben:x:61235:61235::/tmp:/bin/sh\n"},
        {"/etc/shadow",
         "ann:*:1::::::\nben:$6$pages$qxR8ngj4tjxtSzWQw4JcLPhK51y03.jEBRvXGad7r."
         "V761Hli98Qj3mohe1kI6pDiyMSAqQ6NrWlHozv4wmYl1:1::::::\n"}};
    for (const auto& [list, more] : lists) {
        WriteWholeFile(RootFolder() + list, ReadWholeFile(list).value() + more);
        chmod((RootFolder() + list).c_str(), 0644);
    }
    // Runs in the child that EXPECT_EXIT makes and always leaves by _exit, so the test's own
    // process keeps its user and its mounts.
    const auto run = [&](const std::string& secret, int expected) {
        // The child gets mounts of its own and makes them private before it puts the copies over
        // the system's lists, or the machine would see them, too. 99 and 98 say that the
        // surroundings couldn't be made, so they can't be mistaken for an answer of the program.
        if (unshare(CLONE_NEWNS) != 0 || mount("", "/", "", MS_REC | MS_PRIVATE, nullptr) != 0) _exit(99);
        for (const auto& [list, more] : lists)
            if (mount((RootFolder() + list).c_str(), list.c_str(), "", MS_BIND, nullptr) != 0) _exit(99);
        if (setgroups(0, nullptr) + setresgid(ann, ann, ann) + setresuid(ann, ann, ann) != 0) _exit(98);
        UserProgram program;
        program.program = "sh";
        // The program gives 7 only as the other user, in his home, and with neither its input nor
        // its errors at a terminal. The short sleep makes sure that its end is really waited for.
        program.parameters =
            "-c \"test $(id -un) = ben -a $HOME = /tmp -a ! -t 0 -a ! -t 2 && sleep 0.2 && exit 7\"";
        program.user = "ben";
        program.password = secret;
        program.wait = true;
        const int code = RunAsUser(program);
        std::fprintf(stderr, "exit code %d\n", code);
        _exit(code == expected ? 0 : 1);
    };
    // In many containers root may not make mounts of its own, and then there is nothing to test.
    if (system("unshare --mount true") != 0) GTEST_SKIP() << "root has no rights here";
    // The right password gives the program's exit code. A wrong one gives -3, and the program
    // doesn't run.
    EXPECT_EXIT(run(password, 7), ::testing::ExitedWithCode(0), "");
    EXPECT_EXIT(run("wrong", -3), ::testing::ExitedWithCode(0), "");
}

// His terminal is theirs to write on alone: whoever reads there gets what he types later.
TEST(InstallStatements, NobodyReadsWhatRootTypes) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can";
    // Makes a terminal of its own and keeps the real output, which is needed again afterwards.
    const int terminal = posix_openpt(O_RDWR | O_NOCTTY), output = dup(STDOUT_FILENO);
    ASSERT_EQ(grantpt(terminal) + unlockpt(terminal), 0);
    const int screen = open(ptsname(terminal), O_RDWR | O_NOCTTY);
    ASSERT_EQ(dup2(screen, STDOUT_FILENO), STDOUT_FILENO);
    // The system shows how a file was opened as an octal number whose last digit is 0 for reading,
    // 1 for writing and 2 for both. So 7 comes back only if the output is a terminal that can be
    // written to but not read.
    const char* const asks = "-c \"test -t 1 && grep -q 'flags:.*1$' /proc/$$/fdinfo/1 && exit 7\"";
    TestSetup run;
    run.Execute({{"Run Program As", {"sh", "", asks, "1", "nobody", "", "", "CODE", "TRUE"}}});
    // The real output comes back before the check, so that a failure is seen and doesn't end in
    // the closed terminal.
    dup2(output, STDOUT_FILENO);
    for (const int file : {terminal, output, screen}) close(file);
    EXPECT_EQ(run.Value("CODE"), "7") << run.Log();
}

// A root folder of its own, as tests have it, is another computer than this one.
TEST(InstallStatements, TheComputerRestartsWhenItsUserSaysYes) {
    // The tool from the start of the tests writes down the call and restarts nothing.
    const auto restarts = [] {
        return ReadWholeFile(RootFolder() + "/told").value_or("").find("reboot") != std::string::npos;
    };
    // No comes first: "told" is never emptied, so a restart after Yes would still be found in the
    // round after it.
    for (const int button : {IDNO, IDYES}) {
        TestSetup run;
        run.setup.silent = false;
        run.wizard.button = button;
        // The answer is 0 and not 5, so the script ends at "Reboot Computer" and the line behind
        // it isn't reached.
        EXPECT_EQ(run.Execute({{"Reboot Computer"}, {"Terminate with Exit Code", {"5"}}}), 0);
        ASSERT_EQ(run.wizard.calls.size(), 1u);
        // With a root folder of its own the message must not offer a restart, and none may follow
        // even when the answer is Yes.
        EXPECT_EQ(run.wizard.calls[0].find("Restart now?") == std::string::npos, HasOwnRoot());
        EXPECT_EQ(restarts(), button == IDYES && !HasOwnRoot());
    }
}

TEST(InstallStatements, ProgramsComeFromWhereOnlyRootCanPutThem) {
    const std::string folder = LinuxPath("C:\\") + "/tools";
    // Runs a program out of TARGETDIR with a setup that belongs to the given user, and returns its
    // exit code, or -1 when it wasn't started.
    const auto run = [&](const std::string& program, uid_t setup) {
        TestSetup run;
        run.setup.selfExtractor = folder + "-setup";
        WriteWholeFile(run.setup.selfExtractor, "");
        EXPECT_EQ(chown(run.setup.selfExtractor.c_str(), setup, setup), 0);
        run.Execute({{"Set Variable", {"TARGETDIR", folder}},
                     {"Run Program", {program, "TRUE", "", "TRUE", "CODE"}}});
        return run.Value("CODE");
    };
    // Both programs would give 7. The machine has a "true" of its own, which gives 0, so the
    // number shows which one was started.
    for (const char* name : {"/true", "/own"}) {
        WriteWholeFile(folder + name, "#!/bin/sh\nexit 7\n");
        chmod((folder + name).c_str(), 0755);
    }
    // A bare name is looked for on the computer first and only then in the installed product.
    EXPECT_EQ(run("true", geteuid()), "0") << "the computer's";
    EXPECT_EQ(run("own", geteuid()), "7") << "the installed one";
    if (geteuid() != 0) return;
    // From here on one right or owner changes after the other. A folder that anybody can write to
    // is refused for a bare name and for a full path alike, since a file in it can be exchanged.
    chmod(folder.c_str(), 0777);
    EXPECT_EQ(run("own", 0), "-1");
    EXPECT_EQ(run(folder + "/own", 0), "-1");
    const uid_t user = 1234;
    ASSERT_EQ(chown((folder + "/own").c_str(), user, user), 0);
    EXPECT_EQ(run(folder + "/own", 0), "-1");
    EXPECT_EQ(run(folder + "/own", user), "-1") << "others could exchange it";
    // Now the folder, the program and the setup all belong to the same user, and nobody else can
    // write there. Who starts his setup as root relies on him already, so the program runs.
    ASSERT_EQ(chown(folder.c_str(), user, user) + chmod(folder.c_str(), 0755), 0);
    EXPECT_EQ(run(folder + "/own", user), "7") << "beside his setup";
    // Everything is open to all, the setup as well. Then the rights say nothing about who can
    // change a file, and the owners decide.
    for (const std::string& each : {folder, folder + "/own", folder + "-setup"}) chmod(each.c_str(), 0777);
    EXPECT_EQ(run(folder + "/own", user), "7") << "as a disk of another system shows all";
    // Only the folder changes hands, and that is enough to refuse the program, although it still
    // belongs to the setup's user.
    ASSERT_EQ(chown(folder.c_str(), user + 1, user), 0);
    EXPECT_EQ(run(folder + "/own", user), "-1") << "whose folder it is could exchange it";
}

TEST(InstallStatements, RootRegistersAndSchedulesNoProgramThatOthersCanChange) {
    if (geteuid() != 0) GTEST_SKIP() << "only root";
    const std::string server = "C:\\servers\\server.exe";
    ForceFolder(FolderOf(server));
    ASSERT_TRUE(CopyFile("/bin/true", server.c_str(), FALSE));
    // Only the rights of the folder differ. The program itself is the same in both rounds.
    for (const auto& [rights, answer] : {std::pair{0700, "TRUE"}, {0777, "FALSE"}}) {
        chmod(LinuxPath(FolderOf(server)).c_str(), static_cast<mode_t>(rights));
        TestSetup run;
        // The task is named after the expected answer, so that the file "TRUE.job" must be there
        // after the first round and "FALSE.job" must not be after the second.
        run.Execute({{"Register Library", {server, "TRUE", "ANSWER"}},
                     {"Schedule Task", {answer, "", "TRUE", "", "", "", "", "", "", server}}});
        EXPECT_EQ(run.Value("ANSWER"), answer) << run.Log();
        EXPECT_EQ(BoolToText(FileExists(WindowsFolder() + "\\Tasks\\" + answer + ".job")),
                  std::string(answer));
    }
}

// Root doesn't ask a library that others could have changed to take its classes back, nor can one be asked that is gone.
TEST(InstallStatements, ClassesGoWithoutTheirLibrary) {
    const std::string library = "C:\\libraries\\counter.dll";
    // Reads the file behind the registry itself, so that an entry is found wherever it was
    // written.
    const auto registered = [] { return ReadWholeFile(RootFolder() + "/registry.txt").value(); };
    ForceFolder(FolderOf(library));
    // In the first round the library is there, but its folder is opened to everybody before the
    // classes are taken back; in the second it is deleted. Either way the answer is TRUE and no
    // entry names it any more.
    for (const bool isThere : {true, false}) {
        ASSERT_TRUE(CopyFile(ModulePath(LoadLibrary("counter_server")).c_str(), library.c_str(), FALSE));
        TestSetup run;
        run.Execute({{"Register Library", {library, "TRUE", "ANSWER"}}});
        EXPECT_EQ(run.Value("ANSWER"), "TRUE") << run.Log();
        EXPECT_THAT(registered(), HasSubstr("counter.dll"));
        if (isThere) {
            chmod(LinuxPath(FolderOf(library)).c_str(), 0777);
        } else {
            DeleteFile(library.c_str());
        }
        run.Execute({{"Register Library", {library, "FALSE", "ANSWER"}}});
        EXPECT_EQ(run.Value("ANSWER"), "TRUE") << run.Log();
        EXPECT_THAT(registered(), Not(HasSubstr("counter.dll")));
        // The next round registers from the same folder, which root refuses as long as others can
        // write to it.
        chmod(LinuxPath(FolderOf(library)).c_str(), 0700);
    }
}

// Also when a search has moved it since.
TEST(InstallStatements, ProgressIsWhereTheScriptSetsIt) {
    WriteWholeFile("C:\\found\\one.txt", "");
    const Line set{"Set Variable", {"PROGRESS", "50"}};
    const Line find{"Find All Files", {"C:\\found\\*.*", "FALSE", "FALSE", "FOUND"}};
    TestSetup run;
    // The first run shows that the search really moves the progress. In the second the same 50 is
    // set again after it, so setting a value that the variable already has must still reach the
    // bar.
    run.Execute({set, find});
    EXPECT_EQ(run.progress.Get().text, "C:\\found\\one.txt");
    run.Execute({set, find, set});
    EXPECT_EQ(run.progress.Get().position, 50);
}

// --- What goes wrong ---

TEST(InstallStatements, FailuresAreToldWithTheirLine) {
    // Each line must fail with its reason, and the script must go on behind it. The texts are
    // compared as parts, since some reasons go on with words of the system.
    const std::pair<Line, const char*> cases[] = {
        {{"Run Program", {"C:\\none.exe", "TRUE", "", "TRUE", "CODE"}}, "\"C:\\none.exe\" can't be started."},
        {{"Run Program As", {"true", "", "", "1", "Ada", "secret", "", "CODE"}},
         "\"true\" didn't run: user name or password is wrong."},
        {{"Schedule Task", {"Job", "elsewhere"}},
         "The task scheduler of \"\\\\elsewhere\" can't be reached."},
        {{"Schedule Task", {"Refused"}}, "This computer's systemd doesn't take the task \"Refused\"."},
        {{"Create Share", {"refused", "C:\\"}}, "\"refused\" can't be shared. Samba refuses it."},
        {{"Delete Scheduled Task", {"None"}}, "The task \"None\" can't be deleted."},
        {{"Get File Version", {"C:\\none", "CODE"}}, "\"C:\\none\" has no version."},
        {{"Convert Path", {"TITLE"}}, "There is no \"Beispiel\"."},
        {{"Check Disk Space", {"CODE", "", "TRUE"}}, "There is no volume for \"\"."},
        {{"Register Library", {"C:\\none.dll", "TRUE", "CODE"}},
         "\"C:\\none.dll\" can't be registered. The module was not found."},
        {{"Delete Registry", {"1", "Software\\None", "", "TRUE"}},
         "The key \"Software\\None\" can't be deleted."},
        {{"Delete Registry", {"1", "Software\\None", "x"}},
         "The value \"x\" of \"Software\\None\" can't be deleted. The file was not found."},
        {{"Get Folder Location", {"CODE", "27"}}, "This computer has no such folder."},
        {{"Mathematics", {"55296", "", "12", "CODE"}}, "There is no character 55296."},
        {{"Write to Text File", {"C:\\taken.txt", "mehr"}},
         "\"C:\\taken.txt\" can't be read and stays as it is."},
        {{"Write to Text File", {"C:\\large.txt", "mehr"}},
         "\"C:\\large.txt\" can't be read and stays as it is."},
    };
    WriteWholeFile("C:\\large.txt", "");
    // 100 << 20 is 104857600 bytes, none of which takes room on the disk. The file is too large to
    // be read, and a file that can't be read must not be written either.
    std::filesystem::resize_file(LinuxPath("C:\\large.txt"), 100 << 20);  // somebody's hole
    WriteWholeFile("C:\\taken.txt", "Inhalt");
    // Sharing nothing keeps others from opening the file. The handle has to stay open for all
    // cases and is closed only before the content is looked at.
    const HANDLE taken =
        CreateFile("C:\\taken.txt", GENERIC_READ | GENERIC_WRITE, 0, nullptr, OPEN_EXISTING, 0, 0);
    for (const auto& [line, reason] : cases) {
        TestSetup run;
        // The remark is statement 1, so the failing line is statement 2 in the log. Exit code 5
        // comes from the last line and shows that the script went on.
        EXPECT_EQ(run.Execute({{"Comment"}, line, {"Terminate with Exit Code", {"5"}}}), 5);
        EXPECT_THAT(run.Value("LASTERROR"), HasSubstr(reason));
        EXPECT_THAT(run.Log(), HasSubstr("Statement 2 \"" + line.name + "\" failed: " + reason));
        // The password of the second case must not get into the log.
        EXPECT_EQ(run.Log().find("secret"), std::string::npos);
    }
    CloseHandle(taken);
    EXPECT_EQ(ReadWholeFile("C:\\taken.txt"), "Inhalt");

    // A division by zero and a text that is no number are mistakes in the script itself. They end
    // it with an exception and aren't told through LASTERROR.
    for (const Line& line :
         {Line{"Mathematics", {"1", "0", "3", "CODE"}}, Line{"Mathematics", {"x", "1", "0", "CODE"}}}) {
        EXPECT_THROW(TestSetup().Execute({line}), ScriptError);
    }
}

TEST(InstallStatements, WhatCantBeRemovedAgainIsNoCompleteInstallation) {
    TestSetup run;
    run.product.title = "Without an entry";
    // The switch counts for the whole process, so it is set back before the checks.
    RefuseRegistryWrites(true);
    run.Execute({{"Apply Changes", {"", "ANSWER", "FALSE", "FALSE"}}});
    RefuseRegistryWrites(false);
    // The first run installs the package. Then the entry by which it could be removed can't be
    // written, so a second run takes it away again, and the script gets ERROR.
    ASSERT_EQ(run.packages.runs.size(), 2u);
    EXPECT_TRUE(run.packages.runs[1].remove) << "nothing is left of it";
    EXPECT_EQ(run.Value("ANSWER"), "ERROR");
    EXPECT_THAT(run.Value("LASTERROR"), HasSubstr("The registry can't be changed."));
}

// A cancel holds until the next page: it ends searches, but not what tidies up behind them.
TEST(InstallStatements, ACancelEndsSearchesAndNotWhatTidiesUp) {
    TestSetup run;
    // Enough files that a deletion which listens to the cancel would leave some of them.
    for (int i = 0; i < 200; ++i) WriteWholeFile("C:\\half\\" + std::to_string(i), "");
    // The cancel is there before the script begins, and no page comes that would end it.
    run.progress.SetCancelFlag(true);
    // The search would go through the whole disk. Its message is kept in FAILURE at once, before
    // another statement can change LASTERROR.
    run.Execute({{"Find All Files", {"/*.none", "TRUE", "TRUE", "FOUND"}},
                 {"Set Variable", {"FAILURE", "$LASTERROR$"}},
                 {"Delete Files Recursive", {"C:\\half\\*.*"}},
                 {"Run Program", {"sh", "TRUE", "-c \"sleep 0.2; exit 7\"", "TRUE", "FIRST"}},
                 {"Run Program As", {"sleep", "", "0.2", "1", "", "", "", "SECOND", "TRUE"}}});
    EXPECT_EQ(run.Value("FAILURE"), "The search has been stopped.");
    EXPECT_THAT(FindAllFiles("C:\\half\\*.*", false, false), IsEmpty());
    // Both programs take 0.2 seconds, and their exit codes are those of programs that ended by
    // themselves, so the cancel hasn't cut the waiting short.
    EXPECT_EQ(run.Value("FIRST") + " " + run.Value("SECOND"), "7 0");
}

// --- Values from outside ---

TEST(InstallStatements, ValuesStayValues) {
    // Quotes, signs of the shell, a line break, the divider of lists and a way to the folder
    // above, all in one value that has to stay one name of a file.
    const std::string nasty = "-a\" & rm *; $(x) `y` 日本\\\" \r\n| ..\\";
    const std::string outside = "C:\\outside.txt";
    // What must not change: a file beside the folder, a neighbouring key and a class. What wrongly
    // deletes or writes would hit one of them.
    WriteWholeFile(outside, "Inhalt");
    WriteWholeFile("C:\\hostile\\inside.txt", "");
    WriteRegistryText(HKEY_CURRENT_USER, "Software\\Neighbour", "Name", "bleibt");
    WriteRegistryText(HKEY_CLASSES_ROOT, "CLSID\\{program}\\LocalServer32", "", "bleibt");

    TestSetup run;
    // The values come from outside of the script. In OR the quotes would close the text and add a
    // comparison that is always so, and in LINES the line break would begin a second variable.
    run.setup.variables = {{"NASTY", nasty},
                           {"UP", ".."},
                           {"NOTHING", ""},
                           {"LINES", "1\r\nADDED=2"},
                           {"OR", "x\" = \"x\" or \"a"}};
    std::vector<Line> script;
    // The script sets each of these names to an empty text, yet the values given from outside
    // hold, as the name of the made file shows later.
    for (const auto& [name, value] : run.setup.variables) script.push_back({"Set Variable", {name, ""}});
    const auto runAs = [](const char* program, const char* parameters, const char* code,
                          const char* environment) {
        return Line{"Run Program As",
                    {program, "C:\\hostile", parameters, "1", "", "", "", code, "TRUE", environment}};
    };
    // The number of lines before the ones below, by which their numbers in the log are found.
    const std::size_t first = script.size();
    // The first four must work and keep their value in one piece. All others must fail, since an
    // empty variable or ".." changes what they mean: "C:\hostile\$NOTHING$\*.txt" would still fit
    // a file, but it isn't what the script has written.
    const std::vector<Line> lines{
        runAs("touch", "-- \"$NASTY$\"", "TOUCHED", ""),
        runAs("/usr/bin/printenv", "ADDED", "ADDED", "KNOWN=$LINES$"),
        runAs("/usr/bin/printenv", "KNOWN", "KNOWN", "KNOWN=$LINES$"),
        {"Evaluate Expression", {"$OR$ = \"b\"", "RIGHT"}},
        {"Delete Files Recursive", {"C:\\hostile\\$UP$\\*.txt"}},
        {"Delete Files Recursive", {"$NOTHING$\\*.txt"}},
        {"Delete Files Recursive", {"C:\\$NOTHING$\\*.txt"}},
        {"Delete Files Recursive", {"C:\\hostile\\$NOTHING$\\*.txt"}},
        {"Write to Text File", {"C:\\hostile\\$UP$\\outside.txt", "mehr"}},
        {"Delete Registry", {"1", "Software\\$NOTHING$", "", "TRUE"}},
        {"Delete Registry", {"1", "Software$NOTHING$", "", "TRUE"}},
        {"Delete Registry", {"1", "Software\\$NOTHING$\\Neighbour", "", "TRUE"}},
        {"Delete Registry", {"0", "CLSID$NOTHING$", "", "TRUE"}},
        {"Delete Files Recursive", {"C:\\hostile\\$NOTHING$*"}},
        {"Register Library", {"$NOTHING$", "FALSE"}},
        {"Schedule Task", {"Job2", "", "", "", "", "", "", "", "", "a.exe", "", "$LINES$"}},
    };
    script.insert(script.end(), lines.begin(), lines.end());
    ASSERT_EQ(run.Execute(script), 0) << run.Log();

    std::set<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(LinuxPath("C:\\hostile"))) {
        names.insert(entry.path().filename());
    }
    // The folder holds one new file whose name is the whole value, and the old file is still
    // there. Had the value been taken apart, there would be several.
    EXPECT_THAT(names, ElementsAre(nasty, "inside.txt")) << run.Log();
    // ADDED isn't in the environment, so printenv ends with 1; KNOWN is there, which gives 0; and
    // the comparison is FALSE. Together that is "10FALSE".
    EXPECT_EQ(run.Value("ADDED") + run.Value("KNOWN") + run.Value("RIGHT"), "10FALSE");
    EXPECT_EQ(ReadWholeFile(outside), "Inhalt");
    EXPECT_EQ(ReadRegistryText(HKEY_CURRENT_USER, "Software\\Neighbour", "Name"), "bleibt");
    EXPECT_EQ(ReadRegistryText(HKEY_CLASSES_ROOT, "CLSID\\{program}\\LocalServer32", ""), "bleibt");
    EXPECT_FALSE(FileExists(WindowsFolder() + "\\Tasks\\Job2.job"));
    // From index 4 on each line must stand in the log as failed. Statements are numbered from 1:
    // with 5 lines before them, index 4 is statement 5 + 4 + 1 = 10.
    for (std::size_t i = 4; i < lines.size(); ++i) {
        EXPECT_THAT(run.Log(), HasSubstr("Statement " + std::to_string(first + i + 1) + " "));
    }
}

}  // namespace installer::testing
