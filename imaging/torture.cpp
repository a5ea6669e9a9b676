// Random images and settings for both libraries and the search for pages: torture [seconds] [seed]. Meant for the address
// sanitizer's build, which ends the program at the first byte out of place. The last line names the seed that brings a fault
// back.
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <random>

#include "imaging/leveret.h"
#include "imaging/page_search.h"
#include "imaging/testing/bitmap.h"
#include "platform/system/memory.h"
#include "platform/system/module.h"

namespace {

// Calls the exports of both libraries and FindPage with random pages and settings, and drops their
// answers, since only a stop by the sanitizer counts. main gives each seed a Torturer of its own,
// and Run draws all pages and settings from that one generator, so a round can be repeated without
// those before it. What a seed means therefore hangs on the sequence of draws: a Number call that
// is added, dropped or moved changes the rest of the round.
const HMODULE mink = LoadLibrary("mink.dll"), leveret = LoadLibrary("leveret.dll");

class Torturer {
  public:
    explicit Torturer(unsigned seed) : random_(seed) {}

    void Run() {
        Bitmap page = DrawPage(), other = DrawPage();
        // Both are drawn for this page, because some settings depend on its depth.
        ZELK_IMG_PRM first = DrawParameters(page), second = DrawParameters(page);
        int verdict = 0;
        const ColorDistinctionParams color{
            static_cast<WORD>(Number(300)), static_cast<WORD>(Number(90)), static_cast<BYTE>(Number(2)), {}};
        const BlankDistinctionParams blank{
            1, static_cast<BYTE>(Number(256)), 20, static_cast<WORD>(Number(90)), {}};
        const ComposeParams side{static_cast<BYTE>(Number(5)), {}};
        ZELK_IMG_INF composed;

        FindExport<decltype(ImgFlt_Distin_Blank)>(mink, "ImgFlt_Distin_Blank")(&page.record, &first, &blank,
                                                                               &verdict);
        FindExport<decltype(ImgFltRecognizeControlSheet)>(mink, "ImgFltRecognizeControlSheet")(
            &page.record, Number(2), 0, Number(2));
        FindExport<decltype(ImgFlt_ComposeImg)>(mink, "ImgFlt_ComposeImg")(&page.record, &other.record, &side,
                                                                           &composed);
        Free(composed);
        // Takes size and depth from the record but the pixels from the bitmap's own bytes, so the
        // two must still agree at this point.
        Detect(page);
        // A quarter of the rounds take the call that gets both sets of settings, the others the
        // plain one with the first set.
        if (Number(4) == 0) {
            FindExport<decltype(ZELK_ImgFlt_Execute_With_Distin_CLBW)>(
                mink, "ZELK_ImgFlt_Execute_With_Distin_CLBW")(&page.record, &first, &second, &color,
                                                              &verdict);
        } else {
            FindExport<decltype(ZELK_ImgFlt_Execute)>(mink, "ZELK_ImgFlt_Execute")(&page.record, &first);
        }
        Free(page.record);
        AdjustPlanes();
    }

  private:
    // Gives 0 to end - 1, so `end` must be above 0. Number(4) == 0 is true about once in four.
    int Number(int end) { return static_cast<int>(random_() % static_cast<unsigned>(end)); }

    // Mostly small, sometimes a single row or column, sometimes very wide.
    int DrawSide() {
        // The first kind always gives a side of 1. The last is 20000 only once in 20, so about one
        // side in 140 may be that long.
        const int kinds[] = {1, 9, 40, 300, 300, 700, Number(20) ? 100 : 20000};
        return 1 + Number(kinds[Number(7)]);
    }

