/*
 * Does the work that server modules have in common: it counts the references of objects, hands out
 * class factories and keeps the registry entries. All three functions at the end walk through the
 * tables of one ComServer. Factories and proxy sources keep references to rows of these tables, so
 * the tables must outlive them. An interface's id serves as the class id of its proxy too, which
 * is how FindProxyClass reaches a ProxySource here.
 */
#include "platform/com/server.h"

#include "platform/com/type_library.h"
#include "platform/system/registry.h"

// --- Objects ---

HRESULT ObjectBase::Own::QueryInterface(REFIID id, void** result) {
    // Only IUnknown is answered with this inner identity, which keeps its own count even when the
    // object is part of another. Other ids go to the object, and an unknown one leaves the result
    // null.
    if (!result) return E_POINTER;
    *result = id == IUnknown::iid ? static_cast<IUnknown*>(this) : object_.FindInterface(id);
    if (!*result) return E_NOINTERFACE;
    static_cast<IUnknown*>(*result)
        ->AddRef();  // an interface's own goes to the outer object, if there is one
    return S_OK;
}

DWORD ObjectBase::Own::Release() {
    const DWORD left = --references_;
    if (left) return left;
    // For example, a reference made and dropped in the destructor goes to 2^30 + 1 and back to
    // 2^30, never to 0, so no second deletion starts.
    references_ = 1 << 30;  // references that the destructor makes and drops don't end it once more
    // This member is part of the object that is deleted, so nothing of it may be used after this
    // line.
    const std::unique_ptr<ObjectBase> dying(&object_);
    return 0;
}

// Works only on a fresh object with its single first reference. The outer object isn't counted
// here: it owns this one, and a reference back would keep both alive forever.
bool ObjectBase::JoinOuter(IUnknown* outer) {
    if (own_.References() != 1) return false;  // somebody has a reference that the outer object doesn't know
    whole_ = outer;
    return true;
}

// --- Classes ---

namespace {

class ClassFactory final : public Object<IClassFactory> {
  public:
    // Counts each living factory in the same number as the locks, so either of them shows that the
    // module is in use.
    ClassFactory(const ServerClass& row, std::atomic<int>& uses) : class_(row), uses_(uses) { ++uses_; }
    ~ClassFactory() override { --uses_; }

    HRESULT CreateInstance(IUnknown* outer, REFIID id, void** object) override {
        if (!object) return E_POINTER;
        *object = nullptr;
        return class_.create(outer, id, object);
    }
    HRESULT LockServer(BOOL lock) override {
        // Locks and unlocks must come in pairs, because the number is shared by all factories that
        // were given it.
        uses_ += lock ? 1 : -1;
        return S_OK;
    }

  private:
    const ServerClass& class_;
    std::atomic<int>& uses_;
};

class ProxySource final : public Object<IProxySource> {
  public:
    explicit ProxySource(const ProxyClass& row) : proxy_(row) {}
    const ProxyClass& Proxies() override { return proxy_; }

