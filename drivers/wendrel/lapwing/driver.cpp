/*
 * Sets up the family's driver for these scanners. CreateDriver hands WendrelDriverC the tables
 * with their capabilities, settings, models and sense rows, and ModuleExports adds a dialog
 * function to the exports of the kit and the family.
 */
#include "drivers/wendrel/lapwing/driver.h"

#include "drivers/wendrel/dialogs.h"
#include "kit/entry.h"
#include "kit/processing/filter_driver.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    static const auto sense =
        OwnRowsFirst<WendrelDeviceC>({{2, 0x04, {0x80, 0x85}, error::CoverOpen}}, WendrelSense());
    // Static, so the tables outlive the call and are shared by all drivers that it creates.
    static const FamilyTables tables{
        .capabilities = LapwingCapabilities,
        .settings = LapwingSettings(),
        .device = {.models = LapwingModels(),
                   .sense = sense,
                   .ownErrors = OwnTransportErrors::NotOverNetwork,
                   .stillImage = {.record = StiRecord::Plain, .asksForModel = true}},
        .probedLength = 17,
        .errorWithoutScanner = error::NoConfiguration,
    };
    ChooseNewerFilterDriver();
    return std::make_unique<WendrelDriverC>(tables);
}

// The light that the user has chosen isn't a setting of one dialog alone.
static LRESULT DefaultExtended(SDKDriverBaseC* driver, LPARAM dialog) {
    // 2 is also the fallback of ImgEmphasis in LapwingSettings; the two should stay equal.
    driver->GetTagByName("ImgEmphasis").SetLong(0, 2);
    driver->GetTagByName("MyLightSourceF").SetLong(0, 0);
    driver->GetTagByName("MyLightSourceB").SetLong(0, 0);
    return SDKDefaultChildrenFunc(driver, dialog);
}

ExportTable ModuleExports() {
    return {
        KitExports(),
        WendrelDialogs(),
        {"Default_MoreDialogExFunc", DefaultExtended},
    };
}
