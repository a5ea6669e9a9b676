// Calls an object's members by name, as scripts and older programs do. Failures are thrown as ComError.
//
//     LateBound counter(object);
//     counter.Put("Name", "Scans");
//     counter.Call("Add", {1}).Number();
#pragma once

#include <initializer_list>

#include "platform/com/automation.h"

class LateBound {
  public:
    explicit LateBound(IUnknown* object);

    Variant Call(const char* member, std::initializer_list<Variant> arguments = {}) const;
    Variant Get(const char* property, std::initializer_list<Variant> arguments = {}) const;
    void Put(const char* property, const Variant& value, std::initializer_list<Variant> arguments = {}) const;

  private:
    Variant Invoke(const char* member, WORD kind, std::vector<Variant> arguments) const;

    const ComPtr<IDispatch> object_;
};
