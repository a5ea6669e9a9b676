/*
 * Writes pixel rows as device-independent bitmaps, with or without a file header, and reads them
 * back. Both ways take the parts in the order file header, info header, colours, pixels, and turn
 * rows upside down where the bitmap has its lowest line first. CopyRow serves both, since swapping
 * the outer colours of a 24-bit pixel undoes itself. Writing relies on a buffer of exactly the
 * size PackedDibSize gives. Reading takes nothing from the input on trust: each record is checked
 * against the bytes left, and anything unfit yields an empty result.
 */
#include "imaging/dib.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

namespace {

// Bitmaps give their resolution per metre: 300 dots per inch are stored as 11811, which rounds
// back to 300.
constexpr double inchesPerMetre = 1000 / 25.4;
constexpr DWORD coreHeaderSize = 12;

std::size_t ColourCount(int bits) {
    return bits <= 8 ? std::size_t{1} << bits : 0;
}

// Leaves the padding at the end of the target row alone.
void CopyRow(const std::uint8_t* from, std::uint8_t* to, int width, int bits) {
    if (bits != 24) {
        std::memcpy(to, from, (static_cast<std::size_t>(width) * static_cast<std::size_t>(bits) + 7) / 8);
        return;
    }
    for (int x = 0; x < width; ++x, from += 3, to += 3) {
        to[0] = from[2];
        to[1] = from[1];
        to[2] = from[0];
    }
}

// Takes records from the front of bytes that may end too early.
class Reader {
  public:
    explicit Reader(std::span<const std::uint8_t> bytes) : left_(bytes) {}

    // When too few bytes are left, neither the record nor the position changes. A `size` below
    // that of the record fills only its beginning; it must not be larger.
    template <typename Record>
    bool Take(Record& record, std::size_t size = sizeof(Record)) {
        if (left_.size() < size) return false;
        std::memcpy(static_cast<void*>(&record), left_.data(), size);
        left_ = left_.subspan(size);
        return true;
    }
    std::span<const std::uint8_t> Left() const { return left_; }

  private:
    std::span<const std::uint8_t> left_;
};

struct CoreHeader {
    WORD width, height, planes, bits;
};

// The size in front tells which header follows; any but these two is refused. Fields that the
// short one lacks keep what the caller's header held.
bool ReadHeader(Reader& reader, BITMAPINFOHEADER& header) {
    if (!reader.Take(header.biSize)) return false;
    if (header.biSize != coreHeaderSize) {
        std::uint8_t rest[sizeof header - sizeof header.biSize];
        if (header.biSize != sizeof header || !reader.Take(rest)) return false;
        std::memcpy(reinterpret_cast<std::uint8_t*>(&header) + sizeof header.biSize, rest, sizeof rest);
        return true;
    }
    CoreHeader core;
    if (!reader.Take(core)) return false;
    header.biWidth = core.width;
    header.biHeight = core.height;
    header.biBitCount = core.bits;
    return true;
}

bool ReadColours(Reader& reader, const BITMAPINFOHEADER& header, std::vector<RGBQUAD>& colours) {
    const std::size_t most = ColourCount(header.biBitCount);
    // 0 stands for the full number. A 4-bit bitmap may bring just 5 colours, but the table still
    // gets 16 entries, so that each pixel value has one.
    const std::size_t count = header.biClrUsed ? header.biClrUsed : most;
    if (count > 256) return false;
    colours.resize(std::max(count, most));  // a pixel may have any value
    // The short header goes with colours of three bytes, without the fourth that RGBQUAD has.
    const std::size_t size = header.biSize == coreHeaderSize ? 3 : sizeof(RGBQUAD);
    for (std::size_t i = 0; i < count; ++i)
        if (!reader.Take(colours[i], size)) return false;
    // Cleared only after they were read, because the pixels may follow right behind them.
    if (most == 0) colours.clear();  // only hints for displays with few colours
    return true;
}

}  // namespace

// Points into `pixels`, so the result is good only while this Dib lives and its pixels aren't
// reallocated.
PixelRows Dib::Rows() const {
    return {pixels.data(), DibRowBytes(width, bits), width, lines, bits};
}

std::size_t PackedDibSize(const PixelRows& rows, bool withFileHeader) {
    return (withFileHeader ? sizeof(BITMAPFILEHEADER) : 0) + sizeof(BITMAPINFOHEADER) +
           ColourCount(rows.bits) * sizeof(RGBQUAD) +
           DibRowBytes(rows.width, rows.bits) * static_cast<std::size_t>(rows.lines);
}

