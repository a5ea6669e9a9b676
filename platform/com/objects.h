// Apartments, classes and their objects, streams, and interfaces on their way to other threads.
//
// A thread joins an apartment before it uses objects. In a single-threaded one, calls from other threads come
// in while the thread fetches messages or waits for an answer, one at a time; all free threads share the
// other kind. A call into an apartment that has ended fails with RPC_E_DISCONNECTED.
#pragma once

#include "platform/com/automation.h"

// --- Apartments ---

inline constexpr DWORD COINIT_MULTITHREADED = 0;
inline constexpr DWORD COINIT_APARTMENTTHREADED = 2;

HRESULT CoInitialize(void* reserved);  // single-threaded
HRESULT CoInitializeEx(void* reserved,
                       DWORD kind);  // S_FALSE: the thread is in one already; balance that call too
void CoUninitialize();
HRESULT OleInitialize(void* reserved);
void OleUninitialize();

// In an apartment for as long as this lives. Does nothing on a thread that is in one of the other kind.
class ApartmentScope {
  public:
    explicit ApartmentScope(DWORD kind = COINIT_APARTMENTTHREADED) : result_(CoInitializeEx(nullptr, kind)) {}
    ~ApartmentScope() {
        if (SUCCEEDED(result_)) CoUninitialize();
    }
    ApartmentScope(const ApartmentScope&) = delete;
    ApartmentScope& operator=(const ApartmentScope&) = delete;

  private:
    const HRESULT result_;
};

// --- Classes ---

inline constexpr DWORD CLSCTX_INPROC_SERVER = 0x01;
inline constexpr DWORD CLSCTX_ALL = 0x17;

struct IClassFactory : Interface<"00000001-0000-0000-C000-000000000046"> {
    virtual HRESULT CreateInstance(IUnknown* outer, REFIID id, void** object) = 0;
    virtual HRESULT LockServer(BOOL lock) = 0;
};

// Classes are found in the registry, and their server modules are loaded into the process. A class without a
// threading model lives in the first single-threaded apartment.
HRESULT CoCreateInstance(REFCLSID classId, IUnknown* outer, DWORD context, REFIID id, void** object);
HRESULT CoGetClassObject(REFCLSID classId, DWORD context, void* reserved, REFIID id, void** factory);
HRESULT CLSIDFromProgID(const WCHAR* progId, CLSID* classId);
HRESULT OleRun(IUnknown* object);

// Lets go of server modules that nobody uses any more.
void CoFreeUnusedLibraries();

// Creates, runs and asks for the interface, in one call.
template <typename T>
HRESULT CreateObject(REFCLSID classId, ComPtr<T>& object, DWORD context = CLSCTX_ALL) {
    ComPtr<IUnknown> created;
    HRESULT result =
        CoCreateInstance(classId, nullptr, context, IUnknown::iid, reinterpret_cast<void**>(created.Out()));
    if (SUCCEEDED(result)) result = OleRun(created.Get());
    if (FAILED(result)) return result;
    object = created.As<T>();
    return object ? S_OK : E_NOINTERFACE;
}

template <typename T>
HRESULT CreateObject(const char* progId, ComPtr<T>& object, DWORD context = CLSCTX_ALL) {
    CLSID classId;
    const HRESULT result = CLSIDFromProgID(BStr(progId), &classId);
    return FAILED(result) ? result : CreateObject(classId, object, context);
}

// --- Streams ---

inline constexpr DWORD STREAM_SEEK_SET = 0;
inline constexpr DWORD STREAM_SEEK_CUR = 1;
inline constexpr DWORD STREAM_SEEK_END = 2;

struct STATSTG {
    DWORD type = 2;  // a stream
    ULONGLONG cbSize = 0;
};

struct ISequentialStream : Interface<"0C733A30-2A1C-11CE-ADE5-00AA0044773D"> {
    virtual HRESULT Read(void* buffer, DWORD size,
                         DWORD* read) = 0;  // S_FALSE when less came than was asked for
    virtual HRESULT Write(const void* data, DWORD size, DWORD* written) = 0;
};

