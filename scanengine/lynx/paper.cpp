// Paper sources and sizes: the engine's names over the driver's settings.
#include <algorithm>
#include <climits>
#include <cstdlib>

#include "platform/system/text.h"
#include "scanengine/lynx/session.h"

const std::vector<PaperSourceRow> paperSources = {
    {Feeder, TEXT_FEEDER, 3},       {Flatbed, TEXT_FLATBED, 2},          {Duplex, TEXT_DUPLEX, 4},
    {Automatic, TEXT_AUTOMATIC, 0}, {DoubleSided, TEXT_DOUBLE_SIDED, 3},
};

namespace {

struct PaperSize {
    const char* name;
    LONG width;  // millimetres
    LONG length;
};

constexpr LONG withoutLimit = 100'000;

constexpr PaperSize paperSizes[] = {
    {"Scanner's Maximum", withoutLimit, withoutLimit},
    {"Letter - 8.5 x 11 in", 216, 279},
    {"Legal - 8.5 x 14 in", 216, 356},
    {"Double Letter - 11 x 17 in", 279, 432},
    {"A - 216 x 279 mm", 216, 279},
    {"B - 279 x 432 mm", 279, 432},
    {"C - 432 x 559 mm", 432, 559},
    {"D - 559 x 864 mm", 559, 864},
    {"E - 864 x 1118 mm", 864, 1118},
    {"A0 - 841 x 1189 mm", 841, 1189},
    {"A1 - 594 x 841 mm", 594, 841},
    {"A2 - 420 x 594 mm", 420, 594},
    {"A3 - 297 x 420 mm", 297, 420},
    {"A4 - 210 x 297 mm", 210, 297},
    {"A5 - 148 x 210 mm", 148, 210},
    {"A6 - 105 x 148 mm", 105, 148},
    {"B0 - 1000 x 1414 mm", 1000, 1414},
    {"B1 - 707 x 1000 mm", 707, 1000},
    {"B2 - 500 x 707 mm", 500, 707},
    {"B3 - 353 x 500 mm", 353, 500},
    {"B4 - 250 x 353 mm", 250, 353},
    {"B5 - 176 x 250 mm", 176, 250},
    {"B4 (ISO) - 250 x 353 mm", 250, 353},
    {"B5 (ISO) - 176 x 250 mm", 176, 250},
    {"Photo - 4 x 6 in", 101, 152},
    {"Photo - 3 x 5 in", 76, 127},
    {"Auto-detection", 0, 0},
};

constexpr LONG tolerance = 3;  // millimetres

// Programs know a size by its English name, users by that of their language.
bool IsCalled(std::string_view size, const std::string& name) {
    if (EqualNoCase(size, name)) return true;
    const auto known = std::ranges::find_if(
        paperSizes, [&](std::string_view english) { return EqualNoCase(english, name); }, &PaperSize::name);
    return EqualNoCase(size, Translated(known == std::end(paperSizes) ? name : known->name));
}

constexpr PaperAxis across{tag::ImageWidth, tag::XResolution};
constexpr PaperAxis along{tag::ImageLength, tag::YResolution};

}  // namespace

// --- Sources ---

// What the setting offers, and what the scanner says about itself.
int CScanSession::GetPaperSourceBits() const {
    constexpr LONG hasFeeder = 1, hasFlatbed = 2;
    int bits = 0;
    for (const LONG choice : GetChoices(tag::ScanType)) {
        const auto row = std::ranges::find(paperSources, choice, &PaperSourceRow::scanType);
        if (row != paperSources.end()) bits |= row->bit;
    }
    if ((bits & Feeder) && !(bits & Duplex)) bits |= DoubleSided;
    const LONG feeder = GetTag(tag::Feeder).value_or(0);
    if (feeder & hasFeeder) bits |= Feeder;
    if (feeder & hasFlatbed) bits |= Flatbed;
    if (EqualNoCase(std::string_view(scannerName_).substr(0, 7), "CORVANE")) bits &= ~Flatbed;
    return bits;
}

PaperSource CScanSession::GetPaperSource() {
    const auto scanType = GetTag(tag::ScanType);
    const auto row = std::ranges::find(paperSources, scanType, &PaperSourceRow::scanType);
    const bool isSameFeeder = paperSource_ == DoubleSided && row != paperSources.end() && row->bit == Feeder;
    if (row != paperSources.end() && !isSameFeeder) paperSource_ = row->bit;
    return paperSource_;
}

std::string CScanSession::GetPaperSourceName() {
    const auto row = std::ranges::find(paperSources, GetPaperSource(), &PaperSourceRow::bit);
    return GetTag(tag::ScanType) == row->scanType ? EngineText(row->name) : "";
}

