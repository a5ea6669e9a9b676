#include "drivers/wendrel/osprey/skip_log.h"

#include <algorithm>

#include "drivers/wendrel/osprey/driver.h"
#include "platform/system/time.h"

// A full disk is noticed with the line that doesn't fit any more.
static void CheckWritten(std::FILE* file, int length) {
    if (length < 0 || std::fflush(file) != 0) throw error::LogFailed;
}

SkipLog::SkipLog(const std::string& folder, const std::string& scanner) {
    constexpr std::size_t makersName = 10;  // and the beginning of the model's
    const std::string model = scanner.substr(std::min(makersName, scanner.size()));
    file_ = OpenStream(folder + model + "_OSKA_SkipLog.txt", "w");
    SYSTEMTIME now;
    GetLocalTime(&now);
    if (!file_) throw error::LogFailed;
    CheckWritten(file_.get(), std::fprintf(file_.get(), "Removed Page List\n%d.%d.%d %d:%d:%d\n\n", now.wYear,
                                           now.wMonth, now.wDay, now.wHour, now.wMinute, now.wSecond));
}

void SkipLog::End() {
    if (file_) std::fputs("------------------\n", file_.get());
    file_.reset();
}

void SkipLog::Add(int sheet, bool isFront) {
    if (!file_) return;
    CheckWritten(file_.get(),
                 std::fprintf(file_.get(), "%3d Page - %s\n", sheet, isFront ? "Front" : "Back"));
    pages_.push_back({sheet, isFront});
}
