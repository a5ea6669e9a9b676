// What the production scanners understand beside what all larger Ostrel scanners do (drivers/ostrel/item_commands.h).
//
// Positions and sizes are in 1/1200 inch. A block has its usual values when it is made.
#pragma once

#include "drivers/ostrel/item_commands.h"

namespace dunlin {

using namespace ostrel;

// ---- Who the scanner is and what it can do

struct InquiryData : Identity {
    static constexpr int allocation = 98;  // what is asked for; newer scanners bring all of it
    InquiryData() : Identity("s155 Scanner    ") {}
    // The fields lie in the block in the order of their declaration, and the number in a name like
    // bits38 or reserved56 is the byte it starts at. Bits share the byte of the BitField before
    // them. ImageLengthMax at 52 takes four bytes, reserved56 takes 40 and so bits96 follows; a
    // field put in between moves all that come after it.
    BitField bits38{this};
    Bits FrontATP{this, "FrontATP", 0x01, 1};  // black and white by a threshold that follows the page
    Bits FrontColor{this, "FrontColor", 0x02, 1};
    Bits FrontDP1{this, "FrontDP1", 0x04, 1};  // an imprinter
    Bits FrontTogglePatch{this, "FrontTogglePatch", 0x08, 1};
    BitField bits39{this};
    Bits BackATP{this, "BackATP", 0x01, 1};
    Bits BackColor{this, "BackColor", 0x02, 1};
    Bits BackDP1{this, "BackDP1", 0x04};
    Bits BackTogglePatch{this, "BackTogglePatch", 0x08, 1};
    Bits MultiFeedPauseAllowed{this, "MultiFeedPauseAllowed", 0x40, 1};
    Word BinaryResMin{this, "BinaryResMin", 200};
    Word BinaryResMax{this, "BinaryResMax", 400};
    Word ColorResMin{this, "ColorResMin", 100};
    Word ColorResMax{this, "ColorResMax", 300};
    // 14400 is 12 inches and 31200 is 26. The driver starts with the same two numbers in widest_
    // and longest_ until Identify replaces them with what stands here.
    Dword ImageWidthMax{this, "ImageWidthMax", 14400};
    Dword ImageLengthMax{this, "ImageLengthMax", 31200};
    Reserved reserved56{this, 40};
    BitField bits96{this};
    Bits RelCrop{this, "RelCrop", 0x01, 1};
    Bits Elevator{this, "Elevator", 0x02, 1};
    Bits VBLR{this, "VBLR", 0x04};
    Bits ECD{this, "ECD", 0x08, 1};
    Bits iThresholding{this, "iThresholding", 0x40, 1};
    Bits AggressiveCrop{this, "AggressiveCrop", 0x80, 1};
    BitField bits97{this};
    Bits FixedGap{this, "FixedGap", 0x01};
    Bits UDDDS{this, "UDDDS", 0x02, 1};
    Bits LDDDS{this, "LDDDS", 0x04, 1};
    Bits SABRE{this, "SABRE", 0x08, 1};
    // If this is set, Identify gives up with NotConfigured before it has stored anything.
    Bits NullMode{this, "NullMode", 0x10};  // nobody has configured it yet
    Bits Patch{this, "Patch", 0x20};
    Bits IA{this, "IA", 0x40};
    Bits CDeskew{this, "CDeskew", 0x80, 1};
    BitField bits98{this};
    // It counts only together with WB: Identify reports folded corners as found only where the
    // background is white too.
    Bits FC{this, "FC", 0x01};  // it finds folded corners
    Bits ES{this, "ES", 0x02, 1};
    Bits WB{this, "WB", 0x04};                  // a white background
    Bits ACD{this, "ACD", 0x08};                // it tells coloured sheets from others
    Bits UDDSSensor{this, "UDDSSensor", 0x10};  // its ultrasonic sensors can be chosen
    Bits PositionFeeder{this, "PositionFeeder", 0x20, 1};
    Word Throughput{this, "Throughput"};  // pages a minute
    Dword ImageBufferSize{this, "ImageBufferSize"};
    Reserved reserved105{this, 23};
};

// ---- The configuration, "SC"

struct ScannerConfig : SDKCmdC {
    ScannerConfig() : SDKCmdC("ScannerConfig") {}
    // Both places that send the block first put its real length here. That is 512 bytes, as
    // reserved435 starts at 435 and has 77.
    Dword Length{this, "Length", 424};
    // SendConfiguration fills these four from WantedCameras and puts 0 in those left over. Two
    // cameras, 3 and 4, give 3, 4, 0, 0.
    Byte ImageOrder1{this, "ImageOrder1"};  // the cameras that are wanted, one after the other
    Byte ImageOrder2{this, "ImageOrder2"};
    Byte ImageOrder3{this, "ImageOrder3"};
    Byte ImageOrder4{this, "ImageOrder4"};
    Reserved reserved8{this, 5};
    Word TransportTimeout{this, "TransportTimeout", 10};  // seconds
    Byte TransportTOResponse{this, "TransportTOResponse"};
    BitField bits16{this};
    Bits UltrasonicDetectionMode{this, "UltrasonicDetectionMode", 0x1F};
    // The setting names the sensors that are on, so FillDetection turns it round with an exclusive
    // or of 7: a setting of 1 is sent as 6. It is written only if the detection is on and the
    // scanner lets its sensors be chosen.
    Bits UDDSSensor{this, "UDDSSensor", 0xE0};  // those that are off
    // In 1/1200 inch with half an inch to spare, 0 if no length is set. 254 mm are 10 inches and
    // become 10.5 * 1200 = 12600. More than the scanner's longest paper plus that half inch is
    // never asked for, with the usual 31200 that is 31800.
    Word LengthDetectionLength{this, "LengthDetectionLength"};
    Byte MultifeedResponse{this, "MultifeedResponse"};
    // These are the scanner's own codes: the settings 0, 1, 2 and 3 become 0, 4, 1 and 7. For a
    // setting outside that range the scanner's present value stays.
    Byte TogglePatch{this, "TogglePatch"};
    BitField bits21{this};
    Bits TogglePatchTone{this, "TogglePatchTone", 0x01, 1};
    Word PageOnDemand{this, "PageOnDemand"};
    Reserved reserved24{this, 86};
    Dword DP_Position{this, "DP_Position"};
    Byte DP_Font{this, "DP_Font"};
    Byte DP_Orientation{this, "DP_Orientation"};
    Reserved reserved116{this, 1};
    Byte DP_DateFormat{this, "DP_DateFormat"};
    Byte DP_DateDelimiter{this, "DP_DateDelimiter"};
    // The number of the next sheet. When nothing is printed it comes from nextSheet_, otherwise
    // from the imprinter's initial value.
    Dword SequentialCounter{this, "SequentialCounter"};
    Byte DP_CountFormat{this, "DP_CountFormat"};
    Byte DP_PrintWidth{this, "DP_PrintWidth", 9};
    // Message i starts at byte i * 40, so the third one at 80, and each UTF-16 unit has its high
    // byte first. FillImprint empties all six before it writes, so that no old text stays behind a
    // shorter one.
    Bytes DP_Messages{this, "DP_Messages", 6 * 40};  // each 20 characters of UTF-16
    Bytes DP_Template{this, "DP_Template", 20};
    Reserved reserved385{this, 44};
    // 0 is the normal feeder, 1 takes 500 sheets, 2 takes 250 and 3 takes 100. ElevatorMode() in
    // configuration.cpp and the table in ReadHopper translate in opposite directions and have to
    // agree.
    Byte ElevatorMode{this, "ElevatorMode", 1};
    Byte StackingMode{this, "StackingMode"};
    Byte FoldedCornerSensitivity{this, "FoldedCornerSensitivity"};
    Byte FoldedCornerResponse{this, "FoldedCornerResponse"};
    Byte EnergyStar{this, "EnergyStar"};  // minutes
    Byte AlarmVolume{this, "AlarmVolume"};
    Reserved reserved435{this, 77};
};

// ---- Windows: what each camera makes of a side

struct WindowData : PictureWindow {
    WindowData() {
        // The fields reach up to byte 72, reserved62 with its 10 included. 64 is what remains
        // without the 8 bytes of header that stand before a SCSI window descriptor, so it has to
        // grow with every field that is added.
        DescriptorLength = 64;
        Contrast = 128;
        BitsPerPixel = 1;
    }
    BitField bits48{this};
    Bits VBLR{this, "VBLR", 0x01};
    Bits AllowZero{this, "AllowZero", 0x02, 1};
    Bits NoiseFilter{this, "NoiseFilter", 0xFC};
    Word Overscan{this, "Overscan"};
    BitField bits51{this};
    Bits Cropping{this, "Cropping", 0x03};
    Bits HalftoneRemoval{this, "HalftoneRemoval", 0x04};
    Bits ErrorDiffusion{this, "ErrorDiffusion", 0x08};
    Bits BorderFraming{this, "BorderFraming", 0x10};
    Bits BorderRemoval{this, "BorderRemoval", 0x20};
    Bits AutoDeskew{this, "AutoDeskew", 0x40};
    Bits Sharpening{this, "Sharpening", 0x80};
    BitField bits52{this};
    Bits ColorDropoutColor{this, "ColorDropoutColor", 0x07};
    Bits iThresholding{this, "iThresholding", 0x80};
    Byte ColorDropoutBackground{this, "ColorDropoutBackground", 160};
    Byte ColorDropoutThreshold{this, "ColorDropoutThreshold", 155};
    Byte ColorDropoutSource{this, "ColorDropoutSource", 1};
    Byte GammaCorrection{this, "GammaCorrection"};
    Byte Rotation{this, "Rotation"};
    Byte FineCroppingMax{this, "FineCroppingMax"};
    Reserved reserved59{this, 1};
    Byte ACDThreshold{this, "ACDThreshold"};
    Byte ACDAmount{this, "ACDAmount"};
    Reserved reserved62{this, 10};
};

struct JPEGTable : SDKCmdC {
    JPEGTable() : SDKCmdC("JPEGTable") {}
    // It counts itself too: 4 bytes of length, one for the window and 128 of data make 133.
    Dword Length{this, "Length", 133};
    Byte WindowID{this, "WindowID"};
    Bytes Data{this, "Data", 128};
};

struct WriteBufferCDB : SDKCmdC {
    WriteBufferCDB() : SDKCmdC("WriteBufferCDB") {}
    Byte Cmd{this, "Cmd", 0x3B};
    BitField bits1{this};
    Bits Mode{this, "Mode", 0x07};
    Byte BufferID{this, "BufferID"};
    // Offset and Size have three bytes each, as in the SCSI command WRITE BUFFER, so neither can
    // go beyond 16,777,215.
    ThreeBytes Offset{this, "Offset"};
    ThreeBytes Size{this, "Size"};
    Byte Control{this, "Control"};
};

// ---- What comes before each image

struct ImageHeader : SDKCmdC {
    // All fields together make 1088 bytes, as reserved1030 has 58. The driver's constructor takes
    // the header length from this block, so a field added here changes how much is read ahead of
    // each picture.
    ImageHeader() : SDKCmdC("ImageHeader") {}
    Dword HeaderLength{this, "HeaderLength"};
    Dword ImageLength{this, "ImageLength"};  // bytes
    Byte ImageID{this, "ImageID"};           // the camera
    Word Resolution{this, "Resolution"};
    Dword ULX{this, "ULX"};
    Dword ULY{this, "ULY"};
    Dword Width{this, "Width"};  // pixels
    Dword Length{this, "Length"};
    Byte BitsPerPixel{this, "BitsPerPixel"};
    Byte CompressionType{this, "CompressionType"};
    BitField bits29{this};
    Bits DeskewEnabled{this, "DeskewEnabled", 0x01};
    Bits ImageDeskewed{this, "ImageDeskewed", 0x02};
    Bits RIF{this, "RIF", 0x04};
    Bits FoldedCorner{this, "FoldedCorner", 0x08};
    Bits MultiFeed{this, "MultiFeed", 0x10};
    Bits ACD{this, "ACD", 0x20};
    Word SkewAngle{this, "SkewAngle"};
    Reserved reserved32{this, 61};
    Bytes PrintString{this, "PrintString", 80};  // 40 characters of UTF-16
    Dword SequentialCounter{this, "SequentialCounter"};
    Reserved reserved177{this, 76};
    BitField bits253{this};
    Bits PatchType{this, "PatchType", 0x7F};
    Bits PatchDetect{this, "PatchDetect", 0x80};
    Byte FoldedCornerPercentage{this, "FoldedCornerPercentage"};
    Byte DeskewConfidenceFactor{this, "DeskewConfidenceFactor"};
    Byte ContrastPercentage{this, "ContrastPercentage"};
    Word Contrast{this, "Contrast"};
    Byte Threshold{this, "Threshold"};
    Bytes HistogramSum{this, "HistogramSum", 256};
    Bytes HistogramDifference{this, "HistogramDifference", 256};
    Bytes GammaTable{this, "GammaTable", 256};
    // The amount comes before the threshold here, while WindowData has them the other way round.
    Byte ACDAmount{this, "ACDAmount"};
    Byte ACDThreshold{this, "ACDThreshold"};
    Reserved reserved1030{this, 58};
};

}  // namespace dunlin
