/*
 * Reads a page's tags and bytes into one of a few plain layouts, and gives engines row access,
 * cropping, clearing and grey levels on top of it. The bytes are either a view of the runtime's
 * memory or a buffer shared between copies; a write goes through EditRow, which first makes a
 * private buffer where needed. Pages of 4 bits are widened to 8 on the way in and packed again for
 * delivery.
 */
#include "makers/processing/pixels.h"

#include <algorithm>
#include <functional>

#include "imaging/bits.h"
#include "imaging/fax_coder.h"
#include "runtime/lw1.h"

Pixels Pixels::Of(HANDLE page) {
    enum { WhiteIsZero = 0, LastBitFirst = 2 };
    const auto get = [&](int tag) {
        // Stays 0 if the call writes nothing, so a page without a width is turned down below.
        LONG value = 0;
        LW1_GetPageTag(page, tag, &value);
        return value;
    };
    const BYTE* data = nullptr;
    std::size_t size = 0;
    Pixels pixels;
    pixels.width_ = get(tag::ImageWidth);
    pixels.pixelBits_ = get(tag::SamplesPerPixel) * get(tag::BitsPerSample);
    pixels.zeroIsWhite_ = get(tag::PhotometricInterpretation) == WhiteIsZero;
    const auto resolution = static_cast<DWORD>(get(tag::XResolution));  // over its denominator
    // The low word is divided by the high one: 600 over 2 gives 300. A zero denominator or a
    // result below 1 leaves the default of 200.
    if (HIWORD(resolution) && LOWORD(resolution) >= HIWORD(resolution))
        pixels.dotsPerInch_ = LOWORD(resolution) / HIWORD(resolution);
    const int compression = get(tag::Compression), fillOrder = get(tag::FillOrder);
    const bool isKnown =
        pixels.IsBitonal() || pixels.IsColor() ||
        ((pixels.pixelBits_ == 8 || pixels.pixelBits_ == 4) && get(tag::PhotometricInterpretation) <= 1);
    if (!isKnown || pixels.width_ <= 0 || LW1_GetPageData(page, &data, &size) < 0 || size == 0) return {};

    // Rows end on whole bytes: 1001 pixels of one bit take 126.
    pixels.rowBytes_ = (static_cast<std::size_t>(pixels.width_) * pixels.pixelBits_ + 7) / 8;
    if (compression == compression::Group4 && pixels.IsBitonal()) {
        pixels.Own(DecodeGroup4({data, size}, pixels.width_, get(tag::ImageLength), fillOrder));
    } else if (compression > compression::None) {
        return {};
    } else if (fillOrder == LastBitFirst && pixels.IsBitonal()) {
        // Mirrored in a copy, because the runtime's own bytes must stay as they are.
        std::vector<BYTE> mirrored(data, data + size);
        for (BYTE& eight : mirrored) MirrorPixels(&eight, 8, 1);
        pixels.Own(std::move(mirrored));
    } else {
        // Only a view: the runtime's page has to stay in memory for as long as these pixels refer
        // to it.
        pixels.data_ = {data, size};
    }
    // Counted from the bytes that are there, not from the length tag; an incomplete last row is
    // dropped. With 126 bytes a row, 1000 bytes make 7 rows.
    pixels.rows_ = static_cast<int>(pixels.data_.size() / pixels.rowBytes_);
    if (pixels.pixelBits_ == 4) pixels.Expand();
    return pixels.rows_ > 0 ? std::move(pixels) : Pixels();
}

void Pixels::Expand() {
    const auto width = static_cast<std::size_t>(width_);
    std::vector<BYTE> levels(width * rows_);
    for (int y = 0; y < rows_; ++y) {
        const BYTE* pairs = Row(y);
        BYTE* const row = levels.data() + y * width;
        // The left pixel of a pair is in the high half. Multiplying by 0x11 spreads 0 to 15 evenly
        // over 0 to 255, so 0x0A becomes 0xAA.
        for (std::size_t x = 0; x < width; ++x)
            row[x] = static_cast<BYTE>((x % 2 ? pairs[x / 2] & 0x0F : pairs[x / 2] >> 4) * 0x11);
    }
    // Layout fields change only now, since Row needed the packed layout in the loop.
    Own(std::move(levels));
    rowBytes_ = width;
    pixelBits_ = 8;
    cameIn4Bits_ = true;
}

