#include "installer/setup/packages/run_messages.h"

#include <algorithm>
#include <cstdio>

#include "installer/script/files.h"
#include "platform/window/dialog.h"

namespace installer {

// In the log, by RunMessage.
static constexpr const char* labels[] = {"ERROR",       "Out of disk space", "Action start",
                                         "Action data", "Initialize",        "Terminate"};

void RunMessages::Tell(RunMessage message, const std::string& text) {
    log_.WriteTraceLog("      " + std::string(labels[static_cast<int>(message)]) + ": " + text);
}

void RunMessages::Warn(const Failure& problem) {
    Tell(RunMessage::ActionData, problem.what());
    std::fprintf(stderr, "%s\n", messages_.TextOf(problem).c_str());
}

int RunMessages::Ask(Message title, const std::string& text, UINT buttons) {
    return ask_ ? ask_(messages_[title] + "\r\r" + text, MB_ICONERROR | buttons) : 0;
}

int RunMessages::AskWhether(const Failure& reason, Message question) {
    Tell(RunMessage::ActionData, reason.what());
    return Ask(Message::Warning, messages_.TextOf(reason) + "\r\r" + messages_[question],
               MB_ICONWARNING | MB_YESNO | MB_DEFBUTTON2);
}

void RunMessages::StartAction(const std::string& text, std::int64_t steps) {
    Tell(RunMessage::ActionStart, text);
    total_ = std::max<std::int64_t>(steps, 1);
    position_ = 0;
    progress_.SetProgressValues("$IGNORE$", 0, 0, total_);
}

void RunMessages::EndOnCancel() const {
    progress_.WaitForAnswer();
    if (stop_.stop_requested() || progress_.IsCancelled()) throw RunCancelled();
}

void RunMessages::BeginLastSteps() {
    if (!progress_.BeginLastSteps() || stop_.stop_requested()) throw RunCancelled();
}

void RunMessages::Step(const std::string& file) {
    EndOnCancel();
    Tell(RunMessage::ActionData, file);
    progress_.SetProgressValues(FileNameOf(file), ++position_, 0, total_);
}

}  // namespace installer
