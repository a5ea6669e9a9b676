#include "drivers/brisca/adjustable_scanner.h"

#include "kit/module/catch_error.h"

bool AdjustableScannerC::AcceptsDevice(const std::string& name) {
    return name.starts_with("BRISCA KT-41 USB") || name.starts_with("BRISCA KT-41 SCSI");
}

bool AdjustableScannerC::Find() {
    constexpr char inquiry[] = "BRISCA  KT-41";
    constexpr std::size_t typeLength = 3;  // stands before the names that a scanner on SCSI gives itself
    constexpr int lastTarget = 6;
    Open(0);
    Rescan();  // it may have been switched on a moment ago
    std::string text, description, found;
    for (BeginConnections(); found.empty() && NextConnection(text, description);) {
        const bool isScsi = text.starts_with("SCSI");
        if (!isScsi ||
            (description.substr(typeLength).starts_with(inquiry) && GetAddress().target <= lastTarget))
            found = text;
    }
    EndConnections();
    return !found.empty() && CatchError([&] { SetConnection(found); }) == 0;
}
