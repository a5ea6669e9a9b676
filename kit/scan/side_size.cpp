/*
 * Adds up the bytes that come for a side and compares them with the size that the noted attributes
 * give, so that endless data end in an error. Add does this with each piece, and Announced works
 * the limit out anew each time, through LineBytes. End looks at the same total once more, for raw
 * data only. Begin sets back the total, but not the attributes.
 */
#include "kit/scan/side_size.h"

#include <algorithm>
#include <string>

#include "platform/system/debug.h"

std::uint64_t SideSize::Number(int tag) const {
    return static_cast<std::uint64_t>(std::max<LONG>(page_[tag], 0));
}

std::uint64_t SideSize::LineBytes() const {
    // At least 1, because padded divides by it.
    const std::uint64_t alignment = std::max<std::uint64_t>(Number(tag::LineAlignment), 1);
    const auto padded = [&](std::uint64_t bits) {
        // Up to whole bytes first, then to the alignment: 100 bits are 13 bytes, and 16 at an
        // alignment of 4.
        return ((bits + 7) / 8 + alignment - 1) / alignment * alignment;
    };
    const std::uint64_t colour = Number(tag::ImageWidth) * Number(tag::BitsPerSample);
    const std::uint64_t samples = Number(tag::SamplesPerPixel);
    const bool isByLine = page_[tag::PlanarConfiguration] == repair::linesOfColours;
    return isByLine ? samples * padded(colour) : padded(samples * colour);
}

std::uint64_t SideSize::Announced() const {
    constexpr int compressedAtWorst = 8;  // times the size of what is compressed
    const std::uint64_t bytes = LineBytes() * Number(tag::ImageLength);
    return page_.IsRaw() ? bytes : compressedAtWorst * bytes;
}

void SideSize::End() const {
    const std::uint64_t line = LineBytes();
    if (!page_.IsRaw() || line == 0 || received_ % line == 0) return;
    OutputDebugString(("A side came with " + std::to_string(received_) +
                       " bytes, which aren't whole lines of " + std::to_string(line) + ".\n")
                          .c_str());
}

void SideSize::Add(const SDKMsgDataC& piece) {
    constexpr std::uint64_t smallestPiece = 0x10000;  // some scanners send line by line
    const bool isOfLaterPage = piece.channel < 0 || piece.channel > 4;
    if (isOfLaterPage) return;
    received_ += piece.Count();
    const std::uint64_t announced = Announced();
    // An announced size of 0, as with a length not known yet, switches the check off.
    if (announced != 0 && received_ > announced + std::max<std::uint64_t>(piece.Count(), smallestPiece))
        throw error::ScannerFault;
}
