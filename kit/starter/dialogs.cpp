// What the runtime and the dialogs find by name. What a button or a dialog does beyond showing settings stands here, each
// function with its row below. One that talks to the scanner calls a public function of the driver:
//
//     static LRESULT CleanRollers(SDKDriverBaseC* driver, LPARAM) {
//         static_cast<StarterDriverC*>(driver)->CleanRollers();  // device_.SendCmd(...), in scan.cpp
//         return 0;
//     }
//     ... return {KitExports(), {"CleanRollers", CleanRollers}};
//
// Its control stands in a dialog of one's own: kit/dialogs/setup_dialog.rc shows it.
#include "kit/entry.h"
#include "kit/starter/driver.h"

ExportTable ModuleExports() {
    return KitExports();
}
