/*
 * Checks the settings calls on real files: how values are read, what a full buffer gets, what a
 * write leaves alone, and how files fare that are damaged, in other encodings or used by several
 * processes. Most tests write a whole file past the settings calls, then read or change it through
 * them. Some compare the bytes of the file afterwards, since remarks, blank lines and line ends
 * must survive as well.
 */
#include "platform/system/ini.h"

#include <gmock/gmock.h>

#include <fstream>

#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/testing/hammer.h"

namespace {

using testing::ElementsAre;

// Spelled differently in WriteIni and Read, so most tests also check that letter case doesn't
// matter in file names.
constexpr char FILE_NAME[] = "setscan.ini";
// As a fallback it tells a missing key from one with an empty value.
constexpr char MISSING[] = "(missing)";

void WriteIni(const std::string& text) {
    ASSERT_TRUE(WriteWholeFile(WindowsFolder() + "\\SetScan.ini", text));
}

std::string Read(const char* section, const char* key) {
    return ReadIniText(section, key, MISSING, "SETSCAN.INI");
}

TEST(Ini, ReadsWhatPeopleWrite) {
    // Both kinds of line end are mixed, one key has a one-byte letter, and the last line has no
    // end.
    WriteIni(
        "; settings\r\n[Simulate]\r\n"
        "  Kestrel.Firmware =  1.0 b  \n"
        "Quoted=\"  two words \"\n"
        "Single='x'\nHalf=\"x\nEmpty=\nferret =7\nndx_P_Cnt[0].Res=300\n\xB7 x=8\n;Off=1\nEqual=a=b\n"
        "[scanner]\nNumber=-12\nHex=0x1F\nText=none\nMixed=64 KB");
    // "Number" stands in the next section and must not be found from "Simulate"; "Half" has one
    // quote, which is part of the value.
    const struct {
        const char *section, *key, *value;
    } texts[] = {{"SIMULATE", "kestrel.firmware", "1.0 b"},
                 {"Simulate", "Quoted", "  two words "},
                 {"Simulate", "Single", "x"},
                 {"Simulate", "Half", "\"x"},
                 {"Simulate", "Empty", ""},
                 {"Simulate", "ferret", "7"},
                 {"Simulate", "ferret ", "7"},
                 {"Simulate", "ndx_P_Cnt[0].Res", "300"},
                 {"Simulate", "\xB7 X", "8"},
                 {"Simulate", "Off", MISSING},
                 {"Simulate", "Equal", "a=b"},
                 {"Simulate", "Number", MISSING},
                 {"Nobody", "Number", MISSING}};
    for (const auto& row : texts) EXPECT_EQ(Read(row.section, row.key), row.value) << row.key;

    // "Text" has a value without digits and gives 0; the fallback 5 is for the missing key.
    const struct {
        const char* key;
        int value;
    } numbers[] = {{"Number", -12}, {"Hex", 31}, {"Text", 0}, {"Mixed", 64}, {"Missing", 5}};
    for (const auto& row : numbers)
        EXPECT_EQ(static_cast<int>(GetPrivateProfileInt("Scanner", row.key, 5, FILE_NAME)), row.value)
            << row.key;
    EXPECT_EQ(GetPrivateProfileInt("Simulate", "Empty", 5, FILE_NAME), 5u);
}

TEST(Ini, ValuesComeBackAsTheyWere) {
    // Covers both ways of KeptWhole: " " and "'x'" need quotes around them, while a "b" and the
    // empty text are written as they are.
    for (const char* value : {" No. ", "\"A\"", "'x'", "a \"b\"", " ", ""}) {
        ASSERT_TRUE(WriteIniValues("Texts", {{"Imprinter", value}}, FILE_NAME));
        EXPECT_EQ(Read("Texts", "Imprinter"), value);
    }
}

TEST(Ini, TextsAndListsAreCutToTheBuffer) {
    WriteIni("[A]\nfirst=12345\nsecond=2\n[B]\n");
    char buffer[16];
    const auto read = [&](const char* section, const char* key, DWORD size) {
        // Filled up first, so that a closing zero which isn't written shows as '#'.
        std::fill(std::begin(buffer), std::end(buffer), '#');
        const DWORD length = GetPrivateProfileString(section, key, "none  ", buffer, size, FILE_NAME);
        // Takes the whole buffer, not the text up to the first zero, to compare the zeros too.
        return std::pair(length, std::string(buffer, size));
    };
    using namespace std::string_literals;
    // The value just fits, yet 5 is size - 1, the same sign as for a cut one.
    EXPECT_EQ(read("A", "first", 6), std::pair(5u, "12345\0"s));
    EXPECT_EQ(read("A", "first", 4), std::pair(3u, "123\0"s));
    EXPECT_EQ(read("A", "third", 5), std::pair(4u, "none\0"s));
    EXPECT_EQ(read("A", nullptr, 14), std::pair(13u, "first\0second\0\0"s));
    // Nine characters are copied, then the last of them gives way to a zero: "first", "se" and a
    // length of size - 2.
    EXPECT_EQ(read("A", nullptr, 10), std::pair(8u, "first\0se\0\0"s));
    EXPECT_EQ(read(nullptr, nullptr, 5), std::pair(4u, "A\0B\0\0"s));
    // A section that isn't there gives an empty list, still with two zeros.
    EXPECT_EQ(read("None", nullptr, 2), std::pair(0u, "\0\0"s));
}

TEST(Ini, WritingKeepsEverythingElse) {
    // The last line has no end, so the write of "Y" has to close it first.
    WriteIni("; mine\n[Scanner]\nB=1\n; why\nA=2\n\n[Last]\nX=1");
    WritePrivateProfileString("SCANNER", "b", "3", FILE_NAME);
    // The line break would begin a section of its own; the value ends before it.
    WritePrivateProfileString("Scanner", "New", "4\r\n[Evil]", FILE_NAME);
    WritePrivateProfileString("Last", "Y", "5", FILE_NAME);
    // The remark above "A" stays, and "New", which was put behind "A", moves up to it.
    WritePrivateProfileString("Scanner", "A", nullptr, FILE_NAME);
    WritePrivateProfileString("Made", "Z", "6", FILE_NAME);
    EXPECT_EQ(ReadWholeFile(WindowsFolder() + "\\setscan.ini"),
              "; mine\n[Scanner]\nb=3\r\n; why\nNew=4\r\n\n[Last]\nX=1\r\nY=5\r\n[Made]\r\nZ=6\r\n");
    // "X" and "Y" go with their section, but not the section that follows.
    WritePrivateProfileString("Last", nullptr, nullptr, FILE_NAME);
    EXPECT_THAT(ReadIniSections(FILE_NAME), ElementsAre("Scanner", "Made"));
}

TEST(Ini, FilesCanBeProtectedAndGoWithTheirFolder) {
    const char* const file = "C:\\share\\list.ini";
    EXPECT_TRUE(WritePrivateProfileString("A", "x", "1", file));
    SetFileAttributes(file, FILE_ATTRIBUTE_READONLY);
    // The write must fail and leave the old value, which the next line reads.
    EXPECT_FALSE(WritePrivateProfileString("A", "x", "2", file));
    EXPECT_EQ(ReadIniText("A", "x", "", file), "1");
    // Windows doesn't delete read-only files, so the attribute has to go first.
    SetFileAttributes(file, FILE_ATTRIBUTE_NORMAL);
    EXPECT_TRUE(DeleteFile(file));
    // Works on empty folders only, so writing may leave nothing else behind in there.
    EXPECT_TRUE(RemoveDirectory("C:\\share"));
}

TEST(Ini, DamagedFileIsKeptAndNamed) {
    // The zeros are added as a string with a length, as a literal would end at the first.
    const std::string damaged = "[Scanner]\r\nA=1\r\n" + std::string(100, '\0');
    WriteIni(damaged);
    testing::internal::CaptureStderr();
    WritePrivateProfileString("Scanner", "B", "2", FILE_NAME);
    const std::string kept = WindowsFolder() + "\\setscan.ini.damaged-1";
    // The message names the file as it is spelled on the disk, not as the caller wrote it.
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("SetScan.ini.damaged-1"));
    EXPECT_EQ(ReadWholeFile(kept), damaged);
    // The zeros are gone and all sound lines are still there, with the new key behind them.
    EXPECT_EQ(ReadWholeFile(WindowsFolder() + "\\setscan.ini"), "[Scanner]\r\nA=1\r\nB=2\r\n");
}

