/*
 * Brings a scanned side into rows of 1, 8 or 24 bits, finds the document in them and cuts out the
 * pieces that images ask for. The constructor converts the rows once, and the later steps read the
 * result. FindDocument works on the ink, a byte a dot, and leaves the place and angle that Skew,
 * DocumentOn and PieceFor use, so it has to run before them. CutOut then takes a piece from
 * PieceFor and turns, copies or scales it, or merely points at it.
 */
#include "makers/ostrel/picture.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <numbers>
#include <span>
#include <vector>

#include "imaging/bits.h"
#include "imaging/print_angle.h"
#include "imaging/resampler.h"
#include "imaging/row_bands.h"
#include "imaging/row_loop.h"

namespace {

// ---- Rows of light

ROW_LOOP void TakeHighBytes(const std::uint8_t* row, int width, int dotBytes, std::uint8_t* result) {
    for (int x = 0; x < width; ++x, row += dotBytes, result += 3) {
        // The first byte of each pair is kept, so the samples must have their high byte in front.
        // Bytes of a dot behind the sixth are stepped over.
        result[0] = row[0];
        result[1] = row[2];
        result[2] = row[4];
    }
}

// The weights add up to 256, so white gives exactly 255 and no ink. Pure red gives 77 * 255 >> 8 =
// 76, which is 179 of ink.
ROW_LOOP void ColourToInk(const std::uint8_t* row, int width, std::uint8_t* ink) {
    for (int x = 0; x < width; ++x) {
        const int light =
            (77 * row[3 * x] + 150 * row[3 * x + 1] + 29 * row[3 * x + 2]) >> 8;  // as in the scanners
        ink[x] = static_cast<std::uint8_t>(255 - light);
    }
}

ROW_LOOP void GreyToInk(const std::uint8_t* row, int width, std::uint8_t* ink) {
    for (int x = 0; x < width; ++x) ink[x] = static_cast<std::uint8_t>(255 - row[x]);
}

// What is left in the light of one colour.
ROW_LOOP void DropOut(const std::uint8_t* light, int width, int threshold, int background,
                      std::uint8_t* ink) {
    // With threshold 200 and background 255, a light of 210 leaves no ink, while 90 leaves 165.
    for (int x = 0; x < width; ++x) {
        const int seen = light[3 * x] >= threshold ? background : light[3 * x];
        ink[x] = static_cast<std::uint8_t>(255 - seen);
    }
}

}  // namespace

void RowToInk(const PixelRows& rows, int y, std::uint8_t* ink) {
    // Rows of 1 bit must not come here, as they would be read as a byte a dot.
    if (rows.bits <= 24) return (rows.bits == 24 ? ColourToInk : GreyToInk)(rows.Row(y), rows.width, ink);
    std::vector<std::uint8_t> colours(3 * static_cast<std::size_t>(rows.width));
    TakeHighBytes(rows.Row(y), rows.width, rows.bits / 8, colours.data());
    ColourToInk(colours.data(), rows.width, ink);
}

// ---- The picture

Picture::Picture(const HipPage& page) : page_(page), rows_(RowsOf(page.input)) {
    if (rows_.bits == 1 && !StaysBlackAndWhite()) Widen();
    if (rows_.bits <= 24) return;
    // The old layout is kept, because rows_ is changed to the new one while the bands still read
    // the old rows.
    const PixelRows wide = rows_;
    rows_.bits = 24;
    rows_.rowBytes = 3 * static_cast<std::size_t>(wide.width);
    converted_ = NewPageBuffer(rows_.rowBytes * static_cast<std::size_t>(wide.lines));
    rows_.pixels = converted_.get();
    ForRowBands(wide.lines, wide.rowBytes, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            TakeHighBytes(wide.Row(y), wide.width, wide.bits / 8,
                          converted_.get() + static_cast<std::size_t>(y) * rows_.rowBytes);
    });
}

// Nothing but cut.
bool Picture::StaysBlackAndWhite() const {
    // Scaling and looking for the document both need greys, so a single bit is enough only for a
    // fixed area at the resolution of the scan, with no second image in levels.
    return page_.levels.format == HipNothing && page_.bits.cropping == HipFixed &&
           page_.bits.resolution == page_.input.resolution;
}

// Makes a byte a dot out of a bit, as light, so that the rest can treat the picture like a grey
// one. converted_ owns the bytes that rows_ points at from then on.
void Picture::Widen() {
    const PixelRows narrow = rows_;
    rows_.bits = 8;
    rows_.rowBytes = static_cast<std::size_t>(narrow.width);
    converted_ = NewPageBuffer(rows_.rowBytes * static_cast<std::size_t>(narrow.lines));
    rows_.pixels = converted_.get();
    ForRowBands(narrow.lines, rows_.rowBytes, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            std::uint8_t* row = converted_.get() + static_cast<std::size_t>(y) * rows_.rowBytes;
            UnpackPixels(narrow.Row(y), narrow.width, row);
            GreyToInk(row, narrow.width, row);  // black has no light
        }
    });
}

