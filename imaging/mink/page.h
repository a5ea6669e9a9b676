// The image that the filters hand on: the caller's own rows, or new ones that take their place.
#pragma once

#include <cstring>
#include <memory>
#include <span>

#include "imaging/mink.h"
#include "imaging/pixel_rows.h"

enum class Shade { Black, White };

class Page {
  public:
    // The rows of a caller's image. Throws an ImageFilterError for an image that can't be one.
    explicit Page(const ZELK_IMG_INF& image);

    // New rows with undefined pixels; order and resolution are as in `model`.
    Page(const Page& model, int newWidth, int newHeight, int newBits);

    int width = 0;
    int height = 0;
    int bits = 0;
    std::size_t rowBytes = 0;  // rows are padded to 32 bits
    BYTE order = 0;            // ZELK_IMG_INF::orderRGB
    int dpiX = 0;
    int dpiY = 0;

    int DotsPerInch() const { return dpiX > 0 ? dpiX : 200; }  // the usual, where nobody says
    BYTE* Row(int y) const { return rows_ + static_cast<std::size_t>(y) * rowBytes; }
    std::span<BYTE> Rows(int first, int end) const { return {Row(first), Row(end)}; }
    PixelRows AsRows() const { return {rows_, rowBytes, width, height, bits}; }
    WritableRows AsWritable() const { return {rows_, rowBytes, width, height}; }
    bool IsNew() const { return own_ != nullptr; }
    const std::shared_ptr<BYTE[]>& Own() const { return own_; }

    // Pixels [from, end) of a row. Up to the last pixel means up to the row's end.
    void Paint(int y, int from, int end, Shade shade) const;

  private:
    std::shared_ptr<BYTE[]> own_;
    BYTE* rows_ = nullptr;
};

// `count` pixels of a row, between pages of the same depth.
void CopyPixels(const Page& source, int sourceX, int sourceY, const Page& target, int targetX, int targetY,
                int count);

Page WithBytes(const Page& page);  // a page of 16 shades with a byte for each

constexpr std::size_t PaddedRowBytes(int width, int bits) {
    return (static_cast<std::size_t>(width) * static_cast<std::size_t>(bits) + 31) / 32 * 4;
}

// A bitmap's header with its palette.
constexpr std::size_t BitmapHeaderBytes(int bits) {
    return 40 + (bits <= 8 ? std::size_t{4} << bits : 0);
}
void WriteBitmapHeader(BYTE* bitmap, int width, int height, int bits);

// Puts the page in the place of the caller's image; what doesn't fit there, and new bare rows, go into a
// block.
void Deliver(const Page& page, ZELK_IMG_INF& image);
// The page as a bitmap or as bare rows (dataDIB) in a movable block.
void DeliverInBlock(const Page& page, ZELK_IMG_INF& image);
