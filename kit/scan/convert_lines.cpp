/*
 * Rewrites the lines of raw pages while their messages pass through. At the first data of a
 * window, ConvertLines::Take asks Begin how many bytes a line has before and after; an empty
 * Format lets the data through as they are. Otherwise TakeData cuts the data into whole lines,
 * however the messages divide them, and the derived class's Convert writes them into a buffer that
 * PassOutput sends on. Begin relies on what TakesTag has stored, so the tags that steer a
 * conversion must come before the data.
 */
#include <algorithm>
#include <cstring>

#include "imaging/row_loop.h"
#include "kit/scan/page_repair.h"

namespace {

constexpr std::size_t outputSize = 65536;

constexpr std::size_t BytesFor(std::size_t bits) {
    return (bits + 7) / 8;
}

// `count` bits, up to 16, from a bit position on.
unsigned BitsAt(const std::uint8_t* line, std::size_t position, std::size_t count) {
    // The highest bit of a byte comes first: 3 bits from position 6 in 0x03 0x80 give 7.
    unsigned value = 0;
    for (std::size_t bit = position; bit < position + count; ++bit)
        value = value << 1 | (line[bit / 8] >> (7 - bit % 8) & 1);
    return value;
}

// Sets bits but never clears one, so the callers zero the output first.
void AddBitsAt(std::uint8_t* line, std::size_t position, std::size_t count, unsigned value) {
    for (std::size_t bit = 0; bit < count; ++bit, ++position) {
        if (value >> (count - 1 - bit) & 1)
            line[position / 8] |= static_cast<std::uint8_t>(0x80 >> position % 8);
    }
}

// ---- Loops over whole lines, written for the vectoriser

ROW_LOOP void JoinColours(const std::uint8_t* red, const std::uint8_t* green, const std::uint8_t* blue,
                          std::uint8_t* __restrict output, std::size_t width) {
    for (std::size_t x = 0; x < width; ++x) {
        output[3 * x] = red[x];
        output[3 * x + 1] = green[x];
        output[3 * x + 2] = blue[x];
    }
}

// Mirrors write from the end of the line on, because reading backwards is slow.
ROW_LOOP void MirrorBytes(const std::uint8_t* input, std::uint8_t* __restrict end, std::size_t count) {
    for (std::size_t i = 0; i < count; ++i) *(end - 1 - i) = input[i];
}

// Five pixels at a time: the first of sixteen bytes is one too many, and the next block writes over it.
ROW_LOOP void MirrorColours(const std::uint8_t* input, std::uint8_t* __restrict end, std::size_t pixels) {
    using Block = std::uint8_t __attribute__((vector_size(16)));
    // Byte 0 of the result is the one too many; then come pixels 4, 3, 2, 1 and 0, each with its
    // three bytes in their old order.
    constexpr Block turned{0, 12, 13, 14, 9, 10, 11, 6, 7, 8, 3, 4, 5, 0, 1, 2};
    // A block reads and writes 16 bytes but advances by 15, so a sixth pixel must be there to stay
    // within the line. The last one to five pixels go singly and cover the spare byte of the last
    // block.
    for (Block block; pixels > 5; pixels -= 5, input += 15, end -= 15) {
        std::memcpy(&block, input, sizeof block);
        block = __builtin_shuffle(block, turned);
        std::memcpy(end - sizeof block, &block, sizeof block);
    }
    for (; pixels > 0; --pixels, input += 3) std::memcpy(end -= 3, input, 3);
}

// The other way round within each byte: two pixels of 4 bits, or eight of one.
ROW_LOOP void MirrorInBytes(std::uint8_t* bytes, std::size_t count, int pixelBits) {
    for (std::size_t i = 0; i < count; ++i)
        bytes[i] = static_cast<std::uint8_t>(bytes[i] << 4 | bytes[i] >> 4);
    if (pixelBits > 1) return;
    // Swaps pairs of bits, then neighbours: 0xB0 is 0x0B after the loop above, becomes 0x0E and
    // ends as 0x0D, with all eight bits reversed.
    for (std::size_t i = 0; i < count; ++i) {
        const int pairs = (bytes[i] & 0x33) << 2 | (bytes[i] >> 2 & 0x33);
        bytes[i] = static_cast<std::uint8_t>((pairs & 0x55) << 1 | (pairs >> 1 & 0x55));
    }
}

ROW_LOOP void KeepUpperHalves(const std::uint8_t* grey, std::uint8_t* __restrict output, std::size_t pairs) {
    for (std::size_t i = 0; i < pairs; ++i) {
        // 0xAB and 0xCD become 0xAC.
        output[i] = static_cast<std::uint8_t>((grey[2 * i] & 0xF0) | grey[2 * i + 1] >> 4);
    }
}

// The nearest of 6 levels a colour.
ROW_LOOP void FindPaletteEntries(const std::uint8_t* colours, std::uint8_t* __restrict output,
                                 std::size_t width) {
    for (std::size_t x = 0; x < width; ++x) {
        // Levels lie 51 apart, and adding 25 rounds to the nearest, so 128 gives 3. The colour
        // 255, 128, 0 becomes (5 * 6 + 3) * 6 + 0 = 198; the highest entry is 215.
        const int red = (colours[3 * x] + 25) / 51, green = (colours[3 * x + 1] + 25) / 51;
        output[x] = static_cast<std::uint8_t>((red * 6 + green) * 6 + (colours[3 * x + 2] + 25) / 51);
    }
}

}  // namespace

