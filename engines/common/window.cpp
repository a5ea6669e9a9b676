#include "engines/common/window.h"

#include <algorithm>

#include "engines/common/scan_parameters.h"

PagePlan PlanOf(const EngineScanParam& page, const engine::InquiryData& scanner, int bits, int pixels,
                int lines) {
    const int step = std::max<int>(1, bits == 24  ? scanner.PixelBoundaryColor
                                      : bits == 8 ? scanner.PixelBoundaryGray
                                                  : scanner.PixelBoundaryLineArt);
    return {.format = {.bits = bits,
                       .scannedPixels = static_cast<std::size_t>(RoundUp(pixels, step) * step),
                       .pixels = static_cast<std::size_t>(pixels)},
            .lines = static_cast<std::size_t>(lines),
            .halftone = HalftoneOf(page),
            .wantedPixels = page.PixelNum,
            .wantedLines = page.LineNum};
}

void SetColoursApart(PagePlan& plan, int distance, int yResolution, const engine::InquiryData& scanner) {
    const int optical = std::max<int>(1, scanner.OpticalResEx);
    const auto linesBehind = [&](int apart) {
        return static_cast<std::size_t>((apart * yResolution + optical / 2) / optical);
    };
    plan.greenBehind = linesBehind(distance / 2);
    plan.blueBehind = linesBehind(distance);
}

void Describe(const EngineScanParam& page, const LineFormat& format, int xResolution, int yResolution,
              engine::WindowData& window) {
    constexpr int neutral = 128, unitsToWindow = 4, colourLight = 4, allLight = 6;
    constexpr int lineArt = 0, halftone = 1, grey = 2, colour = 5;
    window.XResolution = xResolution;
    window.YResolution = yResolution;
    window.ULX = page.Left * unitsToWindow;
    window.ULY = page.Top * unitsToWindow;
    window.ImageWidth = page.Width * unitsToWindow;
    window.ImageLength = page.Length * unitsToWindow;
    window.Brightness = page.Brightness + neutral;
    window.Threshold = neutral;
    window.Contrast = page.Contrast + neutral;
    window.ImageComposition = format.bits == 24                   ? colour
                              : format.bits == 8                  ? grey
                              : page.ScanMode == engine::Halftone ? halftone
                                                                  : lineArt;
    window.BitsPerPixel = std::min(format.bits, 8);
    window.HalftonePattern = std::max(page.HTPatternNo - 1, 0);
    window.Color = format.bits == 24  ? colourLight
                   : page.ColorFilter ? std::min<int>(page.ColorFilter, 3)
                                      : allLight;
    window.ADF = page.ScanMethod == engine::Feeder;
    window.Trans = page.ScanMethod == engine::Film;
    window.Highlight = page.Highlight;
    window.Shadow = page.Shadow;
    window.LineWidth = static_cast<std::uint32_t>(format.ScannedBytes());
    window.ExposureFactorRed = page.RExposure;
    window.ExposureFactorGreen = page.GExposure;
    window.ExposureFactorBlue = page.BExposure;
}
