// What clients ask and what they get, line by line: in "iqsvr.log" in the folder for temporary files, and for developers
// who read the program's trace. The registry's value LogLevel switches it on.
//
// All objects live on one thread, so nothing here is locked.
#pragma once

#include <sstream>

#include "imaging/stoat.h"

// One for each object; the file begins anew with the first of them and ends with the last.
class Trace {
  public:
    Trace(DWORD level, const void* object);
    ~Trace();
    Trace(const Trace&) = delete;
    Trace& operator=(const Trace&) = delete;

  private:
    const void* const object_;
};

bool IsTracing();
void WriteTrace(const std::string& line);

// Whole numbers are hexadecimal. A line that can't be written is left out: nobody's query fails for it.
template <typename... Values>
void TraceLine(const char* prefix, const Values&... values) try {
    if (!IsTracing()) return;
    std::ostringstream line;
    line << std::hex << prefix << "IQ: ";
    (line << ... << values) << '\n';
    WriteTrace(line.str());
} catch (const std::exception&) {
}
template <typename... Values>
void TraceStep(const Values&... values) {
    TraceLine(">> ", values...);
}
template <typename... Values>
void TraceError(const Values&... values) {
    TraceLine("!! ", values...);
}

std::string NameOf(HRESULT result);
std::string NameOf(tag_IQMode mode);
std::string NameOf(tag_IQAdjustment adjustment);
std::string NameOf(tag_IQScreen screen);
std::string NameOf(const WCHAR* engine);
