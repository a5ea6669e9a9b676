#include "platform/scsi/scsi_unit.h"

#include "platform/scsi/aspi.h"

bool ScsiUnit::IsThere() {
    constexpr std::array<std::uint8_t, 6> inquiry{0x12, 0, 0, 0, 36, 0};
    std::array<std::uint8_t, 36> answer{};
    const ScsiResult result = Execute({.bytes = inquiry,
                                       .transfer = ScsiTransfer::FromScanner,
                                       .data = answer,
                                       .timeout = std::chrono::seconds(1)});
    return result.adapterStatus != aspi::SelectionTimeout;
}
