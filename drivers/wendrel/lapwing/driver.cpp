#include "drivers/wendrel/lapwing/driver.h"

#include "drivers/wendrel/dialogs.h"
#include "kit/entry.h"
#include "kit/processing/filter_driver.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    static constexpr std::string_view names[] = {"MWF 3577",      "MWF 3599",     "MWF 3577 USB",
                                                 "MWF 3577 SCSI", "MWF 3599 USB", "MWF 3599 SCSI"};
    static constexpr ScannerModel scanners[] = {{"MWF 3577", SideOrder::LinesInTurn},
                                                {"MWF 3599", SideOrder::BlocksInTurn}};
    static const auto sense =
        OwnRowsFirst<WendrelDeviceC>({{2, 0x04, {0x80, 0x85}, error::CoverOpen}}, WendrelSense());
    static const FamilyTables tables{
        .capabilities = LapwingModels,
        .settings = LapwingSettings(),
        // Two drivers share these names. Each has the scanner that calls itself as its model does.
        .device = {.names = names,
                   .sense = sense,
                   .ownErrors = OwnTransportErrors::NotOverNetwork,
                   .stillImage = {.record = StiRecord::Plain, .asksForModel = true}},
        .scanners = scanners,
        .probedLength = 17,
        .errorWithoutScanner = error::NoConfiguration,
    };
    ChooseNewerFilterDriver();
    return std::make_unique<WendrelDriverC>(tables);
}

// The light that the user has chosen isn't a setting of one dialog alone.
static LRESULT DefaultExtended(SDKDriverBaseC* driver, LPARAM dialog) {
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
