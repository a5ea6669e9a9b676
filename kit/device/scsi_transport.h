// Scanners on a SCSI bus, reached through the ASPI layer (wnaspi32.dll, found when the device is opened).
//
// A device layer sends its blocks (blocks.h) through these few calls, which throw the error that CheckStatus makes
// of a command's end:
//
//     PageLengthData page;
//     device.ReadData(0x80, page);
//
// Commands of several threads run one after the other.
#pragma once

#include <algorithm>
#include <array>
#include <memory>
#include <mutex>
#include <vector>

#include "kit/device/device.h"
#include "platform/scsi/aspi_request.h"
#include "platform/scsi/blocks.h"
#include "platform/scsi/scanners.h"

namespace scsi {
struct SenseData;
}

enum class Direction { None = 0, In = 8, Out = 16 };

class SDKScsiC : public SDKDevC {
  public:
    enum OpenOption { EnumerateUnits = 1 };  // list the units of each target too

    SDKScsiC();
    ~SDKScsiC() override;

    void Open(int options) override;
    void Close() override;
    void Rescan() override;
    void SetConnection(
        const std::string& text) override;  // "None" or an address: "SCSI 3", "SCSI 1-3", "SCSI 1-3:2"
    std::string Place() const override { return noDevice_ ? "" : ScannerAddressText(address_, true); }
    bool MayBeSwitchedOff() const override { return isPlace_ && inquiry_.empty(); }
    int SetTimeout(int milliseconds) override;
    void BeginConnections() override;
    bool NextConnection(std::string& text, std::string& description) override;
    bool MatchInquiry(const std::string& pattern, const std::string& mask, int length) override;
    int Read(std::span<std::uint8_t> buffer) override;
    void Send(std::span<const std::uint8_t> data) override;
    int CheckStatus(int code,
                    const CommandStatus* status) override;  // asks OnSense what the scanner's reports mean
    DWORD GetTransportVersion() const override { return version_; }  // of the ASPI layer: 4.71 is 0x00040047
    void SaveAddress() override { savedAddress_ = address_; }
    void RestoreAddress() override { address_ = savedAddress_; }

    // What all scanners understand: READ and SEND by the type of the data, INQUIRY (of a vendor's page) and SET WINDOW.
    void ReadData(int type, SDKCmdC& data, int qualifier = 0);
    void SendData(int type, const SDKCmdC& data, int qualifier = 0);
    void SendData(int type, std::span<const std::uint8_t> data, int qualifier = 0);
    void Inquire(SDKCmdC& data, int vendorPage = 0);
    void SetWindow(const SDKCmdC& data);
    // TEST UNIT READY. While the scanner says that it is warming up, it is asked again, for a minute at most.
    void AwaitReady();

    // Any other command. A length of 0 means the whole data block. More than GetMaxTransferLength is cut to it.
    //
    // A scanner that has to say first that somebody put paper in or closed a cover hears its command again. One that brings
    // nothing of a picture may do so for as long as the time-out.
    //
    // Commands work on a copy of their data, so that one which hangs and is given up can keep it. Large reads do
    // without it when they name who owns the buffer: that memory stays for as long as the command may write there.
    void SendCmd(const SDKCmdC& command);
    void SendCmdReadBlock(const SDKCmdC& command, SDKCmdC& data, std::size_t length = 0);
    void SendCmdRead(const SDKCmdC& command, std::span<std::uint8_t> buffer,
                     std::shared_ptr<void> owner = {});
    void SendCmdWriteBlock(const SDKCmdC& command, const SDKCmdC& data, std::size_t length = 0);
    void SendCmdWrite(const SDKCmdC& command, std::span<const std::uint8_t> data);
    // Counts the command's bytes by its operation code, whatever the length of `command`.
    void SendRaw(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Direction direction);

    // Whether the scanner understands what `ask` sends, for commands that not every one has: false when it refuses them.
    // What it can't do just now isn't what it never can, so it is asked again; then the error is thrown.
    template <typename Ask>
    bool Understands(Ask ask) {
        constexpr int attempts = 3, pause = 500;  // milliseconds
        for (int attempt = 1;; ++attempt) {
            try {
                ask();
                return true;
            } catch (int) {
                if (HasRefused()) return false;
                if (attempt == attempts) throw;
            }
            Sleep(pause);
        }
    }

