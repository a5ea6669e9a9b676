// A coefficient of a scanner's colour matrix: its sign, two bits for whole ones and ten for the rest. Callers count in
// 1/10000. What is too large for that becomes the largest.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <span>
#include <vector>

#include "engines/common/command_link.h"

constexpr int oneInMatrix = 10'000;

inline int MatrixWord(int coefficient) {
    constexpr int sign = 0x1000, parts = 1024;
    const int size = std::min(std::abs(coefficient), 4 * oneInMatrix - 1);
    return (coefficient < 0 ? sign : 0) | size / oneInMatrix << 10 | size % oneInMatrix * parts / oneInMatrix;
}
// As they are sent.
inline std::vector<std::uint8_t> MatrixBytes(std::span<const int> coefficients) {
    std::vector<std::uint8_t> bytes;
    for (const int coefficient : coefficients) {
        const int word = MatrixWord(coefficient);
        bytes.push_back(static_cast<std::uint8_t>(word >> 8));
        bytes.push_back(static_cast<std::uint8_t>(word));
    }
    return bytes;
}

// Scanners count the rest in 1/1024, some callers' records in 1/1023.
inline int MatrixCoefficient(int word, int parts) {
    const int size = (word >> 10 & 3) * oneInMatrix + (word & 0x3FF) * oneInMatrix / parts;
    return word & 0x1000 ? -size : size;
}

#pragma pack(push, 1)
struct MatrixRecord {
    WORD count;
    LONG coefficients[9];
};
#pragma pack(pop)
inline MatrixRecord ReadMatrix(CommandLink& link, int parts) {
    constexpr int colourMatrix = 0x83;
    const std::vector<std::uint8_t> words = link.Read(colourMatrix, 18);
    MatrixRecord matrix{.count = 3, .coefficients = {}};
    for (std::size_t i = 0; i < 9; ++i)
        matrix.coefficients[i] = MatrixCoefficient(words[2 * i] << 8 | words[2 * i + 1], parts);
    return matrix;
}
