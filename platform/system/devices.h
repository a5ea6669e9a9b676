// Devices that CreateFile opens by name: "\\.\Scanner0", "\\.\Usbscan0", "\\.\VtrMmDev".
//
// Whoever offers a device registers it under its bare name; real and simulated ones alike. Each CreateFile
// calls the opener, which gives the object that serves the new handle or null with SetLastError. A caller
// that shares nothing keeps the others away until its handle is closed; that needn't be looked after here.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>

#include "platform/types.h"

// One opened device. Calls come one at a time, from changing threads; only Cancel comes in between.
class Device {
  public:
    struct Result {
        DWORD error = 0;  // what GetLastError gives
        DWORD count = 0;  // bytes moved, also when it failed half-way
    };

    virtual ~Device() = default;
    virtual Result Read(std::span<std::byte> buffer);
    virtual Result Write(std::span<const std::byte> data);
    virtual Result Control(DWORD code, std::span<const std::byte> input, std::span<std::byte> output);

    // A control code that does what CancelIo does. It can't wait for its turn.
    virtual bool IsCancel(DWORD /*code*/) const { return false; }

    // Makes the call in progress return soon with ERROR_OPERATION_ABORTED.
    virtual void Cancel() {}
};

using DeviceOpener = std::function<std::shared_ptr<Device>()>;
void RegisterDevice(const std::string& name, DeviceOpener opener);
