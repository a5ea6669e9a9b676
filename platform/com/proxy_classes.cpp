/*
 * Finds the function that makes a proxy for an interface. The table in this file is searched
 * first; for other ids the registry names a class, whose module is loaded and answers through
 * IProxySource. The proxies themselves mostly hand a member function and its arguments to Call,
 * which converts interfaces according to the parameter types. Only the class factory has to do
 * this by hand.
 */
#include "platform/com/proxy_classes.h"

#include <algorithm>

#include "platform/com/classes.h"
#include "platform/com/error_info.h"
#include "platform/com/events.h"
#include "platform/com/objects.h"
#include "platform/system/registry.h"

namespace {

struct PlainDispatchProxy final : DispatchProxy<IDispatch> {
    using DispatchProxy::DispatchProxy;
};

struct SupportErrorInfoProxy final : Proxy<ISupportErrorInfo> {
    using Proxy::Proxy;
    HRESULT InterfaceSupportsErrorInfo(REFIID id) override {
        return Call(&ISupportErrorInfo::InterfaceSupportsErrorInfo, id);
    }
};

struct PointContainerProxy final : Proxy<IConnectionPointContainer> {
    using Proxy::Proxy;
    HRESULT EnumConnectionPoints(IEnumConnectionPoints** points) override {
        return Call(&IConnectionPointContainer::EnumConnectionPoints, points);
    }
    HRESULT FindConnectionPoint(REFIID id, IConnectionPoint** point) override {
        return Call(&IConnectionPointContainer::FindConnectionPoint, id, point);
    }
};

struct PointProxy final : Proxy<IConnectionPoint> {
    using Proxy::Proxy;
    HRESULT GetConnectionInterface(IID* id) override {
        return Call(&IConnectionPoint::GetConnectionInterface, id);
    }
    HRESULT GetConnectionPointContainer(IConnectionPointContainer** container) override {
        return Call(&IConnectionPoint::GetConnectionPointContainer, container);
    }
    // The listener is converted on its way, so the connection point gets a pointer that it may
    // call from its own apartment. Events then find their way back to the listener's.
    HRESULT Advise(IUnknown* listener, DWORD* cookie) override {
        return Call(&IConnectionPoint::Advise, listener, cookie);
    }
    HRESULT Unadvise(DWORD cookie) override { return Call(&IConnectionPoint::Unadvise, cookie); }
    HRESULT EnumConnections(IEnumConnections** connections) override {
        return Call(&IConnectionPoint::EnumConnections, connections);
    }
};

struct ClassFactoryProxy final : Proxy<IClassFactory> {
    using Proxy::Proxy;
    // Call can't be used for this: it chooses the conversion by parameter type, and a void** would
    // be carried unchanged. So the object is made as an IUnknown, carried as such, and asked for
    // the wanted interface on the caller's side.
    HRESULT CreateInstance(IUnknown* outer, REFIID id, void** result) override {
        *result = nullptr;
        if (outer) return CLASS_E_NOAGGREGATION;  // both would have to live in one apartment
        ComPtr<IUnknown> made;
        // Fills `made` when the answer is unpacked, so it may be used only after Carry has
        // succeeded.
        carried::Argument<IUnknown**> answer(made.Out());
        const HRESULT created =
            object_.Carry([&] { answer.Pack(); }, [&] { answer.Unpack(); },
                          [&] {
                              return target_->CreateInstance(nullptr, IUnknown::iid,
                                                             reinterpret_cast<void**>(answer.Get()));
                          });
        // If the interface isn't supported, the new object is released on return and the caller
        // gets the code of the query.
        return FAILED(created) ? created : made->QueryInterface(id, result);
    }
    HRESULT LockServer(BOOL lock) override { return Call(&IClassFactory::LockServer, lock); }
};

const ProxyClass systemProxies[] = {
    ProxyFor<PlainDispatchProxy>("IDispatch"),
    ProxyFor<SupportErrorInfoProxy>("ISupportErrorInfo"),
    ProxyFor<PointContainerProxy>("IConnectionPointContainer"),
    ProxyFor<PointProxy>("IConnectionPoint"),
    ProxyFor<ClassFactoryProxy>("IClassFactory"),
};

}  // namespace

decltype(ProxyClass::create) FindProxyClass(REFIID id) {
    const auto found = std::ranges::find(systemProxies, id, &ProxyClass::id);
    if (found != std::end(systemProxies)) return found->create;
    // RegisterProxy in server.cpp writes this entry, with the interface's id as the class id.
    const std::string key = "Interface\\" + GuidText(id) + "\\ProxyStubClsid32";
    const auto classId = GuidFromText(ReadRegistryText(HKEY_CLASSES_ROOT, key.c_str(), "").value_or(""));
    ComPtr<IProxySource> source;
    // Without a registered id nothing is loaded. Both this and a module that can't deliver its
    // source end in null.
    if (!classId ||
        FAILED(LoadServerClass(*classId, IProxySource::iid, reinterpret_cast<void**>(source.Out()))))
        return nullptr;
    return source->Proxies().create;
}
