// Values that any program can hand to any other: texts, variants, arrays, and objects whose members are
// called by name.
//
// Records (VARIANT, SAFEARRAY, BSTR) are what interfaces carry; they own nothing by themselves. Variant and
// BStr are their owners:
//
//     Variant name = "C:\\Scans";
//     engine->SetProperty(BStr("OUTPUTDIRECTORY"), name);
//     Variant value;
//     engine->GetProperty(BStr("OUTPUTDIRECTORY"), value.Out());
//     std::string folder = value.Text();
#pragma once

#include <concepts>
#include <vector>

#include "platform/com/types.h"

// --- Texts ---

// A wide text with its length in front of it, so it may hold zeros. Null is the empty text.
using BSTR = WCHAR*;

BSTR SysAllocString(const WCHAR* text);
BSTR SysAllocStringLen(const WCHAR* text, UINT length);  // without a text: room for `length` characters
void SysFreeString(BSTR text);
UINT SysStringLen(BSTR text);
UINT SysStringByteLen(BSTR text);

std::string Utf8(BSTR text);
std::u16string_view View(BSTR text);

class BStr {
  public:
    BStr() = default;
    BStr(std::string_view text);  // UTF-8
    BStr(const char* text) : BStr(std::string_view(text)) {}
    BStr(std::u16string_view text);
    BStr(const BStr& other) : BStr(View(other.text_)) {}
    BStr(BStr&& other) noexcept : text_(other.Detach()) {}
    ~BStr() { SysFreeString(text_); }
    BStr& operator=(BStr other) noexcept {
        std::swap(text_, other.text_);
        return *this;
    }

    operator BSTR() const { return text_; }
    BSTR* Out();
    [[nodiscard]] BSTR Detach() { return std::exchange(text_, nullptr); }
    std::string Text() const { return Utf8(text_); }

  private:
    BSTR text_ = nullptr;
};

// --- Variants ---

using VARTYPE = WORD;
enum VARENUM : VARTYPE {
    VT_EMPTY = 0,
    VT_NULL = 1,
    VT_I2 = 2,
    VT_I4 = 3,
    VT_R4 = 4,
    VT_R8 = 5,
    VT_CY = 6,
    VT_DATE = 7,
    VT_BSTR = 8,
    VT_DISPATCH = 9,
    VT_ERROR = 10,
    VT_BOOL = 11,
    VT_VARIANT = 12,
    VT_UNKNOWN = 13,
    VT_DECIMAL = 14,
    VT_I1 = 16,
    VT_UI1 = 17,
    VT_UI2 = 18,
    VT_UI4 = 19,
    VT_I8 = 20,
    VT_UI8 = 21,
    VT_INT = 22,
    VT_UINT = 23,
    VT_VOID = 24,
    VT_HRESULT = 25,
    VT_PTR = 26,
    VT_SAFEARRAY = 27,
    VT_CARRAY = 28,
    VT_USERDEFINED = 29,
    VT_LPSTR = 30,
    VT_LPWSTR = 31,
    VT_FILETIME = 64,
    VT_TYPEMASK = 0xFFF,
    VT_ARRAY = 0x2000,
    VT_BYREF = 0x4000,
};

enum VARIANT_BOOL : std::int16_t { VARIANT_FALSE = 0, VARIANT_TRUE = -1 };

// Ten thousandths.
struct CY {
    LONGLONG int64;
};

// Days since 1899-12-30, the time of day as the fraction.
using DATE = double;

// An integer of 96 bits, divided by 10 to the power of `scale`.
struct DECIMAL {
    static constexpr BYTE negative = 0x80;

    WORD wReserved;
    BYTE scale;  // 0 to 28
    BYTE sign;
    DWORD Hi32;
    ULONGLONG Lo64;
};

struct SAFEARRAY;
struct IDispatch;

struct VARIANT {
    VARTYPE vt = VT_EMPTY;
    WORD wReserved1 = 0;
    WORD wReserved2 = 0;
    WORD wReserved3 = 0;
    union {
        DECIMAL decVal = {};
        LONGLONG llVal;
        ULONGLONG ullVal;
        LONG lVal;
        DWORD ulVal;
        INT intVal;
        UINT uintVal;
        std::int16_t iVal;
        WORD uiVal;
        std::int8_t cVal;
        BYTE bVal;
        float fltVal;
        double dblVal;
        VARIANT_BOOL boolVal;
        HRESULT scode;
        CY cyVal;
        DATE date;
        BSTR bstrVal;
        IUnknown* punkVal;
        IDispatch* pdispVal;
        SAFEARRAY* parray;
        void* byref;  // VT_BYREF: the value lies there
        VARIANT* pvarVal;
        BSTR* pbstrVal;
        LONG* plVal;
        VARIANT_BOOL* pboolVal;
        IUnknown** ppunkVal;
        IDispatch** ppdispVal;
        SAFEARRAY** pparray;
    };
};

