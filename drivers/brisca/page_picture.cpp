/*
 * Turns a page into a Windows bitmap in memory, and on request writes it to a file with its file
 * header.
 */
#include "drivers/brisca/page_picture.h"

#include "imaging/dib.h"
#include "platform/system/files.h"

namespace brisca {

std::vector<std::uint8_t> MakeBitmap(const PageImage& page, int dotsPerInch, bool withFileHeader) {
    PixelRows rows = page.Rows();
    std::vector<std::uint8_t> light;
    if (page.bits < 24) {  // in bitmaps 0 is black
        light.assign(page.Row(0), page.Row(page.lines));
        for (std::uint8_t& byte : light) byte = static_cast<std::uint8_t>(~byte);
        // The rows now point into `light`, which must live until PackDib returns. Pages of 24 bits
        // are packed from their own dots.
        rows.pixels = light.data();
    }
    return PackDib(rows, dotsPerInch, withFileHeader);
}

bool SaveBitmap(const std::string& path, const PageImage& page, int dotsPerInch) {
    const std::vector<std::uint8_t> file = MakeBitmap(page, dotsPerInch, true);
    return WriteWholeFile(path, {reinterpret_cast<const char*>(file.data()), file.size()});
}

}  // namespace brisca
