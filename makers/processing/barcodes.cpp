/*
 * Finds barcodes on a page with ZBar and adds them to the page's codes. The engine hands its mask
 * of wanted types to FindBarcodes, which reads the grey levels, tries them inverted if a mostly
 * dark page gave nothing, widens places that are too narrow, and sorts the codes downwards. The
 * table of types links the bits of the mask to ZBar's symbols, both for switching the reader on
 * and for naming what it found.
 */
#include <zbar.h>

#include <algorithm>
#include <functional>

#include "makers/processing/detectors.h"

using namespace zbar;

namespace {

struct CodeType {
    const char* text;
    LONG bit;
    zbar_symbol_type_t symbol;
};
constexpr LONG code128 = 1 << 2, ean2 = 1 << 9, ean5 = 1 << 10, ucc128 = 1 << 29;
// Code 128 and UCC 128 share a symbol, so a search by symbol ends at the first of them; BitOf
// tells them apart beforehand.
constexpr CodeType types[] = {
    {"Codabar", 1 << 3, ZBAR_CODABAR},
    {"Code 25 (interleaved)", 1 << 0, ZBAR_I25},
    {"Code 39", 1 << 1, ZBAR_CODE39},
    {"Code 93", 1 << 6, ZBAR_CODE93},
    {"Code 128", code128, ZBAR_CODE128},
    {"EAN 8", 1 << 5, ZBAR_EAN8},
    {"EAN 13", 1 << 8, ZBAR_EAN13},
    {"EAN or UPC, + 2 digits", ean2, ZBAR_EAN2},
    {"EAN or UPC, + 5 digits", ean5, ZBAR_EAN5},
    {"UCC 128", ucc128, ZBAR_CODE128},
    {"UPC A", 1 << 4, ZBAR_UPCA},
    {"UPC E", 1 << 7, ZBAR_UPCE},
};

Parameter TypesParameter() {
    Parameter parameter{.name = "types", .label = "Look for", .isMask = true};
    // The value starts with the bits of all types, so everything is looked for unless the mask is
    // changed.
    for (const CodeType& type : types) {
        parameter.value |= type.bit;
        parameter.choices.push_back({type.text, type.bit});
    }
    return parameter;
}

// The smallest box around the points ZBar gives: (10, 20) and (50, 40) make 10, 20, 50, 40. A
// symbol without points gets an empty place.
RECT PlaceOf(const zbar_symbol_t* symbol) {
    RECT place{INT32_MAX, INT32_MAX, 0, 0};
    for (unsigned i = 0; i < zbar_symbol_get_loc_size(symbol); ++i) {
        const LONG x = zbar_symbol_get_loc_x(symbol, i), y = zbar_symbol_get_loc_y(symbol, i);
        place = {std::min(place.left, x), std::min(place.top, y), std::max(place.right, x),
                 std::max(place.bottom, y)};
    }
    return place.left == INT32_MAX ? RECT{} : place;
}

LONG BitOf(const zbar_symbol_t* symbol) {
    // UCC 128 is Code 128 with the GS1 mark, so the mark has to be looked at before the type. A
    // type that is not in the table gives 0, which no mask lets through.
    if (zbar_symbol_get_modifiers(symbol) & 1 << ZBAR_MOD_GS1) return ucc128;
    const auto type = std::ranges::find(types, zbar_symbol_get_type(symbol), &CodeType::symbol);
    return type == std::end(types) ? 0 : type->bit;
}

// Codes that belong together, as a price behind a number, come as one with parts.
void Collect(const zbar_symbol_t* symbol, LONG mask, std::vector<Code>& codes) {
    for (; symbol; symbol = zbar_symbol_next(symbol)) {
        // The joined symbol itself is not listed, only its parts, and each must pass the mask by
        // its own type.
        if (const zbar_symbol_set_t* parts = zbar_symbol_get_components(symbol)) {
            Collect(zbar_symbol_set_first_symbol(parts), mask, codes);
        } else if (const LONG bit = BitOf(symbol); bit & mask) {
            const std::string text(zbar_symbol_get_data(symbol), zbar_symbol_get_data_length(symbol));
            codes.push_back({.typeMask = bit, .text = text, .place = PlaceOf(symbol)});
        }
    }
}

std::vector<Code> ReadCodes(const Pixels& pixels, const std::vector<BYTE>& levels, LONG mask) {
    ImageScanner scanner;
    // ZBar has types switched on from the start, so they are all switched off before the wanted
    // ones are chosen.
    scanner.set_config(ZBAR_NONE, ZBAR_CFG_ENABLE, 0);
    // Entries are only ever switched on, so one of the two that share a symbol can't undo the
    // other. If just UCC 128 is wanted, plain Code 128 is read as well, and Collect drops it.
    for (const CodeType& type : types)
        if (mask & type.bit) scanner.set_config(type.symbol, ZBAR_CFG_ENABLE, 1);
    // A byte of grey for each dot. The image only points at the levels, and the symbols belong to
    // it, so Collect copies what is needed before it goes.
    Image image(pixels.Width(), pixels.Rows(), "Y800", levels.data(), levels.size());
    scanner.scan(image);
    std::vector<Code> codes;
    Collect(zbar_image_first_symbol(image), mask, codes);
    return codes;
}

// Dots of a halftone become greys again.
std::vector<BYTE> Blurred(const std::vector<BYTE>& levels, int width, int rows) {
    // Starting from a copy leaves the outermost dots as they were, since they lack neighbours.
    // Inside, one black dot among eight white ones becomes 8 * 255 / 9 = 226.
    std::vector<BYTE> blurred = levels;
    for (int y = 1; y + 1 < rows; ++y)
        for (int x = 1; x + 1 < width; ++x) {
            const BYTE* middle = levels.data() + static_cast<std::size_t>(y) * width + x;
            int sum = 0;
            for (const int row : {-width, 0, width}) sum += middle[row - 1] + middle[row] + middle[row + 1];
            blurred[static_cast<std::size_t>(y) * width + x] = static_cast<BYTE>(sum / 9);
        }
    return blurred;
}

// In a halftone few lines across a code can be read, and its place would be as narrow as they lie.
void FindWholePlaces(const Pixels& pixels, const std::vector<BYTE>& levels, LONG mask,
                     std::vector<Code>& codes) {
    const auto isStrip = [](const Code& code) {
        const LONG width = code.place.right - code.place.left, length = code.place.bottom - code.place.top;
        // Narrower than an eighth of its length: 400 by 30 is a strip, as 240 < 400, but 400 by 60
        // is not. The 8 makes an empty place count as one too.
        return 8 * std::min(width, length) < std::max({width, length, LONG{8}});
    };
    // The second reading takes time, so it is left out unless a strip was found on a page of black
    // and white.
    if (!pixels.IsBitonal() || std::ranges::none_of(codes, isStrip)) return;
    const std::vector<Code> others = ReadCodes(pixels, Blurred(levels, pixels.Width(), pixels.Rows()), mask);
    for (Code& code : codes) {
        const auto same = std::ranges::find(others, code.text, &Code::text);
        if (!isStrip(code) || same == others.end()) continue;
        RECT& place = code.place;
        // The place can only grow. Codes that the blurred page alone shows are not added.
        place = {std::min(place.left, same->place.left), std::min(place.top, same->place.top),
                 std::max(place.right, same->place.right), std::max(place.bottom, same->place.bottom)};
    }
}

// As they are read on the page: an add-on comes behind its number, though it often stands higher.
void SortDownwards(std::vector<Code>& codes) {
    std::vector<std::pair<LONG, Code>> sorted;
    for (Code& code : codes) {
        const bool isAddOn = code.typeMask & (ean2 | ean5) && !sorted.empty();
        // An add-on at 90 behind a number at 100 is sorted as 100. This relies on Collect listing
        // the parts of a code one after the other.
        const LONG top = isAddOn ? sorted.back().first : code.place.top;
        sorted.emplace_back(top, std::move(code));
    }
    // Equal tops must keep their order, or an add-on could come before its number.
    std::ranges::stable_sort(sorted, {}, &std::pair<LONG, Code>::first);
    std::ranges::transform(sorted, codes.begin(), [](auto& entry) { return std::move(entry.second); });
}

void FindBarcodes(Page& page, LONG mask) {
    std::vector<BYTE> levels = page.pixels.GetLevels();
    std::vector<Code> codes = ReadCodes(page.pixels, levels, mask);
    if (codes.empty() && page.pixels.IsMostlyDark()) {
        // The levels stay inverted afterwards, so FindWholePlaces blurs and reads the same picture
        // in which the codes were found.
        std::ranges::transform(levels, levels.begin(), std::bit_not<BYTE>());
        codes = ReadCodes(page.pixels, levels, mask);
    }
    FindWholePlaces(page.pixels, levels, mask, codes);
    SortDownwards(codes);
    page.codes.insert(page.codes.end(), codes.begin(), codes.end());
}

}  // namespace

template <typename Class, typename Interface>
BarcodeEngine<Class, Interface>::BarcodeEngine() : Engine<Class, Interface>({TypesParameter()}) {}

template <typename Class, typename Interface>
void BarcodeEngine<Class, Interface>::Process(Page& page) {
    // The types are the engine's only parameter, hence index 0.
    FindBarcodes(page, this->Get(0));
}

// The members are defined here and not in a header, so both kinds of engine have to be
// instantiated here for others to link with them.
template class BarcodeEngine<BarcodeDetection, IBarcodeDetector>;
template class BarcodeEngine<BarcodeDetection2, IBarcodeDetector2>;
