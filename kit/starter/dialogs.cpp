// What the runtime and the dialogs find by name. What a button or a dialog does beyond showing settings stands here, each
// function with its row below:
//
//     static LRESULT CleanRollers(SDKDriverBaseC* driver, LPARAM button) { ... }
//     ... return {KitExports(), {"CleanRollers", CleanRollers}};
#include "kit/entry.h"

ExportTable ModuleExports() {
    return KitExports();
}
