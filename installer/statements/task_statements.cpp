// Programs that are to run at set times.
#include <sstream>

#include "installer/script/files.h"
#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "platform/com/task_scheduler.h"
#include "platform/system/text.h"
#include "platform/system/time.h"

namespace installer {

namespace {

void Require(HRESULT result, const std::string& problem) {
    if (FAILED(result)) throw StatementError(WithReason(problem, result));
}

ComPtr<ITaskScheduler> OpenScheduler(std::string computer) {
    ComPtr<ITaskScheduler> scheduler;
    Require(CreateObject(CLSID_CTaskScheduler, scheduler), "Task Scheduler service is not running.");
    if (computer.empty()) return scheduler;
    if (!computer.starts_with("\\\\")) computer.insert(0, "\\\\");
    Require(scheduler->SetTargetComputer(Widen(computer).c_str()),
            "The task scheduler of \"" + computer + "\" can't be reached.");
    return scheduler;
}

// The one of that name, or a new one.
ComPtr<ITask> OpenTask(ITaskScheduler& scheduler, const std::string& name) {
    const std::u16string wideName = Widen(name);
    ComPtr<IUnknown> task;
    if (FAILED(scheduler.Activate(wideName.c_str(), ITask::iid, task.Out()))) {
        Require(scheduler.NewWorkItem(wideName.c_str(), CLSID_CTask, ITask::iid, task.Out()),
                "Could not activate \"" + name + "\" task.");
    }
    return task.As<ITask>();
}

// --- When ---

struct TimeOfDay {
    int hour, minute;
};

// "7:30 PM", "19:30:00"
std::optional<TimeOfDay> ParseTimeOfDay(const std::string& text) {
    std::istringstream stream(text);
    int parts[3] = {};  // hour, minute, second
    int count = 0;
    do {
        if (!(stream >> parts[count++])) return std::nullopt;
    } while (count < 3 && stream.peek() == ':' && stream.get());
    std::string half, rest;
    stream >> half >> rest;
    half = ToUpper(half);
    const bool isHalf = half == "AM" || half == "PM";
    auto [hour, minute, second] = parts;
    const bool fits = isHalf ? hour >= 1 && hour <= 12 : half.empty() && hour >= 0 && hour < 24;
    if (!fits || !rest.empty() || minute < 0 || minute > 59 || second < 0 || second > 59) return std::nullopt;
    if (isHalf) hour = hour % 12 + (half == "PM" ? 12 : 0);
    return TimeOfDay{hour, minute};
}

// The first day of the week that the text names; 0 when it names none.
WORD DayMask(const std::string& text) {
    constexpr std::pair<const char*, WORD> days[] = {{"monday", 0x2},    {"tuesday", 0x4}, {"wednesday", 0x8},
                                                     {"thursday", 0x10}, {"friday", 0x20}, {"saturday", 0x40},
                                                     {"sunday", 0x1}};
    for (const auto& [day, mask] : days) {
        if (FindText(text, day, true) != text.npos) return mask;
    }
    return 0;
}

TASK_TRIGGER ReadTrigger(const Call& call) {
    SYSTEMTIME now;
    GetLocalTime(&now);
    TASK_TRIGGER trigger{.wBeginYear = now.wYear, .wBeginMonth = now.wMonth, .wBeginDay = now.wDay};
    if (call.IsExactlyTrue(5)) {
        const TimeOfDay start = ParseTimeOfDay(call.Text(7)).value_or(TimeOfDay{now.wHour, now.wMinute});
        trigger.wStartHour = static_cast<WORD>(start.hour);
        trigger.wStartMinute = static_cast<WORD>(start.minute);
        const std::string days = call.Text(6);
        const WORD day = DayMask(days);
        const bool isDaily = day == 0 && FindText(days, "every day", true) != days.npos;
        const auto today = static_cast<WORD>(1 << now.wDayOfWeek);
        trigger.TriggerType = isDaily ? TASK_TIME_TRIGGER_DAILY : TASK_TIME_TRIGGER_WEEKLY;
        trigger.Type = {.Interval = 1, .rgfDaysOfTheWeek = day == 0 && !isDaily ? today : day};
    }
    if (call.IsExactlyTrue(4)) trigger.TriggerType = TASK_EVENT_TRIGGER_AT_LOGON;
    if (call.IsExactlyTrue(3)) trigger.TriggerType = TASK_EVENT_TRIGGER_AT_SYSTEMSTART;
    return trigger;
}

void ReplaceTriggers(ITask& task, const TASK_TRIGGER& record) {
    constexpr const char* problem = "The task's time can't be set.";
    WORD count = 0;
    Require(task.GetTriggerCount(&count), problem);
    while (count > 0) Require(task.DeleteTrigger(--count), problem);
    ComPtr<ITaskTrigger> trigger;
    Require(task.CreateTrigger(&count, trigger.Out()), problem);
    Require(trigger->SetTrigger(&record), problem);
}

}  // namespace

// --- The statements ---

static void ScheduleTask(Call& call) {
    const ApartmentScope apartment;
    const ComPtr<ITaskScheduler> scheduler = OpenScheduler(call.Text(2));
    const std::string name = call.Text(1);
    const ComPtr<ITask> task = OpenTask(*scheduler, name);

    DWORD flags = TASK_FLAG_RUN_ONLY_IF_LOGGED_ON;
    if (call.IsExactlyTrue(8)) flags |= TASK_FLAG_RUN_IF_CONNECTED_TO_INTERNET;
    if (call.IsExactlyTrue(9)) flags |= TASK_FLAG_INTERACTIVE;
    const std::u16string account = Widen(call.Text(13));
    const std::u16string password = Widen(call.Text(14));
    const std::string program = call.Text(10);
    if (account.empty() && !FolderOf(program).empty() && !IsSafeForPrograms(program))
        throw StatementError("Root doesn't start \"" + program + "\", which others can change.");

    Require(task->SetApplicationName(Widen(program).c_str()), "The task's program can't be set.");
    Require(task->SetWorkingDirectory(Widen(call.Text(11)).c_str()), "The task's folder can't be set.");
    Require(task->SetParameters(Widen(call.Text(12)).c_str()), "The task's parameters can't be set.");
    Require(task->SetFlags(flags), "The task's conditions can't be set.");
    ReplaceTriggers(*task, ReadTrigger(call));
    Require(task->SetAccountInformation(account.c_str(), password.empty() ? nullptr : password.c_str()),
            "The task's user can't be set.");
    Require(task.As<IPersistFile>()->Save(nullptr, TRUE),
            "This computer's systemd doesn't take the task \"" + name + "\".");
    call.Tell("The task \"" + name + "\" is scheduled.");
}

static void DeleteScheduledTask(Call& call) {
    const ApartmentScope apartment;
    const std::string name = call.Text(1);
    const ComPtr<ITaskScheduler> scheduler = OpenScheduler(call.Text(2));
    Require(scheduler->Delete(Widen(name).c_str()), "The task \"" + name + "\" can't be deleted.");
    call.Tell("The task \"" + name + "\" is deleted.");
}

const Statements& TaskStatements() {
    static const Statements rows{
        {.name = "Schedule Task",
         .does = "Runs a program at times: \"every day\" or a day of the week, and a time as \"7:30 PM\".",
         .parameters = {normal.Localised(1)("task"), normal("computer"), normal("when the computer starts"),
                        normal("when the user logs on"), normal("at times"), normal("day"), normal("time"),
                        normal("only with a connection"), normal("may show windows"), path("program"),
                        path("working folder"), commandLine("arguments"), normal("user"), text("password")},
         .run = ScheduleTask},
        {.name = "Delete Scheduled Task",
         .does = "Ends that.",
         .parameters = {normal.Localised(1)("task"), normal("computer")},
         .run = DeleteScheduledTask},
    };
    return rows;
}

}  // namespace installer
