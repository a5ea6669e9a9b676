#include "kit/scan/side_size.h"

#include <algorithm>

std::uint64_t SideSize::Announced() const {
    constexpr int compressedAtWorst = 8;  // times the size of what is compressed
    const auto number = [&](int tag) { return static_cast<std::uint64_t>(std::max<LONG>(page_[tag], 0)); };
    const std::uint64_t alignment = std::max<std::uint64_t>(number(tag::LineAlignment), 1);
    const auto padded = [&](std::uint64_t bits) {
        return ((bits + 7) / 8 + alignment - 1) / alignment * alignment;
    };
    const std::uint64_t colour = number(tag::ImageWidth) * number(tag::BitsPerSample);
    const std::uint64_t samples = number(tag::SamplesPerPixel);
    const bool isByLine = page_[tag::PlanarConfiguration] == repair::linesOfColours;
    const std::uint64_t line = isByLine ? samples * padded(colour) : padded(samples * colour);
    const std::uint64_t bytes = line * number(tag::ImageLength);
    return page_.IsRaw() ? bytes : compressedAtWorst * bytes;
}

void SideSize::Add(const SDKMsgDataC& piece) {
    constexpr std::uint64_t smallestPiece = 0x10000;  // some scanners send line by line
    const bool isOfLaterPage = piece.channel < 0 || piece.channel > 4;
    if (isOfLaterPage) return;
    received_ += piece.Count();
    const std::uint64_t announced = Announced();
    if (announced != 0 && received_ > announced + std::max<std::uint64_t>(piece.Count(), smallestPiece))
        throw error::ScannerFault;
}
