/*
 * Assembles the family's settings and merges them into the table of a single driver. WithOstrel
 * has InOrder pick rows from the driver's own and the family's, then fills in what they leave
 * open.
 */
#include "drivers/ostrel/settings.h"

std::span<const Setting> OstrelSettings() {
    // Built at the first call and kept, so the span that callers get stays valid.
    static const std::vector<Setting> settings = [] {
        std::vector<Setting> all;
        for (const auto part :
             {CameraSettings(), PageSettings(), PictureSettings(), FeedingSettings(), ImprinterSettings()})
            all.insert(all.end(), part.begin(), part.end());
        return all;
    }();
    return settings;
}

std::vector<Setting> WithOstrel(std::span<const char* const> order,
                                std::initializer_list<std::span<const Setting>> own,
                                const std::source_location& place) {
    std::vector<Setting> settings = InOrder(order, own, OstrelSettings(), place);
    for (Setting& row : settings) {
        // Standard values go in first; the defaults below are for what is still open after that.
        row = WithStandard(row);
        if (!row.readOnly) row.readOnly = Never;
        if (row.keys.size() > 0 && !row.reported)
            row.reported = false;  // pages tell what they were made with, and change no choice by it
    }
    return settings;
}
