// A Brisca scanner at the other end: what all of them are asked and told, and what their reports mean.
//
// A driver says which scanners are its own, and which reports mean something else there:
//
//     class PloverDeviceC final : public BriscaDeviceC {
//         bool AcceptsDevice(const std::string& name) override { return EqualNoCase(name, "BRISCA VM-46 USB"); }
//     };
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>

#include "drivers/brisca/commands.h"
#include "kit/device/sense.h"
#include "kit/device/sti_transport.h"
#include "runtime/protocol.h"

class BriscaDeviceC;

namespace error {
inline constexpr int DoubleFeed = -4765;
}  // namespace error

namespace brisca {
std::span<const SenseRow<BriscaDeviceC>> FamilySense();

using ToneTable = std::array<std::uint8_t, 256>;

struct ScannerName {
    std::string product;  // "BRISCA VM-46"
    std::string version;  // "1.04"
};
}  // namespace brisca

class BriscaDeviceC : public SDKSTIPassthroughC {
  public:
    using SDKSTIPassthroughC::SDKSTIPassthroughC;

    brisca::ScannerName ReadName();
    brisca::VendorPage& Identify(brisca::VendorPage& page, int length = brisca::VendorPage::length);
    void SelectUnits();  // windows are measured in brisca::unitsPerInch
    void DefineScanMode(const brisca::ScanModePage& page);
    void ReadService(brisca::ServiceRecord& record);
    void WriteService(brisca::ServiceRecord& record);               // as it was read, with what has changed
    brisca::ToneTable ReadTable(brisca::DataType type, int which);  // of a KT scanner
    void SendTones(int whose, const brisca::ToneTable& tones);  // whose: the qualifier of a side and colour
    bool HasPaper();
    bool IsPaperReady();  // before a scan, when the scanner may just have been switched on

    // How many bytes of image data one command brings at most, in whole lines of this length.
    std::size_t GetReadLength(std::size_t lineBytes) const;
    std::size_t mostBytes = 0;  // that the user allows for it; 0: as many as the connection takes

  protected:
    int OnSense(const scsi::SenseData& sense) override;
};
