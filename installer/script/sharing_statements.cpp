// Folders that others can reach over the network, and who may use what.
#include "installer/script/files.h"
#include "installer/script/statement.h"
#include "platform/system/net.h"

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
    if (error != NERR_Success)
        call.Fail("\"" + name + "\" can't be shared (error " + std::to_string(error) + ").");
}

static void DeleteShare(Call& call) {
    const std::string name = call.Text(1);
    if (NetShareDel(nullptr, name.c_str(), 0) != NERR_Success)
        call.Fail("There is no share \"" + name + "\".");
}

static void SetAccessControl(Call& call) {
    call.Fail("This computer leaves access rights to its administrator.");
}

const Statements& SharingStatements() {
    static const Statements rows{
        {.name = "Create Share", .parameters = {text, path, text}, .run = CreateShare},
        {.name = "Delete Share", .parameters = {text}, .run = DeleteShare},
        {.name = "Set Access Control", .parameters = {path}, .run = SetAccessControl},
    };
    return rows;
}

}  // namespace installer
