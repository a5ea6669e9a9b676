// The fax coding is libtiff's: the rows are wrapped in a TIFF file in memory and read back.
#include <tiffio.h>

#include <algorithm>
#include <memory>

#include "imaging/fax_coder.h"
#include "imaging/quiet_tiff.h"

namespace {

using Tiff = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

// A TIFF file that lives in a vector. libtiff gets the object's address as its handle, so the
// object must stay in place and outlive each Tiff that Open() returns.
class MemoryFile {
  public:
    // Each opening starts at the first byte again and keeps the bytes, so what was written can be
    // read. The "m" in the callers' modes turns off memory mapping, for which no functions are
    // given.
    Tiff Open(const char* mode) {
        position_ = 0;
        const auto close = [](thandle_t) { return 0; };
        const auto size = [](thandle_t file) { return static_cast<toff_t>(Of(file).bytes_.size()); };
        return {TIFFClientOpenExt("page", mode, this, Read, Write, Seek, close, size, nullptr, nullptr,
                                  QuietTiff().get()),
                TIFFClose};
    }

  private:
    static MemoryFile& Of(thandle_t file) { return *static_cast<MemoryFile*>(file); }

    // Gives what there is: behind the end that's 0 bytes, and libtiff takes the short count for a
    // failed read.
    static tmsize_t Read(thandle_t handle, void* data, tmsize_t size) {
        MemoryFile& file = Of(handle);
        const std::size_t from = std::min(file.position_, file.bytes_.size()),
                          count = std::min(static_cast<std::size_t>(size), file.bytes_.size() - from);
        std::copy_n(file.bytes_.begin() + static_cast<std::ptrdiff_t>(from), count, static_cast<BYTE*>(data));
        file.position_ = from + count;
        return static_cast<tmsize_t>(count);
    }
    static tmsize_t Write(thandle_t handle, void* data, tmsize_t size) {
        MemoryFile& file = Of(handle);
        // Writing may begin inside the file, as when libtiff goes back to fill in the header, so
        // the vector only grows when the end moves. A gap left by Seek() becomes zeros.
        const std::size_t end = file.position_ + static_cast<std::size_t>(size);
        if (file.bytes_.size() < end) file.bytes_.resize(end);
        std::copy_n(static_cast<const BYTE*>(data), size,
                    file.bytes_.begin() + static_cast<std::ptrdiff_t>(file.position_));
        file.position_ = end;
        return size;
    }
    static toff_t Seek(thandle_t handle, toff_t offset, int whence) {
        MemoryFile& file = Of(handle);
        const std::size_t from = whence == SEEK_SET   ? 0
                                 : whence == SEEK_CUR ? file.position_
                                                      : file.bytes_.size();
        // The offset is unsigned. A step back arrives as a huge number, and the sum wraps round to
        // the right place.
        return file.position_ = from + offset;
    }

    std::vector<BYTE> bytes_;
    std::size_t position_ = 0;
};

}  // namespace

std::vector<BYTE> DecodeGroup4(std::span<const BYTE> data, int width, int rows, int fillOrder) {
    if (rows <= 0) return {};
    MemoryFile file;
    // The file must be closed before it's opened for reading, as libtiff writes the directory on
    // closing; hence the inner scope.
    if (const Tiff tiff = file.Open("wm")) {
        TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, width);
        TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, rows);
        // All rows in one strip, so that strip 0 is the whole picture below.
        TIFFSetField(tiff.get(), TIFFTAG_ROWSPERSTRIP, rows);
        TIFFSetField(tiff.get(), TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
        TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
        TIFFSetField(tiff.get(), TIFFTAG_FILLORDER,
                     fillOrder == FILLORDER_LSB2MSB ? FILLORDER_LSB2MSB : FILLORDER_MSB2LSB);
        // Raw: the bytes are coded already and go in as they are.
        TIFFWriteRawStrip(tiff.get(), 0, const_cast<BYTE*>(data.data()), static_cast<tmsize_t>(data.size()));
    }
    const Tiff tiff = file.Open("rm");
    if (!tiff) return {};
    std::vector<BYTE> pixels(static_cast<std::size_t>(TIFFScanlineSize(tiff.get())) * rows);
    const tmsize_t read =
        TIFFReadEncodedStrip(tiff.get(), 0, pixels.data(), static_cast<tmsize_t>(pixels.size()));
    // A failed read returns -1, which leaves the result empty.
    pixels.resize(std::max<tmsize_t>(read, 0));
    return pixels;
}
