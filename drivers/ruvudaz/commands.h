// What the scanners of the family understand beside the commands that all have (platform/scsi/scsi_blocks.h).
//
// Positions and sizes are in 1/1200 inch. A block has its usual values when it is made.
#pragma once

#include <algorithm>

#include "platform/scsi/scsi_blocks.h"

namespace ruvudaz {

using namespace scsi;

// The back is 0x80 and not 1, so these numbers can't serve as an index into a pair of windows.
enum WindowNumber { FrontWindow = 0x00, BackWindow = 0x80 };

// What READ and SEND can transfer.
enum DataType {
    ImageData = 0x00,
    DitherTable = 0x02,    // SendDither
    PageSizeData = 0x80,   // PageLengthData
    SeparatorData = 0x81,  // JobSepData
    ToneData = 0x83,       // LUT; the qualifier is the side
    JpegTables = 0x88,     // QTable
    ImprinterData = 0x90,  // EndorserText
};

// ---- Who the scanner is

struct InquiryStandardData : scsi::InquiryStandardData {
    // The common part fills bytes 0 to 35. These fields add 6 + 2 + 1 + 1 = 10 bytes, which makes
    // 46. The number in a reserved or bits name is the offset of that byte, a handy check when a
    // field is added.
    Reserved reserved36{this, 6};
    Word RasterSkew{this, "RasterSkew"};
    // A BitField stands for one byte, and the Bits after it are masks within that byte. The Bits
    // must therefore follow their own BitField, before the next field begins.
    BitField bits44{this};
    Bits ColorLongPageScanning{this, "ColorLongPageScanning", 0x01};
    Bits GreyLongPageScanning{this, "GreyLongPageScanning", 0x02};
    BitField bits45{this};
    // The eight masks from here on use up byte 45, so a further flag needs a byte of its own.
    Bits CanReadBackOnly{this, "BG_CanReadBackOnly", 0x01};
    Bits CanSwitchFlatbed{this, "BG_CanSwitchFlatbed", 0x02};
    Bits CanSwitchADFFront{this, "BG_CanSwitchADFFront", 0x04};
    Bits CanSwitchADFBack{this, "BG_CanSwitchADFBack", 0x08};
    Bits CanDeskew{this, "CanDeskew", 0x10};
    Bits HasMonoCompression{this, "HasMonoCompression", 0x20};
    Bits InEmulationMode{this, "InEmulationMode", 0x40};
    Bits HasLCH{this, "HasLCH", 0x80};
};

// INQUIRY with the vendor's page F0h. The usual values are those of the connection "None".
struct VendorUniqueData : SDKCmdC {
    // The page to ask for in the INQUIRY command whose answer this block takes.
    static constexpr int page = 0xF0;

