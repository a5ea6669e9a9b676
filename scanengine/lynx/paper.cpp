// Paper sources and sizes: the engine's names over the driver's settings.
#include <algorithm>
#include <climits>
#include <cstdlib>
#include <utility>

#include "platform/system/text.h"
#include "scanengine/lynx/session.h"

// The order counts: DoubleSided has the scan type of Feeder, so a search by scan type must meet
// Feeder first.
const std::vector<PaperSourceRow> paperSources = {
    {Feeder, TEXT_FEEDER, scan_type::Feeder},
    {Flatbed, TEXT_FLATBED, scan_type::Flatbed},
    {Duplex, TEXT_DUPLEX, scan_type::Duplex},
    {Automatic, TEXT_AUTOMATIC, scan_type::Automatic},
    {DoubleSided, TEXT_DOUBLE_SIDED, scan_type::Feeder},
};

namespace {

struct PaperSize {
    const char* name;
    LONG width;  // millimetres
    LONG length;
};

// Holds every other size in the table. Set as a measure, it is cut by Limit to the maximum that
// the driver names.
constexpr LONG withoutLimit = 100'000;

// The first and the last row are picked by their position below, so new ones belong between them.
// Of rows with equal measures the first is reported: 216 x 279 is Letter, not A.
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
constexpr const char *wholePage = paperSizes[0].name, *foundByScanner = std::end(paperSizes)[-1].name;

// Makes up for what rounding down takes away, both when a size is recognised and when room for it
// is checked.
constexpr LONG tolerance = 3;  // millimetres

// Settings files come from computers and users that speak other languages; some name the source by its number.
const PaperSourceRow* FindPaperSource(const std::string& name) {
    const auto row = std::ranges::find_if(paperSources, [&](const PaperSourceRow& row) {
        return IsEngineText(row.name, name) || name == std::to_string(row.bit);
    });
    return row == paperSources.end() ? nullptr : &*row;
}

constexpr PaperAxis across{tag::ImageWidth, tag::XResolution};
constexpr PaperAxis along{tag::ImageLength, tag::YResolution};

}  // namespace

// --- Sources ---

// What the setting offers, and what the scanner says about itself.
int CScanSession::GetPaperSourceBits() const {
    int bits = 0;
    for (const LONG choice : GetChoices(tag::ScanType)) {
        const auto row = std::ranges::find(paperSources, choice, &PaperSourceRow::scanType);
        if (row != paperSources.end()) bits |= row->bit;
    }
    // Comes before the feeder tag is asked: a feeder that is known from that tag alone doesn't
    // bring DoubleSided with it.
    if ((bits & Feeder) && !(bits & Duplex)) bits |= DoubleSided;
    const LONG feeder = GetTag(tag::Feeder).value_or(0);
    if (feeder & feeder::code::Feeder) bits |= Feeder;
    if (feeder & feeder::code::Flatbed) bits |= Flatbed;
    // Comes last, so that neither the setting nor the feeder tag can bring the flatbed back for
    // these scanners.
    if (EqualNoCase(std::string_view(scannerName_).substr(0, 7), "CORVANE")) bits &= ~Flatbed;
    return bits;
}

const PaperSourceRow* CScanSession::ChosenPaperSource() const {
    // Without an answer from the driver the value is empty and equals no row's scan type, which
    // gives null.
    const auto row = std::ranges::find(paperSources, GetTag(tag::ScanType), &PaperSourceRow::scanType);
    return row == paperSources.end() ? nullptr : &*row;
}

// Nobody has chosen one, or the scanner has no way to choose by itself.
bool CScanSession::IsAnySource(const std::string& name) const {
    if (name.empty() || name == "0") return true;
    const PaperSourceRow* row = FindPaperSource(name);
    return row && row->bit == Automatic && !(GetPaperSourceBits() & Automatic);
}

std::string CScanSession::GetPaperSource(const std::string& wanted) const {
    const bool isAny = IsAnySource(wanted);
    const PaperSourceRow* row = isAny ? ChosenPaperSource() : FindPaperSource(wanted);
    // A known source comes in the user's language and an unknown name goes back as it came. Empty
    // means that any source will do and the driver's present one isn't in the table.
    return row ? EngineText(row->name) : isAny ? "" : wanted;
}

