/*
 * Offers scanners to drivers through the Still Image interfaces, either those on the Still Image
 * bus or those on the network. A Service lists the scanners of its bus when it is created and
 * makes an OpenedDevice for the one picked by internal name, which passes commands on to its
 * ScsiUnit. After LockDevice, a lock file and the unit's own hold keep the scanner for this
 * program. A thread gives both back when the program stays idle, and the next Turn tries to take
 * them again.
 */
#include "platform/scsi/sti.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "platform/scsi/aspi.h"
#include "platform/scsi/lasting_numbers.h"
#include "platform/scsi/scanners.h"
#include "platform/scsi/sti_commands.h"
#include "platform/system/descriptor.h"
#include "platform/system/errors.h"
#include "platform/system/lasting.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"
#include "platform/system/time.h"

namespace {

struct Listed {
    std::u16string internalName;  // with a number at the end, by which some drivers tell scanners apart
    AttachedScanner scanner;
};

std::vector<Listed> ListDevices(ScannerBus bus) {
    std::vector<Listed> devices;
    std::vector<NumberedDevice> places;
    std::map<std::string, int> alike;  // some makers give all of a model one serial number
    for (AttachedScanner& scanner : ListScanners()) {
        if (scanner.bus != bus) continue;
        const UsbDevice usb = scanner.usb.value_or(UsbDevice{});
        std::string place = scanner.name + " " + (usb.serialNumber.empty() ? usb.port : usb.serialNumber);
        // The first scanner at a place keeps the plain text, the second gets #1 and the third #2,
        // so that their places differ.
        if (const int before = alike[place]++) place += "#" + std::to_string(before);
        places.push_back({scanner.name, place});
        devices.push_back({u"", std::move(scanner)});
    }
    const char* const group = bus == ScannerBus::Network ? networkNumbers : stillImageNumbers;
    auto device = devices.begin();
    // Expects one number for each place, in the same order. The number 3 gives {Image}\0003.
    for (const int number : LastingNumbers(group, places)) {
        char name[32];
        std::snprintf(name, sizeof name, "{Image}\\%04d", number);
        device++->internalName = Widen(name);
    }
    return devices;
}

// One lock file a scanner. The file is locked once for the whole process, however many of its objects ask;
// the kernel lets go when the process ends.
class ProcessLock {
  public:
    // False means that another process kept the file locked until the patience ran out. The guard
    // stays taken while waiting, so others in this process who want the same scanner wait as well.
    // Each success needs one Release.
    bool Take(const std::string& name, std::chrono::milliseconds patience) {
        Holder& holder = Find(name);
        const std::lock_guard guard(holder.guard);
        // flock ties a lock to one opening of the file, so a second open in this process would be
        // shut out like a stranger. Counting the uses avoids that.
        if (holder.uses == 0 && !Lock(holder, name, patience)) return false;
        ++holder.uses;
        return true;
    }

    void Release(const std::string& name) {
        Holder& holder = Find(name);
        const std::lock_guard guard(holder.guard);
        if (--holder.uses == 0) holder.file = Descriptor();
    }

  private:
    struct Holder {
        std::mutex guard;
        Descriptor file;
        int uses = 0;
    };

    Holder& Find(const std::string& name) {
        // Covers only the search. The reference stays good afterwards because a map doesn't move
        // its entries and none is erased here.
        const std::lock_guard guard(guard_);
        return holders_[name];
    }

