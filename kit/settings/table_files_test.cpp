/*
 * Writes small table files, reads them into a driver of five settings and compares the resulting
 * values. Each test loads a good table first and then a series of damaged ones, and at the end
 * expects the good values to be still there. The helpers turn a thrown error number into false, so
 * that a refused file can be tested like any other result.
 */
#include "kit/settings/table_files.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "kit/settings/test_owner.h"
#include "platform/system/paths.h"

using namespace choice;

namespace {

// clang-format off
const Setting settings[] = {
    {.id = 1387, .name = "GammaData", .choice = Range(0, 65535).Elements(4)},
    {.id = 1371, .name = "GammaDataLength", .choice = One(4)},
    {.id = 1352, .name = "DitherData", .choice = Range(0, 65535)},
    {.id = 1336, .name = "DitherDataWidth", .choice = List({3, 8})},
    {.id = 1304, .name = "DitherDataLength", .choice = List({2, 8})},
};
// clang-format on

struct TableFilesTest : testing::Test {
    // The fixture is built anew for each test, so no values pass from one to the other.
    TestOwner driver{settings};

    std::string Write(const std::string& text) {
        const std::string path = "C:\\table.txt";
        // The temporary stream closes at the end of this statement, so the text is on disk before
        // it is read. Binary mode keeps the line ends as written.
        std::ofstream(LinuxPath(path), std::ios::binary) << text;
        return path;
    }
    std::string Values(const char* name) {
        std::ostringstream values;
        for (int i = 0; i < driver[name].GetCount(); ++i) values << driver[name].GetLong(i) << ' ';
        return values.str();
    }
    bool ReadsGamma(const std::string& text) {
        try {
            ReadGammaFile(Write(text), driver["GammaData"], &driver["GammaDataLength"]);
            return true;
        } catch (int) {
            return false;
        }
    }
    bool ReadsDither(const std::string& text) {
        try {
            ReadDitherFile(Write(text), driver["DitherData"], &driver["DitherDataLength"],
                           &driver["DitherDataWidth"]);
            return true;
        } catch (int) {
            return false;
        }
    }
};

TEST_F(TableFilesTest, Gamma) {
    // 65537 is stored as 1, and the word behind it is ignored.
    EXPECT_TRUE(ReadsGamma("My curve\r\n4 entries\r\n0\r\n85\r\n65537 wraps\r\n255\r\n"));
    EXPECT_EQ(Values("GammaData"), "0 85 1 255 ");
    // Bare line feeds, and no line end after the last entry.
    EXPECT_TRUE(ReadsGamma("My curve\n4\n1\n2\n3\n4")) << "lines of this system";

    // In turn: an empty file, no count, a count of 3 where only 4 is offered, three entries
    // instead of four, a blank before a number, and a negative count.
    for (const char* damaged :
         {"", "Title\r\n", "Title\r\n3\r\n1\r\n2\r\n3\r\n", "Title\r\n4\r\n9\r\n9\r\n9\r\n",
          "Title\r\n4\r\n9\r\n 9\r\n9\r\n9\r\n", "Title\r\n-4\r\n"}) {
        EXPECT_FALSE(ReadsGamma(damaged)) << damaged;
    }
    EXPECT_EQ(Values("GammaData"), "1 2 3 4 ");
    EXPECT_THROW(ReadGammaFile("C:\\missing.qxg", driver["GammaData"], nullptr), int);
}

TEST_F(TableFilesTest, Dither) {
    // Width comes before height: 3 columns in 2 rows. The separators differ on purpose.
    EXPECT_TRUE(ReadsDither("Pattern\r\n3x2\r\n1,2,3\r\n4 5 6\r\n"));
    EXPECT_EQ(Values("DitherData"), "1 2 3 4 5 6 ");
    EXPECT_EQ(driver["DitherDataWidth"].GetLong(), 3);
    EXPECT_EQ(driver["DitherDataLength"].GetLong(), 2);

    // In turn: a width of 2, which isn't offered, a second row that is one number short, a size
    // beyond the limit, and a size of zero.
    for (const char* damaged :
         {"Pattern\r\n2 3\r\n1 2\r\n3 4\r\n5 6\r\n", "Pattern\r\n3 2\r\n1 2 3\r\n4 5\r\n",
          "Pattern\r\n999999 999999\r\n", "Pattern\r\n0 0\r\n"}) {
        EXPECT_FALSE(ReadsDither(damaged)) << damaged;
    }
    EXPECT_EQ(Values("DitherData"), "1 2 3 4 5 6 ");
}

}  // namespace
