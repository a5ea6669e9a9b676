// What the scanner understands beside the commands that all have (kit/device/scsi_blocks.h).
#pragma once

#include "kit/device/scsi_blocks.h"

namespace test_driver {

enum ImageKind { Lineart = 0, Grey = 2, Colour = 5 };

// One window: resolutions in dots per inch, measures in 1/1200 inch.
struct SetWindowData : SDKCmdC {
    SetWindowData() : SDKCmdC("SetWindowData") {}
    Reserved reserved0{this, 6};
    Word DescriptorLength{this, "DescriptorLength", 40};
    Byte WindowIdentifier{this, "WindowIdentifier"};
    Reserved reserved9{this, 1};
    Word XResolution{this, "XResolution"};
    Word YResolution{this, "YResolution"};
    Dword UpperLeftX{this, "UpperLeftX"};
    Dword UpperLeftY{this, "UpperLeftY"};
    Dword Width{this, "Width"};
    Dword Length{this, "Length"};
    Reserved reserved30{this, 1};
    Byte Threshold{this, "Threshold"};
    Reserved reserved32{this, 1};
    Byte ImageComposition{this, "ImageComposition"};
    Byte BitsPerPixel{this, "BitsPerPixel"};
    Reserved reserved35{this, 13};
};

// READ with data type 80h: the size that the page really has, and whether its sheet has a patch code.
struct PictureSizeData : SDKCmdC {
    PictureSizeData() : SDKCmdC("PictureSizeData") {}
    Dword Width{this, "Width"};
    Dword Rows{this, "Rows"};
    Byte Separator{this, "Separator"};
};

}  // namespace test_driver
