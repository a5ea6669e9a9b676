// What the Brisca scanners understand beyond the blocks that nearly every scanner knows (platform/scsi/scsi_blocks.h).
//
// They have one command set. Where models differ, the block takes the difference in its constructor or says whose a
// field is.
#pragma once

#include "platform/scsi/scsi_blocks.h"

namespace brisca {

// ---- Who it is

// The maker's page of INQUIRY: scsi::InquiryCDB(VendorPage::length, VendorPage::number). Sizes are in dots at the basic
// resolution.
struct VendorPage : SDKCmdC {
    static constexpr int number = 0xF0, length = 40;
    static constexpr int documentLength = 30;  // the KT scanners have its first bytes only

    VendorPage() : SDKCmdC("pInquiryData") {}
    Byte PeripheralDeviceType{this, "PeripheralDeviceType"};
    Byte PageNumber{this, "PageNumber"};
    Byte JIS_Version{this, "JIS_Version"};
    Reserved reserved3{this, 1};
    Byte PageLength{this, "PageLength"};
    Word Basic_X_Resolution{this, "Basic_X_Resolution"};
    Word Basic_Y_Resolution{this, "Basic_Y_Resolution"};
    BitField bits9{this};
    Bits ResStepY{this, "ResStepY", 0x0F};
    Bits ResStepX{this, "ResStepX", 0xF0};
    Word Maximum_X_Resolution{this, "Maximum_X_Resolution"};
    Word Maximum_Y_Resolution{this, "Maximum_Y_Resolution"};
    Word Minimum_X_Resolution{this, "Minimum_X_Resolution"};
    Word Minimum_Y_Resolution{this, "Minimum_Y_Resolution"};
    Word StandardResolution{this, "StandardResolution"};
    Dword WindowWidth{this, "WindowWidth"};
    Dword WindowLength{this, "WindowLength"};
    Byte Function{this, "Function"};
    BitField bits29{this};
    Bits Imprinter{this, "Imprinter", 0x40};
    Reserved reserved30{this, 10};
};

// ---- Windows

struct ModeSelectCDB : SDKCmdC {
    ModeSelectCDB() : SDKCmdC("ModeSelectCDB") {}
    Byte OperationCode{this, "OperationCode", 0x15};
    BitField bits1{this};
    Bits PF{this, "PF", 0x10, 1};
    Bits LUN{this, "LUN", 0xE0};
    Reserved reserved2{this, 2};
    Byte AllocationLength{this, "AllocationLength", 12};
    Reserved reserved5{this, 1};
};

inline constexpr int unitsPerInch = 1200;  // in which windows are measured once this page has been sent

struct ModeSelectUnitsPage : SDKCmdC {
    ModeSelectUnitsPage() : SDKCmdC("ModeSelectUnitsPage") {}
    Reserved reserved0{this, 4};
    BitField bits4{this};
    Bits PageCode{this, "PageCode", 0x3F, 0x03};
    Bits PS{this, "PS", 0x80};
    Byte ParameterLength{this, "ParameterLength", 6};
    Byte BasicMeasurementUnit{this, "BasicMeasurementUnit"};
    Reserved reserved7{this, 1};
    Word MeasurementUnitDivisor{this, "MeasurementUnitDivisor", unitsPerInch};
    Reserved reserved10{this, 2};
};

enum WindowNumber : std::uint8_t { FrontWindow = 0, BackWindow = 1 };

struct SetWindowData : scsi::WindowHeader, scsi::CommonWindow {
    SetWindowData() : WindowHeader(44), CommonWindow(this, 200, 0) {
        ImageComposition = 2;
        BitsPerPixel = 8;
    }
    Word HalftonePattern{this, "HalftonePattern"};
    BitField bits37{this};
    Bits PaddingType{this, "PaddingType", 0x07};
    Bits RIF{this, "RIF", 0x80};
    Word BitOrdering{this, "BitOrdering"};
    Byte CompressionType{this, "CompressionType"};
    Byte CompressionArgument{this, "CompressionArgument"};
    Byte RGBformat{this, "RGBformat"};
    Reserved reserved43{this, 7};
    BitField bits50{this};
    Bits GRC{this, "GRC", 0x08};
    Bits Fill{this, "Fill", 0x40};  // the KT scanners
    Reserved reserved51{this, 1};
};

// A KT scanner has its last sheet in its memory, and gives it once more with this window (SetWindowData).
struct ClipWindowCDB : SDKCmdC {
    explicit ClipWindowCDB(std::size_t length) : SDKCmdC("ClipWindowCDB") {
        TransferLength = static_cast<std::uint32_t>(length);
    }
    Byte OperationCode{this, "OperationCode", 0xE4};
    Reserved reserved1{this, 5};
    ThreeBytes TransferLength{this, "TransferLength"};
    Byte Control{this, "Control"};
};

// ---- Scan modes: a page for each subject

struct DefineScanModeCDB : SDKCmdC {
    explicit DefineScanModeCDB(std::size_t length) : SDKCmdC("DefineScanModeCDB") {
        ParameterListLength = static_cast<std::uint32_t>(length);
    }
    Byte OperationCode{this, "OperationCode", 0xD6};
    BitField bits1{this};
    Bits PF{this, "PF", 0x10, 1};
    Bits LUN{this, "LUN", 0xE0};
    Reserved reserved2{this, 2};
    Byte ParameterListLength{this, "ParameterListLength"};
    Byte Control{this, "Control"};
};

struct ScanModePage : SDKCmdC {
    Reserved reserved0{this, 3};
    Byte BlockDescriptorLength{this, "BlockDescriptorLength"};
    BitField bits4{this};
    Bits PageCode{this, "PageCode", 0x3F};
    Byte PageLength{this, "PageLength"};  // what follows

