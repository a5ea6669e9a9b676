/*
 * Creates bitmaps and fills them from the caller's bits. A Bitmap holds its content either as a
 * stored record, just as it came, or as a Cairo image. CreateDIBitmap stores the record when it
 * can, and Bitmap::image() converts it the first time somebody needs the image, so pictures that
 * are only copied from needn't be converted. SetDIBits and SetBitmapBits write through image() and
 * therefore end the stored form.
 */
#include <cstring>

#include "platform/drawing/bitmap_rows.h"

namespace {

// Cairo makes no image surface with a longer side.
constexpr int largestSide = 32767;

std::shared_ptr<Bitmap> FindBitmap(HBITMAP handle) {
    auto bitmap = FindHandle<Bitmap>(handle);
    if (!bitmap) SetLastError(ERROR_INVALID_HANDLE);
    return bitmap;
}

HBITMAP NewBitmap(int width, int height, int bitsPixel) {
    // The depth is only noted in the Bitmap; the image has 32-bit pixels in any case.
    if (width <= 0 || height <= 0 || width > largestSide || height > largestSide)
        return Fail(ERROR_INVALID_PARAMETER);
    return AddHandle(std::make_shared<Bitmap>(CreateImage(width, height), bitsPixel));
}

// A copy of the caller's picture; no value when that isn't one that we can read.
std::optional<StoredPicture> Store(const BITMAPINFO* info, const void* bits) {
    // Only the check counts here; the rows themselves are dropped. It must come first, because the
    // sizes below are computed from the header.
    if (!BitmapRows::Of(info, bits)) return std::nullopt;
    const BITMAPINFOHEADER& header = info->bmiHeader;
    const std::size_t colors = header.biBitCount <= 8 ? DibColors(header) : 0;
    StoredPicture picture;
    picture.record.resize(header.biSize / 4 + 256);  // colours that a short table leaves out are black
    std::memcpy(picture.record.data(), info, header.biSize + colors * sizeof(RGBQUAD));
    const auto* first = static_cast<const BYTE*>(bits);
    // Whole padded rows are taken: 10 pixels of 24 bits need 32 bytes, so 5 rows are 160 bytes.
    picture.bits.assign(first,
                        first + DibStride(header.biWidth, header.biBitCount) * std::abs(header.biHeight));
    return picture;
}

// The range of rows that a call names, as the record counts them.
int RowFromTop(const BITMAPINFOHEADER& header, int height, int row) {
    // Mirroring is its own inverse, so this serves both ways: of 100 rows, row 0 is 99 from the
    // top, and 99 is 0.
    return header.biHeight > 0 ? height - 1 - row : row;
}

}  // namespace

SIZE Bitmap::size() const {
    // Answered from the record, so that asking for the size doesn't convert the picture. The
    // height is negative when the top row comes first.
    if (stored_) return {stored_->info()->bmiHeader.biWidth, std::abs(stored_->info()->bmiHeader.biHeight)};
    return {cairo_image_surface_get_width(image_.get()), cairo_image_surface_get_height(image_.get())};
}

const CairoSurface& Bitmap::image() {
    if (image_) return image_;
    const SIZE whole = size();
    // A record may be larger than an image can be. Drawing then gets a single pixel, while stored_
    // stays and still answers size() and RowsOf().
    if (whole.cx > largestSide || whole.cy > largestSide) return image_ = CreateImage(1, 1);
    image_ = CreateImage(whole.cx, whole.cy);
    Pixels pixels(image_.get());
    BitmapRows rows = RowsOf(*this);
    for (int y = 0; y < whole.cy; y++) ToPixels(rows.row(y), rows.channels(), pixels.row(y), whole.cx);
    // Only now, since `rows` reads from the stored bits. From here on size() asks the image.
    stored_.reset();
    return image_;
}

HBITMAP CreateBitmap(int width, int height, UINT, UINT bitsPixel, const void* bits) {
    HBITMAP bitmap = NewBitmap(width, height, static_cast<int>(bitsPixel));
    // The largest size sets no limit, so `bits` must hold all rows of the bitmap.
    if (bitmap && bits) SetBitmapBits(bitmap, 0xFFFFFFFF, bits);
    return bitmap;
}

HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height) {
    auto device = FindHandle<DeviceContext>(dc);
    // A new memory device has the 1-bit NoBitmap selected, so this gives a 1-bit bitmap until
    // another one is selected there.
    return NewBitmap(width, height, device && device->inMemory() ? device->bitmap.object->bitsPixel : 32);
}

