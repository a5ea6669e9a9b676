#include "drivers/brisca/sheet.h"

#include <cstring>

#include "kit/scan/read_piece.h"

namespace brisca {

void SheetReader::Begin(LineLayout layout) {
    layout_ = std::move(layout);
    held_ = {};
    hasEnded_ = false;
}

void SheetReader::Read(BriscaDeviceC& device, bool front, SDKMsgPtr& data) {
    const std::size_t length = device.GetReadLength(layout_.Bytes());
    if (layout_.sides[1].empty()) {
        try {
            return ReadPiece(device, scsi::ReadCDB(ImageData, static_cast<int>(length)), length, data);
        } catch (int code) {
            hasEnded_ = code == error::EndOfData;
            if (hasEnded_ && data) {
                auto& piece = static_cast<SDKMsgDataC&>(*data);
                piece.Shorten(piece.Count() / layout_.Bytes() * layout_.Bytes());
            }
            throw;
        }
    }
    auto& held = held_[!front];
    if (held.empty() && !hasEnded_) ReadBothSides(device);
    if (!held.empty()) {
        data = std::move(held.front());
        held.pop_front();
    }
    if (held.empty() && hasEnded_) throw error::EndOfData;
}

void SheetReader::ReadBothSides(BriscaDeviceC& device) {
    lines_.resize(device.GetReadLength(layout_.Bytes()));
    std::size_t length = lines_.size();
    const std::lock_guard alone(device.CommandLock());  // until it is known how much has come
    try {
        device.SendCmdRead(scsi::ReadCDB(ImageData, static_cast<int>(length)), lines_);
    } catch (int code) {
        if (code != error::EndOfData) throw;
        length -= std::min(device.MissingBytes(), length);
        hasEnded_ = true;
    }
    const auto whole = std::span(lines_).first(length / layout_.Bytes() * layout_.Bytes());
    if (whole.empty()) return;
    for (const std::size_t side : {0, 1}) held_[side].push_back(TakeSide(whole, layout_.sides[side]));
}

std::unique_ptr<SDKMsgDataC> SheetReader::TakeSide(std::span<const std::uint8_t> lines,
                                                   const std::vector<int>& parts) {
    const std::size_t count = lines.size() / layout_.Bytes(), part = layout_.partBytes;
    auto side = std::make_unique<SDKMsgDataC>(count * parts.size() * part);
    std::uint8_t* to = side->Data().data();
    for (const std::uint8_t* line = lines.data(); line != lines.data() + lines.size();
         line += layout_.Bytes()) {
        for (const int number : parts) {
            std::memcpy(to, line + static_cast<std::size_t>(number) * part, part);
            to += part;
        }
    }
    return side;
}

}  // namespace brisca
