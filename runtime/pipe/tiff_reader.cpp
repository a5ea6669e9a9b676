/*
 * Gives out the pages of a TIFF file row by row through libtiff. OpenTiff returns a reader only if
 * Start succeeds; NextPage then goes from directory to directory. BeginDirectory sets format_ and
 * decides for each page whether ReadRow passes scanlines on as they are or takes them from band_,
 * which ConvertBand or ReadPairs fills with 32-bit pixels, some rows at a time. While a page is
 * read row_ only moves down, so its rows come in order and once.
 */
#include <tiffio.h>
#include <unistd.h>

#include <algorithm>
#include <utility>

#include "imaging/quiet_tiff.h"
#include "runtime/pipe/image_reader.h"

namespace {

constexpr tmsize_t largestAllocation = 1 << 30;  // a damaged file may ask for anything

struct CloseTiff {
    void operator()(TIFF* file) const { TIFFClose(file); }
};

Rational ResolutionOf(TIFF* file, int field, Rational fallback) {
    float value = 0;
    WORD unit = RESUNIT_INCH;
    TIFFGetFieldDefaulted(file, TIFFTAG_RESOLUTIONUNIT, &unit);
    // The test is written as !(value > 0) to catch a value that is no number as well. Without a
    // unit the two resolutions give only a proportion, so the fallback stands.
    if (!TIFFGetField(file, field, &value) || !(value > 0) || value > 100000 || unit == RESUNIT_NONE)
        return fallback;
    return AsResolution(unit == RESUNIT_CENTIMETER ? value * 2.54 : value);
}

// Most scanned pages are read row by row as they are. Tiles, separate planes, unusual depths and colour
// models come out of libtiff's own conversion, as grey or as red, green and blue.
class TiffReader : public ImageReader {
  public:
    explicit TiffReader(TIFF* file) : file_(file) {}

    bool Start() {
        if (IsPage()) return BeginDirectory();
        if (NextPage()) return true;
        // NextPage has run to the last directory without finding a page. Reduced images count from
        // now on, masks still don't, and the search starts over at the first directory.
        takesPreviews_ = true;  // there is nothing else
        isCut_ = !TIFFSetDirectory(file_.get(), 0);
        return !isCut_ && (IsPage() ? BeginDirectory() : NextPage());
    }

    // Pages that can't be read and the missing end of a file count: their turn ends with an error.
    bool NextPage() override {
        // A directory that is announced but can't be read sets isCut_: it is given out once as an
        // unreadable page, and the next call ends the file.
        while (!isCut_ && !TIFFLastDirectory(file_.get())) {
            isCut_ = !TIFFReadDirectory(file_.get());
            if (!isCut_ && !IsPage()) continue;
            isReadable_ = !isCut_ && BeginDirectory();
            return true;
        }
        return false;
    }

  private:
    // A file may hold small previews and masks beside its pages.
    bool IsPage() const {
        // Stays 0 when the tag is missing, which makes the directory a page.
        std::uint32_t type = 0;
        TIFFGetField(file_.get(), TIFFTAG_SUBFILETYPE, &type);
        return (type & (takesPreviews_ ? FILETYPE_MASK : FILETYPE_REDUCEDIMAGE | FILETYPE_MASK)) == 0;
    }

    bool BeginDirectory();
    bool TakeColorMap(PageFormat& format) const;
    void ReadRow(BYTE* row) override;
    void ConvertBand();
    void ReadPairs();
    bool IsTransparent();

