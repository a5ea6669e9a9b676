#include "platform/scsi/usb_unit.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "platform/scsi/aspi.h"
#include "platform/scsi/usb_connection.h"
#include "platform/system/lasting.h"
#include "platform/system/text.h"

namespace {

using namespace std::chrono_literals;

// By the names that drivers know. How others want to be spoken to, only their makers can tell.
struct KnownScanner {
    std::string_view name;
    bool speaksScsi;  // else a language of its own

    // The device itself may add "Inc." to its maker's name, and letters to its model's. A longer number is another model's.
    bool Is(std::string_view device) const {
        const std::string model = ToLower(name.substr(name.find(' ') + 1)), told = ToLower(device);
        const std::size_t at = told.find(model);
        return at != told.npos && !std::isdigit(static_cast<unsigned char>(told[at + model.size()]));
    }
};
constexpr KnownScanner knownScanners[] = {{"Ostrel Scanner s85", true},
                                          {"Ostrel Scanner s95", true},
                                          {"Ostrel Scanner s00", true},
                                          {"Ostrel Scanner s10", true},
                                          {"VALDO PV-3688", false}};

// Commands are answered with data and a status byte behind it.
class UsbUnit final : public ScsiUnit, public std::enable_shared_from_this<UsbUnit> {
  public:
    UsbUnit(const UsbDevice& device, bool speaksScsi)
        : device_(device), pipes_(device.FindPipes().value_or(UsbPipes{})), speaksScsi_(speaksScsi) {}

    std::shared_ptr<const void> Hold() override {
        const auto use = TakeUse();
        return Attempt([](UsbConnection&) { return true; }) ? use : nullptr;
    }
    bool IsThere() override { return !FindAmong(ListUsbDevices()).empty(); }
    // Its file, or an empty text. One that was unplugged is back as another device, maybe elsewhere. Had it another one of its
    // kind beside it, it could be that one.
    std::string FindAmong(const std::vector<UsbDevice>& devices) {
        const std::lock_guard lock(lock_);
        return FindFile(devices);
    }

    std::optional<std::size_t> ReadRaw(std::span<std::uint8_t> data, const Patience& patience) override {
        awaitsData_ = false;
        return Attempt([&](UsbConnection& connection) { return connection.Read(data, patience); });
    }
    std::size_t WriteRaw(std::span<const std::uint8_t> data, const Patience& patience) override {
        const auto write = [&](UsbConnection& connection) {
            return connection.Write(data, patience, !awaitsData_), data.size();
        };
        const auto written = Attempt(write);
        awaitsData_ = written.has_value();
        return written.value_or(0);
    }
    bool ReadEvent(std::span<std::uint8_t, 8> event, const Patience& patience) override {
        awaitsData_ = false;
        return Attempt([&](UsbConnection& connection) { return connection.ReadEvent(event, patience); })
            .has_value();
    }
    void Reset() override {
        Attempt([](UsbConnection& connection) { return connection.Reset(), true; });
    }

  protected:
    ScsiResult Run(const ScsiCommand& command) override {
        ScsiResult result;
        if (!speaksScsi_) return {.adapterStatus = aspi::SelectionTimeout};
        const auto use = TakeUse();
        try {
            const auto connection = Connect();
            // Somebody may have left it in the middle of something.
            if (std::exchange(inStep_, {}).lock() != connection) connection->Reset();
            const Patience patience{.timeout = command.timeout, .stop = command.stop};
            result.targetStatus = Exchange(*connection, command.bytes, command.transfer, command.data,
                                           patience, result.transferred);
            if (result.targetStatus == aspi::CheckCondition) {
                constexpr std::uint8_t length = 18;
                constexpr std::array<std::uint8_t, 6> requestSense{0x03, 0, 0, 0, length, 0};
                Exchange(*connection, requestSense, ScsiTransfer::FromScanner,
                         std::span(result.sense).first(length), patience, result.senseLength);
            }
            inStep_ = connection;
        } catch (UsbEnd end) {
            Fail(result, end);
        }
        return result;
    }

  private:
    // The command, its data, a status byte.
    static std::uint8_t Exchange(UsbConnection& connection, std::span<const std::uint8_t> command,
                                 ScsiTransfer transfer, std::span<std::uint8_t> data, Patience patience,
                                 std::size_t& transferred) {
        constexpr std::uint8_t good = 1;  // some say this, others 0
        connection.Write(command, patience);
        try {
            if (transfer == ScsiTransfer::FromScanner && !data.empty())
                transferred = connection.Read(data, patience);
            if (transfer == ScsiTransfer::ToScanner && !data.empty())
                connection.Write(data, patience, false), transferred = data.size();
        } catch (UsbEnd end) {
            if (end != UsbEnd::Halted) throw;  // the status says why
        }
        // Data of whole packets may end with an empty one.
        std::uint8_t status = 0;
        if (patience.timeout > 0ms)
            patience.timeout = std::max<std::chrono::milliseconds>(patience.timeout, 30s);
        const auto hasCome = [&] { return connection.Read({&status, 1}, patience) > 0; };
        if (!hasCome() && !hasCome()) throw UsbEnd::Failed;
        return status == good ? std::uint8_t{aspi::Good} : status;
    }