HBITMAP CreateDIBitmap(HDC dc, const BITMAPINFOHEADER* header, DWORD flags, const void* bits,
                       const BITMAPINFO* info, UINT usage) {
    if (!header) return Fail(ERROR_INVALID_PARAMETER);
    // The record can stand for the bitmap only if both have the same size; the sign of the height
    // just tells the order of rows.
    const bool isWhole = flags & CBM_INIT && info && info->bmiHeader.biWidth == header->biWidth &&
                         std::abs(info->bmiHeader.biHeight) == std::abs(header->biHeight);
    if (auto picture = isWhole ? Store(info, bits) : std::nullopt)
        return AddHandle(std::make_shared<Bitmap>(std::move(*picture)));
    HBITMAP bitmap = NewBitmap(header->biWidth, std::abs(header->biHeight), 32);
    if (!bitmap || !(flags & CBM_INIT)) return bitmap;
    if (SetDIBits(dc, bitmap, 0, std::abs(header->biHeight), bits, info, usage)) return bitmap;
    // The caller gets no handle on failure, so nobody else could delete the bitmap.
    DeleteObject(bitmap);
    return 0;
}

int SetDIBits(HDC, HBITMAP handle, UINT firstRow, UINT rowCount, const void* bits, const BITMAPINFO* info,
              UINT) {
    auto bitmap = FindBitmap(handle);
    if (!bitmap || !info) return 0;
    // The bits hold only the rows that are set.
    BITMAPINFOHEADER header = info->bmiHeader;
    int height = std::abs(header.biHeight);
    if (firstRow >= static_cast<UINT>(height)) return 0;
    // The check above keeps this unsigned subtraction from wrapping.
    rowCount = std::min(rowCount, height - firstRow);
    auto rows = BitmapRows::Of(info, bits, static_cast<int>(rowCount));
    if (!rows) return Fail(ERROR_INVALID_PARAMETER);

    Pixels pixels(bitmap->image().get());
    int width = std::min(rows->width(), pixels.width());
    for (UINT i = 0; i < rowCount; i++) {
        // Two mirrorings, one in the bitmap and one in the band of bits. With the lowest row
        // first, 100 rows in the bitmap, firstRow 10 and rowCount 5, i = 0 goes to y = 89 and
        // comes from row 4 of the band, the first in memory.
        int y = RowFromTop(header, pixels.height(), static_cast<int>(firstRow + i));
        // The bitmap may be lower than the record says. Such rows are skipped but still count in
        // the result.
        if (y < 0 || y >= pixels.height()) continue;
        int from = RowFromTop(header, static_cast<int>(rowCount), static_cast<int>(i));
        ToPixels(rows->row(from), rows->channels(), pixels.row(y), width);
    }
    return static_cast<int>(rowCount);
}

// --- Bits in the bitmap's own depth ---

namespace {

std::size_t OwnStride(const Bitmap& bitmap, int width) {
    // Rows are padded to 2 bytes here, not to 4 as in DibStride: 10 pixels of 1 bit take 2 bytes,
    // 3 pixels of 24 bits take 10.
    return (static_cast<std::size_t>(width) * bitmap.bitsPixel + 15) / 16 * 2;
}

}  // namespace

LONG SetBitmapBits(HBITMAP handle, DWORD size, const void* bits) {
    auto bitmap = FindBitmap(handle);
    if (!bitmap || !bits) return 0;
    Pixels pixels(bitmap->image().get());
    std::size_t stride = OwnStride(*bitmap, pixels.width());
    // Only whole rows are set; a rest of `size` that is shorter than a row is ignored.
    int rows = static_cast<int>(std::min<std::size_t>(pixels.height(), size / stride));
    for (int y = 0; y < rows; y++) {
        const BYTE* row = static_cast<const BYTE*>(bits) + stride * y;
        if (bitmap->bitsPixel == 1) {
            // The highest bit of each byte is the leftmost pixel, and a set bit is white.
            for (int x = 0; x < pixels.width(); x++)
                pixels.row(y)[x] = row[x / 8] >> (7 - x % 8) & 1 ? 0xFFFFFF : 0;
        } else {
            ToPixels(row, bitmap->bitsPixel / 8, pixels.row(y), pixels.width());
        }
    }
    return static_cast<LONG>(stride * rows);
}
