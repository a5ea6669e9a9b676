#include "engines/common/shading.h"

#include <algorithm>

std::vector<std::uint8_t> Shading::Plane(std::size_t colour, std::uint32_t target) const {
    constexpr std::uint32_t even = 16384;  // changes nothing
    std::vector<std::uint8_t> plane;
    for (std::size_t i = colour; i < white.size(); i += colours) {
        const std::uint32_t nothing = dark.empty() ? 0 : std::min(dark[i], white[i]);
        const std::uint32_t seen = std::max<std::uint32_t>(white[i] - nothing, 1);
        const std::uint32_t factor = std::clamp<std::uint32_t>(target * even / seen, even, 0xFFFF);
        const auto high = static_cast<std::uint8_t>(factor >> 8), low = static_cast<std::uint8_t>(factor);
        plane.push_back(hasHighByteFirst ? high : low);
        plane.push_back(hasHighByteFirst ? low : high);
    }
    return plane;
}
