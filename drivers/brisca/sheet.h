// Both sides of a sheet come together, line by line. Each line has a part for each colour of each side, padded to four
// bytes:
//
//     grey      front, back
//     colour    red of the front, red of the back, green of the front ...
//               or red, green and blue of the front, and the back in grey
//
// What is wanted of them is taken out as they come. The front is handed out at once; the back waits until it is asked for.
#pragma once

#include <array>
#include <climits>
#include <vector>

#include "drivers/brisca/device.h"
#include "drivers/brisca/held_pieces.h"
#include "kit/scan/page_image.h"

namespace brisca {

struct SheetLayout {
    struct Side {
        std::vector<int> parts;  // that make up its line, in this order; none: nobody wants this side
        std::size_t left = 0, width = 0;  // bytes of each part
        int top = 0, lines = INT_MAX;
    };

    std::size_t partBytes = 0;
    int parts = 0;
    int bits = 8;               // a sample
    std::array<Side, 2> sides;  // in the order in which they are handed out
    int dotsToOne = 1;   // neighbours that are averaged, of 8 bits each; `left` and `width` count the result
    int usesOfLine = 1;  // each one is handed out so often

    std::size_t LineBytes() const { return partBytes * static_cast<std::size_t>(parts); }
    // Lines are handed out as they come, with their padding; otherwise without it.
    bool IsPassedOn() const;
    std::size_t LineBytesOf(int side) const;  // as it is handed out
};

// What a side gets of these whole lines, of which `before` have come already; null when that is nothing.
std::unique_ptr<SDKMsgDataC> TakeSide(const SheetLayout& layout, const SheetLayout::Side& side,
                                      std::span<const std::uint8_t> lines, int before);

constexpr std::size_t PartBytes(int width, int bits) {
    constexpr int alignment = 32;
    return static_cast<std::size_t>((width * bits + alignment - 1) / alignment * 4);
}

class SheetReader {
  public:
    void Begin(SheetLayout layout);
    std::size_t mostHeld = SIZE_MAX;  // bytes of each side that wait in memory

    // The next piece of a side, in whole lines. Throws error::EndOfData with the last one.
    void Read(BriscaDeviceC& device, int side, SDKMsgPtr& data);

    // All of the sheet comes now, and is handed out later.
    void ReadAhead(BriscaDeviceC& device);
    // What has been read ahead of a side: grey as ink, colours as light. Black and white is wider by its last byte.
    PageImage MakePicture(int side) const;

    const SheetLayout& Layout() const { return layout_; }
    int CountSides() const { return layout_.sides[1].parts.empty() ? 1 : 2; }
    bool HasPassed() const { return hasEnded_; }  // the scanner has given all of it

  private:
    std::size_t Fill(BriscaDeviceC& device, std::span<std::uint8_t> room, const SDKMsgDataC::Buffer& owner);
    void PassOn(BriscaDeviceC& device, SDKMsgPtr& data);
    void ReadLines(BriscaDeviceC& device);

    SheetLayout layout_;
    std::vector<std::uint8_t> lines_;  // as they came
    int linesBefore_ = 0;              // of this sheet
    std::array<HeldPieces, 2> held_;
    bool isReadAhead_ = false;
    bool hasEnded_ = false;
};

}  // namespace brisca
