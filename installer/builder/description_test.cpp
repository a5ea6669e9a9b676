// What whoever describes a setup learns of mistakes.
#include "installer/builder/description.h"

#include <gtest/gtest.h>

#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace installer {

TEST(SetupDescription, WrongRowsAreToldWithTheirLine) {
    const std::string folder = LinuxPath("C:\\described"), file = folder + "/wrong.setup";
    const std::pair<const char*, const char*> cases[] = {
        {"Install File | a.dll", "There is no statement \"Install File\"."},
        {"Install Files", "\"Install Files\" names no files or no component."},
        {"Write Registry | HKEY | text | Software | Name | 1", "The registry has no part \"HKEY\"."},
        {"Install Files | a.dll | Drivers | $TARGETDIR$", "There is no file \"a.dll\"."},
    };
    for (const auto& [row, fault] : cases) {
        WriteWholeFile(file, std::string("# Drivers\n\n  ") + row + "\n");
        try {
            ReadDescription(file, {folder});
            ADD_FAILURE() << row;
        } catch (const std::runtime_error& error) {
            EXPECT_EQ(error.what(), file + ":3: " + fault);
        }
    }
}

}  // namespace installer
