// How a page gets through the filters.
#pragma once

#include <functional>
#include <new>

#include "imaging/mink/paper.h"

// Throws the error that the parameters deserve, before anything is changed. Clears what doesn't apply.
void CheckParameters(const ZELK_IMG_INF& image, ZELK_IMG_PRM& parameters);

// Lets `change` work on the image, the top row first, and puts the result in the image's place, also after an
// error.
void ChangePage(ZELK_IMG_INF& image, const std::function<void(Page& page)>& change);

void AlignPage(Page& page, ZELK_IMG_PRM& parameters, PaperSearch paper = {});  // deskew, crop
void FilterPage(Page& page, const ZELK_IMG_PRM& parameters);                   // all others

// For the library's entries: the error that `work` throws, as a number.
template <typename Work>
int CatchError(Work work) {
    try {
        work();
        return IMG_FLT_OK;
    } catch (const ImageFilterError error) {
        return error;
    } catch (const std::bad_alloc&) {
        return IMG_FLT_ERR_MEMORY;
    }
}
