/*
 * Carries the image settings of both sides between one ImageOptions record and the driver, and
 * gives the fields of a side names, numbers and filter files. A table of pieces drives each
 * exchange: the image set goes first as side 0, then the pieces of sides 1 and 2. The image set
 * and the camera modes depend on each other, so code that sets a camera asks for the image set
 * again afterwards. A second table ties names in stores to pointers to members, which FindValue
 * turns into pointers into a given record.
 */
#include "options/otter/image_options.h"

#include <algorithm>
#include <memory>

#include "options/shared/library_files.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

// --- From the host and back ---

namespace {

// A number or a block of data. What isn't in use isn't sent.
struct Piece {
    ParvexValue value;
    // Each row has either `number` or `findBlock`, not both; ExchangePiece takes the block only
    // when `number` is null.
    LONG SideOptions::*number;
    void* (*findBlock)(SideOptions& side) = nullptr;
    // Null means that the piece goes each time. Otherwise it is sent only while this switch of the
    // same side isn't 0; reading ignores it.
    LONG SideOptions::*use = nullptr;
};
// Pieces travel in this order, so the driver gets a switch before the table that it governs.
constexpr Piece pieces[] = {
    {SD_CAMERA_MODE, &SideOptions::cameraMode},
    {SD_DESKEW_OPTION, nullptr, [](SideOptions& side) -> void* { return &side.deskew; }},
    {SD_USE_GAMMATABLE_COLOR, &SideOptions::usesColourGamma},
    {SD_GAMMATABLE_COLOR, nullptr, [](SideOptions& side) -> void* { return &side.colourGamma; },
     &SideOptions::usesColourGamma},
    {SD_USE_COLORFILTER, &SideOptions::usesColourFilter},
    {SD_COLORFILTER, nullptr, [](SideOptions& side) -> void* { return &side.colourFilter; },
     &SideOptions::usesColourFilter},
    {SD_USE_COLORFILTER_CORRECTION, &SideOptions::correctsColourFilter, nullptr,
     &SideOptions::usesColourFilter},
    {SD_USE_KFACTOR, &SideOptions::usesKFactors},
    {SD_KFACTOR, nullptr, [](SideOptions& side) -> void* { return &side.kFactors; },
     &SideOptions::usesKFactors},
    {SD_USE_GRAYFILTER, &SideOptions::usesGreyFilter},
    {SD_GRAYFILTER, nullptr, [](SideOptions& side) -> void* { return &side.greyFilter; },
     &SideOptions::usesGreyFilter},
    {SD_USE_GAMMATABLE_GRAY, &SideOptions::usesGreyGamma},
    {SD_GAMMATABLE_GRAY, nullptr, [](SideOptions& side) -> void* { return &side.greyGamma; },
     &SideOptions::usesGreyGamma},
    {SD_THRESHOLD_OPTION, nullptr, [](SideOptions& side) -> void* { return &side.threshold; }}};

constexpr DWORD exchangeLines = 4;

// Its start is enough to tell one filter from another.
void TellFilter(ebvLog& log, const char* name, const auto& filter) {
    // 20 of 65536 entries keep the log line short. Nothing checks the size, so a filter passed
    // here needs at least that many.
    constexpr std::size_t shown = 20;
    std::string values;
    for (std::size_t i = 0; i < shown; ++i) values += FillIn(" %ld", {filter[i]});
    log.Write(exchangeLines, "%s%s", {name, values});
}

// `side` is the driver's number, 1 for the front and 2 for the back, while `options` is already
// the record of that side. The driver gets a pointer into the record itself, so reading fills it
// in place, and the log shows a number as it is after the call.
void ExchangePiece(const Driver& driver, ParvexOperation operation, ebvLog& log, const Piece& piece,
                   SideOptions& options, LONG side) {
    if (piece.number) {
        LONG& number = options.*piece.number;
        const LONG result = driver.Exchange(piece.value, side, operation, &number);
        log.Write(exchangeLines, "%-32s   %8ld <%ld>", {NameOf(piece.value), number, result});
    } else {
        void* const block = piece.findBlock(options);
        if (operation == SET_VAL && piece.value == SD_COLORFILTER)
            TellFilter(log, "Color Filter Data", options.colourFilter);
        if (operation == SET_VAL && piece.value == SD_GRAYFILTER)
            TellFilter(log, "Gray Filter data", options.greyFilter);
        // The result is only logged: a piece that fails doesn't hold up the pieces after it.
        const LONG result = driver.Exchange(piece.value, side, operation, block);
        log.Write(exchangeLines, "%-32s 0x%p <%ld>",
                  {NameOf(piece.value), reinterpret_cast<INT_PTR>(block), result});
    }
}

}  // namespace

