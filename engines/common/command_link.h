// Commands on their way to a scanner. Which way that is, each engine says.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <optional>
#include <span>
#include <vector>

#include "engines/common/engine_call.h"
#include "engines/engine_api.h"
#include "kit/device/engine_blocks.h"
#include "platform/system/files.h"
#include "platform/system/time.h"

// What a scanner says about a command that failed: the standard's codes.
struct SenseReport {
    int key = 0, code = 0, qualifier = 0;
    bool operator==(const SenseReport&) const = default;
};

enum class Way { None, In, Out };

class CommandLink {
  public:
    explicit CommandLink(int readQualifier, std::size_t formatBytes = 32)
        : readQualifier_(readQualifier), formatBytes_(formatBytes) {}
    virtual ~CommandLink() = default;
    CommandLink(const CommandLink&) = delete;
    CommandLink& operator=(const CommandLink&) = delete;

    // Throws an EngineError when it fails. `report` has then what the scanner says about it, if anything.
    virtual void Run(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Way way) = 0;
    void Run(const SDKCmdC& command) { Run(command.Span(), {}, Way::None); }
    void Read(const SDKCmdC& command, std::span<std::uint8_t> data) { Run(command.Span(), data, Way::In); }
    void Write(const SDKCmdC& command, std::span<std::uint8_t> data) { Run(command.Span(), data, Way::Out); }

    // By the type of the data.
    std::vector<std::uint8_t> Read(int type, std::size_t length, std::optional<int> qualifier = {});
    void Send(int type, std::span<const std::uint8_t> data, int qualifier = 0);
    void Send(int type, std::initializer_list<std::uint8_t> data, int qualifier = 0) {
        Send(type, std::span(data.begin(), data.size()), qualifier);
    }
    // Of a page. A sheet may be shorter: then the scanner says that it has ended, and there are no more whole lines of it.
    std::vector<std::uint8_t> ReadLines(std::size_t lineBytes, std::size_t length, bool& hasEnded);
    // Of lines for calibration, or of another type that is told in the same way.
    void ReadFormat(engine::CalibrationFormat& format, engine::Read type = engine::Read::CalibrationFormat);
    bool HasPaper();  // in the feeder
    void Run(const EngineCommand& command) {
        Run(command.bytes, command.data,
            command.data.empty()  ? Way::None
            : command.isToScanner ? Way::Out
                                  : Way::In);
        if (command.missing) *command.missing = MissingBytes();
    }
    virtual std::size_t MissingBytes() const = 0;  // of the last read

    SenseReport report;

    // Asked now and then while a command of a device file runs; FALSE ends it. The engine is busy for who is asked.
    std::atomic<BOOL (*)(DWORD waited)> goesOn = nullptr;

    // While it lives, its thread's commands of a device file end soon: unless it hangs, any scanner answers at once.
    // Given a link, it is for all threads' commands there.
    class Brief {
      public:
        Brief() : count_(briefsOfThread_) { ++count_; }
        explicit Brief(CommandLink& link) : count_(link.briefs_) { ++count_; }
        ~Brief() { --count_; }
        Brief(const Brief&) = delete;
        Brief& operator=(const Brief&) = delete;

      private:
        std::atomic<int>& count_;
    };

  protected:
    // Waits for what `begin` starts on the file, which is open for overlapped transfers.
    BOOL Transfer(HANDLE file, DWORD& done, const std::function<BOOL(OVERLAPPED* transfer)>& begin,
                  DWORD longest = INFINITE) const;

  private:
    bool GoesOn(DWORD waited) const;

    static thread_local std::atomic<int> briefsOfThread_;  // that live
    std::atomic<int> briefs_ = 0;
    std::optional<Deadline> isEmpty_;  // the feeder, until then
    const int readQualifier_;
    const std::size_t formatBytes_;  // some scanners tell less
};
