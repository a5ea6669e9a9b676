// White lines tell what each column of the sensor sees; dark ones, where the scanner wants them, what it sees of nothing.
#include <algorithm>

#include "engines/tenrec/tenrec.h"
#include "kit/device/white_lines.h"

namespace {

enum Need { Needed = 1, NotNeeded = 3 };
constexpr std::uint32_t evenFactor = 16384,
                        usualTarget = 0xFFF0;  // changes nothing; as bright as white shall be

std::uint16_t FactorFor(std::uint32_t white, std::uint32_t target) {
    const std::uint32_t factor = target * evenFactor / std::max<std::uint32_t>(white, 1);
    return static_cast<std::uint16_t>(std::clamp<std::uint32_t>(factor, evenFactor, 0xFFFF));
}

}  // namespace

void Tenrec::Calibrate() {
    constexpr int wantsDark = 0x04, inColour = 0x08, upperByte = 8, darkLines = 0x66, greyPlane = 0x11;
    constexpr WORD onePass = engine::ext::IsExtended | engine::ext::KeepsCalibration;
    engine::CalibrationFormat format;
    link.ReadFormat(format);
    const bool isOnePass = (page_.ExtScanParam & onePass) == onePass;
    if (format.Flag == NotNeeded || (isOnePass && format.Flag != Needed)) return;

    const int colours = IsColour() || format.Ability1 & inColour ? 3 : 1;
    const auto read = [&](int type) {
        return engine::WhiteOfColumns(format, colours, upperByte,
                                      link.Read(type, engine::WhiteBytes(format)));
    };
    dark_.clear();
    if (format.Ability1 & wantsDark) dark_ = read(darkLines);
    white_ = read(
        static_cast<int>(colours == 3 ? engine::Read::ColourCalibration : engine::Read::GreyCalibration));

    const std::uint32_t told[] = {format.ShadingTargetR, format.ShadingTargetG, format.ShadingTargetB};
    const std::size_t step = static_cast<std::size_t>(colours), columns = format.PixelPerLine;
    std::vector<std::uint8_t> plane(2 * columns);
    for (std::size_t colour = 0; colour < step; ++colour) {
        const std::uint32_t target = told[colour] ? told[colour] : told[0] ? told[0] : usualTarget;
        for (std::size_t i = 0; i < columns; ++i) {
            const std::size_t at = i * step + colour;
            const std::uint32_t nothing = dark_.empty() ? 0 : std::min(dark_[at], white_[at]);
            const std::uint16_t factor = FactorFor(white_[at] - nothing, target);
            plane[2 * i] = static_cast<std::uint8_t>(factor);
            plane[2 * i + 1] = static_cast<std::uint8_t>(factor >> 8);
        }
        link.Send(static_cast<int>(engine::Send::Shading), plane,
                  colours == 1 ? greyPlane : static_cast<int>(colour));
    }
}
