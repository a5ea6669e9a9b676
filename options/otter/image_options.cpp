#include "options/otter/image_options.h"

#include <algorithm>

#include "options/shared/library_files.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

// --- From the host and back ---

namespace {

struct Piece {
    ParvexValue value;
    void* (*find)(SideOptions& side);
    LONG SideOptions::*use = nullptr;  // without it, it isn't sent
};
constexpr Piece pieces[] = {
    {SD_CAMERA_MODE, [](SideOptions& side) -> void* { return &side.cameraMode; }},
    {SD_DESKEW_OPTION, [](SideOptions& side) -> void* { return &side.deskew; }},
    {SD_USE_GAMMATABLE_COLOR, [](SideOptions& side) -> void* { return &side.usesColourGamma; }},
    {SD_GAMMATABLE_COLOR, [](SideOptions& side) -> void* { return &side.colourGamma; },
     &SideOptions::usesColourGamma},
    {SD_USE_COLORFILTER, [](SideOptions& side) -> void* { return &side.usesColourFilter; }},
    {SD_COLORFILTER, [](SideOptions& side) -> void* { return &side.colourFilter; },
     &SideOptions::usesColourFilter},
    {SD_USE_COLORFILTER_CORRECTION, [](SideOptions& side) -> void* { return &side.correctsColourFilter; },
     &SideOptions::usesColourFilter},
    {SD_USE_KFACTOR, [](SideOptions& side) -> void* { return &side.usesKFactors; }},
    {SD_KFACTOR, [](SideOptions& side) -> void* { return &side.kFactors; }, &SideOptions::usesKFactors},
    {SD_USE_GRAYFILTER, [](SideOptions& side) -> void* { return &side.usesGreyFilter; }},
    {SD_GRAYFILTER, [](SideOptions& side) -> void* { return &side.greyFilter; },
     &SideOptions::usesGreyFilter},
    {SD_USE_GAMMATABLE_GRAY, [](SideOptions& side) -> void* { return &side.usesGreyGamma; }},
    {SD_GAMMATABLE_GRAY, [](SideOptions& side) -> void* { return &side.greyGamma; },
     &SideOptions::usesGreyGamma},
    {SD_THRESHOLD_OPTION, [](SideOptions& side) -> void* { return &side.threshold; }}};

}  // namespace

void ImageOptions::Exchange(const Driver& driver, ParvexOperation operation, ebvLog& log) {
    constexpr DWORD exchangeLines = 4;
    const bool isSent = operation == SET_VAL;
    log.Write(exchangeLines, "---------- Start Driver Exchange %s", {NameOf(operation)});
    if (isSent) {
        Normalize();
        for (const LONG side : {1, 2})  // it decides which images there can be
            driver.Exchange(SD_CAMERA_MODE, side, operation,
                            &sides[static_cast<std::size_t>(side) - 1].cameraMode);
    }
    LONG result = driver.Exchange(SD_COLORMODE, 0, operation, &images);
    log.Write(exchangeLines, "%-29s %ld  0x%08X <%ld>",
              {NameOf(SD_COLORMODE), LONG{operation}, images, result});
    for (std::size_t side = 0; side < sides.size(); ++side) {
        log.Write(exchangeLines, "---------- Side %s -------------", {side ? "Back" : "Front"});
        for (const Piece& piece : pieces) {
            if (isSent && piece.use && !(sides[side].*piece.use)) continue;
            result =
                driver.Exchange(piece.value, static_cast<LONG>(side) + 1, operation, piece.find(sides[side]));
            log.Write(exchangeLines, "%-32s <%ld>", {NameOf(piece.value), result});
        }
    }
    log.Write(exchangeLines, "---------- Stop Driver Exchange %s", {NameOf(operation)});
    if (!isSent) Normalize();
}

void ImageOptions::Normalize() {
    constexpr BYTE mostBorders = 4, usualBorders = 2;
    constexpr DWORD colours[] = {FrontColour, BackColour};
    for (std::size_t i = 0; i < sides.size(); ++i) {
        if (sides[i].cameraMode == GreyCamera) images &= ~colours[i];
        BYTE& borders = sides[i].deskew.minimumBorders;
        if (borders > mostBorders) borders = usualBorders;
    }
}

