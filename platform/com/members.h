// The members of an interface that programs call by name: one row each.
//
//     const MemberTable IEngine::members = {
//         Method(1, "Scan", &IEngine::Scan),
//         Property(2, "OutputDirectory", &IEngine::get_OutputDirectory, &IEngine::put_OutputDirectory),
//     };
//
// The functions' own types tell how arguments are converted. A pointer is something that comes back; the last
// one is the result when the caller gives no variable for it. VARIANT arguments at the end may be left out.
#pragma once

#include <functional>
#include <initializer_list>
#include <tuple>
#include <vector>

#include "platform/com/automation.h"

// The arguments of one call by name. Positions count from 0 in natural order.
class CallArguments {
  public:
    CallArguments(const DISPPARAMS& given, UINT expected, VARIANT* result)
        : given_(given), expected_(expected), result_(result) {}

    // Converted to the type. VT_VARIANT: as it is, a left-out one as VT_ERROR with DISP_E_PARAMNOTFOUND.
    Variant In(UINT position, VARTYPE type);
    void Out(UINT position, Variant value);

    HRESULT Problem() const { return problem_; }
    UINT WrongArgument() const { return wrongArgument_; }  // as callers count them: from the last

  private:
    VARIANT* Find(UINT position) const;
    void Refuse(UINT position, HRESULT problem);

    const DISPPARAMS& given_;
    const UINT expected_;
    VARIANT* const result_;
    HRESULT problem_ = S_OK;
    UINT wrongArgument_ = 0;
};

namespace members {

// How a C++ type travels in a variant.
template <VARTYPE Type, auto Field>
struct Travels {
    static constexpr VARTYPE type = Type;
    static auto Read(const Variant& value) { return value.*Field; }
    template <typename Value>
    static Variant Write(Value value) {
        VARIANT result;
        result.vt = Type;
        result.*Field = value;
        return Variant::Own(result);
    }
};

template <typename T>
struct As;
template <>
struct As<std::int16_t> : Travels<VT_I2, &VARIANT::iVal> {};
template <>
struct As<LONG> : Travels<VT_I4, &VARIANT::lVal> {};
template <>
struct As<DWORD> : Travels<VT_UI4, &VARIANT::ulVal> {};
template <>
struct As<LONGLONG> : Travels<VT_I8, &VARIANT::llVal> {};
template <>
struct As<BYTE> : Travels<VT_UI1, &VARIANT::bVal> {};
template <>
struct As<float> : Travels<VT_R4, &VARIANT::fltVal> {};
template <>
struct As<double> : Travels<VT_R8, &VARIANT::dblVal> {};
template <>
struct As<CY> : Travels<VT_CY, &VARIANT::cyVal> {};
template <>
struct As<VARIANT_BOOL> : Travels<VT_BOOL, &VARIANT::boolVal> {};
template <>
struct As<BSTR> : Travels<VT_BSTR, &VARIANT::bstrVal> {};
template <>
struct As<IDispatch*> : Travels<VT_DISPATCH, &VARIANT::pdispVal> {};
template <>
struct As<IUnknown*> : Travels<VT_UNKNOWN, &VARIANT::punkVal> {};
template <>
struct As<VARIANT> {
    static constexpr VARTYPE type = VT_VARIANT;
    static VARIANT Read(const Variant& value) { return value; }
    static Variant Write(const VARIANT& value) { return Variant::Own(value); }
};

template <typename T>
class Argument {
  public:
    Argument(CallArguments& arguments, UINT position) : value_(arguments.In(position, As<T>::type)) {}
    operator T() const { return As<T>::Read(value_); }
    void Return(CallArguments&, UINT) {}

  private:
    Variant value_;
};

template <typename T>
class Argument<T*> {
  public:
    Argument(CallArguments&, UINT) {}
    operator T*() { return &value_; }
    void Return(CallArguments& arguments, UINT position) { arguments.Out(position, As<T>::Write(value_)); }

  private:
    T value_{};
};

// Pointers that go in.
template <typename T>
requires requires {
    As<T*>::type;
}
class Argument<T*> {
  public:
    Argument(CallArguments& arguments, UINT position) : value_(arguments.In(position, As<T*>::type)) {}
    operator T*() const { return As<T*>::Read(value_); }
    void Return(CallArguments&, UINT) {}

  private:
    Variant value_;
};

using Call = std::function<HRESULT(IDispatch&, CallArguments&)>;

template <typename I, typename... Parameters, std::size_t... Positions>
Call MakeCall(HRESULT (I::*function)(Parameters...), std::index_sequence<Positions...>) {
    return [function](IDispatch& object, CallArguments& arguments) {
        std::tuple<Argument<Parameters>...> values{Argument<Parameters>(arguments, Positions)...};
        if (FAILED(arguments.Problem())) return arguments.Problem();
        const HRESULT result = (static_cast<I&>(object).*function)(std::get<Positions>(values)...);
        if (SUCCEEDED(result)) (std::get<Positions>(values).Return(arguments, Positions), ...);
        return result;
    };
}

}  // namespace members

struct Member {
    struct Kind {
        WORD flag;  // DISPATCH_...
        UINT parameters;
        members::Call call;
    };

    DISPID id;
    const char* name;
    std::vector<Kind> kinds;
};

template <typename I, typename... Parameters>
Member::Kind MemberKind(WORD flag, HRESULT (I::*function)(Parameters...)) {
    return {flag, sizeof...(Parameters),
            members::MakeCall(function, std::index_sequence_for<Parameters...>())};
}

template <typename Function>
Member Method(DISPID id, const char* name, Function function) {
    return {id, name, {MemberKind(DISPATCH_METHOD, function)}};
}
template <typename Get>
Member Property(DISPID id, const char* name, Get get) {
    return {id, name, {MemberKind(DISPATCH_PROPERTYGET, get)}};
}
template <typename Get, typename Put>
Member Property(DISPID id, const char* name, Get get, Put put) {
    return {id, name, {MemberKind(DISPATCH_PROPERTYGET, get), MemberKind(DISPATCH_PROPERTYPUT, put)}};
}

class MemberTable {
  public:
    MemberTable(std::initializer_list<Member> members) : members_(members) {}

    const std::vector<Member>& Rows() const { return members_; }
    HRESULT FindNames(WCHAR** names, UINT count, DISPID* ids) const;  // without regard to letter case

    // What the object tells about a failure (error_info.h) becomes DISP_E_EXCEPTION with its description.
    HRESULT Invoke(IDispatch& object, DISPID id, WORD flags, const DISPPARAMS* arguments, VARIANT* result,
                   EXCEPINFO* exception, UINT* wrongArgument) const;

  private:
    std::vector<Member> members_;
};

// The description that IDispatch::GetTypeInfo hands out.
ComPtr<ITypeInfo> DescribeType(REFGUID id, TYPEKIND kind, const MemberTable* members = nullptr);
