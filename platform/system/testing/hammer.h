// Several processes write at the same time, and one of them is killed in the middle.
#pragma once

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <vector>

// Runs `write(writer)` in processes of their own until each is done; the last one is killed after a while.
inline void HammerAndKill(int writers, const auto& write) {
    std::vector<pid_t> processes;
    for (int writer = 0; writer < writers; ++writer) {
        const pid_t process = fork();
        if (process == 0) {
            write(writer);
            _exit(0);
        }
        processes.push_back(process);
    }
    usleep(30'000);
    kill(processes.back(), SIGKILL);
    for (const pid_t process : processes) waitpid(process, nullptr, 0);
}
