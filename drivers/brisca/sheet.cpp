/*
 * Reads a sheet's image from the scanner and splits its lines into the two sides. After Begin()
 * has set the layout, Read() hands out the next piece of a side and keeps what comes for the other
 * one in held_; ReadAhead() fetches the whole sheet into held_, where MakePicture() can look at it
 * without taking it out. Lines that are already as wanted go through PassOn(), others through
 * ReadLines() and TakeSide(). Fill() notes the end of the sheet in hasEnded_, and callers learn of
 * it as error::EndOfData.
 */
#include "drivers/brisca/sheet.h"

#include <algorithm>
#include <cstring>

#include "kit/module/catch_error.h"

namespace brisca {

namespace {

void Average(const std::uint8_t* from, int dotsToOne, std::span<std::uint8_t> to) {
    for (std::uint8_t& result : to) {
        int sum = 0;
        for (int dot = 0; dot < dotsToOne; ++dot) sum += *from++;
        // Half the divisor is added so that it rounds: 3 and 4 give (7 + 1) / 2 = 4.
        result = static_cast<std::uint8_t>((sum + dotsToOne / 2) / dotsToOne);
    }
}

}  // namespace

bool SheetLayout::IsPassedOn() const {
    const Side& first = sides[0];
    return dotsToOne == 1 && usesOfLine == 1 && sides[1].parts.empty() &&
           static_cast<int>(first.parts.size()) == parts && first.left == 0 && first.top == 0 &&
           first.lines == INT_MAX;
}

std::size_t SheetLayout::LineBytesOf(int side) const {
    const Side& wanted = sides[static_cast<std::size_t>(side)];
    return IsPassedOn() ? LineBytes() : wanted.parts.size() * wanted.width;
}

void SheetReader::Begin(SheetLayout layout) {
    layout_ = std::move(layout);
    held_ = {HeldPieces(mostHeld), HeldPieces(mostHeld)};
    linesBefore_ = 0;
    isReadAhead_ = hasEnded_ = false;
}

void SheetReader::Read(BriscaDeviceC& device, int side, SDKMsgPtr& data) {
    // Once ReadAhead() is through, the pieces lie in held_, even for lines that could be passed
    // on, and nothing is left to read from the scanner.
    if (layout_.IsPassedOn() && !isReadAhead_) return PassOn(device, data);
    auto& held = held_[static_cast<std::size_t>(side)];
    while (held.IsEmpty() && !hasEnded_) ReadLines(device);
    if (!held.IsEmpty()) data = held.Take();
    // Thrown together with the last piece, which is in data by then, so the caller has to look at
    // data even so.
    if (held.IsEmpty() && hasEnded_) throw error::EndOfData;
}

void SheetReader::ReadAhead(BriscaDeviceC& device) {
    isReadAhead_ = true;
    while (!hasEnded_) {
        if (!layout_.IsPassedOn()) {
            ReadLines(device);
            continue;
        }
        SDKMsgPtr data;
        const int failure = CatchError([&] { PassOn(device, data); });
        // At the end PassOn() may fill data and throw as well, so the piece is kept before the
        // error is looked at.
        if (data) held_[0].Add(Take<SDKMsgDataC>(data));
        if (failure && failure != error::EndOfData) throw failure;
    }
}

PageImage SheetReader::MakePicture(int side) const {
    const SheetLayout::Side& wanted = layout_.sides[static_cast<std::size_t>(side)];
    const std::size_t colours = wanted.parts.size();
    // Lines passed on keep the scanner's length for each part; TakeSide() has packed the others to
    // the wanted width.
    const std::size_t part = layout_.IsPassedOn() ? layout_.partBytes : wanted.width, line = part * colours;
    std::size_t lines = 0;
    const HeldPieces& held = held_[static_cast<std::size_t>(side)];
    held.ForEach([&](auto bytes) { lines += bytes.size() / line; });
    const int dotsOfByte = 8 / layout_.bits;
    PageImage picture(static_cast<int>(wanted.width) * dotsOfByte, static_cast<int>(lines),
                      layout_.bits * static_cast<int>(colours));
    int y = 0;
    held.ForEach([&](std::span<const std::uint8_t> bytes) {
        for (std::size_t at = 0; at + line <= bytes.size(); at += line) {
            std::uint8_t* to = picture.Row(y++);
            const std::uint8_t* from = &bytes[at];
            if (layout_.bits == 1) {
                std::memcpy(to, from, wanted.width);
                continue;
            }
            if (colours == 1) {
                // Grey is turned round, so 0 becomes 255; the other kinds are copied as they come.
                for (std::size_t x = 0; x < wanted.width; ++x) to[x] = static_cast<std::uint8_t>(~from[x]);
                continue;
            }
            // The line holds one colour after the other, the picture wants them dot by dot. With 3
            // colours and parts of 2 bytes, bytes 0 to 5 are taken in the order 0, 2, 4, 1, 3, 5.
            for (std::size_t x = 0; x < wanted.width; ++x)
                for (std::size_t colour = 0; colour < colours; ++colour) *to++ = from[colour * part + x];
        }
    });
    return picture;
}

// Answers how much of it has come: all, unless the sheet has ended. Some connections bring less than was asked for and call it
// good.
std::size_t SheetReader::Fill(BriscaDeviceC& device, std::span<std::uint8_t> room,
                              const SDKMsgDataC::Buffer& owner) {
    const std::lock_guard alone(device.CommandLock());  // until it is known how much has come
    std::size_t come = 0;
    while (come < room.size() && !hasEnded_) {
        const auto rest = room.subspan(come);
        try {
            device.SendCmdRead(scsi::ReadCDB(ImageData, rest.size()), rest, owner);
        } catch (int code) {
            if (code != error::EndOfData) throw;
            hasEnded_ = true;
        }
        // Counted after the end too, because the read that ends a sheet may have brought some
        // bytes.
        come += device.ReceivedOf(rest.size());
    }
    return come;
}

void SheetReader::PassOn(BriscaDeviceC& device, SDKMsgPtr& data) {
    const std::size_t line = layout_.LineBytes();
    auto piece = std::make_unique<SDKMsgDataC>(device.GetReadLength(line));
    // Only whole lines go on: of 250 bytes with 100 to a line, 200 are kept.
    piece->Shorten(Fill(device, piece->Data(), piece->Owner()) / line * line);
    if (piece->Count() > 0) data = std::move(piece);
    if (hasEnded_) throw error::EndOfData;
}

void SheetReader::ReadLines(BriscaDeviceC& device) {
    const std::size_t line = layout_.LineBytes();
    lines_.resize(device.GetReadLength(line));
    const std::size_t length = Fill(device, lines_, {});
    const auto whole = std::span(lines_).first(length / line * line);
    for (std::size_t side = 0; side < held_.size(); ++side)
        if (auto piece = TakeSide(layout_, layout_.sides[side], whole, linesBefore_))
            held_[side].Add(std::move(piece));
    linesBefore_ += static_cast<int>(whole.size() / line);
}

std::unique_ptr<SDKMsgDataC> TakeSide(const SheetLayout& layout, const SheetLayout::Side& side,
                                      std::span<const std::uint8_t> lines, int before) {
    const std::size_t lineBytes = layout.LineBytes();
    const int count = static_cast<int>(lines.size() / lineBytes);
    const int first = std::clamp(side.top - before, 0, count);
    // In 64 bits, because lines may be INT_MAX, and adding top to that would overflow an int.
    const std::int64_t end = std::int64_t{side.top} + side.lines - before;
    // For a top of 100 and 50 lines, a block of 64 lines after 80 others gives first 20 and last
    // 64; the next block, after 144, gives 0 and 6. Together these are the 50 lines.
    const int last = static_cast<int>(std::clamp<std::int64_t>(end, first, count));
    if (side.parts.empty() || first == last) return nullptr;

    const std::size_t sideBytes = side.parts.size() * side.width;
    auto piece = std::make_unique<SDKMsgDataC>(static_cast<std::size_t>((last - first) * layout.usesOfLine) *
                                               sideBytes);
    std::uint8_t* to = piece->Data().data();
    for (int line = first; line < last; ++line) {
        const std::uint8_t* from = lines.data() + static_cast<std::size_t>(line) * lineBytes +
                                   side.left * static_cast<std::size_t>(layout.dotsToOne);
        for (const int part : side.parts) {
            const std::uint8_t* begin = from + static_cast<std::size_t>(part) * layout.partBytes;
            if (layout.dotsToOne == 1)
                std::memcpy(to, begin, side.width);
            else
                Average(begin, layout.dotsToOne, {to, side.width});
            to += side.width;
        }
        // Each further use copies the line just written, so it is averaged only once.
        for (int use = 1; use < layout.usesOfLine; ++use, to += sideBytes)
            std::memcpy(to, to - sideBytes, sideBytes);
    }
    return piece;
}

}  // namespace brisca
