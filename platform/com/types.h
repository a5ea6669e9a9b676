// What every COM object and every caller of one needs: identifiers, results, IUnknown, and a pointer that
// counts.
//
// An interface names its identifier and its parent, and lists its operations in the order of their places:
//
//     struct IPage : Interface<"5E1D2C1A-0C5B-4A6C-8F0A-2F6B1D0C9A11", IDispatch> {
//         virtual HRESULT Load(BSTR fileName) = 0;
//     };
#pragma once

#include <compare>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "platform/types.h"

// --- Identifiers ---

struct GUID {
    DWORD Data1 = 0;
    WORD Data2 = 0;
    WORD Data3 = 0;
    BYTE Data4[8] = {};

    constexpr GUID() = default;
    // "33D4E478-F8CF-43B0-9C5A-4B3F45594D52"; anything else doesn't compile.
    consteval GUID(const char (&text)[37]) {
        const auto digit = [&](int at) -> DWORD {
            const char c = text[at];
            if (c >= '0' && c <= '9') return static_cast<DWORD>(c - '0');
            if (c >= 'A' && c <= 'F') return static_cast<DWORD>(c - 'A' + 10);
            if (c >= 'a' && c <= 'f') return static_cast<DWORD>(c - 'a' + 10);
            throw "no hexadecimal digit";
        };
        const auto number = [&](int at, int digits) {
            DWORD value = 0;
            for (int i = 0; i < digits; ++i) value = value << 4 | digit(at + i);
            return value;
        };
        Data1 = number(0, 8);
        Data2 = static_cast<WORD>(number(9, 4));
        Data3 = static_cast<WORD>(number(14, 4));
        for (int i = 0; i < 8; ++i) Data4[i] = static_cast<BYTE>(number(i < 2 ? 19 + 2 * i : 20 + 2 * i, 2));
    }
    auto operator<=>(const GUID&) const = default;
};

using IID = GUID;
using CLSID = GUID;
using REFGUID = const GUID&;
using REFIID = const IID&;
using REFCLSID = const CLSID&;

inline constexpr GUID GUID_NULL;

std::string GuidText(REFGUID id);                         // "{33D4E478-F8CF-43B0-9C5A-4B3F45594D52}"
std::optional<GUID> GuidFromText(std::string_view text);  // in that form, in either letter case

HRESULT CoCreateGuid(GUID* id);
int StringFromGUID2(REFGUID id, WCHAR* buffer,
                    int size);  // 39 with the closing zero; 0 when the buffer is too small

// --- Results ---

constexpr HRESULT Result(std::uint32_t code) {
    return static_cast<HRESULT>(code);
}

inline constexpr HRESULT S_OK = 0;
inline constexpr HRESULT S_FALSE = 1;
inline constexpr HRESULT E_NOTIMPL = Result(0x80004001);
inline constexpr HRESULT E_NOINTERFACE = Result(0x80004002);
inline constexpr HRESULT E_POINTER = Result(0x80004003);
inline constexpr HRESULT E_ABORT = Result(0x80004004);
inline constexpr HRESULT E_FAIL = Result(0x80004005);
inline constexpr HRESULT E_UNEXPECTED = Result(0x8000FFFF);
inline constexpr HRESULT E_HANDLE = Result(0x80070006);
inline constexpr HRESULT E_OUTOFMEMORY = Result(0x8007000E);
inline constexpr HRESULT E_INVALIDARG = Result(0x80070057);

inline constexpr HRESULT RPC_E_CHANGED_MODE =
    Result(0x80010106);  // the thread is in an apartment of the other kind
inline constexpr HRESULT RPC_E_DISCONNECTED = Result(0x80010108);  // the object's apartment has ended
inline constexpr HRESULT CO_E_NOTINITIALIZED = Result(0x800401F0);
inline constexpr HRESULT CO_E_CLASSSTRING = Result(0x800401F3);
inline constexpr HRESULT REGDB_E_CLASSNOTREG = Result(0x80040154);
inline constexpr HRESULT CLASS_E_NOAGGREGATION = Result(0x80040110);
inline constexpr HRESULT CLASS_E_CLASSNOTAVAILABLE = Result(0x80040111);

