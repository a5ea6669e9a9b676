#include "platform/system/shared_table.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <mutex>
#include <stdexcept>

#include "platform/system/errors.h"
#include "platform/system/futex.h"
#include "platform/system/paths.h"
#include "platform/system/wait.h"

// All zero bytes are an empty table.
struct SharedTable::Content {
    pthread_mutex_t lock;
    std::uint32_t ready;
    std::uint32_t rowsUsed;  // those behind were never in use
    std::bitset<maximumProcesses> processes;
    Row rows[maximumRows];
    Waiter waiters[maximumWaiters];
};

namespace {

// Of the file, byte 0 is locked for writing by whoever starts the table, and for reading by its users. The
// lock on byte 1 + n tells that process n lives.
std::atomic<bool> tableIsOpen = false;

std::atomic<bool> isForked = false;  // a child that hasn't signed in yet
std::mutex forkLock;

void InitializeSharedLock(pthread_mutex_t& lock) {
    pthread_mutexattr_t attributes;
    pthread_mutexattr_init(&attributes);
    pthread_mutexattr_setpshared(&attributes, PTHREAD_PROCESS_SHARED);
    pthread_mutexattr_setrobust(&attributes, PTHREAD_MUTEX_ROBUST);
    pthread_mutex_init(&lock, &attributes);
    pthread_mutexattr_destroy(&attributes);
}

}  // namespace

SharedTable::Lock::Lock() {
    auto& table = SharedTable::Get();
    if (pthread_mutex_lock(&table.content_->lock) != EOWNERDEAD) return;
    pthread_mutex_consistent(&table.content_->lock);
    table.RemoveDeadProcesses();
}

SharedTable::Lock::~Lock() {
    pthread_mutex_unlock(&SharedTable::Get().content_->lock);
}

// Never closed: other threads may need it until the very end, and the kernel tidies up.
SharedTable& SharedTable::Get() {
    alignas(SharedTable) static std::byte storage[sizeof(SharedTable)];
    static SharedTable* const table = ::new (storage) SharedTable;
    if (isForked) table->SignInForkedChild();
    return *table;
}

bool SharedTable::IsOpen() {
    return tableIsOpen;
}

bool SharedTable::Open() try {
    Get();
    return true;
} catch (const std::exception&) {
    return Fail(ERROR_NO_SYSTEM_RESOURCES);
}

