/*
 * Carries the settings of one picture over to another by walking through all tags of the driver.
 * ReadOf and WriteOf select a window, then Read and Write move the tag's cells as a StoredValue,
 * which holds whole numbers, rationals or a text. Copying writes straight from one window to the
 * other, while swapping keeps one value aside.
 */
#include "drivers/ostrel/pictures.h"

#include <variant>

namespace {

using StoredValue = std::variant<std::vector<TagLong>, std::vector<SDKRatC>, std::string>;

StoredValue Read(SDKTagBaseC& tag) {
    if (tag.GetType() == TypeAscii) return tag.GetCellAscii();
    const int count = tag.GetCount();
    std::vector<TagLong> numbers;
    std::vector<SDKRatC> rationals;
    for (int element = 0; element < count; ++element) {
        if (tag.GetType() == TypeRational)
            rationals.push_back(tag.GetCellRat(element));
        else
            numbers.push_back(tag.GetCellLong(element));
    }
    if (tag.GetType() == TypeRational) return rationals;
    return numbers;
}

void Write(SDKTagBaseC& tag, const StoredValue& value) {
    if (const auto* text = std::get_if<std::string>(&value)) return tag.SetCellAscii(*text);
    const auto write = [&](const auto& elements, auto store) {
        // The count comes first, so that a list that was longer before loses its old tail. An
        // empty list leaves a count of 0.
        tag.SetCount(static_cast<int>(elements.size()));
        for (std::size_t i = 0; i < elements.size(); ++i) store(static_cast<int>(i), elements[i]);
    };
    if (const auto* numbers = std::get_if<std::vector<TagLong>>(&value))
        write(*numbers, [&](int element, TagLong number) { tag.SetCellLong(element, number); });
    if (const auto* rationals = std::get_if<std::vector<SDKRatC>>(&value))
        write(*rationals, [&](int element, SDKRatC number) { tag.SetCellRat(element, number); });
}

StoredValue ReadOf(SDKTagBaseC& tag, int window) {
    // The object has to live until the value is read, since it is what holds "Window" at the
    // wanted picture.
    const KeyValue selected(tag.Other("Window"), window);
    return Read(tag);
}
void WriteOf(SDKTagBaseC& tag, int window, const StoredValue& value) {
    const KeyValue selected(tag.Other("Window"), window);
    Write(tag, value);
}

// Settings of a side count as well, so a copy from front to back takes them along. Between windows
// 1 and 2 they are written back to the same side.
bool IsOfPicture(const SDKTagBaseC& tag) {
    return tag.IsKeyedBy("Window") || tag.IsKeyedBy("SideIndex");
}

}  // namespace

void CopyPictureSettings(SettingOwner& driver, int from, int to) {
    for (SDKTagBaseC& tag : driver.Tags())
        if (IsOfPicture(tag)) WriteOf(tag, to, ReadOf(tag, from));
}

void SwapPictureSettings(SettingOwner& driver, int first, int second) {
    for (SDKTagBaseC& tag : driver.Tags()) {
        // Settings that are keyed by "SideIndex" alone stay with their side.
        if (!tag.IsKeyedBy("Window")) continue;
        // Taken before the first write: with 5 and 7, both pictures would end up with 7 otherwise.
        const StoredValue ofFirst = ReadOf(tag, first);
        WriteOf(tag, first, ReadOf(tag, second));
        WriteOf(tag, second, ofFirst);
    }
}
