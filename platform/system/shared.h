// Memory that several processes see.
#pragma once

#include <stdexcept>

#include "platform/system/handles.h"
#include "platform/system/memory.h"
#include "platform/types.h"

inline constexpr DWORD FILE_MAP_WRITE = 0x0002;
inline constexpr DWORD FILE_MAP_ALL_ACCESS = 0xF001F;

// Of new memory when `file` is INVALID_HANDLE_VALUE, else of the file's own content, which grows when it's
// smaller and may be written; size 0 means all of it. Memory can have a name as in sync.h, and an existing
// one keeps its size.
HANDLE CreateFileMapping(HANDLE file, const SECURITY_ATTRIBUTES* security, DWORD protection, DWORD sizeHigh,
                         DWORD sizeLow, const char* name);
void* MapViewOfFile(HANDLE mapping, DWORD access, DWORD offsetHigh, DWORD offsetLow, std::size_t size);
BOOL UnmapViewOfFile(const void* address);

// How many living processes have the named memory open.
DWORD CountMappingUsers(HANDLE mapping);

// A record that all processes which load a library share: zeros at first, gone with the last of them. It
// counts its users itself, so a process that dies is no longer among them.
template <typename Record>
class SharedRecord {
  public:
    explicit SharedRecord(const char* name)
        : mapping_(CreateFileMapping(INVALID_HANDLE_VALUE, nullptr, PAGE_READWRITE, 0, sizeof(Record), name)),
          record_(static_cast<Record*>(MapViewOfFile(mapping_, FILE_MAP_ALL_ACCESS, 0, 0, sizeof(Record)))) {
        if (record_) return;
        CloseHandle(mapping_);
        throw std::runtime_error("No shared memory");
    }
    ~SharedRecord() {
        UnmapViewOfFile(record_);
        CloseHandle(mapping_);
    }
    SharedRecord(const SharedRecord&) = delete;
    SharedRecord& operator=(const SharedRecord&) = delete;

    Record* operator->() const { return record_; }
    Record& operator*() const { return *record_; }
    DWORD Users() const { return CountMappingUsers(mapping_); }

  private:
    HANDLE mapping_;
    Record* record_;
};
