// Two programs at one scanner, as its users have them: each with engines of its own, above the same kernel.
#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "platform/scsi/aspi_request.h"
#include "platform/system/paths.h"
#include "sim/simulator.h"
#include "tools/capture/install.h"

namespace {

using testing::HasSubstr;

// Returns at once, with the program still running and its output waiting in the pipe, which is how
// a test gets two programs going together. Errors are joined to the normal output, so the tests
// can search both. The stream has to be handed to End.
std::FILE* Start(const std::string& engine, const std::filesystem::path& folder) {
    std::string programs = std::getenv("SCANNING_MODULES");
    // The variable may name several folders with colons between them, and only the first is used.
    // Without a colon find gives npos, and the smaller of the two lengths keeps the whole text.
    programs.resize(std::min(programs.find(':'), programs.size()));
    const std::string command =
        programs + "/acquire " + engine + " --grey --dpi 100 --folder " + folder.string() + " 2>&1";
    return popen(command.c_str(), "r");
}

// Reads until the program closes its output, so this waits for it to finish before pclose collects
// it. The letter is an int because EOF has to differ from every byte.
std::string End(std::FILE* program) {
    std::string said;
    for (int letter; (letter = std::fgetc(program)) != EOF;) said += static_cast<char>(letter);
    pclose(program);
    return said;
}

// A directory is listed in no particular order, so the names are sorted first and two folders can
// be compared page by page.
std::vector<std::string> PagesIn(const std::filesystem::path& folder) {
    std::vector<std::string> names, pages;
    for (const auto& file : std::filesystem::directory_iterator(folder)) names.push_back(file.path());
    std::ranges::sort(names);
    for (const std::string& name : names) {
        std::ifstream file(name, std::ios::binary);
        pages.emplace_back(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
    }
    return pages;
}

class TwoPrograms : public testing::TestWithParam<const char*> {};

TEST_P(TwoPrograms, LeaveAStackToTheFirst) {
    const std::string engine = GetParam();
    const bool isOnUsb = engine == "tenrec" || engine == "dormouse";
    const std::string profile = isOnUsb ? engine : "shrew";
    const std::string connection = !isOnUsb             ? "SCSI 2"
                                   : engine == "tenrec" ? "USB F001:0843"
                                                        : "USB F002:0655";
    constexpr char sheets[] =
        "barcode:1, barcode:2, barcode:3, barcode:4, barcode:5, barcode:6, barcode:7, barcode:8";
    const auto scanner =
        sim::AddScanner(engine, {{"Profile", profile}, {"Connection", connection}, {"Paper", sheets}});
    GetASPI32SupportInfo();  // plugs it in
    InstallFiles(
        {"ostrel.ds", "ostrel32.ini", "advui.ini", "cmatch.ini", "twdsm_n.dll", "scan_n.dll", "advui.dll"},
        "C:\\Windows\\twain_32\\ostrel");
    std::filesystem::remove(
        LinuxPath("C:\\Windows\\scanners.ini"));  // the programs have theirs from the kernel
    const std::filesystem::path pages = LinuxPath("C:\\" + engine);

    std::string others;
    std::FILE* const first = Start(engine, pages / "first");
    char line[1000] = "";
    // Waiting for the first page makes sure that this program has the scanner before any other
    // starts.
    EXPECT_THAT(std::fgets(line, sizeof(line), first), HasSubstr("Page 1"));
    // Each of the others runs to its end while the first still has sheets to pull. The loop stops
    // at two sheets left, so that none comes late enough to find the scanner free.
    for (int i = 0; i < 10 && scanner->SheetsLeft() > 2; ++i) others += End(Start(engine, pages / "other"));
    EXPECT_THAT(End(first), HasSubstr("8 pages scanned."));
    EXPECT_THAT(others, HasSubstr("Another program is using the scanner."));
    EXPECT_THAT(others, testing::Not(HasSubstr("Page 1")));
    scanner->PutPaper(sheets);
    End(Start(engine, pages / "alone"));
    // Only the bytes of the pages are compared, in order of their names, with those of a run that
    // nobody disturbed.
    EXPECT_TRUE(PagesIn(pages / "first") == PagesIn(pages / "alone"));
    scanner->Unplug();
}
INSTANTIATE_TEST_SUITE_P(Engines, TwoPrograms, testing::Values("twain", "shrew", "tenrec", "dormouse"));

}  // namespace
