// Reads the next piece of a side: all that most drivers need in DevReadNext.
#pragma once

#include "kit/device/scsi_transport.h"
#include "kit/scan/messages.h"

// `command` asks for `length` bytes. They come without a copy. Throws error::EndOfData, too, when the device layer makes
// that of a short read; `data` has what came with it.
void ReadPiece(SDKScsiC& device, const SDKCmdC& command, std::size_t length, SDKMsgPtr& data);