    VendorUniqueData() : SDKCmdC("VendorUniqueData") {}
    Byte DeviceType{this, "DeviceType"};
    Byte PageNumber{this, "PageNumber"};
    Byte JVersion{this, "JVersion"};
    Reserved reserved3{this, 1};
    Byte PageLength{this, "PageLength"};
    // Fields take their places in the order of declaration, because C++ initialises members in
    // that order. Moving one shifts all that follow; with the present order the block is 104 bytes
    // long.
    Word BasicXRes{this, "BasicXRes", 600};
    Word BasicYRes{this, "BasicYRes", 600};
    Byte ResSteps{this, "ResSteps"};
    Word MaxXRes{this, "MaxXRes"};
    Word MaxYRes{this, "MaxYRes"};
    Word MinXRes{this, "MinXRes"};
    Word MinYRes{this, "MinYRes"};
    Word StandardRes{this, "StandardRes"};
    Dword WindowWidth{this, "WindowWidth"};
    Dword WindowLength{this, "WindowLength"};
    Byte Function{this, "Function", 0x8F};
    Reserved reserved29{this, 3};
    BitField bits32{this};
    Bits OperatorPanel{this, "OperatorPanel", 0x02};
    Bits Barcode{this, "Barcode", 0x04};
    Bits Endorser{this, "Endorser", 0x08, 1};
    Bits Duplex{this, "Duplex", 0x10};
    Bits Transparency{this, "Transparency", 0x20};
    Bits Flatbed{this, "Flatbed", 0x40};
    Bits ADF{this, "ADF", 0x80};
    Byte PhysicalFunction2{this, "PhysicalFunction2"};
    // 64 * 1024 * 1024 is 67,108,864, which is bytes and needs the four of a Dword.
    Dword BufferingCapability{this, "BufferingCapability", 64 * 1024 * 1024};
    Dword StandardCommands{this, "StandardCommands"};
    Bytes VendorSpecificCommands{this, "VendorSpecificCommands", 8};
    Bytes VendorUniqueCommands{this, "VendorUniqueCommands", 32};
    Byte BrightnessSteps{this, "BrightnessSteps"};
    Byte ThresholdSteps{this, "ThresholdSteps", 255};
    Byte ContrastSteps{this, "ContrastSteps"};
    Reserved reserved85{this, 1};
    Byte Dithers{this, "Dithers", 0x41};
    Byte Gammas{this, "Gammas", 1};
    Word ImageProcessingFunction{this, "ImageProcessingFunction"};
    BitField bits90{this};
    // Three bits wide, unlike the single flags around it, so its value can be anything from 0 to
    // 7.
    Bits HasJPeg{this, "HasJPeg", 0x0E};
    BitField bits91{this};
    Bits SampleRatio422{this, "SampleRatio422", 0x01};
    BitField bits92{this};
    Bits MaxImprinterID{this, "MaxImprinterID", 0x0F};
    Bits ImprinterElec{this, "ImprinterElec", 0x20};
    Bits ImprinterStamp{this, "ImprinterStamp", 0x40};
    Bits ImprinterMecha{this, "ImprinterMecha", 0x80};
    BitField bits93{this};
    Bits ImprinterStyle{this, "ImprinterStyle", 0x03};
    Bits ImprinterFront{this, "ImprinterFront", 0x04};  // one prints before the scan
    Dword BarcodeFunction{this, "BarcodeFunction"};
    Byte ConnectionType{this, "ConnectionType"};
    Reserved reserved99{this, 1};
    // In 1/1200 inch 376 is about 0.31 inch.
    Word HorizontalOverscanLength{this, "HorizontalOverscanLength", 376};
    Word VerticalOverscanLength{this, "VerticalOverscanLength", 376};
};

// ---- Diagnostics: SEND DIAGNOSTIC with a text of 16 characters, then RECEIVE DIAGNOSTIC for the answer

struct SendDiagCDB : SDKCmdC {
    // Six bytes: 1 + 1 + 3 + 1. The usual length of 16 covers the text alone; a longer block such
    // as SetDateBlock, 16 + 4 = 20 bytes, needs its own length here.
    SendDiagCDB() : SDKCmdC("SendDiagCDB") {}
    Byte OperationCode{this, "OperationCode", 0x1D};
    BitField bits1{this};
    Bits LUN{this, "LUN", 0xE0};
    ThreeBytes ParamLength{this, "ParamLength", 16};
    Byte Control{this, "Control"};
};

struct ReceiveDiagCDB : SDKCmdC {
    // The length is set in the body, when all fields have been made and have their usual values.
    // It goes into a Word, so 65,535 is the most that can be asked for.
    explicit ReceiveDiagCDB(std::size_t length) : SDKCmdC("ReceiveDiagCDB") {
        ParamLength = static_cast<std::uint32_t>(length);
    }
    Byte OperationCode{this, "OperationCode", 0x1C};
    BitField bits1{this};
    Bits LUN{this, "LUN", 0xE0};
    Reserved reserved2{this, 1};
    Word ParamLength{this, "ParamLength"};
    Byte Control{this, "Control"};
};

// The answer is 12 bytes long, of which only the first four are used.
struct DeviceIDBlock : SDKCmdC {
    DeviceIDBlock() : SDKCmdC("DeviceIDBlock") {}
    Dword SerialNumber{this, "SerialNumber"};
    Reserved reserved4{this, 8};
};

// Not a block itself but four bytes within one: its fields enter themselves in the block it is
// given. The pointer has to stay the first member, because the initialisers of the others already
// use it.
struct Date {
    SDKCmdC* block;
    SDKCmdC::Reserved reserved{block, 1};
    // One byte, so 2024 is held as 24.
    SDKCmdC::Byte Year{block, "Year"};  // since 2000
    SDKCmdC::Byte Month{block, "Month"};
    SDKCmdC::Byte Day{block, "Day"};
};

struct DateBlock : SDKCmdC {
    DateBlock() : SDKCmdC("DateBlock") {}
    Date date{this};
};

// A diagnostic that brings its date along.
struct SetDateBlock : SDKCmdC {
    SetDateBlock() : SDKCmdC("DateBlock") {}
    // The blank at the end counts: 5 + 1 + 4 + 1 + 4 + 1 = 16 characters, the fixed length of a
    // diagnostic's text.
    Bytes CmdString{this, "CmdString", 16, "FIRST READ DATE "};
    Date date{this};
};

// Sheets counted in tens and five hundreds. The first feeder counter is that of the pick roller, the second
// that of the brake roller.
struct CounterBlock : SDKCmdC {
    CounterBlock() : SDKCmdC("CounterBlock") {}
    Byte ADFBatchCounter10{this, "ADFBatchCounter10"};
    // Counts of five hundreds are split into two bytes, the low one first. A low byte of 0x2C and
    // a high byte of 0x01 make 300, that is 150,000 sheets.
    Byte ADF1Counter500Low{this, "ADF1Counter500Low"};
    Byte ADF1Counter500High{this, "ADF1Counter500High"};
    Byte ADFBatchCounter500Low{this, "ADFBatchCounter500Low"};
    Byte ADFBatchCounter500High{this, "ADFBatchCounter500High"};
    Byte FBCounter10{this, "FBCounter10"};
    Byte FBCounter500Low{this, "FBCounter500Low"};
    Byte FBCounter500High{this, "FBCounter500High"};
    Byte ADF2Counter500Low{this, "ADF2Counter500Low"};
    Byte ADF2Counter500High{this, "ADF2Counter500High"};
    Byte ADF3Counter500Low{this, "ADF3Counter500Low"};
    Byte ADF3Counter500High{this, "ADF3Counter500High"};
};

// ---- How the scanner is doing

struct GetHardwareStatusCDB : SDKCmdC {
    // The caller says how many bytes it has room for, 12 for a whole HardwareStatus. The command
    // itself is 10 bytes long.
    explicit GetHardwareStatusCDB(std::size_t length) : SDKCmdC("GetHardwareStatusCDB") {
        AllocationLength = static_cast<std::uint32_t>(length);
    }
    Byte OpCode{this, "ucOpCode", 0xC2};
    BitField bits1{this};
    Bits LUN{this, "LUN", 0xE0};
    Reserved reserved2{this, 5};
    Word AllocationLength{this, "wAllocationLength"};
    Byte ControlByte{this, "ucControlByte"};
};

struct HardwareStatus : SDKCmdC {
    // Conditions are single bits spread over bytes 2, 3 and 6, while the error code and the ink
    // have whole bytes.
    HardwareStatus() : SDKCmdC("HardwareStatus") {}
    Byte ID{this, "ID"};
    Reserved reserved1{this, 1};
    BitField bits2{this};
    Bits TOP{this, "TOP", 0x80};  // a sheet lies under the sensor at the top
    BitField bits3{this};
    Bits ADFC{this, "ADFC", 0x20};  // feeder cover
    Bits DF{this, "DF", 0x40};
    Bits HopperEmpty{this, "HopperEmpty", 0x80};
    Word OpPanelStatus{this, "wOpPanelStatus"};
    BitField bits6{this};
    Bits DFEED{this, "DFEED", 0x01};
    Bits INKE{this, "INKE", 0x80};  // the imprinter's ink is nearly used up
    Byte ErrorCode{this, "ucErrorCode"};
    Reserved reserved8{this, 2};
    Byte InkRemaining{this, "InkRemaining"};  // percent
    Reserved reserved11{this, 1};
};

// ---- Setting the scanner up

struct ScannerControlCDB : SDKCmdC {
    enum Function { Feeder = 0, Flatbed = 1, FlatbedFast = 2, LampReady = 5 };

