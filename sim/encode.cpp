/*
 * Compresses a picture in memory, as fax rows through libtiff or as a JPEG through libjpeg, and
 * returns the coded bytes. libtiff wraps what it codes in a TIFF, so the fax path lets it write
 * one into a MemoryFile through callbacks, then looks up where the coded strip lies and cuts it
 * out. The JPEG path needs no such detour, since libjpeg delivers the finished stream in a buffer.
 * Both describe the picture before they hand over pixels, because the coders are set up from that
 * description.
 */
#include "sim/picture.h"

#include <cstdio>  // jpeglib.h needs it

#include <jpeglib.h>
#include <tiffio.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

namespace sim {

namespace {

// What the TIFF library writes and reads back as a file, kept in memory.
struct MemoryFile {
    std::vector<std::uint8_t> bytes;
    std::size_t position = 0;

    static MemoryFile& Of(thandle_t handle) { return *static_cast<MemoryFile*>(handle); }

    // Past the end nothing is left and the result is 0; near it the read is cut short: with 10
    // bytes and position 8, a request for 4 gives 2.
    static tmsize_t Read(thandle_t handle, void* data, tmsize_t count) {
        MemoryFile& file = Of(handle);
        const std::size_t left = file.bytes.size() - std::min(file.position, file.bytes.size());
        const std::size_t length = std::min<std::size_t>(count, left);
        std::memcpy(data, file.bytes.data() + file.position, length);
        file.position += length;
        return static_cast<tmsize_t>(length);
    }
    // Grows the file just as far as needed: 4 bytes at position 8 of 8 make it 12 long, while 4
    // bytes at position 4 of 12 overwrite and leave it at 12. A gap that a seek past the end has
    // left is filled with zeros by resize.
    static tmsize_t Write(thandle_t handle, void* data, tmsize_t count) {
        MemoryFile& file = Of(handle);
        file.bytes.resize(std::max<std::size_t>(file.bytes.size(), file.position + count));
        std::memcpy(file.bytes.data() + file.position, data, count);
        file.position += count;
        return count;
    }
    // toff_t is unsigned, so a step back arrives as a huge offset and the sum wraps round to the
    // right place. The file doesn't grow here, but when something is written there.
    static toff_t Seek(thandle_t handle, toff_t offset, int whence) {
        MemoryFile& file = Of(handle);
        const std::size_t base = whence == SEEK_CUR   ? file.position
                                 : whence == SEEK_END ? file.bytes.size()
                                                      : 0;
        return file.position = base + offset;
    }
    static toff_t Size(thandle_t handle) { return Of(handle).bytes.size(); }
};

}  // namespace

std::vector<std::uint8_t> EncodeFax(const Picture& picture, FaxCoding coding, bool inTwoDimensions) {
    MemoryFile file;
    // Declared after the file, so that it is closed first: TIFFClose still writes to it.
    const std::unique_ptr<TIFF, void (*)(TIFF*)> tiff(
        TIFFClientOpen(
            "fax", "w", &file, MemoryFile::Read, MemoryFile::Write, MemoryFile::Seek,
            [](thandle_t) { return 0; }, MemoryFile::Size, nullptr, nullptr),
        TIFFClose);
    TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, picture.width);
    TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, picture.rows);
    TIFFSetField(tiff.get(), TIFFTAG_BITSPERSAMPLE, 1);
    TIFFSetField(tiff.get(), TIFFTAG_SAMPLESPERPIXEL, 1);
    // The whole picture is one strip, so entry 0 of the two arrays below covers all coded rows.
    TIFFSetField(tiff.get(), TIFFTAG_ROWSPERSTRIP, picture.rows);
    TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    TIFFSetField(tiff.get(), TIFFTAG_COMPRESSION, static_cast<int>(coding));
    // Has to follow the compression: the tag belongs to the Group 3 coder, and the library doesn't
    // know it until that is chosen.
    if (inTwoDimensions) TIFFSetField(tiff.get(), TIFFTAG_GROUP3OPTIONS, GROUP3OPT_2DENCODING);
    std::vector<std::uint8_t> rows = picture.data;  // the library may change what it's given
    TIFFWriteEncodedStrip(tiff.get(), 0, rows.data(), static_cast<tmsize_t>(rows.size()));

    std::uint64_t* offsets = nullptr;
    std::uint64_t* lengths = nullptr;
    TIFFGetField(tiff.get(), TIFFTAG_STRIPOFFSETS, &offsets);
    TIFFGetField(tiff.get(), TIFFTAG_STRIPBYTECOUNTS, &lengths);
    // The arrays belong to the open TIFF, and closing it writes more into the file, so the strip
    // is copied into the result before that happens.
    const auto start = file.bytes.begin() + static_cast<std::ptrdiff_t>(offsets[0]);
    return {start, start + static_cast<std::ptrdiff_t>(lengths[0])};
}

std::vector<std::uint8_t> EncodeJpeg(const Picture& picture, const JpegCoding& coding) {
    jpeg_compress_struct jpeg;
    jpeg_error_mgr errors;
    // Comes before jpeg_create_compress, which may already report an error.
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    unsigned char* buffer = nullptr;
    unsigned long length = 0;
    jpeg_mem_dest(&jpeg, &buffer, &length);

    const bool colour = picture.bitsPerPixel == 24;
    jpeg.image_width = picture.width;
    jpeg.image_height = picture.rows;
    jpeg.input_components = colour ? 3 : 1;
    jpeg.in_color_space = colour ? JCS_RGB : JCS_GRAYSCALE;
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, coding.quality, TRUE);
    // These replace the tables that the quality has set, so they come after it. They count just as
    // a pair, 128 values: 0 to 63 are table 0, 64 to 127 table 1. A scale of 100 takes them as
    // they are, and TRUE keeps them within 1 to 255.
    for (int table = 0; table < 2 && coding.tables.size() == 2 * DCTSIZE2; ++table) {
        std::array<unsigned, DCTSIZE2> quantisers;
        std::copy_n(coding.tables.begin() + table * DCTSIZE2, DCTSIZE2, quantisers.begin());
        jpeg_add_quant_table(&jpeg, table, quantisers.data(), 100, TRUE);
    }
    // Counted in rows of coded blocks, not of pixels: 8 lines for grey, 16 for colour with the
    // default sampling.
    if (coding.restartEachRow) jpeg.restart_in_rows = 1;
    if (coding.bare) jpeg.write_JFIF_header = FALSE;
    jpeg_start_compress(&jpeg, TRUE);
    for (int row = 0; row < picture.rows; ++row) {
        JSAMPROW line = const_cast<JSAMPROW>(picture.Row(row).data());
        jpeg_write_scanlines(&jpeg, &line, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);

    // jpeg_mem_dest got the buffer from malloc, and destroying the compressor doesn't free it. It
    // goes once the result has its copy.
    const std::unique_ptr<unsigned char, void (*)(void*)> owner(buffer, std::free);
    return {buffer, buffer + length};
}

}  // namespace sim
