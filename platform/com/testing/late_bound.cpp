/*
 * Calls members of an object by name through IDispatch. Call, Get and Put differ in the kind they
 * pass on and meet in Invoke, which looks up the member's number, hands over the arguments and
 * turns a failure into a ComError.
 */
#include "platform/com/testing/late_bound.h"

#include <algorithm>

#include "platform/com/error_info.h"
#include "platform/system/locale.h"

LateBound::LateBound(IUnknown* object) : object_(ComPtr<IUnknown>(object).As<IDispatch>()) {
    // Null gives E_POINTER, an object without IDispatch E_NOINTERFACE. Past this line object_ is
    // never null.
    if (!object_) throw ComError(object ? E_NOINTERFACE : E_POINTER);
}

Variant LateBound::Invoke(const char* member, WORD kind, std::vector<Variant> arguments) const {
    const BStr name(member);
    WCHAR* names = name;
    DISPID id = DISPID_UNKNOWN;
    Check(object_->GetIDsOfNames(GUID_NULL, &names, 1, LOCALE_USER_DEFAULT, &id));

    // IDispatch expects the last argument first: 1, 2, 3 goes out as 3, 2, 1. The value that Put
    // appends thereby lands at the front, where the named argument DISPID_PROPERTYPUT belongs.
    std::ranges::reverse(arguments);
    DISPID value = DISPID_PROPERTYPUT;
    const bool puts = kind == DISPATCH_PROPERTYPUT;
    DISPPARAMS parameters{arguments.data(), puts ? &value : nullptr, static_cast<UINT>(arguments.size()),
                          puts ? 1u : 0u};
    Variant result;
    EXCEPINFO exception;
    const HRESULT answer = object_->Invoke(id, GUID_NULL, LOCALE_USER_DEFAULT, kind, &parameters,
                                           puts ? nullptr : &result, &exception, nullptr);
    if (answer != DISP_E_EXCEPTION) {
        Check(answer);
        return result;
    }
    // The strings in the exception belong to the caller, so the description is copied before they
    // are freed.
    const std::string description = Utf8(exception.bstrDescription);
    SysFreeString(exception.bstrSource);
    SysFreeString(exception.bstrDescription);
    SysFreeString(exception.bstrHelpFile);
    throw ComError(exception.scode, description);
}

Variant LateBound::Call(const char* member, std::initializer_list<Variant> arguments) const {
    return Invoke(member, DISPATCH_METHOD, arguments);
}

Variant LateBound::Get(const char* property, std::initializer_list<Variant> arguments) const {
    return Invoke(property, DISPATCH_PROPERTYGET, arguments);
}

void LateBound::Put(const char* property, const Variant& value,
                    std::initializer_list<Variant> arguments) const {
    std::vector<Variant> all = arguments;
    all.push_back(value);
    Invoke(property, DISPATCH_PROPERTYPUT, std::move(all));
}