    static bool Lock(Holder& holder, const std::string& name, std::chrono::milliseconds patience) {
        std::string fileName = "scanner-" + name + ".lock";
        std::ranges::replace(fileName, '/', '-');
        const std::string path = LinuxPath(TempFolder()) + "/" + fileName;
        // O_CLOEXEC matters: a program started from here would otherwise inherit the open file and
        // keep the lock after this one has let go.
        Descriptor file(open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
        if (file < 0) return true;  // where nothing can be written it does without
        const Deadline end(static_cast<DWORD>(patience.count()));
        // flock knows no time limit, so this asks again every 20 milliseconds. The first try comes
        // before the clock is looked at, so even a patience of 0 can succeed.
        while (flock(file, LOCK_EX | LOCK_NB) != 0) {
            if (end.Passed()) return false;
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
        holder.file = std::move(file);
        return true;
    }

    std::mutex guard_;
    std::map<std::string, Holder> holders_;
};

ProcessLock& Locks() {
    static Lasting<ProcessLock> locks;
    return *locks;
}

template <typename Interface>
class Counted : public Interface {
  public:
    virtual ~Counted() = default;
    HRESULT QueryInterface(REFIID id, void** result) final {
        *result = id == IUnknown::iid ? this : nullptr;
        if (!*result) return E_NOINTERFACE;
        AddRef();
        return S_OK;
    }
    DWORD AddRef() final { return ++references_; }
    DWORD Release() final {
        const DWORD left = --references_;
        if (left == 0) std::unique_ptr<Counted>(this).reset();
        return left;
    }

  private:
    std::atomic<DWORD> references_ = 1;
};

// What a scanner says while another program has it.
class TakenScanner final : public ScsiUnit {
    ScsiResult Run(const ScsiCommand&) override { return {.targetStatus = aspi::ReservationConflict}; }
};

// Who has locked it shares it all the same while he does nothing with it.
class OpenedDevice final : public Counted<IStiDevice> {
  public:
    explicit OpenedDevice(const Listed& device)
        : name_(device.scanner.name), scanner_(device.scanner.device), highSpeed_(device.scanner.highSpeed) {}

    ~OpenedDevice() override { UnLockDevice(); }

    // Needs both the lock file and the unit's hold. Take can succeed without a hold, and then
    // GiveBack returns the file and the caller gets a sharing violation.
    HRESULT LockDevice(DWORD milliseconds) override {
        if (isLocked_) return S_OK;
        isIdle_ = false;
        isLocked_ = Take(std::chrono::milliseconds(milliseconds)) && hold_;
        if (!isLocked_) GiveBack();
        if (isLocked_) rest_ = std::jthread([this](const std::stop_token& ended) { RestBetween(ended); });
        return End(isLocked_ ? ERROR_SUCCESS : ERROR_SHARING_VIOLATION);
    }

    HRESULT UnLockDevice() override {
        // Assigning an empty jthread asks the old one to stop and waits for it. That comes first,
        // because the thread uses the hold and the lock that are given up next.
        rest_ = {};
        isLocked_ = false;
        GiveBack();
        return S_OK;
    }

    HRESULT Escape(DWORD code, void* input, DWORD inputLength, void* output, DWORD outputLength,
                   DWORD* returned) override {
        if (returned) *returned = 0;
        if (code == sti::ResetConnection) return DeviceReset();
        if (!input) return End(ERROR_INVALID_PARAMETER);
        if (code == sti::QueryHighSpeed && inputLength <= sizeof(DWORD)) {
            const DWORD answer = highSpeed_;
            std::memcpy(input, &answer, sizeof answer);
            return End(ERROR_SUCCESS);
        }
        if (code == sti::Command && inputLength == 0) inputLength = sizeof(StiRequest);

        // Lives until the end of the method, so RestBetween can't give the scanner away during the
        // command.
        const Turn turn(*this);
        TakenScanner taken;
        // Without a turn the command goes to TakenScanner, which answers with a reservation
        // conflict as a scanner in use elsewhere would. The raw calls below have no such status to
        // pass on and return a sharing violation.
        const auto [count, error] = RunStiCommand(
            turn.hasIt ? *scanner_ : taken, code, {static_cast<std::uint8_t*>(input), inputLength},
            {static_cast<std::uint8_t*>(output), output ? outputLength : 0});
        if (returned) *returned = count;
        return End(error);
    }

    HRESULT RawReadData(void* buffer, DWORD* length, void*) override {
        constexpr std::chrono::seconds longest(1);  // who waits for more asks again
        const Turn turn(*this);
        if (!turn.hasIt) return End(ERROR_SHARING_VIOLATION);
        const auto count =
            scanner_->ReadRaw({static_cast<std::uint8_t*>(buffer), *length}, {.timeout = longest});
        *length = static_cast<DWORD>(count.value_or(0));
        return End(*length > 0 ? ERROR_SUCCESS : ERROR_NOT_READY);
    }

    HRESULT RawWriteData(const void* data, DWORD length, void*) override {
        constexpr std::chrono::seconds longest(10);
        const Turn turn(*this);
        if (!turn.hasIt) return End(ERROR_SHARING_VIOLATION);
        const std::size_t written =
            scanner_->WriteRaw({static_cast<const std::uint8_t*>(data), length}, {.timeout = longest});
        return End(written == length ? ERROR_SUCCESS : ERROR_NOT_READY);
    }

    HRESULT DeviceReset() override {
        scanner_->Reset();
        return End(ERROR_SUCCESS);
    }

    HRESULT GetStatus(StiDeviceStatus* status) override {
        status->online = scanner_->IsThere();
        return End(ERROR_SUCCESS);
    }

    HRESULT GetLastErrorInfo(StiErrorInfo* info) override {
        info->error = lastError_;
        const std::u16string text = Widen(ErrorText(lastError_));
        const std::size_t length = std::min(text.size(), std::size(info->text) - 1);
        *std::copy_n(text.begin(), length, info->text) = 0;
        return S_OK;
    }

  private:
    struct Turn {
        explicit Turn(OpenedDevice& device) : device(device) {
            const std::lock_guard lock(device.turns_);
            ++device.running_;
            device.isIdle_ = false;
            // A program that hasn't locked the scanner may go ahead, and so may one that still has
            // its hold. If RestBetween has given that back, it is taken again within a second, or
            // the turn fails. The mutex is let go once the turn has begun, so running_ is what
            // shows a command in progress.
            hasIt = !device.isLocked_ || device.hold_ || device.Take(std::chrono::seconds(1));
        }
        ~Turn() {
            const std::lock_guard lock(device.turns_);
            --device.running_;
        }
        OpenedDevice& device;
        bool hasIt = false;
    };

    // False: another program has it. Without a hold the scanner itself says what is the matter.
    bool Take(std::chrono::milliseconds patience) {
        // An object that has the file already doesn't ask again, so it counts once in ProcessLock
        // however often this is called.
        hasLock_ = hasLock_ || Locks().Take(name_, patience);
        if (hasLock_ && !hold_) hold_ = scanner_->Hold();
        return hasLock_;
    }
    void GiveBack() {
        // The hold goes before the lock file, so it is already let go when another program gets
        // the file. The exchange keeps a second call from releasing twice.
        hold_.reset();
        if (std::exchange(hasLock_, false)) Locks().Release(name_);
    }

    void RestBetween(const std::stop_token& ended) {
        constexpr int idle = 60'000;  // milliseconds, longer than somebody takes to feed the next sheet
        std::unique_lock lock(turns_);
        while (!ended.stop_requested()) {
            // Giving back takes two looks in a row without a turn between them. Locked at 0
            // seconds and used at 10, the look at 60 finds isIdle_ false and sets it, and the look
            // at 120 gives the scanner back. isLocked_ stays true, so the next Turn knows to take
            // it again.
            if (std::exchange(isIdle_, true) && running_ == 0) GiveBack();
            const std::chrono::nanoseconds time(testclock::RealNanoseconds(idle));
            wake_.wait_for(lock, ended, time, [] { return false; });
        }
    }

    HRESULT End(DWORD error) {
        lastError_ = error;
        return HRESULT_FROM_WIN32(error);
    }

    const std::string name_;  // the internal one depends on what else is listed
    const std::shared_ptr<ScsiUnit> scanner_;
    const bool highSpeed_;
    DWORD lastError_ = ERROR_SUCCESS;
    std::mutex turns_;
    std::condition_variable_any wake_;
    int running_ = 0;
    bool isIdle_ = false;    // since the last look
    bool isLocked_ = false;  // as far as its program knows
    bool hasLock_ = false;
    std::shared_ptr<const void> hold_;
    std::jthread rest_;
};

std::mutex launchLock;
std::string launchScanner;

std::string StartedBy() {
    const std::lock_guard lock(launchLock);
    const char* const name = std::getenv("SCANNING_STARTED_BY");
    return launchScanner.empty() && name ? name : launchScanner;
}

class Service final : public Counted<IStillImage> {
  public:
    // Listed once, so the internal names from GetDeviceList stay valid for CreateDevice. A scanner
    // plugged in later needs a new Service.
    explicit Service(ScannerBus bus) : devices_(ListDevices(bus)) {}

    // The records come first, their texts behind them.
    HRESULT GetDeviceList(DWORD, DWORD, DWORD* count, StiDevice** devices) override {
        // Everything goes into one block. A scanner called Desk with the driver abc needs, beyond
        // its record, 2 * (4 + 3 + 2) = 18 bytes: two for each letter and each closing zero. This
        // counts on Widen giving no more units than there were bytes.
        std::size_t size = 0;
        for (const Listed& device : devices_)
            size += sizeof(StiDevice) + 2 * (device.scanner.name.size() + device.scanner.driver.size() + 2);
        // At least one byte, because calloc may return null for none, which would look like a lack
        // of memory. Its zeros also end the texts.
        auto* records = static_cast<StiDevice*>(std::calloc(1, std::max<std::size_t>(size, 1)));
        if (!records) return E_OUTOFMEMORY;

        auto* text = reinterpret_cast<WCHAR*>(records + devices_.size());
        for (std::size_t i = 0; i < devices_.size(); ++i) {
            StiDevice& record = *std::construct_at(records + i);
            std::ranges::copy(devices_[i].internalName, record.internalName);
            const auto add = [&](const std::string& narrow) {
                return std::exchange(text, std::ranges::copy(Widen(narrow), text).out + 1);
            };
            const AttachedScanner& scanner = devices_[i].scanner;
            record.vendor = record.description = record.portName = record.localName = add(scanner.name);
            if (!scanner.driver.empty()) record.propertyProvider = add(scanner.driver);
        }
        *count = static_cast<DWORD>(devices_.size());
        *devices = records;
        return S_OK;
    }

    HRESULT CreateDevice(const WCHAR* internalName, DWORD, IStiDevice** device, void*) override {
        const auto found = std::ranges::find(devices_, std::u16string(internalName), &Listed::internalName);
        if (found == devices_.end()) return HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND);
        *device = std::make_unique<OpenedDevice>(*found).release();
        return S_OK;
    }

    HRESULT GetSTILaunchInformation(WCHAR* internalName, DWORD* eventCode, WCHAR* eventName) override {
        const std::string scanner = StartedBy();
        for (const Listed& device : devices_) {
            if (device.scanner.name != scanner) continue;
            *std::ranges::copy(device.internalName, internalName).out = 0;
            *eventCode = 1;
            *std::ranges::copy(std::u16string_view(u"ScanButton"), eventName).out = 0;
            return S_OK;
        }
        return HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND);
    }

