// The scanner says whether its sensor has to be evened out. Then the engine looks at white lines and sends a factor for each
// column and colour.
#include <algorithm>

#include "engines/shrew/models.h"
#include "engines/shrew/shrew.h"
#include "kit/device/white_lines.h"
#include "platform/system/paths.h"

namespace {

// With Needed the calibration takes place whatever the page says, with Welcome only if the page
// doesn't carry KeepsCalibration. Any other flag skips it.
enum Need { Needed = 1, Welcome = 2 };
constexpr int mostOfSample = 4095, upperBits = 4;  // samples have 12 bits

// The factor is target times even over white, rounded to the nearest. With a target of 4095 and an
// even of 2048, a column that reads 3000 gets 2796; one that reads 2000 would get 4193 and is held
// at 4095, so that it fits in 12 bits. A column that reads 0 can't be divided by and gets the
// largest factor.
int FactorFor(std::uint32_t white, std::uint32_t target, std::uint32_t even) {
    if (white == 0) return mostOfSample;
    return static_cast<int>(std::min<std::uint32_t>((target * even + white / 2) / white, mostOfSample));
}

}  // namespace

void Shrew::Calibrate() {
    constexpr int threeColours = 0x08, keepsPixels = 0x10, greyPlane = 0x11, colourPlanes = 0x12;
    engine::CalibrationFormat format;
    device.ReadFormat(format);
    const bool isWanted = format.Flag == Needed ||
                          (format.Flag == Welcome && !(page_.ExtScanParam & engine::ext::KeepsCalibration));
    if (!isWanted) return;

    const int colours = IsColour(page_) || format.Ability1 & threeColours ? 3 : 1;
    const std::size_t pixels = format.PixelPerLine, step = static_cast<std::size_t>(colours);
    const std::size_t line = format.BytesPerChannel * pixels * step;
    const int type =
        static_cast<int>(colours == 3 ? engine::Read::ColourCalibration : engine::Read::GreyCalibration);
    std::vector<std::uint8_t> lines;
    for (std::size_t left = engine::WhiteBytes(format); left != 0;) {
        const auto piece = device.Read(type, std::min(left, line));
        lines.insert(lines.end(), piece.begin(), piece.end());
        // Counts what really came, so a short piece is made up for by further reads.
        left -= piece.size();
    }
    const auto whites = engine::WhiteOfColumns(format, colours, upperBits, lines);

    const std::uint32_t own[] = {format.ShadingTargetR, format.ShadingTargetG, format.ShadingTargetB};
    const std::uint32_t common = scanner_.MaxShadingTarget ? scanner_.MaxShadingTarget : mostOfSample;
    const std::uint32_t even = scanner_.ASICShadingTableType == 3 ? 1024 : 2048;  // changes nothing
    std::vector<std::uint8_t> factors(2 * whites.size());
    for (std::size_t i = 0; i < whites.size(); ++i) {
        const std::size_t colour = i % step;
        // The red target decides for all three colours whether the scanner's own targets are used.
        // The shift moves the 12 bits to the top of a 16-bit word: 2796 becomes 44736, sent as C0
        // and then AE.
        const int factor = FactorFor(whites[i], own[0] ? own[colour] : common, even) << upperBits;
        // The columns come with their colours side by side. Unless the scanner keeps them so, they
        // are sorted into planes: with three colours and 1000 pixels, i = 7 is pixel 2 of colour 1
        // and goes to word 1002, byte 2004.
        const std::size_t at = 2 * (format.Ability1 & keepsPixels ? i : i / step + colour * pixels);
        factors[at] = static_cast<std::uint8_t>(factor);
        factors[at + 1] = static_cast<std::uint8_t>(factor >> 8);
    }
    device.Send(static_cast<int>(engine::Send::Shading), factors, colours == 3 ? colourPlanes : greyPlane);
}

RawDataRecord Shrew::LookAtSensor() {
    // ModelOf and the widths below read scanner_, which GetToKnow fills if that hasn't happened
    // yet.
    GetToKnow();
    CheckLamp();
    // The newer ones of these scanners don't say where to look.
    constexpr int firstWithoutColumns = 108;
    const int model = ModelOf(scanner_);
    std::optional<Columns> columns;
    if (model != OstrelS15 && !(model == OstrelS83 && RevisionOf(scanner_) >= firstWithoutColumns)) {
        const std::size_t width = IsFromFeeder() ? scanner_.ADFMaxWidth : scanner_.FlatbedMaxWidth;
        // The width counts 300 to the inch: 2550 at an optical resolution of 600 makes 5100
        // columns.
        columns = {ReadFirstColumn(device), width * scanner_.OpticalResEx / 300};
    }
    const SensorView view = ::LookAtSensor(device, columns);
    const std::string folder = TempFolder() + "\\shrew\\";
    view.lines.Write(folder + "PrnuRawImg.dat");
    view.columns.Write(folder + "PRNU.dat");
    return view.record;
}
