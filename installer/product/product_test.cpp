// This system's own setup, as a user has it: one file, on a machine without anything else of the system.
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <functional>
#include <regex>
#include <set>

#include "installer/script/engine.h"
#include "installer/script/files.h"
#include "installer/script/texts.h"
#include "installer/setup/media/media.h"
#include "installer/setup/packages/testing/machine.h"
#include "installer/setup/program/start_up.h"
#include "installer/setup/wizard/form_controls.h"
#include "platform/controls/controls.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/text.h"
#include "platform/window/testing.h"
#include "platform/window/window.h"

using namespace installer;
using installer::testing::Differences;
using installer::testing::Machine;
using installer::testing::Snapshot;
using ::testing::AnyOf;
using ::testing::ContainsRegex;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using ::testing::Not;
using ::testing::SizeIs;

namespace {

// The tests run the built setup file through the shell and then look at the files, the registry
// and the messages below RootFolder. They install with setupFile; most later changes and removals
// go through the setup that the registry names, which InstalledSetup looks up. ChooseComponents
// edits the stored choice between two silent runs. The page-by-page test runs the wizard inside
// this process instead, with Clicker pressing the buttons. SCANNING_MODULES must be set before the
// program starts, as these constants are built from it.
const std::string modules = std::getenv("SCANNING_MODULES");
const std::string setupFile = modules + "/../scanning-setup";
const std::string folder = "C:\\Program Files\\Scanning\\";
const std::string runtimeFolder = WindowsFolder() + "\\ORRINLT\\";  // for texts in other languages

// Without the build's own modules, and with a home below the root. The exit code.
int Start(const std::string& program, const std::string& arguments) {
    // The program's path is quoted here, but the arguments go to the shell as they are: callers
    // quote paths with blanks themselves, and can add redirections such as 2>.
    const std::string command =
        "env -u SCANNING_MODULES HOME=\"$SCANNING_ROOT\" \"" + LinuxPath(program) + "\" " + arguments;
    return WEXITSTATUS(std::system(command.c_str()));
}

// Looks among the entries for all users first, then among the current user's, since who runs the
// setup decides where it registers. The result is empty when neither has one, which the tests take
// as proof of removal.
std::string InstalledSetup() {
    const std::string key = uninstallKey + "Document Scanning";
    const auto all = ReadRegistryText(HKEY_LOCAL_MACHINE, key.c_str(), "DisplayIcon");
    return all ? *all : ReadRegistryText(HKEY_CURRENT_USER, key.c_str(), "DisplayIcon").value_or("");
}

// What the build makes for users, and no row of scanning.setup installs.
std::set<std::string> ForgottenModules() {
    std::set<std::string> names;
    // Looks only at the folder itself, not below it. A module with a namesake in "testing" is left
    // out as one for tests. The product must be installed at this moment, or everything would seem
    // forgotten.
    for (const auto& module : std::filesystem::directory_iterator(modules)) {
        const std::string name = module.path().filename();
        const bool isForTests = std::filesystem::exists(modules + "/testing/" + name);
        const bool isInstalled = !FindAllFiles(folder + name, true, false).empty();
        if (module.is_regular_file() && !isForTests && !isInstalled) names.insert(name);
    }
    return names;
}

// With the installed programs, from a scanner that they simulate and from the same one behind the kernel's device file.
void ExpectSamePagesThroughKernel(const std::string& driver) {
    // Two module folders are given, divided by a colon: the installed one first, then the one with
    // the modules for tests. The shell fills in SCANNING_SOURCE.
    const std::string command = "SCANNING_MODULES='" + LinuxPath(folder) + ":" + modules +
                                "/testing' $SCANNING_SOURCE/tools/capture/through_kernel colour " + driver +
                                " Paper=letter,form";
    EXPECT_EQ(std::system(command.c_str()), 0) << driver;
    for (const char* const pages : {"/pages", "/kernel"}) {
        EXPECT_THAT(FindAllFiles(RootFolder() + pages + "/*.*", false, false), SizeIs(4)) << "two sheets";
        // The next driver's pages go to the same folders, so these must be gone for its count of
        // four to mean anything.
        std::filesystem::remove_all(RootFolder() + pages);
    }
}

TEST(Product, IsInstalledScansAndIsRemovedSilently) {
    ASSERT_EQ(Start(setupFile, "/s 'TARGETDIR=" + folder + "'"), 0);
    ExpectSamePagesThroughKernel("kestrel");  // /dev/sg0
    ExpectSamePagesThroughKernel("fulmar");   // on USB
    // A misspelt variable is only a warning: the removal still ends with 0, and the whole error
    // output is that one line.
    EXPECT_EQ(Start(InstalledSetup(), "/s REMOVE=TRUE MODIFY=FALSE TARGETDR=x 2> $SCANNING_ROOT/said"), 0);
    EXPECT_EQ(ReadWholeFile(RootFolder() + "/said"), "The setup doesn't know the variable \"TARGETDR\".\n");
    EXPECT_EQ(InstalledSetup(), "");

    // Taken after a full round of installing and removing, so only what the second round leaves
    // behind counts as a difference.
    const Machine before = Snapshot();
    const std::string place = std::filesystem::current_path();
    // The setup is started from the parent folder with the bare name "Scanning", to show that a
    // relative TARGETDIR counts from where the user stands.
    std::filesystem::current_path(LinuxPath(FolderOf(RemoveBackslash(folder))));
    ASSERT_EQ(Start(setupFile, "/s TARGETDIR=" + FileNameOf(RemoveBackslash(folder))), 0);
    std::filesystem::current_path(place);
    EXPECT_TRUE(FileExists(RootFolder() + "/.local/share/applications/Scan documents.desktop"));
    EXPECT_EQ(Start(RootFolder() + "/.local/bin/capture", "--help"), 0);
    // Has to come before the removal, since it searches the installed folder.
    std::set<std::string> forgotten = ForgottenModules();
    // These three are made by the build but aren't expected in the product's folder. A new tool
    // that isn't to be installed has to be added here.
    for (const char* tool : {"setup", "check_driver", "first_scan"}) forgotten.erase(tool);
    EXPECT_THAT(forgotten, IsEmpty());
    EXPECT_EQ(Start(InstalledSetup(), "/s REMOVE=TRUE MODIFY=FALSE"), 0);
    EXPECT_THAT(Differences(before, Snapshot()), IsEmpty());
}

// For the next silent change.
void ChooseComponents(const std::function<bool(const std::string& name)>& isChosen) {
    const std::string choices = FolderOf(InstalledSetup()) + "setup.dat";
    Texts lines = ReadLines(choices).value();  // all names, "$", all states
    // The "$" stands right behind the names, so its index is their number. With three names it is
    // at 3 and the states at 4 to 6; the name at 1 has its state at 3 + 1 + 1 = 5.
    const std::size_t count = std::ranges::find(lines, "$") - lines.begin();
    for (std::size_t i = 0; i < count; ++i) lines[count + 1 + i] = isChosen(lines[i]) ? "TRUE" : "FALSE";
    WriteWholeFile(choices, JoinLines(lines));
}

TEST(Product, ScansWithOneDriverAlone) {
    ASSERT_EQ(Start(setupFile, "/s 'TARGETDIR=" + folder + "'"), 0);
    // Everything but these two components is deselected, and the silent run below removes what
    // belongs to the others.
    ChooseComponents([](const std::string& name) {
        return name == "Scanners\\Brisca\\KT-52, KT-57" || name == "Simulated scanner";
    });
    EXPECT_EQ(Start(InstalledSetup(), "/s"), 0);
    EXPECT_THAT(FindAllFiles(folder + "*.qxn", false, false), ElementsAre(folder + "curlew.qxn"));
    EXPECT_EQ(Start(folder + "sample_scanner", "colour"), 0);
    EXPECT_EQ(Start(folder + "capture", "--single --folder '" + RootFolder() + "'"), 0);
    // Now the driver goes too, and with it must go the library that came only for its sake.
    ChooseComponents([](const std::string& name) { return name == "Image processing"; });
    EXPECT_EQ(Start(InstalledSetup(), "/s"), 0);
    EXPECT_THAT(FindAllFiles(folder + "quorl*", false, false), IsEmpty()) << "a library of Brisca's";
    EXPECT_EQ(Start(InstalledSetup(), "/s REMOVE=TRUE MODIFY=FALSE"), 0);
}

TEST(Product, ServesAllUsersWhenRootInstallsIt) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can install for all";
    // The quote in `scan` is left open on purpose: each use appends the last part of the folder's
    // name and closes it.
    const std::string registry = RootFolder() + "/registry.txt", scan = "--folder '" + RootFolder() + "/";
    ASSERT_EQ(Start(setupFile, "/s 'TARGETDIR=" + folder + "'"), 0);
    // With the registry's file out of the way the programs find no settings, as they would for a
    // user who didn't install them. They have to manage with what lies in the shared folders.
    std::filesystem::rename(registry, registry + ".root");  // somebody else's has nothing yet
    EXPECT_EQ(Start(folder + "sample_scanner", "colour vole"), 0);
    std::filesystem::remove_all(LinuxPath("C:\\Windows\\twain_32"));
    EXPECT_EQ(Start(folder + "acquire", "twain " + scan + "twain'"), 0);
    EXPECT_EQ(Start(folder + "sample_scanner", "colour"), 0);
    EXPECT_EQ(Start(folder + "capture", scan + "pages'"), 0);
    // value() also demands that the programs have written a registry of their own by now.
    EXPECT_THAT(ReadWholeFile(registry).value(), Not(HasSubstr("lynx.dll")));
    // Must be back before the removal, for InstalledSetup finds the setup through it. It replaces
    // the file that the programs wrote meanwhile.
    std::filesystem::rename(registry + ".root", registry);
    EXPECT_EQ(Start(InstalledSetup(), "/s REMOVE=TRUE MODIFY=FALSE"), 0);
    EXPECT_FALSE(std::filesystem::exists(RootFolder() + "/scanning"));
}

