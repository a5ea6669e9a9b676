// Filters that map each value to another: tone curves, paper white, inversion.
#include <algorithm>
#include <numeric>

#include "imaging/mink/filters.h"
#include "imaging/row_bands.h"

namespace {

BYTE Clamp(int value) {
    return static_cast<BYTE>(std::clamp(value, 0, 255));
}

// Starts from a table that leaves tones alone, then applies curve, brightness and contrast in this
// order, so that each step works on the result of the one before.
ToneTable MakeToneTable(const BYTE (&curve)[256], const ZELK_IMG_PRM& parameters) {
    ToneTable table;
    std::iota(table.begin(), table.end(), BYTE{0});
    if (parameters.gamma) std::copy(std::begin(curve), std::end(curve), table.begin());
    // Both 0 and 128 leave the brightness alone; 138 adds 10, and a tone of 250 then stops at 255.
    if (parameters.bright && parameters.bright != 128) {
        for (BYTE& tone : table) tone = Clamp(tone + parameters.bright - 128);
    }
    if (parameters.contrast) {
        // The division makes steps of 16: 128 to 143 give 0 percent, 255 gives 70, and 1 to 15
        // give -80.
        const int percent = (parameters.contrast / 16 - 8) * 10;
        // Taken before the loop, which overwrites table[128]. Subtracting it keeps the tone that
        // 128 has reached by now in its place.
        const int middle = table[128] * percent / 100;
        if (middle) {
            for (BYTE& tone : table) tone = Clamp(tone * percent / 100 + tone - middle);
        }
    }
    return table;
}

// For 4-bit rows a table of both pixels of a byte, from one of single tones (0 to 15).
template <typename Tone>
ToneTable PairTable(Tone tone) {
    // The tone function must return 0 to 15, since a larger result for the right pixel would spill
    // into the bits of the left one.
    ToneTable table;
    for (int pair = 0; pair < 256; pair++) {
        table[static_cast<std::size_t>(pair)] = static_cast<BYTE>(tone(pair >> 4) << 4 | tone(pair & 15));
    }
    return table;
}

// The mean of `count` pixels of a row.
int MeanTone(const Page& page, int y, int from, int count) {
    const BYTE* row = page.Row(y);
    std::int64_t sum = 0;
    for (int x = from; x < from + count; x++) {
        // In 4-bit rows the even pixel is the high half: x = 3 reads the low half of row[1].
        sum += page.bits == 8 ? row[x] : row[x / 2] >> (x % 2 ? 0 : 4) & 15;
    }
    return static_cast<int>(sum / count);
}

}  // namespace

void ApplyTable(Page& page, const ToneTable& table) {
    MapTones(page.AsWritable(), table);
}

void AdjustTones(Page& page, const ZELK_IMG_PRM& parameters) {
    const auto changes = [](BYTE level) { return level != 0 && level != 128; };
    if (parameters.gamma != 1 && !changes(parameters.bright) && !changes(parameters.contrast)) return;

    const ToneTable grey = MakeToneTable(parameters.Gr, parameters);
    if (page.bits == 8) return ApplyTable(page, grey);
    if (page.bits == 4) {
        // A 4-bit tone is looked up at 16 times its value: with 16 added, 7 becomes 112, then 128,
        // then 8.
        return ApplyTable(
            page, PairTable([&](int tone) { return grey[static_cast<std::size_t>(tone) * 16] / 16; }));
    }
    if (page.bits != 24) return;
    const ToneTable green = MakeToneTable(parameters.Gg, parameters);
    const ToneTable blue = MakeToneTable(parameters.Gb, parameters);
    // Order 1 stores blue first. The table called grey comes from Gr, so on colour pages it serves
    // red.
    const ToneTable& first = page.order == 1 ? blue : grey;
    const ToneTable& third = page.order == 1 ? grey : blue;
    MapTones(page.AsWritable(), first, green, third);
}

void WhitenPaper(Page& page) {
    // Three strips of 20 mm, 3 to 5 mm below the top: the darkest is the paper's white, whatever is printed
    // there.
    const int reach = static_cast<int>(page.dpiX * 100LL / 254),
              down = static_cast<int>(page.dpiY * 10LL / 254);
    const int from = std::max(0, page.width / 2 - reach), end = std::min(page.width, page.width / 2 + reach);
    const std::int64_t top = page.dpiY * 30LL / 254;
    const int most = page.bits == 8 ? 255 : 15;
    // One more than the lightest tone means that no strip was read; such a page stays as it is.
    int white = most + 1;
    // A step of at least 1 keeps the loop moving where a low resolution makes `down` 0.
    for (std::int64_t y = top; y <= top + 2 * down && y < page.height && from < end; y += std::max(1, down)) {
        white = std::min(white, MeanTone(page, static_cast<int>(y), from, end - from));
    }
    if (white > most) return;

    const auto whitened = [&](int tone) {
        // Scales so that `white` becomes the lightest tone, rounding to the nearest; lighter tones
        // are cut off there. A white of 0 can't be divided by, so then whatever isn't 0 turns
        // white.
        return std::min(most, white ? (2 * tone * most + white) / (2 * white) : tone * most);
    };
    if (page.bits == 4) return ApplyTable(page, PairTable(whitened));
    ToneTable table;
    for (int tone = 0; tone < 256; tone++)
        table[static_cast<std::size_t>(tone)] = static_cast<BYTE>(whitened(tone));
    ApplyTable(page, table);
}

void Invert(Page& page) {
    ForRowBands(page.height, page.rowBytes, [&](int first, int end) {
        for (BYTE& byte : page.Rows(first, end)) byte = static_cast<BYTE>(~byte);
    });
}
