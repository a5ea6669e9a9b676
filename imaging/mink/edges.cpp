#include "imaging/mink/edges.h"

#include <algorithm>
#include <array>

#include "imaging/bits.h"
#include "imaging/page_search.h"
#include "imaging/row_bands.h"
#include "imaging/written_grounds.h"

namespace {

// For each byte of pixels the four with even numbers.
constexpr std::array<BYTE, 256> evenPixels = [] {
    std::array<BYTE, 256> table{};
    for (int byte = 0; byte < 256; byte++) {
        for (int i = 0; i < 4; i++) table[byte] |= static_cast<BYTE>((byte >> (7 - 2 * i) & 1) << (3 - i));
    }
    return table;
}();

void HalveBits(const BYTE* row, int count, BYTE* half) {
    for (int x = 0; x < count; x += 8) {
        const BYTE* pair = row + x / 4;
        half[x / 8] = static_cast<BYTE>(evenPixels[pair[0]] << 4 | (x + 4 < count ? evenPixels[pair[1]] : 0));
    }
}

template <int step>
void FindDarkBytes(const BYTE* row, int count, BYTE level, BYTE* dark) {
    for (int x = 0; x < count; x++) dark[x] = row[x * step] <= level;
}

void FindDarkNibbles(const BYTE* row, int count, int step, int level, BYTE* dark) {
    for (int i = 0; i < count; i++) {
        const int x = i * step;
        dark[i] = (row[x / 2] >> (x % 2 ? 0 : 4) & 15) <= level;
    }
}

void FindDarkColors(const BYTE* row, int count, int step, BYTE level, BYTE* dark) {
    for (int x = 0; x < count; x++, row += 3 * step) {
        dark[x] = (row[0] <= level) & (row[1] <= level) & (row[2] <= level);
    }
}

void FindDarkLuminance(const BYTE* row, int count, int step, BYTE level, BYTE* dark) {
    for (int x = 0; x < count; x++) dark[x] = row[3 * x * step] <= level;
}

}  // namespace

Page FindDark(const Page& page, BYTE level, int step) {
    Page found(page, (page.width + step - 1) / step, (page.height + step - 1) / step, 1);
    found.dpiX /= step;
    found.dpiY /= step;
    ForRowBands(found.height, page.rowBytes, [&](int first, int end) {
        std::vector<BYTE> dark(static_cast<std::size_t>(found.width));
        for (int y = first; y < end; y++) {
            const BYTE* row = page.Row(y * step);
            BYTE* target = found.Row(y);
            if (page.bits == 1) {
                if (step == 1)
                    std::memcpy(target, row, page.rowBytes);
                else
                    HalveBits(row, found.width, target);
                continue;
            }
            if (page.bits == 4)
                FindDarkNibbles(row, found.width, step, level / 16, dark.data());
            else if (page.bits == 24 && page.order == 2)
                FindDarkLuminance(row, found.width, step, level, dark.data());
            else if (page.bits == 24)
                FindDarkColors(row, found.width, step, level, dark.data());
            else if (step == 1)
                FindDarkBytes<1>(row, found.width, level, dark.data());
            else
                FindDarkBytes<2>(row, found.width, level, dark.data());
            PackPixels(dark.data(), found.width, target);
        }
    });
    return found;
}

void BlackenShortRuns(const Page& page) {
    const int longest = static_cast<int>(page.dpiX * 15LL / 254);
    ForRowBands(page.height, page.rowBytes, [&](int first, int end) {
        for (int y = first; y < end; y++) {
            ForEachRun(page.Row(y), page.width, false, [&](int from, int to) {
                if (to - from <= longest) FillPixels(page.Row(y), from, to, true);
            });
        }
    });
}

