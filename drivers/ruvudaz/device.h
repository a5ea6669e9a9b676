// The scanner at the other end: the family's commands, what it reports when one fails, and what it forgets
// when it is switched off.
#pragma once

#include <atomic>
#include <optional>
#include <span>
#include <string_view>

#include "drivers/ruvudaz/commands.h"
#include "drivers/ruvudaz/models.h"
#include "kit/device/sense.h"
#include "kit/device/sti_transport.h"
#include "platform/system/sync.h"
#include "runtime/protocol.h"

class RuvudazDeviceC;

// Why the imprinter doesn't print: the code in its status, and the error for it.
struct ImprinterFault {
    int code;
    int error;
};

// sense.cpp
std::span<const SenseRow<RuvudazDeviceC>> FamilySense();
std::span<const ImprinterFault> AllImprinterFaults();

// What the drivers of the family expect to find, and how their makers' programs are called.
struct DeviceHabits {
    std::span<const ScannerModel> models;
    const char* guidanceWindow;  // class of the window that tells users what to do about an error
    bool guidesBySense = false;  // alone: it isn't told the scanner's own error code
    std::span<const SenseRow<RuvudazDeviceC>> sense;
    std::span<const ImprinterFault> imprinterFaults{};
    StillImageHabits stillImage{};
};

int FirmwareLevel(std::string_view revision);  // "0J12" is 0x90C; 0: it has none

// Errors with a meaning of their own for callers.
namespace error {
inline constexpr int ShortRead = -4700;
inline constexpr int BelowThePage = -4851;
inline constexpr int DuplexNotReady = -4906;
inline constexpr int DitherMissing = -4908;
inline constexpr int ImprinterFailed = -4911;
inline constexpr int TopNotZero = -4915;
inline constexpr int ImprintImpossible = -4916;
inline constexpr int LampNotReady = -4919;
inline constexpr int InUse = -4921;
inline constexpr int ProcessingNotStarted = -4950;
inline constexpr int ProcessingFailed = -4951;
}  // namespace error

class RuvudazDeviceC : public SDKSTIPassthroughC {
  public:
    explicit RuvudazDeviceC(const DeviceHabits& habits)
        : SDKSTIPassthroughC(habits.stillImage), habits_(habits) {}

    bool AcceptsDevice(const std::string& name) override;
    std::string Place() const override { return ""; }  // RuvudazDriverC::ClaimScanner
    int Read(std::span<std::uint8_t>) override { return 0; }
    int CheckStatus(int code, const CommandStatus* status) override;  // sense.cpp

    // ---- Commands that need patience

    // Asks up to three times while the scanner wakes up, or for as long as its lamp needs.
    void WaitUntilReady(bool alsoWarm);
    void Reserve();
    void Release();  // only when it is reserved

    // Sends the text of a diagnostic, 16 characters, and reads the answer.
    void Diagnose(std::string_view text, SDKCmdC& answer);
    void Diagnose(std::span<const std::uint8_t> question,
                  std::span<std::uint8_t> answer);  // with data of its own

    // Image data. Throws error::DuplexNotReady while a sheet that is read on both sides has none yet. With
    // the buffer's owner it comes without a copy.
    struct Piece {
        std::size_t size;
        bool isLast;  // of the side
    };
    Piece ReadImage(int side, std::span<std::uint8_t> buffer, std::shared_ptr<void> owner);

    void ReadStatus(ruvudaz::HardwareStatus& status);
    void SelectMode(const ruvudaz::ModePage& page);

    // The imprinter's error code. `ink`: percent left, with the highest bit set when a new cartridge is due;
    // it stays as it is when the scanner can't be asked.
    int GetImprinterStatus(std::uint8_t* ink = nullptr);

    // ---- How the last commands went

    int GetLastError() const { return lastError_; }
    int CountOfSilentFailures() const { return silentFailures_; }  // in a row, without a reason given
    void ForgetErrors() { lastError_ = silentFailures_ = 0; }

    // Tells the maker's error guidance about the connected scanner; without codes: all is well.
    void Guide(const scsi::SenseData* sense = nullptr, int hardwareError = 0);
    void SetProduct(const std::string& product) { product_ = product; }

    std::atomic<bool> hasImprinter = false;  // set at the start

  private:
    friend struct SenseActions;

    // A command that is sent to understand the failure of another one, and gives no reason for further
    // questions.
    struct Question {
        explicit Question(RuvudazDeviceC& device) : device(device) { device.isAsking_ = true; }
        ~Question() { device.isAsking_ = false; }
        RuvudazDeviceC& device;
    };
    void TellGuidance(const scsi::SenseData& sense);

    const DeviceHabits habits_;
    std::string product_;
    std::atomic<bool> isReserved_ = false;
    std::atomic<int> lastError_ = 0;
    std::atomic<int> silentFailures_ = 0;
    bool isAsking_ = false;
};
