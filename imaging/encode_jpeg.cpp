// Bands of the page are coded side by side. Restart markers between them make one picture of it: behind each of them a
// decoder begins anew.
#include "imaging/encode_jpeg.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <new>
#include <thread>

#include "imaging/jpeg_errors.h"
#include "imaging/jpeg_headers.h"
#include "platform/system/share_work.h"

namespace {

struct Band {
    std::vector<BYTE> coded;
    bool isSound = false;
};

struct Coding {
    const PixelRows& page;
    int dotsPerInch;
    std::span<const BYTE> tables;
    int quality;      // without them
    unsigned blocks;  // in a band
};

void Encode(const Coding& coding, int first, int lines, Band& band) {
    JpegErrors errors;
    jpeg_compress_struct codec;
    codec.err = errors.Manager();
    // Hardly any picture is larger than its dots; the codec makes a larger buffer then, which counts once it succeeds.
    unsigned long size = static_cast<unsigned long>(coding.page.width) * coding.page.bits / 8 * lines + 4096;
    const auto room = std::make_unique_for_overwrite<BYTE[]>(size);
    unsigned char* buffer = room.get();
    band.isSound = errors.Succeeds([&] {
        const PixelRows& page = coding.page;
        jpeg_create_compress(&codec);
        jpeg_mem_dest(&codec, &buffer, &size);
        codec.image_width = static_cast<JDIMENSION>(page.width);
        codec.image_height = static_cast<JDIMENSION>(lines);
        codec.input_components = page.bits / 8;
        codec.in_color_space = page.bits == 24 ? JCS_RGB : JCS_GRAYSCALE;
        jpeg_set_defaults(&codec);
        jpeg_set_quality(&codec, coding.quality, TRUE);
        for (std::size_t table = 0; table < 2 && coding.tables.size() == 2 * DCTSIZE2; ++table) {
            unsigned divisors[DCTSIZE2];
            std::copy_n(coding.tables.begin() + static_cast<std::ptrdiff_t>(table * DCTSIZE2), DCTSIZE2,
                        divisors);
            jpeg_add_quant_table(&codec, static_cast<int>(table), divisors, 100, TRUE);
        }
        codec.density_unit = 1;
        codec.X_density = codec.Y_density = static_cast<UINT16>(coding.dotsPerInch);
        codec.restart_interval = coding.blocks;
        jpeg_start_compress(&codec, TRUE);
        for (int y = first; y < first + lines; ++y) {
            JSAMPROW row = const_cast<JSAMPROW>(page.Row(y));
            jpeg_write_scanlines(&codec, &row, 1);
        }
        jpeg_finish_compress(&codec);
    });
    jpeg_destroy_compress(&codec);
    if (band.isSound) band.coded.assign(buffer, buffer + size);
    if (buffer != room.get()) std::free(buffer);
}

// Where the coded dots begin.
std::size_t EndOfHeaders(std::span<const BYTE> jpeg) {
    const JpegSegment last = FindJpegHeaders(jpeg).back();
    const std::size_t size = last.begin + last.size + 2;  // of the scan's own header
    return size + static_cast<std::size_t>(jpeg[size] << 8 | jpeg[size + 1]);
}

}  // namespace

std::vector<BYTE> EncodeJpeg(const PixelRows& page, int dotsPerInch, std::span<const BYTE> tables,
                             int quality) {
    constexpr int largest = 65500, mostBlocks = 65535;
    if (page.width > largest || page.lines > largest) return {};
    const int blockSize = page.bits == 24 ? 2 * DCTSIZE : DCTSIZE;  // colours are halved both ways
    const int blocks = (page.width + blockSize - 1) / blockSize,
              rows = (page.lines + blockSize - 1) / blockSize;
    const int cores = static_cast<int>(std::max(1U, std::thread::hardware_concurrency()));
    const int rowsPerBand =
        std::clamp((rows + 2 * cores - 1) / (2 * cores), 1, std::max(1, mostBlocks / blocks));

    const Coding coding{page, dotsPerInch, tables, quality, static_cast<unsigned>(rowsPerBand * blocks)};
    std::vector<Band> bands(static_cast<std::size_t>((rows + rowsPerBand - 1) / rowsPerBand));
    ShareWork(bands.size(), [&](std::size_t number) {
        const int first = static_cast<int>(number) * rowsPerBand * blockSize;
        Encode(coding, first, std::min(rowsPerBand * blockSize, page.lines - first), bands[number]);
    });
    if (!std::ranges::all_of(bands, &Band::isSound)) throw std::bad_alloc();  // all else was right

    std::vector<BYTE> jpeg = std::move(bands[0].coded);
    const std::size_t begin = EndOfHeaders(jpeg), length = FindJpegFrame(jpeg)->lengthOffset;  // of all bands
    jpeg[length] = static_cast<BYTE>(page.lines >> 8);
    jpeg[length + 1] = static_cast<BYTE>(page.lines);
    for (std::size_t i = 1; i < bands.size(); ++i) {
        constexpr int firstRestart = 0xD0, restarts = 8;
        const std::vector<BYTE>& coded = bands[i].coded;
        jpeg.back() = static_cast<BYTE>(firstRestart + (i - 1) % restarts);  // where the band's picture ended
        jpeg.insert(jpeg.end(), coded.begin() + static_cast<std::ptrdiff_t>(begin), coded.end());
    }
    return jpeg;
}
