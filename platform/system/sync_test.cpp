/*
 * Checks waits, mutexes, threads, names shared between processes, the test clock and split work,
 * with threads and with real second processes. The same executable plays both sides: main either
 * runs the tests or hands a role to BePartner, whose result becomes the exit code that a test
 * reads through Partner. Tests and roles meet through names such as "Ready", "Scanner 1" and
 * "Churned", so a name changed on one side must change on the other. The clock test sets another
 * speed and local time and calls Restore at its end.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <csignal>
#include <filesystem>
#include <thread>

#include "platform/system/errors.h"
#include "platform/system/memory.h"
#include "platform/system/processes.h"
#include "platform/system/share_work.h"
#include "platform/system/sync.h"
#include "platform/system/threads.h"
#include "platform/system/time.h"
#include "platform/system/waitable.h"

namespace {

// The test program in another role (see main): a second process.
class Partner {
  public:
    explicit Partner(const std::string& role) {
        // For the role "hold" the command line is "partner hold". Its first word arrives as
        // arguments[0] and the role as arguments[1], which is what main looks for.
        EXPECT_TRUE(CreateProcess("/proc/self/exe", ("partner " + role).c_str(), nullptr, nullptr, FALSE, 0,
                                  nullptr, nullptr, nullptr, &process_));
        // Only the process handle is needed later; Kill and ExitCode use it until the destructor
        // closes it.
        CloseHandle(process_.hThread);
    }
    ~Partner() {
        Kill();
        CloseHandle(process_.hProcess);
    }
    void Kill() {
        TerminateProcess(process_.hProcess, 1);
        // The tests look at names right after a kill, so Kill returns only when the process has
        // really ended.
        WaitForSingleObject(process_.hProcess, INFINITE);
    }
    DWORD ExitCode() {
        EXPECT_EQ(WaitForSingleObject(process_.hProcess, 20000), WAIT_OBJECT_0);
        DWORD code = 0;
        GetExitCodeProcess(process_.hProcess, &code);
        return code;
    }

  private:
    PROCESS_INFORMATION process_;
};

// With a root folder of its own, in which nothing is shared yet.
int ShareNamesOnFullDisk() {
    // mkdtemp writes the chosen name over the X's, so this must be a writable array, and
    // remove_all later finds the real path in it.
    char root[] = "/tmp/full-XXXXXX";
    setenv("SCANNING_ROOT", mkdtemp(root), 1);
    // Only the soft limit is lowered. The hard one stays unlimited, so the process may raise its
    // limit again below.
    constexpr rlimit full = {4096, RLIM_INFINITY}, roomy = {RLIM_INFINITY, RLIM_INFINITY};
    // Growing a file past the limit raises SIGXFSZ, which would end the process. When it is
    // ignored, the call fails instead and CreateMutex can answer.
    signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    // The second attempt must fail like the first: what the first one leaves behind may not pass
    // for a usable name.
    const bool failsTwice = !CreateMutex(nullptr, FALSE, "Full") && !CreateMutex(nullptr, FALSE, "Full");
    setrlimit(RLIMIT_FSIZE, &roomy);
    const bool works = CreateMutex(nullptr, FALSE, "Roomy") != 0;
    std::filesystem::remove_all(root);
    // 6 is success and 7 failure; both differ from the 5 of a role that BePartner has no branch
    // for.
    return failsTwice && works ? 6 : 7;
}

int BePartner(const std::string& role) {
    if (role == "hold") {
        // Taken before "Ready" is set, so the test finds the mutex owned when it wakes. The handle
        // is never closed; the mutex stays owned until this process is killed.
        CreateMutex(nullptr, TRUE, "Scanner 1");
        SetEvent(CreateEvent(nullptr, FALSE, FALSE, "Ready"));
        Sleep(60000);
    }
    if (role == "churn")
        for (;;) {
            // Creates, takes, releases and closes without end, so a kill can strike in any of
            // these steps.
            const HANDLE mutex = CreateMutex(nullptr, FALSE, "Churned");
            WaitForSingleObject(mutex, INFINITE);
            ReleaseMutex(mutex);
            CloseHandle(mutex);
        }
    if (role == "full") return ShareNamesOnFullDisk();
    // The low byte of 1024 is zero, so a plain exit status of eight bits would show 0 here.
    if (role == "exit") ExitProcess(1024);
    if (role == "minus") ExitProcess(static_cast<DWORD>(-3));
    return 5;
}

TEST(Waits, TakeOnlyTheLowestSignalledObject) {
    const std::array events = {CreateEvent(nullptr, FALSE, FALSE, nullptr),
                               CreateEvent(nullptr, FALSE, TRUE, nullptr),
                               CreateEvent(nullptr, FALSE, TRUE, nullptr)};
    // Events 1 and 2 are both set; the lower one answers and is reset, while event 2 stays set.
    EXPECT_EQ(WaitForMultipleObjects(3, events.data(), FALSE, INFINITE), WAIT_OBJECT_0 + 1);
    // Only event 2 is set now, so waiting for all times out. It must not use up event 2, which the
    // next wait still gets.
    EXPECT_EQ(WaitForMultipleObjects(3, events.data(), TRUE, 0), WAIT_TIMEOUT);
    EXPECT_EQ(WaitForMultipleObjects(3, events.data(), FALSE, INFINITE), WAIT_OBJECT_0 + 2);
    EXPECT_EQ(WaitForMultipleObjects(3, events.data(), FALSE, 10), WAIT_TIMEOUT);
    for (const HANDLE event : events) EXPECT_TRUE(CloseHandle(event));
    // A closed handle answers at once, even with INFINITE.
    EXPECT_EQ(WaitForSingleObject(events[0], INFINITE), WAIT_FAILED);
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
}

TEST(Waits, EachSetOfAnAutoResetEventLetsOneThreadGo) {
    constexpr int threads = 4, rounds = 500;
    const HANDLE ball = CreateEvent(nullptr, FALSE, FALSE, nullptr);
    const HANDLE caught = CreateEvent(nullptr, FALSE, FALSE, nullptr);
    // Manual reset, so that one SetEvent lets all four players leave.
    const HANDLE quit = CreateEvent(nullptr, TRUE, FALSE, nullptr);
    int catches = 0;  // guarded by the ball alone
    std::vector<std::thread> players;
    for (int number = 0; number < threads; ++number)
        players.emplace_back([&] {
            // The lowest signalled object answers, so with quit first a player leaves even if the
            // ball is set as well.
            const HANDLE objects[] = {quit, ball};
            while (WaitForMultipleObjects(2, objects, FALSE, INFINITE) == WAIT_OBJECT_0 + 1) {
                ++catches;
                SetEvent(caught);
            }
        });
    for (int round = 0; round < rounds; ++round) {
        // The next ball is thrown only after the last was caught, so at most one is in flight and
        // the plain counter needs no lock. If one set let two threads go, catches would pass 500.
        SetEvent(ball);
        ASSERT_EQ(WaitForSingleObject(caught, 10000), WAIT_OBJECT_0);
    }
    SetEvent(quit);
    for (std::thread& player : players) player.join();
    EXPECT_EQ(catches, rounds);
    for (const HANDLE handle : {ball, caught, quit}) CloseHandle(handle);
}

TEST(Waits, MutexesAreRecursiveAndPassOnFromThreadsThatEnd) {
    const HANDLE mutex = CreateMutex(nullptr, TRUE, nullptr);
    // Owned since its creation and now taken again: two releases succeed below and the third
    // fails.
    EXPECT_EQ(WaitForSingleObject(mutex, 0), WAIT_OBJECT_0);
    std::thread([&] {
        EXPECT_EQ(WaitForSingleObject(mutex, 0), WAIT_TIMEOUT);
        EXPECT_FALSE(ReleaseMutex(mutex));
        EXPECT_EQ(GetLastError(), ERROR_NOT_OWNER);
    }).join();
    EXPECT_TRUE(ReleaseMutex(mutex));
    EXPECT_TRUE(ReleaseMutex(mutex));
    EXPECT_FALSE(ReleaseMutex(mutex));
    // This thread ends as the owner without a release, so the next waiter gets the mutex as
    // abandoned.
    std::thread([&] { WaitForSingleObject(mutex, INFINITE); }).join();
    EXPECT_EQ(WaitForSingleObject(mutex, 10000), WAIT_ABANDONED);
    // Abandonment is told once; this wait is just the owner taking its mutex again.
    EXPECT_EQ(WaitForSingleObject(mutex, 0), WAIT_OBJECT_0);
    CloseHandle(mutex);
}

TEST(Threads, StartWhenResumed) {
    DWORD id = 0;
    // Static, because the lambdas that write them capture nothing.
    static std::atomic<DWORD> seen = 0;
    static std::atomic<bool> lastWords = false;
    const ThreadFunction function = [](void*) -> DWORD {
        AtThreadExit([] { lastWords = true; });
        seen = GetCurrentThreadId();
        return 0;
    };
    const HANDLE thread = CreateThread(nullptr, 0, function, nullptr, CREATE_SUSPENDED, &id);
    EXPECT_EQ(WaitForSingleObject(thread, 20), WAIT_TIMEOUT);
    EXPECT_EQ(seen, 0u);
    // Answers the suspend count from before the call, which is 1 for a thread created suspended.
    EXPECT_EQ(ResumeThread(thread), 1u);
    EXPECT_EQ(WaitForSingleObject(thread, INFINITE), WAIT_OBJECT_0);
    // The thread handle may be signalled only after the AtThreadExit functions have run.
    EXPECT_TRUE(lastWords);
    EXPECT_EQ(seen, id);
    CloseHandle(thread);
}

TEST(Processes, SeeEachOthersNamesUntilTheyDie) {
    const HANDLE ready = CreateEvent(nullptr, FALSE, FALSE, "Ready");
    EXPECT_EQ(OpenMutex(SYNCHRONIZE, FALSE, "Scanner 1"), 0u);
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);

    Partner partner("hold");
    ASSERT_EQ(WaitForSingleObject(ready, 20000), WAIT_OBJECT_0);
    // Asks for ownership, but the name exists already, so this is a mere handle; the timeout below
    // shows that the partner still owns the mutex.
    const HANDLE mutex = CreateMutex(nullptr, TRUE, "Scanner 1");
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    EXPECT_EQ(WaitForSingleObject(mutex, 20), WAIT_TIMEOUT);
    std::thread killer([&] {
        Sleep(50);
        partner.Kill();
    });
    // The kill comes about 50 ms later, so a waiter that already sleeps has to be woken by the
    // owner's death.
    EXPECT_EQ(WaitForSingleObject(mutex, 20000), WAIT_ABANDONED);
    killer.join();
    EXPECT_TRUE(ReleaseMutex(mutex));
    CloseHandle(mutex);
    EXPECT_EQ(OpenMutex(SYNCHRONIZE, FALSE, "Scanner 1"), 0u);
    CloseHandle(ready);
}

TEST(Processes, DieAtAnyMomentWithoutHarmToOthers) {
    for (int round = 0; round < 20; ++round) {
        Partner first("churn"), second("churn");
        // The delay grows from 10 to 29 ms, so that the kills fall on different moments.
        Sleep(static_cast<DWORD>(10 + round));
        first.Kill();
        const HANDLE mutex = CreateMutex(nullptr, FALSE, "Churned");
        const DWORD answer = WaitForSingleObject(mutex, 10000);
        // Both answers are right: the first partner may have died with the mutex or without it,
        // while the second goes on using it.
        EXPECT_TRUE(answer == WAIT_OBJECT_0 || answer == WAIT_ABANDONED) << answer;
        ReleaseMutex(mutex);
        CloseHandle(mutex);
    }
    EXPECT_EQ(OpenMutex(SYNCHRONIZE, FALSE, "Churned"), 0u);
}

TEST(Processes, FailToShareNamesWithoutWaitingForRoom) {
    EXPECT_EQ(Partner("full").ExitCode(), 6u);
}

// Their parent's other threads are busy just then, and aren't there any more.
TEST(Processes, GoOnWhenTheyAreForked) {
    const std::jthread busy([](const std::stop_token& end) {
        while (!end.stop_requested()) CloseHandle(CreateEvent(nullptr, TRUE, FALSE, nullptr));
    });
    const HANDLE event = CreateEvent(nullptr, TRUE, FALSE, nullptr);
    const std::jthread signalling([&](const std::stop_token& end) {
        while (!end.stop_requested()) SetEvent(event);
    });
    for (int i = 0; i < 50; ++i) {
        const pid_t child = fork();
        if (child == 0) {
            // A child stuck in SetEvent is ended by SIGALRM after five seconds; its status is then
            // not 0.
            alarm(5);
            // Leaves without running destructors, which would join threads that the child doesn't
            // have.
            _exit(SetEvent(event) ? 0 : 1);
        }
        int status = -1;
        waitpid(child, &status, 0);
        ASSERT_EQ(status, 0) << i;
    }
}

TEST(Processes, HandOverTheirWholeExitCode) {
    EXPECT_EQ(Partner("exit").ExitCode(), 1024u);
    EXPECT_EQ(Partner("minus").ExitCode(), static_cast<DWORD>(-3));
    EXPECT_EQ(Partner("plain").ExitCode(), 5u);
    EXPECT_FALSE(
        CreateProcess("C:\\nothing.exe", "", nullptr, nullptr, FALSE, 0, nullptr, nullptr, nullptr, nullptr));
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
}

TEST(Clock, RunsFasterForTests) {
    // At a hundredfold speed the wait and the sleep of 5000 ms each take about 0.1 s together,
    // while the tick count moves on by 10000.
    testclock::SetSpeed(100);
    const auto start = std::chrono::steady_clock::now();
    const DWORD ticks = GetTickCount();
    Event never(Event::Auto);
    EXPECT_EQ(WaitForAny({&never}, 5000), WAIT_TIMEOUT);
    Sleep(5000);
    EXPECT_GE(GetTickCount() - ticks, 10000u);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
    testclock::SetLocalTime({.wYear = 2004, .wMonth = 2, .wDay = 29, .wHour = 13});
    SYSTEMTIME time;
    GetLocalTime(&time);
    EXPECT_EQ(std::tie(time.wYear, time.wMonth, time.wDay, time.wHour, time.wDayOfWeek),
              std::make_tuple(2004, 2, 29, 13, 0));
    testclock::Restore();
}

TEST(ShareWork, ThrowsWhatAPartHasThrownOnceAllAreDone) {
    std::atomic<int> done = 0;
    const auto part = [&](std::size_t number) {
        // Counted before the throw, so 20 shows that the part which throws and all the others have
        // run.
        ++done;
        if (number == 5) throw std::bad_alloc();
    };
    EXPECT_THROW(ShareWork(20, part), std::bad_alloc);
    EXPECT_EQ(done, 20);
}

}  // namespace

int main(int count, char** arguments) {
    if (count == 2 && std::string_view(arguments[0]) == "partner") return BePartner(arguments[1]);
    testing::InitGoogleTest(&count, arguments);
    return RUN_ALL_TESTS();
}