  private:
    const ProxyClass& proxy_;
};

// --- Registration, below HKEY_CLASSES_ROOT ---

constexpr const char* version = ".1";

// Throws on failure, so the registration stops at the first entry that can't be written.
void Write(const std::string& key, const std::string& value, const char* name = "") {
    if (!WriteRegistryText(HKEY_CLASSES_ROOT, key.c_str(), name, value)) throw ComError(SELFREG_E_CLASS);
}

// For keys that mean something by merely being there, such as "Insertable".
void WriteKey(const std::string& key) {
    HKEY created = 0;
    if (RegCreateKey(HKEY_CLASSES_ROOT, key.c_str(), &created) != 0) throw ComError(SELFREG_E_CLASS);
    RegCloseKey(created);
}

std::string ClassKey(REFGUID id) {
    return "CLSID\\" + GuidText(id);
}

// For example, "%MODULE%, 101" becomes the module's path followed by ", 101". Only the first mark
// is replaced, and a text without one stays as it is.
std::string WithModule(std::string text, const std::string& modulePath) {
    constexpr std::string_view mark = "%MODULE%";
    const auto at = text.find(mark);
    return at == text.npos ? text : text.replace(at, mark.size(), modulePath);
}

// Writes two linked entries: the interface's key names a class, and that class names the module.
// "Both" lets the class be created directly in either kind of apartment.
void RegisterProxy(const ProxyClass& proxy, const std::string& modulePath) {
    Write("Interface\\" + GuidText(proxy.id), proxy.name);
    Write("Interface\\" + GuidText(proxy.id) + "\\ProxyStubClsid32", GuidText(proxy.id));
    Write(ClassKey(proxy.id), "PSFactoryBuffer");
    Write(ClassKey(proxy.id) + "\\InprocServer32", modulePath);
    Write(ClassKey(proxy.id) + "\\InprocServer32", "Both", "ThreadingModel");
}

void RegisterClass(const ServerClass& row, const TypeLibrary& library, const std::string& modulePath) {
    const std::string key = ClassKey(row.id);
    Write(key, row.description);
    if (row.progId) {
        const std::string general = row.progId;
        // "sample.Counter" gives "sample.Counter.1". Both names lead to the class id, and the
        // general one also names the current version.
        const std::string versioned = general + version;
        Write(versioned, row.description);
        Write(versioned + "\\CLSID", GuidText(row.id));
        if (row.insertable) WriteKey(versioned + "\\Insertable");
        Write(general, row.description);
        Write(general + "\\CLSID", GuidText(row.id));
        Write(general + "\\CurVer", versioned);
        Write(key + "\\ProgID", versioned);
        Write(key + "\\VersionIndependentProgID", general);
    }
    Write(key + "\\InprocServer32", modulePath);
    // A class without a model gets no value at all, which makes its objects live in the first
    // apartment.
    if (row.threadingModel) Write(key + "\\InprocServer32", row.threadingModel, "ThreadingModel");
    if (library.id != GUID_NULL) Write(key + "\\TypeLib", GuidText(library.id));
    for (const RegistryRow& more : row.more) {
        // A row with an empty value asks for the key alone.
        if (more.value.empty())
            WriteKey(key + "\\" + more.key);
        else
            Write(key + "\\" + more.key, WithModule(more.value, modulePath));
    }
}

// The result is ignored, so a key that is already gone doesn't keep the others from being deleted.
void Delete(const std::string& key) {
    RegDeleteTree(HKEY_CLASSES_ROOT, key.c_str());
}

}  // namespace

HRESULT GetServerClass(const ComServer& server, std::atomic<int>& uses, REFCLSID classId, REFIID id,
                       void** result) {
    if (!result) return E_POINTER;
    *result = nullptr;
    // The temporary pointer gives up its reference at the end of the statement. The caller's own
    // comes from the query, and if that fails the new object goes at once.
    for (const ProxyClass& proxy : server.proxies) {
        if (proxy.id == classId) return MakeObject<ProxySource>(proxy)->QueryInterface(id, result);
    }
    for (const ServerClass& row : server.classes) {
        if (row.id == classId) return MakeObject<ClassFactory>(row, uses)->QueryInterface(id, result);
    }
    return CLASS_E_CLASSNOTAVAILABLE;
}

HRESULT RegisterServer(const ComServer& server, const char* modulePath) {
    // Turns exceptions into an HRESULT for the caller. Entries written before a failure stay.
    return AnswerErrors(GUID_NULL, [&] {
        for (const ProxyClass& proxy : server.proxies) RegisterProxy(proxy, modulePath);
        for (const ServerClass& row : server.classes) RegisterClass(row, server.library, modulePath);
        if (server.library.id != GUID_NULL) Check(RegisterLibrary(server.library, modulePath, ""));
    });
}

// Removes whole trees, so the additional rows below a class key go with it. It succeeds even if
// nothing was registered.
HRESULT UnregisterServer(const ComServer& server) {
    for (const ProxyClass& proxy : server.proxies) {
        Delete("Interface\\" + GuidText(proxy.id));
        Delete(ClassKey(proxy.id));
    }
    for (const ServerClass& row : server.classes) {
        if (row.progId) {
            Delete(row.progId);
            Delete(std::string(row.progId) + version);
        }
        Delete(ClassKey(row.id));
    }
    const TypeLibrary& library = server.library;
    // Removes only this version, locale and platform of the library.
    if (library.id != GUID_NULL)
        UnRegisterTypeLib(library.id, library.major, library.minor, library.locale, SYS_WIN32);
    return S_OK;
}