void ImageOptions::Exchange(const Driver& driver, ParvexOperation operation, ebvLog& log) {
    const bool isSent = operation == SET_VAL;
    log.Write(exchangeLines, "---------- Start Driver Exchange %s", {NameOf(operation)});
    // Before sending, so that the driver isn't asked for colour images from a grey camera. When
    // reading, this has to wait until the end, as the camera modes are known only then.
    if (isSent) Normalize(operation);
    // Taken after Normalize, since the driver gets `images` by address and may change it.
    const DWORD wanted = images;
    const LONG result = driver.Exchange(SD_COLORMODE, 0, operation, &images);
    log.Write(exchangeLines, "%-29s %ld  0x%08X <%ld>",
              {NameOf(SD_COLORMODE), LONG{operation}, images, result});
    for (std::size_t side = 0; side < sides.size(); ++side) {
        log.Write(exchangeLines, "---------- Side %s -------------", {side ? "Back" : "Front"});
        // Reading takes all pieces, in use or not. When sending with `usesGreyFilter` at 0, the
        // switch itself goes out but SD_GRAYFILTER is skipped.
        for (const Piece& piece : pieces)
            if (!isSent || !piece.use || sides[side].*piece.use)
                ExchangePiece(driver, operation, log, piece, sides[side], static_cast<LONG>(side) + 1);
    }
    // The set went out before the camera modes, so it was judged by the cameras set earlier. It is
    // tried once more, and what the driver then leaves in `images` stands.
    if (isSent && images != wanted) SetImages(driver, wanted, log);  // perhaps the new cameras can do it
    log.Write(exchangeLines, "---------- Stop Driver Exchange %s", {NameOf(operation)});
    if (!isSent) Normalize(operation);
}

void ImageOptions::Update(const Driver& driver, ebvLog& log) {
    // On the heap, because the filters alone take 2 * (131072 + 65536) = 393216 bytes, a lot for a
    // stack.
    const auto before = std::make_unique<std::array<SideOptions, 2>>(sides);
    Exchange(driver, GET_VAL, log);
    for (std::size_t i = 0; i < sides.size(); ++i) {
        SideOptions& side = sides[i];
        const SideOptions& kept = (*before)[i];
        // The switches tested here are those just read, not those from before the exchange.
        if (!side.usesColourGamma) side.colourGamma = kept.colourGamma;
        if (!side.usesGreyGamma) side.greyGamma = kept.greyGamma;
        if (!side.usesKFactors) side.kFactors = kept.kFactors;
        if (!side.usesGreyFilter) side.greyFilter = kept.greyFilter;
        // The correction belongs to the colour filter, so both are put back together or not at
        // all. The `continue` means that anything added for other tables must stand above it.
        if (side.usesColourFilter) continue;
        side.colourFilter = kept.colourFilter;
        side.correctsColourFilter = kept.correctsColourFilter;
    }
}

void ImageOptions::SetImages(const Driver& driver, DWORD wanted, ebvLog& log) {
    images = wanted;
    log.Write(exchangeLines, "SET_VAL SD_COLORMODE try=0x%08X", {images});
    const LONG result = driver.Exchange(SD_COLORMODE, 0, SET_VAL, &images);
    log.Write(exchangeLines, "SET_VAL SD_COLORMODE ret=0x%08X <%ld>", {images, result});
}

// Sets one camera in the driver at once, then asks which images are possible with it. The record
// must already hold the wanted image set, as that is what the end of the method tries to keep.
void ImageOptions::SetCamera(const Driver& driver, std::size_t side, LONG camera, ebvLog& log) {
    LONG& mode = sides[side].cameraMode = camera;
    log.Write(exchangeLines, "SET_VAL SD_CAMERA_MODE try=%ld, Side=%ld", {mode, side});
    LONG result = driver.Exchange(SD_CAMERA_MODE, static_cast<LONG>(side) + 1, SET_VAL, &mode);
    log.Write(exchangeLines, "SET_VAL SD_CAMERA_MODE ret=%8ld <%ld>", {mode, result});
    // Saved because the next call overwrites `images`. TEST_VAL only asks whether the driver would
    // take this set, with 0 for yes; the record then gets it back, and sending it is left to
    // SetImages or Exchange.
    DWORD wanted = images;
    result = driver.Exchange(SD_COLORMODE, 0, GET_VAL, &images);
    log.Write(exchangeLines, "GET_VAL SD_COLORMODE  0x%08X <%ld>", {images, result});
    // What has been chosen since stays, as far as the camera can do it.
    if (images != wanted && !driver.Exchange(SD_COLORMODE, 0, TEST_VAL, &wanted)) images = wanted;
}

