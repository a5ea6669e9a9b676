// A page in memory. Its bytes are a data message from the start, so it travels on without a copy.
#pragma once

#include <deque>
#include <memory>

#include "imaging/turn_upright.h"
#include "kit/scan/messages.h"

struct PageImage {
    PageImage() = default;
    // Rows are padded to `alignment` bytes. Not cleared. Throws error::OutOfMemory for what can't be a page.
    PageImage(int width, int lines, int bits, std::size_t alignment = 1);

    std::uint8_t* Row(int y) const { return data->Data().data() + static_cast<std::size_t>(y) * rowBytes; }
    PixelRows Rows() const { return {Row(0), rowBytes, width, lines, bits}; }
    WritableRows AsWritable() const { return {Row(0), rowBytes, width, lines}; }

    int width = 0, lines = 0;
    int bits = 8;  // 1, 4, 8 or 24
    std::size_t rowBytes = 0;
    std::unique_ptr<SDKMsgDataC> data;
};

using PagePieces = std::deque<std::unique_ptr<SDKMsgDataC>>;

// What has come of a page: as many whole rows as there are, up to `lines`.
PageImage JoinPieces(PagePieces pieces, int width, int lines, int bits, std::size_t alignment = 1);

// Between bits and bytes a pixel: 0 and 1 become 0 and 255, and 128 is the lowest 1.
PageImage ToGrey(const PageImage& bitonal);
PageImage ToBitonal(const PageImage& grey);
PageImage To4Bits(const PageImage& grey);

// The upright rectangle from (left, top) on, which must lie on the page.
PageImage Cut(PageImage page, int left, int top, int width, int lines);