    std::unique_ptr<TIFF, CloseTiff> file_;
    bool takesPreviews_ = false;
    bool isCut_ = false;
    bool isReadable_ = true;
    bool converts_ = false;
    // Levels or a palette's numbers with their cover beside them, of so many bits, where libtiff's conversion spoils them or
    // passes over the cover; 0: there are none.
    WORD pairBits_ = 0;
    WORD pairCover_ = 0;              // how they are transparent
    std::vector<WORD> pairColours_;  // the palette, if any
    bool hasCover_ = true;  // its fourth sample, if any
    std::uint32_t row_ = 0;
    // band_ holds the rows from bandStart_ up to, but not including, bandStart_ + bandRows_. With
    // no rows, the next ReadRow has to convert first.
    std::uint32_t bandStart_ = 0;
    std::uint32_t bandRows_ = 0;
    std::vector<std::uint32_t> band_;
};

bool TiffReader::BeginDirectory() {
    TIFF* file = file_.get();
    std::uint32_t width = 0, length = 0;
    // TIFFGetField leaves a variable as it is when the tag is missing, so these values double as
    // defaults.
    WORD bits = 1, samples = 1, photometric = PHOTOMETRIC_MINISWHITE, planar = PLANARCONFIG_CONTIG;
    WORD compression = COMPRESSION_NONE, orientation = ORIENTATION_TOPLEFT, sampleFormat = SAMPLEFORMAT_UINT;
    TIFFGetField(file, TIFFTAG_IMAGEWIDTH, &width);
    TIFFGetField(file, TIFFTAG_IMAGELENGTH, &length);
    TIFFGetFieldDefaulted(file, TIFFTAG_BITSPERSAMPLE, &bits);
    TIFFGetFieldDefaulted(file, TIFFTAG_SAMPLESPERPIXEL, &samples);
    TIFFGetField(file, TIFFTAG_PHOTOMETRIC, &photometric);
    TIFFGetFieldDefaulted(file, TIFFTAG_PLANARCONFIG, &planar);
    TIFFGetFieldDefaulted(file, TIFFTAG_COMPRESSION, &compression);
    TIFFGetFieldDefaulted(file, TIFFTAG_ORIENTATION, &orientation);
    TIFFGetFieldDefaulted(file, TIFFTAG_SAMPLEFORMAT, &sampleFormat);
    if (width == 0 || length == 0 || width > 0x100000 || length > 0x1000000) return false;

    // libtiff's JPEG codec turns the colours into RGB itself, so such pages can be read by
    // scanlines. This is set before TIFFScanlineSize is asked below, whose result depends on it.
    if (photometric == PHOTOMETRIC_YCBCR && compression == COMPRESSION_JPEG && bits == 8 && samples == 3) {
        TIFFSetField(file, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        photometric = PHOTOMETRIC_RGB;
    }
    PageFormat format;
    format.width = static_cast<LONG>(width);
    format.length = static_cast<LONG>(length);
    format.bits = bits;
    format.samples = samples;
    format.photometric = photometric;
    format.orientation = orientation;
    format.xResolution = ResolutionOf(file, TIFFTAG_XRESOLUTION, format.xResolution);
    format.yResolution = ResolutionOf(file, TIFFTAG_YRESOLUTION, format.yResolution);

    const bool plain = !TIFFIsTiled(file) && sampleFormat == SAMPLEFORMAT_UINT &&
                       (samples == 1 || planar == PLANARCONFIG_CONTIG);
    const bool onePlane = samples == 1 && (bits == 1 || bits == 4 || bits == 8) &&
                          (photometric <= PHOTOMETRIC_MINISBLACK ||
                           (photometric == PHOTOMETRIC_PALETTE && TakeColorMap(format)));
    const bool color = samples == 3 && bits == 8 && photometric == PHOTOMETRIC_RGB;
    // A scanline of another size than RowBytes doesn't fit the rows that the format promises, so
    // it goes through the conversion too.
    converts_ = !plain || !(onePlane || color) ||
                static_cast<std::size_t>(TIFFScanlineSize(file)) != format.RowBytes();
    row_ = bandStart_ = bandRows_ = 0;
    if (converts_) {
        char reason[1024];
        if (!TIFFRGBAImageOK(file, reason)) return false;
        const bool isGrey = samples == 1 && photometric <= PHOTOMETRIC_MINISBLACK;
        format.bits = 8;
        format.samples = isGrey ? 1 : 3;
        format.photometric = isGrey ? BlackIsZero : Rgb;
        WORD extra = 0, *kinds = nullptr;
        TIFFGetFieldDefaulted(file, TIFFTAG_EXTRASAMPLES, &extra, &kinds);
        const bool isTold = extra > 0 && kinds[0] != EXTRASAMPLE_UNSPECIFIED;
        const bool isPair = samples == 2 && planar == PLANARCONFIG_CONTIG && sampleFormat == SAMPLEFORMAT_UINT;
        const bool isLevel = photometric == PHOTOMETRIC_MINISBLACK && (bits == 8 || bits == 16);
        const bool isNumber = photometric == PHOTOMETRIC_PALETTE && bits == 8 && TakeColorMap(format);
        // Pairs of an 8-bit level and a stated cover in strips stay with libtiff. The same in 16
        // bits, with a palette or in tiles are left to ReadPairs.
        const bool isSpoilt = TIFFIsTiled(file) || (isTold && (bits == 16 || isNumber));
        pairBits_ = isPair && (isLevel || isNumber) && isSpoilt ? bits : 0;
        pairCover_ = isTold ? kinds[0] : 0;
        // The converted rows are RGB, so the palette moves out of the format to where ReadPairs
        // looks its numbers up.
        pairColours_ = std::exchange(format.colorMap, {});
        // False only for RGB with a fourth sample of unstated meaning; then the pixels themselves
        // decide.
        hasCover_ = photometric != PHOTOMETRIC_RGB || samples < 4 || isTold;
    }
    format_ = std::move(format);
    // hasCover_ is still false while IsTransparent looks, so ConvertBand leaves the pixels
    // unblended. The search needs format_ and moves row_, hence its place here and the reset
    // behind it.
    if (converts_ && !hasCover_) {
        hasCover_ = IsTransparent();
        row_ = bandStart_ = bandRows_ = 0;
    }
    return true;
}

// Older programs don't say that the fourth sample is one of transparency, and others put something else there. It has made
// the colours darker, and leaves something on the page to be seen.
bool TiffReader::IsTransparent() {
    // The answer is yes only if no colour exceeds its cover and some pixel is fully opaque. A red
    // of 200 under a cover of 128 can't have been darkened by it, so the sample means something
    // else; covers of 0 throughout would leave an empty page.
    bool showsAll = false;
    try {
        for (row_ = 0; row_ < static_cast<std::uint32_t>(format_.length); row_ += bandRows_) {
            ConvertBand();
            for (const std::uint32_t pixel : band_) {
                const std::uint32_t cover = TIFFGetA(pixel);
                if (std::max({TIFFGetR(pixel), TIFFGetG(pixel), TIFFGetB(pixel)}) > cover) return false;
                showsAll = showsAll || cover == 255;
            }
        }
    } catch (int) {  // who reads the page hears of it
    }
    return showsAll;
}

bool TiffReader::TakeColorMap(PageFormat& format) const {
    WORD *red = nullptr, *green = nullptr, *blue = nullptr;
    if (!TIFFGetField(file_.get(), TIFFTAG_COLORMAP, &red, &green, &blue)) return false;
    // All reds come first, then all greens, then all blues: 3 * 256 values for 8 bits. ReadPairs
    // counts on that order. The arrays belong to libtiff, so they are copied.
    const std::size_t colors = std::size_t{1} << format.bits;
    for (const WORD* part : {red, green, blue})
        format.colorMap.insert(format.colorMap.end(), part, part + colors);
    return true;
}

void TiffReader::ReadRow(BYTE* row) {
    if (!isReadable_) throw error::ReadFailed;
    if (!converts_) {
        if (TIFFReadScanline(file_.get(), row, row_++, 0) < 0) throw error::ReadFailed;
        return;
    }
    if (row_ >= bandStart_ + bandRows_) ConvertBand();
    const std::size_t width = static_cast<std::size_t>(format_.width);
    // With 100 pixels a row and a band that starts at row 64, row 66 begins at band_[200].
    const std::uint32_t* pixels = &band_[(row_++ - bandStart_) * width];
    for (std::size_t x = 0; x < width; ++x) {
        if (format_.samples == 1) {
            *row++ = static_cast<BYTE>(TIFFGetG(pixels[x]));
            continue;
        }
        *row++ = static_cast<BYTE>(TIFFGetR(pixels[x]));
        *row++ = static_cast<BYTE>(TIFFGetG(pixels[x]));
        *row++ = static_cast<BYTE>(TIFFGetB(pixels[x]));
    }
}

// What is transparent shows the paper. The colours have been made darker by their transparency, levels of grey may not.
void LayOnPaper(std::vector<std::uint32_t>& pixels, bool isPlain) {
    for (std::uint32_t& pixel : pixels) {
        const std::uint32_t cover = TIFFGetA(pixel), paper = 255 - cover;
        const auto blend = [&](std::uint32_t level) {
            // A plain level of 100 under a cover of 128 becomes 100 * 128 / 255 = 50, and 50 + 127
            // = 177 on paper. One that was multiplied before comes in as 50 and gives the same.
            // The limit is for colours brighter than their cover.
            return std::min((isPlain ? level * cover / 255 : level) + paper, 255U);
        };
        // The cover is gone afterwards, so a band may be blended only once: a second time would
        // turn it white.
        pixel = blend(TIFFGetR(pixel)) | blend(TIFFGetG(pixel)) << 8 | blend(TIFFGetB(pixel)) << 16;
    }
}

void TiffReader::ReadPairs() {
    TIFF* file = file_.get();
    const auto width = static_cast<std::uint32_t>(format_.width);
    const std::size_t sampleBytes = pairBits_ / 8, pairBytes = 2 * sampleBytes;
    std::uint32_t tileWidth = width, rows = 1;
    const bool isTiled = TIFFIsTiled(file);
    if (isTiled) {
        TIFFGetField(file, TIFFTAG_TILEWIDTH, &tileWidth);
        TIFFGetField(file, TIFFTAG_TILELENGTH, &rows);
    }
    // part is tileWidth wide and band_ is width wide. Either takes at most 4 bytes a pixel, so the
    // larger width bounds both.
    if (std::uint64_t{rows} * std::max(width, tileWidth) > largestAllocation / 4) throw error::OutOfMemory;
    std::vector<BYTE> part(std::size_t{rows} * tileWidth * pairBytes);
    band_.resize(std::size_t{rows} * width);
    const auto high = [&](const BYTE* sample) {  // its upper eight bits; libtiff has put them into this computer's order
        // With the low byte first, 0xABCD lies in memory as CD AB and index 1 gives AB; samples of
        // 8 bits use index 0.
        return std::uint32_t{sample[sampleBytes - 1]};
    };
    for (std::uint32_t left = 0; left < width; left += tileWidth) {
        const auto read = isTiled ? TIFFReadTile(file, part.data(), left, row_, 0, 0)
                                  : TIFFReadScanline(file, part.data(), row_, 0);
        if (read < 0) throw error::ReadFailed;
        for (std::size_t y = 0; y < rows; ++y) {
            // Tiles at the right edge reach beyond the page: with a width of 100 and tiles of 64,
            // the second gives only 36 columns.
            for (std::size_t x = 0; x < tileWidth && left + x < width; ++x) {
                const BYTE* pair = &part[(y * tileWidth + x) * pairBytes];
                const std::size_t colours = pairColours_.size() / 3;
                // Palette values have 16 bits, of which the upper eight stay. A level is copied
                // into all three colours: 0x80 gives 0x808080.
                const std::uint32_t colour = colours ? pairColours_[pair[0]] >> 8 | pairColours_[colours + pair[0]] >> 8 << 8 |
                                                           pairColours_[2 * colours + pair[0]] >> 8 << 16
                                                     : high(pair) * 0x010101U;
                band_[y * width + left + x] = colour | (pairCover_ ? high(pair + sampleBytes) : 0xFFU) << 24;
            }
        }
    }
    LayOnPaper(band_, pairCover_ == EXTRASAMPLE_UNASSALPHA || !pairColours_.empty());
    bandStart_ = row_;
    // The last row of tiles may reach below the page: with 100 rows and tiles of 64, the second
    // band counts 36.
    bandRows_ = std::min(rows, static_cast<std::uint32_t>(format_.length) - row_);
}

// The rows that the file keeps together: a strip or a row of tiles.
void TiffReader::ConvertBand() {
    TIFF* file = file_.get();
    const std::uint32_t width = static_cast<std::uint32_t>(format_.width);
    if (pairBits_) return ReadPairs();
    const std::uint32_t left = static_cast<std::uint32_t>(format_.length) - row_;
    std::uint32_t rows = left;
    if (TIFFIsTiled(file)) {
        TIFFGetField(file, TIFFTAG_TILELENGTH, &rows);
    } else {
        TIFFGetFieldDefaulted(file, TIFFTAG_ROWSPERSTRIP, &rows);
    }
    // The default for rows per strip is the largest number, so it is cut to what is left. At least
    // 1 row keeps the loop in IsTransparent moving on.
    rows = std::min(std::max(rows, 1u), left);
    if (std::uint64_t{rows} * width > largestAllocation / 4) throw error::OutOfMemory;
    band_.resize(std::size_t{rows} * width);

    char reason[1024];
    TIFFRGBAImage image;
    if (!TIFFRGBAImageBegin(&image, file, 1, reason)) throw error::ReadFailed;
    image.orientation = image.req_orientation = ORIENTATION_TOPLEFT;  // rows stay as they are stored
    image.row_offset = static_cast<int>(row_);
    const bool isPlain = image.alpha == EXTRASAMPLE_UNASSALPHA && image.photometric <= PHOTOMETRIC_MINISBLACK;
    const bool isTransparent = image.alpha != 0 && hasCover_;  // in places
    const int read = TIFFRGBAImageGet(&image, band_.data(), width, rows);
    // Ended before the result is checked, so that its tables are freed on failure too.
    TIFFRGBAImageEnd(&image);
    if (!read) throw error::ReadFailed;
    if (isTransparent) LayOnPaper(band_, isPlain);
    bandStart_ = row_;
    bandRows_ = rows;
}

}  // namespace

std::unique_ptr<ImageReader> OpenTiff(Stream stream) {
    const auto options = QuietTiff();
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), largestAllocation);
    const int number = dup(fileno(stream.get()));  // closed with the TIFF
    // Not mapped: a file that somebody cuts short would end the program.
    TIFF* const file = TIFFFdOpenExt(number, "", "rm", options.get());
    if (!file) {
        // On failure libtiff hasn't taken the descriptor over.
        close(number);
        return nullptr;
    }
    auto reader = std::make_unique<TiffReader>(file);
    return reader->Start() ? std::move(reader) : nullptr;
}
