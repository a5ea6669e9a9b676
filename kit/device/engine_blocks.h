// Blocks of one maker's scanning engine, which scanners of several brands have inside. Drivers and the engines'
// own libraries share them.
//
//     engine::InquiryData inquiry;
//     device.Inquire(inquiry);
//     const bool scansBothSides = inquiry.Ex5_DuplexScan;
#pragma once

#include "platform/scsi/scsi_blocks.h"

namespace engine {

// Types of what READ and SEND carry, and the qualifier of most of them.
inline constexpr int usualQualifier = 0x0A0D;
// Goes into the command as the type of a ReadCDB. The numbers aren't those of Send: the memory is
// read as 0x69 and written as 0x85, while the lamp is 0xA0 both ways.
enum class Read {
    Image = 0x00,
    DoubleFeed = 0x41,  // one byte: the last sheet was more than one
    CalibrationFormat = 0x60,
    GreyCalibration = 0x61,
    ColourCalibration = 0x62,
    Memory = 0x69,  // 128 bytes of counters, dates and margins
    ControlLines = 0x9B,
    Lamp = 0xA0,  // one byte: 1 ready
};
enum class Send {
    ToneTable = 0x81,  // the qualifier is the colour: 0, 1, 2
    Shading = 0x82,
    Memory = 0x85,
    Overscan = 0x96,  // lines, two bytes; it is told them twice
    OverscanAgain = 0x95,
    Lamp = 0xA0,
    PowerSaver = 0xA2,  // its delay, two bytes
};

// Takes a Read and nothing else: an enum class doesn't turn into another one by itself, so a type
// of Send can't get into a read by mistake.
struct ReadCDB : scsi::ReadCDB {
    ReadCDB(Read type, std::size_t length, int qualifier = usualQualifier)
        : scsi::ReadCDB(static_cast<int>(type), length, qualifier) {}
};
// Left out, the qualifier is 0 and not usualQualifier as in reads. A ToneTable sent without one is
// thus the table of colour 0; the other two need 1 and 2.
struct SendCDB : scsi::SendCDB {
    SendCDB(Send type, std::size_t length, int qualifier = 0)
        : scsi::SendCDB(static_cast<int>(type), length, qualifier) {}
};

// Reads one byte: 1 when there is paper in the feeder.
struct MediaCheckCDB : SDKCmdC {
    // Fields lie in the block in the order of their declaration, so one put in between moves all
    // behind it. Here they make six bytes: the code, the bits, two reserved, the length and
    // Control.
    MediaCheckCDB() : SDKCmdC("MediaCheckCDB") {}
    Byte OperationCode{this, "OperationCode", 0x08};
    // Takes one byte, which the Bits declared after it share by their masks; they add no bytes of
    // their own.
    BitField bits1{this};
    Bits LUN{this, "LUN", 0xE0};
    Reserved reserved2{this, 2};
    Byte TransferLength{this, "TransferLength", 1};
    Byte Control{this, "Control"};
};

// The answer to INQUIRY: what the engine can do. Its largest areas are in 1/300 inch.
struct InquiryData : scsi::InquiryStandardData {
    // The standard part fills bytes 0 to 35. The numbers in the names of bit fields and reserved
    // bytes are offsets in the block and help to check it: the last is 95, which makes 96 bytes.
    BitField bits36{this};
    Bits ColorPlaneSequence{this, "ColorPlaneSequence", 0x07};
    Bits FB{this, "FB", 0x08};
    // Values are given without regard to the mask's place: 2 under 0x70 is stored as 0x20. With
    // ADF's 0x80 the byte begins as 0xA0.
    Bits ColorMode{this, "ColorMode", 0x70, 2};
    Bits ADF{this, "ADF", 0x80, 1};
    Byte MaxOpticalResolution{this, "MaxOpticalResolution"};
    Byte MaxDigitalResolution{this, "MaxDigitalResolution"};
    BitField bits39{this};
    Bits CorvaneOEM{this, "CorvaneOEM", 0x03};
    Bits NewP{this, "NewP", 0x04};
    Bits Calib{this, "Calib", 0x10};
    Bits ExtRes{this, "ExtRes", 0x20};
    Bits QScan{this, "QScan", 0x40};
    Bits Trans{this, "Trans", 0x80};
    Word MaxXResGray{this, "MaxXResGray"};
    Word MaxYResGray{this, "MaxYResGray"};
    Word MaxXResColor{this, "MaxXResColor"};
    Word MaxYResColor{this, "MaxYResColor"};
    Word MaxUSBReadSize{this, "MaxUSBReadSize"};
    // The prefix of a flag tells its byte: Ex1 is byte 50, Ex2 51 and Ex3 52, while Ex4 and Ex5
    // follow far behind as 93 and 94.
    BitField bits50{this};
    Bits Ex1_MultiResSupport{this, "Ex1_MultiResSupport", 0x01};
    Bits Ex1_KeepWindow{this, "Ex1_KeepWindow", 0x02};
    Bits Ex1_KeepGamma{this, "Ex1_KeepGamma", 0x04};
    Bits Ex1_DownloadGamma{this, "Ex1_DownloadGamma", 0x08};
    Bits Ex1_SWCalibration{this, "Ex1_SWCalibration", 0x10};
    Bits Ex1_SWLineDiff{this, "Ex1_SWLineDiff", 0x20};
    Bits Ex1_ButtonControl{this, "Ex1_ButtonControl", 0x40};
    Bits Ex1_LightControl{this, "Ex1_LightControl", 0x80};
    BitField bits51{this};
    Bits Ex2_ADFMirrorImage{this, "Ex2_ADFMirrorImage", 0x01};
    Bits Ex2_CalNewMethod{this, "Ex2_CalNewMethod", 0x02};
    Bits Ex2_HasButtons{this, "Ex2_HasButtons", 0x04};
    Bits Ex2_CalTransparancy{this, "Ex2_CalTransparancy", 0x08};
    Bits Ex2_CalQualitySpeed{this, "Ex2_CalQualitySpeed", 0x10};
    Bits Ex2_CalWhitePaper{this, "Ex2_CalWhitePaper", 0x20};
    Bits Ex2_CalSWTrigger{this, "Ex2_CalSWTrigger", 0x40};
    Bits Ex2_ExposureControl{this, "Ex2_ExposureControl", 0x80};
    BitField bits52{this};
    Bits Ex3_NVMRecord{this, "Ex3_NVMRecord", 0x01};
    Bits Ex3_PowerSaver{this, "Ex3_PowerSaver", 0x02};
    Bits Ex3_IndexColor{this, "Ex3_IndexColor", 0x04};
    Bits Ex3_Filter1x3{this, "Ex3_Filter1x3", 0x08};
    Bits Ex3_Table3x3{this, "Ex3_Table3x3", 0x10};
    Bits Ex3_TET{this, "Ex3_TET", 0x20};
    Bits Ex3_GainControl{this, "Ex3_GainControl", 0x40};
    Bits Ex3_GrayWhite{this, "Ex3_GrayWhite", 0x80};
    Byte ColorPackLineDifference{this, "ColorPackLineDifference"};
    Byte PixelBoundaryColor{this, "PixelBoundaryColor"};
    Byte PixelBoundaryGray{this, "PixelBoundaryGray"};
    Byte PixelBoundary4BitGray{this, "PixelBoundary4BitGray"};
    Byte PixelBoundaryLineArt{this, "PixelBoundaryLineArt"};
    Byte PixelBoundaryHalftone{this, "PixelBoundaryHalftone"};
    Byte PixelBoundaryErrorDiffusion{this, "PixelBoundaryErrorDiffusion"};
    Byte ChannelPerPixel{this, "ChannelPerPixel"};
    Byte BitsPerChannel{this, "BitsPerChannel"};
    Byte ScannerType{this, "ScannerType"};
    Byte HalftonePatternNumber{this, "HalftonePatternNumber"};
    Byte ErrorDiffusionPatternNumber{this, "ErrorDiffusionPatternNumber"};
    Byte HalftoneIndex01{this, "HalftoneIndex01"};
    Byte HalftoneIndex02{this, "HalftoneIndex02"};
    Byte HalftoneIndex03{this, "HalftoneIndex03"};
    Byte HalftoneIndex04{this, "HalftoneIndex04"};
    Byte HalftoneIndex05{this, "HalftoneIndex05"};
    Byte HalftoneIndex06{this, "HalftoneIndex06"};
    Byte HalftoneIndex07{this, "HalftoneIndex07"};
    Byte HalftoneIndex08{this, "HalftoneIndex08"};
    Byte HalftoneIndex09{this, "HalftoneIndex09"};
    Byte HalftoneIndex10{this, "HalftoneIndex10"};
    // Begins at byte 75, an odd place: blocks have no padding, so a plain struct of 16-bit members
    // wouldn't lie the same way.
    Word MaxShadingTarget{this, "MaxShadingTarget"};
    Word TransparencyMaxWidth{this, "TransparencyMaxWidth"};
    Word TransparancyMaxLength{this, "TransparancyMaxLength"};
    Word FlatbedMaxWidth{this, "FlatbedMaxWidth"};
    Word FlatbedMaxLength{this, "FlatbedMaxLength"};
    // 2630 and 4281 in 1/300 inch are about 8.8 by 14.3 inches. Like other defaults they hold only
    // until an answer is read over them.
    Word ADFMaxWidth{this, "ADFMaxWidth", 2630};
    Word ADFMaxLength{this, "ADFMaxLength", 4281};
    Word OpticalResEx{this, "OpticalResEx"};
    Byte ASICShadingTableType{this, "ASICShadingTableType"};
    Byte ButtonNumbers{this, "ButtonNumbers"};
    BitField bits93{this};
    Bits Ex4_FlatbedMirror{this, "Ex4_FlatbedMirror", 0x01};
    Bits Ex4_PRNUData{this, "Ex4_PRNUData", 0x02};
    Bits Ex4_LightDetect{this, "Ex4_LightDetect", 0x04};
    Bits Ex4_ASICAddressUpdate{this, "Ex4_ASICAddressUpdate", 0x08};
    Bits Ex4_FlashRAMUpdate{this, "Ex4_FlashRAMUpdate", 0x10};
    Bits Ex4_GrayWhiteMode{this, "Ex4_GrayWhiteMode", 0x20};
    Bits Ex4_BGRLineOrder{this, "Ex4_BGRLineOrder", 0x40};
    Bits Ex4_DetectAccessories{this, "Ex4_DetectAccessories", 0x80};
    BitField bits94{this};
    Bits Ex5_FindLeadingEdge{this, "Ex5_FindLeadingEdge", 0x01};
    Bits Ex5_SwitchStrip{this, "Ex5_SwitchStrip", 0x02};
    Bits Ex5_TuneScanLength{this, "Ex5_TuneScanLength", 0x04};
    Bits Ex5_TwoModeADF{this, "Ex5_TwoModeADF", 0x08};
    Bits Ex5_InterlacedDuplex{this, "Ex5_InterlacedDuplex", 0x10};
    // On by default, so byte 94 begins as 0x20: a block that no scanner has filled says that both
    // sides can be scanned.
    Bits Ex5_DuplexScan{this, "Ex5_DuplexScan", 0x20, 1};
    Bits Ex5_SWPixelArrangement{this, "Ex5_SWPixelArrangement", 0x40};
    Bits Ex5_NoADFLineDifference{this, "Ex5_NoADFLineDifference", 0x80};
    Reserved reserved95{this, 1};
};

// One window, for SET WINDOW: measures in 1/1200 inch.
struct WindowData : SDKCmdC {
    WindowData() : SDKCmdC("WindowData") {}
    Reserved reserved0{this, 6};
    // Counts what follows it: 70 bytes in all less the 8 that end here. Whoever adds or drops a
    // field has to change it, as nothing computes it here.
    Word DescriptorLength{this, "DescriptorLength", 62};
    Byte ID{this, "ID"};
    Reserved reserved9{this, 1};
    Word XResolution{this, "XResolution", 200};
    Word YResolution{this, "YResolution", 200};
    Dword ULX{this, "ULX"};
    Dword ULY{this, "ULY"};
    // 8.5 inches. The length below is 17124 / 1200 = 14.27 inches, the same as the default
    // ADFMaxLength: 4281 times 4, since the units differ.
    Dword ImageWidth{this, "ImageWidth", 10200};
    Dword ImageLength{this, "ImageLength", 17124};
    Byte Brightness{this, "Brightness", 128};
    Byte Threshold{this, "Threshold", 128};
    Byte Contrast{this, "Contrast", 128};
    Byte ImageComposition{this, "ImageComposition", 2};
    Byte BitsPerPixel{this, "BitsPerPixel", 8};
    Word HalftonePattern{this, "HalftonePattern", 127};
    BitField bits37{this};
    Bits PaddingType{this, "PaddingType", 0x07, 3};
    Bits RIF{this, "RIF", 0x80};
    Word BitOrdering{this, "BitOrdering"};
    Byte CompressionType{this, "CompressionType"};
    Byte CompressionArgument{this, "CompressionArgument"};
    Word PageLength{this, "PageLength"};
    Reserved reserved44{this, 4};
    Byte VendorID{this, "VendorID", 255};
    // Counts the bytes behind it, 50 to 69, and has to change with them, as DescriptorLength does.
    Byte ParameterLength{this, "ParameterLength", 20};
    BitField bits50{this};
    Bits ScanSpeed{this, "ScanSpeed", 0x07};
    // 6 is 0x30 in its place; with Source's 0x40 and ADF's 0x80 the byte begins as 0xF0.
    Bits Color{this, "Color", 0x38, 6};
    Bits Source{this, "Source", 0x40, 1};
    Bits ADF{this, "ADF", 0x80, 1};
    Byte Highlight{this, "Highlight", 255};
    Byte Shadow{this, "Shadow"};
    // In pixels, and bound to the fields above: 10200 * 200 / 1200 = 1700, and for LineCount 17124
    // * 200 / 1200 = 2854. Nothing here computes them, so whoever changes the resolution or the
    // area sets them as well.
    Word LineWidth{this, "LineWidth", 1700};
    Word LineCount{this, "LineCount", 2854};
    BitField bits57{this};
    Bits BoxCar{this, "BoxCar", 0x01};
    Bits NoHome{this, "NoHome", 0x02};
    Bits ScanDir{this, "ScanDir", 0x04};
    Bits CalType{this, "CalType", 0x08};
    Bits ScanType{this, "ScanType", 0x10};
    Bits MSBLSB{this, "MSBLSB", 0x20};
    Bits ByteOrder{this, "ByteOrder", 0x40};
    Bits Trans{this, "Trans", 0x80};
    Byte IRExposureFactor{this, "IRExposureFactor"};
    Word ExposureFactorRed{this, "ExposureFactorRed"};
    Word ExposureFactorGreen{this, "ExposureFactorGreen"};
    Word ExposureFactorBlue{this, "ExposureFactorBlue"};
    BitField bits65{this};
    // Two bits, so 0 to 3; 3 is stored as 0x18.
    Bits ADFMode{this, "ADFMode", 0x18};
    Bits CMYK{this, "CMYK", 0x20};
    Byte AutoFocus{this, "AutoFocus"};
    Byte LineWidth2{this, "LineWidth2"};
    Byte LineCount2{this, "LineCount2"};
    Byte BackgroundRasterLines{this, "BackgroundRasterLines"};
};

// How lines of white come for calibration (Read::GreyCalibration, ColourCalibration), and what white shall become. In
// colour a line counts as three.
struct CalibrationFormat : SDKCmdC {
    // 32 bytes: 9 up to GainB, six targets of two bytes and 11 reserved.
    CalibrationFormat() : SDKCmdC("CalibrationFormat") {}
    Word PixelPerLine{this, "PixelPerLine"};
    Byte BytesPerChannel{this, "BytesPerChannel"};
    Byte LineCount{this, "LineCount"};
    Byte Flag{this, "Flag"};
    Byte Ability1{this, "Ability1"};
    Byte GainR{this, "GainR"};
    Byte GainG{this, "GainG"};
    Byte GainB{this, "GainB"};
    Word ShadingTargetR{this, "ShadingTargetR"};
    Word ShadingTargetG{this, "ShadingTargetG"};
    Word ShadingTargetB{this, "ShadingTargetB"};
    Word DarkShadingTargetR{this, "DarkShadingTargetR"};
    Word DarkShadingTargetG{this, "DarkShadingTargetG"};
    Word DarkShadingTargetB{this, "DarkShadingTargetB"};
    Reserved reserved21{this, 11};
};

// What the scanner keeps without power.
struct MemoryData : SDKCmdC {
    // 128 bytes, as many as Read::Memory brings. A new block is all zeros, so to change one value
    // the memory has to be read first: sent from a new block, the other counters, dates and
    // margins would go out as 0.
    MemoryData() : SDKCmdC("MemoryData") {}
    Dword PadScanCount{this, "PadScanCount"};
    Dword ADFSingleModeScanCount{this, "ADFSingleModeScanCount"};
    Dword ADFDuplexModeScanCount{this, "ADFDuplexModeScanCount"};
    Dword FlatbedScanCount{this, "FlatbedScanCount"};
    Word LeadingEdgeFlatbed{this, "LeadingEdgeFlatbed"};
    Word SideEdgeFlatbed{this, "SideEdgeFlatbed"};
    Word LeadingEdgeADFFrontPage{this, "LeadingEdgeADFFrontPage"};
    Word SideEdgeADFFrontPage{this, "SideEdgeADFFrontPage"};
    Word LeadingEdgeADFRearPage{this, "LeadingEdgeADFRearPage"};
    Word SideEdgeADFRearPage{this, "SideEdgeADFRearPage"};
    Word BornMonth{this, "BornMonth"};
    Word BornDay{this, "BornDay"};
    Word BornYear{this, "BornYear"};
    Word FirstScanMonth{this, "FirstScanMonth"};
    Word FirstScanDay{this, "FirstScanDay"};
    Word FirstScanYear{this, "FirstScanYear"};
    Word VerticalMagnification{this, "VerticalMagnification"};
    Word HorizontalMagnification{this, "HorizontalMagnification"};
    Byte CCDType{this, "CCDType"};
    Byte ScanSpeed{this, "ScanSpeed"};
    // A shorter text is filled up with zeros, but one of 24 characters leaves no closing zero:
    // readers must stop at the field's length.
    Bytes SN{this, "SN", 24};
    // Bytes 70 to 127. A new field has to be taken from these 58, so that the length stays 128.
    Reserved reserved70{this, 58};
};

}  // namespace engine
