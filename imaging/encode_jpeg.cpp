/*
 * Compresses a page row by row with libjpeg into a buffer that is reserved beforehand. Whatever
 * owns memory stands outside the work given to JpegErrors, because an error jumps out of it
 * without running destructors. Cleaning up therefore comes after it, on success and failure alike.
 */
#include "imaging/encode_jpeg.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <new>

#include "imaging/jpeg_errors.h"

// What is left over beyond whole multiples of 65536 blocks. A colour page of 4960 x 7016 dots has
// 310 * 439 = 136090 blocks of 16 x 16, so the interval is 136090 - 2 * 65536 = 5018.
unsigned RestartInterval(LONG width, LONG lines, int samples) {
    const int side = samples == 3 ? 2 * DCTSIZE : DCTSIZE;  // colours are halved both ways
    const std::int64_t blocks = std::int64_t{(width + side - 1) / side} * ((lines + side - 1) / side);
    return blocks > 0xFFFF ? static_cast<unsigned>(blocks % 0x10000) : 0;
}

std::vector<BYTE> EncodeJpeg(const PixelRows& page, int dotsPerInch, std::span<const BYTE> tables,
                             int quality) {
    constexpr int largest = 65500;
    // Tested before the codec starts, since any error from there ends in bad_alloc.
    if (page.width > largest || page.lines > largest) return {};
    JpegErrors errors;
    jpeg_compress_struct codec;
    codec.err = errors.Manager();
    // Hardly any picture is larger than its dots; the codec makes a larger buffer then, which counts once it succeeds.
    unsigned long size = static_cast<unsigned long>(page.width) * page.bits / 8 * page.lines + 4096;
    const auto room = std::make_unique_for_overwrite<BYTE[]>(size);
    unsigned char* buffer = room.get();
    const bool isSound = errors.Succeeds([&] {
        jpeg_create_compress(&codec);
        jpeg_mem_dest(&codec, &buffer, &size);
        codec.image_width = static_cast<JDIMENSION>(page.width);
        codec.image_height = static_cast<JDIMENSION>(page.lines);
        codec.input_components = page.bits / 8;
        codec.in_color_space = page.bits == 24 ? JCS_RGB : JCS_GRAYSCALE;
        jpeg_set_defaults(&codec);
        jpeg_set_quality(&codec, quality, TRUE);
        // Comes after jpeg_set_quality(), whose tables these replace. A scale of 100 keeps the
        // divisors as given, and TRUE limits them to 255.
        for (std::size_t table = 0; table < 2 && tables.size() == 2 * DCTSIZE2; ++table) {
            unsigned divisors[DCTSIZE2];
            std::copy_n(tables.begin() + static_cast<std::ptrdiff_t>(table * DCTSIZE2), DCTSIZE2, divisors);
            jpeg_add_quant_table(&codec, static_cast<int>(table), divisors, 100, TRUE);
        }
        codec.density_unit = 1;
        codec.X_density = codec.Y_density = static_cast<UINT16>(dotsPerInch);
        // Has to follow jpeg_set_defaults(), which sets the interval back to 0.
        codec.restart_interval = RestartInterval(page.width, page.lines, page.bits / 8);
        jpeg_start_compress(&codec, TRUE);
        for (int y = 0; y < page.lines; ++y) {
            JSAMPROW row = const_cast<JSAMPROW>(page.Row(y));
            jpeg_write_scanlines(&codec, &row, 1);
        }
        jpeg_finish_compress(&codec);
    });
    jpeg_destroy_compress(&codec);
    std::vector<BYTE> jpeg;
    if (isSound) jpeg.assign(buffer, buffer + size);
    // When the room was too small, `buffer` points to memory that libjpeg took with malloc(),
    // which is the caller's to free; otherwise `room` frees it.
    if (buffer != room.get()) std::free(buffer);
    if (!isSound) throw std::bad_alloc();  // all else was right
    return jpeg;
}
