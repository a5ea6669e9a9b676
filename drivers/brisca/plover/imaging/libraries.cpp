#include "drivers/brisca/maker_files.h"
#include "drivers/brisca/plover/imaging/page_work.h"

using brisca::NeedMakerLibrary;

MakerLibraries::MakerLibraries(const PageWork& front, const PageWork& back)
    : quorlip(NeedMakerLibrary(
          "quorlip.dll",
          {"IpGetLastError", "Hist2Brightness", "GetGammaData", "GammaFuncEx", "MedianFunc", "DetectWidth",
           "BrightnessToSlicelevel", "BinalizeRectEx", "BinFilter", "IsBlankPageEx2"})) {
    if (front.straightens || back.straightens) slant = NeedMakerLibrary("rmslant.dll", {"rm_slant"});
    if (front.blackAndWhite == PageWork::Text) text = NeedMakerLibrary("TableOut_Ex.dll", {"Table_Bina_Ex"});
    if (front.blackAndWhite == PageWork::TextOnPattern)
        text = NeedMakerLibrary("glmlib32.dll", {"GLMKBinarize32"});
    if (front.recognisesDirection || back.recognisesDirection)
        direction = NeedMakerLibrary("rdd20.dll", {"OcrRecognizeDirection"});
    if (front.text || back.text)
        reading = NeedMakerLibrary("OCRmodule.dll",
                                   {"SetOcrFunc", "GetOcrInfo", "GetOcrResult", "Ocr_Free", "GetOCRErr"});
}
