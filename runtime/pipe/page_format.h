// What a page's data look like, as told by its tags.
#pragma once

#include <optional>
#include <vector>

#include "runtime/protocol.h"

enum Compression : int { Uncompressed = 1, Group4 = 4, OldJpeg = 6, Jpeg = 7, Zip = 8 };
enum Photometric : int { WhiteIsZero = 0, BlackIsZero = 1, Rgb = 2, Palette = 3, YCbCr = 6 };

namespace tag {
inline constexpr int JpegQuality = 5002;
}

struct PageFormat {
    LONG width = 0;
    LONG length = 0;  // 0: known only when the page has ended
    LONG bits = 1;
    LONG samples = 1;
    LONG compression = Uncompressed;
    LONG photometric = WhiteIsZero;
    LONG fillOrder = 1;
    LONG orientation = 1;
    LONG group3Options = 0;
    LONG colorOrder = 0;   // 1: pixels are blue, green, red
    LONG jpegQuality = 0;  // 1 to 100: how it is to be coded, if it is; 0: nobody has said
    Rational xResolution{200, 1};
    Rational yResolution{200, 1};
    std::vector<WORD> colorMap;  // all reds, all greens, all blues

    std::size_t RowBytes() const { return (static_cast<std::size_t>(width) * bits * samples + 7) / 8; }
    bool IsBitonal() const { return bits == 1 && samples == 1; }
    bool IsRaw() const { return compression == Uncompressed; }
    bool IsJpeg() const { return compression == OldJpeg || compression == Jpeg; }

    // Takes a message that sets one of the above; false for any other.
    bool Take(UINT message, WPARAM param1, LPARAM param2);
    std::optional<LONG> Get(int tag) const;
    void SendTo(const ModuleRecord& module) const;
};
