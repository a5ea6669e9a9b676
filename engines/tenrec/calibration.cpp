// White lines tell what each column of the sensor sees; dark ones, where the scanner wants them, what it sees of nothing.
#include "engines/common/shading.h"
#include "engines/tenrec/tenrec.h"
#include "kit/device/white_lines.h"

namespace {

enum Need { Needed = 1, NotNeeded = 3 };
constexpr std::uint32_t usualTarget = 0xFFF0;  // as bright as white shall be

}  // namespace

void Tenrec::Calibrate() {
    constexpr int wantsDark = 0x04, inColour = 0x08, upperByte = 8, darkLines = 0x66, greyPlane = 0x11;
    engine::CalibrationFormat format;
    link.ReadFormat(format);
    if (format.Flag == NotNeeded || (IsOnePass() && format.Flag != Needed)) return;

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
    const Shading shading{white_, dark_, static_cast<std::size_t>(colours), false};
    for (std::size_t colour = 0; colour < shading.colours; ++colour) {
        const std::uint32_t target = told[colour] ? told[colour] : told[0] ? told[0] : usualTarget;
        link.Send(static_cast<int>(engine::Send::Shading), shading.Plane(colour, target),
                  colours == 1 ? greyPlane : static_cast<int>(colour));
    }
}