const PixelRows& Picture::Ink(const HipDropOut& wanted) {
    // Without colour there is nothing to drop, so such wishes all become the empty one and share a
    // single result.
    const HipDropOut dropOut = rows_.bits == 24 && wanted.colour != 0 ? wanted : HipDropOut{};
    for (const auto& [made, part] : ink_) {
        if (made == dropOut) return part.rows;
    }

    const std::size_t width = static_cast<std::size_t>(rows_.width);
    const PageBuffer buffer = NewPageBuffer(width * static_cast<std::size_t>(rows_.lines));
    std::uint8_t* ink = buffer.get();
    ForRowBands(rows_.lines, rows_.rowBytes, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            std::uint8_t* result = ink + static_cast<std::size_t>(y) * width;
            // Colours count from 1: colour 2 starts the row at its second byte, and steps of three
            // then stay in that channel.
            if (dropOut.colour == 0)
                RowToInk(rows_, y, result);
            else
                DropOut(rows_.Row(y) + dropOut.colour - 1, rows_.width, dropOut.threshold, dropOut.background,
                        result);
        }
    });
    // A list never moves its elements, so references given out earlier stay valid when another
    // result is added.
    return ink_.emplace_back(dropOut, Part{{ink, width, rows_.width, rows_.lines, 8}, buffer}).second.rows;
}

// ---- The document

void Picture::FindDocument() {
    // Such a picture is used only for fixed areas, which need no document; the skew stays 0.
    if (rows_.bits == 1) return;
    const PixelRows& ink = Ink({});  // the light of one colour may hide the backing
    document_ = ::FindDocument(ink, page_.input.resolution, page_.backing);
    // Without a document, the direction of the print has to tell the angle.
    skew_ = document_ ? document_->angle : FindPrintAngle(ink, page_.input.resolution, true);
}

LONG Picture::Skew() const {
    return static_cast<LONG>(std::lround(skew_ * 100));
}

std::optional<PaperPlace> Picture::DocumentOn(const Piece& piece) const {
    if (!document_) return std::nullopt;
    // The document is known in dots of the picture; the ratio of the widths brings it to those of
    // the piece. An area 300 wide in a piece of 600 gives 2.
    return document_->On(piece.area, double{1} * piece.width / piece.area.width);
}

Picture::Piece Picture::PieceFor(const HipImage& image) const {
    const TurnedArea area = AreaFor(image);
    // Fixed and relative images get exactly the size they ask for. Others take theirs from the
    // area found: 1000 dots scanned at 300 become 500 at 150, and never less than 1.
    const bool isWanted = image.cropping == HipFixed || image.cropping == HipRelative;
    const double scale = double{1} * image.resolution / page_.input.resolution;
    const auto scaled = [&](int dots) { return std::max(1, static_cast<int>(std::lround(dots * scale))); };
    return {area, isWanted ? image.width : scaled(area.width), isWanted ? image.length : scaled(area.lines)};
}

// An area without a document is all of the picture, or lies on it.
TurnedArea Picture::AreaFor(const HipImage& image) const {
    const double scale = double{1} * page_.input.resolution / image.resolution;
    const auto scaled = [&](LONG dots) { return static_cast<int>(std::lround(dots * scale)); };
    const auto upright = [](int left, int top, int width, int lines) {
        // The middle lies between the centres of the outer dots: left 10 and width 4 cover dots 10
        // to 13, so it is 11.5.
        return TurnedArea{left + (width - 1) / 2.0, top + (lines - 1) / 2.0, width, lines, 0};
    };
    const int left = scaled(image.left), top = scaled(image.top);
    const int width = std::max(scaled(image.width), 1), lines = std::max(scaled(image.length), 1);
    const bool isWhole = image.cropping == HipAutomatic || image.cropping == HipAggressive;
    // A relative area falls back to the place of a fixed one if no document was found.
    if (!isWhole && (image.cropping == HipFixed || !document_))
        return upright(page_.left + left, page_.top + top, width, lines);
    if (!document_) return AllOf(rows_, image.deskew ? skew_ : 0);

    TurnedArea area = *document_;
    // A document that may not be turned gets the upright box around it, so that its corners are
    // kept.
    if (!image.deskew && area.angle != 0) {
        const RECT bounds = BoundsOf(area, rows_);
        area = upright(bounds.left, bounds.top, std::max<int>(bounds.right - bounds.left, 1),
                       std::max<int>(bounds.bottom - bounds.top, 1));
    }
    if (image.cropping == HipAggressive) {
        // At a resolution of 300 this is 9 dots on each side. The middle stays, and areas of 36
        // dots or less either way are left whole.
        const int rim = page_.input.resolution / 32;
        if (std::min(area.width, area.lines) > 4 * rim) {
            area.width -= 2 * rim;
            area.lines -= 2 * rim;
        }
    }
    if (image.cropping == HipRelative) {
        const double angle = area.angle * std::numbers::pi / 180;
        // Left and top count from the document's corner along its own edges, but an area is held
        // by its middle. In a document 1000 wide, left 100 and width 400 move the middle by 100 +
        // (400 - 1000) / 2 = -200. The old size is needed here, so it is replaced only afterwards.
        const double right = left + (width - area.width) / 2.0, down = top + (lines - area.lines) / 2.0;
        area.middleX += right * std::cos(angle) - down * std::sin(angle);
        area.middleY += right * std::sin(angle) + down * std::cos(angle);
        area.width = width;
        area.lines = lines;
    }
    return area;
}

