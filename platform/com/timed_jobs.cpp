/*
 * Turns a job into systemd units, a service that says what to run and a timer that says when, and
 * has systemctl enable them. ScheduleJob first makes the checks that can refuse a job, then
 * removes the earlier job of that name and writes the new one; should a later step fail, ForgetJob
 * clears away what was written. The job's name is the only link between the two functions: UnitOf
 * derives the same file names from it each time, so no list of jobs is kept here.
 */
#include "platform/com/timed_jobs.h"

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>

#include "platform/com/units.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/machine.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"
#include "platform/system/text.h"

namespace {

constexpr DWORD ERROR_SERVICE_NOT_ACTIVE = 1062;

// Names don't regard letter case; units know few characters.
std::string UnitOf(const std::string& name) {
    std::string unit = "scanning-";
    for (const char c : ToLower(name)) {
        char code[8];
        std::snprintf(code, sizeof(code), "_%02x", static_cast<unsigned char>(c));
        // "Nightly Scan" becomes "scanning-nightly_20scan". The underscore is itself written as
        // "_5f", so two names that differ in more than case don't end up with one unit.
        const bool isPlain = (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z');
        unit += isPlain ? std::string(1, c) : code;
    }
    return unit;
}

bool WriteUnit(const UnitManager& manager, const std::string& unit, const std::string& text) {
    const std::string file = manager.folder + unit;
    // The mode is set explicitly, as the umask of the process could otherwise keep others from
    // reading the unit.
    return WriteWholeFile(file, text) && chmod(file.c_str(), 0644) == 0;
}

// --- What stands in the units ---

std::string ProgramOf(const TimedJob& job) {
    const std::string found = FindProgram(job.program);
    return found.empty() ? LinuxPath(job.program) : found;  // which may come later
}

std::string UserOf(const TimedJob& job) {
    // "OFFICE\scan" gives "scan". Without a backslash rfind gives npos, and adding 1 wraps to 0,
    // which keeps the whole name.
    return job.account.substr(job.account.rfind('\\') + 1);  // behind a domain
}

bool IsForOthers(const TimedJob& job) {
    char own[256] = "";
    DWORD size = sizeof(own);
    GetUserName(own, &size);
    return !job.account.empty() && UserOf(job) != own;
}

std::string ServiceText(const TimedJob& job, const UnitManager& manager) {
    // A manager that belongs to one user runs programs as that user anyway, so the account matters
    // only for units of the machine.
    const std::string user = AreForMachine() ? UserOf(job) : "";
    std::string text = "[Unit]\nDescription=" + PlainInUnit(job.name) + "\n";
    if (job.flags & TASK_FLAG_INTERACTIVE) text += "After=" + std::string(manager.target) + "\n";
    const bool needsNetwork = job.flags & TASK_FLAG_RUN_IF_CONNECTED_TO_INTERNET;
    // network-online.target is a unit of the system's manager, so the units of users do without it
    // and rely on the ExecCondition below.
    if (needsNetwork && AreForMachine() && !manager.isForOthers)  // which may still be starting, too
        text += "Wants=network-online.target\nAfter=network-online.target\n";
    // A unit laid down for all users would run for each of them, so a condition picks the right
    // one. The system's manager gets "User=" instead and changes to that account itself.
    if (!user.empty() && manager.isForOthers) text += "ConditionUser=" + PlainInUnit(user) + "\n";
    text += "[Service]\n";
    if (!user.empty() && !manager.isForOthers) text += "User=" + PlainInUnit(user) + "\n";
    if (!job.folder.empty()) text += "WorkingDirectory=" + PlainInUnit(LinuxPath(job.folder)) + "\n";
    // A service doesn't inherit the environment of the process that scheduled it, so a root folder
    // of one's own has to be written down.
    if (HasOwnRoot()) text += "Environment=" + QuotedInUnit("SCANNING_ROOT=" + RootFolder()) + "\n";
    // Without a default route grep finds nothing and exits with 1, and systemd then skips this run
    // without counting it as a failure.
    if (needsNetwork)
        text +=
            "ExecCondition=/bin/sh -c \"(ip route show default; ip -6 route show default) | grep -q .\"\n";
    text += "ExecStart=:" + QuotedInUnit(ProgramOf(job));  // ":" leaves every "$" alone
    // Split by the rules of the command line first and quoted word by word afterwards, because
    // systemd has rules of its own for quotes and backslashes.
    if (!job.parameters.empty())
        for (const std::string& word : SplitCommandLine(job.parameters)) text += " " + QuotedInUnit(word);
    return text + "\n[Install]\nWantedBy=" + manager.target + "\n";
}

// Days 0x22 have bits 1 and 5 set, so a weekly trigger at 7:30 gives "Mon,Fri *-*-* 07:30". The
// begin date is used for a single run alone.
std::string WhenOf(const TASK_TRIGGER& trigger) {
    constexpr const char* days[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
    std::string names;
    for (int day = 0; day < 7; ++day)
        if (trigger.Type.rgfDaysOfTheWeek >> day & 1)
            names += (names.empty() ? "" : ",") + std::string(days[day]);
    char text[40];
    if (trigger.TriggerType == TASK_TIME_TRIGGER_ONCE) {
        std::snprintf(text, sizeof(text), "%04d-%02d-%02d %02d:%02d", trigger.wBeginYear, trigger.wBeginMonth,
                      trigger.wBeginDay, trigger.wStartHour, trigger.wStartMinute);
        return text;
    }
    std::snprintf(text, sizeof(text), "*-*-* %02d:%02d", trigger.wStartHour, trigger.wStartMinute);
    return trigger.TriggerType == TASK_TIME_TRIGGER_WEEKLY ? names + " " + text : text;
}

// systemd takes signs in front of a program's name for orders, such as to run it as root after all.
bool HasProgram(const TimedJob& job) {
    // Looks at the same text that ServiceText puts behind "ExecStart=", so what is checked is what
    // systemd gets. "+/usr/bin/scan" is refused, and so is an empty name.
    const std::string program = ProgramOf(job);
    return !program.empty() && (program[0] == '/' || std::isalnum(static_cast<unsigned char>(program[0])));
}

// WhenOf has no way to say "every second week". A weekly trigger without days would leave the
// names of days out and so run daily.
bool CanBeTold(const TASK_TRIGGER& trigger) {
    return trigger.Type.Interval <= 1 &&
           (trigger.TriggerType != TASK_TIME_TRIGGER_WEEKLY || trigger.Type.rgfDaysOfTheWeek != 0);
}

}  // namespace

HRESULT ScheduleJob(const TimedJob& job) {
    if (!std::ranges::all_of(job.triggers, CanBeTold) || !HasProgram(job)) return E_INVALIDARG;
    if (!AreForMachine() && IsForOthers(job)) return HRESULT_FROM_WIN32(ERROR_ACCESS_DENIED);
    if (!job.account.empty() && !getpwnam(UserOf(job).c_str()))
        return HRESULT_FROM_WIN32(ERROR_LOGON_FAILURE);
    const bool isOff = job.flags & TASK_FLAG_DISABLED;
    // Asked before ForgetJob, so that an earlier job survives when systemd doesn't answer. A
    // disabled job needs no systemd: its units are removed and none are written.
    if (!isOff && !ControlUnits(UnitManagers().front(), "show --property=Version"))
        return HRESULT_FROM_WIN32(ERROR_SERVICE_NOT_ACTIVE);
    ForgetJob(job.name);
    if (isOff) return S_OK;

    std::string times;
    bool startsWithTarget = false, isAtLogOn = false;
    for (const TASK_TRIGGER& trigger : job.triggers) {
        // Times become lines of the timer, which may hold several. The other triggers have no
        // time, so for them the service itself is enabled and starts along with its target.
        const bool isTime = trigger.TriggerType < TASK_EVENT_TRIGGER_AT_SYSTEMSTART;
        if (isTime) times += "OnCalendar=" + WhenOf(trigger) + "\n";
        startsWithTarget = startsWithTarget || !isTime;
        isAtLogOn = isAtLogOn || trigger.TriggerType == TASK_EVENT_TRIGGER_AT_LOGON;
    }
    // Who shows windows needs the desktop of a user.
    const bool hasWindows = job.flags & TASK_FLAG_INTERACTIVE;
    UnitManager manager = isAtLogOn || hasWindows ? UnitManagers().back() : UnitManagers().front();
    // Changes the copy made for this job, which ServiceText then uses for both "After=" and
    // "WantedBy=".
    if (hasWindows) manager.target = "graphical-session.target";
    const std::string unit = UnitOf(job.name);
    const std::string timer = "[Timer]\n" + times + "[Install]\nWantedBy=timers.target\n";
    // The order matters: the files must exist before daemon-reload makes systemd read them, and
    // enabling comes last. The first failure ends the chain. Without times no timer is written,
    // and a job without triggers leaves just its service. Units for others are enabled but neither
    // reloaded nor started at once.
    const bool isKnown =
        WriteUnit(manager, unit + ".service", ServiceText(job, manager)) &&
        (times.empty() || WriteUnit(manager, unit + ".timer", timer)) &&
        (manager.isForOthers || ControlUnits(manager, "daemon-reload")) &&
        (times.empty() ||
         ControlUnits(manager, (manager.isForOthers ? "enable " : "enable --now ") + unit + ".timer")) &&
        (!startsWithTarget || ControlUnits(manager, "enable " + unit + ".service"));
    if (isKnown) return S_OK;
    ForgetJob(job.name);
    return HRESULT_FROM_WIN32(ERROR_SERVICE_NOT_ACTIVE);
}

void ForgetJob(const std::string& name) {
    // Flags and triggers decide which manager gets a job, so an earlier one of the same name may
    // lie with a manager other than the new one.
    for (const UnitManager& manager : UnitManagers()) {
        // The timer goes first, so that it can't start the service while that is being removed.
        for (const char* kind : {".timer", ".service"}) {
            const std::string unit = UnitOf(name) + kind, file = manager.folder + unit;
            if (GetFileAttributes(file.c_str()) == INVALID_FILE_ATTRIBUTES) continue;
            // Comes before the file is deleted, as systemctl has to find the unit to disable it.
            // The answer isn't looked at: the file goes even when systemctl fails.
            ControlUnits(manager, "disable " + unit);
            // A program that is running ends by itself.
            if (!manager.isForOthers && unit.ends_with(".timer")) ControlUnits(manager, "stop " + unit);
            DeleteFile(file.c_str());
        }
    }
}
