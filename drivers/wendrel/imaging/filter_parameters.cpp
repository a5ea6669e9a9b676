/*
 * Turns the settings of one side into the parameters with which mink filters its pages, and
 * decides whether the host has to filter at all. MakeSideFilter works in a fixed order: white
 * level, binarisation, tone, curves and then areas, as later steps read what earlier ones have put
 * into the SideFilter. Settings are read from the driver for whatever side and part are selected
 * at that moment, so the selection has to be made before the reading.
 */
#include "drivers/wendrel/imaging/filter_parameters.h"

#include <algorithm>

#include "kit/settings/rules.h"

namespace {

constexpr int mostAreas = 3;
enum WhiteLevel { Off = 0, On = 128, Automatic = 129 };

// The scanner knows the user's own pattern, mink doesn't.
int HostHalftone(SettingOwner& driver) {
    // Codes from 5 on become noHalftone; noHalftone itself, -1, is below 5 and passes unchanged.
    constexpr int patterns = 5;
    const int code = HalftoneCode(driver.GetTag(tag::Dither).GetAscii());
    return code < patterns ? code : noHalftone;
}

// The two differ only for codes that HostHalftone turns away: 5 against -1 is a user's pattern,
// while 3 against 3 or -1 against -1 is none.
bool HasUserPattern(SettingOwner& driver) {
    return HalftoneCode(driver.GetTag(tag::Dither).GetAscii()) != HostHalftone(driver);
}

// Selects a side in "Window" and reads the driver's settings for it. Nothing is copied: each
// lookup goes to the driver anew and follows the selection of that moment.
class Settings {
  public:
    Settings(SettingOwner& driver, int side) : driver_(driver), side_(driver.GetTag(tag::Window), side) {}

    TagLong operator[](std::string_view name) const { return driver_.FindTagLong(name); }  // each driver has some
    SettingOwner& Driver() const { return driver_; }
    int AreaCount() const {
        return static_cast<int>(std::min<TagLong>((*this)["SubWindowCount"], mostAreas));
    }
    bool IsBitonal() const { return driver_.IsImageType(BitonalImage); }

