// Still Image: scanners on USB and in the network, each an object that takes SCSI commands or plain bytes.
//
//     ComPtr<IStillImage> service;
//     if (FAILED(StiCreateInstanceW(instance, sti::version, service.Out(), nullptr))) return;
//     DWORD count;
//     StiDevice* devices;
//     service->GetDeviceList(0, 0, &count, &devices);
//     service->CreateDevice(devices[0].internalName, sti::Status | sti::Data, device.Out(), nullptr);
//     LocalFree(devices);
//
// Others find the functions by name in STI.DLL and PlanetSTI.DLL.
#pragma once

#include <optional>
#include <string_view>

#include "platform/com/types.h"
#include "platform/system/memory.h"

namespace sti {
inline constexpr DWORD version = 2;
enum Access : DWORD { Status = 1, Data = 2 };
}  // namespace sti

// ---- Commands for IStiDevice::Escape. Each family of drivers has its own record; the scanner is the same.
//
// `returned` tells how many bytes of data went over, which may be fewer than asked for, also when all is good.

// How a command ended: 1 good, 2 aborted, 4 see the sense data, 130 no such scanner.
struct StiStatus {
    DWORD status = 0;
    BYTE sense[64] = {};

    // Status 5 with the words 8 and 0: the scanner is at work, ask again.
    bool IsBusy() const { return status == 5 && sense[0] == 8 && !sense[1] && !sense[2] && !sense[3]; }
    // Status 4 with the word 18h, which no sense data begin with: another program or computer has it.
    bool IsReserved() const { return status == 4 && sense[0] == 0x18; }
};

enum class StiDirection : DWORD { None = 0, In = 1, Out = 2, Control = 3 };

// Escape code 1; the input length may also be 0.
struct StiRequest {
    StiDirection direction = StiDirection::None;
    BYTE command[10] = {};
    WORD commandLength = 0;  // commands of 12 bytes don't fit
    DWORD dataLength = 0;
    void* data = nullptr;
    StiStatus* status = nullptr;
    DWORD timeout = 0;  // milliseconds
};

// The escape code is the direction and the output the data.
struct StiCodedRequest {
    DWORD size = sizeof(StiCodedRequest);
    DWORD kind = 2;
    WORD commandLength = 0;
    DWORD dataLength = 0;
    void* data = nullptr;
    StiStatus* status = nullptr;
    BYTE command[18] = {};
    DWORD timeout = 0;  // milliseconds
};

// Told by its signature, whatever the escape code.
struct StiSignedRequest {
    static constexpr DWORD mark = 0x52545733;
    DWORD signature = mark;
    DWORD size = sizeof(StiSignedRequest);
    DWORD reserved = 0;
    DWORD statusOffset = 44;
    DWORD direction = 0;  // 0x40 in, 0x80 out
    BYTE commandLength = 0;
    BYTE unit = 0;
    DWORD transferLength = 0;
    BYTE command[16] = {};
    BYTE* status = nullptr;  // a SCSI status: 0 good, 2 check condition
    BYTE* sense = nullptr;   // 64 bytes
    void* data = nullptr;
    DWORD dataLength = 0;  // a multiple of 4
    DWORD timeout = 0;     // milliseconds
};

// Without addresses, for callers in another address space. Escape code 1; input and output are
//   data in:   header, 4 bytes  ->  status, data
//   others:    header, data     ->  status, 4 bytes
struct StiFlatHeader {
    StiDirection direction = StiDirection::None;
    BYTE command[10] = {};
    WORD commandLength = 0;
    DWORD timeout = 0;
    DWORD dataLength = 0;
};

// Other escapes: 2 with a 32-bit word, which becomes 1 for a high-speed scanner (it needs no INQUIRY before
// use); 3 resets the connection.
namespace sti {
enum Escape : DWORD { Command = 1, QueryHighSpeed = 2, ResetConnection = 3 };
}

// ---- The service

struct StiDevice {
    DWORD size = sizeof(StiDevice);
    DWORD type = 1;                // a scanner
    WCHAR internalName[128] = {};  // what CreateDevice wants
    DWORD capabilities = 0;
    DWORD hardware = 2;  // USB
    const WCHAR* vendor = nullptr;
    const WCHAR* description = nullptr;  // the model, as people know it
    const WCHAR* portName = nullptr;
    const WCHAR* propertyProvider = nullptr;  // of a shared scanner: the only driver that can use it
    const WCHAR* localName = nullptr;
};

struct StiDeviceStatus {
    DWORD size = sizeof(StiDeviceStatus);
    DWORD online = 0;
};

struct StiErrorInfo {
    DWORD size = sizeof(StiErrorInfo);
    DWORD error = 0;
    WCHAR text[255] = {};
};

struct IStiDevice : IUnknown {
    // Keeps other programs out; a program may hold the lock through several objects. Ends with Release at the
    // latest.
    virtual HRESULT LockDevice(DWORD milliseconds) = 0;
    virtual HRESULT UnLockDevice() = 0;
    virtual HRESULT Escape(DWORD code, void* input, DWORD inputLength, void* output, DWORD outputLength,
                           DWORD* returned) = 0;
    virtual HRESULT RawReadData(void* buffer, DWORD* length,
                                void* overlapped) = 0;  // may bring less than asked for
    virtual HRESULT RawWriteData(const void* data, DWORD length, void* overlapped) = 0;
    virtual HRESULT DeviceReset() = 0;
    virtual HRESULT GetStatus(StiDeviceStatus* status) = 0;
    virtual HRESULT GetLastErrorInfo(StiErrorInfo* info) = 0;

  protected:
    ~IStiDevice() = default;
};

struct IStillImage : IUnknown {
    // One block, to be freed with LocalFree. Type 0 means all.
    virtual HRESULT GetDeviceList(DWORD type, DWORD flags, DWORD* count, StiDevice** devices) = 0;
    virtual HRESULT CreateDevice(const WCHAR* internalName, DWORD access, IStiDevice** device,
                                 void* outer) = 0;
    // The scanner whose button started this program. Fails when a person did. The names hold 128 characters.
    virtual HRESULT GetSTILaunchInformation(WCHAR* internalName, DWORD* eventCode, WCHAR* eventName) = 0;

  protected:
    ~IStillImage() = default;
};

HRESULT StiCreateInstanceW(HINSTANCE instance, DWORD version, IStillImage** service, void* outer);
// The same for scanners in the network.
HRESULT StiCreateInstanceP(HINSTANCE instance, DWORD version, IStillImage** service, void* outer);

struct AttachedScanner;
// By its model, or by the number at the end of its internal name.
std::optional<AttachedScanner> FindStillImageScanner(std::string_view name);

// Whoever starts a program for a scanner's event names the scanner in SCANNING_STARTED_BY. The program itself can name
// another one; an empty name takes it back.
void SetStiLaunch(const char* scannerName);
