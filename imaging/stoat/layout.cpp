/*
 * Turns what a client asks for into the index of a slot in a directory of the data file. The
 * functions bring bits, mode and the like to places counted from 0 and mix them with fixed
 * strides; a changed order or stride would lead to other records in existing files. Values that
 * enter an index are checked first, but the engine's index is taken as given.
 */
#include "imaging/stoat/layout.h"

#include <bit>

#include "platform/com/error_info.h"

namespace layout {

namespace {

// A value's place in its list.
DWORD PlaceOf(LONG value, LONG count) {
    if (value < 0 || value >= count) throw ComError(E_INVALIDARG);
    return static_cast<DWORD>(value);
}

DWORD PlaceOfBits(LONG bits) {
    if (bits != 1 && bits != 2 && bits != 4) throw ComError(E_INVALIDARG);
    return static_cast<DWORD>(std::countr_zero(static_cast<DWORD>(bits)));
}

bool IsDithered(tag_IQMode mode) {
    return mode == IQ_MODE_TEXT || mode == IQ_MODE_PHOTO;
}

DWORD PlaceOfMode(LONG bits, tag_IQMode mode) {
    return PlaceOf(mode, 4) + 4 * PlaceOfBits(bits);
}

}  // namespace

DWORD FilterSlot(LONG bits, tag_IQMode mode, tag_IQAdjustment adjustment, float scale) {
    constexpr DWORD scales = largestScale - smallestScale + 1, ofEightBits = 2736;
    // Written as a negation so that NaN, for which both comparisons are false, is refused too.
    // 100.9 passes and is cut to 100 below.
    if (!(scale >= smallestScale && scale < largestScale + 1)) throw ComError(E_INVALIDARG);
    const DWORD place = PlaceOf(adjustment, 3);
    if (bits == 8) return place + ofEightBits;
    // One bit, mode 0, adjustment 2 and scale 100 give (2 + 3 * 0) * 76 + 100 - 25 = 227.
    return (place + 3 * PlaceOfMode(bits, mode)) * scales + static_cast<DWORD>(scale) - smallestScale;
}

DWORD MaskSlot(LONG bits, tag_IQMode mode, tag_IQScreen screen) {
    const DWORD group = PlaceOfMode(bits, mode);
    if (!IsDithered(mode)) throw ComError(E_INVALIDARG);
    return PlaceOf(mode == IQ_MODE_TEXT ? IQ_SCREEN_MEDIUM : screen, 3) + 3 * group;
}

DWORD ResponseSlot(DWORD engine, LONG bits, tag_IQMode mode, tag_IQScreen screen) {
    PlaceOf(mode, 4);
    const DWORD depth = PlaceOfBits(bits) + 4 * engine;
    // Each depth has six slots: three for undithered modes, which use just the medium one, then
    // three for dithered modes by screen.
    return IsDithered(mode) ? PlaceOf(screen, 3) + 3 * (1 + 2 * depth) : IQ_SCREEN_MEDIUM + 3 * 2 * depth;
}

DWORD LevelSlot(DWORD engine, LONG bits, tag_IQMode mode, LONG level) {
    return (PlaceOfMode(bits, mode) + 16 * engine) * levels + PlaceOf(level, levels);
}

DWORD ExposureSlot(DWORD engine, LONG bits, tag_IQMode mode, LONG table) {
    return (PlaceOfMode(bits, mode) + 16 * engine) * exposureTables + PlaceOf(table, exposureTables);
}

}  // namespace layout
