/*
 * Loads the maker's libraries that the work on both sides calls for, and names the functions each
 * must have. A library beyond quorlip.dll is loaded only if a setting needs it, so a missing one
 * doesn't disturb other scans. The steps in filters.cpp call most of these functions without
 * looking again, so a new call there needs its name here, under the same condition as the step.
 */
#include <vector>

#include "drivers/brisca/maker_files.h"
#include "drivers/brisca/page_cut.h"
#include "drivers/brisca/plover/imaging/page_work.h"

using brisca::NeedMakerLibrary;

namespace {

// Those of quorlip.dll that the work needs: it may lack others.
std::vector<const char*> QuorlipFunctions(const PageWork& front, const PageWork& back) {
    const struct {
        std::vector<const char*> names;
        bool (*isNeeded)(const PageWork& work);
    } rows[] = {
        {{"Hist2Brightness"}, [](auto& work) { return work.brightness == PageWork::automatic; }},
        {{"GetGammaData", "GammaFuncEx"}, [](auto& work) { return !work.keepsTones; }},
        {{"MedianFunc"}, [](auto& work) { return work.removesDust; }},
        {{"DetectWidth"}, [](auto& work) { return work.cuts || work.straightens; }},
        {{"BrightnessToSlicelevel", "BinalizeRectEx"},
         [](auto& work) { return work.blackAndWhite == PageWork::ByBrightness; }},
        {{"BinalizeRectEx"}, [](auto& work) { return work.blackAndWhite == PageWork::BySurroundings; }},
        {{"BinFilter"}, [](auto& work) { return work.cleaning != 0; }},
        {{"IsBlankPageEx2"}, [](auto& work) { return work.mostPrint >= 0; }},
    };
    std::vector<const char*> needed;
    // One side's need is enough, as both sides share the libraries.
    for (const auto& row : rows)
        if (row.isNeeded(front) || row.isNeeded(back))
            needed.insert(needed.end(), row.names.begin(), row.names.end());
    return needed;
}

}  // namespace

// quorlip.dll is loaded even if the list of its functions is empty.
MakerLibraries::MakerLibraries(const PageWork& front, const PageWork& back)
    : quorlip(NeedMakerLibrary("quorlip.dll", QuorlipFunctions(front, back))) {
    if (front.straightens || back.straightens) slant = NeedMakerLibrary("rmslant.dll", {"rm_slant"});
    // Asking the front is enough here: the kind of black and white comes from settings of the
    // whole scan and is the same for the back. Text and TextOnPattern exclude each other, so they
    // can share one member.
    if (front.blackAndWhite == PageWork::Text) text = NeedMakerLibrary("TableOut_Ex.dll", {"Table_Bina_Ex"});
    if (front.blackAndWhite == PageWork::TextOnPattern)
        text = NeedMakerLibrary("glmlib32.dll",
                                {"StartGLMKJOB32", "SetGLMKParameter32", "GLMKBinarize32", "EndGLMKJOB32"});
    if (front.recognisesDirection || back.recognisesDirection)
        direction = NeedMakerLibrary("rdd20.dll", {"OcrRecognizeDirection"});
    if (front.text || back.text)
        reading = NeedMakerLibrary("OCRmodule.dll",
                                   {"SetOcrFunc", "GetOcrInfo", "GetOcrResult", "Ocr_Free", "GetOCRErr"});
}

void MakerLibraries::CheckQuorlip() const {
    // IpGetLastError isn't among the functions demanded above; without it, errors go unnoticed
    // here.
    if (auto* lastError = quorlip.Find<decltype(IpGetLastError)>("IpGetLastError"))
        brisca::CheckResult(lastError());
}
