/*
 * Makes the picture of a page as one engine would print it: the page is scaled with a weighted
 * filter, its tones are changed through a table, and each dot is then reduced to the sizes that
 * the number of bits allows. The filter, tables and mask come from the database for the chosen
 * settings. Their arrays are task memory that the caller has to free, so they go to Own once the
 * call has succeeded.
 */
#include "tools/print_page/page.h"

#include <algorithm>
#include <array>
#include <memory>
#include <span>

#include "platform/com/error_info.h"

namespace {

struct FreeTaskMemory {
    void operator()(void* block) const { CoTaskMemFree(block); }
};
template <typename T>
std::unique_ptr<T[], FreeTaskMemory> Own(T* entries) {
    return std::unique_ptr<T[], FreeTaskMemory>(entries);
}

// Each new dot is the weighted mean of a square of old dots around its counterpart. At 50 percent,
// dot 10 of a page 200 wide lies over column 20, and a filter of dimension 5 covers columns 18 to
// 22.
Picture Shrink(const Picture& page, const Printing& printing, ILumevance& database) {
    tag_IQFilter filter;
    const auto scale = static_cast<float>(printing.scale);
    Check(database.GetFilter(printing.mode, printing.adjustment, scale, scale, printing.bits, &filter));
    const auto weights = Own(filter.pEntries);
    const int middle = filter.dimension / 2;
    // A narrow page mustn't vanish: 3 dots at 25 percent would give 0, so they become 1.
    const auto size = [&](int length) {
        return std::max(length * static_cast<int>(printing.scale) / 100, 1);
    };
    Picture result(size(page.width), size(page.height));
    for (int y = 0; y < result.height; ++y)
        for (int x = 0; x < result.width; ++x) {
            const int left = x * page.width / result.width - middle,
                      top = y * page.height / result.height - middle;
            int sum = 0;
            const std::int16_t* weight = weights.get();
            // The weights lie row by row and are used up in step with the loops. Beyond the edges
            // the nearest dot of the page is repeated, so the divisor fits there as well.
            for (int row = top; row < top + filter.dimension; ++row)
                for (int column = left; column < left + filter.dimension; ++column)
                    sum += *weight++ * page.At(std::clamp(column, 0, page.width - 1),
                                               std::clamp(row, 0, page.height - 1));
            // Weights have a sign, so the sum can leave the range of a byte on either side.
            result.At(x, y) = static_cast<BYTE>(std::clamp(sum / filter.divisor, 0, 255));
        }
    return result;
}

void ChangeTones(Picture& page, const tag_IQGammaTable& table) {
    const std::span entries(table.pEntries, static_cast<std::size_t>(table.size));
    // Dots darker than the table reaches take its last entry: with 101 entries, 200 reads entry
    // 100.
    for (BYTE& dot : page.darkness) dot = entries[std::min<std::size_t>(dot, entries.size() - 1)];
}

// The darkness that most of the page has; -1 when there is none that stands out.
int FindPaper(const Picture& page, const tag_IQAutoExParams& area) {
    std::array<int, 256> counts{};
    const int last = std::min<int>(area.endLine, page.height - area.trailEdgeMargin);
    for (int y = std::max(area.startLine, area.leadEdgeMargin); y < last; ++y)
        for (int x = 0; x < page.width; ++x) ++counts[page.At(x, y)];
    // Of equally frequent values the first is found, which is the lightest.
    const auto most = std::ranges::max_element(counts);
    return *most < area.peakThreshold ? -1 : static_cast<int>(most - counts.begin());
}

void AdaptToPaper(Picture& page, const Printing& printing, ILumevance& database) {
    tag_IQAutoExParams area;
    Check(database.GetAutoExposureParams(&area));
    tag_IQGammaTables tables;
    tag_IQGammaTable usual, choice;
    Check(database.GetAutoExposureTables(printing.mode, printing.bits, printing.engine.c_str(), &tables,
                                         &usual, &choice));
    const auto all = Own(tables.pTables);
    const auto usualEntries = Own(usual.pEntries), choices = Own(choice.pEntries);
    // Each table has an array of its own beside the array of tables, so both need an owner.
    std::vector<decltype(Own(usual.pEntries))> entries;
    for (LONG i = 0; i < tables.nTables; ++i)
        entries.push_back(Own(all[static_cast<std::size_t>(i)].pEntries));

    const int paper = FindPaper(page, area);
    // The darkness of the paper picks the table. entries.size() stands for no choice and leads to
    // the usual table, as does a choice beyond the tables there are.
    const std::size_t level =
        paper >= 0 && paper < choice.size ? choices[static_cast<std::size_t>(paper)] : entries.size();
    ChangeTones(page, level < entries.size() ? all[level] : usual);
}

// Contrast and darkness count only on the second way; the tables for adapting to paper are asked
// for without them.
void ChangeTones(Picture& page, const Printing& printing, ILumevance& database) {
    if (printing.adaptsToPaper && (printing.mode == IQ_MODE_TEXT || printing.mode == IQ_MODE_NORMAL))
        return AdaptToPaper(page, printing, database);
    tag_IQGammaTable table;
    const HRESULT result =
        database.GetGammaTable(printing.mode, printing.screen, printing.contrast, printing.darkness,
                               printing.bits, printing.engine.c_str(), &table);
    Check(result);
    // Without data the tones stay as they are, and the table is neither read nor owned.
    if (result == IQ_S_NODATA) return;
    const auto entries = Own(table.pEntries);
    ChangeTones(page, table);
}

// Each dot gets the size that it can have.
void MakeDots(Picture& page, const Printing& printing, ILumevance& database) {
    tag_IQDitherMask mask;
    Check(database.GetDitherMask(printing.mode, printing.screen, printing.bits, &mask));
    const auto thresholds = Own(mask.pEntries);
    const int largest = (1 << printing.bits) - 1, places = mask.nColumns * mask.nRows;
    // Each table of the mask holds one threshold for each place, and a dot grows by one size for
    // each threshold it exceeds. With 2 bits, two exceeded thresholds give size 2 of 3, stored as
    // 170. There mustn't be more tables than the largest size, or the result no longer fits a
    // byte.
    const auto isDarker = [&](int darkness, int place) {
        return darkness > thresholds[static_cast<std::size_t>(place)];
    };
    for (int y = 0; y < page.height; ++y)
        for (int x = 0; x < page.width; ++x) {
            BYTE& dot = page.At(x, y);
            int size = 0;
            if (thresholds) {
                // The mask repeats across the page: with 8 columns and 4 rows, x = 10 and y = 5
                // give 1 * 8 + 2 = 10.
                const int place = y % mask.nRows * mask.nColumns + x % mask.nColumns;
                for (int table = 0; table < mask.nTables; ++table)
                    size += isDarker(dot, table * places + place);
            } else {
                // Without a mask the nearest size is taken: with 2 bits, 100 gives 427 / 255 = 1,
                // stored as 85. With 8 bits nothing changes.
                size = (dot * largest + 127) / 255;
            }
            dot = static_cast<BYTE>(size * 255 / largest);
        }
}

}  // namespace

// Dots come last, since scaling or changing tones afterwards would spoil their pattern. The page
// itself stays unchanged and can serve the next engine.
Picture PreparePage(const Picture& page, const Printing& printing, ILumevance& database) {
    Picture result = Shrink(page, printing, database);
    ChangeTones(result, printing, database);
    MakeDots(result, printing, database);
    return result;
}
