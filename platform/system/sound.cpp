/*
 * Plays sound files by starting an external player program for each one. PlaySound first ends the
 * asynchronous player that an earlier call left in the shared Player, then starts a new one, and
 * either keeps its handle there or waits for its end. MessageBeep rings the terminal's bell and
 * stands in for a missing file.
 */
#include "platform/system/sound.h"

#include <unistd.h>

#include <cstdlib>
#include <mutex>

#include "platform/system/errors.h"
#include "platform/system/lasting.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"
#include "platform/system/sync.h"

namespace {

// The player that runs; a new sound ends the one before.
struct Player {
    std::mutex lock;
    // Owned here, and 0 when there is none. A player that has finished keeps its handle until the
    // next PlaySound.
    HANDLE process = 0;
};

Player& ThePlayer() {
    static Lasting<Player> player;
    return *player;
}

// Takes the first player that can be started. A player named in SCANNING_PLAYER replaces the list,
// so nothing else is tried after it. 0 when none starts, which PlaySound doesn't treat as a
// failure.
HANDLE StartPlayer(const std::string& file) {
    const char* const chosen = std::getenv("SCANNING_PLAYER");
    const std::vector<std::string> players =
        chosen ? std::vector<std::string>{chosen} : std::vector<std::string>{"pw-play", "paplay", "aplay"};
    for (const std::string& player : players) {
        PROCESS_INFORMATION process;
        const std::string commandLine = JoinCommandLine({player, file});
        if (!CreateProcess(nullptr, commandLine.c_str(), nullptr, nullptr, FALSE, 0, nullptr, nullptr,
                           nullptr, &process))
            continue;
        CloseHandle(process.hThread);
        return process.hProcess;
    }
    return 0;
}

// Called with the player's lock held.
void StopPlayer(Player& player) {
    if (!player.process) return;
    TerminateProcess(player.process, 0);
    CloseHandle(player.process);
    player.process = 0;
}

}  // namespace

BOOL PlaySound(const char* fileName, HMODULE, DWORD flags) {
    constexpr DWORD LONGEST_WAIT = 60'000;
    Player& player = ThePlayer();
    // Waited for after the block, so that a long sound doesn't hold the lock and keep other
    // threads from PlaySound.
    HANDLE waitFor = 0;
    {
        const std::lock_guard guard(player.lock);
        // Comes before the checks: a null name or a missing file also ends the running sound.
        StopPlayer(player);
        if (!fileName || !*fileName) return TRUE;
        const std::string file = LinuxPath(fileName);
        if (access(file.c_str(), R_OK) != 0)
            return flags & SND_NODEFAULT ? Fail(ERROR_FILE_NOT_FOUND) : MessageBeep(0);
        const HANDLE process = StartPlayer(file);
        (flags & SND_ASYNC ? player.process : waitFor) = process;
    }
    if (waitFor) {
        // A player that still runs after 60 seconds is ended, so the caller gets control back.
        if (WaitForSingleObject(waitFor, LONGEST_WAIT) != WAIT_OBJECT_0) TerminateProcess(waitFor, 0);
        CloseHandle(waitFor);
    }
    return TRUE;
}

// The terminal's bell, when there is a terminal.
BOOL MessageBeep(UINT) {
    if (isatty(STDERR_FILENO)) static_cast<void>(!write(STDERR_FILENO, "\a", 1));
    return TRUE;
}
