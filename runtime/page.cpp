#include "runtime/page.h"

#include <algorithm>
#include <new>

#include "runtime/lw1.h"

namespace {

bool IsResolution(int tag) {
    return tag == tag::XResolution || tag == tag::YResolution;
}

template <typename Action>
ResultWord WithPage(HANDLE handle, Action action) {
    const auto page = FindHandle<Page>(handle);
    if (!page) return MakeResult(error::BadParameter, 0);
    try {
        action(*page);
        return 0;
    } catch (const std::bad_alloc&) {
        return MakeResult(error::OutOfMemory, 0);
    }
}

}  // namespace

void Page::SetTag(int tag, LONG value) {
    tags_[tag] = value;
}

LONG Page::GetTag(int tag) const {
    const auto found = tags_.find(tag);
    return found == tags_.end() ? 0 : found->second;
}

void Page::Append(const void* data, std::size_t size) {
    const auto* bytes = static_cast<const BYTE*>(data);
    if (data_.empty()) data_.reserve(ExpectedSize());
    data_.insert(data_.end(), bytes, bytes + size);
}

// Most pages come as they are announced. What is more than that, or compressed, grows as it comes.
std::size_t Page::ExpectedSize() const {
    constexpr std::size_t most = 256 << 20;
    const PageFormat format = Format();
    if (!format.IsRaw() || format.length <= 0) return 0;
    return std::min(format.RowBytes() * static_cast<std::size_t>(format.length), most);
}

// The rows that are there count, not those that were announced.
void Page::End() {
    const PageFormat format = Format();
    if (!format.IsRaw() || format.RowBytes() == 0) return;
    const LONG rows = static_cast<LONG>(data_.size() / format.RowBytes());
    if (format.length <= 0 || format.length > rows) tags_[tag::ImageLength] = rows;
}

// Fresh memory for each page of a batch would cost as much as compressing it.
void Page::Clear() {
    tags_.clear();
    colorMap_.clear();
    data_.clear();
}

// Resolutions are one number here: the numerator in the low half, the denominator above it.
PageFormat Page::Format() const {
    PageFormat format;
    format.colorMap = colorMap_;
    for (const auto& [tag, value] : tags_) {
        if (IsResolution(tag)) {
            const Rational resolution{LOWORD(static_cast<DWORD>(value)), HIWORD(static_cast<DWORD>(value))};
            format.Take(message::SetRational, tag, reinterpret_cast<LPARAM>(&resolution));
        } else {
            format.Take(message::SetLong, tag, value);
        }
    }
    return format;
}

void Page::SendTagsTo(const ModuleRecord& module) const {
    const PageFormat format = Format();
    format.SendTo(module);
    for (const auto& [tag, value] : tags_) {
        if (!IsResolution(tag) && !format.Get(tag)) module.Send(message::SetLong, tag, value);
    }
}

ResultWord LW1_OpenPage(HANDLE* page) {
    if (!page) return MakeResult(error::BadParameter, 0);
    *page = AddHandle(std::make_shared<Page>());
    return *page ? 0 : MakeResult(error::OutOfMemory, 0);
}

ResultWord LW1_ReleasePage(HANDLE page) {
    return WithPage(page, [&](Page&) { RemoveHandle(page); });
}

ResultWord LW1_SetPageTag(HANDLE page, int tag, LONG value) {
    return WithPage(page, [&](Page& target) { target.SetTag(tag, value); });
}

ResultWord LW1_GetPageTag(HANDLE page, int tag, LONG* value) {
    return WithPage(page, [&](Page& source) { *value = source.GetTag(tag); });
}

ResultWord LW1_EndPage(HANDLE page) {
    return WithPage(page, [](Page& target) { target.End(); });
}

ResultWord LW1_ClearPage(HANDLE page) {
    return WithPage(page, [](Page& target) { target.Clear(); });
}

ResultWord LW1_AddPageData(HANDLE page, const void* data, UINT count) {
    return WithPage(page, [&](Page& target) { target.Append(data, count); });
}

ResultWord LW1_GetPageData(HANDLE page, const BYTE** data, std::size_t* size) {
    return WithPage(page, [&](Page& source) {
        *data = source.Data().data();
        *size = source.Data().size();
    });
}

ResultWord LW1_SendPageTags(HANDLE page, const ModuleRecord* module) {
    return WithPage(page, [&](Page& source) { source.SendTagsTo(*module); });
}
