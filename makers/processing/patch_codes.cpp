#include <vector>

#include "imaging/patch_codes.h"
#include "makers/processing/detectors.h"

// Bars lie across the page. Columns all over it are read, from top to bottom.
void PatchcodeDetection::Process(Page& page) {
    constexpr int dark = 128;
    const Pixels& pixels = page.pixels;
    const int step = PatchCodeSearch::Step(pixels.DotsPerInch());
    std::vector<BYTE> levels(pixels.Width());
    std::vector<std::vector<BYTE>> columns((levels.size() + step - 1) / step);  // 1: dark
    for (int y = 0; y < pixels.Rows(); ++y) {
        pixels.GetLevels(y, levels.data());
        for (std::size_t i = 0; i < columns.size(); ++i) columns[i].push_back(levels[i * step] < dark);
    }
    PatchCodeSearch search(pixels.DotsPerInch());
    for (const std::vector<BYTE>& column : columns) search.Read(column);
    const PatchCodeSearch::Code code = search.Found();
    if (code.letter && code.inches * pixels.DotsPerInch() * 100 >= Get(0) * pixels.Width())
        page.codes.push_back({.text = {code.letter}});
}
