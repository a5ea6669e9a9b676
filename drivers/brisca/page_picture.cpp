#include "drivers/brisca/page_picture.h"

#include "imaging/dib.h"
#include "platform/system/files.h"

namespace brisca {

bool SaveBitmap(const std::string& path, const PageImage& page, int dotsPerInch) {
    PixelRows rows{page.Row(0), page.rowBytes, page.width, page.lines, page.bits};
    std::vector<std::uint8_t> light;
    if (page.bits < 24) {  // in bitmaps 0 is black
        light.assign(page.Row(0), page.Row(page.lines));
        for (std::uint8_t& byte : light) byte = static_cast<std::uint8_t>(~byte);
        rows.pixels = light.data();
    }
    const std::vector<std::uint8_t> file = PackDib(rows, dotsPerInch, true);
    return WriteWholeFile(path, {reinterpret_cast<const char*>(file.data()), file.size()});
}

}  // namespace brisca
