/*
 * Collects a page in memory: format tags, resolutions, colours and bytes. The tags come first,
 * because the first block of data fixes from them how much the page may hold. End then settles the
 * length, and Clear makes the object ready for another page. Format builds a PageFormat from the
 * stored tags at each call. The LW1 functions find a page by its handle, and WithPage turns what
 * it throws into a result.
 */
#include "runtime/page.h"

#include <algorithm>
#include <new>
#include <numeric>

#include "runtime/lw1.h"

namespace {

bool IsResolution(int tag) {
    return tag == tag::XResolution || tag == tag::YResolution;
}

template <typename Action>
ResultWord WithPage(HANDLE handle, Action action) {
    // The pointer held here keeps the page alive while the action runs, even when that action
    // removes the handle.
    const auto page = FindHandle<Page>(handle);
    if (!page) return MakeResult(error::BadParameter, 0);
    try {
        action(*page);
        return 0;
    } catch (int error) {
        return MakeResult(error, 0);
    } catch (const std::bad_alloc&) {
        return MakeResult(error::OutOfMemory, 0);
    }
}

// Each part has 16 bits: what needs more becomes less exact.
LONG Packed(Rational value) {
    // A negative numerator becomes 0 and a denominator below 1 becomes 1, so the common divisor is
    // at least 1 and can be divided by.
    DWORD top = std::max<LONG>(value.numerator, 0), bottom = std::max<LONG>(value.denominator, 1);
    const DWORD common = std::gcd(top, bottom);
    top /= common;
    bottom /= common;
    // Both are halved together to keep the ratio: 200001/1000 becomes 100000/500, then 50000/250.
    // The denominator stops at 1, never at 0.
    for (; (top | bottom) > 0xFFFF; bottom = std::max(bottom / 2, 1u)) top /= 2;
    return MAKELONG(top, bottom);
}

}  // namespace

void Page::SetTag(int tag, LONG value) {
    if (IsResolution(tag)) {
        const DWORD packed = static_cast<DWORD>(value);
        // 0x00010060 is stored as 96/1. Resolutions stay out of tags_, so GetTag finds them in one
        // place only.
        SetResolution(tag, {LOWORD(packed), HIWORD(packed)});
    } else {
        tags_[tag] = value;
    }
}

LONG Page::GetTag(int tag) const {
    if (const auto resolution = resolutions_.find(tag); resolution != resolutions_.end())
        return Packed(resolution->second);
    const auto found = tags_.find(tag);
    return found == tags_.end() ? 0 : found->second;
}

// A scanner that never ends its page is out of order. Pages may become longer than they were announced,
// though not by any length, and no file holds more than 4 GB; of compressed ones nobody knows the size.
void Page::Append(const void* data, std::size_t size) {
    constexpr std::size_t slack = 1 << 20, mostUnannounced = std::size_t{1} << 30,
                          most = std::size_t{4} << 30;
    const auto* bytes = static_cast<const BYTE*>(data);
    // The limit is worked out anew for each page, from the tags known when its data begin. Tags
    // set later don't change it.
    if (data_.empty()) {
        const std::size_t announced = AnnouncedSize();
        // 10 MB announced allow 21 MB: twice the size and 1 MB more.
        mostBytes_ = announced ? std::min(2 * announced + slack, most) : mostUnannounced;
        data_.reserve(std::min(announced, mostUnannounced));
    }
    // Checked before the buffer grows, so a refused block leaves the page as it was.
    if (data_.size() + size > mostBytes_) throw error::ScannerFault;
    const std::size_t before = data_.size();
    data_.resize(before + size);  // insert() would construct byte by byte
    std::copy_n(bytes, size, data_.data() + before);
}

// 0: not known.
std::size_t Page::AnnouncedSize() const {
    const PageFormat format = Format();
    // A negative length would become a huge size in the cast below.
    if (!format.IsRaw() || format.length <= 0) return 0;
    return format.RowBytes() * static_cast<std::size_t>(format.length);
}

// The rows that are there count, not those that were announced.
void Page::End() {
    const PageFormat format = Format();
    // The length of a compressed page can't be told from its bytes, and a row of 0 bytes can't
    // divide them.
    if (!format.IsRaw() || format.RowBytes() == 0) return;
    const LONG rows = static_cast<LONG>(data_.size() / format.RowBytes());
    // With 3300 rows announced and 3200 and a half there, the length becomes 3200. If 3400 came,
    // it stays 3300.
    if (format.length <= 0 || format.length > rows) tags_[tag::ImageLength] = rows;
}

// Fresh memory for each page of a batch would cost as much as compressing it.
void Page::Clear() {
    tags_.clear();
    resolutions_.clear();
    colorMap_.clear();
    // mostBytes_ may keep its old value: the next Append finds no data and sets it again.
    data_.clear();
}

PageFormat Page::Format() const {
    PageFormat format;
    format.colorMap = colorMap_;
    for (const auto& [tag, value] : tags_) format.Take(message::SetLong, tag, value);
    for (const auto& [tag, value] : resolutions_)
        format.Take(message::SetRational, tag, reinterpret_cast<LPARAM>(&value));
    return format;
}

void Page::SendTagsTo(const ModuleRecord& module) const {
    const PageFormat format = Format();
    format.SendTo(module);
    for (const auto& [tag, value] : tags_) {
        // What PageFormat has no value for goes out singly after the format, so tags unknown to it
        // still reach the module.
        if (!format.Get(tag)) module.Send(message::SetLong, tag, value);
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
    if (!value) return MakeResult(error::BadParameter, 0);
    return WithPage(page, [&](Page& source) { *value = source.GetTag(tag); });
}

ResultWord LW1_EndPage(HANDLE page) {
    return WithPage(page, [](Page& target) { target.End(); });
}

ResultWord LW1_ClearPage(HANDLE page) {
    return WithPage(page, [](Page& target) { target.Clear(); });
}

ResultWord LW1_AddPageData(HANDLE page, const void* data, UINT count) {
    if (!data && count > 0) return MakeResult(error::BadParameter, 0);
    return WithPage(page, [&](Page& target) { target.Append(data, count); });
}

ResultWord LW1_GetPageData(HANDLE page, const BYTE** data, std::size_t* size) {
    // The caller gets a pointer into the page's own memory, not a copy. It holds only until data
    // are added or the page is cleared or released.
    return WithPage(page, [&](Page& source) {
        *data = source.Data().data();
        *size = source.Data().size();
    });
}

ResultWord LW1_SendPageTags(HANDLE page, const ModuleRecord* module) {
    return WithPage(page, [&](Page& source) { source.SendTagsTo(*module); });
}
