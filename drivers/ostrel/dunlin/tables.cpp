// Tables that the scanner works with: how strongly JPEG compresses, and which colours come out.
#include <algorithm>

#include "drivers/ostrel/dunlin/driver.h"
#include "drivers/ostrel/jpeg_tables.h"

using namespace dunlin;

// ---- JPEG. These scanners have the family's tables with edges of their own, and with other extremes

namespace {

// One edge serves row and column, so the adapted table begins alike in both directions. The other
// number is what the table's greatest entry is stretched to.
struct OwnTable {
    std::array<std::uint8_t, 8> edge;  // the first row, and the first column
    int largest;
};
// Rows stand in the order of the qualities, from DraftJpeg to BestJpeg, and are found by their
// distance from DraftJpeg. A new quality between them needs its row at the same place.
constexpr struct {
    OwnTable light, colour;
} ownTables[] = {
    {{{41, 41, 41, 41, 50, 60, 74, 92}, 255}, {{12, 32, 32, 32, 37, 43, 52, 63}, 255}},  // DraftJpeg
    {{{12, 17, 20, 33, 42, 53, 67, 86}, 255}, {{12, 24, 24, 24, 27, 33, 39, 48}, 255}},
    {{{12, 13, 14, 18, 24, 30, 38, 49}, 255}, {{12, 18, 18, 18, 21, 24, 30, 36}, 255}},
    {{{8, 9, 10, 11, 14, 18, 23, 29}, 179}, {{11, 11, 11, 11, 12, 15, 18, 22}, 179}},  // BestJpeg
};

JpegQuantisers Adapted(JpegQuantisers table, const OwnTable& own) {
    // Taken before the loop overwrites entries, so that all are stretched by the same ratio. The
    // table needs an entry above zero, as this is the divisor.
    const int before = *std::ranges::max_element(table);
    for (std::size_t i = 0; i < table.size(); ++i) {
        const std::size_t row = i / 8, column = i % 8;
        if (row == 0 || column == 0) {
            // One of the two is 0 here, so their sum is the place along the edge.
            table[i] = own.edge[row + column];
            continue;
        }
        // Multiplied before dividing, to lose little: 60 in a table that reaches 120 becomes 60 *
        // 179 / 120 = 89.
        const int stretched = table[i] * own.largest / before;
        // Both neighbours exist and are adapted already, because edges were handled above and the
        // walk goes row by row.
        const int least = std::max(table[i - 1], table[i - 8]);  // they grow to the right and downwards
        table[i] = static_cast<std::uint8_t>(std::max(stretched, least));
    }
    return table;
}

}  // namespace

void DunlinDriverC::SendJpegTables(int camera) {
    const int quality = static_cast<int>(GetTagLong("JpegQuantization"));
    JpegTables tables = TablesOfQuality(quality);
    // Qualities outside this range keep the family's tables, except the custom one, which replaces
    // them below.
    if (DraftJpeg <= quality && quality <= BestJpeg) {
        const auto& own = ownTables[quality - DraftJpeg];
        tables = {Adapted(tables.light, own.light), Adapted(tables.colour, own.colour)};
    }
    if (quality == CustomJpeg) tables = ReadCustomTables(*this);
    JPEGTable block;
    block.WindowID = static_cast<std::uint32_t>(camera);
    std::ranges::copy(tables.light, block.Data.Span().begin());
    std::ranges::copy(tables.colour, block.Data.Span().begin() + tables.light.size());
    items_.Send("JQ", block);
}

// ---- Colour

void DunlinDriverC::SendColourTables() {
    enum { Front, Back };
    if (GetColourTables().All().empty()) return;
    ColorTableChecksum known;
    // The checksums tell which tables the scanner holds already, so that equal ones aren't sent
    // again.
    items_.Read("CT", known);
    for (const int side : {Front, Back}) {
        const KeyValue chosen(GetTagByName("SideIndex"), side);
        const ColourTable* table = GetColourTables().Find(GetTagByName("ColorTable").GetAscii());
        const std::span<const std::uint8_t> there = (side == Front ? known.Front : known.Rear).Span();
        if (!table || std::ranges::equal(table->checksum, there)) continue;
        // Front goes to buffer 1 and back to buffer 2.
        for (const std::vector<std::uint8_t>& block : table->blocks) SendColourTable(block, side + 1);
    }
}

void DunlinDriverC::SendColourTable(std::span<const std::uint8_t> block, int buffer) {
    // With room for 0x8000 bytes, a block of 70000 goes as 32768, 32768 and 4464 bytes at offsets
    // 0, 32768 and 65536. An empty block sends nothing.
    const std::size_t most = std::min<std::size_t>(device_.GetMaxTransferLength(), 0x8000);
    std::span<const std::uint8_t> left = block;
    while (!left.empty()) {
        const auto piece = left.first(std::min(left.size(), most));
        WriteBufferCDB command;
        command.Mode = static_cast<std::uint32_t>(buffer);
        command.Offset = static_cast<std::uint32_t>(block.size() - left.size());
        command.Size = static_cast<std::uint32_t>(piece.size());
        left = left.subspan(piece.size());
        // Set only after the rest has moved on, so it is 1 for the last piece alone. The offset
        // above needs the rest as it was before.
        command.BufferID = left.empty();
        try {
            device_.SendCmdWrite(command, piece);
        } catch (int code) {
            // Only the unknown error gets the table's own code; others go on unchanged.
            throw code == error::Unknown ? error::TableDownload : code;
        }
    }
}
