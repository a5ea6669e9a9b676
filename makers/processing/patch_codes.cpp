/*
 * Looks for a patch code on the page's grey levels and adds its letter to the page's codes if it
 * is wide enough.
 */
#include "imaging/patch_codes.h"
#include "makers/processing/detectors.h"

void PatchcodeDetection::Process(Page& page) {
    const Pixels& pixels = page.pixels;
    const PatchPage scanned{.width = pixels.Width(),
                            .lines = pixels.Rows(),
                            .dpiX = pixels.DotsPerInch(),
                            .dpiY = pixels.DotsPerInch(),
                            .getLevels = [&](int y, BYTE* levels) { pixels.GetLevels(y, levels); }};
    PatchCode code = FindPatchCode(scanned, page.turn);
    if (!code.letter && pixels.IsMostlyDark()) code = FindPatchCode(scanned, page.turn, true);
    const int width = SwapsSides(page.turn) ? pixels.Rows() : pixels.Width();
    // Parameter 0 is a percentage of the upright width: 2 inches at 200 dots are 400 of 1600 dots,
    // enough for up to 25.
    if (code.letter && code.inches * pixels.DotsPerInch() * 100 >= Get(0) * width)
        page.codes.push_back({.text = {code.letter}});
}
