#include "platform/system/registry.h"

#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/registry_store.h"
#include "platform/system/testing/hammer.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr char KEY[] = "Software\\Orrinlatt\\kestrel";

class Registry : public testing::Test {
  protected:
    Registry() {
        RegDeleteTree(HKEY_LOCAL_MACHINE, KEY);
        RegCreateKeyEx(HKEY_LOCAL_MACHINE, KEY, 0, nullptr, 0, KEY_ALL_ACCESS, nullptr, &key_, &disposition_);
    }
    ~Registry() override { RegCloseKey(key_); }

    LONG Set(const char* name, DWORD type, std::string_view data) const {
        return RegSetValueEx(key_, name, 0, type, reinterpret_cast<const BYTE*>(data.data()),
                             static_cast<DWORD>(data.size()));
    }
    // The bytes as the caller gets them.
    std::string Get(const char* name, DWORD expectedType) const {
        BYTE data[64] = {};
        DWORD size = sizeof(data);
        DWORD type = 0;
        if (RegQueryValueEx(key_, name, nullptr, &type, data, &size) != 0) return "missing";
        EXPECT_EQ(type, expectedType) << name;
        return {reinterpret_cast<char*>(data), size};
    }

    HKEY key_ = 0;
    DWORD disposition_ = 0;
};

TEST_F(Registry, ValuesComeBackAsTheyWereSet) {
    using namespace std::string_literals;
    EXPECT_EQ(disposition_, REG_CREATED_NEW_KEY);
    const struct {
        const char* name;
        DWORD type;
        std::string set, get;
    } cases[] = {{"Path", REG_SZ, "C:\\a \"b\"\r\n"s, "C:\\a \"b\"\r\n\0"s},
                 {"Closed", REG_SZ, "x\0"s, "x\0"s},
                 {"Empty", REG_SZ, ""s, "\0"s},
                 {"", REG_SZ, "own"s, "own\0"s},
                 {"odd \"name\"\\=", REG_EXPAND_SZ, "%TEMP%"s, "%TEMP%\0"s},
                 {"Number", REG_DWORD, "\1\2\3\xFF"s, "\1\2\3\xFF"s},
                 {"Byte", REG_BINARY, "\0"s, "\0"s},
                 {"None", REG_NONE, "a\0\n\xB7"s, "a\0\n\xB7"s}};
    for (const auto& row : cases) EXPECT_EQ(Set(row.name, row.type, row.set), 0) << row.name;
    for (const auto& row : cases) EXPECT_EQ(Get(row.name, row.type), row.get) << row.name;

    BYTE small[2];
    DWORD size = sizeof(small);
    EXPECT_EQ(RegQueryValueEx(key_, "NUMBER", nullptr, nullptr, small, &size), LONG{ERROR_MORE_DATA});
    EXPECT_EQ(size, 4u);
    EXPECT_EQ(RegQueryValueEx(key_, "Absent", nullptr, nullptr, nullptr, &size), LONG{ERROR_FILE_NOT_FOUND});
}

TEST_F(Registry, KeysAreListedAndDeletedFromBelow) {
    HKEY inner = 0;
    for (const char* name : {"b", "a\\deep", "Scanner 16 chars"}) {
        EXPECT_EQ(RegCreateKey(key_, name, &inner), 0);
        RegCloseKey(inner);
    }
    std::vector<std::string> names;
    char name[64];
    LONG error = 0;
    for (DWORD i = 0, size = sizeof(name);
         !(error = RegEnumKeyEx(key_, i, name, &size, nullptr, nullptr, nullptr, nullptr));
         ++i, size = sizeof(name))
        names.emplace_back(name, size);
    EXPECT_THAT(names, ElementsAre("b", "a", "Scanner 16 chars"));
    EXPECT_EQ(error, LONG{ERROR_NO_MORE_ITEMS});
    DWORD size = 4;
    EXPECT_EQ(RegEnumKeyEx(key_, 2, name, &size, nullptr, nullptr, nullptr, nullptr), LONG{ERROR_MORE_DATA});

    EXPECT_EQ(RegDeleteKey(key_, "A"), LONG{ERROR_ACCESS_DENIED});
    EXPECT_EQ(RegDeleteKey(key_, "A\\DEEP"), 0);
    EXPECT_EQ(RegDeleteKey(key_, "A"), 0);
    EXPECT_EQ(RegOpenKeyEx(key_, "a", 0, KEY_READ, &inner), LONG{ERROR_FILE_NOT_FOUND});
    EXPECT_EQ(RegOpenKeyEx(key_, "b", 0, KEY_READ | KEY_WOW64_64KEY, &inner), 0);
    EXPECT_EQ(RegSetValueEx(inner, "x", 0, REG_SZ, nullptr, 0), LONG{ERROR_ACCESS_DENIED});
    EXPECT_EQ(RegDeleteKey(inner, ""), 0);
    EXPECT_EQ(RegQueryValueEx(inner, "x", nullptr, nullptr, nullptr, nullptr), LONG{ERROR_KEY_DELETED});
    RegCloseKey(inner);
}

TEST_F(Registry, StartsWithWhatProgramsLookFor) {
    constexpr char WINDOWS[] = "software\\microsoft\\windows\\currentversion";
    EXPECT_EQ(ReadRegistryText(HKEY_LOCAL_MACHINE, WINDOWS, "ProgramFilesDir"), "C:\\Program Files");

    RefuseRegistryWrites(true);
    EXPECT_EQ(Set("x", REG_SZ, "1"), LONG{ERROR_ACCESS_DENIED});
    RefuseRegistryWrites(false);
}