HRESULT VariantClear(VARIANT* value);  // frees what it holds; what it only points to stays
HRESULT VariantCopy(VARIANT* target, const VARIANT* source);
HRESULT VariantCopyInd(VARIANT* target, const VARIANT* source);  // follows VT_BYREF

inline constexpr WORD VARIANT_NOVALUEPROP =
    1;                                        // objects stay objects: their default property isn't asked for
inline constexpr WORD VARIANT_ALPHABOOL = 2;  // "True" and "False" in place of "-1" and "0"

// Target and source may be the same variant; a failure leaves the target as it was.
//
// Numbers are rounded to the nearest whole one, to the even one of two, and must fit (DISP_E_OVERFLOW). Texts
// are the same in every language, so that a stored one keeps its meaning: numbers have a decimal point and
// all their digits, dates look like "2026-12-31 13:37:00". An object is asked for its default property when a
// plain value is wanted.
HRESULT VariantChangeType(VARIANT* target, const VARIANT* source, WORD flags, VARTYPE type);

class Variant : public VARIANT {
  public:
    Variant() = default;
    Variant(const VARIANT& value) { VariantCopy(this, &value); }
    Variant(const Variant& value) : Variant(static_cast<const VARIANT&>(value)) {}
    Variant(Variant&& other) noexcept : VARIANT(std::exchange(static_cast<VARIANT&>(other), VARIANT())) {}
    template <std::same_as<bool> Bool>  // not pointers, which would become true
    Variant(Bool value) : Variant(value ? VARIANT_TRUE : VARIANT_FALSE) {}
    Variant(VARIANT_BOOL value);
    Variant(std::int16_t value);
    Variant(LONG value);
    Variant(double value);
    Variant(const char* text) : Variant(std::string_view(text)) {}
    Variant(const std::string& text) : Variant(std::string_view(text)) {}
    Variant(std::string_view text);
    Variant(std::u16string_view text);
    Variant(const BStr& text) : Variant(View(text)) {}
    Variant(IDispatch* object);
    Variant(IUnknown* object);
    template <typename T>
    Variant(const ComPtr<T>& object) : Variant(object.Get()) {}
    Variant(const std::vector<Variant>& items);  // one dimension from 0, as VT_ARRAY | VT_VARIANT
    // Takes over what somebody else has filled.
    static Variant Own(const VARIANT& value);
    ~Variant() { VariantClear(this); }
    Variant& operator=(Variant other) noexcept {
        std::swap(static_cast<VARIANT&>(*this), static_cast<VARIANT&>(other));
        return *this;
    }

    VARIANT* Out();
    [[nodiscard]] VARIANT Detach() { return std::exchange(static_cast<VARIANT&>(*this), VARIANT()); }

    // Converted; a ComError (error_info.h) when it can't be.
    Variant As(VARTYPE type) const;
    std::string Text() const;
    LONG Number() const;
    double Real() const;
    bool Truth() const;
    ComPtr<IUnknown> Object() const;
    template <typename T>
    ComPtr<T> Object() const {
        return Object().As<T>();
    }
    std::vector<Variant> Items() const;  // of an array with one dimension
};

// --- Arrays ---

struct SAFEARRAYBOUND {
    DWORD cElements = 0;
    LONG lLbound = 0;
};

// Elements lie with the first dimension's index running fastest. Indices are given first dimension first.
SAFEARRAY* SafeArrayCreate(VARTYPE type, UINT dimensions, const SAFEARRAYBOUND* bounds);
SAFEARRAY* SafeArrayCreateVector(VARTYPE type, LONG lowerBound, DWORD count);
HRESULT SafeArrayDestroy(SAFEARRAY* array);  // with all its elements
HRESULT SafeArrayCopy(const SAFEARRAY* array, SAFEARRAY** copy);

UINT SafeArrayGetDim(const SAFEARRAY* array);
HRESULT SafeArrayGetLBound(const SAFEARRAY* array, UINT dimension, LONG* bound);  // dimensions count from 1
HRESULT SafeArrayGetUBound(const SAFEARRAY* array, UINT dimension, LONG* bound);

