// What a container expects of a control that has no window and draws nothing: it can be placed, sized and
// closed.
//
// A control lists the parts among its interfaces:
//
//     class Engine final
//         : public Object<Automation<IEngine>, ControlView, ControlPlace, ControlFrame, ControlKeys,
//                         ControlObject<engineClass, controlStatus>> ...
#pragma once

#include <algorithm>

#include "platform/com/server.h"
#include "platform/system/registry.h"
#include "platform/system/text.h"

// These are only passed on as pointers, so a declaration is enough.
struct MSG;
struct IAdviseSink;
struct IDataObject;
struct IMoniker;
struct IOleClientSite : Interface<"00000118-0000-0000-C000-000000000046"> {};  // only kept

// Containers call these interfaces by the position of each method, so neither the order nor the
// parameters may change, and a method that has nothing to do must still keep its place. Where a
// structure's content isn't needed, a void pointer stands for it, which leaves the call the same.
struct IViewObject : Interface<"0000010D-0000-0000-C000-000000000046"> {
    virtual HRESULT Draw(DWORD aspect, LONG index, void* aspectInfo, void* device, HDC target, HDC drawing,
                         const RECT* bounds, const RECT* pageBounds, BOOL (*goOn)(DWORD_PTR),
                         DWORD_PTR context) = 0;
    virtual HRESULT GetColorSet(DWORD aspect, LONG index, void* aspectInfo, void* device, HDC target,
                                void** colors) = 0;
    virtual HRESULT Freeze(DWORD aspect, LONG index, void* aspectInfo, DWORD* key) = 0;
    virtual HRESULT Unfreeze(DWORD key) = 0;
    virtual HRESULT SetAdvise(DWORD aspects, DWORD flags, IAdviseSink* sink) = 0;
    virtual HRESULT GetAdvise(DWORD* aspects, DWORD* flags, IAdviseSink** sink) = 0;
};
// Each derived interface adds its methods behind those of its base, so one IViewObjectEx pointer
// also serves callers that know just IViewObject or IViewObject2.
struct IViewObject2 : Interface<"00000127-0000-0000-C000-000000000046", IViewObject> {
    virtual HRESULT GetExtent(DWORD aspect, LONG index, void* device, SIZE* size) = 0;
};
struct IViewObjectEx : Interface<"3AF24292-0C96-11CE-A0CF-00AA00600AB8", IViewObject2> {
    virtual HRESULT GetRect(DWORD aspect, RECT* rectangle) = 0;
    virtual HRESULT GetViewStatus(DWORD* status) = 0;
    virtual HRESULT QueryHitPoint(DWORD aspect, const RECT* bounds, POINT point, LONG closeHint,
                                  DWORD* hit) = 0;
    virtual HRESULT QueryHitRect(DWORD aspect, const RECT* bounds, const RECT* tested, LONG closeHint,
                                 DWORD* hit) = 0;
    virtual HRESULT GetNaturalExtent(DWORD aspect, LONG index, void* device, HDC target, void* info,
                                     SIZE* size) = 0;
};

// The base of both IOleInPlaceObject and IOleInPlaceActiveObject. A control with ControlPlace and
// ControlFrame therefore has these two methods on both sides, and each side answers them itself.
struct IOleWindow : Interface<"00000114-0000-0000-C000-000000000046"> {
    virtual HRESULT GetWindow(HWND* window) = 0;
    virtual HRESULT ContextSensitiveHelp(BOOL enter) = 0;
};
struct IOleInPlaceObject : Interface<"00000113-0000-0000-C000-000000000046", IOleWindow> {
    virtual HRESULT InPlaceDeactivate() = 0;
    virtual HRESULT UIDeactivate() = 0;
    virtual HRESULT SetObjectRects(const RECT* position, const RECT* clip) = 0;
    virtual HRESULT ReactivateAndUndo() = 0;
};
// A container without a window to send messages to passes them to the control through this
// interface.
struct IOleInPlaceObjectWindowless : Interface<"1C2056CC-5EF4-101B-8BC8-00AA003E3B29", IOleInPlaceObject> {
    virtual HRESULT OnWindowMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result) = 0;
    virtual HRESULT GetDropTarget(IUnknown** target) = 0;
};
// The container's frame talks to the active control through this one: keys come here before the
// frame handles them itself.
struct IOleInPlaceActiveObject : Interface<"00000117-0000-0000-C000-000000000046", IOleWindow> {
    virtual HRESULT TranslateAccelerator(MSG* message) = 0;
    virtual HRESULT OnFrameWindowActivate(BOOL active) = 0;
    virtual HRESULT OnDocWindowActivate(BOOL active) = 0;
    virtual HRESULT ResizeBorder(const RECT* border, IUnknown* frame, BOOL isFrame) = 0;
    virtual HRESULT EnableModeless(BOOL enable) = 0;
};