    // Takes an int because inside the class the field Function hides the enumeration of the same
    // name. The field has three bits, so a new function can't go above 7.
    explicit ScannerControlCDB(int function) : SDKCmdC("ScannerControlCDB") { Function = function; }
    Byte OpCode{this, "OpCode", 0xF1};
    BitField bits1{this};
    Bits Function{this, "Function", 0x07};
    Bits LUN{this, "LUN", 0xE0};
    Reserved reserved2{this, 8};
};

// In this and the other mode pages the last argument of ModePage is the number of bytes after the
// first six: here 1 + 5 = 6. Whoever adds or removes a field must keep that number in step.
struct ModeSelectPrePick : ModePage {
    ModeSelectPrePick() : ModePage("ModeSelectPrePick", 0x33, 6) {}
    Byte PrePickControlMode{this, "PrePickControlMode"};
    Reserved reserved7{this, 5};
};

struct ModeSelectBacking : ModePage {
    ModeSelectBacking() : ModePage("ModeSelectBacking", 0x37, 6) {}
    BitField bits6{this};
    Bits FB{this, "FB", 0x08};
    Bits ADF{this, "ADF", 0x30};
    // A value is given as a plain number and moved to where its mask lies: 1 under the mask 0x80
    // sets the byte to 0x80.
    Bits Mode{this, "Mode", 0x80, 1};
    Reserved reserved7{this, 5};
};

struct ModeSelectDFDetect : ModePage {
    ModeSelectDFDetect() : ModePage("ModeSelectDFDetect", 0x38, 6) {}
    Byte DFDetectionMode{this, "DFDetectionMode"};
    Reserved reserved7{this, 5};
};

// The low half of byte 6 is for the front and the high half for the back. With both flags at their
// usual 1 and both values at 0 the byte is 0x88. The page is 8 bytes long, not 6, because the six
// colour bytes follow.
struct ModeSelectDropoutColor : ModePage {
    ModeSelectDropoutColor() : ModePage("ModeSelectDropoutColor", 0x39, 8) {}
    BitField bits6{this};
    Bits FrontValue{this, "FrontValue", 0x07};
    Bits Front{this, "Front", 0x08, 1};
    Bits BackValue{this, "BackValue", 0x70};
    Bits Back{this, "Back", 0x80, 1};
    Reserved reserved7{this, 1};
    Byte FrontRed{this, "FrontRed"};
    Byte FrontGreen{this, "FrontGreen"};
    Byte FrontBlue{this, "FrontBlue"};
    Byte BackRed{this, "BackRed"};
    Byte BackGreen{this, "BackGreen"};
    Byte BackBlue{this, "BackBlue"};
};

struct ModeSelectBufferedScan : ModePage {
    enum Mode { OnePage = 2, Ahead = 3 };

