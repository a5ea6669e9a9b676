// The scanners of the Still Image services (STI.DLL, and PlanetSTI.DLL for the network), one of which can be open.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "kit/device/scsi_transport.h"
#include "platform/scsi/sti.h"
#include "platform/system/module.h"

// The record in which a command travels; see platform/scsi/sti.h.
enum class StiRecord { Coded, Plain, Signed };

struct StiScanner {
    std::string name;  // its model
    std::u16string internalName;
    bool local = true;     // not in the network
    std::string driver{};  // of a shared one: no other driver can use it
};

class ScsiIoTypeSTI {
  public:
    ScsiIoTypeSTI() { Rescan(); }

    void Rescan();  // an open scanner stays open
    const std::vector<StiScanner>& Scanners() const { return scanners_; }
    // The scanner whose button started this program, or null.
    const StiScanner* Launching() const { return launching_; }

    // False when it can't be had: another program holds it until the time-out (IsTaken), or it has gone.
    bool Open(const StiScanner& scanner, int timeout);
    bool IsTaken() const { return isTaken_; }
    void Close() { device_.Reset(); }
    bool IsOpen() const { return static_cast<bool>(device_); }
    bool IsLocal() const { return isLocal_; }
    bool IsOnline();

    StiStatus Execute(StiRecord record, std::span<const std::uint8_t> command, std::span<std::uint8_t> data,
                      Direction direction, int timeout);
    std::size_t Transferred() const { return transferred_; }  // bytes of the last command's data
    bool HasTimedOut() const { return hasTimedOut_; }         // the last command
    bool IsHighSpeed();  // then it needs no INQUIRY before use and takes large transfers

    std::size_t Read(std::span<std::uint8_t> buffer);  // may bring less
    bool Write(std::span<const std::uint8_t> data);
    void Reset();

  private:
    struct Service {
        std::shared_ptr<void> library;  // stays loaded while its objects live
        ComPtr<IStillImage> object;
    };

    static Service Load(const char* library, const char* function);
    void List(const Service& service, bool local);
    void FindLaunching();

    Service system_;
    Service network_;
    std::vector<StiScanner> scanners_;
    const StiScanner* launching_ = nullptr;
    ComPtr<IStiDevice> device_;
    DWORD transferred_ = 0;
    bool hasTimedOut_ = false;
    bool isLocal_ = true;
    bool isTaken_ = false;
};