    // What the scanner reported about the last command that failed, as much as fits into the block.
    void GetSense(SDKCmdC& block) const;
    bool HasDoneNothing() const override;
    void SetSenseLength(int bytes);  // how much of it is captured: 14 unless set, 64 at most
    // By how much the last read was shorter than asked for. Most scanners end a page with such a read and report it as
    // an error; others give what they have at the moment and call it good.
    std::size_t MissingBytes() const;
    std::size_t ReceivedOf(std::size_t wanted) const { return wanted - std::min(MissingBytes(), wanted); }

    // The scanner's INQUIRY data, 111 bytes at most; valid until the next call.
    std::span<const std::uint8_t> Inquiry(int length);

    virtual std::size_t GetMaxTransferLength() const { return maxTransfer_; }
    const ScannerAddress& GetAddress() const { return address_; }

    // Held while a command runs and is judged. Who needs several in a row, or a limit to the wait, takes it before.
    std::recursive_mutex& CommandLock() const { return commandLock_; }

  protected:
    // The error that a scanner's report stands for; 0: all is well. Device layers look it up in a table (sense.h).
    virtual int OnSense(const scsi::SenseData& sense);
    virtual void OnCommand(const SDKCmdC& command) { command.Dump(2); }  // before it is executed as bytes
    virtual void OnBlock(const SDKCmdC&) {}  // before that: what goes out with it, or will come

    // All commands pass here; a connection of another kind sends them its own way.
    virtual void Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data,
                         Direction direction, std::shared_ptr<void> owner = {});

    // The error behind a status, without the device layer's view of it.
    virtual int MapStatus(int code, const CommandStatus* status);

    // Asks the device layer what to make of a status, but for commands that only look whether somebody is there.
    int Judge(int code, const CommandStatus* status) {
        return probing_ ? MapStatus(code, status) : CheckStatus(code, status);
    }

    static void ClearUnread(std::span<std::uint8_t> data, std::size_t missing);

    // Does a command again while the scanner only tells what somebody has done to it. `run` gives its sense data, if any.
    template <typename Run>
    static void BehindNews(Run run) {
        constexpr int attempts = 5, unitAttention = 6, becameReady = 0x28;
        for (int left = attempts; left > 0; --left) {
            const std::span<const std::uint8_t> sense = run();
            if (sense.empty() || (sense[2] & 0x0F) != unitAttention || sense[12] != becameReady) return;
        }
    }

    // Asks for INQUIRY data without troubling the device layer; false when that failed.
    bool Probe(int length);

    // Milliseconds: beyond the time-out, after "Retry", and for the end of an aborted command.
    struct Patience {
        int overdue = 10000;
        int retry = 5000;
        int abort = 5000;
    };
    Patience patience_;

    int timeout_ = 5000;
    bool probing_ = false;
    bool offersSimulation_ = false;
    std::array<std::uint8_t, 64> sense_{};
    std::size_t missing_ = 0;  // of the last command's data, as the connection tells it

  private:
    struct Library;

    bool HasRefused() const;
    void CheckSilence(bool isSilent);
    bool IsHalfInquiry(const SDKCmdC& command, std::span<const std::uint8_t> answer) const;
    void FindAdapters();
    bool InquireAdapter();
    bool TellTimeout();
    void FillRequest(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Direction direction,
                     std::shared_ptr<void> owner);
    bool Run();
    std::size_t TakeData(std::span<std::uint8_t> data);
    bool AsksForPatience();

    std::unique_ptr<Library> library_;
    std::unique_ptr<AspiRequest> request_;
    DWORD version_ = 0;
    std::vector<int> adapters_;
    bool listsUnits_ = false;
    std::vector<ScannerAddress> candidates_;  // for NextConnection, the next one last
    ScannerAddress address_;
    ScannerAddress savedAddress_;
    std::size_t maxTransfer_ = 0xFFFFFFFF;
    int senseLength_ = 14;
    std::vector<std::uint8_t> inquiry_;
    bool isPlace_ = false;   // the chosen connection names an adapter that is there
    DWORD silentSince_ = 0;  // the reads of a picture that come now bring nothing; 0: they do
    DWORD givenUp_ = 0;      // a warm-up that took too long; 0: none
    mutable std::recursive_mutex commandLock_;
};
