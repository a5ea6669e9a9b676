// A bitmap with the image record that the page filters take.
#pragma once

#include <cstring>
#include <string>
#include <vector>

#include "imaging/mink.h"

// Owns one block of bytes, laid out as a 40-byte header, a palette for depths up to 8 bits and the
// padded rows, and a record whose pOrgImg points at that block. The constructor fills the record
// first, because the sizes of palette and rows are worked out from it. At, Set and Picture reach
// the pixels through Row, which works out its offset from the record on every call, so a change of
// width or depth in the record moves the place where rows are looked for.
class Bitmap {
  public:
    // `rows` as they are stored, padded to 32 bits; without any all are 0.
    Bitmap(int width, int height, int bits, int dpi = 200, const std::vector<BYTE>& rows = {}) {
        record.dwWidth = static_cast<DWORD>(width);
        record.dwHeight = static_cast<DWORD>(height);
        record.bitsPixel = static_cast<BYTE>(bits);
        record.imgDpiX = record.imgDpiY = static_cast<DWORD>(dpi);
        bytes_.resize(HeaderBytes() + RowBytes() * record.dwHeight);
        // The fourth number holds two 16-bit fields, 1 below and the depth above: 24 bits give
        // 0x180001.
        const LONG header[] = {40, width, height, 1 | bits << 16};
        std::memcpy(bytes_.data(), header, sizeof(header));
        std::copy(rows.begin(), rows.end(), bytes_.begin() + static_cast<std::ptrdiff_t>(HeaderBytes()));
        record.pOrgImg = bytes_.data();
    }
    // A moved vector keeps its buffer, so pOrgImg stays right. Declaring this also rules out
    // copies, whose pOrgImg would point into the other bitmap.
    Bitmap(Bitmap&&) = default;

    std::size_t HeaderBytes() const {
        return 40 + (record.bitsPixel <= 8 ? std::size_t{4} << record.bitsPixel : 0);
    }
    // 10 pixels of 24 bits are 240 bits, which round up to 8 words or 32 bytes.
    std::size_t RowBytes() const { return (std::size_t{record.dwWidth} * record.bitsPixel + 31) / 32 * 4; }
    BYTE* Row(int y) { return bytes_.data() + HeaderBytes() + RowBytes() * static_cast<std::size_t>(y); }

    // The value of a pixel; of 24 bits the first byte.
    int At(int x, int y) {
        if (record.bitsPixel == 24) return Row(y)[3 * x];
        const int bit = x * record.bitsPixel;
        // The leftmost pixel has the highest bits: at 4 bits, x = 3 starts at bit 12 and so is the
        // low half of byte 1.
        return Row(y)[bit / 8] >> (8 - record.bitsPixel - bit % 8) & ((1 << record.bitsPixel) - 1);
    }
    void Set(int x, int y, int value) {
        if (record.bitsPixel == 24) {
            std::memset(Row(y) + 3 * x, value, 3);
            return;
        }
        const int bit = x * record.bitsPixel, shift = 8 - record.bitsPixel - bit % 8;
        BYTE& byte = Row(y)[bit / 8];
        // `value` isn't masked, so it must fit the depth.
        byte = static_cast<BYTE>((byte & ~(((1 << record.bitsPixel) - 1) << shift)) | value << shift);
    }

    // Its rows as text, '#' for 1.
    std::vector<std::string> Picture() {
        std::vector<std::string> rows(record.dwHeight);
        for (int y = 0; y < static_cast<int>(record.dwHeight); y++) {
            for (int x = 0; x < static_cast<int>(record.dwWidth); x++)
                rows[static_cast<std::size_t>(y)] += At(x, y) ? '#' : '.';
        }
        return rows;
    }
    // Needs at least one row, and all as long as the first.
    static Bitmap Draw(const std::vector<std::string>& rows) {
        Bitmap bitmap(static_cast<int>(rows[0].size()), static_cast<int>(rows.size()), 1);
        for (int y = 0; y < static_cast<int>(rows.size()); y++) {
            for (int x = 0; x < static_cast<int>(rows[0].size()); x++) {
                bitmap.Set(x, y, rows[static_cast<std::size_t>(y)][static_cast<std::size_t>(x)] == '#');
            }
        }
        return bitmap;
    }

    ZELK_IMG_INF record;

  private:
    std::vector<BYTE> bytes_;
};
