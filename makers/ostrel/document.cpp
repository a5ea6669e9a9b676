#include "makers/ostrel/document.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <span>
#include <vector>

#include "imaging/bits.h"
#include "imaging/row_bands.h"
#include "imaging/row_loop.h"
#include "platform/system/module.h"
#include "platform/system/page_memory.h"

namespace {

auto* DetectSkew() {
    static const auto detect =
        FindExport<decltype(CalcDetectSkew)>(LoadLibrary("leveret.dll"), "CalcDetectSkew");
    return detect;
}

// ---- By what the sensor sees without paper

// 1 for what isn't the backing.
ROW_LOOP void FindDocumentDots(const std::uint8_t* ink, const std::uint8_t* backing, int margin, int width,
                               std::uint8_t* dots) {
    for (int x = 0; x < width; ++x) dots[x] = std::abs(ink[x] - backing[x]) > margin;
}

struct Backing {
    std::vector<std::uint8_t> ink;  // of each column
    int margin;                     // by which the sensor may see it otherwise. Dark print is hardly darker
};

Backing ReadBacking(const HipPicture& control, int width) {
    constexpr int least = 8, most = 25;
    const PixelRows lines = RowsOf(control);
    const auto columns = static_cast<std::size_t>(lines.width);
    std::vector<int> sums(columns);
    std::vector<std::uint8_t> row(columns), ink(columns);
    for (int y = 0; y < lines.lines; ++y) {
        RowToInk(lines, y, row.data());
        for (std::size_t x = 0; x < columns; ++x) sums[x] += row[x];
    }
    for (std::size_t x = 0; x < columns; ++x) ink[x] = static_cast<std::uint8_t>(sums[x] / lines.lines);
    int noise = 0;
    for (int y = 0; y < lines.lines; ++y) {
        RowToInk(lines, y, row.data());
        for (std::size_t x = 0; x < columns; ++x) noise = std::max(noise, std::abs(row[x] - ink[x]));
    }
    ink.resize(static_cast<std::size_t>(width), ink.back());
    return {std::move(ink), std::clamp(2 * noise, least, most)};
}

// On a backing that is as white as the paper only print stands out, which isn't the document: then there is
// none.
std::optional<FoundPage> FindOnBacking(const PixelRows& ink, const HipPicture& control) {
    const Backing backing = ReadBacking(control, ink.width);
    const std::size_t rowBytes = (static_cast<std::size_t>(ink.width) + 7) / 8;
    const std::size_t bytes = rowBytes * static_cast<std::size_t>(ink.lines);
    const std::shared_ptr<std::uint8_t[]> dots = NewPageBuffer(bytes);
    ForRowBands(ink.lines, ink.rowBytes, [&](int first, int end) {
        std::vector<std::uint8_t> row(static_cast<std::size_t>(ink.width));
        for (int y = first; y < end; ++y) {
            FindDocumentDots(ink.Row(y), backing.ink.data(), backing.margin, ink.width, row.data());
            PackPixels(row.data(), ink.width, dots.get() + static_cast<std::size_t>(y) * rowBytes);
        }
    });
    FoundPage found{};
    SIZE size;
    auto* detect = DetectSkew();
    if (!detect || !detect(ink.width, ink.lines, static_cast<int>(rowBytes), dots.get(), &found.angle,
                           &found.corners, &size, false, 0))
        return std::nullopt;
    std::int64_t count = 0;
    for (const std::uint8_t byte : std::span(dots.get(), bytes)) count += std::popcount(byte);
    return 2 * count >= std::int64_t{size.cx} * size.cy ? std::optional(found) : std::nullopt;
}

}  // namespace

std::optional<Document> FindDocument(const PixelRows& ink, const HipPicture& backing) {
    const auto page = backing.data ? FindOnBacking(ink, backing) : FindPage(DetectSkew(), ink, true);
    if (!page) return std::nullopt;
    return Document{*page, WithoutHalfDots(page->Area(), ink)};
}
