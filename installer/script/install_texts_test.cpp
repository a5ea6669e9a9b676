// Variables in texts, paths, command lines and conditions, and the texts of the language file.
#include <gtest/gtest.h>

#include <thread>

#include "installer/script/components.h"
#include "installer/script/conditions.h"
#include "installer/script/files.h"
#include "installer/script/messages.h"
#include "installer/script/texts.h"
#include "installer/script/variables.h"
#include "platform/system/files.h"
#include "platform/system/processes.h"

namespace installer {

// Each TEST_F gets a fixture of its own, so no value outlives its test. Messages stands before
// variables because members are built in the order of their declaration and variables is built
// from it.
class VariablesTest : public ::testing::Test {
  protected:
    void Set(std::string_view name, std::string_view value) { variables.SetVariable(name, value, "Test"); }
    Messages messages;
    Variables variables{messages};
};

TEST_F(VariablesTest, ExpandsInAnyCaseUntilNothingChanges) {
    // TargetDir is stored while ROOT doesn't exist yet: names inside a value are looked up when it
    // is expanded, not when it is set.
    Set("TargetDir", "$ROOT$\\Größe 中文");
    Set("ROOT", "C:\\Programme");
    // The dollars before "5" and before UNKNOWN could pass for a pair. After refusing it the
    // search has to go on from the second of them, or the later pairs would shift and $newline$
    // would stay. Unknown names remain as written.
    EXPECT_EQ(variables.ExpandVariables("[$targetdir$] $5 $UNKNOWN$ $newline$"),
              "[C:\\Programme\\Größe 中文] $5 $UNKNOWN$ \r\n");
    // Capitals can be shorter or longer than their small letters.
    EXPECT_EQ(variables.ExpandVariables("Kapı ışık$NewLine$ɐɫı $Root$ açık"),
              "Kapı ışık\r\nɐɫı C:\\Programme açık");
    // Doubled backslashes inside the path shrink to one, but the leading pair of a network path
    // has to stay.
    EXPECT_EQ(variables.NormalizePath("\\\\server\\\\share\\\\x"), "\\\\server\\share\\x");
    Set("", "nothing");
    // A missing variable is answered in two ways: here with a marker, below with a ScriptError.
    // AssignVariable changes what exists and refuses new names, while SetVariable creates them.
    EXPECT_EQ(variables.GetVariableOrMarker("$NONE$"), "$VEXONX$");
    EXPECT_THROW(variables.GetVariableRaw("NONE"), ScriptError);
    EXPECT_THROW(variables.AssignVariable("NONE", "x", "Test"), ScriptError);
    EXPECT_EQ(UnwrapDollarName("$A$"), "A");
    // The text must be exactly one wrapped name; a further dollar inside gives an empty result.
    EXPECT_EQ(UnwrapDollarName("$A$B$"), "");
}

TEST_F(VariablesTest, ValuesThatNameThemselvesComeToAnEnd) {
    Set("SELF", "$SELF$");
    // Each replacement leaves two more references, so this text never settles and has to be cut
    // off by length. The last pass may overshoot the limit, which is why the test allows up to
    // three times longestExpansion. $SELF$ is simpler: replacing it changes nothing, so the
    // expansion ends.
    Set("GROWS", "x$GROWS$$GROWS$");
    EXPECT_EQ(variables.ExpandVariables("$SELF$"), "$SELF$");
    EXPECT_LT(variables.ExpandVariables("$GROWS$").size(), 3 * longestExpansion);
}

TEST_F(VariablesTest, CommandLineValuesStay) {
    Set("PATH", "old");
    // From here on a write under another caller's name is dropped without an exception, and "old"
    // stays. The same call with commandLineCaller still gets through.
    variables.KeepCommandLineValues({"PATH"});
    Set("PATH", "script");
    EXPECT_EQ(variables.GetVariable("PATH"), "old");
    variables.SetVariable("PATH", "given", commandLineCaller);
    EXPECT_EQ(variables.GetVariable("PATH"), "given");
}

// Whatever a value holds, the program gets the arguments that the script has written.
TEST_F(VariablesTest, ValuesStayInTheirArgument) {
    // The values are those that upset quoting. A quote inside could end the argument early, and
    // the last backslash of "a folder\" would escape the closing quote if it weren't doubled. The
    // empty value must still count as an argument, so the line has four words in each round.
    for (const std::string value :
         {"plain", "two words", "x\" /evil \"", "a folder\\", "\\\"", "\"", "a\\\\\"b", ""}) {
        Set("V", value);
        // The second use puts the value right after a backslash of the script's own. With a lone
        // quote as value the word must come back as /in:x\"\y, so that backslash must not merge
        // with the value's escaping.
        const std::string line = variables.ExpandCommandLine("run \"$V$\" /in:\"x\\$V$\\y\" last");
        EXPECT_EQ(SplitCommandLine(line),
                  (std::vector<std::string>{"run", value, "/in:x\\" + value + "\\y", "last"}))
            << line;
    }
    // Outside quotes the value may bring several arguments: /a "b c" becomes two words.
    Set("V", "/a \"b c\"");
    EXPECT_EQ(SplitCommandLine(variables.ExpandCommandLine("run $V$ z")),
              (std::vector<std::string>{"run", "/a", "b c", "z"}));
    // An unpaired quote in an unquoted value must not swallow what follows it; "x y" is still the
    // last word.
    Set("V", "\"");
    EXPECT_EQ(SplitCommandLine(variables.ExpandCommandLine("run $V$ \"x y\"")).back(), "x y");
    // Drive Z: stands for the root of the file system, so this folder reaches the program as
    // /opt/My Scans/. That holds inside the nested single quotes too, whereas the unquoted $NAME$
    // at the end still falls apart into "/in:a" and "b".
    Set("V", "Z:\\opt\\My Scans\\");
    Set("NAME", "a b");
    EXPECT_EQ(SplitCommandLine(variables.ExpandCommandLine(
                  "sh -c \"chmod 700 '$V$bin\\$NAME$'\" --to=\"$V$\" \"$V$x y\" /in:$NAME$")),
              (std::vector<std::string>{"sh", "-c", "chmod 700 '/opt/My Scans/bin/a b'",
                                        "--to=/opt/My Scans/", "/opt/My Scans/x y", "/in:a", "b"}));
}

TEST_F(VariablesTest, PathsReachProgramsAndPeopleAsThisMachineKnowsThem) {
    Set("DIR", "Z:\\opt\\scans\\");
    Set("FILE", "a b.txt");
    // The cases settle where a path begins and ends. A comma followed by another path separates
    // two of them, but in "Smith, John" it belongs to the name. Backslashes turn only in text that
    // begins with a drive: \dev\null and the s/Z:\/x/ expression stay as they are.
    const std::pair<const char*, std::vector<std::string>> cases[] = {
        {R"("--out=$DIR$Scanned Pages\first.tif")", {"--out=/opt/scans/Scanned Pages/first.tif"}},
        {R"(--in=$DIR$a.txt,$DIR$b.txt)", {"--in=/opt/scans/a.txt,/opt/scans/b.txt"}},
        {R"("$DIR$Smith, John\$FILE$")", {"/opt/scans/Smith, John/a b.txt"}},
        {R"("Z:\opt\Smith,$FILE$\x")", {"/opt/Smith,a b.txt/x"}},
        {R"("--path=$DIR$a b;$DIR$c:$DIR$d;Z:\e")", {"--path=/opt/scans/a b;/opt/scans/c:/opt/scans/d;/e"}},
        {R"("Z:\opt\$FILE$" Z:\opt\c,Z:\opt\d)", {"/opt/a b.txt", "/opt/c,/opt/d"}},
        {R"(-c "ls $DIR$x >\dev\null" s/Z:\/x/)", {"-c", R"(ls /opt/scans/x >\dev\null)", "s/Z:\\/x/"}},
        {R"(-I$DIR$inc "ls $DIR$x >$DIR$y")", {"-I/opt/scans/inc", "ls /opt/scans/x >/opt/scans/y"}},
    };
    for (const auto& [text, words] : cases)
        EXPECT_EQ(SplitCommandLine(variables.ExpandCommandLine(text)), words) << text;
    // For people, a folder that stands alone loses its last separator, while one followed by a
    // file name is joined to it. The web address is left as it is.
    EXPECT_EQ(variables.ExpandForUser("In „$DIR$“, and $DIR$a.txt.$NEWLINE$$DIR$$NEWLINE$http://x/y"),
              "In „/opt/scans“, and /opt/scans/a.txt.\r\n/opt/scans\r\nhttp://x/y");
}

TEST_F(VariablesTest, ValuesStayBelowTheScriptsFolder) {
    Set("NAME", "..\\..\\windows\\x");
    Set("BASE", "C:\\a\\..\\b\\");
    // The steps upward come from a value that follows the script's own folder "user", so the path
    // is refused. In the next check the script has written the ".." itself and BASE begins the
    // path, so both are kept.
    EXPECT_THROW(variables.ExpandPath("$BASE$user\\$NAME$.txt"), StatementError);
    EXPECT_EQ(variables.ExpandPath("$BASE$..\\user"), "C:\\a\\..\\b\\..\\user");
    // Each value is a harmless single dot, but two side by side make "..". The check therefore has
    // to look at the joined part of the path, not at each value.
    Set("NAME", ".");
    EXPECT_THROW(variables.ExpandPath("C:\\user\\$NAME$$NAME$\\x"), StatementError);
    // Two dots within a longer name are no step upward.
    Set("NAME", "a..b");
    EXPECT_EQ(variables.ExpandPath("C:\\\\user\\$NAME$"), "C:\\user\\a..b");
}

TEST_F(VariablesTest, ThreadsShareThem) {
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 4; ++thread) {
        threads.emplace_back([this, thread] {
            const std::string own = "OWN" + std::to_string(thread);
            for (int i = 0; i < 500; ++i) {
                Set(own, std::to_string(i));
                // The thread's own variable is set before SHARED refers to it. Whichever thread
                // wrote SHARED last, the name in it exists, so no dollar can be left after the
                // expansion.
                Set("SHARED", "$" + own + "$");
                EXPECT_EQ(variables.GetVariable(own), std::to_string(i));
                EXPECT_EQ(variables.ExpandVariables("$SHARED$").find('$'), std::string::npos);
            }
        });
    }
    // Destroying a jthread joins it, so the checks below run with no writer left. The last round
    // of each thread wrote 499.
    threads.clear();
    const std::string all = variables.GetAllVariables();
    variables.SetAllVariables(all);
    EXPECT_EQ(variables.GetAllVariables(), all);
    EXPECT_EQ(variables.GetVariable("OWN3"), "499");
}

