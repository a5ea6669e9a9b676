// Window classes by module and name.
#include <map>

#include "platform/system/errors.h"
#include "platform/system/lasting.h"
#include "platform/window/control_hooks.h"
#include "platform/window/dialog.h"
#include "platform/window/other_programs.h"
#include "platform/window/window_object.h"

namespace {

// Keeps the registered window classes in one map for the process, by module and then by name, and
// guards it with WindowLock. Registering stores a shared entry and a lookup hands out another
// reference to it, so the use count tells whether a class is still in use. A lookup first sees to
// it that the system's own classes are registered, then tries the asking module, then module 0.
// The name of a window's class comes from the window itself or, for a foreign handle, from
// DescribeElsewhere.
constexpr DWORD ERROR_CLASS_ALREADY_EXISTS = 1410;
constexpr DWORD ERROR_CLASS_DOES_NOT_EXIST = 1411;
constexpr DWORD ERROR_CLASS_HAS_WINDOWS = 1412;
constexpr DWORD ERROR_CANNOT_FIND_WND_CLASS = 1407;

// Module 0 holds the classes that serve all.
using ClassesOfModule = std::map<std::string, std::shared_ptr<WindowClass>, LessNoCase>;

// The map has no lock of its own: hold WindowLock for as long as the reference or an iterator into
// it is used.
std::map<HINSTANCE, ClassesOfModule>& Classes() {
    static Lasting<std::map<HINSTANCE, ClassesOfModule>> classes;
    return *classes;
}

// Uses find rather than [], so that asking about an unknown module leaves no empty entry behind.
// The returned pointer keeps the class alive after the lock is gone.
std::shared_ptr<WindowClass> Look(HINSTANCE instance, const char* name) {
    const std::lock_guard guard(WindowLock());
    const auto classes = Classes().find(instance);
    if (classes == Classes().end()) return nullptr;
    const auto found = classes->second.find(name);
    return found == classes->second.end() ? nullptr : found->second;
}

// Runs from FindClass and must not be called from RegisterClass: the callback registers classes
// itself, and entering call_once again from its own callback would deadlock.
void RegisterSystemClasses() {
    static std::once_flag once;
    std::call_once(once, [] {
        WNDCLASS dialog;
        dialog.style = CS_GLOBALCLASS | CS_DBLCLKS;
        dialog.lpfnWndProc = DefDlgProc;
        dialog.cbWndExtra = DLGWINDOWEXTRA;
        dialog.lpszClassName = DIALOG_CLASS;
        RegisterClass(&dialog);
        RegisterControlClasses();
    });
}

}  // namespace

ATOM RegisterClass(const WNDCLASS* windowClass) {
    // A global class is filed under 0, but its entry keeps hInstance, which GetClassInfo then
    // reports.
    const HINSTANCE instance = windowClass->style & CS_GLOBALCLASS ? 0 : windowClass->hInstance;
    const std::lock_guard guard(WindowLock());
    // The subscripts create what is missing, so a null entry means that the name is free in this
    // module. The same name may exist under module 0 as well; FindClass then prefers the module's
    // own.
    auto& entry = Classes()[instance][windowClass->lpszClassName];
    if (entry) {
        SetLastError(ERROR_CLASS_ALREADY_EXISTS);
        return 0;
    }
    entry = std::make_shared<WindowClass>(WindowClass{.name = windowClass->lpszClassName,
                                                      .instance = windowClass->hInstance,
                                                      .style = windowClass->style,
                                                      .procedure = windowClass->lpfnWndProc,
                                                      .windowBytes = windowClass->cbWndExtra,
                                                      .icon = windowClass->hIcon,
                                                      .cursor = windowClass->hCursor,
                                                      .background = windowClass->hbrBackground});
    // Counted up under the lock: the first class gets 0xC001, the next 0xC002. The number isn't
    // stored, since lookups go by name.
    static ATOM last = 0xC000;
    return ++last;
}

std::shared_ptr<WindowClass> FindClass(HINSTANCE instance, const char* name) {
    RegisterSystemClasses();
    auto found = Look(instance, name);
    if (!found) found = Look(0, name);
    if (!found) SetLastError(ERROR_CANNOT_FIND_WND_CLASS);
    return found;
}

// Looks under exactly this instance, without the fallback to module 0 that FindClass has.
BOOL UnregisterClass(const char* className, HINSTANCE instance) {
    const std::lock_guard guard(WindowLock());
    const auto classes = Classes().find(instance);
    if (classes == Classes().end() || !classes->second.contains(className)) {
        SetLastError(ERROR_CLASS_DOES_NOT_EXIST);
        return FALSE;
    }
    const auto found = classes->second.find(className);
    // The map itself holds one reference. A second one belongs to somebody who got the class from
    // a lookup and still uses it.
    if (found->second.use_count() > 1) {
        SetLastError(ERROR_CLASS_HAS_WINDOWS);
        return FALSE;
    }
    classes->second.erase(found);
    return TRUE;
}

// The name in the result is the caller's own pointer, in the caller's spelling, and is valid only
// as long as that string is.
BOOL GetClassInfo(HINSTANCE instance, const char* className, WNDCLASS* windowClass) {
    const auto found = FindClass(instance, className);
    if (!found) return FALSE;
    *windowClass = {.style = found->style,
                    .lpfnWndProc = found->procedure,
                    .cbWndExtra = found->windowBytes,
                    .hInstance = found->instance,
                    .hIcon = found->icon,
                    .hCursor = found->cursor,
                    .hbrBackground = found->background,
                    .lpszClassName = className};
    return TRUE;
}

int GetClassName(HWND handle, char* buffer, int size) {
    if (const auto window = FindHandle<Window>(handle))
        return CopyText(window->windowClass->name, buffer, size);
    const auto other = DescribeElsewhere(handle);
    return other ? CopyText(other->className, buffer, size) : 0;
}
