// What the runtime and the dialogs find by name.
#include "drivers/ostrel/dunlin/dialogs.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<DunlinDriverC>();
}

ExportTable ModuleExports() {
    return {KitExports(),         OstrelDialogs(),     CalibrationDialogs(),
            CalibrationButtons(), OperatorLogDialog(), LearningDialog()};
}
