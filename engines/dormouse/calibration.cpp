// White lines tell what each column of the sensor sees; dark ones, where the scanner wants them, what it sees of nothing.
#include <algorithm>
#include <array>
#include <utility>

#include "engines/common/shading.h"
#include "engines/dormouse/dormouse.h"
#include "engines/dormouse/notes.h"
#include "kit/device/white_lines.h"

void Dormouse::Calibrate() {
    enum Places { State = 5, Flags = 6, Targets = 7, DarkLevels = 13 };
    enum Need { Needed = 1, NotNeeded = 3 };
    enum Planes { OneColour = 2, OfDark = 3, AllOfGrey = 17, AllOfColour = 18 };
    constexpr int byColour = 0x01, wantsDark = 0x04, inColour = 0x08, keepsPixels = 0x10, darkLines = 0x66;
    constexpr int shading = static_cast<int>(engine::Send::Shading);
    const auto told = link.Read(static_cast<int>(engine::Read::CalibrationFormat), 32);
    if (told[State] == NotNeeded || (IsOnePass() && told[State] != Needed)) return;

    engine::CalibrationFormat format;
    format.PixelPerLine = told[0] << 8 | told[1];
    format.BytesPerChannel = told[2];
    format.LineCount = told[3];
    const std::size_t colours = IsColour() || told[Flags] & inColour ? 3 : 1;
    const auto read = [&](int type) {
        std::vector<std::uint8_t> lines = link.Read(type, engine::WhiteBytes(format));
        for (std::size_t i = 0; format.BytesPerChannel == 2 && i + 1 < lines.size(); i += 2)
            std::swap(lines[i], lines[i + 1]);  // the high byte comes first
        return engine::WhiteOfColumns(format, static_cast<int>(colours), 8, lines);
    };
    const auto levels = [&](std::size_t place) {  // of each colour; the scanner tells their upper bytes
        std::vector<std::uint32_t> result;
        for (std::size_t at = place; at < place + 2 * colours; at += 2)
            result.push_back((told[at] << 8 | told[at + 1]) * 256u);
        return result;
    };
    // Grey is seen in green.
    const std::size_t green = colours / 2;
    const bool isApart = colours == 3 && told[Flags] & byColour;
    const auto sendPlanes = [&](std::span<const std::uint32_t> numbers, int first) {
        for (std::size_t colour = isApart ? 0 : green; colour < (isApart ? colours : green + 1); ++colour)
            link.Send(shading, PlaneOf(numbers, colour, colours, true),
                      first + (isApart ? static_cast<int>(colour) : OneColour));
    };

    std::vector<std::uint32_t> dark;
    if (told[Flags] & wantsDark) {
        dark = read(darkLines);
        const std::vector<std::uint32_t> usual = levels(DarkLevels);
        for (std::size_t i = 0; i < dark.size(); ++i) dark[i] -= std::min(dark[i], usual[i % colours]);
    }
    const std::vector<std::uint32_t> white = read(colours == 3 ? 0x62 : 0x61);
    if (!dark.empty()) sendPlanes(dark, OfDark);

    const std::vector<std::uint32_t> targets = levels(Targets);
    std::vector<std::uint32_t> factors = FactorsFor(white, dark, targets);
    if (told[Flags] & keepsPixels) {
        for (std::size_t i = 0; i < factors.size(); ++i)
            factors[i] = std::min(factors[i], targets[i % colours]);
        link.Send(shading, PlaneOf(factors, 0, 1, true), colours == 3 ? AllOfColour : AllOfGrey);
    } else {
        sendPlanes(factors, 0);
    }

    SampleFile sent{.colours = static_cast<std::uint32_t>(colours),
                    .bits = 16,
                    .pixels = static_cast<std::uint32_t>(format.PixelPerLine)};
    sent.Add(factors);
    notes::KeepFactors(sent);
}