// ---- Cutting

namespace {

// Rows of an upright area, which may reach beyond the picture.
void CopyRows(const PixelRows& rows, int left, int top, Paper paper, const WritableRows& result) {
    // Columns of the result that the picture covers. With left -5, a picture 80 wide and a result
    // of 100, these are 5 up to 85; the rest is paper. If nothing overlaps, both are equal.
    const int from = std::clamp(-left, 0, result.width),
              end = std::clamp(rows.width - left, from, result.width);
    const auto bytes = [&](int dots) { return static_cast<std::size_t>(dots * rows.bits / 8); };
    ForRowBands(result.lines, result.rowBytes, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            std::uint8_t* row = result.Row(y);
            const int old = top + y;
            const bool isThere = old >= 0 && old < rows.lines && from < end;
            if (rows.bits == 1) {
                // Dots need not start at a byte here, so the whole row becomes paper first and the
                // bits are laid over it.
                std::memset(row, paper.bytes[0] ? 0xFF : 0, result.rowBytes);
                if (isThere) CopyBits(rows.Row(old), left + from, row, from, end - from);
                continue;
            }
            if (!isThere) {
                std::memset(row, paper.bytes[0], bytes(result.width));
                continue;
            }
            std::memset(row, paper.bytes[0], bytes(from));
            std::memcpy(row + bytes(from), rows.Row(old) + bytes(left + from), bytes(end - from));
            std::memset(row + bytes(end), paper.bytes[0], bytes(result.width - end));
        }
    });
}

}  // namespace

Part CutOut(const PixelRows& rows, const Picture::Piece& piece, Paper paper, BYTE* target,
            TurnedBytes bytes) {
    const TurnedArea& area = piece.area;
    const int left = area.Left(), top = area.Top();
    const bool isSameSize = piece.width == area.width && piece.lines == area.lines;

    Part part;
    const auto makeRoom = [&](int width, int lines, BYTE* where) {
        // Rounded up to whole bytes: 10 dots of 1 bit take 2.
        const std::size_t rowBytes = (static_cast<std::size_t>(width * rows.bits) + 7) / 8;
        if (!where) part.own = NewPageBuffer(rowBytes * static_cast<std::size_t>(lines));
        if (!where) where = part.own.get();
        part.rows = {where, rowBytes, width, lines, rows.bits};
        return WritableRows{where, rowBytes, width, lines};
    };

    // Rows can be pointed at only if the area lies wholly inside and starts at a whole byte: left
    // 3 will do at 8 bits, but not at 1.
    const bool isThere = left >= 0 && top >= 0 && left + area.width <= rows.width &&
                         top + area.lines <= rows.lines && left * rows.bits % 8 == 0;
    // If the size still has to change, the cut is only a step on the way and must not go into the
    // target.
    BYTE* const cutTarget = isSameSize ? target : nullptr;
    if (area.angle != 0) {
        const WritableRows cut = makeRoom(area.width, area.lines, cutTarget);
        TurnUpright(rows, area, paper, cut.pixels, cut.rowBytes, bytes);
    } else if (cutTarget || !isThere) {
        CopyRows(rows, left, top, paper, makeRoom(area.width, area.lines, cutTarget));
    } else {
        // No copy is made, so this part is valid only as long as the rows it came from.
        part.rows = {rows.Row(top) + left * rows.bits / 8, rows.rowBytes, area.width, area.lines, rows.bits};
    }
    if (isSameSize) return part;

    // makeRoom fills part anew, so the cut moves out first and keeps its memory until it has been
    // resampled.
    const Part whole = std::move(part);
    Resample(whole.rows, makeRoom(piece.width, piece.lines, target));
    return part;
}
