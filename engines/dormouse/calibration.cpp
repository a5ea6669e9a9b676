// White lines tell what each column of the sensor sees; dark ones, where the scanner wants them, what it sees of nothing.
#include <algorithm>
#include <utility>

#include "engines/common/scan_parameters.h"
#include "engines/common/shading.h"
#include "engines/dormouse/dormouse.h"
#include "engines/dormouse/notes.h"
#include "kit/device/white_lines.h"

namespace {

enum Places { State = 5, Flags = 6, Targets = 7, DarkLevels = 13 };
enum Flag { ByColour = 0x01, WantsDark = 0x04, InColour = 0x08, KeepsPixels = 0x10 };
enum Need { Needed = 1, NotNeeded = 3 };
enum Planes { OneColour = 2, OfDark = 3, AllOfGrey = 17, AllOfColour = 18 };
enum Lines { GreyLines = 0x61, ColourLines = 0x62, DarkLines = 0x66 };
using Levels = std::vector<std::uint32_t>;  // of all columns, pixel by pixel

class Sensor {
  public:
    Sensor(UsbEngine& engine, std::vector<std::uint8_t> told, bool isColour)
        : colours(isColour || told[Flags] & InColour ? 3 : 1), engine_(engine), told_(std::move(told)) {
        format_.PixelPerLine = told_[0] << 8 | told_[1];
        format_.BytesPerChannel = told_[2];
        format_.LineCount = told_[3];
    }

    bool Has(Flag flag) const { return told_[Flags] & flag; }
    std::uint32_t Columns() const { return format_.PixelPerLine; }

    // What the scanner says of each colour: it tells the upper bytes.
    Levels Told(Places place) const {
        Levels levels;
        for (std::size_t at = place; at < place + 2 * colours; at += 2)
            levels.push_back((told_[at] << 8 | told_[at + 1]) * 256u);
        return levels;
    }

    Levels Look(Lines type) const {
        std::vector<std::uint8_t> lines = engine_.link.Read(type, engine::WhiteBytes(format_));
        for (std::size_t i = 0; format_.BytesPerChannel == 2 && i + 1 < lines.size(); i += 2)
            std::swap(lines[i], lines[i + 1]);  // the high byte comes first
        return engine::WhiteOfColumns(format_, static_cast<int>(colours), 8, lines);
    }

    // Colour by colour, or green alone, in which grey is seen.
    void SendPlanes(const Levels& numbers, int first) const {
        const bool isApart = colours == 3 && Has(ByColour);
        const std::size_t green = colours / 2;
        for (std::size_t colour = isApart ? 0 : green; colour < (isApart ? colours : green + 1); ++colour)
            Send(PlaneOf(numbers, colour, colours, true),
                 first + (isApart ? static_cast<int>(colour) : OneColour));
    }
    void SendAll(const Levels& numbers) const {
        Send(PlaneOf(numbers, 0, 1, true), colours == 3 ? AllOfColour : AllOfGrey);
    }

    const std::size_t colours;  // of a pixel

  private:
    void Send(const std::vector<std::uint8_t>& plane, int qualifier) const {
        engine_.Store(static_cast<int>(engine::Send::Shading), plane, qualifier);
    }

    UsbEngine& engine_;
    const std::vector<std::uint8_t> told_;
    engine::CalibrationFormat format_;
};

}  // namespace

void Dormouse::Calibrate() {
    const auto told = link.Read(static_cast<int>(engine::Read::CalibrationFormat), 32);
    if (told[State] == NotNeeded || (IsOnePass() && told[State] != Needed)) return;
    const Sensor sensor(*this, told, IsColour(page_));

    Levels dark;
    if (sensor.Has(WantsDark)) {
        dark = sensor.Look(DarkLines);
        TakeOff(dark, sensor.Told(DarkLevels));
    }
    const Levels white = sensor.Look(sensor.colours == 3 ? ColourLines : GreyLines);
    if (!dark.empty()) sensor.SendPlanes(dark, OfDark);

    const Levels targets = sensor.Told(Targets);
    Levels factors = FactorsFor(white, dark, targets);
    if (sensor.Has(KeepsPixels)) {
        for (std::size_t i = 0; i < factors.size(); ++i)
            factors[i] = std::min(factors[i], targets[i % sensor.colours]);
        sensor.SendAll(factors);
    } else {
        sensor.SendPlanes(factors, 0);
    }

    SampleFile sent{
        .colours = static_cast<std::uint32_t>(sensor.colours), .bits = 16, .pixels = sensor.Columns()};
    sent.Add(factors);
    notes::KeepFactors(sent);
}