TEST(Ini, KeepsWhatAnEditorHasSavedAsUnicode) {
    const std::u16string text = u"\uFEFF[Scanner]\r\nName=Büro\r\n";
    // The length is given in bytes, two for each char16_t; the text is full of zero bytes and must
    // not count as damaged.
    WriteIni({reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)});
    EXPECT_EQ(Read("Scanner", "Name"), "Büro");
    WritePrivateProfileString("Scanner", "B", "2", FILE_NAME);
    // Read again because the write has turned the whole file into UTF-8.
    EXPECT_EQ(Read("Scanner", "Name"), "Büro");
    EXPECT_EQ(Read("Scanner", "B"), "2");
}

// Of other years, each line may have letters of its own.
TEST(Ini, UnderstandsOneByteALetter) {
    // The literals are split before "e", which would otherwise count as a further digit of \xDF.
    // "Köln" is in UTF-8, the other lines aren't.
    WriteIni(
        "[M\xE4rz]\r\nGr\xF6\xDF"
        "e=Gr\xFC\xDF"
        "e 1\r\nOrt=Köln\r\n");
    EXPECT_EQ(Read("März", "Größe"), "Grüße 1");
    EXPECT_EQ(Read("März", "Ort"), "Köln");
    WritePrivateProfileString("März", "Ort", "Münster", FILE_NAME);
    EXPECT_EQ(Read("März", "Ort"), "Münster");
    // The write replaced one line in UTF-8; this one keeps its single bytes and must still be
    // understood.
    EXPECT_EQ(Read("März", "Größe"), "Grüße 1");
}

