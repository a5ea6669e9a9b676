// A driver that is nothing but settings, with a scanner for pages of 8.5 by 14 inches.
#pragma once

#include "kit/device/device.h"
#include "kit/settings/standard_settings.h"

// Rows under test are passed in, while the capabilities are fixed here, so tests see the same
// scanner whatever settings they bring.
class TestOwner : public SettingOwner {
  public:
    explicit TestOwner(std::span<const Setting> rows) {
        // Filled in before the rows are added, because Init and ResetTags run the settings and
        // anything they look up in the capabilities has to be there by then.
        Capabilities& can = State().capabilities;
        can.feederWord = feeder::Feeder | feeder::Duplex;
        can.samples = {1, 3};
        can.greyDepths = {1, 4, 8};
        can.colourDepths = {8};
        can.modes = {257, 260, 264, 776};
        can.modeMask = 1u << 0 | 1u << 3 | 1u << 7 | 1u << 23;
        can.compressions = {{{1, 4}, {1, 6}, {1, 6}}};
        can.photometric = {0, 1, 2};
        can.group4 = can.jpeg = can.greyJpeg = true;
        // The three entries are alike: 50 to 600 in steps of 1, preferably 200, with the vertical
        // resolution following the horizontal one.
        for (int type = 0; type < 3; ++type) {
            can.xResolutions[type] = {.kind = Resolutions::Range,
                                      .minimum = 50,
                                      .maximum = 600,
                                      .step = 1,
                                      .preferred = 200,
                                      .items = {}};
            can.yResolutions[type] = {.kind = Resolutions::SameAsX, .items = {}};
        }
        // Sizes are fractions of an inch: 17/2 is 8.5, so Legal is 8.5 by 14.
        can.pageSizes = {{"Letter", {17, 2}, {11, 1}}, {"Legal", {17, 2}, {14, 1}}};
        // Copies the first entry, Letter, so the list has to be filled before.
        can.defaultPageSize = can.pageSizes.front();
        can.brightnessAdjustable = {true, true, true};
        can.brightnessAutoLimit = 1;
        AddTags(rows);
        // All settings are initialised before any is reset, so a reset can rely on the others.
        for (SDKTagBaseC& tag : Tags()) tag.Init();
        ResetTags(0);
        RefreshTagIds();
    }

    SDKTagBaseC& operator[](std::string_view name) { return GetTagByName(name); }

    Extent<SDKRatC> GetAreaMaximum(Axis axis) override {
        const PageDimensions page = GetPageDimensions(*this, true);
        // At least one inch, at most the page in that direction.
        return {.minimum = 1, .maximum = axis == Horizontal ? page.width : page.length};
    }
    Extent<int> GetAxisLimits(Axis axis) override {
        // Inches times dots per inch gives dots: at 200 dpi, a page 8.5 inches wide has limits of
        // 200 and 1700. The resolution is read on each call, so the limits follow a change of it.
        const SDKRatC resolution = (*this)[axis == Horizontal ? "XResolution" : "YResolution"].GetRat();
        const auto area = GetAreaMaximum(axis);
        return {static_cast<int>((area.minimum * resolution).Whole()),
                static_cast<int>((area.maximum * resolution).Whole()), 1};
    }
    bool CanRotate() override { return true; }
    // The page sizes stay those set in the constructor.
    void ReloadPageSizes() override {}
    CapabilityTable GetCapabilityTable() const override { return {}; }
    SDKDevC& Device() override { return device_; }
    void SetYieldProcedure(TagLong) override {}
    void StopScanAhead() override {}
    int GetPagesAhead() override { return 0; }

  private:
    SDKDevC device_;
};
