// Standard settings of the page: windows, resolution, orientation, page size, the scan area, preview.
//
// The area is kept once, in inches. The settings in dots, those of TIFF, are views of it at the current
// resolution.
#include <algorithm>

#include "kit/module/module.h"
#include "kit/module/text.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"
#include "platform/system/locale.h"
#include "runtime/lw1.h"

using namespace choice;

namespace {

// ---- Windows

bool HasBackSide(SDKTagBaseC& tag) {
    return Can(tag).feederWord & feeder::BackSide;
}

SDKChoiceBaseC Windows(SDKTagBaseC& tag) {
    // From the back (-1) over both (0) to the front (1), with 0 preferred. Without a back side
    // only 0 is left.
    return HasBackSide(tag) ? Range(-1, 1, 1, 0) : One(0);
}

std::string WindowText(SDKTagBaseC& tag, TagLong window) {
    // The count is asked first: where 0 is the only choice it means the front, and not both sides.
    if (tag.GetChoice().GetCount() == 1 || window == 1) return Localised("Front");
    if (window == 0) return Localised("Both");
    if (window == -1) return Localised("Back");
    // The sign gives the side and the amount the number, so -2 becomes Back Window 2.
    return Localised(window > 0 ? "Front Window %d" : "Back Window %d", {std::abs(window)});
}

std::string SubWindowText(SDKTagBaseC&, TagLong window) {
    return window == 0 ? Localised("Scan Area") : Localised("Settings Area %d", {window});
}

// Runs after Window is stored. Areas can be kept for each window and sub window, so the selection
// goes back to 0, the scan area, and doesn't stay on a part that was chosen in the window before.
void SelectWholeWindow(SDKTagBaseC& tag) {
    if (SDKTagBaseC* subWindow = tag.GetDriver().FindTagByName("SubWindow")) subWindow->SetLong(0, 0);
}

SDKChoiceBaseC SubWindowCounts(SDKTagBaseC& tag) {
    SDKTagBaseC* subWindow = tag.GetDriver().FindTagByName("SubWindow");
    // The highest sub window that can be selected is also the highest count. Without that setting,
    // or with a negative end, only 0 is offered.
    return Range(0, subWindow ? std::max<TagLong>(subWindow->GetChoice().GetLongItem(RangeMaximum), 0) : 0);
}

SDKChoiceBaseC FrontWindowCounts(SDKTagBaseC& tag) {
    return Range(1, std::max<TagLong>(tag.Other("Window").GetChoice().GetLongItem(RangeMaximum), 1));
}

SDKChoiceBaseC BackWindowCounts(SDKTagBaseC& tag) {
    // Back windows have negative numbers, so their count is the lowest one with its sign changed:
    // -3 gives 1 to 3. Where Window doesn't go below 0, the range is still 1 to 1.
    return Range(1, std::max<TagLong>(-tag.Other("Window").GetChoice().GetLongItem(RangeMinimum), 1));
}

// ---- Resolution

SDKChoiceBaseC Offered(const Resolutions& resolutions) {
    switch (resolutions.kind) {
        case Resolutions::Range:
            return Range(resolutions.minimum, resolutions.maximum, resolutions.step, resolutions.preferred);
        case Resolutions::List: return ListOf(resolutions.items).Default(resolutions.preferred);
        // SameAsX has no values of its own and ends here. YResolutions therefore asks IsSameAsX
        // before it calls this.
        default: throw error::General;
    }
}

bool IsSameAsX(SDKTagBaseC& tag) {
    // Depends on the image type: the two resolutions can be tied together for one type and free
    // for another.
    return Can(tag).yResolutions[tag.GetDriver().GetImageType()].kind == Resolutions::SameAsX;
}

// Of the pictures that have this resolution: where each has its own, the others keep their areas.
void ResetAreaAsOfOld(SDKTagBaseC& tag) {
    SettingOwner& driver = tag.GetDriver();
    // Only with UseOldAffects does a new resolution reset areas at all. Otherwise the inches stay,
    // and the settings in dots show other numbers.
    if (!driver.GetTagLong("UseOldAffects")) return;
    if (!tag.IsKeyedBy("Window")) return driver.ResetInchAreaTags();
    SDKTagBaseC& window = tag.Other("Window");
    driver.ResetInchAreaTags(&window);
    // The other side has the opposite sign: 1 leads to -1, while 0, for both sides, stays 0. The
    // check below is made with that window selected.
    const KeyValue otherSide(window, -window.GetLong());
    if (!tag.IsEnabled()) driver.ResetInchAreaTags(&window);  // it has this one's
}

SDKChoiceBaseC XResolutions(SDKTagBaseC& tag) {
    return Offered(Can(tag).xResolutions[tag.GetDriver().GetImageType()]);
}

void StoreXResolution(SDKTagBaseC& tag, int element, SDKRatC value) {
    // The cell is written before YResolution is told, because that one hands the value back when
    // the two are the same, and X must hold it by then. X sets Y in any case, but a Y of its own
    // doesn't change X: after X = 300, both are 300, and Y = 200 then leaves X at 300.
    tag.SetCellRat(element, value);
    tag.Other("YResolution").SetRat(element, value);
    ResetAreaAsOfOld(tag);
}

SDKChoiceBaseC YResolutions(SDKTagBaseC& tag) {
    if (IsSameAsX(tag)) return tag.Other("XResolution").GetChoice();
    return Offered(Can(tag).yResolutions[tag.GetDriver().GetImageType()]);
}

// In settings files as it was chosen, though it may not be offered at the moment.
SDKRatC FetchYResolution(SDKTagBaseC& tag, int element) {
    // Y has a cell even while it follows X, but the cell counts only when the scanner has a
    // separate resolution for Y.
    if (!IsSameAsX(tag)) return tag.GetCellRat(element);
    SDKTagBaseC& x = tag.Other("XResolution");
    return IsUnrestricted(tag) ? x.FetchRat(element) : x.GetRat(element);
}

void StoreYResolution(SDKTagBaseC& tag, int element, SDKRatC value) {
    tag.SetCellRat(element, value);
    // When the two are the same, StoreXResolution sees to the area. Only a Y of its own has to do
    // it here.
    if (IsSameAsX(tag))
        tag.Other("XResolution").SetRat(element, value);
    else
        ResetAreaAsOfOld(tag);
}

// What comes back of one of two that are the same comes back of both.
void FollowXResolution(SDKTagBaseC& tag) {
    SDKTagBaseC& y = tag.Other("YResolution");
    // Written into the cell, as SetRat would run StoreYResolution, which goes back to X and may
    // reset the area just restored.
    if (IsSameAsX(y)) y.SetCellRat(0, tag.GetCellRat());
}
void FollowYResolution(SDKTagBaseC& tag) {
    SDKTagBaseC& x = tag.Other("XResolution");
    // Here X is really set, with all that follows from it, so equal values are left alone.
    if (IsSameAsX(tag) && !(x.GetCellRat() == tag.GetCellRat())) x.SetRat(0, tag.GetCellRat());
}

// ---- Orientation

constexpr int TurnFrom(TagLong scan, TagLong data) {
    // Orientations 1 to 4 are quarter turns, and the mask wraps negative differences: from scan 4
    // to data 1 it is -3 & 3 = 1, so the result is 2. The formula is its own inverse: with the
    // turn in place of the scan it gives the scan again, as TurnFrom(2, 1) is 4.
    return ((data - scan) & 3) + 1;
}

// Grey of 2 or 3 bits is delivered as it was scanned.
bool IsCoarseGrey(SDKTagBaseC& tag) {
    const TagLong bits = tag.GetDriver().GetTagLong(tag::BitsPerSample);
    return tag.GetDriver().GetTagLong(tag::SamplesPerPixel) == 1 && (bits == 2 || bits == 3);
}

SDKChoiceBaseC ScanOrientations(SDKTagBaseC& tag) {
    // The sideways values 2 and 4 need a driver that rotates, and the upside-down ones, 3 and 4, a
    // scanner with the orientation capability. Each list is what is left of 1 to 4 under these two
    // conditions.
    const bool rotates = tag.GetDriver().CanRotate();
    if (Can(tag).orientation) return rotates ? List({1, 2, 3, 4}) : List({1, 3});
    return rotates ? List({1, 2}) : One(1);
}

SDKChoiceBaseC DataOrientations(SDKTagBaseC& tag) {
    if (Can(tag).orientation && !IsCoarseGrey(tag)) return List({1, 2});
    // The data can't be turned against the scan here, so the scan's own orientation is the one
    // choice. With both equal TurnFrom gives 1, which is also all that FeedOrientations offers for
    // coarse grey.
    return One(tag.Other("ScanOrientation").GetLong());
}

// Without a value of its own it is the other one's, which settings files have, too: as it was chosen, though it may not be
// offered at the moment.
TagLong FetchDataOrientation(SDKTagBaseC& tag, int element) {
    if (Can(tag).orientation) return tag.GetCellLong(element);
    SDKTagBaseC& scan = tag.Other("ScanOrientation");
    return IsUnrestricted(tag) ? scan.FetchLong(element) : scan.GetLong();
}

void StoreDataOrientation(SDKTagBaseC& tag, int element, TagLong value) {
    tag.SetCellLong(element, value);
    // While settings files are handled, the scan orientation has its own entry there and mustn't
    // be overwritten from here.
    if (Can(tag).orientation || IsUnrestricted(tag)) return;
    SDKTagBaseC& scan = tag.Other("ScanOrientation");
    // Storing resets the area through afterStore, so an equal value isn't stored again.
    if (scan.GetLong(element) != value) scan.SetLong(element, value);
}

SDKChoiceBaseC PageOrientations(SDKTagBaseC& tag) {
    return Can(tag).orientation || tag.GetDriver().CanRotate() ? List({1, 2}) : One(1);
}

TagLong FetchPageOrientation(SDKTagBaseC& tag, int element) {
    return tag.Other("DataOrientation").GetLong(element);
}

void StorePageOrientation(SDKTagBaseC& tag, int element, TagLong value) {
    tag.Other("DataOrientation").SetLong(element, value);
    // The scan gets the same orientation as the data, which sets the feed back to 1, top edge
    // first. The mask only keeps the number within 1 to 4.
    tag.Other("ScanOrientation").SetLong(0, ((value - 1) & 3) + 1);
}

SDKChoiceBaseC FeedOrientations(SDKTagBaseC& tag) {
    if (IsCoarseGrey(tag)) return One(1);
    const TagLong data = tag.Other("DataOrientation").GetLong();
    const SDKChoiceBaseC scan = tag.Other("ScanOrientation").GetChoice();
    SDKChoiceBaseC turns;
    // The outer loop sets the order in the list, the inner one looks for a scan orientation that
    // gives this turn. With data at 2 and scans of 1 and 3 the turns are 2 and 4, so left and
    // right edge first are offered.
    for (int turn : {1, 2, 4, 3})
        for (int item = 0; item < scan.GetCount(); ++item)
            if (TurnFrom(scan.GetLongItem(item), data) == turn) turns.Add(turn);
    return turns;
}

TagLong FetchFeedOrientation(SDKTagBaseC& tag, int) {
    return TurnFrom(tag.Other("ScanOrientation").GetLong(), tag.Other("DataOrientation").GetLong());
}

void StoreFeedOrientation(SDKTagBaseC& tag, int, TagLong value) {
    // TurnFrom solved for the scan: with data 2 and turn 4 it gives 3, and from scan 3 to data 2
    // the turn is 4 again.
    tag.Other("ScanOrientation").SetLong(0, TurnFrom(value, tag.Other("DataOrientation").GetLong()));
}

SDKChoiceBaseC TotalOrientations(SDKTagBaseC& tag) {
    const bool rotates = tag.GetDriver().CanRotate();
    // The numbers are those of FetchTotalOrientation. Without rotation the scan is 1 or 3, so page
    // 1 has the feeds 1 and 3, and page 2 the feeds 2 and 4, which count as 6 and 8. In the line
    // below the feed stays 1, which leaves 1 and 5.
    if (Can(tag).orientation && !IsCoarseGrey(tag)) return rotates ? Range(1, 8) : List({1, 3, 6, 8});
    return rotates ? List({1, 5}) : One(1);
}

TagLong FetchTotalOrientation(SDKTagBaseC& tag, int) {
    // Two numbers in one: page 2 with feed 3 is 4 * 1 + 3 = 7.
    return 4 * (tag.Other("PageOrientation").GetLong() - 1) + tag.Other("FeedOrientation").GetLong();
}

void StoreTotalOrientation(SDKTagBaseC& tag, int, TagLong value) {
    const TagLong turn = std::clamp<TagLong>(value, 1, 8) - 1;
    // Takes the number apart again: 7 becomes 6, which is page 6 / 4 + 1 = 2 and feed 6 % 4 + 1 =
    // 3. The page has to come first, because storing it sets the scan orientation and would undo
    // the feed.
    tag.Other("PageOrientation").SetLong(0, turn / 4 + 1);
    tag.Other("FeedOrientation").SetLong(0, turn % 4 + 1);
}

// ---- Area

constexpr LANGID americanEnglish = 0x0409;

// Whoever scans A4, or reads another language, knows centimetres.
SDKChoiceBaseC MeasureUnits(SDKTagBaseC& tag) {
    const LANGID language = LW1_GetLanguageId();
    const bool isMetric =
        (language != 0 && language != americanEnglish) || Can(tag).defaultPageSize.name.ends_with(" mm");
    return List({UnitDots, UnitInches, UnitCentimetres, UnitPoints}, isMetric ? UnitCentimetres : UnitInches);
}

// One of the four measures of the area, with the settings that show it.
struct Measure {
    Axis axis;
    std::string_view inches;
    std::string_view dots;
    // Empty for the two positions, which is how the templates below tell them from the extents.
    std::string_view position{};  // of an extent: where it begins
    std::string_view positionDots{};
};
// Template arguments by reference, which need objects with static storage. Each entry in the table
// of settings thus gets a plain function made for its measure.
constexpr Measure xPosition{Horizontal, "XPositionInch", "XPosition"};
constexpr Measure yPosition{Vertical, "YPositionInch", "YPosition"};
constexpr Measure width{Horizontal, "ImageWidthInch", "ImageWidth", "XPositionInch", "XPosition"};
constexpr Measure length{Vertical, "ImageLengthInch", "ImageLength", "YPositionInch", "YPosition"};

SDKRatC ResolutionOf(SDKTagBaseC& tag, Axis axis) {
    return tag.Other(axis == Horizontal ? "XResolution" : "YResolution").GetRat();
}

// The axis of the scanner that an axis of the delivered page lies on.
Axis ScannerAxis(SDKTagBaseC& tag, Axis axis) {
    if (!IsQuarterTurned(tag.GetDriver())) return axis;
    return axis == Horizontal ? Vertical : Horizontal;
}

// Dots that one scan can hold along the axis; 0: no limit.
int ScanDots(SDKTagBaseC& tag, Axis axis) {
    return ScannerAxis(tag, axis) == Horizontal ? Can(tag).width.scanDots : Can(tag).length.scanDots;
}

template <const Measure& measure>
SDKChoiceBaseC InchesOffered(SDKTagBaseC& tag) {
    const Extent<SDKRatC> area = tag.GetDriver().GetAreaMaximum(measure.axis);
    // A position counts from 0 and may go as far as the area is wide or long.
    if (measure.position.empty()) return Range(0, area.maximum - area.minimum, 0, 0);

    // An extent may fill what is left behind its position: with an end at 8.5 inches and a
    // position of 1 inch, 7.5 inches. A changed position therefore changes this choice and its
    // default.
    SDKRatC most = area.maximum - tag.Other(measure.position).GetRat();
    // The limit in dots belongs to the scanner, so on a page turned by a quarter it is divided by
    // the resolution of the other axis. A limit of 6000 dots at 600 allows 10 inches. A resolution
    // of 0 would be the divisor and is passed over.
    const std::int64_t resolution = ResolutionOf(tag, ScannerAxis(tag, measure.axis)).Whole();
    if (const int dots = ScanDots(tag, measure.axis); dots && resolution)
        most = std::min(most, SDKRatC(dots, resolution));
    return Range(area.minimum, most, 0, most);
}

template <const Measure& measure>
SDKChoiceBaseC DotsOffered(SDKTagBaseC& tag) {
    const auto [minimum, maximum, limitStep] = tag.GetDriver().GetAxisLimits(measure.axis);
    // A step of 0 counts as 1, because wholeSteps divides by it.
    const int step = std::max(limitStep, 1);
    const auto wholeSteps = [&](TagLong dots) { return dots / step * step; };
    // wholeSteps rounds down, and adding step - 1 before makes it round up: a span of 2549 dots in
    // steps of 8 gives 2552.
    if (measure.position.empty()) return Range(0, wholeSteps(maximum + step - minimum - 1), step, 0);

    TagLong most = wholeSteps(maximum + step - tag.Other(measure.positionDots).GetLong() - 1);
    // The scanner's limit is rounded down, unlike the page's, since it mustn't be exceeded: 5100
    // dots in steps of 8 give 5096.
    if (const int dots = ScanDots(tag, measure.axis)) most = std::min(most, wholeSteps(dots));
    return Range(minimum, most, step, most);
}

template <const Measure& measure>
TagLong FetchDots(SDKTagBaseC& tag, int) {
    return (tag.Other(measure.inches).GetRat() * ResolutionOf(tag, measure.axis)).Whole();
}

template <const Measure& measure>
void StoreDots(SDKTagBaseC& tag, int, TagLong value) {
    // Only the inches are kept, so a value in dots has to be stored after the resolution it is
    // meant for. 100 dots at 300 become a third of an inch, and show as 200 once the resolution is
    // 600.
    tag.Other(measure.inches).SetRat(0, SDKRatC(value) / ResolutionOf(tag, measure.axis));
}

template <const Measure& measure>
std::string MeasureText(SDKTagBaseC& tag, SDKRatC inches) {
    // Unit 0, the dots, goes on below. There the number is snapped to what the setting in dots
    // offers, so that the text agrees with that setting.
    if (const int unit = static_cast<int>(tag.GetDriver().FindTagLong("Units", UnitInches)))
        return SDKFormatMeasure(inches, unit);
    const TagLong dots = (inches * ResolutionOf(tag, measure.axis)).Whole();
    return std::to_string(tag.Other(measure.dots).GetChoice().Snap(dots));
}

// Who types a position beyond the page gets its last inch, which he can see.
template <const Measure& measure>
void SetMeasureText(SDKTagBaseC& tag, const std::string& text) {
    const int unit = static_cast<int>(tag.GetDriver().FindTagLong("Units", UnitInches));
    SDKRatC inches = SDKRatC::Parse(text, unit, ResolutionOf(tag, measure.axis));
    const SDKRatC end = tag.GetDriver().GetAreaMaximum(measure.axis).maximum;
    // The end itself counts as beyond: on a page of 11 inches, 11 and 12 both become 10. On one
    // shorter than an inch the position is 0. Extents go to SetRat as they were typed.
    if (measure.position.empty() && !(inches < end)) inches = std::max<SDKRatC>(end - 1, 0);
    tag.SetRat(0, inches);
}

// ---- Page size

SDKChoiceBaseC PageSizes(SDKTagBaseC& tag) {
    return TextList(GetPageSizes(tag.GetDriver())).Default(Can(tag).defaultPageSize.name);
}

// Before the start, the sizes are those of the scanner that the user looks at.
void FollowChosenScanner(SettingOwner& driver) {
    DriverState& state = driver.State();
    SDKTagBaseC* scanner = driver.FindTagByName("Config_1");
    if (state.started || !scanner) return;
    const SDKChoiceBaseC scanners = scanner->GetChoice();
    if (!scanners.IsList()) return;
    const SDKAsciiChoiceItemC* item = scanners.FindAsciiItem(scanner->GetAscii());
    // A name that isn't in the list gives model 0.
    const int model = item ? item->value : 0;
    const bool isOther = std::exchange(state.model, model) != model;  // or has been looked for in vain
    // The new model is already in the state when the sizes are loaded. Model 0 is loaded for once,
    // when it changes, but a known model is tried again at each call as long as it has no sizes.
    if (isOther || (model && state.capabilities.pageSizes.empty())) driver.ReloadPageSizes();
}

SDKChoiceBaseC DefaultPageSizes(SDKTagBaseC& tag) {
    // The scan thread takes the sizes as they are. It neither changes the model nor the preferred
    // size.
    if (tag.GetDriver().IsScanThread()) return PageSizes(tag);
    FollowChosenScanner(tag.GetDriver());
    // Done at each call, as the sizes may just have been loaded anew, with the default of another
    // model.
    PreferChosenPageSize(tag.GetDriver().State().capabilities);
    return PageSizes(tag);
}

void KeepDefaultPageSize(SDKTagBaseC& tag) {
    if (tag.GetDriver().State().model == -1) return;
    // Written first, because PreferChosenPageSize reads the choice back from the driver's
    // settings.
    WriteDriverSetting("DefaultPageSize", tag.GetCellAscii());
    PreferChosenPageSize(tag.GetDriver().State().capabilities);
}

bool HasPlaten(SDKTagBaseC& tag) {
    return Can(tag).flatbedWithFeeder && SDKRatC(Can(tag).platenLength).Whole() > 0;
}

SDKChoiceBaseC PlatenLengths(SDKTagBaseC& tag) {
    return One((Can(tag).platenLength * tag.Other("YResolution").GetRat()).Whole());
}

// ---- Preview

bool HasFastPreview(SDKTagBaseC& tag) {
    return tag.GetDriver().GetTagLong("PreviewSpeed") != 0;
}

SDKChoiceBaseC PreviewResolutions(SDKTagBaseC& tag) {
    return One(HasFastPreview(tag) ? Can(tag).previewResolutions[tag.GetDriver().GetImageType()] : 0);
}

SDKChoiceBaseC PreviewModes(SDKTagBaseC& tag) {
    return One(HasFastPreview(tag) ? Can(tag).previewModes[tag.GetDriver().GetImageType()] : 0);
}

}  // namespace