void CScanSession::SetPaperSource(PaperSource source) {
    const auto row = std::ranges::find(paperSources, source, &PaperSourceRow::bit);
    if (row == paperSources.end()) return;
    CheckResult(SetTag(tag::ScanType, row->scanType), EngineText(row->name));
    paperSource_ = source;
    SaveSettings();
}

// Settings files come from computers and users that speak other languages; some name the source by its number.
bool CScanSession::SelectPaperSource(const std::string& name) {
    if (name == anyPaperSource) return true;
    const auto row = std::ranges::find_if(paperSources, [&](const PaperSourceRow& row) {
        return IsEngineText(row.name, name) || name == std::to_string(row.bit);
    });
    if (row == paperSources.end() || !(GetPaperSourceBits() & row->bit)) return false;
    SetPaperSource(row->bit);
    return true;
}

std::vector<std::string> CScanSession::GetPaperSources() const {
    const int offered = GetPaperSourceBits() & ~DoubleSided;
    std::vector<std::string> names;
    for (const PaperSourceRow& row : paperSources) {
        if (offered & row.bit) names.push_back(EngineText(row.name));
    }
    return names;
}

// --- Sizes. Drivers that know paper by name get names, others a size in pixels ---

LONG CScanSession::ToPixels(const PaperAxis& axis, LONG millimetres) const {
    Rational resolution;
    driver_.record.Send(message::GetRational, axis.resolution, &resolution);
    const LONGLONG pixels = LONGLONG{millimetres} * 10 * resolution.numerator;
    return static_cast<LONG>(pixels / std::max(resolution.denominator, 1) / 254);
}

LONG CScanSession::ToMillimetres(const PaperAxis& axis, LONG pixels) const {
    Rational resolution;
    driver_.record.Send(message::GetRational, axis.resolution, &resolution);
    const LONGLONG length = LONGLONG{pixels} * resolution.denominator * 254;
    return static_cast<LONG>(length / std::max(resolution.numerator, 1) / 10);
}

// What the scanner takes of it: at most its maximum, in its steps.
LONG CScanSession::Limit(const PaperAxis& axis, LONG pixels) const {
    LONG maximum = pixels, step = 1;
    driver_.record.Send(message::GetChoiceLong, TagParameter(axis.size, RangeMaximum), &maximum);
    driver_.record.Send(message::GetChoiceLong, TagParameter(axis.size, RangeStep), &step);
    pixels = std::min(pixels, maximum);
    return pixels - pixels % std::max(step, 1);
}

std::string CScanSession::GetPaperSize() const {
    if (!GetChoiceTexts(tag::PageSize).empty()) return GetTagText(tag::PageSize, 256);
    const LONG width = ToMillimetres(across, GetTag(across.size).value_or(0));
    const LONG length = ToMillimetres(along, GetTag(along.size).value_or(0));
    const auto fits = [&](const PaperSize& size) {
        return std::abs(size.width - width) <= tolerance && std::abs(size.length - length) <= tolerance;
    };
    const auto size = std::ranges::find_if(paperSizes, fits);
    return size == std::end(paperSizes) ? paperSizes[0].name : size->name;
}

bool CScanSession::SetPaperSize(const std::string& name) {
    const auto isMeant = [&](std::string_view size) { return IsCalled(size, name); };
    if (const auto names = GetChoiceTexts(tag::PageSize); !names.empty()) {
        const auto size = std::ranges::find_if(names, isMeant);
        if (size == names.end()) return false;
        CheckResult(driver_.record.Send(message::SetText, tag::PageSize, size->c_str()), name);
    } else {
        const auto size = std::ranges::find_if(paperSizes, isMeant, &PaperSize::name);
        if (size == std::end(paperSizes)) return false;
        CheckResult(SetTag(across.size, Limit(across, ToPixels(across, size->width))), name);
        CheckResult(SetTag(along.size, Limit(along, ToPixels(along, size->length))), name);
    }
    SaveSettings();
    return true;
}

// What holds already isn't set again: that would undo the area that the user has chosen on it.
void CScanSession::UsePaper(const Paper& paper) {
    if (paper.source != GetPaperSourceName() && !SelectPaperSource(paper.source))
        throw CWkException(TEXT_NO_PAPER_SOURCE, paper.source);
    if (!paper.size.empty() && !IsCalled(GetPaperSize(), paper.size) && !SetPaperSize(paper.size))
        throw CWkException(TEXT_PROPERTY_REFUSED, "PAPERSIZE");
}

std::vector<std::string> CScanSession::GetPaperSizes() const {
    std::vector<std::string> names = GetChoiceTexts(tag::PageSize);
    if (!names.empty()) return names;
    const auto largest = [&](const PaperAxis& axis) {
        return ToMillimetres(axis, Limit(axis, INT_MAX)) + tolerance;
    };
    const LONG width = largest(across), length = largest(along);
    for (const PaperSize& size : paperSizes) {
        if (size.width < width && size.length < length) names.push_back(size.name);
    }
    return names;
}