// Each SetCamera may narrow `images` while the other camera still has its old mode. So the set is
// saved first and sent when both cameras are in place.
void ImageOptions::SendCameras(const Driver& driver, ebvLog& log) {
    const DWORD wanted = images;
    for (std::size_t side = 0; side < sides.size(); ++side)
        SetCamera(driver, side, sides[side].cameraMode, log);
    SetImages(driver, wanted, log);
}

// Filters, gamma and all other fields are left out: records that differ only there still count as
// the same.
bool ImageOptions::HasSameCameras(const ImageOptions& other) const {
    return images == other.images &&
           std::ranges::equal(sides, other.sides, {}, &SideOptions::cameraMode, &SideOptions::cameraMode);
}

void ImageOptions::Normalize(ParvexOperation operation) {
    constexpr BYTE mostBorders = 4;
    // A count above 4 is replaced, not cut to 4: 200 becomes 2, but 4 in the record of largest
    // values. Counts from 0 to 4 stay as they are.
    const BYTE usualBorders = operation == GET_MAX ? mostBorders : 2;
    for (std::size_t i = 0; i < sides.size(); ++i) {
        // For the back the bit moves 16 places up, so a grey camera there leaves the front's
        // colour images alone.
        if (sides[i].cameraMode == GreyCamera) images &= ~OfSide(FrontColour, i);
        BYTE& borders = sides[i].deskew.minimumBorders;
        if (borders > mostBorders) borders = usualBorders;
    }
}

// The order blue, green, red is that of `colourGamma` and must match GiveGammaTables. The switches
// that put the tables to use don't change here.
void ImageOptions::TakeGammaTables() {
    for (std::size_t i = 0; i < sides.size(); ++i) {
        const auto& tables = gamma.sides[i].tables;
        sides[i].greyGamma = tables[GammaConfiguration::All].entries;
        sides[i].colourGamma = {tables[GammaConfiguration::Blue].entries,
                                tables[GammaConfiguration::Green].entries,
                                tables[GammaConfiguration::Red].entries};
    }
}

// Tables that the scanner has from elsewhere aren't those of the configuration any more.
void ImageOptions::GiveGammaTables() {
    for (std::size_t i = 0; i < sides.size(); ++i) {
        GammaConfiguration::Side& side = gamma.sides[i];
        const auto give = [&](GammaConfiguration::Colour colour, const std::array<BYTE, 256>& entries) {
            GammaTable& table = side.tables[colour];
            // An equal table keeps its type and doesn't mark the configuration as modified, so
            // tables that merely come back unchanged leave no trace.
            if (table.entries == entries) return;
            table.entries = entries;
            table.type = UserTable;
            // The source of a side speaks for its colours only; a new grey table changes just its
            // own type.
            if (colour != GammaConfiguration::All) side.sourceType = UserTable;
            gamma.modified = true;
        };
        give(GammaConfiguration::All, sides[i].greyGamma);
        give(GammaConfiguration::Blue, sides[i].colourGamma[0]);
        give(GammaConfiguration::Green, sides[i].colourGamma[1]);
        give(GammaConfiguration::Red, sides[i].colourGamma[2]);
    }
}

// --- Names in stores ---

