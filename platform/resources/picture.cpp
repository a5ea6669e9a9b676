/*
 * Turns PNG and BMP files into the packed form of a picture resource. Both ways produce 32-bit
 * pixels, top row first, and hand them to PackPicture. ReadPicture chooses by the file's extension
 * and sees to it that failures in a BMP name the place in the script.
 */
#include <png.h>

#include <fstream>
#include <iterator>

#include "platform/resources/statements.h"

namespace {

// Bounds what a header can make us allocate: at four bytes a pixel, 64 MiB.
constexpr int LARGEST_SIDE = 4096;

Bytes ReadPng(const std::string& file, const ScriptPlace& place) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    std::vector<std::uint32_t> pixels;
    if (png_image_begin_read_from_file(&image, file.c_str())) {
        image.format = PNG_FORMAT_BGRA;
        // A picture that is too large is not read, which leaves `pixels` empty and leads to the
        // error below.
        if (image.width <= LARGEST_SIDE && image.height <= LARGEST_SIDE) {
            pixels.resize(std::size_t{image.width} * image.height);
            png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr);
        }
    }
    // True for errors only; libpng's mere warnings let the picture through.
    if (PNG_IMAGE_FAILED(image) || pixels.empty()) {
        png_image_free(&image);
        throw ScriptError(place, file + ": " + (*image.message ? image.message : "the picture is too large"));
    }
    return PackPicture(static_cast<int>(image.width), static_cast<int>(image.height), pixels);
}

// Uncompressed pictures of 1, 4, 8, 24 or 32 bits.
class BmpFile {
  public:
    // A file that can't be opened leaves no data, and the first Number in Read then throws.
    explicit BmpFile(const std::string& file) {
        std::ifstream stream(file, std::ios::binary);
        data_.assign(std::istreambuf_iterator<char>(stream), {});
    }

    Bytes Read() const {
        // Fields are fetched before they are checked, so a very short file is said to end too
        // early. Headers under 40 bytes are refused because their fields lie elsewhere.
        const std::uint32_t headerSize = Number(14, 4);
        const int width = static_cast<int>(Number(18, 4));
        const int storedHeight = static_cast<int>(Number(22, 4));  // negative: top row first
        const int height = std::abs(storedHeight);
        const int bits = static_cast<int>(Number(28, 2));
        if (Number(0, 2) != 0x4D42 || headerSize < 40) throw std::runtime_error("is no BMP file");
        if (Number(30, 4) != 0 || (bits != 1 && bits != 4 && bits != 8 && bits != 24 && bits != 32))
            throw std::runtime_error("is compressed or of an unusual depth");
        if (width < 1 || width > LARGEST_SIDE || height < 1 || height > LARGEST_SIDE)
            throw std::runtime_error("has an impossible size");

        // Rows are padded to whole groups of 4 bytes: 10 pixels of 24 bits take 30 bytes and are
        // stored in 32.
        const std::size_t rowSize = (std::size_t(width) * bits + 31) / 32 * 4;
        std::vector<std::uint32_t> pixels;
        for (int y = 0; y < height; ++y) {
            // With a positive height the bottom row comes first in the file, so y = 0 is fetched
            // from the last one.
            const std::size_t row = Number(10, 4) + rowSize * (storedHeight > 0 ? height - 1 - y : y);
            for (int x = 0; x < width; ++x)
                pixels.push_back(0xFF000000 | Colour(row, x, bits, 14 + headerSize));
        }
        return PackPicture(width, height, pixels);
    }

  private:
    // The leftmost pixel sits in the highest bits of its byte. For 4 bits and x = 3, `bit` is 12:
    // byte 1, shifted by 8 - 4 - 4 = 0, so its lower half. At 32 bits the fourth byte is ignored
    // and the pixel becomes opaque.
    std::uint32_t Colour(std::size_t row, std::size_t x, int bits, std::size_t palette) const {
        if (bits >= 24) return Number(row + x * bits / 8, 3);
        const std::size_t bit = x * bits;
        const std::uint32_t index = Number(row + bit / 8, 1) >> (8 - bits - bit % 8) & ((1 << bits) - 1);
        return Number(palette + index * 4, 3);
    }

    // Lowest byte first, up to 4 bytes. All access to the data comes through here, so the check
    // covers offsets taken from the file as well.
    std::uint32_t Number(std::size_t offset, std::size_t size) const {
        if (offset + size > data_.size()) throw std::runtime_error("ends too early");
        std::uint32_t value = 0;
        for (std::size_t i = 0; i < size; ++i) value |= std::uint32_t(data_[offset + i]) << (8 * i);
        return value;
    }

    std::vector<unsigned char> data_;
};

}  // namespace

Bytes ReadPicture(const std::filesystem::path& file, const ScriptPlace& place) {
    // The comparison minds case; whatever isn't ".png" is read as BMP.
    if (file.extension() == ".png") return ReadPng(file.string(), place);
    try {
        return BmpFile(file.string()).Read();
    } catch (const std::runtime_error& error) {
        throw ScriptError(place, file.string() + " " + error.what());
    }
}
