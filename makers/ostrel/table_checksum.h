// By which a scanner and the files of its colour tables (*.TVRLUT) tell whether it has a table already: sixteen sums, each of
// every sixteenth byte.
#pragma once

#include <array>
#include <cstdint>
#include <span>

inline std::array<std::uint8_t, 16> TableChecksum(std::span<const std::uint8_t> table) {
    std::array<std::uint8_t, 16> sums{};
    for (std::size_t i = 0; i < table.size(); ++i)
        sums[i % sums.size()] = static_cast<std::uint8_t>(sums[i % sums.size()] + table[i]);
    return sums;
}