struct IOleControl : Interface<"B196B288-BAB4-101A-B69C-00AA00341D07"> {
    virtual HRESULT GetControlInfo(void* info) = 0;
    virtual HRESULT OnMnemonic(MSG* message) = 0;
    virtual HRESULT OnAmbientPropertyChange(DISPID property) = 0;
    virtual HRESULT FreezeEvents(BOOL freeze) = 0;
};

// The container's main line to a control: it sets the site, gives the size, runs verbs and closes
// the control.
struct IOleObject : Interface<"00000112-0000-0000-C000-000000000046"> {
    virtual HRESULT SetClientSite(IOleClientSite* site) = 0;
    virtual HRESULT GetClientSite(IOleClientSite** site) = 0;
    virtual HRESULT SetHostNames(const WCHAR* application, const WCHAR* document) = 0;
    virtual HRESULT Close(DWORD saveOption) = 0;
    virtual HRESULT SetMoniker(DWORD which, IMoniker* moniker) = 0;
    virtual HRESULT GetMoniker(DWORD assign, DWORD which, IMoniker** moniker) = 0;
    virtual HRESULT InitFromData(IDataObject* data, BOOL creation, DWORD reserved) = 0;
    virtual HRESULT GetClipboardData(DWORD reserved, IDataObject** data) = 0;
    virtual HRESULT DoVerb(LONG verb, MSG* message, IOleClientSite* site, LONG index, HWND parent,
                           const RECT* place) = 0;
    virtual HRESULT EnumVerbs(IUnknown** verbs) = 0;
    virtual HRESULT Update() = 0;
    virtual HRESULT IsUpToDate() = 0;
    virtual HRESULT GetUserClassID(CLSID* classId) = 0;
    virtual HRESULT GetUserType(DWORD form, WCHAR** name) = 0;
    virtual HRESULT SetExtent(DWORD aspect, SIZE* size) = 0;
    virtual HRESULT GetExtent(DWORD aspect, SIZE* size) = 0;
    virtual HRESULT Advise(IAdviseSink* sink, DWORD* connection) = 0;
    virtual HRESULT Unadvise(DWORD connection) = 0;
    virtual HRESULT EnumAdvise(IUnknown** connections) = 0;
    virtual HRESULT GetMiscStatus(DWORD aspect, DWORD* status) = 0;
    virtual HRESULT SetColorScheme(void* colors) = 0;
};

inline constexpr SIZE naturalControlSize = {5080, 5080};  // two inches, in hundredths of a millimetre

