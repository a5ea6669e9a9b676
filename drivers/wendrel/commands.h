// What the scanners of the family understand beside the commands that all have (platform/scsi/scsi_blocks.h).
//
// Positions and sizes are in 1/1200 inch. A block has its usual values when it is made.
#pragma once

#include "platform/scsi/scsi_blocks.h"

namespace wendrel {

using namespace scsi;

// The pictures of a sheet. A second one of each side comes from scanners that take two.
enum WindowNumber {
    // The numbers are made of two bits: 0x80 for the back and 0x40 for the second picture, so the
    // second one of the back has both, 0xC0.
    FrontWindow = 0x00,
    SecondFrontWindow = 0x40,
    BackWindow = 0x80,
    SecondBackWindow = 0xC0
};

// What READ and SEND can transfer.
enum DataType {
    // These go into the data type code of a command. The block that is sent or received has to be
    // the one that belongs to the type.
    ImageData = 0x00,
    DitherTable = 0x02,     // SendDitherData
    GammaTable = 0x03,      // SendGammaData; the qualifier names the channel
    BackGammaTable = 0x05,  // ... where the back can have its own
    PixelSize = 0x80,       // XYPixelData
    PaperSize = 0x81,       // PaperSizeData
    ControlSheetCode = 0x92,
    Support = 0x93,
};

// READ of this family: pages are numbered, and each picture has its window.
struct ReadDataCDB : SDKCmdC {
    // Gives a command of ten bytes. The members stand in the order in which they are declared, so
    // moving one changes what the scanner reads.
    explicit ReadDataCDB(int dataType, std::size_t length, int page = 0, int window = 0)
        : SDKCmdC("ReadCDB") {
        DataTypeCode = dataType;
        PageNumber = page;
        WindowNumber = window;
        // The field has three bytes, so a transfer can ask for at most 16777215 bytes.
        TransferLength = static_cast<std::uint32_t>(length);
    }
    Byte OperationCode{this, "OperationCode", 0x28};
    BitField bits1{this};
    // Bits belong to the BitField declared before them, here the second byte; the mask tells which
    // ones.
    Bits LUN{this, "LUN", 0xE0};
    Byte DataTypeCode{this, "DataTypeCode"};
    Reserved reserved3{this, 1};
    Byte PageNumber{this, "PageNumber"};
    Byte WindowNumber{this, "WindowNumber"};
    ThreeBytes TransferLength{this, "TransferLength"};
    Byte Control{this, "Control"};
};

// ---- The maker's own commands: one layout, told apart by operation and code

struct VendorCDB : SDKCmdC {
    // The derived commands differ in operation, code and length. The length has to match the data
    // block that goes with the command; 0 means that none does.
    VendorCDB(const char* name, const char* codeName, int operationCode, int code, std::size_t length)
        : SDKCmdC(name), Code(this, codeName) {
        OperationCode = operationCode;
        Code = code;
        TransferLength = static_cast<std::uint32_t>(length);
    }
    Byte OperationCode{this, "OperationCode"};
    BitField bits1{this};
    Bits PrintSide{this, "PrintSide", 0x03};  // of SET IMPRINTER
    Bits LUN{this, "LUN", 0xE0};
    // Gets its name from the constructor, since the commands call this byte differently. It still
    // lands in the third byte, because members are made in the order of their declaration and not
    // of the initializer list.
    Byte Code;
    Reserved reserved3{this, 3};
    ThreeBytes TransferLength{this, "TransferLength"};
    Byte Control{this, "Control"};
};

struct ReadScanCDB : VendorCDB {
    // 12 bytes are ReadScanData: the action, 3 reserved bytes and two numbers of 4. The commands
    // that fetch something share operation 0xE0.
    ReadScanCDB() : VendorCDB("ReadScanCDB", "CommandID", 0xE0, 0x01, 12) {}
};
struct GetVersionCDB : VendorCDB {
    // 24 bytes are GetVersionData: 4 reserved and five versions of 4.
    GetVersionCDB() : VendorCDB("GetversionCDB", "GetversionCode", 0xE0, 0x83, 24) {}
};
struct GetCounterCDB : VendorCDB {
    // 14 bytes are GetCounterData: three numbers of 4 and two single bytes.
    GetCounterCDB() : VendorCDB("GetCounterCDB", "GetCounterCmd", 0xE0, 0x86, 14) {}
};
struct GetWarningCDB : VendorCDB {
    GetWarningCDB() : VendorCDB("GetWarningCDB", "GetversionCode", 0xE0, 0x90, 12) {}
};
struct GetSerialCDB : VendorCDB {
    GetSerialCDB() : VendorCDB("GetSerialCDB", "GetversionCode", 0xE0, 0x92, 16) {}
};
struct GetAdjustDataCDB : VendorCDB {
    // 40 bytes are AdjustData: 19 words and two single bytes.
    GetAdjustDataCDB() : VendorCDB("GetAdjustDataCDB", "DataTypeCode", 0xE0, 0x9B, 40) {}
};
struct GetBackLevelCDB : VendorCDB {
    GetBackLevelCDB() : VendorCDB("GetBackLevelCDB", "DataTypeCode", 0xE0, 0xA0, 4) {}
};

struct HopperDownCDB : VendorCDB {
    // From here on operation 0xE1 tells the scanner to do or keep something. This one carries no
    // data.
    HopperDownCDB() : VendorCDB("HopperDownCDB", "Hopperdowncommand", 0xE1, 0x07, 0) {}
};
struct SetTimeCDB : VendorCDB {
    SetTimeCDB() : VendorCDB("SetTimeCDB", "GetCounterCmd", 0xE1, 0x85, 12) {}
};
struct SetCounterCDB : VendorCDB {
    // SetCounterData is as long as the block that is read, 14 bytes, though its first 8 are
    // reserved.
    SetCounterCDB() : VendorCDB("SetCounterCDB", "GetCounterCmd", 0xE1, 0x87, 14) {}
};
struct StopADFCDB : VendorCDB {
    StopADFCDB() : VendorCDB("StopADFCDB", "HopperDownCDB", 0xE1, 0x8B, 0) {}
};
struct SetTimeOutCDB : VendorCDB {
    SetTimeOutCDB() : VendorCDB("SetTimeOutCDB", "SetTimeOutCommand", 0xE1, 0x8D, 2) {}
};
struct ClearWarningCDB : VendorCDB {
    // 4 bytes are ClearWarningData, a byte of flags and 3 reserved ones.
    ClearWarningCDB() : VendorCDB("ClearWarningCDB", "ClearWarningCode", 0xE1, 0x91, 4) {}
};

struct SetImprinterCDB : VendorCDB {
    // The length varies with the text to print: it is that of the part of ImprinterData that is
    // really sent.
    explicit SetImprinterCDB(std::size_t length) : VendorCDB("SetImprinter", "reserved", 0xE4, 0, length) {}
};
struct SubWindowCDB : VendorCDB {
    // 88 bytes are one SubWindowData, so a command describes a single area.
    SubWindowCDB() : VendorCDB("SubWindowCDB", "reserved", 0xC0, 0, 88) {}
};

// ---- Who the scanner is

struct InquiryData : InquiryStandardData {
    // Follows the standard answer, because the base is made before the members of this block.
    Bytes VendorSpecific{this, "VendorSpecific", 20};
    Bytes Rest{this, "Reserved", 40};
};

struct GetVersionData : SDKCmdC {
    GetVersionData() : SDKCmdC("GetVersionData") {}
    Reserved reserved0{this, 4};
    Bytes MainUnitVersion{this, "MainUnitVersion", 4};
    Bytes SecondUnitVersion{this, "SecondUnitVersion", 4};
    Bytes InterfaceVersion{this, "InterfaceVersion", 4};
    Bytes PostImprinterUnitVersion{this, "PostImprinterUnitVersion", 4};
    Bytes PreImprinterUnitVersion{this, "PreImprinterUnitVersion", 4};
};

struct SerialNumberData : SDKCmdC {
    SerialNumberData() : SDKCmdC("SerialData") {}
    Bytes SerialNo{this, "SerialNo", 16};
};

// What the scanner has and knows.
struct SupportData : SDKCmdC {
    SupportData() : SDKCmdC("SupportData") {}
    // The numbers in the names of bit fields and reserved parts are their offsets, which helps to
    // check the layout: 2 bytes, seven words and a number of 4 come before bits20. The whole block
    // has 32 bytes.
    BitField bits0{this};
    Bits PostPri{this, "PostPri", 0x01};
    Bits PrePri{this, "PrePri", 0x02};
    Bits Rstkr{this, "Rstkr", 0x04};
    Bits BBlkRll{this, "BBlkRll", 0x40};
    Bits FBlkRll{this, "FBlkRll", 0x80};
    Reserved reserved1{this, 1};
    Word TotalMemorySize{this, "TotalMemorySize"};
    Word MinXResolution{this, "MinXResolution"};
    Word MinYResolution{this, "MinYResolution"};
    Word MaxXResolution{this, "MaxXResolution"};
    Word MaxYResolution{this, "MaxYResolution"};
    Word StepXResolution{this, "StepXResolution"};
    Word StepYResolution{this, "StepYResolution"};
    Dword reserved16{this, "Reserved"};
    BitField bits20{this};
    Bits BC01{this, "BC01", 0x01};
    Bits BC02{this, "BC02", 0x02};
    Bits BC03{this, "BC03", 0x04};
    Bits BC04{this, "BC04", 0x08};
    Bits BC05{this, "BC05", 0x10};
    BitField bits21{this};
    Bits PCode{this, "PCode", 0x01};
    Bits PPCode{this, "PPCode", 0x80};
    BitField bits22{this};
    Bits Dskw1{this, "Dskw1", 0x01};
    Bits Dskw2{this, "Dskw2", 0x02};
    BitField bits23{this};
    Bits DfeedS{this, "DfeedS", 0x08};
    Bits LampBack{this, "LampBack", 0x40};
    Bits Lamp{this, "Lamp", 0x80};
    BitField bits24{this};
    Bits Counter{this, "Counter", 0x08};
    Bits FstSpeed{this, "FstSpeed", 0x40};
    Bits FSpeed{this, "FSpeed", 0x80};
    BitField bits25{this};
    Bits SerialNo{this, "SerialNo", 0x08};
    Bits Warning{this, "Warning", 0x80};
    BitField bits26{this};
    Bits StopSkew{this, "StopSkew", 0x08};
    Bits DfeedAction{this, "DfeedAction", 0x80};
    BitField bits27{this};
    Bits PDigit{this, "PDigit", 0x08};
    Bits POrient{this, "POrient", 0x80};
    BitField bits28{this};
    Bits RMMR{this, "RMMR", 0x04};
    Bits RJBIG{this, "RJBIG", 0x08};
    Bits PFont{this, "PFont", 0x80};
    BitField bits29{this};
    Bits DTH{this, "DTH", 0x08};
    Bits Disc{this, "Disc", 0x80};
    Reserved reserved30{this, 2};
};

// ---- What to scan

// One picture of each sheet. Scanners that take one picture a side know the first 72 bytes.
struct SetWindowData : WindowHeader, CommonWindow {
    // Covers everything up to StopMode. The two chroma bytes have to stay last, at offsets 72 and
    // 73, so that the block can be cut short there.
    static constexpr std::size_t withoutChroma = 72;