// ---- ConvertLines

void ConvertLines::Take(SDKMsgPtr message) {
    const SDKMsgTypeE type = message->GetType();
    if (type == SDK_MSG_DATA) {
        // Begin waits for the first data so that the tags sent since the window start count. Its
        // own tags then go out ahead of the data they describe.
        if (std::exchange(isFirst_, false)) format_ = page_.IsRaw() ? Begin(page_) : Format{};
        if (format_.input > 0) return TakeData(To<SDKMsgDataC>(*message).Data());
    } else if (const auto* const number = As<SDKMsgTagLongC>(*message)) {
        page_.Note(*message);
        if (TakesTag(number->tag, number->value)) return;
        // Lines already converted go first, so that the tag keeps its place behind them. An
        // unfinished line stays in partLine_.
        if (format_.input > 0) PassOutput();
    } else if (type == SDK_MSG_WINDOW_START || EndsScan(*message)) {
        // Output not yet sent is dropped here. After the end of a scan isFirst_ is false and
        // format_ empty, so data pass unchanged until a window starts.
        isFirst_ = type == SDK_MSG_WINDOW_START;
        format_ = {};
        partLine_.clear();
        output_.reset();
    } else if (type == SDK_MSG_WINDOW_DONE || type == SDK_MSG_ERROR) {
        EndPage();
    }
    Pass(std::move(message));
}

void ConvertLines::TakeData(std::span<const std::uint8_t> data) {
    // With lines of 100 bytes and 30 waiting, a message of 250 gives 70 to the waiting line, then
    // one whole line, and 80 bytes wait for the next message.
    if (!partLine_.empty()) {
        const std::size_t count = std::min(format_.input - partLine_.size(), data.size());
        partLine_.insert(partLine_.end(), data.begin(), data.begin() + static_cast<std::ptrdiff_t>(count));
        data = data.subspan(count);
        if (partLine_.size() < format_.input) return;
        ConvertLine(partLine_.data());
        partLine_.clear();
    }
    for (; data.size() >= format_.input; data = data.subspan(format_.input)) ConvertLine(data.data());
    partLine_.assign(data.begin(), data.end());
}

void ConvertLines::ConvertLine(const std::uint8_t* line) {
    // Of lines with 1000 bytes 65 fit into the buffer; the 66th sends it on first.
    if (output_ && used_ + format_.output > output_->Count()) PassOutput();
    if (!output_) {
        // A line longer than outputSize gets a buffer of its own length, so Convert has room for a
        // whole line in any case.
        output_ = std::make_unique<SDKMsgDataC>(std::max(outputSize, format_.output));
        used_ = 0;
    }
    Convert(line, output_->Data().data() + used_);
    used_ += format_.output;
}

void ConvertLines::PassOutput() {
    if (!output_) return;
    output_->Shorten(used_);
    Pass(std::move(output_));
}

