// What each camera makes of a side. The scanner wants to hear of all four, whichever are wanted.
#include <algorithm>

#include "drivers/ostrel/dunlin/driver.h"
#include "drivers/ostrel/dunlin/settings.h"

using namespace dunlin;

namespace {

// Places and sizes in a window are in these units, whatever the resolution, so dots are converted
// on the way in.
constexpr TagLong unitsPerInch = 1200;

// The scanner knows whole groups of dots only.
constexpr TagLong dotsInLine = 32;
// Bitonal pictures can end at any line, grey and colour ones only after a multiple of 8.
constexpr TagLong LinesOf(bool isBitonal) {
    return isBitonal ? 1 : 8;
}
constexpr TagLong RoundedDown(TagLong dots, TagLong group) {
    return dots / group * group;
}
// Nothing, or less than nothing, counts as one dot, so at least one group results: 0 gives 32 and
// 33 gives 64 in groups of 32.
constexpr TagLong RoundedUp(TagLong dots, TagLong group) {
    return RoundedDown(std::max<TagLong>(dots, 1) + group - 1, group);
}

// Multiplied first, since the division cuts off: 1728 dots at 200 dpi are 10368 units.
constexpr std::uint32_t ToUnits(TagLong dots, TagLong resolution) {
    return static_cast<std::uint32_t>(dots * unitsPerInch / resolution);
}

// The scanner adds them above and below by itself.
TagLong LinesOfBorder(SettingOwner& driver) {
    // The border is in 1200ths of an inch and counts twice, for above and below: 60 at 200 dpi
    // makes 60 * 2 * 200 / 1200 = 20 lines.
    const SDKRatC border = driver.GetTagByName("YOverScanPixel").GetRat();
    return (border * 2 * driver.GetTag(tag::YResolution).GetRat() / unitsPerInch).Whole();
}

void Copy(const dunlin::WindowData& from, dunlin::WindowData& to, int camera) {
    // Brings the other camera's ID along, so the ID must be set afterwards.
    std::ranges::copy(from.Span(), to.GetBuffer());
    to.ID = static_cast<std::uint32_t>(camera);
}

// Of all pictures in grey and colour.
void TakeUsualLevels(dunlin::WindowData& window) {
    window.Contrast = 50;
    window.Threshold = 90;
}

// Measures at a resolution that the camera has, when the one that they were made for hasn't.
void ChangeResolution(dunlin::WindowData& window, std::uint32_t resolution) {
    // The ID has to be set before the call, for the groups depend on it.
    const bool isBitonal = camera::IsBitonal(window.ID);
    const auto change = [&](SDKCmdC::Dword& extent, TagLong group) {
        // Units become dots at the new resolution, are rounded down to whole groups, at least one,
        // and go back: 10200 units at 200 dpi are 1700 dots, in black and white 1696, and so 10176
        // units.
        const TagLong dots = extent * static_cast<TagLong>(resolution) / unitsPerInch;
        extent = ToUnits(std::max(RoundedDown(dots, group), group), resolution);
    };
    window.XResolution = window.YResolution = resolution;
    change(window.ImageWidth, isBitonal ? dotsInLine : dotsInLine / 2);
    change(window.ImageLength, LinesOf(isBitonal));
}

}  // namespace

// Works in three passes: wanted cameras are filled from the settings, the others derive theirs
// from those, and then all are sent. The second pass reads what the first has filled, so the order
// matters. At least one camera must be wanted, as the first serves as model.
void DunlinDriverC::SendWindows() {
    const std::vector<int> wanted = WantedCameras();
    const auto isWanted = [&](int camera) { return std::ranges::find(wanted, camera) != wanted.end(); };
    // Camera numbers are the index themselves, hence one place more than there are cameras.
    std::array<dunlin::WindowData, std::size(camera::all) + 1> windows;
    for (const int camera : camera::all)
        if (isWanted(camera)) FillWindow(windows[camera], camera);

    // Cameras that nobody wants get the window of their kind behind the paper or before it, or the one that is there.
    for (const int camera : camera::all) {
        if (isWanted(camera)) continue;
        // Front and back of a kind have neighbouring numbers, the back the higher one.
        const int other = camera::IsBack(camera) ? camera - 1 : camera + 1;
        dunlin::WindowData& window = windows[camera];
        if (isWanted(other)) {
            Copy(windows[other], window, camera);
            // The copy takes over everything but colour detection, which stays off for a side that
            // nobody wants.
            window.ACDAmount = window.ACDThreshold = 0;
            continue;
        }
        // Neither side of this kind is wanted, so only the geometry is borrowed from the first
        // wanted camera, and the resolution is brought into this kind's range.
        const dunlin::WindowData& model = windows[wanted.front()];
        window.ID = static_cast<std::uint32_t>(camera);
        for (const auto field : {&dunlin::WindowData::ULX, &dunlin::WindowData::ULY,
                                 &dunlin::WindowData::ImageWidth, &dunlin::WindowData::ImageLength})
            window.*field = model.*field;
        window.Cropping = model.Cropping;
        window.Overscan = model.Overscan;
        window.AutoDeskew = model.AutoDeskew;
        window.Rotation = model.Rotation;
        const std::uint32_t resolution = model.XResolution;
        if (camera::IsBitonal(camera)) {
            // Black and white gets at least 200 dpi, and grey or colour below at most 300. A
            // wanted colour picture at 150 gives 200 here; a bitonal one at 400 gives 300 there.
            ChangeResolution(window, std::max(resolution, 200U));
        } else {
            window.BitsPerPixel = SeesColour() ? 24 : 8;
            TakeUsualLevels(window);
            ChangeResolution(window, std::min(resolution, 300U));
        }
    }
    for (const int camera : camera::all) {
        const dunlin::WindowData& window = windows[camera];
        device_.SetWindow(window);
    }
}

