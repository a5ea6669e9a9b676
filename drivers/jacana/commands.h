// What the VK-38 understands beside the commands that all scanners have (platform/scsi/scsi_blocks.h).
//
// Positions and sizes are in dots. A block has its usual values when it is made.
#pragma once

#include "platform/scsi/scsi_blocks.h"

namespace jacana {

using namespace scsi;

// What READ and SEND can transfer.
enum DataType {
    ImageData = 0x00,
    DitherTable = 0x02,      // the qualifier is the pattern
    ToneTable = 0x03,        // ... the table
    // In SCSI, the codes from 0x80 on are left to the vendor; those above have their place in the
    // standard.
    EndorserText = 0x80,     // SEND
    SheetSize = 0x81,        // READ: ReadSize
    PageLength = 0x84,       // ReadLengthData
    MaintenanceData = 0x85,  // READ: ReadMaintenanceInfo; SEND: there is a new ink cartridge
    FeederStatus = 0x94,     // ReadStatus
    KeyStatus = 0x95,        // ReadKeyStatus
};

// ---- Who the scanner is: INQUIRY with this page. The usual values are those of the connection "None"

struct InquiryTessinData : SDKCmdC {
    // Static, so that a caller can ask for the page by number. SCSI leaves INQUIRY pages from 0xC0
    // on to the vendor.
    static constexpr int page = 0xC0;