// Answers every question about looks for something that shows nothing. Success means "nothing to
// do" here; E_NOTIMPL marks what isn't offered at all. It has no fields, so the answers never
// depend on earlier calls.
class ControlView : public IViewObjectEx {
  public:
    // Reports success so that a container which paints all its controls carries on, though nothing
    // reaches the target.
    HRESULT Draw(DWORD, LONG, void*, void*, HDC, HDC, const RECT*, const RECT*, BOOL (*)(DWORD_PTR),
                 DWORD_PTR) override {
        return S_OK;
    }
    HRESULT GetColorSet(DWORD, LONG, void*, void*, HDC, void**) override { return S_FALSE; }
    HRESULT Freeze(DWORD, LONG, void*, DWORD*) override { return E_NOTIMPL; }
    HRESULT Unfreeze(DWORD) override { return E_NOTIMPL; }
    HRESULT SetAdvise(DWORD, DWORD, IAdviseSink*) override { return S_OK; }  // its look never changes
    HRESULT GetAdvise(DWORD*, DWORD*, IAdviseSink**) override { return E_NOTIMPL; }
    // The comma assigns first and then returns what follows it; the one-line methods below work
    // the same way. The answer is always the natural size, as the size that a container sets is
    // kept in ControlObject, out of reach here.
    HRESULT GetExtent(DWORD, LONG, void*, SIZE* size) override { return *size = naturalControlSize, S_OK; }
    HRESULT GetRect(DWORD, RECT*) override { return E_NOTIMPL; }
    // With no flag set the control doesn't claim to be opaque, so the container has to paint what
    // lies behind it.
    HRESULT GetViewStatus(DWORD* status) override { return *status = 0, S_OK; }
    // Zero means outside: whatever the point, the control is never hit, and the mouse belongs to
    // what lies around it.
    HRESULT QueryHitPoint(DWORD, const RECT*, POINT, LONG, DWORD* hit) override { return *hit = 0, S_OK; }
    HRESULT QueryHitRect(DWORD, const RECT*, const RECT*, LONG, DWORD* hit) override {
        return *hit = 0, S_OK;
    }
    HRESULT GetNaturalExtent(DWORD, LONG, void*, HDC, void*, SIZE*) override { return E_NOTIMPL; }
};

// Accepts being placed and taken away without remembering it. There is no window or active state
// to undo, so deactivation succeeds at any time, in any order and more than once.
class ControlPlace : public IOleInPlaceObjectWindowless {
  public:
    // A failure is how a windowless control answers this; the handle is set as well, so that the
    // caller finds no leftover value in it.
    HRESULT GetWindow(HWND* window) override { return *window = 0, E_FAIL; }
    HRESULT ContextSensitiveHelp(BOOL) override { return S_OK; }
    HRESULT InPlaceDeactivate() override { return S_OK; }
    HRESULT UIDeactivate() override { return S_OK; }
    // Position and clipping only matter to something that draws, so both are dropped.
    HRESULT SetObjectRects(const RECT*, const RECT*) override { return S_OK; }
    HRESULT ReactivateAndUndo() override { return E_NOTIMPL; }
    // S_FALSE tells the container that the message wasn't handled and that its default treatment
    // is still due. S_OK would swallow the message.
    HRESULT OnWindowMessage(UINT, WPARAM, LPARAM, LRESULT* result) override { return *result = 0, S_FALSE; }
    // The pointer is cleared even though the call fails, so a caller that releases it regardless
    // meets null.
    HRESULT GetDropTarget(IUnknown** target) override { return *target = nullptr, E_NOTIMPL; }
};

// The side that faces the container's frame. It takes note of no activation and claims no border
// space or keys.
class ControlFrame : public IOleInPlaceActiveObject {
  public:
    HRESULT GetWindow(HWND* window) override { return *window = 0, E_FAIL; }
    HRESULT ContextSensitiveHelp(BOOL) override { return S_OK; }
    // S_FALSE hands the key back to the container. With S_OK every shortcut would be lost while
    // the control is active.
    HRESULT TranslateAccelerator(MSG*) override { return S_FALSE; }
    HRESULT OnFrameWindowActivate(BOOL) override { return S_OK; }
    HRESULT OnDocWindowActivate(BOOL) override { return S_OK; }
    HRESULT ResizeBorder(const RECT*, IUnknown*, BOOL) override { return S_OK; }
    HRESULT EnableModeless(BOOL) override { return S_OK; }
};

// Notices are accepted and leave no trace, since there is no field to keep them in: an ambient
// property has to be asked for when it's needed, and FreezeEvents counts nothing.
class ControlKeys : public IOleControl {
  public:
    HRESULT GetControlInfo(void*) override { return E_NOTIMPL; }  // no keys of its own
    HRESULT OnMnemonic(MSG*) override { return S_OK; }
    HRESULT OnAmbientPropertyChange(DISPID) override { return S_OK; }
    HRESULT FreezeEvents(BOOL) override { return S_OK; }
};

