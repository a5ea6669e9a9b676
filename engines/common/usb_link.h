// Commands for a scanner on USB: written to its device file, data behind them, and then the scanner is asked how it went.
// The file is open for one exchange only, so that several programs can share the scanner.
#pragma once

#include <array>
#include <mutex>
#include <string>

#include "engines/common/command_link.h"

struct UsbProduct {
    WORD vendor, product;
    bool operator==(const UsbProduct&) const = default;
};

class UsbLink final : public CommandLink {
  public:
    struct Habits {
        bool hasLongCommands;                       // of ten bytes, whatever the command
        bool hasStatusByte;                         // behind the data; others tell it as an event
        std::size_t formatBytes;                    // of lines for calibration
        int (*errorOf)(const SenseReport& report);  // 0: all is well
    };
    // `lastError` is that of the last command, too: 0 once one succeeds.
    UsbLink(std::vector<UsbProduct> products, const Habits& habits, std::atomic<int>& lastError);

    void Find();  // throws when none of the products is there
    void Replace(std::size_t index, UsbProduct product);
    bool HasTwins() const {
        return products_[0] == products_[1];
    }  // the maker's number was replaced by the engine's

    using CommandLink::Read;
    using CommandLink::Run;
    void Run(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Way way) override;
    std::size_t MissingBytes() const override { return missing_; }
    std::array<std::uint8_t, 8> ReadEvent();  // zeros: there is none

  private:
    class File;
    File Open();
    void Exchange(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Way way);
    int ReadStatus(File& file);
    std::size_t PieceOf(std::size_t size) const;

    std::vector<UsbProduct> products_;
    const Habits habits_;
    std::atomic<int>& lastError_;
    std::mutex exchange_;  // another thread may cancel, but not between a command and its data
    std::string path_;     // of the scanner that was found
    std::size_t missing_ = 0;
};
