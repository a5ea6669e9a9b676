/*
 * Keeps an ordered list of filters, writes it as one text, rebuilds it from such a text, and hands
 * its engines to a new page image for processing. Callers count positions from 1, while filters_
 * counts from 0. Whatever enters the list must also be an IEngine, because writing and processing
 * ask each filter for that interface without checking the answer.
 */
#include "makers/processing/chain.h"

#include <algorithm>

#include "makers/processing/page_image.h"

namespace {

constexpr std::string_view title = "Image filters 1.0", separator = " | ";

// "{class} name settings"
ComPtr<IFilter> MakeFilter(std::string_view text) {
    // A class identifier with its hyphens and both braces has 38 characters, and it must stand
    // right at the start of the part.
    constexpr std::size_t idLength = 38;
    const auto id = GuidFromText(text.substr(0, idLength));
    if (!id) throw ComError(E_INVALIDARG, "The filter settings can't be read.", IFilterChain::iid);
    ComPtr<IEngine> engine;
    Check(CreateObject(*id, engine));
    // What is left still begins with a space and the filter's name. ReadSettings skips words
    // without an equals sign, so the name has no effect.
    ReadSettings(text.substr(idLength), engine->Parameters());
    return engine.As<IFilter>();
}

// What was cut off can't be turned back in, so a page is straightened before it's cut, whatever its user chose first.
void StraightenFirst(std::vector<ComPtr<IEngine>>& engines) {
    const auto cuts = [](const ComPtr<IEngine>& engine) {
        return engine->ClassId() == filter::Crop || engine->ClassId() == blackOverscanRemoval;
    };
    const auto straightens = [](const ComPtr<IEngine>& engine) { return engine->ClassId() == deskew; };
    const auto cut = std::ranges::find_if(engines, cuts);
    const auto straighten = std::find_if(cut, engines.end(), straightens);
    // Crop, Dilation, Deskew becomes Deskew, Crop, Dilation; the others keep their order. Without
    // a cut both searches stop at the end and nothing moves.
    if (straighten != engines.end()) std::rotate(cut, straighten, straighten + 1);
}

}  // namespace

HRESULT FilterChain::get_Item(LONG index, IFilter** filter) {
    if (index < 1 || index > static_cast<LONG>(filters_.size())) return DISP_E_BADINDEX;
    *filter = ComPtr(filters_[index - 1]).Detach();
    return S_OK;
}

HRESULT FilterChain::get_Count(LONG* count) {
    *count = static_cast<LONG>(filters_.size());
    return S_OK;
}

HRESULT FilterChain::Add(IFilter* filter, LONG position) {
    if (!filter) return E_POINTER;
    // One past the last is allowed and appends: with two filters, 3 is valid and 4 isn't.
    if (position < 1 || position > static_cast<LONG>(filters_.size()) + 1) return DISP_E_BADINDEX;
    if (!ComPtr(filter).As<IEngine>()) return E_NOINTERFACE;
    filters_.insert(filters_.begin() + position - 1, filter);
    return S_OK;
}

HRESULT FilterChain::Remove(VARIANT index) {
    return AnswerErrors(IFilterChain::iid, [&] {
        const LONG position = Variant(index).Number();
        if (position < 1 || position > static_cast<LONG>(filters_.size())) throw ComError(DISP_E_BADINDEX);
        filters_.erase(filters_.begin() + position - 1);
    });
}

HRESULT FilterChain::Clear() {
    filters_.clear();
    return S_OK;
}

HRESULT FilterChain::get_Settings(BSTR* settings) {
    std::string text(title);
    for (const ComPtr<IFilter>& filter : filters_) {
        BStr name, parameters;
        filter->get_Name(name.Out());
        filter->get_Settings(parameters.Out());
        text += std::string(separator) + GuidText(filter.As<IEngine>()->ClassId()) + " " + name.Text() + " " +
                parameters.Text();
    }
    return AnswerText(text, settings);
}

// Settings that can't be read leave the chain as it was.
HRESULT FilterChain::put_Settings(BSTR settings) {
    return AnswerErrors(IFilterChain::iid, [&] {
        const std::string text = Utf8(settings);
        std::vector<ComPtr<IFilter>> filters;
        // What stands before the first separator isn't checked, and a text without a separator
        // empties the chain. For the last part end is npos, so the count is too large and substr
        // stops at the end of the text.
        for (std::size_t end = text.find(separator); end != text.npos;) {
            const std::size_t begin = end + separator.size();
            end = text.find(separator, begin);
            filters.push_back(MakeFilter(std::string_view(text).substr(begin, end - begin)));
        }
        filters_ = std::move(filters);
    });
}

HRESULT FilterChain::Process(IPageImage* image, IPageImage** processed) {
    return AnswerErrors(IFilterChain::iid, [&] {
        const PageImage* page = PageImage::Of(image);
        if (!page) throw ComError(E_INVALIDARG);
        // A separate list, so that moving engines here doesn't change the order that get_Settings
        // writes.
        std::vector<ComPtr<IEngine>> engines;
        std::ranges::transform(filters_, std::back_inserter(engines),
                               [](const ComPtr<IFilter>& filter) { return filter.As<IEngine>(); });
        StraightenFirst(engines);
        *processed = MakeObject<PageImage>(*page, engines).Detach();
    });
}
