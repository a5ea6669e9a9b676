/*
 * Joins the data messages of a page into one image, converts images between 1, 4 and 8 bits a
 * pixel, and cuts rectangles out of them. Where the bytes can stay in place their buffer is handed
 * on, else a new image is filled. Rows may be padded, so the conversions step by Row() and not by
 * the width.
 */
#include "kit/scan/page_image.h"

#include <algorithm>
#include <span>

#include "imaging/bits.h"
#include "imaging/row_bands.h"

PageImage::PageImage(int width, int lines, int bits, std::size_t alignment)
    : width(width), lines(lines), bits(bits) {
    constexpr std::uint64_t largest = std::uint64_t{1} << 32;
    // Zero lines are valid: JoinPieces makes such images to learn the length of a row.
    if (width <= 0 || lines < 0) throw error::OutOfMemory;
    // Rounded up to whole bytes, then to the alignment: 10 pixels of 1 bit take 2 bytes, and 4
    // with an alignment of 4.
    rowBytes = (static_cast<std::size_t>(width) * static_cast<std::size_t>(bits) + 7) / 8;
    rowBytes = (rowBytes + alignment - 1) / alignment * alignment;
    if (rowBytes * static_cast<std::uint64_t>(lines) > largest) throw error::OutOfMemory;
    data = std::make_unique<SDKMsgDataC>(rowBytes * static_cast<std::size_t>(lines));
}

// Pieces of one buffer, one after the other: nothing has to be copied.
static bool LieTogether(const PagePieces& pieces) {
    // Needs at least one piece, which the caller checks first.
    const std::uint8_t* end = pieces.front()->Data().data();
    for (const auto& piece : pieces) {
        if (piece->Owner() != pieces.front()->Owner() || piece->Data().data() != end) return false;
        end += piece->Count();
    }
    return true;
}

PageImage JoinPieces(PagePieces pieces, int width, int lines, int bits, std::size_t alignment) {
    // Bytes of a row as delivered, without the padding that the result may get.
    const std::size_t line = PageImage(width, 0, bits).rowBytes;
    std::size_t size = 0;
    for (const auto& piece : pieces) size += piece->Count();
    // Of 10 bytes with 4 to a row, two rows remain and the last 2 bytes are left out. A negative
    // `lines` counts as 0.
    lines =
        static_cast<int>(std::min<std::size_t>(static_cast<std::size_t>(std::max(lines, 0)), size / line));
    // The old buffer will do if rows need no padding to meet the alignment.
    if (!pieces.empty() && line % alignment == 0 && LieTogether(pieces)) {
        PageImage page(width, 0, bits);
        page.lines = lines;
        page.data = std::make_unique<SDKMsgDataC>(pieces.front()->Owner(),
                                                  std::span(pieces.front()->Data().data(), size));
        // Cuts off a torn last row and whatever lies beyond `lines`.
        page.data->Shorten(line * static_cast<std::size_t>(lines));
        return page;
    }
    PageImage page(width, lines, bits, alignment);
    std::size_t used = 0;  // of the first piece
    // Takes the next `count` bytes across the borders of pieces and drops a piece once it is used
    // up. They can't run out, because `lines` was limited by `size`.
    const auto copy = [&](std::uint8_t* target, std::size_t count) {
        while (count > 0) {
            const auto rest = pieces.front()->Data().subspan(used);
            const std::size_t part = std::min(count, rest.size());
            std::copy_n(rest.begin(), part, target);
            target += part;
            count -= part;
            used += part;
            if (part < rest.size()) continue;
            pieces.pop_front();
            used = 0;
        }
    };
    // Rows of equal length are copied in one go. Otherwise each row starts at its padded place,
    // and the padding stays unset.
    if (line == page.rowBytes)
        copy(page.Row(0), page.data->Count());
    else
        for (int y = 0; y < lines; ++y) copy(page.Row(y), line);
    return page;
}

PageImage ToGrey(const PageImage& bitonal) {
    PageImage grey(bitonal.width, bitonal.lines, 8);
    ForRowBands(grey.lines, grey.rowBytes, [&](int first, int end) {
        for (int y = first; y < end; ++y) UnpackPixels(bitonal.Row(y), grey.width, grey.Row(y));
    });
    return grey;
}

PageImage ToBitonal(const PageImage& grey) {
    PageImage bitonal(grey.width, grey.lines, 1);
    ForRowBands(grey.lines, grey.rowBytes, [&](int first, int end) {
        std::vector<std::uint8_t> set(grey.rowBytes);
        for (int y = first; y < end; ++y) {
            const std::uint8_t* row = grey.Row(y);
            // Only the top bit counts: 127 becomes 0 and 128 becomes 1.
            for (std::size_t x = 0; x < set.size(); ++x) set[x] = row[x] >> 7;
            PackPixels(set.data(), grey.width, bitonal.Row(y));
        }
    });
    return bitonal;
}

PageImage To4Bits(const PageImage& grey) {
    PageImage result(grey.width, grey.lines, 4);
    for (int y = 0; y < grey.lines; ++y) {
        const std::uint8_t* row = grey.Row(y);
        std::uint8_t* target = result.Row(y);
        // The first pixel goes into the upper half: 0x12 and 0x34 become 0x13.
        for (int x = 0; x + 1 < grey.width; x += 2)
            *target++ = static_cast<std::uint8_t>((row[x] & 0xF0) | row[x + 1] >> 4);
        if (grey.width % 2) *target = row[grey.width - 1] & 0xF0;
    }
    return result;
}

PageImage Cut(PageImage page, int left, int top, int width, int lines) {
    if (left == 0 && top == 0 && width == page.width && lines == page.lines) return page;
    PageImage part(width, lines, page.bits);
    // A left edge of 10 at 1 bit a pixel gives offset 1 and shift 2: one byte to skip, then two
    // bits.
    const std::size_t bits = static_cast<std::size_t>(left) * static_cast<std::size_t>(page.bits);
    const std::size_t offset = bits / 8, shift = bits % 8;
    for (int y = 0; y < lines; ++y) {
        const std::span row(page.Row(top + y) + offset, page.rowBytes - offset);
        std::uint8_t* const cut = part.Row(y);
        std::copy_n(row.begin(), part.rowBytes, cut);
        // With a shift, the plain copy above is overwritten from the source row: 0x12 0x34 shifted
        // by 4 starts with 0x23. Behind the end of the row zeros move in.
        for (std::size_t i = 0; shift != 0 && i < part.rowBytes; ++i)
            cut[i] = static_cast<std::uint8_t>(row[i] << shift |
                                               (i + 1 < row.size() ? row[i + 1] >> (8 - shift) : 0));
    }
    return part;
}
