/*
 * Drives the module calls with real libraries, mainly sample.qxn, and checks handles, counts, last
 * errors and paths. The sample is steered and observed through environment variables, which can
 * still be read when it is out of memory. The module table and the environment belong to the whole
 * process, so the tests give back their loads and clear the variables that they set; a load left
 * over would upset the counting in another test.
 */
#include "platform/system/module.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/system/errors.h"
#include "platform/system/net.h"
#include "platform/system/paths.h"
#include "platform/system/resources.h"

namespace {

// The buffer starts out empty, so a handle without a module gives "" here.
std::string FileName(HMODULE module) {
    char path[512] = "";
    GetModuleFileName(module, path, sizeof(path));
    return path;
}

TEST(Module, IsFoundInAnyLetterCaseAndCounted) {
    EXPECT_EQ(GetModuleHandle("sample.QXN"), 0u);
    const HMODULE module = LoadLibrary("SAMPLE.qxn");
    ASSERT_NE(module, 0u);
    EXPECT_STREQ(std::getenv("SAMPLE_STATE"), "1 itself");
    EXPECT_EQ(LoadLibrary("sample.qxn"), module);
    EXPECT_EQ(GetModuleHandle("Sample.Qxn"), module);
    EXPECT_TRUE(FileName(module).ends_with("\\Sample.qxn")) << FileName(module);
    // The third load, by full path this time, must reach the same record as the two by name. Hence
    // three calls of FreeLibrary follow, and the module is still found after the second.
    EXPECT_EQ(LoadLibrary(FileName(module).c_str()), module);

    EXPECT_TRUE(FreeLibrary(module));
    EXPECT_TRUE(FreeLibrary(module));
    EXPECT_EQ(GetModuleHandle("sample.qxn"), module);
    EXPECT_TRUE(FreeLibrary(module));
    // Begins with the value of DLL_PROCESS_DETACH, as the state after loading began with that of
    // DLL_PROCESS_ATTACH.
    EXPECT_STREQ(std::getenv("SAMPLE_STATE"), "0 itself");
    EXPECT_EQ(GetModuleHandle("sample.qxn"), 0u);
    EXPECT_FALSE(FreeLibrary(module));
}

// Letter case matters for exports, unlike for file names, and "_Twice" fails because an underscore
// is dropped only together with "@" and a number.
TEST(Module, ExportsAnswerToPlainAndDecoratedNamesAndNumbers) {
    const HMODULE module = LoadLibrary("sample.qxn");
    const struct {
        const char* name;
        int answer;  // for 5; 0: no such export
    } cases[] = {{"Twice", 10},  {"_Twice@4", 10},        {"Twice@4", 10},        {MAKEINTRESOURCE(7), 10},
                 {"Thrice", 15}, {"_Thrice@4", 15},       {"twice", 0},           {"_Twice", 0},
                 {"", 0},        {MAKEINTRESOURCE(8), 0}, {MAKEINTRESOURCE(0), 0}};
    for (const auto& row : cases) {
        // A successful search leaves the last error alone, so an error of the row before would
        // still stand.
        SetLastError(0);
        const auto function = FindExport<int(int)>(module, row.name);
        EXPECT_EQ(function ? function(5) : 0, row.answer) << (IS_INTRESOURCE(row.name) ? "number" : row.name);
        EXPECT_EQ(GetLastError(), row.answer ? 0u : ERROR_PROC_NOT_FOUND);
    }
    // Static objects of a module already know where they are.
    EXPECT_EQ(FindExport<const char*()>(module, "NameAtStart")(), FileName(module));
    FreeLibrary(module);
}

TEST(Module, CanRefuseToBeLoaded) {
    setenv("SAMPLE_REFUSES", "1", 1);
    EXPECT_EQ(LoadLibrary("sample.qxn"), 0u);
    EXPECT_EQ(GetLastError(), ERROR_DLL_INIT_FAILED);
    // A refused module must be gone from the table, or the next load would just count it up
    // without calling its entry again.
    EXPECT_EQ(GetModuleHandle("sample.qxn"), 0u);
    unsetenv("SAMPLE_REFUSES");
    const HMODULE module = LoadLibrary("sample.qxn");
    EXPECT_NE(module, 0u);
    FreeLibrary(module);
}

// Threads may be using them until the very end.
TEST(Module, LosesStaticObjectsWhenItIsFreedButNotWhenTheProgramEnds) {
    unsetenv("SAMPLE_OBJECTS");
    const HMODULE module = LoadLibrary("sample.qxn");
    const auto end = [] {
        // Exit handlers run in reverse order. Registered before the load, this one comes after
        // those that the load adds, and sees whether the objects went. It replaces the exit code 2
        // by 0 or 1, so 0 also proves that it ran.
        std::atexit([] { _exit(std::getenv("SAMPLE_OBJECTS") ? 1 : 0); });
        LoadLibrary("sample.qxn");
        std::exit(2);
    };
    FreeLibrary(module);
    EXPECT_STREQ(std::getenv("SAMPLE_OBJECTS"), "gone");
    unsetenv("SAMPLE_OBJECTS");
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}

TEST(Module, IsLoadedFromAFolderOfTheSystem) {
    const std::filesystem::path folder = LinuxPath("C:\\Windows\\orrinlt");
    std::filesystem::create_directories(folder);
    const HMODULE sample = LoadLibrary("sample.qxn");
    std::filesystem::copy_file(LinuxPath(FileName(sample)), folder / "Other.dll");
    FreeLibrary(sample);
    // The folder isn't among those searched, so the bare name fails; the full path works in other
    // letter case and without its extension.
    EXPECT_EQ(LoadLibrary("other"), 0u);
    EXPECT_EQ(GetLastError(), ERROR_MOD_NOT_FOUND);
    const HMODULE module = LoadLibrary("c:\\WINDOWS\\Orrinlt\\OTHER");
    EXPECT_TRUE(FileName(module).ends_with("\\orrinlt\\Other.dll")) << FileName(module);
    FreeLibrary(module);

    std::ofstream(folder / "text.dll") << "no library";
    // The file is found but the linker refuses it, which gives another error than a missing file.
    EXPECT_EQ(LoadLibrary("C:\\Windows\\orrinlt\\text.dll"), 0u);
    EXPECT_EQ(GetLastError(), ERROR_BAD_EXE_FORMAT);
}

TEST(Module, OfTheSystemIsFoundInItsFolder) {
    const HMODULE library = LoadLibrary((SystemFolder() + "\\NETAPI32.DLL").c_str());
    const auto add = FindExport<decltype(NetShareAdd)>(library, "NetShareAdd");
    const auto remove = FindExport<decltype(NetShareDel)>(library, "NetShareDel");
    ASSERT_TRUE(add && remove);
    const SHARE_INFO_2 share{"QELSHARE", STYPE_DISKTREE, "Scanners", ACCESS_READ, SHI_USES_UNLIMITED,
                             0,          "C:\\X",        ""};
    EXPECT_EQ(add(nullptr, 2, &share, nullptr), NERR_Success);
    EXPECT_EQ(add(nullptr, 2, &share, nullptr), NERR_DuplicateShare);
    // The share is removed under other letter case than it was added with, and a second removal
    // finds nothing.
    EXPECT_EQ(remove(nullptr, "qelshare", 0), NERR_Success);
    EXPECT_EQ(remove(nullptr, "qelshare", 0), NERR_NetNameNotFound);
    FreeLibrary(library);
}

}  // namespace