// As it is registered. The caller frees the name.
inline HRESULT NameClass(REFCLSID id, WCHAR** name) {
    // The name is the default value of the class's own key, so it is whatever the registration
    // wrote there.
    const auto found = ReadRegistryText(HKEY_CLASSES_ROOT, ("CLSID\\" + GuidText(id)).c_str(), "");
    if (!found) return REGDB_E_CLASSNOTREG;
    const std::u16string text = Widen(*found);
    *name = static_cast<WCHAR*>(CoTaskMemAlloc((text.size() + 1) * sizeof(WCHAR)));
    if (!*name) return E_OUTOFMEMORY;
    // Copies one character more than the text has; c_str() guarantees that this one is the zero.
    std::ranges::copy_n(text.c_str(), static_cast<std::ptrdiff_t>(text.size()) + 1, *name);
    return S_OK;
}

// The class and its status are part of the type, so each control gets its own version, and these
// answers need no field and no constructor argument.
template <CLSID Class, DWORD Status>
class ControlObject : public IOleObject {
  public:
    // The site stays until the container sets another one or null. Close doesn't let go of it, so
    // a container that is done with the control should set null itself.
    HRESULT SetClientSite(IOleClientSite* site) override { return site_ = site, S_OK; }
    // A copy of the pointer is detached, which gives the caller a reference to release. Detaching
    // site_ itself would leave the control without its site. Before any site is set, the answer is
    // null with S_OK.
    HRESULT GetClientSite(IOleClientSite** site) override { return *site = ComPtr(site_).Detach(), S_OK; }
    HRESULT SetHostNames(const WCHAR*, const WCHAR*) override { return S_OK; }
    HRESULT Close(DWORD) override { return S_OK; }
    HRESULT SetMoniker(DWORD, IMoniker*) override { return E_NOTIMPL; }
    HRESULT GetMoniker(DWORD, DWORD, IMoniker**) override { return E_NOTIMPL; }
    HRESULT InitFromData(IDataObject*, BOOL, DWORD) override { return E_NOTIMPL; }
    HRESULT GetClipboardData(DWORD, IDataObject**) override { return E_NOTIMPL; }
    // Every verb succeeds without effect, those for showing and activating included, so containers
    // that activate a control right after placing it carry on.
    HRESULT DoVerb(LONG, MSG*, IOleClientSite*, LONG, HWND, const RECT*) override { return S_OK; }
    HRESULT EnumVerbs(IUnknown**) override { return E_NOTIMPL; }
    HRESULT Update() override { return S_OK; }
    HRESULT IsUpToDate() override { return S_OK; }
    HRESULT GetUserClassID(CLSID* classId) override { return *classId = Class, S_OK; }
    HRESULT GetUserType(DWORD, WCHAR** name) override { return NameClass(Class, name); }
    // Kept unchecked and for all aspects alike, only to be given back: after {1000, 2000},
    // GetExtent answers {1000, 2000}. Nothing is laid out again.
    HRESULT SetExtent(DWORD, SIZE* size) override { return size_ = *size, S_OK; }
    HRESULT GetExtent(DWORD, SIZE* size) override { return *size = size_, S_OK; }
    HRESULT Advise(IAdviseSink*, DWORD*) override { return E_NOTIMPL; }
    HRESULT Unadvise(DWORD) override { return E_NOTIMPL; }
    HRESULT EnumAdvise(IUnknown**) override { return E_NOTIMPL; }
    // The same for each aspect. Containers may read the status from the registry instead, so
    // ControlRows has to be given the same value.
    HRESULT GetMiscStatus(DWORD, DWORD* status) override { return *status = Status, S_OK; }
    HRESULT SetColorScheme(void*) override { return E_NOTIMPL; }

  private:
    ComPtr<IOleClientSite> site_;
    // Holds the natural size until the container sets one, so GetExtent has a usable answer from
    // the start.
    SIZE size_ = naturalControlSize;
};

// The registry rows of a control's class.
inline std::vector<RegistryRow> ControlRows(int toolboxBitmap, DWORD status) {
    return {{"Programmable", ""},
            {"Control", ""},
            {"ToolboxBitmap32", "%MODULE%, " + std::to_string(toolboxBitmap)},
            {"MiscStatus", "0"},
            {"MiscStatus\\1", std::to_string(status)},
            {"Version", "1.0"}};
}
