/*
 * Builds, copies, indexes and frees arrays whose elements lie as raw bytes in one block, with a
 * type code that tells what the bytes mean. Creation fixes the type, the element size and the
 * bounds; element access turns indices into an address in the block. Copied bytes still share
 * their texts and interfaces with the source, so MakeOwn must follow before the copy counts as an
 * owner, and ClearElements must run before owned elements are dropped. A count of locks keeps an
 * array from being destroyed while its data is in use.
 */
#include <cstring>
#include <memory>
#include <span>

#include "platform/com/elements.h"

struct SAFEARRAY {
    VARTYPE type = VT_EMPTY;
    UINT elementSize = 0;
    std::vector<SAFEARRAYBOUND> bounds;  // the first dimension first
    // Its size is elementSize times every cElements, so a walk in steps of elementSize ends
    // exactly at its end.
    std::vector<std::byte> data;
    int locks = 0;
};

namespace {

constexpr ULONGLONG largestArray = 0x7FFFFFFF;

bool IsPointer(VARTYPE type) {
    return type == VT_BSTR || type == VT_DISPATCH || type == VT_UNKNOWN;
}

// The element becomes a copy of its own of what it holds.
HRESULT MakeOwn(VARTYPE type, void* element) {
    if (type == VT_BSTR) {
        BSTR& text = *static_cast<BSTR*>(element);
        if (!text) return S_OK;
        // The old pointer still belongs to the source, so it is replaced without being freed.
        // Without memory the element is left null rather than shared.
        text = SysAllocStringLen(text, SysStringLen(text));
        return text ? S_OK : E_OUTOFMEMORY;
    }
    if (type == VT_DISPATCH || type == VT_UNKNOWN) {
        if (IUnknown* object = *static_cast<IUnknown**>(element)) object->AddRef();
    }
    if (type == VT_VARIANT) {
        VARIANT& value = *static_cast<VARIANT*>(element);
        // The bytes are moved out and the element is emptied first, because VariantCopy clears its
        // target and would otherwise free what the source still holds.
        const VARIANT original = std::exchange(value, VARIANT());
        return VariantCopy(&value, &original);
    }
    return S_OK;
}

// Freed texts and interfaces leave their old pointers in the bytes, so callers must drop or
// overwrite the elements afterwards.
void ClearElements(VARTYPE type, std::span<std::byte> data, UINT size) {
    if (type != VT_VARIANT && !IsPointer(type)) return;
    for (std::size_t at = 0; at < data.size(); at += size) {
        void* element = data.data() + at;
        if (type == VT_VARIANT)
            VariantClear(static_cast<VARIANT*>(element));
        else if (type == VT_BSTR)
            SysFreeString(*static_cast<BSTR*>(element));
        else if (IUnknown* object = *static_cast<IUnknown**>(element))
            object->Release();
    }
}

// No value when the array would be too large.
std::optional<std::size_t> DataSize(std::span<const SAFEARRAYBOUND> bounds, UINT elementSize) {
    ULONGLONG size = elementSize;
    for (const SAFEARRAYBOUND& bound : bounds) {
        // This can't overflow: size is at most 0x7FFFFFFF here and a count is below 2^32, so the
        // product stays below 2^63. For 4-byte elements, 1000 by 1000 gives 4,000,000.
        size *= bound.cElements;
        if (size > largestArray) return std::nullopt;
    }
    return size;
}

}  // namespace

UINT ElementSize(VARTYPE type) {
    switch (type) {
        case VT_I1:
        case VT_UI1: return 1;
        case VT_I2:
        case VT_UI2:
        case VT_BOOL: return 2;
        case VT_I4:
        case VT_UI4:
        case VT_INT:
        case VT_UINT:
        case VT_R4:
        case VT_ERROR: return 4;
        case VT_I8:
        case VT_UI8:
        case VT_R8:
        case VT_CY:
        case VT_DATE: return 8;
        case VT_BSTR:
        case VT_DISPATCH:
        case VT_UNKNOWN: return sizeof(void*);
        case VT_DECIMAL: return sizeof(DECIMAL);
        case VT_VARIANT: return sizeof(VARIANT);
        // Zero marks a type that can't be an element; SafeArrayCreate refuses it.
        default: return 0;
    }
}

SAFEARRAY* SafeArrayCreate(VARTYPE type, UINT dimensions, const SAFEARRAYBOUND* bounds) {
    const UINT elementSize = ElementSize(type);
    if (!elementSize || !dimensions || !bounds) return nullptr;
    auto array = std::make_unique<SAFEARRAY>();
    array->type = type;
    array->elementSize = elementSize;
    array->bounds.assign(bounds, bounds + dimensions);
    const auto size = DataSize(array->bounds, elementSize);
    if (!size) return nullptr;
    // The new bytes are zeros, which read as null pointers or VT_EMPTY variants, so untouched
    // elements can be copied and cleared like any others.
    array->data.resize(*size);
    return array.release();
}

SAFEARRAY* SafeArrayCreateVector(VARTYPE type, LONG lowerBound, DWORD count) {
    const SAFEARRAYBOUND bound{count, lowerBound};
    return SafeArrayCreate(type, 1, &bound);
}

