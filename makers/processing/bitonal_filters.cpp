#include "makers/processing/bitonal_filters.h"

#include <algorithm>
#include <functional>
#include <numeric>

namespace {

Parameter Strength(const char* label, std::vector<Choice> choices) {
    return {
        .name = "strength", .value = choices.front().value, .label = label, .choices = std::move(choices)};
}

// Each pixel takes the colour if it or one of its four neighbours has it.
void Spread(Pixels& pixels, BYTE color) {
    const Pixels before = pixels;
    const std::size_t bytes = pixels.RowBytes();
    const BYTE flip = color ? 0x00 : 0xFF;  // the colour as ones
    for (int y = 0; y < pixels.Rows(); ++y) {
        const BYTE* row = before.Row(y);
        const BYTE* above = before.Row(std::max(y - 1, 0));
        const BYTE* below = before.Row(std::min(y + 1, pixels.Rows() - 1));
        BYTE* target = pixels.EditRow(y);
        for (std::size_t i = 0; i < bytes; ++i) {
            const int here = row[i] ^ flip;
            const int left = i == 0 ? 0 : (row[i - 1] ^ flip) << 7;
            const int right = i + 1 == bytes ? 0 : (row[i + 1] ^ flip) >> 7;
            const int spread =
                here | here >> 1 | left | here << 1 | right | (above[i] ^ flip) | (below[i] ^ flip);
            target[i] = static_cast<BYTE>(spread ^ flip);
        }
    }
}

struct Run {
    int y, begin, end;
    int spot;  // an earlier run of the same spot, or itself
};

int SpotOf(std::vector<Run>& runs, int run) {
    while (runs[run].spot != run) run = runs[run].spot = runs[runs[run].spot].spot;
    return run;
}

std::vector<Run> FindBlackRuns(const Pixels& pixels) {
    std::vector<Run> runs;
    std::vector<BYTE> levels(pixels.Width());
    std::size_t above = 0;  // first run of the row before
    for (int y = 0; y < pixels.Rows(); ++y) {
        pixels.GetLevels(y, levels.data());
        const std::size_t rowBegin = runs.size();
        std::size_t near = above;
        for (auto at = levels.begin();;) {
            const auto begin = std::find(at, levels.end(), 0);
            if (begin == levels.end()) break;
            at = std::find(begin, levels.end(), 0xFF);
            const int self = static_cast<int>(runs.size());
            runs.push_back(
                {y, static_cast<int>(begin - levels.begin()), static_cast<int>(at - levels.begin()), self});
            const Run run = runs.back();
            while (near < rowBegin && runs[near].end < run.begin) ++near;
            for (std::size_t other = near; other < rowBegin && runs[other].begin <= run.end; ++other)
                runs[SpotOf(runs, static_cast<int>(other))].spot = SpotOf(runs, self);
        }
        above = rowBegin;
    }
    return runs;
}

// Makes all spots of connected black white whose place on the page says so.
void ClearSpots(Pixels& pixels, const std::function<bool(const RECT& place)>& isUnwanted) {
    std::vector<Run> runs = FindBlackRuns(pixels);
    std::vector<RECT> places(runs.size(), {INT32_MAX, INT32_MAX, 0, 0});
    for (std::size_t i = 0; i < runs.size(); ++i) {
        RECT& place = places[SpotOf(runs, static_cast<int>(i))];
        place = {std::min(place.left, runs[i].begin), std::min(place.top, runs[i].y),
                 std::max(place.right, runs[i].end), std::max(place.bottom, runs[i].y + 1)};
    }
    for (std::size_t i = 0; i < runs.size(); ++i) {
        if (!isUnwanted(places[SpotOf(runs, static_cast<int>(i))])) continue;
        pixels.Clear(runs[i].y, runs[i].begin, runs[i].end);
    }
}

}  // namespace

void InvertImage::Process(Page& page) {
    if (!page.pixels.IsBitonal()) return;
    for (int y = 0; y < page.pixels.Rows(); ++y) {
        BYTE* row = page.pixels.EditRow(y);
        std::transform(row, row + page.pixels.RowBytes(), row, std::bit_not<BYTE>());
    }
}

Dilation::Dilation() : Engine({Strength("Thicken lines by", {{"1 dot", 1}, {"2 dots", 2}, {"3 dots", 3}})}) {}

void Dilation::Process(Page& page) {
    for (LONG i = 0; i < Get(0) && page.pixels.IsBitonal(); ++i) Spread(page.pixels, page.pixels.Black());
}

Erosion::Erosion() : Engine({Strength("Thin lines by", {{"1 dot", 1}, {"2 dots", 2}, {"3 dots", 3}})}) {}

void Erosion::Process(Page& page) {
    for (LONG i = 0; i < Get(0) && page.pixels.IsBitonal(); ++i) Spread(page.pixels, page.pixels.White());
}

NoiseRemoval::NoiseRemoval()
    : Engine(
          {Strength("Remove specks up to", {{"2 dots", 2}, {"3 dots", 3}, {"5 dots", 5}, {"8 dots", 8}})}) {}

void NoiseRemoval::Process(Page& page) {
    if (!page.pixels.IsBitonal()) return;
    ClearSpots(page.pixels, [most = Get(0)](const RECT& place) {
        return place.right - place.left <= most && place.bottom - place.top <= most;
    });
}

void BorderRemoval::Process(Page& page) {
    if (!page.pixels.IsBitonal()) return;
    ClearSpots(page.pixels, [width = page.pixels.Width(), rows = page.pixels.Rows()](const RECT& place) {
        return place.left == 0 || place.top == 0 || place.right == width || place.bottom == rows;
    });
}