  private:
    SettingOwner& driver_;
    const KeyValue side_;
};

// True only if there are areas and each has a pattern that the host can make; one without is
// enough for false.
bool IsDitheredInAreas(const Settings& settings) {
    for (int area = 1; area <= settings.AreaCount(); ++area) {
        const KeyValue selected(settings.Driver().GetTagByName("SubWindow"), area);
        if (HostHalftone(settings.Driver()) == noHalftone) return false;
    }
    return settings.AreaCount() > 0;
}

bool NeedsFilterOnSide(const Settings& settings) {
    if (HostHalftone(settings.Driver()) != noHalftone || settings.AreaCount() > 0) return true;
    const TagLong whiteLevel = settings["WhiteLevel"];
    return whiteLevel == On ||
           (whiteLevel == Automatic && settings.IsBitonal() && IsDitheredInAreas(settings));
}

bool WhitensPaper(const Settings& settings) {
    const TagLong whiteLevel = settings["WhiteLevel"];
    if (whiteLevel == Off || whiteLevel == On) return whiteLevel == On;
    // From here on the choice is automatic. Paper is whitened only for black and white without a
    // pattern for the page, and not if all areas are dithered: with two areas, one of them
    // dithered, it still is.
    if (HostHalftone(settings.Driver()) != noHalftone || !settings.IsBitonal()) return false;
    return settings.AreaCount() == 0 || !IsDitheredInAreas(settings);
}

// How black and white is made, and the bits a pixel that this needs.
void ChooseBinarisation(const Settings& settings, SideFilter& filter) {
    ZELK_IMG_PRM& how = filter.parameters;
    const int halftone = HostHalftone(settings.Driver());
    filter.scannedBits = static_cast<int>(settings["SamplesPerPixel"] * settings["BitsPerSample"]);
    how.binaryMode = KeepLevels;
    // Here the scanner's own output is kept, with as many bits as the settings say: 3 samples of 8
    // bits make 24. Below, the host makes black and white itself and so needs grey, 8 bits or 4.
    if (!settings.IsBitonal() || HasUserPattern(settings.Driver())) return;
    filter.scannedBits = 8;
    // The first match wins: separation goes before a pattern, a pattern before the dynamic
    // threshold, and the fixed one is what remains.
    if (settings["AutomaticSeparation"]) {
        how.binaryMode = TextAndPhoto;
    } else if (halftone != noHalftone) {
        how.binaryMode = Halftone;
    } else if (settings["DynamicThreshold"]) {
        how.binaryMode = DynamicThreshold;
        if (settings["DynamicThreshGray4Bit"]) filter.scannedBits = 4;
    } else {
        how.binaryMode = FixedThreshold;
    }
    // Without a pattern the code is -1, which would become 255 in a BYTE.
    how.halftoneKind = static_cast<BYTE>(std::max(halftone, 0));
}

void ChooseLevels(const Settings& settings, bool makesTone, ZELK_IMG_PRM& how) {
    const int level = BrightnessCode(settings["Brightness"]);
    // Areas bring the brightness of the page into play even if the host makes no tone otherwise.
    const bool shifts = makesTone || settings.AreaCount() > 0;
    constexpr BYTE usual = 128;  // where the scanner would find one by itself
    how.bright = how.threshold = 0;
    // Brightness acts either as a threshold or as a shift. For a fixed threshold, level 100 gives
    // 99 and level 0 gives 127; otherwise level 100 is stored as -100, which is 156 in a BYTE. The
    // dynamic threshold takes neither.
    if (how.binaryMode == FixedThreshold)
        how.threshold =
            static_cast<BYTE>((level != 0 ? level : usual) - 1);  // what is as dark is black there
    else if (how.binaryMode != DynamicThreshold && shifts)
        how.bright = static_cast<BYTE>(-level);
    how.contrast = makesTone ? static_cast<BYTE>(settings["Contrast"]) : 0;

    const TagLong sensitivity = settings["AdaptiveThreshold"];  // 1 to 5, the same for 4 bits from 6 on
    const bool isKnown = 1 <= sensitivity && sensitivity <= 10;
    // 3 gives level 2 with mode 0, and 8 gives level 2 with mode 1. Values outside 1 to 10 get
    // level 2 and mode 1.
    how.dth_level = static_cast<BYTE>(isKnown ? (sensitivity - 1) % 5 : 2);
    how.dth_mode = !isKnown || sensitivity > 5;
}

void CopyCurve(SettingOwner& driver, const char* name, BYTE (&curve)[256]) {
    SDKTagBaseC& table = driver.GetTagByName(name);
    for (int i = 0; i < 256; ++i) curve[i] = static_cast<BYTE>(table.GetLong(i));
}

void ChooseCurves(const Settings& settings, bool makesTone, ZELK_IMG_PRM& how) {
    const bool isColour = settings["SamplesPerPixel"] == 3;
    // Colour takes the user's tables in any case, grey only when the host makes the tone.
    how.gamma = settings["Gamma"] == ownCurve && (isColour || makesTone);
    if (!how.gamma) return;  // a table that nobody uses may hold anything
    CopyCurve(settings.Driver(), isColour ? "GammaDataR" : "GammaDataM", how.Gr);
    if (!isColour) return;
    CopyCurve(settings.Driver(), "GammaDataG", how.Gg);
    CopyCurve(settings.Driver(), "GammaDataB", how.Gb);
}

void ChooseArea(WendrelDriverC& driver, int number, const RECT& page, ZELK_SUB_PRM& area) {
    // Has to come first: the place, the pattern and the brightness read below are those of the
    // selected part.
    const KeyValue selected(driver.GetTagByName("SubWindow"), number);
    const RECT place = driver.GetPlaceOnSheet();
    const LONG left = std::max(place.left, page.left), top = std::max(place.top, page.top);
    const LONG right = std::min(place.right, page.right), bottom = std::min(place.bottom, page.bottom);
    area.enable = right > left && bottom > top;
    // Leaves before the casts to DWORD, in which a negative width would become a huge one.
    if (!area.enable) return;
    // Relative to the page: with the page at 100, a part from 300 to 500 begins at 200 and is 200
    // wide.
    area.dwLeft = static_cast<DWORD>(left - page.left);
    area.dwTop = static_cast<DWORD>(top - page.top);
    area.dwWidth = static_cast<DWORD>(right - left);
    area.dwHeight = static_cast<DWORD>(bottom - top);
    const int halftone = HostHalftone(driver), level = BrightnessCode(driver.GetTagLong(tag::Brightness));
    area.binaryMode = halftone != noHalftone;
    area.halftoneKind = static_cast<BYTE>(std::max(halftone, 0));
    area.brightness = static_cast<BYTE>(area.binaryMode ? -level : 0);
    // Level 0 stays 0 here, since 0 - 1 would end up as 255; ChooseLevels puts the usual threshold
    // in its place for the page.
    area.threshold = static_cast<BYTE>(area.binaryMode ? 0 : std::max(level - 1, 0));
}

}  // namespace