TEST(Ini, SectionsMayHaveAnyName) {
    const char* const name = "Rechnung [2026] ]";
    // The second write has to find the section that the first one made, or the name would be
    // listed twice.
    for (const char* key : {"A", "B"}) WritePrivateProfileString(name, key, "1", "jobs.ini");
    EXPECT_EQ(ReadIniText(name, "A", "", "jobs.ini"), "1");
    EXPECT_THAT(ReadIniSections("jobs.ini"), ElementsAre(name));
    WriteIni("[Scanner [2] ] ; as in [old]\r\nA=1\r\n");
    EXPECT_EQ(Read("Scanner [2]", "A"), "1");
}

TEST(Ini, SeesOtherWritersAtOnce) {
    for (char value = 'a'; value <= 'z'; ++value) {
        // Written past the settings calls, each time with the same length, so the size can't tell
        // the cache of a change. The stream closes at the end of the statement, before the read.
        std::ofstream(LinuxPath(WindowsFolder() + "\\other.ini")) << "[S]\nK=" << value << '\n';
        EXPECT_EQ(ReadIniText("s", "k", "", "other.ini"), std::string(1, value));
    }
}

TEST(Ini, WritersLoseNothingAndAKilledOneHarmsNothing) {
    constexpr int WRITERS = 4;
    constexpr int KEYS = 50;
    HammerAndKill(WRITERS, [](int writer) {
        const std::string section = std::to_string(writer);
        for (int key = 0; key < KEYS; ++key)
            WritePrivateProfileString(section.c_str(), std::to_string(key).c_str(), "yes", "hammer.ini");
        // Without an end for the last writer, so it has to be stopped from outside, perhaps in the
        // middle of a write.
        for (int round = 0; writer == WRITERS - 1; ++round)
            WriteIniValues("Both", {{"first", std::to_string(round)}, {"last", std::to_string(round)}},
                           "hammer.ini");
    });
    // Leaves out the last writer. A lost update among the others would show as fewer than 50 keys.
    for (int writer = 0; writer < WRITERS - 1; ++writer)
        EXPECT_EQ(ReadIniKeys(std::to_string(writer).c_str(), "hammer.ini").size(), std::size_t{KEYS});
    // Both values come from one write, so they are equal whichever round was the last.
    EXPECT_EQ(ReadIniText("Both", "first", "", "hammer.ini"), ReadIniText("Both", "last", "", "hammer.ini"));
}

}  // namespace
