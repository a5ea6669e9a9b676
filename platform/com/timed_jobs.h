// Jobs that this machine starts by itself: units of systemd. Those of an ordinary user run while he is logged on.
#pragma once

#include <string>
#include <vector>

#include "platform/com/task_scheduler.h"

struct TimedJob {
    std::string name;
    std::string program, folder;
    std::string parameters;  // a command line
    std::string account;     // "" is the user himself; only root can name others
    DWORD flags = 0;         // what is said of idle computers and batteries isn't looked at
    std::vector<TASK_TRIGGER> triggers;
};

// Takes the place of an earlier one of that name. ERROR_SERVICE_NOT_ACTIVE when no systemd serves this user.
HRESULT ScheduleJob(const TimedJob& job);
void ForgetJob(const std::string& name);