void ImageOptions::TakeGamma(const GammaConfiguration& gamma) {
    for (std::size_t i = 0; i < sides.size(); ++i) {
        const auto& tables = gamma.sides[i].tables;
        sides[i].greyGamma = tables[GammaConfiguration::All].entries;
        sides[i].colourGamma = {tables[GammaConfiguration::Blue].entries,
                                tables[GammaConfiguration::Green].entries,
                                tables[GammaConfiguration::Red].entries};
    }
}

void ImageOptions::GiveGamma(GammaConfiguration& gamma) const {
    const auto give = [](GammaTable& table, const std::array<BYTE, 256>& entries) {
        if (table.entries == entries) return;
        table.entries = entries;
        table.type = UserTable;
    };
    for (std::size_t i = 0; i < sides.size(); ++i) {
        auto& tables = gamma.sides[i].tables;
        give(tables[GammaConfiguration::All], sides[i].greyGamma);
        give(tables[GammaConfiguration::Blue], sides[i].colourGamma[0]);
        give(tables[GammaConfiguration::Green], sides[i].colourGamma[1]);
        give(tables[GammaConfiguration::Red], sides[i].colourGamma[2]);
    }
}

// --- Names in stores ---

namespace {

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

SideValue FindValue(SideOptions& side, const SideField& field) {
    return std::visit([&](const auto place) -> SideValue { return FieldOf(side, place); }, field);
}

LONG GetNumber(const SideValue& value) {
    return std::visit(
        [](const auto* place) {
            if constexpr (std::is_same_v<decltype(place), const std::string*>)
                return LONG{0};
            else
                return static_cast<LONG>(*place);
        },
        value);
}

void SetNumber(const SideValue& value, LONG number) {
    std::visit(
        [&](auto* place) {
            if constexpr (!std::is_same_v<decltype(place), std::string*>)
                *place = static_cast<std::remove_reference_t<decltype(*place)>>(number);
        },
        value);
}

void VisitSide(SideOptions& side, const SideOptions* largest, const VisitSideValue& visit) {
    for (const SideName& row : sideNames) {
        if (largest && row.needs && largest->*row.needs <= 0) continue;
        visit(row.name, FindValue(side, row.field));
    }
}

// --- Filters ---

namespace {

constexpr std::size_t filterHeader = 54, filterFooter = 2, filterColours = 65536;

bool IsFilter(const std::string& file, FilterKind kind) {
    constexpr std::size_t kindPlace = 10;
    const std::size_t planes = kind == ColourFilter ? 2 : 1;
    return file.starts_with("DD") && file.size() == filterHeader + planes * filterColours + filterFooter &&
           file[kindPlace] == static_cast<char>(kind);
}

}  // namespace

std::vector<std::string> ListFilters(const std::string& folder, FilterKind kind) {
    std::vector<std::string> names;
    WIN32_FIND_DATA found;
    const HANDLE search = FindFirstFile(JoinPath(folder, "*.DD").c_str(), &found);
    if (search == INVALID_HANDLE_VALUE) return names;
    do {
        const std::string name = found.cFileName;
        if (IsFilter(ReadWholeFile(JoinPath(folder, name)).value_or(""), kind))
            names.push_back(WithExtension(name, ""));
    } while (FindNextFile(search, &found));
    FindClose(search);
    return names;
}

bool ReadFilter(const std::string& folder, const std::string& name, FilterKind kind, SideOptions& side) {
    if (name.empty()) return false;
    const bool hasExtension = name.size() > 3 && EqualNoCase(name.substr(name.size() - 3), ".DD");
    const std::string file = ReadWholeFile(JoinPath(folder, hasExtension ? name : name + ".DD")).value_or("");
    if (!IsFilter(file, kind)) return false;
    const auto byte = [&](std::size_t place) { return static_cast<BYTE>(file[filterHeader + place]); };
    for (std::size_t i = 0; i < filterColours; ++i) {
        if (kind == ColourFilter) {
            side.colourFilter[i] = static_cast<WORD>(byte(i) << 8 | byte(filterColours + i));
        } else {
            side.greyFilter[i] = byte(i);
        }
    }
    return true;
}
