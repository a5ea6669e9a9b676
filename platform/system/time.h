// The clock: ticks, dates, and a way for tests to set it and to make it run faster.
#pragma once

#include "platform/types.h"

struct SYSTEMTIME {
    WORD wYear = 0;
    WORD wMonth = 0;
    WORD wDayOfWeek = 0;  // 0 = Sunday
    WORD wDay = 0;
    WORD wHour = 0;
    WORD wMinute = 0;
    WORD wSecond = 0;
    WORD wMilliseconds = 0;
};

// Units of 100 ns since the first day of 1601.
struct FILETIME {
    DWORD dwLowDateTime = 0;
    DWORD dwHighDateTime = 0;
};

union LARGE_INTEGER {
    struct {
        DWORD LowPart;
        LONG HighPart;
    } u;
    LONGLONG QuadPart;
};

DWORD GetTickCount();  // milliseconds that wrap; never 0, which callers use for "never"

void GetLocalTime(SYSTEMTIME* time);
void GetSystemTime(SYSTEMTIME* time);  // UTC

BOOL FileTimeToLocalFileTime(const FILETIME* utc, FILETIME* local);
BOOL LocalFileTimeToFileTime(const FILETIME* local, FILETIME* utc);
BOOL FileTimeToSystemTime(const FILETIME* fileTime, SYSTEMTIME* time);
BOOL SystemTimeToFileTime(const SYSTEMTIME* time, FILETIME* fileTime);
FILETIME FileTimeFromUnix(LONGLONG seconds, LONG nanoseconds);

// What is left of a time limit, for loops that wait in steps. INFINITE never runs out.
class Deadline {
  public:
    explicit Deadline(DWORD milliseconds);
    DWORD Left() const;
    bool Passed() const { return Left() == 0; }

  private:
    const DWORD limit_;
    const LONGLONG start_;
};

// For tests. All of the above follows one clock, and so do Sleep and the limits of all waits: at speed 100 a
// warm-up of 30 s takes 300 ms, or four times that under a sanitizer. SCANNING_CLOCK_SPEED sets the speed of a program
// from outside.
namespace testclock {
void SetSpeed(double speed);
void SetLocalTime(const SYSTEMTIME& time);  // runs on from there
void Advance(DWORD milliseconds);
void Restore();

LONGLONG RealNanoseconds(DWORD milliseconds);  // how long they last at the present speed
}  // namespace testclock
