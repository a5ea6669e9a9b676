// Who the scanner is.
#include "drivers/plover/driver.h"
#include "platform/system/text.h"

// Compares whole names without regard to case; no other names are accepted.
bool PloverDeviceC::AcceptsDevice(const std::string& name) {
    return EqualNoCase(name, "BRISCA VM-46 USB") || EqualNoCase(name, "BRISCA VM-46 SCSI");
}
