// White lines tell what each column of the sensor sees; dark ones, where the scanner wants them, what it sees of nothing.
#include "engines/common/scan_parameters.h"
#include "engines/common/shading.h"
#include "engines/tenrec/tenrec.h"
#include "kit/device/white_lines.h"

namespace {

enum Need { Needed = 1, NotNeeded = 3 };
using Levels = std::vector<std::uint32_t>;  // of each colour

constexpr std::uint32_t none = 0xFFFF;

// What the sensor sees of nothing anyway.
Levels DarkLevelsOf(const engine::CalibrationFormat& format, std::size_t colours) {
    Levels levels{format.DarkShadingTargetR, format.DarkShadingTargetG, format.DarkShadingTargetB};
    for (std::uint32_t& level : levels)
        if (level == none) level = 0;
    levels.resize(colours);
    return levels;
}

// As bright as white shall be. The scanner may tell it for each colour, for red alone, or once for all pages.
Levels TargetsOf(const engine::CalibrationFormat& format, std::uint32_t ofAllPages, std::size_t colours) {
    constexpr std::uint32_t usual = 0xFFF0;
    const std::uint32_t red = format.ShadingTargetR                   ? format.ShadingTargetR
                              : ofAllPages != 0 && ofAllPages != none ? ofAllPages
                                                                      : usual;
    Levels targets{red, format.ShadingTargetG, format.ShadingTargetB};
    for (std::uint32_t& target : targets)
        if (target == 0) target = red;
    targets.resize(colours);
    return targets;
}

}  // namespace

void Tenrec::Calibrate() {
    constexpr int wantsDark = 0x04, inColour = 0x08, upperByte = 8, darkLines = 0x66, greyPlane = 0x11;
    engine::CalibrationFormat format;
    link.ReadFormat(format);
    if (format.Flag == NotNeeded || (IsOnePass() && format.Flag != Needed)) return;

    foundGains_ = {};  // it finds them anew
    const std::size_t colours = IsColour(page_) || format.Ability1 & inColour ? 3 : 1;
    const auto read = [&](int type) {
        return engine::WhiteOfColumns(format, static_cast<int>(colours), upperByte,
                                      link.Read(type, engine::WhiteBytes(format)));
    };
    dark_.clear();
    if (format.Ability1 & wantsDark) {
        dark_ = read(darkLines);
        TakeOff(dark_, DarkLevelsOf(format, colours));
    }
    white_ = read(
        static_cast<int>(colours == 3 ? engine::Read::ColourCalibration : engine::Read::GreyCalibration));
    std::vector<std::uint32_t> factors =
        FactorsFor(white_, dark_, TargetsOf(format, scanner_.MaxShadingTarget, colours));

    // Some scanners take both as one number: ten bits of white, six of dark.
    constexpr int takesBoth = 0x40, ofDark = 10;
    if (scanner_.Span()[93] & takesBoth) {
        for (std::size_t i = 0; i < factors.size(); ++i)
            factors[i] = (factors[i] & 0xFFC0) | (dark_.empty() ? 0 : dark_[i] >> ofDark);
    }
    for (std::size_t colour = 0; colour < colours; ++colour)
        Store(static_cast<int>(engine::Send::Shading), PlaneOf(factors, colour, colours, false),
              colours == 1 ? greyPlane : static_cast<int>(colour));
}
