/*
 * Makes a page's lines out of scanned ones in which green and blue lie some lines behind red.
 * Begin sets up the counts, Add and AddWhite bring in raw lines and make what can be made, and
 * Take hands the result out in pieces of any size. Resampling and the step to single bits come in
 * between where the plan asks for them.
 */
#include "engines/common/page_assembler.h"

#include <algorithm>

#include "imaging/halftone.h"

void PageAssembler::Begin(const PagePlan& plan) {
    plan_ = plan;
    const LineFormat& format = plan_.format;
    if (plan_.wantedPixels == 0) plan_.wantedPixels = format.pixels;
    if (plan_.wantedLines == 0) plan_.wantedLines = plan_.lines;
    linesToCome_ = plan_.lines + plan_.blueBehind + plan_.extraLines;
    linesToMake_ = plan_.lines;
    left_ = Line() * plan_.wantedLines;
    scanned_.clear();
    ready_.clear();
    taken_ = 0;
    bitLine_ = 0;
    line_.resize(format.Bytes());
    resampler_.reset();
    // A threshold needs the resampler even at equal size, since AddBits is fed from its output
    // alone.
    if (plan_.threshold || plan_.wantedPixels != format.pixels || plan_.wantedLines != plan_.lines)
        resampler_.emplace(format.bits / 8, Resampler::Size{format.pixels, plan_.lines},
                           Resampler::Size{plan_.wantedPixels, plan_.wantedLines});
}

std::size_t PageAssembler::Line() const {
    const auto bits = static_cast<std::size_t>(plan_.threshold ? 1 : plan_.format.bits);
    return (plan_.wantedPixels * bits + 7) / 8;
}

void PageAssembler::Add(std::span<const std::uint8_t> lines) {
    scanned_.insert(scanned_.end(), lines.begin(), lines.end());
    // Counts the whole lines of this call, so a line split over two calls isn't counted.
    linesToCome_ -= std::min(linesToCome_, lines.size() / ScannedLine());
    MakeLines();
}

void PageAssembler::AddWhite(std::size_t size) {
    if (size == 0) return;
    const std::uint8_t white = plan_.format.bits == 1 && !plan_.isInverted ? 0x00 : 0xFF;
    // Lines that still wait for their green or blue turn white too, or the seam would mix colours
    // of the sheet with white.
    std::ranges::fill(scanned_, white);
    Add(std::vector(size, white));
}

void PageAssembler::MakeLines() {
    const std::size_t scanned = ScannedLine(), there = scanned_.size() / scanned;
    // A line needs its blue: with 20 lines there and blueBehind 8, 12 can be made. The other 8
    // stay in scanned_ for the next call.
    const std::size_t lines = there > plan_.blueBehind ? std::min(there - plan_.blueBehind, linesToMake_) : 0;
    ready_.erase(ready_.begin(), ready_.begin() + static_cast<std::ptrdiff_t>(taken_));
    taken_ = 0;
    std::size_t place = ready_.size();
    if (!resampler_) ready_.resize(place + lines * line_.size());
    for (std::size_t i = 0; i < lines; ++i) {
        const std::uint8_t* const red = scanned_.data() + i * scanned;
        std::uint8_t* const line = resampler_ ? line_.data() : ready_.data() + place;
        MakeLine(plan_.format, {red, red + plan_.greenBehind * scanned, red + plan_.blueBehind * scanned},
                 plan_.isInverted, line);
        if (!resampler_) {
            place += line_.size();
            continue;
        }
        std::vector<std::uint8_t> smaller;
        resampler_->Add(line, smaller);
        plan_.threshold ? AddBits(smaller)
                        : void(ready_.insert(ready_.end(), smaller.begin(), smaller.end()));
    }
    scanned_.erase(scanned_.begin(), scanned_.begin() + static_cast<std::ptrdiff_t>(lines * scanned));
    linesToMake_ -= lines;
}

// Of whole lines.
void PageAssembler::AddBits(std::span<const std::uint8_t> grey) {
    for (std::size_t begin = 0; begin < grey.size(); begin += plan_.wantedPixels) {
        const std::size_t place = ready_.size();
        ready_.resize(place + Line());
        // New bytes are zero, and dark pixels set their bit from the left: x = 10 sets 0x20 in
        // byte 1.
        for (std::size_t x = 0; x < plan_.wantedPixels; ++x)
            if (grey[begin + x] < (plan_.halftone
                                       ? HalftoneLimit(plan_.halftone, static_cast<int>(x), bitLine_)
                                       : plan_.threshold))
                ready_[place + x / 8] |= static_cast<std::uint8_t>(0x80 >> x % 8);
        // Runs on over calls, so the halftone pattern has no break between batches.
        ++bitLine_;
    }
}

std::size_t PageAssembler::Take(std::span<std::uint8_t> buffer) {
    // left_ ends the page at its wanted size, even if more is ready. 0 may also mean that nothing
    // is ready yet.
    const std::size_t size = std::min({buffer.size(), ready_.size() - taken_, left_});
    std::copy_n(ready_.begin() + static_cast<std::ptrdiff_t>(taken_), size, buffer.begin());
    taken_ += size;
    left_ -= size;
    return size;
}
