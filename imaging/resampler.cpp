/*
 * Scales images by area. Shares gives each new line or dot a run of old ones with 16-bit weights,
 * AddRow gathers weighted old lines into sums as wide as the old image, and Narrow turns finished
 * sums into a line of new dots. Resample does this for a whole page, with separate sums for each
 * band; Resampler takes old lines in order and keeps its sums between calls.
 */
#include "imaging/resampler.h"

#include <algorithm>

#include "imaging/row_bands.h"
#include "imaging/row_loop.h"

Shares::Shares(int from, int to) {
    if (to <= 0) return;
    // A new one may begin and end inside old ones, hence one more than the ratio rounded up: 5
    // into 2 gives 4 parts.
    parts = std::min((from + to - 1) / to + 1, from);
    for (int index = 0; index < to; ++index) Add(index, from, to);
}

// In units in which an old one is `to` long and a new one `from`.
void Shares::Add(int index, int from, int to) {
    const std::int64_t begin = std::int64_t{index} * from, end = begin + from;
    // Held back near the end so that all parts exist: of 5 into 2, the second begins in old one 2
    // but starts at 1, which gets weight 0.
    const int first = std::min(static_cast<int>(begin / to), from - parts);
    int given = 0;  // of the whole weight; what is rounded away at one part comes with the next
    for (int part = 0; part < parts; ++part) {
        const std::int64_t covered = std::clamp(std::int64_t{first + part + 1} * to, begin, end) - begin;
        const int due = static_cast<int>((covered << 16) / from);
        // One that counts alone is due 65536, which 16 bits can't hold, and gets 65535. So the
        // weights of a new one add up to 65535 or 65536.
        weights_.push_back(static_cast<std::uint16_t>(std::min(due - given, int{whole})));
        given = due;
    }
    first_.push_back(first);
}

namespace {

// Sums count in 1/256 of a level.
ROW_LOOP void AddRow(const std::uint8_t* row, std::uint16_t weight, std::size_t bytes, std::uint16_t* sums) {
    for (std::size_t i = 0; i < bytes; ++i) {
        const auto level = static_cast<std::uint16_t>(row[i] << 8);
        // As the weights total 65536 at most, a sum stays within 255 * 256 = 65280 and fits in 16
        // bits.
        sums[i] = static_cast<std::uint16_t>(sums[i] + (std::uint32_t{level} * weight >> 16));
    }
}

template <int samples>
void Narrow(const std::uint16_t* sums, const Shares& columns, int width, std::uint8_t* result) {
    for (int x = 0; x < width; ++x) {
        const std::uint16_t* dot = sums + columns.First(x) * samples;
        const std::uint16_t* weights = columns.Weights(x);
        std::uint32_t mean[samples] = {};
        for (int part = 0; part < columns.parts; ++part, dot += samples) {
            for (int sample = 0; sample < samples; ++sample)
                mean[sample] += std::uint32_t{dot[sample]} * weights[part];
        }
        // A level counts 256 * 65536 = 2^24 here. White gives at most 4278190080, which fits in 32
        // bits even with `half` added.
        constexpr std::uint32_t one = 1 << 24, half = one / 2 + one / 100;  // what was cut off comes back
        for (int sample = 0; sample < samples; ++sample)
            *result++ = static_cast<std::uint8_t>((mean[sample] + half) / one);
    }
}

}  // namespace

void Resample(const PixelRows& page, const WritableRows& result) {
    if (result.width <= 0 || result.lines <= 0) return;
    const Shares columns(page.width, result.width), lines(page.lines, result.lines);
    const std::size_t bytes = static_cast<std::size_t>(page.width * page.bits / 8);
    const std::size_t read = bytes * static_cast<std::size_t>(page.lines / result.lines + 1);
    ForRowBands(result.lines, read, [&](int first, int end) {
        std::vector<std::uint16_t> sums(bytes);
        for (int y = first; y < end; ++y) {
            std::ranges::fill(sums, 0);
            for (int part = 0; part < lines.parts; ++part) {
                const std::uint16_t weight = lines.Weights(y)[part];
                if (weight > 0) AddRow(page.Row(lines.First(y) + part), weight, bytes, sums.data());
            }
            (page.bits == 24 ? Narrow<3> : Narrow<1>)(sums.data(), columns, result.width, result.Row(y));
        }
    });
}

// ---- Lines that come one after the other

Resampler::Resampler(int samples, Size from, Size to)
    : samples_(samples),
      width_(static_cast<int>(to.pixels)),
      lines_(static_cast<int>(to.lines)),
      columns_(static_cast<int>(from.pixels), width_),
      rows_(static_cast<int>(from.lines), lines_),
      sums_(from.pixels * static_cast<std::size_t>(samples)) {}

void Resampler::Add(const std::uint8_t* line, std::vector<std::uint8_t>& out) {
    // An old line may belong to several new ones.
    for (; made_ < lines_; ++made_) {
        const int part = line_ - rows_.First(made_);
        if (part >= 0 && part < rows_.parts) {
            const std::uint16_t weight = rows_.Weights(made_)[part];
            AddRow(line, weight, sums_.size(), sums_.data());
            weight_ += weight;
        }
        // 65535 is the least that a new line's weights add up to. Below it, the sums wait for the
        // next old line.
        if (weight_ < Shares::whole) break;
        const std::size_t size = out.size();
        // The address for Narrow is taken after this, since growing may move the buffer.
        out.resize(size + static_cast<std::size_t>(width_ * samples_));
        (samples_ == 3 ? Narrow<3> : Narrow<1>)(sums_.data(), columns_, width_, out.data() + size);
        std::ranges::fill(sums_, 0);
        weight_ = 0;
    }
    ++line_;
}
