// Brisca's library for the pages of its scanners, "quorlip.dll": exposure, tones, the page on its backing, black and
// white, cleaning.
//
//     auto* median = FindExport<decltype(MedianFunc)>(quorlip, "MedianFunc");
//     median(&page, page.bits, nullptr);
//     if (IpGetLastError() != BriscaFine) ...
//
// Functions that take `output` write the new pixels there, which may be the image's own. Calls may run side by side.
#pragma once

#include "imaging/tones.h"
#include "makers/brisca/brisca_image.h"

// What went wrong in the last call of this thread.
DWORD IpGetLastError();

// ---- Tones. Brightness goes from 1 to 255, the more the lighter; 128 leaves a page as it is

struct ExposureBlock {
    enum Polarity : DWORD { Light = 1, Ink = 2 };

    DWORD size = 28;
    const DWORD* histogram = nullptr;  // how often there is each level, from 0 to 255
    DWORD histogramBytes = 1024;
    DWORD polarity = Light;  // what levels count
    LONG faint = 0;          // levels by which the page becomes darker, for faint print
};
// The brightness that puts paper and print at the same distance from the middle.
int Hist2Brightness(const ExposureBlock* block);

// Fills a tone table with `count` levels. `brightness`: the difference to 128 as a word, with countsInk where levels
// count ink. Contrast goes from 1 to 7, 4 changes nothing. The table is the same for all depths and modes.
inline constexpr DWORD countsInk = 0x10000;
void GetGammaData(BYTE* table, int count, int bits, DWORD mode, DWORD brightness, int contrast);

struct GammaBlock {
    DWORD size = 16;
    const ToneTable* tables[3] = {};  // red, green, blue; grey pages take the first
};
void GammaFuncEx(const BriscaImage* image, BYTE* output, const GammaBlock* block);

// ---- Single dots

// Each dot becomes the middle one of the nine around it, which removes dust and keeps edges.
struct MedianBlock {
    DWORD size = 16;
};
void MedianFunc(const BriscaImage* image, BYTE* output, const MedianBlock* block);

// ---- The page on its backing, which is darker

struct PageBlock {
    DWORD size = 40;
    LONG left = 0, top = 0, width = 0, lines = 0;  // an upright rectangle that holds the page
    LONG middleX = 0, middleY = 0;                 // of the page itself, in halves of a dot
    LONG pageWidth = 0, pageLines = 0;
    LONG angle = 0;  // clockwise, in 1/1000 degree
};
// 0 when none stands out: then it may fill the image.
int DetectWidth(const BriscaImage* image, PageBlock* page);

// ---- Black and white, from grey

struct BinaliseBlock {
    enum Mode : DWORD { BySliceLevel = 0, BySurroundings = 6 };

    DWORD size = 24;
    DWORD mode = BySliceLevel;
    DWORD variant = 0;       // 1 with BySurroundings
    DWORD sliceLevel = 0;    // light up to which a dot is black
    DWORD brightness = 128;  // with BySurroundings
};
void BinalizeRectEx(const BriscaImage* image, BYTE* output, const BinaliseBlock* block);
int BrightnessToSlicelevel(int darkness);  // darkness: 255 less the brightness

// ---- Black and white pages

struct BinFilterBlock {
    enum Filter : DWORD { Specks = 1, Holes = 2, ThinLines = 4 };

    DWORD size = 16;
    DWORD filters = 0;       // removes specks and holes, thickens thin lines
    DWORD largestSpeck = 0;  // dots
};
void BinFilter(const BriscaImage* image, BYTE* output, const BinFilterBlock* block);

// Whether there is hardly any print on the page.
inline constexpr DWORD usualPrintLevel = 128;
struct BlankPageBlock {
    DWORD size = 28;
    DWORD most = 20;  // print that a blank page may have, in parts of `whole`
    DWORD level =
        usualPrintLevel;  // light below which a dot is print; usually also what is darker than its paper
    DWORD whole = 1000;
    DWORD countsInk = 1;   // else levels count light
    DWORD innerArea = 80;  // percent of width and length that are looked at
};
int IsBlankPageEx2(const BriscaImage* image, const BlankPageBlock* block);
