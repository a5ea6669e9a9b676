// The device files "\\.\Usbscan0" to "\\.\Usbscan50": scanners that are spoken to through the two pipes of a USB device.
// WriteFile and ReadFile move bytes, DeviceIoControl knows the codes below. Behind the numbers stand the scanners on USB in
// the order of ListScanners.
#pragma once

#include "platform/types.h"

namespace usbfile {

inline constexpr DWORD GetVersion = 0x80002000;        // out: three words of 32 bits, of this layer
inline constexpr DWORD CancelTransfers = 0x80002004;   // CancelIo does the same
inline constexpr DWORD ReadEvent = 0x80002008;         // out: 8 bytes, as the scanner gives them
inline constexpr DWORD GetChannel = 0x80002014;        // out: UsbFileChannel
inline constexpr DWORD GetDescriptor = 0x80002018;     // out: UsbFileDescriptor
inline constexpr DWORD GetUsbDescriptor = 0x80002020;  // in: UsbFileRequest; out: as the device gives it
inline constexpr DWORD GetPipes = 0x80002028;          // out: UsbFilePipes

}  // namespace usbfile

struct UsbFileDescriptor {
    WORD vendor = 0;
    WORD product = 0;
    WORD version = 0;
    WORD language = 0;
};

struct UsbFileChannel {  // bytes that go over at once
    DWORD event = 0;
    DWORD read = 0;
    DWORD write = 0;
};

struct UsbFileRequest {
    BYTE type = 1;  // 1 the device, 2 its configuration, 3 a text
    BYTE index = 0;
    WORD language = 0;
};

struct UsbFilePipes {
    DWORD count = 0;
    struct {
        WORD packet = 0;
        BYTE address = 0;
        BYTE interval = 0;
        DWORD kind = 0;  // UsbPipe::Kind
    } pipes[8];
};