void DunlinDriverC::FillWindow(dunlin::WindowData& window, int camera) {
    constexpr int turns[] = {0, 3, 2, 1};  // clockwise, by how the page is fed
    // Selects the camera's window before any setting is read, since the settings below are kept
    // for each window.
    const KeyValue chosen(GetTag(tag::Window), WindowOf(camera));
    window.ID = static_cast<std::uint32_t>(camera);
    window.XResolution = static_cast<std::uint32_t>(GetTag(tag::XResolution).GetRat().Whole());
    window.YResolution = static_cast<std::uint32_t>(GetTag(tag::YResolution).GetRat().Whole());
    // Needs the resolutions from the two lines above to convert dots into units.
    FillArea(window, camera);
    switch (GetTagLong(tag::Compression)) {
        case compression::Group3: window.CompressionType = 1; break;
        case compression::Group4: window.CompressionType = 3; break;
        case compression::Jpeg:
            window.CompressionType = 0x80;
            // Tables go out while windows are still being filled, so before the first window is
            // sent.
            SendJpegTables(camera);
            break;
        default: break;
    }
    camera::IsBitonal(camera) ? FillBitonal(window) : FillColour(window, camera);
    // The orientation runs from 1 to 4: 1 gives no turn, 2 gives 3 and 4 gives 1.
    window.Rotation = turns[GetSideOrientation(*this) - 1];
    window.AutoDeskew = Number("AutoDeskew");
}

// ---- The area

TagLong dunlin::GetDotsToCome(SettingOwner& driver, Axis axis, TagLong wanted) {
    constexpr TagLong filled = 8;  // dots of a line that isn't compressed
    const SDKRatC resolution = driver.GetTag(tag::XResolution).GetRat();
    const Capabilities& can = driver.GetCapabilities();
    // The limit itself is rounded down to whole groups: 8.5 inches at 200 dpi are 1700 dots, of
    // which 1696 can come.
    const auto most = [&](const Capabilities::Axis& way, TagLong group) {
        return RoundedDown((way.maximum * resolution).Whole(), group);
    };
    // True for the direction across the feed: the width of an upright page, or the length of one
    // turned by a quarter.
    if ((axis == Horizontal) != IsQuarterTurned(driver))
        return std::min(RoundedUp(wanted, dotsInLine), most(can.width, dotsInLine));
    // Along the feed the border is taken off before rounding and put back after. In colour, 2200
    // wanted lines with a border of 20 become 2180, then 2184, and 2204 in the end.
    const TagLong border = LinesOfBorder(driver), group = LinesOf(driver.IsImageType(BitonalImage));
    const TagLong lines = std::min(RoundedUp(wanted - border, group), most(can.length, group)) + border;
    // On a quarter-turned page the lines of the feed become dots of a line, so without compression
    // 2204 is filled up to 2208.
    const bool isLine = axis == Horizontal && driver.GetTagLong(tag::Compression) == compression::None;
    return isLine ? RoundedUp(lines, filled) : lines;
}

