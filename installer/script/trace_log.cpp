#include "installer/script/trace_log.h"

#include "platform/system/files.h"
#include "platform/system/held_path.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace installer {

void TraceLog::SetFile(const std::string& file) {
    const std::lock_guard guard(lock_);
    file_ = file;
}

std::string TraceLog::File() const {
    const std::lock_guard guard(lock_);
    return file_;
}

void TraceLog::WriteTraceLog(const std::string& line) {
    const std::lock_guard guard(lock_);
    if (file_.empty()) return;
    const HeldPath held(LinuxPath(file_));
    const Stream stream = OpenStream(held.Place(), started_.contains(file_) ? "ab" : "wb");
    if (!stream) return;
    std::string bytes = started_.insert(file_).second ? "\xFF\xFE" : "";  // tells viewers that it is UTF-16
    for (const char16_t unit : Widen(line + "\r\n")) {
        bytes += static_cast<char>(unit & 0xFF);
        bytes += static_cast<char>(unit >> 8);
    }
    std::fwrite(bytes.data(), 1, bytes.size(), stream.get());
}

TraceSection::TraceSection(TraceLog& log, std::string indent, std::string name)
    : log_(log), indent_(std::move(indent)), name_(std::move(name)) {
    log_.WriteTraceLog(indent_ + "<" + name_ + ">");
}
TraceSection::~TraceSection() {
    log_.WriteTraceLog(indent_ + "</" + name_ + ">");
}

}  // namespace installer
