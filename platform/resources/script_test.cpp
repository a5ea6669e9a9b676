/*
 * Runs the built resource compiler as a program on small scripts and checks what it prints and
 * writes. Compile lays out the input files, starts the command and returns its messages; the tests
 * compare these, and the second one also looks into the output file. Calls use the same file names
 * in one folder, so a script replaces the one before, and the output must be looked at before the
 * next call.
 */
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <sstream>

namespace {

// What the compiler says about a script, without the folder; empty when it is content.
std::string Compile(const std::string& script) {
    // Both environment variables must be set, as a std::string can't be made from a null pointer.
    const std::string folder = std::getenv("SCANNING_ROOT");
    // The stream is a temporary, so the file is closed before the command starts. The header holds
    // what a script never has: a digit separator, a quote as a character, which must not open a
    // text, and an enum that counts on.
    std::ofstream(folder + "/ids.h") << "#pragma once\n"
                                        "#include <string>\n"
                                        "inline constexpr unsigned ALL = 0x10'00 | 4u;\n"
                                        "inline constexpr char QUOTE = '\"';\n"
                                        "enum class Ids { FIRST = ALL + 1, SECOND };\n";
    std::ofstream(folder + "/no.bmp") << "BM";
    std::ofstream(folder + "/test.rc") << script;
    const std::string command = std::string(COMPILER) + " -I " + std::getenv("SCANNING_SOURCE") + " " +
                                folder + "/test.rc " + folder + "/out 2>&1";
    std::FILE* const output = popen(command.c_str(), "r");
    std::string text;
    for (int c = 0; (c = std::fgetc(output)) != EOF;) text += static_cast<char>(c);
    // Messages and a failing exit code must come together: silence means success, and any output
    // means failure.
    EXPECT_EQ(pclose(output) == 0, text.empty());
    for (std::size_t at = 0; (at = text.find(folder + "/")) != text.npos;) text.erase(at, folder.size() + 1);
    return text;
}

TEST(ResourceScript, FaultsAreToldWithTheirPlace) {
    const struct {
        const char *script, *message;
    } cases[] = {
        {"1 DIALOG 0,0,1,1\nBEGIN\nLTEXT \"x\", IDC_GAMA, 1,1,1,1\nEND",
         "test.rc:3: error: unknown name 'IDC_GAMA'\n"},
        {"1 DIALOG 0,0,1,1\nBEGIN\nLTEX \"x\", 1, 1,1,1,1\nEND",
         "test.rc:3: error: unknown control 'LTEX'\n"},
        {"1 DIALOG 0,0,1\nBEGIN", "test.rc:2: error: expected ',', found 'BEGIN'\n"},
        {"STRINGTABLE\nBEGIN\n1 \"a\"", "test.rc:3: error: END is missing\n"},
        {"STRINGTABLE { 1 \"a\"\n1 \"b\" }",
         "test.rc:2: error: resource #1 is there twice in one language\n"},
        {"STRINGTABLE { 1 \"a\n }", "test.rc:1: error: this text has no closing quote\n"},
        {"\n1 ICON \"none.png\"", "test.rc:2: error: there is no file \"none.png\"\n"},
        {"1 BITMAP \"no.bmp\"", "test.rc:1: error: no.bmp ends too early\n"},
        {"#include \"none.h\"", "test.rc:1: error: there is no file \"none.h\"\n"},
        {"#if 1\n", "test.rc:1: error: #endif is missing\n"},
        {"1 DIALOGUE 0, 0",
         "test.rc:1: error: 'DIALOGUE' is no statement, nor followed by data or a file name\n"},
    };
    for (const auto& row : cases) EXPECT_EQ(Compile(row.script), row.message) << row.script;
}

TEST(ResourceScript, SharesConstantsWithTheCode) {
    EXPECT_EQ(Compile("#include \"ids.h\"\n"
                      "#define TWICE (SECOND * 2) // comment\n"
                      "#ifdef NOBODY\nnonsense {\n#else\n"
                      "Numbers RCDATA { ALL, SECOND, TWICE, ~ALL & 0xFF, 1 << 4 }\n#endif"),
              "");
    std::ifstream file(std::string(std::getenv("SCANNING_ROOT")) + "/out", std::ios::binary);
    std::stringstream output;
    output << file.rdbuf();
    // The numbers as 16 bits, low byte first: ALL is 0x1004, SECOND is ALL + 2 = 0x1006, TWICE is
    // 0x200C, then 0xFB and 16. The length is given because the bytes contain zeros.
    const std::string numbers("\x04\x10\x06\x10\x0C\x20\xFB\x00\x10\x00", 10);
    EXPECT_NE(output.str().find(numbers), std::string::npos);
}

}  // namespace
