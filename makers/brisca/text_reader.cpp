/*
 * Turns parts of pages into pictures of light and lends out the library's one Tesseract engine to
 * read such pictures. The first ReadPrint creates the Reader, which loads its letters from the
 * library's own folder; later calls wait for its lock and use the same engine. A LightPicture has
 * the 8 bits per dot that ReadPrint expects.
 */
#include "makers/brisca/text_reader.h"

#include <omp.h>
#include <tesseract/baseapi.h>

#include <algorithm>
#include <mutex>
#include <string>

#include "platform/system/module.h"
#include "platform/system/paths.h"

#include <leptonica/allheaders.h>  // last: it defines TRUE and FALSE

namespace {

struct Reader {
    Reader() {
        const std::string path = ModulePath(ModuleFromAddress(reinterpret_cast<const void*>(&ModuleExports)));
        LoadLibrary(path.c_str());  // drivers let go of it after each page, and the reader stays
        const std::string folder = LinuxPath(FolderOf(path));
        // Tried only once: after a failure each ReadPrint answers false.
        isReady = engine.Init(folder.c_str(), "eng", tesseract::OEM_LSTM_ONLY) == 0;
        engine.SetVariable("debug_file", "/dev/null");  // else it complains when the program ends
        setMsgSeverity(L_SEVERITY_NONE);                // ... and about pages without letters
    }
    tesseract::TessBaseAPI engine;
    bool isReady = false;
    std::mutex lock;
};

int LightOf(const PixelRows& page, int x, int y) {
    const BYTE* row = page.Row(y);
    switch (page.bits) {
        // The leftmost dot is the highest bit: dot 10 is in byte 1, shifted by 5. Pages of 1 and 8
        // bits count ink and are inverted here.
        case 1: return row[x / 8] >> (7 - x % 8) & 1 ? 0 : 255;
        case 8: return 255 - row[x];
        default: return row[x * 3 + 1];  // green tells enough
    }
}

}  // namespace

LightPicture::LightPicture(const BriscaImage& image, const RECT& part, int reduced)
    : width(std::max<int>((part.right - part.left) / reduced, 1)),
      lines(std::max<int>((part.bottom - part.top) / reduced, 1)) {
    const PixelRows page = image.Rows();
    // Dots left over at the right and bottom are dropped: 1801 reduced by 2 become 900.
    levels.reserve(static_cast<std::size_t>(width) * static_cast<std::size_t>(lines));
    for (int top = part.top, line = 0; line < lines; ++line, top += reduced) {
        for (int left = part.left, dot = 0; dot < width; ++dot, left += reduced) {
            int light = 0;
            for (int y = top; y < top + reduced; ++y)
                for (int x = left; x < left + reduced; ++x) light += LightOf(page, x, y);
            levels.push_back(static_cast<BYTE>(light / (reduced * reduced)));
        }
    }
}

bool ReadPrint(const PixelRows& picture, int dotsPerInch,
               const std::function<void(tesseract::TessBaseAPI&)>& work) {
    static Reader reader;
    const std::lock_guard lock(reader.lock);
    if (!reader.isReady) return false;
    omp_set_max_active_levels(0);  // a few letters: threads would mostly wait for each other
    reader.engine.SetImage(picture.pixels, picture.width, picture.lines, 1,
                           static_cast<int>(picture.rowBytes));
    reader.engine.SetSourceResolution(dotsPerInch);
    // The lock is held meanwhile, so `work` must not call ReadPrint itself. What it sets in the
    // engine stays for the next caller.
    work(reader.engine);
    return true;
}
