/*
 * Loads the two Still Image services, keeps one list of their scanners, and sends commands or
 * plain bytes to the one that is open. Rescan fills the list from both services and then finds the
 * launching scanner in it. Open picks the service by the scanner's local flag and locks the device
 * for this program. Execute needs an open device; it returns the status and leaves the byte count
 * and the time-out flag in members that the next command overwrites.
 */
#include "kit/device/still_image.h"

#include <algorithm>

#include "platform/system/errors.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace {

DWORD StiDirectionOf(Direction direction) {
    return direction == Direction::In ? 1 : direction == Direction::Out ? 2 : 0;
}

}  // namespace

// FindLaunching comes last because launching_ points into scanners_. Pointers to scanners that
// were taken before a Rescan are no longer valid after it.
void ScsiIoTypeSTI::Rescan() {
    system_ = Load("STI.DLL", "StiCreateInstanceW");
    network_ = Load("PlanetSTI.DLL", "StiCreateInstanceP");
    scanners_.clear();
    List(system_, true);
    List(network_, false);
    FindLaunching();
}

ScsiIoTypeSTI::Service ScsiIoTypeSTI::Load(const char* library, const char* function) {
    const HMODULE module = LoadLibrary((SystemFolder() + "\\" + library).c_str());
    if (!module) return {};
    // The shared_ptr holds a null pointer, but its deleter runs all the same when the last copy
    // goes, and unloads the library. The object is declared behind it in Service, so it is
    // released first, while its code is still loaded.
    Service service{{nullptr, [module](void*) { FreeLibrary(module); }}, nullptr};
    if (const auto create = FindExport<decltype(StiCreateInstanceW)>(module, function))
        create(GetModuleHandle(nullptr), sti::version, service.object.Out(), nullptr);
    return service;
}

void ScsiIoTypeSTI::List(const Service& service, bool local) {
    DWORD count = 0;
    StiDevice* devices = nullptr;
    if (!service.object || FAILED(service.object->GetDeviceList(0, 0, &count, &devices))) return;
    // The service hands over the array, which is freed on every way out, so the list keeps copies
    // of the strings.
    const std::unique_ptr<StiDevice, void* (*)(void*)> owner(devices, LocalFree);
    for (const StiDevice& device : std::span(devices, count))
        scanners_.push_back({Narrow(device.description), device.internalName, local,
                             Narrow(device.propertyProvider ? device.propertyProvider : u"")});
}

void ScsiIoTypeSTI::FindLaunching() {
    launching_ = nullptr;
    WCHAR name[128] = {}, event[128] = {};
    DWORD code = 0;
    if (!system_.object || FAILED(system_.object->GetSTILaunchInformation(name, &code, event))) return;
    const auto found = std::ranges::find(scanners_, std::u16string(name), &StiScanner::internalName);
    if (found != scanners_.end()) launching_ = &*found;
}

bool ScsiIoTypeSTI::Open(const StiScanner& scanner, int timeout) {
    Close();
    isLocal_ = scanner.local;
    const Service& service = scanner.local ? system_ : network_;
    const HRESULT opened = service.object->CreateDevice(scanner.internalName.c_str(), sti::Status | sti::Data,
                                                        device_.Out(), nullptr);
    const bool isMine = SUCCEEDED(opened) && SUCCEEDED(device_->LockDevice(static_cast<DWORD>(timeout)));
    // A device that could be created and is online but refuses the lock is held by someone else.
    // This has to be asked before Close, which drops the device.
    isTaken_ = !isMine && device_ && IsOnline();
    if (!isMine) Close();
    return isMine;
}

StiStatus ScsiIoTypeSTI::Execute(StiRecord record, std::span<const std::uint8_t> command,
                                 std::span<std::uint8_t> data, Direction direction, int timeout) {
    const auto length = static_cast<DWORD>(data.size());
    const DWORD way = StiDirectionOf(direction);
    const auto fill = [&](auto& request) {
        request.commandLength = static_cast<decltype(request.commandLength)>(command.size());
        std::ranges::copy(command.first(std::min(command.size(), std::size(request.command))),
                          request.command);
        request.dataLength = length;
        request.data = data.data();
        request.timeout = static_cast<DWORD>(timeout);
    };
    transferred_ = length;  // unless the service says otherwise
    StiStatus status;
    HRESULT end = S_OK;
    switch (record) {
        case StiRecord::Coded: {
            StiCodedRequest request;
            fill(request);
            request.status = &status;
            end = device_->Escape(way, &request, sizeof request, data.data(), length, &transferred_);
            break;
        }
        case StiRecord::Plain: {
            StiRequest request;
            fill(request);
            request.direction = static_cast<StiDirection>(way);
            request.status = &status;
            end = device_->Escape(sti::Command, &request, sizeof request, nullptr, 0, &transferred_);
            break;
        }
        case StiRecord::Signed: {
            BYTE target = 0;
            StiSignedRequest request;
            fill(request);
            // The direction sits in the top two bits here: In becomes 0x40, Out 0x80, none 0.
            request.direction = way << 6;
            request.transferLength = length;
            request.status = &target;
            request.sense = status.sense;
            end = device_->Escape(way, &request, sizeof request, nullptr, 0, &transferred_);
            status.status = FAILED(end) ? 0 : target == aspi::Good ? 1 : target == aspi::Busy ? 5 : 4;
            // Status 4 stands for other failures as well, so the target's own code goes into the
            // first sense byte to tell a reservation from them.
            if (target == aspi::ReservationConflict) status.sense[0] = target;
            break;
        }
    }
    hasTimedOut_ = end == HRESULT_FROM_WIN32(ERROR_SEM_TIMEOUT);
    return status;
}

bool ScsiIoTypeSTI::IsHighSpeed() {
    DWORD answer = 0;
    return device_ &&
           SUCCEEDED(device_->Escape(sti::QueryHighSpeed, &answer, sizeof answer, nullptr, 0, nullptr)) &&
           answer == 1;
}

bool ScsiIoTypeSTI::IsOnline() {
    StiDeviceStatus status;
    return SUCCEEDED(device_->GetStatus(&status)) && status.online;
}

std::size_t ScsiIoTypeSTI::Read(std::span<std::uint8_t> buffer) {
    // Goes in as the room in the buffer and comes back as the number of bytes read.
    auto length = static_cast<DWORD>(buffer.size());
    if (!device_) return 0;
    if (SUCCEEDED(device_->RawReadData(buffer.data(), &length, nullptr))) return length;
    if (!IsOnline()) throw error::NoDevice;
    return 0;  // it has nothing to say yet
}

bool ScsiIoTypeSTI::Write(std::span<const std::uint8_t> data) {
    return device_ && SUCCEEDED(device_->RawWriteData(data.data(), static_cast<DWORD>(data.size()), nullptr));
}

void ScsiIoTypeSTI::Reset() {
    if (device_) device_->DeviceReset();
}
