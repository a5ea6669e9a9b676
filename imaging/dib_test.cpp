/*
 * Packs small bitmaps of two lines with PackDib(), compares the rows with bytes worked out by hand
 * and reads them back through ReadDib(), with and without the file header. A second test reads a
 * header of 12 bytes, then spoils a good bitmap one byte at a time, and ReadDib() must refuse each
 * of these.
 */
#include "imaging/dib.h"

#include <gtest/gtest.h>

namespace {

using Bytes = std::vector<std::uint8_t>;

TEST(Dib, GoesToMemoryAndFilesAndBack) {
    const struct {
        int bits, width;
        Bytes pixels;  // two lines
        // Where the rows begin: 40 bytes of header and 4 for each colour, so 40 + 2 * 4 = 48 with
        // 1 bit a pixel.
        std::size_t start;
        Bytes packed;
    } cases[] = {{1, 10, {0xAA, 0x80, 0x55, 0x40}, 48, {0x55, 0x40, 0, 0, 0xAA, 0x80, 0, 0}},
                 {8, 2, {1, 2, 3, 4}, 40 + 1024, {3, 4, 0, 0, 1, 2, 0, 0}},
                 {24, 1, {1, 2, 3, 4, 5, 6}, 40, {6, 5, 4, 0, 3, 2, 1, 0}}};
    for (const auto& row : cases) {
        const std::size_t rowBytes = row.pixels.size() / 2;
        const PixelRows rows{row.pixels.data(), rowBytes, row.width, 2, row.bits};
        const Bytes packed = PackDib(rows, 300, false);
        EXPECT_EQ(Bytes(packed.begin() + static_cast<long>(row.start), packed.end()), row.packed) << row.bits;

        const Bytes file = PackDib(rows, 300, true);
        for (const Bytes* bytes : {&packed, &file}) {
            const auto dib = ReadDib(*bytes);
            ASSERT_TRUE(dib) << row.bits;
            EXPECT_EQ(dib->dotsPerInch, 300);
            for (int y = 0; y < 2; ++y)
                EXPECT_TRUE(std::equal(rows.Row(y), rows.Row(y) + rowBytes, dib->Rows().Row(y))) << row.bits;
        }
        // Cut off anywhere, it's no bitmap.
        for (std::size_t length = 0; length < file.size(); ++length)
            EXPECT_FALSE(ReadDib(std::span(file).first(length))) << length;
    }
}

TEST(Dib, ReadsShortHeadersAndRefusesWhatCannotBe) {
    // Width, lines, planes and bits take 2 bytes each here, and a colour takes 3, blue first, so
    // the second one's red is 60.
    const Bytes old = {12, 0, 0, 0, 1, 0, 1, 0, 1, 0, 1, 0, 10, 20, 30, 40, 50, 60, 0x80, 0, 0, 0};
    const auto dib = ReadDib(old);
    ASSERT_TRUE(dib);
    EXPECT_EQ(dib->colours[1].rgbRed, 60);
    EXPECT_EQ(dib->pixels[0], 0x80);

    constexpr std::uint8_t pixel[3] = {};
    const Bytes good = PackDib({pixel, 3, 1, 1, 24}, 0, false);
    // Byte 7 is the highest of the width (negative, then huge), 11 and 8 belong to the lines, 14
    // to the bits, 16 to the compression and 0 to the header's size.
    for (const auto& [place, value] :
         {std::pair(7, 0x80), {7, 0x7F}, {11, 0x7F}, {8, 0}, {14, 7}, {16, 1}, {0, 41}}) {
        Bytes bad = good;
        bad[static_cast<std::size_t>(place)] = static_cast<std::uint8_t>(value);
        EXPECT_FALSE(ReadDib(bad)) << place;
    }
}

}  // namespace
