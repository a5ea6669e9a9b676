#include "drivers/ostrel/settings.h"

std::span<const Setting> OstrelSettings() {
    static const std::vector<Setting> settings = [] {
        std::vector<Setting> all;
        for (const auto part :
             {CameraSettings(), PageSettings(), PictureSettings(), FeedingSettings(), ImprinterSettings()})
            all.insert(all.end(), part.begin(), part.end());
        return all;
    }();
    return settings;
}

std::vector<Setting> WithOstrel(std::span<const char* const> inOrder,
                                std::initializer_list<std::span<const Setting>> own) {
    std::vector<Setting> settings;
    for (const char* name : inOrder) settings.push_back({.name = name});
    for (const auto rows : own) settings = CompletedFrom(settings, rows);
    settings = CompletedFrom(settings, OstrelSettings());
    for (Setting& row : settings) {
        row = WithStandard(row);
        if (!row.readOnly) row.readOnly = Never;
    }
    return settings;
}
