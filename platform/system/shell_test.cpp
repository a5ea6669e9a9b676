/*
 * Tests starting programs, opening links and documents, the well-known folders and the playing of
 * sounds. Files below the C: drive and environment variables replace the desktop's opener and the
 * sound player, so the tests can read back what would have been opened or played. Programs are
 * really started, and their exit codes show which one ran.
 */
#include "platform/system/shell.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"
#include "platform/system/sound.h"
#include "platform/system/sync.h"

namespace {

TEST(Shell, StartsProgramsAndHandsLinksAndDocumentsOn) {
    setenv("SCANNING_OPENED", "C:\\opened.txt", 1);
    std::ofstream(LinuxPath("C:\\help.txt")) << "help";
    // The record must show the address unchanged, with & and $(x) not interpreted by a shell.
    EXPECT_GT(ShellExecute(0, "open", "https://example.org/?a=1&b=$(x)", nullptr, nullptr, 0), 32);
    // Written in capitals although the file is help.txt; the record below expects the path of the
    // existing file.
    EXPECT_GT(ShellExecute(0, nullptr, "C:\\HELP.TXT", nullptr, nullptr, 0), 32);
    EXPECT_GT(ShellExecute(0, "open", "C:\\Temp", nullptr, nullptr, 0), 32);
    EXPECT_EQ(ReadWholeFile("C:\\opened.txt"), "https://example.org/?a=1&b=$(x)\n" +
                                                   LinuxPath("C:\\help.txt") + "\n" + LinuxPath("C:\\Temp") +
                                                   "\n");
    EXPECT_LE(ShellExecute(0, "open", "C:\\nowhere.exe", nullptr, nullptr, 0), 32);

    SHELLEXECUTEINFO info;
    info.fMask = SEE_MASK_NOCLOSEPROCESS;
    info.lpFile = "/bin/sh";
    // The quotes must keep "exit 7" together as one argument of the shell; the exit code 7 further
    // down proves it.
    info.lpParameters = "-c \"exit 7\"";
    ASSERT_TRUE(ShellExecuteEx(&info));
    EXPECT_EQ(WaitForSingleObject(info.hProcess, 10'000), WAIT_OBJECT_0);
    DWORD code = 0;
    EXPECT_TRUE(GetExitCodeProcess(info.hProcess, &code));
    EXPECT_EQ(code, 7u);
    CloseHandle(info.hProcess);

    // Somebody may have put a program or document of that name into the current folder.
    for (const mode_t rights : {0700, 0600}) {
        std::filesystem::create_directories(LinuxPath("C:\\shared"));
        std::ofstream(LinuxPath("C:\\shared\\true")) << "#!/bin/sh\nexit 9\n";
        // With 0700 the file would pass as a program, with 0600 as a document. Both times the
        // system's own true must run and end with 0, not this script with 9.
        chmod(LinuxPath("C:\\shared\\true").c_str(), rights);
        SetCurrentDirectory("C:\\shared");
        info.lpFile = "true";
        info.lpParameters = nullptr;
        ASSERT_TRUE(ShellExecuteEx(&info));
        ASSERT_EQ(WaitForSingleObject(info.hProcess, 10'000), WAIT_OBJECT_0);
        EXPECT_TRUE(GetExitCodeProcess(info.hProcess, &code));
        EXPECT_EQ(code, 0u);
        CloseHandle(info.hProcess);
    }
    SetCurrentDirectory("C:\\");
}

// The four numbers take different ways through the lookup: a user's folder, a common one, the
// system folder, which isn't in the table, and the profile with its empty path.
TEST(Shell, FoldersExist) {
    char path[MAX_PATH];
    for (const int folder : {CSIDL_PERSONAL, CSIDL_COMMON_APPDATA, CSIDL_SYSTEM, CSIDL_PROFILE}) {
        ASSERT_EQ(SHGetFolderPath(0, folder, 0, 0, path), 0);
        EXPECT_EQ(GetFileAttributes(path) & FILE_ATTRIBUTE_DIRECTORY, FILE_ATTRIBUTE_DIRECTORY) << path;
    }
    // 0x50 is in neither the table nor the special cases.
    EXPECT_LT(SHGetFolderPath(0, 0x50, 0, 0, path), 0);
}

TEST(Sound, WaitsOnlyWhenAskedAndNeverForAMissingPlayer) {
    // The player sleeps before it writes, so a PlaySound that returned too early would find no
    // record yet.
    std::ofstream(LinuxPath("C:\\player"))
        << "#!/bin/sh\nsleep 0.1\necho \"$1\" >> \"$SCANNING_ROOT/played\"\n";
    std::filesystem::permissions(LinuxPath("C:\\player"), std::filesystem::perms::owner_all);
    std::ofstream(LinuxPath("C:\\alarm.wav")) << "RIFF";
    setenv("SCANNING_PLAYER", LinuxPath("C:\\player").c_str(), 1);
    EXPECT_TRUE(PlaySound("C:\\Alarm.wav", 0, SND_SYNC));
    EXPECT_EQ(ReadWholeFile(RootFolder() + "/played"), LinuxPath("C:\\alarm.wav") + "\n");
    EXPECT_TRUE(PlaySound("C:\\alarm.wav", 0, SND_ASYNC));
    // Stops the player during its sleep, before it writes, which is why the record still has a
    // single line.
    EXPECT_TRUE(PlaySound(nullptr, 0, 0));
    EXPECT_EQ(ReadWholeFile(RootFolder() + "/played"), LinuxPath("C:\\alarm.wav") + "\n");

    setenv("SCANNING_PLAYER", "no-such-player", 1);
    EXPECT_TRUE(PlaySound("C:\\alarm.wav", 0, SND_SYNC));
    // Here the sound file is missing, not the player, and only that is reported as a failure.
    EXPECT_FALSE(PlaySound("C:\\missing.wav", 0, SND_NODEFAULT));
}

}  // namespace
