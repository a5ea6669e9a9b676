// A driver's connection to its scanner.
//
// The driver opens it, chooses a connection by its text ("None", "SCSI 3", "STI - TK-36") and checks that the
// scanner there is the model it expects:
//
//     device.Open(0);
//     device.SetTimeout(5000);
//     device.SetConnection("SCSI 3");
//     if (!device.MatchInquiry(pattern, mask, length)) device.ReleaseConnection();
//
// SDKDevC itself is a scanner that is always there and does nothing. SDKScsiC (scsi_transport.h) and
// SDKSTIPassthroughC (sti_transport.h) reach real ones; a device layer derives from these to translate errors.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <mutex>
#include <span>
#include <string>

#include "platform/system/sync.h"
#include "platform/system/time.h"
#include "platform/types.h"
#include "runtime/protocol.h"

// How a command ended, as far as each of those that it passed could tell.
struct CommandStatus {
    int request = 0;  // 0 pending, 1 done, 2 aborted, 4 failed, 0x80 and up refused
    int adapter = 0;  // 0x11: the scanner didn't answer when it was selected
    int target = 0;   // 2 check condition, 8 busy, 0x18 reserved by another
};

class SDKDevC {
  public:
    SDKDevC() = default;
    virtual ~SDKDevC() = default;
    SDKDevC(const SDKDevC&) = delete;
    SDKDevC& operator=(const SDKDevC&) = delete;

    // The connection is "None": nothing is sent, reads bring zeros and everything succeeds.
    bool IsNoDevice() const { return noDevice_; }
    void SetNoDevice(bool noDevice) { noDevice_ = noDevice; }  // puts it back after connections were listed

    virtual void Open(int /*options*/) {}
    virtual void Close() {}
    virtual void Rescan() {}
    virtual void SetConnection(const std::string& /*text*/) {}
    virtual void ReleaseConnection() {}
    // When nobody answers at the chosen connection. False: another scanner does, or no place has this number any more.
    virtual bool MayBeSwitchedOff() const { return true; }
    // Names the connected scanner as every driver would, so that one at a time works with it (device_claim.h). Empty when
    // others can't reach it, or when the driver sees to that in a way of its own.
    virtual std::string Place() const { return ""; }
    virtual int SetTimeout(int milliseconds) { return milliseconds; }  // returns the one before

    // Lists what can be connected: begin, then ask until the answer is false. At the end, what was connected before is
    // connected again.
    virtual void BeginConnections() { noneOffered_ = false; }
    virtual bool NextConnection(std::string& text, std::string& description);
    virtual void EndConnections() {}
    // The last one is a scanner of the driver's, whatever it says of itself.
    virtual bool IsKnownByName() const { return false; }
    // The last one can't be asked who it is: another program has it.
    virtual bool IsTaken() const { return false; }

    // Compares the scanner's INQUIRY data with two hexadecimal digits a byte, wherever the mask has a '1'.
    virtual bool MatchInquiry(const std::string& /*pattern*/, const std::string& /*mask*/, int /*length*/) {
        return true;
    }
    // Whether other computers can use it, and this one theirs.
    virtual bool WorksInNetwork() const { return false; }
    // Whether a scanner with this name is one of the driver's, asked for Still Image devices.
    virtual bool AcceptsDevice(const std::string& /*name*/) { return false; }

    virtual int Read(std::span<std::uint8_t> buffer);  // returns the count of bytes read
    virtual void Send(std::span<const std::uint8_t> /*data*/) {}

    // Every command passes here when it has ended; `status` is null when it never began. Throws what went wrong.
    virtual int CheckStatus(int code, const CommandStatus* status);

    // What its driver does between two questions to a scanner that isn't ready. What it throws ends the wait.
    std::function<void()> pause = [] { Sleep(500); };
    // Whether nobody wants any more what the scan reads from it.
    std::function<bool()> isCancelled = [] { return false; };

    // The scanner hasn't done what the last command wanted: it was busy, or had something else to say.
    virtual bool HasDoneNothing() const { return false; }

    virtual DWORD GetTransportVersion() const { return 0; }
    virtual void SaveAddress() {}
    virtual void RestoreAddress() {}

    virtual LONG OnMessage1640() { return 0; }
    virtual LONG OnMessage1641() { return 0; }
    virtual LONG OnMessage1643(WPARAM /*param1*/, LPARAM /*param2*/) { return 0; }
    virtual LONG OnScanThread(bool /*starts*/) { return 0; }

    // Who works with the scanner takes a use and releases it; both hooks run under the device lock. When the first
    // one throws, no use was taken.
    void LockedCall();
    void ReleaseUse();  // throws error::UseCount when there was none

  protected:
    // Shift and Control, held at the first look for connections, offer a scanner that isn't there.
    static bool WantsSimulatedConnection();
    virtual void LockedWork() {}  // each time that a use is taken
    virtual void LastUseReleased() {}

    bool noDevice_ = false;

  private:
    std::recursive_mutex deviceLock_;
    int uses_ = 0;
    bool noneOffered_ = false;
};

// A use for as long as the object lives. Nobody is left to hear of what goes wrong at its end.
class DeviceUse {
  public:
    explicit DeviceUse(SDKDevC& device) : device_(device) { device_.LockedCall(); }
    ~DeviceUse() {
        try {
            device_.ReleaseUse();
        } catch (int) {
        }
    }
    DeviceUse(const DeviceUse&) = delete;
    DeviceUse& operator=(const DeviceUse&) = delete;

  private:
    SDKDevC& device_;
};

// Another time-out for as long as the object lives.
class TimeoutScope {
  public:
    TimeoutScope(SDKDevC& device, int milliseconds)
        : device_(device), before_(device.SetTimeout(milliseconds)) {}
    ~TimeoutScope() { device_.SetTimeout(before_); }
    TimeoutScope(const TimeoutScope&) = delete;
    TimeoutScope& operator=(const TimeoutScope&) = delete;

  private:
    SDKDevC& device_;
    const int before_;
};

// Errors by which a scanner says that it isn't ready yet.
struct Waking {
    std::initializer_list<int> sleeps{};  // it wakes up, which takes so long at most
    int milliseconds = 0;
    std::initializer_list<int> news{};  // it has to say something first, and is asked so many times in all
    int attempts = 2;
    int pause = 500;
};

// Does `work` again while it fails for such a reason only, with a `pause` in between. A scan waits with KeepTrying: that one
// can be broken off.
template <typename Work, typename Pause>
void AskUntilReady(const Waking& reasons, Work work, Pause pause) {
    const auto isOneOf = [](int code, std::initializer_list<int> errors) {
        return std::ranges::find(errors, code) != errors.end();
    };
    int attempts = reasons.attempts;
    for (const Deadline deadline(static_cast<DWORD>(reasons.milliseconds));; pause()) {
        try {
            return work();
        } catch (int code) {
            const bool sleeps = isOneOf(code, reasons.sleeps) && !deadline.Passed();
            if (!sleeps && !(isOneOf(code, reasons.news) && --attempts > 0)) throw;
        }
    }
}

template <typename Work>
void AskUntilReady(const Waking& reasons, Work work) {
    AskUntilReady(reasons, work, [&] { Sleep(static_cast<DWORD>(reasons.pause)); });
}

// ... while it only says that it has been switched on.
template <typename Work>
void WithAttempts(int attempts, Work work) {
    AskUntilReady({.news = {error::UnitAttention}, .attempts = attempts}, work);
}