    // The header counts what follows its own 8 bytes: 72 less 8 are 64. CommonWindow is handed
    // this block so that its fields join the same bytes after the header, which is why the order
    // of the bases matters.
    SetWindowData() : WindowHeader(64), CommonWindow(this, 200, 128) {}
    Word HalftonePattern{this, "HalftonePattern"};
    BitField bits37{this};
    Bits PaddingType{this, "PaddingType", 0x07};
    Bits RIF{this, "RIF", 0x80};  // black and white change places
    Word BitOrdering{this, "BitOrdering"};
    Byte CompressionType{this, "CompressionType"};
    Byte CompressionArgument{this, "CompressionArgument"};
    Reserved reserved42{this, 6};
    Byte VendorUniqueIndentifier{this, "VendorUniqueIndentifier"};
    BitField bits49{this};
    Bits DFeedAction{this, "DFeedAction", 0x01};
    Bits FstSpeed{this, "FstSpeed", 0x02};
    Bits NoBuf{this, "NoBuf", 0x04};  // no sheet is drawn in before the last one has been read
    Bits StopSkew{this, "StopSkew", 0x10};
    Bits FB{this, "FB", 0x80};
    // A whole byte, not a bit: FillWindow writes 0x80 to mirror, where a flag such as RIF takes 0
    // or 1.
    Byte MirrorImage{this, "MirrorImage"};
    Byte ImageEmphasis{this, "ImageEmphasis"};
    // BitternDriverC sets this to 0 for a side whose filter has a curve, and sends no gamma table
    // for it either. The two have to agree.
    Byte GammaCorrection{this, "GammaCorrection"};
    BitField bits53{this};
    Bits DfeedSens{this, "DfeedSens", 0x0F};
    Bits Lamp{this, "Lamp", 0x70};  // the colour that drops out
    Bits MCD{this, "MCD", 0x80};
    BitField bits54{this};
    Bits ColorMatch{this, "ColorMatch", 0x0F};
    Bits SubSample{this, "SubSample", 0x30};
    Bits Rmoire{this, "Rmoire", 0x40};
    BitField bits55{this};
    // Bits take their value unshifted, so 7 here and 1 in StandardDocument make the byte start as
    // 0x87.
    Bits StandardDocumentSize{this, "StandardDocumentSize", 0x0F, 7};
    Bits landscape{this, "landscape", 0x10};
    Bits LongPaperMode{this, "LongPaperMode", 0x20};
    Bits ScanMode{this, "ScanMode", 0x40};
    Bits StandardDocument{this, "StandardDocument", 0x80, 1};
    Dword DocumentWidth{this, "DocumentWidth"};
    Dword DocumentLength{this, "DocumentLength"};
    BitField bits64{this};
    Bits RemoveShadow{this, "RemoveShadow", 0x01};
    Bits FeedSpeed{this, "FeedSpeed", 0x02};
    Bits ScanArea{this, "ScanArea", 0x0C};
    Bits DoubleFeed{this, "DoubleFeed", 0x10};
    // Two bits wide, so values from 0 to 3 fit.
    Bits Deskew{this, "Deskew", 0x60};
    Bits AheadDisable{this, "AheadDisable", 0x80};
    Byte ContinuousScanningPage{this,
                                "ContinuousScanningPage"};  // 0: one sheet; 255: until the feeder is empty
    Byte AutomaticThresholdMode{this, "AutomaticThresholdMode"};
    Byte AutomaticSeparationMode{this, "AutomaticSeparationMode"};
    // BitternDriverC fills this from WhiteLevel unless the side's filter has a white level.
    Byte StandardWhiteLevelMode{this, "StandardWhiteLevelMode"};
    BitField bits69{this};
    // Shares its byte with BWnr, so it has seven bits; the choices of the setting, 0 and 4 to 9,
    // fit easily.
    Bits NoiseReduction{this, "NoiseReduction", 0x7F};
    Bits BWnr{this, "BWnr", 0x80};
    BitField bits70{this};
    Bits RejectStacker{this, "RejectStacker", 0x01};
    Bits DetectControlSheet{this, "DetectControlSheet", 0x02};
    Bits HaltAtSeparationSheet{this, "HaltAtSeparationSheet", 0x04};
    Bits DetectSeparationSheet{this, "DetectSeparationSheet", 0x08};
    // BitternDriverC sets this together with Toppos, namely when the host looks for the paper's
    // edges.
    Bits Btmpos{this, "Btmpos", 0x10};
    Bits Toppos{this, "Toppos", 0x20};
    Bits Manualfeedmode{this, "Manualfeedmode", 0xC0};
    Byte StopMode{this, "StopMode"};
    Byte RedChroma{this, "RedChroma"};
    Byte BlueChroma{this, "BlueChroma"};
};

// A part of a picture with a brightness or halftone of its own. Rectangle and brightness stand where SetWindowData
// has them.
struct SubWindowData : SDKCmdC {
    SubWindowData() : SDKCmdC("SubWindowData") {}
    Reserved reserved0{this, 6};
    // Counts what follows this word: the block has 88 bytes, and 8 of them are over by then.
    Word DescriptionBlockLength{this, "DescriptionBlockLength", 80};
    Byte SubwindowIdentifire{this, "SubwindowIdentifire"};  // the picture's window
    Reserved reserved9{this, 5};
    Dword UpperLeftX{this, "UpperLeftX"};
    Dword UpperLeftY{this, "UpperLeftY"};
    Dword Width{this, "Width"};
    Dword Length{this, "Length"};
    Byte Brightness{this, "Brightness"};
    Reserved reserved31{this, 2};
    Byte ImageComposition{this, "ImageComposition", 1};
    Reserved reserved34{this, 1};
    Word Halftone{this, "Halftone"};
    Reserved reserved37{this, 11};
    // Tells the areas of a window apart, while SubwindowIdentifire names the window they belong
    // to. Both are needed to place an area.
    Byte SubWindowIdentifire2{this, "SubWindowIdentifire2"};  // 1 to 3
    Reserved reserved49{this, 39};
};

struct SendGammaCDB : TransferCDB {
    // 266 bytes are SendGammaData, 10 reserved and 256 of the table. One command carries one
    // channel, so colour takes three.
    explicit SendGammaCDB(int table) : TransferCDB("SendGammaCDB", 0x2A, table, 266) {}
};
struct SendDitherCDB : TransferCDB {
    // 74 bytes are SendDitherData: 10 before the pattern and 64 of the pattern itself.
    SendDitherCDB() : TransferCDB("SendDitherCDB", 0x2A, DitherTable, 74) {}
};

struct SendGammaData : SDKCmdC {
    SendGammaData() : SDKCmdC("SendGammaData") {}
    Reserved reserved0{this, 10};
    // One byte for each of the 256 input levels.
    Bytes Data{this, "Data", 256};
};

struct SendDitherData : SDKCmdC {
    SendDitherData() : SDKCmdC("SendDitherData") {}
    Reserved reserved0{this, 4};
    // 8 by 8 cells of one byte give the 64 bytes of Data. A matrix of another size would need
    // another length here, in Data and in SendDitherCDB.
    Word XMatrixSize{this, "XMatrixSize", 8};
    Word YMatrixSize{this, "YMatrixSize", 8};
    Reserved reserved8{this, 2};
    Bytes Data{this, "Data", 64};
};

struct TimeOutData : SDKCmdC {
    TimeOutData() : SDKCmdC("TimeOutData") {}
    // A word, so 65535 seconds are the most that fit.
    Word Time{this, "Time"};  // seconds
};

// ---- What the scanner found out about its windows

struct XYPixelData : SDKCmdC {
    XYPixelData() : SDKCmdC("XYPixelData") {}
    Dword HorizontalPixel{this, "HorizontalPixel"};
    Dword VerticalPixel{this, "VerticalPixel"};
    Reserved reserved8{this, 8};
};

struct AdjustData : SDKCmdC {
    AdjustData() : SDKCmdC("AdjustData") {}
    Word DummyLine{this, "DummyLine"};  // by how much the back begins later, 1/1200 inch
    // Nine words for one set and nine for the next, in the same order. They are read by position,
    // so none can be left out, even where just DummyLine is of interest.
    Word FKrr{this, "FKrr"}, FKrg{this, "FKrg"}, FKrb{this, "FKrb"};
    Word FKgr{this, "FKgr"}, FKgg{this, "FKgg"}, FKgb{this, "FKgb"};
    Word FKbr{this, "FKbr"}, FKbg{this, "FKbg"}, FKbb{this, "FKbb"};
    Word BKrr{this, "BKrr"}, BKrg{this, "BKrg"}, BKrb{this, "BKrb"};
    Word BKgr{this, "BKgr"}, BKgg{this, "BKgg"}, BKgb{this, "BKgb"};
    Word BKbr{this, "BKbr"}, BKbg{this, "BKbg"}, BKbb{this, "BKbb"};
    Byte Multiple{this, "Multiple"};
    Byte BackGroundLevel{this, "BackGroundLevel"};
};

struct BackLevelData : SDKCmdC {
    BackLevelData() : SDKCmdC("BackLevelData") {}
    Byte FrontLevel{this, "FrontLevel"};
    Byte BackLevel{this, "BackLevel"};
    Reserved reserved2{this, 2};
};

// ---- Sheets on their way

struct PaperSizeData : SDKCmdC {
    PaperSizeData() : SDKCmdC("PaperSizeData") {}
    BitField bits0{this};
    // Four bits, so sizes are codes from 0 to 15 and not measurements.
    Bits DocumentSize{this, "DocumentSize", 0x0F};
    Bits DExist{this, "DExist", 0x20};
    Reserved reserved1{this, 5};
};

struct ReadScanData : SDKCmdC {
    ReadScanData() : SDKCmdC("ReadScanData") {}
    Byte Action{this, "Action"};  // 0: the scanner is idle
    Reserved reserved1{this, 3};
    Dword ErrorStatus{this, "ErrorStatus"};
    Dword DocumentCount{this, "DocumentCount"};
};

struct GetDataBufferStatusCDB : SDKCmdC {
    GetDataBufferStatusCDB() : SDKCmdC("GetDataBufferStatusCDB") {}
    Byte OperationCode{this, "OperationCode", 0x34};
    BitField bits1{this};
    Bits LUN{this, "LUN", 0xE0};
    Reserved reserved2{this, 5};
    // 12 bytes are one DataBufferStatusData, enough for a single window.
    Word AllocationLength{this, "AllocationLength", 12};
    Byte Control{this, "Control"};
};

struct DataBufferStatusData : SDKCmdC {
    DataBufferStatusData() : SDKCmdC("DataBufferStatusData") {}
    // Counts the bytes after this field, 12 less its own 3.
    ThreeBytes DataBufferStatusLength{this, "DataBufferStatusLength", 9};
    Reserved reserved3{this, 1};
    Byte WindowIdentifire{this, "WindowIdentifire"};
    Reserved reserved5{this, 1};
    ThreeBytes AvailableDataBuffer{this, "AvailableDataBuffer"};
    ThreeBytes FilledDataBuffer{this, "FilledDataBuffer"};
};

struct PatchData : SDKCmdC {
    PatchData() : SDKCmdC("WendrelPatchData") {}
    Word KindOfCode{this, "KindOfCode"};
};

// ---- Service

// 100: it is due. Scanners without a lamp check leave the last four at 0.
struct WarningData : SDKCmdC {
    WarningData() : SDKCmdC("WarningData") {}
    Byte CleanRoll{this, "CleanRoll"};
    Byte ReplaceRoll{this, "ReplaceRoll"};
    Byte ReplaceFrontLamp{this, "ReplaceFrontLamp"};
    Byte ReplaceBackLamp{this, "ReplaceBackLamp"};
    Byte CleanFrontBlackPlate{this, "CleanFrontBlackPlate"};
    Byte CleanBackBlackPlate{this, "CleanBackBlackPlate"};
    Reserved reserved6{this, 6};
};

struct ClearWarningData : SDKCmdC {
    ClearWarningData() : SDKCmdC("SerialData") {}
    BitField bits0{this};
    // A new block clears the cleaning warning, since CleanRoller starts as 1 and this as 0. To
    // clear the replacement warning alone, set this to 1 and CleanRoller to 0.
    Bits ReplaceRoller{this, "ReplaceRoller", 0x40};
    Bits CleanRoller{this, "CleanRoller", 0x80, 1};
    Reserved reserved1{this, 3};
};

struct GetCounterData : SDKCmdC {
    GetCounterData() : SDKCmdC("GetCounterData") {}
    Dword TotalCounter{this, "TotalCounter"};
    Dword reserved4{this, "Reserved"};
    // Stands at offset 8, as in SetCounterData, where the 8 bytes before it are reserved: the
    // total can be read but not set.
    Dword UserCounter{this, "UserCounter"};
    Byte UserCounterExtender{this, "UserCounterExtender"};
    Byte CounterDispOnLCD{this, "CounterDispOnLCD", 2};
};

struct SetCounterData : SDKCmdC {
    SetCounterData() : SDKCmdC("SetCounterData") {}
    Reserved reserved0{this, 8};
    Dword UserCounter{this, "UserCounter"};
    Byte UserCounterExtender{this, "UserCounterExtender"};
    Byte CounterDispOnLCD{this, "CounterDispOnLCD", 2};
};

struct TimeData : SDKCmdC {
    TimeData() : SDKCmdC("TimeData") {}
    // 2024 is sent as 124. A byte reaches to 2155.
    Byte Year{this, "Year"};  // since 1900
    Byte Month{this, "Month"};
    Byte Day{this, "Day"};
    Byte Hour{this, "Hour"};
    Byte Minutes{this, "Minutes"};
    Byte Second{this, "Second"};
    Reserved reserved6{this, 6};
};

struct ImprinterData : SDKCmdC {
    // The bytes before Text: four with settings and 3 reserved. A text of 20 characters makes a
    // transfer of 27 bytes.
    static constexpr std::size_t header = 7;

    ImprinterData() : SDKCmdC("ImprinterData") {}
    Byte StartPosition{this, "StartPosition"};
    Byte Orientation{this, "Orientation"};
    Byte CounterDigit{this, "CounterDigit"};
    BitField bits3{this};
    Bits SC{this, "SC", 0x01};
    Bits FontAtr{this, "FontAtr", 0xF0};
    Reserved reserved4{this, 3};
    // The longest text makes a block of 84 bytes. A longer one has to be refused or cut before it
    // gets here.
    Bytes Text{this, "Text", 77};
};

}  // namespace wendrel
