/*
 * Decodes JPEG files with libjpeg into rows of grey or of red, green and blue. OpenJpeg gives out
 * a reader only after Start has read the header, begun decompression and filled format_; ReadPage
 * of the base class then calls ReadRow for each row. The codec only moves forward, so the rows
 * come once, from top to bottom. Pages in four inks pass through inks_, where MixInks turns them
 * into three colours.
 */
#include <cstring>
#include <span>

#include "imaging/jpeg_errors.h"
#include "runtime/pipe/image_reader.h"

namespace {

// Cameras tell in an Exif block, a small TIFF file, how the picture must be turned, and scanners how fine it is.
void ReadExif(std::span<const BYTE> exif, PageFormat& format) {
    constexpr std::size_t start = 6, entrySize = 12;  // "Exif" and two zeros
    constexpr int resolutionUnit = 296;
    // The shortest useful block has the six bytes of the mark and the eight of a TIFF header. The
    // literal's own closing zero is the sixth byte compared.
    if (exif.size() < start + 8 || std::memcmp(exif.data(), "Exif\0", start) != 0) return;
    const std::span<const BYTE> tiff = exif.subspan(start);
    const bool lowFirst = tiff[0] == 'I';
    // Whatever lies beyond the end reads as 0, so a wrong offset in a damaged block can't lead
    // outside it.
    const auto word = [&](std::size_t at) {
        return at + 2 > tiff.size() ? 0u
               : lowFirst           ? tiff[at] | tiff[at + 1] << 8u
                                    : tiff[at] << 8u | tiff[at + 1];
    };
    const auto number = [&](std::size_t at) {
        return lowFirst ? word(at) | word(at + 2) << 16 : word(at) << 16 | word(at + 2);
    };
    Rational x{}, y{};
    bool isCentimetres = false;
    // The header's second half tells where the directory stands. That begins with a two-byte
    // count: for a directory at 8, the entries stand at 10, 22, 34.
    const std::size_t directory = number(4);
    for (std::size_t entry = 0; entry < word(directory); ++entry) {
        const std::size_t at = directory + 2 + entry * entrySize;
        const auto value = static_cast<LONG>(word(at + 8));
        // A fraction takes eight bytes and doesn't fit into the entry, which holds its offset
        // instead.
        const auto rational = [&] {
            return Rational{static_cast<LONG>(number(number(at + 8))), static_cast<LONG>(number(number(at + 8) + 4))};
        };
        switch (word(at)) {
            case tag::Orientation: format.orientation = value >= 1 && value <= 8 ? value : 1; break;
            case tag::XResolution: x = rational(); break;
            case tag::YResolution: y = rational(); break;
            case resolutionUnit: isCentimetres = value == 3; break;
            default: break;
        }
    }
    constexpr LONG mostDots = 100'000;
    const auto isGood = [](const Rational& dots) {
        // The denominator is tested before anything is divided by it. A resolution that was
        // missing is still 0/0 and fails here too.
        return dots.numerator > 0 && dots.denominator > 0 && dots.denominator <= mostDots &&
               dots.numerator / dots.denominator <= mostDots;
    };
    // Only the resolution is given up; an orientation found above stays.
    if (!isGood(x) || !isGood(y)) return;
    const double inch = isCentimetres ? 2.54 : 1;
    const double across = inch * x.numerator / x.denominator, down = inch * y.numerator / y.denominator;
    constexpr double unknown = 72;  // what Exif wants of cameras, which can't know it
    if (across == unknown && down == unknown) return;
    format.xResolution = AsResolution(across);
    format.yResolution = AsResolution(down);
}

class JpegReader : public ImageReader {
  public:
    explicit JpegReader(Stream file) : file_(std::move(file)) {}
    // The codec starts out zeroed, which libjpeg accepts here even if Start never got as far as
    // creating it.
    ~JpegReader() override { jpeg_destroy_decompress(&codec_); }

    bool Start() {
        // Must come first: creating the codec may already report an error through it.
        codec_.err = errors_.Manager();
        const bool started = errors_.Succeeds([&] {
            jpeg_create_decompress(&codec_);
            jpeg_stdio_src(&codec_, file_.get());
            // Must be asked for before the header is read, or libjpeg skips the Exif blocks and
            // marker_list stays empty.
            jpeg_save_markers(&codec_, JPEG_APP0 + 1, 0xFFFF);
            jpeg_read_header(&codec_, TRUE);
            // Reading the header sets a default colour space, and starting decompression fixes it,
            // so the choice belongs between the two.
            codec_.out_color_space = codec_.num_components == 1   ? JCS_GRAYSCALE
                                     : codec_.num_components == 4 ? JCS_CMYK
                                                                  : JCS_RGB;
            jpeg_start_decompress(&codec_);
        });
        if (!started) return false;
        PageFormat format;
        format.width = static_cast<LONG>(codec_.output_width);
        format.length = static_cast<LONG>(codec_.output_height);
        format.bits = 8;
        // Four inks also leave as three samples, because MixInks works the black into the others.
        format.samples = codec_.output_components == 1 ? 1 : 3;
        format.photometric = format.samples == 1 ? BlackIsZero : Rgb;
        for (const auto* marker = codec_.marker_list; marker && format.orientation == 1; marker = marker->next)
            ReadExif({marker->data, marker->data_length}, format);
        // Coming after ReadExif, a density with a unit in the file's own header replaces the one
        // from Exif. Unit 0 gives only the shape of the pixels.
        if (codec_.density_unit != 0 && codec_.X_density > 0 && codec_.Y_density > 0) {
            const bool centimetres = codec_.density_unit == 2;
            // 118 dots per centimetre become 29972/100, or 299.72 per inch, without rounding.
            format.xResolution = {codec_.X_density * (centimetres ? 254 : 1), centimetres ? 100 : 1};
            format.yResolution = {codec_.Y_density * (centimetres ? 254 : 1), centimetres ? 100 : 1};
        }
        if (codec_.out_color_space == JCS_CMYK) inks_.resize(std::size_t{4} * codec_.output_width);
        format_ = format;
        return true;
    }

  private:
    void ReadRow(BYTE* row) override {
        // inks_ has a size only for pages in four inks, so it also tells which way a row takes.
        JSAMPROW target = inks_.empty() ? row : inks_.data();
        const bool read = errors_.Succeeds([&] { jpeg_read_scanlines(&codec_, &target, 1); });
        // Missing data may leave the call itself successful, so they are asked for separately.
        if (!read || errors_.IsDataMissing()) throw error::ReadFailed;
        if (!inks_.empty()) MixInks(row);
    }

    // Files with Adobe's mark tell how much light each ink lets through, others how much ink there is.
    void MixInks(BYTE* row) const {
        // With the mark, cyan 200 and black 128 give red 200 * 128 / 255 = 100. Without it, 55 and
        // 127 are flipped to the same two values first.
        const BYTE flip = codec_.saw_Adobe_marker ? 0 : 0xFF;
        for (std::size_t at = 0; at < inks_.size(); at += 4) {
            const int black = inks_[at + 3] ^ flip;
            for (std::size_t ink = 0; ink < 3; ++ink)
                *row++ = static_cast<BYTE>((inks_[at + ink] ^ flip) * black / 255);
        }
    }

    const Stream file_;
    JpegErrors errors_;
    jpeg_decompress_struct codec_{};
    std::vector<BYTE> inks_;  // a row of cyan, magenta, yellow and black
};

}  // namespace

std::unique_ptr<ImageReader> OpenJpeg(Stream file) {
    auto reader = std::make_unique<JpegReader>(std::move(file));
    return reader->Start() ? std::move(reader) : nullptr;
}
