// Identifiers as texts, new ones, and memory that changes hands.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <random>

#include "platform/com/objects.h"
#include "platform/system/text.h"

std::string GuidText(REFGUID id) {
    char text[39];
    const BYTE* d = id.Data4;
    std::snprintf(text, sizeof(text), "{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", id.Data1,
                  id.Data2, id.Data3, d[0], d[1], d[2], d[3], d[4], d[5], d[6], d[7]);
    return text;
}

std::optional<GUID> GuidFromText(std::string_view text) {
    GUID id;
    BYTE* d = id.Data4;
    int length = 0;
    const std::string copy(text);
    const int found =
        std::sscanf(copy.c_str(), "{%8X-%4hX-%4hX-%2hhX%2hhX-%2hhX%2hhX%2hhX%2hhX%2hhX%2hhX}%n", &id.Data1,
                    &id.Data2, &id.Data3, d, d + 1, d + 2, d + 3, d + 4, d + 5, d + 6, d + 7, &length);
    // The scan forgives missing digits; the text that it came from must be the whole one.
    if (found != 11 || length != 38 || !EqualNoCase(GuidText(id), text)) return std::nullopt;
    return id;
}

HRESULT CoCreateGuid(GUID* id) {
    if (!id) return E_INVALIDARG;
    std::random_device random;
    const DWORD words[4] = {random(), random(), random(), random()};
    std::memcpy(static_cast<void*>(id), words, sizeof(words));
    id->Data3 = static_cast<WORD>((id->Data3 & 0x0FFF) | 0x4000);  // the marks of a random identifier
    id->Data4[0] = static_cast<BYTE>((id->Data4[0] & 0x3F) | 0x80);
    return S_OK;
}

int StringFromGUID2(REFGUID id, WCHAR* buffer, int size) {
    const std::u16string text = Widen(GuidText(id));
    if (size <= static_cast<int>(text.size())) return 0;
    std::copy_n(text.c_str(), text.size() + 1, buffer);
    return static_cast<int>(text.size() + 1);
}

void* CoTaskMemAlloc(std::size_t size) {
    return std::malloc(size ? size : 1);
}
void CoTaskMemFree(void* block) {
    std::free(block);
}
