// Scanners that are reached through Still Image (USB, network) or, for a SCSI address, through ASPI.
//
// A device layer says which scanners are its own and what their reports mean:
//
//     class RuvudazDeviceC final : public SDKSTIPassthroughC {
//         bool AcceptsDevice(const std::string& name) override { return name.starts_with("TK-36"); }
//         int OnSense(const scsi::SenseData& sense) override;
//     };
#pragma once

#include "kit/device/still_image.h"

// How a connection names its scanner, behind "STI - ".
enum class StiName {
    Model,              // "TK-36"
    EndOfInternalName,  // "0001"
    Place,  // "00": the same in short. It says nothing of the scanner, so its INQUIRY answer has to
};

// In what the families differ.
struct StillImageHabits {
    StiRecord record = StiRecord::Coded;
    StiName name = StiName::Model;
    bool speaksScsi = true;         // else it is never asked with INQUIRY
    bool asksForModel = false;      // always: the name doesn't tell it
    bool listsBusyScanners = true;  // those that another program is using
    bool launchingOnly = false;     // nothing but the scanner whose button started the program
    bool localOnly = false;         // none in the network
};

class SDKSTIPassthroughC : public SDKScsiC {
  public:
    explicit SDKSTIPassthroughC(const StillImageHabits& habits = {}) : habits_(habits) {}

    void Close() override;
    void Rescan() override;
    void SetConnection(const std::string& text) override;  // "STI - " or "NET - " and a name, or as over SCSI
    void ReleaseConnection() override;
    bool MayBeSwitchedOff() const override;
    std::string Place() const override { return stillImage_ ? connection_ : SDKScsiC::Place(); }
    void BeginConnections() override;
    bool NextConnection(std::string& text, std::string& description) override;
    void EndConnections() override;
    bool IsKnownByName() const override { return stillImage_ && !AsksAlways(); }
    bool IsTaken() const override { return stillImage_ && io_ && io_->IsTaken(); }
    bool MatchInquiry(const std::string& pattern, const std::string& mask, int length) override;

    bool WorksInNetwork() const override { return !habits_.localOnly; }
    bool IsStillImage() const { return stillImage_; }
    bool IsHighSpeed() const;
    std::size_t GetMaxTransferLength() const override;

    // For scanners that speak a protocol of their own.
    std::size_t ReadBytes(std::span<std::uint8_t> buffer);  // may bring less than asked for
    void WriteBytes(std::span<const std::uint8_t> data);
    void ResetConnection();

  protected:
    void Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Direction direction,
                 std::shared_ptr<void> owner) override;
    int MapStatus(int code, const CommandStatus* status) override;

  private:
    bool AsksAlways() const {
        return habits_.name == StiName::Place || habits_.asksForModel || (isShared_ && habits_.speaksScsi);
    }
    ScsiIoTypeSTI& Io();
    void OpenStillImage(const std::string& name, bool local);
    void NeedLink();
    bool Offers(const StiScanner& scanner);
    bool Answers(const StiScanner& scanner);
    std::string NameOf(const StiScanner& scanner);

    const StillImageHabits habits_;
    std::unique_ptr<ScsiIoTypeSTI> io_;  // made when first needed
    bool stillImage_ = false;
    std::string connection_;                     // the chosen one; empty: none
    std::vector<const StiScanner*> candidates_;  // for NextConnection, the next one last
    bool listsScsi_ = false;
    bool foundStillImage_ = false;
    bool isPlace_ = false;      // of a scanner that is there or was
    bool hasAnswered_ = false;  // to INQUIRY: the scanner that NextConnection has found last
    bool isShared_ = false;     // by another computer: its name isn't its model's
    bool isReserved_ = false;   // for others, as the last command has told
};
