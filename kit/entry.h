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
#include "kit/dialogs/control_states.h"
#include "kit/driver/driver.h"
#include "kit/preview/preview_update.h"
#include "platform/system/module.h"

// Opens, addresses and closes a driver. `block` is null for the message that opens it.
ResultWord QelMain(void* block, UINT message, WPARAM param1, LPARAM param2);

// What is wrong in the driver's table of settings (settings/table_faults.h), for check_driver.
void SDKFindFaultsFunc(SDKDriverBaseC& driver, std::vector<std::string>& faults);
// What the settings in its dialogs can offer (dialogs/choice_texts.h), for check_driver.
void SDKListChoicesFunc(SDKDriverBaseC& driver, std::vector<std::string>& texts);
// Its dialogs in use (dialogs/control_states.h), for check_driver.
void SDKListControlsFunc(SDKDriverBaseC& driver, std::vector<ControlState>& controls);
void SDKFindControlFaultsFunc(SDKDriverBaseC& driver, std::vector<std::string>& faults);
void SDKListSettingsFunc(SDKDriverBaseC& driver, std::map<std::string, std::string>& settings, bool onlyKept);

#define KIT_EXPORTS                                                                   \
    {"QelMain", 1, ExportedFunction(&QelMain)}, DIALOG_EXPORTS,                       \
        {"SDKFindFaultsFunc", 0, ExportedFunction(&SDKFindFaultsFunc)},               \
        {"SDKListChoicesFunc", 0, ExportedFunction(&SDKListChoicesFunc)},             \
        {"SDKListControlsFunc", 0, ExportedFunction(&SDKListControlsFunc)},           \
        {"SDKFindControlFaultsFunc", 0, ExportedFunction(&SDKFindControlFaultsFunc)}, \
        {"SDKListSettingsFunc", 0, ExportedFunction(&SDKListSettingsFunc)}, {         \
        "SDKUpdatePreviewFunc", 0, ExportedFunction(&SDKUpdatePreviewFunc)            \
    }