void ConvertLines::EndPage() {
    if (!partLine_.empty()) {
        // A page that stops within a line still gets that line, filled up with zeros.
        partLine_.resize(format_.input);
        ConvertLine(partLine_.data());
        partLine_.clear();
    }
    PassOutput();
    // isFirst_ is false by now, so data that follow before the next window start pass unchanged.
    format_ = {};
}

// ---- PackLines

bool PackLines::TakesTag(int tag, LONG value) {
    if (tag != tag::LineAlignment) return false;
    // At least 1, as Begin divides by it.
    alignment_ = static_cast<std::size_t>(std::max(value, 1));
    return true;
}

ConvertLines::Format PackLines::Begin(const PageAttributes& page) {
    width_ = static_cast<std::size_t>(std::max(page.Width(), 0));
    bits_ = static_cast<std::size_t>(page.Bits());
    const bool isByLine = page[tag::PlanarConfiguration] == repair::linesOfColours;
    const std::size_t samples = isByLine ? 1 : static_cast<std::size_t>(page.Samples());
    const std::size_t line = BytesFor(samples * width_ * bits_);
    // Rounds up to a multiple: 126 bytes with an alignment of 4 make 128.
    const std::size_t padded = (line + alignment_ - 1) / alignment_ * alignment_;
    // Three padded lines, one for each colour, become one line of whole pixels, and the tag tells
    // the receiver so. A colourLine_ other than 0 makes Convert join them; otherwise it only cuts
    // off the padding.
    if (isByLine && page.Samples() == 3) {
        PassTag(tag::PlanarConfiguration, 1);
        colourLine_ = padded;
        outputLine_ = BytesFor(3 * width_ * bits_);
        return {3 * padded, outputLine_};
    }
    colourLine_ = 0;
    outputLine_ = line;
    return padded == line ? Format{} : Format{padded, line};
}

void PackLines::Convert(const std::uint8_t* input, std::uint8_t* output) {
    if (colourLine_ == 0) {
        std::memcpy(output, input, outputLine_);
        return;
    }
    const std::uint8_t* red = input;
    const std::uint8_t* green = red + colourLine_;
    const std::uint8_t* blue = green + colourLine_;
    if (bits_ == 8) return JoinColours(red, green, blue, output, width_);
    std::memset(output, 0, outputLine_);
    for (std::size_t x = 0; x < width_; ++x) {
        AddBitsAt(output, 3 * x * bits_, bits_, BitsAt(red, x * bits_, bits_));
        AddBitsAt(output, (3 * x + 1) * bits_, bits_, BitsAt(green, x * bits_, bits_));
        AddBitsAt(output, (3 * x + 2) * bits_, bits_, BitsAt(blue, x * bits_, bits_));
    }
}

// ---- MirrorLines

bool MirrorLines::TakesTag(int tag, LONG value) {
    if (tag == repair::Mirror)
        mirrors_ = value != 0;
    else if (tag == repair::OutputWidth)
        outputWidth_ = std::max(value, 0);
    else
        return false;
    return true;
}

ConvertLines::Format MirrorLines::Begin(const PageAttributes& page) {
    const LONG width = std::max(page.Width(), 0);
    const LONG newWidth = outputWidth_ > 0 ? outputWidth_ : width;
    // The width holds for one page, while mirrors_ stays until a tag changes it.
    outputWidth_ = 0;
    if (!mirrors_ && newWidth == width) return {};
    if (newWidth != width) PassTag(tag::ImageWidth, newWidth);
    pixelBits_ = static_cast<int>(page.Bits() * page.Samples());
    const auto bits = static_cast<std::size_t>(pixelBits_);
    format_ = {BytesFor(static_cast<std::size_t>(width) * bits),
               BytesFor(static_cast<std::size_t>(newWidth) * bits)};
    return format_;
}