void CScanSession::SetPaperSource(const std::string& name) {
    if (IsAnySource(name)) return;
    const PaperSourceRow* row = FindPaperSource(name);
    // Checked during a scan as well, though SetPaper changes nothing then.
    if (!row || !(GetPaperSourceBits() & row->bit)) throw CWkException(TEXT_NO_PAPER_SOURCE, name);
    // Going between Feeder and DoubleSided sets nothing, as their scan type is the same.
    if (GetTag(tag::ScanType) != row->scanType)
        SetPaper([&] { return SetTag(tag::ScanType, row->scanType); }, name);
}

std::vector<std::string> CScanSession::GetPaperSources() const {
    // DoubleSided is accepted by SetPaperSource but not listed here.
    const int offered = GetPaperSourceBits() & ~DoubleSided;
    std::vector<std::string> names;
    for (const PaperSourceRow& row : paperSources) {
        if (offered & row.bit) names.push_back(EngineText(row.name));
    }
    return names;
}

// --- Sizes ---

LONG CScanSession::ToPixels(const PaperAxis& axis, LONG millimetres) const {
    Rational resolution;
    driver_.record.Send(message::GetRational, axis.resolution, &resolution);
    // 210 mm at 300 dots per inch: 210 * 10 * 300 / 254 gives 2480 pixels. The product needs 64
    // bits: `withoutLimit` at 2400 dots comes to 2,400,000,000.
    const LONGLONG pixels = LONGLONG{millimetres} * 10 * resolution.numerator;
    return static_cast<LONG>(pixels / std::max(resolution.denominator, 1) / 254);
}

LONG CScanSession::ToMillimetres(const PaperAxis& axis, LONG pixels) const {
    Rational resolution;
    driver_.record.Send(message::GetRational, axis.resolution, &resolution);
    // The way back rounds down twice: 2480 pixels at 300 dots per inch give 2099 tenths and so 209
    // mm, not the 210 they were made from. Comparisons therefore need `tolerance`.
    const LONGLONG length = LONGLONG{pixels} * resolution.denominator * 254;
    return static_cast<LONG>(length / std::max(resolution.numerator, 1) / 10);
}

// What the scanner takes of it: at most its maximum, in its steps.
LONG CScanSession::Limit(const PaperAxis& axis, LONG pixels) const {
    // These values hold when the driver stores no others: then nothing is cut. With a step of 16,
    // 2551 pixels become 2544.
    LONG maximum = pixels, step = 1;
    driver_.record.Send(message::GetChoiceLong, TagParameter(axis.size, RangeMaximum), &maximum);
    driver_.record.Send(message::GetChoiceLong, TagParameter(axis.size, RangeStep), &step);
    pixels = std::min(pixels, maximum);
    return pixels - pixels % std::max(step, 1);
}

// On the page that is chosen.
bool CScanSession::HasRoom(const PaperAxis& axis, LONG millimetres) const {
    // INT_MAX asks for the maximum itself. If that is 2550 pixels at 300 dots per inch, it comes
    // to 215 mm, and Letter with its 216 still has room below 218.
    return millimetres < ToMillimetres(axis, Limit(axis, INT_MAX)) + tolerance;
}

std::string CScanSession::GetPaperSize(const std::string& wanted) const {
    if (!wanted.empty()) return Translated(InEnglish(wanted));
    if (!GetChoiceTexts(tag::PageSize).empty()) return GetTagText(tag::PageSize, 256);
    // A driver that tells neither measure counts as 0 x 0, which is the row of Auto-detection.
    // Measures that fit no row are reported as the scanner's maximum.
    const LONG width = ToMillimetres(across, GetTag(across.size).value_or(0));
    const LONG length = ToMillimetres(along, GetTag(along.size).value_or(0));
    const auto fits = [&](const PaperSize& size) {
        return std::abs(size.width - width) <= tolerance && std::abs(size.length - length) <= tolerance;
    };
    const auto size = std::ranges::find_if(paperSizes, fits);
    return size == std::end(paperSizes) ? paperSizes[0].name : size->name;
}