int GetFeedOrientation(SettingOwner& driver) {
    return TurnFrom(driver.GetTagLong(tag::ScanOrientation, 0, 1),
                    driver.GetTagLong(tag::DataOrientation, 0, 1));
}

int GetSideOrientation(SettingOwner& driver) {
    const int front = GetFeedOrientation(driver);
    const bool isTurned = front % 2 == 0 && driver.GetTagLong(tag::Window, 0, 0) < 0;
    // Seen from behind, left and right change places: a sheet fed left edge first has its back
    // side fed right edge first. So 2 and 4 are exchanged by 6 - front, while 1 and 3 hold for
    // both sides. Window 0 gets the answer for the front.
    return isTurned ? 6 - front : front;
}

// Letters have one of two sizes. The user's country says which, whatever the model's table has.
static std::string UsualPageSize(const std::string& ofModel) {
    constexpr const char *letter = "Letter - 8.5 x 11 in", *a4 = "A4 - 210 x 297 mm";
    // Only these two exact names are exchanged for each other; another default of the model stays.
    if (ofModel != letter && ofModel != a4) return ofModel;
    return UsesLetter(GetUserCountry("LC_PAPER")) ? letter : a4;
}

void PreferChosenPageSize(Capabilities& can) {
    const auto prefer = [&](const std::string& name) {
        const auto size = std::ranges::find(can.pageSizes, name, &PageSizeItem::name);
        if (size == can.pageSizes.end()) return false;
        can.defaultPageSize = *size;
        return true;
    };
    // The user's own choice goes first, and the usual size only counts if that one isn't in the
    // table. If neither is, the default stays. It is overwritten in place, so a later call starts
    // from the size that was preferred last.
    if (!prefer(ReadDriverSetting("DefaultPageSize"))) prefer(UsualPageSize(can.defaultPageSize.name));
}

