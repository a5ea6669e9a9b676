// What the runtime and the dialogs find by name in every driver. Only drivers include this.
//
//     // drivers/quail/dialogs.cpp
//     ExportTable ModuleExports() {
//         return {KitExports(), {"SETDIALOG_start", SetupStart}};
//     }
#pragma once

#include "kit/dialogs/button_functions.h"
#include "kit/driver/driver.h"
#include "platform/system/module.h"

ExportTable KitExports();

// Opens, addresses and closes a driver. `block` is null for the message that opens it.
ResultWord QelMain(void* block, UINT message, WPARAM param1, LPARAM param2);
