// What the s755 understands beside what all larger Ostrel scanners do (drivers/ostrel/item_commands.h).
//
// Positions and sizes are in 1/1200 inch. A block has its usual values when it is made.
#pragma once

#include "drivers/ostrel/item_commands.h"

namespace godwit {

using namespace ostrel;

struct InquiryData : Identity {
    InquiryData() : Identity("s755 Scanner    ") {}
    Byte FrontCameraOutput{this, "FrontCameraOutput", 1};  // bits of namespace camera
    Byte BackCameraOutput{this, "BackCameraOutput", 1};
    Word Resolution{this, "Resolution"};
    BitField bits42{this};
    Bits PlatenType{this, "PlatenType", 0x07, 1};  // a glass
    Bits DC_Count{this, "DC_Count", 0x38};
    Bits DP1{this, "DP1", 0x40, 1};  // an imprinter
    Bits FWLoader{this, "FWLoader", 0x80};
    BitField bits43{this};
    Bits MemoryType{this, "MemoryType", 0x07};  // 1: 64 MB, and twice as much with each further one
    Bits NullConfig{this, "NullConfig", 0x08};
    BitField bits44{this};
    Bits ScannerType{this, "ScannerType", 0x07};
    Bits LD{this, "LD", 0x08};    // documents may be longer than its memory lets expect
    Bits CDM{this, "CDM", 0x10};  // ... and endless
    Bits EGM{this, "EGM", 0x20};
    Bits SDM{this, "SDM", 0x40};  // special documents
    Bits RS{this, "RS", 0x80};
    Word MaxImageLength{this, "MaxImageLength"};
};

namespace camera {
inline constexpr std::uint32_t GreyOnly = 0x02, ReadsPatches = 0x04, GreyToo = 0x08, BeforeWhite = 0x10;
}

// The configuration, "SC".
struct ScannerConfig : SDKCmdC {
    ScannerConfig() : SDKCmdC("ScannerConfig") {}
    Dword Length{this, "Length", 89};
    BitField bits4{this};
    Bits ScanMethod{this, "ScanMethod", 0x03};  // 1: feeder, 2: glass
    Bits CDM{this, "CDM", 0x20};
    Bits SDM{this, "SDM", 0x80};
    Byte ScanMode{this, "ScanMode", 1};  // 1: front, 2: both sides
    Byte TransportTimeout{this, "TransportTimeout", 1};
    Byte UltrasonicDetectionMode{this, "UltrasonicDetectionMode"};
    Word LengthDetectionLength{this, "LengthDetectionLength"};
    Byte MultifeedResponse{this, "MultifeedResponse"};  // 1: it goes on
    Word PageOnDemand{this, "PageOnDemand"};
    BitField bits13{this};
    Bits FB_ColorTableZoneID{this, "FB_ColorTableZoneID", 0x0F, 3};
    Bits FB_WindowZoneID{this, "FB_WindowZoneID", 0xF0, 3};
    Dword DP_Position{this, "DP_Position"};
    Byte DP_Font{this, "DP_Font"};
    Byte DP_Orientation{this, "DP_Orientation"};
    Byte DP_DateDelimiter{this, "DP_DateDelimiter", 1};
    Dword DP_CounterStart{this, "DP_CounterStart"};
    Byte DP_CountFormat{this, "DP_CountFormat"};
    Byte DP_PrintWidth{this, "DP_PrintWidth", 9};
    Bytes DP_Message{this, "DP_Message", 40};
    Bytes DP_Template{this, "DP_Template", 20};
    BitField bits87{this};
    Bits PatchType{this, "PatchType", 0x0F};
    Bits RearOutputSwitch{this, "RearOutputSwitch", 0x40};
    Bits FrontOutputSwitch{this, "FrontOutputSwitch", 0x80};
    Reserved reserved88{this, 1};
};

struct EnergyStarCmd : SDKCmdC {
    EnergyStarCmd() : SDKCmdC("EnergyStarCmd") {}
    Dword DataLength{this, "DataLength", 5};
    Byte Timeout{this, "Timeout"};  // minutes
};

// The raw picture of a side.
struct RawWindow : PictureWindow {
    enum Number { Front = 3, Back = 4, Glass = 5 };
    RawWindow() {
        ID = Front;
        ImageComposition = 5;
        BitsPerPixel = 48;
    }
    Word Overscan{this, "Overscan"};  // above and below
    Byte CD_Color{this, "CD_Color"};
    Byte CD_Background{this, "CD_Background"};
    Byte CD_Threshold{this, "CD_Threshold"};
    Byte MagnificationFactor{this, "MagnificationFactor", 10};
};

// What comes before each picture.
struct ImageHeader : SDKCmdC {
    ImageHeader() : SDKCmdC("ImageHeader") {}
    Dword HeaderLength{this, "HeaderLength"};
    Dword ImageLength{this, "ImageLength"};  // bytes
    BitField bits8{this};
    Bits ImageID{this, "ImageID", 0x7F};  // the window
    Bits BRFlag{this, "BRFlag", 0x80};    // what the camera sees without paper
    Word Resolution{this, "Resolution"};
    Dword ULX{this, "ULX"};
    Dword ULY{this, "ULY"};
    Dword Width{this, "Width"};  // pixels
    Dword Length{this, "Length"};
    Byte BitsPerPixel{this, "BitsPerPixel"};
    Byte CompressionType{this, "CompressionType"};
    Reserved reserved29{this, 1};
    Bytes PrintString{this, "PrintString", 40};
    Dword Counter{this, "Counter"};
    Byte TokenCount{this, "TokenCount"};
    Dword RegenerationCount{this, "RegenerationCount"};
    BitField bits79{this};
    Bits DE{this, "DE", 0x01};
    Bits ID{this, "ID", 0x02};
    Bits RIF{this, "RIF", 0x04};
    Word SkewAngle{this, "SkewAngle"};
    BitField bits82{this};
    Bits PatchType{this, "PatchType", 0x7F};
    Bits PatchImage{this, "PatchImage", 0x80};  // a sheet that switches pictures; it has none itself
    Byte ImageStatus{this, "ImageStatus"};
    Byte AdditionalLength{this, "AdditionalLength"};
    Byte ImageSegmentNumber{this, "ImageSegmentNumber"};
    Reserved reserved86{this, 170};
};

// The same for pictures that nobody has fetched when the transport stops.
struct IdleHeader : SDKCmdC {
    IdleHeader() : SDKCmdC("ImageHeader") {}
    Word Size{this, "Size"};  // 0: there is none
    Dword ImageLength{this, "ImageLength"};
    Byte ImageID{this, "ImageID"};
    Word Resolution{this, "Resolution"};
    Dword ULX{this, "ULX"};
    Dword ULY{this, "ULY"};
    Dword Width{this, "Width"};
    Dword Length{this, "Length"};
    Byte BitsPerPixel{this, "BitsPerPixel"};
    Byte CompressionType{this, "CompressionType"};
};

}  // namespace godwit
