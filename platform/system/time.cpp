/*
 * Serves ticks, dates, sleeps and deadlines from one clock of the process, which tests can set,
 * advance and speed up. While the clock is real, ticks come from the monotonic clock and dates
 * from the machine's date, both in units of 100 ns. Otherwise both are computed from the monotonic
 * clock. A change of speed or time first rebases the clock at the present moment, so that what has
 * passed keeps its old speed. Conversions of dates go through a signed 64-bit count of ticks.
 */
#include "platform/system/time.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <ctime>

#include "platform/system/errors.h"
#include "platform/system/numbers.h"
#include "platform/system/sync.h"

namespace {

constexpr LONGLONG ticksPerSecond = 10'000'000;                  // FILETIME counts 100 ns
constexpr LONGLONG unixEpoch = 11'644'473'600 * ticksPerSecond;  // 1601 to 1970

LONGLONG RealTicks() {
    timespec now = {};
    clock_gettime(CLOCK_MONOTONIC, &now);
    return now.tv_sec * ticksPerSecond + now.tv_nsec / 100;
}

LONGLONG RealDate() {
    timespec now = {};
    clock_gettime(CLOCK_REALTIME, &now);
    return unixEpoch + now.tv_sec * ticksPerSecond + now.tv_nsec / 100;
}

double SpeedFromOutside() {
    const char* text = std::getenv("SCANNING_CLOCK_SPEED");
    const double speed = text ? ReadNumber(text) : 1;
    // Whatever isn't above 0 becomes 1, because RealNanoseconds divides by the speed.
    return speed > 0 ? speed : 1;
}

// Clock time is `base + (real - start) * speed`.
struct Clock {
    // The initialisers build on each other in the order of declaration: base and dateOffset need
    // start, and real needs speed.
    std::atomic<double> speed = SpeedFromOutside();
    std::atomic<LONGLONG> start = RealTicks();
    std::atomic<LONGLONG> base = start.load();
    std::atomic<LONGLONG> dateOffset = RealDate() - start;
    std::atomic<bool> real = speed == 1;  // the plain clock, which follows corrections of the machine's date
};

// Made at the first call, so it is ready even for a static initialiser in another file.
Clock& TheClock() {
    static Clock clock;
    return clock;
}

LONGLONG Ticks() {
    const Clock& clock = TheClock();
    const LONGLONG now = RealTicks();
    if (clock.real) return now;
    // At speed 100, 3,000,000 real ticks (300 ms) since start add 300,000,000 ticks, which is 30
    // s.
    return clock.base + static_cast<LONGLONG>(static_cast<double>(now - clock.start) * clock.speed);
}

LONGLONG Date() {
    return TheClock().real ? RealDate() : Ticks() + TheClock().dateOffset;
}

LONGLONG ToNumber(const FILETIME& time) {
    // The high half is widened before the shift, as a 32-bit value can't be shifted by 32. A set
    // top bit makes the result negative, which FileTimeToSystemTime rejects.
    return static_cast<LONGLONG>(static_cast<ULONGLONG>(time.dwHighDateTime) << 32 | time.dwLowDateTime);
}

FILETIME ToFileTime(LONGLONG number) {
    return {static_cast<DWORD>(number), static_cast<DWORD>(static_cast<ULONGLONG>(number) >> 32)};
}

// How far local time is ahead of UTC at a moment, in ticks.
LONGLONG LocalOffset(LONGLONG date) {
    const std::time_t seconds = (date - unixEpoch) / ticksPerSecond;
    std::tm local = {};
    tzset();  // the user may be in another time zone by now
    localtime_r(&seconds, &local);
    // tm_gmtoff is in seconds and includes daylight saving time at that moment: two hours ahead is
    // 7200, or 72,000,000,000 ticks.
    return local.tm_gmtoff * ticksPerSecond;
}

void ToSystemTime(LONGLONG date, SYSTEMTIME* time) {
    const FILETIME fileTime = ToFileTime(date);
    FileTimeToSystemTime(&fileTime, time);
}

}  // namespace

DWORD GetTickCount() {
    // The cast keeps the low 32 bits, so the count wraps after about 49.7 days.
    const DWORD count = static_cast<DWORD>(Ticks() / (ticksPerSecond / 1000));
    return count ? count : 1;
}

void GetSystemTime(SYSTEMTIME* time) {
    ToSystemTime(Date(), time);
}

void GetLocalTime(SYSTEMTIME* time) {
    const LONGLONG date = Date();
    ToSystemTime(date + LocalOffset(date), time);
}

BOOL FileTimeToLocalFileTime(const FILETIME* utc, FILETIME* local) {
    const LONGLONG date = ToNumber(*utc);
    *local = ToFileTime(date + LocalOffset(date));
    return TRUE;
}

// The offset depends on the UTC moment, which is what we want to find. So the inner call takes
// local time for UTC to get an estimate, and the outer one looks up the offset there. Say clocks
// go from one to two hours ahead at 01:00 UTC: for 01:30 local, the inner offset is two hours, the
// estimate 23:30, the offset there one hour, and the result 00:30, which is right.
BOOL LocalFileTimeToFileTime(const FILETIME* local, FILETIME* utc) {
    const LONGLONG date = ToNumber(*local);
    *utc = ToFileTime(date - LocalOffset(date - LocalOffset(date)));
    return TRUE;
}

