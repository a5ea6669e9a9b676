/*
 * Offers lists of page sizes and tone curves for editing, and computes the ink table of a curve.
 * The first two jobs describe their numbers as a NamedList and leave reading, dialog and writing
 * to EditList, which hands each item's values back in the order of the fields. The table needs no
 * list, only a curve.
 */
#include "makers/comm_ui/comm_ui.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "makers/comm_ui/edit_list.h"
#include "platform/system/module.h"

int CommUICustomSize(HWND owner, const char* file, const CommUISizeLimits* limits, CommUISizes* sizes,
                     LONG* chosen) {
    if (!limits) return Failed;
    const auto [minimumWidth, maximumWidth, minimumLength, maximumLength] = *limits;
    const auto within = [](LONG preferred, LONG least, LONG most) {
        // The preferred value must itself be allowed: 2100 becomes 2000 if that is the maximum.
        // std::clamp needs its bounds in order, even if the limits given are not.
        return std::clamp(preferred, least, std::max(least, most));
    };
    const NamedList list{
        .caption = "Custom Page Sizes",
        .section = "CustomSizes",
        .most = std::size(sizes->items),
        .fields = {
            {"&Width (mm):", 1, minimumWidth, maximumWidth, within(2100, minimumWidth, maximumWidth)},
            {"&Length (mm):", 1, minimumLength, maximumLength, within(2970, minimumLength, maximumLength)}}};
    return EditList(owner, file, list, sizes, chosen, [](const std::vector<int>& values, CommUISize& size) {
        size.width = values[0];
        size.length = values[1];
    });
}

int CommUICustomGamma(HWND owner, const char* file, BYTE kind, CommUICurves* curves, LONG* chosen) {
    // Colour curves have three numbers and grey ones only one, so each kind has a section of its
    // own.
    NamedList list{.caption = "Custom Tone Curves",
                   .section = kind == CommUIColour ? "CustomColorGamma" : "CustomGamma",
                   .most = std::size(curves->items),
                   .fields = {{"&Gamma:", 1, 1, 50, 10}}};
    if (kind == CommUIColour) {
        list.fields.push_back({"&Brightness (%):", 0, 50, 150, 100});
        list.fields.push_back({"&Contrast (%):", 0, 50, 150, 100});
    }
    return EditList(owner, file, list, curves, chosen,
                    [&](const std::vector<int>& values, CommUINamedCurve& item) {
                        // Also puts brightness and contrast back to 100, which is what grey curves
                        // keep.
                        item.curve = {.gamma = static_cast<DWORD>(values[0])};
                        if (kind != CommUIColour) return;
                        item.curve.brightness = static_cast<DWORD>(values[1]);
                        item.curve.contrast = static_cast<DWORD>(values[2]);
                    });
}

int CommUIGetGammaTable(CommUICurve curve, BYTE kind, CommUITables* tables) {
    if (!tables || curve.gamma == 0) return Failed;
    BYTE* const ink = tables->ink[0];
    for (int i = 0; i < 256; ++i) {
        // With a gamma of 22, light 100 of 255 becomes 167, so ink[155] is 88. Contrast then
        // spreads tones around the middle before brightness scales them; the clamp catches what
        // leaves 0 to 1.
        const double bent = std::pow(i / 255.0, 10.0 / curve.gamma);
        const double light = ((bent - 0.5) * curve.contrast / 100 + 0.5) * curve.brightness / 100;
        ink[255 - i] = static_cast<BYTE>(255 - std::lround(std::clamp(light, 0.0, 1.0) * 255));
    }
    // For grey the other two tables stay untouched.
    if (kind == CommUIColour)
        for (int colour : {1, 2}) std::copy_n(ink, 256, tables->ink[colour]);
    return Done;
}

ExportTable ModuleExports() {
    return {
        {"CommUICustomSize", CommUICustomSize},
        {"CommUICustomGamma", CommUICustomGamma},
        {"CommUIGetGammaTable", CommUIGetGammaTable},
    };
}
