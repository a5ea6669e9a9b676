// Objects as other apartments see them.
#include <mutex>
#include <utility>

#include "platform/com/apartment.h"
#include "platform/com/error_info.h"
#include "platform/com/objects.h"
#include "platform/com/proxy.h"
#include "platform/com/proxy_classes.h"
#include "platform/system/lasting.h"

namespace {

struct Proxies {
    std::mutex lock;  // also for what each proxy holds; never held while somebody else's code runs
    std::map<std::pair<const Apartment*, IUnknown*>, ObjectProxy*> byObject;
};
Lasting<Proxies> proxies;

ComPtr<IUnknown> Find(IUnknown* object, REFIID id) {
    void* found = nullptr;
    if (!object || FAILED(object->QueryInterface(id, &found))) return {};
    return ComPtr<IUnknown>::Own(static_cast<IUnknown*>(found));
}

// A form that any thread may hold: a proxy, unless the object is one already or needs none.
ComPtr<IUnknown> ForAllThreads(IUnknown* object) {
    if (!object) return {};
    if (const auto proxy = Find(object, ObjectProxy::iid)) return proxy;
    const auto home = Find(object, IAgileObject::iid) ? nullptr : Apartment::Current();
    if (!home) return object;
    return ComPtr<IUnknown>(ObjectProxy::Of(object, home).Get());
}

ComPtr<IUnknown> ForThisThread(const ComPtr<IUnknown>& object) {
    const auto proxy = Find(object.Get(), ObjectProxy::iid);
    return proxy ? static_cast<ObjectProxy*>(proxy.Get())->Here() : object;
}

}  // namespace

// --- Proxies ---

ObjectProxy::ObjectProxy(IUnknown* object, std::shared_ptr<Apartment> home)
    : home_(std::move(home)), identity_(object), objects_{object} {
    object->AddRef();
}

ComPtr<ObjectProxy> ObjectProxy::Of(IUnknown* object, const std::shared_ptr<Apartment>& home) {
    const auto identity = Find(object, IUnknown::iid);
    const std::lock_guard guard(proxies->lock);
    ObjectProxy*& entry = proxies->byObject[{home.get(), identity.Get()}];
    if (entry) {
        // One whose last reference is just going away is of no use any more.
        for (DWORD count = entry->references_; count;) {
            if (entry->references_.compare_exchange_weak(count, count + 1))
                return ComPtr<ObjectProxy>::Own(entry);
        }
    }
    entry = new ObjectProxy(identity.Get(), home);
    return ComPtr<ObjectProxy>::Own(entry);
}

void ObjectProxy::ReleaseAll(const Objects& objects) {
    for (IUnknown* object : objects) object->Release();
}

DWORD ObjectProxy::Release() {
    const DWORD left = --references_;
    if (left) return left;
    const std::unique_ptr<ObjectProxy> dying(this);
    Objects objects;
    {
        const std::lock_guard guard(proxies->lock);
        const auto entry = proxies->byObject.find({home_.get(), identity_});
        if (entry != proxies->byObject.end() && entry->second == this) proxies->byObject.erase(entry);
        objects.swap(objects_);
    }
    const auto release = [objects] { ReleaseAll(objects); };
    if (!objects.empty() && !home_->Post(release)) release();
    return 0;
}

void ObjectProxy::Disconnect(const Apartment& home) {
    std::vector<Objects> left;
    {
        const std::lock_guard guard(proxies->lock);
        std::erase_if(proxies->byObject, [&](const auto& entry) {
            if (entry.first.first != &home) return false;
            left.push_back(std::exchange(entry.second->objects_, {}));
            return true;
        });
    }
    for (const Objects& objects : left) ReleaseAll(objects);
}

ComPtr<IUnknown> ObjectProxy::Here() {
    if (Apartment::Current() != home_) return this;
    const std::lock_guard guard(proxies->lock);
    return objects_.empty() ? this : identity_;
}

HRESULT ObjectProxy::QueryInterface(REFIID id, void** result) {
    *result = nullptr;
    if (id == IUnknown::iid || id == iid) {
        *result = static_cast<IUnknown*>(this);
    } else if (ProxyInterface* const found = FindInterface(id)) {
        *result = found->Address();
    } else {
        return E_NOINTERFACE;
    }
    AddRef();
    return S_OK;
}

ProxyInterface* ObjectProxy::FindInterface(REFIID id) {
    {
        const std::lock_guard guard(proxies->lock);
        const auto found = interfaces_.find(id);
        if (found != interfaces_.end()) return found->second.get();
    }
    const auto create = FindProxyClass(id);
    if (!create) return nullptr;
    void* target = nullptr;
    home_->Call([&] {
        auto found = IsConnected() ? Find(identity_, id) : nullptr;
        if (!found) return;
        target = found.Get();
        const std::lock_guard guard(proxies->lock);
        objects_.push_back(found.Detach());
    });
    if (!target) return nullptr;
    auto made = create(*this, target);
    const std::lock_guard guard(proxies->lock);
    return interfaces_.try_emplace(id, std::move(made)).first->second.get();
}

