/*
 * Lists the ASPI functions for programs that load this module, the first two with numbers 1 and 2.
 */
#include "platform/scsi/aspi.h"
#include "platform/system/module.h"

ExportTable ModuleExports() {
    return {
        {"GetASPI32SupportInfo", GetASPI32SupportInfo, 1},
        {"SendASPI32Command", SendASPI32Command, 2},
        {"GetASPI32Buffer", GetASPI32Buffer},
        {"FreeASPI32Buffer", FreeASPI32Buffer},
        {"TranslateASPI32Address", TranslateASPI32Address},
    };
}