// Drivers that know paper by name get names, others a size in pixels. A size that isn't listed is as much of the next larger
// one: only its length is cut, since sheets may lie in the middle of the feeder. While the driver finds the paper's edges by
// itself it offers no choice, and keeps the name for later.
std::string CScanSession::SetPaperSize(const std::string& name) {
    const std::string english = InEnglish(name);
    const auto isMeant = [&](const std::string& size) { return EqualNoCase(InEnglish(size), english); };
    const auto choose = [&](const std::string& size) {
        SetPaper([&] { return driver_.record.Send(message::SetText, tag::PageSize, size.c_str()); }, name);
        return InEnglish(size);
    };
    const auto measure = [&](const PaperAxis& axis, LONG length) {
        SetPaper([&] { return SetTag(axis.size, Limit(axis, ToPixels(axis, length))); }, name);
    };
    const auto names = GetChoiceTexts(tag::PageSize);
    // The driver's own list goes first, so that a size it knows is chosen by the driver's spelling
    // and needs no cutting.
    if (const auto listed = std::ranges::find_if(names, isMeant); listed != names.end())
        return choose(*listed);
    const auto size = std::ranges::find_if(paperSizes, isMeant, &PaperSize::name);
    const bool isKnown = size != std::end(paperSizes);
    if (names.size() == 1 && (isKnown || std::ranges::any_of(GetChoiceTexts(tag::DefaultPageSize), isMeant)))
        return choose(english);
    if (!isKnown) throw CWkException(TEXT_NO_PAPER_SIZE, name);
    if (names.empty()) {
        measure(across, size->width);
    } else {
        const PaperSize* page = nullptr;
        // Finds the smallest listed page that holds the size, by width and then by length. For A5
        // with Letter and A4 on offer that is A4, since 210 is less than 216, and its length is
        // then cut to 210 mm. A width of 0 is held by none: otherwise Auto-detection would end up
        // as some small page.
        for (const PaperSize& other : paperSizes) {
            const bool isSmaller =
                !page || std::pair(other.width, other.length) < std::pair(page->width, page->length);
            const bool holdsIt = size->width && other.width >= size->width && other.length >= size->length;
            if (isSmaller && holdsIt && std::ranges::count(names, Translated(other.name))) page = &other;
        }
        if (!page) throw CWkException(TEXT_NO_PAPER_SIZE, name);
        choose(Translated(page->name));
        // Can be asked only after the page is chosen, because the driver's range is that of the
        // current page. The scanner's maximum holds any size by the table, so its real room
        // decides; if that is too small, the settings are read again before the failure goes out.
        // During a scan the page hasn't been set, and the answer would be about another one.
        const bool isTooLarge = !HasRoom(across, size->width) || !HasRoom(along, size->length);
        if (page->width == withoutLimit && isTooLarge && !isScanning) {
            ReadSettings();
            throw CWkException(TEXT_NO_PAPER_SIZE, name);
        }
    }
    if (size->length) measure(along, size->length);
    // The size that was asked for, even when the driver now has a larger page with its length cut.
    return size->name;
}

std::vector<std::string> CScanSession::GetPaperSizes() const {
    std::vector<std::string> names = GetChoiceTexts(tag::PageSize);
    if (!names.empty()) return names;
    for (const PaperSize& size : paperSizes) {
        // Auto-detection with its 0 x 0 passes here, while the scanner's maximum needs room for
        // 100 metres.
        if (HasRoom(across, size.width) && HasRoom(along, size.length)) names.push_back(size.name);
    }
    return names;
}

// --- Both ---

Paper CScanSession::ChosenPaper() const {
    const PaperSourceRow* source = ChosenPaperSource();
    return {source ? EnglishText(source->name) : "", InEnglish(GetPaperSize())};
}

