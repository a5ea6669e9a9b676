#include <cstring>

#include "platform/com/elements.h"
#include "platform/com/error_info.h"

namespace {

bool IsObject(VARTYPE type) {
    return type == VT_DISPATCH || type == VT_UNKNOWN;
}

template <typename T>
VARIANT Filled(VARTYPE type, T VARIANT::*field, T value) {
    VARIANT result;
    result.vt = type;
    result.*field = value;
    return result;
}

VARIANT HoldObject(VARTYPE type, IUnknown* object) {
    if (object) object->AddRef();
    return Filled(type, &VARIANT::punkVal, object);
}

}  // namespace

HRESULT VariantClear(VARIANT* value) {
    if (!(value->vt & VT_BYREF)) {
        if (value->vt & VT_ARRAY) {
            const HRESULT result = SafeArrayDestroy(value->parray);
            if (FAILED(result)) return result;
        } else if (value->vt == VT_BSTR) {
            SysFreeString(value->bstrVal);
        } else if (IsObject(value->vt) && value->punkVal) {
            value->punkVal->Release();
        }
    }
    *value = VARIANT();
    return S_OK;
}

HRESULT VariantCopy(VARIANT* target, const VARIANT* source) {
    if (target == source) return S_OK;
    VARIANT copy = *source;
    HRESULT result = S_OK;
    if (!(copy.vt & VT_BYREF)) {
        if (copy.vt & VT_ARRAY) {
            result = SafeArrayCopy(source->parray, &copy.parray);
        } else if (copy.vt == VT_BSTR && copy.bstrVal) {
            copy.bstrVal = SysAllocStringLen(source->bstrVal, SysStringLen(source->bstrVal));
            if (!copy.bstrVal) result = E_OUTOFMEMORY;
        } else if (IsObject(copy.vt) && copy.punkVal) {
            copy.punkVal->AddRef();
        }
    }
    if (SUCCEEDED(result)) result = VariantClear(target);
    if (SUCCEEDED(result)) *target = copy;
    return result;
}

HRESULT VariantCopyInd(VARIANT* target, const VARIANT* source) {
    if (!(source->vt & VT_BYREF)) return VariantCopy(target, source);
    if (!source->byref) return E_INVALIDARG;
    const VARTYPE type = source->vt & ~VT_BYREF;
    if (type == VT_VARIANT) {
        // One step only: a variant that points to another one in turn would be a ring.
        if (source->pvarVal->vt == (VT_BYREF | VT_VARIANT)) return E_INVALIDARG;
        return VariantCopyInd(target, source->pvarVal);
    }
    const UINT size = type & VT_ARRAY ? sizeof(SAFEARRAY*) : ElementSize(type);
    if (!size) return DISP_E_BADVARTYPE;
    VARIANT value;
    value.vt = type;
    std::memcpy(&value.decVal, source->byref, size);
    return VariantCopy(target, &value);
}

Variant::Variant(VARIANT_BOOL value) : VARIANT(Filled(VT_BOOL, &VARIANT::boolVal, value)) {}
Variant::Variant(std::int16_t value) : VARIANT(Filled(VT_I2, &VARIANT::iVal, value)) {}
Variant::Variant(LONG value) : VARIANT(Filled(VT_I4, &VARIANT::lVal, value)) {}
Variant::Variant(double value) : VARIANT(Filled(VT_R8, &VARIANT::dblVal, value)) {}
Variant::Variant(std::string_view text) : VARIANT(Filled(VT_BSTR, &VARIANT::bstrVal, BStr(text).Detach())) {}
Variant::Variant(std::u16string_view text)
    : VARIANT(Filled(VT_BSTR, &VARIANT::bstrVal, BStr(text).Detach())) {}
Variant::Variant(IDispatch* object) : VARIANT(HoldObject(VT_DISPATCH, object)) {}
Variant::Variant(IUnknown* object) : VARIANT(HoldObject(VT_UNKNOWN, object)) {}

Variant::Variant(const std::vector<Variant>& items) {
    SAFEARRAY* array = SafeArrayCreateVector(VT_VARIANT, 0, static_cast<DWORD>(items.size()));
    if (!array) throw std::bad_alloc();
    *this = Own(Filled(VT_ARRAY | VT_VARIANT, &VARIANT::parray, array));
    for (LONG i = 0; i < static_cast<LONG>(items.size()); ++i)
        Check(
            SafeArrayPutElement(array, &i, static_cast<const VARIANT*>(&items[static_cast<std::size_t>(i)])));
}

Variant Variant::Own(const VARIANT& value) {
    Variant owner;
    static_cast<VARIANT&>(owner) = value;
    return owner;
}

VARIANT* Variant::Out() {
    VariantClear(this);
    return this;
}

Variant Variant::As(VARTYPE type) const {
    Variant result;
    Check(VariantChangeType(&result, this, VARIANT_ALPHABOOL, type));
    return result;
}

std::string Variant::Text() const {
    return Utf8(As(VT_BSTR).bstrVal);
}
LONG Variant::Number() const {
    return As(VT_I4).lVal;
}
double Variant::Real() const {
    return As(VT_R8).dblVal;
}
bool Variant::Truth() const {
    return As(VT_BOOL).boolVal != VARIANT_FALSE;
}
ComPtr<IUnknown> Variant::Object() const {
    return As(VT_UNKNOWN).punkVal;
}

std::vector<Variant> Variant::Items() const {
    if (!(vt & VT_ARRAY) || (vt & VT_BYREF) || SafeArrayGetDim(parray) > 1)
        throw ComError(DISP_E_TYPEMISMATCH);
    std::vector<Variant> items;
    LONG first = 0;
    LONG last = -1;
    if (parray) {
        SafeArrayGetLBound(parray, 1, &first);
        SafeArrayGetUBound(parray, 1, &last);
    }
    const VARTYPE type = vt & ~VT_ARRAY;
    for (LONG i = first; i <= last; ++i) {
        VARIANT element;
        element.vt = VT_BYREF | type;
        Check(SafeArrayPtrOfIndex(parray, &i, &element.byref));
        Check(VariantCopyInd(&items.emplace_back(), &element));
    }
    return items;
}
