#include "drivers/wendrel/settings.h"

std::span<const Setting> WendrelSettings() {
    static const std::vector<Setting> settings = [] {
        std::vector<Setting> all;
        for (const auto part : {FeedingSettings(), PlaceSettings(), ToneSettings(), ImprinterSettings()})
            all.insert(all.end(), part.begin(), part.end());
        return all;
    }();
    return settings;
}

namespace wendrel::rules {

bool HasImageFilters(SDKTagBaseC& tag) {
    return Can(tag).filters != 0;
}

bool HasBarcodeEngine(SDKTagBaseC& tag) {
    return Can(tag).barcodes != 0 || Can(tag).filters != 0;
}

bool HasDeskew(SDKTagBaseC& tag) {
    return Can(tag).filters != 0;
}

}  // namespace wendrel::rules
