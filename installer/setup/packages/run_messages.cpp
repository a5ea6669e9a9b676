#include "installer/setup/packages/run_messages.h"

#include <algorithm>
#include <optional>

#include "installer/script/files.h"
#include "platform/window/dialog.h"

namespace installer {

namespace {

struct Kind {
    const char* label;               // in the trace log
    std::optional<Message> title{};  // of its message box; nothing: it has none
};

const Kind& KindOf(RunMessage message) {
    static constexpr Kind kinds[] = {
        {"ERROR", Message::Error},
        {"Out of disk space", Message::OutOfDiskSpace},
        {"Action start"},
        {"Action data"},
        {"Initialize"},
        {"Terminate"},
    };
    return kinds[static_cast<int>(message)];
}

}  // namespace

int RunMessages::Tell(RunMessage message, const std::string& text, UINT buttons) {
    const Kind& kind = KindOf(message);
    log_.WriteTraceLog("      " + std::string(kind.label) + ": " + text);
    return kind.title && ask_ ? ask_(messages_[*kind.title] + "\r\r" + text, MB_ICONERROR | buttons) : 0;
}

void RunMessages::StartAction(const std::string& text, std::int64_t steps) {
    Tell(RunMessage::ActionStart, text);
    total_ = std::max<std::int64_t>(steps, 1);
    position_ = 0;
    progress_.SetProgressValues("$IGNORE$", 0, 0, total_);
}

void RunMessages::Step(const std::string& file) {
    if (stop_.stop_requested()) throw RunCancelled();
    Tell(RunMessage::ActionData, file);
    progress_.SetProgressValues(FileNameOf(file), ++position_, 0, total_);
}

}  // namespace installer
