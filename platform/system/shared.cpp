// Named memory and atoms, both rows of the shared table.
#include "platform/system/shared.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <map>
#include <mutex>
#include <optional>

#include "platform/system/errors.h"
#include "platform/system/lasting.h"
#include "platform/system/open_file.h"
#include "platform/system/shared_table.h"

namespace {

// An atom is this plus its row's index, so row 5 is atom 0xC005.
constexpr ATOM firstAtom = 0xC000;

class Mapping final : public KernelObject {
  public:
    Mapping(int file, std::size_t size) : file(file), size(size) {}

    const Descriptor file;
    const std::size_t size;
    std::optional<SharedRow> row;  // when it has a name
};

// munmap needs a length, but UnmapViewOfFile gets only an address, so the size of each view is
// noted here.
struct Views {
    std::mutex lock;
    std::map<const void*, std::size_t> sizes;
};

Views& MappedViews() {
    static Lasting<Views> views;
    return *views;
}

std::shared_ptr<Mapping> FindMapping(HANDLE handle) {
    auto mapping = FindHandle<Mapping>(handle);
    if (!mapping) SetLastError(ERROR_INVALID_HANDLE);
    return mapping;
}

// Under the table's lock.
std::shared_ptr<Mapping> OpenRow(SharedTable::Row& row, int flags, const SharedTable::Lock& lock) {
    const std::string path = SharedTable::Get().MappingFile(row);
    auto mapping = std::make_shared<Mapping>(open(path.c_str(), O_RDWR | O_CLOEXEC | flags, 0600), row.size);
    // Flags are given only for a row just added. An existing file is opened plainly, which keeps
    // its content and size.
    const bool isNew = flags != 0;
    if (mapping->file < 0) return FailWithErrno(errno), nullptr;
    // Really there, since a full disk would otherwise show itself as a crash.
    const int error = isNew ? posix_fallocate(mapping->file, 0, static_cast<off_t>(row.size)) : 0;
    // posix_fallocate returns its error instead of setting errno.
    if (error != 0) return FailWithErrno(error), nullptr;
    mapping->row.emplace(row, lock);
    return mapping;
}

// Atoms have no handle: a process uses those that it has added until their count is used up or it ends.
SharedTable::Row* FindAtomRow(ATOM atom) {
    if (atom < firstAtom || atom >= firstAtom + SharedTable::maximumRows) return nullptr;
    SharedTable::Row& row = SharedTable::Get().At(atom - firstAtom);
    return row.kind == SharedTable::Kind::Atom ? &row : nullptr;
}

ATOM AtomOf(const SharedTable::Row& row) {
    return static_cast<ATOM>(firstAtom + SharedTable::Get().IndexOf(row));
}

bool IsAtomText(const char* text) {
    return text && *text && std::string_view(text).size() < 256;
}

// Size 0 takes the file's present length, so an empty file fails. A file of 100 bytes asked for
// 4096 grows to that with PAGE_READWRITE, and gives ERROR_NOT_ENOUGH_MEMORY with any other
// protection.
HANDLE MapFile(HANDLE handle, DWORD protection, std::size_t size) {
    const auto file = FindHandle<OpenFile>(handle);
    struct stat status = {};
    if (!file || fstat(file->Number(), &status) != 0) return Fail(ERROR_INVALID_HANDLE);
    const auto present = static_cast<std::size_t>(status.st_size);
    if (size == 0) size = present;
    if (size == 0) return Fail(ERROR_FILE_INVALID);
    if (size > present) {
        if (protection != PAGE_READWRITE) return Fail(ERROR_NOT_ENOUGH_MEMORY);
        if (const int error = posix_fallocate(file->Number(), 0, static_cast<off_t>(size)))
            return FailWithErrno(error);
    }
    // The mapping gets a descriptor of its own, so the caller may close the file's handle first.
    auto mapping = std::make_shared<Mapping>(fcntl(file->Number(), F_DUPFD_CLOEXEC, 0), size);
    return mapping->file < 0 ? FailWithErrno(errno) : AddHandle(std::move(mapping));
}

}  // namespace

