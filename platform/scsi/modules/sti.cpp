/*
 * Lets programs that load this module find StiCreateInstanceW by name.
 */
#include "platform/scsi/sti.h"

#include "platform/system/module.h"

ExportTable ModuleExports() {
    return {{"StiCreateInstanceW", StiCreateInstanceW}};
}
