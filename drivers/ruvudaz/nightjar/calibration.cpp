// No two columns of the sensor see the same. From lines of white paper come the factors that make them alike.
#include <algorithm>

#include "drivers/ruvudaz/nightjar/driver.h"
#include "kit/device/white_lines.h"

namespace {

constexpr std::uint32_t evenFactor = 16384;  // changes nothing

// Fixed point with 16384 as one, rounded by adding half the divisor: a white of 32768 and a target
// of 49152 give 24576, which is 1.5. From a white of 16384 upwards the quotient can't exceed the
// target, so with a target of 16 bits nothing is cut off and the product stays below 2^32. Darker
// columns get the target itself, which is also what the division gives at exactly 16384.
std::uint16_t FactorFor(std::uint32_t white, std::uint32_t target) {
    const bool isLit = white >= evenFactor;
    return static_cast<std::uint16_t>(isLit ? (target * evenFactor + white / 2) / white : target);
}

std::vector<std::uint16_t> FactorsFor(const engine::CalibrationFormat& format, int colours,
                                      std::span<const std::uint32_t> whites) {
    const std::uint32_t targets[] = {format.ShadingTargetR, format.ShadingTargetG, format.ShadingTargetB};
    std::vector<std::uint16_t> factors;
    // Counts only until the first target that isn't 0.
    std::uint32_t target = 15;
    for (std::size_t column = 0; column < whites.size(); ++column) {
        // A colour without a target has that of the one before it.
        if (const std::uint32_t own = targets[column % static_cast<std::size_t>(colours)]) target = own;
        factors.push_back(FactorFor(whites[column], target));
    }
    return factors;
}

}  // namespace

// The format has to come first, since it tells how many bytes of white lines to fetch.
// DevStartWindow calls this with the window set and the lamp warm, before the scan starts.
void NightjarDriverC::Calibrate() {
    constexpr int greyPlane = 0x11, keepsPixels = 0x10, upperByte = 8;
    const int colours = IsImageType(ColourImage) ? 3 : 1;
    engine::CalibrationFormat format;
    device_.SendCmdReadBlock(engine::ReadCDB(engine::Read::CalibrationFormat, format.GetLength()), format);
    std::vector<std::uint8_t> lines(engine::WhiteBytes(format));
    const auto type = colours == 3 ? engine::Read::ColourCalibration : engine::Read::GreyCalibration;
    // One transfer has an upper limit, so the lines come in pieces that fill the buffer from front
    // to back.
    for (std::span<std::uint8_t> left = lines; !left.empty();) {
        const auto piece = left.first(std::min(left.size(), device_.GetMaxTransferLength()));
        device_.SendCmdRead(engine::ReadCDB(type, piece.size()), piece);
        if (device_.MissingBytes() > 0) throw error::TransportFailed;  // half of it would spoil every page
        left = left.subspan(piece.size());
    }
    const auto factors =
        FactorsFor(format, colours, engine::WhiteOfColumns(format, colours, upperByte, lines));

    const std::size_t columns = format.PixelPerLine, step = static_cast<std::size_t>(colours);
    const bool isByPixel = format.Ability1 & keepsPixels;
    std::vector<std::uint8_t> plane(columns * 2);
    for (std::size_t colour = 0; colour < step; ++colour) {
        for (std::size_t i = 0; i < columns; ++i) {
            // With 5000 columns in colour, column 2 of green is factor 5002 by pixel, and factor 7
            // otherwise.
            const std::uint16_t factor = factors[isByPixel ? colour * columns + i : i * step + colour];
            // The low byte goes first: 24576, or 0x6000, is sent as 0x00, 0x60.
            plane[2 * i] = static_cast<std::uint8_t>(factor);
            plane[2 * i + 1] = static_cast<std::uint8_t>(factor >> 8);
        }
        const int number = colours == 1 ? greyPlane : static_cast<int>(colour);
        device_.SendCmdWrite(engine::SendCDB(engine::Send::Shading, plane.size(), number), plane);
    }
}
