/*
 * Writes a driver's log, its cheque lines and the raw data of sheets to files in the temporary
 * folder. StartLog reads the switches into state that the module shares; until then nothing is
 * written. Log checks the mode, puts the time before the text and hands the line to a LogFile,
 * which holds its lock for the whole line so that threads can log side by side. LogStep goes
 * through Log as well.
 */
#include "drivers/brisca/trace.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <mutex>
#include <vector>

#include "kit/module/module.h"
#include "platform/system/fill_in.h"
#include "platform/system/paths.h"
#include "platform/system/threads.h"
#include "platform/system/time.h"

namespace brisca {

namespace {

constexpr char lineEnd[] = "\r\n";

std::string Now() {
    SYSTEMTIME time;
    GetLocalTime(&time);
    return FillIn("%04d/%02d/%02d %02d:%02d:%02d.%03d  ", {time.wYear, time.wMonth, time.wDay, time.wHour,
                                                           time.wMinute, time.wSecond, time.wMilliseconds});
}

// One file and the older ones that made place for it.
class LogFile {
  public:
    void SetName(const std::string& name) {
        const std::lock_guard lock(lock_);
        name_ = name;
    }

    enum class Growth { ToSize = 1, OncePerProgram, ForEver };

    void Write(const std::string& line, Growth growth) {
        const std::lock_guard lock(lock_);
        const bool keepsOpen = growth != Growth::ToSize;
        // OncePerProgram counts no lines: it is due while no file is open, which is so at the
        // first write. ToSize looks at the file with every 101st line, when `lines_` passes 100.
        const bool isFull = growth == Growth::OncePerProgram ? !file_ : ++lines_ > linesBetweenChecks;
        if (growth != Growth::ForEver && isFull) BeginNew(keepsOpen);
        // With ToSize the file is opened and closed for each line, so it is closed whenever
        // BeginNew renames it. The other two keep it open and flush, so that a line outlasts a
        // crash of the program.
        if (!keepsOpen || !file_) file_ = OpenStream(Path(""), "ab");
        if (!file_) return;
        std::fputs((line + lineEnd).c_str(), file_.get());
        keepsOpen ? static_cast<void>(std::fflush(file_.get())) : file_.reset();
    }

  private:
    static constexpr int linesBetweenChecks = 100, oldest = 10;
    static constexpr DWORD largest = 0x80000;

    std::string Path(const std::string& generation) const {
        return TempFolder() + "\\" + name_ + generation + ".LOG";
    }

    void BeginNew(bool always) {
        lines_ = 0;
        WIN32_FIND_DATA found;
        const HANDLE search = FindFirstFile(Path("").c_str(), &found);
        if (search == INVALID_HANDLE_VALUE) return;
        FindClose(search);
        if (!always && found.nFileSizeLow < largest) return;
        // Twelve names, newest first: name.LOG, then name0.LOG to name10.LOG. What was name.LOG
        // becomes name0.LOG, and the old name10.LOG is deleted.
        std::vector<std::string> files{Path("")};
        for (int generation = 0; generation <= oldest; ++generation)
            files.push_back(Path(std::to_string(generation)));
        MakePlace(files);
    }

    std::mutex lock_;
    std::string name_;
    int lines_ = 0;
    Stream file_;
};

struct Logs {
    LogFile driver, cheques;
    std::atomic<int> mode = 0;  // "WriteLog"
    std::atomic<bool> hasCheques = false, hasImages = false;
    std::atomic<const LogHabits*> habits = nullptr;  // once it was started
};

Logs& TheLogs() {
    static Logs logs;
    return logs;
}

}  // namespace

void StartLog(const LogHabits& habits) {
    Logs& logs = TheLogs();
    logs.driver.SetName(habits.file);
    logs.cheques.SetName("MICR");
    // Must be set before the mode: Log and LogEnd follow this pointer as soon as the mode is not
    // 0.
    logs.habits = &habits;
    logs.mode = ReadDriverNumber("WriteLog");
    logs.hasCheques = logs.mode != 0 || ReadDriverNumber("MICRLog") != 0;
    logs.hasImages = ReadDriverNumber("WriteImage") != 0;
}

void StopLog() {
    TheLogs().mode = 0;
}

bool IsLogging() {
    return TheLogs().mode != 0;
}

void Log(std::string_view text) {
    Logs& logs = TheLogs();
    if (logs.mode == 0) return;
    std::string line;
    if (!text.empty()) {
        const std::string thread =
            logs.habits.load()->showsThread ? FillIn("[%08x]  ", {GetCurrentThreadId()}) : "";
        line = Now() + thread + std::string(text);
    }
    // The values of Growth are those of "WriteLog"; anything above 3 counts as 3, ForEver. An
    // empty text arrives here as a blank line without a time.
    logs.driver.Write(line, static_cast<LogFile::Growth>(std::min(logs.mode.load(), 3)));
}

// ---- Steps

namespace {

void LogEnd(std::string_view name, const char* StepWords::*end) {
    if (!IsLogging()) return;
    const auto isAbout = [&](const StepWords& row) { return row.step.empty() || row.step == name; };
    // The first row that fits wins, so the row with the empty step has to be the last. It also has
    // to be there, as the result is used without a check for the end.
    Log(std::string(name) + *std::ranges::find_if(TheLogs().habits.load()->words, isAbout).*end);
}

}  // namespace

LogStep::LogStep(std::string_view name) : name_(name) {
    LogEnd(name_, &StepWords::begins);
}

LogStep::~LogStep() {
    // An exception that leaves the step raises the count above the one noted at its beginning.
    // Comparing counts, not asking for zero, lets a step that runs during another's unwinding
    // still log its end.
    if (std::uncaught_exceptions() == failures_) LogEnd(name_, &StepWords::ends);
}

// ---- Files

void MakePlace(std::span<const std::string> newestFirst) {
    DeleteFile(newestFirst.back().c_str());
    // Goes from the oldest to the newest, because MoveFile does not replace a file: each name has
    // to be free before the next file moves into it.
    for (std::size_t older = newestFirst.size() - 1; older > 0; --older)
        MoveFile(newestFirst[older - 1].c_str(), newestFirst[older].c_str());
}

std::string ToHex(std::span<const std::uint8_t> bytes) {
    constexpr char digits[] = "0123456789ABCDEF";
    constexpr std::size_t most = 128;
    std::string text;
    // Each byte gives three characters: 0x1F becomes "1F" and a space.
    for (const std::uint8_t byte : bytes.first(std::min(bytes.size(), most)))
        text += {digits[byte >> 4], digits[byte & 15], ' '};
    return bytes.size() > most ? text + "..." : text;
}

void LogChequeLine(std::string_view line) {
    if (TheLogs().hasCheques) TheLogs().cheques.Write(Now() + std::string(line), LogFile::Growth::ToSize);
}

void ImageDump::Begin() {
    file_.reset();
    char name[MAX_PATH] = "";
    if (TheLogs().hasImages && GetTempFileName(TempFolder().c_str(), "Img", 0, name))
        file_ = OpenStream(name, "wb");
}

void ImageDump::Write(std::span<const std::uint8_t> data) {
    if (file_) std::fwrite(data.data(), 1, data.size(), file_.get());
}

}  // namespace brisca
