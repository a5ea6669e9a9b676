// What is coded comes out of libtiff's decoder as it went in.
#include "imaging/fax_coder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "imaging/bits.h"

namespace {

constexpr int firstHighest = 1;  // the order of pixels in a byte

// Rows of `width` pixels: each run length that has a code of its own, in both colours and at all places, above a row that is
// the same but for a few pixels.
std::vector<BYTE> DrawRuns(int width, std::size_t rowBytes) {
    std::mt19937 random(1);
    std::vector<BYTE> rows;
    for (int length = 1; length <= width; length += length < 130 ? 1 : 61) {
        std::vector<BYTE> row(rowBytes);
        for (int from = static_cast<int>(random() % 70); from < width; from += 2 * length)
            FillPixels(row.data(), from, std::min(from + length, width), true);
        rows.insert(rows.end(), row.begin(), row.end());
        for (int i = 0; i < 4; ++i) {
            const int from = static_cast<int>(random() & 0xFFF);
            if (from + 9 < width) FillPixels(row.data(), from, from + static_cast<int>(random() % 9), i % 2);
        }
        rows.insert(rows.end(), row.begin(), row.end());
    }
    return rows;
}

TEST(FaxCoder, LosesNothing) {
    for (const int width : {1, 7, 64, 65, 1700, 5201}) {
        const std::size_t rowBytes = static_cast<std::size_t>(width + 7) / 8;
        const std::vector<BYTE> rows = DrawRuns(width, rowBytes);
        FaxCoder coder(width);
        std::vector<BYTE> coded;
        for (std::size_t at = 0; at < rows.size(); at += rowBytes) {
            coder.Add(std::span(rows).subspan(at, rowBytes));
            coded.insert(coded.end(), coder.Coded().begin(), coder.Coded().end());
            coder.Coded().clear();
        }
        coder.Finish();
        coded.insert(coded.end(), coder.Coded().begin(), coder.Coded().end());
        EXPECT_EQ(coder.Rows() * rowBytes, rows.size());
        EXPECT_TRUE(DecodeGroup4(coded, width, coder.Rows(), firstHighest) == rows) << width;

        testing::internal::CaptureStderr();
        DecodeGroup4(coded, width, 2 * coder.Rows(), firstHighest);  // the paper has ended before
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    }
}

}  // namespace
