/*
 * Lets the user edit named sets of up to three colours that drop out. In the dialog a colour is an
 * index into a list of names; EditList hands the indexes back, and they become hues in degrees.
 */
#include "makers/comm_ui/drop_outs.h"

#include <algorithm>
#include <iterator>

#include "makers/comm_ui/edit_list.h"
#include "platform/system/module.h"

namespace {

constexpr const char* colours[] = {"None",      "Red",  "Orange", "Yellow", "Green",
                                   "Turquoise", "Blue", "Purple", "Pink"};
// Goes with the names above, index by index: 5 is turquoise, 180 degrees.
constexpr LONG hues[] = {-1, 0, 28, 55, 120, 180, 220, 275, 325};
enum { NoColour = 0, Red = 1, Blue = 6 };

}  // namespace

int MCDEditConditions(HWND owner, const char* file, MCDConditions* conditions, LONG* chosen) {
    const auto colour = [](const char* label, int preferred) {
        // The largest value is the last index, 8, so that no choice leads beyond `hues`.
        return Field{label, 0, 0, static_cast<int>(std::size(colours)) - 1, preferred, colours};
    };
    const NamedList list{.caption = "Colors That Drop Out",
                         .section = "DropOutConditions",
                         .most = std::size(conditions->items),
                         .fields = {colour("&First color:", Red),
                                    colour("Se&cond color:", Blue),
                                    colour("&Third color:", NoColour),
                                    {"T&olerance:", 0, 5, 60, 25}}};
    return EditList(owner, file, list, conditions, chosen,
                    [](const std::vector<int>& values, MCDCondition& condition) {
                        // Values come in the order of the fields: three colours, then the
                        // tolerance.
                        std::transform(values.begin(), values.begin() + 3, condition.hues,
                                       [](int value) { return hues[value]; });
                        condition.tolerance = values[3];
                    });
}

ExportTable ModuleExports() {
    return {{"MCDEditConditions", MCDEditConditions}};
}
