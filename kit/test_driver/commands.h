// What the scanner understands beside the commands that all have (platform/scsi/scsi_blocks.h).
#pragma once

#include "platform/scsi/scsi_blocks.h"

namespace test_driver {

// READ with data type 80h: the size that the page really has, and whether its sheet has a patch code.
struct PictureSizeData : SDKCmdC {
    PictureSizeData() : SDKCmdC("PictureSizeData") {}
    Dword Width{this, "Width"};
    Dword Rows{this, "Rows"};
    Byte Separator{this, "Separator"};
};

}  // namespace test_driver
