/*
 * Helps engines with a page's settings: ExpectKind refuses modes that don't go with their depth,
 * FillInExposures replaces missing exposures, and the two WriteDown functions put what was asked
 * for into an INI file. These work on their arguments alone and keep no state. Both writers use
 * the section "0" of the file that they are given.
 */
#include "engines/common/scan_parameters.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "engines/common/engine_call.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"

void WriteDown(const EngineScanParam& page, bool isFast, const std::string& file) {
    // Reads two bytes at a fixed place of the structure, so the offsets depend on its packed
    // layout. They are copied because some places are odd, such as 65, where a WORD can't simply
    // be pointed at.
    const auto word = [&](std::size_t offset) {  // of what isn't the same in all engines
        WORD value = 0;
        std::memcpy(&value, reinterpret_cast<const BYTE*>(&page) + offset, sizeof(value));
        return value;
    };
    // The different field types become int here, so one loop can turn them into text; isFast is
    // written as 0 or 1.
    const std::pair<const char*, int> values[] = {
        {"Top", page.Top},
        {"Left", page.Left},
        {"Width", page.Width},
        {"Length", page.Length},
        {"PixelNum", page.PixelNum},
        {"LineNum", page.LineNum},
        {"ScanMode", page.ScanMode},
        {"ScanMethod", page.ScanMethod},
        {"BitsPerPixel", page.BitsPerPixel},
        {"ScanSpeed", page.ScanSpeed},
        {"Contrast", page.Contrast},
        {"Brightness", page.Brightness},
        {"HTPatternNo", page.HTPatternNo},
        {"Highlight", page.Highlight},
        {"Shadow", page.Shadow},
        {"ColorFilter", page.ColorFilter},
        {"Invert", page.Invert},
        {"ReadStatus", page.ReadStatus},
        {"ExtParam2", word(69)},
        {"ExtScanParam", page.ExtScanParam},
        {"RExposure", page.RExposure},
        {"GExposure", page.GExposure},
        {"BExposure", page.BExposure},
        {"XRes", page.XResolution},
        {"YRes", page.YResolution},
        {"RGain", word(36)},
        {"GGain", word(38)},
        {"BGain", word(40)},
        {"lensPosition", word(42)},
        {"ExtIndex", word(65)},
        {"ExtSize", word(67)},
        {"Quality", isFast},
    };
    IniValues texts;
    for (const auto& [name, value] : values) texts.emplace_back(name, std::to_string(value));
    // The result isn't looked at: the call also fails when the folder is there already, which is
    // the usual case.
    CreateDirectory(FolderOf(file).c_str(), nullptr);
    WriteIniValues("0", texts, file.c_str());
}

// Colour that isn't scanned line by line may also come in three passes, grey each.
void ExpectKind(const EngineScanParam& page) {
    constexpr int wrongMode = 117;
    constexpr std::pair<int, int> kinds[] = {{engine::LineArt, 1}, {engine::Halftone, 1},
                                             {engine::Grey, 8},    {engine::Colour, 8},
                                             {engine::Colour, 24}, {engine::ColourByLine, 24}};
    // Mode and depth have to match as a pair. Colour with 8 bits passes as one of three passes,
    // while Grey with 24 bits throws 117.
    if (std::ranges::find(kinds, std::pair<int, int>(page.ScanMode, page.BitsPerPixel)) == std::end(kinds))
        throw EngineError{wrongMode};
}

void FillInExposures(EngineScanParam& page) {
    // In percent; 0 stands for "not set" and becomes 100. Colours are filled in one by one, so 0,
    // 80, 0 becomes 100, 80, 100.
    const auto filledIn = [](WORD percent) { return percent ? percent : WORD{100}; };
    page.RExposure = filledIn(page.RExposure);
    page.GExposure = filledIn(page.GExposure);
    page.BExposure = filledIn(page.BExposure);
}

void WriteDownMatrix(std::span<const int, 9> coefficients, const std::string& file) {
    IniValues texts;
    // The number is taken from the size before the entry is added, so the names run from
    // ColorMatrix1 to ColorMatrix9. Unlike WriteDown, this makes no folder itself.
    for (const int coefficient : coefficients)
        texts.emplace_back("ColorMatrix" + std::to_string(texts.size() + 1), std::to_string(coefficient));
    WriteIniValues("0", texts, file.c_str());
}
