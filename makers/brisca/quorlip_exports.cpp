/*
 * Lists the functions of the library under the names by which programs look them up; each name
 * stands for the function of the same name.
 */
#include "makers/brisca/quorlip.h"
#include "platform/system/module.h"

ExportTable ModuleExports() {
    return {
        {"IpGetLastError", IpGetLastError}, {"Hist2Brightness", Hist2Brightness},
        {"GetGammaData", GetGammaData},     {"GammaFuncEx", GammaFuncEx},
        {"MedianFunc", MedianFunc},         {"DetectWidth", DetectWidth},
        {"BinalizeRectEx", BinalizeRectEx}, {"BrightnessToSlicelevel", BrightnessToSlicelevel},
        {"BinFilter", BinFilter},           {"IsBlankPageEx2", IsBlankPageEx2},
    };
}