HRESULT SafeArrayDestroy(SAFEARRAY* array) {
    if (!array) return S_OK;
    if (array->locks) return DISP_E_ARRAYISLOCKED;
    const std::unique_ptr<SAFEARRAY> owner(array);
    ClearElements(array->type, array->data, array->elementSize);
    return S_OK;
}

HRESULT SafeArrayCopy(const SAFEARRAY* array, SAFEARRAY** copy) {
    *copy = nullptr;
    if (!array) return S_OK;
    auto result = std::make_unique<SAFEARRAY>(*array);
    // The record was copied whole, with the locks of the source, which nobody would take off the
    // copy.
    result->locks = 0;
    for (std::size_t at = 0; at < result->data.size(); at += result->elementSize) {
        if (SUCCEEDED(MakeOwn(result->type, result->data.data() + at))) continue;
        // Only the elements before `at` own their content. Later ones still share theirs with the
        // source, and clearing them would free it there.
        ClearElements(result->type, std::span(result->data).first(at), result->elementSize);
        return E_OUTOFMEMORY;
    }
    *copy = result.release();
    return S_OK;
}

UINT SafeArrayGetDim(const SAFEARRAY* array) {
    return array ? static_cast<UINT>(array->bounds.size()) : 0;
}

HRESULT SafeArrayGetLBound(const SAFEARRAY* array, UINT dimension, LONG* bound) {
    if (!array || !bound) return E_INVALIDARG;
    if (!dimension || dimension > array->bounds.size()) return DISP_E_BADINDEX;
    *bound = array->bounds[dimension - 1].lLbound;
    return S_OK;
}

HRESULT SafeArrayGetUBound(const SAFEARRAY* array, UINT dimension, LONG* bound) {
    const HRESULT result = SafeArrayGetLBound(array, dimension, bound);
    // From 1 with 3 elements it is 1 + 3 - 1 = 3. An empty dimension from 0 gives -1.
    if (SUCCEEDED(result)) *bound += static_cast<LONG>(array->bounds[dimension - 1].cElements) - 1;
    return result;
}

HRESULT SafeArrayPtrOfIndex(SAFEARRAY* array, const LONG* indices, void** element) {
    if (!array || !indices || !element) return E_INVALIDARG;
    std::size_t place = 0;
    // Going from the last dimension to the first makes the first run fastest. With 3 elements from
    // 0 and 2 from 1, the indices {2, 2} give 0 * 2 + 1 = 1, then 1 * 3 + 2 = 5, the last of six.
    for (std::size_t i = array->bounds.size(); i-- > 0;) {
        const SAFEARRAYBOUND& bound = array->bounds[i];
        // Widened first, as the difference of two LONG values may not fit in a LONG.
        const LONGLONG index = LONGLONG(indices[i]) - bound.lLbound;
        if (index < 0 || index >= bound.cElements) return DISP_E_BADINDEX;
        place = place * bound.cElements + static_cast<std::size_t>(index);
    }
    *element = array->data.data() + place * array->elementSize;
    return S_OK;
}

HRESULT SafeArrayGetElement(SAFEARRAY* array, const LONG* indices, void* element) {
    void* found = nullptr;
    const HRESULT result = element ? SafeArrayPtrOfIndex(array, indices, &found) : E_INVALIDARG;
    if (FAILED(result)) return result;
    // Whatever the caller's place held before is overwritten, not freed.
    std::memcpy(element, found, array->elementSize);
    return MakeOwn(array->type, element);
}

HRESULT SafeArrayPutElement(SAFEARRAY* array, const LONG* indices, const void* element) {
    void* found = nullptr;
    const HRESULT result = SafeArrayPtrOfIndex(array, indices, &found);
    if (FAILED(result)) return result;
    const bool pointer = IsPointer(array->type);
    if (!element && !pointer) return E_INVALIDARG;

    // A VARIANT is the largest element that ElementSize knows, so this holds any of them.
    alignas(VARIANT) std::byte copy[sizeof(VARIANT)];
    std::memcpy(copy, pointer ? static_cast<const void*>(&element) : element, array->elementSize);
    const HRESULT copied = MakeOwn(array->type, copy);
    if (FAILED(copied)) return copied;
    // The old content goes only once the copy has succeeded: a failure leaves the element as it
    // was, and `element` may refer to the very content that is replaced.
    ClearElements(array->type, {static_cast<std::byte*>(found), array->elementSize}, array->elementSize);
    std::memcpy(found, copy, array->elementSize);
    return S_OK;
}

HRESULT SafeArrayAccessData(SAFEARRAY* array, void** data) {
    if (!array || !data) return E_INVALIDARG;
    ++array->locks;
    *data = array->data.data();
    return S_OK;
}

HRESULT SafeArrayUnaccessData(SAFEARRAY* array) {
    // An unlock without a lock is refused, so the count never drops below zero.
    if (!array || !array->locks) return E_UNEXPECTED;
    --array->locks;
    return S_OK;
}