  protected:
    ScanModePage(const char* name, int code, int length) : SDKCmdC(name) {
        PageCode = code;
        PageLength = length;
    }
};

struct DefineScanModeData : ScanModePage {
    DefineScanModeData() : ScanModePage("DefineScanModeData", 0x32, 14) {}
    Byte ScanSide{this, "ScanSide"};
    Byte Reserved7{this, "Reserved", 1};
    Reserved reserved8{this, 2};
    BitField bits10{this};
    Bits AUTO_SIZE{this, "AUTO_SIZE", 0x20};
    Bits BATCH{this, "BATCH", 0x40, 1};
    Bits MF{this, "MF", 0x80};  // sheets are put in by hand
    Reserved reserved11{this, 1};
    Word MaximumNumberOfDocumentsInBatchMode{this, "MaximumNumberOfDocumentsInBatchMode"};
    Reserved reserved14{this, 1};
    Word AmountOfMargin{this, "AmountOfMargin"};
    Reserved reserved17{this, 3};
};

struct DefineScanModeDataDropOut : ScanModePage {
    DefineScanModeDataDropOut() : ScanModePage("DefineScanModeDataDropOut", 0x36, 14) {}
    Reserved reserved6{this, 1};
    Byte EdgeEmphasisIntensity{this, "EdgeEmphasisIntensity"};
    Reserved reserved8{this, 3};
    Byte FrontDropOutColor{this, "FrontDropOutColor"};
    Byte BackDropOutColor{this, "BackDropOutColor"};
    Byte FrontColorEmphasis{this, "FrontColorEmphasis"};
    Byte BackColorEmphasis{this, "BackColorEmphasis"};
    Byte FrontFilterMode{this, "FrontFilterMode"};
    Byte BackFilterMode{this, "BackFilterMode"};
    Reserved reserved17{this, 3};
};

// The first of them, as the KT scanners want it.
struct DocumentScanModeData : ScanModePage {
    DocumentScanModeData() : ScanModePage("DefineScanModeData", 0x32, 14) {}
    Byte ScanSide{this, "ScanSide"};
    Byte BothScanMode{this, "BothScanMode"};
    Reserved reserved8{this, 2};
    BitField bits10{this};
    Bits AUTO_SIZE{this, "AUTO_SIZE", 0x20};
    Bits BATCH{this, "BATCH", 0x40, 1};
    Bits MF{this, "MF", 0x80};
    Reserved reserved11{this, 1};
    Word MaximumNumberOfDocumentsInBatchMode{this, "MaximumNumberOfDocumentsInBatchMode"};
    BitField bits14{this};
    Bits Margin{this, "Margin", 0x04};
    Bits DoubleFeedDetection{this, "DoubleFeedDetection", 0x10};
    Byte AmountOfMargin{this, "AmountOfMargin"};  // millimetres above and below the sheet
    Reserved reserved16{this, 4};
};

// ---- ... those that a VM-46 has beyond them

// What works on the way of a sheet.
struct DefineScanModeDataAddon : ScanModePage {
    DefineScanModeDataAddon() : ScanModePage("DefineScanModeDataAddon", 0x30, 14) {}
    BitField bits6{this};
    Bits Imprinter{this, "Imprinter", 0x01};
    BitField bits7{this};
    Bits DFDthickness{this, "DFDthickness", 0x02};
    Bits DFDlength{this, "DFDlength", 0x01};
    BitField bits8{this};
    Bits MICREnable{this, "MICREnable", 0x04};
    BitField bits9{this};
    Bits FlapperEnable{this, "FlapperEnable", 0x01};
    Reserved reserved10{this, 10};
};

// The clock that the imprinter prints.
struct DefineScanModeDateData : ScanModePage {
    DefineScanModeDateData() : ScanModePage("DefineScanModeDateData", 0x37, 14) {}
    Word Year{this, "Year"};
    Byte Month{this, "Month"};
    Byte Day{this, "Day"};
    Byte Hour{this, "Hour"};
    Byte Minute{this, "Minute"};
    Byte Second{this, "Second"};
    Reserved reserved13{this, 7};
};

// The line of magnetic ink.
struct DefineScanModeDataMICR : ScanModePage {
    DefineScanModeDataMICR() : ScanModePage("DefineScanModeDataMICR", 0x3A, 18) {}
    BitField bits6{this};
    Bits AreaValid{this, "AreaValid", 0x02};
    Bits FrontBack{this, "FrontBack", 0x01};
    Byte Orientation{this, "Orientation"};
    Word DecodeStartPositionXaxis{this, "DecodeStartPositionXaxis"};
    Word DecodeEndPositionXaxis{this, "DecodeEndPositionXaxis"};
    Word DecodeStartPositionYaxis{this, "DecodeStartPositionYaxis"};
    Word DecodeEndPositionYaxis{this, "DecodeEndPositionYaxis"};
    BitField bits16{this};
    Bits MICRSpace{this, "MICRSpace", 0x01};
    Reserved reserved17{this, 2};
    Byte NumberCodes{this, "NumberCodes", 1};
    BitField bits20{this};
    Bits E13B{this, "E13B", 0x80};
    Reserved reserved21{this, 1};
    BitField bits22{this};
    Bits CMC7{this, "CMC7", 0x80};
    Reserved reserved23{this, 1};
};

// Which pocket a cheque goes to, by its magnetic line.
struct DefineScanModeDataFlapperControl : ScanModePage {
    DefineScanModeDataFlapperControl() : ScanModePage("DefineScanModeDataFlapperControl", 0x3B, 162) {}
    Byte Mode{this, "Mode", 2};
    Reserved reserved7{this, 1};
    Byte ToPocket{this, "ToPocket"};
    Reserved reserved9{this, 1};
    BitField bits10{this};
    Bits ReadErrorEnable{this, "ReadErrorEnable", 0x01};
    Byte ReadErrorPocket{this, "ReadErrorPocket"};
    BitField bits12{this};
    Bits DigitCheckEnable{this, "DigitCheckEnable", 0x01};
    Byte DigitCheckPocket{this, "DigitCheckPocket"};
    Reserved reserved14{this, 1};
    Byte DigitCheckStartChar{this, "DigitCheckStartChar"};
    Word DigicCheckStartPos{this, "DigicCheckStartPos"};
    Reserved reserved18{this, 1};
    Byte DigitCheckEndChar{this, "DigitCheckEndChar"};
    Word DigitCheckEndPos{this, "DigitCheckEndPos"};
    BitField bits22{this};
    Bits RuleEnable{this, "RuleEnable", 0x01};
    Byte RulePocket{this, "RulePocket"};
    BitField bits24{this};
    Bits Polar{this, "Polar", 0x80};
    Bits ConfigValue{this, "ConfigValue", 0x0F};
    BitField bits25{this};
    Bits RuleStartPosSel{this, "RuleStartPosSel", 0x03};
    Byte RuleStartChar{this, "RuleStartChar"};
    Word RuleStartPos{this, "RuleStartPos"};
    BitField bits29{this};
    Bits RuleEndPosSel{this, "RuleEndPosSel", 0x03};
    Byte RuleEndChar{this, "RuleEndChar"};
    Word RuleEndLen{this, "RuleEndLen"};
    Reserved reserved33{this, 1};
    Bytes Str{this, "Str", 134};
};

// What is printed on each sheet. GET SCAN MODE answers with the same page.
struct DefineScanModeDataAddonImprinter : ScanModePage {
    DefineScanModeDataAddonImprinter() : ScanModePage("DefineScanModeDataAddonImprinter", 0x34, 84) {}
    Bytes String{this, "String", 64};
    Word XoffsetPrintPosition{this, "XoffsetPrintPosition"};
    Word YoffsetPrintPosition{this, "YoffsetPrintPosition"};
    BitField bits74{this};
    Bits Region{this, "Region", 0x40};
    Bits StartPoint{this, "StartPoint", 0x20};
    Bits Bmp{this, "Bmp", 0x10};
    BitField bits75{this};
    Bits Font{this, "Font", 0xC0};
    Bits Format{this, "Format", 0x30};
    Bits CharacterRotation{this, "CharacterRotation", 0x0F};
    Byte PrintOrderStrings{this, "PrintOrderStrings"};
    Byte CountupTimingCounter{this, "CountupTimingCounter"};
    Byte CountupAmountCounter{this, "CountupAmountCounter"};
    Byte ResetTimingCounter{this, "ResetTimingCounter"};
    Byte ResetValueCounter{this, "ResetValueCounter"};
    Reserved reserved81{this, 9};
};

// ---- Sheets

// No further sheet is drawn in.
struct StopBatchCDB : scsi::PlainCDB {
    StopBatchCDB() : PlainCDB("StopBatchCDB", 0xD8) {}
};

// A KT scanner lets go of the sheet, wherever it is.
struct AbortCDB : scsi::PlainCDB {
    AbortCDB() : PlainCDB("AbortCDB", 0xD7) {}
};

// ---- What READ and SEND carry: scsi::ReadCDB(PaperCheck, 1)

enum DataType : std::uint8_t {
    ImageData = 0x00,
    GammaTable = 0x03,  // 256 levels; the qualifier says whose
    SheetPlace = 0x80,  // of a KT scanner that measures it
    PanelKeys = 0x84,
    ChequeLine = 0x86,
    StandardTones = 0x8A,  // of a KT scanner, as SEND takes them; the qualifier's upper byte says which
    PaperCheck = 0x8B,
    ServiceData = 0x8C,
    SliceLevels = 0x8D,  // of a KT scanner: the level that parts black and white, for each brightness
    ImprintedText = 0x8E,
};

struct PaperCheckData : SDKCmdC {
    PaperCheckData() : SDKCmdC("ReadCDBData") {}
    BitField bits0{this};
    Bits DocDetected{this, "DocDetected", 0x01};
};

struct ReadImageSizeData : SDKCmdC {
    ReadImageSizeData() : SDKCmdC("ExecReadImageSize") {}
    Dword Left{this, "Left"}, Width{this, "Width"};  // 1/1200 inch, from the path's left edge
    Reserved reserved8{this, 8};
};

struct MICRreadCDBData : SDKCmdC {
    MICRreadCDBData() : SDKCmdC("MICRreadCDBData") {}
    Byte MICR{this, "MICR"};  // not 0: a line was read
    Reserved reserved1{this, 3};
    Byte Length{this, "Length"};
    Bytes String{this, "String", 71};
};

struct ImprinterReadCDBData : SDKCmdC {
    ImprinterReadCDBData() : SDKCmdC("ImprinterReadCDBData") {}
    Word Length{this, "Length"};
    Bytes String{this, "String", 80};
};

// How the scanner was adjusted, and how many sheets it has seen. Sent back, it leaves the first field as it is.
struct ServiceRecord : SDKCmdC {
    ServiceRecord() : SDKCmdC("ServiceData") {}
    Dword FrontBackOffset{this, "FrontBackOffset"};
    Dword PaperSupply{this, "PaperSupply"};
    Dword FrontLightOnTime{this, "FrontLightOnTime"};
    Dword BackLightOnTime{this, "BackLightOnTime"};
    Reserved reserved16{this, 48};
    Bytes VendorUnique{this, "VendorUnique", 64};
};

// The keys of the scanner's own panel and what they have chosen. Sent back, the last four bytes are its counter.
struct PanelRecord : SDKCmdC {
    BitField bits0{this};
    Bits StartKey{this, "StartKey", 0x80};
    Bits StopKey{this, "StopKey", 0x40};
    BitField bits1{this};
    Bits AE{this, "AE", 0x80};
    Bits BorderMargin{this, "BorderMargin", 0x40};
    Bits BorderErase{this, "BorderErase", 0x20};
    Bits BorderFraming{this, "BorderFraming", 0x10};
    Bits BorderNone{this, "BorderNone", 0x08};
    Bits NPAuto{this, "NPAuto", 0x04};
    Bits NPPositive{this, "NPPositive", 0x02};
    Bits NPNegative{this, "NPNegative", 0x01};
    Byte Brightness{this, "Brightness"};
    Byte AEIntensity{this, "AEIntensity"};

  protected:
    explicit PanelRecord(const char* name) : SDKCmdC(name) {}
};

struct PanelReadData : PanelRecord {
    PanelReadData() : PanelRecord("ReadCDBData") {}
    Byte NumberOfPages{this, "NumberOfPages"};
    BitField bits5{this};
    Bits Rotation{this, "Rotation", 0x01};
    Reserved reserved6{this, 2};
};

struct PanelSendData : PanelRecord {
    PanelSendData() : PanelRecord("SendCDBData") {}
    Dword PanelCounter{this, "PanelCounter"};
};

}  // namespace brisca
