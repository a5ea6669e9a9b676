/*
 * Wraps the caller's image as a Page without copying it, makes pages with rows of their own,
 * paints and copies pixels in them, and puts the finished page back. A wrapped page points into
 * the caller's buffer, so a filter that changes it in place changes the image itself. A page that
 * owns its rows has to be copied back or sent out in a block, and Deliver chooses which. It
 * measures the room by the caller's fields while they still tell the old size, so Describe must
 * come after that.
 */
#include "imaging/mink/page.h"

#include <algorithm>

#include "imaging/bits.h"
#include "imaging/row_bands.h"
#include "platform/system/memory.h"
#include "platform/system/page_memory.h"

// Up to this, a row's length in bits fits an int: 2^24 pixels of 24 bits are 402,653,184.
static constexpr DWORD longestSide = 1 << 24;

Page::Page(const ZELK_IMG_INF& image)
    : width(static_cast<int>(image.dwWidth)),
      height(static_cast<int>(image.dwHeight)),
      bits(image.bitsPixel),
      rowBytes(PaddedRowBytes(width, bits)),
      order(image.orderRGB),
      dpiX(static_cast<int>(std::min(image.imgDpiX, longestSide))),
      dpiY(static_cast<int>(std::min(image.imgDpiY, longestSide))),
      rows_(image.pOrgImg) {
    const bool knownDepth = bits == 1 || bits == 4 || bits == 8 || bits == 24;
    const auto usable = [](DWORD side) { return side > 0 && side <= longestSide; };
    if (!rows_ || !knownDepth || !usable(image.dwWidth) || !usable(image.dwHeight)) throw IMG_FLT_ERR_OTHERS;
    // The rows start behind header and palette, with 8 bits at 40 + 4 * 256 = 1064 bytes.
    if (image.dataDIB == 1) rows_ += BitmapHeaderBytes(bits);
}

// The initialisers read members set before them, so rowBytes must stay declared ahead of own_, and
// own_ ahead of rows_.
Page::Page(const Page& model, int newWidth, int newHeight, int newBits)
    : width(newWidth),
      height(newHeight),
      bits(newBits),
      rowBytes(PaddedRowBytes(newWidth, newBits)),
      order(model.order),
      dpiX(model.dpiX),
      dpiY(model.dpiY),
      own_(NewPageBuffer(rowBytes * static_cast<std::size_t>(newHeight))),
      rows_(own_.get()) {}

void Page::Paint(int y, int from, int end, Shade shade) const {
    if (from >= end) return;
    BYTE* row = Row(y);
    const bool white = shade == Shade::White;
    const bool toTheEnd = end == width;
    if (bits == 1) {
        // A set bit is black here, hence the negation.
        FillPixels(row, from, toTheEnd ? static_cast<int>(rowBytes * 8) : end, !white);
    } else if (bits == 4) {
        const BYTE value = white ? 0xFF : 0;
        // The left pixel of a byte is its high nibble. Pixels [3, 7) take the low half of byte 1,
        // all of byte 2 and the high half of byte 3.
        if (from % 2) {
            row[from / 2] = static_cast<BYTE>((row[from / 2] & 0xF0) | (value & 0x0F));
            from++;
        }
        const int whole = toTheEnd ? static_cast<int>(rowBytes) : end / 2;
        if (whole > from / 2) std::memset(row + from / 2, value, static_cast<std::size_t>(whole - from / 2));
        if (!toTheEnd && end % 2 && end > from) {
            row[end / 2] = static_cast<BYTE>((value & 0xF0) | (row[end / 2] & 0x0F));
        }
    } else if (order == 2 && bits == 24) {
        // In this order the first byte is the lightness, and 128 in the other two means no colour.
        for (int x = from; x < end; x++) {
            row[3 * x] = white ? 255 : 0;
            row[3 * x + 1] = row[3 * x + 2] = 128;
        }
    } else {
        const std::size_t pixelBytes = static_cast<std::size_t>(bits / 8);
        const std::size_t first = static_cast<std::size_t>(from) * pixelBytes;
        const std::size_t last = toTheEnd ? rowBytes : static_cast<std::size_t>(end) * pixelBytes;
        std::memset(row + first, white ? 255 : 0, last - first);
    }
}

Page WithBytes(const Page& page) {
    Page bytes(page, page.width, page.height, 8);
    for (int y = 0; y < page.height; y++) {
        // Times 17 spreads 0 to 15 over the full range: 8 becomes 136 and 15 becomes 255.
        for (int x = 0; x < page.width; x++)
            bytes.Row(y)[x] = static_cast<BYTE>((page.Row(y)[x / 2] >> (x % 2 ? 0 : 4) & 15) * 17);
    }
    return bytes;
}

