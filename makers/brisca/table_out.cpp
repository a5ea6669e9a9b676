/*
 * Refuses an image that isn't grey, then has BinariseText fill `output` in black and white, with a
 * fixed reach and the caller's brightness.
 */
#include "makers/brisca/library.h"
#include "makers/brisca/text_binarisation.h"
#include "platform/system/module.h"

DWORD Table_Bina_Ex(const BriscaImage* image, BYTE* output, int brightness) {
    return Tried([&] {
        if (!IsGrey(image) || !output) return false;
        constexpr int reach = 10;  // thin strokes count more than areas
        BinariseText(*image, output, reach, brightness);
        return true;
    });
}

ExportTable ModuleExports() {
    return {{"Table_Bina_Ex", Table_Bina_Ex}};
}
