// Scripts run from their check to their end, seen by what they leave in files, registry and log.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "installer/run/testing.h"
#include "installer/script/appended_data.h"
#include "installer/script/feature_selections.h"
#include "installer/script/kept_setup.h"
#include "installer/script/texts.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"

namespace installer::testing {

using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::StartsWith;

constexpr const char* uninstall = "SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\Beispiel";

// Installed, found again for a change, and removed.
TEST(InstallScript, ProductComesAndGoes) {
    const std::vector<Line> script{
        {"Define Component", {"Größe\\中文", "TRUE", "text"}},
        {"Get Component State", {"größe\\中文", "CHOSEN"}},
        {"Write Registry", {"2", "FALSE", "$TITLE$\\\\key", "Name", "$CHOSEN$$NEWLINE$$UNICODE$"}},
        {"Write Registry", {"2", "FALSE", "off", "off", "off"}, "C"},
        {"Apply Changes", {"progress", "OUTCOME", "$REMOVE$", "FALSE"}},
    };
    TestSetup install;
    install.setup.variables = {{"ALLUSERS", "FALSE"}, {"UNICODE", "日本"}};
    install.product.commandHeaders = {{"0000AAAA", "2"}, {"0000BBBB", "3"}};
    ASSERT_EQ(install.Execute(script), 0) << install.Log();
    EXPECT_EQ(install.Value("OUTCOME"), "COMPLETE");
    const Pairs expected{{"A0000AAAA", "TRUE"},
                         {"A0000BBBB", "FALSE"},
                         {"P0000AAAA_1", "Beispiel\\key"},
                         {"P0000AAAA_2", "Name"},
                         {"P0000AAAA_3", "TRUE$NEWLINE$日本"},
                         {"MSINTEMP", "C:\\temp\\"}};
    EXPECT_EQ(install.packages.runs.at(0).properties, expected);

    const std::string cache = KeptSetup(*install.engine).Folder();
    EXPECT_EQ(ReadRegistryText(HKEY_CURRENT_USER, uninstall, "UninstallString"),
              "\"" + cache + "setup.exe\" REMOVE=TRUE MODIFY=FALSE");
    EXPECT_EQ(ReadWholeFile(cache + "setup.exe"), "program");

    TestSetup change;
    change.setup.program = cache + "setup.exe";
    change.setup.variables = {{"REMOVE", "TRUE"}};
    change.product.commandHeaders = install.product.commandHeaders;
    change.packages.state = productInstalled;
    ASSERT_EQ(change.Execute(script), 0);
    EXPECT_EQ(change.Value("MAINTENANCE"), "TRUE");
    EXPECT_TRUE(change.packages.runs.at(0).remove);
    EXPECT_FALSE(FolderExists(cache));
    EXPECT_EQ(ReadRegistryText(HKEY_CURRENT_USER, uninstall, "UninstallString"), std::nullopt);
}

// With another title, for other users, and without a component.
TEST(InstallScript, NewVersionTakesThePlaceOfTheOld) {
    const Line apply{"Apply Changes", {"progress", "OUTCOME"}};
    const std::string oldTitle = "Scan/Copy? 1";
    TestSetup old;
    old.setup.variables = {{"ALLUSERS", "TRUE"}, {"TITLE", oldTitle}};
    old.Execute({{"Define Component", {"Gone", "TRUE"}}, {"Define Component", {"Kept", "FALSE"}}, apply});
    const std::string oldCache = KeptSetup(*old.engine).Folder();
    ASSERT_TRUE(ReadRegistryText(HKEY_LOCAL_MACHINE, (uninstallKey + oldTitle).c_str(), "DisplayName"));

    TestSetup upgrade;
    upgrade.product.revision = "{6E0F7A55-2222-4D53-9E63-5C1B0A7D1E22}";
    upgrade.product.compilerVariables = {{"LOADOLDDATA", "TRUE"}};
    upgrade.packages.state = productInstalled;
    upgrade.packages.isSameVersion = false;
    upgrade.setup.variables = {{"ALLUSERS", "FALSE"}, {"TARGETDIR", "D:\\Scans\\"}};
    upgrade.Execute({{"Define Component", {"Kept", "TRUE"}}, apply});
    EXPECT_FALSE(FolderExists(oldCache));
    EXPECT_FALSE(ReadRegistryText(HKEY_LOCAL_MACHINE, (uninstallKey + oldTitle).c_str(), "DisplayName"));
    const Components& components = upgrade.engine->components;
    ASSERT_EQ(components.TreeComponents().size(), 1u);
    EXPECT_EQ(components.All()[components.TreeComponents()[0]].name, "Kept");
    EXPECT_FALSE(components.IsComponentSelected("Kept"));

    ASSERT_TRUE(DeleteFile(KeptSetup(*upgrade.engine).File(".dat").c_str()));
    TestSetup repair;
    repair.product = upgrade.product;
    repair.packages.state = productInstalled;
    repair.Execute({{"Apply Changes", {"progress", "OUTCOME", "TRUE"}}});
    EXPECT_EQ(repair.Value("TARGETDIR") + repair.Value("ALLUSERS"), "D:\\Scans\\FALSE");
}

// Neither a run for other users that came to nothing nor a cancelled change says what is installed.
TEST(InstallScript, BrokenOffRunsDontCountAsInstalled) {
    const Line mark{"Set Variable", {"WHO$VEXO$VEXO$TRUE", "anna"}},
        component{"Define Component", {"A", "TRUE"}};
    TestSetup cancelled;
    cancelled.setup.variables = {{"ALLUSERS", "TRUE"}, {"TARGETDIR", "C:\\Wrong"}};
    cancelled.Execute({mark, component});

    TestSetup install;
    install.setup.variables = {{"ALLUSERS", "FALSE"}, {"TARGETDIR", "C:\\Right"}};
    install.Execute({mark, component, {"Apply Changes", {"progress", "OUTCOME"}}});

    for (int run = 0; run < 2; ++run) {
        TestSetup change;
        change.packages.state = productInstalled;
        change.Execute({mark,
                        component,
                        {"Get Component State", {"A", "WAS"}},
                        {"Set Component State", {"A", "FALSE"}}});
        EXPECT_EQ(change.Value("TARGETDIR") + change.Value("ALLUSERS") + change.Value("WAS"),
                  "C:\\Right\\FALSETRUE");
    }
    TestSetup removal;
    removal.packages.state = productInstalled;
    removal.Execute({{"Apply Changes", {"progress", "OUTCOME", "TRUE"}}});
    EXPECT_THAT(FindAllFiles(AddBackslash(GetAppDataFolder(true)) + "*.dat", true, false),
                ::testing::IsEmpty());
}

// Each branch ends with an exit code of its own.
TEST(InstallScript, BranchesLoopsAndLabels) {
    const auto end = [](const char* code) { return Line{"Terminate with Exit Code", {code}}; };
    const std::vector<Line> script{
        {"Get Component State", {"", "X"}},  // declares them; the command line's values stay
        {"Get Component State", {"", "TWO"}},
        {"If", {"X", "=", "1"}},
        end("1"),
        {"Else If", {"$X$", "=", "$TWO$"}},
        {"If", {"X", "<>", "2"}},
        end("99"),
        {"Else"},
        end("2"),
        {"End"},
        {"End", {}, "C"},
        {"Else If", {"X", ">=", "7"}},  // as numbers
        {"GoTo Label", {"last"}},
        {"Else"},
        end("3"),
        {"End"},
        end("98"),
        {"Label", {"LAST"}, "C"},
        end("$X$"),
    };
    for (const auto& [value, code] : {std::pair("1", 1), {"2", 2}, {"3", 3}, {"10", 10}}) {
        TestSetup run;
        run.setup.variables = {{"X", value}, {"TWO", "2"}};
        EXPECT_EQ(run.Execute(script), code) << run.Log();
    }
}

TEST(InstallScript, FaultyScriptIsRefusedWithAllItsFaults) {
    TestSetup run;
    EXPECT_EQ(run.Execute({{"Label", {"start"}},
                           {"Label", {"START"}},
                           {"GoTo Label", {"nowhere"}},
                           {"If", {"MISSING", "=", "1"}},
                           {"If", {"", "=", "1"}, "C"},
                           {"Install Files", {"a", "b", ""}},
                           {"Wizard Loop"},
                           {"MessageBox", {"a", "b", "0", "0"}},
                           {"End"},
                           {"Web Media Block", {"a?b", "http://x"}},
                           {"Get Component State", {"X", "LATE"}}}),
              exitCodeFaultyScript);
    const std::string log = run.Log();
    for (const char* fault :
         {"Statement 2 \"Label\": LABEL re-defined: START",
          "Statement 3 \"GoTo Label\": LABEL undefined: nowhere",
          "Statement 4 \"If\": Variable not defined: MISSING",
          "Statement 6 \"Install Files\": A target folder must",
          "Statement 8 \"MessageBox\": Statements other than DISPLAY DIALOG",
          "Statement 10 \"Web Media Block\": Web Media Block name", "Script: Insufficient END statements"}) {
        EXPECT_THAT(log, HasSubstr(fault));
    }
    EXPECT_TRUE(run.packages.runs.empty());

    EXPECT_EQ(run.Execute({{"End"}, {"If", {"SILENT", "=", "FALSE"}}, {"Comment"}}), exitCodeFaultyScript);
    EXPECT_THAT(run.Log(), HasSubstr("Script: Too many END statements"));
}

// What a machine can't do is told, and the script goes on; what a script can't survive ends it.
TEST(InstallScript, FailuresAreToldWithTheirLine) {
    TestSetup run;
    run.packages.outcome = PackageOutcome::Failed;
    run.packages.lastError = "Größe fehlt";
    const std::vector<std::pair<Line, const char*>> cases{
        {{"Register Assembly", {"C:\\a.dll"}}, "This computer has no \"regasm.exe\"."},
        {{"Apply Changes", {"", "OUTCOME"}}, "Größe fehlt"},
        {{"Extract 7Zip Archive", {"C:\\a.7z", "C:\\b", "OUTCOME"}}, "General failure opening archive"},
        {{"Run Light Mode Setup", {"C:\\none.dat"}}, "\"C:\\none.dat\" can't be made a setup program."},
        {{"Create Share", {"x", "C:\\no\\$UP$"}},
         "\"C:\\no\\..\\x\" would lead out of the folder that the script means."},
        {{"Set Access Control", {"C:\\none"}}, "The rights to \"C:\\none\" can't be changed."},
    };
    run.setup.variables = {{"UP", "..\\x"}};
    for (const auto& [line, reason] : cases) {
        EXPECT_EQ(run.Execute({{"Comment"}, line, {"Terminate with Exit Code", {"5"}}}), 5);
        EXPECT_THAT(run.Value("LASTERROR"), StartsWith(reason));
        EXPECT_THAT(run.Log(), HasSubstr("Statement 2 \"" + line.name + "\" failed: " + reason));
    }
    const Line remove{"Apply Changes", {"", "OUTCOME", "TRUE"}};
    EXPECT_EQ(run.Execute({remove, {"Terminate Install"}}), 1);
    EXPECT_EQ(run.Execute({{"Apply Patch", {"OUTCOME"}}}), 1);
    run.packages.outcome = PackageOutcome::Completed;
    EXPECT_EQ(run.Execute({remove}), 0);
    EXPECT_THROW(run.Execute({{"Terminate with Exit Code", {"12abc"}}}), ScriptError);
    EXPECT_THAT(run.Log(), HasSubstr(": '12abc' is not a valid integer value"));
    EXPECT_THAT(run.Log(), HasSubstr("</ExitScript>"));
}

TEST(InstallScript, StopRequestEndsLongWork) {
    struct Endless : Media {
        std::string ExtractArchive(const ArchiveJob&, std::stop_token stop) override {
            while (!stop.stop_requested()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
            return "stopped";
        }
    } media;
    TestSetup run;
    run.media = &media;
    std::jthread user([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        run.progress.SetCancelFlag(true);
    });
    EXPECT_EQ(run.Execute({{"Extract 7Zip Archive", {"a", "b", "OUTCOME"}},
                           {"If", {"ABORT", "=", "TRUE"}},
                           {"Terminate with Exit Code", {"7"}},
                           {"End"}}),
              7);
    EXPECT_EQ(run.Value("OUTCOME"), "stopped");

    int statements = 0;
    run.Execute({{"Label", {"a"}}, {"GoTo Label", {"a"}}}, [&](int) { return ++statements < 100; });
    EXPECT_EQ(statements, 100);
}

TEST(InstallScript, WizardGoesForthAndBack) {
    TestSetup run;
    run.setup.silent = false;
    run.wizard.answers = {
        {PageNext, "", 0}, {PageBack, "", 0}, {PageNext, "", 0}, {PageButton, "Details", 0}};
    const std::vector<Line> script{{"Comment"},
                                   {"Wizard Loop"},
                                   {"Display Dialog", {"Skipped", "", "TRUE", "SILENT", "", "FALSE"}},
                                   {"Display Dialog", {"First"}},
                                   {"Comment"},
                                   {"Display Dialog", {"Second", "ANSWER"}},
                                   {"End"},
                                   {"Display Dialog", {"Progress", "KEPT", "FALSE"}},
                                   {"MessageBox", {"$TITLE$", "Weiter?", "1", "4", "BUTTON"}}};
    run.wizard.button = 6;
    EXPECT_EQ(run.Execute(script), 0) << run.Log();
    EXPECT_THAT(run.wizard.calls,
                ElementsAre("build 3", "show 3", "build 5", "show 5", "build 3", "show 3", "build 5",
                            "show 5", "build 7", "keep 7", "Beispiel: Weiter? 36"));
    EXPECT_EQ(run.Value("ANSWER"), "DETAILS");
    EXPECT_EQ(run.Value("KEPT"), "NOTMODAL");
    EXPECT_EQ(run.Value("BUTTON"), "YES");
    EXPECT_EQ(run.Value("WINDOWHANDLE"), "77");
}

TEST(InstallScript, WebMediaComeOnceAndAreAskedFor) {
    struct Web : Media {
        bool DownloadWebMedia(const WebMediaJob& job, std::stop_token) override {
            addresses.push_back(job.addresses.at(0));
            return addresses.size() > 1;
        }
        ExtractResult ExtractWebMedia(const WebMediaJob& job, std::stop_token) override {
            WriteWholeFile(job.folder + "extras\\file", job.password);
            return ExtractResult::Done;
        }
        Texts addresses;
    } media;
    TestSetup run;
    run.media = &media;
    run.setup.silent = false;
    run.wizard.retries = 1;
    run.product.mediaMode = 2;
    run.product.webMediaPasswords = {{"offline", "secret"}};
    const std::vector<Line> script{{"Web Media Block", {"extras", "http://one$NEWLINE$http://two"}},
                                   {"Hide Dialog", {}, "", "extras\\"},
                                   {"Hide Dialog", {}, "", "extras\\"}};
    EXPECT_EQ(run.Execute(script), 0) << run.Log();
    EXPECT_THAT(media.addresses, ElementsAre("http://one", "http://one"));
    EXPECT_EQ(ReadWholeFile(run.Value("DATADIR") + "extras\\file"), "secret");

    media.addresses.clear();
    run.wizard.retries = 0;
    RemoveFolderTree(run.Value("DATADIR"));
    EXPECT_THROW(run.Execute(script), ScriptError);
    EXPECT_THAT(run.Log(),
                HasSubstr("Statement 2 \"Hide Dialog\" failed: Unable to download installation data"));
}

// Choices and marked variables are there again at the next run.
TEST(InstallScript, SelectionsAreKept) {
    TestSetup first;
    first.setup.variables = {{"KEPT", "zwei\r\nZeilen"}};
    first.Execute({{"Define Component", {"A", "TRUE"}}, {"Set Component State", {"A", "FALSE"}}});
    first.engine->variables.Persist("KEPT");
    first.engine->platform = "x64";
    ASSERT_TRUE(SaveFeatureSelections(*first.engine, "C:\\choice.dat", false, false));

    TestSetup second;
    second.Execute({{"Define Component", {"A", "TRUE"}},
                    {"Define Component", {"B", "TRUE"}},
                    {"Load Feature Selections", {"C:\\choice.dat"}},
                    {"Get Component State", {"A", "A"}},
                    {"Get Component State", {"B", "B"}}});
    EXPECT_EQ(second.Value("A") + second.Value("B"), "FALSETRUE");
    EXPECT_EQ(second.Value("KEPT"), "zwei\r\nZeilen");
    EXPECT_EQ(second.engine->platform, "x64");
    EXPECT_FALSE(KeptSetup(*second.engine).File(".dat").empty());
    EXPECT_TRUE(FileExists(KeptSetup(*second.engine).File(".dat")));
}

// Three files side by side hold the translations: keys, texts as authored, texts in the language.
TEST(InstallScript, SpeaksTheChosenLanguage) {
    const std::tuple<const char*, const char*, const char*> texts[] = {
        {"{statement-1}", "Program", "Programm"},
        {"{statement-1}", "The program", "Das Programm"},
        {"{statement-2}", "Hello $TITLE$", "Grüße von #WHO# an $TITLE$"},
        {"{statement-3}", "Old", "Alt"},
        {"GLOSSEN$SHARED$GLOSSEN", "Bye", "Tschüs"},
    };
    TestSetup run;
    Texts keys, authored, translated;
    for (const auto& [key, text, translation] : texts) {
        keys.emplace_back(key);
        authored.emplace_back(text);
        translated.emplace_back(translation);
    }
    WriteWholeFile(run.setup.supportFolder + "Beispiel.mtx", "");
    WriteWholeFile(run.setup.supportFolder + "translations.Map", JoinLines(keys));
    WriteWholeFile(run.setup.supportFolder + "translations.Original", JoinLines(authored));
    WriteWholeFile(run.setup.supportFolder + "translations.German", JoinLines(translated));
    run.product.revision = "{translated}";  // without choices of earlier runs
    run.product.defaultLanguage = "German";
    run.product.componentSizes = {{"Program", "100"}};

    const std::tuple<const char*, const char*, const char*> modes[] = {
        {"", "Grüße von uns an Beispiel, Alt, Tschüs", "Programm"},
        {"NEWONLY", "Grüße von uns an Beispiel, New, Tschüs", "Programm"},  // but what was authored anew
        {"VARSONLY", "Hello Beispiel, New, Tschüs", "Program"},
    };
    for (const auto& [mode, expected, title] : modes) {
        run.product.compilerVariables = {{"LOCMODE", mode}, {"WHO", "uns"}};
        run.Execute({{"Define Component", {"Program", "TRUE", "The program"}},
                     {"Set Variable", {"GREETING", "Hello $TITLE$"}},
                     {"Set Variable", {"CHANGED", "New"}},
                     {"Localization Variable", {"SHARED", "Bye"}},
                     {"Get Component State", {title, "CHOSEN"}}});
        EXPECT_EQ(run.Value("CHOSEN"), "TRUE") << title;
        EXPECT_EQ(run.Value("GREETING") + ", " + run.Value("CHANGED") + ", " + run.Value("SHARED"), expected);
        const Components& components = run.engine->components;
        EXPECT_EQ(components.All().at(components.IndexOfComponent("Program")).title, title);
        EXPECT_EQ(components.GetComponentSize("Program"), 100);
    }
}

// Those of the setup itself, though its script has no translation.
TEST(InstallScript, MessagesAreInTheUsersLanguage) {
    TestSetup run;
    std::string german;
    for (int line = 1; line <= static_cast<int>(Message::ConnectionBroke); ++line)
        german += "Text " + std::to_string(line) + "\r\n";
    WriteWholeFile(run.setup.supportFolder + "shared.translations.German", german);
    setenv("SCANNING_LANGUAGE", "de_DE", 1);
    run.Execute({{"Comment"}});
    unsetenv("SCANNING_LANGUAGE");
    EXPECT_EQ(run.messages[Message::ConnectionBroke],
              "Text " + std::to_string(static_cast<int>(Message::ConnectionBroke)));
    DeleteFile((run.setup.supportFolder + "shared.translations.German").c_str());
}

// On a German desktop, after a run in German.
TEST(InstallScript, AnswerToTheLanguageQuestionCounts) {
    TestSetup run;
    WriteWholeFile("C:\\german.loc", ReplaceText(Messages().LanguageBlock(), "Error", "Fehler"));
    run.messages.LoadLanguageFile("C:\\german.loc");
    ASSERT_EQ(run.messages[Message::Error], "Fehler");
    for (const char* file : {"Beispiel.mtx", "translations.German", "translations.English"})
        WriteWholeFile(run.setup.supportFolder + file, "");
    run.product.revision = "{asked}";
    run.product.asksLanguage = true;
    run.setup.silent = false;
    run.setup.variables = {{"ALLUSERS", "FALSE"}};
    WriteWholeFile(GetAppDataFolder(false) + "{asked}\\setup.lan", "German\r\n");
    run.wizard.language = "English";
    run.Execute({{"Comment"}});
    EXPECT_THAT(run.wizard.calls, ElementsAre("language? German"));
    EXPECT_EQ(run.Value("LANGUAGE"), "English");
    EXPECT_EQ(run.messages[Message::Error], "Error");
}

TEST(InstallScript, AnotherInstanceHasPlacesOfItsOwn) {
    TestSetup run;
    run.packages.state = productInstalled;
    run.Execute({{"Transform Instance"}});
    EXPECT_NE(run.Value("REVISIONCODE"), run.product.revision);
    EXPECT_EQ(run.Value("ENGINECACHE"), KeptSetup(*run.engine).Folder());
    EXPECT_THAT(run.Value("UNINSTALLLINK"), HasSubstr(run.Value("REVISIONCODE")));
}

TEST(InstallScript, PlugInsChangeVariables) {
    TestSetup run;
    run.product.plugIns = {"installer_plugin"};
    const std::string modules = std::getenv("SCANNING_MODULES");
    const std::string own = modules.substr(modules.rfind(':') + 1) + "/installer_plugin.dll";
    CopyFile(own.c_str(), "C:\\temp\\kze1\\installer_plugin.dll", FALSE);
    EXPECT_EQ(run.Execute({{"installer_plugin", {"klein"}}, {"installer_plugin", {"größer"}}}), 0)
        << run.Log();
    EXPECT_EQ(run.Value("RESULT"), "größer");
    EXPECT_EQ(run.Value("TITLE"), "Beispiel");

    DeleteFile("C:\\temp\\kze1\\installer_plugin.dll");
    EXPECT_THROW(run.Execute({{"installer_plugin", {}}}), ScriptError);
}

// The engine stands in front of the data file only as long as that setup runs.
TEST(InstallScript, DataFileRunsAsSetup) {
    TestSetup run;
    CopyFile("/bin/false", run.setup.program.c_str(), FALSE);
    WriteWholeFile("C:\\my data\\extra.exe", "payload");
    ASSERT_TRUE(AppendToStub(run.setup.program, "C:\\my data\\extra.exe"));
    EXPECT_TRUE(CopyAppendedData("C:\\my data\\extra.exe", "C:\\appended"));
    EXPECT_EQ(ReadWholeFile("C:\\appended"), "payload");
    EXPECT_FALSE(CopyAppendedData(run.setup.program, "C:\\appended"));

    // As if that setup had been killed. It finds the engine's libraries beside it, and a file of that name is
    // there again afterwards.
    CopyFile("/bin/sh", run.setup.program.c_str(), FALSE);
    WriteWholeFile("C:\\media\\libengine.so", "ours");
    WriteWholeFile("C:\\my data\\libengine.so", "theirs");
    const std::string look = "-c \"grep -q ours '" + LinuxPath("C:\\my data\\libengine.so") + "' && exit 7\"";
    run.Execute({{"Run Light Mode Setup", {"C:\\my data\\extra.exe", "CODE", look, "TRUE"}}});
    EXPECT_EQ(run.Value("CODE"), "7");
    EXPECT_EQ(ReadWholeFile("C:\\my data\\extra.exe"), "payload");
    EXPECT_EQ(ReadWholeFile("C:\\my data\\libengine.so"), "theirs");
    EXPECT_EQ(FindAllFiles("C:\\my data\\*.*", true, true).size(), 2u);

    if (geteuid() != 0) return;
    chmod(LinuxPath("C:\\my data").c_str(), 0777);  // root starts nothing that others can change
    run.Execute({{"Run Light Mode Setup", {"C:\\my data\\extra.exe", "CODE", look, "TRUE"}}});
    EXPECT_EQ(run.Value("CODE"), "-1");
}

TEST(InstallScript, RestartContinuesWithQuotedProgram) {
    TestSetup run;
    run.setup.selfExtractor = "C:\\my media\\all.exe";
    run.setup.commandLine = "/s X=1";
    run.setup.variables = {{"ALLUSERS", "FALSE"}};
    run.Execute({{"Reboot and Resume"}, {"Terminate with Exit Code", {"9"}}});
    EXPECT_EQ(run.engine->exitCode, 3010);
    EXPECT_THAT(run.Value("LASTERROR"), HasSubstr("Please restart your computer"));
    EXPECT_EQ(ReadRegistryText(HKEY_CURRENT_USER, runKey, "0F6A2C51"), "\"C:\\my media\\all.exe\" /s X=1");
    run.Execute({});
    EXPECT_EQ(ReadRegistryText(HKEY_CURRENT_USER, runKey, "0F6A2C51"), std::nullopt);
}

}  // namespace installer::testing
