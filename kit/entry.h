// What the runtime and the dialogs find by name in every driver. Only drivers include this.
//
//     // drivers/ruvudaz/kestrel/driver.cpp
//     const ModuleExport moduleExports[] = {
//         KIT_EXPORTS,
//         {"_SETDIALOG_start@8", 0, ExportedFunction(&SetDialogStart)},
//     };
//     const std::size_t moduleExportCount = std::size(moduleExports);
#pragma once

#include "kit/dialogs/button_functions.h"
#include "kit/driver/driver.h"
#include "kit/driver_checks.h"
#include "kit/preview/preview_update.h"
#include "platform/system/module.h"

// Opens, addresses and closes a driver. `block` is null for the message that opens it.
ResultWord QelMain(void* block, UINT message, WPARAM param1, LPARAM param2);

#define KIT_EXPORTS                                                        \
    {"QelMain", 1, ExportedFunction(&QelMain)}, DIALOG_EXPORTS,            \
        {"SDKCheckFunc", 0, ExportedFunction(&SDKCheckFunc)}, {            \
        "SDKUpdatePreviewFunc", 0, ExportedFunction(&SDKUpdatePreviewFunc) \
    }
