// The log that the command line asks for: what the script did, and what failed. For all threads.
#pragma once

#include <mutex>
#include <set>
#include <string>

namespace installer {

class TraceLog {
  public:
    // Empty: no log. The first line written to a file replaces what an earlier run left there.
    void SetFile(const std::string& file);
    std::string File() const;

    void WriteTraceLog(const std::string& line);  // as UTF-16, each line closed by CR LF

  private:
    mutable std::mutex lock_;
    std::string file_;
    std::set<std::string> started_;
};

// Writes "<name>" and, at its end, "</name>".
class TraceSection {
  public:
    TraceSection(TraceLog& log, std::string indent, std::string name);
    ~TraceSection();
    TraceSection(const TraceSection&) = delete;
    TraceSection& operator=(const TraceSection&) = delete;

  private:
    TraceLog& log_;
    const std::string indent_;
    const std::string name_;
};

}  // namespace installer
