/*
 * Paints the picture stored in a page object onto a device context, reading it anew at each call.
 * DrawPagePicture takes the bytes from the object, ReadBitmap checks them and gives back header,
 * colours and a view of the rows, and GDI scales and paints these. The view points into the string
 * that DrawPagePicture holds, so the string has to live until the painting is done. Data that
 * fails a check gives an empty result, and nothing is painted.
 */
#include "installer/setup/wizard/page_picture.h"

#include <cstring>
#include <vector>

#include "platform/drawing/gdi.h"
#include "platform/drawing/rectangles.h"

namespace installer {

namespace {

struct PageBitmap {
    std::vector<std::byte> info;  // a BITMAPINFO with its colours
    std::string_view rows;
    int width = 0, height = 0;
};

// "\7TBitmap", the size in 4 bytes, a bitmap file. Nothing for other kinds and for damaged ones.
PageBitmap ReadBitmap(std::string_view data) {
    constexpr std::string_view kind = "\7TBitmap";
    constexpr std::size_t sizeField = 4;
    if (!data.starts_with(kind) || data.size() < kind.size() + sizeField) return {};
    data.remove_prefix(kind.size() + sizeField);

    BITMAPFILEHEADER file;
    BITMAPINFOHEADER header;
    if (data.size() < sizeof file + sizeof header) return {};
    std::memcpy(&file, data.data(), sizeof file);
    std::memcpy(&header, data.data() + sizeof file, sizeof header);
    constexpr int largestSide = 4096, mostColors = 256;
    const int height = std::abs(header.biHeight);
    const bool isUsual = header.biSize == sizeof header && header.biCompression == BI_RGB &&
                         header.biWidth > 0 && header.biWidth <= largestSide && height > 0 &&
                         height <= largestSide && header.biBitCount <= 32 && header.biClrUsed <= mostColors;
    // Rows are padded to whole 4 bytes: 10 pixels of 24 bits are 240 bits, (240 + 31) / 32 = 8
    // units, 32 bytes.
    const std::size_t rowSize = (std::size_t(header.biWidth) * header.biBitCount + 31) / 32 * 4;
    if (!isUsual || file.bfOffBits > data.size() || data.size() - file.bfOffBits < rowSize * height)
        return {};

    PageBitmap bitmap{.info = std::vector<std::byte>(sizeof header + mostColors * sizeof(RGBQUAD)),
                      .rows = data.substr(file.bfOffBits),
                      .width = header.biWidth,
                      .height = height};
    // Header and colours end where the rows begin, and info has room for 1064 bytes of them. Rows
    // at 54 give 54 - 14 = 40 bytes, the header alone.
    const std::size_t described = std::min<std::size_t>(
        file.bfOffBits - std::min<std::size_t>(file.bfOffBits, sizeof file), bitmap.info.size());
    std::memcpy(bitmap.info.data(), data.data() + sizeof file, described);
    return bitmap;
}

}  // namespace

void DrawPagePicture(HDC dc, const RECT& area, const PageObject& image) {
    const std::string data = image.Text("Picture.Data");
    const PageBitmap bitmap = ReadBitmap(data);
    if (bitmap.info.empty()) return;
    const bool stretches = image.IsTrue("Stretch");
    const int width = stretches ? Width(area) : bitmap.width;
    const int height = stretches ? Height(area) : bitmap.height;
    const bool isCentred = image.IsTrue("Center") && !stretches;
    // A bitmap wider than the area gets a negative offset and sticks out evenly: (100 - 140) / 2 =
    // -20.
    const int x = area.left + (isCentred ? (Width(area) - width) / 2 : 0);
    const int y = area.top + (isCentred ? (Height(area) - height) / 2 : 0);
    SetStretchBltMode(dc, HALFTONE);
    StretchDIBits(dc, x, y, width, height, 0, 0, bitmap.width, bitmap.height, bitmap.rows.data(),
                  reinterpret_cast<const BITMAPINFO*>(bitmap.info.data()), DIB_RGB_COLORS, SRCCOPY);
}

}  // namespace installer