bool NeedsFilter(SettingOwner& driver, bool bothSides) {
    const Settings front(driver, 1);
    for (const char* name : {"DynamicThreshold", "AutomaticSeparation", "Deskew", "Crop", "BorderRemoval"})
        if (front[name]) return true;
    if (front["Gamma"] == ownCurve && front["SamplesPerPixel"] == 3) return true;
    // The back comes last, because selecting it changes what `front` would read as well.
    return NeedsFilterOnSide(front) || (bothSides && NeedsFilterOnSide(Settings(driver, -1)));
}

// The fixed threshold counts by its mode, as its value may well be 0: level 1 gives that.
bool SideFilter::SetsBrightness() const {
    return parameters.bright || parameters.whiteLevel || parameters.binaryMode == FixedThreshold ||
           parameters.binaryMode == DynamicThreshold;
}

SideFilter MakeSideFilter(WendrelDriverC& driver, int side, bool findsEdges) {
    const Settings settings(driver, side);
    // Taken after the side is selected and before ChooseArea selects parts, because
    // GetPlaceOnSheet answers for the current selection.
    const RECT page = driver.GetPlaceOnSheet();
    SideFilter filter;
    ZELK_IMG_PRM& how = filter.parameters;
    const BYTE asFound = side > 0 ? 1 : 2;  // the back lies as its front does
    how.deskew = settings["Deskew"] ? asFound : 0;
    // Only cropping finds out where paper ends whose size nobody has told.
    const bool isOfUnknownSize =
        settings["LengthControl"] || (settings["DetectPageSize"] && settings["ManualFeed"]);
    // Straightening a sheet of unknown size crops it too, even if "Crop" is off.
    how.crop = settings["Crop"] || (how.deskew && isOfUnknownSize) ? asFound : 0;
    how.knowsSize = sizeIsKnown;
    how.trimsHalfDots = 1;  // on backs as well, which are cut as their fronts lie
    how.smoothing = settings["DeskewOption"] != 0;
    how.whiteLevel = WhitensPaper(settings);
    ChooseBinarisation(settings, filter);
    // Has to precede makesTone, which would otherwise count a white level that the host doesn't
    // make.
    if (filter.scannedBits == 1) how.whiteLevel = 0;  // that the scanner has to do
    const bool makesTone = how.whiteLevel || (findsEdges && filter.scannedBits > 1);
    ChooseLevels(settings, makesTone, how);
    ChooseCurves(settings, makesTone, how);
    // Areas are known on pages that keep their place, and where a threshold or a pattern counts for all of the page.
    const bool hasAreas = !how.crop && (how.binaryMode == FixedThreshold || how.binaryMode == Halftone);
    ZELK_SUB_PRM* area = how.subAreas;
    // Parts beyond the room in subAreas are dropped.
    for (const int part : hasAreas ? driver.GetParts() : std::vector<int>())
        if (area != std::end(how.subAreas)) ChooseArea(driver, part, page, *area++);

    const TagLong specks = settings["NoiseReduction"];  // from 4 on, squares of 1 dot and more
    // 4 gives 1 and 9 gives 6; anything else turns it off.
    how.noise_matrix = 4 <= specks && specks <= 9 ? static_cast<WORD>(specks - 3) : 0;
    how.noise_kind = 1;
    how.flip_H = settings["MirrorImage"] != 0;
    how.autoBdrRmvl = settings["BorderRemoval"] != 0;
    const bool isNegative = settings["ReverseImage"] != 0;
    // mink inverts grey and black and white; FilterPages inverts 24-bit colour itself, after mink
    // is done.
    how.invert = isNegative && filter.scannedBits != 24;
    filter.isColourNegative = isNegative && filter.scannedBits == 24;
    how.blackLevel = 50;
    constexpr SDKRatC depth(150, 254);  // inches of the page's edge that a shadow may cover: 15 mm
    // At 200 dots per inch, 200 * 150 / 254 makes 118 dots.
    how.lmtABR = static_cast<LONG>((driver.GetTag(tag::XResolution).GetRat() * depth).Whole());
    return filter;
}
