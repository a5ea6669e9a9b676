// Command and data blocks, described field by field.
//
// What goes over the wire to a scanner is declared as one row a field, in the order of its bytes:
//
//     struct ScanCDB : SDKCmdC {
//         ScanCDB() : SDKCmdC("ScanCDB") {}
//         Byte OperationCode{this, "OperationCode", 0x1B};
//         BitField bits1{this};                            // a byte that the members behind it share
//         Bits LUN{this, "LUN", 0xE0};                     // mask, then initial value
//         Reserved reserved2{this, 2};
//         Byte TransferLength{this, "TransferLength", 2};
//         Byte Control{this, "Control"};
//     };
//
//     ScanCDB scan;                        // 1B 00 00 00 02 00
//     scan.TransferLength = 1;             // fields read and write like numbers, whatever their byte order
//     int windows = scan.TransferLength;
//
// Uses that differ in initial values only share one block, which takes them in its constructor:
// ReadCDB(0x80, 24). Fields that come twice are a struct of their own, whose rows name the block in place of
// `this`: `struct Window { SDKCmdC* block; Word Width{block, "Width"}; };` and then `Window front{this}, back{this};`.
//
// Blocks live on the stack for one command and hold their bytes themselves. A driver declares its blocks in its
// own namespace, because every driver has a ReadCDB.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

class SDKCmdC;

enum class CMDType { Byte = 1, Word, ThreeBytes, Dword, BitField, Bits, Bytes };

// A field knows its place in the block and how to read it there. Numbers are big-endian and cut to their width.
class SDKCmdFieldC {
  public:
    SDKCmdFieldC(const SDKCmdFieldC&) = delete;
    SDKCmdFieldC& operator=(const SDKCmdFieldC&) = delete;

  protected:
    SDKCmdFieldC(SDKCmdC* block, CMDType type, const char* name, std::size_t size, std::uint8_t mask = 0);
    ~SDKCmdFieldC() = default;

    std::uint32_t Get() const;
    void Set(std::uint32_t value);

    std::span<std::uint8_t> place_;  // for a member of a bit field: the byte that it shares

  private:
    friend class SDKCmdC;
    CMDType type_;
    std::uint8_t mask_;
    const char* name_;
    SDKCmdFieldC* next_ = nullptr;
};

class SDKCmdC {
  public:
    SDKCmdC(const SDKCmdC&) = delete;
    SDKCmdC& operator=(const SDKCmdC&) = delete;

    const char* GetName() const { return name_; }
    std::size_t GetLength() const { return length_; }
    std::uint8_t* GetBuffer() { return buffer_.data(); }
    std::span<std::uint8_t> Span() { return {buffer_.data(), length_}; }
    std::span<const std::uint8_t> Span() const { return {buffer_.data(), length_}; }

    // 0, or 99 when the mask of a member isn't one run of bits: such a member reads 0 and ignores writes.
    int GetLayoutResult() const { return layoutResult_; }

    // Every field with its offset, kind, name, value and bytes, a line or more each.
    std::string Describe() const;

    // Shows the block to `trace`. Transports use level 2 for commands, 4 for data.
    void Dump(int level) const {
        if (trace) trace(level, *this);
    }
    // Left alone, it describes the block to who reads the trace (SCANNING_DEBUG=1).
    static void (*trace)(int level, const SDKCmdC& block);

    template <CMDType type, std::size_t size, typename Value>
    class Number : public SDKCmdFieldC {
      public:
        Number(SDKCmdC* block, const char* name, std::uint32_t initial = 0, std::uint8_t mask = 0)
            : SDKCmdFieldC(block, type, name, size, mask) {
            Set(initial);
        }
        operator Value() const { return static_cast<Value>(Get()); }
        std::uint32_t operator=(std::uint32_t value) {
            Set(value);
            return value;
        }
        std::uint32_t operator=(const Number& other) { return *this = other.Get(); }
    };

    using Byte = Number<CMDType::Byte, 1, std::uint8_t>;
    using Word = Number<CMDType::Word, 2, std::uint16_t>;
    using ThreeBytes = Number<CMDType::ThreeBytes, 3, std::int32_t>;
    using Dword = Number<CMDType::Dword, 4, std::uint32_t>;

    struct BitField : Number<CMDType::BitField, 1, std::uint8_t> {
        explicit BitField(SDKCmdC* block) : Number(block, "bitfield") {}
        using Number::operator=;
    };

    struct Bits : Number<CMDType::Bits, 0, std::uint8_t> {
        Bits(SDKCmdC* block, const char* name, std::uint8_t mask, std::uint32_t initial = 0)
            : Number(block, name, initial, mask) {}
        using Number::operator=;
    };

    // Texts and tables. What is assigned is cut to the field's size, or filled up with zeros.
    class Bytes : public SDKCmdFieldC {
      public:
        Bytes(SDKCmdC* block, const char* name, std::size_t size, std::string_view initial = {})
            : SDKCmdFieldC(block, CMDType::Bytes, name, size) {
            *this = initial;
        }
        Bytes& operator=(std::string_view text);
        Bytes& operator=(const Bytes& other) { return *this = other.Text(); }

        std::string_view Text() const {
            return {reinterpret_cast<const char*>(place_.data()), place_.size()};
        }
        std::span<std::uint8_t> Span() { return place_; }
        std::span<const std::uint8_t> Span() const { return place_; }
        std::uint8_t& operator[](std::size_t index) { return place_[index]; }
        std::size_t size() const { return place_.size(); }
    };

    struct Reserved : Bytes {
        Reserved(SDKCmdC* block, std::size_t size) : Bytes(block, "reserved", size) {}
    };

  protected:
    explicit SDKCmdC(const char* name) : name_(name) {}
    ~SDKCmdC() = default;

  private:
    friend class SDKCmdFieldC;
    void Append(SDKCmdFieldC& field, std::size_t size);

    const char* name_;
    std::size_t length_ = 0;
    int layoutResult_ = 0;
    SDKCmdFieldC* first_ = nullptr;
    SDKCmdFieldC* last_ = nullptr;
    std::array<std::uint8_t, 1088> buffer_{};  // the longest block of any scanner
};