TextItems GetPageSizes(SettingOwner& driver) {
    DriverState& state = driver.State();
    const auto toItem = [](const PageSizeItem& size) {
        return SDKAsciiChoiceItemC{size.name, PackRatio(size.width), PackRatio(size.length)};
    };
    const auto& sizes = state.capabilities.pageSizes;
    // Rules ask for the sizes all the time, and packing takes long.
    const auto isPacked = [](LONG packed, Rational measure) {
        const auto ratio = static_cast<DWORD>(packed);
        // Compares the fractions crosswise, without packing: 17 and 2 in the two words equal
        // 85/10, since 17 * 10 = 2 * 85. The products are of 64 bits, so they don't overflow. Only
        // when this fails, as with a ratio that had to be rounded for 16 bits, is PackRatio asked.
        return std::int64_t{LOWORD(ratio)} * measure.denominator ==
                   std::int64_t{HIWORD(ratio)} * measure.numerator ||
               packed == PackRatio(measure);
    };
    const auto isSame = [&](const SDKAsciiChoiceItemC& item, const PageSizeItem& size) {
        return item.text == size.name && isPacked(item.value, size.width) && isPacked(item.flag, size.length);
    };
    // The list is made anew only when a name or a measure differs. It is then replaced and not
    // changed, so whoever still holds the former one keeps it whole.
    if (!state.pageSizes || !std::ranges::equal(*state.pageSizes, sizes, isSame)) {
        std::vector<SDKAsciiChoiceItemC> items;
        std::ranges::transform(sizes, std::back_inserter(items), toItem);
        state.pageSizes = std::make_shared<const std::vector<SDKAsciiChoiceItemC>>(std::move(items));
    }
    return state.pageSizes;
}