EdgeProfiles FindEdges(const Page& page) {
    const auto columns = static_cast<std::size_t>(page.width), rows = static_cast<std::size_t>(page.height);
    EdgeProfiles edges{std::vector<int>(columns, -1), std::vector<int>(columns, -1), std::vector<int>(rows),
                       std::vector<int>(rows)};
    for (int y = 0; y < page.height; y++) {
        const int left = FindPixel(page.Row(y), 0, page.width, false);
        edges.left[y] = left < page.width ? left : -1;
        edges.right[y] = FindLastPixel(page.Row(y), page.width, false);
    }

    // Row after row, the columns that haven't shown white yet become fewer.
    const auto searchColumns = [&](std::vector<int>& profile, int from, int to, int direction) {
        std::vector<BYTE> open(page.rowBytes);
        FillPixels(open.data(), 0, page.width, true);
        std::size_t begin = 0, end = open.size();
        for (int y = from; y != to; y += direction) {
            while (begin < end && !open[begin]) begin++;
            while (begin < end && !open[end - 1]) end--;
            if (begin == end) return;
            const BYTE* row = page.Row(y);
            for (std::size_t byte = begin; byte < end; byte++) {
                const BYTE found = static_cast<BYTE>(open[byte] & ~row[byte]);
                if (!found) continue;
                open[byte] &= row[byte];
                for (int i = 0; i < 8; i++) {
                    if (found >> (7 - i) & 1) profile[byte * 8 + static_cast<std::size_t>(i)] = y;
                }
            }
        }
    };
    searchColumns(edges.top, 0, page.height, 1);
    searchColumns(edges.bottom, page.height - 1, -1, -1);
    return edges;
}

PagePoints FindPoints(const Page& page) {
    PagePoints points{{0, 0}, {page.width - 1, page.height - 1}, {0, 0}, {page.width - 1, page.height - 1}};
    int left = page.width, right = -1;
    for (int y = 0; y < page.height; y++) {
        const int first = FindPixel(page.Row(y), 0, page.width, false);
        if (first == page.width) continue;
        if (right < 0) points.top = {first, y};
        points.bottom = {first, y};
        if (first < left) points.left = {left = first, y};
        const int last = FindLastPixel(page.Row(y), page.width, false);
        if (last > right) points.right = {right = last, y};
    }
    return points;
}

Page FindLight(const Page& page, BYTE blackLevel) {
    Page found = FindDark(page, blackLevel, 2);
    // In black and white nobody can tell a dark page from what lies behind it.
    const bool isWritten = page.bits > 1 && !FindWrittenGrounds(found.AsRows(), found.dpiX).empty();
    if (isWritten)
        std::ranges::fill(found.Rows(0, found.height), BYTE{0});
    else
        BlackenShortRuns(found);
    return found;
}

std::optional<TurnedArea> FindOutlinedPaper(const Page& page) {
    constexpr int luminanceFirst = 2;
    if (page.bits == 4) return FindOutlinedPaper(WithBytes(page));
    if (page.bits < 8 || page.order == luminanceFirst) return std::nullopt;
    const auto paper = FindPage(page.AsRows(), page.dpiX, false);
    if (!paper) return std::nullopt;
    constexpr BYTE middle = 127;
    const Page dark = FindDark(page, middle, 1);
    const auto readDark = [&](int y, BYTE* dots) {
        for (int x = 0; x < dark.width; x++) dots[x] = IsBlack(dark.Row(y), x);
    };
    const bool isPart =
        IsWrittenBeside(BoundsOf(*paper, page.AsRows()), page.width, page.height, page.dpiX, readDark);
    return isPart ? std::nullopt : std::optional<TurnedArea>(*paper);
}

PagePoints LocatePaper(const Page& page, const PaperSearch& search, BYTE blackLevel) {
    if (search.paper) {
        const RECT bounds = BoundsOf(*search.paper, page.AsRows());
        const LONG right = bounds.right - 1, bottom = bounds.bottom - 1;
        return {{bounds.left, bounds.top}, {right, bottom}, {bounds.left, bottom}, {right, bounds.top}};
    }
    if (!search.image && page.bits == 1) {
        const Page found = FindDark(page, blackLevel, 1);
        BlackenShortRuns(found);
        return FindPoints(found);
    }
    if (!search.image) return LocatePaper(page, {.image = FindLight(page, blackLevel)}, blackLevel);
    PagePoints points = FindPoints(*search.image);
    for (POINT* point : {&points.top, &points.bottom, &points.left, &points.right}) {
        point->x *= 2;
        point->y *= 2;
    }
    // Paper that reaches the end of the half reaches the end of the page.
    if (points.right.x == 2 * (search.image->width - 1)) points.right.x = page.width - 1;
    if (points.bottom.y == 2 * (search.image->height - 1)) points.bottom.y = page.height - 1;
    return points;
}
