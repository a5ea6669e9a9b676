/*
 * Keeps a page's description in step with the tag messages that run through a pipe. Take reads a
 * message into the matching field, Get looks a field up by its tag, and SendTo tells the
 * description to another module. One table joins tags to LONG fields for these three. Resolutions
 * and the colour map have types of their own and are handled apart, so Get gives nothing for them.
 */
#include "runtime/pipe/page_format.h"

#include <algorithm>

namespace {

struct NumberTag {
    int tag;
    LONG PageFormat::*field;
};

constexpr NumberTag numberTags[] = {
    {tag::ImageWidth, &PageFormat::width},
    {tag::ImageLength, &PageFormat::length},
    {tag::SamplesPerPixel, &PageFormat::samples},
    {tag::BitsPerSample, &PageFormat::bits},
    {tag::Compression, &PageFormat::compression},
    {tag::PhotometricInterpretation, &PageFormat::photometric},
    {tag::FillOrder, &PageFormat::fillOrder},
    {tag::Orientation, &PageFormat::orientation},
    {tag::Group3Options, &PageFormat::group3Options},
    {tag::ColorOrder, &PageFormat::colorOrder},
    {tag::JpegQuality, &PageFormat::jpegQuality},
};

}  // namespace

bool PageFormat::Take(UINT message, WPARAM param1, LPARAM param2) {
    const int number = LOWORD(param1);
    if (message == message::SetLong) {
        const auto* row = std::ranges::find(numberTags, number, &NumberTag::tag);
        if (row == std::end(numberTags)) return false;
        this->*row->field = static_cast<LONG>(param2);
        return true;
    }
    if (message == message::SetRational && (number == tag::XResolution || number == tag::YResolution)) {
        // The message carries the address of a Rational, which is copied here and needn't outlive
        // the call.
        const auto& value = *reinterpret_cast<const Rational*>(param2);
        (number == tag::XResolution ? xResolution : yResolution) = value;
        return true;
    }
    if (number != tag::ColorMap) return false;
    // Room for 3 colours of 256 entries at most: a count of 1000 becomes 768, a negative one 0.
    if (message == message::SetCount) colorMap.resize(std::clamp<LPARAM>(param2, 0, 768));
    if (message == message::SetWords) {
        const auto* first = reinterpret_cast<const WORD*>(param2);
        colorMap.assign(first, first + HIWORD(param1));
    }
    return message == message::SetCount || message == message::SetWords;
}

std::optional<LONG> PageFormat::Get(int tag) const {
    const auto* row = std::ranges::find(numberTags, tag, &NumberTag::tag);
    return row == std::end(numberTags) ? std::nullopt : std::optional(this->*row->field);
}

void PageFormat::SendTo(const ModuleRecord& module) const {
    for (const NumberTag& row : numberTags) {
        const LONG value = this->*row.field;
        // Zero means unknown in these two, so it isn't sent. In the other fields 0 can be a real
        // value, such as WhiteIsZero.
        const bool mayBeUnknown = row.tag == tag::ImageLength || row.tag == tag::JpegQuality;
        if (value > 0 || !mayBeUnknown) module.Send(message::SetLong, row.tag, value);
    }
    module.Send(message::SetRational, tag::XResolution, &xResolution);
    module.Send(message::SetRational, tag::YResolution, &yResolution);
    if (photometric != Palette || colorMap.empty()) return;
    const int count = static_cast<int>(colorMap.size());
    // The count goes ahead of the words, in the order in which Take sizes the map and then fills
    // it.
    module.Send(message::SetCount, tag::ColorMap, count);
    module.Send(message::SetWords, TagParameter(tag::ColorMap, count), colorMap.data());
}
