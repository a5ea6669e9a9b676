#include "engines/badger/image_files.h"

#include <algorithm>
#include <cstring>

#include "imaging/dib.h"
#include "imaging/encode_jpeg.h"
#include "imaging/quarter_turns.h"

namespace {

std::size_t RowBytes(const PixelRows& rows) {
    return (static_cast<std::size_t>(rows.width) * static_cast<std::size_t>(rows.bits) + 7) / 8;
}

ImageFile PackBitmap(const PixelRows& rows) {
    const std::size_t colours = std::size_t{1} << rows.bits;
    const std::size_t headerBytes =
        sizeof(BITMAPFILEHEADER) + sizeof(BITMAPINFOHEADER) + colours * sizeof(RGBQUAD);
    const std::size_t rowBytes = DibRowBytes(rows.width, rows.bits);
    ImageFile image{std::vector<std::uint8_t>(headerBytes + rowBytes * static_cast<std::size_t>(rows.lines)),
                    headerBytes};
    BITMAPFILEHEADER file;
    file.bfSize = static_cast<DWORD>(image.bytes.size());
    file.bfOffBits = static_cast<DWORD>(headerBytes);
    BITMAPINFOHEADER info;
    info.biWidth = rows.width;
    info.biHeight = rows.lines;
    info.biBitCount = static_cast<WORD>(rows.bits);

    std::uint8_t* out = image.bytes.data();
    std::memcpy(out, &file, sizeof file);
    out += sizeof file;
    std::memcpy(out, &info, sizeof info);
    out += sizeof info;
    const std::size_t step = rows.bits == 1 ? 0xFF : 0x100 >> rows.bits;
    for (std::size_t i = 0; i < colours; ++i, out += sizeof(RGBQUAD))
        std::fill_n(out, 3, static_cast<std::uint8_t>(i * step));
    for (int y = rows.lines; y-- > 0; out += rowBytes) std::memcpy(out, rows.Row(y), RowBytes(rows));
    return image;
}

// Little-endian numbers one after the other.
class Writer {
  public:
    explicit Writer(std::vector<std::uint8_t>& bytes) : bytes_(bytes) {}
    void Word(std::size_t value) { Put(value, 2); }
    void Long(std::size_t value) { Put(value, 4); }

  private:
    void Put(std::size_t value, int size) {
        for (int i = 0; i < size; ++i) bytes_.push_back(static_cast<std::uint8_t>(value >> 8 * i));
    }
    std::vector<std::uint8_t>& bytes_;
};

ImageFile PackTiff(const PixelRows& rows, int dotsPerInch) {
    constexpr std::size_t shortNumber = 3, longNumber = 4, fraction = 5;
    constexpr std::size_t headerBytes = 210, xResolution = 194, yResolution = 202;
    const std::size_t rowBytes = RowBytes(rows), lines = static_cast<std::size_t>(rows.lines);
    const struct {
        std::size_t tag, type, value;
    } entries[] = {
        {254, longNumber, 0},                                      // an ordinary page
        {256, shortNumber, static_cast<std::size_t>(rows.width)},  //
        {257, shortNumber, lines},                                 //
        {258, shortNumber, static_cast<std::size_t>(rows.bits)},   //
        {259, shortNumber, 1},                                     // not compressed
        {262, shortNumber, 1},                                     // 0 is black
        {266, shortNumber, 1},                                     // the highest bit is the leftmost
        {273, longNumber, headerBytes},                            // where the one strip is
        {274, shortNumber, 1},                                     // from the top left
        {277, shortNumber, 1},                                     // one value a dot
        {278, shortNumber, lines},                                 // of the strip
        {279, longNumber, rowBytes * lines},                       //
        {282, fraction, xResolution},                              //
        {283, fraction, yResolution},                              //
        {284, shortNumber, 1},                                     //
    };
    ImageFile image{{'I', 'I'}, headerBytes};
    image.bytes.reserve(headerBytes + rowBytes * lines);
    Writer writer(image.bytes);
    writer.Word(42);
    writer.Long(8);
    writer.Word(std::size(entries));
    for (const auto& [tag, type, value] : entries) {
        writer.Word(tag);
        writer.Word(type);
        writer.Long(1);
        writer.Long(value);
    }
    writer.Long(0);  // no other page
    for (int i = 0; i < 2; ++i) {
        writer.Long(static_cast<std::size_t>(dotsPerInch));
        writer.Long(1);
    }
    for (int y = 0; y < rows.lines; ++y)
        image.bytes.insert(image.bytes.end(), rows.Row(y), rows.Row(y) + rowBytes);
    return image;
}

ImageFile PackJpeg(const PixelRows& rows, int dotsPerInch, int quality) {
    if (rows.bits == 8) return {EncodeJpeg(rows, dotsPerInch, {}, quality)};
    const auto width = static_cast<std::size_t>(rows.width);
    std::vector<std::uint8_t> grey;
    for (int y = 0; y < rows.lines; ++y)
        for (std::size_t x = 0; x < width; ++x)
            grey.push_back(static_cast<std::uint8_t>((rows.Row(y)[x / 2] >> (x % 2 ? 0 : 4) & 0xF) * 0x11));
    return {EncodeJpeg({grey.data(), width, rows.width, rows.lines, 8}, dotsPerInch, {}, quality)};
}

}  // namespace

ImageFile PackImage(const PixelRows& lines, ImageFormat format, int dotsPerInch, int jpegQuality) {
    PixelRows rows = lines;
    std::vector<std::uint8_t> turned;
    if (IsUpright(format)) {
        std::swap(rows.width, rows.lines);
        rows.rowBytes = RowBytes(rows);
        turned.resize(rows.rowBytes * static_cast<std::size_t>(rows.lines));
        TurnByQuarters(lines, QuarterTurn::Left, turned.data(), rows.rowBytes);
        rows.pixels = turned.data();
    }
    const bool isBitmap = format == ImageFormat::Bitmap || format == ImageFormat::UprightBitmap;
    if (isBitmap && jpegQuality > 0 && rows.bits > 1) return PackJpeg(rows, dotsPerInch, jpegQuality);
    return isBitmap ? PackBitmap(rows) : PackTiff(rows, dotsPerInch);
}

std::vector<std::uint8_t> MakeBitonal(const PixelRows& lines, int threshold) {
    const std::size_t rowBytes = static_cast<std::size_t>(lines.width + 7) / 8;
    std::vector<std::uint8_t> result(rowBytes * static_cast<std::size_t>(lines.lines));
    for (int y = 0; y < lines.lines; ++y) {
        const std::uint8_t* row = lines.Row(y);
        std::uint8_t* out = result.data() + rowBytes * static_cast<std::size_t>(y);
        for (int x = 0; x < lines.width; ++x) {
            const int at = x * lines.bits, largest = (1 << lines.bits) - 1;
            const int value = row[at / 8] >> (8 - lines.bits - at % 8) & largest;
            if (value * 255 >= threshold * largest) out[x / 8] |= static_cast<std::uint8_t>(0x80 >> x % 8);
        }
    }
    return result;
}
