/*
 * Reads straight into a new message's buffer, shortens it to what came and hands it over in
 * `data`.
 */
#include "kit/scan/read_piece.h"

void ReadPiece(SDKScsiC& device, const SDKCmdC& command, std::size_t length, SDKMsgPtr& data) {
    auto piece = std::make_unique<SDKMsgDataC>(length);
    const std::lock_guard alone(device.CommandLock());  // until it is known how much has come
    const auto deliver = [&] {
        const std::size_t come = device.ReceivedOf(length);
        if (come == 0) return;
        piece->Shorten(come);
        data = std::move(piece);
    };
    try {
        device.SendCmdRead(command, piece->Data(), piece->Owner());
    } catch (int code) {
        // Other errors leave `data` as it was, as does a read that brought nothing.
        if (code == error::EndOfData) deliver();
        throw;
    }
    deliver();
}