  private:
    const std::vector<Listed> devices_;
};

HRESULT CreateService(ScannerBus bus, DWORD version, IStillImage** service) {
    if (version != sti::version) return E_INVALIDARG;
    *service = std::make_unique<Service>(bus).release();
    return S_OK;
}

}  // namespace

HRESULT StiCreateInstanceW(HINSTANCE, DWORD version, IStillImage** service, void*) {
    return CreateService(ScannerBus::StillImage, version, service);
}

HRESULT StiCreateInstanceP(HINSTANCE, DWORD version, IStillImage** service, void*) {
    return CreateService(ScannerBus::Network, version, service);
}

std::optional<AttachedScanner> FindStillImageScanner(std::string_view name) {
    // The check for empty matters, since every name ends with an empty text. Digits are compared
    // with the end of the internal name, so 0003 finds {Image}\0003; with fewer digits the first
    // that fits is taken.
    const bool isNumber = !name.empty() && name.find_first_not_of("0123456789") == name.npos;
    for (const Listed& device : ListDevices(ScannerBus::StillImage))
        if (EqualNoCase(device.scanner.name, name) ||
            (isNumber && Narrow(device.internalName).ends_with(name)))
            return device.scanner;
    return {};
}

void SetStiLaunch(const char* scannerName) {
    const std::lock_guard lock(launchLock);
    // Replaces what was set before; an empty name lets the environment variable in StartedBy
    // decide again. The pointer must not be null.
    launchScanner = scannerName;
}
