// How the registry is kept: one text file under the root folder that a person can read.
//
//     Registry 1
//     [HKEY_LOCAL_MACHINE\SOFTWARE\Orrinlatt\kestrel]
//     "Path"="C:\\Program Files\\kestrel"
//     @="the key's own value"
//     "Count"=dword:0000002a
//     "Blob"=hex(3):01ff
//     ; end
//
// hex(N) holds a value of type N byte by byte. Lines that begin with ";" are comments; the last one tells
// that the file is whole.
//
// /etc/scanning/registry.txt is of the same form. There stands what setups have registered below
// HKEY_LOCAL_MACHINE for all users of this machine; each finds it where his own registry has nothing. It counts
// when root alone can write it. A root folder that somebody has named is a computer of its own: there it is
// ROOT/scanning/registry.txt.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

struct RegistryValue {
    std::string name;
    DWORD type = 0;
    std::string data;  // a text without its closing zero

    bool operator==(const RegistryValue&) const = default;
};

struct RegistryKey {
    std::string name;
    std::vector<RegistryValue> values;
    std::vector<RegistryKey> keys;

    const RegistryValue* FindValue(std::string_view valueName) const;
    const RegistryKey* FindKey(std::string_view path) const;  // of several levels; "" is the key itself
    RegistryKey* FindKey(std::string_view path);
    RegistryKey& MakeKey(std::string_view path);
    void SetValue(RegistryValue value);
    void FillUp(const RegistryKey& others);  // with keys and values that it doesn't have

    bool operator==(const RegistryKey&) const = default;
};

bool IsRegistryText(DWORD type);  // REG_SZ, REG_EXPAND_SZ

std::string FormatRegistry(const RegistryKey& root);
// Of a damaged text, `fault` tells the first line that can't be read. What stands behind such a line counts again from the
// next key on.
RegistryKey ParseRegistry(std::string_view text, std::string* fault = nullptr);

// --- The registry of this user ---

// What all his programs see now; null when the file can't be read.
std::shared_ptr<const RegistryKey> ReadRegistry();

// Lets `change` work on the newest state while no other process writes, and keeps what it made when it
// answers 0.
LONG ChangeRegistry(const std::function<LONG(RegistryKey& root)>& change);

std::string OwnRegistryFile();     // there or not
std::string SharedRegistryFile();  // the one for all users

// One of both alone, for who puts back what was there. Keys go by their whole names, as "HKEY_LOCAL_MACHINE\SOFTWARE".
enum class Registry { OfUser, OfAll };
std::shared_ptr<const RegistryKey> ReadRegistry(Registry which);
LONG ChangeRegistry(Registry which, const std::function<LONG(RegistryKey& root)>& change);
std::string WholeKeyName(HKEY root, std::string_view path);

// While it lives, what this process writes or deletes counts for all users, too. Only root can do that: for others, and
// when it isn't `wanted`, nothing changes.
class ForAllUsers {
  public:
    explicit ForAllUsers(bool wanted);
    ~ForAllUsers();
    ForAllUsers(const ForAllUsers&) = delete;
    ForAllUsers& operator=(const ForAllUsers&) = delete;

    static bool Counts();

  private:
    const bool wanted_;
};
