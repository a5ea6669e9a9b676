// A sheet as a scanner sees it: the part under the window, at the window's resolution and in its kind of
// image.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "sim/paper.h"

namespace sim {

enum class ImageKind { Lineart, Halftone, Grey, Colour };
enum class DropOut { None, Red, Green, Blue };  // what this light makes invisible in all but colour pictures

// Limits that repeat over a halftone picture: what is darker becomes black.
struct DitherPattern {
    int width = 0;
    int height = 0;
    std::vector<std::uint8_t> limits{};  // row after row

    bool operator==(const DitherPattern&) const = default;
};

// Squares of 2, 4, 8 or 16 dots in which neighbours differ most: with more bits finer, with more shades.
DitherPattern Bayer(int bits);

// What becomes of the light of each column, by colour: red, green, blue. Empty: nothing (sensor.h).
using ColumnGains = std::array<std::vector<float>, 3>;

struct Window {
    int xResolution = 300;
    int yResolution = 300;
    int left = 0;  // 1/1200 inch
    int top = 0;
    int width = 0;
    int length = 0;
    ImageKind kind = ImageKind::Lineart;
    int bits = 8;                       // grey: 4 or 8
    int threshold = 128;                // lineart: darker is black
    int brightness = 0;                 // -100 to 100
    int contrast = 0;                   // -100 to 100
    std::vector<std::uint8_t> tones{};  // 256 levels in place of the scanned ones; empty: as scanned
    int emphasis = 0;                   // of outlines, up to 127; below 0 it smooths them
    DropOut dropOut = DropOut::None;
    std::array<int, 3> mixture{};  // in its place: the light's parts of red, green and blue
    DitherPattern dither{};        // halftone; empty: the simulator's own
    bool diffused = false;         // halftone by error diffusion
    bool inverted = false;
    bool blueFirst = false;      // colour
    std::uint8_t backing = 255;  // what shows beside the paper
    ColumnGains gains{};

    bool operator==(const Window&) const = default;
};

// Rows from top to bottom without gaps. Bits: 1 is black, the leftmost is the highest; grey: 0 is black;
// colour: red, green, blue.
struct Picture {
    int width = 0;
    int rows = 0;
    int bitsPerPixel = 1;
    std::size_t rowBytes = 0;
    std::vector<std::uint8_t> data;

    std::span<const std::uint8_t> Row(int row) const { return {data.data() + row * rowBytes, rowBytes}; }
};

enum class SheetSide { Front, Back };

// The latest pictures are kept (album.h).
std::shared_ptr<const Picture> TakePicture(const Sheet& sheet, SheetSide side, const Window& window);

// As scanners send it when asked to compress.
enum class FaxCoding { Group3 = 3, Group4 = 4 };
std::vector<std::uint8_t> EncodeFax(const Picture& picture, FaxCoding coding, bool inTwoDimensions = false);

struct JpegCoding {
    int quality = 75;                    // 1 to 100
    std::vector<std::uint8_t> tables{};  // in its place: 64 quantisers for luminance, 64 for colour
    bool restartEachRow = false;         // a restart marker behind each row of blocks
    bool bare = false;                   // without a JFIF segment
};
std::vector<std::uint8_t> EncodeJpeg(const Picture& picture, const JpegCoding& coding);

}  // namespace sim