namespace {

// These overloads find a field in the side or in one of its parts. A new part in SideField needs
// one as well, or FindValue doesn't compile.
template <typename Value>
Value* FieldOf(SideOptions& side, Value SideOptions::*field) {
    return &(side.*field);
}
template <typename Value>
Value* FieldOf(SideOptions& side, Value DeskewOptions::*field) {
    return &(side.deskew.*field);
}
BYTE* FieldOf(SideOptions& side, BYTE ThresholdOptions::*field) {
    return &(side.threshold.*field);
}
BYTE* FieldOf(SideOptions& side, BYTE KFactors::*field) {
    return &(side.kFactors.*field);
}

struct SideName {
    const char* name;
    SideField field;
    LONG SideOptions::*needs = nullptr;  // its largest value is above 0
};
// Values are visited in this order and under these names, so a renamed row no longer finds what
// was stored before. Gamma tables and filter data have no row, as SideField holds no arrays; of a
// filter only the file's name is here.
constexpr SideName sideNames[] = {
    {"CameraMode", &SideOptions::cameraMode},
    {"DP_DoDeskew", &DeskewOptions::doDeskew},
    {"DP_Threshold", &DeskewOptions::threshold},
    {"DP_Red", &DeskewOptions::red},
    {"DP_Green", &DeskewOptions::green},
    {"DP_Blue", &DeskewOptions::blue},
    {"DP_MaxError", &DeskewOptions::maxError},
    {"DP_DefectFactor", &DeskewOptions::defectFactor},
    {"DP_MinBorderSize", &DeskewOptions::minBorderSize},
    {"DP_MinimumBorders", &DeskewOptions::minimumBorders},
    {"DP_MinDocColorPoints", &DeskewOptions::minDocColorPoints},
    {"DP_CropOnly", &DeskewOptions::cropOnly},
    {"DP_GradError", &DeskewOptions::gradError},
    {"DP_FillColor", &DeskewOptions::fillColor},
    {"DP_FillColorGray", &DeskewOptions::fillColorGray},
    {"DP_Mode", &DeskewOptions::mode},
    {"DP_BorderDetection", &DeskewOptions::borderDetection},
    {"DP_MaxShrink", &DeskewOptions::maxShrink},
    {"DP_MinRatio", &DeskewOptions::minRatio},
    {"DP_MaxRatio", &DeskewOptions::maxRatio},
    {"UseGammaColor", &SideOptions::usesColourGamma, &SideOptions::usesColourGamma},
    {"UseFilterColor", &SideOptions::usesColourFilter, &SideOptions::usesColourFilter},
    {"FileFilterColor", &SideOptions::colourFilterFile, &SideOptions::usesColourFilter},
    {"UseCorrection", &SideOptions::correctsColourFilter, &SideOptions::usesColourFilter},
    {"UseFilterGray", &SideOptions::usesGreyFilter, &SideOptions::usesGreyFilter},
    {"FileFilterGray", &SideOptions::greyFilterFile, &SideOptions::usesGreyFilter},
    {"UseKFactors", &SideOptions::usesKFactors, &SideOptions::usesKFactors},
    {"KF_Kr", &KFactors::red, &SideOptions::usesKFactors},
    {"KF_Kg", &KFactors::green, &SideOptions::usesKFactors},
    {"KF_Kb", &KFactors::blue, &SideOptions::usesKFactors},
    {"UseGammaGray", &SideOptions::usesGreyGamma, &SideOptions::usesGreyGamma},
    {"TO_StaticThreshold", &ThresholdOptions::staticThreshold},
    {"TO_UseBackTracker", &ThresholdOptions::useBackTracker},
    {"TO_DynamicThreshold", &ThresholdOptions::dynamicThreshold},
    {"TO_WindowSize", &ThresholdOptions::windowSize},
    {"TO_DarkAreaDetection", &ThresholdOptions::darkAreaDetection},
    {"TO_NoiseRemoval", &ThresholdOptions::noiseRemoval},
    {"TO_NoiseThreshold", &ThresholdOptions::noiseThreshold},
    {"TO_DestFrame", &ThresholdOptions::destFrame},
    {"TO_ThresholdType", &SideOptions::thresholdType}};

}  // namespace

// The result points into `side` and is valid only as long as that record is. `&KFactors::red`, for
// example, gives a BYTE* to `side.kFactors.red`.
SideValue FindValue(SideOptions& side, const SideField& field) {
    return std::visit([&](const auto place) -> SideValue { return FieldOf(side, place); }, field);
}

LONG GetNumber(const SideValue& value) {
    return std::visit(
        [](const auto* place) {
            // The parameter is `const auto*`, so the test needs the const too; without it texts
            // would reach the cast below, which wouldn't compile. A DWORD from 0x80000000 up comes
            // out negative.
            if constexpr (std::is_same_v<decltype(place), const std::string*>)
                return LONG{0};
            else
                return static_cast<LONG>(*place);
        },
        value);
}