HANDLE CreateFileMapping(HANDLE file, const SECURITY_ATTRIBUTES*, DWORD protection, DWORD sizeHigh,
                         DWORD sizeLow, const char* name) {
    const std::size_t size = static_cast<std::size_t>(sizeHigh) << 32 | sizeLow;
    if (file != INVALID_HANDLE_VALUE)
        return name && *name ? Fail(ERROR_NOT_SUPPORTED) : MapFile(file, protection, size);
    if (size == 0) return Fail(ERROR_INVALID_PARAMETER);
    // After a success the last error tells the caller whether the memory was there already, so an
    // older error must not linger.
    SetLastError(0);
    if (!name || !*name) {
        auto mapping = std::make_shared<Mapping>(memfd_create("mapping", MFD_CLOEXEC), size);
        if (mapping->file < 0 || ftruncate(mapping->file, static_cast<off_t>(size)) != 0)
            return FailWithErrno(errno);
        return AddHandle(std::move(mapping));
    }
    if (std::string_view(name).size() >= MAX_PATH) return Fail(ERROR_FILENAME_EXCED_RANGE);
    if (!SharedTable::Open()) return 0;

    std::shared_ptr<Mapping> mapping;
    bool existed = false;
    {
        // Held from the search until the file has its full size: otherwise two processes could
        // both add the name, or one could map a file that is still empty.
        const SharedTable::Lock lock;
        auto& table = SharedTable::Get();
        SharedTable::Row* row = table.Find(SharedTable::Kind::Mapping, name);
        existed = row != nullptr;
        if (!row) row = table.Add(SharedTable::Kind::Mapping, name);
        if (!row) return Fail(ERROR_NO_SYSTEM_RESOURCES);
        if (!existed) row->size = size;
        mapping = OpenRow(*row, existed ? 0 : O_CREAT | O_TRUNC, lock);
        // A row left without its file would make the next caller believe that the memory exists.
        if (!mapping && !existed) table.Remove(*row);
    }
    if (!mapping) return 0;
    const HANDLE handle = AddHandle(std::move(mapping));
    if (existed) SetLastError(ERROR_ALREADY_EXISTS);
    return handle;
}

void* MapViewOfFile(HANDLE handle, DWORD access, DWORD offsetHigh, DWORD offsetLow, std::size_t size) {
    const auto mapping = FindMapping(handle);
    if (!mapping) return nullptr;
    const std::size_t offset = static_cast<std::size_t>(offsetHigh) << 32 | offsetLow;
    // Compared by subtraction, since offset + size could overflow. In 8192 bytes, offset 4096
    // leaves room for 4096 and not for 4097.
    if (offset >= mapping->size || size > mapping->size - offset) return Fail(ERROR_ACCESS_DENIED), nullptr;
    if (size == 0) size = mapping->size - offset;
    // FILE_MAP_ALL_ACCESS contains the write bit, so it gives both rights.
    const int rights = access & FILE_MAP_WRITE ? PROT_READ | PROT_WRITE : PROT_READ;
    // The offset must be a multiple of the page size, else mmap fails. The view stays usable after
    // the mapping's handle is closed.
    void* const view = mmap(nullptr, size, rights, MAP_SHARED, mapping->file, static_cast<off_t>(offset));
    if (view == MAP_FAILED) return FailWithErrno(errno), nullptr;
    const std::lock_guard guard(MappedViews().lock);
    MappedViews().sizes[view] = size;
    return view;
}

BOOL UnmapViewOfFile(const void* address) {
    const std::lock_guard guard(MappedViews().lock);
    // Only the exact start of a view is found, so an address inside one fails instead of reaching
    // munmap.
    const auto view = MappedViews().sizes.extract(address);
    if (!view) return Fail(ERROR_INVALID_ADDRESS);
    munmap(const_cast<void*>(view.key()), view.mapped());
    return TRUE;
}

// Unnamed memory counts as one user and a bad handle as none. Users are marked per process, so two
// handles in one process count once, and the marks of dead processes are cleared first.
DWORD CountMappingUsers(HANDLE handle) {
    const auto mapping = FindMapping(handle);
    if (!mapping || !mapping->row) return mapping ? 1 : 0;
    const SharedTable::Lock lock;
    SharedTable::Get().RemoveDeadProcesses();
    return static_cast<DWORD>((*mapping->row)->users.count());
}

// Adding a text that is there already gives the same atom and raises its count: added twice, it
// takes two deletions to go. The mark in `users` records which processes have a share in it.
ATOM GlobalAddAtom(const char* text) {
    if (!IsAtomText(text)) return static_cast<ATOM>(Fail(ERROR_INVALID_PARAMETER));
    if (!SharedTable::Open()) return 0;
    const SharedTable::Lock lock;
    auto& table = SharedTable::Get();
    SharedTable::Row* row = table.Find(SharedTable::Kind::Atom, text);
    if (!row) row = table.Add(SharedTable::Kind::Atom, text);
    if (!row) return static_cast<ATOM>(Fail(ERROR_NO_SYSTEM_RESOURCES));
    row->users.set(table.Process());
    ++row->count;
    return AtomOf(*row);
}

// Only looks: neither the count nor the users change, so the atom may vanish when those who added
// it let go.
ATOM GlobalFindAtom(const char* text) {
    if (!IsAtomText(text)) return static_cast<ATOM>(Fail(ERROR_INVALID_PARAMETER));
    if (!SharedTable::Open()) return 0;
    const SharedTable::Lock lock;
    const SharedTable::Row* row = SharedTable::Get().Find(SharedTable::Kind::Atom, text);
    return row ? AtomOf(*row) : static_cast<ATOM>(Fail(ERROR_FILE_NOT_FOUND));
}

// Returns 0 for success and the atom itself for failure, the reverse of the two functions above.
ATOM GlobalDeleteAtom(ATOM atom) {
    if (!SharedTable::Open()) return atom;
    const SharedTable::Lock lock;
    SharedTable::Row* row = FindAtomRow(atom);
    if (!row) return Fail(ERROR_INVALID_HANDLE), atom;
    if (--row->count == 0) SharedTable::Get().Remove(*row);
    return 0;
}
