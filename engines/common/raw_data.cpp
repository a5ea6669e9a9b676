/*
 * Measures how evenly a sensor sees white. ReadStrip fetches the format and then the samples,
 * makes a level for each column and colour, and settles which columns count. LookAtSensor keeps
 * samples and levels of the whole strip, but its record of extremes and averages covers just the
 * columns that count. Strips that can't be used end in the error noStrip.
 */
#include "engines/common/raw_data.h"

#include <algorithm>

#include "kit/device/white_lines.h"

namespace {

constexpr int noStrip = 185, rawLines = 0x71, rawArea = 0x90;
constexpr engine::Read rawFormat{0x70};
constexpr std::size_t colours = 3;

struct Strip {
    SampleFile lines = {};
    std::vector<std::uint32_t> whites = {};  // up to 1023, pixel by pixel
    std::size_t begin = 0, end = 0;          // columns that count
};

// Named columns are cut to the strip's width; without them, dark columns are dropped from both
// ends.
Strip ReadStrip(CommandLink& link, const std::optional<Columns>& columns) {
    constexpr int twoMoreBits = 2;
    constexpr std::uint32_t lit = 256;
    engine::CalibrationFormat format;
    link.ReadFormat(format, rawFormat);
    if (format.BytesPerChannel != 1) throw EngineError{noStrip};
    const std::size_t line = format.PixelPerLine * colours;
    std::vector<std::uint8_t> lines;
    // Asks for one line of three colours at most, and counts down by what really came.
    for (std::size_t left = engine::WhiteBytes(format); left != 0;) {
        const auto piece = link.Read(rawLines, std::min(left, line));
        lines.insert(lines.end(), piece.begin(), piece.end());
        left -= piece.size();
    }
    // The format counts a line for each colour, so a LineCount of 24 makes 8 lines here.
    Strip strip{.lines = {.lines = format.LineCount / static_cast<std::uint32_t>(colours),
                          .pixels = format.PixelPerLine,
                          .samples = std::string(lines.begin(), lines.end())},
                .whites = engine::WhiteOfColumns(format, colours, twoMoreBits, lines),
                .end = format.PixelPerLine};
    if (columns) {
        strip.begin = std::min(columns->begin, strip.end);
        strip.end = std::min(strip.begin + columns->count, strip.end);
    }
    // Looks at the column's first colour alone; 256 is a quarter of the range up to 1023.
    const auto isDark = [&](std::size_t column) { return strip.whites[column * colours] < lit; };
    while (!columns && strip.begin < strip.end && isDark(strip.begin)) ++strip.begin;
    while (!columns && strip.end > strip.begin && isDark(strip.end - 1)) --strip.end;
    // LookAtSensor divides by the number of columns, so an empty range must not get there.
    if (strip.begin == strip.end) throw EngineError{noStrip};
    return strip;
}

}  // namespace

std::size_t ReadFirstColumn(CommandLink& link) {
    // The column has its high byte first, behind one byte that is skipped: 0x01, 0x2C is 300.
    const auto area = link.Read(rawArea, 8);
    return static_cast<std::size_t>(area[1] << 8 | area[2]);
}

SensorView LookAtSensor(CommandLink& link, std::optional<Columns> columns) {
    Strip strip = ReadStrip(link, columns);
    SensorView view{.columns = {.bits = 10, .pixels = strip.lines.pixels}};
    view.columns.Add(strip.whites);
    view.lines = std::move(strip.lines);
    RawDataRecord& record = view.record;
    for (std::size_t colour = 0; colour < colours; ++colour) {
        std::uint64_t sum = 0;
        for (std::size_t column = strip.begin; column < strip.end; ++column) {
            const auto white = static_cast<WORD>(strip.whites[column * colours + colour]);
            sum += white;
            // A later column has to be strictly brighter, or darker below, so among equals the
            // leftmost is named.
            if (white > record.highest[colour]) {
                record.highest[colour] = white;
                record.highestAt[colour] = static_cast<WORD>(column);
            }
            if (white < record.lowest[colour]) {
                record.lowest[colour] = white;
                record.lowestAt[colour] = static_cast<WORD>(column);
            }
        }
        record.average[colour] = static_cast<WORD>(sum / (strip.end - strip.begin));
    }
    return view;
}