TEST_F(Registry, WritersLoseNothingAndAKilledOneHarmsNothing) {
    constexpr int WRITERS = 4;
    constexpr int VALUES = 50;
    const auto path = [](int writer) { return std::string(KEY) + "\\" + std::to_string(writer); };
    HammerAndKill(WRITERS, [&](int writer) {
        for (int i = 0; i < VALUES || writer == WRITERS - 1; ++i)
            WriteRegistryNumber(HKEY_CURRENT_USER, path(writer).c_str(), std::to_string(i % 500).c_str(), i);
    });
    for (int writer = 0; writer < WRITERS - 1; ++writer) {
        for (int i = 0; i < VALUES; ++i)
            EXPECT_EQ(ReadRegistryNumber(HKEY_CURRENT_USER, path(writer).c_str(), std::to_string(i).c_str()),
                      DWORD(i));
    }
}

TEST_F(Registry, WhatBelongsTogetherIsWrittenAsAWholeOrNotAtAll) {
    constexpr char key[] = "Software\\Profiles\\Invoices";
    for (const LONG answer : {ERROR_ACCESS_DENIED, ERROR_SUCCESS}) {
        EXPECT_EQ(
            WriteRegistryAtOnce([&] {
                WriteRegistryText(HKEY_CURRENT_USER, key, "Paper", "A4");
                EXPECT_FALSE(ReadRegistryText(HKEY_CURRENT_USER, key, "Paper"));  // nobody sees half of it
                WriteRegistryNumber(HKEY_CURRENT_USER, key, "Sides", 2);
                return answer;
            }),
            answer);
        const bool isKept = answer == ERROR_SUCCESS;
        EXPECT_EQ(ReadRegistryText(HKEY_CURRENT_USER, key, "Paper").has_value(), isKept);
        EXPECT_EQ(ReadRegistryNumber(HKEY_CURRENT_USER, key, "Sides").has_value(), isKept);
    }
}

TEST_F(Registry, OthersFindWhatIsRegisteredForAllUsers) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can register for all";
    const std::string file = RootFolder() + "/registry.txt",
                      sharedFile = RootFolder() + "/scanning/registry.txt";
    const auto path = [] { return ReadRegistryText(HKEY_LOCAL_MACHINE, KEY, "Path"); };
    const auto write = [](const char* text) {
        return WriteRegistryText(HKEY_LOCAL_MACHINE, KEY, "Path", text);
    };
    EXPECT_TRUE(write("Z:\\opt\\old"));
    {
        const ForAllUsers scope(true);
        EXPECT_TRUE(write("Z:\\opt\\new"));
        EXPECT_TRUE(WriteRegistryText(HKEY_CURRENT_USER, KEY, "Name", "root's own"));
    }
    std::filesystem::remove(file);  // as for a user who comes for the first time
    EXPECT_EQ(path(), "Z:\\opt\\new");
    EXPECT_FALSE(ReadRegistryText(HKEY_CURRENT_USER, KEY, "Name"));
    EXPECT_TRUE(write("Z:\\opt\\new"));
    EXPECT_FALSE(std::filesystem::exists(file)) << "a copy that would outlive the installation";
    EXPECT_TRUE(write("C:\\mine"));
    EXPECT_EQ(path(), "C:\\mine");

    const HKEY root = HKEY_LOCAL_MACHINE;
    EXPECT_EQ(RegDeleteTree(root, KEY), 0);
    EXPECT_EQ(path(), "Z:\\opt\\new");
    chmod(sharedFile.c_str(), 0666);
    EXPECT_FALSE(path()) << "anybody could have written it";
    chmod(sharedFile.c_str(), 0644);
    const ForAllUsers scope(true);
    EXPECT_EQ(RegDeleteTree(root, KEY), 0);
    EXPECT_FALSE(std::filesystem::exists(RootFolder() + "/scanning"));
}

TEST_F(Registry, DamagedFileIsKeptAndNamed) {
    const auto write = [](const char* key, const char* text) {
        return WriteRegistryText(HKEY_LOCAL_MACHINE, key, "Path", text);
    };
    const auto path = [](const char* key) { return ReadRegistryText(HKEY_LOCAL_MACHINE, key, "Path"); };
    EXPECT_TRUE(write("Software\\Before", "kept") && write(KEY, "precious") &&
                write("Software\\Then", "kept"));
    const std::string file = RootFolder() + "/registry.txt";
    std::string damaged = *ReadWholeFile(file);
    damaged.replace(damaged.find("precious"), 4, 4, '\0');
    damaged.resize(damaged.size() - 2);
    std::ofstream(file) << damaged;

    testing::internal::CaptureStderr();
    EXPECT_FALSE(path(KEY));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(file + ".damaged-1"));
    EXPECT_EQ(*ReadWholeFile(file + ".damaged-1"), damaged);
    EXPECT_EQ(path("Software\\Before"), "kept");
    EXPECT_EQ(path("Software\\Then"), "kept");
    EXPECT_TRUE(WriteRegistryText(HKEY_LOCAL_MACHINE, KEY, "Path", "new"));
    EXPECT_EQ(ReadRegistryText(HKEY_LOCAL_MACHINE, KEY, "Path"), "new");
}

}  // namespace
