// Calls an object's members by name, as scripts and older programs do. Failures are thrown as ComError.
//
//     LateBound site(object);
//     site.Put("Name", "Scans");
//     site.Call("SetInfo");
//     for (const Variant& entry : site.Get("Bindings").Items()) ...
#pragma once

#include <initializer_list>

#include "platform/com/automation.h"

class LateBound {
  public:
    LateBound() = default;
    LateBound(IUnknown* object);
    LateBound(const Variant& value) : LateBound(value.Object().Get()) {}
    explicit LateBound(const char* progId);  // creates the object

    Variant Call(const char* member, std::initializer_list<Variant> arguments = {}) const;
    Variant Get(const char* property, std::initializer_list<Variant> arguments = {}) const;
    void Put(const char* property, const Variant& value, std::initializer_list<Variant> arguments = {}) const;

    explicit operator bool() const { return static_cast<bool>(object_); }
    IDispatch* Object() const { return object_.Get(); }

  private:
    Variant Invoke(const char* member, WORD kind, std::vector<Variant> arguments) const;

    ComPtr<IDispatch> object_;
};