inline constexpr HRESULT DISP_E_MEMBERNOTFOUND = Result(0x80020003);
inline constexpr HRESULT DISP_E_PARAMNOTFOUND = Result(0x80020004);
inline constexpr HRESULT DISP_E_TYPEMISMATCH = Result(0x80020005);
inline constexpr HRESULT DISP_E_UNKNOWNNAME = Result(0x80020006);
inline constexpr HRESULT DISP_E_NONAMEDARGS = Result(0x80020007);
inline constexpr HRESULT DISP_E_BADVARTYPE = Result(0x80020008);
inline constexpr HRESULT DISP_E_EXCEPTION = Result(0x80020009);
inline constexpr HRESULT DISP_E_OVERFLOW = Result(0x8002000A);
inline constexpr HRESULT DISP_E_BADINDEX = Result(0x8002000B);
inline constexpr HRESULT DISP_E_ARRAYISLOCKED = Result(0x8002000D);
inline constexpr HRESULT DISP_E_BADPARAMCOUNT = Result(0x8002000E);
inline constexpr HRESULT TYPE_E_ELEMENTNOTFOUND = Result(0x8002802B);
inline constexpr HRESULT TYPE_E_CANTLOADLIBRARY = Result(0x80029C4A);

inline constexpr HRESULT CONNECT_E_NOCONNECTION = Result(0x80040200);
inline constexpr HRESULT CONNECT_E_CANNOTCONNECT = Result(0x80040202);
inline constexpr HRESULT STG_E_READFAULT = Result(0x8003001E);
inline constexpr HRESULT STG_E_INVALIDFUNCTION = Result(0x80030001);
inline constexpr HRESULT STG_E_MEDIUMFULL = Result(0x80030070);
inline constexpr HRESULT SELFREG_E_CLASS = Result(0x80040201);

inline constexpr DWORD FACILITY_ITF = 4;
inline constexpr DWORD FACILITY_WIN32 = 7;

constexpr bool SUCCEEDED(HRESULT result) {
    return result >= 0;
}
constexpr bool FAILED(HRESULT result) {
    return result < 0;
}
constexpr DWORD HRESULT_FACILITY(HRESULT result) {
    return static_cast<DWORD>(result) >> 16 & 0x1FFF;
}
constexpr HRESULT HRESULT_FROM_WIN32(DWORD error) {
    return static_cast<HRESULT>(error) <= 0 ? static_cast<HRESULT>(error)
                                            : Result((error & 0xFFFF) | FACILITY_WIN32 << 16 | 0x80000000);
}

// --- Interfaces ---

struct IUnknown {
    static constexpr IID iid{"00000000-0000-0000-C000-000000000046"};

    virtual HRESULT QueryInterface(REFIID id, void** result) = 0;
    virtual DWORD AddRef() = 0;
    virtual DWORD Release() = 0;

  protected:
    ~IUnknown() = default;
};

template <GUID Id, typename ParentInterface = IUnknown>
struct Interface : ParentInterface {
    using Parent = ParentInterface;
    static constexpr IID iid = Id;

  protected:
    ~Interface() = default;
};

// Holds one reference. Calls that return an interface get the pointer's Out():
//
//     ComPtr<IPage> page;
//     engine->Scan(name, page.Out());
template <typename T>
class ComPtr {
  public:
    ComPtr() = default;
    ComPtr(std::nullptr_t) {}
    ComPtr(T* object) : object_(object) {
        if (object_) object_->AddRef();
    }
    ComPtr(const ComPtr& other) : ComPtr(other.object_) {}
    ComPtr(ComPtr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    template <typename Other>
    requires std::is_convertible_v<Other*, T*> ComPtr(const ComPtr<Other>& other) : ComPtr(other.Get()) {}
    ~ComPtr() { Reset(); }
    ComPtr& operator=(ComPtr other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }

    // Takes over a reference that somebody else has counted.
    static ComPtr Own(T* object) {
        ComPtr owner;
        owner.object_ = object;
        return owner;
    }

    T* Get() const { return object_; }
    T* operator->() const { return object_; }
    T& operator*() const { return *object_; }
    explicit operator bool() const { return object_; }
    bool operator==(const ComPtr&) const = default;

    void Reset() {
        if (T* object = std::exchange(object_, nullptr)) object->Release();
    }
    T** Out() {
        Reset();
        return &object_;
    }
    // Hands the reference to the caller: `*result = page.Detach();`
    [[nodiscard]] T* Detach() { return std::exchange(object_, nullptr); }

    // The same object by another of its interfaces; null when it hasn't that one.
    template <typename Other>
    ComPtr<Other> As() const {
        void* found = nullptr;
        if (!object_ || FAILED(object_->QueryInterface(Other::iid, &found))) return {};
        return ComPtr<Other>::Own(static_cast<Other*>(found));
    }

  private:
    T* object_ = nullptr;
};

// --- Memory that one side allocates and the other frees ---

void* CoTaskMemAlloc(std::size_t size);
void CoTaskMemFree(void* block);
