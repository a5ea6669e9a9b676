// White lines tell what each column of the sensor sees; dark ones, where the scanner wants them, what it sees of nothing.
#include <utility>

#include "engines/common/shading.h"
#include "engines/dormouse/dormouse.h"
#include "engines/dormouse/notes.h"
#include "kit/device/white_lines.h"

void Dormouse::Calibrate() {
    enum Places { WhiteType = 4, State = 5, Flags = 6, Targets = 7 };
    enum Need { Needed = 1, NotNeeded = 3 };
    constexpr int byColour = 0x01, wantsDark = 0x04, inColour = 0x08, darkLines = 0x66;
    const auto told = link.Read(static_cast<int>(engine::Read::CalibrationFormat), 32);
    if (told[State] == NotNeeded || (IsOnePass() && told[State] != Needed)) return;

    engine::CalibrationFormat format;
    format.PixelPerLine = told[0] << 8 | told[1];
    format.BytesPerChannel = told[2];
    format.LineCount = told[3];
    const int colours = IsColour() || told[Flags] & inColour ? 3 : 1;
    const auto read = [&](int type) {
        std::vector<std::uint8_t> lines = link.Read(type, engine::WhiteBytes(format));
        for (std::size_t i = 0; format.BytesPerChannel == 2 && i + 1 < lines.size(); i += 2)
            std::swap(lines[i], lines[i + 1]);  // the high byte comes first
        return engine::WhiteOfColumns(format, colours, 8, lines);
    };
    std::vector<std::uint32_t> dark;
    if (told[Flags] & wantsDark) dark = read(darkLines);
    const std::vector<std::uint32_t> white = read(colours == 3 ? 0x62 : 0x61);

    const Shading shading{white, dark, static_cast<std::size_t>(colours), true};
    SampleFile sent{.colours = static_cast<std::uint32_t>(colours),
                    .bits = 16,
                    .pixels = static_cast<std::uint32_t>(format.PixelPerLine)};
    for (std::size_t colour = 0; colour < shading.colours; ++colour) {
        const std::uint32_t target =
            (told[Targets + 2 * colour] << 8 | told[Targets + 2 * colour + 1]) * 256u;
        const bool isApart = colours == 3 && told[Flags] & byColour;
        const std::vector<std::uint8_t> plane = shading.Plane(colour, target);
        link.Send(static_cast<int>(engine::Send::Shading), plane, isApart ? static_cast<int>(colour) : 2);
        sent.samples.append(plane.begin(), plane.end());
    }
    notes::KeepFactors(sent);
}
