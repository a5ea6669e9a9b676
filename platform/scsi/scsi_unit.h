// One scanner as its bus sees it: command bytes and data go in, data and a status come back.
//
// Kernel devices (sg_unit.cpp, usb_unit.cpp) and simulated scanners (sim/) stand behind it; ASPI and Still Image in front.
#pragma once

#include <array>
#include <chrono>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <stop_token>
#include <vector>

inline constexpr std::size_t largestTransfer = 512 * 1024;  // that programs want with one command

enum class ScsiTransfer { None, FromScanner, ToScanner };

struct ScsiCommand {
    std::span<const std::uint8_t> bytes{};
    ScsiTransfer transfer = ScsiTransfer::None;
    std::span<std::uint8_t> data{};
    std::chrono::milliseconds timeout{0};  // 0: none
    std::stop_token stop{};                // asked to stop, a command ends soon and touches its data no more
};

struct Patience {
    std::chrono::milliseconds timeout{0};  // 0: none
    std::stop_token stop{};
};

struct ScsiResult {
    bool aborted = false;
    std::uint8_t adapterStatus = 0;  // as in aspi.h
    std::uint8_t targetStatus = 0;
    std::size_t transferred = 0;
    std::size_t senseLength = 0;
    std::array<std::uint8_t, 64> sense{};
};

class ScsiUnit {
  public:
    virtual ~ScsiUnit() = default;

    ScsiResult Execute(const ScsiCommand& command);
    // Lets other users have it, until the next command.
    void Rest();

    // The bytes that it can move with one command, as far as its adapter tells.
    virtual std::size_t MostAtOnce() { return largestTransfer; }

    // Keeps other programs away for as long as somebody has the answer. Null: one of them has the scanner already.
    virtual std::shared_ptr<const void> Hold() { return std::make_shared<bool>(); }
    virtual bool IsThere();

    // Scanners that speak a protocol of their own over two pipes. A read brings what the scanner says at once, and may be
    // empty; nothing: it hasn't said anything. Of a write, the count of bytes that it has taken.
    virtual std::optional<std::size_t> ReadRaw(std::span<std::uint8_t> /*data*/, const Patience&) {
        return {};
    }
    virtual std::size_t WriteRaw(std::span<const std::uint8_t> /*data*/, const Patience&) { return 0; }
    virtual void Reset() {}
    // What such a scanner tells of its own accord: a pressed button, how its last command ended. False: nothing.
    virtual bool ReadEvent(std::span<std::uint8_t, 8> /*event*/, const Patience&) { return true; }

  protected:
    virtual ScsiResult Run(const ScsiCommand& command) = 0;
    virtual void LetGo() {}

  private:
    struct Answer {
        std::vector<std::uint8_t> command{}, data{};
        ScsiResult result{};
    };
    ScsiResult AnswerSearch(const ScsiCommand& inquiry);

    std::mutex busy_;              // a scanner takes one command at a time
    unsigned search_ = 0;          // the latest one that has asked
    std::vector<Answer> answers_;  // to that
};

// For who asks many drivers what they find. While it lives, a scanner hears each question who it is only once, and not again
// when it doesn't answer soon: it may be busy with another program's pages, or hang.
class ScannerSearch {
  public:
    ScannerSearch();
    ~ScannerSearch();
    ScannerSearch(const ScannerSearch&) = delete;
    ScannerSearch& operator=(const ScannerSearch&) = delete;
};
