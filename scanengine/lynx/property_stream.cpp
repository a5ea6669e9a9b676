/*
 * Writes and reads single values, each as a type followed by its content. Both directions branch
 * alike into arrays, plain numbers, objects and texts, so a change to one needs its counterpart in
 * the other. Arrays call PutValue or TakeValue for each element, which lets them hold further
 * arrays. The reader counts the bytes left and checks sizes against them before it reads or
 * allocates.
 */
#include "scanengine/lynx/property_stream.h"

#include <algorithm>
#include <bit>

#include "platform/com/elements.h"

static_assert(std::endian::native == std::endian::little,
              "the stream's numbers are copied as they lie in memory");

namespace {

// Types that are stored as the bytes of their number; 0 for all others.
std::size_t NumberSize(VARTYPE type) {
    // These hold pointers, or are stored in another way, so their bytes in memory mustn't be
    // written as a number.
    constexpr VARTYPE others[] = {VT_BSTR, VT_DISPATCH, VT_UNKNOWN, VT_DECIMAL, VT_VARIANT};
    return std::ranges::count(others, type) ? 0 : ElementSize(type);
}

bool IsObject(VARTYPE type) {
    return type == VT_UNKNOWN || type == VT_DISPATCH;
}

// Visits every place of an array, the last dimension running fastest.
template <typename Visit>
void ForEachPlace(const std::vector<SAFEARRAYBOUND>& bounds, const Visit& visit) {
    // A dimension without elements leaves no place to visit. Callers must not pass an empty list
    // of bounds, for that would still cause one visit.
    if (std::ranges::count(bounds, 0u, &SAFEARRAYBOUND::cElements)) return;
    std::vector<LONG> place;
    for (const SAFEARRAYBOUND& bound : bounds) place.push_back(bound.lLbound);
    for (std::size_t dimension = 0; dimension != static_cast<std::size_t>(-1);) {
        visit(place.data());
        // Counts up like an odometer. With 2 elements from 0 and 3 from 1 the places are (0,1),
        // (0,2), (0,3), (1,1), (1,2), (1,3). After (0,3) the last index becomes 4, and 4 - 1 isn't
        // below 3, so it returns to 1 and the first index moves on. When the first one overflows
        // too, dimension wraps around to -1 and ends the outer loop.
        for (dimension = bounds.size() - 1; dimension != static_cast<std::size_t>(-1); --dimension) {
            const SAFEARRAYBOUND& bound = bounds[dimension];
            if (static_cast<DWORD>(++place[dimension] - bound.lLbound) < bound.cElements) break;
            place[dimension] = bound.lLbound;
        }
    }
}

// An element of an array of any type.
Variant Element(SAFEARRAY* array, VARTYPE type, const LONG* place) {
    VARIANT element;
    if (type == VT_VARIANT) {
        Check(SafeArrayGetElement(array, place, &element));
    } else {
        element.vt = type;
        Check(SafeArrayGetElement(array, place, &element.byref));
    }
    return Variant::Own(element);
}

}  // namespace

// --- Writing ---

void PropertyWriter::PutBytes(const void* data, std::size_t size) {
    Check(stream_->Write(data, static_cast<DWORD>(size), nullptr));
}

void PropertyWriter::PutText(BSTR text) {
    if (!text) return Put<DWORD>(0);
    // The closing zero counts: "ab" takes (2 + 1) * 2 = 6 bytes and an empty text 2, which keeps
    // it apart from a null one with size 0.
    const DWORD size = (SysStringLen(text) + 1) * sizeof(WCHAR);
    Put(size);
    PutBytes(text, size);
}

void PropertyWriter::PutValue(const Variant& value) {
    if (value.vt & VT_ARRAY) return PutArray(value);
    Put(value.vt);
    if (const std::size_t size = NumberSize(value.vt)) return PutBytes(&value.byref, size);
    if (IsObject(value.vt)) return PutObject(value.punkVal);
    if (value.vt == VT_EMPTY || value.vt == VT_NULL) return PutText(nullptr);
    PutText(value.As(VT_BSTR).bstrVal);
}

void PropertyWriter::PutObject(IUnknown* object) {
    const ComPtr<IUnknown> owner(object);
    if (const auto kept = owner.As<IPersistStream>()) return Check(OleSaveToStream(kept.Get(), stream_));
    if (const auto kept = owner.As<IPersistStreamInit>()) return Check(OleSaveToStream(kept.Get(), stream_));
    // An object that offers neither interface leaves only a null class, which TakeObject reads
    // back as no object.
    Check(WriteClassStm(stream_, GUID_NULL));
}

void PropertyWriter::PutArray(const Variant& value) {
    // Whatever the array's own type, each element is written with a type of its own, and the array
    // comes back as one of VARIANTs.
    Put<VARTYPE>(VT_ARRAY | VT_VARIANT);
    SAFEARRAY* const array = value.parray;
    std::vector<SAFEARRAYBOUND> bounds(SafeArrayGetDim(array));
    Put(static_cast<WORD>(bounds.size()));
    if (bounds.empty()) return;
    for (std::size_t dimension = bounds.size(); dimension-- > 0;) {
        LONG lower = 0, upper = 0;
        Check(SafeArrayGetLBound(array, static_cast<UINT>(dimension + 1), &lower));
        Check(SafeArrayGetUBound(array, static_cast<UINT>(dimension + 1), &upper));
        // Bounds from 1 to 3 make 3 elements; an empty dimension has its upper bound one below the
        // lower, which makes 0.
        bounds[dimension] = {static_cast<DWORD>(upper - lower + 1), lower};
        Put(bounds[dimension]);
    }
    const VARTYPE type = value.vt & VT_TYPEMASK;
    ForEachPlace(bounds, [&](const LONG* place) { PutValue(Element(array, type, place)); });
}