TEST(Product, StaysAsItWasWhenAChangeFails) {
    ASSERT_EQ(Start(setupFile, "/s 'TARGETDIR=" + folder + "'"), 0);
    ChooseComponents([](const std::string& name) { return name != "Image processing"; });
    // Reads the file anew at each call, so it can be asked before and after a change.
    const auto isRegistered = [] {
        return ReadWholeFile(RootFolder() + "/registry.txt").value().find("\\processing.dll") !=
               std::string::npos;
    };

    const std::string record = FindAllFiles("C:\\Windows\\Installer\\*.txt", false, false).at(0);
    // A folder in the place of the file makes the write fail even for root, whom mere permissions
    // wouldn't stop.
    ForceFolder(record + ".~new");  // where its next version is to be written
    EXPECT_EQ(Start(InstalledSetup(), "/s"), 1);
    // The failed change was to take this library away, so both its file and its registration must
    // be there again.
    EXPECT_TRUE(FileExists(folder + "processing.dll"));
    EXPECT_TRUE(isRegistered());
    // This succeeds only while the folder still exists and is empty, so it shows that undoing the
    // change left it alone. It also clears the way for the next run.
    EXPECT_TRUE(RemoveDirectory((record + ".~new").c_str())) << "it isn't the setup's";
    // The choice in setup.dat hasn't been touched since, so the same change now goes through.
    EXPECT_EQ(Start(InstalledSetup(), "/s"), 0);
    EXPECT_FALSE(FileExists(folder + "processing.dll"));
    EXPECT_FALSE(isRegistered());
    EXPECT_EQ(Start(InstalledSetup(), "/s REMOVE=TRUE MODIFY=FALSE"), 0);
}