// A copy of the element; interfaces, texts and variants get a reference or copy of their own.
HRESULT SafeArrayGetElement(SAFEARRAY* array, const LONG* indices, void* element);
// For interfaces and texts `element` is the pointer itself, for other types the value's address.
HRESULT SafeArrayPutElement(SAFEARRAY* array, const LONG* indices, const void* element);
HRESULT SafeArrayPtrOfIndex(SAFEARRAY* array, const LONG* indices, void** element);

// A locked array can't be destroyed.
HRESULT SafeArrayAccessData(SAFEARRAY* array, void** data);
HRESULT SafeArrayUnaccessData(SAFEARRAY* array);

// --- Objects whose members are called by name or number ---

using DISPID = LONG;
inline constexpr DISPID DISPID_VALUE = 0;
inline constexpr DISPID DISPID_UNKNOWN = -1;
inline constexpr DISPID DISPID_PROPERTYPUT = -3;

inline constexpr WORD DISPATCH_METHOD = 1;
inline constexpr WORD DISPATCH_PROPERTYGET = 2;
inline constexpr WORD DISPATCH_PROPERTYPUT = 4;
inline constexpr WORD DISPATCH_PROPERTYPUTREF = 8;

struct DISPPARAMS {
    VARIANT* rgvarg = nullptr;  // the last argument first
    DISPID* rgdispidNamedArgs = nullptr;
    UINT cArgs = 0;
    UINT cNamedArgs = 0;
};

// What went wrong behind DISP_E_EXCEPTION. The receiver frees the texts.
struct EXCEPINFO {
    WORD wCode = 0;
    BSTR bstrSource = nullptr;
    BSTR bstrDescription = nullptr;
    BSTR bstrHelpFile = nullptr;
    DWORD dwHelpContext = 0;
    HRESULT scode = 0;
};

struct ITypeInfo;

struct IDispatch : Interface<"00020400-0000-0000-C000-000000000046"> {
    virtual HRESULT GetTypeInfoCount(UINT* count) = 0;
    virtual HRESULT GetTypeInfo(UINT index, LCID locale, ITypeInfo** info) = 0;
    virtual HRESULT GetIDsOfNames(REFIID reserved, WCHAR** names, UINT count, LCID locale, DISPID* ids) = 0;
    virtual HRESULT Invoke(DISPID member, REFIID reserved, LCID locale, WORD flags, DISPPARAMS* arguments,
                           VARIANT* result, EXCEPINFO* exception, UINT* wrongArgument) = 0;
};

// --- Type descriptions ---

enum TYPEKIND : INT { TKIND_INTERFACE = 3, TKIND_DISPATCH = 4, TKIND_COCLASS = 5 };

struct TYPEATTR {
    GUID guid;
    TYPEKIND typekind = TKIND_DISPATCH;
    WORD cFuncs = 0;
};

struct TLIBATTR {
    GUID guid;
    LCID lcid = 0;
    WORD wMajorVerNum = 1;
    WORD wMinorVerNum = 0;
};

// As much of a description as callers ask for: whose it is and what its members are called.
struct ITypeInfo : Interface<"00020401-0000-0000-C000-000000000046"> {
    virtual HRESULT GetTypeAttr(TYPEATTR** attributes) = 0;
    virtual void ReleaseTypeAttr(TYPEATTR* attributes) = 0;
    virtual HRESULT GetIDsOfNames(WCHAR** names, UINT count, DISPID* ids) = 0;
    virtual HRESULT GetDocumentation(DISPID member, BSTR* name, BSTR* help, DWORD* helpContext,
                                     BSTR* helpFile) = 0;
};

struct ITypeLib : Interface<"00020402-0000-0000-C000-000000000046"> {
    virtual HRESULT GetLibAttr(TLIBATTR** attributes) = 0;
    virtual void ReleaseTLibAttr(TLIBATTR* attributes) = 0;
    virtual HRESULT GetDocumentation(INT index, BSTR* name, BSTR* help, DWORD* helpContext,
                                     BSTR* helpFile) = 0;
};

enum SYSKIND : INT { SYS_WIN32 = 1, SYS_WIN64 = 3 };

// Libraries are registered, not read: nobody here works from their content. A file's library is known by a
// number made from that content, the same each time.
HRESULT LoadTypeLib(const WCHAR* fileName, ITypeLib** library);
HRESULT RegisterTypeLib(ITypeLib* library, const WCHAR* fileName, const WCHAR* helpFolder);
HRESULT UnRegisterTypeLib(REFGUID library, WORD major, WORD minor, LCID locale, SYSKIND system);
