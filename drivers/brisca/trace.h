// The log of a driver, for whoever has to find out what went wrong at a user's. It is off until "WriteLog" stands in the
// driver's section of setscan.ini:
//
//     WriteLog=1     lines are added, and past 512 KB the file makes place for a new one
//     WriteLog=2     each program begins a new file
//     WriteLog=3     lines are added for ever
//
//     constexpr StepWords words[] = {{"ScanBatchStart", " Start", " END"}, {"", " Start", " End"}};
//     constexpr LogHabits habits{.file = "plover_Driver", .words = words};
//
//     StartLog(habits);
//     Log("TagAutoSize is %d", {value});
//     const LogStep step("ScanBatchStart");
//
// The steps of a scan are logged around the driver (BriscaDriverC::MakeLoggedHooks), and so are its messages (LogMessage).
//
// Cheque lines and pages in these files are data of a bank's customers: all files lie in the user's own temporary folder,
// which nobody else can read.
#pragma once

#include <exception>
#include <span>
#include <string>
#include <string_view>

#include "platform/system/files.h"
#include "platform/system/fill_in.h"

namespace brisca {

// What stands behind the name of a step. Each driver has its own words, and who reads its log knows them.
struct StepWords {
    std::string_view step;  // empty: any other
    const char *begins, *ends;
};

struct LogHabits {
    const char* file;  // without folder and extension; older files have a number from 0 to 10 behind the name
    std::span<const StepWords> words;  // the last row is that of any other step
    bool showsThread = false;
};

void StartLog(const LogHabits& habits);  // reads what is switched on; `habits` lives as long as the module
void StopLog();
bool IsLogging();
void Log(std::string_view text);
inline void Log(std::string_view form, std::initializer_list<TextValue> values) {
    if (IsLogging()) Log(FillIn(form, values));
}

// A step of the driver's work: that it begins, and that it has come to its end. One that fails has none.
class LogStep {
  public:
    explicit LogStep(std::string_view name);
    ~LogStep();
    LogStep(const LogStep&) = delete;
    LogStep& operator=(const LogStep&) = delete;

  private:
    const std::string_view name_;
    const int failures_ = std::uncaught_exceptions();
};

// Each file takes the place of the next, older one; the last one goes.
void MakePlace(std::span<const std::string> newestFirst);

// Bytes as "12 00 00", the first 128 of them.
std::string ToHex(std::span<const std::uint8_t> bytes);

// Lines that were read from cheques, in MICR.LOG: with the log, or with "MICRLog" alone.
void LogChequeLine(std::string_view line);

// What a scanner delivers of a sheet, as it comes, while "WriteImage" is on: a file for each.
class ImageDump {
  public:
    void Begin();
    void Write(std::span<const std::uint8_t> data);

  private:
    Stream file_;
};

}  // namespace brisca
