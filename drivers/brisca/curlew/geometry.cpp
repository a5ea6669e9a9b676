// Which part of the paper's path is scanned. Sheets go through its middle.
#include <algorithm>

#include "drivers/brisca/curlew/driver.h"
#include "kit/settings/standard_settings.h"

using brisca::unitsPerInch;

namespace {

constexpr int pathWidth = 12096, pathLength = 21448;  // 1/1200 inch
constexpr int narrowest = 2 * unitsPerInch;           // that the scanner delivers
constexpr int rollerMillimetres = 10;                 // of the dark roller, around a page that is looked for

int ToUnits(SDKRatC inches) {
    return static_cast<int>((inches * unitsPerInch).Whole());
}

// With the margins above and below the longest sheet, in millimetres.
int LongestScan(int margin) {
    constexpr int widest = 10;
    return pathLength + 2 * Dots(std::clamp(margin, 0, widest), unitsPerInch);
}

// Whose roller is worn, so that pages come with a part of it, tells how light it is: DetectWidthThreshold=90. The search allows
// for the usual.
int GetWornLight() {
    constexpr int usual = 32;
    const int light = ReadDriverNumber("DetectWidthThreshold", usual);
    return light > usual ? light : 0;
}

}  // namespace

// Whose paper is never larger than this has his scans sooner: AutoWidth=210 in the driver's section of setscan.ini.
void CurlewDriverC::ReadLargestPage() {
    const auto read = [](const char* key, int path) {
        const int millimetres = ReadDriverNumber(key);
        return millimetres > 0 ? std::min(Dots(millimetres, unitsPerInch), path) : path;
    };
    largestPage_ = {read("AutoWidth", pathWidth), read("AutoLength", pathLength)};
}

// How far crooked sheets reach over their place. Who puts them in well scans less: DeskewXMargin=10.
void CurlewDriverC::ReadRoomAround() {
    constexpr int most = 30;  // that the scanner allows above a sheet
    roomBeside_ = std::max(ReadDriverNumber("DeskewXMargin", 30), 0);
    roomAbove_ = std::clamp(ReadDriverNumber("DeskewYMargin", 10), 0, most);
}

bool CurlewDriverC::FindsPage() {
    return GetTagLong("DetectPageSize") || GetTagLong("Deskew");
}

int CurlewDriverC::GetResolution() {
    return std::max(static_cast<int>(GetTag(tag::XResolution).GetRat().Whole()), 1);  // 0: no scanner yet
}

// As the side that "Window" selects is fed, with its margins. It may reach over the edges of the path.
CurlewDriverC::Area CurlewDriverC::GetPageArea() {
    const int resolution = GetResolution(), unitsPerDot = unitsPerInch / resolution;
    const auto units = [&](const char* name) {
        return static_cast<int>((GetTagByName(name).GetRat() * resolution).Whole()) * unitsPerDot;
    };
    const int margin = static_cast<int>(GetTagLong("MarginLength"));
    const int around = Dots(margin, resolution) * unitsPerDot;
    const int left = units("XPositionInch") - around, top = units("YPositionInch") - around;
    const int width = units("ImageWidthInch") + 2 * around, length = units("ImageLengthInch") + 2 * around;

    const PageDimensions page = GetPageDimensions(*this, true);
    const int right = ToUnits(page.width) - left - width, bottom = ToUnits(page.length) - top - length;
    enum FirstEdge { Top = 1, Left, Bottom, Right };
    switch (GetSideOrientation(*this)) {
        case Left: return {bottom, left, length, width, margin};
        case Bottom: return {right, bottom, width, length, margin};
        case Right: return {top, right, length, width, margin};
        default: return {left, top, width, length, margin};
    }
}

// Where a page lies that is looked for: somewhere on the path, or, when its size is known, crooked at its place.
CurlewDriverC::Area CurlewDriverC::GetSearchedArea(int step) {
    auto [width, length] = largestPage_;
    int beside = rollerMillimetres, above = rollerMillimetres;
    if (!GetTagLong("DetectPageSize")) {
        const PageDimensions page = GetPageDimensions(*this, false);
        beside = habits_.scansPageAlone ? 0 : roomBeside_;
        above = habits_.scansPageAlone ? 0 : roomAbove_;
        width = std::min(width, ToUnits(page.width));
        length = std::min(length, ToUnits(page.length));
    }
    width = std::min(width + 2 * Dots(beside, unitsPerInch), pathWidth);
    length = std::min(length + 2 * Dots(above, unitsPerInch),
                      GetTagLong("DetectPageSize") ? pathLength : LongestScan(above));
    const int left = (pathWidth - width) / 2 / step * step;
    return {left, 0, (pathWidth - 2 * left) / step * step, length, above};
}

CurlewDriverC::Area CurlewDriverC::GetScannedArea() {
    const int step = unitsPerInch / GetResolution() * features_.widthStep;
    if (FindsPage()) return GetSearchedArea(step);

    Area area = GetPageArea();
    area.left += (pathWidth - ToUnits(GetPageDimensions(*this, false).width)) / 2;
    const int right = std::min(area.left + area.width, pathWidth);
    area.left = std::max(area.left, 0);
    area.width = std::max((right - area.left) / step * step, (narrowest + step - 1) / step * step);
    area.left = std::min(area.left, pathWidth - area.width);

    // The scanner counts from the margin on.
    area.margin = std::max(area.margin, 0);
    area.top = std::max(area.top + Dots(area.margin, unitsPerInch), 0);
    const int stepDown = ScansFast() ? 2 * unitsPerInch / GetResolution() : 1;  // lines come in pairs
    area.length = std::min(area.length, (LongestScan(area.margin) - area.top) / stepDown * stepDown);
    return area;
}

// What is wanted of the page once it has been found on the path.
brisca::PageCut CurlewDriverC::GetPageCut(int window) {
    const KeyValue side(GetTag(tag::Window), window);
    const auto dots = [&](int units) { return units * GetResolution() / unitsPerInch; };
    const Area area = GetPageArea();
    const int pageWidth = ToUnits(GetPageDimensions(*this, false).width);
    const int besidePage = (pathWidth - pageWidth) / 2;
    return {.toItsSize = GetTagLong("DetectPageSize") != 0,
            .straightens = GetTagLong("Deskew") != 0,
            .margin = dots(Dots(area.margin, unitsPerInch)),
            .part = {dots(area.left), dots(area.top), dots(area.width), dots(area.length)},
            .usualLeft = dots(besidePage - GetScannedArea().left),
            .usualTop = dots(Dots(GetScannedArea().margin, unitsPerInch)),
            .pageWidth = dots(pageWidth),
            .dotsPerInch = GetResolution(),
            .wornLight = GetWornLight()};
}

int CurlewDriverC::GetDeliveredDots(Axis axis) {
    const Area area =
        GetTagLong("Deskew") && !GetTagLong("DetectPageSize") ? GetPageArea() : GetScannedArea();
    const bool isAcross = (axis == Horizontal) != IsQuarterTurned(*this);
    return (isAcross ? area.width : area.length) * GetResolution() / unitsPerInch;
}

TagLong CurlewDriverC::GetMostDots(Axis axis, TagLong wanted) {
    const bool isAcross = (axis == Horizontal) != IsQuarterTurned(*this);
    const int step = isAcross ? features_.widthStep : 1;
    const int path = isAcross ? pathWidth : LongestScan(static_cast<int>(GetTagLong("MarginLength")));
    const TagLong most = path * GetResolution() / unitsPerInch;
    return std::min(wanted, most) / step * step;
}
