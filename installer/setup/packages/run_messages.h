// What a run tells while it works: in the trace log, in the wizard's progress and, when something is wrong,
// in message boxes.
#pragma once

#include <stop_token>
#include <string>

#include "installer/setup/packages/packages.h"

namespace installer {

struct RunCancelled {};

enum class RunMessage { Error, OutOfDiskSpace, ActionStart, ActionData, Initialize, Terminate };

class RunMessages {
  public:
    RunMessages(const Messages& messages, Progress& progress, TraceLog& log, const AskUser& ask,
                std::stop_token stop)
        : messages_(messages), progress_(progress), log_(log), ask_(ask), stop_(std::move(stop)) {}

    void Tell(RunMessage message, const std::string& text);  // in the log
    // In a box with the given buttons: gives the button, 0 in silent runs.
    int Ask(Message title, const std::string& text, UINT buttons = 0);
    void Warn(const Failure& problem);                        // on the terminal, too
    int AskWhether(const Failure& reason, Message question);  // IDYES, IDNO or 0

    void StartAction(const std::string& text, std::int64_t steps);
    void Step(const std::string& file);  // throws RunCancelled once the user has cancelled
    void BeginLastSteps();  // the same for the last time: from now on nobody is asked whether to cancel

  private:
    void EndOnCancel() const;

    const Messages& messages_;
    Progress& progress_;
    TraceLog& log_;
    const AskUser& ask_;
    const std::stop_token stop_;
    std::int64_t total_ = 1;
    std::int64_t position_ = 0;
};

}  // namespace installer
