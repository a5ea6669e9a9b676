// The library's entries.
#include "imaging/mink.h"

#include "imaging/mink/pipeline.h"
#include "platform/system/module.h"

// When CheckParameters throws, no pixel has changed yet, though some parameters may already be
// cleared.
int ZELK_ImgFlt_Execute(ZELK_IMG_INF* image, ZELK_IMG_PRM* parameters) {
    return CatchError([&] {
        if (!image || !parameters) throw IMG_FLT_ERR_OTHERS;
        CheckParameters(*image, *parameters);
        // Both steps run inside one ChangePage, so the rows are put in order and the result
        // delivered once, and an error in either still delivers what the page holds by then.
        ChangePage(*image, [&](Page& page) {
            AlignPage(page, *parameters);
            FilterPage(page, *parameters);
        });
    });
}

int ImgFltIsSupportDskwCrpEnhMode(int) {
    return 1;
}

int nZelk_ImgFlt = 0;
int fnZelk_ImgFlt() {
    return 42;
}

// nZelk_ImgFlt is a variable and goes out by its address; the others are functions.
ExportTable ModuleExports() {
    return {
        {"ZELK_ImgFlt_Execute", ZELK_ImgFlt_Execute},
        {"ZELK_ImgFlt_AdjustRGB", ZELK_ImgFlt_AdjustRGB},
        {"ZELK_ImgFlt_Execute_With_Distin_CLBW", ZELK_ImgFlt_Execute_With_Distin_CLBW},
        {"ImgFlt_ComposeImg", ImgFlt_ComposeImg},
        {"ImgFlt_Distin_Blank", ImgFlt_Distin_Blank},
        {"ImgFlt_Distin_CLBW", ImgFlt_Distin_CLBW},
        {"ImgFltRecognizeControlSheet", ImgFltRecognizeControlSheet},
        {"ImgFltIsSupportDskwCrpEnhMode", ImgFltIsSupportDskwCrpEnhMode},
        {"fnZelk_ImgFlt", fnZelk_ImgFlt},
        {"nZelk_ImgFlt", &nZelk_ImgFlt},
    };
}
