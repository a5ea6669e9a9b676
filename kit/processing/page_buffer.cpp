/*
 * Gathers one page through LW1 calls: tags and data go in, End closes it, and tags can be read
 * back. Take picks the messages that describe the page's form and tells the caller, by false,
 * which ones it left alone. The destructor releases the page unless Detach has given the handle
 * away.
 */
#include "kit/processing/page_buffer.h"

#include <algorithm>

#include "kit/preview/zoom.h"

namespace {

constexpr int keptTags[] = {tag::ImageWidth,
                            tag::ImageLength,
                            tag::BitsPerSample,
                            tag::Compression,
                            tag::PhotometricInterpretation,
                            tag::FillOrder,
                            tag::Orientation,
                            tag::SamplesPerPixel,
                            tag::PlanarConfiguration,
                            tag::XPosition,
                            tag::YPosition,
                            tag::Group3Options,
                            4922};

// Negative results are failures; zero and above pass.
void Check(ResultWord result) {
    if (result < 0) throw result;
}

}  // namespace

PageBuffer::PageBuffer() {
    Check(LW1_OpenPage(&page_));
}

PageBuffer::~PageBuffer() {
    // Detach leaves 0 behind, so a page that was handed on isn't released here.
    if (page_) LW1_ReleasePage(page_);
}

bool PageBuffer::Take(const SDKMsgC& message) {
    if (const auto* const number = As<SDKMsgTagLongC>(message)) {
        if (std::ranges::find(keptTags, number->tag) == std::end(keptTags)) return false;
        Check(LW1_SetPageTag(page_, number->tag, number->value));
        return true;
    }
    const auto* const ratio = As<SDKMsgTagRatC>(message);
    if (!ratio || (ratio->tag != tag::XResolution && ratio->tag != tag::YResolution)) return false;
    // A tag holds one LONG, so both parts of the ratio are packed into it.
    const LONG packed =
        PackZoom(static_cast<DWORD>(ratio->value.numerator), static_cast<DWORD>(ratio->value.denominator));
    Check(LW1_SetPageTag(page_, ratio->tag, packed));
    return true;
}

void PageBuffer::Add(std::span<const BYTE> data) {
    Check(LW1_AddPageData(page_, data.data(), static_cast<UINT>(data.size())));
}

void PageBuffer::End() {
    Check(LW1_EndPage(page_));
}

LONG PageBuffer::GetTag(int tag) const {
    LONG value = 0;
    Check(LW1_GetPageTag(page_, tag, &value));
    return value;
}
