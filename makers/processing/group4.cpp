// The fax coding is libtiff's: the rows are wrapped in a TIFF file in memory and read back.
#include <tiffio.h>

#include <tiffio.hxx>

#include <algorithm>
#include <memory>
#include <sstream>

#include "makers/processing/pixels.h"

using Tiff = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

// Stores the coded bytes unchanged as a single strip that holds all rows. Closing the TIFF on
// return writes its directory, without which DecodeGroup4 couldn't open the stream.
static void WrapRows(std::ostream& file, std::span<const BYTE> data, int width, int rows, int fillOrder) {
    const Tiff tiff(TIFFStreamOpen("page", &file), TIFFClose);
    TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, rows);
    TIFFSetField(tiff.get(), TIFFTAG_ROWSPERSTRIP, rows);
    TIFFSetField(tiff.get(), TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
    TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    TIFFSetField(tiff.get(), TIFFTAG_FILLORDER,
                 fillOrder == FILLORDER_LSB2MSB ? FILLORDER_LSB2MSB : FILLORDER_MSB2LSB);
    TIFFWriteRawStrip(tiff.get(), 0, const_cast<BYTE*>(data.data()), static_cast<tmsize_t>(data.size()));
}

std::vector<BYTE> DecodeGroup4(std::span<const BYTE> data, int width, int rows, int fillOrder) {
    if (rows <= 0) return {};
    std::stringstream file;
    WrapRows(file, data, width, rows, fillOrder);
    // A stringstream is both an input and an output stream; the cast picks the overload that
    // reads.
    const Tiff tiff(TIFFStreamOpen("page", static_cast<std::istream*>(&file)), TIFFClose);
    if (!tiff) return {};
    // Rows are padded to whole bytes: 800 dots by 400 rows take 100 * 400 bytes.
    std::vector<BYTE> pixels(static_cast<std::size_t>(TIFFScanlineSize(tiff.get())) * rows);
    const tmsize_t read =
        TIFFReadEncodedStrip(tiff.get(), 0, pixels.data(), static_cast<tmsize_t>(pixels.size()));
    // libtiff returns -1 on failure, which gives an empty result; otherwise only the bytes it
    // decoded are kept.
    pixels.resize(std::max<tmsize_t>(read, 0));
    return pixels;
}
