// The way to a SCSI scanner: its device file, or ASPI.
#pragma once

#include <memory>
#include <mutex>

#include "engines/common/command_link.h"
#include "platform/scsi/aspi_request.h"
#include "platform/scsi/scanner_files.h"
#include "platform/system/optional_library.h"

class ShrewDevice final : public CommandLink {
  public:
    ShrewDevice() : CommandLink(0) {}
    ~ShrewDevice() override { CloseFile(); }

    // The first device file with one of our scanners behind it. False: there is none, or ASPI was chosen.
    bool OpenFile();
    void LoadAspi();  // throws when that can't be used
    bool HasAspi() const { return static_cast<bool>(aspi_); }
    bool IsOverAspi() const { return HasAspi() && file_ == INVALID_HANDLE_VALUE; }

    void Choose(int adapter, int target);  // over ASPI, from then on
    void Forget();
    bool IsChosen() const { return adapter_ >= 0 && adapter_ < 128 && target_ >= 0; }
    bool FindTarget();  // a scanner of ours that is ready; throws when somebody else has it
    int Target() const { return target_; }
    void ReadAddress();  // of the device file's scanner

    using CommandLink::Run;
    void Run(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Way way) override;
    void Inquire(engine::InquiryData& data);  // throws unless it's one of our scanners
    std::size_t MissingBytes() const override { return missing_; }
    void SetTimeout(DWORD seconds);  // of the device file

  private:
    bool IsThere();
    void CloseFile();
    void RunOnce(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Way way);
    void RunOnFile(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Way way);
    void RunOverAspi(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Way way);
    void Judge(const std::uint8_t* sense);

    std::recursive_mutex exchange_;  // one command at a time: calibrations run beside other calls
    HANDLE file_ = INVALID_HANDLE_VALUE;
    OptionalLibrary aspi_;
    bool isAspiChosen_ = false;
    decltype(&SendASPI32Command) send_ = nullptr;
    std::unique_ptr<AspiRequest> request_;
    std::size_t missing_ = 0;
    int adapter_ = -1, target_ = -1;
};