// The size in the name keeps programs with another layout apart.
SharedTable::SharedTable()
    : folder_(RootFolder() + "/shared"), path_(folder_ + "/names-" + std::to_string(sizeof(Content))) {
    mkdir(folder_.c_str(), 0700);
    file_ = Descriptor(open(path_.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
    if (file_ < 0) throw std::runtime_error("Can't open " + path_);
    while (!OpenContent()) {
    }
    SignIn();
    pthread_atfork(nullptr, nullptr, [] { isForked = true; });
}

void SharedTable::SignIn() {
    std::uint32_t process = 0;
    while (process < maximumProcesses && !LockByte(file_, F_WRLCK, 1 + process)) ++process;
    if (process == maximumProcesses) throw std::runtime_error("Too many programs use " + folder_);
    process_ = process;
    tableIsOpen = true;
    pthread_mutex_lock(&content_->lock) == EOWNERDEAD ? pthread_mutex_consistent(&content_->lock) : 0;
    // What a dead process of this number has left behind isn't ours.
    content_->processes.reset(process_);
    RemoveDeadProcesses();
    content_->processes.set(process_);
    pthread_mutex_unlock(&content_->lock);
}

// It has its parent's locks, which would outlive him, and his number: what it lets go of would be taken from him.
void SharedTable::SignInForkedChild() {
    const std::lock_guard guard(forkLock);
    if (!isForked) return;
    Descriptor file(open(path_.c_str(), O_RDWR | O_CLOEXEC));
    if (file >= 0 && LockByte(file, F_RDLCK, 0)) {
        std::swap(file_, file);
        try {
            SignIn();
        } catch (const std::exception&) {  // too many programs
            std::swap(file_, file);
        }
    }
    isForked = false;
}

// False when the process that was starting the table has died over it.
bool SharedTable::OpenContent() {
    const bool first = LockByte(file_, F_WRLCK, 0);
    if (first) {
        // Really there, since a full disk would otherwise show itself as a crash.
        if (ftruncate(file_, 0) != 0 || posix_fallocate(file_, 0, sizeof(Content)) != 0)
            throw std::runtime_error("No space for shared names in " + folder_);
    } else if (!LockByte(file_, F_RDLCK, 0, F_OFD_SETLKW)) {
        throw std::runtime_error("Can't lock the shared names in " + folder_);
    }
    struct stat status = {};
    fstat(file_, &status);
    if (status.st_size < static_cast<off_t>(sizeof(Content))) {
        LockByte(file_, F_UNLCK, 0);
        return false;
    }
    void* memory = mmap(nullptr, sizeof(Content), PROT_READ | PROT_WRITE, MAP_SHARED, file_, 0);
    if (memory == MAP_FAILED) throw std::runtime_error("Can't map the shared names in " + folder_);
    content_ = static_cast<Content*>(memory);
    if (first) {
        InitializeSharedLock(content_->lock);
        content_->ready = 1;
        return LockByte(file_, F_RDLCK, 0);
    }
    if (content_->ready) return true;
    munmap(memory, sizeof(Content));
    LockByte(file_, F_UNLCK, 0);
    return false;
}

SharedTable::Row* SharedTable::Find(std::string_view name) {
    RemoveDeadProcesses();
    for (std::uint32_t index = 0; index < content_->rowsUsed; ++index) {
        Row& row = content_->rows[index];
        if (row.isTaken && name == row.name) return &row;
    }
    return nullptr;
}

SharedTable::Row* SharedTable::Add(std::string_view name) {
    const auto row = std::ranges::find(content_->rows, 0u, &Row::isTaken);
    if (row == std::end(content_->rows)) return nullptr;
    *row = {};
    name.copy(row->name, sizeof(row->name) - 1);
    row->users.set(process_);  // first, so that a death in between leaves a free row
    row->isTaken = 1;
    content_->rowsUsed = std::max<std::uint32_t>(content_->rowsUsed, IndexOf(*row) + 1);
    return &*row;
}

void SharedTable::Use(Row& row) {
    row.users.set(process_);
    ++uses_[IndexOf(row)];
}

void SharedTable::Release(Row& row) {
    if (--uses_[IndexOf(row)] > 0) return;
    row.users.reset(process_);
    if (row.state.owner != 0 && row.owner == process_) {
        row.state.Abandon();
        WakeWaiters();
    }
    if (row.users.none()) row.isTaken = 0;
}

void SharedTable::RemoveDeadProcesses() {
    std::bitset<maximumProcesses> dead;
    for (std::uint32_t process = 0; process < maximumProcesses; ++process)
        if (process != process_ && content_->processes.test(process) &&
            LockByte(file_, F_WRLCK, 1 + process, F_OFD_GETLK))
            dead.set(process);
    // Our own number may come from a process that died: until we have signed in, its traces are to go too.
    if (!content_->processes.test(process_)) dead.set(process_);
    if (dead.none()) return;

    content_->processes &= ~dead;
    for (Waiter& waiter : content_->waiters)
        if (waiter.process != 0 && dead.test(waiter.process - 1)) waiter.process = 0;
    bool abandoned = false;
    for (std::uint32_t index = 0; index < content_->rowsUsed; ++index) {
        Row& row = content_->rows[index];
        if (!row.isTaken) continue;
        row.users &= ~dead;
        if (row.state.owner != 0 && dead.test(row.owner)) {
            row.state.Abandon();
            abandoned = true;
        }
        if (row.users.none()) row.isTaken = 0;
    }
    if (abandoned) WakeWaiters();
}

void SharedTable::AbandonMutexesOf(DWORD thread) {
    for (std::uint32_t index = 0; index < content_->rowsUsed; ++index) {
        Row& row = content_->rows[index];
        if (!row.isTaken || row.state.owner != thread || row.owner != process_) continue;
        row.state.Abandon();
        WakeWaiters();
    }
}

void SharedTable::WakeWaiters() {
    for (Waiter& waiter : content_->waiters) {
        if (waiter.process == 0) continue;
        waiter.word.fetch_or(Wait::LookAgain, std::memory_order_release);
        FutexWake(waiter.word, FutexScope::Machine);
    }
}

SharedTable::Waiter* SharedTable::AddWaiter() {
    const auto waiter = std::ranges::find(content_->waiters, 0u, &Waiter::process);
    if (waiter == std::end(content_->waiters)) return nullptr;
    waiter->word = 0;
    waiter->process = process_ + 1;
    return &*waiter;
}

std::size_t SharedTable::IndexOf(const Row& row) const {
    return static_cast<std::size_t>(&row - content_->rows);
}