TEST_F(VariablesTest, Conditions) {
    // Pasted in as it is, this value would turn $A$ = "1" into "x" = "x") or ("1" = "1".
    // ExpandVariablesQuoted has to keep it one string, which then differs from "1".
    Set("A", "x\" = \"x\") or (\"1");
    Set("B", "b");
    // Comparison and keywords both heed case: "a" isn't "A", and AND is an error. A doubled quote
    // inside a string stands for one, and an unknown variable makes the whole condition an error.
    const std::pair<const char*, const char*> cases[] = {
        {R"("a" = "a")", "TRUE"},
        {R"("a" = "A")", "FALSE"},
        {R"("b" > "a" and "a" < "b" or "a" = "c")", "TRUE"},
        {R"("a" = "c" and ("a" = "a" or "a" = "a"))", "FALSE"},
        {R"("a" = "a" AND "a" = "a")", "ERROR"},
        {R"(("a" = "a")", "ERROR"},
        {R"("a" = "a") or ("a" = "a")", "ERROR"},
        {R"("say ""a""" = "say ""a""")", "TRUE"},
        {"$B$ = \"b\"", "TRUE"},
        {"$A$ = \"1\"", "FALSE"},
        {"$NONE$ = \"1\"", "ERROR"},
        {"", "ERROR"},
    };
    for (const auto& [condition, expected] : cases) {
        EXPECT_EQ(EvaluateExpression(variables.ExpandVariablesQuoted(condition)), expected) << condition;
    }
    // NAME isn't set in this test: the syntax check needs no values.
    EXPECT_TRUE(ExpressionSyntaxValid("$NAME$ = \"x\""));
    EXPECT_FALSE(ExpressionSyntaxValid("$NAME$ == \"x\""));
    // About a million open brackets must end in an error, not in a recursion that uses up the
    // stack.
    EXPECT_EQ(EvaluateExpression(std::string(1 << 20, '(')), "ERROR");
}

