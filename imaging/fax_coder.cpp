#include "imaging/fax_coder.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

// A code's bits stand behind a 1 that tells how many they are.
constexpr std::uint16_t shortRuns[2][64] = {  // white, black
    {0x135, 0x47,  0x17,  0x18,  0x1B,  0x1C,  0x1E,  0x1F,  0x33,  0x34,  0x27,  0x28,  0x48,
     0x43,  0x74,  0x75,  0x6A,  0x6B,  0xA7,  0x8C,  0x88,  0x97,  0x83,  0x84,  0xA8,  0xAB,
     0x93,  0xA4,  0x98,  0x102, 0x103, 0x11A, 0x11B, 0x112, 0x113, 0x114, 0x115, 0x116, 0x117,
     0x128, 0x129, 0x12A, 0x12B, 0x12C, 0x12D, 0x104, 0x105, 0x10A, 0x10B, 0x152, 0x153, 0x154,
     0x155, 0x124, 0x125, 0x158, 0x159, 0x15A, 0x15B, 0x14A, 0x14B, 0x132, 0x133, 0x134},
    {0x437,  0xA,    0x7,    0x6,    0xB,    0x13,   0x12,   0x23,   0x45,   0x44,   0x84,   0x85,   0x87,
     0x104,  0x107,  0x218,  0x417,  0x418,  0x408,  0x867,  0x868,  0x86C,  0x837,  0x828,  0x817,  0x818,
     0x10CA, 0x10CB, 0x10CC, 0x10CD, 0x1068, 0x1069, 0x106A, 0x106B, 0x10D2, 0x10D3, 0x10D4, 0x10D5, 0x10D6,
     0x10D7, 0x106C, 0x106D, 0x10DA, 0x10DB, 0x1054, 0x1055, 0x1056, 0x1057, 0x1064, 0x1065, 0x1052, 0x1053,
     0x1024, 0x1037, 0x1038, 0x1027, 0x1028, 0x1058, 0x1059, 0x102B, 0x102C, 0x105A, 0x1066, 0x1067}};
constexpr std::uint16_t longRuns[2][41] = {  // of 0, 64, 128 ... 2560 pixels
    {0,      0x3B,   0x32,   0x57,   0xB7,   0x136,  0x137,  0x164, 0x165, 0x168,  0x167,
     0x2CC,  0x2CD,  0x2D2,  0x2D3,  0x2D4,  0x2D5,  0x2D6,  0x2D7, 0x2D8, 0x2D9,  0x2DA,
     0x2DB,  0x298,  0x299,  0x29A,  0x58,   0x29B,  0x808,  0x80C, 0x80D, 0x1012, 0x1013,
     0x1014, 0x1015, 0x1016, 0x1017, 0x101C, 0x101D, 0x101E, 0x101F},
    {0,      0x40F,  0x10C8, 0x10C9, 0x105B, 0x1033, 0x1034, 0x1035, 0x206C, 0x206D, 0x204A,
     0x204B, 0x204C, 0x204D, 0x2072, 0x2073, 0x2074, 0x2075, 0x2076, 0x2077, 0x2052, 0x2053,
     0x2054, 0x2055, 0x205A, 0x205B, 0x2064, 0x2065, 0x808,  0x80C,  0x80D,  0x1012, 0x1013,
     0x1014, 0x1015, 0x1016, 0x1017, 0x101C, 0x101D, 0x101E, 0x101F}};
constexpr int longestRun = 2560;  // of one code

// The place of a change against that in the row above: from 3 pixels left to 3 right of it.
constexpr std::uint16_t vertical[] = {0x82, 0x42, 0xA, 0x3, 0xB, 0x43, 0x83};
constexpr int furthest = 3;
constexpr unsigned horizontal = 0x9, pass = 0x11, endOfLine = 0x1001;

std::uint64_t Pixels(const BYTE* row, std::size_t count) {
    std::uint64_t pixels = 0;
    std::memcpy(&pixels, row, std::min(count, sizeof pixels));
    return std::endian::native == std::endian::little ? __builtin_bswap64(pixels) : pixels;
}

}  // namespace

// Every pixel may be a change, those that fill up the last byte, too, and the row's end stands behind them.
FaxCoder::FaxCoder(int width)
    : width_(width), row_(static_cast<std::size_t>(width) + 12), rowAbove_(row_.size(), width) {}

void FaxCoder::Add(std::span<const BYTE> rows) {
    const std::size_t rowBytes = (static_cast<std::size_t>(width_) + 7) / 8;
    for (; !rows.empty() && rows.size() >= rowBytes; rows = rows.subspan(rowBytes)) {
        FindChanges(rows.data());
        CodeRow();
        row_.swap(rowAbove_);
        ++rows_;
    }
}

void FaxCoder::Finish() {
    if (rows_ == 0) return;
    Put(endOfLine);
    Put(endOfLine);
    bitCount_ = (bitCount_ + 7) / 8 * 8;
    Flush();
}

// Behind the last change stands the row's end, as often as CodeRow() may look for it.
void FaxCoder::FindChanges(const BYTE* row) {
    constexpr int atOnce = 64;
    int* next = row_.data();
    std::uint64_t before = 0;  // the last pixel, lowest
    for (int x = 0; x < width_; x += atOnce) {
        const std::uint64_t pixels = Pixels(row + x / 8, static_cast<std::size_t>((width_ - x + 7) / 8));
        std::uint64_t changes = pixels ^ (pixels >> 1 | before << (atOnce - 1));
        for (; changes != 0; changes &= ~(std::uint64_t{1} << (atOnce - 1) >> std::countl_zero(changes)))
            *next++ = x + std::countl_zero(changes);
        before = pixels & 1;
    }
    while (next > row_.data() && next[-1] >= width_) --next;  // what stands behind the last pixel
    std::fill_n(next, 4, width_);
}

// "here" are the changes behind the last coded place in this row, "above" those in the row above that have the same colour.
void FaxCoder::CodeRow() {
    const int *here = row_.data(), *above = rowAbove_.data();
    bool isBlack = false;
    for (int coded = 0; coded < width_;) {
        if (above[1] < here[0]) {
            Put(pass);
            coded = above[1];
        } else if (const int shift = here[0] - above[0]; std::abs(shift) <= furthest) {
            Put(vertical[shift + furthest]);
            coded = *here++;
            isBlack = !isBlack;
            above += above == rowAbove_.data() ? 1 : -1;
        } else {
            Put(horizontal);
            PutRun(here[0] - coded, isBlack);
            PutRun(here[1] - here[0], !isBlack);
            coded = here[1];
            here += 2;
        }
        while (above[0] <= coded && above[0] < width_) above += 2;
    }
}

void FaxCoder::PutRun(int length, bool isBlack) {
    for (; length >= longestRun + 64; length -= longestRun) Put(longRuns[isBlack][longestRun / 64]);
    if (length >= 64) Put(longRuns[isBlack][length / 64]);
    Put(shortRuns[isBlack][length % 64]);
}

void FaxCoder::Put(unsigned code) {
    const int length = std::bit_width(code) - 1;
    if (bitCount_ + length > 64) Flush();
    bitCount_ += length;
    bits_ |= (std::uint64_t{code} ^ std::uint64_t{1} << length) << (64 - bitCount_);
}

// Whole bytes.
void FaxCoder::Flush() {
    for (; bitCount_ >= 8; bitCount_ -= 8, bits_ <<= 8) coded_.push_back(static_cast<BYTE>(bits_ >> 56));
}
