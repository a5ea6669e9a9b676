/*
 * Keeps the table that gives shared objects their 32-bit numbers and finds them again. AddHandle
 * puts an object into an entry, FindHandleObject hands out a further share of it, and RemoveHandle
 * empties the entry and raises its generation, so that old copies of the number no longer fit. One
 * mutex guards the entries and the queue of free indexes; objects are visited and released outside
 * it. CloseHandle and DuplicateHandle build on these and accept kernel objects only.
 */
#include "platform/system/handles.h"

#include <deque>
#include <mutex>
#include <vector>

#include "platform/system/errors.h"
#include "platform/system/fork_lock.h"
#include "platform/system/lasting.h"
#include "platform/system/processes.h"
#include "platform/system/threads.h"

namespace {

// A handle is the entry's index with the entry's generation above it, so a closed number fits nothing for a
// while.
constexpr int indexBits = 18;
constexpr DWORD maximumIndex = (1u << indexBits) - 1;
// 18 bits of index and 13 of generation leave the top bit clear. Index 5 in generation 1 is
// 0x40005, and after a close the same entry gives 0x80005.
constexpr DWORD maximumGeneration = (1u << (31 - indexBits)) - 1;

struct Entry {
    std::shared_ptr<HandleObject> object;
    DWORD generation = 1;
};

struct HandleTable {
    std::mutex lock;
    std::vector<Entry> entries = std::vector<Entry>(1);  // index 0 stays empty
    std::deque<DWORD> free;

    // The caller must hold `lock`, and mustn't keep the pointer past it: a new entry may move the
    // whole vector.
    Entry* Find(HANDLE handle) {
        const DWORD index = handle & maximumIndex;
        if (index >= entries.size()) return nullptr;
        Entry& entry = entries[index];
        return entry.object && entry.generation == handle >> indexBits ? &entry : nullptr;
    }
};

Lasting<HandleTable>& Table() {
    static Lasting<HandleTable> table;
    return table;
}

const int isHeld = HoldWhileForking<[]() -> std::mutex& { return Table()->lock; }>();

// Of the kinds that CloseHandle knows; null with ERROR_INVALID_HANDLE.
std::shared_ptr<HandleObject> FindKernelObject(HANDLE handle) {
    auto object = FindHandle<KernelObject>(handle);
    if (!object) SetLastError(ERROR_INVALID_HANDLE);
    return object;
}

}  // namespace

HandleObject::~HandleObject() = default;

HANDLE AddHandle(std::shared_ptr<HandleObject> object) {
    auto& table = Table();
    const std::lock_guard guard(table->lock);
    DWORD index = 0;
    // New entries are preferred until more than 64 indexes wait, then the one that has waited
    // longest is taken. Once all 262144 entries exist, any free index will do, and without one the
    // call fails.
    if (table->free.size() > 64 || table->entries.size() > maximumIndex) {
        if (table->free.empty()) return Fail(ERROR_NO_SYSTEM_RESOURCES);
        index = table->free.front();
        table->free.pop_front();
    } else {
        index = static_cast<DWORD>(table->entries.size());
        table->entries.emplace_back();
    }
    Entry& entry = table->entries[index];
    entry.object = std::move(object);
    return entry.generation << indexBits | index;
}

std::shared_ptr<HandleObject> FindHandleObject(HANDLE handle) {
    auto& table = Table();
    const std::lock_guard guard(table->lock);
    const Entry* entry = table->Find(handle);
    return entry ? entry->object : nullptr;
}

bool RemoveHandle(HANDLE handle) {
    std::shared_ptr<HandleObject> object;  // ends after the lock, since its end may close other handles
    auto& table = Table();
    const std::lock_guard guard(table->lock);
    Entry* entry = table->Find(handle);
    if (!entry) return false;
    object.swap(entry->object);
    // The generation goes from 8191 back to 1, not 0, because generation 0 would give numbers
    // below 0x40000 that could pass for resource numbers.
    entry->generation = entry->generation == maximumGeneration ? 1 : entry->generation + 1;
    table->free.push_back(handle & maximumIndex);
    return true;
}

void ForEachHandle(const std::function<void(HANDLE, const std::shared_ptr<HandleObject>&)>& visit) {
    // The copy lets `visit` add, find or remove handles, which would otherwise wait for the lock
    // its own thread holds. A handle may therefore be closed by the time it's visited, though its
    // object still lives.
    std::vector<std::pair<HANDLE, std::shared_ptr<HandleObject>>> present;
    {
        auto& table = Table();
        const std::lock_guard guard(table->lock);
        for (DWORD index = 1; index < table->entries.size(); ++index) {
            const Entry& entry = table->entries[index];
            if (entry.object) present.emplace_back(entry.generation << indexBits | index, entry.object);
        }
    }
    for (const auto& [handle, object] : present) visit(handle, object);
}

BOOL CloseHandle(HANDLE handle) {
    // These two numbers stand for the caller itself and have no entry in the table, so there is
    // nothing to remove.
    if (handle == GetCurrentProcess() || handle == GetCurrentThread()) return TRUE;
    return FindKernelObject(handle) && RemoveHandle(handle) ? TRUE : Fail(ERROR_INVALID_HANDLE);
}

BOOL DuplicateHandle(HANDLE sourceProcess, HANDLE source, HANDLE targetProcess, HANDLE* target, DWORD, BOOL,
                     DWORD) {
    if (sourceProcess != GetCurrentProcess() || targetProcess != GetCurrentProcess())
        return Fail(ERROR_NOT_SUPPORTED);
    // The new handle shares the same object under a number of its own. Closing either one leaves
    // the other valid.
    auto object = FindKernelObject(source);
    if (!object) return FALSE;
    *target = AddHandle(std::move(object));
    return *target != 0;
}