TEST(Texts, ListsInOneText) {
    const Texts entries{"a", "", "two words", "say \"x\"", "p|q", "Ünï"};
    // Quotes go around entries that need them, here the one with a space. The round trip below
    // adds an empty entry, quotes and the separator itself.
    EXPECT_EQ(DelimitedText({"a", "b c"}, '|'), "a|\"b c\"");
    EXPECT_EQ(SplitDelimitedText(DelimitedText(entries, '|'), '|'), entries);
    // Both kinds of line break count, an empty line in the middle is kept, and the break at the
    // end adds no further entry.
    EXPECT_EQ(SplitLines("a\r\n\r\nb\nc\r\n"), (Texts{"a", "", "b", "c"}));
}

TEST(Texts, Sizes) {
    const Messages messages;
    // A unit gives way to the next at 1,024 of the larger one: 1,048,575 is still told in bytes,
    // and one more byte makes 1,024 KB.
    EXPECT_EQ(FormatByteSize(messages, 1048575), "1,048,575 bytes");
    EXPECT_EQ(FormatByteSize(messages, 1048576), "1,024 KB");
    EXPECT_EQ(FormatByteSize(messages, 1073741824), "1,024 MB");
    EXPECT_EQ(FormatByteSize(messages, -123456), "-123,456 bytes");
}