std::vector<std::uint8_t> PackDib(const PixelRows& rows, int dotsPerInch, bool withFileHeader) {
    std::vector<std::uint8_t> bytes(PackedDibSize(rows, withFileHeader));
    PackDib(rows, dotsPerInch, withFileHeader, bytes);
    return bytes;
}

// `to` must have exactly PackedDibSize bytes: the file size and the place of the pixels are worked
// out from its length.
void PackDib(const PixelRows& rows, int dotsPerInch, bool withFileHeader, std::span<std::uint8_t> to) {
    const std::size_t rowBytes = DibRowBytes(rows.width, rows.bits), colours = ColourCount(rows.bits);
    const std::size_t imageSize = rowBytes * static_cast<std::size_t>(rows.lines);
    BITMAPINFOHEADER header;
    header.biWidth = rows.width;
    header.biHeight = rows.lines;
    header.biBitCount = static_cast<WORD>(rows.bits);
    header.biSizeImage = static_cast<DWORD>(imageSize);
    header.biXPelsPerMeter = header.biYPelsPerMeter =
        static_cast<LONG>(std::lround(dotsPerInch * inchesPerMetre));

    std::uint8_t* at = to.data();
    if (withFileHeader) {
        BITMAPFILEHEADER file;
        file.bfSize = static_cast<DWORD>(to.size());
        file.bfOffBits = static_cast<DWORD>(to.size() - imageSize);
        std::memcpy(at, &file, sizeof file);
        at += sizeof file;
    }
    std::memcpy(at, &header, sizeof header);
    at += sizeof header;
    for (std::size_t i = 0; i < colours; ++i, at += sizeof(RGBQUAD)) {
        // An even scale of greys from black to white: 0, 17, 34 and so on up to 255 for 16
        // colours, just 0 and 255 for two.
        std::fill_n(at, 3, static_cast<std::uint8_t>(i * 255 / (colours - 1)));
        at[3] = 0;
    }
    const std::size_t last = std::min<std::size_t>(4, rowBytes);  // which may end behind the row
    for (int y = rows.lines; y-- > 0; at += rowBytes) {
        // Clears the padding before the pixels are copied, as these four bytes may hold pixels
        // too.
        std::fill_n(at + rowBytes - last, last, std::uint8_t{0});
        CopyRow(rows.Row(y), at, rows.width, rows.bits);
    }
}

std::optional<Dib> ReadDib(std::span<const std::uint8_t> bytes) {
    Reader reader(bytes);
    BITMAPFILEHEADER file;
    // A bitmap without file header begins with the size of its info header, 12 or 40, which can't
    // be taken for a 'B', 66.
    const bool isFile = bytes.size() >= 2 && bytes[0] == 'B' && bytes[1] == 'M';
    if (isFile && !reader.Take(file)) return {};

    BITMAPINFOHEADER header;
    Dib dib;
    if (!ReadHeader(reader, header) || header.biCompression != BI_RGB) return {};
    constexpr int depths[] = {1, 4, 8, 24};
    if (std::ranges::find(depths, header.biBitCount) == std::end(depths)) return {};
    if (!ReadColours(reader, header, dib.colours)) return {};

    std::span<const std::uint8_t> rows = reader.Left();
    // With no offset given, the pixels are taken to follow the colours.
    if (isFile && file.bfOffBits != 0) {
        if (file.bfOffBits > bytes.size()) return {};
        rows = bytes.subspan(file.bfOffBits);
    }
    // Checked before std::abs, which has no result for the lowest LONG, and small enough for the
    // sizes below to fit into 64 bits.
    constexpr LONG largest = 1 << 20;
    if (header.biWidth <= 0 || header.biWidth > largest || header.biHeight == 0 ||
        header.biHeight < -largest || header.biHeight > largest)
        return {};
    dib.width = header.biWidth;
    dib.lines = std::abs(header.biHeight);
    dib.bits = header.biBitCount;
    dib.dotsPerInch = static_cast<int>(std::lround(header.biXPelsPerMeter / inchesPerMetre));
    const std::size_t rowBytes = DibRowBytes(dib.width, dib.bits);
    // Comes before the memory is taken, so a header can't ask for more than the input holds. The
    // last row too must be there with its padding.
    if (rows.size() / rowBytes < static_cast<std::size_t>(dib.lines)) return {};

    dib.pixels.resize(rowBytes * static_cast<std::size_t>(dib.lines));
    for (int y = 0; y < dib.lines; ++y) {
        const int stored = header.biHeight > 0 ? dib.lines - 1 - y : y;
        CopyRow(rows.data() + rowBytes * static_cast<std::size_t>(stored),
                dib.pixels.data() + rowBytes * static_cast<std::size_t>(y), dib.width, dib.bits);
    }
    return dib;
}