bool ObjectProxy::IsConnected() {
    const std::lock_guard guard(proxies->lock);
    return !objects_.empty();
}

HRESULT ObjectProxy::Carry(const std::function<void()>& pack, const std::function<void()>& unpack,
                           const std::function<HRESULT()>& call) {
    if (Apartment::Current() == home_) return IsConnected() ? call() : RPC_E_DISCONNECTED;
    HRESULT result = RPC_E_DISCONNECTED;
    SharedObject told;
    pack();
    home_->Call([&] {
        if (!IsConnected()) return;
        ComPtr<IErrorInfo> before;  // what that thread was just told itself
        GetErrorInfo(0, before.Out());
        result = AnswerErrors(GUID_NULL, unpack);
        if (SUCCEEDED(result)) result = call();
        pack();
        ComPtr<IErrorInfo> info;
        GetErrorInfo(0, info.Out());
        told = SharedObject(info.Get());
        SetErrorInfo(0, before.Get());
    });
    const HRESULT unpacked = AnswerErrors(GUID_NULL, unpack);
    if (told) SetErrorInfo(0, told.Get<IErrorInfo>().Get());
    return FAILED(result) ? result : FAILED(unpacked) ? unpacked : result;
}

// --- Holders ---

SharedObject::SharedObject(IUnknown* object) : object_(ForAllThreads(object)) {}

ComPtr<IUnknown> SharedObject::Get() const {
    return ForThisThread(object_);
}

// --- Arguments ---

namespace carried {

namespace {

// Every interface that a value holds or points to.
template <typename Change>
void ChangeObjects(VARIANT& value, const Change& change) {
    const VARTYPE type = value.vt & VT_TYPEMASK;
    const IID& id = type == VT_DISPATCH ? IDispatch::iid : IUnknown::iid;
    const bool isObject = type == VT_DISPATCH || type == VT_UNKNOWN;
    const bool pointsTo = value.vt & VT_BYREF;
    if (!isObject && type != VT_VARIANT) return;
    if (pointsTo && !value.byref) return;
    if (!(value.vt & VT_ARRAY)) {
        if (isObject)
            change(pointsTo ? *value.ppunkVal : value.punkVal, id);
        else if (pointsTo)
            ChangeObjects(*value.pvarVal, change);
        return;
    }
    SAFEARRAY* const array = pointsTo ? *value.pparray : value.parray;
    std::size_t count = array ? 1 : 0;
    for (UINT dimension = 1; dimension <= SafeArrayGetDim(array); ++dimension) {
        LONG first = 0;
        LONG last = 0;
        SafeArrayGetLBound(array, dimension, &first);
        SafeArrayGetUBound(array, dimension, &last);
        count *= static_cast<std::size_t>(LONGLONG(last) - first + 1);
    }
    void* data = nullptr;
    if (!count || FAILED(SafeArrayAccessData(array, &data))) return;
    for (std::size_t i = 0; i < count; ++i) {
        if (isObject)
            change(static_cast<IUnknown**>(data)[i], id);
        else
            ChangeObjects(static_cast<VARIANT*>(data)[i], change);
    }
    SafeArrayUnaccessData(array);
}

}  // namespace

void Pack(IUnknown*& object) {
    const auto given = ComPtr<IUnknown>::Own(std::exchange(object, nullptr));
    object = ForAllThreads(given.Get()).Detach();
}

void Unpack(IUnknown*& object, REFIID id) {
    const auto given = ComPtr<IUnknown>::Own(std::exchange(object, nullptr));
    if (!given) return;
    object = Find(ForThisThread(given).Get(), id).Detach();
    if (!object) throw ComError(E_NOINTERFACE);
}

void Pack(VARIANT& value) {
    ChangeObjects(value, [](IUnknown*& object, REFIID) { Pack(object); });
}

void Unpack(VARIANT& value) {
    ChangeObjects(value, [](IUnknown*& object, REFIID id) { Unpack(object, id); });
}

Argument<DISPPARAMS*>::Argument(const DISPPARAMS* given) {
    static_assert(sizeof(Variant) == sizeof(VARIANT));
    if (!given) return;
    for (UINT i = 0; i < given->cArgs; ++i) values.emplace_back(given->rgvarg[i]);
    parameters = *given;
    parameters.rgvarg = values.data();
}

}  // namespace carried
