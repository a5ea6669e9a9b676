#include "imaging/resampler.h"

#include <algorithm>

#include "imaging/row_bands.h"
#include "imaging/row_loop.h"

// ---- Whole pages

namespace {

// Which old lines, or dots of a line, make a new one, and how much each counts. All have the same number of parts, so that
// loops have no conditions; some count nothing.
class Shares {
  public:
    static constexpr int bits = 8;

    Shares(int from, int to) : parts((from + to - 1) / to + 1) {
        parts = std::min(parts, from);
        for (int index = 0; index < to; ++index) Add(index, from, to);
    }

    int First(int index) const { return first_[static_cast<std::size_t>(index)]; }
    const std::uint16_t* Weights(int index) const {
        return weights_.data() + static_cast<std::size_t>(index * parts);
    }

    int parts;

  private:
    // In units in which an old one is `to` long and a new one `from`.
    void Add(int index, int from, int to) {
        const std::int64_t begin = std::int64_t{index} * from, end = begin + from;
        const int first = std::min(static_cast<int>(begin / to), from - parts);
        int left = 1 << bits;
        for (int part = 0; part < parts; ++part) {
            const std::int64_t old = std::int64_t{first + part} * to;
            const std::int64_t covered =
                std::max<std::int64_t>(std::min(end, old + to) - std::max(begin, old), 0);
            const bool isLast = old + to >= end;
            const int weight = isLast ? left : static_cast<int>((covered << bits) / from);
            weights_.push_back(static_cast<std::uint16_t>(weight));
            left -= weight;
        }
        first_.push_back(first);
    }

    std::vector<int> first_;
    std::vector<std::uint16_t> weights_;
};

ROW_LOOP void AddRow(const std::uint8_t* row, std::uint16_t weight, std::size_t bytes, std::uint16_t* sums) {
    for (std::size_t i = 0; i < bytes; ++i) sums[i] = static_cast<std::uint16_t>(sums[i] + row[i] * weight);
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
        constexpr std::uint32_t half = 1 << (2 * Shares::bits - 1);
        for (int sample = 0; sample < samples; ++sample)
            *result++ = static_cast<std::uint8_t>((mean[sample] + half) >> 2 * Shares::bits);
    }
}

}  // namespace

void Resample(const PixelRows& page, const ByteRows& result) {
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

// In units in which an old dot is `to` long and a new one `from`.
Resampler::Cover Resampler::CoverOf(std::size_t index, std::size_t from, std::size_t to) {
    const std::size_t begin = index * from, end = begin + from;
    Cover cover{.first = begin / to, .weights = {}};
    std::uint32_t left = whole;
    for (std::size_t dot = cover.first; dot * to < end; ++dot) {
        const std::size_t covered = std::min(end, (dot + 1) * to) - std::max(begin, dot * to);
        const bool isLast = (dot + 1) * to >= end;
        const auto weight = isLast ? left : static_cast<std::uint32_t>(covered * whole / from);
        cover.weights.push_back(weight);
        left -= weight;
    }
    return cover;
}

Resampler::Resampler(int samples, Size from, Size to)
    : samples_(static_cast<std::size_t>(samples)), from_(from), to_(to) {
    for (std::size_t x = 0; x < to.pixels; ++x) columns_.push_back(CoverOf(x, from.pixels, to.pixels));
    narrow_.resize(to.pixels * samples_);
    sums_.resize(narrow_.size());
}

void Resampler::Add(const std::uint8_t* line, std::vector<std::uint8_t>& out) {
    for (std::size_t x = 0; x < to_.pixels; ++x) {
        const Cover& cover = columns_[x];
        for (std::size_t sample = 0; sample < samples_; ++sample) {
            const std::uint8_t* dot = line + cover.first * samples_ + sample;
            std::uint32_t sum = 0;
            for (const std::uint32_t weight : cover.weights) {
                sum += *dot * weight;
                dot += samples_;
            }
            narrow_[x * samples_ + sample] = sum;
        }
    }
    // An old line may belong to several new ones.
    while (made_ < to_.lines) {
        const Cover cover = CoverOf(made_, from_.lines, to_.lines);
        const std::size_t last = cover.first + cover.weights.size() - 1;
        if (line_ >= cover.first && line_ <= last) {
            const std::uint64_t weight = cover.weights[line_ - cover.first];
            for (std::size_t i = 0; i < sums_.size(); ++i) sums_[i] += narrow_[i] * weight;
        }
        if (line_ < last) break;
        constexpr std::uint64_t full = std::uint64_t{whole} * whole;
        for (std::uint64_t& sum : sums_) {
            out.push_back(static_cast<std::uint8_t>((sum + full / 2) / full));
            sum = 0;
        }
        ++made_;
    }
    ++line_;
}