    // The usual mode of 0 is neither of the two named ones. OnePage gives 0x80 in byte 6 and Ahead
    // gives 0xC0, beside the pages in the lower six bits. Pages and clear time each have six bits,
    // so 63 is the highest for either.
    explicit ModeSelectBufferedScan(int mode = 0, int clearTime = 0)
        : ModePage("ModeSelectBufferedScan", 0x3A, 6) {
        BufferMode = mode;
        BufferClearTime = clearTime;
    }
    BitField bits6{this};
    Bits PagesToBuffer{this, "PagesToBuffer", 0x3F};
    Bits BufferMode{this, "BufferMode", 0xC0};
    BitField bits7{this};
    Bits BufferClearTime{this, "BufferClearTime", 0x3F};
    Bits ClearMode{this, "ClearMode", 0xC0};
    Word ScanPages{this, "ScanPages"};
    Reserved reserved10{this, 2};
};

// Width and length have a byte each with the same two masks, so either can be found out without
// the other.
struct ModeSelectPageLengthPage : ModePage {
    ModeSelectPageLengthPage() : ModePage("ModeSelectPageLengthPage", 0x3C, 6) {}
    BitField bits6{this};
    Bits W_WFILL{this, "W_WFILL", 0x40};
    Bits AWD{this, "AWD", 0x80};  // finds out the width by itself
    BitField bits7{this};
    Bits L_WFILL{this, "L_WFILL", 0x40};
    Bits ALD{this, "ALD", 0x80};  // ... the length
    BitField bits8{this};
    Bits DSK{this, "DSK", 0x80};
    BitField bits9{this};
    // The usual 3 fills both bits, 0xC0 in the byte; 2 leaves 0x80.
    Bits OVS{this, "OVS", 0xC0, 3};  // 3: more than the sheet, 2: just the sheet
    Reserved reserved10{this, 2};
};

// Like Date, it writes into a block that it is given, so two of them can lie one behind the other
// in SetWindowData. Offsets in the names count from the start of the descriptor: CommonWindow
// takes the first 27 bytes, and these fields bring it to 64.
struct WindowDescriptor : CommonWindow {
    explicit WindowDescriptor(SDKCmdC* itsBlock) : CommonWindow(itsBlock, 300, 0) {}
    SDKCmdC::Byte HalftoneType{block, "HalftoneType"};
    SDKCmdC::Byte HalftonePattern{block, "HalftonePattern"};
    SDKCmdC::BitField bits29{block};
    SDKCmdC::Bits PaddingType{block, "PaddingType", 0x07};
    SDKCmdC::Bits RIF{block, "RIF", 0x80};  // reverse image format: 0 is black
    SDKCmdC::Word BitOrdering{block, "BitOrdering"};
    SDKCmdC::Byte CompressionType{block, "CompressionType"};
    SDKCmdC::Byte CompressionArgument{block, "CompressionArgument"};
    SDKCmdC::Reserved reserved34{block, 6};
    SDKCmdC::Byte VendorID{block, "VendorID"};
    SDKCmdC::Byte LUT{block, "LUT", 0x80};
    SDKCmdC::Byte ScanningOrder{block, "ScanningOrder"};
    SDKCmdC::Byte OutlineEmphasis{block, "OutlineEmphasis"};
    SDKCmdC::Byte Mixed{block, "Mixed"};
    SDKCmdC::Reserved reserved45{block, 1};
    SDKCmdC::Byte SimpleDTC{block, "SimpleDTC"};
    SDKCmdC::Word DTCAutoIMode{block, "DTCAutoIMode"};
    SDKCmdC::Reserved reserved49{block, 1};
    SDKCmdC::Byte WhiteLevelFollow{block, "WhiteLevelFollow"};
    SDKCmdC::Reserved reserved51{block, 2};
    SDKCmdC::Byte PaperSize{block, "PaperSize", 0xC0};  // as PaperWidth and PaperLength say
    SDKCmdC::Dword PaperWidth{block, "PaperWidth"};
    SDKCmdC::Dword PaperLength{block, "PaperLength"};
    SDKCmdC::BitField bits62{block};
    SDKCmdC::Bits DTCMode{block, "DTCMode", 0xC0};
    SDKCmdC::Reserved reserved63{block, 1};
};

struct SetWindowData : WindowHeader {
    // Must agree with the fields: 8 + 2 * 64 = 136 bytes in all. The copy below finds its places
    // by these two numbers alone.
    static constexpr std::size_t header = 8, descriptor = 64;