PageDimensions GetPageDimensions(SettingOwner& driver, bool delivered) {
    SDKTagBaseC& pageSize = driver.GetTag(tag::PageSize);
    const SDKChoiceBaseC sizes = pageSize.GetChoice();
    const SDKAsciiChoiceItemC* size = sizes.FindAsciiItem(pageSize.GetAscii());
    // A size that isn't in the list has no measures, and the result is empty.
    if (!size) return {};
    const PageDimensions upright{UnpackRatio(size->value), UnpackRatio(size->flag)};
    // Orientations 2 and 4 lie on their side: 8.5 x 11 becomes 11 x 8.5. The delivered page goes
    // by the data's orientation, the sheet in the scanner by the scan's.
    const bool lies =
        driver.GetTagLong(delivered ? tag::DataOrientation : tag::ScanOrientation, 0, 1) % 2 == 0;
    return lies ? PageDimensions{upright.length, upright.width} : upright;
}

ScannedPlace GetScannedPlace(SettingOwner& driver) {
    const TagLong left = driver.GetTagLong(tag::XPosition), top = driver.GetTagLong(tag::YPosition);
    const TagLong width = driver.GetTagLong(tag::ImageWidth), length = driver.GetTagLong(tag::ImageLength);
    const PageDimensions page = GetPageDimensions(driver, true);
    const TagLong pageWidth = (page.width * driver.GetTag(tag::XResolution).GetRat()).Whole(),
                  pageLength = (page.length * driver.GetTag(tag::YResolution).GetRat()).Whole();
    // What is left on the far sides. A page of 2550 x 3300 dots with an area of 1000 x 2000 at
    // 300, 600 leaves 1250 on the right and 700 at the bottom.
    const TagLong right = pageWidth - left - width, bottom = pageLength - top - length;
    // The numbers of FeedOrientation, where 1, top edge first, is the default case.
    enum FirstEdge { Left = 2, Bottom, Right };
    switch (GetSideOrientation(driver)) {
        // With the left edge in front, the bottom edge comes to lie on the left. The area from the
        // example above then begins at 700, 300 and measures 2000 x 1000.
        case Left: return {bottom, left, length, width};
        case Bottom: return {right, bottom, width, length};
        case Right: return {top, right, length, width};
        default: return {left, top, width, length};
    }
}

