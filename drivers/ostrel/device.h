// The scanner at the other end: by which names it is known, and what its reports mean.
#pragma once

#include <atomic>
#include <span>
#include <string_view>

#include "kit/device/sense.h"
#include "kit/device/sti_transport.h"

class OstrelDeviceC;

// Errors with a meaning of their own for callers.
namespace error {
inline constexpr int ShortRead = -4700;  // MissingBytes() tells by how much
}  // namespace error

struct OstrelDeviceHabits {
    std::span<const std::string_view> names{};  // as Still Image calls the scanners, in any case; empty: all
    StillImageHabits stillImage{.record = StiRecord::Plain};
    std::span<const SenseRow<OstrelDeviceC>> sense{};
    bool explainsShortReads =
        false;  // a read that ends early, because of a jam maybe, is judged by these rows, too
    bool tellsBySenseOnly = false;  // what became of a raw command: that is answered with 0
};

// A command that an application sends through the driver (message::RawCommand): 54 bytes, and the data behind them. What
// it asks for beyond its own size isn't done.
namespace raw_command {
inline constexpr int CommandLength = 0;  // 16 bits: 6, or 10
inline constexpr int Command = 2;        // 10 bytes
inline constexpr int Direction = 12;     // 16 bits: 0 no data, 1 to the scanner, else from it
inline constexpr int SenseLength = 14;   // 16 bits
inline constexpr int Sense = 16;         // 36 bytes
inline constexpr int DataLength = 52;    // 16 bits
inline constexpr int Data = 54;
}  // namespace raw_command

class OstrelDeviceC : public SDKSTIPassthroughC {
  public:
    explicit OstrelDeviceC(const OstrelDeviceHabits& habits)
        : SDKSTIPassthroughC(habits.stillImage), habits_(habits) {}

    bool AcceptsDevice(const std::string& name) override;

    // Answers 0 or the command's error, and has the sense data in the record then.
    int SendRawCommand(std::uint8_t* record);

    // What rows of the sense table have taken note of. Any thread may send the command that brings it; the scan's own
    // one looks here and clears it.
    std::atomic<bool> hasDoubleFeed = false;
    std::atomic<std::uint32_t> attention = 0;  // what came with the last unit attention
    std::atomic<bool> hasEndOfMedium = false;  // the last report's mark
    std::atomic<bool> wasSwitchedOn = false;   // it said so
    std::atomic<int> emptyReports = 0;         // without a sense key, one after the other

  protected:
    int OnSense(const scsi::SenseData& sense) override;
    void Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Direction direction,
                 std::shared_ptr<void> owner) override;

  private:
    const OstrelDeviceHabits habits_;
};