LONG GetNumber(const SideOptions& side, const SideField& field) {
    // The cast only lets FindValue be used again; the side is read and not changed.
    return GetNumber(FindValue(const_cast<SideOptions&>(side), field));
}

void SetNumber(const SideValue& value, LONG number) {
    std::visit(
        [&](auto* place) {
            // Texts stay as they are. Numbers are cut to the width of the field without a check,
            // so 300 in a BYTE becomes 44: the caller has to keep the range.
            if constexpr (!std::is_same_v<decltype(place), std::string*>)
                *place = static_cast<std::remove_reference_t<decltype(*place)>>(number);
        },
        value);
}

void VisitSide(SideOptions& side, const SideOptions* largest, const VisitSideValue& visit) {
    for (const SideName& row : sideNames) {
        // Without K factors in the scanner, for example, UseKFactors and the three KF_ rows drop
        // out together.
        if (largest && row.needs && largest->*row.needs <= 0) continue;
        visit(row.name, FindValue(side, row.field));
    }
}

// --- Filters ---

namespace {

// A grey filter has one plane of 65536 bytes, 65592 bytes with header and footer; a colour filter
// has two, 131128 bytes in all.
constexpr std::size_t filterHeader = 54, filterFooter = 2, filterColours = 65536;

bool IsFilter(const std::string& file, FilterKind kind) {
    constexpr std::size_t kindPlace = 10;
    const std::size_t planes = kind == ColourFilter ? 2 : 1;
    // The size is tested before the byte that tells the kind, so an empty or short file is never
    // read beyond its end.
    return file.starts_with("DD") && file.size() == filterHeader + planes * filterColours + filterFooter &&
           file[kindPlace] == static_cast<char>(kind);
}

}  // namespace

std::vector<std::string> ListFilters(const std::string& folder, FilterKind kind) {
    std::vector<std::string> names;
    WIN32_FIND_DATA found;
    const HANDLE search = FindFirstFile(JoinPath(folder, "*.DD").c_str(), &found);
    // This is also the answer when no file matches; there is no handle to close then.
    if (search == INVALID_HANDLE_VALUE) return names;
    do {
        const std::string name = found.cFileName;
        // The extension doesn't tell the kind, so each file is read in full. One that can't be
        // read counts as empty and is left out.
        if (IsFilter(ReadWholeFile(JoinPath(folder, name)).value_or(""), kind))
            names.push_back(WithExtension(name, ""));
    } while (FindNextFile(search, &found));
    FindClose(search);
    return names;
}

bool ReadFilter(const std::string& folder, const std::string& name, FilterKind kind, SideOptions& side) {
    if (name.empty()) return false;
    // `warm` and `warm.dd` lead to the same file, as Windows ignores case in names.
    const bool hasExtension = name.size() > 3 && EqualNoCase(name.substr(name.size() - 3), ".DD");
    const std::string file = ReadWholeFile(JoinPath(folder, hasExtension ? name : name + ".DD")).value_or("");
    if (!IsFilter(file, kind)) return false;
    // Made a BYTE first, since a negative char would spoil the upper bits in the shift below.
    const auto byte = [&](std::size_t place) { return static_cast<BYTE>(file[filterHeader + place]); };
    for (std::size_t i = 0; i < filterColours; ++i) {
        if (kind == ColourFilter) {
            // The first plane has the high bytes and the second the low ones: 0x12 and 0x34 at the
            // same place give 0x1234.
            side.colourFilter[i] = static_cast<WORD>(byte(i) << 8 | byte(filterColours + i));
        } else {
            side.greyFilter[i] = byte(i);
        }
    }
    return true;
}

std::string SideOptions::*FilterFile(FilterKind kind) {
    return kind == ColourFilter ? &SideOptions::colourFilterFile : &SideOptions::greyFilterFile;
}

bool UseFilter(const std::string& folder, const std::string& name, FilterKind kind, SideOptions& side,
               const SideOptions& usual) {
    // The name is kept even when no filter is found. An empty name takes a filter away: ReadFilter
    // fails at once and the usual table comes in. The switch for using the filter isn't touched.
    side.*FilterFile(kind) = name;
    if (ReadFilter(folder, name, kind, side)) return true;
    if (kind == ColourFilter) {
        side.colourFilter = usual.colourFilter;
    } else {
        side.greyFilter = usual.greyFilter;
    }
    return false;
}
