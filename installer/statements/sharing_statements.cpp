// Folders that others can reach over the network, and who may use what.
#include <filesystem>

#include "installer/script/files.h"
#include "installer/script/programs.h"
#include "installer/script/statement.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"

namespace installer {

// Samba lets users share folders of their own. The share can be read by whoever may log on to it.
static bool ControlShares(Call& call, const std::string& command, const std::string& problem) {
    const int exitCode = ShellExecuteWait("net", "usershare " + command, false, true);
    if (exitCode == 0) return true;
    call.Fail(problem + (exitCode == -1
                             ? " This computer has no file server; the package \"samba\" brings one."
                             : " Samba refuses it."));
    return false;
}

static void CreateShare(Call& call) {
    const std::string name = call.Text(1);
    const std::string folder = RemoveBackslash(call.Text(2));
    const std::string remark = call.Text(3);
    if (!FolderExists(folder)) return call.Fail("There is no folder \"" + folder + "\".");
    const std::string command = JoinCommandLine({"add", "--", name, LinuxPath(folder), remark});
    if (ControlShares(call, command, "\"" + name + "\" can't be shared."))
        call.Tell("The folder \"" + folder + "\" is shared as \"" + name + "\".");
}

static void DeleteShare(Call& call) {
    const std::string name = call.Text(1);
    if (ControlShares(call, JoinCommandLine({"delete", "--", name}),
                      "The share \"" + name + "\" can't be deleted."))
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
        {.name = "Create Share",
         .does = "Lets others reach a folder over the network; needs Samba.",
         .parameters = {text("name"), path("folder"), text("remark")},
         .run = CreateShare},
        {.name = "Delete Share", .does = "Ends that.", .parameters = {text("name")}, .run = DeleteShare},
        {.name = "Set Access Control",
         .does = "What the computer's other users may do with a file or folder.",
         .parameters = {path("file or folder"), yesNo("may read"), yesNo("may write")},
         .run = SetAccessControl},
    };
    return rows;
}

}  // namespace installer