// --- Reading ---

PropertyReader::PropertyReader(IStream* stream) : stream_(stream) {
    // Measures from the present position, which may lie behind a class identifier, and returns
    // there.
    ULONGLONG here = 0, end = 0;
    Check(stream->Seek(0, STREAM_SEEK_CUR, &here));
    Check(stream->Seek(0, STREAM_SEEK_END, &end));
    Check(stream->Seek(static_cast<LONGLONG>(here), STREAM_SEEK_SET, nullptr));
    left_ = end - here;
}

void PropertyReader::TakeBytes(void* data, std::size_t size) {
    // IStream::Read may report success for fewer bytes than asked for, so the end has to be
    // noticed here.
    if (size > left_) throw ComError(STG_E_READFAULT);
    Check(stream_->Read(data, static_cast<DWORD>(size), nullptr));
    left_ -= size;
}

BStr PropertyReader::TakeText() {
    const auto size = Take<DWORD>();
    if (size == 0) return {};
    // Tested before the text is allocated, so that a damaged length can't ask for gigabytes.
    if (size > left_ || size % sizeof(WCHAR)) throw ComError(STG_E_READFAULT);
    std::u16string text(size / sizeof(WCHAR), u'\0');
    TakeBytes(text.data(), size);
    text.pop_back();
    return std::u16string_view(text);
}

Variant PropertyReader::TakeValue() {
    // A reference would be an address from another process; the content is read as the plain type.
    const auto type = static_cast<VARTYPE>(Take<VARTYPE>() & ~VT_BYREF);
    if (type & VT_ARRAY) return TakeArray();
    VARIANT value;
    value.vt = type;
    if (const std::size_t size = NumberSize(type)) {
        TakeBytes(&value.byref, size);
        return Variant::Own(value);
    }
    if (IsObject(type)) {
        const ComPtr<IUnknown> object = TakeObject();
        return type == VT_DISPATCH ? Variant(object.As<IDispatch>()) : Variant(object);
    }
    const BStr text = TakeText();
    return type == VT_EMPTY || type == VT_NULL ? Variant::Own(value) : Variant(text).As(type);
}

// An object whose class isn't there (any more) is no reason to lose the other settings.
ComPtr<IUnknown> PropertyReader::TakeObject() {
    ComPtr<IUnknown> object;
    const HRESULT result = OleLoadFromStream(stream_, IUnknown::iid, reinterpret_cast<void**>(object.Out()));
    const bool isMissing = result == REGDB_E_CLASSNOTREG;
    // The object has read from the stream by itself, past the count kept here, so what is left is
    // measured anew.
    left_ = PropertyReader(stream_).left_;
    if (!isMissing) Check(result);
    return object;
}

Variant PropertyReader::TakeArray() {
    constexpr int deepest = 16;
    std::vector<SAFEARRAYBOUND> bounds(hasArrayBounds ? Take<WORD>() : 1);
    ULONGLONG elements = bounds.empty() ? 0 : 1;
    for (std::size_t dimension = bounds.size(); dimension-- > 0;) {
        bounds[dimension] = hasArrayBounds ? Take<SAFEARRAYBOUND>() : SAFEARRAYBOUND{Take<DWORD>(), 0};
        // The limit of left_ + 1 keeps the product from overflowing and still shows that it is too
        // large. With 100 bytes left and three dimensions of 1000, it stays at 101. Each element
        // needs at least the 2 bytes of its type, and 202 is more than 100, so the array is
        // refused before it is created.
        elements = std::min(elements * bounds[dimension].cElements, left_ + 1);
    }
    if (elements * sizeof(VARTYPE) > left_) throw ComError(STG_E_READFAULT);
    // SafeArrayCreate needs at least one dimension, so an array without any comes back as an empty
    // one.
    if (bounds.empty()) bounds.push_back({0, 0});
    // Arrays in arrays recurse through TakeValue; the limit keeps a damaged stream from using up
    // the stack.
    if (++depth_ > deepest) throw ComError(STG_E_READFAULT);

    VARIANT value;
    value.vt = VT_ARRAY | VT_VARIANT;
    value.parray = SafeArrayCreate(VT_VARIANT, static_cast<UINT>(bounds.size()), bounds.data());
    if (!value.parray) throw ComError(E_OUTOFMEMORY);
    // Owned before the first element is read, so an exception from TakeValue or
    // SafeArrayPutElement frees the array.
    Variant array = Variant::Own(value);
    ForEachPlace(bounds, [&](const LONG* place) {
        const Variant element = TakeValue();
        Check(SafeArrayPutElement(array.parray, place, &element));
    });
    --depth_;
    return array;
}
