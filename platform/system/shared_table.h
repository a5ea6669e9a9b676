// What the processes of one root folder share: a table of named objects in a mapped file.
//
// A process holds a lock on one byte of the file for as long as it lives. The kernel drops that lock however
// the process ends, so the others can tell who is gone and take its names, users and mutexes away. The
// table's own lock survives a death as well. With the first process the table starts empty.
#pragma once

#include <pthread.h>

#include <array>
#include <atomic>
#include <bitset>
#include <memory>
#include <string>
#include <string_view>

#include "platform/system/descriptor.h"
#include "platform/system/waitable.h"

class SharedTable {
  public:
    static constexpr std::size_t maximumProcesses = 256;
    static constexpr std::size_t maximumRows = 1024;
    static constexpr std::size_t maximumWaiters = 512;

    struct Row {
        std::uint32_t isTaken = 0;
        char name[MAX_PATH] = {};
        std::bitset<maximumProcesses> users;
        SyncState state;
        std::uint32_t owner = 0;  // the process whose thread owns the mutex
    };

    // The word on which a thread sleeps while it waits for something shared.
    struct Waiter {
        std::uint32_t process = 0;  // its number + 1, 0 for a free one
        std::atomic<std::uint32_t> word = 0;
    };

    // Keeps all threads of all processes out.
    class Lock {
      public:
        Lock();
        ~Lock();
        Lock(const Lock&) = delete;
        Lock& operator=(const Lock&) = delete;
    };

    // Opens the table when this process first needs it; false with the last error when the root folder can't
    // hold it.
    static bool Open();
    static bool IsOpen();
    static SharedTable& Get();

    // All of these are called under the lock.
    Row* Find(std::string_view name);
    Row* Add(std::string_view name);  // null when the table is full
    void Use(Row& row);
    void Release(Row& row);
    void RemoveDeadProcesses();
    void AbandonMutexesOf(DWORD thread);
    void WakeWaiters();
    Waiter* AddWaiter();  // null when there are too many

    std::uint32_t Process() const { return process_; }

  private:
    struct Content;
    friend class Lock;

    SharedTable();
    bool OpenContent();
    void SignIn();
    void SignInForkedChild();
    std::size_t IndexOf(const Row& row) const;

    std::string folder_;
    std::string path_;
    Descriptor file_;  // a start that fails closes it and drops its locks
    Content* content_ = nullptr;
    std::uint32_t process_ = 0;
    std::array<std::uint32_t, maximumRows> uses_ = {};  // handles of this process
};

// A row in use by this process. The last use of the last process removes the name.
class SharedRow {
  public:
    SharedRow(SharedTable::Row& row, const SharedTable::Lock&) : row_(row) { SharedTable::Get().Use(row_); }
    ~SharedRow() {
        const SharedTable::Lock lock;
        SharedTable::Get().Release(row_);
    }
    SharedRow(const SharedRow&) = delete;
    SharedRow& operator=(const SharedRow&) = delete;

    SharedTable::Row* operator->() const { return &row_; }
    SharedTable::Row& operator*() const { return row_; }

  private:
    SharedTable::Row& row_;
};
