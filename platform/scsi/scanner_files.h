// What the device files "\\.\Scanner0" to "\\.\Scanner127" understand through DeviceIoControl. Behind them
// stand the machine's scanners in the order of ListScanners, but for those of usb_files.h.
#pragma once

#include "platform/types.h"

namespace scannerfile {

inline constexpr DWORD Command =
    0x190012;  // in: ScannerFileCommand; the data is the output for both directions
inline constexpr DWORD SetTimeout = 0x19001C;  // in: seconds, 32 bits
inline constexpr DWORD GetAddress = 0x190022;  // out: ScannerFileAddress

enum Flag : DWORD { DataIn = 0x40, DataOut = 0x80 };
enum Status : BYTE { Good = 1, Error = 4, SenseValid = 0x80 };  // the status itself is in the lower six bits

}  // namespace scannerfile

struct ScannerFileCommand {
    DWORD reserved = 0;
    DWORD size = sizeof(ScannerFileCommand);
    DWORD flags = 0;
    BYTE commandLength = 0;
    BYTE senseLength = 0;
    DWORD transferLength = 0;
    BYTE command[16] = {};
    BYTE* status = nullptr;
    BYTE* sense = nullptr;
};

struct ScannerFileAddress {
    BYTE path = 0;  // of the adapter
    BYTE target = 0;
    BYTE unit = 0;
    BYTE reserved[141] = {};
};