// The example of installer/builder/description.h.
TEST(Product, ASetupNeedsNoMoreThanItsDocumentationTells) {
    const std::string source = std::getenv("SCANNING_SOURCE"), scratch = RootFolder() + "/counter/";
    const Texts lines = ReadLines(source + "/installer/builder/description.h").value();
    std::string example;
    for (const std::string& line : lines)
        if (line.starts_with("//     ")) example += line.substr(7) + "\n";
    WriteWholeFile(scratch + "counter.setup", example);
    // The exit code 7 is the mark by which the installed program is recognized below.
    WriteWholeFile(scratch + "counter", "#!/bin/sh\nexit 7\n");
    WriteWholeFile(scratch + "readme.txt", "Counts pages.");
    // The second build finds the results of the first in its place and must succeed all the same.
    for (const char* build : {"the first", "the same again"})
        ASSERT_EQ(
            std::system((modules + "/../installer/builder/build_setup " + scratch + "counter.setup " +
                         scratch + "setup " + scratch + " " + modules + " " + source + "/installer/builder")
                            .c_str()),
            0)
            << build;
    EXPECT_EQ(Start(scratch + "setup", "/s 'TARGETDIR=" + folder + "'"), 0);
    EXPECT_EQ(Start(folder + "counter", ""), 7);
    // One is an unknown option, the other a value that REMOVE can't have. Both must stop the setup
    // with a message that quotes them.
    for (const char* wrong : {"--remove", "REMOVE=YES"}) {
        EXPECT_EQ(Start(scratch + "setup", std::string("/s ") + wrong + " 2> $SCANNING_ROOT/said"),
                  RuntimeErrorExit);
        EXPECT_THAT(ReadWholeFile(RootFolder() + "/said").value(), HasSubstr(wrong));
    }
    // The setup file itself is used here, as InstalledSetup only knows the entry of "Document
    // Scanning".
    EXPECT_EQ(Start(scratch + "setup", "/s REMOVE=TRUE"), 0);
    EXPECT_FALSE(FolderExists(folder));
}