struct IStream : Interface<"0000000C-0000-0000-C000-000000000046", ISequentialStream> {
    virtual HRESULT Seek(LONGLONG distance, DWORD origin, ULONGLONG* position) = 0;
    virtual HRESULT SetSize(ULONGLONG size) = 0;
    virtual HRESULT CopyTo(IStream* target, ULONGLONG size, ULONGLONG* read, ULONGLONG* written) = 0;
    virtual HRESULT Commit(DWORD flags) = 0;
    virtual HRESULT Revert() = 0;
    virtual HRESULT LockRegion(ULONGLONG offset, ULONGLONG size, DWORD kind) = 0;
    virtual HRESULT UnlockRegion(ULONGLONG offset, ULONGLONG size, DWORD kind) = 0;
    virtual HRESULT Stat(STATSTG* state, DWORD flags) = 0;
    virtual HRESULT Clone(IStream** clone) = 0;  // the same content with a position of its own
};

// A stream in memory. Block 0: a new one; a given block is its content and grows with it.
HRESULT CreateStreamOnHGlobal(HGLOBAL block, BOOL freeWithStream, IStream** stream);

// --- Objects that are kept in streams and files ---

struct IPersist : Interface<"0000010C-0000-0000-C000-000000000046"> {
    virtual HRESULT GetClassID(CLSID* classId) = 0;
};

struct IPersistStream : Interface<"00000109-0000-0000-C000-000000000046", IPersist> {
    virtual HRESULT IsDirty() = 0;
    virtual HRESULT Load(IStream* stream) = 0;
    virtual HRESULT Save(IStream* stream, BOOL clearDirty) = 0;
    virtual HRESULT GetSizeMax(ULONGLONG* size) = 0;
};

struct IPersistStreamInit : Interface<"7FD52380-4E07-101B-AE2D-08002B2EC713", IPersist> {
    virtual HRESULT IsDirty() = 0;
    virtual HRESULT Load(IStream* stream) = 0;
    virtual HRESULT Save(IStream* stream, BOOL clearDirty) = 0;
    virtual HRESULT GetSizeMax(ULONGLONG* size) = 0;
    virtual HRESULT InitNew() = 0;
};

struct IPersistFile : Interface<"0000010B-0000-0000-C000-000000000046", IPersist> {
    virtual HRESULT IsDirty() = 0;
    virtual HRESULT Load(const WCHAR* fileName, DWORD mode) = 0;
    virtual HRESULT Save(const WCHAR* fileName, BOOL remember) = 0;
    virtual HRESULT SaveCompleted(const WCHAR* fileName) = 0;
    virtual HRESULT GetCurFile(WCHAR** fileName) = 0;
};

HRESULT WriteClassStm(IStream* stream, REFCLSID classId);
HRESULT ReadClassStm(IStream* stream, CLSID* classId);

// The class identifier, then what the object saves. Loading creates the object anew.
HRESULT OleSaveToStream(IPersistStream* object, IStream* stream);
HRESULT OleSaveToStream(IPersistStreamInit* object, IStream* stream);
HRESULT OleLoadFromStream(IStream* stream, REFIID id, void** object);

// --- Interfaces on their way to other threads ---

// Holds an object for all threads. Get() gives each the pointer that it may use: the object itself in its own
// apartment, elsewhere one whose calls are carried there (proxy.h).
class SharedObject {
  public:
    SharedObject() = default;
    explicit SharedObject(IUnknown* object);
    explicit operator bool() const { return static_cast<bool>(object_); }

    ComPtr<IUnknown> Get() const;
    template <typename T>
    ComPtr<T> Get() const {
        return Get().template As<T>();
    }

  private:
    ComPtr<IUnknown> object_;  // in a form that any thread may hold
};

// For objects that any thread may call directly: SharedObject and calls between apartments pass them as they
// are.
struct IAgileObject : Interface<"94EA2B94-E9CC-49E0-C0FF-EE64CA8F5B90"> {};
