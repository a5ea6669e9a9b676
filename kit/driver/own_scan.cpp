#include "kit/driver/own_scan.h"

#include "runtime/lw1.h"

ResultWord ScanInto(SDKDriverBaseC& driver, const ModuleRecord& target) {
    ModuleRecord source = *driver.block, before;
    source.Send(message::GetOutput, 0, &before);
    source.Send(message::SetOutput, reinterpret_cast<WPARAM>(&target));
    BYTE buffer[8192];
    const ResultWord result = LW1_RunModule(&source, buffer, sizeof(buffer));
    driver.block->Send(message::SetOutput, reinterpret_cast<WPARAM>(&before));
    return result;
}
