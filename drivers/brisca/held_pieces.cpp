#include "drivers/brisca/held_pieces.h"

#include "platform/system/paths.h"
#include "runtime/protocol.h"

namespace brisca {

namespace {

// Without its name, it goes with the last one who has it open.
Stream MakeFile() {
    char name[MAX_PATH] = "";
    if (!GetTempFileName(TempFolder().c_str(), "QL", 0, name)) return nullptr;
    Stream file = OpenStream(name, "w+b");
    DeleteFile(name);
    return file;
}

}  // namespace

void HeldPieces::Add(Piece piece) {
    const std::size_t bytes = piece->Count();
    const bool isFull = file_ || bytes > most_ - std::min(inMemory_, most_);
    if (!isFull) {
        inMemory_ += bytes;
        pieces_.push_back({std::move(piece), bytes});
        return;
    }
    if (!file_) file_ = MakeFile();
    const auto data = std::as_const(*piece).Data();
    if (!file_ || std::fseek(file_.get(), 0, SEEK_END) != 0 ||
        std::fwrite(data.data(), 1, bytes, file_.get()) != bytes)
        throw error::WriteFailed;
    pieces_.push_back({nullptr, bytes});
}

HeldPieces::Piece HeldPieces::Take() {
    Held oldest = std::move(pieces_.front());
    pieces_.pop_front();
    if (oldest.piece) {
        inMemory_ -= oldest.bytes;
        return std::move(oldest.piece);
    }
    Piece piece = Read(oldest, taken_);
    taken_ += static_cast<long>(oldest.bytes);
    return piece;
}

void HeldPieces::ForEach(const std::function<void(std::span<const std::uint8_t>)>& work) const {
    long place = taken_;
    for (const Held& held : pieces_) {
        if (held.piece) {
            work(std::as_const(*held.piece).Data());
            continue;
        }
        work(std::as_const(*Read(held, place)).Data());
        place += static_cast<long>(held.bytes);
    }
}

HeldPieces::Piece HeldPieces::Read(const Held& held, long place) const {
    auto piece = std::make_unique<SDKMsgDataC>(held.bytes);
    if (std::fseek(file_.get(), place, SEEK_SET) != 0 ||
        std::fread(piece->Data().data(), 1, held.bytes, file_.get()) != held.bytes)
        throw error::ReadFailed;
    return piece;
}

}  // namespace brisca