TEST(Texts, LanguageFileGivesTheUsersBlock) {
    const auto block = [](const std::string& word) {
        // All lines of a block hold the same word, so whichever message is read shows which block
        // was loaded.
        Texts lines(115, word);
        return JoinLines(lines);
    };
    // The language is chosen while the file is loaded; the variable is removed right after that,
    // so it can't influence later tests.
    setenv("SCANNING_LANGUAGE", "de_DE", 1);
    WriteWholeFile("C:\\lang.loc", block("first") + "French\r\n" + block("fr") + "German\r\n" +
                                       block("größer") + "Danish\r\n" + block("da"));
    Messages messages;
    messages.LoadLanguageFile("C:\\lang.loc");
    unsetenv("SCANNING_LANGUAGE");
    EXPECT_EQ(messages[Message::Bytes], "größer");
    EXPECT_EQ(GetWizardCaption(messages, "Beispiel", false), "Beispiel - größer");
    EXPECT_EQ(LanguageNameToLCID("korean"), "1042");
    // The low ten bits name the language and the rest the region: 0x0C07 is language 7 in region
    // 3.
    EXPECT_EQ(LCIDToLanguageName(0x0C07), "German");  // as spoken in Austria
}

TEST(Files, TreesAreWalkedDeepFirst) {
    for (const char* file :
         {"C:\\t\\a.txt", "C:\\t\\sub\\b.txt", "C:\\t\\sub\\deep\\c.txt", "C:\\t\\sub\\d.dat"}) {
        WriteWholeFile(file, "x");
    }
    // What is in a folder comes before the folder itself, so a caller may delete in this order.
    // The pattern filters files but not folders: d.dat is missing, "deep" isn't.
    EXPECT_EQ(FindAllFiles("C:\\t\\*.txt", true, true),
              (Texts{"C:\\t\\sub\\deep\\c.txt", "C:\\t\\sub\\deep", "C:\\t\\sub\\b.txt", "C:\\t\\sub",
                     "C:\\t\\a.txt"}));
    EXPECT_EQ(FindAllFiles("C:\\t\\*.txt", false, true), (Texts{"C:\\t\\sub", "C:\\t\\a.txt"}));
    int steps = 0;
    // The callback ends the walk by returning false, here at its third call; what was found until
    // then is still returned.
    EXPECT_EQ(FindAllFiles("C:\\t\\*.txt", true, false, [&](auto&) { return ++steps < 3; }).size(), 1u);

    // The read-only mark must not keep the source tree from being removed after the copy.
    SetFileAttributes("C:\\t\\a.txt", FILE_ATTRIBUTE_READONLY);
    EXPECT_TRUE(CopyFolderTree("C:\\t", "C:\\u", true));
    EXPECT_FALSE(FolderExists("C:\\t"));
    DeleteFolderContents("C:\\u\\", false);
    EXPECT_FALSE(FileExists("C:\\u\\a.txt"));
    EXPECT_TRUE(FileExists("C:\\u\\sub\\deep\\c.txt"));
}

