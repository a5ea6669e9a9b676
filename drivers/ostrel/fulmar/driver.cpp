// What the runtime and the dialogs find by name.
#include "drivers/ostrel/fulmar/driver.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<FulmarDriverC>();
}

ExportTable ModuleExports() {
    return {KitExports(), OstrelDialogs()};
}
