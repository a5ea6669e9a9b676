#include "installer/setup/packages/run_messages.h"

#include <algorithm>

#include "platform/window/dialog.h"

namespace installer {

namespace {

struct Kind {
    const char* label;
    UINT icon;  // of its message box; 0: it has none
};

const Kind& KindOf(RunMessage message) {
    static constexpr Kind kinds[] = {
        {"ERROR", MB_ICONERROR}, {"Out of disk space", MB_ICONERROR},
        {"Action start", 0},     {"Action data", 0},
        {"Initialize", 0},       {"Terminate", 0},
    };
    return kinds[static_cast<int>(message)];
}

}  // namespace

int RunMessages::Tell(RunMessage message, const std::string& text, UINT buttons) {
    const Kind& kind = KindOf(message);
    log_.WriteTraceLog("      " + std::string(kind.label) + ": " + text);
    return kind.icon && ask_ ? ask_(std::string(kind.label) + "\r\r" + text, kind.icon | buttons) : 0;
}

void RunMessages::StartAction(const std::string& text, std::int64_t steps) {
    Tell(RunMessage::ActionStart, text);
    total_ = std::max<std::int64_t>(steps, 1);
    position_ = 0;
    progress_.SetProgressValues(text, 0, 0, total_);
}

void RunMessages::Step(const std::string& text) {
    if (stop_.stop_requested()) throw RunCancelled();
    Tell(RunMessage::ActionData, text);
    progress_.SetProgressValues(text, ++position_, 0, total_);
}

}  // namespace installer
