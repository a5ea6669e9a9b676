#include <iterator>

#include "makers/brisca/quorlip.h"
#include "platform/system/module.h"

const ModuleExport moduleExports[] = {
    {"IpGetLastError", 0, ExportedFunction(&IpGetLastError)},
    {"Hist2Brightness", 0, ExportedFunction(&Hist2Brightness)},
    {"GetGammaData", 0, ExportedFunction(&GetGammaData)},
    {"GammaFuncEx", 0, ExportedFunction(&GammaFuncEx)},
    {"MedianFunc", 0, ExportedFunction(&MedianFunc)},
    {"DetectWidth", 0, ExportedFunction(&DetectWidth)},
    {"BinalizeRectEx", 0, ExportedFunction(&BinalizeRectEx)},
    {"BrightnessToSlicelevel", 0, ExportedFunction(&BrightnessToSlicelevel)},
    {"BinFilter", 0, ExportedFunction(&BinFilter)},
    {"IsBlankPageEx2", 0, ExportedFunction(&IsBlankPageEx2)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
