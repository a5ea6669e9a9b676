#include "imaging/resampler.h"

#include <algorithm>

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
