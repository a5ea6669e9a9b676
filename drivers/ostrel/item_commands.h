// What the larger Ostrel scanners hold has names of two letters: "SC" is their configuration, "LC" their clock, "SN" their
// serial number. Some names are orders and have no data: "GX" ends a job.
//
//     ScannerItems items(device_);
//     ScannerConfig configuration;
//     items.Read("SC", configuration);
//     configuration.PageOnDemand = 1;
//     items.Send("SC", configuration);
#pragma once

#include <vector>

#include "kit/device/scsi_transport.h"
#include "platform/scsi/scsi_blocks.h"
#include "platform/system/time.h"

namespace ostrel {

using namespace scsi;

// ---- Blocks that all of them know

// The answer to INQUIRY. What each scanner can do comes behind it.
struct Identity : InquiryStandardData {
    static constexpr int bothSides = 2;  // as DeviceTypeQualifier
    explicit Identity(std::string_view product) : InquiryStandardData("InquiryData") {
        DeviceTypeQualifier = bothSides;
        Vendor = "OSTREL  ";
        Product = product;
        Revision = "0000";
    }
    Bytes Build{this, "Build", 2, "00"};
};

struct ItemCDB : SDKCmdC {
    enum Way { Read = 0x28, Send = 0x2A };
    ItemCDB(Way way, std::string_view item, std::size_t length) : SDKCmdC("SendCDB") {
        Cmd = way;
        Qual1 = static_cast<std::uint8_t>(item.at(0));
        Qual2 = static_cast<std::uint8_t>(item.at(1));
        AllocLen = static_cast<std::uint32_t>(length);
    }
    Byte Cmd{this, "Cmd"};
    Reserved reserved1{this, 1};
    Byte Type{this, "Type", 0x80};
    Reserved reserved3{this, 1};
    Byte Qual1{this, "Qual1"};
    Byte Qual2{this, "Qual2"};
    ThreeBytes AllocLen{this, "AllocLen"};
    Reserved reserved9{this, 1};
};

// How long an item is, these four bytes included.
struct ItemLength : SDKCmdC {
    ItemLength() : SDKCmdC("CmdBlock") {}
    Dword Size{this, "Size"};
};

inline constexpr std::uint32_t usualClock = 10;  // bytes

struct DateTime : SDKCmdC {
    DateTime() : SDKCmdC("DateTime") {}
    Dword Size{this, "Size", usualClock};
    Byte Hours{this, "Hours"};
    Byte Minutes{this, "Minutes"};
    Byte Month{this, "Month"};  // 1 to 12
    Byte Day{this, "Day"};
    Word Year{this, "Year"};
};

// Of the colour tables that the scanner has.
struct ColorTableChecksum : SDKCmdC {
    ColorTableChecksum() : SDKCmdC("ColorTableChecksum") {}
    Dword Length{this, "Length"};
    Bytes Default{this, "Default", 16};
    Bytes Front{this, "Front", 16};
    Bytes Rear{this, "Rear", 16};
};

struct StartStopCDB : SDKCmdC {
    explicit StartStopCDB(bool starts) : SDKCmdC("StartStopCDB") { Command = starts; }
    Dword Length{this, "Length", 5};
    Byte Command{this, "Command"};
};

// How a picture is taken, as far as all of them are told alike. More comes behind it.
struct PictureWindow : SDKCmdC {
    PictureWindow() : SDKCmdC("WindowData") {}
    Word DataLength{this, "DataLength"};
    Reserved reserved2{this, 4};
    Word DescriptorLength{this, "DescriptorLength"};
    Byte ID{this, "ID"};
    BitField bits9{this};
    Bits Auto{this, "Auto", 0x01};
    Word XResolution{this, "XResolution", 200};
    Word YResolution{this, "YResolution", 200};
    Dword ULX{this, "ULX"};
    Dword ULY{this, "ULY"};
    Dword ImageWidth{this, "ImageWidth", 2544};
    Dword ImageLength{this, "ImageLength", 3300};
    Byte Brightness{this, "Brightness"};
    Byte Threshold{this, "Threshold"};
    Byte Contrast{this, "Contrast"};
    Byte ImageComposition{this, "ImageComposition"};
    Byte BitsPerPixel{this, "BitsPerPixel"};
    Word HalftonePattern{this, "HalftonePattern"};
    BitField bits37{this};
    Bits PaddingType{this, "PaddingType", 0x07};
    Bits RIF{this, "RIF", 0x80};
    Word BitOrdering{this, "BitOrdering", 1};
    Byte CompressionType{this, "CompressionType"};
    Byte CompressionArgument{this, "CompressionArgument"};
    Reserved reserved42{this, 6};
};

struct GetWindowCDB : SDKCmdC {
    explicit GetWindowCDB(std::size_t length) : SDKCmdC("GetWindowCDB") {
        TransferLength = static_cast<std::uint32_t>(length);
    }
    Byte OperationCode{this, "OperationCode", 0x25};
    BitField bits1{this};
    Bits SingleWD{this, "SingleWD", 0x01, 1};
    Reserved reserved2{this, 3};
    Byte WindowID{this, "WindowID", 3};
    ThreeBytes TransferLength{this, "TransferLength"};
    Byte Control{this, "Control"};
};

struct GetWindowData : SDKCmdC {
    GetWindowData() : SDKCmdC("GetWindowData") {}
    Word DataLength{this, "DataLength"};
    Reserved reserved2{this, 4};
    Word DescriptorLength{this, "DescriptorLength"};
};

// READ of these brings the next image's header.
inline constexpr int imageHeaders = 0x81;

// ---- The exchange

class ScannerItems {
  public:
    // `ordersAnnounce` is the length that a command without data tells: some scanners want to hear their command's own.
    explicit ScannerItems(SDKScsiC& device, std::size_t ordersAnnounce = 0)
        : device_(device), ordersAnnounce_(ordersAnnounce) {}

    void Read(std::string_view item, SDKCmdC& block);
    std::vector<std::uint8_t> Read(std::string_view item, std::size_t length);
    // An item that begins with its length; without that, and no more than `longest`.
    std::vector<std::uint8_t> ReadWhole(std::string_view item, std::size_t longest);
    void Send(std::string_view item, const SDKCmdC& block);
    void Order(std::string_view item);

    void SetClock(std::string_view item, const SYSTEMTIME& time, std::uint32_t length = usualClock);
    void StartTransport() { Send("SS", StartStopCDB(true)); }
    void StopTransport() { Send("SS", StartStopCDB(false)); }

  private:
    SDKScsiC& device_;
    const std::size_t ordersAnnounce_;
};

}  // namespace ostrel