    InquiryTessinData() : SDKCmdC("InquiryTessinData") {}
    // Fields add themselves to the block in the order of their declaration, and that order is the
    // layout that goes over the wire. A BitField takes one byte, and the Bits behind it are masks
    // within that byte. The numbers in names such as bits6 and reserved13 are byte offsets: a
    // field put in or taken out moves everything behind it.
    BitField bits0{this};
    Bits PeripheralDeviceType{this, "PeripheralDeviceType", 0x1F};
    Bits PeripheralQualifier{this, "PeripheralQualifier", 0xE0};
    Byte PageCode{this, "PageCode"};
    Reserved reserved2{this, 1};
    Byte PageLength{this, "PageLength"};
    // CheckModel turns this into what the feeder can do: 0x80 stands for a flatbed, and the lowest
    // three bits, here 3, choose the kind of feeder.
    Byte ADFIdentification{this, "ADFIdentification", 0x83};
    // Anything but 0 means that there is an endorser.
    Byte EndorserID{this, "EndorserID", 1};
    BitField bits6{this};
    Bits HasIPU{this, "HasIPU", 0x01, 1};
    Bits HasExtendedBoard{this, "HasExtendedBoard", 0x02};
    Byte ImageComposition{this, "ImageComposition"};
    Word ImageDataProcessing{this, "ImageDataProcessing"};
    Byte Compression{this, "Compression"};
    Byte MarkerRecognition{this, "MarkerRecognition"};
    Byte SizeDetection{this, "SizeDetection"};
    Reserved reserved13{this, 1};
    Word XMaxOutPix{this, "XMaxOutPix"};
};

struct SendDiagnosticCDB : SDKCmdC {
    SendDiagnosticCDB() : SDKCmdC("SendDiagnosticCDB") {}
    Byte OperationCode{this, "OperationCode", 0x1D};
    BitField bits1{this};
    // A value counts from the lowest bit of its mask, so 1 here puts 0x04 into the byte. That asks
    // for the self-test, which takes no parameters, so the length below stays 0. Diagnose sends
    // the block just as it is made.
    Bits STest{this, "STest", 0x04, 1};
    Bits LUN{this, "LUN", 0xE0};
    Reserved reserved2{this, 1};
    Word ParameterListLength{this, "ParameterListLength"};
    Reserved reserved5{this, 1};
};

// ---- Once a batch

struct ModeSelectUnitsPage : ModePage {
    // The page's code, and the number of bytes behind the page's header. The fields start at byte
    // 6 of the block and must add up to that number, here 1 + 1 + 2 + 2 = 6. The same holds for
    // the other pages below.
    ModeSelectUnitsPage() : ModePage("ModeSelectUnitsPage", 3, 6) {}
    Byte BasicMeasurementUnit{this, "BasicMeasurementUnit", 2};  // dots
    Reserved reserved7{this, 1};
    Word MeasurementUnitDivisor{this, "MeasurementUnitDivisor", 1};
    Reserved reserved10{this, 2};
};

struct ModeSelectWhiteBalance : ModePage {
    ModeSelectWhiteBalance() : ModePage("ModeSelectWhiteBalance", 0x20, 6) {}
    Byte WhiteBalance{this, "WhiteBalance"};
    // Fills the page up to its six bytes.
    Reserved reserved7{this, 5};
};

struct ModeSelectDropoutColor : ModePage {
    ModeSelectDropoutColor() : ModePage("ModeSelectDropoutColor", 0x25, 6) {}
    Byte DropoutColor{this, "DropoutColor"};
    Reserved reserved7{this, 5};
};

struct ModeSelectADFControl : ModePage {
    ModeSelectADFControl() : ModePage("ModeSelectADFControl", 0x26, 6) {}
    Byte ADFControl{this, "ADFControl"};
    // Five switches in one byte, each with its own bit, so they can be combined freely.
    BitField bits7{this};
    Bits Prefeed{this, "Prefeed", 0x04};
    Bits FaceUp{this, "FaceUp", 0x08};
    Bits FlimsyPaper{this, "FlimsyPaper", 0x10};
    Bits Prescan{this, "Prescan", 0x20};
    Bits BackgroundColor{this, "BackgroundColor", 0x40};
    Reserved reserved8{this, 1};
    // Bit 0x02 has no name here. Thickness and length can be switched on apart from each other and
    // from the detection itself.
    BitField bits9{this};
    Bits EnableDoubleDetect{this, "EnableDoubleDetect", 0x01};
    Bits DoubleDetectThickness{this, "DoubleDetectThickness", 0x04};
    Bits DoubleDetectLength{this, "DoubleDetectLength", 0x08};
    Byte DoubleDetectArg{this, "DoubleDetectArg"};
    Reserved reserved11{this, 1};
};

struct ModeSelectEndorser : ModePage {
    ModeSelectEndorser() : ModePage("ModeSelectEndorser", 0x27, 6) {}
    Byte Enabled{this, "Enabled"};
    Byte Mode{this, "Mode"};
    BitField bits8{this};
    Bits Edge{this, "Edge", 0x01};
    // Two bits, so 0 to 3: a value of 2 puts 0x80 into the byte.
    Bits Direction{this, "Direction", 0xC0};
    Word Offset{this, "Offset"};
    Reserved reserved11{this, 1};
};

struct ModeSelectScanWaitMode : ModePage {
    // The fields are already in the block when the body runs, so it can simply assign to them.
    // Without arguments the page listens to neither key.
    explicit ModeSelectScanWaitMode(bool startKey = false, bool cancelKey = false)
        : ModePage("ModeSelectScanWaitMode", 0x2B, 6) {
        DetectStartKey = startKey;
        DetectCancelKey = cancelKey;
    }
    Byte ScanWaitMode{this, "ScanWaitMode"};
    BitField bits7{this};
    Bits DetectStartKey{this, "DetectStartKey", 0x01};
    Bits DetectCancelKey{this, "DetectCancelKey", 0x02};
    Reserved reserved8{this, 4};
};

// ---- What it answers

struct ReadStatus : SDKCmdC {
    ReadStatus() : SDKCmdC("ReadStatus") {}
    // The whole answer is one byte, and each of its eight bits is a state of its own; several can
    // be set at once.
    BitField bits0{this};
    Bits ADFCover{this, "ADFCover", 0x01};  // open
    Bits Tray{this, "Tray", 0x02};
    Bits Paper{this, "Paper", 0x04};
    Bits ADFLiftAngle{this, "ADFLiftAngle", 0x08};
    Bits Ejection{this, "Ejection", 0x10};
    Bits ADFLift{this, "ADFLift", 0x20};
    Bits HomePos{this, "HomePos", 0x40};
    Bits Register{this, "Register", 0x80};
};

struct ReadKeyStatus : SDKCmdC {
    ReadKeyStatus() : SDKCmdC("ReadKeyStatus") {}
    // The same bits as DetectStartKey and DetectCancelKey have in ModeSelectScanWaitMode. Both
    // keys together give 0x03.
    BitField bits0{this};
    Bits StartKey{this, "StartKey", 0x01};
    Bits CancelKey{this, "CancelKey", 0x02};
};

struct ReadMaintenanceInfo : SDKCmdC {
    ReadMaintenanceInfo() : SDKCmdC("ReadMaintenanceInfo") {}
    // Only byte 67 is of interest, but the block has to be as long as the answer: 67 + 1 + 12 = 80
    // bytes.
    Reserved reserved0{this, 67};
    Byte ShippingDirection{this, "ShippingDirection"};  // the market that it was made for
    Reserved reserved68{this, 12};
};

struct ReadSize : SDKCmdC {
    ReadSize() : SDKCmdC("ReadSize") {}
    Dword SP{this, "SP"};
    Dword MW{this, "MW"};  // the sheet's width in dots
};

struct ReadLengthData : SDKCmdC {
    ReadLengthData() : SDKCmdC("ReadLengthData") {}
    Dword PageLength{this, "PageLength"};  // lines
};

// ---- Windows: what is scanned of each side, and how

struct Section {  // a part of the side with a black and white of its own
    // This must stay the first member, because the fields below are initialised with it. A section
    // has no block of its own: making one adds its 32 bytes to the end of the block that it is
    // given.
    SDKCmdC* block;
    SDKCmdC::BitField bits0{block};
    SDKCmdC::Bits Enable{block, "SectionEnable", 0x01};
    SDKCmdC::Reserved reserved1{block, 1};
    SDKCmdC::Dword ULX{block, "SectionULX"};
    SDKCmdC::Dword ULY{block, "SectionULY"};
    SDKCmdC::Dword Width{block, "SectionWidth"};
    SDKCmdC::Dword Length{block, "SectionLength"};
    SDKCmdC::BitField bits18{block};
    SDKCmdC::Bits Inversion{block, "SectionInversion", 0x08};
    SDKCmdC::Bits Smoothing{block, "SectionSmoothing", 0x40};
    SDKCmdC::Bits NoiseRemoval{block, "SectionNoiseRemoval", 0x80};
    SDKCmdC::Reserved reserved19{block, 1};
    SDKCmdC::Byte Threshold{block, "SectionThreshold"};
    SDKCmdC::Reserved reserved21{block, 1};
    SDKCmdC::Byte ImageComp{block, "SectionImageComp"};
    // The ID comes before the code here, the other way round than in WindowDescriptor.
    SDKCmdC::Byte HalftoneID{block, "SectionHalftoneID"};
    SDKCmdC::Byte HalftoneCode{block, "SectionHalftoneCode"};
    // Brings the section to 32 bytes, so that the next one starts where it should.
    SDKCmdC::Reserved reserved25{block, 7};
};

struct ColourChannel {
    // First for the same reason as in Section. A channel takes 8 bytes: two of bits and three
    // words.
    SDKCmdC* block;
    SDKCmdC::BitField bits0{block};
    SDKCmdC::Bits GammaEnable{block, "GammaEnable", 0x01};
    SDKCmdC::BitField bits1{block};
    // Five bits, while GammaID of the whole window has four.
    SDKCmdC::Bits GammaID{block, "ChannelGammaID", 0x1F};
    SDKCmdC::Word Brightness{block, "ChannelBrightness"};
    SDKCmdC::Word Threshold{block, "ChannelThreshold"};
    SDKCmdC::Word Contrast{block, "ChannelContrast"};
};

struct WindowDescriptor : CommonWindow {
    // CommonWindow puts the first 27 bytes into the block, so HalftoneCode is byte 27 of the
    // descriptor and the offsets in the names go on from there.
    explicit WindowDescriptor(SDKCmdC* itsBlock) : CommonWindow(itsBlock, 300, 128) {}
    SDKCmdC::Byte HalftoneCode{block, "HalftoneCode", 3};
    SDKCmdC::Byte HalftoneID{block, "HalftoneID", 1};
    SDKCmdC::BitField bits29{block};
    SDKCmdC::Bits PaddingType{block, "PaddingType", 0x07,
                              3};  // lines are 1: filled up, 3: cut to whole bytes
    SDKCmdC::Bits RIF{block, "RIF", 0x80};
    SDKCmdC::Reserved reserved30{block, 1};
    SDKCmdC::BitField bits31{block};
    SDKCmdC::Bits EachByteBit7{block, "EachByteBit7", 0x01, 1};
    SDKCmdC::Bits EachWordMSB{block, "EachWordMSB", 0x02, 1};
    SDKCmdC::Bits Gray4BitPack{block, "Gray4BitPack", 0x04, 1};
    SDKCmdC::Bits GrayLSB{block, "GrayLSB", 0x08};
    SDKCmdC::Bits Mirror{block, "Mirror", 0x80};
    SDKCmdC::Byte CompressionType{block, "CompressionType"};
    SDKCmdC::Byte CompressionArgument{block, "CompressionArgument"};
    SDKCmdC::Reserved reserved34{block, 8};
    SDKCmdC::BitField bits42{block};
    SDKCmdC::Bits GammaID{block, "GammaID", 0x0F};
    // Three bits, so 0 to 7, between the four of GammaID and the single one of MRIF.
    SDKCmdC::Bits Filtering{block, "Filtering", 0x70};
    SDKCmdC::Bits MRIF{block, "MRIF", 0x80};
    SDKCmdC::Reserved reserved43{block, 2};
    SDKCmdC::BitField bits45{block};
    SDKCmdC::Bits NoiseRemovalMatrix{block, "NoiseRemovalMatrix", 0x03};
    SDKCmdC::Bits Smoothing{block, "Smoothing", 0x40};
    SDKCmdC::Bits NoiseRemoval{block, "NoiseRemoval", 0x80};
    SDKCmdC::Reserved reserved46{block, 2};
    SDKCmdC::Byte AutomaticSeparation{block, "AutomaticSeparation"};
    SDKCmdC::Reserved reserved49{block, 1};
    SDKCmdC::Byte AutomaticBinarization{block, "AutomaticBinarization"};
    SDKCmdC::Byte sRGB{block, "sRGB"};
    SDKCmdC::Reserved reserved52{block, 1};
    SDKCmdC::Byte FrameDeleteMode{block, "FrameDeleteMode"};
    SDKCmdC::Byte FrameDeleteSize{block, "FrameDeleteSize"};
    SDKCmdC::Reserved reserved55{block, 9};
    // Four times 32 bytes, from byte 64 to 191. They are made in order, so the first element is
    // the first on the wire.
    Section Sections[4]{{block}, {block}, {block}, {block}};
    SDKCmdC::Reserved reserved192{block, 64};
    // Four times 8 bytes, from 256 to 287. With the 32 reserved behind them a descriptor has 320
    // bytes.
    ColourChannel Channels[4]{{block}, {block}, {block}, {block}};  // all, red, green, blue
    SDKCmdC::Reserved reserved288{block, 32};
};

struct SetWindowData : WindowHeader {
    // 640 is the length of both descriptors, 2 x 320. If a descriptor grows, this number has to
    // grow by twice as much.
    SetWindowData() : WindowHeader(640) {}
    // Front is declared first and so lies before Back in the block.
    WindowDescriptor Front{this};
    WindowDescriptor Back{this};
};

}  // namespace jacana
