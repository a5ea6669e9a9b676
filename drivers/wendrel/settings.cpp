/*
 * Builds the pool of settings from four lists by subject, then adds the filter and barcode
 * settings, which differ only in name and share a rule per group. The pool is put together at the
 * first call, and later calls return a view of the same vector. The rules at the end decide from
 * what Can reports whether the added settings are enabled.
 */
#include "drivers/wendrel/settings.h"

namespace {

// What the computer does with pages.
// clang-format off
constexpr const char* ofFilters[] = {"FilterEnabled", "AnyFilterEnabled"};
constexpr const char* filterDialogs[] = {"FilterConfigureDlg", "AnyFilterConfigureDlg"};
constexpr const char* ofCodes[] = {
    "BarcodeOSKA", "BarType", "Barcode25", "Barcode39", "Barcode128", "BarcodeCodabar", "BarcodeUpcA", "BarcodeEan8",
    "Barcode93", "BarcodeUpcE", "BarcodeEan13", "BarcodeAddon2", "BarcodeAddon5", "BarAutoReadFront", "BarAutoReadBack",
    "BarcodeEnabled", "BarcodeParameters", "BarcodeConfigureDlg", "PatchcodeEnabled", "PatchcodeParameters",
};
// clang-format on

}  // namespace

std::span<const Setting> WendrelSettings() {
    // Static, because the returned span owns nothing and needs the vector to outlive the call.
    static const std::vector<Setting> settings = [] {
        std::vector<Setting> all;
        for (const auto part : {FeedingSettings(), PlaceSettings(), ToneSettings(), ImprinterSettings()})
            all.insert(all.end(), part.begin(), part.end());
        for (const char* name : ofFilters)
            all.push_back({.name = name, .enabled = wendrel::rules::HasImageFilters});
        // The dialogs need StandardEnabled to agree as well, not just the filters.
        for (const char* name : filterDialogs)
            all.push_back({.name = name, .enabled = All<wendrel::rules::HasImageFilters, StandardEnabled>});
        for (const char* name : ofCodes)
            all.push_back({.name = name, .enabled = wendrel::rules::HasBarcodeEngine});
        return all;
    }();
    return settings;
}

namespace wendrel::rules {

bool HasImageFilters(SDKTagBaseC& tag) {
    return Can(tag).filters != 0;
}

// Filters alone are enough: barcodes 0 with filters 1 gives true.
bool HasBarcodeEngine(SDKTagBaseC& tag) {
    return Can(tag).barcodes != 0 || Can(tag).filters != 0;
}

}  // namespace wendrel::rules
