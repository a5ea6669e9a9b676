// For writing classes that others create by name: state, the interface's functions, and one row in a table.
//
//     class Engine final : public Object<Automation<IEngine>, TellsErrors<IEngine>,
//     EventSource<engineEvents>> {
//         HRESULT Scan(BSTR fileName, IDispatch** page) override;
//     };
//
//     const ComServer comServer{
//         .classes = {{.id = "33D4E478-F8CF-43B0-9C5A-4B3F45594D52",
//                      .description = "lynx Class",
//                      .progId = "lynx.WkEngine",
//                      .threadingModel = "Apartment",
//                      .create = CreateInstance<Engine>}},
//     };
//
// The module links `com_server`, which adds the exports (DllGetClassObject, DllRegisterServer ...) that work
// from this table. Members called by name stand in a table of the interface's own, see members.h.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

#include "platform/com/error_info.h"
#include "platform/com/events.h"
#include "platform/com/members.h"
#include "platform/com/objects.h"
#include "platform/com/proxy.h"

// --- Objects ---

// Counts the references. The constructor and the destructor may hand out references to the object, too. An
// outer object (aggregation) counts and answers for the whole.
class ObjectBase {
  public:
    ObjectBase(const ObjectBase&) = delete;
    ObjectBase& operator=(const ObjectBase&) = delete;
    virtual ~ObjectBase() = default;

    IUnknown* Self() { return &own_; }  // the object itself, even inside an outer one
    IUnknown* Whole() const { return whole_; }
    bool JoinOuter(IUnknown* outer);  // right after its creation only

  protected:
    ObjectBase() : own_(*this) {}
    virtual void* FindInterface(REFIID id) = 0;

  private:
    class Own final : public IUnknown {
      public:
        explicit Own(ObjectBase& object) : object_(object) {}
        HRESULT QueryInterface(REFIID id, void** result) override;
        DWORD AddRef() override { return ++references_; }
        DWORD Release() override;
        DWORD References() const { return references_; }

      private:
        ObjectBase& object_;
        std::atomic<DWORD> references_ = 1;
    };

    Own own_;
    IUnknown* whole_ = &own_;
};

template <typename... Interfaces>
class Object : public ObjectBase, public Interfaces... {
  public:
    HRESULT QueryInterface(REFIID id, void** result) final { return Whole()->QueryInterface(id, result); }
    DWORD AddRef() final { return Whole()->AddRef(); }
    DWORD Release() final { return Whole()->Release(); }

  protected:
    Object() { ++moduleObjects; }
    ~Object() override { --moduleObjects; }

    void* FindInterface(REFIID id) override {
        void* found = nullptr;
        ((found = found ? found : Match<Interfaces>(id, static_cast<Interfaces*>(this))), ...);
        return found;
    }

  private:
    // An interface answers for its parents too.
    template <typename I>
    static void* Match(REFIID id, void* address) {
        if constexpr (std::is_same_v<I, IUnknown>)
            return nullptr;
        else
            return id == I::iid ? address : Match<typename I::Parent>(id, address);
    }
};

template <typename Class, typename... Arguments>
ComPtr<Class> MakeObject(Arguments&&... arguments) {
    return ComPtr<Class>::Own(std::make_unique<Class>(std::forward<Arguments>(arguments)...).release());
}

// --- What objects commonly offer ---

// Calls by name for an interface with a table of members.
template <typename I>
class Automation : public I {
  public:
    HRESULT GetTypeInfoCount(UINT* count) override {
        *count = 1;
        return S_OK;
    }
    HRESULT GetTypeInfo(UINT index, LCID, ITypeInfo** info) override {
        if (index) return DISP_E_BADINDEX;
        *info = DescribeType(I::iid, TKIND_DISPATCH, &I::members).Detach();
        return S_OK;
    }
    HRESULT GetIDsOfNames(REFIID, WCHAR** names, UINT count, LCID, DISPID* ids) override {
        return I::members.FindNames(names, count, ids);
    }
    HRESULT Invoke(DISPID member, REFIID, LCID, WORD flags, DISPPARAMS* arguments, VARIANT* result,
                   EXCEPINFO* exception, UINT* wrongArgument) override {
        return I::members.Invoke(*this, member, flags, arguments, result, exception, wrongArgument);
    }
};

template <typename... Interfaces>
class TellsErrors : public ISupportErrorInfo {
  public:
    HRESULT InterfaceSupportsErrorInfo(REFIID id) override {
        return ((id == Interfaces::iid) || ...) ? S_OK : S_FALSE;
    }
};

// Where listeners connect for one interface of events.
class EventPoint final : public IConnectionPoint {
  public:
    EventPoint(REFIID events, IConnectionPointContainer& owner) : events_(events), owner_(owner) {}