void MirrorLines::Convert(const std::uint8_t* input, std::uint8_t* output) {
    const std::size_t kept = std::min(format_.input, format_.output);
    // Mirrored, the last pixel becomes the first, so a narrower line keeps the right end of the
    // input. With 24 bits and 100 pixels cut to 80, kept is 240 and rightPart begins at byte 60.
    // Without mirroring the left end is kept.
    const std::uint8_t* rightPart = input + format_.input - kept;
    if (!mirrors_) {
        std::memcpy(output, input, kept);
    } else if (pixelBits_ == 24) {
        MirrorColours(rightPart, output + kept, kept / 3);
    } else if (pixelBits_ == 12) {
        // Pixels of 12 bits don't all begin on a byte, so they move one at a time. Five pixels
        // take 8 bytes: 64 / 12 gives 5, and last is 4.
        const std::size_t last = format_.input * 8 / 12 - 1;
        std::memset(output, 0, kept);
        for (std::size_t x = 0; x < kept * 8 / 12; ++x)
            AddBitsAt(output, x * 12, 12, BitsAt(input, (last - x) * 12, 12));
    } else {
        MirrorBytes(rightPart, output + kept, kept);
        // The bytes are in reverse order by now, but smaller pixels within a byte still stand the
        // old way round.
        if (pixelBits_ <= 4) MirrorInBytes(output, kept, pixelBits_);
    }
    const int white = pixelBits_ == 24 ? 0xFF : 0;
    std::memset(output + kept, white, format_.output - kept);
}

// ---- GreyTo4Bits

bool GreyTo4Bits::TakesTag(int tag, LONG value) {
    if (tag != tag::FourBitGrey) return false;
    isWanted_ = value != 0;
    return true;
}

ConvertLines::Format GreyTo4Bits::Begin(const PageAttributes& page) {
    if (!isWanted_ || page.Samples() != 1 || page.Bits() != 8) return {};
    PassTag(tag::BitsPerSample, 4);
    width_ = static_cast<std::size_t>(std::max(page.Width(), 0));
    return {width_, (width_ + 1) / 2};
}

void GreyTo4Bits::Convert(const std::uint8_t* input, std::uint8_t* output) {
    KeepUpperHalves(input, output, width_ / 2);
    // With an odd width the last pixel has a byte to itself, which Begin counts through width_ +
    // 1, and sits in its upper half.
    if (width_ % 2) output[width_ / 2] = input[width_ - 1] & 0xF0;
}

// ---- ReduceColours

bool ReduceColours::TakesTag(int tag, LONG value) {
    if (tag != tag::ColorReduction) return false;
    isWanted_ = value > 1;
    return true;
}

ConvertLines::Format ReduceColours::Begin(const PageAttributes& page) {
    if (!isWanted_ || page.Samples() != 3) return {};
    bits_ = page.Bits();
    width_ = static_cast<std::size_t>(std::max(page.Width(), 0));
    const std::size_t input = BytesFor(3 * width_ * static_cast<std::size_t>(bits_));
    constexpr int palette = 3;
    PassTag(tag::SamplesPerPixel, 1);
    // One bit a colour makes only 8 entries, so two pixels share a byte. Other depths take a byte
    // for each pixel.
    PassTag(tag::BitsPerSample, bits_ == 1 ? 4 : 8);
    PassTag(tag::PhotometricInterpretation, palette);
    PassTag(tag::ColorMap, 0);
    return {input, bits_ == 1 ? (width_ + 1) / 2 : width_};
}

void ReduceColours::Convert(const std::uint8_t* input, std::uint8_t* output) {
    switch (bits_) {
        case 1:
            std::memset(output, 0, (width_ + 1) / 2);
            // The three bits become the lower ones of a 4-bit entry, with red highest: red and
            // blue together give 5.
            for (std::size_t x = 0; x < width_; ++x) AddBitsAt(output, 4 * x, 4, BitsAt(input, 3 * x, 3));
            break;
        case 2:  // 4 levels a colour: the bits are the entry
            for (std::size_t x = 0; x < width_; ++x)
                output[x] = static_cast<std::uint8_t>(BitsAt(input, 6 * x, 6));
            break;
        case 8: FindPaletteEntries(input, output, width_); break;
        default: {  // the nearest of 6 levels, as with 8 bits
            // Levels lie 3 apart here: 0 and 1 give 0, 2 to 4 give 1, and 15 gives 5.
            const auto level = [&](std::size_t sample) { return (BitsAt(input, 4 * sample, 4) + 1) / 3; };
            for (std::size_t x = 0; x < width_; ++x) {
                output[x] =
                    static_cast<std::uint8_t>((level(3 * x) * 6 + level(3 * x + 1)) * 6 + level(3 * x + 2));
            }
        }
    }
}