TEST(Files, NamesAndPaths) {
    // An empty path stays empty, since a backslash alone would mean the root.
    EXPECT_EQ(AddBackslash(""), "");
    EXPECT_EQ(RemoveBackslash("a\\\\"), "a\\");
    EXPECT_EQ(FileExtNoDot("C:\\x.y\\a.b.c"), "c");
    EXPECT_EQ(FileExtNoDot("C:\\x.y\\a"), "");
    // Only the part after the last backslash is judged, so the question mark in the folder passes.
    EXPECT_TRUE(IsLegalFileName("C:\\a?b\\c"));
    EXPECT_FALSE(IsLegalFileName("C:\\a\\c?"));
}

TEST(Components, ParentsAndSpace) {
    Components components;
    components.DefineComponent("A", "first", true);
    components.DefineComponent("A\\B", "", true);
    components.DefineComponent("a", "again", false);  // keeps its state
    components.SetComponentSize("A\\b", 100);
    components.spaceCounted = 150;
    EXPECT_TRUE(components.IsComponentSelected("A"));
    EXPECT_EQ(components.GetComponentDescription("A"), "again");
    // 100 needed less 150 already counted: the result may be negative.
    EXPECT_EQ(components.RequiredSpace(), -50);
    components.SetFixed("A\\B", true);
    components.DefineComponent("Ab", "", true);
    // "A\B" is fixed and keeps its state when its parent is switched off. "Ab" merely begins with
    // the same letter and isn't a part of "A", so it stays selected too.
    components.ApplyCheckListToComponents("a", false);
    EXPECT_TRUE(components.IsComponentSelected("Ab"));
    components.DeleteComponent("Ab");
    EXPECT_FALSE(components.IsComponentSelected("A"));
    EXPECT_TRUE(components.IsComponentSelected("A\\B"));
    // Hiding a component hides its parts as well. "Ab" was deleted above, so nothing is left to
    // show.
    components.SetHidden("A", true);
    EXPECT_TRUE(components.TreeComponents().empty());
}

TEST(Components, AreToldWithWhatIsInThem) {
    Components components;
    for (const char* name : {"Engine", "Scanners", "Scanners\\Tessin", "Scanners\\Valdo",
                             "Scanners\\Valdo\\PV-3688", "Scanners\\Valdo\\PV-3699"}) {
        components.DefineComponent(name, "", true);
        components.SetComponentSize(name, 10);
    }
    // Its own 10 and 10 for each of its two parts.
    EXPECT_EQ(components.SizeWithParts("scanners\\valdo"), 30);
    EXPECT_EQ(components.ChosenParts(), (Texts{"Engine", "Scanners"}));
    // A parent is named in place of its parts only while all of them are chosen. Without this one
    // neither "Scanners\Valdo" nor "Scanners" is complete, so the list goes down to the complete
    // ones below.
    components.SetComponentState("Scanners\\Valdo\\PV-3688", false);
    EXPECT_EQ(components.ChosenParts(), (Texts{"Engine", "Scanners\\Tessin", "Scanners\\Valdo\\PV-3699"}));
}

}  // namespace installer