// A driver is left alone while it scans: what is chosen then counts from the next scan on.
void CScanSession::SetPaper(const std::function<ResultWord()>& set, const std::string& name) {
    if (isScanning) return;
    // Kept from before the first change alone: a later call would take this control's own paper
    // for the user's.
    if (!usersPaper_) usersPaper_ = PaperOfDriver();
    CheckResult(set(), name);
}

void CScanSession::ReturnPaper(const Paper& next) {
    // The same paper asked for again leaves everything as it is, and without a kept paper nothing
    // has been changed that could be returned.
    if (!isScanning && usersPaper_ && next != lent_) ReadSettings();
}

DriverPaper CScanSession::PaperOfDriver() const {
    return {.source = GetTag(tag::ScanType),
            .size = GetTagText(tag::PageSize, 256),
            .width = GetTag(across.size),
            .length = GetTag(along.size)};
}

// What the user has never saved stands in no file, and would stay as this control has set it.
void CScanSession::PutPaperBack() {
    // Emptied at once, so that a second call finds nothing to put back.
    const std::optional<DriverPaper> before = std::exchange(usersPaper_, {});
    if (!before) return;
    const auto put = [&](int tag, std::optional<LONG> value) {
        if (value && GetTag(tag) != value) SetTag(tag, *value);
    };
    // The order counts: source, then page, then the measures, since choosing a page undoes the
    // area set on it. The page is set again even if a measure is all that differs. Values that the
    // driver didn't tell are left alone.
    put(tag::ScanType, before->source);
    if (!before->size.empty() && PaperOfDriver() != *before)
        driver_.record.Send(message::SetText, tag::PageSize, before->size.c_str());
    put(across.size, before->width);
    put(along.size, before->length);
}

// It finds no sheet's size by itself, as another scanner may have done for this application.
bool CScanSession::CantFindSize(const std::string& wanted) const {
    const auto isMeant = [&](const std::string& size) {
        return EqualNoCase(InEnglish(size), foundByScanner);
    };
    if (!isMeant(wanted)) return false;
    const auto names = GetChoiceTexts(tag::PageSize);
    // A driver without named sizes isn't ruled out here, as its list can't tell.
    return !names.empty() && std::ranges::none_of(names, isMeant);
}

// What holds already isn't set again: that would undo the area that the user has chosen on it.
void CScanSession::UsePaper(const Paper& paper) {
    // Has to compare with the paper lent before, so it stands ahead of the line that overwrites
    // lent_.
    ReturnPaper(paper);
    lent_ = paper;
    SetPaperSource(paper.source);
    const std::string size = CantFindSize(paper.size) ? wholePage : paper.size;
    if (!size.empty() && !EqualNoCase(InEnglish(GetPaperSize()), InEnglish(size))) SetPaperSize(size);
}

void CScanSession::UseWhatFits(Paper& paper) {
    if (CantFindSize(paper.size)) paper.size.clear();
    // Each choice is tried with the other one empty, which UsePaper passes over, so a failure
    // shows which of the two doesn't fit. That one is cleared in the caller's paper, too.
    for (std::string Paper::*const choice : {&Paper::source, &Paper::size}) {
        Paper alone;
        alone.*choice = paper.*choice;
        try {
            UsePaper(alone);
        } catch (const CWkException&) {
            (paper.*choice).clear();
        }
    }
    // Can still throw: a source and a size that each work alone may not go together.
    UsePaper(paper);
}

// What a settings file wants is of no concern to other programs.
Paper CScanSession::ChoosePaper(Paper paper) {
    // Paper lent to an application must not get into the settings that are written below, so they
    // are read afresh first.
    if (!isScanning && usersPaper_) ReadSettings();
    SetPaperSource(paper.source);
    if (!paper.size.empty()) paper.size = SetPaperSize(paper.size);
    if (!isScanning) {
        driver_.record.Send(message::WriteSettings, 0, settingsFile);
        // What has just been saved is now the user's own paper, and PutPaperBack must not undo it.
        usersPaper_.reset();
    }
    const PaperSourceRow* source = FindPaperSource(paper.source);
    // A number or a translated name comes back as the English one; an empty or unknown source
    // stays as it is.
    if (source) paper.source = EnglishText(source->name);
    return paper;
}
