// Reads the different records in which drivers wrap a command for IStiDevice::Escape.
#pragma once

#include <optional>

#include "platform/scsi/scsi_unit.h"
#include "platform/types.h"

struct StiCommandEnd {
    DWORD returned = 0;  // output bytes
    DWORD error = 0;     // ERROR_SEM_TIMEOUT: the scanner hasn't answered in time
};

// Carries the command out and writes its status where its sender wants it.
StiCommandEnd RunStiCommand(ScsiUnit& scanner, DWORD code, std::span<std::uint8_t> input,
                            std::span<std::uint8_t> output);
