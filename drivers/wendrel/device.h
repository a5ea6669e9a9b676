// The scanner at the other end: by which names it is known, what its reports mean, and the commands that need patience.
#pragma once

#include <initializer_list>
#include <memory>
#include <mutex>
#include <span>
#include <string_view>

#include "drivers/wendrel/commands.h"
#include "kit/device/sense.h"
#include "kit/device/sti_transport.h"
#include "runtime/protocol.h"

class WendrelDeviceC;

std::span<const SenseRow<WendrelDeviceC>> WendrelSense();  // sense.cpp

// Over which connections the drivers have words of their own for a failure of the connection itself.
enum class OwnTransportErrors { Always, NotOverNetwork, OverStillImage };

// How the data of a sheet's sides come when both are scanned.
enum class SideOrder {
    LinesInTurn,       // a line of the front, one of the back
    BlocksInTurn,      // the driver reads a block of one and then of the other
    OneAfterTheOther,  // the front to its end, then the back
};

// All that is said of a model stands in its row, in models.cpp of its driver.
struct ScannerModel {
    int number;           // of its name in the string table
    const char* product;  // what the scanner says that it is: "DT-R4627*", as behind that stands how it is connected
    SideOrder sides;
    std::initializer_list<std::string_view> names;  // Still Image's for such scanners; "DT-R4627*" begins so
};

struct DeviceHabits {
    std::span<const ScannerModel> models;  // a scanner that doesn't say what it is counts as the first one
    std::span<const SenseRow<WendrelDeviceC>> sense;
    OwnTransportErrors ownErrors = OwnTransportErrors::Always;
    bool tellsEndOfMedium = false;  // apart from a read that was merely short
    StillImageHabits stillImage{.record = StiRecord::Plain};
};

// Errors with a meaning of their own for callers.
namespace error {
inline constexpr int ShortRead = -4700;
inline constexpr int NoSense = -4701;
inline constexpr int ScannerNotReady = -4702;
inline constexpr int ScannerStopped = -4705;
inline constexpr int Jam = -4708;
inline constexpr int InvalidParameter = -4731;
inline constexpr int PowerOn = -4739;         // "Unit attention !"
inline constexpr int ConnectionLost = -4765;  // "Check cable and power."
inline constexpr int DitherMissing = -4745;
inline constexpr int GammaMissing = -4746;
inline constexpr int DocumentTooLong = -4747;
inline constexpr int ImprintInvalid = -4748;
inline constexpr int SidesDiffer = -4750;  // "The front side mode and back side mode is different."
inline constexpr int FilterMissing = -4756;
inline constexpr int ImageFilterFailed = -4757;
inline constexpr int DeviceHeld = -4771;
inline constexpr int EndOfMedium = -4774;
inline constexpr int ShortAtEndOfMedium = -4776;
}  // namespace error

class WendrelDeviceC : public SDKSTIPassthroughC {
  public:
    explicit WendrelDeviceC(const DeviceHabits& habits)
        : SDKSTIPassthroughC(habits.stillImage), habits_(habits) {}

    void SetConnection(const std::string& text) override;
    bool AcceptsDevice(const std::string& name) override;
    int CheckStatus(int code, const CommandStatus* status) override;  // sense.cpp

    // These tell a scanner that refuses without a reason from others: it has lost its cable or its power.

    // A scanner may just have been switched on, or wake up.
    void WaitUntilReady();
    // Sends it once more when the scanner only wanted to say that it had been switched on.
    void ReadAttentively(const SDKCmdC& command, SDKCmdC& data);

    bool HasDocument();    // in the feeder
    void ForgetWindows();  // ends what runs, too

    // Image data, without a copy when the buffer's owner is named.
    struct Piece {
        std::size_t size;
        bool isLast;       // of the side
        bool isMediumEnd;  // told by scanners with `tellsEndOfMedium`
    };
    Piece ReadImage(int page, int window, std::span<std::uint8_t> buffer, std::shared_ptr<void> owner);
    std::size_t GetReadLength();  // the most that one read may ask for

  private:
    void Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Direction direction,
                 std::shared_ptr<void> owner) override;
    int OnSense(const scsi::SenseData& sense) override;  // sense.cpp
    bool HasOwnErrors() const;

    const DeviceHabits habits_;
    bool isNetwork_ = false;
    std::mutex waiting_;       // held by who waits for the scanner
    std::size_t residue_ = 0;  // of the last read that was short, as the scanner told it
};
