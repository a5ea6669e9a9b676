// White lines tell what each column of the sensor sees; dark ones, where the scanner wants them, what it sees of nothing.
#include <algorithm>

#include "engines/common/shading.h"
#include "engines/tenrec/tenrec.h"
#include "kit/device/white_lines.h"

namespace {

enum Need { Needed = 1, NotNeeded = 3 };
constexpr std::uint32_t usualTarget = 0xFFF0, none = 0xFFFF;  // as bright as white shall be

}  // namespace

void Tenrec::Calibrate() {
    constexpr int wantsDark = 0x04, inColour = 0x08, upperByte = 8, darkLines = 0x66, greyPlane = 0x11;
    engine::CalibrationFormat format;
    link.ReadFormat(format);
    if (format.Flag == NotNeeded || (IsOnePass() && format.Flag != Needed)) return;

    const std::size_t colours = IsColour() || format.Ability1 & inColour ? 3 : 1;
    const auto read = [&](int type) {
        return engine::WhiteOfColumns(format, static_cast<int>(colours), upperByte,
                                      link.Read(type, engine::WhiteBytes(format)));
    };
    dark_.clear();
    if (format.Ability1 & wantsDark) {
        const std::uint32_t usual[] = {format.DarkShadingTargetR, format.DarkShadingTargetG,
                                       format.DarkShadingTargetB};
        dark_ = read(darkLines);
        for (std::size_t i = 0; i < dark_.size(); ++i) {
            const std::uint32_t level = usual[i % colours] == none ? 0 : usual[i % colours];
            dark_[i] -= std::min(dark_[i], level);
        }
    }
    white_ = read(
        static_cast<int>(colours == 3 ? engine::Read::ColourCalibration : engine::Read::GreyCalibration));

    const std::uint32_t ofAll = scanner_.MaxShadingTarget;
    const std::uint32_t common = ofAll != 0 && ofAll != none ? ofAll : usualTarget;
    const std::uint32_t told[] = {format.ShadingTargetR, format.ShadingTargetG, format.ShadingTargetB};
    std::vector<std::uint32_t> targets;
    for (std::size_t colour = 0; colour < colours; ++colour)
        targets.push_back(told[colour] ? told[colour] : told[0] ? told[0] : common);
    std::vector<std::uint32_t> factors = FactorsFor(white_, dark_, targets);

    // Some scanners take both as one number: ten bits of white, six of dark.
    constexpr int takesBoth = 0x40, ofDark = 10;
    if (scanner_.Span()[93] & takesBoth) {
        for (std::size_t i = 0; i < factors.size(); ++i)
            factors[i] = (factors[i] & 0xFFC0) | (dark_.empty() ? 0 : dark_[i] >> ofDark);
    }
    for (std::size_t colour = 0; colour < colours; ++colour)
        link.Send(static_cast<int>(engine::Send::Shading), PlaneOf(factors, colour, colours, false),
                  colours == 1 ? greyPlane : static_cast<int>(colour));
}
