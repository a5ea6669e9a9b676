// The one table that turns objects into the 32-bit numbers which callers know as handles.
//
// Every room puts objects of its own kinds into it:
//
//     class Bitmap : public HandleObject { ... };
//
//     HBITMAP handle = AddHandle(std::make_shared<Bitmap>(...));
//     if (auto bitmap = FindHandle<Bitmap>(handle)) ...   // null for a stale handle or another kind
//     RemoveHandle(handle);
//
// An object lives while a handle or anybody who found it holds it, so one thread may close a handle that
// another is using. Handles are above 0xFFFF and below 0x80000000: they can't be taken for resource numbers,
// special windows or predefined registry keys. A number that was closed isn't given out again soon.
#pragma once

#include <functional>
#include <memory>

#include "platform/types.h"

class HandleObject {
  public:
    HandleObject() = default;
    HandleObject(const HandleObject&) = delete;
    HandleObject& operator=(const HandleObject&) = delete;
    virtual ~HandleObject();
};

// Objects that CloseHandle and DuplicateHandle take: files, devices, events, threads ... The others (windows,
// drawing objects, keys, memory) have calls of their own that end them.
class KernelObject : public HandleObject {};

HANDLE AddHandle(std::shared_ptr<HandleObject> object);  // 0 when the table is full
std::shared_ptr<HandleObject> FindHandleObject(HANDLE handle);
bool RemoveHandle(HANDLE handle);

template <typename Kind>
std::shared_ptr<Kind> FindHandle(HANDLE handle) {
    return std::dynamic_pointer_cast<Kind>(FindHandleObject(handle));
}

// Visits a copy of the table's present handles of one kind, oldest numbers first.
void ForEachHandle(const std::function<void(HANDLE, const std::shared_ptr<HandleObject>&)>& visit);

inline constexpr DWORD DUPLICATE_SAME_ACCESS = 2;

// Who may use an object. Access lists have no counterpart here: everything belongs to the user of the root
// folder.
struct SECURITY_ATTRIBUTES {
    DWORD nLength = sizeof(SECURITY_ATTRIBUTES);
    void* lpSecurityDescriptor = nullptr;
    BOOL bInheritHandle = FALSE;
};

BOOL CloseHandle(HANDLE handle);

// Within this process only; another target process is refused.
BOOL DuplicateHandle(HANDLE sourceProcess, HANDLE source, HANDLE targetProcess, HANDLE* target, DWORD access,
                     BOOL inherit, DWORD options);
