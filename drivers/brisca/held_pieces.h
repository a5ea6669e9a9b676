// What has been read of a side until somebody asks for it: in memory as far as that is allowed, the rest in a file that
// nobody else sees.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <span>

#include "kit/scan/messages.h"
#include "platform/system/files.h"

namespace brisca {

class HeldPieces {
  public:
    using Piece = std::unique_ptr<SDKMsgDataC>;

    explicit HeldPieces(std::size_t most = SIZE_MAX) : most_(most) {}
    bool IsEmpty() const { return pieces_.empty(); }
    void Add(Piece piece);
    Piece Take();  // the oldest
    void ForEach(const std::function<void(std::span<const std::uint8_t>)>& work) const;

  private:
    struct Held {
        Piece piece;  // null: in the file
        std::size_t bytes;
    };
    Piece Read(const Held& held, long place) const;

    std::size_t most_;
    std::size_t inMemory_ = 0;
    std::deque<Held> pieces_;
    Stream file_;
    long taken_ = 0;  // of the file
};

}  // namespace brisca