    void Fail(ScsiResult& result, UsbEnd end) {
        result.aborted = end == UsbEnd::Stopped;
        if (end == UsbEnd::Taken) {
            result.targetStatus = aspi::ReservationConflict;
        } else if (end == UsbEnd::TimedOut) {
            result.adapterStatus = aspi::CommandTimeout;
        } else if (end == UsbEnd::Gone || end == UsbEnd::Closed) {
            Forget();
            result.adapterStatus = aspi::SelectionTimeout;
        } else {
            result.adapterStatus = aspi::BusFailure;
        }
    }

    template <typename Work>
    auto Attempt(Work work) -> std::optional<decltype(work(std::declval<UsbConnection&>()))> {
        const auto use = TakeUse();
        try {
            return work(*Connect());
        } catch (UsbEnd end) {
            if (end == UsbEnd::Gone) Forget();
            return {};
        }
    }

    // The connection stays for as long as somebody uses the scanner. After a cable was pulled it is another one.
    struct Use {
        const std::shared_ptr<UsbUnit> unit;
        ~Use() {
            const std::lock_guard lock(unit->lock_);
            if (unit->use_.expired()) unit->connection_.reset();
        }
    };
    std::shared_ptr<const Use> TakeUse() {
        const std::lock_guard lock(lock_);
        auto use = use_.lock();
        if (!use) use_ = use = std::make_shared<const Use>(shared_from_this());
        return use;
    }
    std::shared_ptr<UsbConnection> Connect() {
        const std::lock_guard lock(lock_);
        if (!connection_ || !connection_->IsThere())
            connection_ = std::make_shared<UsbConnection>(FindFile(ListUsbDevices()), pipes_);
        return connection_;
    }
    void Forget() {
        const std::lock_guard lock(lock_);
        connection_.reset();
    }

    bool IsSame(const UsbDevice& device) const {
        return device.vendor == device_.vendor && device.product == device_.product &&
               device.name == device_.name && device.serialNumber == device_.serialNumber;
    }

    std::string FindFile(const std::vector<UsbDevice>& devices) {
        const auto isSame = [this](const UsbDevice& device) { return IsSame(device); };
        const auto isHere = [this](const UsbDevice& device) {
            return device.port == device_.port && IsSame(device);
        };
        const bool isOnlyOne = std::ranges::count_if(devices, isSame) == 1;
        auto found = std::ranges::find_if(devices, isHere);
        if (found != devices.end())
            wasOnlyOne_ = isOnlyOne;
        else if (wasOnlyOne_ && isOnlyOne)
            found = std::ranges::find_if(devices, isSame);
        if (found == devices.end()) return "";
        device_.port = found->port;
        return found->file;
    }

    UsbDevice device_;
    bool wasOnlyOne_ = false;  // when it was seen last
    const UsbPipes pipes_;
    const bool speaksScsi_;
    std::mutex lock_;
    std::weak_ptr<const Use> use_;
    std::shared_ptr<UsbConnection> connection_;
    std::weak_ptr<UsbConnection> inStep_;  // its last command has come to its end
    std::atomic<bool> awaitsData_ =
        false;  // a command that was written raw: what is written next belongs to it
};

// Who has one keeps it while it is unplugged, and shares it with those who find the scanner when it is back.
std::shared_ptr<UsbUnit> UnitOf(const UsbDevice& device, const std::vector<UsbDevice>& devices,
                                bool speaksScsi) {
    static Lasting<std::vector<std::weak_ptr<UsbUnit>>> units;
    std::erase_if(*units, [](const auto& unit) { return unit.expired(); });
    for (const auto& known : *units)
        if (const auto unit = known.lock(); unit && unit->FindAmong(devices) == device.file) return unit;
    const auto unit = std::make_shared<UsbUnit>(device, speaksScsi);
    unit->FindAmong(devices);
    units->push_back(unit);
    return unit;
}

}  // namespace

std::vector<AttachedScanner> FindUsbScanners() {
    std::vector<AttachedScanner> found;
    const std::vector<UsbDevice> devices = ListUsbDevices();
    for (const UsbDevice& device : devices) {
        const std::string name = device.FullName();
        const auto known = std::ranges::find_if(
            knownScanners, [&](const KnownScanner& scanner) { return scanner.Is(name); });
        const bool isKnown = known != std::end(knownScanners);
        found.push_back({.name = isKnown ? std::string(known->name) : name,
                         .bus = isKnown ? ScannerBus::StillImage : ScannerBus::Usb,
                         .device = UnitOf(device, devices, isKnown && known->speaksScsi),
                         .highSpeed = device.isFast,
                         .file = device.file,
                         .usb = device});
    }
    return found;
}
