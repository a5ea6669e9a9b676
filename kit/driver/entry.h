// What the runtime calls in every driver, and the kit's few services beside the driver object.
//
//     // drivers/kestrel/kestrel.cpp
//     const ModuleExport moduleExports[] = {
//         KIT_EXPORTS,
//         {"_SETDIALOG_start@8", 0, ExportedFunction(&SetDialogStart)},
//     };
//     const std::size_t moduleExportCount = std::size(moduleExports);
#pragma once

#include "kit/dialogs/button_functions.h"
#include "kit/driver/driver.h"
#include "platform/system/module.h"

// Opens, addresses and closes a driver. `block` is null for the message that opens it.
ResultWord QelMain(void* block, UINT message, WPARAM param1, LPARAM param2);

const char* SDKKitVersion();

// The text of an error with its number: "No page was found in the feeder. (-4401)". `driver` may be null.
std::string SDKFormatErrorText(const SDKDriverBaseC* driver, ResultWord code);
// Tells the user of an error; codes that aren't negative pass silently. Returns the error's number.
int SDKShowError(const SDKDriverBaseC* driver, ResultWord code);

// The button "Network..." of a driver's dialogs.
LRESULT SDKNetworkDialogFunc(SDKDriverBaseC* driver, LPARAM window);

// Shows the preview as the settings would make it now, for buttons and for who scans previews.
LRESULT SDKUpdatePreviewFunc(SDKDriverBaseC* driver, LPARAM window);

// Opens any dialog of the driver by its name, or a page of a property sheet: for whoever wants to look at them.
LRESULT SDKShowDialogFunc(SDKDriverBaseC* driver, LPARAM name);
// What is wrong in the driver's table of settings (settings/table_faults.h), for check_driver.
void SDKFindFaultsFunc(SDKDriverBaseC& driver, std::vector<std::string>& faults);

#define KIT_EXPORTS                                                           \
    {"QelMain", 1, ExportedFunction(&QelMain)}, DIALOG_EXPORTS,               \
        {"SDKUpdatePreviewFunc", 0, ExportedFunction(&SDKUpdatePreviewFunc)}, \
        {"SDKShowDialogFunc", 0, ExportedFunction(&SDKShowDialogFunc)},       \
        {"SDKFindFaultsFunc", 0, ExportedFunction(&SDKFindFaultsFunc)}, {     \
        "_SDKNetworkDialogFunc@8", 0, ExportedFunction(&SDKNetworkDialogFunc) \
    }