    // Every listener hears it in its own apartment, whichever thread fires. Listeners that have gone are
    // dropped. Answers what the last one has answered.
    Variant Fire(DISPID event, std::span<const Variant> arguments);

    HRESULT QueryInterface(REFIID id, void** result) override;
    DWORD AddRef() override { return owner_.AddRef(); }
    DWORD Release() override { return owner_.Release(); }
    HRESULT GetConnectionInterface(IID* id) override;
    HRESULT GetConnectionPointContainer(IConnectionPointContainer** container) override;
    HRESULT Advise(IUnknown* listener, DWORD* cookie) override;
    HRESULT Unadvise(DWORD cookie) override;
    HRESULT EnumConnections(IEnumConnections** connections) override;

  private:
    struct Listener {
        DWORD cookie;
        SharedObject object;
    };

    std::vector<Listener> Listeners();

    const IID events_;
    IConnectionPointContainer& owner_;
    std::mutex lock_;
    std::vector<Listener> listeners_;
    DWORD lastCookie_ = 0;
};

ComPtr<IEnumConnectionPoints> EnumeratePoints(std::vector<ComPtr<IConnectionPoint>> points);

template <GUID Events>
class EventSource : public IConnectionPointContainer {
  public:
    Variant Fire(DISPID event, std::initializer_list<Variant> arguments = {}) {
        return point_.Fire(event, {arguments.begin(), arguments.size()});
    }

    HRESULT EnumConnectionPoints(IEnumConnectionPoints** points) override {
        *points = EnumeratePoints({&point_}).Detach();
        return S_OK;
    }
    HRESULT FindConnectionPoint(REFIID id, IConnectionPoint** point) override {
        *point = nullptr;
        return id == Events ? point_.QueryInterface(IConnectionPoint::iid, reinterpret_cast<void**>(point))
                            : CONNECT_E_NOCONNECTION;
    }

  private:
    EventPoint point_{Events, *this};
};

// Says which class an object is of and which events it has.
struct IProvideClassInfo : Interface<"B196B283-BAB4-101A-B69C-00AA00341D07"> {
    virtual HRESULT GetClassInfo(ITypeInfo** info) = 0;
};
struct IProvideClassInfo2 : Interface<"A6BC3AC0-DBAA-11CE-9DE3-00AA004BB851", IProvideClassInfo> {
    virtual HRESULT GetGUID(DWORD kind, GUID* id) = 0;
};
inline constexpr DWORD GUIDKIND_DEFAULT_SOURCE_DISP_IID = 1;

template <GUID Class, GUID Events>
class TellsClass : public IProvideClassInfo2 {
  public:
    HRESULT GetClassInfo(ITypeInfo** info) override {
        *info = DescribeType(Class, TKIND_COCLASS).Detach();
        return S_OK;
    }
    HRESULT GetGUID(DWORD kind, GUID* id) override {
        if (kind != GUIDKIND_DEFAULT_SOURCE_DISP_IID) return E_INVALIDARG;
        *id = Events;
        return S_OK;
    }
};

// --- The module's classes ---

// Makes an object for a client. What its constructor throws is the result of the creation.
template <typename Class>
HRESULT CreateInstance(IUnknown* outer, REFIID id, void** result) {
    return AnswerErrors(GUID_NULL, [&] {
        Class* object = MakeObject<Class>().Detach();
        const auto self = ComPtr<IUnknown>::Own(object->Self());
        if (outer && (id != IUnknown::iid || !object->JoinOuter(outer)))
            throw ComError(CLASS_E_NOAGGREGATION);
        Check(self->QueryInterface(id, result));
    });
}

struct RegistryRow {
    const char* key;    // below the class's own key
    std::string value;  // "%MODULE%" in it becomes the module's path
};

struct ServerClass {
    CLSID id;
    const char* description = "";
    const char* progId = nullptr;  // without its version, which is 1: "lynx.WkEngine"
    const char* threadingModel =
        nullptr;  // "Apartment", "Free", "Both"; none: all objects in the first apartment
    HRESULT (*create)(IUnknown* outer, REFIID id, void** result);
    bool insertable = false;  // documents may hold its objects
    std::vector<RegistryRow> more = {};
};

struct TypeLibrary {
    GUID id;
    const char* help = "";  // "lynx 1.0 Type Library"
    WORD major = 1;
    WORD minor = 0;
    LCID locale = 0;
};

struct ComServer {
    std::vector<ServerClass> classes;
    TypeLibrary library = {};              // without an id: none
    std::vector<ProxyClass> proxies = {};  // for interfaces that are called from other apartments
};

// Defined by the module.
extern const ComServer comServer;

HRESULT RegisterServer(const ComServer& server, const char* modulePath);
HRESULT UnregisterServer(const ComServer& server);
HRESULT GetServerClass(const ComServer& server, std::atomic<int>& moduleObjects, REFCLSID classId, REFIID id,
                       void** result);