    SetWindowData() : WindowHeader(descriptor) {}
    WindowDescriptor front{this};
    WindowDescriptor back{this};

    // Copies bytes 8 to 71 over bytes 72 to 135. The window's number is part of a descriptor and
    // is copied as well, so whatever is to differ on the back has to be set after this call.
    void CopyFrontToBack() {
        std::ranges::copy(Span().subspan(header, descriptor), Span().subspan(header + descriptor).begin());
    }
};

// ---- What READ brings

struct PageLengthData : SDKCmdC {
    // The answer is 24 bytes long. Pixel counts and sizes are separate fields, so neither has to
    // be worked out from the other.
    PageLengthData() : SDKCmdC("PageLengthData") {}
    Dword XPixelCount{this, "XPixelCount"};
    Dword YPixelCount{this, "YPixelCount"};
    Dword PageWidth{this, "PageWidth"};
    Dword PageLength{this, "PageLength"};
    Byte RasterGapColorOrder{this, "RasterGapColorOrder"};
    Word RasterGapBetween1and2{this, "RasterGapBetween1and2"};
    Word RasterGapBetween2and3{this, "RasterGapBetween2and3"};
    Reserved reserved21{this, 3};
};

// Eight bytes, of which two carry something.
struct JobSepData : SDKCmdC {
    JobSepData() : SDKCmdC("JobSepData") {}
    Reserved reserved0{this, 2};
    Byte JobSep{this, "JobSep"};  // 128: the sheet separates jobs
    Byte PaperSize{this, "PaperSize"};
    Reserved reserved4{this, 4};
};

// ---- What SEND takes

struct SendDither : SDKCmdC {
    // The pattern has 64 bytes whatever the sizes say, enough for 8 by 8 at one byte each. Both
    // sizes start at 1, so a larger pattern has to set them too.
    SendDither() : SDKCmdC("SendDither") {}
    Reserved reserved0{this, 4};
    Word SizeX{this, "SizeX", 1};
    Word SizeY{this, "SizeY", 1};
    Reserved reserved8{this, 2};
    Bytes DitherPattern{this, "DitherPattern", 64};
};

// A table from 256 input values to 256 output values, one byte each. With the ten bytes before it
// the block is 266 bytes long.
struct LUT : SDKCmdC {
    LUT() : SDKCmdC("LUT") {}
    Reserved reserved0{this, 2};
    Byte Order{this, "Order", 16};
    Reserved reserved3{this, 1};
    Word SourceTableSize{this, "SourceTableSize", 256};
    Word DestinationTableSize{this, "DestinationTableSize", 256};
    Reserved reserved8{this, 2};
    Bytes Data{this, "Data", 256};
};

// The two sizes add up to the data: 64 + 64 = 128 bytes. If one changes, Data has to change with
// it.
struct QTable : SDKCmdC {
    QTable() : SDKCmdC("QTable") {}
    Reserved reserved0{this, 4};
    Word YSignalSize{this, "YSignalSize", 64};
    Word UVSignalSize{this, "UVSignalSize", 64};
    Reserved reserved8{this, 2};
    Bytes Data{this, "Data", 128};
};

// String always takes its 128 bytes, and Length tells how many of them count. Length is a byte and
// could hold up to 255, so the caller has to keep it within 128.
struct EndorserText : SDKCmdC {
    EndorserText() : SDKCmdC("EndorserText") {}
    Reserved reserved0{this, 1};
    BitField bits1{this};
    Bits Step{this, "Step", 0x03, 1};
    Bits LAP24{this, "LAP24", 0x10};
    Bits Decr{this, "Decr", 0x20};
    Reserved reserved2{this, 4};
    Dword Offset{this, "Offset"};
    Byte Font{this, "Font"};
    Byte Size{this, "Size"};
    BitField bits12{this};
    Bits DIRS{this, "DIRS", 0x03, 1};
    Bits Bold{this, "Bold", 0x04};
    Bits REVS{this, "REVS", 0x80};
    Reserved reserved13{this, 4};
    Byte Length{this, "Length"};
    Bytes String{this, "String", 128};
};

// The imprinter's counter.
struct EndorserCDB : SDKCmdC {
    // Count is a single byte, so what is passed must not exceed 255.
    explicit EndorserCDB(std::size_t count) : SDKCmdC("EndorserCDB") {
        Count = static_cast<std::uint32_t>(count);
    }
    Byte OpCode{this, "OpCode", 0xC1};
    Reserved reserved1{this, 7};
    Byte Count{this, "Count"};
    Reserved reserved9{this, 1};
};

// Six bytes. With the usual values byte 1 is 0x20 | 0x40 = 0x60.
struct EndorserData : SDKCmdC {
    EndorserData() : SDKCmdC("EndorserData") {}
    Byte ID{this, "ID"};
    BitField bits1{this};
    Bits LAP24{this, "LAP24", 0x20, 1};
    Bits Back{this, "Back", 0x40, 1};
    Bits Stop{this, "Stop", 0x80};
    Reserved reserved2{this, 1};
    // Three bytes hold a count of at most 16,777,215.
    ThreeBytes InitialCount{this, "InitialCount"};
};

}  // namespace ruvudaz
