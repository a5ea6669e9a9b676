// Who shows the page in a preview: the application, or a driver in its place, answers these requests in the
// callback that message 294 installs:
//
//     LRESULT callback(WPARAM request, LPARAM parameter, LPARAM user);
//
// `request` is what PageRequestOf makes: the request low, the number of the value that is meant high.
#pragma once

#include "platform/types.h"

enum class PageRequest : WORD {
    Open = 1,  // a preview opens; a negative answer turns it down
    Close,
    GetValue,  // into the 8 bytes that the parameter points to: XResolution, YResolution (rationals),
               // ImageWidth or ImageLength (runtime/protocol.h)
    SetValue,  // PageZoom, view::Quality, view::Fit (runtime/lw1.h), XPosition or YPosition
    Paint,     // the parameter points to a PagePaint; an answer other than 0: nothing was painted
};

inline constexpr WORD PageZoom = 4096;  // PackZoom: the page's width in the preview, and in dots of the scan

constexpr WPARAM PageRequestOf(PageRequest request, WORD value = 0) {
    return static_cast<DWORD>(MAKELONG(static_cast<WORD>(request), value));
}

struct PagePaint {
    LONG size = 40;
    HDC dc = 0;
    RECT area;  // the whole preview
};
