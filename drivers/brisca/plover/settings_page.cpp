// The page: its size, and what is found out about it.
#include <cstdlib>

#include "drivers/brisca/plover/page_sizes.h"
#include "drivers/brisca/plover/settings.h"

using namespace choice;

namespace rules {

bool FindsSize(SDKTagBaseC& tag) {
    return IsOn<"TagAutoSize">(tag) || IsOn<"TagSpreadSize">(tag) || IsOn<"CropDetect">(tag);
}

// As the sheet is fed.
template <Axis axis>
SDKRatC FetchPageInches(SDKTagBaseC& tag, int) {
    const PageDimensions page = GetPageDimensions(tag.GetDriver(), false);
    return axis == Horizontal ? page.width : page.length;
}
template SDKRatC FetchPageInches<Horizontal>(SDKTagBaseC&, int);
template SDKRatC FetchPageInches<Vertical>(SDKTagBaseC&, int);

template <Axis axis>
TagLong FetchPageDots(SDKTagBaseC& tag, int element) {
    return (FetchPageInches<axis>(tag, element) * tag.Other("XResolution").GetRat()).Whole();
}
template TagLong FetchPageDots<Horizontal>(SDKTagBaseC&, int);
template TagLong FetchPageDots<Vertical>(SDKTagBaseC&, int);

template <Axis axis>
TagLong FetchDotsWithMargin(SDKTagBaseC& tag, int) {
    const SDKRatC page = tag.Other(axis == Horizontal ? "ImageWidthInch" : "ImageLengthInch").GetRat();
    const std::int64_t units = (page * brisca::unitsPerInch).Whole() + 2 * Driver(tag).GetMargin();
    return (tag.Other("XResolution").GetRat() * SDKRatC(units, brisca::unitsPerInch)).Whole();
}
template TagLong FetchDotsWithMargin<Horizontal>(SDKTagBaseC&, int);
template TagLong FetchDotsWithMargin<Vertical>(SDKTagBaseC&, int);

// Nobody measures cheques in points.
SDKChoiceBaseC MeasureUnits(SDKTagBaseC& tag) {
    const SDKChoiceBaseC units = StandardChoice(tag);
    return units.Without(UnitPoints).Default(units.GetDefaultRat());
}

std::string MillimetreText(SDKTagBaseC&, TagLong millimetres) {
    return Localised("%d mm", {millimetres});
}

// ---- Page sizes of the user's own

template <Axis axis>
SDKChoiceBaseC CustomPageExtents(SDKTagBaseC& tag) {
    const auto& limits = axis == Horizontal ? Can(tag).width : Can(tag).length;
    const SDKRatC now = tag.Other(axis == Horizontal ? "ImageWidthInch" : "ImageLengthInch").GetRat();
    return Range(limits.minimum, limits.maximum, 0, std::clamp<SDKRatC>(now, limits.minimum, limits.maximum));
}
template SDKChoiceBaseC CustomPageExtents<Horizontal>(SDKTagBaseC&);
template SDKChoiceBaseC CustomPageExtents<Vertical>(SDKTagBaseC&);

std::string InchText(SDKTagBaseC& tag, SDKRatC inches) {
    const int unit = static_cast<int>(tag.Other("Units").GetLong());
    if (unit != UnitDots) return SDKFormatMeasure(inches, unit);
    return std::to_string((inches * tag.Other("XResolution").GetRat()).Whole());
}

void SetInchText(SDKTagBaseC& tag, const std::string& text) {
    const int unit = static_cast<int>(tag.Other("Units").GetLong());
    tag.SetRat(0, SDKRatC::Parse(text, unit, tag.Other("XResolution").GetRat()));
}

bool CanAddPageSize(SDKTagBaseC& tag) {
    return tag.Other("PageSize").GetChoice().GetCount() < PageSizeStore::MostSizes();
}

bool CanDeletePageSize(SDKTagBaseC& tag) {
    return !IsOn<"TagAutoSize">(tag) && Driver(tag).PageSizes().IsCustom(tag.Other("PageSize").GetAscii());
}

constexpr char legal[] = "Legal - 8.5 x 14 in", legalRotated[] = "Legal (Rotated) - 14 x 8.5 in";

TagLong FetchLegal(SDKTagBaseC& tag, int) {
    const std::string name = tag.Other("PageSize").GetAscii();
    return name == legal || name == legalRotated || name == Localised(legal) ||
           name == Localised(legalRotated);
}

void StoreLegal(SDKTagBaseC& tag, int, TagLong value) {
    SDKTagBaseC& size = tag.Other("PageSize");
    value ? size.SetAscii(legal) : size.ResetAllCells();
}

constexpr int fullTurn = 4;

TagLong FetchPageTurn(SDKTagBaseC& tag, int) {
    return (fullTurn + 1 - GetFeedOrientation(tag.GetDriver())) % fullTurn + 1;
}

// Pages that are turned by a quarter are delivered lying.
void StorePageTurn(SDKTagBaseC& tag, int, TagLong value) {
    enum Turn : TagLong { None = 1, Right, Half, Left };
    enum Orientation : TagLong { Upright = 1, Lying = 2, UpsideDown = 3 };
    tag.Other("DataOrientation").SetLong(0, value == Right || value == Left ? Lying : Upright);
    tag.Other("ScanOrientation").SetLong(0, value == Right || value == Half ? UpsideDown : Upright);
}

// ---- Skew: only the host can straighten pages

constexpr TagLong byImage = 2;

TagLong FetchDeskewKind(SDKTagBaseC& tag, int) {
    return IsOn<"Deskew">(tag) ? byImage : 0;
}

void StoreDeskewKind(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("Deskew").SetLong(0, value == byImage);
}

}  // namespace rules
