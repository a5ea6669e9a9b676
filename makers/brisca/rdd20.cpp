#include "makers/brisca/rdd20.h"

#include <iterator>
#include <vector>

#include "imaging/bits.h"
#include "makers/brisca/library.h"
#include "platform/system/module.h"

#include "imaging/bitonal/picture.h"  // last: it defines TRUE and FALSE

namespace {

Picture TakePicture(const BriscaImage& image) {
    const int dotsPerInch = static_cast<int>(image.xResolution);
    if (image.bitsPerSample == 1) return ToPicture(image.Rows(), dotsPerInch);
    const PixelRows page = image.Rows();
    const std::size_t rowBytes = BriscaBitRowBytes(image.width), step = image.samplesPerPixel;
    std::vector<BYTE> bits(rowBytes * image.lines), black(image.width);
    for (int y = 0; y < page.lines; ++y) {
        const BYTE* row = page.Row(y) + step / 2;  // green tells enough
        for (std::size_t x = 0; x < black.size(); ++x) black[x] = row[x * step] >> 7 == image.CountsInk();
        PackPixels(black.data(), page.width, bits.data() + static_cast<std::size_t>(y) * rowBytes);
    }
    return ToPicture({bits.data(), rowBytes, page.width, page.lines, 1}, dotsPerInch);
}

}  // namespace

// Letters go above their line more often than below it. Leptonica counts them, best at some 150 dots an inch.
int OcrRecognizeDirection(const BriscaImage* image) {
    int direction = UnknownDirection;
    Tried([&] {
        if (!image || !image->IsSound()) return false;
        constexpr DWORD lineOfText = 64;
        if (image->width < lineOfText || image->lines < lineOfText) return true;
        constexpr int enough = 150, reduced = 2, ofFour = 2;
        Picture page = TakePicture(*image);
        if (image->xResolution >= reduced * enough)
            page.reset(pixReduceRankBinary2(page.get(), ofFour, nullptr));
        l_float32 up = 0, left = 0;
        if (!page || pixOrientDetect(page.get(), &up, &left, 0, 0) != 0) return true;
        static const int reported = setMsgSeverity(L_SEVERITY_ERROR);  // not that it is unsure
        static_cast<void>(reported);
        l_int32 found = L_TEXT_ORIENT_UNKNOWN;
        makeOrientDecision(up, left, 0, 0, &found, 0);
        switch (found) {
            case L_TEXT_ORIENT_UP: direction = UprightText; break;
            case L_TEXT_ORIENT_LEFT: direction = TextTurnedLeft; break;
            case L_TEXT_ORIENT_DOWN: direction = TextUpsideDown; break;
            case L_TEXT_ORIENT_RIGHT: direction = TextTurnedRight; break;
        }
        return true;
    });
    return direction;
}

const ModuleExport moduleExports[] = {{"OcrRecognizeDirection", 0, ExportedFunction(&OcrRecognizeDirection)}};
const std::size_t moduleExportCount = std::size(moduleExports);
