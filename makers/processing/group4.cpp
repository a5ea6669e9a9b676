// The fax coding is libtiff's: the rows are wrapped in a TIFF file in memory and read back.
#include <tiffio.h>

#include <algorithm>
#include <cstring>
#include <memory>

#include "makers/processing/pixels.h"

namespace {

struct MemoryFile {
    std::vector<BYTE> content;
    std::size_t position = 0;

    static MemoryFile& Of(thandle_t file) { return *static_cast<MemoryFile*>(file); }
    static tmsize_t Read(thandle_t file, void* buffer, tmsize_t size) {
        MemoryFile& self = Of(file);
        const std::size_t left = self.content.size() - std::min(self.position, self.content.size());
        const std::size_t count = std::min(static_cast<std::size_t>(size), left);
        if (count) std::memcpy(buffer, self.content.data() + self.position, count);
        self.position += count;
        return static_cast<tmsize_t>(count);
    }
    static tmsize_t Write(thandle_t file, void* data, tmsize_t size) {
        MemoryFile& self = Of(file);
        self.content.resize(std::max(self.content.size(), self.position + size));
        std::memcpy(self.content.data() + self.position, data, size);
        self.position += size;
        return size;
    }
    static toff_t Seek(thandle_t file, toff_t offset, int origin) {
        MemoryFile& self = Of(file);
        const std::size_t from = origin == SEEK_SET   ? 0
                                 : origin == SEEK_CUR ? self.position
                                                      : self.content.size();
        return self.position = from + offset;
    }
    static toff_t Size(thandle_t file) { return Of(file).content.size(); }
    static int Close(thandle_t) { return 0; }

    std::unique_ptr<TIFF, decltype(&TIFFClose)> Open(const char* mode) {
        position = 0;
        return {TIFFClientOpen("page", mode, this, Read, Write, Seek, Close, Size, nullptr, nullptr),
                TIFFClose};
    }
};

}  // namespace

std::vector<BYTE> DecodeGroup4(std::span<const BYTE> data, int width, int rows, int fillOrder) {
    MemoryFile file;
    if (rows <= 0) return {};
    if (const auto tiff = file.Open("w")) {
        TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, width);
        TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, rows);
        TIFFSetField(tiff.get(), TIFFTAG_ROWSPERSTRIP, rows);
        TIFFSetField(tiff.get(), TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
        TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
        TIFFSetField(tiff.get(), TIFFTAG_FILLORDER,
                     fillOrder == FILLORDER_LSB2MSB ? FILLORDER_LSB2MSB : FILLORDER_MSB2LSB);
        TIFFWriteRawStrip(tiff.get(), 0, const_cast<BYTE*>(data.data()), static_cast<tmsize_t>(data.size()));
    }
    const auto tiff = file.Open("rm");
    if (!tiff) return {};
    std::vector<BYTE> pixels(static_cast<std::size_t>(TIFFScanlineSize(tiff.get())) * rows);
    const tmsize_t read =
        TIFFReadEncodedStrip(tiff.get(), 0, pixels.data(), static_cast<tmsize_t>(pixels.size()));
    pixels.resize(std::max<tmsize_t>(read, 0));
    return pixels;
}
