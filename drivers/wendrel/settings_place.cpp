// Where on the page. Each side has its own area, and so has each part of it.
#include "drivers/wendrel/settings.h"

using namespace choice;

namespace {

template <SettingName name>
SDKChoiceBaseC ValueOf(SDKTagBaseC& tag) {
    return One(tag.Other(name).GetLong());
}

// The area is that of the sheet, whichever picture of a side is looked at.
SDKRatC FetchChosen(SDKTagBaseC& tag, int element) {
    const KeyValue side(tag.Other("Window"), tag.Other("Window").GetLong() < 0 ? -1 : 1);
    return tag.GetCellRat(element);
}
// Where all of the page is scanned, it has to wait.
bool IsAreaIdle(SDKTagBaseC& tag) {
    return !IsUnrestricted(tag) && !IsOn<"SubWindow">(tag) && DriverOf<WendrelDriverC>(tag).DeliversWholePage();
}
SDKRatC FetchPosition(SDKTagBaseC& tag, int element) {
    return IsAreaIdle(tag) ? SDKRatC(0) : FetchChosen(tag, element);
}
template <SDKRatC PageDimensions::*extent>
SDKRatC FetchExtent(SDKTagBaseC& tag, int element) {
    return IsAreaIdle(tag) ? GetPageDimensions(tag.GetDriver(), true).*extent : FetchChosen(tag, element);
}

}  // namespace

std::span<const Setting> PlaceSettings() {
    static const Setting settings[] = {
        {.name = "XPositionInch", .fetch = FetchPosition},
        {.name = "YPositionInch", .fetch = FetchPosition},
        {.name = "ImageWidthInch", .fetch = FetchExtent<&PageDimensions::width>},
        {.name = "ImageLengthInch", .fetch = FetchExtent<&PageDimensions::length>},
        {.name = "XPositionDriver", .choice = ValueOf<"XPosition">, .saved = false},
        {.name = "YPositionDriver", .choice = ValueOf<"YPosition">, .saved = false},
        {.name = "ImageWidthDriver", .choice = ValueOf<"ImageWidth">, .saved = false},
        {.name = "ImageLengthDriver", .choice = ValueOf<"ImageLength">, .saved = false},
    };
    return settings;
}