    Bitmap DrawPage() {
        constexpr int depths[] = {1, 4, 8, 24, 8, 24};
        constexpr int resolutions[] = {0, 10, 100, 200, 300, 600, 1 << 30};
        // Very wide pages get at most 40 rows, which keeps a round short: 20000 by 40 pixels of 24
        // bits are 2.4 million bytes.
        const int width = DrawSide(), height = width > 5000 ? 1 + Number(40) : DrawSide();
        Bitmap page(width, height, depths[Number(6)], resolutions[Number(7)]);
        page.record.dataUpDown = static_cast<BYTE>(Number(4) == 0);
        page.record.orderRGB = static_cast<BYTE>(Number(3));

        // Paper with a slanted edge and speckles, or noise.
        const int light = Number(256), dark = Number(256), left = Number(width), slant = Number(40) - 20;
        // One byte in speckles + 1 is random. 0 means none, 19 one in 20, and the 1 that a third
        // of the pages get makes half of all bytes random.
        const int speckles = Number(3) ? Number(20) : 1;
        const std::size_t rowBytes = page.RowBytes();
        for (int y = 0; y < height; y++) {
            const int edge = left + y * slant / 40;
            for (std::size_t i = 0; i < rowBytes; i++) {
                // Compares the first pixel of each byte with the edge, so at 1 bit the edge moves
                // in steps of 8 pixels. The padding is filled as well.
                const bool paper = static_cast<int>(i * 8 / page.record.bitsPixel) > edge;
                page.Row(y)[i] = static_cast<BYTE>(speckles && Number(speckles + 1) == 0 ? Number(256)
                                                   : paper                               ? light
                                                                                         : dark);
            }
        }
        return page;
    }

    // Any byte may hold anything, but most are as drivers set them.
    ZELK_IMG_PRM DrawParameters(const Bitmap& page) {
        ZELK_IMG_PRM p;
        // Sets a switch in about a third of the cases.
        const auto flag = [&] { return static_cast<BYTE>(Number(3) == 0); };
        p.deskew = static_cast<BYTE>(Number(3));
        p.smoothing = flag();
        p.deskewAngle = Number(800) / 1000.0 - 0.4;
        p.fixSizeX = static_cast<DWORD>(Number(3) ? 0 : Number(900));
        p.fixSizeY = static_cast<DWORD>(Number(3) ? 0 : Number(900));
        p.fixedPosition = static_cast<BYTE>(Number(4));
        p.crop = static_cast<BYTE>(Number(3));
        // Walks through the corners as if they were an array, so the members from cropTopX to
        // cropRitY must stay LONGs without anything between them. Most get -200 to 699, and one in
        // 30 gets any 32-bit value.
        for (LONG* corner = &p.cropTopX; corner <= &p.cropRitY; corner++) {
            *corner = Number(30) ? Number(900) - 200 : static_cast<LONG>(random_());
        }
        constexpr BYTE modes[] = {0, 1, 2, 3, 99, 99, 7};
        p.binaryMode = modes[Number(7)];
        // Some settings are drawn only for depths that suit them and are 0 for the others, here
        // for all but 4 and 8 bits.
        p.whiteLevel = page.record.bitsPixel == 4 || page.record.bitsPixel == 8 ? flag() : BYTE{0};
        p.gamma = page.record.bitsPixel == 1 ? BYTE{0} : flag();
        p.bright = static_cast<BYTE>(Number(256));
        p.contrast = static_cast<BYTE>(Number(256));
        p.threshold = static_cast<BYTE>(Number(256));
        p.halftoneKind = static_cast<BYTE>(Number(6));
        p.dth_level = static_cast<BYTE>(Number(6));
        for (ZELK_SUB_PRM& area : p.subAreas) {
            area.enable = static_cast<BYTE>(Number(8) == 0);
            area.dwLeft = static_cast<DWORD>(Number(200));
            area.dwTop = static_cast<DWORD>(Number(200));
            area.dwWidth = static_cast<DWORD>(Number(200));
            area.dwHeight = static_cast<DWORD>(Number(200));
            area.binaryMode = flag();
            area.halftoneKind = static_cast<BYTE>(Number(6));
        }
        // Stays 0 where a page of more than 1 bit keeps its levels, and is 0 to 11 otherwise.
        p.noise_matrix =
            static_cast<WORD>(p.binaryMode == KeepLevels && page.record.bitsPixel > 1 ? 0 : Number(12));
        p.noise_kind = flag();
        p.flip_H = flag();
        p.autoBdrRmvl = flag();
        p.invert = page.record.bitsPixel == 24 ? BYTE{0} : flag();
        p.blackLevel = static_cast<BYTE>(Number(256));
        p.borderInterval = static_cast<WORD>(Number(3) ? 0 : Number(500));
        p.lmtABR = Number(60) - 2;
        p.maskSide = static_cast<BYTE>(Number(3));
        p.maskWidth = static_cast<WORD>(Number(1000));
        p.chgResolution = static_cast<WORD>(Number(300));
        p.knowsSize = flag() ? sizeIsKnown : BYTE{0};
        p.trimsHalfDots = flag();
        p.paperWidth = static_cast<WORD>(Number(900));
        p.paperLines = static_cast<WORD>(Number(900));
        p.isOnWhite = flag();
        return p;
    }