void CopyPixels(const Page& source, int sourceX, int sourceY, const Page& target, int targetX, int targetY,
                int count) {
    const BYTE* from = source.Row(sourceY);
    BYTE* to = target.Row(targetY);
    // These pixels needn't start on a whole byte, so places are counted in bits: pixel 3 of 4 bits
    // starts at bit 12.
    if (source.bits < 8) {
        CopyBits(from, sourceX * source.bits, to, targetX * source.bits, count * source.bits);
    } else {
        const int pixelBytes = source.bits / 8;
        std::memcpy(to + targetX * pixelBytes, from + sourceX * pixelBytes,
                    static_cast<std::size_t>(count) * static_cast<std::size_t>(pixelBytes));
    }
}

void WriteBitmapHeader(BYTE* bitmap, int width, int height, int bits) {
    const auto put = [&](int offset, int bytes, int value) {
        // Low byte first: 600 goes out as 58 02 00 00 in hex.
        for (int i = 0; i < bytes; i++) bitmap[offset + i] = static_cast<BYTE>(value >> 8 * i);
    };
    // Header fields not set below stay 0, which means no compression and a full palette.
    std::memset(bitmap, 0, BitmapHeaderBytes(bits));
    put(0, 4, 40);
    put(4, 4, width);
    put(8, 4, height);
    put(12, 2, 1);
    put(14, 2, bits);
    if (bits == 24) return;
    const int last = (1 << bits) - 1;
    for (int i = 0; i <= last; i++) {
        // With 4 bits, entry 3 becomes 255 * 3 / 15 = 51. The fourth byte of an entry stays 0.
        const int grey = 255 * (bits == 1 ? last - i : i) / last;  // of two colours the first is white
        std::memset(bitmap + 40 + 4 * i, grey, 3);
    }
}

static void Describe(const Page& page, ZELK_IMG_INF& image) {
    image.dwWidth = static_cast<DWORD>(page.width);
    image.dwHeight = static_cast<DWORD>(page.height);
    image.bitsPixel = static_cast<BYTE>(page.bits);
    image.imgDpiX = static_cast<DWORD>(page.dpiX);
    image.imgDpiY = static_cast<DWORD>(page.dpiY);
}

// Behind the last pixels no old memory goes out.
static void ClearPadding(const Page& page) {
    // A 1-bit row of 600 pixels has 608 bits, so the last 8 are cleared.
    const int used = page.width * page.bits, all = static_cast<int>(page.rowBytes) * 8;
    for (int y = 0; y < page.height && used < all; y++) FillPixels(page.Row(y), used, all, false);
}

void Deliver(const Page& page, ZELK_IMG_INF& image) {
    const auto bytes = [](int width, int height, int bits) {
        return BitmapHeaderBytes(bits) + PaddedRowBytes(width, bits) * static_cast<std::size_t>(height);
    };
    const std::size_t room =
        bytes(static_cast<int>(image.dwWidth), static_cast<int>(image.dwHeight), image.bitsPixel);
    // A 24-bit bitmap of 100 by 100 has 30,040 bytes; the same page in 8 bits needs 1064 + 10,000
    // and fits, palette included.
    const bool fits = image.dataDIB == 1 && bytes(page.width, page.height, page.bits) <= room;
    if (page.IsNew() && !fits) return DeliverInBlock(page, image);
    if (image.dataDIB == 1) {
        if (page.bits != image.bitsPixel) {
            WriteBitmapHeader(image.pOrgImg, page.width, page.height, page.bits);
        } else {
            // At the same depth only width and height change, and the caller's palette stays.
            const DWORD size[] = {static_cast<DWORD>(page.width), static_cast<DWORD>(page.height)};
            std::memcpy(image.pOrgImg + 4, size, sizeof(size));
        }
        // A page that isn't new already has its rows in the caller's buffer.
        if (page.IsNew()) {
            ClearPadding(page);
            BYTE* const rows = image.pOrgImg + BitmapHeaderBytes(page.bits);
            ForRowBands(page.height, page.rowBytes, [&](int first, int end) {
                std::ranges::copy(page.Rows(first, end),
                                  rows + static_cast<std::size_t>(first) * page.rowBytes);
            });
        }
    }
    Describe(page, image);
    image.outBuffKind = 0;
}

void DeliverInBlock(const Page& page, ZELK_IMG_INF& image) {
    const std::size_t pixels = page.rowBytes * static_cast<std::size_t>(page.height);
    HGLOBAL block;
    // Whole rows go out below, padding included, so this must come first.
    ClearPadding(page);
    if (image.dataDIB == 1) {
        const std::size_t header = BitmapHeaderBytes(page.bits);
        block = GlobalAlloc(GMEM_MOVEABLE, header + pixels);
        BYTE* target = block ? static_cast<BYTE*>(GlobalLock(block)) : nullptr;
        if (!target) throw IMG_FLT_ERR_MEMORY;
        WriteBitmapHeader(target, page.width, page.height, page.bits);
        std::memcpy(target + header, page.Row(0), pixels);
        GlobalUnlock(block);
    } else {
        // This needs a page with rows of its own, as Own() is null for a wrapped image.
        block = LendToGlobal(page.Own(), pixels);
    }
    Describe(page, image);
    image.outBuffKind = 1;
    // The block isn't freed here; the caller gets it by this handle.
    image.hOutBuff = block;
}
