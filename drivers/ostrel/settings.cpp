#include "drivers/ostrel/settings.h"

std::span<const Setting> OstrelSettings() {
    static const std::vector<Setting> settings = [] {
        std::vector<Setting> all;
        for (const auto part : {CameraSettings()}) all.insert(all.end(), part.begin(), part.end());
        return all;
    }();
    return settings;
}

std::vector<Setting> WithOstrel(std::span<const Setting> rows) {
    std::vector<Setting> settings = CompletedFrom(rows, OstrelSettings());
    for (Setting& row : settings) {
        row = WithStandard(row);
        if (!row.readOnly) row.readOnly = Never;
    }
    return settings;
}
