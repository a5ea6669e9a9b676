// Reads the different records in which drivers wrap a command for IStiDevice::Escape.
#pragma once

#include <optional>

#include "platform/scsi/scsi_unit.h"
#include "platform/types.h"

// Carries the command out and writes its status where its sender wants it. The count of output bytes, or
// nothing when the record isn't one of those in sti.h.
std::optional<DWORD> RunStiCommand(ScsiUnit& scanner, DWORD code, std::span<std::uint8_t> input,
                                   std::span<std::uint8_t> output);