TEST(Product, TakesAPatch) {
    const std::string source = std::getenv("SCANNING_SOURCE"), build = modules + "/../installer/";
    const std::string scratch = RootFolder() + "/patch/";
    std::string description = ReadWholeFile(build + "product/scanning.setup").value();
    // The rows go in front of the first "Set Variable", so the script applies the patch and ends
    // before the usual installation. Without such a row insert would throw, as find then gives
    // npos.
    description.insert(description.find("Set Variable"), "Apply Patch | RESULT\nTerminate Install\n");
    WriteWholeFile(scratch + "scanning.setup", description);
    // Two files are replaced: a program that shows by its exit code 7 that the patch has arrived,
    // and a library that is mere text and can't be registered.
    WriteWholeFile(scratch + "new/sample_scanner", "#!/bin/sh\nexit 7\n");
    WriteWholeFile(scratch + "new/wkfiles.dll", "no library");
    // Folders are searched in their order, so "new" has to come first for its two files to win
    // over the build's.
    const std::string folders =
        scratch + "new " + build + "product/files " + source + "/installer/builder " + source;
    ASSERT_EQ(std::system((build + "builder/build_setup --patch " + setupFile + " " + scratch +
                           "scanning.setup " + scratch + "patch " + folders)
                              .c_str()),
              0);
    ASSERT_EQ(Start(setupFile, "/s 'TARGETDIR=" + folder + "'"), 0);
    EXPECT_EQ(Start(scratch + "patch", "/s"), 0);
    EXPECT_EQ(Start(folder + "sample_scanner", ""), 7);
    // The patch itself went through, but an ordinary run afterwards trips over the broken library.
    // The removal below must work even then.
    EXPECT_EQ(Start(InstalledSetup(), "/s"), 1) << "a library that can't be registered";
    EXPECT_EQ(Start(InstalledSetup(), "/s REMOVE=TRUE MODIFY=FALSE"), 0);
    EXPECT_FALSE(FileExists(folder + "sample_scanner"));
}

TEST(Product, SaysWhichLibrariesLackAndWhenItIsDamaged) {
    const std::string root = RootFolder();
    const auto write = [&](const std::string& name, const std::string& content) {
        WriteWholeFile(root + name, content);
        std::filesystem::permissions(root + name, std::filesystem::perms::owner_all);
    };
    write("/bin/ldconfig", "#!/bin/sh\n/sbin/ldconfig -p | grep -v libtiff.so\n");
    // The first million bytes contain the whole front but only a part of the archive.
    write("/half-setup", ReadWholeFile(setupFile).value().substr(0, 1'000'000));
    // Expects the command to fail and returns what it wrote to the error output. Variables can
    // stand in front of the command, since a shell runs it.
    const auto said = [&](const std::string& command) {
        EXPECT_NE(std::system((command + " /s 2> " + root + "/said").c_str()), 0);
        return ReadWholeFile(root + "/said").value_or("");
    };
    EXPECT_THAT(said("PATH=" + root + "/bin:$PATH " + setupFile), HasSubstr("sudo apt install libtiff6\n"));
    EXPECT_THAT(
        said("TMPDIR=" + root + " " + root + "/half-setup"),
        HasSubstr("The setup can't be unpacked. Please get it again, or make room in " + root + ".\n"));
    write("/lost/readlink", "#!/bin/sh\nexit 1\n");  // stands for a computer without a usable folder
    // The variable "folder" comes from the user's environment here. The setup must not take it for
    // its own temporary folder and remove it, which the check for ldconfig below would reveal.
    EXPECT_THAT(said("folder=" + root + "/bin PATH=" + root + "/lost:$PATH " + setupFile),
                HasSubstr("TMPDIR"));
    EXPECT_TRUE(std::filesystem::exists(root + "/bin/ldconfig")) << "is the user's own";
    if (geteuid() != 0) return;
    // As root, with a folder that everybody may write to, the setup has to unpack elsewhere, so
    // its message must not name this one.
    std::filesystem::permissions(root, std::filesystem::perms::all);
    EXPECT_THAT(said("TMPDIR=" + root + " " + root + "/half-setup"), Not(HasSubstr(root)))
        << "others could change it there";
    std::filesystem::permissions(root, std::filesystem::perms::owner_all);
}