    void Detect(Bitmap& page) {
        double angle;
        PageCorners corners;
        SIZE size;
        const auto width = static_cast<int>(page.record.dwWidth);
        // Rows without padding, so that the depth comes out.
        const int rowBytes = (width * page.record.bitsPixel + 7) / 8;
        // The copy is exactly as long as the rows it is said to hold, so a read past the last one
        // leaves the allocation and the sanitizer sees it. A row without padding is never longer
        // than a padded one, so the copying itself stays inside the bitmap.
        const std::vector<BYTE> pixels(
            page.Row(0), page.Row(0) + static_cast<std::size_t>(rowBytes) * page.record.dwHeight);
        FindExport<decltype(CalcDetectSkew)>(leveret, "CalcDetectSkew")(
            width, static_cast<int>(page.record.dwHeight), rowBytes, pixels.data(), &angle, &corners, &size,
            Number(2), static_cast<DWORD>(Number(6) | Number(256) << 16));
        // Of the depths that DrawPage makes, FindPage gets 1, 8 and 24 bits.
        if (page.record.bitsPixel == 4) return;
        const PixelRows rows{pixels.data(), static_cast<std::size_t>(rowBytes), width,
                             static_cast<int>(page.record.dwHeight), page.record.bitsPixel};
        FindPage(rows, Number(400), Number(2));
    }

    void AdjustPlanes() {
        // `lines` may be 0, which tries the call with no data at all.
        const int width = 1 + Number(600), lines = Number(5), mode = Number(3);
        // Shared planes take two bytes a pixel and the others three: 600 pixels and 4 lines make
        // 4800 or 7200 bytes.
        std::vector<BYTE> planes(static_cast<std::size_t>(width * (mode == SharedPlanes ? 2 : 3) * lines));
        ColorMatrix matrix;
        // Factors may be any 32-bit value, far beyond what a real colour correction has.
        for (LONG& factor : matrix.m) factor = static_cast<LONG>(random_());
        matrix.shift = static_cast<LONG>(random_());
        FindExport<decltype(ZELK_ImgFlt_AdjustRGB)>(mink, "ZELK_ImgFlt_AdjustRGB")(
            planes.data(), width, lines, mode, Number(2), &matrix, &matrix);
    }

    static void Free(ZELK_IMG_INF& image) {
        // Only kind 1 has a handle to give back. Setting the kind to 0 makes a second call
        // harmless.
        if (image.outBuffKind == 1) GlobalFree(image.hOutBuff);
        image.outBuffKind = 0;
    }

    std::mt19937 random_;
};

}  // namespace

int main(int count, char** arguments) {
    const std::chrono::seconds time(count > 1 ? std::atoi(arguments[1]) : 10);
    unsigned seed = count > 2 ? static_cast<unsigned>(std::atoi(arguments[2])) : 1;
    const auto end = std::chrono::steady_clock::now() + time;
    // Runs at least one round, so "torture 0 17" tries seed 17 alone.
    do {
        // The seed is printed and flushed before its round, so it is already on the screen if the
        // round ends the program.
        std::printf("\rseed %u", seed);
        std::fflush(stdout);
        Torturer(seed++).Run();
    } while (std::chrono::steady_clock::now() < end);
    std::puts(": no fault");
}
