/*
 * Allocates, measures and frees BSTRs, whose pointer leads to the text while the length lies in
 * front of it. Header goes back from that pointer to the start of the block, so freeing and
 * measuring work only for texts that came from SysAllocStringLen. BStr owns such a text and hands
 * it out for calls to fill.
 */
#include <cstdlib>
#include <cstring>

#include "platform/com/automation.h"
#include "platform/system/text.h"

namespace {

constexpr std::size_t headerSize = 8;  // the length in bytes stands in its second half, right before the text
constexpr UINT longestText = 0x3FFFFFF0;

char* Header(BSTR text) {
    return reinterpret_cast<char*>(text) - headerSize;
}

}  // namespace

BSTR SysAllocStringLen(const WCHAR* text, UINT length) {
    // The limit keeps the size in bytes within a DWORD: 0x3FFFFFF0 characters are 0x7FFFFFE0
    // bytes.
    if (length > longestText) return nullptr;
    const DWORD size = length * sizeof(WCHAR);
    // For "abc" this is 8 bytes of header, 6 of text and 2 for the closing zero.
    char* block = static_cast<char*>(std::malloc(headerSize + size + sizeof(WCHAR)));
    if (!block) return nullptr;
    std::memcpy(block + headerSize - sizeof(size), &size, sizeof(size));
    BSTR result = reinterpret_cast<BSTR>(block + headerSize);
    if (text)
        std::memcpy(result, text, size);
    else
        std::memset(result, 0, size);
    result[length] = 0;
    return result;
}

BSTR SysAllocString(const WCHAR* text) {
    return text ? SysAllocStringLen(text, static_cast<UINT>(std::char_traits<WCHAR>::length(text))) : nullptr;
}

void SysFreeString(BSTR text) {
    if (text) std::free(Header(text));
}

UINT SysStringByteLen(BSTR text) {
    DWORD size = 0;
    if (text) std::memcpy(&size, Header(text) + headerSize - sizeof(size), sizeof(size));
    return size;
}

// Comes from the header and not from a search for the end, so zeros inside the text count too.
// Null has length 0.
UINT SysStringLen(BSTR text) {
    return SysStringByteLen(text) / sizeof(WCHAR);
}

std::u16string_view View(BSTR text) {
    return text ? std::u16string_view(text, SysStringLen(text)) : std::u16string_view();
}

std::string Utf8(BSTR text) {
    return Narrow(View(text));
}

BStr::BStr(std::u16string_view text) : text_(SysAllocStringLen(text.data(), static_cast<UINT>(text.size()))) {
    if (!text_) throw std::bad_alloc();
}

BStr::BStr(std::string_view text) : BStr(std::u16string_view(Widen(text))) {}

BSTR* BStr::Out() {
    // The earlier text is freed first, so one BStr can take the results of several calls.
    SysFreeString(std::exchange(text_, nullptr));
    return &text_;
}
