// Where on the page. Each side has its own area, and so has each part of it.
#include "drivers/wendrel/settings.h"

using namespace choice;

template <SettingName name>
static SDKChoiceBaseC ValueOf(SDKTagBaseC& tag) {
    return One(tag.Other(name).GetLong());
}

std::span<const Setting> PlaceSettings() {
    static const Setting settings[] = {
        {.name = "XPositionDriver", .choice = ValueOf<"XPosition">, .saved = false},
        {.name = "YPositionDriver", .choice = ValueOf<"YPosition">, .saved = false},
        {.name = "ImageWidthDriver", .choice = ValueOf<"ImageWidth">, .saved = false},
        {.name = "ImageLengthDriver", .choice = ValueOf<"ImageLength">, .saved = false},
    };
    return settings;
}