// They are known by their numbers or by their names.
TEST(Product, OpensAllScannersOnUsbToUsers) {
    const std::string source = std::getenv("SCANNING_SOURCE");
    const std::string rules =
        ToLower(ReadWholeFile(source + "/installer/product/70-document-scanning.rules").value());
    // Each match of `known` in the source fills $1 and $2 in `rule`, and the result is itself a
    // pattern to be found in the rules. Both sides are in lower case. A source with {0xF123,
    // 0x0456} asks for a vendor with "f123" and, right behind it, a product with "0456". The dots
    // in `rule` match the braces of the rules' attributes.
    const auto expect = [&](const std::string& file, const char* known, const std::string& rule) {
        const std::string text = ReadWholeFile(source + file).value();
        const std::regex pattern(known);
        const std::sregex_iterator begin(text.begin(), text.end(), pattern), end;
        // If the source were written differently, nothing would match and the loop would pass
        // without a single check.
        EXPECT_NE(begin, end) << file;
        for (auto scanner = begin; scanner != end; ++scanner)
            EXPECT_THAT(rules, ContainsRegex(ToLower(scanner->format(rule)))) << file;
    };
    // Stops at a quote, so a match stays within one value, which may list several numbers.
    const std::string anything = "[^\"]*";
    for (const char* const engine : {"tenrec", "dormouse"})
        expect(std::string("/engines/") + engine + "/device_open.cpp", "\\{0x(F...), 0x(....)\\}",
               "vendor.==\"" + anything + "$1" + anything + "\", attr.idproduct.==\"" + anything + "$2");
    // The first word of the name is dropped and the rest must stand between two asterisks; [*]
    // means the character itself.
    expect("/platform/scsi/usb_unit.cpp", "\\{\"\\w+ ([^\"]+)\", (true|false)\\}",
           "product.==\"" + anything + "[*]$1[*]");
}

TEST(Product, HasAllMessagesInGerman) {
    const std::string source = std::getenv("SCANNING_SOURCE");
    const Messages english;
    Messages german;
    german.LoadLanguageFile(source + "/installer/product/messages/German.txt");
    for (int line = Messages::blockLines + 1; line < english.Count(); ++line) {
        const auto message = static_cast<Message>(line);
        const std::string &text = german[message], &original = english[message];
        // A text equal to the English one counts as untranslated.
        EXPECT_THAT(text, Not(AnyOf("", original)));
        // Either both texts have the place for the value or neither has, or the value would be
        // lost in one language.
        EXPECT_EQ(text.find("%1") == text.npos, original.find("%1") == original.npos) << text;
    }
}

