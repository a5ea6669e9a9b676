// What the runtime and the dialogs find by name.
#include "drivers/ostrel/godwit/driver.h"

#include "drivers/ostrel/calibration.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<GodwitDriverC>();
}

ExportTable ModuleExports() {
    return {KitExports(), OstrelDialogs(), CalibrationDialogs(), GodwitDialogs()};
}