// Keeps the high half of each level, so 0xAA and an edited 0xA7 both give 0x0A. With an odd width
// the last low half stays 0.
std::vector<BYTE> Pixels::In4Bits() const {
    if (!cameIn4Bits_) return {};
    const auto width = static_cast<std::size_t>(width_), rowBytes = (width + 1) / 2;
    std::vector<BYTE> pairs(rowBytes * rows_);
    for (int y = 0; y < rows_; ++y)
        for (std::size_t x = 0; x < width; ++x)
            pairs[y * rowBytes + x / 2] |= static_cast<BYTE>(x % 2 ? Row(y)[x] >> 4 : Row(y)[x] & 0xF0);
    return pairs;
}

Pixels::Pixels(const Pixels& like, BYTE fill) : Pixels(like) {
    // The delegated copy shares its bytes with `like`; a fresh buffer separates them.
    Own(std::vector<BYTE>(rows_ * rowBytes_, fill));
}

// The right and bottom edges are exclusive, and the area must lie within the page. Copying goes by
// bits, so a bitonal part may start in the middle of a byte.
Pixels Pixels::Part(const RECT& area) const {
    Pixels part = *this;
    part.width_ = area.right - area.left;
    part.rows_ = area.bottom - area.top;
    part.rowBytes_ = (static_cast<std::size_t>(part.width_) * pixelBits_ + 7) / 8;
    part.Own(std::vector<BYTE>(part.rows_ * part.rowBytes_));
    for (int y = 0; y < part.rows_; ++y)
        CopyBits(Row(area.top + y), area.left * pixelBits_, part.EditRow(y), 0, part.width_ * pixelBits_);
    return part;
}

void Pixels::Own(std::vector<BYTE> data) {
    own_ = std::make_shared<std::vector<BYTE>>(std::move(data));
    data_ = *own_;
}

BYTE* Pixels::EditRow(int y) {
    // A count of 0 means the runtime's memory and above 1 a shared buffer; either is copied before
    // writing. Pointers taken from Row before this call may then show the old bytes.
    if (own_.use_count() != 1) Own({data_.begin(), data_.end()});
    return own_->data() + y * rowBytes_;
}

void Pixels::Clear(int y, int begin, int end) {
    if (begin >= end) return;
    BYTE* row = EditRow(y);
    if (IsBitonal())
        FillPixels(row, begin, end, !zeroIsWhite_);
    else
        std::fill(row + begin * pixelBits_ / 8, row + end * pixelBits_ / 8, White());
}

void Pixels::GetLevels(int y, BYTE* levels) const {
    const BYTE* row = Row(y);
    if (IsColor()) {
        // Green, in the middle, counts twice: 0, 255, 0 gives 510 / 4 = 127.
        for (int x = 0; x < width_; ++x)
            levels[x] = static_cast<BYTE>((row[3 * x] + 2 * row[3 * x + 1] + row[3 * x + 2]) / 4);
    } else if (IsBitonal()) {
        UnpackPixels(row, width_, levels);
    } else {
        std::copy_n(row, width_, levels);
    }
    // Up to here the levels follow the page's own sense; where 0 is white they are inverted, so
    // that 0 is black for callers.
    if (zeroIsWhite_) std::transform(levels, levels + width_, levels, std::bit_not{});
}

bool Pixels::IsMostlyDark() const {
    // A sample in each 16th row and column is enough: 1600 by 1600 pixels give 10000, and more
    // than 5000 must be dark.
    constexpr int step = 16;
    std::vector<BYTE> levels(width_);
    int dark = 0, all = 0;
    for (int y = 0; y < rows_; y += step) {
        GetLevels(y, levels.data());
        for (int x = 0; x < width_; x += step, ++all) dark += levels[x] < 128;
    }
    return 2 * dark > all;
}

std::vector<BYTE> Pixels::GetLevels() const {
    std::vector<BYTE> levels(static_cast<std::size_t>(width_) * rows_);
    for (int y = 0; y < rows_; ++y) GetLevels(y, levels.data() + static_cast<std::size_t>(y) * width_);
    return levels;
}
