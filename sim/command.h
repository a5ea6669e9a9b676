// One command on its way through a simulated scanner, and how to build what it answers.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace sim {

// What a handler throws when the scanner has something to say. It ends the command with a check condition;
// data given before arrives all the same.
struct Sense {
    int key = 0;
    int code = 0;
    int qualifier = 0;
    std::uint32_t information = 0;
    bool incorrectLength = false;
    bool endOfMedium = false;

    // Less data than asked for, as at the end of a page.
    static Sense Short(std::size_t missing) {
        return {.information = static_cast<std::uint32_t>(missing), .incorrectLength = true};
    }
};

namespace sense {
inline constexpr Sense ParameterListLength{5, 0x1A, 0};
inline constexpr Sense InvalidOperation{5, 0x20, 0};
inline constexpr Sense InvalidCommandField{5, 0x24, 0};
inline constexpr Sense NoSuchUnit{5, 0x25, 0};
inline constexpr Sense InvalidParameter{5, 0x26, 0};
inline constexpr Sense WrongOrder{5, 0x2C, 0};
inline constexpr Sense PowerOn{6, 0x29, 0};
inline constexpr Sense BecomingReady{2, 0x04, 1};
}  // namespace sense

// Reads big-endian fields of a command or of the data sent with it. Beyond the end there are zeros.
class Fields {
  public:
    Fields(std::span<const std::uint8_t> bytes) : bytes_(bytes) {}

    std::size_t size() const { return bytes_.size(); }
    int Byte(std::size_t offset) const { return offset < bytes_.size() ? bytes_[offset] : 0; }
    int Word(std::size_t offset) const { return Byte(offset) << 8 | Byte(offset + 1); }
    int ThreeBytes(std::size_t offset) const { return Word(offset) << 8 | Byte(offset + 2); }
    std::uint32_t Dword(std::size_t offset) const {
        return static_cast<std::uint32_t>(Word(offset)) << 16 | Word(offset + 2);
    }
    std::span<const std::uint8_t> Bytes() const { return bytes_; }

  private:
    std::span<const std::uint8_t> bytes_;
};

// A reply of fixed length: Reply(36).Byte(0, 6).Text(8, 8, "OSTREL").Word(42, 300)
class Reply {
  public:
    explicit Reply(std::size_t length) : bytes_(length) {}

    Reply& Byte(std::size_t offset, int value) { return Number(offset, 1, value); }
    Reply& Word(std::size_t offset, int value) { return Number(offset, 2, value); }
    Reply& ThreeBytes(std::size_t offset, int value) { return Number(offset, 3, value); }
    Reply& Dword(std::size_t offset, std::uint32_t value) { return Number(offset, 4, value); }
    Reply& Text(std::size_t offset, std::size_t length, std::string_view text) {  // filled up with blanks
        for (std::size_t i = 0; i < length; ++i) bytes_.at(offset + i) = i < text.size() ? text[i] : ' ';
        return *this;
    }
    std::span<const std::uint8_t> Bytes() const { return bytes_; }

  private:
    Reply& Number(std::size_t offset, std::size_t size, std::uint32_t value) {
        for (std::size_t i = size; i-- > 0; value >>= 8)
            bytes_.at(offset + i) = static_cast<std::uint8_t>(value);
        return *this;
    }

    std::vector<std::uint8_t> bytes_;
};

class Command : public Fields {
  public:
    Command(std::span<const std::uint8_t> bytes, std::span<const std::uint8_t> sent,
            std::span<std::uint8_t> room)
        : Fields(bytes), sent(sent), room_(room) {}

    const Fields sent;  // the data that came with it

    // Refuses the command unless it brought as much data as it says, and as much as the scanner wants.
    void ExpectData(std::size_t announced, std::size_t wanted) const {
        if (announced != wanted || sent.size() != announced) throw sense::ParameterListLength;
    }

    // Answers with as much of it as the command asked for and the caller has room for.
    void Give(std::span<const std::uint8_t> data, std::size_t asked) {
        hasRoom_ = hasRoom_ && asked <= room_.size() - given_;
        const std::size_t length = std::min({data.size(), asked, room_.size() - given_});
        std::copy_n(data.begin(), length, room_.begin() + given_);
        given_ += length;
    }
    void Give(const Reply& reply, std::size_t asked) { Give(reply.Bytes(), asked); }

    std::size_t Given() const { return given_; }
    bool HasRoom() const { return hasRoom_; }  // for all that was asked for

  private:
    std::span<std::uint8_t> room_;
    std::size_t given_ = 0;
    bool hasRoom_ = true;
};

}  // namespace sim
