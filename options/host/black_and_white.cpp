/*
 * Has mink.dll turn a grey page with 8 bits a pixel into one with a single bit, and throws if the
 * library is missing or reports an error.
 */
#include <stdexcept>

#include "options/host/host.h"
#include "platform/system/fill_in.h"
#include "platform/system/memory.h"
#include "platform/system/optional_library.h"

sim::Picture MakeBlackAndWhite(const sim::Picture& page, int dotsPerInch, ZELK_IMG_PRM filters) {
    // mink gets the copy's bytes, so the caller's page stays as it is.
    sim::Picture result = page;
    ZELK_IMG_INF image;
    image.pOrgImg = result.data.data();
    image.dwWidth = static_cast<DWORD>(page.width);
    image.dwHeight = static_cast<DWORD>(page.rows);
    image.bitsPixel = 8;
    image.dataDIB = 0;
    image.imgDpiX = image.imgDpiY = static_cast<DWORD>(dotsPerInch);
    static const OptionalLibrary mink("mink.dll", {"ZELK_ImgFlt_Execute"});
    if (!mink) throw std::runtime_error("mink.dll isn't there.");
    if (const int error = mink.Find<decltype(ZELK_ImgFlt_Execute)>("ZELK_ImgFlt_Execute")(&image, &filters))
        throw std::runtime_error(FillIn("mink.dll has failed with error %d.", {error}));

    result.bitsPerPixel = 1;
    // Needs a width that is a multiple of 8: 832 pixels give 104 bytes a row.
    result.rowBytes = static_cast<std::size_t>(page.width) / 8;
    const auto* bits = static_cast<const std::uint8_t*>(GlobalLock(image.hOutBuff));
    result.data.assign(bits, bits + image.dwHeight * result.rowBytes);
    GlobalUnlock(image.hOutBuff);
    // The output buffer is freed here, after its bytes are copied.
    GlobalFree(image.hOutBuff);
    return result;
}
