// Carries the calls of an interface into the apartment where an object lives.
//
// IDispatch and the interfaces of events have their proxies already, so all objects can be called by name
// from any thread. An interface that is called by its places brings a proxy with one line an operation:
//
//     struct DatabaseProxy final : Proxy<IDatabase> {
//         using Proxy::Proxy;
//         HRESULT GetVersion(WCHAR** version) override { return Call(&IDatabase::GetVersion, version); }
//     };
//
//     .proxies = {ProxyFor<DatabaseProxy>("IDatabase")},     // in the module's ComServer
//
// The caller waits meanwhile, so records and buffers are used where they are. Interfaces among the arguments
// are changed into ones that the other side may call: I* goes in, I** comes back, a VARIANT* may do both.
#pragma once

#include <atomic>
#include <concepts>
#include <functional>
#include <map>
#include <memory>
#include <span>
#include <tuple>
#include <vector>

#include "platform/com/automation.h"

class Apartment;
class ProxyInterface;

// How many objects of this module are alive: each module has its own count.
[[gnu::visibility("hidden")]] inline std::atomic<int> moduleObjects = 0;

// Stands for an object in all other apartments.
class ObjectProxy final : public IUnknown {
  public:
    static constexpr IID iid{"6B0B7A54-6C1E-4C7B-9C53-2D8F0E5A7F10"};

    // In the object's apartment. The same object gets the same proxy while there is one.
    static ComPtr<ObjectProxy> Of(IUnknown* object, const std::shared_ptr<Apartment>& home);
    // For an apartment that ends: its objects are let go, and calls to them fail from now on.
    static void Disconnect(const Apartment& home);

    ComPtr<IUnknown> Here();  // the object itself in its own apartment, else this

    HRESULT QueryInterface(REFIID id, void** result) override;
    DWORD AddRef() override { return ++references_; }
    DWORD Release() override;

    // Runs `call` in the object's apartment. `pack` and `unpack` change the interfaces among the arguments,
    // on each side.
    HRESULT Carry(const std::function<void()>& pack, const std::function<void()>& unpack,
                  const std::function<HRESULT()>& call);

  private:
    using Objects = std::vector<IUnknown*>;

    ObjectProxy(IUnknown* object, std::shared_ptr<Apartment> home);
    bool IsConnected();
    ProxyInterface* FindInterface(REFIID id);
    static void ReleaseAll(const Objects& objects);

    const std::shared_ptr<Apartment> home_;
    IUnknown* const identity_;
    std::atomic<DWORD> references_ = 1;
    Objects objects_;  // the references that it holds in the object's apartment; none any more when that has
                       // ended
    std::map<IID, std::unique_ptr<ProxyInterface>> interfaces_;
};

class ProxyInterface {
  public:
    ProxyInterface() { ++moduleObjects; }
    virtual ~ProxyInterface() { --moduleObjects; }
    virtual void* Address() = 0;
};

struct ProxyClass {
    IID id;
    const char* name;
    std::unique_ptr<ProxyInterface> (*create)(ObjectProxy& object, void* target);
};

template <typename Class>
ProxyClass ProxyFor(const char* name) {
    return {Class::iid, name, [](ObjectProxy& object, void* target) -> std::unique_ptr<ProxyInterface> {
                return std::make_unique<Class>(object, target);
            }};
}

// What a module answers with when it is asked for the class of an interface's proxy.
struct IProxySource : Interface<"2E1C6C0B-7B8E-4B0D-A1F3-5A2C9D0E7F42"> {
    virtual const ProxyClass& Proxies() = 0;
};

// --- Arguments on their way ---

namespace carried {

void Pack(IUnknown*& object);               // owned; becomes a form that any thread may hold
void Unpack(IUnknown*& object, REFIID id);  // and the interface that this thread may call
void Pack(VARIANT& value);
void Unpack(VARIANT& value);

template <typename T>
struct Argument {
    explicit Argument(T given) : value(given) {}
    T Get() { return value; }
    void Pack() {}
    void Unpack() {}