// Chooses the language, goes through the pages with the buttons that lead on, and notes their titles.
struct Clicker {
    explicit Clicker(const char* language, bool removes = true) {
        // The handler writes to this object's steps and waysBack, so the Clicker has to stay where
        // it is while dialogs are shown. `language` is kept as a pointer and must live as long.
        user.onEveryDialog([=, this](HWND page) {
            // The -1 searches the list from its start. Pages without this list ignore the message.
            SendDlgItemMessage(page, LANGUAGE_LIST, CB_SELECTSTRING, static_cast<WPARAM>(-1),
                               reinterpret_cast<LPARAM>(language));
            const char* const pictures = std::getenv("WIZARD_PICTURES");  // a folder, for who wants to look
            // Shared by all Clickers, so pictures of later runs don't overwrite earlier ones.
            static int number = 10;
            const std::string name = language + std::to_string(number++) + ".png";
            if (pictures) SaveWindowPicture(page, pictures + ("/" + name));
            for (HWND control = GetWindow(page, GW_CHILD); control;
                 control = GetWindow(control, GW_HWNDNEXT)) {
                const std::string text = TextOf(control);
                if (removes && (text == "Re&move" || text == "&Entfernen")) ClickControl(control);
                if ((text == "&Back" || text == "&Zurück") && IsWindowEnabled(control)) ++waysBack;
            }
            if (const HWND next = GetDlgItem(page, IDOK)) {
                // The text is noted before the click, which may already lead to another page.
                steps.push_back(TextOf(next));
                ClickControl(next);
            }
        });
    }
    static std::string TextOf(HWND window) {
        char text[200] = {};
        GetWindowText(window, text, sizeof text);
        return text;
    }
    // On the next page that has no keys to press yet; the button may have any of these texts.
    void presses(const std::vector<UINT>& keys, const Texts& buttons) {
        user.onDialog([=](HWND page) {
            // The keys come before the buttons and go to whichever control has the focus at that
            // moment.
            for (const UINT key : keys) PressKey(GetFocus(), key);
            for (const std::string& button : buttons) {
                // Takes the first control with exactly this text. Buttons that the page lacks are
                // passed over, which lets a caller list the names in both languages.
                HWND control = GetWindow(page, GW_CHILD);
                while (control && TextOf(control) != button) control = GetWindow(control, GW_HWNDNEXT);
                if (control) ClickControl(control);
            }
        });
    }
    ModalScript user;
    std::vector<std::string> steps;
    int waysBack = 0;
};

TEST(Product, IsInstalledAndRemovedPageByPage) {
    const std::string file = ReadWholeFile(setupFile).value();
    // 1F 8B are the first bytes of gzip data, so the archive starts where they first appear.
    WriteWholeFile("C:\\setup.tgz", file.substr(file.find("\x1F\x8B")));  // behind its front
    ASSERT_EQ(ExtractSetupArchive({.archive = "C:\\setup.tgz", .folder = "C:\\media"}), "");
    // This run stays in the test's process, so the home that Start sets for its programs must be
    // set here, before the install root is asked for.
    setenv("HOME", RootFolder().c_str(), 1);
    const std::string installed = GetDefaultInstallRoot() + "Document Scanning\\capture";
    struct Titles {
        const char *language, *next, *install, *finish;
    };
    for (const auto& [language, next, install, finish] :
         {Titles{"English", "&Next", "&Install", "&Finish"},
          Titles{"Deutsch", "&Weiter", "&Installieren", "&Fertigstellen"}}) {
        Clicker installs(language);
        EXPECT_EQ(RunSetup("C:\\media\\setup", {"RUNAPP=FALSE"}), 0);
        // "&OK" belongs to the page that asks for the language, so it is the same in both rounds.
        EXPECT_THAT(installs.steps, ElementsAre("&OK", next, next, next, install, finish));
        EXPECT_EQ(installs.waysBack, 3);
        EXPECT_TRUE(FileExists(installed));

        // The same setup now finds the product installed: it no longer asks for the language and
        // offers changes. With `removes` false the Clicker leaves the removal button alone.
        Clicker changes(language, false);
        EXPECT_EQ(RunSetup("C:\\media\\setup", {"RUNAPP=FALSE"}), 0);
        EXPECT_THAT(changes.steps, ElementsAre(next, next, install, finish));
        EXPECT_EQ(changes.waysBack, 2) << "from the components to what else could be done";

        Clicker repairs(language, false);
        // The three calls each serve one page: go on, untick a component and go back, then choose
        // the repair and go on. Those pages aren't noted in steps, so only the last button appears
        // there.
        repairs.presses({}, {next});
        repairs.presses({VK_DOWN, VK_SPACE}, {"&Back", "&Zurück"});
        repairs.presses({}, {"&Repair", "&Reparieren", next});
        EXPECT_EQ(RunSetup("C:\\media\\setup", {"RUNAPP=FALSE"}), 0);
        EXPECT_THAT(repairs.steps, ElementsAre(finish));
        // The component was unticked before going back, and a repair must not act on that.
        EXPECT_TRUE(FileExists(FolderOf(installed) + "curlew.qxn")) << "unticked, but not to be changed";

        Clicker removes(language);
        EXPECT_EQ(RunSetup("C:\\media\\setup", {}), 0);
        EXPECT_THAT(removes.steps, ElementsAre(next, finish));
        EXPECT_FALSE(FileExists(installed));
    }
}

}  // namespace
