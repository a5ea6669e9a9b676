// The device files "\\.\Usbscan0" to "\\.\Usbscan50": scanners that speak a protocol of their own over two pipes.
// WriteFile and ReadFile move its bytes, DeviceIoControl knows the codes below. Behind the numbers stand the scanners on
// USB in the order of ListScanners.
#pragma once

#include "platform/types.h"

namespace usbfile {

inline constexpr DWORD ReadEvent = 0x80002008;      // out: 8 bytes, as the scanner gives them
inline constexpr DWORD GetDescriptor = 0x80002018;  // out: UsbFileDescriptor

}  // namespace usbfile

struct UsbFileDescriptor {
    WORD vendor = 0;
    WORD product = 0;
    WORD version = 0;
    WORD language = 0;
};