    T value;
};

template <std::derived_from<IUnknown> I>
struct Argument<I*> {
    explicit Argument(I* given) : object(given) {
        if (object) object->AddRef();
    }
    ~Argument() {
        if (object) object->Release();
    }
    Argument(const Argument&) = delete;
    I* Get() { return static_cast<I*>(object); }
    void Pack() { carried::Pack(object); }
    void Unpack() { carried::Unpack(object, I::iid); }

    IUnknown* object;
};

template <std::derived_from<IUnknown> I>
struct Argument<I**> {
    explicit Argument(I** given) : target(given) {
        if (target) *target = nullptr;
    }
    ~Argument() {
        if (object) object->Release();
    }
    Argument(const Argument&) = delete;
    I** Get() { return target ? &answer : nullptr; }
    void Pack() {
        if (answer) object = std::exchange(answer, nullptr);
        carried::Pack(object);
    }
    void Unpack() {
        carried::Unpack(object, I::iid);
        if (object) *target = static_cast<I*>(std::exchange(object, nullptr));
    }

    I** const target;
    I* answer = nullptr;
    IUnknown* object = nullptr;
};

template <>
struct Argument<VARIANT> {
    explicit Argument(const VARIANT& given) : value(given) {}
    VARIANT Get() { return value; }
    void Pack() { carried::Pack(value); }
    void Unpack() { carried::Unpack(value); }

    Variant value;
};

template <>
struct Argument<VARIANT*> {
    explicit Argument(VARIANT* given) : value(given) {}
    VARIANT* Get() { return value; }
    void Pack() {
        if (value) carried::Pack(*value);
    }
    void Unpack() {
        if (value) carried::Unpack(*value);
    }

    VARIANT* const value;
};

template <>
struct Argument<DISPPARAMS*> {
    explicit Argument(const DISPPARAMS* given);
    DISPPARAMS* Get() { return &parameters; }
    void Pack() {
        for (Variant& value : values) carried::Pack(value);
    }
    void Unpack() {
        for (Variant& value : values) carried::Unpack(value);
    }

    std::vector<Variant> values;
    DISPPARAMS parameters;
};

}  // namespace carried

template <typename I>
class Proxy : public I, public ProxyInterface {
  public:
    Proxy(ObjectProxy& object, void* target) : object_(object), target_(static_cast<I*>(target)) {}

    HRESULT QueryInterface(REFIID id, void** result) final { return object_.QueryInterface(id, result); }
    DWORD AddRef() final { return object_.AddRef(); }
    DWORD Release() final { return object_.Release(); }
    void* Address() final { return static_cast<I*>(this); }

  protected:
    template <typename Owner, typename... Parameters>
    HRESULT Call(HRESULT (Owner::*function)(Parameters...), std::type_identity_t<Parameters>... values) {
        std::tuple<carried::Argument<Parameters>...> arguments{values...};
        return object_.Carry([&] { std::apply([](auto&... each) { (each.Pack(), ...); }, arguments); },
                             [&] { std::apply([](auto&... each) { (each.Unpack(), ...); }, arguments); },
                             [&] {
                                 return std::apply(
                                     [&](auto&... each) { return (target_->*function)(each.Get()...); },
                                     arguments);
                             });
    }

    ObjectProxy& object_;
    I* const target_;  // the interface in the object's own apartment
};

// For interfaces that can also be called by name.
template <typename I>
class DispatchProxy : public Proxy<I> {
  public:
    using Proxy<I>::Proxy;

    HRESULT GetTypeInfoCount(UINT* count) override { return this->Call(&IDispatch::GetTypeInfoCount, count); }
    HRESULT GetTypeInfo(UINT index, LCID locale, ITypeInfo** info) override {
        return this->Call(&IDispatch::GetTypeInfo, index, locale, info);
    }
    HRESULT GetIDsOfNames(REFIID reserved, WCHAR** names, UINT count, LCID locale, DISPID* ids) override {
        return this->Call(&IDispatch::GetIDsOfNames, reserved, names, count, locale, ids);
    }
    HRESULT Invoke(DISPID member, REFIID reserved, LCID locale, WORD flags, DISPPARAMS* arguments,
                   VARIANT* result, EXCEPINFO* exception, UINT* wrongArgument) override {
        return this->Call(&IDispatch::Invoke, member, reserved, locale, flags, arguments, result, exception,
                          wrongArgument);
    }
};