BOOL FileTimeToSystemTime(const FILETIME* fileTime, SYSTEMTIME* time) {
    using namespace std::chrono;
    const LONGLONG date = ToNumber(*fileTime);
    if (date < 0) return Fail(ERROR_INVALID_PARAMETER);
    const sys_time<milliseconds> moment(milliseconds((date - unixEpoch) / (ticksPerSecond / 1000)));
    // Rounds down, not towards zero: 1 ms before 1970 belongs to 31 December 1969, at
    // 23:59:59.999, and the time of day is never negative.
    const auto day = floor<days>(moment);
    const year_month_day calendar(day);
    const hh_mm_ss clock(moment - day);
    *time = {.wYear = static_cast<WORD>(static_cast<int>(calendar.year())),
             .wMonth = static_cast<WORD>(static_cast<unsigned>(calendar.month())),
             .wDayOfWeek = static_cast<WORD>(weekday(day).c_encoding()),
             .wDay = static_cast<WORD>(static_cast<unsigned>(calendar.day())),
             .wHour = static_cast<WORD>(clock.hours().count()),
             .wMinute = static_cast<WORD>(clock.minutes().count()),
             .wSecond = static_cast<WORD>(clock.seconds().count()),
             .wMilliseconds = static_cast<WORD>(clock.subseconds().count())};
    return TRUE;
}

BOOL SystemTimeToFileTime(const SYSTEMTIME* time, FILETIME* fileTime) {
    using namespace std::chrono;
    const year_month_day calendar(year(time->wYear), month(time->wMonth), day(time->wDay));
    // Refuses days that the calendar lacks, such as 30 February, and years before FILETIME begins.
    // wDayOfWeek is ignored.
    if (!calendar.ok() || time->wYear < 1601 || time->wHour > 23 || time->wMinute > 59 ||
        time->wSecond > 59 || time->wMilliseconds > 999)
        return Fail(ERROR_INVALID_PARAMETER);
    const auto moment = sys_days(calendar) + hours(time->wHour) + minutes(time->wMinute) +
                        seconds(time->wSecond) + milliseconds(time->wMilliseconds);
    *fileTime = ToFileTime(unixEpoch + moment.time_since_epoch().count() * (ticksPerSecond / 1000));
    return TRUE;
}

FILETIME FileTimeFromUnix(LONGLONG seconds, LONG nanoseconds) {
    return ToFileTime(unixEpoch + seconds * ticksPerSecond + nanoseconds / 100);
}

Deadline::Deadline(DWORD milliseconds) : limit_(milliseconds), start_(Ticks()) {}

DWORD Deadline::Left() const {
    // Without this line INFINITE would be a limit like others and shrink with each call.
    if (limit_ == INFINITE) return INFINITE;
    const LONGLONG passed = (Ticks() - start_) / (ticksPerSecond / 1000);
    return passed >= limit_ ? 0 : limit_ - static_cast<DWORD>(passed);
}

void Sleep(DWORD milliseconds) {
    // Fixed at the start: a later change of speed doesn't alter a sleep that has begun.
    const LONGLONG duration = testclock::RealNanoseconds(milliseconds);
    timespec left = {duration / 1'000'000'000, duration % 1'000'000'000};
    // A signal ends nanosleep early and leaves the rest in left, so the loop sleeps on for just
    // that.
    while (nanosleep(&left, &left) != 0) {
    }
}

namespace testclock {

static void GoOnAt(double speed) {
    Clock& clock = TheClock();
    // Both are read by the old settings, before the lines below replace them.
    const LONGLONG date = Date(), now = Ticks();
    clock.start = RealTicks();
    clock.base = now;
    clock.dateOffset = date - now;
    clock.speed = speed;
    clock.real = false;
}

void SetSpeed(double speed) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    // 100 becomes 25, while 2 becomes 1 and not 0.5.
    if (speed > 1) speed = std::max(1.0, speed / 4);  // what is to happen in time takes that much longer
#endif
    GoOnAt(speed);
}

void SetLocalTime(const SYSTEMTIME& time) {
    FILETIME local = {}, utc = {};
    if (!SystemTimeToFileTime(&time, &local)) return;
    LocalFileTimeToFileTime(&local, &utc);
    // Has to come first: it takes the clock off the real date, which would ignore dateOffset, and
    // it sets dateOffset itself.
    GoOnAt(TheClock().speed);
    TheClock().dateOffset = ToNumber(utc) - Ticks();
}

void Advance(DWORD milliseconds) {
    GoOnAt(TheClock().speed);
    // Dates move along, as they are ticks plus dateOffset.
    TheClock().base += milliseconds * (ticksPerSecond / 1000);
}

void Restore() {
    // RealNanoseconds uses the speed even when the clock is real. The other fields may stay, as
    // GoOnAt sets them anew.
    TheClock().speed = 1;
    TheClock().real = true;
}

LONGLONG RealNanoseconds(DWORD milliseconds) {
    return static_cast<LONGLONG>(milliseconds * 1e6 / TheClock().speed);
}

}  // namespace testclock
