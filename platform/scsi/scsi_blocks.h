// The blocks that nearly every scanner knows, and the length of a command.
//
// A driver whose scanner differs declares its own in its namespace.
#pragma once

#include "platform/scsi/blocks.h"

namespace scsi {

// Bytes of a command, told by the group in the upper three bits of its operation code; 0: not defined.
constexpr std::size_t CommandLength(std::uint8_t operationCode) {
    constexpr std::uint8_t lengths[] = {6, 10, 10, 0, 0, 12, 6, 10};
    return lengths[operationCode >> 5];
}

// Six bytes with nothing to set: TEST UNIT READY, RESERVE UNIT, RELEASE UNIT.
struct PlainCDB : SDKCmdC {
    PlainCDB(const char* name, int operationCode) : SDKCmdC(name) { OperationCode = operationCode; }
    Byte OperationCode{this, "OperationCode"};
    BitField bits1{this};
    Bits LUN{this, "LUN", 0xE0};
    Reserved reserved2{this, 4};
};

struct TestUnitReadyCDB : PlainCDB {
    TestUnitReadyCDB() : PlainCDB("TestUnitReadyCDB", 0x00) {}
};

struct ReserveUnitCDB : PlainCDB {
    ReserveUnitCDB() : PlainCDB("ReserveUnitCDB", 0x16) {}
};

struct ReleaseUnitCDB : PlainCDB {
    ReleaseUnitCDB() : PlainCDB("ReleaseUnitCDB", 0x17) {}
};

struct RequestSenseCDB : SDKCmdC {
    explicit RequestSenseCDB(int allocationLength = 14) : SDKCmdC("RequestSenseCDB") {
        AllocationLength = allocationLength;
    }
    Byte OperationCode{this, "OperationCode", 0x03};
    BitField bits1{this};
    Bits LUN{this, "LUN", 0xE0};
    Reserved reserved2{this, 2};
    Byte AllocationLength{this, "AllocationLength"};
    Byte Control{this, "Control"};
};

// The standard data, or a vendor's page: InquiryCDB(104, 0xF0).
struct InquiryCDB : SDKCmdC {
    explicit InquiryCDB(std::size_t allocationLength = 36, int vendorPage = 0) : SDKCmdC("InquiryCDB") {
        EVPD = vendorPage != 0;
        PageCode = vendorPage;
        AllocationLength = static_cast<std::uint32_t>(allocationLength);
    }
    Byte OperationCode{this, "OperationCode", 0x12};
    BitField bits1{this};
    Bits EVPD{this, "EVPD", 0x01};
    Bits Lun{this, "Lun", 0xE0};
    Byte PageCode{this, "PageCode"};
    Reserved reserved3{this, 1};
    Byte AllocationLength{this, "AllocationLength"};
    Reserved reserved5{this, 1};
};

// The first 36 bytes are the same everywhere. What a family appends goes into a struct derived from this one.
struct InquiryStandardData : SDKCmdC {
    explicit InquiryStandardData(const char* name = "InquiryStandardData") : SDKCmdC(name) {}
    BitField bits0{this};
    Bits PeripheralDeviceType{this, "PeripheralDeviceType", 0x1F};
    Bits PeripheralQualifier{this, "PeripheralQualifier", 0xE0};
    BitField bits1{this};
    Bits DeviceTypeQualifier{this, "DeviceTypeQualifier", 0x7F};
    Bits RMB{this, "RMB", 0x80};
    BitField bits2{this};
    Bits ANSIVersion{this, "ANSIVersion", 0x07};
    Bits ECMAVersion{this, "ECMAVersion", 0x38};
    Bits ISOVersion{this, "ISOVersion", 0xC0};
    BitField bits3{this};
    Bits ResponseDataFormat{this, "ResponseDataFormat", 0x0F};
    Bits TrmIOP{this, "TrmIOP", 0x40};
    Bits AENC{this, "AENC", 0x80};
    Byte AdditionalSenseLength{this, "AdditionalSenseLength"};
    Reserved reserved5{this, 2};
    BitField bits7{this};
    Bits SftRe{this, "SftRe", 0x01};
    Bits CmdQu{this, "CmdQu", 0x02};
    Bits Linked{this, "Linked", 0x08};
    Bits Sync{this, "Sync", 0x10};
    Bits Wbus16{this, "Wbus16", 0x20};
    Bits Wbus32{this, "Wbus32", 0x40};
    Bits RelAdr{this, "RelAdr", 0x80};
    Bytes Vendor{this, "Vendor", 8};
    Bytes Product{this, "Product", 16};
    Bytes Revision{this, "Revision", 4};
};

struct SetWindowCDB : SDKCmdC {
    explicit SetWindowCDB(std::size_t transferLength = 0) : SDKCmdC("SetWindowCDB") {
        TransferLength = static_cast<std::uint32_t>(transferLength);
    }
    Byte OperationCode{this, "OperationCode", 0x24};
    BitField bits1{this};
    Bits LUN{this, "LUN", 0xE0};
    Reserved reserved2{this, 4};
    ThreeBytes TransferLength{this, "TransferLength"};
    Byte Control{this, "Control"};
};

// What SET WINDOW sends: a header, then the windows.
struct WindowHeader : SDKCmdC {
    explicit WindowHeader(int descriptorLength) : SDKCmdC("SetWindowData") {
        WindowDescripterLength = descriptorLength;
    }
    Reserved reserved0{this, 6};
    Word WindowDescripterLength{this, "WindowDescripterLength"};
};

// The first 27 bytes of a window are the same in most families. What a family appends goes into a struct derived from
// this one. `level` is the middle of brightness, threshold and contrast, or 0 where the scanner chooses.
struct CommonWindow {
    CommonWindow(SDKCmdC* itsBlock, std::uint32_t resolution, std::uint32_t level) : block(itsBlock) {
        XAxisResolution = YAxisResolution = resolution;
        Brightness = Threshold = Contrast = level;
    }
    SDKCmdC* block;
    SDKCmdC::Byte WindowIdentifier{block, "WindowIdentifier"};
    SDKCmdC::BitField bits1{block};
    SDKCmdC::Bits Auto{block, "Auto", 0x01};
    SDKCmdC::Word XAxisResolution{block, "XAxisResolution"};
    SDKCmdC::Word YAxisResolution{block, "YAxisResolution"};
    SDKCmdC::Dword XAxisUpperLeft{block, "XAxisUpperLeft"};
    SDKCmdC::Dword YAxisUpperLeft{block, "YAxisUpperLeft"};
    SDKCmdC::Dword WindowWidth{block, "WindowWidth", 2544};
    SDKCmdC::Dword WindowLength{block, "WindowLength", 3300};
    SDKCmdC::Byte Brightness{block, "Brightness"};
    SDKCmdC::Byte Threshold{block, "Threshold"};
    SDKCmdC::Byte Contrast{block, "Contrast"};
    SDKCmdC::Byte ImageComposition{block, "ImageComposition"};
    SDKCmdC::Byte BitsPerPixel{block, "BitsPerPixel", 1};
};

// One window in its shortest form: resolutions in dots per inch, measures in 1/1200 inch.
struct WindowData : SDKCmdC {
    WindowData() : SDKCmdC("WindowData") {}
    Reserved reserved0{this, 6};
    Word DescriptorLength{this, "DescriptorLength", 40};
    Byte Identifier{this, "Identifier"};
    Reserved reserved9{this, 1};
    Word XResolution{this, "XResolution"};
    Word YResolution{this, "YResolution"};
    Dword UpperLeftX{this, "UpperLeftX"};
    Dword UpperLeftY{this, "UpperLeftY"};
    Dword Width{this, "Width"};
    Dword Length{this, "Length"};
    Byte Brightness{this, "Brightness"};
    Byte Threshold{this, "Threshold"};
    Byte Contrast{this, "Contrast"};
    Byte ImageComposition{this, "ImageComposition"};
    Byte BitsPerPixel{this, "BitsPerPixel"};
    Reserved reserved35{this, 13};
};
// Its codes for black and white, grey and colour: compositions[GetImageType()].
inline constexpr std::uint8_t compositions[] = {0, 2, 5};

// `transferLength` counts the window identifiers that follow as data.
struct ScanCDB : SDKCmdC {
    explicit ScanCDB(std::size_t transferLength = 0) : SDKCmdC("ScanCDB") {
        TransferLength = static_cast<std::uint32_t>(transferLength);
    }
    Byte OperationCode{this, "OperationCode", 0x1B};
    BitField bits1{this};
    Bits LUN{this, "LUN", 0xE0};
    Reserved reserved2{this, 2};
    Byte TransferLength{this, "TransferLength"};
    Byte Control{this, "Control"};
};

// READ(10) and SEND(10) have one layout.
struct TransferCDB : SDKCmdC {
    TransferCDB(const char* name, int operationCode, int dataType, std::size_t length, int qualifier = 0)
        : SDKCmdC(name) {
        OperationCode = operationCode;
        DataTypeCode = dataType;
        DataTypeQualifier = qualifier;
        TransferLength = static_cast<std::uint32_t>(length);
    }
    Byte OperationCode{this, "OperationCode"};
    BitField bits1{this};
    Bits LUN{this, "LUN", 0xE0};
    Byte DataTypeCode{this, "DataTypeCode"};
    Reserved reserved3{this, 1};
    Word DataTypeQualifier{this, "DataTypeQualifier"};
    ThreeBytes TransferLength{this, "TransferLength"};
    Byte Control{this, "Control"};
};

struct ReadCDB : TransferCDB {
    explicit ReadCDB(int dataType = 0, std::size_t length = 0, int qualifier = 0)
        : TransferCDB("ReadCDB", 0x28, dataType, length, qualifier) {}
};

struct SendCDB : TransferCDB {
    explicit SendCDB(int dataType = 0, std::size_t length = 0, int qualifier = 0)
        : TransferCDB("SendCDB", 0x2A, dataType, length, qualifier) {}
};

enum class Position { Unload = 0, Load = 1 };

struct ObjectPositionCDB : SDKCmdC {
    explicit ObjectPositionCDB(Position position) : SDKCmdC("ObjectPositionCDB") {
        PositionFunction = static_cast<int>(position);
    }
    Byte OperationCode{this, "OperationCode", 0x31};
    BitField bits1{this};
    Bits PositionFunction{this, "PositionFunction", 0x07};
    Bits LUN{this, "LUN", 0xE0};
    ThreeBytes Count{this, "Count"};
    Reserved reserved5{this, 4};
    Byte Control{this, "Control"};
};

struct ModeSelectCDB : SDKCmdC {
    explicit ModeSelectCDB(std::size_t length = 12) : SDKCmdC("ModeSelectCDB") {
        AllocationLength = static_cast<std::uint32_t>(length);
    }
    Byte OperationCode{this, "OperationCode", 0x15};
    BitField bits1{this};
    Bits SP{this, "SP", 0x01};
    Bits PF{this, "PF", 0x10, 1};
    Bits LUN{this, "LUN", 0xE0};
    Reserved reserved2{this, 2};
    Byte AllocationLength{this, "AllocationLength"};
    Reserved reserved5{this, 1};
};

// What MODE SELECT sends: a header, then one page. Scanners add their own fields.
struct ModePage : SDKCmdC {
    ModePage(const char* name, int page, int length) : SDKCmdC(name) {
        PageCode = page;
        ParameterLength = length;
    }
    Reserved reserved0{this, 4};
    BitField bits4{this};
    Bits PageCode{this, "PageCode", 0x3F};
    Bits PS{this, "PS", 0x80};
    Byte ParameterLength{this, "ParameterLength"};
};

// Fixed sense data as far as adapters capture it by themselves.
struct SenseData : SDKCmdC {
    SenseData() : SDKCmdC("SenseData") {}
    BitField bits0{this};
    Bits ErrorCode{this, "ErrorCode", 0x7F};
    Bits Valid{this, "Valid", 0x80};
    Byte SegmentNumber{this, "ucSegmentNumber"};
    BitField bits2{this};
    Bits SenseKey{this, "SenseKey", 0x0F};
    Bits ILI{this, "ILI", 0x20};
    Bits EOM{this, "EOM", 0x40};
    Bits Filemark{this, "Filemark", 0x80};
    Dword InformationBytes{this, "dwInformationBytes"};
    Byte AdditionalSenseLength{this, "ucAdditionalSenseLength", 6};
    Dword CommandSpecificInformationBytes{this, "dwCommandSpecificInformationBytes"};
    Byte ExtendedKey{this, "ExtendedKey"};              // additional sense code, ASC
    Byte ExtendedQualifier{this, "ExtendedQualifier"};  // its qualifier, ASCQ
};

}  // namespace scsi