// The table is static because the span only points to it. The functions above find other settings
// by the names given here, so a name changed in one place only is no compile error but fails when
// it is looked up.
std::span<const Setting> standard::AreaSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.id = tag::Window, .name = "Window", .choice = Windows, .declared = HasBackSide, .readOnly = Never, .saved = false,
         .afterStore = SelectWholeWindow, .text = WindowText},
        {.id = tag::SubWindow, .name = "SubWindow", .choice = One(0), .saved = false, .text = SubWindowText},
        {.id = tag::SubWindowCount, .name = "SubWindowCount", .choice = SubWindowCounts},
        {.id = tag::WindowCountFront, .name = "WindowCountFront", .choice = FrontWindowCounts, .readOnly = Never},
        {.id = tag::WindowCountBack, .name = "WindowCountBack", .choice = BackWindowCounts, .readOnly = Never},

        {.id = tag::XResolution, .name = "XResolution", .type = TypeRational, .choice = XResolutions, .reported = false,
         .store = StoreXResolution, .afterRestore = FollowXResolution},
        {.id = tag::YResolution, .name = "YResolution", .type = TypeRational, .choice = YResolutions, .reported = false,
         .fetch = FetchYResolution, .store = StoreYResolution, .afterRestore = FollowYResolution},

        {.id = tag::ScanOrientation, .name = "ScanOrientation", .choice = ScanOrientations, .reported = false,
         .afterStore = ResetArea, .afterRestore = ResetArea,
         .texts = {{1, "Portrait"}, {2, "Landscape"}, {3, "180-Degrees"}, {4, "270-Degrees"}}},
        {.id = tag::DataOrientation, .name = "DataOrientation", .choice = DataOrientations, .reported = false,
         .fetch = FetchDataOrientation, .store = StoreDataOrientation, .afterStore = ResetArea,
         .afterRestore = ResetArea,
         .texts = {{1, "Portrait"}, {2, "Landscape"}, {3, "180-Degrees"}, {4, "270-Degrees"}}},
        {.name = "PageOrientation", .choice = PageOrientations, .fetch = FetchPageOrientation,
         .store = StorePageOrientation, .viewOf = {"DataOrientation"}, .texts = {{1, "Portrait"}, {2, "Landscape"}}},
        {.name = "FeedOrientation", .choice = FeedOrientations, .fallback = 1, .fetch = FetchFeedOrientation,
         .store = StoreFeedOrientation, .viewOf = {"ScanOrientation"},
         .texts = {{1, "Top edge first"}, {2, "Left edge first"}, {3, "Bottom edge first"}, {4, "Right edge first"}}},
        {.name = "TotalOrientation", .choice = TotalOrientations, .fetch = FetchTotalOrientation,
         .store = StoreTotalOrientation, .viewOf = {"DataOrientation", "ScanOrientation"}},

        {.id = tag::Units, .name = "Units", .choice = MeasureUnits, .readOnly = Never,
         .texts = {{0, "Pixels"}, {1, "Inches"}, {2, "Centimeters"}, {3, "Points"}}},
        {.name = "SnapCoords", .choice = List({0, 1}, 1), .enabled = IsOn<"Units">, .readOnly = Never, .saved = true},
        {.name = "XPositionInch", .type = TypeRational, .choice = InchesOffered<xPosition>, .saved = true,
         .reported = false, .text = MeasureText<xPosition>, .setText = SetMeasureText<xPosition>},
        {.name = "YPositionInch", .type = TypeRational, .choice = InchesOffered<yPosition>, .saved = true,
         .reported = false, .text = MeasureText<yPosition>, .setText = SetMeasureText<yPosition>},
        {.name = "ImageWidthInch", .type = TypeRational, .choice = InchesOffered<width>, .saved = true,
         .reported = false, .text = MeasureText<width>, .setText = SetMeasureText<width>},
        {.name = "ImageLengthInch", .type = TypeRational, .choice = InchesOffered<length>, .saved = true,
         .reported = false, .text = MeasureText<length>, .setText = SetMeasureText<length>},
        {.id = tag::XPosition, .name = "XPosition", .choice = DotsOffered<xPosition>, .saved = false, .reported = false,
         .fetch = FetchDots<xPosition>, .store = StoreDots<xPosition>, .viewOf = {"XPositionInch"}},
        {.id = tag::YPosition, .name = "YPosition", .choice = DotsOffered<yPosition>, .saved = false, .reported = false,
         .fetch = FetchDots<yPosition>, .store = StoreDots<yPosition>, .viewOf = {"YPositionInch"}},
        {.id = tag::ImageWidth, .name = "ImageWidth", .choice = DotsOffered<width>, .saved = false, .reported = false,
         .fetch = FetchDots<width>, .store = StoreDots<width>, .viewOf = {"ImageWidthInch"}},
        {.id = tag::ImageLength, .name = "ImageLength", .choice = DotsOffered<length>, .saved = false, .reported = false,
         .fetch = FetchDots<length>, .store = StoreDots<length>, .viewOf = {"ImageLengthInch"}},

        {.id = tag::PageSize, .name = "PageSize", .type = TypeAscii, .choice = PageSizes, .reported = false,
         .afterStore = ResetArea, .afterRestore = ResetArea},
        {.id = tag::DefaultPageSize, .name = "DefaultPageSize", .isOfConnection = true, .type = TypeAscii, .choice = DefaultPageSizes,
         .saved = false, .afterStore = KeepDefaultPageSize},
        {.id = tag::PlatenLength, .name = "PlatenLength", .choice = PlatenLengths, .declared = HasPlaten, .saved = false},

        {.name = "PreviewSpeed", .choice = List({0, 1}, 1), .saved = true, .texts = {{0, "Normal"}, {anyOther, "Fast"}}},
        {.id = tag::PreviewResolution, .name = "PreviewResolution", .type = TypeRational, .choice = PreviewResolutions,
         .saved = false},
        {.id = tag::PreviewMode, .name = "PreviewMode", .choice = PreviewModes},
    };
    // clang-format on
    return settings;
}

std::span<const Setting> AreaOfEachPart() {
    // Static like the table, as a copy of an initializer_list doesn't copy its elements. The
    // settings in dots have the same keys as those in inches, because each is a view of the inches
    // of the same window and part.
    static constexpr std::initializer_list<const char*> parts = {"Window", "SubWindow"};
    static const Setting settings[] = {
        {.name = "XPositionInch", .keys = parts},  {.name = "YPositionInch", .keys = parts},
        {.name = "ImageWidthInch", .keys = parts}, {.name = "ImageLengthInch", .keys = parts},
        {.name = "XPosition", .keys = parts},      {.name = "YPosition", .keys = parts},
        {.name = "ImageWidth", .keys = parts},     {.name = "ImageLength", .keys = parts},
    };
    return settings;
}
