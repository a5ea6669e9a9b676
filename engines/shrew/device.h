// The way to a SCSI scanner: its device file, or ASPI.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engines/common/engine_call.h"
#include "kit/device/engine_blocks.h"
#include "platform/scsi/aspi_request.h"
#include "platform/system/optional_library.h"

struct SenseReport {
    int key = 0, code = 0, qualifier = 0;
    bool operator==(const SenseReport&) const = default;
};

class ShrewDevice {
  public:
    enum class Way { None, In, Out };

    ShrewDevice() = default;
    ~ShrewDevice() { CloseFile(); }
    ShrewDevice(const ShrewDevice&) = delete;
    ShrewDevice& operator=(const ShrewDevice&) = delete;

    // The first device file with one of our scanners behind it. False: there is none.
    bool OpenFile();
    void LoadAspi();  // throws when that can't be used
    bool HasAspi() const { return static_cast<bool>(aspi_); }

    void Choose(int adapter, int target);  // over ASPI
    void Forget();
    bool IsChosen() const { return target_ >= 0; }
    bool FindTarget();  // a scanner of ours that is ready
    int Target() const { return target_; }
    void ReadAddress();  // of the device file's scanner

    // Throws when it fails; `report` has then what the scanner says about it.
    void Run(const SDKCmdC& command, std::span<std::uint8_t> data = {}, Way way = Way::None);
    std::vector<std::uint8_t> Read(int type, std::size_t length, int qualifier = 0);
    void Send(int type, std::span<const std::uint8_t> data, int qualifier = 0);
    void Send(int type, std::initializer_list<std::uint8_t> data, int qualifier = 0) {
        Send(type, std::span(data.begin(), data.size()), qualifier);
    }
    void Inquire(engine::InquiryData& data);  // throws unless it's one of our scanners
    void WakeUp();                            // it may only say that it was switched on
    void SetTimeout(DWORD seconds);           // of the device file

    SenseReport report;

  private:
    void CloseFile();
    void RunOnFile(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Way way);
    void RunOverAspi(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Way way);
    void Keep(const std::uint8_t* sense);

    HANDLE file_ = INVALID_HANDLE_VALUE;
    OptionalLibrary aspi_;
    decltype(&SendASPI32Command) send_ = nullptr;
    std::unique_ptr<AspiRequest> request_;
    int adapters_ = 0, adapter_ = -1, target_ = -1;
};
