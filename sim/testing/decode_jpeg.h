// A page that a scanner or a driver has compressed, as any viewer shows it. Faults in the data fail the test.
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <vector>

#include "imaging/jpeg_errors.h"

// The rows follow each other without padding: width times 1 byte in grey, times 3 in RGB.
struct DecodedJpeg {
    int width = 0, lines = 0, dotsPerInch = 0;
    std::vector<std::uint8_t> pixels;
};

inline DecodedJpeg DecodeJpeg(const std::vector<std::uint8_t>& data) {
    JpegErrors errors;
    jpeg_decompress_struct codec;
    // Set before jpeg_create_decompress, which can already report errors through it.
    codec.err = errors.Manager();
    DecodedJpeg picture;
    std::vector<std::uint8_t> row;
    const bool isWhole = errors.Succeeds([&] {
        jpeg_create_decompress(&codec);
        jpeg_mem_src(&codec, data.data(), data.size());
        jpeg_read_header(&codec, TRUE);
        jpeg_start_decompress(&codec);
        // Width and components of the output are settled once jpeg_start_decompress has run, not
        // before.
        row.resize(codec.output_width * static_cast<std::size_t>(codec.output_components));
        while (codec.output_scanline < codec.output_height) {
            JSAMPROW line = row.data();
            // Moves output_scanline on, which ends the loop.
            jpeg_read_scanlines(&codec, &line, 1);
            picture.pixels.insert(picture.pixels.end(), row.begin(), row.end());
        }
    });
    // Doesn't leave the function: the codec is still destroyed, and the caller gets what was
    // decoded so far.
    EXPECT_TRUE(isWhole && !errors.IsDataMissing());
    picture.width = static_cast<int>(codec.output_width);
    picture.lines = static_cast<int>(codec.output_height);
    picture.dotsPerInch = codec.X_density;
    jpeg_destroy_decompress(&codec);
    return picture;
}
