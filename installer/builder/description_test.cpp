// What whoever describes a setup learns of mistakes.
#include "installer/builder/description.h"

#include <gtest/gtest.h>

#include "installer/script/translations.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace installer {

// Small descriptions are written to disk, handed to ReadDescription, and judged by what comes
// back. The tests cover the text of the error for a wrong row, the split of files between the
// package and a web block, and the handling of quotes around the divider. Each test writes the
// files its rows need before it reads the description, for the reader looks them up in the folders
// it is given.
TEST(SetupDescription, WrongRowsAreToldWithTheirLine) {
    const std::string folder = LinuxPath("C:\\described"), file = folder + "/wrong.setup";
    const std::pair<const char*, const char*> cases[] = {
        {"Install File | a.dll", "There is no statement \"Install File\"."},
        {"Install Files", "\"Install Files\" names no files or no component."},
        {"Write Registry | HKEY | text | Software | Name | 1", "The registry has no part \"HKEY\"."},
        {"Install Files | a.dll | Drivers | $TARGETDIR$", "There is no file \"a.dll\"."},
        {"Install Files | README.txt readme.txt | Drivers | $TARGETDIR$",
         "\"readme.txt\" and \"README.txt\" are one name in an installed folder. Please rename one."},
        {"Install Service | | scan | | | scan | | 16", "\"16\" stands where services have no value here."},
        {"Write Registry | HKLM | expand | Software | Name | 1",
         "The registry's values are \"text\" or \"number\", not \"expand\"."},
        {"Set Environment | MY VAR | 1", "\"MY VAR\" is no name for a variable of the environment."},
        {"Parse String | a|b | ; | A | B | first", "mode: \"B\" is no number."},
        {"Display Dialog | Welcome | ANSWER | TRUE", "\"Welcome.dfm\" isn't among the \"Support Files\"."},
        {"Label | here | there", "\"there\" is one value too many: Label | label"},
    };
    for (const auto& [row, fault] : cases) {
        // A remark and an empty line come first and the row is indented, so the expected ":3:"
        // shows that skipped lines count and leading blanks don't matter.
        WriteWholeFile(file, std::string("# Drivers\n\n  ") + row + "\n");
        try {
            ReadDescription(file, {folder});
            // Without this a wrong row that is accepted would pass unnoticed.
            ADD_FAILURE() << row;
        } catch (const std::runtime_error& error) {
            EXPECT_EQ(error.what(), file + ":3: " + fault);
        }
    }
}

TEST(SetupDescription, AWebBlockEndsWithItsBranch) {
    const std::string folder = LinuxPath("C:\\described"), file = folder + "/web.setup";
    // Each file contains its own name, so the contents differ. The package's files are kept by
    // digest, where equal ones could fall together and spoil the counts below.
    for (const char* name : {"extra.txt", "deep.txt", "data.txt"}) WriteWholeFile(folder + "/" + name, name);
    // The inner If and End must not close the block: extra.txt and deep.txt belong to "extras",
    // and data.txt, behind the outer End, to the package.
    WriteWholeFile(file,
                   "Define Component | P | TRUE |\nSet Variable | EXTRA |\n"
                   "Translation | German | german.txt\nLocalization Variable | HELLO | Hello there\n"
                   "If | EXTRA | = | TRUE\nWeb Media Block | extras | http://none\n"
                   "Install Files | extra.txt | P | $TARGETDIR$\nIf | EXTRA | = | TRUE\nEnd\n"
                   "Install Files | deep.txt | P | $TARGETDIR$\nEnd\n"
                   "Install Files | data.txt | P | $TARGETDIR$\n");
    WriteWholeFile(folder + "/german.txt", "Hello there=Hallo da\n");
    const SetupDescription setup = ReadDescription(file, {folder});
    EXPECT_EQ(setup.webMedia.at("extras").size(), 2u);
    EXPECT_EQ(setup.contents.size(), 1u) << "comes with the setup";

    // Translations are loaded from a folder, so the support files are written out first, under the
    // names they have in the setup.
    for (const auto& [name, content] : setup.supportFiles) WriteWholeFile(folder + "/texts/" + name, content);
    Translations german(setup.payload.product.compilerVariables);
    german.Load(folder + "/texts", "German");
    EXPECT_EQ(german.LocalizeText("Hello there", VariableKey("HELLO"), 1), "Hallo da");
}

TEST(SetupDescription, ValuesCanHoldTheDivider) {
    const std::string file = LinuxPath("C:\\described\\right.setup");
    WriteWholeFile(file,
                   "Title | Probe\nParse String | 3.5\" | \"|\" | A | B | 0\n"
                   "Run Program | sh | TRUE | -c \"ls | wc\" | TRUE\n");
    const Payload payload = ReadDescription(file, {}).payload;
    const Script script(payload.lists);
    // The lone quote in 3.5" stays, while the quotes around the divider are taken off: 3.5" and |
    // join to 3.5"|.
    EXPECT_EQ(script.Parameter(0, 1) + script.Parameter(0, 2), "3.5\"|");
    // Title is no statement, so Run Program has index 1, and its values count from 1. Quotes
    // inside a value stay.
    EXPECT_EQ(script.Parameter(1, 3), "-c \"ls | wc\"");
}

}  // namespace installer
