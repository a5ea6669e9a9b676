// Both sides of a sheet come together, line by line. Each line has a part for each colour of each side, padded to four
// bytes:
//
//     grey      front, back
//     colour    red of the front, red of the back, green of the front ...
//
// The front is handed out as it comes; the back waits until it is asked for.
#pragma once

#include <array>
#include <deque>
#include <vector>

#include "drivers/brisca/device.h"
#include "kit/scan/messages.h"

namespace brisca {

struct LineLayout {
    std::size_t partBytes = 0;
    int parts = 0;
    std::array<std::vector<int>, 2> sides;  // front, back: which parts make up its line, in this order

    std::size_t Bytes() const { return partBytes * static_cast<std::size_t>(parts); }
};

constexpr std::size_t PartBytes(int width, int bits) {
    constexpr int alignment = 32;
    return static_cast<std::size_t>((width * bits + alignment - 1) / alignment * 4);
}

class SheetReader {
  public:
    void Begin(LineLayout layout);

    // The next piece of a side, in whole lines. Throws error::EndOfData with the last one.
    void Read(BriscaDeviceC& device, bool front, SDKMsgPtr& data);

    bool HasPassed() const { return hasEnded_; }  // the scanner has given all of it

  private:
    void ReadBothSides(BriscaDeviceC& device);
    std::unique_ptr<SDKMsgDataC> TakeSide(std::span<const std::uint8_t> lines, const std::vector<int>& parts);

    LineLayout layout_;
    std::vector<std::uint8_t> lines_;  // as they came, for sheets with two sides
    std::array<std::deque<std::unique_ptr<SDKMsgDataC>>, 2> held_;
    bool hasEnded_ = false;
};

}  // namespace brisca
