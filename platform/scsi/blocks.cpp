/*
 * Lays out the fields of a block in one buffer and converts their values to and from its bytes.
 * Each field registers itself through Append while the block is being constructed, so declaration
 * order gives the offsets, and gets a span into the buffer that Get and Set work on. The fields
 * also form a linked list, which Describe walks to print the block for the trace.
 */
#include "platform/scsi/blocks.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <stdexcept>

#include "platform/system/debug.h"

namespace {

// Shifted down, one run of ones plus 1 is a power of two: 0xE0 becomes 7 and then 8, while 0xA0
// becomes 5 and then 6.
bool IsOneRun(std::uint8_t mask) {
    return mask != 0 && std::has_single_bit((mask >> std::countr_zero(mask)) + 1u);
}

template <typename... Arguments>
std::string Format(const char* format, Arguments... arguments) {
    char line[200];
    std::snprintf(line, sizeof line, format, arguments...);
    return line;
}

// Groups of four bytes in hexadecimal and as characters, one below the other.
std::string BytesInGroups(std::span<const std::uint8_t> bytes) {
    constexpr std::size_t group = 4;
    // As wide as the columns that Describe prints before the bytes, so further rows line up with
    // the first.
    const std::string indent(47, ' ');
    std::string text;
    for (std::size_t start = 0; start < bytes.size(); start += group) {
        if (start > 0) text += '\n' + indent;
        const auto row = bytes.subspan(start, std::min(group, bytes.size() - start));
        for (std::uint8_t byte : row) text += Format("%02x ", byte);
        text.append(3 * (group - row.size()), ' ');
        for (std::uint8_t byte : row) text += byte < 0x20 || byte > 0x7F ? '.' : static_cast<char>(byte);
    }
    return text;
}

}  // namespace

static void TraceBlock(int, const SDKCmdC& block) {
    if (IsTraced()) OutputDebugString((block.GetName() + ("\n" + block.Describe())).c_str());
}
void (*SDKCmdC::trace)(int level, const SDKCmdC& block) = TraceBlock;

SDKCmdFieldC::SDKCmdFieldC(SDKCmdC* block, CMDType type, const char* name, std::size_t size,
                           std::uint8_t mask)
    : type_(type), mask_(mask), name_(name) {
    block->Append(*this, size);
}

std::uint32_t SDKCmdFieldC::Get() const {
    // With 0xE0 as mask, a byte of 0x60 reads as 3. A mask of 0 marks a member without a place,
    // whose empty span mustn't be read.
    if (type_ == CMDType::Bits) return mask_ ? (place_[0] & mask_) >> std::countr_zero(mask_) : 0;
    std::uint32_t value = 0;
    for (std::uint8_t byte : place_) value = value << 8 | byte;
    return value;
}

void SDKCmdFieldC::Set(std::uint32_t value) {
    if (type_ == CMDType::Bits) {
        // The neighbours' bits are kept, and bits of the value that don't fit the mask are
        // dropped.
        if (mask_) place_[0] = (place_[0] & ~mask_) | (value << std::countr_zero(mask_) & mask_);
        return;
    }
    for (std::size_t i = place_.size(); i-- > 0; value >>= 8) place_[i] = static_cast<std::uint8_t>(value);
}

SDKCmdC::Bytes& SDKCmdC::Bytes::operator=(std::string_view text) {
    const std::size_t length = std::min(text.size(), place_.size());
    std::copy_n(text.begin(), length, place_.begin());
    std::ranges::fill(place_.subspan(length), 0);
    return *this;
}

void SDKCmdC::Append(SDKCmdFieldC& field, std::size_t size) {
    if (length_ + size > buffer_.size())
        throw std::length_error(std::string(name_) + " is too long for a block");

    if (field.type_ != CMDType::Bits) {
        field.place_ = std::span(buffer_).subspan(length_, size);
    } else if (length_ > 0 && IsOneRun(field.mask_)) {
        // Shares the last byte laid out so far. Its size is 0, so several members in a row get the
        // same byte.
        field.place_ = std::span(buffer_).subspan(length_ - 1, 1);
    } else {
        field.mask_ = 0;
        layoutResult_ = 99;
    }
    length_ += size;
    (last_ ? last_->next_ : first_) = &field;
    last_ = &field;
}

std::string SDKCmdC::Describe() const {
    std::string text;
    int offset = 0;
    for (const SDKCmdFieldC* field = first_; field; field = field->next_) {
        const auto number = [&](const char* kind, int at) {
            return Format("%-3d %-5s %-25s %-10u ", at, kind, field->name_, field->Get());
        };
        const int size = static_cast<int>(field->place_.size());
        switch (field->type_) {
            case CMDType::Byte: text += number("byte", offset); break;
            case CMDType::Word: text += number("word", offset); break;
            case CMDType::ThreeBytes: text += number("3", offset); break;
            case CMDType::Dword: text += number("dword", offset); break;
            case CMDType::BitField: text += Format("%-3d btfld %-25s %-10s ", offset, "", ""); break;
            // One less, because the shared byte has been counted already; its bytes were printed
            // with the bit field.
            case CMDType::Bits: text += number("bit", offset - 1) + '\n'; continue;
            case CMDType::Bytes:
                text += Format("%-3d %-3d   %-25s %10s ", offset, size, field->name_, "");
                break;
        }
        text += BytesInGroups(field->place_) + '\n';
        offset += size;
    }
    return text;
}
