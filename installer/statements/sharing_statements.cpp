// Folders that others can reach over the network, and who may use what.
#include <filesystem>

#include "installer/script/files.h"
#include "installer/script/statement.h"
#include "platform/system/net.h"
#include "platform/system/paths.h"

namespace installer {

static void CreateShare(Call& call) {
    const std::string name = call.Text(1);
    const std::string folder = RemoveBackslash(call.Text(2));
    const std::string remark = call.Text(3);
    if (!FolderExists(folder)) return call.Fail("There is no folder \"" + folder + "\".");
    const SHARE_INFO_2 share{
        name.c_str(),   STYPE_DISKTREE, remark.c_str(), ACCESS_READ, SHI_USES_UNLIMITED, 0,
        folder.c_str(), nullptr};
    const DWORD error = NetShareAdd(nullptr, 2, &share, nullptr);
    if (error != NERR_Success) {
        return call.Fail("\"" + name + "\" can't be shared (error " + std::to_string(error) + ").");
    }
    call.Fail("The share \"" + name +
              "\" is written down, but this computer has no file server to offer it.");
}

static void DeleteShare(Call& call) {
    const std::string name = call.Text(1);
    if (NetShareDel(nullptr, name.c_str(), 0) != NERR_Success) {
        return call.Fail("There is no share \"" + name + "\".");
    }
    call.Tell("The share \"" + name + "\" is deleted.");
}

// What the computer's other users may do with a file or folder: read it, change it. Its owner's rights stay.
static void SetAccessControl(Call& call) {
    using std::filesystem::perms;
    const std::string path = call.Text(1);
    std::error_code error;
    perms rights = std::filesystem::status(LinuxPath(path), error).permissions() & perms::owner_all;
    const bool canBeEntered = (rights & perms::owner_exec) != perms::none;  // or started
    if (call.IsTrue(2)) rights |= perms::group_read | perms::others_read;
    if (call.IsTrue(2) && canBeEntered) rights |= perms::group_exec | perms::others_exec;
    if (call.IsTrue(3)) rights |= perms::group_write | perms::others_write;
    if (!error) std::filesystem::permissions(LinuxPath(path), rights, error);
    if (error) return call.Fail("The rights to \"" + path + "\" can't be changed: " + error.message());
    call.Tell("The rights to \"" + path + "\" are changed.");
}

const Statements& SharingStatements() {
    static const Statements rows{
        {.name = "Create Share", .parameters = {text, path, text}, .run = CreateShare},
        {.name = "Delete Share", .parameters = {text}, .run = DeleteShare},
        {.name = "Set Access Control", .parameters = {path, yesNo, yesNo}, .run = SetAccessControl},
    };
    return rows;
}

}  // namespace installer