void DunlinDriverC::FillArea(dunlin::WindowData& window, int camera) {
    enum { Automatic, Aggressive, Fixed, Relative };     // "Cropping"
    constexpr std::uint32_t croppings[] = {0, 3, 1, 2};  // ... as the scanner has it
    // Keeps a value outside the list from indexing past the table.
    const TagLong cropping = std::clamp<TagLong>(GetTagLong("Cropping"), Automatic, Relative);
    const TagLong xResolution = window.XResolution, yResolution = window.YResolution;
    window.Cropping = croppings[cropping];
    if (cropping == Automatic || cropping == Aggressive) {  // any area will do
        // A nominal four inches, rounded up to whole groups. Place and border aren't set on this
        // path.
        window.ImageWidth = ToUnits(RoundedUp(4 * xResolution, dotsInLine), xResolution);
        window.ImageLength = ToUnits(RoundedUp(4 * yResolution, LinesOf(false)), yResolution);
        return;
    }

    const ScannedPlace area = GetScannedPlace(*this);
    window.Overscan = static_cast<std::uint32_t>(GetTagByName("YOverScanPixel").GetRat().Whole());
    window.ImageWidth = ToUnits(area.width, xResolution);
    // No line is there before the paper. In black and white the scanner fills turned pages up by itself.
    const TagLong missing = camera::IsBitonal(camera) ? std::max<TagLong>(-area.top, 0) : 0;
    // The scanner adds the border itself, so it must not be asked for twice.
    const TagLong lines = area.length - LinesOfBorder(*this) - missing;
    window.ImageLength = ToUnits(RoundedDown(lines, LinesOf(camera::IsBitonal(camera))), yResolution);

    TagLong left = area.left * unitsPerInch / xResolution, top = area.top * unitsPerInch / yResolution;
    // Half of the width that the page leaves free shifts the area: with 10800 units in all and a
    // page of 10200, by 300.
    if (cropping == Fixed)  // paper goes through in the middle
        left += (widest_ - (GetPageDimensions(*this, false).width * unitsPerInch).Whole()) / 2;
    const auto within = [](TagLong begin, TagLong extent, TagLong way) {
        // Moves the beginning so that the area still ends within the way. An area longer than the
        // way begins at 0; the inner max keeps the upper bound from falling below the lower one.
        return static_cast<std::uint32_t>(std::clamp<TagLong>(begin, 0, std::max<TagLong>(way - extent, 0)));
    };
    window.ULX = within(left, window.ImageWidth, widest_);
    window.ULY = within(top, window.ImageLength, longest_);
}

// ---- The image

void DunlinDriverC::FillBitonal(dunlin::WindowData& window) {
    enum { FollowsPage = -1, Dithered = 2 };  // "Binarization"
    const TagLong way = GetTagLong("Binarization"), contrast = GetTagLong("ContrastManual");
    window.BitsPerPixel = 1;
    window.RIF = Number("Polarity");
    window.NoiseFilter = Number("NoiseFilterType");
    // Cleared first, because without a dropout colour the method returns before setting them.
    window.ColorDropoutBackground = window.ColorDropoutThreshold = 0;
    if (way == Dithered) {
        window.Contrast = 0;
        FillDither(window);
    } else {
        // Spreads 1 to 100 over 1 to 255: 1 stays 1, 50 gives 126 and 100 gives 255. Zero and less
        // become 0.
        window.Contrast = contrast <= 0 ? 0 : static_cast<std::uint32_t>((contrast * 254 - 254) / 99 + 1);
        window.Threshold = Number("Threshold");
        window.iThresholding = way == FollowsPage;
        window.ErrorDiffusion =
            way != FollowsPage && GetTag(tag::Dither).GetAscii() == ostrel::rules::errorDiffusion;
        // Error diffusion excludes halftone removal, whatever the setting says.
        window.HalftoneRemoval = window.ErrorDiffusion ? 0 : Number("HalftoneRemoval");
    }
    const TagLong dropped = GetTagLong("ColorDropout");
    if (dropped == 0) return;
    // One bit for each colour: 1 gives 1, 2 gives 2 and 3 gives 4.
    window.ColorDropoutColor = 1U << (dropped - 1);
    window.ColorDropoutBackground = Number("ColorDropoutBackground");
    window.ColorDropoutThreshold = Number("ColorDropoutThreshold");
    window.ColorDropoutSource = Scan().IsDuplex() ? Number("ColorDropoutEnhanced") : 1;
}

// The first in the list is none.
void DunlinDriverC::FillDither(dunlin::WindowData& window) {
    const SDKChoiceBaseC dithers = GetTag(tag::Dither).GetChoice();
    const SDKAsciiChoiceItemC* chosen = dithers.FindAsciiItem(GetTag(tag::Dither).GetAscii());
    // A text that isn't in the list is treated like none. Otherwise patterns count from 1, so item
    // 2 is pattern 1.
    if (!chosen || chosen->value <= 1) return;
    window.ImageComposition = 1;
    window.HalftonePattern = static_cast<std::uint32_t>(chosen->value - 1);
}

void DunlinDriverC::FillColour(dunlin::WindowData& window, int camera) {
    window.BitsPerPixel = GetTagLong(tag::SamplesPerPixel) == 1 ? 8 : 24;
    TakeUsualLevels(window);
    // Detection settings are kept for each side, so the side must be chosen before they are read:
    // 0 for the front, 1 for the back.
    const KeyValue side(GetTagByName("SideIndex"), camera::IsBack(camera));
    if (!IsOn("DetectPageType")) return;
    window.ACDAmount = Number("ACDAmount");
    window.ACDThreshold = Number("ACDThreshold");
}
