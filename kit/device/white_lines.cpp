/*
 * Finds out how bright white paper looks to each column and colour of a sensor. WhiteOfColumns
 * gathers one column's samples from all lines into a buffer, and MeanWithoutDust turns that into a
 * mean that dark outliers don't pull down.
 */
#include "kit/device/white_lines.h"

#include <algorithm>
#include <numeric>

namespace {

// Dust darkens some lines of a column, so the darkest third doesn't count.
std::uint32_t MeanWithoutDust(std::span<std::uint16_t> samples) {
    const auto bright = samples.subspan(samples.size() / 3);
    if (bright.empty()) return 0;
    // `bright` views the same memory, so after this partition it holds the largest values, in no
    // order. Of 10 samples the 3 darkest end up in front and 7 are averaged.
    std::ranges::nth_element(samples, samples.end() - std::ssize(bright));
    return std::accumulate(bright.begin(), bright.end(), 0u) / static_cast<std::uint32_t>(bright.size());
}

}  // namespace

std::vector<std::uint32_t> engine::WhiteOfColumns(const CalibrationFormat& format, int colours, int shift,
                                                  std::span<const std::uint8_t> lines) {
    const std::size_t columns = std::size_t{format.PixelPerLine} * static_cast<std::size_t>(colours);
    const bool isWide = format.BytesPerChannel == 2;
    std::vector<std::uint32_t> whites(columns);
    // LineCount counts the line of each colour singly: 24 lines of three colours give 8 samples to
    // a column.
    std::vector<std::uint16_t> samples(format.LineCount / static_cast<std::size_t>(colours));
    for (std::size_t column = 0; column < columns; ++column) {
        for (std::size_t line = 0; line < samples.size(); ++line) {
            const std::size_t at = line * columns + column;
            samples[line] = static_cast<std::uint16_t>(isWide ? lines[2 * at] | lines[2 * at + 1] << 8  //
                                                              : lines[at] << shift);
        }
        whites[column] = MeanWithoutDust(samples);
    }
    return whites;
}
