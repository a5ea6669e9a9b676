// The page filters as their callers find them.
#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "imaging/testing/bitmap.h"
#include "platform/system/module.h"

// Loads the filter library and runs pages drawn as text through it, so that a test can compare
// rows of characters.
inline const HMODULE mink = LoadLibrary("mink.dll");
inline const auto execute = FindExport<decltype(ZELK_ImgFlt_Execute)>(mink, "ZELK_ImgFlt_Execute");

using Picture = std::vector<std::string>;

inline ZELK_IMG_PRM With(const std::function<void(ZELK_IMG_PRM&)>& set) {
    ZELK_IMG_PRM parameters;
    set(parameters);
    return parameters;
}

// Picture reads the bitmap's own bytes, so the result shows what the filter did in place.
inline Picture Filter(const Picture& rows, ZELK_IMG_PRM parameters) {
    Bitmap page = Bitmap::Draw(rows);
    page.record.imgDpiX = page.record.imgDpiY = 10;  // so that short runs aren't dust
    EXPECT_EQ(execute(&page.record, &parameters), 0);
    return page.Picture();
}
